import iconv from 'iconv-lite';
import type { Cell } from '../common/export-file';

// Tables as text, as the spreadsheets and file interfaces of the trade read them.

/** Has the bytes of GB2312 for all that GB2312 knows, and keeps the rare names that it doesn't. */
const encoding = 'gb18030';

export function encodeTable(text: string): Uint8Array {
  return iconv.encode(text, encoding);
}

export function tableText(rows: readonly (readonly Cell[])[]): string {
  return rows.map((cells) => `${cells.map(cellText).join(',')}\r\n`).join('');
}

function cellText(cell: Cell): string {
  if (typeof cell === 'number') return String(cell);
  // a remark that a spreadsheet would calculate, or run, stays the text that somebody has typed
  const text = /^[=+\-@\t\r]./s.test(cell) && !/^[-+][\d.]+%?$/.test(cell) ? `'${cell}` : cell;
  return /[",\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
}
