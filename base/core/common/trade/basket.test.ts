import { describe, expect, test, vi } from 'vitest';
import { type BasketServices, calcExportBasketRightOrQty, exportBasket } from './basket';
import { calcExportBasketData, filterSaleStkHold, fitlerMakeToTargetHold } from './holding-selection';
import { schemeParams } from './scheme-request';
import { securityOf } from './security.testing';

const stock: BasketServices['stock'] = async () => ({ buyunit: 100, minbuyqty: 100 });

describe('weights', () => {
  async function weights(...values: unknown[]) {
    const rows = values.map((stkmktvalue) => ({ stkmktvalue }));
    return (await calcExportBasketRightOrQty(rows, '2', stock)).map((line) => line['right_rate']);
  }

  test.each([
    [
      [1, 1, 1],
      ['0.3333', '0.3333', '0.3334'],
    ],
    [
      [0, 0, 0],
      ['0.0000', '0.0000', '0.0000'],
    ],
    [
      [0, 5],
      ['0.0000', '1.0000'],
    ],
    [[7], [1]],
    [[0], [0]],
  ])('%o give %o', async (values, expected) => expect(await weights(...values)).toEqual(expected));

  test('add up to 1 and are never negative, however many are rounded up', async () => {
    const result = (await weights(...Array(150).fill(665), 2)).map(Number);
    expect(Math.min(...result)).toBe(0);
    expect(result.reduce((sum, weight) => sum + Math.round(weight * 10000), 0)).toBe(10000);
  });
});

test('quantities are whole trading units in the order of the holdings', async () => {
  const rows = [
    { stkcode: '600000', market: '1', stkholdqty: 1250 },
    { stkcode: '000001', market: '0', stkholdqty: 99 },
  ];
  expect(await calcExportBasketRightOrQty(rows, '1', stock)).toEqual([
    { stkcode: '600000', market: '1', right_rate: 0, stkholdqty: 1200 },
    { stkcode: '000001', market: '0', right_rate: 0, stkholdqty: 0 },
  ]);
});

describe('exportBasket', () => {
  const request = {
    datas: [{ stkcode: '600000', market: '1', stkholdqty: 1250 }],
    righttype: '1',
    indexname: '我的篮子',
  };

  function services(answer: Record<string, unknown>) {
    return { call: vi.fn(async () => answer), sendMsgToNotice: vi.fn(), stock };
  }

  test('sends the lines as a table and has the user told', async () => {
    const using = services({ errno: 0 });
    await expect(exportBasket(request, using)).resolves.toEqual({ errno: 0 });
    const indexstk = {
      keys: ['stkcode', 'market', 'reptype', 'rightrate', 'qty', 'remark'],
      rows: [['600000', '1', '0', 0, 1200, '']],
    };
    const params = { indexname: '我的篮子', righttype: '1', remark: '', indexstk, utf2gbk: 'indexname' };
    expect(using.call).toHaveBeenCalledWith(980119, params);
    expect(using.sendMsgToNotice).toHaveBeenCalledWith(request, { errno: 0 });
  });

  test.each([
    { errno: -1, errmsg: '名称重复' },
    { errcode: -109999, errmsg: '数据查询超时' },
  ])('a failure is never told as a success: %o', async (answer) => {
    const using = services(answer);
    await expect(exportBasket(request, using)).rejects.toBe(answer);
    expect(using.sendMsgToNotice).toHaveBeenCalledWith(request, answer);
  });
});

test('holdings of one security become one row, and group rows take no part', () => {
  const shares = { stkcode: '600000', market: '1', lastprice: 10, costprice: 9 };
  const rows = [
    { ...shares, level: 0, stkholdqty: 300, stkmktvalue: 3000, t0stkavl: 300 },
    { ...shares, level: 1, stkholdqty: 100, stkmktvalue: 1000.1, t0stkavl: 0 },
    { ...shares, costprice: 8, stkholdqty: 200, stkmktvalue: 2000.2, t0stkavl: 50 },
  ];
  expect(calcExportBasketData(rows)).toEqual([{ ...shares, stkholdqty: 300, stkmktvalue: 3000.3 }]);
  const sellable = filterSaleStkHold(rows);
  expect(sellable).toEqual([rows[2]]);
  expect(sellable[0]).not.toBe(rows[2]);
});

test('only holdings without an instruction under way are brought to their target', () => {
  const holding = { level: 1, schemeid: 5, market: '1', targetqty: 500, stkholdqty: 100 };
  const rows = [
    { ...holding, stkcode: '600000' },
    { ...holding, stkcode: '600036' },
  ];
  const instrs = new Map([['i1', { ...rows[1], instrqty: 100, matchqty: 0 }]]);
  expect(fitlerMakeToTargetHold(rows, instrs.values(), { stock: () => securityOf() })).toEqual([rows[0]]);
});

test('a scheme is sent with what it lacks filled in', () => {
  expect(schemeParams(1, { schemeid: 5, schemename: '成长', projectid: 9 }, 77)).toMatchObject({
    action: 1,
    parampack: { rows: [[5, '成长', 0, 0, 0, 0, 77, 9, 0]] },
  });
});
