import { OriParamValue } from '@ob/trade';
import { expect, test } from 'vitest';
import { instrRequests } from './instr-requests';
import { makeUpRow } from './make-up';
import { outsideRequests, tabRequests } from './order-request';

const row = {
  ...{ projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '2', pricetype: '9', price: 10.5 },
  ...{ qty: 300, inputNum: 300, numType: '1', stkType: '0', opType: 'Buy', avlcheckflag: '1', remark: '超出可用' },
  ...{ pellmarStatus: '2', serialNum: 'S7' },
};
const written = (request: { datas?: readonly Record<string, unknown>[] } | undefined) =>
  OriParamValue.parse(request?.datas?.[0]?.['ori_paramvalue']);

test('each row goes out by itself, with parameters that no other request shares', () => {
  const [first, second] = tabRequests([row, { ...row, projectid: 1002 }], { remark: '建仓', hasCompliance: true });
  expect([first!.datas, second!.datas]).toMatchObject([[{ projectid: 1001 }], [{ projectid: 1002 }]]);
  expect(first!.params).toMatchObject({ bsflagctrl: '2', avlcheckflag: '1', remark: '建仓', risk_precalc: '0' });
  expect(first!.params).toEqual(second!.params);
  expect(first!.params).not.toBe(second!.params);
  const panel = { cash_type: '1', inputNum: 300, numType: '1', stkType: '0', opType: 'Buy', zdzqSignId: '' };
  expect(written(first)).toEqual({ TradePanel: { ...panel, pellmar: { status: '2', serialNum: 'S7' } } });
  expect(tabRequests([])).toEqual([]);
});

test('what was ordered on a shareholder card is ordered there again', () => {
  const columns = tabRequests([{ ...row, secuid: 'A2' }, row]).flatMap((request) =>
    instrRequests(request).map(({ instrstk }) => (instrstk as { keys: string[] }).keys),
  );
  expect(columns.map((keys) => keys.includes('secuid'))).toEqual([true, false]);
});

test('an algorithm whose parameters are wrong does not go with a trial or an order', () => {
  const algorithm = { orderName: 'algoparam', value: { type: 'TWAP' } };
  const [good] = tabRequests([row], { algorithm, isTrial: true });
  expect(good!.params).toMatchObject({ algoparam: { type: 'TWAP' }, risk_precalc: 1 });
  const [bad] = tabRequests([row], { algorithm: { ...algorithm, error: '缺少开始时间' } });
  expect(bad!.params).not.toHaveProperty('algoparam');
  expect(written(bad)['TradePanel']).toMatchObject({ pellmar: '{}' });
});

test('callers outside of the page add what they have to read again, and skip the check of what is available', () => {
  const [request] = outsideRequests([{ ...row, cashType: '2' }], { specialFlag: true, etf: { etfcode: '510300' } });
  expect(request!.datas).toMatchObject([{ cashgroup_prop: '2' }]);
  expect(request!.params).toMatchObject({ avlcheckflag: '3' });
  expect(written(request)).toMatchObject({ ETF: { etfcode: '510300' }, TradePanel: { cash_type: '2' } });
  expect(written(request)['TradePanel']).not.toHaveProperty('pellmar');
});

test('what is left of an arbitrage still names its ETF when it is made up', () => {
  const ori_param_value_instr_stk = '{"ETF":{"etfcode":"510300","profit_sno":"7"}}';
  const none = () => undefined;
  const cache = { stock: none, asset: none, quote: none, ordersOf: () => [] } as never;
  const made = makeUpRow(cache, { ...row, instrqty: 300, matchqty: 100, ori_param_value_instr_stk });
  expect(written(tabRequests([made])[0])).toMatchObject({ ETF: { etfcode: '510300', profit_sno: '7' } });
});
