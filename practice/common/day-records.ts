/*
 * Answers which instructions, orders and matches some accounts had in a span of days. Rows come
 * from three places: the books for today, the copies that record() keeps for days that ended, and
 * deliveries from before this object was made, which are turned into rows on demand. find()
 * filters them, counts them and hands back a function that makes just the page asked for. record()
 * has to be called while the exchange's moment still has the date of the ending day and its books
 * still hold that day's rows.
 */
import {
  bondPledge,
  bondPutOption,
  isBlockTradeFlag,
  isFixedIncomeFlag,
  isPreferredStockAssign,
  isQuoteRepoTrade,
  isStockOptionFlag,
} from '../../base/core/common/trade/flags';
import { buildStkid, isFtMarket } from '../../base/core/common/trade/markets';
import {
  getInstrKeyID,
  getInstrStkKeyID,
  getMatchKeyID,
  getOrderKeyID,
} from '../../base/core/common/trade/record-keys';
import { type TradeRow, textOf } from '../../base/core/common/trade/row';
import { isStockOptionStkType } from '../../base/core/common/trade/security-kinds';
import {
  accountBusiFlag,
  DetailQueryType,
  type DetailRecord,
  instr_status_const,
  MatchExcuteStatus,
  marketType,
  match_type_const,
  order_status_const,
  PriceMode,
} from '../../base/core/common/vocabulary/codes';
import { bsFlagConst as flag } from '../../base/core/common/vocabulary/trade-types';
import { isOfContracts } from './agreements/declared';
import { cardOf } from './base-info/accounts';
import { orderDay } from './confirmations';
import { describedFlags } from './described-businesses';
import type { Books } from './exchange/books';
import type { Past } from './past';
import type { Delivery } from './past-deliveries';
import type { Project } from './seed-projects';

// Instructions, orders and matches of any day. Today's are the books', those of days that have ended what was there then.
// Before the firm began each delivery of a trade was one instruction, which one order carried out at once.

type Records = Readonly<Record<DetailRecord, readonly TradeRow[]>>;
type Kept = Pick<Books, 'accounts' | 'instrs' | 'orders' | 'matches' | 'moment'>;

export interface RecordsAsked {
  readonly ids: readonly number[];
  readonly begin: number;
  readonly end: number;
  /**
   * Gets whole rows from the books, but for older trades just market, stkcode and bsflag. That
   * answer is reused for every deal with the same three, so it must not hang on anything else
   * there.
   */
  isMeant(row: TradeRow): boolean;
}

const others = new Set<string>([...bondPutOption, ...bondPledge, flag.MMFWJH]);

/** Which details have a record. */
export function detailTypeOf({ market, bsflag }: TradeRow): DetailQueryType {
  const [exchange, side] = [textOf(market), textOf(bsflag)];
  const t = DetailQueryType;
  // The order counts: futures and funds over the counter are told by their market before any side
  // is looked at.
  if (isFtMarket(exchange)) return t.futures;
  if (exchange === marketType.CW) return t.fund;
  if (isStockOptionFlag(side)) return t.option;
  if (isQuoteRepoTrade(side)) return t.quoteRepo;
  if (isBlockTradeFlag(side) || isPreferredStockAssign(side)) return t.block;
  if (isFixedIncomeFlag(side)) return t.fixedIncome;
  if (isOfContracts(side)) return t.repurchase;
  // What no test above has claimed ends here, and an unknown side counts as stock.
  return others.has(side) || describedFlags.has(side) ? t.declaration : t.stock;
}

/**
 * Other kinds, such as dividends, change an account without an order, so they get no records.
 */
const traded = new Set<Delivery['kind']>(['buy', 'sale', 'subscription', 'redemption']);

export class DayRecords {
  /**
   * Days are added as they end, so the keys run from old to new; find() turns them round.
   */
  private readonly ended = new Map<number, Records>();
  /**
   * The border between the sources: deliveries are read up to the day before, books and copies
   * cover the time from here on.
   */
  private readonly begun: number;
  private readonly deals = new Map<number, readonly Deal[]>();

  constructor(
    private readonly exchange: Kept,
    private readonly past: Pick<Past, 'deliveries'>,
  ) {
    this.begun = exchange.moment().date;
  }

  /** A day is over, and its records go. */
  record(): void {
    // The lists are new, but the rows in them are the same objects that the books hold.
    this.ended.set(this.exchange.moment().date, this.today());
  }

  /** The newest first. `rows` makes a part of them: an account may have 100,000. */
  find(record: DetailRecord, { ids, begin, end, isMeant }: RecordsAsked) {
    const today = this.exchange.moment().date;
    // Leaves out today even when it has been recorded, or its rows would be told twice, from the
    // books and from the copy.
    const days = [...this.ended.keys()].filter((day) => day >= begin && day <= end && day < today);
    const own = new Set(ids);
    const kept = [
      ...(end >= today && begin <= today ? [this.today()] : []),
      ...days.reverse().map((day) => this.ended.get(day)!),
    ]
      .flatMap((records) => records[record].toReversed())
      .filter((row) => own.has(Number(row['projectid'])) && isMeant(row));
    // Many deals share few securities, so isMeant is asked once for each security and side.
    const known = new Map<string, boolean>();
    const isDealMeant = ({ one: { security }, bsflag }: Deal) => {
      const key = `${security.market}${security.code}${bsflag}`;
      const is = known.get(key) ?? isMeant({ market: security.market, stkcode: security.code, bsflag });
      known.set(key, is);
      return is;
    };
    // A span that starts on or after the first day needs no old deals, and then none are worked
    // out.
    const meant = (begin < this.begun ? ids : [])
      .flatMap((id) => this.dealsOf(id))
      .filter((deal) => {
        // A fund delivered on Monday 20260105 was ordered on Friday 20260102: asking for that
        // Friday finds its instruction and order, asking for the Monday its match.
        const day = record === 'match' ? deal.one.day : deal.ordered;
        return day >= begin && day <= end && isDealMeant(deal);
      });
    return {
      count: kept.length + meant.length,
      // The page runs across both lists: with 30 kept rows, 20 to 40 takes the last 10 of them and
      // the first 10 deals. Math.max matters for 0 to 20, where -10 would make slice count from
      // the end.
      rows: (from: number, to: number): TradeRow[] => [
        ...kept.slice(from, to),
        ...meant
          .slice(Math.max(0, from - kept.length), Math.max(0, to - kept.length))
          .map((deal) => recordsOf(deal)[record]),
      ],
    };
  }

