import { type Ask, answerRows } from '../../backend/common/ask';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { type AskPage, allPages } from '../../lists/common/paged-rows';
import { type CounterQuestion, counterFunction, counterParams, type KeptAccount } from './counters';

// The bonds that an account has in pledge, as its counter tells them: what is on its way, and how much hangs on one issuer.

const PLEDGED = 333115;
const PAGE = 1000;

async function answerOf(ask: Ask, funcid: number, account: KeptAccount, question: CounterQuestion) {
  return answerRows(await ask(funcid, counterParams(account, question)));
}

/** What came before a failure comes with the reason. An account whose counter knows no pledges has none. */
export async function pledgedBonds(ask: Ask, account: KeptAccount): Promise<{ rows: TradeRow[]; missing: string }> {
  const funcid = counterFunction(account);
  if (!funcid) return { rows: [], missing: '' };
  const readPage: AskPage<string> = async (position_str = '') => {
    const page = { request_num: PAGE, position_str };
    const rows = await answerOf(ask, funcid, account, { businessid: PLEDGED, page });
    return { rows, next: rows.length < PAGE ? undefined : textOf(rows.at(-1)?.['position_str']) };
  };
  return allPages(readPage, { from: '' });
}

/** The repo of a day that stands for all repos of an exchange, and the field in which its counter tells how much of the standard bonds is used. */
const repos: Readonly<Record<string, { readonly code: string; readonly useRatio: string }>> = {
  1: { code: '204001', useRatio: 'sh_use_ratio' },
  2: { code: '131810', useRatio: 'sz_use_ratio' },
};
const ENABLE_AMOUNT = 333000;
const USE_RATIO = 333641;

export interface StandardBonds {
  /** How many can still be borrowed on, and how much is used, as a fraction. Nothing where the counter doesn't say. */
  readonly enable_amount: unknown;
  readonly useRatio: unknown;
}

/** What the pledges of an account at an exchange, by the counter's code, are good for. It throws when the counter doesn't say. */
export async function standardBondsOf(ask: Ask, account: KeptAccount, exchange: string): Promise<StandardBonds> {
  const [funcid, repo] = [counterFunction(account), repos[exchange]];
  if (!funcid || !repo) return { enable_amount: undefined, useRatio: undefined };
  const counters = { entrust_prop: '4', [F.FN_EXCHANGE_TYPE]: exchange, [F.FN_REPUR_STOCK_CODE]: repo.code };
  const first = async (businessid: number) => (await answerOf(ask, funcid, account, { businessid, counters }))[0];
  const [amount, ratio] = await Promise.all([first(ENABLE_AMOUNT), first(USE_RATIO)]);
  return { enable_amount: amount?.['enable_amount'], useRatio: ratio?.[repo.useRatio] };
}
