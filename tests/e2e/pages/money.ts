import { expect, it } from 'vitest';
import { READING } from '../../../base/core/common/presses';
import { accountRight } from '../account-right';
import { logInFirst, main } from '../logged-in';
import { until } from '../terminal';

// What users do with the money of their accounts themselves.

const [USER, ACCOUNT, NUMBER] = [100001, 1002, '8810020001'];
logInFirst(USER, { projects: 60 });

it.each(['银证转账', '密码修改', '资金划拨'])(
  '%s offers no account that was taken away, and one that is back',
  async (page) => {
    await main.getByRole('tab', { name: '账户管理' }).click();
    await main.getByRole('tab', { name: page }).click();
    const panel = main.locator('.money-panel:visible');
    if (page === '银证转账') await panel.getByText('证券转银行').click();
    const field = panel.getByLabel('产品账户');
    const offered = async () => {
      await field.click();
      await main.getByRole('option').first().waitFor();
      const count = await main.getByRole('option', { name: NUMBER }).count();
      await main.keyboard.press('Escape');
      return count > 0;
    };
    expect(await offered()).toBe(true);
    const right = accountRight(USER, ACCOUNT);
    right.take();
    await until('that it is gone', async () => !(await offered()));
    right.give();
    await until('that it is back', offered);
  },
);

it('a transfer that is refused says so for as long as it takes to read, and the right password replaces the wrong one', async () => {
  await main.getByRole('tab', { name: '账户管理' }).click();
  await main.getByRole('tab', { name: '银证转账' }).click();
  const panel = main.locator('.money-panel:visible');
  await panel.getByText('银行转证券').click();
  await panel.getByLabel('银行账户').fill(`衡江银行/${ACCOUNT}`);
  await main.getByRole('option').first().waitFor();
  await main.keyboard.press('Enter');
  await panel.getByText(NUMBER).waitFor();
  await panel.getByLabel('转账金额').fill('100');
  const password = panel.getByLabel('银行密码');
  await password.fill('000000');
  await main.keyboard.press('Enter');
  const refusal = main.getByRole('dialog', { name: '提示' });
  await refusal.getByText('银行密码错误').waitFor();
  await main.keyboard.press('Enter');
  await main.waitForTimeout(READING + 100);
  expect(await refusal.count()).toBe(1);
  await main.keyboard.press('Enter');
  await refusal.waitFor({ state: 'detached' });
  await main.keyboard.type('123456');
  await main.keyboard.press('Enter');
  await main.getByText('银证转账成功').waitFor();
});
