import { processLog } from '../../../core/common/process-log';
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

/** An engine as the trading plugin registers it; nothing when it is none. */
export function engineOf(impl: unknown): QuoteEngine | undefined {
  const { getInstance } = Object(impl) as { getInstance?: () => PluginEngine };
  if (typeof getInstance !== 'function') return undefined;
  const engine = getInstance.call(impl);
  return {
    sub: (...args) => engine.sub(...args),
    unsub: (subId) => engine.unsub(subId),
    getLastStock(stock) {
      const [code = '', market = ''] = stock.split(':');
      return engine.getLastStock?.(market, code);
    },
  };
}

type PluginEngine = Pick<QuoteEngine, 'sub' | 'unsub'> & { getLastStock?(market: string, code: string): unknown };

/** The engine that `load` gives, which is asked for with the first call. Without one, subscriptions fail. */
export function lazyEngine(load: () => Promise<QuoteEngine | undefined>): QuoteEngine {
  let engine: Promise<QuoteEngine | undefined> | undefined;
  const get = async () => {
    engine ??= load();
    const loaded = await engine.catch((error) => void processLog.error('[QuoteSub][init]', error));
    if (!loaded) {
      processLog.error('[QuoteSub][init]PBTrade 模块未有效加载');
      // the plugin may come later
      engine = undefined;
    }
    return loaded;
  };
  return {
    sub: async (...args) => (await get())?.sub(...args) ?? {},
    unsub: async (subId) => (await get())?.unsub(subId) ?? false,
    getLastStock: async (stock) => (await get())?.getLastStock?.(stock),
  };
}
