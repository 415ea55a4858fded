import type { Clock } from '@ob/trade';
import { type ExportRow, inOrder } from '../common/export-rows';
import type { CsvFile, CsvForm } from './csv-file';

export interface LiveFileHost {
  readonly clock: Clock;
  /** New states are added to it; else it is written anew. */
  readonly isAppended: boolean;
  /** It is written every now and then, and not whenever something has changed. */
  readonly isPulsed: boolean;
  /** Whose rows stand in it. */
  readonly accounts: ReadonlySet<string>;
  /** What all of the file is now. */
  list(): ExportRow[];
  form(): CsvForm;
  onAppended(rows: readonly ExportRow[]): void;
  /** Without an error it is over. */
  onTrouble(path: string, error?: unknown): void;
}

/** What keeps a file from being written often lasts: somebody looks at it. */
const PAUSE = 1000;
/** Who reads a file holds it for a moment: nobody has to see to that. */
const MOMENT = 5000;
/** A file that takes long is written less often. */
const SHARE = 10;

/**
 * A file that follows the rows of one kind. It begins whole, so that no row of an earlier run stands there twice; what comes
 * then is added, or the file written anew. A row waits until it is there.
 */
export class LiveFile {
  private readonly waiting = new Map<string, ExportRow>();
  private isWhole = true;
  /** Not there yet, or still as an earlier run has left it. */
  isNew = true;
  private notBefore = Number.NEGATIVE_INFINITY;
  private writing: Promise<void> | undefined;
  private failedSince: number | undefined;

  constructor(
    private readonly file: CsvFile,
    readonly host: LiveFileHost,
  ) {}

  get unwritten(): number {
    return this.isWhole ? Math.max(1, this.waiting.size) : this.waiting.size;
  }

  get path(): string {
    return this.file.path;
  }

  add(row: ExportRow): void {
    if (this.host.isAppended) this.waiting.set(row.kid, row);
    else this.isWhole = true;
  }

  /** Settles when nothing is written any more, also where it failed. */
  write(isLast = false): Promise<void> {
    const isDue = isLast || this.host.clock.passed() >= this.notBefore;
    if (this.unwritten && isDue) {
      this.writing ??= this.writeNow(isLast).finally(() => {
        this.writing = undefined;
      });
    }
    return this.writing ?? Promise.resolve();
  }

  /** Also what has come while it was written. */
  async finish(): Promise<void> {
    await this.writing;
    await this.write(true);
  }

  /** Says that its rows are those of now, if they are. */
  async touch(now: Date): Promise<void> {
    if (!this.unwritten) await this.file.touch(now);
  }

  private async writeNow(isLast: boolean): Promise<void> {
    const { clock, isAppended, list, form, onTrouble } = this.host;
    const { isWhole } = this;
    const taken = [...this.waiting.values()];
    const begun = clock.passed();
    this.isWhole = false;
    try {
      if (isWhole) await this.file.replace(linesOf(list()), form());
      else {
        await this.file.append(linesOf(inOrder([...taken])), form());
        this.host.onAppended(taken);
      }
      for (const row of taken) if (this.waiting.get(row.kid) === row) this.waiting.delete(row.kid);
      this.isNew = false;
      if (!isAppended) this.notBefore = clock.passed() + SHARE * (clock.passed() - begun);
      this.failedSince = undefined;
      onTrouble(this.path);
    } catch (error) {
      this.isWhole ||= isWhole;
      this.notBefore = clock.passed() + PAUSE;
      this.failedSince ??= begun;
      if (isLast || clock.passed() - this.failedSince >= MOMENT) onTrouble(this.path, error);
    }
  }
}

export const linesOf = (rows: readonly ExportRow[]) => rows.map(({ line }) => line);
