/*
 * Reads one account's orders or trades of the day from a counter in pages, and says how a grid
 * shows them. `atpPages` makes a function that takes a row offset and resolves to the rows, the
 * next offset and, where it is told, the total. `atpLooks` gives the columns, cell values and
 * classes for the same rows, reading them by the counter's own field names. The kind, orders or
 * matches, picks the question, the key fields, the columns and the values, so these have to be
 * changed together. The column table and `counterDayClass` know nothing of this counter's codes,
 * and the colours are handed in.
 */
import { formatMilliisecondToTime, formatQty } from '../../core/common/format';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { asset_path_type } from '../../core/common/vocabulary/codes/accounts';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import type { GridColumn } from '../../ui/common/grid/types';
import type { ListDescription } from './list';
import type { RowPage } from './paged-rows';
import { progressOf } from './progress';
import { accountValues, type RowHost } from './row-host';

// Today's orders and trades as the ATP counter has them: of one account, a hundred at a time. The counter has names and
// codes of its own for everything.

const PAGE = 100;
/** What the counter calls the two questions. */
export const atpQuestions = { orders: 400601, matches: 400602 } as const;
/**
 * A kind that is added to `atpQuestions` won't compile until `keys` and `counterDayColumns` have
 * it too. The comparisons with 'orders' below give no such warning: they would treat it as
 * matches.
 */
export type AtpKind = keyof typeof atpQuestions;

/**
 * Apart from `projectid` and `isOpen`, these fields go to the counter under the very names they
 * have here, so renaming one changes the request.
 */
export interface AtpAsked {
  readonly fundacct: string;
  /**
   * Isn't sent to the counter. It is put on the rows that come back, unless a row has a
   * `projectid` of its own.
   */
  readonly projectid: unknown;
  /** '' for all of them. */
  readonly market: string;
  readonly stkcode: string;
  /** The number of one order. */
  readonly entrust_no?: string;
  /** Only what can still be taken back. */
  readonly isOpen?: boolean;
}

/**
 * A refusal of the counter is an answer with an `errcode` other than 0, not a rejected promise.
 * `atpPages` turns it into an error.
 */
export type AskCounter = (
  funcid: number,
  params: TradeRow,
) => Promise<{ readonly errcode: number; readonly errmsg: string; readonly data: readonly TradeRow[] }>;

/** A row is known by what it tells of: another one may stand in its place when the list is read again. */
const keys: Readonly<Record<AtpKind, readonly string[]>> = {
  orders: ['fund_account_id', 'market_id', 'cl_ord_no'],
  matches: ['fund_account_id', 'account_id', 'exec_id', 'cl_ord_no', 'transact_time', 'order_id', 'security_id'],
};

/** Asks for the rows from a place on. */
export function atpPages(kind: AtpKind, { projectid, isOpen, ...asked }: AtpAsked, ask: AskCounter) {
  // Only a full page has a next one. With 250 rows the offsets are 0, 100 and 200, and the last
  // page brings 50 and ends the list. With exactly 200 the page at 200 is asked for as well and
  // comes back empty.
  return async (from = 0): Promise<RowPage<number>> => {
    // `asked` is spread after the empty `entrust_no`, so the number of an order replaces it. The
    // condition for open orders is sent with orders only: for matches the spread of `false` adds
    // nothing.
    const { errcode, errmsg, data } = await ask(PB_LBM.ATP_TRADE_STOCK_ORDER_TODAY, {
      ...{ businessid: atpQuestions[kind], pathtype: asset_path_type.ATP, entrust_no: '', ...asked },
      ...{ position_str: String(from), return_seq: 2 },
      ...(kind === 'orders' && { order_query_condition: isOpen ? 1 : 0 }),
    });
    // Has to come before the rows are used, or a refused question would look like an empty or a
    // short list.
    if (errcode) throw new Error(errmsg);
    // The total stands in the rows themselves, so an empty page can't tell it. It becomes NaN then
    // and is left out of the result.
    const total = Number(data[0]?.['total_num']);
    // `kid` is set after the row's own fields so that nothing from the counter replaces it. An
    // order 7 of account 88 in market 1 gets '88-1-7'. The order of the names in `keys` is part of
    // the key.
    return {
      rows: data.map((row) => ({ projectid, ...row, kid: keys[kind].map((name) => textOf(row[name])).join('-') })),
      next: data.length === PAGE ? from + PAGE : undefined,
      ...(Number.isFinite(total) && { total }),
    };
  };
}

