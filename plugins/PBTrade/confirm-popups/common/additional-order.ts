/*
 * Describes how the confirm popup presents instructions whose open rest is ordered again. chaseRow
 * first turns an instruction into an order row with a new price and quantity; dataForRow then
 * derives from such a row the fields that the columns name. Rows that belong to a combination or
 * hedge are gathered into groups, whose quantity and money come from basketValues.
 */
import {
  businessProps,
  PBDicts as F,
  filterCombineFunc,
  filterHedgeFunc,
  getInstrKeyID,
  LangUtil,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { stockNameWithConnectSuffix } from '../../data/common/record-helpers';
import { chaseQuantity } from '../../rules/common/add-orders';
import { priceOfInstr } from '../../rules/common/make-up';
import type { RulesCache } from '../../rules/common/order-form';
import type { PopupLooks } from './popup-config';
import { accountNames, cellClass, priceDigits, priceTypeText, schemeName, shownPrice, sideText } from './row-values';
import { basketValues, shareholderCard } from './stock-cancel';

const { Lang } = LangUtil;

/** What of an instruction would be ordered anew, as an order row. The rest of the instruction stays in it. */
export function chaseRow(cache: Pick<RulesCache, 'stock' | 'quote'>, instr: TradeRow): TradeRow {
  // A side that businessProps doesn't know gives an empty object, and so an undefined opType
  // instead of an exception.
  const { opType } = businessProps[textOf(instr[F.FN_BSFLAG])] ?? {};
  // The instruction is spread first so that the three new values replace its own. Put the other
  // way round, the old price or quantity could come through again.
  return { ...instr, opType, price: priceOfInstr(cache, instr), qty: chaseQuantity(cache, instr) };
}

/** Instructions whose open rest is ordered anew at another price. */
export const additionalOrder: PopupLooks = {
  ...{ hasPriceParam: true, hasRemind: false, hasTransfer: true, flatten: false, autoCollapse: true },
  columns: [
    { title: F.FN_FUNDNAME, label: Lang('产品名称'), group: true, isAllExpand: 1, minWidth: 130 },
    { title: F.FN_SECUID, label: '股东卡编号', brief: true, sortable: false, width: 180, minWidth: 180 },
    { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), width: 100 },
    { title: F.FN_STKCODE, label: Lang('代码'), width: 80 },
    { title: F.FN_STKNAME, label: Lang('名称'), width: 96 },
    { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), sortMapping: F.FN_BSFLAG, width: 84 },
    { title: F.FN_INSTR_PRICE_TYPE_S, label: Lang(F.FN_INSTR_PRICE_TYPE_S), upimportantrefs: true, width: 110 },
    {
      ...{ title: F.FN_INSTRPRICE, label: Lang('指令价格'), upimportantrefs: true, dataType: 'price' },
      ...{ edits: 'price', width: 92 },
    },
    {
      ...{ title: F.FN_INSTR_ADDITIONAL_ORDER, label: Lang('数量'), upimportantrefs: true, dataType: 'number' },
      ...{ dataTypeParam: 0, isSum: 'qty', width: 92 },
    },
    {
      ...{ title: F.FN_ORDERPRICE_S, label: Lang('金额'), sortMapping: F.FN_INSTRAMT, dataType: 'money' },
      ...{ isSum: 'money', width: 110 },
    },
    { title: F.FN_SCHEMENAME, label: Lang('组合'), width: 76 },
    { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 100 },
  ],
  // Either filter is enough to make a row part of a group; the id is computed for every row,
  // grouped or not.
  group: (row) => ({ group: filterCombineFunc(row) || filterHedgeFunc(row), id: getInstrKeyID(row) }),
  // Derived fields come after the row's own and replace them. The row's key becomes its position,
  // so the row at index 2 gets the key '2' and orderNum 2; it identifies the row only within this
  // popup, no longer the instruction. Quantity and amount are taken from qty and money, so a row
  // must carry these. The remark is emptied: the instruction's own isn't shown.
  dataForRow(row, index, cache) {
    const { fundname, projectname } = accountNames(cache, row[F.FN_PROJECTID]);
    return {
      ...row,
      ...{ [F.FN_KID]: String(index), orderNum: index },
      ...{ [F.FN_FUNDNAME]: fundname, [F.FN_PROJECTNAME]: projectname, [F.FN_SECUID]: shareholderCard(row, cache) },
      ...{ [F.FN_STKNAME]: stockNameWithConnectSuffix(row), [F.FN_BSFLAG_S]: sideText(row[F.FN_BSFLAG]) },
      ...{ [F.FN_INSTR_PRICE_TYPE_S]: priceTypeText(row), [F.FN_INSTRPRICE]: shownPrice(cache, row) },
      ...{ [F.FN_INSTR_ADDITIONAL_ORDER]: row['qty'], [F.FN_ORDERPRICE_S]: row['money'] },
      ...{ [F.FN_SCHEMENAME]: schemeName(row), [F.FN_REMARK]: '', digits: priceDigits(cache, row) },
    };
  },
  // Names the same two fields that dataForRow fills from qty and money, so a group's figures stand
  // in the same columns as those of its rows.
  dataForGroup: (views) => basketValues(views, F.FN_INSTR_ADDITIONAL_ORDER, F.FN_ORDERPRICE_S),
  // The two computed figures get the class 'data' here; all other cells are left to the shared
  // cellClass.
  cssClassForCell: (field, view) =>
    field === F.FN_INSTR_ADDITIONAL_ORDER || field === F.FN_ORDERPRICE_S ? 'data' : cellClass(field, view),
};
