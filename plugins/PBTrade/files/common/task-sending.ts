import { CoProgressStatus, inTurn, numberOf, outcomeIn, SequencerByKey, sleep, type TradeRow, textOf } from '@ob/trade';
import {
  type ConditionCommand,
  conditionChange,
  conditionCreation,
  type NextOperator,
} from '../../conditions/common/condition-requests';
import {
  type ConditionDesk,
  type ConditionRow,
  conditionFault,
  conditionRowOf,
} from '../../conditions/common/condition-row';
import type { UnheardConditions } from '../../conditions/common/unheard';
import type { TradeRequestService } from '../../data/common/request-service';
import type { FileSender } from './file-monitor';
import type { FileRecord } from './file-orders';
import { kindOfName } from './order-kinds';
import {
  codeOf,
  type ErrorName,
  type FileRow,
  failed,
  INVALID,
  isDone,
  type RowResult,
  succeeded,
  UNKNOWN_RESULT,
  unknown,
} from './row-results';
import { type Ask, RowSending, type RowSendingHost, type Tell, whyNot } from './row-sending';
import { type TaskRow, taskRowOf } from './task-row';

export interface TaskSendingHost extends RowSendingHost {
  readonly requests: Pick<TradeRequestService, 'manageConditionOrder'>;
  readonly desk: ConditionDesk;
  readonly nextOperator: NextOperator;
  /** The firm's records of an account's tasks under a number that a file gave them. */
  tasksOf(projectid: string, local_task_no: string): Iterable<TradeRow>;
  readonly errorName: ErrorName;
  /** Whoever places the same by hand is asked about those of which nobody has heard. */
  readonly unheard: Pick<UnheardConditions, 'note'>;
}

const { starting, started, running, stoping, unconfirm, created, done, deleted, deleting } = CoProgressStatus;
const isOneOf = (states: readonly string[]) => (task: TradeRow) => states.includes(textOf(task['strategy_status']));
/** It may still place an instruction. */
const isAlive = isOneOf([created, starting, started, running, stoping, unconfirm]);
const runs = isOneOf([starting, started, running, stoping]);
const isGone = isOneOf([deleted, deleting]);
const hasFired = isOneOf([done]);

/** What was created shows in the records within this time. */
const SHOWN = 5000;
const LOOK_FOR_NEW = 200;
const TOO_LATE = '任务已触发';
const OLD_LEFT = '新任务已创建，原任务未能删除，请在条件单列表中确认';

/**
 * Sends what files say of tasks, each row once, some dozens side by side; what is said of one task goes out in its order. The
 * firm keeps with a task which reading of which file has made it (`strategy_name`): so nobody has to guess after a kill.
 */
export class TaskSending extends RowSending implements FileSender {
  /** What is being done with each task. */
  private readonly busy = new SequencerByKey<string>();
  private begun: Promise<void> | undefined;
  /** Which tasks a file is about, made when somebody asks. */
  private readonly keys = new WeakMap<FileRecord, ReadonlySet<string>>();

  constructor(private readonly host: TaskSendingHost) {
    super(host);
  }

  /** Whether a number is used already can't be told before all tasks are known. */
  override async room(): Promise<number> {
    this.begun ??= this.host.whenCurrent();
    await this.begun;
    return super.room();
  }

  async send(file: FileRecord, _isAutomatic: boolean, tell: Tell): Promise<void> {
    const kind = kindOf(file);
    const ask = this.askerOf(kind === 'task_cancel' ? this.cancels : this.lane);
    const work = (row: TaskRow) => {
      if (kind === 'task_cancel') return this.stopTask(row, ask);
      return kind === 'task_modify' ? this.modify(file, row, ask) : this.create(file, row, ask);
    };
    // all have their places before the first goes out: a long file takes a while, and what stops its last task comes after it
    const places = rowsOf(file).map((row) => ({ row, ...this.placeFor(row) }));
    await inTurn(this.host.clock, places, async ({ row, turn, leave }) => {
      const result = turn.then(() => work(row));
      // whoever comes next finds it in the records
      leave(result.then((told) => (isDone(told) ? this.untilThere(file, row) : undefined)));
      tell([await result]);
    });
  }

  /** Behind all that is being done with the task already. */
  private placeFor(row: TaskRow): { turn: Promise<unknown>; leave(when: Promise<unknown>): void } {
    let leave: (when: Promise<unknown>) => void = () => {};
    const left = new Promise<unknown>((resolve) => {
      leave = resolve;
    }).catch(() => {});
    const turn = new Promise<void>((begin) => {
      void this.busy.queue(keyOf(row), () => {
        begin();
        return left;
      });
    });
    return { turn, leave };
  }

