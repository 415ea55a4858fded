import { ftHedgeFlag, ftPositionType, numberOf, PBDicts, type TradeRow, textOf } from '@ob/trade';
import { heldIn, NO_SCHEME, type SchemeCache } from '../../rules/common/schemes';

// The accounts and schemes that a hedge is ordered for. A scheme that an account for shares and one for futures have in
// common is a hedge that was opened before.

export interface SchemeOption {
  readonly label: string;
  /** The scheme's key: an account may have the same scheme as another one. */
  readonly value: string;
  readonly schemeid: string;
}

const { FN_DIRECTION, FN_HEDGEFLAG, FN_KID, FN_MARKET, FN_PROJECTID, FN_SCHEMEID, FN_SCHEMENAME } = PBDicts;
const { FN_STKCODE, FN_T0STKAVL } = PBDicts;

/** All that accounts of a kind have, their own holdings first. */
export function getSchemeOptionData(cache: SchemeCache, busiflag: string): SchemeOption[] {
  const options: SchemeOption[] = [];
  for (const scheme of cache.getSchemeGroup().values()) {
    const asset = cache.asset(scheme[FN_PROJECTID]);
    if (asset?.busiflag !== busiflag || !heldIn(scheme).length) continue;
    const schemeid = textOf(scheme[FN_SCHEMEID]) || NO_SCHEME;
    const name = `${schemeid} - ${textOf(scheme[FN_SCHEMENAME])}`;
    const label = schemeid === NO_SCHEME ? `${name} (${textOf(asset.projectname)})` : name;
    options.push({ label, value: textOf(scheme[FN_KID]), schemeid });
  }
  return options.sort((one, other) => Number(one.schemeid) - Number(other.schemeid));
}

export interface HedgeScheme {
  readonly schemeid: string;
  readonly name: string;
  /** The keys of both halves. */
  readonly stock: string;
  readonly futures: string;
}

/** The hedges that are open: schemes with one account for shares and one for futures. */
export function hedgeSchemes(cache: SchemeCache, kinds: { stock: string; futures: string }): HedgeScheme[] {
  const halves = new Map<string, TradeRow[]>();
  for (const scheme of cache.getSchemeGroup().values()) {
    const schemeid = textOf(scheme[FN_SCHEMEID]) || NO_SCHEME;
    if (schemeid === NO_SCHEME || !heldIn(scheme).length) continue;
    halves.set(schemeid, [...(halves.get(schemeid) ?? []), scheme]);
  }
  return [...halves].flatMap(([schemeid, schemes]) => {
    const of = (kind: string) => schemes.find((scheme) => cache.asset(scheme[FN_PROJECTID])?.busiflag === kind);
    const [stock, futures] = [of(kinds.stock), of(kinds.futures)];
    if (schemes.length !== 2 || !stock || !futures) return [];
    const name = textOf(stock[FN_SCHEMENAME]) || textOf(futures[FN_SCHEMENAME]);
    return [{ schemeid, name, stock: textOf(stock[FN_KID]), futures: textOf(futures[FN_KID]) }];
  });
}

/** Short lots of a contract that a scheme can buy back: those that were sold for this purpose, or the first ones. */
export function closableOf(
  scheme: TradeRow | undefined,
  contract: { market: string; stkcode: string } | undefined,
  hedgeflag?: string,
): { lots: number; hedgeflag: string } {
  const flagOf = (row: TradeRow | undefined) => textOf(row?.[FN_HEDGEFLAG]) || ftHedgeFlag.spec;
  const held = heldIn(scheme).find(
    (row) =>
      textOf(row[FN_MARKET]) === contract?.market &&
      textOf(row[FN_STKCODE]) === contract?.stkcode &&
      textOf(row[FN_DIRECTION]) === ftPositionType.Short &&
      (hedgeflag === undefined || flagOf(row) === hedgeflag),
  );
  return { lots: numberOf(held?.[FN_T0STKAVL]) || 0, hedgeflag: flagOf(held) };
}
