// Every control of the kit on one page (kit/page), used as people use it: by mouse and by keys.
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { BOUNCE, READING } from '../../base/core/common/presses';
import { enterInView } from '../../shell/common/view';
import { findChromium } from '../../shell/node/chromium';
import { asByHand } from './by-hand';
import { buildShow } from './kit/show.mjs';

/**
 * One browser and one page serve all the tests, which therefore run one after another. `show`
 * gives each a new start by loading the page again.
 */
let folder: string;
let address: string;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'kit-'));
  // The page is built into the temporary folder first, since every `show` needs the address that
  // comes out of it.
  address = await buildShow(folder);
  browser = await chromium.launch({ executablePath: findChromium(), args: ['--no-sandbox'] });
  page = asByHand(await browser.newPage());
});
afterAll(async () => {
  // It is undefined if the setup failed before the launch, for instance while the page was built.
  await browser?.close();
  rmSync(folder, { recursive: true, force: true });
});

/**
 * Loading anew empties the answers, removes dialogs and undoes what a test did to styles or
 * listeners.
 */
const show = async (section: string) => {
  await page.goto(`${address}?section=${section}`);
  await page.locator('.show-section').waitFor();
};
/**
 * Exact, since 下单 would otherwise find 下单确认 too.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
/**
 * The answers of one test add up in here, so later expectations repeat the earlier ones in front.
 */
const answers = () => page.locator('#answers').textContent();
/**
 * Counts the elements in the document, so a dialog has to be removed and not merely hidden to be
 * gone.
 */
const dialogs = () => page.locator('dialog').count();
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key);
};
/** As a keyboard sends a key that stays down. */
const hold = async (key: string, times = 5) => {
  for (let count = 0; count < times; count++) await page.keyboard.down(key);
  await page.keyboard.up(key);
};

describe('dialogs', () => {
  beforeEach(() => show('dialogs'));

  it('a held Enter and a double click answer one question, not the next one too', async () => {
    // The first `down` opens the question on the focused button, and the four repeats must not
    // answer it. The next hold answers this question and opens the second, which its repeats must
    // again leave alone.
    await button('连续两问').focus();
    await hold('Enter');
    expect([await answers(), await dialogs()]).toEqual(['', 1]);
    await hold('Enter');
    await expect.poll(answers).toBe('撤销 3 笔委托？是');
    await page.keyboard.press('Escape');
    await expect.poll(answers).toBe('撤销 3 笔委托？是 全部卖出？否');

    await button('连续两问').click();
    // The first click answers and the second falls on the next question, which has to be there
    // still. The pattern looks at the end, as the answers from the keys stand before.
    await button('确认').dblclick();
    await expect.poll(answers).toMatch(/否 撤销 3 笔委托？是$/);
    expect(await dialogs()).toBe(1);
  });

  it('an Enter that bounces answers no question that it has opened', async () => {
    await button('连续两问').click();
    await expect.poll(dialogs).toBe(1);
    // faster than `page` presses, also where the machine takes longer to bring them
    const keyboard = await page.context().newCDPSession(page);
    const begin = Date.now() / 1000;
    // The two presses are stamped 40 ms apart although 200 ms pass after each. A page that went by
    // the time of arrival would take them for separate presses and answer the second question as
    // well.
    for (const at of [0, 0.04]) {
      const key = { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13, timestamp: begin + at };
      await keyboard.send('Input.dispatchKeyEvent', { ...key, type: 'keyDown', text: '\r' });
      await keyboard.send('Input.dispatchKeyEvent', { ...key, type: 'keyUp' });
      await page.waitForTimeout(200);
    }
    expect([await answers(), await dialogs()]).toEqual(['撤销 3 笔委托？是', 1]);
  });

  it('a double click that starts something does not stop it again', async () => {
    // The button turns from 启动 into 停止 under the pointer, so the second click would land on the
    // opposite action.
    await button('启动').dblclick({ delay: 60 });
    await button('停止').waitFor();
    expect(await answers()).toBe('已启动');
  });

  it('a dialog at work hears keys, and leaves only when its owner says so', async () => {
    await button('表单').click();
    // Enter is sent twice from the field and may send the form once. The dialog stays open
    // meanwhile, because sending doesn't close it.
    await page.keyboard.press('Tab');
    await page.keyboard.press('Enter');
    await page.keyboard.press('Enter');
    await expect.poll(answers).toBe('发送限价');
    // `force` skips Playwright's own wait for a button that can be clicked, so the click is really
    // tried while the dialog is at work.
    await button('确认').click({ force: true });
    expect(await answers()).toBe('发送限价');

    await button('说明').click();
    await expect.poll(dialogs).toBe(2);
    // Escape belongs to the upper dialog. The first one closes the explanation and gives the focus
    // back to the button that opened it, and the second one closes the form.
    await page.keyboard.press('Escape');
    await expect.poll(dialogs).toBe(1);
    expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('说明');
    await page.keyboard.press('Escape');
    await expect.poll(dialogs).toBe(0);
  });

  it('the focus goes round inside', async () => {
    await button('表单').click();
    const names: unknown[] = [];
    for (let count = 0; count < 7; count++) {
      names.push(await page.evaluate(() => document.activeElement?.textContent || document.activeElement?.tagName));
      await page.keyboard.press('Tab');
    }
    // An element without text gives its tag name, so the lone BUTTON is the one with an icon. Six
    // places make the round and the seventh entry is the first field again. One more Tab has
    // followed, so two steps back lead from the second field over the first to 关闭.
    expect(names).toEqual(['INPUT', 'INPUT', '说明', '确认', '取消', 'BUTTON', 'INPUT']);
    await page.keyboard.press('Shift+Tab');
    await page.keyboard.press('Shift+Tab');
    expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toBe('关闭');
  });
});

