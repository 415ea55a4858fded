/*
 * Draws the strategies of a given list as a listbox and writes the choice back to that list by
 * mouse or arrow keys. It keeps no state itself, so pages that pass the same list share one
 * choice. Faults of the last query appear above the rows, which stay as they were.
 */
import { numberOf, textOf } from '@ob/trade';
import { Button, classes, Empty } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { KeyboardEvent, ReactNode } from 'react';
import type { strategyLists } from './desk';
import './strategies.css';

interface StrategyListPanelProps {
  list: (typeof strategyLists)['manage'];
  /** All of them can be chosen together. */
  hasAll?: boolean;
  /**
   * Extra tools, placed before the refresh button.
   */
  children?: ReactNode;
}

/** The strategies of the user's organisation. One of them is what the page is about. */
export const StrategyListPanel = observer(function StrategyListPanel(props: StrategyListPanelProps) {
  const { list, hasAll, children } = props;
  const { strategyList, selectSno, note } = list;
  const rows = strategyList.map((row) => ({
    sno: numberOf(row['strategy_sno']),
    name: textOf(row['strategy_name']),
    more: `${textOf(row['strategy_sno'])} · 已运行${numberOf(row['run_times']) || 0}次`,
  }));
  // Uses the number 0, which the list takes as all strategies.
  const all = { sno: 0, name: '全部策略', more: `${rows.length}个策略` };
  // With a single strategy the entry for all would mean the same, so it is left out.
  const shown = hasAll && rows.length > 1 ? [all, ...rows] : rows;
  function press(event: KeyboardEvent<HTMLElement>): void {
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // Other keys have no step, and neighbours beyond either end are undefined, so the choice
    // doesn't wrap around. With nothing chosen the index is -1: down leads to the first row, up to
    // none.
    const next = step && shown[shown.findIndex(({ sno }) => sno === selectSno) + step];
    if (!next) return;
    // Only for a move that happens, so that the page doesn't scroll with it; other keys keep their
    // usual effect.
    event.preventDefault();
    list.select(next.sno);
    // Focus has to follow the choice, because only the chosen row can be reached with Tab.
    event.currentTarget.querySelector<HTMLElement>(`[data-strategy="${next.sno}"]`)?.focus();
  }
  return (
    <section className="strategy-list">
      <h3>
        策略列表 <small>{strategyList.length}</small>
        <span className="tools">
          {children}
          <Button size="s" kind="quiet" onClick={() => void list.queryStategyList()}>
            刷新
          </Button>
        </span>
      </h3>
      {note && <p className="fault">{note}</p>}
      {!strategyList.length && !note && <Empty title="没有策略" />}
      <div role="listbox" aria-label="策略列表" onKeyDown={press}>
        {shown.map(({ sno, name, more }) => (
          <button
            key={sno}
            type="button"
            role="option"
            data-strategy={sno}
            aria-selected={sno === selectSno}
            tabIndex={sno === selectSno ? 0 : -1}
            className={classes('bare', sno === selectSno && 'chosen')}
            onClick={() => list.select(sno)}
          >
            <b>{name}</b>
            <small>{more}</small>
          </button>
        ))}
      </div>
    </section>
  );
});
