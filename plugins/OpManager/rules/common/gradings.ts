import { comparisonOf, div, mul, type RiskStep, type RuleType, round, textOf } from '@ob/trade';

// The steps from which on a rule warns or forbids. A rule with a denominator keeps parts, of which only the form makes percents:
// nothing else here turns one into the other.

export const WARN = '2';
export const BAN = '3';
const captions: Readonly<Record<string, string>> = { [WARN]: '预警', [BAN]: '禁止' };
export const actionDict = (action: unknown): string => captions[textOf(action)] ?? '-';

/** One that is being edited. */
export interface RiskCtrlItem {
  readonly compare_direction: number;
  /** As typed: percents of a rule with a denominator. */
  readonly ctrl_value: string;
  readonly action: string;
}

export const newGrading: RiskCtrlItem = { compare_direction: 1, ctrl_value: '0', action: BAN };

/** No more than 4 decimals. */
export const keepDecimalsTo4 = (value: number): number => round(value, 4);

/** What the form says of a stored step. */
export const shownValue = (stored: number, hasDenominator: boolean): number =>
  keepDecimalsTo4(hasDenominator ? mul(stored, 100) : stored);

/** "5%", "50,000,000". */
export const valueText = (stored: number, hasDenominator: boolean): string =>
  `${shownValue(stored, hasDenominator).toLocaleString('en', { maximumFractionDigits: 4 })}${hasDenominator ? '%' : ''}`;

export const createRiskCtrlItem = (step: RiskStep, hasDenominator: boolean): RiskCtrlItem => ({
  compare_direction: step.compare_direction,
  ctrl_value: String(shownValue(step.ctrl_value, hasDenominator)),
  action: textOf(step.action),
});

/** A value that still reads as before stays as it was, however many decimals it has. */
export function stepOf(item: RiskCtrlItem, hasDenominator: boolean, before?: RiskStep): RiskStep {
  const value = Number(item.ctrl_value);
  const isSame = before && shownValue(before.ctrl_value, hasDenominator) === value;
  return {
    compare_direction: item.compare_direction,
    ctrl_value: isSame ? before.ctrl_value : hasDenominator ? div(value, 100) : value,
    action: Number(item.action),
    ctrl_name: before?.ctrl_name ?? '',
  };
}

export const inOrder = (steps: readonly RiskStep[]): RiskStep[] =>
  steps.toSorted((one, other) => one.ctrl_value - other.ctrl_value);

export const TransformDire2sign = (direction: unknown): string => comparisonOf(direction)?.sign ?? '';

/** Why a step doesn't go with the others; '' when it does. */
export function checkriskCtrlItem(step: RiskStep, others: readonly RiskStep[], riskType: RuleType): string {
  if (riskType === 'I') return others.length ? ONE_STEP : '';
  const { ctrl_value: value, action } = step;
  const isUp = isUpwards(step);
  if (others.some((one) => one.ctrl_value === value)) return '分档值不能相同';
  const side = others.filter((one) => isUpwards(one) === isUp);
  const isBan = textOf(action) === BAN;
  const isWrong = side.some((one) => {
    if (textOf(one.action) !== (isBan ? WARN : BAN)) return false;
    // who goes on in the rule's direction is warned before he is stopped
    return isBan === isUp ? one.ctrl_value > value : one.ctrl_value < value;
  });
  if (isWrong) return isUp ? '大于方向的禁止类阈值应大于预警类阈值' : '小于方向的禁止类阈值应小于预警类阈值';
  const valuesOf = (up: boolean) =>
    [...others, step].filter((one) => isUpwards(one) === up).map(({ ctrl_value }) => ctrl_value);
  // without values on one side these are infinite and fit
  if (Math.min(...valuesOf(true)) < Math.max(...valuesOf(false))) return '大于方向阈值的最小值应>小于方向阈值的最大值';
  const twin = side.find((one) => textOf(one.action) === textOf(action));
  return twin ? `同一个比较方向最多一个${actionDict(twin.action)}类分档` : '';
}

export const ONE_STEP = '开关类风控因子只支持添加一个分档';

const isUpwards = ({ compare_direction }: RiskStep) => comparisonOf(compare_direction)?.isUp ?? false;
