import { buildStkid } from '../../../base/core/common/trade/markets';
import { numberOf, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { periods } from '../../common/trade-tasks';
import { type Handlers, type Reply, refuse } from '../calls';

/** As `query_type` names them. */
const questions = { tasks: 1, progress: 2, disclosures: 3, plan: 4 } as const;

export const tradeTaskHandlers: Handlers = {
  /** The tasks of an organisation, or how one of them goes. */
  [PB_LBM.CMBL_ORGCSP]({ params, session }, { tradeTasks }): Reply {
    const asked = numberOf(params['query_type']);
    const orgids = textOf(params['orgids']).split(',').filter(Boolean);
    const own = tradeTasks.tasks.filter(({ orgid }) => orgid === session.user.orgid);
    if (orgids.some((orgid) => orgid !== session.user.orgid)) return refuse(-1, '没有查询该机构的权限');
    if (asked === questions.tasks) {
      const stkid = textOf(params['stkid']);
      const isMeant = ({ market, code }: { market: string; code: string }) =>
        !stkid || buildStkid(market, code) === stkid;
      return { sets: [own.filter(({ security }) => isMeant(security)).map((task) => tradeTasks.row(task))] };
    }
    const task = own.find(({ sno }) => sno === numberOf(params['tasksno']));
    if (!task) return refuse(-1, `交易任务不存在：${textOf(params['tasksno'])}`);
    const [begin, end] = [numberOf(params['begin_date']), numberOf(params['end_date'])];
    if (!(begin >= task.begin && begin <= end && end <= task.end)) return refuse(-1, '日期应在任务期限内');
    if (asked === questions.disclosures) return { sets: [tradeTasks.disclosures(task, begin, end)] };
    if (asked === questions.plan) return { sets: [tradeTasks.plan(task)] };
    if (asked !== questions.progress) return refuse(-1, `query_type有误：${asked}`);
    const period = numberOf(params['sub_type']);
    if (!Object.values<number>(periods).includes(period)) return refuse(-1, `sub_type有误：${period}`);
    return { sets: [tradeTasks.progress(task, period, begin, end)] };
  },
};
