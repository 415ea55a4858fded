import { PB_MENU } from '@ob/trade';
import { type CreditDesk, contractOrders } from './contract-orders';
import { collateral, margin } from './credit-orders';
import { hongKong } from './hong-kong-orders';
import { aShares, starFixedPrice, starMarket } from './order-business';
import type { OrderTab } from './order-tabs';
import { placement } from './placement-orders';

/** The page for single securities. */
export const instrTabs = (credit: CreditDesk): readonly OrderTab[] => [
  { type: 'instr_trade', menuid: PB_MENU.SINGLE_INST_A, forms: [aShares] },
  { type: 'instr_sti', menuid: PB_MENU.SINGLE_INST_KCB, forms: [starMarket, starFixedPrice] },
  { type: 'instr_margin', menuid: PB_MENU.SINGLE_INST_RARQ, forms: [margin] },
  { type: 'instr_contract', menuid: PB_MENU.SINGLE_INST_LRHY, forms: [contractOrders(credit)] },
  { type: 'instr_credit', menuid: PB_MENU.SINGLE_INST_LRDB, forms: [collateral] },
  { type: 'instr_hk', menuid: PB_MENU.SINGLE_INST_HK, forms: [hongKong] },
  { type: 'instr_place', menuid: PB_MENU.SINGLE_INST_GSXW, forms: [placement] },
  { type: 'block_trade', menuid: PB_MENU.BOND_BLOCK_TRADE, forms: [] },
];
