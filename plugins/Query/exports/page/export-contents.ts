/*
 * Tells which lists the user can export in one go, each with its description and the captions it
 * is shown and named by. A fixed table pairs menu numbers with functions that describe lists. On
 * each call exportContents walks through that table, passes over menus the user hasn't, and has
 * the remaining lists described for queryHost. The results go to the popup, which offers them for
 * choice and hands the chosen ones to the export store.
 */
import { host, PB_MENU } from '@ob/renderer';
import type { ListDescription } from '@ob/trade';
import { marginAccounts } from '../../accounts/common/margin-accounts';
import { marginContracts } from '../../contracts/common/margin-contracts';
import { pledgeLibrary } from '../../contracts/common/pledge-library';
import { bondLoans, pledgeRepos, shanghaiRepos, shenzhenRepos } from '../../contracts/common/repo-contracts';
import { specialFlows } from '../../contracts/common/special-flows';
import { specialContracts, specialStockGaps } from '../../contracts/common/special-lending';
import { deliveries } from '../../flows/common/deliveries';
import { fundDeliveries } from '../../flows/common/fund-deliveries';
import { bankTransfers, fundFlows } from '../../flows/common/money-flows';
import { optionFlows } from '../../flows/common/option-flows';
import {
  bondInterests,
  bonusShares,
  dividends,
  stockInterests,
  subscriptionNumbers,
  winningLots,
} from '../../flows/common/rollovers';
import { settlements } from '../../flows/common/settlements';
import { fundHoldings } from '../../holdings/common/fund-holdings';
import { futuresSchemes, futuresTotal } from '../../holdings/common/futures-holdings';
import { optionHoldings } from '../../holdings/common/option-holdings';
import { stockSchemes, stockShorts, stockTotal } from '../../holdings/common/stock-holdings';
import { demandApplications, extensionApplications } from '../../lending/common/lender-applications';
import { flowLog } from '../../logs/common/flow-log';
import { riskLog } from '../../logs/common/risk-log';
import { type QueryHost, queryHost } from '../../page/query-host';
import { putBackResults } from '../../statistics/common/put-backs';
import { optionStatistics, spotStatistics } from '../../statistics/common/statistics';
import { transferOrders } from '../../trades/common/transfer-orders';
import { detailMenus } from '../../trades/page/detail-menus';
import type { ExportContent } from '../common/export-run';

/** Nobody opens a row of a file. */
const undrawn = { open() {}, draw: () => ({}) };

/**
 * The table holds functions, not descriptions, so loading this module describes no list, and none
 * is described here for a menu the user lacks. A list that needs more than the host is wrapped:
 * deliveries gets no actions, marginAccounts gets undrawn.
 */
type Describe = (host: QueryHost) => ListDescription;

/** The lists that can be exported in one go, by the menu of their screen. Whoever hasn't the menu hasn't them. */
const listsOfMenus: readonly (readonly [menuid: number, lists: readonly Describe[]])[] = [
  ...Object.entries(detailMenus).map(
    ([menuid, { tabs }]) => [Number(menuid), tabs.map(({ describe }) => describe)] as const,
  ),
  [PB_MENU.DATAQUERY_DETAILINFO_BANK, [bankTransfers, transferOrders]],
  [PB_MENU.DATAQUERY_DETAILINFO_BOND, [pledgeLibrary]],
  [PB_MENU.DATAQUERY_STKHOLD_STOCK, [stockTotal, stockSchemes, stockShorts]],
  [PB_MENU.DATAQUERY_STKHOLD_FUTURES, [futuresTotal, futuresSchemes]],
  [PB_MENU.DATAQUERY_STKHOLD_OPTION, [optionHoldings]],
  [PB_MENU.DATAQUERY_STKHOLD_FUND, [fundHoldings]],
  [PB_MENU.DATAQUERY_CONTRACT_MINGLE, [marginContracts]],
  [PB_MENU.DATAQUERY_CONTRACT_SPECIAL, [specialContracts]],
  [PB_MENU.DATAQUERY_CONTRACT_PLEDGE, [pledgeRepos]],
  [PB_MENU.DATAQUERY_CONTRACT_SHREPURCHASE, [shanghaiRepos]],
  [PB_MENU.DATAQUERY_CONTRACT_SZREPURCHASE, [shenzhenRepos]],
  [PB_MENU.DATAQUERY_CONTRACT_SPECIALFLOW, [specialFlows]],
  [PB_MENU.DATAQUERY_CONTRACT_SPECIALSTOCKGAP, [specialStockGaps]],
  [PB_MENU.DATAQUERY_CONTRACT_BONDLENDING, [bondLoans]],
  [PB_MENU.STOCK_BOND, [bondInterests, stockInterests]],
  [PB_MENU.STOCK_FUND, [dividends, bonusShares]],
  [PB_MENU.NEW_STOCK_BOND, [subscriptionNumbers, winningLots]],
  [PB_MENU.FUNDS_FLOW, [fundFlows]],
  [PB_MENU.DELVERY_FLOW, [(host) => deliveries(host, [])]],
  [PB_MENU.ASSET_FLOW, [optionFlows]],
  [PB_MENU.OUT_DELVERY_FLOW, [fundDeliveries]],
  [PB_MENU.RTGS_DAILY_FLOW, [settlements]],
  [PB_MENU.DATAQUERY_STOCK, [spotStatistics]],
  [PB_MENU.DATAQUERY_OPTION, [optionStatistics]],
  [PB_MENU.PutBack_Result, [putBackResults]],
  [PB_MENU.DATAQUERY_MARGINACCOUNT, [(host) => marginAccounts(host, undrawn)]],
  [PB_MENU.DATAQUERY_EXT_APPLY, [demandApplications, extensionApplications]],
  [PB_MENU.INSTR_FLOW_LOG, [flowLog]],
  [PB_MENU.DATAQUERY_LOG, [riskLog]],
];

/** Those of the user, as his menus name them. */
export function exportContents(): ExportContent[] {
  // The order of the table is the order on the screen and in the results. An empty array from the
  // callback leaves no trace of a menu in the flattened list.
  return listsOfMenus.flatMap(([menuid, lists]) => {
    const menu = host.menus.find(menuid);
    // The menu has to be found and also be permitted; one without the other gives no lists.
    if (!menu || !host.menus.hasAuth(null, menuid)) return [];
    // Where no menu stands above, the menu itself takes that place below. Menu and group text are
    // then equal, and fullTextOf names them once: caption A with list B gives A-B, not A-A-B.
    const above = host.menus.find(menu.pid);
    return lists.map((describe) => {
      const list = describe(queryHost);
      // The name serves as kid, by which the store finds a record and the popup remembers a
      // choice. Two lists with one name would change their records together, and a renamed list
      // drops out of what was saved. The text falls back only from null or undefined, so an empty
      // title would stay empty.
      return {
        ...{ kid: list.name, text: list.title ?? list.exportName ?? list.name, groupText: menu.menucaption, list },
        ...{ menuId: above?.menuid ?? menuid, menuText: above?.menucaption ?? menu.menucaption },
      };
    });
  });
}
