import { hedgeRulesPriority, hedgeRulesStkUnit, mul, numberOf, sub } from '@ob/trade';
import type { HedgeTerms } from './hedge-texts';

const { rate, money, basket } = hedgeRulesStkUnit;

/** Step by step: its number, from 1 on, and how much of the leg that goes second it orders. */
export type SplitRule = readonly (readonly [step: number, quantity: number])[];

export interface SplitInput {
  readonly terms: Pick<HedgeTerms, 'priority' | 'stkUnit' | 'stkQty' | 'ftQty'>;
  /** What was typed for the stock leg. */
  readonly stockNum: unknown;
  /** The lots of the futures leg. */
  readonly lots: unknown;
}

/** How the leg that goes second is ordered while the first one is matched: what the user is shown is what is done. */
export function calcSplitRules({ terms, stockNum, lots }: SplitInput): SplitRule {
  const { priority, stkUnit } = terms;
  const [all, perStep, ofStocks] = [lots, terms.ftQty, terms.stkQty].map((value) => numberOf(value) || 0) as [
    number,
    number,
    number,
  ];
  if (!(perStep > 0 && ofStocks > 0)) return [];
  const slices = Math.ceil(all / perStep);
  const upTo = (whole: number) => Math.min(slices, Math.ceil(whole / ofStocks));
  if (priority === hedgeRulesPriority.Stock) {
    const count = stkUnit === money ? slices : stkUnit === rate ? upTo(100) : 0;
    return steps(count, perStep, all);
  }
  if (priority !== hedgeRulesPriority.Futures) return [];
  if (stkUnit === rate) return steps(upTo(100), ofStocks, 100);
  const baskets = numberOf(stockNum) || 0;
  return stkUnit === basket ? steps(upTo(baskets), ofStocks, baskets) : [];
}

/** The last one takes what is left. */
function steps(count: number, each: number, all: number): SplitRule {
  return Array.from({ length: count }, (_, index) => [
    index + 1,
    index < count - 1 ? each : sub(all, mul(each, count - 1)),
  ]);
}

/** The same as a table. */
export function displaySplitRules(rule: SplitRule, unit: string): readonly (readonly [string, string])[] {
  return [['下单顺序', '下单数量'], ...rule.map(([step, quantity]) => [`${step}`, `${quantity}${unit}`] as const)];
}
