// One account by keys alone: what is ordered there, and all of it taken back.
import { choose, nameOf } from './forms.mjs';
import { awayFrom, confirm, openMenu, PATIENCE, pause, until } from './hand.mjs';

export const DESK = 'T0交易';

/** Where a day trader's keys order and cancel, for this account. */
async function openDesk(page, { menu, account, accounts, projectid }) {
  await openMenu(page, menu);
  const shown = page.locator('.fast-desk:visible');
  await shown.waitFor({ timeout: 15_000 });
  const settings = page.locator('dialog[open]');
  const set = async (change) => {
    await page.keyboard.press('F10');
    await change();
    await settings.getByRole('button', { name: '确定' }).click();
    await settings.waitFor({ state: 'detached', timeout: 15_000 });
  };
  const name = nameOf(accounts, projectid);
  // day traders have one, and choose it in the settings
  const chosen = shown.getByLabel('交易账户');
  if (await chosen.count()) await choose(page, chosen, name, account);
  else if (!(await shown.locator('.account').innerText()).includes(name))
    await set(() => choose(page, settings.getByLabel('交易账户'), name, account));
  return { shown, settings, set };
}

const cancelVerdicts = [
  [/结果未知|处理中|一直未到达/, 'unknown'],
  [/未发送|未撤单/, 'unsent'],
  [/被拒/, 'refused'],
  [/成功|没有可撤的委托/, 'done'],
];

/** All that he has at the exchanges for one account, from whatever page, with one key and no question. */
export async function cancelAll(trader) {
  const { main: page, practice, uid, luck, tools } = trader;
  const { exchange } = practice;
  const isOpen = (order) => exchange.floor.isWaiting(order);
  // these keys are for no options, nor for what waits for another side
  const isShare = ({ market, stkcode }) => ['0', '1'].includes(market) && /^(60|00|30|68)/.test(stkcode);
  const isOwn = ({ instrkid }) => exchange.instrs.get(instrkid).directoperid === uid;
  const openOf = ({ projectid }) =>
    [...exchange.orders.values()].filter(
      (one) => one.projectid === projectid && isOpen(one) && isShare(one) && isOwn(one),
    );
  // what others carry out they have to give back
  const accounts = trader.projects.filter(
    (one) => one.busiflag === '0' && one.flowtype === '0' && openOf(one).length > 0,
  );
  const project = accounts[Math.floor(luck() * accounts.length)];
  if (!project) return;
  const { projectid } = project;
  await openDesk(page, { menu: DESK, account: tools.fundAccountOf(project), accounts: exchange.accounts, projectid });
  await page.evaluate(() => {
    window.heard = [];
  });
  const open = openOf(project);
  const change = {
    key: `cancel of all for ${projectid}`,
    isOfAll: true,
    projects: [projectid],
    said: 'gone',
    text: '',
  };
  // what was refused may have been filled since
  change.isThere = () => (change.said === 'done' ? !open.some(isOpen) : open.some(({ cancelqty }) => cancelqty > 0));
  change.at = trader.tell(`presses F4: all ${open.length} orders for ${projectid}`).at;
  trader.changes.push(change);
  await page.keyboard.press('F4');
  const look = () =>
    page.evaluate(() => window.heard.findLast((one) => /撤单：(?!正在)|没有可撤|未撤单|处理中/.test(one)));
  const text = await until('what became of it', look, PATIENCE);
  const [, said = 'silent'] = cancelVerdicts.find(([words]) => words.test(text)) ?? [];
  Object.assign(change, { said: said === 'refused' && /成功/.test(text) ? 'partly' : said, text });
  trader.tell(`${change.key}: ${said} "${text}"`);
}

/** Keys alone, and no question: the one that orders is pressed twice. */
export async function orderByKeys(page, typed, press) {
  const { business, code, qty, isPatient } = typed;
  const { shown, settings, set } = await openDesk(page, { ...typed, menu: business.menu });
  const form = () => shown.getByRole('region', { name: business.side, exact: true });
  const isBusy = async () => (await form().innerText()).includes('处理中');
  await until('the form to be free', async () => !(await isBusy()), 60_000);
  await form().getByLabel('证券代码').fill(code);
  const price = form().getByLabel('委托价格');
  const given = () => until('a price', async () => Number((await price.inputValue()).replaceAll(',', '')));
  await given();
  const all = form().getByRole('checkbox', { name: '全仓' });
  if (business.isAll && !(await all.count()))
    await set(async () => {
      await settings.getByRole('tab', { name: '全仓' }).click();
      await settings.getByLabel('全仓下单').click();
    });
  if (await all.count()) await all.setChecked(business.isAll ?? false);
  await page.keyboard.press(business.key);
  // an Enter that comes so soon is the code's
  await pause(1000);
  if (isPatient) await price.fill(String(awayFrom(await given(), business)));
  if (!business.isAll) await form().getByLabel('委托数量').fill(String(qty));
  press(`${business.side} ${code} ${qty}`);
  for (let tries = 5; ; tries--) {
    for (let times = 0; times < 2; times++) await page.keyboard.press('Enter');
    const answer = await confirm(page, { form, isBusy, isSent: true }, press);
    // its price has moved since
    if (!/再按回车/.test(answer.text)) return answer;
    if (!tries) return { ...answer, said: 'unsent' };
  }
}

/** The same, taken back by a key and ordered anew by the next one: that happens when the first order is gone, or never. */
export async function orderAgainByKeys(page, typed, press) {
  const answer = await orderByKeys(page, { ...typed, isPatient: true }, press);
  if (answer.said !== 'done') return answer;
  await page.keyboard.press('F3');
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await pause(5000);
  const text = (await page.locator('.fast-side.active .tm-form-message').allInnerTexts()).join(' ').trim();
  return { ...answer, said: 'unknown', text };
}
