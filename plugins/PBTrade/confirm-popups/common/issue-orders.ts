/*
 * Describes the popup table that confirms new orders together with their instruction type and the
 * next person to handle them. The columns fix what is shown and which cells can be edited, and
 * dataForRow fills a view under the same keys from the raw row and the rules cache. The type name
 * and next processor are taken from the row as they are, so whoever builds the rows has to set
 * them.
 */
import { Dict, PBDicts as F, PriceMode, type TradeRow, textOf } from '@ob/trade';
import type { PopupLooks } from './popup-config';
import { accountNames, cellClass, priceDigits, priceTypeText, shownPrice, sideText, stockName } from './row-values';

const cashTypes: Readonly<Record<string, string>> = Dict.cashType;

/** Orders for what instructions lack, or for what short positions owe. */
export const issueOrders: PopupLooks = {
  ...{ hasPriceParam: true, hasRemind: false, hasRemark: true, hasTransfer: true, flatten: true },
  columns: [
    { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', minWidth: 140 },
    { title: F.FN_STKCODE, label: '证券代码', width: 64 },
    { title: F.FN_STKNAME, label: '证券名称', width: 80 },
    { title: F.FN_BSFLAG_S, label: '买卖方向', width: 114, edits: 'bsflag' },
    { title: F.FN_INSTRTYPE_S, label: '指令类型', width: 88 },
    { title: F.FN_INSTR_PRICE_TYPE_S, label: '价格类型', width: 92 },
    { title: F.FN_INSTRPRICE, label: '指令价格', width: 78, dataType: 'price', edits: 'price' },
    {
      ...{ title: F.FN_INSTRQTY, label: '交易数量', width: 80, dataType: 'number', dataTypeParam: 0 },
      ...{ edits: 'qty', isSum: 'qty' },
    },
    { title: F.FN_EX_INSTRAMOUNT, label: '交易金额', width: 100, dataType: 'money', isSum: 'money' },
    { title: F.FN_CASH_TYPE, label: '合约头寸类型', width: 84 },
    { title: F.FN_EX_NEXT_PROCESSOR, label: '下一处理员', width: 104 },
    { title: F.FN_REMARK, label: '备注', minWidth: 70 },
  ],
  // Quantity and amount pass through unconverted, unlike in holdingOrder, so the row should
  // already hold numbers. A cash_type that the dictionary lacks gives an empty cell rather than
  // undefined.
  dataForRow(row, index, cache) {
    const { fundname, projectname } = accountNames(cache, row['projectid']);
    return {
      ...row,
      ...{ [F.FN_KID]: String(index), orderNum: index, [F.FN_FUNDNAME_PROJECTNAME]: `${fundname}/${projectname}` },
      ...{ [F.FN_STKNAME]: stockName(cache, row), [F.FN_BSFLAG_S]: sideText(row['bsflag']) },
      ...{ [F.FN_INSTRTYPE_S]: row['typeName'], [F.FN_INSTR_PRICE_TYPE_S]: priceType(row) },
      ...{ [F.FN_INSTRPRICE]: shownPrice(cache, row), [F.FN_INSTRQTY]: row['qty'] },
      ...{ [F.FN_EX_INSTRAMOUNT]: row['money'], [F.FN_CASH_TYPE]: cashTypes[textOf(row['cash_type'])] ?? '' },
      ...{ [F.FN_EX_NEXT_PROCESSOR]: row['nextProcessor'], [F.FN_REMARK]: textOf(row['remark']) },
      digits: priceDigits(cache, row),
    };
  },
  cssClassForCell: (field, view) => (field === F.FN_EX_INSTRAMOUNT ? 'data' : cellClass(field, view)),
  cssClassForRow: (view) => (view[F.FN_REMARK] ? 'has-error' : ''),
};

/**
 * ANY_PRICE gets its own word before priceTypeText is asked. The constant stands below issueOrders
 * but is read only when a row is mapped, after the module has loaded.
 */
const priceType = (row: TradeRow) => (textOf(row['pricemode']) === PriceMode.ANY_PRICE ? '任意价' : priceTypeText(row));
