/*
 * Two list pages, one of demands and one of extensions, are shown as tabs, and a demand row can be
 * withdrawn or opened for changing from here. The shared host hands the list builders their clock,
 * services, rules and name lookup. Mounting the tabs subscribes to two hub events and then queries
 * through askAgain, which also runs whenever a refresh event fires. A withdrawal that was not
 * refused fires that same event, so the lists catch up by querying again. The module keeps the day
 * of the last query, so that a date filter can move along when the day changes.
 */
import { CacheStore, firmClock } from '@ob/renderer';
import { Dict, formatQty, type ListAction, type ListPage, listOf, percentOf, type TradeRow, textOf } from '@ob/trade';
import { Button, followOutcomes, ListPanel, ListTabs, Popup, pageOf, toast } from '@ob/ui';
import { useEffect, useState } from 'react';
import { LISTS_KEY } from '../../lists/page/list-host';
import {
  type ApplicationsHost,
  demandList,
  extensionList,
  followDay,
  isChangeable,
  repealFault,
} from '../common/applications';
import { outcomeOf } from '../common/connector';
import { genDurationOptions } from '../common/durations';
import { handleSourceApply } from './apply-form';
import { openBatchApply } from './apply-import';
import { extendAgain } from './contract-desk';
import { accountOf, count, days, hub, note, rules, searchBorrowed, service } from './lending-desk';

// What was asked of the lender, and what became of it.

const host: ApplicationsHost = {
  ...{ clock: firmClock, service, hub, days, rules, accountOf },
  // Names are keyed by market and code joined with a colon. A security the cache has no stock for
  // is left out, so the map can be smaller than the request and a lookup can come back undefined.
  async names(securities) {
    const stocks = await CacheStore.getStocksAsync(securities);
    return new Map(
      stocks.flatMap((stock) => (stock ? [[`${stock.market}:${stock.stkcode}`, stock.name] as const] : [])),
    );
  },
};

const nameOf = ({ demandName, demandCode, demandNum }: TradeRow) =>
  `${textOf(demandName)} ${textOf(demandCode)}，${formatQty(demandNum)} 股`;

/** Takes one back that waits. */
async function handleRepeal(row: TradeRow | undefined): Promise<void> {
  if (!row) return void toast({ type: 'warning', content: '请选择需撤销的申请单' });
  const fault = repealFault(row);
  if (fault) return void toast({ type: 'warning', content: fault });
  note('[券源申请明细][撤销弹窗][open]');
  count('applyDetailRepeal', 'showPopup');
  await Popup.showAsync({
    ...{ title: '申请撤销', modal: true, buttons: ['确定', '取消'] },
    content: (
      <p>
        确定撤销此券源申请？
        <br />
        {nameOf(row)}
      </p>
    ),
    // The index follows the order of the buttons: 0 confirms, 1 cancels. Both ways end in true, so
    // the popup goes away even after a refusal and the toast carries the result.
    async onBtnClick(press) {
      if (press === 1) return true;
      count('applyDetailRepeal', 'doOrder');
      const begun = firmClock.passed();
      // The promise is kept unawaited at first, because followOutcomes needs it while the answer
      // is still pending; the same promise is then awaited below.
      const answer = service.repealLendingDemand({ clientId: textOf(row['clientId']), id: row['id'] });
      followOutcomes('撤销券源申请', 1, answer);
      const { state, reason } = outcomeOf(await answer);
      count('applyDetailRepeal', 'result', { length: 1, begun });
      if (state === 'done') toast({ type: 'success', content: '券源申请已撤销' });
      else {
        // Neither done nor refused means the fate is unknown: the request may have taken effect,
        // so the user is told to check the list instead of being told it failed.
        const text = state === 'refused' ? reason : '没有收到应答，可能已撤销，请核对申请明细';
        const content = `撤销券源申请（${nameOf(row)}）：${text}`;
        toast({ type: state === 'refused' ? 'error' : 'warning', content, duration: 0 });
      }
      // An unknown outcome refreshes too, since the withdrawal may have gone through; after a
      // refusal the list has nothing new to show.
      if (state !== 'refused') hub.refreshApplyDetailData.fire();
      return true;
    },
  });
  note('[券源申请明细][撤销弹窗][close]');
}

