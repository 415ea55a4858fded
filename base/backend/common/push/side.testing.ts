/*
 * Sets up the push side from createPushSide in memory, with a test playing both the firm and the
 * trading window. Fake sockets and push() bring in what the firm says; tell() and command() bring
 * in what the window says. What the side sends out piles up in arrays that a test reads
 * afterwards, and the default recorder writes to maps instead of a database. The side and its
 * recorder share one manual clock, so a test must advance it before anything timed can happen.
 */
import { settle, testBus } from '../../../../shared/common/bus.testing';
import { ManualClock } from '../../../core/common/clock';
import { Emitter } from '../../../core/common/lifecycle';
import type { OpenSocket } from '../../../core/common/socket';
import type { TradeRow } from '../../../core/common/trade/row';
import type { AgentMessage, FromPushSide, ToPushSide, TransportReport } from '../envelope';
import { PUSH_CHANNELS, RECORDS_STORED } from '../envelope';
import type { PushItem } from './batches';
import type { Wire } from './connection';
import type { RecordStore } from './record-writer';
import { createRecorder } from './recorder';
import { createPushSide, type PushSideHost } from './side';

/** Sockets that a test opens, speaks on and closes. */
export function testSockets() {
  const sockets: ReturnType<typeof create>[] = [];
  function create(url: string) {
    const [opened, messages, closed] = [
      new Emitter<void>(),
      new Emitter<string | Uint8Array>(),
      new Emitter<{ code: number; reason: string }>(),
    ];
    const socket = {
      url,
      isOpen: false,
      sent: [] as (string | Uint8Array)[],
      send(data: string | Uint8Array) {
        // While the socket is closed, data is not recorded and the caller gets false, so sent
        // holds only what went over an open line.
        if (socket.isOpen) socket.sent.push(data);
        return socket.isOpen;
      },
      close() {
        socket.isOpen = false;
        closed.fire({ code: 1000, reason: '' });
      },
      cut: () => socket.close(),
      onOpen: opened.event,
      onMessage: messages.event,
      onClose: closed.event,
      open() {
        // Set before the event fires, because a listener that sends at once would otherwise be
        // refused.
        socket.isOpen = true;
        opened.fire();
      },
      hear: (data: string | Uint8Array) => messages.fire(data),
    };
    return socket;
  }
  const open: OpenSocket = (url) => {
    const socket = create(url);
    sockets.push(socket);
    return socket;
  };
  return { open, sockets, last: () => sockets.at(-1)! };
}

type Posted = FromPushSide | { buffer: PushItem[] };

/** A push side with a firm at one end and a trading window at the other. Both ends are the test's. */
export function testSide(
  options: { isProcess?: boolean; wire?: Wire; bus?: ReturnType<typeof testBus> } & Partial<
    Pick<PushSideHost, 'openRecorder'>
  > = {},
) {
  const clock = new ManualClock(1_700_000_000_000);
  const sockets = testSockets();
  const bus = options.bus ?? testBus();
  const isProcess = options.isProcess ?? false;
  const { ipc, leave } = bus.place(isProcess ? 3 : 2);
  // On its own bus the window takes place 1. On a bus that is handed in it sits ten above its
  // side, 2 with 12 or 3 with 13, so a worker side and a process side can share that bus without a
  // clash.
  const window = (options.bus ? bus.place(isProcess ? 13 : 12) : bus.place(1)).ipc;
  const posted: Posted[] = [];
  const reports: TransportReport[] = [];
  const told: AgentMessage[] = [];
  const written: unknown[] = [];
  const stored: Record<string, Map<unknown, TradeRow>> = {};
  const store: RecordStore & { fails: number; indexed: Set<string> } = {
    fails: 0,
    indexed: new Set(),
    async createTable(kind) {
      stored[kind] ??= new Map();
    },
    async index(kind) {
      // The count drops with every check, even below zero, so set it rather than add to it: with
      // 2, the next two calls among index, clear and upsert fail and the third goes through.
      if (store.fails-- > 0) throw new Error('disk full');
      store.indexed.add(kind);
    },
    async clear(kind) {
      if (store.fails-- > 0) throw new Error('disk full');
      store.indexed.delete(kind);
      stored[kind]?.clear();
    },
    async upsert(kind, rows) {
      if (store.fails-- > 0) throw new Error('disk full');
      // Checked before the first row is kept, so one bad row refuses the whole call and leaves the
      // table as it was.
      if ((rows as TradeRow[]).some((row) => row['orderqty'] === 'bad')) throw new TypeError('not bindable');
      for (const row of rows as TradeRow[]) stored[kind]?.set(row['kid'], row);
    },
  };
  const agent = window.channel(PUSH_CHANNELS.agent);
  agent.onMessage((message) => told.push(message as AgentMessage));
  window.channel('SqliteDataWriteFinish').onMessage((message) => written.push(message));
  const wire = options.wire ?? { readFrame: () => {}, encode: async (call) => JSON.stringify(call) };
  const side = createPushSide({
    clock,
    openSocket: sockets.open,
    wire,
    openRecorder:
      options.openRecorder ?? ((events) => createRecorder({ clock, store, readFrame: wire.readFrame, ...events })),
    isProcess,
    channel: (name) => ipc.channel(name),
    report: (report) => reports.push(report),
    post(message) {
      posted.push(message);
      // Plays the window's part: the notice returns over the agent channel, where the side's
      // recorder listens. Batches have no type, so that is tested first.
      if ('type' in message && message.type === RECORDS_STORED) agent.postMessage(message);
    },
  });
  return {
    ...side,
    /** Its sudden end. */
    leave,
    createPorts: () => window.createPorts(),
    clock,
    sockets,
    reports,
    told,
    written,
    stored,
    store,
    posted,
    /** All that the window was sent in batches. */
    items: () => posted.flatMap((message) => ('buffer' in message ? message.buffer : [])),
    /** Of the topic, as the window would show them. */
    rows(topic: string) {
      // A row whose kid comes again replaces the earlier one but keeps its place in the order.
      const records = new Map<unknown, TradeRow>();
      for (const { payload } of this.items()) {
        if (payload.topic === topic) for (const row of payload.data as TradeRow[]) records.set(row['kid'], row);
      }
      return [...records.values()];
    },
    command: (message: ToPushSide) => side.connection.command(message),
    /** Says something on the agent channel. */
    async tell(type: string, payload?: unknown) {
      agent.postMessage({ type, payload });
      await settle();
    },
    /** The firm says something, on the connection or, without one, past it. */
    push(data: unknown) {
      side.connection.forwarded(JSON.stringify({ topic: 'qxpb.pub', data }));
    },
    async connect(server = 'ws://site/msg', isRestartForReceive = false) {
      side.connection.command({ type: 'SET_CONNECTION', payload: { server, isRestartForReceive } });
      // The socket is looked up only after this step, so a connection that waits up to 20 ms
      // before opening one has done so; without a socket, last() gives undefined and open()
      // throws.
      clock.advance(20);
      sockets.last().open();
      await settle();
    },
  };
}
