/*
 * Checks when a user is asked about submissions whose outcome nobody knows. Condition orders are
 * noted together with the promise of their answer, and the questions put afterwards give a text
 * that is empty when nothing is in doubt. Most answers are settled by hand, so that an assertion
 * can stand before or after one. The last test turns this round: there the unknown one is an
 * order, and a condition order is about to repeat it.
 */
import { type LbmAnswer, TIMED_OUT, toDataset } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { UntoldInstrs } from '../../data/common/untold-instrs';
import { conditionCommands } from './condition-requests';
import { besideUnknownOrders, leavesBesideOrders, toldSince, UnheardConditions } from './unheard';

test('of condition orders that may stand those that are heard of while their user reads that are named when he says yes', async () => {
  const unheard = new UnheardConditions();
  // Only the first two of the three are sent, so the question has to count 2 and not 3.
  const orders = ['1:600000', '1:600010', '1:600020'].map((fx_stkid) => ({ projectid: '7', fx_stkid, bsflag: '0B' }));
  const tell = orders.slice(0, 2).map(({ fx_stkid: stkid, ...order }) => {
    let answered = (_: LbmAnswer) => {};
    const later = new Promise<LbmAnswer>((resolve) => (answered = resolve));
    const strategy_info = { ...order, stkid };
    // The time-out is there at once, but it carries `later`, through which the real answer may
    // still come.
    const silence = Promise.resolve({ errcode: TIMED_OUT, errmsg: '', later });
    unheard.note({ cmd: conditionCommands.create, strategy_info }, silence);
    return answered;
  });
  const { text, cameSince } = unheard.doubtAbout(orders);
  expect(text).toContain('2条');
  tell[0]!({ errcode: 0 });
  tell[1]!({ errcode: 5, errmsg: '可用不足' });
  // The refused one drops out of the count. The one that arrived is still counted, since it now
  // stands and would be doubled.
  await vi.waitFor(() => expect(unheard.doubtAbout(orders).text).toContain('1条'));
  // `cameSince` belongs to the question asked before the answers came, and so names just the order
  // that arrived after it.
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
  // Both requests are equal, and the second succeeds while the first is still open. A success
  // mustn't be credited to the first merely because the security is the same.
  unheard.note(request, Promise.resolve({ errcode: 0 }));
  // `setImmediate` lets the promise callbacks that are already due run first, so the success is
  // dealt with before the first gives up.
  await new Promise(setImmediate);
  giveUp({ errcode: TIMED_OUT });
  await new Promise(setImmediate);
  expect(unheard.doubtAbout([{ ...order, fx_stkid: order.stkid }]).text).toContain('1条');
});

test('of a sheet one that nobody answers stays in doubt, though the rest leaves after that and arrives, until it is sent again', async () => {
  const unheard = new UnheardConditions();
  const order = { projectid: '7', stkid: '600000SS', bsflag: '0B' };
  const send = async (errcode: number) => {
    unheard.note({ cmd: conditionCommands.create, strategy_info: order }, Promise.resolve({ errcode }));
    await new Promise(setImmediate);
  };
  const doubt = () => unheard.doubtAbout([{ ...order, fx_stkid: order.stkid }]).text;
  await send(TIMED_OUT);
  // who reads of it beside another order repeats it by none of the rest
  const { projectid, bsflag } = order;
  // Market and code are given apart here and as '600000SS' in the request; both must be recognised
  // as the same security.
  expect(unheard.besideOrders([{ projectid, bsflag, market: '1', stkcode: '600000' }]).text).toContain('1条');
  // `doubtAbout` hasn't been asked yet, so this success counts as another row of the sheet and not
  // as the doubtful one sent again.
  await send(0);
  // who is asked, and leaves it, is asked the next time, too
  expect([doubt(), doubt()]).toEqual([expect.stringContaining('1条'), expect.stringContaining('1条')]);
  // By now the user has been asked, but a repetition that fails settles nothing; only the success
  // after it clears the doubt.
  await send(-1);
  expect(doubt()).toContain('1条');
  await send(0);
  expect(doubt()).toBe('');
});

