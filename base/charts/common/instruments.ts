import type { CodeEntry } from '../../backend/common/quote/code-list';
import type { Padding } from './kline-layout';

// What charts have to know of a security. `type1` and `type2` are the quote service's kinds.

type Kind = Pick<CodeEntry, 'type1' | 'type2'>;
export type FindCode = (market: string, code: string) => Kind | undefined;

const SECTOR = 9;
const STOCK = 10;
const FUND = 11;
const BOND = 12;
const INDEX = 13;
const A_SHARE = 1001;
const B_SHARE = 1002;
const HONG_KONG = 1003;

/** Decimals of its prices. */
export function pricePrecision(one: Kind | undefined, market: string): number {
  const [type1, type2] = [Number(one?.type1), Number(one?.type2)];
  if (!one || type1 === FUND || type1 === BOND) return 3;
  if (type1 === STOCK && (type2 === HONG_KONG || (type2 === B_SHARE && market === 'sh'))) return 3;
  return 2;
}

export function isIndexCode(market: string, code: string): boolean {
  const number = Number(/\d+/.exec(code)?.[0] ?? Number.NaN);
  if (market === 'sz') return number >= 399_001 && number <= 399_999;
  return market === 'sh' && number >= 1 && number <= 10_000;
}

export function isShare({ type1, type2 }: Kind, kinds: 'A' | 'AB'): boolean {
  if (Number(type1) !== STOCK) return false;
  return Number(type2) === A_SHARE || (kinds === 'AB' && Number(type2) === B_SHARE);
}

/** Long numbers need more room beside the chart. */
export function klinePadding(one: Kind | undefined, market: string): Padding {
  return Number(one?.type1) === INDEX || market === 'sect' ? [25, 65, 30, 20] : [25, 55, 30, 20];
}

export function intradayPadding(one: Kind | undefined, market: string, code: string): Padding {
  const isWide = [INDEX, BOND].includes(Number(one?.type1)) || isIndexCode(market, code) || market === 'sect';
  return isWide ? [25, 65, 30, 70] : [25, 50, 30, 50];
}

/** Indices, sectors and bonds have no limits and no lots. */
export function isIndexLike(one: Kind | undefined, market: string, code: string): boolean {
  return [INDEX, BOND, SECTOR].includes(Number(one?.type1)) || isIndexCode(market, code);
}
