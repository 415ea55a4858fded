import { type Clock, onWaking } from '../../base/core/common/clock';
import { IPC_EVENTS } from '../../base/core/common/ipc-events';
import { safeJSONParse } from '../../base/core/common/json';
import { type Disposable, DisposableStore } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import type { ContentsId, Ipc } from '../../shell/common/types';

export interface AddOrderItem {
  /** The instruction's record key. */
  id: string;
  /** The instruction's record. */
  data?: unknown;
}

/** An instruction whose order is repeated at an interval, a number of times. */
export interface AddOrderEntry extends AddOrderItem {
  /** Seconds between two orders. */
  interval: number;
  /** Orders still to send. */
  left: number;
  /** The quantity of each. */
  num?: unknown;
}

interface Counted extends AddOrderEntry {
  /** Seconds since its last order was asked for. */
  timeout: number;
  /** Nobody has said yet whether its last order was sent. */
  isWaiting: boolean;
}

export type AddOrderBatch = Record<string, AddOrderItem>;

/** What the owner does when orders are due, have run out, or are given up. */
export interface AddOrderRequests {
  /** Whether anybody is there to take them. */
  isHeard(): boolean;
  sendAddOrder(batch: AddOrderBatch): void;
  sendStopAddOrder(batch: AddOrderBatch, autoflag: boolean): void;
  closeStopAddOrder(batch: AddOrderBatch, closeSystem: boolean): void;
}

/** Seconds from the last order until an entry counts as finished, once that was sent. */
const lastWait = 3;
/** Seconds until prices are live again after a sleep. */
const livePrices = 3;

/**
 * The clock of the automatic add-orders (追单). It counts in the main process, so that it goes on while the trading
 * window's page is loaded anew. The trading window decides what takes part and sends the orders. It says of each what came
 * of it: one that never left is asked for again, and until then no other.
 */
export class AutoAddOrder implements Disposable {
  private readonly entries = new Map<string, Counted>();
  private timer: Disposable | undefined;
  private waking: Disposable | undefined;
  private paused = false;

  constructor(
    private readonly clock: Clock,
    private readonly requests: AddOrderRequests,
  ) {}

  get size(): number {
    return this.entries.size;
  }

  init(): void {
    if (this.timer) return;
    processLog.info('[AutoAddOrder] init');
    // what comes due as the machine wakes would go out at prices from before it slept
    this.waking = onWaking(this.clock, () => {
      for (const entry of this.entries.values()) entry.timeout = -livePrices;
    });
    this.timer = this.clock.every(1000, () => this.tick());
  }

  start(): void {
    this.paused = false;
  }

  pause(): void {
    this.paused = true;
  }

  get(): AddOrderEntry[] {
    return [...this.entries.values()];
  }

  /** An entry that is there already is replaced and counts from 0. */
  add(entries: readonly AddOrderEntry[]): void {
    this.init();
    for (const entry of entries) {
      const isWaiting = this.entries.get(entry.id)?.isWaiting ?? false;
      this.entries.set(entry.id, { ...entry, timeout: 0, isWaiting });
    }
  }

  /** The last order of an entry was sent, or may have been, or never left. */
  answered(id: string, isUnsent: boolean): void {
    const entry = this.entries.get(id);
    if (!entry?.isWaiting) return;
    entry.isWaiting = false;
    if (isUnsent) entry.left++;
  }

  stop(batch: AddOrderBatch, notify = false, autoflag = false): void {
    for (const id of Object.keys(batch)) this.entries.delete(id);
    if (notify) this.requests.sendStopAddOrder(batch, autoflag);
  }

  close(closeSystem: boolean): void {
    this.requests.closeStopAddOrder(Object.fromEntries(this.entries), closeSystem);
  }

  /** Gives all entries up and says so. */
  clear(): void {
    this.close(false);
    this.remove();
  }

  /** Forgets all entries without a word. */
  remove(): void {
    this.entries.clear();
  }

  dispose(): void {
    this.waking?.dispose();
    this.timer?.dispose();
    this.timer = undefined;
  }

