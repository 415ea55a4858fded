import type { ToPushSide } from '../../base/backend/common/envelope';
import { recordKinds } from '../../base/backend/common/push/record-writer';
import { createPushSide, PortGroup, type PushSideHost } from '../../base/backend/common/push/side';
import { IPC_EVENTS, RECEIVE_EVENTS } from '../../base/core/common/ipc-events';
import { processLog } from '../../base/core/common/process-log';
import { isRecord, type TradeRow } from '../../base/core/common/trade/row';
import { PB_TOPIC } from '../../base/core/common/vocabulary/function-ids';
import type { ContentsId, Ipc } from '../../shell/common/types';

export interface ReceiveProcessHost extends Pick<PushSideHost, 'clock' | 'openSocket' | 'wire' | 'openRecorder'> {
  readonly ipc: Ipc;
}

type Control = ToPushSide | { type: typeof PB_TOPIC.SHAKEHAND; payload?: { ts?: number } };

/** Holds the line to the firm in process mode, so that a busy window never keeps pushes waiting. */
export function runReceiveProcess(host: ReceiveProcessHost): void {
  const { clock, ipc } = host;
  const ports = new PortGroup();
  /** Whoever controls this process hears of its connection. */
  let tradeWindow: ContentsId = 0;
  const reply = (message: unknown) => ipc.sendTo(tradeWindow, RECEIVE_EVENTS.toTrade, message);
  const gateway = new GatewayExport(ipc);

  const { connection, handler, recorder, feed } = createPushSide({
    ...host,
    isProcess: true,
    channel: (name) => ipc.channel(name),
    report: reply,
    post: (message) => ports.post(message),
    onCompactRows: (topic, rows) => gateway.send(topic, rows),
  });

  ipc.on(RECEIVE_EVENTS.toReceive, ({ senderId }, data) => {
    tradeWindow = senderId;
    const message = data as Control;
    if (message.type !== PB_TOPIC.SHAKEHAND) return connection.command(message as ToPushSide);
    processLog.log('[MSG] messageChannel shake hand from Trade ts:', message.payload?.ts);
    reply({ type: PB_TOPIC.SHAKEHAND, payload: { ts: clock.now(), status: 'ACK' } });
  });

  // from the trading window, for itself or for one of its task workers
  ipc.on(IPC_EVENTS.pb.createMsgChannelPort, ({ ports: given }, message) => {
    const { topics } = isRecord(message) ? message : {};
    if (Array.isArray(topics)) return given.forEach((port) => void feed.add(port, topics.map(String)));
    for (const port of given) ports.add(port);
    const ts = clock.now();
    if (tradeWindow) reply({ type: PB_TOPIC.SHAKEHAND, payload: { ts, status: 'success' } });
    ports.post({ type: PB_TOPIC.SHAKEHANDPORT, payload: { ts } });
    processLog.log('[on createMsgChannelPort] send shake hand, ts:', ts);
  });

  ipc.on(RECEIVE_EVENTS.cacheData, (_event, data) => {
    const { userId, isEnableInterfaceExport } = isRecord(data) ? data : {};
    if (userId !== undefined) recorder.receive({ type: 'user', data: userId });
    if (isEnableInterfaceExport !== undefined) handler.keepsCompactRows = Boolean(isEnableInterfaceExport);
  });
  ipc.on(RECEIVE_EVENTS.notifyPushStream, (_event, data) => {
    // said by every gateway when it begins to serve, also by one that was made again
    gateway.forget();
    gateway.isOn = isRecord(data) && data['isEnableIncrExport'] === true;
  });
  ipc.on(IPC_EVENTS.pb.sendGatewayWinReload, () => gateway.forget());
}

/** Hands the compact topics' new rows to the local gateway, which passes them to other programs. */
class GatewayExport {
  isOn = false;
  private id: Promise<unknown> | undefined;

  constructor(private readonly ipc: Ipc) {}

  /** It was made again, under another id. */
  forget(): void {
    this.id = undefined;
  }

  send(topic: string, data: readonly TradeRow[]): void {
    if (!this.isOn) return;
    this.id ??= this.ipc.invoke(IPC_EVENTS.invoke.getGatewayWinId);
    this.id.then(
      (id) => {
        const update = { topic: recordKinds[topic], type: 'dbUpdate', data };
        this.ipc.sendTo(Number(id), RECEIVE_EVENTS.pushStreamData, update);
      },
      (error) => {
        this.forget();
        processLog.error('[gateway] rows were not handed over', topic, data.length, error);
      },
    );
  }
}