describe('popups', () => {
  beforeEach(() => show('popups'));

  it('Enter confirms once, waits while the first button is disabled, and is heard by the uppermost popup alone', async () => {
    await button('下单确认').click();
    // The button is still disabled here. The press must be dropped and not saved until the button
    // can be used.
    await page.keyboard.press('Enter');
    expect(await answers()).toBe('');
    await page.locator('.Popup .buy:enabled').waitFor();
    // One press with repeats and another press give a single answer, though the popup stays open
    // after it.
    await hold('Enter');
    await page.keyboard.press('Enter');
    expect([await answers(), await dialogs()]).toEqual(['下单 enter', 1]);
    await page.keyboard.press('Escape');

    await button('撤单').click();
    await page.keyboard.press('Enter');
    await expect.poll(dialogs).toBe(2);
    // A focused button takes Enter for itself: the answer is button 1 of the upper popup, not its
    // confirmation. The lower popup hears nothing and stays.
    await button('取消').last().focus();
    await page.keyboard.press('Enter');
    await expect.poll(answers).toBe('下单 enter; 撤单 enter; 再问 btnclick 1');
    expect(await dialogs()).toBe(1);
    await page.keyboard.press('Escape');
    await expect.poll(dialogs).toBe(0);
    expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('撤单');
  });

  it('a popup that is not modal leaves the page its keys, is dragged and stays in the window', async () => {
    await button('非模态').click();
    // The focus is on the page outside the popup. Enter must press this button and open its
    // message box, not confirm the popup.
    await button('消息框').focus();
    await page.keyboard.press('Enter');
    await page.locator('.CommonMessageBox').waitFor();
    expect(await answers()).toBe('');
    // sooner it would be the same press
    await page.waitForTimeout(BOUNCE);
    await page.keyboard.press('Enter');
    await page.locator('.CommonMessageBox').waitFor({ state: 'detached' });

    const box = page.locator('dialog');
    await page.locator('dialog h2').hover();
    await page.mouse.down();
    // Far beyond the right edge and above the top. The box must stop with its right side at the
    // width of the window and its top at 0.
    await page.mouse.move(5000, -200, { steps: 4 });
    await page.mouse.up();
    const { x, y, width } = (await box.boundingBox())!;
    expect([x + width, y]).toEqual([page.viewportSize()!.width, 0]);
  });

  it('a click of the moment in which a popup comes by itself is no answer', async () => {
    await button('自行出现').click();
    const { x, y, width } = (await button('下单').boundingBox())!;
    // The mouse clicks at once at a point. A locator's click would first wait for the button to
    // stand still, and that moment is what is tested.
    await page.mouse.click(x + width / 2, y + 5);
    expect([await answers(), await dialogs()]).toEqual(['', 1]);
    // The same button asked again is an answer: 0 is the place of the button that was clicked.
    await button('下单').click();
    expect([await answers(), await dialogs()]).toEqual(['到时委托 0', 0]);
  });

  it('an Enter too many passes no dialog that closes when it is answered, and its user is told', async () => {
    const told = page.getByText('刚才的操作未执行');
    await page.getByLabel('数量').focus();
    // Clicked by script, which leaves the focus in the field. So when the dialog has gone, a
    // further Enter would reach the field and order.
    await button('应答后关闭').evaluate((element) => (element as HTMLElement).click());
    await press('Enter');
    await expect.poll(dialogs).toBe(0);
    await press('Enter');
    await told.waitFor();
    expect(await answers()).toBe('');
    // what is typed now is meant for what is there now
    await press('5', 'Enter');
    expect(await answers()).toBe('下单');
  });

  it('a key that bounces in a view answers no question that its first press there has asked for', async () => {
    await button('撤单').evaluate((element, enter) => {
      // A press from outside the page would come too late. The observer sends its Enter in the
      // same turn in which the dialog is added, and stops watching first so that it does so once.
      const watching = new MutationObserver(() => {
        const dialog = document.querySelector('dialog');
        if (!dialog) return;
        watching.disconnect();
        dialog.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }));
      });
      watching.observe(document.body, { subtree: true, childList: true });
      // Sent before the click, so that the page knows of an Enter in a view by the time the dialog
      // opens.
      dispatchEvent(new CustomEvent(enter, { detail: 0 }));
      (element as HTMLElement).click();
    }, enterInView);
    expect([await answers(), await dialogs()]).toEqual(['', 1]);
    await page.waitForTimeout(BOUNCE);
    await press('Enter');
    expect(await answers()).toBe('撤单 enter');
  });

  it('a click meant for a dialog that has just closed does nothing below it, and its user is told', async () => {
    // Each click that gets as far as the document adds a mark to the title. An unchanged title
    // proves that a click was swallowed.
    await page.evaluate(() => document.addEventListener('click', () => (document.title += '!')));
    await button('应答后关闭').click();
    // The place is measured while the button is there, as it is clicked again after the dialog has
    // gone.
    const { x, y } = (await button('提交').boundingBox())!;
    await button('提交').click();
    await expect.poll(dialogs).toBe(0);
    // Read after the clicks that led here, which have left marks of their own.
    const before = await page.title();
    const told = page.getByText('刚才的操作未执行');
    // a menu does nothing by itself
    await page.mouse.click(x, y, { button: 'right' });
    expect(await told.count()).toBe(0);
    await page.mouse.click(x, y);
    await told.waitFor();
    expect(await page.title()).toBe(before);
    // what could be seen beside it was meant
    await button('消息框').click();
    expect([await page.title(), await dialogs()]).toEqual([`${before}!`, 1]);
  });

  it('who has clicked too early on what a dialog covered, and clicks elsewhere next, has seen what is there', async () => {
    await button('应答后关闭').click();
    const { x, y } = (await page.locator('dialog').boundingBox())!;
    // Moves the button under the dialog, 30 px in from its corner. The click at 10 px then misses
    // it and the one at 40 px hits it.
    await button('消息框').evaluate((element, place) => Object.assign((element as HTMLElement).style, place), {
      ...{ position: 'fixed', left: `${x + 30}px`, top: `${y + 30}px` },
    });
    await button('提交').click();
    await expect.poll(dialogs).toBe(0);
    await page.mouse.click(x + 10, y + 10);
    await page.getByText('刚才的操作未执行').waitFor();
    // The second click also falls where the dialog was, but it follows a refused one at another
    // point, so it has to count without a further pause.
    await page.mouse.click(x + 40, y + 40);
    await page.locator('.CommonMessageBox').waitFor({ timeout: 2000 });
  });

  it.each([
    ['a question', '1'],
    ['a question whose text has just come', '2'],
  ])('a click on what %s covers in that moment is no answer to it, and the next one is', async (_, typed) => {
    const ask = () => page.getByLabel('数量').fill(typed);
    // A first round tells where the button will stand. Escape adds 重启 false to the answers, and
    // emptying the field lets the same text ask again.
    await ask();
    const { x, y } = (await button('确认').boundingBox())!;
    await press('Escape');
    await page.getByLabel('数量').fill('');
    // The pointer waits there before the question comes and isn't moved afterwards, so nothing
    // shows that the user has seen it.
    await page.mouse.move(x + 10, y + 10);
    await ask();
    // Looked for every 10 ms, so that the click comes right after the dialog does.
    await expect.poll(dialogs, { interval: 10 }).toBe(1);
    await page.mouse.down();
    await page.mouse.up();
    await page.getByText('刚才的操作未执行').waitFor();
    expect([await answers(), await dialogs()]).toEqual(['重启 false', 1]);
    // The same click at the same point is an answer once there was time to read.
    await page.waitForTimeout(READING);
    await page.mouse.down();
    await page.mouse.up();
    await expect.poll(answers).toBe('重启 false; 重启 true');
  });

  it('who has asked for a dialog answers it by a click as soon as he likes', async () => {
    // Here the user's own Enter opens the popup. That is the difference from a question that comes
    // by itself, where a click this early is refused.
    const ask = async () => {
      await button('撤单').focus();
      await press('Enter');
    };
    await ask();
    const { x, y } = (await button('取消').boundingBox())!;
    await press('Escape');
    // his hand waits where the button will be
    await page.mouse.move(x + 10, y + 10);
    await ask();
    await page.mouse.down();
    await page.mouse.up();
    // Button 1 is the answer, and the round that ended with Escape has left none.
    expect([await answers(), await dialogs()]).toEqual(['撤单 1', 0]);
  });

  it('a hand that has trembled since its last click clicks there again in the next question', async () => {
    const ask = () => page.getByLabel('数量').fill('1');
    await ask();
    const { x, y } = (await button('确认').boundingBox())!;
    await page.mouse.click(x + 10, y + 10);
    await page.getByLabel('数量').fill('');
    // One pixel further is still the same place. The last click was made here, so the next
    // question is answered at once, unlike the case where the pointer was merely moved there.
    await page.mouse.move(x + 11, y + 10);
    await ask();
    await expect.poll(dialogs, { interval: 10 }).toBe(1);
    await page.mouse.down();
    await page.mouse.up();
    await expect.poll(answers).toBe('重启 true; 重启 true');
  });

  it('a field that a dialog covered takes the focus as soon as that has gone: what follows is typed there', async () => {
    await button('应答后关闭').click();
    const { x, y } = (await button('提交').boundingBox())!;
    const field = page.getByLabel('数量');
    await field.evaluate(
      (element, [left, top]) => {
        // Puts the field where 提交 stands, so the dialog covers it until it closes.
        Object.assign((element as HTMLElement).style, { position: 'fixed', left: `${left}px`, top: `${top}px` });
      },
      [x, y],
    );
    await button('提交').click();
    await expect.poll(dialogs).toBe(0);
    // A press on a field does no more than choose where to type, so it is let through where a
    // button in the same place would be refused.
    await page.mouse.click(x + 5, y + 5);
    await press('5');
    expect(await field.inputValue()).toBe('5');
  });

  it('what ends or goes on with what is being typed is no answer to a question that has come by itself', async () => {
    await page.getByLabel('数量').focus();
    await press('1');
    await expect.poll(dialogs).toBe(1);
    // The question has come after the 1 while the user is typing 100. Digits, space and Enter are
    // all keys of that number, and the last two would otherwise press a focused button.
    await press('0', '0', ' ', 'Enter');
    await page.getByText('刚才的操作未执行').waitFor();
    expect([await answers(), await dialogs()]).toEqual(['', 1]);
    await page.waitForTimeout(READING);
    await press('Enter');
    expect([await answers(), await dialogs()]).toEqual(['重启 true', 0]);
  });

  it.each([
    ['a question', '3'],
    ['a popup', '4'],
  ])('nor is the next Enter of who goes on by Enter, where %s says that nothing has asked for it', async (_, typed) => {
    await page.getByLabel('数量').focus();
    // This Enter is still meant for the field and gives 下单. The question follows from it, and the
    // next Enter must not add a second answer.
    await press(typed, 'Enter');
    await expect.poll(dialogs, { interval: 10 }).toBe(1);
    await press('Enter');
    await page.getByText('刚才的操作未执行').waitFor();
    expect([await answers(), await dialogs()]).toEqual(['下单', 1]);
  });

  it('who waits for an answer and presses Enter again just when a question comes instead has not answered it', async () => {
    await button('询问较慢').focus();
    await press('Enter');
    await expect.poll(dialogs, { interval: 10 }).toBe(1);
    // The user did ask for something, but the second Enter was pressed before he could have seen
    // the question. After the time for reading the same key answers it.
    await press('Enter');
    await page.getByText('刚才的操作未执行').waitFor();
    expect([await answers(), await dialogs()]).toEqual(['', 1]);
    await page.waitForTimeout(READING);
    await press('Enter');
    expect([await answers(), await dialogs()]).toEqual(['继续 true', 0]);
  });

  it('a message can be closed while a dialog is open', async () => {
    await button('toast').click();
    await button('消息框').click();
    // The message has to take the click although a dialog is open, and closing it must leave the
    // dialog alone.
    await page.locator('.tm-message .tm-icon-button').last().click();
    await page.getByText('留到关闭为止').waitFor({ state: 'detached' });
    expect(await dialogs()).toBe(1);
  });
});

