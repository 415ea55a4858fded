import { expect, it } from 'vitest';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from '../logged-in';
import { press, until } from '../terminal';

// Shares that are bought and sold elsewhere than among orders: new issues, and a form that the firm describes for offers.

logInFirst(100001, { projects: 60 });

it('a day without an answer is no empty day; what was subscribed to goes out once', async () => {
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.QUERY_IPO_Info, text: '系统繁忙', times: 9 });
  await main.getByRole('tab', { name: '新股申购' }).click();
  const issues = main.getByRole('region', { name: '今日新股' });
  await issues.getByText('系统繁忙').waitFor();
  practice.faults.clear();
  // it is asked anew whenever the page is shown
  for (const name of ['单券指令', '新股申购']) await main.getByRole('tab', { name }).click();
  await issues.getByText('系统繁忙').waitFor({ state: 'detached' });

  // from wherever the user is
  const subscribe = () => press(main, 'Alt+1', 'Enter');
  const question = main.locator('dialog[open]');
  await subscribe();
  await question.getByText('请勾选需进行申购的新股!').waitFor();
  await main.keyboard.press('Enter');
  await issues.getByRole('row').filter({ hasText: '730991' }).locator('.check_box').click();
  const accounts = main.getByRole('region', { name: '账户信息' });
  for (const name of ['8810130001', '8810140001']) {
    await accounts.getByLabel('搜索账户').fill(name);
    await accounts.getByRole('row').filter({ hasText: name }).locator('.check_box').click();
  }
  await subscribe();
  await question.getByText('下单确认').waitFor();
  await question.getByText('通过 2').waitFor();
  await main.keyboard.press('Enter');
  await main.getByText('新股申购：成功 2 条').waitFor();
  const booked = () => [...practice.exchange.instrs.values()].filter(({ bsflag }) => bsflag === '0D');
  expect(booked().map(({ projectid, instrqty }) => [projectid, instrqty])).toEqual([
    [1013, 16_000],
    [1014, 16_000],
  ]);

  // the list below has them, and the preview says why nothing goes out any more
  const lists = main.getByRole('radiogroup', { name: '今日记录' });
  await until(
    'the instructions',
    async () => (await main.getByRole('row').filter({ hasText: '已委托' }).count()) === 2,
  );
  await lists.getByText('新股预览', { exact: true }).click();
  await until('the reasons', async () => (await main.getByText('已申购，不能重复申购').count()) === 2);
  await subscribe();
  await question.getByText('下单确认').waitFor();
  expect(await question.getByRole('button', { name: '确定' }).isDisabled()).toBe(true);
  await main.keyboard.press('Escape');
  expect(booked()).toHaveLength(2);
});

it('a form that is described anew while it is filled in keeps what was typed, and only its new form goes out', async () => {
  await main.getByRole('tab', { name: '综合交易' }).click();
  await main.getByRole('tab', { name: '通用交易' }).click();
  const form = main.locator('form[name=universal_trade]');
  await form.getByLabel('证券').waitFor();
  const accounts = main.getByRole('region', { name: '账户信息' });
  for (const name of ['8810130001', '8810140001']) {
    await accounts.getByLabel('搜索账户').fill(name);
    await accounts.getByRole('row').filter({ hasText: name }).locator('.check_box').click();
  }
  await form.getByLabel('证券').fill('600000');
  await form.getByLabel('业务').click();
  await main.getByRole('option', { name: '预受要约' }).click();
  await form.getByLabel('要约价格').fill('12.5');
  await form.getByLabel('预受数量').fill('300');

  const spare = { component: 'input:num', name: 'limitqty', label: '最低数量' };
  practice.described.describe('0Y', (known) => ({ ...known, children: [spare, ...known.children!] }));
  await form.getByLabel('预受数量').press('Enter');
  await main.getByText('业务表单已更新，请核对后重新下单').waitFor();
  const booked = () => [...practice.exchange.instrs.values()].filter(({ bsflag }) => bsflag === '0Y');
  expect(booked()).toEqual([]);
  expect(await form.getByLabel('预受数量').inputValue()).toBe('300');

  await form.getByLabel('最低数量').fill('100');
  await form.getByLabel('预受数量').press('Enter');
  const question = main.locator('dialog[open]');
  await question.getByText('通过 2').waitFor();
  await main.keyboard.press('Enter');
  await main.getByText('下单：成功 2 条').waitFor();
  expect(booked().map(({ projectid, instrqty, limitqty }) => [projectid, instrqty, limitqty])).toEqual([
    [1013, 300, 100],
    [1014, 300, 100],
  ]);
  await main.getByRole('row').filter({ hasText: '预受要约' }).first().waitFor();
});
