/*
 * Builds the help section of the settings, and the one HelpHost through which its tabs reach the
 * terminal. The host is made once per entry and the tabs' content functions close over it, so the
 * securities repair and its state outlive a tab that is closed. Most members look up the session,
 * the bridge or the host only when called. The checks go further and are put together on each
 * read, because the addresses in them depend on the login and on the pages that are open.
 */
import type { ReactNode } from 'react';
import type { Client } from '../../../../shared/common/procedure-client';
import type { UtilityProcedures } from '../../../../shared/common/procedures';
import type { BridgeGlobals } from '../../../../shared/page/bridge';
import { sensorsStat } from '../../../../shared/page/usage-stats';
import type { Api } from '../../../backend/common/api';
import { readFirmSettings } from '../../../backend/common/firm-settings';
import { systemClock } from '../../../core/common/clock';
import { IPC_EVENTS } from '../../../core/common/ipc-events';
import { isFtMarket } from '../../../core/common/trade/markets';
import type { TradeRow } from '../../../core/common/trade/row';
import { SensorsCustomEvent } from '../../../core/common/vocabulary/enums';
import { PB_LBM } from '../../../core/common/vocabulary/function-ids';
import type { SettingsEntry } from '../../../host/common/settings-menu';
import { baseTopics } from '../../../host/common/view-messages';
import type { Host } from '../../../host/page/host';
import type { IconName } from '../../../ui/page/kit/icons';
import { SecuritiesRepair } from '../../common/help/securities-repair';
import { type PluginCheck, pluginVersionInfo, type TroubleshooterHost } from '../../common/help/troubleshooter';
import { mainRestart } from '../restart';
import { loginServices } from '../safe-input';
import type { Session } from '../session';
import { SystemAboutUs } from './about';
import { InfoRestoreUtils } from './info-restore';
import { LogPanels } from './log-panels';
import { TroubleshooterPanel } from './troubleshooter-panel';
import { PopupNoUpdater } from './version-panel';
import './help.css';

/** What the help pages use of the terminal. */
export interface HelpHost {
  /**
   * Pick keeps this to the one call that the help pages need, and a host for them is easier to
   * make up.
   */
  readonly api: Pick<Api, 'queryClientVersion'>;
  readonly client: Pick<Client<UtilityProcedures>, 'logs'>;
  readonly repair: SecuritiesRepair;
  /** Of now: the stations come with the login. */
  readonly checks: TroubleshooterHost;
  isLoggedIn(): boolean;
  isMultiOpen(): Promise<boolean>;
  /** From the next start on. */
  keepLogRoot(folder: string): void;
  restart(): Promise<unknown>;
  loadFrame(frame: HTMLIFrameElement, url: string): void;
  openPath(path: string): void;
  openExternal(url: string): void;
}

const VIEW_ANSWER = 1000;
/** Where the firm's plugins for several accounts live under another name than in their lists. */
const viewNames: Readonly<Record<string, string>> = { t0MultiTrade: 't0MutiTrade' };

/** Help, as a part of the settings: versions, logs, and what to do when something is wrong. */
export function helpEntry(globals: BridgeGlobals, session: Session, host: Host): SettingsEntry<ReactNode, IconName> {
  const help = helpHost(globals, session, host);
  return {
    ...{ id: HELP, label: '帮助', icon: 'help' },
    tabs: [
      { id: 'version', label: '版本', content: () => <PopupNoUpdater help={help} /> },
      { id: 'troubleshooter', label: '故障排查', content: () => <TroubleshooterPanel help={help} /> },
      { id: 'repair', label: '数据修复', content: () => <InfoRestoreUtils help={help} /> },
      { id: 'logs', label: '日志', content: () => <LogPanels help={help} /> },
      { id: 'about', label: '关于', content: () => <SystemAboutUs /> },
    ],
  };
}

export const HELP = 'HelpIcon';
/** The place of the firm's web terminal. */
const WEB_TERMINAL = '#webiframe';

