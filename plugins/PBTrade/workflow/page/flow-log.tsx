/*
 * Turns the operator lists of an instruction into one row of steps, from who placed it to who has
 * it now, and renders them as a log or as a list cell with the log in a tooltip.
 */
import {
  awaitListOf,
  Dict,
  PBDicts as F,
  formatTimeOfDay,
  getFlowText,
  instr_status_const,
  instrValues,
  isLastFlow,
  isRecord,
  isTraderFlow,
  operateListsOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ToolTip } from '@ob/ui';
import { rowHost } from '../../lists/page/list-host';
import './flow-log.css';

const values = instrValues(rowHost);
const posts: Readonly<Record<string, string>> = Dict.postCn;
/**
 * Prefers the formatted value and falls back to the raw field if there is no formatter or it gives
 * nothing.
 */
const textIn = (field: string, row: TradeRow) => textOf(values[field]?.(row) ?? row[field]);

interface Step {
  post: string;
  name: string;
  what: string;
  state: 'done' | 'now' | 'refused';
}

/** Who had an instruction in hand, and who has it now. */
export function FlowLog({ row }: { row: TradeRow }) {
  return (
    <ol className="flow-log">
      {stepsOf(row).map(({ post, name, what, state }) => (
        <li key={`${post} ${name} ${what}`} className={state}>
          <span>{post}</span>
          <b>{name}</b>
          <span>{what}</span>
        </li>
      ))}
    </ol>
  );
}

/** In a list: the way of an instruction, with its log when it is pointed at. */
export function flowLogCell(row: TradeRow): object | undefined {
  // Without a text the cell stays empty and no tooltip is made.
  const text = getFlowText(row);
  if (!text) return undefined;
  return (
    <ToolTip title={<FlowLog row={row} />} placement="bottom">
      <span>{text}</span>
    </ToolTip>
  );
}

function stepsOf(row: TradeRow): Step[] {
  const { transferList, endList, refuseList } = operateListsOf(row);
  const placed = textOf(row[F.FN_DIRECTOPERNAME]);
  // Applies to the whole instruction, so each entry of `endList` turns into a failure together.
  const hasFailed = textOf(row[F.FN_EX_INSTRSTATUS]) === instr_status_const.OrderFail;
  // An empty user name falls back to the id.
  const person = (user: TradeRow) => textOf(user['username']) || textOf(user['userid']);
  // Takes the fixed parts first and returns the function that `map` applies to each user.
  const step = (what: string, state: Step['state'], post: string) => (user: TradeRow) => ({
    ...{ post, name: person(user), what, state },
  });
  // The order is fixed by kind and not sorted by time: placed, passed, executed or failed,
  // refused, waiting. People still awaited count as dealers if the flow is a trader's and at its
  // last stage, otherwise as assessors.
  return [
    { post: '下达', name: placed, what: formatTimeOfDay(textIn(F.FN_DIRECTTIME_S, row), false), state: 'done' },
    ...transferList.map(step('已通过', 'done', posts['assessor']!)),
    ...endList.map(
      hasFailed ? step('委托失败', 'refused', posts['dealer']!) : step('已执行', 'done', posts['dealer']!),
    ),
    ...refuseList.map(step('已拒绝', 'refused', '')),
    ...awaitListOf(row)
      .filter(isRecord)
      .map(step('当前处理人', 'now', posts[isTraderFlow(row) && isLastFlow(row) ? 'dealer' : 'assessor']!)),
  ];
}
