/*
 * Serves made-up second-level data over sockets to clients that have logged in. A subscription is
 * answered at once with a full picture, and a timer then sends each line whatever has changed
 * since the number that the line remembers for that security. Messages go out through say, which
 * numbers them per line and lets the faults act on them, while the answer to a login goes out
 * directly.
 */
import type { ListenOptions } from 'node:net';
import type { AmaStream } from '../../base/schema/common/level2/ama-feed';
import type { OrderData } from '../../base/schema/common/level2/messages';
import type { Faults } from '../common/faults';
import { level2Password } from '../common/level2-accounts';
import { DeepBooks } from '../common/quotes/deep-books';
import type { Listed } from '../common/quotes/listing';
import { timeText } from '../common/quotes/raw-values';
import type { Firm } from './firm';
import { openSocketSite, type Served, type SiteLine, type SocketSite } from './socket-site';

const PUSH_MS = 200;
const BEAT = 1000;
/**
 * From the exchange number in a request to the listing's own; exchIdOf goes the other way.
 */
const exchanges: Readonly<Record<number, number>> = { 1: 101, 2: 105 };

/** What the practice add-on asks. */
export type AmaRequest =
  | { ask: 'login'; user: string; password: string }
  | { ask: 'subscribe' | 'unsubscribe'; kind: 'tick' | 'order'; exchId: number; code: string };

/** And what it hears. All but the answer to the login are numbered: who misses one has an incomplete picture. */
export type AmaSaid =
  | { said: 'login'; isIn: boolean }
  | { said: 'beat'; no: number }
  | { said: 'tick'; no: number; record: object }
  | { said: 'order'; no: number; record: object; stream: AmaStream };

interface Line {
  isIn: boolean;
  no: number;
  /**
   * The number of the book last told to this line, so push can see whether there is a newer one.
   * The map beside it holds the last trade number in the same way.
   */
  readonly books: Map<Listed, number>;
  readonly trades: Map<Listed, number>;
  say(kind: 'beat' | 'tick' | 'order', fields?: object): void;
}

/** The exchanges' data as the practice add-on gets it. Faults find what is said by the topics "ama.tick" and "ama.order". */
export async function openAmaServer(
  site: { name: string; place: ListenOptions; every?: number },
  { clock, listing, market, prices }: Pick<Firm, 'clock' | 'listing' | 'market' | 'prices'>,
  faults: Faults,
): Promise<SocketSite> {
  const books = new DeepBooks(clock, market, prices);
  const lines = new Set<Line>();

  function accept({ send }: SiteLine): Served {
    const line: Line = {
      ...{ isIn: false, no: 0, books: new Map(), trades: new Map() },
      say(said, fields) {
        // The number is used up before the faults decide about delivery. A message that they drop
        // thus leaves a gap, by which the client notices the loss.
        const text = JSON.stringify({ said, no: ++line.no, ...fields });
        faults.deliver({ topic: `ama.${said}`, site: site.name }, () => send(text));
      },
    };
    return {
      onClose: () => lines.delete(line),
      receive(data) {
        const request = JSON.parse(String(data)) as AmaRequest;
        if (request.ask === 'login') {
          const isRefused = faults.take('refuse', { topic: 'ama.login', site: site.name });
          // A fault can refuse a login even when the password is right. Only a line that is let in
          // joins the set that gets pushes and beats.
          line.isIn = !isRefused && level2Password(request.user) === request.password;
          if (line.isIn) lines.add(line);
          return send(JSON.stringify({ said: 'login', isIn: line.isIn }));
        }
        if (!line.isIn) throw new Error('a request before the login');
        // An unknown exchange number becomes 0. If the listing finds nothing, the request is
        // passed over without an answer.
        const one = listing.get(exchanges[request.exchId] ?? 0, request.code);
        const followed = request.kind === 'tick' ? line.trades : line.books;
        if (!one) return;
        if (request.ask === 'unsubscribe') followed.delete(one);
        else if (request.kind === 'tick') tellTrades(line, one, 0);
        else tellBook(line, one, 'snapshot');
      },
    };
  }

  function tellBook(line: Line, one: Listed, stream: AmaStream): void {
    // A book that some line already follows is read with get, and moving it on is left to push.
    // One that nobody follows is fetched with look.
    const { no, data } = [...lines].some((other) => other.books.has(one)) ? books.get(one) : books.look(one);
    line.books.set(one, no);
    line.say('order', { record: recordOf(one, no, data, stream), stream });
  }

  function tellTrades(line: Line, one: Listed, after: number): void {
    const trades = books.trades(one, 20).filter(({ no }) => no > after);
    // With no new trades the old mark stays. A subscription starts from 0, so it gets the recent
    // trades at once.
    line.trades.set(one, trades.at(-1)?.no ?? after);
    for (const { no, time, price, volume, direction } of trades) {
      const record = {
        ...{
          SecurityID: one.security.code,
          exchId: exchIdOf(one),
          ApplSeqNum: no,
          TradePrice: price,
          TradeQty: volume,
        },
        // whose order came later wanted the trade
        ...{ TradeBSFlag: 'N', BidApplSeqNum: direction === 1 ? 2 : 1, OfferApplSeqNum: direction === 2 ? 2 : 1 },
        ...{ ExecType: 'F', TransactTime: timeText(time) },
      };
      line.say('tick', { record });
    }
  }

  function push(): void {
    // The set makes a book that several lines follow be looked at once per round, so they are all
    // compared with the same number afterwards.
    for (const one of new Set([...lines].flatMap((line) => [...line.books.keys()]))) books.look(one);
    for (const line of lines) {
      // tellBook stores the new number under a key that is already in the map, so the loop does
      // not come to it again.
      for (const [one, no] of line.books) if (books.get(one).no !== no) tellBook(line, one, 'book');
      for (const [one, last] of line.trades) tellTrades(line, one, last);
    }
  }

  const server = await openSocketSite({ ...site, clock }, faults, accept);
  const running = [
    clock.every(site.every ?? PUSH_MS, push),
    clock.every(BEAT, () => {
      // Beats are numbered too, so a loss shows within about a second even when nothing is traded.
      for (const line of lines) line.say('beat');
    }),
  ];
  return {
    ...server,
    stop() {
      // The timers end before the site does, so no push or beat starts while it is closing.
      for (const one of running) one.dispose();
      return server.stop();
    },
  };
}

function exchIdOf({ exchange }: Listed): number {
  return exchange === exchanges[1] ? 1 : 2;
}

/** After the first one a record leaves out what stays the same all day. */
function recordOf(one: Listed, no: number, data: OrderData, stream: AmaStream): object {
  // Levels become one flat list, price before volume: two levels 10.1 × 300 and 10.0 × 500 give
  // [10.1, 300, 10.0, 500].
  const inTurns = (levels: OrderData['askOrders']) => levels.flatMap(({ price, volume }) => [price, volume]);
  return {
    ...{ SecurityID: one.security.code, exchId: exchIdOf(one), LastTickSeq: no, LastTickTime: timeText(data.time) },
    ...{ TradePx: data.last, HighPx: data.high, LowPx: data.low },
    ...{ TotalVolumeTrade: data.volume, TotalValueTrade: data.amount },
    ...{ bid: inTurns(data.bidOrders), offer: inTurns(data.askOrders) },
    ...(stream === 'snapshot' && {
      ...{ OpenPx: data.open, PrevClosePx: data.close, highLimited: data.upperLimit, lowLimited: data.lowerLimit },
    }),
  };
}
