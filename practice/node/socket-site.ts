/*
 * Serves one site's lines over WebSockets at /ws and, without a network, over in-memory sockets.
 * Both kinds of line pass through `take`, which joins a carrier to the handler that `accept`
 * returns, so faults and errors are treated alike for both. The open carriers are kept in one set,
 * which the drop fault walks to cut them. While the silent fault is on, lines stay open but
 * nothing passes in either direction.
 */
import { createServer } from 'node:http';
import type { AddressInfo, ListenOptions } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import type { Clock } from '../../base/core/common/clock';
import type { OpenSocket } from '../../base/core/common/socket';
import type { Faults } from '../common/faults';
import { type Accepted, type Carrier, memorySocket } from './memory-socket';

export interface SocketSite {
  readonly port: number;
  /** A line without a network, for terminals in the firm's own process and time. */
  readonly openInMemory: OpenSocket;
  stop(): Promise<void>;
}

/** A terminal's line, as whoever serves it sees it. */
export interface SiteLine {
  send(data: string | Uint8Array): void;
}

export interface Served {
  /** What it throws ends the line. */
  receive(data: Buffer): void;
  onClose(): void;
}

/** A site that speaks by sockets at /ws, and can be told to drop its lines and to be silent. */
export async function openSocketSite(
  site: { name: string; place: ListenOptions; clock: Clock },
  faults: Faults,
  accept: (line: SiteLine) => Served,
): Promise<SocketSite> {
  const server = createServer((_request, response) => response.writeHead(404).end());
  // With `noServer` the handshake is left to the `upgrade` handler below, which can refuse a line
  // before it exists. A message over 1 MiB ends its line.
  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: 1024 * 1024 });
  const isSilent = () => faults.isOn('silent', site.name);

  server.on('upgrade', (request, socket, head) => {
    if (request.url !== '/ws' || faults.isOn('drop', site.name)) return socket.destroy();
    sockets.handleUpgrade(request, socket, head, serve);
  });

  const lines = new Set<Carrier>();
  function take(carrier: Carrier): Accepted {
    const served = accept({
      send(data) {
        // Checked at each send: what is sent in silence is discarded, not kept for later.
        if (carrier.isOpen() && !isSilent()) carrier.send(data);
      },
    });
    lines.add(carrier);
    return {
      receive(data) {
        if (isSilent()) return;
        try {
          served.receive(data);
        } catch (error) {
          console.error(`${site.name}: a terminal that can't be understood`, error);
          // One bad message costs its sender the line, not the process its life. For a WebSocket,
          // `terminate` leads to the `close` event and so to `closed`.
          carrier.drop();
        }
      },
      closed() {
        lines.delete(carrier);
        served.onClose();
      },
    };
  }

  function serve(ws: WebSocket): void {
    const { receive, closed } = take({
      isOpen: () => ws.readyState === WebSocket.OPEN,
      send: (data) => ws.send(data),
      drop: () => ws.terminate(),
    });
    ws.on('error', () => ws.terminate());
    ws.on('close', closed);
    ws.on('message', (data, isBinary) => receive(data as Buffer, isBinary));
  }

  const dropping = faults.onDrop((name) => {
    // A drop without a name is meant for this site too. The set is copied first because `closed`
    // deletes from it.
    if ((name ?? site.name) === site.name) for (const line of [...lines]) line.drop();
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(site.place, resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    openInMemory: (url) =>
      memorySocket(url, site.clock, (carrier) => (faults.isOn('drop', site.name) ? undefined : take(carrier))),
    stop() {
      dropping.dispose();
      // `closeAllConnections` doesn't reach sockets that were upgraded, and `close` waits for
      // them, so they are ended first.
      for (const ws of sockets.clients) ws.terminate();
      server.closeAllConnections();
      return new Promise((resolve) => server.close(() => resolve()));
    },
  };
}
