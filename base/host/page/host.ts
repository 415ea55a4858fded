import type { ReactNode } from 'react';
import type { ConfigMirror } from '../../../shared/common/mirror';
import type { Ipc } from '../../../shell/common/types';
import type { MsgManager } from '../../backend/common/msg-manager';
import type { SessionRecord } from '../../backend/common/session-record';
import { systemClock } from '../../core/common/clock';
import { AppDispatcher } from '../../core/common/vocabulary/dispatcher';
import { ADMIN_SYS_MENU, PB_MENU, SYS_MENU } from '../../core/common/vocabulary/menus';
import { setZoomFactor } from '../../core/page/root';
import type { IconName } from '../../ui/page/kit/icons';
import { PageHistory } from '../common/history';
import { LoginInfoStore } from '../common/login-info';
import { filesOf, type PluginManifest } from '../common/manifest';
import { MenuChange } from '../common/menu-change';
import { PluginRegistry } from '../common/plugin-registry';
import { PluginStore } from '../common/plugin-store';
import { getOnRouterChange, type RouteListener } from '../common/route-handler';
import { PluginRouter, type ThirdMenu } from '../common/router';
import { AppSettingsStore } from '../common/settings/app-settings-store';
import { ConfigHelperStores } from '../common/settings/config-helper-store';
import { MarketStore } from '../common/settings/market-store';
import { MsgCenter } from '../common/settings/msg-center';
import { PrefStore } from '../common/settings/pref-store';
import { PrivateStorage } from '../common/settings/private-storage';
import { SettingsStorage } from '../common/settings/storage';
import { SettingsMenu } from '../common/settings-menu';
import { type SysMenuEntry, SysMenuUtil } from '../common/sys-menu';
import { pluginBounds, ViewGroup } from '../common/view-group';
import { ViewManager } from '../common/view-manager';
import { WayOut } from '../common/way-out';
import { addressBar } from './address-bar';
import { ExternalPage } from './external-page';
import { addStyle, runScript } from './plugin-scripts';
import { setSkin } from './skin';
import { createWebFrames } from './web-frames';

/** What the bridge script left in the page. */
export interface HostBridge {
  readonly ipc: Ipc;
  readonly config: ConfigMirror;
  readonly is: { readonly mainRenderer: boolean };
  /** The window that the page is in and that window's own page; for a view also which one it is. */
  readonly place: {
    readonly windowId: number;
    readonly hostId?: number;
    readonly viewId?: number;
    readonly menuId?: number | string;
  };
}

export interface HostParts {
  readonly bridge: HostBridge;
  readonly manifest: PluginManifest;
  readonly user: SessionRecord;
  readonly messages: MsgManager;
  /** The terminal is the firm's back office: it has other pages. */
  readonly isBackOffice?: boolean;
  showError(text: string): void;
  /** Stands for parts of plugins that are not loaded. */
  readonly placeholder: unknown;
}

/** All that a page offers to the plugins in it: one of each. */
export type Host = ReturnType<typeof createHost>;

/** The page's own. Its first script sets it, so it is there for every plugin. */
export let host: Host;

export function installHost(parts: HostParts): Host {
  host = createHost(parts);
  return host;
}

function createHost({ bridge, manifest, user, messages, isBackOffice = false, showError, placeholder }: HostParts) {
  const { ipc, config, place } = bridge;
  const clock = systemClock;
  const isMainWindow = bridge.is.mainRenderer;

  const storage = new SettingsStorage(config);
  const entries: SysMenuEntry[] = [...(isBackOffice ? ADMIN_SYS_MENU : SYS_MENU)];
  const menus = new SysMenuUtil({
    ...{ entries, isBackOffice },
    user: () => user,
    hasPlugin: (id) => filesOf(manifest, id) !== undefined,
    isCalendarEnabled: () => user.hasMenu(PB_MENU.INVESTMENT_CALENDAR),
  });
  const pluginStore = new PluginStore({
    ...{ clock, manifest, runScript, addStyle, sysMenu: entries, externalPage: ExternalPage },
    registry: new PluginRegistry(
      {
        read: () => localStorage.getItem(registryKey),
        write: (text) => localStorage.setItem(registryKey, text),
      },
      placeholder,
    ),
  });
  const history = new PageHistory(addressBar, isMainWindow);
  const router = new PluginRouter({ clock, history, menus, isMainWindow, showError, plugins: pluginStore });
  const views = new ViewManager({
    ...{ clock, ipc, isMainWindow, webFrames: createWebFrames(), newId: () => crypto.randomUUID().replaceAll('-', '') },
    windowId: place.windowId,
    isView: place.viewId !== undefined,
  });
  const privateStorage = new PrivateStorage(config, clock);
  const configs = new ConfigHelperStores({ storage, isMainWindow });
  privateStorage.onUserChange(() => configs.forgetPrivate());
  config.onClear(() => configs.forgetPrivate());
  config.onChange(({ owner, key }) => configs.hear(key, owner !== ''));
  const wayOut = new WayOut();
  let barWidth = pluginBounds.x;
  const routeHost = {
    ...{ menus, router, privateStorage, now: clock.now },
    setCurrentMenuID: (menuid: number) => messages.bindPBGParams({ g_third_menuid: menuid }),
  };
  return {
    manifest,
    storage,
    /** Resolves when the settings that were written here are on disk, for who tells the user that they are kept. */
    settingsSaved: () => config.whenSaved(),
    configs,
    prefs: new PrefStore(storage, () => user.PB_USERINFO.uid),
    privateStorage,
    appSettings: new AppSettingsStore({
      storage,
      dispatcher: AppDispatcher,
      tabIds: () => entries.map(({ id }) => id),
      showTab: (id) => void router.navigate({ moduleId: id, menuid: entries.find((entry) => entry.id === id)?.menuId }),
      forgetPlugin(id) {
        pluginStore.clearPlugin(id);
        router.reload(id);
      },
      applySkin: setSkin,
      applyZoom: setZoomFactor,
      // the user's session ends with the page
      reload: () => void wayOut.leave({ closeSystem: false }, () => location.reload()),
    }),
    market: new MarketStore({ entries, user: () => user, isPlugin: (id) => menus.isPlugin(id) }),
    msgCenter: new MsgCenter(storage, clock),
    settingsMenu: new SettingsMenu<ReactNode, IconName>(),
    menus,
    pluginStore,
    history,
    router,
    /** A listener for `router.onChange` that only hears of the menus in a list. */
    getOnRouterChange: (listener: RouteListener, list?: readonly ThirdMenu[], tag?: string) =>
      getOnRouterChange(routeHost, listener, list, tag),
    loginInfo: new LoginInfoStore({ messages, user, stored: localStorage.getItem('LoginInfo') }),
    wayOut,
    /** Whether the user may open another menu: pages with unsaved things ask him. */
    menuChange: new MenuChange(),
    views,
    /** Views that serve a menu of the user. */
    menuViews: new ViewGroup(views, () => ({ ...pluginBounds, x: barWidth })),
    /** The views take the room of a plugin bar that is hidden. */
    showPluginBar(isShown: boolean) {
      barWidth = isShown ? pluginBounds.x : 0;
      void views.place();
    },
  };
}

const registryKey = 'PluginRegistry';
