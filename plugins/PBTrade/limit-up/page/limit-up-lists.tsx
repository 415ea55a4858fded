/*
 * Draws the tabs below the limit-up form: today's strategies, what they placed, the counter's
 * orders and matches, holdings and messages. A single `monitor` serves the module: the strategies'
 * tab keeps it asking while its toolbar is there, and `records` joins its changes with those of
 * the condition orders, so that the list hears of both. The counter's tabs follow the form
 * instead, and submit their query again when its account changes.
 */
import {
  type AtpKind,
  isFtMarket,
  isStockOptionStkType,
  type LiveRecords,
  liveSource,
  numberOf,
  systemClock,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { Button, confirm, isOnMovedRow, ListPanel } from '@ob/ui';
import { reaction } from 'mobx';
import { useEffect, useMemo } from 'react';
import { isPlacedByCondition } from '../../conditions/common/condition-list';
import { changeConditions, ordersOf } from '../../conditions/page/condition-actions';
import { conditionRecords } from '../../conditions/page/condition-lists';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import { narrowed } from '../../lists/common/narrowed';
import { rowHost, tradePage } from '../../lists/page/list-host';
import { type DayTab, DayTabs } from '../../query-panels/page/day-tabs';
import { holdingLists } from '../../query-panels/page/holding-lists';
import { HoldingTabs } from '../../query-panels/page/holding-tabs';
import { dayTabsOf, messageTab } from '../../query-panels/page/query-tabs';
import { cancelAs, chaseAs, stopChases } from '../../workflow/page/list-actions';
import { atpList } from '../common/atp-lists';
import { canStop, limitUpStrategies } from '../common/limit-up-list';
import { LimitUpMonitor } from '../common/limit-up-monitor';
import { isLimitUpStrategy } from '../common/limit-up-strategy';

// Below the form for limit-up strategies: how each is getting on, and what the account's counter knows of the day.

/** Whose records the counter is asked for. Observable. */
export interface LimitUpForm {
  readonly projectid: unknown;
}

/**
 * Lives as long as the module, so progress that is already known is there at once when the tab is
 * opened again.
 */
const monitor = new LimitUpMonitor({ ask, clock: systemClock });
const strategies = () =>
  [...tradeCacheStore.ownRecords(tradeCacheStore.getConditionOrder().values())].filter(isLimitUpStrategy);

/** Each look at how far they have got may change all of them. */
const records: LiveRecords = {
  ...conditionRecords,
  // One listener hangs on two sources, and both have to be let go: the monitor outlives the list
  // and would otherwise keep calling it.
  onChange(listener) {
    const changes = [conditionRecords.onChange(listener), monitor.onChange(() => listener(strategies()))];
    return toDisposable(() => {
      for (const change of changes) change.dispose();
    });
  },
  // The note of the records goes first. That of the monitor is seen when they have none.
  note: () => conditionRecords.note?.() || monitor.note,
  onNote(listener) {
    const changes = [conditionRecords.onNote?.(listener), monitor.onChange(() => listener(false))];
    // `onNote` is optional in the records, so the first entry may be undefined.
    return toDisposable(() => {
      for (const change of changes) change?.dispose();
    });
  },
};

/** Strategies come, end and change places by themselves: who may have meant the one above or below is asked. */
async function stop(row: TradeRow, isMoved: boolean): Promise<void> {
  // Names the security, because after a move the row under the pointer may not be the one that was
  // meant. If the user declines, nothing is sent.
  const message = `确定停止${textOf(row['stkname'])}（${textOf(row['stkcode'])}）的策略？`;
  if (!isMoved || (await confirm({ title: '停止策略', message }))) await changeConditions('stop', [row]);
}

function StopButton({ row }: { row: TradeRow }) {
  return (
    <Button
      size="s"
      kind="danger"
      tabIndex={-1}
      disabled={!canStop(row)}
      onClick={(event) => void stop(row, isOnMovedRow(event))}
    >
      停止
    </Button>
  );
}

const strategyPage = () =>
  tradePage('limitUpTrade.strategies', () =>
    limitUpStrategies({
      ...{ ...rowHost, cache: tradeCacheStore, source: liveSource(records) },
      progressOf: (strategy_sno) => monitor.progressOf(strategy_sno),
      // The button works on the order that `ordersOf` finds for the row, and on the row itself
      // where it finds none.
      operation: (row) => <StopButton row={ordersOf([row])[0] ?? row} />,
    }),
  );

function Strategies({ toolbar }: { toolbar: Element | null }) {
  const isSeen = toolbar !== null;
  useEffect(() => {
    // Without a toolbar nothing is asked. When it comes back, `follow` looks at once and doesn't
    // wait for the next three seconds.
    if (!isSeen) return;
    const following = monitor.follow();
    return () => following.dispose();
  }, [isSeen]);
  return <ListPanel page={strategyPage()} toolbar={toolbar} />;
}

/** What the counter knows. It is asked when the tab is first opened, and for each account that the form is for then. */
function CounterRecords({ kind, form, toolbar }: { kind: AtpKind; form: LimitUpForm; toolbar: Element | null }) {
  const page = tradePage(`limitUpTrade.${kind}`, () => atpList(kind, { ...rowHost, clock: systemClock, ask }));
  // `reaction` returns its own disposer, which the effect passes on as its cleanup. A tab that is
  // gone thus asks no more, and another form or page starts a new reaction.
  useEffect(
    () =>
      reaction(
        () => form.projectid,
        (projectid) => {
          // The account has to be in the form before the submit, because the question reads it
          // from the hidden `projectid` field.
          page.form?.set({ projectid });
          void page.form?.submit();
        },
        { fireImmediately: true },
      ),
    [form, page],
  );
  return <ListPanel page={page} toolbar={toolbar} />;
}

const actions = [cancelAs('conditionOrderCancel'), chaseAs('stockAdditionOrder'), stopChases];

/** What a strategy placed. Until its record says so, it is any condition order's. */
function isOfStrategy(row: TradeRow): boolean {
  // Orders that no condition placed are out before the search, which goes through the condition
  // orders one by one.
  if (!isPlacedByCondition(row)) return false;
  // Numbers of 0 or less are no match. Otherwise an order without a number could be taken for that
  // of a strategy that hasn't placed anything.
  const by = [...tradeCacheStore.getConditionOrder().values()].find(
    ({ instr_sno }) => numberOf(instr_sno) > 0 && numberOf(instr_sno) === numberOf(row['instrsno']),
  );
  // With no record found the order is shown for the time being; it drops out once a record of
  // another type turns up.
  return !by || isLimitUpStrategy(by);
}

const isSpot = ({ market, stktype }: TradeRow) => !isFtMarket(textOf(market)) && !isStockOptionStkType(textOf(stktype));
/**
 * Takes the first of the holding lists and gives it an id of its own, so that it stays apart from
 * the same list elsewhere.
 */
const holdings = holdingLists.slice(0, 1).map((list) => ({
  ...list,
  id: `limitUpTrade.${list.id}`,
  // The test for null has to come first, since `isSpot` takes the row apart and would throw.
  describe: () => narrowed(list.describe(), `limitUpTrade.${list.id}`, (row) => row != null && isSpot(row)),
}));

export function LimitUpTradeQueryTabs({ form, isShown }: { form: LimitUpForm; isShown: boolean }) {
  // Built anew for another form object, but not for another account in the same form:
  // `CounterRecords` watches that itself.
  const tabs = useMemo<readonly DayTab[]>(
    () => [
      {
        id: 'LimitUpTradeMonitor',
        label: '今日监控',
        isOpen: true,
        content: (toolbar) => <Strategies {...{ toolbar }} />,
      },
      ...dayTabsOf('limitUpTrade', (row) => row != null && isOfStrategy(row), { actions }).slice(0, 1),
      {
        ...{ id: 'instrOrderQry', label: '委托' },
        content: (toolbar) => <CounterRecords {...{ kind: 'orders', form, toolbar }} />,
      },
      {
        ...{ id: 'InstrMatchQry', label: '成交' },
        content: (toolbar) => <CounterRecords {...{ kind: 'matches', form, toolbar }} />,
      },
      { id: 'InstrHoldQry', label: '持仓', content: (toolbar) => <HoldingTabs toolbar={toolbar} lists={holdings} /> },
      messageTab('MsgQry'),
    ],
    [form],
  );
  return <DayTabs tabs={tabs} isShown={isShown} />;
}
