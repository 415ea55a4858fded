/*
 * Sets up tasks to buy or sell a share, lets them be edited and measures how far they have come.
 * The constructor derives them from the exchange's accounts; later save, savePlan and remove
 * change two stores, the list of tasks and the plans by task number. Progress is not stored:
 * matches asks the day records for fitting trades, groups splits them by day, month or whole time,
 * and progress, disclosures and plan sum up the parts. This relies on matches giving the oldest
 * trade first.
 */
import { add, div, round } from '../../base/core/common/decimal';
import { buildStkid } from '../../base/core/common/trade/markets';
import type { TradeRow } from '../../base/core/common/trade/row';
import { accountBusiFlag, stkType_const } from '../../base/core/common/vocabulary/codes';
import { daysLater } from './agreements/interest';
import { fundAccountOf } from './base-info/accounts';
import type { DayRecords } from './day-records';
import { dealOf } from './exchange/deals';
import type { Exchange } from './exchange/exchange';
import type { Security } from './securities';

// What organisations have to buy or sell within a time, at first the first share of each product's first account. How far a task
// has come follows from what its accounts have traded since it began.

export interface TradeTask {
  readonly sno: number;
  readonly orgids: readonly string[];
  readonly projectids: readonly number[];
  readonly security: Security;
  readonly side: 'buy' | 'sell';
  /** By orders, by blocks, in both ways, or in any. */
  readonly type: string;
  readonly bid: number;
  readonly block: number;
  readonly qty: number;
  readonly begin: number;
  readonly end: number;
  /** As it was told. '' or 0: none. */
  readonly limit: string;
  readonly remark: string;
  /** What was held when it began. */
  readonly held: number;
  readonly by: number;
  /** As YYYYMMDDhhmmss. */
  readonly changedAt: number;
}

/** What progress is summed up by, as `sub_type` names it. */
export const periods = { whole: 1, day: 2, month: 3 } as const;

const TASKS = 12;
const FIRST = 7001;
const BOTH_WAYS = '3';
/** As `plantype` names them. */
const BY_MONTHS = '1';
const ORGANISATIONS = ['1001', '1002'];
const DAYS = { before: -60, after: 30 };
/** A company's shares. */
const CAPITAL = 1_000_000_000;

export class TradeTasks {
  tasks: readonly TradeTask[];
  private readonly plans = new Map<number, readonly TradeRow[]>();

  constructor(
    private readonly exchange: Exchange,
    private readonly records: Pick<DayRecords, 'find'>,
  ) {
    const today = exchange.moment().date;
    // One task at most for each stock account. An account without a fitting holding yields an
    // empty list, which flatMap drops before slice counts, so it does not use up one of the twelve
    // places.
    this.tasks = [...exchange.accounts.values()]
      .filter(({ project }) => project.busiflag === accountBusiFlag.stock)
      .flatMap((account) => {
        const held = [...account.holdings.values()].find(
          ({ market, stkcode, schemeid }) =>
            !schemeid && account.securities.get(market, stkcode)?.stktype === stkType_const.gp,
        );
        return held ? [{ projectid: account.project.projectid, held }] : [];
      })
      .slice(0, TASKS)
      .map(({ projectid, held }, at) => {
        // Whole hundreds, at least 1000: 1250 shares held give 1300, but 300 held give 1000, so a
        // task may ask for more than is held. Of 1300, 780 go to orders and 520 to blocks.
        const qty = Math.max(1000, Math.round(held.stkholdqty / 100) * 100);
        // `at` staggers the tasks: the first runs from 60 days ago to 30 days ahead, the second
        // from 61 to 31, and so on. 83_000 puts the change at 08:30:00 of today.
        return {
          ...{ sno: FIRST + at, orgids: [ORGANISATIONS[at % 4 === 3 ? 1 : 0]!], projectids: [projectid] },
          ...{ security: exchange.security(held), side: at % 2 ? ('sell' as const) : ('buy' as const) },
          ...{ type: BOTH_WAYS, bid: round(qty * 0.6, 0), block: round(qty * 0.4, 0), qty },
          ...{ begin: daysLater(today, DAYS.before - at), end: daysLater(today, DAYS.after + at) },
          // more figures than anybody shows
          limit: at % 3 ? '0' : String(round(exchange.security(held).close * 1.1, 3)),
          remark: at % 2 ? '任意连续90日内减持不超过总股本的1%' : '',
          ...{ held: held.stkholdqty, by: 80013, changedAt: today * 1_000_000 + 83_000 },
        };
      });
  }

