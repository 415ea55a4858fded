import { safeJSONParse } from '../json';
import { processLog } from '../process-log';
import { AdminAccount, type CenterName } from './enums';

// The firm's access points: which ones a user may connect to, and in which of its two data centres. Every page and
// worker makes its own `TradeSites` from the same settings.

export interface TradeSite {
  readonly NAME: string;
  /** Scheme (ws or wss) and host. */
  readonly HOST: string;
  readonly PORT: number;
  readonly PATH?: string;
  /** Where the site's login centre answers, when that isn't https on the same host. */
  readonly LOGIN_URL?: string;
  /** The user picked this one. */
  readonly isManulSelect?: boolean;
}

export type CentreSites = Readonly<Record<CenterName, readonly TradeSite[]>>;

export interface TradeSiteSettings {
  /** Simulation, production, or the practice servers. */
  readonly environment: 'uat' | 'pro' | 'practice';
  /** The hosts of the built-in sites in their order. A site without a host is not offered. */
  readonly hosts?: Partial<Record<'uat' | 'pro', Partial<Record<CenterName, readonly string[]>>>>;
  readonly practice?: CentreSites;
  /** JSON of site lists by centre that replaces the production lists (TEST_TRADE_URL_CONFIG). */
  readonly testConfig?: string;
  /** Only named in the log (GET_TRADE_URL). */
  readonly tradeUrl?: string;
}

/** The entry of the content server's station configuration that is meant for the user. */
export interface StationConfig {
  readonly stations?: Partial<CentreSites>;
  readonly autoPreferedSelect?: boolean;
}

const BUILT_IN = {
  uat: {
    scheme: 'ws',
    southCentre: [
      ['南方中心1', 1524],
      ['南方中心-2', 1522],
    ],
    northCentre: [
      ['上海站点1', 1523],
      ['上海站点2', 1525],
      ['上海站点-3', 1522],
      ['上海站点-4', 1522],
    ],
  },
  pro: {
    scheme: 'wss',
    southCentre: [
      ['广州站点', 443],
      ['深圳站点', 443],
    ],
    northCentre: [
      ['上海站点2', 443],
      ['广州站点', 443],
      ['上海站点', 443],
    ],
  },
} as const;

export class TradeSites {
  /** Whoever names test sites wants these and no others. */
  private readonly testSites: CentreSites | undefined;
  private readonly table: CentreSites;
  private stationConfig: StationConfig | undefined;
  private centre: CenterName | undefined;

  constructor(private readonly settings: TradeSiteSettings) {
    const { environment, testConfig } = settings;
    this.testSites = environment === 'pro' && testConfig ? readTestConfig(testConfig) : undefined;
    this.table = this.testSites ?? siteTable(settings);
  }

  /**
   * The centre's sites in their order. `site` is the login window's JSON of the user's choice for each centre: a site
   * picked from the list carries `isManulSelect`, typed addresses take the list's place (not in simulation).
   */
  getTradeSites(centre: CenterName = 'northCentre', site?: string | null): TradeSite[] {
    processLog.info(`[Address] pbtradeUrl:${this.settings.tradeUrl} centerName:${centre} site:${site}`);
    const choice = siteChoice(site, centre);
    if (this.settings.environment === 'uat') processLog.info('[Address] 仿真环境，切换到仿真环境站点');
    else if (choice.siteType === 'address') {
      const typed = choice.server.split(';').flatMap(typedSite);
      if (typed.length) return typed;
      processLog.warn(`[Address] no address to connect to in "${choice.server}", the list is used`);
    }
    const sites = this.stations(centre) ?? this.table[centre];
    return sites.map((entry) =>
      choice.siteType === 'dropdown' && isAt(entry, choice.server) ? { ...entry, isManulSelect: true } : { ...entry },
    );
  }

  /** Where to ask for the centre of an account; `center` is the number that the login centre knows it by. */
  getLoginStationHosts(centre: CenterName = 'northCentre', site?: string | null): { center: 1 | 2; host: string }[] {
    return this.getTradeSites(centre, site).map(({ HOST, LOGIN_URL }) => ({
      center: centre === 'northCentre' ? 1 : 2,
      host: LOGIN_URL ?? `https://${HOST.replace(/^wss?:\/\//, '')}`,
    }));
  }

