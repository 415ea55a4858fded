/*
 * Adapts the rows of instructions to each business, from bonds and repos to lending, repayments,
 * pledges and futures. A page's business is first turned into a kind, and the kind then supplies
 * the values, the cell classes and, for all but shares, an adjust step. Such a step doesn't change
 * the row it gets: it returns fields to be laid over it, and {} where nothing differs. Most steps
 * tell their cases apart by F.FN_BSFLAG, so that code must still be in the row when they run. Some
 * steps are exported for use outside the kinds.
 */
import { getEndDate, getExpireYearRate, getPostponeFlag, getPreendYearRate } from '../../backend/common/bond-fields';
import { formatTimeOfDay } from '../../core/common/date';
import { mul } from '../../core/common/decimal';
import { formartDate, formatPercent } from '../../core/common/format';
import { isFixedIncomeFlag } from '../../core/common/trade/flags';
import { getBuySellAndDirection } from '../../core/common/trade/futures';
import { OriParamValue } from '../../core/common/trade/ori-param-value';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { captionText, Dict } from '../../core/common/vocabulary/captions';
import {
  BusinessCatalog,
  FixedIncomeType,
  MatchExcuteStatus,
  marketType,
  PriceMode,
  PriceType,
} from '../../core/common/vocabulary/codes';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { BusinessType, bsFlagConst as flag } from '../../core/common/vocabulary/trade-types';
import type { ColumnStyles } from '../../ui/common/grid/types';
import { instrCellClass, instrColor, instrValues } from './instr-rows';
import type { ValueOf } from './list-look';
import type { RowHost } from './row-host';

// How the rows of each business differ from those of shares. A kind is a part of a list's description:
// `{ ...todayInstructions(host), ...instrKinds(host).fixedIncome, name, columns }`.

export interface RowKind {
  readonly values: Readonly<Record<string, ValueOf>>;
  /** What follows from several fields at once: the fields that change. */
  adjust?(view: TradeRow): TradeRow;
  cellClass(field: string, view: TradeRow): string;
  readonly widths?: ColumnStyles;
}

type Captions = Readonly<Record<string, string>>;
const flagOf = (row: TradeRow) => textOf(row[F.FN_BSFLAG]);
/**
 * The set is built once for each test, not once for each row.
 */
const oneOf = (...flags: readonly string[]) => {
  const known = new Set(flags);
  return (row: TradeRow) => known.has(flagOf(row));
};
/**
 * Fields must be present with '' to blank a cell: laid over a row, a field that is merely absent
 * would let the old value through.
 */
const empty = (...fields: readonly string[]): TradeRow => Object.fromEntries(fields.map((field) => [field, '']));

/**
 * instrKindOf doesn't return 'universal'; who wants it has to pick it from the record by name.
 */
export type InstrKind =
  | 'stock'
  | 'blockTrade'
  | 'fixedIncome'
  | 'quoteRepo'
  | 'repurchase'
  | 'bondLending'
  | 'fileOrder'
  | 'futures'
  | 'universal';

const t = BusinessType;
/**
 * Types that aren't here are decided by the catalog in instrKindOf.
 */
const kindsOfTypes: Readonly<Record<string, InstrKind>> = {
  ...{ [t.block_trade]: 'blockTrade', [t.preferred_stock_assign]: 'blockTrade', [t.fileorder]: 'fileOrder' },
  ...{ [t.sh_fixedincome]: 'fixedIncome', [t.sz_fixedincome]: 'fixedIncome', [t.bj_fixedincome]: 'fixedIncome' },
  ...{ fixed: 'fixedIncome', fileFixedIncome: 'fixedIncome', [t.quote_repo]: 'quoteRepo' },
  ...{ [t.sh_repurchase]: 'repurchase', [t.sz_repurchase]: 'repurchase', [t.repurchase]: 'repurchase' },
  ...{ [t.repurchase_instr_import]: 'repurchase', [t.sz_bond_lending]: 'bondLending' },
};

/** The kind of a page's rows. Its business says more than the part of the trade that it belongs to. */
export function instrKindOf(businessCatalog: string, businessType: string): InstrKind {
  // The type is asked first: quote_repo gives 'quoteRepo' even in the futures catalog. An unlisted
  // type gives 'futures' there and 'stock' in any other catalog.
  return kindsOfTypes[businessType] ?? (businessCatalog === BusinessCatalog.futures ? 'futures' : 'stock');
}

