import { type Disposable, isRecord, newMessageId, numberOf, type TradeRow, textOf, toFixed } from '@ob/trade';

// The board of an underlying's options: calls and puts beside each other, a line for each exercise price.

/** The window's talk with its worker for quotes. */
export interface QuoteTalk {
  send(type: string, payload?: unknown): void;
  on(type: string, listener: (payload: unknown) => void): Disposable;
}

export interface BoardKey {
  readonly exchange: string;
  readonly code: string;
  readonly expireDate: string;
  readonly version: string;
}

export interface BoardRequest extends BoardKey {
  readonly underlyPrice?: unknown;
  /** Goes on until `unsubscribeQuote`. Else it is answered once. */
  readonly subscribe?: boolean;
}

export interface BoardLine {
  exercisePrice: string;
  pzExercisePrice: string;
  callQuote?: TradeRow;
  putQuote?: TradeRow;
}

/** `fault`: no quotes come at the moment, and the lines are old. */
export type OnBoard = (lines: readonly BoardLine[], fault: string) => void;

const CALL = 1;
const keyOf = ({ exchange, code, expireDate, version }: BoardKey) => [exchange, code, expireDate, version].join(':');

export class OptionBoards {
  private readonly running = new Map<string, { id: string; listening: Disposable }>();

  constructor(private readonly quotes: () => QuoteTalk) {}

  /** A board that is followed already is left alone. */
  subscribeQuote(request: BoardRequest, callback: OnBoard): void {
    const { exchange, code, expireDate, version, underlyPrice, subscribe = false } = request;
    const key = keyOf(request);
    if (subscribe && this.running.has(key)) return;
    const id = newMessageId();
    let lines: readonly BoardLine[] = [];
    const listening = this.quotes().on(`optionrank-response-${id}`, (answer) => {
      if (!subscribe) listening.dispose();
      const { data, error } = isRecord(answer) ? answer : {};
      if (Array.isArray(data)) lines = linesOf(data.filter(isRecord));
      callback(lines, isRecord(error) ? textOf(error['text']) || '行情中断' : '');
    });
    if (subscribe) this.running.set(key, { id, listening });
    const board = { underlyPrice, underlying_exchange: exchange, underlying_code: code, expireDate, subscribe, id };
    const order = { fid: 3, sortKey: 9, sortType: 1, offset: 0, limit: 100, version };
    this.quotes().send('optionrank-request', JSON.stringify({ ...board, ...order }));
  }

  unsubscribeQuote(board: BoardKey): void {
    const key = keyOf(board);
    const running = this.running.get(key);
    if (!running) return;
    this.running.delete(key);
    running.listening.dispose();
    this.quotes().send('sdk-destroy', JSON.stringify({ id: running.id }));
  }
}

function linesOf(rows: readonly TradeRow[]): BoardLine[] {
  const lines = new Map<string, BoardLine>();
  for (const row of rows) {
    const exercisePrice = toFixed(numberOf(row['exercisePrice']) || 0, 3);
    const line = lines.get(exercisePrice) ?? { exercisePrice, pzExercisePrice: exercisePrice };
    lines.set(exercisePrice, line);
    line[numberOf(row['opt_flag']) === CALL ? 'callQuote' : 'putQuote'] = quoteOf(row);
  }
  return [...lines.values()];
}

function quoteOf(row: TradeRow): TradeRow {
  const { exchange, code, totalLongPosition, nowPrice, roc, sellvol, sellprice, buyvol, buyprice, unit } = row;
  const { startDate, expireDate, exerciseDate, remainingDays, closeprice } = row;
  return {
    ...{ exchange, code, totalLongPosition, nowPrice, roc, sellvol, sellprice, buyvol, buyprice, unit },
    ...{ startDate, expireDate, exerciseDate, remainingDays, closeprice, opt_low_limit: row['auctionLowLimit'] },
    ...{ opt_upper_limit: row['auctionUpperLimit'], opt_auctionPrice: row['auctionPrice'] },
  };
}