  private tick(): void {
    if (this.paused) return;
    for (const entry of this.entries.values()) entry.timeout++;
    // an order that nobody can send stays due, and is asked for once however long that lasts
    if (!this.requests.isHeard()) return;
    const due: AddOrderBatch = {};
    const finished: AddOrderBatch = {};
    for (const entry of this.entries.values()) {
      if (entry.isWaiting) continue;
      if (entry.left > 0 && entry.timeout >= entry.interval) {
        due[entry.id] = entry;
        entry.left--;
        entry.timeout = 0;
        entry.isWaiting = true;
      } else if (entry.left === 0 && entry.timeout >= lastWait) {
        finished[entry.id] = entry;
      }
    }
    this.stop(finished);
    tell('sendAddOrder', due, () => this.requests.sendAddOrder(due));
    tell('sendStopAddOrder', finished, () => this.requests.sendStopAddOrder(finished, true));
  }
}

/** Connects the clock with the trading window, which has an id for as long as a user can trade in it. */
export function serveAutoAddOrder(
  ipc: Ipc,
  clock: Clock,
  tradeWindow: () => ContentsId | undefined,
): { queue: AutoAddOrder } & Disposable {
  const request = (message: Record<string, unknown>) => {
    const target = tradeWindow();
    if (target !== undefined) ipc.sendTo(target, IPC_EVENTS.pb.ReqAutoAddOrderRmi, JSON.stringify(message));
    else processLog.error('[AutoAddOrder] no trading window, not sent:', message);
  };
  const queue = new AutoAddOrder(clock, {
    isHeard: () => tradeWindow() !== undefined,
    sendAddOrder: (datas) => request({ method: 'add', datas }),
    sendStopAddOrder: (datas, autoflag) => request({ method: 'stop', datas, autoflag }),
    closeStopAddOrder: (datas, closeSystem) => request({ method: 'close', datas, closeSystem }),
  });
  const owned = new DisposableStore();
  owned.add(queue);
  owned.add(ipc.on(IPC_EVENTS.pb.AutoAddOrderQueue, (_event, text) => guard('queue', () => obey(queue, record(text)))));
  // the quit dialog names what still runs
  owned.add(
    ipc.on(IPC_EVENTS.pb.ReqAutoAddOrderData, ({ senderId }, text) => {
      const running = { ...record(text), size: queue.size, datas: queue.get() };
      ipc.sendTo(tradeWindow() ?? senderId, IPC_EVENTS.pb.ResAutoAddOrderData, JSON.stringify(running));
    }),
  );
  return { queue, dispose: () => owned.dispose() };
}

function obey(queue: AutoAddOrder, message: Record<string, unknown>): void {
  const items = (Array.isArray(message['datas']) ? message['datas'] : []).map(record);
  switch (message['method']) {
    case 'add':
      return queue.add(items.flatMap(readEntry));
    case 'stop': {
      const named = items.map((item) => ({ ...item, id: String(item['id'] ?? '') }));
      return queue.stop(
        Object.fromEntries(named.map((item) => [item.id, item])),
        message['isSendStopAddOrder'] === true,
      );
    }
    case 'answered':
      for (const { id, isUnsent } of items) queue.answered(String(id), isUnsent === true);
      return;
    case 'pause':
      return queue.pause();
    case 'start':
      return queue.start();
    case 'clear':
      return queue.clear();
    case 'remove':
      return queue.remove();
    default:
      processLog.warn('[AutoAddOrder] unknown method', message['method']);
  }
}

/** One that cannot be counted would stay for ever, or order without end. */
function readEntry(item: Record<string, unknown>): AddOrderEntry[] {
  const [interval, left] = [Number(item['interval'] ?? Number.NaN), Number(item['left'] ?? Number.NaN)];
  if (item['id'] && interval >= 0 && Number.isInteger(left) && left >= 0) {
    return [{ ...item, id: String(item['id']), interval, left }];
  }
  processLog.error('[AutoAddOrder] entry left out', item);
  return [];
}

function record(value: unknown): Record<string, unknown> {
  const read = typeof value === 'string' ? safeJSONParse(value) : value;
  return typeof read === 'object' && read !== null ? { ...read } : {};
}

function tell(what: string, batch: AddOrderBatch, send: () => void): void {
  const ids = Object.keys(batch);
  if (ids.length === 0) return;
  processLog.info('[AutoAddOrder]', what, ids);
  guard(what, send);
}

/** One bad message or request never stops the clock. */
function guard(what: string, run: () => void): void {
  try {
    run();
  } catch (error) {
    processLog.error('[AutoAddOrder]', what, error);
  }
}
