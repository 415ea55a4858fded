import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import type { Row } from './records';

// Callers write requests the way screens hold them: tables of columns and rows, codes as letters, numbers as texts. The
// request messages want lists of records, character codes and whole numbers. The same step finds the group of the firm's
// servers that holds the account, which goes into the header.

/** A table as callers give it. */
export interface Dataset {
  keys: readonly string[];
  rows: readonly (readonly unknown[])[];
}

/** Which group of servers holds a project, and which project an instruction belongs to. */
export interface ServerGroups {
  groups: readonly { projectid: number | string; servergroup: number | string }[];
  /** By instruction number, "_" and modification number. */
  instructionProjects: Readonly<Record<string, number | string>>;
}

/** Fields whose letter travels as its character code. */
const charKeys = new Set(
  `ftinstrsubtype instrsubtype offsettype targettype instrtype algostatus hedgeflag market pricemode realpricetype
  direction td_close newscheme instrsource ishedgestategy stktype cashgroup_prop chaneltype straightmode reduction_type
  avlcheckflag contract_type approveflag sz_pricetype sh_pricetype bj_pricetype ft_pricetype pricetype hk_pricemode
  hk_pricetype bond_pricemode bond_pricetype autoflag cancelflag cancelinstrflag subpricetype status preinstr_flag
  instr_type price_mode price_type stat class_type impawn_bs opertype cancel_source credit_flag`.split(/\s+/),
);
/** Whole numbers that may come as texts. */
const intKeys = ['schemeid', 'hedge_ft_schemeid', 'advicesno', 'tasksno'];
/** Records that travel as JSON text. */
const stringKeys = ['ori_paramvalue', 'paramvalue'];

/**
 * Columns of all tables about instructions, by which server groups are found and notices are written. Many messages have
 * no field for them. Any other column that a message does not know is a mistake, and its values would be lost.
 */
export const commonColumns: ReadonlySet<string> = new Set(
  `projectid combid schemeid instrsno_modi serverid bsflag market direction hedgeflag risk_precalc remark
  ori_paramvalue`.split(/\s+/),
);

export interface ConvertedRequest {
  params: Row;
  serverGroup: number;
}

/** The parameters as the function's message wants them, and the server group. The caller's record stays as it is. */
export function convertRequest(funcid: number, params: Row | readonly Row[], groups: ServerGroups): ConvertedRequest {
  const converted = convertRecord(isList(params) ? adviceList(params) : params);
  const given = converted.header_server_group;
  const started = typeof given === 'number' && given ? given : 0;
  const rule = rules.get(funcid);
  if (!rule) return { params: converted, serverGroup: started };
  for (const [list, tables] of Object.entries(rule.lists ?? {})) {
    converted[list] ??= rowsToObjects(firstOf(converted, tables), convertRecord);
  }
  if (rule.record) converted[rule.record.name] ??= rowsToObjects(converted[rule.record.table], convertRecord)[0];
  const serverGroup = rule.group(converted, groups) ?? started;
  // no message has a field for tables, and an order should not have to carry its rows twice to the socket
  for (const table of [...Object.values(rule.lists ?? {}).flat(), rule.record?.table]) {
    if (table) converted[table] = undefined;
  }
  return { params: converted, serverGroup };
}

/** Advices are refused and cancelled by their list alone. */
function adviceList(advices: readonly Row[]): Row {
  return { advice_list: advices, projectid: advices[0]?.projectid };
}

/** A copy with letters as codes at any depth, and whole numbers and JSON texts at the top. */
export function convertRecord(record: Row): Row {
  const converted = withCodes(record) as Row;
  for (const key of intKeys) {
    if (key in converted && typeof converted[key] !== 'number') converted[key] = leadingInteger(converted[key]);
  }
  for (const key of stringKeys) {
    if (typeof converted[key] === 'object' && converted[key]) converted[key] = JSON.stringify(converted[key]);
  }
  return converted;
}

