/*
 * Lists confirmations of fund orders and trades for the accounts a user may see. Both handlers
 * pass their account ids through asked, which checks the rights and picks the deliveries, and they
 * differ in which day of a delivery counts: the order day or the delivery's own day. The order
 * query filters by direction and cuts pages; the match query returns all rows at once. A text from
 * asked is a refusal, and a list is the result.
 */
import { numberOf, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { marketType } from '../../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { fundAccountOf } from '../../common/base-info/accounts';
import { isOfFund, matchConfirmation, orderConfirmation, orderDay } from '../../common/confirmations';
import type { Delivery } from '../../common/past-deliveries';
import { projectIds } from '../../common/seed-projects';
import { type Call, type Handlers, refuse } from '../calls';
import type { Firm } from '../firm';
import type { Session } from '../logins';
import { letter } from './trade';

/** Deliveries of funds that were asked for, or why there are none. */
function asked(
  { session }: Call & { session: Session },
  firm: Firm,
  ids: readonly number[],
  days: TradeRow,
  dayOf: (one: Delivery) => number,
) {
  if (!ids.length) return 'accounts不能为空';
  const own = new Set(projectIds(session.user.projects));
  // One foreign account refuses the whole request. An id that is not a number becomes NaN and is
  // refused here too.
  if (!ids.every((id) => own.has(id))) return '没有查询该账户的权限';
  const today = firm.exchange.moment().date;
  // A missing date means today, so a request without dates covers the current day alone.
  const [begin, end] = [numberOf(days['begin_date']) || today, numberOf(days['end_date']) || today];
  // Only the upper bound and the fund are tested here. The search below runs on until today: an
  // order placed on the 3rd and delivered on the 5th is still found when the 3rd is asked for.
  const isMeant = (one: Delivery) =>
    isOfFund(one) && dayOf(one) <= end && (!days['stkcode'] || days['stkcode'] === one.security.code);
  // what was ordered on a day is delivered later
  return firm.past.deliveries(ids, begin, today).filter((one) => isMeant(one) && dayOf(one) >= begin);
}

export const confirmationHandlers: Handlers = {
  /** By page: those that have a confirmation, or without an `instrtype` all orders. */
  [PB_LBM.DETAILINFO_FUND_ORDER_OBOP_QRD](call, firm) {
    const conditions: TradeRow = Object(call.params['conditions']);
    const ids = splitList(call.params['accounts']).map(Number);
    // Runs before the branch on instrtype, so the rights are checked even when the day records
    // answer and found goes unused.
    const found = asked(call, firm, ids, conditions, orderDay);
    if (typeof found === 'string') return refuse(-1, found);
    const [size, page] = [numberOf(conditions['page_size']), numberOf(conditions['current_page'])];
    // The negation also catches NaN. Pages count from 1; page 0 would give a negative start.
    if (!(size > 0 && page > 0)) return refuse(-1, 'page_size和current_page有误');
    const directions = splitList(conditions['bsflag']);
    if (!letter(call.params['instrtype'])) {
      const today = firm.exchange.moment().date;
      const { count, rows } = firm.dayRecords.find('order', {
        ...{ ids, begin: numberOf(conditions['begin_date']) || today, end: numberOf(conditions['end_date']) || today },
        isMeant: ({ market, stkcode, bsflag }) =>
          market === marketType.CW &&
          (!conditions['stkcode'] || conditions['stkcode'] === stkcode) &&
          (!directions.length || directions.includes(textOf(bsflag))),
      });
      // Page 2 with size 20 takes rows 20 up to, but not including, 40. The count covers all
      // pages.
      return { sets: [rows((page - 1) * size, page * size), [{ total_count: count, current_page: page }]] };
    }
    // Rows are numbered before the direction filter, so a row keeps its number whichever direction
    // is asked for: if the second of three is dropped, 1 and 3 remain.
    const rows = found
      .map((one, at) => orderConfirmation(one, at + 1))
      .filter(({ bsflag }) => !directions.length || directions.includes(textOf(bsflag)));
    return { sets: [rows.slice((page - 1) * size, page * size), [{ total_count: rows.length, current_page: page }]] };
  },

  /** All at once, by the numbers that the counters know accounts by. */
  [PB_LBM.MATCH_HISTORY_QUERY](call, firm) {
    const numbers = new Set(splitList(call.params['accounts']));
    // Account numbers that no account has simply fall away. If none is left, asked answers as if
    // no accounts had been given.
    const accounts = [...firm.exchange.accounts.values()].filter(({ project }) => numbers.has(fundAccountOf(project)));
    const found = asked(
      call,
      firm,
      accounts.map(({ project }) => project.projectid),
      call.params,
      ({ day }) => day,
    );
    if (typeof found === 'string') return refuse(-1, found);
    return { sets: [found.map((one, at) => matchConfirmation(one, at + 1)), [{ total_count: found.length }]] };
  },
};
