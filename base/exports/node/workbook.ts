/*
 * Builds an xlsx package as a zip stream while the rows arrive. Each sheet's XML is read through
 * into the archive before the next sheet is asked for. The small parts with styles, sheet names
 * and relationships come last, since they depend on what the sheets turned out to hold. One Styles
 * object serves all sheets: cells take numbers from it, and its own text is written after them in
 * the same order. The reader of the returned stream sets the pace, and errors reach it by that
 * stream being destroyed.
 */
import { once } from 'node:events';
import { Readable } from 'node:stream';
import { ZipFile } from 'yazl';
import type { Cell, SheetLooks } from '../common/export-file';

// Workbooks that are written while their rows come, in as much memory for a million rows as for ten. The libraries for
// spreadsheets keep whole sheets, or write faster than the disk takes it.

export interface IncomingSheet {
  looks: SheetLooks;
  rows: AsyncIterable<readonly (readonly Cell[])[]>;
}

/**
 * Its message is meant for the user: the file writer passes it on as it stands, while other errors
 * are translated first.
 */
export class WorkbookFault extends Error {}

/** More lines than that no spreadsheet opens. */
const MOST_LINES = 1_048_576;
/**
 * Counted in characters of one cell. Longer text is cut, whereas too many lines end the whole
 * file.
 */
const LONGEST_TEXT = 32_767;

const head = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n';
const main = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main';
const relations = 'http://schemas.openxmlformats.org/package/2006/relationships';
const office = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships';
const types = 'application/vnd.openxmlformats-officedocument.spreadsheetml';

/** The bytes of a workbook with these sheets. `signal` ends it: nobody takes them any more. */
export function workbook(sheets: AsyncIterable<IncomingSheet>, signal: AbortSignal): Readable {
  const zip = new ZipFile();
  const output = zip.outputStream as Readable;
  // Errors of the zip, of the sheets and of the abort all come here, so whoever reads the output
  // gets the cause instead of waiting for bytes that never come.
  const fail = (error: unknown) => void output.destroy(error as Error);
  zip.on('error', fail);
  addParts(zip, sheets, signal).catch(fail);
  return output;
}

async function addParts(zip: ZipFile, sheets: AsyncIterable<IncomingSheet>, signal: AbortSignal): Promise<void> {
  const styles = new Styles();
  const names: string[] = [];
  const add = (name: string, text: string) => zip.addBuffer(Buffer.from(head + text), name);
  for await (const { looks, rows } of sheets) {
    names.push(looks.name);
    const text = Readable.from(sheetText(looks, rows, styles), { objectMode: true, signal });
    // the fastest way: a third of the time for a tenth more bytes
    zip.addReadStream(text, `xl/worksheets/sheet${names.length}.xml`, { compressionLevel: 2 });
    // The next sheet comes from the same source as these rows, so this one must be read to its end
    // first. If the reader has gone, the text would never end, and the signal is what releases
    // this wait.
    await once(text, 'end', { signal });
  }
  // One number, counted from 1, makes the part name, the sheetId and the rId of a sheet; all three
  // have to agree for the sheet to be found.
  const numbers = names.map((_, index) => index + 1);
  const partsOf = (text: (at: number) => string) => numbers.map(text).join('');
  add('xl/styles.xml', styles.text());
  add(
    'xl/workbook.xml',
    `<workbook xmlns="${main}" xmlns:r="${office}"><sheets>${partsOf(
      (at) => `<sheet name="${escaped(names[at - 1] ?? '')}" sheetId="${at}" r:id="rId${at}"/>`,
    )}</sheets></workbook>`,
  );
  const sheetRelation = (at: number) =>
    `<Relationship Id="rId${at}" Type="${office}/worksheet" Target="worksheets/sheet${at}.xml"/>`;
  add(
    'xl/_rels/workbook.xml.rels',
    `<Relationships xmlns="${relations}">${partsOf(sheetRelation)}` +
      `<Relationship Id="styles" Type="${office}/styles" Target="styles.xml"/></Relationships>`,
  );
  add(
    '_rels/.rels',
    `<Relationships xmlns="${relations}">` +
      `<Relationship Id="rId1" Type="${office}/officeDocument" Target="xl/workbook.xml"/></Relationships>`,
  );
  // The default covers only the .rels parts, so each other part needs an override with its own
  // type, one per sheet.
  add(
    '[Content_Types].xml',
    '<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">' +
      '<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>' +
      `<Override PartName="/xl/workbook.xml" ContentType="${types}.sheet.main+xml"/>` +
      `<Override PartName="/xl/styles.xml" ContentType="${types}.styles+xml"/>${partsOf(
        (at) => `<Override PartName="/xl/worksheets/sheet${at}.xml" ContentType="${types}.worksheet+xml"/>`,
      )}</Types>`,
  );
  zip.end();
}

