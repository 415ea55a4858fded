import {
  bsFlagConst,
  formatMoneyToNumber,
  isBlankValue,
  isRecord,
  mul,
  numberOf,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';

// What the firm tells of a product that is bought over the counter, and what follows from it.

export type FundCategory = 'assetManage' | 'privateFund' | 'equities' | 'fixedincome';
export const categoryNames: Readonly<Record<FundCategory, string>> = {
  assetManage: '资产管理计划',
  privateFund: '私募基金',
  equities: '权益类基金',
  fixedincome: '固定收益类基金',
};

const ofShares = new Set([...'ABCEFJK']);

export function customFundType(product: TradeRow): FundCategory {
  const [secuType, psecuType, assetsType, wealthType] = ['secuType', 'psecuType', 'assetsType', 'wealthType'].map(
    (name) => numberOf(product[name]),
  ) as [number, number, number, number];
  const fundType = textOf(product['fundType']);
  const isLow = secuType > 0 && secuType < 6000;
  const isFund = isLow && assetsType === 2 && wealthType === 22;
  if (assetsType === 1 || fundType === 'D') return 'assetManage';
  if (secuType >= 7000 && secuType < 8000) return 'privateFund';
  const isOfShares =
    [3, 4, 5].includes(assetsType) ||
    ofShares.has(fundType) ||
    (isFund && psecuType === 3302) ||
    (assetsType === 6 && secuType !== 6010);
  if (isOfShares) return 'equities';
  return (isFund && psecuType === 3303) || secuType === 6010 ? 'fixedincome' : 'equities';
}

/** The phase of a product, as the flag under which it is bought then. */
const phases: Readonly<Record<string, string>> = { '1': bsFlagConst.JJRG, '0': bsFlagConst.JJSG };
export const phaseOf = ({ prodStatus }: TradeRow): string => phases[textOf(prodStatus)] ?? '';

/** Of a phase, for the kind of investor: what one order, the first one and a day may come to, as the firm writes it. */
export interface Limits {
  readonly singleLeast: string;
  readonly firstLeast: string;
  readonly singleMost: string;
  readonly dayMost: string;
}

const COUNTED = 9999;
const names: Readonly<Record<string, string>> = { [bsFlagConst.JJRG]: 'subscribe', [bsFlagConst.JJSG]: 'purchase' };

/** `subscribe` or `purchase` stands in their names, and for whom they are: `person` or `organ`. */
export function limitsOf(limits: TradeRow | undefined, phase: string, isPerson: boolean): Limits {
  const isCounted = numberOf(limits?.['status']) === COUNTED;
  const way = names[phase] ?? 'purchase';
  const who = isPerson ? 'person' : 'organ';
  const least = textOf(limits?.['min_amount']);
  const read = (name: string, otherwise: string) => (isCounted ? textOf(limits?.[`${who}_${name}`]) : otherwise);
  return {
    singleLeast: read(`${way}_single_min`, least),
    firstLeast: read(`${way}_first_min`, least),
    singleMost: read(`${way}_single_max`, '-'),
    dayMost: read(`${way}_day_max`, '-'),
  };
}

/** 1,000.00 as 1000; what is no amount limits nothing. */
const amountOf = (text: string) => formatMoneyToNumber(text) || 0;
/** No ceiling is written as 0. */
const exceeds = (amount: number, most: string) => amountOf(most) > 0 && amount > amountOf(most);

/** The firm's limits contradict each other: whatever is typed breaks one of them. */
export function errorFund(limits: TradeRow | undefined, phase: string, isPerson: boolean): boolean {
  if (numberOf(limits?.['status']) !== COUNTED || !(phase in names)) return false;
  const { singleLeast, firstLeast, singleMost, dayMost } = limitsOf(limits, phase, isPerson);
  return [singleLeast, firstLeast].some((least) =>
    [singleMost, dayMost].some((most) => exceeds(amountOf(least), most)),
  );
}

/** Why an amount can't be bought, or "". Contradicting limits are the firm's to judge. */
export function amountFault(amount: number, limits: Limits, isFirst: boolean): string {
  const least = amountOf(isFirst ? limits.firstLeast : limits.singleLeast);
  if (amount < least) return `${isFirst ? '首次' : '单笔'}金额不得低于${toFixed(least, 2)}元`;
  if (exceeds(amount, limits.singleMost)) return `单笔金额不得超过${toFixed(amountOf(limits.singleMost), 2)}元`;
  return exceeds(amount, limits.dayMost) ? `单日金额不得超过${toFixed(amountOf(limits.dayMost), 2)}元` : '';
}

const EAST = 8 * 3_600_000;

/** 2.50亿元 (2026-03-31) */
export function endFundAssetNav({ report, detail }: Pick<ProductFacts, 'report' | 'detail'>): string {
  const size = [report?.['endFundAssetNav'], detail?.['issSize']].find((value) => !isBlankValue(value));
  if (size === undefined) return '-';
  const value = numberOf(size);
  const [unit, name] = value > 1e8 ? [1e8, '亿'] : value > 1e4 ? [1e4, '万'] : [1, ''];
  const end = report?.['endDate'];
  // the day in China, wherever the terminal stands
  const day = isBlankValue(end) ? '' : ` (${new Date(numberOf(end) + EAST).toISOString().slice(0, 10)})`;
  return `${toFixed(value / unit, 2)}${name}元${day}`;
}

/** 4.50%, or 3.00%-5.00% */
export function perfBen(detail: TradeRow | undefined): string {
  const percent = (value: unknown) => (isBlankValue(value) ? Number.NaN : mul(numberOf(value), 100));
  const text = (value: number) => `${toFixed(value, 2)}%`;
  const single = percent([detail?.['perfBen'], detail?.['benchmark']].find((value) => !isBlankValue(value)));
  if (single) return text(single);
  const range = isRecord(detail?.['otcDetail']) ? detail['otcDetail'] : {};
  const [least, most] = [percent(range['minCompref']), percent(range['maxCompref'])] as const;
  return least && most ? `${text(least)}-${text(most)}` : '-';
}

/** All that was told of a product. */
export interface ProductFacts {
  readonly product: TradeRow;
  readonly report: TradeRow | undefined;
  readonly detail: TradeRow | undefined;
  readonly limits: TradeRow | undefined;
  readonly isPerson: boolean;
}
