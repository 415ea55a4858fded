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
  /** What makes finding records fast, and writing them slow. `clear` takes it away. */
  index(kind: RecordKind): Promise<void>;
  /** Removes all records of the kind. */
  clear(kind: RecordKind): Promise<void>;
}

export const recordKinds: Readonly<Record<string, RecordKind>> = {
  'mini.asset': 'miniAsset',
  'mini.algo': 'miniInstr',
  'mini.order': 'miniOrder',
  'mini.match': 'miniMatch',
  'mini.stkhold': 'miniStkhold',
  'mini.credit.contract': 'miniCreditContract',
  'credit.contract': 'creditContract',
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
const LONGEST_PAUSE_MS = 8000;
/**
 * As many records of a topic are written at once, and not more are collected: what else comes is kept as the firm's own
 * bytes by the thread's port, which takes a fraction of the room.
 */
const ROWS_A_WRITE = 500;
/** Records of one topic that wait for a disk which takes nothing. With more, the oldest are given up. */
const MOST_WAITING = 20_000;

/** A row that waits, and the place in the order of arrival from which its record has been waiting. */
interface Entry {
  row: TradeRow;
  place: number;
}

/** Rows of one topic in the order of their places. */
interface Queue {
  waiting: Map<unknown, Entry>;
  writing: readonly Entry[];
  isBusy: boolean;
  /** Its table holds what an earlier user was sent. */
  isForeign: boolean;
  isIndexed: boolean;
}

/**
 * Stores pushed records: what comes in 50 ms is written together, each topic by itself, and of several rows of one
 * record the last. While the disk takes nothing they wait. A row that can't be stored never keeps others from it.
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
  private session = 0;
  /** The login's many records are there: from now on the tables are read more than written. */
  private isComplete = false;
  private marks: { place: number; reached: () => void }[] = [];

  constructor(
    private readonly clock: Clock,
    private readonly store: RecordStore,
    private readonly onWritten: (topic: string) => void,
    /** Rows were given up, and the disk takes some again: now all can be sent anew. */
    private readonly onRecovered: () => void,
    /** The disk takes nothing of the topic. `onWritten` follows when it has. */
    private readonly onRefused: (topic: string) => void,
  ) {
    for (const topic in recordKinds) void this.prepare(topic).catch(() => {}); // the first write tries again and tells
  }

  /** Another login: its user gets all records anew, and none of what was there. */
  begin(uid: unknown): void {
    this.uid = uid;
    this.hasLost = false;
    this.session++;
    this.isComplete = false;
    this.marks = [];
    const foreign = () => ({ waiting: new Map(), isForeign: true, isIndexed: false });
    for (const topic in recordKinds) Object.assign(this.queueOf(topic), foreign());
    this.plan();
  }

  /** All that the firm sends at a login has been added. */
  complete(): void {
    this.isComplete = true;
    this.plan();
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
      for (const [topic, queue] of this.queues) if (this.hasWork(queue) && !queue.isBusy) void this.write(topic);
    });
  }

  /** Until nothing waits any more, also of what comes meanwhile. */
  private async write(topic: string): Promise<void> {
    const queue = this.queueOf(topic);
    queue.isBusy = true;
    const isRead = !PB_MSG.TOPICS_NO_SEND.includes(topic);
    let written = 0;
    let isRefused = false;
    let pause = RETRY_MS;
    while (this.hasWork(queue)) {
      queue.writing = take(queue.waiting, ROWS_A_WRITE);
      const isWritten = await this.tryToWrite(topic, queue);
      if (isWritten) written += queue.writing.length;
      queue.writing = [];
      this.checkMarks();
      if (isWritten) {
        pause = RETRY_MS;
        if (this.hasLost) this.onRecovered();
      } else {
        isRefused = true;
        if (isRead) this.onRefused(topic);
        await sleep(this.clock, pause);
        pause = Math.min(2 * pause, LONGEST_PAUSE_MS);
      }
    }
    queue.isBusy = false;
    if (isRead && (written || isRefused)) this.onWritten(topic);
  }

  private async tryToWrite(topic: string, queue: Queue): Promise<boolean> {
    const { session } = this;
    try {
      await this.prepare(topic);
      if (session === this.session) await this.upsert(topic, queue.writing);
      if (session === this.session) await this.index(topic, queue);
      return true;
    } catch (error) {
      if (session !== this.session) return true;
      this.putBack(queue);
      const lost = this.giveUp(queue.waiting);
      processLog.error('[数据插入err]', topic, `${queue.waiting.size} rows wait, ${lost} were given up:`, error);
      return false;
    }
  }

  private async index(topic: string, queue: Queue): Promise<void> {
    const { session } = this;
    if (queue.waiting.size || !this.lacksIndex(queue)) return;
    await this.store.index(recordKinds[topic]!);
    queue.isIndexed = session === this.session;
  }

  private hasWork(queue: Queue): boolean {
    return queue.waiting.size > 0 || queue.isForeign || this.lacksIndex(queue);
  }

  private lacksIndex({ isIndexed }: Queue): boolean {
    return this.isComplete && !isIndexed;
  }

  /** Looks for the row that can't be stored, and leaves it out. Throws when it is not for the rows that nothing is. */
  private async upsert(topic: string, entries: readonly Entry[]): Promise<void> {
    if (!entries.length) return;
    try {
      const records = entries.map(({ row }) => storedRecord(topic, row, this.uid));
      await this.store.upsert(recordKinds[topic]!, records);
    } catch (error) {
      if (!isFaultOfRows(error)) throw error;
      if (entries.length === 1) {
        return processLog.error('[数据插入err] a row that cannot be stored', topic, entries[0]?.row['kid'], error);
      }
      const half = entries.length >> 1;
      await this.upsert(topic, entries.slice(0, half));
      await this.upsert(topic, entries.slice(half));
    }
  }

  /** To their places, with what is newer by now. */
  private putBack(queue: Queue): void {
    const { writing, waiting } = queue;
    const back = new Map<unknown, Entry>();
    for (const { row, place } of writing) back.set(row['kid'], { row: waiting.get(row['kid'])?.row ?? row, place });
    for (const [kid, entry] of waiting) if (!back.has(kid)) back.set(kid, entry);
    queue.waiting = back;
  }

  /** The last ones stay: with them it shows when the disk takes rows again. */
  private giveUp(waiting: Map<unknown, Entry>): number {
    const lost = waiting.size > MOST_WAITING ? waiting.size - ROWS_A_WRITE : 0;
    take(waiting, lost);
    this.hasLost ||= lost > 0;
    return lost;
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
    const queue = this.queueOf(topic);
    const kind = recordKinds[topic]!;
    if (!this.tables.has(topic)) await this.store.createTable(kind);
    this.tables.add(topic);
    if (!queue.isForeign) return;
    // a login that comes meanwhile has it cleared again
    queue.isForeign = false;
    try {
      await this.store.clear(kind);
    } catch (error) {
      queue.isForeign = true;
      throw error;
    }
  }

  private queueOf(topic: string): Queue {
    const known = this.queues.get(topic);
    if (known) return known;
    const queue = { waiting: new Map(), writing: [], isBusy: false, isForeign: false, isIndexed: false };
    this.queues.set(topic, queue);
    return queue;
  }
}

/** Of the disk's faults, and those of other programs, it is not known how long they last. */
function isFaultOfRows(error: unknown): boolean {
  const { code } = Object(error) as { code?: unknown };
  return (
    error instanceof TypeError || error instanceof RangeError || /^SQLITE_(CONSTRAINT|MISMATCH|TOOBIG)/.test(`${code}`)
  );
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
