/*
 * Opens one HTTP server that serves content on GET, answers logins on other methods and upgrades
 * to WebSocket lines. Network sockets and in-memory ones both go through `accept`, which wraps
 * them in a `Line`, so that the later steps treat them alike. From there `receive` sorts messages
 * into calls, heartbeats and subscriptions, and `take` has the firm answer a call and sends the
 * replies. Faults are consulted along the way and can hold back, replace, repeat or drop what
 * passes. Delays run on the firm's clock.
 */
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo, ListenOptions } from 'node:net';
import { WebSocket, WebSocketServer } from 'ws';
import {
  LOGIN_CENTRE_PATH,
  type LoginStationAnswer,
  type LoginStationQuery,
} from '../../base/backend/common/login-answer';
import type { OpenSocket } from '../../base/core/common/socket';
import { textOf } from '../../base/core/common/trade/row';
import type { CenterName } from '../../base/core/common/vocabulary/enums';
import type { Fault, Faults } from '../common/faults';
import { answer, type Received, readCall, readFrame } from './answering';
import { type Line, type Reply, refuse, texts } from './calls';
import type { ContentServer } from './content-server';
import type { Firm } from './firm';
import { readBody, sendJson } from './http';
import { type Accepted, type Carrier, memorySocket } from './memory-socket';
import { TopicPushes } from './topic-pushes';

const PROTOCOL = 'msg-novra';
const LARGEST_MESSAGE = 64 * 1024 * 1024;
/** What instructions and orders are asked with, trials too: one service of the firm does all of that. */
const isOfOrders = (funcid: number) => funcid > 30_000 && funcid < 31_000;
/**
 * How long an order call waits on the firm's clock before it is tried again while the stall lasts.
 */
const STALLED = 50;

export interface TradeSiteServer {
  readonly port: number;
  /** A line without a network, for terminals in the firm's own process and time. */
  readonly openInMemory: OpenSocket;
  stop(): Promise<void>;
}

