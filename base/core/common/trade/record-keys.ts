import { safeJSONParse } from '../json';
import { PBDicts } from '../vocabulary/pbdicts';
import { buildStkid } from './markets';
import { isRecord, type TradeRow, textOf } from './row';

// Under these keys the caches hold and find their records. Pushes, queries and panels build them alike, so a key must
// never change with the place that builds it. Without a record the key is "".

const {
  FN_ALGOPARAM,
  FN_COMBID,
  FN_DIRECTDATE,
  FN_DIRECTION,
  FN_DIRECTTIME,
  FN_EX_FO_FILE_NAME,
  FN_EX_FO_FILE_STARTFORMAT,
  FN_FUNDID,
  FN_HEDGEFLAG,
  FN_INSTRSNO,
  FN_INSTRSNOMODI,
  FN_MARKET,
  FN_MATCHSNO,
  FN_ORDERDATE,
  FN_ORDERSNO,
  FN_PROJECTID,
  FN_SCHEMEID,
  FN_STKCODE,
  FN_STKID,
  FN_TRDDATE,
} = PBDicts;

type Keyed = TradeRow | null | undefined;

/** The account's number itself, not a text of it. */
export function getAssetKeyID(row: Keyed): unknown {
  return row ? row[FN_PROJECTID] : '';
}

export function getCombKeyID(row: Keyed): string {
  return row ? `${row[FN_FUNDID]}_${row[FN_PROJECTID]}_${row[FN_COMBID]}` : '';
}

export function getCombStkKeyID(row: Keyed, noScheme = false): string {
  if (!row) return '';
  const scheme = noScheme ? '0' : row[FN_SCHEMEID];
  return `${row[FN_PROJECTID]}_${row[FN_DIRECTION]}_${row[FN_HEDGEFLAG]}_${row[FN_STKID]}_${scheme}`;
}

export function getSchemeKeyID(row: Keyed, noScheme = false): string {
  return row ? `${getCombKeyID(row)}_${(!noScheme && row[FN_SCHEMEID]) || 0}` : '';
}

export function getInstrKeyID(row: Keyed): string {
  return row ? `${row[FN_INSTRSNO]}_${row[FN_INSTRSNOMODI]}` : '';
}

export function getInstrKeyIDWithDate(row: Keyed): string {
  return row ? `${row[FN_DIRECTDATE]}_${row[FN_DIRECTTIME]}_${getInstrKeyID(row)}` : '';
}

export function getInstrStkKeyID(row: Keyed): string {
  return row ? `${getInstrKeyID(row)}_${row[FN_STKID]}` : '';
}

export function getMatchKeyID(row: Keyed): string {
  return row ? `${row[FN_TRDDATE]}_${row[FN_MATCHSNO]}` : '';
}

export function getOrderKeyID(row: Keyed): string {
  return row ? `${row[FN_ORDERDATE]}_${row[FN_ORDERSNO]}` : '';
}

export function getStockKeyID(row: Keyed): string {
  return row ? `${row[FN_MARKET]}_${row[FN_STKCODE]}` : '';
}

export function getStkid(row: Keyed): string {
  return row ? buildStkid(textOf(row[FN_MARKET]), textOf(row[FN_STKCODE])) : '';
}

export function getStkcodeMarketKeyID(stkcode: string, market: string, separator = ':'): string {
  return stkcode && market ? `${stkcode}${separator}${market}` : '';
}

export function getAlgoParamUUID(row: Keyed): string | undefined {
  const text = row?.[FN_ALGOPARAM];
  const params = typeof text === 'string' && text ? safeJSONParse(text) : undefined;
  return isRecord(params) && params['uuid'] ? String(params['uuid']) : undefined;
}

/** The key under which a running order file is followed: one for each file and start. */
export function getFileorderKid(file: unknown): string | undefined {
  if (!isRecord(file)) return undefined;
  const name = textOf(file[FN_EX_FO_FILE_NAME]).replace(/^.*[\\/]/, '');
  return `process_${name.replace(/\.csv$/, '')}_st${file[FN_EX_FO_FILE_STARTFORMAT]}`;
}
