import { fork } from 'node:child_process';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import type { Clock } from '../../common/clock';
import { type LevelName, LogLevel, levelNumber } from '../../common/log/levels';
import { logLine } from '../../common/log/line';
import { getPaths } from '../env';
import { RotatingFileWriter } from './rotating-file-writer';

/** Where the disk is written to: in the caller's own thread, in a worker thread or in a process of its own. */
export type WriterKind = 'current' | 'worker_threads' | 'fork';

/** From a front to a writer elsewhere. */
export type WriterMessage = { topic: 'msg'; payload: { type: LevelName; message: string } } | { topic: 'close' };

export interface WriterOptions {
  clock: Clock;
  level?: string;
  kind?: WriterKind;
  /** The program of the kinds that run elsewhere; the installation's own unless given. */
  writerScript?: string;
  /** False writes each line at once; for the kind "current". */
  delayed?: boolean;
}

let serverTimeDiff = 0;

/** What the server's clock is ahead of ours, in milliseconds: one value for all log files of the process. */
export function setServerTimeDiff(ms: number): void {
  if (Number.isFinite(ms)) serverTimeDiff = ms;
}

/** The front of one log file: builds the lines and hands them to whoever writes. */
export class LogWriterProxy {
  private readonly level: number;
  private readonly writer: { write(type: LevelName, message: string): void; close(): Promise<void> };

  constructor(
    readonly path: string,
    private readonly options: WriterOptions,
  ) {
    this.level = levelNumber(options.level ?? process.env['OB_GENERAL_DEBUG']);
    this.writer = openWriter(path, options);
  }

  log(level: LevelName, time: number | undefined, text: string): void {
    if (LogLevel[level] > this.level) return;
    const now = this.options.clock.now();
    this.writer.write(level, logLine(level, time ?? now, text, now, serverTimeDiff));
  }

  /** Settles when all lines are on the disk. */
  close(): Promise<void> {
    return this.writer.close();
  }
}

function openWriter(path: string, options: WriterOptions): LogWriterProxy['writer'] {
  const {
    clock,
    kind = 'current',
    writerScript = join(getPaths().appPath, 'node', 'log-writer.js'),
    delayed,
  } = options;
  if (kind === 'current') {
    const file = new RotatingFileWriter(path, clock, { delayed });
    return { write: (_type, message) => file.write(message), close: () => file.flush() };
  }
  const env = { ...process.env, OB_WK_LOG_PATH: path };
  const program =
    kind === 'fork'
      ? fork(writerScript, { env, stdio: ['ignore', 'inherit', 'inherit', 'ipc'] })
      : new Worker(writerScript, { env, name: 'log-writer' });
  program.on('error', (error: Error) => console.error('[log-writer][error]', path, error));
  const ended = new Promise<void>((resolve) => {
    program.once('exit', (code: number | null) => {
      if (code) console.error(`[log-writer] ${path}: writer stopped with exit code ${code}`);
      resolve();
    });
  });
  const post = (message: WriterMessage) => {
    if ('send' in program) program.send(message);
    else program.postMessage(message);
  };
  return {
    write: (type, message) => post({ topic: 'msg', payload: { type, message } }),
    close() {
      post({ topic: 'close' });
      return ended;
    },
  };
}
