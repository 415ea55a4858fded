/*
 * Turns match records into what a list shows of them: values by field, cell classes and tallies,
 * mostly chosen by the match type. `matchKinds` bundles values and classes into row kinds. Its
 * `agreed` kind also overlays fields that `termsOf` finds through the host, in the order and
 * instruction a match belongs to.
 */
import { formatPercent } from '../../core/common/format';
import { isRepurchaseBusinessType } from '../../core/common/trade/flags';
import { getPassthroughParameFromInstr, OriParamValue } from '../../core/common/trade/ori-param-value';
import { getBsflagColor, getBsflagName, getStkName } from '../../core/common/trade/record-display';
import { isRecord, numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { Dict } from '../../core/common/vocabulary/captions';
import { FixedIncomeType, match_type_const as type } from '../../core/common/vocabulary/codes';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import type { Measures } from '../../ui/common/grid/row-tally';
import {
  futuresSideClass,
  isSHFixIncomeClickMatch,
  isSZFixIncomeClickMatch,
  lendingTexts,
  type RowKind,
} from './instr-kinds';
import type { ValueOf } from './list-look';
import { orderPrice } from './list-orders';
import { fixedIncomePlatforms, type OrderKindHost } from './order-kinds';
import { accountValues, currencyWord } from './row-host';

// What lists show of a match, and how the matches of each business differ from those of shares.

export interface MatchKindHost extends OrderKindHost {
  /**
   * Undefined makes `termsOf` take the shared terms from the instruction instead.
   */
  order(kid: unknown): TradeRow | undefined;
  /** Who trades for the account on the platforms. */
  trader(projectid: unknown): TradeRow;
}

type Captions = Readonly<Record<string, string>>;
/**
 * As text, because the sets and the colour table below are keyed by strings and `Set.has` converts
 * nothing.
 */
const typeOf = (row: TradeRow) => textOf(row[F.FN_MATCHTYPE]);

export function matchValues(host: MatchKindHost): Readonly<Record<string, ValueOf>> {
  // The account's values are spread first, so an entry below wins where both have the same field.
  return {
    ...accountValues(host),
    [F.FN_MATCHTIME_S]: (row: TradeRow) => row[F.FN_MATCHTIME],
    [F.FN_STKNAME]: getStkName,
    [F.FN_BSFLAG_S]: (row: TradeRow) => getBsflagName(row, 'match'),
    [F.FN_EX_TRADE_MARKET]: (row: TradeRow) => (Dict.MarketCn as Captions)[textOf(row[F.FN_MARKET])] ?? '',
    [F.FN_MATCHPRICE_S]: (row: TradeRow) => row[F.FN_MATCHPRICE],
    [F.FN_MATCHAMT_S]: (row: TradeRow) => row[F.FN_MATCHAMT],
    [F.FN_MATCHTYPE_S]: (row: TradeRow) => (Dict.match_type as Captions)[typeOf(row)] ?? '',
    [F.FN_MATCHCODE]: (row: TradeRow) => row[F.FN_BUSINESS_ID],
  };
}

const matched = new Set<string>([type.match, type.cancelMatch, type.checkOrderMath]);
const discarded = new Set<string>([
  type.wasteOrder,
  type.cancelWasteOrder,
  type.bulkWasteOrder,
  type.cancelWasteOrder2,
]);

/** Other kinds count among all, and as neither. */
export const matchSums: Measures = {
  // True becomes 1 and false 0, so adding these up over the rows gives a count.
  match: (row) => Number(matched.has(typeOf(row))),
  discard: (row) => Number(discarded.has(typeOf(row))),
};

/**
 * Colour and tally are kept apart: `cancelMatch` is yellow here, though `matchSums` counts it
 * under `match`.
 */
const colors: Captions = {
  ...{ [type.confirmMatch]: 'green', [type.match]: 'green', [type.match2]: 'green', [type.match3]: 'green' },
  ...{ [type.checkOrderMath]: 'green', [type.tradeCancelDone]: 'green' },
  ...{ [type.cancelMatch]: 'yellow', [type.insideCancelOrder]: 'yellow' },
  ...{ [type.tradeWillCancel]: 'yellow', [type.tradeCancelConfirm]: 'yellow', [type.wasteOrder]: 'red' },
  ...{ [type.cancelWasteOrder]: 'red', [type.cancelWasteOrder2]: 'red' },
};

/** Colour and place of a cell in a list of matches. */
export function matchCellClass(field: string, row: TradeRow): string {
  switch (field) {
    case F.FN_MATCHPRICE_S:
      return 'white data';
    case F.FN_MATCHQTY:
    case F.FN_MATCHAMT_S:
      // The currency word is joined straight on to `data`, so it must bring its own leading space
      // to be a class of its own.
      return `yellow1 data${currencyWord(field, row)}`;
    case F.FN_EX_CONTRACT_ID:
    case F.FN_STKNAME:
      return 'yellow1 text-left';
    case F.FN_BSFLAG_S:
    case F.FN_REPUR_ENTRUST_BS:
      return `${getBsflagColor(row, 'match') || 'white'} text-left`;
    case F.FN_MATCHTYPE_S:
      // A type without an entry in the table is gray.
      return `${colors[typeOf(row)] ?? 'gray'} text-left`;
    case F.FN_EX_FT_BSFLAG:
    case F.FN_EX_TRADE_FLAG:
      return futuresSideClass(row, field);
    default:
      return 'white text-left';
  }
}

/**
 * `businessType` holds for the whole list and isn't read from the rows. In `agreed`, the result of
 * `termsOf` is spread after the lending texts and wins where both set a field.
 */
export function matchKinds(host: MatchKindHost, businessType = '') {
  const stock: RowKind = { values: matchValues(host), cellClass: matchCellClass };
  return {
    stock,
    /** Repos and trades of the platforms: what was agreed stands in their instruction and order. */
    agreed: { ...stock, adjust: (row) => ({ ...lendingTexts(row, host), ...termsOf(row, host, businessType) }) },
  } satisfies Record<string, RowKind>;
}

/**
 * Fields that `termsOf` copies unchanged from the order, or from the instruction if there is no
 * order.
 */
const shared = [
  ...[F.FN_BB_DAYS, F.FN_BB_MATCHDATE, F.FN_TRDRIVALINVESTOR, F.FN_REPUR_EX_OPPO_TRDRIVAL_TRADER],
  ...[F.FN_REPUR_EX_OPPO_TRDRIVAL_COMPANY, F.FN_REPUR_EX_INSTR_CBPCONFER_ID, F.FN_EXTRA_REMARK],
];

/**
 * Builds only the fields that change and leaves the match itself as it is. Later steps overwrite
 * earlier ones, so their order decides which source wins.
 */
function termsOf(row: TradeRow, host: MatchKindHost, businessType: string): TradeRow {
  const instr = host.instruction(row[F.FN_INSTRKID]);
  const order = host.order(row[F.FN_ORDERKID]);
  const isRepo = isRepurchaseBusinessType(businessType);
  const terms: TradeRow = { [F.FN_PATHTYPE]: isRepo ? host.dict('pathtype', textOf(row[F.FN_PATHTYPE])) : '' };
  const source = order ?? instr;
  if (source) {
    // An order's price goes through `orderPrice`, an instruction's is read as it stands. One that
    // gives no number is formatted as 0.
    const price = order ? orderPrice(order) : source[F.FN_INSTRPRICE];
    terms[F.FN_MATCHPRICE_S] = formatPercent(numberOf(price) || 0, 2);
    for (const field of shared) terms[field] = source[field];
    const investor = textOf(source[F.FN_REPUR_BOND_INVESTOR_TYPE]);
    terms[F.FN_REPUR_BOND_INVESTOR_TYPE] = host.dict('bond_investor_type', investor);
  }
  // Everything below reads the instruction. Without it, a match still keeps the terms found in its
  // order.
  if (!instr) return terms;
  if (!fixedIncomePlatforms.has(businessType)) {
    // For a repo the third argument is `false`, which `Object.assign` skips, so no trader is
    // looked up. The quantity comes last and can't be overwritten by the parameters before it.
    Object.assign(terms, getPassthroughParameFromInstr(instr), !isRepo && host.trader(row[F.FN_PROJECTID]), {
      [F.FN_REPUR_EX_INSTRQTY]: instr[F.FN_INSTRQTY],
    });
  }
  // Anything but a record becomes an empty object, so each lookup in it falls through to the match
  // or the instruction.
  const agreed = OriParamValue.getVal(row[F.FN_PARAMVALUE])['straightrptinfo'];
  const direct = isRecord(agreed) ? agreed : {};
  // `||` passes over empty text as well as missing values: with '' agreed and 'C5' in the match,
  // the number is 'C5'.
  const number = direct['contractno'] || row[F.FN_CONTRACTNO];
  // The match's own trader comes first and replaces the one copied with the shared fields; the
  // instruction's contact is the last resort.
  const trader = row[F.FN_REPUR_EX_OPPO_TRDRIVAL_TRADER] || instr[F.FN_REPUR_EX_OPPO_TRDRIVAL_TRADER];
  Object.assign(terms, {
    [F.FN_TARGETSEAT]: direct['targetseat'] || row[F.FN_TARGETSEAT] || instr[F.FN_TARGETSEAT],
    [F.FN_REPUR_EX_OPPO_TRDRIVAL_TRADER]: trader || instr[F.FN_CONTACTOR],
  });
  const taken = instr[F.FN_REPUR_CBPCONFER_ID] || instr[F.FN_CONTRACTNO];
  const isClick = textOf(instr[F.FN_FIXIDINCOME_TYPE]) === FixedIncomeType.click || isSHFixIncomeClickMatch(row);
  // A click trade shows its number as the entrust number alone. With `taken` 'Q7', that field gets
  // 'Q7' and the other two are blanked, whatever the match holds in them.
  if (isClick) {
    return { ...terms, [F.FN_REPUR_ENTRUST_NO]: taken, [F.FN_REPUR_CBPCONFER_ID]: '', [F.FN_CONTRACTNO]: '' };
  }
  // Otherwise the match's own numbers go before the instruction's. Where the test for the other
  // click trade is false, the spread adds nothing and `terms` keeps what it had.
  return {
    ...terms,
    ...(isSZFixIncomeClickMatch(row) && { [F.FN_REPUR_ENTRUST_NO]: instr[F.FN_EXEC_ID] }),
    [F.FN_CONTRACTNO]: number || instr[F.FN_CONTRACTNO],
    [F.FN_REPUR_CBPCONFER_ID]: row[F.FN_REPUR_CBPCONFER_ID] || taken,
    [F.FN_TARGET_SEC_UID]: instr[F.FN_TARGET_SEC_UID],
  };
}
