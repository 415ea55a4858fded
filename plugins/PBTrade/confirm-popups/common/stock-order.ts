/*
 * Describes the confirmation for orders in single securities as a flat grid without groups. Each
 * row arrives with the short field names of the order form, such as qty, money and remark, and
 * leaves under the dictionary names by which the columns find their cells. Names, price and price
 * type are looked up through the shared row helpers, so the only logic here is the mapping and the
 * marking of rows with a remark.
 */
import { PBDicts as F, LangUtil, numberOf, textOf } from '@ob/trade';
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

/** Orders for single securities, one row an account. */
export const stockOrder: PopupLooks = {
  ...{ hasPriceParam: false, hasTopInfo: true, hasRemind: true, hasRemark: true, hasTransfer: false, flatten: true },
  columns: [
    { title: F.FN_FUNDNAME, label: '产品名称', sortable: true, sortMapping: F.FN_PROJECTID, width: 104 },
    { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), sortable: true, sortMapping: F.FN_PROJECTID, width: 88 },
    { title: F.FN_STKCODE, label: Lang('代码'), sortable: true, width: 64 },
    { title: F.FN_STKNAME, label: Lang('名称'), sortable: true, width: 98 },
    { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), sortMapping: F.FN_BSFLAG, width: 98 },
    { title: F.FN_INSTR_PRICE_TYPE_S, label: Lang(F.FN_INSTR_PRICE_TYPE_S), upimportantrefs: true, width: 110 },
    {
      title: F.FN_INSTRPRICE,
      label: Lang('指令价格'),
      dataType: 'price',
      upimportantrefs: true,
      edits: 'price',
      width: 92,
    },
    {
      title: F.FN_INSTRQTY,
      label: Lang('数量'),
      dataType: 'number',
      dataTypeParam: 0,
      upimportantrefs: true,
      ...{ edits: 'qty', isSum: 'qty', width: 100 },
    },
    { title: F.FN_INSTRAMT, label: Lang('金额'), dataType: 'money', upimportantrefs: true, isSum: 'money', width: 110 },
    { title: F.FN_INSTR_CONTRACT_NUM, label: '指定合约数量', dataType: 'number', hide: true },
    { title: F.FN_SCHEMENAME, label: Lang('组合'), width: 64 },
    { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 120 },
  ],
  // The raw row is spread first so that the derived values replace its own. The index serves as
  // row key, as text, and as order number, so two equal orders still are two distinct rows. The
  // price digits travel with the row because they depend on the security and can't be fixed in the
  // column.
  dataForRow(row, index, cache) {
    const { fundname, projectname } = accountNames(cache, row['projectid']);
    return {
      ...row,
      ...{ [F.FN_KID]: String(index), orderNum: index },
      ...{ [F.FN_FUNDNAME]: fundname, [F.FN_PROJECTNAME]: projectname },
      ...{ [F.FN_STKNAME]: stockName(cache, row), [F.FN_BSFLAG_S]: sideText(row['bsflag']) },
      ...{ [F.FN_INSTR_PRICE_TYPE_S]: priceTypeText(row), [F.FN_INSTRPRICE]: shownPrice(cache, row) },
      ...{ [F.FN_INSTRQTY]: numberOf(row['qty']), [F.FN_INSTRAMT]: numberOf(row['money']) },
      ...{ [F.FN_SCHEMENAME]: schemeName(row), [F.FN_REMARK]: textOf(row['remark']) },
      digits: priceDigits(cache, row),
    };
  },
  cssClassForCell: cellClass,
  // Any remark marks the row, whatever it says; an empty one leaves it unmarked.
  cssClassForRow: (view) => (view[F.FN_REMARK] ? 'has-error' : ''),
};
