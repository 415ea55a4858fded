import { checkFutureInfo } from '@ob/renderer';
import { HGROUP, Loader, VGROUP, View } from '@ob/ui';
import { useEffect, useState } from 'react';
import { QueryTabs } from '../../query-panels/page/query-tabs';
import type { MenuPageProps } from '../../screens/page/menu-pages';
import { HedgePanel } from './hedge-panel';
import { HedgePreview } from './hedge-preview';
import '../../order-entry/page/order-page.css';

/** Shares hedged with futures. */
export default function HedgePage({ isShown }: MenuPageProps) {
  const [isReady, setReady] = useState(false);
  useEffect(() => {
    // contracts are asked for when they are first needed
    void checkFutureInfo().then(() => setReady(true));
  }, []);
  if (!isReady) return <Loader tip="期货信息加载中" />;
  return (
    <VGROUP id="hedgePage" className="order-page">
      <HGROUP id="hedgePage:order" height={440}>
        <View width={640}>
          <HedgePanel isShown={isShown} />
        </View>
        <View>
          <HedgePreview />
        </View>
      </HGROUP>
      <QueryTabs />
    </VGROUP>
  );
}
