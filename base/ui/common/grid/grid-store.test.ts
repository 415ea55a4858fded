/*
 * Drives a whole grid without a page: a manual clock stands in for time and for animation frames,
 * so each test decides when a change is merged and when it is drawn. `shown` builds and starts a
 * grid with its control. A test then changes the store, the props, the ticks or the focus, moves
 * the clock on, and reads back keys, focus, ticks, sums or scroll position. Where a test reads
 * without moving the clock, that is the point of it: the grid has to catch up by itself. The
 * random tests work out what they expect anew from the store and compare.
 */
import { autorun, observable } from 'mobx';
import { describe, expect, test } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { GridEdit } from './edit';
import { NamedEvents } from './events';
import type { GridProps, SharedConfig } from './grid-config';
import { GridControl } from './grid-control';
import { GridStore } from './grid-store';
import { GridData } from './row-store';
import { GridSelected } from './selected';
import type { GridRow } from './types';

const FRAME = 16;
/**
 * Ticks, focus, sort and scroll position are kept under a grid's name, so a name used twice would
 * let one test begin with what another left behind.
 */
let names = 0;

/**
 * Builds a grid whose first rows are already drawn when the test begins. The order counts: `start`
 * only asks for the work, and the 200 ms, twelve frames of 16 ms and a bit, let it be done.
 */
function shown(props: Partial<GridProps>, config: SharedConfig = {}) {
  const clock = new ManualClock(1000);
  const frames = { next: (run: () => void) => clock.after(FRAME, run) };
  const headers = [
    { title: 'qty', label: '数量', dataType: 'number' as const },
    { title: 'name', label: '名称' },
  ];
  // The given props come last, so that a test can bring its own headers, or a fixed name when a
  // second grid is to find the state of the first.
  const all = { name: `grid ${++names}`, headers, ...props };
  const grid = new GridStore(config, all, { clock, frames });
  grid.start();
  clock.advance(200);
  const control = new GridControl(grid);
  // Does what an owner does when it renders again: the new props are in place before `update` gets
  // the earlier ones to compare with. They are laid over the old ones, so a prop stays until it is
  // replaced, and goes only when it is passed as undefined.
  const update = (next: Partial<GridProps>) => {
    const before = grid.props;
    grid.props = { ...before, ...next };
    grid.update(before);
    clock.advance(200);
  };
  // `keys` is a function because the list is replaced with each pass; a list taken once would stay
  // that of its moment.
  return { clock, grid, control, update, keys: () => grid.index.index };
}

/**
 * The key comes from the place and the quantity from the argument: rows(3, 1) is r0 with 3 and r1
 * with 1. A later call begins at r0 again, so its rows update or replace those of the same keys.
 */
const rows = (...quantities: number[]): GridRow[] => quantities.map((qty, at) => ({ kid: `r${at}`, qty }));

