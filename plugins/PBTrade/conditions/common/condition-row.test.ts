/*
 * Turns the words of an order into a row with `conditionRowOf`, asks `conditionFault` about it and
 * compares the answer with an exact text. The first table holds orders that get '' back, the
 * second holds orders that are held back, with the message for each. Because the earliest fault
 * hides later ones, a case of the second table has to be right in what the checks before its own
 * look at.
 */
import { expect, it } from 'vitest';
import { conditionWords, conditionDesk as desk } from './condition-desk.testing';
import { conditionFault, conditionRowOf } from './condition-row';

/**
 * Lays the words of a case over a complete order that passes, so a case names just what differs.
 * Without a correct base, a case would meet the fault of an earlier check instead of the one it is
 * about.
 */
const faultOf = (words: object) => conditionFault(desk, conditionRowOf(desk.cache, { ...conditionWords, ...words }));
/**
 * The price is emptied because an order that follows a price needs none; `checkPrice` returns
 * early for it.
 */
const followed = { price_mode: '3', price_type: 'M', price: '' };
/**
 * A purchase for an amount: `qty` has to be empty and `amt` a whole number. The price mode isn't
 * set here, so the shared words have to bring mode 2, the one that TPAMT accepts.
 */
const atLimit = { condition: 'TPAMT(600000SS)', qty: '', amt: '50000' };
/**
 * Built on `followed`, since a basket is refused in the other price modes. Its condition names an
 * index, which is allowed because just TPAMT and TPDOWN tie the condition to the traded security.
 */
const basket = { ...followed, instr_type: '2', stkid: 'B1', condition: 'LAST(000300SS)<=4000' };

// These fix the edges that have to stay open. For example -0.55 has the two decimals that offset
// type 1 allows, while 0.005 of type 2 passes for 510300SS because its decimals are counted
// against the precision of that security.
it.each([
  ['a share at a limit', {}],
  ['a followed price with an offset', { ...followed, offset_type: '1', offset_vol: '-0.55' }],
  ['an offset as fine as the price', { ...followed, stkid: '510300SS', offset_type: '2', offset_vol: '0.005' }],
  ['a market order with the price beyond which it must not go', { price_mode: '1', price_type: 'f' }],
  ['a market order that needs no such price', { stkid: '000001SZ', price_mode: '1', price_type: 'd', price: '' }],
  ['a purchase for an amount at the upper limit', atLimit],
  ['a sale at the lower one', { ...followed, bsflag: '0S', condition: 'TPDOWN(600000SS)' }],
  ['a basket, when an index falls', basket],
  ['a short sale', { ...followed, projectid: '1002', bsflag: '4S' }],
  ['a repo', { stkid: '204001SS', bsflag: '0Q', price: '1.8' }],
  ['a bond', { stkid: '127001SZ', bsflag: '3B' }],
  ['odd lots of Hong Kong', { stkid: '00700GG', bsflag: '0a' }],
  ['until tomorrow, from half past nine on', { valid_period: '1', effect_time: '93000-160000' }],
])('%s may go', (_what, words) => {
  expect(faultOf(words)).toBe('');
});

