/*
 * Sends requests about algorithm instructions: orders, cancels, operations on running algorithms
 * and tasks. Cancels and operations are first split by project, cancels also by size, and each
 * part is sent as a request of its own through `ask`. The answers are gathered in the order of the
 * parts, whichever comes first. Stopping, restarting and modifying build their parameters with
 * `operationOn` and then go through `algoOperate`.
 */
import {
  type Callback,
  Constants,
  detailsOf,
  PBDicts as F,
  getStkid,
  InstrCancelSource,
  type LbmAnswer,
  PB_LBM,
  recordsIn,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { Requests, tell } from './requests';

const { AlgoActionType, AlgoOperateType } = Constants;
/** Of one request. */
const MOST_ROWS = 1000;
/** Where the table of instructions to be cancelled has the project. */
const PROJECT = 'projectid';

/**
 * Keyed by the operation that `algoOperate` is given.
 */
const functions: Readonly<Record<number, number>> = {
  [AlgoOperateType.stop]: PB_LBM.STOP_ALGO_OPERATE,
  [AlgoOperateType.restart]: PB_LBM.RESTART_ALGO_OPERATE,
  [AlgoOperateType.modify]: PB_LBM.MODIFY_ALGO_OPERATE,
  4: PB_LBM.BAND_ALGO_OPERATE,
};

export interface AlgoChange {
  readonly params: TradeRow;
  readonly price?: number | undefined;
  /** Who handles it next, where the user says that. */
  readonly next?: unknown;
}

interface Table {
  keys: readonly string[];
  rows: readonly (readonly unknown[])[];
}

/** Instructions that algorithms carry out. A request is for one project, and its answer is told as it came. */
export class AlgoManager extends Requests {
  /**
   * Without params nothing is sent, and the callback isn't called either.
   */
  orderInstr(params: TradeRow | undefined, callback?: Callback): void {
    if (params) void this.ask(PB_LBM.INSTR_ORDER_MULTI, params, (answer) => tell(callback, answer));
  }

  /** Gives the answers in the order of the batches. Each says for itself how it went. */
  cancelInstr(params: TradeRow | undefined, callback?: (error: undefined, answers: LbmAnswer[]) => void): void {
    if (!params) return;
    const batches = batchesOf(params['instrstk'] as Table);
    // The batches don't wait for one another. Each request repeats the other params; `instrstk`
    // comes last in the object, so that the batch replaces the full table.
    const answers = batches.map((instrstk) =>
      this.answerTo(PB_LBM.BATCH_INSTR_CANCEL, { ...params, cancel_source: InstrCancelSource.termianl, instrstk }),
    );
    // A table without rows makes no batches, and the callback gets an empty list. The first
    // argument is `undefined` even when a batch failed, so callers have to look at each answer.
    void Promise.all(answers).then((all) => callback?.(undefined, all));
  }

  /** 1 stops, 2 starts again, 3 changes, 4 binds. */
  algoOperate(operation: number, params: TradeRow): Promise<LbmAnswer[]> {
    const funcid = functions[operation];
    // An operation that isn't in the table sends nothing and gives no answers.
    if (!funcid) return Promise.resolve([]);
    return Promise.all(algoParamsGroupingByProjectId(params).map((group) => this.answerTo(funcid, group)));
  }

  /** `next`: who handles it next, where the user says that. */
  stopAlogo(row: TradeRow, next?: unknown): Promise<LbmAnswer[]> {
    return this.algoOperate(AlgoOperateType.stop, operationOn(row, AlgoOperateType.stop, next));
  }

  restartAlogo(row: TradeRow, next?: unknown): Promise<LbmAnswer[]> {
    return this.algoOperate(AlgoOperateType.restart, operationOn(row, AlgoOperateType.restart, next));
  }

  /** Tells it something else. A price goes with one instruction only. */
  modifyAlgo(row: TradeRow, { params, price, next }: AlgoChange): Promise<LbmAnswer[]> {
    const [operation] = operationOn(row, AlgoOperateType.modify, next).master_operate_list;
    // No price, or a price of 0, leaves both fields out. The price mode is taken from the row
    // itself, not from its details.
    const priced = price ? { modifyprice: price, pricemode: row[F.FN_PRICEMODE] } : {};
    const changed = {
      ...{ ...operation, algo_paramvalue: JSON.stringify(params) },
      operatestk_list: operation!.operatestk_list.map((stk) => ({ ...stk, ...priced })),
    };
    return this.algoOperate(AlgoOperateType.modify, { master_operate_list: [changed] });
  }

  strgtaskManage(params: TradeRow): Promise<LbmAnswer> {
    return this.answerTo(PB_LBM.KELVOSTRGTASK_MANAGE, params);
  }

  algoTaskManage(params: TradeRow | undefined, callback?: Callback): void {
    if (params) void this.ask(PB_LBM.ALGO_TASK_MANAGE, params, (answer) => tell(callback, answer));
  }

  /**
   * Settles only when `ask` calls back. Those who gather several answers wait for the slowest of
   * them.
   */
  private answerTo(funcid: number, params: TradeRow): Promise<LbmAnswer> {
    return new Promise((resolve) => void this.ask(funcid, params, resolve));
  }
}

function batchesOf({ keys, rows }: Table): Table[] {
  // Rows are bare arrays, so `keys` has to tell which column holds the project. Each batch carries
  // the same `keys`, as its rows keep their columns.
  const at = keys.indexOf(PROJECT);
  const batches: Table[] = [];
  for (const group of groupsOf(rows, (row) => textOf(row[at]))) {
    // 2500 rows of one project are cut at 0, 1000 and 2000; the last slice ends with the group and
    // holds 500.
    for (let from = 0; from < group.length; from += MOST_ROWS) {
      batches.push({ keys, rows: group.slice(from, from + MOST_ROWS) });
    }
  }
  return batches;
}

/**
 * Only the operations are carried over: other fields of `params` don't reach the requests. The
 * project is read from `projectId` here, while the table of cancels spells it `projectid`.
 */
export function algoParamsGroupingByProjectId(params: TradeRow): TradeRow[] {
  const list = recordsIn(params['master_operate_list']);
  const groups = groupsOf(list, ({ projectId }) => textOf(projectId));
  return groups.map((master_operate_list) => ({ master_operate_list }));
}

/** In the order in which each first came. */
function groupsOf<T>(items: readonly T[], keyOf: (item: T) => string): T[][] {
  const groups = new Map<string, T[]>();
  for (const item of items) {
    const key = keyOf(item);
    const group = groups.get(key);
    if (group) group.push(item);
    else groups.set(key, [item]);
  }
  return [...groups.values()];
}

function operationOn(row: TradeRow, operate_type: number, next?: unknown) {
  const details = detailsOf(row);
  // A row without details stands for itself, so the list has at least one instruction.
  const rows = details.length ? details : [row];
  const operatestk_list = rows.map((detail) => ({ instrsno: detail[F.FN_INSTRSNO], stkid: getStkid(detail) }));
  // Taken from the row and not from its details: all its instructions go out as one operation,
  // under one project.
  const projectId = row[F.FN_PROJECTID];
  const operation = { operatestk_list, operate_type, algo_paramvalue: '', action: AlgoActionType.one, projectId };
  // Without a next handler the field is absent, not sent empty.
  return { master_operate_list: [{ ...operation, ...(next ? { transferoperid: next } : {}) }] };
}
