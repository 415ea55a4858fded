import { type Disposable, Emitter, type RecordsNews, recordsNotes, textOf } from '@ob/trade';

export interface NewsLine {
  /** Without a payload the trading window has not answered. */
  pbCacheStore(func: string): Promise<{ readonly payload?: unknown }>;
  on(event: 'RecordsStateChange', listener: (state: unknown) => void): Disposable;
}

const REFUSED = '本机磁盘无法写入今日记录，列表可能不是最新，请检查磁盘空间';

/** Whether the day's records are all on this machine, and new: the trading window knows, and who writes them. */
export class DayNews implements RecordsNews {
  private state = '';
  private isRefused = false;
  private readonly changes = new Emitter<void>();
  readonly onChange = this.changes.event;
  private hasHeard = false;

  constructor(
    private readonly line: NewsLine,
    disk: { onRefusal(listener: (isRefused: boolean) => void): Disposable },
  ) {
    disk.onRefusal((isRefused) => {
      this.isRefused = isRefused;
      this.changes.fire();
    });
    line.on('RecordsStateChange', (state) => {
      this.hasHeard = true;
      this.take(state);
    });
  }

  get note(): string {
    return this.state || (this.isRefused ? REFUSED : '');
  }

  /** What was the case before this page was there. */
  async ask(): Promise<void> {
    const { payload } = await this.line.pbCacheStore('getRecordsState');
    if (!this.hasHeard) this.take(payload);
  }

  private take(state: unknown): void {
    const note = (recordsNotes as Readonly<Record<string, string>>)[textOf(state)] ?? '';
    if (note === this.state) return;
    this.state = note;
    this.changes.fire();
  }
}
