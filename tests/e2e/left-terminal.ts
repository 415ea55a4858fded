// The terminal's programs are half of what a start costs. Who is done with them leaves them to the next file of his worker.
import { spawn } from 'node:child_process';
import { rmSync } from 'node:fs';
import type { Practice } from '../../practice/node/practice';
import type { BridgeGlobals } from '../../shared/page/bridge';
import { type RunningTerminal, until } from './terminal';

declare const OB: BridgeGlobals['OB'];

export interface Running {
  terminal: RunningTerminal;
  /** It goes on until the next one takes its place: a terminal that finds none would try and try again. */
  practice: Practice;
  /** The firm's. */
  folder: string;
  /** A terminal is one or the other from its start. */
  isBackOffice: boolean;
}

export interface Left extends Pick<Running, 'terminal'> {
  /** Where its firm was. */
  places: Practice['places'];
}

/** Each file loads its modules anew. */
const worker = globalThis as { leftTerminal?: Running | undefined };

export async function leave(running: Running): Promise<void> {
  const { exitCode, signalCode } = running.terminal.process;
  // it has ended, or started itself anew
  if (exitCode !== null || signalCode !== null) return end(running);
  worker.leftTerminal = running;
  process.once('SIGTERM', endWithWorker);
}

/** With its firm, and its user logged in. */
export function takeAsItIs(): Running | undefined {
  const left = worker.leftTerminal;
  worker.leftTerminal = undefined;
  process.off('SIGTERM', endWithWorker);
  return left;
}

/** Ends the firm, too, whose addresses are free then. */
export async function takeLeft(isBackOffice: boolean): Promise<Left | undefined> {
  const left = takeAsItIs();
  if (!left) return;
  if (left.isBackOffice !== isBackOffice) return void (await end(left));
  await end({ practice: left.practice, folder: left.folder });
  return { terminal: left.terminal, places: left.practice.places };
}

export async function end({ terminal, practice, folder }: Partial<Running>): Promise<void> {
  await terminal?.stop();
  if (terminal) remove(terminal.userData);
  await practice?.stop();
  if (folder) remove(folder);
}

function remove(folder: string): void {
  rmSync(folder, { recursive: true, force: true, maxRetries: 5, retryDelay: 100 });
}

/** It has half a second for that. */
function endWithWorker(): void {
  const { terminal, folder } = worker.leftTerminal!;
  terminal.process.kill('SIGKILL');
  const removal = ['-c', 'sleep 3; rm -rf "$@"', 'sh', terminal.userData, folder];
  spawn('sh', removal, { detached: true, stdio: 'ignore' }).unref();
  process.kill(process.pid, 'SIGKILL');
}

/** As after its first start: without settings, and without a user. The firm is another one by now. */
export async function beginAnew(terminal: RunningTerminal): Promise<void> {
  // what a test has set in Chromium ends with its connection
  await terminal.reconnect();
  const main = await terminal.page('main');
  await main.evaluate(() => {
    localStorage.clear();
    // what loads sooner has the look of the user before, and views keep it
    const cleared = new Promise<void>((resolve) => void OB.config.onClear(() => resolve()));
    OB.config.clear('all');
    return cleared;
  });
  await main.clearPageErrors();
  await main.reload();
  await until('the login window', () => terminal.pages().some((page) => page.url().includes('/login.html')));
}
