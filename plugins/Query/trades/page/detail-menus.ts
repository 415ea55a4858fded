/*
 * Builds one titled set of query tabs for each detail menu and keys the sets by menu id. A menu
 * with a screen of its own gets a tab for each record kind, in the key order of detailLabels. The
 * quote repo menu keeps only the first of these and adds two tabs with describers of their own,
 * and the fund menu describes its records without a screen.
 */
import { PB_MENU } from '@ob/renderer';
import { type DetailRecord, marketType } from '@ob/trade';
import type { QueryTab } from '../../page/query-tabs';
import { quoteRepoMatches, quoteRepoOrders } from '../common/quote-repos';
import { detailLabels, detailScreens, fundDetails, tradeDetails } from '../common/trade-details';

type Screen = (typeof detailScreens)[keyof typeof detailScreens];

const records = Object.keys(detailLabels) as DetailRecord[];

const tabsOf = (describe: (record: DetailRecord) => ReturnType<typeof tradeDetails>): QueryTab[] =>
  records.map((record) => ({
    label: detailLabels[record],
    // The new fundName comes after the spread, so it wins over one the host may bring, and a code
    // is looked up by name under marketType.CW.
    describe: (host) => describe(record)({ ...host, fundName: (stkcode) => host.stockName(marketType.CW, stkcode) }),
  }));
const screen = (one: Screen) => ({ title: one.title, tabs: tabsOf((record) => tradeDetails(one, record)) });

/** What was instructed, ordered and traded on any day: a screen for each menu. */
export const detailMenus: Readonly<Record<number, { title: string; tabs: readonly QueryTab[] }>> = {
  [PB_MENU.DATAQUERY_DETAILINFO_STOCK]: screen(detailScreens.stock),
  [PB_MENU.DATAQUERY_DETAILINFO_BLOCK]: screen(detailScreens.block),
  [PB_MENU.DATAQUERY_DETAILINFO_FIXED]: screen(detailScreens.fixedIncome),
  [PB_MENU.DATAQUERY_DETAILINFO_PROTOCOL]: screen(detailScreens.repurchase),
  [PB_MENU.DATAQUERY_DETAILINFO_FUTURES]: screen(detailScreens.futures),
  [PB_MENU.DATAQUERY_DETAILINFO_DECLARE]: screen(detailScreens.declaration),
  [PB_MENU.DATAQUERY_DETAILINFO_OPTIONS]: screen(detailScreens.option),
  [PB_MENU.DATAQUERY_DETAILINFO_QUOTE_REPO]: {
    title: '报价回购',
    tabs: [
      screen(detailScreens.quoteRepo).tabs[0]!,
      { label: detailLabels.order, describe: quoteRepoOrders },
      { label: detailLabels.match, describe: quoteRepoMatches },
    ],
  },
  [PB_MENU.DATAQUERY_DETAILINFO_OTCFUND]: { title: '场外基金', tabs: tabsOf((record) => fundDetails[record]) },
};
