// One order, typed as a trader does, and what the screen says became of it.

/** The terminal waits two minutes for an answer before it calls the outcome unknown. */
export const PATIENCE = 150_000;
/** Nobody reads a question any faster. */
const READ = 600;

/** What the form says once the order has ended. Nothing at all means that everything went out. */
const verdicts = [
  [/结果未知/, 'unknown'],
  // what a form doesn't take stays in it
  [/未发送|请更正/, 'unsent'],
  [/未下达|未下单|未提交|被拒/, 'refused'],
];

export function verdictIn(text) {
  const [words, said] = verdicts.find(([words]) => words.test(text)) ?? [];
  return words && { said, text: text.split('\n').find((line) => words.test(line)) };
}

export const pause = (ms) => new Promise((resolve) => setTimeout(resolve, ms));

export async function until(what, look, ms = 15_000) {
  for (const end = Date.now() + ms; Date.now() < end; await pause(50)) {
    const found = await look();
    if (found) return found;
  }
  throw new Error(`vain wait for ${what}`);
}

/** The screen says that it has left out what was pressed last. */
export const wasLeft = (page) =>
  page.evaluate(() => {
    const at = (window.heard ?? []).findIndex((one) => one.includes('操作未执行'));
    return at >= 0 && window.heard.splice(at, 1).length > 0;
  });

/** Runs in the page: what a message says of an action, but for that it is awaited. */
export const messageOf = (told) =>
  window.heard.findLast((one) => one.includes(told) && !one.includes(`${told}正在等待`));

/** Messages of failures stay before the menus until they are closed. */
export async function openMenu(page, name) {
  for (const message of await page.locator('.tm-message button').all())
    await message.click({ timeout: 500 }).catch(() => {});
  const menus = page.locator('.menu-tabs');
  // he may have gone to another plugin
  if (!(await menus.first().isVisible())) await page.locator('.plugin-bar .AppBar-PBTrade').click({ timeout: 5000 });
  await menus.getByRole('tab', { name }).first().click({ timeout: 15_000 });
}

/** One of the lists below a form, by the tabs that have it. */
export async function openList(page, tabs, list) {
  const shown = page.getByRole('radiogroup', { name: tabs }).filter({ visible: true });
  await shown.getByText(list, { exact: true }).click({ timeout: 15_000 });
}

/**
 * `wish`: { business, account, code, qty, price? }. `press` is told at the key that sends, before it goes down. Gives
 * { said, text }: done, refused, unsent, unknown, or kept where the order never came to its last key.
 */
export async function typeOrder(page, typed, press) {
  const { business, account, code } = typed;
  const { form, field, isBusy } = orderForm(page);
  await openMenu(page, business.menu);
  const shown = page.locator('.order-page:visible').first();
  const tabs = page.locator('.order-tabs:visible, .order-page:visible');
  for (const text of business.open ?? [])
    await tabs.getByText(text, { exact: true }).first().click({ timeout: 15_000 });
  await until('the form to be free', async () => !(await isBusy()), 60_000);
  if (business.menu === '股票期权') await splitInto(page, business.piece);
  const named = field('projectid');
  const isNamed = await named.count();
  if (!isNamed) await tick(shown, account);
  if (typed.others?.length) await tickToo(shown, typed.others);
  if (business.side)
    await form().locator('[data-field=opType]').getByText(business.side, { exact: true }).click({ timeout: 15_000 });
  if (business.template) {
    const kinds = form().locator('[data-field=templetType]');
    await kinds.getByText(business.template, { exact: true }).click({ timeout: 15_000 });
  }
  // tips that belong to the account
  for (const tip = page.locator('dialog[open]'); await tip.count(); await pause(200))
    await page.keyboard.press('Enter');
  if (business.template && business.side !== '调仓') {
    // who offers less than others waits
    const less = form().locator('[data-field=mark]').getByRole('button', { name: '＋' });
    if (await less.count()) await less.click();
    await field('priceDiff').fill(typed.isPatient ? '0.3' : '');
  }
  await field('stock').fill(code);
  await field('stock').press('Enter');
  if (isNamed) {
    await named.fill(account);
    await named.press('Enter');
  }
  return fillAndSend(page, typed, press);
}

/** Options that are ordered from now on go out in pieces of so many contracts, or whole. */
async function splitInto(page, piece) {
  const split = page.getByLabel('拆单设置').locator('fieldset:visible', { hasText: '限价拆单' });
  if (!(await split.count())) return;
  const isSplit = !(await split.getAttribute('class'))?.includes('not-checked');
  if (isSplit !== Boolean(piece)) await split.locator('.check_box, input[type=checkbox]').first().click();
  if (!piece) return;
  await split.locator('[name=unit-2]').fill(String(piece));
  await split.locator('[name=interval-2]').fill('1000');
}

