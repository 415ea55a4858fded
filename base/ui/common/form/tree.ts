import { type Findable, isFoundBy } from '../options';

/** A choice with others below it. */
export interface TreeOption<T = string> extends Findable {
  value: T;
  disabled?: boolean;
  children?: readonly TreeOption<T>[];
}

export type TreeLine<T> = TreeOption<T> & { depth: number };

/**
 * The tree line by line. With a query only what it finds, and above that, disabled, where it belongs.
 */
export function treeLines<T>(options: readonly TreeOption<T>[], query = '', depth = 0): TreeLine<T>[] {
  return options.flatMap((option) => {
    const isFound = !query.trim() || isFoundBy(option, query);
    // below what was found everything belongs to it
    const below = treeLines(option.children ?? [], isFound ? '' : query, depth + 1);
    return isFound || below.length ? [{ ...option, depth, disabled: option.disabled || !isFound }, ...below] : [];
  });
}

/** With what is held though the tree lacks it, by its own name: nobody keeps or loses what he doesn't see. */
export function withHeld<T>(options: readonly TreeOption<T>[], held: readonly T[]): readonly TreeOption<T>[] {
  const known = new Set(treeLines(options).map(({ value }) => value));
  const others = held.filter((value) => !known.has(value));
  return others.length ? [...options, ...others.map((value) => ({ value, label: String(value) }))] : options;
}

/** Ticks a branch with all below it, or takes it away when all of that is ticked. Whoever is above follows. */
export function pickBranch<T>(options: readonly TreeOption<T>[], selection: readonly T[], picked: T): T[] {
  const branch = treeLines(options).find(({ value }) => value === picked);
  if (!branch) return [...selection];
  const members = treeLines([branch]).filter((line) => !line.disabled && !line.children?.length);
  const held = new Set(selection);
  const isWhole = members.every(({ value }) => held.has(value));
  for (const { value } of members) {
    if (isWhole) held.delete(value);
    else held.add(value);
  }
  const settle = (option: TreeOption<T>): boolean => {
    if (!option.children?.length) return held.has(option.value);
    const isTicked = option.children.map(settle).every(Boolean);
    if (isTicked) held.add(option.value);
    else held.delete(option.value);
    return isTicked;
  };
  for (const option of options) settle(option);
  return treeLines(options).flatMap(({ value }) => (held.has(value) ? [value] : []));
}
