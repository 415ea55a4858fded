/*
 * Turns raw records, as objects or JSON text, into trades and books under one key per security,
 * and remembers the latest of both. A record is first read, then checked against the
 * subscriptions, and only then joined with what is known: a trade is put into a short list in
 * order, a book takes over fields and changes from the one before. That memory is shared by
 * successive calls, so it has to be dropped when a security is no longer followed. A record that
 * can't be read is logged and yields nothing, and the next one is handled as usual.
 */
import { type AmaStream, level2Bases } from '@ob/quotes';
import type { BookBody, Level2BookSnapshot, Level2Trade } from '@ob/trade';
import { type Clock, isRecord, processLog, quoteSubKeys, type TradeRow, textOf } from '@ob/trade';
import { levelChanges } from '../book-changes';
import { keyOf, nextReceipt } from '../feed';
import type { Kind, SubCounter } from '../sub-counter';
import { dayIn, parseDigitDate } from './digit-date';

// What the add-on says of single trades and books becomes what is shown. Its fields keep their names.

/** What became of a record. "unsub": nobody wants to hear of this security. */
export interface Handled {
  key: string;
  action: 'send' | 'unsub';
  code: string;
  market: string | undefined;
  /**
   * Set for books alone. After a trade the caller finds the list in `ticks` under `key`.
   */
  data?: Level2BookSnapshot;
  /** The record has what has changed in a book that isn't known, or is the day before's. */
  lacksWhole?: boolean;
}

/**
 * The latest trades of one security, oldest first, with the bases by which their prices and
 * quantities are to be divided.
 */
export interface Level2TickBatch {
  data: readonly Level2Trade[];
  code: string;
  market: string;
  priceBase: number;
  numBase: number;
}

/** The fields that are taken over. */
const tradeFields = ['TradePrice', 'TradeQty', 'TradeBSFlag', 'TransactTime'];
const bookFields = [
  ...['TradePx', 'HighPx', 'LowPx', 'OpenPx', 'PrevClosePx', 'highLimited', 'lowLimited'],
  ...['TotalVolumeTrade', 'TotalValueTrade'],
  ...['bidPrice', 'bidOrderQty', 'offerPrice', 'offerOrderQty'],
];
const { ExcdIdToMarket } = quoteSubKeys;
/**
 * The vocabulary's table turned round, from number to market. The keys are text because `exchId`
 * is read as text.
 */
const markets = new Map(Object.entries(ExcdIdToMarket).map(([market, exchId]) => [String(exchId), market]));

export class AmaRecords {
  readonly ticks = new Map<string, Level2TickBatch>();
  /**
   * The last book of each security is what the next one is compared with, its changes included.
   */
  readonly books = new Map<string, Level2BookSnapshot>();

  constructor(
    private readonly clock: Pick<Clock, 'now'>,
    private readonly counter: Pick<SubCounter, 'hasSub'>,
    private readonly logPrefix: () => string,
  ) {}

  clear(): void {
    this.ticks.clear();
    this.books.clear();
  }

  /** Nobody follows it any more: what comes when somebody does again is no continuation. */
  forget(kind: Kind, key: string): void {
    (kind === 'tick' ? this.ticks : this.books).delete(key);
  }

  handlerOnTick(record: unknown, tickSize = 20): Handled | undefined {
    try {
      return this.takeTick(readRecord(record), tickSize);
    } catch (error) {
      processLog.warn(`${this.logPrefix()}[tick][err]`, error);
      return undefined;
    }
  }

  handlerOnData(record: unknown, stream: AmaStream): Handled | undefined {
    try {
      const read = readRecord(record);
      // The fields may stand in a `body` or directly in the record.
      return this.takeBook(isRecord(read['body']) ? read['body'] : read, stream);
    } catch (error) {
      processLog.warn(`${this.logPrefix()}[order][err]`, error);
      return undefined;
    }
  }

  private takeTick(record: TradeRow, tickSize: number): Handled | undefined {
    // a cancelled order
    if (Number(record['ExecType']) === 4) return undefined;
    const handled = handledOf(record);
    const { key, code, market = '' } = handled;
    // "unsub" is for a security without any subscription. If only its books are wanted, the trade
    // is dropped without a word by the next check.
    if (!this.counter.hasSub(key)) return { ...handled, action: 'unsub' };
    if (!this.counter.hasSub(key, 'tick')) return undefined;
    // The order of the spreads matters: `sideOf` has to replace the side that `told` copied from
    // the record.
    const trade = {
      no: record['no'] || record['ApplSeqNum'],
      ...told(record, tradeFields),
      ...{ TradeBSFlag: sideOf(record), TransactTimeShort: shortTime(record), _FERecvTime: nextReceipt() },
    } as unknown as Level2Trade;
    // Cut to the last `tickSize` after sorting. If the trade isn't in the result, it was either
    // known or older than all that are kept, and the stored list stays as it is.
    const data = withTrade(this.ticks.get(key)?.data ?? [], trade).slice(-tickSize);
    // it was told before
    if (!data.includes(trade)) return undefined;
    this.ticks.set(key, { ...level2Bases, data, code, market });
    return handled;
  }

