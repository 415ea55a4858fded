import { errorText, formatDate, type TradeRow } from '@ob/trade';
import { makeObservable, observableRef, runInAction } from 'mobx';
import { type LogTreeNode, lineOf, type ProgressAnswer, type RunCounters, readProgressAnswer } from './log-tree';
import type { RowEvent } from './progress-rows';
import { runStreamed, type StreamedWork, type StreamHost } from './run-streamed';

export interface TaskBatch {
  /** What the log calls the whole. */
  readonly title: string;
  readonly rows: readonly TradeRow[];
  /** How many run at the same time, one unless told. */
  readonly taskNum?: number;
  titleOf(row: TradeRow): string;
  workOf(row: TradeRow): Omit<StreamedWork, 'heard'> | Promise<Omit<StreamedWork, 'heard'>>;
  /** `task` is what the log says of it. */
  changed(event: RowEvent, row: TradeRow, isSuccess: boolean, percent: number, task: LogTreeNode): void;
  /** For the log file. */
  answered?(row: TradeRow, answer: ProgressAnswer, isDone: boolean): void;
  /** No further one begins. */
  isHeld?(failed: number): boolean;
}

export interface BatchOutcome {
  begun: number;
  failed: number;
}

interface Run extends BatchOutcome, RunCounters {
  readonly node: LogTreeNode;
}

/** Runs tasks one after another, or several beside each other, and writes down what they say. */
export class TaskLog {
  logInfoTreeList: readonly LogTreeNode[] = [];
  private runs = 0;

  constructor(private readonly host: StreamHost) {
    makeObservable(this, { logInfoTreeList: observableRef });
  }

  clear(): void {
    this.show([]);
  }

  /** An earlier run's log makes room when this one is over. */
  async doInBatch(batch: TaskBatch): Promise<BatchOutcome> {
    const { clock } = this.host;
    const since = clock.passed();
    const node = lineOf(String(++this.runs), batch.title);
    const run: Run = { node, begun: 0, failed: 0, errCount: 0, warnCount: 0 };
    this.show([...this.logInfoTreeList, node]);
    const queue = [...batch.rows];
    const work = async () => {
      while (queue.length && !batch.isHeld?.(run.failed)) await this.doTask(batch, run, queue.shift()!);
    };
    await Promise.all(Array.from({ length: Math.min(batch.taskNum ?? 1, queue.length) }, work));
    const { begun, failed, warnCount } = run;
    const left = batch.rows.length - begun;
    const counts = `总任务数 [${batch.rows.length}]，其中成功 [${begun - failed}]，失败 [${failed}]，警告[${warnCount}]`;
    const summary = `步骤执行结束，总耗时 ${this.secondsSince(since)} 秒，${counts}${left ? `，未执行 [${left}]` : ''}`;
    node.children.push(lineOf(`${node.key}-done`, summary, node.iconType));
    this.show([node]);
    return { begun, failed };
  }

  private async doTask(batch: TaskBatch, run: Run, row: TradeRow): Promise<void> {
    const { clock } = this.host;
    const since = clock.passed();
    const key = `${run.node.key}-${run.begun}`;
    const began = `开始处理事务 [${formatDate('hh:mm:ss.S', new Date(clock.now()))}]`;
    const task = lineOf(key, `[${run.begun++}] ${batch.titleOf(row)}`);
    task.children.push(lineOf(`${key}--1`, began));
    run.node.children.push(task);
    let answers = 0;
    let hasFailed = false;
    const heard: StreamedWork['heard'] = (answer) => {
      const { type, hasError, percent } = readProgressAnswer(answer, run, task, `${key}-${++answers}`);
      hasFailed ||= hasError;
      batch.answered?.(row, answer, type === 'done');
      batch.changed(type, row, !hasError, percent, task);
      if (task.iconType === 'red' || run.node.iconType === 'success') run.node.iconType = task.iconType;
      this.show([...this.logInfoTreeList]);
      return type === 'done';
    };
    batch.changed('start', row, true, 0, task);
    this.show([...this.logInfoTreeList]);
    try {
      await runStreamed(this.host, { ...(await batch.workOf(row)), heard });
    } catch (error) {
      heard({ errcode: -1, errmsg: errorText(error), data: [] });
    }
    if (hasFailed) run.failed++;
    task.children.push(lineOf(`${key}-done`, `任务完成，耗时 ${this.secondsSince(since)} 秒`, task.iconType));
    this.show([...this.logInfoTreeList]);
  }

  private secondsSince(since: number): string {
    return ((this.host.clock.passed() - since) / 1000).toFixed(2);
  }

  private show(nodes: readonly LogTreeNode[]): void {
    runInAction(() => {
      this.logInfoTreeList = nodes;
    });
  }
}
