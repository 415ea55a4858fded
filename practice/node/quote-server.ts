import { createServer } from 'node:http';
import type { AddressInfo, ListenOptions } from 'node:net';
import { gzipSync } from 'node:zlib';
import { WebSocket, WebSocketServer } from 'ws';
import { Exchange, QuoteExchange } from '../../base/core/common/vocabulary/enums';
import {
  type AccessHeader,
  BlockReader,
  bodyOf,
  commandOf,
  encodeBlock,
  encodeHandshakeAnswer,
  readHeader,
} from '../../base/schema/common/quote/blocks';
import { QuoteCommand as C, QuoteResult, quoteMessages, ZIPPED } from '../../base/schema/common/quote/commands';
import { SortDirection, TimeSeriesScene } from '../../base/schema/common/quote/enums';
import type * as M from '../../base/schema/common/quote/records';
import { quoteCodec } from '../../base/schema/node/quote/quote-codec';
import type { Faults } from '../common/faults';
import type { Listed } from '../common/quotes/listing';
import { SEED_USERS } from '../common/seed-users';
import type { Firm } from './firm';

/** How often a security that is followed is looked at. */
export const PUSH_MS = 500;

const PIECE = 16 * 1024;

export interface QuoteServer {
  readonly port: number;
  stop(): Promise<void>;
}

interface Line {
  send(bytes: Uint8Array): void;
  readonly topics: Set<string>;
  /** The user may see quotes of the Hong Kong connect. */
  hasHongKong: boolean;
}

/** What is asked can't be answered: the result says why. */
class Refusal extends Error {
  constructor(readonly result: number) {
    super(`refused with ${result}`);
  }
}

type QuoteFirm = Pick<Firm, 'clock' | 'listing' | 'market'>;

/** One site for live quotes. It speaks nothing but blocks, and says of every price what the exchange would match at. */
export async function openQuoteServer(
  site: { name: string; place: ListenOptions; every?: number },
  firm: QuoteFirm,
  faults: Faults,
): Promise<QuoteServer> {
  const server = createServer((_request, response) => response.writeHead(404).end());
  const sockets = new WebSocketServer({ noServer: true, perMessageDeflate: false, maxPayload: 1024 * 1024 });
  const lines = new Set<Line>();
  const pushes = new Pushes(firm, lines);

  server.on('upgrade', (request, socket, head) => {
    if (request.url !== '/ws' || faults.isOn('drop', site.name)) return socket.destroy();
    sockets.handleUpgrade(request, socket, head, serve);
  });

  function serve(ws: WebSocket): void {
    const reader = new BlockReader();
    const line: Line = {
      topics: new Set(),
      hasHongKong: false,
      send(bytes) {
        if (ws.readyState === WebSocket.OPEN && !faults.isOn('silent', site.name)) ws.send(bytes);
      },
    };
    let isAccepted = false;
    ws.on('error', () => ws.terminate());
    ws.on('close', () => lines.delete(line));
    ws.on('message', (data) => {
      if (faults.isOn('silent', site.name)) return;
      try {
        for (const block of reader.read(data as Buffer)) {
          if (commandOf(block) === C.CMD_CTRL) {
            isAccepted = true;
            lines.add(line);
            line.send(encodeHandshakeAnswer(QuoteResult.RET_SUCC));
          } else if (isAccepted) answer(block, line);
          else throw new Error('a request before the handshake');
        }
      } catch (error) {
        console.error(`${site.name}: a terminal that can't be understood`, error);
        ws.terminate();
      }
    });
  }

  function answer(block: Uint8Array, line: Line): void {
    const header = readHeader(block);
    const { command } = header;
    if (command === C.CMD_PING) return line.send(encodeBlock({ ...header, command: C.CMD_PONG }));
    const messages = quoteMessages[command];
    if (!messages) return line.send(encodeBlock({ ...header, result: QuoteResult.RET_DSTCMDERR }));
    try {
      const request = quoteCodec.decode(messages.request, bodyOf(block));
      const reply = replies[command]?.(request as never, { firm, line, pushes, header });
      if (!messages.answer || !reply) return;
      const body = quoteCodec.encode(messages.answer, reply);
      const flag = header.flag & ZIPPED;
      line.send(encodeBlock({ ...header, flag }, flag ? gzipSync(body) : body));
    } catch (error) {
      if (!(error instanceof Refusal)) throw error;
      line.send(encodeBlock({ ...header, result: error.result }));
    }
  }

  const dropping = faults.onDrop((name) => {
    if ((name ?? site.name) === site.name) for (const ws of sockets.clients) ws.terminate();
  });
  const pushing = firm.clock.every(site.every ?? PUSH_MS, () => pushes.send());

  await new Promise<void>((resolve, reject) => {
    server.once('error', reject).listen(site.place, resolve);
  });
  return {
    port: (server.address() as AddressInfo).port,
    stop() {
      dropping.dispose();
      pushing.dispose();
      for (const ws of sockets.clients) ws.terminate();
      server.closeAllConnections();
      return new Promise((resolve) => server.close(() => resolve()));
    },
  };
}

