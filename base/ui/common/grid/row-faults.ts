import { processLog } from '../../../core/common/process-log';
import type { Entry, Step } from './row-tree';

/** More kinds of faults than this tell nothing new. */
const MOST_TOLD = 50;

/** Where an owner's function fails for a row, that row says so and the others go on. The log gets each kind once. */
export class RowFaults {
  private readonly told = new Set<string>();

  constructor(private readonly gridName: () => string) {}

  /** How a step went for a row: the error, or nothing when it went well. */
  judge(entry: Entry, step: Step, error?: unknown): void {
    const reason = error === undefined ? '' : error instanceof Error ? error.message || error.name : String(error);
    entry.judge(step, reason);
    if (reason) this.tell(step, reason, error, entry.id);
  }

  /** Something that concerns no single row. */
  tell(step: Step, reason: string, error: unknown, id = ''): void {
    const kind = `${step} ${reason}`;
    if (this.told.has(kind) || this.told.size >= MOST_TOLD) return;
    this.told.add(kind);
    processLog.error(`[Table][Grid] ${this.gridName()} ${step}出错 ${id}`, error);
  }
}
