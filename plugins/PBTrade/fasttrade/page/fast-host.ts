/*
 * Builds the desk behind each of the two fast trading screens: one account, its settings and the
 * order form, tied together in FastDesk. Settings come from the user's preferences, the chosen
 * account comes from TradeAccounts, and both feed the host object that FastTrade works with.
 * Orders go through the usual orderConfirm, but with a host whose settings answer that no reminder
 * is wanted. A change of account runs back into the settings, where it can lock the all-in switch
 * for day traders. Both desks share orderEnds, while the accounts, the form and the late set
 * belong to one desk and go with it.
 */
import { host, systemDict, User } from '@ob/renderer';
import { type Account, bsFlagConst, type DictRow, type Disposable, PB_MENU, type TradeRow, textOf } from '@ob/trade';
import { orderConfirm, type SendOrderHost } from '../../confirm-popups/common/send-order';
import { Config } from '../../confirm-popups/page/config';
import { orderHost } from '../../confirm-popups/page/send-order';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { showMonitoredStockRiskTipPopup } from '../../disclosures/page/disclosures';
import { followSource } from '../../level2/page/price-sources';
import type { SendOrder } from '../../order-entry/common/contracts';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { TradeAccounts } from '../../order-entry/page/accounts/trade-accounts';
import { creditDesk } from '../../order-entry/page/credit-desk';
import { createOrderHost, rulesOf } from '../../order-entry/page/order-host';
import { counterQueries } from '../../rules/page/order-rules';
import { askedCancels } from '../../workflow/page/cancel-instructions';
import { deskOrders } from '../common/desk-orders';
import { admitsOf } from '../common/fast-business';
import { FastSettings } from '../common/fast-settings';
import { FastTrade } from '../common/fast-trade';
import { OrderEnds } from '../common/order-ends';
import { dayTraderGroups, fastGroups, fastKeys, type SettingOption } from '../common/settings-fields';
import { canCancel } from './open-orders';
import { orderAllIn } from './order-all-in';

// What the two fast trading screens stand on, and how they differ.

export interface FastScreen {
  /** Its choices and lists are kept under this name. */
  readonly id: 'fastTrade' | 'T0TradeStandard';
  /**
   * Also names the settings dialog, whose title is built from this menu's caption.
   */
  readonly menu: number;
  /**
   * The preference under which settingsOf reads and saves this screen's fields, so the two screens
   * keep separate settings.
   */
  readonly settings: string;
  /** Day traders set their keys, and can leave the quantity to the firm. */
  readonly isForDayTraders: boolean;
}

export const screens: Readonly<Record<'fast' | 'dayTrade', FastScreen>> = {
  fast: { id: 'fastTrade', menu: PB_MENU.FAST_INST, settings: 'fastTradeConfig', isForDayTraders: false },
  dayTrade: {
    ...{ id: 'T0TradeStandard', menu: PB_MENU.T0_TRADE_STANDARD, settings: 'T0TradeConfig' },
    isForDayTraders: true,
  },
};

/** Those that are traded most come first. */
const firstTypes = ['8', 'E', 'F', 'I', 'G', '0', 'K', 'L'];

function stockTypes(): readonly SettingOption[] {
  // A listed type gets its position counted from 1, so '8' gives 1 and 'L' gives 8. An unlisted
  // one gives 0, which `||` turns into 9, behind all the listed ones.
  const placeOf = ({ subitem }: DictRow) => (firstTypes.indexOf(subitem) + 1 || firstTypes.length + 1) as number;
  // Sorting works in place, so a copy is sorted and the shared dictionary keeps its order. Types
  // with equal places stay in dictionary order.
  return [...systemDict.stock_type.raws]
    .sort((one, other) => placeOf(one) - placeOf(other))
    .map(({ subitem, subitemname }) => ({ value: subitem, label: `${subitem}-${subitemname}` }));
}

function settingsOf({ settings, isForDayTraders }: FastScreen): FastSettings {
  return new FastSettings({
    groups: (isForDayTraders ? dayTraderGroups : fastGroups)(stockTypes()),
    ...(!isForDayTraders && { keys: fastKeys, mostFavourites: 3, forgetsLevel2: true }),
    stored: () => host.prefs.getPref(settings),
    // Saves field by field under the field's own path, so settings that didn't change are not
    // written again.
    store(changes) {
      for (const [field, value] of Object.entries(changes)) host.prefs.savePart(settings, [field], value);
    },
    hasMenu: (menu) => User.hasMenu(menu),
  });
}

/** No question before the order: the trader sees it on the screen, and a key sends it. */
const silent: SendOrderHost = {
  ...orderHost,
  entry: {
    ...Config.pageConf.stockDoOrder,
    settingHandler: { ...Config.pageConf.stockDoOrder.settingHandler, getVal: () => ({ noLongerRemind: true }) },
  },
  sent() {},
};
const sendAtOnce: SendOrder = (request, about) => orderConfirm(silent, request, about);

const { ZQMR, ZQMC } = bsFlagConst;
const { recent } = tradeRequestService;
/**
 * Made once when the module loads, so both desks hand the same instance to their orders.
 */
export const orderEnds = new OrderEnds(tradeCacheStore, recent);

const ALL_IN = 'backstageAllInOrder';