interface Context {
  firm: QuoteFirm;
  line: Line;
  pushes: Pushes;
  header: AccessHeader;
}

type Reply<T> = (request: T, context: Context) => object | undefined;

const replies: Readonly<Record<number, Reply<never>>> = {
  [C.CMD_CONN_AUTH]: (({ account }, { line }) => {
    const isKnown = SEED_USERS.some(({ uid }) => String(uid) === account);
    line.hasHongKong = isKnown;
    return { error: { code: isKnown ? 0 : QuoteResult.RET_NOLOGIN, text: '' } };
  }) satisfies Reply<M.AuthReq>,

  [C.CMD_PUSH_SUB]: (({ topic }, { line }) => {
    for (const one of topic) line.topics.add(one);
    return undefined;
  }) satisfies Reply<M.Sub>,
  [C.CMD_PUSH_UNSUB]: (({ topic }, { line }) => {
    for (const one of topic) line.topics.delete(one);
    return undefined;
  }) satisfies Reply<M.UnSub>,

  [C.CMD_REQ_REALTIME]: ((request, context) => {
    const one = find(request, context);
    follow(request, context, 'rt', 'QS_NORMAL');
    return { quote: context.firm.market.quote(one, true) };
  }) satisfies Reply<M.RTReq>,
  [C.CMD_REQ_REALTIME_BATCH]: (({ ids }, { firm, line }) => {
    const mayKnow = ({ exchange }: Listed) => line.hasHongKong || !hongKong.has(exchange);
    const found = ids.flatMap(({ exchange, code }) => firm.listing.get(exchange, code) ?? []).filter(mayKnow);
    return { quotes: found.map((one) => firm.market.quote(one, true)) };
  }) satisfies Reply<M.RTBatchReq>,

  [C.CMD_REQ_TIMESERIES]: ((request, context) => {
    const one = find(request, context);
    follow(request, context, 'ts');
    const isFiveDays = request.scene === TimeSeriesScene.TS_FIVE_DAYS;
    return { priceBase: one.priceBase, data: context.firm.market.points(one, isFiveDays) };
  }) satisfies Reply<M.TSReq>,
  [C.CMD_REQ_TICK]: ((request, context) => {
    const one = find(request, context);
    follow(request, context, 'tick');
    return { priceBase: one.priceBase, data: context.firm.market.ticks(one, request.from, request.count) };
  }) satisfies Reply<M.TickReq>,
  [C.CMD_REQ_KLINE]: ((request, context) => {
    const one = find(request, context);
    follow(request, context, 'kline', request.type);
    const { type, from, count } = request;
    return { priceBase: one.priceBase, data: context.firm.market.bars(one, type, from, Math.min(count, 1000)) };
  }) satisfies Reply<M.KLineReq>,
  [C.CMD_REQ_CAPFLOW]: ((request, context) => {
    const one = find(request, context);
    follow(request, context, 'cap', request.type);
    return { priceBase: one.priceBase, data: context.firm.market.capitalFlow(one) };
  }) satisfies Reply<M.CapFlowReq>,

  [C.CMD_REQ_RANK]: (({ id, sort, sd, from, count }, { firm }) => {
    const members = id?.exchange === Exchange.SECT ? firm.listing.sector(Number(id.code)) : undefined;
    if (!members) throw new Refusal(QuoteResult.RET_PARAERR);
    return firm.market.rank(members, { sort, isRising: sd === SortDirection.SD_ASCENDING, from, count });
  }) satisfies Reply<M.RankReq>,
  [C.CMD_REQ_OPTION_RANK]: (({ underlyingId, expireDate, sort, sd, from, count }, { firm }) => {
    const options = firm.listing.optionsOn(underlyingId?.exchange ?? 0, underlyingId?.code ?? '', expireDate);
    return firm.market.rank(options, { sort, isRising: sd === SortDirection.SD_ASCENDING, from, count });
  }) satisfies Reply<M.OptRankReq>,

  [C.CMD_REQ_CODELIST]: (({ markets }, { firm }) => ({
    lists: markets.map((exchange) => ({ exchange, codes: firm.listing.codes(exchange) })),
  })) satisfies Reply<M.CodeListReq>,
  [C.CMD_REQ_CODESEARCH]: (({ keyword, exchange, count }, { firm }) => ({
    results: firm.listing.search(keyword, exchange, count || 50).map((one) => ({
      id: { exchange: one.exchange, code: one.security.code },
      info: firm.market.info(one),
    })),
  })) satisfies Reply<M.CodeSearchReq>,
  [C.CMD_REQ_QUANTITY_PRICE]: ((request, context) => {
    const one = find(request, context);
    return { priceBase: one.priceBase, data: context.firm.market.volumesByPrice(one).slice(request.from) };
  }) satisfies Reply<M.QuantityPriceReq>,
} as Readonly<Record<number, Reply<never>>>;

