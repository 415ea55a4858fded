import type { Ask } from '../../backend/common/ask';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { type AskPage, allPages } from '../../lists/common/paged-rows';
import { counterFunction, counterParams, type KeptAccount } from './counters';

// The bonds that an account has in pledge, as its counter tells them: what is on its way, and how much hangs on one issuer.

const BUSINESS = 333115;
const PAGE = 1000;

/** What came before a failure comes with the reason. An account whose counter knows no pledges has none. */
export async function pledgedBonds(ask: Ask, account: KeptAccount): Promise<{ rows: TradeRow[]; missing: string }> {
  const funcid = counterFunction(account);
  if (!funcid) return { rows: [], missing: '' };
  const readPage: AskPage<string> = async (position_str = '') => {
    const question = { businessid: BUSINESS, page: { request_num: PAGE, position_str } };
    const { errcode, errmsg, data } = await ask(funcid, counterParams(account, question));
    if (errcode !== 0) throw new Error(errmsg || `错误码${errcode}`);
    return { rows: data, next: data.length < PAGE ? undefined : textOf(data.at(-1)?.['position_str']) };
  };
  return allPages(readPage, { from: '' });
}
