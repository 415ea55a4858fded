/*
 * Bundles a page with two grids, opens it in a real browser and works it by mouse and keyboard.
 * The page hands out its data and grids as globals, so a test can push a change between two halves
 * of a click and then read what the grid made of it. Many tests turn on that: rows are sorted by
 * value, and a pushed price or amount moves a row away from under the pointer. The page is loaded
 * anew before each test, which gives fresh data, clocks and lists of what was pressed.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { build } from 'esbuild';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import type { GridEdit } from '../../base/ui/common/grid/edit';
import type { GridData } from '../../base/ui/common/grid/row-store';
import type { TreeGrid } from '../../base/ui/page/grid/tree-grid';
import { findChromium } from '../../shell/node/chromium';

/** What the page of the test hands out. */
declare const orders: { data: GridData; grid: { current: TreeGrid | null }; typed: string[]; opened: unknown[] };

/**
 * The second grid, with groups, buttons and a field for notes. pressed collects what its buttons
 * and keys did, and drawn tells how much has been drawn so far.
 */
declare const parts: {
  data: GridData;
  grid: { current: TreeGrid | null };
  edit: GridEdit;
  pressed: string[];
  drawn(): number;
};

let folder: string;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'grid-'));
  await build({
    entryPoints: [join(import.meta.dirname, 'grid/page/orders.tsx')],
    outfile: join(folder, 'page.js'),
    bundle: true,
    jsx: 'automatic',
    logLevel: 'warning',
  });
  // esbuild puts the imported styles into page.css beside page.js. The charset is needed because a
  // file has no header to name it, and the script stands behind #root because it runs as soon as
  // it is read.
  const html = '<!doctype html><meta charset="utf-8"><link rel="stylesheet" href="page.css"><div id="root"></div>';
  writeFileSync(join(folder, 'index.html'), `${html}<script src="page.js"></script>`);
  browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
  page = await browser.newPage();
});
afterAll(async () => {
  await browser?.close();
  rmSync(folder, { recursive: true, force: true });
});
beforeEach(async () => {
  await page.goto(`file://${join(folder, 'index.html')}`);
  // The rows come after the load, and the tests measure and click at once.
  await page.locator('.GridRow').first().waitFor();
});

/** The rows in sight from top to bottom, and how far the first stands above the edge. */
const inSight = () =>
  page.evaluate(() => {
    const grid = document.querySelector('[data-name=orders]')!;
    const edge = grid.querySelector('.TbodyWrap')!.getBoundingClientRect();
    const rows = [...grid.querySelectorAll('.GridRow')].map((row) => ({
      top: row.getBoundingClientRect().top - edge.top,
      no: row.querySelector('.no')!.textContent,
    }));
    // Rows need not stand in the document in the order in which they are seen, so they are sorted
    // by where they are.
    rows.sort((a, b) => a.top - b.top);
    return { first: rows[0]!.no, above: -rows[0]!.top, count: rows.length };
  });
const focus = () => page.evaluate(() => orders.grid.current!.map.selected.focus);
const columns = () => page.locator('[data-name=orders] th[data-title]').allTextContents();

it('scrolled by 100 px it begins 19 px into row 3 and draws only what is in sight', async () => {
  await page.mouse.move(300, 100);
  await page.mouse.wheel(0, 100);
  // Three rows of 27 px make 81, and 100 - 81 = 19, so 1003 is cut by 19 px. Of a hundred rows 11
  // are drawn.
  await expect.poll(inSight).toEqual({ first: '1003', above: 19, count: 11 });
  await page.mouse.wheel(0, 1e6);
  await expect.poll(async () => (await inSight()).first).toBe('1090');
});

