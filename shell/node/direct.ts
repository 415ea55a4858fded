import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import type WebSocket from 'ws';
import { WebSocketServer } from 'ws';
import { wrapSocket } from '../../base/core/node/socket';
import type { Endpoint } from '../common/endpoint';
import { isOwnOrigin } from '../common/hosts';

const maxPayload = 512 * 1024 * 1024;

export function acceptSockets(): WebSocketServer {
  return new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload });
}

/** For a port: Node programs send no Origin, a page must be one of ours, and the address was meant for this machine. */
export function mayUsePorts({ headers }: IncomingMessage, windows: string): boolean {
  const isHere = /^127\.0\.0\.1:\d+$/.test(headers.host ?? '');
  return isHere && (headers.origin === undefined || isOwnOrigin(headers.origin, windows));
}

/** A place in Node listens for the other ends of its ports itself, so that hot traffic has a road of its own. */
export function listenForPorts(origin: string, endpoint: () => Endpoint): () => Promise<string> {
  let address: Promise<string> | undefined;
  return () => {
    address ??= new Promise((resolve, reject) => {
      const sockets = acceptSockets();
      const server = createServer((_request, response) => response.writeHead(404).end());
      server.on('upgrade', (request, socket, head) => {
        if (!mayUsePorts(request, origin)) return socket.destroy();
        sockets.handleUpgrade(request, socket, head, (ws: WebSocket) => {
          endpoint().acceptDirect((request.url ?? '').slice(1), wrapSocket(ws));
        });
      });
      server.on('error', reject);
      server.listen(0, '127.0.0.1', () => resolve(`ws://127.0.0.1:${(server.address() as AddressInfo).port}`));
      server.unref();
    });
    return address;
  };
}
