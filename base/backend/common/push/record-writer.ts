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
/**
 * As many records of a topic are written at once, and not more are collected: what else comes is kept as the firm's own
 * bytes by the thread's port, which takes a fraction of the room.
 */
const ROWS_A_WRITE = 2000;

/** A row that waits, and the place in the order of arrival from which its record has been waiting. */
interface Entry {
  row: TradeRow;
  place: number;
  hasFailed?: boolean;
}

/** Rows of one topic in the order of their places. */
interface Queue {
  waiting: Map<unknown, Entry>;
  writing: readonly Entry[];
  isBusy: boolean;
}

/**
 * Stores pushed records: what comes in 50 ms is written together, each topic by itself, and of several rows of one
 * record the last. A write that fails is tried once more and never keeps later rows from being stored.
 */
export class RecordWriter {
  /** The user whose share in instructions is stored. */
  uid: unknown = 0;
  /** Rows were given up. Until all records are sent again, what came is not all in the tables. */
  hasLost = false;
  private readonly queues = new Map<string, Queue>();
  private readonly tables = new Set<string>();
  private isPlanned = false;
  private lastPlace = 0;
  private marks: { place: number; reached: () => void }[] = [];

  constructor(
    private readonly clock: Clock,
    private readonly store: RecordStore,
    private readonly onWritten: (topic: string) => void,
  ) {
    for (const topic in recordKinds) void this.prepare(topic).catch(() => {}); // the first write tries again and tells
  }

  add(topic: string, rows: readonly TradeRow[]): void {
    if (!rows.length || !recordKinds[topic]) return;
    const { waiting, isBusy } = this.queueOf(topic);
    for (const row of rows) {
      const entry = waiting.get(row['kid']);
      if (entry) entry.row = row;
      else waiting.set(row['kid'], { row, place: ++this.lastPlace });
    }
    if (waiting.size >= ROWS_A_WRITE && !isBusy) void this.write(topic);
    else this.plan();
  }

  /** Calls back when all that has been added until now is in the tables, or given up. */
  whenStored(reached: () => void): void {
    this.marks.push({ place: this.lastPlace, reached });
    this.checkMarks();
  }

  private plan(): void {
    if (this.isPlanned) return;
    this.isPlanned = true;
    this.clock.after(COLLECT_MS, () => {
      this.isPlanned = false;
      for (const [topic, { waiting, isBusy }] of this.queues) if (waiting.size && !isBusy) void this.write(topic);
    });
  }

  /** Until nothing waits any more, also of what comes meanwhile. */
  private async write(topic: string): Promise<void> {
    const queue = this.queueOf(topic);
    queue.isBusy = true;
    let written = 0;
    let isWritten = true;
    while (queue.waiting.size) {
      // on a disk that takes nothing any more rows must not pile up: all of them have their second try together
      queue.writing = take(queue.waiting, isWritten ? ROWS_A_WRITE : Number.POSITIVE_INFINITY);
      isWritten = await this.tryToWrite(topic, queue);
      if (isWritten) written += queue.writing.length;
      queue.writing = [];
      this.checkMarks();
      if (!isWritten) await sleep(this.clock, RETRY_MS);
    }
    queue.isBusy = false;
    if (written && !PB_MSG.TOPICS_NO_SEND.includes(topic)) this.onWritten(topic);
  }

  private async tryToWrite(topic: string, queue: Queue): Promise<boolean> {
    const { writing, waiting } = queue;
    try {
      await this.prepare(topic);
      const records = writing.map(({ row }) => storedRecord(topic, row, this.uid));
      await this.store.upsert(recordKinds[topic]!, records);
      return true;
    } catch (error) {
      const again = writing.filter((entry) => !entry.hasFailed);
      const lost = writing.length - again.length;
      this.hasLost ||= lost > 0;
      processLog.error('[数据插入err]', topic, `${again.length} rows are tried again, ${lost} are not stored:`, error);
      // back to their places, with what is newer by now
      const back = new Map<unknown, Entry>();
      for (const { row, place } of again) {
        const newer = waiting.get(row['kid']);
        back.set(row['kid'], { row: newer?.row ?? row, place, hasFailed: !newer });
      }
      for (const [kid, entry] of waiting) if (!back.has(kid)) back.set(kid, entry);
      queue.waiting = back;
      return false;
    }
  }

  private checkMarks(): void {
    if (!this.marks.length) return;
    let oldest = Number.POSITIVE_INFINITY;
    for (const { waiting, writing } of this.queues.values()) {
      const [first] = waiting.values();
      oldest = Math.min(oldest, first?.place ?? oldest, writing[0]?.place ?? oldest);
    }
    const reached = this.marks.filter(({ place }) => place < oldest);
    this.marks = this.marks.filter(({ place }) => place >= oldest);
    for (const mark of reached) mark.reached();
  }

  private async prepare(topic: string): Promise<void> {
    if (this.tables.has(topic)) return;
    await this.store.createTable(recordKinds[topic]!);
    this.tables.add(topic);
  }

  private queueOf(topic: string): Queue {
    const queue = this.queues.get(topic) ?? { waiting: new Map(), writing: [], isBusy: false };
    this.queues.set(topic, queue);
    return queue;
  }
}

function take(waiting: Map<unknown, Entry>, count: number): Entry[] {
  const taken: Entry[] = [];
  for (const [kid, entry] of waiting) {
    if (taken.length === count) break;
    taken.push(entry);
    waiting.delete(kid);
  }
  return taken;
}
