/*
 * Accepts connections, cuts what arrives into blocks and answers them from the table of replies,
 * while a timer pushes changes to whoever follows a topic. A line joins the shared set `lines`
 * with its handshake and leaves it on closing; `Pushes` reads the same set in each round. Replies
 * add topics to a line, and the next round finds them there, so the two halves never call each
 * other.
 */
import type { ListenOptions } from 'node:net';
import { gzipSync } from 'node:zlib';
import { QuoteExchange } from '../../base/core/common/vocabulary/enums';
import {
  BlockReader,
  bodyOf,
  commandOf,
  encodeBlock,
  encodeHandshakeAnswer,
  readHeader,
} from '../../base/schema/common/quote/blocks';
import { QuoteCommand as C, messagesOf, QuoteResult, ZIPPED } from '../../base/schema/common/quote/commands';
import { quoteCodec } from '../../base/schema/node/quote/quote-codec';
import type { Faults } from '../common/faults';
import { type Line, type QuoteFirm, Refusal, replies } from './quote-replies';
import { openSocketSite, type Served, type SiteLine, type SocketSite } from './socket-site';

/** How often a security that is followed is looked at. */
export const PUSH_MS = 500;

/**
 * 40,000 bytes, for example, go out as 16,384, 16,384 and 7,232.
 */
const PIECE = 16 * 1024;

/** One site for live quotes. It speaks nothing but blocks, and says of every price what the exchange would match at. */
export async function openQuoteServer(
  site: { name: string; place: ListenOptions; every?: number },
  firm: QuoteFirm,
  faults: Faults,
): Promise<SocketSite> {
  const lines = new Set<Line>();
  const pushes = new Pushes(firm, lines);

  function accept({ send }: SiteLine): Served {
    // One reader for each connection, because it may hold the start of a block whose rest is still
    // to come.
    const reader = new BlockReader();
    const line: Line = { topics: new Set(), account: '', send };
    let isAccepted = false;
    return {
      onClose: () => lines.delete(line),
      receive(data) {
        for (const block of reader.read(data)) {
          if (commandOf(block) === C.CMD_CTRL) {
            isAccepted = true;
            // Before this no push reaches the line. A second handshake is answered again but adds
            // nothing to the set.
            lines.add(line);
            line.send(encodeHandshakeAnswer(QuoteResult.RET_SUCC));
          } else if (isAccepted) answer(block, line);
          else throw new Error('a request before the handshake');
        }
      },
    };
  }

  function answer(block: Uint8Array, line: Line): void {
    const header = readHeader(block);
    const { command } = header;
    // The rest of the header goes back as it came, so the client can match the pong by its
    // sequence number.
    if (command === C.CMD_PING) return line.send(encodeBlock({ ...header, command: C.CMD_PONG }));
    const messages = messagesOf(command, header.subCommand);
    if (!messages) return line.send(encodeBlock({ ...header, result: QuoteResult.RET_DSTCMDERR }));
    // Sends nothing if the command has no answer message or the handler gave nothing, as with
    // subscriptions.
    const tell = (reply?: object) => {
      if (!messages.answer || !reply) return;
      const body = quoteCodec.encode(messages.answer, reply);
      // Keeps the zip bit alone. The body is zipped only if the request had that bit, so a client
      // that did not ask for it gets plain bytes.
      const flag = header.flag & ZIPPED;
      line.send(encodeBlock({ ...header, flag }, flag ? gzipSync(body) : body));
    };
    try {
      const request = quoteCodec.decode(messages.request, bodyOf(block));
      // A known command without a handler gives undefined and so stays unanswered.
      const reply = replies[command]?.(request as never, { firm, line, header });
      if (reply instanceof Promise) void reply.then(tell);
      else tell(reply);
    } catch (error) {
      // Only refusals become a result for the client; other errors go on to the caller.
      if (!(error instanceof Refusal)) throw error;
      line.send(encodeBlock({ ...header, result: error.result }));
    }
  }

  const server = await openSocketSite({ ...site, clock: firm.clock }, faults, accept);
  const pushing = firm.clock.every(site.every ?? PUSH_MS, () => pushes.send());
  return {
    ...server,
    stop() {
      // The timer ends first, so that no round starts while the site closes.
      pushing.dispose();
      return server.stop();
    },
  };
}

interface Pushed {
  command: number;
  record: object;
  /** What of it must have changed before it is pushed again. */
  state: string;
}

/** Everything that is followed, made once for all who follow it. */
class Pushes {
  /**
   * By topic, not by line: who joins a topic that others already follow gets the first push at its
   * next change.
   */
  private readonly last = new Map<string, string>();

  constructor(
    private readonly firm: QuoteFirm,
    private readonly lines: ReadonlySet<Line>,
  ) {}

  /**
   * One round: gathers the followers of each topic, builds each record once, skips those whose
   * state has not changed, and sends each line its blocks together.
   */
  send(): void {
    const followed = new Map<string, Line[]>();
    for (const line of this.lines) {
      for (const topic of line.topics) {
        const known = followed.get(topic);
        if (known) known.push(line);
        else followed.set(topic, [line]);
      }
    }
    // Forgets topics without followers. If one is followed again later, it counts as new and is
    // pushed in the next round even if nothing has changed.
    for (const topic of this.last.keys()) if (!followed.has(topic)) this.last.delete(topic);
    const due = new Map<Line, Uint8Array[]>();
    for (const [topic, lines] of followed) {
      const pushed = this.make(topic);
      if (!pushed || this.last.get(topic) === pushed.state) continue;
      this.last.set(topic, pushed.state);
      const { command: subCommand, record } = pushed;
      const body = quoteCodec.encode(messagesOf(subCommand, 0)?.answer ?? '', { topic, ...record });
      // Encoded once and shared by all followers, which works because nothing in it depends on the
      // line.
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
      // A cut may fall inside a block, so the receiver has to put blocks together again.
      for (let at = 0; at < all.length; at += PIECE) line.send(all.subarray(at, at + PIECE));
    }
  }

  /**
   * Reads a topic back into its parts and makes the newest record for it. Unlisted securities and
   * unknown kinds give undefined, which the round skips.
   */
  private make(topic: string): Pushed | undefined {
    const [, kind, exchange = '', code = '', more] = topic.split('.');
    const one = this.firm.listing.get(QuoteExchange[exchange as keyof typeof QuoteExchange], code);
    if (!one) return undefined;
    const { market } = this.firm;
    const { priceBase } = one;
    // Rows are compared as a whole: a change in one field is enough for a push, and a missing row
    // gives none.
    const row = (command: number, data: object | undefined): Pushed | undefined =>
      data && { command, record: { priceBase, data: [data] }, state: JSON.stringify(data) };
    switch (kind) {
      case 'rt': {
        const quote = market.quote(one, false);
        // Price and volume decide: 1000:500 and then 1000:600 is a push, while a change in the
        // order book alone is not.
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
        // Only the inflow is compared, so a change elsewhere in the flow waits until that one
        // moves.
        return { command: C.CMD_REQ_CAPFLOW, record: { priceBase, data }, state: String(data.in) };
      }
      case 'capng': {
        const capflow = market.capitalFlow(one);
        return { command: C.CMD_REQ_CAPFLOWNG, record: { priceBase, capflow }, state: String(capflow.in) };
      }
    }
    return undefined;
  }
}
