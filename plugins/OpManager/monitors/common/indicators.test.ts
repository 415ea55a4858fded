/*
 * Checks what indicators show in the grid and what their form sends, against a host that answers
 * at once and records every request in one shared array. Tests therefore look at its last entry or
 * compare its length before and after, not its absolute size.
 */
import { ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import {
  ALL_MARKETS,
  highFrequency,
  indicatorEdit,
  indicatorValues,
  type MonitorHost,
  marketList,
  unusualTrades,
} from './indicators';

/**
 * Two markets have names; for the others the dictionary gives an empty text.
 */
const markets: Readonly<Record<string, string>> = { 0: '深市', 1: '沪市' };
const asked: TradeRow[] = [];
const host: MonitorHost = {
  clock: new ManualClock(0),
  organisations: () => [{ orgid: '1001', orgname: '上海机构业务部' }],
  dict: (_name, code) => markets[String(code)] ?? '',
  async ask(_funcid, params) {
    asked.push(params);
    return { errcode: 0, errmsg: '', results: [], isUnknown: false };
  },
};

/**
 * Runs every column function on the row, even for fields it lacks, so none may throw on a missing
 * value.
 */
const shown = (kind: typeof highFrequency, row: TradeRow) =>
  Object.fromEntries(Object.entries(indicatorValues(host, kind)).map(([name, value]) => [name, value(row)]));

test.each([
  ['a rate', highFrequency, { controltype: 'J', value: 300 }, { value: '300笔/s' }],
  ['a count', highFrequency, { controltype: 'K', value: 20000 }, { value: '20000笔' }],
  ['no limit has no unit', highFrequency, { controltype: 'J', value: 0, monitvalue: 0 }, { value: '', monitvalue: '' }],
  ['a number', unusualTrades, { controltype: 'A', value: 0.8 }, { value: 0.8, controltype: '频繁撤单' }],
  ['markets', unusualTrades, { market: '0,1,7' }, { markets: '深市,沪市,' }],
  ['not enabled', unusualTrades, { enableflag: '0' }, { enableflag_str: '未启用' }],
  ['any other flag', unusualTrades, { enableflag: '5' }, { enableflag_str: '已启用' }],
])('an indicator shows %s', (_, kind, row, values) => {
  expect(shown(kind, row)).toMatchObject(values);
});

test('an indicator that is saved keeps what the form does not show', async () => {
  const row = { orgid: '1001', controltype: 'J', instrtype: '0', stktype: '1', enableflag: '1', market: '1,0' };
  // Begin time and warning type have no field in the form, yet must come back unchanged.
  const raw = { ...row, ratebasevalue: '0', monitvalue: '200.50', value: '300', begintime: 93000, warningtype: '2' };
  const { form } = indicatorEdit(host, highFrequency, {}, raw);
  form.set({ value: '400' });
  expect(await form.submit()).toBe(true);
  const { market, ...others } = raw;
  // The edited value goes out as the number 400, the untouched "200.50" as it came, and the market
  // list under its plural name in its old order.
  expect(asked.at(-1)).toEqual({
    ...{ action: 'U', orgid: '1001' },
    trade_spec_control: [{ ...others, value: 400, markets: market }],
  });
  // 100 lies below the warning threshold of 200.50, so nothing may be sent.
  form.set({ value: '100' });
  expect(await form.submit()).toBe(false);
  expect(form.errorMsg).toBe('禁止阀值不能小于预警阀值');
});

test('an indicator is not saved over what others have changed since, though the form does not show it', async () => {
  const raw = { orgid: '1001', controltype: 'J', market: '1,0', value: 300, begintime: 93000 };
  const edit = indicatorEdit(host, highFrequency, {}, raw);
  // Another user has moved the begin time from 93000 to 100000, which the form can't show.
  edit.latest = async () => ({ ...raw, begintime: 100000 });
  const before = asked.length;
  edit.form.set({ value: '400' });
  expect(await edit.form.submit()).toBe(false);
  expect(edit.form.errorMsg).toContain('在打开之后已被修改');
  expect(asked).toHaveLength(before);
});

test('an indicator for as many markets as there are, but not for each of them, is not for all', () => {
  const codes = marketList(host).map(({ value }) => value);
  const read = (market: string) => indicatorEdit(host, unusualTrades, {}, { market }).form.$('markets').value;
  expect(read(codes.join())).toContain(ALL_MARKETS);
  // The list keeps its length with one code swapped, so a check by count alone would wrongly take
  // it for all markets.
  expect(read(codes.with(0, 'X').join())).not.toContain(ALL_MARKETS);
});
