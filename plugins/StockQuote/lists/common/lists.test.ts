/*
 * Checks the quote lists from the pure helpers up to whole lists behind a Dataset. The helpers are
 * tested first: row steps, cell texts, colours and remembered sorting. The later tests join a
 * source, a Dataset and a drawn list, with a manual clock and a fake watch in place of time and
 * the quote service. Steps flow from the Dataset into the drawn list, whose short text of numbers
 * and codes is what gets compared. Delayed work happens when a test advances the clock, so the
 * order of advances and expectations matters.
 */
import { ManualClock, type QuoteRecord, toDisposable } from '@ob/trade';
import { beforeEach, expect, it } from 'vitest';
import { Dataset } from './dataset';
import type { ListedStock, WatchQuote } from './followed-quotes';
import { GridConstants } from './heads';
import { ListedRows } from './listed-rows';
import { cellText, formatter, getColor, getKey, type QuoteRow } from './quote-rows';
import { type AskRanking, RankedRows, type RankQuery } from './ranked-rows';
import { applySteps, DiffType, type DrawnRows, placesBetween, valuesBetween } from './row-steps';
import { rememberedSort, rememberSort } from './sort-memory';

/**
 * The text has two decimals unless one is given, so value(10.5) reads 10.50.
 */
const value = (number: number, display = number.toFixed(2)) => ({ display, value: number, origin: number });
const row = (code: string, more: object = {}): QuoteRow => ({ market: 'sh', code, name: code, ...more });

/** Rows as they would be drawn: their keys with the numbers before them. */
function drawn() {
  const list: { key: string; number: number; row: QuoteRow }[] = [];
  // Gives -1 for no key or an unknown one, so that at(behind) + 1 becomes 0 and the row lands on
  // top.
  const at = (key: string | undefined) => list.findIndex((one) => one.key === key);
  const rows: DrawnRows = {
    has: (key) => at(key) >= 0,
    add: (one, position, behind) =>
      void list.splice(at(behind) + 1, 0, { key: getKey(one), number: position + 1, row: one }),
    place(key, position, behind) {
      // Taken out first, because the place behind the anchor has to be counted in the list without
      // the moved row.
      const [moved] = list.splice(at(key), 1);
      list.splice(at(behind) + 1, 0, { ...moved!, number: position + 1 });
    },
    number(key, position) {
      list[at(key)]!.number = position + 1;
    },
    update(one) {
      list[at(getKey(one))]!.row = one;
    },
    remove: (key) => void list.splice(at(key), 1),
  };
  // Number and code run together: the row sh:a in first place reads 1a, and code 4000 in place
  // 4001 reads 40014000.
  return { rows, told: () => list.map(({ key, number }) => `${number}${key.replace('sh:', '')}`).join(' '), list };
}

// Eight texts at two offsets make 16 lists, and each is turned into each, itself included. From
// abcd to dabc at the same offset, d is a MOVE to the top, and a, b and c then stand right and
// need just a new number.
it('comes from any rows to any others by steps, of which some count on', () => {
  const letters = (text: string) => [...text].map((code) => row(code));
  const lists = ['', 'abcd', 'dabc', 'bcda', 'dcba', 'xbyd', 'abcdef', 'fe'].flatMap((text) =>
    [0, 3].map((offset) => ({ offset, rows: letters(text) })),
  );
  for (const before of lists) {
    for (const after of lists) {
      const { rows, told } = drawn();
      // Starting from nothing, every row is an ADD, which draws the first list before the steps
      // under test are applied.
      applySteps(rows, { offset: before.offset, ops: placesBetween({ offset: 0, rows: [] }, before) });
      applySteps(rows, { offset: after.offset, ops: placesBetween(before, after) });
      expect(told()).toBe(after.rows.map(({ code }, at) => `${after.offset + at + 1}${code}`).join(' '));
    }
  }
});

