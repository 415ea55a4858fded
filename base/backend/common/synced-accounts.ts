/*
 * Turns the accounts of a trading page into request rows, each with the account's two fund fields
 * and its server group, after choosing the accounts whose `busiflag` suits the trade type.
 */
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { accountBusiFlag, BusinessCatalog } from '../../core/common/vocabulary/codes';
import type { Asset } from './base-info/assets';

const { stock, credit, futures, derivative } = accountBusiFlag;
const served: Readonly<Record<string, readonly string[]>> = {
  [BusinessCatalog.futures]: [futures],
  [BusinessCatalog.stockOption]: [derivative],
};

/** The questions to the counters about the accounts that a page trades with: one for each that a server group keeps. */
export function syncRequests(
  accounts: readonly Pick<Asset, 'busiflag' | 'projectid' | 'fundid' | 'fundacct'>[],
  serverGroups: readonly { readonly projectid: unknown; readonly servergroup: unknown }[],
  tradeType: string = BusinessCatalog.filetrade,
): TradeRow[] {
  const groups = new Map(serverGroups.map(({ projectid, servergroup }) => [textOf(projectid), servergroup]));
  // A trade type without an entry in `served` gets stock and credit accounts.
  const kinds = served[tradeType] ?? [stock, credit];
  // For `filetrade`, accounts of any `busiflag` go through.
  const own =
    tradeType === BusinessCatalog.filetrade ? accounts : accounts.filter((one) => kinds.includes(one.busiflag));
  // Accounts that share a `projectid` collapse into one row, made from the last of them.
  const known = new Map(own.map((account) => [textOf(account.projectid), account]));
  // Accounts without a server group are dropped here.
  return [...known].flatMap(([projectid, { fundid, fundacct }]) =>
    groups.has(projectid) ? [{ fundid, fundacct, servergroup: groups.get(projectid) }] : [],
  );
}
