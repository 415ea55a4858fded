import { div } from '../../../base/core/common/decimal';
import {
  accountBusiFlag,
  ftHedgeFlag,
  futures_sub_type_val,
  marketFt,
  PriceMode,
} from '../../../base/core/common/vocabulary/codes';
import type { Security } from '../securities';
import type { Asked } from './admission';
import { isFuturesFlag } from './deals';
import type { HoldingRow } from './rows';

// What exchanges ask of orders in futures, and which lots these close.

/** Of what an account holds: whose part it is, for what purpose it was opened, and which lots are meant. */
export interface Part {
  readonly schemeid?: number;
  readonly hedgeflag?: unknown;
  readonly td_close?: unknown;
  /** The shareholder card that it lies on: the account's main one, unless another is named. */
  readonly secuid?: unknown;
}

const { TODAY, YESTER } = futures_sub_type_val;
const hedgeFlags = new Set<string>(Object.values(ftHedgeFlag));
export const isOfFutures = ({ stktype }: Pick<Security, 'stktype'>): boolean => stktype === 'f';

/** Shanghai closes the lots of earlier days apart from today's. Elsewhere, and where nothing is said, any lots go. */
export function closesEarlier(market: string, { td_close }: Part): boolean | undefined {
  if (market !== marketFt.SHFE) return undefined;
  return td_close === YESTER ? true : td_close === TODAY ? false : undefined;
}

/** How many of the lots that nothing keeps are of the kind that is meant. */
export function lotsOf({ market, earlier, earlierfrozen }: HoldingRow, available: number, part: Part): number {
  const isEarlier = closesEarlier(market, part);
  const left = Math.min(earlier - earlierfrozen, available);
  return isEarlier === undefined ? available : isEarlier ? left : available - left;
}

export function futuresRefusal({ line, project, security, today }: Asked): string {
  const isFutures = isOfFutures(security);
  if (isFutures !== isFuturesFlag(line.bsflag)) return '业务类别与证券不符';
  if (!isFutures) return '';
  if (project.busiflag !== accountBusiFlag.futures) return '资产单元没有期货业务';
  if ((security.contract?.expires ?? today) < today) return '合约已到期';
  if (!hedgeFlags.has(line.hedgeflag ?? ftHedgeFlag.spec)) return '投机套保标志不正确';
  const { pricemode, price } = line;
  if (pricemode === PriceMode.MARKET_PRICE && security.market === marketFt.SHFE) return '上期所不支持市价委托';
  const isWhole = Number.isInteger(Math.round(div(price, security.tick) * 1e6) / 1e6);
  return pricemode === PriceMode.LIMIT_PRICE && !isWhole ? `委托价格须为${security.tick}的整数倍` : '';
}
