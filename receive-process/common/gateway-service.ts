import type { Clock } from '../../base/core/common/clock';
import { GATEWAY_STATUS, IPC_EVENTS, RECEIVE_EVENTS } from '../../base/core/common/ipc-events';
import type { Event } from '../../base/core/common/lifecycle';
import { processLog } from '../../base/core/common/process-log';
import { isRecord } from '../../base/core/common/trade/row';
import type { Ipc } from '../../shell/common/types';

/** The process that serves trade data to other programs on this machine. */
export interface ServiceProcess {
  send(message: unknown): void;
  readonly onMessage: Event<unknown>;
  readonly onError: Event<Error>;
  /** With its exit code; none when a signal ended it. */
  readonly onClose: Event<number | null>;
}

export interface GatewayHost {
  readonly ipc: Ipc;
  readonly clock: Clock;
  /** Where the service keeps its databases. */
  readonly dbDirPath: string;
  fork(): ServiceProcess;
}

const STATUS = { databasesReady: '0', serviceCreated: '1', serviceFailed: '2', log: '3' } as const;
const SHORT_LIFE_MS = 10_000;
const LONGEST_PAUSE_MS = 60_000;

/** Keeps the service running, and lets it and the terminal's windows hear of each other. */
export function runGatewayService(host: GatewayHost): void {
  const { ipc, clock } = host;
  let service: ServiceProcess;
  let isReady = false;
  /** The trading window's last order to serve: it holds for a service that is started anew as well. */
  let order: unknown;
  let quickEnds = 0;

  const tell = async (window: string, channel: string, message: unknown) => {
    try {
      ipc.sendTo(Number(await ipc.invoke(window)), channel, message);
    } catch (error) {
      processLog.error('[gateway] nobody was told', channel, message, error);
    }
  };

  const hear = async (message: unknown) => {
    const { status, logMsg } = isRecord(message) ? message : {};
    if (status === STATUS.databasesReady) {
      processLog.log('子进程db操作初始化完成：', message);
      isReady = true;
      if (!order) return;
      processLog.log('[子进程重启后]通知子进程创建websocket服务');
      service.send(order);
    } else if (status === STATUS.serviceCreated) {
      processLog.log('子进程websocket服务创建成功：', message);
      await tell(IPC_EVENTS.invoke.getReceiveWinId, RECEIVE_EVENTS.notifyPushStream, { isEnableIncrExport: true });
      await tell(IPC_EVENTS.invoke.getTradeWinId, GATEWAY_STATUS, message);
    } else if (status === STATUS.serviceFailed) {
      processLog.log('子进程websocket服务创建失败，error：', message);
      await tell(IPC_EVENTS.invoke.getTradeWinId, GATEWAY_STATUS, message);
    } else if (status === STATUS.log) processLog.log(logMsg);
  };

  const start = () => {
    processLog.log('创建子进程中...');
    const startedAt = clock.passed();
    isReady = false;
    service = host.fork();
    processLog.log('子进程创建成功');
    service.onMessage((message) => void hear(message));
    service.onError((error) => processLog.error('[子进程] error', error));
    service.onClose((code) => {
      processLog.error('[子进程] close', code);
      isReady = false;
      if (code === 0) return;
      // at once, but one that fails at its start must not keep the machine busy
      quickEnds = clock.passed() - startedAt < SHORT_LIFE_MS ? quickEnds + 1 : 0;
      const pause = quickEnds < 2 ? 0 : Math.min(500 * 2 ** quickEnds, LONGEST_PAUSE_MS);
      clock.after(pause, () => {
        processLog.log('[子进程] recreated');
        start();
      });
    });
    service.send({ type: 'init', dbDirPath: host.dbDirPath });
  };

  ipc.on(IPC_EVENTS.winIpc.tradeSendToGatewayMsg, (_event, message) => {
    order = message;
    if (isReady) service.send(message);
  });
  ipc.on(RECEIVE_EVENTS.pushStreamData, (_event, rows) => {
    if (isReady) service.send(rows);
  });
  start();
}
