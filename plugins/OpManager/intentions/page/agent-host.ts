import { CacheStore } from '@ob/renderer';
import { hasTradeRight, type TradeRow, textOf } from '@ob/trade';
import { screenHost } from '../../page/screen-host';
import type { FormHost } from '../common/agent-form';

export const agentHost: FormHost = {
  ...screenHost,
  isCredit: (projectid) => CacheStore.asset(projectid)?.isCreditAsset() ?? false,
  hasRight: (right, fundid) =>
    CacheStore.data.fund.some(
      (fund) =>
        (fundid === undefined || textOf(fund.fundid) === textOf(fundid)) && hasTradeRight(fund.traderight, right),
    ),
  decimals: ({ market, stkcode }: TradeRow) => CacheStore.stock(textOf(market), textOf(stkcode))?.precision ?? 2,
};
