/*
 * Holds, for each user, the stores behind the tabs of described businesses, so what was typed
 * outlives the components that show it. Three `UniversalTradeStore`s share one `UniversalConfigs`,
 * and each gets its businesses from a system parameter, its accounts from a `TradeAccounts` and
 * its sending from `sendUniversal`. The password service has a store and accounts of its own. When
 * the desks are given up, the accounts are disposed of.
 */
import { CacheStore, systemDict } from '@ob/renderer';
import { SYS_PARAMS, systemClock, textOf } from '@ob/trade';
import { quoteWatch, tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { perUser } from '../../data/page/user';
import { TradeAccounts } from '../../order-entry/page/accounts/trade-accounts';
import { searchSecurities } from '../../order-entry/page/order-host';
import { PasswordServiceStore } from '../common/password-service';
import { UniversalConfigs } from '../common/universal-configs';
import { UniversalTradeStore } from '../common/universal-trade-store';
import { sendPasswordService, sendUniversal } from './universal-send';

// What the user has filled in on the tabs of businesses that the firm describes.

/** The firm's parameters say which businesses stand where. */
const offers = {
  universal_trade: SYS_PARAMS.UNIVERSAL_TRADE_CONFIG,
  universal_behavior: SYS_PARAMS.UNIVERSAL_NOTRADE_CONFIG,
  universal_vote: SYS_PARAMS.UNIVERSAL_VOTETRADE_CONFIG,
} as const;
export type UniversalType = keyof typeof offers;

/**
 * Compares whole entries of the comma-separated parameter, so a code that is merely part of
 * another does not match.
 */
export const isVote = (bsflag: unknown): boolean =>
  CacheStore.sysParamValue(offers.universal_vote).split(',').includes(textOf(bsflag));

export const universalDesks = perUser(
  () => {
    const configs = new UniversalConfigs((kind) => tradeRequestService.queryUniversalConfig(kind));
    // The type decides both which parameter is read and how the order is sent.
    const open = (type: UniversalType, accounts: TradeAccounts) =>
      new UniversalTradeStore({
        ...{ clock: systemClock, configs, accounts, send: sendUniversal(type) },
        // A function, so the parameter is read when the store asks and not when the desk is made.
        offered: () => CacheStore.sysParamValue(offers[type]),
        optionMarkets: () =>
          systemDict.universal_markets.raws.map(({ subitem, subitemname }) => ({ value: subitem, label: subitemname })),
        search: (text, markets) => searchSecurities(text, { admits: ({ market }) => markets.includes(market) }),
        security: (market, stkcode) => tradeCacheStore.stock(market, stkcode),
        watchQuote: (stock, onQuote, onFault) => quoteWatch.follow(stock, onQuote, onFault),
      });
    // Serves both the trade and the behavior store: accounts ticked for one are ticked for the
    // other.
    const common = new TradeAccounts('composite_trade_common');
    const universal = new TradeAccounts('composite_trade_universal');
    // Credit accounts are not admitted here.
    const passwords = new TradeAccounts('composite_trade_password_service', {
      admits: (account) => !account.isCreditAsset(),
    });
    return {
      configs,
      accounts: {
        composite_trade_common: common,
        composite_trade_universal: universal,
        composite_trade_password_service: passwords,
      },
      passwordService: new PasswordServiceStore({ accounts: passwords, send: sendPasswordService }),
      universal_trade: open('universal_trade', common),
      universal_behavior: open('universal_behavior', common),
      universal_vote: open('universal_vote', universal),
    };
  },
  ({ accounts }) => {
    // Goes by the accounts and not by the stores, so the shared `common` is disposed of once.
    for (const one of Object.values(accounts)) one.dispose();
  },
);