  private async untilThere(file: FileRecord, row: TaskRow): Promise<void> {
    const { clock } = this.host;
    const since = clock.passed();
    while (!this.shown(file, row)) {
      if (clock.passed() - since >= SHOWN) return this.host.whenCurrent();
      await sleep(clock, LOOK_FOR_NEW);
    }
  }

  private async create(file: FileRecord, row: TaskRow, ask: Ask): Promise<RowResult> {
    const { wanted, fault } = this.read(row);
    if (fault) return fault;
    // the earlier one would go on where its number means the new one
    const { length: others } = await this.alive(row, 0);
    if (others) return failed(row, `本地任务编号${row.local_task_no}的任务尚未结束，未重复创建`);
    return this.place(file, row, wanted, ask);
  }

  /** The new task stands in the place of the old one only when that can't place anything any more: two could. */
  private async modify(file: FileRecord, row: TaskRow, ask: Ask): Promise<RowResult> {
    const { wanted, fault } = this.read(row);
    if (fault) return fault;
    const newest = await this.newest(row);
    if (!newest) return failed(row, `未找到本地任务编号为${row.local_task_no}的任务，未修改`);
    // what was stopped stays so: a file that stops it may be read before one that was written earlier
    const alive = await this.alive(row);
    const [old] = alive;
    if (!old) return failed(row, `${hasFired(newest) ? TOO_LATE : '任务已停止或结束'}，未修改`);
    if (alive.length > 1) return failed(row, `有${alive.length}个同编号任务尚未结束，未修改，请在条件单列表中确认`);
    const wasRunning = runs(old);
    // one that waits for its user's word can't be stopped, and he may give it at any moment
    const ended = wasRunning
      ? await this.change(row, 'stop', old, ask, () => !runs(old))
      : await this.change(row, 'delete', old, ask, () => isGone(old));
    if (!isDone(ended)) return { ...ended, remark: `未修改，${ended.remark}` };
    // from here on its account has no task that runs
    const askOn = this.askerOf(this.lane, true);
    const placed = await this.place(file, row, wanted, askOn);
    if (!wasRunning) {
      if (isDone(placed) || placed.remark === UNKNOWN_RESULT) return placed;
      return { ...placed, remark: `未修改，待确认的原任务已删除：${placed.remark}` };
    }
    if (isDone(placed)) {
      const left = await this.change(row, 'delete', old, askOn, () => isGone(old));
      // its user could start it again
      return isDone(left) ? placed : { ...placed, remark: OLD_LEFT, hasLeftover: true };
    }
    // nobody knows whether the new one is there
    if (placed.remark === UNKNOWN_RESULT) return placed;
    const restarted = await this.change(row, 'active', old, askOn, () => runs(old));
    const left = isDone(restarted) ? '原任务继续运行' : '原任务已停止，请在条件单列表中确认';
    return { ...placed, remark: `未修改，${left}：${placed.remark}` };
  }

  private async stopTask(row: TaskRow, ask: Ask): Promise<RowResult> {
    const task = await this.newest(row);
    if (!task) return failed(row, `未找到本地任务编号为${row.local_task_no}的任务，未停止`);
    const alive = await this.alive(row);
    const stopped = await Promise.all(
      (alive.length ? alive : [task]).map((one) => {
        // one that waits for its user's word doesn't run, and must not after all
        const command = isAlive(one) && !runs(one) ? 'delete' : 'stop';
        return this.change(row, command, one, ask, () => !isAlive(one));
      }),
    );
    return stopped.find((result) => !isDone(result)) ?? succeeded(row);
  }

  /** What the row asks for, or what is wrong with it. */
  private read(row: TaskRow): { wanted: ConditionRow; fault?: RowResult } {
    const { desk } = this.host;
    const wanted = conditionRowOf(desk.cache, row.words);
    const fault = conditionFault(desk, wanted);
    return { wanted, ...(fault && { fault: failed(row, `第${row.dataLine}行：${fault}`, INVALID) }) };
  }

  private place(file: FileRecord, row: TaskRow, wanted: ConditionRow, ask: Ask): Promise<RowResult> {
    const request = conditionCreation(wanted, this.host.nextOperator, row.local_task_no);
    const strategy_info = { ...Object(request['strategy_info']), strategy_name: nameFor(file, row) };
    return this.request(row, { ...request, strategy_info }, ask, () => this.made(file, row) !== undefined);
  }