/**
 * All kinds share one set of values made for this host; they differ in what they adjust, in their
 * classes and, for lending, in widths.
 */
export function instrKinds(host: RowHost): Readonly<Record<InstrKind, RowKind>> {
  const values = instrValues(host);
  const stock: RowKind = { values, cellClass: instrCellClass };
  return {
    stock,
    blockTrade: { ...stock, adjust: adjustBlockTrade },
    fixedIncome: { ...stock, adjust: (row) => adjustFixedIncome(row, host) },
    quoteRepo: { ...stock, adjust: adjustQuoteRepo },
    repurchase: { ...stock, adjust: adjustRepurchase },
    bondLending: { ...stock, adjust: (row) => adjustBondLending(row, host), widths: lendingWidths },
    fileOrder: {
      values,
      // Both steps look at the same flag and return {} for those they don't know, so other orders
      // of a file pass unchanged. Were a flag known to both, the bond fields would win.
      adjust: (row) => ({ ...adjustRepayment(row), ...adjustBonds(row) }),
      cellClass: fileOrderCellClass,
    },
    futures: { values, adjust: adjustFutures, cellClass: futuresCellClass },
    universal: {
      ...stock,
      adjust: (row) => ({ [F.FN_BSFLAG_S]: getBuySellAndDirection(flagOf(row)).buysell }),
    },
  };
}

// Bonds that are traded by agreement

const isIntent = oneOf(flag.YXB, flag.YXS, flag.DJB, flag.DJS);

/**
 * For a click, the contract number moves to the entrust number's column. It is read from the
 * untouched row, so blanking its old place in the same object loses nothing. Where a condition is
 * false, the spread adds no fields.
 */
function adjustBlockTrade(row: TradeRow): TradeRow {
  const isClick = textOf(row[F.FN_FIXIDINCOME_TYPE]) === FixedIncomeType.click;
  return {
    ...(isClick && { [F.FN_REPUR_ENTRUST_NO]: row[F.FN_CONTRACTNO], [F.FN_CONTRACTNO]: '' }),
    ...(isIntent(row) && empty(F.FN_CONTACTOR)),
  };
}

/** Somebody's quote was taken by a click, on the platform of this market. */
function isClickMatch(row: TradeRow, market: string): boolean {
  const isClick = textOf(row[F.FN_FIXIDINCOME_TYPE]) === FixedIncomeType.click;
  return textOf(row[F.FN_MARKET]) === market && isFixedIncomeFlag(flagOf(row)) && isClick;
}
export const isSHFixIncomeClickMatch = (row: TradeRow) => isClickMatch(row, marketType.sh);
export const isSZFixIncomeClickMatch = (row: TradeRow) => isClickMatch(row, marketType.sz);

function adjustFixedIncome(row: TradeRow, host: RowHost): TradeRow {
  // In Shanghai the number is moved, so its old field and the contract number are blanked; in
  // Shenzhen it is copied from the execution id and nothing is blanked. For other rows this is
  // false, which spreads to nothing.
  const number = isSHFixIncomeClickMatch(row)
    ? {
        [F.FN_REPUR_ENTRUST_NO]: row[F.FN_REPUR_CBPCONFER_ID],
        ...empty(F.FN_REPUR_CBPCONFER_ID, F.FN_CONTRACTNO),
      }
    : isSZFixIncomeClickMatch(row) && { [F.FN_REPUR_ENTRUST_NO]: row[F.FN_EXEC_ID] };
  return { ...number, ...settlementOf(row, host) };
}

/** How and when a trade of the platforms is settled. */
export function settlementOf(row: TradeRow, { dict }: RowHost): TradeRow {
  // Other trades keep whatever settlement texts they have.
  if (!isFixedIncomeFlag(flagOf(row))) return {};
  // One code is looked up in two dictionaries, once for the way of settling and once for its
  // speed.
  const type = textOf(row[F.FN_SETTLE_TYPE]);
  return { [F.FN_SETTLE_TYPE_S]: dict('settle_type', type), [F.FN_SETTLE_PERIOD_S]: dict('bond_clear_speed', type) };
}

// Repos and lending

