import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo, ListenOptions } from 'node:net';
import { Barrier } from '../../base/core/common/async';
import { requestUrl } from '../../base/core/node/request-url';
import { type Faults, readFault } from '../common/faults';
import { readBody, sendJson } from './http';

export interface ContentFile {
  type: string;
  body: string | Uint8Array;
}

type Answer = (request: IncomingMessage, response: ServerResponse) => Promise<void>;

export interface ContentServer {
  readonly port: number;
  readonly origin: string;
  /** Who asked before everything was published waits until this. */
  open(): void;
  /** Also for the sites, which publish the same files. */
  serve(request: IncomingMessage, response: ServerResponse): Promise<void>;
  /** Puts a file under a path that begins with "/". */
  publish(path: string, file: ContentFile): void;
  /** Leaves what is asked of a path to somebody else. */
  answer(path: string, answer: Answer): void;
  stop(): Promise<void>;
}

/** Files for terminals, and the control address for whoever knows the key of this run. */
export async function openContentServer(
  place: ListenOptions,
  faults: Faults,
  controlKey: string,
): Promise<ContentServer> {
  const files = new Map<string, ContentFile>();
  const answers = new Map<string, Answer>();
  const isPublished = new Barrier();

  async function serve(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = requestUrl(request)?.pathname ?? '';
    if (path === '/control/faults') return control(request, response);
    await isPublished.wait();
    const own = answers.get(path);
    if (own) return own(request, response);
    const file = request.method === 'GET' ? files.get(path) : undefined;
    if (!file) return sendJson(response, 404, {});
    response.writeHead(200, { 'content-type': file.type, 'cache-control': 'no-store' }).end(file.body);
  }

  async function control(request: IncomingMessage, response: ServerResponse): Promise<void> {
    if (request.headers.authorization !== `Bearer ${controlKey}`) return sendJson(response, 403, {});
    if (request.method === 'DELETE') faults.clear();
    if (request.method === 'POST') {
      try {
        faults.add(readFault(await readBody(request)));
      } catch (error) {
        return sendJson(response, 400, { error: (error as Error).message });
      }
    }
    sendJson(response, 200, faults.list());
  }

  const server = createServer((request, response) => void serve(request, response));
  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(place, resolve);
  });
  const { port } = server.address() as AddressInfo;
  return {
    port,
    origin: `http://127.0.0.1:${port}`,
    open: () => isPublished.open(),
    serve,
    publish: (path, file) => void files.set(path, file),
    answer: (path, answer) => void answers.set(path, answer),
    stop() {
      server.closeAllConnections();
      return new Promise((resolve) => server.close(() => resolve()));
    },
  };
}
