import { ADMIN_PAGE_LBM, type TradeRow, textOf } from '@ob/trade';
import { computed, makeObservable, observableRef, runInAction } from 'mobx';
import { type DayEndHost, rowsFrom } from './steps';

/** Codes of `pass_flag` that are as they should be. */
const normal = ['0', '1', '4'];

/** In this order. The colour says it. */
export const taskLegend = [
  { look: 'green', text: '正在执行' },
  { look: 'red', text: '当日处理异常' },
  { look: 'gray', text: '已无效流程' },
  { look: 'blue', text: '当日处理成功' },
  { look: 'white', text: '当日待处理' },
] as const;

export function taskLook({ pass_flag, status_ext }: TradeRow): (typeof taskLegend)[number]['look'] {
  const flag = textOf(pass_flag);
  if (textOf(status_ext) === '0') return 'gray';
  if (!normal.includes(flag)) return 'red';
  return flag === '4' ? 'green' : flag === '1' ? 'blue' : 'white';
}

/** What its form shows of a task. The rest changes by itself. */
const filledIn = ['taskname', 'pathid', 'begintime', 'endtime', 'remark', 'status_ext'];

/** What loads securities by itself each morning. */
export class SecuInitTasks {
  tasks: readonly TradeRow[] = [];
  isLoading = false;
  isShowOutliers = false;
  isShowInvalid = false;
  stale = '';
  /** What was asked last. */
  params: TradeRow = {};

  constructor(private readonly host: Pick<DayEndHost, 'call'>) {
    makeObservable(this, {
      ...{
        tasks: observableRef,
        isLoading: observableRef,
        isShowOutliers: observableRef,
        isShowInvalid: observableRef,
      },
      ...{ stale: observableRef, shown: computed, isAllTaskStoped: computed },
    });
  }

  get shown(): readonly TradeRow[] {
    return this.tasks.filter(
      ({ pass_flag, status_ext }) =>
        (this.isShowOutliers || normal.includes(textOf(pass_flag))) &&
        (this.isShowInvalid || textOf(status_ext) !== '0'),
    );
  }

  get isAllTaskStoped(): boolean {
    return this.tasks.length > 0 && this.tasks.every(({ stopflag }) => textOf(stopflag) === '1');
  }

  show(what: 'isShowOutliers' | 'isShowInvalid', isOn: boolean): void {
    runInAction(() => (this[what] = isOn));
  }

  async query(params: TradeRow = this.params): Promise<void> {
    runInAction(() => (this.isLoading = true));
    const rows = await rowsFrom(this.host, ADMIN_PAGE_LBM.SECU_INIT_LIST_QUERY, params);
    runInAction(() => {
      this.isLoading = false;
      this.stale = rows ? '' : '任务查询失败，显示的是上一次的结果';
      if (!rows) return;
      this.params = params;
      this.tasks = rows.map((row) => ({ ...row, kid: textOf(row['taskid']) }));
    });
  }

  /** Why a task can't be saved any more, or '': it goes whole, and would undo what was changed since it was opened. */
  async changeOf(opened: TradeRow): Promise<string> {
    await this.query();
    if (this.stale) return '未保存：未能取得最新任务';
    const now = this.tasks.find(({ kid }) => kid === textOf(opened['taskid']));
    const isSame = now && filledIn.every((name) => textOf(now[name]) === textOf(opened[name]));
    return isSame ? '' : '未保存：该任务在打开之后已被修改，请取消后核对，再重新修改';
  }
}
