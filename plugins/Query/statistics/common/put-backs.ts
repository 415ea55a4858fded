/*
 * Describes the list of bond put-back results: its filters, the question put to the firm's
 * function, and how codes become captions and colours. The form's values become the function's
 * parameters, the whole answer is taken as one page, and each row is given its account's projectid
 * before the columns are filled. Codes are translated for display only, so colouring has to work
 * from the captions.
 */
import {
  accountsOf,
  accountValues,
  bsFlagConst,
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
  type SharedFilterKey,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { accountRules } from '../../common/query-checks';
import {
  askedQuery,
  datesFrom,
  lastTradeDay,
  type QueryValues,
  securitiesOf,
  wholeChoiceOf,
} from '../../common/query-form';
import { pageIn } from '../../common/query-pages';
import { timeIn } from '../../logs/common/flow-log';
import type { StatisticsHost } from './statistics';

// What became of bonds that accounts wanted to put back to their issuers.

const { sh, sz } = marketType;
const markets = { [sh]: captionText(Dict.MarketCn, sh), [sz]: captionText(Dict.MarketCn, sz) };
/**
 * Serves as the choices of the filter and as the captions of the column. A flag without a text of
 * its own shows as the flag.
 */
const sides = Object.fromEntries(
  [bsFlagConst.ZQHS, bsFlagConst.ZQHSCX].map((flag) => [flag, businessProps[flag]?.text ?? flag]),
);

/** How far an application has come. */
const DONE = '1';
/**
 * By the code in td_matchstat. DONE is also what decides whether a successful quantity is shown.
 */
const states: Readonly<Record<string, readonly [text: string, colour: string]>> = {
  0: ['待确认', 'yellow'],
  [DONE]: ['成功', 'green'],
  2: ['失败', 'red'],
};
/**
 * The pairs of caption and colour serve as entries of the map, so 成功 leads to green. Two states
 * with one caption would share the later colour.
 */
const colours = new Map(Object.values(states));

const sortable = true;
const columns = columnTable([
  { label: '申报日期', title: 'orderdate', dataType: 'date', sortable, width: 90 },
  { label: '申报时间', title: 'ordertime', sortable, width: 100 },
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 190 },
  { label: '交易市场', title: F.FN_MARKET, width: 80 },
  { label: '债券代码', title: F.FN_STKCODE, sortable, width: 90 },
  { label: '债券名称', title: F.FN_STKNAME, width: 120 },
  { label: '委托方向', title: 'show_bsflag', width: 90 },
  { label: '委托数量', title: F.FN_ORDERQTY, dataType: 'number', sortable, width: 100 },
  { label: '成功数量', title: 'td_successqty', dataType: 'number', width: 100 },
  { label: '申报结果', title: 'td_matchstat_s', width: 80 },
  { label: '客户编号', title: F.FN_CUSTID_S, width: 130 },
  { label: '资金账户', title: F.FN_EX_FUNDACCT, width: 110 },
]);

/**
 * Dates go out as numbers, lists as text joined by commas. Accounts are named by fundacct here,
 * unlike in the other statistics, which use projectid.
 */
export function putBackParams(host: StatisticsHost, { funds, dates, kinds, ...others }: QueryValues): TradeRow {
  // The security decides over the ticked markets: with 000001 chosen at sz, only sz is asked for.
  // The function calls the parameter market, hence the new name.
  const { markets: market, stkcode } = securitiesOf(others);
  return {
    ...{ begindate: Number(dates.begin), enddate: Number(dates.end) },
    fundacct: accountsOf(funds, 'fundacct', host.assets()).join(),
    ...{ stkcode, show_bsflag: kinds.join(), market },
  };
}

export function putBackResults(host: StatisticsHost): ListDescription<SharedFilterKey> {
  const plain = cellClassOf(columns);
  return {
    name: 'query.statistics.putBack',
    ...askedQuery(host, {
      fields: [
        'funds',
        datesFrom(lastTradeDay(host), host.businessDate()),
        wholeChoiceOf('kinds', '委托方向', sides),
        wholeChoiceOf('market', '交易市场', markets),
        'input_stock',
      ],
      rules: [
        ...(['起止日期不为空', '起始日期不大于结束日期', '日期不超过当天', ...accountRules] as const),
        ...(['委托方向不为空', '市场范围不为空'] as const),
      ],
      // Everything comes in one answer, so the total is simply the number of rows.
      question: (values) => async () => {
        const asked = putBackParams(host, values);
        const { rows } = pageIn(await host.askTables(PB_LBM.DETAIL_STATISTIC_STOCK_OPTION_OBOP_ZQHSJG, asked));
        // The answer names accounts by fundacct alone as far as this code relies on it; this map
        // leads from there to the projectid.
        const accounts = new Map(host.assets().map((account) => [textOf(account['fundacct']), account['projectid']]));
        // The row is spread last, so a projectid of its own wins. A row of an unknown account is
        // kept, with the projectid undefined.
        const known = rows.map((row) => ({ projectid: accounts.get(textOf(row[F.FN_FUNDACCT])), ...row }));
        return { rows: known, total: known.length };
      },
    }),
    columns,
    values: {
      ...accountValues(host),
      ordertime: timeIn('ordertime'),
      [F.FN_MARKET]: (row) => captionText(Dict.MarketCn, row[F.FN_MARKET]),
      show_bsflag: (row) => sides[textOf(row['show_bsflag'])] ?? textOf(row['show_bsflag']),
      // The figure is read from td_cancelqty, and only for state 1. Zero and unreadable figures
      // are left blank, as are the other states.
      td_successqty: (row) => (textOf(row['td_matchstat']) === DONE ? numberOf(row['td_cancelqty']) || '' : ''),
      td_matchstat_s: (row) => states[textOf(row['td_matchstat'])]?.[0] ?? '-',
    },
    cellClass(field, row) {
      if (field === 'show_bsflag') return 'green text-left';
      // The field holds the caption by now, not the code, and so it is looked up by text. An
      // unknown state shows as a dash, in white.
      return field === 'td_matchstat_s' ? `${colours.get(textOf(row[field])) ?? 'white'} text-left` : plain(field);
    },
    filters: [],
    sort: [],
    ...{ title: '债券回售结果', empty: '没有找到匹配的结果', exportName: '流水统计债券回售结果' },
  };
}
