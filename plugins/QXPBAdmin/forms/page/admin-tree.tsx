/*
 * Draws nested nodes as one flat run of lines, in which a user folds, searches, and either ticks
 * or chooses, by mouse or keyboard. The nodes, the open keys and the search word go through
 * linesOf, and both the drawing and the keys work on the lines that come out. What is ticked or
 * chosen belongs to the caller: a pick is only reported, and shows once new props come back. The
 * search word, the marked line and, without expandedKeys, the open branches are state of the tree
 * itself.
 */
import { classes, Empty, Icon, TextField } from '@ob/ui';
import { type CSSProperties, type KeyboardEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { type Checked, type CheckNode, linesOf, nodesOf, stateOf, type TreeLine } from '../common/check-tree';

export interface AdminTreeProps<N extends CheckNode> {
  label: string;
  treeData: readonly N[];
  /** In pixels; else it takes the room that there is. */
  height?: number;
  /** Which branches are open. Without it the tree keeps that itself, and begins with all of them. */
  expandedKeys?: Checked;
  /**
   * Takes folding over entirely: when it is given, the tree's own set of open branches stays as it
   * is, so it belongs together with expandedKeys.
   */
  onExpand?(key: string): void;
  /** Its nodes are ticked. */
  checkedKeys?: Checked;
  /** Branches show what is ticked below them. */
  isLinked?: boolean;
  onCheck?(node: N): void;
  /** Or one of them is chosen. */
  selectedKey?: string;
  onSelect?(node: N): void;
  /** With a field that looks for nodes. */
  useSearch?: boolean;
  searchTips?: string;
  onSearch?(word: string): void;
  /** Before the title, and at the end of the line. */
  iconOf?(node: N): ReactNode;
  noteOf?(node: N): ReactNode;
}

/**
 * Handing over this empty set isn't the same as leaving checkedKeys out: a set, even an empty one,
 * makes the tree tick nodes instead of choosing them.
 */
const NONE: Checked = new Set();

/** One stop of the Tab key: arrows move and fold, Space and Enter tick or choose. */
export function AdminTree<N extends CheckNode>(props: AdminTreeProps<N>) {
  const { label, treeData, height, checkedKeys, isLinked = false, onCheck, selectedKey, onSelect } = props;
  const { useSearch, searchTips, onSearch, iconOf, noteOf } = props;
  const id = useId();
  // The initializer runs on the first render alone, so it opens the branches that treeData holds
  // by then.
  const [own, setOwn] = useState<Checked>(() => new Set(nodesOf(treeData).map(({ key }) => key)));
  const [word, setWord] = useState('');
  const [marked, setMarked] = useState<string>();
  const list = useRef<HTMLDivElement>(null);
  const expanded = props.expandedKeys ?? own;
  const lines = linesOf(treeData, expanded, word);
  // The mark is kept as a key, not as an index, so it stays with its node when lines above it
  // fold. It is -1 when nothing is marked, or when the marked node is folded away or filtered out.
  const at = lines.findIndex(({ node }) => node.key === marked);

  const fold = (key: string) => {
    if (props.onExpand) return props.onExpand(key);
    const next = new Set(own);
    // delete tells whether the key was there: an open branch is closed by it, and a closed one is
    // added. The copy above matters, since React would take the same set for no change.
    if (!next.delete(key)) next.add(key);
    setOwn(next);
  };
  // A lock holds back ticking only; in a tree where one node is chosen, isLocked isn't looked at.
  const pick = (node: N) => {
    if (checkedKeys) {
      if (!node.isLocked) onCheck?.(node);
    } else onSelect?.(node);
  };
  // Runs after the render, when data-marked already stands on the new line. With "nearest" a line
  // that is in view doesn't scroll.
  useEffect(() => {
    if (marked) list.current?.querySelector('[data-marked]')?.scrollIntoView({ block: 'nearest' });
  }, [marked]);

  function press(event: KeyboardEvent): void {
    const line = lines[at];
    // Keeps the target within the lines: with five of them, going down from index 4 stays at 4.
    // With no lines at all the mark is cleared.
    const go = (to: number) => setMarked(lines[Math.max(0, Math.min(lines.length - 1, to))]?.node.key);
    // While a word is searched for no line counts as open, so ArrowLeft then moves to the parent
    // instead of folding.
    const isOpen = line && !word.trim() && expanded.has(line.node.key) && Boolean(line.node.children?.length);
    const keys: Readonly<Record<string, () => void>> = {
      // With nothing marked, at is -1, so this goes to the first line; ArrowUp has a case of its
      // own that goes to the last.
      ArrowDown: () => go(at + 1),
      ArrowUp: () => go(at < 0 ? lines.length - 1 : at - 1),
      Home: () => go(0),
      End: () => go(lines.length - 1),
      ArrowRight: () => line && (isOpen ? go(at + 1) : line.node.children?.length && fold(line.node.key)),
      ArrowLeft: () => {
        if (!line) return;
        if (isOpen) fold(line.node.key);
        else go(lines.findLastIndex((one, index) => index < at && one.depth < line.depth));
      },
      ' ': () => line && pick(line.node),
      Enter: () => line && pick(line.node),
    };
    const run = event.ctrlKey || event.altKey ? undefined : keys[event.key];
    if (!run) return;
    // Without this the arrows, Space, Home and End would scroll as well. Stopping the event keeps
    // a surrounding handler from acting on the same key.
    event.preventDefault();
    event.stopPropagation();
    run();
  }

  const lineOf = ({ node, depth }: TreeLine<N>) => {
    const state = checkedKeys && stateOf(node, checkedKeys, isLinked);
    const isFolded = !word.trim() && !expanded.has(node.key);
    const note = noteOf?.(node);
    return (
      <div
        key={node.key}
        id={`${id}-${node.key}`}
        role="treeitem"
        tabIndex={-1}
        aria-level={depth + 1}
        aria-disabled={checkedKeys && node.isLocked}
        aria-selected={checkedKeys ? undefined : node.key === selectedKey}
        aria-checked={state && (state === 'part' ? 'mixed' : state === 'on')}
        aria-expanded={node.children?.length ? !isFolded : undefined}
        data-marked={node.key === marked || undefined}
        className={classes(Boolean(note) && 'changed')}
        style={{ '--depth': depth } as CSSProperties}
        onClick={() => {
          // Marks the line too, so that the arrows go on from where the user clicked.
          setMarked(node.key);
          pick(node);
        }}
      >
        <span
          className="fold"
          onClick={(event) => {
            // On a leaf the click goes on to the line and picks it. On a branch it stops here, or
            // folding would also tick or choose the node.
            if (!node.children?.length) return;
            event.stopPropagation();
            fold(node.key);
          }}
        >
          {Boolean(node.children?.length) && <Icon name={isFolded ? 'right' : 'down'} size={12} />}
        </span>
        {state && <span className="box" />}
        {iconOf?.(node)}
        <span className="title">{node.title}</span>
        {note && <span className="mark">{note}</span>}
      </div>
    );
  };
  return (
    <div className="admin-tree" style={height ? { height } : undefined}>
      {useSearch && (
        <TextField
          type="search"
          aria-label={searchTips}
          placeholder={searchTips}
          value={word}
          suffix={<Icon name="search" size={12} />}
          onChange={({ target }) => {
            setWord(target.value);
            onSearch?.(target.value);
          }}
        />
      )}
      <div
        ref={list}
        role="tree"
        aria-label={label}
        tabIndex={0}
        aria-activedescendant={at < 0 ? undefined : `${id}-${marked}`}
        className="lines"
        onKeyDown={press}
      >
        {lines.map(lineOf)}
        {!lines.length && <Empty title={word.trim() ? '没有匹配项' : '暂无数据'} />}
      </div>
    </div>
  );
}

export { NONE as nothingChecked };