  private async change(
    row: TaskRow,
    command: ConditionCommand,
    task: TradeRow,
    ask: Ask,
    isShown: () => boolean,
  ): Promise<RowResult> {
    const result = await this.request(row, conditionChange(command, task, this.host.nextOperator), ask, isShown);
    // it has ended, but not by this
    return isDone(result) && hasFired(task) ? failed(row, TOO_LATE) : result;
  }

  /** Where no answer comes, the records decide. */
  private async request(row: TaskRow, params: TradeRow, ask: Ask, isShown: () => boolean): Promise<RowResult> {
    const { requests, whenCurrent, errorName, unheard } = this.host;
    const answer = await ask(() => {
      const answering = requests.manageConditionOrder(params);
      unheard.note(params, answering);
      return answering;
    });
    const known = await this.known(answer, isShown);
    if (!known) {
      if (!isShown()) await whenCurrent();
      return isShown() ? succeeded(row) : unknown(row);
    }
    const { state, reason } = outcomeIn(params, known);
    return state === 'done' ? succeeded(row) : failed(row, whyNot(known, reason), codeOf(known, errorName));
  }

  /** The firm's records of it, the newest last. */
  private tasks(row: TaskRow): TradeRow[] {
    return this.everMade(row).filter((task) => !isGone(task));
  }

  private everMade({ projectid, local_task_no }: TaskRow): TradeRow[] {
    const known = [...this.host.tasksOf(projectid, local_task_no)];
    return known.sort((a, b) => numberOf(a['strategy_sno']) - numberOf(b['strategy_sno']));
  }

  private async newest(row: TaskRow): Promise<TradeRow | undefined> {
    // the records may lack a push, or be on their way
    if (!this.tasks(row).length) await this.host.whenCurrent();
    return this.tasks(row).at(-1);
  }

  /** Those that may still place something: one at most, unless a change by hand has left the earlier one. */
  private async alive(row: TaskRow, expected = 1): Promise<TradeRow[]> {
    const living = () => this.tasks(row).filter(isAlive);
    // what has become of one of them may not be known here yet
    if (living().length > expected) await this.host.whenCurrent();
    return living();
  }

  private made(file: FileRecord, row: TaskRow): TradeRow | undefined {
    return this.everMade(row).find((task) => task['strategy_name'] === nameFor(file, row));
  }

  protected shown(file: FileRecord, row: FileRow): TradeRow | undefined {
    const task = row as TaskRow;
    if (kindOf(file) !== 'task_cancel') return this.made(file, task);
    const tasks = this.everMade(task);
    const stopped = tasks.at(-1);
    return stopped && !tasks.some(isAlive) && !hasFired(stopped) ? stopped : undefined;
  }

  /** What stops a task doesn't wait behind others, unless they are about the same one. */
  isUrgent(file: FileRecord, others: readonly FileRecord[]): boolean {
    if (kindOf(file) !== 'task_cancel') return false;
    const rows = rowsOf(file).map(keyOf);
    return !others.some((other) => {
      const keys = this.keys.get(other) ?? new Set(rowsOf(other).map(keyOf));
      this.keys.set(other, keys);
      return rows.some((key) => keys.has(key));
    });
  }

  leftRows(file: FileRecord, rows: readonly TradeRow[]): FileRow[] {
    return rowsOf(file, rows);
  }

  async lookUp(file: FileRecord, rows: readonly FileRow[]): Promise<RowResult[]> {
    const results = await this.lookFor(file, rows, ['[doOrder]', 'checkOrderStatus', '策略单文件']);
    if (kindOf(file) === 'task_new') return results;
    return results.map((result) => {
      const old = this.tasks(result.row as TaskRow).at(-1);
      if (isDone(result) || !old || isAlive(old)) return result;
      const remark = hasFired(old) ? TOO_LATE : '修改中断：原任务已停止，新任务未创建，请在条件单列表中确认';
      return { ...result, remark };
    });
  }

  isLeftOut(): boolean {
    return false;
  }
}

const kindOf = ({ name }: FileRecord) => kindOfName(name)?.kind;
/** Which row of which reading has made a task. A file may change one several times. */
const nameFor = ({ kid }: FileRecord, { no }: TaskRow) => `${kid}:${no}`;
const keyOf = ({ projectid, local_task_no }: TaskRow) => `${projectid}:${local_task_no}`;

function rowsOf(file: FileRecord, rows = (file.data ?? []) as readonly TradeRow[]): TaskRow[] {
  const rowNo = kindOfName(file.name)?.rowNo ?? '';
  return rows.map((row) => taskRowOf(rowNo, row));
}
