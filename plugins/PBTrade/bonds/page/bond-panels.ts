import { ShRepurchasePanel, SzBondLendingPanel, SzRepurchasePanel } from '../../agreements/page/agreement-panel';
import type { OrderPageParts } from '../../order-entry/page/order-page';
import { BlockTradePanel } from '../../platforms/page/block-trade-panel';
import { BjFixedIncomePanel, ShFixedIncomePanel, SzFixedIncomePanel } from '../../platforms/page/platform-panel';
import { PutOptionPanel } from './put-option-panel';

/**
 * What stands above the lists on tabs of the bond page that have no order form of the usual kind. Whoever builds such a
 * business adds its line here, and its tab is offered.
 */
export const bondPanels: NonNullable<OrderPageParts['panels']> = {
  block_trade: BlockTradePanel,
  sh_fixedincome: ShFixedIncomePanel,
  sz_fixedincome: SzFixedIncomePanel,
  bj_fixedincome: BjFixedIncomePanel,
  sh_repurchase: ShRepurchasePanel,
  sz_repurchase: SzRepurchasePanel,
  sz_bond_lending: SzBondLendingPanel,
  bond_put_option: PutOptionPanel,
};
