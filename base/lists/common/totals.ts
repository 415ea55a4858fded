import { formatMoneyDefault } from '../../core/common/format';
import { PBDicts as F } from '../../core/common/vocabulary/pbdicts';
import type { SheetCustomization } from '../../exports/common/export-file';
import type { Sums } from '../../ui/common/grid/row-tally';
import type { GridColumn } from '../../ui/common/grid/types';
import type { ListDescription, ListTotal } from './list';

// What the rows of a list come to, below it and at the end of its file.

export interface ToldTotal extends ListTotal {
  readonly text: string;
}

/** `isKnown`: the rows have been asked for. No answer is another one than 0.00. */
export const totalsOf = ({ totals = [] }: Pick<ListDescription, 'totals'>, sums: Sums, isKnown = true): ToldTotal[] =>
  totals
    .filter(({ needs }) => !needs || sums[needs])
    .map((total) => {
      const { sum, awaited = '', decimals = 0 } = total;
      return { ...total, text: sums[awaited] || !isKnown ? '--' : formatMoneyDefault(sums[sum] ?? 0, decimals) };
    });

const SUMMARY = '汇总信息';
const widest: Readonly<Record<string, number>> = { [F.FN_FUNDNAME_PROJECTNAME]: 250, [F.FN_REMARK]: 500 };

/** The sheet of a list with its totals under its rows. */
export function sheetWithTotals(
  totals: readonly ToldTotal[],
  columns: readonly GridColumn[],
  rows: number,
): SheetCustomization {
  // behind the header, the rows and an empty line
  const r = rows + 2;
  return {
    cols: columns.map(({ title, label }) => ({ wpx: Math.max(40 * label.length, widest[title] ?? 0) })),
    footer: [[], [SUMMARY, ...totals.map(({ label }) => label)], [SUMMARY, ...totals.map(({ text }) => text)]],
    merges: [{ s: { r, c: 0 }, e: { r: r + 1, c: 0 } }],
  };
}
