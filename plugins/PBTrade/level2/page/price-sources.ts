import { type Disposable, quoteSource, systemClock, toDisposable } from '@ob/trade';
import { reaction } from 'mobx';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { type BookSource, type WatchQuote, watchBook } from '../common/follow-book';
import type { Level2Login } from '../common/types';
import { plusWall } from './book-walls';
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
    request: (market) => ({ type: 'order', sourceType: plusWall().sourceOf(market) }),
    isSilent: (market) => plusWall().sourceOf(market) === 'ama' && isOpeningAuction(market),
  },
};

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
