import { type Disposable, Emitter, type RecordsNews, recordsNotes, textOf } from '@ob/trade';

export interface NewsLine {
  /** Without a payload the trading window has not answered. */
  pbCacheStore(func: string): Promise<{ readonly payload?: unknown }>;
  on(event: 'RecordsStateChange', listener: (state: unknown) => void): Disposable;
}

/** Whether the day's records are all on this machine, and new: the trading window knows, which keeps them. */
export class DayNews implements RecordsNews {
  note = '';
  private readonly changes = new Emitter<void>();
  readonly onChange = this.changes.event;
  private hasHeard = false;

  constructor(private readonly line: NewsLine) {
    line.on('RecordsStateChange', (state) => {
      this.hasHeard = true;
      this.take(state);
    });
  }

  /** What was the case before this page was there. */
  async ask(): Promise<void> {
    const { payload } = await this.line.pbCacheStore('getRecordsState');
    if (!this.hasHeard) this.take(payload);
  }

  private take(state: unknown): void {
    const note = (recordsNotes as Readonly<Record<string, string>>)[textOf(state)] ?? '';
    if (note === this.note) return;
    this.note = note;
    this.changes.fire();
  }
}
