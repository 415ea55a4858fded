import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import { logInFirst, main, practice } from '../logged-in';
import { doubleClick, logIn, press, until } from '../terminal';

// 1012 and 1024 belong to two products and have preferred shares; their seats are 900501 and 900502.
const login = logInFirst(100001, { projects: 60 });

const desk = () => main.getByRole('region', { name: '申报', exact: true });
const question = () => main.locator('.declared-question');
const orders = () => [...practice.exchange.orders.values()].filter(({ stkcode }) => stkcode === '826001');

/** Right after the login the terminal opens a page of its own choice. */
const open = (menu: string, desk: () => Locator) =>
  until('the page', async () => {
    await main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.${menu}))`);
    return desk().isVisible();
  });

it('both sides have what their forms have shown: one declares, the other confirms', async () => {
  await open('NEEQ_TRADE', desk);
  await desk().getByText('卖出', { exact: true }).click();
  await desk().getByLabel('证券代码').fill('826001');
  await press(main, 'Enter');
  await desk().getByLabel('证券价格').fill('100.5');
  await desk().getByLabel('数量').fill('200');
  await desk().getByLabel('产品/账户').fill('8810120001');
  await press(main, 'Enter');
  await desk().getByLabel('对方席号').fill('900502');
  await desk().getByLabel('约定编号').fill('77');
  await desk().getByRole('button', { name: '卖出申报' }).click();
  for (const text of ['卖出', '826001', '100.5', '200 股', '900502', '77']) {
    await question().getByText(text).first().waitFor();
  }
  await question().getByRole('button', { name: '确定' }).click();
  const declared = await until('the declaration', () => orders()[0]);
  expect(declared).toMatchObject({
    ...{ projectid: 1012, bsflag: '1Q', orderprice: 100.5, orderqty: 200, targetseat: '900502', contractno: '77' },
  });

  await main.getByText('对手方申报').click();
  const row = main.locator('.GridRow:visible').filter({ hasText: '77' }).filter({ hasText: '900501' });
  await row.getByText('买入').waitFor();
  await row.dblclick();
  await question().getByText('买入').first().waitFor();
  await question().getByLabel('产品/账户').fill('8810240001');
  await press(main, 'Enter');
  await question().getByRole('button', { name: '确认' }).click();
  const confirmed = await until('the other side', () => orders()[1]);
  expect(confirmed).toMatchObject({
    ...{ projectid: 1024, bsflag: '9I', orderprice: 100.5, orderqty: 200, targetseat: '900501', contractno: '77' },
  });
  await until('the transfer', () => declared.matchqty === 200 && confirmed.matchqty === 200);

  // somebody else confirms one while it is read: it isn't confirmed twice, and the question says why
  await main.locator('.GridRow:visible').filter({ hasText: '8801' }).dblclick();
  await question().getByLabel('产品/账户').fill('8810240001');
  await press(main, 'Enter');
  await question().getByText('风控试算：通过').waitFor();
  const terms = { projectid: 1012, market: '9', stkcode: '826001', bsflag: '9I', qty: 500, price: 101.5, amount: 0 };
  const line = { ...terms, pricemode: '1', more: { targetseat: '010001', contractno: '8801' } };
  practice.exchange.place([line], { uid: 100015, name: '白露霜' });
  // who has read that there is a confirmation already, and agrees again, hears it from the firm
  const refusal = question().getByText('未下达：对方申报已成交、变更或撤销：8801');
  await until('the refusal', async () => {
    if (!(await refusal.isVisible())) await question().getByRole('button', { name: '确认' }).click();
    return refusal.isVisible();
  });
  await question().getByRole('button', { name: '取消' }).click();
});

async function giveBack(stkcode: string): Promise<void> {
  const form = () => main.getByRole('region', { name: '场外基金' });
  await open('FUND_MANAGEMENT', form);
  await form().getByText('赎回', { exact: true }).first().click();
  await form().getByLabel('产品代码').fill(stkcode);
  await press(main, 'Enter');
  await form().getByLabel('产品/账户').fill('8810110001');
  await press(main, 'Enter');
  await form().getByLabel('赎回份额').fill('1000');
  await press(main, 'Enter');
  await question().getByText('1,000 份').waitFor();
}

it('gives back shares of a fund that is sold over the counter', async () => {
  const [held] = [...practice.exchange.accounts.get(1011)!.holdings.values()];
  await giveBack(held!.stkcode);
  const left = main.getByRole('region', { name: '场外基金' }).getByText(/^可赎回 /);
  const before = await left.innerText();
  // the firm would take no note
  expect(await question().getByText('投资备注').count()).toBe(0);
  await question().getByRole('button', { name: '确定' }).click();
  const isMeant = ({ projectid, stkcode }: { projectid: number; stkcode: string }) =>
    projectid === 1011 && stkcode === held!.stkcode;
  const instr = await until('the instruction', () => [...practice.exchange.instrs.values()].find(isMeant));
  expect(instr).toMatchObject({ bsflag: '04', market: 'W', instrqty: 1000 });
  await until('what is left to give back', async () => (await left.innerText()) !== before);
  // who takes it back reads it in shares, too
  await main.locator('.list-panel:visible .GridRow', { hasText: held!.stkcode }).first().locator('.check_box').click();
  await press(main, 'F5');
  await main.locator('dialog[open]').getByText('赎回数量').waitFor();
  await press(main, 'Escape');
});

it('a double click on such a fund that is held begins to give it back', async () => {
  const form = () => main.getByRole('region', { name: '场外基金' });
  await open('FUND_MANAGEMENT', form);
  const [, held] = [...practice.exchange.accounts.get(1011)!.holdings.values()];
  await main.locator('.order-page:visible').getByText('持仓', { exact: true }).click();
  await doubleClick(main.locator('.list-panel:visible .GridRow', { hasText: held!.stkcode }).first());
  const number = form().getByLabel('赎回份额');
  await until('the number to have the focus', () => number.evaluate((box) => box === document.activeElement));
  expect(await form().getByLabel('产品代码').inputValue()).toContain(held!.stkcode);
  expect(await form().getByLabel('产品/账户').inputValue()).toContain('8810110001');
  await form()
    .getByText(/^可赎回 [1-9]/)
    .waitFor();
});

it('who wants again after a new login what nobody has answered for reads that in the question', async () => {
  const [held] = [...practice.exchange.accounts.get(1011)!.holdings.values()];
  await giveBack(held!.stkcode);
  await question().getByText('风控试算：通过').waitFor();
  expect(await question().getByText('可能重复').count()).toBe(0);
  practice.faults.add({ kind: 'stall' });
  await question().getByRole('button', { name: '确定' }).click();
  await main.getByText('场外基金：结果未知').waitFor();
  await main.evaluate('void setTimeout(() => location.reload())');
  await logIn(login.terminal, 100001);
  await giveBack(held!.stkcode);
  await question().getByText('可能重复，请先核对').waitFor();
  await press(main, 'Escape');
  practice.faults.clear();
});
