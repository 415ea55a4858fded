import { CoProgressStatus, numberOf, PriceMode, type TradeRow, textOf } from '@ob/trade';
import { conditionWordsOf, ORDINARY } from './condition-requests';
import { type ConditionWords, timesOf } from './condition-row';

const { stoped, expired, ended, invalid, deleted, abnormal_stoped, stoping, deleting } = CoProgressStatus;
const over = new Set<unknown>([stoped, expired, ended, invalid, deleted, abnormal_stoped, stoping, deleting]);
/** It waits, or has fired. */
export const isThere = (order: TradeRow): boolean => !over.has(order['strategy_status']);

/**
 * The rows that stand among the firm's orders already, waiting or fired. A sheet may be chosen twice, above all by who has
 * lost sight of what became of it, and another window may have sent the same. One order stands for one row, though a sheet
 * may say the same twice.
 */
export function placedBefore<T extends TradeRow>(rows: readonly T[], orders: Iterable<TradeRow>): ReadonlySet<T> {
  const known = new Map<string, number>();
  for (const order of orders) {
    if (!isThere(order)) continue;
    const key = orderKey(order);
    known.set(key, (known.get(key) ?? 0) + 1);
  }
  const found = rows.filter((row) => {
    const key = keyOf({ ...row, stkid: row['fx_stkid'] });
    const left = known.get(key) ?? 0;
    known.set(key, left - 1);
    return left > 0;
  });
  return new Set(found);
}

/** The same for two that mean the same. */
export const orderKey = (order: TradeRow): string => keyOf({ ...order, ...conditionWordsOf(order), amt: order['amt'] });

/** `words`: with what strategies at the upper limit say besides. */
function keyOf(words: ConditionWords & TradeRow): string {
  const { projectid, stkid, bsflag, condition, price_mode, price_type, offset_type, offset_vol } = words;
  const { begin, end } = timesOf(textOf(words.effect_time));
  const kind = textOf(price_mode) === PriceMode.LIMIT_PRICE ? '' : price_type;
  const unit = numberOf(offset_vol) ? offset_type : '';
  const type = numberOf(words['strategy_type']) || ORDINARY;
  const [wish, part] = type === ORDINARY ? [] : [words['strategy_desc'], words['avl_percent']];
  const texts = [stkid, bsflag, condition, words.valid_period, price_mode, kind, unit, wish];
  // of an order for a quantity the firm may tell the amount, too
  const amount = numberOf(words.qty) ? 0 : words.amt;
  const numbers = [projectid, words.price, words.qty, amount, offset_vol, begin, end, part, type];
  return [...texts.map(textOf), ...numbers.map((value) => numberOf(value) || 0)].join('|');
}
