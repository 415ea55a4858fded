/*
 * Draws a list of work as one grid, with helpers that turn state codes and percentages into
 * coloured text and progress bars. WorkGrid hands the raw rows to PagedGrid along with the
 * caller's viewOf, which makes the row that is displayed. When a unit is given, a footer follows,
 * counted from the same raw rows, so it works on codes and not on displayed text.
 */
import { type GridColumn, type TradeRow, textOf, WORK_STATE } from '@ob/trade';
import { type GridDescriptor, ProgressBar, type TreeGridProps } from '@ob/ui';
import type { ReactNode } from 'react';
import { PagedGrid } from '../../forms/page/paged-grid';
import { dictionaries } from '../../page/admin-host';
import { countStates } from '../common/progress-rows';
import './day-end.css';

// Lists of work with how far each piece is.

const { done, running, failed } = WORK_STATE;
const looks: Readonly<Record<string, string>> = { [done]: 'is-done', [running]: 'is-running', 4: 'is-running' };

/**
 * A code that the dictionary has no name for is shown as it is rather than as a blank.
 */
export const ofDictionary = (dictitem: string, value: unknown): string =>
  dictionaries.getDictSubItemName(dictitem, value) || textOf(value);

/**
 * The table of looks goes first. A code that it lacks is failed from the number of `failed`
 * upwards and waiting below that; text that is no number compares as NaN and so counts as waiting.
 */
export const stateText = (state: unknown): ReactNode => (
  <span className={looks[textOf(state)] ?? (Number(state) >= Number(failed) ? 'is-failed' : 'is-waiting')}>
    {ofDictionary('70030', state)}
  </span>
);

/** Only what runs is bright. */
export function progressOf({ state, percent }: TradeRow): ReactNode {
  // Failure wins over the percentage: state 5 at 100 percent gives 'failed', not 'over'.
  const isFailed = ['3', '5', '6', '7'].includes(textOf(state));
  const type = isFailed ? 'failed' : Number(percent) === 100 ? 'over' : 'green';
  // A percentage that is missing or no number becomes 0, an empty bar.
  return <ProgressBar type={type} progress={Number(percent) || 0} label="完成进度" />;
}

export interface WorkGridProps {
  keyId: string;
  headers: readonly GridColumn[];
  rows: readonly TradeRow[];
  viewOf(row: TradeRow): TradeRow;
  isLoading?: boolean;
  stale?: ReactNode;
  ticks?: object | undefined;
  isDisabledCheck?: GridDescriptor['isDisabledCheck'];
  /** The row to look at. */
  currentKid?: string;
  /** What its rows are counted in, below them. */
  unit?: string;
  /** The state of one that is under way. */
  running?: string;
  /**
   * Spread last onto the grid, so a setting given here wins over those derived from ticks, unit
   * and currentKid.
   */
  gridProps?: Partial<Omit<TreeGridProps, 'data' | 'headers' | 'name'>>;
  emptyTip?: string;
}

const PAGE = 10_000;

/** All rows on one page. */
export function WorkGrid(props: WorkGridProps) {
  const {
    keyId,
    headers,
    rows,
    viewOf,
    isLoading = false,
    stale,
    ticks,
    isDisabledCheck,
    gridProps,
    emptyTip,
    unit,
    running,
    currentKid,
  } = props;
  // Passing ticks at all is what makes rows checkable; without them nothing is spread.
  const map = ticks && { map: { selected: ticks } as NonNullable<TreeGridProps['map']>, checkable: true };
  return (
    <>
      <PagedGrid
        {...{ keyId, headers, data: rows, isLoading, stale }}
        {...(emptyTip !== undefined && { emptyTip })}
        autoHidePagination
        currentPageSize={PAGE}
        gridProps={{
          ...map,
          ...(unit && { paginationVisible: false }),
          ...(currentKid && { selectKid: currentKid }),
          ...gridProps,
        }}
        gridConfig={{
          dataForRow: viewOf,
          ...(isDisabledCheck && { isDisabledCheck }),
          // a row's view says how it looks
          cssClassForRow: ({ row }) => textOf(row['look']),
        }}
      />
      {unit && <WorkCounts {...{ rows, unit, running }} />}
    </>
  );
}

/** How many there are of each. */
function WorkCounts({ rows, unit, running }: { rows: readonly TradeRow[]; unit: string; running: string | undefined }) {
  const counts = countStates(rows, running);
  return (
    <footer className="counts">
      <span>
        共 <b>{counts.total}</b> {unit}
      </span>
      <span>
        成功 <b className="is-done">{counts.done}</b>
      </span>
      <span>
        失败 <b className="is-failed">{counts.failed}</b>
      </span>
      <span>
        处理中 <b className="is-running">{counts.running}</b>
      </span>
      <span>
        等待 <b>{counts.waiting}</b>
      </span>
    </footer>
  );
}
