/*
 * Describes the list of option clearing flows. Rows come from `queryOptionClearingPage`, and
 * `flowList` joins them with the columns, value getters, totals and cell classes given here. Coded
 * fields are shown under a second field name with the suffix `_s`, and `dictionaries` ties each
 * bare code to the dictionary that names it. The column table also decides which cells are styled
 * as figures.
 */
import {
  columnTable,
  PBDicts as F,
  type ListDescription,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { clientNumber, flowList, named, time } from './flow-list';
import { type FlowHost, queryOptionClearingPage } from './flow-pages';

// How trades in options were cleared.

const money = { dataType: 'money', sortable: true } as const;
const sortable = true;

/**
 * A title such as `entrust_bs_s` must match a key of `dictionaries` plus `_s`, or no name getter
 * is made for that column. The `money` spread sets no width, so its place beside `width` doesn't
 * matter here.
 */
const columns = columnTable([
  { label: '清算日期', title: 'init_date', width: 80, sortable },
  { label: '成交时间', title: 'business_time', width: 76, sortable },
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 160, sortable },
  { label: '合约代码', title: 'stock_code', width: 84, sortable },
  { label: '合约名称', title: 'stock_name', width: 150 },
  { label: '买卖方向', title: 'entrust_bs_s', width: 72 },
  { label: '开平方向', title: 'entrust_oc_s', width: 72 },
  { label: '持仓类型', title: 'opthold_type_s', width: 72 },
  { label: '备兑标志', title: 'covered_flag_s', width: 72 },
  { label: '成交价格(元)', title: 'opt_business_price', width: 100, ...money, dataTypeParam: 4 },
  { label: '发生数量(张)', title: 'occur_amount', width: 96, ...money },
  { label: '成交金额(元)', title: 'business_balance', width: 116, ...money },
  { label: '发生金额(元)', title: 'occur_balance', width: 116, ...money },
  { label: '清算金额(元)', title: 'clear_balance', width: 116, ...money },
  { label: '净佣金(元)', title: 'clear_fare0', width: 84, ...money },
  { label: '印花税(元)', title: 'fare1', width: 84, ...money },
  { label: '过户费(元)', title: 'fare2', width: 84, ...money },
  { label: '交易规费(元)', title: 'exchange_fare', width: 90, ...money },
  { label: '后证券额(张)', title: 'post_amount', width: 96, ...money },
  { label: '后资金额(元)', title: 'post_balance', width: 124, ...money },
  { label: '业务类型', title: 'business_type_s', width: 72 },
  { label: '交易类别', title: 'exchange_type_s', width: 72 },
  { label: '币种', title: 'money_type_s', width: 64 },
  { label: '第一成分持仓类型', title: 'first_opthold_type_s', width: 116 },
  { label: '第一成分数量(张)', title: 'first_optamount', width: 116, ...money },
  { label: '第二成分持仓类型', title: 'second_opthold_type_s', width: 116 },
  { label: '第二成分数量(张)', title: 'second_optamount', width: 116, ...money },
  { label: '申报时间', title: 'report_time', width: 76 },
  { label: '客户编号', title: F.FN_CUSTID_S, width: 120, sortable },
  { label: '资金账号', title: 'fund_account', width: 100, sortable },
  { label: '委托编号', title: 'entrust_no', width: 110, sortable },
]);

/** The dictionary of each code that is shown by its name. */
const dictionaries = {
  ...{ business_type: '203021', exchange_type: '203000', entrust_bs: '203001', entrust_oc: '203023' },
  ...{ opthold_type: '203022', first_opthold_type: '203022', second_opthold_type: '203022' },
  ...{ covered_flag: '203024', money_type: '203025' },
};
/**
 * Fields whose column has a `dataType`, which here are those that spread `money`. A new amount
 * column therefore gets the class for figures without a change to `optionFlowCellClass`.
 */
const numbers = new Set(columns.filter(({ dataType }) => dataType).map(({ title }) => title));

/**
 * Goes from the general to the particular: figures first, then the contract's code and name, then
 * the two direction columns, with plain white text for the rest.
 */
export function optionFlowCellClass(field: string, row: TradeRow): string {
  if (numbers.has(field)) return 'white data';
  if (field === 'stock_code' || field === 'stock_name') return 'yellow1 text-left';
  // The colour follows the code in `entrust_bs`, not the name shown in `entrust_bs_s`: 1 gives
  // `red text-left`, 2 gives `green text-left`, and anything else falls back to white.
  if (field === 'entrust_bs_s') return `${{ 1: 'red', 2: 'green' }[textOf(row['entrust_bs'])] ?? 'white'} text-left`;
  if (field !== 'entrust_oc_s') return 'white text-left';
  return `${{ 开仓: 'red', 平仓: 'green' }[textOf(row[field])] ?? 'white'} text-left`;
}

export function optionFlows(host: FlowHost): ListDescription<SharedFilterKey> {
  // Turns each dictionary entry into a getter for the suffixed field. For example, `business_type:
  // '203021'` becomes `business_type_s`, read through `named(host, '203021', 'business_type')`.
  // The bare field keeps its code, which the cell class still needs for `entrust_bs`.
  const names = Object.entries(dictionaries).map(([field, name]) => [`${field}_s`, named(host, name, field)]);
  return flowList(host, {
    ...{ name: 'query.flow.options', title: '期权清算流水', question: queryOptionClearingPage, columns },
    exportName: 'option_assetflow',
    values: {
      ...Object.fromEntries(names),
      ...{ [F.FN_CUSTID_S]: clientNumber, business_time: time('business_time'), report_time: time('report_time') },
    },
    cellClass: optionFlowCellClass,
    summed: { business_balance: '成交金额合计', occur_balance: '发生金额合计' },
  });
}
