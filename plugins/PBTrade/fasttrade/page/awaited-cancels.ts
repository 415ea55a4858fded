import { host } from '@ob/renderer';
import { type Disposable, DisposableStore, numberOf } from '@ob/trade';
import { keepToday, keptToday } from '../../data/page/kept-today';
import { tellTrouble } from '../../data/page/tell-trouble';

// A cancel of all takes back what comes after it, for as long as its user stays. He was told so: when he logs in anew he hears
// that nobody does it any more, and decides himself.

const KEY = 'Trade::AwaitedCancels::';
const kept = new Map<string, number>();

/** So many orders are still to be taken back when they come. */
export function keepAwaited(screen: string, count: number): void {
  if (count === (kept.get(screen) ?? 0)) return;
  kept.set(screen, count);
  if (count) keepToday(KEY + screen, { count });
  else host.privateStorage.removeItem(KEY + screen);
}

export function tellOfAwaited(): Disposable {
  const tell = async () => {
    if (!host.loginInfo.getTradeLoginId()) return;
    await host.privateStorage.wait();
    let left = 0;
    for (const key of host.privateStorage.keys().filter((key) => key.startsWith(KEY))) {
      left += numberOf(keptToday(key)?.['count'] ?? 0);
      host.privateStorage.removeItem(key);
    }
    kept.clear();
    if (left) tellTrouble(`上次登录全撤时有${left}笔委托尚未到达，到达后不再自动撤单，请核对并再次撤单。`);
  };
  const owned = new DisposableStore();
  owned.add(host.loginInfo.onTradeLoginChange(() => void tell()));
  void tell();
  return owned;
}
