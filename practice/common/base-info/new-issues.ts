import { formatDate } from '../../../base/core/common/date';
import { buildStkid } from '../../../base/core/common/trade/markets';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { stkType_const as kind, marketType } from '../../../base/core/common/vocabulary/codes';
import { companyName } from '../names';
import { newIssues } from '../securities';

// New issues as terminals are told of them: those of today, and those that aren't listed yet.

/** `linkstkid` names what is subscribed to, `linkstk` what it is traded as later. */
export const newIssueRows: readonly TradeRow[] = newIssues.map((one) => {
  const { market, code, name, stktype, close, block, issue } = one;
  const most = String(issue!.most);
  return {
    ...{ market, stkcode: code, stkname: name, stktype, stkblock: block, linkstkid: buildStkid(market, code) },
    ...{ price: close.toFixed(2), lowerprice: close.toFixed(2), maxqty: most, applyqtymax: most },
    linkstk: issue!.listed,
  };
});

/** One that was subscribed to before today. Days are YYYYMMDD. */
export interface Issue {
  market: string;
  code: string;
  name: string;
  stktype: string;
  block: string;
  listed: string;
  price: number;
  unit: number;
  most: number;
  issued: number;
  drawn: number;
  /** The last day to pay for what was allotted. */
  due: number;
}

const before: readonly Omit<Issue, 'issued' | 'drawn' | 'due' | 'block'>[] = [
  {
    ...{ market: marketType.sh, code: '730981', name: '青川股份', stktype: kind.gp, listed: '600981' },
    ...{ price: 12.4, unit: 500, most: 14_000 },
  },
  {
    ...{ market: marketType.sz, code: '301981', name: '远岫智能', stktype: kind.gp, listed: '301981' },
    ...{ price: 31.05, unit: 500, most: 8000 },
  },
  {
    ...{ market: marketType.sh, code: '754981', name: '明溪发债', stktype: kind.zhzq, listed: '' },
    ...{ price: 100, unit: 10, most: 10_000 },
  },
];
const DAY = 24 * 3600 * 1000;

/** They were issued the day before yesterday, and their lots drawn yesterday. */
export function earlierIssues(now: number): Issue[] {
  const day = (distance: number) => Number(formatDate('yyyyMMdd', new Date(now + distance * DAY)));
  return before.map((issue) => ({ ...issue, block: '', issued: day(-2), drawn: day(-1), due: day(1) }));
}

/** Those of the year before, three each four weeks. The newest first. */
export function pastIssues(now: number): Issue[] {
  return Array.from({ length: 12 }, (_, round) => 1 + round).flatMap((round) =>
    earlierIssues(now - round * 28 * DAY).map((issue, index) => {
      const { name } = companyName(5600 + round * before.length + index);
      return { ...issue, code: String(Number(issue.code) - round), name, listed: '' };
    }),
  );
}

/** What can't be traded yet: those of today, and the last ones before. */
function unlistedIssues(now: number): Issue[] {
  const day = (distance: number) => Number(formatDate('yyyyMMdd', new Date(now + distance * DAY)));
  const days = { issued: day(0), drawn: day(1), due: day(3) };
  const today = newIssues.map(({ market, code, name, stktype, block, close: price, unit, issue }) => ({
    ...{ market, code, name, stktype, block, price, unit, ...issue!, ...days },
  }));
  return [...today, ...earlierIssues(now)];
}

/** Of the last year, today included. */
export const issuesOfYear = (now: number): Issue[] => [...unlistedIssues(now), ...pastIssues(now)];

export function unlistedRows(now: number): TradeRow[] {
  return unlistedIssues(now).map(({ market, code, name, stktype, price, issued, most, listed }) => ({
    ...{ market, linkstkid: buildStkid(market, code), stkcode: listed, stkname: name, stktype },
    ...{ lowerprice: price.toFixed(2), applyqtymax: String(most), issuedate: issued },
    ...{ netcirculation: most * 1000, circulation: most * 400 },
  }));
}
