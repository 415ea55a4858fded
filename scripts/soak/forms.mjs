// What has a page of its own, typed there by the same rules: `press` is told at the key that sends.
import { send as agree } from './actions.mjs';
import { confirm, messageOf, openList, openMenu, orderForm, PATIENCE, pause, tick, until } from './hand.mjs';

const never = async () => false;

/** What a key or a click leads to: the first question, or why there is none. What comes of it is told by messages. */
async function ask(page, run, { form, told }, press) {
  await page.evaluate(() => {
    window.heard = [];
  });
  await run();
  const open = page.locator('dialog[open]');
  const text = await until('a question or a reason', async () => {
    if (await open.count()) return ' ';
    return (
      (await page.evaluate(() => window.heard.join(' '))) ||
      (await form().locator('.tm-form-message').allInnerTexts()).join(' ')
    );
  });
  if (text.trim()) return { said: 'kept', text, asked: [] };
  return confirm(page, { form, isBusy: never, told, isAlwaysTold: true }, press);
}

/** New shares and new bonds: as many as the account may have. */
export async function subscribe(page, { business, account, code }, press) {
  await openMenu(page, business.menu);
  const shown = page.locator('.order-page:visible').first();
  await page.locator('.order-tabs:visible').getByText(business.tab, { exact: true }).click({ timeout: 15_000 });
  const issues = page.getByRole('region', { name: `今日${business.tab}` });
  const row = issues.getByRole('row').filter({ hasText: code });
  await row.waitFor({ timeout: 15_000 });
  for (const ticked of await issues.locator('.GridRow.checked .check_box').all()) await ticked.click();
  await row.locator('.check_box').click();
  // in Beijing users say how much
  const amount = row.getByLabel(/申购数量/);
  if (!(await amount.inputValue())) await amount.fill('100');
  await tick(shown, account);
  const run = async () => {
    await page.keyboard.press('Alt+1');
    await pause(60);
    await page.keyboard.press('Enter');
  };
  return ask(page, run, { form: () => issues, told: `${business.tab}申购：` }, press);
}

export const nameOf = (accounts, projectid) => {
  const { fundname, projectname } = accounts.get(projectid).project;
  return `${fundname}/${projectname}`;
};

/** An order that waits for a price, which is there already. */
export async function setCondition(page, { business, accounts, projectid, code, qty }, press) {
  await openMenu(page, business.menu);
  const unfinished = page.getByRole('dialog', { name: '未完成条件单' });
  await pause(1000);
  if (await unfinished.count()) await page.keyboard.press('Escape');
  await page.locator('.condition-desk').getByRole('button', { name: '新建条件单' }).click({ timeout: 15_000 });
  const form = () => page.getByRole('dialog', { name: '新建条件单' });
  const field = (name) => form().getByLabel(name, { exact: true });
  await field('触发价格').fill(business.trigger ?? '0.5');
  await choose(page, field('产品/账户'), nameOf(accounts, projectid));
  await field('证券').fill(code);
  await form().getByText(`LAST(${code}`).waitFor({ timeout: 15_000 });
  const last = await until('a price', async () => /最新价\s*([\d.]+)/.exec(await form().innerText())?.[1]);
  await field('价格').fill(last);
  await field('数量').fill(String(qty));
  await pause(1000);
  const send = form().locator('footer button').first();
  await until('what can be pressed', () => send.isEnabled());
  // those of the day before may have been loaded meanwhile
  if (await unfinished.count()) await page.keyboard.press('Escape');
  press(`条件单 ${code}`);
  await send.click();
  const rows = form().locator('.condition-orders tbody');
  const again = page.locator('dialog[open]', { hasText: '是否仍要提交' });
  for (const end = Date.now() + PATIENCE; Date.now() < end; await pause(100)) {
    if (await again.count()) await page.keyboard.press('Enter').then(() => pause(1100));
    if (!(await form().count())) return { said: 'done', text: '', asked: [] };
    const text = (await rows.allInnerTexts()).join(' ');
    const said = /结果未知|未收到应答/.test(text)
      ? 'unknown'
      : /拒|失败|未发送|未提交/.test(text)
        ? 'refused'
        : undefined;
    if (!said) continue;
    await page.keyboard.press('Escape');
    return { said, text: text.replace(/\s+/g, ' '), asked: [] };
  }
  await page.keyboard.press('Escape');
  return { said: 'silent', text: '', asked: [] };
}