describe('what a grid shows', () => {
  test('rows of a store as they came, and what happens to them', () => {
    const data = new GridData(rows(3, 1, 2), { noRenderLazy: true });
    const { clock, keys } = shown({ data, flatten: true });
    expect(keys()).toEqual(['r0', 'r1', 'r2']);
    data.unshift([{ kid: 'top' }, { kid: 'next' }]);
    data.remove('r1');
    // r0 is known, so it is changed where it stands, while `last` goes to the end. With r1 gone
    // that leaves top, next, r0, r2, last.
    data.push([{ kid: 'last' }, { kid: 'r0', qty: 9 }]);
    clock.advance(FRAME);
    expect(keys()).toEqual(['top', 'next', 'r0', 'r2', 'last']);
    data.replace([{ kid: 'only' }]);
    clock.advance(FRAME);
    expect(keys()).toEqual(['only']);
  });

  test('whoever comes to the rows just as they are published finds one of the new ones', () => {
    const data = new GridData(rows(3, 1), { noRenderLazy: true });
    const { clock, grid, control, keys } = shown({ data, flatten: true });
    const stop = autorun(() => {
      // Makes the autorun depend on what the index publishes, so that it runs again in the midst
      // of publishing, before anything else has had a chance to follow.
      grid.index.observe();
      // Nothing is scrolled, so the position asked for is 0. It has to be looked up in the new
      // list: in the old one it would be r0.
      if (keys()[0] === 'top') control.selectFirstSeen();
    });
    data.unshift([{ kid: 'top' }]);
    clock.advance(FRAME);
    stop();
    expect([keys(), grid.selected.focus]).toEqual([['top', 'r0', 'r1'], 'top']);
  });

  test('rows to be drawn are those of one moment, also when a frame that was late is caught up with meanwhile', () => {
    const clock = new ManualClock(1000);
    let isPainting = true;
    const never = { dispose: () => {} };
    // Like the frames of `shown`, but they can be stopped: then a request is taken and its
    // callback isn't run, as on a page that isn't being painted.
    const frames = { next: (run: () => void) => (isPainting ? clock.after(FRAME, run) : never) };
    const data = new GridData(rows(3, 1, 2), { noRenderLazy: true });
    const grid = new GridStore({}, { name: `grid ${++names}`, headers: [], data, flatten: true }, { clock, frames });
    grid.start();
    clock.advance(200);
    isPainting = false;
    data.remove('r1');
    data.remove('r2');
    clock.advance(100);
    // After 100 ms without a frame nothing is published yet, so the count is still 3 although the
    // store has one row left.
    const { count } = grid.index;
    clock.advance(200);
    // By now the grid has caught up without a frame. Asking with the old count of 3 must give the
    // one row that is left, and no entries for places that are gone.
    const drawn = grid.index.between(0, count).map(({ id }) => id);
    expect([count, drawn]).toEqual([3, ['r0']]);
  });

  test('the first row is the first of what a filter finds, however quickly it is asked for', () => {
    const { grid, control } = shown({ data: new GridData(rows(3, 1, 2)), flatten: true });
    const before = grid.props;
    // Set by hand and not through `update` of `shown`, which would move the clock on and so hide
    // whether `selectFirst` settles the waiting filter itself.
    grid.props = { ...before, search: { onFilter: (row) => row['qty'] === 2 } };
    grid.update(before);
    control.selectFirst();
    expect(grid.selected.focus).toBe('r2');
  });

  test('who comes to rows that were scrolled finds the first in sight', () => {
    const { grid, control } = shown({ data: new GridData(rows(...Array(200).keys())), flatten: true });
    grid.table.measure(200, 270);
    // This is 5 px into row 40. 1085 / 27 is 40.2 and is rounded up to 41, the first row that is
    // wholly in sight; since it is, focusing it must not scroll.
    control.scrollTo(27 * 40 + 5);
    control.selectFirstSeen();
    expect([grid.selected.foucsIndex, grid.table.scroll]).toEqual([41, 27 * 40 + 5]);
  });

  test('thousands of changes keep the order of a full sort, whatever was merged but not told yet', () => {
    const clock = new ManualClock();
    // The store has a clock of its own, apart from the grid's. Moving them in turn leaves changes
    // waiting in the store while the grid already draws.
    const data = new GridData(null, { clock });
    let seed = 7;
    // Gives the same numbers in each run, so that a failure can be repeated. The product stays
    // below 2^53 and is therefore exact. The first call makes 7 * 48271 = 337897, and of 300 that
    // leaves 97: the first row is r97.
    const random = (most: number) => {
      seed = (seed * 48271) % 2147483647;
      return seed % most;
    };
    const sort = { sortKey: 'qty', asc: false };
    // an order of one's own can't be kept per row
    const sortHandler = () => ({ leafSortFunc: (a: GridRow, b: GridRow) => Number(b['qty']) - Number(a['qty']) });
    // Both rounds use the same store, so the second grid begins with the rows that the first round
    // left.
    for (const config of [{}, { sortHandler }]) {
      const grid = shown({ data, flatten: true, sort }, config);
      for (let round = 0; round < 60; round++) {
        // There are 300 possible keys, so many of the pushes hit a row that exists and move it
        // instead of adding one.
        for (let i = 0; i < 30; i++) data.push([{ kid: `r${random(300)}`, qty: random(50) }]);
        if (round % 5 === 0) data.remove(`r${random(300)}`);
        clock.advance(10);
        // These come after the store's clock has moved and are still held back when the grid draws
        // its next frame.
        for (let i = 0; i < 30; i++) data.push([{ kid: `r${random(300)}`, qty: random(50) }]);
        grid.clock.advance(FRAME);
      }
      // First the store tells what it holds, then the grid works it in. The other way round the
      // last changes would be missing.
      clock.advance(10);
      grid.clock.advance(2 * FRAME);
      const expected = data.toArray().sort((a, b) => Number(b['qty']) - Number(a['qty']));
      // Only quantities are compared in order, because rows with equal ones may stand in any order
      // among themselves. The keys are compared as sets for the same reason.
      expect(grid.grid.item.all.map((row) => row['qty'])).toEqual(expected.map((row) => row['qty']));
      expect(new Set(grid.keys())).toEqual(new Set(data.keys));
      grid.grid.dispose();
    }
  });

  test('keys mean the row with the focus, also when rows that came above it have yet to be drawn', () => {
    const data = new GridData(rows(3, 1, 2), { noRenderLazy: true });
    const clock = new ManualClock(1000);
    let isPainting = true;
    const never = { dispose() {} };
    const frames = { next: (run: () => void) => (isPainting ? clock.after(FRAME, run) : never) };
    const grid = new GridStore({}, { name: `grid ${++names}`, headers: [], data, flatten: true }, { clock, frames });
    grid.start();
    clock.advance(200);
    const control = new GridControl(grid);
    control.setSelection('r1');
    isPainting = false;
    data.unshift([{ kid: 'top' }]);
    clock.advance(300);
    // The position may be that of the old list or of the new one; what counts is that it leads to
    // r1 in whichever list the grid has now.
    expect(grid.recordAt(grid.focusedPosition)?.id).toBe('r1');
    data.unshift([{ kid: 'higher' }]);
    clock.advance(300);
    // The rows are now higher, top, r0, r1, r2. With the position 1 that r1 had when it was
    // focused, the next row would be r0 instead of r2.
    control.selectNext();
    expect(grid.selected.focus).toBe('r2');
  });

  test('7000 grouped rows come in over three frames, and what comes meanwhile right after', () => {
    const data = new GridData(null, { noRenderLazy: true });
    const { clock, grid } = shown({ data });
    // The remainder of 7 spreads the rows over seven groups, so 7000 rows make 7007 lines, and the
    // late one in p0 makes 7008.
    data.push(Array.from({ length: 7000 }, (_, at) => ({ kid: `r${at}`, projectid: `p${at % 7}` })));
    clock.advance(FRAME * 2);
    data.push([{ kid: 'late', projectid: 'p0' }]);
    // After two of three frames nothing is shown yet: a load that is spread over frames appears as
    // a whole.
    expect(grid.itemsCount).toBe(0);
    clock.advance(FRAME);
    expect(grid.itemsCount).toBe(7007);
    clock.advance(FRAME);
    expect(grid.itemsCount).toBe(7008);
  });

  test('groups open and close, keep their rows, and go with the last one', () => {
    const data = new GridData(
      [
        { kid: 'a', projectid: 'p', qty: 1 },
        { kid: 'b', projectid: 'q', qty: 5 },
        { kid: 'c', projectid: 'p', qty: 3 },
        { kid: 'alone', projectid: '', qty: 4 },
      ],
      { noRenderLazy: true },
    );
    // The sums are what groups are sorted by: p has 1 + 3 = 4 and q has 5, so q comes first.
    // Within p the 3 of c stands before the 1 of a.
    const dataForGroup = ({ childs }: { childs: GridRow[] }) => ({
      qty: childs.reduce((sum, row) => sum + Number(row['qty']), 0),
    });
    const { clock, grid, control, keys } = shown({ data, sort: { sortKey: 'qty', asc: false } }, { dataForGroup });
    expect(keys()).toEqual(['q', 'b', 'alone', 'p', 'c', 'a']);
    control.toggleExpand('p');
    // A row stays in the group it first came to, whatever its later `projectid` says. So the 9
    // counts for p, which now has 9 + 3 = 12 and passes q, while q keeps b alone.
    data.push([{ kid: 'a', projectid: 'q', qty: 9 }]);
    clock.advance(FRAME);
    expect(keys()).toEqual(['p', 'q', 'b', 'alone']);
    // As q is still open, the first call closes all groups and the second opens them all, the one
    // closed by hand too.
    control.toggleAllExpand();
    clock.advance(FRAME);
    control.toggleAllExpand();
    clock.advance(FRAME);
    expect(keys()).toEqual(['p', 'a', 'c', 'q', 'b', 'alone']);
    expect(grid.item.group.map(({ children }) => children.length)).toEqual([2, 1]);
    // b was the only member of q, so the group goes with it.
    data.remove('b');
    clock.advance(FRAME);
    expect(keys()).toEqual(['p', 'a', 'c', 'alone']);
  });

  test('a filter hides rows, the groups that it empties, and their ticks', () => {
    let least = 0;
    const event = new NamedEvents<{ update: undefined }>();
    // Group rows have `children` and pass, so the filter decides on plain rows alone, and a group
    // disappears only by losing its last visible member.
    const search = { event, onFilter: (row: GridRow) => 'children' in row || Number(row['qty']) >= least };
    const reports: (readonly string[])[] = [];
    const data = new GridData(
      [
        { kid: 'a', projectid: 'p', qty: 1 },
        { kid: 'b', projectid: 'q', qty: 5 },
      ],
      { noRenderLazy: true },
    );
    const getAfterFilterIndex = (keys: readonly string[]) => void reports.push(keys);
    const all = { data, search, autoChecked: true, checkable: true, getAfterFilterIndex };
    const { clock, grid, keys, update } = shown(all);
    expect(grid.selected.keys).toEqual(['a', 'b']);
    least = 3;
    event.emit('update', undefined);
    clock.advance(FRAME);
    expect(keys()).toEqual(['q', 'b']);
    // The callback hears of p because the filter let the group itself through. The grid doesn't
    // show it, since its only member a has 1, which is less than 3.
    expect(reports.at(-1)).toEqual(['p', 'q', 'b']);
    expect(grid.selected.keys).toEqual(['b']);
    // a is hidden at this time. When its 4 lets it through again it counts as newly come and is
    // ticked by `autoChecked`, in spite of this false.
    grid.selected.set('a', false);
    data.push([{ kid: 'a', qty: 4 }]);
    clock.advance(FRAME);
    expect(grid.selected.keys).toEqual(['a', 'b']);

    let told = 0;
    event.on('update', () => told++);
    // Another store makes the grid emit `update` on the event of the search, once. The 9 of c
    // passes the limit of 3.
    update({ data: new GridData([{ kid: 'c', qty: 9 }]) });
    expect([keys(), told]).toEqual([['c'], 1]);
  });

  describe('a row that the functions of its owner fail for says so, and the others go on', () => {
    // Throws for the quantity 2, which is r1 in rows(1, 2, 3), and otherwise hands the row
    // through, so that it can be wrapped around the use of a row in any of the owner's functions.
    const bad = (row: GridRow) => {
      if (row['qty'] === 2) throw new Error('坏数据');
      return row;
    };
    const order = (a: GridRow, b: GridRow) => Number(bad(b)['qty']) - Number(bad(a)['qty']);
    const sort = { sortKey: 'qty', asc: true };
    // Each case names the step that its message begins with and the order that is left. A row that
    // can't be compared goes to the end, one that can't be filtered stays visible, and one that
    // can't be grouped stands outside the groups.
    test.each<[string, Partial<GridProps>, SharedConfig, string[]]>([
      ['排序', { sort }, { sortHandler: () => ({ leafSortFunc: order, levelSortFunc: order }) }, ['r2', 'r0', 'r1']],
      ['筛选', { search: { onFilter: (row) => 'children' in row || bad(row)['qty'] !== 1 } }, {}, ['r1', 'r2']],
      [
        '分组',
        { flatten: false, group: (row) => ({ id: 'g', group: Boolean(bad(row)) }) },
        {},
        ['g', 'r0', 'r2', 'r1'],
      ],
      ['合计', {}, { sums: { qty: (row) => bad(row)['qty'] } }, ['r0', 'r1', 'r2']],
      ['显示', {}, { dataForRow: bad }, ['r0', 'r1', 'r2']],
    ])('%s', (step, props, config, order) => {
      const { grid, clock, keys } = shown(
        { data: rows(1, 2, 3), flatten: true, isUseKidSort: false, ...props },
        config,
      );
      // Display values are worked out when a row is asked for, so without reading each row once
      // the case of `dataForRow` would have nothing to report.
      for (const position of keys().keys()) grid.recordAt(position);
      expect(keys()).toEqual(order);
      // The empty faults are dropped, so this also says that no other row was blamed.
      expect(order.map((key) => grid.index.get(key)!.fault).filter(Boolean)).toEqual([`${step}出错：坏数据`]);
      grid.props.data = [];
      // Plain rows have no store to report a change, so it goes to the index directly. With 9 the
      // functions no longer throw.
      grid.index.load([{ action: 'add', id: 'r1', data: { kid: 'r1', qty: 9 }, reverse: false }]);
      clock.advance(FRAME);
      grid.recordAt(keys().indexOf('r1'));
      // The steps that are done again clear their message. Grouping is decided once, when a row
      // comes in, so its message stays.
      expect(grid.index.get('r1')!.fault).toBe(step === '分组' ? `${step}出错：坏数据` : '');
    });

    test('a group without display values', () => {
      const data = [1, 2].map((qty) => ({ kid: `r${qty}`, projectid: `p${qty}`, qty }));
      const dataForGroup = ({ childs }: { childs: GridRow[] }) => ({ ...bad(childs[0]!) });
      const { grid, keys } = shown({ data, sort }, { dataForGroup });
      // p2 has no quantity because its display values failed, and in ascending order it stands
      // before p1 with 1. Its member r2 stays beneath it.
      expect(keys()).toEqual(['p2', 'r2', 'p1', 'r1']);
      expect(grid.index.get('p2')!.fault).toBe('显示出错：坏数据');
    });
  });

  test('sums and counted ticks end where adding up anew would, whatever happened to the rows', () => {
    const data = new GridData(null, { noRenderLazy: true });
    let seed = 11;
    const random = (most: number) => {
      seed = (seed * 48271) % 2147483647;
      return seed % most;
    };
    let most = 900;
    const event = new NamedEvents<{ update: undefined }>();
    const search = { event, onFilter: (row: GridRow) => 'children' in row || Number(row['qty']) < most };
    const sums = { money: (row: GridRow) => row['money'] };
    const { grid, clock, control } = shown({ data, search, checkable: true, autoChecked: true }, { sums });
    const row = () => ({ kid: `r${random(400)}`, qty: random(1000), money: random(1e9) / 100 });
    // Adding cents as floating-point numbers leaves noise that depends on the order, so the
    // expected sum is rounded to two decimals before it is compared.
    const added = (rows: GridRow[]) => Number(rows.reduce((sum, { money }) => sum + Number(money), 0).toFixed(2));
    for (let round = 0; round < 200; round++) {
      data.push(Array.from({ length: 40 }, () => ({ ...row(), projectid: `p${random(9)}` })));
      for (let at = 0; at < 10; at++) data.remove(`r${random(400)}`);
      // These rows have no `projectid`, so in rounds 5, 25 and so on groups give way to rows that
      // stand alone, until the next push.
      if (round % 20 === 5) data.replace(Array.from({ length: 50 }, row));
      if (round % 30 === 7) {
        most = random(1000);
        event.emit('update', undefined);
      }
      // With an empty grid `random(0)` would be NaN and spoil the seed for everything after it.
      // The row may also be a group, whose toggle concerns all its members.
      const some = grid.recordAt(random(grid.itemsCount || 1));
      if (some) control.toggleCheck(some);
      if (round % 25 === 9) control.toggleCheckAll();
      clock.advance(FRAME);

      // The expectation is made from the store and the ticks alone, without the running sums and
      // counts that are being tested.
      const passing = data.filter((one) => Number(one['qty']) < most);
      const ticked = passing.filter(({ kid }) => grid.selected.get(String(kid)));
      expect([grid.sums.shown['money'], grid.sums.ticked['money']]).toEqual([added(passing), added(ticked)]);
      expect(grid.selectedCount).toBe(ticked.length);
      for (const group of grid.item.group) expect(group.sums['money']).toBe(added(group.childs));
    }
  });

  test('nobody sees it: no work until somebody does, or reads it', () => {
    const data = new GridData(rows(1, 2, 3), { noRenderLazy: true });
    let compared = 0;
    const sortHandler = () => ({
      // The counter is at least 1 after the increment, so `&&` goes on to the difference. It
      // counts comparisons without changing the order.
      leafSortFunc: (a: GridRow, b: GridRow) => ++compared && Number(a['qty']) - Number(b['qty']),
    });
    const sort = { sortKey: 'qty', asc: true };
    const { clock, grid, keys } = shown({ data, flatten: true, sort, autoChecked: true }, { sortHandler });
    const ticked = grid.selected;
    grid.index.see(false);
    // Sorting the first rows has already compared some; from here on any comparison would be work
    // that nobody sees.
    compared = 0;
    data.push([
      { kid: 'r0', qty: 9 },
      { kid: 'new', qty: 0 },
    ]);
    data.push([{ kid: 'gone', qty: 0 }]);
    data.push([{ kid: 'r0', qty: 8 }]);
    data.remove('gone');
    data.remove('r1');
    clock.advance(5000);
    expect(compared).toBe(0);
    grid.index.see(true);
    // No time passes between being seen and being read. r0 ends with 8, so the order is 0, 3, 8.
    // The ticks are in the order in which they were set: r1 lost its own, `new` got one, and
    // `gone` left no trace.
    expect([keys(), ticked.keys]).toEqual([
      ['new', 'r2', 'r0'],
      ['r0', 'r2', 'new'],
    ]);

    grid.index.see(false);
    data.push([{ kid: 'r2', qty: 10 }]);
    // Reading is enough to have the waiting change worked in, even while the grid is still out of
    // sight: 0, 8, 10.
    expect(grid.item.all.map(({ kid }) => kid)).toEqual(['new', 'r0', 'r2']);
  });

  test.each([true, false])('what came to the top last stands first, also of several updates (seen: %s)', (isSeen) => {
    const data = new GridData(rows(1), { noRenderLazy: true });
    const { clock, grid, keys } = shown({ data, flatten: true });
    grid.index.see(isSeen);
    // Each batch goes above the earlier ones but keeps its own order. Removing `new` leaves `new
    // too` in its place, and the later change of `old` doesn't move it.
    for (const kid of ['old', 'new', 'newest']) data.unshift([{ kid }, { kid: `${kid} too` }]);
    data.remove('new');
    data.push([{ kid: 'old', qty: 1 }]);
    clock.advance(FRAME);
    grid.index.see(true);
    expect(keys()).toEqual(['newest', 'newest too', 'new too', 'old', 'old too', 'r0']);
  });

  test('a row that comes to the top, changes and leaves while nobody looks does what it would have done', () => {
    const data = new GridData(rows(1, 2), { noRenderLazy: true });
    const { grid, keys } = shown({ data, flatten: true });
    grid.index.see(false);
    data.unshift([{ kid: 'top', qty: 1 }]);
    data.remove('r0');
    // more than are kept one by one
    for (let at = 0; at < 12_000; at++) data.push([{ kid: 'top', qty: at }]);
    // r0 was removed before, so this is a new row at the end and not a change at its old place on
    // top. That must survive the thousands of changes around it.
    data.push([{ kid: 'r0', qty: 7 }]);
    for (let at = 0; at < 12_000; at++) data.push([{ kid: 'r1', qty: at }]);
    grid.index.see(true);
    expect(keys()).toEqual(['top', 'r1', 'r0']);
    expect(grid.getItemByKey('r1')).toMatchObject({ qty: 11_999 });
  });

  test('a pass that takes long leaves the page alone for longer, but not what the user does', () => {
    const data = new GridData(rows(1, 2), { noRenderLazy: true });
    const clock = new ManualClock();
    // A clock that adds the time which comparisons pretend to take. `worked` is declared further
    // down, which is fine because these functions are first called after that.
    const slow = {
      ...{ now: () => clock.now() + worked, passed: () => clock.passed() + worked, counted: () => worked },
      ...{ after: clock.after.bind(clock), every: clock.every },
    };
    let worked = 0;
    const leafSortFunc = () => {
      worked += 20;
      return 0;
    };
    const sortHandler = () => ({ leafSortFunc });
    const all = { name: 'slow', headers: [{ title: 'qty', label: '数量' }], data, flatten: true };
    const frames = { next: (run: () => void) => clock.after(FRAME, run) };
    const sort = { sortKey: 'qty', asc: true };
    const grid = new GridStore({ sortHandler }, { ...all, sort }, { clock: slow, frames });
    grid.start();
    clock.advance(FRAME);
    const { version } = grid.index;
    data.push([{ kid: 'r0', qty: 3 }]);
    // Three frames would do for a quick pass. After a slow one the grid waits longer, so the
    // version hasn't moved.
    clock.advance(3 * FRAME);
    expect(grid.index.version).toBe(version);
    // Sorting is the user's doing and is done with the next frame. It takes the waiting change
    // along, hence one new version and not two.
    grid.reSort();
    clock.advance(FRAME);
    expect(grid.index.version).toBe(version + 1);
    // The time of day jumps far back. A pause measured by it would last about an hour longer;
    // measured by the time that has passed it is over within a second.
    clock.setNow(-3_600_000);
    data.push([{ kid: 'r0', qty: 4 }]);
    clock.advance(1000 + FRAME);
    expect(grid.index.version).toBe(version + 2);
  });

  test('rows of a store with a key of its own', () => {
    const data = new GridData<GridRow>([{ sno: 's2' }, { sno: 's1' }], { primary: 'sno', noRenderLazy: true });
    const { clock, grid, keys } = shown({ data, flatten: true });
    data.push([{ sno: 's1', qty: 1 }]);
    clock.advance(FRAME);
    expect(keys()).toEqual(['s2', 's1']);
    expect(grid.getItemByKey('s1')).toEqual({ sno: 's1', qty: 1 });
  });

  test('plain rows are read again with every render, and an observable list when it changes', () => {
    const { clock, update, keys } = shown({ data: rows(1, 2, 3), flatten: true });
    update({ data: rows(1) });
    expect(keys()).toEqual(['r0']);
    update({ data: rows(4, 5), mode: 'increment' });
    // The mode isn't repeated but still holds, because `update` keeps earlier props. So r9 is
    // added to r0 and r1 instead of replacing them.
    update({ data: [{ kid: 'r9' }] });
    expect(keys()).toEqual(['r0', 'r1', 'r9']);

    const list = observable.array(rows(1, 2), { deep: false });
    const grid = shown({ data: list, flatten: true });
    // r1 is now in the list twice and becomes one row, with the quantity of the first and the name
    // of the second. The expected order goes by key with its digits read as a number: r2 stands
    // before r10, although it was pushed after it.
    list.push({ kid: 'r1', name: 'new' }, { kid: 'r10' }, { kid: 'r2' });
    clock.advance(0);
    grid.clock.advance(50 + FRAME);
    expect(grid.keys()).toEqual(['r0', 'r1', 'r2', 'r10']);
    expect(grid.grid.getItemByKey('r1')).toEqual({ kid: 'r1', qty: 2, name: 'new' });
  });
});

