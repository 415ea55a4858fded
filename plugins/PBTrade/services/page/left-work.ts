import { host } from '@ob/renderer';
import { countSending, type Disposable, DisposableStore, placesOfSent, systemClock, textOf } from '@ob/trade';
import { countWaiting } from '../../confirm-popups/common/send-order';
import { keepToday, keptToday } from '../../data/page/kept-today';
import { tellTrouble } from '../../data/page/tell-trouble';
import { splitRunner } from '../../options/page/option-desk';

// What goes out one after the other goes with its page. Whoever comes back after a reload or a crash is told: the lists show
// him what went out, and not what didn't.

const KEY = 'Trade::LeftWork';
/** In ms. */
const LOOKS_EVERY = 200;
/** In ms. Another terminal of his tells him of it when he logs in there, and forgets it. */
const KEPT_EVERY = 2000;

const running = (): string =>
  [splitRunner.taskSize && '期权拆单', countWaiting() && '批量下单', countSending() && '表格导入']
    .filter(Boolean)
    .join('、');

/** Where he sees what went out. */
const places = (): string => {
  const orders = splitRunner.taskSize || countWaiting() ? ['今日指令'] : [];
  return [...new Set([...orders, ...placesOfSent()])].join('、');
};

export function followLeftWork(): Disposable {
  const owned = new DisposableStore();
  let kept: string | undefined;
  let keptAt = 0;
  const keep = () => {
    const now = running();
    const isForgotten = now !== '' && systemClock.passed() - keptAt >= KEPT_EVERY;
    // nothing until what the last page has left was told
    if (kept === undefined || (kept === now && !isForgotten)) return;
    kept = now;
    keptAt = systemClock.passed();
    keepToday(KEY, { work: now, places: places() });
  };
  async function takeOver(): Promise<void> {
    if (!host.loginInfo.getTradeLoginId()) return;
    await host.privateStorage.wait();
    if (kept !== undefined) return;
    const left = keptToday(KEY);
    kept = '';
    host.privateStorage.removeItem(KEY);
    if (!left?.['work']) return;
    // another terminal of his may be at it: who orders the rest here has it twice
    const rest = '其余不会再发送（本机其他终端正在发送的除外）';
    tellTrouble(`${left['work']}在窗口关闭或重新加载时尚未发送完毕，${rest}，请核对${textOf(left['places'])}`);
  }
  owned.add(host.loginInfo.onTradeLoginChange(() => void takeOver()));
  owned.add(systemClock.every(LOOKS_EVERY, keep));
  // what was ended with its user's consent isn't news to him
  owned.add(
    host.wayOut.ending(() => {
      keep();
      return true;
    }),
  );
  void takeOver();
  return owned;
}
