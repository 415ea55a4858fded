import { SYNC_ACCT_DATAFILTER, storeEvent } from '@ob/trade';
import { Button, ListPanel, type ListTab, ListTabs, RefreshBtn } from '@ob/ui';
import { useState, useSyncExternalStore } from 'react';
import { creditCounterOf } from '../../data/common/credit-counters';
import { tradeCacheStore } from '../../data/page/trade-data';
import { lendingPlace } from '../../lending/page/lending-place';
import { tradePage } from '../../lists/page/list-host';
import { SyncButton } from '../../lists/page/sync-button';
import { ContractPanel } from './contract-panel';
import { counterLists } from './counter-lists';
import { pushedContracts } from './pushed-contracts';

const usable = () =>
  tradeCacheStore.getAsset().filter((account) => account.isCreditAsset() && !account.isUnavailable());

function followAccounts(changed: () => void): () => void {
  const listening = tradeCacheStore.on(storeEvent.AssetChange, changed);
  return () => listening.dispose();
}

/** Whether the user has accounts that trade on credit. He may be given the first one while he works. */
export const useHasCredit = (): boolean => useSyncExternalStore(followAccounts, () => usable().length > 0);

/** Each where some account has such contracts. */
const contractTabs = (): ListTab[] => {
  const asked = usable().filter((account) => creditCounterOf(account)).length;
  const pushed: ListTab = {
    ...{ id: 'InstrContractQry', label: '两融合约' },
    content: (toolbar) => (
      <ListPanel
        page={tradePage('InstrContractQry', pushedContracts)}
        toolbar={toolbar}
        tools={<SyncButton datafilter={SYNC_ACCT_DATAFILTER.FILTER_CREDIT_CONTRACT_AND_CASH_PRIVATE} />}
      />
    ),
  };
  const ofCounters: ListTab = {
    ...{ id: 'CreditContractQry', label: '柜台合约' },
    content: (toolbar) => <ContractPanel toolbar={toolbar} />,
  };
  return [...(usable().length > asked ? [pushed] : []), ...(asked ? [ofCounters] : [])];
};

/**
 * What credit accounts have borrowed: as the firm pushes it, and where its counter has to be asked. The lists have many
 * tools, so they get a line of their own.
 */
export function CreditTabs() {
  const contracts = contractTabs();
  const [tab, setTab] = useState(contracts[0]?.id ?? '');
  return (
    <ListTabs
      {...{ label: '信用合约', value: tab, onChange: setTab }}
      more={
        <Button size="s" title="借入券源、跟踪申请、展期合约" onClick={() => void lendingPlace.open()}>
          专项融券
        </Button>
      }
      tabs={[
        ...contracts,
        ...counterLists.map(({ id, label, pause, describe }) => ({
          ...{ id, label },
          content: (bar: Element | null) => {
            const page = tradePage(id, describe);
            return (
              <ListPanel
                page={page}
                toolbar={bar}
                tools={<RefreshBtn countNum={pause} onClick={() => page.reload()} />}
              />
            );
          },
        })),
      ]}
    />
  );
}
