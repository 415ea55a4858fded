/*
 * Holds what the user edits in the login settings, checks it and writes it to the config. Edits
 * change working copies only; they are saved once a confirmed form has no faults and, where the
 * effective proxy differs from the stored one, the user has agreed to a restart. Apart from that,
 * a new station can rewrite the stored choice of sites. Measured speeds are kept by address, apart
 * from the sites, and merged in when the options are asked for, so rereading the sites doesn't
 * lose them.
 */
import { makeAutoObservable, observable, observableRef as ref, runInAction } from 'mobx';
import type { Clock } from '../../../core/common/clock';
import type { Disposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { type ProxyConfig, proxyUrl } from '../../../core/common/proxy-config';
import type { CenterName } from '../../../core/common/vocabulary/enums';
import type { StationConfig, TradeSites } from '../../../core/common/vocabulary/trade-sites';
import { type LoginServices, unreachable } from './login-services';
import {
  addressFault,
  centres,
  currentSelect,
  manualChoice,
  type SiteOption,
  type SiteOptions,
  type SiteSelect,
  siteOption,
  splitAddresses,
} from './site-choice';
import { levelOf, type SpeedLevel, speedTestSeconds } from './speed';
import { type LoginConfig, readLightMode, readProxy, storageKeys, texts } from './storage';

export interface SiteSettingsHost {
  config: LoginConfig;
  sites: TradeSites;
  services: Pick<LoginServices, 'measureSite'>;
  clock: Clock;
  /** A new proxy is used from the next start on. */
  restart(): void;
}

type Centre = (typeof centres)[number];
export type Faults = Partial<Record<CenterName | 'proxyHost' | 'proxyPort', string>>;

const mostAddresses = 10;

/** How the terminal connects: sites, proxy and light mode. Changes count when they are confirmed. */
export class SiteSettings {
  isOpen = false;
  select: SiteSelect;
  proxy: ProxyConfig;
  lightMode: 0 | 1;
  faults: Faults = {};
  /** The user is asked whether to restart for a new proxy. */
  asksForRestart = false;
  /** Of the running speed test; 0 when none runs. */
  secondsLeft = 0;
  /** What is stored, for the label of the link. */
  stored: { lightMode: 0 | 1; proxy: ProxyConfig };

  private offered: Readonly<Record<CenterName, readonly SiteOption[]>>;
  private station: StationConfig | undefined;
  private readonly speeds = observable.map<string, { speed: number; level: SpeedLevel }>();
  private countdown: Disposable | undefined;

  constructor(private readonly host: SiteSettingsHost) {
    this.lightMode = readLightMode(host.config);
    this.proxy = readProxy(host.config);
    this.stored = { lightMode: this.lightMode, proxy: this.proxy };
    // The offer must be there before the choice is read, for `readSelect` looks its sites up
    // through `options`.
    this.offered = this.readSites();
    this.select = this.readSelect();
    // The working copies are watched by reference, so an edit has to put a new object in place; a
    // change inside the old one would go unnoticed.
    makeAutoObservable<this, 'host' | 'offered' | 'countdown' | 'station'>(
      this,
      { select: ref, proxy: ref, stored: ref, offered: ref, host: false, countdown: false, station: false },
      { autoBind: true },
    );
  }

  /** The sites of both centres with what is known of their speed. */
  get options(): SiteOptions {
    // For a site that wasn't measured the map gives undefined, which spreads nothing: speed and
    // level stay null.
    const known = (centre: CenterName) =>
      this.offered[centre].map((option) => ({ ...option, ...this.speeds.get(option.value) }));
    return { northCentre: known('northCentre'), southCentre: known('southCentre') };
  }

  /** How fast the centre's best site answers; null while nothing is known. */
  speedOf(centre: CenterName): number | null {
    // `?? []` drops sites without a measurement but would keep a speed of 0. A site that failed
    // counts as `unreachable`, so one with 80 beside it still gives 80.
    const speeds = this.options[centre].flatMap(({ speed }) => speed ?? []);
    return speeds.length ? Math.min(...speeds) : null;
  }

  get label(): string {
    // Goes by what is stored and not by the form, so an edit shows in the label only after it is
    // saved.
    const { lightMode, proxy } = this.stored;
    const marks = [lightMode && '轻量', proxy.isOpen && '代理'].filter(Boolean);
    return ['登录设置', ...marks].join(' · ');
  }

  get recentAddresses(): Record<CenterName, string[]> {
    // `Object(null)` is an empty object, so with nothing stored both lists are empty.
    const stored = Object(this.host.config.get(storageKeys.recentAddresses)) as Partial<Record<CenterName, unknown>>;
    return { northCentre: texts(stored.northCentre), southCentre: texts(stored.southCentre) };
  }

  /** The sites that are meant for the account come first; the stored choice follows what is offered now. */
  setStation(station: StationConfig | undefined): void {
    this.station = station;
    this.host.sites.setCdnStationConfig(station);
    // The station has to be handed to the sites first, or the old offer would be read again.
    this.offered = this.readSites();
    // Only an existing choice is rewritten. A default isn't stored, so it can still follow the
    // station.
    if (this.host.config.get(storageKeys.sites)) this.host.config.set(storageKeys.sites, this.readSelect());
  }

  /** The user's own choice of sites, as a login carries it. */
  choice() {
    // Taken from the config, so edits that aren't confirmed don't reach a login.
    return manualChoice(this.readSelect());
  }

  open(): void {
    this.reload();
    this.isOpen = true;
    // Not awaited: the settings are open at once and the speeds come in later.
    void this.test();
  }

  cancel(): void {
    this.reload();
    this.isOpen = false;
  }

  confirm(): void {
    const { host, port } = this.proxy;
    // Trimmed before the check and the comparison, so "8080 " is accepted and stored as "8080".
    this.proxy = { ...this.proxy, host: host.trim(), port: String(port).trim() };
    this.faults = this.check();
    // A centre without a fault has the entry "", so the values decide and not the keys.
    if (Object.values(this.faults).some(Boolean)) return;
    // what is typed beside a proxy that stays off changes nothing
    if (proxyUrl(this.proxy) === proxyUrl(this.stored.proxy)) this.save();
    else this.asksForRestart = true;
  }

  answerRestart(agreed: boolean): void {
    this.asksForRestart = false;
    // A refusal saves nothing, not even sites or light mode, and leaves the edits in the open
    // form.
    if (!agreed) return;
    // Must come before the restart, since the proxy is read from the config when the settings are
    // built again.
    this.save();
    processLog.info('[SiteSelect] 修改代理设置，重启终端 proxyConfig:', this.stored.proxy);
    this.host.restart();
  }

  change(select: Partial<SiteSelect>): void {
    this.select = { ...this.select, ...select };
    this.faults = {};
  }

  changeProxy(proxy: Partial<ProxyConfig>): void {
    this.proxy = { ...this.proxy, ...proxy };
    this.faults = {};
  }

  setLightMode(isOn: boolean): void {
    this.lightMode = isOn ? 1 : 0;
  }

  /** Measures every site at once and shows each as soon as it has answered. */
  async test(): Promise<void> {
    // The countdown marks a running test, so opening the settings again meanwhile starts no second
    // one.
    if (this.countdown) return;
    this.secondsLeft = speedTestSeconds;
    this.countdown = this.host.clock.every(1000, () => {
      runInAction(() => {
        // Stays at 1 while answers are outstanding, because 0 means that no test runs.
        this.secondsLeft = Math.max(1, this.secondsLeft - 1);
      });
    });
    const addresses = centres.flatMap((centre) => this.options[centre.name].map((site) => site.value));
    // An address that both centres offer is measured once. `measure` turns a failed query into
    // `unreachable`, so one bad site can't reject the whole and leave the countdown running.
    await Promise.all([...new Set(addresses)].map((address) => this.measure(address)));
    this.countdown.dispose();
    // What follows an await is no longer part of the action, so the changes need one of their own.
    runInAction(() => {
      this.countdown = undefined;
      this.secondsLeft = 0;
    });
  }

  private async measure(address: string): Promise<void> {
    const speed = await this.host.services.measureSite.query(address).catch((error) => {
      processLog.error('[SiteSelect] 测速失败', address, error);
      return unreachable;
    });
    runInAction(() => this.speeds.set(address, { speed, level: levelOf(speed) }));
  }

  private check(): Faults {
    const { select, proxy } = this;
    // Typed addresses matter only with a manual choice of type "address"; otherwise a half-typed
    // one doesn't block confirming.
    const typed = (centre: Centre) => select.select === '1' && select[centre.type] === 'address';
    const faults = centres.map((centre) => [
      centre.name,
      typed(centre) ? addressFault(select[centre.address]) : '',
    ]) satisfies [CenterName, string][];
    return { ...Object.fromEntries(faults), ...(proxy.isOpen && proxyFaults(proxy)) };
  }

  private save(): void {
    const { config } = this.host;
    this.saveRecentAddresses();
    // The edited choice is a record, so the last argument has no effect here. Sites are matched by
    // value against the current offer, and one that is gone gives way to the first.
    config.set(storageKeys.sites, currentSelect(this.select, this.options, true));
    config.set(storageKeys.proxy, this.proxy);
    config.set(storageKeys.lightMode, this.lightMode);
    this.stored = { lightMode: this.lightMode, proxy: this.proxy };
    this.isOpen = false;
  }

  private saveRecentAddresses(): void {
    if (this.select.select !== '1') return;
    const recent = this.recentAddresses;
    for (const centre of centres) {
      if (this.select[centre.type] !== 'address') continue;
      const address = splitAddresses(this.select[centre.address]).join(';');
      // All addresses typed for a centre form one entry. The newest goes first and the set drops
      // its older copy, so a after b, a gives a, b; beyond ten the oldest fall out.
      recent[centre.name] = [...new Set([address, ...recent[centre.name]])].slice(0, mostAddresses);
    }
    this.host.config.set(storageKeys.recentAddresses, recent);
  }

  private reload(): void {
    // Before `readSelect`, which matches the stored choice against this offer.
    this.offered = this.readSites();
    this.select = this.readSelect();
    this.lightMode = readLightMode(this.host.config);
    this.proxy = readProxy(this.host.config);
    this.stored = { lightMode: this.lightMode, proxy: this.proxy };
    this.faults = {};
  }

  private readSites(): Record<CenterName, SiteOption[]> {
    const [northCentre = [], southCentre = []] = centres.map(({ name }) =>
      this.host.sites.getTradeSites(name).map(siteOption),
    );
    return { northCentre, southCentre };
  }

  private readSelect(): SiteSelect {
    const stored = this.host.config.get(storageKeys.sites);
    // Whether a station is known matters only while no choice is stored: then it decides between
    // the first site and the last.
    return currentSelect(stored, this.options, this.station !== undefined);
  }
}

function proxyFaults(proxy: ProxyConfig): Faults {
  const { host, port } = proxy;
  if (!host || !port)
    return { ...(!host && { proxyHost: '未输入代理IP地址' }), ...(!port && { proxyPort: '未输入端口' }) };
  // Written as a negation so that text such as "abc" fails too: it becomes NaN, for which both
  // comparisons are false.
  if (!(Number(port) > 0 && Number(port) <= 65535)) return { proxyPort: '端口号需在此区间内：0<端口号<=65535' };
  // the terminal would go without it
  return proxyUrl(proxy) ? {} : { proxyHost: '代理IP地址格式不合法' };
}
