import { join } from 'node:path';
import type { Clock } from '../../common/clock';
import { type LevelName, LogLevel } from '../../common/log/levels';
import { textOf } from '../../common/log/line';
import { CLogger, type LoggerOptions, type LogHost } from '../../common/log/logger';
import { getPaths } from '../env';
import { LogWriterProxy, setServerTimeDiff, type WriterKind } from './log-writer-proxy';

export interface FileLoggerOptions extends LoggerOptions {
  /** A folder, or the path of a file that ends in ".log". Without one the day's folder of this run is taken. */
  logDir?: string;
  type?: WriterKind;
  writerScript?: string;
  /** What the server's clock is ahead of ours, in milliseconds; for all log files of the process. */
  timeDiff?: number;
}

export interface FileLogHost extends LogHost {
  readonly clock: Clock;
}

/** The logger of a process that writes its own file, "<folder>/<tag>.log". */
export class FileLogger extends CLogger {
  private file: LogWriterProxy | undefined;

  constructor(
    tag: string,
    protected override readonly host: FileLogHost,
    protected override options: FileLoggerOptions = {},
  ) {
    super(tag, host, options);
    this.setLogDir(options.logDir ?? getPaths().logToday);
  }

  get path(): string {
    return this.file?.path ?? '';
  }

  /** From here on the lines go to another folder or file. An empty one changes nothing. */
  setLogDir(dir: string): this {
    if (!dir) return this;
    const path = dir.endsWith('.log') ? dir : join(dir, `${this.tag}.log`);
    if (path === this.path) return this;
    void this.file?.close();
    const { type, writerScript } = this.options;
    const level = Object.keys(LogLevel)[this.level];
    this.file = new LogWriterProxy(path, { clock: this.host.clock, level, kind: type, writerScript });
    this.info('Log Path:', path);
    return this;
  }

  override updateOptions(options: FileLoggerOptions): this {
    super.updateOptions(options);
    if (options.timeDiff !== undefined) setServerTimeDiff(options.timeDiff);
    return this.setLogDir(options.logDir ?? '');
  }

  override write(level: LevelName, time: number, args: readonly unknown[]): void {
    if (!this.file) {
      this.host.console.error('[CLogger][write] fileLogger 未初始化', this.tag, ...args.map(textOf));
      return;
    }
    const { prefix = '', isLogTag = true } = this.options;
    const head = this.tag && isLogTag ? `${prefix}[${this.tag}]` : prefix;
    this.file.log(level, time, [head, ...args.map(textOf)].join(' '));
  }

  /** Settles when all lines are on the disk. */
  async close(): Promise<void> {
    await this.file?.close();
  }
}