/** Codes by their colours. */
export const codeColours = (table: Readonly<Record<string, readonly string[]>>) =>
  new Map(Object.entries(table).flatMap(([colour, codes]) => codes.map((code) => [code, colour] as const)));
/**
 * Spreading a string makes a code of each character, which works because the codes of sides have
 * one character. A code listed under two colours would get the later one.
 */
const ofSides = codeColours({
  green: [...'#%*24689EFIKLNORSY'],
  red: [...'1UV357BGHDP$'],
  yellow1: ['T'],
});
/**
 * Written out one by one, since some codes have two characters: spreading '13' would colour '1'
 * and '3' instead.
 */
const ofStates = codeColours({ green: ['2', '4', '0', '13'], yellow: ['10', '1', '3', '5', '12'], red: ['8'] });

/**
 * `more` is spread last, so it can also replace the title, label or width given before it.
 */
const column = (title: string, label: string, width: number, more: Partial<GridColumn> = {}): GridColumn => ({
  ...{ title, label, width, ...more },
});
/**
 * Both kinds hold these same column objects, right behind their time column. Changing one in place
 * would change it for orders and matches alike.
 */
const shared = [
  column(F.FN_FUNDNAME_PROJECTNAME, '产品/账户', 180),
  column(F.FN_EX_FUNDACCT, '资金账户', 110),
  column(F.FN_CLIENTID_S, '客户编号', 90),
  column(F.FN_STKCODE, '代码', 72),
  column(F.FN_STKNAME, '名称', 90),
  column(F.FN_BSFLAG_S, '买卖方向', 84),
] as const;
/** Other counters outside of the firm tell the same. */
export const counterDayColumns: Readonly<Record<AtpKind, readonly GridColumn[]>> = {
  orders: [
    column(F.FN_ORDERTIME_S, '委托时间', 104),
    ...shared,
    column(F.FN_ORDERPRICE, '委托价格', 80),
    column(F.FN_ORDERQTY, '委托数量', 84),
    column(F.FN_AVG_MATCHPRIVE, '成交均价', 80),
    column(F.FN_MATCHQTY, '成交数量', 84),
    column(F.FN_CANCELQTY, '撤单数量', 84),
    column(F.FN_MATCHAMT_S, '成交金额', 110),
    column(F.FN_MATCHQTY_ORDERQTY, '成交比例', 130, { dataType: 'number', isProgress: true }),
    column(F.FN_ORDERSTATUS_S, '委托状态', 84),
    column(F.FN_ORDERLOCALID, '本地委托号', 160),
  ],
  matches: [
    column(F.FN_MATCHTIME_S, '成交时间', 104),
    ...shared,
    column(F.FN_MATCHPRICE, '成交价格', 80),
    column(F.FN_MATCHQTY, '成交数量', 84),
    column(F.FN_MATCHAMT, '成交金额', 110),
    column(F.FN_MATCHTYPE_S, '成交类型', 84),
    column(F.FN_BUSINESS_ID, '业务编号', 90),
    column(F.FN_MATCHCODE, '成交编号', 110),
    column(F.FN_ORDERLOCALID, '本地委托号', 160),
  ],
};

/**
 * A new column of figures has to be named here too, or `counterDayClass` gives it the left-aligned
 * class of plain text.
 */
const numbers = new Set<string>([
  ...[F.FN_ORDERPRICE, F.FN_ORDERQTY, F.FN_AVG_MATCHPRIVE, F.FN_MATCHQTY, F.FN_CANCELQTY, F.FN_MATCHAMT_S],
  ...[F.FN_MATCHPRICE, F.FN_MATCHAMT],
]);

/**
 * Undefined stands for a code without a colour, and the cell turns gray.
 */
type ColourOf = (row: TradeRow) => string | undefined;

/**
 * The row is looked at only for the side and the state. For the other columns the field alone
 * decides.
 */
