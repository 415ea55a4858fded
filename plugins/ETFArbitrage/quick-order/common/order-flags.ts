import {
  bsFlagConst,
  isBondStkType,
  isBuyBackStkType,
  isFundStkType,
  isGpStkType,
  isZCZShMarkPriceStkType,
  marketType,
  opTypeConst,
  type Security,
} from '@ob/trade';

// What the firm calls an order in one security, and who makes its price.

const { ZQMR, ZQMC, BONDB, BONDS, ZHG, NHG } = bsFlagConst;

interface Flags {
  readonly tradeType: 'stock' | 'bond' | 'fund';
  readonly bsflag: string;
  readonly opType: string;
}

const { Buy, Sale, BondSellRepo, BondAntiRepo } = opTypeConst;

/** Nothing for what can't be ordered here. */
export function flagsOf(stock: Security, isBuy: boolean): Flags | undefined {
  const { stktype, stkcode } = stock;
  const opType = isBuy ? Buy : Sale;
  if (isBuyBackStkType(stktype)) {
    return { tradeType: 'bond', bsflag: isBuy ? ZHG : NHG, opType: isBuy ? BondSellRepo : BondAntiRepo };
  }
  if (isBondStkType(stktype, stkcode)) return { tradeType: 'bond', bsflag: isBuy ? BONDB : BONDS, opType };
  const tradeType = isShare(stock) ? 'stock' : isFundStkType(stktype) ? 'fund' : undefined;
  return tradeType && { tradeType, bsflag: isBuy ? ZQMR : ZQMC, opType };
}

const isShare = (stock: Security) => isGpStkType(stock.stktype) || stock.isCDR();

export const sellingFlag = (stock: Security): string => flagsOf(stock, false)?.bsflag ?? ZQMC;

const exchanges = new Set<string>([marketType.sh, marketType.sz]);

/** The form has kinds of market order for two exchanges. */
export function takesMarketOrders(stock: Security | undefined): boolean {
  return stock !== undefined && exchanges.has(stock.market) && (isShare(stock) || isFundStkType(stock.stktype));
}

interface Registration {
  isRegistration(): boolean;
}

/** Its market orders name a price beyond which they must not go: money is reckoned by that. */
export function namesPriceAtMarket(stock: Security | undefined, cache: Registration): boolean {
  return !stock || stock.market === marketType.NT || isZCZShMarkPriceStkType(cache, stock.market, stock.stktype);
}

/** The price that was typed goes out with its market orders. */
export function keepsPriceAtMarket(stock: Security | undefined, cache: Registration): boolean {
  return namesPriceAtMarket(stock, cache) || !stock || stock.isSTI() || stock.isCDR();
}
