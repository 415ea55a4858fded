/*
 * Builds the board of record lists beside the order forms of one desk, and the way in which orders
 * are taken back from it. The lists are made once per mounted board and read the desk's account
 * when they are asked, so they follow a change of account. A double click on an order and the
 * cancel action take the same path: the confirmation first, then `cancel`, which withdraws whole
 * instructions and translates the result back into order rows. The panel chosen for holdings goes
 * into the preferences, where the panels look it up at each double click.
 */
import { host } from '@ob/renderer';
import {
  cancellableOrderStatuses,
  type ListAction,
  type ListDescription,
  PBDicts,
  processLog,
  type RowOutcome,
  SYNC_ACCT_DATAFILTER,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  confirm,
  ListTabs,
  newList,
  openInForm,
  Select,
  ShowMessageBox,
  tellOutcomes,
  toast,
  usePageCache,
} from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { accountMatches, accountOrders } from '../../fasttrade/common/fast-lists';
import { AccountList, accountHoldings } from '../../fasttrade/page/fast-lists';
import { canCancel } from '../../fasttrade/page/open-orders';
import { narrowed } from '../../lists/common/narrowed';
import { createCatalog } from '../../lists/page/filter-host';
import { listHost, matchesHost } from '../../lists/page/list-host';
import { SyncButton } from '../../lists/page/sync-button';
import { takeIntoForm } from '../../query-panels/page/holding-actions';
import { matches, orders } from '../../query-panels/page/query-tabs';
import { cancelAtOnce, cancelTips, isBeingCancelled } from '../../workflow/page/cancel-instructions';
import { confirmSimpleTradeAction } from '../../workflow/page/confirm-simple-trade';
import { asAtCounter, isOfCombination, othersOf } from '../common/simple-lists';
import { SIMPLE_TRADE, type SimpleDesk } from './simple-desk';

const instrKeyOf = (order: TradeRow) => textOf(order[PBDicts.FN_INSTRKID]);
const instrOf = (order: TradeRow) => tradeCacheStore.getInstr(instrKeyOf(order));

/**
 * The map is keyed by instruction, so several orders of one instruction give it once: orders of 7,
 * 7 and 8 give two rows. An order whose instruction isn't in the cache drops out.
 */
const instrsOf = (orders: readonly TradeRow[]): readonly TradeRow[] =>
  [...new Map(orders.map((row) => [instrKeyOf(row), instrOf(row)])).values()].filter((instr) => instr !== undefined);

/** Takes orders back, with the instructions that they belong to. */
async function cancel(chosen: readonly TradeRow[]): Promise<readonly TradeRow[]> {
  // A second request for an instruction that is still being withdrawn is left out here. The others
  // go on, and the user is told to wait only if none is left.
  const rows = chosen.filter((row) => !isBeingCancelled(instrKeyOf(row)));
  if (!rows.length) {
    toast({ type: 'info', content: '撤单处理中，请等待结果' });
    return [];
  }
  const outcomes = await cancelAtOnce(instrsOf(rows));
  // the user has changed his mind
  if (outcomes?.length === 0) return [];
  // Outcomes are about instructions while `rows` are orders, so an outcome's own id is compared
  // with the instruction id of each order.
  const tried = new Set(outcomes?.map(({ row }) => textOf(row[PBDicts.FN_KID])));
  const left = rows.filter((row) => !tried.has(instrKeyOf(row)));
  // Orders whose instruction got no outcome would otherwise vanish without a word. With orders of
  // 7 and 8 and an outcome for 7 alone, the order of 8 is told as refused. If `outcomes` is
  // undefined, that holds for all rows.
  const untried = left.map((row): RowOutcome => ({ row, state: 'refused', reason: '没有可撤的数量' }));
  const ended = tellOutcomes('撤单', [...(outcomes ?? []), ...untried]);
  const done = new Set(ended.map((instr) => textOf(instr[PBDicts.FN_KID])));
  // Translated back by instruction: two chosen orders of one ended instruction are both returned.
  return rows.filter((row) => done.has(instrKeyOf(row)));
}

const cancelOrders = (isCombine: boolean): ListAction => ({
  ...{ id: 'cancelSimpleOrder', action: 'cancel-order', caption: '撤单', takesCurrent: true },
  log: ['[SimpleQueryBoard]', '[委托-撤单]'],
  run(rows) {
    // A mixed selection is allowed: orders whose status can't be cancelled are passed over, and
    // only a selection without a single open one is turned down.
    const open = rows.filter((row) => cancellableOrderStatuses.has(textOf(row[PBDicts.FN_ORDERSTATUS])));
    if (!open.length) {
      // who expects a question presses Enter, and would take it away unread
      void confirm({ message: '没有选中可撤单的记录', cancelText: '' });
      return Promise.resolve(undefined);
    }
    const others = othersOf(open, tradeCacheStore.getOrder().values()).length;
    // With no other orders the first entry is 0, which `filter(Boolean)` removes below, so the
    // dialog shows no tip about zero orders.
    const tips = [others && `所属指令的另外${others}笔未成委托将一并撤回`, cancelTips(instrsOf(open))];
    // Settles when the user decides: with the result of `cancel` if he confirms, with an empty
    // list if he declines.
    return new Promise((resolve) => {
      confirmSimpleTradeAction({
        ...{ isCombine, type: '撤单', data: open.map(asAtCounter), tips: tips.filter(Boolean).join('；') },
        async allows(chosen) {
          // the firm would take those back, too
          const kept = othersOf(chosen, open).length;
          // Keeps the dialog from going on while an instruction is only partly ticked. If A and B
          // belong to one instruction and B is unticked, one order is left over and the answer is
          // false.
          if (kept) ShowMessageBox('提示', `未勾选的${kept}笔委托与勾选的属于同一指令，只能一并撤回`);
          return !kept;
        },
        onConfirm: (chosen) => resolve(cancel(chosen)),
        onDecline: () => resolve([]),
      });
    });
  },
});

