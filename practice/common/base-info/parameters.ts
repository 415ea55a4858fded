/*
 * Holds the settings the firm starts with and builds the rows of its dictionaries, calendar,
 * algorithms and trading hours. Dictionaries are gathered from many modules into one table by
 * number or name, then flattened to a row for each caption. That happens once, as the module
 * loads, so the rows don't follow later changes, and the imported dictionaries must be ready by
 * then. The calendar alone is worked out on each call, since it depends on the time handed in. The
 * algorithm list feeds both the dictionaries and its own rows, with `providerOf` naming the
 * provider in each.
 */
import { formatDate } from '../../../base/core/common/date';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { Dict } from '../../../base/core/common/vocabulary/captions';
import { bsFlagMargin, bsflagFt, bsflagOp, bsflagSt, QXAlgoType } from '../../../base/core/common/vocabulary/codes';
import { AlgoStrategyType } from '../../../base/core/common/vocabulary/enums';
import { SYS_PARAMS as P } from '../../../base/core/common/vocabulary/sys-params';
import { bsFlagConst } from '../../../base/core/common/vocabulary/trade-types';

import { atpDictionaries } from '../atp-day';
import { accountDictionaries } from '../back-office/account-desk';
import { operationDictionaries } from '../back-office/operation-codes';
import { staffDictionaries } from '../back-office/staff-records';
import { basketDictionaries } from '../basket-templates';
import { bondDictionaries } from '../bonds/dictionaries';
import { htsDictionaries } from '../hts-day';
import { loanDictionaries } from '../lending/loan-flows';
import { logDictionaries } from '../logs';
import { flowDictionaries } from '../past-deliveries';
import { quoteRepoDictionaries } from '../quote-repos';
import { receiptDictionaries, receiptFundTypes } from '../receipts';
import { PRACTICE_PASSWORD } from '../seed-users';
import { strategyDictionaries } from '../strategy-platform';
import { fundDictionaries } from './funds';

// The firm's settings, dictionaries and calendar.

