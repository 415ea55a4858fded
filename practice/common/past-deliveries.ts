import { add, div, mul, round, sub } from '../../base/core/common/decimal';
import { isBondStkType, isETFStkType, isStockOptionStkType } from '../../base/core/common/trade/security-kinds';
import { Dict } from '../../base/core/common/vocabulary/captions';
import {
  accountBusiFlag,
  ftPositionType,
  stkType_const as kind,
  marketType,
  StockOptionHoldDirection,
} from '../../base/core/common/vocabulary/codes';
import { daysLater, openDay } from './agreements/interest';
import { FACE, termsOf, YEAR } from './bonds/terms';
import type { Account } from './exchange/account';
import { feeFor, money } from './exchange/account';
import { fundDeliveries } from './fund-deliveries';
import { momentAt } from './moment';
import { lastPayout } from './payouts';
import type { Prices } from './prices';
import { wandered } from './quotes/past-prices';
import { dayBefore, dayOf } from './quotes/raw-values';
import { noise } from './quotes/trading-day';
import type { Securities, Security } from './securities';

// How accounts have come to what they hold: of each security one delivery a week, the last of which leaves what the firm
// began with. All follows from the account, the security and the day, so each start of the firm has the same past.

/** What a delivery was, by the number and the name that the firm gives it. */
export const deliveryKinds = {
  buy: { flag: '4001', name: '证券买入' },
  sale: { flag: '4002', name: '证券卖出' },
  lent: { flag: '4003', name: '融券回购' },
  borrowed: { flag: '4004', name: '融资回购' },
  bonus: { flag: '4015', name: '红股入账' },
  dividend: { flag: '4018', name: '股息入账' },
  preferred: { flag: '4019', name: '优先股股息' },
  interest: { flag: '4021', name: '债券兑息' },
  repaid: { flag: '4022', name: '债券兑付' },
  subscription: { flag: '122', name: '申购' },
  redemption: { flag: '124', name: '赎回' },
} as const;

/** What flows say by code. */
const kindNames = Object.fromEntries(Object.values(deliveryKinds).map(({ flag, name }) => [flag, name]));

export const flowDictionaries: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  203000: { ...Dict.exchange_type, G: '沪港通', S: '深港通' },
  203001: { 1: '买入', 2: '卖出' },
  203002: { 0: '委托' },
  // as counters call the states of their orders
  203018: { 2: '已报', 5: '部撤', 6: '已撤', 7: '部成', 8: '已成', 9: '废单' },
  203021: { 0: '买卖', 1: '权益' },
  203022: { 0: '权利仓', 1: '义务仓', 2: '备兑仓' },
  203023: { O: '开仓', C: '平仓' },
  203024: { 0: '非备兑', 1: '备兑' },
  203025: Dict.money_type,
  203027: kindNames,
  203900: kindNames,
  // of bonds that are settled one by one, in Shenzhen and in Shanghai
  920093: { 1: '现券交易' },
  97003: { HKD: '港币' },
  920092: { 1: '现券交易' },
  920094: { 0: '流通', 1: '限售' },
  920095: { 0: '自营', 1: '经纪' },
  920096: { 0: '待清算', 1: '已清算' },
  920097: { 1: '过户', 2: '质押' },
  900005: { 0: '深圳', 1: '上海' },
};

export type DeliveryKind = keyof typeof deliveryKinds;

export interface Delivery {
  projectid: number;
  /** YYYYMMDD and HHMMSS. */
  day: number;
  time: number;
  security: Security;
  /** Of the holding that it changed. */
  direction: string;
  kind: DeliveryKind;
  /** Below 0: it left the account. 0 where money alone moved. */
  qty: number;
  /** What the account had of it afterwards. */
  left: number;
  price: number;
  /** What it was worth, and what its fees took of that. */
  amount: number;
  fee: number;
  /** Below 0: it was paid. Fees are in it. */
  balance: number;
  /** The account's money afterwards. */
  money: number;
}

/** An account as it was when the firm began. */
export interface Start {
  readonly account: Account;
  readonly cash: number;
  readonly held: readonly { security: Security; direction: string; qty: number; isPledged: boolean }[];
}

export interface PastHost {
  readonly securities: Securities;
  readonly prices: Pick<Prices, 'last'>;
  /** The day on which the firm began, in milliseconds. */
  readonly begun: number;
}

/** This one has traded its first share all day long for half a year: some 100,000 deliveries. */
export const BUSY = 1008;
const DEALS_A_DAY = 768;
const BUSY_DAYS = 131;
const LAST_DEAL = 0.99;
const WEEKS = 52;
const SESSION = 120 * 60;
const OPENS = { morning: 9.5 * 3600, afternoon: 13 * 3600 };
const AFTER_CLOSE = 160000;

