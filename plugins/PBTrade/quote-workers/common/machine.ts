import { QuoteResult } from '@ob/quotes';
import { type Clock, type Disposable, DisposableStore, Emitter } from '@ob/trade';
import { type Answer, type Connect, failure, type Header } from './connect';
import type { QuoteSdkConfigStore } from './settings';
import type { SubManager } from './sub-manager';

export interface QuoteClient {
  readonly connect: Connect;
  /** The user's own line: for what he keeps at the quote servers. */
  own(): Connect;
  readonly subs: SubManager;
  readonly settings: QuoteSdkConfigStore;
  readonly clock: Pick<Clock, 'now' | 'passed' | 'every'>;
}

export type Props = Readonly<Record<string, unknown>>;

/** What makes one kind of request different from the others. */
export interface MachineKind {
  command: number;
  /** Goes over the user's own line. */
  isOwn?: boolean;
  /** Changes something, so it fails when nothing can carry it now. */
  isPrompt?: boolean;
  /** The request's message, from what the caller gave. */
  fields(props: Props, client: QuoteClient): Props;
  header?(props: Props, client: QuoteClient): Partial<Header>;
  /** With `subscribe`, the server pushes changes under this topic. */
  topic?(fields: Props): string;
  /** Its answers tell what holds for a day, and pushes don't. */
  isOfDay?: boolean;
  /** With `subscribe`, the request is repeated after so many milliseconds. */
  every?(props: Props, client: QuoteClient): number;
  /** Of two that were not told yet only this one is: what remains of them. */
  latest?(before: object, after: object): object;
  /** Made once for each machine: turns answers and pushes into what is told. Nothing is not told. */
  merge?(machine: Machine, client: QuoteClient): (answer: Answer) => object | undefined;
}

/** So long an answer may take before whoever looks is told that there is none, and it is asked for again. */
const PATIENCE = 10_000;

/**
 * One request with all that follows from it: its answer, the pushes of its topic or its repetitions, and the same
 * request again after a lost connection. Nothing is sent before `request`.
 */
export class Machine implements Disposable {
  /** What the caller gave. */
  private props: Props;
  private fields: Props;
  private clientSeq = 0;
  /** Since when an answer is awaited, if one is. */
  private waitsSince: number | undefined;
  private topic = '';
  private readonly following = new DisposableStore();
  private readonly answers = new Emitter<object>();
  private readonly merge: (answer: Answer) => object | undefined;
  /** Answers, pushes and failures ({ error }). */
  readonly onData = this.answers.event;
  private readonly connect: Connect;

  constructor(
    private readonly client: QuoteClient,
    private readonly kind: MachineKind,
    props: Props = {},
  ) {
    this.connect = kind.isOwn ? client.own() : client.connect;
    this.props = props;
    this.fields = kind.fields(props, client);
    this.merge = kind.merge?.(this, client) ?? ((answer) => answer);
  }

  get given(): Props {
    return this.props;
  }

  /** Whether more than one answer comes. */
  get isLasting(): boolean {
    return Boolean(this.props['subscribe'] && (this.kind.topic || this.kind.every));
  }

  request(): this {
    const { kind, connect } = this;
    this.following.clear();
    if (this.isLasting) this.follow();
    else if (kind.isPrompt) this.following.add(connect.onLost(() => this.fail()));
    if (kind.isPrompt && connect.isOffline) this.fail();
    else this.send();
    return this;
  }

  /** Asks with some parameters changed; those that are not named stay. */
  set(props?: Props): void {
    if (!props) return;
    this.stop();
    this.props = { ...this.props, ...props };
    this.fields = this.kind.fields(this.props, this.client);
    this.request();
  }

  /** Only the latest request's answer counts. */
  reQuery(): void {
    this.connect.forget(this.clientSeq);
    this.send();
  }

  /**
   * Asks again unless the answer is on its way: on a slow line the next request would come before each answer, and nobody
   * would ever get one.
   */
  repeat(): void {
    const { connect, waitsSince } = this;
    // it is asked for as soon as there is a line again
    if (connect.isOffline || this.isAwaited) return;
    this.reQuery();
    if (waitsSince !== undefined) this.receive(failure(QuoteResult.RET_TIMEOUT));
  }

  /** Asks for what pushes don't bring. They go on whatever becomes of it, so that nobody hears of a failure. */
  refresh(): void {
    if (this.connect.isOffline || this.isAwaited) return;
    this.connect.forget(this.clientSeq);
    this.send(true);
  }

  private get isAwaited(): boolean {
    const { client, waitsSince } = this;
    return waitsSince !== undefined && client.clock.passed() - waitsSince < PATIENCE;
  }

  /** Another day has begun, and nothing may have been pushed yet. */
  beginDay(): void {
    if (this.kind.isOfDay && this.isLasting) this.refresh();
  }

  dispose(): void {
    this.stop();
    this.answers.dispose();
  }

  private follow(): void {
    const { kind, connect, client } = this;
    this.following.add(connect.onReconnected(() => this.reQuery()));
    this.following.add(connect.onLost(() => this.receive(failure(QuoteResult.RET_NETERR))));
    if (kind.topic) {
      const topic = kind.topic(this.fields);
      this.following.add(connect.on(topic, (push) => this.receive(push)));
      // the request itself asks the server to push
      if (!this.topic) client.subs.addToSubMap(topic);
      this.topic = topic;
    } else if (kind.every) {
      this.following.add(client.clock.every(kind.every(this.props, client), () => this.repeat()));
    }
    if (connect.isOffline) this.receive(failure(QuoteResult.RET_NETERR));
  }

  private fail(): void {
    this.connect.forget(this.clientSeq);
    this.receive(failure(QuoteResult.RET_NETERR));
  }

  private stop(): void {
    this.connect.forget(this.clientSeq);
    this.following.clear();
    if (this.topic) this.client.subs.unSub(this.topic);
    this.topic = '';
  }

  private send(isQuiet = false): void {
    const { kind, client, props } = this;
    const header = { cmd: kind.command, ...kind.header?.(props, client) };
    this.waitsSince = client.clock.passed();
    this.clientSeq = this.connect.send(header, this.fields, (answer) => {
      this.waitsSince = undefined;
      if (!isQuiet || !answer['error']) this.receive(answer);
    });
  }

  private receive(answer: Answer): void {
    const told = answer['error'] ? answer : this.merge(answer);
    if (told) this.answers.fire(told);
  }
}
