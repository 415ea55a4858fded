import { classes, Icon } from '@ob/ui';
import { type KeyboardEvent, useState } from 'react';
import { linesOf, type TreeEntry } from '../common/tree-entries';
import './forms.css';

export interface EntryTreeProps {
  label: string;
  entries: readonly TreeEntry[];
  /** The key of the one that is chosen. */
  value: string;
  disabled?: boolean;
  onPick(key: string): void;
}

/** What a page is about, in a tree beside it. Arrows go up and down, fold and open. */
export function EntryTree({ label, entries, value, disabled = false, onPick }: EntryTreeProps) {
  const [turned, setTurned] = useState<ReadonlySet<string>>(new Set());
  const lines = linesOf(entries, turned);
  const first = lines.find(({ key }) => key === value) ?? lines.find(({ isFixed }) => !isFixed);
  const fold = (key: string, isFolded: boolean) => {
    const line = lines.find((one) => one.key === key);
    if (line?.isFolded === isFolded) return;
    const next = new Set(turned);
    if (!next.delete(key)) next.add(key);
    setTurned(next);
  };
  function press(event: KeyboardEvent<HTMLElement>): void {
    const items = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=treeitem]')];
    const at = items.indexOf(document.activeElement as HTMLElement);
    const line = lines[at];
    if (!line) return;
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
    if (step) items[at + step]?.focus();
    else if (event.key === 'ArrowLeft') fold(line.key, true);
    else if (event.key === 'ArrowRight') fold(line.key, false);
    else return;
    event.preventDefault();
  }
  return (
    <ul role="tree" aria-label={label} className="entry-tree" onKeyDown={press}>
      {lines.map(({ key, title, depth, isFixed, isFolded, children = [] }) => (
        <li key={key} role="none" style={{ paddingLeft: 4 + depth * 18 }}>
          {children.length > 0 ? (
            <button
              type="button"
              tabIndex={-1}
              className={classes('bare twist', isFolded && 'folded')}
              aria-label={isFolded ? `展开${title}` : `收起${title}`}
              onClick={() => fold(key, !isFolded)}
            >
              <Icon name="down" size={12} />
            </button>
          ) : (
            <span className="twist" />
          )}
          <button
            type="button"
            role="treeitem"
            className="bare branch"
            aria-level={depth + 1}
            aria-expanded={children.length ? !isFolded : undefined}
            aria-selected={key === value}
            tabIndex={key === first?.key ? 0 : -1}
            disabled={disabled}
            title={title}
            onClick={() => (isFixed ? fold(key, !isFolded) : onPick(key))}
          >
            {title}
          </button>
        </li>
      ))}
    </ul>
  );
}