export function counterDayClass(sideOf: ColourOf, stateOf: ColourOf) {
  return (field: string, row: TradeRow): string => {
    if (numbers.has(field)) return 'white data';
    if (field === F.FN_STKNAME) return 'yellow1 text-left';
    if (field === F.FN_BSFLAG_S) return `${sideOf(row) ?? 'gray'} text-left`;
    if (field === F.FN_ORDERSTATUS_S) return `${stateOf(row) ?? 'gray'} text-left`;
    return 'white text-left';
  };
}

/** How the counter's rows are shown. */
export function atpLooks(
  kind: AtpKind,
  host: RowHost,
): Pick<ListDescription, 'columns' | 'values' | 'cellClass' | 'sort'> {
  // These helpers take the counter's field name and return a getter for a cell. Below, the key is
  // the grid's field and the argument is the counter's.
  const text = (field: string) => (row: TradeRow) => textOf(row[field]);
  const quantity = (field: string) => (row: TradeRow) => formatQty(row[field]);
  const time = (row: TradeRow) => formatMilliisecondToTime(textOf(row['transact_time']));
  // a code that nobody has named is shown as it is
  const named = (dictionary: string, field: string) => (row: TradeRow) =>
    host.dict(dictionary, textOf(row[field])) || textOf(row[field]);
  // The two kinds fill the same grid field from different sources: the matched quantity is
  // `cum_qty` of an order, but `last_qty` of a single trade.
  const ofKind =
    kind === 'orders'
      ? {
          ...{ [F.FN_ORDERTIME_S]: time, [F.FN_ORDERPRICE]: quantity('order_price') },
          ...{ [F.FN_ORDERQTY]: quantity('order_qty'), [F.FN_AVG_MATCHPRIVE]: quantity('exec_price') },
          ...{ [F.FN_MATCHQTY]: quantity('cum_qty'), [F.FN_CANCELQTY]: quantity('canceled_qty') },
          [F.FN_MATCHAMT_S]: quantity('order_cum_transaction_amt'),
          ...{
            // The filled quantity comes first, then the ordered one.
            [F.FN_MATCHQTY_ORDERQTY]: (row: TradeRow) => progressOf(row['cum_qty'], row['order_qty']),
            [F.FN_ORDERSTATUS_S]: named('203601', 'ord_status'),
          },
        }
      : {
          ...{
            [F.FN_MATCHTIME_S]: time,
            [F.FN_MATCHPRICE]: quantity('last_px'),
            [F.FN_MATCHQTY]: quantity('last_qty'),
          },
          // `in` asks whether the field is there, not whether it has a value. A row with an empty
          // or zero `cny_net_total_value_trade` still shows that one and doesn't fall back on
          // `total_value_traded`.
          [F.FN_MATCHAMT]: (row: TradeRow) =>
            formatQty(
              'cny_net_total_value_trade' in row ? row['cny_net_total_value_trade'] : row['total_value_traded'],
            ),
          ...{ [F.FN_MATCHTYPE_S]: named('203602', 'exec_type'), [F.FN_BUSINESS_ID]: text('last_index') },
          [F.FN_MATCHCODE]: text('exec_id'),
        };
  // `ofKind` is spread last, so it would win over a shared value of the same field. The colours
  // are looked up by the raw codes in `side` and `ord_status`, not by the names shown, so a
  // changed caption keeps its colour. Matches have no state column, and the second lookup isn't
  // called for them.
  return {
    columns: counterDayColumns[kind],
    values: {
      [F.FN_FUNDNAME_PROJECTNAME]: accountValues(host)[F.FN_FUNDNAME_PROJECTNAME]!,
      ...{ [F.FN_EX_FUNDACCT]: text('fund_account_id'), [F.FN_CLIENTID_S]: text('cust_id') },
      ...{ [F.FN_STKCODE]: text('security_id'), [F.FN_STKNAME]: text('security_symbol') },
      ...{ [F.FN_BSFLAG_S]: named('203600', 'side'), [F.FN_ORDERLOCALID]: text('cl_ord_no') },
      ...ofKind,
    },
    cellClass: counterDayClass(
      (row) => ofSides.get(textOf(row['side'])),
      (row) => ofStates.get(textOf(row['ord_status'])),
    ),
    // as the counter tells them
    sort: [],
  };
}
