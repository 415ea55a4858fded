/*
 * Describes two lists of money movements. Both spread `ofMoney` into `flowList`, so they share
 * columns, totals, shown values and cell classes, and both get their rows from
 * `queryFundFlowPage`. The bank list differs in that it wraps the answer in `only`, with a test on
 * the business name.
 */
import {
  columnTable,
  Dict,
  PBDicts as F,
  type ListDescription,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { only } from '../../common/query-pages';
import { businessColour, clientNumber, flowList, time } from './flow-list';
import { type FlowHost, queryFundFlowPage } from './flow-pages';

// What moved the money of accounts.

const sortable = true;

const columns = columnTable([
  { label: '发生日期', title: 'init_date', width: 90, sortable },
  { label: '发生时间', title: 'business_time', width: 90, sortable },
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 180, sortable },
  { label: '业务名称', title: 'business_name', width: 90 },
  { label: '币种', title: 'money_type', width: 70 },
  { label: '发生金额', title: 'occur_balance', width: 130, dataType: 'money', sortable },
  { label: '后资金额', title: 'post_balance', width: 130, dataType: 'money', sortable },
  { label: '客户编号', title: F.FN_CUSTID_S, width: 140, sortable },
  { label: '资金账号', title: 'fund_account', width: 110, sortable },
  { label: '备注', title: 'remark', width: 180 },
  { label: '流水序号', title: 'serial_no', width: 90, sortable },
]);

/**
 * Typed with a plain string index so that any code can be looked up. A code without an entry gives
 * undefined, and `currencyOf` then shows the code itself.
 */
const currencies: Readonly<Record<string, string>> = Dict.money_type;

/** The name of a currency, by its code. */
export const currencyOf = ({ money_type }: TradeRow): string => currencies[textOf(money_type)] ?? textOf(money_type);

const ofMoney = {
  ...{ columns, days: 'split' as const, summed: { occur_balance: '发生金额合计' } },
  values: {
    [F.FN_CUSTID_S]: clientNumber,
    business_time: time('business_time'),
    money_type: currencyOf,
  },
  // The colour of the business name depends on the row. Elsewhere the field name decides:
  // `occur_balance` and `post_balance` end in `_balance` and get the class for figures.
  cellClass: (field: string, row: TradeRow) => {
    if (field === 'business_name') return `${businessColour(row)} text-left`;
    return field.endsWith('_balance') ? 'white data' : 'white text-left';
  },
};

export const fundFlows = (host: FlowHost): ListDescription<SharedFilterKey> =>
  flowList(host, { ...ofMoney, name: 'query.flow.funds', title: '资金变动流水', question: queryFundFlowPage });

const isOfBank = ({ business_name }: TradeRow) => textOf(business_name).startsWith('银证');

export const bankTransfers = (host: FlowHost): ListDescription<SharedFilterKey> =>
  flowList(host, {
    ...{ ...ofMoney, name: 'query.flow.bank', title: '银证转账' },
    // Whatever `flowList` passes to a question goes on unchanged; just the answer is narrowed.
    question: (...asked) => only(isOfBank, queryFundFlowPage(...asked)),
  });
