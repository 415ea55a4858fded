import { SYNC_ACCT_DATAFILTER } from '@ob/trade';
import { ListPanel, ListTabs, RefreshBtn } from '@ob/ui';
import { useState } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { pageOf } from '../../query-panels/page/list-host';
import { SyncButton } from '../../query-panels/page/sync-button';
import { contractDesk } from './contract-desk';
import { ContractPanel } from './contract-panel';
import { counterLists } from './counter-lists';
import { pushedContracts } from './pushed-contracts';

const PUSHED = 'InstrContractQry';

/** Whether the user has accounts that trade on credit. */
export const hasCredit = () =>
  tradeCacheStore.getAsset().some((account) => account.isCreditAsset() && !account.isUnavailable());

/** What credit accounts have borrowed: as the firm pushes it, and where its counter has to be asked. */
export function CreditTabs({ toolbar, user }: { toolbar: Element | null; user: unknown }) {
  const [tab, setTab] = useState(PUSHED);
  return (
    <ListTabs
      {...{ label: '信用合约', toolbar, value: tab, onChange: setTab }}
      tabs={[
        {
          ...{ id: PUSHED, label: '两融合约' },
          content: (bar) => (
            <ListPanel
              page={pageOf(PUSHED, user, pushedContracts)}
              toolbar={bar}
              tools={<SyncButton datafilter={SYNC_ACCT_DATAFILTER.FILTER_CREDIT_CONTRACT_AND_CASH_PRIVATE} />}
            />
          ),
        },
        ...(contractDesk.accounts.length
          ? [
              {
                ...{ id: 'CreditContractQry', label: '柜台合约' },
                content: (bar: Element | null) => <ContractPanel toolbar={bar} user={user} />,
              },
            ]
          : []),
        ...counterLists.map(({ id, label, pause, describe }) => ({
          ...{ id, label },
          content: (bar: Element | null) => {
            const page = pageOf(id, user, describe);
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
