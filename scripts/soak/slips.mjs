// Hands that trade as they are told, very fast, and press or click something else now and then.
import { AsyncLocalStorage } from 'node:async_hooks';
import { openMenu, pause } from './hand.mjs';

const keys = [
  ...['F1', 'F2', 'F3', 'F4', 'F5', 'F6', 'F7', 'F8', 'F9', 'F10', 'F12', 'Control+1', 'Control+2', 'Control+3'],
  ...['Alt+1', 'Alt+2', 'Tab', 'Shift+Tab', 'ArrowDown', 'ArrowUp', 'Escape', 'Backspace', 'Delete', ' ', '0', '1'],
];
/** In ms. What is gone, or covered, isn't waited for. */
const [PATIENCE, READING] = [1500, 520];
const OPEN = 'dialog:is([open], :popover-open)';

export class Hands {
  /** What they are told to do. What they do of their own accord belongs to nothing. */
  #errand = new AsyncLocalStorage();

  constructor(page, luck, tell) {
    Object.assign(this, { page, luck, tell });
    const locator = Object.getPrototypeOf(page.locator('html'));
    const looks = ['count', 'innerText', 'inputValue', 'allInnerTexts', 'waitFor', 'isVisible', 'all'];
    for (const name of looks) this.#hurry(locator, name);
    this.#hurry(page, 'evaluate');
    for (const name of ['dblclick', 'fill']) this.#hurry(locator, name, () => this.#slip());
    for (const [owner, name] of [
      [locator, 'click'],
      [locator, 'press'],
      [page.keyboard, 'press'],
    ])
      this.#hurry(
        owner,
        name,
        () => this.#slip().then(() => this.#read()),
        (key) => this.#pressAgain(key),
      );
  }

  #hurry(owner, name, before, after) {
    const act = owner[name];
    const errand = this.#errand;
    owner[name] = async function (...given) {
      const now = errand.getStore();
      if (!now) return act.apply(this, given);
      if (before && !now.isOver) await errand.run(undefined, before);
      if (now.isOver) throw new Error('he has gone on');
      const timely = given.map((one) => (one?.timeout > PATIENCE ? { ...one, timeout: PATIENCE } : one));
      const done = await act.apply(this, timely);
      if (after) errand.run(undefined, after, name === 'press' ? given[0] : undefined).catch(() => {});
      return done;
    };
  }

  /** He does what he is told for so long at most. */
  async run(task, ms) {
    const errand = { isOver: false };
    const done = this.#errand.run(errand, task);
    await Promise.race([done, pause(ms)]).catch(({ message }) => this.tell(`gave up: ${message.split('\n')[0]}`));
    errand.isOver = true;
    done.catch(() => {});
  }

  #pick(all) {
    return all[Math.floor(this.luck() * all.length)];
  }

  /** Questions are read, most of the time, and what is in a form now and then. */
  async #read() {
    const isAsked = await this.page.locator(OPEN).count();
    if (this.luck() < (isAsked ? 0.75 : 0.2)) await pause(READING);
    else if (isAsked) await pause(this.luck() * READING);
  }

  /** Nothing seems to happen: he does the same once more, whatever is there by then. */
  async #pressAgain(key) {
    if (this.luck() > 0.08) return;
    await pause(this.#pick([130, 250, 400, 700, 1000]));
    this.tell(`  ${key ? `presses ${key}` : 'clicks'} again`);
    if (key) await this.page.keyboard.press(key);
    else await this.#pressButton();
  }

  async #pressButton() {
    await this.page.mouse.down();
    await this.page.mouse.up();
  }

  async #slip() {
    const next = this.luck();
    if (next < 0.03) await pause(this.#pick([30, 120, 600, 1200]));
    else if (next < 0.06) await this.#press('Enter');
    else if (next < 0.09) await this.#press(this.#pick(keys), 1 + Math.floor(this.luck() * 2));
    else if (next < 0.12) await this.#click();
  }

  async #press(key, times = 1) {
    this.tell(`  presses ${key}${times > 1 ? ' twice' : ''}`);
    for (; times; times--) await this.page.keyboard.press(key).then(() => pause(this.#pick([0, 60, 130])));
  }

  async #click() {
    const one = this.#pick(await this.page.evaluate(findClickable));
    if (!one) return;
    if (this.luck() < 0.1) {
      this.tell(`  clicks ${one.name} twice`);
      return this.page.mouse.dblclick(one.x, one.y);
    }
    await this.page.mouse.move(one.x, one.y);
    // until his finger follows something else may have come there
    await pause(this.#pick([0, 100, 200, 300]));
    this.tell(`  clicks ${one.name}`);
    await this.#pressButton();
  }

  /** Anything, on any page, with what is typed there. */
  async fumble() {
    const { page } = this;
    const menus = page.locator('.menu-tabs').getByRole('tab');
    if (this.luck() < 0.2) await openMenu(page, this.#pick(await menus.allInnerTexts())).catch(() => {});
    for (let times = 0; times < 15; times++) {
      const next = this.luck();
      if (next < 0.3) await this.#read().then(() => this.#press('Enter'));
      else if (next < 0.6) await this.#click();
      else if (next < 0.85) await this.#press(this.#pick(keys));
      else await page.keyboard.type(this.#pick(['600000', '600036', '100', '200', '300']), { delay: 5 });
      if (this.luck() < 0.2) await pause(this.#pick([30, 120, 550]));
    }
  }

  /** Closes what is open. Gives what is wrong then. */
  async tidyUp() {
    const { page } = this;
    const chart = page.getByRole('button', { name: /返回/ }).first();
    if (!(await page.locator('.menu-tabs').first().isVisible())) await chart.click({ timeout: 1000 }).catch(() => {});
    const dialogs = page.locator(OPEN);
    for (let times = 0; times < 12 && (await dialogs.count()); times++, await pause(60)) {
      const button = dialogs.last().getByRole('button', { name: /^(关闭|取消|确定|确认|我知道了)$/ });
      // some say what has to be known, and want a click
      if (times < 6) await page.keyboard.press('Escape');
      else
        await button
          .first()
          .click({ timeout: 500 })
          .catch(() => {});
    }
    if (await dialogs.count())
      return ['a dialog stays', (await dialogs.allInnerTexts()).join(' ').replace(/\s+/g, ' ')];
    // from the last field it leads round
    for (let times = 0; times < 2; times++) {
      await page.keyboard.press('Tab');
      if (await page.evaluate(hasFocus)) return undefined;
    }
    return ['Tab leads nowhere', ''];
  }
}

/** Runs in the page. Others' pages, which stand in frames, may have nothing for it. */
function hasFocus() {
  const frames = [...document.querySelectorAll('iframe')];
  return document.activeElement !== document.body || frames.some((one) => one.checkVisibility());
}

/** Runs in the page: what stands on the page that is seen, or in its question, but for what leaves it. */
function findClickable() {
  const leaving = /退出|锁定|登录|重启|清空|导出|导入|另存|下载|选择文件|上传|打印/;
  const asked = [...document.querySelectorAll('dialog[open]')].slice(-1);
  const pages = [...document.querySelectorAll('.order-page, .menu-page, .instr-manage, .quick-trade-page')];
  const parts =
    'button, input, label, a, [role=tab], [role=radio], [role=option], .GridRow .gridcell, .GridRow .check_box';
  const all = (asked.length ? asked : pages).flatMap((one) => [...one.querySelectorAll(parts)]);
  // who approves doesn't look for his list again
  const isAway = (one) => one.matches('.instr-manage :not(.GridRow *, button)');
  return all.flatMap((one) => {
    if (isAway(one)) return [];
    const { left, top, width, height } = one.getBoundingClientRect();
    const [x, y] = [left + width / 2, top + height / 2];
    const name = (one.textContent || one.getAttribute('aria-label') || one.className || '')
      .slice(0, 30)
      .replace(/\s+/g, ' ');
    const there = width > 4 && height > 4 && document.elementFromPoint(x, y);
    return there && (one.contains(there) || there.contains(one)) && !leaving.test(name) ? [{ x, y, name }] : [];
  });
}
