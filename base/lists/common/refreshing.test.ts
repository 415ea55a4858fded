/*
 * Runs Refreshing around a queried source on a manual clock. Time moves only when a test advances
 * it, and a question stays open until the test answers it, so the number of answers tells how
 * often the list has asked.
 */
import { expect, test } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { GridData } from '../../ui/common/grid/row-store';
import { queriedSource } from './queried-rows';
import { Refreshing } from './refreshing';

/**
 * A timeout of 0 fires after the promise callbacks that are already waiting, so the rows and notes
 * are up to date afterwards.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

function openList(isAutomatic: boolean) {
  const clock = new ManualClock(1_000_000);
  const answers: ((sno: number | Error) => Promise<void>)[] = [];
  const ask = () =>
    new Promise<readonly { sno: number }[]>((resolve, reject) =>
      answers.push(async (sno) => {
        if (sno instanceof Error) reject(sno);
        else resolve([{ sno }]);
        await settled();
      }),
    );
  const refreshing = new Refreshing({ clock, every: 5000, isAutomatic });
  const rows = new GridData(undefined, { noRenderLazy: true });
  const notes: string[] = [];
  const truths: (boolean | undefined)[] = [];
  const source = refreshing.source(queriedSource(ask, clock)).open({
    ...{ rows, accepts: () => true },
    tell(note, _, isTrue) {
      notes.push(note);
      truths.push(isTrue);
    },
  });
  source.ask!({ condition: { text: '', params: [] }, sort: [] });
  return { clock, answers, refreshing, rows, notes, truths, source };
}

test('it asks again by itself while it is seen, never before it was answered, and what is wrong stays told', async () => {
  const { clock, answers, rows, notes, truths, source } = openList(true);
  // More than two intervals pass, but the first question is still being read, so no second one is
  // sent.
  clock.advance(12_000);
  expect(answers).toHaveLength(1);
  await answers[0]!(1);
  clock.advance(5000);
  await answers[1]!(new Error('系统繁忙'));
  expect([rows.value[0]!['sno'], notes.at(-1)]).toEqual([1, expect.stringContaining('查询失败：系统繁忙')]);
  // only after a failure the rows are old
  expect([...new Set(truths.slice(0, -1)), truths.at(-1)]).toEqual([true, undefined]);
  // The next question is a quiet one: its progress isn't told, and the note of the failure stays
  // until an answer comes.
  const told = notes.length;
  clock.advance(5000);
  expect([answers.length, notes.length]).toEqual([3, told]);
  await answers[2]!(3);
  expect([rows.value[0]!['sno'], notes.at(-1)]).toEqual([3, '']);
  source.see!(false);
  clock.advance(60_000);
  expect(answers).toHaveLength(3);
  // what is there is old
  source.see!(true);
  // The last question is over 5000 ms old, so the wait is 0 and advancing by nothing is enough to
  // fire it.
  clock.advance(0);
  expect(answers).toHaveLength(4);
});

test('by hand it can be asked again after five seconds', async () => {
  const { clock, answers, refreshing } = openList(false);
  await answers[0]!(1);
  // The first call asks and locks for five seconds; the second finds it locked and does nothing.
  refreshing.refresh();
  refreshing.refresh();
  clock.advance(4000);
  expect([answers.length, refreshing.left, refreshing.isLocked]).toEqual([2, 1, true]);
  clock.advance(1000);
  refreshing.refresh();
  expect(answers).toHaveLength(3);
});
