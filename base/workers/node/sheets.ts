import { open } from 'node:fs/promises';
import { type CellObject, read, SSF, set_cptable, utils, type WorkSheet } from '@e965/xlsx';
import * as codepages from '@e965/xlsx/dist/cpexcel.full.mjs';
import iconv from 'iconv-lite';
import { Deci } from '../../core/common/decimal';
import type { Sheet, SheetRequest } from '../common/sheets';

// Spreadsheets and text tables that users import. What a cell says is read as it was meant: a code that Excel shows as
// 000001 is that, and a number has all its digits, also where its column is too narrow to show them.

set_cptable(codepages);

const largest = 64 * 1024 * 1024;

export class SheetFault extends Error {}

export async function readSheets({ path, encoding = 'gbk', showsPercents = false }: SheetRequest): Promise<Sheet[]> {
  const file = await open(path);
  let bytes: Buffer;
  try {
    if ((await file.stat()).size > largest) throw new SheetFault('文件超过 64 MB，请拆分后导入');
    bytes = await file.readFile();
  } finally {
    await file.close();
  }
  const isBook = ['504b0304', 'd0cf11e0'].includes(bytes.subarray(0, 4).toString('hex'));
  const text = isBook ? undefined : textOf(bytes, encoding);
  const book = read(text ?? bytes, {
    type: isBook ? 'buffer' : 'string',
    raw: !isBook,
    dense: true,
    cellNF: true,
    cellHTML: false,
  });
  return book.SheetNames.map((name) => sheetOf(name, book.Sheets[name]!, { showsPercents, text }));
}

function textOf(bytes: Buffer, encoding: string): string {
  // the marks that other programs put in front go before what the user has set
  const marked = { efbbbf: 'utf8', fffe: 'utf16le', feff: 'utf16be' };
  const found = Object.entries(marked).find(([mark]) => bytes.toString('hex', 0, mark.length / 2) === mark)?.[1];
  return iconv.decode(bytes, found ?? encoding);
}

function sheetOf(
  name: string,
  sheet: WorkSheet,
  { showsPercents, text }: { showsPercents: boolean; text: string | undefined },
): Sheet {
  // as far as there are cells: what a file claims to hold may be a million empty lines
  const lines = ((sheet['!data'] ?? []) as (CellObject | undefined)[][]).flatMap((cells) => {
    const line = Array.from(cells ?? [], (cell) => textIn(cell, showsPercents));
    return line.some(Boolean) ? [line] : [];
  });
  const [headers = [], ...rows] = lines;
  // empty cells behind the last value aren't kept, but counted
  const isWider = utils.decode_range(sheet['!ref'] ?? 'A1').e.c >= headers.length;
  const grouped = groupedNumbers(text);
  const split = rows.find((line) =>
    line.length > headers.length
      ? splitsNumber(grouped, line, /^\d{3}(\.\d+)?$/)
      : isWider && splitsNumber(grouped, line, /^0\d\d(\.\d+)?$/),
  );
  if (split) {
    throw new SheetFault(`“${split[0]}”一行的内容多于列名：请去掉数字中的逗号；若多出的是单独的一列，请在首行补上列名`);
  }
  const twice = headers.find((header, at) => header && headers.indexOf(header) !== at);
  if (twice) throw new SheetFault(`“${name}”中有两列名为“${twice}”`);
  // a column without a caption keeps its place: some files are read by that alone
  const last = Math.max(-1, ...lines.map((line) => line.findLastIndex(Boolean)));
  const captions = Array.from({ length: last + 1 }, (_, at) => headers[at] || `第${at + 1}列`);
  return {
    name,
    headers: captions,
    rows: rows.map((line) => Object.fromEntries(captions.map((header, at) => [header, line[at] ?? '']))),
  };
}

/**
 * "1,000" is two cells of a text table, and all behind it are another column's. Those that are quoted, or between other
 * separators, are two. Of the rest nobody can say it.
 */
const splitsNumber = (grouped: ReadonlySet<string>, line: readonly string[], rest: RegExp): boolean =>
  grouped.size > 0 &&
  line.some((cell, at) => {
    const next = line[at + 1] ?? '';
    return /^-?\d{1,3}$/.test(cell) && rest.test(next) && grouped.has(`${cell},${next}`);
  });

/** Of a text table, read once: looking for each row in all of it would take minutes. "1,000,000" is "1,000" and "000,000". */
function groupedNumbers(text = ''): ReadonlySet<string> {
  const found = new Set<string>();
  for (const [, number] of text.matchAll(/(?<!\d)(?=(-?\d{1,3},\d{3}(?:\.\d+)?)(?!\d))/g)) found.add(number!);
  return found;
}

function textIn(cell: CellObject | undefined, showsPercents: boolean): string {
  if (cell?.v === undefined || cell.v === null) return '';
  if (cell.t === 'e') throw new SheetFault(`表格中有出错的公式（${cell.w ?? ''}），请改正后导入`);
  if (cell.t !== 'n') return String(cell.v).trim();
  const value = Number(cell.v);
  const format = String(cell.z ?? '');
  if (SSF.is_date(format)) {
    const parts = [value >= 1 && 'yyyy-mm-dd', value % 1 !== 0 && 'hh:mm:ss'].filter(Boolean);
    return SSF.format(parts.join(' ') || 'hh:mm:ss', value);
  }
  if (/^0+$/.test(format)) return SSF.format(format, value);
  // more digits than 15 are the noise of the binary number
  const plain = (number: number) => new Deci(number.toPrecision(15)).toString();
  return showsPercents && format.includes('%') ? `${plain(value * 100)}%` : plain(value);
}
