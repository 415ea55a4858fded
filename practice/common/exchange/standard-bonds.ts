import { add, div, mul, sub } from '../../../base/core/common/decimal';
import { ftPositionType } from '../../../base/core/common/vocabulary/codes';
import { exchangeRateOf } from '../bonds/terms';
import { type Security, standardOf } from '../securities';
import type { Account } from './account';
import type { Deal } from './deals';
import type { HoldingRow } from './rows';

// What bonds in pledge count as. Money can be borrowed on nine tenths of it.

const USABLE = 0.9;

export const pledgedOf = ({ impawn_qty = 0 }: HoldingRow) => Number(impawn_qty);
const usedOf = ({ bzq_rz_qty = 0 }: HoldingRow) => Number(bzq_rz_qty);

/** The security whose holding a deal takes from: who borrows on pledged bonds gives standard bonds. */
export const heldFor = ({ kind, opens }: Deal, security: Security): Security =>
  (kind === 'repo' && !opens && standardOf(security.market)) || security;

/** What is in pledge comes to so many, to the last fraction. */
function standardIn({ holdings, securities }: Account, market: string): number {
  const pledged = [...holdings.values()].filter((row) => row.market === market && !row.schemeid);
  return pledged.reduce((sum, row) => {
    const qty = pledgedOf(row);
    return qty ? add(sum, mul(qty, exchangeRateOf(securities.get(market, row.stkcode)!))) : sum;
  }, 0);
}

/** Counts an account's standard bonds anew, from what it has in pledge and what it has borrowed. */
export function recount(account: Account, market: string): HoldingRow {
  const standard = account.holding(standardOf(market)!, ftPositionType.Long);
  const [stkholdqty, used] = [Math.floor(standardIn(account, market)), usedOf(standard)];
  const sellable = Math.max(0, sub(Math.floor(mul(stkholdqty, USABLE)), used));
  return Object.assign(standard, { stkholdqty, bzq_rz_qty: used, sellable, costprice: standardOf(market)!.close });
}

/** How much of a bond in pledge is not needed for what was borrowed, or is about to be. */
export function releasable(account: Account, bond: Security): number {
  const standard = account.holding(standardOf(bond.market)!, ftPositionType.Long);
  const taken = add(usedOf(standard), standard.instrfrozen_qty, standard.orderfrozen_qty);
  const free = Math.floor(div(sub(standardIn(account, bond.market), div(taken, USABLE)), exchangeRateOf(bond)));
  return Math.max(0, Math.min(free, pledgedOf(account.holding(bond, ftPositionType.Long))));
}
