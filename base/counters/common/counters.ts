import { type TradeRow, textOf } from '../../core/common/trade/row';
import { asset_path_type as counter } from '../../core/common/vocabulary/codes';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';

// Questions to the counter that keeps an account. All functions take the same message, and each counter has its own.

/** An account, as far as its counter is concerned. */
export interface CounterAccount {
  readonly projectid?: unknown;
  readonly pathtype?: string;
  isCreditAsset(): boolean;
}

/** With all that the firm says of it. */
export type KeptAccount = CounterAccount & TradeRow;

const functions: Readonly<Record<string, number>> = {
  [counter.uf20]: PB_LBM.QUERY_AMOUNT_FROM_UF20,
  [counter.uft]: PB_LBM.QUERY_AMOUNT_FROM_UFT,
  [counter.uf20JG]: PB_LBM.QUERY_AMOUNT_FROM_UF20JG,
  [counter.ATP]: PB_LBM.QUERY_AMOUNT_FROM_ATP,
  [counter.hts]: PB_LBM.QUERY_AMOUNT_FROM_HTS,
};

export function counterFunction(account: CounterAccount): number | undefined {
  const isCreditATP = account.pathtype === counter.ATP && account.isCreditAsset();
  return isCreditATP ? PB_LBM.QUERY_AMOUNT_FROM_CREDIT_ATP : functions[account.pathtype ?? ''];
}

export interface CounterQuestion {
  businessid: number;
  /** Under the terminal's own names. */
  about?: TradeRow;
  /** Under the counter's names. */
  counters?: TradeRow;
  /** The columns that are wanted; all without any. */
  fields?: readonly string[];
  /** Which page of a long answer. */
  page?: { position_str: string; request_num: number };
}

/** The server group is looked up for the account. */
export function counterParams(account: CounterAccount, question: CounterQuestion): TradeRow {
  const { businessid, about = {}, counters = {}, fields = [], page } = question;
  const list = (params: TradeRow) =>
    Object.entries(params).map(([paramname, value]) => ({ paramname, paramvalue: textOf(value) }));
  return {
    ...{ businessid, projectid: account.projectid, withServerGroupParam: true },
    ...{ obl_param_list: list(about), gw_param_list: list(counters) },
    field_list: fields.map((fieldname) => ({ fieldname })),
    ...page,
  };
}
