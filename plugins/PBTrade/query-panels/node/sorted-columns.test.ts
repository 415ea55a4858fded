/*
 * Checks that no list offers sorting by a column without an order. The fields of each record are
 * read from the text of the message schema, and the columns from the list descriptions. A sortable
 * column passes if the list's sort handler has a function for it or if its field is among those of
 * the record.
 */
import { readFileSync } from 'node:fs';
import {
  allHoldings,
  gridConfigOf,
  type HoldingsHost,
  type ListDescription,
  messageList,
  schemeHoldings,
} from '@ob/trade';
import { expect, it } from 'vitest';
import { futuresInstructions, futuresMatches, futuresOrders } from '../../futures/common/futures-lists';
import { todayInstructions } from '../../lists/common/today-instructions';
import { type TodayMatchesHost, todayMatches } from '../../lists/common/today-matches';
import { type TodayListHost, todayOrders } from '../../lists/common/today-orders';
import { othersInstructions } from '../../workflow/common/others-instructions';
import { futuresHoldings } from '../common/holdings/futures-holdings';

const pushed = readFileSync('base/schema/node/messages/PushEnvelope.proto', 'utf8');
/** The fields that the firm's records have, and those that are worked out when one comes. */
const storedIn = (message: string) => {
  // Takes the text from the message's opening line to the first brace at the start of a line, and
  // from it the word before each field number: `string kid = 3;` gives `kid`. A message that isn't
  // found gives no fields, so its columns would fail and not pass unnoticed.
  const [, body = ''] = pushed.split(`message ${message} {`);
  const fields = [...body.slice(0, body.indexOf('\n}')).matchAll(/(\w+) = \d+;/g)].map(([, name]) => name);
  return new Set([...fields, 'FN_EX_CURRENT_INSTROPERTYPE', 'FN_EX_INSTRSTATUS', 'FN_EX_SOURCE']);
};

/**
 * Blank answers are enough, since the lists are only described here and never filled.
 */
const host = { account: () => undefined, accounts: () => [], dict: () => '', uid: () => 1, actions: [] };
const records = host as unknown as TodayListHost & TodayMatchesHost & HoldingsHost;
const notices = { ...records, place: '' };

it.each<[record: string, lists: readonly Pick<ListDescription, 'columns' | 'values'>[]]>([
  [
    'InstrPushRecord',
    [todayInstructions(records), futuresInstructions(records), othersInstructions(records, () => 'waiting', 'waiting')],
  ],
  ['OrderPushRecord', [todayOrders(records), futuresOrders(records)]],
  ['MatchPushRecord', [todayMatches(records), futuresMatches(records)]],
  ['HoldingPushRecord', [allHoldings(records), schemeHoldings(records), futuresHoldings(records)]],
  ['PushMessage', [messageList(notices)]],
])('lists of %s offer to sort by a column only where that has an order', (record, lists) => {
  const stored = storedIn(record).add('NOTICE_DATE').add('notice_remark');
  const dead = lists.flatMap((list) => {
    const { sortHandler } = gridConfigOf(list as ListDescription);
    return list.columns
      .filter(({ title, sortable, sortMapping }) => {
        // A column sorts by `sortMapping` where it has one, else by its title. The handler is
        // asked with the same field that is looked up among the stored ones.
        const field = sortMapping || title;
        const own = sortHandler!({ levelLabel: field, levelAsc: true, leafLabel: field, leaftAsc: true });
        return sortable !== false && !own?.levelSortFunc && !stored.has(field);
      })
      .map(({ label }) => label);
  });
  // Comparing labels and not a count makes a failure name the columns.
  expect(dead).toEqual([]);
});
