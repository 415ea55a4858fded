import { useEffect, useEffectEvent, useState } from 'react';
import { sensorsStat } from '../../../../shared/page/usage-stats';
import { processLog } from '../../../core/common/process-log';
import { Events } from '../../../core/common/vocabulary/app-constants';
import { QUOTEId } from '../../../core/common/vocabulary/codes/client';
import { PB_MENU } from '../../../core/common/vocabulary/menus';
import { useActions } from '../../../core/page/use-actions';
import type { BeforeMenuChange } from '../../../host/common/menu-change';
import type { SysMenuEntry } from '../../../host/common/sys-menu';
import { toast } from '../../../ui/page/kit/toast';
import { type BarItem, orderTabs } from '../../common/main/plugin-bar';
import { removeExtraLayer } from './extra-layers';
import { homePage } from './home-page';
import { useEvents, useServices } from './services';

/** What the plugin bar shows, and what a click on an item does. */
export function usePluginBar() {
  const { host, user, window: own, openExternal } = useServices();
  const { router, market, appSettings, loginInfo, menuChange, pluginStore } = host;
  const [pending, setPending] = useState<string>();
  const [wasShown, setShown] = useState(false);
  useEvents(router.onChange, appSettings.onChange, loginInfo.onTradeLoginChange, loginInfo.onTradeUnlock);
  useActions((action) => {
    if (action.type === Events.SHOWHOMEPAGE) void homePage.open();
    if (action.type === Events.SetBeforeMenuChangeHooks) {
      processLog.debug('[PluginList][dispatchEvent]PluginMenuChange');
      menuChange.setBeforeChangeHooks(action['hooks'] as BeforeMenuChange);
    }
  });

  const hasLogin = Boolean(loginInfo.getTradeLoginId());
  const allowed = hasLogin ? market.getAddPluginList() : [];
  const isShown = ({ id, menuId }: SysMenuEntry) =>
    allowed.some((entry) => entry.id === id) && (menuId === undefined || Boolean(user.PB_USERMENU[menuId]));
  const items: BarItem[] = orderTabs(appSettings.tabs.getTabs()).flatMap((id) => {
    const entry = market.getMeta(id);
    return entry && isShown(entry)
      ? [{ ...entry, ...(pluginStore.getMeta(id) as object), id, title: entry.title }]
      : [];
  });
  const current = pending ?? router.current.moduleId;

  async function open(id: string): Promise<void> {
    const [moduleId = ''] = id.split('/');
    const entry = items.find((item) => item.id === moduleId);
    if (entry?.url && entry.external === 'open') return openExternal(entry.url);
    processLog.info('[PluginList]showTab', entry?.menuId);
    setPending(moduleId);
    const result = await router.navigate({ moduleId, menuid: entry?.menuId, pathname: id.slice(moduleId.length + 1) });
    setPending((now) => (now === moduleId ? undefined : now));
    if (result) return void toast({ type: 'error', content: result });
    sensorsStat.trackPV();
    if (entry?.menuId) sensorsStat.trackMenuClick(entry.menuId);
  }

  async function click(id: string): Promise<void> {
    if (!(await menuChange.isAllowed())) return;
    removeExtraLayer();
    await open(id);
  }

  const begin = useEffectEvent(async () => {
    processLog.debug('[PluginList]登录后首次渲染', items.length, { hasLogin, current });
    setShown(true);
    if (homePage.begin()) {
      setPending('HOME');
      await homePage.open();
      setPending(undefined);
      loadWork();
    } else {
      await router.resume();
      await openFirst();
    }
    own.bwAction('blur');
    setTimeout(() => own.bwAction('show'), 50);
  });
  /** Users begin with their work, and look at the market and at web pages when they want to. */
  const isWork = ({ id, pluginId }: BarItem) => id !== QUOTEId && pluginId !== 'ExternalMenu';
  const first = () => items.find(isWork) ?? items[0];
  /** Its records and what it does by itself don't wait until somebody opens its pages. */
  const loadWork = () => {
    const plugin = host.menus.findRealPluginId(first()?.id);
    if (!plugin) return;
    pluginStore.loadPlugin(plugin).catch((error: unknown) => {
      processLog.error('[PluginList] not there beside the home page:', plugin, error);
    });
  };
  /** When what is open isn't, or is no longer, among the items. */
  const openFirst = useEffectEvent(async () => {
    const { moduleId, pluginId } = router.current;
    const isThere = items.some((item) => item.id === moduleId || item.pluginId === pluginId);
    const entry = first();
    // a click in the first second is on its way
    if (entry && !isThere && !pending) await open(entry.id);
  });
  // its script took longer than anybody waits
  const openLate = useEffectEvent(() => {
    if (wasShown && !router.current.pluginId) void openFirst();
  });
  useEffect(() => {
    const loaded = pluginStore.onLoaded(() => openLate());
    return () => loaded.dispose();
  }, [pluginStore]);
  const ids = items.map(({ id }) => id).join();
  useEffect(() => {
    if (hasLogin) void begin();
  }, [hasLogin]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: an item came or went
  useEffect(() => {
    if (wasShown) void openFirst();
  }, [ids]);

  return { hasLogin, items, current, click, open };
}

/** The home page is opened by its button in the title bar, the default page by nobody. */
export function isHidden({ menuId }: Pick<BarItem, 'menuId'>): boolean {
  return menuId === PB_MENU.HOMEPAGE || menuId === PB_MENU.DEFAULT;
}
