/** A line of a tree beside a page. */
export interface TreeEntry {
  readonly key: string;
  readonly title: string;
  /** It only holds the others. */
  readonly isFixed?: boolean;
  /** What is below it is seen once it has been opened. */
  readonly beginsFolded?: boolean;
  readonly children?: readonly TreeEntry[];
}

export interface TreeLine extends TreeEntry {
  readonly depth: number;
  readonly isFolded: boolean;
}

/** What is seen of it, from top to bottom. `turned` are those that were folded, or opened, since it began. */
export function linesOf(entries: readonly TreeEntry[], turned: ReadonlySet<string>, depth = 0): TreeLine[] {
  return entries.flatMap((entry) => {
    const isFolded = Boolean(entry.beginsFolded) !== turned.has(entry.key);
    const below = isFolded ? [] : linesOf(entry.children ?? [], turned, depth + 1);
    return [{ ...entry, depth, isFolded }, ...below];
  });
}
