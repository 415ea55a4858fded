/*
 * Checks that parameter groups survive being written and read, that writes outside the scheme are
 * refused, and that repurchase terms come from both of their sources.
 */
import { expect, test } from 'vitest';
import { getPassthroughParameFromInstr, OriParamValue } from './ori-param-value';

const { getVal, Module, setVal } = OriParamValue;

// The new value replaces its group whole, so profit_sno is gone.
test('writes one group and keeps the others', () => {
  const stored = '{"Base":{"msgid":"7"},"ETF":{"etfcode":"510050","profit_sno":"1"}}';
  const text = setVal(stored, Module.ETFArbitrage, { etfcode: '159919' });
  expect(JSON.parse(text)).toEqual({ Base: { msgid: '7' }, ETF: { etfcode: '159919' } });
  expect(getVal(text, Module.Base)).toEqual({ msgid: '7' });
});

// The name "constructor" is inherited by every object, so only an own-key check refuses it.
test.each([
  ['a module without a scheme', Module.FastTrade, {}],
  ['an unknown name', 'constructor', {}],
  ['a value that is no object', Module.Base, 'x'],
])('refuses %s', (_name, module, value) => {
  expect(setVal('{"Base":{}}', module, value)).toBe('{"Base":{}}');
});

test.each(['', '{', 'null', '[1]', '5', undefined, 5])('reads %j as no parameters', (text) => {
  expect(getVal(text)).toEqual({});
  expect(getVal(text, Module.Trade)).toEqual({});
});

// A stored ratio of 0 must not turn into ''. The instruction's own seat is used, not the stored
// one.
test('gathers the repurchase terms from both places', () => {
  const terms = getPassthroughParameFromInstr({
    ori_param_value_instr_stk: '{"Repurchase":{"ratio":0,"buybackDays":"7","targetseat":"stored"}}',
    targetseat: '012345',
  });
  expect(terms).toMatchObject({ ratio: 0, buybackDays: '7', settleDate: '', targetseat: '012345', cbpconfer_id: '' });
  // 13 stored fields and 5 of the instruction's own.
  expect(Object.keys(terms)).toHaveLength(18);
});
