import { formatDate } from '../../../base/core/common/date';
import { round } from '../../../base/core/common/decimal';
import { parseStkid } from '../../../base/core/common/trade/markets';
import { type TradeRow, textOf } from '../../../base/core/common/trade/row';
import type { Securities } from '../securities';
import { accruedInterest, type BondTerms, FACE, isBond, termsOf, YEAR } from './terms';

// What a bond costs at a yield to maturity. Payments to come are worth less by compound interest; with the last of them
// only, by simple interest.

const DAY = 24 * 3600 * 1000;

/** `left`: days from the settlement until it is paid back. */
export function priceAt({ rate }: Pick<BondTerms, 'rate'>, left: number, ytm: number): { full: number; net: number } {
  const accrued = accruedInterest({ rate }, left);
  let full = 0;
  if (left <= YEAR) full = (FACE + rate) / (1 + (ytm * left) / YEAR);
  else {
    for (let days = left; days > 0; days -= YEAR) full += rate / (1 + ytm) ** (days / YEAR);
    full += FACE / (1 + ytm) ** (left / YEAR);
  }
  return { full, net: full - accrued };
}

/** For a bond, the day of settlement as YYYYMMDD and the yield as a fraction. Gives a row, or why there is none. */
export function calculate(
  { stkid, settledate, ytm }: TradeRow,
  securities: Securities,
  now: number,
): TradeRow | string {
  const { market = '', stkcode = '' } = parseStkid(textOf(stkid)) ?? {};
  const bond = securities.get(market, stkcode);
  if (!bond || !isBond(bond)) return `债券不存在：${textOf(stkid)}`;
  const [today, day] = [dayOf(formatDate('yyyyMMdd', new Date(now)))!, dayOf(textOf(settledate))];
  if (day === undefined) return `结算日期须为YYYYMMDD格式的日期：${textOf(settledate)}`;
  const terms = termsOf(bond);
  const days = Math.round((day - today) / DAY);
  if (days < 0) return '结算日期不能早于今天';
  if (days >= terms.left) return `结算日期须早于到期日${formatDate('yyyyMMdd', new Date(today + terms.left * DAY))}`;
  const isYield = textOf(ytm) !== '' && Number(ytm) > -0.5 && Number(ytm) <= 1;
  if (!isYield) return `到期收益率须在-50%与100%之间：${textOf(ytm)}`;
  const { full, net } = priceAt(terms, terms.left - days, Number(ytm));
  return { stkid: textOf(stkid), fullprice: round(full, 4), netprice: round(net, 4) };
}

/** Noon of a day that there is. */
function dayOf(text: string): number | undefined {
  const [, year, month, day] = /^(\d{4})(\d\d)(\d\d)$/.exec(text) ?? [];
  const date = new Date(Number(year), Number(month) - 1, Number(day), 12);
  return formatDate('yyyyMMdd', date) === text ? date.getTime() : undefined;
}
