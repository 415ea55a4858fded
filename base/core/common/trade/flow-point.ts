import { Dict } from '../vocabulary/captions';
import { instr_status_const as status } from '../vocabulary/codes';
import { PBDicts } from '../vocabulary/pbdicts';
import { recordsIn, type TradeRow, textOf } from './row';

// Who has to act on an instruction now. A wrong answer shows an order to the wrong person, so each pair of flow type and
// status stands in one table. The status is the row's `FN_EX_INSTRSTATUS`, which its keeper stores first.

const {
  FN_AWAIT_LIST,
  FN_DIRECTOPERID,
  FN_DIRECTOPERNAME,
  FN_EX_INSTRSTATUS,
  FN_FLOWTYPE,
  FN_FLOW_TRANSFER_COUNT,
  FN_PREOPER_ID,
  FN_PREOPER_NAME,
} = PBDicts;

export type FlowPoint = 'nil' | 'instr' | 'order' | 'instrDispatch';
export type Post = 'nil' | 'ia' | 'assessor' | 'dealer' | 'im' | 'oa';

type Column = 0 | 1 | 2 | 3;

/** Placed alone; approved once; approved several times; traded without approval. */
const columns: Readonly<Record<string, Column>> = { 0: 0, 1: 1, 3: 1, 5: 2, 6: 2, 7: 2, 8: 2, 2: 3, 4: 3 };

const backToInstr: readonly FlowPoint[] = ['instr', 'instr', 'instr', 'instr'];

const points: Readonly<Record<string, readonly FlowPoint[]>> = {
  [status.modifyied]: ['instr', 'nil', 'nil', 'instr'],
  [status.ExecReject]: ['instr', 'nil', 'instr', 'instr'],
  [status.ApproveReject]: ['instr', 'instr', 'instr', 'nil'],
  [status.ApproveComplete]: ['instr', 'instr', 'instr', 'nil'],
  [status.NotApprove]: ['instr', 'order', 'instrDispatch', 'nil'],
  [status.NotExec]: ['instr', 'nil', 'order', 'order'],
  [status.canceled]: backToInstr,
  [status.NotOrder]: backToInstr,
  [status.ExecComplete]: backToInstr,
  [status.OrderComplete]: backToInstr,
  [status.cancelling]: backToInstr,
  [status.aftersingle]: backToInstr,
  [status.ExecFail]: backToInstr,
  [status.OrderFail]: backToInstr,
  [status.settle]: backToInstr,
  [status.AllMatch]: backToInstr,
};

/** The step at which an instruction stands; none for a flow type that doesn't exist. */
export function getFlowPoint(row: TradeRow | null | undefined): FlowPoint | undefined {
  const flow = textOf(row?.[FN_FLOWTYPE]);
  const state = textOf(row?.[FN_EX_INSTRSTATUS]);
  if (!flow || !state) return 'nil';
  const column = columns[flow];
  return column === undefined ? undefined : (points[state]?.[column] ?? 'nil');
}

const posts: Readonly<Record<string, Partial<Record<FlowPoint, Post>>>> = {
  0: { instr: 'im', instrDispatch: 'assessor', order: 'im' },
  1: { instr: 'im', order: 'assessor' },
  2: { instr: 'im', instrDispatch: 'assessor', order: 'dealer' },
  3: { instr: 'ia', order: 'assessor' },
  4: { instr: 'ia', order: 'dealer' },
  5: { instr: 'im', instrDispatch: 'assessor', order: 'dealer' },
  6: { instr: 'im', instrDispatch: 'assessor', order: 'dealer' },
  7: { instr: 'ia', instrDispatch: 'assessor', order: 'dealer' },
  8: { instr: 'ia', instrDispatch: 'assessor', order: 'dealer' },
};

/** The post that acts at a step. */
export function getFlowPointPost(flowType: unknown, point: FlowPoint | undefined): Post {
  return (point && posts[textOf(flowType)]?.[point]) || 'nil';
}

/** Who has to act: 张三(1001), several of them joined. */
export function getCurrentProcessor(point: FlowPoint | undefined, row: TradeRow | null | undefined): string {
  if (!row || !point || point === 'nil') return '';
  if (point === 'instr') return person(row[FN_DIRECTOPERNAME], row[FN_DIRECTOPERID]);
  return awaitListOf(row)
    .map((user) => person(user['username'], user['userid']))
    .join('，');
}

export function getPreProcessor(point: FlowPoint | undefined, row: TradeRow | null | undefined): string {
  return row && point && point !== 'nil' ? person(row[FN_PREOPER_NAME], row[FN_PREOPER_ID]) : '';
}

/** The way of an instruction in words, with the number of approvals that it takes: 投顾–>审批员x2->交易员 */
export function getFlowText(row: TradeRow): string | undefined {
  const count = textOf(row[FN_FLOW_TRANSFER_COUNT]);
  return Dict.flowTypeCn[textOf(row[FN_FLOWTYPE])]?.replace('xN', count && `x${count}`);
}

export function awaitListOf(row: TradeRow): TradeRow[] {
  const users = row[FN_AWAIT_LIST];
  return recordsIn(users);
}

function person(name: unknown, id: unknown): string {
  const number = textOf(id);
  return number ? `${textOf(name)}(${number})` : textOf(name);
}
