import { FilterCatalog, formatDate, toDisposable } from '@ob/trade';
import { Button, ListPanel, openInForm, pageOf, storedChoices, TabStrip } from '@ob/ui';
import { reaction } from 'mobx';
import { useState } from 'react';
import type { EtfInfo } from '../../common/etf-store';
import { etfProfits, etfStore, etfTagStore } from '../../page/stores';
import { fundFilters, fundList } from '../common/fund-list';
import './fund-list.css';

function noteOf(): string {
  if (etfStore.isLoading && !etfStore.ETFBaseInfo.length) return 'ETF列表加载中';
  const { oldSince } = etfProfits;
  return etfStore.fault || (oldSince ? `连接中断，以下为 ${formatDate('hh:mm:ss', new Date(oldSince))} 的利润` : '');
}

const describe = () =>
  fundList({
    profits: etfProfits,
    funds: () => etfStore.ETFArbitrageBaseInfo,
    onFunds(listener) {
      const stop = reaction(() => [etfStore.ETFArbitrageBaseInfo, etfStore.fault, etfStore.isLoading], listener);
      const states = etfProfits.onStateChange(listener);
      return toDisposable(() => {
        stop();
        states.dispose();
      });
    },
    note: noteOf,
    // while prices move its rows do, too
    open: openInForm(({ etf }) => {
      const { etfcode0: stkcode, ofname: name, market, ofcode } = etf as EtfInfo;
      etfTagStore.addNewTag({ stkcode, name, market, ofcode });
    }),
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