const hongKong: ReadonlySet<number> = new Set([Exchange.SHGT, Exchange.SZGT]);

function find({ id }: { id?: M.SecuId }, { firm, line }: Context): Listed {
  const one = id && firm.listing.get(id.exchange, id.code);
  if (!one) throw new Refusal(QuoteResult.RET_PARAERR);
  if (hongKong.has(one.exchange) && !line.hasHongKong) throw new Refusal(QuoteResult.RET_NOLOGIN);
  return one;
}

function follow(
  { id, subscribe }: { id?: M.SecuId; subscribe: boolean },
  { line }: Context,
  kind: string,
  more?: string | number,
): void {
  if (!subscribe || !id) return;
  const parts = ['q', kind, QuoteExchange[id.exchange], id.code, ...(more === undefined ? [] : [more])];
  line.topics.add(parts.join('.'));
}

interface Pushed {
  command: number;
  record: object;
  /** What of it must have changed before it is pushed again. */
  state: string;
}

/** Everything that is followed, made once for all who follow it. */
class Pushes {
  private readonly last = new Map<string, string>();

  constructor(
    private readonly firm: QuoteFirm,
    private readonly lines: ReadonlySet<Line>,
  ) {}

  send(): void {
    const followed = new Map<string, Line[]>();
    for (const line of this.lines) {
      for (const topic of line.topics) {
        const known = followed.get(topic);
        if (known) known.push(line);
        else followed.set(topic, [line]);
      }
    }
    for (const topic of this.last.keys()) if (!followed.has(topic)) this.last.delete(topic);
    const due = new Map<Line, Uint8Array[]>();
    for (const [topic, lines] of followed) {
      const pushed = this.make(topic);
      if (!pushed || this.last.get(topic) === pushed.state) continue;
      this.last.set(topic, pushed.state);
      const { command: subCommand, record } = pushed;
      const body = quoteCodec.encode(quoteMessages[subCommand]?.answer ?? '', { topic, ...record });
      const block = encodeBlock({ command: C.CMD_PUSH, subCommand, clientSeq: 0, result: 0, flag: 0 }, body);
      for (const line of lines) {
        const blocks = due.get(line);
        if (blocks) blocks.push(block);
        else due.set(line, [block]);
      }
    }
    // in pieces that know nothing of blocks
    for (const [line, blocks] of due) {
      const all = Buffer.concat(blocks);
      for (let at = 0; at < all.length; at += PIECE) line.send(all.subarray(at, at + PIECE));
    }
  }

  private make(topic: string): Pushed | undefined {
    const [, kind, exchange = '', code = '', more] = topic.split('.');
    const one = this.firm.listing.get(QuoteExchange[exchange as keyof typeof QuoteExchange], code);
    if (!one) return undefined;
    const { market } = this.firm;
    const { priceBase } = one;
    const row = (command: number, data: { time: string; volume: number } | undefined): Pushed | undefined =>
      data && { command, record: { priceBase, data: [data] }, state: `${data.time}${data.volume}` };
    switch (kind) {
      case 'rt': {
        const quote = market.quote(one, false);
        return { command: C.CMD_REQ_REALTIME, record: { quote }, state: `${quote.data?.now}:${quote.data?.volume}` };
      }
      case 'ts':
        return row(C.CMD_REQ_TIMESERIES, market.points(one).at(-1));
      case 'tick':
        return row(C.CMD_REQ_TICK, market.ticks(one, 0, 1)[0]);
      case 'kline':
        return row(C.CMD_REQ_KLINE, market.bars(one, Number(more), 0, 1)[0]);
      case 'cap': {
        const data = market.capitalFlow(one);
        return { command: C.CMD_REQ_CAPFLOW, record: { priceBase, data }, state: String(data.in) };
      }
    }
    return undefined;
  }
}
