/*
 * Turns holdings into the rows that orders are made of: closing, exercising, or locking and
 * unlocking shares. The builders copy the keys of a holding, pick the business flag by its side,
 * by its contract or by what the caller wants, and read the quantity from the field that belongs
 * to that business. Nothing is kept between calls, and the holdings aren't changed.
 */
import {
  bsFlagConst,
  Constants,
  PBDicts as F,
  marketType,
  numberOf,
  type OptionContract,
  StockOptionDirection,
  type TradeRow,
  textOf,
} from '@ob/trade';

// What is ordered for holdings of options, and of what lies below them.

const { right, duty, cover } = Constants.StockOptionHoldDirection;
const { GGQQMP, GGQQSP, GGQQBP, ZQSD, ZQJS, QQRGXQ, QQRHXQ } = bsFlagConst;

/** How each side of a holding is closed. */
const closing: Readonly<Record<string, string>> = { [right]: GGQQSP, [duty]: GGQQMP, [cover]: GGQQBP };

/** What an order form is told to close a holding. */
export function endOf(holding: TradeRow): { opType: string; isCover: boolean } {
  const direction = textOf(holding[F.FN_QQ_HOLD_DIRECTION]);
  // A side that isn't known is closed like what was bought; closingRows leaves such a holding out
  // instead.
  return { opType: closing[direction] ?? GGQQSP, isCover: direction === cover };
}

const keysOf = (holding: TradeRow): TradeRow => ({
  ...{ kid: holding[F.FN_KID], projectid: holding[F.FN_PROJECTID], market: textOf(holding[F.FN_MARKET]) },
  ...{ stkcode: textOf(holding[F.FN_STKCODE]), holding },
});

export function closingRows(holdings: readonly TradeRow[]): TradeRow[] {
  return holdings
    .map((holding) => {
      const bsflag = closing[textOf(holding[F.FN_QQ_HOLD_DIRECTION])];
      const opType = Constants.businessProps[bsflag ?? '']?.opType;
      const price = numberOf(holding[F.FN_LASTPRICE]) || 0;
      return { ...keysOf(holding), bsflag, opType, price, qty: numberOf(holding[F.FN_T0STKAVL]) || 0 };
    })
    .filter(({ bsflag, qty }) => bsflag && qty > 0);
}

/** Only Shanghai has shares locked by hand. */
export function lockingRows(holdings: readonly TradeRow[], isLock: boolean) {
  const field = isLock ? F.FN_QQ_ENABLE_LOCK_AMOUNT : F.FN_QQ_ENABLE_UNLOCK_AMOUNT;
  const of = (market: string) => holdings.filter((holding) => textOf(holding[F.FN_MARKET]) === market);
  const rows = of(marketType.sh)
    .filter((holding) => numberOf(holding[F.FN_STKHOLDQTY]) > 0)
    .map((holding) => {
      const qty = numberOf(holding[field]) || 0;
      return { ...keysOf(holding), bsflag: isLock ? ZQSD : ZQJS, [field]: qty, qty, price: 0 };
    });
  // Shenzhen's holdings are merely counted, even those with a quantity of 0, so a caller can tell
  // that some were left out.
  return { rows, hasOthers: of(marketType.sz).length > 0 };
}

/** What is left of what was bought once the sides of the contract have met. */
export function exercisableOf(holding: TradeRow): number {
  // Another side gives false and an unreadable amount gives no number; both end as 0.
  return (textOf(holding[F.FN_QQ_HOLD_DIRECTION]) === right && numberOf(holding[F.FN_QQ_HEDGE_AMOUNT])) || 0;
}

export function exerciseRows(
  holdings: readonly TradeRow[],
  contractOf: (market: string, stkcode: string) => OptionContract | undefined,
): TradeRow[] {
  return holdings.flatMap((holding) => {
    const keys = keysOf(holding);
    const contract = contractOf(textOf(keys['market']), textOf(keys['stkcode']));
    // The negated comparison also turns away a quantity that is not a number, which `<= 0` would
    // let through.
    if (!contract || !(numberOf(holding[F.FN_STKHOLDQTY]) > 0)) return [];
    if (textOf(holding[F.FN_QQ_HOLD_DIRECTION]) !== right) return [];
    // Unlike in closingRows a quantity of 0 stays: with 4 held and nothing left to exercise, the
    // row is still listed.
    const qty = exercisableOf(holding);
    const bsflag = exerciseFlag(contract);
    return [{ ...keys, bsflag, qty, price: numberOf(contract.exerciseprice) || 0 }];
  });
}

export function exerciseFlag({ callorput }: Pick<OptionContract, 'callorput'>): string {
  // Whatever isn't marked as a call is taken for a put.
  return callorput === StockOptionDirection.call ? QQRGXQ : QQRHXQ;
}
