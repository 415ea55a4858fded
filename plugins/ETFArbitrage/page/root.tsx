import { BottomTabs } from '../lists/page/bottom-tabs';
import { QuickOrder } from '../quick-order/page/quick-order';

export function Root() {
  return (
    <main className="etf-window">
      <section className="panel funds" aria-label="ETF列表" />
      <section className="panel panels" aria-label="套利面板" />
      <div className="side">
        <QuickOrder />
      </div>
      <div className="bottom">
        <BottomTabs />
      </div>
    </main>
  );
}
