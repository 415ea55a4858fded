/*
 * Turns calls about a page's window and the screens into messages over the `ipc` it is given.
 * Actions go out with `send` and bring no answer, while questions go through `invoke`, whose
 * result is handed back unchanged.
 */
import type { Ipc } from '../../../shell/common/types';
import { IPC_EVENTS } from './ipc-events';

// What a page asks of the main process about its own window and the screens.

export type WindowAction =
  'maximize' | 'minimize' | 'restore' | 'toggleFullScreen' | 'focus' | 'blur' | 'show' | 'notify';

export type WindowInfoQuery = 'isFullScreen' | 'getPosition' | 'getSize' | 'adjustPosition' | 'getMinimumSize';

const { invoke, request } = IPC_EVENTS;

export function windowRequests(ipc: Pick<Ipc, 'send' | 'invoke'>) {
  // Several questions share this one channel, so the name travels as the first argument:
  // `adjustPosition(p)` invokes `bwInfo` with `'adjustPosition', p`.
  const getBwInfo = (name: WindowInfoQuery, ...args: unknown[]) => ipc.invoke(invoke.bwInfo, name, ...args);
  return {
    bwAction: (action: WindowAction, arg?: unknown) => ipc.send(request.bwAction, action, arg),
    openFileFolder: (path: string) => ipc.send(request.openFileFolder, path),

    getBwInfo,
    isFullScreen: () => getBwInfo('isFullScreen'),
    getSize: () => getBwInfo('getSize'),
    getMinimumSize: () => getBwInfo('getMinimumSize'),
    // Unlike the actions of `bwAction`, this one goes through `invoke`, so the caller receives its
    // result.
    adjustPosition: (position: unknown) => getBwInfo('adjustPosition', position),

    // From here on each question has a channel of its own and takes no arguments.
    getPrimaryDisplay: () => ipc.invoke(invoke.getPrimaryDisplay),
    getFocusDisplay: () => ipc.invoke(invoke.getFocusDisplay),
    getTradeWinId: () => ipc.invoke(invoke.getTradeWinId),
    getReceiveWinId: () => ipc.invoke(invoke.getReceiveWinId),
    getGatewayWinId: () => ipc.invoke(invoke.getGatewayWinId),
    getWindowContentSized: () => ipc.invoke(invoke.getWindowContentSized),
    getWindowIsMaximized: () => ipc.invoke(invoke.getWindowIsMaximized),
  };
}
