import {
  type Account,
  add,
  bsFlagConst,
  type EtfBasketOrder,
  type EtfOrder,
  PBDicts as F,
  getETFTradeUnit,
  isBondStkType,
  isGroupRow,
  isHKMarket,
  isInstrFinalState,
  isRecord,
  mul,
  numberOf,
  numTypeConst,
  OriParamValue,
  opTypeConst,
  PriceMode,
  PriceType,
  replaceflagConst,
  round,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { deliverable } from '../../rules/common/fund-redemption';
import type { OrderInput, RulesCache } from '../../rules/common/order-form';

// What the page of ETF arbitrage wishes for, as this window orders it: at the prices that its user saw.

const { ETFSG, ETFSH, ZQMR, ZQMC, BONDB, BONDS } = bsFlagConst;

/** The firm finds what was ordered for an ETF by this, and the profit that was shown for it. */
export const noteOf = ({ etfcode, profit_sno }: Pick<EtfOrder, 'etfcode' | 'profit_sno'>) => ({
  ...{ etfcode: textOf(etfcode), profit_sno: textOf(profit_sno) },
});

export const noted = (text: unknown, order: Pick<EtfOrder, 'etfcode' | 'profit_sno'>): string =>
  OriParamValue.setVal(textOf(text) || '{}', OriParamValue.Module.ETFArbitrage, noteOf(order));

/** One security for one account. */
export function inputOf(
  cache: Pick<RulesCache, 'stock'>,
  order: EtfOrder,
  asset: Account,
  latest: TradeRow = {},
): OrderInput {
  const { market, stkcode, bsflag, price, num } = order;
  const { stktype = '' } = cache.stock(market, stkcode) ?? {};
  const text = (field: string, other: string) => textOf(order[field]) || other;
  return {
    ...{ market, stkcode, stkName: textOf(order['stkname']), stkType: stktype, stktype, bsflag },
    ...{ price: numberOf(price), num: numberOf(num), numType: numTypeConst.NUM_TYPE, fundMode: '' },
    ...{ opType: text('opType', opTypeConst.Buy), priceMode: text('priceMode', PriceMode.LIMIT_PRICE) },
    priceType: text('priceType', PriceType.LAST_PRICE),
    ...{ priceTypeSH: text('priceTypeSH', ''), priceTypeSZ: text('priceTypeSZ', '') },
    // a page without live quotes that was left open has those of the day before
    raiseLimitPrice: numberOf(latest['maxrisevalue']) || numberOf(order['raiseLimitPrice']),
    downLimitPrice: numberOf(latest['maxdownvalue']) || numberOf(order['downLimitPrice']),
    funds: [{ asset }],
  };
}

/** The constituents as a basket's instruction has them, each at the price that was shown. */
export function basketShares(
  cache: Pick<RulesCache, 'stock' | 'getHKExchangeRate'>,
  order: EtfBasketOrder,
  asset: Account,
): TradeRow[] {
  const isBuy = order.side === 'buy';
  return order.rows.map(({ market, stkcode, qty, price, stkname }) => {
    const { stktype = '' } = cache.stock(market, stkcode) ?? {};
    const flags = isBondStkType(stktype, stkcode) ? [BONDB, BONDS] : [ZQMR, ZQMC];
    // shares in Hong Kong are priced in its dollars, and paid for in yuan
    const rate = isHKMarket(market) ? cache.getHKExchangeRate(market)[isBuy ? 'sale' : 'buy'] : 1;
    return {
      ...{ [F.FN_PROJECTID]: asset.projectid, [F.FN_FUNDID]: asset.fundid, [F.FN_SCHEMEID]: '0' },
      ...{ [F.FN_MARKET]: market, [F.FN_STKCODE]: stkcode, [F.FN_STKNAME]: stkname, [F.FN_STKTYPE]: stktype },
      ...{ [F.FN_BSFLAG]: flags[isBuy ? 0 : 1], [F.FN_INSTRQTY]: qty, [F.FN_INSTRPRICE]: price },
      ...{ [F.FN_PRICEMODE]: PriceMode.LIMIT_PRICE, [F.FN_PRICETYPE]: PriceType.LAST_PRICE },
      [F.FN_INSTRAMT]: round(mul(price, qty, rate), 2),
    };
  });
}

/** Why a basket can't go out as it came, or ''. */
export function basketFault(cache: Pick<RulesCache, 'stock'>, { rows }: EtfBasketOrder): string {
  if (!rows.length) return '篮子中没有可下单的证券';
  const wrong = rows.filter(
    ({ market, stkcode, qty, price }) => !(qty > 0 && price > 0) || !cache.stock(market, stkcode),
  );
  const codes = wrong.slice(0, 3).map(({ stkcode }) => stkcode);
  return wrong.length
    ? `篮子中${codes.join('、')}${wrong.length > 3 ? `等${wrong.length}只` : ''}的价格或数量不正确`
    : '';
}

/**
 * What is still being bought isn't in the account yet, and so is bought again by who leaves out what it has. He is told, as
 * only he knows whether he means it.
 */
export function underWayNote(instrs: Iterable<TradeRow>, order: EtfBasketOrder): string {
  if (order.side !== 'buy' || !order.isByHoldings) return '';
  const keyOf = ({ market, stkcode }: TradeRow) => `${textOf(market)}:${textOf(stkcode)}`;
  const wanted = new Set(order.rows.map(keyOf));
  const open = new Set<string>();
  for (const instr of instrs) {
    const isOwn = textOf(instr[F.FN_PROJECTID]) === textOf(order.projectid) && wanted.has(keyOf(instr));
    if (isOwn && [ZQMR, BONDB].includes(textOf(instr[F.FN_BSFLAG]) as never) && !isInstrFinalState(instr))
      open.add(keyOf(instr));
  }
  return open.size ? `其中${open.size}只证券尚有未成交的买入指令，库存不含在途数量，继续下单可能重复买入` : '';
}

/**
 * Whoever creates the ETF before he has its basket pays for what is missing, mostly more than it costs, and has the shares
 * besides that come later.
 */
export function replacedNote(
  cache: Pick<RulesCache, 'holding' | 'lacksRecords'>,
  { side, count, projectid }: EtfBasketOrder,
  constituents: readonly TradeRow[],
): string {
  if (side !== 'buy') return '';
  const lacking = constituents.filter(({ market, stkcode, replaceflag, amount }) => {
    const held = deliverable(cache.holding(projectid, textOf(market), textOf(stkcode)));
    return textOf(replaceflag) === replaceflagConst.AllowCashRepl && mul(numberOf(amount) || 0, count) > held;
  });
  if (lacking.length && cache.lacksRecords?.(projectid))
    return '今日记录不全，成分券库存未知，不足部分将以现金替代（可能含溢价）';
  return lacking.length
    ? `${lacking.length}只成分券库存不足，不足部分将以现金替代（可能含溢价）；篮子尚未全部成交时请稍后再申购`
    : '';
}

export const moneyIn = (shares: readonly TradeRow[]): number =>
  add(0, ...shares.map((row) => numberOf(row[F.FN_INSTRAMT]) || 0));

/** So many creation units of the ETF itself, which its issuer makes or takes back. */
export function issueInput(
  cache: Pick<RulesCache, 'stock' | 'etf'>,
  order: EtfBasketOrder,
  asset: Account,
  datas: readonly TradeRow[],
): OrderInput {
  const { market, ofcode, etfcode, side, count } = order;
  const stkcode = textOf(etfcode) || ofcode;
  const chaneltype = textOf(order['chaneltype']) || '0';
  const { stktype = '' } = cache.stock(market, stkcode) ?? {};
  const unit = getETFTradeUnit(cache, market, stkcode, chaneltype);
  const isBuy = side === 'buy';
  return {
    ...{ market, stkcode, stkName: textOf(order['stkname']), stkType: stktype, stktype, chaneltype, datas, price: 0 },
    ...{ num: mul(numberOf(count) || 0, unit), numType: numTypeConst.NUM_TYPE, fundMode: '' },
    ...{ priceMode: PriceMode.LIMIT_PRICE, priceType: PriceType.LAST_PRICE, bsflag: isBuy ? ETFSG : ETFSH },
    opType: isBuy ? opTypeConst.FundOrAssetManagementPurchase : opTypeConst.FundOrAssetManagementRedeem,
    funds: [{ asset }],
  };
}

/**
 * The instructions behind rows that the page shows, and how many of them aren't known here yet. What the page says of them
 * besides may be old.
 */
export function instructionsOf(records: ReadonlyMap<string, TradeRow>, datas: readonly TradeRow[]) {
  const wanted = datas.flatMap((row): TradeRow[] => {
    const parts = row['instrDetail'];
    if (Array.isArray(parts)) return parts.filter(isRecord);
    return isGroupRow(row) ? [] : [row];
  });
  const kids = [...new Set(wanted.map(({ kid }) => textOf(kid)))];
  const instrs = kids.map((kid) => records.get(kid)).filter((row) => row !== undefined);
  return { instrs, missing: kids.length - instrs.length };
}
