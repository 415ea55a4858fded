import {
  businessProps,
  PBDicts as F,
  numberOf,
  opTypeConst,
  PriceMode,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';

// The price that a manager names holds for all that is ordered for his intention: also for what is chased or made up later.

export interface Intentions {
  getAdvice(): ReadonlyMap<string, TradeRow>;
}

/** The worst price that an instruction may be ordered at, or 0 for any. An intention that isn't known may have one. */
export function managersPrice(cache: Intentions, instr: TradeRow): number {
  const advicesno = textOf(instr[F.FN_ADVICESNO]);
  if (!numberOf(advicesno)) return 0;
  const advice = cache.getAdvice().get(advicesno);
  return numberOf(advice ? advice[F.FN_ADVICEPRICE] : instr[F.FN_INSTRPRICE]) || 0;
}

const isPurchase = (bsflag: unknown) => businessProps[textOf(bsflag)]?.opType !== opTypeConst.Sale;

/** A price as far as the manager goes. */
export const withinManagers = (limit: number, price: number, { bsflag }: TradeRow): number =>
  limit ? (isPurchase(bsflag) ? Math.min(limit, price) : Math.max(limit, price)) : price;

/** Why a price isn't the manager's, or ''. */
export function beyondManagers(limit: number, price: number, row: TradeRow, decimals = 2): string {
  if (withinManagers(limit, price, row) === price) return '';
  return `指令价格${isPurchase(row['bsflag']) ? '超过' : '低于'}指令限定价格${toFixed(limit, decimals)}`;
}

/** The same of a row that is ordered anew. What follows the market may leave the price behind until it arrives. */
export function managersFault(
  cache: Intentions & { stock(market: string, stkcode: string): { readonly precision?: number } | undefined },
  row: TradeRow,
): string {
  const limit = managersPrice(cache, row);
  if (!limit) return '';
  const decimals = cache.stock(textOf(row['market']), textOf(row['stkcode']))?.precision;
  const isLimited = textOf(row['pricemode']) === PriceMode.LIMIT_PRICE;
  if (!isLimited) return `交易意向限定价格${toFixed(limit, decimals ?? 2)}，只能按限价下达`;
  return beyondManagers(limit, numberOf(row['price']), row, decimals);
}
