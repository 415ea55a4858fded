/*
 * Runs hand-made push envelopes and a table-like answer through the converters and compares the
 * plain records that come out. The push tests also collect what the report callback is told, so a
 * list left unconverted shows up by name and reason. Rows are changed in place, so each test
 * builds its own.
 */
import { expect, test } from 'vitest';
import { convertAnswer } from './answer';
import { pushedMessages } from './push';
import type { PushEnvelope } from './records';

/**
 * The cast lets a test give just the two fields that pushedMessages reads.
 */
const envelope = (string_mode: boolean, ...msg_push_list: object[]) =>
  ({ string_mode, msg_push_list }) as unknown as PushEnvelope;

test('string mode turns quantities and prices into numbers, and nothing else', () => {
  // '' takes the branch for 0, while '一' goes through Number and becomes NaN instead of throwing.
  const order = { orderprice: '10.5', orderqty: '', matchqty: '一', pricetype: '0', stkcode: '600000' };
  const file = { orderqty: '300' };
  const reports: unknown[] = [];
  const messages = pushedMessages(
    envelope(
      true,
      { topic: 'order', msg_push_order_str_list: [order], file_order_list: [] },
      { topic: 'mini.order', msg_push_order_str_list: [], file_order_list: [file] },
      { topic: 'order', msg_push_order_str_list: [] },
    ),
    (list, message, why) => reports.push([list, message.topic, why]),
  );
  expect(messages.map((message) => message.data)).toEqual([
    [
      expect.objectContaining({
        orderprice: 10.5,
        orderqty: 0,
        matchqty: Number.NaN,
        pricetype: '0',
        stkcode: '600000',
      }),
    ],
    [{ orderqty: '300' }],
    [],
  ]);
  // Empty lists are skipped before the callback, so only the mini list is reported: it has rows,
  // but no msg_push_ prefix to look fields up by.
  expect(reports).toEqual([['file_order_list', 'mini.order', 'dealStrList']]);
});

test('without string mode rows stay as they came, which is reported', () => {
  const reports: unknown[] = [];
  const list = { topic: 'match', msg_push_match_str_list: [{ matchqty: '1' }] };
  const [message] = pushedMessages(envelope(false, list), (name, _message, why) => reports.push([name, why]));
  expect(message).toEqual({ topic: 'match', data: [{ matchqty: '1' }] });
  expect(reports).toEqual([['msg_push_match_str_list', 'notStringMode']]);
});

test('an answer becomes lists of records: cells without a column and rows without cells are dropped', () => {
  const items = (...cells: string[]) => ({ items: cells });
  const results = [
    { columns: ['a', 'b'], rows: [items('1'), items(), items('1', '2', '3')] },
    { columns: ['a'], rows: [] },
  ];
  const answer = (errcode: number) => convertAnswer({ errcode, errmsg: 'text', results });
  // In the first table items() vanishes and '3' has no third column. toEqual takes an undefined b
  // and a missing one as equal.
  expect(answer(0)).toEqual({
    errcode: 0,
    errmsg: '',
    results: [
      [
        { a: '1', b: undefined },
        { a: '1', b: '2' },
      ],
      [],
    ],
    isHasConvert: true,
  });
  expect(answer(5).errmsg).toBe('text');
});
