/*
 * Shows the limits on option holdings, the purchase quotas and the degrees of risk as lists. Each
 * list gets a host whose source asks by function number and keys the rows that come back. The
 * panel of holdings synchronises the accounts before it reloads, while the two lists under tabs
 * only reload.
 */
import { type ListDescription, PB_LBM, queriedSource, SYNC_ACCT_DATAFILTER, systemClock, textOf } from '@ob/trade';
import { ListPanel, ListTabs, RefreshBtn } from '@ob/ui';
import { useState } from 'react';
import { syncAccounts } from '../../data/page/sync-accounts';
import { ask, tradeCacheStore } from '../../data/page/trade-data';
import type { SearchFilterKey } from '../../lists/common/filters';
import { rowHost, tradePage } from '../../lists/page/list-host';
import { keyed, limitHoldings, type OptionLimitsHost, purchaseQuotas, riskDegrees } from '../common/option-limits';

// Asked when they are first seen, and when the user wants to know anew.

async function query(funcid: number) {
  const { errcode, errmsg, data } = await ask(funcid, {});
  // Thrown, so that a refused query reaches the source as a failure and isn't taken for a list
  // without rows.
  if (errcode) throw new Error(errmsg);
  return keyed(data);
}

/**
 * Each call makes a source of its own. Quotas and risk therefore query separately, although both
 * ask for STOCKOPTION_QUOTA.
 */
const hostFor = (funcid: number): OptionLimitsHost => ({
  ...rowHost,
  source: queriedSource(() => query(funcid), systemClock),
  stockName: (market, stkcode) => textOf(tradeCacheStore.stock(market, stkcode)?.stkname),
});

interface PanelProps {
  toolbar: Element | null;
}

/** How many contracts accounts may have. */
export function StockOptionLimitHoldPanel({ toolbar }: PanelProps) {
  const page = tradePage('LimitHold', () => limitHoldings(hostFor(PB_LBM.STOCKOPTION_LIMITHOLD)));
  const refresh = async () => {
    // Awaited, so that the reload comes after the synchronisation. If this rejects, the list isn't
    // reloaded.
    await syncAccounts({ tradeType: 'stockOption', datafilter: SYNC_ACCT_DATAFILTER.FILTER_QQ_LIMITHOLD });
    page.reload();
  };
  return (
    <ListPanel {...{ page, toolbar }} tools={<RefreshBtn refreshSource="HoldQry" onClick={() => void refresh()} />} />
  );
}

/**
 * Describe is a function, so no source is made while the module loads.
 */
const lists: readonly { id: string; label: string; describe(): ListDescription<SearchFilterKey> }[] = [
  { id: 'qouta', label: '额度', describe: () => purchaseQuotas(hostFor(PB_LBM.STOCKOPTION_QUOTA)) },
  { id: 'riskDegree', label: '风险度', describe: () => riskDegrees(hostFor(PB_LBM.STOCKOPTION_QUOTA)) },
];

/** What accounts may spend on options, and how near their margin is to what they have. */
export function StockOptionQuotaRisk({ toolbar }: PanelProps) {
  // Has to match an id in lists letter for letter, in this spelling, for that tab to be the first
  // one shown.
  const [tab, setTab] = useState('qouta');
  return (
    <ListTabs
      {...{ label: '额度及风险度', toolbar, value: tab, onChange: setTab }}
      tabs={lists.map(({ id, label, describe }) => ({
        ...{ id, label },
        content: (bar) => {
          const page = tradePage(id, describe);
          return <ListPanel page={page} toolbar={bar} tools={<RefreshBtn onClick={() => page.reload()} />} />;
        },
      }))}
    />
  );
}
