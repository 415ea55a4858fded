import { createServer, type Server } from 'node:http';
import { WebSocket, WebSocketServer } from 'ws';
import type { Filter } from '../../base/backend/common/sqlite/filter';
import { isRecordKind, type RecordKind } from '../../base/backend/common/sqlite/trade-record-schema';
import type { DbReadTradeRecord } from '../../base/backend/node/sqlite/trade-record-reader';
import { safeJSONParse } from '../../base/core/common/json';
import { errorText } from '../../base/core/common/text';
import { isRecord, type TradeRow } from '../../base/core/common/trade/row';

/** What the service tells the local gateway. A failure brings the socket's error code, for which windows have a text. */
export type ServiceStatus = { status: '0' | '1' } | { status: '2'; code?: string; errno?: number; errmsg: string };

const DEFAULT_ADDRESS = { ip: '127.0.0.1', port: 12011 };
const MOST_ROWS = 5000;
const LARGEST_REQUEST = 0x10000;

/**
 * Lets other programs of the user read trade records (README.md tells how). They see the accounts whose export the user
 * may have, and nothing else.
 */
export class FileInterfaceService {
  private reader: DbReadTradeRecord | undefined;
  private server: Server | undefined;
  private address = '';
  private projects: readonly number[] = [];
  private readonly listeners = new Map<WebSocket, ReadonlySet<unknown>>();

  constructor(
    private readonly openReader: (folder: string) => DbReadTradeRecord,
    private readonly tell: (status: ServiceStatus) => void,
  ) {}

  /** From the local gateway: "init", "createWs", or new rows of a compact topic. */
  receive(message: unknown): void {
    const { type, dbDirPath, topic, data, IPSetting, cache } = isRecord(message) ? message : {};
    if (type === 'init') {
      this.reader = this.openReader(String(dbDirPath));
      this.tell({ status: '0' });
    } else if (type === 'createWs') {
      const exported = isRecord(cache) ? cache['authExportProjectIdInfo'] : undefined;
      this.projects = Object.keys(Object(exported)).map(Number);
      const { ip, port } = { ...DEFAULT_ADDRESS, ...Object(IPSetting) };
      this.listen(String(ip), Number(port));
    } else if (type === 'dbUpdate') this.publish(topic, data);
  }

  close(): void {
    for (const client of this.listeners.keys()) client.terminate();
    this.server?.close();
    this.server = undefined;
    this.address = '';
  }

  private listen(host: string, port: number): void {
    if (this.address === `${host}:${port}`) return this.tell({ status: '1' });
    this.close();
    const server = createServer((_request, response) => response.writeHead(426).end());
    const sockets = new WebSocketServer({ noServer: true, maxPayload: LARGEST_REQUEST });
    server.on('upgrade', (request, socket, head) => {
      // programs have no origin. A web site in the user's browser has one, and must not get in here
      if (request.headers.origin !== undefined) return socket.destroy();
      sockets.handleUpgrade(request, socket, head, (client) => this.serve(client));
    });
    server.on('error', ({ code, errno, message }: NodeJS.ErrnoException) => {
      if (this.server === server) this.close();
      this.tell({ status: '2', code, errno, errmsg: message });
    });
    this.server = server;
    server.listen(port, host, () => {
      this.address = `${host}:${port}`;
      this.tell({ status: '1' });
    });
  }

  private serve(client: WebSocket): void {
    this.listeners.set(client, new Set());
    client.on('close', () => this.listeners.delete(client));
    client.on('error', () => client.terminate());
    client.on('message', async (text) => {
      const request = safeJSONParse(String(text));
      const { id, method, ...params } = isRecord(request) ? request : {};
      try {
        client.send(JSON.stringify({ id, ...(await this.answer(client, method, params)) }));
      } catch (error) {
        client.send(JSON.stringify({ id, error: errorText(error) }));
      }
    });
  }

  private async answer(client: WebSocket, method: unknown, params: TradeRow): Promise<object> {
    if (method === 'subscribe') {
      this.listeners.set(client, new Set(Array.isArray(params['topics']) ? params['topics'] : []));
      return {};
    }
    if (method !== 'query') throw new Error(`There is no method "${method}"`);
    const { topic, projectid, offset = 0, limit = MOST_ROWS } = params;
    if (!isRecordKind(topic)) throw new Error(`There is no topic "${topic}"`);
    if (!this.reader) throw new Error('The records are not there yet');
    const projects = this.projects.filter((one) => projectid === undefined || one === Number(projectid));
    return this.query(this.reader, topic, projects, whole(offset), Math.min(whole(limit), MOST_ROWS) || MOST_ROWS);
  }

  private async query(
    reader: DbReadTradeRecord,
    topic: RecordKind,
    projects: readonly number[],
    offset: number,
    limit: number,
  ) {
    const filter: Filter = { text: `projectid IN (${projects.map(() => '?').join()})`, params: projects };
    const [count] = await reader.getDataCount(topic, filter);
    const rows = await reader.getTradeRecord(topic, filter, [{ columnName: 'kid', order: 'ASC' }], limit, offset);
    return { topic, total: count?.total ?? 0, rows };
  }

  private publish(topic: unknown, data: unknown): void {
    const rows = (Array.isArray(data) ? data : []).filter((row) => this.projects.includes(Number(row.projectid)));
    const clients = [...this.listeners].filter(([, topics]) => topics.has(topic));
    if (!rows.length || !clients.length) return;
    const text = JSON.stringify({ topic, rows });
    for (const [client] of clients) if (client.readyState === WebSocket.OPEN) client.send(text);
  }
}

function whole(value: unknown): number {
  const number = Number(value);
  if (!Number.isSafeInteger(number) || number < 0) throw new Error(`"${value}" is no whole number`);
  return number;
}
