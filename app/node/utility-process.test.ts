import { EventEmitter } from 'node:events';
import { expect, it } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import { Emitter } from '../../base/core/common/lifecycle';
import { settle, testBus } from '../../shared/common/bus.testing';
import type { Port } from '../../shell/common/types';
import type { Shell } from '../../shell/node/shell';
import { createUtilityProcess } from './utility-process';

function fixture(name = 'u') {
  const bus = testBus();
  const [main, page] = [bus.place(0).ipc, bus.place(1).ipc];
  const told: unknown[] = [];
  const children: { process: EventEmitter; ports: Port[]; say(message: unknown): void }[] = [];
  const shell = {
    ipc: main,
    contentsOf: () => ({ send: (...message: unknown[]) => told.push(message) }),
    startProcess() {
      const messages = new Emitter<unknown>();
      const child = { process: new EventEmitter(), ports: [] as Port[], say: (one: unknown) => messages.fire(one) };
      children.push(child);
      return {
        process: child.process,
        onMessage: messages.event,
        sendPort: (_message: unknown, port: Port) => child.ports.push(port),
        kill: () => true,
      };
    },
  } as unknown as Shell;
  const clock = new ManualClock();
  const nothing = () => {};
  const logger = { error: nothing, warn: nothing, silent: nothing, info: nothing, log: nothing, debug: nothing };
  const utility = createUtilityProcess(shell, clock, { url: 'utility', name, logger });
  const postPort = async () => {
    const [mine, theirs] = page.createPorts();
    page.postMessage(utility.portEvent, {}, [theirs]);
    await settle();
    return mine;
  };
  const idOf = (port: Port) => port.id.slice(0, -2);
  return { clock, children, told, utility, postPort, idOf };
}

it('ports that came before the process ran reach it newest first, later ones at once', async () => {
  const { children, postPort, idOf } = fixture();
  const early = [await postPort(), await postPort()];
  expect(children[0]?.ports).toEqual([]);
  children[0]?.process.emit('spawn');
  const late = await postPort();
  expect(children[0]?.ports.map(idOf)).toEqual([early[1], early[0], late].map((port) => idOf(port as Port)));
});

it('a port that comes between an exit and the next start is not lost', async () => {
  const { clock, children, postPort, idOf } = fixture();
  children[0]?.process.emit('spawn');
  children[0]?.process.emit('exit', 1);
  const port = await postPort();
  clock.advance(1);
  children[1]?.process.emit('spawn');
  expect(children[1]?.ports.map(idOf)).toEqual([idOf(port)]);
});

it('it is started again twenty times, and the pages hear of each end', async () => {
  const { clock, children, told, postPort } = fixture();
  await postPort();
  for (let exits = 0; exits < 25; exits++) {
    children.at(-1)?.process.emit('exit', 7);
    clock.advance(1);
  }
  expect(children).toHaveLength(21);
  const restarts = told.filter((message) => (message as string[])[0]?.endsWith('Restart'));
  expect([told.length, restarts.length]).toEqual([41, 20]);
});

it('a killed one stays down', () => {
  const { clock, children, utility } = fixture();
  utility.kill();
  children[0]?.process.emit('exit', 0);
  clock.advance(1000);
  expect(children).toHaveLength(1);
});

it('two processes get a line of their own when one asks for the other by name', () => {
  const [one, other] = [fixture('one').children[0], fixture('other').children[0]];
  const ask = (to: string) => one?.say({ type: 'transfer', data: { to } });
  ask('other');
  other?.process.emit('spawn');
  ask('nobody');
  expect(other?.ports).toEqual([]);
  ask('other');
  expect([one?.ports.length, other?.ports.length]).toEqual([1, 1]);
});
