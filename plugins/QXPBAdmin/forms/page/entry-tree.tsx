import { useState } from 'react';
import { nodesOf } from '../common/check-tree';
import type { TreeEntry } from '../common/tree-entries';
import { AdminTree } from './admin-tree';
import './forms.css';

export interface EntryTreeProps {
  label: string;
  entries: readonly TreeEntry[];
  /** The key of the one that is chosen. */
  value: string;
  disabled?: boolean;
  /** With a field that looks for entries. */
  useSearch?: boolean;
  onPick(key: string): void;
}

/** What a page is about, in a tree beside it. Branches that come later begin as they say, too. */
export function EntryTree({ label, entries, value, disabled = false, useSearch = false, onPick }: EntryTreeProps) {
  /** Those that were folded, or opened, since it began. */
  const [turned, setTurned] = useState<ReadonlySet<string>>(new Set());
  const fold = (key: string) => {
    const next = new Set(turned);
    if (!next.delete(key)) next.add(key);
    setTurned(next);
  };
  const isOpen = ({ key, beginsFolded = false }: TreeEntry) => beginsFolded === turned.has(key);
  return (
    <div className="entry-tree" inert={disabled}>
      <AdminTree
        {...{ label, useSearch }}
        searchTips="搜索"
        treeData={entries}
        expandedKeys={new Set(nodesOf(entries).flatMap((one) => (isOpen(one) ? one.key : [])))}
        onExpand={fold}
        selectedKey={value}
        onSelect={({ key, isFixed }) => (isFixed ? fold(key) : onPick(key))}
      />
    </div>
  );
}
