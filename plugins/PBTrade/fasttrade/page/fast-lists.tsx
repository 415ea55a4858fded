import { User } from '@ob/renderer';
import { type ListDescription, storeEvent, textOf } from '@ob/trade';
import { Button, ListPanel, ListTabs } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect } from 'react';
import { tradeCacheStore } from '../../data/page/trade-data';
import { createCatalog } from '../../query-panels/page/filter-host';
import { cacheSource, listHost, listPages, newList } from '../../query-panels/page/list-host';
import { SyncButton } from '../../query-panels/page/sync-button';
import { accountOrders, type FastListHost, openOrders } from '../common/fast-lists';
import { canCancel, type FastCancel } from './fast-cancel';
import type { FastDesk } from './fast-host';

const { CalcOrderChange } = storeEvent;
const orders = cacheSource(() => tradeCacheStore.getOrder(), CalcOrderChange);

export type FastTab = 'instr' | 'fund' | 'order';

export interface FastListsProps {
  desk: FastDesk;
  cancels: FastCancel;
  tab: FastTab;
  onTab(tab: FastTab): void;
}

/** What the chosen account has ordered and holds. */
export const FastLists = observer(function FastLists({ desk, cancels, tab, onTab }: FastListsProps) {
  const { screen, account, settings } = desk;
  const projectid = textOf(account?.['projectid']);
  const host: FastListHost = {
    ...{ ...listHost(orders, []), id: screen.id, canCancel },
    projectid: () => desk.account?.['projectid'],
  };
  const pageOf = (name: string, describe: () => ListDescription) =>
    listPages.get(`${screen.id}.${name}`, User.PB_USERINFO.uid, () =>
      newList(describe(), createCatalog({ tabIndex: `${screen.id}.${name}` })),
    );
  const { cancle, allCancle } = settings.keys;
  const captionOf = (text: string, key = '') => `${text} ${key.toUpperCase()}`;
  return (
    <ListTabs
      label="账户记录"
      value={tab}
      onChange={(id) => onTab(id as FastTab)}
      tabs={[
        {
          ...{ id: 'instr', label: captionOf('可撤单', settings.keys.esc) },
          content: (toolbar) => (
            <div className="open-orders" data-panel="instr">
              <AccountList
                key={projectid}
                page={pageOf('open', () => openOrders(host))}
                toolbar={toolbar}
                ticks={cancels.ticks}
                tools={
                  <>
                    <Button size="s" onClick={() => void cancels.cancel('all')}>
                      {captionOf('全撤', allCancle)}
                    </Button>
                    <Button size="s" onClick={() => void cancels.cancel('one')}>
                      {captionOf('撤单', cancle)}
                    </Button>
                    <SyncButton />
                  </>
                }
              />
            </div>
          ),
        },
        {
          ...{ id: 'order', label: captionOf('今日委托', settings.keys.order) },
          content: (toolbar) => (
            <AccountList
              key={projectid}
              page={pageOf('orders', () => accountOrders(host))}
              {...{ toolbar }}
              tools={<SyncButton />}
            />
          ),
        },
      ]}
    />
  );
});

/** The rows belong to the account: another one has others. */
function AccountList(props: React.ComponentProps<typeof ListPanel>) {
  const { page } = props;
  useEffect(() => page.reload(), [page]);
  return <ListPanel {...props} />;
}
