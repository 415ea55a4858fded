import { ADMIN_PAGE_LBM as A } from '../../base/core/common/vocabulary/admin-function-ids';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { PB_MENU as M, ADMIN_MENU as O, ADMIN_PAGE as P } from '../../base/core/common/vocabulary/menus';
import { menusFrom } from '../common/seed-menus';
import type { Firm } from './firm';

// What changes something is refused to who has none of the menus that do it, whatever his terminal shows.

const ordering = menusFrom(M.PBTrade);
const users = [P.USER_MANAGER];
const roles = [P.ROLE_MANAGER];

const menus: Readonly<Record<number, readonly number[]>> = {
  [PB_LBM.INSTR_ORDER_MULTI]: ordering,
  [PB_LBM.BATCH_ORDER]: ordering,
  [PB_LBM.HEDGE_INSTR_ORDER]: ordering,
  [PB_LBM.MANAGE_CONDITION_ORDER]: [M.CONDITION_ORDER, M.CONDITION_ORDER_IMPORT],
  [PB_LBM.FUND_TRANSFER]: [M.FUND_TRANSFER, M.BANK_SECURITIES_T],
  [A.QUERY_USER_LIST]: [P.USER_MANAGER, P.USER_BATCH],
  ...Object.fromEntries(
    [
      ...[A.ADD_MODIFY_USER, A.SET_USERPWD, A.SET_USER_STATUS, A.SET_USER_NETADDR, A.SET_USER_RIGHT, A.SET_SPRIGHT],
      ...[A.SET_USER_ROLES, A.SET_ORGID_RIGHT, A.SET_OPRATE_RIGHT, A.COPY_USER_RIGHT],
    ].map((funcid) => [funcid, users]),
  ),
  ...Object.fromEntries([A.SET_ROLES, A.SET_ROLEORGID_RIGHT, A.SET_ROLE_RIGHT].map((funcid) => [funcid, roles])),
  [A.SYS_PARAM_MODIFY]: [P.SYSTEM_PARAMETERS, P.BUSINESS_PARAMETERS, P.PRO_TO_NON_PRO],
  [A.SYS_ORG_MODIFY]: [P.ORGANISATIONS],
  [A.DICT_MODIFY]: [P.DICTIONARIES],
  [A.SYS_BUINESS_MODIFY]: [P.BUSINESS_TIMES],
  [A.CRON_JOB_MODIFY]: [P.SCHEDULED_JOBS],
  [A.SRV_GROUP_NODE_CRUD]: [P.SERVICE_GROUPS],
  [A.SRV_GROUP_FUND_CRUD]: [P.SERVICE_GROUPS],
  [A.SRV_GROUP_FUND_MODIFY]: [P.SERVICE_GROUPS],
  [A.MARKET_PHYDATE_CRUD]: [P.MARKET_CALENDAR],
  [A.MARKET_PHYDATE_ADDMUTI]: [P.MARKET_CALENDAR],
  [PB_LBM.USER_BATCH_MODIFY_INTERFACE]: [P.USER_BATCH],
  [PB_LBM.ASSET_MODIFY_BATCH_FORM_INTERFACE]: [P.ASSET_BATCH],
  [A.SET_MENU_INFO]: [P.MENU_TEMPLATES],
  [A.QUERY_MENU_USER]: [P.MENU_AUTHORITY],
  [PB_LBM.PRODUCT_ASSETINFO_SET]: [O.PRODUCT_ASSET_INFORMATION],
  [PB_LBM.INVESTTASK_MANAGER]: [O.TRADE_TASKS_MANAGEMENT],
  [PB_LBM.INVESTPLAN_MANAGER]: [O.TRADE_TASKS_MANAGEMENT],
  [PB_LBM.INVESTTRADE_MANAGER]: [M.BILLS_MANAGEMENT],
  ...Object.fromEntries(
    [PB_LBM.ADD_AGENT_TRADE, PB_LBM.EDIT_AGENT_TRADE, PB_LBM.REMOVE_AGENT_TRADE, PB_LBM.STOP_AGENT_TRADE].map(
      (funcid) => [funcid, [O.TRADE_DATA_MANAGE]],
    ),
  ),
  [PB_LBM.CMBL_LOGINNOPASSWD]: [O.FREE_ACCOUT_MANAGEMENT],
  [A.ACCOUNT_UNFREEZE]: [O.ACCOUNT_UNFREEZE],
  [PB_LBM.CMBL_TRADESPECCONTROL]: [
    ...[O.TRADE_MONITOR_CONFIG, O.High_Frequency_Trade_Monitor],
    O.High_Frequency_Trade_Monitor_QUERY,
  ],
  [PB_LBM.STRATEGY_ARG_MANAGER]: [O.STRATEGT_ARGS],
  [A.ETF_FEE_MODIFY]: [O.ETF_ARBITRAGE],
};

/** Nothing for what everybody may ask. */
export function menusOfFunction(funcid: number, { screens }: Pick<Firm, 'screens'>): readonly number[] | undefined {
  const described = screens.menuOf(funcid);
  return described === undefined ? menus[funcid] : [described];
}