/** One whose price never comes, until its user no longer wants it. */
export async function stopCondition(page, typed, press) {
  const answer = await setCondition(page, typed, press);
  if (answer.said !== 'done') return answer;
  const desk = page.locator('.condition-desk');
  await desk.getByPlaceholder('代码/名称/拼音').fill(typed.code);
  const row = desk.locator('.GridRow').filter({ hasText: typed.code }).filter({ hasText: '监控中' });
  await row.first().locator('.check_box').click({ timeout: 15_000 });
  await page.evaluate(() => {
    window.heard = [];
  });
  await desk.getByRole('button', { name: /^停止/ }).click();
  const asked = page.getByRole('dialog', { name: '停止条件单' });
  await asked.getByText('确定停止').waitFor({ timeout: 15_000 });
  await pause(200);
  await page.keyboard.press('Enter');
  const look = async () => {
    const text = (await page.evaluate(messageOf, '已停止')) ?? (await asked.allInnerTexts()).join(' ');
    return stopVerdicts.some(([words]) => words.test(text)) && text.replace(/\s+/g, ' ');
  };
  const text = await until('what became of it', look, PATIENCE);
  await page.keyboard.press('Escape');
  return { ...answer, said: stopVerdicts.find(([words]) => words.test(text))[1], text };
}

const stopVerdicts = [
  [/结果未知/, 'unknown'],
  [/失败|未发送/, 'refused'],
  [/已停止/, 'done'],
];

/** The window of ETF arbitrage opens a fund, and this one asks. */
async function openFund(page, { business, code }) {
  await openMenu(page, business.menu);
  const view = await until('the view', () => page.frames().find((frame) => frame.url().includes('ETFArbitrage.html')));
  const funds = view.getByLabel('ETF列表');
  await funds.getByPlaceholder('证券代码/名称查找').fill(code);
  await until('the list', async () => (await funds.locator('.GridRow').count()) === 1, 30_000);
  // one that has just come there is left alone
  await page.waitForTimeout(600);
  await funds.locator('.GridRow').getByText(code, { exact: true }).first().dblclick({ timeout: 15_000 });
  return view;
}

/** All shares that a fund is made of. */
export async function buyConstituents(page, typed, press) {
  const view = await openFund(page, typed);
  const form = () => view.getByRole('group', { name: typed.business.send });
  const money = form().locator('dd').first();
  await until('what they cost', async () => Number((await money.innerText()).replaceAll(',', '')) > 0);
  const send = form().getByRole('button', { name: typed.business.send });
  return ask(page, () => send.click(), { form, told: `${typed.business.send}：` }, press);
}

/** The window has a quick form for the fund that is open there. */
export async function quickOrder(page, typed, press) {
  const view = await openFund(page, typed);
  const { business, qty } = typed;
  const form = () => view.getByRole('region', { name: '快速下单' });
  await until('the fund', async () => !(await form().locator('.amounts').innerText()).includes('--'));
  const field = (name) => form().getByLabel(name, { exact: true });
  await until('its price', async () => Number(await field('价格').inputValue()) > 0);
  await field('数量').fill(String(qty));
  const send = form().getByRole('button', { name: business.send, exact: true });
  return ask(page, () => send.click(), { form, told: '下单：' }, press);
}

/** What the firm describes. `words` are chosen from instead of a quantity. */
export async function fillIn(page, { business, account, code, qty }, press) {
  const { menu, tab, form: name, fields, quantity, words } = business;
  await openMenu(page, menu);
  await page.getByRole('tab', { name: tab }).click({ timeout: 15_000 });
  const form = () => page.locator('form[name^=universal_]:visible');
  const field = (label) => form().getByLabel(label, { exact: true });
  await field('证券').waitFor({ timeout: 15_000 });
  await tick(page.locator('.order-page:visible').first(), account);
  await field('证券').fill(code);
  const choose = async (label, text) => {
    await field(label).click();
    await page.getByRole('option', { name: text, exact: true }).click({ timeout: 15_000 });
  };
  await choose('业务', name);
  const fill = words ? choose : (label, value) => field(label).fill(String(value));
  for (const [label, value] of Object.entries(fields)) await fill(label, value);
  await fill(quantity, words ? words[qty - 1] : qty);
  return ask(page, () => form().locator('button[type=submit]').click(), { form, told: '下单：' }, press);
}

