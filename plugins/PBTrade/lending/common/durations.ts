import { fractionOf, listOf } from '@ob/trade';
import type { LendingDuration } from './lending-service';

// For how long something is borrowed: one of the usual terms, or any number of days, each with the rate that is offered.

export const OTHERS = 'OTHERS';

export interface DurationOption {
  /** "7", or "OTHERS" for one whose days are typed. */
  readonly value: string;
  readonly label: string;
  /** Days. */
  readonly duration: string;
  /** Per cent. */
  readonly rate: string;
  /** What the lender asks for now. '' while nobody has said it. */
  readonly lastRate: string;
  readonly checked: boolean;
}

const usual = ['3', '7', '14', '28', '182'];
const unticked = { rate: '', lastRate: '', checked: false };

export const durationOptions: readonly DurationOption[] = [
  ...usual.map((days) => ({ value: days, label: `${days}天`, duration: days, ...unticked })),
  { value: OTHERS, label: '其他', duration: '', ...unticked },
];

/** Of the terms and rates that a source or an application has, by commas. */
export function genDurationOptions(durations: unknown, rates: unknown): DurationOption[] {
  const [days, percents] = [listOf(durations), listOf(rates)];
  const other = days.findIndex((one) => /^\d+$/.test(one) && !usual.includes(one));
  return durationOptions.map((option) => {
    const at = option.value === OTHERS ? other : days.indexOf(option.duration);
    if (at < 0) return { ...option, rate: '0.0' };
    return { ...option, duration: days[at]!, rate: percents[at] ?? '', checked: true };
  });
}

export const demandDurationList = (options: readonly DurationOption[]): LendingDuration[] =>
  options
    .filter(({ checked }) => checked)
    .map(({ value, duration, rate }) => ({
      ...{ durationType: value, durationNum: Number(duration), rate: fractionOf(rate) },
    }));
