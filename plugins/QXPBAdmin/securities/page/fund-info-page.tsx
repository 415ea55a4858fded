/*
 * Two tabs show ETFs and the firm's products. The product tab is a single query page; the ETF tab
 * keeps the focused row in state and derives from it both the facts and the query for the
 * constituents below.
 */
import { type TradeRow, textOf } from '@ob/trade';
import { Empty, ResizePanel, Tabs } from '@ob/ui';
import { useState } from 'react';
import { Facts } from '../../forms/page/facts';
import { UniversalQuery } from '../../forms/page/universal-query';
import { dictionaries } from '../../page/admin-host';
import { constituentsPage, etfFacts, etfPage, productPage } from '../common/fund-pages';
import './fund-info-page.css';

/** What ETFs are made of, and the products of the firm. */
export default function FundInfoPage() {
  return (
    <Tabs noPersist className="admin-tabs">
      <div className="universal-tab" data-id="etf" data-label="ETF信息">
        <Etfs />
      </div>
      <div className="universal-tab" data-id="fund" data-label="产品信息">
        <UniversalQuery config={productPage} />
      </div>
    </Tabs>
  );
}

function Etfs() {
  const [row, setRow] = useState<TradeRow>();
  // Only these three fields are handed to the constituents query, while the facts use the whole
  // row. Until a row is focused this is undefined, and the hint is shown instead of a query that
  // has no ETF to ask about.
  const about = row && { market: row['market'], ofcode: row['ofcode'], chaneltype: row['chaneltype'] };
  return (
    <div className="admin-panes">
      <ResizePanel position="bottom" height="50%" minHeight={160}>
        <UniversalQuery config={etfPage} onFocus={setRow} />
      </ResizePanel>
      {about ? (
        <div className="etf-detail">
          <Facts
            title="ETF基本信息"
            facts={etfFacts(row, (dictitem, code) => dictionaries.getDictSubItemName(dictitem, textOf(code)))}
          />
          <UniversalQuery config={constituentsPage} about={about} />
        </div>
      ) : (
        <Empty title="选择上方的ETF，查看其基本信息和成分股" />
      )}
    </div>
  );
}
