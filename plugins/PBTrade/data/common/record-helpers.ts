import {
  PBDicts as F,
  ftPositionType,
  getCombKeyID,
  type HoldingPart,
  isHKMarket,
  marketType,
  numberOf,
  OriParamValue,
  safeJSONParse,
  getPassthroughParameFromInstr as storedTermsOf,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { TradeCacheStore } from './trade-cache-store';

// Small reads of trading records that screens share.

/** Of an account's holdings in a security the one that an order deals with. `isOther`: on a card beside the main one. */
export function dealtHolding(
  held: readonly TradeRow[],
  { secuid, schemeid, direction }: HoldingPart = {},
  isOther?: (row: TradeRow) => boolean,
): TradeRow | undefined {
  const own = held.filter(
    (row) =>
      (secuid ? textOf(row[F.FN_SECUID]) === secuid : !isOther?.(row)) &&
      (numberOf(row[F.FN_SCHEMEID]) || 0) === (numberOf(schemeid) || 0),
  );
  const onSide = own.find((row) => textOf(row[F.FN_DIRECTION]) === (direction ?? ftPositionType.Long));
  return onSide ?? (direction === undefined ? own[0] : undefined);
}

/** A text as JSON, an empty record when it can't be read; anything else as it is. */
export function parse(value: unknown): unknown {
  return typeof value === 'string' ? safeJSONParse(value) : value;
}

/** The terms of a repo. Whom it was agreed with, the instruction itself knows better than its parameters. */
export function getPassthroughParameFromInstr(instr: TradeRow): TradeRow {
  const stored = OriParamValue.getVal(instr[F.FN_ORI_PARAM_VALUE_INSTR_STK], OriParamValue.Module.Repurchase);
  const { cbpconfer_id: _isNoTerm, ...terms } = storedTermsOf(instr);
  return { ...terms, impawn_list: stored['impawn_list'] ?? '', trdrivalinvestor: instr['trdrivalinvestor'] ?? '' };
}

export function getPassthroughParameFromInstrNo(cache: Pick<TradeCacheStore, 'getInstr'>, key: string): TradeRow {
  return getPassthroughParameFromInstr(cache.getInstr(key) ?? {});
}

/** Securities of both Hong Kong connects have one name. */
export function stockNameWithConnectSuffix(record: TradeRow | null | undefined): string {
  const name = textOf(record?.[F.FN_STKNAME]);
  const market = textOf(record?.[F.FN_MARKET]);
  if (!isHKMarket(market) || /\((深|沪)\)/.test(name)) return name;
  return `${name} (${market === marketType.szgt ? '深' : '沪'})`;
}

/** Schemes by portfolio, and in it by their number. "0" is what belongs to none. */
export function getSchemeCount(
  schemes: ReadonlyMap<string, ReadonlyMap<string, string>>,
  record: TradeRow | null | undefined,
): number {
  const own = record ? schemes.get(getCombKeyID(record)) : undefined;
  return own ? own.size - (own.has('0') ? 1 : 0) : 0;
}