/** What the firm begins with; administrators change it. */
export const seedParameters: Readonly<Record<number, string>> = {
  [P.CHECK_SPEED_PING_DUTATION]: '30',
  [P.BUSINESS_HEARTBEAT_DURATION]: '5000',
  [P.REPORT_TIMEOUT_FUNCID_CONFIG]: '[{"funcid":"30002,30004","timeout":"3000"}]',
  [P.MAX_CHECK_MSG_RECVTIME]: '5',
  [P.CHECK_MSG_INTERVAL]: '1',
  [P.QUERY_BASE_INFO_FROM_CDN_TIMEOUT_DURATION]: '5000',
  [P.QUERY_DICT_FROM_BACKEND]: '0',
  [P.LOGIN_QUERY_BOND_INFO]: '1',
  [P.LOGIN_QUERY_CW_STOCK_INFO]: '1',
  [P.LOGIN_QUERY_FUTURES_INFO]: '1',
  [P.LOGIN_QUERY_STOCK_OPTION]: '1',
  [P.SQLITE_DB_IS_NEED_ENCRYPT]: '0',
  [P.AUTO_ORDER_ENABLE]: '1',
  [P.AUTO_ORDER_INTERVAL_MIN_VALUE]: '30',
  [P.AUTO_ORDER_INTERVAL_MAX_VALUE]: '400',
  [P.AUTO_ORDER_INTERVAL_DEFAULT_VALUE]: '60',
  [P.AUTO_ORDER_NUM_MIN_VALUE]: '1',
  [P.AUTO_ORDER_NUM_MAX_VALUE]: '20',
  [P.AUTO_ORDER_NUM]: '5',
  [P.AUTO_ORDER_NO_PERMIT]: '',
  [P.FILE_ORDER_PAGE_ENABLE]: '1',
  [P.FILE_ORDER_AUTO_SCAN_ENABLE]: '1',
  [P.FILE_ORDER_AUTO_EXEC_ENABLE]: '1',
  [P.DATA_AUTO_EXPORT_ENABLE]: '1',
  // milliseconds
  [P.FILE_ORDER_SCAN_INTERVAL_LOWER_LIMIT]: '100',
  [P.FILE_ORDER_SCAN_INTERVAL_DEFAULT_VALUE]: '1000',
  [P.DATA_AUTO_EXPORT_LOWER_LIMIT]: '3',
  [P.DATA_AUTO_EXPORT_DEFAULT_VALUE]: '10',
  [P.FILE_ORDER_MAX_SEND_FILE_COUNTS]: '100',
  [P.FILE_ORDER_SEND_TIME]: '100',
  [P.FILE_ORDER_MAX_EXEC_FILE_COUNTS]: '10',
  [P.FILE_ORDER_EXEC_TIME]: '100',
  [P.FILE_ORDER_SUPPORT_BSFLAG]: [...bsflagSt, ...bsflagFt, ...bsflagOp, ...bsFlagMargin].join(),
  [P.SPEED_MODE_TWO_VERSION]: '0',
  [P.SINGLE_FILE_MODE_READ_LENGTH]: '32768',
  [P.CONDITION_ORDER_PAGE_ENABLE]: '1',
  [P.INVESTMENTCALENDAR_IS_ENABLED]: '1',
  [P.RISKENABLE]: '1',
  [P.GG_QQ_MA]: '125',
  [P.HK_QUOTE_TIMEOUT]: '30',
  [P.QUOTE_UNSUB_DELAY_TIME]: '3000',
  [P.QUERY_ALLOWED_ACCOUNTS_NUM]: '100',
  [P.ACCOUNT_BTN_REFRESH_COUNTDOWN]: '60',
  [P.STRATEGY_FORBIDEN_TIME]: '160000',
  [P.PLEDGEOUT_TIME]: '150',
  [P.JUMP_WEB_PAGE]: '0',
  [P.UNIVERSAL_TRADE_CONFIG]: bsFlagConst.YSYY,
  [P.UNIVERSAL_NOTRADE_CONFIG]: bsFlagConst.ZTG,
  [P.UNIVERSAL_VOTETRADE_CONFIG]: bsFlagConst.YATP,
  [P.ATP_SYNC]: '2',
  [P.SZBOND_THIRD_RULE]: '1',
  [P.SETTLE_TYPE_CONTROL_SWITCH]: '1',
  [P.SH_SZ_BOND_NEW_RULE]: '1',
  [P.ZCZ]: '1',
  [P.BACKEND_QUOTE_QUERY_INTERVAL_ENABLE]: '0',
  [P.ETF_ARBITRAGE_CONSTITUENT_REFRESH_DURATION]: '3000',
  [P.RECEIPT_FUND_TYPES]: receiptFundTypes,
  [P.QXPBADMIN_DEFAULT_PWD]: PRACTICE_PASSWORD,
  [P.USER_ROLE]: '2',
  [P.TRADE_POPUP_MONITOR_STOCK_CONFIG]: JSON.stringify({ 2001: [{ exchange_type: '1', key_monitor_stock_type: '1' }] }),
};

/**
 * Captions by security type. JavaScript lists keys that are whole numbers first, in rising order,
 * and the letters after them as written, so the rows come out in that order however the two
 * spreads are arranged.
 */
const stockTypes = {
  ...{ 0: '股票', 1: '国债', 2: '企业债', 4: 'LOF基金', 8: '公司债', C: '可转债', D: '存托凭证', E: 'ETF' },
  ...{ F: '债券ETF', G: '质押式回购', I: '黄金ETF', R: 'REITs' },
};

/**
 * Where two parts use the same key, the later one replaces the whole dictionary; their captions
 * aren't merged. So what stands below the spreads wins over the imported modules, and a new number
 * must be free in all of them. Captions may be plain texts or objects with a `text`, hence
 * `unknown`. `QXAlgo_type` shows names with blanks for underscores: QX_TWAP becomes 'QX TWAP'.
 */
const dictionaries: Readonly<Record<string, Readonly<Record<string, unknown>>>> = {
  markets: Dict.outMarketToCn,
  universal_markets: { 0: '深圳', 1: '上海' },
  bsflags: Dict.TradeBSFlag,
  price_type: Dict.price_type,
  order_status: Dict.order_status,
  stock_type: stockTypes,
  ...fundDictionaries,
  ...bondDictionaries,
  ...atpDictionaries,
  ...htsDictionaries,
  ...receiptDictionaries,
  ...strategyDictionaries,
  ...flowDictionaries,
  ...quoteRepoDictionaries,
  ...loanDictionaries,
  ...logDictionaries,
  ...operationDictionaries,
  ...staffDictionaries,
  ...accountDictionaries,
  ...basketDictionaries,
  // when a fund takes its fee
  203012: { 0: '前收费', 1: '后收费' },
  match_status: Dict.match_type,
  exchange_type: Dict.exchange_type,
  flowtype: Dict.flowTypeCn,
  instropertype: Dict.current_instr_oper_type,
  // by the first letters of their names
  algo_service_providers: Object.fromEntries(
    Object.entries(QXAlgoType).map(([name, type]) => [type, providerOf(name)]),
  ),
  /** Those that have a page about how well they do. */
  algoPerformancetype: { [QXAlgoType.QX_TWAP]: 'TWAP' },
  QXAlgo_type: Object.fromEntries(Object.entries(QXAlgoType).map(([name, type]) => [type, name.replaceAll('_', ' ')])),
};