  private takeBook(record: TradeRow, stream: AmaStream): Handled | undefined {
    if (!record['SecurityID']) return undefined;
    const handled = handledOf(record);
    const { key, market } = handled;
    if (!this.counter.hasSub(key)) return { ...handled, action: 'unsub' };
    if (!this.counter.hasSub(key, 'order')) return undefined;
    const known = this.books.get(key)?.body;
    const lastTickTime = record['LastTickTime'];
    const time = lastTickTime ? parseDigitDate(lastTickTime).date.getTime() : undefined;
    // Without a time on both sides the days can't be compared, and the known book goes on.
    const before = known?._FETimestamp && time && isLaterDay(time, known._FETimestamp) ? undefined : known;
    // Later spreads win: first the old fields, then the record's own. Only the 'book' stream
    // inherits. The lists of levels are not inherited even there, since `levelsOf` gives a list
    // for each side, if need be an empty one.
    const body: BookBody = {
      ...{ no: textOf(record['LastTickSeq']) || this.clock.now(), exchId: textOf(record['exchId']), market },
      ...(stream === 'book' && before && told(before, bookFields)),
      ...told({ ...levelsOf(record), ...told(record, bookFields) }, bookFields),
      _FERecvTime: nextReceipt(),
      ...(time !== undefined && { _FETimestamp: time }),
    };
    // Changes are worked out for snapshots too. `price` is there only if a `TradePx` is known:
    // 10,010,000 at a base of 1,000,000 gives 10.01.
    const data = {
      ...level2Bases,
      body: {
        ...{ ...body, ...levelChanges(body, before) },
        ...(body.TradePx !== undefined && { price: body.TradePx / level2Bases.priceBase }),
      },
      _from: stream === 'book' ? 'ama_book' : 'ama_order',
    };
    this.books.set(key, data);
    // The book is stored and handed on even when it lacks the whole; the flag leaves it to the
    // caller what to do about it.
    return { ...handled, data, lacksWhole: stream === 'book' && !before };
  }
}

/**
 * Both tests are needed: a later time may be of the same day, and another day may be an earlier
 * one. Days are those of the local time zone.
 */
function isLaterDay(time: number, than: number): boolean {
  return time > than && new Date(time).toDateString() !== new Date(than).toDateString();
}

function readRecord(record: unknown): TradeRow {
  const read: unknown = typeof record === 'string' ? JSON.parse(record) : record;
  if (!isRecord(read)) throw new Error('no record');
  return read;
}

function handledOf(record: TradeRow): Handled {
  const [code, exchId] = [textOf(record['SecurityID']), textOf(record['exchId'])];
  // A number the table doesn't know stands for the market itself.
  const market = markets.get(exchId) ?? exchId;
  return { key: keyOf({ code, market }), action: 'send', code, market };
}

/**
 * Leaves out undefined and null, so that spreading the result doesn't wipe a known value. 0 and
 * empty text count as told.
 */
function told(record: TradeRow, fields: readonly string[]): TradeRow {
  return Object.fromEntries(
    fields.flatMap((field) => (record[field] === undefined || record[field] === null ? [] : [[field, record[field]]])),
  );
}

/**
 * After a lost line trades may be told again, and with them some that were missed: each stands once, in its place. Their
 * numbers begin anew each day.
 */
function withTrade(trades: readonly Level2Trade[], trade: Level2Trade): readonly Level2Trade[] {
  const newest = trades.at(-1);
  const [day, known] = [dayIn(trade.TransactTime), dayIn(newest?.TransactTime)];
  // The first trade of all, or the first of a later day, starts a new list, however low its
  // number.
  if (!newest || (known && day > known)) return [trade];
  if (day && day < known) return trades;
  // The usual case, a higher number, needs no search and no sorting.
  if (Number(trade.no) > Number(newest.no)) return [...trades, trade];
  if (trades.some(({ no }) => no === trade.no)) return trades;
  // A missed one: 2 put into 1 and 3 gives 1, 2, 3.
  return [...trades, trade].sort((some, other) => Number(some.no) - Number(other.no));
}

/** Prices and quantities may come in turns, in one list a side. -1 stands for none: without a price there is no level. */
function levelsOf({ bid, offer }: TradeRow): TradeRow {
  const read = (list: unknown) => {
    const values = Array.isArray(list) ? list : [];
    // Prices stand at even places, each followed by its quantity. From 1000, 500, -1, 40 only
    // place 0 is left, so the 40 goes with its missing price.
    const places = values.flatMap((value, at) => (at % 2 || value === -1 ? [] : [at]));
    return [places.map((at) => values[at]), places.map((at) => (values[at + 1] === -1 ? 0 : values[at + 1]))];
  };
  const [[bidPrice, bidOrderQty], [offerPrice, offerOrderQty]] = [read(bid), read(offer)];
  return { bidPrice, bidOrderQty, offerPrice, offerOrderQty };
}

/** Whose order came later wanted the trade. */
function sideOf(record: TradeRow): string {
  const side = textOf(record['TradeBSFlag']);
  if (side !== 'N') return side;
  // If an order number is missing this is NaN, neither above nor below 0, and the side stays 'N'.
  const later = Number(record['BidApplSeqNum']) - Number(record['OfferApplSeqNum']);
  return later > 0 ? 'B' : later < 0 ? 'S' : 'N';
}

function shortTime(record: TradeRow): string {
  const given = textOf(record['TransactTimeShort']);
  const time = textOf(record['TransactTime']);
  // Fewer than 14 digits can't hold a full date and time: 93000 alone gives empty text.
  if (given || time.length < 14) return given;
  const { hour, minute, second } = parseDigitDate(time);
  return `${hour}:${minute}:${second}`;
}
