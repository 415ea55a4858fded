import { formatDate } from '../date';
import { PBDicts } from '../vocabulary/pbdicts';
import { isRecord, type TradeRow } from './row';

// How execution logs name what they trace.

let serials = 0;

/** 20240105093005123_1_4711, unique in this program: a time, a count and a random number. */
export function createOBLogSno(date: Date = new Date(), { suffix = '' } = {}): string {
  serials++;
  const serial = `${formatDate('yyyyMMddhhmmssS', date)}_${serials}_${Math.round(10000 * Math.random())}`;
  return suffix ? `${serial}_${suffix}` : serial;
}

/** {12-红利}、{15-期指}期现对冲组合; one scheme is named once. */
export function createHedgeLogScheme(hedgeParams: TradeRow | null | undefined): string | undefined {
  const monitor = hedgeParams?.['monitor'];
  if (!isRecord(monitor)) return undefined;
  const stock = isRecord(monitor['stock']) ? monitor['stock'] : {};
  const futures = isRecord(monitor['futures']) ? monitor['futures'] : {};
  const stockId = stock[PBDicts.FN_EX_HEDGE_STOCK_MONITOR_SCHEMEID];
  const futuresId = futures[PBDicts.FN_EX_HEDGE_FT_MONITOR_SCHEMEID];
  const first = `{${stockId}-${stock[PBDicts.FN_EX_HEDGE_STOCK_MONITOR_SCHEMENAME]}}`;
  const second = `、{${futuresId}-${futures[PBDicts.FN_EX_HEDGE_FT_MONITOR_SCHEMENAME]}}`;
  return `${first}${futuresId === stockId ? '' : second}期现对冲组合`;
}