test('new rows to type in stay on top, whatever happens to the others, until they are dropped', async () => {
  const data = new GridData(rows(1, 2), { noRenderLazy: true });
  const clock = new ManualClock(5000);
  const edit = new GridEdit(clock);
  const search = { onFilter: (row: GridRow) => Number(row['qty']) < 5 };
  // Filter, group and sort would each take the new rows from the top: 9 and 8 don't pass the limit
  // of 5, belong into a closed group, and come last in ascending order.
  const group = (row: GridRow) => ({ id: 'closed', group: Number(row['qty']) > 5 });
  const grid = shown({ data, edit, search, group, autoCollapse: true, sort: { sortKey: 'qty', asc: true } });
  const adding = edit.unshift([{ qty: 9 }, { qty: 8 }]);
  grid.clock.advance(FRAME);
  const [first, second] = (await adding).map(({ kid }) => kid as string);
  // The clock of the edit stands still, so keys that came from the time alone would be equal.
  expect(first).not.toBe(second);
  expect(edit.value(first!)).toEqual({ data: { kid: first, qty: 9 }, isNew: true });
  // The new rows aren't in the store yet, so replacing everything in it must not touch them.
  data.replace(rows(3));
  grid.clock.advance(FRAME);
  expect(new Set(grid.keys().slice(0, 2))).toEqual(new Set([first, second]));
  edit.delete(first!);
  grid.clock.advance(FRAME);
  expect(grid.keys()).toEqual([second, 'r0']);
  expect(edit.current().map(({ id }) => id)).toEqual([second]);
});

