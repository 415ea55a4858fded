import { ManualClock } from '@ob/trade';
import { expect, test } from 'vitest';
import { ConditionQuestions } from './condition-questions';
import { conditionCommands } from './condition-requests';
import type { ConditionRow } from './condition-row';
import { UnheardConditions } from './unheard';

const order = { projectid: '7', stkid: '1:600000', bsflag: '0B' };

/** One that has been sent arrives while its user reads the next question. */
function desk(answers: readonly boolean[] = []) {
  const clock = new ManualClock();
  const unheard = new UnheardConditions();
  const warnings: string[] = [];
  const questions: string[] = [];
  let arrive = () => {};
  const asking = new ConditionQuestions({
    ...{ clock, unheard, priceDoubt: async () => '', warn: (text) => void warnings.push(text) },
    cache: { getConditionOrder: () => new Map(), lacksRecords: () => false },
    loads: { renew: async () => true, note: '' },
    choose: async () => undefined,
    async confirm({ message }) {
      questions.push(message);
      clock.advance(5000);
      arrive();
      await new Promise(setImmediate);
      return answers[questions.length - 1] ?? true;
    },
  });
  const send = () =>
    unheard.note(
      { cmd: conditionCommands.create, strategy_info: order },
      new Promise((resolve) => (arrive = () => resolve({ errcode: 0 }))),
    );
  return { asking, send, warnings, questions };
}

test('of several prices for a security those that haven’t gone out aren’t told as placed when another one arrives', async () => {
  const { asking, send, warnings } = desk();
  const rows = [9, 8, 7].map((price) => ({ ...order, fx_stkid: order.stkid, price })) as never as ConditionRow[];
  send();
  expect((await asking.chosen(rows))?.size).toBe(0);
  send();
  expect(await asking.mayRepeat(rows)).toBe(false);
  const told = '1条此前结果未知的条件单已提交成功，本次未再提交，其余2条也未提交，请删除重复的后重新提交';
  expect(warnings).toEqual([told, told]);
});

test('who says no to a repetition, and has the first one by then, isn’t given a second one by his next press unasked', async () => {
  const { asking, send, questions } = desk([false, false]);
  send();
  for (let press = 0; press < 2; press++)
    expect(await asking.mayRepeat([{ ...order, fx_stkid: order.stkid }])).toBe(false);
  expect(questions).toHaveLength(2);
});