describe('controls', () => {
  beforeEach(() => show('controls'));
  const market = () => page.locator('#market');
  const lists = () => page.getByRole('listbox').count();

  it('a choice closes the list, and a redraw leaves it where it was scrolled', async () => {
    await market().click();
    await page.getByRole('option', { name: '北京' }).click();
    expect([await market().inputValue(), await lists()]).toEqual(['北京证券交易所', 0]);

    await market().click();
    const list = page.getByRole('listbox');
    await list.evaluate((element) => element.scrollTo(0, 400));
    // By script, because a real press outside could close the list whose scroll position is to be
    // compared.
    await button('重绘').evaluate((element) => (element as HTMLElement).click());
    expect(await list.evaluate((element) => element.scrollTop)).toBe(400);
    // and who comes back by a click looks for another one
    await page.keyboard.type('深圳');
    expect(await market().inputValue()).toBe('深圳');
  });

  it('what was typed is taken by Tab, and said to be nothing when it is', async () => {
    // The letters stand for the sounds of the name. Both matches are offered, and Tab takes the
    // first.
    await market().fill('sz');
    expect(await page.getByRole('option').allTextContents()).toEqual(['深圳', '深圳证券交易所']);
    await page.keyboard.press('Tab');
    expect(await market().inputValue()).toBe('深圳');
    await market().fill('无此市场');
    await page.keyboard.press('Tab');
    expect(await market().inputValue()).toBe('深圳');
    // The text without a match is dropped, the former choice comes back, and the alert names it so
    // that the change is noticed.
    expect(await page.getByRole('alert').textContent()).toContain('仍为“深圳”');
    await market().click();
    await page.getByRole('option', { name: '北京' }).click();
    expect([await market().getAttribute('aria-invalid'), await page.getByRole('alert').count()]).toEqual(['false', 0]);
    // also where he stays with the one before
    await market().fill('火星');
    await page.keyboard.press('Tab');
    await page.getByRole('alert').waitFor();
    // The choice is the one that was kept, so the value doesn't change. The alert has to go even
    // so.
    await market().click();
    await page.getByRole('option', { name: '北京' }).click();
    expect(await page.getByRole('alert').count()).toBe(0);
  });

  it('tabs that do not fit stand in a list at the end', async () => {
    await button('其他菜单').click();
    await page.getByRole('menuitem', { name: '指令管理9' }).waitFor();
    await page.keyboard.press('End');
    await page.keyboard.press('Enter');
    const last = page.getByRole('tab', { name: '指令管理14' });
    expect(await last.getAttribute('aria-selected')).toBe('true');
    // The chosen tab must come out of the list into the row and take the focus.
    expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('指令管理14');
  });
});

