/*
 * Turns a statement into the bytes of a spreadsheet or a PDF, and packs a file into a zip, all in
 * memory. The PDF is written by hand: numbered objects first, then a table of the byte offset at
 * which each begins. Those offsets are string lengths, which is right only while the text stays
 * ASCII; Chinese therefore goes in as hex.
 */
import { CFB, utils, write } from '@e965/xlsx';
import type { Statement } from '../common/statements';

// Statements as small files that any program for them opens.

export function statementSheet({ title, customer, lines }: Statement): Buffer {
  const book = utils.book_new();
  utils.book_append_sheet(book, utils.aoa_to_sheet([[title], [customer], ...lines.map((line) => [...line])]), '对账单');
  return write(book, { bookType: 'xlsx', type: 'buffer' });
}

/**
 * In points, with y counted from the bottom: the first row stands at 750 and the 44th at 750 - 43
 * * 16 = 62, still on the page. A line has room for five cells, one for each x in `COLUMNS`.
 */
const LINE = 16;
const LINES = 44;
const COLUMNS = [50, 170, 300, 380, 460];

/** Its Chinese is drawn by the font that each reader has for it. */
export function statementPdf({ title, customer, lines }: Statement): Buffer {
  const text = (words: string, x: number, y: number, size = 10) => {
    // The font's encoding wants the high byte first, while Node writes the low one first: 对
    // (U+5BF9) comes as F9 5B and is swapped to 5BF9.
    const hex = Buffer.from(words, 'utf16le').swap16().toString('hex');
    return `BT /F1 ${size} Tf ${x} ${y} Td <${hex}> Tj ET`;
  };
  // 45 lines make two pages, the second with a single row.
  const pages = Array.from({ length: Math.ceil(lines.length / LINES) }, (_, page) => {
    const shown = lines.slice(page * LINES, (page + 1) * LINES);
    return [
      text(title, 50, 800, 14),
      text(customer, 50, 780),
      // the stamp
      `1 0 0 RG 1 0 0 rg 470 770 90 40 re S ${text('电子专用章', 482, 786, 12)} 0 g`,
      ...shown.flatMap((cells, row) => cells.map((cell, at) => text(String(cell), COLUMNS[at]!, 750 - row * LINE))),
    ].join('\n');
  });
  // Objects 1 to 4 are the catalog, the page list and the two font objects. Page 0 is thus object
  // 5 with its content in 6, and page 1 is 7 with 8.
  const pageNumber = (page: number) => 5 + page * 2;
  const objects = [
    '<< /Type /Catalog /Pages 2 0 R >>',
    `<< /Type /Pages /Count ${pages.length} /Kids [${pages.map((_, page) => `${pageNumber(page)} 0 R`).join(' ')}] >>`,
    '<< /Type /Font /Subtype /Type0 /BaseFont /STSong-Light /Encoding /UniGB-UCS2-H /DescendantFonts [4 0 R] >>',
    '<< /Type /Font /Subtype /CIDFontType0 /BaseFont /STSong-Light /DW 1000 /W [1 [500] 2 95 500] ' +
      '/CIDSystemInfo << /Registry (Adobe) /Ordering (GB1) /Supplement 2 >> ' +
      '/FontDescriptor << /Type /FontDescriptor /FontName /STSong-Light /Flags 6 /FontBBox [-25 -254 1000 880] ' +
      '/ItalicAngle 0 /Ascent 880 /Descent -120 /CapHeight 880 /StemV 93 >> >>',
    ...pages.flatMap((content, page) => [
      `<< /Type /Page /Parent 2 0 R /MediaBox [0 0 595 842] /Contents ${pageNumber(page) + 1} 0 R ` +
        '/Resources << /Font << /F1 3 0 R >> >> >>',
      `<< /Length ${content.length} >>\nstream\n${content}\nendstream`,
    ]),
  ];
  let body = '%PDF-1.4\n';
  const places = objects.map((object, at) => {
    // Taken before the object is appended. Each entry must be exactly 20 bytes, hence the padding
    // and the space before the line break.
    const place = body.length;
    body += `${at + 1} 0 obj\n${object}\nendobj\n`;
    return `${String(place).padStart(10, '0')} 00000 n \n`;
  });
  // The table also counts object 0, the head of the free list.
  const count = objects.length + 1;
  const table = `xref\n0 ${count}\n0000000000 65535 f \n${places.join('')}`;
  return Buffer.from(
    `${body}${table}trailer\n<< /Size ${count} /Root 1 0 R >>\nstartxref\n${body.length}\n%%EOF\n`,
    'latin1',
  );
}

/** An archive with the one file. */
export function packed(name: string, content: Buffer): Buffer {
  const archive = CFB.utils.cfb_new();
  CFB.utils.cfb_add(archive, `/${name}`, content);
  return Buffer.from(CFB.write(archive, { type: 'buffer', fileType: 'zip' }) as Uint8Array);
}
