import type { Clock } from '../../core/common/clock';
import type { TradeRow } from '../../core/common/trade/row';
import type { ListSource } from './list';
import { pagedSource } from './paged-rows';

/** The rows, and what users have to know of them: that some who were asked didn't answer, say. */
export type Found = readonly TradeRow[] | { readonly rows: readonly TradeRow[]; readonly note: string };

/** Feeds a list from a question that is answered at once, asked when the list is first seen and whenever it is refreshed. */
export function queriedSource(ask: () => Promise<Found>, clock: Pick<Clock, 'now'>): ListSource {
  const page = async () => {
    const found = await ask();
    return 'rows' in found ? found : { rows: found };
  };
  return pagedSource({ question: () => page, clock });
}