async function* sheetText(looks: SheetLooks, rows: IncomingSheet['rows'], styles: Styles): AsyncGenerator<Buffer> {
  // Heights, header lines and merges count rows from 0, but font positions count rows and columns
  // from 1: row 2, column 3 is C2.
  const { widths = [], heights = [], merges = [] } = looks;
  const headers = new Set(looks.headerLines);
  const colours = new Map(looks.fonts?.map(({ position: { row, col }, argbColor }) => [`${row} ${col}`, argbColor]));
  const columns = widths.map((width, at) =>
    width ? `<col min="${at + 1}" max="${at + 1}" width="${width}" customWidth="1"/>` : '',
  );
  // The format fixes the order inside a worksheet: columns before the rows, merged cells after
  // them.
  let text = `${head}<worksheet xmlns="${main}">${columns.some(Boolean) ? `<cols>${columns.join('')}</cols>` : ''}<sheetData>`;
  let line = 0;
  for await (const part of rows) {
    // Checked before the batch is turned into text, so a batch that would cross the limit adds no
    // row at all.
    if (line + part.length > MOST_LINES) throw new WorkbookFault('超过 1048576 行，请筛选后导出，或导出为 CSV 文件');
    for (const cells of part) {
      // Both lookups need the index from 0; after the increment, line is the row number that the
      // sheet shows.
      const height = heights[line];
      const isHeader = headers.has(line);
      line++;
      text += `<row r="${line}"${height ? ` ht="${height}" customHeight="1"` : ''}>`;
      for (let at = 0; at < cells.length; at++) {
        const colour = colours.size ? colours.get(`${line} ${at + 1}`) : undefined;
        const style = isHeader || colour ? ` s="${styles.of(isHeader, colour)}"` : '';
        const value = cells[at] ?? '';
        // Plain empty cells are left out, which works because each written cell carries its own
        // reference. Empty cells with a style stay, or a header would have gaps in its fill and
        // border.
        if (value === '' && !style) continue;
        text += `<c r="${letters(at)}${line}"${style}`;
        // Text is written inline, since a shared table of strings would have to be kept until the
        // last row. Its type also keeps =1+1 as text and not a formula.
        if (typeof value === 'number') text += `><v>${value}</v></c>`;
        else if (value === '') text += '/>';
        else text += ` t="inlineStr"><is><t xml:space="preserve">${escaped(value)}</t></is></c>`;
      }
      text += '</row>';
    }
    // Text is handed on once per batch, so memory depends on the size of a batch and not of the
    // sheet.
    yield Buffer.from(text);
    text = '';
  }
  // A merge from row 0, column 0 to row 0, column 1 becomes A1:B1.
  const merged = merges.map(({ s, e }) => `<mergeCell ref="${letters(s.c)}${s.r + 1}:${letters(e.c)}${e.r + 1}"/>`);
  if (merged.length) text = `<mergeCells count="${merged.length}">${merged.join('')}</mergeCells>`;
  yield Buffer.from(`</sheetData>${text}</worksheet>`);
}

/** What cells look like, by its number in the workbook. */
class Styles {
  /**
   * The single space is the key of a cell with neither header nor colour. It has number 0, which
   * is the style of cells that name none.
   */
  private readonly known = new Map<string, number>([[' ', 0]]);

  of(isHeader: boolean, colour = ''): number {
    // A colour counts only as eight hex digits, because it goes into the XML unescaped; any other
    // value looks like no colour.
    const key = `${isHeader ? 'header' : ''} ${/^[0-9a-f]{8}$/i.test(colour) ? colour : ''}`;
    // A new look gets the next number. The map keeps the order of insertion, so this number is
    // also the look's place in the list that text() writes.
    const number = this.known.get(key) ?? this.known.size;
    this.known.set(key, number);
    return number;
  }

  text(): string {
    const font = (colour: string) =>
      `<font><sz val="11"/>${colour && `<color rgb="${colour}"/>`}<name val="等线"/></font>`;
    const side = (name: string) => `<${name} style="thin"><color rgb="FF000000"/></${name}>`;
    // Fonts differ only by colour, so a red header and a red plain cell share one. The empty
    // colour comes from the first key and is therefore font 0.
    const colours = [...new Set([...this.known.keys()].map((key) => key.split(' ')[1] ?? ''))];
    const looks = [...this.known.keys()].map((key) => {
      const [header, colour = ''] = key.split(' ');
      // The first two fills are reserved by the format, so the header's own fill is number 2.
      const box = header ? ' fillId="2" borderId="1" applyFill="1" applyBorder="1"' : ' fillId="0" borderId="0"';
      return `<xf numFmtId="0" fontId="${colours.indexOf(colour)}"${box} xfId="0" applyFont="1"/>`;
    });
    return (
      `<styleSheet xmlns="${main}"><fonts count="${colours.length}">${colours.map(font).join('')}</fonts>` +
      '<fills count="3"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill>' +
      '<fill><patternFill patternType="solid"><fgColor rgb="00FAF7F0"/><bgColor rgb="00FAF7F0"/></patternFill></fill>' +
      '</fills><borders count="2"><border><left/><right/><top/><bottom/><diagonal/></border>' +
      `<border>${['left', 'right', 'top', 'bottom'].map(side).join('')}<diagonal/></border></borders>` +
      '<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>' +
      `<cellXfs count="${looks.length}">${looks.join('')}</cellXfs></styleSheet>`
    );
  }
}

const columnNames: string[] = [];

/** A to Z, AA and so on. */
function letters(column: number): string {
  const known = columnNames[column];
  if (known) return known;
  // There is no digit for zero in column names, hence the minus one: 26 gives letters(0) and A, so
  // AA; 701 gives ZZ and 702 gives AAA.
  const before = column < 26 ? '' : letters(Math.floor(column / 26) - 1);
  const name = before + String.fromCharCode(65 + (column % 26));
  columnNames[column] = name;
  return name;
}

/**
 * The underscore is replaced only where it would start an escape: _x0041_ becomes _x005F_x0041_,
 * while a_b stays.
 */
const signs: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', _: '_x005F_' };

/** As XML. Control characters have no place there, and a text like _x0041_ would be read as one. */
function escaped(text: string): string {
  // Most text needs no change and leaves here. Otherwise it is cut before it is escaped, so that
  // the limit counts the characters of the cell and no entity is cut in two.
  if (!/[&<>"_\u0000-\u001f\ufffe\uffff]/.test(text) && text.length <= LONGEST_TEXT) return text;
  return text
    .slice(0, LONGEST_TEXT)
    .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g, '')
    .replace(/[&<>"]|_(?=x[0-9A-Fa-f]{4}_)/g, (sign) => signs[sign] ?? '');
}
