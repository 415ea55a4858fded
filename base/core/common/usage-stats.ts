/** As the firm's statistics know it. */
export interface UsageEvent {
  event: string;
  userId: string;
  properties: Readonly<Record<string, unknown>>;
}

/** The events that have names of their own. */
const names = { page: '$pageview', menu: 'Ombrel_clickMenu', button: 'Ombrel_clickButton', own: 'Ombrel_customEvent' };

export interface UsageHost {
  /** Nothing where the firm keeps no statistics: then nothing is told. */
  readonly send: ((event: UsageEvent) => void) | undefined;
  /** The address of what is shown in this page, behind its "#". */
  hash(): string;
}

/** Tells the firm how the terminal is used: which pages are opened and which buttons pressed. */
export class UsageStats {
  hasInit = false;
  /** What happened before the page was ready to tell. */
  waitToReportCache: { eventName: string; data: object }[] = [];
  private userId = '';

  constructor(private readonly host: UsageHost) {}

  init(page: string): void {
    this.hasInit = true;
    this.send(names.page, { Ombrel_page: page });
  }

  trackPV(): void {
    this.send(names.page, { Ombrel_page: this.getLocationHash() });
  }

  setUserId(id: unknown): void {
    if (id) this.userId = String(id);
  }

  trackMenuClick(menuId: number | string): void {
    this.send(names.menu, { Ombrel_tabType: 'menu', Ombrel_menuId: menuId });
  }

  /** Spelt as plugins call it, and the menus as the statistics have them. */
  trackQueryBoradClick(firstMenuId: unknown, secondMenuId: unknown, tabId: unknown): void {
    if (!firstMenuId || !secondMenuId || !tabId) return;
    const menus = { Ombrel_fristMenuId: firstMenuId, Ombrel_secondMenuId: secondMenuId };
    this.send(names.menu, { Ombrel_tabType: 'queryBoard', ...menus, Ombrel_tabId: tabId });
  }

  trackBtnClick(name: string, clickType = 'common', firstMenuId?: unknown, secondMenuId?: unknown): void {
    if (!name) return;
    const menus = { Ombrel_fristMenuId: firstMenuId, Ombrel_secondMenuId: secondMenuId };
    this.send(names.button, { Ombrel_clickType: clickType, Ombrel_btnName: name, ...menus });
  }

  customEvent(name: string, data: object = {}): void {
    const properties = { Ombrel_event: name, ...data };
    if (!this.host.send) return;
    if (!this.hasInit) return void this.waitToReportCache.push({ eventName: name, data: properties });
    for (const waiting of this.waitToReportCache.splice(0)) this.send(waiting.eventName, waiting.data);
    this.send(names.own, properties);
  }

  getLocationHash(): string {
    return this.host.hash().replace(/^#/, '');
  }

  private send(event: string, properties: object): void {
    this.host.send?.({ event, userId: this.userId, properties: { ...properties } });
  }
}
