import { ADMIN_PAGE_LBM, div, formatDate, sub, type TradeRow, textOf } from '@ob/trade';
import { action, makeObservable, observableRef, runInAction } from 'mobx';
import { type LogTreeNode, lineOf, type ProgressAnswer } from './log-tree';
import { type DayEndHost, keyOf, rowsFrom, type Ticks } from './steps';

export const LINK_STATE = { checking: '-2', passed: '2', failed: '3' } as const;
/** What an answer says of a link that doesn't hold. */
const BROKEN = 2;
/** Seconds. */
export const LEAST_INTERVAL = 5;
const TIME_OUT = 120_000;
/** So many accounts are asked about at the same time. */
const BESIDE = 5;

/** An account may have several at one exchange, by its cards and by the gateways that serve it. */
const linkOf = (row: TradeRow): string =>
  ['fundacct', 'market', 'secuid', 'pathtype', 'srvgroup'].map((name) => textOf(row[name])).join('_');

/** Whether the gateway of each account answers: once, or again and again. */
export class MemoryLinks {
  rows: readonly TradeRow[] = [];
  logInfoTreeList: readonly LogTreeNode[] = [];
  isTaskRun = false;
  isLoading = false;
  isTimingDetetion = false;
  stale = '';
  /** Seconds between two runs, and until an answer comes too late. */
  during = 60;
  overTime = 10;
  readonly ticks: Ticks;
  private timer: { dispose(): void } | undefined;
  private runs = 0;

  constructor(private readonly host: DayEndHost) {
    this.ticks = host.newTicks();
    makeObservable(this, {
      ...{ rows: observableRef, logInfoTreeList: observableRef, isTaskRun: observableRef, isLoading: observableRef },
      ...{ isTimingDetetion: observableRef, stale: observableRef, during: observableRef, overTime: observableRef },
      ...{ set: action, clear: action, handlerForTableData: action },
    });
  }

  set(values: Partial<Pick<MemoryLinks, 'during' | 'overTime'>>): void {
    Object.assign(this, values);
  }

  clear(): void {
    this.logInfoTreeList = [];
  }

  async refresh(params: TradeRow): Promise<void> {
    if (this.isTaskRun || this.isLoading) return;
    runInAction(() => (this.isLoading = true));
    const rows = await rowsFrom(this.host, ADMIN_PAGE_LBM.NET_LINK_QUERY, params);
    runInAction(() => {
      this.isLoading = false;
      this.stale = rows ? '' : '链路查询失败，显示的可能不是最新状态';
      if (rows) this.rows = rows.map((row) => ({ ...row, kid: linkOf(row) }));
    });
  }

  /** Checks what is ticked, or lets nothing further begin. */
  async run(): Promise<void> {
    if (this.isTaskRun) return this.stop();
    if (this.isLoading) return;
    const queue = this.checked;
    if (!queue.length) return this.host.notice('没有选择可运行的业务');
    runInAction(() => Object.assign(this, { isTaskRun: true, isLoading: true }));
    const { clock } = this.host;
    const node = lineOf(String(++this.runs), `链路检测 [${formatDate('hh:mm:ss', new Date(clock.now()))}]`);
    const total = queue.length;
    let broken = 0;
    const work = async () => {
      for (let row = queue.shift(); row && this.isTaskRun; row = queue.shift()) {
        this.handlerForTableData('start', [row]);
        const isPassed = await this.check(row, clock.passed(), node);
        if (!isPassed) broken++;
      }
    };
    runInAction(() => (this.logInfoTreeList = [...this.logInfoTreeList, node]));
    await Promise.all(Array.from({ length: Math.min(BESIDE, total) }, work));
    node.children.push(lineOf(`${node.key}-done`, `检测结束，共 ${node.children.length} 个账号，异常 ${broken} 个`));
    runInAction(() => {
      Object.assign(this, { isTaskRun: false, isLoading: false });
      this.logInfoTreeList = [...this.logInfoTreeList];
    });
  }

  /** Every so many seconds what is ticked is checked anew, unless it still is. */
  timingCycle(isOn: boolean): void {
    this.timer?.dispose();
    this.timer = undefined;
    const isWanted = isOn && this.checked.length > 0;
    if (isOn && !isWanted) this.host.notice('没有选择可运行的业务');
    runInAction(() => (this.isTimingDetetion = isWanted));
    if (!isWanted) return;
    const tick = () => void (this.isLoading || this.run());
    this.timer = this.host.clock.every(Math.max(LEAST_INTERVAL, this.during) * 1000, tick);
  }

  private stop(): void {
    runInAction(() => {
      this.isTaskRun = false;
    });
  }

  handlerForTableData(event: 'start' | 'done', changed: readonly TradeRow[], isSuccess = true): void {
    const byKey = new Map(changed.map((row) => [keyOf(row), row]));
    this.rows = this.rows.map((row) => {
      const now = byKey.get(keyOf(row));
      if (!now) return row;
      if (event === 'start') return { ...row, state: LINK_STATE.checking, remark: '' };
      const state = row['state'] === LINK_STATE.failed || !isSuccess ? LINK_STATE.failed : LINK_STATE.passed;
      return { ...row, state, remark: now['remark'] };
    });
  }

  private get checked(): TradeRow[] {
    const keys = new Set(this.ticks.keys);
    return this.rows.filter((row) => keys.has(keyOf(row)));
  }

  private async check(row: TradeRow, since: number, node: LogTreeNode): Promise<boolean> {
    const { fundacct, pathtype, timeflag, srvgroup, mm_flag } = row;
    const params = { fundacct, pathtype, timeflag: timeflag || 0, srvgroup, mm_flag };
    const options = { timeout: TIME_OUT, alertErr: false };
    const answer: ProgressAnswer = await this.host.call(ADMIN_PAGE_LBM.CHECK_NET_LINK, params, options);
    const passed = Number(div(sub(this.host.clock.passed(), since), 1000));
    // whatever it says, it comes too late; none at all says the same
    const isLate = passed > this.overTime || answer.errcode !== 0;
    const told = isLate ? { remark: '网关检测失败！', status: BROKEN } : (answer.data.flat()[0] ?? {});
    const isPassed = Number(told['status']) !== BROKEN;
    const refusal = answer.errcode && passed <= this.overTime ? answer.errmsg : '';
    const remark = refusal || textOf(told['remark']);
    this.handlerForTableData('done', [{ ...row, remark }], isPassed);
    const title = `${textOf(fundacct)} ${textOf(row['fundacctname'])} ${remark}`;
    node.children.push(lineOf(`${node.key}-${node.children.length}`, title, isPassed ? 'success' : 'red'));
    if (!isPassed) node.iconType = 'red';
    runInAction(() => (this.logInfoTreeList = [...this.logInfoTreeList]));
    return isPassed;
  }
}
