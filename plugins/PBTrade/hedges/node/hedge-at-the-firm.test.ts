/*
 * Sends hedges from a window to the practice firm and compares what the firm has booked with what
 * the terms ask for. `follow` starts the watching and comes before `place`, which needs its
 * result. The status goes from 0, not effective yet, over 2, waiting for the basis, 3, started,
 * and 4, under way, to 5, ended. `clock.advance` moves the window's time, while `vi.waitFor` polls
 * in real time for answers. Services are disposed and lines closed at the end, so that no watcher
 * acts on the hedges of the next test.
 */
import { getStkid, PB_LBM, PriceMode, PriceType, storeEvent, type TradeRow } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import {
  booked,
  clock,
  contract,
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
  WAIT,
} from './hedge-window.testing';

// The life of hedges after they were sent, against the practice firm and its books.

startHedgeFirm();

test(
  'shares go first, futures follow step by step, and everything is ordered once',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const id = await place(window, followed);
    await vi.waitFor(() => expect(statusOf(id)).toBe(5), WAIT);
    expect(booked(id).map(({ instrqty, matchqty, orderqty }) => [instrqty, matchqty, orderqty])).toEqual([
      [400, 400, 400],
      [400, 400, 400],
      [3, 3, 3],
    ]);
    // The 3 lots go out as 1 and 2, behind the shares that they follow. A hedge that was ordered
    // twice would show more rows here.
    expect(ordersOf(id).map(({ market, orderqty }) => [market, orderqty])).toEqual([
      ['1', 400],
      ['1', 400],
      ['F', 1],
      ['F', 2],
    ]);
    expect([followed.service.unfinished, followed.warn.mock.calls]).toEqual([[], []]);
    const told = ['已生效', '已启动', '现货第1笔已下单', '期货第2笔已下单', '全部成交', '已结束'];
    // the answer may come behind the records
    await vi.waitFor(() => expect(followed.story()).toEqual(expect.arrayContaining(told)), WAIT);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'a hedge waits for its basis or for somebody who starts it; what its page leaves behind is ended, not ordered',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const at = (basis: number) => place(window, followed, { isBasis: true, basis, symbol: '0', priority: '2' });
    // A quote of 20 is to start the third alone. The fourth has the same basis as the first two
    // and is started by hand, which tells force from a basis that was reached.
    const [id, left, reached, forced] = [await at(90), await at(90), await at(20), await at(90)];
    await vi.waitFor(() => expect([id, left, reached, forced].map(statusOf)).toEqual([2, 2, 2, 2]), WAIT);
    const { stkcode } = contract();
    const told = (basis: number, minutes: number) => {
      const at = new Date(Date.now() - minutes * 60_000);
      // The time of day as one number: 14:05:09 gives 140509.
      const updatetime = at.getHours() * 10_000 + at.getMinutes() * 100 + at.getSeconds();
      followed.quotes.fire({ market: 'F', stkcode, basis, isvalidbasis: '1', updatetime });
    };
    told(19.9, 0);
    // 95 would satisfy all four, but the quote is five minutes old and must not start any. The one
    // before it is fresh and misses 20 by a tenth.
    told(95, 5);
    expect(followed.service.unfinished).toHaveLength(4);
    told(20, 0);
    // 3 starts a hedge whatever its basis is.
    await followed.strategies.setStatus(followed.hedges()[forced]!, 3, []);
    await vi.waitFor(
      () =>
        expect([quantities(reached), quantities(forced)]).toEqual([
          [400, 400, 3],
          [400, 400, 3],
        ]),
      5000,
    );
    expect([quantities(id), quantities(left)]).toEqual([[], []]);

    // the page is gone, and with it what it knew
    followed.service.dispose();
    window.line.close();
    const next = await firm.open();
    const after = follow(next);
    // Hands the new window every instruction at once. It finds two hedges still waiting that it
    // has not sent itself, and has to end them.
    next.cache.emit(storeEvent.InstrChange, [...next.cache.getInstr().values()]);
    await vi.waitFor(() => expect([statusOf(id), statusOf(left)]).toEqual([5, 5]), WAIT);
    expect(after.warn).toHaveBeenCalled();
    expect([quantities(id), quantities(left)]).toEqual([[], []]);
    after.service.dispose();
    next.line.close();
  },
  LIMIT,
);

