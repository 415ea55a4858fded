import {
  byProject,
  type LbmAnswer,
  numberOf,
  outcomeOf,
  outcomesIn,
  type RowOutcome,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type OutsideCounter, pastDayOf } from './outside-counters';

// Takes back orders that stand at a counter outside of the firm. An order is named by its number, which has 64 bits: it stays
// the text or number that the counter has told, and nobody counts with it.

/** So many go with one request. */
export const AT_ONCE = 5;

/** Letters go as their character codes. */
const code = (letter: unknown): number => textOf(letter).charCodeAt(0) || 0;

const requests: Readonly<Record<OutsideCounter, (rows: readonly TradeRow[]) => TradeRow>> = {
  ATP: (rows) => ({
    order_list: rows.map((row) => ({
      ...{ account_id: row['account_id'], business_type: numberOf(row['business_type']), side: code(row['side']) },
      ...{ security_id: row['security_id'], market_id: numberOf(row['market_id']), ord_type: code(row['ord_type']) },
      cl_ord_no: row['cl_ord_no'],
    })),
  }),
  HTS: (rows) => ({
    hts_order_list: rows.map((row) => ({
      ...{ secuaccount: row['secuaccount'], stockcode: row['stockcode'], hts_market: row['market'] },
      ...{ entrusttype: numberOf(row['entrusttype']), orderid: row['orderid'] },
    })),
  }),
};

export interface CancelHost {
  /** The number of an account at its counter. */
  fundacct(projectid: unknown): string;
  /** Users may leave a question open overnight. */
  today(): string;
  /** Never rejects. */
  send(request: TradeRow): Promise<LbmAnswer>;
}

/**
 * A few at a time, and the next ones only after an answer: behind a refusal, or none at all, nothing more is sent. Each order
 * has its outcome.
 */
export async function cancelOutside(
  counter: OutsideCounter,
  rows: readonly TradeRow[],
  { fundacct, today, send }: CancelHost,
  most = AT_ONCE,
): Promise<RowOutcome[]> {
  const outcomes: RowOutcome[] = [];
  let held = '';
  for (const group of byProject(rows, most)) {
    const day = pastDayOf(group, today());
    if (day !== undefined) held ||= `列表是${day}的委托，请重新查询`;
    if (held) {
      outcomes.push(...group.map((row): RowOutcome => ({ row, state: 'kept', reason: held })));
      continue;
    }
    const answer = await send({ fundacct: fundacct(group[0]!['projectid']), ...requests[counter](group) });
    outcomes.push(...outcomesIn(group, answer));
    const state = outcomeOf(answer);
    if (state !== 'done') held = state === 'unknown' ? '前一批没有应答' : '前一批被拒';
  }
  return outcomes;
}
