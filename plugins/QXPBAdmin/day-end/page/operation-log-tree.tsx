/*
 * Draws log nodes as a tree of nested lists that fold, with an optional filter to errors and an
 * optional way to clear. The nodes belong to the caller; the component keeps only the filter and
 * what its user has folded or opened. Each render narrows the nodes through shownNodes, and draw
 * then walks them recursively, leaving out the children of closed ones. The scroll to the end is
 * set off by a new list, so lines pushed into the same array would not cause it.
 */
import { firmClock } from '@ob/renderer';
import { Button, CheckBox, classes, Empty, Icon, Menu } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import { type MouseEvent, type ReactNode, useEffect, useRef, useState } from 'react';
import { type IconType, type LogTreeNode, shownNodes } from '../common/log-tree';
import './day-end.css';

export interface LogListPanelProps {
  logInfoTreeList: readonly LogTreeNode[];
  showHeader?: boolean;
  headerText?: string;
  /** Empties the list. Without it that isn't offered. */
  onClear?: () => void;
  /** What it tells of still goes on. */
  isUpdating?: boolean;
}

export interface OperationLogTreeProps extends LogListPanelProps {
  /** Offers to see only what went wrong. */
  showOnlyShowErr?: boolean;
}

/**
 * The satisfies clause makes an IconType without a sign a compile error, yet keeps the literal
 * icon names.
 */
const signs = { success: 'success', yellow: 'warning', red: 'error' } as const satisfies Record<IconType, string>;
/** So long new lines have to be drawn before the list goes to its end. */
const DRAWN = 100;

/** A task is folded when it went well, unless its user wants to read it. */
function isOpenAtFirst({ iconType, children }: LogTreeNode, depth: number): boolean {
  // Top nodes start open. Deeper down, a success node whose last child has a key ending in '-done'
  // starts folded; one still without such a child stays open, so its lines can be followed.
  return depth === 0 || iconType !== 'success' || !children.at(-1)?.key.endsWith('-done');
}

/** What happened, the newest line in sight. */
export const OperationLogTree = observer(function OperationLogTree(props: OperationLogTreeProps) {
  const { logInfoTreeList, showHeader, headerText = '操作日志', showOnlyShowErr, onClear, isUpdating = false } = props;
  const [isOnlyErrors, setOnlyErrors] = useState(false);
  // Holds only nodes that were pressed. The rest follow the default at each render, so a task can
  // fold by itself once its '-done' line arrives.
  const [folded, setFolded] = useState<ReadonlyMap<string, boolean>>(new Map());
  const body = useRef<HTMLDivElement>(null);
  const shown = shownNodes(logInfoTreeList, isOnlyErrors);
  // The button and the context menu share this condition, so neither offers to clear while lines
  // are still coming in.
  const canClear = Boolean(onClear) && !isUpdating && logInfoTreeList.length > 0;

  // biome-ignore lint/correctness/useExhaustiveDependencies: each change has a new list
  useEffect(() => {
    // A list that arrives before the wait is over disposes the timer, so a burst of lines ends in
    // one scroll. The extra 40 aims past the end, which the browser limits to the last possible
    // position.
    const scrolling = firmClock.after(DRAWN, () => body.current?.scrollTo({ top: body.current.scrollHeight + 40 }));
    return () => scrolling.dispose();
  }, [logInfoTreeList]);

  // Depth sets the indent: 10 pixels at the top, 29 one level down, 48 at the next.
  const draw = (nodes: readonly LogTreeNode[], depth: number): ReactNode =>
    nodes.map((node) => {
      // A press is stored as true or false and must win in both cases, hence ?? and not ||. With
      // the error filter on, nodes not yet pressed are open.
      const isOpen = folded.get(node.key) ?? (isOnlyErrors || isOpenAtFirst(node, depth));
      const hasMore = node.children.length > 0;
      return (
        <li
          key={node.key}
          role="treeitem"
          aria-expanded={hasMore ? isOpen : undefined}
          className={classes(`depth-${depth}`, node.iconType)}
        >
          <button
            type="button"
            className="bare line"
            disabled={!hasMore}
            style={{ paddingLeft: 10 + depth * 19 }}
            onClick={() => setFolded(new Map(folded).set(node.key, !isOpen))}
          >
            <i className={classes('fold', hasMore && (isOpen ? 'open' : 'closed'))} />
            <Icon name={signs[node.iconType]} size={14} />
            <span>{node.title}</span>
          </button>
          {hasMore && isOpen && <ul>{draw(node.children, depth + 1)}</ul>}
        </li>
      );
    });

  function offerToClear(event: MouseEvent): void {
    if (canClear) Menu.show(event, { options: [{ title: '清空日志' }] }, () => onClear?.());
  }
  // With no nodes to draw, the body stays blank during an update. Otherwise the text tells a log
  // without errors from one that has no lines at all.
  return (
    <section className="admin-panel operation-log">
      {showHeader && (
        <header>
          <b>{headerText}</b>
          {showOnlyShowErr && (
            <CheckBox checked={isOnlyErrors} onChange={setOnlyErrors}>
              仅显示异常日志
            </CheckBox>
          )}
          <span className="room" />
          {isUpdating && (
            <span className="updating">
              <span className="tm-spinner" />
              更新中...
            </span>
          )}
          {onClear && (
            <Button size="s" disabled={!canClear} onClick={onClear}>
              清空日志
            </Button>
          )}
        </header>
      )}
      <div ref={body} className="lines" onContextMenu={offerToClear}>
        {shown.length ? (
          <ul role="tree" aria-label={headerText}>
            {draw(shown, 0)}
          </ul>
        ) : (
          !isUpdating && <Empty title={logInfoTreeList.length ? '没有异常日志' : '尚无日志'} />
        )}
      </div>
    </section>
  );
});

/**
 * Its props leave out showOnlyShowErr, so the error filter isn't part of what it offers.
 */
export const LogListPanel = (props: LogListPanelProps) => <OperationLogTree {...props} />;
