/*
 * Runs `watchBook` between a hub in memory and a hand-fed source of ordinary quotes, and checks
 * which of the two is told, and when. Each quote is noted as its last price, upper limit and first
 * selling price, and each fault as its text, in one list in the order they come. The clock moves
 * by hand, because the change into and out of the auction is noticed on its beat or when the hub
 * sends something.
 */
import type { CachedQuote } from '@ob/trade';
import { ManualClock } from '@ob/trade';
import { expect, test } from 'vitest';
import { watchBook } from './follow-book';
import { TestLevel2Hub } from './hub.testing';

const stock = { market: '0', stkcode: '000001' };
/**
 * Its price, 9.99, differs from the book's 10.01, so that a test can see whose quote was told.
 */
const ordinary = { ...stock, lastprice: 9.99, maxrisevalue: 11, name: '银行' } as unknown as CachedQuote;
/**
 * Three rounds of microtasks let the promises of the subscription run their callbacks without
 * moving the clock.
 */
const settled = () =>
  new Promise((resolve) => queueMicrotask(() => queueMicrotask(() => queueMicrotask(() => resolve(0)))));

function follow(of = stock, hub = new TestLevel2Hub()) {
  const told: unknown[] = [];
  // Does nothing until the ordinary quotes are watched, which puts the real callback in its place.
  let tellQuote = (_quote: CachedQuote) => {};
  const clock = new ManualClock();
  const auction = { isOn: false };
  const source = { hub, clock, request: () => ({ type: 'order' }) as const, isSilent: () => auction.isOn };
  const watchQuote = watchBook<typeof stock>(source, (_stock, onQuote) => {
    tellQuote = onQuote;
    return { dispose() {} };
  });
  const leave = () => following.dispose();
  const following = watchQuote(
    of,
    ({ lastprice, maxrisevalue, saleprice1 }) => told.push([lastprice, maxrisevalue, saleprice1]),
    (fault) => told.push(fault),
  );
  // Empties the list as it reads it: each expectation sees only what came since the last one.
  const news = () => told.splice(0);
  return { clock, auction, hub, news, leave, tellQuote: (quote: CachedQuote) => tellQuote(quote) };
}

const book = { TradePx: 10_010_000, offerPrice: [10_020_000], offerOrderQty: [30_000] };

test('a book is told in yuan, with the limits that ordinary quotes know; their price never stands in for its own', async () => {
  const { hub, news, tellQuote } = follow();
  await settled();
  tellQuote(ordinary);
  // The ordinary quote is remembered for its limits, but not told.
  expect(news()).toEqual([]);
  hub.book('000001', book);
  expect(news()).toEqual([[10.01, 11, 10.02]]);

  hub.status('000001', 7, '连接断开');
  hub.book('000001', book);
  tellQuote(ordinary);
  expect(news()).toEqual(['连接断开']);
  hub.status('000001', 0);
  // The end of a fault tells nothing by itself; the quote stays old until the next book.
  expect(news()).toEqual([]);
  hub.book('000001', { ...book, TradePx: 10_030_000 });
  expect(news()).toEqual([[10.03, 11, 10.02]]);
});

test('who leaves while the hub waits for its login leaves nothing behind', async () => {
  const hub = new TestLevel2Hub();
  const release = hub.hold();
  // Left before the hub has given an id: the subscription still comes about after `release` and
  // has to be undone then.
  follow(stock, hub).leave();
  release();
  await settled();
  expect(hub.subscribed.size).toBe(0);
});

test('markets without books have their ordinary quotes', () => {
  const { hub, news, tellQuote } = follow({ market: '8', stkcode: '00700' });
  tellQuote(ordinary);
  expect([news(), hub.subscribed.size]).toEqual([[[9.99, 11, undefined]], 0]);
});

test('in the opening auction, of which books say nothing, ordinary quotes count, and then only the next book', async () => {
  const { clock, auction, hub, news, tellQuote } = follow();
  await settled();
  tellQuote(ordinary);
  hub.book('000001', book);
  expect(news()).toEqual([[10.01, 11, 10.02]]);
  auction.isOn = true;
  // One beat is enough to notice the auction, and the remembered 9.99 is told at once.
  clock.advance(1000);
  hub.book('000001', {});
  tellQuote({ ...ordinary, lastprice: 9.98 });
  expect(news()).toEqual([
    [9.99, 11, undefined],
    [9.98, 11, undefined],
  ]);
  auction.isOn = false;
  clock.advance(1000);
  // The price shown is an ordinary one, so waiting is announced rather than letting it pass for
  // the book's.
  expect(news()).toEqual(['等待行情']);
  hub.book('000001', book);
  expect(news()).toEqual([[10.01, 11, 10.02]]);
});
