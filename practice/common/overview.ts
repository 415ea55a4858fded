/*
 * Turns the live books into figures for products, single accounts and an index, and makes up the
 * history that the books don't hold. Products and accounts run each asset row through figuresOf,
 * which splits its worth over the kinds of assets. The day-by-day and money-flow answers go
 * through past, which returns a function of the day: the books' worth for today, a repeatable
 * curve for days before. The one state kept between calls is levels, which anchors that curve.
 */
import type { Clock } from '../../base/core/common/clock';
import { add, sub } from '../../base/core/common/decimal';
import { numberOf, type TradeRow } from '../../base/core/common/trade/row';
import { getFundStkTypeStr, type SecurityKind } from '../../base/core/common/trade/security-kinds';
import { accountBusiFlag, asset_fundacctstatus, marketType } from '../../base/core/common/vocabulary/codes';
import { Exchange } from '../../base/core/common/vocabulary/enums';
import { fundAccountOf } from './base-info/accounts';
import { type Account, money } from './exchange/account';
import type { Books } from './exchange/books';
import type { MoneyMove } from './exchange/money-desk';
import { momentAt } from './moment';
import type { Listing } from './quotes/listing';
import type { MarketData } from './quotes/market-data';
import { dayAfter, dayBefore, dayOf, isWeekend } from './quotes/raw-values';
import { noise, startOfDay } from './quotes/trading-day';

// What products are worth, by kinds of assets, and were worth on each day of the last year. Today's figures are those of
// the books; earlier ones lead there.

const DAY = 86_400_000;
const fields: Readonly<Record<SecurityKind, string>> = {
  A股: 'stk_asset',
  港股: 'stk_asset_hk',
  基金: 'fund_asset',
  债券: 'bond_asset',
  期货: 'ft_asset',
  期权: 'opt_asset',
  其他: 'other_asset',
};
/**
 * Each row starts from these zeros, so every account has the same fields and products() can take
 * the names from its first row.
 */
const none = Object.fromEntries(['cash_asset', 'bb_asset', ...Object.values(fields)].map((field) => [field, 0]));

interface OverviewHost {
  clock: Pick<Clock, 'now'>;
  exchange: Pick<Books, 'accounts'>;
  listing: Pick<Listing, 'get'>;
  market: Pick<MarketData, 'closeBefore' | 'priceAt'>;
  moves: readonly MoneyMove[];
}

export class Overview {
  /** What products were worth when somebody first asked, from which their past is made. */
  private readonly levels = new Map<string, number>();

  constructor(private readonly host: OverviewHost) {}

  /** One record for each product that these accounts belong to, the newest first. */
  products(projectids: readonly number[], fundid = 0): TradeRow[] {
    const byFund = new Map<number, Account[]>();
    for (const account of this.accounts(projectids, fundid)) {
      const { fundid: product } = account.project;
      byFund.set(product, [...(byFund.get(product) ?? []), account]);
    }
    return [...byFund.values()].map((accounts) => {
      const { fundid, fundname } = accounts[0]!.project;
      const rows = accounts.map(figuresOf);
      const names = Object.keys(rows[0]!);
      const sums = names.map((name) => [name, rows.reduce((all, row) => add(all, numberOf(row[name])), 0)]);
      return { fundid, fundname, ...Object.fromEntries(sums) };
    });
  }

  units(projectids: readonly number[], fundid = 0): TradeRow[] {
    return this.accounts(projectids, fundid).map((account) => {
      const { project } = account;
      const { total_value, enable_balance, net_value } = figuresOf(account);
      const { credit_enable_margin, fin_enable_quota } = account.assetRow();
      const number = fundAccountOf(project);
      return {
        ...{ fundid: project.fundid, fundname: project.fundname, projectid: project.projectid },
        ...{ projectname: project.projectname, fundacct: number, exfundacct: number },
        acctstatus: project.isActive ? '0' : '1',
        fundacctstatus: project.isActive ? asset_fundacctstatus.yes : asset_fundacctstatus.no,
        ...{ projectvalue: net_value, total_value, enable_balance, ext_fetch_balance: enable_balance },
        ...{
          enable_margin: credit_enable_margin ?? 0,
          ext_surplus_quota: 0,
          ext_fin_enable_quota: fin_enable_quota ?? 0,
        },
      };
    });
  }

  /** A row for each trading day. */
  trend(projectids: readonly number[], fundid: number, from: string, to: string): TradeRow[] {
    const valueOn = this.past(projectids, fundid);
    return this.days(from, to).map((day) => ({ currdate: momentAt(day).date, total_value: valueOn(day) }));
  }

  index(market: string, code: string, from: string, to: string): TradeRow[] | undefined {
    const now = this.host.clock.now();
    // A market other than Shanghai is looked up in Shenzhen. A code that isn't listed as an index
    // gives undefined rather than an empty list.
    const one = this.host.listing.get(market === marketType.sh ? Exchange.SSE : Exchange.SZSE, code);
    if (one?.part !== 'index') return undefined;
    // Today takes the price of this moment, as its close may be still to come; for an earlier day,
    // the last close before the day after is its own.
    return this.days(from, to).map((day) => ({
      lastdate: momentAt(day).date,
      closeprice:
        day === startOfDay(now)
          ? this.host.market.priceAt(one, now, now)
          : this.host.market.closeBefore(one, dayAfter(day), now),
    }));
  }

