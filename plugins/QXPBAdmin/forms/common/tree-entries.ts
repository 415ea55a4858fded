/** A line of a tree beside a page. */
export interface TreeEntry {
  readonly key: string;
  readonly title: string;
  /** It only holds the others. */
  readonly isFixed?: boolean;
  readonly children?: readonly TreeEntry[];
}

export interface TreeLine extends TreeEntry {
  readonly depth: number;
  readonly isFolded: boolean;
}

/** What is seen of it, from top to bottom. */
export function linesOf(entries: readonly TreeEntry[], folded: ReadonlySet<string>, depth = 0): TreeLine[] {
  return entries.flatMap((entry) => {
    const isFolded = folded.has(entry.key);
    const below = isFolded ? [] : linesOf(entry.children ?? [], folded, depth + 1);
    return [{ ...entry, depth, isFolded }, ...below];
  });
}
