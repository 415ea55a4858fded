/*
 * Describes two lists of traded sums, spot and option, which differ in the function asked, the
 * markets offered and the title. The form's values become one set of conditions, sent again for
 * each page with that page's own fields added. In the answer, the flag of the side decides the
 * sign of an amount, and the same signed figure is used for display, sorting and totals, so that
 * the three agree. A row that belongs to no single account shows dashes for its account's fields.
 */
import {
  type AskPage,
  accountsOf,
  accountValues,
  businessProps,
  captionText,
  cellClassOf,
  columnTable,
  Dict,
  PBDicts as F,
  type ListDescription,
  marketType,
  numberOf,
  PB_LBM,
  type RowHost,
  round,
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { amountSums } from '../../common/amount-sums';
import { accountRules, dateRules } from '../../common/query-checks';
import {
  askedQuery,
  oneOf,
  type QueryFormHost,
  type QueryValues,
  securitiesOf,
  wholeChoiceOf,
} from '../../common/query-form';
import { type PagesHost, pagesByNumber } from '../../common/query-pages';

// What accounts have traded in some days, summed up by security and side.

export interface StatisticsHost extends RowHost, QueryFormHost, PagesHost {
  /** A dictionary of the firm: the caption of each code. */
  codesOf(item: string): Readonly<Record<string, string>>;
}

type Kind = 'spot' | 'option';

/** Character codes, as the firm's function takes them. */
const fixed = { instrtype: 49, instrsource: 65 } as const;
/**
 * The function and its querytype belong together and are picked by kind as a pair.
 */
const functions = {
  spot: { funcid: PB_LBM.DETAIL_STATISTIC_STOCK_OPTION_OBOP_XH, querytype: 1 },
  option: { funcid: PB_LBM.DETAIL_STATISTIC_STOCK_OPTION_OBOP_QH, querytype: 8 },
} as const;

const { sz, sh, NT, ggt, szgt } = marketType;
const markets = (codes: readonly string[]) =>
  Object.fromEntries(codes.map((market) => [market, captionText(Dict.MarketCn, market)]));
/**
 * These are the choices of the market filter. Options are offered for two markets only, spot for
 * five.
 */
const marketsOf = { spot: markets([sh, sz, NT, ggt, szgt]), option: markets([sh, sz]) };

/**
 * The keys are what the form holds, as text; statisticPages turns them into numbers for the
 * request.
 */
const sumtypes = { 1: '按账户', 2: '按证券' } as const;
/** Orders that no algorithm has placed. */
const BY_HAND = { 0: '非算法' } as const;

/**
 * Returns the function that fetches a page; nothing is asked until it is called. Accounts go by
 * projectid, joined by commas.
 */
export function statisticPages(host: StatisticsHost, kind: Kind, values: QueryValues): AskPage<number> {
  const { funds, dates, intraday, strategies = [], sumtype } = values;
  const { funcid, querytype } = functions[kind];
  const accounts = accountsOf(funds, 'projectid', host.assets()).join();
  // For the running day both dates are 0, whatever range the form still holds. Otherwise 20260601
  // as text becomes the number 20260601.
  const [begin_date, end_date] = intraday ? [0, 0] : [Number(dates.begin), Number(dates.end)];
  const asked = {
    ...{ ...securitiesOf(values), strategy_id: strategies.join() },
    ...{ sumtype: Number(sumtype), begin_date, end_date },
  };
  // Fields of the page come last and win over conditions of the same name.
  return pagesByNumber((page) =>
    host.askTables(funcid, { ...fixed, querytype, accounts, conditions: { ...asked, ...page } }),
  );
}

/**
 * Undefined for a flag that businessProps doesn't know; those who call it must allow for that.
 */
const sideOf = (row: TradeRow) => businessProps[textOf(row['bsflag_ret'])];

/** What was sold brings money, whatever it is: the sign says so, also of less than a yuan. */
export const signedAmount =
  (field: string) =>
  (row: TradeRow): number => {
    const amount = numberOf(row[field]) || 0;
    // Sold for 12.5 gives -12.5, and an amount that arrives as -12.5 stays so instead of turning
    // positive. Zero is returned as it is, for negating it would give -0. Other sides keep the
    // sign they came with.
    return amount && sideOf(row)?.direction === 'S' ? -Math.abs(amount) : amount;
  };

/** Without any quantity there is no average. */
const average = (row: TradeRow) => (numberOf(row[F.FN_MATCHQTY]) ? row['avgprice'] : '-');

/**
 * Both markets trade Hong Kong securities, so one name could stand for either; the mark tells
 * which exchange it went through. Names at other markets stay bare.
 */
const exchangeMarks: Readonly<Record<string, string>> = { [szgt]: '(深)', [ggt]: '(沪)' };

const sortable = true;
const columns = columnTable([
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 190 },
  { label: '证券代码', title: F.FN_STKCODE, sortable, width: 90 },
  { label: '证券名称', title: F.FN_STKNAME, width: 130 },
  { label: '买卖方向', title: 'bsflag_ret', width: 90 },
  { label: '成交均价', title: 'avgprice', dataType: 'price', dataTypeParam: 4, sortable, width: 110 },
  { label: '成交数量', title: F.FN_MATCHQTY, dataType: 'number', sortable, width: 110 },
  { label: '成交金额', title: F.FN_MATCHAMT, dataType: 'money', sortable, width: 130 },
  { label: '清算金额', title: F.FN_CLEARAMT, dataType: 'money', sortable, width: 130 },
  { label: '客户编号', title: F.FN_CUSTID_S, width: 130 },
  { label: '资金账户', title: F.FN_EX_FUNDACCT, width: 110 },
]);

