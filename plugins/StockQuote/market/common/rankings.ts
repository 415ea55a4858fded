import type { QuoteRecord, QuoteValue } from '@ob/trade';

/** The figure beside a ranked security. Of those below 3 the sign tells something. */
export const RankType = { speed: 0, rise: 1, fall: 2, amplitude: 3, turnover: 4, inflow: 5 } as const;

export interface Ranking {
  title: string;
  type: number;
  /** As the quote service calls what it sorts by, and in which direction. */
  sortKey: string;
  sortType: string;
}

const [DOWN, UP] = ['SD_DESCENDING', 'SD_ASCENDING'];

export const rankings: readonly Ranking[] = [
  { title: '涨幅榜', type: RankType.rise, sortKey: 'RST_CHANGE_PCT', sortType: DOWN! },
  { title: '跌幅榜', type: RankType.fall, sortKey: 'RST_CHANGE_PCT', sortType: UP! },
  { title: '5分钟涨速', type: RankType.speed, sortKey: 'RST_ACCER_5_MIN', sortType: DOWN! },
  { title: '振幅榜', type: RankType.amplitude, sortKey: 'RST_AMPLITUDE', sortType: DOWN! },
  { title: '换手榜', type: RankType.turnover, sortKey: 'RST_TURNOVER', sortType: DOWN! },
  { title: '资金净流入', type: RankType.inflow, sortKey: 'RST_NET_INFLOW', sortType: DOWN! },
];

const columns: Readonly<Record<number, 'accer' | 'amplitude' | 'handover' | 'netInflow'>> = {
  [RankType.speed]: 'accer',
  [RankType.amplitude]: 'amplitude',
  [RankType.turnover]: 'handover',
  [RankType.inflow]: 'netInflow',
};

export interface RankFigure {
  text: string;
  /** More or less than 0, where that means up or down. */
  sign: number;
}

export function rankFigure(row: Partial<QuoteRecord>, type: number): RankFigure {
  const value: QuoteValue | undefined = row[columns[type] ?? 'risepercent'];
  return { text: value?.display ?? '-', sign: type < RankType.amplitude ? Math.sign(value?.value ?? 0) : 0 };
}
