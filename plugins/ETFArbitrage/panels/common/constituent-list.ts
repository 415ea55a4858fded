/*
 * Turns the rows that constituentRow makes into the description of a list: its columns, and how
 * the text, order and colour of a cell come from a row. It reckons no price or amount itself. The
 * rows come live from the host's records, and the host also gives the drawings and the decimals of
 * each price. Three parts look at the same row separately: values gives the text shown, orders the
 * number to sort by, cellClass the look.
 */
import {
  captionText,
  Dict,
  PBDicts as F,
  formatPercent,
  type ListDescription,
  type LiveRecords,
  liveSource,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { ConstituentRow } from './constituents';

export interface ConstituentListHost {
  readonly records: LiveRecords;
  readonly drawings: NonNullable<ListDescription['drawings']>;
  /** How many decimals the price of a security has. */
  decimals(market: string, stkcode: string): number;
}

/**
 * Asked before the set of left-aligned fields below. A field in neither set is shown as white
 * data.
 */
const yellow = new Set(['buyPrice', 'sellPrice', 'buyAmount', 'sellAmount', 'replaceAmount', 'reservedAmount']);
const left = new Set(['lock', 'stkcode', 'replaceflag', 'buyType', 'sellType']);
/**
 * The keys are the texts of ConstituentState. The empty state isn't among them and falls back to
 * white in cellClass.
 */
const stateColours: Readonly<Record<string, string>> = { 涨停: 'red', 跌停: 'green', 停牌: 'gray', 无行情: 'gray' };
const flags: Readonly<Record<string, string>> = Dict.replaceflagCons_cn;

/** The constituents of the ETF in front, with what is bought and sold of each. */
export function constituentList({ records, drawings, decimals }: ConstituentListHost): ListDescription {
  // The decimals are looked up for each row by market and code, as securities in one basket may
  // differ in them.
  const price = (title: string, label: string, width: number) => ({
    ...{ title, label, width, dataType: 'price' as const },
    dataTypeParam: (row: TradeRow) => decimals(textOf(row['market']), textOf(row['stkcode'])),
  });
  const amount = (title: string, label: string, width: number) => ({ title, label, width, dataType: 'qty' as const });
  /** No price isn't the price 0. */
  const told = (field: string) => (row: TradeRow) => row[field] || '-';
  return {
    name: 'etfConstituents',
    source: liveSource(records),
    columns: [
      { title: 'lock', label: '锁定', width: 82, sortable: false, isDrawn: true },
      { title: F.FN_STKCODE, label: '代码', width: 56 },
      { title: F.FN_STKNAME, label: '名称', width: 70 },
      price('lastprice', '最新价', 58),
      { title: 'range', label: '涨跌幅', width: 58, dataType: 'number' },
      { title: 'state', label: '状态', width: 40 },
      { title: 'buyType', label: '买入取价', width: 72 },
      price('buyPrice', '买入价', 64),
      amount('buyAmount', '买入量', 54),
      { title: 'sellType', label: '卖出取价', width: 72 },
      price('sellPrice', '卖出价', 64),
      amount('sellAmount', '卖出量', 54),
      { title: 'replaceflag', label: '现金替代', width: 112 },
      { title: 'replaceAmount', label: '替代金额', width: 76, dataType: 'money' },
      { ...amount('reservedAmount', '可用库存', 76), hide: true },
    ],
    values: {
      ...{ lastprice: told('lastprice'), buyPrice: told('buyPrice'), sellPrice: told('sellPrice') },
      // The row holds a fraction: a last price of 10 after a close of 9.8 gives about 0.0204.
      range: (row) => formatPercent(row['range'] as number, 2),
      // The row keeps the bare flag, since constituentRow compares it; here it becomes its
      // caption.
      replaceflag: (row) => captionText(flags, row['replaceflag']),
    },
    drawings,
    orders: Object.fromEntries(
      ['range', 'lastprice', 'buyPrice', 'sellPrice'].map((field) => [field, (row: TradeRow) => Number(row[field])]),
    ),
    // The first match wins, so state and name are settled before the two sets are asked.
    cellClass(field, row) {
      if (field === 'state') return `${stateColours[(row as ConstituentRow).state] ?? 'white'} text-left`;
      if (field === F.FN_STKNAME) return 'yellow text-left';
      if (yellow.has(field)) return 'yellow data';
      return left.has(field) ? 'white text-left' : 'white data';
    },
    filters: [],
    sort: { sortKey: F.FN_STKCODE, asc: true },
    empty: '请先选择ETF',
  };
}
