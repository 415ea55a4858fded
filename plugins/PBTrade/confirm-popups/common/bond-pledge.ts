/*
 * Builds the tables in which bonds are pledged or taken back, and the hooks that check the
 * quantities typed there. pledge makes one layout for both directions, which differ only in the
 * label of the quantity column, with rows grouped by account. pledgeEditing wraps the rules so
 * that the same examineRow supplies both the fault that blocks confirming and the remark shown in
 * the row. The direction of a row comes from its bsflag, not from the table it stands in.
 */
import {
  type Account,
  bsFlagConst,
  Dict,
  PBDicts as F,
  LangUtil,
  numberOf,
  opTypeConst,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { BondPledgeRules } from '../../rules/common/bond-pledge';
import type { ConfirmationHost } from './confirmation';
import type { PopupLooks } from './popup-config';
import { accountNames } from './row-values';

// Several bonds of several accounts that are pledged, or taken back. The user says how much of each.

const { Lang } = LangUtil;
const isOut = ({ bsflag }: TradeRow) => textOf(bsflag) === bsFlagConst.ZQCZ;

const pledge = (label: string): PopupLooks => ({
  ...{ hasPriceParam: false, disabledNext: true, hasTransfer: true, flatten: false, hasRemark: false },
  ...{ hasRemind: false, autoCollapse: false },
  group: (row) => ({ group: true, id: textOf(row[F.FN_PROJECTID]) }),
  columns: [
    {
      ...{ title: F.FN_FUNDNAME_PROJECTNAME, label: Lang('产品/账户'), group: true, isAllExpand: 1, sortable: true },
      width: 240,
    },
    { title: F.FN_STKCODE, label: Lang('证券代码'), width: 80 },
    { title: F.FN_STKNAME, label: Lang('证券名称'), sortable: true, width: 80 },
    { title: F.FN_BSFLAG_S, label: Lang('交易市场'), sortMapping: F.FN_MARKET, width: 80 },
    { title: F.FN_INSTRQTY, label, sortable: false, dataType: 'number', edits: 'qty', isSum: 'qty', width: 144 },
    { title: F.FN_REMARK, label: Lang(F.FN_REMARK), sortable: false, minWidth: 240 },
  ],
  dataForRow(row, index, cache) {
    const { fundname, projectname } = accountNames(cache, row['projectid']);
    // The raw row is spread first so that the fields after it win. FN_PROJECTID isn't set here:
    // grouping relies on the row bringing it.
    return {
      ...{ ...row, [F.FN_KID]: String(index), [F.FN_FUNDNAME_PROJECTNAME]: `${fundname}/${projectname}` },
      ...{ [F.FN_STKNAME]: row['stkName'], [F.FN_INSTRQTY]: numberOf(row['qty']) || 0 },
      [F.FN_BSFLAG_S]: (Dict.marketToCn as Readonly<Record<string, string>>)[textOf(row['market'])] ?? '',
      [F.FN_REMARK]: textOf(row['remark']),
      placeholder: `${isOut(row) ? '可出库' : '可入库'}${textOf(row['inputNum'])}`,
    };
  },
  // Name and account are taken from the first row, since the rows of a group share the account. An
  // empty group gives undefined values, not an error.
  dataForGroup([first = {}]) {
    const { [F.FN_FUNDNAME_PROJECTNAME]: name, [F.FN_PROJECTID]: projectid } = first;
    return { [F.FN_FUNDNAME_PROJECTNAME]: name, [F.FN_PROJECTID]: projectid };
  },
  cssClassForCell(field) {
    if (field === F.FN_INSTRQTY) return 'data';
    return field === F.FN_REMARK ? 'red text-left' : 'gray text-left';
  },
});

export const pledgeIn = pledge(Lang('入库数量(张)'));
export const pledgeOut = pledge(Lang('出库数量(张)'));

/**
 * What a confirmation of pledges asks the rules with every change: a quantity that they forbid keeps the button shut, and
 * its row says why. Rows without a quantity stay. Whoever opens it has loaded the exchange rates.
 */
export function pledgeEditing(
  rules: Pick<BondPledgeRules, 'examineRow'>,
  account: (projectid: unknown) => Account | undefined,
): Pick<ConfirmationHost, 'terms' | 'remarkOf' | 'isOptional'> {
  // Whatever has another flag than ZQCZ is examined as pledging in.
  const opTypeOf = (row: TradeRow) => (isOut(row) ? opTypeConst.BondPledgeOut : opTypeConst.BondPledgeIn);
  const examine = (row: TradeRow) => rules.examineRow(row, opTypeOf(row), account(row['projectid']));
  // Nothing is chosen for all rows here, so these terms are neutral: applied hands back the row
  // itself and agreed does nothing.
  const terms = { ...{ refusal: '', tips: '', choice: '' }, applied: (row: TradeRow) => row, agreed() {} };
  return {
    isOptional: true,
    terms: { ...terms, faultOf: (row) => examine(row).error },
    remarkOf(row) {
      const { error, remark } = examine(row);
      // The error goes before the remark, so the row shows the same text that blocks confirming.
      return error || remark;
    },
  };
}
