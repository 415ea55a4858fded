/*
 * Makes the field values of a file row from a raw record, with one function for each kind of file
 * in `recordRows`. Each copies the record and lays formatted fields over it, so later spreads win,
 * or returns nothing when the record has no place in the file. What a record can't tell by itself
 * comes from `RecordContext`: its account, markets, new issues, the day and the order file.
 * `originIn` prepares that last part from instructions, so those have to be read before the orders
 * and matches that look it up.
 */
import {
  add,
  algoStatusText,
  bsFlagConst,
  buildStkid,
  accountBusiFlag as business,
  calcRatio,
  contractType,
  PBDicts as F,
  formatTimeOfDay,
  instr_QXAlgo_status_props,
  isAlgoInstr,
  isFtMarket,
  isHKMarket,
  isStockOptionStkType,
  mul,
  numberOf,
  standardBonds,
  sub,
  type TradeRow,
  textOf,
  toFixed,
} from '@ob/trade';
import { fileOf } from '../../data/common/instr-index';
import type { LiveKind } from './export-kinds';

// Records as windows show them, made into rows of the files. A row that isn't for the file is none.

export interface RecordContext {
  /**
   * May be nothing for an unknown account. Its flags then read as empty text, and the row is made
   * as for an account without margin.
   */
  account(projectid: unknown): TradeRow | undefined;
  marketsOf(projectid: unknown): readonly string[];
  /** The order file that an instruction came from, and its numbers there. */
  originOf(instrkid: unknown): TradeRow | undefined;
  /** Codes of today's new issues. */
  readonly newIssues: ReadonlySet<string>;
  /** YYYYMMDD */
  readonly today: string;
}

/**
 * The row may carry more fields than the file has columns. Nothing, in place of a row, leaves the
 * record out.
 */
type RowOf = (record: TradeRow, context: RecordContext) => TradeRow | undefined;

/** A value that isn't there is none, and not 0. */
const fixed = (value: unknown, places: number) =>
  textOf(value) === '' || Number.isNaN(numberOf(value)) ? '' : toFixed(numberOf(value), places);
/**
 * Zero where `fixed` gives nothing: a missing value is `0.00` here and empty there. A real 0 is
 * already the text `0.00`, which counts as true, so `||` doesn't replace it.
 */
const amount = (value: unknown, places = 2) => fixed(value, places) || toFixed(0, places);

/** 93015 and 93015123 as 09:30:15. What is no time stays as it is. */
export function clockText(value: unknown): string {
  const text = textOf(value);
  return formatTimeOfDay(text, false) || text;
}

/**
 * Number 7 with no modification, market 1 and code 600000 give `7_0_600000SS`.
 */
