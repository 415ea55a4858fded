import { type TradeRow, textOf } from '../../../base/core/common/trade/row';

// What the firm's servers do by themselves, and when: written down, and done by nobody here.

interface Job {
  readonly record: TradeRow;
  readonly times: readonly TradeRow[];
}

const RUNS = '1';
const STOPPED = '0';

const time = (begintime: string, endtime: string, interval = 0): TradeRow => ({
  ...{ begindate: '20260101', enddate: '20991231', runmode: '1', begintime, endtime, interval },
  ...{ actiontype: interval ? '1' : '0', actiondays: '0' },
});
const job = (taskid: number, taskname: string, taskcontent: string, remark: string, ...times: TradeRow[]): Job => ({
  record: { taskid, taskname, taskcontent, remark, serverid: 1, tasksourceid: 100 + taskid, taskstatus: RUNS },
  times,
});

export class CronJobs {
  private readonly jobs = new Map<number, Job>(
    [
      job(1, '收盘行情归档', '1', '', time('153000', '153000')),
      job(2, '账户对账', '2', '盘中每半小时', time('093000', '113000', 1800), time('130000', '150000', 1800)),
      job(3, '持仓快照', '3', '', time('160000', '160000')),
    ].map((one) => [Number(one.record['taskid']), one]),
  );

  rows(): TradeRow[] {
    return [...this.jobs.values()].map(({ record }) => record);
  }

  timesOf(taskid: unknown): readonly TradeRow[] {
    return this.jobs.get(Number(taskid))?.times ?? [];
  }

  /** A job with all its times. Answers why not, or ''. */
  change({ action, taskid, ...params }: TradeRow, times: readonly TradeRow[]): string {
    const known = this.jobs.get(Number(taskid));
    if (action !== 'A' && !known) return `任务${textOf(taskid)}不存在，可能已被删除`;
    if (action === 'D') {
      this.jobs.delete(Number(taskid));
      return '';
    }
    if (action !== 'A' && action !== 'U') return `操作类型${textOf(action)}有误`;
    const [taskname, taskcontent, remark] = ['taskname', 'taskcontent', 'remarks'].map((name) => textOf(params[name]));
    if (!taskname || !taskcontent) return '任务名称、任务内容不能为空';
    const wrong = times.findIndex(({ begindate, enddate }) => !(Number(begindate) <= Number(enddate)));
    if (wrong >= 0) return `第${wrong + 1}个时间设置的日期有误`;
    const id = known ? Number(taskid) : Math.max(0, ...this.jobs.keys()) + 1;
    const own: TradeRow = known?.record ?? { taskid: id, serverid: 1, tasksourceid: 100 + id, taskstatus: RUNS };
    const taskstatus = textOf(params['taskstatus']) || own['taskstatus'];
    if (taskstatus !== RUNS && taskstatus !== STOPPED) return `任务状态${textOf(taskstatus)}有误`;
    this.jobs.set(id, { record: { ...own, taskname, taskcontent, remark, taskstatus }, times });
    return '';
  }
}