/** Pays for what was bought with borrowed money, or gives back borrowed securities: counters are asked for one account. */
export async function repay(page, { business, accounts, projectid, code, qty }, press) {
  const { name, menu, last } = business;
  const { pathtype, fundname, projectname } = accounts.get(projectid).project;
  await openMenu(page, menu);
  await openList(page, '今日记录', '信用合约');
  await openList(page, '信用合约', pathtype === 'm' ? '两融合约' : '柜台合约');
  const account = page.getByLabel('信用账户').filter({ visible: true });
  if (pathtype !== 'm') await choose(page, account, nameOf(accounts, projectid));
  await page.getByRole('button', { name, exact: true }).click({ timeout: 15_000 });
  const form = () => page.getByRole('dialog', { name });
  const row = form().locator('.GridRow').filter({ hasText: fundname }).filter({ hasText: projectname });
  const typed = (business.found ? row : row.filter({ hasText: code })).first().locator('input').last();
  await typed.fill(String(qty));
  await typed.blur();
  return confirm(page, { form, isBusy: never, last, told: `${name}：`, isAlwaysTold: true }, press);
}

const transferVerdicts = [
  [/未发送/, 'unsent'],
  [/超时|未知/, 'unknown'],
  [/成功/, 'done'],
];

/** `text` finds it, where its name alone doesn't. */
export const choose = async (page, field, name, text = name) => {
  if ((await field.inputValue()) === name) return;
  await field.fill(text);
  await page.getByRole('option').first().waitFor({ timeout: 15_000 });
  await field.press('Enter');
  await until(`that "${name}" is chosen`, async () => !(await page.getByRole('option').count()));
};

/** Money from a bank: so many yuan, and cents by which the books tell its user. */
export async function transferMoney(page, { business, projectid, code, qty, uid }, press) {
  await openMenu(page, business.menu);
  await page.getByRole('tab', { name: business.tab }).click({ timeout: 15_000 });
  const form = page.getByRole('region', { name: business.tab });
  await choose(page, form.getByLabel('银行账户').first(), `${code}/${projectid}`);
  await form.getByLabel('转账金额').fill(String(qty + centsOf(uid)));
  await form.getByLabel('银行密码').first().fill('123456');
  press(`${code} ${qty}`);
  await form.getByRole('button', { name: '转账', exact: true }).click();
  return heardOf(page, page.locator('.money-notice b').last());
}

/** The same from one counter of the account to the other. */
export async function allocateMoney(page, { business, accounts, projectid, code, qty, uid }, press) {
  await openMenu(page, business.menu);
  for (const name of [business.tab, code]) await page.getByRole('tab', { name }).click({ timeout: 15_000 });
  const form = page.getByRole('region', { name: code, exact: true });
  await choose(page, form.getByLabel('产品账户').first(), nameOf(accounts, projectid));
  const most = form.getByText(/^可划转/);
  await until('the balances', async () => /\d/.test(await most.innerText()));
  await form.getByLabel('划转金额').fill(String(qty + centsOf(uid)));
  await form.getByLabel('交易密码').fill('654321');
  press(`${code} ${qty}`);
  await form.getByRole('button', { name: '划转', exact: true }).click();
  return heardOf(page, form.getByRole('status'));
}

async function heardOf(page, notice) {
  const look = async () => (await notice.count()) && notice.innerText({ timeout: 1000 });
  const text = await until('what became of it', look, PATIENCE);
  await page.keyboard.press('Escape');
  const [, said = 'refused'] = transferVerdicts.find(([words]) => words.test(text)) ?? [];
  return { said, text, asked: [] };
}

export const centsOf = (uid) => (uid % 100) / 100;

/** A strategy that buys at the upper limit, for so much money. */
export async function buyAtLimit(page, { business, account, accounts, projectid, code, qty, uid }, press) {
  await openMenu(page, business.menu);
  const { form } = orderForm(page);
  const field = (label) => form().getByLabel(label, { exact: true });
  await choose(page, field('产品/账户'), nameOf(accounts, projectid), account);
  await field('证券代码').fill(code);
  await until('the share', async () => (await field('证券代码').inputValue()).includes(code));
  await field('金额').fill(String(qty + (uid % 100)));
  await page.evaluate(() => {
    window.heard = [];
  });
  press(`${code} ${qty}`);
  await field('金额').press('Enter');
  const agreement = page.locator('dialog[open]');
  const answer = await until(
    'what became of it',
    async () => {
      const unread = agreement.getByRole('checkbox', { name: /已阅读/, checked: false }).first();
      if (await unread.count()) await unread.click({ timeout: 5000 }).catch(() => {});
      if (await agreement.count()) return void (await page.keyboard.press('Enter').then(() => pause(1100)));
      const text = await page.evaluate(messageOf, '打板策略已提交');
      if (text) return { said: 'done', text };
      const reason = (await form().locator('.tm-form-message').allInnerTexts()).join(' ').trim();
      return reason && { said: /未知/.test(reason) ? 'unknown' : 'refused', text: reason };
    },
    PATIENCE,
  );
  return { ...answer, asked: [] };
}

