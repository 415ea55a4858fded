/*
 * Lists the market share of the ETFs that can be arbitraged, from the fund list of `etfStore` and
 * the figures of `etfMatchSummary`. Both are turned into events for a live source while the tab is
 * shown.
 */
import { Emitter, FilterCatalog, liveSource, type TradeRow } from '@ob/trade';
import { ListPanel, pageOf, RefreshBtn } from '@ob/ui';
import { reaction } from 'mobx';
import { useEffect } from 'react';
import { etfMatchSummary, etfStore } from '../../page/stores';
import { marketShare } from '../common/market-share';
import { useSeen } from './use-seen';

/** ETFs that can be arbitraged, told anew with each summary. */
const funds = () => etfStore.ETFArbitrageBaseInfo.map((row): TradeRow => ({ ...row, kid: row.etfcode0 }));
const changes = new Emitter<Iterable<TradeRow>>();
const notes = new Emitter<boolean>();

const describe = () =>
  marketShare({
    summaryOf: (market, etfcode) => etfMatchSummary.of(market, etfcode),
    source: liveSource({
      ...{ all: funds, onChange: changes.event, onNote: notes.event },
      // A fault takes precedence over the loading note; with neither, the note is empty.
      note: () => etfMatchSummary.fault || (etfMatchSummary.isLoading ? '查询中...' : ''),
    }),
  });

export function MarketShareTab({ toolbar, isShown }: { toolbar: Element | null; isShown: boolean }) {
  useEffect(() => {
    if (!isShown) return;
    const listening = etfMatchSummary.onChange(() => {
      changes.fire(funds());
      notes.fire(false);
    });
    // `ETFArbitrageBaseInfo` is observable state, so a reaction tells when the fund list is
    // replaced without a new summary.
    const follow = reaction(
      () => etfStore.ETFArbitrageBaseInfo,
      () => notes.fire(true),
    );
    return () => {
      listening.dispose();
      follow();
    };
  }, [isShown]);
  // Unlike the effect above, this also heeds the window: behind another page the summary stops,
  // though the listeners stay.
  useSeen(isShown, (isSeen) => (isSeen ? etfMatchSummary.start() : etfMatchSummary.stopUpdateSummary()));
  return (
    <ListPanel
      page={pageOf('EtfMarketShareQry', describe, (): FilterCatalog => new FilterCatalog({}))}
      toolbar={toolbar}
      hasTicks={false}
      tools={<RefreshBtn countNum={3} onClick={() => void etfMatchSummary.refresh()} />}
    />
  );
}