it('takes no step for a row that is not drawn: neither does what follows count on from it', () => {
  const { rows, told } = drawn();
  const { ADD, REMOVE, MOVE, UPDATEIDX } = DiffType;
  applySteps(rows, { offset: 0, ops: ['a', 'b'].map((code) => ({ type: ADD, data: row(code) })) });
  const steps = [REMOVE, MOVE].map((type) => ({ type, data: row('gone') }));
  // The two steps for the missing row leave the position at 4, so a becomes number 5 and c is
  // added behind it as 6. No step names b, which keeps its 2.
  applySteps(rows, { offset: 4, ops: [...steps, { type: UPDATEIDX, data: row('a') }, { type: ADD, data: row('c') }] });
  expect(told()).toBe('5a 6c 2b');
});

it('writes again only what has other values', () => {
  const [a, b] = [row('a'), row('b')];
  // Values are compared by object, not by content: b is the same object and needs nothing, while
  // the new a is written again although it looks alike. The unknown c gets NOOP, since bringing in
  // new rows is left to placesBetween.
  const types = valuesBetween({ offset: 0, rows: [a, b] }, { offset: 0, rows: [b, row('a'), row('c')] });
  expect(types.map(({ type }) => type)).toEqual([DiffType.NOOP, DiffType.UPDATE, DiffType.NOOP]);
});

it('names a row by its own name, or by its market and code', () => {
  // A name in _idx wins even where a code is present.
  expect([getKey({ market: 'sz', code: '000001' }), getKey({ _idx: 7, code: '1' })]).toEqual(['sz:000001', '7']);
});

it.each([
  ['a value by its text', { now: value(10.5) }, { now: '10.50' }],
  ['a value without a text', { now: { display: '', value: 3 }, high: {} }, { now: '3', high: '--' }],
  [
    'no figures of the day of what is suspended',
    { stop: 1, now: value(10), volume: value(1), risepercent: value(0), handover: value(1), closeprice: value(9) },
    { now: '--', volume: '--', risepercent: '停牌', handover: '--', closeprice: '9.00', amplitude: '--' },
  ],
  [
    'none before the opening',
    { marketstatus: 2, openprice: value(0, '--'), volume: value(5), handover: value(1), now: value(10) },
    { openprice: '0', volume: '0', handover: '0.00%', amplitude: '--', now: '10.00' },
  ],
])('shows %s', (_what, record, texts) => {
  const shown = formatter(record);
  // Compares just the fields that a case names, so the amplitude absent from the suspended record
  // still has to read as dashes.
  expect(Object.fromEntries(Object.keys(texts).map((field) => [field, cellText(shown[field])]))).toEqual(texts);
});

it('colours what has risen, and a price by the close before', () => {
  const quote = { closeprice: value(10), now: value(9), high: value(11), low: value(10), rise: value(-1) };
  // Against a close of 10, now at 9 is negative, high at 11 positive, and low at 10 has no colour.
  // The rise counts by its own sign, and volume has no colour rule.
  const colours = ['now', 'high', 'low', 'rise', 'volume'].map((field) => getColor(field, quote));
  expect(colours).toEqual(['negative', 'positive', '', 'negative', '']);
  // Without a close there is nothing to compare a price with, so it stays uncoloured.
  expect(getColor('now', { now: value(9) })).toBe('');
});

it('has the columns of both lists, and the order in which the user left them', () => {
  const { QUOTE_HEADS, QUOTE_NOSORT_HEADS, IPO_MONITOR_HEADS } = GridConstants;
  expect([QUOTE_HEADS.length, IPO_MONITOR_HEADS.length]).toEqual([21, 15]);
  expect(QUOTE_NOSORT_HEADS.some(({ sort }) => sort !== undefined)).toBe(false);
  expect([...QUOTE_HEADS, ...IPO_MONITOR_HEADS].every(({ label, title }) => label !== title)).toBe(true);
  rememberSort('QuoteList', 'sect', 2, true);
  expect([rememberedSort('QuoteList', 'sect'), rememberedSort('QuoteList', 'sh')]).toEqual([
    { key: 2, asc: true },
    undefined,
  ]);
  // Remembering no sort key forgets the order that was kept for this list.
  rememberSort('QuoteList', 'sect', undefined, false);
  expect(rememberedSort('QuoteList', 'sect')).toBeUndefined();
});

