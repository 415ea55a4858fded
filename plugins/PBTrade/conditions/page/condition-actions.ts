/*
 * Offers the commands on the firm's condition orders, and asks unprompted about two findings:
 * orders that somebody else has just placed as well, and orders that run again after a stop. A
 * chosen command picks the rows that it fits, copies them, asks, and sends them through
 * `changeConditions`, which also tells the outcome. The two listeners are registered when the
 * module loads and end in `changeConditions` too, so results are told in one way.
 */
import { askReader, type ListAction, type RowOutcome, systemClock, type TradeRow } from '@ob/trade';
import { confirm, ExportPopup, ShowMessageBox, toast } from '@ob/ui';
import { tradeCacheStore } from '../../data/page/trade-data';
import { namedFew } from '../../rules/page/named-few';
import { ConditionChanges } from '../common/condition-changes';
import { canDelete, conditionTerms, fits, templateColumns, templateRow } from '../common/condition-list';
import type { ConditionCommand } from '../common/condition-requests';
import { conditionDesk, twinConditions } from './condition-desk';
import { openConditionEditor } from './condition-editor';

// What can be done with the firm's condition orders.

const words: Readonly<Record<ConditionCommand, string>> = { active: '启动', stop: '停止', delete: '删除' };

const changes = new ConditionChanges({
  ...{ ...conditionDesk, cache: tradeCacheStore },
  orders: () => tradeCacheStore.getConditionOrder(),
});
export const ordersOf = (rows: readonly TradeRow[]): TradeRow[] => changes.ordersOf(rows);

/** As they are shown with a question: records change in place, and may be others by the time of its answer. */
export const shownNow = (orders: readonly TradeRow[]): TradeRow[] => orders.map((order) => ({ ...order }));

/** What was refused, was held back as it isn't any more what was `shown`, or isn't known, is told together. */
export async function changeConditions(
  command: ConditionCommand,
  shown: readonly TradeRow[],
): Promise<readonly RowOutcome[]> {
  const outcomes = await changes.send(command, shown);
  const word = words[command];
  const counted = (state: RowOutcome['state']) => outcomes.filter((outcome) => outcome.state === state);
  const [done, refused, unknown] = [counted('done'), counted('refused'), counted('unknown')];
  const kept = counted('kept');
  // When everything is done a toast is enough, and without any outcome nothing is said. A single
  // one that was refused, unknown or kept brings the box.
  if (!refused.length && !unknown.length && !kept.length) {
    if (done.length) toast({ type: 'success', content: `已${word}${done.length}条条件单` });
    return outcomes;
  }
  // A hundred orders refused for the same reason give it once, and at most five different reasons
  // are named.
  const reasonsOf = (some: readonly RowOutcome[]) =>
    [...new Set(some.map(({ reason }) => reason))].slice(0, 5).join('；');
  // A count of 0 leaves the number 0 in this list, which `filter(Boolean)` drops: 3 done and 2
  // kept give two lines.
  const told = [
    done.length && `成功${done.length}条`,
    refused.length && `失败${refused.length}条：${reasonsOf(refused)}`,
    kept.length && `未发送${kept.length}条：${reasonsOf(kept)}`,
    unknown.length && `结果未知${unknown.length}条，请以列表中的状态为准`,
  ];
  ShowMessageBox(`${word}条件单`, told.filter(Boolean).join('\n'));
  return outcomes;
}

// Twins that `canDelete` turns down get a lasting warning, and the question is about the others
// alone.
twinConditions.onFound(async (all) => {
  const found = all.filter(canDelete);
  const fired = all.filter((order) => !found.includes(order));
  const text = `${fired.length}条条件单（${namedFew(fired)}）与他人刚刚下达的相同，且已触发，请核对指令是否重复`;
  if (fired.length) toast({ type: 'warning', content: text, duration: 0 });
  if (!found.length) return;
  const message = `${found.length}条条件单（${namedFew(found)}）与他人刚刚下达的相同，条件满足时会各触发一次。是否删除本窗口重复下达的${found.length}条？`;
  const ask = () => confirm({ title: '重复提示', message, confirmText: '删除重复的' });
  // it comes by itself: an Enter of that moment was meant for something else
  if (!(await askReader(ask, systemClock))) return;
  // While the question stood, the other user may have taken his order back, so `among` sifts the
  // found ones again. Without that, the last order left of a pair could be deleted.
  const twins = shownNow(twinConditions.among(found));
  if (twins.length) await changeConditions('delete', twins);
});

changes.onRestarted(async (found) => {
  const message = `${found.length}条条件单（${namedFew(found)}）停止后又在运行：此前结果未知的启动可能刚刚生效，或由他人启动。是否再次停止？`;
  const ask = () => confirm({ title: '条件单又在运行', message, confirmText: '停止' });
  // The records are looked up after the answer, so the stop is sent for their state of that
  // moment.
  if (await askReader(ask, systemClock)) await changeConditions('stop', shownNow(ordersOf(found)));
});

const changing = (command: ConditionCommand): ListAction => ({
  ...{ id: `${command}Condition`, action: command, caption: words[command], takesCurrent: true, isCounted: true },
  log: [`[ConditionOrder.${command}]`, `[条件单-${words[command]}]`],
  async run(rows) {
    const word = words[command];
    // Copied before the question: what isn't any more what the user saw is held back later, and a
    // record that changes in place would hide the difference.
    const fitting = shownNow(ordersOf(rows).filter(fits[command]));
    if (!fitting.length) {
      // who expects a question presses Enter, and would take it away unread
      const message = rows.length ? `所选条件单的当前状态不能${word}` : `请选择要${word}的条件单`;
      void confirm({ message, cancelText: '' });
      return undefined;
    }
    // Of 5 chosen rows with 3 that fit, 2 are left, and the question mentions them.
    const left = rows.length - fitting.length;
    const termsOf = (order: TradeRow) => conditionTerms(tradeCacheStore, order);
    const named = namedFew(fitting, command === 'active' ? termsOf : undefined);
    const message = `确定${word}${fitting.length}条条件单（${named}）？${left ? `另有${left}条的当前状态不能${word}。` : ''}`;
    if (!(await confirm({ title: `${word}条件单`, message }))) return undefined;
    const outcomes = await changeConditions(command, fitting);
    // Matched by `kid`, as copies were sent and not the rows given to `run`. Rows that were
    // refused, unknown or kept are not handed back.
    const done = new Set(outcomes.filter(({ state }) => state === 'done').map(({ row }) => row['kid']));
    return rows.filter(({ kid }) => done.has(kid));
  },
});

export const conditionActions: readonly ListAction[] = [
  {
    ...{ id: 'createCondition', action: 'create', caption: '新建条件单' },
    log: ['[ConditionOrder.create]', '[条件单-新建]'],
    async run() {
      openConditionEditor();
      return undefined;
    },
  },
  ...[changing('active'), changing('stop'), changing('delete')],
  {
    ...{ id: 'exportTemplate', action: 'exportTemplate', caption: '导出为模板', isCounted: true },
    ...{ tip: '所选条件单按导入模板的格式导出，可修改后再导入' },
    log: ['[ConditionOrder.exportTemplate]', '[条件单-导出为模板]'],
    async run(rows) {
      const data = ordersOf(rows).map(templateRow);
      if (data.length) ExportPopup.show({ files: [{ fileName: '条件单导入模板', columns: templateColumns, data }] });
      else ShowMessageBox('提示', '请选择要导出的条件单');
      return undefined;
    },
  },
];