  /** A new one, or one that was changed. Gives its number. */
  save(task: Omit<TradeTask, 'sno' | 'changedAt'>, sno = 1 + Math.max(FIRST - 1, ...this.tasks.map((one) => one.sno))) {
    const { date, time } = this.exchange.moment();
    const saved = { ...task, sno, changedAt: date * 1_000_000 + time };
    const isKnown = this.tasks.some((one) => one.sno === sno);
    // A known number keeps its place in the list, an unknown one goes to the end. The array is
    // replaced, so a list that was read before stays as it was. Plans are not touched: a changed
    // task keeps them.
    this.tasks = isKnown ? this.tasks.map((one) => (one.sno === sno ? saved : one)) : [...this.tasks, saved];
    return sno;
  }

  /** How much is to be traded in each part of its time, for each kind of parts. */
  planned(sno: number): readonly TradeRow[] {
    return this.plans.get(sno) ?? [];
  }

  /**
   * Replaces the parts of this plan type and leaves those of others. Empty `parts` therefore clear
   * the type. Number and type are written last, over whatever a part brings along.
   */
  savePlan(sno: number, plantype: string, parts: readonly TradeRow[]): void {
    const others = this.planned(sno).filter((one) => one['plantype'] !== plantype);
    this.plans.set(sno, [...others, ...parts.map((part) => ({ ...part, tasksno: sno, plantype }))]);
  }

  remove(sno: number): void {
    this.tasks = this.tasks.filter((one) => one.sno !== sno);
    // the next task may get its number
    this.plans.delete(sno);
  }

  row(task: TradeTask): TradeRow {
    const { sno, orgids, security, side, type, bid, block, qty, begin, end, limit, remark } = task;
    const today = this.exchange.moment().date;
    // Both count calendar days. A task of 90 days that began 60 days ago gets 60 / 90 = 0.6667.
    // Before its begin it gets 0, after its end the cap holds it at 1, and one that ends on the
    // day it begins gets 1 without a division by zero.
    const [past, all] = [daysBetween(begin, today), daysBetween(begin, end)];
    return {
      ...{ tasksno: sno, orgid: orgids.join(), fundacct: this.accountsOf(task) },
      ...{ market: security.market, stkcode: security.code, stkname: security.name, bsdirection: sideOf[side] },
      ...{ tasktradetype: type, bidtradeqty: bid, blktradeqty: block, tradeqty: qty, limitprice: limit },
      ...{ begindate: begin, deadline: end, timepercent: all ? Math.min(1, round(div(past, all), 4)) : 1 },
      otherlimit: remark,
    };
  }

  /** As who plans it has it. */
  officeRow(task: TradeTask): TradeRow {
    // `bsdirection` is written again after the spread of `row`, so B and S win over the codes 1
    // and 2 that come with it.
    const { timepercent: _, blktradeqty: blocktradeqty, ...row } = this.row(task);
    const { side, security, remark, held, by, changedAt } = task;
    return {
      ...{ ...row, blocktradeqty, stkid: buildStkid(security.market, security.code) },
      ...{ bsdirection: side === 'buy' ? 'B' : 'S', remark, initialholdqty: held },
      ...{ direction: 'B', hedgeflag: '0', modifyoperid: by, modifytime: changedAt },
    };
  }

  private accountsOf({ projectids }: TradeTask): string {
    return projectids.map((projectid) => fundAccountOf({ projectid })).join();
  }

  /** What was traded for it, the oldest first. */
  matches({ projectids, security, side, begin, end }: TradeTask, from = begin, to = end): readonly TradeRow[] {
    const isMeant = (row: TradeRow) =>
      row['stkcode'] === security.code &&
      row['market'] === security.market &&
      dealOf(String(row['bsflag']))?.side === side;
    const today = this.exchange.moment().date;
    // The end is cut at today, since a task may run into the future. The rows are turned round
    // because callers need rising dates: disclosures takes the last trade of a month for its day.
    const found = this.records.find('match', { ids: [...projectids], begin: from, end: Math.min(to, today), isMeant });
    return found.rows(0, found.count).toReversed();
  }

