/*
 * Draws what stands in for a grid's rows: a progress sign, an error, or a note that nothing was
 * found. `renderAsyncState` picks one from the state of the load and builds the latter two with
 * `TableEmptyState`.
 */
import type { ReactNode } from 'react';
import { classes } from '../kit/classes';
import { Progress } from '../kit/states';

export interface TableEmptyStateProps {
  innerClass?: string;
  isError?: boolean;
  isNoData?: boolean;
  iconWidth?: number;
  iconHeight?: number;
  children?: ReactNode;
}

const glyphs = {
  error: 'M32 12l22 40H10zM32 28v12M32 45v1',
  none: 'M10 16h44v34H10zM10 27h44M24 27v23',
};

/** What a grid shows instead of rows. */
export function TableEmptyState(props: TableEmptyStateProps) {
  const { innerClass = '', isError, isNoData, iconWidth = 64, iconHeight = 64, children } = props;
  // An error wins over missing data. With neither flag there is no picture, only the children.
  const glyph = isError ? glyphs.error : isNoData ? glyphs.none : undefined;
  return (
    <div className={classes('table-empty-icon-wrapper', innerClass, isError && 'isError')}>
      {glyph && (
        <svg className="table-empty-icon" viewBox="0 0 64 64" width={iconWidth} height={iconHeight} aria-hidden="true">
          <path d={glyph} />
        </svg>
      )}
      {children}
    </div>
  );
}

/** The placeholder while there are no rows to show; nothing when there are. */
export function renderAsyncState(rows: readonly unknown[] | undefined, isLoading: boolean, error?: string): ReactNode {
  // Loading is asked first, then the error, and the rows last, so rows at hand suppress neither.
  // An empty error text counts as no error.
  if (isLoading) {
    return (
      <div className="AsyncState Loader">
        <Progress label="加载中" />
      </div>
    );
  }
  if (error) {
    return (
      <TableEmptyState isError>
        <p>{error}</p>
      </TableEmptyState>
    );
  }
  // Missing rows are treated like an empty list.
  if (rows?.length) return undefined;
  return (
    <TableEmptyState isNoData>
      <p>没有找到匹配的结果</p>
    </TableEmptyState>
  );
}
