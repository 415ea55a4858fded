import { type CodeName, etfInfo, type ListDescription, type ListSource, lofInfo } from '@ob/trade';
import type { SearchFilterKey } from './filters';

// All ETFs and LOFs, as trading screens search them.

export interface FundInfoHost {
  source: ListSource;
  dict: CodeName;
}

export const etfFunds = ({ source, dict }: FundInfoHost): ListDescription<SearchFilterKey> => ({
  ...etfInfo(dict),
  ...{ name: 'FundInfo', source, filters: ['fundTradestate', 'fundMarket', 'fundInfoStock'] },
});

export const lofFunds = ({ source, dict }: FundInfoHost): ListDescription<SearchFilterKey> => ({
  ...lofInfo(dict),
  ...{ name: 'LofFundInfo', source, filters: ['lofFundStatus', 'fundMarket', 'lofFundInfoStock'] },
});
