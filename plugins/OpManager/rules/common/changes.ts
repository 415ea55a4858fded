/*
 * Compares a rule as loaded with the same rule as edited, and tells which factors and steps to
 * mark and how many changes there are. Factors are matched by their whole content, steps by action
 * and direction, and other values field by field. Within changesOf values are compared as JSON
 * text, so the order of keys counts.
 */
import { comparisonOf, isSameRule, type RiskRule, type RiskStep } from '@ob/trade';

// What a user has changed of a rule and not saved yet.

const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other);

export const isChanged = (loaded: RiskRule, edited: RiskRule): boolean => !isSameRule(loaded, edited);
export const isChangedList = (before: readonly unknown[], now: readonly unknown[]): boolean => !isSame(before, now);

/** "新增" where nothing like it was there before. */
export type Mark = '' | '新增' | '已改';

export interface RuleChanges {
  readonly factors: readonly Mark[];
  readonly steps: readonly { readonly mark: Mark; readonly was?: RiskStep | undefined }[];
  readonly count: number;
}

export function changesOf(loaded: RiskRule, edited: RiskRule): RuleChanges {
  // Each match is taken out below, so one old factor can't account for two equal new ones.
  const known = loaded.risk_param.map((one) => JSON.stringify(one));
  const isKnown = edited.risk_param.map((one) => {
    const place = known.indexOf(JSON.stringify(one));
    if (place >= 0) known.splice(place, 1);
    return place >= 0;
  });
  // what is left of the old ones was changed or removed
  let replaced = edited.risk_param.length - loaded.risk_param.length;
  // Goes from the back and marks as many additions as the list has grown by. With A, B before and
  // A, C, D now that is one: D is new, C is changed.
  const factors = isKnown
    .toReversed()
    .map((is): Mark => (is ? '' : replaced-- > 0 ? '新增' : '已改'))
    .reverse();
  const steps = edited.risk_ctrl.map((step) => {
    const was = loaded.risk_ctrl.find((one) => isTwin(one, step));
    return { mark: was ? (isSame(was, step) ? '' : '已改') : '新增', was } as const;
  });
  // A step whose action or direction was changed has no twin: it counts as one added and one
  // removed.
  const removed = loaded.risk_ctrl.filter((one) => !edited.risk_ctrl.some((step) => isTwin(one, step)));
  const parts = [
    ...(['summary', 'status', 'remark'] as const).map((name) => [loaded.risk_info[name], edited.risk_info[name]]),
    ...(['ctrl_onoff', 'ctrl_fund_pro'] as const).map((name) => [
      loaded.risk_account_ctrl_param[name],
      edited.risk_account_ctrl_param[name],
    ]),
    [loaded.risk_param_deno, edited.risk_param_deno],
    ...Object.keys(edited.risk_condition).map((name) => {
      const key = name as keyof RiskRule['risk_condition'];
      return [loaded.risk_condition[key], edited.risk_condition[key]];
    }),
  ];
  // A changed factor leaves a mark and also an old entry in known; the larger number counts it
  // once. A, B turned into A, C, D gives two marks with B left over, hence 2.
  const count =
    Math.max(factors.filter(Boolean).length, known.length) +
    steps.filter(({ mark }) => mark).length +
    removed.length +
    parts.filter(([before, after]) => !isSame(before, after)).length;
  return { factors, steps, count };
}

/**
 * Nothing else of a step matters here, so another value in it makes it a changed step, not a new
 * one.
 */
const isTwin = (one: RiskStep, other: RiskStep) =>
  Number(one.action) === Number(other.action) &&
  comparisonOf(one.compare_direction)?.isUp === comparisonOf(other.compare_direction)?.isUp;
