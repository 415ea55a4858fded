import { names } from './names';

// What the screens of the second quote level and its engines call each other by.

const Events = {
  init: 'init.lv2plus',
  closeall: 'lv2plus.closeall',
  pause: 'lv2plus.pause',
  subStock: 'lv2plus.subStock',
  unsubStock: 'lv2plus.unsubStock',
  tick: 'lv2plus.tick',
  order: 'lv2plus.market_data_snapshot',
  noExist: 'lv2plus.secuNoExist',
  loginout: 'l2.loginout',
  login: 'l2.login',
} as const;

const amaPrivateStorKey = 'Settings:PBTrade:lv2AMAPrivInfo';

const markets = {
  ...{ sz: 0, sh: 1, ggt: 8, NT: 9 },
  ...{ DCE: 'D', CFFX: 'F', szgt: 'G', SHFE: 'H', CW: 'W', ZCE: 'Z' },
} as const;
const exchanges = { sh: 101, sz: 105 } as const;

export const quoteSubKeys = {
  /** The names under which the trading plugin offers its quote engines to others. */
  l1QuoteSubKey: 'PBTrade:L1QuoteSub',
  l2QuoteSubKey: 'PBTrade:L2QuoteSub',
  l2QuoteSubPlusKey: 'PBTrade:L2QuoteSubPlus',
  lv2: { panelStorKey: 'level2PanelInfo', amaPrivateStorKey, Events },
  Plus: { panelStorKey: 'lv2PlusPanelInfo', amaPrivateStorKey, Events },
  /** Names and codes of markets and exchanges: each one gives the other. */
  MarketType: bothWays(markets),
  ExchangeType: bothWays(exchanges),
  ExcdIdToMarket: { sh: 1, sz: 2 },
} as const;

const marketNames = new Map(
  [markets, exchanges].flatMap((table) => Object.entries(table).map(([name, code]) => [String(code), name])),
);

/** A market's name by its code or its exchange's number. What is no such code stays as it is. */
export function fixMarket(market: string | number): string {
  return marketNames.get(String(market)) ?? String(market);
}

export function genCodeKey(code: string, market: string | number): string {
  return `${code}.${fixMarket(market)}`;
}

function bothWays<const T extends Record<string, string | number>>(table: T): T & Record<string | number, string> {
  return { ...table, ...Object.fromEntries(Object.entries(table).map(([name, code]) => [code, name])) };
}

let lastMessage = 0;

/** The id of a message to an engine: it tells which security the message is about. */
export function genL2MsgId(
  stock?: { code?: string; stkcode?: string; exchange?: string | number; market?: string | number },
  prefix = '',
): string {
  lastMessage = (lastMessage % 9_999_999) + 1;
  const about = stock ? `${stock.code ?? stock.stkcode}:${stock.exchange ?? stock.market}_` : '';
  return `${prefix}${about}${lastMessage}`;
}

/** What plugins' views and the view that shows their dialogs ask of each other. */
export const viewRequestTopics = {
  Basic: names('HideModal', 'ShowModal'),
  Self: names('SetSkin'),
  Reload: names('LoadInfo'),
  Quote: names('IsShowMdsLevel2', 'IsShowMdsLevel2Res'),
} as const;
