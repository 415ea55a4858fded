/*
 * Draws the footer of a list from two sources: the grid's sums over all loaded, shown and ticked
 * rows, and what the page knows about loading. Being an observer, it redraws when observable
 * values it has read change. Whether an answer has come is taken from `progress.at` where there is
 * progress, else from `page.hasAsked`; until then the row count reads `--`, and `totalsOf` is told
 * so too.
 */
import { observer } from 'mobx-react-lite';
import { formatDate } from '../../core/common/date';
import { formatQty } from '../../core/common/format';
import { LangUtil } from '../../core/common/lang';
import type { TreeGrid } from '../../ui/page/grid/tree-grid';
import { ROWS } from '../common/list-look';
import type { ListPage } from '../common/list-page';
import { totalsOf } from '../common/totals';

interface SummaryBarProps {
  grid: TreeGrid;
  page: ListPage;
}

/** What the rows of a list come to. It follows the grid's own sums, which are corrected by what changed. */
export const SummaryBar = observer(function SummaryBar({ grid, page }: SummaryBarProps) {
  const { list, total: known, progress } = page;
  const { all, shown, ticked } = grid.sums;
  // The list's flag chooses, not whether anything is ticked: with the flag set and no ticks, the
  // totals don't fall back to the shown rows.
  const summed = list.areTotalsTicked ? ticked : shown;
  // A missing row count is taken as 0. The filtered count appears only where it differs from the
  // loaded one, say 30 of 200.
  const [count, total] = [shown[ROWS] ?? 0, all[ROWS] ?? 0];
  // no answer is another one than none and 0.00
  const isKnown = progress ? progress.at !== undefined : page.hasAsked;
  // With 200 rows loaded and 500 known, this is true and the totals are marked as covering the
  // loaded part.
  const isPart = progress?.hasMore || (known !== undefined && known > total);
  return (
    <footer className="list-summary tm-sums" aria-label="汇总信息">
      {list.counts ? (
        <span>
          {list.counts(all).map(([key, value]) => (
            <span key={key} className="count">
              {LangUtil.Lang(key)}【<b>{formatQty(value)}</b>】;
            </span>
          ))}
        </span>
      ) : (
        <span>
          {progress?.hasMore ? '已载入' : '共'} <b>{isKnown ? formatQty(total) : '--'}</b> 条
          {progress?.hasMore && '，向下滚动载入更多'}
        </span>
      )}
      {known !== undefined && known > total && (
        <span>
          已载入 <b>{formatQty(total)}</b> / <b>{formatQty(known)}</b> 条
        </span>
      )}
      {count !== total && (
        <span>
          筛选出 <b>{formatQty(count)}</b> 条
        </span>
      )}
      {grid.props.checkable && (
        <span>
          已选 <b>{formatQty(ticked[ROWS] ?? 0)}</b>
        </span>
      )}
      {isPart && list.totals && <span>已载入部分：</span>}
      {totalsOf(list, summed, isKnown).map(({ label, sum, text, colour, tip }) => (
        <span key={sum} title={tip}>
          {label} <b className={colour}>{text}</b>
        </span>
      ))}
      {progress?.at !== undefined && (
        // nobody draws it anew when the next day begins
        <span className="list-told">{formatDate('MM-dd hh:mm:ss', new Date(progress.at))} 更新</span>
      )}
    </footer>
  );
});
