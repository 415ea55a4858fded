/*
 * Builds the lists of Shanghai's quotes and turns a chosen row into the Quote that the user
 * answers. The lists of firm prices ask one function of the firm and refresh by themselves; merged
 * declarations are asked for with a form, from the accounts at once and page by page, and joined
 * under one key. Opening a row or pressing its button leads through clickedQuote or mergedQuote to
 * host.answer. Both make their sides with answering, so that side, flag and order number agree.
 */
import {
  allPages,
  bsFlagConst,
  cellClassOf,
  columnTable,
  concurrency,
  counterFunction,
  counterParams,
  FixedIncomeType,
  formatMilliisecondToTime,
  formatSecondToTime,
  incompleteNote,
  isBondStkType,
  marketType,
  mul,
  netpriceflag,
  numberOf,
  opTypeConst,
  PB_LBM,
  pagedQuery,
  processLog,
  queriedSource,
  SettleType,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { shanghai } from './platform-orders';
import type { AnswerSide, Quote } from './quote-answer';
import {
  AT_ONCE,
  answerAction,
  inTens,
  type QuoteAccount,
  type QuoteHost,
  type QuoteTab,
  refreshingQuotes,
  sideClass,
  told,
  withSecurity,
} from './quote-lists';

// Shanghai's quotes: firm prices that are answered by a click, the best of each bond, and declarations that others may join.

const { GDSYMR, GDSYMC } = bsFlagConst;
const { Buy, Sale } = opTypeConst;
/**
 * What a click quote says of itself; mergedQuote spreads it first and then puts its own name and
 * label over it.
 */
const common = { platform: shanghai, name: '点击成交确认', label: '确认' } as const;

/** Who answers a purchase sells: one value says his side, and all that is sent of it comes from there. */
const answering = (opType: string, ordersno: unknown, offer: Pick<AnswerSide, 'price' | 'most'>): AnswerSide => ({
  ...{ ...offer, opType },
  terms: { bsFlag: opType === Sale ? GDSYMC : GDSYMR, contractNo: ordersno, ordersno },
});

/**
 * The prefix begins the names of the row's fields, and opType is the user's side: an offer to buy
 * is taken by selling.
 */
const offered = [
  { prefix: 'buy', opType: Sale },
  { prefix: 'sale', opType: Buy },
] as const;

/**
 * Gives a side for each order number that the row has, so the user may be able to choose. A row
 * with buyordersno and a buyqty of 100, but no saleordersno, gives one side: a sale of at most
 * 100.
 */
export function clickedQuote(row: TradeRow): Quote {
  // The row's flag says which of its prices counts, so the side reads buynetprice or buyprice, and
  // salenetprice or saleprice.
  const price = textOf(row['netpriceflag']) === netpriceflag.netprice ? 'netprice' : 'price';
  return {
    ...{ ...common, stkcode: textOf(row['stkcode']), stkname: textOf(row['stkname']) },
    ...{ hidden: ['结算方式', '结算周期'], details: [orderNumber] },
    sides: offered.flatMap(({ prefix, opType }) => {
      const [ordersno, most] = [row[`${prefix}ordersno`], numberOf(row[`${prefix}qty`])];
      return ordersno ? [answering(opType, ordersno, { price: numberOf(row[prefix + price]), most })] : [];
    }),
    terms: {
      fixincomeType: FixedIncomeType.click,
      ...{ settle_type: row['settle_type'], settle_period: row['settle_period'] },
    },
  };
}

/**
 * It has one side and is whole, so beginAnswer looks for an earlier answer in the day's
 * instructions too. The declaration's number goes out as ordersno, by which that search finds the
 * instruction again.
 */
export function mergedQuote(row: TradeRow): Quote {
  const settle_type = textOf(row['settle_type']) === '1' ? SettleType.DBJS : SettleType.FDBJS;
  // The row tells units of ten bonds, while an order counts bonds: 50 becomes 500.
  const most = Math.trunc(mul(numberOf(row['impawn_amount']), 10));
  // The row tells the other side's direction, so a purchase is joined by a sale and the rest by a
  // purchase.
  const opType = textOf(row['entrust_bs']) === '1' ? Sale : Buy;
  return {
    ...{ ...common, name: '合并申报确认', label: '合并申报下单', isWhole: true, isAskedFirst: true },
    ...{ stkcode: textOf(row['stock_code']), stkname: textOf(row['stock_name']) },
    sides: [answering(opType, row['cbpconfer_id'], { price: numberOf(row['income_price']), most })],
    terms: { fixincomeType: FixedIncomeType.merge, settle_type, settle_period: settle_type },
    hidden: ['结算周期'],
    details: [
      { title: '中间交易商', value: () => textOf(row['quotingparty_name']) },
      { title: '中间交易员', value: () => textOf(row['oppo_trader_id']) },
      { ...orderNumber, title: '约定编号' },
    ],
  };
}

const orderNumber = { title: '订单编号', value: ({ ordersno }: TradeRow) => textOf(ordersno) };

/**
 * Sorts rows by the buyer's time, or by the seller's where no one buys; otherwise a row with a
 * sale alone would count as having no time.
 */
const timeOf = (row: TradeRow) => numberOf(row['buyquotetime'] || row['salequotetime']);
/**
 * The length tells the format: up to six digits are read as seconds, as in 93015, and more as
 * milliseconds, as in 93015120. An empty time stays empty.
 */
const timeText = (time: unknown) => {
  const text = textOf(time);
  return text.length > 6 ? formatMilliisecondToTime(text) : text && formatSecondToTime(text);
};

/** Of one side, where there is one. */
const sided = (prefix: string, name: string, value = (told: unknown) => told) => [
  prefix + name,
  (row: TradeRow) => (row[`${prefix}ordersno`] ? value(row[prefix + name]) : ''),
];
/**
 * Getters by field name, from buynetprice to salecompany. A side without an order number shows
 * blanks, whatever else the row has in its fields. A buyqty of 250 is shown as 25.
 */
const sidedValues = Object.fromEntries(
  ['buy', 'sale'].flatMap((prefix) => [
    sided(prefix, 'netprice'),
    sided(prefix, 'price'),
    sided(prefix, 'qty', inTens),
    sided(prefix, 'quotetime', timeText),
    sided(prefix, 'company'),
  ]),
);

const sortable = true;
const price = { dataType: 'price', sortable, width: 84 } as const;
const quantity = { dataType: 'number', sortable, width: 80 } as const;
const columns = columnTable([
  { title: 'stkcode', label: '代码', sortable, width: 68 },
  { title: 'stkname', label: '名称', sortable, width: 92 },
  { title: 'buynetprice', label: '买入净价', ...price },
  { title: 'buyqty', label: '买量(手)', ...quantity },
  { title: 'salenetprice', label: '卖出净价', ...price },
  { title: 'saleqty', label: '卖量(手)', ...quantity },
  { title: 'buyquotetime', label: '买方时间', sortable, width: 92 },
  { title: 'salequotetime', label: '卖方时间', width: 76 },
  { title: 'buycompany', label: '买方交易商', width: 104 },
  { title: 'salecompany', label: '卖方交易商', width: 104 },
]);
const plain = cellClassOf(columns);
/**
 * Price and quantity take the colour of their side: buynetprice is red, saleqty green. Other
 * fields, such as buyquotetime, keep the class of their column.
 */
const cellClass = (field: string) =>
  /^(buy|sale)(netprice|qty)$/.test(field) ? `${field.startsWith('buy') ? 'red' : 'green'} data` : plain(field);

/**
 * The key holds the order numbers of both sides, so a row counts as another one as soon as either
 * changes. A missing number leaves its place empty: 019501_7_ has a buyer alone.
 */
const keyed = (rows: readonly TradeRow[]) =>
  rows.map((row) => ({
    ...{ ...row, market: marketType.sh },
    kid: ['stkcode', 'buyordersno', 'saleordersno'].map((name) => row[name]).join('_'),
  }));

/** `isAnswered`: by a click. */
function quoteList(host: QuoteHost, funcid: number, isAnswered: boolean) {
  // The list and its source must share this one object, so it is made once for each description.
  const refreshing = refreshingQuotes(host);
  const open = (row: TradeRow) => host.answer(clickedQuote(row));
  // A refusal by the firm is thrown in told and passes through here to the source.
  const query = async () => keyed(await told(host, funcid));
  // of those that are answered the newest come first
  const sort = isAnswered ? { sortKey: 'buyquotetime', asc: false } : { sortKey: 'stkcode', asc: true };
  return {
    ...{
      columns,
      cellClass,
      values: sidedValues,
      refreshing,
      sort,
      orders: { buyquotetime: timeOf },
      filters: ['stock'] as const,
    },
    ...{ name: `quotes.sh.${funcid}`, source: refreshing.source(queriedSource(query, host.clock)) },
    empty: '没有行情',
    ...(isAnswered && { open, actions: [answerAction(host, ['quoteClick', '点击成交确认'], open)] }),
  };
}

/**
 * It is also the measure of the last page: fewer rows than this end the paging.
 */
const PAGE = 100;
const MERGED = 332629;

export interface MergeQuery {
  stock: ChosenSecurity | '' | undefined;
  cbpconfer_id: string;
}

/** What one account is told, to the last page. */
async function mergedOf(host: Pick<QuoteHost, 'ask'>, account: QuoteAccount, asked: MergeQuery) {
  const funcid = counterFunction(account);
  // An account whose counter has no such function is passed over. Nothing is missing then, so the
  // note doesn't name it.
  if (!funcid) return { rows: [], missing: '' };
  const { stock, cbpconfer_id } = asked;
  const counters = {
    ...{ fund_account: account['exfundacct'], exchange_type: '1' },
    ...{ stock_code: stock ? stock.stkcode : '', cbpconfer_id },
  };
  // Kept outside the paging, so that the log can tell at which position it stopped.
  let position = '';
  const { rows, missing } = await allPages(
    async (position_str: string = '') => {
      position = position_str;
      const question = { businessid: MERGED, counters, page: { request_num: PAGE, position_str } };
      const data = await told(host, funcid, counterParams(account, question));
      // A full page leads to another question, from the position of its last row. 250 rows take
      // three questions; 200 take three as well, the last one being empty.
      return { rows: data, next: data.length < PAGE ? undefined : textOf(data.at(-1)?.['position_str']) };
    },
    { from: '' },
  );
  // The rows of the pages before the failure are still returned; the caller learns from missing
  // that there may be more.
  if (missing) {
    const who = `资产单元id[${textOf(account.projectid)}]查询出错:`;
    processLog.error('[合并申报确认行情]', who, missing, ' 定位:', position);
  }
  return { rows, missing };
}

/** Of all accounts. Accounts of one counter are told the same. */
export async function mergedQuotes(host: Pick<QuoteHost, 'ask' | 'accounts'>, asked: MergeQuery) {
  const accounts = host.accounts();
  const answers = await concurrency(
    accounts.map((account) => () => mergedOf(host, account, asked)),
    AT_ONCE,
  );
  // Accounts of one counter bring the same rows. A later one replaces the earlier under its key
  // and keeps its place in the order.
  const found = new Map<string, TradeRow>();
  for (const row of answers.flatMap(({ rows }) => rows)) {
    // The side belongs to the key, because one number stands for both sides of a merged
    // declaration.
    const kid = ['position_str', 'exch_order_id', 'entrust_bs', 'stock_code']
      .map((name) => textOf(row[name]))
      .join('_');
    found.set(kid, { ...withSecurity(row, marketType.sh), kid });
  }
  // An account is paired with its answer by index, so answers must keep the order of accounts.
  const incomplete = accounts.filter((_account, index) => answers[index]!.missing);
  return { rows: [...found.values()], note: incompleteNote(incomplete, '合并申报行情') };
}

const mergedColumns = columnTable([
  { title: 'stkcode', label: '代码', sortable, width: 68 },
  { title: 'stkname', label: '名称', sortable, width: 92 },
  { title: 'entrust_bs', label: '对方方向', width: 72 },
  { title: 'income_price', label: '价格', ...price },
  { title: 'impawn_amount', label: '数量(手)', ...quantity },
  { title: 'settle_type', label: '结算方式', width: 84 },
  { title: 'cbpconfer_id', label: '约定编号', width: 116 },
  { title: 'quotingparty_name', label: '中间交易商', width: 104 },
  { title: 'oppo_trader_id', label: '中间交易员', width: 84 },
]);
const mergedClass = cellClassOf(mergedColumns);

function mergedList(host: QuoteHost) {
  const open = (row: TradeRow) => host.answer(mergedQuote(row));
  return {
    ...{ name: 'quotes.sh.merged', columns: mergedColumns, sort: [], filters: [], open },
    ...pagedQuery<MergeQuery, string>({
      clock: host.clock,
      form: {
        fields: [
          {
            name: 'stock',
            label: '债券',
            kind: 'stock',
            props: { search: (text: string) => host.search(text, isBond) },
          },
          { name: 'cbpconfer_id', label: '约定编号', kind: 'text' },
        ],
      },
      // All pages are gathered within mergedQuotes, so one question brings the whole result.
      question: (asked) => () => mergedQuotes(host, asked),
    }),
    values: {
      entrust_bs: ({ entrust_bs }: TradeRow) => host.dict('entrust_bs', textOf(entrust_bs)),
      // Read through mergedQuote, so that the cell shows the settlement that the answer would
      // send, and not the row's own code.
      settle_type: (row: TradeRow) => host.dict('settle_type', textOf(mergedQuote(row).terms['settle_type'])),
    },
    cellClass: sideClass(host, mergedClass),
    actions: [answerAction(host, ['quoteMerge', '合并申报确认'], open)],
    empty: '没有待合并的申报',
  };
}

/**
 * Limits the form's search to bonds of this market, since the question is put to Shanghai alone.
 */
const isBond = ({ market, stktype, stkcode }: { market: string; stktype: string; stkcode: string }) =>
  market === marketType.sh && isBondStkType(stktype, stkcode);

/**
 * The tabs in their order. The flag of quoteList parts the first two: declared prices can be
 * opened and answered, those of the market tab can only be looked at.
 */
export const shanghaiQuotes: readonly QuoteTab[] = [
  {
    ...{ id: 'declared', label: '申报行情' },
    describe: (host) => quoteList(host, PB_LBM.QUERY_FIXEDINCOME_QUOTE, true),
  },
  {
    ...{ id: 'market', label: '成交行情' },
    describe: (host) => quoteList(host, PB_LBM.QUERY_FIXEDINCOME_MATCH_QUOTE, false),
  },
  { id: 'merged', label: '合并申报行情', describe: mergedList },
];