const percent = (rate: unknown, decimals: number) => (rate ? formatPercent(numberOf(rate), decimals) : '');

/**
 * Unlike the other steps this one returns the whole row, with the unpacked parameters over it.
 * These win over fields of the same name, and the security's code and name are then taken from
 * their lower-case fields.
 */
function adjustQuoteRepo(view: TradeRow): TradeRow {
  const row = { ...view, ...OriParamValue.getVal(view[F.FN_ORI_PARAM_VALUE_INSTR_STK]) };
  // '1' reads 是, '0' reads 否, and anything else '-'.
  const postponed = textOf(getPostponeFlag(row));
  // 0 or NaN leaves end_date empty, so that no date is made up from a missing one.
  const end = numberOf(getEndDate(row));
  return {
    ...row,
    ...{ [F.FN_STKCODE]: row['stkcode'], [F.FN_STKNAME]: row['stkname'] },
    instrdatetime: `${formartDate(textOf(row['directdate']))} ${formatTimeOfDay(textOf(row['directtime']), false)}`,
    expire_year_rate: formatPercent(numberOf(getExpireYearRate(row)), 2),
    preend_year_rate: formatPercent(numberOf(getPreendYearRate(row)), 2),
    postpone_flag: { 1: '是', 0: '否' }[postponed] ?? '-',
    end_date: end ? formartDate(String(end)) : '',
  };
}

/**
 * The unpacked parameters are spread first and the computed texts after them; the other way round,
 * raw codes would replace the captions. The price falls back to the instruction's own and stays ''
 * if neither is there, while interest and days fall back to 0.
 */
function adjustRepurchase(view: TradeRow): TradeRow {
  const own = OriParamValue.getVal(view[F.FN_ORI_PARAM_VALUE_INSTR_STK], OriParamValue.Module.Repurchase);
  const row = { ...view, ...own };
  // The code has to be read before its field is given the caption. Shenzhen's own captions are
  // tried first, then the common ones, and an unknown code gives ''.
  const declared = textOf(row[F.FN_REPUR_EX_ENTRUST_PROP_INSTR]);
  const isShenzhen = textOf(row[F.FN_MARKET]) === marketType.sz;
  return {
    ...own,
    [F.FN_REPUR_EX_ENTRUST_PROP_INSTR]:
      (isShenzhen && Dict.entrustPropQueryCnSZ[declared]) || (Dict.entrustPropQueryCn[declared] ?? ''),
    [F.FN_REPUR_EX_PRICE]: percent(row[F.FN_REPUR_EX_PRICE] || row[F.FN_INSTRPRICE], 3),
    [F.FN_REPUR_ENTRUST_BS]: captionText(Dict.buybackDirection, flagOf(row)),
    [F.FN_REPUR_EX_INTEREST]: row[F.FN_REPUR_EX_INTEREST] || 0,
    [F.FN_REPUR_EX_BUY_BACK_DAYS]: row[F.FN_REPUR_EX_BUY_BACK_DAYS] || 0,
    [F.FN_STOCK_PROPERTY]: captionText(Dict.stockPropertyCn, row[F.FN_STOCK_PROPERTY_CY]),
    ...(textOf(row[F.FN_MARKET]) === marketType.sh && empty(F.FN_REPUR_EX_TARGETSEAT)),
  };
}

const isRenewal = oneOf(flag.ZQJRDQXZSB, flag.ZQJRDQXZQR, flag.ZQJRDQXZJJ);

/** Of instructions and orders. */
export function lendingTexts(row: TradeRow, { dict }: RowHost): TradeRow {
  // An unknown flag is shown as the code itself. The investor type is replaced by its name in the
  // same field, and only renewals get a text for the status.
  return {
    [F.FN_REPUR_ENTRUST_BS]: captionText(Dict.lendingDirection, flagOf(row)),
    [F.FN_REPUR_EX_ENTRUST_PROP_INSTR]: Dict.TradeBSFlag[flagOf(row)]?.text ?? flagOf(row),
    [F.FN_REPUR_BOND_INVESTOR_TYPE]: dict('bond_investor_type', textOf(row[F.FN_REPUR_BOND_INVESTOR_TYPE])),
    [F.FN_REPUR_EX_BPRSRCSTATUS_INSTR]: isRenewal(row) ? captionText(Dict.bprsrcStatusCn, '0') : '',
  };
}