/** The lists of one desk. They follow its account. */
function pagesOf(desk: SimpleDesk) {
  // `projectid` is a function, not a value, because the lists outlive a change of account.
  const own = { id: SIMPLE_TRADE, projectid: () => desk.account?.projectid };
  const pageOf = (list: ListDescription) => newList(list, createCatalog({ tabIndex: list.name }));
  const ordersOf = (isCombine: boolean): ListDescription => {
    const all = accountOrders({ ...listHost(orders, []), ...own, canCancel });
    const action = cancelOrders(isCombine);
    // A double click runs the same action as the button, with just that row, so both get the same
    // checks and the same question.
    const take = openInForm((row) => void action.run([row]));
    return {
      ...{ ...all, actions: [action], empty: '今天还没有委托' },
      open(row, isKey, isMoved) {
        // Opening a row by key does nothing here; the question about cancelling comes by mouse or
        // through the action itself.
        if (!isKey) take(row, isKey, isMoved);
      },
    };
  };
  // The keys must be those of `labels`, since each tab finds its page by its id.
  return {
    HoldQry: pageOf({ ...accountHoldings(own), open: takeIntoForm }),
    MatchQry: pageOf(accountMatches({ ...matchesHost(matches), ...own, showsRefused: () => true })),
    OrderQry: pageOf(ordersOf(false)),
    CombineOrderQry: pageOf(
      narrowed(ordersOf(true), `${SIMPLE_TRADE}CombineOrder`, (row) => isOfCombination(instrOf(row))),
    ),
  };
}

const labels = { HoldQry: '持仓', MatchQry: '成交', OrderQry: '委托', CombineOrderQry: '组合委托' } as const;
type BoardTab = keyof typeof labels;
/**
 * The order of the keys in `labels` is the order of the tabs.
 */
const tabs = Object.keys(labels) as BoardTab[];

export const panelNames = ['面板一', '面板二', '面板三'];
export const chosenPanel = (): number => {
  const chosen = Number(host.prefs.getPref('holdConfig')['panelSettingValue'] ?? 2);
  // Whatever has no panel name falls back to the third panel: a stored 1 stays 1, while 5 or
  // something that isn't a number gives 2. Callers may therefore index three panels with it.
  return panelNames[chosen] ? chosen : 2;
};

/** What the account holds, and what became of its orders today. */
export const SimpleQueryBoard = observer(function SimpleQueryBoard({ desk }: { desk: SimpleDesk }) {
  const [pages] = useState(() => pagesOf(desk));
  const [stored, setTab] = usePageCache('SimpleQueryBoard', 'HoldQry');
  const [panel, setPanel] = useState(chosenPanel);
  useEffect(
    () => () => {
      // The pages belong to this component, so it has to dispose them when it goes.
      for (const page of Object.values(pages)) page.dispose();
    },
    [pages],
  );
  const { account, isMulti } = desk;
  const of = textOf(account?.projectid);
  const open = (id: string) => {
    if (id === 'CombineOrderQry') processLog.info('SimpleQueryBoard', '切换到组合委托');
    setTab(id);
  };
  const choosePanel = (value: number) => {
    // Saved and set: the double click reads the preference, while the state only redraws the
    // select.
    host.prefs.savePart('holdConfig', ['panelSettingValue'], value);
    setPanel(value);
  };
  return (
    <ListTabs
      label="账户记录"
      value={tabs.find((id) => id === stored) ?? 'HoldQry'}
      onChange={open}
      tabs={tabs.map((id) => ({
        ...{ id, label: labels[id] },
        content: (toolbar) => (
          <AccountList
            {...{ of, toolbar, page: pages[id] }}
            tools={
              id === 'HoldQry' ? (
                <>
                  {isMulti && (
                    <div className="holding-panel">
                      <Select
                        aria-label="双击持仓填入"
                        options={panelNames.map((name, value) => ({ value, label: `双击填入${name}` }))}
                        value={panel}
                        onChange={choosePanel}
                      />
                    </div>
                  )}
                  <SyncButton datafilter={SYNC_ACCT_DATAFILTER.FILTER_STOCKHOLD} />
                </>
              ) : (
                <>
                  {(id === 'OrderQry' || id === 'CombineOrderQry') && (
                    <span className="hint">双击明细可进行撤单操作</span>
                  )}
                  <SyncButton />
                </>
              )
            }
          />
        ),
      }))}
    />
  );
});
