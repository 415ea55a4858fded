import {
  add,
  PBDicts as F,
  isBondStkType,
  marketType,
  numberOf,
  opTypeConst,
  stkType_const,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { BondPledgeRules } from './bond-pledge';
import { standardBonds } from './hold-data';
import type { InstrOrderRequest } from './instr-requests';
import type { RulesCache } from './order-form';
import { type RequestWishes, tabRequests } from './order-request';

const exchanges = new Set<string>([marketType.sh, marketType.sz]);

/** What of ticked holdings can be pledged, as an offer: all of it that comes to whole units. */
export async function pledgeRows(
  cache: Pick<RulesCache, 'asset' | 'stock'>,
  rules: Pick<BondPledgeRules, 'calcOrderData' | 'load'>,
  holdings: readonly TradeRow[],
): Promise<TradeRow[]> {
  await rules.load();
  // what several schemes or cards have of a bond is pledged together
  const bonds = new Map<string, { row: TradeRow; num: number }>();
  for (const row of holdings) {
    const num = add(bonds.get(keyOf(row))?.num ?? 0, numberOf(row[F.FN_T0STKAVL]) || 0);
    bonds.set(keyOf(row), { row, num });
  }
  const offers = [...bonds].flatMap(([kid, { row, num }]): TradeRow[] => {
    const [market, stkcode] = [textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])];
    const asset = cache.asset(row[F.FN_PROJECTID]);
    const stktype = cache.stock(market, stkcode)?.stktype ?? '';
    const isPledged = isBondStkType(stktype) || stktype === stkType_const.zqetf;
    if (!asset || asset.isCreditAsset() || asset.isUnavailable?.()) return [];
    if (!isPledged || !exchanges.has(market) || standardBonds.has(stkcode)) return [];
    const order = { market, stkcode, stkName: textOf(row[F.FN_STKNAME]), opType: opTypeConst.BondPledgeIn };
    const rows = rules.calcOrderData({ ...order, num, funds: [{ asset }] });
    return rows.map((offer) => ({ ...offer, kid, inputNum: offer['qty'], remark: '', holding: row }));
  });
  return offers.filter((row) => numberOf(row['qty']) > 0);
}

const keyOf = (row: TradeRow) => [row[F.FN_PROJECTID], row[F.FN_STKCODE], row[F.FN_MARKET]].join('-');

/** Whether it is pledged or taken back the firm reads in the request's own direction. */
export function pledgeRequest({ holding: _, ...row }: TradeRow, wishes: RequestWishes = {}): InstrOrderRequest {
  const { params, ...request } = tabRequests([row], wishes)[0]!;
  return { ...request, params: { ...params, bsflagctrl: row['bsflagctrl'] } };
}
