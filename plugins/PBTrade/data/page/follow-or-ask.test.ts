/*
 * Checks when a form without live quotes makes the firm be asked, how questions are joined, and
 * what the form hears. The quote watch is mocked, and its captured callbacks let a test deliver
 * quotes and faults by hand. The first test runs on real timers with live quotes wanted; the
 * second switches both and puts them back at its end.
 */
import { QuoteTable } from '@ob/trade';
import { beforeEach, expect, test, vi } from 'vitest';
import { followOrAsk } from './follow-or-ask';
import { quoteWatch, tradeCacheStore } from './trade-data';
import { tradeRequestService } from './trade-requests';

/**
 * Hoisted because vi.mock factories are moved above the imports. The flag is read at each call, so
 * a test can change it midway.
 */
const settings = vi.hoisted(() => ({ isWatching: true }));
vi.mock('@ob/renderer', () => ({ isWatchingQuotes: () => settings.isWatching }));
vi.mock('./trade-data', () => ({
  quoteWatch: { follow: vi.fn(() => ({ dispose() {} })), has: () => true },
  tradeCacheStore: {},
}));
vi.mock('./trade-requests', () => ({ tradeRequestService: { queryQuote: vi.fn() } }));

const ask = vi.mocked(tradeRequestService.queryQuote);
beforeEach(() => {
  ask.mockReset();
});

function open(stkcode = '000001') {
  const heard: unknown[] = [];
  // Quotes and faults share one list, so their order can be checked too.
  const hear = (told: unknown) => {
    heard.push(told);
  };
  const stock = { market: '0', stkcode };
  const following = followOrAsk(stock, hear, hear);
  // Must be read right after `followOrAsk`, since the next `open` becomes the last call.
  const [, tell, fail] = vi.mocked(quoteWatch.follow).mock.lastCall!;
  return { tell: (lastprice: number) => tell({ ...stock, lastprice }), fail, heard, following };
}

test('a form that has lost its quotes has one that the firm is asked for, and goes on telling that none come', async () => {
  const [off, other, live, left] = [open(), open('000002'), open(), open()];
  ask.mockImplementation(async () => {
    off.tell(10);
    return [];
  });
  const fault = '没有行情';
  off.fail(fault);
  other.fail(fault);
  // The fault is heard again after the quote: a price that was asked for doesn't end the lack of
  // live ones.
  await vi.waitFor(() => expect(off.heard).toEqual([fault, expect.objectContaining({ lastprice: 10 }), fault]));
  off.fail('行情中断');
  live.tell(9);
  live.fail('行情中断');
  const [one, two] = ['000001', '000002'].map((stkcode) => ({ market: '0', stkcode }));
  // One call for two securities, as both faults fell within the 20 ms of gathering. `live` and the
  // second fault of `off` add none, since a quote had already come to them.
  expect(ask.mock.calls).toEqual([[[one, two]]]);
  // another security stands in the form by then
  left.fail('没有行情');
  // The question is already waiting and is still sent, but its answer no longer repeats the fault
  // to a form that has left.
  left.following.dispose();
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2));
  expect(left.heard).toEqual(['没有行情']);
});

test('who wants no live quotes has prices of this moment for as long as he looks, all by one question, also where nothing is traded', async () => {
  const quotes = new QuoteTable({ onChange() {}, hongKongTimeout: () => 0 });
  Object.assign(tradeCacheStore, { quotes });
  settings.isWatching = false;
  // Before `open`, so that the gathering and renewal timers are fake ones.
  vi.useFakeTimers();
  const quote = { market: '0', stkcode: '000001', lastprice: 10, time: 20270104113000000 };
  ask.mockImplementation(async () => {
    quotes.update('0', '000001', quote);
    return [quote];
  });
  const { fail, following } = open();
  const other = open('000002');
  const isOld = () => quotes.get('0', '000001')?.isOld;
  fail('行情订阅已关闭');
  other.fail('行情订阅已关闭');
  await vi.advanceTimersByTimeAsync(100);
  expect(isOld()).toBe(false);
  quotes.markOld('0', '000001');
  // The first question goes out at 20 ms, renewal is due at about 25,020 and its question at about
  // 25,040, within the 25,100 passed by now. Both forms share it, hence 2 calls.
  await vi.advanceTimersByTimeAsync(25_000);
  expect([isOld(), ask.mock.calls.length]).toEqual([false, 2]);
  following.dispose();
  other.following.dispose();
  // Long enough for two more renewals, had disposing not cancelled them.
  await vi.advanceTimersByTimeAsync(60_000);
  vi.useRealTimers();
  settings.isWatching = true;
  expect(ask).toHaveBeenCalledTimes(2);
});
