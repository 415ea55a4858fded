/*
 * Puts hedges through refusals, lost answers, withdrawn rights, closed pages and orders by hand,
 * and compares the firm's orders with what the user was told. `place` or `placeForApproval` sets a
 * hedge up, `practice.faults` and `barred` disturb it, and `cancel` acts at the exchange behind
 * the window's back. The helpers read the firm's books, not the window's cache, so they show what
 * has really gone out. Faults belong to the shared firm: one that may be left over is disposed or
 * cleared before the next hedge.
 */
import { getStkid, PB_LBM, PriceMode, PriceType, TIMED_OUT } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { withAlgoparamUuid } from '../../rules/common/order-adapter';
import { saveHedgeStartStop } from '../common/hedge-start-stop';
import {
  booked,
  clock,
  contract,
  FUTURES,
  firm,
  follow,
  LIMIT,
  ordersOf,
  place,
  placeForApproval,
  quantities,
  SHARES,
  startHedgeFirm,
  statusOf,
  until,
  WAIT,
} from './hedge-window.testing';

// What goes wrong on the way of a hedge: none of it may leave a leg unordered, order it twice or leave it in the market.

startHedgeFirm();

/**
 * Counts matched lots, not ordered ones: an order of 2 lots of which 1 is matched adds 1.
 */
const lots = (id: string) =>
  ordersOf(id)
    .filter(({ market }) => market === 'F')
    .reduce((sum, { matchqty }) => sum + matchqty, 0);
const share = (id: string, code: string) => booked(id).find(({ stkcode }) => stkcode === code)!;
/**
 * An order is open while something of it is neither matched nor cancelled: 400 with 100 matched
 * and 300 cancelled is closed.
 */
const open = (id: string) =>
  ordersOf(id).filter(({ orderqty, matchqty, cancelqty }) => orderqty > matchqty + cancelqty);
/**
 * Takes back the whole instruction, not just an order of it, so nothing more can be ordered of
 * that code. It works for the futures contract as well.
 */
const cancel = (id: string, code: string) => {
  const row = share(id, code);
  firm.practice.exchange.cancelInstr(row.instrsno, getStkid(row));
};
/**
 * One line for each warning. As a dot in a pattern doesn't match a line break, `.*` has to find
 * both its ends in the same warning, unless the pattern has the flag `s`.
 */
const told = (warn: ReturnType<typeof follow>['warn']) => warn.mock.calls.map(([text]) => text).join('\n');

test(
  'futures follow what was matched of shares of which one is thrown back or cancelled, and the user hears what stays open',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    // Prices are per cent of the close: 109 is matched at once, 120 is thrown back by the
    // exchange, and 92 rests in the market.
    const thrownBack = await place(window, followed, {}, { prices: [109, 120] });
    const cancelled = await place(window, followed, {}, { prices: [109, 92] });
    // an order that waits is no reason to hedge its shares already
    await until(() => expect([lots(thrownBack), lots(cancelled)]).toEqual([2, 1]));
    expect(told(followed.warn)).toContain('现货600001剩余400股，已无挂单，期货按已成交部分下单');
    // With its last open order gone this hedge is where the other one was: half of the shares is
    // matched, which is 1.5 of 3 lots, and 2 are ordered. The instruction is gone too, so the
    // hedge ends.
    cancel(cancelled, '600001');
    await until(() => expect([lots(cancelled), statusOf(cancelled)]).toEqual([2, 5]));
    expect(told(followed.warn)).toMatch(/部分成交.*现货600001剩余400股，期货\S+剩余1手/);
    expect(followed.story()).toContain('现货600001剩余400股，已无挂单，期货按已成交部分下单');

    // who orders the share after all gets its part of the futures
    expect(statusOf(thrownBack)).toBe(4);
    const row = share(thrownBack, '600001');
    const close = Number(firm.securities.get('1:600001')!['closeprice']);
    // Rounded down to two decimals: a close of 10.03 gives 1093.27, then 1093, then 10.93.
    firm.practice.exchange.order(row, 400, Math.floor(close * 109) / 100, { uid: 100001, name: '' });
    // The third lot follows the share that was ordered by hand.
    await until(() => expect([lots(thrownBack), statusOf(thrownBack)]).toEqual([3, 5]));
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'a hedge ends with the right to one of its accounts, and its user hears what stays open',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const id = await place(window, followed, {}, { prices: [109, 92] });
    await until(() => expect(lots(id)).toBe(1));
    followed.barred.add(SHARES);
    // From here on the firm takes no change of status, so the window can end the hedge for itself
    // alone.
    firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.OB_STRATEGY_MODIFY, text: '没有权限', times: 99 });
    await until(() => expect(told(followed.warn)).toContain('状态更新被后台拒绝：没有权限'));
    expect(told(followed.warn)).toMatch(/不再执行.*现货600001剩余400股/);
    // nobody follows what becomes of the shares
    cancel(id, '600001');
    // Five rounds, 15 seconds by the window's clock. The short pause in real time lets answers
    // arrive between two rounds.
    for (let time = 0; time < 5; time++) {
      clock.advance(3000);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    // Still 1 lot, and two warnings: that the hedge isn't carried on, and that the firm refused
    // its end.
    expect([lots(id), followed.service.unfinished, followed.warn.mock.calls.length]).toEqual([1, [], 2]);
    // Many of the 99 refusals are left and would hit the hedges of the next test.
    firm.practice.faults.clear();
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who has sent a hedge hears that somebody else has ended it, and what is open: not when he did that himself',
  async () => {
    const [window, elsewhere] = [await firm.open(), await firm.open('100015')];
    const [followed, other] = [follow(window), follow(elsewhere, 100015)];
    // The same scene twice: first the sender ends the hedge, then another user does.
    for (const by of [followed, other]) {
      const id = await place(window, followed, {}, { prices: [109, 92] });
      await until(() => expect(lots(id)).toBe(1));
      followed.warn.mockClear();
      // what he has tried in vain is no end of his own
      const deaf = firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.OB_STRATEGY_MODIFY, times: 99 });
      // 5 asks for the end. The refusal must not leave a note that the sender ended it, or he
      // would hear nothing when the other user does.
      const [refused] = await saveHedgeStartStop(followed.strategies, followed.hedges(), [{ kid: id }], 5);
      expect(refused).toMatchObject({ state: 'refused' });
      deaf.dispose();
      const [ended] = await saveHedgeStartStop(by.strategies, by.hedges(), [{ kid: id }], 5);
      expect(ended).toMatchObject({ state: 'done' });
      // Waits for the sender's own window to see the end, as its warning depends on that and not
      // on the books.
      await until(() => expect(followed.hedges()[id]!.told).toBe(5));
      // Silence after his own end; otherwise what is open, here 2 of 3 lots.
      expect(told(followed.warn)).toMatch(
        by === followed ? /^$/ : /已在其他终端.*终止.*现货600001剩余400股，期货\S+剩余2手/,
      );
    }
    for (const one of [followed, other]) one.service.dispose();
    for (const { line } of [window, elsewhere]) line.close();
  },
  LIMIT,
);

