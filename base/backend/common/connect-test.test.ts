import { expect, it } from 'vitest';
import { settle, testBus } from '../../../shared/common/bus.testing';
import type { Port } from '../../../shell/common/types';
import { ManualClock } from '../../core/common/clock';
import { initConnect1, initConnect2 } from './connect-test';

const clock = new ManualClock();
const ports = () => testBus().place(1).ipc.createPorts();
const end = (port: Port, name: string, log: unknown[]) => ({
  ...{ port, clock },
  onOther: (message: unknown) => log.push(`${name}: ${message}`),
  onConnected: () => log.push(`${name} connected`),
});

it('connects both ends once, whoever is there first, and leaves all other messages to them', async () => {
  const [one, other] = ports();
  const log: unknown[] = [];
  initConnect1(end(one, 'one', log));
  clock.advance(1000);
  initConnect2(end(other, 'other', log));
  other.postMessage('early');
  for (let turn = 0; turn < 5; turn++) {
    await settle();
    clock.advance(200);
  }
  one.postMessage('late');
  await settle();
  expect(log).toEqual(['one: early', 'other connected', 'one connected', 'other: late']);
  expect(clock.pending).toBe(0);
});

it('answers a beginning that comes again, and completes only on the third step', async () => {
  const [one, other] = ports();
  const [said, log]: [unknown[], unknown[]] = [[], []];
  one.onMessage((message) => said.push(message));
  initConnect2(end(other, 'other', log));
  const hear = async (step: number) => {
    one.postMessage(`CONNECT_TEST_STEP${step}`);
    await settle();
    clock.advance(400);
    await settle();
    return said.splice(0).map((message) => String(message).at(-1));
  };
  expect([await hear(1), await hear(1), await hear(1)]).toEqual([['2', '2'], ['2'], ['2']]);
  expect([await hear(3), await hear(3), log]).toEqual([['4'], ['4'], ['other connected']]);
});
