import { isFundStkType, PB_MENU } from '@ob/trade';
import { fundRequest } from './fund-issue';
import { type OrderBusiness, stockForm } from './order-business';
import type { OrderTab } from './order-tabs';

// The order forms of funds.

/** On the exchange, like shares. */
export const fundTrade: OrderBusiness = {
  ...stockForm,
  type: 'fund_trade',
  rules: ({ fund }) => fund.trade,
  admits: ({ stktype }) => isFundStkType(stktype),
};

export const fundTabs: readonly OrderTab[] = [
  { type: 'fund_trade', menuid: PB_MENU.FUND_INST_MM, forms: [fundTrade] },
  { type: 'fund_redemption', menuid: PB_MENU.FUND_INST_SS, forms: [fundRequest] },
  { type: 'etf_arbitrage', menuid: PB_MENU.ETF_ARBITRAGE, forms: [] },
];