/**
 * Without a total, the amount is the face value times the quantity: 500 bonds give 50000. Progress
 * knows no steps between, just 100 when the match is complete and 0 before.
 */
function adjustBondLending(row: TradeRow, host: RowHost): TradeRow {
  const isDone = textOf(row[F.FN_MATCHEXECUTESTATUS2]) === MatchExcuteStatus.complete;
  return {
    ...lendingTexts(row, host),
    [F.FN_INSTRPRICE]: formatPercent(numberOf(row[F.FN_INSTRPRICE]) || 0),
    [F.FN_TOTAL_TICKETPRICE]: row[F.FN_TOTAL_TICKETPRICE] || mul(FACE_VALUE, numberOf(row[F.FN_INSTRQTY]) || 0),
    // told once the loan is agreed on
    [F.FN_SETTL_CURR_AMT]: row[F.FN_SETTL_CURR_AMT] || '',
    [F.FN_EX_NO_EXEC_COUNT]: row[F.FN_INSTRQTY],
    [F.FN_MATCHQTY_INSTRQTY]: isDone ? 100 : 0,
  };
}

const width = (pixels: number) => ({ width: pixels, minWidth: pixels });
export const lendingWidths: ColumnStyles = {
  ...{ [F.FN_TOTAL_TICKETPRICE]: width(100), [F.FN_BB_DAYS]: width(105), [F.FN_SETTL_CURR_AMT]: width(140) },
  ...{ [F.FN_REPUR_EX_BPRSRCSTATUS_INSTR]: width(140), [F.FN_TRDRIVALINVESTOR]: width(128) },
  ...{ [F.FN_REPUR_BOND_INVESTOR_TYPE]: width(128), [F.FN_EX_FLOWPOINT_S]: width(128) },
};

// What is no trade at a price

const isRepayment = oneOf(flag.XJHK, flag.XQHQ, flag.DBPHR, flag.DBPHC, flag.ZXXQHQ);
/**
 * This flag and the two below are also among the repayments. The remaining two there, DBPHR and
 * DBPHC, lose only the price mode, the price type and the scheme.
 */
const isCash = oneOf(flag.XJHK);
const isInKind = oneOf(flag.XQHQ, flag.ZXXQHQ);

/** How many an instruction is for, and how much money. Who pays a loan back names that in the place of a quantity. */
export const quantityOfInstr = (row: TradeRow): number => (isCash(row) ? 0 : numberOf(row[F.FN_INSTRQTY]) || 0);
/**
 * A cash repayment with 5000 in F.FN_INSTRQTY and no amount is for 5000 in money and a quantity of
 * 0. With any other flag the same row has a quantity of 5000 and an amount of 0.
 */
export const amountOfInstr = (row: TradeRow): number =>
  numberOf(row[F.FN_INSTRAMT]) || (isCash(row) && numberOf(row[F.FN_INSTRQTY])) || 0;

/** Credits that are paid back, in money or in shares. */
export function adjustRepayment(row: TradeRow): TradeRow {
  // Callers may pass any row: what isn't a repayment comes back as {}. For cash, the amount is
  // worked out from the untouched row, although the quantity it may come from is blanked beside
  // it.
  if (!isRepayment(row)) return {};
  return {
    ...empty(F.FN_EX_PRICEMODE_S, F.FN_EX_PRICETYPE_S, F.FN_SCHEMEID, F.FN_SCHEMENAME),
    ...(isCash(row) && {
      ...empty(F.FN_INSTRPRICE, F.FN_INSTRQTY, F.FN_ORDERQTY, F.FN_MATCHQTY, F.FN_STKCODE),
      [F.FN_INSTRAMT]: amountOfInstr(row),
    }),
    ...(isInKind(row) && empty(F.FN_INSTRPRICE, F.FN_MATCHAMT)),
  };
}

const isPledge = oneOf(flag.ZQRZ, flag.ZQCZ);
const isPut = oneOf(flag.ZQHS, flag.ZQZG, flag.ZQHSCX);
/** Of a bond, in money. */
const FACE_VALUE = 100;

