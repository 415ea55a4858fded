/*
 * Answers the requests that start, stop, list and confirm strategies for timed lending. The
 * handlers turn loose request rows into typed values, do the checks that need the session, and
 * leave the state to `timerStrategies`, which gives back a fault text or nothing; a fault becomes
 * a refusal with code -1. Starting and confirming both read their rows through `wantedIn`, so the
 * same conversions hold for both.
 */
import { isRecord, numberOf, recordsIn, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { TimerOrderCmd, TimerQueryType, TimerStrategyCmd } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import type { Wanted } from '../../common/timer-strategies';
import { type Handlers, refuse } from '../calls';
import { isShut, letter, NO_PASSWORD, NO_RIGHT, NOT_FIRST, orders, traderOf } from './trade';

// Strategies that lend money at a time of the day, and what they want ordered.

export const timerStrategyHandlers: Handlers = {
  /** Strategies are started together or stopped together. */
  [PB_LBM.REVERSEREPO_MANAGE]({ params, session }, { timerStrategies, workflows, exchange }) {
    const asked = recordsIn(params.timer_strategy_manage_list);
    const [cmd] = asked.map((one) => one.cmd);
    // Compared before any conversion, so the commands must agree in type as well as in value. An
    // empty list is refused here too.
    if (!asked.length || asked.some((one) => one.cmd !== cmd)) return refuse(-1, '策略操作(cmd)不正确');
    const strategies = asked.map(({ strategy_info }) => (isRecord(strategy_info) ? strategy_info : {}));
    const owner = traderOf(session);
    if (cmd === TimerStrategyCmd.stop) {
      const fault = timerStrategies.stop(
        strategies.map(({ strategy_sno }) => numberOf(strategy_sno)),
        owner,
      );
      return fault ? refuse(-1, fault) : {};
    }
    if (cmd !== TimerStrategyCmd.start) return refuse(-1, `策略操作(cmd)不正确：${cmd}`);
    const wanted = strategies.map(wantedIn);
    // All strategies must pass these checks before `start` sees the first of them, so one that is
    // barred keeps the whole batch from starting.
    for (const { projectid, market, bsflag, transferoperid } of wanted) {
      if (!orders(session, projectid)) return refuse(-1, NO_RIGHT);
      if (isShut(session, exchange.accounts.get(projectid))) return refuse(-1, NO_PASSWORD);
      const way = { projectid, bsflag, market, uid: session.user.uid };
      if (!workflows.mayPlace(way)) return refuse(-1, NOT_FIRST);
      // Only an error matters here; any other answer is dropped, as `transferoperid` goes on
      // within `wanted`. It is 0 where the request names nobody.
      const next = workflows.next(way, 0, transferoperid);
      if (next && 'errmsg' in next) return refuse(-1, next.errmsg);
    }
    const fault = timerStrategies.start(wanted, owner);
    return fault ? refuse(-1, fault) : {};
  },

  [PB_LBM.REVERSEREPO_QUERY]({ params, session }, { timerStrategies }) {
    const owner = traderOf(session);
    // Any other `querytype`, or none, lists the strategies.
    const isOfOrders = numberOf(params.querytype) === TimerQueryType.ordersOfToday;
    return { sets: [isOfOrders ? timerStrategies.ordersOf(owner) : timerStrategies.strategiesOf(owner)] };
  },

  [PB_LBM.REVERSEREPO_ORDER]({ params, session }, { timerStrategies }) {
    if (params.cmd !== TimerOrderCmd.order) return refuse(-1, `委托操作(cmd)不正确：${params.cmd}`);
    const told = isRecord(params.strategy_log) ? params.strategy_log : {};
    // `wantedIn` reads more than a confirmation may change: `projectid`, `bsflag`, `trigger_time`
    // and the like end in `more` and never reach `confirm`.
    const { market, stkcode, pricetype, subpricetype, price, amt, ...more } = wantedIn(told);
    const { param_value, algo_strategy_id, algo_param_value, transferoperid } = more;
    const change = { market, stkcode, pricetype, subpricetype, price, amt, param_value, transferoperid };
    const terms = { ...change, algo_strategy_id, algo_param_value };
    const fault = timerStrategies.confirm(numberOf(told.logsno), terms, traderOf(session));
    return fault ? refuse(-1, fault) : {};
  },
};

/**
 * Codes may come as character codes, so `letter` makes '1' of 49. Flags that are kept as text pass
 * through `number` first, which gives them one spelling.
 */
function wantedIn(told: TradeRow): Wanted {
  // `|| 0` also catches NaN, so no 'NaN' can get into the fields that `String` makes.
  const number = (name: string) => numberOf(told[name]) || 0;
  return {
    ...{ projectid: number('projectid'), market: letter(told.market), stkcode: textOf(told.stkcode) },
    ...{ bsflag: textOf(told.bsflag), pricetype: letter(told.pricetype), subpricetype: letter(told.subpricetype) },
    ...{ price: number('price'), amttype: String(number('amttype')), amt: number('amt') },
    ...{ trigger_time: number('trigger_time'), popup_confirm: String(number('popup_confirm')) },
    param_value: textOf(told.param_value),
    algo_strategy_id: textOf(told.algo_strategy_id || ''),
    ...{ algo_param_value: textOf(told.algo_param_value), transferoperid: number('transferoperid') },
  };
}
