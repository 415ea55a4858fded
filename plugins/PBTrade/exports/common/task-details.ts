import {
  CoProgressStatus,
  checkTPAMT,
  PBDicts as F,
  numberOf,
  parseStkid,
  readCondition,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { clockText } from './record-rows';

// What has become of tasks: the orders that wait at the firm for their condition, and what each has placed.

export interface TaskRecords {
  getConditionOrder(): ReadonlyMap<string, TradeRow>;
  instrsOf(instrsno: unknown): readonly TradeRow[];
  getMatchByInstrkid(instrkid: unknown): readonly TradeRow[];
}

const timeOf = (time: unknown) => (numberOf(time) ? clockText(time) : '');

const keyOf = ({ projectid, local_task_no }: TradeRow) => `${projectid}:${local_task_no}`;

/** A row for each task, by the names of fields. */
export function taskDetails(records: TaskRecords): TradeRow[] {
  const tasks = [...records.getConditionOrder().values()];
  const newest = new Map(tasks.map((task) => [keyOf(task), task]));
  // one that was changed is there twice: what took its place has its number
  const isReplaced = (task: TradeRow) =>
    textOf(task['strategy_status']) === CoProgressStatus.deleted && newest.get(keyOf(task)) !== task;
  const shown = tasks.filter((task) => !task['local_task_no'] || !isReplaced(task));
  return shown.map((task) => {
    const instrs = numberOf(task['instr_sno']) ? records.instrsOf(task['instr_sno']) : [];
    const matches = instrs.flatMap(({ kid }) => records.getMatchByInstrkid(kid));
    const traded = matches.reduce((sum, match) => sum + numberOf(match[F.FN_MATCHQTY]), 0);
    // as numbers, times before ten have a figure less
    const last = matches
      .map((match) => clockText(match[F.FN_MATCHTIME]))
      .sort()
      .at(-1);
    const condition = textOf(task['param_value']);
    const { kind, sign = '', value } = readCondition(condition).condition ?? {};
    const { market = '', stkcode = textOf(task['stkid']) } = parseStkid(textOf(task['stkid'])) ?? {};
    return {
      ...{ [F.FN_PROJECTID]: task['projectid'], [F.FN_LOCAL_TASK_NO]: task['local_task_no'], market, stkcode },
      ...{ [F.FN_TASK_STATUS]: task['strategy_status'], [F.FN_TASK_RECV_TIME]: timeOf(task['create_time']) },
      ...{ [F.FN_TRIGGLE_TIME]: timeOf(task['last_trigger_time']) },
      // the firm's own number: nobody gave it another one
      [F.FN_LOCAL_REPORT_NO]: numberOf(task['instr_sno']) ? task['instr_sno'] : '',
      [F.FN_ORDER_MSG]: textOf(task['remark']) || instrs.map((instr) => textOf(instr[F.FN_REMARK])).find(Boolean) || '',
      ...{ [F.FN_TRADE_TIME]: last ?? '', [F.FN_TRADE_AMOUNT]: traded },
      ...{ [F.FN_TRGGLE_TYPE]: kind ? `${kind}${sign}` : condition, [F.FN_TRGGLE_AMOUNT]: value ?? '' },
      [F.FN_BUY_AMOUNT]: checkTPAMT(condition) ? task['amt'] : task['qty'],
    };
  });
}
