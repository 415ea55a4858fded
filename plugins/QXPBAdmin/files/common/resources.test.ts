import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { resourcesOf, uploadedAt } from './resources';

const rows = (count: number) => Array.from({ length: count }, (_, id) => ({ id }));

test('all files are there, though the first page holds some of them', async () => {
  const asked: TradeRow[] = [];
  const ask = async (params: TradeRow) => {
    asked.push(params);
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

test('half past nine has lost its first digit on the way', () => {
  expect(uploadedAt({ uploaddate: 20270101, uploadtime: 93005 })).toBe('2027/01/01 09:30:05');
});
