/*
 * Tells which screen belongs to which trading menu, and which menus carry a mark. A screen is
 * given as a function around a dynamic import, so its module is asked for when that function is
 * called and not when this table is loaded. The plugin's root page hands the table to the tabs,
 * and also looks into it to learn whether the user has any page at all. It reads the marks by the
 * same menu ids.
 */
import { type MenuPageTable, PB_MENU } from '@ob/renderer';

/**
 * Shared by the four account menus at the end of the table, which all open the same module.
 * Another path here moves all four.
 */
const fundSettings = () => import('../../money/page/fund-settings-menu');

/** The screen of each trading menu. */
export const menuPages: MenuPageTable = {
  // A menu without an entry here counts for the root page as one that has no screen.
  [PB_MENU.SINGLE_INST]: () => import('../../order-entry/page/instr-order-page'),
  [PB_MENU.FUND_INST]: () => import('../../order-entry/page/fund-order-page'),
  [PB_MENU.MULTI_SHARE_HOLDER_FUND]: () => import('../../order-entry/page/card-fund-order-page'),
  [PB_MENU.BOND_INST]: () => import('../../bonds/page/bond-page'),
  [PB_MENU.FUND_MANAGEMENT]: () => import('../../public-funds/page/public-fund-page'),
  [PB_MENU.NEEQ_TRADE]: () => import('../../platforms/page/neeq-page'),
  [PB_MENU.BASKET_INST]: () => import('../../baskets/page/basket-page'),
  [PB_MENU.STOCKOPTION]: () => import('../../options/page/option-page'),
  [PB_MENU.FAST_INST]: () => import('../../fasttrade/page/fast-page'),
  [PB_MENU.T0_TRADE_STANDARD]: () => import('../../fasttrade/page/day-trade-page'),
  [PB_MENU.SIMPLE_TRADE]: () => import('../../simple-trade/page/simple-page'),
  [PB_MENU.IPO_INST]: () => import('../../new-issues/page/ipo-page'),
  [PB_MENU.COMPOSITE_TRADE]: () => import('../../universal/page/universal-page'),
  [PB_MENU.FUTURES_INST]: () => import('../../futures/page/futures-page'),
  [PB_MENU.HEDGE_INST]: () => import('../../hedges/page/hedge-page'),
  [PB_MENU.TRADE_INTENTION]: () => import('../../intentions/page/intention-page'),
  [PB_MENU.CONDITION_ORDER]: () => import('../../conditions/page/condition-menus'),
  [PB_MENU.LIMIT_UP_TRADE]: () => import('../../limit-up/page/limit-up-page'),
  [PB_MENU.FILE_TRADE]: () => import('../../imports/page/imports-page'),
  [PB_MENU.SMARTINFO]: () => import('../../news/page/smart-info-panel'),
  // That module has a second panel as a named export; the one for this menu is its default export.
  [PB_MENU.QXRESEARCHId]: () => import('./web-panels'),
  [PB_MENU.STRATEGY_MANAGE]: () => import('../../strategies/page/manage-page'),
  [PB_MENU.STRATEGY_TRADE]: () => import('../../strategies/page/trade-page'),
  // A thin page that mounts the real screen only while its tab is shown.
  [PB_MENU.ETF_ARBITRAGE]: () => import('./etf-arbitrage-page'),
  // Its address comes from a system parameter. Where that holds no web address, the page shows a
  // notice instead.
  [PB_MENU.JKGO_T0_STRATEGY]: () => import('./store-webview-page'),
  [PB_MENU.INSTR_MANAGE]: () => import('../../workflow/page/instr-manage-page'),
  [PB_MENU.L2_PLUS_QUOTE]: () => import('../../level2/page/plus-page'),
  [PB_MENU.L2_COMMON_QUOTE]: () => import('../../level2/page/ama-page'),
  [PB_MENU.ACCOUNT_ACTIVE]: fundSettings,
  [PB_MENU.FUND_TRANSFER]: fundSettings,
  [PB_MENU.BANK_SECURITIES_T]: fundSettings,
  [PB_MENU.PASSWORD_MANAGEMENT]: fundSettings,
};

/** Marks behind the captions of new pages, until the day that is named. */
export const menuTags: Readonly<Partial<Record<number, { tagName: string; endDate?: string }>>> = {
  [PB_MENU.MUTI_INSTR]: { tagName: '新', endDate: '2027-06-30' },
};
