import { env } from '@ob/common';
import { quoteLine, systemDict, User, WorkflowStore } from '@ob/renderer';
import { formatDate, systemClock, userPostsOf } from '@ob/trade';
import { tradeCacheStore } from '../../data/page/trade-data';
import { algoManager, tradeRequestService } from '../../data/page/trade-requests';
import { OrderAdapter } from '../../workflow/common/order-adapter';
import { algorithmChecks } from '../common/algorithm-checks';
import { createBondRules } from '../common/bond-registry';
import { TransmissionQuery } from '../common/counter-queries';
import { declarationLimits } from '../common/declaration-limits';
import { OptionBoards } from '../common/option-boards';
import { createOrderRules } from '../common/registry';

const host = {
  clock: systemClock,
  cache: tradeCacheStore,
  requests: tradeRequestService,
  algorithms: algoManager,
  isTrader: (projectid: unknown, bsflag: string, market: string) =>
    WorkflowStore.vaildIsTraderNode([projectid], bsflag, market),
  algorithmProviders: () => systemDict.algo_service_providers.raws,
  userId: () => User.PB_GPARAMS.g_userid,
  posts: () => userPostsOf(String(User.PB_USERINFO['utype'] ?? '')),
};

/** Answers what others have placed. */
export const orderAdapter = new OrderAdapter(host);
const orderHost = { ...host, adapter: orderAdapter };
export const orderRulesRegistry = {
  ...createOrderRules(orderHost),
  /** Declarations have ranges of their own where NOVRA_BOND_LIMITS says so. */
  bond: createBondRules({
    ...orderHost,
    isFirst: (projectid, bsflag, market) => WorkflowStore.vaildIsFirst([projectid], bsflag, market),
    today: () => formatDate('yyyyMMdd', new Date(systemClock.now())),
    isFreeAccountUser: () => User.isFreeAccoutUser(),
    limits: declarationLimits(env['NOVRA_BOND_LIMITS']),
  }),
};

/** Whether an algorithm or a chase trades a security. */
export const algorithms = algorithmChecks((algoType) => systemDict.QXAlgo_type[algoType] ?? '');

export const optionBoards = new OptionBoards(() => quoteLine);

export const counterQueries = new TransmissionQuery({
  cache: tradeCacheStore,
  commonRquest: (funcid) => tradeRequestService.commonRquest(funcid),
});
