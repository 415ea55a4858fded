/*
 * Checks which algorithms and automatic chases are refused for which securities, at three depths:
 * single checks, the combined fault of a chase, and the validation of whole order forms. In the
 * tables an empty message stands for permission. One more test follows a chase from the changed
 * parameters of an instruction into the cache that keeps it under its id.
 */
import { QXAlgoType as A } from '@ob/trade';
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { autoAddOrderCache } from '../../data/common/public-cache';
import { algorithmChecks, algorithmFault } from './algorithm-checks';
import type { AlgoSelection } from './order-form';
import { changeData } from './param-change';
import { TestAccount, testRules } from './rules.testing';

/**
 * The name contains the algorithm's code, so an expected message also proves that the right
 * algorithm was named.
 */
const checks = algorithmChecks((algoType) => `算${algoType}`);
const algo = (algoType: string, value?: object): AlgoSelection => ({
  selectType: 'QXAlgo',
  selectStore: { type: 'QXAlgo', algoType, value },
});
const chase: AlgoSelection = { selectType: 'AutoOrder', selectStore: { type: 'AutoOrder' } };
type Asked = (tell: (message: string) => void) => unknown;

const notThis = (type: string) => `算${type}算法暂不支持该品种交易`;
// "G" and "8" both count as Hong Kong here, and "9" is Beijing. The pairs show where families
// differ: FT is refused in Beijing and HX is not, KF may trade receipts but not REITs. JN has only
// refusals in this table, because its check tells nothing when it allows.
test.each<[string, Asked, string]>([
  ['FT: Hong Kong', (tell) => checks.CheckFTSupportAlgo(algo(A.FT_VWAP), 'G', '0', tell), notThis('4001')],
  ['FT: Beijing', (tell) => checks.CheckFTSupportAlgo(algo(A.FT_VWAP), '9', '0', tell), notThis('4001')],
  ['FT: funds', (tell) => checks.CheckFTSupportAlgo(algo(A.FT_VWAP_PLUS), '1', 'E', tell), notThis('4003')],
  ['FT: shares', (tell) => checks.CheckFTSupportAlgo(algo(A.FT_VWAP), '1', '0', tell), ''],
  ['HX: Hong Kong', (tell) => checks.CheckHXSupportAlgo(algo(A.HX_TWAP), '8', '0', tell), notThis('5002')],
  ['HX: Beijing', (tell) => checks.CheckHXSupportAlgo(algo(A.HX_TWAP), '9', '0', tell), ''],
  ['KF: repos', (tell) => checks.CheckKFSupportAlgo(algo(A.KF_VWAP), 'G', tell), '算3001算法暂不支持正逆回购'],
  [
    'KF: LOFs',
    (tell) => checks.CheckKFSupportAlgo(algo(A.KF_VWAP), '4', tell),
    '算3001算法暂不支持ETF基金之外的其他基金',
  ],
  [
    'KF: bonds',
    (tell) => checks.CheckKFSupportAlgo(algo(A.KF_VWAP), '1', tell),
    '算3001算法暂不支持可转债之外的其他债券',
  ],
  ['KF: convertibles', (tell) => checks.CheckKFSupportAlgo(algo(A.KF_VWAP), 'C', tell), ''],
  [
    'Beijing: most',
    (tell) => checks.CheckNTStockSupportAlgo(algo(A.XT_VWAP), '9', '0', tell),
    '目前算法不支持北交所业务，请选择其他算法服务',
  ],
  ['Beijing: HX', (tell) => checks.CheckNTStockSupportAlgo(algo(A.HX_VWAP), '9', '0', tell), ''],
  ['Beijing: a chase', (tell) => checks.CheckNTStockSupportAlgo(chase, '9', '0', tell), ''],
  [
    'Beijing: bonds',
    (tell) => checks.CheckNTBondSupportAlgo(algo(A.HX_VWAP), '9', '1', tell),
    '算法交易暂不支持北交所债券',
  ],
  ['receipts', (tell) => checks.CheckCDRSupportAlgo(algo(A.QX_OPEN), 'D', tell), '算法暂不支持CDR业务'],
  ['receipts: KF', (tell) => checks.CheckCDRSupportAlgo(algo(A.KF_TWAP), 'D', tell), ''],
  ['REITs', (tell) => checks.CheckReitsSupportAlgo(algo(A.KF_TWAP), 'R', tell), '此算法暂不支持reits基金'],
  ['REITs: XT', (tell) => checks.CheckReitsSupportAlgo(algo(A.XT_TWAP), 'R', tell), ''],
  ['REITs: a chase', (tell) => checks.CheckReitsSupportAutoOrder('AutoOrder', 'R', tell), '自动追单暂不支持reits基金'],
  ['POV: short', (tell) => checks.CheckDiyPovSupport('4S', A.QX_POV_DIY, tell, '1'), '算8015暂不支持融券卖出'],
  ['POV: Hong Kong', (tell) => checks.CheckDiyPovSupport('0B', A.QX_POV_DIY, tell, 'G'), '算8015暂不支持港股交易'],
  ['POV: a purchase', (tell) => checks.CheckDiyPovSupport('0B', A.QX_POV_DIY, tell, '1'), ''],
  [
    'JN: repo',
    (tell) => checks.CheckJNAlgoLimits(algo(A.JN_POV), tell, { bsflag: '0R' }, '1'),
    '算2003算法不支持正回购',
  ],
  [
    'JN: Hong Kong',
    (tell) => checks.CheckJNAlgoLimits(algo(A.JN_POV, { SoftLimitBase: 12 }), tell, { bsflag: '0B' }, '8'),
    '港股不支持实时限价设置为开盘价',
  ],
])('%s', (_name, ask, message) => {
  const told: string[] = [];
  // The answer has to agree with the message: true exactly when there is a reason.
  expect(ask((text) => told.push(text))).toBe(message !== '');
  // One message and no more, also on permission, when it is "". A check that stayed silent would
  // fail here.
  expect(told).toEqual([message]);
});