test(
  'a hedge that loses its account for futures just before its basis is there orders no shares',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const id = await place(window, followed, { isBasis: true, basis: 90, symbol: '0' });
    await until(() => expect(statusOf(id)).toBe(2));
    // The right goes right before the quote that reaches the basis, so the window has no round in
    // between to notice it. It has to look again as it starts the hedge.
    followed.barred.add(FUTURES);
    const now = new Date();
    const updatetime = now.getHours() * 10_000 + now.getMinutes() * 100 + now.getSeconds();
    followed.quotes.fire({ market: 'F', stkcode: contract().stkcode, basis: 95, isvalidbasis: '1', updatetime });
    await vi.waitFor(() => expect(statusOf(id)).toBe(5), WAIT);
    // Shares without their futures would be a leg alone, so neither is ordered.
    expect([quantities(id), told(followed.warn)]).toEqual([[], expect.stringContaining('账户权限已收回')]);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who loses an account of a hedge that is wholly ordered reads that its orders stay in the market',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    // Priority "1" has the futures go first, so all 3 lots are matched while shares still rest.
    const id = await place(window, followed, { priority: '1' }, { prices: [109, 92] });
    await until(() => expect([lots(id), open(id).length]).toEqual([3, 2]));
    followed.barred.add(SHARES);
    await until(() => expect(statusOf(id)).toBe(5));
    expect(told(followed.warn)).toMatch(/终止，已下达的委托不撤单.*现货600001剩余400股/);
    // Both legs are wholly ordered, and the end takes nothing back: that would tear a hedge apart
    // which is complete in the market.
    expect(open(id)).toHaveLength(2);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who leaves before the firm has taken the end of a hedge is asked, and hears that its orders may rest in the market',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    // Neither share is matched, so no futures have followed yet and the hedge is not wholly
    // ordered.
    const id = await place(window, followed, {}, { prices: [92, 92] });
    await until(() => expect(open(id)).toHaveLength(2));
    const deaf = firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.OB_STRATEGY_MODIFY, times: 99 });
    followed.barred.add(FUTURES);
    await until(() => expect(told(followed.warn)).toMatch(/账户权限已收回.*正在通知后台终止并撤单/));
    // The hedge is unfinished because its end isn't taken and its orders may still rest. It isn't
    // listed under its account any more, since nothing of it will be ordered or is being sent.
    expect([followed.service.unfinished, followed.service.unfinishedOf(SHARES)]).toEqual([
      expect.arrayContaining([id]),
      { ordering: [], sending: [] },
    ]);
    // The firm still refuses, so the hedge is given back and the user can be asked whether to
    // leave all the same.
    expect(await followed.service.endAll('用户退出登录, 已强制终止')).toContain(id);
    deaf.dispose();
    // Asking again after the firm has come round ends the hedge and takes its orders back.
    expect(await followed.service.endAll('用户退出登录, 已强制终止')).toEqual([]);
    expect([statusOf(id), open(id)]).toEqual([5, []]);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who leaves while the firm answers for one of his hedges alone hears of the other one only',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const wait = () => place(window, followed, { isBasis: true, basis: 90, symbol: '0' });
    const ids = [await wait(), await wait()];
    await until(() => expect(ids.map(statusOf)).toEqual([2, 2]));
    // With `times: 1` just one of the two answers is late; the other hedge is ended at once.
    const slow = firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.OB_STRATEGY_MODIFY, ms: 3000, times: 1 });
    // Left open, so that the clock can be moved while the answers are under way.
    const left = followed.service.endAll('用户退出登录, 已强制终止');
    await vi.waitFor(() => expect(ids.map((id) => followed.hedges()[id]!.told)).toContain(5));
    // Leaving doesn't wait for the slow answer to the end: once this time has passed, the hedge
    // without an answer is given back.
    clock.advance(2500);
    expect(await left).toHaveLength(1);
    slow.dispose();
    // The late answer doesn't mean a refusal: the firm has ended both.
    await until(() => expect(ids.map(statusOf)).toEqual([5, 5]));
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'a hedge that its user wanted to end, which the firm refuses, is not started by force: nobody would order it',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const id = await place(window, followed, { isBasis: true, basis: 90, symbol: '0' });
    await until(() => expect(statusOf(id)).toBe(2));
    const deaf = firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.OB_STRATEGY_MODIFY, times: 99 });
    // From now on this window has given the hedge up, though the firm's books still show it as
    // waiting.
    expect(await followed.service.endAll('用户退出登录, 已强制终止')).toEqual([id]);
    await until(() => expect(told(followed.warn)).toMatch(/被后台拒绝.*不再下单，但尚未终止.*请在基差监控/));
    // The firm would take a change again, so what is refused below is refused by the window,
    // through `isGivenUp`.
    deaf.dispose();
    const force = async (wanted: 3 | 5) => {
      const isGivenUp = (uuid: string) => followed.service.isGivenUp(uuid);
      return saveHedgeStartStop(followed.strategies, followed.hedges(), [{ kid: id }], wanted, isGivenUp);
    };
    // Started now, the hedge would stand as running at the firm while no window orders it.
    expect(await force(3)).toMatchObject([{ state: 'refused', reason: expect.stringContaining('已停止执行') }]);
    // Ending stays possible, as that needs nobody to order anything.
    expect([await force(5), statusOf(id)]).toMatchObject([[{ state: 'done' }], 5]);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who loses an account of a hedge reads what of it is open, and nothing of one that is wholly matched',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    // its end isn't taken for a while
    const deaf = firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.OB_STRATEGY_MODIFY, after: 2, times: 4 });
    const id = await place(window, followed, { priority: '2' });
    await until(() => expect([share(id, '600001').matchqty, lots(id)]).toEqual([400, 3]));
    followed.barred.add(SHARES);
    await until(() => expect(statusOf(id)).toBe(5));
    // Nothing is open any more, so the lost account is of no concern to the user.
    expect(told(followed.warn)).not.toContain('账户权限已收回');
    deaf.dispose();
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'what of a hedge stays open is told as it ends, though the firm has not heard yet that some was matched',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    // it is effective, and has started
    const deaf = firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.OB_STRATEGY_MODIFY, after: 2 });
    // Both legs go out together. One share is matched and the other thrown back at 120.
    const id = await place(window, followed, { priority: '2' }, { prices: [109, 120] });
    await until(() => expect(statusOf(id)).toBe(5));
    // What is open is worked out from the orders themselves, not from the last status that the
    // firm has taken.
    expect(told(followed.warn)).toContain('部分成交，其余不再下单：现货600001剩余400股');
    deaf.dispose();
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'pieces that never left go out once the line is back, and their user is told once not to order them himself',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    // Kept before the spy is set, or the spy would call itself once the line is back.
    const send = window.requests.batchOrder.bind(window.requests);
    let isDown = true;
    vi.spyOn(window.requests, 'batchOrder').mockImplementation((rows, callback, options) => {
      if (!isDown) return send(rows, callback, options);
      // `isUnsent` says that the order never left, so it may be tried again. An order that merely
      // has no answer may not.
      callback?.({ errcode: -1, errmsg: '未发送', isUnsent: true }, null);
    });
    const id = await place(window, followed, { priority: '2' });
    await until(() => expect(window.requests.batchOrder).toHaveBeenCalledTimes(6));
    // Two hints stand against six attempts, so trying again doesn't warn again.
    const hints = followed.warn.mock.calls.filter(([text]) => String(text).includes('请勿手工重复下单'));
    expect([hints.length, quantities(id)]).toEqual([2, []]);
    isDown = false;
    // Each piece is there once, however often it was tried before.
    await until(() => expect(quantities(id)).toEqual([400, 400, 3]));
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'a hedge that runs is never told as one that waits, though the answer to its beginning is lost',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    // One answer is held for 8 seconds. The firm has acted on the request, but the window can't
    // know that.
    const late = firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.OB_STRATEGY_MODIFY, ms: 8000 });
    const id = await place(window, followed, { priority: '2' }, { prices: [92, 92] });
    await until(() => expect(statusOf(id)).toBe(4));
    // it is asked for again, and the firm refuses
    for (let time = 0; time < 15; time++) {
      clock.advance(3000);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    // No word that the hedge isn't effective, and no order sent a second time.
    expect([followed.warn.mock.calls, quantities(id)]).toEqual([[], [400, 400, 3]]);
    late.dispose();
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'what ends before all of it is ordered takes its orders back, whoever ends it; what is ordered stays',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    // At 92 per cent of the close nothing is matched.
    const resting = { prices: [92, 92] } as const;
    const [refused, left] = [
      await place(window, followed, {}, { prices: [109, 92] }),
      await place(window, followed, {}, resting),
    ];
    const whole = await place(window, followed, { priority: '2' }, resting);
    // The first hedge has one share matched and one open; the other two have both open. The third
    // has sent its futures too, so it is wholly ordered.
    await until(() => expect([refused, left, whole].map((id) => open(id).length)).toEqual([1, 2, 2]));
    // its first lots follow the shares that were matched
    await until(() => expect(quantities(refused)[2]).toBeGreaterThan(0));
    // Added after the first lots went out, so that it hits the second order of futures.
    firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.BATCH_ORDER, text: '保证金不足' });
    // With its last share order gone, the rest of the lots is due, and that order is the one
    // refused.
    cancel(refused, '600001');
    await until(() => expect(statusOf(refused)).toBe(5));
    expect(told(followed.warn)).toMatch(/期货第2笔被拒绝：保证金不足.*撤单/);
    // What was matched stays; just what is open is taken back.
    expect(share(refused, '600000').matchqty).toBe(400);

    expect(await followed.service.endAll('用户退出登录, 已强制终止')).toEqual([]);
    // Leaving takes back the orders of the hedge that was ordered in part, and leaves those of the
    // complete one.
    expect([statusOf(left), open(left), open(whole).length]).toEqual([5, [], 2]);

    const reloaded = await place(window, followed, {}, resting);
    const takenBack = await place(window, followed, { priority: '2' }, resting);
    await until(() => expect([open(reloaded).length, open(takenBack).length, lots(takenBack)]).toEqual([2, 2, 3]));
    followed.service.dispose();
    window.line.close();
    // No window follows this hedge now, so its shares vanish unseen and the next window finds it
    // with its futures alone.
    for (const code of ['600000', '600001']) cancel(takenBack, code);
    const next = await firm.open();
    const after = follow(next);
    after.seeAll();
    await until(() => expect([reloaded, whole, takenBack].map(statusOf)).toEqual([5, 5, 5]));
    // The window that comes after ends all three, but takes back orders of the incomplete one
    // alone.
    expect([open(reloaded), open(whole).length]).toEqual([[], 2]);
    expect(told(after.warn)).toContain('重新加载后不再执行');
    expect(told(after.warn)).toContain('已结束：现货600000剩余400股、600001剩余400股');
    after.service.dispose();
    next.line.close();
  },
  LIMIT,
);

