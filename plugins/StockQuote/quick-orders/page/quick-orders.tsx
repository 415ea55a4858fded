import { isIndexCode } from '@ob/charts';
import { AppDispatcher, host, PluginPart } from '@ob/renderer';
import { LangUtil, processLog, type QuotedStock } from '@ob/trade';
import { Popup } from '@ob/ui';
import { useEffect } from 'react';
import { type QuickEntry, quickEntries } from '../common/quick-entries';

// Another plugin has the forms for quick orders: where there is none, none is offered.

const ORDERS = 'StockTrade';
const ends = new Set<unknown>([`${ORDERS}:DO_ORDER_SUCC`, `${ORDERS}:CLOSE_QUICK_TRADE`]);

export const canTrade = ({ market, code }: Pick<QuotedStock, 'market' | 'code'>) =>
  market !== 'sect' && !isIndexCode(market, code);

/** Answers what the user can order by a click on a price. */
export function useQuickOrders(): () => readonly QuickEntry[] {
  useEffect(() => {
    if (!host.menus.isPlugin(ORDERS)) return;
    host.pluginStore.loadPlugin(ORDERS).catch((error: unknown) => {
      processLog.error('[StockQuote] no quick orders:', error);
    });
  }, []);
  return () =>
    quickEntries.filter(({ form }) => {
      const mayOrder = host.pluginStore.getAPI(`${ORDERS}:${form}`);
      return typeof mayOrder === 'function' && Boolean(mayOrder());
    });
}

/** `price`: as it was read where it was clicked. `isOfChart`: somebody need not have asked for it or offered it. */
export function openQuickOrder(
  entry: QuickEntry,
  { market, code }: QuotedStock,
  price: string,
  isOfChart = false,
): void {
  let isSending = false;
  const form = {
    ...{ market, code, price, isOfChart, opType: entry.opType },
    onSending(isOnItsWay: boolean) {
      isSending = isOnItsWay;
    },
  };
  const popup = Popup.show({
    ...{ className: 'QuickOrder-Wrap', title: LangUtil.Lang('FastTransactions'), closable: true, disableEnter: true },
    content: <PluginPart part={`${ORDERS}:${entry.form}`} {...form} />,
    // what becomes of an order is told in its form
    popupClosing: () => isSending,
    popupWillClose: () => listening.dispose(),
  });
  // one that has to be answered first keeps others from opening
  if (popup.isClosed) return;
  const listening = AppDispatcher.register(({ action }) => {
    if (ends.has(action.type)) popup.destroy();
  });
}
