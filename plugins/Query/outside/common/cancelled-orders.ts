import { atpLooks, PBDicts as F, gridConfigOf, type RowHost } from '@ob/trade';
import { htsLooks } from './hts-day';
import type { OutsideCounter } from './outside-counters';

/** What tells one order from another comes first. */
const fields: readonly string[] = [
  ...[F.FN_ORDERLOCALID, F.FN_ORDERTIME_S, F.FN_FUNDNAME_PROJECTNAME, F.FN_STKCODE, F.FN_STKNAME, F.FN_BSFLAG_S],
  ...[F.FN_ORDERPRICE, F.FN_ORDERQTY, F.FN_MATCHQTY, F.FN_ORDERSTATUS_S],
];

/** Orders that are about to be taken back, as their list shows them. */
export function confirmedOrders(counter: OutsideCounter, host: RowHost) {
  const looks = counter === 'ATP' ? atpLooks('orders', host) : htsLooks('orders', host);
  const columns = fields.flatMap((field) => looks.columns.find(({ title }) => title === field) ?? []);
  return { columns, grid: gridConfigOf({ ...looks, columns }) };
}
