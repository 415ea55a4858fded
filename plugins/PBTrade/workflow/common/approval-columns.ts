/*
 * Puts together the columns of those kinds of instruction that have a layout of their own, from
 * small groups that several kinds share. The groups are spread into approvalColumns, where
 * sortableColumnsOf joins them with the column descriptions of the business. Kinds without an
 * entry are left to the caller to fill in. detailColumns goes the other way: it takes the columns
 * of a kind and drops those whose title is in `usual`, so a field that is added to a shared group
 * may also vanish from the details.
 */
import {
  PBDicts as F,
  instrColumnsWithAlgo,
  type ListDescription,
  otcFundInstrColumns,
  quoteRepoInstrColumns,
  sortableColumnsOf,
} from '@ob/trade';
import type { ApprovalKind } from './approval-kinds';

// The columns of what isn't traded like shares: what two sides have agreed on, and what is asked of a counter.

const who = [
  { title: F.FN_INSTRSNO_S, label: '指令编号', width: 84, sortMapping: F.FN_INSTRSNO },
  { title: F.FN_DIRECTTIME_S, label: '下达时间', width: 82 },
  { title: F.FN_FUNDNAME_PROJECTNAME, width: 168, minWidth: 150 },
];
/**
 * Each list in approvalColumns ends with these.
 */
const how = [
  { title: F.FN_EX_INSTRSTATUS_S, width: 84 },
  { title: F.FN_DIRECTOPERNAME, label: '下达人', width: 64 },
  { title: F.FN_REMARK, minWidth: 60 },
];
/**
 * The same two fields as in `pledge` under other labels: here the bond itself is traded, lent or
 * borrowed.
 */
const bond = [
  { title: F.FN_STKCODE, label: '债券代码', width: 76 },
  { title: F.FN_STKNAME, label: '债券名称', width: 92 },
];
/**
 * For agreed repos, where the bond only secures the money. Details leave these out too, as `usual`
 * goes by title and not by label.
 */
const pledge = [
  { title: F.FN_STKCODE, label: '质押券代码', width: 86 },
  { title: F.FN_STKNAME, label: '质押券名称', width: 92 },
];
/**
 * Agreed repos and bond lending don't use it: they read their direction from FN_REPUR_ENTRUST_BS,
 * which isn't in `usual` and so stays in their details.
 */
const side = { title: F.FN_BSFLAG_S, label: '方向', width: 108 };
/** Who passes a cancel must not take it for the order. */
const asked = { title: F.FN_EX_CURRENT_INSTROPERTYPE_S, label: '操作', width: 60, minWidth: 48 };
/**
 * `as const` keeps the data type the literal 'price'; without it TypeScript would widen it to
 * string. Bond lending shows the same field as a yearly rate, with its own label and as text.
 */
const price = {
  title: F.FN_INSTRPRICE,
  label: '价格',
  dataType: 'price',
  dataTypeParam: undefined,
  width: 78,
} as const;
/**
 * Counted in bonds, for fixed income, agreed repos and bond lending. Lists that name the bare
 * field keep the label it has elsewhere.
 */
const bonds = { title: F.FN_INSTRQTY, label: '数量(张)', width: 84 };
const money = { title: F.FN_INSTRAMT, label: '金额', width: 112 };
const declared = { title: F.FN_REPUR_EX_ENTRUST_PROP_INSTR, label: '申报类型', width: 84 };
/** By what the exchange matches both sides. */
const agreedNumber = { title: F.FN_CONTRACTNO, label: '约定编号', width: 84 };
/**
 * Reads like `agreedNumber` on the screen but comes from another field: fixed income and agreed
 * repos have their number here, block trades in FN_CONTRACTNO. Neither is in `usual`, so details
 * show them.
 */
const conferNumber = { title: F.FN_REPUR_EX_INSTR_CBPCONFER_ID, label: '约定编号', width: 84 };
const orderNumber = { title: F.FN_REPUR_ENTRUST_NO, label: '订单编号', width: 96 };
const trader = { title: F.FN_TRDRIVALTRADER, label: '对手方交易员', width: 96 };

/**
 * Shares, futures and stock options have no entry, and a reader of this record must allow for
 * that. The columns stand in the order written. 报价回购 picks the first and third of `who` by index
 * and puts `instrdatetime` between them, so `who` can't be reordered without changing that list.
 */
