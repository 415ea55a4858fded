import type { OpenSocket, Socket } from '../../core/common/socket';
import { openSocket } from '../../core/node/socket';

const sockets = new Set<Socket>();
process.on('exit', cutFirmSockets);

/**
 * A connection to the firm, which ends with its program. What waits in the system then is not sent any more: whoever
 * starts the terminal again because the network hangs places the order again, too.
 */
export const openFirmSocket: OpenSocket = (url, protocol) => {
  const socket = openSocket(url, protocol);
  sockets.add(socket);
  socket.onClose(() => sockets.delete(socket));
  return socket;
};

/** For a program that has still something to do before it ends, and may be killed meanwhile. */
export function cutFirmSockets(): void {
  for (const socket of [...sockets]) socket.cut();
}
