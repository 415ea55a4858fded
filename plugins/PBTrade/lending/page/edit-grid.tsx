import type { TradeRow } from '@ob/trade';
import { extendConfig, type GridColumn, GridEditCell, type GridSelected, NumberField, PopupRows } from '@ob/ui';
import type { ReactNode } from 'react';

// Rows of a popup whose cells are filled in. A cell knows its row by the key, and draws itself when that changes.

type Cells = Readonly<Record<string, (kid: string) => ReactNode>>;

export interface EditGridProps {
  name: string;
  columns: readonly GridColumn[];
  rows: readonly TradeRow[];
  cells: Cells;
  /** Which rows are ticked. Without it there are no boxes. */
  ticks?: GridSelected | undefined;
}

const Grid = extendConfig()({
  dataForRow(row, _position, grid) {
    const { cells } = grid.props.reflection as { cells: Cells };
    const drawn = Object.entries(cells).map(([field, draw]) => [field, draw(String(row['kid']))]);
    return { ...row, ...Object.fromEntries(drawn) };
  },
  cssClassForCell({ label }, grid) {
    const { numbers } = grid.props.reflection as { numbers: ReadonlySet<string> };
    return numbers.has(label) ? 'data' : /name$/i.test(label) ? 'yellow1 text-left' : 'text-left';
  },
});

export function EditGrid({ name, columns, rows, cells, ticks }: EditGridProps) {
  const numbers = new Set(columns.filter(({ dataType }) => dataType).map(({ title }) => title));
  return (
    <PopupRows count={rows.length}>
      <Grid
        name={name}
        headers={columns.map((column) => ({ ...column }))}
        data={rows}
        reflection={{ cells, numbers }}
        {...(ticks && { map: { selected: ticks }, checkable: true, autoChecked: true })}
        {...{ flatten: true, selectable: ticks !== undefined, paginationVisible: false }}
      />
    </PopupRows>
  );
}

interface NumberCellProps {
  label: string;
  value: string;
  decimals: number;
  unit?: string;
  placeholder?: string;
  maxLength?: number;
  invalid?: boolean;
  onChange(text: string): void;
  onLeave?(): void;
}

export function NumberCell({ label, onLeave, ...field }: NumberCellProps) {
  return (
    <GridEditCell>
      <NumberField {...field} aria-label={label} onFocus={({ target }) => target.select()} onBlur={() => onLeave?.()} />
    </GridEditCell>
  );
}
