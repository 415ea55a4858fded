/*
 * Shows the day's hedge records as tabs, each with shares on one side and futures on the other,
 * next to a preview of the hedge form and the messages. The table of pairs says which list each
 * side describes; most are general day lists narrowed to hedges by ofHedges. HedgePair holds one
 * GridSelected per side and, where the pair is linked, moves the focus of one side after a click
 * on the other. HedgeSide turns a description into a list page and reports the focused row back
 * up.
 */
import { Panel, useActions } from '@ob/renderer';
import {
  ActionTypes,
  allHoldings,
  PBDicts as F,
  GridSelected,
  getInstrKeyID,
  isFtMarket,
  isHedge,
  LangUtil,
  type ListDescription,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { HGROUP, ListPanel, ListTabs, View } from '@ob/ui';
import { type ReactNode, useEffect, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { useUser } from '../../data/page/user';
import { futuresInstructions, futuresMatches, futuresOrders } from '../../futures/common/futures-lists';
import { futuresHoldingLists } from '../../futures/page/futures-lists';
import type { SearchFilterKey } from '../../lists/common/filters';
import { narrowed } from '../../lists/common/narrowed';
import { LISTS_KEY, listHost, matchesHost, tradePage } from '../../lists/page/list-host';
import { SyncButton } from '../../lists/page/sync-button';
import { Messages } from '../../messages/page/messages';
import { refreshHoldings, valuedHoldings } from '../../query-panels/page/holding-lists';
import { dayLists, drawnInstructions, instructions, matches, orders } from '../../query-panels/page/query-tabs';
import { cancelAs, chaseInstructions, orderActions } from '../../workflow/page/list-actions';
import { legsOf } from '../common/hedge-legs';
import { HedgeFuturesPreview } from './hedge-futures-preview';
import { HedgePreview } from './hedge-preview';
import { hedgesOfToday } from './hedge-service';
import './hedge-board.css';

type List = ListDescription<SearchFilterKey>;

/** Of an order or a match its instruction says it. */
function isOfHedge(row: TradeRow): boolean {
  // A row that carries the hedge flag is judged by itself, any other by the instruction its id
  // leads to. If that instruction isn't in the store, the row is left out of the hedge lists.
  const instr = F.FN_ISHEDGESTATEGY in row ? row : tradeCacheStore.getInstr(row[F.FN_INSTRKID]);
  return Boolean(instr && isHedge(instr));
}

/** What half a page shows without being scrolled: when, what, which way, and what became of it. */
const seenFirst: readonly string[] = [
  ...[F.FN_DIRECTTIME_S, F.FN_ORDERTIME_S, F.FN_MATCHTIME_S, F.FN_STKCODE, F.FN_EX_CONTRACT_ID],
  ...[F.FN_STKNAME, F.FN_EX_CONTRACT_NAME, F.FN_BSFLAG_S, F.FN_EX_FT_BSFLAG, F.FN_EX_TRADE_FLAG],
  ...[F.FN_EX_INSTRSTATUS_S, F.FN_ORDERSTATUS_S, F.FN_MATCHQTY_INSTRQTY, F.FN_MATCHQTY_ORDERQTY],
];

/** The same list, of hedges alone. Half a page has no room for the box of what can be cancelled. */
const ofHedges = (list: List, isFutures: boolean): List => ({
  ...narrowed(
    list,
    `Hedge.${list.name}`,
    (row) => isFtMarket(textOf(row[F.FN_MARKET])) === isFutures && isOfHedge(row),
  ),
  columns: [
    ...seenFirst.flatMap((title) => list.columns.filter((column) => column.title === title)),
    ...list.columns.filter(({ title }) => !seenFirst.includes(title)),
  ],
  filters: list.filters.filter((key) => key !== 'allowCancelOrder'),
});

/** The futures of a hedge are one row. */
const flat = ({ group: _, groupValues: __, ...list }: List): List => list;

interface Side {
  /**
   * Names the list page that HedgeSide asks tradePage for, so it has to differ from side to side.
   */
  readonly id: string;
  describe(): List;
  /** What it shows besides records, once more. */
  refresh?(): Promise<unknown>;
}

interface Pair {
  readonly id: string;
  readonly spot: Side;
  readonly futures: Side;
  /** A click on one side shows the other half of the same hedge. */
  readonly isLinked?: boolean;
}

const spotActions = [cancelAs('hedgeStockCancelInstr'), chaseInstructions];
const futuresActions = [cancelAs('hedgeFuturesCancelInstr'), chaseInstructions];
/**
 * Their order is the order of the tabs, and the first one is also where the board opens.
 */
const pairs: readonly Pair[] = [
  {
    ...{ id: 'HedgeQry', isLinked: true },
    spot: { id: 'hedgeStockQry', describe: () => ofHedges(dayLists.instructions(spotActions), false) },
    futures: {
      id: 'hedgeFuturesQry',
      // Read from the inside out: the host brings the actions, the futures list is built on it and
      // drawn, ofHedges keeps the futures rows of hedges, and flat takes the grouping away last.
      describe: () =>
        flat(ofHedges(drawnInstructions(futuresInstructions(listHost(instructions, futuresActions))), true)),
    },
  },
  {
    id: 'HedgeOrderQry',
    spot: { id: 'HedgeOrderQryStock', describe: () => ofHedges(dayLists.orders(), false) },
    futures: {
      id: 'HedgeOrderQryFutures',
      describe: () => ofHedges(futuresOrders(listHost(orders, orderActions)), true),
    },
  },
  {
    id: 'HedgeMatchQry',
    spot: { id: 'HedgeMatchQryStock', describe: () => ofHedges(dayLists.matches(), false) },
    futures: { id: 'HedgeMatchQryFutures', describe: () => ofHedges(futuresMatches(matchesHost(matches)), true) },
  },
  {
    id: 'HedgeHoldQry',
    spot: { id: 'HedgeHoldQryStock', describe: () => allHoldings(valuedHoldings([])), refresh: refreshHoldings },
    futures: {
      id: 'HedgeHoldQryFutures',
      // The list is looked up when it is described or refreshed, not when this table is built.
      describe: () => futuresHoldingLists[0]!.describe(),
      refresh: () => futuresHoldingLists[0]!.refresh(),
    },
  },
];

const PREVIEW = 'HedgePre';
const MESSAGES = 'msgQry';
/**
 * Taken from the first pair, so putting another pair in front changes the tab the board starts
 * with. The cast tells TypeScript that there is a first one.
 */
const [{ id: INSTRUCTIONS }] = pairs as [Pair];

/** What the hedge form would send, and what hedges have led to today: shares and futures side by side. */
export function HedgeQueryBoard() {
  const [tab, setTab] = useState<string>(INSTRUCTIONS);
  const user = useUser();
  useActions((action) => {
    // An action with an empty id leads back to the instructions.
    if (action.type === ActionTypes.HEDGE_SKIP_TAB_POSITION) setTab(textOf(action['id']) || INSTRUCTIONS);
  });
  const labelled = (id: string, content: (toolbar: Element | null) => ReactNode) => ({
    ...{ id, content },
    label: id === MESSAGES ? '消息' : LangUtil.Lang(id),
  });
  // The pairs are keyed by user: when the user changes, React mounts them anew, and ticks and
  // focus of the former user are gone.
  return (
    <ListTabs
      {...{ label: '期现记录', value: tab, onChange: setTab, hotkey: LISTS_KEY }}
      tabs={[
        labelled(PREVIEW, () => (
          <HGROUP id="hedgePage:preview">
            <View>
              <HedgePreview />
            </View>
            <View>
              <HedgeFuturesPreview />
            </View>
          </HGROUP>
        )),
        ...pairs.map((pair) => labelled(pair.id, () => <HedgePair key={String(user)} pair={pair} />)),
        labelled(MESSAGES, (toolbar) => <Messages place="HedgeMsgQry" toolbar={toolbar} />),
      ]}
    />
  );
}

function HedgePair({ pair: { id, spot, futures, isLinked } }: { pair: Pair }) {
  // Made once per mount and shared: the list of each side gets one as its ticks, and show reads
  // and writes the focus of the opposite one.
  const [[ofSpot, ofFutures]] = useState(() => [new GridSelected(), new GridSelected()] as const);
  // isFutures names the side that is to follow, not the one that was clicked: a click among the
  // shares calls show(row, true).
  const show = (row: TradeRow | undefined, isFutures: boolean) => {
    const uuid = hedgeOf(row);
    const other = isFutures ? ofFutures : ofSpot;
    const known = other.focus === null ? undefined : other.map.get(other.focus)?.data;
    // Stops when the other side is already on this hedge. That keeps a leg the user picked there,
    // and it ends the echo: if moving the focus makes the other list report it, the call back
    // finds the same uuid here and does nothing.
    if (!isLinked || !uuid || hedgeOf(known) === uuid) return;
    // A hedge not among today's has no legs, so the other side keeps its focus.
    const legs = legsOf(hedgesOfToday()[uuid]?.match ?? {});
    const [first] = Object.values((isFutures ? legs.futures : legs.stock)?.data ?? {});
    // The focus must be a key of the other list's map. Futures rows go by their own id, shares by
    // the key that getInstrKeyID makes.
    if (first) other.focus = isFutures ? textOf(first[F.FN_KID]) : getInstrKeyID(first);
  };
  return (
    <HGROUP id={`hedgePage:${id}`}>
      <View>
        <HedgeSide title="现货" side={spot} ticks={ofSpot} onFocus={(row) => show(row, true)} />
      </View>
      <View>
        <HedgeSide title="期货" side={futures} ticks={ofFutures} onFocus={(row) => show(row, false)} />
      </View>
    </HGROUP>
  );
}

/** A basket's row stands for its members. */
function hedgeOf(row: TradeRow | undefined): string {
  const members = row?.['children'];
  // The first member speaks for the basket; a plain row speaks for itself. Without a row, or with
  // an empty basket, there is no uuid to follow.
  const [first] = Array.isArray(members) ? (members as TradeRow[]) : [row];
  return textOf(first?.[F.FN_HEDGEUUID]);
}

interface HedgeSideProps {
  title: string;
  side: Side;
  ticks: GridSelected;
  onFocus(row: TradeRow | undefined): void;
}

function HedgeSide({ title, side, ticks, onFocus }: HedgeSideProps) {
  // State and not a ref: the element exists only after the first render, and setting it renders
  // again so that ListPanel receives it.
  const [toolbar, setToolbar] = useState<Element | null>(null);
  const [scheme, setScheme] = useState('');
  // Runs on mounting and when the side changes. The void drops the promise, because React would
  // take a returned value for a cleanup function.
  useEffect(() => void side.refresh?.(), [side]);
  return (
    // each side has keys of its own: F5 cancels where the user is
    <Panel className="hedge-records" aria-label={title}>
      <header className="list-bar">
        <b>{title}</b>
        <div ref={setToolbar} className="list-toolbar" />
      </header>
      <ListPanel
        page={tradePage(side.id, () => side.describe())}
        {...{ toolbar, ticks }}
        tools={
          <>
            {scheme && <span className="scheme">组合名称 {scheme}</span>}
            <SyncButton />
          </>
        }
        onFocus={(row) => {
          const members = row?.['children'];
          // As in hedgeOf, a basket is named by its first member. A row without a scheme name
          // clears the label, so no former name stays behind.
          const named = Array.isArray(members) ? (members[0] as TradeRow) : row;
          setScheme(textOf(named?.[F.FN_SCHEMENAME]));
          onFocus(row);
        }}
      />
    </Panel>
  );
}
