/*
 * Builds the list of condition orders, kept current from the cache, and the tabs below it with the
 * instructions and other records that came of them. A row leads to one of two popups: the
 * instruction that the order has triggered, or the editor while the order can still be changed.
 * Both the row and its buttons look the order up again through ordersOf before acting, so that
 * they go by its present state.
 */
import { PBDicts as F, type LiveRecords, liveSource, numberOf, storeEvent, type TradeRow, textOf } from '@ob/trade';
import { Icon, ListPanel, newList, Popup } from '@ob/ui';
import { useEffect, useState } from 'react';
import { conditionLoads, tradeCacheStore } from '../../data/page/trade-data';
import { narrowed } from '../../lists/common/narrowed';
import { createCatalog } from '../../lists/page/filter-host';
import { cacheRecords, rowHost, tradePage } from '../../lists/page/list-host';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayLists, dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { cancelAs, chaseAs, makeUpInstructions, stopChases } from '../../workflow/page/list-actions';
import { conditionOrderList, isEditable, isPlacedByCondition } from '../common/condition-list';
import { conditionActions, ordersOf } from './condition-actions';
import { openConditionEditor } from './condition-editor';

// The firm's condition orders, and below them what has come of them.

const records = cacheRecords(() => tradeCacheStore.getConditionOrder(), storeEvent.CalcConditionOrderChange);
/** They are asked for apart from the day's other records, and may be missing alone. */
export const conditionRecords: LiveRecords = {
  ...records,
  // A note on the records themselves comes first; the one on loading the condition orders shows
  // only when there is none.
  note: () => records.note?.() || conditionLoads.note,
  onNote(listener) {
    // Two subscriptions are handed out as one, and disposing has to end both. The first may not
    // exist, as onNote is optional in LiveRecords, hence the optional calls.
    const [ofAll, own] = [records.onNote?.(listener), conditionLoads.onNote(listener)];
    return {
      dispose() {
        ofAll?.dispose();
        own.dispose();
      },
    };
  },
};

/**
 * Gives 0 for a missing or unreadable number, which the code below takes as: nothing has been
 * triggered yet.
 */
const instrOf = (order: TradeRow) => numberOf(order[F.FN_CO_INSTR_SNO]) || 0;

export const conditionPage = () =>
  tradePage('condition_order.orders', () =>
    conditionOrderList({
      ...{ ...rowHost, cache: tradeCacheStore, source: liveSource(conditionRecords), actions: conditionActions },
      operation: (order) => <Operation order={order} />,
      open(row) {
        const [order] = ordersOf([row]);
        if (!order) return;
        // The instruction is asked for first, so an order that has triggered one is never edited
        // from here. With number 57 the instruction opens; with 0 an editable order opens in the
        // editor, and any other does nothing.
        if (instrOf(order)) openInstruction(order);
        else if (isEditable(order)) openConditionEditor(order);
      },
    }),
  );

/**
 * Draws the buttons of one row. With a tabIndex of -1 they are left out of the Tab order, so that
 * tabbing doesn't stop at every row.
 */
function Operation({ order }: { order: TradeRow }) {
  const tool = (name: 'edit' | 'search', title: string, run: (order: TradeRow) => void) => (
    <button
      type="button"
      className="tm-icon-button"
      title={title}
      tabIndex={-1}
      onClick={() => {
        // Looked up again on the click, as the order may have changed or gone since the row was
        // drawn. If it is gone, nothing opens.
        const [now] = ordersOf([order]);
        if (now) run(now);
      }}
    >
      <Icon name={name} size={14} />
    </button>
  );
  // Falls back to the order as handed in when the lookup finds none, so the row can still be
  // drawn.
  const [now = order] = ordersOf([order]);
  return (
    <span className="condition-tools">
      {isEditable(now) && tool('edit', '修改条件单', openConditionEditor)}
      {instrOf(now) > 0 && tool('search', '查看触发的指令', openInstruction)}
    </span>
  );
}

const actions = [cancelAs('conditionOrderCancel'), chaseAs('stockAdditionOrder'), stopChases, makeUpInstructions];

/** What the firm placed when its condition was met. */
function openInstruction(order: TradeRow): void {
  Popup.show({
    ...{ title: `条件单${textOf(order[F.FN_CO_STRATEGY_SNO])}触发的指令`, modal: true, buttons: ['关闭'] },
    ...{ className: 'condition-instruction', style: { width: 1180 }, content: <Instruction order={order} /> },
    onBtnClick: () => true,
  });
}

function Instruction({ order }: { order: TradeRow }) {
  // The initialiser of useState runs once per mounted popup, so rendering again keeps the same
  // list with its state. The filter lets through only rows with this order's instruction number;
  // both callers open the popup only when that number isn't 0.
  const [page] = useState(() => {
    const isMeant = (row: TradeRow) => numberOf(row[F.FN_INSTRSNO]) === instrOf(order);
    const list = narrowed(dayLists.instructions(actions), 'conditionOrderInstrDetailGrid', isMeant);
    return newList(list, createCatalog({ tabIndex: list.name }));
  });
  // The page is created here and belongs to this component. As it never changes, the cleanup runs
  // when the popup's content unmounts.
  useEffect(() => () => page.dispose(), [page]);
  return (
    <div className="triggered-instruction">
      <ListPanel page={page} />
    </div>
  );
}

/**
 * Only the day's tabs are narrowed to what conditions have placed; holdings and messages are added
 * without that filter. The actions are the same as in the instruction popup.
 */
const tabs: readonly DayTab[] = [
  ...dayTabsOf('condition_order', isPlacedByCondition, { actions }),
  { id: 'InstrHoldQry', label: '持仓', content: (toolbar) => <HoldingTabs toolbar={toolbar} /> },
  messageTab('MsgQry'),
];

export const ConditionLists = ({ isShown }: { isShown: boolean }) => <DayTabs tabs={tabs} isShown={isShown} />;
