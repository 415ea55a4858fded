import {
  type CachedQuote,
  type Clock,
  type Disposable,
  numberOf,
  type TradeRow,
  textOf,
  toDisposable,
  withTime,
} from '@ob/trade';

export interface FuturesMarketsHost {
  readonly clock: Clock;
  /** All quotes of a market until the answer is disposed, and why none come ('' when they can again). */
  subscribe(market: string, onFault: (fault: string) => void): Disposable;
}

interface Follower {
  readonly stkcode: string;
  /** Until a contract without a price is said to have none. */
  waiting?: Disposable;
  onQuote(quote: CachedQuote): void;
  onFault(fault: string): void;
}

interface Market {
  readonly line: Disposable;
  readonly quotes: Map<string, CachedQuote>;
  readonly followers: Set<Follower>;
  /** Why none come, whatever the contract. */
  fault: string;
}

/** A contract without a price by then has none: it is unknown, over, or nobody quotes it. */
const PATIENCE = 5000;
const NO_QUOTE = '没有行情';

/**
 * The firm pushes futures by market, all contracts in one stream. Who follows a contract hears of that one, at once when
 * its last price is here.
 */
export class FuturesMarkets {
  private readonly markets = new Map<string, Market>();

  constructor(private readonly host: FuturesMarketsHost) {}

  follow(market: string, stkcode: string, onQuote: Follower['onQuote'], onFault: Follower['onFault']): Disposable {
    const follower: Follower = { stkcode, onQuote, onFault };
    const stream = this.markets.get(market) ?? this.open(market);
    stream.followers.add(follower);
    const known = stream.quotes.get(stkcode);
    if (hasPrice(known)) onQuote(known);
    if (stream.fault) onFault(stream.fault);
    else this.expectQuote(stream, follower);
    return toDisposable(() => {
      follower.waiting?.dispose();
      stream.followers.delete(follower);
      if (stream.followers.size || this.markets.get(market) !== stream) return;
      this.markets.delete(market);
      stream.line.dispose();
    });
  }

  /** A price, or a basis, which come as rows of their own. */
  receive(market: string, stkcode: string, row: TradeRow): void {
    const stream = this.markets.get(market);
    if (!stream) return;
    const [known, told] = [stream.quotes.get(stkcode), quoteOf(row)];
    const quote = { ...(isOfSameDay(known, told) && known), ...told, market, stkcode, code: stkcode, isOld: false };
    stream.quotes.set(stkcode, quote);
    if (!hasPrice(quote)) return;
    for (const follower of stream.followers) if (follower.stkcode === stkcode) follower.onQuote(quote);
  }

  private open(market: string): Market {
    const quotes: Market['quotes'] = new Map();
    const followers: Market['followers'] = new Set();
    const line = this.host.subscribe(market, (fault) => {
      // what was pushed before the line was lost is nobody's price any more
      quotes.clear();
      stream.fault = fault;
      for (const follower of followers) {
        follower.waiting?.dispose();
        if (fault) follower.onFault(fault);
        else this.expectQuote(stream, follower);
      }
    });
    const stream: Market = { line, quotes, followers, fault: '' };
    this.markets.set(market, stream);
    return stream;
  }

  private expectQuote({ quotes }: Market, follower: Follower): void {
    const { stkcode, onFault } = follower;
    follower.waiting?.dispose();
    follower.waiting = this.host.clock.after(PATIENCE, () => hasPrice(quotes.get(stkcode)) || onFault(NO_QUOTE));
  }
}

/** A basis may come before the price. By itself it would make the one that is shown look new. */
const hasPrice = (quote: CachedQuote | undefined): quote is CachedQuote => quote?.lastprice !== undefined;

/** Yesterday's limits and settlement are none of today. What tells no day, as a basis, is of the same. */
const isOfSameDay = (known: TradeRow | undefined, { busidate: day }: TradeRow) =>
  !day || !known?.['busidate'] || textOf(known['busidate']) === textOf(day);

const figures =
  /^((last|open|close|high|low|avg|presett|sett|buy|sale)price\d?|(buy|sale)volume\d|max(rise|down)value|volume|amount|basis)$/;

/** The firm's figures may be texts. */
function quoteOf(row: TradeRow): TradeRow {
  const fields = Object.entries(row).map(([name, value]) => [name, figures.test(name) ? numberOf(value) : value]);
  const quote: TradeRow = Object.fromEntries(fields);
  // a basis tells no time
  return row['busidate'] ? withTime(quote) : quote;
}
