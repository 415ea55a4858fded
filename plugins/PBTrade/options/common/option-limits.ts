/*
 * Describes three lists about options: position limits, purchase quotas and risk degrees. Each
 * takes source, account values, cell classes, filter and first sort order from base, then adds its
 * own columns and overrides what it needs. Figures that a row doesn't hold ready, such as what is
 * left of a limit, are worked out by small functions of the row, which serve display, sorting or
 * both.
 */
import {
  accountOrders,
  accountValues,
  codeOrder,
  columnsOf,
  Dict,
  PBDicts as F,
  formatPercent,
  holdColumns,
  type ListDescription,
  type ListSource,
  numberOf,
  type RowHost,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';

// What accounts may have of options and spend on them, and how near they are to having to give some up.

export interface OptionLimitsHost extends RowHost {
  readonly source: ListSource;
  /**
   * May be empty for a code it doesn't know; the list of limits then falls back on the row.
   */
  stockName(market: string, stkcode: string): string;
}

/** Rows have no key of their own. */
export const keyed = (rows: readonly TradeRow[]): TradeRow[] =>
  rows.map((row, index) => ({ ...row, [F.FN_KID]: `optlimithold${index}` }));

const account = { title: F.FN_FUNDNAME_PROJECTNAME, minWidth: 190, group: false };
/**
 * Turns field names and labels into sortable columns of one kind, in the order in which they are
 * written.
 */
const figures = (kind: 'number' | 'money' | 'string', fields: Readonly<Record<string, string>>) =>
  Object.entries(fields).map(([title, label]) => ({ title, label, dataType: kind, sortable: true, width: 130 }));

/**
 * With satisfies the type of cellClass stays exact: a function of the field alone that is surely
 * there. The lists below call it so, which a plain Partial annotation wouldn't allow.
 */
const base = (host: OptionLimitsHost) =>
  ({
    source: host.source,
    values: accountValues(host),
    cellClass: (field) =>
      field === F.FN_FUNDNAME_PROJECTNAME || field === F.FN_STKCODE ? 'white text-left' : 'white data',
    filters: ['soFunds'],
    sort: { sortKey: F.FN_PROJECTID, asc: true },
  }) satisfies Partial<ListDescription<SearchFilterKey>>;

/**
 * A limit of 5000 with 1200 held leaves 3800. A missing figure counts as 0, so without a limit the
 * result is minus what is held.
 */
const left = (most: string, used: string) => (row: TradeRow) => sub(numberOf(row[most]) || 0, numberOf(row[used]) || 0);
/**
 * Used for both values and orders of the limits, so a column sorts by the same number that it
 * shows.
 */
const leftOf = {
  right_left: left('right_limit_qty', 'right_hold_qty'),
  total_left: left('total_limit_qty', 'total_hold_qty'),
};

export function limitHoldings(host: OptionLimitsHost): ListDescription<SearchFilterKey> {
  const common = base(host);
  return {
    ...common,
    name: 'LimitHold_all',
    columns: columnsOf(
      [holdColumns],
      [
        account,
        { title: F.FN_STKCODE, label: '标的代码', width: 84 },
        { title: F.FN_STKNAME, label: '标的名称', width: 120 },
        ...figures('number', {
          ...{ right_limit_qty: '权利仓限额', right_hold_qty: '权利仓持仓', right_left: '权利仓剩余' },
          ...{ total_limit_qty: '总持仓限额', total_hold_qty: '总持仓', total_left: '总持仓剩余' },
          ...{ buyopen_limit_qty: '当日买入开仓限额', buyopen_qty: '当日买入开仓' },
        }),
      ],
    ),
    values: {
      ...common.values,
      // The host's name comes first, then the row's own, then the code. An empty name is passed
      // over too, so the cell isn't blank while the row has a code.
      [F.FN_STKNAME]: (row) =>
        host.stockName(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])) || row[F.FN_STKNAME] || row[F.FN_STKCODE],
      ...leftOf,
    },
    orders: { ...accountOrders(host), ...leftOf, [F.FN_STKCODE]: codeOrder(F.FN_STKCODE) },
    // Just the name differs; other fields keep the classes of base, which is why its function is
    // called and not replaced.
    cellClass: (field) => (field === F.FN_STKNAME ? 'yellow1 text-left' : common.cellClass(field)),
    filters: ['soFunds', 'stock'],
    empty: '没有持仓限额',
    exportName: '持仓限仓',
  };
}

/**
 * Amounts for Shanghai and Shenzhen stand side by side in one row of an account. No security is
 * involved, so the account filter of base is enough.
 */
export function purchaseQuotas(host: OptionLimitsHost): ListDescription<SearchFilterKey> {
  return {
    ...base(host),
    name: 'quotaRisk_quota',
    columns: columnsOf(
      [holdColumns],
      [
        account,
        ...figures('money', {
          ...{ enable_pur_quota_sh: '沪市可用买入额度', used_pur_quota_sh: '沪市已用买入额度' },
          ...{ enable_pur_quota_sz: '深市可用买入额度', used_pur_quota_sz: '深市已用买入额度' },
        }),
      ],
    ),
    orders: accountOrders(host),
    empty: '没有买入额度',
    exportName: '额度',
  };
}

/**
 * Both columns and functions of the risk list are made from these keys, so a degree added here is
 * shown, formatted and sorted.
 */
const degrees = {
  ...{ risk_degree: '风险度', real_risk_degree: '实时风险度' },
  ...{ hedge_risk_degree: '对冲风险度', split_risk_degree: '拆分风险度' },
};
/**
 * A degree that is missing or no number is shown as zero percent.
 */
const percent = (field: string) => (row: TradeRow) => formatPercent(numberOf(row[field]) || 0, 2);

/**
 * Degrees are shown as text but sorted by number: as text, 9.00% would stand above 10.00%.
 */
export function riskDegrees(host: OptionLimitsHost): ListDescription<SearchFilterKey> {
  const common = base(host);
  return {
    ...common,
    name: 'quotaRisk_riskDegree',
    columns: columnsOf(
      [holdColumns],
      [
        account,
        { title: 'optrisk_type', label: '风险状态', sortable: true, width: 100 },
        ...figures('string', degrees),
      ],
    ),
    values: {
      ...common.values,
      ...Object.fromEntries(Object.keys(degrees).map((field) => [field, percent(field)])),
      // A code that the dictionary doesn't have leaves the cell empty.
      optrisk_type: (row) =>
        (Dict.optriskTypeCn as Readonly<Record<string, string>>)[textOf(row['optrisk_type'])] ?? '',
    },
    orders: {
      ...accountOrders(host),
      ...Object.fromEntries(Object.keys(degrees).map((field) => [field, (row: TradeRow) => numberOf(row[field]) || 0])),
    },
    // White is for 正常 alone; whatever else the field holds is red, an empty state too.
    cellClass: (field, row) =>
      field === 'optrisk_type' ? `${row[field] === '正常' ? 'white' : 'red'} text-left` : common.cellClass(field),
    empty: '没有风险度',
    exportName: '风险度',
  };
}