/**
 * Two levels become one flat list: entry 1 of dictionary 203017 gives `dictitem` '203017',
 * `subitem` '1' and `subitemname` '认购期'. Keys are texts here even where they were written as
 * numbers.
 */
export const dictionaryRows: readonly TradeRow[] = Object.entries(dictionaries).flatMap(([dictitem, captions]) =>
  Object.entries(captions).map(([subitem, caption]) => ({ dictitem, subitem, subitemname: textIn(caption) })),
);

/**
 * A function declaration, so that `dictionaries` above can call it while the module is still
 * loading; as a `const` arrow it would throw there.
 */
export function providerOf(algorithm: string): string {
  // QX_TWAP gives 'QX'. A name without an underscore comes back whole, and `split` with this
  // separator yields at least one part, which is why the `!` holds.
  return algorithm.split('_')[0]!;
}

/** Some captions come with a colour. */
function textIn(caption: unknown): string {
  // An object without a `text`, or a missing caption, becomes '' rather than the word 'undefined'.
  return typeof caption === 'string' ? caption : String((caption as { text?: string } | undefined)?.text ?? '');
}

/** Every day of last, this and next year, with the markets that are open on it. */
export function calendarRows(now: number): TradeRow[] {
  const rows: TradeRow[] = [];
  // The year of the machine's local time, as are all days below. Shortly after midnight on New
  // Year the result depends on the time zone.
  const year = new Date(now).getFullYear();
  // One `Date` is moved forward in place; `setDate` past the end of a month rolls into the next,
  // so leap years need no care. With `now` in 2025 it runs from 20240101 to 20261231, which is
  // 1096 rows as 2024 has 366 days.
  for (const day = new Date(year - 1, 0, 1); day.getFullYear() <= year + 1; day.setDate(day.getDate() + 1)) {
    // Sunday is 0 and Saturday 6, the two values that 6 divides; Monday to Friday leave 1 to 5.
    // Holidays on weekdays aren't told apart from other weekdays.
    const isWeekend = day.getDay() % 6 === 0;
    // The day is turned into text at once, because the same object is changed by the next round.
    // Weekends keep their row, with no markets in it.
    rows.push({ phydate: formatDate('yyyyMMdd', day), markets: isWeekend ? '' : '0,1,8,9,G,D,F,H,Z,W' });
  }
  return rows;
}

/**
 * Holds the values of `QXAlgoType`, not their names, as it is compared with `strategy_id`. Other
 * algorithms still get a row, with `show_flag` '0'.
 */
const shown = new Set<string>([QXAlgoType.QX_VWAP, QXAlgoType.QX_TWAP, QXAlgoType.KF_VWAP, QXAlgoType.KF_TWAP]);

/**
 * `show_order` is the place in `QXAlgoType` counted from 1, so inserting an algorithm there shifts
 * all that follow. Names that begin with JN_ are marked active, the rest passive.
 */
export const algorithmRows: readonly TradeRow[] = Object.entries(QXAlgoType).map(([name, strategy_id], index) => ({
  ...{ strategy_id, show_flag: shown.has(strategy_id) ? '1' : '0' },
  // the others are open to whoever signs for them
  right_open_flag: strategy_id === QXAlgoType.KF_VWAP ? '0' : '1',
  strategy_type: providerOf(name) === 'JN' ? AlgoStrategyType.active : AlgoStrategyType.passive,
  ...{ charge_flag: '0', show_order: index + 1 },
}));

/** Of continuous trading, morning and afternoon. */
export const auctionRows: readonly TradeRow[] = ['0', '1', '9'].flatMap((market) => [
  { market, timeseg: '2', begintime: 93000, endtime: 113000 },
  { market, timeseg: '4', begintime: 130000, endtime: market === '0' ? 145700 : 150000 },
]);
