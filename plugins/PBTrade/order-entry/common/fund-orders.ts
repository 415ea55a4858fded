/*
 * Describes the order forms for funds and groups them into tabs. Trades on the exchange start from
 * `stockForm`, while requests to an issuer come from functions that are given a `FundDesk`. Both
 * kinds have a second version for accounts with several shareholder cards.
 */
import { isFundStkType, numTypeConst, PB_MENU } from '@ob/trade';
import { cardFundRequest, type FundDesk, fundRequest } from './fund-issue';
import { type OrderBusiness, stockForm } from './order-business';
import type { OrderTab } from './order-tabs';

// The order forms of funds.

/** On the exchange, like shares. */
export const fundTrade: OrderBusiness = {
  ...stockForm,
  type: 'fund_trade',
  unit: '份',
  keepsToLimits: true,
  rules: ({ fund }) => fund.trade,
  admits: ({ stktype }) => isFundStkType(stktype),
};

/**
 * A function, because the request form is built around the desk that it gets. ETF arbitrage has a
 * tab but no form in this list.
 */
export const fundTabs = (issuers: FundDesk): readonly OrderTab[] => [
  { type: 'fund_trade', menuid: PB_MENU.FUND_INST_MM, forms: [fundTrade] },
  { type: 'fund_redemption', menuid: PB_MENU.FUND_INST_SS, forms: [fundRequest(issuers)] },
  { type: 'etf_arbitrage', menuid: PB_MENU.ETF_ARBITRAGE, forms: [] },
];

const { NUM_TYPE, MONEY_TYPE, AVL_NUM_RATIO_TYPE } = numTypeConst;

/** For accounts with several shareholder cards: an order for each of them that is ticked. */
export const cardFundTrade: OrderBusiness = {
  ...fundTrade,
  ...{ type: 'multi_fund_trade', hasCards: true, numTypes: [NUM_TYPE, MONEY_TYPE, AVL_NUM_RATIO_TYPE] },
  sides: fundTrade.sides.filter(({ theme }) => theme !== 'transfer'),
  // Has to come after the spread, or the rules of `fundTrade` would stay in force.
  rules: ({ multiFund }) => multiFund.trade,
};

export const cardFundTabs = (issuers: FundDesk): readonly OrderTab[] => [
  { type: 'multi_fund_trade', menuid: PB_MENU.MULTI_SHARE_HOLDER_FUND_INST_MM, forms: [cardFundTrade] },
  { type: 'multi_fund_redemption', menuid: PB_MENU.MULTI_SHARE_HOLDER_FUND_INST_SS, forms: [cardFundRequest(issuers)] },
];
