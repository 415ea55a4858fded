/*
 * Describes the popup tables for option orders, for closing and exercising option holdings, and
 * for locking or unlocking the shares behind them. optionOrder is the base: closing and exercise
 * copy its columns and row mapping, switch some flags off and make cells editable. The two locking
 * tables come from one factory and differ only in the field they read and in their texts. Columns
 * that several tables need are single constants, which are copied before anything is added to
 * them.
 */
import { Dict, PBDicts as F, LangUtil, marketType, numberOf, PriceMode, type TradeRow, textOf } from '@ob/trade';
import type { RulesCache } from '../../rules/common/order-form';
import type { ConfirmColumn, PopupLooks } from './popup-config';
import { accountNames, cellClass, sideText, stockName } from './row-values';

// Orders in options, and the shares that are locked to cover them.

const { Lang } = LangUtil;
type Texts = Readonly<Record<string, string>>;

const account: ConfirmColumn = { title: F.FN_FUNDNAME, label: '产品/账户', sortable: true, width: 190 };
const side: ConfirmColumn = { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), sortMapping: F.FN_BSFLAG, width: 96 };
/**
 * Has no edits of its own, so the order table shows it read-only; withEdits and locking add the
 * editing to a copy.
 */
const quantity: ConfirmColumn = {
  ...{ title: F.FN_INSTRQTY, label: Lang('数量'), dataType: 'number', dataTypeParam: 0, upimportantrefs: true },
  ...{ isSum: 'qty', width: 110 },
};
const remark: ConfirmColumn = { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 120 };

/**
 * With both names empty the result is '' rather than a lone slash. With only one of them empty the
 * slash stays.
 */
function accountText(cache: RulesCache, row: TradeRow): string {
  const { fundname, projectname } = accountNames(cache, row['projectid']);
  return fundname || projectname ? `${fundname}/${projectname}` : '';
}

/**
 * A contract that the cache does not return gives an empty name instead of an error.
 */
function contractName(cache: RulesCache, row: TradeRow): string {
  const contract = cache.getStockOption(textOf(row['market']), textOf(row['stkcode'])) as TradeRow | undefined;
  return textOf(contract?.['name']);
}

const isMarketPrice = ({ pricemode }: TradeRow) => textOf(pricemode) === PriceMode.MARKET_PRICE;

/**
 * The row field that holds the price type depends on the price mode. FOLLOW_PRICE looks up
 * pricetype, and any other mode except MARKET_PRICE is named by the mode itself. A market order
 * reads pricetypesz for the sz market and pricetypesh for all other markets. Codes without an
 * entry give ''.
 */
function priceType(row: TradeRow): string {
  const types: Texts = Dict.stockoption_price_type;
  const mode = textOf(row['pricemode']);
  if (mode === PriceMode.FOLLOW_PRICE) return types[textOf(row['pricetype'])] ?? '';
  if (!isMarketPrice(row)) return (Dict.priceTypeToCn as Texts)[mode] ?? '';
  return types[textOf(row[textOf(row['market']) === marketType.sz ? 'pricetypesz' : 'pricetypesh'])]?.trim() ?? '';
}

export const optionOrder: PopupLooks = {
  ...{ hasRemind: true, hasRemark: true, hasTopInfo: true, flatten: true },
  columns: [
    account,
    { title: F.FN_STKCODE, label: '合约代码', sortable: true, width: 92 },
    { title: F.FN_STKNAME, label: '合约简称', sortable: true, width: 170 },
    side,
    { title: F.FN_INSTR_PRICE_TYPE_S, label: Lang(F.FN_INSTR_PRICE_TYPE_S), width: 110 },
    { title: F.FN_INSTRPRICE, label: Lang('指令价格'), dataType: 'price', upimportantrefs: true, width: 92 },
    ...[quantity, remark],
  ],
  // A market order shows 0, whatever price the row carries, since no price was fixed. digits is 4
  // for all options and is not asked of the cache, unlike for holdings.
  dataForRow: (row, index, cache) => ({
    ...{ ...row, [F.FN_KID]: String(index), [F.FN_FUNDNAME]: accountText(cache, row) },
    [F.FN_PROJECTNAME]: accountNames(cache, row['projectid']).projectname,
    [F.FN_STKNAME]: contractName(cache, row),
    ...{ [F.FN_BSFLAG_S]: sideText(row['bsflag']), [F.FN_INSTR_PRICE_TYPE_S]: priceType(row) },
    ...{ [F.FN_INSTRPRICE]: isMarketPrice(row) ? 0 : numberOf(row['price']) || 0, digits: 4 },
    ...{ [F.FN_INSTRQTY]: numberOf(row['qty']) || 0, [F.FN_REMARK]: textOf(row['remark']) },
  }),
  cssClassForCell: cellClass,
  cssClassForRow: (view) => (view[F.FN_REMARK] ? 'has-error' : ''),
};

