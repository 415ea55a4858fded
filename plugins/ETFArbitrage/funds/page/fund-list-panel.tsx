import { FilterCatalog, toDisposable } from '@ob/trade';
import { Button, ListPanel, pageOf, storedChoices, TabStrip } from '@ob/ui';
import { reaction } from 'mobx';
import { useState } from 'react';
import { etfProfits, etfStore, etfTagStore } from '../../page/stores';
import { fundFilters, fundList } from '../common/fund-list';
import './fund-list.css';

const describe = () =>
  fundList({
    profits: etfProfits,
    funds: () => etfStore.ETFArbitrageBaseInfo,
    onFunds: (listener) =>
      toDisposable(reaction(() => [etfStore.ETFArbitrageBaseInfo, etfStore.fault, etfStore.isLoading], listener)),
    note: () => (etfStore.isLoading && !etfStore.ETFBaseInfo.length ? 'ETF列表加载中' : etfStore.fault),
    open: ({ etfcode0: stkcode, ofname: name, market, ofcode }) =>
      etfTagStore.addNewTag({ stkcode, name, market, ofcode }),
  });

const ALL = 'allEtfList';

/** All ETFs that there may be something to gain from. A double click begins with one. */
export function FundListPanel() {
  const [page] = useState(() =>
    pageOf('etflist', describe, (place) => new FilterCatalog(fundFilters(etfProfits), storedChoices(place))),
  );
  return (
    <section className="panel funds" aria-label="ETF列表">
      <TabStrip
        label="ETF列表"
        tabs={[{ id: ALL, label: '全部ETF' }]}
        value={ALL}
        onChange={() => {}}
        tools={
          <Button size="s" onClick={() => void etfStore.loadBaseInfo()}>
            刷新
          </Button>
        }
      />
      <ListPanel page={page} hasTicks={false} />
    </section>
  );
}
