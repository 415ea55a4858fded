/*
 * Turns the flat rows of the dictionary into a tree of three levels, and reads that tree again.
 * `leavesOf` collects its types, and `prunedTree` keeps the ticked ones with their branches. Both
 * know a type by its lack of `children`, so a branch needs the array even while it is empty.
 */
import { isRecord, type TradeRow, textOf } from '../../core/common/trade/row';

/** A kind of events, with those below it: category, business, type. */
export interface EventTypeNode {
  readonly value: string;
  readonly label: string;
  readonly event_type: string;
  readonly className?: string;
  readonly is_remind?: string;
  readonly children?: EventTypeNode[];
}

/**
 * Found by the title of a category, not by its code. Any other title gets no class.
 */
const classes: Readonly<Record<string, string>> = {
  债券: 'tree-node-bond',
  基金: 'tree-node-fund',
  股票: 'tree-node-stock',
  自定义事件: 'tree-node-custom',
  非交易事件: 'tree-node-nonTrade',
};

/** From the firm's dictionary, in its order. */
export function buildEventTypeTree(dictionary: readonly TradeRow[]): EventTypeNode[] {
  const roots: EventTypeNode[] = [];
  for (const row of dictionary) {
    const { category, subbusitype, subeventtype, is_remind } = row;
    const titles = isRecord(row['translate']) ? row['translate'] : {};
    const top = `category${textOf(category)}`;
    // Finds or adds a node in one list. The first row with a value sets its label, and a repeated
    // row adds nothing.
    const node = (list: EventTypeNode[], value: string, code: unknown, title: unknown, more: object): EventTypeNode => {
      const known = list.find((one) => one.value === value);
      if (known) return known;
      const made: EventTypeNode = { value, label: textOf(title), event_type: textOf(code), ...more };
      list.push(made);
      return made;
    };
    const className = classes[textOf(titles['category'])];
    const first = node(roots, top, category, titles['category'], { children: [], ...(className && { className }) });
    const second = node(
      first.children!,
      `${top}_subbusitype${textOf(subbusitype)}`,
      subbusitype,
      titles['subbusitype'],
      {
        children: [],
      },
    );
    // The business is left out of this value: category 1 and type 1101 give
    // `category1_subeventtype1101`.
    node(second.children!, `${top}_subeventtype${textOf(subeventtype)}`, subeventtype, titles['subeventtype'], {
      is_remind: textOf(is_remind),
    });
  }
  return roots;
}

export const leavesOf = (nodes: readonly EventTypeNode[]): EventTypeNode[] =>
  nodes.flatMap((node) => (node.children ? leavesOf(node.children) : [node]));

/** What is ticked, and what stands above that. */
export function prunedTree(nodes: readonly EventTypeNode[], ticked: ReadonlySet<string>): EventTypeNode[] {
  return nodes.flatMap((node) => {
    // Only ticked types count; a branch's own value in `ticked` has no effect.
    if (!node.children) return ticked.has(node.value) ? [node] : [];
    const children = prunedTree(node.children, ticked);
    // A branch with nothing left goes too. The others are copied, so the given tree stays as it
    // was.
    return children.length ? [{ ...node, children }] : [];
  });
}
