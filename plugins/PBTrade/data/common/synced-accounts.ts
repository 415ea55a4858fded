import { accountBusiFlag, BusinessCatalog, type TradeRow, textOf } from '@ob/trade';
import type { Asset } from './account';

const { stock, credit, futures, derivative } = accountBusiFlag;
const served: Readonly<Record<string, readonly string[]>> = {
  [BusinessCatalog.futures]: [futures],
  [BusinessCatalog.stockOption]: [derivative],
};

/** The questions to the counters about the accounts that a page trades with: one for each that a server group keeps. */
export function syncRequests(
  accounts: readonly Asset[],
  serverGroups: readonly { readonly projectid: unknown; readonly servergroup: unknown }[],
  tradeType: string = BusinessCatalog.filetrade,
): TradeRow[] {
  const groups = new Map(serverGroups.map(({ projectid, servergroup }) => [textOf(projectid), servergroup]));
  const kinds = served[tradeType] ?? [stock, credit];
  const own =
    tradeType === BusinessCatalog.filetrade ? accounts : accounts.filter((one) => kinds.includes(one.busiflag));
  const known = new Map(own.map((account) => [textOf(account.projectid), account]));
  return [...known].flatMap(([projectid, { fundid, fundacct }]) =>
    groups.has(projectid) ? [{ fundid, fundacct, servergroup: groups.get(projectid) }] : [],
  );
}
