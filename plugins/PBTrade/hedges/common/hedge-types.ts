import { Constants, isRecord, OriParamValue, type TradeRow } from '@ob/trade';
import type { HedgeLeg } from '../../data/common/hedge-index';
import type { PublicCache } from '../../data/common/public-cache';

// What the page that sends hedges and the services that carry them out agree on.

/** The terms of a hedge: each of its instructions carries them as JSON text in `hedgeparams`. */
export interface HedgeParams {
  /** `hedgeStrategyStatus`: `invalid` as the hedge is sent. */
  readonly status: number;
  /** Which leg goes first (`hedgeRulesPriority`). */
  readonly priority: string;
  /** How a step of the stock leg is told (`hedgeRulesStkUnit`). */
  readonly stkUnit: string;
  /** Of the stock leg a step has so many baskets, such a part (0.25 is a quarter) or so many 10,000 yuan. */
  readonly stkQty: number;
  /** Of the futures leg a step has so many lots. */
  readonly ftQty: number | string;
  /** Nothing goes out before the basis is `symbol` (`hedgeBasisSymbol`) this many points. */
  readonly isBasis: boolean;
  readonly basis: number | string;
  readonly symbol: string;
  /** What was typed for the stock leg, and how it was told (`numTypeConst`). */
  readonly stkOrderQty: number | string;
  readonly stkQtyType: string;
  /** The lots of the futures leg. */
  readonly ftOrderQty: number;
  readonly ftQtyType: string;
  readonly ftOrderQtyDisp: number | string;
  /** How many rows the instruction of each leg has. */
  readonly basketDetailQty: number;
  readonly ftDetailQty: number;
  /** What lists show of the hedge. The fields are those of `PBDicts` that begin with FN_EX_HEDGE. */
  readonly monitor: TradeRow & { readonly stock: TradeRow; readonly futures: TradeRow };
}

/** As an instruction carries them. Nothing when there are none, or they can't be read. */
export function hedgeParamsOf(text: unknown): HedgeParams | undefined {
  const params = isRecord(text) ? text : OriParamValue.getVal(text);
  const { monitor } = params;
  const isWhole = isRecord(monitor) && isRecord(monitor['stock']) && isRecord(monitor['futures']);
  return isWhole ? (params as unknown as HedgeParams) : undefined;
}

/** A hedge that this window has sent. The monitor gathers its legs there as they come back, by their instruction keys. */
export interface SentHedge {
  readonly hedgeuuid: string;
  match?: Record<string, HedgeLeg>;
}

const { hedgeAddOrder, hedgeAddOrderInvalid } = Constants.publicCacheName;

/**
 * The hedges by id that the monitor has to look after: `invalid` are all that were sent and are not effective yet,
 * `toOrder` those whose legs it orders itself. Made when they are first asked for.
 */
export function sentHedges(cache: Pick<PublicCache, 'getCache' | 'setCache'>) {
  const at = (name: string): Record<string, SentHedge> => {
    const known = cache.getCache<Record<string, SentHedge>>(name);
    const hedges = known ?? {};
    if (!known) cache.setCache(name, hedges);
    return hedges;
  };
  return {
    get invalid() {
      return at(hedgeAddOrderInvalid);
    },
    get toOrder() {
      return at(hedgeAddOrder);
    },
  };
}