// messages of something else may stand in the same dialog
const runVerdicts = [
  [/结果未知/, 'unknown'],
  [/运行失败/, 'refused'],
  [/运行成功/, 'done'],
];

/** A strategy of the user's own: its instance has a name by which the platform tells it from others. */
export async function runStrategy(page, { business, code, number }, press) {
  await openMenu(page, business.menu);
  await page.getByRole('tab', { name: business.tab }).click({ timeout: 15_000 });
  const strategies = page.getByRole('listbox', { name: '策略列表' }).filter({ visible: true });
  await strategies.getByRole('option', { name: code }).click({ timeout: 15_000 });
  await page.getByRole('button', { name: '新建实例' }).click({ timeout: 15_000 });
  const form = page.getByRole('dialog', { name: '新建策略实例' });
  await form.getByLabel('运行模式').click();
  await page.getByRole('option', { name: '仿真' }).click({ timeout: 15_000 });
  await form.getByLabel('策略实例名称').fill(instanceOf(number));
  press(instanceOf(number));
  await form.getByRole('button', { name: '运行', exact: true }).click();
  const run = page.getByRole('dialog', { name: '运行策略实例' });
  const look = async () => {
    const text = (await run.count()) ? await run.innerText({ timeout: 1000 }).catch(() => '') : '';
    return runVerdicts.some(([words]) => words.test(text)) && text.replace(/\s+/g, ' ');
  };
  const text = await until('what became of it', look, PATIENCE);
  await run
    .getByRole('button', { name: '确定' })
    .click({ timeout: 5000 })
    .catch(() => {});
  return { said: runVerdicts.find(([words]) => words.test(text))[1], text, asked: [] };
}

export const instanceOf = (number) => `实例${number}号`;

/** Money that lies idle is lent by the firm's clock, and whose it is has to agree, whatever he is at. */
export async function lendIdleMoney(page, { practice, accounts, uid, projectid, code, qty }, press) {
  const { timerStrategies, staff } = practice;
  const owner = { uid, name: staff.user(uid).name };
  const terms = { pricetype: '2', subpricetype: '', price: 1.5, amttype: '0', amt: qty, trigger_time: 235_959 };
  const none = { param_value: '', algo_strategy_id: '', algo_param_value: '', transferoperid: 0 };
  const wanted = { projectid, market: '1', stkcode: code, bsflag: '0Q', popup_confirm: '1', ...terms, ...none };
  const fault = timerStrategies.start([wanted], owner);
  if (fault) return { said: 'kept', text: fault, asked: [] };
  timerStrategies.goOff(true);
  const own = timerStrategies.strategiesOf(owner).filter((one) => one.projectid === projectid);
  timerStrategies.stop(
    own.map(({ strategy_sno }) => strategy_sno),
    owner,
  );
  const question = page.getByRole('dialog', { name: '盘后逆回购确认' });
  const yes = question.getByRole('button', { name: '下单' });
  // one that wasn't told is looked for after a minute
  await question.waitFor({ timeout: 90_000 });
  // it asks again about what was refused
  const [fund, account] = nameOf(accounts, projectid).split('/');
  const rows = question.locator('.GridRow');
  const itsRow = rows.filter({ hasText: fund }).filter({ hasText: account });
  while (!(await itsRow.count())) {
    await question.getByRole('button', { name: '取消' }).click();
    await question.waitFor({ timeout: 90_000 });
  }
  for (const [at, text] of (await rows.allInnerTexts()).entries())
    if (!text.includes(fund) || !text.includes(account)) await rows.nth(at).locator('.check_box').click();
  await until('what can be pressed', () => yes.isEnabled());
  const run = () => {
    press(`${code} ${qty}`);
    return yes.click({ timeout: 5000 });
  };
  return { ...(await agree(page, '盘后逆回购：', run)), asked: [] };
}
