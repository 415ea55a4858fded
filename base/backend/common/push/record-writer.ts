import { type Clock, sleep } from '../../../core/common/clock';
import { processLog } from '../../../core/common/process-log';
import type { TradeRow } from '../../../core/common/trade/row';
import { PB_MSG } from '../../../core/common/vocabulary/function-ids';
import type { RecordKind } from '../sqlite/trade-record-schema';
import { storedRecord } from './record-fields';

/** The local tables of trade records. */
export interface RecordStore {
  createTable(kind: RecordKind): Promise<void>;
  /** New records are added, stored ones replaced, all of them or none. */
  upsert(kind: RecordKind, rows: readonly object[]): Promise<void>;
}

export const recordKinds: Readonly<Record<string, RecordKind>> = {
  'mini.asset': 'miniAsset',
  'mini.algo': 'miniInstr',
  'mini.order': 'miniOrder',
  'mini.match': 'miniMatch',
  'mini.stkhold': 'miniStkhold',
  'mini.credit.contract': 'miniCreditContract',
  order: 'order',
  match: 'match',
  asset: 'asset',
  stkhold: 'stkhold',
  instr: 'instr',
  multit0stkhold: 'multit0stkhold',
  algotask: 'algotask',
};

const COLLECT_MS = 50;
const RETRY_MS = 1000;
/** Writing blocks the thread that also holds the connection, so a long list is written bit by bit. */
const ROWS_A_WRITE = 500;

/**
 * Stores pushed records: what comes in 50 ms is written together, each topic by itself, and of several rows of one
 * record the last. A write that fails is tried once more and never keeps later rows from being stored.
 */
export class RecordWriter {
  /** The user whose share in instructions is stored. */
  uid: unknown = 0;
  private readonly waiting = new Map<string, Map<unknown, TradeRow>>();
  private readonly writing = new Set<string>();
  private readonly tables = new Set<string>();
  private readonly failedOnce = new WeakSet<TradeRow>();
  private isPlanned = false;

  constructor(
    private readonly clock: Clock,
    private readonly store: RecordStore,
    private readonly onWritten: (topic: string) => void,
  ) {
    for (const topic in recordKinds) void this.prepare(topic).catch(() => {}); // the first write tries again and tells
  }

  add(topic: string, rows: readonly TradeRow[]): void {
    if (!rows.length || !recordKinds[topic]) return;
    const waiting = this.waitingOf(topic);
    for (const row of rows) waiting.set(row['kid'], row);
    this.plan();
  }

  private plan(): void {
    if (this.isPlanned) return;
    this.isPlanned = true;
    this.clock.after(COLLECT_MS, () => {
      this.isPlanned = false;
      for (const [topic, rows] of this.waiting) if (rows.size && !this.writing.has(topic)) void this.write(topic);
    });
  }

  /** Until nothing waits any more, also of what comes meanwhile. */
  private async write(topic: string): Promise<void> {
    this.writing.add(topic);
    const waiting = this.waitingOf(topic);
    let written = 0;
    while (waiting.size) {
      const rows = take(waiting, ROWS_A_WRITE);
      const isWritten = await this.tryToWrite(topic, rows);
      if (isWritten) written += rows.length;
      if (waiting.size) await sleep(this.clock, isWritten ? 0 : RETRY_MS);
    }
    this.writing.delete(topic);
    if (written && !PB_MSG.TOPICS_NO_SEND.includes(topic)) this.onWritten(topic);
  }

  private async tryToWrite(topic: string, rows: readonly TradeRow[]): Promise<boolean> {
    try {
      await this.prepare(topic);
      const records = rows.map((row) => storedRecord(topic, row, this.uid));
      await this.store.upsert(recordKinds[topic]!, records);
      return true;
    } catch (error) {
      const again = rows.filter((row) => !this.failedOnce.has(row));
      const lost = rows.length - again.length;
      processLog.error('[数据插入err]', topic, `${again.length} rows are tried again, ${lost} are not stored:`, error);
      const waiting = this.waitingOf(topic);
      for (const row of again) {
        this.failedOnce.add(row);
        if (!waiting.has(row['kid'])) waiting.set(row['kid'], row);
      }
      return false;
    }
  }

  private async prepare(topic: string): Promise<void> {
    if (this.tables.has(topic)) return;
    await this.store.createTable(recordKinds[topic]!);
    this.tables.add(topic);
  }

  private waitingOf(topic: string): Map<unknown, TradeRow> {
    const known = this.waiting.get(topic);
    if (known) return known;
    const rows = new Map<unknown, TradeRow>();
    this.waiting.set(topic, rows);
    return rows;
  }
}

function take(rows: Map<unknown, TradeRow>, count: number): TradeRow[] {
  const taken: TradeRow[] = [];
  for (const [kid, row] of rows) {
    if (taken.length === count) break;
    taken.push(row);
    rows.delete(kid);
  }
  return taken;
}
