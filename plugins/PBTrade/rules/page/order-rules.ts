import { quoteLine, systemDict, User, WorkflowStore } from '@ob/renderer';
import { systemClock, userPostsOf } from '@ob/trade';
import { tradeCacheStore } from '../../data/page/trade-data';
import { algoManager, tradeRequestService } from '../../data/page/trade-requests';
import { OrderAdapter } from '../../workflow/common/order-adapter';
import { algorithmChecks } from '../common/algorithm-checks';
import { OptionBoards } from '../common/option-boards';
import { createOrderRules } from '../common/registry';

const host = {
  clock: systemClock,
  cache: tradeCacheStore,
  requests: tradeRequestService,
  algorithms: algoManager,
  isTrader: (projectid: unknown, bsflag: string, market: string) =>
    WorkflowStore.vaildIsTraderNode([projectid], bsflag, market),
  userId: () => User.PB_GPARAMS.g_userid,
  posts: () => userPostsOf(String(User.PB_USERINFO['utype'] ?? '')),
};

/** Answers what others have placed. */
export const orderAdapter = new OrderAdapter(host);
export const orderRulesRegistry = createOrderRules({ ...host, adapter: orderAdapter });

/** Whether an algorithm or a chase trades a security. */
export const algorithms = algorithmChecks((algoType) => systemDict.QXAlgo_type[algoType] ?? '');

export const optionBoards = new OptionBoards(() => quoteLine);
