import {
  instr_sub_type_const,
  instrSource,
  isRecord,
  numTypeConst,
  PB_CIF,
  PB_GSDT_BUSIN_CLASS,
  PB_GSDT_InstrType,
  price_amend_val,
  type TradeRow,
  textOf,
  toDataset,
} from '@ob/trade';
import { changeData } from './param-change';

// Instructions as the request service takes them.

export type InstrOrderRequest = {
  readonly datas?: readonly TradeRow[];
  readonly params?: TradeRow;
  /** The rows name the shareholder card that they trade on. */
  readonly isMultiShareholder?: boolean;
};

/** What an instruction says of itself, unless its business says otherwise. */
export function defaultInstrParams(overrides: TradeRow = {}): TradeRow {
  return {
    instrflag: PB_CIF.Intst_Direct,
    instrtype: PB_GSDT_InstrType.Single,
    instrsubtype: instr_sub_type_const.instr,
    ...{ targettype: numTypeConst.NUM_TYPE, targetvalue: 0, businclass: PB_GSDT_BUSIN_CLASS.MKT },
    ...{ remark: '', instrsource: instrSource.ob, offsettype: price_amend_val.ABS_PRICE_CTRL, offset: 0 },
    ...{ investstrategy: '', risk_precalc: '0' },
    ...overrides,
  };
}

/** The part of an order row that goes into an instruction. */
export function instrRowOf(row: TradeRow, ori_paramvalue: unknown = {}): TradeRow {
  const { projectid, pricemode, pricetype, price, qty, market, stkcode, bsflag, cashgroup_prop, secuid } = row;
  return {
    ...{ projectid, combid: 0, pricemode, pricetype, price, qty, market, stkcode, bsflag, hedgeflag: '0' },
    ...(cashgroup_prop ? { cashgroup_prop } : {}),
    ...(secuid ? { secuid } : {}),
    ori_paramvalue,
  };
}

/** What the firm knows of one security of an instruction. Another column would be refused. */
export const instrColumns: ReadonlySet<string> = new Set(
  `price instrqty market bsflag stkcode algostatus algoparam hedgeflag projectid limitqty pricemode realpricetype direction ori_paramvalue stktype instramt cashgroup_prop targetprojectid targetqty chaneltype strategy_id paramvalue order_id prodta_no local_report_no appoint_id ori_appoint_status otherstkid recommender compact_id_str ignore_partial_check autotrans purchase_channel t0_batchsno related_instrsno exceedflag trademode postpone_flag end_date otc_sp_tag algovalue hopedate algotaskid secuid credit_flag exec_strategy_id`.split(
    /\s+/,
  ),
);
/** What screens call some of them. */
const ownNames = new Set(['qty', 'pricetype', 'applyqty1']);

export const isKnownColumn = (name: string): boolean => instrColumns.has(name) || ownNames.has(name);

export function knownColumns(row: TradeRow): TradeRow {
  return Object.fromEntries(Object.entries(row).filter(([name]) => isKnownColumn(name)));
}

/**
 * One request a row, or for a basket one an account and scheme: the firm files an instruction under one project, and the
 * request goes to the servers that hold it.
 */
export function instrRequests({ datas = [], params, isMultiShareholder = false }: InstrOrderRequest): TradeRow[] {
  const told = defaultInstrParams(params);
  const { $autoAddOrder: _isInRows, ...given } = told;
  const { header, keysVal } = changeData(told);
  const common = { ...given, ...header };
  const isSingle = textOf(common['instrtype']) === PB_GSDT_InstrType.Single;
  const groups = new Map<unknown, { schemeid: unknown; rows: TradeRow[] }>();
  for (const [index, data] of datas.entries()) {
    const { schemeid, ...row } = columnsOf(data, isMultiShareholder);
    for (const { name, value } of keysVal) row[name] = value(row) ?? '';
    const key = isSingle ? index : `${row['projectid']}_${schemeid || 0}`;
    const group = groups.get(key) ?? { schemeid, rows: [] };
    groups.set(key, group);
    group.rows.push(row);
  }
  return [...groups.values()].map(({ schemeid, rows }) => ({
    ...(schemeid ? { schemeid } : {}),
    ...common,
    instrstk: tableOf(rows),
  }));
}

/** Screens say `qty` and `pricetype` where the firm says `instrqty` and `realpricetype`. */
function columnsOf(data: TradeRow, isMultiShareholder: boolean): TradeRow & { schemeid?: unknown } {
  const { fund, amt: _isWorkedOut, qty, pricetype, secuid, ...row } = data;
  const account = isRecord(fund) ? fund : {};
  return {
    ...row,
    projectid: row['projectid'] ?? account['projectid'],
    combid: row['combid'] ?? account['combid'] ?? 0,
    ...(qty === undefined ? {} : { instrqty: qty }),
    ...(pricetype === undefined ? {} : { realpricetype: pricetype }),
    ...(isMultiShareholder && secuid ? { secuid } : {}),
  };
}

function tableOf(rows: readonly TradeRow[]): ReturnType<typeof toDataset> {
  const keys = [...new Set(rows.flatMap(Object.keys))];
  return toDataset(
    keys,
    rows.map((row) => keys.map((key) => row[key])),
  );
}
