import { makeAutoObservable, observableRef as ref, runInAction } from 'mobx';
import { raceTimeout } from '../../../core/common/async';
import type { Clock } from '../../../core/common/clock';
import { safeJSONParse } from '../../../core/common/json';
import { processLog } from '../../../core/common/process-log';
import { errorText } from '../../../core/common/text';
import { isRecord, type TradeRow, textOf } from '../../../core/common/trade/row';
import { recordOf } from '../../../host/common/plugin-entries';
import { unreachable } from '../login/login-services';

/** What the main process finds of the firm's packaged plugins on this machine. */
export interface PluginCheck {
  currentTestPlugin: string;
  /** Of what lies here, "" when nothing does. */
  cacheVersion: string;
  currentAsarMd5: string;
  /** Files can be written where plugins are kept. */
  systemPermission: boolean;
}

export interface Probe {
  readonly site: { readonly name: string; readonly url: string };
  readonly statusCode: number;
  /** 0 when it answered as it should. */
  readonly errcode: number;
  /** Of a trade site. */
  readonly speed?: number;
}

interface Site {
  readonly name: string;
  readonly url: string;
}

export interface TroubleshooterHost {
  readonly clock: Clock;
  checkPlugins(): Promise<PluginCheck>;
  /** What the firm says of a plugin, "" when it can't be had. */
  pluginInfo(plugin: string): Promise<string>;
  /** The status with which an address answers, 0 without an answer. */
  probe(url: string): Promise<number>;
  /** In ms. */
  measureSite(url: string): Promise<number>;
  lockStatus(): Promise<string>;
  countSecurities(): Promise<number>;
  /** Whether a plugin's view answers; nothing when it has none. */
  askView(plugin: string): Promise<boolean> | undefined;
  isMultiOpen(): Promise<boolean>;
  /** Whether there was another terminal when this one started. */
  readonly wasMultiOpen: boolean;
  readonly webPages: readonly Site[];
  readonly contentFiles: readonly Site[];
  readonly tradeSites: readonly Site[];
}

const PATIENCE = 1000;

/** Looks at what the terminal needs around it. All of it is logged for support staff; users see what isn't as it should be. */
export class Troubleshooter {
  isRunning = false;
  plugin: PluginCheck = { currentTestPlugin: '', cacheVersion: '', currentAsarMd5: '', systemPermission: false };
  currentVersion = '';
  /** Why it was broken off: what is found here is older, or nothing. */
  fault = '';
  cdnConnectivity = false;
  isAsarMd5Same = false;
  sdbCurrentLock = '';
  sdbDataVolume = -1;
  /** Nothing when the plugin has no view. */
  ipcConnect: boolean | undefined;
  isMultiOpen = false;
  webTestResult: readonly Probe[] = [];
  CDNTestSpeedResult: readonly Probe[] = [];
  testSpeedResult: readonly Probe[] = [];

  constructor(private readonly host: TroubleshooterHost) {
    const unknown = (site: Site): Probe => ({ site, statusCode: 0, errcode: -1 });
    this.webTestResult = host.webPages.map(unknown);
    this.CDNTestSpeedResult = host.contentFiles.map(unknown);
    this.testSpeedResult = host.tradeSites.map(unknown);
    makeAutoObservable<this, 'host'>(
      this,
      { host: false, plugin: ref, webTestResult: ref, CDNTestSpeedResult: ref, testSpeedResult: ref },
      { autoBind: true },
    );
  }

  async run(): Promise<void> {
    if (this.isRunning) return;
    this.set({ isRunning: true, fault: '' });
    const broken = (error: unknown) => {
      logFault(error);
      this.set({ fault: errorText(error) });
    };
    await Promise.all([this.testPlugin(), this.testWebIframe()].map((test) => test.catch(broken)));
    this.set({ isRunning: false });
  }

  async testPlugin(): Promise<void> {
    const { host } = this;
    const plugin = await host.checkPlugins();
    const { currentTestPlugin, cacheVersion, currentAsarMd5, systemPermission } = plugin;
    this.set({ plugin });
    const info = safeJSONParse(await host.pluginInfo(currentTestPlugin));
    const newest = recordOf(Object(isRecord(info) ? info['data'] : undefined)['plugin']);
    const [address] = [newest['urls']].flat().map(textOf);
    const { asarMd5 } = recordOf(newest['version_config']);
    const orElse = <T>(promise: Promise<T>, otherwise: T) =>
      promise.catch((error: unknown) => {
        logFault(error);
        return otherwise;
      });
    const late = <T>(promise: Promise<T>, otherwise: T) =>
      orElse(
        raceTimeout(promise, PATIENCE, () => otherwise, host.clock),
        otherwise,
      );
    const view = host.askView(currentTestPlugin);
    const [status, sdbCurrentLock, sdbDataVolume, ipcConnect, isMultiOpen] = await Promise.all([
      address ? host.probe(address) : 0,
      orElse(host.lockStatus(), ''),
      late(host.countSecurities(), -1),
      view && late(view, false),
      host.isMultiOpen(),
    ]);
    const found = {
      currentVersion: textOf(newest['version']),
      cdnConnectivity: status === 200,
      isAsarMd5Same: cacheVersion !== '' && currentAsarMd5 !== '' && currentAsarMd5 === textOf(asarMd5).toLowerCase(),
      ...{ sdbCurrentLock, sdbDataVolume, ipcConnect, isMultiOpen },
    };
    this.set(found);
    const told = {
      ...{ currentTestPlugin, currentAsarMd5, currentVersion: found.currentVersion, cacheVersion },
      ...{ cdnConnectivity: found.cdnConnectivity, systemPermission, OB_IS_MUTIOPEN: host.wasMultiOpen ? '1' : '0' },
      ...{ isMultiOpen, isAsarMd5Same: found.isAsarMd5Same, sdbCurrentLock, sdbDataVolume },
      ipcConnect: ipcConnect ?? '',
    };
    processLog.info('[Troubleshooter] 排障工具-插件', JSON.stringify(told));
  }

  async testWebIframe(): Promise<void> {
    const { host } = this;
    const probe = async (site: Site): Promise<Probe> => {
      const statusCode = await host.probe(site.url);
      return { site, statusCode, errcode: statusCode >= 200 && statusCode < 400 ? 0 : -1 };
    };
    const measure = async (site: Site): Promise<Probe> => {
      const speed = await host.measureSite(site.url);
      return { site, statusCode: 0, errcode: speed < unreachable ? 0 : -1, speed };
    };
    const [webTestResult, CDNTestSpeedResult, testSpeedResult] = await Promise.all([
      Promise.all(host.webPages.map(probe)),
      Promise.all(host.contentFiles.map(probe)),
      Promise.all(host.tradeSites.map(measure)),
    ]);
    this.set({ webTestResult, CDNTestSpeedResult, testSpeedResult });
    const all = [...webTestResult, ...CDNTestSpeedResult, ...testSpeedResult];
    const told = all.map(({ site, errcode }) => ({ url: site.url, errcode }));
    processLog.info('[Troubleshooter] 排障工具-web iframe', JSON.stringify(told));
  }

  private set(found: Partial<Troubleshooter>): void {
    runInAction(() => void Object.assign(this, found));
  }
}

const logFault = (error: unknown) => processLog.error('[Troubleshooter]', error);

/** The first row of an answer holds it as a text. */
export function pluginVersionInfo(rows: readonly TradeRow[]): string {
  return textOf(rows[0]?.['plugin_version_info']);
}