// Price mode "1" is the price of the market. The last case repeats a repo with mode "3" and is
// allowed, so it is the price mode that refuses it, not the kind of security.
test.each([
  ['融券卖出不支持市价', { stktype: '0', bsflag: '4S' }, '1'],
  ['债券、回购不支持市价追单', { stktype: '1', bsflag: '0B' }, '1'],
  ['债券、回购不支持市价追单', { stktype: 'G', bsflag: '0S' }, '1'],
  ['', { stktype: '0', bsflag: '0B' }, '1'],
  ['', { stktype: 'G', bsflag: '0S' }, '3'],
])('a chase at the price of the market: "%s" for %o', (fault, order, priceMode) => {
  const selection = { selectType: 'AutoOrder', selectStore: { type: 'AutoOrder', priceMode } };
  expect(algorithmFault(checks, { selection, market: '1', ...order })).toBe(fault);
});

test('what is asked after others says nothing when it allows, and without a listener the reason is the answer', () => {
  const told: string[] = [];
  const tell = (text: string) => void told.push(text);
  // The list stays empty, where the checks in the table above would have added "".
  expect([checks.CheckJNAlgoLimits(algo(A.JN_POV), tell, { bsflag: '0B' }, '1'), told]).toEqual([false, []]);
  // Without a listener the return value changes its type: the reason as text, or undefined when
  // the order is allowed.
  expect(checks.CheckDiyPovSupport('4Z', A.QX_POV_DIY)).toBe('算8015暂不支持融券卖出');
  expect(checks.CheckDiyPovSupport('0B', A.QX_POV_DIY)).toBeUndefined();
});

test('a chase takes the place of an algorithm, and is found under its id', () => {
  const $autoAddOrder = { interval: 5, num: 3, priceMode: '3', priceType: 'A', priceTypeSZ: 'a' };
  const hedge = { ishedgestategy: '1', hedgeuuid: 'h', hedgeparams: '{}' };
  // The algorithm's own parameters are passed in together with the chase, to show that they give
  // way: paramvalue comes out empty, while the three hedge fields pass unchanged.
  const { header, keysVal } = changeData({ paramvalue: '{"a":1}', strategy_id: 8001, ...hedge, $autoAddOrder });
  expect(header).toEqual({ instrsubtype: '2', paramvalue: '', ...hedge });
  const names = ['pricemode', 'realpricetype', 'price', 'strategy_id', 'paramvalue', 'algoparam'];
  expect(keysVal.map(({ name }) => name)).toEqual(names);
  // Position 3 is strategy_id. Its value is read from the row it is asked for, 8002, and not from
  // the 8001 in the changes.
  expect(keysVal[3]!.value({ strategy_id: 8002 })).toBe(8002);

  // Position 5 is algoparam, a JSON text. No round has been used yet, so left equals num, 3.
  const param = JSON.parse(String(keysVal[5]!.value({})));
  expect(param).toMatchObject({ interval: 5, left: 3, num: 3, params: { pricemode: '3', sz_pricetype: 'a' } });
  // The id is made anew, so it is taken from the parameter itself to look the chase up.
  expect(autoAddOrderCache.getAutoAddrOrderCache()?.[param.uuid]).toMatchObject(param);
  expect(changeData({})).toEqual({ header: {}, keysVal: [] });
});

test('every form refuses an algorithm that does not trade its security, before it looks at the accounts', () => {
  // The account is frozen on purpose. Its message can appear only if the algorithm was let
  // through, which makes the order of the checks visible.
  const account = new TestAccount({ projectid: 1, isFreeze: '1' });
  const securities = [securityOf({ market: 'G', stkcode: '00700' }), securityOf({ market: '9', stkcode: '830001' })];
  const { rules } = testRules({ securities, host: { algorithmName: (algoType) => `算${algoType}` } });
  const form = { price: 10, num: 100, opType: 'Buy', bsflag: '0B', funds: [{ asset: account }] };
  const refusal = (market: string, stkcode: string, algoType: string) =>
    rules.instr[market === 'G' ? 'hk' : 'common'].validate({ ...form, market, stkcode, paramStore: algo(algoType) });
  expect(refusal('G', '00700', A.HX_VWAP)).toMatchObject({ errField: 'instrtype', errMsg: notThis('5001') });
  const chase = { selectType: 'AutoOrder', selectStore: { type: 'AutoOrder' } };
  const inHongKong = { ...form, market: 'G', stkcode: '00700', paramStore: chase };
  expect(rules.instr.hk.validate(inHongKong).errMsg).toBe('自动追单暂不支持港股');
  expect(refusal('9', '830001', A.XT_VWAP).errMsg).toBe('目前算法不支持北交所业务，请选择其他算法服务');
  // HX may trade Beijing shares, so validation gets as far as the account and stops there.
  expect(refusal('9', '830001', A.HX_VWAP).errMsg).toBe('账户已冻结，不能下单');
});