const plain = cellClassOf(columns);
/**
 * One list for display and sorting; a field added here is signed in both.
 */
const amounts = [F.FN_MATCHAMT, F.FN_CLEARAMT] as const;

/**
 * The export's name takes the first two characters of the title: 现货统计 gives 流水统计现货.
 */
function statistics(host: StatisticsHost, kind: Kind, title: string): ListDescription<SharedFilterKey> {
  // Captions from the firm's dictionary come last, so one for code 0 would replace 非算法.
  const strategies = { ...BY_HAND, ...host.codesOf('QXAlgo_type') };
  const names = accountValues(host);
  /** Of all accounts together there is none to name. */
  const ofAccount = (field: keyof typeof names) => (row: TradeRow) =>
    host.account(row[F.FN_PROJECTID]) ? names[field](row) : '-';
  return {
    name: `query.statistics.${kind}`,
    ...askedQuery(host, {
      fields: [
        ...(['funds', 'dates', 'intraday'] as const),
        wholeChoiceOf('market', '交易市场', marketsOf[kind]),
        'input_stock',
        wholeChoiceOf('strategies', '算法类型', strategies),
        oneOf('sumtype', '汇总方式', () => sumtypes, '1'),
      ],
      rules: [...dateRules, ...accountRules, '市场范围不为空', '算法类型不为空', '汇总方式不为空'],
      question: (values) => statisticPages(host, kind, values),
    }),
    columns,
    values: {
      [F.FN_FUNDNAME_PROJECTNAME]: ofAccount(F.FN_FUNDNAME_PROJECTNAME),
      [F.FN_CUSTID_S]: ofAccount(F.FN_CUSTID_S),
      [F.FN_EX_FUNDACCT]: ofAccount(F.FN_EX_FUNDACCT),
      // An unknown flag is shown as it came. From here on the cell holds a text, which the
      // colouring below relies on.
      bsflag_ret: (row) => sideOf(row)?.text ?? textOf(row['bsflag_ret']),
      [F.FN_STKNAME]: (row) => `${textOf(row[F.FN_STKNAME])}${exchangeMarks[textOf(row[F.FN_MARKET])] ?? ''}`,
      avgprice: average,
      [F.FN_MATCHQTY]: (row) => round(numberOf(row[F.FN_MATCHQTY]) || 0, 3),
      ...Object.fromEntries(amounts.map((field) => [field, signedAmount(field)])),
    },
    orders: Object.fromEntries(amounts.map((field) => [field, signedAmount(field)])),
    cellClass(field, row) {
      if (field !== 'bsflag_ret') return plain(field);
      // Finds the side by its caption, since the flag is no longer in this field. The first entry
      // with that text decides.
      const side = Object.values(businessProps).find(({ text }) => text === row[field]);
      // Only a side known to sell is green; buying and unknown captions alike are red.
      return `${side?.direction === 'S' ? 'green' : 'red'} text-left`;
    },
    ...amountSums({ 成交金额合计: signedAmount(F.FN_MATCHAMT), 清算金额合计: signedAmount(F.FN_CLEARAMT) }),
    filters: [],
    sort: [],
    ...{ title, empty: '没有找到匹配的结果', exportName: `流水统计${title.slice(0, 2)}` },
  };
}

export const spotStatistics = (host: StatisticsHost) => statistics(host, 'spot', '现货统计');
export const optionStatistics = (host: StatisticsHost) => statistics(host, 'option', '期权统计');
