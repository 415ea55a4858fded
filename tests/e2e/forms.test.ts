// Forms and their fields (kit/page), by the keyboard alone.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import type { Form } from '../../base/ui/common/form/form';
import { findChromium } from '../../shell/node/chromium';
import { buildShow } from './kit/show.mjs';

/** What the sections hand out. */
declare const forms: { order: Form; grown: Form; sent: Record<string, unknown>[] };
/**
 * Lets a test settle by hand when a search gets its answer, and so in which order the answers
 * come.
 */
declare const late: { answer(text: string): void };

/**
 * One browser and one page serve all the tests here. The page is loaded anew before each test, so
 * that values, focus and sent orders of one test do not reach the next.
 */
let folder: string;
let address: string;
let browser: Browser;
let page: Page;

// The clipboard permissions are for paste, which copies and pastes through the real clipboard.
beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'forms-'));
  address = await buildShow(folder);
  browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
  const context = await browser.newContext({ permissions: ['clipboard-read', 'clipboard-write'] });
  page = await context.newPage();
});
// If the launch fails there is no browser to close, but the folder must still go.
afterAll(async () => {
  await browser?.close();
  rmSync(folder, { recursive: true, force: true });
});

const show = async (section: string) => {
  await page.goto(`${address}?section=${section}`);
  await page.locator('.show-section').waitFor();
};
/**
 * Without exact, a label also matches as part of a longer one: '账户0' would find '多个账户0' too, and
 * Playwright refuses an action on two elements.
 */
const field = (name: string) => page.getByLabel(name, { exact: true });
/**
 * Tells the focused field by its name attribute. Where the body has the focus this is undefined,
 * not an error.
 */
const focused = () => page.evaluate(() => (document.activeElement as HTMLInputElement).name);
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/** Ctrl+V of what another program has copied. */
const paste = async (text: string) => {
  // Copying needs a selection, and selecting in the textarea takes the focus from the field. So
  // the field is remembered, focused again and selected whole, and the paste replaces its value
  // instead of adding to it. The field must have the focus before paste is called.
  await page.evaluate((copied) => {
    const before = document.activeElement as HTMLInputElement;
    const source = document.body.appendChild(document.createElement('textarea'));
    source.value = copied;
    source.select();
    document.execCommand('copy');
    source.remove();
    before.focus();
    before.select();
  }, text);
  await press('Control+v');
};

