import {
  accountOrders,
  accountValues,
  captionIn,
  captionOf,
  cellClassOf,
  columnTable,
  Dict,
  PBDicts as F,
  formatPercent,
  getBsflagColor,
  isReitsStkType,
  type ListDescription,
  numberOf,
  type RowHost,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { SearchFilterKey } from '../../lists/common/filters';
import {
  type AgreementType,
  type BusinessDays,
  type ContractKind,
  contractSno,
  isContractOf,
  isOfKind,
} from './contracts';

// Contracts that run, by when they fall due.

export interface ContractListHost extends RowHost {
  readonly source: ListDescription['source'];
  readonly days: BusinessDays;
  readonly actions: NonNullable<ListDescription['actions']>;
  readonly drawings: NonNullable<ListDescription['drawings']>;
  /** The user wants another one like it. */
  readonly open: NonNullable<ListDescription['open']>;
  /** Something was asked for today. */
  isOperated(contract: TradeRow): boolean;
  stktype(contract: TradeRow): string;
  /** The firm takes what repos in Shenzhen agree on besides. */
  hasAgreedNumbers(): boolean;
}

const sortable = true;
const NUMBER = 'contractSno';
export const PLEDGE = 'impawn_list';

const before = [
  { title: F.FN_FUNDNAME_PROJECTNAME, label: '产品/账户', sortable, width: 220 },
  { title: NUMBER, label: '合约编号', width: 90 },
  { title: F.FN_REPUR_MATCHTIME, label: '成交日期', dataType: 'date', sortable, sortMapping: F.FN_TRDDATE, width: 90 },
] as const;
const state = {
  ...{ title: F.FN_REPUR_EX_BRP_CONTRACT_STATUS, label: '合约状态', sortable, width: 90 },
  sortMapping: F.FN_REPUR_BRP_CONTRACT_STATUS,
} as const;
const after = [
  { title: F.FN_REPUR_BRP_CONTRACT_TYPE, label: '合同类型', width: 76 },
  { title: F.FN_REPUR_PROP_SEAT_NO, label: '对手交易员', width: 84 },
  { title: F.FN_REPUR_OPPO_AGENCY_NAME, label: '对手交易商', width: 120 },
  { title: F.FN_REPUR_OPPO_BOND_INVESTOR_ID, label: '对手交易主体', width: 96 },
  { title: F.FN_REPUR_TRADER_ID, label: '本方交易员', width: 84 },
  { title: F.FN_REMARK, label: '备注' },
] as const;

const repoColumns = columnTable([
  ...before,
  { title: F.FN_BSFLAG_S, label: '回购方向', sortable, sortMapping: F.FN_BSFLAG, width: 84 },
  { title: F.FN_STKCODE, label: '质押券代码', sortable, width: 84 },
  { title: F.FN_STKNAME, label: '质押券名称', sortable, width: 96 },
  state,
  { title: F.FN_BB_MATCHDATE, label: '回购到期日', dataType: 'date', sortable, width: 96 },
  { title: F.FN_MATCHPRICE, label: '回购利率', sortable, width: 72 },
  { title: F.FN_MATCHAMT, label: '成交金额', dataType: 'money', sortable, width: 110 },
  { title: F.FN_BB_INTR, label: '回购利息', dataType: 'money', sortable, width: 90 },
  { title: F.FN_CLEARAMT, label: '到期结算金额', dataType: 'money', sortable, width: 110 },
  { title: F.FN_MATCHQTY, label: '质押数量', dataType: 'number', sortable, width: 80 },
  { title: F.FN_TOTAL_TICKETPRICE, label: '券面总额', dataType: 'money', sortable, width: 110 },
  { title: F.FN_EXCHRATE, label: '折算比例', sortable, width: 76 },
  { title: F.FN_BB_DAYS, label: '回购期限', dataType: 'number', sortable, width: 76 },
  { title: F.FN_CASH_HOLDING_DAYS, label: '占款天数', dataType: 'number', sortable, width: 76 },
  ...after,
]);
/** What repos in Shenzhen agree on besides. */
const agreed = columnTable([
  { title: F.FN_GRACE_DAYS, label: '宽限期', dataType: 'number', width: 70 },
  { title: F.FN_REPUR_EX_DISPOSAL_FLAG, label: '处置质押券', width: 84 },
]);

const loanColumns = columnTable([
  ...before,
  { title: F.FN_BSFLAG_S, label: '借贷方向', sortable, sortMapping: F.FN_BSFLAG, width: 84 },
  { title: F.FN_STKCODE, label: '证券代码', sortable, width: 76 },
  { title: F.FN_STKNAME, label: '证券名称', sortable, width: 96 },
  { title: F.FN_STKTYPE, label: '证券类别', width: 76 },
  state,
  { title: F.FN_BB_MATCHDATE, label: '归还日期', dataType: 'date', sortable, width: 96 },
  { title: F.FN_BBQTYREPAY, label: '应归还数量', dataType: 'number', sortable, width: 90 },
  { title: F.FN_ORDERPRICE, label: '到期年利率', sortable, width: 84 },
  { title: F.FN_BB_INTR, label: '借贷费用', dataType: 'money', sortable, width: 90 },
  { title: F.FN_CLEARAMT, label: '归还金额', dataType: 'money', sortable, width: 100 },
  { title: F.FN_BB_DAYS, label: '借贷期限', dataType: 'number', sortable, width: 76 },
  { title: PLEDGE, label: '质押库', width: 64, isDrawn: true },
  { title: F.FN_SOURCE_TYPE, label: '发起方', width: 70 },
  ...after,
  { title: F.FN_OPPO_BOND_INVESTOR_TYPE, label: '对手主体类型', width: 96 },
  { title: F.FN_REPUR_BOND_INVESTOR_TYPE, label: '本方主体类型', width: 96 },
]);

const percent = (field: string, decimals: number) => (row: TradeRow) =>
  formatPercent(numberOf(row[field]) || 0, decimals);
const yellow = new Set<string>([
  ...[F.FN_REPUR_MATCHTIME, F.FN_REPUR_BUYBACK_RATE, F.FN_REPUR_FUND_USED_DAYS, F.FN_ORDERPRICE],
  ...[F.FN_REPUR_IMPAWN_AMOUNT, F.FN_MATCHAMT, F.FN_MATCHPRICE, F.FN_REPUR_FUNDER_RATIO],
]);

export function contractList(
  type: AgreementType,
  kind: ContractKind,
  host: ContractListHost,
): ListDescription<SearchFilterKey> {
  const isLoan = type === 'sz_bond_lending';
  const extra = type === 'sz_repurchase' && host.hasAgreedNumbers() ? agreed : [];
  const columns = isLoan ? loanColumns : [...repoColumns, ...extra];
  const plain = cellClassOf(columns);
  const investor = (field: string) => (row: TradeRow) => host.dict('bond_investor_type', textOf(row[field]));
  return {
    ...{ name: `outstanding_agreement_${type}_${kind.id}`, source: host.source, columns, actions: host.actions },
    open: host.open,
    accepts: (row) => isContractOf(type, row) && isOfKind(kind, row, host.days),
    values: {
      ...accountValues(host),
      [NUMBER]: contractSno,
      [F.FN_REPUR_MATCHTIME]: (row) => row[F.FN_TRDDATE],
      [F.FN_BSFLAG_S]: isLoan
        ? captionIn(Dict.lendingDirection, F.FN_BSFLAG)
        : (row) => Dict.TradeBSFlag[textOf(row[F.FN_BSFLAG])]?.text ?? '',
      [F.FN_REPUR_EX_BRP_CONTRACT_STATUS]: captionIn(Dict.bprConstractStatusCn, F.FN_REPUR_BRP_CONTRACT_STATUS),
      [F.FN_REPUR_BRP_CONTRACT_TYPE]: captionIn(Dict.bprConstractTypeCn, F.FN_REPUR_BRP_CONTRACT_TYPE),
      [F.FN_MATCHPRICE]: percent(F.FN_MATCHPRICE, 3),
      [F.FN_ORDERPRICE]: percent(F.FN_ORDERPRICE, 2),
      [F.FN_EXCHRATE]: percent(F.FN_EXCHRATE, 2),
      [F.FN_REPUR_EX_DISPOSAL_FLAG]: captionIn(Dict.disposalFlagCn, F.FN_REPUR_EX_DISPOSAL_FLAG),
      [F.FN_STKTYPE]: (row) => (isReitsStkType(host.stktype(row)) ? '基金' : '债券'),
      [F.FN_SOURCE_TYPE]: captionIn(Dict.orderOriginatorType, F.FN_SOURCE_TYPE),
      [F.FN_OPPO_BOND_INVESTOR_TYPE]: investor(F.FN_OPPO_BOND_INVESTOR_TYPE),
      [F.FN_REPUR_BOND_INVESTOR_TYPE]: investor(F.FN_REPUR_BOND_INVESTOR_TYPE),
    },
    orders: accountOrders(host),
    cellClass(field, row) {
      if (field === F.FN_FUNDNAME_PROJECTNAME) return `white text-left${host.isOperated(row) ? ' hasOperated' : ''}`;
      if (field === F.FN_BSFLAG_S) return `${getBsflagColor(row, 'match')} text-left`;
      if (field === F.FN_REPUR_EX_BRP_CONTRACT_STATUS) {
        const code = row[F.FN_REPUR_BRP_CONTRACT_STATUS];
        return `${captionOf(Dict.bprConstractStatusCn, code)?.color ?? ''} text-left`.trim();
      }
      return yellow.has(field) ? 'yellow1 data' : plain(field);
    },
    drawings: host.drawings,
    filters: ['stock'],
    sort: [
      { sortKey: F.FN_BB_MATCHDATE, asc: true },
      { sortKey: F.FN_TRDDATE, asc: false },
    ],
    empty: `没有${kind.label}`,
    exportName: kind.label,
  };
}
