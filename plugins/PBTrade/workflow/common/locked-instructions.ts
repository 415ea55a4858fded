import {
  PBDicts as F,
  instr_status_const,
  isAwaitApprover,
  isAwaitTrader,
  isRefuseApprover,
  type TradeRow,
  textOf,
  type Workflow,
  WorkflowMode,
} from '@ob/trade';

// Where the firm gives an instruction to several people at once, the first to act has it. The others may still be reading.

interface Taken {
  /** What was done with it. */
  readonly text: string;
  /** Who does so. */
  readonly role: string;
  isStillOpen(row: TradeRow, uid: unknown): boolean;
}

export const takenBy = {
  instr_approve: { text: '审批', role: '审批员', isStillOpen: isAwaitApprover },
  instr_exec: { text: '执行', role: '交易员', isStillOpen: isAwaitTrader },
} as const satisfies Record<string, Taken>;
export type LockedType = keyof typeof takenBy;

export interface LockedHost {
  readonly workflows: readonly Pick<Workflow, 'projectid' | 'sno' | 'mode'>[];
  readonly uid: unknown;
}

/** Of these instructions, as they are now, those that somebody else has taken. */
export function lockedOf({ workflows, uid }: LockedHost, rows: readonly TradeRow[], type: LockedType): TradeRow[] {
  return rows.filter((row) => {
    const [way, sno] = [F.FN_PROJECTID, F.FN_FLOWSNO].map((name) => textOf(row[name]));
    const isForSeveral = workflows.some(
      (one) => one.mode === WorkflowMode.disperse && textOf(one.projectid) === way && textOf(one.sno) === sno,
    );
    const last = textOf(row[F.FN_PREOPER_ID]);
    // who placed it may have taken it back, and then nobody has it
    const isOthers = !!last && last !== textOf(uid) && textOf(row[F.FN_INSTRSTKSTATUS]) === instr_status_const.valid;
    return isForSeveral && isOthers && !takenBy[type].isStillOpen(row, uid);
  });
}

/** What was done with them. Who refuses has examined them, and hasn't carried them out. */
export function takenText(rows: readonly TradeRow[], type: LockedType): string {
  const refused = rows.filter((row) => isRefuseApprover(row, row[F.FN_PREOPER_ID])).length;
  if (type === 'instr_approve' || !refused) return takenBy[type].text;
  return refused === rows.length ? '拒绝' : '处理';
}
