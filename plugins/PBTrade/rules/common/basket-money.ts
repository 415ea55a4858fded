import {
  DEPOSIT_RATE,
  Deci,
  PBDicts as F,
  mul,
  numberOf,
  numTypeConst,
  opTypeConst,
  round,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';

// How much money a basket may take.

export interface BasketMoney {
  /** What is there for it, less the fees of a purchase. */
  buyAvlAmt: number;
  /** More was typed than the account has. */
  overFlowAsset: { buyAvlAmt: number; curAmt: number } | undefined;
  /** What the account has. */
  amtAvl: number;
}

const { Buy, Transfer, MarginBuy, MarginSale, MarginTransfer } = opTypeConst;
const marginTypes = new Set<string>([MarginBuy, MarginSale, MarginTransfer]);
const buyingTypes = new Set<string>([Buy, Transfer, MarginBuy, MarginTransfer]);

export const isOnMargin = (opType: string): boolean => marginTypes.has(opType);

const marginBase = (opType: string) => (opType === MarginSale ? F.FN_CREDIT_ENABLE_MARGIN : F.FN_ASSURE_ENBUY_BALANCE);

/** Whether the account has told the balance that a percentage is of. An amount is typed, and needs none. */
export function isBaseKnown(opType: string, type: string, fund: TradeRow = {}): boolean {
  if (type === numTypeConst.MONEY_TYPE) return true;
  // those that aren't told stand there as 0, and nobody who holds something has none
  if (type === numTypeConst.NETASSET_TYPE) return numberOf(fund[F.FN_NETASSET]) > 0;
  return textOf(fund[isOnMargin(opType) ? marginBase(opType) : F.FN_T1INSASSETAVL]) !== '';
}

/** `fund`: the account's balances. On margin it is what can be financed that counts. */
export function basketMoney(opType: string, type: string, num: unknown, fund: TradeRow = {}): BasketMoney {
  const balance = (field: string) => numberOf(fund[field]) || 0;
  const isMargin = isOnMargin(opType);
  const amtAvl = round(
    isMargin
      ? Math.min(balance(F.FN_CREDIT_ENABLE_MARGIN), balance(F.FN_FIN_ENABLE_QUOTA))
      : balance(F.FN_T1INSASSETAVL),
    2,
  );
  const typed = numberOf(num) || 0;
  const percent = (base: number) => new Deci(mul(base, typed)).div(100).trunc(12).toNumber();
  const ofMargin = balance(marginBase(opType));
  const wanted: Readonly<Record<string, () => number>> = {
    [numTypeConst.MONEY_TYPE]: () => typed,
    [numTypeConst.NETASSET_TYPE]: () => percent(balance(F.FN_NETASSET)),
    [numTypeConst.AVL_MONEY_RATIO_TYPE]: () => percent(isMargin ? ofMargin : amtAvl),
  };
  const base = wanted[type]?.();
  const withoutFees = buyingTypes.has(opType) ? sub(1, DEPOSIT_RATE) : 1;
  const curAmt = round(base === undefined ? amtAvl : mul(base, withoutFees), 2);
  const isOver = (opType === Buy || opType === MarginBuy) && round(base ?? amtAvl, 2) > amtAvl;
  return {
    buyAvlAmt: Math.max(0, curAmt),
    overFlowAsset: isOver ? { buyAvlAmt: amtAvl, curAmt } : undefined,
    amtAvl,
  };
}
