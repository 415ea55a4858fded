import { AppDispatcher, DB, useActions } from '@ob/renderer';
import {
  ActionTypes,
  PBDicts as F,
  isRecord,
  LangUtil,
  type ListPage,
  systemClock,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { ListPanel, ListTabs } from '@ob/ui';
import { useEffect, useRef, useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { BasisChart, type Contract } from './basis-chart';
import { basisMonitorPage, hedgeManagerPage, latestHedge, watchBasis } from './hedge-lists';
import { hedgeOrders } from './hedge-orders';
import './hedge-control.css';

const tabs = ['HedgeBasisPanel', 'HedgeBasisMonitor', 'HedgeManager'] as const;
const [CHART, MONITOR, MANAGER] = tabs;
const FORM_AFTER = 10;

export interface HedgeControlPanelProps {
  /** Of the order form: its basis is drawn. */
  contract: Contract | undefined;
  /** Whether the day's hedges are on show, of which each has a story. */
  onManager?(isShown: boolean): void;
}

/** Beside the hedge order form: the basis of its contract, the hedges that wait for theirs, and all of the day. */
export function HedgeControlPanel({ contract, onManager }: HedgeControlPanelProps) {
  const [tab, setTab] = useState<string>(CHART);
  const open = (id: string) => {
    setTab(id);
    onManager?.(id === MANAGER);
  };
  useActions((action) => {
    if (action.type !== ActionTypes.HEDGE_SKIP_MONITOR_TAB_POSITION) return;
    const wanted = textOf(action['id']);
    const next = tabs[Number(wanted)] ?? tabs.find((id) => id === wanted);
    if (!next || next === tab) return;
    open(next);
    const { market, stkcode } = isRecord(action['data']) ? action['data'] : {};
    const stock = tradeCacheStore.stock(textOf(market), textOf(stkcode));
    // once the tab is there
    if (stock) systemClock.after(FORM_AFTER, () => hedgeOrders().formState.takeSecurity(stock));
  });
  return (
    <ListTabs
      label="期现监控"
      value={tab}
      onChange={open}
      tabs={[
        { id: CHART, label: LangUtil.Lang(CHART), content: () => <BasisChart contract={contract} /> },
        {
          ...{ id: MONITOR, label: LangUtil.Lang(MONITOR) },
          content: (toolbar) => <HedgeList page={basisMonitorPage()} toolbar={toolbar} />,
        },
        {
          ...{ id: MANAGER, label: LangUtil.Lang(MANAGER) },
          content: (toolbar) => <HedgeManager page={hedgeManagerPage()} toolbar={toolbar} />,
        },
      ]}
    />
  );
}

interface HedgeListProps {
  page: ListPage;
  toolbar: Element | null;
  onFocus?(row: TradeRow | undefined): void;
}

function HedgeList(props: HedgeListProps) {
  useEffect(() => {
    const watching = watchBasis();
    return () => watching.dispose();
  }, []);
  return <ListPanel {...props} />;
}

/** Says whose story is to be shown: that of the row with the focus, or else of the first one. */
function HedgeManager(props: HedgeListProps) {
  const focused = useRef<TradeRow>(undefined);
  const tell = () => {
    const row = focused.current ?? latestHedge();
    if (!row) return;
    AppDispatcher.handleViewAction({
      ...{ type: ActionTypes.HEDGE_MANAGER_QUERY_PARAMS },
      data: {
        type: DB.HEDGE_ORDER_TRACE,
        id: row[F.FN_KID],
        projectid: row[F.FN_EX_HEDGE_STOCK_PROJECTID],
      },
    });
  };
  useActions((action) => {
    if (action.type === ActionTypes.HEDGE_DEFAULT_TRACE_DATA) tell();
  });
  return (
    <HedgeList
      {...props}
      onFocus={(row) => {
        focused.current = row;
        tell();
      }}
    />
  );
}
