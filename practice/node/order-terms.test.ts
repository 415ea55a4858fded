import { afterAll, beforeAll, expect, test } from 'vitest';
import { avlcheckflag } from '../../base/core/common/vocabulary/codes';
import { openFirm } from './test-trader';

let firm: Awaited<ReturnType<typeof openFirm>>;
let user: Awaited<ReturnType<typeof firm.logIn>>;
beforeAll(async () => {
  firm = await openFirm();
  user = await firm.logIn('100001');
});
afterAll(() => firm.stop());

const line = { projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', instrqty: 100 };

test.each([
  [{ pricemode: '2', price: 0 }, '委托价格必须大于0'],
  [{ pricemode: '', price: 10 }, '委托没有价格模式'],
  [{ pricemode: '3' }, '跟盘价没有价格类型'],
  [{ pricemode: '1', realpricetype: 'a', price: 10 }, '该市场不支持此市价类型'],
  [{ pricemode: '1', realpricetype: 'f' }, '市价委托没有保护价格'],
])('an order with the price %o is refused', async (price, refusal) => {
  expect(await user.order({ ...line, ...price })).toBe(refusal);
});

const last = () => firm.rowsOf('order', 1001).at(-1)!;

test('an order at the market’s price goes no further than its own', async () => {
  const price = firm.practice.exchange.followed('1', '600000', '0B', 'L');
  expect(await user.order({ ...line, pricemode: '1', realpricetype: 'f', price })).toBe('');
  expect(last()).toMatchObject({ orderprice: price, matchqty: 0 });
});

test('what an account doesn’t have is taken from who wants it unchecked, and its order thrown out', async () => {
  const sale = { ...line, stkcode: '600999', bsflag: '0S', pricemode: '3', realpricetype: 'M' };
  expect(await user.order(sale)).toBe('可用数量不足');
  expect(await user.order(sale, { avlcheckflag: avlcheckflag.noCheckEnable })).toBe('可用数量不足');
  expect(await user.order(sale, { avlcheckflag: avlcheckflag.noCheckHoldEnable })).toBe('');
  expect(last()).toMatchObject({ stkcode: '600999', orderstatus: '9', remark: '可用数量不足' });
  const before = firm.cash(1001);
  const much = { ...line, instrqty: 900_000_000, pricemode: '3', realpricetype: 'M' };
  expect(await user.order(much)).toBe('可用资金不足');
  expect(await user.order(much, { avlcheckflag: avlcheckflag.noCheckAllEnable })).toBe('');
  expect(last()).toMatchObject({ orderfrozen_bal: 0, remark: '可用资金不足' });
  expect(firm.cash(1001)).toBe(before);
});
