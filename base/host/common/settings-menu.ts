import { type Disposable, Emitter, toDisposable } from '../../core/common/lifecycle';

/** Which page of the settings dialog: an entry, and a tab of it. */
export interface SettingsPlace {
  readonly menuId: string;
  readonly subMenuId?: string;
}

export interface SettingsTab<Content> {
  readonly id: string;
  readonly label: string;
  /** Not everybody may have it. Asked when the dialog opens. */
  isShown?(): boolean;
  /** What it gives is mounted while the tab is open, so it reads its settings anew each time. */
  content(close: () => void): Content;
}

export interface SettingsEntry<Content, Icon = string> {
  readonly id: string;
  readonly label: string;
  readonly icon: Icon;
  readonly tabs: readonly SettingsTab<Content>[];
  /** Which tab opens first, where that isn't the first one: the first of these that the user has. */
  readonly firstTabs?: readonly string[];
}

/** What the settings dialog of the main window offers. Plugins put their entries in front of those that are there. */
export class SettingsMenu<Content, Icon = string> {
  private list: readonly SettingsEntry<Content, Icon>[] = [];
  private readonly lastTabs = new Map<string, string>();
  private readonly opened = new Emitter<SettingsPlace | undefined>();
  private readonly changed = new Emitter<void>();
  readonly onOpen = this.opened.event;
  readonly onChange = this.changed.event;

  /** The ones with tabs for this user. */
  get entries(): readonly SettingsEntry<Content, Icon>[] {
    const own = this.list.map((entry) => ({ ...entry, tabs: entry.tabs.filter(({ isShown }) => isShown?.() ?? true) }));
    return own.filter(({ tabs }) => tabs.length > 0);
  }

  /** Those that are there already stay as they are. */
  addFirst(...entries: readonly SettingsEntry<Content, Icon>[]): Disposable {
    const added = entries.filter(({ id }) => !this.list.some((known) => known.id === id));
    this.change([...added, ...this.list]);
    return toDisposable(() => this.change(this.list.filter((entry) => !added.includes(entry))));
  }

  open(place?: SettingsPlace): void {
    this.opened.fire(place);
  }

  /** The tab in which an entry opens: the one that is asked for, else the last one. */
  tabOf({ id, tabs, firstTabs = [] }: SettingsEntry<Content, Icon>, asked?: string): string {
    const wanted = [asked, this.lastTabs.get(id), ...firstTabs].find((tab) => tabs.some((one) => one.id === tab));
    return wanted ?? tabs[0]?.id ?? '';
  }

  rememberTab(entry: string, tab: string): void {
    this.lastTabs.set(entry, tab);
  }

  private change(list: readonly SettingsEntry<Content, Icon>[]): void {
    this.list = list;
    this.changed.fire();
  }
}

/** "entry.tab", or a record whose first value is one: then the tab is left open. */
export function settingsPlaceOf(menuId: unknown): SettingsPlace {
  const isText = typeof menuId === 'string';
  const [entry = '', tab] = String((isText ? menuId : Object.values(Object(menuId))[0]) ?? '').split('.');
  return isText && tab ? { menuId: entry, subMenuId: tab } : { menuId: entry };
}