export const approvalColumns: Readonly<Partial<Record<ApprovalKind, ListDescription['columns']>>> = {
  bt: sortableColumnsOf(
    [instrColumnsWithAlgo],
    [
      ...[...who, F.FN_STKCODE, F.FN_STKNAME, side, asked, price, F.FN_INSTRQTY, money, agreedNumber],
      ...[{ title: F.FN_TARGETSEAT, label: '对方席号', width: 76 }, { title: F.FN_CONTACTOR, label: '联系人' }, ...how],
    ],
  ),
  fi: sortableColumnsOf(
    [instrColumnsWithAlgo],
    [
      ...[...who, ...bond, side, asked, price, bonds, money],
      { title: F.FN_SETTLE_TYPE_S, label: '结算方式', width: 92 },
      ...[{ title: F.FN_SETTLE_PERIOD_S, label: '清算效率', width: 76 }, conferNumber, orderNumber, trader, ...how],
    ],
  ),
  qr: sortableColumnsOf(
    [quoteRepoInstrColumns],
    [
      ...[who[0]!, { title: 'instrdatetime', width: 140 }, who[2]!],
      ...[F.FN_STKCODE, F.FN_STKNAME, F.FN_BSFLAG_S, asked, 'expire_year_rate', F.FN_INSTRAMT, F.FN_INSTRQTY],
      ...['postpone_flag', 'end_date', ...how],
    ],
  ),
  rp: sortableColumnsOf(
    [instrColumnsWithAlgo],
    [
      ...[...who, { title: F.FN_REPUR_ENTRUST_BS, label: '方向', width: 64 }, asked, declared, ...pledge],
      { title: F.FN_REPUR_EX_PRICE, label: '回购利率', width: 76 },
      ...[bonds, { title: F.FN_REPUR_EX_MATCHAMT, label: '成交金额', dataType: 'money', width: 112 } as const],
      { title: F.FN_REPUR_EX_BUY_BACK_DAYS, label: '回购天数', dataType: 'number', width: 72 },
      { title: F.FN_REPUR_EX_INTEREST, label: '回购利息', dataType: 'money', width: 92 },
      ...[conferNumber, trader, ...how],
    ],
  ),
  cw: sortableColumnsOf(
    [otcFundInstrColumns],
    [
      ...[...who, F.FN_STKCODE, F.FN_STKNAME, F.FN_BSFLAG_S, asked, F.FN_INSTRAMT, F.FN_INSTRQTY],
      // a code is no number
      ...[{ title: F.FN_EXCHANGECODE, dataType: 'string', width: 88 } as const, F.FN_EXCHANGENAME, ...how],
    ],
  ),
  zqjd: sortableColumnsOf(
    [instrColumnsWithAlgo],
    [
      ...[...who, { title: F.FN_REPUR_ENTRUST_BS, label: '方向', width: 76 }, asked, declared, ...bond],
      ...[{ title: F.FN_INSTRPRICE, label: '到期年利率', dataType: 'string', width: 84 } as const, bonds],
      { title: F.FN_TOTAL_TICKETPRICE, label: '面额总额', dataType: 'money' },
      { title: F.FN_BB_DAYS, label: '借贷期限(天)', dataType: 'number' },
      { title: F.FN_SETTL_CURR_AMT, label: '到期结算金额', dataType: 'money' },
      ...[{ title: F.FN_REPUR_EX_BPRSRCSTATUS_INSTR, label: '续作对手方' }, trader, ...how],
    ],
  ),
  zqsb: sortableColumnsOf(
    [instrColumnsWithAlgo],
    [...who, F.FN_STKCODE, F.FN_STKNAME, side, asked, F.FN_INSTRQTY, F.FN_EX_TRADE_MARKET, ...how],
  ),
};

/** Of futures, whose side says only whether they are bought or sold. */
export const lots = sortableColumnsOf(
  [],
  [
    { title: F.FN_EX_TRADE_FLAG, label: '开平方向', width: 72 },
    { title: F.FN_HEDGEFLAG_S, label: '投保类型', width: 72 },
  ],
);
/** Told of every instruction, whatever its business. */
const usual = new Set<string>([
  ...[...who, ...how, ...bond, side, asked, price, bonds, money].map(({ title }) => title),
  ...['instrdatetime', F.FN_REPUR_EX_PRICE],
]);

/** What has to be known of an instruction of this kind besides. */
export const detailColumns = (kind: ApprovalKind): ListDescription['columns'] =>
  kind === 'ft' ? lots : (approvalColumns[kind] ?? []).filter(({ title }) => !usual.has(title));