/** The oldest first. */
export function pastDeliveries(start: Start, host: PastHost): Delivery[] {
  const { account, held } = start;
  const days = tradingDays(host.begun);
  const shares = held.find(({ security }) => security.stktype === kind.gp);
  const busy = account.project.projectid === BUSY ? shares : undefined;
  const all = [...held, ...formerOf(account, host.securities)].flatMap((one) => {
    if (one.security.market === marketType.CW) return overTheCounter(account, one, host);
    const levels = levelsOf(account, one, days);
    const dealt = one.isPledged ? [] : weekly(one, levels, account, host, one === busy);
    return [
      ...(one === busy ? dayTrades(one, levels, days.slice(0, BUSY_DAYS), account, host) : []),
      ...dealt,
      ...earnedOf(one, levels, account, host),
    ];
  });
  all.sort((one, other) => one.day - other.day || one.time - other.time);
  let left = start.cash;
  for (let at = all.length - 1; at >= 0; at--) {
    all[at]!.money = left;
    left = money(sub(left, all[at]!.balance));
  }
  return all;
}

/** Of a year, the newest first, in milliseconds. */
function tradingDays(begun: number): number[] {
  const days: number[] = [];
  for (let day = dayBefore(begun); days.length < WEEKS * 5; day = dayBefore(day)) days.push(day);
  return days;
}

const dates = new Map<number, number>();

/** Thousands of deliveries have the same. */
function dateOf(day: number): number {
  const date = dates.get(day) ?? momentAt(day).date;
  dates.set(day, date);
  return date;
}

/** What an account had of a security once a day was over, beginning with that day. The newest first. */
interface Level {
  day: number;
  qty: number;
  /** Shares that were given to whoever had some. */
  isBonus: boolean;
}

type Held = Start['held'][number] & { isFormer?: boolean; repaid?: number };

function levelsOf({ project }: Account, { security, qty, isFormer, isPledged, repaid }: Held, days: readonly number[]) {
  const key = `${project.projectid}${security.code}`;
  const bonus = isFormer ? undefined : lastPayout(security, 'bonus', dateOf(days[0]!));
  // everybody gets it on the same day
  const bonusDay = bonus && dayOf(String(bonus.day));
  const weekday = bonusDay ? new Date(bonusDay).getDay() : 1 + Math.floor(5 * noise(key));
  const own = days.filter((day) => new Date(day).getDay() === weekday);
  const bonusWeek = bonusDay ? own.indexOf(bonusDay) : -1;
  const unit = isStockOptionStkType(security.stktype) ? 1 : Math.max(10, security.unit);
  const levels = own.map((day, week): Level => {
    const luck = noise(`${key}${week}`);
    if (repaid !== undefined) return { day, qty: week > repaid ? 1000 : 0, isBonus: false };
    if (!week || isPledged) return { day, qty, isBonus: false };
    if (isFormer) return { day, qty: luck < 0.5 ? 0 : unit * Math.ceil(luck * 10), isBonus: false };
    return { day, qty: Math.max(unit, round(div(mul(qty, 0.75 + luck / 2), unit)) * unit), isBonus: false };
  });
  const [after, before] = [levels[bonusWeek], levels[bonusWeek + 1]];
  if (bonusWeek > 0 && after && before) {
    // one for ten
    before.qty = 1000 * Math.max(1, round(before.qty / 1000));
    Object.assign(after, { qty: before.qty * 1.1, isBonus: true });
    after.qty = round(after.qty);
  }
  return levels;
}

const levelOn = (levels: readonly Level[], day: number) =>
  levels.find((one) => one.day <= day)?.qty ?? levels.at(-1)!.qty;

function weekly(one: Held, levels: readonly Level[], account: Account, host: PastHost, isLate: boolean): Delivery[] {
  return levels.slice(0, -1).flatMap(({ day, qty, isBonus }, week) => {
    const change = sub(qty, levels[week + 1]!.qty);
    if (!change) return [];
    if (isBonus) return [noted(account, one, day, { kind: 'bonus', qty: change, left: qty })];
    if (one.repaid !== undefined) {
      const amount = mul(-change, FACE);
      return [
        noted(account, one, day, { kind: 'repaid', qty: change, left: qty, price: FACE, amount, balance: amount }),
      ];
    }
    const at = isLate ? LAST_DEAL : noise(`${one.security.code}${day}`);
    return [dealt(account, one, { day, at, qty: change, left: qty }, priceOn(one.security, day, host))];
  });
}

/** Buys and sells the same again and again; in the evening it has what it had in the morning. */
function dayTrades(
  one: Held,
  levels: readonly Level[],
  days: readonly number[],
  account: Account,
  host: PastHost,
): Delivery[] {
  return days.flatMap((day) => {
    const price = priceOn(one.security, day, host);
    // the week's own delivery comes after these
    const had = levelOn(levels, day - 1);
    return Array.from({ length: DEALS_A_DAY }, (_, index) => {
      const isSale = index % 2 === 1;
      const [qty, left] = isSale ? [-100, had] : [100, had + 100];
      return dealt(account, one, { day, at: (LAST_DEAL * index) / DEALS_A_DAY, qty, left }, price);
    });
  });
}

