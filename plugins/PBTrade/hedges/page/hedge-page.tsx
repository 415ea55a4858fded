import type { MenuPageProps } from '@ob/renderer';
import { api, checkFutureInfo, PB_MENU } from '@ob/renderer';
import { Button, HGROUP, Loader, VGROUP, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useEffect, useState } from 'react';
import { useLoaded } from '../../data/page/use-loaded';
import { HedgeQueryBoard } from './hedge-board';
import { HedgeControlPanel } from './hedge-control';
import { hedgeOrders } from './hedge-orders';
import { HedgePanel } from './hedge-panel';
import { HedgeTrace, useTrace } from './hedge-trace';
import '../../order-entry/page/order-page.css';

/** Shares hedged with futures: the order form, what has become of hedges beside it, and the day's lists. */
export default function HedgePage({ isShown }: MenuPageProps) {
  const isReady = useLoaded(checkFutureInfo);
  useEffect(() => {
    if (isShown) api.setCurrentMenuID(PB_MENU.HEDGE_INST);
  }, [isShown]);
  if (!isReady) return <Loader tip="期货信息加载中" />;
  return (
    <VGROUP id="hedgePage" className="order-page">
      <HGROUP id="hedgePage:order" height={440} minHeight={360}>
        <View width={640}>
          <HedgePanel isShown={isShown} />
        </View>
        <View className="hedge-side">
          <HedgeSide />
        </View>
      </HGROUP>
      <HedgeQueryBoard />
    </VGROUP>
  );
}

/** The story of a hedge is told where the hedges are listed. */
const HedgeSide = observer(function HedgeSide() {
  const trace = useTrace();
  const [isListed, setListed] = useState(false);
  return (
    <>
      <HedgeControlPanel
        contract={hedgeOrders().formState.order.stock}
        onManager={(isManager) => {
          setListed(isManager);
          if (!isManager) trace.close(false);
        }}
      />
      {isListed && !trace.isOpen && (
        <Button className="openHedgeOrderTrace" size="s" onClick={trace.open}>
          轨迹
        </Button>
      )}
      {trace.isOpen && <HedgeTrace isClosing={trace.isClosing} onClose={() => trace.close()} />}
    </>
  );
});
