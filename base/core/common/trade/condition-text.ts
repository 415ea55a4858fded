import { add, div, larger, mul, smaller, sub } from '../decimal';
import { parseStkid } from './markets';

// What a condition order waits for. It always names the security whose price is watched, which may be an index and need
// not be the one that is traded:
//
//   LAST(600000SS)>=10.5       the last price
//   REF(600000SS,10)>=3%       how far it has moved from a price that the user names; down as in <=-3%
//   RISE(600000SS)>=3%         how far it has risen since the last close
//   FALL(600000SS)>=3%         how far it has fallen
//   TPAMT(600000SS)            it stands at its upper limit: buys for an amount
//   TPDOWN(600000SS)           it stands at its lower limit: sells
//
// Nothing else is a condition. The order form, sheets, files and the firm read it with the same function.

export const conditionKinds = {
  LAST: '最新价',
  REF: '较参考价涨跌',
  RISE: '当日涨幅',
  FALL: '当日跌幅',
  TPAMT: '涨停买入',
  TPDOWN: '跌停卖出',
} as const;
export type ConditionKind = keyof typeof conditionKinds;
export type ConditionSign = '>=' | '<=';

export interface OrderCondition {
  readonly kind: ConditionKind;
  /** Whose price is watched: the code with the letters of its market. */
  readonly stkid: string;
  readonly sign?: ConditionSign;
  /** A price, or per cent. */
  readonly value?: number;
  /** The price from which a move is counted. */
  readonly reference?: number;
}

/** Either the condition, or what is wrong with the text, and where. */
export interface ReadCondition {
  readonly condition?: OrderCondition;
  readonly fault: string;
}

const kindNames = Object.keys(conditionKinds).join('、');
const PRICE = /\d{1,6}(\.\d{1,4})?/y;
const PERCENT = /\d{1,3}(\.\d{1,2})?/y;

export function readCondition(text: string): ReadCondition {
  const reader = new Reader(text);
  const condition = conditionOf(reader);
  return reader.fault || !condition ? { fault: reader.fault } : { condition, fault: '' };
}

function conditionOf(reader: Reader): OrderCondition | undefined {
  const kind = reader.take(/[A-Z]+/y, `条件类型（${kindNames}）`, (word) => Object.hasOwn(conditionKinds, word));
  reader.take(/\(/y, '“(”');
  const stkid = reader.take(/[0-9A-Za-z]+/y, '代码加后缀，如 600000SS', (word) => parseStkid(word) !== undefined);
  if (!kind || !stkid) return undefined;
  const watched = { kind: kind as ConditionKind, stkid };
  const isMove = kind === 'REF';
  if (isMove) reader.take(/,/y, '“,”和参考价');
  const reference = isMove ? Number(reader.take(PRICE, '大于0的参考价', isPositive)) : undefined;
  reader.take(/\)/y, '“)”');
  if (kind === 'TPAMT' || kind === 'TPDOWN') {
    reader.end();
    return watched;
  }
  const sign = reader.take(/[<>]=/y, '“>=”或“<=”') as ConditionSign;
  if (kind === 'LAST') {
    const value = Number(reader.take(PRICE, '大于0的价格，最多4位小数', isPositive));
    reader.end();
    return { ...watched, sign, value };
  }
  // a move up is asked for with >=, one down with <=-
  const isDown = isMove && sign === '<=';
  if (isDown) reader.take(/-/y, '下跌的幅度，如 <=-3%');
  const value = Number(reader.take(PERCENT, '大于0的幅度，最多2位小数，如 3%', isPositive));
  reader.take(/%/y, '“%”');
  reader.end();
  return { ...watched, sign, value: isDown ? -value : value, ...(reference !== undefined && { reference }) };
}

const isPositive = (word: string) => Number(word) > 0;

/** Takes a text apart from its beginning, up to the first fault. Blanks between its parts mean nothing. */
class Reader {
  fault = '';
  private at = 0;

  constructor(private readonly text: string) {}

  take(pattern: RegExp, wanted: string, isRight: (word: string) => boolean = () => true): string {
    if (this.fault) return '';
    this.skip();
    pattern.lastIndex = this.at;
    const [word = ''] = pattern.exec(this.text) ?? [];
    if (!word || !isRight(word)) {
      this.fault = this.faultAt(`应为${wanted}`);
      return '';
    }
    this.at += word.length;
    return word;
  }

  end(): void {
    if (this.fault) return;
    this.skip();
    if (this.at < this.text.length) this.fault = this.faultAt('条件到此应结束');
  }

  private skip(): void {
    while (this.text[this.at] === ' ') this.at++;
  }

  private faultAt(reason: string): string {
    const rest = this.text.slice(this.at, this.at + 8);
    return rest ? `触发条件第${this.at + 1}个字符“${rest}”处有误：${reason}` : `触发条件不完整：末尾${reason}`;
  }
}

export function writeCondition({ kind, stkid, sign, value, reference }: OrderCondition): string {
  const watched = reference === undefined ? stkid : `${stkid},${reference}`;
  const isLimit = kind === 'TPAMT' || kind === 'TPDOWN';
  return `${kind}(${watched})${isLimit ? '' : `${sign}${value}${kind === 'LAST' ? '' : '%'}`}`;
}

/** What the day tells of a security: its last close and its limits, which are 0 where it has none. */
export interface ConditionDay {
  readonly close: number;
  readonly highest: number;
  readonly lowest: number;
}

/** The price that has to be reached, from below or from above. Nothing where there is no such price today. */
export function triggerOf(
  condition: OrderCondition,
  day: ConditionDay,
): { price: number; isRising: boolean } | undefined {
  const { kind, sign, value = 0, reference = 0 } = condition;
  const isRising = sign === '>=';
  const moved = (from: number, percent: number) => mul(from, add(1, div(percent, 100)));
  const trigger = {
    LAST: () => ({ price: value, isRising }),
    REF: () => ({ price: moved(reference, value), isRising }),
    RISE: () => ({ price: moved(day.close, value), isRising }),
    FALL: () => ({ price: moved(day.close, sub(0, value)), isRising: !isRising }),
    TPAMT: () => ({ price: day.highest, isRising: true }),
    TPDOWN: () => ({ price: day.lowest, isRising: false }),
  }[kind]();
  return trigger.price > 0 ? trigger : undefined;
}

/** Whether prices between these two meet it: one that has jumped past it has met it, too. */
export function isConditionMet(
  condition: OrderCondition,
  day: ConditionDay,
  passed: { low: number; high: number },
): boolean {
  const trigger = triggerOf(condition, day);
  if (!trigger || !(passed.low > 0)) return false;
  return trigger.isRising ? !smaller(passed.high, trigger.price) : !larger(passed.low, trigger.price);
}

const isOf =
  (...kinds: readonly ConditionKind[]) =>
  (text: string): boolean => {
    const { condition } = readCondition(text);
    return condition !== undefined && kinds.includes(condition.kind);
  };

/** Buys for an amount once the price is at its upper limit. */
export const checkTPAMT = isOf('TPAMT');
/** Sells once it is at its lower limit. */
export const checkTPDOWN = isOf('TPDOWN');
export const checkIsTPAMTOrTPDOWN = isOf('TPAMT', 'TPDOWN');
export const checkLP = isOf('LAST');
export const checkRP = isOf('REF');
export const checkRiseFall = isOf('RISE', 'FALL');
