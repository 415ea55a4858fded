import { isRecord, safeJSONParse, textOf } from '@ob/trade';
import type { QuoteSite } from './web-connect';

const DEFAULTS = ['云(广州)', '云(上海)', '北京北苑'];

/**
 * Where live quotes come from: the firm's list, and what this machine's settings add to it:
 * - NOVRA_QUOTE_URL: addresses with a port, separated by commas, each with a name behind one more ":" if it has one;
 * - NOVRA_QUOTE_HOSTS: hosts of the built-in sites in their order, separated by commas. They are used when nothing else
 *   is known, and a site without a host is not.
 */
export function quoteSites(start: Readonly<Record<string, unknown>>): QuoteSite[] {
  const given = start['cloudSiteAddress'];
  const config = typeof given === 'string' ? safeJSONParse(given) : given;
  const listed = isRecord(config) && Array.isArray(config['site']) ? config['site'].flatMap(siteOf) : [];
  const sites = [...listed, ...ownSites(textOf(start['NOVRA_QUOTE_URL']))];
  if (sites.length) return sites;
  const hosts = textOf(start['NOVRA_QUOTE_HOSTS']).split(',');
  return DEFAULTS.flatMap((NAME, index) => {
    const host = hosts[index]?.trim();
    return host ? [{ NAME, HOST: `wss://${host}`, PORT: '9443/ws' }] : [];
  });
}

function siteOf(site: unknown): QuoteSite[] {
  if (!isRecord(site) || !site['HOST'] || !site['PORT']) return [];
  return [{ NAME: textOf(site['NAME']), HOST: textOf(site['HOST']), PORT: textOf(site['PORT']) }];
}

function ownSites(list: string): QuoteSite[] {
  const kept = list.split(',').map((item) => item.trim().split(':'));
  return kept
    .filter((parts) => parts.length >= 3)
    .map(([scheme, host, port = '', name], index) => ({
      NAME: name || `环境变量${index + 1}`,
      HOST: `${scheme}:${host}`,
      PORT: port,
    }));
}
