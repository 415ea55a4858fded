import { host, recordLoads } from '@ob/renderer';
import { type Disposable, DisposableStore, systemClock } from '@ob/trade';
import { keepingSoon } from '../../data/common/kept-orders';
import { keepToday, keptToday } from '../../data/page/kept-today';
import { tellTrouble } from '../../data/page/tell-trouble';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { Unanswered } from '../../rules/common/unsettled';
import { orderAdapter } from '../../rules/page/order-rules';

// What was passed or ordered for others, and has no answer, is asked about before it goes out again: also by the next page, as
// after a new login. The firm may have been slow, and a part that is ordered twice is bought twice.

const KEY = 'Trade::UnansweredApprovals';
/** What was answered since is forgotten. In ms. */
const KEPT_EVERY = 2000;
const { unsettled } = orderAdapter;

export function keepAnswers(): Disposable {
  const owned = new DisposableStore();
  /** As it is stored; nothing until what was there is taken over. */
  let kept: string | undefined;
  const keep = () => {
    const sent = unsettled.unanswered();
    const text = JSON.stringify(sent);
    if (kept === undefined || kept === text) return;
    kept = text;
    keepToday(KEY, { sent });
  };
  async function takeOver(): Promise<void> {
    if (!host.loginInfo.getTradeLoginId()) return;
    await host.privateStorage.wait();
    const before = (keptToday(KEY)?.['sent'] ?? []) as Unanswered;
    kept ??= JSON.stringify(before);
    unsettled.restore(before);
    if (!before.length) return;
    if (recordLoads?.isCurrent) return tellOf(before);
    // the last of them get here after the word that they are complete
    const loading = owned.add(
      recordLoads!.onTold(() => {
        loading.dispose();
        tellOf(before);
      }),
    );
  }
  owned.add(host.loginInfo.onTradeLoginChange(() => void takeOver()));
  owned.add(
    host.wayOut.guard(() => {
      keep();
      return true;
    }),
  );
  owned.add(unsettled.onSending(keepingSoon(systemClock, keep)));
  owned.add(systemClock.every(KEPT_EVERY, keep));
  void takeOver();
  return owned;
}

/** The records are complete, and don't show it: no service goes on with it by itself. */
function tellOf(before: Unanswered): void {
  const rows = before.map(([kid]) => tradeCacheStore.getInstr(kid)).filter((row) => row && unsettled.holds(row));
  if (rows.length)
    tellTrouble(`${rows.length}条指令在上次登录时已发送处理，尚未见结果，不会自动重发。请核对后在指令管理中处理。`);
}
