import {
  add,
  bsFlagConst,
  businessProps,
  PBDicts as F,
  fitlerMakeToTargetHold,
  getStkid,
  isAlgoInstr,
  isInstrFinalState,
  numberOf,
  opTypeConst,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { tradedToday } from './holdings';
import type { RulesCache } from './order-form';

/** How much instructions are still going to buy, and to sell. */
export interface UnderWay {
  readonly bought: number;
  readonly sold: number;
  /** How many shares they have bought today, and sold. */
  readonly came: number;
  readonly went: number;
  /** The same of bonds, of shares after hours, and of those bought with borrowed money, or sold to repay it. */
  readonly gained: number;
  readonly lost: number;
}
export const nothingUnderWay: UnderWay = { bought: 0, sold: 0, came: 0, went: 0, gained: 0, lost: 0 };
export const ON_TARGET = '已达到目标数量，无需下达';
export const ON_TARGET_SOON = '在途指令成交后即达到目标数量，无需再次下达';
export const OFF_TARGET_SOON = '在途指令成交后将偏离目标数量，请先核对';

const { ZQMR, ZQMC, BONDB, BONDS, SPGJMR, SPGJMC, RZMR, MQHK } = bsFlagConst;
/** What changes a holding, and where its trades are counted. */
const traded: Readonly<Record<string, 'came' | 'went' | 'gained' | 'lost'>> = {
  ...{ [ZQMR]: 'came', [BONDB]: 'gained', [SPGJMR]: 'gained', [RZMR]: 'gained' },
  ...{ [ZQMC]: 'went', [BONDS]: 'lost', [SPGJMC]: 'lost', [MQHK]: 'lost' },
};

/**
 * By what `keyOf` says of an instruction; those for which it says nothing aren't meant. A terminal that stays open over night
 * still has those of the day before, whose trades no holding counts any more.
 */
export function underWayBy(
  cache: Pick<RulesCache, 'placedInstrs' | 'today'>,
  keyOf: (instr: TradeRow) => string | undefined,
): ReadonlyMap<string, UnderWay> {
  const underWay = new Map<string, UnderWay>();
  const today = cache.today?.() ?? '';
  const isOfToday = ({ [F.FN_DIRECTDATE]: day }: TradeRow) => !today || !day || textOf(day) === today;
  for (const instr of cache.placedInstrs()) {
    const bsflag = textOf(instr[F.FN_BSFLAG]);
    const as = traded[bsflag];
    const key = as && keyOf(instr);
    if (!as || key === undefined) continue;
    const matched = numberOf(instr[F.FN_MATCHQTY]) || 0;
    const done = matched > 0 && isOfToday(instr) ? matched : 0;
    const isOver = isInstrFinalState(instr);
    if (isOver && !done) continue;
    // orders that were taken back one by one come again only when somebody chases them
    const isOrdered = numberOf(instr[F.FN_ORDER_COUNTS]) > 0 && !isAlgoInstr(instr);
    const qty = numberOf(instr[isOrdered ? F.FN_ORDERQTY : F.FN_INSTRQTY]) || 0;
    const open = isOver ? 0 : Math.max(0, sub(qty, matched));
    const known = underWay.get(key) ?? nothingUnderWay;
    const isSale = businessProps[bsflag]?.opType === opTypeConst.Sale;
    const more = isSale ? { sold: add(known.sold, open) } : { bought: add(known.bought, open) };
    underWay.set(key, { ...known, ...more, [as]: add(known[as], done) });
  }
  return underWay;
}

/**
 * What was bought and is missing in the record of a holding, less what was sold and still stands there: its push is late. The
 * record says how much of the day's trades is in it.
 */
export function untoldIn(cache: Pick<RulesCache, 'holdingsOf'>, row: TradeRow, underWay: UnderWay): number {
  const { came, went, gained, lost } = underWay;
  // baskets ask for thousands, of which few were traded today
  if (!came && !went && !gained && !lost) return 0;
  const { buyqty, saleqty, grown } = tradedToday(cache, row);
  const missing = (matched: number, told: number) => Math.max(0, sub(matched, told));
  if (!gained && !lost) return sub(missing(came, buyqty), missing(went, saleqty));
  // firms may not count these as bought and sold: what has become of the holding since the morning has them in any case
  const [all, gone] = [add(came, gained), add(went, lost)];
  const untold = sub(all, gone, grown);
  return untold > 0 ? Math.min(untold, missing(all, buyqty)) : -Math.min(-untold, missing(gone, saleqty));
}

export const NO_SCHEME = '0';
export const schemeOf = (row: TradeRow): string => textOf(row[F.FN_SCHEMEID]) || NO_SCHEME;
/** A security of an account, or of one of its schemes. */
export const partOf = (row: TradeRow, scheme = schemeOf(row)): string =>
  [textOf(row[F.FN_PROJECTID]), scheme, getStkid(row)].join('_');

/** Of whole accounts, by the same keys: their holdings count what their schemes have traded, too. */
export const wholeUnderWay = (cache: Pick<RulesCache, 'placedInstrs' | 'today'>): ReadonlyMap<string, UnderWay> =>
  underWayBy(cache, (instr) => partOf(instr, NO_SCHEME));

/**
 * Holdings that can be brought to their targets: what is under way, or not told yet, would be ordered twice. None of an account
 * whose records may be missing.
 */
export function holdingsToTarget(
  cache: Pick<RulesCache, 'placedInstrs' | 'today' | 'stock' | 'holdingsOf' | 'lacksRecords'>,
  holdings: readonly TradeRow[] | undefined,
): TradeRow[] {
  const known = holdings?.filter(({ projectid }) => !cache.lacksRecords?.(projectid));
  const open = fitlerMakeToTargetHold(known, cache.placedInstrs(), cache);
  const underWay = open.length ? underWayBy(cache, partOf) : undefined;
  return open.filter((row) => !untoldIn(cache, row, underWay?.get(partOf(row)) ?? nothingUnderWay));
}