let clock: ManualClock;
/** Those whose quotes somebody follows. */
let followed: Map<string, (quote: QuoteRecord) => void>;
/**
 * Keyed by code alone, so a test must not use one code in two markets. Disposing takes the code
 * out, which lets the size of the map tell how many are followed.
 */
const watch: WatchQuote = ({ code }, onQuote) => {
  followed.set(code, onQuote);
  return toDisposable(() => followed.delete(code));
};
/**
 * Throws when nobody follows the code, so a test has to bring it into the followed set first. The
 * default time 2 is later than the 1 that the ranking test gives its rows.
 */
const quote = (code: string, rise: number, more: object = {}) =>
  followed.get(code)!(row(code, { risepercent: value(rise), time: '2', ...more }) as unknown as QuoteRecord);

// The watch above reads the variable at each call, so a new map here cuts every test off from the
// codes of the one before.
beforeEach(() => {
  clock = new ManualClock(1_000_000);
  followed = new Map();
});

function shownBy(dataset: Dataset) {
  const shown = drawn();
  // Steps build on one another, so this has to listen before the first frame is set.
  dataset.onDiff((diff) => applySteps(shown.rows, diff));
  return shown;
}

it('follows the quotes of the listed securities in sight, and all of them once they are sorted', () => {
  const stocks = [...'abcdef'].map((code): ListedStock => ({ market: 'sh', code, name: code }));
  const moves: unknown[] = [];
  const source = new ListedRows({ clock, watch, onMove: ({ code }, to) => moves.push([code, to]) });
  const dataset = new Dataset(source);
  const shown = shownBy(dataset);
  source.setStocks(stocks);
  dataset.setFrame(0, 3);
  expect([shown.told(), [...followed.keys()].join('')]).toEqual(['1a 2b 3c', 'abc']);
  dataset.setFrame(2, 3);
  clock.advance(1000);
  expect([shown.told(), [...followed.keys()].join('')]).toEqual(['3c 4d 5e', 'cde']);

  // With c taken out and put at 4 the list is abdecf, and the window from place 2 shows d, e and
  // c.
  dataset.reorder(row('c'), 2, 4);
  expect(shown.told()).toBe('3d 4e 5c');
  // The rows stay as the reorder left them, and over both calls the host hears of the move exactly
  // once.
  dataset.commitReorder(row('c'), 2, 4);
  expect([shown.told(), moves]).toEqual(['3d 4e 5c', [['c', 4]]]);

  dataset.setFrame(0, 3);
  dataset.config({ sortKey: 1, asc: false });
  clock.advance(1000);
  expect(followed.size).toBe(6);
  for (const [code, rise] of [
    ['e', 1],
    ['c', 3],
    ['f', -1],
    ['a', 2],
  ] as const)
    quote(code, rise);
  // Its 9 would lead the falling order, but a suspended security has no figure, so b goes to the
  // end together with d, which never got a quote.
  quote('b', 9, { stop: 1 });
  clock.advance(1000);
  expect(shown.told()).toBe('1c 2a 3e');
  // No time has to pass here: a new wish is told at once, whereas quotes wait for the next pass.
  dataset.config({ sortKey: 1, asc: true });
  // what has no figure is no smallest one
  expect(shown.told()).toBe('1f 2e 3a');
  // nobody sees it
  dataset.setFrame(0, 0);
  clock.advance(1000);
  expect(followed.size).toBe(0);
  dataset.setFrame(0, 3);
  clock.advance(1000);
  // No quote has come since all were let go. The order returns because figures stay on the entries
  // and the sort key is still the same.
  expect([shown.told(), followed.size]).toEqual(['1f 2e 3a', 6]);
  dataset.destroy();
  expect(followed.size).toBe(0);
});

