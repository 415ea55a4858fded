import { tradeCacheStore } from '../../data/page/trade-data';
import { doubtsOfToday } from '../../rules/page/doubts-of-today';
import { UnheardConditions } from '../common/unheard';

/** Those of this window: whoever orders the same in any other way is asked about them, too. */
export const unheardConditions = new UnheardConditions(doubtsOfToday('Condition'));
tradeCacheStore.untold.onSending((orders) => unheardConditions.ordered(orders));
