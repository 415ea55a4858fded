import { AppDispatcher, host, useActions } from '@ob/renderer';
import { isRecord, isSameStock, processLog, type QuotedStock, textOf } from '@ob/trade';
import { useEffect, useState } from 'react';
import { useQuoteKeys } from './quote-keys';

// The user's own securities. Another plugin keeps their list: where there is none, nothing that leads to it is offered.

const LIST = 'MyStock';

export interface OwnStock extends QuotedStock {
  /** The user wants to hear of its price. */
  hasBell: boolean;
}

function listed(): readonly OwnStock[] {
  const getList = host.pluginStore.getAPI(`${LIST}:getList`);
  const list: unknown = typeof getList === 'function' ? getList() : [];
  return Array.isArray(list) ? list.filter(isRecord).map(stockOf) : [];
}

const stockOf = ({ market, code, name, conds }: Readonly<Record<string, unknown>>): OwnStock => {
  return { market: textOf(market), code: textOf(code), name: textOf(name), hasBell: isRecord(conds) };
};

/** Nothing in a terminal without such a list. */
export function useOwnStocks(): readonly OwnStock[] | undefined {
  const isThere = host.menus.isPlugin(LIST);
  const [stocks, setStocks] = useState(listed);
  useEffect(() => {
    if (!isThere) return;
    host.pluginStore.loadPlugin(LIST).then(
      () => setStocks(listed()),
      (error: unknown) => processLog.error('[StockQuote] the own securities are not known:', error),
    );
  }, [isThere]);
  useActions(({ type }) => {
    if (textOf(type).startsWith(`${LIST}:`)) setStocks(listed());
  });
  return isThere ? stocks : undefined;
}

/** Puts a security on the list, or takes it away, with the prices at which the user wanted to hear of it. */
export function changeOwn({ market, code, name }: QuotedStock, own: readonly OwnStock[]): void {
  const stock = { market, code, name };
  const listed = own.find((one) => isSameStock(one, stock));
  AppDispatcher.handlePluginAction({ type: `${LIST}:${listed ? 'REMOVE_STOCK' : 'ADD_STOCK'}`, ...stock });
  if (listed?.hasBell) AppDispatcher.handlePluginAction({ type: `${LIST}:SET_STOCK_BELL`, ...stock, conds: {} });
}

/** To another place of the list. */
export function moveOwn({ market, code, name }: QuotedStock, to: number): void {
  AppDispatcher.handlePluginAction({ type: `${LIST}:MOVE_STOCK`, market, code, name, to });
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
  return { isOwn: own.some((one) => isSameStock(one, stock)), change: () => changeOwn(stock, own) };
}

/** The key that puts a security on the list, or takes it away: it is bound for as long as it is told. */
export function useOwnKey(own: OwnMark | undefined): string {
  const keys = host.prefs.getPref('shortcuts');
  const key = textOf(keys[own?.isOwn ? 'delete_mystock' : 'add_mystock']);
  useQuoteKeys(own ? { [key]: own.change } : {});
  return key;
}
