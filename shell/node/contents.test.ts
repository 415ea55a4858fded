import type { ChildProcess } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { expect, it, vi } from 'vitest';
import { Bus } from './bus';
import { ProcessContents } from './contents';

it('a process that waits begins with the first message for it, and gets that one too', async () => {
  const bus = new Bus(async () => '');
  const got: unknown[] = [];
  const start = vi.fn(() => {
    const child = { connected: true, exitCode: null, kill: () => true, send: (frame: unknown) => got.push(frame) };
    return Object.assign(new EventEmitter(), child) as unknown as ChildProcess;
  });
  const contents = new ProcessContents(bus, 'gateway', start, true);
  contents.reload();
  expect(start).not.toHaveBeenCalled();
  bus.ipc.sendTo(contents.id, 'serve', 1);
  bus.ipc.sendTo(contents.id, 'serve', 2);
  expect(start).toHaveBeenCalledOnce();
  expect(got).toMatchObject([{ args: [1] }, { args: [2] }]);

  const unused = new ProcessContents(bus, 'gateway', start, true);
  unused.destroy();
  expect([bus.has(unused.id), start.mock.calls.length]).toEqual([false, 1]);
});
