/*
 * Compares the rows in a window's cache with the rows the practice exchange holds for the same
 * accounts. It walks the exchange's rows, so one that the cache lacks shows up as a difference;
 * surplus rows in the cache are found afterwards by counting. The result is an empty object when
 * both agree, so a test can poll it until that is so.
 */
import type { TradeRow } from '@ob/trade';
import type { Topic } from '../../../../practice/common/exchange/rows';
import type { Practice } from '../../../../practice/node/practice';
import type { TradeCacheStore } from '../common/trade-cache-store';

const money = ['t1insassetavl', 't1trdassetavl', 'ext_currentbal', 'ext_frozen_balance', 'fee', 'td_profit'];
const held = ['stkholdqty', 't0stkavl', 'costprice', 'buyqty', 'buybal', 'instrfrozen_qty', 'orderfrozen_qty'];
/**
 * The keys are also the list of topics the exchange is asked for, so a topic added here is both
 * fetched and compared.
 */
const fields: Partial<Record<Topic, string[]>> = {
  instr: ['instrsno', 'instrqty', 'orderqty', 'matchqty', 'matchamt', 'instrstkstatus', 'instrfrozen_bal'],
  order: ['ordersno', 'orderqty', 'matchqty', 'cancelqty', 'orderstatus', 'orderfrozen_bal'],
  match: ['matchsno', 'matchqty', 'matchprice', 'clearamt'],
  stkhold: held,
  asset: money,
  'credit.cash.private': ['enable_qty', 'marginrate'],
  'credit.contract': ['unrepaid_contract_qty', 'total_unrepaid_contract_amt', 'contract_status', 'end_date'],
};
/** Where the cache keeps those that it calls otherwise. */
const kinds: Readonly<Record<string, string>> = { 'credit.cash.private': 'privateStk', 'credit.contract': 'contract' };

/** What differs between a window's records and the firm's of these accounts, by kind: nothing when all is right. */
export function differences(
  practice: Pick<Practice, 'exchange'>,
  cache: TradeCacheStore,
  own: readonly number[],
): Record<string, unknown> {
  const books = practice.exchange.records(new Set(own), Object.keys(fields) as Topic[]);
  const found: Record<string, unknown[]> = {};
  const counts: Record<string, number> = {};
  const mine = (topic: string, row: TradeRow) =>
    topic === 'asset'
      ? cache.getFundProjectComb(row['projectid'])
      : cache.records((kinds[topic] ?? topic) as 'instr').get(String(row['kid']));
  for (const { topic, row } of books) {
    counts[topic] = (counts[topic] ?? 0) + 1;
    const known = mine(topic, row);
    // Compared as text: 100 equals '100' but not '100.00'. For a row that the cache lacks, the
    // left side is 'undefined', and `is` below stays undefined.
    const wrong = fields[topic]!.filter((field) => String(known?.[field]) !== String(row[field]));
    if (!wrong.length) continue;
    const difference = { kid: row['kid'], wrong, is: known && wrong.map((field) => known[field]) };
    found[topic] = [...(found[topic] ?? []), difference];
  }
  const isMeant = ({ projectid }: TradeRow) => own.includes(Number(projectid));
  // With 4 cached orders against 3 in the books, 'order count' holds [1] and is returned as [1,
  // 1]: one entry, whose value is the surplus.
  for (const topic of ['instr', 'order', 'match', 'stkhold'] as const) {
    const more = [...cache.records(topic).values()].filter(isMeant).length - (counts[topic] ?? 0);
    if (more) found[`${topic} count`] = [more];
  }
  return Object.fromEntries(Object.entries(found).map(([topic, list]) => [topic, [list.length, list[0]]]));
}