/** They go out one after the other, and a message says what became of all. */
export async function orderInPieces(page, typed, press) {
  const answer = await typeOrder(page, typed, press);
  if (answer.said !== 'done') return answer;
  const text = await until('the last piece', () => page.evaluate(messageOf, '期权拆单：'), PATIENCE);
  return { ...answer, text, said: verdictIn(text) ? 'unknown' : 'done' };
}

/** The order form that is seen. */
export function orderForm(page) {
  const form = () => page.locator('.order-form:visible').first();
  const field = (name) => form().locator(`[data-field=${name}] input`).first();
  const isBusy = async () =>
    (await form().innerText()).includes('处理中') || (await form().locator('[aria-busy=true]').count()) > 0;
  return { form, field, isBusy };
}

/** From its price on: whose order it is, and in what, stands there. */
export async function fillAndSend(page, { business, qty, isPatient }, press) {
  const { form, field, isBusy } = orderForm(page);
  const price = field('price');
  if (await price.count()) {
    const given = await until('a price', async () => Number((await price.inputValue()).replaceAll(',', '')), 10_000);
    if (isPatient) await price.fill(String(awayFrom(given, business)));
  }
  await leaveTo(page, form, business.algorithm);
  await field('num').fill(String(qty));
  for (let tries = 5; ; tries--) {
    if (business.send) await form().getByRole('button', { name: business.send }).click();
    else await field('num').press('Enter');
    const answer = await confirm(page, { form, isBusy, last: business.last }, press);
    // counters are still being asked
    if (!tries || answer.said !== 'kept' || !answer.text.includes('请稍候')) return answer;
    await pause(1500);
  }
}

/** To an algorithm, which begins at once, or to none. */
export async function leaveTo(page, form, algorithm = '不使用') {
  const choice = form().getByLabel('算法', { exact: true });
  if (!(await choice.count())) return;
  if ((await choice.inputValue()) !== algorithm) {
    await choice.fill(algorithm);
    await page.getByRole('option').first().waitFor({ timeout: 15_000 });
    await choice.press('Enter');
    await until(algorithm, async () => (await choice.inputValue()) === algorithm);
  }
  if (algorithm === '不使用') return;
  const waits = form().getByLabel('追单间隔');
  if (await waits.count()) return waits.fill('30');
  const [begins, ends] = [new Date().toTimeString().slice(0, 8), '23:59:59'];
  for (const [name, time] of [
    ['开始时间', begins],
    ['结束时间', ends],
  ]) {
    const parts = form().getByLabel(name);
    for (const [at, part] of time.split(':').entries()) await parts.nth(at).fill(part);
  }
}

/** Undefined for one that has gone, or hasn't answered. */
const titleOf = async (dialog) => {
  if (!(await dialog.count())) return undefined;
  return dialog.getAttribute('aria-label', { timeout: 1000 }).then(
    (title) => title ?? '',
    () => undefined,
  );
};

/** So far from the market that it waits there, and not so far that the firm refuses it. */
export function awayFrom(price, { isSale, step = 10 ** -(String(price).split('.')[1]?.length ?? 0) }) {
  return Number((Math.round((price * (isSale ? 1.03 : 0.97)) / step) * step).toFixed(4));
}

/**
 * Goes on from question to question until the order is confirmed, or the form has said why there is none. `last` is the
 * question that sends, `told` how the message begins that says what became of it where the form doesn't, and `isAlwaysTold`
 * whether there is one of what went well, too. With `isSent` its key was pressed before.
 */