  /** What came, what went, and what was won besides. */
  flow(projectids: readonly number[], fundid: number, from: string, to: string): TradeRow[] {
    const accounts = this.accounts(projectids, fundid);
    if (!accounts.length) return [];
    const own = new Set(accounts.map(({ project }) => project.projectid));
    // Dates compare as YYYYMMDD numbers with both ends counted, and amounts lose their sign, so
    // neither sum falls below 0.
    const moved = (kind: MoneyMove['kind']) =>
      this.host.moves
        .filter((move) => own.has(move.projectid) && move.kind === kind)
        .filter(({ date }) => date >= Number(from) && date <= Number(to))
        .reduce((all, { amount }) => add(all, Math.abs(amount)), 0);
    const [trans_in, trans_out] = [moved('银证转入'), moved('银证转出')];
    const valueOn = this.past(projectids, fundid);
    // The worth on the day before the range is the base, so that moves on its first day count.
    // With 100 before, 130 at the end, 20 in and 5 out, net_trans_in is 15 and fund_profit is 130
    // - 100 - 15 = 15.
    const [last_asset, curr_asset] = [valueOn(dayBefore(dayOf(from))), valueOn(dayOf(to))];
    const net_trans_in = sub(trans_in, trans_out);
    const fund_profit = sub(curr_asset, last_asset, net_trans_in);
    return [{ trans_in, trans_out, last_asset, curr_asset, net_trans_in, fund_profit }];
  }

  private accounts(projectids: readonly number[], fundid: number): Account[] {
    // Ids without an account drop out, and a fundid of 0 lets all products through.
    const all = projectids.flatMap((id) => this.host.exchange.accounts.get(id) ?? []);
    return fundid ? all.filter(({ project }) => project.fundid === fundid) : all;
  }

  private days(from: string, to: string): number[] {
    // A range that reaches past today is cut there, and one that begins after it ends gives no
    // days.
    const [last, days] = [Math.min(dayOf(to), startOfDay(this.host.clock.now())), [] as number[]];
    for (let day = dayOf(from); day <= last; day = dayAfter(day)) if (!isWeekend(day)) days.push(day);
    return days;
  }

  private past(projectids: readonly number[], fundid: number): (day: number) => number {
    const today = startOfDay(this.host.clock.now());
    const worths = this.accounts(projectids, fundid).map((account) => numberOf(account.assetRow()['netasset']));
    const now = worths.reduce((all, one) => add(all, one), 0);
    const key = `${fundid} ${projectids.length}`;
    // The first worth stays the base of the earlier days, so they stand still during a day while
    // today's figure moves with the books.
    const first = this.levels.get(key) ?? now;
    this.levels.set(key, first);
    const phase = 6 * noise(`fund${fundid}`);
    const size = 0.02 + 0.08 * noise(`size${fundid}`);
    // Two sines of different length and a little noise make the curve, on top of a rise by size
    // over 400 days. It all follows from fundid and the day, so asking again gives the same
    // answer.
    const level = (time: number) => {
      const days = time / DAY;
      const swings = Math.sin(days / 41 + phase) + 0.4 * Math.sin(days / 9.7 + 2 * phase);
      return size * (swings + 0.2 * noise(`${fundid}-${Math.round(days)}`) + days / 400);
    };
    // Only the distance from today's level counts: at a distance of 0 the result would be first
    // itself. A distance of -0.05 on a first worth of 1,000,000 gives about 951,229.
    return (day) => (day >= today ? now : money(first * Math.exp(level(day) - level(today))));
  }
}

/** The kinds make up the whole, to the cent. */
function figuresOf(account: Account): TradeRow {
  const { netasset, stkasset, ext_fund_balance: cash, t1insassetavl: enable_balance } = account.assetRow();
  const total_value = numberOf(netasset);
  const kinds: Record<string, number> = { ...none };
  const { busiflag } = account.project;
  // Accounts for futures and for derivatives put their whole worth, cash included, into one field.
  if (busiflag === accountBusiFlag.futures) kinds['ft_asset'] = total_value;
  else if (busiflag === accountBusiFlag.derivative) kinds['opt_asset'] = total_value;
  else {
    kinds['cash_asset'] = numberOf(cash);
    // What is neither cash nor holdings goes here, which is how the parts reach the whole: of 1000
    // with 300 in cash and 650 in holdings, it is 50.
    kinds['bb_asset'] = sub(total_value, numberOf(cash), numberOf(stkasset));
    for (const [{ stktype, market, code }, worth] of account.worths()) {
      const kind = market === marketType.CW ? '基金' : getFundStkTypeStr(stktype, market, code);
      kinds[fields[kind]] = add(kinds[fields[kind]], worth);
    }
  }
  return {
    ...{ total_value, market_value: numberOf(stkasset), enable_balance: numberOf(enable_balance) },
    ...{ net_value: sub(total_value, account.loan), ...kinds },
  };
}
