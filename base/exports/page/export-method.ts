import { User } from '../../backend/page/backend';
import { processLog } from '../../core/common/process-log';
import { errorText } from '../../core/common/text';
import { isRecord, type TradeRow, textOf } from '../../core/common/trade/row';
import { host } from '../../host/page/host';
import { pageContext } from '../../renderer/page/page-context';
import { cellsOf } from '../common/cells';
import type {
  Cell,
  ExportFileSpec,
  ExportOrder,
  ExportReport,
  ExportResult,
  ExportRows,
  ExportType,
  FromWriter,
  SettledFile,
  SheetCustomization,
  SheetLooks,
  ToWriter,
} from '../common/export-file';
import { type ExportNameParts, exportFileName, safeSheetName, unlike, withTime } from '../common/names';

export interface ExportOptions {
  /** The folder; the user's own unless given. */
  filePath?: string;
  fileType?: ExportType;
  /** Packs all files into one archive of this name. */
  zipName?: string;
  /** Names end with the time. */
  fileNameJoinTime?: boolean;
  files?: readonly ExportFileSpec[];
  /** Ends the export. What isn't whole by then is removed. */
  signal?: AbortSignal;
}

/** What a panel's file is called, without the time. */
export function transformExportFileName(parts: ExportNameParts = {}): string {
  const menu = User.PB_USERMENU[String(User.PB_GPARAMS.g_third_menuid)];
  return exportFileName(parts, textOf(menu?.['menucaption']));
}

/** Where files go unless the user says otherwise. */
export function exportFolder(): string {
  const { appPaths } = (window as unknown as { OB: { appPaths: { downloads?: string } } }).OB;
  return textOf(host.prefs.getPref('QueryPanelExportConfig')['filePath']) || (appPaths.downloads ?? '');
}

/** Milliseconds that the page works on an export before others get their turn. */
const SLICE = 10;
/** Milliseconds between two reports of how far it is. */
const REPORT = 200;
/** Pieces that are on their way to the disk. */
const AHEAD = 2;

/**
 * Writes lists into files. The page only turns rows into cells, a few at a time, so that trading goes on meanwhile. Tells
 * of its progress, and last with `isIdle` of everything; answers that too. Never rejects.
 */
export async function exportMethod(
  options: ExportOptions,
  callback: (report: ExportReport) => void = () => {},
): Promise<Partial<ExportResult>> {
  const { fileType = 'xlsx', files = [], fileNameJoinTime = true, signal } = options;
  const now = new Date();
  const named = (name = '') => (fileNameJoinTime ? withTime(name, now) : name);
  let line: WriterLine | undefined;
  try {
    const specs: LoadedSpec[] = [];
    for (const spec of files) {
      const name = named(spec.fileName ?? spec.getFileName?.());
      const rows = spec.data ?? (await spec.getData?.()) ?? [];
      specs.push({ ...spec, name, group: fileType === 'xlsx' ? named(spec.groupName) : '', rows });
    }
    signal?.throwIfAborted();
    const books = booksOf(specs);
    const settledFiles: SettledFile[] = [];
    const resultOf = () => ({
      settledFiles: [...settledFiles],
      totalFile: options.zipName ? 1 : books.length,
      totalData: settledFiles.reduce((sum, { totalData }) => sum + totalData, 0),
      errmsg: settledFiles.find(({ errmsg }) => errmsg)?.errmsg,
    });
    const order = { folder: options.filePath || exportFolder(), fileType, zipName: named(options.zipName) };
    line = new WriterLine(order, signal, (file) => {
      settledFiles.push(file);
      callback({ ...resultOf(), isIdle: false });
    });
    const hasMilliseconds = host.prefs.getPref('timeExport')['value'] === 'millisecond';
    const total = specs.reduce((sum, { rows }) => sum + ('length' in rows ? Number(rows.length) : Number.NaN), 0);
    const feed = new Feed(line, hasMilliseconds, (written) =>
      callback({ isIdle: false, written, ...(total && { part: written / total }) }),
    );
    for (const book of books) await feed.book(book);
    await line.end();
    const result = resultOf();
    callback({ ...result, isIdle: true });
    return result;
  } catch (error) {
    const errmsg = errorText(error);
    if (!signal?.aborted) processLog.error('[ExportPopup][exportMethod] error:', errmsg);
    callback({ errmsg, isIdle: true });
    return { errmsg };
  } finally {
    line?.close();
  }
}

interface LoadedSpec extends ExportFileSpec {
  name: string;
  group: string;
  rows: ExportRows;
}

/** Sheets by the workbook that they stand in, in the order of the files. */
function booksOf(specs: readonly LoadedSpec[]): LoadedSpec[][] {
  const books = new Map<unknown, LoadedSpec[]>();
  for (const spec of specs) {
    const book = spec.group || spec;
    books.set(book, [...(books.get(book) ?? []), spec]);
  }
  return [...books.values()];
}

/** Turns sheets into cells. */
class Feed {
  private written = 0;
  private toldAt = 0;

  constructor(
    private readonly line: WriterLine,
    private readonly hasMilliseconds: boolean,
    private readonly tell: (written: number) => void,
  ) {}

  async book(specs: readonly LoadedSpec[]): Promise<void> {
    const [first] = specs;
    this.line.send({ k: 'file', name: first?.group || first?.name || '' });
    const taken = new Set<string>();
    for (const [at, spec] of specs.entries()) {
      const name = unlike(safeSheetName(spec.sheetName || `sheet${at + 1}`), taken, 31);
      await this.sheet(name, spec);
    }
    this.line.send({ k: 'fileEnd' });
  }

