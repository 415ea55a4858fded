import type { TradeRow } from '../../core/common/trade/row';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';

// Everything about risks is asked for, and changed, by one request that says what it is about and what to do.

/** `busi_type`: what a request is about. Its payload stands under a name of its own. */
export const riskBusiness = { classes: 1, rules: 2, log: 3 } as const;

/**
 * `action_type`. Rules and classes are saved as `risk_info_upd` and `risk_stkctrlclass_upd`, and the answer's first row has
 * the number of what was saved.
 */
export const riskAction = {
  Query: 81,
  Add: 65,
  Update: 85,
  Delete: 68,
  /** `risk_statusmodify_list`: switches rules on and off, all or none. */
  UpdateRiskEnableStatus: 83,
  /** `risk_relation_list`: all pairs of rules that are switched together, instead of those there were. */
  SetRelatedRisks: 82,
} as const;

/** `query_type` of questions about rules. */
export const riskQuestion = {
  /** One row a rule. */
  list: 0,
  /** One rule, whole: see `readRiskRule`. */
  detail: 1,
  /** What rules can count: their indicators, and behind them the parameters of these. */
  factors: 2,
  /** Pairs of rules that are switched together. */
  related: 3,
} as const;

/** Asks the firm, or has it change something: then the request goes once. */
type Send<T> = (funcid: number, params: TradeRow, isQuery: boolean) => Promise<T>;

export class RiskApi<T> {
  constructor(private readonly send: Send<T>) {}

  /** The log is told by another function than all else. */
  riskInfoQryApi(request: TradeRow): Promise<T> {
    const isLog = request['busi_type'] === riskBusiness.log;
    const funcid = isLog ? PB_LBM.RISKINFO_QUERY_OBOP : PB_LBM.RISKINFO_QUERY;
    return this.send(funcid, request, request['action_type'] === riskAction.Query);
  }
}