  /** Whether the fastest site is used, not the first one that answers in the order of the list. */
  isAutoPreferredSelect(centre: CenterName = 'northCentre'): boolean {
    return this.stationConfig?.stations?.[centre]?.length ? (this.stationConfig.autoPreferedSelect ?? true) : true;
  }

  isProductionSite(): boolean {
    return this.settings.environment === 'pro';
  }

  setCdnStationConfig(config: StationConfig | undefined): void {
    this.stationConfig = config;
  }

  getCurrentCentre(): CenterName | undefined {
    return this.centre;
  }

  /** The administrator's account changes to the other centre each time. */
  chooseCentre(userId: string, requestedCentre: CenterName): CenterName {
    if (userId === AdminAccount.id) this.centre = this.centre === 'northCentre' ? 'southCentre' : 'northCentre';
    else if (userId.length === 12) this.centre = requestedCentre;
    else this.centre = /^[6-9]/.test(userId) ? 'southCentre' : 'northCentre';
    return this.centre;
  }

  /** The content server's list replaces the production one of a centre. */
  private stations(centre: CenterName): readonly TradeSite[] | undefined {
    const isReplaced = this.settings.environment === 'pro' && !this.testSites;
    const sites = isReplaced ? this.stationConfig?.stations?.[centre] : undefined;
    return sites?.length ? sites : undefined;
  }
}

function siteTable(settings: TradeSiteSettings): CentreSites {
  const { environment, practice } = settings;
  if (environment === 'practice') return practice ?? { northCentre: [], southCentre: [] };
  const { scheme, ...centres } = BUILT_IN[environment];
  const sites = (centre: CenterName) =>
    centres[centre].flatMap(([NAME, PORT], index) => {
      const host = settings.hosts?.[environment]?.[centre]?.[index];
      return host ? [{ NAME, HOST: `${scheme}://${host}`, PORT }] : [];
    });
  return { northCentre: sites('northCentre'), southCentre: sites('southCentre') };
}

function readTestConfig(text: string): CentreSites | undefined {
  processLog.info(`[Address] TEST_TRADE_URL_CONFIG：${text}`);
  try {
    const value = JSON.parse(text) as Partial<Record<CenterName, unknown>> | null;
    const sites = (centre: CenterName) => {
      const list = value?.[centre] ?? [];
      if (!Array.isArray(list) || !list.every(isTradeSite)) throw new Error(`${centre} is no list of sites`);
      return list;
    };
    return { northCentre: sites('northCentre'), southCentre: sites('southCentre') };
  } catch (error) {
    processLog.error('[Address] TEST_TRADE_URL_CONFIG配置解析失败', error instanceof Error ? error.message : error);
    return undefined;
  }
}

function isTradeSite(value: unknown): value is TradeSite {
  const site = value as Partial<TradeSite> | null;
  return typeof site?.NAME === 'string' && typeof site.HOST === 'string' && typeof site.PORT === 'number';
}

function siteChoice(site: string | null | undefined, centre: CenterName): { siteType?: string; server: string } {
  const choices = (site ? safeJSONParse(site) : {}) as Partial<Record<CenterName, unknown>> | null;
  const choice = choices?.[centre] as { siteType?: unknown; server?: unknown } | null | undefined;
  if (typeof choice?.siteType !== 'string' || typeof choice.server !== 'string') return { server: '' };
  return { siteType: choice.siteType, server: choice.server };
}

/** The login window names a site with its path, older stored choices without. */
function isAt({ HOST, PORT, PATH = '' }: TradeSite, server: string): boolean {
  return server === `${HOST}:${PORT}` || server === `${HOST}:${PORT}${PATH}`;
}

function typedSite(address: string): TradeSite[] {
  const [, scheme, host, port, path] = /^(wss?):\/\/([^/:\s]+)(?::(\d+))?(\/\S*)?$/.exec(address.trim()) ?? [];
  if (!host) return [];
  const PORT = port ? Number(port) : scheme === 'wss' ? 443 : 80;
  return [{ NAME: address.trim(), HOST: `${scheme}://${host}`, PORT, ...(path && { PATH: path }) }];
}
