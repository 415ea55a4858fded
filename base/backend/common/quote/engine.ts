import type { TradeRow } from '../../../core/common/trade/row';

// Live quotes come on two levels: the ordinary quotes, and those of the paid feed with its deeper book. The trading
// plugin has an engine for each; everybody else gets at them through a `QuoteEngine`, in an embedded view too.

export type Level = 'level1' | 'level2';

export interface SubInfo {
  code: string;
  market: string;
  type: string;
  [more: string]: unknown;
}

/** Without `subId` the subscription failed. */
export interface SubResult {
  subId?: string;
  [more: string]: unknown;
}

export type OnQuote = (quote: TradeRow) => void;
/** `errno` tells of an error. */
export type OnStatus = (status: TradeRow) => void;

export interface QuoteEngine {
  sub(subInfo: SubInfo, onData: OnQuote, onStatus: OnStatus): SubResult | Promise<SubResult>;
  /** False, or a number below 0, when nothing was cancelled. */
  unsub(subId: string): unknown;
  /** The last quote of an instrument, named as code:market. */
  getLastStock?(stock: string): unknown;
}

/** The engine that `load` gives, which is asked for with the first call. Without one, subscriptions fail. */
export function lazyEngine(load: () => Promise<QuoteEngine | undefined>): QuoteEngine {
  let engine: Promise<QuoteEngine | undefined> | undefined;
  const get = async () => {
    engine ??= load();
    const loaded = await engine.catch(() => undefined);
    // the plugin may come later
    if (!loaded) engine = undefined;
    return loaded;
  };
  return {
    sub: async (...args) => (await get())?.sub(...args) ?? {},
    unsub: async (subId) => (await get())?.unsub(subId) ?? false,
    getLastStock: async (stock) => (await get())?.getLastStock?.(stock),
  };
}
