import { host } from '@ob/renderer';
import type { Level2Login, Level2Source } from '@ob/trade';
import { type Disposable, marketType, quoteSource, systemClock, toDisposable } from '@ob/trade';
import { reaction } from 'mobx';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { type BookSource, type WatchQuote, watchBook } from '../common/follow-book';
import { bookScreens, panelSettings } from '../common/panel-settings';
import { amaL2QuoteSub, isOpeningAuction, l2QuoteSub, level2AmaLogin, level2Login } from './level2';

// Where order forms can have their prices from, besides the ordinary quotes.

interface PriceSource extends BookSource {
  readonly login: Level2Login;
}

const sources: Readonly<Record<string, PriceSource>> = {
  [quoteSource.lv2]: {
    ...{ hub: amaL2QuoteSub, login: level2AmaLogin, clock: systemClock },
    ...{ request: () => ({ type: 'snapshot' }), isSilent: isOpeningAuction },
  },
  [quoteSource.lv2Plus]: {
    ...{ hub: l2QuoteSub, login: level2Login, clock: systemClock },
    request: (market) => ({ type: 'order', sourceType: sourceOf(market) }),
    isSilent: (market) => isOpeningAuction(market) && sourceOf(market) === 'ama',
  },
};

/** Where the books of a market come from, as the user has set it for the panels. */
function sourceOf(market: string): Level2Source {
  const { plus } = bookScreens;
  const { szL2Source, shL2Source } = panelSettings(host.prefs.getPref(plus.preference), plus);
  return market === marketType.sz ? szL2Source : shL2Source;
}

/** Follows the quotes of the source that the user has chosen; another choice holds at once. */
export function followSource(chosen: () => string, ordinary: WatchQuote<ChosenSecurity>): WatchQuote<ChosenSecurity> {
  return (stock, onQuote, onFault) => {
    let following: Disposable | undefined;
    const follow = (name: string, before?: string) => {
      following?.dispose();
      // the price that stands there is the other source's
      if (before !== undefined) onFault('等待行情');
      const source = sources[name];
      following = (source ? watchBook(source, ordinary) : ordinary)(stock, onQuote, onFault);
    };
    const stop = reaction(chosen, follow, { fireImmediately: true });
    return toDisposable(() => {
      stop();
      following?.dispose();
    });
  };
}

/** Why the user can't have his prices from there; '' when he is logged in. */
export async function enterSource(name: string): Promise<string> {
  const login = sources[name]?.login;
  if (!login || login.hasLogin || (await login.login(1))) return '';
  return login.errmsg || '登录失败';
}