it('shows no price of a security that alone has none any more, once the others have theirs again', () => {
  const faults = new Map<string, (reason: string) => void>();
  const source = new ListedRows({
    clock,
    watch(stock, onQuote, onFault) {
      faults.set(stock.code, onFault);
      // Handing on to the common watch keeps the quote helper working, while the map lets the test
      // raise a fault for each code.
      return watch(stock, onQuote, onFault);
    },
  });
  const dataset = new Dataset(source);
  const shown = shownBy(dataset);
  const priceOf = (at: number) => shown.list[at]!.row['risepercent'];
  source.setStocks([...'ab'].map((code): ListedStock => ({ market: 'sh', code, name: code })));
  dataset.setFrame(0, 2);
  for (const code of 'ab') quote(code, 1);
  for (const fail of faults.values()) fail('行情中断');
  clock.advance(60_000);
  // A fault that hits all of them leaves the last prices standing, even a minute later.
  expect([priceOf(0), priceOf(1)]).toEqual([value(1), value(1)]);
  quote('a', 2);
  clock.advance(6000);
  // After a has a quote again, b alone is without one, and its row goes back to the bare one.
  expect([priceOf(0), priceOf(1)]).toEqual([value(2), undefined]);
});

it('pages through a ranking: only the last question counts, and rows in sight are in the order of what they show', () => {
  const asked: { query: RankQuery; answer: Parameters<AskRanking>[1]; isOpen: boolean }[] = [];
  const ask: AskRanking = (query, answer) => {
    // The flag shows whether a question is still being asked; disposing it turns the flag off.
    const one = { query, answer, isOpen: true };
    asked.push(one);
    return toDisposable(() => (one.isOpen = false));
  };
  const dataset = new Dataset(new RankedRows({ clock, watch, ask }, 990_001));
  const shown = shownBy(dataset);
  const lengths: number[] = [];
  dataset.onLength((total) => lengths.push(total));
  const answer = () => {
    // Answers the latest question still open. Codes equal places, and the figures fall from 5000,
    // so the rows already come in descending order.
    const { query, answer: tell } = asked.findLast(({ isOpen }) => isOpen)!;
    const rows = Array.from({ length: query.limit }, (_, at) =>
      row(`${query.offset + at}`, { risepercent: value(5000 - query.offset - at), time: '1' }),
    );
    tell({ rows, total: 5000 });
  };
  dataset.config({ sortKey: 1, asc: false });
  dataset.setFrame(0, 3);
  answer();
  expect([shown.told(), lengths]).toEqual(['10 21 32', [5000]]);
  // through the whole market with the scrollbar
  for (const offset of [1000, 2000, 4000]) dataset.setFrame(offset, 3);
  // Nothing has been asked for these places yet, so their keys carry a question mark until the
  // page arrives.
  expect(shown.told()).toBe('4001?4000 4002?4001 4003?4002');
  clock.advance(100);
  // Each new frame puts off the request planned by the one before, so 1000 and 2000 are never
  // asked for. The last one starts a screen of 3 above 4000, at 3997, and closes the first
  // question.
  expect(asked.map(({ query, isOpen }) => [query.offset, query.sortType, isOpen])).toEqual([
    [0, 'SD_DESCENDING', false],
    [3997, 'SD_DESCENDING', true],
  ]);
  answer();
  expect(shown.told()).toBe('40014000 40024001 40034002');
  clock.advance(1000);
  quote('4002', 9999);
  // older than what the ranking said
  quote('4000', 1, { time: '0' });
  clock.advance(1000);
  // Code 4002 leads with 9999. The late quote for 4000 has time 0 against the page's 1, so its
  // page figure of 1000 stands, ahead of 999 for 4001; taking the quote's 1 would have put it
  // last.
  expect(shown.told()).toBe('40014002 40024000 40034001');
  dataset.setFrame(4000, 0);
  clock.advance(1000);
  expect([asked.some(({ isOpen }) => isOpen), followed.size]).toEqual([false, 0]);
  // An empty frame drops the query, so coming back to the same place asks anew, once the short
  // rest is over.
  dataset.setFrame(4000, 3);
  clock.advance(100);
  expect(asked.at(-1)).toMatchObject({ isOpen: true, query: { offset: 3997 } });
  dataset.destroy();
  expect(asked.some(({ isOpen }) => isOpen)).toBe(false);
});
