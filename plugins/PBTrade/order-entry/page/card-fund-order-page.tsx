/*
 * Sets up the shared order page for funds that are ordered through shareholder cards. The parts
 * object gives that page its tabs, host, details and lists, and for each order type the options
 * that decide which accounts are listed and which cards each of them has. Accounts are filtered
 * first, then every card of an admitted account becomes a row with its own tick.
 */
import { type MenuPageProps, WorkflowStore } from '@ob/renderer';
import { marketType, textOf } from '@ob/trade';
import type { Asset } from '../../data/common/account';
import { tradeCacheStore } from '../../data/page/trade-data';
import { isProfessional } from '../common/account-ticks';
import { cardFundTabs } from '../common/fund-orders';
import type { AccountCard } from './accounts/trade-accounts';
import { fundHost } from './fund-desk';
import { FundFacts } from './fund-facts';
import { fundIssuers } from './fund-issuers';
import { CardFundLists } from './fund-lists';
import { OrderPage, type OrderPageParts } from './order-page';

/**
 * Typed as plain strings so that any market text can be looked up.
 */
const exchanges = new Set<string>([marketType.sh, marketType.sz]);

/** Those of the exchanges, the main ones first. */
function cardsOf({ projectid }: Asset): AccountCard[] {
  // Ids are compared as text, so 1 and '1' match. Market sorts before mainflag, which keeps the
  // cards of one market together.
  return tradeCacheStore
    .getStkholder()
    .filter((card) => textOf(card['projectid']) === textOf(projectid) && exchanges.has(textOf(card['market'])))
    .map(({ market, secuid, mainflag, accounttype }) => ({
      ...{ market: textOf(market), secuid: textOf(secuid), mainflag, accounttype },
    }))
    .sort((one, other) => one.market.localeCompare(other.market) || Number(one.mainflag) - Number(other.mainflag));
}

const parts: OrderPageParts = {
  catalog: 'multi_share_holder_fund',
  tabs: cardFundTabs(fundIssuers),
  hostOf: fundHost,
  accountsOf(type) {
    const isRequest = type === 'multi_fund_redemption';
    return {
      cardsOf,
      // of these counters one account may have several cards; others would have to pass its orders on
      admits: (account) =>
        account.isUF20Asset() &&
        !(isRequest && account.isCreditAsset()) &&
        WorkflowStore.vaildIsSingleFlow(account.projectid),
      // Asked when stored ticks are restored, not on later reloads: for a redemption, accounts
      // that aren't professional start unticked.
      keepsTick: (account) => !isRequest || isProfessional(account),
    };
  },
  details: (order) => <FundFacts order={order} />,
  Lists: CardFundLists,
};

/** Funds for accounts with several shareholder cards. */
export default function CardFundOrderPage({ isShown }: MenuPageProps) {
  return <OrderPage parts={parts} isShown={isShown} />;
}
