/*
 * Describes the list of fund trades over the counter and leaves the form, paging and totals to
 * flowList. Rows come from queryFundDeliveryFlowPage, get their shown values from the functions
 * given here or from the defaults, and are coloured by their own rule.
 */
import { columnTable, PBDicts as F, type ListDescription, type SharedFilterKey, textOf } from '@ob/trade';
import { amountOf, clientNumber, flowList, named, time } from './flow-list';
import { type FlowHost, queryFundDeliveryFlowPage } from './flow-pages';

// Funds that were bought and given back over the counter.

const FEE_KINDS = '203012';
const sortable = true;

/**
 * The dataType has effects beyond the layout: flowList turns such fields into numbers, with 0 for
 * what is none, and the set below gives them the class of numbers.
 */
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
  { label: '客户编号', title: F.FN_CUSTID_S, width: 180, sortable },
  { label: '资金账号', title: 'fund_account', width: 100, sortable },
  { label: '备注(返回信息)', title: 'return_msg', width: 200 },
  { label: '流水序号', title: 'serial_no', width: 100, sortable },
  { label: '委托编号', title: 'entrust_no', width: 100, sortable },
  { label: '申请编号', title: 'allot_no', width: 100, sortable },
  { label: '原申请单编号', title: 'original_appno', width: 100, sortable },
]);

/**
 * Taken from the columns, so a new column with a dataType gets its class without a change here.
 */
const numbers = new Set(columns.filter(({ dataType }) => dataType).map(({ title }) => title));
const securities = new Set(['prod_code', 'prod_name']);

export function fundDeliveries(host: FlowHost): ListDescription<SharedFilterKey> {
  // What is given here is spread over the defaults of flowList: cellClass replaces the common one,
  // while values are merged field by field. As days isn't set, any range can be asked about.
  return flowList(host, {
    ...{ name: 'query.flow.otcFund', title: '场外基金交割流水', columns },
    question: queryFundDeliveryFlowPage,
    values: {
      [F.FN_CUSTID_S]: clientNumber,
      exchange_time: time('exchange_time'),
      // A date of 0 means none and is shown empty, as is a missing one.
      redeemdue_date: (row) => textOf(row['redeemdue_date'] || ''),
      charge_type: named(host, FEE_KINDS, 'charge_type'),
    },
    // The order counts: numbers come first, then securities, and what is left is aligned as text.
    cellClass: (field, row) => {
      if (numbers.has(field)) return 'white data';
      if (securities.has(field)) return 'yellow1 text-left';
      // what was given back left the account
      const side = amountOf(row['occur_amount']) < 0 ? 'green' : 'red';
      // Only the business type takes the colour of the side. An amount of -500 makes it green; 0
      // or no amount makes it red.
      return `${field === 'business_name' ? side : 'white'} text-left`;
    },
    summed: { occur_balance: '发生金额合计', fare_sx: '手续费合计' },
  });
}
