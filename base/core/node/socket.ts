import { connect, isIP, type Socket as Line, type NetConnectOpts } from 'node:net';
import { connect as connectSecurely } from 'node:tls';
import WebSocket from 'ws';
import { Emitter } from '../common/lifecycle';
import type { OpenSocket, Socket } from '../common/socket';

const OPENING = 10_000;

export const openSocket: OpenSocket = (url, protocol) => {
  let line: Line | undefined;
  const ws = new WebSocket(url, protocol ? [protocol] : [], {
    perMessageDeflate: false,
    handshakeTimeout: OPENING,
    createConnection: ((options: Address, done: Done) => {
      line = openLine(options, new URL(url).protocol === 'wss:', done);
    }) as unknown as typeof connect,
  });
  return wrapSocket(ws, url, () => {
    if (ws.readyState === WebSocket.OPEN) line?.resetAndDestroy();
    else line?.destroy();
    ws.terminate();
  });
};

/** A `ws` socket, opened here or accepted by a server, as the services know sockets. */
export function wrapSocket(ws: WebSocket, url = ws.url ?? '', cut = () => ws.terminate()): Socket {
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
    cut,
    onOpen: opened.event,
    onMessage: messages.event,
    onClose: closed.event,
  };
}

type Address = { host: string; port: number };
type Done = (error: Error | null, socket?: Line) => void;

/**
 * The system's connection below a socket. Only this one can be reset: a connection that is closed or destroyed leaves to
 * the system what waits to be sent, and that arrives when the network is back.
 */
function openLine({ host, port }: Address, isSecure: boolean, done: Done): Line {
  const line = connect({ host, port, timeout: OPENING } as NetConnectOpts);
  if (!isSecure) {
    done(null, line);
    return line;
  }
  line.on('error', done);
  line.once('timeout', () => line.destroy(new Error('Opening handshake has timed out')));
  line.once('connect', () => {
    line.setTimeout(0);
    done(null, connectSecurely({ socket: line, servername: isIP(host) ? '' : host, timeout: OPENING }));
  });
  return line;
}
