import { formatDate } from '../../base/core/common/date';
import { isHKMarket } from '../../base/core/common/trade/security-kinds';
import {
  stkType_const as kind,
  MULTI_PLEDGED_BOND_CODE,
  marketType,
  StockBlock,
} from '../../base/core/common/vocabulary/codes';
import { daysLater, openDay } from './agreements/interest';
import { hongKongStep } from './hong-kong';
import { momentAt } from './moment';
import { companyName, fundName, issuerName, type Name } from './names';
import { type Random, randomOf } from './random';

// Every security of the practice market: some 30,000, the same ones at every start. Codes look like real ones of their
// market, names are invented.

export interface Security extends Name {
  market: string;
  code: string;
  stktype: string;
  block: string;
  /** The smallest step of its price. */
  tick: number;
  /** Trading unit of purchases, and the smallest one. */
  unit: number;
  minimum: number;
  /** The last day's price. */
  close: number;
  /** How far from it today's may be: 0.1 is ten per cent, 0 any. */
  limit: number;
  /** What was bought today may be sold today. */
  sameDay: boolean;
  /** Futures and options: how many units one contract stands for, and the share of its value that is asked for it. */
  multiplier: number;
  margin: number;
  /** May not be traded today. */
  isSuspended: boolean;
  /** Of futures and options; `expires` is a day as YYYYMMDD. */
  contract?: { expires: string; strike?: number; isCall?: boolean };
  /** It is no security, but the code under which this bond is put back or changed into shares. */
  standsFor?: string;
  /** Can only be subscribed to today: so much at most, and what it is traded as later. */
  issue?: { most: number; listed: string };
}

interface Series extends Partial<Omit<Security, 'name' | 'spell' | 'code' | 'close'>> {
  market: string;
  stktype: string;
  /** Codes: from the first on, so many. */
  from: string;
  count: number;
  name: (index: number) => Name;
  /** Prices lie around this. */
  price: number;
}

const { sz, sh, NT, ggt, szgt, CW } = marketType;
const share = { stktype: kind.gp, price: 18, name: companyName };
const from = (start: number) => (index: number) => companyName(start + index);
const etf = { stktype: kind.etf, tick: 0.001, price: 1.4, name: (index: number) => fundName(index, 'ETF') };
const bond = { tick: 0.001, unit: 10, minimum: 10, limit: 0, price: 101, sameDay: true };
const hongKong = { stktype: kind.gp, limit: 0, price: 26, sameDay: true, name: (i: number) => companyName(5000 + i) };

const preferred = {
  ...{ stktype: kind.fgkyxg, price: 100, limit: 0 },
  name: (index: number): Name => {
    const { name, spell } = companyName(4900 + index);
    return { name: `${name.slice(0, 2)}优1`, spell: `${spell.slice(0, 2)}Y1` };
  },
};
const bondName = (index: number): Name => {
  const issuer = issuerName(index);
  const [year, number] = [21 + (index % 4), String(1 + Math.floor(index / 240)).padStart(2, '0')];
  return { name: `${year}${issuer.name}${number}`, spell: `${year}${issuer.spell}${number}` };
};
const convertible = (index: number): Name => {
  const company = issuerName(index);
  const number = index < 60 ? '' : String(1 + Math.floor(index / 60));
  return { name: `${company.name}转${number || '债'}`, spell: `${company.spell}Z${number || 'Z'}` };
};
const treasury = (index: number): Name => ({ name: `国债${2101 + index}`, spell: `GZ${2101 + index}` });
const repo = (index: number): Name => {
  const days = [1, 2, 3, 4, 7, 14, 28, 91, 182][index]!;
  return { name: `回购${String(days).padStart(3, '0')}天`, spell: `HG${String(days).padStart(3, '0')}T` };
};
const repoPrice = { stktype: 'G', tick: 0.005, unit: 10, minimum: 10, limit: 0, price: 2, sameDay: true, name: repo };

