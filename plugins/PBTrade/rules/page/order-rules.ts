import { User } from '@ob/renderer';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { createOrderRules } from '../common/registry';

export const orderRulesRegistry = createOrderRules({
  cache: tradeCacheStore,
  requests: tradeRequestService,
  userId: () => User.PB_GPARAMS.g_userid,
});