export async function confirm(page, { form, isBusy, last = '下单确认', told, isAlwaysTold, isSent = false }, press) {
  const open = page.locator('dialog[open]').last();
  let isPressed = isSent;
  const [asked, before] = [[], []];
  const sends = new RegExp(`确定|确认|${last}`);
  await page.evaluate(() => {
    window.heard = [];
  });
  const document = await page.evaluate(() => performance.timeOrigin);
  for (const end = Date.now() + PATIENCE; Date.now() < end; await pause(60)) {
    if (isPressed && (await wasLeft(page)) && (await open.count())) {
      await pause(1100);
      await page.keyboard.press('Enter');
      continue;
    }
    if (await open.count()) {
      const title = await titleOf(open);
      if (title === undefined) continue;
      const isLast = title === last;
      // some stay open to say it
      const isOver = isPressed && (isLast || before.includes(title));
      const known = isOver && verdictIn(await open.innerText({ timeout: 1000 }).catch(() => ''));
      if (known) {
        await page.keyboard.press('Escape');
        return { ...known, asked };
      }
      if (isOver) continue;
      const yes = open.locator('footer button:enabled').filter(isLast ? { hasText: sends } : { hasNotText: '取消' });
      if (!(await yes.count())) {
        const unread = open.getByRole('checkbox', { name: /已阅读/, checked: false }).first();
        if (await unread.count()) {
          await unread.click({ timeout: 5000 }).catch(() => {});
          continue;
        }
        // nothing of it can go out, and the question says why
        const refusal = await open.locator('.refusal').allInnerTexts();
        if (isPressed || !refusal.length || refusal.join().includes('结束后')) continue;
        const text = (await open.innerText()).replace(/\s+/g, ' ');
        await page.keyboard.press('Escape');
        return { said: 'kept', text, asked };
      }
      // what comes after another question takes no Enter before anybody can have read it
      if (asked.length) await pause(READ);
      if (isLast) {
        const text = (await open.innerText()).replace(/\s+/g, ' ');
        // a message that has just come above it would take the key
        if ((await titleOf(open)) !== last) continue;
        isPressed = true;
        before.push(...asked);
        await press(text);
      } else if (asked.push(title) > 3 && !isPressed && asked.slice(-4).every((one) => one === title)) {
        // it says each time why it doesn't go on
        const text = await page.evaluate(() => window.heard.join(' '));
        await page.keyboard.press('Escape');
        return { said: 'kept', text, asked };
      }
      await page.keyboard.press('Enter');
      await pause(150);
      // a second Enter for this question would be the next one's
      for (let times = 0; !isLast && times < 100 && (await titleOf(open)) === title; times++) await pause(100);
    } else if (!(await isBusy())) {
      await pause(150);
      if (await open.count()) continue;
      const text = await form().locator('.tm-form-message').allInnerTexts();
      // a page that was loaded anew knows nothing of it
      if ((await page.evaluate(() => performance.timeOrigin)) !== document) throw new Error('the page has gone');
      const said = text.join(' ').trim();
      const heard = () => page.evaluate(() => (window.heard ?? []).join(' '));
      if (!isPressed) return { said: 'kept', text: said || (await heard()), asked };
      const message = told && (await page.evaluate(messageOf, told));
      if (isAlwaysTold && !message && !verdictIn(said)) continue;
      return { said: 'done', text: said, ...verdictIn(said), ...(message && verdictIn(message)), asked };
    }
  }
  await page.keyboard.press('Escape');
  return { said: isPressed ? 'silent' : 'kept', text: 'the confirmation did not end', asked };
}

/** This account and no other. */
export async function tick(shown, account) {
  const panel = shown.locator('.accounts-panel:visible').first();
  const search = panel.getByLabel('搜索账户');
  const row = panel.locator('.GridRow');
  await search.fill(account);
  await until('the account', async () => (await row.count()) === 1 && (await row.innerText()).includes(account));
  const count = async () => Number(/已选\s*(\d+)/.exec(await panel.innerText())?.[1] ?? 0);
  const isTicked = async () => !(await row.locator('.check_box .uncheck').count());
  if ((await count()) === 1 && (await isTicked())) return;
  if (await count()) {
    await search.fill('');
    const all = panel.locator('.TheadWrap .checked-part').first();
    await until('no tick', async () => {
      if (!(await count())) return true;
      await all.click();
      await pause(100);
      return !(await count());
    });
    await search.fill(account);
    await until('the account', async () => (await row.count()) === 1);
  }
  await row.locator('.check_box').click();
  await until('the tick', async () => (await count()) === 1);
}

/** Others beside it, each for the whole quantity. */
async function tickToo(shown, accounts) {
  const panel = shown.locator('.accounts-panel:visible').first();
  await panel.getByLabel('分摊数量').setChecked(false);
  const search = panel.getByLabel('搜索账户');
  const row = panel.locator('.GridRow');
  for (const account of accounts) {
    await search.fill(account);
    await until('the account', async () => (await row.count()) === 1 && (await row.innerText()).includes(account));
    await row.locator('.check_box').click();
  }
  await search.fill('');
  await until('the ticks', async () => new RegExp(`已选\\s*${accounts.length + 1}\\b`).test(await panel.innerText()));
}
