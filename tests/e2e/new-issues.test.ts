/*
 * Subscribes two accounts to a new issue and checks what reaches the practice exchange. The query
 * is first made to fail, then let through, so that an error can be told from an empty list.
 * Afterwards the same subscription is tried again and must add nothing.
 */
import { expect, it } from 'vitest';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from './logged-in';
import { press, until } from './terminal';

// New shares are subscribed to by keys, once for each account, whatever becomes of the answers.

logInFirst(100015, { projects: 24 });

it('a day without an answer is no empty day; what was subscribed to goes out once', async () => {
  // The refusal is good for nine queries, more than the test needs, and is lifted by hand below.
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
  // With nothing ticked the same keys bring up only a request to choose, which Enter closes.
  await question.getByText('请勾选需进行申购的新股!').waitFor();
  await main.keyboard.press('Enter');
  await issues.getByRole('row').filter({ hasText: '730991' }).locator('.check_box').click();
  const accounts = main.getByRole('region', { name: '账户信息' });
  for (const name of ['8810130001', '8810140001']) {
    await accounts.getByRole('row').filter({ hasText: name }).locator('.check_box').click();
  }
  await subscribe();
  await question.getByText('下单确认').waitFor();
  await question.getByText('通过 2').waitFor();
  await main.keyboard.press('Enter');
  await main.getByText('新股申购：成功 2 条').waitFor();
  // Read from the exchange itself, not from the screen; the flag keeps out instructions of other
  // kinds.
  const booked = () => [...practice.exchange.instrs.values()].filter(({ bsflag }) => bsflag === '0D');
  // One instruction for each ticked account, in the order in which the exchange took them. An
  // account left out, doubled or given another quantity fails here.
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
  // Both accounts are still ticked, so the reason has to stand there twice, once for each.
  await until('the reasons', async () => (await main.getByText('已申购，不能重复申购').count()) === 2);
  await subscribe();
  await question.getByText('下单确认').waitFor();
  // The confirmation still opens, but it can't be agreed to. Escape is the way out, and the
  // exchange must hold two as before.
  expect(await question.getByRole('button', { name: '确定' }).isDisabled()).toBe(true);
  await main.keyboard.press('Escape');
  expect(booked()).toHaveLength(2);
});
