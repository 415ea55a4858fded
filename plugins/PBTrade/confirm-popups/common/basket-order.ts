/*
 * Describes the confirmation table for basket instructions: which columns it has and how a raw row
 * becomes a displayed one. dataForRow builds the view row, and cssClassForCell reads opType back
 * from that view, so the two must keep agreeing on that field. Row styling is borrowed from
 * stockOrder, and cell styling comes from the shared cellClass except in two columns.
 */
import { PBDicts as F, LangUtil, numberOf, opTypeConst, textOf } from '@ob/trade';
import { isSelling } from '../../rules/common/sides';
import type { PopupLooks } from './popup-config';
import { accountNames, cellClass, schemeName } from './row-values';
import { stockOrder } from './stock-order';

const { Lang } = LangUtil;
/**
 * The same key is read from the raw row and used as the column's title, so the count passes
 * through unconverted.
 */
const COUNT = 'shareCount';

/**
 * An operation that is missing here falls back to plain buy or sell in dataForRow.
 */
const sideTexts: Readonly<Record<string, string>> = {
  ...{ [opTypeConst.Transfer]: '调仓', [opTypeConst.MarginTransfer]: '融资调仓' },
  ...{ [opTypeConst.MarginBuy]: '融资买入', [opTypeConst.MarginSale]: '融券卖出' },
};

/** Baskets: a row for each instruction, which has many securities. What they are says the preview. */
export const basketOrder: PopupLooks = {
  ...{ hasPriceParam: false, hasTopInfo: true, hasRemind: true, hasRemark: true, hasTransfer: false, flatten: true },
  columns: [
    { title: F.FN_FUNDNAME, label: '产品名称', sortable: true, sortMapping: F.FN_PROJECTID, width: 150 },
    { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), sortable: true, sortMapping: F.FN_PROJECTID, width: 120 },
    { title: F.FN_SCHEMENAME, label: Lang('组合'), width: 110 },
    { title: F.FN_BSFLAG_S, label: Lang(F.FN_BSFLAG_S), width: 84 },
    { title: COUNT, label: '证券只数', dataType: 'number', dataTypeParam: 0, upimportantrefs: true, width: 84 },
    {
      ...{ title: F.FN_INSTRQTY, label: Lang('数量'), dataType: 'number', dataTypeParam: 0, upimportantrefs: true },
      ...{ isSum: 'qty', width: 120 },
    },
    { title: F.FN_INSTRAMT, label: Lang('金额'), dataType: 'money', upimportantrefs: true, isSum: 'money', width: 140 },
    { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 160 },
  ],
  dataForRow(row, index, cache) {
    const { fundname, projectname } = accountNames(cache, row['projectid']);
    const opType = textOf(row['opType']);
    // opType has no column of its own, yet the view has to carry it, because the colour of the
    // side depends on it.
    return {
      ...{ [F.FN_KID]: String(index), [F.FN_PROJECTID]: row['projectid'], opType },
      ...{ [F.FN_FUNDNAME]: fundname, [F.FN_PROJECTNAME]: projectname, [F.FN_SCHEMENAME]: schemeName(row) },
      [F.FN_BSFLAG_S]: sideTexts[opType] ?? (isSelling(opType) ? '卖出' : '买入'),
      ...{ [COUNT]: row[COUNT], [F.FN_INSTRQTY]: numberOf(row['qty']), [F.FN_INSTRAMT]: numberOf(row['money']) },
      [F.FN_REMARK]: textOf(row['remark']),
    };
  },
  cssClassForCell(field, view) {
    // The colour follows isSelling alone, also for operations that have a text of their own in
    // sideTexts.
    if (field === F.FN_BSFLAG_S) return `${isSelling(textOf(view['opType'])) ? 'green' : 'red'} text-left`;
    return field === COUNT ? 'data' : cellClass(field, view);
  },
  cssClassForRow: stockOrder.cssClassForRow!,
};
