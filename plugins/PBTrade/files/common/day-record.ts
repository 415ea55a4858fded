import { FoProgressStatus, type TradeRow, textOf } from '@ob/trade';
import { type FileRecord, type LeftFile, type RowNo, readingOf } from './file-orders';
import { kindOfName, type OrderKind } from './order-kinds';

// What the record of a day says: its lines one after the other, and what follows from them. A line that was written holds,
// whatever ended the program afterwards.

/** A file that was taken, with its rows. Written before anybody hears of them. */
export interface FileLine {
  readonly t: 'file';
  /** Without its rows. */
  readonly record: FileRecord;
  /** The watched folder. Results go there. */
  readonly dir: string;
  readonly keys: readonly string[];
  readonly rows: readonly (readonly unknown[])[];
  /** Of lines of a growing file: how far it was read with them. */
  readonly grown?: Omit<GrownLine, 't'>;
}

export interface GrownLine {
  readonly t: 'grown';
  readonly path: string;
  readonly readTo: number;
  /** What follows up to here is about to be copied: it isn't handed over yet. */
  readonly copyTo?: number;
}

/** What has become of a file, as the window told. */
export interface StateLine {
  readonly t: 'state';
  readonly record: FileRecord;
}

/** Results of rows, as they are to stand in a result file. */
export interface ResultLine {
  readonly t: 'result';
  readonly kid: string;
  readonly nos: readonly RowNo[];
  /** How many that were sent succeeded and failed. */
  readonly done: number;
  readonly failed: number;
  readonly path: string;
  readonly kind: OrderKind['kind'];
  readonly lines: readonly string[];
}

/** The next `count` lines of a result file are about to be appended to it. */
export interface AppendLine {
  readonly t: 'append';
  readonly path: string;
  readonly count: number;
  /** Where the file ended, and what it gets there. */
  readonly at: number;
  readonly text: string;
  readonly code: string;
}

/** They are there. */
export interface AppendedLine {
  readonly t: 'appended';
  readonly path: string;
}

/** The first line of all. What was taken earlier than this may be missing. */
export interface BeginLine {
  readonly t: 'begin';
  /** As in names of files that were taken. */
  readonly moment: string;
}

export type RecordLine = BeginLine | FileLine | GrownLine | StateLine | ResultLine | AppendLine | AppendedLine;

export interface WaitingFile {
  readonly path: string;
  readonly kind: OrderKind['kind'];
  readonly lines: string[];
  /** What may stand in the file wholly, partly or not at all. */
  begun?: AppendLine | undefined;
}

export interface GrownFile {
  readTo: number;
  copyTo?: number | undefined;
  /** What went out today, as text, by the numbers of the rows. */
  readonly rows: Map<RowNo, string>;
}

interface KnownFile {
  readonly file: FileLine;
  record: FileRecord;
  /** How many rows of a name have no result yet. */
  readonly open: Map<RowNo, number>;
  readonly told: Set<RowNo>;
  done: number;
  failed: number;
}

export class DayRecord {
  begun = '';
  readonly files = new Map<string, KnownFile>();
  readonly results = new Map<string, WaitingFile>();
  private readonly grown = new Map<string, GrownFile>();

  /** `before`: that of the day before. Files may be written on over midnight. */
  constructor(private before?: DayRecord) {
    if (before) before.before = undefined;
  }

  apply(line: RecordLine): void {
    switch (line.t) {
      case 'begin':
        this.begun = line.moment;
        return;
      case 'file': {
        const open = new Map<RowNo, number>();
        for (const no of namesOf(line)) open.set(no, (open.get(no) ?? 0) + 1);
        if (line.grown) this.grow(line.grown, line);
        const { record } = line;
        const { successNum: done, failNum: failed } = record;
        this.files.set(record.kid, { file: line, record, open, told: new Set(), done, failed });
        return;
      }
      case 'grown':
        return this.grow(line);
      case 'state': {
        const known = this.files.get(line.record.kid);
        if (known) known.record = line.record;
        return;
      }
      case 'result':
        this.settle(line);
        this.waitingFor(line).lines.push(...line.lines);
        return;
      case 'append': {
        const waiting = this.results.get(line.path);
        if (waiting) waiting.begun = line;
        return;
      }
      case 'appended': {
        // it may be said twice
        const waiting = this.results.get(line.path);
        if (waiting?.begun) waiting.lines.splice(0, waiting.begun.count);
        if (waiting) waiting.begun = undefined;
      }
    }
  }