it('goes to its last row after another page has had the same list with a single one', async () => {
  const show = (display: string) =>
    page.evaluate((to) => {
      document.querySelector<HTMLElement>('[data-name=orders]')!.style.display = to;
      // One frame and 50 ms more, so that the grid has noticed the change of size before the test
      // goes on.
      return new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve, 50)));
    }, display);
  await show('none');
  // pages with the same list share its place
  await page.evaluate(() => orders.grid.current!.store.table.measure(1));
  // Back in sight, the grid has to measure its own rows again. With the single one left in the
  // shared table it could not scroll down to 1090.
  await show('');
  await page.mouse.move(300, 100);
  await page.mouse.wheel(0, 1e6);
  await expect.poll(async () => (await inSight()).first).toBe('1090');
});

it('what is typed into a row stays while the row moves, even out of sight', async () => {
  await page.locator('.GridEditTextInputText').nth(1).click();
  await page.keyboard.type('ab');
  // The list is sorted by price, so 5.5 puts the row at index 5 and 80.5 at index 80, far below
  // what is in sight. The field must keep focus and text all the same: ab, then a c after each
  // move.
  for (const price of [5.5, 80.5]) {
    await page.evaluate((to) => orders.data.push([{ kid: 'o1', price: to }]), price);
    await expect.poll(() => page.evaluate(() => orders.grid.current!.store.getIdxByKey('o1'))).toBe(Math.floor(price));
    await page.keyboard.type('c');
  }
  expect(await page.evaluate(() => orders.typed.at(-1))).toBe('abcc');
});

it('a double click opens the row that was clicked first, also when another one has come there since', async () => {
  const { x, y } = (await page.getByText('1002').boundingBox())!;
  await page.mouse.click(x + 5, y + 5);
  await page.evaluate(() => orders.data.push([{ kid: 'o2', price: 5.5 }]));
  const below = () => page.evaluate((at) => document.elementFromPoint(at.x, at.y)?.textContent, { x: x + 5, y: y + 5 });
  // The second half of the double click may only begin when 1003 really stands under the pointer.
  await expect.poll(below).toBe('1003');
  // clickCount 2 makes the browser take this press, together with the click before, for a double
  // click. It must open and focus o2, where the first click fell.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  expect([await page.evaluate(() => orders.opened), await focus()]).toEqual([['o2'], 'o2']);
});

it('a press means the row that it began on, also when another one comes there before the button is up', async () => {
  // The tick box and a plain cell are tried in turn, as a press on one ticks the row and on the
  // other moves the focus.
  for (const [kid, cell] of Object.entries({ o2: '.check_box', o5: '.no' })) {
    const pressed = page.locator('.GridRow', { hasText: `100${kid.slice(1)}` }).locator(cell);
    const before = (await pressed.boundingBox())!;
    await page.mouse.move(before.x + 5, before.y + 5);
    await page.mouse.down();
    await page.evaluate((id) => orders.data.push([{ kid: id, price: 7.5 }]), kid);
    // The button is held until the row has moved; released earlier, the press would begin and end
    // on the same row and show nothing.
    await expect.poll(async () => (await pressed.boundingBox())!.y).not.toBe(before.y);
    await page.mouse.up();
  }
  expect(await page.evaluate(() => orders.grid.current!.item.selected.map((row) => row['kid']))).toEqual(['o2']);
  expect(await focus()).toBe('o5');
});

/** As a machine that wakes after an hour. */
const wake = () =>
  page.evaluate(() => {
    // Both clocks jump, as the page may measure pauses with either. Each now is bound first,
    // because the original fails or misleads without its owner, and because the new one calls it.
    for (const clock of [Date, performance]) {
      const now = clock.now.bind(clock);
      clock.now = () => now() + 3600_000;
    }
  });

it('what is typed on in one breath with the key that woke the machine isn’t half there', async () => {
  await page.locator('.GridEditTextInputText').nth(1).click();
  await wake();
  // Ten keys 150 ms apart last a second and a half, and none of them may get in, or the field
  // would hold the tail of a number. After the 600 ms pause typing counts again, and typed shows
  // exactly a and ab.
  await page.keyboard.type('1234567890', { delay: 150 });
  await page.waitForTimeout(600);
  await page.keyboard.type('ab');
  expect(await page.evaluate(() => orders.typed)).toEqual(['a', 'ab']);
});

