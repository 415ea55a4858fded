/*
 * Keeps the latest log lines in memory, searches them from the newest back, and tells listeners of
 * new ones in batches. Listeners get no lines with the event, so they call find again.
 */
import { type Clock, type Disposable, Emitter } from '@ob/trade';

export interface LogLine {
  readonly sno: number;
  readonly time: string;
  readonly text: string;
  readonly isError: boolean;
}

const MOST = 5000;
const TOGETHER = 300;

/** The last lines of a log, for who looks at them while it grows. */
export class LogLines {
  private lines: LogLine[] = [];
  private last = 0;
  private readonly changed = new Emitter<void>();
  readonly onChange = this.changed.event;
  private telling: Disposable | undefined;

  constructor(private readonly clock: Pick<Clock, 'after'>) {}

  add(line: Omit<LogLine, 'sno'>): void {
    this.lines.push({ sno: ++this.last, ...line });
    // Cuts only past 10000 lines, back to 5000, so that not every new line copies the list. sno
    // counts on regardless.
    if (this.lines.length > 2 * MOST) this.lines = this.lines.slice(-MOST);
    // Lines added while a timer runs share its one event.
    this.telling ??= this.clock.after(TOGETHER, () => {
      this.telling = undefined;
      this.changed.fire();
    });
  }

  /** The newest first: those that have all words. */
  find(words: string, most: number): LogLine[] {
    // Without words every line matches.
    const wanted = words.split(/\s+/).filter(Boolean);
    const found: LogLine[] = [];
    for (let at = this.lines.length - 1; at >= 0 && found.length < most; at--) {
      const line = this.lines[at]!;
      if (wanted.every((word) => line.text.includes(word))) found.push(line);
    }
    return found;
  }
}
