/*
 * Sets out the columns for holdings and for short positions, and the class of each cell in them.
 * Both tables are built from the same pieces for account, security, price and further details, so
 * a change to one of those shows in both. The class depends on the field's name first: the two
 * sets are asked before the switch, and a field that neither knows counts as plain text.
 */
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { brief, columnTable, isAllExpand, sortable } from './column-table';
import { currencyWord } from './row-host';

// The columns of holdings, by what a page shows of them.

const account = { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, brief, sortable, group: true, isAllExpand };
const security = [
  { label: '代码', title: F.FN_STKCODE, brief, sortable },
  { label: '名称', title: F.FN_STKNAME, brief, sortable },
];
const last = [
  { label: '最新价', title: F.FN_LASTPRICE, dataType: 'price', sortable },
  { label: '涨跌幅', title: F.FN_RISEDOWNRATE, dataType: 'string', sortable },
] as const;
const more = [
  { label: '是否停牌', title: F.FN_STOP_S, sortable },
  { label: '交易市场', title: F.FN_EX_TRADE_MARKET, sortable, sortMapping: F.FN_MARKET },
  { label: '股东卡编号', title: F.FN_SECUID, width: 180, sortable },
  { label: '客户编号', title: F.FN_CUSTID_S, sortable },
  { label: '资金账户', title: F.FN_EX_FUNDACCT, sortable },
];

export const holdColumns = columnTable([
  account,
  { label: '组合代码', title: F.FN_SCHEMEID, sortable },
  { label: '组合名称', title: F.FN_SCHEMENAME, sortable },
  ...security,
  { label: '持仓数量', title: F.FN_STKHOLDQTY, dataType: 'number', sortable },
  { label: '持仓可用', title: F.FN_T0STKAVL, dataType: 'number', sortable },
  { label: '目标数量', title: F.FN_TARGETQTY, dataType: 'number', sortable },
  { label: '成本价', title: F.FN_COSTPRICE_S, dataType: 'price', sortable, sortMapping: F.FN_COSTPRICE },
  ...last,
  { label: '持仓成本', title: F.FN_COST_S, dataType: 'money', sortable },
  { label: '持仓市值', title: F.FN_STKMKTVALUE_S, dataType: 'money', sortable },
  { label: '浮动盈亏', title: F.FN_EX_FLOATPROFIT_S, dataType: 'money', sortable },
  { label: '盈亏比例', title: F.FN_PROFITRATE, dataType: 'string', sortable },
  { label: '占净资产', title: F.FN_EX_HOLDQRY_RATIO_S, dataType: 'string', sortable },
  ...more,
]);

/** Of securities that credit accounts have borrowed and sold. */
export const shortColumns = columnTable([
  account,
  ...security,
  { label: '空头数量', title: F.FN_EX_SHORT_HOLD_QTY, dataType: 'number', sortable },
  { label: '账户持有数量', title: F.FN_EX_STK_HOLD_QTY, dataType: 'number', sortable },
  { label: '到期总数量', title: F.FN_EX_SHORT_EXPIRE_QTY, dataType: 'number', sortable },
  { label: '合约到期数量', title: F.FN_EX_CONTRACT_EXPIRE_QTY, dataType: 'number', sortable },
  { label: '专项缺口数量', title: F.FN_SHORT_AMOUNT, dataType: 'number', sortable },
  ...last,
  { label: '空头市值', title: F.FN_EX_SHORT_STKMKTVALUE, dataType: 'money', sortable },
  { label: '占净资产', title: F.FN_EX_SHOTR_HOLDQRY_RATIO_S, dataType: 'string', sortable },
  ...more,
]);

/**
 * Coloured by their own sign. Some, such as F.FN_TD_INCOME, are in neither table above.
 */
const signed = new Set<string>([
  ...[F.FN_TD_INCOME, F.FN_INCOME_BALANCE, 'ext_unpaid_income', F.FN_HOLD_INCOME_BALANCE, F.FN_ACCINCOME],
  ...[F.FN_DAYRISE, F.FN_RISEDOWNRATE, F.FN_FLOATPROFIT, F.FN_PROFITRATE, F.FN_EX_FLOATPROFIT_S],
  ...[F.FN_FLOATPROFIT_D, F.FN_EX_MATCHPROFIT],
]);
/**
 * White whatever their value. F.FN_LASTPRICE and F.FN_T0STKAVL are numbers too but must stay out,
 * because a match here returns before the switch reaches their own cases.
 */
const numbers = new Set<string>([
  ...[F.FN_STKHOLDQTY, F.FN_TARGETQTY, F.FN_COSTPRICE_S, F.FN_COST_S, F.FN_STKMKTVALUE_S],
  ...[F.FN_EX_HOLDQRY_RATIO_S, F.FN_EX_SHORT_HOLD_QTY, F.FN_EX_STK_HOLD_QTY, F.FN_EX_SHORT_EXPIRE_QTY],
  ...[F.FN_EX_CONTRACT_EXPIRE_QTY, F.FN_SHORT_AMOUNT, F.FN_EX_SHORT_STKMKTVALUE, F.FN_EX_SHOTR_HOLDQRY_RATIO_S],
]);

/** Colour and place of a cell in a list of holdings: gains are red, losses green. */
export function holdCellClass(field: string, row: Readonly<Record<string, unknown>>): string {
  if (signed.has(field)) return `${signColor(row[field])} data`;
  if (numbers.has(field)) return 'white data';
  // Set on a row, it takes the yellow from the name and the available quantity; other fields
  // ignore it.
  const isPlain = Boolean(row['__css_no_yellow_text']);
  switch (field) {
    case F.FN_LASTPRICE:
      // The price is coloured by its distance from the cost, not by its own sign: 10.5 against a
      // cost of 10.2 is red, 9.8 is green. Without a cost it is compared with 0, so any positive
      // price is red.
      return `${signColor(Number(row[field]) - (Number.parseFloat(String(row[F.FN_COSTPRICE_S])) || 0))} data${currencyWord(field, row)}`;
    case F.FN_STKNAME:
      return isPlain ? 'text-left' : 'yellow1 text-left';
    case F.FN_T0STKAVL:
      return isPlain ? 'data' : 'yellow1 data';
    case F.FN_STOP_S:
      return `${row[field] === '停牌' ? 'red' : 'white'} text-left`;
    default:
      return 'white text-left';
  }
}

/** Texts count as the numbers that they show. */
function signColor(value: unknown): 'red' | 'green' | 'white' {
  // '1,234.50' counts as 1234.5 and is red, '-3.20%' as -3.2 and is green. Empty values give 0 and
  // texts like '--' give NaN, for which both comparisons fail, so they are white.
  const number = Number(String(value ?? '').replace(/[,%]/g, ''));
  return number > 0 ? 'red' : number < 0 ? 'green' : 'white';
}
