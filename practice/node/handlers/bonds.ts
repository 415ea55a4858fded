import type { TradeRow } from '../../../base/core/common/trade/row';
import { pledgePool } from '../../common/exchange/pledges';
import type { Handlers } from '../calls';
import type { Firm } from '../firm';

/** What a counter answers of an account, to what was asked by name. */
export type CounterAnswer = (projectid: number, firm: Firm, asked: TradeRow) => TradeRow[];

const PLEDGE_POOL = 332628;

export const bondQuestions: Readonly<Record<number, CounterAnswer>> = {
  [PLEDGE_POOL]: (projectid, { exchange, securities }) => pledgePool(securities, exchange.accounts.get(projectid)!),
};

export const bondHandlers: Handlers = {};
