/*
 * Turns actions from the dispatcher into changes to the whole window: tab edits, plugin reloads,
 * language, skin and zoom. The constructor registers one handler, which writes a setting to
 * storage first, then lets the host apply it, and tells `onChange` listeners last. The getters
 * read storage on each call, so no copy of skin or zoom is kept here that could go stale.
 */
import { Emitter } from '../../../core/common/lifecycle';
import { textOf } from '../../../core/common/trade/row';
import { AppConstants, Events } from '../../../core/common/vocabulary/app-constants';
import type { Action, ActionDispatcher } from '../../../core/common/vocabulary/dispatcher';
import type { SettingsStorage } from './storage';
import { TabList } from './tab-list';

export interface AppSettingsHost {
  readonly storage: SettingsStorage;
  readonly dispatcher: Pick<ActionDispatcher, 'register'>;
  /** The ids of the plugin bar's entries. */
  tabIds(): readonly string[];
  showTab(id: string): void;
  /** Its script runs again when the plugin is next opened. */
  forgetPlugin(id: string): void;
  applySkin(name: string): void;
  applyZoom(factor: number): void;
  reload(): void;
}

/** `Skin` and `setZoom` come with the new value. */
export interface AppSettingsChange {
  name: 'tabs' | 'Skin' | 'setZoom';
  value?: string | number;
}

const tabOrder = 'PluginTabs';

/** What the user set for the whole window: tabs, language, skin and size. Driven by the application's actions. */
export class AppSettingsStore {
  readonly tabs: TabList;
  private readonly changed = new Emitter<AppSettingsChange>();
  readonly onChange = this.changed.event;

  constructor(private readonly host: AppSettingsHost) {
    const { storage } = host;
    // `tabIds` is handed over detached from `host`, so an implementation can't rely on `this`.
    this.tabs = new TabList(host.tabIds, {
      read: () => storage.getItem(null, tabOrder),
      write: (order) => storage.setItem(null, tabOrder, order),
    });
    host.dispatcher.register(({ action }) => this.handle(action));
  }

  getSkin(): string {
    return textOf(this.host.storage.getItem(null, 'Theme')) || 'dark';
  }

  getLayoutRatio(): number {
    // Number(null) is 0 and an unreadable text gives NaN; `||` turns both, and a stored 0, into 1.
    return Number(this.host.storage.getItem(null, 'LayoutRatio')) || 1;
  }

  getBasicZoom(): number {
    return Number(this.host.storage.getItem(null, 'basicZoom')) || 1;
  }

  /**
   * Tab and plugin cases break and share the 'tabs' event at the end. Language, skin and zoom
   * return on their own, and unknown actions end silently.
   */
  private handle(action: Action): void {
    const { storage } = this.host;
    const { ActionTypes } = AppConstants;
    switch (action.type) {
      case ActionTypes.ADD_PLUGIN_TASK:
        this.tabs.add(idOf(action['config']));
        break;
      case ActionTypes.REMOVE_PLUGIN_TASK:
        this.tabs.remove(idOf(action['config']));
        break;
      case ActionTypes.RELOAD_PLUGIN_TASK:
        this.host.forgetPlugin(textOf(action['pluginId']));
        break;
      case Events.SetOrder:
        this.tabs.setOrder(action['list'] as string[]);
        break;
      case Events.MoveTab:
        this.tabs.move(Number(action['oldIdx']), Number(action['newIdx']));
        break;
      case Events.ShowTab:
        this.host.showTab(textOf(action['id']));
        break;
      case Events.SetLang:
        storage.setItem(null, 'Lang', action['lang']);
        // The language must be stored before this, so that the reloaded window finds it. No change
        // event is fired.
        this.host.reload();
        return;
      case Events.SetSkin: {
        const skin = textOf(action['skin']);
        storage.setItem(null, 'Theme', skin);
        this.host.applySkin(skin);
        return this.changed.fire({ name: 'Skin', value: skin });
      }
      case Events.SetZoom: {
        // An action without `basicZoom` keeps the stored one. The factors are stored apart but
        // applied as a product: 1.2 and 1.5 give about 1.8.
        const [zoom, basicZoom] = [Number(action['zoom']), Number(action['basicZoom'] ?? this.getBasicZoom())];
        storage.setItem(null, 'LayoutRatio', String(zoom));
        storage.setItem(null, 'basicZoom', String(basicZoom));
        this.host.applyZoom(zoom * basicZoom);
        return this.changed.fire({ name: 'setZoom', value: zoom * basicZoom });
      }
      default:
        return;
    }
    this.changed.fire({ name: 'tabs' });
  }
}

function idOf(config: unknown): string {
  // Takes an entry or a bare id: { id: 'A' } and 'A' both give 'A'. Object() keeps null from
  // throwing here.
  return textOf(Object(config).id ?? config);
}
