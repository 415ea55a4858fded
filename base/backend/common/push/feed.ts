import { pack } from '../../../../shell/common/packed';
import type { Port } from '../../../../shell/common/types';
import type { Clock } from '../../../core/common/clock';
import type { TradeRow } from '../../../core/common/trade/row';
import { PB_TOPIC } from '../../../core/common/vocabulary/function-ids';
import { RECORDS_LOADING, RECORDS_STORED } from '../envelope';

interface Reader {
  readonly port: Port;
  readonly topics: ReadonlySet<string>;
  waiting: { topic: string; data: TradeRow[]; mid: number }[];
  /** It is told when the tables hold what came before. */
  mark: number;
}

const COLLECT_MS = 20;

/**
 * New records for task workers that live on them, straight from where they come in: a window never passes them on, and isn't
 * sent the compact ones. A reader reads the local tables first, when it is told that they hold all that came before it was
 * there (`RECORDS_STORED`), and hears of each later load (`RECORDS_LOADING`), after which it is told again.
 */
export class RowFeed {
  private readonly readers = new Set<Reader>();
  private isPlanned = false;
  private lastMark = 0;

  constructor(
    private readonly clock: Clock,
    /** Asks for `stored` with this number, once the tables hold all that has come until now. */
    private readonly ask: (mark: number) => void,
  ) {}

  add(port: Port, topics: readonly string[]): void {
    const reader: Reader = { port, topics: new Set(topics), waiting: [], mark: 0 };
    this.readers.add(reader);
    port.onClose(() => void this.readers.delete(reader));
    this.mark([reader]);
  }

  /** `mid` tells what is newer, as that of a record in the tables does. */
  send(topic: string, data: TradeRow[], mid: number): void {
    for (const reader of this.readers) {
      if (!reader.topics.has(topic)) continue;
      reader.waiting.push({ topic, data, mid });
      this.plan();
    }
  }

  /** Everybody's records are sent anew. */
  loading(): void {
    for (const { port } of this.readers) port.postMessage({ type: RECORDS_LOADING });
    this.mark([...this.readers]);
  }

  stored(mark: number): void {
    this.flush();
    for (const reader of this.readers) {
      if (!reader.mark || reader.mark > mark) continue;
      reader.mark = 0;
      reader.port.postMessage({ type: RECORDS_STORED });
    }
  }

  private mark(readers: readonly Reader[]): void {
    if (!readers.length) return;
    const mark = ++this.lastMark;
    for (const reader of readers) reader.mark = mark;
    // behind the message that is being read
    this.clock.after(0, () => this.ask(mark));
  }

  private plan(): void {
    if (this.isPlanned) return;
    this.isPlanned = true;
    this.clock.after(COLLECT_MS, () => this.flush());
  }

  private flush(): void {
    this.isPlanned = false;
    for (const reader of this.readers) {
      const { waiting, port } = reader;
      if (!waiting.length) continue;
      reader.waiting = [];
      port.postMessage(pack({ buffer: waiting.map((payload) => ({ type: PB_TOPIC.FINAL, payload })) }));
    }
  }
}