/** One access point: lines to call and to hear pushes on, and the login centre. */
export async function openTradeSite(
  site: { name: string; centre: CenterName; place: ListenOptions; quotesEvery?: number },
  firm: Firm,
  faults: Faults,
  content: Pick<ContentServer, 'serve'>,
): Promise<TradeSiteServer> {
  const server = createServer((request, response) => {
    if (request.method === 'GET') void content.serve(request, response);
    else void loginCentre(request, response, firm);
  });
  const topics = new TopicPushes(firm, site.quotesEvery);
  const sockets = new WebSocketServer({
    noServer: true,
    maxPayload: LARGEST_MESSAGE,
    // The upgrade handler has already turned away whoever doesn't offer this protocol, so there is
    // nothing left to choose.
    handleProtocols: () => PROTOCOL,
  });

  // "/req?x=1" gives "req"; "/request" gives undefined, because the name must end the path or meet
  // a query.
  const kindOf = (path = '') => /^\/(req|msg)(\?|$)/.exec(path)?.[1] as Line['kind'] | undefined;
  server.on('upgrade', (request, socket, head) => {
    const kind = kindOf(request.url);
    const speaks = request.headers['sec-websocket-protocol']?.split(/\s*,\s*/).includes(PROTOCOL);
    if (!kind || !speaks || faults.isOn('drop', site.name)) return void socket.destroy();
    sockets.handleUpgrade(request, socket, head, (ws) => {
      const { receive, closed } = accept(kind, request.socket.remoteAddress ?? '', {
        isOpen: () => ws.readyState === WebSocket.OPEN,
        send: (data) => ws.send(data),
        drop: () => ws.terminate(),
      });
      // An `error` event without a listener would be thrown and could end the process. Terminating
      // leads to `close`, which takes the line off the lists.
      ws.on('error', () => ws.terminate());
      ws.on('close', closed);
      ws.on('message', (data, isBinary) => receive(data as Buffer, isBinary));
    });
  });

  const lines = new Set<Line>();
  function accept(kind: Line['kind'], address: string, wire: Carrier): Accepted {
    const line: Line = {
      ...{ kind, site: site.name, centre: site.centre, address },
      // Asked of the wire each time: a plain property would keep the state of the moment the line
      // was made.
      get isOpen() {
        return wire.isOpen();
      },
      send(data) {
        // A silent site keeps its lines open but loses messages both ways, here and in `receive`
        // below.
        if (wire.isOpen() && !faults.isOn('silent', site.name)) wire.send(data);
      },
      drop: wire.drop,
    };
    lines.add(line);
    return {
      receive(data, isBinary) {
        if (faults.isOn('silent', site.name)) return;
        try {
          receive(line, data, isBinary);
        } catch (error) {
          console.error(`${site.name}: a message that can't be read`, error);
        }
      },
      closed() {
        lines.delete(line);
        topics.forget(line);
      },
    };
  }

  function receive(line: Line, data: Buffer, isBinary: boolean): void {
    if (isBinary) return take(readFrame(data), line);
    const message = JSON.parse(data.toString('utf8'));
    const call = readCall(message);
    if (call) take(call, line);
    else if (message?.topic === 'sys.hb') line.send('{"topic":"sys.hb","data":{"method":"pong"}}');
    else if (message?.topic === 'qxpb.heartbeat.req') {
      line.send(JSON.stringify({ topic: 'server.heartbeat', msgid: message.msgid, data: { method: 'pong' } }));
    } else if (message?.topic === 'qxpb.sub') topics.subscribe(line, textOf(message.data?.topic));
    else if (message?.topic === 'qxpb.unsub') topics.unsubscribe(line, textOf(message.data?.topic));
    else console.error(`${site.name}: unknown topic ${message?.topic}`);
  }

  let isStopped = false;
  function take(call: Received, line: Line): void {
    // A call put off by a stall or slowness may come due after the site has stopped.
    if (isStopped) return;
    if (isOfOrders(call.funcid) && faults.isOn('stall', site.name)) {
      return void firm.clock.after(STALLED, () => take(call, line));
    }
    const occasion = { funcid: call.funcid, site: site.name };
    const slow = faults.take('slow', occasion);
    // Goes through `take` from the top, so stalls and slowness are asked about again; nothing of
    // the call has been carried out yet.
    if (slow) return void firm.clock.after(slow.ms ?? 1000, () => take(call, line));
    if (faults.take('forget', occasion)) firm.logins.forget();
    const refused = faults.take('refuse', occasion);
    // A refusal replaces the firm's answer: `answer` isn't called, so the call has no effect
    // there.
    const replies: readonly Reply[] = refused ? [refuse(-1, refused.text ?? '仿真后台拒绝')] : answer(call, line, firm);
    // what was begun goes on without whoever asked for it
    const isDropped = faults.take('drop', occasion) !== undefined;
    if (isDropped) line.drop();
    const twice = faults.take('twice', occasion);
    const late = faults.take('late', occasion);
    const lost = faults.take('lose', occasion);
    for (const [index, reply] of replies.entries()) {
      // Parts count from 1: part 2 means the reply at index 1 alone, and a fault without a part
      // means each reply.
      const isMeant = (fault: Fault | undefined) => fault !== undefined && (fault.part ?? index + 1) === index + 1;
      const send = () => {
        if (!isDropped && !isMeant(lost))
          for (let times = twice ? 2 : 1; times > 0; times--) line.send(call.encode(reply));
        // Runs for a lost or dropped reply as well, and just once when the reply was sent twice.
        reply.afterwards?.();
      };
      // A late fault overrides the reply's own delay, with 1000 if it names no time.
      const wait = isMeant(late) ? (late?.ms ?? 1000) : reply.late;
      if (wait) firm.clock.after(wait, send);
      else send();
    }
  }

  const dropping = faults.onDrop((name) => {
    // A drop without a name concerns every site.
    if ((name ?? site.name) === site.name) for (const line of lines) line.drop();
  });

  await new Promise<void>((resolve, reject) => {
    // The listener must be there before the outcome of `listen`, so that a port already in use
    // rejects the promise.
    server.once('error', reject).listen(site.place, resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    openInMemory(url) {
      const kind = kindOf(new URL(url).pathname);
      return memorySocket(url, firm.clock, (carrier) =>
        kind && !faults.isOn('drop', site.name) ? accept(kind, '127.0.0.1', carrier) : undefined,
      );
    },
    stop() {
      isStopped = true;
      dropping.dispose();
      topics.dispose();
      // `closeAllConnections` leaves upgraded sockets alone, and `close` would wait for them.
      for (const ws of sockets.clients) ws.terminate();
      server.closeAllConnections();
      return new Promise((resolve) => server.close(() => resolve()));
    },
  };
}

async function loginCentre(request: IncomingMessage, response: ServerResponse, { logins }: Firm): Promise<void> {
  if (request.url !== LOGIN_CENTRE_PATH) return sendJson(response, 404, {});
  const { custid, pwd } = texts(await readBody(request), 'custid', 'pwd') satisfies Partial<LoginStationQuery>;
  const user = logins.find(custid, pwd);
  const found: LoginStationAnswer = user
    ? {
        errorCode: '0',
        errorMsg: '',
        data: { station: user.station ?? user.centres[0]!, tips: ['上海分区', '深圳分区'] },
      }
    : { errorCode: '280300601', errorMsg: '账户或密码错误' };
  // A wrong password is also status 200; the caller tells by `errorCode`.
  sendJson(response, 200, found);
}
