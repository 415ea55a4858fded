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