function numbersOf(row: TradeRow): TradeRow {
  const stkid = buildStkid(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
  return { [F.FN_STKID]: stkid, instrstk_no: `${row[F.FN_INSTRSNO]}_${row[F.FN_INSTRSNOMODI] ?? 0}_${stkid}` };
}

export const recordRows: Readonly<Record<LiveKind, RowOf>> = {
  asset(row, { account, marketsOf }) {
    const unit = account(row[F.FN_PROJECTID]);
    const busiflag = textOf(unit?.['busiflag']);
    const isDerivative = busiflag === business.derivative;
    const hasMargin = busiflag === business.futures || textOf(unit?.['creditflag']) === '1';
    // Derivatives take the margin in use in real time, futures and credit accounts the plain one.
    // For others it stays undefined and the cell is empty, even if the record has a figure.
    const margin = isDerivative ? row[F.FN_REALTIME_USED_MARGIN] : hasMargin ? row[F.FN_FTMARGIN] : undefined;
    // Without a Hong Kong market the balance is written as `0.00`, whatever the record says: 5
    // becomes `0.00`.
    const isInHongKong = marketsOf(row[F.FN_PROJECTID]).some((market) => isHKMarket(market));
    return {
      ...row,
      [F.FN_T1INSASSETAVL]: fixed(row[F.FN_T1INSASSETAVL], 2),
      [F.FN_T2INSASSETAVL]: isInHongKong ? fixed(row[F.FN_T2INSASSETAVL], 2) : '0.00',
      [F.FN_NETASSET]: amount(row[isDerivative ? F.FN_FULLASSET : F.FN_NETASSET]),
      [F.FN_STKASSET]: amount(row[isDerivative ? F.FN_HOLD_DYNAMIC_MARKET_VALUE : F.FN_STKASSET]),
      [F.FN_FTMARGIN]: fixed(margin, 2),
      [F.FN_CREDIT_ENABLE_MARGIN]: fixed(row[F.FN_CREDIT_ENABLE_MARGIN], 2),
      [F.FN_ASSURE_ENBUY_BALANCE]: fixed(row[F.FN_ASSURE_ENBUY_BALANCE], 2),
    };
  },

  hold(row, { account, newIssues }) {
    const code = textOf(row[F.FN_STKCODE]);
    // whoever reads these files gets no standard bonds that only stand for what is in pledge
    const quantities = [F.FN_BASEQTY, F.FN_BUYQTY, F.FN_SALEQTY].map((field) => numberOf(row[field]) || 0);
    // All three must be 0, so a position sold out today still has its row through what was there
    // before. Missing or unreadable quantities count as 0.
    if (newIssues.has(code) || quantities.every((qty) => qty === 0)) return undefined;
    const isDerivative = textOf(account(row[F.FN_PROJECTID])?.['busiflag']) === business.derivative;
    const hasMargin = isFtMarket(textOf(row[F.FN_MARKET])) || isDerivative;
    // Asked before `hasMargin` below: an option takes its own margin field even in a derivative
    // account.
    const isOption = isStockOptionStkType(textOf(row[F.FN_STKTYPE]));
    return {
      ...row,
      [F.FN_COSTPRICE]: fixed(standardBonds.has(code) ? 100 : row[F.FN_COSTPRICE], 4),
      [F.FN_FTMARGIN]: isOption ? fixed(row[F.FN_QQ_MARGIN], 2) : hasMargin ? fixed(row[F.FN_FTMARGIN], 2) : '',
    };
  },

  // The file's numbers lie over those of the record, and the formatted fields over both. Five
  // places keep a price of 1e-5 as `0.00001`; with fewer it would read as zero.
  order: (row, { originOf }) => ({
    ...{ ...row, ...originOf(row[F.FN_INSTRKID]), ...numbersOf(row), [F.FN_ORDERTIME]: clockText(row[F.FN_ORDERTIME]) },
    [F.FN_ORDERPRICE]: fixed(row[F.FN_ORDERPRICE], 5),
    ...inCents(row, F.FN_MATCHAMT, F.FN_HS_CLEARFEE, F.FN_HS_CLEARAMT, F.FN_ACCRUED_INTR),
  }),

  // As for orders, but the price has three places and the match code is taken from the business
  // number.
  match: (row, { originOf }) => ({
    ...{ ...row, ...originOf(row[F.FN_INSTRKID]), ...numbersOf(row), [F.FN_MATCHTIME]: clockText(row[F.FN_MATCHTIME]) },
    ...{ [F.FN_MATCHPRICE]: fixed(row[F.FN_MATCHPRICE], 3), [F.FN_MATCHCODE]: row[F.FN_BUSINESS_ID] },
    ...inCents(row, F.FN_MATCHAMT),
  }),

  'credit.contract'(row, { today }) {
    const isSecurities = textOf(row[F.FN_CONTRACT_TYPE]) === contractType.securities;
    // Only borrowed shares owe a quantity; any other contract shows 0 here and keeps its debt in
    // money.
    const owed = isSecurities ? row[F.FN_UNREPAID_CONTRACT_QTY] : 0;
    const total = row[F.FN_TOTAL_UNREPAID_CONTRACT_AMT];
    const interest = numberOf(row[F.FN_UNREPAID_CONTRACT_INTEREST]) || 0;
    // Shares owed are valued at the last price plus interest: 300 × 10.5 + 0 = 3150. A missing
    // price or interest counts as 0, so the sum never becomes NaN through them.
    const worth = () => add(mul(numberOf(owed) || 0, numberOf(row[F.FN_LASTPRICE]) || 0), interest);
    // `today` is text, so the order date is compared as text too; a contract of today has 0 in
    // `td_unrepaid_contract_qty`. The total as it came moves to the two unrepaid amounts, since
    // its own field may be given the value worked out above.
    return {
      ...row,
      [F.FN_MATCHPRICE]: amount(row[F.FN_MATCHPRICE], 4),
      [F.FN_UNREPAID_CONTRACT_QTY]: owed,
      td_unrepaid_contract_qty: textOf(row[F.FN_ORDERDATE]) === today ? 0 : owed,
      ...{ [F.FN_UNREPAID_CONTRACT_AMT]: total, td_unrepaid_contract_amt: total },
      [F.FN_TOTAL_UNREPAID_CONTRACT_AMT]: amount(isSecurities ? worth() : total),
      [F.FN_MATCHAMT]: isSecurities ? 0 : row[F.FN_MATCHAMT],
      [F.FN_MATCHQTY]: isSecurities ? row[F.FN_MATCHQTY] : 0,
      [F.FN_CONTRACT_INTEREST]: amount(row[F.FN_CONTRACT_INTEREST]),
    };
  },

  algo(row) {
    if (!isAlgoInstr(row)) return undefined;
    const isT0 = row[F.FN_BSFLAG] === bsFlagConst.T0;
    // Gives the text that is shown for the status. The file wants a code, so `statusCodes` turns
    // it back below; a text it doesn't know becomes empty.
    const status = algoStatusText(row, (_dict, code) => instr_QXAlgo_status_props[code]?.text ?? '');
    const [bought, sold] = [F.FN_TD_BUY_MATCH_QTY, F.FN_TD_SELL_MATCH_QTY].map((field) => numberOf(row[field]) || 0);
    // Both sets are made for each row, because the one that doesn't apply still names the fields
    // to blank. Otherwise the copied record would show through: a T0 order would tell its
    // `matchqty` of 800.
    const ofT0 = {
      ...{ [F.FN_TD_BUY_MATCH_QTY]: fixed(bought, 0), [F.FN_TD_SELL_MATCH_QTY]: fixed(sold, 0) },
      [F.FN_EXPOSURE_QTY]: fixed(Math.abs(sub(sold, bought)), 0),
      [F.FN_BUY_AVG_PRICE]: fixed(row[F.FN_BUY_AVG_PRICE], 3),
      [F.FN_SELL_AVG_PRICE]: fixed(row[F.FN_SELL_AVG_PRICE], 3),
    };
    const ofOthers = {
      ...{ [F.FN_ORDERQTY]: row[F.FN_ORDERQTY], [F.FN_MATCHQTY]: row[F.FN_MATCHQTY] },
      ...{ [F.FN_MATCHAMT]: fixed(row[F.FN_MATCHAMT], 2) },
      [F.FN_AVG_MATCHPRIVE]: fixed(row[F.FN_AVG_MATCHPRIVE], 3),
    };
    return {
      ...{ ...row, ...numbersOf(row), algotype: row[F.FN_STRATEGY_ID] },
      [F.FN_ALGOSTATUS]: statusCodes.get(status) ?? '',
      [F.FN_MATCHQTY_INSTRQTY]: toFixed(calcRatio(row), 4),
      ...(isT0 ? { ...emptied(ofOthers), ...ofT0 } : { ...ofOthers, ...emptied(ofT0) }),
    };
  },
};

/** Of an instruction from a file; nothing for others. */
export function originIn(instr: TradeRow): TradeRow | undefined {
  // Spreading nothing adds nothing, so orders without a file keep their own fields.
  if (!instr[F.FN_INSTR_FILENAME]) return undefined;
  const numbers = [F.FN_LOCAL_GROUP_NO, F.FN_LOCAL_GROUP_NAME, F.FN_LOCAL_REPORT_NO];
  return {
    ...Object.fromEntries(numbers.map((field) => [field, instr[field]])),
    [F.FN_INSTR_FILENAME]: fileOf(instr).name || textOf(instr[F.FN_INSTR_FILENAME]),
  };
}

/**
 * From text back to code. Where two codes share a text, the later entry wins.
 */
const statusCodes = new Map(Object.entries(instr_QXAlgo_status_props).map(([code, { text }]) => [text, code]));

/**
 * Reads the record as it came, before other fields were laid over it. A missing amount stays
 * empty.
 */
const inCents = (row: TradeRow, ...fields: string[]) =>
  Object.fromEntries(fields.map((field) => [field, fixed(row[field], 2)]));
const emptied = (row: TradeRow) => Object.fromEntries(Object.keys(row).map((field) => [field, '']));
