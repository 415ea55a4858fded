/*
 * Checks the plugin bar's arithmetic on plain numbers: order, layout, dragging, scrolling and the
 * end of a tag.
 */
import { expect, test } from 'vitest';
import { BarDrag, layoutBar, orderTabs, scrollBy, scrollState, tagOf } from './plugin-bar';

const items = ['A', 'B', 'C', 'D', 'E'].map((id) => ({ id, title: id === 'E' ? '五个字标题' : id }));
/**
 * E isn't measured, and its title of five characters gets the estimate of 86, so the list is 4 *
 * 50 + 86 = 286 high.
 */
const measured = new Map(['A', 'B', 'C', 'D'].map((id) => [id, 50]));

test('home and the default page stand last', () => {
  expect(orderTabs(['DEFAULT', 'A', 'HOME', 'B'])).toEqual(['A', 'B', 'HOME', 'DEFAULT']);
});

// At 110, B opens its gap before D, whose place at 100 lies within 25 of it. At 900 no item is
// near enough, so no gap opens and the height is 50 less.
test.each([
  ['without a drag', undefined, [0, 50, 100, 150, 200], 286],
  ['where it came from', 50, [0, 50, 100, 150, 200], 286],
  ['further down', 110, [0, 110, 50, 150, 200], 286],
  ['above the list', -30, [50, -30, 100, 150, 200], 286],
  ['far below', 900, [0, 900, 50, 100, 150], 236],
])('items make room for B %s', (_where, pos, tops, height) => {
  const dragged = pos === undefined ? undefined : { id: 'B', pos };
  expect(layoutBar(items, measured, dragged)).toEqual({ tops, height });
});

// From 53, a move by 900 ends at place 18, which is cut to 4: seven items less the two that stay
// last, counted from 0.
test.each([
  ['at its own place', 0, undefined, false],
  ['by 5 px', 5, { from: 1, to: 1 }, false],
  ['by 6 px', 6, { from: 1, to: 1 }, true],
  ['above the list', -500, { from: 1, to: 0 }, true],
  ['below the list', 900, { from: 1, to: 4 }, true],
])('an item that is released %s', (_where, distance, moved, isNoClick) => {
  const drag = new BarDrag();
  drag.press('B', 1, 53, { x: 10, y: 60 });
  const begins = [drag.move({ x: 10, y: 60 + distance }), drag.move({ x: 10, y: 60 + distance })];
  expect(begins).toEqual([distance !== 0, false]);
  expect([drag.release({ x: 10, y: 60 + distance }, 7), drag.preventSwitchTab]).toEqual([moved, isNoClick]);
  drag.press('B', 1, 53, { x: 0, y: 0 });
  expect([drag.preventSwitchTab, drag.dragged]).toEqual([false, undefined]);
});

test('the list scrolls between its ends, with arrows only where more is', () => {
  // The list can scroll by 500 - 296 = 204, where the lower arrow goes.
  const sizes = { bar: 400, visible: 296, list: 500 };
  const arrowsAt = (top: number) => {
    const { up, down } = scrollState(top, 500, sizes);
    return [up, down];
  };
  expect([arrowsAt(0), arrowsAt(100), arrowsAt(204)]).toEqual([
    [false, true],
    [true, true],
    [true, false],
  ]);
  expect(scrollState(100, 300, { bar: 400, visible: 400, list: 300 })).toMatchObject({
    offset: 0,
    arrows: 0,
    up: false,
  });
  expect([scrollBy(10, -50, 500, 296), scrollBy(190, 50, 500, 296), scrollBy(0, 50, 100, 296)]).toEqual([0, 204, 0]);
});

test('a tag is shown until its end', () => {
  // Local noon on 1 May, as months count from 0.
  const now = new Date(2024, 4, 1, 12).getTime();
  const tag = (endDate?: string) => tagOf({ showTag: { tagName: '新', endDate } }, now);
  expect([tag(), tag('2024-05-01 12:00:01'), tag('2024-05-01 12:00:00')]).toEqual(['新', '新', '']);
});
