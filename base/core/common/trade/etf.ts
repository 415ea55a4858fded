import { marketType } from '../vocabulary/codes';
import { Constants } from '../vocabulary/constants';
import { PBDicts } from '../vocabulary/pbdicts';
import type { TradeCache } from './cache';
import { isFtMarket } from './markets';
import { numberOf, type TradeRow, textOf } from './row';

const { ETF_TYPE, replaceflagConst } = Constants;

/** The value of an ETF: the last one pushed, else that of its base information. */
export function getETFIOPV(
  cache: Pick<TradeCache, 'etf' | 'etfIopv'>,
  market: string,
  stkcode: string,
  kind?: unknown,
): number {
  if (!market || !stkcode) return 0;
  const pushed = cache.etfIopv(market, stkcode);
  return (pushed ? numberOf(pushed[PBDicts.FN_ETF_IOPV]) : numberOf(cache.etf(market, stkcode, kind)?.iopv)) || 0;
}

export function getETFTradeUnit(
  cache: Pick<TradeCache, 'etf'>,
  market: string,
  stkcode: string,
  kind?: unknown,
): number {
  return (market && stkcode && numberOf(cache.etf(market, stkcode, kind)?.tradeunit)) || 0;
}

/** The fund is one part of a structured fund. */
export function checkStructureFund(cache: Pick<TradeCache, 'structuredFund'>, market: string, stkcode: string) {
  const fund = market && stkcode ? cache.structuredFund(market, stkcode) : undefined;
  return !!fund && fund.stkcode !== fund.mststkcode;
}

/** Constituents that a purchase may replace by money, and whose quotes are needed for that. */
export function getNeedSubStocks(constituents: unknown, etfType?: unknown): TradeRow[] {
  return Array.isArray(constituents) ? constituents.filter((row: TradeRow) => isNeedSubStock(row, etfType)) : [];
}

export function isNeedSubStock(constituent: TradeRow, etfType?: unknown): boolean {
  return (
    !isFtMarket(textOf(constituent['market'])) &&
    textOf(etfType) !== ETF_TYPE.KJ &&
    textOf(constituent['replaceflag']) === replaceflagConst.AllowCashRepl
  );
}

export function isNotNeedReplaceAmt(market: string, etfType: unknown, flag: unknown): boolean {
  return market === marketType.sz && textOf(etfType) === ETF_TYPE.XJZQETF && textOf(flag) === 'N';
}
