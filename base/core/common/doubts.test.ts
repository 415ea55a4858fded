/*
 * Plays through the question about rows that may be there already, with scripted answers and a
 * clock moved by hand. Each test gets its own desk: a doubt reads its two sets, an answer can
 * change them while the question stands, and sending takes a row out of `found`. Answers are used
 * up in order, so one question too many finds none and throws.
 */
import { expect, test } from 'vitest';
import { ManualClock } from './clock';
import { askAgain, askBeforeForm, DONE_SINCE, type Doubt } from './doubts';
import { READING } from './presses';

/** Somebody else tells of rows, and whoever was held back by that stays in doubt until he has sent them. */
function desk() {
  const clock = new ManualClock();
  const [unknown, found, questions, sent]: [Set<string>, Set<string>, string[], string[]] = [
    new Set(['a', 'b']),
    new Set(),
    [],
    [],
  ];
  const doubtAbout = (rows: readonly string[]): Doubt<string> => {
    // A copy, because an answer may remove rows from `unknown` later: what is in the copy but gone
    // from the set has come since.
    const asked = new Set(unknown);
    const doubtful = rows.filter((row) => unknown.has(row) || found.has(row));
    return {
      text: doubtful.join(),
      cameSince(agreed) {
        const came = agreed.filter((row) => asked.has(row) && !unknown.has(row));
        // Without this the next doubt would have no text for the row, as it is no longer unknown.
        for (const row of came) found.add(row);
        return came;
      },
    };
  };
  const send = (row: string) => {
    found.delete(row);
    sent.push(row);
  };
  const script: { yes: boolean; ms?: number; hears?: string }[] = [];
  const ask = async (text: string) => {
    questions.push(text);
    const { yes, ms = READING, hears = '' } = script.shift()!;
    clock.advance(ms);
    unknown.delete(hears);
    return yes;
  };
  return { clock, doubtAbout, ask, send, questions, sent, script };
}

test.each([
  ['nothing speaks against it', ['c'], [], [], ['c']],
  ['he doesn’t mean it', ['a', 'c'], [{ yes: false }], ['a'], []],
  ['he means it', ['a', 'c'], [{ yes: true }], ['a'], ['a', 'c']],
  ['he presses Enter once too often', ['a'], [{ yes: true, ms: 180 }, { yes: false }], ['a', 'a'], []],
  ['one turns out to be there while he reads', ['a', 'b', 'c'], [{ yes: true, hears: 'b' }], ['a,b'], ['a', 'c']],
])('what may be there already goes out when its user means it, and what has come stays: %s', async (...test) => {
  const [, rows, answers, questions, sent] = test;
  const own = desk();
  own.script.push(...answers);
  const cameSince = await askAgain(own.doubtAbout(rows), rows, own.ask, own.clock);
  // After a no there is no last look; counting all rows as come makes the loop send none.
  const came = cameSince?.(rows) ?? rows;
  for (const row of rows) if (!came.includes(row)) own.send(row);
  expect([own.questions, own.sent]).toEqual([questions, sent]);
});

test('who says no to what arrives while he reads is asked before he sends the same', async () => {
  const { clock, doubtAbout, ask, questions, script } = desk();
  script.push({ yes: false, hears: 'a' }, { yes: false });
  // The second press still asks because the first no also ran `cameSince`, which put `a` among the
  // found.
  for (let press = 0; press < 2; press++) expect(await askAgain(doubtAbout(['a']), ['a'], ask, clock)).toBe(undefined);
  expect(questions).toEqual(['a', 'a']);
});

test('a form that says "it has come since" stays open, and its next press is asked about before it sends', async () => {
  const { clock, doubtAbout, ask, send, questions, script } = desk();
  script.push({ yes: true, hears: 'a' }, { yes: false }, { yes: true });
  const whyNot = (await askBeforeForm('a', () => doubtAbout(['a']), ask, clock))!;
  const told = [];
  // Press 1 learns that `a` has come, press 2 asks and hears no, press 3 asks, hears yes and
  // sends. Press 4 goes out on that same agreement, so three questions are enough, the first asked
  // before the form.
  for (let press = 0; press < 4; press++) {
    const reason = await whyNot();
    if (!reason) send('a');
    told.push(reason);
  }
  expect([told, questions]).toEqual([
    [DONE_SINCE, '已取消', '', ''],
    ['a', 'a', 'a'],
  ]);
  // what has come while he read that it might be there is asked about before the next form, too
  script.push({ yes: false, hears: 'b' }, { yes: false });
  for (let form = 0; form < 2; form++)
    expect(await askBeforeForm('b', () => doubtAbout(['b']), ask, clock)).toBe(undefined);
});
