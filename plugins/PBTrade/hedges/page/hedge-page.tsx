/*
 * Lays out the hedge page: the form for both legs on the left, the hedge's controls and its trace
 * on the right, and the query lists supplied as the page's Lists. Nothing but a loader is shown
 * until the futures information is there. The layout goes to the common OrderPage as a set of
 * parts, and the right side shares the form's contract through hedgeOrders.
 */
import { checkFutureInfo, type MenuPageProps, PB_MENU } from '@ob/renderer';
import { Button, HGROUP, Loader, View } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { useLoaded } from '../../data/page/use-loaded';
import { OrderPage, type OrderPageParts } from '../../order-entry/page/order-page';
import { HedgeQueryBoard } from './hedge-board';
import { HedgeControlPanel } from './hedge-control';
import { hedgeOrders } from './hedge-orders';
import { HedgePanel } from './hedge-panel';
import { HedgeTrace, useTrace } from './hedge-trace';

/** Both legs of the order beside what has become of hedges. */
const HedgeDesk = ({ isShown }: { isShown: boolean }) => (
  <HGROUP id="hedgePage:order">
    <View width={640}>
      <HedgePanel isShown={isShown} />
    </View>
    <View className="hedge-side">
      <HedgeSide />
    </View>
  </HGROUP>
);

/**
 * The one tab has no forms of its own, since HedgeDesk takes the place of the panel under the same
 * 'hedge' key.
 */
const parts: OrderPageParts = {
  catalog: 'hedge',
  tabs: [{ type: 'hedge', menuid: PB_MENU.HEDGE_INST, forms: [] }],
  panels: { hedge: HedgeDesk },
  noAlgorithms: true,
  ...{ height: 440, formHeight: 396, Lists: HedgeQueryBoard },
};

/** Shares hedged with futures. */
export default function HedgePage({ isShown }: MenuPageProps) {
  // The form deals in contracts, so the page waits for their information first.
  const isReady = useLoaded(checkFutureInfo);
  return isReady ? <OrderPage parts={parts} isShown={isShown} /> : <Loader tip="期货信息加载中" />;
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
          // The button for the trace exists just while the manager is listed. Leaving that list
          // therefore closes the trace as well, or it would stay open beside the wrong list.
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
