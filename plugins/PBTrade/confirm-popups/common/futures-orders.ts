/*
 * Describes the confirmation popups for futures: which columns they show, and how a raw row
 * becomes the view that fills them. The looks for closing and opening are derived from those of a
 * plain order and share its dataForRow, so a change there reaches them too. The hedge popup takes
 * its columns from stockOrder and picks the row conversion by leg; the cancel popup builds on
 * stockCancel. Problems with a row are told through its remark column.
 */
import {
  Dict,
  PBDicts as F,
  ftDirection,
  futures_sub_type_val,
  getBuySellAndDirection,
  getFtBuySellAndDirection,
  hedgeMode,
  LangUtil,
  marketFt,
  numberOf,
  numTypeConst,
  PriceMode,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { ConfirmColumn, PopupLooks } from './popup-config';
import { accountNames, cellClass, priceDigits, schemeName } from './row-values';
import { stockCancel } from './stock-cancel';
import { stockOrder } from './stock-order';

// Futures, and shares that are hedged with them.

const { Lang } = LangUtil;
type Texts = Readonly<Record<string, string>>;
/**
 * The mode is looked up under the plain name first, and under the dictionary's field name when
 * that is null or undefined.
 */
const isMarketPrice = (row: TradeRow) => textOf(row['pricemode'] ?? row[F.FN_PRICEMODE]) === PriceMode.MARKET_PRICE;

/** Buys or sells, to open or to close. */
function sideText(bsflag: unknown): string {
  const { buysell, direction } = getBuySellAndDirection(textOf(bsflag));
  return `${buysell}${direction}`;
}

/** The same of an order: Shanghai closes either today's lots or the earlier ones. */
function orderedSide({ bsflag, market, td_close }: TradeRow): string {
  // For Shanghai with td_close set, 平仓 becomes 平昨 when it equals YESTER and 平今 for other values. A
  // side without 平仓 in it, such as an opening one, comes back unchanged.
  const side = sideText(bsflag);
  if (textOf(market) !== marketFt.SHFE || td_close === undefined) return side;
  return side.replace('平仓', textOf(td_close) === futures_sub_type_val.YESTER ? '平昨' : '平今');
}

/** Each exchange has its own kind of market order, or none. */
const marketOrders: Texts = {
  [marketFt.CFFX]: '一档即成剩撤',
  ...{ [marketFt.ZCE]: '市价涨跌停', [marketFt.DCE]: '市价涨跌停' },
};

/**
 * The mode decides before the price type does: a market order gets its exchange's own wording, or
 * an empty text where marketOrders has none, as for Shanghai. The dictionary is asked when the
 * mode is neither market nor limit.
 */
function priceType(row: TradeRow): string {
  if (isMarketPrice(row)) return marketOrders[textOf(row['market'])] ?? '';
  if (textOf(row['pricemode']) === PriceMode.LIMIT_PRICE) return '限价';
  return (Dict.price_type as Texts)[textOf(row['pricetype'])] ?? '';
}

const price: ConfirmColumn = { title: F.FN_INSTRPRICE, label: Lang('指令价格'), dataType: 'price', width: 78 };
const quantity: ConfirmColumn = {
  ...{ title: F.FN_INSTRQTY, label: Lang('数量'), dataType: 'number', dataTypeParam: 0, width: 60, isSum: 'qty' },
};

export const futuresOrder: PopupLooks = {
  ...{ hasPriceParam: false, hasRemind: true, hasRemark: true, flatten: true },
  columns: [
    { title: F.FN_FUNDNAME, label: '产品名称', sortable: true, width: 96 },
    { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), sortable: true, width: 70 },
    { title: F.FN_EX_CONTRACT_ID, label: '合约代码', sortable: true, width: 72 },
    { title: F.FN_EX_CONTRACT_NAME, label: '合约名称', sortable: true, width: 100 },
    { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), sortMapping: F.FN_BSFLAG, width: 72 },
    { title: F.FN_INSTR_PRICE_TYPE_S, label: Lang(F.FN_INSTR_PRICE_TYPE_S), width: 80 },
    ...[price, quantity],
    { title: F.FN_PREMARGIN, label: '预估保证金', dataType: 'money', isSum: 'money', width: 96 },
    { title: F.FN_EX_CONTRACT_VAL, label: '合约价值', dataType: 'money', width: 96 },
    { title: F.FN_HEDGEFLAG_S, label: '投保', width: 50 },
    { title: F.FN_SCHEMENAME, label: Lang('组合'), width: 58 },
    { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 76 },
  ],
  // The raw row is spread first, so the display fields set after it win over fields of the same
  // name.
  dataForRow(row, index, cache) {
    const { fundname, projectname } = accountNames(cache, row['projectid']);
    const isClose = textOf(row['direction']) === ftDirection.Close;
    // Something was calculated to close but nothing is left to order, say calcQty 3 with qty 0.
    // This message then takes the place of the row's own remark.
    const isEmpty = isClose && numberOf(row['calcQty']) > 0 && !numberOf(row['qty']);
    // This hint ranks last: it shows when the row has no remark of its own.
    const isUnpriced = isMarketPrice(row) && textOf(row['market']) === marketFt.SHFE;
    return {
      ...row,
      ...{ [F.FN_KID]: String(index), orderNum: index, [F.FN_FUNDNAME]: fundname, [F.FN_PROJECTNAME]: projectname },
      ...{ [F.FN_EX_CONTRACT_ID]: row['stkcode'], [F.FN_EX_CONTRACT_NAME]: row['stkName'] },
      ...{ [F.FN_BSFLAG_S]: orderedSide(row), [F.FN_INSTR_PRICE_TYPE_S]: priceType(row) },
      ...{ [F.FN_INSTRPRICE]: isMarketPrice(row) ? 0 : row['price'], [F.FN_INSTRQTY]: row['qty'] },
      // what is closed frees its margin
      ...{ [F.FN_PREMARGIN]: isClose ? 0 : row['money'], [F.FN_EX_CONTRACT_VAL]: row['contrVal'] },
      [F.FN_HEDGEFLAG_S]: (Dict.ftHedgeFlagToCn as Texts)[textOf(row['hedgeFlag'] ?? row['hedgeflag'])] ?? '',
      [F.FN_SCHEMENAME]: isClose && !numberOf(row['schemeid']) ? '无组合' : schemeName(row),
      [F.FN_REMARK]: isEmpty
        ? '平仓合约数量为0，请检查组合持仓合约及下单参数'
        : textOf(row['remark']) || (isUnpriced ? '上期所不支持市价委托' : ''),
      digits: priceDigits(cache, row),
    };
  },
  // The set amounts is declared further down. That works because it is read when a cell is drawn,
  // after the module has loaded.
  cssClassForCell: (field, view) => (amounts.has(field) ? 'data' : cellClass(field, view)),
  // Whatever ends up in the remark marks the row, a text that came with the row included.
  cssClassForRow: (view) => (view[F.FN_REMARK] ? 'has-error' : ''),
};