it('a double click that wakes the machine opens nothing', async () => {
  await page.getByText('1002').click();
  await wake();
  await page.getByText('1004').dblclick();
  // The focus is still on o2 from the click before the sleep, so the waking clicks did not even
  // choose a row.
  expect([await page.evaluate(() => orders.opened), await focus()]).toEqual([[], 'o2']);
});

it('keys move the focus, tick and open rows; headers sort, move and keep the width they are given', async () => {
  await page.getByText('1002').click();
  // From o2 two steps down lead to o4, which Space ticks and Enter opens. End and Home then go to
  // the last row and to the first, o0.
  for (const key of ['ArrowDown', 'ArrowDown', ' ', 'Enter', 'End', 'Home']) await page.keyboard.press(key);
  expect(await focus()).toBe('o0');
  expect(await page.evaluate(() => [orders.grid.current!.item.selected.length, orders.opened])).toEqual([1, ['o4']]);

  // The list begins in rising order of price, so the first click on the header turns it round and
  // 1099 comes to the top.
  await page.getByText('价格').click();
  await expect.poll(async () => (await inSight()).first).toBe('1099');

  // Dropped one pixel inside the left edge, the column goes before 委托号 and not behind it.
  await page.getByText('备注').dragTo(page.getByText('委托号'), { targetPosition: { x: 1, y: 5 } });
  await expect.poll(columns).toEqual(['备注', '委托号', '价格']);

  // also where the user has made the whole terminal larger
  const header = page.locator('th[data-title=no]');
  for (const zoom of ['1', '1.25']) {
    await page.evaluate((size) => (document.documentElement.style.zoom = size), zoom);
    // Measured after the zoom was set. The edge is gripped 2 px inside and dragged 50 px to the
    // left, and the width on the screen must shrink by the same 50 px at 1.25 too. The -1 allows a
    // difference of less than 5 px.
    const box = (await header.boundingBox())!;
    await page.mouse.move(box.x + box.width - 2, box.y + 10);
    await page.mouse.down();
    await page.mouse.move(box.x + box.width - 52, box.y + 10, { steps: 3 });
    await page.mouse.up();
    await expect.poll(async () => (await header.boundingBox())!.width).toBeCloseTo(box.width - 50, -1);
  }
});

