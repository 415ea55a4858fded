/*
 * Describes two popup tables that confirm giving up what an account holds: one for securities, one
 * for funds that are redeemed. Each pairs a fixed list of columns with dataForRow, which turns a
 * raw row into a view keyed by the same F constants as the column titles. A column therefore shows
 * something only if its title is computed there or is carried over from the raw row. The fund
 * table reuses the row mapping of the securities table and lays its own quantities over it.
 */
import { PBDicts as F, LangUtil, numberOf, type TradeRow, textOf } from '@ob/trade';
import type { PopupLooks } from './popup-config';
import {
  accountNames,
  cellClass,
  priceDigits,
  priceTypeText,
  schemeName,
  shownPrice,
  sideText,
  stockName,
} from './row-values';

const { Lang } = LangUtil;

/** Holdings that are sold, or brought to the quantity that their scheme wants. */
export const holdingOrder: PopupLooks = {
  ...{ hasPriceParam: true, hasRemind: false, hasRemark: true, flatten: true },
  columns: [
    { title: F.FN_FUNDNAME, label: '产品名称', sortable: true, sortMapping: F.FN_PROJECTID, width: 96 },
    { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), sortable: true, sortMapping: F.FN_PROJECTID, width: 80 },
    { title: F.FN_SCHEMENAME, label: Lang('组合'), width: 72 },
    { title: F.FN_STKCODE, label: Lang('代码'), sortable: true, width: 64 },
    { title: F.FN_STKNAME, label: Lang('名称'), sortable: true, width: 98 },
    { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), sortMapping: F.FN_BSFLAG, width: 76 },
    { title: F.FN_INSTR_PRICE_TYPE_S, label: Lang(F.FN_INSTR_PRICE_TYPE_S), upimportantrefs: true, width: 110 },
    {
      title: F.FN_INSTRPRICE,
      label: Lang('指令价格'),
      dataType: 'price',
      upimportantrefs: true,
      edits: 'price',
      width: 84,
    },
    { title: F.FN_T0STKAVL, label: '持仓可用', dataType: 'number', sortable: true, width: 76 },
    {
      title: F.FN_INSTRQTY,
      label: Lang('数量'),
      dataType: 'number',
      dataTypeParam: 0,
      upimportantrefs: true,
      ...{ edits: 'qty', isSum: 'qty', width: 100 },
    },
    { title: F.FN_INSTRAMT, label: Lang('金额'), dataType: 'money', upimportantrefs: true, isSum: 'money', width: 104 },
    { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 96 },
  ],
  // The raw row is spread first so that the computed values win where keys coincide; spread last,
  // it would put raw fields back over names and texts. The available quantity is not computed here
  // and reaches its column straight from the row.
  dataForRow(row, index, cache) {
    const { fundname, projectname } = accountNames(cache, row['projectid']);
    return {
      ...row,
      ...{ [F.FN_KID]: String(index), orderNum: index, [F.FN_FUNDNAME]: fundname, [F.FN_PROJECTNAME]: projectname },
      ...{ [F.FN_STKNAME]: stockName(cache, row), [F.FN_BSFLAG_S]: sideText(row['bsflag']) },
      ...{ [F.FN_INSTR_PRICE_TYPE_S]: priceTypeText(row), [F.FN_INSTRPRICE]: shownPrice(cache, row) },
      ...{ [F.FN_INSTRQTY]: numberOf(row['qty']), [F.FN_INSTRAMT]: numberOf(row['money']) },
      ...{ [F.FN_SCHEMENAME]: schemeName(row), [F.FN_REMARK]: textOf(row['remark']) },
      digits: priceDigits(cache, row),
    };
  },
  cssClassForCell: (field: string, view: TradeRow) => (field === F.FN_T0STKAVL ? 'data' : cellClass(field, view)),
  cssClassForRow: (view) => (view[F.FN_REMARK] ? 'has-error' : ''),
};

/** Funds over the counter that go back to their issuer, in whole shares. */
export const fundRedemption: PopupLooks = {
  ...{ hasRemind: false, flatten: true },
  columns: [
    { title: F.FN_FUNDNAME, label: '产品名称' },
    { title: F.FN_STKCODE, label: '代码', sortable: true, width: 80 },
    { title: F.FN_STKNAME, label: '名称', sortable: true },
    { title: F.FN_BSFLAG_S, label: '买卖方向', sortMapping: F.FN_BSFLAG, width: 84 },
    { title: F.FN_REDEEM_NUM, label: '赎回数量', dataType: 'number', edits: 'qty', isSum: 'qty' },
    { title: F.FN_REDEEM_AVL, label: '赎回可用数量', dataType: 'number' },
  ],
  // Cuts both quantities down to whole shares, so a qty of 300.7 is shown as 300. The || 0 also
  // catches NaN, so a quantity that gives no number is shown as 0.
  dataForRow: (row, index, cache) => ({
    ...holdingOrder.dataForRow(row, index, cache),
    [F.FN_REDEEM_NUM]: Math.floor(numberOf(row['qty']) || 0),
    [F.FN_REDEEM_AVL]: Math.floor(numberOf(row['t0stkavl']) || 0),
  }),
  // The two columns that only this table has are styled here; cellClass decides for the rest.
  cssClassForCell: (field, view) =>
    field === F.FN_REDEEM_NUM || field === F.FN_REDEEM_AVL ? 'data' : cellClass(field, view),
};
