import { quotedStock } from '../../core/common/trade/quoted-stock';
import type { TradeRow } from '../../core/common/trade/row';
import { PBDicts } from '../../core/common/vocabulary/pbdicts';
import { compareByNumber, compareValues, type RowCompare } from '../../ui/common/grid/compare';
import { isNumberType } from '../../ui/common/grid/format-value';
import type { SharedConfig } from '../../ui/common/grid/grid-config';
import type { ListDescription } from './list';
import { type OrderOf, usualOrders } from './list-orders';

export type ValueOf = (row: TradeRow) => unknown;

/** How many rows there are, beside what a list adds up. */
export const ROWS = 'rows';
/** Marks the name of a security that has quotes. */
export const QUOTED = 'has-quotes';

/** What the columns of a list show of a row, as values. */
export function viewOf({
  values,
  adjust,
  columns,
}: Pick<ListDescription, 'values' | 'adjust' | 'columns'>): (row: TradeRow) => TradeRow {
  const fields = new Set(columns.map(({ title }) => title));
  const shown = Object.entries(values).filter(([field]) => fields.has(field));
  return (row) => {
    const view: TradeRow = { ...row };
    for (const [field, of] of shown) view[field] = of(row);
    return adjust ? Object.assign(view, adjust(view)) : view;
  };
}

/** A description as a grid takes it. Rows are worked out when they are seen, not when they come. */
export function gridConfigOf(list: Omit<ListDescription, 'name' | 'source' | 'filters' | 'sort'>): SharedConfig {
  const { widths, drawings = {}, cellClass, groupValues, sums } = list;
  const orders = { ...usualOrders, ...list.orders };
  const view = viewOf(list);
  const fields = new Set(list.columns.map(({ title }) => title));
  const types = new Map(list.columns.map(({ title, sortMapping, dataType }) => [sortMapping || title, dataType]));
  // what no stored field holds is sorted by what is seen
  const compare = (field: string, asc: boolean) => {
    const [order, value] = [orders[field], list.values[field]];
    if (order) return compareBy(order, asc);
    return value && compareValues((row) => row[field] ?? value(row), asc, types.get(field));
  };
  const drawn = Object.entries(drawings).filter(([field]) => fields.has(field));
  const draw = (row: TradeRow) => {
    for (const [field, drawingOf] of drawn) row[field] = drawingOf(row) ?? row[field];
    return row;
  };
  return {
    sums: { [ROWS]: () => 1, ...sums },
    dataForRow: (row) => draw(view(row)),
    ...(groupValues && { dataForGroup: (group) => draw({ ...groupValues(group.childs, group.sums) }) }),
    ...(widths && { initColsStyles: () => widths }),
    ...(cellClass && {
      cssClassForCell: ({ label, row }) =>
        `${cellClass(label, row)}${label === PBDicts.FN_STKNAME && quotedStock(row) ? ` ${QUOTED}` : ''}`,
    }),
    sortHandler({ levelLabel, levelAsc, leafLabel, leaftAsc }) {
      const [levelSortFunc, leafSortFunc] = [compare(levelLabel, levelAsc), compare(leafLabel, leaftAsc)];
      return { ...(levelSortFunc && { levelSortFunc }), ...(leafSortFunc && { leafSortFunc }) };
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

/** Of numbers that are told as texts: "2.35%", "1200万". */
const toldNumbers = /(率|比例|利差|利息|发行价|发行量|发行总量|申购上限)$/;
const isNumber = ({ dataType, isProgress, label }: ListDescription['columns'][number]) =>
  isNumberType(dataType) || (!isProgress && toldNumbers.test(label));

/** Names of securities are yellow, and numbers stand on the right. */
export function cellClassOf(columns: ListDescription['columns']) {
  const numbers = new Set(columns.filter(isNumber).map(({ title }) => title));
  return (field: string): string =>
    field === PBDicts.FN_STKNAME ? 'yellow1 text-left' : numbers.has(field) ? 'white data' : 'white text-left';
}
