import { isRecord, recordsIn, type TradeRow, textOf } from '@ob/trade';
import { ExportPopup, type GridColumn } from '@ob/ui';

/** Whether a page has asked for its rows as a file. The user is asked where to, and may refuse. */
export function exportForPage(message: unknown): boolean {
  if (!Array.isArray(message) || message[0] !== 'ExportXlsWithData') return false;
  // one question at a time, however often a page asks
  if (document.querySelector('.ob-export-popup')) return true;
  const { fileName, columns, data } = isRecord(message[1]) ? message[1] : {};
  const rows = recordsIn(data);
  const headers = Array.isArray(columns) ? columns.filter(isRecord).map(columnOf) : columnsOf(rows);
  if (headers.length)
    ExportPopup.show({ files: [{ fileName: textOf(fileName) || '网页数据', columns: headers, data: rows }] });
  return true;
}

const columnOf = ({ accessorKey, header }: TradeRow): GridColumn => ({
  title: textOf(accessorKey),
  label: textOf(header),
});

const columnsOf = ([first = {}]: readonly TradeRow[]): GridColumn[] =>
  Object.keys(first).map((title) => ({ title, label: title }));
