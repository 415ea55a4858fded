/*
 * Puts a link button on the page that opens a floating grid of records and closes it again. The
 * clicked button element is itself the state: null means closed, and anything else is both the
 * sign that the grid is open and the place it hangs on.
 */
import type { GridColumn, TradeRow } from '@ob/trade';
import { Button, classes, Floating, Icon } from '@ob/ui';
import { useState } from 'react';
import { PagedGrid } from './paged-grid';
import './forms.css';

export interface PackUpTableProps {
  headers: readonly GridColumn[];
  dataList: readonly TradeRow[];
  /** What the rows say in words. */
  viewOf?(row: TradeRow): TradeRow;
  className?: string;
}

/** Which records something is about, below the button that shows and hides them. */
export function PackUpTable({ headers, dataList, viewOf = (row) => row, className }: PackUpTableProps) {
  const [anchor, setAnchor] = useState<Element | null>(null);
  const dataForRow = (row: TradeRow) => {
    const shown = viewOf(row);
    // Fills the gaps of the listed columns only; other fields of the row pass through. The test is
    // for falsy values, so '' and the number 0 both become '-', while the text '0' stays.
    return { ...shown, ...Object.fromEntries(headers.map(({ title }) => [title, shown[title] || '-'])) };
  };
  return (
    <>
      <Button
        kind="link"
        aria-expanded={anchor !== null}
        onClick={({ currentTarget }) => setAnchor(anchor ? null : currentTarget)}
      >
        {anchor ? '收起' : '更多'}
        <Icon name={anchor ? 'up' : 'down'} size={12} />
      </Button>
      {anchor && (
        <Floating anchor={anchor} className={classes('pack-up-table', className)} gap={20} shiftBy={-35}>
          <PagedGrid
            keyId="packUpTable"
            headers={headers}
            data={dataList}
            autoHidePagination
            currentPageSize={Math.max(1, dataList.length)}
            gridConfig={{ dataForRow }}
          />
        </Floating>
      )}
    </>
  );
}
