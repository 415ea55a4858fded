import type { SessionRecord } from '../../backend/common/session-record';
import { processLog } from '../../core/common/process-log';
import { isRecord, type TradeRow, textOf } from '../../core/common/trade/row';
import { BASE_PLUGINS_ID, type BarEntry, type MenuRecord, PB_MENU } from '../../core/common/vocabulary/menus';

/** A menu of the user, in the tree: `pid` is the menu above it, `children` those below it by their type. */
export interface MenuNode extends TradeRow {
  menuid: number;
  menupos: string;
  menutype: string;
  menucaption: string;
  pid?: number;
  children?: Record<string, MenuNode[]>;
}

/** An entry of the plugin bar, once the user's menus are known with the menu that it stands for. */
export type SysMenuEntry = Omit<BarEntry, 'raw'> & { raw?: MenuRecord | MenuNode };

export interface SysMenuHost {
  user(): Pick<SessionRecord, 'PB_USERINFO' | 'PB_USERMENU' | 'ALL_MENU'>;
  /** The bar's entries for this login; the list may shrink. */
  readonly entries: SysMenuEntry[];
  readonly isBackOffice?: boolean;
  /** Whether the page can load this plugin. */
  hasPlugin(id: string): boolean;
  isCalendarEnabled(): boolean;
}

/** Where menus of both types that open a page of their own stand together. */
const PAGES = 12;

/** Relates the menus that the back end grants to the entries of the plugin bar. */
export class SysMenuUtil {
  private sorted: MenuNode[] = [];
  private roots: MenuNode[] = [];

  constructor(private readonly host: SysMenuHost) {}

  /** The top menus of the user, with all others below them; `raw` gives the sorted list instead. */
  getSysMenu(force = false, raw = false, attach = false): MenuNode[] {
    if (!this.host.user().PB_USERINFO.uid) return [];
    if (force) this.sorted = [];
    this.build();
    if (raw) return this.sorted;
    if (attach) this.attach();
    return this.roots;
  }

  /** The menu above it that stands at this level; nothing when it is above that level itself. */
  findParentMenu(menuid: unknown, level = 1): MenuNode | null {
    this.build();
    const menu = this.find(menuid);
    if (!menu || menu.menupos.length < level) return null;
    if (menu.menupos.length === level || menu.menuid === PB_MENU.HOMEPAGE) return menu;
    return menu.pid === undefined || menu.pid === menu.menuid ? null : this.findParentMenu(menu.pid, level);
  }

  findSysMenu(menuid?: unknown, id = '', pluginId = ''): SysMenuEntry | undefined {
    if (!menuid && !id && !pluginId) return undefined;
    const top = this.findParentMenu(menuid)?.menuid;
    let candidate: SysMenuEntry | undefined;
    for (const entry of this.host.entries) {
      if ((top !== undefined && entry.menuId === top) || (id && entry.id === id)) return entry;
      if (entry.pluginId !== (id || pluginId) && entry.pluginId !== pluginId) continue;
      if (!id) return entry;
      candidate = entry;
    }
    if (!candidate) processLog.error('[findSysMenu]failed! menuid:', menuid, id, pluginId);
    return candidate;
  }

  /** The plugin that shows a module or menu; "" when there is none that the page could load. */
  findRealPluginId(idOrPluginId = '', menuid?: unknown, check = true): string {
    if (!idOrPluginId && !menuid) return '';
    const [id = ''] = idOrPluginId.split(':');
    const entry =
      (Number(menuid) && this.findParentMenu(menuid) && this.findSysMenu(menuid)) ||
      this.host.entries.find((one) => one.pluginId === id || one.id === id);
    const real = entry ? entry.pluginId || entry.id : id;
    return check && !this.isValidPluginId(real, 'findRealPluginId') ? '' : real;
  }

