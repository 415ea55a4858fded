/*
 * Turns offers into flat rows and keeps no state. `clickRow` joins the sides of one slot, as
 * `Offers.all` groups them, while the other two take a single offer each. An offer's price is net
 * of interest; `clickRow` alone adds a column with interest included.
 */
import { add } from '../../../base/core/common/decimal';
import { countersMarkets } from '../../../base/core/common/trade/markets';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { netpriceflag, CollateralKindCode as settle } from '../../../base/core/common/vocabulary/codes';
import type { Offer } from './offers';
import { interestBeside } from './terms';

// Offers as terminals ask for them.

const settleRow = (type: string) => ({ settle_type: type, settle_period: type });

/** Of Shanghai: a bond with one side or both. Quantities are in 张. */
export function clickRow(sides: readonly Offer[]): TradeRow {
  // Needs at least one side, which `Offers.all` ensures by dropping empty slots. Both sides of a
  // slot share security and settlement, so the first speaks for both.
  const { security, settle: type } = sides[0]!;
  const { market, code: stkcode, name: stkname } = security;
  const row: TradeRow = {
    ...{ market, stkcode, stkname, netpriceflag: netpriceflag.netprice, ...settleRow(type) },
    nextbondintr: interestBeside(security),
  };
  for (const name of ['buy', 'sale']) {
    // Columns say 'sale' where offers say 'sell'. A side that is not offered still gets its
    // columns, as empty texts, so each row has the same shape.
    const offer = sides.find(({ side }) => side === (name === 'buy' ? 'buy' : 'sell'));
    Object.assign(row, {
      [`${name}ordersno`]: offer?.id ?? '',
      [`${name}netprice`]: offer?.price ?? '',
      [`${name}price`]: offer ? add(offer.price, interestBeside(security)) : '',
      [`${name}qty`]: offer?.qty ?? '',
      [`${name}quotetime`]: offer?.time ?? '',
      [`${name}trader`]: offer?.by.trader ?? '',
      [`${name}company`]: offer?.by.companyname ?? '',
    });
  }
  return row;
}

/**
 * The codes that `entrust_bs` has in the dictionaries: 1 buys, 2 sells.
 */
const sideOf = ({ side }: Offer) => (side === 'buy' ? '1' : '2');

/** Declarations that others may join, in units of ten. `position_str` says where to go on. */
export function mergeRow(offer: Offer, index: number): TradeRow {
  // A quantity of 700 goes out as 70. Positions count from one, so index 0 gives '1'. Settlement
  // is reduced to '1' or '0' here, unlike the code that `settleRow` passes on.
  const { id, security, price, qty, by } = offer;
  return {
    ...{ position_str: String(index + 1), exch_order_id: id, cbpconfer_id: id, entrust_bs: sideOf(offer) },
    ...{ stock_code: security.code, stock_name: security.name, impawn_amount: qty / 10, income_price: price },
    ...{ settle_type: offer.settle === settle.DBJS ? '1' : '0', quotingparty_name: by.companyname },
    oppo_trader_id: by.trader,
  };
}

/** Of Shenzhen: firm prices, and what was declared to an account. */
export function shenzhenRow(offer: Offer, more: TradeRow): TradeRow {
  // `more` is spread last and so overrides any column built here. An empty settlement type adds no
  // settlement columns.
  const { id, security, price, qty, by, settle: type, time } = offer;
  return {
    ...{ kid: id, exec_id: id, quote_id: id, exchange_type: countersMarkets.get(security.market) },
    ...{ stock_code: security.code, stock_name: security.name, stock_name_long: security.name },
    ...{
      entrust_bs: sideOf(offer),
      entrust_price: price,
      entrust_amount: qty,
      min_deal_amount: 10,
      entrust_time: time,
    },
    ...{ oppo_trader_id: by.trader, oppo_bond_investor_id: by.investor, oppo_agency: by.company },
    ...{ oppo_bond_investor_type: by.investortype, bond_investor_type: by.investortype, trader_name: by.tradername },
    ...(type && settleRow(type)),
    ...more,
  };
}
