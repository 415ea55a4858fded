import { isRecord, textOf } from '../../../core/common/trade/row';
import { AppConstants } from '../../../core/common/vocabulary/app-constants';
import type { CenterName } from '../../../core/common/vocabulary/enums';
import type { TradeSite } from '../../../core/common/vocabulary/trade-sites';
import type { SpeedLevel } from './speed';

// The sites that a user wants to use, for each centre. In settings "sh" is the north centre and "sz" the south one.

export interface SiteOption extends TradeSite {
  label: string;
  /** Host, port and path: what a site is known by. */
  value: string;
  speed: number | null;
  level: SpeedLevel | null;
}

export type SiteType = 'dropdown' | 'address';

/** As stored under "LoginSiteSelect". */
export interface SiteSelect {
  /** A member of `AppConstants.stationMode`. */
  select: '0' | '1';
  shSiteType: SiteType;
  szSiteType: SiteType;
  shAddress: string;
  szAddress: string;
  shCenter?: SiteOption;
  szCenter?: SiteOption;
}

export const centres = [
  { name: 'northCentre', caption: '北方中心', type: 'shSiteType', address: 'shAddress', site: 'shCenter' },
  { name: 'southCentre', caption: '南方中心', type: 'szSiteType', address: 'szAddress', site: 'szCenter' },
] as const satisfies { name: CenterName; [member: string]: string }[];

export type SiteOptions = Readonly<Record<CenterName, readonly SiteOption[]>>;

export function siteOption(site: TradeSite): SiteOption {
  const { NAME, HOST, PORT, PATH } = site;
  const value = `${HOST}:${PORT}${PATH ?? ''}`;
  return { NAME, HOST, PORT, ...(PATH && { PATH }), label: NAME, value, speed: null, level: null };
}

/**
 * The stored choice, brought up to date: a site that is no longer offered gives way to the first. Without one, sites
 * that are meant for the account begin with the first of them, the others with the last.
 */
export function currentSelect(stored: unknown, options: SiteOptions, areForAccount: boolean): SiteSelect {
  const record = isRecord(stored) ? (stored as Partial<SiteSelect>) : undefined;
  const site = (centre: (typeof centres)[number]) => {
    const list = options[centre.name];
    if (!record) return list.at(areForAccount ? 0 : -1);
    return list.find(({ value }) => value === record[centre.site]?.value) ?? list[0];
  };
  const type = (value: unknown): SiteType => (value === 'address' ? 'address' : 'dropdown');
  return {
    select: record?.select === AppConstants.stationMode.manual ? '1' : '0',
    shSiteType: type(record?.shSiteType),
    szSiteType: type(record?.szSiteType),
    shAddress: textOf(record?.shAddress),
    szAddress: textOf(record?.szAddress),
    shCenter: site(centres[0]),
    szCenter: site(centres[1]),
  };
}

export type CentreChoice = { siteType: SiteType; server: string; name?: string };

/** What a login carries; null when the terminal is to choose. */
export function manualChoice(record: SiteSelect): Record<CenterName, CentreChoice> | null {
  if (record.select !== AppConstants.stationMode.manual) return null;
  const [northCentre, southCentre] = centres.map((centre): CentreChoice => {
    if (record[centre.type] === 'address') {
      return { siteType: 'address', server: splitAddresses(record[centre.address]).join(';') };
    }
    const site = record[centre.site];
    return { siteType: 'dropdown', server: site?.value ?? '', name: site?.NAME };
  });
  return { northCentre: northCentre!, southCentre: southCentre! };
}

export function splitAddresses(text: string): string[] {
  return [...new Set(text.split(';').map((address) => address.trim()))].filter(Boolean);
}

const ip = /\d+(?:\.\d+){3}/;
const ipAddress = /^wss?:\/\/\d+(?:\.\d+){3}:[^\s:;,，；/]*(?:\/[^\s;,，；]*)?$/;

/** What is wrong with typed addresses, or "". */
export function addressFault(text: string): string {
  const addresses = splitAddresses(text);
  if (!addresses.length) return '未输入站点地址';
  // an address by name needs its scheme as much: without it nothing could be connected
  if (addresses.some((address) => !/^wss?:\/\//.test(address))) return 'IP地址格式不合法，需以ws://或wss://开头';
  const withIp = addresses.filter((address) => ip.test(address));
  if (withIp.some((address) => !/\d+(?:\.\d+){3}:/.test(address))) return 'IP地址端口需以:作为分隔符';
  if (withIp.length === addresses.length && !addresses.every((address) => ipAddress.test(address))) {
    return '多IP地址需以;作为分隔符';
  }
  return addresses.every(hasGoodPort) ? '' : '端口号需在此区间内：0<端口号<=65535';
}

function hasGoodPort(address: string): boolean {
  const port = /^wss?:\/\/[^/:]*:([^/]*)/.exec(address)?.[1];
  return port === undefined || (/^\d+$/.test(port) && Number(port) >= 1 && Number(port) <= 65535);
}
