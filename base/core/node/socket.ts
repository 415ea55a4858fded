import WebSocket from 'ws';
import { Emitter } from '../common/lifecycle';
import type { OpenSocket, Socket } from '../common/socket';

export const openSocket: OpenSocket = (url, protocol) =>
  wrapSocket(
    new WebSocket(url, protocol ? [protocol] : [], { perMessageDeflate: false, handshakeTimeout: 10_000 }),
    url,
  );

/** A `ws` socket, opened here or accepted by a server, as the services know sockets. */
export function wrapSocket(ws: WebSocket, url = ws.url ?? ''): Socket {
  const [opened, messages, closed] = [
    new Emitter<void>(),
    new Emitter<string | Uint8Array>(),
    new Emitter<{ code: number; reason: string }>(),
  ];
  ws.binaryType = 'nodebuffer';
  ws.on('open', () => opened.fire());
  ws.on('message', (data, isBinary) => messages.fire(isBinary ? (data as Buffer) : (data as Buffer).toString('utf8')));
  // "close" always follows an error and tells the service; the error itself says no more than that
  let fault = '';
  ws.on('error', (error) => {
    fault = error.message;
  });
  ws.on('close', (code, reason) => closed.fire({ code, reason: reason.toString() || fault }));
  return {
    url,
    get isOpen() {
      return ws.readyState === WebSocket.OPEN;
    },
    send(data) {
      if (ws.readyState !== WebSocket.OPEN) return false;
      ws.send(data);
      return true;
    },
    close: () => ws.close(),
    onOpen: opened.event,
    onMessage: messages.event,
    onClose: closed.event,
  };
}
