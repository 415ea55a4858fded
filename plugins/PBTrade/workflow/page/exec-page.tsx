/*
 * Shows a dealer's instructions in three tabs by whose turn it is, and opens the focused one in
 * the detail and the desk next to the list. `handOf` sorts an instruction into a tab, and the same
 * function feeds the lists, the counts and the test of whether the desk may act. Focusing a row
 * marks it as read; focusing a group opens its basket instead. Answers from the list's buttons and
 * shortcuts first pass through `answer`, which sets what was ticked against what the user has
 * seen.
 */
import { firmClock, host, useShortcuts } from '@ob/renderer';
import {
  ApproveResult,
  getInstrKeyID,
  type ListAction,
  storeEvent,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { focusRows, ListPanel, listPages, newList, TabStrip, Veil } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { perUser, shortcutOf } from '../../data/page/user';
import { createCatalog } from '../../lists/page/filter-host';
import { cacheSource, LISTS_KEY, listHost } from '../../lists/page/list-host';
import { SyncButton } from '../../lists/page/sync-button';
import type { Answer } from '../common/approve';
import { type Hand, type HandCounts, type HandOf, HandTally, handsOf } from '../common/hands';
import { InSight, meantBy } from '../common/in-sight';
import { instructionsToExecute } from '../common/others-instructions';
import { ReadMarks } from '../common/read-marks';
import { answerWithConfirm, isAskedAbout } from './approve-instructions';
import { AutoSwitch } from './auto-switch';
import { BasketDesk, ExecDesk } from './exec-desk';
import { ExecSwitchButton } from './exec-switch';
import { useInHand } from './in-hand';
import { InstrDetail } from './instr-detail';
import { withDetails } from './instr-popup';
import './instr-manage.css';

const { CalcInstrChange, LoadingProgress } = storeEvent;
/**
 * Shared by the lists of all three tabs, which differ only in the hand they filter for.
 */
const instructions = cacheSource(() => tradeCacheStore.getInstr(), CalcInstrChange);

/**
 * Asked by `answer` and handed to the tally of the counts, so that both go by one record of what
 * was seen.
 */
const sight = perUser(() => new InSight(systemClock));

/** What its manager has changed, or wants back, since a moment is another thing than was meant. */
function answer(ticked: readonly TradeRow[], wanted: Answer, isDoubtful = false) {
  // Looks up the user's record at each call instead of holding on to one.
  const isSeen = (row: TradeRow) => sight().isSeen(row);
  const { rows, isAsked } = meantBy(ticked, isDoubtful || isAskedAbout(wanted), {
    isSeen,
    isNew: (row) => !isSeen(row),
  });
  // Passes on the rows that `meantBy` returned, which need not be all that were ticked.
  return answerWithConfirm(rows, wanted, isAsked);
}

const actionsFor = (): readonly ListAction[] => [
  {
    ...{ id: 'passInstr', action: 'pass-instr', caption: '执行', isCounted: true },
    log: ['[InstrStockQry.doOrder]', '[今日指令-执行]'],
    // A function, so the shortcut is looked up when it is needed and not once when the module
    // loads.
    key: () => shortcutOf('instr_approval_pass'),
    run: (rows, _source, isAsked) => answer(rows, ApproveResult.PASS, isAsked),
  },
  {
    ...{ id: 'rejectInstr', action: 'reject-instr', caption: '拒绝', isCounted: true },
    log: ['[InstrStockQry.doOrder]', '[今日指令-拒绝]'],
    key: () => shortcutOf('instr_exec'),
    run: (rows, _source, isAsked) => answer(rows, ApproveResult.REJECT, isAsked),
  },
];

/**
 * Kept in a config store and not in the state of the page, so unmounting the page does not make
 * read rows new again.
 */
const marks = perUser(() => {
  const store = host.configs.getInstance('instrExec_newDataTips', true);
  return new ReadMarks(firmClock, { get: (key) => store.get(key), set: (key, value) => store.set(key, value, true) });
});

const captions: Readonly<Record<Hand, string>> = { waiting: '待处理', passed: '已通过', refused: '已拒绝' };
/**
 * Object keys keep the order in which they were written, so `captions` also sets the order of the
 * tabs.
 */
const hands = Object.keys(captions) as Hand[];

/** Where dealers carry out what others have placed. */
export const ExecPage = observer(function ExecPage({ user, isShown }: { user: unknown; isShown: boolean }) {
  const handOf = useMemo(() => handsOf(user), [user]);
  const counts = useCounts(handOf, isShown);
  const [hand, setHand] = useState<Hand>('waiting');
  const [toolbar, setToolbar] = useState<Element | null>(null);
  // With a row chosen the desk shows that instruction; without one, `basket` decides between the
  // basket desk and the hint.
  const [chosen, setChosen] = useState<TradeRow>();
  const [basket, setBasket] = useState('');
  const rows = useRef<HTMLElement>(null);
  // An effect event, so the effect below runs when the page is shown and need not list this
  // function as a dependency.
  const goToRows = useEffectEvent(() => rows.current?.querySelector<HTMLElement>('.TbodyWrap')?.focus());
  useShortcuts({ [LISTS_KEY]: () => focusRows(rows.current) });
  useEffect(() => {
    // who goes along the tabs by keys is still on his way
    if (isShown && !document.activeElement?.matches(':focus-visible')) goToRows();
  }, [isShown]);
  const name = `instr.manage.${hand}`;
  // Called only from the factory handed to `listPages`, not on each render.
  const describe = () =>
    withDetails(
      instructionsToExecute(listHost(instructions, actionsFor()), handOf, hand, (kid) => marks().isRead(kid)),
    );
  // Lists are looked up by name, one for each hand, and are not disposed of here, so coming back
  // to a tab finds its list again.
  const page = listPages.get(name, () => newList(describe(), createCatalog({ tabIndex: name })));
  const focus = (next: TradeRow | undefined, members: readonly TradeRow[]) => {
    setChosen(next);
    // The first member's key stands for the whole group; no members clear the basket.
    setBasket(members[0] ? getInstrKeyID(members[0]) : '');
    const kid = textOf(next?.['kid']);
    // The cache decides which hand it is in now, as the row from the list may be older. In the
    // test below the mark comes first, so a row is marked as read even when it is not pushed
    // again.
    const record = tradeCacheStore.getInstr(kid);
    // what is looked at is new no more. One that is about to leave the list would come back for good
    if (next && marks().read(next['kid']) && record && handOf(record) === hand && page.rows.get(kid))
      page.rows.push([next]);
  };
  // the record as it is now: lists keep theirs in place
  const row = chosen && (tradeCacheStore.getInstr(String(chosen['kid'])) ?? chosen);
  const inHand = useInHand(handOf, row);
  const isWaiting = (one: TradeRow) => handOf(one) === 'waiting';
  return (
    <div className="instr-manage">
      <header>
        <TabStrip
          label="指令管理"
          tabs={hands.map((id) => ({
            id,
            name: captions[id],
            label: (
              <>
                <b>{counts[id]}</b>
                {captions[id]}
              </>
            ),
          }))}
          value={hand}
          onChange={(next) => {
            // its list stays, and tells nothing anew
            if (next === hand) return;
            // Choice and basket go together with the hand; otherwise the desk would stay open for
            // a row that the new list may not hold.
            setHand(next);
            setChosen(undefined);
            setBasket('');
          }}
        />
        <small className="hotkey">{LISTS_KEY}</small>
        <div ref={setToolbar} className="list-toolbar" />
        <ExecSwitchButton />
        <AutoSwitch name="instAutoExec" />
      </header>
      <section ref={rows} className="rows">
        <ListPanel key={hand} {...{ page, toolbar }} tools={<SyncButton />} onFocus={focus} hasCurrent />
      </section>
      <Veil stale={page.note}>
        {row ? <InstrDetail row={row} /> : <section className="instr-detail none">选中一条指令，查看其详情</section>}
      </Veil>
      <section className="exec-desk" aria-label="执行">
        {row && <ExecDesk key={textOf(row['kid'])} {...{ row, inHand }} isWaiting={isWaiting(row)} />}
        {!row && basket && <BasketDesk key={basket} id={basket} isWaiting={isWaiting} />}
        {!row && !basket && (
          <p className="none">选中一条指令，在此{hand === 'waiting' ? '填写价格与算法后执行' : '查看其价格与算法'}</p>
        )}
      </section>
    </div>
  );
});

/** While the page is seen. */
function useCounts(handOf: HandOf, isShown: boolean): HandCounts {
  // A new `handOf` sorts differently, so it gets a new tally instead of carrying on with old
  // counts.
  const tally = useMemo(() => new HandTally(handOf, sight()), [handOf]);
  const [counts, setCounts] = useState(tally.counts);
  useEffect(() => {
    // A hidden page does not listen. What it misses is made up for by the full count when it is
    // shown again.
    if (!isShown) return;
    const count = () => {
      // Starts over from all of the user's own records, whereas the change event below hands in
      // the changed ones alone.
      tally.reset(tradeCacheStore.ownRecords(tradeCacheStore.getInstr().values()));
      setCounts(tally.counts);
    };
    count();
    // Changed instructions adjust the counts. Loading progress and a change in which records are
    // the user's own can affect rows that no event names, so both count anew.
    const listening = [
      tradeCacheStore.on<ReadonlyMap<string, TradeRow>>(CalcInstrChange, (changed) => {
        tally.take(tradeCacheStore.ownRecords(changed.values()));
        setCounts(tally.counts);
      }),
      tradeCacheStore.on(LoadingProgress, count),
      tradeCacheStore.onOwnRecords(count),
    ];
    return () => {
      for (const one of listening) one.dispose();
    };
  }, [tally, isShown]);
  return counts;
}
