/*
 * Pins down the text form of price conditions: what readCondition makes of it, what writeCondition
 * gives back, and when isConditionMet holds. Reading yields either a condition with an empty
 * fault, or no condition and a fault that names the place. The later tests read their conditions
 * from text too, so they depend on the reader.
 */
import { expect, it } from 'vitest';
import { isConditionMet, readCondition, writeCondition } from './condition-text';

it.each([
  ['LAST(600000SS)>=10.5', { kind: 'LAST', stkid: '600000SS', sign: '>=', value: 10.5 }],
  ['REF(000300SS,4000.25)<=-3%', { kind: 'REF', stkid: '000300SS', sign: '<=', value: -3, reference: 4000.25 }],
  ['FALL(00700GG)>=2.5%', { kind: 'FALL', stkid: '00700GG', sign: '>=', value: 2.5 }],
  ['TPDOWN(300001SZ)', { kind: 'TPDOWN', stkid: '300001SZ' }],
])('%s is read, and written as it was', (text, condition) => {
  expect(readCondition(text)).toEqual({ condition, fault: '' });
  // Spaces around the text and its first bracket must not matter, and the written form has none.
  expect(writeCondition(readCondition(` ${text.replace('(', ' ( ')} `).condition!)).toBe(text);
});

// Places count from 1 and quote at most eight characters: in LAST(600000SS)>10 the sign is the
// 15th.
it.each([
  ['', '末尾应为条件类型'],
  ['MAX(600000SS)>=1', '第1个字符“MAX(6000”处'],
  ['LAST(600000)>=1', '第6个字符“600000)>”处有误：应为代码加后缀'],
  ['LAST(600000SS)>10', '第15个字符“>10”处有误：应为“>=”或“<=”'],
  ['LAST(600000SS)>=0', '第17个字符“0”处有误：应为大于0的价格'],
  ['LAST(600000SS)>=10%', '第19个字符“%”处有误：条件到此应结束'],
  ['LAST(600000SS)>=10 OR 1=1', '第20个字符“OR 1=1”处'],
  ['RISE(600000SS)>=3', '末尾应为“%”'],
  ['RISE(600000SS)>=-3%', '第17个字符“-3%”处'],
  ['REF(600000SS)>=3%', '第13个字符“)>=3%”处有误：应为“,”和参考价'],
  ['REF(600000SS,10)<=3%', '第19个字符“3%”处有误：应为下跌的幅度'],
  ['TPAMT(600000SS)>=1', '条件到此应结束'],
])('%s is refused with the place of its fault', (text, fault) => {
  const read = readCondition(text);
  expect(read.condition).toBeUndefined();
  expect(read.fault).toContain(fault);
});

const day = { close: 10, highest: 11, lowest: 9 };
// The range matters, not one price: a rise is judged by high, a fall by low. With a reference of
// 10.1, 1% more is 10.201, so 10.2 fails and 10.21 passes. FALL<=3% needs a price of at least 9.7,
// so a high of 9.69 fails.
it.each([
  ['LAST(600000SS)>=10.5', { low: 10.2, high: 10.49 }, false],
  ['LAST(600000SS)>=10.5', { low: 10.2, high: 10.9 }, true],
  ['LAST(600000SS)<=9.8', { low: 9.1, high: 10 }, true],
  ['REF(600000SS,10.1)>=1%', { low: 10.2, high: 10.2 }, false],
  ['REF(600000SS,10.1)>=1%', { low: 10.2, high: 10.21 }, true],
  ['REF(600000SS,10.1)<=-1%', { low: 10, high: 10 }, false],
  ['RISE(600000SS)>=3%', { low: 10.3, high: 10.3 }, true],
  ['FALL(600000SS)>=3%', { low: 9.71, high: 10.3 }, false],
  ['FALL(600000SS)>=3%', { low: 9.7, high: 10.3 }, true],
  ['FALL(600000SS)<=3%', { low: 9.6, high: 9.69 }, false],
  ['TPAMT(600000SS)', { low: 10.99, high: 10.99 }, false],
  ['TPAMT(600000SS)', { low: 10.99, high: 11 }, true],
  ['TPDOWN(600000SS)', { low: 9, high: 9.2 }, true],
  // nobody has told a price yet
  ['LAST(600000SS)<=9.8', { low: 0, high: 0 }, false],
])('%s while prices went from %o is met: %s', (text, passed, isMet) => {
  expect(isConditionMet(readCondition(text).condition!, day, passed)).toBe(isMet);
});

it('is never met at a limit that the day does not have', () => {
  // A limit of 0 means there is none; compared plainly, a high of 99 would reach it and meet
  // TPAMT.
  const free = { close: 10, highest: 0, lowest: 0 };
  for (const text of ['TPAMT(600000SS)', 'TPDOWN(600000SS)']) {
    expect(isConditionMet(readCondition(text).condition!, free, { low: 1, high: 99 })).toBe(false);
  }
});
