/*
 * Drives the add-order queue through its messages, with a manual clock and a fake ipc that plays
 * the trading window. Whatever the queue sends is kept in `sent` with the second at which it left,
 * and an 'add' is answered at once unless a test changes `answer`. `told` shortens that record to
 * second, method and ids, so the tests can compare whole timelines.
 */
import { beforeEach, expect, it } from 'vitest';
import { ManualClock } from '../../base/core/common/clock';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import { toDisposable } from '../../base/core/common/lifecycle';
import type { Ipc, IpcListener } from '../../shell/common/types';
import { serveAutoAddOrder } from './auto-add-order';

const { AutoAddOrderQueue, ReqAutoAddOrderData, ReqAutoAddOrderRmi, ResAutoAddOrderData } = IPC_EVENTS.pb;
const tradeWindow = 7;
/**
 * While this is undefined, the queue has nobody to send orders to.
 */
let page: number | undefined;
/** What the trading window says of the orders that it is asked for: sent, unless told otherwise. */
let answer: (id: string) => { isUnsent: boolean } | undefined;
let clock: ManualClock;
let sent: [second: number, channel: string, message: { method: string; datas: Record<string, { left: number }> }][];
let listeners: Map<string, IpcListener>;

beforeEach(() => {
  page = tradeWindow;
  answer = () => ({ isUnsent: false });
  clock = new ManualClock();
  sent = [];
  listeners = new Map();
  const ipc: Pick<Ipc, 'on' | 'sendTo'> = {
    on(channel, listener) {
      listeners.set(channel, listener);
      return toDisposable(() => listeners.delete(channel));
    },
    sendTo(target, channel, text) {
      expect(target).toBe(tradeWindow);
      const message = JSON.parse(String(text));
      sent.push([clock.now() / 1000, channel, message]);
      for (const id of message.method === 'add' ? Object.keys(message.datas) : []) {
        const told = answer(id);
        // This answer arrives while the queue is still sending. It counts because the entry was
        // marked as waiting before the request went out.
        if (told) say({ method: 'answered', datas: [{ id, ...told }] });
      }
    },
  };
  // `page` is read anew at each call, so a test can take the window away and bring it back.
  serveAutoAddOrder(ipc as Ipc, clock, () => page);
});

function say(message: Record<string, unknown>, channel: string = AutoAddOrderQueue): void {
  listeners.get(channel)!({ senderId: tradeWindow, ports: [] }, JSON.stringify(message));
}

const add = (id: string, interval: number, left: number | string) =>
  say({ method: 'add', datas: [{ id, interval, left, num: 100, data: { sno: 1 } }] });
const told = () => sent.map(([second, , { method, datas }]) => [second, method, Object.keys(datas).join()]);

it('asks for each order at its time, then reports the entry as finished', () => {
  add('a', 5, 2);
  add('none', 5, 0);
  clock.advance(60_000);
  // 'none' has no orders left and finishes after the last wait of 3 seconds. 'a' orders at 5 and
  // 10, then finishes at 10 + 3 = 13.
  expect(told()).toEqual([
    [3, 'stop', 'none'],
    [5, 'add', 'a'],
    [10, 'add', 'a'],
    [13, 'stop', 'a'],
  ]);
  // `left` is lowered before the request is sent, so the first of two orders already says 1.
  expect(sent[1]).toMatchObject([5, ReqAutoAddOrderRmi, { datas: { a: { left: 1, num: 100, data: { sno: 1 } } } }]);
  expect(sent[3]?.[2]).toMatchObject({ autoflag: true });
});

it('begins to count anew when the machine has slept', () => {
  add('a', 5, 1);
  clock.advance(4000);
  clock.sleep(600_000);
  // Waking at 604 sets the count to -3. It needs 8 ticks to reach the interval of 5, so the order
  // is due at 612 and not yet at 611.
  clock.advance(7000);
  expect(told()).toEqual([]);
  clock.advance(1000);
  expect(told()).toEqual([[612, 'add', 'a']]);
});

it('asks again for orders that never left, and for no other while one has no answer', () => {
  answer = () => undefined;
  add('a', 5, 2);
  // Seconds are counted even while an answer is awaited. At 14 the unsent order is given back to
  // `left`, and as its 5 seconds are long over, the tick at 15 asks again.
  clock.advance(14_000);
  const answered = (isUnsent: boolean) => say({ method: 'answered', datas: [{ id: 'a', isUnsent }] });
  for (const isUnsent of [true, true, false]) {
    answered(isUnsent);
    clock.advance(9000);
  }
  // This settles the last order, so the tick at 42 finishes the entry.
  answered(false);
  // nobody waits for this one
  answered(true);
  clock.advance(60_000);
  expect(told()).toEqual([
    [5, 'add', 'a'],
    [15, 'add', 'a'],
    [24, 'add', 'a'],
    [33, 'add', 'a'],
    [42, 'stop', 'a'],
  ]);
});

it('stands still while paused, and starts an entry anew that is added again', () => {
  add('a', 5, 1);
  clock.advance(3000);
  say({ method: 'pause' });
  clock.advance(60_000);
  say({ method: 'start' });
  clock.advance(1000);
  expect(told()).toEqual([]);
  // The pause held the count at 3, and one more second made it 4. Adding the entry again at 64
  // sets it to 0, so the order comes at 69 instead of 65.
  add('a', 5, 1);
  clock.advance(5000);
  expect(told()).toEqual([[69, 'add', 'a']]);
});

it('keeps what is due while there is no page to take it, and asks for it once when there is', () => {
  add('a', 5, 2);
  add('none', 5, 0);
  page = undefined;
  clock.advance(20_000);
  // By now 'a' has been due several times over, yet it is asked for once at 21, and its count
  // starts from 0 again: 26 for the second order, 29 for the end.
  page = tradeWindow;
  clock.advance(60_000);
  expect(told()).toEqual([
    [21, 'add', 'a'],
    [21, 'stop', 'none'],
    [26, 'add', 'a'],
    [29, 'stop', 'a'],
  ]);
});

// 'a' goes silently and 'b' with a 'stop'. 'clear' reports what remains, only 'c', as 'close',
// while 'remove' drops 'd' without a message.
it('drops entries silently, with a word, or all together', () => {
  for (const id of ['a', 'b', 'c']) add(id, 5, 9);
  say({ method: 'stop', datas: [{ id: 'a' }], isSendStopAddOrder: false });
  say({ method: 'stop', datas: [{ id: 'b' }], isSendStopAddOrder: true });
  say({ method: 'clear' });
  add('d', 5, 9);
  say({ method: 'remove' });
  clock.advance(60_000);
  expect(told()).toEqual([
    [0, 'stop', 'b'],
    [0, 'close', 'c'],
  ]);
});

it('tells the quit dialog what still runs, and goes on after nonsense', () => {
  // 'many' is no number, so the entry is left out, while the text '2' further down is read as 2.
  // Datas that aren't a list count as empty.
  add('bad', 5, 'many');
  say({ method: 'add', datas: 'none' });
  say({ method: 'dance' });
  add('a', 5, '2');
  say({}, ReqAutoAddOrderData);
  expect(sent).toMatchObject([[0, ResAutoAddOrderData, { size: 1, datas: [{ id: 'a', left: 2 }] }]]);
});
