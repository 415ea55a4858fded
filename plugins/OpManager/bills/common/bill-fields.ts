import { div, formatQty, formatTimeOfDay, mul, numberOf, round, textOf } from '@ob/trade';
import { directions } from '../../common/record-rows';
import type { RecordField } from '../../common/screen-store';

// The fields of a bill. Some belong to one kind of trade alone, and are sent in a record of that kind.

export const billTypes: Readonly<Record<string, string>> = { 1: '普通竞价', 2: '算法竞价', 3: '大宗交易' };
export const billWays: Readonly<Record<string, string>> = { 1: '自主交易', 2: '代理交易' };
export const currencies: Readonly<Record<string, string>> = { 0: '人民币', 1: '美元', 2: '港币' };
export const billSources: Readonly<Record<string, string>> = { 1: '系统导入', 2: '手工录入' };

/** The record that has the fields of a kind. */
export const billParts: Readonly<Record<string, string>> = { 1: 'param_ptjj', 2: 'param_sfjj', 3: 'param_dzjy' };

export type BillKind = 'text' | 'code' | 'money' | 'price' | 'percent' | 'time';

export interface BillField {
  readonly name: string;
  readonly label: string;
  readonly kind: BillKind;
  readonly codes?: Readonly<Record<string, string>>;
  /** What is said when it is missing. */
  readonly necessary?: string;
  readonly suffix?: string;
  /** The kinds of trades that have it: all unless given. */
  readonly tradetype?: readonly string[];
  /** Of percents: how many decimals are shown. */
  readonly decimals?: number;
}

const byOrders = ['1', '3'];
const byAlgorithm = ['2'];
const byBlock = ['3'];

/** In the order in which they are shown. Organisation, account and security come first, and have controls of their own. */
export const billFields: readonly BillField[] = [
  { name: 'tradetype', label: '交易类型', kind: 'code', codes: billTypes, necessary: '请选择交易类型' },
  { name: 'tradeway', label: '交易方式', kind: 'code', codes: billWays },
  {
    name: 'bsdirection',
    label: '交易方向',
    kind: 'code',
    codes: directions,
    necessary: '请选择交易方向',
  },
  { name: 'matchqty', label: '成交数量', kind: 'money', necessary: '请输入成交数量' },
  { name: 'matchprice', label: '成交均价', kind: 'price', suffix: '元' },
  { name: 'matchamt', label: '成交金额', kind: 'money', necessary: '请输入成交金额', suffix: '元' },
  { name: 'maxmatchprice', label: '最高成交价', kind: 'price', suffix: '元' },
  { name: 'minmatchprice', label: '最低成交价', kind: 'price', suffix: '元' },
  { name: 'tradefee', label: '交易费用', kind: 'money', necessary: '请输入交易费用', suffix: '元' },
  { name: 'intramt', label: '应计利息', kind: 'money', suffix: '元' },
  { name: 'clearamt', label: '清算金额', kind: 'money', suffix: '元' },
  { name: 'moneytype', label: '币种', kind: 'code', codes: currencies },
  { name: 'tradesource', label: '数据来源', kind: 'code', codes: billSources },
  { name: 'ordertime', label: '委托时间', kind: 'time', tradetype: byOrders },
  { name: 'matchtime', label: '成交时间', kind: 'time', tradetype: byOrders },
  { name: 'algomasterid', label: '算法编号', kind: 'text', tradetype: byAlgorithm },
  { name: 'algoname', label: '算法名称', kind: 'text', tradetype: byAlgorithm },
  { name: 'algobegintime', label: '算法开始时间', kind: 'time', tradetype: byAlgorithm },
  { name: 'algoendtime', label: '算法结束时间', kind: 'time', tradetype: byAlgorithm },
  { name: 'marketimpact', label: '市场冲击', kind: 'money', tradetype: byAlgorithm },
  { name: 'impactoptimize', label: '冲击优化', kind: 'money', tradetype: byAlgorithm },
  { name: 'rpm', label: 'RPM', kind: 'percent', tradetype: byAlgorithm },
  { name: 'progressrate', label: '完成进度', kind: 'percent', tradetype: byAlgorithm },
  { name: 'utterrate', label: '占总股本比例', kind: 'percent', decimals: 6, tradetype: byBlock },
  { name: 'premiumrate', label: '溢价率', kind: 'percent', necessary: '请输入溢价率', tradetype: byBlock },
  { name: 'rivalname', label: '对手方名称', kind: 'text', tradetype: byBlock },
  { name: 'rivalbrokerid', label: '对手方券商', kind: 'text', tradetype: byBlock },
  { name: 'rivalbrokderorg', label: '对手方营业部', kind: 'text', tradetype: byBlock },
  { name: 'remark', label: '备注', kind: 'text' },
];

export const isOfType = ({ tradetype }: Pick<BillField, 'tradetype'>, type: string): boolean =>
  !tradetype || !type || tradetype.includes(type);

const CLOSE = '150000';

const numberText = (value: unknown) => (textOf(value) ? textOf(numberOf(value)) : '');
const timeDigits = (value: unknown) => (numberOf(value) ? textOf(value).padStart(6, '0') : '');

/** How each kind is edited: 0.125 as 12.5, 93000 as 093000. */
export const billRecord: Readonly<Record<BillKind, RecordField>> = {
  ...{ text: {}, code: {} },
  money: { read: numberText, write: numberOf },
  price: { read: numberText, write: numberOf },
  percent: {
    read: (value) => (textOf(value) ? textOf(mul(numberOf(value), 100)) : ''),
    write: (value) => div(numberOf(value), 100),
  },
  time: {
    // one that the bill hasn't had until now is the end of the day
    read: (value) => (value === undefined ? CLOSE : timeDigits(value)),
    write: numberOf,
  },
};

/** As lists and details show it. */
export function billText({ kind, codes, decimals = 2 }: BillField, value: unknown): string {
  const text = textOf(value);
  if (kind === 'money' || kind === 'price') return formatQty(round(numberOf(value) || 0, kind === 'price' ? 4 : 2));
  if (!text) return '-';
  if (kind === 'code') return codes?.[text] ?? text;
  if (kind === 'percent') return `${round(mul(numberOf(value), 100), decimals)}%`;
  if (kind === 'time') return numberOf(value) ? formatTimeOfDay(value as number) : '';
  return text;
}
