import { expect, test } from 'vitest';
import { TIMED_OUT } from './calls';
import { SentOnce } from './sent-once';

test('a change that nobody has answered goes out again only when its user says so, until one was taken', async () => {
  const [questions, sent]: [string[], number[]] = [[], []];
  let says = false;
  const changes = new SentOnce(async () => {
    questions.push('again?');
    return says;
  });
  const send = (errcode: number, amount = 100) =>
    changes.send(7, { amount }, async () => {
      sent.push(amount);
      return { errcode };
    });
  await send(TIMED_OUT);
  expect(await send(0)).toMatchObject({ errcode: -1, errmsg: '未再次提交，上一次的结果请查询核对' });
  await send(0, 200);
  expect([questions.length, sent]).toEqual([1, [100, 200]]);
  says = true;
  await send(5);
  await send(0);
  await send(0);
  expect([questions.length, sent]).toEqual([3, [100, 200, 100, 100, 100]]);
});
