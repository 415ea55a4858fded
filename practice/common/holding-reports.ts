/*
 * Turns an account's holdings, or the securities it has borrowed and sold, into flat report rows
 * for one day. Both ways choose their source by comparing that day with the exchange's present
 * date: live books and prices for today, the recorded past and its closes otherwise. Holdings then
 * go through one common mapping, which adds fields by kind of security. Short positions are first
 * summed up from single credit contracts and priced afterwards. No state is kept between calls.
 */
import { add, div, mul, round, sub } from '../../base/core/common/decimal';
import { isFtMarket } from '../../base/core/common/trade/markets';
import type { TradeRow } from '../../base/core/common/trade/row';
import { isStockOptionStkType } from '../../base/core/common/trade/security-kinds';
import { contractType, marketType, stock_info_stopFlag } from '../../base/core/common/vocabulary/codes';
import { FACE } from './bonds/terms';
import { type Account, money } from './exchange/account';
import { yuanRate } from './exchange/currency';
import type { Exchange } from './exchange/exchange';
import type { HoldingRow } from './exchange/rows';
import { momentAt } from './moment';
import type { Past } from './past';
import type { Prices } from './prices';
import { dayBefore, dayOf } from './quotes/raw-values';
import { type Security, standardOf } from './securities';

// What accounts hold or held, as counters report it: other names for the same books.

export type HoldingKind = 'stock' | 'futures' | 'option' | 'fund';

/**
 * The market is looked at before the type, so anything on a futures market is 'futures' and
 * anything on the CW market is 'fund', whatever its `stktype`. What fits nothing else is 'stock'.
 */
export const kindOf = ({ market, stktype }: Security): HoldingKind => {
  if (isFtMarket(market)) return 'futures';
  return market === marketType.CW ? 'fund' : isStockOptionStkType(stktype) ? 'option' : 'stock';
};

interface ReportHost {
  readonly exchange: Pick<Exchange, 'accounts' | 'credit' | 'security' | 'moment'>;
  readonly past: Pick<Past, 'holdings' | 'closeOn'>;
  readonly prices: Prices;
}

/** Of today, or of the end of a day before. */
export function heldRows(host: ReportHost, projectid: number, day: number): TradeRow[] {
  const { exchange, past } = host;
  // The account must exist: an unknown `projectid` isn't caught here and fails at the first use of
  // `account`.
  const account = exchange.accounts.get(projectid)!;
  const today = exchange.moment().date;
  // Today's entries carry no price, so `holdingRow` gets undefined for them; those of the past can
  // bring the price of their day.
  const held: { holding: HoldingRow; price?: number }[] =
    day === today ? [...account.holdings.values()].map((holding) => ({ holding })) : past.holdings(projectid, day);
  return held.map(({ holding, price }) => {
    const security = exchange.security(holding);
    // What the day's rise is measured from. For today that is the security's own `close`, for an
    // earlier day the recorded close of the day before it.
    const before = day === today ? security.close : past.closeOn(security, dayBeforeOf(day));
    const row = account.holdingRow(holding, price);
    // what is owed today says nothing of what was free then
    if (day !== today) row['opt_hedge_amount'] = row['t0stkavl'];
    return reported(account, security, row, { day, before });
  });
}

const dayBeforeOf = (day: number) => momentAt(dayBefore(dayOf(String(day)))).date;

function reported(
  account: Account,
  security: Security,
  row: TradeRow,
  then: { day: number; before: number },
): TradeRow {
  const [qty, costprice, price] = ['stkholdqty', 'costprice', 'mktvalue_price'].map((name) => Number(row[name])) as [
    number,
    number,
    number,
  ];
  // Amounts are converted to yuan, but `costprice` and `lastprice` go out as the account's row has
  // them. Multiplying the reported price by the quantity therefore needn't give the reported
  // value.
  const yuan = (amount: unknown) => money(mul(Number(amount), yuanRate(security, false)));
  const cost = yuan(mul(costprice, qty, security.multiplier));
  // A fraction, not a percentage: from 10 to 10.5 is 0.05. A previous price of 0 gives 0 instead
  // of a division by zero.
  const risen = then.before ? round(sub(div(price, then.before), 1), 6) : 0;
  const { fundid, projectid, market, stkcode, stkname, secuid, direction, hedgeflag, schemeid, schemename } = row;
  const { targetqty, baseqty, buyqty, saleqty, t0stkavl, stkmktvalue, floatprofit } = row;
  // Later spreads win. The fields by kind come after the common ones so that a fund can replace
  // `dayreturn`, and the face values come last so that they replace whatever was computed from
  // prices.
  return {
    ...{ busidate: then.day, fundid, projectid, market, stkcode, stkname, secuid: secuid ?? '', direction, hedgeflag },
    ...{ schemeid, schemename, targetqty, baseqty, buyqty, saleqty, holdqty: qty, calcavlqty: t0stkavl, costprice },
    ...{ cost, mktvalue: yuan(stkmktvalue), lastprice: price, floatprofit_d: yuan(floatprofit) },
    dayreturn: risen,
    stopflag: security.isSuspended ? stock_info_stopFlag.stop : stock_info_stopFlag.normal,
    ...moreOf[kindOf(security)]?.({ ...row, cost, risen }, account, then),
    // each counts as its face, which the bonds in pledge are worth besides
    ...(security === standardOf(security.market) && {
      ...{
        baseqty: qty,
        cost: mul(qty, FACE),
        mktvalue: mul(qty, FACE),
        lastprice: FACE,
        floatprofit_d: 0,
        dayreturn: 0,
      },
    }),
  };
}

