import { add, Deci, type Numeric } from '../decimal';
import { businessProps } from '../vocabulary/business-props';
import { opTypeConst } from '../vocabulary/codes';
import { PBDicts } from '../vocabulary/pbdicts';
import type { Account, Security, TradeCache } from './cache';
import { calcMinUtil } from './quantities';
import { numberOf } from './row';
import { isBondStkType } from './security-kinds';

export interface OrderQuantityInput {
  asset: Account;
  stockInfo: Security;
  price: Numeric;
  bsflag: string;
  /** The share of the amount that fees take. */
  expense?: number;
  unit?: number;
  minbuyqty?: number;
  /** A sale in whole units too. */
  isToFixed?: boolean;
}

/** The largest quantity that an account can order: what its money buys, or what it holds. */
export function getAvailableQuantity(cache: Pick<TradeCache, 'holding'>, input: OrderQuantityInput): number {
  const { asset, stockInfo, bsflag, unit = stockInfo.buyunit, isToFixed } = input;
  const side = businessProps[bsflag]?.opType;
  if (side === opTypeConst.Buy) {
    return calcMinUtil(affordable(input), unit, input.minbuyqty ?? stockInfo.minbuyqty);
  }
  if (side !== opTypeConst.Sale) return 0;
  const held = cache.holding(asset.projectid, stockInfo.market, stockInfo.stkcode);
  const available = numberOf(held?.[PBDicts.FN_T0STKAVL]);
  return isToFixed ? calcMinUtil(available, unit) : available;
}

function affordable({ asset, stockInfo, price, expense = 0.0005 }: OrderQuantityInput): Deci {
  const balance = asset.isCreditAsset() ? PBDicts.FN_ASSURE_ENBUY_BALANCE : PBDicts.FN_T1INSASSETAVL;
  const money = new Deci(numberOf(asset.detail?.[balance]));
  if (!money.gt(0) || !new Deci(price).gt(0)) return new Deci(0);
  const isFree = isBondStkType(stockInfo.stktype) || stockInfo.isSTI();
  return (isFree ? money : money.div(add(1, expense))).div(price);
}
