import { CacheStore, firmClock, firmToday, host } from '@ob/renderer';
import { type Disposable, followDayLists, isTradeDay, type Renew, systemClock, toDisposable } from '@ob/trade';
import { tellTrouble } from './tell-trouble';
import { tradeRequestService } from './trade-requests';

const securities: readonly Renew[] = [() => CacheStore.beginDay(), () => CacheStore.renewSecurities()];

/**
 * What is read anew each morning, in this order: terminals stay on overnight, and users log in before the firm has published
 * what holds today. Whoever keeps something that another day changes adds how that is read. It rejects when it should be tried again.
 */
export const dayLists = new Set<Renew>([async () => tradeRequestService.forgetETFDetails(), ...securities]);

/** For who is there for a while. */
export function onDay(renew: () => unknown): Disposable {
  const one = async () => void (await renew());
  dayLists.add(one);
  return toDisposable(() => dayLists.delete(one));
}

export const followDays = (): Disposable =>
  followDayLists({
    ...{ clock: systemClock, now: () => firmClock.now(), lists: dayLists },
    // at weekends there is nothing new, and the firm's systems may rest
    isWanted: () => Boolean(host.loginInfo.getTradeLoginId()) && isTradeDay(CacheStore.data.tradeCalendar, firmToday()),
    tellOld(left) {
      if (!left.some((one) => securities.includes(one))) return;
      tellTrouble(
        '今日的证券信息尚未全部取得，涨跌停价、数量限制和应计利息等可能仍是上一交易日的。正在继续获取，下单前请核对。',
      );
    },
  });
