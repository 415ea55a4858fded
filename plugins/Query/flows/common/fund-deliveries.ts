import {
  type Ask,
  accountValues,
  type Clock,
  cellClassOf,
  columnTable,
  PBDicts as F,
  formatSecondToTime,
  type ListDescription,
  numberOf,
  PB_LBM,
  pagedQuery,
  type RowHost,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { accountsOf, type FlowHost, type FlowQuery, flowForm, PAGE_SIZE } from './flow-query';

// Funds that were bought and given back over the counter.

const FEE_KINDS = '203012';
const sortable = true;

const columns = columnTable([
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 150, sortable },
  { label: '交易日期', title: 'init_date', width: 90, sortable },
  { label: '委托日期', title: 'entrust_date', width: 90, sortable },
  { label: '业务类型', title: 'business_name', width: 70 },
  { label: '业务编号', title: 'business_flag', width: 90 },
  { label: '成交时间', title: 'exchange_time', width: 90, sortable },
  { label: '证券理财账号', title: 'secum_account', width: 90, sortable },
  { label: '交易账号', title: 'trans_account', width: 90, sortable },
  { label: '证券代码', title: 'prod_code', width: 70, sortable },
  { label: '证券名称', title: 'prod_name', width: 70, sortable },
  { label: '成交价格(元)', title: 'business_price', width: 90, dataType: 'money', dataTypeParam: 4, sortable },
  { label: '发生数量(份)', title: 'occur_amount', width: 90, dataType: 'money', sortable },
  { label: '发生金额(元)', title: 'occur_balance', width: 90, dataType: 'money', sortable },
  { label: '后证券额(份)', title: 'post_amount', width: 90, dataType: 'money', sortable },
  { label: '预计赎回到账日', title: 'redeemdue_date', width: 100, sortable },
  { label: 'T-1基金单位净值', title: 'nav', width: 120, dataType: 'money', dataTypeParam: 4, sortable },
  { label: '手续费', title: 'fare_sx', width: 90, dataType: 'money', sortable },
  { label: '手续费率', title: 'ratio_sx', width: 90, dataType: 'money', sortable },
  { label: '前后收费类型', title: 'charge_type', width: 100, sortable },
  { label: '客户编号', title: 'client_id_s', width: 180, sortable },
  { label: '资金账号', title: 'fund_account', width: 100, sortable },
  { label: '备注(返回信息)', title: 'return_msg', width: 200 },
  { label: '流水序号', title: 'serial_no', width: 100, sortable },
  { label: '委托编号', title: 'entrust_no', width: 100, sortable },
  { label: '申请编号', title: 'allot_no', width: 100, sortable },
  { label: '原申请单编号', title: 'original_appno', width: 100, sortable },
]);

const plainClass = cellClassOf(columns);
const named = new Set(['prod_code', 'prod_name']);
/** What was given back left the account. */
const sideOf = (row: TradeRow) => (numberOf(row['occur_amount']) < 0 ? 'green' : 'red');

export interface FundDeliveryHost extends RowHost, FlowHost {
  readonly ask: Ask;
  readonly clock: Pick<Clock, 'now'>;
}

export function fundDeliveries(host: FundDeliveryHost): ListDescription<SharedFilterKey> {
  return {
    name: 'query.flow.otcFund',
    ...pagedQuery<FlowQuery, TradeRow>({
      clock: host.clock,
      form: flowForm(host),
      question: ({ accounts, dates, intraday }, isForFile) => {
        const params = {
          ...{ request_num: PAGE_SIZE, accounts: accountsOf(accounts, host).join(), querymode: isForFile ? '1' : '0' },
          ...{ begin_date: intraday ? 0 : Number(dates.begin), end_date: intraday ? 0 : Number(dates.end) },
        };
        return async (record = {}) => {
          const { errcode, errmsg, data, more } = await host.ask(PB_LBM.ACCOUNT_ROLLOVER_OBOP_CNJJJG, {
            ...params,
            ...record,
          });
          if (errcode !== 0) throw new Error(errmsg || `错误码${errcode}`);
          const rows = data.map((row) => ({ ...row, kid: keyOf(row) }));
          return { rows, next: rows.length < PAGE_SIZE ? undefined : more.at(-1)?.[0] };
        };
      },
    }),
    columns,
    values: {
      ...accountValues(host),
      client_id_s: (row) => textOf(row['client_id']).replace(/(.{4})(?=.)/g, '$1 '),
      exchange_time: (row) => formatSecondToTime(textOf(row['exchange_time'])),
      redeemdue_date: (row) => textOf(row['redeemdue_date'] || ''),
      charge_type: (row) => host.dict(FEE_KINDS, textOf(row['charge_type'])),
    },
    cellClass: (field, row) =>
      named.has(field) ? 'yellow1 text-left' : field === 'business_name' ? sideOf(row) : plainClass(field),
    filters: [],
    sort: [],
    sums: {
      balance: (row) => numberOf(row['occur_balance']) || 0,
      fee: (row) => numberOf(row['fare_sx']) || 0,
    },
    totals: [
      { label: '发生金额合计', sum: 'balance', decimals: 2 },
      { label: '手续费合计', sum: 'fee', decimals: 2 },
    ],
    ...{ empty: '没有场外基金交割流水', exportName: '场外基金交割流水' },
  };
}

const keyOf = (row: TradeRow) =>
  ['position_str', 'init_date', 'fund_account'].map((name) => textOf(row[name])).join('-');
