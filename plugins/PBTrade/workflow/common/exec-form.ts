import {
  businessProps,
  Constants,
  div,
  PBDicts as F,
  instr_status_const,
  instrSource,
  isRepoTrade,
  isSaidInFigures,
  mul,
  notOrdered,
  numberOf,
  current_instr_oper_type_const as operation,
  opTypeConst,
  PriceMode,
  round,
  storedAlgoStatus,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { makeAutoObservable } from 'mobx';
import { wrongUnit } from '../../rules/common/bond-trade';
import { execFieldsOf, getTradeType } from './exec-types';
import { type OtherSideField, otherSideOf, otherSideValue, untoldOf } from './other-side';

const { instr_algo_status } = Constants;
const { NotApprove, NotExec, OrderFail } = instr_status_const;

export type ExecField = typeof F.FN_INSTRPRICE | typeof F.FN_INSTRQTY;

export interface Finding {
  /** One of the other side's has the first of its names. */
  readonly field: string;
  readonly text: string;
  /** It is told, and the order goes on. */
  readonly isWarning?: boolean;
}

/** What is known of the security now. */
export interface ExecMarket {
  /** The smallest step of a price in Hong Kong; 0 elsewhere. */
  stepAt(row: TradeRow, price: number): number;
  /** The day's limits, where there are any. */
  readonly highest?: number | undefined;
  readonly lowest?: number | undefined;
  /** What purchases come in, and the smallest one. */
  readonly buyunit?: number | undefined;
  readonly minbuyqty?: number | undefined;
}

const operationOf = (row: TradeRow) => textOf(row[F.FN_EX_CURRENT_INSTROPERTYPE]);
const comesFrom = (row: TradeRow, source: string) => {
  const sources = row[F.FN_EX_SOURCE];
  return Array.isArray(sources) && sources.includes(source);
};
const isOfProgram = (row: TradeRow) => comesFrom(row, instrSource.autoOrder) || comesFrom(row, instrSource.algo);
/** Securities that are locked or unlocked. */
const locks = new Set(['7H', '7I']);

/** Programs know their prices, and who takes something back changes nothing about it. */
export function mayChange(row: TradeRow): boolean {
  const type = operationOf(row);
  return (
    !isOfProgram(row) &&
    !isSaidInFigures(row) &&
    type !== operation.Cancel &&
    type !== operation.AddOrder &&
    !locks.has(textOf(row[F.FN_BSFLAG]))
  );
}

export const isQtyCanModify = (row: TradeRow): boolean => Boolean(execFieldsOf(row).hasParts) && mayChange(row);

/** Whether there is something to carry out. */
export function canExecInstr(row: TradeRow, minbuyqty = 0): boolean {
  const [state, type] = [textOf(row[F.FN_EX_INSTRSTATUS]), operationOf(row)];
  const isUnderWay = storedAlgoStatus(row) === instr_algo_status.executing;
  if (state === NotExec) return true;
  if (comesFrom(row, instrSource.algo) && state !== NotApprove) return false;
  if (comesFrom(row, instrSource.autoOrder) && isUnderWay) return false;
  if (type === operation.Cancel) return state === NotApprove;
  if (type === operation.StopAutoAddOrder) return false;
  const [wanted, ordered] = [numberOf(row[F.FN_INSTRQTY]) || 0, numberOf(row[F.FN_ORDERQTY]) || 0];
  const left = sub(wanted, ordered);
  if (type === operation.AddOrder && !isUnderWay) {
    return numberOf(row[F.FN_MATCHQTY]) !== wanted && (left === 0 || left >= minbuyqty);
  }
  // an amount has no quantity of which something could be left
  if (!wanted) return state === NotApprove || state === OrderFail;
  return wanted !== ordered && (isQtyCanModify(row) ? wanted : left) >= minbuyqty;
}

export interface ExecTerms {
  readonly instrprice: number;
  readonly instrqty: number;
  /** Who the other side is, as requests have it. */
  readonly other?: TradeRow;
}

const priceTexts: Readonly<Partial<Record<ReturnType<typeof getTradeType>, readonly [above: string, below: string]>>> =
  {
    ...{ SHRepurchaseAgreementTrade: ['回购利率超过协议回购指令的回购利率', '回购利率低于协议回购指令的回购利率'] },
    ...{ SZRepurchaseAgreementTrade: ['回购利率超过协议回购指令的回购利率', '回购利率低于协议回购指令的回购利率'] },
    bondLending: ['到期年利率超过债券借贷指令的到期年利率', '到期年利率低于债券借贷指令的到期年利率'],
  };
/** They sell futures below the price of their instruction where their terms say so. */
const futuresAlgorithms = new Set(['4001', '4003']);

/** What is wrong with the terms for an instruction as it is now. Prices are those that are sent. */
export function findingOf(
  row: TradeRow,
  { instrprice, instrqty, other }: ExecTerms,
  market: ExecMarket,
): Finding | undefined {
  const { price: caption, isRate = false } = execFieldsOf(row);
  const mode = textOf(row[F.FN_PRICEMODE]);
  const isAny = mode === PriceMode.ANY_PRICE;
  const found = caption && instrprice > 0 ? priceFinding(row, instrprice, market, isAny, isRate) : undefined;
  if (found && !found.isWarning) return found;
  const unfit = isQtyCanModify(row) && quantityFault(row, instrqty, market);
  if (unfit) return { field: F.FN_INSTRQTY, text: unfit };
  if (caption && mayChange(row) && !isAny && !(instrprice > 0)) {
    const isFree = isRate && getTradeType(row) !== 'SHRepurchaseAgreementTrade' && instrprice === 0;
    if (!isFree) return { field: F.FN_INSTRPRICE, text: `请输入正确的${caption}` };
  }
  // the dealer may name another entity than the manager: what that one needs is known later
  return untoldFinding(row, other, '') ?? found;
}

/** What the dealer has still to say of the other side. `type`: what kind of entity that is. */
export function untoldFinding(row: TradeRow, other: TradeRow | undefined, type: unknown): Finding | undefined {
  const untold = mayChange(row) ? untoldOf(row, other, type) : undefined;
  return untold && { field: untold.names[0], text: `请输入${untold.label}` };
}

function quantityFault(row: TradeRow, qty: number, { buyunit, minbuyqty }: ExecMarket): string {
  const left = notOrdered(row);
  if (!(qty > 0) || !Number.isInteger(qty)) return '请输入正确的数量';
  if (qty > left) return `执行数量超过指令未执行数量${left}`;
  // what is left goes as it is, however odd
  if (qty === left || !(sideOf(row) === opTypeConst.Buy || isRepoTrade(textOf(row[F.FN_BSFLAG])))) return '';
  const unit = buyunit || 1;
  const least = Math.max(minbuyqty || 0, unit);
  if (qty >= least && qty % unit === 0) return '';
  return execFieldsOf(row).hasFace
    ? wrongUnit(unit)
    : `执行数量须不少于${least}${unit > 1 ? `，且为${unit}的整数倍` : ''}`;
}

/** Buying or selling, as `opTypeConst` has it. */
export const sideOf = (row: TradeRow) =>
  (businessProps as Readonly<Record<string, { opType: string } | undefined>>)[textOf(row[F.FN_BSFLAG])]?.opType;

function priceFinding(
  row: TradeRow,
  price: number,
  market: ExecMarket,
  isAny: boolean,
  isRate: boolean,
): Finding | undefined {
  const beyond = limitFinding(row, price, market, isAny, isRate);
  if (beyond && !beyond.isWarning) return beyond;
  const step = isAny || isLimited(row) ? market.stepAt(row, price) : 0;
  const isOdd = step && !(isAny && comesFrom(row, instrSource.algo)) && !Number.isInteger(div(price, step));
  return isOdd ? { field: F.FN_INSTRPRICE, text: '价格非最小价差的整数倍', isWarning: true } : beyond;
}

const isLimited = (row: TradeRow) => textOf(row[F.FN_PRICEMODE]) === PriceMode.LIMIT_PRICE;

function limitFinding(
  row: TradeRow,
  price: number,
  market: ExecMarket,
  isAny: boolean,
  isRate: boolean,
): Finding | undefined {
  const field = F.FN_INSTRPRICE;
  if (!isLimited(row) && !isAny && !isRate) return undefined;
  const side = sideOf(row);
  const own = numberOf(row[F.FN_INSTRPRICE]) || 0;
  const [above, below] = isAny
    ? (['执行价格超过涨停价', '执行价格低于跌停价'] as const)
    : (priceTexts[getTradeType(row)] ?? (['执行价格超过指令限定价格', '执行价格低于指令限定价格'] as const));
  const shown = (limit: number) => (isRate ? `${mul(limit, 100)}%` : String(limit));
  const isBuy = side === opTypeConst.Buy;
  const limit = isAny ? (isBuy ? market.highest : market.lowest) : own;
  if (!limit) return undefined;
  if (isBuy && price > limit) return { field, text: above + shown(limit), isWarning: isAny };
  const isFree = futuresAlgorithms.has(textOf(row[F.FN_STRATEGY_ID]));
  if (side === opTypeConst.Sale && !isFree && price < limit)
    return { field, text: below + shown(limit), isWarning: isAny };
  return undefined;
}

/** From here on a price as typed has too many digits to be one. Some metals cost more a ton. */
const TOO_MUCH = 100_000;
const mostOf = (row: TradeRow) => (getTradeType(row) === 'futureTrade' ? Number.POSITIVE_INFINITY : TOO_MUCH);
const FRACTION = 12;

/**
 * What a dealer types about the instruction that he looks at. Pushes of the same instruction leave that alone; what he
 * hasn't touched follows them.
 */
export class InstrExecForm {
  private kid = '';
  private most = TOO_MUCH;
  private typed: Readonly<Record<string, string | undefined>> = {};
  finding: Finding | undefined;
  isBusy = false;

  constructor() {
    makeAutoObservable(this);
  }

  /** Another instruction has nothing of the last one. */
  look(row: TradeRow): void {
    const kid = textOf(row[F.FN_KID]);
    if (kid === this.kid) return;
    this.kid = kid;
    this.most = mostOf(row);
    this.typed = {};
    this.finding = undefined;
  }

  valueOf(row: TradeRow, field: ExecField): string {
    const typed = this.typedFor(row, field);
    if (typed !== undefined) return typed;
    if (field === F.FN_INSTRQTY) return String(notOrdered(row) || numberOf(row[F.FN_INSTRQTY]) || 0);
    const price = numberOf(row[F.FN_INSTRPRICE]) || 0;
    return String(execFieldsOf(row).isRate ? mul(price, 100) : price);
  }

  otherSide(row: TradeRow, field: OtherSideField): string {
    return this.typedFor(row, field.names[0]) ?? otherSideValue(row, field);
  }

  private typedFor(row: TradeRow, field: string): string | undefined {
    return textOf(row[F.FN_KID]) === this.kid ? this.typed[field] : undefined;
  }

  setInstrValue(field: string, value: string): void {
    const before = this.typed[field];
    const isTooMuch = field === F.FN_INSTRPRICE && Number(value) >= this.most;
    // one more key does nothing; of a price from elsewhere the one before mustn't take the place
    if (isTooMuch && before && value.startsWith(before)) return;
    this.typed = { ...this.typed, [field]: isTooMuch ? '' : value };
    this.finding = undefined;
  }

  /** Prices as they are sent: rates are typed in percent. */
  termsOf(row: TradeRow): ExecTerms {
    // none is no rate of 0: only where any price will do it is sent so
    const none = textOf(row[F.FN_PRICEMODE]) === PriceMode.ANY_PRICE ? 0 : Number.NaN;
    const price = Number(this.valueOf(row, F.FN_INSTRPRICE) || none);
    const other = otherSideOf(row).flatMap((field) => {
      const value = this.otherSide(row, field).trim();
      return field.names.map((name) => [name, value] as const);
    });
    return {
      instrprice: execFieldsOf(row).isRate ? round(div(price, 100), FRACTION) : price,
      instrqty: Number(this.valueOf(row, F.FN_INSTRQTY)),
      ...(other.length > 0 && { other: Object.fromEntries(other) }),
    };
  }

  tell(finding: Finding | undefined): void {
    this.finding = finding;
  }

  begin(): void {
    this.isBusy = true;
  }

  /** What was ordered isn't wanted once more; the price may be. */
  end(row: TradeRow, isDone: boolean): void {
    this.isBusy = false;
    if (isDone && textOf(row[F.FN_KID]) === this.kid)
      this.typed = this.typed[F.FN_INSTRPRICE] === undefined ? {} : { instrprice: this.typed[F.FN_INSTRPRICE] };
  }
}
