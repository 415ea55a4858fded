import { textOf } from '@ob/trade';
import { parseOrderCsv } from '../common/order-csv';
import { kindOfName, type TakenFile } from '../common/order-kinds';
import { decode } from './file-text';

/** A file that was taken, until it is handed over. */
interface Reading {
  readonly done: Promise<void>;
  end(): void;
  /** The orders or tasks that it is about, as far as it is written; made when somebody asks. */
  names: ReadonlySet<string> | undefined;
  content: Buffer | Error;
}

/** What rows call them. */
const NAMES = ['local_task_no', 'local_report_no', 'local_group_no', 'local_no'];

/**
 * Who writes slowly is waited for, and nobody else with him. But what is about the same order or task is handed over as it was taken: a
 * cancel before its order would find nothing, and the order go out after it. Of changes of tasks the later one has to hold, whatever the
 * earlier file will still name; what stops a task doesn't wait for them.
 */
export class FileTurns {
  private readonly readings = new Map<TakenFile, Reading>();

  /** Takes its place, and keeps it when it has grown. */
  put(file: TakenFile, content: Buffer | Error): void {
    const known = this.readings.get(file);
    if (known) Object.assign(known, { content, names: undefined });
    else this.readings.set(file, { ...newEnd(), names: undefined, content });
  }

  end(file: TakenFile): void {
    this.readings.get(file)?.end();
    this.readings.delete(file);
  }

  /** What is handed over before it. */
  before(file: TakenFile): Promise<void>[] {
    const own = this.readings.get(file)!;
    const kind = kindOfName(file.name)?.kind;
    const found: Promise<void>[] = [];
    for (const [{ name }, one] of this.readings) {
      if (one === own) break;
      const isChange = kindOfName(name)?.kind === 'task_modify';
      if (isChange && kind === 'task_cancel') continue;
      if ((isChange && kind === 'task_modify') || areAlike(namesOf(one), namesOf(own))) found.push(one.done);
    }
    return found;
  }
}

function newEnd(): Pick<Reading, 'done' | 'end'> {
  let end = () => {};
  const done = new Promise<void>((resolve) => {
    end = resolve;
  });
  return { done, end };
}

function namesOf(reading: Reading): ReadonlySet<string> {
  reading.names ??= namesIn(reading.content);
  return reading.names;
}

function namesIn(content: Buffer | Error): ReadonlySet<string> {
  if (content instanceof Error) return new Set();
  // what isn't UTF-8 reads otherwise, but everywhere alike
  const { lines } = parseOrderCsv(decode(content, 'utf8'));
  const names = lines.flatMap(({ row }) =>
    NAMES.flatMap((name) => (row[name] ? `${textOf(row['projectid'])}:${textOf(row[name])}` : [])),
  );
  return new Set(names);
}

function areAlike(one: ReadonlySet<string>, other: ReadonlySet<string>): boolean {
  const [few, many] = one.size < other.size ? [one, other] : [other, one];
  for (const name of few) if (many.has(name)) return true;
  return false;
}
