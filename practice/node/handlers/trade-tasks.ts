/*
 * Serves trade tasks to two sides: users who ask for the tasks of their organisation and how these
 * go, and those who create, change, remove and plan tasks. The first side is bound to the single
 * `orgid` of the session's user, the second to all the organisations that `staff` gives for him,
 * through `tasksOf`. Handlers look for a task only within that narrowed list, so a number from
 * elsewhere is answered like an unknown one. `taskOf` makes a task or an error text of a request
 * before anything is saved.
 */
import { add } from '../../../base/core/common/decimal';
import { buildStkid, parseStkid } from '../../../base/core/common/trade/markets';
import { numberOf, recordsIn, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { fundAccountOf } from '../../common/base-info/accounts';
import { periods, type TradeTask, type TradeTasks } from '../../common/trade-tasks';
import { type Handlers, type Reply, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

/** As `query_type` names them. */
const questions = { tasks: 1, progress: 2, disclosures: 3, plan: 4 } as const;

export const tradeTaskHandlers: Handlers = {
  /** The tasks of an organisation, or how one of them goes. */
  [PB_LBM.CMBL_ORGCSP]({ params, session }, { tradeTasks }): Reply {
    const asked = numberOf(params['query_type']);
    const wanted = splitList(params['orgids']);
    const own = tradeTasks.tasks.filter(({ orgids }) => orgids.includes(session.user.orgid));
    // An empty `orgids` passes. Naming further organisations beside the user's own widens nothing,
    // because `own` goes by his `orgid` alone.
    if (wanted.length && !wanted.includes(session.user.orgid)) return refuse(-1, '没有查询该机构的权限');
    if (asked === questions.tasks) {
      const stkid = textOf(params['stkid']);
      const isMeant = ({ market, code }: { market: string; code: string }) =>
        !stkid || buildStkid(market, code) === stkid;
      return { sets: [own.filter(({ security }) => isMeant(security)).map((task) => tradeTasks.row(task))] };
    }
    const task = own.find(({ sno }) => sno === numberOf(params['tasksno']));
    if (!task) return refuse(-1, `交易任务不存在：${textOf(params['tasksno'])}`);
    const [begin, end] = [numberOf(params['begin_date']), numberOf(params['end_date'])];
    // With a task from 20240101 to 20240131, asking from 20240110 to 20240120 passes and from
    // 20231231 doesn't. NaN fails as well. The check stands before the choice of question, so a
    // plan needs dates too, though it is answered without them.
    if (!(begin >= task.begin && begin <= end && end <= task.end)) return refuse(-1, '日期应在任务期限内');
    if (asked === questions.disclosures) return { sets: [tradeTasks.disclosures(task, begin, end)] };
    if (asked === questions.plan) return { sets: [tradeTasks.plan(task)] };
    if (asked !== questions.progress) return refuse(-1, `query_type有误：${asked}`);
    const period = numberOf(params['sub_type']);
    // Checked here so that `progress` only gets a period that `periods` knows.
    if (!Object.values<number>(periods).includes(period)) return refuse(-1, `sub_type有误：${period}`);
    return { sets: [tradeTasks.progress(task, period, begin, end)] };
  },

  /** For who plans them: those of his organisations. */
  [PB_LBM.INVESTTASK_QUERY]({ params, session }, firm): Reply {
    const [orgid, stkid] = [textOf(params['orgid']), textOf(params['stkid'])];
    const own = tasksOf(session, firm).filter(({ orgids }) => !orgid || orgids.includes(orgid));
    const rows = own.map((task) => firm.tradeTasks.officeRow(task));
    // Filtered after the rows are made, as the comparison needs their `stkid`.
    return { sets: [rows.filter((row) => !stkid || row['stkid'] === stkid)] };
  },

  [PB_LBM.INVESTTASK_MANAGER]({ params, session }, firm): Reply {
    const { tradeTasks } = firm;
    const cmd = textOf(params['cmd']);
    const sno = numberOf(params['tasksno']);
    // A new task has no number to look up yet, so only 'A' skips this.
    if (cmd !== 'A' && !tasksOf(session, firm).some((task) => task.sno === sno)) return refuse(-1, '交易任务不存在');
    if (cmd === 'D') {
      tradeTasks.remove(sno);
      return { sets: [[]] };
    }
    if (cmd !== 'A' && cmd !== 'U') return refuse(-1, `cmd有误：${cmd}`);
    const task = taskOf(params, session, firm);
    if (typeof task === 'string') return refuse(-1, task);
    // Without a number `save` gets a new task, with one the task to replace. The answer carries
    // the number that `save` returns.
    return { sets: [[{ tasksno: tradeTasks.save(task, cmd === 'U' ? sno : undefined) }]] };
  },

  [PB_LBM.INVESTPLAN_QUERY]({ params, session }, firm): Reply {
    const sno = numberOf(params['tasksno']);
    if (!tasksOf(session, firm).some((task) => task.sno === sno)) return refuse(-1, '交易任务不存在');
    return { sets: [firm.tradeTasks.planned(sno)] };
  },

  [PB_LBM.INVESTPLAN_MANAGER]({ params, session }, firm): Reply {
    const [sno, cmd, plantype] = [numberOf(params['tasksno']), textOf(params['cmd']), textOf(params['plantype'])];
    const task = tasksOf(session, firm).find((one) => one.sno === sno);
    if (!task) return refuse(-1, '交易任务不存在');
    if (!['U', 'D'].includes(cmd) || !['1', '2'].includes(plantype)) return refuse(-1, `cmd或plantype有误：${cmd}`);
    const parts = recordsIn(params['investplans']);
    // Written as a negation so that dates that aren't numbers count as outside.
    const isOutside = parts.some(
      ({ begindate, enddate }) => !(Number(begindate) >= task.begin && Number(enddate) <= task.end),
    );
    // An empty list is refused for 'U', since saving it would do the same as 'D'.
    if (cmd === 'U' && (!parts.length || isOutside)) return refuse(-1, '计划日期应在任务期限内');
    // Deleting is saving no parts; it concerns the given `plantype` of this task.
    firm.tradeTasks.savePlan(sno, plantype, cmd === 'U' ? parts : []);
    return { sets: [[]] };
  },
};

/**
 * One shared organisation is enough for a task to be listed.
 */
function tasksOf({ user }: Session, { tradeTasks, staff }: Firm): TradeTask[] {
  const own = new Set(staff.organisationsOf(user).map(({ orgid }) => orgid));
  return tradeTasks.tasks.filter(({ orgids }) => orgids.some((orgid) => own.has(orgid)));
}

/** What is to become a task, or what is wrong with it. */
function taskOf(
  params: TradeRow,
  { user }: Session,
  { projects, securities }: Firm,
): Parameters<TradeTasks['save']>[0] | string {
  const [orgids, accounts] = [splitList(params['orgid']), splitList(params['fundacct'])];
  if (!orgids.length) return 'orgid不能为空';
  // An account that no project has becomes undefined, and a single undefined refuses the whole
  // list below, so the assertions at the end of this function hold.
  const chosen = accounts.map((account) => projects.find((project) => fundAccountOf(project) === account));
  if (!chosen.length || chosen.includes(undefined)) return `fundacct有误：${accounts.join()}`;
  const id = parseStkid(textOf(params['stkid']));
  const security = id && securities.get(id.market, id.stkcode);
  if (!security) return `证券不存在：${textOf(params['stkid'])}`;
  const side = ({ B: 'buy', S: 'sell' } as const)[textOf(params['bsdirection'])];
  if (!side) return `bsdirection有误：${textOf(params['bsdirection'])}`;
  const type = textOf(params['tasktradetype']);
  const [bid, block, qty] = [params['bidtradeqty'], params['blocktradeqty'], params['tradeqty']].map(numberOf) as [
    number,
    number,
    number,
  ];
  // The type says what `tradeqty` must equal. Type 3 with 300 to bid and 700 in blocks needs 1000;
  // type 1 with the same figures needs 300. Type 4 is measured against itself, so it only has to
  // be positive. An unknown type gives undefined.
  const whole = { 1: bid, 2: block, 3: add(bid, block), 4: qty }[type];
  if (whole === undefined) return `tasktradetype有误：${type}`;
  // `!(whole > 0)` refuses NaN along with zero and negative quantities.
  if (!(whole > 0) || whole !== qty) return `tradeqty有误：${qty}`;
  const [begin, end] = [numberOf(params['begindate']), numberOf(params['deadline'])];
  // Begin and end may be the same day.
  if (!begin || !(end >= begin)) return '任务期限有误';
  return {
    ...{
      orgids,
      projectids: chosen.map((project) => project!.projectid),
      security,
      side,
      type,
      bid,
      block,
      qty,
      begin,
      end,
    },
    ...{ limit: textOf(params['limitprice']), remark: textOf(params['remark']) },
    ...{ held: numberOf(params['initialholdqty']), by: user.uid },
  };
}
