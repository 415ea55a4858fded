/*
 * Puts together the day's lists of instructions, orders and matches, and the tabs that show them.
 * dayLists makes descriptions from one shared source for each kind, and instructions get their
 * drawn cells on top. QueryTabs shows these lists whole, beside holdings, credit and messages;
 * dayTabsOf narrows them to one business. The tabs hold functions, so a description is made only
 * when it is asked for.
 */
import { type ListAction, type ListDescription, PBDicts, type RowTest, storeEvent } from '@ob/trade';
import { failedStatus } from '@ob/ui';
import { useEffect } from 'react';
import { CreditTabs, useHasCredit } from '../../credit/page/credit-tabs';
import { SubjectTabs } from '../../credit/page/subject-tabs';
import { tradeCacheStore } from '../../data/page/trade-data';
import type { SearchFilterKey } from '../../lists/common/filters';
import { narrowed } from '../../lists/common/narrowed';
import { todayInstructions } from '../../lists/common/today-instructions';
import { todayMatches } from '../../lists/common/today-matches';
import { todayOrders } from '../../lists/common/today-orders';
import { cacheSource, listHost, matchesHost } from '../../lists/page/list-host';
import { Messages } from '../../messages/page/messages';
import { flowLogCell } from '../../workflow/page/flow-log';
import { withDetails } from '../../workflow/page/instr-popup';
import { cancelInstructions, instructionActions, orderActions } from '../../workflow/page/list-actions';
import { actionFromTable } from '../common/instr-channel';
import { type DayTab, DayTabs } from './day-tabs';
import { exportAlgorithms } from './export-algorithms';
import { HoldingTabs } from './holding-tabs';
import { operationCell } from './operation-cell';

const { CalcInstrChange, CalcOrderChange, MatchChange } = storeEvent;
/**
 * Module constants, because each call of cacheSource makes a source of its own with its own
 * listeners.
 */
export const instructions = cacheSource(() => tradeCacheStore.getInstr(), CalcInstrChange);
export const orders = cacheSource(() => tradeCacheStore.getOrder(), CalcOrderChange);
export const matches = cacheSource(() => tradeCacheStore.getMatch(), MatchChange);

/** Instructions with what can be done in their rows, and what is told of them. */
export const drawnInstructions = (list: ListDescription<SearchFilterKey>): ListDescription<SearchFilterKey> =>
  withDetails({
    ...list,
    drawings: {
      ...{ [PBDicts.FN_EX_INSTRSTATUS_S]: failedStatus, [PBDicts.FN_EX_FLOWTYPE_S]: flowLogCell },
      // The cells get the list as it was before these drawings were added. It is one object for
      // all rows of a description, which lets the memo in OperationCell skip rows that haven't
      // changed.
      [PBDicts.FN_OPER]: (row) => operationCell(row, list),
    },
  });

/** The day's records of all kinds. Who shows some of them narrows what their lists accept. */
export const dayLists = {
  instructions: (actions = instructionActions) =>
    drawnInstructions({ ...todayInstructions(listHost(instructions, actions)), exportMore: exportAlgorithms }),
  orders: () => todayOrders(listHost(orders, orderActions)),
  matches: () => todayMatches(matchesHost(matches)),
};

export interface DayTabsOfBusiness {
  /** What can be done with its instructions. */
  readonly actions: readonly ListAction[];
  /** The tab of the instructions. */
  readonly label?: string;
  /** Where else than under the business's own name its users' choices are kept, by tab. */
  readonly pages?: Readonly<Partial<Record<(typeof dayTabIds)[number], string>>>;
  /** What else is different in its lists. */
  change?(list: ListDescription<SearchFilterKey>): ListDescription<SearchFilterKey>;
}
/**
 * `as const` keeps the exact ids, so that `pages` accepts no other keys. dayTabsOf takes them
 * apart by position, so their order matters.
 */
const dayTabIds = ['instrStockQry', 'instrOrderQry', 'InstrMatchQry'] as const;

/** The day's records of one business: instructions, orders and matches, each in a tab below its forms. */
export function dayTabsOf(name: string, isMeant: RowTest, business: DayTabsOfBusiness): readonly DayTab[] {
  // Without `change`, a list goes on to the narrowing as it is.
  const { actions, label = '今日指令', pages = {}, change = (list) => list } = business;
  const [INSTRUCTIONS, ORDERS, MATCHES] = dayTabIds;
  // With the name 'repo' and nothing in `pages`, the tab of orders gets the page
  // 'repo.instrOrderQry', and its list is narrowed under 'order.query.repo'.
  const tab = (id: (typeof dayTabIds)[number], kind: string, describe: () => ListDescription<SearchFilterKey>) => ({
    ...{ id, page: pages[id] ?? `${name}.${id}` },
    // Narrowing comes last, so isMeant is laid over the list as `change` has left it.
    describe: () => narrowed(change(describe()), `${kind}.query.${name}`, isMeant),
  });
  return [
    { ...tab(INSTRUCTIONS, 'instr', () => dayLists.instructions(actions)), label, isSource: true },
    { ...tab(ORDERS, 'order', dayLists.orders), label: '委托' },
    { ...tab(MATCHES, 'match', dayLists.matches), label: '成交' },
  ];
}

export const messageTab = (id: string): DayTab => ({
  ...{ id, label: '消息' },
  // The place stays 'MsgQry' whatever id the tab is given.
  content: (toolbar) => <Messages place="MsgQry" toolbar={toolbar} />,
});

/**
 * The two ids have names because they are needed twice: to declare the credit tabs and to leave
 * them out.
 */
const CONTRACTS = 'InstrContractQry';
const SUBJECTS = 'ConstractSubject';
/**
 * Made once, so the array and its tabs stay the same objects between renders. Tabs of the day's
 * records have `describe`; the others bring their own `content`.
 */
const tabs: readonly DayTab[] = [
  { id: 'instrStockQry', label: '今日指令', isSource: true, describe: () => dayLists.instructions() },
  { id: 'instrOrderQry', label: '委托', describe: dayLists.orders },
  { id: 'InstrMatchQry', label: '成交', describe: dayLists.matches },
  {
    ...{ id: 'InstrHoldQry', label: '持仓' },
    content: (toolbar) => <HoldingTabs toolbar={toolbar} />,
  },
  {
    ...{ id: CONTRACTS, label: '信用合约' },
    content: () => <CreditTabs />,
  },
  {
    ...{ id: SUBJECTS, label: '信用标的' },
    content: (toolbar) => <SubjectTabs toolbar={toolbar} />,
  },
  messageTab('MsgQry'),
];
/**
 * Five of the seven tabs are left. Also made once, so that QueryTabs switches between two fixed
 * arrays and doesn't filter in each render.
 */
const withoutCredit = tabs.filter(({ id }) => id !== CONTRACTS && id !== SUBJECTS);

/** The lists of today below the order forms. */
export function QueryTabs({ isShown }: { isShown?: boolean }) {
  const hasCredit = useHasCredit();
  // Subscribes again when isShown changes, as a listener knows only the value of its own render.
  // Undefined counts as shown, and only false keeps quiet. Without that test, each mounted
  // QueryTabs would answer the same request to cancel.
  useEffect(() => {
    const listening = actionFromTable.event((asked) => {
      // other pages have such lists too
      if (asked.action === 'cancelInstr' && isShown !== false) void cancelInstructions.run(asked.rows);
    });
    // Without this, the earlier listener would stay beside the new one, and one request could be
    // run twice.
    return () => listening.dispose();
  }, [isShown]);
  return <DayTabs tabs={hasCredit ? tabs : withoutCredit} isShown={isShown} />;
}
