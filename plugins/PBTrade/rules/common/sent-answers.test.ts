/*
 * Checks what is told of requests whose outcome is unknown at first and is heard late, if at all.
 * A test notes outcomes under a key, reads what is told, settles a promise and reads again. Late
 * news arrives through promise callbacks, so the tests wait before they look. Reading a doubt
 * changes state as well, so the order of notes and questions is part of each case.
 */
import type { RowOutcome } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { SentAnswers } from './sent-answers';

/**
 * An unknown outcome, and the function that settles its `later`. The promise's executor runs at
 * once, so `tell` is the real resolver before anybody can call it.
 */
function lost(): [RowOutcome, (state: 'done' | 'refused') => void] {
  let tell = (_: RowOutcome) => {};
  const later = new Promise<RowOutcome>((resolve) => (tell = resolve));
  return [{ row: {}, state: 'unknown', reason: '', later }, (state) => tell({ row: {}, state, reason: '' })];
}

/**
 * Asking marks what is unknown as asked, so a later note under the key counts as its repetition.
 * With one key, `String` gives the text of `about` unchanged.
 */
const doubtIn = (sent: SentAnswers, key: string) => sent.doubtAbout([key], String, String);

test('who answers again what he has read to be unknown is told, also when it has turned out to be there by then', async () => {
  const sent = new SentAnswers();
  const told = () => [sent.about('a'), doubtIn(sent, 'a').text];
  sent.note('a', '接受', { row: {}, state: 'refused', reason: '可用不足' });
  expect(told()).toEqual(['', '']);
  const [first, tellFirst] = lost();
  sent.note('a', '接受', first);
  expect(told()).toEqual(['接受，结果未知', '接受，结果未知']);
  tellFirst('done');
  await vi.waitFor(() => expect(told()).toEqual(['接受', '接受']));
  // what was refused later leaves what was there before
  const [second, tellSecond] = lost();
  sent.note('a', '拒绝', second);
  expect(sent.about('a')).toBe('拒绝，结果未知');
  tellSecond('refused');
  await vi.waitFor(() => expect(told()).toEqual(['接受', '接受']));
  // it is on its way for a moment, and nobody has read that it is unknown
  const done: RowOutcome = { row: {}, state: 'done', reason: '' };
  sent.note('a', '接受', Promise.resolve(done));
  expect(told()[1]).toBe('接受，结果未知');
  // The promise went straight to done and no outcome ever said unknown, so the doubt ends while
  // `about` still names the answer.
  await vi.waitFor(() => expect(told()).toEqual(['接受', '']));
});

test('who has read of both tries that they are unknown is asked before a third, whichever of them has arrived', async () => {
  for (const arrived of [0, 1]) {
    const sent = new SentAnswers();
    const tries = [lost(), lost()];
    for (const [outcome] of tries) {
      sent.note('a', '接受', outcome);
      // This question makes the second try a repetition of the first.
      expect(doubtIn(sent, 'a').text).toBe('接受，结果未知');
    }
    tries[arrived]![1]('done');
    await tries[arrived]![0].later;
    // When the second arrives, it settles the first as repeated, and only its own late finding is
    // left to tell. When the first arrives, the second is still unknown and goes before it.
    expect(doubtIn(sent, 'a').text).toBe(arrived ? '接受' : '接受，结果未知');
  }
});

test('what is heard late is said of the answer that it is about, and of no newer one', async () => {
  const sent = new SentAnswers();
  const told = () => [sent.about('a'), doubtIn(sent, 'a').text];
  const [[first, tellFirst], [second, tellSecond]] = [lost(), lost()];
  sent.note('a', '接受', first);
  sent.note('a', '拒绝', second);
  tellFirst('done');
  await first.later;
  expect(told()).toEqual(['拒绝，结果未知', '拒绝，结果未知']);
  tellSecond('refused');
  // With the newer one refused, the older counts again, and it was found late, so the doubt stays.
  await vi.waitFor(() => expect(told()).toEqual(['接受', '接受']));
});

test('the only answer was refused, as is heard late: there is none', async () => {
  const sent = new SentAnswers();
  const [only, tell] = lost();
  sent.note('a', '接受', only);
  tell('refused');
  await vi.waitFor(() => expect(sent.about('a')).toBe(''));
});

test('who is asked about what is unknown, and says yes, repeats nothing that has been done meanwhile', async () => {
  const sent = new SentAnswers();
  const [[first, tellFirst], [second, tellSecond]] = [lost(), lost()];
  sent.note('a', '接受', first);
  sent.note('b', '接受', second);
  // Each doubt keeps the entries that are unknown at this moment; `cameSince` looks later at what
  // became of just these. Nothing was sent for 'c'.
  const doubts = ['a', 'b', 'c'].map((key) => ({ key, ...doubtIn(sent, key) }));
  const told = () => doubts.map(({ key, cameSince }) => cameSince([key]).length > 0);
  expect(told()).toEqual([false, false, false]);
  tellFirst('done');
  tellSecond('refused');
  await vi.waitFor(() => expect(told()).toEqual([true, false, false]));
  // who is asked by now reads that it was done
  const { text, cameSince } = doubtIn(sent, 'a');
  // The new doubt starts when 'a' is already done, so nothing can have come since.
  expect([text, cameSince(['a'])]).toEqual(['接受', []]);
  // until he has sent it all the same
  sent.note('a', '接受', { row: {}, state: 'refused', reason: '' });
  // A refusal repeats nothing, so the earlier find is still asked about.
  expect(doubtIn(sent, 'a').text).toBe('接受');
  sent.note('a', '接受', { row: {}, state: 'done', reason: '' });
  expect(doubtIn(sent, 'a').text).toBe('');
});

test('the next page knows what nobody had answered on the one before, until the same has gone well or it was refused', async () => {
  const doubts = new Map<string, boolean>();
  // A settled key stays in the map as false, so `has` must look at the value. `set` needs its map
  // bound to work when called on `kept`.
  const kept = { has: (key: string) => doubts.get(key) === true, set: doubts.set.bind(doubts) };
  const page = new SentAnswers(kept);
  const [[first, tellFirst], [second]] = [lost(), lost()];
  page.note('a', '', first);
  page.note('b', '', second);
  const next = new SentAnswers(kept);
  const inDoubt = (from: SentAnswers) =>
    ['a', 'b', 'c'].filter((key) => from.doubtAbout([key], String, () => '?').text);
  expect(inDoubt(next)).toEqual(['a', 'b']);
  next.note('b', '', { row: {}, state: 'refused', reason: '' });
  // The refusal is of the new try and says nothing of the one from the earlier page.
  expect(inDoubt(next)).toEqual(['a', 'b']);
  // Going well, this repeats the entry that stands for the earlier page and clears 'b'. 'a' is
  // cleared by the first page itself, through `kept`.
  next.note('b', '', { row: {}, state: 'done', reason: '' });
  tellFirst('refused');
  await vi.waitFor(() => expect([inDoubt(next), inDoubt(new SentAnswers(kept))]).toEqual([[], []]));
});

test('a page that stays open overnight takes nothing for what was sent under the same number the day before', () => {
  let today = '20270104';
  const sent = new SentAnswers(undefined, () => today);
  sent.note('a', '接受', { row: {}, state: 'done', reason: '' });
  expect(sent.about('a')).toBe('接受');
  // The day is asked for at each call. The entry is still stored, but its day no longer matches.
  today = '20270105';
  expect([sent.about('a'), sent.countDone('a')]).toEqual(['', 0]);
});
