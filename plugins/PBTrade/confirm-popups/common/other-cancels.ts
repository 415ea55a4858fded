/*
 * Describes the tables for things that exist already: baskets, fund instructions, instruction
 * lists, algorithms and a counter's own orders. Most lean on stockCancel, either by copying its
 * columns or by calling its dataForRow and then replacing single fields of the view. The counter
 * table stands apart, because its rows use other field names and have to be translated first. A
 * change to the view or columns of stockCancel therefore reaches the basket, fund and instruction
 * tables too.
 */
import { bsFlagConst, Dict, PBDicts as F, LangUtil, numberOf, progressOf, sub, type TradeRow, textOf } from '@ob/trade';
import type { PopupLooks } from './popup-config';
import { accountNames, cellClass, sideText } from './row-values';
import { stockCancel } from './stock-cancel';

// What is there already, where it shows other things than instructions in single securities.

const { Lang } = LangUtil;
/**
 * Flags shared by the tables in this module that do not start from stockCancel's own settings.
 */
const placed = { hasPriceParam: false, hasRemark: false, hasRemind: true } as const;
/**
 * What is not yet matched: 1000 ordered and 350 matched leave 650. A missing quantity on either
 * side counts as 0.
 */
const open = (row: TradeRow) => sub(numberOf(row[F.FN_INSTRQTY]) || 0, numberOf(row[F.FN_MATCHQTY]) || 0);

/** Baskets begin closed, and have one shareholder card. */
export const basketCancel: PopupLooks = {
  ...stockCancel,
  columns: stockCancel.columns
    .filter(({ title }) => title !== F.FN_SECUID)
    .map((column) => ({
      ...column,
      ...(column.isAllExpand === undefined ? {} : { isAllExpand: 0 as const }),
      ...(column.title === F.FN_CANCELQTY ? { upimportantrefs: true } : {}),
    })),
};

/** What a fund is given back in shares; all else is an amount. */
const inShares = new Set<string>([
  ...[bsFlagConst.JJSH, bsFlagConst.JJZH, bsFlagConst.YYSH, bsFlagConst.YYSHQX, bsFlagConst.FEQS],
]);

/**
 * Shares and amount have a column each, and a row fills only one of them. The amount travels under
 * FN_REDEEM_AVL, the key that fundRedemption uses for redeemable shares, so the meaning of this
 * key depends on the table.
 */
export const fundCancel: PopupLooks = {
  ...{ ...placed, flatten: true },
  columns: [
    { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', minWidth: 150 },
    { title: F.FN_STKCODE, label: Lang('代码'), sortable: true, width: 80 },
    { title: F.FN_STKNAME, label: Lang('名称'), sortable: true, width: 130 },
    { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), sortMapping: F.FN_BSFLAG, width: 84 },
    { title: F.FN_REDEEM_NUM, label: '赎回数量', dataType: 'number', width: 110 },
    { title: F.FN_REDEEM_AVL, label: '金额', dataType: 'money', width: 120 },
    { title: F.FN_CANCELQTY, label: '可撤数量', dataType: 'number', width: 110 },
    { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 100 },
  ],
  dataForRow(row, index, cache) {
    // The side of the instruction decides, not the presence of a quantity. A redemption over 1000
    // shares puts 1000 into the share column and leaves the amount blank; a purchase for 5000 does
    // the reverse.
    const isInShares = inShares.has(textOf(row[F.FN_BSFLAG]));
    // Supplies the names and the open quantity. It has to come first, since the return value
    // spreads it and then replaces the cells that differ for funds.
    const view = stockCancel.dataForRow(row, index, cache);
    return {
      ...view,
      // what is bought for an amount has none; what is traded on the exchange does
      [F.FN_CANCELQTY]: numberOf(row[F.FN_INSTRQTY]) ? view[F.FN_CANCELQTY] : '',
      [F.FN_FUNDNAME_PROJECTNAME]: accountText(row, view),
      [F.FN_REDEEM_NUM]: isInShares ? row[F.FN_INSTRQTY] : '',
      [F.FN_REDEEM_AVL]: isInShares ? '' : row[F.FN_INSTRAMT],
    };
  },
  cssClassForCell: (field, view) =>
    field === F.FN_REDEEM_NUM || field === F.FN_REDEEM_AVL || field === F.FN_CANCELQTY
      ? 'data'
      : cellClass(field, view),
};

