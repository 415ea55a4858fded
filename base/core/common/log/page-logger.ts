import type { Channel, Ipc } from '../../../../shell/common/types';
import type { Clock } from '../clock';
import { type Disposable, DisposableStore, Emitter, type Event } from '../lifecycle';
import { GONE, isReady, LOG_CHANNEL, LOG_SYNC_CHANNEL, type LogEntry, READY } from './entries';
import { type LevelName, LogLevel } from './levels';
import { textOf } from './line';
import { CLogger, type LogHost } from './logger';

export interface PageLogHost extends LogHost {
  readonly clock: Clock;
  readonly ipc: Pick<Ipc, 'channel'>;
  /** Names the page or process in every line. */
  readonly runEnvId: string;
  /** Only where the log thread starts on demand: starts it, and tells when it has died. */
  readonly startLogThread?: () => { readonly onClose: Event<void> };
  /**
   * Milliseconds for which lines are gathered before they leave together; what warns or tells an error takes them along at
   * once. A line by itself costs three threads more than most calls that it tells of.
   */
  readonly gathers?: number;
}

/** What the log thread told all loggers, apart from being ready. */
export interface LogMessage {
  name: string;
  message: unknown;
}

/** Enough for a start-up at level debug. Beyond it the oldest entries go: the newest tell why nobody listens. */
const mostWaiting = 20_000;
/** Before a log thread that died is followed by another; one that dies at its start must not keep the machine busy. */
const pause = 200;
const longPause = 10_000;

/** The loggers of one page or process without log files of its own, and their common way to the log thread. */
export class PageLoggers implements Disposable {
  private readonly loggers = new Map<string, PageLogger>();
  private readonly owned = new DisposableStore();
  private readonly messages = this.owned.add(new Emitter<LogMessage>());
  readonly onMessage = this.messages.event;
  private readonly channel: Channel;
  private readonly answers: Channel;
  private waiting: LogEntry[] = [];
  private isHeard = false;
  private planned: Disposable | undefined;
  private lost = 0;

  constructor(private readonly host: PageLogHost) {
    this.channel = host.ipc.channel(LOG_CHANNEL);
    this.answers = host.ipc.channel(LOG_SYNC_CHANNEL);
    this.owned.add(this.answers.onMessage((message) => this.receive(message)));
    this.owned.add(
      host.clock.after(3000, () => {
        if (!this.isHeard) host.console.warn('[log][timeout] send to ready', host.runEnvId);
      }),
    );
    this.owned.add({ dispose: () => [this.channel, this.answers].forEach((channel) => void channel.close()) });
    if (host.startLogThread) this.keepThread(host.startLogThread);
    else this.channel.postMessage(READY);
  }

  /** The one logger of a tag. Its first line tells the run. */
  readonly getLogger = (tag = 'general'): PageLogger => {
    const known = this.loggers.get(tag);
    if (known) return known;
    if (!/\w/.test(tag)) throw new Error('Logger tag expected');
    const logger = new PageLogger(tag, this.host, (entry) => this.post(entry));
    this.loggers.set(tag, logger);
    logger.info(`[APP_START_SN:${this.host.env['APP_START_SN'] ?? ''}][tag:${tag}]`);
    return logger;
  };

  /** What was gathered leaves now, as the page may be gone in a moment. */
  flush(): void {
    this.planned?.dispose();
    this.planned = undefined;
    if (!this.isHeard) return;
    const entries = this.waiting;
    this.waiting = [];
    if (this.lost) {
      const msg = [
        `[${this.host.runEnvId}]`,
        `${this.lost} earlier entries were dropped: the log thread came too late`,
      ];
      entries.unshift({ type: 'warn', time: this.host.clock.now(), msg });
      this.lost = 0;
    }
    if (entries.length) this.channel.postMessage(entries);
  }

  dispose(): void {
    this.flush();
    this.owned.dispose();
  }

  private keepThread(start: NonNullable<PageLogHost['startLogThread']>): void {
    const { clock, console } = this.host;
    const began = clock.passed();
    start().onClose(() => {
      console.error('[log] the log thread died and is started again');
      this.answers.postMessage(GONE);
      this.isHeard = false;
      const wait = clock.passed() - began < longPause ? longPause : pause;
      this.owned.add(clock.after(wait, () => this.keepThread(start)));
    });
  }

  private post(entry: LogEntry): void {
    this.waiting.push(entry);
    if (this.isHeard) {
      const { clock, gathers } = this.host;
      if (!gathers || LogLevel[entry.type] <= LogLevel.warn) this.flush();
      else this.planned ??= clock.after(gathers, () => this.flush());
    } else if (this.waiting.length > mostWaiting) {
      this.waiting.shift();
      this.lost++;
    }
  }

  private receive(message: unknown): void {
    if (isReady(message)) {
      this.isHeard = true;
      return this.flush();
    }
    const { topic, type } = Object(message) as { topic?: unknown; type?: unknown };
    if (type === GONE.type) this.isHeard = false;
    const name = topic || type;
    if (typeof name === 'string') this.messages.fire({ name, message });
  }
}

export class PageLogger extends CLogger {
  private readonly name: string;

  constructor(
    tag: string,
    host: PageLogHost,
    private readonly post: (entry: LogEntry) => void,
  ) {
    super(tag, host);
    this.name = tag === host.runEnvId ? `[${tag}]` : `[${host.runEnvId}][${tag}]`;
  }

  override write(type: LevelName, time: number, args: readonly unknown[]): void {
    this.post({ type, time, msg: [this.name, ...args.map(textOf)] });
  }
}
