/*
 * Pins down how a tree of options becomes flat lines, how picking a value acts on its whole
 * branch, and how held values that the tree lacks are added to it. In the last test the widened
 * tree goes on to the other two functions.
 */
import { expect, it } from 'vitest';
import { pickBranch, type TreeOption, treeLines, withHeld } from './tree';

const tree: TreeOption[] = [
  {
    value: 'firm',
    label: '公司',
    children: [
      {
        value: 'bonds',
        label: '固收部',
        keys: 'GSB',
        children: [
          { value: 'b1', label: '一组' },
          { value: 'b2', label: '二组' },
        ],
      },
      {
        value: 'stocks',
        label: '权益部',
        children: [
          { value: 's1', label: '一组' },
          { value: 's2', label: '停用', disabled: true },
        ],
      },
    ],
  },
  { value: 'other', label: '外部' },
];
/**
 * Packs a line into one string: 1bonds- is bonds at depth 1, disabled.
 */
const lines = (query?: string) =>
  treeLines(tree, query).map(({ value, depth, disabled }) => `${depth}${value}${disabled ? '-' : ''}`);

it('a search keeps what stands above and below what it finds', () => {
  expect(lines()).toHaveLength(8);
  // The query matches the keys GSB whatever the case. The parent firm is kept for context but
  // can't be picked, while both children stay open to picking.
  expect(lines('gsb')).toEqual(['0firm-', '1bonds', '2b1', '2b2']);
  expect(lines('一组')).toEqual(['0firm-', '1bonds-', '2b1', '1stocks-', '2s1']);
  expect(lines('无')).toEqual([]);
});

it('a branch is ticked with all below it, and only while all of that is', () => {
  const all = pickBranch(tree, ['other'], 'bonds');
  expect(all).toEqual(['bonds', 'b1', 'b2', 'other']);
  // Without b1 the branch isn't whole, so bonds goes too and b2 stays.
  expect(pickBranch(tree, all, 'b1')).toEqual(['b2', 'other']);
  expect(pickBranch(tree, all, 'bonds')).toEqual(['other']);
  // what is disabled is never ticked, and keeps the branch from being whole
  expect(pickBranch(tree, [], 'firm')).toEqual(['bonds', 'b1', 'b2', 's1']);
  // All that can be ticked below firm is held already, so picking it clears the branch, although
  // firm itself wasn't among the values.
  expect(pickBranch(tree, ['bonds', 'b1', 'b2', 's1'], 'firm')).toEqual([]);
});

it('what is held though the tree lacks it is there to be seen, and stays until it is taken away', () => {
  const held = ['b1', 'gone'];
  const shown = withHeld(tree, held);
  expect(treeLines(shown).at(-1)).toMatchObject({ value: 'gone', label: 'gone' });
  expect(pickBranch(shown, held, 'other')).toEqual(['b1', 'other', 'gone']);
  expect(pickBranch(shown, held, 'gone')).toEqual(['b1']);
  // With nothing to add, the very same tree object comes back, not a copy.
  expect(withHeld(tree, ['b1', 'firm'])).toBe(tree);
  // also where nothing is offered
  expect(withHeld([], ['gone'])).toEqual([{ value: 'gone', label: 'gone' }]);
});
