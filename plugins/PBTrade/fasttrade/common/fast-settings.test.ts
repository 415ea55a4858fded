/*
 * Checks how stored settings become the values that hold on the two fast trading screens, and how
 * a `SettingsDraft` changes them. Two small factories build `FastSettings` over one shared host:
 * one with fixed keys and a limit of three favourites, one for day traders, whose keys are
 * settings. What a draft saves goes through `apply` to the host and lands in `saved`. The last
 * table feeds `settingFault` one changed value at a time.
 */
import { expect, test } from 'vitest';
import { FastSettings, settingFault } from './fast-settings';
import { SettingsDraft } from './settings-draft';
import { dayTraderGroups, fastGroups, fastKeys } from './settings-fields';

const types = [
  { label: 'E-ETF', value: 'E' },
  { label: '0-股票', value: '0' },
];
const saved: Record<string, unknown>[] = [];
const host = { store: (changes: object) => saved.push({ ...changes }), hasMenu: () => true };
const fast = (stored: object) =>
  new FastSettings({
    ...{ ...host, groups: fastGroups(types), keys: fastKeys, mostFavourites: 3, forgetsLevel2: true },
    stored: () => ({ ...stored }),
  });
const dayTrader = (stored: object, hasMenu = () => true) =>
  new FastSettings({ ...host, hasMenu, groups: dayTraderGroups(types), stored: () => ({ ...stored }) });

test('what was stored holds, where the screen can do it and the user has the right to it', () => {
  // Five codes with a gap between them become `1,2,3`, because empty parts are dropped before the
  // limit of three cuts the list. The source `2` falls back to its default `1` only on this
  // screen; `3` is kept.
  const { values } = fast({ fav_stock_list: '1,,2,3,4,5', quote_source: '2', buy_price_level_offset: '0.01' });
  expect(values).toMatchObject({ fav_stock_list: '1,2,3', quote_source: '1', buy_price_level_offset: '0.01' });
  expect(values).toMatchObject({ tradeType: 'E,0', cancle_order_time: '3000' });
  expect(fast({ quote_source: '3' }).values['quote_source']).toBe('3');
  const stored = { backstageAllInOrder: '1', cash_type: '2', fav_stock_list: '1,2,3,4', quote_source: '2' };
  expect(dayTrader(stored).values).toMatchObject(stored);
  // Without the menu right a group ignores what was stored and takes its fallback values, while
  // groups that need no right keep theirs.
  const without = dayTrader(stored, () => false);
  expect(without.values).toMatchObject({ ...stored, backstageAllInOrder: '0', cash_type: '1' });
  expect(without.ownGroups.map(({ id }) => id)).not.toContain('allIn');
});

const enter = async () => '';

test('day traders choose their keys; the next press counts already', async () => {
  const settings = dayTrader({ buy: 'F9', bsflag: 'F1' });
  expect(settings.keys).toMatchObject({ buy: 'F9', bsflag: 'F1', enter: 'enter' });
  const draft = new SettingsDraft(settings);
  draft.change('buy', 'F2');
  // `sale` was never stored, so it stands at its default, which is F2 too. The clash stops the
  // save and nothing reaches `settings`.
  expect([await draft.save(enter), draft.group, draft.fault?.fields]).toEqual([false, 'shortcutKeys', ['buy', 'sale']]);
  expect(settings.keys.buy).toBe('F9');
  draft.change('sale', 'F9');
  expect(await draft.save(enter)).toBe(true);
  expect(settings.keys).toMatchObject({ buy: 'F2', sale: 'F9' });
  expect(saved.at(-1)).toEqual({ buy: 'F2', sale: 'F9', isSaved: '1' });
});

test('a price source that the trader can not log in to is not taken', async () => {
  const settings = dayTrader({});
  const draft = new SettingsDraft(settings);
  draft.change('quote_source', '3');
  expect(await draft.save(async () => '账户已停用')).toBe(false);
  expect([draft.fault?.message, settings.values['quote_source']]).toEqual([
    '行情源登录失败，设置未保存：账户已停用',
    '1',
  ]);
  expect(await draft.save(enter)).toBe(true);
  expect(settings.values['quote_source']).toBe('3');
});

test('who leaves while the price source answers has saved nothing', async () => {
  const settings = dayTrader({});
  const draft = new SettingsDraft(settings);
  draft.change('quote_source', '3');
  // The trader leaves inside the log-in itself, so even a successful answer (an empty string) must
  // not be applied afterwards.
  const saving = draft.save(async () => {
    draft.leave();
    return '';
  });
  expect([await saving, settings.values['quote_source']]).toEqual([false, '1']);
});

test.each([
  [{ price_region: '3', price_digits: '2' }, '自动选择的位数不能超过小数点后保留的位数'],
  [{ stock_backlist: '600000.SH，000001.SZ' }, '证券代码黑名单请用英文逗号分割'],
  [{ fav_stock_list: '1，2' }, '常用代码请用英文逗号分割'],
  [{ fav_stock_list: '1,2,3,4,5,6' }, '请输入不超过5个常用代码'],
  [{ fav_stock_list: '1,2,3,4,5' }, undefined],
  [{ cancle_order_time: '60001' }, '"撤单后再下单"不能超过最大值60000'],
  [{ buy_price_level_offset: '-101' }, '"买入加价"不能小于最小值-100'],
])('%o: %s', (changed, message) => {
  const { values, groups } = dayTrader({});
  expect(settingFault(groups, { ...values, ...changed })?.message).toBe(message);
});
