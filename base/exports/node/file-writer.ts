import { createWriteStream, mkdirSync, rmSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { processLog } from '../../core/common/process-log';
import { zipFiles } from '../../core/node/archive';
import { temporaryName } from '../../core/node/files';
import { writeFault } from '../../core/node/write-fault';
import type { ExportOrder, SettledFile } from '../common/export-file';
import { safeFileName, unlike } from '../common/names';
import { encodeTable, tableText } from './text-table';
import { type IncomingSheet, WorkbookFault, workbook } from './workbook';

export interface IncomingFile {
  name: string;
  sheets: AsyncIterable<IncomingSheet>;
  /** How many rows its sheets report, once they are read. */
  totalData(): number;
}

/**
 * Writes the files of an export. Each is written beside its place and gets its name when it is whole, so that nobody
 * takes half a file for all of it.
 */
export class FileWriter {
  private readonly parts = new Set<string>();
  private readonly names = new Set<string>();

  constructor(private readonly order: ExportOrder) {}

  /** Tells of each file when it is written, or why it isn't. The others are written all the same. */
  async write(files: AsyncIterable<IncomingFile>, tell: (file: SettledFile) => void): Promise<void> {
    const { folder, fileType, zipName } = this.order;
    const packed: { part: string; name: string }[] = [];
    let total = 0;
    let fault: string | undefined;
    for await (const file of files) {
      const name = `${unlike(safeFileName(file.name), this.names)}.${fileType}`;
      const fullPath = join(folder, name);
      const part = this.partOf(fullPath);
      try {
        mkdirSync(folder, { recursive: true });
        await this.writePart(part, file);
        if (zipName) packed.push({ part, name });
        else await this.keep(part, fullPath);
        total += file.totalData();
        if (!zipName) tell({ fullPath, totalData: file.totalData() });
      } catch (error) {
        this.remove(part);
        const errmsg = faultOf(error);
        processLog.error('[export]', fullPath, error);
        fault ??= errmsg;
        if (!zipName) tell({ fullPath, totalData: 0, errmsg });
      }
    }
    if (zipName) tell(await this.writeZip(packed, total, fault));
  }

  /** Nobody wants the files any more. */
  abandon(): void {
    for (const part of this.parts) this.remove(part);
  }

  private async writePart(part: string, { sheets }: IncomingFile): Promise<void> {
    const over = new AbortController();
    const content = this.order.fileType === 'csv' ? Readable.from(textOf(sheets)) : workbook(sheets, over.signal);
    try {
      await pipeline(content, createWriteStream(part, { flush: true }));
    } finally {
      over.abort();
    }
  }

  /** An archive that lacks a file would look whole. */
  private async writeZip(
    files: readonly { part: string; name: string }[],
    totalData: number,
    fault: string | undefined,
  ): Promise<SettledFile> {
    const fullPath = join(this.order.folder, `${safeFileName(this.order.zipName ?? '')}.zip`);
    const archive = this.partOf(fullPath);
    try {
      if (fault) return { fullPath, totalData: 0, errmsg: fault };
      // workbooks are packed already
      const compress = this.order.fileType === 'csv';
      await zipFiles(
        files.map(({ part: path, name }) => ({ path, name, compress })),
        archive,
      );
      await this.keep(archive, fullPath);
      return { fullPath, totalData };
    } catch (error) {
      processLog.error('[export]', fullPath, error);
      return { fullPath, totalData: 0, errmsg: faultOf(error) };
    } finally {
      this.abandon();
    }
  }

  private partOf(path: string): string {
    const part = temporaryName(path);
    this.parts.add(part);
    return part;
  }

  private async keep(part: string, path: string): Promise<void> {
    await rename(part, path);
    this.parts.delete(part);
  }

  private remove(part: string): void {
    this.parts.delete(part);
    try {
      rmSync(part, { force: true });
    } catch (error) {
      // its name says that it isn't whole
      processLog.warn('[export] left behind:', part, error);
    }
  }
}

async function* textOf(sheets: AsyncIterable<IncomingSheet>): AsyncGenerator<Uint8Array> {
  for await (const { rows } of sheets) {
    for await (const part of rows) yield encodeTable(tableText(part));
  }
}

const faultOf = (error: unknown) => (error instanceof WorkbookFault ? error.message : writeFault(error));
