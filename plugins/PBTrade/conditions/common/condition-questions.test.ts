import { ManualClock } from '@ob/trade';
import { expect, test } from 'vitest';
import { ConditionQuestions } from './condition-questions';
import { conditionCommands } from './condition-requests';
import type { ConditionRow } from './condition-row';
import { UnheardConditions } from './unheard';

test('of several prices for a security those that haven’t gone out aren’t told as placed when another one arrives', async () => {
  const clock = new ManualClock();
  const unheard = new UnheardConditions();
  const order = { projectid: '7', stkid: '1:600000', bsflag: '0B' };
  const warnings: string[] = [];
  let arrive = () => {};
  const questions = new ConditionQuestions({
    ...{ clock, unheard, priceDoubt: async () => '', warn: (text) => void warnings.push(text) },
    cache: { getConditionOrder: () => new Map(), lacksRecords: () => false },
    loads: { renew: async () => true, note: '' },
    choose: async () => undefined,
    async confirm() {
      clock.advance(5000);
      arrive();
      await new Promise(setImmediate);
      return true;
    },
  });
  const send = () =>
    unheard.note(
      { cmd: conditionCommands.create, strategy_info: order },
      new Promise((resolve) => (arrive = () => resolve({ errcode: 0 }))),
    );
  const rows = [9, 8, 7].map((price) => ({ ...order, fx_stkid: order.stkid, price })) as never as ConditionRow[];
  send();
  expect((await questions.chosen(rows))?.size).toBe(0);
  send();
  expect(await questions.mayRepeat(rows)).toBe(false);
  const told = '1条此前结果未知的条件单已提交成功，本次未再提交，其余2条也未提交，请删除重复的后重新提交';
  expect(warnings).toEqual([told, told]);
});
