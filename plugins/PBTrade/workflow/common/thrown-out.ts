import {
  type Clock,
  type Disposable,
  Emitter,
  PBDicts as F,
  instr_status_const,
  isAlgoInstr,
  isHedge,
  numberOf,
  type RowOutcome,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { requestIdOf } from '../../data/common/trace-marks';

// The firm's yes says that it has taken an order. Whether the exchange has, too, is told by the instruction's record.

export interface ExchangeHost {
  readonly clock: Pick<Clock, 'after'>;
  /** The instruction as the firm's pushes have it now. */
  record(kid: unknown): TradeRow | undefined;
  onInstrs(listener: (changed: ReadonlyMap<string, TradeRow>) => void): Disposable;
}

/** The record comes with the answer, or soon after. What is thrown out later than that is told by a message. In ms. */
const PATIENCE = 1500;
const NO_REASON = '交易所未接受';
/** So long what was said of new orders is corrected. In ms. */
const CORRECTED = 10_000;

const isThrownOut = (record: TradeRow) => textOf(record[F.FN_EX_INSTRSTATUS]) === instr_status_const.OrderFail;
const reasonIn = (record: TradeRow) => `${textOf(record[F.FN_REMARK]) || NO_REASON}，委托已作废`;

/** How often the instruction was ordered. */
export const countOf = (record: TradeRow | undefined) => numberOf(record?.[F.FN_ORDER_COUNTS]) || 0;

/**
 * Sends orders for instructions, and gives those of them as refused that the exchange has thrown out. `advice`: what of it
 * wasn't done, and what is left to do, by the instruction as it is then.
 */
export async function heardOfExchange(
  host: ExchangeHost,
  rows: readonly TradeRow[],
  send: () => Promise<readonly RowOutcome[]>,
  advice: (record: TradeRow) => string,
): Promise<readonly RowOutcome[]> {
  // programs order when their time has come, and tell of it themselves
  const watched = rows.filter((row) => !isHedge(row) && !isAlgoInstr(row)).map((row) => row[F.FN_KID]);
  const before = new Map(watched.map((kid) => [kid, countOf(host.record(kid))]));
  const outcomes = await send();
  const isOrdered = (kid: unknown) => countOf(host.record(kid)) > before.get(kid)!;
  const accepted = outcomes.flatMap(({ row, state }) => {
    const kid = row[F.FN_KID];
    return state === 'done' && before.has(kid) ? [kid] : [];
  });
  await until(host, () => accepted.every(isOrdered));
  const thrownOut = new Set(accepted.filter((kid) => isOrdered(kid) && isThrownOut(host.record(kid)!)));
  return outcomes.map((outcome) => {
    const kid = outcome.row[F.FN_KID];
    if (!thrownOut.has(kid)) return outcome;
    const record = host.record(kid)!;
    return { row: outcome.row, state: 'refused', reason: `${reasonIn(record)}；${advice(record)}` };
  });
}

/**
 * Places new orders, one a row. Nobody waits for the exchange, as some go to an approver first: they are done when the firm has taken
 * them, and `later` tells of one that is thrown out.
 */
export async function correctedByExchange(
  { clock, onInstrs }: Pick<ExchangeHost, 'clock' | 'onInstrs'>,
  send: () => Promise<readonly RowOutcome[]>,
): Promise<readonly RowOutcome[]> {
  const thrownOut = new Map<string, TradeRow>();
  const heard = new Emitter<string>();
  // records may come before the answer
  const listening = onInstrs((changed) => {
    for (const record of changed.values()) {
      const id = isThrownOut(record) ? requestIdOf(record) : '';
      if (!id) continue;
      thrownOut.set(id, record);
      heard.fire(id);
    }
  });
  const outcomes = await send();
  clock.after(CORRECTED, () => listening.dispose());
  return outcomes.map((outcome) => {
    const { row, state, requestId } = outcome;
    if (state !== 'done' || !requestId) return outcome;
    const refused = (): RowOutcome => ({ row, state: 'refused', reason: reasonIn(thrownOut.get(requestId)!) });
    if (thrownOut.has(requestId)) return refused();
    return { ...outcome, later: new Promise((resolve) => heard.event((id) => id === requestId && resolve(refused()))) };
  });
}

function until({ clock, onInstrs }: ExchangeHost, isSo: () => boolean): Promise<void> {
  if (isSo()) return Promise.resolve();
  return new Promise((resolve) => {
    const end = () => {
      listening.dispose();
      waiting.dispose();
      resolve();
    };
    const listening = onInstrs(() => isSo() && end());
    const waiting = clock.after(PATIENCE, end);
  });
}
