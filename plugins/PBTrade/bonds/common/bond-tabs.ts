import { PB_MENU } from '@ob/trade';
import type { OrderTab } from '../../order-entry/common/order-tabs';
import { bondPledge } from './bond-pledge';
import { bondRepo } from './bond-repo';
import { type BondRules, bondTrade } from './bond-trade';

/** The tabs of the bond page in their order. Those without a form are offered once the page has a panel for them. */
export const bondTabs = (rules: BondRules): readonly OrderTab[] => [
  { type: 'bond_trade', menuid: PB_MENU.BOND_INST_ZQMM, forms: [bondTrade(rules)] },
  { type: 'bond_buyback', menuid: PB_MENU.BOND_INST_ZNHG, forms: [bondRepo(rules)] },
  { type: 'bond_pledge', menuid: PB_MENU.BOND_INST_CRK, forms: [bondPledge(rules)] },
  { type: 'block_trade', menuid: PB_MENU.BOND_BLOCK_TRADE, forms: [] },
  { type: 'sh_fixedincome', menuid: PB_MENU.BOND_SH_FIXINCOME, forms: [] },
  { type: 'sz_fixedincome', menuid: PB_MENU.BOND_SZ_FIXINCOME, forms: [] },
  { type: 'bj_fixedincome', menuid: PB_MENU.BOND_BJ_FIXINCOME, forms: [] },
  { type: 'bond_put_option', menuid: PB_MENU.BOND_PUT_OPTION, forms: [] },
  { type: 'sh_repurchase', menuid: PB_MENU.BOND_SH_REPURCHASE, forms: [] },
  { type: 'sz_repurchase', menuid: PB_MENU.BOND_SZ_REPURCHASE, forms: [] },
  { type: 'sz_bond_lending', menuid: PB_MENU.BOND_SZ_LENDING, forms: [] },
];
