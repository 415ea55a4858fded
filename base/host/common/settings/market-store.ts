/*
 * Sorts the host's entries into tabs to remove and tabs to add, by the user's menus and the
 * plugins present. Nothing is cached, so a changed user counts from the next call. The add list is
 * built from the remove list, so no entry is in both.
 */
import { MENU_PLUGINS_ID } from '../../../core/common/vocabulary/menus';
import type { SysMenuEntry, SysMenuHost } from '../sys-menu';

type MarketHost = Pick<SysMenuHost, 'user' | 'entries'> & { isPlugin(id: string): boolean };

const tradeTabs = new Set(
  'PBTrade TradeIntention Strategy SmartInfo QXQUANT QXRESEARCH LEVEL2 DataQuery FundManagement HOME STORE'.split(' '),
);

/** Opens over the pages of the others. */
export const withoutTab: readonly string[] = ['StockQuote'];

/** Which tabs of the plugin bar the user may have. */
export class MarketStore {
  constructor(private readonly host: MarketHost) {}

  getPlugins(): SysMenuEntry[] {
    // A copy, so that callers can reorder it without touching the host's list.
    return [...this.host.entries];
  }

  /** Tabs whose plugin isn't there or whose menu the user lacks, unless one that stays needs them. */
  getRemovePluginList(): SysMenuEntry[] {
    const { entries, user } = this.host;
    const mustGo = entries.filter(({ pluginId, menuId }) => {
      const isInvalid = Boolean(pluginId) && !this.host.isPlugin(pluginId);
      return isInvalid || (menuId !== undefined && !user().PB_USERMENU[menuId]);
    });
    const staying = entries.filter((entry) => !mustGo.includes(entry));
    // `staying` isn't computed again: an entry rescued here doesn't rescue the one that it needs
    // itself.
    return mustGo.filter(({ id }) => !staying.some(({ pluginId }) => pluginId === id));
  }

  getAddPluginList(): SysMenuEntry[] {
    const removed = this.getRemovePluginList();
    return this.host.entries.filter((entry) => !removed.includes(entry) && !withoutTab.includes(entry.id));
  }

  getMeta(id: string): SysMenuEntry | undefined {
    return this.host.entries.find((entry) => entry.id === id);
  }

  isPBTradeTab(id: string): boolean {
    return this.isTabOf(id, MENU_PLUGINS_ID.PBTrade, tradeTabs);
  }

  isPBAdminTab(id: string): boolean {
    return this.isTabOf(id, MENU_PLUGINS_ID.ADMIN, new Set(['Admin']));
  }

  private isTabOf(id: string, pluginId: string, others: ReadonlySet<string>): boolean {
    const entry = this.getMeta(id);
    // An existing entry decides by its plugin alone; the names in `others` count only for ids
    // without an entry.
    return entry ? entry.pluginId === pluginId : others.has(id);
  }
}
