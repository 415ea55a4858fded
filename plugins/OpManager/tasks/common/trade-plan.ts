import { add, formatQty, numberOf, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { makeObservable, observable, observableRef, runInAction } from 'mobx';
import { tablesOf } from '../../common/screen-store';
import type { TaskHost } from './trade-tasks';

// How much of a task is to be traded when: its time in months or weeks, each with its quantity.

export const planTypes = { month: '1', week: '2' } as const;
export const planTypeNames = [
  { id: planTypes.month, label: '按月计划' },
  { id: planTypes.week, label: '按周计划' },
] as const;
export type PlanType = (typeof planTypeNames)[number]['id'];

export interface Period {
  readonly name: string;
  readonly startdate: number;
  readonly enddate: number;
  /** What stands in its field, and what the firm has. */
  readonly value: string;
  readonly originValue: string;
}

export interface PlanGroup {
  readonly name: string;
  readonly periods: readonly Period[];
}

const dateOf = (day: number) =>
  new Date(Date.UTC(Math.floor(day / 10_000), (Math.floor(day / 100) % 100) - 1, day % 100));
const numberOfDay = (date: Date) => Number(date.toISOString().slice(0, 10).replaceAll('-', ''));
const MONDAY = 1;

/** The days of a task by years and months, or by months and weeks. */
export function periodsOf(type: PlanType, begin: number, end: number): readonly PlanGroup[] {
  const groups = new Map<string, Period[]>();
  if (!begin || end < begin) return [];
  const last = dateOf(end);
  for (const date = dateOf(begin); date <= last; ) {
    const start = numberOfDay(date);
    const month = textOf(start).slice(0, 6);
    let enddate = start;
    do {
      enddate = numberOfDay(date);
      date.setUTCDate(date.getUTCDate() + 1);
      const isOver = type === planTypes.week && date.getUTCDay() === MONDAY;
      if (isOver || textOf(numberOfDay(date)).slice(0, 6) !== month) break;
    } while (date <= last);
    const isByMonth = type === planTypes.month;
    const group = isByMonth ? `${month.slice(0, 4)}年` : `${month.slice(0, 4)}年${Number(month.slice(4))}月`;
    const own = groups.get(group) ?? [];
    const name = isByMonth ? month : `第${own.length + 1}周`;
    groups.set(group, [...own, { name, startdate: start, enddate, value: '', originValue: '' }]);
  }
  return [...groups].map(([name, periods]) => ({ name, periods }));
}

/** With what was saved. An entry fills one period only. */
export function filled(groups: readonly PlanGroup[], plan: readonly TradeRow[], type: PlanType): readonly PlanGroup[] {
  const left = plan.filter((entry) => textOf(entry['plantype']) === type);
  return groups.map((group) => ({
    ...group,
    periods: group.periods.map((period) => {
      const at = left.findIndex(({ planname, groupname }) => planname === group.name && groupname === period.name);
      const [entry] = at < 0 ? [] : left.splice(at, 1);
      const value = numberOf(entry?.['planqty']) ? textOf(numberOf(entry!['planqty'])) : '';
      return { ...period, value, originValue: value };
    }),
  }));
}

/** What is saved of a plan. What else the firm tells with it, as how much is traded by now, may change at any time. */
const saidIn = (plan: readonly TradeRow[], type: PlanType): string =>
  JSON.stringify(
    plan
      .filter(({ plantype }) => textOf(plantype) === type)
      .map(({ planname, groupname, planqty }) => [planname, groupname, planqty].map(textOf)),
  );

/** What the plan has to add up to. */
export const plannedOf = (task: TradeRow): number =>
  numberOf(task[{ 1: 'bidtradeqty', 2: 'blocktradeqty' }[textOf(task['tasktradetype'])] ?? 'tradeqty']) || 0;

export class TradePlan {
  type: PlanType = planTypes.month;
  groups: readonly PlanGroup[] = [];
  isEditing = false;
  isBusy = false;
  fault = '';
  /** Why nothing is known of the plan. */
  missing = '';
  private planList: readonly TradeRow[] = [];
  /** The latest question counts: an earlier answer would take away what is being typed. */
  private asked = 0;

  constructor(
    private readonly host: TaskHost,
    private readonly task: TradeRow,
  ) {
    makeObservable(this, {
      ...{ type: observable, groups: observableRef, isEditing: observable, isBusy: observable },
      ...{ fault: observable, missing: observable },
    });
  }

  async load(): Promise<void> {
    const params = { tasksno: this.task['tasksno'] };
    const asked = ++this.asked;
    try {
      const [rows = []] = await tablesOf(this.host, PB_LBM.INVESTPLAN_QUERY, params);
      if (asked !== this.asked) return;
      this.planList = rows;
      this.change({ missing: '' });
      this.read();
    } catch (error) {
      if (asked !== this.asked) return;
      this.change({ missing: `交易计划加载失败：${(error as Error).message}` });
    }
  }

  choose(type: PlanType): void {
    this.change({ type });
    this.read();
  }

  /** It is saved as a whole: what is edited is what the firm has now. */
  async edit(): Promise<void> {
    const { type } = this;
    await this.load();
    if (!this.missing && type === this.type) this.change({ isEditing: true });
  }

  /** As it was saved. */
  read(): void {
    const { begindate, deadline } = this.task;
    const empty = periodsOf(this.type, Number(begindate), Number(deadline));
    this.change({ isEditing: false, fault: '', groups: filled(empty, this.planList, this.type) });
  }

  /** Of one period, or of all. */
  set(value: string, one?: Period): void {
    const groups = this.groups.map((group) => ({
      ...group,
      periods: group.periods.map((period) => (!one || period === one ? { ...period, value } : period)),
    }));
    this.change({ groups, fault: '' });
  }

  get periods(): readonly Period[] {
    return this.groups.flatMap(({ periods }) => periods);
  }

  get total(): number {
    return add(0, ...this.periods.map(({ value }) => value || 0));
  }

  /** Answers whether the firm has it. */
  async send(cmd: 'U' | 'D'): Promise<boolean> {
    // the other plan may be looked at before this one is on its way
    const { type: plantype, planList } = this;
    const most = plannedOf(this.task);
    const isTooMuch = cmd === 'U' && this.total > most;
    const fault = isTooMuch ? `计划数量合计不能超过任务数量${formatQty(most)}` : '';
    if (fault || (cmd === 'U' && !this.total)) {
      this.change({ fault: fault || '请输入计划数量' });
      return false;
    }
    const investplans = this.groups.flatMap(({ name: planname, periods }) =>
      periods.map(({ name: groupname, startdate: begindate, enddate, value }) => ({
        ...{ planname, groupname, begindate, enddate, planqty: numberOf(value) || 0 },
      })),
    );
    this.change({ isBusy: true, fault: '' });
    const other = await this.changedMeanwhile(planList, plantype);
    if (other) {
      // what is typed stays; who only looks sees what there is now
      if (!this.isEditing) await this.load();
      this.change({ isBusy: false, fault: `未提交：${other}` });
      return false;
    }
    const params = { cmd, tasksno: this.task['tasksno'], plantype, investplans };
    const { errcode, errmsg } = await this.host.ask(PB_LBM.INVESTPLAN_MANAGER, params, false);
    if (!errcode) await this.load();
    this.change({ isBusy: false, fault: errcode ? errmsg : '' });
    return !errcode;
  }

  /** What a colleague has planned since it was asked for would be gone. */
  private async changedMeanwhile(known: readonly TradeRow[], type: PlanType): Promise<string> {
    try {
      const [rows = []] = await tablesOf(this.host, PB_LBM.INVESTPLAN_QUERY, { tasksno: this.task['tasksno'] });
      if (saidIn(rows, type) === saidIn(known, type)) return '';
      return `交易计划在打开之后已被修改，请${this.isEditing ? '取消后重新编辑' : '核对后再操作'}`;
    } catch (error) {
      return (error as Error).message;
    }
  }

  private change(
    next: Partial<Pick<TradePlan, 'type' | 'groups' | 'isEditing' | 'isBusy' | 'fault' | 'missing'>>,
  ): void {
    runInAction(() => Object.assign(this, next));
  }
}
