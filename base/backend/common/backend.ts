import type { ContentsId, Ipc, Port } from '../../../shell/common/types';
import { type Clock, sleep } from '../../core/common/clock';
import { IPC_EVENTS, RECEIVE_EVENTS } from '../../core/common/ipc-events';
import { type Disposable, DisposableStore } from '../../core/common/lifecycle';
import type { TradeSites } from '../../core/common/vocabulary/trade-sites';
import { Api } from './api';
import { PUSH_CHANNELS, type ToPushSide, type TransportReport, toForwarded } from './envelope';
import { openMainWindowChannel } from './login-channel';
import { MsgManager } from './msg-manager';
import { type PushSide, PushSides } from './push-sides';
import { SessionRecord } from './session-record';
import type { SessionMirror } from './session-setters';
import { relayedSockets } from './socket-relay';
import { TimeoutReport } from './timeout-report';
import { TradeConnectionPool } from './trade-connection-pool';
import { type Channels, createChannels, type WorkerChannelHost } from './worker-channels';

export interface BackendHost extends Pick<WorkerChannelHost, 'env' | 'paths' | 'startWorker'> {
  readonly clock: Clock;
  readonly ipc: Ipc;
  readonly sites: TradeSites;
  readonly isWindows: boolean;
  readonly mirror?: SessionMirror;
  showMessage(title: string, text: string): void;
  /** The value of a system parameter, once they are loaded. */
  sysParam(id: number): unknown;
  /** By the server's clock, in milliseconds. */
  serverTime(): number;
  loadSecurity?(market: unknown, code: unknown): Promise<unknown>;
}

/** All of the trading window's way to the back end. */
export interface Backend extends Disposable {
  readonly user: SessionRecord;
  readonly messages: MsgManager;
  readonly api: Api;
  readonly pushSides: PushSides;
  readonly pool: TradeConnectionPool;
  readonly channels: Channels;
  readonly timeoutReport: TimeoutReport;
  /** For a task worker that reads records: what is new of these topics, while it comes in on that side. */
  openFeed(side: PushSide, topics: readonly string[]): Port;
}

const RESTART = 1000;
const reports = new Set(['READY', 'RECONNECTED', 'ERROR', 'CLOSED', 'SILENT', 'HEARD', 'PONG']);

export function createBackend(host: BackendHost): Backend {
  const { clock, env, ipc } = host;
  const owned = new DisposableStore();
  const user = new SessionRecord();
  const uid = () => user.PB_USERINFO.uid;
  const channels = createChannels({ ...host, uid });
  const receiver = new ReceiveProcess(ipc, clock, (message) => messages.receive(message));
  const pushSides = new PushSides({
    clock,
    post: (side, message) => (side === 'thread' ? channels.backend.postMessage(message) : receiver.post(message)),
  });
  const agent = ipc.channel(PUSH_CHANNELS.agent);
  const forwarded = ipc.channel(PUSH_CHANNELS.forwarded);
  const login = owned.add(openMainWindowChannel(ipc));
  const timeoutReport = owned.add(new TimeoutReport(clock, uid, (rows) => api.writeOBLog(rows)));
  const messages = new MsgManager(user, { clock, env, road: pushSides, agent, mirror: host.mirror, timeoutReport });
  const pool = new TradeConnectionPool({
    ...host,
    pushSides,
    openSocket: relayedSockets(() => host.startWorker('site-sockets').port),
    tellLogin: (action, param) =>
      login.post(action === 'LoginError' ? { action, param: String(param) } : { action, param: {} }),
    forward: (data) => forwarded.postMessage(toForwarded(data)),
  });

  owned.add(pool.onMessage((message) => messages.receiveAnswer(message)));
  owned.add(
    channels.backend.onMessage((message) => {
      if (isReport(message)) pushSides.receive('thread', message);
      else messages.receive(message);
    }),
  );
  // without its worker nothing could be sent: it is started again, and told where to connect
  owned.add(
    channels.backend.onLost(() => {
      pushSides.lost('thread');
      owned.add(clock.after(RESTART, () => pushSides.restarted('thread')));
    }),
  );
  owned.add(
    ipc.on(RECEIVE_EVENTS.toTrade, (_event, message) => {
      if (isReport(message)) pushSides.receive('process', message);
    }),
  );
  owned.add(
    ipc.on(IPC_EVENTS.pb.sendWsConnectionStatus, (_event, state) => {
      receiver.forget();
      if (state === 'close') pushSides.lost('process');
      else pushSides.restarted('process');
    }),
  );

  const api = new Api({ ...host, messages });
  return {
    ...{ user, messages, api, pushSides, pool, channels, timeoutReport },
    openFeed(side, topics) {
      const [forWorker, forSide] = ipc.createPorts();
      if (side === 'thread') channels.backend.postMessage({ type: 'ADD_CHANNEL', topics }, [forSide]);
      else ipc.postMessage(IPC_EVENTS.pb.createMsgChannelPort, { topics }, [forSide]);
      return forWorker;
    },
    dispose() {
      pool.dispose();
      owned.dispose();
      receiver.dispose();
      for (const channel of [agent, forwarded]) channel.close();
      for (const channel of Object.values(channels)) channel.stop();
    },
  };
}

function isReport(message: unknown): message is TransportReport {
  return reports.has(Object(message).type);
}

/** The trading window's line to the receive process, which may be made anew at any time. */
class ReceiveProcess implements Disposable {
  private id: Promise<ContentsId> | undefined;
  private isOver = false;
  private port: Disposable | undefined;

  constructor(
    private readonly ipc: Ipc,
    private readonly clock: Clock,
    private readonly onData: (message: unknown) => void,
  ) {
    this.listen();
  }

  post(message: ToPushSide): void {
    this.id ??= this.find();
    void this.id.then((id) => this.ipc.sendTo(id, RECEIVE_EVENTS.toReceive, message));
  }

  forget(): void {
    this.id = undefined;
  }

  dispose(): void {
    this.isOver = true;
    this.port?.dispose();
  }

  private async find(): Promise<ContentsId> {
    for (;;) {
      const id = await this.ipc.invoke(IPC_EVENTS.invoke.getReceiveWinId).catch(() => undefined);
      if (typeof id === 'number') return id;
      await sleep(this.clock, RESTART);
    }
  }

  /** Answers and pushes come on a port of their own, not by way of the main process. */
  private listen(): void {
    if (this.isOver) return;
    const [mine, theirs] = this.ipc.createPorts();
    this.port = { dispose: () => mine.close() };
    mine.onMessage((message) => this.onData(message));
    mine.onClose(() => this.clock.after(RESTART, () => this.listen()));
    this.ipc.postMessage(IPC_EVENTS.pb.createMsgChannelPort, {}, [theirs]);
  }
}