test(
  'shares that follow futures are chased when the last of them are out',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    // After 2 lots half of the shares goes out, and after the third lot the other half: two steps
    // of 200 for each of the two shares.
    const terms = { priority: '1', stkQty: 0.5, ftQty: 2 };
    const chase = { $autoAddOrder: { interval: 5, num: 3, priceMode: '3', priceType: 'M' } };
    const id = await place(window, followed, terms, { prices: [92, 92], chase });
    const isBuying = () =>
      ordersOf(id)
        .filter(({ market }) => market === '1')
        .map(({ orderqty }) => orderqty);
    const states: [number, number][] = [];
    await until(() => {
      // Noted before the check below can throw, so the polls that fail are recorded as well.
      states.push([isBuying().length, followed.chased().length]);
      expect(followed.chased()).toHaveLength(2);
    });
    expect(isBuying()).toEqual([200, 200, 200, 200]);
    // In no poll was a share chased while fewer than four orders were out. A chase that began
    // after the first half would work on a quantity that still grows.
    expect(states.filter(([orders, chased]) => orders < 4 && chased)).toEqual([]);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who orders a part of a share by hand, while its hedge waits for its basis, has the rest not chased before',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const chase = { $autoAddOrder: { interval: 5, num: 3, priceMode: '3', priceType: 'M' } };
    // Both legs go out together, but not before the basis reaches 90; no quote comes here, so the
    // start is made by hand.
    const terms = { priority: '2', isBasis: true, basis: 90, symbol: '0' };
    const id = await place(window, followed, terms, { prices: [92, 92], chase });
    await until(() => expect(statusOf(id)).toBe(2));
    const row = share(id, '600000');
    // his window marks the chase of what it orders
    withAlgoparamUuid(window.cache.getInstr(row.kid)!);
    // 100 of 400, at the low price of the instruction, so that the order rests and could be
    // chased.
    firm.practice.exchange.order(row, 100, Number(row.instrprice), { uid: 100001, name: '' });
    // The mark has reached the window. If it began to chase now, the 300 that the hedge has still
    // to order would be chased as well.
    await until(() => expect(window.cache.getInstr(row.kid)?.['algostatus']).toBe('2'));
    expect(followed.chased()).toEqual([]);
    await saveHedgeStartStop(followed.strategies, followed.hedges(), [{ kid: id }], 3);
    await until(() => expect(followed.chased()).toHaveLength(2));
    // The 100 count towards the share: the hedge adds 300, and 400 of the other.
    expect(quantities(id).slice(0, 3)).toEqual([100, 300, 400]);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'shares that were all ordered by hand are chased once their hedge has started, and not before',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const terms = { priority: '1', stkQty: 0.5, ftQty: 2, isBasis: true, basis: 90, symbol: '0' };
    const chase = { $autoAddOrder: { interval: 5, num: 3, priceMode: '3', priceType: 'M' } };
    const id = await place(window, followed, terms, { prices: [92, 92], chase });
    await until(() => expect(statusOf(id)).toBe(2));
    // One after the other, each time until the window knows of it, so that nothing is left for the
    // hedge to order in shares.
    for (const row of ['600000', '600001'].map((code) => share(id, code))) {
      firm.practice.exchange.order(row, 400, Number(row.instrprice), { uid: 100001, name: '' });
      await until(() => expect(window.cache.getInstr(row.kid)?.['orderqty']).toBe(400));
    }
    // 9 seconds by the clock, in which a chase would begin if a complete leg were enough.
    for (let time = 0; time < 3; time++) {
      clock.advance(3000);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    expect(followed.chased()).toEqual([]);
    await saveHedgeStartStop(followed.strategies, followed.hedges(), [{ kid: id }], 3);
    // With the start the two shares are chased at last, and the futures go out although no share
    // order of the hedge precedes them.
    await until(() => expect([followed.chased().length, lots(id)]).toEqual([2, 3]));

    // between two orders of a chase nothing of its share is ordered
    const [first] = ordersOf(id).filter(({ market }) => market === '1');
    // Withdraws the order and leaves the instruction, as a chase does before it orders anew.
    firm.practice.exchange['floor'].withdraw(first!);
    // By its quantity the share now looks as if it had never been ordered.
    await until(() => expect(window.cache.getInstr(first!.instrkid)?.['orderqty']).toBe(0));
    for (let time = 0; time < 5; time++) {
      clock.advance(3000);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    // Still the two orders made by hand. Had the hedge ordered the 400 again, the next order of
    // the chase would double them.
    expect(ordersOf(id).filter(({ market }) => market === '1')).toHaveLength(2);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who waits for a basis by a clock that is wrong hears that none will start his hedge',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const id = await place(window, followed, { isBasis: true, basis: 90, symbol: '0' });
    await until(() => expect(statusOf(id)).toBe(2));
    // The quotes are stamped five minutes behind the window's clock.
    const behind = new Date(clock.now() - 5 * 60_000);
    const told = (seconds: number) => {
      const at = new Date(behind.getTime() + 1000 * seconds);
      const updatetime = at.getHours() * 10_000 + at.getMinutes() * 100 + at.getSeconds();
      followed.quotes.fire({ market: 'F', stkcode: contract().stkcode, basis: 95, isvalidbasis: '1', updatetime });
    };
    // the hedge of another test may be told as ended meanwhile
    const warnings = () => followed.warn.mock.calls.filter(([text]) => !String(text).includes('重新加载后不再执行'));
    // one that comes again and again is only late
    for (const seconds of [0, 0, 0, 1]) told(seconds);
    // Four quotes, but just two different times: that may be an old quote that is repeated.
    expect(warnings()).toEqual([]);
    // The times move on and stay five minutes behind. Then the quotes are live and it is the clock
    // that is wrong.
    for (const seconds of [2, 3, 4]) told(seconds);
    expect(warnings()).toEqual([[expect.stringContaining('请校准本机时间')]]);
    // The basis of 95 would be enough, but a quote that seems old starts nothing.
    expect([statusOf(id), quantities(id)]).toEqual([2, []]);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who orders a part of a hedge by hand that waits for its basis starts no more than that, and it counts later',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const id = await place(window, followed, { isBasis: true, basis: 90, symbol: '0' });
    await until(() => expect(statusOf(id)).toBe(2));
    const row = share(id, '600000');
    // At the price of the instruction this is matched at once, unlike the resting orders of the
    // tests on chasing.
    firm.practice.exchange.order(row, 100, Number(row.instrprice), { uid: 100001, name: '' });
    await until(() => expect(window.cache.getInstr(row.kid)?.['matchqty']).toBe(100));
    for (let time = 0; time < 5; time++) {
      clock.advance(3000);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
    // A match of shares doesn't set off the futures while the hedge waits; otherwise it would
    // begin without its basis.
    expect([statusOf(id), quantities(id)]).toEqual([2, [100]]);
    const hedges = [{ kid: id }];
    const [started] = await saveHedgeStartStop(followed.strategies, followed.hedges(), hedges, 3);
    expect(started).toMatchObject({ state: 'done' });
    await until(() => expect([statusOf(id), lots(id)]).toEqual([5, 3]));
    // The 100 are taken off the first share, so 300 follow and 400 of the other. All 3 lots go out
    // for the 800.
    expect(quantities(id).slice(0, 3)).toEqual([100, 300, 400]);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who takes back a leg of a hedge that waits for its basis ends it: the other leg would be ordered alone',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const wait = () => place(window, followed, { isBasis: true, basis: 90, symbol: '0' });
    const [futures, shares, both] = [await wait(), await wait(), await wait()];
    await until(() => expect([futures, shares, both].map(statusOf)).toEqual([2, 2, 2]));
    expect(followed.service.unfinishedOf(SHARES).ordering).toHaveLength(3);
    // The first hedge loses all its futures and the second both its shares. The third loses one
    // share of two and keeps both legs.
    cancel(futures, contract().stkcode);
    for (const code of ['600000', '600001']) cancel(shares, code);
    cancel(both, '600001');
    // A leg that is gone entirely ends the hedge; one that has merely shrunk does not.
    await until(() => expect([futures, shares, both].map(statusOf)).toEqual([5, 5, 2]));
    // The two warnings stand on lines of their own, so the flag `s` lets the pattern run across
    // them.
    expect(told(followed.warn)).toMatch(/期货已全部撤销.*不再下单.*现货已全部撤销.*不再下单/s);
    // The list goes by account: the remaining hedge is under the shares' account, and nothing is
    // under another id.
    expect([SHARES, '1'].map((id) => followed.service.unfinishedOf(id).ordering)).toEqual([[both], []]);
    const now = new Date();
    const updatetime = now.getHours() * 10_000 + now.getMinutes() * 100 + now.getSeconds();
    const { stkcode } = contract();
    followed.quotes.fire({ market: 'F', stkcode, basis: 95, isvalidbasis: '1', updatetime });
    // The hedge that has shrunk still starts with its basis.
    await until(() => expect(lots(both)).toBeGreaterThan(0));
    expect([quantities(futures), quantities(shares)]).toEqual([[], []]);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who takes back the futures of a hedge whose shares wait for a quote ends it: the shares would be ordered alone',
  async () => {
    const window = await firm.open();
    const quote = vi.spyOn(window.cache, 'quote').mockReturnValue(undefined);
    const followed = follow(window, 100001, (row) =>
      row['market'] === '1'
        ? { ...row, pricemode: PriceMode.FOLLOW_PRICE, pricetype: PriceType.LAST_PRICE, instrprice: 0 }
        : row,
    );
    const id = await place(window, followed);
    await until(() => expect(told(followed.warn)).toContain('现货暂不下单，有行情后自动下单'));
    // 3, not 4: the hedge has started, but none of its orders is out, as the shares have neither
    // quote nor price.
    expect(statusOf(id)).toBe(3);
    cancel(id, contract().stkcode);
    // Gives the window time to hear of the cancelled futures before there is a quote, so that it
    // is clear which came first.
    await new Promise((resolve) => setTimeout(resolve, 500));
    quote.mockReturnValue({ lastprice: Number(share(id, '600000').instrprice) } as never);
    await until(() => expect(statusOf(id)).toBe(5));
    // The quote would allow the shares now, but their futures can't follow any more.
    expect(quantities(id)).toEqual([]);
    expect(told(followed.warn)).toMatch(/期货已全部撤销.*不再下单/);
    expect(told(followed.warn)).toMatch(/终止并撤单。未成交：现货600000剩余\d+股/);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who leaves is asked about a leg that waits in the market alone, and it is taken back, as where its window is gone',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const alone = async () => {
      const id = await place(window, followed, {}, { prices: [92, 92] });
      await until(() => expect(open(id)).toHaveLength(2));
      // The futures were not ordered yet. Without their instruction the resting shares would have
      // nothing to follow them.
      cancel(id, contract().stkcode);
      // The hedge still counts as unfinished although nothing is left to order, since one leg is
      // in the market alone.
      await until(() => expect(followed.service.unfinished).toEqual([id]));
      return id;
    };
    const left = await alone();
    expect(await followed.service.endAll('用户退出登录, 已强制终止')).toEqual([]);
    expect([statusOf(left), open(left)]).toEqual([5, []]);

    // The same again, but now the window goes without ending anything; the next one has to find
    // the lone leg by itself.
    const reloaded = await alone();
    followed.service.dispose();
    window.line.close();
    const next = await firm.open();
    const after = follow(next);
    after.seeAll();
    await until(() => expect([statusOf(reloaded), open(reloaded)]).toEqual([5, []]));
    expect(told(after.warn)).toContain('重新加载后不再执行');
    after.service.dispose();
    next.line.close();
  },
  LIMIT,
);

test(
  'who takes back what follows, while the first leg is in the market, hears that this goes on alone',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const id = await place(window, followed, {}, { prices: [92, 92] });
    await until(() => expect(open(id)).toHaveLength(2));
    cancel(id, contract().stkcode);
    // The hedge isn't ended here, as its first leg is already out. The user is told instead, and
    // can decide.
    await until(() => expect(told(followed.warn)).toMatch(/期货\S+剩余3手，已撤销或被拒绝.*现货仍在执行/));
    // then nothing follows what was matched of it
    for (const code of ['600000', '600001']) cancel(id, code);
    await until(() => expect(statusOf(id)).toBe(5));
    // That sentence promises futures for what was matched, which nobody can order any more.
    expect(told(followed.warn)).not.toContain('期货按已成交部分下单');
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'a hedge is ordered though a share was taken back before its approval, and though one leg passed alone at first',
  async () => {
    const { id, passed, waiting, yes, close } = await placeForApproval();
    cancel(id, '600001');
    await until(() => expect(waiting()).toHaveLength(2));
    // One refusal hits one of the two legs that wait. The results are sorted below because it
    // isn't settled which.
    firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.BATCH_INSTR_APPROVE, text: '柜台繁忙' });
    expect((await yes()).map(({ state }) => state).sort()).toEqual(['done', 'refused']);
    await until(() => expect(told(passed.warn)).toContain('尚未全部通过审批，两腿都通过后才会下单'));
    // One leg has passed, and still nothing goes out: if the other were refused for good, the
    // first would stand alone.
    expect(quantities(id)).toEqual([]);
    await yes();
    await until(() => expect(statusOf(id)).toBe(5));
    // Half of the shares is left, which is 1.5 of 3 lots, and 2 are ordered.
    expect([share(id, '600000').matchqty, lots(id)]).toEqual([400, 2]);
    expect(told(passed.warn)).toContain('有1只证券已撤销或被拒绝，其余照常下单');
    close();
  },
  LIMIT,
);