describe('places', () => {
  beforeEach(() => show('layout'));

  it('edges are dragged and moved by keys, and a fixed pane keeps its size beside others', async () => {
    const group = page.locator('.tm-group').first();
    // The computed style gives the tracks in pixels, panes and edges by turns: 120, 4, 176, 4 and
    // 176 make 480.
    const tracks = () => group.evaluate((element) => getComputedStyle(element).gridTemplateColumns);
    const widths = async () => (await tracks()).split(' ').map((track) => Math.round(Number.parseFloat(track)));
    expect(await widths()).toEqual([120, 4, 176, 4, 176]);
    const edge = page.getByRole('separator').first();
    await edge.hover();
    await page.mouse.down();
    // Dragged to the window's edge the pane stops at 40. The 80 px it gives up are shared by the
    // other two, so each goes from 176 to 216.
    await page.mouse.move(0, 0, { steps: 3 });
    await page.mouse.up();
    expect(await widths()).toEqual([40, 4, 216, 4, 216]);
    // One arrow key moves this edge by 10: the pane on the left grows to 226, that on the right
    // shrinks to 206, and the fixed one keeps its 40.
    await page.getByRole('separator').nth(2).press('ArrowRight');
    expect(await widths()).toEqual([40, 4, 226, 4, 206]);
  });

  it('a context menu is used by keys, gives the focus back, and closes when something else is pressed', async () => {
    const menu = page.getByRole('menu');
    await page.locator('#menu').click({ button: 'right' });
    // To the last entry, into its submenu, one down, and taken.
    for (const key of ['End', 'ArrowRight', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
    expect([await page.locator('#picked').textContent(), await menu.count()]).toEqual(['证券代码', 0]);
    await page.locator('#menu').click({ button: 'right' });
    await button('切换').click();
    expect(await menu.count()).toBe(0);
  });

  it('a veil keeps hands and keys from what is being loaded', async () => {
    const veiled = page.locator('.veiled').first();
    // `inert` takes clicks and focus from everything within, which a cover drawn on top would not
    // do for the keys.
    expect(await veiled.evaluate((element) => element.matches('[inert]'))).toBe(true);
    await button('切换').click();
    expect(await veiled.evaluate((element) => element.matches('[inert]'))).toBe(false);
    await button('整页').click();
    await page.keyboard.press('Tab');
    // With the whole page veiled, Tab ends on the loader and can't reach a control behind it.
    expect(await page.evaluate(() => document.activeElement?.id)).toBe('globalTriLoader');
  });
});

describe('display', () => {
  beforeEach(() => show('display'));

  it('a pager goes only where there is a page, and its owner says where it is', async () => {
    const pager = page.getByRole('navigation', { name: '分页' }).first();
    const current = () => pager.locator('[aria-current]').textContent();
    await pager.getByRole('button', { name: '下一页' }).click();
    expect(await current()).toBe('11');
    // The keys are typed one by one and each is tried. 0 is no page, so 11 stays. 21 goes to 2
    // with its first digit, and as there is no page 21 it stays there. 20 is the last page.
    for (const [typed, expected] of [
      ['0', '11'],
      ['21', '2'],
      ['20', '20'],
    ]) {
      await pager.getByLabel('跳至').fill('');
      await pager.getByLabel('跳至').pressSequentially(typed!);
      expect(await current()).toBe(expected);
    }
    expect(await pager.getByRole('button', { name: '下一页' }).isDisabled()).toBe(true);
  });

  it('sums that do not fit are reached by the arrows', async () => {
    const bar = page.locator('.OBScrollDataBar').last();
    const net = bar.getByText('22,627,360.00');
    const isSeen = () =>
      net.evaluate((sum) => sum.getBoundingClientRect().right <= sum.closest('.view')!.getBoundingClientRect().right);
    expect(await isSeen()).toBe(false);
    const right = bar.getByRole('button', { name: '向右' });
    // Ends when the button is disabled at the end of the bar. The position is polled afterwards,
    // as the scrolling may still be under way.
    while (await right.isEnabled()) await right.click();
    await expect.poll(isSeen).toBe(true);
  });

  it('a press on a price that has just changed takes the one that was seen', async () => {
    const taken = () =>
      page.locator('.show-row', { hasText: '五档' }).evaluate(async (row) => {
        const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));
        const offer = row.querySelector<HTMLElement>('.level.sale')!;
        const press = async () => {
          offer.dispatchEvent(new MouseEvent('mousedown', { bubbles: true }));
          offer.click();
          await wait(20);
          return [offer.dataset['price'], row.querySelector('output')!.textContent];
        };
        // Lets the first price stand long enough to count as seen before it is changed.
        await wait(200);
        row.querySelector<HTMLElement>(':scope > button')!.click();
        await wait(0);
        const early = await press();
        await wait(200);
        return [early, await press()];
      });
    // Each pair is the price shown and the price taken. Right after the change 10.50 is shown but
    // 10.00 is taken, and 200 ms later both are 10.50.
    expect(await taken()).toEqual([
      ['10.50', '10.00'],
      ['10.50', '10.50'],
    ]);
  });
});

