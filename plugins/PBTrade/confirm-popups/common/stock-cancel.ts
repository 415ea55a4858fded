/*
 * Describes the confirmation shown before instructions are taken back: the grid's columns, how
 * rows are gathered into baskets and how a raw record becomes a displayed row. For a row, the
 * record is copied first, names and captions are laid over it, the quantity becomes what is still
 * open, and repayments and transfers finally lose the fields that mean nothing for them. A basket
 * row is built from the rows under it, with the cancel quantity summed. The basket and shareholder
 * card helpers are exported and keep no state, so they depend on nothing but their arguments.
 */
import {
  add,
  basketNameOf,
  cardNameOf,
  collaTransfer,
  Dict,
  PBDicts as F,
  filterCombineFunc,
  filterHedgeFunc,
  formatMoneyDefault,
  getInstrKeyID,
  instr_sub_type_const,
  isMultiPledgedBond,
  isRepurchaseAgreement,
  isSZBondLendingAgreement,
  LangUtil,
  MainFlag,
  marginTradeRe,
  numberOf,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { stockNameWithConnectSuffix } from '../../data/common/record-helpers';
import type { RulesCache } from '../../rules/common/order-form';
import type { ConfirmColumn, PopupLooks } from './popup-config';
import { accountNames, cellClass, schemeName, sideText } from './row-values';

const { Lang } = LangUtil;
const { autoAddOrder, algo } = instr_sub_type_const;
/**
 * Rows whose instruction subtype is in this set get the highlight class.
 */
const byPrograms = new Set<string>([autoAddOrder, algo]);

const columns: readonly ConfirmColumn[] = [
  { title: F.FN_FUNDNAME, label: Lang('产品名称'), sortable: true, group: true, isAllExpand: 1, minWidth: 130 },
  { title: F.FN_SECUID, label: '股东卡编号', brief: true, sortable: false, width: 180, minWidth: 180 },
  { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), sortable: true, width: 100 },
  { title: F.FN_STKCODE, label: Lang('代码'), sortable: true, width: 80 },
  { title: F.FN_STKNAME, label: Lang('名称'), sortable: true, width: 100 },
  { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), sortMapping: F.FN_BSFLAG, sortable: true, width: 84 },
  { title: F.FN_CANCELQTY, label: Lang('数量'), dataType: 'number', dataTypeParam: 0, sortable: true, width: 96 },
  { title: F.FN_SCHEMENAME, label: Lang('组合'), sortable: true, width: 84 },
  { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 100 },
];

/** Instructions that are taken back, with what of them is still open. */
export const stockCancel: PopupLooks = {
  ...{ hasPriceParam: false, hasRemark: false, hasRemind: true, flatten: false, autoCollapse: true },
  columns,
  // The hedge filter is asked only when the combination filter yields nothing, while the id comes
  // from the same key function in both cases.
  group: (row) => ({ group: filterCombineFunc(row) || filterHedgeFunc(row), id: getInstrKeyID(row) }),
  dataForRow(row, index, cache) {
    const { fundname, projectname } = accountNames(cache, row[F.FN_PROJECTID]);
    // For these bonds the code column shows the name as well, so both columns read the same.
    const isMultiPledged = isMultiPledgedBond(row[F.FN_STKCODE]);
    // Later spreads win. The raw row has to come first, or it would overwrite the derived
    // captions, and the blanks have to come last, or the computed quantity and scheme name would
    // reappear on repayments.
    return {
      ...row,
      ...{ [F.FN_KID]: String(index), orderNum: index },
      ...{ [F.FN_FUNDNAME]: fundname, [F.FN_PROJECTNAME]: projectname },
      ...{ [F.FN_SECUID]: shareholderCard(row, cache), [F.FN_BSFLAG_S]: directionText(row) },
      [F.FN_STKCODE]: isMultiPledged ? row[F.FN_STKNAME] : row[F.FN_STKCODE],
      [F.FN_STKNAME]: isMultiPledged ? row[F.FN_STKNAME] : stockNameWithConnectSuffix(row),
      [F.FN_CANCELQTY]: openPart(row),
      [F.FN_SCHEMENAME]: schemeName(row),
      ...repaymentBlanks(textOf(row[F.FN_BSFLAG])),
    };
  },
  dataForGroup: (views) => basketValues(views, F.FN_CANCELQTY),
  // The quantity bypasses the shared cell classes and gets a fixed one.
  cssClassForCell: (field, view) => (field === F.FN_CANCELQTY ? 'data' : cellClass(field, view)),
  cssClassForRow: (view) => (byPrograms.has(textOf(view[F.FN_INSTRSUBTYPE])) ? 'highlight' : ''),
};

