/*
 * Most of these tests feed form values through `algoParamsOf` and check what is sent. Two then
 * take the sent parameters back, through `toldParams` into words and through `toldValues` into
 * form values, so a change to how a value is written must be matched where it is read. The
 * remaining tests cover which algorithms a form offers, in what order, and which menus bring
 * automatic chases.
 */
import { PB_MENU } from '@ob/trade';
import { expect, test } from 'vitest';
import { type AlgoCatalog, algoCandidates, allowedAlgos } from './algo-choices';
import { type AlgoParam, algoParamsOf } from './algo-params';
import { chaseOptions, customSettings } from './custom-settings';
import { toldParams } from './told-params';
import { toldValues } from './told-values';

/**
 * Months count from zero, so this is 5 January 2026 at ten. The day is what puts `20260105-`
 * before the times that are sent.
 */
const now = new Date(2026, 0, 5, 10).getTime();
const sent = (params: AlgoParam[], values: Record<string, unknown>) => algoParamsOf('8002', params, values, now);

// A row holds its name, the description, the form's values, what is sent, and the names added to
// `hidden`. With a unit of 100, for instance, "12.5" is sent as "0.125".
test.each<[string, AlgoParam[], Record<string, unknown>, Record<string, unknown>, string[]]>([
  [
    'times of today',
    [{ name: 'begin', component: 'a:duration' }],
    { begin: ['09', '30', '00'] },
    { begin: '20260105-09:30:00' },
    [],
  ],
  ['a share in per cent', [{ name: 'rate', unit: 100 }], { rate: '12.5' }, { rate: '0.125' }, []],
  ['one name a value', [{ name: ['a', 'b'] }], { a: 1 }, { a: 1, b: '' }, []],
  ['nothing empty', [{ name: 'a', isEmptyNotSend: true }], {}, {}, ['a']],
  ['what is sent and not shown', [{ name: 'a', hiddenSend: true }], { a: 1 }, { a: 1 }, ['a']],
  [
    'only what belongs to another choice',
    [{ name: 'a', linkShowName: 'b', linkShowValue: '2' }],
    { a: 1, b: { value: 1 } },
    {},
    ['a'],
  ],
  [
    'two offsets in one',
    [
      { name: 'up', mergeParam: 'limit' },
      { name: 'down', mergeParam: 'limit' },
    ],
    { up: { dir: '1', value: 5 }, down: { dir: '-1', value: 3 } },
    { limit: '5-3', up: '5', down: '-3' },
    [],
  ],
  [
    'one offset where the other is left empty',
    [
      { name: 'up', mergeParam: 'limit' },
      { name: 'down', mergeParam: 'limit' },
    ],
    { up: { dir: '1', value: 5 }, down: { dir: '-1', value: '' } },
    { limit: '5', up: '5', down: '' },
    [],
  ],
  [
    'of a group that is off what must be there',
    [{ name: 'g', component: 'group', children: [{ name: 'a', mustSend: true, defaultSendValue: 0 }, { name: 'b' }] }],
    { a: 7, b: 8 },
    { a: 0 },
    [],
  ],
])('sends %s', (_name, params, values, expected, hidden) => {
  // `hidden` lists itself and `strategy_id` first, so a row names only what comes after them. The
  // order counts, because arrays are compared place by place.
  const all = { strategy_id: '8002', ...expected, hidden: ['hidden', 'strategy_id', ...hidden] };
  expect(sent(params, values)).toEqual(all);
});

test('an instruction tells in words what its algorithm was told', () => {
  const permission: AlgoParam[] = [
    { name: ['begin', 'end'], label: ['开始', '结束'], component: 'a:duration' },
    { name: 'g', component: 'group', children: [{ name: 'rate', label: '占比', unit: 0.01, tag: '%' }] },
    { name: 'style', label: '风格', options: [{ val: '1', text: '激进' }] },
    { name: 'note', label: '备注', isEmptyNotSend: true },
  ];
  // `disable: true` means that the group is on, so `rate` is sent. With its unit of 0.01, 12.5
  // goes out as 1250 and is multiplied back to 12.5 for the words.
  const told = sent(permission, {
    begin: ['09', '30', '00'],
    end: ['10', '00', '00'],
    g: { disable: true },
    rate: '12.5',
    style: '1',
  });
  // The id is a number here and a string in the map of descriptions; `toldParams` has to turn it
  // into text to find it.
  const instr = { strategy_id: 8002, paramvaluestk: JSON.stringify({ StkAlgoParam: told }) };
  // `note` was left empty and so has no line, and the group adds none of its own, only that of its
  // child.
  expect(toldParams(instr, new Map([['8002', { permission }]]))).toEqual([
    ...[
      ['开始', '09:30:00'],
      ['结束', '10:00:00'],
      ['占比', '12.5%'],
      ['风格', '激进'],
    ],
  ]);
  // Without a description for the id there are no words, though the instruction still carries its
  // parameters.
  expect(toldParams({ ...instr, strategy_id: 8001 }, new Map())).toEqual([]);
});