const series: readonly Series[] = [
  { market: sh, from: '600000', count: 1100, ...share },
  { market: sh, from: '603000', count: 800, ...share, name: from(1100) },
  {
    market: sh,
    from: '688001',
    count: 600,
    ...share,
    name: from(1900),
    block: StockBlock.STI,
    unit: 1,
    minimum: 200,
    limit: 0.2,
  },
  { market: sz, from: '000001', count: 500, ...share, name: from(2500) },
  { market: sz, from: '002001', count: 1000, ...share, name: from(3000) },
  { market: sz, from: '300001', count: 900, ...share, name: from(4000), limit: 0.2 },
  { market: NT, from: '830001', count: 280, ...share, name: from(4900), unit: 1, minimum: 100, limit: 0.3 },
  { market: ggt, from: '00001', count: 560, ...hongKong },
  { market: szgt, from: '00001', count: 560, ...hongKong },
  { market: sh, from: '510010', count: 800, ...etf },
  { market: sz, from: '159001', count: 700, ...etf, name: (index) => fundName(800 + index, 'ETF') },
  { market: sz, from: '160105', count: 300, ...etf, stktype: kind.lof, name: (index) => fundName(1500 + index, 'LOF') },
  {
    market: sh,
    from: '508000',
    count: 60,
    ...etf,
    stktype: kind.reits,
    price: 4,
    name: (index) => fundName(index, 'REIT'),
  },
  { market: sh, from: '110001', count: 240, ...bond, stktype: 'C', limit: 0.2, name: convertible },
  {
    market: sz,
    from: '127001',
    count: 240,
    ...bond,
    stktype: 'C',
    limit: 0.2,
    name: (index) => convertible(240 + index),
  },
  { market: sh, from: '019501', count: 200, ...bond, stktype: '1', name: treasury },
  { market: sz, from: '101501', count: 200, ...bond, stktype: '1', name: treasury },
  { market: sh, from: '175001', count: 8000, ...bond, stktype: '2', name: bondName },
  { market: sz, from: '148001', count: 6000, ...bond, stktype: '2', name: (index) => bondName(8000 + index) },
  { market: sh, from: '204001', count: 9, ...repoPrice },
  { market: sz, from: '131801', count: 9, ...repoPrice },
  {
    market: CW,
    from: '000011',
    count: 7000,
    stktype: kind.cwlc,
    tick: 0.0001,
    unit: 1,
    minimum: 1,
    limit: 0,
    price: 1.2,
    name: (index) => fundName(index, '混合'),
  },
  { market: NT, from: '820001', count: 60, ...bond, stktype: '1', name: (index) => treasury(200 + index) },
  { market: NT, from: '821001', count: 200, ...bond, stktype: '2', name: (index) => bondName(14000 + index) },
  { market: NT, from: '826001', count: 20, ...preferred },
];

const futures = [
  ['F', 'IF', '沪深指数', 'HSZS', 4100, 0.2, 300],
  ['F', 'IC', '中证指数', 'ZZZS', 6200, 0.2, 200],
  ['F', 'T', '十年国债', 'SNGZ', 106, 0.005, 10000],
  ['D', 'm', '豆粕', 'DP', 3050, 1, 10],
  ['D', 'i', '铁矿石', 'TKS', 820, 0.5, 100],
  ['H', 'rb', '螺纹钢', 'LWG', 3480, 1, 10],
  ['H', 'cu', '沪铜', 'HT', 77800, 10, 5],
  ['H', 'au', '沪金', 'HJ', 560, 0.02, 1000],
  ['Z', 'SR', '白糖', 'BT', 5900, 1, 10],
  ['Z', 'CF', '棉花', 'MH', 13600, 5, 5],
] as const;

export class Securities {
  readonly all: readonly Security[];
  private readonly byKey = new Map<string, Security>();

  /** `now` decides which futures and options are listed, `most` how many securities of each series: the first ones. */
  constructor(now: number, seed = 1, most = Infinity) {
    const random = randomOf(seed);
    const spot = series.flatMap((one) => listed(one, random, most));
    this.all = [...spot, ...futuresOf(now), ...optionsOf(now, spot), ...newIssues, ...allotments, ...orderCodes];
    for (const security of [...this.all, ...standardBonds, ...severalBonds, passwordService])
      this.byKey.set(`${security.market}:${security.code}`, security);
  }

  get(market: string, code: string): Security | undefined {
    return this.byKey.get(`${market}:${code}`);
  }

