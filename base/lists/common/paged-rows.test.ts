/*
 * Tests how a paged list reads, refreshes, goes on and exports, and how allPages ends. openList
 * connects a source to a real row store and a clock set by hand, and records the latest note,
 * retry function, state and total in one object. Most tests steer a simulated firm through
 * variables they change between calls, then wait for settled before they look at rows and notes.
 * What is checked before that wait is the state while a question is still under way.
 */
import { describe, expect, it } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import type { TradeRow } from '../../core/common/trade/row';
import { GridData } from '../../ui/common/grid/row-store';
import type { Question, ReadingState } from './list';
import { type AskPage, allPages, pagedSource, type RowPage } from './paged-rows';

/**
 * Each call makes a new question, so two with equal values are still different objects. The source
 * tells a repeat from another question by content.
 */
const asked = (values?: object): Question => ({ condition: { text: '', params: [] }, sort: [], values });
/**
 * A timer fires only after the promise callbacks already queued have run, so the answers of the
 * simulated firm have arrived by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve));

function openList(
  question: (values: object | undefined) => AskPage<number>,
  accepts = (_: TradeRow) => true,
  isMoving = () => true,
) {
  const rows = new GridData(undefined, { noRenderLazy: true });
  const told = { note: '', again: undefined as (() => void) | undefined, state: {} as Partial<ReadingState>, total: 0 };
  // The time is local, so the 10:30:00 in the expected notes holds in whatever time zone the tests
  // run.
  const clock = new ManualClock(new Date(2026, 0, 5, 10, 30).getTime());
  const source = pagedSource({ question, clock, isMoving }).open({
    ...{ rows, accepts },
    // Each call overwrites both fields, so a note told without a retry function also removes the
    // old one.
    tell: (note, again) => Object.assign(told, { note, again }),
    progress: (state) => Object.assign(told, { state }),
    total: (total) => Object.assign(told, { total }),
  });
  return { rows, told, source, clock };
}

/** As many rows as there are, three a page. The next one is asked for by an offset. */
const firmWith =
  (count: () => number, fail: (from: number) => boolean = () => false): AskPage<number> =>
  async (from = 0) => {
    if (fail(from)) throw new Error('系统繁忙');
    // With 8 rows, offset 0 gives rows 0 to 2 and next 3, offset 3 gives 3 to 5 and next 6, and
    // offset 6 gives 6 and 7 with no next.
    const end = Math.min(from + 3, count());
    const rows = Array.from({ length: end - from }, (_, index) => ({ sno: from + index }));
    return { rows, total: count(), next: end < count() ? end : undefined };
  };

