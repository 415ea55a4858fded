import { type TradeRow, textOf } from '@ob/trade';
import { type Checked, type CheckNode, nodesOf } from '../../forms/common/check-tree';

// The menus of a terminal with the rights that a user or a role has on them.

export type RightStatus = 'warning' | 'danger' | 'success';

export interface MenuNode extends CheckNode {
  readonly menuid: number;
  readonly status: RightStatus;
  readonly rightstatus: string;
  readonly isGroup: boolean;
  readonly children: readonly MenuNode[];
}

/** It comes from one of the user's roles, or whoever asks may not grant it. */
export const isRightUnavailable = ({ grantstatus, rightstatus }: TradeRow): boolean =>
  grantstatus === '0' || rightstatus === '2';

/** By the colour of its icon. */
export const rightStatusOf = ({ grantstatus, rightstatus }: TradeRow): RightStatus =>
  rightstatus === '2' ? 'warning' : grantstatus === '0' ? 'danger' : 'success';

/** Rows come in the order of the tree, and `menupos` has a character for each level. */
export function menuTreeOf(rows: readonly TradeRow[]): MenuNode[] {
  const depthOf = (at: number) => textOf(rows[at]?.['menupos']).length;
  function below(at: number): MenuNode[] {
    const depth = depthOf(at);
    const children: MenuNode[] = [];
    for (let next = at + 1; depthOf(next) > depth; next++) {
      if (depthOf(next) === depth + 1) children.push(nodeOf(next));
    }
    return children;
  }
  function nodeOf(at: number): MenuNode {
    const row = rows[at]!;
    return {
      ...{ key: textOf(row['menuid']), menuid: Number(row['menuid']), title: textOf(row['menucaption']) },
      ...{ isLocked: isRightUnavailable(row), status: rightStatusOf(row), rightstatus: textOf(row['rightstatus']) },
      ...{ isGroup: textOf(row['menutype']) === '0', children: below(at) },
    };
  }
  return rows.flatMap((row, at) => (depthOf(at) === 1 && textOf(row['menutype']) === '0' ? nodeOf(at) : []));
}

export const heldMenus = (tree: readonly MenuNode[]): Set<string> =>
  new Set(nodesOf(tree).flatMap(({ key, rightstatus }) => (['1', '2'].includes(rightstatus) ? key : [])));

export interface MenuChange {
  readonly menuid: number;
  readonly title: string;
  readonly action: 'A' | 'D';
}

/** What is ticked when these changes are still wanted. All else stays as the firm has it: a colleague may have changed it. */
export function withChanges(tree: readonly MenuNode[], changes: readonly MenuChange[]): Checked {
  const checked = heldMenus(tree);
  for (const { menuid, action } of changes) {
    if (action === 'A') checked.add(String(menuid));
    else checked.delete(String(menuid));
  }
  return checked;
}

/** What has to be told to the firm, and nothing besides. What goes away goes before what it stands below. */
export function menuChanges(tree: readonly MenuNode[], checked: Checked): MenuChange[] {
  const held = heldMenus(tree);
  const changed = nodesOf(tree).filter(({ key, isLocked }) => !isLocked && held.has(key) !== checked.has(key));
  const told = (action: 'A' | 'D') =>
    changed.flatMap(({ key, menuid, title }) =>
      checked.has(key) === (action === 'A') ? { menuid, title, action } : [],
    );
  return [...told('D').toReversed(), ...told('A')];
}
