import { plainRow, textOf } from '@ob/trade';
import { cellsOf } from './export-columns';
import type { QueriedData } from './live-exports';

/** Of one account, or all that the firm has said. */
export function queriedLines({ exportFileName, data }: QueriedData, unit: string): string[] {
  const cells = cellsOf(exportFileName, false);
  const own = unit ? data.filter(({ projectid }) => textOf(projectid) === unit) : data;
  return own.map((row) => plainRow(cells(row)));
}
