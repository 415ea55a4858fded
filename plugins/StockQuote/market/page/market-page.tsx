import type { PluginPage } from '@ob/renderer';
import { Loader } from '@ob/ui';
import { type ComponentType, useEffect, useState } from 'react';

/** What "行情" in the plugin bar opens. It asks for nothing while nobody sees it. */
export const MarketPage: PluginPage = ({ isShown }) => {
  const [{ View }, setLoaded] = useState<{ View?: ComponentType }>({});
  useEffect(() => void import('./market-view').then(({ MarketView }) => setLoaded({ View: MarketView })), []);
  return isShown && (View ? <View /> : <Loader tip="加载中..." />);
};
