import {
  type Account,
  add,
  PBDicts as F,
  isBondStkType,
  marketType,
  mul,
  numberOf,
  opTypeConst,
  standardBonds,
  stkType_const,
  sub,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { BondPledgeRules } from './bond-pledge';
import type { InstrOrderRequest } from './instr-requests';
import type { RulesCache } from './order-form';
import { type RequestWishes, tabRequests } from './order-request';

const exchanges = new Set<string>([marketType.sh, marketType.sz]);

/**
 * What of ticked holdings can be pledged, as an offer: all of it that comes to whole units. Bonds are pledged from the
 * card that orders go out on; what another one has is not offered.
 */
export async function pledgeRows(
  cache: Pick<RulesCache, 'asset' | 'stock' | 'holding'>,
  rules: Pick<BondPledgeRules, 'calcOrderData' | 'load'>,
  holdings: readonly TradeRow[],
): Promise<TradeRow[]> {
  await rules.load();
  // what several schemes have of a bond is pledged together
  const bonds = new Map<string, TradeRow[]>();
  for (const row of holdings) {
    const part = { schemeid: row[F.FN_SCHEMEID] };
    const dealt = cache.holding(row[F.FN_PROJECTID], textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]), part);
    if (dealt?.[F.FN_KID] === row[F.FN_KID]) bonds.set(keyOf(row), [...(bonds.get(keyOf(row)) ?? []), row]);
  }
  const offers = [...bonds].flatMap(([kid, holding]): TradeRow[] => {
    const row = holding[0]!;
    const num = add(0, ...holding.map((part) => numberOf(part[F.FN_T0STKAVL]) || 0));
    const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
    const asset = pledgingAccount(cache, row);
    if (!asset) return [];
    const order = { market, stkcode, stkName: textOf(row[F.FN_STKNAME]), opType: opTypeConst.BondPledgeIn };
    const rows = rules.calcOrderData({ ...order, num, funds: [{ asset }] });
    return rows.map((offer) => ({ ...offer, kid, inputNum: offer['qty'], remark: '', holding }));
  });
  return offers.filter((row) => numberOf(row['qty']) > 0);
}

/**
 * What of ticked pledges can be taken back, all together: what is borrowed on them stays covered. They come back to the
 * card that orders go out on; what is pledged from another one is not offered.
 */
export function releaseRows(
  cache: Pick<RulesCache, 'asset' | 'stock' | 'holding'>,
  rules: Pick<BondPledgeRules, 'calcOrderData' | 'getMaxNum' | 'getStandardHoldInfo' | 'rateOf'>,
  holdings: readonly TradeRow[],
): TradeRow[] {
  const free = new Map<string, number>();
  return holdings.flatMap((row): TradeRow[] => {
    const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
    const asset = pledgingAccount(cache, row);
    const dealt = cache.holding(row[F.FN_PROJECTID], market, stkcode);
    if (!asset || dealt?.[F.FN_KID] !== row[F.FN_KID]) return [];
    const pool = `${asset.projectid}-${market}`;
    const left = free.get(pool) ?? rules.getStandardHoldInfo(asset, market).availPledgeout;
    const { BondPledgeOut } = opTypeConst;
    const num = rules.getMaxNum(asset, market, stkcode, BondPledgeOut, left);
    const order = { market, stkcode, stkName: textOf(row[F.FN_STKNAME]), opType: BondPledgeOut };
    const [offer] = rules.calcOrderData({ ...order, num, funds: [{ asset }] });
    if (!offer || !(offer.qty > 0)) return [];
    free.set(pool, sub(left, mul(offer.qty, rules.rateOf(market, stkcode))));
    return [{ ...offer, kid: keyOf(row), inputNum: offer.qty, remark: '', holding: row }];
  });
}

/** The account of a holding that may be pledged there. */
function pledgingAccount(cache: Pick<RulesCache, 'asset' | 'stock'>, row: TradeRow): Account | undefined {
  const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
  const asset = cache.asset(row[F.FN_PROJECTID]);
  const stktype = cache.stock(market, stkcode)?.stktype ?? '';
  const isPledged = isBondStkType(stktype) || stktype === stkType_const.zqetf;
  if (!isPledged || !exchanges.has(market) || standardBonds.has(stkcode)) return undefined;
  return asset?.isCreditAsset() || asset?.isUnavailable?.() ? undefined : asset;
}

const keyOf = (row: TradeRow) => [row[F.FN_PROJECTID], row[F.FN_STKCODE], row[F.FN_MARKET]].join('-');

/** Whether it is pledged or taken back the firm reads in the request's own direction. */
export function pledgeRequest({ holding: _, ...row }: TradeRow, wishes: RequestWishes = {}): InstrOrderRequest {
  const { params, ...request } = tabRequests([row], wishes)[0]!;
  return { ...request, params: { ...params, bsflagctrl: row['bsflagctrl'] } };
}