// The cases follow the order of `conditionChecks`. An empty `price_mode` is answered with the
// message for `price_type`, as the check of the mode lets an empty one through. 96100-100000 fails
// because its minutes are 61, and 0930-1000 because it lacks the seconds.
it.each([
  [{ projectid: '' }, '请填入project_id 字段值'],
  [{ projectid: '7' }, 'project_id 值不在条件单允许的产品范围内'],
  [{ projectid: '1003' }, '该产品/账户处于未激活状态，请激活'],
  [{ instr_type: '3' }, '请填入正确的 instr_type 字段值（1：单券；2：篮子）'],
  [{ stkid: '' }, '请填入 stk_id 字段值'],
  [{ ...basket, stkid: 'B2' }, '请填入正确的 stk_id 字段值（篮子模板代码）'],
  [{ stkid: '600000ss' }, '请填入正确的 stk_id 字段值（代码+后缀）'],
  [{ stkid: '508000SS' }, '请填入正确的 stk_id 字段值（代码+后缀）'],
  [{ projectid: '1002', stkid: '204001SS' }, '两融账户不支持债券'],
  [{ projectid: '1002', stkid: '00700GG' }, '两融账户不支持港股'],
  [{ bsflag: '' }, '请填入 bs_flag 字段值'],
  [{ bsflag: '0b' }, '请填入正确的 bs_flag 字段值'],
  [{ ...basket, bsflag: '4B' }, '篮子买卖方向不正确'],
  [{ projectid: '1002', bsflag: '0a' }, '请输入正确的 bs_flag 字段值'],
  [{ stkid: '204001SS' }, '债券回购方向不正确'],
  [{ stkid: '127001SZ' }, '债券买卖方向不正确'],
  [{ stkid: '00700GG', bsflag: '3B' }, '港股买卖方向不正确'],
  // an ordinary account borrows nothing
  [{ bsflag: '4B' }, '请输入正确的 bs_flag 字段值'],
  [{ ...atLimit, bsflag: '0S' }, '请输入正确的 bs_flag 字段值'],
  [{ price_mode: '4' }, '请填入正确的 price_mode 字段值'],
  [{ stkid: '00700GG', price_mode: '1', price_type: 'f' }, '请填入正确的 price_mode 字段值'],
  [{ ...atLimit, price_mode: '3' }, '价格模式 price_mode 必须为2'],
  [{ bsflag: '0S', condition: 'TPDOWN(600000SS)' }, '价格模式 price_mode 必须为3'],
  [{ ...basket, price_mode: '2' }, '篮子指令只支持跟盘价模式'],
  [{ price_mode: '' }, '请填入正确的 price_type 字段值'],
  [{ price_mode: '1', price_type: 'd' }, '请填入正确的 price_type 字段值'],
  [{ ...followed, offset_type: '1' }, '请设置offset_vol'],
  [{ ...followed, offset_vol: '1' }, '请设置offset_type'],
  [{ ...followed, offset_type: '3', offset_vol: '1' }, '请填入正确的 offset_type 字段值'],
  [{ ...followed, offset_type: '1', offset_vol: '一' }, '请填入正确的 offset_vol 字段值'],
  [{ ...followed, offset_type: '1', offset_vol: '0.555' }, '最大仅允许2位小数'],
  [{ price_mode: '1', price_type: 'f', price: '' }, '沪市市价交易需填入保护价格，请确认核实'],
  [
    { stkid: '920001NT', price_mode: '1', price_type: 'p', price: '10000' },
    '北交所市价交易价格范围需为（0,10000），请确认核实',
  ],
  [{ price: 'x' }, '请填入正确的 price 字段值'],
  [{ price: '' }, '请填入price字段值'],
  [{ price: '0' }, '请填入正确的 price 字段值'],
  [{ ...atLimit, qty: '100' }, '【涨停价买入】类型只支持按金额报单，qty必须为空，amt不能为空'],
  [{ qty: '1000001' }, '请填入正确的 qty 字段值'],
  [{ ...atLimit, effect_time: '93000-100000' }, 'TPAMT类型条件单导入effect_time字段必须为空'],
  [{ effect_time: '0930-1000' }, '请填入正确的 effect_time 字段值'],
  [{ effect_time: '96100-100000' }, '请填入正确的 effect_time 字段值'],
  [{ effect_time: '93000-160001' }, '生效时间最晚时间为16：00点'],
  [{ effect_time: '93000-000000' }, '结束时间不能为0点'],
  [{ effect_time: '85959-100000' }, '生效起始时间不能早于9点'],
  [{ effect_time: '110000-100000' }, '生效起始时间大于结束时间'],
  [{ condition: 'LAST(600000SS)=10' }, '触发条件第15个字符“=10”处有误：应为“>=”或“<=”'],
  [{ ...atLimit, condition: 'TPAMT(000001SZ)' }, 'TPAMT 条件中的证券须与 stk_id 相同'],
  [{ valid_period: '' }, '请填入有效时长valid_period字段值'],
  [{ valid_period: '2' }, '请输入正确的valid_period字段值'],
  [{ ...atLimit, valid_period: '1' }, '涨停买入、跌停卖出只在当日有效，valid_period 须为0'],
  [{ ...atLimit, amt: '' }, '请输入正确的 amt 字段值'],
  [{ ...atLimit, amt: '1000000001' }, 'amt最大报单金额不超过1000000000'],
  [{ amt: '1' }, '非【涨停价买入】类型只支持按数量报单，amt必须为空，qty不能为空'],
  // of two faults the earlier one is told
  [{ valid_period: '', qty: '' }, '请填入正确的 qty 字段值'],
])('%o is held back: %s', (words, fault) => {
  // The whole message is compared, so a change of wording in a check has to be made here too.
  expect(faultOf(words)).toBe(fault);
});