function dealt(
  { project }: Account,
  { security, direction }: Held,
  { day, at, qty, left }: { day: number; at: number; qty: number; left: number },
  priceAt: (seconds: number) => number,
): Delivery {
  const seconds = Math.floor(at * 2 * SESSION);
  const clock = seconds < SESSION ? OPENS.morning + seconds : OPENS.afternoon + seconds - SESSION;
  const price = priceAt(clock);
  const amount = money(mul(price, Math.abs(qty), security.multiplier));
  const fee = feeFor(security, amount, qty < 0);
  // one literal: 100,000 copies would take longer than all the rest
  return {
    projectid: project.projectid,
    day: dateOf(day),
    time: timeOf(clock),
    security,
    direction,
    kind: qty < 0 ? 'sale' : 'buy',
    qty,
    left,
    price,
    amount,
    fee,
    balance: qty < 0 ? money(sub(amount, fee)) : -money(add(amount, fee)),
    money: 0,
  };
}

const timeOf = (clock: number) =>
  Math.floor(clock / 3600) * 10_000 + (Math.floor(clock / 60) % 60) * 100 + Math.floor(clock % 60);

/** The charts of these days show the same prices. */
export function priceOn(security: Security, day: number, { prices, begun }: PastHost): (seconds: number) => number {
  const then = wandered({ security }, day, begun);
  return (seconds) => then(prices.last(security, day + seconds * 1000));
}

/** What the exchange books in the evening, when nobody trades. */
function noted(
  { project }: Account,
  { security, direction }: Held,
  day: number,
  what: Pick<Delivery, 'kind' | 'left'> & Partial<Delivery>,
): Delivery {
  return {
    ...{ projectid: project.projectid, day: dateOf(day), time: AFTER_CLOSE, security, direction },
    ...{ qty: 0, price: 0, amount: 0, fee: 0, balance: 0, money: 0 },
    ...what,
  };
}

/** What was paid once a year to whoever held it: coupons on their day, and dividends. */
function earnedOf(one: Held, levels: readonly Level[], account: Account, { begun }: PastHost): Delivery[] {
  const { security } = one;
  const paid = (kind: DeliveryKind, day: number, each: number) => {
    const left = levelOn(levels, day);
    const amount = money(mul(each, left));
    return day < begun && amount
      ? [noted(account, one, day, { kind, left, price: each, amount, balance: amount })]
      : [];
  };
  const { stktype, code } = security;
  if (isBondStkType(stktype, code)) {
    const { rate, left } = termsOf(security);
    const since = YEAR - (((left - 1) % YEAR) + 1);
    return paid('interest', dayOf(String(openDay(daysLater(momentAt(begun).date, -since)))), rate);
  }
  if (isETFStkType(stktype)) {
    const day = levels[8 + Math.floor(30 * noise(`${code}息`))]?.day;
    return day === undefined ? [] : paid('dividend', day, 0.02);
  }
  const payout = lastPayout(security, 'dividend', dateOf(dayBefore(begun)));
  if (!payout) return [];
  return paid(stktype === kind.fgkyxg ? 'preferred' : 'dividend', dayOf(String(payout.day)), payout.each);
}

/** What an account had in the year and has no more. */
function formerOf({ project }: Account, securities: Securities): Held[] {
  const { projectid, busiflag } = project;
  const former = { qty: 0, isPledged: false, isFormer: true };
  if (busiflag === accountBusiFlag.derivative) {
    const options = securities.of(({ stktype }) => isStockOptionStkType(stktype));
    return [0, 7, 20, 95].flatMap((place) => {
      const security = options[(projectid + place) % options.length];
      return security ? [{ ...former, security, direction: StockOptionHoldDirection.right }] : [];
    });
  }
  if (busiflag !== accountBusiFlag.stock && busiflag !== accountBusiFlag.credit) return [];
  const at = (market: string, first: number, count: number) =>
    securities.get(market, String(first + ((projectid * 13) % count)).padStart(6, '0'));
  const bond = busiflag === accountBusiFlag.stock ? at(marketType.sh, 175_501, 400) : undefined;
  return [
    ...[at(marketType.sh, 600_500, 400), at(marketType.sz, 2501, 400)].map((security) => ({ ...former, security })),
    { ...former, security: bond, repaid: 5 + (projectid % 30) },
  ].flatMap(({ security, ...one }) => (security ? [{ ...one, security, direction: ftPositionType.Long }] : []));
}

function overTheCounter({ project }: Account, { security, direction, qty }: Held, { begun }: PastHost): Delivery[] {
  return fundDeliveries(security, qty, new Date(begun)).map(({ day, amount: qty, left, price, fee }) => {
    const amount = money(mul(Math.abs(qty), price));
    return {
      ...{ projectid: project.projectid, day, time: 150000, security, direction },
      ...{ kind: qty < 0 ? ('redemption' as const) : ('subscription' as const), qty, left, price, amount, fee },
      ...{ balance: qty < 0 ? money(sub(amount, fee)) : -amount, money: 0 },
    };
  });
}
