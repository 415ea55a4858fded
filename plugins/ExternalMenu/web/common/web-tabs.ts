import { isRecord, numberOf, PB_MENU, processLog, textOf } from '@ob/trade';
import { makeAutoObservable, observable, observableRef } from 'mobx';

/** A page that another one has opened. It stands behind the menus of its level. */
export interface WebTab {
  readonly menuid: number;
  readonly targeturl: string;
  readonly menucaption: string;
  readonly menupos: string;
  readonly menutype: '2';
  /** The menu whose tabs it is one of. */
  readonly pid: number;
  readonly closeable: true;
}

export interface WebTabsHost {
  /** The pages of the firm's web terminal. */
  readonly terminal: { baseUrl(): string; query(): string };
  isWebAddress(url: string): boolean;
  menuOf(menuid: number): { readonly menupos: string } | undefined;
  navigateTo(menuid: number, params?: { targetUrl: string }): void;
}

class Level {
  readonly urlToMenuId = new Map<string, number>();
  menuIdx = 1;
  childList: WebTab[] = [];
  current = 0;

  constructor() {
    makeAutoObservable(this, { urlToMenuId: false, childList: observableRef });
  }

  select(menuid: number): void {
    this.current = menuid;
  }

  /** Of the tabs that are there the one before it is seen next, behind the first the one that follows. */
  close(menuid: number, tabs: readonly number[]): void {
    this.childList = this.childList.filter((tab) => tab.menuid !== menuid);
    const at = tabs.indexOf(menuid);
    if (this.current === menuid) this.current = tabs[at - 1] ?? tabs[at + 1] ?? 0;
  }

  /** One tab for each address, whose number stays the same when it is opened again. */
  open(targeturl: string, menucaption: string, pid: number, parent: Pick<WebTab, 'menuid' | 'menupos'>): void {
    const menuid = this.urlToMenuId.get(targeturl) ?? Number(`${pid}${this.menuIdx++}`);
    this.urlToMenuId.set(targeturl, menuid);
    if (!this.childList.some((tab) => tab.menuid === menuid)) {
      const menupos = `${parent.menupos}${this.menuIdx}`;
      const own = { menuid, targeturl, menucaption, menupos, pid: parent.menuid };
      this.childList = [...this.childList, { ...own, menutype: '2', closeable: true }];
    }
    this.current = menuid;
  }
}

/** Tabs that pages open beside their own, by the menu that these stand below. They last as long as the window. */
export class WebTabs {
  private readonly levels = observable.map<number, Level>(undefined, { deep: false });

  constructor(private readonly host: WebTabsHost) {}

  of(parent: number): Level {
    const known = this.levels.get(parent);
    if (known) return known;
    const made = new Level();
    this.levels.set(parent, made);
    return made;
  }

  /** What a page asks for: `pid` begins the numbers of the tabs that it opens below `parent`. */
  openWebPageTab(request: unknown, { pid }: { pid: number }, parent: number): void {
    if (!isRecord(request)) return;
    const [module, url, title] = [textOf(request['module']), textOf(request['url']), textOf(request['title'])];
    if (module === 'PremiumSelection') this.host.navigateTo(PB_MENU.PREMIUM_SELECTION_WEB, { targetUrl: url });
    else if (module === 'ManagementCenter') this.host.navigateTo(PB_MENU.MANAGEMENT_CENTER_WEB, { targetUrl: url });
    else if (module === 'Electron') this.host.navigateTo(numberOf(url) || 0);
    else if (url && (!module || module === 'FundProducts'))
      this.open(this.targetOf(module, url), titleOf(title, url), pid, parent);
  }

  private targetOf(module: string, url: string): string {
    const { terminal } = this.host;
    return module ? `${terminal.baseUrl()}FundProducts${terminal.query()}#/${url}` : url;
  }

  private open(targeturl: string, menucaption: string, pid: number, parent: number): void {
    if (!parent || !this.host.isWebAddress(targeturl))
      return processLog.warn('[openWebPageTab] not opened:', targeturl);
    this.of(parent).open(targeturl, menucaption, pid, {
      menuid: parent,
      menupos: this.host.menuOf(parent)?.menupos ?? '',
    });
    this.host.navigateTo(parent);
  }
}

const titleOf = (title: string, url: string): string =>
  title || url.split('product-detail/')[1] || url.split('public-fund-detail/')[1] || url;
