// A tree whose nodes are ticked: what a tick means for what stands above and below it. Locked nodes never change.

export interface CheckNode {
  readonly key: string;
  readonly title: string;
  readonly isLocked?: boolean;
  readonly children?: readonly CheckNode[];
}

/** A branch with all below it, from top to bottom. */
export const branchOf = <N extends CheckNode>(node: N): N[] => [
  node,
  ...((node.children ?? []) as readonly N[]).flatMap(branchOf),
];
export const nodesOf = <N extends CheckNode>(tree: readonly N[]): N[] => tree.flatMap(branchOf);

/** Those above a node, the nearest last. */
function pathTo<N extends CheckNode>(tree: readonly N[], key: string): N[] {
  for (const node of tree) {
    if (node.key === key) return [];
    const below = (node.children ?? []) as readonly N[];
    if (nodesOf(below).some((one) => one.key === key)) return [node, ...pathTo(below, key)];
  }
  return [];
}

export type Checked = ReadonlySet<string>;

/** "part" for a branch of which something is missing. Nodes that aren't linked speak for themselves alone. */
export function stateOf(node: CheckNode, checked: Checked, isLinked: boolean): 'on' | 'part' | 'off' {
  if (!isLinked || !node.children?.length) return checked.has(node.key) ? 'on' : 'off';
  const below = branchOf(node).map(({ key }) => checked.has(key));
  return below.every(Boolean) ? 'on' : below.some(Boolean) ? 'part' : 'off';
}

/**
 * Ticks a node, or takes the tick away. What is linked takes all below along, and nothing stands below what is missing. What a
 * search has left out isn't meant: `word` is what is looked for.
 */
export function tick<N extends CheckNode>(
  tree: readonly N[],
  checked: Checked,
  key: string,
  isLinked: boolean,
  word = '',
): Set<string> {
  const node = nodesOf(tree).find((one) => one.key === key);
  const next = new Set(checked);
  if (!node || node.isLocked) return next;
  const meant = meantBy(tree, word);
  const free = isLinked ? branchOf(node).filter(({ isLocked, key: one }) => !isLocked && meant.has(one)) : [node];
  const isAdding = free.some((one) => !checked.has(one.key));
  for (const one of free) {
    if (isAdding) next.add(one.key);
    else next.delete(one.key);
  }
  if (!isLinked) return next;
  const isHolding = (one: N) => branchOf(one).some((below) => below !== one && next.has(below.key));
  // what holds something that the search has left out stays
  if (word) for (const one of free.toReversed()) if (isHolding(one)) next.add(one.key);
  for (const above of pathTo(tree, key).toReversed()) {
    if (above.isLocked) continue;
    if (isHolding(above)) next.add(above.key);
    else next.delete(above.key);
  }
  return next;
}

/** All that can be changed, of what the search has found. What stands above something that is left stays, too. */
export function tickAll(
  tree: readonly CheckNode[],
  checked: Checked,
  isOn: boolean,
  word = '',
  isLinked = true,
): Set<string> {
  const next = new Set(checked);
  const meant = meantBy(tree, word, isLinked);
  for (const node of nodesOf(tree).toReversed()) {
    if (node.isLocked || !meant.has(node.key)) continue;
    const isHolding = word !== '' && branchOf(node).some((below) => below !== node && next.has(below.key));
    if (isOn || isHolding) next.add(node.key);
    else next.delete(node.key);
  }
  return next;
}

/** What a search has found. A linked branch that was found by its own name alone stands for all below it. */
function meantBy(tree: readonly CheckNode[], word: string, isLinked = true): Checked {
  if (!word.trim()) return new Set(nodesOf(tree).map(({ key }) => key));
  const found = new Set(linesOf(tree, new Set(), word).map(({ node }) => node));
  const isAlone = ({ children = [] }: CheckNode) => isLinked && !children.some((one) => found.has(one));
  return new Set([...found].flatMap((node) => (isAlone(node) ? branchOf(node) : [node])).map(({ key }) => key));
}

/** Ticks all that can be changed, or none when all of that is ticked. */
export const toggleAll = (tree: readonly CheckNode[], checked: Checked): Set<string> =>
  tickAll(
    tree,
    checked,
    nodesOf(tree).some(({ key, isLocked }) => !isLocked && !checked.has(key)),
  );

export interface TreeLine<N> {
  readonly node: N;
  readonly depth: number;
}

/** What is seen: all that isn't folded away, or with a word what it finds, and what that stands below. */
export function linesOf<N extends CheckNode>(
  tree: readonly N[],
  expanded: Checked,
  word = '',
  depth = 0,
): TreeLine<N>[] {
  const wanted = word.trim().toLowerCase();
  return tree.flatMap((node) => {
    const children = (node.children ?? []) as readonly N[];
    if (!wanted)
      return [{ node, depth }, ...(expanded.has(node.key) ? linesOf(children, expanded, '', depth + 1) : [])];
    const isFound = node.title.toLowerCase().includes(wanted);
    const below = linesOf(children, expanded, wanted, depth + 1);
    return isFound || below.length ? [{ node, depth }, ...below] : [];
  });
}
