import { type LbmAnswer, TIMED_OUT } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { conditionCommands } from './condition-requests';
import { toldSince, UnheardConditions } from './unheard';

test('of condition orders that may stand those that are heard of while their user reads that are named when he says yes', async () => {
  const unheard = new UnheardConditions();
  const orders = ['1:600000', '1:600010', '1:600020'].map((fx_stkid) => ({ projectid: '7', fx_stkid, bsflag: '0B' }));
  const tell = orders.slice(0, 2).map(({ fx_stkid: stkid, ...order }) => {
    let answered = (_: LbmAnswer) => {};
    const later = new Promise<LbmAnswer>((resolve) => (answered = resolve));
    const strategy_info = { ...order, stkid };
    const silence = Promise.resolve({ errcode: TIMED_OUT, errmsg: '', later });
    unheard.note({ cmd: conditionCommands.create, strategy_info }, silence);
    return answered;
  });
  const { text, cameSince } = unheard.doubtAbout(orders);
  expect(text).toContain('2条');
  tell[0]!({ errcode: 0 });
  tell[1]!({ errcode: 5, errmsg: '可用不足' });
  await vi.waitFor(() => expect(unheard.doubtAbout(orders).text).toContain('1条'));
  expect(cameSince(orders)).toEqual(orders.slice(0, 1));
  // who presses once more is asked once more
  expect(unheard.doubtAbout(orders).text).toContain('1条');
});

test('of several for the same security one that nobody answers stays in doubt, though those after it have arrived', async () => {
  const unheard = new UnheardConditions();
  const order = { projectid: '7', stkid: '1:600000', bsflag: '0B' };
  const request = { cmd: conditionCommands.create, strategy_info: order };
  let giveUp = (_: LbmAnswer) => {};
  unheard.note(request, new Promise((resolve) => (giveUp = resolve)));
  unheard.note(request, Promise.resolve({ errcode: 0 }));
  await new Promise(setImmediate);
  giveUp({ errcode: TIMED_OUT });
  await new Promise(setImmediate);
  expect(unheard.doubtAbout([{ ...order, fx_stkid: order.stkid }]).text).toContain('1条');
});

test('of a sheet one that nobody answers stays in doubt, though the rest leaves after that and arrives, until it is sent again', async () => {
  const unheard = new UnheardConditions();
  const order = { projectid: '7', stkid: '1:600000', bsflag: '0B' };
  const send = async (errcode: number) => {
    unheard.note({ cmd: conditionCommands.create, strategy_info: order }, Promise.resolve({ errcode }));
    await new Promise(setImmediate);
  };
  const doubt = () => unheard.doubtAbout([{ ...order, fx_stkid: order.stkid }]).text;
  await send(TIMED_OUT);
  await send(0);
  // who is asked, and leaves it, is asked the next time, too
  expect([doubt(), doubt()]).toEqual([expect.stringContaining('1条'), expect.stringContaining('1条')]);
  await send(-1);
  expect(doubt()).toContain('1条');
  await send(0);
  expect(doubt()).toBe('');
});

test('who is told that one of his condition orders stands hears that the others haven’t gone out', () => {
  expect([toldSince(1), toldSince(1, 4)]).toEqual([
    '1条此前结果未知或他人下达的条件单已提交成功，本次未再提交，请核对',
    '1条此前结果未知或他人下达的条件单已提交成功，本次未再提交，其余4条也未提交，请删除重复的后重新提交',
  ]);
});

test('a condition order is in doubt from when it leaves, for the page that comes after a crash, too', async () => {
  const doubts = new Set<string>();
  const kept = {
    has: (about: string) => doubts.has(about),
    set: (about: string, isDoubtful: boolean) => void (isDoubtful ? doubts.add(about) : doubts.delete(about)),
  };
  const order = { projectid: '7', stkid: '1:600000', bsflag: '0B' };
  let answer = (_: LbmAnswer) => {};
  const answering = new Promise<LbmAnswer>((resolve) => (answer = resolve));
  new UnheardConditions(kept).note({ cmd: conditionCommands.create, strategy_info: order }, answering);
  const same = [{ ...order, fx_stkid: order.stkid }];
  expect(new UnheardConditions(kept).doubtAbout(same).text).toContain('1条');
  answer({ errcode: 0 });
  await vi.waitFor(() => expect(new UnheardConditions(kept).doubtAbout(same).text).toBe(''));
});