  of(test: (security: Security) => boolean): Security[] {
    return this.all.filter(test);
  }
}

const common = {
  ...{ block: '', tick: 0.01, unit: 100, minimum: 100, limit: 0.1, sameDay: false, multiplier: 1, margin: 1 },
  isSuspended: false,
};

function listed(one: Series, random: Random, most: number): Security[] {
  const { market, stktype, from, price, count, block, unit, minimum, limit, sameDay } = { ...common, ...one };
  // funds and bonds stay close to their price, shares spread widely
  const spread = stktype === kind.gp ? 2.5 : 0.06;
  const first = Number(from);
  const securities: Security[] = [];
  for (let index = 0; index < count; index++) {
    // with fewer of them the others are the same
    const luck = random();
    if (index >= most) continue;
    const { name, spell } = one.name(index);
    const code = String(first + index).padStart(from.length, '0');
    const value = price * Math.exp(spread * (luck - 0.5));
    const tick = isHKMarket(market) ? hongKongStep(value) : (one.tick ?? common.tick);
    const close = toTick(value, tick);
    const isSuspended = code.endsWith('77');
    const isNew = stktype === kind.gp && code.endsWith('55');
    // one literal: 30,000 copies would take longer than all the rest
    securities.push({
      market,
      code,
      name,
      spell,
      stktype,
      block,
      tick,
      unit,
      minimum,
      close,
      limit: isNew ? 0 : limit,
      sameDay,
      multiplier: 1,
      margin: 1,
      isSuspended,
    });
  }
  return securities;
}

/** Can be subscribed to today: shares of each exchange, one of them for the STAR market, and a bond that becomes shares. */
export const newIssues: readonly Security[] = [
  {
    market: sh,
    code: '730991',
    name: '临江申购',
    spell: 'LJSG',
    close: 18.5,
    issue: { most: 16_000, listed: '600991' },
  },
  { market: sz, code: '301991', name: '云泽科技', spell: 'YZKJ', close: 26.3, issue: { most: 9500, listed: '301991' } },
  {
    ...{ market: sh, code: '787991', name: '岚芯申购', spell: 'LXSG', close: 42.16, block: StockBlock.STI },
    issue: { most: 60_000, listed: '688991' },
  },
  {
    ...{ market: NT, code: '889991', name: '衡远股份', spell: 'HYGF', close: 9.8, unit: 100, minimum: 100 },
    issue: { most: 950_000, listed: '920991' },
  },
  {
    ...{ market: sh, code: '754991', name: '松原发债', spell: 'SYFZ', close: 100, stktype: kind.zhzq },
    ...{ unit: 10, minimum: 10 },
    issue: { most: 10_000, listed: '113991' },
  },
].map((issue) => ({ ...common, stktype: kind.gp, unit: 500, minimum: 500, ...issue, limit: 0 }));

/** What is issued to shareholders alone. Accounts hold as much of it as they may pay for. */
export const allotments: readonly Security[] = [
  { ...common, market: sh, code: '764010', name: '东岭配债', spell: 'DLPZ', stktype: kind.zhzq, close: 100, limit: 0 },
].map((one) => ({ ...one, unit: 10, minimum: 10 }));

export const orderCodeOf = (bond: string) => `19${bond.slice(2)}`;

/** Under which convertible bonds are put back, or become shares. */
const orderCodes: readonly Security[] = ['110001', '110002', '110003', '110004'].map((standsFor, index) => ({
  ...{ ...common, market: sh, code: orderCodeOf(standsFor), standsFor, close: 100, limit: 0, isSuspended: true },
  ...(index
    ? { stktype: kind.zqzg, name: `转股${index}`, spell: `ZG${index}` }
    : { stktype: kind.zhzq, name: '回售1', spell: 'HS1' }),
}));

/** What bonds in pledge count as. Accounts have them; nobody trades or quotes them, and they are always worth 100. */
export const standardBonds: readonly Security[] = [
  { market: sh, code: '888880' },
  { market: sz, code: '131990' },
].map((one) => ({
  ...common,
  ...one,
  ...{ name: '标准券', spell: 'BZQ', stktype: '1', tick: 0.001, close: 100, limit: Number.EPSILON, isSuspended: true },
}));

