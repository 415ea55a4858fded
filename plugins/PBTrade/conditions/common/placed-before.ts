import { CoProgressStatus, numberOf, PriceMode, type TradeRow, textOf } from '@ob/trade';
import { conditionWordsOf } from './condition-requests';
import { type ConditionRow, type ConditionWords, timesOf } from './condition-row';

const { stoped, expired, ended, invalid, deleted, abnormal_stoped, stoping, deleting } = CoProgressStatus;
const over = new Set<unknown>([stoped, expired, ended, invalid, deleted, abnormal_stoped, stoping, deleting]);
/** It waits, or has fired. */
export const isThere = (order: TradeRow): boolean => !over.has(order['strategy_status']);

/**
 * The rows that stand among the firm's orders already, waiting or fired. A sheet may be chosen twice, above all by who has
 * lost sight of what became of it. One order stands for one row, though a sheet may say the same twice.
 */
export function placedBefore(rows: readonly TradeRow[], orders: Iterable<TradeRow>): ReadonlySet<TradeRow> {
  const known = new Map<string, number>();
  for (const order of orders) {
    if (!isThere(order)) continue;
    const key = keyOf(conditionWordsOf(order));
    known.set(key, (known.get(key) ?? 0) + 1);
  }
  const found = rows.filter((row) => {
    const key = keyOf({ ...row, stkid: (row as ConditionRow).fx_stkid });
    const left = known.get(key) ?? 0;
    known.set(key, left - 1);
    return left > 0;
  });
  return new Set(found);
}

/** The same for two that mean the same, strategies at the upper limit too. */
export const orderKey = (order: TradeRow): string =>
  [keyOf(conditionWordsOf(order)), ...kinds.map((name) => textOf(order[name]))].join('|');
const kinds = ['strategy_type', 'strategy_desc', 'avl_percent'];

function keyOf(words: ConditionWords): string {
  const { projectid, stkid, bsflag, condition, price_mode, price_type, offset_type, offset_vol } = words;
  const { begin, end } = timesOf(textOf(words.effect_time));
  const kind = textOf(price_mode) === PriceMode.LIMIT_PRICE ? '' : price_type;
  const unit = numberOf(offset_vol) ? offset_type : '';
  const texts = [stkid, bsflag, condition, words.valid_period, price_mode, kind, unit];
  const numbers = [projectid, words.price, words.qty, words.amt, offset_vol, begin, end];
  return [...texts.map(textOf), ...numbers.map((value) => numberOf(value) || 0)].join('|');
}