describe('ticks and focus', () => {
  test('rows keep their ticks, new ones come ticked when told to, and gone ones lose them', () => {
    const data = new GridData(rows(1, 2), { noRenderLazy: true });
    const { clock, grid } = shown({ data, flatten: true, autoChecked: true });
    grid.selected.set('r0', false);
    data.push([{ kid: 'r0', qty: 5 }, { kid: 'new' }]);
    data.remove('r1');
    clock.advance(FRAME);
    // r0 was changed but isn't new, so `autoChecked` leaves it unticked. r1 took its tick along.
    expect(grid.selected.keys).toEqual(['new']);
    expect(grid.selected.values).toEqual([false, true]);
  });

  test('the header box clears a partial state, disabled rows too, and then ticks what may be ticked', () => {
    const isDisabledCheck = (row: GridRow) => row['qty'] === 2;
    const { grid, control } = shown({ data: rows(1, 2, 3), flatten: true, checkable: true }, { isDisabledCheck });
    // Setting a tick directly doesn't ask whether the box is disabled, which is how a disabled row
    // comes to be ticked here. One of three makes a partial state.
    grid.selected.set('r1', true);
    expect(grid.checks.isPartOfAll).toBe(true);
    control.toggleCheckAll();
    expect(grid.selected.keys).toEqual([]);
    control.toggleCheckAll();
    expect(grid.selected.keys).toEqual(['r0', 'r2']);
    control.toggleCheck(grid.recordAt(1)!);
    expect(grid.selected.get('r1')).toBe(false);
  });

  test('a partly ticked group is cleared as a whole, and ticks only what may be ticked', () => {
    const data = [
      { kid: 'a', projectid: 'p' },
      { kid: 'b', projectid: 'p' },
      { kid: 'c', projectid: 'q', isDone: true },
      { kid: 'd', projectid: 'q' },
    ];
    const isDisabledCheck = (row: GridRow) => row['isDone'] === true;
    const { grid, control } = shown({ data, checkable: true }, { isDisabledCheck });
    // The lines are p, a, b, q, c, d, so 3 is the group q. Its member c is disabled, so d alone is
    // ticked and the group is partly ticked.
    control.toggleCheck(grid.recordAt(3)!);
    expect([grid.selected.keys, grid.checks.isPart('q')]).toEqual([['d'], true]);
    grid.selected.clear();
    grid.selected.set('a', true);
    control.toggleCheck(grid.recordAt(0)!);
    expect(grid.selected.keys).toEqual([]);
    control.toggleCheck(grid.recordAt(0)!);
    expect(grid.selected.keys).toEqual(['a', 'b']);
    expect(grid.item.group[0]!.selected).toBe(true);
  });

  test('grids that share their ticks count the same ones', () => {
    const map = { selected: new GridSelected() };
    const data = new GridData(rows(1, 2, 3), { noRenderLazy: true });
    const [one, other] = [shown({ data, map, checkable: true }), shown({ data, map, checkable: true })];
    one.control.toggleCheck(one.grid.recordAt(1)!);
    data.remove('r0');
    for (const { clock } of [one, other]) clock.advance(FRAME);
    expect([one.grid.selectedCount, other.grid.selectedCount, other.grid.isHeaderPartChecked]).toEqual([1, 1, true]);
    other.control.toggleCheckAll();
    expect([one.grid.selectedCount, other.grid.selectedCount]).toEqual([0, 0]);
  });

  test('of grids that share their ticks the one on screen says which rows are meant, and its sums follow its own filter', () => {
    const map = { selected: new GridSelected() };
    const data = new GridData(rows(1, 2, 3), { noRenderLazy: true });
    const hiding = (qty: number) => ({ onFilter: (row: GridRow) => row['qty'] !== qty });
    const one = shown(
      { data, map, checkable: true, flatten: true, search: hiding(1) },
      { sums: { qty: ({ qty }) => qty } },
    );
    const other = shown({ data, map, checkable: true, flatten: true });
    // Ticked in the grid that shows r0. The other one hides it, so there the tick must not count
    // as a selected row.
    other.grid.selected.set('r0', true);
    other.update({ search: hiding(2) });
    other.grid.see(false);
    one.grid.see(true);
    const ticked = () => one.grid.item.selected.map(({ kid }) => kid);
    expect(ticked()).toEqual([]);
    // The first line is r1 with 2, because r0 is filtered out here. The filter of the hidden grid,
    // which refuses r1, has no say.
    one.control.toggleCheck(one.grid.recordAt(0)!);
    expect(ticked()).toEqual(['r1']);
    const told: unknown[] = [];
    const stop = autorun(() => told.push(one.grid.sums.shown['qty']));
    one.update({ search: hiding(3) });
    stop();
    // At first 2 + 3 = 5 and in the end 1 + 2 = 3. Values in between aren't compared, because the
    // sum may be told more than once on the way.
    expect([told[0], told.at(-1)]).toEqual([5, 3]);
  });

  test('where rows have no boxes the one with the focus is meant for as long as it is in sight', () => {
    const { grid, control, update } = shown({ data: new GridData(rows(1, 2)), flatten: true });
    const meant = () => grid.item.selected.map(({ kid }) => kid);
    control.setSelection('r0');
    expect(meant()).toEqual(['r0']);
    // Hiding a row doesn't take its focus away, it only keeps the row from being handed out. That
    // is why r0 is back below without being selected again.
    update({ search: { onFilter: ({ qty }: GridRow) => qty !== 1 } });
    expect(meant()).toEqual([]);
    update({ search: undefined });
    expect(meant()).toEqual(['r0']);
  });

  test('rows are handed out with their values, and with what is worked out besides, but never as drawings', () => {
    // An object with `$$typeof` is all that the grid looks for to recognise a drawing, so no real
    // element is needed.
    const drawing = { $$typeof: Symbol('drawn') };
    const data = [{ kid: 'a', side: '0B', part: 0.5, name: '' }];
    const dataForRow = (row: GridRow) => ({ ...row, side: '买入', part: drawing, name: '瑞兰', side_S: '买' });
    const headers = ['side', 'part', 'name', 'extra'].map((title) => ({ title, label: title }));
    const { grid, control } = shown({ data, headers, flatten: true }, { dataForRow });
    control.setSelection('a');
    // Stored values win: 0B over its text and 0.5 over the drawing. The stored name is empty, so
    // the shown one takes its place, and `side_S` exists only in the view. `extra` ends up
    // undefined, which `toEqual` treats as missing.
    expect(grid.item.selected).toEqual([{ kid: 'a', side: '0B', part: 0.5, name: '瑞兰', side_S: '买' }]);
    // Here the texts win, and only the drawing is replaced by the stored 0.5.
    expect(grid.item.export).toEqual([{ kid: 'a', side: '买入', part: 0.5, name: '瑞兰', side_S: '买' }]);
  });

  test('the focused row keeps the focus where it goes, until it is gone', () => {
    const data = new GridData(rows(1, 2, 3), { noRenderLazy: true });
    const { clock, grid, control } = shown({ data, flatten: true, sort: { sortKey: 'qty', asc: true } });
    control.setSelection('r0');
    data.push([{ kid: 'r0', qty: 9 }]);
    clock.advance(FRAME);
    expect([grid.selected.focus, grid.selected.foucsIndex]).toEqual(['r0', 2]);
    data.remove('r0');
    clock.advance(FRAME);
    expect([grid.selected.focus, grid.selected.foucsIndex]).toEqual([null, -1]);
  });

  test('a grid that comes back finds ticks, focus, sort and scroll position', () => {
    const data = new GridData(rows(...Array.from({ length: 100 }, (_, at) => at)));
    const first = shown({ name: 'orders', data, flatten: true });
    first.grid.table.measure(100, 270);
    first.grid.selected.set('r3', true);
    // Ten rows fit, so half of them go above row 50 and the view begins with row 45, the offset
    // that the second grid is expected to find.
    first.control.setSelection('r50', undefined, true);
    first.grid.sortBy(first.grid.headers[0]!);
    first.grid.dispose();
    data.remove('r3');
    const again = shown({ name: 'orders', data, flatten: true });
    expect(again.grid.sortMap[0]!.sortKey).toBe('qty');
    expect(again.grid.selected.focus).toBe('r50');
    expect(again.grid.table.offset).toBe(45);
  });
});

