import {
  accountFilter,
  BusinessType,
  businessProps,
  checkFilter,
  PBDicts as F,
  type ListFilter,
  numberOf,
  oneFilter,
  opTypeConst,
  PB_TradeRight,
  textOf,
} from '@ob/trade';
import type { FilterHost } from './host';

/** What managers have left to traders. */
export function intentionFilters(host: FilterHost) {
  return {
    unfinishedIntention: checkFilter({
      ...{ field: 'isUnfinishedIntention', name: '未完成', isShown: true },
      passes: (row) => !(numberOf(row[F.FN_MATCHRATE]) >= 100),
    }),
    intentionSide: oneFilter({
      ...{ index: 'intentionSideIndex', value: 'intentionSide', name: '方向', isShown: true },
      options: () => [
        { label: '全部方向' },
        { label: '买入', value: opTypeConst.Buy },
        { label: '卖出', value: opTypeConst.Sale },
      ],
      passes: (row, side) => businessProps[textOf(row[F.FN_BSFLAG])]?.opType === side,
    }),
    intentionFunds: {
      ...accountFilter({
        ...{ index: 'intentionFundIndex', isShown: true },
        offered: () => host.accountsWith(BusinessType.intention_trade, PB_TradeRight.intention_order),
      }),
      all: '全部产品/账户',
    },
  } satisfies Record<string, ListFilter>;
}