test(
  'an order whose answer does not come is not sent again',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const late = firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.BATCH_ORDER, ms: 1500 });
    const id = await place(window, followed, { priority: '2' });
    await vi.waitFor(() => expect(quantities(id)).toHaveLength(3), WAIT);
    const { unfinished, unanswered } = followed.service;
    expect([unfinished, unanswered > 0]).toEqual([[], true]);
    // Nothing is left to order, but an answer is still due, so the hedge counts as being sent.
    expect(followed.service.unfinishedOf(SHARES)).toEqual({ ordering: [], sending: [id] });
    // 22 steps of 3 seconds make 66 on the window's clock, after which the answer is given up as
    // unknown.
    for (let seconds = 0; seconds < 66; seconds += 3) clock.advance(3000);
    await vi.waitFor(() => expect(followed.warn).toHaveBeenCalledWith(expect.stringContaining('结果未知')), WAIT);
    await vi.waitFor(() => expect(statusOf(id)).toBe(5), WAIT);
    // Had the unknown order been sent again, a quantity would stand here twice.
    expect(quantities(id)).toEqual([400, 400, 3]);
    late.dispose();
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'what follows the market waits for a quote, where it has no price of its own',
  async () => {
    const window = await firm.open();
    // With no quote at all and a price of 0 in the futures rows, there is nothing from which to
    // price the lots.
    const quote = vi.spyOn(window.cache, 'quote').mockReturnValue(undefined);
    const isLots = (row: TradeRow) => row['market'] === 'F';
    const followed = follow(window, 100001, (row) =>
      isLots(row) ? { ...row, pricemode: PriceMode.FOLLOW_PRICE, pricetype: PriceType.LAST_PRICE, instrprice: 0 } : row,
    );
    const id = await place(window, followed, { priority: '2' });
    const isTold = () => {
      clock.advance(3000);
      expect(followed.warn).toHaveBeenCalled();
    };
    await vi.waitFor(isTold, { timeout: WAIT, interval: 200 });
    // The shares have a price and go out; the lots are held back, not refused, and the hedge stays
    // under way.
    await vi.waitFor(() => expect([quantities(id), statusOf(id)]).toEqual([[400, 400], 4]), WAIT);
    for (let times = 0; times < 3; times++) clock.advance(3000);
    // Three more rounds without a quote add no second warning.
    expect(followed.warn.mock.calls).toEqual([[expect.stringContaining('有行情后自动下单')]]);
    expect(quantities(id)).toEqual([400, 400]);

    const lastprice = Number(booked(id).find(isLots)!.instrprice);
    quote.mockReturnValue({ lastprice } as never);
    clock.advance(3000);
    await vi.waitFor(() => expect(statusOf(id)).toBe(5), WAIT);
    expect(quantities(id)).toEqual([400, 400, 3]);
    // The order takes the market's price at the time it goes out, not the 0 of the instruction.
    expect(ordersOf(id).at(-1)).toMatchObject({ orderprice: lastprice });
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'a hedge that the firm will not declare effective is told, and goes on once it does',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.OB_STRATEGY_MODIFY, text: '柜台繁忙', times: 5 });
    const id = await place(window, followed);
    // Time moves just while the hedge is not effective, so that the window asks again; afterwards
    // it runs by itself.
    const isOver = () => {
      if (statusOf(id) === 0) clock.advance(3000);
      expect(statusOf(id)).toBe(5);
    };
    await vi.waitFor(isOver, { timeout: WAIT, interval: 200 });
    // Five refusals give one warning, not five.
    expect(followed.warn.mock.calls).toEqual([[expect.stringContaining('尚未生效，暂不下单：柜台繁忙')]]);
    expect(quantities(id)).toEqual([400, 400, 1, 2]);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'a refused order ends the hedge and is told; who leaves ends what still waits',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const refused = firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.BATCH_ORDER, text: '柜台繁忙' });
    const id = await place(window, followed);
    await vi.waitFor(() => expect(statusOf(id)).toBe(5), WAIT);
    expect(followed.warn.mock.calls[0]![0]).toContain('现货第1笔被拒绝：柜台繁忙');
    refused.dispose();

    // Prices are per cent of the last close: 92 is too low to be matched, so these orders rest in
    // the market.
    const resting = await place(window, followed, { priority: '2' }, { prices: [92, 92] });
    await vi.waitFor(() => expect([quantities(resting), statusOf(resting)]).toEqual([[400, 400, 3], 4]), WAIT);
    // A basis of a million is never reached, so this hedge surely still waits when its user
    // leaves.
    const waiting = await place(window, followed, { isBasis: true, basis: 1e6, symbol: '0' });
    await vi.waitFor(() => expect(statusOf(waiting)).toBe(2), WAIT);
    followed.warn.mockClear();
    // Not awaited yet: the change of records below has to fall between the question and its
    // answer.
    const leaving = followed.service.endAll('用户退出登录, 已强制终止');
    // its records may change before the firm answers
    window.cache.emit(storeEvent.InstrChange, [...window.cache.getInstr().values()]);
    // `endAll` gives back the hedges whose end the firm hasn't taken; an empty list means that he
    // may go.
    expect([await leaving, followed.warn.mock.calls]).toEqual([[], []]);
    expect([statusOf(waiting), followed.service.unfinished, quantities(waiting)]).toEqual([5, [], []]);

    // he stays after all: what has gone out is followed to its end
    for (const row of booked(resting).filter(({ market }) => market === '1')) {
      firm.practice.exchange.cancelInstr(row.instrsno, getStkid(row));
    }
    await vi.waitFor(() => expect(statusOf(resting)).toBe(5), WAIT);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'a hedge that somebody has to pass is carried out by its terms in his window, once, whoever says yes twice',
  async () => {
    const { id, passed, waiting, yes, close } = await placeForApproval();
    expect(quantities(id)).toEqual([]);
    // Taken once, so that both calls below pass the very same legs at the same time.
    const legs = waiting();
    await Promise.all([yes(legs), yes(legs)]);
    await vi.waitFor(() => expect(statusOf(id)).toBe(5), WAIT);
    expect(quantities(id)).toEqual([400, 400, 1, 2]);
    expect(passed.warn.mock.calls).toEqual([]);
    close();
  },
  LIMIT,
);

test(
  'who passes a hedge that waits for its basis hears that his terminal will order it, and its sender when that has left',
  async () => {
    const { id, passed, sent, waiting, yes, close } = await placeForApproval({
      change: { isBasis: true, basis: 90, symbol: '0' },
    });
    await yes(waiting());
    await vi.waitFor(() => expect(statusOf(id)).toBe(2), WAIT);
    expect(passed.warn.mock.calls).toEqual([[expect.stringContaining('由本终端下单')]]);
    // The approver's window orders this hedge, so its leaving ends it for the sender too.
    expect(await passed.service.endAll('用户退出登录, 已强制终止')).toEqual([]);
    const ended = [expect.stringMatching(/已在其他终端或后台终止.*未成交：现货/)];
    await vi.waitFor(() => expect(sent.warn.mock.calls).toContainEqual(ended), WAIT);
    // The one warning is that from the approval; his own ending isn't told to him.
    expect(passed.warn).toHaveBeenCalledTimes(1);
    close();
  },
  LIMIT,
);
