import type { PluginPage } from '@ob/renderer';
import { Loader } from '@ob/ui';
import { lazy, Suspense } from 'react';

const View = lazy(() => import('./market-view').then(({ MarketView }) => ({ default: MarketView })));

/** The market as a page, begun with one of its lists or without. */
export const MarketSheet = ({ begin }: { begin?: string }) => (
  <Suspense fallback={<Loader tip="加载中..." />}>
    <View {...(begin && { begin })} />
  </Suspense>
);

/** What "行情" in the plugin bar opens. It asks for nothing while nobody sees it. */
export const MarketPage: PluginPage = ({ isShown }) => isShown && <MarketSheet />;

/** The user's own securities. */
export const MyStockPage = () => <MarketSheet begin="own" />;
