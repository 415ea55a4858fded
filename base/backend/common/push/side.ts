import { pack } from '../../../../shell/common/packed';
import type { Channel, Port } from '../../../../shell/common/types';
import type { Clock } from '../../../core/common/clock';
import { processLog } from '../../../core/common/process-log';
import type { OpenSocket } from '../../../core/common/socket';
import { isRecord, type TradeRow } from '../../../core/common/trade/row';
import { AppConstants } from '../../../core/common/vocabulary/app-constants';
import { PB_TOPIC } from '../../../core/common/vocabulary/function-ids';
import { type FromPushSide, PUSH_CHANNELS, RECORDS_STORED, type TransportReport } from '../envelope';
import { AdminDataHandler } from './admin-handler';
import { PBAgent } from './agent';
import type { PushItem } from './batches';
import { PushConnection, type Wire } from './connection';
import { RowFeed } from './feed';
import type { Recorder, RecorderEvents } from './recorder';
import { TopicRows } from './topic-rows';
import { TradeDataHandler } from './trade-handler';

const { channelName, type } = AppConstants.tradeRecordDB;

export interface PushSideHost {
  readonly clock: Clock;
  readonly openSocket: OpenSocket;
  readonly wire: Wire;
  /** Keeps the local tables. */
  openRecorder(events: RecorderEvents): Recorder;
  /** The receive process, rather than the back-end worker. */
  readonly isProcess: boolean;
  channel(name: string): Channel;
  /** To the trading window, about the connection. */
  report(report: TransportReport): void;
  /** To the trading window. */
  post(message: FromPushSide | { buffer: PushItem[] }): void;
  /** New rows of the compact topics. */
  onCompactRows?(topic: string, rows: readonly TradeRow[]): void;
}

/** The trading window's line to the firm, and all that happens to what comes over it. One code for two places. */
export function createPushSide(host: PushSideHost) {
  const { clock, isProcess } = host;
  const written = host.channel(channelName);
  const channel = host.channel(PUSH_CHANNELS.agent);
  const recorder = host.openRecorder({
    onWritten: (topic) => written.postMessage({ topic, type: type.dbUpdate }),
    onRefused: (topic) => written.postMessage({ topic, type: type.dbRefused }),
    onStored(payload) {
      // The window says it when it has all that went before: what waits here, or is on its way, ends with this process.
      if (!agent.hasPassedAll) return;
      handler.flush();
      host.post({ type: RECORDS_STORED, payload });
    },
    onIncomplete: () => channel.postMessage({ type: 'LOAD_AGAIN' }),
    onMarked: (mark) => feed.stored(mark),
  });
  channel.onMessage((data) => recorder.receive({ type: 'agent', data }));
  const feed = new RowFeed(clock, (mark) => recorder.receive({ type: 'mark', data: mark }));
  const rows = new TopicRows();
  const handler = new TradeDataHandler({
    clock,
    rows,
    post(batch) {
      if (isProcess) for (const item of batch.buffer) item.recvToTradeSendTime = clock.now();
      host.post(batch);
    },
    onCompactRows: (topic, compactRows) => host.onCompactRows?.(topic, compactRows),
    onRows: (topic, newRows, mid) => feed.send(topic, newRows, mid),
  });
  const agent = new PBAgent({
    clock,
    rows,
    handler,
    channel,
    holdsUntilLoaded: true,
    isSecond: isProcess,
    onLoading() {
      host.post({ type: RECORDS_STORED, payload: undefined });
      feed.loading();
    },
    onLogin: (data) => recorder.receive({ type: 'login', data: { data } }),
  });
  const connection = new PushConnection({
    ...host,
    agent,
    side: isProcess ? '进程' : '线程',
    onPush: (data) => recorder.receive({ type: 'push', data }),
    onLine: () => recorder.receive({ type: 'line', data: undefined }),
  });
  host.channel(PUSH_CHANNELS.forwarded).onMessage((message) => {
    if (agent.isReceiver) connection.forwarded(message);
  });
  return { connection, handler, recorder, feed };
}

/** The same for the administration window, which keeps no records of trades. */
export function createAdminSide(host: Omit<PushSideHost, 'openRecorder' | 'isProcess' | 'onCompactRows'>) {
  const agent = new PBAgent({
    clock: host.clock,
    rows: new TopicRows(),
    handler: new AdminDataHandler((message) => host.post(message)),
    channel: host.channel(PUSH_CHANNELS.agent),
    holdsUntilLoaded: false,
    isSecond: true,
    onLoading() {},
  });
  return { connection: new PushConnection({ ...host, agent, side: '线程' }) };
}

/** Messages that wait while nobody is there. More come only when the window is gone for good. */
const MOST_WAITING = 5000;

/** Everybody who is sent data. What comes before the first port waits for it. */
export class PortGroup {
  private readonly ports = new Set<Port>();
  private waiting: unknown[] = [];

  add(port: Port): void {
    this.ports.add(port);
    port.onClose(() => void this.ports.delete(port));
    const waiting = this.waiting;
    this.waiting = [];
    for (const message of waiting) port.postMessage(message);
  }

  post(message: unknown): void {
    const packed = isRecord(message) && message['buffer'] && !isShortAnswer(message) ? pack(message) : message;
    for (const port of this.ports) port.postMessage(packed);
    if (this.ports.size || this.waiting.push(packed) <= MOST_WAITING) return;
    processLog.error('[ports] nobody takes what the firm sends, messages dropped:', this.waiting.length);
    this.waiting = [];
  }
}

const SHORT_BYTES = 4096;

/** Somebody waits for it, and text is made and read sooner than bytes as long as there is little of it. */
function isShortAnswer({ buffer }: TradeRow): boolean {
  const [item, more] = buffer as PushItem[];
  if (more || item?.type !== PB_TOPIC.JSON_CALL) return false;
  const { data } = item.payload;
  // an answer that is kept on disk, or came zipped, is many times as long as its frame
  return isRecord(data) && data['zip_flag'] !== '1' && Number(data['byteLen']) < SHORT_BYTES;
}