describe('fields', () => {
  beforeEach(() => show('fields'));

  it('a number keeps its separators and the caret, and steps by the arrows', async () => {
    const price = field('价格0');
    await price.focus();
    await press('Control+a');
    // The x is dropped, and so is the third decimal: 12345x.678 becomes 12,345.67.
    await page.keyboard.type('12345x.678');
    expect(await price.inputValue()).toBe('12,345.67');
    // Three steps from the start put the caret behind '12,'. Backspace there must take the digit 2
    // and not just the separator, which would come straight back. The 9 typed next shows that the
    // caret stayed behind the 1.
    await press('Home', 'ArrowRight', 'ArrowRight', 'ArrowRight', 'Backspace');
    expect(await price.inputValue()).toBe('1,345.67');
    await page.keyboard.type('9');
    expect(await price.inputValue()).toBe('19,345.67');
    await press('ArrowUp');
    expect(await price.inputValue()).toBe('19,345.68');
    // An empty price has nothing to step from, so the arrow leaves it empty.
    await press('Control+a', 'Delete', 'ArrowUp');
    expect(await price.inputValue()).toBe('');
    await field('数量0').focus();
    await press('ArrowUp', 'ArrowDown', 'ArrowDown');
    expect(await field('数量0').inputValue()).toBe('1,100');
    // A step leaves the number selected, so typing replaces it: 400, not 1,100 with 400 behind it.
    await page.keyboard.type('400');
    expect(await field('数量0').inputValue()).toBe('400');
    // Undo brings 400 back selected as well, or the 600 typed next would be added to it.
    await press('Control+a', '7', 'Control+z');
    expect(await field('数量0').inputValue()).toBe('400');
    await page.keyboard.type('600');
    expect(await field('数量0').inputValue()).toBe('600');
    // nobody who types a fraction means ten times as many
    await press('Control+a');
    await page.keyboard.type('1200.5');
    expect(await field('数量0').inputValue()).toBe('1,200');
    await press('Control+a');
    await page.keyboard.type('300');
    expect(await field('数量0').inputValue()).toBe('300');
  });

  it('a pasted number is taken whole, or refused aloud', async () => {
    const [price, num] = [field('价格0'), field('数量0')];
    await price.focus();
    await paste('1,000.50');
    expect(await price.inputValue()).toBe('1,000.50');
    await num.focus();
    // A fraction of zeros is still a whole number and is taken as 100. With 100.50 the field is
    // emptied and marked invalid.
    await paste('100.00');
    expect(await num.inputValue()).toBe('100');
    await paste('100.50');
    // the number before must not go out in its place
    expect([await num.inputValue(), await num.getAttribute('aria-invalid')]).toEqual(['', 'true']);
    expect(await page.getByRole('alert').textContent()).toContain('不是整数');
  });

  it('a step that leads nowhere marks the number at once, not when something else is drawn', async () => {
    const num = field('数量0');
    // The step up from 9,000,000 changes nothing, yet the number must be selected at once, as
    // after a step that does.
    await num.fill('9000000');
    await press('ArrowUp');
    expect(await page.evaluate(() => String(getSelection()))).toBe('9,000,000');
    await press('End');
    // click() from a script leaves the focus in the field, so Backspace still goes there. It must
    // take one digit, 9,000,000 to 900,000; a selection that came late would make it empty the
    // field.
    await page.evaluate(() => document.querySelector<HTMLElement>('[aria-label=增加]')!.click());
    await press('Backspace');
    expect(await num.inputValue()).toBe('900,000');
  });

  it('of a hundred thousand options only those in sight are drawn, and the keys reach them all', async () => {
    const account = field('账户0');
    await account.click();
    // Going up from the top comes round to the last option, which has to be drawn for that
    // although it was far out of sight.
    await press('ArrowUp', 'ArrowUp');
    const last = page.getByRole('option', { name: '66099999' });
    await last.waitFor();
    expect(await page.getByRole('option').count()).toBeLessThan(20);
    await press('Enter');
    expect(await account.inputValue()).toContain('66099999');

    await field('多个账户0').click();
    await page.keyboard.type('6600000');
    await press('Enter', 'Escape', 'Tab');
    expect(await field('多个账户0').inputValue()).toBe('已选 9 项');
  });

  it('a security field begins with a code, tells what is chosen, and is emptied from outside', async () => {
    const stock = field('证券查找');
    // The name or code is filled in some time after the page is there, hence the poll.
    await expect.poll(() => stock.inputValue()).toBe('600519');
    await stock.focus();
    // While letters are typed no security is chosen and the code is empty. Only Enter takes the
    // match.
    await page.keyboard.type('nyyy');
    expect(await page.locator('#code').textContent()).toBe('');
    await press('Enter');
    expect(await page.locator('#code').textContent()).toBe('600276');
    await page.getByRole('button', { name: '清除证券' }).click();
    expect(await stock.inputValue()).toBe('');
  });

  it('a day is typed or reached by the arrows, and one that is none is refused aloud', async () => {
    const day = field('日期0');
    await day.focus();
    await press('ArrowDown', 'ArrowDown', 'ArrowRight', 'PageDown', 'Enter');
    expect(await day.inputValue()).toBe('2026-02-13');
    await press('Control+a');
    // February has no 30th, so on leaving the field the day before comes back, and the alert says
    // why.
    await page.keyboard.type('2026-2-30');
    await press('Tab');
    expect(await day.inputValue()).toBe('2026-02-13');
    expect(await page.getByRole('alert').textContent()).toContain('不是有效日期');
    // The day is filled into one field and read from the other, in the written form: 20260302
    // becomes 2026-03-02.
    await day.fill('20260302');
    expect(await field('日期1').inputValue()).toBe('2026-03-02');
  });

  it('a time leads from part to part', async () => {
    await field('时间0时').focus();
    // 75 is more than an hour can be and becomes 23, and two digits lead on to the minutes, which
    // take 05. ArrowDown then turns the seconds to 59 without taking a minute away, ArrowLeft goes
    // back, and ArrowUp makes 05 into 06.
    await page.keyboard.type('75');
    await page.keyboard.type('05');
    await press('ArrowDown', 'ArrowLeft', 'ArrowUp');
    const parts = ['时', '分', '秒'].map((part) => field(`时间1${part}`).inputValue());
    expect(await Promise.all(parts)).toEqual(['23', '06', '59']);
  });

  it('the latest search wins, and Enter takes what is still on its way', async () => {
    const stock = field('远程证券');
    await stock.focus();
    await page.keyboard.type('6005');
    await page.keyboard.type('1');
    await press('Enter');
    // Enter was pressed before either answer was there. The newer search is answered first and the
    // older one after it, so a field that took whatever came last would end with the wrong
    // security.
    await page.evaluate(() => {
      late.answer('60051');
      late.answer('6005');
    });
    await expect.poll(() => stock.inputValue()).toBe('600514');
  });
});

