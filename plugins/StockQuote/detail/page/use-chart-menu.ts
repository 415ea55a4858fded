import { IntradayChart, type IntradayHost, type KlineHost } from '@ob/charts';
import type { QuotedStock } from '@ob/trade';
import { Menu } from '@ob/ui';
import { useEffectEvent, useState } from 'react';
import { getTimeStyle, saveTimeStyle } from '../../overlay/page/overlay-preferences';
import { useOwnMark } from '../../own/page/own-stocks';
import { canTrade, openQuickOrder, useQuickOrders } from '../../quick-orders/page/quick-orders';
import { type ChartMenuEntry, chartMenu } from '../common/chart-menu';

export interface ChartMenuUse {
  stock: QuotedStock;
  /** The chart has one day, which can be drawn in several ways. */
  isDay: boolean;
  /** It stands among orders, where a price is for them. */
  isTrade?: boolean | undefined;
  /** Asks what is to be laid over it. */
  onOverlays?: (() => void) | undefined;
  /** Shows the drawing tools. */
  onDraw?: (() => void) | undefined;
}

/** The context menu of a chart, and how the user wants a day drawn. */
export function useChartMenu({ stock, isDay, isTrade, onOverlays, onDraw }: ChartMenuUse) {
  const [timestyle, setTimeStyle] = useState(getTimeStyle);
  const own = useOwnMark(stock);
  const ordersOf = useQuickOrders();
  const hasPrice = !isTrade && canTrade(stock);

  const pick = ({ command, order }: ChartMenuEntry, price = '') => {
    if (order) openQuickOrder(order, stock, price, true);
    else if (command === 'own') own?.change();
    else if (command === 'overlays') onOverlays?.();
    else if (command === 'draw') onDraw?.();
    else if (command) {
      saveTimeStyle(command);
      setTimeStyle(command);
    }
  };
  const open = useEffectEvent((event: MouseEvent, chart: KlineHost['chart'] | IntradayHost['chart']) => {
    const read = hasPrice && chart instanceof IntradayChart ? chart.getcurprice() : undefined;
    // before the first quote there is none, and nothing to order at
    const price = read?.price ? read.text : undefined;
    const groups = chartMenu({
      ...{ isOwn: own?.isOwn, canOverlay: onOverlays !== undefined, canDraw: onDraw !== undefined },
      ...{ price, orders: ordersOf(), timestyle: isDay ? timestyle : undefined },
    });
    const options = groups.flatMap((group, at) => [...(at ? ['__seperator__' as const] : []), ...group]);
    if (options.length) Menu.show(event, { className: 'ContextMenu', options }, (entry) => pick(entry, price));
  });
  const listen = ({ chart }: KlineHost | IntradayHost) => chart?.on('contextmenu', (event) => open(event, chart));
  return { timestyle, listen };
}
