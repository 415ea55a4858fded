import { type TradeRow, textOf } from '@ob/trade';

// On which days markets trade, as an administrator sets it: twelve months of them, for a group of markets.

export const marketGroups = [
  { value: '0,1', label: '国内市场' },
  { value: '8,G', label: '香港市场' },
] as const;
export type MarketGroup = (typeof marketGroups)[number]['value'];

/** What can be done about a day, by its state. The one that it is in is ticked. */
export const dayStates = {
  unset: { action: 'A', items: ['置交易日', '未设置日'], current: 1 },
  open: { action: 'D', items: ['交易日', '置非交易日'], current: 0 },
  closed: { action: 'U', items: ['置为交易日', '非交易日'], current: 1 },
} as const;
export type DayState = keyof typeof dayStates;

const codesOf = (markets: unknown) => textOf(markets).split(',');

export function stateOf(record: TradeRow | undefined, group: MarketGroup): DayState {
  if (!record) return 'unset';
  const open = codesOf(record['markets']);
  return codesOf(group).some((code) => open.includes(code)) ? 'open' : 'closed';
}

/** Its twelve months, and the first and the last day of them. */
export function rangeOf(start: string): { months: readonly string[]; begindate: string; enddate: string } {
  const first = Number(start.slice(0, 4)) * 12 + Number(start.slice(4, 6)) - 1;
  const months = Array.from({ length: 12 }, (_, at) => {
    const month = first + at;
    return `${Math.floor(month / 12)}${String((month % 12) + 1).padStart(2, '0')}`;
  });
  const last = months[11]!;
  const days = new Date(Date.UTC(Number(last.slice(0, 4)), Number(last.slice(4)), 0)).getUTCDate();
  return { months, begindate: `${months[0]}01`, enddate: `${last}${days}` };
}

/** Months that can be chosen as the first. */
export const isMonthOffered = (month: string, year: number): boolean =>
  month >= `${year}01` && month <= `${year + 19}12`;

/** Until when working days can be added. */
export function yearsAfter(maxphydate: string): { value: string; label: string }[] {
  const next = Number(maxphydate.slice(0, 4)) + 1;
  return Array.from({ length: 20 }, (_, at) => ({ value: String(next + at), label: `${next + at} 年` }));
}

/** What an answer says: days, and up to which one they are set. That alone may come by itself. */
export function readCalendar(sets: readonly (readonly TradeRow[])[]): { days: readonly TradeRow[]; max: string } {
  const [first = [], second = []] = sets;
  const isMaxAlone = sets.length === 1 && first.length === 1 && first[0]!['maxphydate'] !== undefined;
  const [days, last] = isMaxAlone ? [[], first[0]] : [first, second[0]];
  return { days, max: textOf(last?.['maxphydate']) };
}
