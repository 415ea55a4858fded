import { textOf } from '../../core/common/trade/row';
import type { RowOutcome } from './outcomes';

export interface Summary {
  readonly kind: 'success' | 'warning' | 'error';
  readonly text: string;
}

const [MOST_REASONS, MOST_NAMES] = [3, 3];
/** Nobody has to be told what he has given up himself. */
const GIVEN_UP = '已取消';

/** What became of the rows of one action, told once: 撤单：成功 12 条，被拒 2 条（指令已撤销），结果未知 1 条. */
export function summaryOf(action: string, outcomes: readonly RowOutcome[]): Summary | undefined {
  const of = (wanted: RowOutcome['state']) => outcomes.filter((one) => !one.isUnsent && one.state === wanted);
  const [done, refused, unknown] = [of('done'), of('refused'), of('unknown')];
  const unsent = outcomes.filter(({ isUnsent }) => isUnsent);
  const kept = [...unsent, ...of('kept')];
  if (outcomes.length === kept.length && kept.every(({ reason }) => !reason || reason === GIVEN_UP)) return undefined;
  const isClean = !unknown.length && !kept.length && done.every(({ reason }) => !reason);
  const parts = [
    done.length && `成功 ${done.length} 条${reasonsOf(done)}`,
    refused.length && `被拒 ${refused.length} 条${reasonsOf(refused)}${namesOf(refused)}`,
    unknown.length && `结果未知 ${unknown.length} 条${namesOf(unknown)}，请以最新记录为准，核对后再操作`,
    kept.length && `未发送 ${kept.length} 条${reasonsOf(kept)}${namesOf(kept)}`,
  ];
  return {
    kind: refused.length || unsent.length ? 'error' : isClean ? 'success' : 'warning',
    text: `${action}：${parts.filter(Boolean).join('；')}`,
  };
}

/** The code of what isn't done with a security. */
const NONE = '000000';

/** What was said stays until it is read: by then another row is in hand. */
function namesOf(outcomes: readonly RowOutcome[]): string {
  const codeOf = ({ row }: RowOutcome) => textOf(row['stkcode']).replace(NONE, '');
  const named = outcomes.map((one) => `${textOf(one.row['stkname'])} ${codeOf(one)}`.trim());
  const names = [...new Set(named.filter(Boolean))];
  return names.length ? `：${names.slice(0, MOST_NAMES).join('、')}${names.length > MOST_NAMES ? '等' : ''}` : '';
}

function reasonsOf(outcomes: readonly RowOutcome[]): string {
  const reasons = [...new Set(outcomes.map(({ reason }) => reason).filter(Boolean))];
  if (!reasons.length) return '';
  return `（${reasons.slice(0, MOST_REASONS).join('、')}${reasons.length > MOST_REASONS ? '等' : ''}）`;
}
