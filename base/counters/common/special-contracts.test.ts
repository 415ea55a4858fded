/*
 * Runs `querySpecialContracts` against made-up counters: one that holds its answers back, to see
 * how many accounts are asked together, and one with fixed answers by account and position, to see
 * paging, filtering, order and failure.
 */
import { expect, test } from 'vitest';
import type { Told } from '../../backend/common/ask';
import type { TradeRow } from '../../core/common/trade/row';
import type { KeptAccount } from './counters';
import { querySpecialContracts } from './special-contracts';

const account = (projectid: number) =>
  ({ projectid, fundid: 900 - projectid, pathtype: 'm', isCreditAsset: () => true }) as KeptAccount;
const told = (data: TradeRow[]): Told => ({ errcode: 0, errmsg: '', data, more: [] });
const contract = (valid_date: number, more: TradeRow = {}) => ({ cashgroup_prop: '2', valid_date, ...more });

test('five accounts are asked at a time, and the next ones when all of them have answered', async () => {
  // Each question leaves its release here, so the test decides when it is answered.
  const waiting: (() => void)[] = [];
  const asked: unknown[] = [];
  const ask = async (_funcid: number, params: object = {}) => {
    asked.push((params as TradeRow)['projectid']);
    await new Promise<void>((resolve) => waiting.push(resolve));
    return told([]);
  };
  const done = querySpecialContracts(
    ask,
    Array.from({ length: 12 }, (_, index) => account(index)),
  );
  // `setImmediate` lets the promise callbacks that are due run first, so that `asked` is counted
  // after the next group has had its chance to start.
  const answer = async (count: number) => {
    for (const go of waiting.splice(0, count)) go();
    await new Promise((resolve) => setImmediate(resolve));
  };
  // Four answers of five start nothing new; the fifth brings the count to 10, and the last group
  // has two accounts.
  await answer(4);
  expect(asked).toHaveLength(5);
  await answer(1);
  expect(asked).toHaveLength(10);
  await answer(5);
  await answer(2);
  expect((await done).rows).toEqual([]);
});

test('a full page is followed by the next one, what is everybody’s is left out, and a failure keeps what was told', async () => {
  // The last row has position '1000', so the second question of account 1 must find the key
  // '1:1000'.
  const full = Array.from({ length: 1000 }, (_, index) => contract(20270101, { position_str: String(index + 1) }));
  const answers: Readonly<Record<string, Told>> = {
    '1:': told(full),
    '1:1000': told([]),
    '2:': told([
      contract(20240105, { compact_amount: '1500.00', return_amount: '200', stock_code: '600010', exchange_type: '1' }),
      contract(20231230),
      contract(20230101, { cashgroup_prop: '1' }),
    ]),
    '3:': { errcode: -1, errmsg: '柜台超时', data: [], more: [] },
  };
  const ask = async (_funcid: number, params: object = {}) => {
    const { projectid, position_str } = params as TradeRow;
    return answers[`${projectid}:${position_str}`]!;
  };
  const { rows, incomplete } = await querySpecialContracts(ask, [1, 2, 3].map(account));
  // 1000 rows of account 1 and two of account 2 make 1002; the one with `cashgroup_prop` '1' is
  // dropped.
  expect([rows.length, incomplete.map(({ projectid }) => projectid)]).toEqual([1002, [3]]);
  // Account 2 has fund 898 and account 1 has 899, so the rows of account 2 come first, and among
  // them the earlier `valid_date`.
  expect(rows.slice(0, 2).map(({ kid, valid_date }) => [textStart(kid), valid_date])).toEqual([
    ['0', 20231230],
    ['1', 20240105],
  ]);
  expect(rows[1]).toMatchObject({ left_compact_amount: 1300, compact_amount: 1500, market: '1', stkcode: '600010' });
});

const textStart = (kid: unknown) => String(kid).split('-')[0];
