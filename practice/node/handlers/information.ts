/*
 * Answers questions about securities: the calendar of what issuers do, lists of ETFs, LOFs and
 * bonds, and suspended shares. The calendar queries come from actionsOf, which checks the period
 * and the accounts, fetches the actions and, when unionacct is 1, spreads them over the accounts
 * that hold the security. For that held looks at present holdings, while paidTo takes past
 * dividends from booked deliveries. The lists filter ready rows with isListed and cut pages
 * themselves.
 */
import { isDay } from '../../../base/core/common/calendar';
import { formatDate } from '../../../base/core/common/date';
import { sub } from '../../../base/core/common/decimal';
import { numberOf, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { ftPositionType, stkType_const } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { etfRows, lofRows } from '../../common/base-info/funds';
import { earlierIssues, pastIssues } from '../../common/base-info/new-issues';
import { bondInfoRow } from '../../common/base-info/securities';
import { isTradedBond } from '../../common/bonds/terms';
import { type ActionKind, type CorporateAction, corporateActions, suspensionRow } from '../../common/corporate-actions';
import { allotmentRows } from '../../common/exchange/subscriptions';
import type { Delivery, DeliveryKind } from '../../common/past-deliveries';
import type { Security } from '../../common/securities';
import { projectIds } from '../../common/seed-projects';
import { type Call, fromPlatform, type Handlers, type Reply, refuse, texts } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';

// What is known of securities: their terms, and what their issuers do.

type UserCall = Call & { session: Session };
/**
 * The page size for LOFs when none is asked for, and the largest one that the bond query accepts.
 */
const MOST_ROWS = 1000;

/** The accounts that are asked about: all of the user's when none is named. Nothing when one is another's. */
function askedIds({ session }: UserCall, projectids: string): number[] | undefined {
  const own = projectIds(session.user.projects);
  const ids = splitList(projectids).map(Number);
  // An empty list passes the check, since every is true of nothing, and is then replaced by all
  // own accounts.
  return ids.every((id) => own.includes(id)) ? (ids.length ? ids : own) : undefined;
}

/**
 * An empty list sets no limit. Otherwise whole entries are compared, not parts of the text: '1,2'
 * lets '1' through but not '12'.
 */
const isListed = (list: string, value: unknown) => !list || list.split(',').includes(textOf(value));

/** One row for each account that holds it, or one for the security alone. */
function held(
  { exchange }: Firm,
  ids: readonly number[] | undefined,
  { holders, row, share }: { holders?: Security; row: TradeRow; share?(qty: number): TradeRow },
): TradeRow[] {
  // Without accounts, or without a security whose holders count, the row goes back once and
  // unchanged.
  if (!ids || !holders) return [row];
  return ids.flatMap((projectid) => {
    const account = exchange.accounts.get(projectid)!;
    // Looks for the long position alone. An account that has no such holding counts as 0 and gets
    // no row.
    const { kid } = account.keysOf(holders, ftPositionType.Long, {});
    const qty = Number(account.holdings.get(kid)?.stkholdqty ?? 0);
    // Where an action brings its own share function, that works out the fields from the quantity;
    // otherwise the quantity itself is told as holdqty.
    return qty > 0 ? [{ ...row, projectid, ...(share ? share(qty) : { holdqty: qty }) }] : [];
  });
}

/**
 * Deliveries of other kinds on the same day are no payout and are skipped.
 */
const payouts = new Set<DeliveryKind>(['dividend', 'preferred', 'bonus']);

/** What accounts got for shares is booked, whatever they hold by now; what is to come is for who holds them now. */
function paidTo(firm: Firm, ids: readonly number[], actions: readonly CorporateAction[]): TradeRow[] {
  const { date } = firm.exchange.moment();
  const days = actions.map(({ row }) => Number(row['paydate']));
  const booked = new Map<string, Delivery[]>();
  // Covers all pay days in one request, but ends before today. The upper bound needn't be a real
  // day: on 20250301 it is 20250300, still above 20250228. With no actions the bounds are Infinity
  // and -Infinity, between which no day lies.
  for (const one of firm.past.deliveries(ids, Math.min(...days), Math.min(date - 1, Math.max(...days)))) {
    if (!payouts.has(one.kind)) continue;
    const key = `${one.security.market}:${one.security.code}:${one.day}`;
    // Several accounts can be paid for the same security on the same day, so each key leads to a
    // list.
    booked.set(key, [...(booked.get(key) ?? []), one]);
  }
  return actions.flatMap((action) => {
    const { row } = action;
    // A pay day of today counts as still to come, matching the upper bound above, so that no
    // action is told from both sources.
    if (Number(row['paydate']) >= date) return held(firm, ids, action);
    const own = booked.get(`${textOf(row['market'])}:${textOf(row['stkcode'])}:${textOf(row['paydate'])}`) ?? [];
    // A security can pay cash and bonus shares on one day under the same key; this keeps bonus
    // deliveries with rows that have a bonusshare and the others with the rest. The holdqty told
    // is left less qty: a delivery of 100 that left 1100 gives 1000.
    return own
      .filter(({ kind }) => (kind === 'bonus') === Boolean(row['bonusshare']))
      .map(({ projectid, left, qty, amount }) => ({
        ...{ ...row, projectid, holdqty: sub(left, qty), dividendamt: amount, dividendqty: qty },
      }));
  });
}

/** By days, market and code; with `unionacct` 1 only what accounts hold. */
function actionsOf(what: ActionKind | 'won'): (call: UserCall, firm: Firm) => Reply {
  return (call, firm) => {
    const { begindate, enddate, market, stkcode, unionacct, projectids } = texts(
      call.params,
      'begindate',
      'enddate',
      'market',
      'stkcode',
      'unionacct',
      'projectids',
    );
    // The days stay text; as both have the same form, comparing them as text follows the calendar.
    if (!isDay(begindate) || !isDay(enddate) || begindate > enddate) return refuse(-1, '日期区间有误');
    // The accounts are checked even when unionacct isn't 1, so naming another's account is refused
    // although the answer wouldn't mention it.
    const ids = askedIds(call, projectids);
    if (!ids) return refuse(-1, '没有查询该账户的权限');
    const now = firm.clock.now();
    // A code also finds rows that are linked to it by linkstkid, not just the security's own.
    const isMeant = (row: TradeRow) =>
      isListed(market, row['market']) && (!stkcode || stkcode === row['stkcode'] || stkcode === row['linkstkid']);
    // Winnings belong to accounts from the start, so unionacct plays no part here. Rows count when
    // something was won and the hitdate lies within the period, both ends included.
    if (what === 'won') {
      const accounts = ids.flatMap((id) => firm.exchange.accounts.get(id) ?? []);
      const issues = [...earlierIssues(now), ...pastIssues(now)];
      const rows = allotmentRows(accounts, now, issues).filter(({ hitdate, hitqty }) => {
        return textOf(hitdate) >= begindate && textOf(hitdate) <= enddate && numberOf(hitqty) > 0;
      });
      return { sets: [rows.filter(isMeant)] };
    }
    const actions = corporateActions(what, { securities: firm.securities, now, from: begindate, to: enddate });
    const wanted = actions.filter(({ row }) => isMeant(row));
    if (unionacct !== '1') return { sets: [wanted.map(({ row }) => row)] };
    // Only dividends go by what was booked; for the other actions present holdings decide, even
    // for days gone by.
    const rows = what === 'dividend' ? paidTo(firm, ids, wanted) : wanted.flatMap((one) => held(firm, ids, one));
    return { sets: [rows] };
  };
}

/**
 * The allotment queries and their payment queries get the same rows, since each pair names the
 * same kind.
 */
export const informationHandlers: Handlers = {
  [PB_LBM.INVESTMENTCALENDAR_NEWSTOCKINFO_QUERY]: actionsOf('newStock'),
  [PB_LBM.INVESTMENTCALENDAR_NEWBONDINFO_QUERY]: actionsOf('newBond'),
  [PB_LBM.INVESTMENTCALENDAR_BONDPUTBACKINFO_QUERY]: actionsOf('putBack'),
  [PB_LBM.INVESTMENTCALENDAR_BONDCONVERTTOSTOCKINFO_QUERY]: actionsOf('conversion'),
  [PB_LBM.INVESTMENTCALENDAR_STOCKALLOTMENTINFO_QUERY]: actionsOf('allotment'),
  [PB_LBM.INVESTMENTCALENDAR_BONDALLOTMENTINFO_QUERY]: actionsOf('bondAllotment'),
  [PB_LBM.INVESTMENTCALENDAR_COVERTIBLEBONDFORCEREDEMPTIONINFO_QUERY]: actionsOf('redemption'),
  [PB_LBM.INVESTMENTCALENDAR_BONDDEFAULTINFO_QUERY]: actionsOf('default'),
  [PB_LBM.INVESTMENTCALENDAR_STOCKALLOTMENTPAYMENTINFO_QUERY]: actionsOf('allotment'),
  [PB_LBM.INVESTMENTCALENDAR_BONDALLOTMENTPAYMENTINFO_QUERY]: actionsOf('bondAllotment'),
  [PB_LBM.INVESTMENTCALENDAR_WINNEWSTOCKORBONDINFO_QUERY]: actionsOf('won'),
  [PB_LBM.QUERYPREFERREDSTOCK_DIVIDEND]: actionsOf('dividend'),

  /** All ETFs, or those that are asked for. */
  [PB_LBM.SECURITIESINFO_ETFFUND_QUERY]({ params }, { securities, clock }) {
    const { market, ofcode, tradestate } = texts(params, 'market', 'ofcode', 'tradestate');
    const rows = etfRows(securities, clock.now()).filter(
      (row) =>
        isListed(market, row['market']) && isListed(tradestate, row['tradestate']) && isListed(ofcode, row['ofcode']),
    );
    return { sets: [rows] };
  },
  /** The same of LOFs, with the terms on which their issuers take orders. The page's record stands behind its rows. */
  [PB_LBM.SECURITIESINFO_ALLFIELDFUND_QUERY]({ params }, { securities }) {
    const { market, stkcode, ofcodestatus } = texts(params, 'market', 'stkcode', 'ofcodestatus');
    // Pages count from 1. With a size of 50, page 2 takes the rows at 50 to 99, and a page past
    // the end is empty while the total still tells how many match.
    const [size, page] = [numberOf(params['page_size']) || MOST_ROWS, numberOf(params['current_page']) || 1];
    const all = lofRows(securities).filter(
      (row) =>
        isListed(market, row['market']) &&
        isListed(stkcode, row['stkcode']) &&
        isListed(ofcodestatus, row['ofcodestatus']),
    );
    const rows = all.slice((page - 1) * size, page * size);
    return { sets: [rows, [{ current_page: page, page_size: size, total: all.length }]] };
  },

  /** Of bonds alone, page by page. */
  [PB_LBM.BOND_INFO_OBOP]({ params }, { securities, clock }) {
    const [size, page] = [numberOf(params['page_size']), numberOf(params['current_page'])];
    if (numberOf(params['querytype']) !== 1) return refuse(-1, 'querytype应为1');
    // Written as a negation so that NaN is refused as well: every comparison with it is false.
    // Unlike the LOF query, this one has no default page.
    if (!(size > 0 && size <= MOST_ROWS && page >= 1)) return refuse(-1, '分页参数有误');
    const { markets, bondtype, stkcode } = texts(params['bond_info_query_condition'], 'markets', 'bondtype', 'stkcode');
    const isMeant = (bond: Security) => isListed(markets, bond.market) && (!stkcode || stkcode === bond.code);
    // Market and code are tested on the security, before rows are made; bondtype can only be
    // tested afterwards, because it is taken from the finished row.
    const all = securities
      .of((one) => isTradedBond(one) && isMeant(one))
      .map((bond) => bondInfoRow(bond, clock.now()))
      .filter((row) => isListed(bondtype, row['bondtype']));
    const record = { current_page: page, page_size: size, total: all.length, total_count: all.length };
    const rows = all.slice((page - 1) * size, page * size);
    // The record comes first here, and the second set is left out when the page has no rows. For
    // LOFs the order is the other way round.
    return { sets: rows.length ? [[record], rows] : [[record]] };
  },

  [PB_LBM.STOCK_SUSPENSION_AND_RESUMPTION_QUERY](call, firm) {
    if (numberOf(call.params['system_id']) !== PB_LBM.VELTA_QRY) return fromPlatform('system_id有误');
    if (call.params['method'] !== 'POST') return fromPlatform('请求方式应为POST');
    const { market, stkcode, unionacct, projectids } = texts(
      call.params['body'],
      'market',
      'stkcode',
      'unionacct',
      'projectids',
    );
    // Undefined means a foreign account, so this has to be tested before the ids are used: held
    // reads undefined as no accounts asked for.
    const ids = askedIds(call, projectids);
    if (!ids) return fromPlatform('没有查询该账户的权限');
    // The day comes from the firm's clock, not from the machine's, so that it agrees with the rest
    // of the practice data.
    const today = formatDate('yyyyMMdd', new Date(firm.clock.now()));
    const suspended = firm.securities.of(
      (one) => one.isSuspended && one.stktype === stkType_const.gp && isListed(market, one.market),
    );
    const rows = suspended
      .filter(({ code }) => !stkcode || code === stkcode)
      .flatMap((share) =>
        held(firm, unionacct === '1' ? ids : undefined, { holders: share, row: suspensionRow(share, today) }),
      );
    return fromPlatform('', rows);
  },
};
