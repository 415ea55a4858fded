/*
 * Builds the account filters of the trading lists, adding to those shared through accountFilters.
 * The offered accounts are handed over as functions, so the host is asked when options are needed
 * and not once at the start. They differ in which accounts they offer; the hedge filter also
 * differs in how it tests a row.
 */
import {
  ALL_ACCOUNTS,
  accountFilter,
  accountFilters,
  BusinessType,
  type CodesFilter,
  codesFilter,
  PBDicts as F,
  filterAccountOption,
  isCreditAccount,
  isStockAccount,
  type ListFilter,
  textOf,
} from '@ob/trade';
import type { FilterHost, TradeAccount } from './host';

export function tradeAccountFilters(host: FilterHost, businessType: string) {
  const stocks = (index: string) => accountFilter({ index, offered: () => host.accounts().filter(isStockAccount) });
  return {
    ...accountFilters(host.accounts),
    multiHolderCardFunds: accountFilter({
      ...{ index: 'multiHolderCardFundIndex', isShown: true },
      offered: () => multiHolderAccounts(host.ownAccounts(businessType), businessType),
    }),
    stFundsOnWay: stocks('stFundOnWayIndex'),
    stFundsReservation: stocks('stFundReservationIndex'),
    monitorFunds: hedgedAccounts(() => host.accounts()),
    applyDetailAccount: accountFilter({
      ...{ index: 'applyDetailStFundIndex', isShown: true },
      offered: () => host.accounts().filter(isCreditAccount),
    }),
  } satisfies Record<string, ListFilter>;
}

/** Of a hedge either leg's account may be meant. */
function hedgedAccounts(offered: () => readonly TradeAccount[]): CodesFilter {
  return codesFilter({
    ...{ index: 'monitorFundIndex', name: '账户', all: ALL_ACCOUNTS, isShown: true },
    options: () => offered().map(filterAccountOption),
    // One leg is enough: with account 5 chosen, a row with 5 on the stock side and 9 on the
    // futures side passes.
    of: (codes) => (row) =>
      [F.FN_EX_HEDGE_STOCK_PROJECTID, F.FN_EX_HEDGE_FT_PROJECTID].some((field) => codes.has(textOf(row[field]))),
  });
}

/** Of these counters one account may have several shareholder cards. The newest comes first. */
function multiHolderAccounts(own: readonly TradeAccount[], businessType: string): readonly TradeAccount[] {
  // Credit accounts are left out for redemption alone; other businesses keep them.
  const isRedemption = businessType === BusinessType.multi_fund_redemption;
  // The filter makes a new array, so sorting in place leaves the host's list as it was. Ids
  // compare as numbers: 10 comes before 9.
  return own
    .filter((account) => account.isUF20Asset() && !(isRedemption && account.isCreditAsset()))
    .sort((a, b) => Number(b.projectid) - Number(a.projectid));
}
