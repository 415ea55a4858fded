import { safeJSONParse } from '../../core/common/json';
import { type CentreSites, type TradeSiteSettings, TradeSites } from '../../core/common/vocabulary/trade-sites';

/** Where the firm is, as the program was told when it started. */
export interface FirmSettings {
  sites: TradeSiteSettings;
  /** The content server's origin, "" when there is none. */
  contentServer: string;
  /** Where the notice of server updates lies, when that isn't the content server. */
  noticeServer: string;
  /** Takes reports of failed logins. */
  fileService: string;
  /** PEM, "" when the content server is to be asked. Encrypts what a login must not show. */
  loginPublicKey: string;
}

/**
 * From the environment:
 * - NOVRA_PRACTICE: JSON {origin, sites} of the running practice servers. They stand for the whole firm.
 * - NOVRA_TRADE_HOSTS: JSON of the built-in sites' hosts (`TradeSiteSettings.hosts`).
 * - TEST_TRADE_URL_CONFIG: JSON of sites that take the place of the production ones.
 * - NOVRA_ENVIRONMENT: "uat" (simulation) or "pro" (production). Unless it is given, whoever has hosts of the simulation
 *   and no test sites gets the simulation, everybody else production.
 * - NOVRA_CONTENT_SERVER: the content server's address; NOVRA_CDN_DEV_IP and NOVRA_UPDATING_CDN_DEV_IP replace it.
 * - NOVRA_LOGIN_PUBLIC_KEY: the firm's key for passwords, with "\n" for line breaks. Who has none takes the one that
 *   the content server publishes, and trusts whoever answers in its place.
 * - NOVRA_FILE_SERVICE_URL, GET_TRADE_URL.
 */
export function readFirmSettings(env: Readonly<Record<string, string | undefined>>): FirmSettings {
  const practice = json<{ origin: string; sites: CentreSites }>(env['NOVRA_PRACTICE']);
  const hosts = json<TradeSiteSettings['hosts']>(env['NOVRA_TRADE_HOSTS']);
  const testConfig = env['TEST_TRADE_URL_CONFIG'];
  const named = (['uat', 'pro'] as const).find((name) => name === env['NOVRA_ENVIRONMENT']);
  const sites: TradeSiteSettings = {
    environment: practice ? 'practice' : (named ?? (hosts?.uat && !testConfig ? 'uat' : 'pro')),
    practice: practice?.sites,
    hosts,
    testConfig,
    tradeUrl: env['GET_TRADE_URL'],
  };
  const loginPublicKey = (env['NOVRA_LOGIN_PUBLIC_KEY'] ?? '').replaceAll('\\n', '\n');
  const contentServer =
    origin(env['NOVRA_CDN_DEV_IP'] || env['NOVRA_CONTENT_SERVER'] || practice?.origin) ||
    (loginPublicKey ? '' : loginCentre(sites));
  return {
    sites,
    contentServer,
    noticeServer: origin(env['NOVRA_UPDATING_CDN_DEV_IP']) || contentServer,
    fileService: env['NOVRA_FILE_SERVICE_URL'] ?? '',
    loginPublicKey,
  };
}

/** Who names neither a content server nor a key can log in only where the sites publish the key themselves. */
function loginCentre(settings: TradeSiteSettings): string {
  const sites = new TradeSites(settings);
  const [first] = [...sites.getLoginStationHosts('northCentre'), ...sites.getLoginStationHosts('southCentre')];
  return first?.host ?? '';
}

function json<T>(text: string | undefined): T | undefined {
  return text ? (safeJSONParse(text) as T) : undefined;
}

/** Settings may name a bare host. */
function origin(address = ''): string {
  const trimmed = address.trim().replace(/\/+$/, '');
  return !trimmed || /^https?:\/\//.test(trimmed) ? trimmed : `http://${trimmed}`;
}
