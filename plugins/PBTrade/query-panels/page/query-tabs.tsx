import { MsgManager, User, useActions } from '@ob/renderer';
import { ActionTypes, Emitter, type ListPage, PBDicts, storeEvent, systemClock, textOf } from '@ob/trade';
import { ListPanel, ListTabs } from '@ob/ui';
import { useEffect, useRef, useState } from 'react';
import { CreditTabs, hasCredit } from '../../credit/page/credit-tabs';
import { tradeCacheStore } from '../../data/page/trade-data';
import { Messages } from '../../messages/page/messages';
import { flowLogCell } from '../../workflow/page/flow-log';
import { actionFromTable } from '../common/instr-channel';
import { todayInstructions } from '../common/today-instructions';
import { todayMatches } from '../common/today-matches';
import { todayOrders } from '../common/today-orders';
import { exportAlgorithms } from './export-algorithms';
import { HoldingTabs } from './holding-tabs';
import { withDetails } from './instr-popup';
import { cancelInstructions, instructionActions, orderActions } from './list-actions';
import { cacheSource, listHost, matchesHost, pageOf } from './list-host';
import { operationCell } from './operation-cell';
import { RelatedBox, RelatedInstruction } from './related-records';
import { failedStatus } from './status-cell';
import { SyncButton } from './sync-button';

const { CalcInstrChange, CalcOrderChange, MatchChange } = storeEvent;
const instructions = cacheSource(() => tradeCacheStore.getInstr(), CalcInstrChange);
const orders = cacheSource(() => tradeCacheStore.getOrder(), CalcOrderChange);
const matches = cacheSource(() => tradeCacheStore.getMatch(), MatchChange);

const tabs = [
  {
    ...{ id: 'instrStockQry', label: '今日指令' },
    describe: () =>
      withDetails({
        ...todayInstructions(listHost(instructions, instructionActions)),
        drawings: {
          ...{ [PBDicts.FN_EX_INSTRSTATUS_S]: failedStatus, [PBDicts.FN_EX_FLOWTYPE_S]: flowLogCell },
          [PBDicts.FN_OPER]: operationCell,
        },
        exportMore: exportAlgorithms,
      }),
  },
  { ...{ id: 'instrOrderQry', label: '委托' }, describe: () => todayOrders(listHost(orders, orderActions)) },
  { ...{ id: 'InstrMatchQry', label: '成交' }, describe: () => todayMatches(matchesHost(matches)) },
] as const;
const [{ id: INSTRUCTIONS }] = tabs;

const HOLDINGS = 'InstrHoldQry';
const CONTRACTS = 'InstrContractQry';

export type QueryTab = (typeof tabs)[number]['id'] | typeof HOLDINGS | typeof CONTRACTS;
const asked = new Emitter<QueryTab>();

/** Shows what became of an order that was just sent, say. */
export const openQueryTab = (tab: QueryTab) => asked.fire(tab);

/** Milliseconds in which the tab that the user has just opened stays, whatever his last order would show him. */
const KEPT = 2000;

/** The lists of today below the order forms. */
export function QueryTabs() {
  const [tab, setTab] = useState<string>(tabs[0].id);
  const openedAt = useRef(Number.NEGATIVE_INFINITY);
  const [user, setUser] = useState<unknown>(User.PB_USERINFO.uid);
  const [related] = useState(() => new RelatedInstruction());
  useActions((action) => {
    if (action.type !== ActionTypes.INSTR_SKIP_TAB_POSITION) return;
    if (systemClock.now() - openedAt.current < KEPT) return;
    // by its place, from 1 on, or by its name
    const wanted = textOf(action['tab']);
    const next = tabs[Number(wanted) - 1] ?? tabs.find(({ id }) => id === wanted);
    if (next) setTab(next.id);
  });
  useEffect(() => {
    const listening = asked.event(setTab);
    return () => listening.dispose();
  }, []);
  useEffect(() => {
    const listening = actionFromTable.event((asked) => {
      if (asked.action === 'cancelInstr') void cancelInstructions.run(asked.rows);
    });
    return () => listening.dispose();
  }, []);
  useEffect(() => {
    const listening = MsgManager.on(MsgManager.event.loginFinish, () => setUser(User.PB_USERINFO.uid));
    return () => listening.dispose();
  }, []);
  return (
    <ListTabs
      label="今日记录"
      value={tab}
      onChange={(id) => {
        openedAt.current = systemClock.now();
        setTab(id);
      }}
      tabs={[
        ...tabs.map(({ id, label, describe }) => ({
          ...{ id, label },
          content: (toolbar: Element | null) => (
            <TodayList
              key={String(user)}
              {...{ page: pageOf(id, user, describe), toolbar, related }}
              isSource={id === INSTRUCTIONS}
            />
          ),
        })),
        {
          ...{ id: HOLDINGS, label: '持仓' },
          content: (toolbar) => <HoldingTabs key={String(user)} toolbar={toolbar} user={user} />,
        },
        ...(hasCredit()
          ? [
              {
                ...{ id: CONTRACTS, label: '信用合约' },
                content: (toolbar: Element | null) => <CreditTabs key={String(user)} toolbar={toolbar} user={user} />,
              },
            ]
          : []),
        { id: 'MsgQry', label: '消息', content: (toolbar) => <Messages place="MsgQry" toolbar={toolbar} /> },
      ]}
    />
  );
}

interface TodayListProps {
  page: ListPage;
  toolbar: Element | null;
  related: RelatedInstruction;
  /** The instructions themselves: the other lists may keep to the one that is looked at. */
  isSource: boolean;
}

function TodayList({ page, toolbar, related, isSource }: TodayListProps) {
  const [search] = useState(() => (isSource ? undefined : related.narrowed(page.search)));
  const tools = (
    <>
      {search && <RelatedBox search={search} />}
      <SyncButton />
    </>
  );
  return <ListPanel {...{ page, toolbar, tools, search }} {...(isSource && { onFocus: (row) => related.look(row) })} />;
}
