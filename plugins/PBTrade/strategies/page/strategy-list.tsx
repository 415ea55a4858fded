import { numberOf, textOf } from '@ob/trade';
import { Button, classes, Empty } from '@ob/ui';
import { observer } from 'mobx-react-lite';
import type { ReactNode } from 'react';
import type { strategyLists } from './desk';
import './strategies.css';

/** The strategies of the user's organisation. One of them is what the page is about. */
export const StrategyListPanel = observer(function StrategyListPanel(props: {
  list: (typeof strategyLists)['manage'];
  children?: ReactNode;
}) {
  const { list, children } = props;
  const { strategyList, selectSno, note } = list;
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
      <div role="listbox" aria-label="策略列表">
        {strategyList.map((row) => {
          const sno = numberOf(row['strategy_sno']);
          return (
            <button
              key={sno}
              type="button"
              role="option"
              aria-selected={sno === selectSno}
              className={classes('bare', sno === selectSno && 'chosen')}
              onClick={() => list.select(sno)}
            >
              <b>{textOf(row['strategy_name'])}</b>
              <small>
                {sno} · 已运行{numberOf(row['run_times']) || 0}次
              </small>
            </button>
          );
        })}
      </div>
    </section>
  );
});
