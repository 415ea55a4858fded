/*
 * Derives bills from the recorded matches at every request and stores none but the corrected ones.
 * all finds the matches, billOf makes a bill of each, and a correction saved under the same number
 * takes its place. The numbers must therefore come out the same each time, or corrections would
 * lose their bills.
 */
import { add } from '../../base/core/common/decimal';
import { buildStkid } from '../../base/core/common/trade/markets';
import { type TradeRow, textOf } from '../../base/core/common/trade/row';
import { daysLater } from './agreements/interest';
import { fundAccountOf } from './base-info/accounts';
import type { DayRecords } from './day-records';
import { dealOf } from './exchange/deals';
import type { Exchange } from './exchange/exchange';

// One bill for each trade of the last weeks, of the first account of each product. Who keeps them may correct them: what was
// traded stays as it was.

const DAYS = 30;
/**
 * The distance between the accounts that are used: those at positions 0, 12, 24 and so on in the
 * exchange's map.
 */
const KINDS = 12;
/** Room for the numbers of one. */
const DAY = 10_000_000;

/** The fields of its kind, by the record that they come and go in. */
export const billParts: Readonly<Record<string, { readonly name: string; readonly fields: readonly string[] }>> = {
  1: { name: 'param_ptjj', fields: ['ordertime', 'matchtime'] },
  2: {
    name: 'param_sfjj',
    fields: [
      ...['algomasterid', 'algoname', 'algobegintime', 'algoendtime'],
      ...['marketimpact', 'impactoptimize', 'rpm', 'progressrate'],
    ],
  },
  3: {
    name: 'param_dzjy',
    fields: [
      ...['ordertime', 'matchtime', 'utterrate', 'premiumrate'],
      ...['rivalname', 'rivalbrokerid', 'rivalbrokderorg'],
    ],
  },
};

export class TradeBills {
  /**
   * By the number of the bill as text, so it doesn't matter whether a caller brings it as a number
   * or as text.
   */
  private readonly corrected = new Map<string, TradeRow>();

  constructor(
    private readonly exchange: Exchange,
    private readonly records: Pick<DayRecords, 'find'>,
  ) {}

  /** The newest first. */
  all(): TradeRow[] {
    const today = this.exchange.moment().date;
    const ids = [...this.exchange.accounts.keys()].filter((_, at) => at % KINDS === 0);
    const isMeant = ({ bsflag }: TradeRow) => dealOf(textOf(bsflag)) !== undefined;
    const found = this.records.find('match', { ids, begin: daysLater(today, -DAYS), end: today, isMeant });
    // The date goes in front of the match number to make it unique across days: match 17 of
    // 20240105 becomes 202401050000017, which a number still holds exactly.
    return found.rows(0, found.count).map((match) => {
      // matches are numbered anew each day
      const bill = billOf(match, Number(match['trddate']) * DAY + Number(match['matchsno']));
      return this.corrected.get(textOf(bill['tradesno'])) ?? bill;
    });
  }

  /**
   * Searches the same weeks as all, so a bill that has dropped out of them is not found, even if
   * it was corrected.
   */
  get(tradesno: unknown): TradeRow | undefined {
    return this.all().find((bill) => textOf(bill['tradesno']) === textOf(tradesno));
  }

  correct(bill: TradeRow, by: number): void {
    const { date, time } = this.exchange.moment();
    // Replaces the bill as a whole later on, so it has to come in complete: a field left out is
    // not filled from the match.
    const saved = { ...bill, modifyoperid: by, modifytime: date * 1_000_000 + time };
    this.corrected.set(textOf(bill['tradesno']), saved);
  }
}

/** With more figures than a list shows, and now and then a code that terminals don't know. */
function billOf(match: TradeRow, tradesno: number): TradeRow {
  const { market, stkcode, stkname, trddate, matchqty, matchprice, matchamt, hs_clearfee, projectid } = match;
  const isSale = dealOf(textOf(match['bsflag']))?.side === 'sell';
  const [fee, amount, price] = [hs_clearfee, matchamt, matchprice].map((value) => Number(value ?? 0)) as [
    ...[number, number, number],
  ];
  // Depends on the last digit of the number and so stays the same for a bill: 3 or 8 gives '3', 1
  // or 6 gives '2', the rest '1'.
  const tradetype = tradesno % 5 === 3 ? '3' : tradesno % 5 === 1 ? '2' : '1';
  const time = Number(match['matchtime']) || 0;
  // Holds the values for all kinds; the end of the result picks those that billParts names for
  // this one.
  const parts: TradeRow = {
    ...{ ordertime: time, matchtime: time, algomasterid: 'A01', algoname: 'TWAP', algobegintime: 93000 },
    ...{ algoendtime: 0, marketimpact: 1.23456, impactoptimize: 0.98765, rpm: 0.51234, progressrate: 0.875 },
    ...{
      utterrate: 0.0000123456,
      premiumrate: -0.03125,
      rivalname: '外部机构',
      rivalbrokerid: '010001',
      rivalbrokderorg: '',
    },
  };
  // The fee lowers what a sale brings and raises what a purchase costs: 10,000 with a fee of 3
  // clears at 9,997 or at 10,003.
  return {
    ...{ tradesno, market, stkcode, stkname, stkid: buildStkid(textOf(market), textOf(stkcode)) },
    ...{ tradedate: Number(trddate), tradesource: tradesno % 7 ? '1' : '9', tradetype, tradeway: '1', moneytype: '0' },
    ...{ orgid: '1001', fundacct: fundAccountOf({ projectid: Number(projectid) }), bsdirection: isSale ? 'S' : 'B' },
    ...{ matchqty: Number(matchqty), matchamt: amount, matchprice: price, tradefee: add(fee || 5, 0.0049), intramt: 0 },
    ...{ clearamt: add(amount, isSale ? -fee : fee), remark: '', direction: 'B', hedgeflag: '0' },
    ...{ maxmatchprice: price, minmatchprice: price, modifyoperid: 0, modifytime: 0 },
    ...Object.fromEntries(billParts[tradetype]!.fields.map((name) => [name, parts[name]])),
  };
}