  private today(): Records {
    const { instrs, orders, matches } = this.exchange;
    return { instr: [...instrs.values()], order: [...orders.values()], match: [...matches.values()] };
  }

  /** All that an account traded before the firm began. The newest first. */
  private dealsOf(projectid: number): readonly Deal[] {
    const known = this.deals.get(projectid);
    if (known) return known;
    // Throws for an id without an account, so callers have to pass known ones.
    const { project } = this.exchange.accounts.get(projectid)!;
    // `place` counts the deliveries within a day and starts again at 1 when the day changes, so it
    // relies on deliveries of one day standing together. Those that weren't trades use up a number
    // too.
    let [day, place] = [0, 0];
    const deals = this.past.deliveries([projectid], 0, this.begun - 1).flatMap((one): Deal[] => {
      place = one.day === day ? place + 1 : 1;
      day = one.day;
      if (!traded.has(one.kind)) return [];
      // funds over the counter were ordered before they were delivered
      const ordered = one.security.market === marketType.CW ? orderDay(one) : day;
      // Numbers fall as deliveries get older: for account 1001 the newest of a day is 1001999, the
      // next 1001998.
      return [{ one, project, sno: (projectid + 1) * 1000 - place, ordered, bsflag: sideOf(one, project) }];
    });
    this.deals.set(projectid, deals);
    return deals;
  }
}

/** A delivery as it was traded. Its number is one of its day alone. */
interface Deal {
  readonly one: Delivery;
  readonly project: Project;
  readonly sno: number;
  readonly ordered: number;
  readonly bsflag: string;
}

function sideOf({ security, qty }: Delivery, { busiflag }: Project): string {
  const isBought = qty > 0;
  // The market comes first, then the type of security, and the kind of account last: a credit
  // account that buys a fund still gets JJSG.
  if (security.market === marketType.CW) return isBought ? flag.JJSG : flag.JJSH;
  if (isStockOptionStkType(security.stktype)) return isBought ? flag.GGQQMK : flag.GGQQSP;
  if (busiflag === accountBusiFlag.credit) return isBought ? flag.DBPMR : flag.DBPMC;
  return isBought ? flag.ZQMR : flag.ZQMC;
}

/**
 * Makes all three rows at once because they refer to each other: they share one number, and the
 * match takes its secuid from the order.
 */
function recordsOf({ one, project, sno, ordered, bsflag }: Deal): Readonly<Record<DetailRecord, TradeRow>> {
  const { security, day, time, direction, price, amount, fee, balance } = one;
  const { projectid, fundid, flowtype } = project;
  const qty = Math.abs(one.qty);
  const own: TradeRow = {
    ...{ projectid, fundid, combid: 0, schemeid: 0, instrsno: sno, instrsnomodi: 0, direction, hedgeflag: '0', bsflag },
    ...{
      market: security.market,
      stkcode: security.code,
      stkname: security.name,
      stkid: buildStkid(security.market, security.code),
    },
    ...{ matchqty: qty, matchamt: amount, hs_clearfee: fee, hs_clearamt: Math.abs(balance), remark: '' },
  };
  // Instruction and order were filled completely, so the quantity and amount ordered equal those
  // matched.
  const done = { ...own, orderqty: qty, orderamt: amount, avg_matchprice: price };
  const instr = {
    ...{ ...done, kid: getInstrStkKeyID(own), directdate: ordered, directtime: time, flowtype, instrprice: price },
    ...{ pricemode: PriceMode.LIMIT_PRICE, instrqty: qty, instramt: amount, order_counts: 1, instrfrozen_bal: 0 },
    ...{ instrstatus: instr_status_const.valid, instrstkstatus: instr_status_const.valid, lastorderflag: '0' },
    matchexcutestatus: MatchExcuteStatus.complete,
  };
  const order = {
    ...{ ...done, ordersno: sno, orderdate: ordered, ordertime: time, orderprice: price, cancelqty: 0 },
    ...{
      secuid: cardOf(projectid, security.market),
      orderlocalid: String(sno),
      orderstatus: order_status_const.complete,
    },
    ...{ orderfrozen_bal: 0, instrkid: getInstrKeyID(own) },
  };
  // trddate is the day of delivery, orderdate the day of the order; they differ for funds over the
  // counter.
  const match = {
    ...{ ...own, ordersno: sno, orderdate: ordered, trddate: day, matchtime: time, matchsno: sno, matchprice: price },
    ...{ fee, business_id: String(sno), matchtype: match_type_const.match, secuid: order.secuid },
  };
  // Keys of order and match are made last, from rows that already have their numbers and dates.
  return {
    instr,
    order: { ...order, kid: getOrderKeyID(order) },
    match: { ...match, kid: getMatchKeyID(match) },
  };
}
