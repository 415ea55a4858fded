import { PBDicts as F, LangUtil, numberOf, type TradeRow, textOf } from '@ob/trade';
import type { PopupLooks } from './popup-config';
import { accountNames, stockName } from './row-values';

const { Lang } = LangUtil;

// What credit accounts owe, and how much of it the user pays back now.

const names = [
  { title: F.FN_FUNDNAME, label: Lang(F.FN_FUNDNAME), sortMapping: F.FN_FUNDNAME, width: 104 },
  { title: F.FN_PROJECTNAME, label: Lang(F.FN_PROJECTNAME), width: 80 },
] as const;
const remark = { title: F.FN_REMARK, label: Lang(F.FN_REMARK), minWidth: 96 } as const;
const switches = { hasPriceParam: false, hasRemark: false, flatten: true } as const;

function cellClass(field: string): string {
  if (field === F.FN_STKNAME) return 'yellow1 text-left';
  return field === F.FN_REMARK || field === F.FN_FUNDNAME || field === F.FN_PROJECTNAME || field === F.FN_STKCODE
    ? 'text-left'
    : 'data';
}

export const repayment: PopupLooks = {
  ...{ ...switches, hasRemind: false },
  columns: [
    ...names,
    { title: F.FN_UNREPAID_CONTRACT_AMT, label: '未还总金额', dataType: 'money', sortable: true, width: 140 },
    { title: F.FN_FIN_ENREPAID_BALANCE, label: '可用资金', dataType: 'money', sortable: true, width: 140 },
    { title: F.FN_PAID_CONTRACT_AMT, label: '还款金额', dataType: 'money', edits: 'qty', isSum: 'qty', width: 180 },
    remark,
  ],
  dataForRow: (row, index, cache) => ({
    ...{ ...row, [F.FN_KID]: String(index), qtydigits: 2 },
    ...accountNames(cache, row['projectid']),
    [F.FN_UNREPAID_CONTRACT_AMT]: numberOf(row['amt']),
    [F.FN_PAID_CONTRACT_AMT]: numberOf(row['qty']),
    [F.FN_REMARK]: textOf(row['remark']),
  }),
  cssClassForCell: cellClass,
  cssClassForRow: (view) => (view[F.FN_REMARK] ? 'has-error' : ''),
};

export const securitiesReturn: PopupLooks = {
  // quantities are typed there, so it is never left out
  ...{ ...switches, hasRemind: false },
  columns: [
    ...names,
    { title: F.FN_STKCODE, label: '证券代码', sortable: true, width: 76 },
    { title: F.FN_STKNAME, label: '证券名称', sortable: true, width: 80 },
    { title: F.FN_UNREPAID_CONTRACT_QTY, label: '未归还总数量', dataType: 'number', sortable: true, width: 96 },
    { title: F.FN_DUE_AMOUNT, label: '专项到期数量', dataType: 'number', sortable: true, width: 96 },
    { title: F.FN_SHORT_AMOUNT, label: '专项缺口数量', dataType: 'number', sortable: true, width: 96 },
    { title: F.FN_STKHOLDQTY, label: '可还数量', dataType: 'number', sortable: true, width: 76 },
    { title: F.FN_EX_SECURITIES_RATE, label: '还券数量', dataType: 'number', edits: 'qty', isSum: 'qty', width: 110 },
    remark,
  ],
  dataForRow: (row, index, cache) => ({
    ...{ ...row, [F.FN_KID]: String(index) },
    ...accountNames(cache, row['projectid']),
    [F.FN_STKNAME]: stockName(cache, row),
    [F.FN_EX_SECURITIES_RATE]: numberOf(row['qty']),
    [F.FN_REMARK]: textOf(row['remark']),
  }),
  cssClassForCell: cellClass,
  cssClassForRow: (view) => (view[F.FN_REMARK] ? 'has-error' : ''),
};

export function repaymentFault(row: TradeRow): string {
  const [qty, most, available] = ['qty', 'max_repay_amount', 'fin_enrepaid_balance'].map(
    (name) => numberOf(row[name]) || 0,
  ) as [number, number, number];
  if (qty <= most) return '';
  return qty <= available ? '还款金额超过未还总金额，请确认' : '还款金额超过账户最大资金可用金额，请确认';
}

/** What the user has to know of an amount that he typed. */
export function repaymentRemark(row: TradeRow): string {
  const [qty, most] = [numberOf(row['qty']) || 0, numberOf(row['max_repay_amount']) || 0];
  const isLimited = numberOf(row['fin_enrepaid_balance']) < numberOf(row['amt']);
  const isMost = qty > 0 && qty === most && isLimited;
  return (
    repaymentFault(row) || (isMost ? `未还总金额超过账户可用资金，还款金额取最大还款金额${most.toFixed(2)}元。` : '')
  );
}

/** More than is owed or held can't go back. */
export function returnRemark(row: TradeRow): string {
  const of = (field: string) => numberOf(row[field]) || 0;
  if (of('qty') > of('unrepaid_contract_qty')) return '还券数量超过未归还总数量';
  // '' while its counter is asked
  return row['stkholdqty'] !== '' && of('qty') > of('stkholdqty') ? '还券数量超过可还数量' : '';
}