const amounts = new Set<string>([F.FN_PREMARGIN, F.FN_EX_CONTRACT_VAL]);

/** What is held, closed in whole or in part. */
export const futuresClose: PopupLooks = {
  ...futuresOrder,
  columns: futuresOrder.columns
    .filter(({ title }) => title !== F.FN_EX_CONTRACT_VAL)
    .map(({ isSum, ...column }) => {
      // isSum was taken off every column above, so it has to be put back here and below.
      if (column.title === F.FN_INSTRQTY) return { ...column, isSum, edits: 'qty' as const };
      // The margin column alone goes without its total: dataForRow writes 0 there for rows that
      // close.
      return column.title === F.FN_PREMARGIN ? column : { ...column, isSum };
    }),
};

/** More of what is held, in this contract or in another one of its kind. */
export const futuresOpen: PopupLooks = {
  ...futuresOrder,
  hasRemind: false,
  columns: futuresOrder.columns.map((column) => {
    // Picking another contract happens in the name column, which grows from 100 to 120 for it.
    if (column.title === F.FN_EX_CONTRACT_NAME) return { ...column, width: 120, edits: 'contract' as const };
    return column.title === F.FN_INSTRQTY ? { ...column, edits: 'qty' as const } : column;
  }),
};

/** One row of futures, and the shares that it hedges. */
export const hedgeOrder: PopupLooks = {
  ...stockOrder,
  isWhole: true,
  columns: stockOrder.columns
    .filter(({ title }) => title !== F.FN_INSTR_CONTRACT_NUM)
    // lots and shares don't add up
    .map(({ edits: _, isSum, ...column }) => (isSum === 'money' ? { ...column, isSum } : column))
    .map((column) => (column.title === F.FN_STKNAME ? { ...column, width: 104 } : column)),
  dataForRow(row, index, cache) {
    const isFutures = textOf(row['kid']) === 'ft_0';
    // The columns are those of shares, while futuresOrder fills the contract name under another
    // field. The futures leg therefore needs its name set again below, and its remark is replaced
    // by the hedge's own.
    const view = isFutures ? futuresOrder.dataForRow(row, index, cache) : stockOrder.dataForRow(row, index, cache);
    const isClosing = textOf(row['hedgeMode']) === hedgeMode.LongShortClose;
    return {
      ...view,
      ...(isFutures && { [F.FN_STKNAME]: row['stkName'], [F.FN_REMARK]: hedgeRemark(row) }),
      [F.FN_INSTRAMT]: isClosing ? 0 : row['money'],
    };
  },
};

