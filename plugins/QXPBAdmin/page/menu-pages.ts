/*
 * Decides which page component opens for each menu below an entry of the plugin bar. Every leaf of
 * the menu tree first gets the general page for described forms, then the table of special pages
 * is laid over it, so a special page wins where both have the same menu. The result goes to
 * MenuPages with the top menu it was made for. It holds loaders and not components, so building it
 * loads no page.
 */
import { leavesBelow, type MenuNode, type MenuPageTable } from '@ob/renderer';
import { ADMIN_PAGE } from '@ob/trade';

/** The screens that are written for one thing. All others are forms that the firm describes. */
const menuPages: MenuPageTable = {
  // Each import stands inside a function, so a page's module is fetched when its loader is first
  // called, and later calls get the same module. The keys are menu ids: if two of them had the
  // same value, the later line would silently replace the earlier one.
  [ADMIN_PAGE.USER_BATCH]: () => import('../batches/page/user-batch-manager'),
  [ADMIN_PAGE.PRO_TO_NON_PRO]: () => import('../batches/page/pro-to-non-pro'),
  [ADMIN_PAGE.ASSET_BATCH]: () => import('../batches/page/asset-batch-manager'),
  [ADMIN_PAGE.ETF_FUNDS]: () => import('../securities/page/fund-info-page'),
  [ADMIN_PAGE.INDEXES]: () => import('../baskets/page/indexes-page'),
  [ADMIN_PAGE.BROKERS]: () => import('../baskets/page/brokers-page'),
  [ADMIN_PAGE.COMMON_QUERY]: () => import('../queries/page/operation-common-query'),
  [ADMIN_PAGE.FEATURED_PRODUCTS]: () => import('../featured/page/featured-products-page'),
  [ADMIN_PAGE.FILES]: () => import('../files/page/file-manager'),
  [ADMIN_PAGE.PRODUCT_MANAGER]: () => import('../products/page/product-manager'),
  [ADMIN_PAGE.OPEN_ACCOUNT]: () => import('../products/page/accounts-page'),
  // Two menus share this page. The loader is given nothing, so the page has to learn from
  // elsewhere which of them was opened.
  [ADMIN_PAGE.FUND_RELATIONS]: () => import('../products/page/relations-page'),
  [ADMIN_PAGE.ACCOUNT_RELATIONS]: () => import('../products/page/relations-page'),
  [ADMIN_PAGE.WORKFLOWS]: () => import('../workflows/page/workflow-settings'),
  [ADMIN_PAGE.MARKET_CALENDAR]: () => import('../jobs/page/market-calendar'),
  [ADMIN_PAGE.SERVICE_GROUPS]: () => import('../jobs/page/mem-srv-group-manager'),
  [ADMIN_PAGE.SCHEDULED_JOBS]: () => import('../jobs/page/cron-job-manager'),
  [ADMIN_PAGE.ORGANISATIONS]: () => import('../organisations/page/org-manager'),
  [ADMIN_PAGE.DICTIONARIES]: () => import('../organisations/page/dict-manager'),
  [ADMIN_PAGE.BUSINESS_TIMES]: () => import('../organisations/page/business-times'),
  // one page: by its menu it shows the system's settings, or all
  [ADMIN_PAGE.SYSTEM_PARAMETERS]: () => import('../parameters/page/sys-config-settings'),
  [ADMIN_PAGE.BUSINESS_PARAMETERS]: () => import('../parameters/page/sys-config-settings'),
  [ADMIN_PAGE.DAY_END]: () => import('../day-end/page/day-end-page'),
  [ADMIN_PAGE.BACKUPS]: () => import('../day-end/page/backups-page'),
  [ADMIN_PAGE.SECURITY_INIT]: () => import('../day-end/page/secu-init-page'),
  [ADMIN_PAGE.SECURITY_INIT_TASKS]: () => import('../day-end/page/secu-init-manage'),
  [ADMIN_PAGE.LINK_CHECK]: () => import('../day-end/page/memory-link-detection'),
  [ADMIN_PAGE.ADJUSTMENTS]: () => import('../adjustments/page/adjustments-page'),
  [ADMIN_PAGE.MANUAL_DEALS]: () => import('../deals/page/exchange-manual-deal'),
  [ADMIN_PAGE.USER_MANAGER]: () => import('../users/page/user-manager-page'),
  [ADMIN_PAGE.ROLE_MANAGER]: () => import('../rights/page/role-manager-page'),
  [ADMIN_PAGE.MENU_TEMPLATES]: () => import('../rights/page/menu-templates-page'),
  [ADMIN_PAGE.MENU_AUTHORITY]: () => import('../rights/page/menu-authority'),
};

/**
 * One loader for all described menus. A new menu of the firm needs no line in the table above
 * unless it has a screen of its own.
 */
const describedPage = () => import('../forms/page/described-page');

/** What stands below an entry of the plugin bar. */
export const pagesOf = (top: MenuNode | undefined): MenuPageTable => ({
  ...Object.fromEntries(leavesBelow(top).map(({ menuid }) => [menuid, describedPage])),
  ...menuPages,
});
