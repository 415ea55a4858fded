import { expect, it } from 'vitest';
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