/** Bonds that are pledged, sold back or turned into shares. */
export function adjustBonds(row: TradeRow): TradeRow {
  const texts = empty(F.FN_EX_PRICEMODE_S, F.FN_EX_PRICETYPE_S);
  if (isPut(row)) return { ...texts, [F.FN_INSTRFROZEN_BAL]: 0 };
  if (!isPledge(row)) return {};
  // 30 matched bonds make 3000. Both the amount and its text field get it, so that they can't
  // disagree.
  const amount = mul(FACE_VALUE, numberOf(row[F.FN_MATCHQTY]) || 0);
  return { ...texts, [F.FN_INSTRPRICE]: 0, [F.FN_MATCHAMT]: amount, [F.FN_MATCHAMT_S]: amount };
}

/** Orders of pledges have no price either. */
export function changeDataByBond(row: TradeRow): TradeRow {
  // As in adjustBonds, but an order keeps its price in another field, and bonds sold back or
  // converted are left alone here.
  if (!isPledge(row)) return {};
  const amount = mul(FACE_VALUE, numberOf(row[F.FN_MATCHQTY]) || 0);
  return { [F.FN_ORDERPRICE_S]: 0, [F.FN_MATCHAMT]: amount, [F.FN_MATCHAMT_S]: amount };
}

// Futures

const marketPrices: Captions = {
  [marketType.DCE]: PriceType.PriceTypeDCE,
  [marketType.ZCE]: PriceType.PriceTypeZCE,
  [marketType.CFFX]: PriceType.FtPriceTypeCFFX1,
};

function adjustFutures(row: TradeRow): TradeRow {
  const { buysell, direction } = getBuySellAndDirection(flagOf(row));
  const mode = textOf(row[F.FN_PRICEMODE]);
  const isAtMarket = mode === PriceMode.MARKET_PRICE;
  // At market price the exchange decides the type; a market without an entry falls back to the
  // type in the row. The limit mode shows no type at all.
  const type = (isAtMarket && marketPrices[textOf(row[F.FN_MARKET])]) || row[F.FN_PRICETYPE];
  return {
    ...{ [F.FN_EX_CONTRACT_ID]: row[F.FN_STKCODE], [F.FN_EX_CONTRACT_NAME]: row[F.FN_STKNAME] },
    ...{ [F.FN_BSFLAG_S]: buysell, [F.FN_EX_FT_BSFLAG]: buysell, [F.FN_EX_TRADE_FLAG]: direction },
    [F.FN_HEDGEFLAG_S]: captionText(Dict.ftHedgeFlagToCn, row[F.FN_HEDGEFLAG]),
    [F.FN_EX_PRICETYPE_S]: mode === PriceMode.LIMIT_PRICE ? '' : captionText(Dict.price_type, type),
    ...(isAtMarket && { [F.FN_INSTRPRICE]: 0 }),
  };
}

/** Buying and opening are red, selling and closing green. */
export function futuresSideClass(row: TradeRow, field: string): string {
  // The field chooses what is judged: the trade flag by opening, any other by buying. Opening a
  // short position is thus red in one column and green in the other. Whatever is neither 开仓 nor 买入
  // is green.
  const { buysell, direction } = getBuySellAndDirection(flagOf(row));
  const isRed = field === F.FN_EX_TRADE_FLAG ? direction === '开仓' : buysell === '买入';
  return `${isRed ? 'red' : 'green'} text-left`;
}

/**
 * The side columns are settled first; what futures don't treat specially goes on to the common
 * classes.
 */
function futuresCellClass(field: string, row: TradeRow): string {
  const isSide = field === F.FN_EX_TRADE_FLAG || field === F.FN_EX_FT_BSFLAG || field === F.FN_BSFLAG_S;
  if (isSide) return futuresSideClass(row, field);
  return field === F.FN_EX_CONTRACT_ID ? 'yellow1 text-left' : instrCellClass(field, row);
}

/**
 * These are set like numbers in file orders; any other field is aligned left, quantities and
 * prices too.
 */
const numbersOfFiles = new Set<string>([
  ...[F.FN_ORDERSNO, F.FN_ORDERLOCALID, F.FN_DIRECTTIME, F.FN_DIRECTTIME_S],
  ...[F.FN_MATCHQTY_INSTRQTY, F.FN_MATCHQTY_ORDERQTY],
]);

function fileOrderCellClass(field: string, row: TradeRow): string {
  return `${instrColor(field, row)} ${numbersOfFiles.has(field) ? 'data' : 'text-left'}`;
}
