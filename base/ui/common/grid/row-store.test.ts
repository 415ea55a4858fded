/*
 * Drives the row store with a hand-moved clock and compares what its listener is told with what
 * its getters answer. Each test builds its own store and changes rows; a lazy store tells of them
 * only once the clock has advanced far enough. Added rows can be read at once, while removals and
 * `size` wait for the update.
 */
import { describe, expect, test } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { GridData, type GridDataOptions, type Update } from './row-store';

function stored(options: GridDataOptions = {}) {
  const clock = new ManualClock(1000);
  // Null brings no rows, so the constructor replaces nothing and the first update has `reset:
  // false`.
  const data = new GridData(null, { clock, ...options });
  const updates: Update[] = [];
  data.onUpdate((update) => updates.push(update));
  return { clock, data, updates };
}

const told = ({ changes }: Update) =>
  changes.map(({ action, id, reverse }) => `${action} ${id}${reverse ? ' top' : ''}`);

describe('the row store', () => {
  test('merges a row into the object that came first and tells each key once', () => {
    const { clock, data, updates } = stored();
    const first = { kid: 'a', qty: 1, name: 'x' };
    data.push([first, { kid: 'b' }]);
    data.update({ kid: 'a', qty: 2 });
    expect(updates).toEqual([]);
    clock.advance(10);
    // Noting `a` again drops its earlier change and puts the new one last, hence `b` first.
    expect(updates.map(told)).toEqual([['add b', 'add a']]);
    expect(data.get('a')).toBe(first);
    expect(first).toEqual({ kid: 'a', qty: 2, name: 'x' });
    expect(data.size).toBe(2);
  });

  test('puts new rows on top in the order given', () => {
    const { data } = stored();
    data.push([{ kid: 'c' }]);
    // Merged from the end, b then a; reading the front newest first restores a, b.
    data.unshift([{ kid: 'a' }, { kid: 'b' }]);
    expect(data.changes.map(({ id, reverse }) => [id, reverse])).toEqual([
      ['a', true],
      ['b', true],
      ['c', false],
    ]);
    // a grid that is shown later finds them there too
    data.unshift([{ kid: 'z' }]);
    expect(data.keys).toEqual(['z', 'a', 'b', 'c']);
    expect(data.map(({ kid }) => kid)).toEqual(data.keys);
  });

  test('the last word on a key counts, in either order', () => {
    const { clock, data, updates } = stored();
    data.push([{ kid: 'a' }, { kid: 'b' }]);
    data.remove('a');
    data.remove('b');
    // `b` is still stored, as its removal waits for the update; this change takes the removal's
    // place.
    data.unshift([{ kid: 'b' }]);
    clock.advance(10);
    expect(updates.map(told)).toEqual([['add b top', 'remove a']]);
    expect(data.keys).toEqual(['b']);
    expect(data.value).toEqual([{ kid: 'b' }]);
  });

  test('a replacement stays one when more rows follow at once', () => {
    const { clock, data, updates } = stored();
    data.push([{ kid: 'old' }]);
    clock.advance(10);
    data.replace([{ kid: 'a' }, { kid: 'b' }], (row) => row['kid'] !== 'b');
    data.push([{ kid: 'c' }]);
    clock.advance(10);
    expect(updates.map(({ reset }) => reset)).toEqual([false, true]);
    // `old` gets no removal of its own: `reset` stands for it.
    expect(told(updates[1]!)).toEqual(['add a', 'add c']);
  });

  test.each([
    ['a change every 5 ms', {}, 5, 100],
    ['in light mode', { isLightMode: true }, 50, 1000],
  ])('%s can not keep the grid waiting for ever', (_, options, pause, longest) => {
    const { clock, data, updates } = stored(options);
    for (let time = 0; time <= longest; time += pause) {
      data.push([{ kid: String(time) }]);
      clock.advance(pause);
    }
    // Pushes 5 ms apart keep putting off the 10 ms pause, but 100 ms after the first change the
    // update goes out. The push at 100 starts a second burst.
    expect(updates).toHaveLength(1);
    clock.advance(longest);
    expect(updates).toHaveLength(2);
    expect(clock.pending).toBe(0);
  });

  test('light mode waits 300 ms, and nothing waits without laziness', () => {
    const light = stored({ isLightMode: true });
    light.data.push([{ kid: 'a' }]);
    // The wait is measured by `passed`, so setting the time must not stretch it.
    light.clock.setNow(-3_600_000);
    light.clock.advance(299);
    expect(light.updates).toHaveLength(0);
    light.clock.advance(1);
    expect(light.updates).toHaveLength(1);

    const eager = stored({ isLightMode: true, noRenderLazy: true });
    eager.data.push([{ kid: 'a' }]);
    expect(eager.updates).toHaveLength(1);
  });

  test('refuses rows without a key, and doubles when told to', () => {
    const { data } = stored({ primaryKeyVerifyOptions: { shouldNotDuplicated: true } });
    // Only undefined, null and '' are no key, so 0 stays. The second `a` is refused, not merged: n
    // remains 1.
    data.push([{ kid: '' }, { kid: 'a', n: 1 }, { kid: 'a', n: 2 }, { kid: 0 }]);
    expect(data.value).toEqual([{ kid: 'a', n: 1 }, { kid: 0 }]);
  });
});
