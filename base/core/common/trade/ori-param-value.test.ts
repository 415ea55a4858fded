import { expect, test } from 'vitest';
import { getOriParam, getPassthroughParameFromInstr, OriParamModule, setOriParam } from './ori-param-value';

test('writes one group and keeps the others', () => {
  const stored = '{"Base":{"msgid":"7"},"ETF":{"etfcode":"510050","profit_sno":"1"}}';
  const text = setOriParam(stored, OriParamModule.ETFArbitrage, { etfcode: '159919' });
  expect(JSON.parse(text)).toEqual({ Base: { msgid: '7' }, ETF: { etfcode: '159919' } });
  expect(getOriParam(text, OriParamModule.Base)).toEqual({ msgid: '7' });
});

test.each([
  ['a module without a scheme', OriParamModule.FastTrade, {}],
  ['an unknown name', 'constructor', {}],
  ['a value that is no object', OriParamModule.Base, 'x'],
])('refuses %s', (_name, module, value) => {
  expect(setOriParam('{"Base":{}}', module, value)).toBe('{"Base":{}}');
});

test.each(['', '{', 'null', '[1]', '5', undefined, 5])('reads %j as no parameters', (text) => {
  expect(getOriParam(text)).toEqual({});
  expect(getOriParam(text, OriParamModule.Trade)).toEqual({});
});

test('gathers the repurchase terms from both places', () => {
  const terms = getPassthroughParameFromInstr({
    ori_param_value_instr_stk: '{"Repurchase":{"ratio":0,"buybackDays":"7","targetseat":"stored"}}',
    targetseat: '012345',
  });
  expect(terms).toMatchObject({ ratio: 0, buybackDays: '7', settleDate: '', targetseat: '012345', cbpconfer_id: '' });
  expect(Object.keys(terms)).toHaveLength(18);
});
