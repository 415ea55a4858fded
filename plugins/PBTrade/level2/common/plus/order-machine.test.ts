/*
 * Drives a Level2PlusOrderMachine with a clock moved by hand, and records its requests for whole
 * books and the books it tells. Each push is 100 ms later than the one before.
 */
import { CSCmd, type OrderData, type OrderPush } from '@ob/quotes';
import { ManualClock } from '@ob/trade';
import { expect, it } from 'vitest';
import { Level2PlusOrderMachine } from './order-machine';

it('goes on with the book when its numbers begin anew, and asks for nothing when one is repeated', () => {
  const clock = new ManualClock(1_000_000);
  const asked: number[] = [];
  const told: string[] = [];
  const machine = new Level2PlusOrderMachine(
    { exchange: 105, code: '000001' },
    {
      ...{ clock, serverNow: () => clock.now(), lastHeard: () => clock.passed(), reconnect: expect.fail },
      // The new length of `asked` serves as the request's number: 1, then 2, which the whole books
      // below give back as `seq`.
      send: (cmd) => (cmd === CSCmd.ORDER_REQ ? asked.push(cmd) : 0),
    },
    { onBook: ({ last }, no) => told.push(`${no}: ${last}`), onFault() {}, onRefused() {} },
  );
  const push = (no: number, last: number, isUpdate = true, seq = 0) => {
    const data = { askOrders: [], bidOrders: [], last, time: clock.now() } as unknown as OrderData;
    const message: OrderPush = { no, isUpdate, data };
    machine.receive(message, seq);
    clock.advance(100);
    machine.look();
    return message;
  };
  machine.begin();
  push(8000, 10, false, 1);
  const repeated = push(8001, 11);
  push(8003, 12);
  machine.receive(repeated, 0);
  expect(asked).toHaveLength(1);

  // Lower than 8001 but later in time, so the whole book is asked for. The 2 after it asks nothing
  // more while that request is open.
  push(1, 20);
  push(2, 21);
  expect(asked).toHaveLength(2);
  push(2, 21, false, 2);
  push(3, 22);
  expect(told).toEqual(['8000: 10', '8001: 11', '2: 21', '3: 22']);
});
