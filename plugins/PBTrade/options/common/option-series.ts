import { parseStkid, type SecurityId, textOf } from '@ob/trade';
import type { Contract } from './option-trade';

// The contracts that are listed, by what lies below them and by their day.

export interface OptionSeries {
  /** As 510050SS. */
  readonly id: string;
  readonly underlying: SecurityId;
  /** On which its contracts are exercised, the next day first. yyyyMMdd */
  readonly days: readonly string[];
}

export function seriesOf(contracts: readonly Contract[]): readonly OptionSeries[] {
  const days = new Map<string, Set<string>>();
  for (const { securityid, exercisedate } of contracts) {
    const id = textOf(securityid);
    const own = days.get(id) ?? new Set();
    days.set(id, own.add(textOf(exercisedate)));
  }
  return [...days].flatMap(([id, own]) => {
    const underlying = parseStkid(id);
    return underlying ? [{ id, underlying, days: [...own].sort() }] : [];
  });
}

/** 20270122 as 27年1月22日 */
export function dayText(day: string): string {
  const [, year, month, date] = /^\d\d(\d\d)(\d\d)(\d\d)$/.exec(day) ?? [];
  return year ? `${year}年${Number(month)}月${Number(date)}日` : day;
}
