/*
 * Checks what ConditionQuestions does when an order whose result was unknown arrives while its
 * user is still reading. `desk` builds the host: `send` notes an order in UnheardConditions with
 * its promise left open, and `confirm` advances the clock, resolves that promise and only then
 * answers. `send` has to be called before the question for the arrival to fall into it. The last
 * test sends nothing and compares with orders already in the cache.
 */
import { ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { ConditionQuestions } from './condition-questions';
import { conditionCommands } from './condition-requests';
import type { ConditionRow } from './condition-row';
import { UnheardConditions } from './unheard';

const order = { projectid: '7', stkid: '1:600000', bsflag: '0B' };

/** One that has been sent arrives while its user reads the next question. */
function desk(answers: readonly boolean[] = [], orders: readonly TradeRow[] = [], doubt = '') {
  const clock = new ManualClock();
  const unheard = new UnheardConditions();
  const warnings: string[] = [];
  const questions: string[] = [];
  // Does nothing until `send` replaces it, so questions can also be asked with nothing on its way.
  let arrive = () => {};
  const asking = new ConditionQuestions({
    ...{ clock, priceDoubt: async () => doubt, warn: (text) => void warnings.push(text) },
    doubtAbout: (rows) => unheard.doubtAbout(rows),
    cache: { getConditionOrder: () => new Map(orders.entries()) as never, lacksRecords: () => false },
    loads: { renew: async () => true, note: '' },
    choose: async () => undefined,
    async confirm({ message }) {
      questions.push(message);
      clock.advance(5000);
      arrive();
      // Lets the waiting promise callbacks run, so the arrival is noted before the answer is
      // given.
      await new Promise(setImmediate);
      // Answers go by the number of the question; past the end of the list it is yes.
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
  // Same account, security and side, three prices: one arrival holds back all three rows, but just
  // 1 is told as placed and the other 2 as not sent.
  const rows = [9, 8, 7].map((price) => ({ ...order, fx_stkid: order.stkid, price })) as never as ConditionRow[];
  send();
  expect((await asking.chosen(rows))?.size).toBe(0);
  send();
  expect(await asking.mayRepeat(rows)).toBe(false);
  const told = '1条此前结果未知或他人下达的提交已成功，本次未再提交，其余2条也未提交，请删除重复的后重新提交';
  expect(warnings).toEqual([told, told]);
});

test('who says no to a repetition, and has the first one by then, isn’t given a second one by his next press unasked', async () => {
  const { asking, send, questions } = desk([false, false]);
  send();
  for (let press = 0; press < 2; press++)
    expect(await asking.mayRepeat([{ ...order, fx_stkid: order.stkid }])).toBe(false);
  // One question for each press, though `send` was called once: the first no didn't settle the
  // matter.
  expect(questions).toHaveLength(2);
});

test('nor is who says no to its price, and sends it at another one', async () => {
  const { asking, send, questions } = desk([true, false, false], [], '超出涨跌停');
  send();
  const row = { ...order, fx_stkid: order.stkid } as never as ConditionRow;
  // The first press says yes to the repetition and no to the price; the second says no to the
  // repetition, so its price is never asked about. That makes three questions.
  for (let press = 0; press < 2; press++) expect(await asking.meansPrices([row])).toBe(false);
  expect(questions).toEqual([expect.stringContaining('结果未知'), '超出涨跌停是否仍按此提交？', questions[0]]);
});

test('who wants a strategy that the firm has already is asked, and not about another one', async () => {
  const strategy = { ...order, strategy_type: 20052, strategy_status: '4', amt: 50_000 };
  // The amount is text here and a number in the cache, and still has to count as the same.
  const wanted = { ...strategy, fx_stkid: order.stkid, amt: '50000' };
  const { asking, questions } = desk([false], [strategy]);
  expect(await asking.mayRepeat([wanted])).toBe(false);
  // Another amount makes it another strategy, so this call adds no question to the list checked
  // below.
  expect(await asking.mayRepeat([{ ...wanted, amt: '60000' }])).toBe(true);
  expect(questions).toEqual([expect.stringContaining('1条与已有的条件单相同')]);
});
