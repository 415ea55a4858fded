import type { GridType } from './sort-memory';

// The lists of the market board.

export interface MarketList {
  readonly id: string;
  readonly title: string;
  readonly gridType?: GridType;
  /** As the quote service numbers its sectors. Without: the terminal lists the securities itself. */
  readonly sector?: number;
}

const quotes = (id: string, title: string, sector: number): MarketList => ({
  id,
  title,
  gridType: 'QuoteList',
  sector,
});

export const marketLists: readonly MarketList[] = [
  { id: 'own', title: '自选', gridType: 'MyStockList' },
  quotes('shares', '沪深A股', 990_001),
  quotes('sh', '上证A股', 990_003),
  quotes('sz', '深证A股', 990_005),
  quotes('growth', '创业板', 990_012),
  quotes('NT', '北交所', 990_301),
  quotes('funds', '基金', 990_007),
  quotes('bonds', '债券', 990_010),
  quotes('ggt', '港股通(沪)', 990_017),
  quotes('szgt', '港股通(深)', 990_018),
  quotes('indices', '指数', 990_009),
  { id: 'plates', title: '行业板块', gridType: 'PlateList', sector: 991_002 },
  { id: 'recent', title: '最近浏览', gridType: 'RecentStockList' },
  { id: 'ipo', title: '新股' },
];
