import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import { instrGroupValues } from './instr-rows';
import type { ListDescription } from './list';
import { viewOf } from './list-look';
import { isInDollars, type RowHost } from './row-host';

// An instruction, or a whole basket, as one who reads its details sees it.

export interface Fact {
  readonly field: string;
  readonly label: string;
  readonly value: string;
  /** Class words for the value. */
  readonly look: string;
}

/** How the value of a column is written. */
export type Write = (column: ListDescription['columns'][number], value: unknown) => string;

type Look = Pick<ListDescription, 'columns' | 'values' | 'adjust' | 'cellClass' | 'sums'>;

/** Everything that the columns of its list can say, also those that the user has hidden. The remark comes last. */
export function instrFacts(list: Look, members: readonly TradeRow[], host: RowHost, write: Write): Fact[] {
  const row = members.length > 1 ? wholeOf(list, members, host) : viewOf(list)(members[0] ?? {});
  const facts = list.columns.flatMap((column) => {
    if (column.isDrawn) return [];
    const { title: field, label = '' } = column;
    const value = write(column, row[field]);
    const unit = column.isProgress ? '%' : isInDollars(field, row) ? ' HKD' : '';
    return { field, label, value: value && `${value}${unit}`, look: lookOf(list, field, row) };
  });
  const isRemark = ({ field }: Fact) => field === F.FN_REMARK;
  return [...facts.filter((fact) => !isRemark(fact)), ...facts.filter(isRemark)];
}

function wholeOf({ sums = {} }: Look, members: readonly TradeRow[], host: RowHost): TradeRow {
  const total = (of: (row: TradeRow) => unknown) => members.reduce((all, row) => all + (numberOf(of(row)) || 0), 0);
  return instrGroupValues(host)(
    members,
    Object.fromEntries(Object.entries(sums).map(([name, of]) => [name, total(of)])),
  );
}

const colours = new Set(['red', 'green', 'yellow', 'yellow1', 'gray']);
function lookOf({ cellClass }: Look, field: string, row: TradeRow): string {
  const words = textOf(cellClass?.(field, row)).split(' ');
  return words.find((word) => colours.has(word)) ?? '';
}