/** Stands for the bonds of a repo that pledges several. Nobody trades it. */
const severalBonds: readonly Security[] = [sh, sz].map((market) => ({
  ...{ ...common, market, code: MULTI_PLEDGED_BOND_CODE, name: '多只质押券', spell: 'DZZYQ', stktype: '1' },
  ...{ tick: 0.001, unit: 10, minimum: 10, close: 100, limit: 0 },
}));

/** No security: under this code investors ask Shenzhen's exchange to make their password valid, or void. */
export const passwordService: Security = {
  ...{ ...common, market: sz, code: '369999', name: '密码服务', spell: 'MMFW', stktype: kind.gp },
  ...{ unit: 1, minimum: 1, close: 1, limit: 0 },
};

/** Exchanges that count bonds as standard bonds. */
export const standardOf = (market: string): Security | undefined => standardBonds.find((one) => one.market === market);

/** Whoever holds soybean meal has to close it by the next trading day. */
const ENDING = 'm';

/** The next four contracts of each kind. */
function futuresOf(now: number): Security[] {
  return futures.flatMap(([market, product, name, spell, price, tick, multiplier]) =>
    months(now, 4).map((month, index) => ({
      ...common,
      ...{ market, tick, multiplier, unit: 1, minimum: 1, margin: 0.12, sameDay: true, stktype: 'f' },
      code: product + (market === 'Z' ? month.slice(1) : month),
      name: name + month,
      spell: spell + month,
      close: toTick(price * (1 + index * 0.002), tick),
      contract: { expires: product === ENDING && !index ? nextTradingDay(now) : `20${month}15` },
    })),
  );
}

/** What the exchange asks for one option that is written. */
export function optionMargin({ close, multiplier }: Security): number {
  return toTick(close * multiplier * 1.2 + 3000, 0.01);
}

/** The fund on which a market's options are. */
export const underlyings: Readonly<Record<string, string>> = { [sh]: '510010', [sz]: '159001' };

/** Calls and puts on two funds. */
function optionsOf(now: number, spot: readonly Security[]): Security[] {
  const funds = [
    { market: sh, name: '红利ETF', spell: 'HLETF', from: 10006001 },
    { market: sz, name: '成长ETF', spell: 'CZETF', from: 90003001 },
  ];
  // the last ones are exercised today
  const today = formatDate('yyyyMMdd', new Date(now));
  const days = [...months(now, 4).map((month) => `20${month}22`), today];
  return funds.flatMap(({ market, name, spell, from }) => {
    const price = spot.find((fund) => fund.market === market && fund.code === underlyings[market])!.close;
    return days.flatMap((expires, at) =>
      Array.from({ length: 18 }, (_, index) => {
        const strike = toTick(price * (0.8 + 0.05 * (index % 9)), 0.05);
        const isCall = index < 9;
        const month = Number(expires.slice(4, 6));
        const time = expires === today ? 0.002 : 0.03 * (at + 1);
        const what = `${isCall ? '购' : '沽'}${month}月${Math.round(strike * 1000)}`;
        const inner = Math.max(0, isCall ? price - strike : strike - price);
        return {
          ...common,
          ...{ market, tick: 0.0001, unit: 1, minimum: 1, limit: 0, sameDay: true, multiplier: 10000 },
          stktype: kind.ggrgoqq,
          code: String(from + at * 18 + index),
          name: name + what,
          spell: `${spell}G${month}Y${Math.round(strike * 1000)}`,
          close: toTick(inner + time, 0.0001),
          contract: { expires, strike, isCall },
        };
      }),
    );
  });
}

function nextTradingDay(now: number): string {
  return String(openDay(daysLater(momentAt(now).date, 1)));
}

/** The coming months as YYMM. */
function months(now: number, count: number): string[] {
  const start = new Date(now);
  return Array.from({ length: count }, (_, index) =>
    formatDate('yyyyMM', new Date(start.getFullYear(), start.getMonth() + 1 + index, 1)).slice(2),
  );
}

/** The nearest price that the security can have, without the crumbs of binary fractions. */
export function toTick(price: number, tick: number): number {
  return Math.round(Math.max(1, Math.round(price / tick)) * tick * 10_000) / 10_000;
}
