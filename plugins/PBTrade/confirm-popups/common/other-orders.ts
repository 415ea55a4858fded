/*
 * Assembles descriptions of confirmations while the module loads, by spreading a base and
 * replacing its columns or its row mapping. One family starts from `stockOrder` without the
 * contract number; the other starts from `unpricedOrder`, which has its own columns but inherits
 * the row mapping of `stockOrder`. Later a `dataForRow` turns a trade row into a record of values,
 * and a column shows the value under its `title`, so a column and the key that fills it must
 * change together. Constants have to stand above what spreads them, whereas `withCard` and
 * `cardWithMarket` are hoisted and may stand below.
 */
import {
  businessProps,
  Dict,
  decimalsOfPrice,
  PBDicts as F,
  filterCombineFunc,
  getInstrKeyID,
  isConvertibleBond,
  LangUtil,
  marketType,
  numberOf,
  PriceMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { RulesCache } from '../../rules/common/order-form';
import type { ConfirmColumn, PopupLooks } from './popup-config';
import { cellClass, priceDigits } from './row-values';
import { shareholderCard } from './stock-cancel';
import { stockOrder } from './stock-order';

// Orders that differ from those for single shares in what they show.

const { Lang } = LangUtil;
const isShown = ({ title }: ConfirmColumn) => title !== F.FN_INSTR_CONTRACT_NUM;
const ordersOfAll = stockOrder.columns.filter(isShown);

/** From files: each row names its basket. */
export const fileOrder: PopupLooks = {
  ...stockOrder,
  columns: ordersOfAll.flatMap((column, at) => {
    // `flatMap` lets one column become three here, so the basket's number and name follow the
    // scheme directly. This branch returns early, so the scheme column keeps its sorting wherever
    // it stands.
    if (column.title === F.FN_SCHEMENAME) {
      return [
        column,
        { title: F.FN_GROUP_NO, label: '篮子编号', width: 84 },
        { title: F.FN_GROUP_NAME, label: '篮子名称', width: 96 },
      ];
    }
    // Takes the sorting off by copying the column without these two fields; the column object
    // itself is shared with `stockOrder` and must not be changed. `at` counts in `ordersOfAll`,
    // before the basket columns are added, so positions 0 and 1 are meant.
    const { sortable: _, sortMapping: __, ...unsorted } = column;
    return [at < 2 ? unsorted : column];
  }),
  // The remark stands after the spread so that it wins over the one from `stockOrder`. With `||`
  // an empty remark counts as none: '' beside a note 'x' shows 'x'.
  dataForRow: (row, index, cache) => ({
    ...stockOrder.dataForRow(row, index, cache),
    [F.FN_REMARK]: textOf(row['remark'] || row['note']),
  }),
};

/** At a limit price there is no type to tell. */
export const typedOrder: PopupLooks = {
  ...stockOrder,
  columns: ordersOfAll,
  dataForRow(row, index, cache) {
    const view = stockOrder.dataForRow(row, index, cache);
    // Blanks the type in a copy, and in what is shown only: the row keeps its `pricemode`.
    return textOf(row['pricemode']) === PriceMode.LIMIT_PRICE ? { ...view, [F.FN_INSTR_PRICE_TYPE_S]: '' } : view;
  },
};

/** The account trades on several shareholder cards. */
export const cardOrder: PopupLooks = {
  ...stockOrder,
  // cards have no schemes
  columns: withCard(ordersOfAll).map((column) =>
    column.title === F.FN_SCHEMENAME ? { ...column, hide: true } : column,
  ),
  // `cardRequest` uses this mapping too, so a change here reaches both confirmations on several
  // cards.
  dataForRow: (row, index, cache) => ({
    ...stockOrder.dataForRow(row, index, cache),
    [F.FN_SECUID]: cardWithMarket(row, cache),
  }),
};

/**
 * Puts the card column directly before the stock code. A list without a code column comes back
 * with the same columns and no card.
 */
function withCard(columns: readonly ConfirmColumn[]): ConfirmColumn[] {
  return columns.flatMap((column) =>
    column.title === F.FN_STKCODE ? [{ title: F.FN_SECUID, label: '股东卡编号', width: 150 }, column] : [column],
  );
}

function cardWithMarket(row: TradeRow, cache: RulesCache): string {
  // `??` passes over null and undefined only, so an empty `secuid` on the row stays empty and
  // isn't replaced by the other field.
  const secuid = textOf(row['secuid'] ?? row[F.FN_SECUID]);
  const market = textOf(row['secuidMarket'] ?? row[F.FN_MARKET]);
  // Without a card the cell stays empty; otherwise the sign of the market could stand there alone.
  if (!secuid) return '';
  // The card's text is taken apart at its spaces so that the market's sign can go in after the
  // first part: 'A1 x' would become 'A1 沪 x'.
  const [number, ...main] = shareholderCard({ [F.FN_SECUID]: secuid, [F.FN_MARKET]: market }, cache).split(' ');
  return [number, market === marketType.sz ? '深' : '沪', ...main].join(' ');
}

/** What is asked of an issuer or a fund company: it makes the price. */
export const unpricedOrder: PopupLooks = {
  ...stockOrder,
  isUnpriced: true,
  columns: [
    { title: F.FN_FUNDNAME, label: '产品名称', width: 120 },
    { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), width: 104 },
    { title: F.FN_STKCODE, label: Lang('代码'), sortable: true, width: 80 },
    { title: F.FN_STKNAME, label: Lang('名称'), sortable: true, width: 110 },
    { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), sortMapping: F.FN_BSFLAG, width: 84 },
    {
      ...{ title: F.FN_INSTRQTY, label: Lang('数量'), upimportantrefs: true, dataType: 'number', dataTypeParam: 0 },
      isSum: 'qty',
    },
    { title: F.FN_INSTRAMT, label: Lang('金额'), upimportantrefs: true, dataType: 'money', isSum: 'money', width: 120 },
    { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 120 },
  ],
};

