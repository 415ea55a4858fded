import type { Clock } from '../../../core/common/clock';
import { type Dataset, errorOf } from '../../../core/common/dataset';
import type { Disposable } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { isRecord, numberOf, type TradeRow, textOf } from '../../../core/common/trade/row';

// Long answers and pushes come in parts: each tells how many there are, its own number, and a piece of every table.

interface Table extends Partial<Dataset> {
  types?: unknown[];
}

export interface PartMessage {
  topic?: unknown;
  data: TradeRow;
}

interface Waiting {
  /** Tells of the whole message: the first part, or one that failed, without which the tables have a hole. */
  head: PartMessage;
  readonly parts: Map<number, Table[]>;
  readonly timer: Disposable;
}

const LIMIT_MS = 300_000;

export function isPart(message: unknown): message is PartMessage {
  return isRecord(message) && isRecord(message['data']) && message['data']['totalCounts'] !== undefined;
}

export class PartAssembler {
  private readonly waiting = new Map<string, Waiting>();

  /** `onGivenUp` hears of a message whose parts did not all come in time, as a message without tables. */
  constructor(
    private readonly clock: Clock,
    private readonly onGivenUp: (message: PartMessage) => void,
  ) {}

  /** The whole message with its last part. A part that comes again replaces the earlier one. */
  add(message: PartMessage): PartMessage | undefined {
    const { totalCounts, currSno, data } = message.data;
    const id = textOf(message.data['reqmsgid']);
    const entry = this.waiting.get(id) ?? this.begin(id, message);
    if (errorOf(message.data)) entry.head = message;
    entry.parts.set(numberOf(currSno), Array.isArray(data) ? data : []);
    if (entry.parts.size < Number(totalCounts)) return undefined;
    this.end(id);
    const parts = [...entry.parts].sort(([a], [b]) => a - b).map(([, tables]) => tables);
    const merged = merge(parts);
    const byteLen = new TextEncoder().encode(JSON.stringify(merged)).length;
    processLog.log('[parts] done', id, 'parts:', parts.length, 'rows:', merged[0]?.rows?.length ?? 0);
    return withData(entry.head, { data: merged, byteLen });
  }

  private begin(id: string, head: PartMessage): Waiting {
    const timer = this.clock.after(LIMIT_MS, () => {
      this.end(id);
      processLog.error('[parts] [TimeOut]', head.data['funcid'], id);
      this.onGivenUp(head);
    });
    const entry = { head, parts: new Map(), timer };
    this.waiting.set(id, entry);
    return entry;
  }

  private end(id: string): void {
    this.waiting.get(id)?.timer.dispose();
    this.waiting.delete(id);
  }
}

/** What a part tells of the whole message. */
export function withData({ topic, data }: PartMessage, more: TradeRow): PartMessage {
  const { reqmsgid, funcid, errcode, errno, errmsg, err, convert } = data;
  return { topic, data: { reqmsgid, funcid, errcode, errno, errmsg, err, convert, ...more } };
}

function merge(parts: readonly (readonly Table[])[]): Table[] {
  const count = Math.max(0, ...parts.map((tables) => tables.length));
  return Array.from({ length: count }, (_, index) => {
    const pieces = parts.flatMap((tables) => tables[index] ?? []);
    const { colnum, keys, types } = pieces[0] ?? {};
    const rownum = pieces.reduce((sum, piece) => sum + (Number(piece.rownum) || 0), 0);
    return { colnum, keys, types, rownum, rows: pieces.flatMap((piece) => piece.rows ?? []) };
  });
}
