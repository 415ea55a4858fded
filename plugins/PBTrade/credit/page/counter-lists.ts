import {
  getPrivateContractInfo,
  incompleteNote,
  type ListDescription,
  queriedSource,
  querySpecialContracts,
  queryStockGaps,
  specialContractList,
  stockGapList,
  systemClock,
} from '@ob/trade';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import type { SearchFilterKey } from '../../lists/common/filters';
import { rowHost } from '../../lists/page/list-host';
import { querySaleMoneySecurities, saleMoneyList } from '../common/sale-money';

// Lists of what only the counters of credit accounts know, and nobody pushes. They are asked when a list is first seen,
// and when the user wants to know anew.

const accounts = () => tradeCacheStore.getAsset().filter((account) => account.isCreditAsset());

export interface CounterList {
  readonly id: string;
  readonly label: string;
  /** Seconds until it can be refreshed again. */
  readonly pause: number;
  describe(): ListDescription<SearchFilterKey>;
}

export const counterLists: readonly CounterList[] = [
  {
    ...{ id: 'specialContract', label: '专项合约', pause: 10 },
    describe: () =>
      specialContractList(
        rowHost,
        queriedSource(async () => {
          const { rows, incomplete } = await querySpecialContracts(ask, accounts());
          return { rows, note: incompleteNote(incomplete, '专项合约') };
        }, systemClock),
      ),
  },
  {
    ...{ id: 'specialStockGap', label: '专项缺口', pause: 3 },
    describe: () =>
      stockGapList(
        rowHost,
        queriedSource(async () => {
          const gaps = (asset: ReturnType<typeof accounts>[number]) => getPrivateContractInfo(ask, { asset });
          const { rows, incomplete } = await queryStockGaps(accounts(), gaps);
          return { rows, note: incompleteNote(incomplete, '专项证券缺口') };
        }, systemClock),
      ),
  },
  {
    ...{ id: 'SecuritiesLendingSaleMoneyStock', label: '融券资金可买', pause: 3 },
    describe: () => saleMoneyList(queriedSource(() => querySaleMoneySecurities(ask), systemClock)),
  },
];
