import type { Channel, Ipc } from '../../../../shell/common/types';
import type { Clock } from '../clock';
import { type Disposable, DisposableStore, Emitter } from '../lifecycle';
import { isReady, LOG_CHANNEL, LOG_SYNC_CHANNEL, type LogEntry, READY } from './entries';
import type { LevelName } from './levels';
import { textOf } from './line';
import { CLogger, type LogHost } from './logger';

export interface PageLogHost extends LogHost {
  readonly clock: Clock;
  readonly ipc: Pick<Ipc, 'channel'>;
  /** Names the page or process in every line. */
  readonly runEnvId: string;
  /** Only where the log thread starts on demand: starts it. */
  readonly startLogThread?: () => void;
}

/** What the log thread told all loggers, apart from being ready. */
export interface LogMessage {
  name: string;
  message: unknown;
}

/** Enough for a start-up at level debug. Beyond it the oldest entries go: the newest tell why nobody listens. */
const mostWaiting = 20_000;

/** The loggers of one page or process without log files of its own, and their common way to the log thread. */
export class PageLoggers implements Disposable {
  private readonly loggers = new Map<string, PageLogger>();
  private readonly owned = new DisposableStore();
  private readonly messages = this.owned.add(new Emitter<LogMessage>());
  readonly onMessage = this.messages.event;
  private readonly channel: Channel;
  private waiting: LogEntry[] | undefined = [];
  private lost = 0;

  constructor(private readonly host: PageLogHost) {
    this.channel = host.ipc.channel(LOG_CHANNEL);
    const answers = host.ipc.channel(LOG_SYNC_CHANNEL);
    this.owned.add(answers.onMessage((message) => this.receive(message)));
    this.owned.add(
      host.clock.after(3000, () => {
        if (this.waiting) host.console.warn('[log][timeout] send to ready', host.runEnvId);
      }),
    );
    this.owned.add({ dispose: () => [this.channel, answers].forEach((channel) => void channel.close()) });
    if (host.startLogThread) host.startLogThread();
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
