import type { ConfigMirror } from '../../../../shared/common/mirror';
import type { StationEntry } from '../../../backend/common/content-files';
import { raceTimeout } from '../../../core/common/async';
import type { Clock } from '../../../core/common/clock';
import { formatDate } from '../../../core/common/date';
import { isRecord, recordsIn, textOf } from '../../../core/common/trade/row';
import { AppConstants } from '../../../core/common/vocabulary/app-constants';
import { type LoginConfig, texts } from './storage';

// What the content server's files mean to the login window. They may be old, half written or missing.

export interface StationRules {
  entries: StationEntry[];
  /** For the main window, which reads it. */
  connectionCheck: unknown;
}

export function readStations(file: unknown): StationRules {
  const { station_config, station_connection_check } = isRecord(file) ? file : ({} as Record<string, unknown>);
  const entries = recordsIn(station_config);
  return { entries: entries as unknown as StationEntry[], connectionCheck: station_connection_check };
}

/** What the terminal remembers of the user from an earlier login. */
export interface StationMatch {
  orgid: string;
  menus: string[];
}

/** The first entry that names the account, the organisation or one of the menus; else the one for everybody. */
export function stationFor(entries: readonly StationEntry[], account: string, match: StationMatch) {
  const names = (entry: StationEntry) =>
    listOf(entry.uid).includes(account) ||
    (match.orgid !== '' && listOf(entry.orgid).includes(match.orgid)) ||
    listOf(entry.menuid).some((menu) => match.menus.includes(menu));
  return entries.find(names) ?? entries.find((entry) => entry.rule === '*');
}

/** Opens the private settings of the account. They are no reason to keep the login waiting. */
export async function readStationMatch(config: LoginConfig, account: string, clock: Clock): Promise<StationMatch> {
  await raceTimeout(config.loadPrivate(account), 2000, undefined, clock);
  const stored = config.getPrivate(matchKey(account));
  const { orgid, menuidList } = isRecord(stored) ? stored : ({} as Record<string, unknown>);
  return { orgid: textOf(orgid), menus: listOf(menuidList) };
}

/** For the account's next login, which chooses its sites before the firm has said who it is. */
export function saveStationMatch(config: Pick<ConfigMirror, 'setPrivate'>, account: string, match: StationMatch): void {
  config.setPrivate(matchKey(account), { orgid: match.orgid, menuidList: match.menus }, account);
}

const matchKey = (account: string) => `Settings:PBTrade:matchConditionIdKey:station_match_condition_${account}`;

/** The notice that the firm's servers are being updated, on the day that it is meant for. */
export function updatingNotice(file: unknown, now: number): string {
  if (!isRecord(file) || file['serverUpdating'] !== true) return '';
  const isToday = textOf(file['serverUpdateDate']) === formatDate('yyyyMMdd', new Date(now));
  return isToday ? textOf(file['serverUpdatingTips']) : '';
}

export function pictureAddresses(file: unknown, category: string | undefined): string[] {
  const edition = isFinancial(category) ? 'financial' : 'professional';
  return isRecord(file) ? texts(file[edition]).filter((address) => /^https?:\/\//.test(address)) : [];
}

/** The edition for banks. */
export function isFinancial(category: string | undefined): boolean {
  return category === AppConstants.APP_CATEGORY.BANK;
}

/** Lists are written as such or with commas. */
function listOf(value: unknown): string[] {
  const items = Array.isArray(value) ? value : textOf(value).split(',');
  return items.map((item) => textOf(item).trim()).filter(Boolean);
}
