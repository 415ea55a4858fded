import { AppDispatcher, host, useActions } from '@ob/renderer';
import { isRecord, processLog, type QuotedStock, textOf } from '@ob/trade';
import { useEffect, useState } from 'react';
import { isSameStock } from '../../overlay/common/overlays';

// The user's own securities. Another plugin keeps their list: where there is none, nothing that leads to it is offered.

const LIST = 'MyStock';
const ADD = `${LIST}:ADD_STOCK`;
const REMOVE = `${LIST}:REMOVE_STOCK`;

const stockOf = ({ market, code, name }: Readonly<Record<string, unknown>>): QuotedStock => {
  return { market: textOf(market), code: textOf(code), name: textOf(name) };
};

function listed(): readonly QuotedStock[] {
  const getList = host.pluginStore.getAPI(`${LIST}:getList`);
  const list: unknown = typeof getList === 'function' ? getList() : [];
  return Array.isArray(list) ? list.filter(isRecord).map(stockOf) : [];
}

/** Nothing in a terminal without such a list. */
export function useOwnStocks(): readonly QuotedStock[] | undefined {
  const isThere = host.menus.isPlugin(LIST);
  const [stocks, setStocks] = useState(listed);
  useEffect(() => {
    if (!isThere) return;
    host.pluginStore.loadPlugin(LIST).then(
      () => setStocks(listed()),
      (error: unknown) => processLog.error('[StockQuote] the own securities are not known:', error),
    );
  }, [isThere]);
  useActions(({ type, ...action }) => {
    if (type !== ADD && type !== REMOVE) return;
    const stock = stockOf(action);
    const others = (before: readonly QuotedStock[]) => before.filter((one) => !isSameStock(one, stock));
    setStocks((before) => (type === ADD ? [...others(before), stock] : others(before)));
  });
  return isThere ? stocks : undefined;
}

export interface OwnMark {
  isOwn: boolean;
  /** Puts it on the list, or takes it away. */
  change(): void;
}

/** Whether a security is on that list. */
export function useOwnMark(stock: QuotedStock): OwnMark | undefined {
  const own = useOwnStocks();
  if (!own) return undefined;
  const isOwn = own.some((one) => isSameStock(one, stock));
  return { isOwn, change: () => AppDispatcher.handlePluginAction({ type: isOwn ? REMOVE : ADD, ...stock }) };
}
