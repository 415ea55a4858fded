// What accounts on credit get from elsewhere: collateral from their owner, and securities of a lender to sell short.
import { choose, nameOf } from './forms.mjs';
import { openMenu, PATIENCE, pause, until } from './hand.mjs';

/** Back to the owner's other account, which is the one before it. */
export async function moveCollateral(page, { business, accounts, projectid, code, qty }, press) {
  await openMenu(page, business.menu);
  await page.getByRole('tab', { name: '担保品' }).click({ timeout: 15_000 });
  await page.getByRole('button', { name: '担保品划转' }).click({ timeout: 15_000 });
  const form = page.getByRole('dialog', { name: '担保品划转' });
  await form.getByLabel('普通账户').click();
  await page.getByRole('option', { name: nameOf(accounts, projectid - 1), exact: true }).click({ timeout: 15_000 });
  const turn = form.getByRole('button', { name: /划[入出] ⇄/ });
  // The button shows the present direction and a click reverses it, so it is clicked only when it
  // reads 划入. A click without looking could turn a right direction round.
  if ((await turn.innerText()).includes('划入')) await turn.click();
  await form.getByLabel(`划转数量 ${code}`).fill(String(qty));
  press(`${code} ${qty}`);
  await form.getByRole('button', { name: '划转', exact: true }).click();
  const answer = await until('what became of it', () => heardIn(page, form.getByRole('status')), PATIENCE);
  await page.keyboard.press('Escape');
  return answer;
}

/**
 * The first match wins, so a text that speaks of an unknown result is 'unknown' even if it also
 * has a word of success. What matches none counts as 'refused'.
 */
const verdicts = [
  [/未收到应答|没有应答|结果未知|没有该指令的记录/, 'unknown'],
  [/未发送/, 'unsent'],
  [/已下达|融入成功/, 'done'],
];

/** Who may have done it before is asked. */
async function heardIn(page, status) {
  const question = page.locator('dialog[open]', { hasText: /确定继续|确认是否继续/ });
  // Answers the question with Enter, waits, and returns nothing, so that `until` looks again for
  // the real answer.
  if (await question.count()) return void (await page.keyboard.press('Enter').then(() => pause(1100)));
  const text = await status.innerText({ timeout: 1000 }).catch(() => '');
  const [, said = 'refused'] = verdicts.find(([words]) => words.test(text)) ?? [];
  // An empty text is returned as it is, and being falsy it keeps `until` waiting.
  return text && { said, text, asked: [] };
}

/** A source of the lender, as it is offered for a week. */
export async function borrow(page, { business, account, code, qty }, press) {
  await openMenu(page, business.menu);
  const lists = page.getByRole('radiogroup', { name: '今日记录' }).filter({ visible: true });
  const sources = page.getByRole('region', { name: '券源需求行情' });
  if (!(await sources.isVisible())) {
    await lists.getByText('信用合约', { exact: true }).click({ timeout: 15_000 });
    await page.getByRole('button', { name: '专项融券', exact: true }).click({ timeout: 15_000 });
  }
  await choose(page, sources.getByLabel('产品账户'), account);
  await sources.getByLabel('证券', { exact: true }).fill(code);
  const group = sources.locator('.GridRow', { hasText: code });
  const week = group.filter({ has: page.getByText('7', { exact: true }) }).first();
  // The row for a week may be hidden in its group. Each round without it selects the group and
  // opens it with the right arrow, then looks again.
  await until('its sources', async () => {
    if (await week.count()) return true;
    await group.first().click({ timeout: 5000 });
    await page.keyboard.press('ArrowRight');
    return false;
  });
  await week.locator('.check_box').click();
  await sources.getByRole('button', { name: /券源融入/ }).click();
  const form = page.getByRole('dialog', { name: '券源融入' }).first();
  await form.getByLabel(/借入数量/).fill(String(qty));
  // Emptied before sending, so that a message from an earlier order can't pass for the answer to
  // this one.
  await page.evaluate(() => {
    window.heard = [];
  });
  press(`${code} ${qty}`);
  await form.getByRole('button', { name: '券源融入' }).click();
  const last = () => window.heard.findLast((one) => /成功|失败|未知/.test(one)) ?? '';
  // Has just the one method that `heardIn` calls on a status, so the messages heard go through the
  // same verdicts as a form's text.
  const message = { innerText: () => page.evaluate(last) };
  const answer = await until('what became of it', () => heardIn(page, message), PATIENCE);
  // what was refused stays, and wants to be given up
  for (const open = page.locator('dialog[open]'); await open.count(); await pause(1100))
    await page.keyboard.press((await open.count()) > 1 ? 'Enter' : 'Escape');
  // Leaves the page as an order form again for whatever is traded next.
  await page.getByRole('button', { name: '返回下单' }).click({ timeout: 15_000 });
  return answer;
}
