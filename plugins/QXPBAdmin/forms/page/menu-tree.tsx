/*
 * Draws a tree with checkboxes below a bar that ticks or clears many nodes at once. The ticked
 * keys belong to the caller: a change is worked out from `checked`, handed to `onChange`, and
 * shows once it comes back as a prop. The search word, the linked mode and the open branches are
 * kept here; word and mode go into each tick, so the bar, the keys and a single click follow the
 * same settings.
 */
import { useShortcuts } from '@ob/renderer';
import { Button, Checkbox } from '@ob/ui';
import { useState } from 'react';
import { type Checked, type CheckNode, nodesOf, tick, tickAll } from '../common/check-tree';
import { AdminTree, type AdminTreeProps } from './admin-tree';

export interface AntdMenuTreeProps<N extends CheckNode>
  extends Pick<AdminTreeProps<N>, 'treeData' | 'height' | 'useSearch' | 'searchTips' | 'iconOf' | 'noteOf'> {
  title: string;
  checked: Checked;
  onChange(checked: Set<string>): void;
  hasOperate?: boolean;
  /** An empty text leaves the control out, and its key. */
  checkAllText?: string;
  checkEmptyText?: string;
  autoCheckChildText?: string;
  autoExpandChildText?: string;
  /** Begins with each node on its own. */
  checkStrictly?: boolean;
  autoExpandChild?: boolean;
  /** Which branches are open at first: all, unless given. */
  openKeys?: Checked;
}

/** Menus to tick, with all that ticks many at once. */
export function AntdMenuTree<N extends CheckNode>(props: AntdMenuTreeProps<N>) {
  // Taken apart in three steps, so that `shown` can be spread onto the tree without the bar's
  // texts and flags.
  const { title, treeData, checked, onChange, hasOperate = true, checkStrictly = false, openKeys, ...tree } = props;
  const { checkAllText = '全选(A)', checkEmptyText = '全撤(D)', autoExpandChild = true, ...look } = tree;
  const { autoCheckChildText = '自动选择下级节点', autoExpandChildText = '选择节点自动展开', ...shown } = look;
  // This prop, like `autoExpandChild` and `openKeys`, only sets the beginning. Later changes of
  // them don't reach the state, and nodes that join `treeData` later aren't added to the open
  // ones.
  const [isLinked, setLinked] = useState(!checkStrictly);
  const [opensChosen, setOpensChosen] = useState(autoExpandChild);
  const [expanded, setExpanded] = useState<Checked>(() => openKeys ?? new Set(nodesOf(treeData).map(({ key }) => key)));
  const [word, setWord] = useState('');
  const checkAll = () => onChange(tickAll(treeData, checked, true, word, isLinked));
  const checkEmpty = () => onChange(tickAll(treeData, checked, false, word, isLinked));
  // The keys hang on the texts alone: with `hasOperate` false the bar is gone, yet they stay
  // bound.
  useShortcuts({ ...(checkAllText && { 'ctrl+a': checkAll }), ...(checkEmptyText && { 'ctrl+d': checkEmpty }) }, true);
  const fold = (key: string) => {
    const next = new Set(expanded);
    // `delete` answers false when the key wasn't in the set, so one call both folds an open branch
    // and tells that a closed one must be added.
    if (!next.delete(key)) next.add(key);
    setExpanded(next);
  };
  return (
    <div className="menu-tree">
      {hasOperate && (
        <div className="bar">
          <b>{title}</b>
          {checkAllText && (
            <Button size="s" onClick={checkAll}>
              {checkAllText}
            </Button>
          )}
          {checkEmptyText && (
            <Button size="s" onClick={checkEmpty}>
              {checkEmptyText}
            </Button>
          )}
          <span className="room" />
          {autoCheckChildText && (
            <Checkbox checked={isLinked} onChange={setLinked}>
              {autoCheckChildText}
            </Checkbox>
          )}
          {autoExpandChildText && (
            <Checkbox checked={opensChosen} onChange={setOpensChosen}>
              {autoExpandChildText}
            </Checkbox>
          )}
        </div>
      )}
      <AdminTree
        {...shown}
        label={title}
        treeData={treeData}
        checkedKeys={checked}
        isLinked={isLinked}
        expandedKeys={expanded}
        onExpand={fold}
        onSearch={setWord}
        onCheck={({ key }) => {
          const next = tick(treeData, checked, key, isLinked, word);
          // Looks in `next`, since `checked` still holds what was ticked before the click.
          // Unticking a node leaves the branches as they are.
          if (opensChosen && next.has(key)) setExpanded(new Set([...expanded, key]));
          onChange(next);
        }}
      />
    </div>
  );
}
