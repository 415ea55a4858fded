import { marketType } from '../vocabulary/codes';
import { PBDicts } from '../vocabulary/pbdicts';
import { BusinessType, bsFlagConst as f } from '../vocabulary/trade-types';
import { type TradeRow, textOf } from './row';

// Business flags in the groups that screens and rules tell apart.

/** Money moves, and nothing is traded: there is no quantity that could be matched. */
export const isMoneyMovement = (flag: unknown): boolean =>
  flag === f.XJHK || flag === f.XQHQ || flag === f.YZZC || flag === f.YZZR;

/** Block trades: intentions and agreed trades. */
export const FilterAgreementBlockTradeType: readonly string[] = [f.YXB, f.YXS, f.DZJYB, f.DZJYS];

/** Trades on the exchanges' fixed-income platforms. */
export const FilterAgreementFixedTradeType: readonly string[] = [
  f.GDSYMR,
  f.GDSYMC,
  f.XQBXSSB,
  f.XQSXSSB,
  f.XQBXSQR,
  f.XQSXSQR,
  f.XSWTJJ,
  f.XQBDJSB,
  f.XQSDJSB,
  f.XQBDJQR,
  f.XQSDJQR,
  f.XQBHBSB,
  f.XQSHBSB,
  f.JMYY,
  f.JMRSB,
  f.JMYJSB,
  f.XJBQQ,
  f.XJSQQ,
  f.XJBHF,
  f.XJSHF,
  f.XJBHFQR,
  f.XJSHFQR,
  f.XJBYXSB,
  f.XJSYXSB,
  f.XQBJYJCSB,
  f.XQBJYJCQR,
  f.XQSJYJCSB,
  f.XQSJYJCQR,
  f.XQJYJCJJ,
];

export const FilterAgreementTradeType: readonly string[] = [
  ...FilterAgreementBlockTradeType,
  ...FilterAgreementFixedTradeType,
];

export const FilterQuoteRepoTradeType: readonly string[] = [
  f.BJHGGM,
  f.BJHGTQZZ,
  f.BJHGZQMR,
  f.BJHGXZZQKT,
  f.BJHGXZZQBG,
  f.BJHGXZZQQX,
];

export const FilterPreferredStockAssign: readonly string[] = [f.DJB, f.DJS, f.HBQRMR, f.HBQRMC, f.QRWTMR, f.QRWTMC];

/** Options are bought and sold. What else is asked for them is never matched. */
const optionTrades = [f.GGQQMK, f.GGQQMP, f.GGQQSK, f.GGQQSP, f.GGQQBK, f.GGQQBP];
export const FilterStockOptionType: readonly string[] = [
  ...optionTrades,
  f.QQRGXQ,
  f.ZQSD,
  f.ZQJS,
  f.QQRHXQ,
  f.QQHBXQ,
  f.QQZHCLGJ,
  f.QQZHCLJC,
];

/** What is asked of a fund company, a bank or a counter and never meets another order. */
export const fundRedemption: readonly string[] = [
  f.JJSG,
  f.JJSH,
  f.FEQS,
  f.JJRG,
  f.FHFS,
  f.JJZH,
  f.JJFC,
  f.JJHB,
  f.YYQRSG,
  f.YYQRRG,
  f.YYQRQX,
  f.YYSH,
  f.YYSHQX,
];
export const bondPutOption: readonly string[] = [f.ZQHS, f.ZQHSCX, f.ZQZG];
export const bondPledge: readonly string[] = [f.ZQRZ, f.ZQCZ];
export const collaTransfer: readonly string[] = [f.DBPHR, f.DBPHC];
export const transferBank: readonly string[] = [f.YZZR, f.YZZC];
export const marginTradeRe: readonly string[] = [f.XJHK, f.XQHQ, f.ZXXQHQ];
export const IPOTrade: readonly string[] = [f.XGSG];

const repurchaseAgreements: readonly string[] = [
  f.XYZHG,
  f.XYNHG,
  f.ZHGHQ,
  f.NHGHQ,
  f.ZHGDQXZ,
  f.NHGDQXZ,
  f.XYZHGGH,
  f.XYNHGGH,
  f.ZHGTQZZ,
  f.NHGTQZZ,
  f.ZHGJCZY,
  f.NHGJCZY,
];

const repos: readonly string[] = [
  f.ZHG,
  f.NHG,
  f.ZHGDJSB,
  f.ZHGDJQR,
  f.NHGDJSB,
  f.NHGDJQR,
  f.ZHGXSSB,
  f.ZHGXSQR,
  f.NHGXSSB,
  f.NHGXSQR,
];

const repurchaseScreens: readonly string[] = [
  BusinessType.repurchase,
  BusinessType.sh_repurchase,
  BusinessType.sz_repurchase,
  BusinessType.repurchase_instr_import,
];

type Test = (flag: string) => boolean;

export const isRepurchaseAgreement: Test = oneOf(repurchaseAgreements);
export const isRepoTrade: Test = oneOf(repos);
export const isBondImpawnTrade: Test = oneOf(bondPledge);
export const isOptionTrade: Test = oneOf(optionTrades);
export const isStockOptionFlag: Test = oneOf(FilterStockOptionType);
export const isPreferredStockAssign: Test = oneOf(FilterPreferredStockAssign);
export const isAgreementTrade: Test = oneOf(FilterAgreementTradeType);
export const isBlockTradeFlag: Test = oneOf(FilterAgreementBlockTradeType);
export const isFixedIncomeFlag: Test = oneOf(FilterAgreementFixedTradeType);
export const isQuoteRepoTrade: Test = oneOf(FilterQuoteRepoTradeType);
export const isNonTrading: Test = oneOf([
  ...fundRedemption,
  ...bondPutOption,
  ...bondPledge,
  ...collaTransfer,
  ...transferBank,
  ...marginTradeRe,
  ...IPOTrade,
]);
export const isRepurchaseBusinessType: Test = oneOf(repurchaseScreens);

/** Marks a holding that is a quote repo. */
export function isHoldQuoteRepoData(value: unknown): boolean {
  return value === 'c';
}

/** Declaring, confirming or refusing a bond loan: DA to DU. Only Shenzhen lends bonds this way. */
export function isSZBondLendingAgreement(flag: string, market: string): boolean {
  return market === marketType.sz && /^D[A-U]$/.test(flag);
}

/** Agreed repos and loans of bonds: their price is a rate, as a fraction. That of pledge repos is one in per cent. */
export function isAgreedAtRate(flag: string, market: string): boolean {
  return isRepurchaseAgreement(flag) || isSZBondLendingAgreement(flag, market);
}

export function isSHRepurchaseAgreement(row: TradeRow): boolean {
  return isRepurchaseAgreementOf(row, marketType.sh);
}

export function isSZRepurchaseAgreement(row: TradeRow): boolean {
  return isRepurchaseAgreementOf(row, marketType.sz);
}

function isRepurchaseAgreementOf(row: TradeRow, market: string): boolean {
  return textOf(row[PBDicts.FN_MARKET]) === market && isRepurchaseAgreement(textOf(row[PBDicts.FN_BSFLAG]));
}

function oneOf(flags: readonly string[]): Test {
  const set = new Set(flags);
  return (flag) => set.has(flag);
}
