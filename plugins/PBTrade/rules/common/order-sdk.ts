/*
 * Picks the rules that an order follows, together with the name of its business. getSDK goes from
 * the narrowest reason to the widest: the direction of a repo, then credit, which comes from the
 * account or the direction, then the type of the security. The first match wins, so the order of
 * the checks is part of the result.
 */
import {
  accountBusiFlag,
  bsFlagConst,
  isBondStkType,
  isFundStkType,
  isGpStkType,
  isHKMarket,
  StockBlock,
  type TradeCache,
} from '@ob/trade';
import type { createBondRules } from './bond-registry';
import type { OrderRulesRegistry } from './registry';
import { repoFlags } from './repos';

// Forms for any security ask here whose rules their order follows.

export interface AnyOrder {
  readonly market?: string;
  readonly stktype?: string;
  readonly stkBlock?: unknown;
  readonly bsflag?: string;
  readonly projectid?: unknown;
}

type Registry = OrderRulesRegistry & { readonly bond: ReturnType<typeof createBondRules> };

const { RZMR, RQMC, MQHQ, MQHK } = bsFlagConst;
const onCredit = new Set<unknown>([RZMR, RQMC, MQHQ, MQHK]);

/** `type` is the name under which screens know the business. Nothing for a security that can't be ordered so. */
export function getSDK(
  { bond, crdt, instr, fund }: Registry,
  cache: Pick<TradeCache, 'asset'>,
  { market = '', stktype = '', stkBlock, bsflag, projectid }: AnyOrder,
) {
  // Stays ahead of the credit check: a repo on a credit account still gets the bond rules.
  if (repoFlags.has(bsflag)) return { sdk: bond.repo, type: 'bond_buyback' } as const;
  // An account that the cache doesn't find counts as not on credit.
  const isCredit = cache.asset(projectid)?.busiflag === accountBusiFlag.credit;
  if (isCredit || onCredit.has(bsflag)) return { sdk: crdt, type: 'crdt' } as const;
  if (isGpStkType(stktype)) {
    // The block decides before the market does, so a STAR share never reaches the common rules.
    if (stkBlock === StockBlock.STI) return { sdk: instr.stib, type: 'stib' } as const;
    return isHKMarket(market)
      ? ({ sdk: instr.hk, type: 'hk' } as const)
      : ({ sdk: instr.common, type: 'instrCommon' } as const);
  }
  if (isFundStkType(stktype)) return { sdk: fund.trade, type: 'fundtrade' } as const;
  return isBondStkType(stktype) ? ({ sdk: bond.trade, type: 'bond_trade' } as const) : undefined;
}
