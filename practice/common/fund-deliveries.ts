import { add, div, mul, round, sub } from '../../base/core/common/decimal';
import { ISSUE_PRICE } from './funds';
import type { Security } from './securities';

// How an account has come to the funds that it holds over the counter: a delivery each week, the last of which leaves what
// the books say. So the flow and the holdings always fit each other, however far back somebody looks.

export interface FundDelivery {
  /** 20260105. */
  day: number;
  /** Below 0: given back. */
  amount: number;
  /** What there was of it afterwards. */
  left: number;
  price: number;
  fee: number;
}

const WEEK = 7;
const WEEKS = 150;
export const FEE_RATE = 0.0015;
/** Funds are delivered on their own day of the week. */
const dayOf = ({ code }: Security) => 1 + (Number(code) % 5);

/** The newest first. `today` has none yet. */
export function fundDeliveries(fund: Security, held: number, today: Date): FundDelivery[] {
  const deliveries: FundDelivery[] = [];
  const date = new Date(today);
  // the last one lies before today
  date.setDate(date.getDate() - 1 - ((date.getDay() - 1 - dayOf(fund) + 2 * WEEK) % WEEK));
  let left = held;
  for (let week = 0; week < WEEKS && left > 0; week++) {
    const isSold = week % 4 === 3;
    const part = round(mul(held, 0.01 + ((Number(fund.code) + week * 7) % 9) / 1000), 2);
    const amount = week === WEEKS - 1 ? left : isSold ? -part : Math.min(part, left);
    const price = round(add(ISSUE_PRICE, mul(sub(fund.close, ISSUE_PRICE), div(WEEKS - week, WEEKS))), 4);
    const fee = round(mul(Math.abs(amount), price, FEE_RATE), 2);
    deliveries.push({ day: numberOfDay(date), amount, left, price, fee });
    left = sub(left, amount);
    date.setDate(date.getDate() - WEEK);
  }
  return deliveries;
}

export const numberOfDay = (date: Date): number =>
  date.getFullYear() * 10_000 + (date.getMonth() + 1) * 100 + date.getDate();
