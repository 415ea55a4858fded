/*
 * Turns what the user wants to do with an ETF or its basket into an order for the trading window,
 * or into the reason why it can't be one. `basketOrderOf` has `faultOf` check the wish first and
 * builds the order only when that finds nothing. It sends nothing itself and changes none of its
 * input.
 */
import { type EtfBasketOrder, numberOf } from '@ob/trade';
import type { EtfInfo } from '../../common/etf-store';
import type { ConstituentRow } from './constituents';
import type { EtfPanel } from './panel-store';

export type Side = EtfBasketOrder['side'];
export type Kind = EtfBasketOrder['kind'];

/** What users read of each side, and of the two things that can be done on it. */
export const sides = {
  buy: { operation: '买入', short: '买', action: '申购', profit: '溢价利润', price: 'buyprice1' },
  sell: { operation: '卖出', short: '卖', action: '赎回', profit: '折价利润', price: 'saleprice1' },
} as const;

export interface BasketWish {
  readonly side: Side;
  readonly kind: Kind;
  readonly panel: EtfPanel | undefined;
  readonly etf: EtfInfo | undefined;
  readonly rows: readonly ConstituentRow[];
  /** Of the profit that was shown; '' for none. */
  readonly profitSno: string;
  readonly isPriceFresh: boolean;
  /** What the account has of the constituents isn't known. */
  readonly heldFault: string;
}

/**
 * The states in which a side is closed: '0' closes both, '3' only `buy` and '2' only `sell`.
 */
const states: Readonly<Record<Side, readonly string[]>> = { buy: ['0', '3'], sell: ['0', '2'] };

/** What the trading window is asked to confirm and send, or why it isn't. */
export function basketOrderOf(wish: BasketWish): { order: EtfBasketOrder } | { fault: string } {
  const { side, kind, panel, etf, rows, profitSno } = wish;
  const fault = panel && etf ? faultOf(wish, panel, etf) : '请选择ETF';
  if (fault || !panel || !etf) return { fault };
  const [price, qty] = side === 'buy' ? (['buyPrice', 'buyAmount'] as const) : (['sellPrice', 'sellAmount'] as const);
  // An order for the ETF itself carries no constituents. For a basket, those with a quantity of 0
  // on this side drop out.
  const traded = kind === 'etf' ? [] : rows.filter((row) => row[qty] > 0);
  if (kind === 'basket' && !traded.length) return { fault: `篮子中没有可${sides[side].operation}的证券` };
  return {
    order: {
      ...{ projectid: panel.projectid, side, kind, market: etf.market, ofcode: etf.ofcode, etfcode: etf.etfcode0 },
      ...{ profit_sno: profitSno, count: panel.settings.count, chaneltype: etf.chaneltype },
      isByHoldings: isByHoldings(side, panel),
      // as it is shown
      rows: traded.map((row) => ({
        ...{ market: row.market, stkcode: row.stkcode, stkname: row.stkname, qty: row[qty], price: row[price] },
      })),
    },
  };
}

const isByHoldings = (side: Side, { settings }: EtfPanel): boolean =>
  side === 'buy' ? settings.isUseInventory : settings.isSellByAvailableCount;

/**
 * The first fault found is the one told; '' means none. An order for the ETF returns before the
 * constituents are looked at, so their missing or old prices don't stop it.
 */
function faultOf({ side, kind, rows, isPriceFresh, heldFault }: BasketWish, panel: EtfPanel, etf: EtfInfo): string {
  if (!panel.projectid) return '请选择交易账户';
  // Written as a negation so that NaN from an unreadable count is refused along with 0 and
  // negatives.
  if (!(numberOf(panel.settings.count) > 0)) return '请输入正确的数量';
  if (kind === 'etf') {
    // Either state is enough to close the side. `String` lets a numeric 0 match '0'.
    const isClosed = [etf.tradestate, etf.ex_tradestate].some((state) => states[side].includes(String(state)));
    return isClosed ? `该ETF今日不允许${sides[side].action}` : '';
  }
  if (!rows.length) return '成分券尚未加载';
  if (!isPriceFresh) return '成分券行情不是最新，暂不能买卖篮子';
  // Unknown holdings matter only when the quantities are reckoned from them.
  if (heldFault && isByHoldings(side, panel)) return '成分券持仓未知，暂不能按持仓买卖';
  const [price, qty] = side === 'buy' ? (['buyPrice', 'buyAmount'] as const) : (['sellPrice', 'sellAmount'] as const);
  // Only what would be traded needs a price; a row with quantity 0 may lack one.
  const unpriced = rows.filter((row) => row[qty] > 0 && !(row[price] > 0));
  // At most three names are told: with five unpriced, three names and then the total of 5.
  const names = unpriced.slice(0, 3).map(({ stkname }) => stkname);
  return unpriced.length
    ? `${names.join('、')}${unpriced.length > 3 ? `等${unpriced.length}只` : ''}没有行情，请先锁定或稍后重试`
    : '';
}
