import { Constants } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { partnerOf } from './agreed-trades';
import { checkAuth } from './algo-auth';
import { disclosuresOf, filled, listedStocks, reitsNames } from './monitored';

const { AlgoStrategyType } = Constants;
const watched = [
  { stock_code: '600066', stock_name: '甲', market: '1', exchange_type: '1', key_monitor_stock_type: '1' },
  { stock_code: '600166', stock_name: '乙', market: '1', exchange_type: '1', key_monitor_stock_type: '2' },
];
const config = {
  2001: [{ exchange_type: '1', key_monitor_stock_type: '1' }],
  2002: [
    { exchange_type: '1', key_monitor_stock_type: '1' },
    { exchange_type: '1', key_monitor_stock_type: '2' },
  ],
  2003: [{ exchange_type: '2', key_monitor_stock_type: '1' }],
};

test('an order needs the agreements of the watched securities that it buys, day traders also of those they sell', () => {
  const row = (code: string, bsflag: string) => ({ code, market: '1', bsflag });
  const of = (...args: Parameters<typeof disclosuresOf>) =>
    disclosuresOf(...args).map(({ agree_id, codeStr }) => [agree_id, codeStr]);
  const both = [
    ['2002', '“甲”(600066)、“乙”(600166)'],
    ['2001', '“甲”(600066)'],
  ];
  expect(of([row('600066', '0B'), row('600166', '0B'), row('600000', '0B')], watched, config)).toEqual(both);
  expect(of([row('600066', '0S')], watched, config)).toEqual([]);
  expect(of([row('600166', '0S')], watched, config, true)).toEqual([['2002', '“乙”(600166)']]);
  expect(of([row('600066', '0B')], watched, {})).toEqual([]);
});

test('an agreement names each security once', () => {
  const reit = { code: '508000', market: '1', verbose: { stkname: '园区', stkcode: '508000' } };
  const stocks = listedStocks(
    [reit, { ...reit }, { code: '508001', market: '1' }],
    [{ stock_code: '508000', market: '1' }],
  );
  expect(filled('买入##证券##，##证券##有风险', reitsNames(stocks))).toBe(
    '买入“园区”（代码：508000），“园区”（代码：508000）有风险',
  );
});

test.each<[string, { isQXAlgo?: boolean; algoType?: string }, boolean, string]>([
  ['an order without an algorithm', { isQXAlgo: false }, true, ''],
  ["the firm's own algorithm", { algoType: 'own' }, true, ''],
  ['no algorithm chosen', { algoType: '' }, false, '请选择算法类型并设置算法参数'],
  ['one that all may use', { algoType: 'free' }, true, ''],
  ['one that is not open', { algoType: 'fee' }, false, '该算法涉及增值佣金收费，请联系客户经理进行申请'],
  ['one of no known kind', { algoType: 'odd' }, false, 'a,b等资金账户无该算法交易权限'],
  ['one whose agreement is not signed', { algoType: 'passive' }, false, ''],
])('%s', async (_name, question, isAllowDoOrder, errMsg) => {
  const notify = vi.fn(async () => {});
  const privileges = () => [
    { openAlgoId: 'own', strategyType: AlgoStrategyType.customize },
    ...['odd', 'passive'].map((openAlgoId) => ({
      ...{ openAlgoId, isAccessOpenAlgo: true, strategyType: openAlgoId === 'odd' ? '9' : AlgoStrategyType.passive },
    })),
  ];
  const funds = ['a', 'b', 'c'].map((projectname) => ({
    asset: { projectname, checkAlgoAuth: (id: unknown) => id === 'free' },
  }));
  const answer = await checkAuth({ privileges, notify }, { funds, algoType: 'fee', isQXAlgo: true, ...question });
  expect(answer).toEqual({ isAllowDoOrder, errMsg });
  expect(notify).toHaveBeenCalledTimes(question.algoType === 'passive' ? 1 : 0);
});

test.each([
  ['a block trade', { targetseat: '010003', contractno: '7' }, ['010003', '7']],
  ['a trade on Shenzhen’s platform', { targetseat: '', trdrivaltrader: 'W001', cbpconfer_id: '8' }, ['W001', '8']],
  ['one on Shanghai’s', { contactor: 'W002', contractno: '9' }, ['W002', '9']],
])('who passes on %s signs with its other side named', (_what, record, partner) => {
  expect(Object.values(partnerOf(record))).toEqual(partner);
});
