import { ERROR_LEVELS, type LbmResult, PERCENT_CODE, textOf } from '@ob/trade';
import { refusalOf } from '../../forms/common/universal-query';

// What long work of the firm tells on its way, as a tree: a run, its tasks, and their lines.

/** The colour of a line, and of its sign: all is well, a warning, an error. */
export type IconType = 'success' | 'yellow' | 'red';

export interface LogTreeNode {
  readonly key: string;
  readonly title: string;
  iconType: IconType;
  children: LogTreeNode[];
  /** Of a task whose request failed. */
  errcode?: number;
}

export const lineOf = (key: string, title: string, iconType: IconType = 'success'): LogTreeNode => ({
  ...{ key, title, iconType, children: [] },
});

/** One of the answers of work that goes on. */
export type ProgressAnswer = Pick<LbmResult, 'errcode' | 'errmsg' | 'data'>;

export interface ProgressVerdict {
  type: 'done' | 'update';
  hasError: boolean;
  hasWarning: boolean;
  percent: number;
}

export interface RunCounters {
  errCount: number;
  warnCount: number;
}

const { PERCENT_TITLE_ERROR, PERCENT_DETAIL_ERROR, PERCENT_TITLE_WARNING, PERCENT_DETAIL_WARNING } = PERCENT_CODE;
const errors: readonly number[] = [PERCENT_TITLE_ERROR, PERCENT_DETAIL_ERROR];
const warnings: readonly number[] = [PERCENT_TITLE_WARNING, PERCENT_DETAIL_WARNING];

function colourOf(code: number, level: number): IconType {
  if (errors.includes(code) || ERROR_LEVELS.includes(level)) return 'red';
  return warnings.includes(code) ? 'yellow' : 'success';
}

/**
 * Puts an answer's lines below its task, and says whether the task is over: any row stands at 100, something went wrong, or
 * there is nothing more to tell.
 */
export function readProgressAnswer(
  answer: ProgressAnswer,
  counters: RunCounters | undefined,
  task: LogTreeNode,
  prefix: string,
): ProgressVerdict {
  const verdict: ProgressVerdict = { type: 'done', hasError: false, hasWarning: false, percent: 0 };
  const { errcode, errmsg } = answer;
  const rows = answer.data.flat();
  if (errcode) {
    verdict.hasError = true;
    Object.assign(task, { errcode, iconType: 'red' });
    task.children.push(lineOf(prefix, refusalOf(answer), 'red'));
  } else if (rows.length) {
    verdict.type = 'update';
    for (const [index, row] of rows.entries()) {
      const [percent, code] = [Number(row['percent']) || 0, Number(row['code'])];
      if (percent) verdict.percent = percent;
      if (percent === 100) verdict.type = 'done';
      const colour = colourOf(code, Number(row['level']));
      const untold = colour === 'success' ? '' : '后台未说明原因';
      const text = textOf(row['msg']) || (percent === 100 ? errmsg : '') || untold;
      if (!text) continue;
      if (colour !== 'success') task.iconType = colour;
      if (colour === 'yellow') verdict.hasWarning = true;
      if (colour === 'red') Object.assign(verdict, { hasError: true, type: 'done' });
      task.children.push(lineOf(`${prefix}-${index}`, `[${percent}%][${textOf(row['code'])}] ${text}`, colour));
    }
  }
  if (counters && verdict.hasError) counters.errCount++;
  if (counters && verdict.hasWarning) counters.warnCount++;
  return verdict;
}

/** All of it, or what isn't as it should be: what went well takes its lines with it. */
export const shownNodes = (nodes: readonly LogTreeNode[], isOnlyErrors: boolean): readonly LogTreeNode[] =>
  isOnlyErrors
    ? nodes.flatMap((node) =>
        node.iconType === 'success' ? [] : [{ ...node, children: [...shownNodes(node.children, true)] }],
      )
    : nodes;

/** The last thing that went wrong in a task, without its numbers. Its end has the same colour, and says nothing. */
export function faultIn(task: LogTreeNode | undefined): string {
  const line = task?.children.findLast(({ iconType, key }) => iconType === 'red' && !key.endsWith('-done'));
  return line?.title.replace(/^\[\d+%\]\[\d*\] /, '') ?? '';
}