/** What is ordered for an amount is taken back as that. */
function openPart(row: TradeRow): number | string {
  // A quantity that is missing or unreadable counts as 0. With 1000 ordered and 300 matched the
  // result is 700; with no quantity and an amount of 5000 it is the amount as text with two
  // decimals and the currency unit. With neither, the subtraction gives 0, so callers have to
  // expect both a number and a string.
  const [quantity, amount] = [numberOf(row[F.FN_INSTRQTY]) || 0, numberOf(row[F.FN_INSTRAMT])];
  return !quantity && amount > 0
    ? `${formatMoneyDefault(amount, 2)}元`
    : sub(quantity, numberOf(row[F.FN_MATCHQTY]) || 0);
}

/** What a basket shows: its own name, what its rows have in common, and the sums of some fields. */
export function basketValues(views: readonly TradeRow[], ...summed: readonly string[]): TradeRow {
  // Without any rows the basket is built from an empty record instead of failing.
  const [first = {}] = views;
  // Nested values of the first row are not carried over to the basket. Null goes too, as its
  // typeof is also object.
  const plain = Object.entries(first).filter(([, value]) => typeof value !== 'object');
  const { id, name } = basketNameOf(first);
  // Compares the raw values of one field over all rows: buy and buy stays buy, buy and sell
  // becomes the caption for mixed. A field that no row has counts as common and stays undefined.
  const common = (field: string) => {
    const all = new Set(views.map((view) => view[field]));
    return { [field]: all.size > 1 ? Lang('MIX_MODE') : first[field] };
  };
  // A value that gives no number adds 0, so one bad row can't turn the whole sum into NaN.
  const sumOf = (field: string) => views.reduce((sum, view) => add(sum, numberOf(view[field]) || 0), 0);
  // The first row is only the base. Code and name are replaced by those of the basket, and price,
  // card and remark are emptied because they would be true of a single row only.
  return {
    ...Object.fromEntries(plain),
    ...{ [F.FN_STKCODE]: id ?? '', [F.FN_STKNAME]: name },
    ...{ ...common(F.FN_BSFLAG_S), ...common(F.FN_INSTR_PRICE_TYPE_S), [F.FN_INSTRPRICE]: '' },
    ...Object.fromEntries(summed.map((field) => [field, sumOf(field)])),
    ...{ [F.FN_SECUID]: '', [F.FN_REMARK]: '' },
  };
}

function directionText(row: TradeRow): string {
  const [flag, market] = [textOf(row[F.FN_BSFLAG]), textOf(row[F.FN_MARKET])];
  const names: Readonly<Record<string, string>> = isRepurchaseAgreement(flag)
    ? Dict.buybackDirection
    : isSZBondLendingAgreement(flag, market)
      ? Dict.lendingDirection
      : {};
  // For other business the table is empty, so the lookup finds nothing and the general caption is
  // used. The same happens to a flag that the chosen table lacks.
  return names[flag] ?? sideText(flag);
}

export function shareholderCard(row: TradeRow, cache: RulesCache): string {
  const secuid = textOf(row[F.FN_SECUID]);
  // Number and market both have to match. A cache that has no holder list leads to no match, not
  // to an error.
  const card = cache
    .getStkholder?.()
    .find((one) => textOf(one['secuid']) === secuid && textOf(one['market']) === textOf(row[F.FN_MARKET]));
  return cardNameOf(secuid, textOf(card?.['mainflag']) === textOf(MainFlag.main));
}

/**
 * Taken by position: the blanks below rely on the order of the entries in this list.
 */
const [cash, securities] = marginTradeRe;
/**
 * Transfers have an empty list of their own but still need an entry here, since a flag without one
 * keeps all its fields.
 */
const blanks: Readonly<Record<string, readonly string[]>> = {
  [cash!]: [F.FN_INSTRPRICE, F.FN_INSTRQTY, F.FN_ORDERQTY, F.FN_MATCHQTY, F.FN_STKCODE, F.FN_STKNAME, F.FN_CANCELQTY],
  [securities!]: [F.FN_INSTRPRICE, F.FN_MATCHAMT],
  ...Object.fromEntries(collaTransfer.map((flag) => [flag, []])),
};

/** What is given back and what moves between accounts has no price and belongs to no scheme. */
function repaymentBlanks(flag: string): TradeRow {
  const own = blanks[flag];
  // An empty list is truthy, so transfers pass this check and get the four shared blanks.
  if (!own) return {};
  const all = [F.FN_EX_PRICEMODE_S, F.FN_EX_PRICETYPE_S, F.FN_SCHEMEID, F.FN_SCHEMENAME, ...own];
  return Object.fromEntries(all.map((field) => [field, '']));
}
