/*
 * Lays out the window: the fund list and the arbitrage panels, with quick orders at the side and
 * the tabs of lists at the bottom.
 */
import { FundListPanel } from '../funds/page/fund-list-panel';
import { BottomTabs } from '../lists/page/bottom-tabs';
import { ArbitragePanels } from '../panels/page/arbitrage-panels';
import { QuickOrder } from '../quick-order/page/quick-order';

export function Root() {
  return (
    <main className="etf-window">
      <FundListPanel />
      <ArbitragePanels />
      <div className="side">
        <QuickOrder />
      </div>
      <div className="bottom">
        <BottomTabs />
      </div>
    </main>
  );
}
