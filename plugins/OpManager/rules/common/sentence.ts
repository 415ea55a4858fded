import type { RiskRule } from '@ob/trade';
import { createFactorPreviewText, type FactorRow, type Indicator } from './factors';
import { actionDict, BAN, TransformDire2sign, valueText } from './gradings';

// A rule in one sentence, in the order in which it is counted.

export interface SaidStep {
  /** "大于 8% 时". */
  readonly when: string;
  readonly action: string;
  readonly isBan: boolean;
}

export interface Sentence {
  readonly factors: string;
  readonly denominator: string;
  readonly steps: readonly SaidStep[];
}

/** "大于" and the like. */
export const directionText = (direction: unknown): string => words[TransformDire2sign(direction)] ?? '';

const words: Readonly<Record<string, string>> = { '>': '大于', '<': '小于', '≥': '大于等于', '≤': '小于等于' };

export function sentenceOf(rule: RiskRule, rows: readonly FactorRow[], denominator: Indicator | undefined): Sentence {
  const [first] = rows;
  const steps = rule.risk_ctrl.map(({ compare_direction, ctrl_value, action }) => ({
    when:
      first?.riskType === 'I'
        ? switchText(first)
        : `${directionText(compare_direction)} ${valueText(ctrl_value, Boolean(denominator))} 时`,
    action: actionDict(action),
    isBan: String(action) === BAN,
  }));
  return { factors: createFactorPreviewText(rows).join('  '), denominator: denominator?.detail_name ?? '', steps };
}

/** When a rule that only knows yes and no says yes. */
export const switchText = ({ factor }: FactorRow): string =>
  factor.detail_name === '交易方向黑名单' ? '黑名单内' : '白名单外';
