import { createServer } from 'node:http';
import type { AddressInfo, ListenOptions } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import type { Faults } from '../common/faults';

export interface SocketSite {
  readonly port: number;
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
  site: { name: string; place: ListenOptions },
  faults: Faults,
  accept: (line: SiteLine) => Served,
): Promise<SocketSite> {
  const server = createServer((_request, response) => response.writeHead(404).end());
  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: 1024 * 1024 });
  const isSilent = () => faults.isOn('silent', site.name);

  server.on('upgrade', (request, socket, head) => {
    if (request.url !== '/ws' || faults.isOn('drop', site.name)) return socket.destroy();
    sockets.handleUpgrade(request, socket, head, serve);
  });

  function serve(ws: WebSocket): void {
    const served = accept({
      send(data) {
        if (ws.readyState === WebSocket.OPEN && !isSilent()) ws.send(data);
      },
    });
    ws.on('error', () => ws.terminate());
    ws.on('close', () => served.onClose());
    ws.on('message', (data) => {
      if (isSilent()) return;
      try {
        served.receive(data as Buffer);
      } catch (error) {
        console.error(`${site.name}: a terminal that can't be understood`, error);
        ws.terminate();
      }
    });
  }

  const dropping = faults.onDrop((name) => {
    if ((name ?? site.name) === site.name) for (const ws of sockets.clients) ws.terminate();
  });
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(site.place, resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    stop() {
      dropping.dispose();
      for (const ws of sockets.clients) ws.terminate();
      server.closeAllConnections();
      return new Promise((resolve) => server.close(() => resolve()));
    },
  };
}
