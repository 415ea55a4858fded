/*
 * Fetches an account's orders or trades of today from the HTS counter and says how they are shown.
 * htsPages puts the question together once and returns a function that goes on from the place
 * where the last page ended. htsLooks maps the counter's field names to the shared columns and
 * adds names and colours. The kind, orders or matches, selects the question, the row keys and the
 * cells alike.
 */
import {
  type Ask,
  type AskPage,
  type AtpKind,
  accountValues,
  answerRows,
  codeColours,
  counterDayClass,
  counterDayColumns,
  counterFunction,
  counterParams,
  PBDicts as F,
  formatQty,
  type KeptAccount,
  type ListDescription,
  marketType,
  progressOf,
  type RowHost,
  type TradeRow,
  textOf,
} from '@ob/trade';

// Today's orders and trades as the HTS counter has them.

const PAGE = 200;
/** What the counter calls the two questions. */
export const htsQuestions = { orders: 611002, matches: 611003 } as const;

export interface HtsAsked {
  /**
   * Sent only together with stkcode; without a code neither goes.
   */
  readonly market: string;
  readonly stkcode: string;
  readonly entrust_no: string;
  /**
   * Matters for orders alone, where it goes as type 1 or 0; a question for matches has no type.
   */
  readonly isOpen: boolean;
  /** The market that was chosen, whatever the security's is. */
  readonly chosen: string;
}

/**
 * Fields that make up a row's kid, joined by dashes: a match with browindex 17, market 1 and
 * stockcode 600000 gets 17-1-600000.
 */
const keys: Readonly<Record<AtpKind, readonly string[]>> = {
  orders: ['sbwth', 'market', 'stockcode', 'orderid'],
  matches: ['browindex', 'market', 'stockcode'],
};

/** Asks for the rows behind a place. */
export function htsPages(kind: AtpKind, account: KeptAccount, asked: HtsAsked, ask: Ask): AskPage<number | string> {
  // chosen alone decides jys: marketType.sz goes as SZ, another market as SH, and an empty choice
  // stays empty.
  const { market, stkcode, entrust_no: wth, isOpen, chosen } = asked;
  const { projectid, fundacct } = account;
  const question = {
    businessid: htsQuestions[kind],
    about: stkcode ? { market, stkcode } : {},
    counters: {
      ...(kind === 'orders' && { type: isOpen ? '1' : '0' }),
      jys: chosen && (chosen === marketType.sz ? 'SZ' : 'SH'),
      wth,
    },
  };
  // from is the browindex of the last row so far, or 0 at the start, and goes to the counter as
  // text.
  return async (from = 0) => {
    const page = { position_str: String(from), request_num: PAGE };
    // The ! presumes an account whose counter has a function for such questions.
    const data = answerRows(await ask(counterFunction(account)!, counterParams(account, { ...question, page })));
    const rows = data.map((row) => ({
      ...{ ...row, projectid, fundacct },
      kid: keys[kind].map((name) => textOf(row[name])).join('-'),
    }));
    // Fewer than 200 rows mean that nothing follows. If exactly 200 are all there are, the next
    // request finds an empty page and ends it.
    if (data.length < PAGE) return { rows };
    // A full page goes on behind its last row. Without a browindex there is no place to go on
    // from, so the rows come with a note that more may exist.
    const next = textOf(data.at(-1)?.['browindex']);
    return next ? { rows, next } : { rows, note: '柜台未说明其后是否还有记录，可能不完整' };
  };
}

/**
 * Keyed by the codes of entrusttype, as text. A code that isn't listed gets no colour from here.
 */
const ofSides = codeColours({
  green: ['2', '13', '30', '43', '56', '58', '60', '62', '64', '66', '68', '71', '72', '79', '179'],
  red: [
    ...['1', '3', '4', '5', '11', '12', '14', '15', '29', '41', '42', '45', '46', '55', '57', '59', '61', '63', '65'],
    ...['67', '78', '138', '178', '212'],
  ],
  yellow1: ['T', '47', '48', '70', '73'],
});

/** States of orders, as most counters call them. */
export const statusColours = codeColours({
  green: [...'2368SUVZG'],
  yellow: [...'457ETC'],
  red: [...'D9FJ'],
});

/** How the counter's rows are shown. */
export function htsLooks(
  kind: AtpKind,
  host: RowHost,
): Pick<ListDescription, 'columns' | 'values' | 'cellClass' | 'sort'> {
  const text = (field: string) => (row: TradeRow) => textOf(row[field]);
  const quantity = (field: string) => (row: TradeRow) => formatQty(row[field]);
  // Falls back to the bare code when the host's dictionary has no name for it.
  const named = (dictionary: string, field: string) => (row: TradeRow) =>
    host.dict(dictionary, textOf(row[field])) || textOf(row[field]);
  const { [F.FN_FUNDNAME_PROJECTNAME]: name, [F.FN_EX_FUNDACCT]: account } = accountValues(host);
  // Spread last into the values below, so a cell of the kind would win over a common one with the
  // same title.
  const ofKind: ListDescription['values'] =
    kind === 'orders'
      ? {
          ...{ [F.FN_ORDERTIME_S]: text('entrusttime'), [F.FN_ORDERPRICE]: quantity('orderprice') },
          ...{ [F.FN_ORDERQTY]: quantity('orderqty'), [F.FN_AVG_MATCHPRIVE]: quantity('matchprice') },
          ...{ [F.FN_MATCHQTY]: quantity('matchqty'), [F.FN_CANCELQTY]: quantity('withdrawqty') },
          [F.FN_MATCHAMT_S]: quantity('matchamt'),
          [F.FN_MATCHQTY_ORDERQTY]: (row) => progressOf(row['matchqty'], row['orderqty']),
          [F.FN_ORDERSTATUS_S]: named('203651', 'orderstatus'),
        }
      : {
          ...{ [F.FN_MATCHTIME_S]: text('matchtime'), [F.FN_MATCHPRICE]: quantity('matchprice') },
          ...{ [F.FN_MATCHQTY]: quantity('matchqty'), [F.FN_MATCHAMT]: quantity('matchamt') },
          ...{ [F.FN_BUSINESS_ID]: text('reportserialno'), [F.FN_MATCHCODE]: text('matchserialno') },
        };
  return {
    columns: [
      // this counter doesn't say of which kind a trade is
      ...counterDayColumns[kind].filter(({ title }) => title !== F.FN_MATCHTYPE_S),
      { title: F.FN_BATCH_CL_ORD_NO, label: '批量委托号', width: 110 },
    ],
    values: {
      ...{ [F.FN_FUNDNAME_PROJECTNAME]: name!, [F.FN_EX_FUNDACCT]: account!, [F.FN_CLIENTID_S]: text('accountid') },
      ...{ [F.FN_STKCODE]: text('stockcode'), [F.FN_STKNAME]: text('stockname') },
      ...{ [F.FN_BSFLAG_S]: named('203650', 'entrusttype'), [F.FN_ORDERLOCALID]: text('orderid') },
      ...{ [F.FN_BATCH_CL_ORD_NO]: text('batchno'), ...ofKind },
    },
    cellClass: counterDayClass(
      (row) => ofSides.get(textOf(row['entrusttype'])),
      (row) => statusColours.get(textOf(row['orderstatus'])),
    ),
    // as the counter tells them
    sort: [],
  };
}