type More = (row: TradeRow, account: Account, then: { before: number }) => TradeRow;

/**
 * Stocks have no entry, so the optional call gives undefined, and spreading that adds nothing.
 */
const moreOf: Partial<Record<HoldingKind, More>> = {
  futures: ({ ftmargin, lastprofit }) => ({ ft_margin: ftmargin, ft_closeprofit_d: lastprofit }),
  option: ({ opt_hedge_amount, optcomb_used_amount, margin, cost, buyavgprice, floatprofit, lastprofit }) => ({
    ...{ hedgeqty: opt_hedge_amount, combqty: optcomb_used_amount, usemargin: margin, holdcost: cost, buyavgprice },
    ...{ ext_floatprofit: floatprofit, ext_income_balance: lastprofit },
  }),
  fund({ stkcode, stkholdqty, mktvalue, floatprofit, risen }, account, { before }) {
    // The type comes from the code in steps of 400: 000399 is '1', 000400 is '2' and 000801 is
    // '3'. `productRow` uses the same function, so holdings and products agree on it.
    const type = fundTypeOf(String(stkcode));
    return {
      // a percentage, as products have it
      ...{ internal_fundtype: type, dividend_way: type === '1' ? '0' : '1', dayreturn: mul(Number(risen), 100) },
      ...{ td_income: money(sub(Number(mktvalue), mul(before, Number(stkholdqty)))), ext_income_balance: floatprofit },
      ...{ ext_unpaid_income: 0, projectvalue: account.assetRow()['netasset'] },
    };
  },
};

/** Every account has some of each. */
export const fundTypeOf = (code: string): string => String(1 + Math.floor(Number(code) / 400));

/** What products over the counter say of themselves today. Banks' are worth something between two prices. */
export function productRow({ code, close }: Security): TradeRow {
  // For a close of 1.5 this gives about 1.49 to 1.52, but it is sent for type '3' alone.
  const range = { min_lastprice: round(mul(close, 0.99), 2), max_lastprice: round(mul(close, 1.01), 2) };
  return {
    secucode: code,
    secutype: '7001',
    dateraise: 0,
    ...(fundTypeOf(code) === '3' && range),
  };
}

/** What a credit account has borrowed and sold, a row for each kind of loan. Before today nothing of that was back. */
export function shortRows({ exchange, past, prices }: ReportHost, projectid: number, day: number): TradeRow[] {
  const today = exchange.moment().date;
  const rows = new Map<string, TradeRow & { holdqty: number; amount: number }>();
  for (const contract of exchange.credit.contracts.values()) {
    const qty = day === today ? contract.unrepaid_contract_qty : Number(contract['matchqty']);
    const isMeant = contract.projectid === projectid && contract.contract_type === contractType.securities;
    // Contracts without a quantity make no row, which the division by `holdqty` below relies on.
    // Dates are compared as numbers such as 20260105, so loans taken after the day asked for are
    // left out.
    if (!isMeant || !qty || Number(contract['orderdate']) > day) continue;
    const { market, stkcode, stkname, cash_type } = contract;
    // The same security borrowed under two values of `cash_type` gives two rows; further contracts
    // of the same kind are added to the first.
    const key = `${market}${stkcode}${cash_type}`;
    const row = rows.get(key) ?? { projectid, market, stkcode, stkname, cash_type, holdqty: 0, amount: 0 };
    row.holdqty = add(row.holdqty, qty);
    // What the sales brought in, kept for the average price. 100 at 10 and 300 at 12 make 4600 for
    // 400, so `costprice` becomes 11.5.
    row.amount = add(row.amount, mul(qty, Number(contract['matchprice'])));
    rows.set(key, row);
  }
  const netasset = Number(exchange.accounts.get(projectid)!.assetRow()['netasset']);
  // `amount` is only a running sum and is taken out here, so that it doesn't reach the report.
  return [...rows.values()].map(({ amount, ...row }) => {
    const security = exchange.security(row as unknown as HoldingRow);
    const lastprice = day === today ? prices.quote(security).last : past.closeOn(security, day);
    const before = day === today ? security.close : past.closeOn(security, dayBeforeOf(day));
    // A short position gains when the price falls, so the profit is the proceeds minus this value:
    // 4600 - 4400 = 200 for 400 shares at 11. Unlike the `dayreturn` of stocks, the ratios are
    // percentages: from 10 to 11 is 10.
    const mktvalue = money(mul(lastprice, row.holdqty));
    return {
      ...{ ...row, costprice: round(div(amount, row.holdqty), 4), lastprice, mktvalue },
      ...{
        floatProfitDs: money(sub(amount, mktvalue)),
        risedownratio: round(mul(sub(div(lastprice, before), 1), 100), 4),
      },
      short_hold_ratio: round(mul(div(mktvalue, netasset), 100), 4),
    };
  });
}
