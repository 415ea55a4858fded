import { expect, test } from 'vitest';
import { nodesOf, stateOf, tick, tickAll, toggleAll } from '../../forms/common/check-tree';
import { heldMenus, menuChanges, menuTreeOf, rightStatusOf, withChanges } from './menu-rights';
import { choiceText, fundRightData, productRightsOf, setChoice, setFlag } from './product-rights';
import { parentOptions, roleChanges } from './roles';

const row = (menuid: number, menupos: string, rightstatus = '0', grantstatus = '1', menutype = '0') => ({
  ...{ menuid, menupos, rightstatus, grantstatus, menutype, menucaption: `m${menuid}` },
});
const rows = [
  row(1, 'a', '1'),
  row(2, 'aa', '1'),
  row(3, 'aaa', '1', '1', '2'),
  row(4, 'aab', '0', '1', '2'),
  row(5, 'ab', '2', '0', '2'),
  row(6, 'ac', '0', '0', '2'),
  row(7, 'b', '0', '1', '2'),
  row(8, 'c', '0'),
];
const tree = menuTreeOf(rows);
const changesAfter = (checked: ReadonlySet<string>) =>
  menuChanges(tree, checked).map(({ menuid, action }) => `${action}${menuid}`);

test('menus stand below each other by their positions, and top ones without a group are left out', () => {
  expect(nodesOf(tree).map(({ menuid }) => menuid)).toEqual([1, 2, 3, 4, 5, 6, 8]);
  expect(tree[0]!.children.map(({ menuid }) => menuid)).toEqual([2, 5, 6]);
});

test.each([
  ['0', '2', 'warning'],
  ['0', '1', 'danger'],
  ['1', '2', 'warning'],
  ['1', '1', 'success'],
  [undefined, undefined, 'success'],
  [0, 2, 'success'],
])('grant %s and right %s are %s', (grantstatus, rightstatus, status) => {
  expect(rightStatusOf({ grantstatus, rightstatus })).toBe(status);
});

test('only what may be changed is ticked, and only differences are told', () => {
  const held = heldMenus(tree);
  expect(changesAfter(held)).toEqual([]);
  expect([1, 2, 3].map((id) => stateOf(nodesOf(tree).find((one) => one.menuid === id)!, held, true))).toEqual([
    ...['part', 'part', 'on'],
  ]);
  expect(changesAfter(tick(tree, held, '5', true))).toEqual([]);
  expect(changesAfter(tickAll(tree, held, true))).toEqual(['A4', 'A8']);
  // the last one below goes first, and what held nothing else goes with it; the role's menu keeps what is above it
  expect(changesAfter(tick(tree, held, '3', true))).toEqual(['D3', 'D2']);
  expect(changesAfter(tick(tree, held, '3', false))).toEqual(['D3']);
  expect(changesAfter(tick(tree, new Set(['5']), '4', true))).toEqual(['D3', 'A4']);
  expect(changesAfter(toggleAll(tree, tickAll(tree, held, true)))).toEqual(['D3', 'D2', 'D1']);
});

test('of menus that a search has left out none is given or taken away', () => {
  const held = heldMenus(tree);
  const all = tickAll(tree, held, true, 'm4');
  expect(changesAfter(all)).toEqual(['A4']);
  expect(changesAfter(tickAll(tree, all, false, 'm4'))).toEqual([]);
  expect(changesAfter(tickAll(tree, all, false, 'm3'))).toEqual(['D3', 'A4']);
  expect(changesAfter(tick(tree, held, '1', true, 'm4'))).toEqual(['A4']);
  expect(['2', '1'].map((key) => changesAfter(tick(tree, all, key, true, 'm4')))).toEqual([[], []]);
  // a branch that was looked for itself is given and taken away with all below it
  const whole = tick(tree, held, '2', true, 'm2');
  expect([whole, tick(tree, whole, '2', true, 'm2')].map(changesAfter)).toEqual([['A4'], ['D3', 'D2']]);
  expect([true, false].map((isOn) => changesAfter(tickAll(tree, held, isOn, 'm2')))).toEqual([['A4'], ['D3', 'D2']]);
});

test('what was refused stays wanted, and what a colleague has granted meanwhile stays granted', () => {
  const refused = menuChanges(tree, tick(tree, tick(tree, heldMenus(tree), '3', false), '8', false));
  const now = menuTreeOf(rows.map((one) => (one.menuid === 4 ? { ...one, rightstatus: '1' } : one)));
  expect(menuChanges(now, withChanges(now, refused)).map(({ menuid, action }) => `${action}${menuid}`)).toEqual([
    ...['D3', 'A8'],
  ]);
});

const line = (layer: string, projectid: number, combid: number) => ({ fundid: 5, layer, projectid, combid });
const product = [line('2', 12, 121), line('1', 12, 0), line('0', 0, 0), line('1', 11, 0), line('2', 11, 111)];
const lines = productRightsOf(
  product,
  [{ fundid: '5', projectid: '11', combid: '0', queryright: '1', operright: '1', traderight: '@' }],
  '7',
  { nameOf: (layer, id) => `${layer}:${id}` },
);
const saidOf = (changed: typeof lines) =>
  fundRightData(changed, lines).rows.map((values) =>
    [values[3], values[4], values[5], values[6], values[10], values[12]].join(' '),
  );

test('products have their accounts and schemes below them, in whatever order they came', () => {
  expect(lines.map(({ key, fundname }) => `${key} ${fundname}`)).toEqual([
    ...['0 0:5', '0-0 1:11', '0-0-0 2:111', '0-1 1:12', '0-1-0 2:121'],
  ]);
});

test('what is given below is given above, what is taken above is taken below, and the firm hears of changes alone', () => {
  expect(saidOf(lines)).toEqual([]);
  expect(saidOf(setFlag(lines, '0-1-0', 'operflag', '1'))).toEqual([...['0 0 1 1  A', '12 0 1 1  A', '12 121 1 1  A']]);
  expect(saidOf(setFlag(lines, '0', 'qryflag', '1'))).toEqual(['0 0 1 0  A']);
  expect(saidOf(setFlag(lines, '0', 'qryflag', '0'))).toEqual(['11 0 0 0 @ D']);
  expect(saidOf(setChoice(lines, '0-0', 'traderight', '1,2'))).toEqual(['11 0 1 1 1,2 U']);
  const options = [{ value: '1' }, { value: '2' }];
  expect([choiceText(['1', '2'], options), choiceText(['1'], options, '2,9')]).toEqual(['@', '1,9']);
});

test('a role stands below none of those that stand below it', () => {
  const roles = [
    ...[1, 2, 3, 4].map((roleid) => ({ roleid, orgid: '1001', rolename: 'r', parentroleid: roleid - 1 })),
    { roleid: 9, orgid: '1002', rolename: 'r', parentroleid: 0 },
  ];
  expect(parentOptions(roles, '1001', '2').map(({ value }) => value)).toEqual(['1']);
  expect(parentOptions(roles, '1001', '')).toHaveLength(4);
  expect(roleChanges(['1', '2'], ['2', '3'])).toEqual([
    { roleid: '1', action: 'D' },
    { roleid: '3', action: 'A' },
  ]);
});
