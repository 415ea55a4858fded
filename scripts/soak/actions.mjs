// What is done with instructions that are there: in the list below a form, or among those that wait for their user.
import { messageOf, openMenu, PATIENCE, pause, until, wasLeft } from './hand.mjs';

const verdicts = [
  [/结果未知/, 'unknown'],
  [/未发送/, 'unsent'],
  [/被拒/, 'refused'],
  [/成功/, 'done'],
];

/** The key or button, the question, and how the message begins that says what became of it. */
export const actions = {
  cancel: { key: 'F5', asks: '撤单确认', told: '撤单：' },
  chase: { key: 'F6', asks: '追单确认', told: '追单：' },
  makeUp: { button: '补单', asks: '补单确认', told: '补单：' },
};

/** Does it with one instruction of the list below the form, which shows only the first of many, or with `others` too. */
export async function actOn(page, { key, button, asks, told }, menu, [instr, ...others], press) {
  const { instrsno: number, bastketname } = instr;
  // of a basket what a filter hides isn't ticked
  const stkcode = bastketname ? '' : instr.stkcode;
  await openMenu(page, menu);
  // some open with another list, and funds have a shorter name for it
  const lists = page.getByRole('radiogroup', { name: '今日记录' }).filter({ visible: true });
  await lists.getByText(/^(今日|篮子)?指令$/).click({ timeout: 15_000 });
  const search = page.locator('input[placeholder="代码/名称/拼音"]:visible').last();
  if ((await search.count()) && (await search.inputValue()) !== stkcode) {
    await search.fill(stkcode);
    // others begin like one from Hong Kong, and wait for a choice
    if (stkcode && stkcode.length < 6) await page.getByRole('option').first().click({ timeout: 15_000 });
  }
  // else a basket that is open may stand below all that others have
  const open = page.getByLabel('仅显示可撤指令').filter({ visible: true });
  if (await open.count()) await open.setChecked(Boolean(key && bastketname));
  const rowOf = (number) => page.locator('.list-tab:visible [role=row]', { hasText: String(number) }).first();
  const row = rowOf(number);
  const box = row.locator('.check_box');
  // with the filter's own rows come their ticks
  await row.waitFor({ timeout: 15_000 });
  // one takes those below it along
  const ticked = page.locator('.list-tab:visible .GridRow.checked .check_box');
  // the list may do it first, and not all of them are in sight
  const some = page.locator('.list-tab:visible .TheadWrap .checked-part');
  const untick = async () => {
    const boxes = (await some.count()) ? some : ticked;
    await boxes
      .first()
      .click({ timeout: 1000 })
      .catch(() => {});
  };
  await until('no tick', async () => !(await ticked.count()) || void (await untick()));
  await box.click({ timeout: 15_000 });
  for (const { instrsno } of others) await rowOf(instrsno).locator('.check_box').click({ timeout: 15_000 });
  await page.evaluate(() => {
    window.heard = [];
  });
  if (key) await page.keyboard.press(key);
  else await page.getByRole('button', { name: button, exact: true }).first().click({ timeout: 15_000 });
  const asked = page.locator('dialog[open]').last();
  // a basket has several
  const isAsked = () => asked.getByText(/已选 (\d+) \/ \1/).count();
  // there may be nothing to do, and it says so
  const answer = await until('a question or an answer', async () => {
    if (await isAsked()) return 'asked';
    return (await asked.count()) ? asked.innerText() : page.evaluate(() => window.heard.join(' '));
  });
  if (answer !== 'asked' && !(await isAsked())) {
    await pause(500);
    if (!(await isAsked())) {
      await page.keyboard.press('Escape');
      return { said: 'kept', text: answer.replace(/\s+/g, ' ') };
    }
  }
  const question = page.getByRole('dialog', { name: asks });
  await until('what can be pressed', async () => question.locator('footer .buttons button').first().isEnabled());
  return send(page, told, async () => {
    await pause(100);
    press();
    // a message that has come meanwhile would take the key
    await question.locator('footer .buttons button').first().click({ timeout: 5000 });
  });
}

/** Sends, and hears what the messages say of it: `silent` where they never do. A page that has gone says no more: that throws. */
export async function send(page, told, run) {
  await page.evaluate(() => {
    window.heard = [];
  });
  await run();
  // others handle it next, and he agrees to whom; bonds of the state go out in face values that he has read
  const more = page.getByRole('dialog', { name: /分发提醒|利率债委托确认/ });
  for (const end = Date.now() + PATIENCE; Date.now() < end; await pause(50)) {
    if (await more.count()) await page.keyboard.press('Enter').then(() => pause(1100));
    if (await wasLeft(page)) {
      await pause(1100);
      const yes = page.locator('dialog[open]').last().locator('footer .buttons button').first();
      await yes.click({ timeout: 5000 }).catch(() => {});
    }
    // who comes next may not be known, and then nothing goes out
    const text = (await page.evaluate(messageOf, told)) ?? (await page.evaluate(messageOf, '指令未发送'));
    if (text) return { said: verdicts.find(([words]) => words.test(text))?.[1] ?? 'silent', text };
    // it has ended while he read the question, which says so, or a colleague was quicker
    const left = page.locator('dialog[open]', { hasText: /已选 0 \/.*请勾选|您无法对/s });
    if (await left.count()) {
      const said = { said: 'unsent', text: (await left.last().innerText()).replace(/\s+/g, ' ') };
      await page.keyboard.press('Escape');
      return said;
    }
  }
  const asked = await page.locator('dialog[open]').allInnerTexts();
  return { said: 'silent', text: asked.join(' ').replace(/\s+/g, ' ') };
}