  progress(task: TradeTask, period: number, from: number, to: number): TradeRow[] {
    const { sno, security, side, qty } = task;
    // A part without trades gives no row, so Math.max never meets an empty list. The average is
    // weighted: 100 shares at 10 and 300 at 11 give 4300 / 400 = 10.75.
    return groups(this.matches(task, from, to), period, `${from}-${to}`).map(([stats_range, matches]) => {
      const prices = matches.map(({ matchprice }) => Number(matchprice));
      const [matchqty, amount] = [sum(matches, 'matchqty'), sum(matches, 'matchamt')];
      return {
        ...{ tasksno: sno, market: security.market, stkcode: security.code, tasktradetype: '1', stats_range },
        ...{ bsdirection: sideOf[side], matchqty, tradeqty: qty, totalcapital: CAPITAL },
        ...{ avgprice: div(amount, matchqty), maxprice: Math.max(...prices), minprice: Math.min(...prices) },
        trdfundacct: this.accountsOf(task),
      };
    });
  }

  /** What has to be made public: that it begins, and each month how far it has come. */
  disclosures(task: TradeTask, from: number, to: number): TradeRow[] {
    const { sno, security, side, begin, qty } = task;
    const what = side === 'buy' ? '增持' : '减持';
    // Grouped over the task's whole time and cut to the asked days only afterwards, so a month's
    // sum is complete even when `from` lies within it.
    const months = groups(this.matches(task), periods.month, '').map(([, matches]) => ({
      day: Number(matches.at(-1)!['trddate']),
      ...{ name: '进展公告', text: `本月${what} ${sum(matches, 'matchqty')} 股` },
    }));
    const all = [{ day: begin, name: '计划公告', text: `计划${what} ${qty} 股` }, ...months];
    return all
      .filter(({ day }) => day >= from && day <= to)
      .map(({ day, name, text }) => ({
        ...{ tasksno: sno, stkcode: security.code, stkname: security.name, bsdirection: sideOf[side] },
        ...{ fundacct: this.accountsOf(task), tasktradetype: '1' },
        ...{ disclosuredate: day, disclosurename: name, information: text },
      }));
  }

  /** By months. Unless somebody has planned them each has the same. */
  plan(task: TradeTask): TradeRow[] {
    const { qty, begin, end } = task;
    const matches = new Map(groups(this.matches(task), periods.month, ''));
    const months: string[] = [];
    // Walks day by day to collect the months as YYYYMM, the same keys that groups makes. Months
    // without trades get a row too.
    for (let day = begin; day <= end; day = daysLater(day, 1)) {
      const month = String(day).slice(0, 6);
      if (months.at(-1) !== month) months.push(month);
    }
    const told = this.planned(task.sno).filter(({ plantype }) => plantype === BY_MONTHS);
    const quantities = new Map(told.map(({ groupname, planqty }) => [groupname, Number(planqty)]));
    let total = 0;
    return months.map((groupname) => {
      const matchqty = sum(matches.get(groupname) ?? [], 'matchqty');
      // As soon as any month is planned, those left out count as 0. Otherwise each gets a rounded
      // share: 1000 over 3 months is 333 each, 999 in all.
      const planqty = told.length ? (quantities.get(groupname) ?? 0) : Math.round(qty / months.length);
      total = add(total, matchqty);
      return {
        ...{ groupname, planqty, bid_matchqty: matchqty, alg_matchqty: 0, blk_matchqty: 0, matchqty },
        ...{
          sum_matchqty: total,
          tradeqty: qty,
          planpercent: planqty ? div(matchqty, planqty) : 0,
          taskpercent: div(total, qty),
        },
      };
    });
  }
}

const sideOf = { buy: '1', sell: '2' } as const;
const sum = (rows: readonly TradeRow[], field: string) => add(0, ...rows.map((row) => Number(row[field])));

/**
 * A Map keeps the order in which its keys first came, so the parts rise by date if `matches` does.
 * No part is ever empty.
 */
function groups(matches: readonly TradeRow[], period: number, whole: string): [string, TradeRow[]][] {
  const found = new Map<string, TradeRow[]>();
  for (const match of matches) {
    const day = String(match['trddate']);
    const name = period === periods.day ? day : period === periods.month ? day.slice(0, 6) : whole;
    found.set(name, [...(found.get(name) ?? []), match]);
  }
  return [...found];
}

/**
 * Dates are YYYYMMDD numbers and cannot be subtracted: 20240201 - 20240131 is 70, while counting
 * gives 1. `to` itself is not counted, and a `to` at or before `from` gives 0.
 */
function daysBetween(from: number, to: number): number {
  let days = 0;
  for (let day = from; day < to; day = daysLater(day, 1)) days++;
  return days;
}