function helpHost({ OB: bridge, client }: BridgeGlobals, session: Session, host: Host): HelpHost {
  const { backend, info, sites } = session;
  const { api } = backend;
  const { ipc, env, shell } = bridge;
  // Object() turns a null or missing answer into an empty object, so that it reads as false
  // instead of throwing. Only a strict true counts.
  const isMultiOpen = async () => Object(await ipc.invoke(IPC_EVENTS.invoke.isMultiOpen))['isMultiOpen'] === true;
  // A function, so that a reload takes the markets supported at that moment and not those known
  // when the entry was built. Markets for which isFtMarket holds are left out.
  const markets = () => info.cache.data.supportMarkets.filter((market) => !isFtMarket(market));
  return {
    ...{ api, client, isMultiOpen },
    // A missing or empty login id means that nobody is logged in; the repair button is disabled
    // then.
    isLoggedIn: () => Boolean(host.loginInfo.getTradeLoginId()),
    repair: new SecuritiesRepair({
      ...{ clock: systemClock, base: info.securitiesBase },
      reload: () => info.cache.reloadStocks(markets()),
      report: (Ombrel_takeTime) =>
        sensorsStat.customEvent(SensorsCustomEvent.BROWSER_VIEW, {
          ...{ Ombrel_subAction: 'manualRestoreStk', Ombrel_takeTime },
        }),
    }),
    // Has to stay a getter. Spreading this object into another would read it once and freeze the
    // stations and addresses of that moment.
    get checks(): TroubleshooterHost {
      return {
        ...{ clock: systemClock, isMultiOpen, wasMultiOpen: env['OB_IS_MUTIOPEN'] === '1' },
        checkPlugins: async () => (await ipc.invoke(IPC_EVENTS.plugins.check)) as PluginCheck,
        async pluginInfo(plug_id) {
          const { data } = await api.callLBMAsync(PB_LBM.Q_OB_PLUGIN_INFO, { plug_id });
          // The rows may come in several sets; flat() joins them by one level, so [[a], [b]]
          // becomes [a, b].
          return pluginVersionInfo(data.flat() as TradeRow[]);
        },
        probe: (url) => loginServices().probe.query(url),
        measureSite: (url) => loginServices().measureSite.query(url),
        lockStatus: () => client.db.sqliteDB.checkLockStatus.query({}),
        // Gives -1 when there is no securities base, which can't be mistaken for a base with 0
        // rows. The panel words a negative count as no answer.
        countSecurities: async () => info.securitiesBase?.count() ?? -1,
        askView(plugin) {
          // Most names are looked up as they are; t0MultiTrade is looked up as t0MutiTrade.
          const view = host.views.find(undefined, viewNames[plugin] ?? plugin);
          const asked = view?.vmc.request({ topic: baseTopics.doAction, payload: {} }, VIEW_ANSWER);
          // Without an open view the result is undefined, which is neither good nor bad. A reply
          // fails only with errcode -1; one that carries no errcode, or no payload at all, passes.
          return asked?.then(({ payload }) => Object(payload)['errcode'] !== -1);
        },
        ...addressesOf(env, sites),
      };
    },
    loadFrame(frame, url) {
      // its keeper tells it where to go once it is loaded
      if (frame.closest(WEB_TERMINAL)) host.router.webIframeSrcChange?.(url);
      else frame.src = url;
    },
    keepLogRoot: (folder) => host.configs.getInstance('change_log_dir').set('curLogDir', folder, true),
    async restart() {
      // A setting may have been changed just before, as keepLogRoot does when the logs move.
      // Restarting without this wait could lose it.
      await host.settingsSaved();
      return mainRestart();
    },
    openPath: shell.openPath,
    openExternal: shell.openExternal,
  };
}

/** Web pages and files are where the deployment says; what it names nothing for isn't looked at. */
function addressesOf(
  env: Readonly<Record<string, string>>,
  sites: Session['sites'],
): Pick<TroubleshooterHost, 'webPages' | 'contentFiles' | 'tradeSites'> {
  const { contentServer } = readFirmSettings(env);
  // Gives a list of one or none, so that spreading it adds no entry for a missing or empty
  // address.
  const named = (name: string, url = '') => (url ? [{ name, url }] : []);
  // Only the first host is used. With no hosts `centre` is undefined, and the login centre drops
  // out of the list below.
  const [centre] = sites.getLoginStationHosts('northCentre');
  const stations = [...sites.getTradeSites('northCentre'), ...sites.getTradeSites('southCentre')];
  // Read from the page as it is now; undefined if the web terminal has no frame.
  const webTerminal = document.querySelector<HTMLIFrameElement>(`${WEB_TERMINAL} iframe`)?.src;
  // The web terminal's address is cut at the first ? or #, so "a/b?c=1#d" is listed as "a/b". A
  // trade site with HOST "h", PORT 80 and no PATH becomes "h:80".
  return {
    webPages: [
      // what stands behind its path may be a credential
      ...named('Web页面', webTerminal?.split(/[?#]/)[0]),
      ...named('机构服务网站', env['NOVRA_WEB_SITE_URL']),
      ...named('研究网站', env['NOVRA_RESEARCH_SITE_URL']),
    ],
    contentFiles: [
      ...named('站点配置文件', contentServer && `${contentServer}/get_configs.json`),
      ...named('文件服务列表', contentServer && `${contentServer}/fs.json`),
      ...named('登录中心', centre && `${centre.host}/velta/main/login/getWebSiteInfo`),
    ],
    tradeSites: stations.map(({ NAME, HOST, PORT, PATH = '' }) => ({ name: NAME, url: `${HOST}:${PORT}${PATH}` })),
  };
}