test('who is told that one of his condition orders stands hears that the others haven’t gone out', () => {
  // The second number is of those held back; without it the text says nothing of others.
  expect([toldSince(1), toldSince(1, 4)]).toEqual([
    '1条此前结果未知或他人下达的提交已成功，本次未再提交，请核对',
    '1条此前结果未知或他人下达的提交已成功，本次未再提交，其余4条也未提交，请删除重复的后重新提交',
  ]);
});

test('a condition order is in doubt from when it leaves, for the page that comes after a crash, too', async () => {
  // This set outlives the single instances, as a store outlives a page. Each new
  // `UnheardConditions` below knows only what has been written here.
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
  // No answer has come yet, so the doubt must have been written when the request was noted.
  expect(new UnheardConditions(kept).doubtAbout(same).text).toContain('1条');
  answer({ errcode: 0 });
  await vi.waitFor(() => expect(new UnheardConditions(kept).doubtAbout(same).text).toBe(''));
});

test('who orders at once what an unknown condition order may bring is asked until he has done so, and once more when that turns out to stand', async () => {
  const unheard = new UnheardConditions();
  const order = { projectid: '7', market: '1', stkcode: '600000', bsflag: '0B' };
  const strategy_info = { ...order, stkid: '600000SS' };
  let arrive = (_: LbmAnswer) => {};
  const later = new Promise<LbmAnswer>((resolve) => (arrive = resolve));
  unheard.note({ cmd: conditionCommands.create, strategy_info }, Promise.resolve({ errcode: TIMED_OUT, later }));
  await new Promise(setImmediate);
  // Only the second share is the doubtful one, so the basket is asked about only if all its shares
  // are looked through.
  const basket = { projectid: '7', shares: [{ ...order, stkcode: '600001' }, order] };
  const asked = () => [order, basket, { ...order, bsflag: '0S' }].map((one) => unheard.besideOrders([one]).text !== '');
  // an order file asks nobody
  unheard.ordered([order]);
  // The order just reported came before any question, so it doesn't count as the user's consent,
  // and asking twice changes nothing either.
  expect([asked(), asked()]).toEqual(Array(2).fill([true, true, false]));
  // This time the question has been put, so ordering settles it for the single order and the
  // basket alike.
  unheard.ordered([order]);
  expect(asked()).toEqual([false, false, false]);
  arrive({ errcode: 0 });
  await new Promise(setImmediate);
  // The late success brings the question back, because the condition order is now known to stand
  // beside what was ordered.
  expect(asked()).toEqual([true, true, false]);
});

test('a condition order may repeat an order of which nobody knows, and doesn’t go out once that has come', () => {
  const untold = new UntoldInstrs();
  const columns = ['projectid', 'market', 'stkcode', 'bsflag', 'ori_paramvalue'];
  const request = { instrstk: toDataset(columns, [['7', '1', '600000', '0B', '{}']]) };
  untold.sending('a', request, 0, () => 1);
  untold.answered('a', { errcode: TIMED_OUT }, 0);
  // Only the first repeats the unknown order; the second differs in its code and must stay out of
  // `cameSince`.
  const wanted = ['600000SS', '600001SS'].map((fx_stkid) => ({ projectid: '7', fx_stkid, bsflag: '0B' }));
  const { text, cameSince } = besideUnknownOrders(untold, wanted);
  expect(text).toContain('1笔');
  untold.answered('a', { errcode: 0 }, 0);
  expect(cameSince(wanted)).toEqual(wanted.slice(0, 1));
  // he is asked once more, and then no longer
  const asked = () => besideUnknownOrders(untold, wanted).text;
  expect(asked()).toContain('1笔');
  const strategy_info = { projectid: '7', stkid: '600000SS', bsflag: '0B' };
  // It is the leaving of the condition order that ends the question, not the arrival of the answer
  // before it.
  leavesBesideOrders(untold, { cmd: conditionCommands.create, strategy_info });
  expect(asked()).toBe('');
});
