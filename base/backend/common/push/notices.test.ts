import { expect, it } from 'vitest';
import { completeNotice } from './notices';
import { Securities } from './securities';

it.each([
  ['a share', { bsflag: '0B', market: '1', instrprice: 12.5 }, '证券买入', '价格:12.500'],
  ['an agreed repo', { bsflag: '0b', market: '1', instrprice: 0.024 }, '协议正回购', '利率:2.400%'],
  ['a loan of bonds', { bsflag: 'DA', market: '0', instrprice: 0.0235 }, '初始申报', '利率:2.350%'],
  ['a pledge repo', { bsflag: '0R', market: '1', instrprice: 1.85 }, '正回购', '利率:1.850%'],
])('a notice without a text says what was done and paid for %s', (_of, row, side, paid) => {
  const data = [{ title: '指令执行成功', stkcode: '019501', instrqty: 1000, ...row }];
  const message = { topic: 'notice.instr', subid: 1, mtype: '1', mtime: '', msubtype: '3', mid: 1, data };
  completeNotice(message, new Securities());
  expect(message.data[0]).toMatchObject({ notice_remark: `指令执行成功 019501 ${side} 数量:1,000 ${paid}` });
});

it.each([
  ['ordered for an amount', { stkcode: '000021', bsflag: '03', market: 'W', instramt: 5000 }, '000021 申购'],
  ['paid back', { stkcode: '000000', bsflag: '6B', market: '1' }, '000000 现金还款'],
])('what is %s is told as an amount', (_what, told, about) => {
  const row = { title: '指令下达成功', instrqty: 5000, ...told };
  const message = { topic: 'notice.instr', subid: 1, mtype: '1', mtime: '', msubtype: '3', mid: 1, data: [row] };
  completeNotice(message, new Securities());
  expect(message.data[0]).toMatchObject({ notice_remark: `指令下达成功 ${about} 金额:5,000.00` });
});

it.each([
  [
    'a reason alone says of which order it is',
    '价格超出涨跌幅限制',
    '委托失败 019501 证券买入 数量:1,000 价格:12.500 价格超出涨跌幅限制',
  ],
  ['a whole text stays as it is', '019501成交1000', '019501成交1000'],
])('%s', (_name, remark, told) => {
  const row = {
    title: '委托失败',
    stkcode: '019501',
    bsflag: '0B',
    market: '1',
    instrqty: 1000,
    instrprice: 12.5,
    remark,
  };
  const message = { topic: 'notice.instr', subid: 1, mtype: '1', mtime: '', msubtype: 'c', mid: 1, data: [row] };
  completeNotice(message, new Securities());
  expect(message.data[0]).toMatchObject({ notice_remark: told });
});