  private async sheet(name: string, spec: LoadedSpec): Promise<void> {
    const { columns, viewOf = (row: TradeRow) => row, sheetMethod } = spec;
    const cells = cellsOf(columns, this.hasMilliseconds);
    // who lays out a sheet by himself sees all of it
    const rows = sheetMethod ? (await allOf(spec.rows)).map(viewOf) : spec.rows;
    const own = sheetMethod?.({ columns, data: rows as TradeRow[] });
    this.line.send({ k: 'sheet', looks: looksOf(name, spec, own) });
    let total = 0;
    if (own?.sheetData) {
      await this.line.rows(own.sheetData.map((line) => line.map(plainCell)));
      total = Array.isArray(rows) ? rows.length : 0;
    } else {
      await this.line.rows([columns.map(({ label }) => label)]);
      const view = sheetMethod ? (row: TradeRow) => cells(row) : (row: TradeRow) => cells(viewOf(row));
      if (Symbol.asyncIterator in rows) for await (const part of rows) total += await this.send(part, view);
      else total = await this.send(rows, view);
    }
    if (own?.footer) await this.line.rows(own.footer);
    this.line.send({ k: 'sheetEnd', totalData: own?.totalData ?? total });
  }

  private async send(rows: Iterable<TradeRow>, cellsOf: (row: TradeRow) => Cell[]): Promise<number> {
    let total = 0;
    let part: Cell[][] = [];
    let end = performance.now() + SLICE;
    const flush = async () => {
      await this.line.rows(part);
      await othersFirst();
      this.written += part.length;
      if (performance.now() < this.toldAt + REPORT) return;
      this.toldAt = performance.now();
      this.tell(this.written);
    };
    for (const row of rows) {
      part.push(cellsOf(row));
      total++;
      if (performance.now() < end) continue;
      await flush();
      part = [];
      end = performance.now() + SLICE;
    }
    if (part.length) await flush();
    return total;
  }
}

/** Resolves when the page has nothing else to do, and nothing to draw. */
function othersFirst(): Promise<void> {
  const { scheduler } = window as unknown as { scheduler: { postTask(run: () => void, how: object): Promise<void> } };
  return scheduler.postTask(() => {}, { priority: 'background' });
}

async function allOf(rows: ExportRows): Promise<TradeRow[]> {
  if (!(Symbol.asyncIterator in rows)) return [...rows];
  const all: TradeRow[] = [];
  for await (const part of rows) for (const row of part) all.push(row);
  return all;
}

/** A cell may come as an object that has its value. */
function plainCell(cell: unknown): Cell {
  const value = isRecord(cell) ? cell['v'] : cell;
  return typeof value === 'number' && Number.isFinite(value) ? value : textOf(value);
}

const PIXELS_A_CHARACTER = 7;
const WIDEST = 60;

function looksOf(name: string, { columns }: ExportFileSpec, own: SheetCustomization = {}): SheetLooks {
  const widths = columns.map(({ width, minWidth, label }) =>
    // a Chinese caption takes two characters a sign
    Math.min(WIDEST, Math.max((width ?? minWidth ?? 90) / PIXELS_A_CHARACTER, 2 * label.length + 2)),
  );
  return {
    name,
    widths: own.cols?.map(({ wpx, wch }) => wch ?? (wpx ? wpx / PIXELS_A_CHARACTER : undefined)) ?? widths,
    heights: own.rows?.map((row) => row?.hpt ?? (row?.hpx ? row.hpx * 0.75 : undefined)),
    headerLines: own.defaultStyleRows ?? [0],
    fonts: own.cellFontStyleInfo,
    merges: own.merges,
  };
}

/** The thread that writes. */
class WriterLine {
  private readonly worker;
  private underway = 0;
  private wake = () => {};
  private fault: Error | undefined;
  private hasEnded = false;

  constructor(order: ExportOrder, signal: AbortSignal | undefined, settled: (file: SettledFile) => void) {
    this.worker = pageContext().startWorker('export-writer', order);
    const { port } = this.worker;
    port.onClose(() => this.fail(new Error('导出中断，请重试')));
    signal?.addEventListener('abort', () => this.fail(new Error('导出已取消')));
    port.onMessage((message) => {
      const answer = message as FromWriter;
      if (answer.k === 'settled') settled(answer.file);
      else if (answer.k === 'taken') this.underway--;
      else this.hasEnded = true;
      this.wake();
    });
  }

  send(message: ToWriter): void {
    this.worker.port.postMessage(message);
  }

  /** Resolves when there is room for more. */
  async rows(rows: readonly (readonly Cell[])[]): Promise<void> {
    this.send({ k: 'rows', rows });
    this.underway++;
    await this.until(() => this.underway < AHEAD);
  }

  async end(): Promise<void> {
    this.send({ k: 'end' });
    await this.until(() => this.hasEnded);
  }

  close(): void {
    this.worker.terminate();
  }

  private async until(isSo: () => boolean): Promise<void> {
    while (!this.fault && !isSo()) {
      await new Promise<void>((resolve) => {
        this.wake = resolve;
      });
    }
    if (this.fault) throw this.fault;
  }

  private fail(fault: Error): void {
    this.fault ??= fault;
    this.wake();
  }
}