describe('groups with buttons and fields in their rows', () => {
  const panel = () => page.locator('[data-name=parts]');
  // True only when the body of the grid has the focus itself, not a button or field inside it.
  const hasKeys = () => page.evaluate(() => document.activeElement?.matches('[data-name=parts] .TbodyWrap'));
  const selected = () => page.evaluate(() => parts.grid.current!.map.selected.focus);

  it('rests when nothing happens, and a row that fails says so', async () => {
    await expect(panel().locator('.row-fault').allTextContents()).resolves.toHaveLength(1);
    const drawn = await page.evaluate(() => parts.drawn());
    // With nothing touched for 300 ms the count must stand still; a grid that drew itself over and
    // over would raise it.
    await new Promise((resolve) => setTimeout(resolve, 300));
    expect(await page.evaluate(() => parts.drawn())).toBe(drawn);
    expect(await panel().locator('.isGroup .amount').allTextContents()).toEqual(['1.80', '2.20', '2.60']);
  });

  it('sorts, ticks and opens everything by keyboard, and Tab goes down the screen', async () => {
    await panel().locator('.TbodyWrap').focus();
    // Backwards from the body lies the header. Enter ticks all 12 items there, and one column
    // further it folds the groups, which leaves 3 rows.
    await page.keyboard.press('Shift+Tab');
    await page.keyboard.press('Enter');
    expect(await page.evaluate(() => parts.grid.current!.item.selected.length)).toBe(12);
    await page.keyboard.press('ArrowRight');
    await page.keyboard.press('Enter');
    await expect.poll(() => panel().locator('.GridRow').count()).toBe(3);
    await page.keyboard.press(' ');
    await page.keyboard.press('ArrowRight');
    await page.keyboard.press('ArrowRight');
    // The first Enter sorts upwards and the second downwards, so i11 and i8 come first below p2.
    await page.keyboard.press('Enter');
    await page.keyboard.press('Enter');
    await expect
      .poll(() => page.evaluate(() => parts.grid.current!.store.index.index.slice(0, 3)))
      .toEqual(['p2', 'i11', 'i8']);
    await page.keyboard.press('Tab');
    expect(await hasKeys()).toBe(true);
    // Tab must follow the rows as they are sorted on the screen: i11, i8, i5. ArrowDown on the
    // last button then gives the keys back to the grid and goes on to the next row, i2.
    for (const _ of [1, 2, 3]) {
      await page.keyboard.press('Tab');
      await page.keyboard.press('Enter');
    }
    expect(await page.evaluate(() => parts.pressed)).toEqual(['i11', 'i8', 'i5']);
    await page.keyboard.press('ArrowDown');
    expect([await hasKeys(), await selected()]).toEqual([true, 'i2']);
  });

  it('has the keys again after a button and an edit, which Enter keeps and Escape drops', async () => {
    await panel().getByText('撤单').nth(1).click();
    expect(await hasKeys()).toBe(true);
    for (const [key, note] of [
      ['Enter', '急'],
      ['Escape', '无'],
    ]) {
      await page.evaluate(() => parts.edit.set('i3'));
      // Keys go to whatever has the focus, so the field must have it before anything is typed.
      await panel().locator('input:focus').waitFor();
      await page.keyboard.type('急');
      await page.keyboard.press(key!);
      await expect.poll(hasKeys).toBe(true);
      await expect.poll(() => panel().locator('.GridRow .note').nth(2).textContent()).toBe(note);
    }
  });

  it('a button that moves away while it is pressed does its work, and no other one', async () => {
    await panel().getByText('金额').click();
    const button = panel().locator('.GridRow', { hasText: '第6' }).getByText('撤单');
    const before = (await button.boundingBox())!;
    await page.mouse.move(before.x + 5, before.y + 5);
    await page.mouse.down();
    // 9 moves the row down while its button is held, and another row takes its place under the
    // pointer. The press still belongs to i6 alone.
    await page.evaluate(() => parts.data.push([{ kid: 'i6', amount: 9 }]));
    await expect.poll(async () => (await button.boundingBox())!.y).not.toBe(before.y);
    await page.mouse.up();
    expect(await page.evaluate(() => parts.pressed)).toEqual(['i6']);
  });

  it('a press that the page has left out presses no button again', async () => {
    await panel().getByText('金额').click();
    const button = panel().locator('.GridRow', { hasText: '第6' }).getByText('撤单');
    // A proper press on i6, which the grid might remember. The pointer stays where it is.
    await button.click();
    const before = (await button.boundingBox())!;
    await page.evaluate(() => {
      for (const type of ['mousedown', 'click']) {
        // Catching on the window comes before any listener further in, so the grid hears neither
        // the next mousedown nor its click. Each listener goes after one event.
        addEventListener(type, (event) => event.stopImmediatePropagation(), { capture: true, once: true });
      }
      parts.data.push([{ kid: 'i6', amount: 0.95 }]);
    });
    await expect.poll(async () => (await button.boundingBox())!.y).not.toBe(before.y);
    await page.mouse.down();
    await page.mouse.up();
    // Still one entry: the press that was swallowed must not be made good with the i6 of the press
    // before.
    expect(await page.evaluate(() => parts.pressed)).toEqual(['i6']);
  });

  it('hears keys only where it is seen', async () => {
    await page.keyboard.press('F5');
    // The whole list is compared, so an answer from a listener that is out of sight would show as
    // a second entry.
    expect(await page.evaluate(() => parts.pressed)).toEqual(['F5 seen']);
  });
});
