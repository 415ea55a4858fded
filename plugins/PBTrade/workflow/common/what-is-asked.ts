import {
  amountOfInstr,
  bsFlagConst,
  captionText,
  Dict,
  PBDicts as F,
  formatMoneyDefault,
  formatPercent,
  formatQty,
  fundAfter,
  getBsflagName,
  isHedge,
  notOrdered,
  numberOf,
  current_instr_oper_type_const as operation,
  PriceMode,
  quantityOfInstr,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { execFieldsOf } from './exec-types';

// What somebody says yes or no to. Its manager may want something else of it by the time of the answer.

const moving: readonly string[] = [PriceMode.MARKET_PRICE, PriceMode.FOLLOW_PRICE, PriceMode.ANY_PRICE];

const operationOf = (row: TradeRow) => textOf(row[F.FN_EX_CURRENT_INSTROPERTYPE]);

/** 撤单： where something is asked of an instruction that was placed before. */
export function askedBefore(row: TradeRow): string {
  const type = operationOf(row);
  const texts: Readonly<Record<string, string>> = Dict.current_instr_oper_type;
  return type === operation.Order || !texts[type] ? '' : `${texts[type]}：`;
}

/** 证券买入, or 撤单：证券买入: who takes an order back must not read that he places it. */
export const askedText = (row: TradeRow): string => askedBefore(row) + getBsflagName(row, 'instr');

/** " → 稳健债券 000688": the fund that a conversion ends in. */
export function becomes(row: TradeRow): string {
  const { code, name } = fundAfter(row);
  return row[F.FN_BSFLAG] === bsFlagConst.JJZH && code ? ` → ${textOf(name)} ${textOf(code)}` : '';
}

/** 执行整个组合指令, or 撤单：整个组合指令. */
export const askedOfWhole = (row: TradeRow, whole: string): string => `${askedBefore(row) || '执行'}整个${whole}`;

/** Where the market says it, in which way. Nothing where nobody does. */
export function askedPrice(row: TradeRow): string {
  const { price, isRate } = execFieldsOf(row);
  const value = numberOf(row[F.FN_INSTRPRICE]);
  const mode = textOf(row[F.FN_PRICEMODE]);
  // a hedge is carried out by its own terms, which nobody can change, and goes out at these prices
  const own = (price || isHedge(row)) && value > 0 ? (isRate ? formatPercent(value, 3) : String(value)) : '';
  if (!moving.includes(mode)) return own;
  return [captionText(Dict.price_mode, mode), mode === PriceMode.FOLLOW_PRICE && own].filter(Boolean).join(' ');
}

/** An order is for what is left. */
export const askedQuantity = (row: TradeRow): number =>
  (operationOf(row) === operation.Order && notOrdered(row)) || numberOf(row[F.FN_INSTRQTY]) || 0;

/** Of a fund's purchase, or of a loan that is paid back, where there is no number. 0 for all else. */
export const askedAmount = (row: TradeRow): number => (quantityOfInstr(row) ? 0 : amountOfInstr(row));

/** What it is for, as it reads. */
export function askedFor(row: TradeRow): string {
  const amount = askedAmount(row);
  return amount ? `${formatMoneyDefault(amount, 2)}元` : formatQty(askedQuantity(row));
}

/** The market moves what follows it, and what is bought for an amount has no quantity. */
const figuresOf = (row: TradeRow) => [
  ...(moving.includes(textOf(row[F.FN_PRICEMODE])) ? [] : [F.FN_INSTRPRICE]),
  numberOf(row[F.FN_INSTRQTY]) ? F.FN_INSTRQTY : F.FN_INSTRAMT,
];

/** What is to be done, where on its way it waits for that, and at what kind of price. */
const kinds = [F.FN_EX_CURRENT_INSTROPERTYPE, F.FN_TRANSFER_LOCATION, F.FN_PRICEMODE] as const;

/** Whether an answer to `shown` is one to the record as it is `now`. What he has typed himself is held against that. */
export function isStillAsked(shown: TradeRow, now: TradeRow, typed: object = {}): boolean {
  const isSame = (name: string) => name in typed || (numberOf(shown[name]) || 0) === (numberOf(now[name]) || 0);
  const isAlike = kinds.every((name) => textOf(shown[name]) === textOf(now[name]));
  // what an algorithm is told anew
  const told = operationOf(now) === operation.algoModify ? [F.FN_ORI_PARAM_VALUE_INSTR_STK] : [];
  // what was taken back from the market since would go there again with the rest
  const isMore = !(F.FN_INSTRQTY in typed) && askedQuantity(now) > askedQuantity(shown);
  return (
    isAlike &&
    !isMore &&
    told.every((name) => textOf(shown[name]) === textOf(now[name])) &&
    figuresOf(shown).every(isSame)
  );
}

const heldAgainst = [
  ...[...kinds, F.FN_ORI_PARAM_VALUE_INSTR_STK],
  ...[F.FN_INSTRPRICE, F.FN_INSTRQTY, F.FN_INSTRAMT, F.FN_ORDERQTY],
];

/** What `isStillAsked` needs of a record, which changes in place. Thousands of whole records take long to copy. */
export const askedOf = (row: TradeRow): TradeRow => Object.fromEntries(heldAgainst.map((name) => [name, row[name]]));
