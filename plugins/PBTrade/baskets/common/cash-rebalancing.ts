import { add, PBDicts as F, numTypeConst, opTypeConst, right_type_val, type TradeRow, textOf } from '@ob/trade';
import { amountOf, sideOf } from '../../rules/common/basket-quantities';
import { type BasketValues, isTransfer, rightTypeOf } from './basket-choice';

export interface SoldOf {
  readonly projectid: unknown;
  /** Of what is sold. */
  readonly names: readonly string[];
  readonly money: number;
}

/**
 * A rebalancing to a share of the cash aims at that alone, whatever the accounts hold: one that is invested to the full sells
 * nearly everything. What each account would sell, or nothing where that can't be meant wrongly.
 */
export function soldForCash(values: BasketValues, chosen: readonly TradeRow[]): SoldOf[] {
  const isOfCash = values.numType === numTypeConst.AVL_MONEY_RATIO_TYPE;
  if (!isTransfer(values) || !isOfCash || rightTypeOf(values.stock) !== right_type_val.RIGHT_MODE) return [];
  const accounts = new Map<string, SoldOf>();
  for (const row of chosen) {
    if (sideOf(row) !== opTypeConst.Sale) continue;
    const projectid = row[F.FN_PROJECTID];
    const { names, money } = accounts.get(textOf(projectid)) ?? { names: [], money: 0 };
    const sold = [...names, textOf(row[F.FN_STKNAME])];
    accounts.set(textOf(projectid), { projectid, names: sold, money: add(money, amountOf(row, F.FN_INSTRAMT)) });
  }
  return [...accounts.values()];
}
