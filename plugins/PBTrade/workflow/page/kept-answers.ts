import { host, recordLoads } from '@ob/renderer';
import { type Disposable, DisposableStore, systemClock, type TradeRow } from '@ob/trade';
import { keepingSoon } from '../../data/common/kept-orders';
import { keepToday, keptToday } from '../../data/page/kept-today';
import { tellTrouble } from '../../data/page/tell-trouble';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { Unanswered, Unsettled } from '../../rules/common/unsettled';
import { orderAdapter, orderRulesRegistry } from '../../rules/page/order-rules';
import { isResting, unansweredCancels } from './cancel-instructions';

// What was passed or ordered for others, and has no answer, is asked about before it goes out again: also by the next page, as
// after a new login. The firm may have been slow, and a part that is ordered twice is bought twice. What was to be taken back may be
// in the market still, and nobody else says so there.

/** What was answered since is forgotten. In ms. */
const KEPT_EVERY = 2000;

interface Kept {
  readonly key: string;
  readonly unsettled: Unsettled;
  /** Of instructions, or orders, whose records are complete, and don't show it. */
  tell(rows: readonly TradeRow[]): string;
}

const approvals: Kept = {
  key: 'Trade::UnansweredApprovals',
  unsettled: orderAdapter.unsettled,
  // no service goes on with it by itself
  tell: ({ length }) =>
    length ? `${length}条指令在上次登录时已发送处理，尚未见结果，不会自动重发。请核对后在指令管理中处理。` : '',
};

const cancels: Kept = {
  key: 'Trade::UnansweredCancels',
  unsettled: unansweredCancels,
  tell(datas) {
    // he is told once
    unansweredCancels.answered(datas.map((row) => ({ row, state: 'refused', reason: '' })));
    const orders = datas.filter(({ kid }) => tradeCacheStore.getOrder(kid));
    const instrs = datas.filter((row) => !orders.includes(row));
    const left = [
      [orderRulesRegistry.instr.common.calcCancelData({ datas: instrs }).filterData.length, '条指令'],
      [orders.filter(isResting).length, '笔委托'],
    ];
    const what = left.flatMap(([count, unit]) => (count ? `${count}${unit}` : [])).join('、');
    return what && `${what}在上次登录时已发送撤单，尚未见结果，可能仍在市场。请核对，需要时再次撤单。`;
  },
};

export function keepAnswers(): Disposable {
  const owned = new DisposableStore();
  for (const one of [approvals, cancels]) owned.add(keep(one));
  return owned;
}

function keep({ key, unsettled, tell }: Kept): Disposable {
  const owned = new DisposableStore();
  /** As it is stored; nothing until what was there is taken over. */
  let kept: string | undefined;
  const keepNow = () => {
    const sent = unsettled.unanswered();
    const text = JSON.stringify(sent);
    if (kept === undefined || kept === text) return;
    kept = text;
    keepToday(key, { sent });
  };
  const tellOf = (before: Unanswered) => {
    const recordOf = (kid: string) => tradeCacheStore.getInstr(kid) ?? tradeCacheStore.getOrder(kid);
    const rows = before.map(([kid]) => recordOf(kid)).filter((row) => row !== undefined);
    const text = tell(rows.filter((row) => unsettled.holds(row)));
    if (text) tellTrouble(text);
  };
  async function takeOver(): Promise<void> {
    if (!host.loginInfo.getTradeLoginId()) return;
    await host.privateStorage.wait();
    const before = (keptToday(key)?.['sent'] ?? []) as Unanswered;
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
    host.wayOut.ending(() => {
      keepNow();
      return true;
    }),
  );
  owned.add(unsettled.onSending(keepingSoon(systemClock, keepNow)));
  owned.add(systemClock.every(KEPT_EVERY, keepNow));
  void takeOver();
  return owned;
}
