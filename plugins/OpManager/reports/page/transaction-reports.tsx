/*
 * Shows the report of past instructions and ties it to the user and the firm's day. The host made
 * here adds to screenHost the markets chosen last, kept in settings under the user's id. The
 * default range is remembered in begun; followDays hands the old and the new range to
 * goOnWithDays, at mount and then every minute.
 */
import { firmToday, host, User } from '@ob/renderer';
import { dayNumber, goOnWithDays, type ListPage, movedDay, systemClock, textOf, yyyyMMddFormat } from '@ob/trade';
import { pageOf } from '@ob/ui';
import { useEffect } from 'react';
import { PageNumbers } from '../../common/page-numbers';
import { PagedList } from '../../page/paged-list';
import { screenHost } from '../../page/screen-host';
import { type ReportHost, transactionReport } from '../common/transaction-report';

/**
 * A function, so that the user's id is read at each use and not at import.
 */
const settings = () => host.configs.getInstance(`dataQuery_transactionReport_${textOf(User.PB_USERINFO.uid)}`);
const reportHost: ReportHost = {
  ...screenHost,
  markets() {
    const kept = settings().get('market');
    return Array.isArray(kept) ? kept.map(textOf) : [];
  },
  keepMarkets: (markets) => void settings().set('market', markets, true),
};

/** The month until yesterday. */
function lastMonth() {
  const { year, month, day } = yyyyMMddFormat(firmToday());
  const today = new Date(Number(year), Number(month) - 1, Number(day));
  // With 20240315 as the firm's day the range is 20240215 to 20240314.
  const from = (shift: Parameters<typeof movedDay>[1]) => textOf(dayNumber(movedDay(today, shift)));
  return { begin: from({ months: -1 }), end: from({ days: -1 }) };
}

/**
 * Outlives the component. The description and PagedList must share it, as one reads the page that
 * the other sets.
 */
const pages = new PageNumbers();
const LOOK = 60_000;

let begun = lastMonth();

/** Whoever has left the terminal on overnight asks until yesterday, too. */
function followDays({ form }: ListPage): void {
  const fieldsOf = ({ begin, end }: typeof begun) => ({ begin_date: begin, end_date: end });
  const now = lastMonth();
  goOnWithDays(form, fieldsOf(begun), fieldsOf(now));
  begun = now;
}

/** What was instructed on past days, and what came of it. */
export default function TransactionReports() {
  const page = pageOf('TransactionReports', () => transactionReport(reportHost, pages, lastMonth()));
  useEffect(() => {
    followDays(page);
    const looking = systemClock.every(LOOK, () => followDays(page));
    return () => looking.dispose();
  }, [page]);
  return <PagedList {...{ page, pages }} />;
}
