import { formatDate, isBondStkType, isBuyBackStkType, isConvertibleBond, isHKMarket, type SecurityId } from '@ob/trade';

/** As hhmmss, from the first to before the last. */
type Hours = readonly (readonly [begin: number, end: number])[];

const hongKong: Hours = [
  [93000, 120000],
  [130000, 160000],
];
/** Until then bonds and their repos are traded. */
export const BONDS_CLOSE = '153000';
const bonds: Hours = [
  [93000, 113000],
  [130000, Number(BONDS_CLOSE)],
];

/** The firm tells the hours of shares on the mainland alone: others are traded while those rest. */
export function isInOwnHours({ market, stkcode, stktype }: SecurityId & { stktype: string }, now: Date): boolean {
  const isBond = isBuyBackStkType(stktype) || (isBondStkType(stktype, stkcode) && !isConvertibleBond(stktype));
  const time = Number(formatDate('hhmmss', now));
  const hours = isHKMarket(market) ? hongKong : isBond ? bonds : [];
  return hours.some(([begin, end]) => time >= begin && time < end);
}
