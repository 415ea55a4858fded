import { add, mul, sub } from '../../base/core/common/decimal';
import { isFtMarket } from '../../base/core/common/trade/markets';
import { getCombStkKeyID } from '../../base/core/common/trade/record-keys';
import type { TradeRow } from '../../base/core/common/trade/row';
import { ftPositionType } from '../../base/core/common/vocabulary/codes';
import { interestBeside } from './bonds/terms';
import { money } from './exchange/account';
import type { Books } from './exchange/books';
import { yuanRate } from './exchange/currency';
import { dealOf } from './exchange/deals';
import type { HoldingRow } from './exchange/rows';
import { momentAt } from './moment';
import {
  type Delivery,
  type DeliveryKind,
  type PastHost,
  pastDeliveries,
  priceOn,
  type Start,
} from './past-deliveries';
import { dayOf } from './quotes/raw-values';
import { startOfDay } from './quotes/trading-day';
import { allotments, type Security, standardOf } from './securities';

// What accounts were delivered, each day of the last year and today. From what an account held when a day began, its
// deliveries of the days before lead back to what it held then. Futures were never touched before the firm began.

/** Seconds of the day. */
const CLOSE = 15 * 3600;

/** What these move is no delivery: their own books have it. */
const elsewhere = new Set(['contract', 'issue', 'request']);

interface PastOptions extends Omit<PastHost, 'begun'> {
  readonly clock: { now(): number };
  readonly exchange: Pick<Books, 'accounts' | 'matches' | 'moment'>;
}

export class Past {
  /** On this day the firm changed its systems: an older one has the flows of the days before. */
  readonly splitDate: number;
  private readonly starts: ReadonlyMap<number, Start>;
  private readonly host: PastHost;
  /** Of accounts that somebody has asked about. The newest first. */
  private readonly seeded = new Map<number, readonly Delivery[]>();
  /** Of days that have ended since the firm began. The newest first. */
  private readonly recorded = new Map<number, readonly Delivery[]>();

  constructor(private readonly options: PastOptions) {
    const { clock, exchange, securities, prices } = options;
    this.host = { securities, prices, begun: startOfDay(clock.now()) };
    const begun = new Date(clock.now());
    this.splitDate = momentAt(new Date(begun.getFullYear(), begun.getMonth() - 6, 1).getTime()).date;
    this.starts = new Map([...exchange.accounts].map(([projectid, account]) => [projectid, startOf(account)]));
  }

  /** Of these days, today included: account after account, the newest of each first. */
  deliveries(projectids: readonly number[], begin: number, end: number): Delivery[] {
    const { date } = this.options.exchange.moment();
    const today = begin <= date && end >= date ? this.today(new Set(projectids)) : [];
    // a day that ends is noted before the next one begins
    const before = Math.min(end, date - 1);
    const all = projectids.map((projectid) => [
      today.filter((one) => one.projectid === projectid).reverse(),
      within(this.recorded.get(projectid) ?? [], begin, before),
      within(this.seededOf(projectid), begin, before),
    ]);
    return all.flat(2);
  }

  /**
   * What an account held when a day was over: what it has had since today began, less what came in between. A scheme has had
   * its part of it all the time.
   */
  holdings(projectid: number, day: number): { holding: HoldingRow; price: number }[] {
    const { accounts, moment } = this.options.exchange;
    const account = accounts.get(projectid)!;
    const { securities } = this.options;
    const opening = [...account.holdings.values()].map((holding) => {
      // they follow from the bonds in pledge, which no delivery moves
      const isStandard = securities.get(holding.market, holding.stkcode) === standardOf(holding.market);
      return { ...holding, stkholdqty: isStandard ? holding.stkholdqty : Number(holding.baseqty) };
    });
    const whole = new Map(opening.flatMap((holding) => (holding.schemeid ? [] : [[holding.kid, holding] as const])));
    const since = this.deliveries([projectid], day + 1, moment.call(this.options.exchange).date - 1);
    for (const { security, direction, qty } of since) {
      const { kid } = account.keysOf(security, direction, {});
      const holding = whole.get(kid) ?? account.noHolding(security, direction);
      whole.set(kid, { ...holding, stkholdqty: sub(holding.stkholdqty, qty) });
    }
    const parts = opening.flatMap((part) => {
      const all = part.schemeid && whole.get(getCombStkKeyID(part, true))?.stkholdqty;
      return all ? [{ ...part, stkholdqty: Math.min(all, part.stkholdqty) }] : [];
    });
    return [...whole.values(), ...parts]
      .filter(({ stkholdqty }) => stkholdqty > 0)
      .map((holding) =>
        this.asOf(holding, this.closeOn(this.options.securities.get(holding.market, holding.stkcode)!, day)),
      );
  }

  /** At which a security stood when a day was over. */
  closeOn(security: Security, day: number): number {
    return priceOn(security, dayOf(String(day)), this.host)(CLOSE);
  }