/**
 * A combined text that the row brings along goes first; otherwise fund and project are joined from
 * the view. It is called only while rows are mapped, so its place below fundCancel does no harm.
 */
const accountText = (row: TradeRow, { [F.FN_FUNDNAME]: fund, [F.FN_PROJECTNAME]: project }: TradeRow) =>
  textOf(row[F.FN_FUNDNAME_PROJECTNAME]) || `${textOf(fund)}/${textOf(project)}`;

/**
 * Columns that get the 'data' class in instrList. A new numeric column has to be added here as
 * well if it should look like them.
 */
const numbers = new Set<string>([F.FN_INSTRPRICE, F.FN_INSTRQTY, F.FN_UNMATCHQTY, F.FN_MATCHQTY_INSTRQTY]);

/** Instructions with how far they have come: to be passed, refused or taken back. */
export const instrList: PopupLooks = {
  ...{ ...placed, flatten: true },
  columns: [
    { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', minWidth: 150 },
    { title: F.FN_STKCODE, label: Lang('代码'), sortable: true, width: 76 },
    { title: F.FN_STKNAME, label: Lang('名称'), sortable: true, width: 96 },
    { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), sortMapping: F.FN_BSFLAG, width: 84 },
    { title: F.FN_EX_PRICEMODE_S, label: '价格模式', width: 76 },
    { title: F.FN_INSTRPRICE, label: Lang('指令价格'), dataType: 'price', width: 92 },
    { title: F.FN_INSTRQTY, label: Lang('数量'), dataType: 'number', width: 92 },
    { title: F.FN_UNMATCHQTY, label: '未成数量', dataType: 'number', width: 92 },
    { title: F.FN_MATCHQTY_INSTRQTY, label: '成交比例(%)', dataType: 'number', dataTypeParam: 0, width: 92 },
    { title: F.FN_EX_INSTRSTATUS_S, label: '指令状态', width: 84 },
    { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 90 },
  ],
  // Keeps the view of stockCancel and adds the state of the instruction. accountText gets an empty
  // row on purpose here: it then skips any combined name in the row and joins the two names of the
  // view. A price mode without an entry is shown as '混合', while an unknown status stays blank.
  // Sides 7A to 7F get 4 digits, all others 3. With 350 of 1000 matched, 650 remain as unmatched.
  dataForRow(row, index, cache) {
    const view = stockCancel.dataForRow(row, index, cache);
    const modes: Readonly<Record<string, string>> = Dict.price_mode;
    const states: Readonly<Record<string, string>> = Dict.ex_instr_status_cn;
    return {
      ...view,
      [F.FN_FUNDNAME_PROJECTNAME]: accountText({}, view),
      [F.FN_EX_PRICEMODE_S]: modes[textOf(row[F.FN_PRICEMODE])] ?? '混合',
      [F.FN_EX_INSTRSTATUS_S]: states[textOf(row[F.FN_EX_INSTRSTATUS])] ?? '',
      ...{ [F.FN_UNMATCHQTY]: open(row), digits: /^7[A-F]$/.test(textOf(row[F.FN_BSFLAG])) ? 4 : 3 },
      [F.FN_MATCHQTY_INSTRQTY]: progressOf(row[F.FN_MATCHQTY], row[F.FN_INSTRQTY]),
    };
  },
  // Unlike in holdingOrder, the fixed class depends on a set, and cellClass is asked only for
  // fields outside it.
  cssClassForCell: (field, view) => (numbers.has(field) ? 'data' : cellClass(field, view)),
};

/** What an algorithm carries out, which stops and goes on as a whole. */
export const algorithmList: PopupLooks = { ...instrList, isWhole: true };

