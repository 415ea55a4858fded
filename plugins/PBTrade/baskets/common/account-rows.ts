import {
  type Account,
  add,
  PBDicts as F,
  marketType,
  PriceMode,
  standardBonds,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { amountOf, sideOf } from '../../rules/common/basket-quantities';
import type { OrderRow, RulesCache } from '../../rules/common/order-form';

// What accounts bring to the preview of a basket, and what they get of it.

/** An account, or a part of what it holds. */
export interface PreviewTab {
  readonly key: string;
  readonly asset: Account;
  readonly schemeid: string;
  readonly schemename: string;
}

/** Standard bonds and funds over the counter are sold nowhere. */
const isOnExchange = (row: TradeRow) =>
  row[F.FN_MARKET] !== marketType.CW && !standardBonds.has(textOf(row[F.FN_STKCODE]));

/** All that they hold, each with its tab. */
export function heldRows(cache: RulesCache, tabs: readonly PreviewTab[]): TradeRow[] {
  const isHeld = (row: TradeRow) => amountOf(row, F.FN_T0STKAVL) > 0 || amountOf(row, F.FN_TARGETQTY) > 0;
  return tabs.flatMap(({ key, asset: { projectid }, schemeid }) => {
    // a basket names no shareholder card: its orders deal with the main one
    const isDealt = (row: TradeRow) =>
      cache.holding(projectid, textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]), { schemeid }) === row;
    const own = cache.holdingsIn(projectid).filter((row) => isHeld(row) && isOnExchange(row) && isDealt(row));
    return own.map((row) => ({ ...row, tab: key }));
  });
}

/** A line for each account, or two where it buys and sells. `lacking`: how much money is missing, by tab. */
export function accountRows(
  chosen: readonly TradeRow[],
  lacking: ReadonlyMap<string, number>,
  isTransfer: boolean,
): OrderRow[] {
  const lines = new Map<string, OrderRow>();
  // purchases come last: that is what an account is looked at for
  const rows = isTransfer ? chosen.toSorted((one, other) => sideOf(other).localeCompare(sideOf(one))) : chosen;
  for (const row of rows) {
    const side = sideOf(row);
    const id = `${textOf(row[F.FN_PROJECTID])}_${isTransfer ? side : ''}`;
    const missing = lacking.get(textOf(row['tab']));
    const line = lines.get(id) ?? {
      ...{ projectid: row[F.FN_PROJECTID], market: '', stkcode: '', bsflag: '', opType: side },
      ...{ pricemode: PriceMode.LIMIT_PRICE, pricetype: '', price: 0, qty: 0, money: 0 },
      remark: missing ? `可用资金不足，尚缺${missing}元` : '',
    };
    line.qty += amountOf(row, F.FN_INSTRQTY);
    line.money = add(line.money, amountOf(row, F.FN_INSTRAMT));
    lines.set(id, line);
  }
  return [...lines.values()];
}
