/*
 * Sorts the rows of a file by whether their account is allowed: the others leave file.data and
 * come back as failed results. Cancel files hold a list of records, order files hold baskets and
 * single rows as arrays of cells, so each has its own way through, with one test for both.
 */
import { FoType, type TradeRow, textOf } from '@ob/trade';
import { type FileRecord, type InstrData, instrCells } from './file-orders';
import { cancelRowOf } from './file-requests';
import { type FileRow, failed, type RowResult } from './row-results';

const [PROJECT, NUMBER] = [instrCells.indexOf('projectid'), instrCells.indexOf('local_report_no')];

/**
 * Takes the rows out of a file whose accounts may not do what is done with it (`action`, as its user reads it), and gives
 * their results.
 */
export function commonVailAuthProjectId(
  file: FileRecord,
  allowed: ReadonlySet<string>,
  action: string,
): readonly RowResult[] {
  const refused: RowResult[] = [];
  file.vaildAuthErrorMsg = [];
  // It also records the refusal, so it has to run once for each row: a second call would add a
  // second result.
  const mayStay = (row: FileRow) => {
    if (allowed.has(row.projectid)) return true;
    const text = `该产品的资产单元ID:${row.projectid}，不允许${action}`;
    file.vaildAuthErrorMsg?.push(text);
    refused.push(failed(row, text));
    return false;
  };
  if (file.type === FoType.cancel) {
    file.data = ((file.data ?? []) as TradeRow[]).filter((row) => mayStay(cancelRowOf(row)));
    return refused;
  }
  const { instr, ft, combine, refused: wrong = [] } = file.data as InstrData;
  const rowOf = (cells: readonly unknown[]) => ({ no: textOf(cells[NUMBER]), projectid: textOf(cells[PROJECT]) });
  for (const [no, group] of Object.entries(combine)) {
    const named = { local_group_no: no, local_group_name: group.name ?? '' };
    for (const [projectid, rows] of Object.entries(group.projectids)) {
      // filter visits each row, where some would stop at the first refused one: two refused rows
      // give two results, and then their entry is deleted once.
      if (rows.filter((cells) => !mayStay({ ...rowOf(cells), ...named })).length) delete group.projectids[projectid];
    }
  }
  const isAllowed = ({ data }: { data: readonly unknown[] }) => mayStay(rowOf(data));
  const allowedRows = { instr: instr.filter(isAllowed), ft: ft.filter(isAllowed), combine };
  file.data = { ...allowedRows, refused: [...wrong, ...refused.map(({ row }) => row)] };
  return refused;
}