function withCodes(value: unknown): unknown {
  if (isList(value)) return value.map(withCodes);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, member]) => [
      key,
      typeof member === 'string' && member && charKeys.has(key) ? member.charCodeAt(0) : withCodes(member),
    ]),
  );
}

/** The number that a text begins with, 0 for none. One too long for a number stays text, or it would change. */
function leadingInteger(value: unknown): number | string {
  const digits = typeof value === 'string' ? (/^\s*([+-]?\d+)/.exec(value)?.[1] ?? '0') : '0';
  return Number.isSafeInteger(Number(digits)) ? Number(digits) : digits;
}

/** One record a row. What is no table, or an empty one, has none. */
export function rowsToObjects(table: unknown, convert: (record: Row) => Row = (record) => record): Row[] {
  if (!isDataset(table) || !table.keys.length) return [];
  return table.rows.flatMap((row) =>
    row ? [convert(Object.fromEntries(table.keys.map((key, column) => [key, row[column]])))] : [],
  );
}

/** A basket has hundreds of them. */
function firstRow(table: unknown): Row | undefined {
  if (!isDataset(table)) return undefined;
  const row = table.rows.find(Boolean);
  return rowsToObjects({ keys: table.keys, rows: row ? [row] : [] })[0];
}

function isList(value: unknown): value is readonly Row[] {
  return Array.isArray(value);
}

function isDataset(value: unknown): value is Dataset {
  const table = value as Partial<Dataset> | null | undefined;
  return isList(table?.keys) && isList(table?.rows);
}

function firstOf(params: Row, names: readonly string[]): unknown {
  return names.map((name) => params[name]).find((value) => value !== undefined && value !== null);
}

// Server groups. Whatever is missing on the way to one gives group 0, which every server takes.

export function groupOfProject(projectid: unknown, { groups }: ServerGroups): number {
  if (projectid === undefined || projectid === null || projectid === '') return 0;
  const found = groups.find((group) => Number(group.projectid) === Number(projectid));
  return Number(found?.servergroup) || 0;
}

/** Only the first row decides. An instruction's own project goes before the one that the row names. */
export function groupOfDataset(table: unknown, groups: ServerGroups): number {
  const first = firstRow(table);
  if (!first) return 0;
  const byInstruction = 'instrsno' in first && 'instrsno_modi' in first;
  const project = byInstruction && groups.instructionProjects[`${first.instrsno}_${first.instrsno_modi}`];
  return groupOfProject(project || first.projectid, groups);
}

/** Undefined leaves the group that the caller asked for. */
type GroupOf = (params: Row, groups: ServerGroups) => number | undefined;

interface Rule {
  /** Lists of the message, each built from the first of these tables that is there, unless the caller gives the list. */
  lists?: Record<string, string[]>;
  /** A single record of the message, built from the first row of a table. */
  record?: { name: string; table: string };
  group: GroupOf;
}

const ofTable =
  (...tables: string[]): GroupOf =>
  (params, groups) =>
    groupOfDataset(firstOf(params, tables), groups);

const ofProject =
  (...path: (string | number)[]): GroupOf =>
  (params, groups) =>
    groupOfProject(
      path.reduce<unknown>((value, step) => (value as Row | undefined | null)?.[step], params),
      groups,
    );

/** For callers that give the finished list: its first record counts as a table of one row. */
function ofList(params: Row, list: string, groups: ServerGroups): number | undefined {
  const first = isList(params[list]) ? params[list][0] : undefined;
  if (!first) return undefined;
  return groupOfDataset('keys' in first ? first : { keys: Object.keys(first), rows: [Object.values(first)] }, groups);
}

const instruction: Rule = {
  lists: { ft_instrstkpack_list: ['ft_instrstk'], instrstkpack_list: ['instrstk'] },
  group(params, groups) {
    const table = [params.instrstk, params.ft_instrstk].find(firstRow);
    return table ? groupOfDataset(table, groups) : ofList(params, 'instrstkpack_list', groups);
  },
};

