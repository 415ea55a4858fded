import type { Clock } from '../clock';
import { Emitter, type Event } from '../lifecycle';
import type { Log } from '../process-log';
import { isLevelName, type LevelName, LogLevel, levelNumber, type TraceType } from './levels';
import { textOf } from './line';

export type LogConsole = Omit<Log, 'silent'>;

/** What a program gives its loggers. */
export interface LogHost {
  readonly clock: Pick<Clock, 'now'>;
  /** OB_GENERAL_DEBUG names the level, OB_DEBUG "1" shows every line on the console too. */
  readonly env: Readonly<Record<string, string | undefined>>;
  readonly console: LogConsole;
  /** One way into the back end's log store for all loggers of a program; each has its own unless given. */
  readonly traces?: Emitter<Trace>;
}

export interface LoggerOptions {
  /** Stands before the tag in every line. */
  prefix?: string;
  level?: string;
  /** False leaves the tag out of the lines. */
  isLogTag?: boolean;
  /** Colours a console label, e.g. `util.styleText`. */
  color?: (color: (typeof colors)[LevelName], label: string) => string;
}

export interface Trace {
  type: TraceType;
  text: string;
}

/** Traces travel on this channel to the trading window, which can write them once a user is logged in. */
export const TRACE_CHANNEL = 'log:trace';

const colors = { log: 'blue', info: 'cyan', warn: 'yellow', error: 'red', debug: 'gray', silent: 'gray' } as const;

/**
 * The logger that all others are fronts to: levels, the echo to the console and the way into the back end's log store.
 * A front only says where an entry goes.
 */
export abstract class CLogger implements Log {
  /** The numeric threshold. */
  level: number;
  /** Whether lines are shown on the console too. */
  debugMode: boolean;
  private readonly traces: Emitter<Trace>;
  /** Whoever can write rows into the back end's log store listens here. */
  readonly onTrace: Event<Trace>;

  constructor(
    readonly tag: string,
    protected readonly host: LogHost,
    protected options: LoggerOptions = {},
  ) {
    this.level = levelNumber(options.level ?? host.env['OB_GENERAL_DEBUG']);
    this.debugMode = host.env['OB_DEBUG'] === '1';
    this.traces = host.traces ?? new Emitter();
    this.onTrace = this.traces.event;
  }

  error(...args: unknown[]): void {
    this.entry('error', args);
  }

  warn(...args: unknown[]): void {
    this.entry('warn', args);
  }

  /** Written, but never shown on the console. */
  silent(...args: unknown[]): void {
    this.entry('silent', args);
  }

  info(...args: unknown[]): void {
    this.entry('info', args);
  }

  log(...args: unknown[]): void {
    this.entry('log', args);
  }

  debug(...args: unknown[]): void {
    this.entry('debug', args);
  }

  updateOptions(options: LoggerOptions): this {
    if (isLevelName(options.level)) this.level = LogLevel[options.level];
    this.options = { ...this.options, ...options };
    return this;
  }

  get canWriteToDB(): boolean {
    return this.traces.size > 0;
  }

  /** Hands a text to the back end's log store. False when nobody here can write to it. */
  writeToDB(type: TraceType, data: unknown): boolean {
    if (!this.canWriteToDB) {
      this.error('[writeToDB][error] 没有注册事件处理逻辑', data, type);
      return false;
    }
    this.traces.fire({ type, text: textOf(data) });
    return true;
  }

  /** Where an entry that passed the threshold goes. */
  abstract write(level: LevelName, time: number, args: readonly unknown[]): void;

  private entry(level: LevelName, args: unknown[]): void {
    if (LogLevel[level] > this.level) return;
    if (this.debugMode && level !== 'silent') this.host.console[level](this.label(level), ...args.map(textOf));
    this.write(level, this.host.clock.now(), args);
  }

  private label(level: LevelName): string {
    const { isLogTag = true, color = (_color: string, label: string) => label } = this.options;
    return isLogTag ? `[${this.tag}]` : `[${color(colors[level], level)}]`;
  }
}
