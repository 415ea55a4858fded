/*
 * Completes the shared screen host with account and security lookups that read the local cache at
 * once.
 */
import { CacheStore } from '@ob/renderer';
import { hasAccountRight, type TradeRow, textOf } from '@ob/trade';
import { screenHost } from '../../page/screen-host';
import type { FormHost } from '../common/agent-form';

export const agentHost: FormHost = {
  ...screenHost,
  // options can't be asked for
  security: (of) => (of ? CacheStore.stock(of.market, of.stkcode) : undefined),
  isCredit: (projectid) => CacheStore.asset(projectid)?.isCreditAsset() ?? false,
  // An account the cache doesn't have is stood for by the row itself, so the right is still
  // checked.
  hasRight: (right, row) => hasAccountRight(CacheStore.asset(row['projectid']) ?? row, CacheStore.data.fund, right),
  decimals: ({ market, stkcode }: TradeRow) => CacheStore.stock(textOf(market), textOf(stkcode))?.precision ?? 2,
};
