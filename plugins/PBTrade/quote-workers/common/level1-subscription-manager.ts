import {
  type Disposable,
  type Event,
  fixMarket,
  marketType,
  type OnQuote,
  type OnStatus,
  processLog,
  type QuoteFailure,
  type QuoteRecord,
  type SubInfo,
  type SubResult,
} from '@ob/trade';

/** The watch of one security: a `StockRealtime`. */
export interface Watch extends Disposable {
  set(market: string, code: string, pb?: boolean): void;
  readonly onUpdate: Event<QuoteRecord | QuoteRecord[]>;
  readonly onFailure: Event<QuoteFailure['error'] | undefined>;
}

interface Subscriber {
  onData: OnQuote;
  onStatus: OnStatus;
}

interface Instrument {
  market: string;
  code: string;
  watch: Watch;
  last?: QuoteRecord;
  failure?: QuoteFailure['error'];
  readonly subscribers: Map<string, Subscriber>;
}

/** Markets whose quotes come from the level-1 servers. Futures have a feed of their own. */
const markets = new Set<string>([marketType.sz, marketType.sh, marketType.ggt, marketType.szgt, marketType.NT]);
/** Options have an exchange of their own, which the worker looks up. */
const option = /^\d{8}$/;

/**
 * The engine of ordinary live quotes. However many subscribe to a security, it is watched once. They get each new quote,
 * and hear when its price is old ({ errno, errmsg }) and when it isn't any more ({ errno: 0 }).
 */
export class Level1SubscriptionManager {
  private readonly instruments = new Map<string, Instrument>();
  private lastId = 0;

  constructor(private readonly createWatch: () => Watch) {}

  sub({ market, code }: Pick<SubInfo, 'market' | 'code'>, onData: OnQuote, onStatus: OnStatus = () => {}): SubResult {
    if (!markets.has(market) || !code) {
      processLog.warn('[L1] no such quotes', market, code);
      return {};
    }
    const subId = `${code}:${market}_level1_${++this.lastId}`;
    const known = this.instruments.get(`${code}:${market}`);
    const instrument = known ?? this.begin(market, code);
    const subscriber = { onData, onStatus };
    instrument.subscribers.set(subId, subscriber);
    // who comes later sees at once what the others see
    const tellLast = () => {
      if (instrument.subscribers.get(subId) !== subscriber) return;
      if (instrument.last) onData(messageOf(instrument, instrument.last));
      if (instrument.failure) onStatus(statusOf(instrument.failure));
    };
    if (known) queueMicrotask(tellLast);
    return { subId, type: 'order' };
  }

  /** True when something was ended. */
  unsub(which: string | OnQuote): boolean {
    for (const instrument of this.instruments.values()) {
      for (const [subId, { onData }] of instrument.subscribers) {
        if (which !== subId && which !== onData) continue;
        instrument.subscribers.delete(subId);
        if (!instrument.subscribers.size) this.end(instrument);
        return true;
      }
    }
    return false;
  }

  unSubAll(): void {
    for (const instrument of this.instruments.values()) this.end(instrument);
  }

  /** Of a security that somebody watches. */
  getLastStock(market: string, code: string): QuoteRecord | undefined {
    return this.instruments.get(`${code}:${market}`)?.last;
  }

  private begin(market: string, code: string): Instrument {
    const watch = this.createWatch();
    const instrument: Instrument = { market, code, watch, subscribers: new Map() };
    this.instruments.set(`${code}:${market}`, instrument);
    watch.onUpdate((quote) => {
      instrument.last = quote as QuoteRecord;
      for (const { onData } of [...instrument.subscribers.values()]) onData(messageOf(instrument, instrument.last));
    });
    watch.onFailure((failure) => {
      instrument.failure = failure;
      for (const { onStatus } of [...instrument.subscribers.values()]) onStatus(statusOf(failure));
    });
    watch.set(fixMarket(market), code, option.test(code));
    return instrument;
  }

  private end(instrument: Instrument): void {
    instrument.watch.dispose();
    instrument.subscribers.clear();
    this.instruments.delete(`${instrument.code}:${instrument.market}`);
  }
}

function messageOf({ market, code }: Instrument, data: QuoteRecord) {
  return { type: 'order', data, code, market };
}

function statusOf(failure: QuoteFailure['error'] | undefined) {
  return failure ? { errno: failure.code, errmsg: failure.text } : { errno: 0, errmsg: '' };
}