  /** Which of these rows have no result yet, by their places in the list. A row that the file doesn't have gets one. */
  withoutResult(kid: string, nos: readonly RowNo[]): number[] {
    const known = this.files.get(kid);
    if (!known) return nos.map((_no, place) => place);
    const left = new Map<RowNo, number>();
    return nos.flatMap((no, place) => {
      const count = left.get(no) ?? known.open.get(no) ?? (known.told.has(no) ? 0 : 1);
      left.set(no, count - 1);
      return count > 0 ? [place] : [];
    });
  }

  /** Numbers of the rows that a file had when it was read before. Its writer has gone on since. */
  usedIn({ name, began }: Pick<FileRecord, 'name' | 'began'>): Set<RowNo> {
    const parts = began ? [...(this.before?.files.values() ?? []), ...this.files.values()] : [];
    return new Set(
      parts
        .filter(({ record }) => record.name === name && readingOf(record) === began)
        .flatMap(({ file }) => namesOf(file)),
    );
  }

  /** A file that grows all day. */
  grownFile(path: string): GrownFile | undefined {
    return this.grown.get(path) ?? this.before?.grown.get(path);
  }

  /** Files as a window begins with them. */
  left(): LeftFile[] {
    return [...this.files.values()].map((known) => {
      const { keys } = known.file;
      const rows = openRows(known).map(
        (values): TradeRow => Object.fromEntries(keys.map((key, column) => [key, values[column] ?? ''])),
      );
      return { record: shown(known), rows };
    });
  }

  /** What the next day has to know of this one: files that aren't done, and lines that no result file has yet. */
  unfinished(): RecordLine[] {
    const files = [...this.files.values()].filter(({ open, record }) => open.size || !isOver(record));
    const results = [...this.results.values()].filter(({ lines }) => lines.length);
    return [
      ...files.map((known): FileLine => {
        const { grown: _grown, ...file } = known.file;
        return { ...file, record: shown(known), rows: openRows(known) };
      }),
      ...results.flatMap(({ path, kind, lines, begun }): RecordLine[] => [
        { t: 'result', kid: '', nos: [], done: 0, failed: 0, path, kind, lines: [...lines] },
        ...(begun ? [begun] : []),
      ]),
    ];
  }

  private grow({ path, readTo, copyTo }: Omit<GrownLine, 't'>, lines?: FileLine): void {
    const file = this.grownFile(path) ?? { readTo, rows: new Map() };
    this.grown.set(path, file);
    Object.assign(file, { readTo, copyTo });
    if (lines) for (const [index, no] of namesOf(lines).entries()) file.rows.set(no, rowText(lines.rows[index]));
  }

  private settle({ kid, nos, done, failed }: ResultLine): void {
    const known = this.files.get(kid);
    if (!known) return;
    // one answer for a whole text
    if (nos.includes('')) known.open.clear();
    for (const no of nos) {
      const count = known.open.get(no) ?? 0;
      if (count > 1) known.open.set(no, count - 1);
      else known.open.delete(no);
      known.told.add(no);
    }
    known.done += done;
    known.failed += failed;
  }

  private waitingFor({ path, kind }: ResultLine): WaitingFile {
    const waiting = this.results.get(path) ?? { path, kind, lines: [] };
    this.results.set(path, waiting);
    return waiting;
  }
}

function namesOf({ record, keys, rows }: FileLine): RowNo[] {
  const column = keys.indexOf(kindOfName(record.name)?.rowNo ?? '');
  return rows.map((values) => textOf(values[column]));
}

export const rowText = (values: readonly unknown[] | undefined) => JSON.stringify(values);

function openRows({ file, open }: KnownFile): FileLine['rows'] {
  const found = new Map<RowNo, number>();
  const names = namesOf(file);
  return file.rows.filter((_row, index) => {
    const no = names[index] ?? '';
    const count = (found.get(no) ?? 0) + 1;
    found.set(no, count);
    return count <= (open.get(no) ?? 0);
  });
}

const shown = ({ record, done, failed }: KnownFile): FileRecord => ({ ...record, successNum: done, failNum: failed });

const { complete, fail, cancel } = FoProgressStatus;
const isOver = ({ progressStatus }: FileRecord) => [complete, fail, cancel].some((status) => status === progressStatus);
