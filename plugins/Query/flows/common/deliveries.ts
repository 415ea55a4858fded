/*
 * Describes the list of securities deliveries: its columns, how its rows are asked for, and how
 * cells are named, coloured and summed. flowList makes the list from these parts. The question
 * fetches the pages of a flow and narrows them to one security if the form names one. The column
 * table also decides which cells are coloured as numbers, while DeliveryFlowCellColors settles
 * side and business type row by row.
 */
import {
  columnTable,
  PBDicts as F,
  type ListAction,
  type ListDescription,
  marketType,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { only } from '../../common/query-pages';
import { amountOf, businessColour, clientNumber, flowList, named, time } from './flow-list';
import { type FlowHost, type FlowQuestion, queryDeliveryFlowPage } from './flow-pages';
import { currencyOf } from './money-flows';

// Securities that came to accounts and left them on exchanges, with the money for them.

const money = { dataType: 'money', sortable: true } as const;
/**
 * Differs from money only by its parameter, and is sortable like it.
 */
const price = { ...money, dataTypeParam: 4 } as const;
const sortable = true;

/**
 * The titles are the fields of a row. The values, colours and sums below refer to them by the same
 * names, so a renamed title has to be changed there as well.
 */
const columns = columnTable([
  { label: '交易日期', title: 'init_date', width: 80, sortable },
  { label: '成交时间', title: 'exchange_time', width: 76, sortable },
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 160, sortable },
  { label: '业务类型', title: 'business_name', width: 80 },
  { label: '方向', title: 'entrust_bs_s', width: 48 },
  { label: '证券代码', title: 'stock_code', width: 72, sortable },
  { label: '证券名称', title: 'stock_name', width: 92 },
  { label: '成交价格', title: 'business_price', width: 100, ...price },
  { label: '发生数量', title: 'occur_amount', width: 100, ...money },
  { label: '成交金额', title: 'business_balance', width: 116, ...money },
  { label: '费用', title: 'total_fare', width: 84, ...money },
  { label: '发生金额', title: 'occur_balance', width: 120, ...money },
  { label: '后证券额', title: 'post_amount', width: 110, ...money },
  { label: '后资金额', title: 'post_balance', width: 124, ...money },
  { label: '客户编号', title: F.FN_CUSTID_S, width: 120, sortable },
  { label: '资金账号', title: 'fund_account', width: 100, sortable },
  { label: '成交数量', title: 'business_amount', width: 100, ...money },
  { label: '清算金额', title: 'clear_balance', width: 116, ...money },
  { label: '净佣金', title: 'clear_fare0', width: 84, ...money },
  { label: '印花税', title: 'fare1', width: 84, ...money },
  { label: '过户费', title: 'fare2', width: 84, ...money },
  { label: '交易规费', title: 'exchange_fare', width: 90, ...money },
  { label: '交易类别', title: 'exchange_type', width: 72 },
  { label: '交易性质', title: 'business_type', width: 72 },
  { label: '币种', title: 'money_type', width: 64 },
  { label: '汇率', title: 'exchange_rate', width: 72, ...price },
  { label: '股东账号', title: 'stock_account', width: 110 },
  { label: '申报时间', title: 'report_time', width: 76 },
  { label: '委托编号', title: 'entrust_no', width: 110, sortable },
  { label: '流水序号', title: 'serial_no', width: 80, sortable },
]);

/** Trades in Hong Kong are told in its dollars, with what one came to. What they brought and took is in the account's money. */
const yuanFor = ({ exchange_rate }: TradeRow) => amountOf(exchange_rate) || 1;
/**
 * Derived from the table, so a column that is given money or price is coloured as a number without
 * being listed twice.
 */
const numbers = new Set(columns.filter(({ dataType }) => dataType).map(({ title }) => title));
const securities = new Set(['stock_code', 'stock_name']);
/**
 * Keyed by the code in entrust_bs. Any other code finds nothing here and ends up white.
 */
const sides: Readonly<Record<string, string>> = { 1: 'red', 2: 'green' };

/** The colours of one row, by field. */
export class DeliveryFlowCellColors {
  constructor(private readonly row: TradeRow) {}

  /**
   * The side is shown in entrust_bs_s but judged by the code in entrust_bs. An empty answer means
   * no colour of its own, for which cellClass puts white.
   */
  of(field: string): string {
    if (field === 'entrust_bs_s') return sides[textOf(this.row['entrust_bs'])] ?? '';
    return field === 'business_name' ? businessColour(this.row) : '';
  }
}

/** As deliveries name the exchanges. Of others the code says enough. */
const exchanges: Readonly<Record<string, string>> = { [marketType.sh]: '1', [marketType.sz]: '2' };

/** The firm tells all securities of an account: one is looked for here. */
const question: FlowQuestion = (host, values) => {
  // The security plays no part in this function until the pages have been asked for; without one
  // they are returned unfiltered.
  const pages = queryDeliveryFlowPage(host, values);
  if (!values.input_stock) return pages;
  const { market, stkcode } = values.input_stock;
  // Undefined for markets other than the two above, and then the code alone decides.
  const exchange = exchanges[market];
  // The same code can stand on both exchanges, so it isn't enough for those two. With Shanghai
  // chosen, a row of equal code but exchange_type 2 is left out.
  const isMeant = ({ stock_code, exchange_type }: TradeRow) =>
    stock_code === stkcode && (!exchange || textOf(exchange_type) === exchange);
  return only(isMeant, pages);
};

/**
 * The actions are the caller's, and the collective export passes none. Two of the three sums come
 * with yuanFor, which gives a row's exchange rate, or 1 where that comes to zero. occur_balance
 * has none, being in the account's money already.
 */
export function deliveries(host: FlowHost, actions: readonly ListAction[]): ListDescription<SharedFilterKey> {
  return flowList(host, {
    ...{ name: 'query.flow.deliveries', title: '场内证券交割流水', question, hasStock: true },
    ...{ columns, days: 'split', actions },
    values: {
      ...{ [F.FN_CUSTID_S]: clientNumber, money_type: currencyOf },
      ...{ exchange_time: time('exchange_time'), report_time: time('report_time') },
      entrust_bs_s: named(host, '203001', 'entrust_bs'),
      exchange_type: named(host, '203000', 'exchange_type'),
      business_type: named(host, '203021', 'business_type'),
    },
    // The first match wins: numbers, then the security's code and name, then the colours of the
    // row. With entrust_bs 1 the side becomes "red text-left", and a field without a colour "white
    // text-left".
    cellClass: (field, row) => {
      if (numbers.has(field)) return 'white data';
      if (securities.has(field)) return 'yellow1 text-left';
      return `${new DeliveryFlowCellColors(row).of(field) || 'white'} text-left`;
    },
    summed: { business_balance: '成交金额合计', total_fare: '费用合计', occur_balance: '发生金额合计' },
    yuanFor: { business_balance: yuanFor, total_fare: yuanFor },
  });
}