test('what an algorithm was told can be changed in one place and stays as it was in all others', () => {
  const offset = { component: 'a:offset', isEmptyNotSend: true };
  // One parameter for each case that the way back has to tell apart: a group on, a group off, an
  // offset filled in and one left empty, a choice, and a text that isn't sent when empty.
  const permission: AlgoParam[] = [
    { name: ['begin', 'end'], component: 'a:duration' },
    { name: 'on', component: 'group', children: [{ name: 'rate', unit: 100 }] },
    {
      name: 'off',
      component: 'group',
      children: [{ name: 'must', mustSend: true, defaultSendValue: '0' }, { name: 'b' }],
    },
    { name: 'down', ...offset },
    { name: 'none', ...offset },
    { name: 'style', options: [{ val: '1', text: '激进' }] },
    { name: 'note', isEmptyNotSend: true },
  ];
  const typed = { begin: ['09', '30', '00'], end: ['10', '00', '00'], on: { disable: true }, rate: '12.5', style: '1' };
  // `off` gets no value and counts as off, so its `must` goes out with the default "0" and `b`
  // doesn't go out.
  const told = sent(permission, { ...typed, down: { dir: '-1', value: '3' } });
  expect(told).toMatchObject({ rate: '0.125', must: '0', down: '-3' });
  const values = toldValues(permission, told);
  // The whole result is compared, `hidden` included, so reading back may neither lose a parameter
  // nor add one.
  expect(sent(permission, values)).toEqual(told);
  // Only `rate` differs, 20 / 100 = 0.2; the rest has to survive the change.
  expect(sent(permission, { ...values, rate: '20' })).toEqual({ ...told, rate: '0.2' });
});

test('a group that is on stays so in a change, also when all that it has is sent without it, too', () => {
  const children = [{ name: 'must', mustSend: true, defaultSendValue: '0' }];
  const permission: AlgoParam[] = [{ name: 'limit', component: 'group', children }];
  // Sends, reads back and sends again, as a change to an existing instruction does.
  const again = (values: Record<string, unknown>) => sent(permission, toldValues(permission, sent(permission, values)));
  // "30" differs from the default "0", which is how `toldValues` sees that the group was on. Taken
  // for off, it would be sent as "0" the second time.
  expect(again({ limit: { disable: true }, must: '30' })).toMatchObject({ must: '30' });
  // Here `must` is sent with its default, so the group reads as off, which is `disable: false`.
  expect(toldValues(permission, sent(permission, {}))).toMatchObject({ limit: { disable: false } });
});

/**
 * 8001 and 8002 share one order and are listed the wrong way round in `all`, so only their numbers
 * can put 8001 first. 5001 has no order.
 */
const catalog: AlgoCatalog = {
  ...{ all: ['8002', '8001', '5001'], granted: [], nameOf: (id) => `A${id}` },
  orders: ['8001', '8002'].map((id) => ({ id, order: 1, isAlgoFee: false })),
};
/**
 * 8001 has no restriction, 8002 is for stock options only, and 5001 is for anything but bonds.
 */
const supports = new Map([
  ['8001', {}],
  ['8002', { onlysupport: ['stockoption_trade'] }],
  ['5001', { nosupport: ['bond_trade'] }],
]);

test('algorithms of one place stand by their numbers; without any there is an empty choice', () => {
  expect(algoCandidates('instr', catalog).map(({ key }) => key)).toEqual(['8001', '8002', '5001']);
  expect(algoCandidates('issueOrders', catalog)).toEqual([{ text: '', val: 0, key: '' }]);
});

// The user hides 8001, yet `ClosePositions` still offers it. `any` ignores both hiding and
// business, and `systemSetting` offers nothing. For stock options 5001 is left out although it
// only rules out bonds.
test.each([
  ['instr', 'instr_trade', ['5001']],
  ['ClosePositions', 'instr_trade', ['8001', '5001']],
  ['instr', 'bond_trade', []],
  ['instr', 'stockoption_trade', ['8002']],
  ['any', 'bond_trade', ['8001', '8002', '5001']],
  ['systemSetting', 'instr_trade', []],
])('a form "%s" for %s offers %j', (tradeType, business, keys) => {
  const form = { tradeType, business, supports, hidden: new Set(['8001']) };
  expect(allowedAlgos(algoCandidates('instr', catalog), form).map(({ key }) => key)).toEqual(keys);
});

test('automatic chases are offered to those in whose windows they go on', () => {
  const isOffered = (...menus: number[]) => {
    const hasMenu = (menuid: number) => menus.includes(menuid);
    // The settings are made anew for each set of menus, because each of their functions keeps its
    // first answer. With the switch on and no splitting of orders, the menus alone decide.
    const settings = customSettings({ isOn: () => true, hasMenu, splitsOrders: () => false });
    return settings.AutoOrder(chaseOptions(hasMenu)).orderForm.isOffered;
  };
  expect([isOffered(PB_MENU.SINGLE_INST), isOffered(PB_MENU.SINGLE_INST, PB_MENU.AUTO_INST)]).toEqual([false, true]);
});
