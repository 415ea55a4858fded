import type { TradeRow } from '../../core/common/trade/row';
import { compareByNumber, type RowCompare } from '../../ui/common/grid/compare';
import type { SharedConfig } from '../../ui/common/grid/grid-config';
import type { ListDescription } from './list';
import type { OrderOf } from './list-orders';

export type ValueOf = (row: TradeRow) => unknown;

/** How many rows there are, beside what a list adds up. */
export const ROWS = 'rows';

/** A description as a grid takes it. Rows are worked out when they are seen, not when they come. */
export function gridConfigOf(list: ListDescription): SharedConfig {
  const { values, adjust, widths, orders = {}, drawings = {}, cellClass, groupValues, sums } = list;
  const fields = new Set(list.columns.map(({ title }) => title));
  const shown = Object.entries(values).filter(([field]) => fields.has(field));
  const drawn = Object.entries(drawings).filter(([field]) => fields.has(field));
  const draw = (view: TradeRow) => {
    for (const [field, drawingOf] of drawn) view[field] = drawingOf(view) ?? view[field];
    return view;
  };
  return {
    sums: { [ROWS]: () => 1, ...sums },
    dataForRow(row) {
      const view: TradeRow = { ...row };
      for (const [field, of] of shown) view[field] = of(row);
      if (adjust) Object.assign(view, adjust(view));
      return draw(view);
    },
    ...(groupValues && { dataForGroup: (group) => draw({ ...groupValues(group.childs, group.sums) }) }),
    ...(widths && { initColsStyles: () => widths }),
    ...(cellClass && { cssClassForCell: ({ label, row }) => cellClass(label, row) }),
    sortHandler({ levelLabel, levelAsc, leafLabel, leaftAsc }) {
      const [level, leaf] = [orders[levelLabel], orders[leafLabel]];
      return {
        ...(level && { levelSortFunc: compareBy(level, levelAsc) }),
        ...(leaf && { leafSortFunc: compareBy(leaf, leaftAsc) }),
      };
    },
  };
}

function compareBy(order: OrderOf, asc: boolean): RowCompare {
  if (typeof order === 'function') return compareByNumber(order, asc);
  return (a, b) => {
    for (const numberOf of order) {
      const difference = numberOf(a) - numberOf(b);
      if (difference) return asc ? difference : -difference;
    }
    return 0;
  };
}