test(
  'what was told as unknown and is refused in the end is no running hedge, and no yes that was lost ends what waits for others',
  async () => {
    // Makes a request that is refused, but whose refusal comes too late. The answer takes a
    // second, and after half of it the clock leaps by 61, so the window gives up first and hears
    // the truth afterwards.
    const lost = (funcid: number) => {
      firm.practice.faults.add({ kind: 'refuse', funcid, text: '柜台繁忙', times: 2 });
      firm.practice.faults.add({ kind: 'late', funcid, ms: 1000, times: 2 });
      // by the window's clock the answer is long overdue
      setTimeout(() => clock.advance(61_000), 500);
    };
    const window = await firm.open();
    const followed = follow(window);
    lost(PB_LBM.HEDGE_INSTR_ORDER);
    await place(window, followed, {}, { errcode: TIMED_OUT });
    // An unknown result may mean that the firm has the hedge, so the window keeps it.
    expect(followed.service.unfinished).toHaveLength(1);
    // The late refusal settles the matter, and the hedge is dropped.
    await until(() => expect(followed.service.unfinished).toEqual([]));
    firm.practice.faults.clear();
    followed.service.dispose();
    window.line.close();

    const { id, passed, waiting, yes, close } = await placeForApproval();
    lost(PB_LBM.BATCH_INSTR_APPROVE);
    expect((await yes()).map(({ state }) => state)).toEqual(['unknown', 'unknown', 'unknown']);
    // Nothing is ended on leaving: a yes without an answer doesn't make the hedge this window's
    // own.
    expect(await passed.service.endAll('用户退出登录, 已强制终止')).toEqual([]);
    // All three rows still wait, so somebody else can pass them.
    expect([statusOf(id) < 5, waiting().length]).toEqual([true, 3]);
    close();
  },
  LIMIT,
);

