import { add, div, round } from '../../base/core/common/decimal';
import type { TradeRow } from '../../base/core/common/trade/row';
import { accountBusiFlag, stkType_const } from '../../base/core/common/vocabulary/codes';
import { daysLater } from './agreements/interest';
import { fundAccountOf } from './base-info/accounts';
import type { DayRecords } from './day-records';
import { dealOf } from './exchange/deals';
import type { Exchange } from './exchange/exchange';
import type { Security } from './securities';

// What organisations have to buy or sell within a time: the first share of each product's first account. How far a task has come
// follows from what the account has traded since it began.

export interface TradeTask {
  readonly sno: number;
  readonly orgid: string;
  readonly projectid: number;
  readonly security: Security;
  readonly side: 'buy' | 'sell';
  readonly qty: number;
  readonly begin: number;
  readonly end: number;
  readonly limit: number;
}

/** What progress is summed up by, as `sub_type` names it. */
export const periods = { whole: 1, day: 2, month: 3 } as const;

const TASKS = 12;
const ORGANISATIONS = ['1001', '1002'];
const DAYS = { before: -60, after: 30 };
/** A company's shares. */
const CAPITAL = 1_000_000_000;

export class TradeTasks {
  readonly tasks: readonly TradeTask[];

  constructor(
    private readonly exchange: Exchange,
    private readonly records: Pick<DayRecords, 'find'>,
  ) {
    const today = exchange.moment().date;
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
      .map(({ projectid, held }, at) => ({
        ...{ sno: 7001 + at, orgid: ORGANISATIONS[at % 4 === 3 ? 1 : 0]!, projectid },
        ...{ security: exchange.security(held), side: at % 2 ? ('sell' as const) : ('buy' as const) },
        qty: Math.max(1000, Math.round(held.stkholdqty / 100) * 100),
        ...{ begin: daysLater(today, DAYS.before - at), end: daysLater(today, DAYS.after + at) },
        limit: at % 3 ? 0 : round(exchange.security(held).close * 1.1, 2),
      }));
  }

  row({ sno, orgid, projectid, security, side, qty, begin, end, limit }: TradeTask): TradeRow {
    const today = this.exchange.moment().date;
    const [past, all] = [daysBetween(begin, today), daysBetween(begin, end)];
    return {
      ...{ tasksno: sno, orgid, fundacct: fundAccountOf(this.exchange.account({ projectid }).project) },
      ...{ market: security.market, stkcode: security.code, stkname: security.name, bsdirection: sideOf[side] },
      ...{ tasktradetype: '3', bidtradeqty: round(qty * 0.6, 0), blktradeqty: round(qty * 0.4, 0), tradeqty: qty },
      ...{ begindate: begin, deadline: end, timepercent: Math.min(1, round(div(past, all), 4)), limitprice: limit },
      otherlimit: side === 'sell' ? '任意连续90日内减持不超过总股本的1%' : '',
    };
  }

  /** What was traded for it, the oldest first. */
  matches({ projectid, security, side, begin, end }: TradeTask, from = begin, to = end): readonly TradeRow[] {
    const isMeant = (row: TradeRow) =>
      row['stkcode'] === security.code &&
      row['market'] === security.market &&
      dealOf(String(row['bsflag']))?.side === side;
    const today = this.exchange.moment().date;
    const found = this.records.find('match', { ids: [projectid], begin: from, end: Math.min(to, today), isMeant });
    return found.rows(0, found.count).toReversed();
  }

  progress(task: TradeTask, period: number, from: number, to: number): TradeRow[] {
    const { sno, security, side, qty, projectid } = task;
    return groups(this.matches(task, from, to), period, `${from}-${to}`).map(([stats_range, matches]) => {
      const prices = matches.map(({ matchprice }) => Number(matchprice));
      const [matchqty, amount] = [sum(matches, 'matchqty'), sum(matches, 'matchamt')];
      return {
        ...{ tasksno: sno, market: security.market, stkcode: security.code, tasktradetype: '1', stats_range },
        ...{ bsdirection: sideOf[side], matchqty, tradeqty: qty, totalcapital: CAPITAL },
        ...{ avgprice: div(amount, matchqty), maxprice: Math.max(...prices), minprice: Math.min(...prices) },
        trdfundacct: fundAccountOf(this.exchange.account({ projectid }).project),
      };
    });
  }

  /** What has to be made public: that it begins, and each month how far it has come. */
  disclosures(task: TradeTask, from: number, to: number): TradeRow[] {
    const { sno, security, side, begin, qty } = task;
    const what = side === 'buy' ? '增持' : '减持';
    const months = groups(this.matches(task), periods.month, '').map(([, matches]) => ({
      day: Number(matches.at(-1)!['trddate']),
      ...{ name: '进展公告', text: `本月${what} ${sum(matches, 'matchqty')} 股` },
    }));
    const all = [{ day: begin, name: '计划公告', text: `计划${what} ${qty} 股` }, ...months];
    return all
      .filter(({ day }) => day >= from && day <= to)
      .map(({ day, name, text }) => ({
        ...{ tasksno: sno, stkcode: security.code, stkname: security.name, bsdirection: sideOf[side] },
        ...{ fundacct: fundAccountOf(this.exchange.account(task).project), tasktradetype: '1' },
        ...{ disclosuredate: day, disclosurename: name, information: text },
      }));
  }

  /** The plan has the same for each month. */
  plan(task: TradeTask): TradeRow[] {
    const { qty, begin, end } = task;
    const matches = new Map(groups(this.matches(task), periods.month, ''));
    const months: string[] = [];
    for (let day = begin; day <= end; day = daysLater(day, 1)) {
      const month = String(day).slice(0, 6);
      if (months.at(-1) !== month) months.push(month);
    }
    const planqty = Math.round(qty / months.length);
    let total = 0;
    return months.map((groupname) => {
      const matchqty = sum(matches.get(groupname) ?? [], 'matchqty');
      total = add(total, matchqty);
      return {
        ...{ groupname, planqty, bid_matchqty: matchqty, alg_matchqty: 0, blk_matchqty: 0, matchqty },
        ...{ sum_matchqty: total, tradeqty: qty, planpercent: div(matchqty, planqty), taskpercent: div(total, qty) },
      };
    });
  }
}

const sideOf = { buy: '1', sell: '2' } as const;
const sum = (rows: readonly TradeRow[], field: string) => add(0, ...rows.map((row) => Number(row[field])));

function groups(matches: readonly TradeRow[], period: number, whole: string): [string, TradeRow[]][] {
  const found = new Map<string, TradeRow[]>();
  for (const match of matches) {
    const day = String(match['trddate']);
    const name = period === periods.day ? day : period === periods.month ? day.slice(0, 6) : whole;
    found.set(name, [...(found.get(name) ?? []), match]);
  }
  return [...found];
}

function daysBetween(from: number, to: number): number {
  let days = 0;
  for (let day = from; day < to; day = daysLater(day, 1)) days++;
  return days;
}