/**
 * The first problem that applies is the one told, so the order of the checks is their rank:
 * missing margin rate, then no quantity, then too much.
 */
function hedgeRemark(row: TradeRow): string {
  // The names must stay in the order of the variables they fill. A value that is missing or no
  // number counts as 0.
  const [wanted, qty, calculated, available] = ['inputQty', 'qty', 'calcQty', 'avlQty'].map(
    (name) => numberOf(row[name]) || 0,
  ) as [number, number, number, number];
  // A row without a direction has it worked out from its side.
  const isClose =
    textOf(row['direction'] ?? getFtBuySellAndDirection(textOf(row['bsflag'])).direction) === ftDirection.Close;
  // Only opening needs a margin rate, and a rate of 0 counts as missing.
  if (wanted > 0 && !isClose && !numberOf(row['ftMarginRate'])) {
    return '未设置保证金率信息，请检查合约保证金率设置';
  }
  if (row['numType'] === numTypeConst.MONEY_TYPE && wanted > 0 && !qty) return '所下达指令数量为0，请检查下单参数';
  // Reaching the limit is still fine: 10 calculated with 10 available says nothing, while 12 with
  // 10 gives a text that names 10手.
  if (calculated <= available) return '';
  return isClose
    ? `平仓数量超出账户持仓最大可平仓数量，取最大可平仓数量${available}手`
    : `开仓数量超出账户可用保证金最大可开仓数量，取最大可开仓数量${available}手`;
}

/** Instructions in futures that are taken back. */
export const futuresCancel: PopupLooks = {
  ...stockCancel,
  columns: [
    { title: F.FN_FUNDNAME, label: Lang('产品名称'), isAllExpand: 1, group: true, minWidth: 130 },
    { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), width: 100 },
    { title: F.FN_STKCODE, label: Lang('代码'), width: 80 },
    { title: F.FN_STKNAME, label: Lang('名称'), width: 100 },
    { title: F.FN_EX_FT_BSFLAG, label: Lang(F.FN_EX_FT_BSFLAG), width: 84 },
    {
      ...{ title: F.FN_CANCELQTY, label: Lang('数量'), sortMapping: F.FN_CANCELQTY },
      ...{ dataType: 'number', dataTypeParam: 0, width: 96 },
    },
    { title: F.FN_SCHEMENAME, label: Lang('组合'), width: 84 },
    { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 100 },
  ],
  // The side is told without Shanghai's distinction between today's lots and earlier ones, as
  // sideText doesn't look at td_close.
  dataForRow: (row, index, cache) => ({
    ...stockCancel.dataForRow(row, index, cache),
    [F.FN_EX_FT_BSFLAG]: sideText(row[F.FN_BSFLAG]),
  }),
  // The futures side has a field name of its own, so it is passed on as the ordinary side field to
  // get the class stockCancel gives that one. The call relies on stockCancel defining this
  // function.
  cssClassForCell: (field, view) =>
    stockCancel.cssClassForCell!(field === F.FN_EX_FT_BSFLAG ? F.FN_BSFLAG_S : field, view),
};
