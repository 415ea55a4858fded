/*
 * Feeds hand-made orders, matches and notices to `matchedOrders` and checks the rows that come
 * out, through its listener and through `all()`. The map, the arrays and `records` are shared and
 * never emptied, so the second test builds on what the first has left and must run after it.
 */
import { Emitter, PBDicts as F, PB_MSG, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { matchedOrders } from './matched-orders';

const { INSTR } = PB_MSG.NOTICE_SUB_TYPE;
const orders = new Map<string, TradeRow>();
const matches: TradeRow[] = [];
const [orderChanges, matchChanges, noticeChanges] = [0, 1, 2].map(() => new Emitter<Iterable<TradeRow>>());
const notices: TradeRow[] = [];
const records = matchedOrders({
  orders: { all: () => orders.values(), onChange: orderChanges!.event },
  matches: { all: () => matches, onChange: matchChanges!.event },
  notices: { all: () => notices, onChange: noticeChanges!.event },
  belongs: (order) => order[F.FN_KID] !== 'other',
  order: (kid) => orders.get(kid),
  matchesOf: (instrkid) => matches.filter((row) => row[F.FN_INSTRKID] === instrkid),
  nameOf: () => '某证券',
  isTold: (instrsno) => instrsno === 7,
});

const match = (orderkid: string, time: number, kind = '0', day = 20261231) => ({
  ...{ [F.FN_TRDDATE]: day },
  ...{ [F.FN_ORDERKID]: orderkid, [F.FN_INSTRKID]: 'i', [F.FN_MATCHTIME]: time, [F.FN_MATCHTYPE]: kind },
});
const told = ({
  [F.FN_KID]: kid,
  [F.FN_MATCHTYPE]: kind,
  [F.FN_MATCHPRICE]: price,
  [F.FN_MATCHTIME]: time,
}: TradeRow) => [...[kid, kind, price, time]];

test('an order has one row, with its latest match and what it cost on average, whichever of them comes first', () => {
  const rows: unknown[][] = [];
  records.onChange((changed) => rows.push(...[...changed].map(told)));
  matches.push(match('1', 93005), match('1', 93010));
  matchChanges!.fire(matches);
  // `rowOf` finds no order '1' yet, so the listener gets an empty list.
  expect(rows).toEqual([]);
  const order = { [F.FN_KID]: '1', [F.FN_INSTRKID]: 'i', [F.FN_MATCHQTY]: 300, [F.FN_MATCHAMT]: 3015 };
  orders.set('1', order);
  orderChanges!.fire([order]);
  // 3015 / 300 gives 10.05, and the later of the two matches gives the time.
  expect(rows).toEqual([['1', '0', 10.05, 93010]]);
  // With a quantity of 0 the price stays 0 instead of being divided, and the type is that of its
  // first match.
  orders.set('2', { [F.FN_KID]: '2', [F.FN_INSTRKID]: 'i', [F.FN_MATCHQTY]: 0 });
  orders.set('other', { ...order, [F.FN_KID]: 'other' });
  // Time 100 wins over 235959 because its date is a day later.
  matches.push(match('2', 235959, '1'), match('2', 100, '1', 20270101), match('other', 93100));
  expect([...records.all()].map(told)).toEqual([
    ['1', '0', 10.05, 93010],
    ['2', '1', 0, 100],
  ]);
});

test('what the firm refused stands among them, and no other message', () => {
  // `refusalOf` cuts the date after eight digits; 093005 becomes the number 93005.
  const refused = { [F.FN_NOTICE_SUB_TYPE]: INSTR, [F.FN_BUSI_SOURCE]: 't0TradeError', NOTICE_DATE: '20261231093005' };
  notices.push({ ...refused, [F.FN_KID]: 'a' }, { ...refused, [F.FN_KID]: 'b', [F.FN_BUSI_SOURCE]: '' });
  notices.push({ ...refused, [F.FN_KID]: 'c', [F.FN_INSTRSNO]: 7 });
  expect([...records.all()].map(told)[0]).toEqual(['refused_a', '2', 0, 93005]);
  // Notice 'a' and the orders '1' and '2' from before.
  expect([...records.all()]).toHaveLength(3);
});
