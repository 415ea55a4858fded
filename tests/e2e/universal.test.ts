/*
 * Fills in a form for two accounts, changes its description at the practice firm before it is
 * sent, and sends it twice. The first try must book nothing and keep the typed values; the second
 * goes out with the field that was added. What was booked is read at the exchange, not from the
 * page.
 */
import { expect, it } from 'vitest';
import { logInFirst, main, practice } from './logged-in';

// A business whose form the firm describes is ordered by keys, while the firm describes it anew.

logInFirst(100015, { projects: 24 });

it('a form that is described anew while it is filled in keeps what was typed, and only its new form goes out', async () => {
  await main.getByRole('tab', { name: '综合交易' }).click();
  await main.getByRole('tab', { name: '通用交易' }).click();
  const form = main.locator('form[name=universal_trade]');
  await form.getByLabel('证券').waitFor();
  const accounts = main.getByRole('region', { name: '账户信息' });
  for (const name of ['8810130001', '8810140001']) {
    await accounts.getByRole('row').filter({ hasText: name }).locator('.check_box').click();
  }
  await form.getByLabel('证券').fill('600000');
  await form.getByLabel('业务').click();
  await main.getByRole('option', { name: '预受要约' }).click();
  await form.getByLabel('要约价格').fill('12.5');
  await form.getByLabel('预受数量').fill('300');

  const spare = { component: 'input:num', name: 'limitqty', label: '最低数量' };
  // The new field goes in front of the known ones while the page still shows the old form, so the
  // next Enter sends by an outdated description.
  practice.described.describe('0Y', (known) => ({ ...known, children: [spare, ...known.children!] }));
  await form.getByLabel('预受数量').press('Enter');
  await main.getByText('业务表单已更新，请核对后重新下单').waitFor();
  const booked = () => [...practice.exchange.instrs.values()].filter(({ bsflag }) => bsflag === '0Y');
  // Without this, an order booked by the old form would surface merely as a surplus row at the
  // end.
  expect(booked()).toEqual([]);
  expect(await form.getByLabel('预受数量').inputValue()).toBe('300');

  await form.getByLabel('最低数量').fill('100');
  await form.getByLabel('预受数量').press('Enter');
  const question = main.locator('dialog[open]');
  await question.getByText('通过 2').waitFor();
  await main.keyboard.press('Enter');
  await main.getByText('下单：成功 2 条').waitFor();
  // Each ticked account gets an instruction of its own with the full 300; the quantity isn't
  // divided between them.
  expect(booked().map(({ projectid, instrqty, limitqty }) => [projectid, instrqty, limitqty])).toEqual([
    [1013, 300, 100],
    [1014, 300, 100],
  ]);
  await main.getByRole('row').filter({ hasText: '预受要约' }).first().waitFor();
});
