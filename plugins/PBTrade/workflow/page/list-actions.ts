import { User } from '@ob/renderer';
import type { ListAction, ListDescription } from '@ob/trade';
import { confirm, followOutcomes, tellOutcomes } from '@ob/ui';
import type { PopupKey } from '../../confirm-popups/common/popup-keys';
import { tradeCacheStore } from '../../data/page/trade-data';
import { shortcutOf } from '../../data/page/user';
import { namedFew } from '../../rules/page/named-few';
import { orderRulesRegistry } from '../../rules/page/order-rules';
import { orderedAgainTips } from '../common/cancel';
import { askedCancels, cancelWithConfirm, stopChasesWithConfirm, tellWhatGoesOn } from './cancel-instructions';
import { chaseWithConfirm } from './chase-instructions';
import { makeUpWithConfirm } from './issue-orders';

// What can be done with the rows of today's lists: `TodayLists` shows a button for each.

export const mayPlace = () => User.posts().isFirstPoint || User.posts().isOA;

export const cancelInstructions: ListAction = {
  ...{ id: 'cancelInstrStock', action: 'cancel-order', caption: '撤单' },
  log: ['[InstrStockQry.cancelInstrStock]', '[今日指令-撤单]'],
  key: () => shortcutOf('cancell_order'),
  ...{ isShown: () => User.posts().isFirstPoint, takesCurrent: true },
  run: (datas, _source, isAsked) => cancelWithConfirm(datas, undefined, isAsked),
};

export const chaseInstructions: ListAction = {
  ...{ id: 'additionalOrder', action: 'add-order', caption: '追单' },
  log: ['[InstrStockQry.additionalOrder]', '[今日指令-追单]'],
  key: () => shortcutOf('add_order'),
  ...{ isShown: () => User.posts().isFirstPoint, takesCurrent: true },
  run: (datas) => chaseWithConfirm(datas),
};

export const stopChases: ListAction = {
  ...{ id: 'stopAdditionalOrder', action: 'stop-add-order', caption: '停止追单' },
  log: ['[InstrStockQry.stopAddition]', '[今日指令-停止追单]'],
  key: () => shortcutOf('stop_add_order'),
  ...{ isShown: () => User.posts().isFirstPoint, takesCurrent: true },
  run: (datas, _source, isAsked) => stopChasesWithConfirm(datas, isAsked),
};

export const makeUpInstructions: ListAction = {
  ...{ id: 'issueOrders', action: 'issue-orders', caption: '补单' },
  log: ['[InstrStockQry.issueOrders]', '[今日指令-补单]'],
  tip: '将未全部成交的已结束的指令（剔除已补单的指令），以未完成数量进行补单指令下达。',
  isShown: () => User.posts().isFirstPoint,
  run: (datas) => makeUpWithConfirm(datas),
};

interface CancelAction extends ListAction {
  readonly entry?: PopupKey;
}

/** Each business has switches of its own for what its user is asked. */
export const cancelAs = (entry: PopupKey): CancelAction => ({
  ...{ ...cancelInstructions, entry },
  run: (datas, _source, isAsked) => cancelWithConfirm(datas, entry, isAsked),
});
export const chaseAs = (entry: PopupKey): ListAction => ({
  ...chaseInstructions,
  run: (datas) => chaseWithConfirm(datas, entry),
});

/** The action as a list has it. */
export const actionIn = ({ actions = [] }: Pick<ListDescription, 'actions'>, action: ListAction): ListAction =>
  actions.find(({ id }) => id === action.id) ?? action;

/** The question that a list asks before it cancels, where its business has one of its own. */
export function cancellingIn(list: Pick<ListDescription, 'actions'>): PopupKey | undefined {
  const cancel: CancelAction = actionIn(list, cancelInstructions);
  return cancel.entry;
}

/** For those who place instructions. */
export const instructionActions: readonly ListAction[] = [
  cancelInstructions,
  chaseInstructions,
  stopChases,
  makeUpInstructions,
];

/** Orders whose cancel is under way. */
const takenBack = new Set<unknown>();

/** For those who carry instructions out. */
export const orderActions: readonly ListAction[] = [
  {
    ...{ id: 'cancelInstrStock', action: 'cancel-order', caption: '撤单' },
    log: ['[OrderQueryPanel.cancelInstrStock]', '[委托-撤单]'],
    isShown: () => User.posts().isDealer,
    async run(datas) {
      if (!datas.length) {
        // who expects a question presses Enter, and would take it away unread
        void confirm({ message: '没有选中可撤单的记录', cancelText: '' });
        return undefined;
      }
      // the same once more, while the firm is slow, would be refused and look like a failure
      const orders = datas.filter(({ kid }) => !takenBack.has(kid));
      tellWhatGoesOn(orders);
      const question = `是否对所选的${orders.length}条委托明细进行撤单？${namedFew(orders)}`;
      const tips = orderedAgainTips(orders, (kid) => tradeCacheStore.getInstr(kid));
      const message = [question, tips].filter(Boolean).join('。');
      if (!orders.length || !(await confirm({ title: '委托撤单', message }))) return [];
      for (const { kid } of orders) takenBack.add(kid);
      const outcomes = orderRulesRegistry.instr.common.cancelStockOrder({ datas: orders }).finally(() => {
        for (const { kid } of orders) takenBack.delete(kid);
      });
      askedCancels.follow(orders, outcomes);
      followOutcomes('撤单', orders.length, outcomes);
      return tellOutcomes('撤单', await outcomes);
    },
  },
];
