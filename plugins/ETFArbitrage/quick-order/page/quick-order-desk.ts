import { CacheStore, localRecords } from '@ob/renderer';
import {
  accountNameOf,
  balanceForBuying,
  DisposableStore,
  isBondStkType,
  isBuyBackStkType,
  isFundStkType,
  isHKMarket,
  marketType,
  numberOf,
  type Stock,
  SYS_PARAMS,
  systemClock,
  textOf,
  throttle,
  toDisposable,
} from '@ob/trade';
import { reaction } from 'mobx';
import { balanceOf, balances } from '../../lists/page/list-host';
import {
  ask,
  askWithoutLive,
  etfChannel,
  etfPanelStore,
  etfProfits,
  etfStore,
  getHKExchangeRate,
  quoteWatch,
  viewApi,
} from '../../page/stores';
import { type ChosenStock, QuickOrderStore } from '../common/quick-order';

// The quick order of the window, and what it follows there: the panel in front, prices, money and holdings.

export const quickOrder = new QuickOrderStore({
  ask,
  account: (projectid) => CacheStore.asset(projectid),
  money(projectid, market) {
    const account = CacheStore.asset(projectid);
    return account && balanceOf(projectid)?.[balanceForBuying(account, market)];
  },
  stock: (market, stkcode) => chosenStock({ market, stkcode }),
  creationUnit: (market, stkcode) => numberOf(etfStore.getETFBaseInfo(market, stkcode)?.tradeunit) || 0,
  yuanFor: (market) => (isHKMarket(market) ? getHKExchangeRate(market).sale : 1),
  isRegistration: () => CacheStore.isOn(SYS_PARAMS.ZCZ),
  setting: (name) => etfStore.getTradeSetting()[name],
  doTrade: etfChannel.doTrade,
});

/** With all that is known of it. */
export const chosenStock = ({ market, stkcode }: { market: string; stkcode: string }): ChosenStock | undefined =>
  CacheStore.stock(market, stkcode) as (Stock & ChosenStock) | undefined;

/** Funds over the counter have prices of their own. */
export const searchStocks = (text: string) =>
  CacheStore.searchStocks(text, { limit: 50, filter: ({ market }) => market !== marketType.CW });

export function quantityUnit(stock: ChosenStock | undefined): string {
  if (!stock) return '股';
  if (isBondStkType(stock.stktype, stock.stkcode) || isBuyBackStkType(stock.stktype)) return '张';
  return isFundStkType(stock.stktype) ? '份' : '股';
}

/** Of the profit that is shown for the ETF in front. '' for none. */
export const profitSno = (): string => textOf(etfProfits.of(etfPanelStore.currentBaseInfo?.ofstkid)?.sno);

export function accountName(): string {
  const { projectid } = etfPanelStore.currentETF ?? {};
  const account = projectid ? CacheStore.asset(projectid) : undefined;
  return account ? accountNameOf(account) : '';
}

/** Milliseconds between two questions to the counter: while the user fills in the form, and while trades come. */
const [TYPING, TRADING] = [1000, 3000];

/** For as long as the form is there. */
export function followWindow(): DisposableStore {
  const following = new DisposableStore();
  let isSeen = true;
  const query = () => {
    if (isSeen) void quickOrder.refreshData();
  };
  const refresh = throttle(query, systemClock, TYPING);
  const see = (isSeenNow: boolean) => {
    isSeen = isSeenNow;
    balances.see(isSeen);
    refresh();
  };
  const own = (end: () => void) => following.add(toDisposable(end));
  own(
    reaction(
      () => {
        const [panel, etf] = [etfPanelStore.currentETF, etfPanelStore.currentBaseInfo];
        return {
          ...{ projectid: panel?.projectid, count: panel?.settings.count ?? '1' },
          ...{ etfcode: etf?.etfcode0 ?? '', market: etf?.market ?? '' },
        };
      },
      (panel) => {
        quickOrder.initData(panel);
        refresh();
      },
      { fireImmediately: true, equals: (one, other) => JSON.stringify(one) === JSON.stringify(other) },
    ),
  );
  let watching = new DisposableStore();
  own(() => watching.dispose());
  own(
    reaction(
      () => quickOrder.stock,
      (stock) => {
        watching.dispose();
        watching = new DisposableStore();
        refresh();
        if (!stock) return;
        watching.add(
          quoteWatch.follow(
            stock,
            (quote) => quickOrder.onQuote(quote),
            (fault) => quickOrder.onQuoteFault(fault),
          ),
        );
        void askWithoutLive(stock);
      },
      { fireImmediately: true },
    ),
  );
  // the counter reckons by the price
  own(reaction(() => quickOrder.price, refresh, { delay: 300 }));
  see(true);
  following.add(viewApi.onShow(() => see(true)));
  following.add(viewApi.onHide(() => see(false)));
  for (const event of [balances.onChange, balances.onNote, CacheStore.onHongKongRate])
    following.add(event(() => quickOrder.onFundsChange()));
  following.add(localRecords.onWritten('stkhold', throttle(query, systemClock, TRADING)));
  following.add(etfChannel.on('ETFDoOrderCallBack', refresh));
  return following;
}
