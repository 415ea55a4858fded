import { CacheStore, firmToday, User, vaildNextFlow, WorkflowStore } from '@ob/renderer';
import {
  answerTo,
  canTrade,
  errorOf,
  filterFundsOf,
  isBuyBackStkType,
  isFrozen,
  marketType,
  outcomeOf,
  PB_LBM,
  storeEvent,
  TimerQueryType,
  TimerStrategyType,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { algoSelection } from '../../algorithms/page/algo-selections';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { algorithmRefusal } from '../../disclosures/page/algo-auth-check';
import { BONDS_CLOSE } from '../../services/common/own-hours';
import { BSFLAG, type Repo, ReverseRepoStore } from '../common/reverse-repo';
import { OrdersOfToday } from '../common/reverse-repo-orders';
import { signReverseRepo } from './reverse-repo-signing';

// Money that is lent after the close, in this window: the user's strategies, and what they want ordered today.

const REVERSE_REPO = 'reverserepo';
const { sh, sz } = marketType;

async function query(querytype: number): Promise<readonly TradeRow[]> {
  const params = { querytype, strategy_type: TimerStrategyType.reverseRepo, strategy_sno: 0 };
  const { errcode, errmsg, data } = await ask(PB_LBM.REVERSEREPO_QUERY, params);
  if (errcode) throw new Error(`逆回购策略查询失败${errmsg ? `：${errmsg}` : ''}`);
  return data;
}

/** Of a whole product's accounts those that may lend, and that the user places orders for. */
export const lendingAccounts = (): readonly TradeRow[] =>
  filterFundsOf(tradeCacheStore.getAsset(), CacheStore.data.fund, REVERSE_REPO).filter(
    (account) =>
      canTrade(account as never, { isAgency: User.isFreeAccoutUser() }) &&
      !isFrozen(account as never) &&
      [sh, sz].every((market) => WorkflowStore.vaildIsFirst([account.projectid], BSFLAG, market)),
  ) as unknown as TradeRow[];

export const repos = (): readonly Repo[] =>
  CacheStore.stockInfo
    .values()
    .filter(({ stktype }) => isBuyBackStkType(stktype))
    .flatMap(({ market, stkcode, name }) => {
      const security = tradeCacheStore.stock(market, stkcode);
      return security ? [{ market, stkcode, name, buyunit: security.buyunit, priceunit: security.priceunit }] : [];
    })
    // those of Shanghai first
    .sort((one, other) => Number(other.market) - Number(one.market) || Number(one.stkcode) - Number(other.stkcode));

export const nextOperator = ({ projectid, bsflag, market }: TradeRow) =>
  WorkflowStore.getNextId(projectid, textOf(bsflag) || BSFLAG, textOf(market));

/** Strategies and the confirmation of their orders leave these to algorithms that are chosen for them alone. */
export const strategyAlgorithm = algoSelection('systemSetting.reverseRepo');
export const orderAlgorithm = algoSelection('systemSetting.reverseRepoOrder');

export const reverseRepoStore = new ReverseRepoStore({
  ...{ algorithm: strategyAlgorithm, accounts: lendingAccounts },
  stock: (market, stkcode) => repos().find((repo) => repo.market === market && repo.stkcode === stkcode),
  query: () => query(TimerQueryType.strategies),
  async manage(timer_strategy_manage_list) {
    const answer = await answerTo((callback) =>
      tradeRequestService.manageReverseRepo({ timer_strategy_manage_list }, callback),
    );
    if (outcomeOf(answer) === 'unknown') throw new Error('未收到应答，策略是否已生效未知，请刷新核对');
    const error = errorOf(answer);
    // a refusal without a reason is one, too
    return error ? error.errmsg || `逆回购策略操作失败（${error.errcode}）` : '';
  },
  nextOperator,
  mayHandOn: (rows) =>
    vaildNextFlow(
      rows.map(({ projectid }) => ({ projectid })),
      BSFLAG,
      textOf(rows[0]?.['market']),
    ),
  algorithmRefusal: (rows) => algorithmRefusal(rows, strategyAlgorithm),
  sign: (rows) => signReverseRepo(rows.map(({ projectid }) => projectid)),
});
strategyAlgorithm.setTradeSubType(REVERSE_REPO);
orderAlgorithm.setTradeSubType(REVERSE_REPO);

export const ordersOfToday = new OrdersOfToday({ today: firmToday, query: () => query(TimerQueryType.ordersOfToday) });
/** A strategy wants something: whoever shows its orders reads them anew. */
export const tellOrders = () => tradeCacheStore.emit(storeEvent.ReverseRepoOrderChange);

/** Algorithms work until the exchanges close their repos. */
export const spanFrom = (begin: string) => [begin, BONDS_CLOSE] as const;