describe('a list that the firm tells page by page', () => {
  it('says who is missing for as long as he is, while it is asked again and after that has failed', async () => {
    const answers: (() => RowPage<number>)[] = [
      () => ({ rows: [{ sno: 1 }], note: '不含乙' }),
      () => {
        throw new Error('系统繁忙');
      },
      () => ({ rows: [{ sno: 1 }, { sno: 2 }] }),
    ];
    // The answers are used up in order, one for each request; a throw inside the async function
    // becomes a rejected promise.
    const { told, source } = openList(() => async () => answers.shift()!());
    source.ask!(asked());
    await settled();
    const notes = [told.note];
    for (let tries = 0; tries < 2; tries++) {
      told.again!();
      // Noted before the answer arrives: a refresh of rows that are there must leave the note as
      // it was.
      notes.push(told.note);
      await settled();
      notes.push(told.note);
    }
    const old = '查询失败：系统繁忙，为10:30:00的记录；不含乙';
    // The first answer, then two notes for each retry, one during and one after it. The failed
    // refresh keeps the old remark behind its reason, and only the last answer, which has none,
    // clears the note.
    expect(notes).toEqual(['不含乙', '不含乙', old, old, '']);
  });

  it('goes on where it stopped, and says what is missing until that was asked for again', async () => {
    let isDown = false;
    const { rows, told, source } = openList(() =>
      firmWith(
        () => 8,
        () => isDown,
      ),
    );
    source.ask!(asked());
    await settled();
    expect([rows.value.length, told.state.hasMore]).toEqual([3, true]);
    isDown = true;
    // The second call is refused because the first is still reading; otherwise the same page would
    // be asked for twice.
    expect([source.more!(), source.more!()]).toEqual([true, false]);
    expect(told.state.reading).toBe('正在载入第4条起的记录...');
    await settled();
    expect([rows.value.length, told.note]).toEqual([3, '第4条起的记录查询失败：系统繁忙']);
    isDown = false;
    // The firm is up again, yet scrolling alone doesn't retry after a failure. That takes the
    // retry function below.
    expect(source.more!()).toBe(false);
    told.again!();
    await settled();
    source.more!();
    await settled();
    // The retry brought rows 3 to 5 and the next call the last two, without a gap or a repeat at
    // the page that had failed.
    expect([rows.map((row) => row['sno']), told.note]).toEqual([[0, 1, 2, 3, 4, 5, 6, 7], '']);
    expect([told.state.hasMore, source.more!()]).toEqual([false, false]);
  });

  it('shows no row of another question, and only the answer to the latest', async () => {
    const answers: ((page: RowPage<number>) => void)[] = [];
    const { rows, told, source } = openList(() => () => new Promise((resolve) => answers.push(resolve)));
    source.ask!(asked({ stock: '1' }));
    // The resolvers are collected in order of asking: 0 is the first page, 1 the page after it, 2
    // the new question.
    answers[0]!({ rows: [{ sno: 1 }], next: 1 });
    await settled();
    source.more!();
    source.ask!(asked({ stock: '2' }));
    // The old rows go at once, before the new question has been answered.
    expect([rows.value.length, told.note]).toEqual([0, '查询中...']);
    answers[2]!({ rows: [{ sno: 2 }] });
    // The late answer to the old question arrives last and must not add its row.
    answers[1]!({ rows: [{ sno: 11 }] });
    await settled();
    expect(rows.map((row) => row['sno'])).toEqual([2]);
  });

  it('keeps its rows when they can’t be asked for again, and says of when they are', async () => {
    let isDown = false;
    const { rows, told, source, clock } = openList(() =>
      firmWith(
        () => 3,
        () => isDown,
      ),
    );
    source.ask!(asked());
    await settled();
    isDown = true;
    source.reload!();
    await settled();
    expect([rows.value.length, told.note]).toEqual([3, '查询失败：系统繁忙，为10:30:00的记录']);
    // A day later the note has to name the date too, since the time alone would read as today's.
    clock.advance(24 * 3_600_000);
    source.reload!();
    await settled();
    expect(told.note).toBe('查询失败：系统繁忙，为01-05 10:30:00的记录');
  });

  it('takes the same question, sent again, for a wish to know anew: its rows stay until there are others', async () => {
    let isDown = false;
    const { rows, told, source } = openList(() =>
      firmWith(
        () => 3,
        () => isDown,
      ),
    );
    source.ask!(asked({ accounts: ['1011'] }));
    await settled();
    isDown = true;
    // Equal values in a new object ask again but keep the rows. The very same object would be
    // ignored, as when only the sorting changed.
    source.ask!(asked({ accounts: ['1011'] }));
    await settled();
    expect([rows.value.length, told.note]).toEqual([3, '查询失败：系统繁忙，为10:30:00的记录']);
    source.ask!(asked({ accounts: ['1012'] }));
    await settled();
    // Other values have cleared the rows, so the failure has no earlier time to name.
    expect([rows.value.length, told.note]).toEqual([0, '查询失败：系统繁忙']);
  });

  it('loses none of the rows that the firm gives no keys, and waits for none that doesn’t belong into the list', async () => {
    const { rows, source, told } = openList(
      () => firmWith(() => 8),
      ({ sno }) => sno !== 0,
    );
    source.ask!(asked());
    await settled();
    source.more!();
    await settled();
    // Two pages brought 6 of 8 rows and one was refused, which leaves 5 shown and a total of 7.
    // The places that serve as keys count the refused row as well, so the second page starts at a
    // new key.
    expect([rows.map(({ sno }) => sno), told.total]).toEqual([[1, 2, 3, 4, 5], 7]);
  });

  it('exports what is true now, and what it shows only where that can’t have changed', async () => {
    let count = 2;
    const firm = () => firmWith(() => count);
    const { rows, source } = openList(firm);
    source.ask!(asked());
    await settled();
    count = 3;
    const { value } = await source.all!()![Symbol.asyncIterator]().next();
    // The export asked the firm anew and has the third row, while the list still shows the two it
    // was told.
    expect([rows.value.length, value]).toMatchObject([2, [{ sno: 0 }, { sno: 1 }, { sno: 2 }]]);

    let isDown = false;
    const past = () =>
      firmWith(
        () => 3,
        () => isDown,
      );
    const { source: ofThePast } = openList(past, undefined, () => false);
    ofThePast.ask!(asked());
    await settled();
    // Undefined means that the shown rows will do: the only page is there and the answer can't
    // change.
    expect(ofThePast.all!()).toBeUndefined();
    isDown = true;
    ofThePast.reload!();
    await settled();
    // A failed refresh ends that trust in the shown rows, so the export asks again and passes the
    // failure on.
    await expect(ofThePast.all!()![Symbol.asyncIterator]().next()).rejects.toThrow('查询失败：系统繁忙');
  });

  it('exports each row once, while new ones come before those that were told', async () => {
    const numbers = [4, 3, 2, 1];
    const { source } = openList(() => async (from = 0) => {
      const rows = numbers.slice(from, from + 2).map((sno) => ({ kid: String(sno), sno }));
      const next = from + 2 < numbers.length ? from + 2 : undefined;
      // A new row is put in front after an answer, until there are six, so the rows behind it move
      // to higher offsets.
      if (numbers.length < 6) numbers.unshift(numbers[0]! + 1);
      return { rows, next };
    });
    source.ask!(asked());
    await settled();
    const exported: unknown[] = [];
    for await (const rows of source.all!()!) exported.push(...rows.map(({ sno }) => sno));
    // The export gets 5 and 4, then 4 and 3 because 6 was put in front, then 2 and 1. The repeated
    // 4 is dropped by its key, and 6 came too late for the first page.
    expect(exported).toEqual([5, 4, 3, 2, 1]);
  });

  it('exports every page or nothing', async () => {
    let broken = 6;
    const { source } = openList(() =>
      firmWith(
        () => 8,
        (from) => from === broken,
      ),
    );
    source.ask!(asked());
    const all = async () => {
      const rows: TradeRow[] = [];
      for await (const part of source.all!()!) rows.push(...part);
      return rows.length;
    };
    // Two pages of three rows were handed over before the third failed, hence the 6 in the
    // message. A consumer has to drop those parts when the error comes.
    await expect(all()).rejects.toThrow('查询到第6条后中断：系统繁忙');
    broken = -1;
    expect(await all()).toBe(8);
  });
});

// The circle runs undefined, 1, 2, 0 and then names 1 again, so it is stopped after four pages of
// one row. The last case never repeats itself and ends at the limit of nine.
it.each([
  ['the last page', firmWith(() => 8), 8, ''],
  [
    'a failure',
    firmWith(
      () => 8,
      (from) => from === 6,
    ),
    6,
    '系统繁忙',
  ],
  [
    'a firm that goes round in circles',
    async (at = 0) => ({ rows: [{}], next: (at + 1) % 3 }),
    4,
    '服务器重复返回同一页，未全部查询',
  ],
  ['too many pages', async (at = 0) => ({ rows: [{}], next: at + 1 }), 9, '记录过多，未全部查询'],
] satisfies [string, AskPage<number>, number, string][])('all pages end at %s', async (_, ask, count, missing) => {
  // No case rejects: the rows read before a failure come back together with the reason.
  const all = await allPages(ask, { most: 9 });
  expect([all.rows.length, all.missing]).toEqual([count, missing]);
});
