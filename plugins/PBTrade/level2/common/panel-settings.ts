import type { Level2Source } from '@ob/trade';
import { numberOf, PB_MENU, type TradeRow } from '@ob/trade';

// The two screens of books, what differs between them, and what users can set for each.

export interface BookScreen {
  readonly menu: number;
  readonly preference: 'lv2PlusPanelInfo' | 'level2PanelInfo';
  /** In front of a panel's number: its security is kept under both. */
  readonly panelId: string;
  /** In front of what users are told of the source. */
  readonly name: string;
  /** Two sources and the ordinary quotes serve its panels; else the exchanges' feed does so alone. */
  readonly isPlus: boolean;
}

export const bookScreens: Readonly<Record<'plus' | 'ama', BookScreen>> = {
  plus: {
    ...{ menu: PB_MENU.L2_PLUS_QUOTE, preference: 'lv2PlusPanelInfo', panelId: 'StockTenItemLv2Plus_' },
    ...{ name: 'Lv2Plus', isPlus: true },
  },
  ama: {
    ...{ menu: PB_MENU.L2_COMMON_QUOTE, preference: 'level2PanelInfo', panelId: 'StockTenItemLv2_' },
    ...{ name: 'Lv2', isPlus: false },
  },
};

export interface PanelSettings {
  /** How many panels there are. */
  readonly num: number;
  /** Least milliseconds between two pictures of a panel, and between two lists of trades. */
  readonly minInterval: number;
  readonly minTickInterval: number;
  readonly showTick: boolean;
  readonly orderSize: number;
  readonly szL2Source: Level2Source;
  readonly shL2Source: Level2Source;
}

export const LEVELS = 10;
export const MOST_PANELS = 16;
const MOST_WITH_TRADES = 12;
const SHORTEST = 50;

const sourceOf = (value: unknown, other: Level2Source): Level2Source =>
  value === 'ama' || value === 'plus' ? value : other;

/** What holds of a preference, whatever was stored. */
export function panelSettings(stored: TradeRow, { isPlus }: BookScreen): PanelSettings {
  const whole = (value: unknown, other: number) => Math.floor(numberOf(value)) || other;
  const showTick = stored['showTick'] !== false;
  const most = showTick ? MOST_WITH_TRADES : MOST_PANELS;
  const levels = isPlus ? whole(stored['orderSize'], LEVELS) : LEVELS;
  return {
    num: Math.max(1, Math.min(most, whole(stored['num'], 8))),
    minInterval: Math.max(SHORTEST, whole(stored['minInterval'], 100)),
    minTickInterval: Math.max(SHORTEST, whole(stored['minTickInterval'], 150)),
    ...{ showTick, orderSize: Math.max(1, Math.min(LEVELS, levels)) },
    szL2Source: sourceOf(stored['szL2Source'], isPlus ? 'plus' : 'ama'),
    shL2Source: sourceOf(stored['shL2Source'], 'ama'),
  };
}

/** Why a setting can't be kept; nothing for those that can. */
export function panelFaults(values: { num: string; minInterval: string; minTickInterval: string; showTick: boolean }) {
  const wrong = (text: string, least: number, most: number) => {
    const value = Number(text);
    return !text.trim() || !Number.isInteger(value) || value < least || value > most;
  };
  const most = values.showTick ? MOST_WITH_TRADES : MOST_PANELS;
  const interval = (text: string) => (wrong(text, SHORTEST, 10_000) ? `请输入${SHORTEST}-10000的整数` : '');
  return {
    numError: wrong(values.num, 1, most) ? `请输入1-${most}的整数` : '',
    minIntervalError: interval(values.minInterval),
    minTickIntervalError: interval(values.minTickInterval),
  };
}

/** Twelve of these stand side by side on a usual screen; narrower ones have no room for their prices. */
const NARROWEST = 152;

/** As many as there is room for, so that all rows have the same number of panels if they can. */
export function columnsFor(width: number, panels: number): number {
  const most = Math.max(1, Math.floor(width / NARROWEST));
  return Math.ceil(panels / Math.ceil(panels / most));
}