describe('the view', () => {
  // Half a view goes above the located row: 50 - 10 = 40. For row 3 that would be negative and
  // becomes 0; for row 99 it would be 89, but with 20 rows in view the last possible start is 80.
  test.each([
    ['locating row 50 of a view of 20 rows puts row 40 first', 20, 50, 40],
    ['locating row 3 puts row 0 first', 20, 3, 0],
    ['the end stays the end', 20, 99, 80],
  ])('%s', (_, fits, position, first) => {
    const { grid, control } = shown({ data: rows(...Array(100).keys()), flatten: true, isUseKidSort: false });
    grid.table.measure(grid.itemsCount, fits * 27);
    control.locateItem(`r${position}`);
    expect(grid.table.offset).toBe(first);
    expect(grid.selected.foucsIndex).toBe(position);
  });

  test('scrolled by 100 px it begins with row 3, 19 px above the edge', () => {
    const { grid, control } = shown({ data: rows(...Array(100).keys()), flatten: true });
    grid.table.measure(grid.itemsCount, 270);
    control.scrollTo(100);
    // Three rows of 27 px are 81, and 19 px of the fourth are already above the edge.
    expect([grid.table.offset, grid.table.shift]).toEqual([3, 19]);
  });

  test('keys move the focus and keep it in sight; a page leaves one row to hold on to', () => {
    const { grid, control } = shown({ data: rows(...Array(25).keys()), flatten: true });
    grid.table.measure(grid.itemsCount, 270);
    const focus = () => [grid.selected.foucsIndex, grid.table.scroll / 27];
    control.setSelection(null, 9);
    control.selectNext();
    // Row 10 ends at 297 px and the view at 270, so it scrolls by those 27 px, one row.
    expect(focus()).toEqual([10, 1]);
    control.pageDown();
    // Ten rows fit and a page moves nine: the focus goes from 10 to 19 and the view from 1 to 10.
    // The next page is stopped by the last row after five.
    expect(focus()).toEqual([19, 10]);
    control.pageDown();
    expect(focus()).toEqual([24, 15]);
    control.selectNext();
    expect(focus()).toEqual([24, 15]);
    control.pageUp();
    expect(focus()).toEqual([15, 6]);
    // An object isn't a key, and at -1 there is no row to take one from, so the focus is cleared.
    control.setSelection({}, -1);
    expect(grid.selected.focus).toBeNull();
  });

  test('the rows behind the last one are asked for by keys too', () => {
    let asked = 0;
    const onScrollToBottom = () => asked++;
    const { grid, control } = shown({ data: rows(...Array(25).keys()), flatten: true, onScrollToBottom });
    grid.table.measure(grid.itemsCount, 270);
    const asks = (run: () => void) => {
      asked = 0;
      run();
      return asked;
    };
    control.setSelection(null, 3);
    expect([asks(() => control.selectNext()), asks(() => control.pageDown())]).toEqual([0, 0]);
    expect(asks(() => control.selectLast())).toBe(1);
    // The focus is already on the last row and can't move, yet each key asks once more for what
    // comes behind it. Going up doesn't ask.
    expect([asks(() => control.selectNext()), asks(() => control.pageDown())]).toEqual([1, 1]);
    expect([asks(() => control.pageUp()), asks(() => control.selectPrevious())]).toEqual([0, 0]);
  });
});
