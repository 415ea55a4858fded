import { expect, it } from 'vitest';
import { settle, testBus } from '../../../shared/common/bus.testing';
import { ManualClock } from '../../core/common/clock';
import { createChannels } from './worker-channels';

function page(isLoginWindow = false) {
  const bus = testBus();
  const [here, there] = [bus.place(1), bus.place(2)];
  const heard: Record<string, unknown[][]> = {};
  there.ipc.on('start', ({ ports: [port] }, program) => {
    const messages: unknown[] = [];
    heard[String(program)] = [...(heard[String(program)] ?? []), messages];
    port!.onMessage((message) => {
      messages.push(message);
      port!.postMessage({ heard: Object(message).type });
    });
  });
  const host = {
    clock: new ManualClock(new Date(2024, 0, 5, 9, 30, 5).getTime()),
    env: { APP_START_SN: '17', OB_DEBUG: '1', MY_NOVRA_X: 'y', PATH: '/bin' },
    paths: { userData: '/data', logToday: '/log/20240105' },
    uid: () => 7,
    sysParam: (id: number) => `parameter ${id}`,
    startWorker(program: string) {
      const [port, theirs] = here.ipc.createPorts();
      here.ipc.postMessage('start', program, [theirs], 2);
      return { port, terminate: () => port.close() };
    },
  };
  return { channels: createChannels(host, isLoginWindow), heard };
}

it('starts a lazy worker with its first message, tells it where it is, and hears it', async () => {
  const { channels, heard } = page();
  const answers: unknown[] = [];
  channels.quote.onMessage((message) => answers.push(message));
  await settle();
  expect(Object.keys(heard)).toEqual(['backend', 'ftquote']);
  channels.quote.postMessage({ code: '600000' });
  await settle();
  const start = { uid: 7, logPath: '/log/20240105/093005-17.log', logLevel: 'log', OB_DEBUG: '1', MY_NOVRA_X: 'y' };
  const [ready, request] = heard['quote']![0]!;
  expect(ready).toEqual({
    type: 'READY',
    payload: {
      ...start,
      userDataPath: '/data',
      codeListUpdatePath: '/data/update/codelist.json',
      cloudSiteAddress: 'parameter 911505',
    },
  });
  expect(request).toEqual({ type: 'REQUEST', payload: { code: '600000' } });
  expect(answers).toEqual([{ heard: 'READY' }, { heard: 'REQUEST' }]);
});

it('replaces a worker only when told to', async () => {
  const { channels, heard } = page();
  let lost = 0;
  channels.backend.onLost(() => lost++);
  channels.backend.start(false, { logLevel: 'debug' });
  await settle();
  expect(heard['backend']).toHaveLength(1);
  channels.backend.start(true, { logLevel: 'debug' });
  await settle();
  expect(heard['backend']![1]![0]).toMatchObject({ payload: { logLevel: 'debug' } });
  expect(lost).toBe(0);
});

it('starts nothing from the login window', async () => {
  const { channels, heard } = page(true);
  channels.backend.postMessage({});
  await settle();
  expect(heard).toEqual({});
});