describe('base information', () => {
  beforeEach(() => show('base-info'));

  it('a screen waits for it: some tries are silent, then the user decides', async () => {
    await button('第四次成功').click();
    // Three failures went by without a question.
    await expect.poll(answers).toBe('第4次');
    await button('第六次成功').click();
    await page.getByText('债券信息加载失败，请重试').waitFor();
    // Escape must not let the user past it: the button to try again is still there for the next
    // step.
    await page.keyboard.press('Escape');
    await button('重试').click();
    // Exact, as the first message begins with the same words. The fifth try has failed too, and
    // Enter starts the sixth.
    await page.getByText('债券信息加载失败', { exact: true }).waitFor();
    expect([await dialogs(), await button('重试').isEnabled()]).toEqual([1, true]);
    await page.waitForTimeout(1000);
    await page.keyboard.press('Enter');
    await expect.poll(answers).toBe('第4次; 第6次');
    await expect.poll(dialogs).toBe(0);
  });
});

describe('fields', () => {
  beforeEach(() => show('fields'));

  it('a list of options is used by keys: what its owner refuses stays out, and the next text looks for another one', async () => {
    const broker = page.getByLabel('券商', { exact: true });
    const take = async (text: string) => {
      await page.keyboard.type(text);
      await page.keyboard.press('Enter');
      return broker.inputValue();
    };
    await broker.focus();
    // The owner refuses this one, so the former broker stays.
    expect(await take('暂停')).toBe('云舟证券');
    // The parts of the text are found in any order, 辰 before 北. Each call also starts from a field
    // that holds a name, which the new text must replace.
    expect(await take('辰 北')).toBe('北辰证券');
    expect(await take('澄海')).toBe('澄海证券');

    const brokers = page.getByLabel('多个券商');
    await brokers.focus();
    await page.keyboard.press('Alt+a');
    expect(await brokers.inputValue()).toBe('全部券商');
    await page.keyboard.press('Alt+a');
    expect(await brokers.inputValue()).toBe('');

    // several: what is typed behind a pick looks for the next one, and Enter for something that isn't there goes nowhere
    const accounts = page.getByLabel('多个账户0');
    await accounts.focus();
    for (const key of ['ArrowDown', 'ArrowDown', 'Enter']) await page.keyboard.press(key);
    await page.evaluate(() => {
      // Marks the page if an Enter gets out of the field as far as the window. It is added after
      // the Enter that made the pick, so that one isn't counted.
      const note = ({ key }: KeyboardEvent) => key === 'Enter' && document.body.setAttribute('data-entered', '');
      addEventListener('keydown', note);
    });
    await page.keyboard.type('无此');
    expect(await accounts.inputValue()).toBe('无此');
    await page.keyboard.press('Enter');
    expect(await page.locator('[data-entered]').count()).toBe(0);
  });

  it('a quantity is what was typed, or none', async () => {
    const quantity = page.getByLabel('数量0');
    // The value is read before Tab, so it is what the field makes of the keys while they are typed
    // and not a correction on leaving.
    const type = async (text: string) => {
      await quantity.selectText();
      await page.keyboard.type(text);
      const shown = await quantity.inputValue();
      // leaves the field as it is, and comes back to it
      await page.keyboard.press('Tab');
      return shown;
    };
    // A sign that doesn't fit takes the digits behind it along: .5 gives nothing rather than 5,
    // and 100.5 stays 100 rather than 1005. Full-width digits and the Chinese full stop are
    // treated like their plain forms.
    for (const [typed, shown] of [
      ['1000', '1,000'],
      ['.5', ''],
      ['-5', ''],
      ['１ ０００', '1,000'],
      ['。5', ''],
      ['100.5', '100'],
    ]) {
      expect([typed, await type(typed!)]).toEqual([typed, shown]);
    }
    // the unit is a part of the field
    await page
      .locator('.tm-field', { has: quantity })
      .locator('.suffix')
      .click({ position: { x: 3, y: 6 } });
    expect(await quantity.evaluate((field) => field === document.activeElement)).toBe(true);
    // a part that is replaced is no other number either
    await quantity.focus();
    // Marks the two zeros of 100. The point is refused as a whole, so the zeros stay, and the 5
    // neither replaces nor follows them.
    await quantity.evaluate((field: HTMLInputElement) => field.setSelectionRange(1, 3));
    await page.keyboard.type('.5');
    expect(await quantity.inputValue()).toBe('100');

    await quantity.fill('');
    await quantity.press('.');
    await page.getByRole('alert').getByText('只能填写整数').waitFor();
    // A digit right after a refused point is dropped with it. After this pause 300 counts as a
    // number of its own.
    await page.waitForTimeout(1100);
    await page.keyboard.type('300');
    expect(await quantity.inputValue()).toBe('300');

    // its owner takes 0 for nothing
    await page.getByLabel('偏移').focus();
    // On the way to 0.05 the field reads as 0 several times, and an owner that takes this for
    // nothing must not wipe the text.
    await page.keyboard.type('0.05');
    expect(await page.getByLabel('偏移').inputValue()).toBe('0.05');
    // or nothing for 0, which a sign is at first
    const float = page.getByLabel('浮动');
    await float.selectText();
    // The sign alone is no number yet. It has to survive until the digits come.
    await page.keyboard.type('-0.05');
    await page.keyboard.press('Tab');
    expect(await float.inputValue()).toBe('-0.05');

    // a 0 that stands there is nothing yet, and one that was typed is the beginning of a fraction
    const limit = page.getByLabel('阈值');
    for (const [before, keys, becomes] of [
      ['0', '1000000', '1,000,000'],
      ['0.00', '-5', '-5'],
      ['0', '0.05', '0.05'],
      ['', '05', '0'],
    ] as const) {
      // a press left of it leads in front of it
      for (const place of before ? ['End', 'Home'] : ['End']) {
        await limit.fill(before);
        // Leaving the field makes the 0 one that stands there. `press` then focuses it again, and
        // the keys replace the 0 instead of being put beside it.
        await limit.blur();
        await limit.press(place);
        await page.keyboard.type(keys);
        expect([before, place, keys, await limit.inputValue()]).toEqual([before, place, keys, becomes]);
      }
    }
    await limit.fill('0');
    await limit.blur();
    await limit.press('Home');
    const wide = await page.context().newCDPSession(page);
    // A full-width digit arrives as composed text and not as a key. Put in front of the 0 it must
    // give 5, not 50.
    await wide.send('Input.imeSetComposition', { text: '５', selectionStart: 1, selectionEnd: 1 });
    await wide.send('Input.insertText', { text: '５' });
    expect(await limit.inputValue()).toBe('5');
    await wide.detach();

    // keys as they come from who corrects a number without looking
    for (const [before, keys, becomes] of [
      ['1000', ['Home', 'Delete', '5'], '5,000'],
      ['10500', ['Home', 'Delete', '2'], '20,500'],
      ['1000', ['.', 'Backspace', '0'], '10,000'],
      ['1000', ['Home', '0', '2'], '21,000'],
    ] as const) {
      await quantity.fill(before);
      for (const key of keys) await quantity.press(key);
      expect([keys, await quantity.inputValue()]).toEqual([keys, becomes]);
    }
  });

  it('an Enter that ends a word of a Chinese keyboard takes no security for what was typed until then', async () => {
    const far = page.getByLabel('远程证券');
    await far.focus();
    const keyboard = await page.context().newCDPSession(page);
    // The text is still being composed, so this Enter ends the word and isn't a choice. The
    // options arrive after it, and none may be taken on account of the earlier press.
    await keyboard.send('Input.imeSetComposition', { text: '600', selectionStart: 3, selectionEnd: 3 });
    await page.keyboard.press('Enter');
    // Passed as text because `late` exists in the page alone.
    await page.evaluate("late.answer('600')");
    await page.getByRole('option').first().waitFor();
    expect(await far.inputValue()).toBe('600');
    await keyboard.detach();
  });

  it('a bond tells about itself while its code has the focus', async () => {
    await page.getByLabel('债券', { exact: true }).focus();
    await page.keyboard.type('600519');
    await page.getByRole('tooltip').getByText('AAA').waitFor();
    await page.keyboard.press('Tab');
    await expect.poll(() => page.getByRole('tooltip').count()).toBe(0);
  });
});

it('a list that is left and opened again says what it is searched for', async () => {
  await show('query-lists');
  const security = page.getByRole('search').getByLabel('证券');
  await security.fill('600519');
  await security.press('Enter');
  // Kept as the field shows it after the choice, to compare the whole text after the list was left
  // for 持仓 and opened again.
  const chosen = await security.inputValue();
  expect(chosen).toContain('600519');
  for (const tab of ['持仓', '委托']) await page.getByRole('radio', { name: tab }).check({ force: true });
  expect(await security.inputValue()).toBe(chosen);
});