  findByMenuId<T extends { menuid: unknown }>(menuid: unknown, list: readonly T[]): T | undefined {
    const found = list.find((item) => Number(item.menuid) === Number(menuid));
    const parent = this.find(menuid)?.pid;
    return found ?? (parent === undefined ? undefined : this.findByMenuId(parent, list));
  }

  hasAuth(pluginId?: string | null, menuid?: unknown): boolean {
    const id = Number(menuid);
    if (id) {
      if (id === PB_MENU.INVESTMENT_CALENDAR) return this.host.isCalendarEnabled();
      if (id === PB_MENU.HOMEPAGE) return true;
      if (!this.host.user().PB_USERMENU[id]) return false;
    }
    return !pluginId || Boolean(this.findRealPluginId(pluginId, menuid));
  }

  /** Whether the page can load it, or has it anyway. */
  isPlugin(id: string): boolean {
    return this.host.hasPlugin(id) || (BASE_PLUGINS_ID as ReadonlySet<string>).has(id);
  }

  isValidPluginId(id: string, tag = ''): boolean {
    if (this.isPlugin(id)) return true;
    processLog.warn(`[isValidPluginId]${tag}: PluginId(${id}) is invalid!`);
    return false;
  }

  caption(menuid: unknown): string {
    return this.find(menuid)?.menucaption ?? '';
  }

  /** Any menu, also one that only leads to those of the user. */
  find(menuid: unknown): MenuNode | undefined {
    const { ALL_MENU, PB_USERMENU } = this.host.user();
    const menu = PB_USERMENU[String(menuid)] ?? ALL_MENU[String(menuid)];
    return isRecord(menu) ? (menu as MenuNode) : undefined;
  }

  /** All menus know what stands above them, but only those of the user stand below anything. */
  private build(): void {
    if (this.sorted.length) return;
    const { ALL_MENU, PB_USERMENU } = this.host.user();
    const menus = Object.values({ ...ALL_MENU, ...PB_USERMENU }).filter((menu) =>
      textOf(menu['menupos']),
    ) as MenuNode[];
    menus.sort((a, b) => (a.menupos < b.menupos ? -1 : Number(a.menupos > b.menupos)));
    const byPosition = new Map(menus.map((menu) => [menu.menupos, menu]));
    const isOwn = (menu: MenuNode) => Boolean(PB_USERMENU[menu.menuid]);
    for (const menu of menus) menu.children = undefined;
    for (const menu of menus) {
      if (menu.menupos.length === 1) continue;
      const above = menu.menupos.slice(0, -1);
      const parent = byPosition.get(menu.menutype === '2' && above.length > 2 ? above.slice(0, 2) : above);
      if (!parent) continue;
      menu.pid = parent.menuid;
      if (!isOwn(menu)) continue;
      parent.children ??= {};
      for (const type of menu.menutype === '3' ? ['3'] : [menu.menutype, PAGES]) {
        parent.children[type] = [...(parent.children[type] ?? []), menu];
      }
    }
    this.sorted = menus.filter(isOwn);
    this.roots = this.sorted.filter((menu) => menu.menupos.length === 1);
  }

  private attach(): void {
    const { entries, isBackOffice } = this.host;
    for (const root of this.roots) {
      const entry = entries.find(({ id, menuId }) => id === `${root.menuid}-${root.menupos}` || menuId === root.menuid);
      if (entry) entry.raw = root;
    }
    if (!isBackOffice) {
      const kept = entries.filter(({ pluginId }) => pluginId !== 'QXPBAdmin');
      entries.splice(0, entries.length, ...kept);
    }
    processLog.info('[initSysMenu]', this.roots.length);
  }
}

/** The pages below a menu, in their order. */
export function pagesBelow(menu: MenuNode | null | undefined): MenuNode[] {
  return menu?.children?.[PAGES] ?? [];
}

/** Those of them that have none below, however deep they stand. */
export function leavesBelow(menu: MenuNode | undefined): MenuNode[] {
  return pagesBelow(menu).flatMap((below) => (pagesBelow(below).length ? leavesBelow(below) : [below]));
}