  /** Nothing was under way any more. */
  private asOf(holding: HoldingRow, price: number) {
    const { stkholdqty: qty, impawn_qty } = holding;
    const costprice = holding.costprice || price;
    const free = sub(qty, Number(impawn_qty ?? 0));
    const none = { buyqty: 0, saleqty: 0, lastprofit: 0, instrfrozen_qty: 0, orderfrozen_qty: 0, locked: 0 };
    return { holding: { ...holding, ...none, baseqty: qty, sellable: free, earlier: free, costprice }, price };
  }

  /** A day is over: these were its deliveries, the oldest first. `today()` has them until the next one begins. */
  record(day: number, deliveries: readonly Delivery[]): void {
    for (const projectid of new Set(deliveries.map((one) => one.projectid))) {
      const own = deliveries.filter((one) => one.projectid === projectid);
      const ended = own.map((delivery) => ({ ...delivery, day })).reverse();
      this.recorded.set(projectid, ended.concat(this.recorded.get(projectid) ?? []));
    }
  }

  /** What was matched since the day began, the oldest first. */
  today(projectids?: ReadonlySet<number>): Delivery[] {
    const { accounts, matches } = this.options.exchange;
    const held = new Map<string, number>();
    const cash = new Map<number, number>();
    const deliveries: Delivery[] = [];
    for (const match of matches.values()) {
      const { projectid } = match;
      const account = accounts.get(projectid);
      if (!account || (projectids && !projectids.has(projectid))) continue;
      const delivery = this.deliveryOf(match);
      if (!delivery) continue;
      const { kid } = account.keysOf(delivery.security, delivery.direction, {});
      const left = add(held.get(kid) ?? Number(account.holdings.get(kid)?.baseqty ?? 0), delivery.qty);
      const rest = money(add(cash.get(projectid) ?? account.opening, delivery.balance));
      held.set(kid, left);
      cash.set(projectid, rest);
      deliveries.push({ ...delivery, left, money: rest });
    }
    return deliveries;
  }

  private seededOf(projectid: number): readonly Delivery[] {
    const known = this.seeded.get(projectid);
    const start = this.starts.get(projectid);
    if (known || !start) return known ?? [];
    const deliveries = pastDeliveries(start, this.host).reverse();
    this.seeded.set(projectid, deliveries);
    return deliveries;
  }

  private deliveryOf(match: TradeRow & { projectid: number }): Omit<Delivery, 'left' | 'money'> | undefined {
    const deal = dealOf(String(match['bsflag']));
    const security = this.options.securities.get(String(match['market']), String(match['stkcode']));
    if (!deal || !security || isFtMarket(security.market) || elsewhere.has(deal.kind)) return undefined;
    const [size, amount, fee] = [match['matchqty'], match['matchamt'], match['fee']].map(Number) as [
      number,
      number,
      number,
    ];
    const isPaid = deal.side === 'buy' ? deal.kind !== 'repo' : deal.kind === 'repo';
    const moves = ['trade', 'agreed', 'fund', 'exercise'].includes(deal.kind);
    const kind: DeliveryKind =
      deal.kind === 'repo' ? (isPaid ? 'lent' : 'borrowed') : deal.side === 'buy' ? 'buy' : 'sale';
    const worth = moves ? add(amount, mul(interestBeside(security), size)) : amount;
    const balance = mul(isPaid ? -add(worth, fee) : sub(worth, fee), yuanRate(security, isPaid));
    return {
      ...{ projectid: match.projectid, day: Number(match['trddate']), time: Number(match['matchtime']) },
      ...{ security, direction: deal.direction, kind, qty: moves ? (deal.opens ? size : -size) : 0 },
      ...{ price: Number(match['matchprice']), amount, fee, balance: money(balance) },
    };
  }
}

/** Of a list that begins with the newest. */
function within(deliveries: readonly Delivery[], begin: number, end: number): readonly Delivery[] {
  const firstBefore = (day: number) => {
    let [from, to] = [0, deliveries.length];
    while (from < to) {
      const middle = (from + to) >> 1;
      if (deliveries[middle]!.day < day) to = middle;
      else from = middle + 1;
    }
    return from;
  };
  return deliveries.slice(firstBefore(end + 1), firstBefore(begin));
}

function startOf(account: Start['account']): Start {
  const held = [...account.holdings.values()].flatMap((holding) => {
    const security = account.securities.get(holding.market, holding.stkcode);
    const isOwn =
      security && !isFtMarket(security.market) && !holding.schemeid && holding.direction === ftPositionType.Long;
    if (!isOwn || allotments.includes(security) || security === standardOf(security.market)) return [];
    const isPledged = Boolean(Number(holding['impawn_qty'] ?? 0));
    // its price changes when the next day begins
    return [{ security: { ...security }, direction: holding.direction, qty: holding.stkholdqty, isPledged }];
  });
  return { account, cash: account.available, held };
}
