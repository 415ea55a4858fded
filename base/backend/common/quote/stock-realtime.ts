import { type Disposable, DisposableStore, Emitter } from '../../../core/common/lifecycle';
import { FuturesBasisSubTopic, FuturesQuoteSubTopic, transMarket } from '../../../core/common/trade/quote-constants';
import { isRecord } from '../../../core/common/trade/row';
import type { Quote, SecuInfo } from '../../../schema/common/quote/records';
import { newMessageId } from '../envelope';
import type { FuturesQuoteConnectionProxy } from './futures-quote-proxy';
import { LiveQuote } from './live-quote';
import type { QuoteLine } from './quote-line';
import type { QuoteFailure, QuoteRecord } from './quote-record';

export interface QuotedSecurity {
  market: string;
  code: string;
  /** Where it is quoted, when that isn't its market's own exchange: options have others. */
  exchange?: number;
}

/** The live quote of one security ("rt") or of a fixed list of them ("RTBatch"), for as long as a panel watches it. */
export class StockRealtime implements Disposable {
  /** Names this watch at the quote worker. */
  readonly sdkID = newMessageId();
  market = '';
  code = '';
  private isWatching = false;
  private readonly updates = new Emitter<QuoteRecord | QuoteRecord[]>();
  private readonly failures = new Emitter<QuoteFailure['error'] | undefined>();
  private readonly owned = new DisposableStore();
  /** The market topics that this panel holds. */
  private readonly topics = new Map<string, Disposable>();
  /** A list for "RTBatch". */
  readonly onUpdate = this.updates.event;
  /** Why no price comes: what was shown last is old from now on. Nothing when prices come again. */
  readonly onFailure = this.failures.event;
  private hasFailed = false;
  private info: SecuInfo | undefined;

  constructor(
    private readonly line: Pick<QuoteLine, 'send' | 'on'>,
    private readonly futures: Pick<FuturesQuoteConnectionProxy, 'subscribe'>,
    readonly type: 'rt' | 'RTBatch' = 'rt',
    readonly ids: readonly QuotedSecurity[] = [],
  ) {
    for (const answer of ['rt-response-', 'rtbatch-response-']) {
      this.owned.add(line.on(answer + this.sdkID, (quote) => this.receive(quote)));
    }
  }

  get isRunning(): boolean {
    return this.isWatching;
  }

  /** Ends the watch before it; without a market or code there is none after it. */
  set(market: string, code: string, pb = false): void {
    this.endWatch();
    if (!market || !code) return;
    Object.assign(this, { market, code });
    this.info = undefined;
    const id = this.sdkID;
    if (this.type === 'RTBatch') {
      const ids = this.ids.map(({ market, code, exchange = transMarket(market) }) => ({ exchange, code }));
      this.line.send('rtbatch-request', JSON.stringify({ id, ids, subscribe: false }));
    } else {
      this.line.send('rt-request', JSON.stringify({ id, exchange: transMarket(market), market, code, pb }));
    }
    this.isWatching = true;
  }

  endWatch(): void {
    if (!this.isWatching) return;
    this.isWatching = this.hasFailed = false;
    this.line.send('sdk-destroy', JSON.stringify({ id: this.sdkID }));
  }

  /** All quotes of a futures market, and their basis. Other markets have no such topics. */
  subFuturesQuote(market: string): void {
    for (const topic of topicsOf(market)) this.subTopic(topic);
  }

  unsubFuturesQuote(market: string): void {
    for (const topic of topicsOf(market)) this.unSubTopic(topic);
  }

  subTopic(topic: string): void {
    if (this.topics.has(topic)) return;
    const tell = (text: string) => this.failures.fire(text ? { code: -1, text } : undefined);
    this.topics.set(topic, this.futures.subscribe(topic, tell));
  }

  unSubTopic(topic: string): void {
    this.topics.get(topic)?.dispose();
    this.topics.delete(topic);
  }

  dispose(): void {
    this.endWatch();
    for (const topic of [...this.topics.keys()]) this.unSubTopic(topic);
    this.owned.dispose();
    this.updates.dispose();
    this.failures.dispose();
  }

  private receive(answer: unknown): void {
    const failure = isRecord(answer) ? (answer['error'] as QuoteFailure['error'] | undefined) : undefined;
    if (failure || this.hasFailed) this.failures.fire(failure);
    this.hasFailed = Boolean(failure);
    if (failure) return;
    if (Array.isArray(answer)) return this.updates.fire(answer.map((quote: Quote) => new LiveQuote(quote)));
    const quote = answer as Quote;
    // what doesn't change with the price comes with the first answer only
    this.info = quote.info ?? this.info;
    this.updates.fire(new LiveQuote(quote, this.info));
  }
}

type FuturesMarket = keyof typeof FuturesBasisSubTopic;

function topicsOf(market: string): string[] {
  if (!Object.hasOwn(FuturesBasisSubTopic, market)) return [];
  return [FuturesQuoteSubTopic[market as FuturesMarket], FuturesBasisSubTopic[market as FuturesMarket]];
}
