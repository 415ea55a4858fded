/*
 * Describes the list of RTGS settlements, with rows from `queryRtgsPage`. Most of the work is
 * turning codes into words. Some fields have one dictionary for all rows, others have one that
 * depends on the row's `market`, and two flags are simply told apart by whether they are 1. The
 * getters are built once per host and handed to `flowList` along with the columns, totals and cell
 * classes.
 */
import {
  columnTable,
  PBDicts as F,
  formatSecondToTime,
  type ListDescription,
  type SharedFilterKey,
  type TradeRow,
  textOf,
  type ValueOf,
} from '@ob/trade';
import { clientNumber, flowList, named } from './flow-list';
import { type FlowHost, queryRtgsPage } from './flow-pages';

// Trades that are settled one by one, each with its money at once.

const money = { dataType: 'money', width: 110 } as const;

/**
 * Where a column needs a width other than the 110 of `money`, `width` has to follow the spread,
 * because the later key wins: `fare1` ends up 84 wide and `settle_balance_total_sz` 124.
 */
const columns = columnTable([
  { label: '成交日期', title: 'init_date', width: 80 },
  { label: '成交时间', title: 'business_time', width: 76 },
  { label: '产品/账户', title: F.FN_FUNDNAME_PROJECTNAME, width: 160 },
  { label: '交易市场', title: 'market', width: 72 },
  { label: '证券代码', title: 'stock_code', width: 72 },
  { label: '证券名称', title: 'stock_name', width: 92 },
  { label: '买卖方向', title: 'entrust_bs', width: 72 },
  { label: '业务类型', title: 'busi_type', width: 84 },
  { label: '成交价格(元)', title: 'business_price', ...money, dataTypeParam: 4 },
  { label: '成交数量', title: 'business_amount', ...money },
  { label: '交收数量', title: 'settle_amount', ...money },
  { label: '成交金额(元)', title: 'business_balance', ...money },
  { label: '清算金额(元)', title: 'clear_balance', ...money },
  { label: '净额(元)', title: 'net_balance', ...money },
  { label: '深圳交收总额(元)', title: 'settle_balance_total_sz', ...money, width: 124 },
  { label: '印花税(元)', title: 'fare1', ...money, width: 84 },
  { label: '过户费(元)', title: 'fare2', ...money, width: 84 },
  { label: '结算费(元)', title: 'clearing_fee', ...money, width: 84 },
  { label: '监管费(元)', title: 'regulatory_fee', ...money, width: 84 },
  { label: '币种', title: 'money_type', width: 64 },
  { label: '申报标志', title: 'report_flag', width: 72 },
  { label: '交收标志', title: 'settle_mark', width: 72 },
  { label: '清算标志', title: 'clear_flag', width: 72 },
  { label: '过户类型', title: 'transfer_type', width: 72 },
  { label: '权属类型', title: 'shdc_authority_type', width: 72 },
  { label: '流通类型', title: 'shdc_circulate_type', width: 72 },
  { label: '委托时间', title: 'entrust_time', width: 76 },
  { label: '客户编号', title: F.FN_CUSTID_S, width: 120 },
  { label: '资金账号', title: 'fund_account', width: 100 },
]);

/**
 * Values of `market`, used as keys of the dictionaries that differ by exchange.
 */
const [SHENZHEN, SHANGHAI] = ['0', '1'];
/**
 * Taken from the columns, so giving a column a `dataType` also gives its cells the class for
 * figures.
 */
const numbers = new Set(columns.filter(({ dataType }) => dataType).map(({ title }) => title));
/**
 * An empty, missing or numeric 0 time is returned as it is and never reaches the formatter.
 */
const time = (field: string) => (row: TradeRow) => row[field] && formatSecondToTime(textOf(row[field]));
/**
 * Just the text 1 counts as yes. Any other value, an empty one included, reads as the second word.
 */
const flag =
  (field: string, [yes, no]: [string, string]) =>
  (row: TradeRow) =>
    textOf(row[field]) === '1' ? yes : no;

export function settlements(host: FlowHost): ListDescription<SharedFilterKey> {
  /** Each exchange has dictionaries of its own, or none. */
  const byMarket =
    (field: string, of: Readonly<Record<string, string>>): ValueOf =>
    (row) => {
      // For `busi_type`, market 0 gives dictionary 920093 and market 1 gives 920092. Another
      // market gives undefined, and the cell then shows the raw value. The two `shdc_` fields list
      // Shanghai alone, so a Shenzhen row shows their raw values too.
      const dictionary = of[textOf(row['market'])];
      return dictionary ? named(host, dictionary, field)(row) : row[field];
    };
  // Kept apart from the other getters because `money_type` goes through one more step below.
  const currency = byMarket('money_type', { [SHENZHEN]: '97003', [SHANGHAI]: '203025' });
  return flowList(host, {
    ...{ name: 'query.flow.rtgs', title: 'RTGS清算流水', question: queryRtgsPage, columns },
    ...{ days: 'none', hasStock: true, hasDashes: true, exportName: 'RTGSClearFlow' },
    values: {
      ...{ [F.FN_CUSTID_S]: clientNumber, business_time: time('business_time'), entrust_time: time('entrust_time') },
      market: named(host, '900005', 'market'),
      entrust_bs: named(host, '203001', 'entrust_bs'),
      busi_type: byMarket('busi_type', { [SHENZHEN]: '920093', [SHANGHAI]: '920092' }),
      // Whether RMB comes from a dictionary or straight from the row, it is shown as 人民币. Other
      // currencies keep the name or code that `currency` found.
      money_type: (row) => (currency(row) === 'RMB' ? '人民币' : currency(row)),
      shdc_authority_type: byMarket('shdc_authority_type', { [SHANGHAI]: '920095' }),
      shdc_circulate_type: byMarket('shdc_circulate_type', { [SHANGHAI]: '920094' }),
      transfer_type: named(host, '920097', 'transfer_type'),
      clear_flag: named(host, '920096', 'clear_flag'),
      report_flag: flag('report_flag', ['已申报', '未申报']),
      settle_mark: flag('settle_mark', ['已交收', '未交收']),
    },
    cellClass: (field, row) => {
      if (numbers.has(field)) return 'white data';
      if (field === 'stock_code' || field === 'stock_name') return 'yellow1 text-left';
      if (field !== 'entrust_bs') return 'white text-left';
      return `${textOf(row[field]).includes('买') ? 'red' : 'green'} text-left`;
    },
    summed: { business_balance: '成交金额合计', clear_balance: '清算金额合计' },
  });
}
