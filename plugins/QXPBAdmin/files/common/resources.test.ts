/*
 * Checks how answers of the content server become rows, faults and times, using literal answers
 * instead of a server. Queries and changes are tested apart, because silence means failure for a
 * query but an unknown result for a change.
 */
import { TIMED_OUT, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { changed, resourcesOf, uploadedAt } from './resources';

const rows = (count: number) => Array.from({ length: count }, (_, id) => ({ id }));

test('all files are there, though the first page holds some of them', async () => {
  const asked: TradeRow[] = [];
  const ask = async (params: TradeRow) => {
    asked.push(params);
    // Gives as many rows as were asked for, but a total of 250: the first call brings 100, which
    // is fewer, so a second asks for 250.
    return { code: 0, data: { data_list: rows(Number(params['page_size'])), total: 250 } };
  };
  const { data, status } = await resourcesOf(ask, { name: '横幅', page_size: 100, current_page: 1 });
  expect([status, data.length]).toEqual(['finished', 250]);
  // it is still about what was searched for
  expect(asked[1]).toEqual({ name: '横幅', page_size: 250, current_page: 1 });
});

test.each([
  [undefined, 'failed', '内容服务没有应答'],
  [{ errorCode: '-1', errorMsg: '没有权限' }, 'failed', '没有权限'],
  [{ code: 5, message: '忙' }, 'failed', '忙'],
  [{ errorCode: '0', data: { data_list: [], total: 0 } }, 'finished', '数据为空'],
])('an answer %j is %s', async (answer, status, errmsg) => {
  expect(await resourcesOf(async () => answer, {})).toEqual({ status, errmsg, data: [] });
});

test('what went wrong on the way is said, and leaves open whether the change was made', () => {
  const answers = [
    { errcode: -7, errmsg: '内容服务未连接' },
    { errcode: TIMED_OUT, errmsg: '[funcid: 1]' },
    { code: 5 },
  ];
  expect(answers.map((answer) => changed(answer).fault.split('，')[0])).toEqual([
    ...['内容服务未连接', '没有收到应答', '内容服务没有应答'],
  ]);
  // The first two have neither `errorCode` nor `code` and count as unanswered. Code 5 is an
  // answer, so that change plainly failed.
  expect(answers.map((answer) => changed(answer).errcode)).toEqual([TIMED_OUT, TIMED_OUT, 1]);
});

test('half past nine has lost its first digit on the way', () => {
  // 93005 is padded to 093005 before it is split into pairs.
  expect(uploadedAt({ uploaddate: 20270101, uploadtime: 93005 })).toBe('2027/01/01 09:30:05');
});
