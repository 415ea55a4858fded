import {
  errorOf,
  getDatasetValue,
  getRowValue,
  type LbmAnswer,
  numberOf,
  riskLevel,
  TIMED_OUT,
  type TradeRow,
  textOf,
} from '@ob/trade';

// What the firm's risk rules say to an order that is only tried.

export interface RiskVerdict {
  /** A code of `riskOperation`. */
  readonly level: string;
  /** How many rules have something to say. */
  readonly count: number;
  /** What they say, or why the firm would not take the order for another reason. */
  readonly reason: string;
  readonly details: readonly TradeRow[];
}

export const trying: RiskVerdict = { level: riskLevel.riskPrecalcing, count: 0, reason: '', details: [] };
/** No answer came in time, or one that can't be read. It says nothing about the order. */
export const untold = (reason: string): RiskVerdict => ({ level: '', count: 0, reason, details: [] });
export const overdue = untold('风控试算超时');

export function verdictIn(answer: LbmAnswer | undefined): RiskVerdict {
  // the trial itself failed: that says nothing about the order
  const error = errorOf(answer);
  // nor has it placed anything, as other requests without an answer may have
  if (error?.errcode === TIMED_OUT) return overdue;
  if (error) return untold(error.errmsg || '风控试算失败');
  const lines = getDatasetValue(answer, 0);
  if (lines.length > 1) return verdictOfAll(lines, getDatasetValue(answer, 1));
  const { result, warncount, summary, errmsg } = getRowValue(answer, 0, 0);
  if (result === undefined) return untold('风控试算没有结果');
  const verdict = { count: numberOf(warncount) || 0, details: getDatasetValue(answer, 1) };
  const [refusal, rule] = [textOf(errmsg), textOf(summary)];
  // who refuses may name the rule that forbids it
  const reason = refusal.includes(rule) ? refusal : [refusal, rule].filter(Boolean).join('；');
  // the firm would not take the order, whatever its risk rules let pass
  return { ...verdict, reason, level: errmsg ? riskLevel.ban : textOf(result) };
}

/** Of a basket: some of its securities may be refused, and the others go out. */
function verdictOfAll(lines: readonly TradeRow[], details: readonly TradeRow[]): RiskVerdict {
  const { ban, partBan, warn, partWarn, pass } = riskLevel;
  const told = lines.map(({ errmsg, result, summary }) => ({
    level: errmsg ? ban : textOf(result),
    reason: textOf(errmsg) || textOf(summary),
  }));
  const of = (level: string) => told.filter((line) => line.level === level);
  const [banned, warned] = [of(ban), of(warn)];
  // silence about some of them lets nothing pass
  if (!banned.length && of('').length) return untold(`${of('').length}只证券的风控试算没有结果`);
  const count = banned.length || warned.length;
  const reasons = new Map<string, number>();
  for (const { reason } of banned.length ? banned : warned) reasons.set(reason, (reasons.get(reason) ?? 0) + 1);
  const reason = [...reasons].map(([text, many]) => `${many}只${text}`).join('；');
  const isAll = count === lines.length;
  const level = banned.length ? (isAll ? ban : partBan) : warned.length ? (isAll ? warn : partWarn) : pass;
  return { level, count, reason, details };
}

export function isBanned({ level }: RiskVerdict): boolean {
  return level === riskLevel.ban;
}
