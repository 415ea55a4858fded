import {
  PBDicts as F,
  getStkid,
  instr_sub_type_const,
  PriceMode,
  PriceType,
  type TradeRow,
  toDataset,
} from '@ob/trade';

// The tables that requests about existing instructions and orders carry: a column's name, and where its value comes from.
// What travels under another name than the record's field stands here and nowhere else.

type Column = readonly [name: string, value: (row: TradeRow) => unknown];

const field =
  (name: string, otherwise?: unknown) =>
  (row: TradeRow): unknown =>
    otherwise === undefined ? row[name] : row[name] || otherwise;

const instrsno: Column = ['instrsno', field(F.FN_INSTRSNO)];
const modification: Column = ['instrsno_modi', field(F.FN_INSTRSNOMODI)];
const projectid: Column = ['projectid', field(F.FN_PROJECTID)];
const combid: Column = ['combid', field(F.FN_COMBID)];
const schemeid: Column = ['schemeid', field(F.FN_SCHEMEID)];
const stkid: Column = ['stkid', getStkid];
const bsflag: Column = ['bsflag', field(F.FN_BSFLAG)];
const market: Column = ['market', field(F.FN_MARKET)];
const remark: Column = ['remark', field(F.FN_REMARK)];
const server: Column = ['serverid', () => '1'];
const original: Column = ['ori_paramvalue', field(F.FN_ORI_PARAM_VALUE_INSTR_STK)];
const place = [projectid, combid, schemeid, stkid, bsflag];

const chased: readonly Column[] = [
  ['instrsno', field(F.FN_INSTRSNO, 0)],
  ['instrsno_modi', field(F.FN_INSTRSNOMODI, 0)],
  projectid,
  combid,
  ['schemeid', field(F.FN_SCHEMEID, 0)],
  stkid,
  bsflag,
  ['direction', field(F.FN_DIRECTION, 'B')],
  ['hedgeflag', field(F.FN_HEDGEFLAG, '0')],
];

export const requestTables = {
  cancelInstr: [instrsno, modification, ...place, market, ['hedgeflag', field(F.FN_HEDGEFLAG, '0')], original],
  cancelOrder: [['ordersno', field(F.FN_ORDERSNO)], instrsno, modification],
  withdraw: [
    ['ordersno', field(F.FN_ORDERSNO)],
    ['orderdate', field(F.FN_ORDERDATE)],
  ],
  rejectDispatch: [server, instrsno, modification, remark, original],
  rejectApprove: [server, projectid, instrsno, modification, stkid, remark, original],
  addOrCancel: [instrsno, modification, projectid, stkid, original],
  rejectSpecial: [instrsno, modification, ...place, original],
  approve: [instrsno, modification, ...place],
  stopAutoAdd: [...chased, ['algoparam', field(F.FN_ALGOPARAM)]],
  autoAdd: [...chased, ['price', field('price')], ['algoparam', field(F.FN_ALGOPARAM)]],
  order: [
    projectid,
    instrsno,
    modification,
    market,
    ['stkcode', field(F.FN_STKCODE)],
    ['orderprice', field(F.FN_EX_EXEC_ORDERPRICE)],
    ['orderqty', field(F.FN_EX_EXEC_ORDERQTY)],
    ['algoparam', field(F.FN_ALGOPARAM)],
    ['limitqty', field('limitqty', -1)],
    ['remark', field(F.FN_REMARK, '')],
    ['instrsubtype', field(F.FN_INSTRSUBTYPE, instr_sub_type_const.instr)],
    ['order_id', field('order_id')],
    ['prodta_no', field('prodta_no')],
    ['ori_paramvalue', field('ori_paramvalue')],
    ['subpricetype', (row) => (row[F.FN_PRICEMODE] === PriceMode.ANY_PRICE ? PriceType.SUBPIRCETYPE : undefined)],
  ],
} as const satisfies Record<string, readonly Column[]>;

export function tableOf(columns: readonly Column[], rows: readonly TradeRow[]): ReturnType<typeof toDataset> {
  return toDataset(
    columns.map(([name]) => name),
    rows.map((row) => columns.map(([, value]) => value(row))),
  );
}

/** For a user who carries the instructions out. */
export function dispatchColumns(orderoperid: unknown): readonly Column[] {
  const quantities: Column[] = [
    ['instrqty', field(F.FN_INSTRQTY)],
    ['instramt', field(F.FN_INSTRAMT)],
  ];
  return [server, instrsno, modification, stkid, ...quantities, ['orderoperid', () => orderoperid], original];
}