const approval: Rule = { lists: { objInstrstkpack_list: ['parampack'] }, group: ofTable('parampack') };
const algorithm: Rule = {
  group(params, groups) {
    const operations = isList(params.master_operate_list) ? params.master_operate_list : [];
    // the function has no field for it
    params.master_operate_list = operations.map(({ projectId: _, ...operation }) => operation);
    return groupOfProject(operations[0]?.projectId, groups);
  },
};
const project: Rule = { group: ofProject('projectid') };
const counter: Rule = {
  group(params, groups) {
    if (!params.withServerGroupParam) return undefined;
    delete params.withServerGroupParam;
    return groupOfProject(params.projectid, groups);
  },
};

const rules = new Map<number, Rule>([
  [PB_LBM.INSTR_ORDER_MULTI, instruction],
  [PB_LBM.HEDGE_INSTR_ORDER, instruction],
  [PB_LBM.RISK_PRECALC, instruction],
  [
    PB_LBM.BATCH_INSTR_CANCEL,
    {
      lists: { instrcancelstk_list: ['instrstk', 'instr'] },
      group: (params, groups) =>
        params.instrstk || params.instr
          ? ofTable('instrstk', 'instr')(params, groups)
          : ofList(params, 'instrcancelstk_list', groups),
    },
  ],
  [
    PB_LBM.BATCH_ADDITIONAL_ORDER,
    { lists: { objInstrstkpack_list: ['instrstk', 'instr'] }, group: ofTable('instrstk', 'instr') },
  ],
  [PB_LBM.AUTO_ADD_ORDER_STOP, { lists: { objInstrstkpack_list: ['instrstk'] }, group: ofTable('instrstk') }],
  [PB_LBM.BATCH_INSTR_APPROVE_REJECT, approval],
  [PB_LBM.BATCH_INSTR_APPROVE, approval],
  [PB_LBM.BATCH_ORDER, { lists: { OrderByInsStk_list: ['orderbp'] }, group: ofTable('orderbp') }],
  [PB_LBM.OB_STRATEGY_MODIFY, { lists: { HedgeParam_Stk_list: ['instr'] }, group: ofTable('instr') }],
  [PB_LBM.SCHEME_MANAGER_FUNC, { record: { name: 'mts_schemeinfo', table: 'parampack' }, group: ofTable('parampack') }],
  [PB_LBM.ORDER_CANCEL, { lists: { order_list: ['instrs'] }, group: ofTable('instrs') }],
  [PB_LBM.REVERSEREPO_ORDER, { group: ofProject('strategy_log', 'projectid') }],
  [PB_LBM.KELVOSTRGTASK_MANAGE, { group: ofProject('taskinfo', 'stkinfo_list', 0, 'projectid') }],
  [PB_LBM.STOP_ALGO_OPERATE, algorithm],
  [PB_LBM.RESTART_ALGO_OPERATE, algorithm],
  [PB_LBM.MODIFY_ALGO_OPERATE, algorithm],
  [PB_LBM.BAND_ALGO_OPERATE, algorithm],
  [PB_LBM.EDIT_AGENT_TRADE, project],
  [PB_LBM.REMOVE_AGENT_TRADE, project],
  [PB_LBM.STOP_AGENT_TRADE, project],
  [PB_LBM.ALLIN_INSTR_ORDER, project],
  [PB_LBM.ALGO_TASK_MANAGE, project],
  [PB_LBM.QUERY_AMOUNT_FROM_UF20, counter],
  [PB_LBM.QUERY_AMOUNT_FROM_UFT, counter],
  [PB_LBM.QUERY_AMOUNT_FROM_UF20JG, counter],
  [PB_LBM.QUERY_AMOUNT_FROM_ATP, counter],
  [PB_LBM.QUERY_AMOUNT_FROM_CREDIT_ATP, counter],
  [PB_LBM.QUERY_AMOUNT_FROM_HTS, counter],
  [PB_LBM.CMTL_INSTRANSFER, { group: ofProject('transfer_list', 0, 'projectid') }],
  [PB_LBM.ADVICE_REFUSE, project],
  [PB_LBM.ADVICE_CANCEL, project],
]);
