import {
  bondPutOption,
  bsFlagConst,
  PBDicts as F,
  isAgreedAtRate,
  isBondImpawnTrade,
  isBondStkType,
  isFixedIncomeFlag,
  isRepoTrade,
  type Security,
  type TradeRow,
  textOf,
} from '@ob/trade';

const { BONDB, BONDS, YXB, YXS, DZJYB, DZJYS, DJB, DJS } = bsFlagConst;
const own = new Set<string>([BONDB, BONDS, ...bondPutOption, ...[YXB, YXS, DZJYB, DZJYS, DJB, DJS]]);

/** Whether a record of the day belongs to the bond page: by what was done, or by what it was done with. */
export function isOfBonds(
  row: TradeRow,
  securityOf: (market: string, stkcode: string) => Pick<Security, 'stktype'> | undefined,
): boolean {
  const [flag, market] = [textOf(row[F.FN_BSFLAG]), textOf(row[F.FN_MARKET])];
  if (own.has(flag) || isRepoTrade(flag) || isBondImpawnTrade(flag) || isFixedIncomeFlag(flag)) return true;
  if (isAgreedAtRate(flag, market)) return true;
  return isBondStkType(securityOf(market, textOf(row[F.FN_STKCODE]))?.stktype ?? '');
}
