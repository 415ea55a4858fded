import { isNonTrading, isRepoTrade } from '../../../base/core/common/trade/flags';
import { businessProps } from '../../../base/core/common/vocabulary/business-props';
import { ftPositionType } from '../../../base/core/common/vocabulary/codes';
import { bsFlagConst as f } from '../../../base/core/common/vocabulary/trade-types';

/** What a business flag does to money and holdings. */
export interface Deal {
  side: 'buy' | 'sell';
  /** Of the holding that it changes. */
  direction: 'B' | 'S';
  /** Pays for more of the holding; else gives some of it back. */
  opens: boolean;
  /** Repos have no holding; requests to funds, banks and issuers never meet an order. */
  kind: 'trade' | 'repo' | 'request';
}

const { Long, Short } = ftPositionType;
const deal = (side: Deal['side'], direction: Deal['direction'], opens: boolean): Deal => ({
  side,
  direction,
  opens,
  kind: 'trade',
});

const contracts: Readonly<Record<string, Deal>> = {
  [f.MRKC]: deal('buy', Long, true),
  [f.MCPC]: deal('sell', Long, false),
  [f.MCKC]: deal('sell', Short, true),
  [f.MRPC]: deal('buy', Short, false),
  [f.GGQQMK]: deal('buy', Long, true),
  [f.GGQQMP]: deal('buy', Short, false),
  [f.GGQQSK]: deal('sell', Short, true),
  [f.GGQQSP]: deal('sell', Long, false),
};

export function dealOf(bsflag: string): Deal | undefined {
  const props = businessProps[bsflag];
  if (!props) return undefined;
  const known = contracts[bsflag];
  if (known) return known;
  if (isRepoTrade(bsflag)) return { ...deal('buy', Long, bsflag === f.NHG), kind: 'repo' };
  const isSale = props.opType === 'Sale';
  const kind = isNonTrading(bsflag) || !props.opType ? 'request' : 'trade';
  return { ...deal(isSale ? 'sell' : 'buy', Long, !isSale), kind };
}