/** Orders of simple trade, in the words of their counter (`asAtCounter`). Those that the query plugin takes back have a question there. */
export const counterCancel: PopupLooks = {
  ...{ ...placed, flatten: true },
  columns: [
    { title: F.FN_FUNDNAME, label: '产品名称', minWidth: 120 },
    { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), width: 100 },
    { title: F.FN_ORDERTIME_S, label: '委托时间', width: 96 },
    { title: F.FN_STKCODE, label: Lang('代码'), sortable: true, width: 76 },
    { title: F.FN_STKNAME, label: Lang('名称'), sortable: true, width: 96 },
    { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), width: 76 },
    { title: F.FN_ORDERPRICE_S, label: '委托价格', dataType: 'price', width: 84 },
    { title: F.FN_ORDERQTY, label: '委托数量', dataType: 'number', dataTypeParam: 0, width: 84 },
    { title: F.FN_MATCHQTY, label: '成交数量', dataType: 'number', dataTypeParam: 0, width: 84 },
    { title: F.FN_ORDERSTATUS_S, label: '委托状态', width: 84 },
    { title: F.FN_ORDERLOCALID, label: '委托编号', width: 110 },
  ],
  // Translates the counter's field names into the F keys, after spreading the row so that the
  // original fields remain available. For side and status, a text already in the row is kept.
  // Without one, the side goes through sideText and falls back to the raw code, so a side '9' that
  // has no word is shown as '9'; the status falls back to its code directly.
  dataForRow(row, index, cache) {
    const { fundname, projectname } = accountNames(cache, row[F.FN_PROJECTID]);
    // Expects 17 digits, date first: 20260105093000123 becomes 09:30:00.123 and the date is
    // dropped. If the text has another form, the empty array leaves ms undefined and the time cell
    // blank. The parts are strings, so milliseconds of 000 still count as present.
    const [, hours, minutes, seconds, ms] = /^\d{8}(\d\d)(\d\d)(\d\d)(\d{3})$/.exec(textOf(row['transact_time'])) ?? [];
    return {
      ...row,
      ...{ [F.FN_KID]: String(index), orderNum: index, [F.FN_FUNDNAME]: fundname, [F.FN_PROJECTNAME]: projectname },
      ...{
        [F.FN_ORDERTIME]: row['transact_time'],
        [F.FN_ORDERTIME_S]: ms ? `${hours}:${minutes}:${seconds}.${ms}` : '',
      },
      ...{ [F.FN_REPUR_EX_ACCOUNT_NAME]: row['fundacctname'], [F.FN_EX_FUNDACCT]: row['fund_account_id'] },
      ...{
        [F.FN_CLIENTID_S]: row['cust_id'],
        [F.FN_STKCODE]: row['security_id'],
        [F.FN_STKNAME]: row['security_symbol'],
      },
      // who has the counter's words for its codes puts them into the row
      ...{ [F.FN_BSFLAG]: row['side'], [F.FN_BSFLAG_S]: row[F.FN_BSFLAG_S] ?? (sideText(row['side']) || row['side']) },
      ...{ [F.FN_ORDERPRICE_S]: row['order_price'], [F.FN_ORDERQTY]: row['order_qty'], digits: 3 },
      ...{ [F.FN_AVG_MATCHPRIVE]: row['exec_price'], [F.FN_MATCHQTY]: row['cum_qty'] },
      ...{ [F.FN_CANCELQTY]: row['canceled_qty'], [F.FN_MATCHAMT_S]: row['order_cum_transaction_amt'] },
      ...{ [F.FN_ORDERSTATUS]: row['ord_status'], [F.FN_ORDERSTATUS_S]: row[F.FN_ORDERSTATUS_S] ?? row['ord_status'] },
      ...{ [F.FN_ORDERLOCALID]: row['cl_ord_no'], [F.FN_EX_ENABLE_CANCEL_ORDER]: 1 },
    };
  },
  // Price and both quantities share one class; the remaining columns are left to cellClass.
  cssClassForCell: (field, view) =>
    field === F.FN_ORDERPRICE_S || field === F.FN_ORDERQTY || field === F.FN_MATCHQTY ? 'data' : cellClass(field, view),
};