function change(row: TradeRow | undefined): void {
  if (!row || !isChangeable(row)) return void toast({ type: 'warning', content: '只有本终端录入的待处理申请可以修改' });
  const { id, clientId, demandCode, demandName, market, demandNum, leastNum, beginDate, lastBeginDate } = row;
  const rates = listOf(row['rates']).map(percentOf).join();
  // The form gets its days without dashes: 2024-03-05 becomes 20240305.
  const day = (value: unknown) => textOf(value).replaceAll('-', '');
  // Passing the id is what makes the popup present itself as a change instead of a new
  // application. The tab name only labels its log lines.
  handleSourceApply('T0', {
    ...{ id: textOf(id), clientId: textOf(clientId), demandNum: textOf(demandNum), leastNum: textOf(leastNum) },
    stock: { stkcode: textOf(demandCode), market: textOf(market), name: textOf(demandName) },
    ...{
      durations: genDurationOptions(row['durations'], rates),
      beginDate: day(beginDate),
      lastBeginDate: day(lastBeginDate),
    },
  });
}

const action = (id: string, caption: string, run: (row: TradeRow | undefined) => unknown): ListAction => ({
  ...{ id, action: id, caption, takesCurrent: true, log: ['[LendingApplyDetail]', `[券源申请-${caption}]`] },
  // Only the first row is taken, and it is undefined when none is given, so whatever is passed as
  // run has to cope with a missing row.
  async run([row]) {
    await run(row);
    return [];
  },
});

/**
 * Called anew by the tab and by askAgain, which both count on pageOf giving the same page for the
 * same key; otherwise the query would fill a list nobody sees.
 */
const demands = (): ListPage =>
  pageOf('lending.applyDetail', () =>
    demandList(host, {
      securities: searchBorrowed,
      actions: [action('repealDemand', '撤销', handleRepeal), action('changeDemand', '修改', change)],
    }),
  );

/** As their rows say it. */
const cameToNothing = new Set<unknown>([Dict.applyDetailStatusCn.FAIL, Dict.applyDetailStatusCn.EXPIRED]);

/**
 * A row whose status is failed or expired gets a link to apply again; other rows get nothing in
 * that place.
 */
const extensions = (): ListPage =>
  pageOf('lending.extendDetail', () =>
    extensionList(host, (row) =>
      cameToNothing.has(row['orderStatus']) ? (
        <Button size="s" kind="link" onClick={() => void extendAgain(row)}>
          重新申请
        </Button>
      ) : undefined,
    ),
  );

/**
 * The order matters: a switch event carries an index into this list, so 1 opens the extensions,
 * and an index outside it falls back to the demands.
 */
const tabs = ['demands', 'extensions'] as const;

/**
 * Held by the module, not the component, so it outlives an unmount and still tells which day the
 * date filter was last matched to.
 */
let today = days.today();

/** Those that somebody has asked for before. */
export function askAgain(): void {
  const date = demands().form?.$('date');
  // The old day has to be read before it is overwritten, as followDay needs both. On an unchanged
  // day the filter stays as the user left it.
  const before = today;
  today = days.today();
  if (date && today !== before) date.value = followDay(date.value as Parameters<typeof followDay>[0], before, today);
  void demands().form?.submit();
  // Extensions are queried again only if they were asked for before; until then the first click on
  // their tab does it.
  if (extensions().hasAsked) void extensions().form?.submit();
}

export function LendingDetailTabs() {
  const [tab, setTab] = useState<(typeof tabs)[number]>('demands');
  useEffect(() => {
    const switching = hub.detailTabSwitchEvent.event(({ tabIndex }) => setTab(tabs[tabIndex] ?? 'demands'));
    const refreshing = hub.refreshApplyDetailData.event(askAgain);
    askAgain();
    // Both subscriptions end with the component, or a later event would set state on tabs that are
    // gone.
    return () => {
      for (const one of [switching, refreshing]) one.dispose();
    };
  }, []);
  return (
    <ListTabs
      label="申请明细"
      hotkey={LISTS_KEY}
      value={tab}
      onChange={(id) => {
        setTab(id as typeof tab);
        if (id === 'extensions' && !extensions().hasAsked) void extensions().form?.submit();
      }}
      tabs={[
        {
          ...{ id: 'demands', label: '券源申请明细' },
          content: (toolbar) => (
            <ListPanel
              {...{ page: demands(), toolbar, hasTicks: false }}
              tools={
                <Button size="s" onClick={openBatchApply}>
                  批量券源申请
                </Button>
              }
            />
          ),
        },
        {
          ...{ id: 'extensions', label: '展期申请明细' },
          content: (toolbar) => <ListPanel {...{ page: extensions(), toolbar, hasTicks: false }} />,
        },
      ]}
    />
  );
}