/**
 * Shared by `declaredBonds` and `describedOrder`; the latter changes label and width in a copy.
 */
const price: ConfirmColumn = { title: F.FN_INSTRPRICE, label: Lang('价格'), dataType: 'price', width: 84 };
const partner: ConfirmColumn = { title: 'partner', label: '对手方', width: 110 };

/** From a sheet, with the terms that two sides agree on. */
const agreedOrder = (...terms: readonly ConfirmColumn[]): PopupLooks => ({
  ...unpricedOrder,
  columns: unpricedOrder.columns.flatMap((column) => {
    // what is declared has long names, which differ at their end
    if (column.title === F.FN_BSFLAG_S) return [{ ...column, width: 104 }];
    // The terms go in before the quantity in the order they were passed. For `declaredBonds` that
    // gives side, price, settlement, number, quantity, amount, partner, remark.
    if (column.title === F.FN_INSTRQTY) return [...terms, { ...column, width: 88 }];
    return column.title === F.FN_REMARK ? [partner, column] : [column];
  }),
  // Order matters here. The terms and the partner are first copied from the row as text, under
  // their own titles; where the inherited mapping fills the same key, its value replaces that
  // text, and `digits` comes last so that it holds.
  dataForRow: (row, index, cache) => ({
    ...Object.fromEntries([...terms, partner].map(({ title }) => [title, textOf(row[title])])),
    ...unpricedOrder.dataForRow(row, index, cache),
    // platforms take finer prices than the exchange's book has
    digits: decimalsOfPrice(row['price'], priceDigits(cache, row)),
  }),
});

export const declaredBonds = agreedOrder(
  price,
  { title: 'settlement', label: '结算方式', width: 76 },
  { title: 'number', label: '约定编号', width: 76 },
);
export const declaredRepos = agreedOrder(
  { title: 'declared', label: '申报类型', width: 84 },
  { title: 'rate', label: '回购利率(%)', width: 84 },
  { title: 'maturity', label: '回购到期日', width: 84 },
);

/** From forms that the firm describes. What they hold stands above the rows. */
export const describedOrder: PopupLooks = {
  ...unpricedOrder,
  isDescribed: true,
  columns: unpricedOrder.columns.flatMap((column) =>
    column.title === F.FN_INSTRQTY ? [{ ...price, label: Lang('指令价格'), width: 92 }, column] : [column],
  ),
};

/** The same on several shareholder cards. */
export const cardRequest: PopupLooks = {
  ...unpricedOrder,
  columns: withCard(unpricedOrder.columns),
  dataForRow: cardOrder.dataForRow,
};

/** New issues: of a basket the rows stand together. */
export const subscription: PopupLooks = {
  ...{ hasPriceParam: false, hasRemind: true, hasRemark: true, hasTransfer: false, flatten: true },
  columns: [
    { title: 'orderNum', label: Lang('序号'), group: true, isAllExpand: 0, width: 56 },
    { title: F.FN_FUNDNAME, label: '产品名称', width: 120 },
    { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), width: 104 },
    { title: F.FN_STKCODE, label: Lang('代码'), sortable: true, width: 80 },
    { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), sortMapping: F.FN_BSFLAG, width: 84 },
    { title: F.FN_STKNAME, label: Lang('名称'), sortable: true, width: 110 },
    { title: F.FN_INSTRPRICE, label: Lang('价格'), upimportantrefs: true, dataType: 'price', width: 92 },
    {
      ...{ title: F.FN_EX_APPLY_QTY, label: Lang('数量'), dataType: 'number', dataTypeParam: 0 },
      ...{ upimportantrefs: true, isSum: 'qty', width: 100 },
    },
    { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 100 },
  ],
  group: (row) => ({ group: filterCombineFunc(row), id: getInstrKeyID(row) }),
  dataForRow(row, index, cache) {
    // Takes the first name whose value isn't undefined; null or '' counts as found. The order of
    // names differs below: the price looks under the instruction's field first, the quantity under
    // `qty`. A row with `qty` 500 and an instruction quantity of 1000 shows 500.
    const first = (...names: string[]) => names.map((name) => row[name]).find((value) => value !== undefined);
    const flag = textOf(first(F.FN_BSFLAG, 'bsflag'));
    // Defaults are filled from left to right, so `subText` can fall back on `text`. A flag that
    // `businessProps` doesn't have gives '' for both.
    const { text = '', subText = text } = businessProps[flag] ?? {};
    // Serves as the base: what is set after it replaces its values, except the name, which is
    // taken from `stockname` only where this one is empty.
    const view = stockOrder.dataForRow(row, index, cache);
    return {
      ...view,
      [F.FN_STKNAME]: view[F.FN_STKNAME] || row['stockname'],
      [F.FN_BSFLAG_S]: isConvertibleBond(textOf(row['stktype'])) ? subText : text,
      [F.FN_INSTR_PRICE_TYPE_S]: (Dict.price_mode as Readonly<Record<string, string>>)[textOf(row['pricemode'])] ?? '',
      [F.FN_INSTRPRICE]: numberOf(first(F.FN_INSTRPRICE, 'price')),
      [F.FN_EX_APPLY_QTY]: numberOf(first('qty', F.FN_INSTRQTY)),
      ...{ [F.FN_REMARK]: textOf(row['remark'] || row['note']), digits: priceDigits(cache, row) },
    };
  },
  // The quantity stands under a field of its own here and gets its class directly; other fields go
  // through `cellClass`.
  cssClassForCell: (field, view) => (field === F.FN_EX_APPLY_QTY ? 'data' : cellClass(field, view)),
};