test(
  'who has passed the futures may leave: the hedge is carried out where its shares pass',
  async () => {
    const { id, other, yes, close } = await placeForApproval({ byTwo: true });
    expect((await other!.yes()).map(({ state }) => state)).toContain('done');
    // Having passed one leg alone leaves nothing to be ended, so he can go without a question and
    // without harm to the hedge.
    expect([other!.passed.service.unfinished, await other!.passed.service.endAll('用户退出登录, 已强制终止')]).toEqual([
      [],
      [],
    ]);
    other!.close();
    await yes();
    await until(() => expect(statusOf(id)).toBe(5));
    // Every order is there once, sent from the window in which the last leg passed.
    expect(quantities(id)).toEqual([400, 400, 1, 2]);
    close();
  },
  LIMIT,
);

test(
  'futures that have passed are ended with their shares, which somebody has refused, also when every page was loaded anew meanwhile',
  async () => {
    const { id, other, close } = await placeForApproval({ byTwo: true });
    expect((await other!.yes()).map(({ state }) => state)).toContain('done');
    close();
    // The shares are refused after the futures have passed, at a time when the windows before are
    // closed. Nothing but the firm's records tells the next one.
    for (const code of ['600000', '600001']) cancel(id, code);
    const window = await firm.open();
    const followed = follow(window);
    // The window learns of the hedge from the records that it is shown here, not from having sent
    // or passed it.
    followed.seeAll();
    await until(() => expect(statusOf(id)).toBe(5));
    expect(told(followed.warn)).toMatch(/不再执行.*未成交：现货600000剩余400股.*期货/);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who has passed the futures of a hedge has them ended with its shares, also when his page was loaded anew and its sender is gone',
  async () => {
    const { id, yes, waiting, close } = await placeForApproval();
    // Passes the futures alone, so the shares still wait when the page goes.
    const [futures] = await yes(waiting().filter(({ market }) => market === 'F'));
    expect(futures).toMatchObject({ state: 'done' });
    close();
    // The approver comes back in a new window. There is no window of the sender, so the end has to
    // come from this one.
    const window = await firm.open('100010', 'assessor');
    const followed = follow(window, 100010);
    followed.seeAll();
    cancel(id, '600000');
    cancel(id, '600001');
    // With both shares cancelled the futures would remain as a leg alone, although they have
    // passed.
    await until(() => expect(statusOf(id)).toBe(5));
    expect(told(followed.warn)).toMatch(/一腿已全部撤销.*未成交：现货600000剩余400股.*期货/);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who has sent a hedge hears that it stands with its futures alone, when its shares were taken back and its approver’s page is gone',
  async () => {
    // The futures go first, so they are in the market before the shares are taken back.
    const { id, sent, yes, close } = await placeForApproval({ change: { priority: '1' } });
    await yes();
    await until(() => expect(quantities(id).length).toBeGreaterThan(4));
    close();
    const window = await firm.open();
    const followed = follow(window);
    // The sender's new page doesn't order this hedge; it can just see that nobody seems to.
    followed.seeAll();
    for (const code of ['600000', '600001']) cancel(id, code);
    await until(() => expect(told(followed.warn)).toMatch(/可能已无终端执行。未成交：现货600000剩余/));
    // A further 90 seconds must not bring the same warning again.
    clock.advance(90_000);
    expect([followed.warn.mock.calls.length, sent.warn.mock.calls.length]).toEqual([1, 0]);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'who has sent a hedge isn’t told that it stands still when he may not see one of its accounts any more',
  async () => {
    const { id, yes, close } = await placeForApproval({ change: { priority: '1' } });
    await yes();
    await until(() => expect(quantities(id).length).toBeGreaterThan(3));
    const window = await firm.open();
    // Only the futures rows keep their hedge id, so to this window the share leg seems to be
    // missing altogether.
    const followed = follow(window, undefined, (row) => (row['market'] === 'F' ? row : { ...row, hedgeuuid: '' }));
    followed.seeAll();
    // 90 seconds by the clock, in which a hedge that stands still would be told.
    for (let time = 0; time < 30; time++) {
      clock.advance(3000);
      await new Promise((resolve) => setTimeout(resolve, 20));
    }
    // A leg that can't be seen is no proof that it was taken back, so nothing is said.
    expect(told(followed.warn)).toBe('');
    followed.service.dispose();
    window.line.close();
    close();
  },
  LIMIT,
);

test(
  'who has sent a hedge that waits for its basis elsewhere reads that a leg was taken back, not that his page was loaded anew',
  async () => {
    const { id, sent, yes, waiting, close } = await placeForApproval({
      change: { isBasis: true, basis: 90, symbol: '0' },
    });
    await yes(waiting());
    await until(() => expect(statusOf(id)).toBe(2));
    // Drops what was told up to the approval, so that the checks below see just the words about
    // the end.
    sent.warn.mockClear();
    for (const code of ['600000', '600001']) cancel(id, code);
    await until(() => expect(statusOf(id)).toBe(5));
    // Either wording will do: it depends on whether the sender's window notices the missing leg
    // itself or first sees that the other one has ended the hedge.
    await until(() => expect(told(sent.warn)).toMatch(/(一腿已全部撤销|已在其他终端).*未成交：现货600000/));
    expect(told(sent.warn)).not.toContain('重新加载');
    close();
  },
  LIMIT,
);
