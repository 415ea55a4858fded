import type { Ipc } from '../../../shell/common/types';
import { GATEWAY_STATUS, IPC_EVENTS } from '../../core/common/ipc-events';
import { type Disposable, DisposableStore } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';

/** The trading window's line to the process that serves other programs of this machine. */
export class LocalGateway {
  constructor(private readonly ipc: Ipc) {}

  async send(message: unknown): Promise<void> {
    const id = await this.ipc.invoke(IPC_EVENTS.invoke.getGatewayWinId).catch(() => undefined);
    if (typeof id === 'number') this.ipc.sendTo(id, IPC_EVENTS.winIpc.tradeSendToGatewayMsg, message);
    else processLog.error('[gateway] is not there, and was not told');
  }

  /** How its service is. */
  onStatus(listener: (status: unknown) => void): Disposable {
    return this.ipc.on(GATEWAY_STATUS, (_event, status) => listener(status));
  }

  /**
   * It was made anew, and has forgotten what it was told; or the receive process was, which hears only from the service's next answer
   * that somebody wants its rows.
   */
  onRestart(listener: () => void): Disposable {
    const owned = new DisposableStore();
    owned.add(this.ipc.on(IPC_EVENTS.pb.sendGatewayWinReload, () => listener()));
    owned.add(
      this.ipc.on(IPC_EVENTS.pb.sendWsConnectionStatus, (_event, state) => state === 'reconnect' && listener()),
    );
    return owned;
  }
}
