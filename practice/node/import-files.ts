/*
 * Offers template files for download: workbooks for imports, zip archives of sample files and CSV
 * lists. The archives are packed when importFiles is called, because that takes waiting. The
 * function it returns publishes everything on its first call and keeps the rows, so later calls
 * give the same list without publishing again. Workbooks are built only when their body is read.
 */
import { buffer } from 'node:stream/consumers';
import { utils, write } from '@e965/xlsx';
import { ZipFile } from 'yazl';
import type { TradeRow } from '../../base/core/common/trade/row';
import {
  EXPORT_FILES,
  exportFileTemplates,
  type ImportTemplate,
  importTemplates,
  listTemplates,
  ORDER_FILES,
  orderFileTemplates,
  TASK_FILES,
  taskFileTemplates,
} from '../common/import-templates';
import type { ContentServer } from './content-server';

const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet';
/** So many lines take what is typed as a text, with its leading zeros. */
const LINES = 200;

/** Puts the templates on the content server when they are first asked for, and tells where they are. */
export async function importFiles(content: ContentServer): Promise<() => readonly TradeRow[]> {
  const archives = [
    { name: ORDER_FILES, path: '/templates/order-files.zip', body: await archiveOf(orderFileTemplates) },
    { name: TASK_FILES, path: '/templates/task-files.zip', body: await archiveOf(taskFileTemplates) },
    { name: EXPORT_FILES, path: '/templates/export-files.zip', body: await archiveOf(exportFileTemplates) },
  ];
  // Stays undefined until the first call below; after that it guards against publishing twice.
  let rows: readonly TradeRow[] | undefined;
  return () => {
    rows ??= [
      ...importTemplates.map((template, at) => {
        const path = `/templates/${at + 1}.xlsx`;
        content.publish(path, {
          type: TYPE,
          // every terminal asks where they are, and hardly one for a file
          get body() {
            // Runs at each reading of body, and nothing here keeps the result.
            return workbookOf(template);
          },
        });
        return { resource_id: at + 1, resource_name: template.name, resource_path: content.origin + path };
      }),
      ...archives.map(({ name, path, body }, at) => {
        content.publish(path, { type: 'application/zip', body });
        // Ids run on through the three groups: with 5 templates the archives get 6 to 8 and the
        // lists start at 9. A new template therefore moves all ids behind it.
        const resource_id = importTemplates.length + at + 1;
        return { resource_id, resource_name: name, resource_path: content.origin + path };
      }),
      ...Object.entries(listTemplates).map(([resource_name, headers], at) => {
        const path = `/templates/list-${at + 1}.csv`;
        content.publish(path, { type: 'text/csv', body: `${headers}\r\n` });
        const resource_id = importTemplates.length + archives.length + at + 1;
        return { resource_id, resource_name, resource_path: content.origin + path };
      }),
    ];
    return rows;
  };
}

function workbookOf({ sheets }: ImportTemplate): Uint8Array {
  const book = utils.book_new();
  for (const { name, headers } of sheets) {
    // An empty text cell with the format "@" makes a spreadsheet keep 000001 as typed, instead of
    // turning it into 1.
    const blank = headers.map(() => ({ t: 's', v: '', z: '@' }) as const);
    const sheet = utils.aoa_to_sheet([[...headers], ...Array.from({ length: LINES }, () => blank)]);
    // Allows two columns per character, as Chinese ones are wide, and never less than 12: a header
    // of 4 characters gets 12, one of 8 gets 18.
    sheet['!cols'] = headers.map((header) => ({ wch: Math.max(12, header.length * 2 + 2) }));
    utils.book_append_sheet(book, sheet, name);
  }
  return write(book, { bookType: 'xlsx', type: 'buffer' });
}

function archiveOf(files: Readonly<Record<string, string>>): Promise<Uint8Array> {
  const archive = new ZipFile();
  for (const [name, text] of Object.entries(files)) archive.addBuffer(Buffer.from(`${text}\r\n`), name);
  // No more entries can follow. Without this the output stream would not end, and the buffer below
  // would wait for ever.
  archive.end();
  return buffer(archive.outputStream);
}
