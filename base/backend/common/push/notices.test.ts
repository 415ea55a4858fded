import { expect, it } from 'vitest';
import { completeNotice } from './notices';
import { Securities } from './securities';

it.each([
  ['a share', { bsflag: '0B', market: '1', instrprice: 12.5 }, '价格:12.500'],
  ['an agreed repo', { bsflag: '0b', market: '1', instrprice: 0.024 }, '利率:2.400%'],
  ['a loan of bonds', { bsflag: 'DA', market: '0', instrprice: 0.0235 }, '利率:2.350%'],
  ['a pledge repo', { bsflag: '0R', market: '1', instrprice: 1.85 }, '利率:1.850%'],
])('a notice without a text says what was paid for %s', (_of, row, paid) => {
  const data = [{ title: '指令执行成功', stkcode: '019501', instrqty: 1000, ...row }];
  const message = { topic: 'notice.instr', subid: 1, mtype: '1', mtime: '', msubtype: '3', mid: 1, data };
  completeNotice(message, new Securities());
  expect(message.data[0]).toMatchObject({ notice_remark: `指令执行成功 019501 数量:1,000 ${paid}` });
});
