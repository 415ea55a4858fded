import type { Channel, Ipc } from '../../../../shell/common/types';
import type { Clock } from '../clock';
import { type Disposable, DisposableStore, Emitter, type Event } from '../lifecycle';
import { GONE, isReady, LOG_CHANNEL, LOG_SYNC_CHANNEL, type LogEntry, READY } from './entries';
import type { LevelName } from './levels';
import { textOf } from './line';
import { CLogger, type LogHost } from './logger';

export interface PageLogHost extends LogHost {
  readonly clock: Clock;
  readonly ipc: Pick<Ipc, 'channel'>;
  /** Names the page or process in every line. */
  readonly runEnvId: string;
  /** Only where the log thread starts on demand: starts it, and tells when it has died. */
  readonly startLogThread?: () => { readonly onClose: Event<void> };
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
  private waiting: LogEntry[] | undefined = [];
  private lost = 0;

  constructor(private readonly host: PageLogHost) {
    this.channel = host.ipc.channel(LOG_CHANNEL);
    this.answers = host.ipc.channel(LOG_SYNC_CHANNEL);
    this.owned.add(this.answers.onMessage((message) => this.receive(message)));
    this.owned.add(
      host.clock.after(3000, () => {
        if (this.waiting) host.console.warn('[log][timeout] send to ready', host.runEnvId);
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

  dispose(): void {
    this.owned.dispose();
  }

  private keepThread(start: NonNullable<PageLogHost['startLogThread']>): void {
    const { clock, console } = this.host;
    const began = clock.passed();
    start().onClose(() => {
      console.error('[log] the log thread died and is started again');
      this.answers.postMessage(GONE);
      this.waiting ??= [];
      const wait = clock.passed() - began < longPause ? longPause : pause;
      this.owned.add(clock.after(wait, () => this.keepThread(start)));
    });
  }

  private post(entry: LogEntry): void {
    if (!this.waiting) return this.channel.postMessage([entry]);
    this.waiting.push(entry);
    if (this.waiting.length <= mostWaiting) return;
    this.waiting.shift();
    this.lost++;
  }

  private receive(message: unknown): void {
    if (isReady(message)) return this.flush();
    const { topic, type } = Object(message) as { topic?: unknown; type?: unknown };
    if (type === GONE.type) this.waiting ??= [];
    const name = topic || type;
    if (typeof name === 'string') this.messages.fire({ name, message });
  }

  private flush(): void {
    const entries = this.waiting ?? [];
    this.waiting = undefined;
    if (this.lost) {
      const msg = [
        `[${this.host.runEnvId}]`,
        `${this.lost} earlier entries were dropped: the log thread came too late`,
      ];
      entries.unshift({ type: 'warn', time: this.host.clock.now(), msg });
    }
    if (entries.length) this.channel.postMessage(entries);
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