describe('forms', () => {
  beforeEach(() => show('forms'));
  const sent = () => page.evaluate(() => forms.sent.map(({ num, price }) => `${num}@${price}`));

  it('an order is written and sent by the keyboard, once', async () => {
    await field('证券代码').focus();
    await page.keyboard.type('rljy');
    await press('Enter', 'Tab', 'Tab', 'Tab');
    await page.keyboard.type('1700');
    await press('Tab');
    await page.keyboard.type('1200');
    // The price of 1700 is above the limit: nothing is sent, the focus goes back to the price, and
    // the message stands there once.
    await press('Enter');
    expect([await sent(), await focused()]).toEqual([[], 'price']);
    expect(await page.getByText('价格高于涨停价').count()).toBe(1);
    // what follows at once is taken for the same press
    await page.keyboard.type('1482.6', { delay: 20 });
    // Keydown without keyup is what a held key repeats. Five of them may send one order only.
    for (let times = 0; times < 5; times++) await page.keyboard.down('Enter');
    await page.keyboard.up('Enter');
    expect(await sent()).toEqual(['1200@1482.6']);
  });

  it('Enter behind a code takes the security only, and what was typed into a list is never sent as something else', async () => {
    await page.evaluate(() => forms.order.set({ price: '1482.6' }));
    await field('证券代码').focus();
    await page.keyboard.type('600519');
    // With the number set the order is complete, so nothing but the rule that this Enter belongs
    // to the security keeps it from being sent.
    await page.evaluate(() => forms.order.set({ num: '100' }));
    await press('Enter');
    expect(await sent()).toEqual([]);

    const submit = () => page.evaluate(() => forms.order.submit());
    await field('价格类型').fill('市场');
    // The entries are awaited from left to right, so what was sent and where the focus is are read
    // after the submit has ended.
    expect([await submit(), await sent(), await focused()]).toEqual([false, [], 'priceMode']);
    await field('价格类型').fill('限');
    expect([await submit(), await sent()]).toEqual([true, ['100@1482.6']]);
  });

  it('a number that is told while its user is there gives way to the one that he types', async () => {
    await page.evaluate(() => forms.order.set({ num: '0' }));
    await field('委托数量').focus();
    await page.evaluate(() => forms.order.set({ num: '3000000' }));
    await expect.poll(() => field('委托数量').inputValue()).toBe('3,000,000');
    // The number set from outside is selected in the focused field, so 500 replaces 3,000,000 and
    // is not added to it.
    await page.keyboard.type('500');
    expect(await field('委托数量').inputValue()).toBe('500');
  });

  it('while another security is typed, the old one can not be ordered', async () => {
    await field('证券代码').focus();
    await page.keyboard.type('600519');
    const stock = () => page.evaluate(() => (forms.order.$('stock').value as { name?: string } | undefined)?.name);
    expect(await stock()).toBe('瑞兰酒业');
    // A code with five digits left names no security, so the value is gone at once, though the
    // field was not left. Escape gives up the typing and brings the security back.
    await press('Backspace');
    expect(await stock()).toBeUndefined();
    await press('Escape');
    expect(await stock()).toBe('瑞兰酒业');
  });

  it('fields that arrive at run time are filled in and checked like the others', async () => {
    await page.getByRole('button', { name: '添加字段' }).click();
    await field('管理机构').fill('7');
    // The first Enter stops at the added field. Once that is filled, the next one stops at orgid,
    // whose number is in use; that answer takes time, hence the poll.
    await press('Enter');
    expect(await focused()).toBe('field0');
    // what follows at once is taken for the same press
    await page.keyboard.type('xy', { delay: 60 });
    await press('Enter');
    await expect.poll(focused).toBe('orgid');
    expect(await page.getByText('编号已被使用').count()).toBe(1);
    await page.getByRole('button', { name: '删除字段' }).click();
    // A removed field must take its value with it, or field0 would still be among the values.
    expect(await page.evaluate(() => Object.keys(forms.grown.values))).toEqual(['orgid', 'amount', 'code']);
  });
});