export class FastDesk {
  readonly settings: FastSettings;
  readonly accounts: TradeAccounts;
  readonly trade: FastTrade;
  /** Lines of requests that had gone out when all was cancelled, and whose orders no list had yet: these are taken back when they come. */
  readonly late = new Set<string>();
  private readonly following: Disposable;

  constructor(readonly screen: FastScreen) {
    const settings = settingsOf(screen);
    const accounts = new TradeAccounts(screen.id, { isForOne: true });
    const selection = {
      // A getter, so that each read asks TradeAccounts anew instead of keeping what was chosen
      // while the desk was being built.
      get accounts() {
        return accounts.accounts;
      },
      onChange: accounts.onChange,
      // there is one account, and it stays
      untick() {},
    };
    const base = createOrderHost(selection, sendAtOnce, screen.id);
    this.settings = settings;
    this.accounts = accounts;
    const money = counterQueries.getMultiInstance(screen.id);
    // base is spread first, so watchQuote and search below take the place of its own versions,
    // which they still build on.
    this.trade = new FastTrade({
      ...base,
      watchQuote: followSource(() => settings.values['quote_source'] ?? '', base.watchQuote),
      // Each side has a credit desk of its own, keyed by screen and side.
      creditOf: (side) => creditDesk(`${screen.id}:${side}`),
      search: (text, business) => base.search(text, { ...business, admits: admitsOf(settings) }),
      ...{ fast: settings, isForDayTraders: screen.isForDayTraders, orderAllIn },
      rulesOf,
      // One query instance for each screen and bsflag, such as 'fastTrade:0B', so that counting
      // for one direction doesn't share an instance with the other.
      countMost: (order) => counterQueries.getMultiInstance(`${screen.id}:${order.bsflag}`).queryMaxOrderQty(order),
      // No answer, or one without an amount, becomes null. An amount of 0 stays 0, because `??`
      // replaces only null and undefined.
      queryMoney: async (projectid) => (await money.getCreditEnableAmount(projectid))?.enable ?? null,
      mayTrade: ({ market, stkcode }) =>
        showMonitoredStockRiskTipPopup({
          orderData: [ZQMR, ZQMC].map((bsflag) => ({ market, stkcode, bsflag })),
          ...{ isPopupNotNeedSign: true, isSupportT0: true },
        }),
      ...deskOrders({
        ...{ cache: tradeCacheStore, recent, ends: orderEnds, asked: askedCancels, late: this.late, canCancel },
      }),
    });
    // The subscription tells of later changes; the direct call after it covers the account that is
    // there already. It comes last because followAccount reads settings and accounts, which must
    // be set by then.
    this.following = accounts.onChange(this.followAccount);
    this.followAccount();
  }

  /** Credit accounts of day traders always leave the quantity to the firm, if they want. */
  private readonly followAccount = () => {
    const { screen, settings, account } = this;
    if (!screen.isForDayTraders) return;
    // The account alone isn't enough: the all-in group must also be among the groups this user
    // has.
    const isLocked = Boolean(account?.isCreditAsset()) && settings.ownGroups.some(({ id }) => id === 'allIn');
    // Called in both cases, without a name when nothing is to be locked. The value itself isn't
    // switched back here when the lock goes.
    settings.lock(...(isLocked ? [ALL_IN] : []));
    if (isLocked && !settings.isOn(ALL_IN)) settings.apply({ [ALL_IN]: '1' });
  };

  /** Gives back the account that is chosen now, and what follows from it. */
  remember(): () => void {
    // These are taken now, while `this.account` in the returned function is read when that runs.
    // Comparing the two shows whether there is anything to give back.
    const { accounts, settings, account } = this;
    const isAllIn = settings.values[ALL_IN] ?? '';
    return () => {
      if (this.account?.projectid !== account?.projectid) {
        // If no account was chosen at the time, whatever is chosen now is unticked.
        if (account) accounts.choose(account.projectid);
        else accounts.untick(accounts.accounts.map(({ asset }) => textOf(asset.projectid)));
      }
      // Follows the account, since choosing one can run followAccount and switch all-in on.
      if (settings.values[ALL_IN] !== isAllIn) settings.apply({ [ALL_IN]: isAllIn });
    };
  }

  get account(): (Account & TradeRow) | undefined {
    // The accounts are held for one choice, so the first is the chosen one; undefined while there
    // is none.
    return this.accounts.accounts[0]?.asset as (Account & TradeRow) | undefined;
  }

  /** Those of the codes that can be traded here. Securities of two markets may have one in common. */
  async favourites(codes: string): Promise<ChosenSecurity[]> {
    const { search } = this.trade.now;
    // All codes are searched at once, and the result keeps the order in which they were written.
    // If one search fails, the whole promise is rejected.
    const found = await Promise.all(
      codes.split(',').map(async (code) => {
        const wanted = code.trim();
        // A search can find more than the exact code, so the rest is filtered out. Blank entries
        // give nothing: '600000,,000001' runs two searches, and an empty string none.
        return wanted ? (await search(wanted)).filter(({ stkcode }) => stkcode === wanted) : [];
      }),
    );
    return found.flat();
  }

  dispose(): void {
    // Listening ends first, so that nothing the accounts do while closing can reach followAccount.
    this.following.dispose();
    this.trade.dispose();
    this.accounts.dispose();
  }
}
