import {
  type Account,
  accountBusiFlag,
  add,
  Dict,
  PBDicts as F,
  formatQty,
  ftPositionType,
  isFtMarket,
  isStockOptionStkType,
  marketType,
  numberOf,
  parseStkid,
  type SecurityId,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { RulesCache } from './order-form';

// Codes as people write them, and what belongs to an account.

/** 600000SS is Shanghai's 600000. Any other text is no security. */
export function parseMarketCode(text: string): SecurityId {
  const found = parseStkid(text);
  return found && found.market !== marketType.NT ? found : { market: '', stkcode: '' };
}

export interface HoldingFilter {
  market?: string;
  stkcode?: string;
  projectid?: unknown;
  /** The side of an option that is held. */
  direction?: string;
}

/** The first holding that has all that is named. */
export function findHolding(cache: Pick<RulesCache, 'getStkhold'>, filter: HoldingFilter): TradeRow | undefined {
  const wanted = Object.entries(filter).filter(([, value]) => value !== undefined);
  for (const holding of cache.getStkhold().values()) {
    if (wanted.every(([field, value]) => textOf(holding[field]) === textOf(value))) return holding;
  }
  return undefined;
}

/** All that an account, or one of its schemes, has of a security, on whichever of its cards. */
export function heldQty(
  cache: Pick<RulesCache, 'holdingsOf'>,
  { projectid, market, stkcode, schemeid }: { projectid: unknown; market: string; stkcode: string; schemeid?: unknown },
  field: string = F.FN_STKHOLDQTY,
): number {
  const whole = cache
    .holdingsOf(projectid, market, stkcode)
    .filter(
      (row) =>
        (numberOf(row[F.FN_SCHEMEID]) || 0) === (numberOf(schemeid) || 0) &&
        textOf(row[F.FN_DIRECTION]) !== ftPositionType.Short,
    );
  return add(0, ...whole.map((row) => numberOf(row[field]) || 0));
}

const { ftPositionTypeToCn, stockOptionHoldDirection } = Dict;

/** The same in words: contracts are held on several sides, which are no sum. */
export function heldText(
  cache: Pick<RulesCache, 'holdingsOf'>,
  { projectid, market, stkcode }: { projectid: unknown; market: string; stkcode: string },
): string {
  const sides = new Map<string, number>();
  for (const row of cache.holdingsOf(projectid, market, stkcode)) {
    if (numberOf(row[F.FN_SCHEMEID])) continue;
    const isOption = isStockOptionStkType(textOf(row[F.FN_STKTYPE]));
    const names: TradeRow = isOption ? stockOptionHoldDirection : isFtMarket(market) ? ftPositionTypeToCn : {};
    const side = textOf(names[textOf(row[F.FN_DIRECTION])]);
    sides.set(side, add(sides.get(side) ?? 0, numberOf(row[F.FN_STKHOLDQTY]) || 0));
  }
  const held = [...sides].filter(([, qty]) => qty).map(([side, qty]) => `${side} ${formatQty(qty)}`.trim());
  return held.join(' / ') || '0';
}

/** What has been bought and sold today, as far as the holding has been told: on all cards, as instructions name none. */
export function tradedToday(cache: Pick<RulesCache, 'holdingsOf'>, row: TradeRow) {
  const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
  const of = { projectid: row[F.FN_PROJECTID], market, stkcode, schemeid: row[F.FN_SCHEMEID] };
  return {
    ...{ buyqty: heldQty(cache, of, F.FN_BUYQTY), saleqty: heldQty(cache, of, F.FN_SALEQTY) },
    /** By how much there is more of it than in the morning. */
    grown: sub(heldQty(cache, of), heldQty(cache, of, F.FN_BASEQTY)),
  };
}

const { stock, derivative } = accountBusiFlag;
const related: Readonly<Record<string, string>> = { [stock]: derivative, [derivative]: stock };

/** Of a client's accounts those of the same product come first: what another one has is none of its. */
export const ownProductFirst = <T extends TradeRow>(accounts: readonly T[], { fundid }: TradeRow): T[] => {
  const isOwn = (one: T) => textOf(one[F.FN_FUNDID]) === textOf(fundid);
  return [...accounts.filter(isOwn), ...accounts.filter((one) => !isOwn(one))];
};

/** A client's options are covered by what its account for shares holds, and the other way round. */
export function findRelatedAccount(
  cache: Pick<RulesCache, 'asset' | 'getAsset'>,
  projectid: unknown,
): Account | undefined {
  const account = cache.asset(projectid) as (Account & TradeRow) | undefined;
  const busiflag = related[account?.busiflag ?? ''];
  if (!account || !busiflag) return undefined;
  const accounts = cache.getAsset() as readonly (Account & TradeRow)[];
  const client = textOf(account[F.FN_CUSTID]);
  const others = accounts.filter((other) => other.busiflag === busiflag && textOf(other[F.FN_CUSTID]) === client);
  return ownProductFirst(others, account)[0];
}