const plain = { hasRemind: false, hasRemark: false, hasTopInfo: false };
/**
 * Copies the columns of optionOrder and makes those named in the argument editable. Spreading
 * undefined adds nothing, so the others stay as they were. It runs while the module loads, so
 * optionOrder has to be declared above its callers.
 */
const withEdits = (edits: Readonly<Record<string, ConfirmColumn['edits']>>): readonly ConfirmColumn[] =>
  optionOrder.columns.map((column) => ({ ...column, ...(edits[column.title] && { edits: edits[column.title] }) }));

/** Holdings that are closed, and those that are exercised: their price is fixed. */
export const optionClosing: PopupLooks = {
  ...{ ...optionOrder, ...plain },
  columns: withEdits({ [F.FN_INSTRPRICE]: 'price', [F.FN_INSTRQTY]: 'qty' }),
};
/**
 * The price is shown under another label and cannot be typed; only the quantity can. The mapping
 * is still that of optionOrder, which fills the dropped price type without showing it.
 */
export const optionExercise: PopupLooks = {
  ...{ ...optionOrder, ...plain },
  columns: withEdits({ [F.FN_INSTRQTY]: 'qty' })
    .filter(({ title }) => title !== F.FN_INSTR_PRICE_TYPE_S)
    .map((column) => (column.title === F.FN_INSTRPRICE ? { ...column, label: '行权价格' } : column)),
};

/**
 * What tells locking from unlocking. available serves both as the name of the row's field and as
 * the title of its column.
 */
interface Locking {
  /** How much can be locked, or set free. */
  readonly available: string;
  readonly label: string;
  /**
   * Shown as the remark when the quantity is 0 and the row has no remark of its own.
   */
  readonly nothing: string;
}

/** All that there is, unless the user types another quantity. */
const locking = ({ available, label, nothing }: Locking): PopupLooks => ({
  ...{ hasRemind: false, hasRemark: false, flatten: true },
  columns: [
    account,
    { title: F.FN_STKCODE, label: '证券代码', sortable: true, width: 92 },
    { title: F.FN_STKNAME, label: '证券名称', sortable: true, width: 130 },
    side,
    { title: available, label, dataType: 'number', sortable: true, width: 120 },
    { ...quantity, edits: 'qty' },
    remark,
  ],
  // Gives qty its starting value and ignores what the row came with: qty 1 with 500 available
  // starts as 500. The rows are copied, so those of the caller keep their quantity.
  initIndexarray: (rows) => rows.map((row) => ({ ...row, qty: numberOf(row[available]) || 0 })),
  // Reads the current qty, not the available amount, so typing changes the cell and the remark
  // while the available column stays. A remark already in the row goes before the text for an
  // empty quantity. Either one makes cssClassForRow mark the line.
  dataForRow(row, index, cache) {
    const qty = numberOf(row['qty']) || 0;
    return {
      ...{ ...row, [F.FN_KID]: String(index), [F.FN_FUNDNAME]: accountText(cache, row) },
      ...{ [F.FN_STKNAME]: stockName(cache, row), [F.FN_BSFLAG_S]: sideText(row['bsflag']) },
      ...{ [available]: numberOf(row[available]) || 0, [F.FN_INSTRQTY]: qty },
      [F.FN_REMARK]: textOf(row['remark']) || (qty ? '' : nothing),
    };
  },
  cssClassForCell: (field, view) => (field === available ? 'data' : cellClass(field, view)),
  cssClassForRow: (view) => (view[F.FN_REMARK] ? 'has-error' : ''),
});

export const optionLock = locking({
  ...{ available: F.FN_QQ_ENABLE_LOCK_AMOUNT, label: '可锁仓数量', nothing: '锁仓数量为0' },
});
export const optionUnlock = locking({
  ...{ available: F.FN_QQ_ENABLE_UNLOCK_AMOUNT, label: '可解锁数量', nothing: '解锁数量为0' },
});
