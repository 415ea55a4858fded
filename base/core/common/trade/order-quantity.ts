import type { Numeric } from '../decimal';
import { businessProps } from '../vocabulary/business-props';
import { opTypeConst } from '../vocabulary/codes';
import { PBDicts } from '../vocabulary/pbdicts';
import type { Account, Security, TradeCache } from './cache';
import { calcBuyAvl, calcMinUtil, DEPOSIT_RATE } from './quantities';
import { numberOf } from './row';
import { isBondStkType, isHKMarket } from './security-kinds';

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
    const isFree = isBondStkType(stockInfo.stktype) || stockInfo.isSTI();
    const fee = isFree ? 0 : (input.expense ?? DEPOSIT_RATE);
    return calcBuyAvl(moneyForBuying(asset), input.price, {
      unit,
      minimum: input.minbuyqty ?? stockInfo.minbuyqty,
      fee,
    });
  }
  if (side !== opTypeConst.Sale) return 0;
  const held = cache.holding(asset.projectid, stockInfo.market, stockInfo.stkcode);
  const available = numberOf(held?.[PBDicts.FN_T0STKAVL]);
  return isToFixed ? calcMinUtil(available, unit) : available;
}

/**
 * Where the exchange counts single shares from a minimum on, it takes no sale of less, unless nothing stays behind. Of bonds it takes
 * any quantity.
 */
export const leastSale = (security: Pick<Security, 'buyunit' | 'minbuyqty'> | undefined): number =>
  (security?.buyunit === 1 && security.minbuyqty) || 0;

/** Which of its balances an account buys securities with. On credit it is less than what it has; Hong Kong is paid two days later. */
export function balanceForBuying(asset: Pick<Account, 'isCreditAsset'>, market = ''): string {
  if (isHKMarket(market)) return PBDicts.FN_T2INSASSETAVL;
  return asset.isCreditAsset() ? PBDicts.FN_ASSURE_ENBUY_BALANCE : PBDicts.FN_T1INSASSETAVL;
}

/** The balances that pay for securities, as screens call them. */
const balanceNames: Readonly<Record<string, string>> = {
  [PBDicts.FN_T2INSASSETAVL]: '港股通可用资金',
  [PBDicts.FN_ASSURE_ENBUY_BALANCE]: '可买担保品资金',
};
export const nameOfBalance = (field: string): string => balanceNames[field] ?? '可用资金';

/** What an account can spend on securities here. */
export function moneyForBuying(asset: Account): number {
  return numberOf(asset.detail?.[balanceForBuying(asset)]) || 0;
}
