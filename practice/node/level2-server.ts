/*
 * Serves order books and trades over a socket to terminals that have logged in. Each connection
 * gets a Line, which joins the shared set at login and leaves it on closing. Requests are decoded,
 * answered at once or noted on the line as something to follow. A timer then looks at everything
 * followed and sends what has changed. Book numbers are shared by all lines, so the code takes
 * care who moves them on and when. Answers to logins and books, and all pushes, can be disturbed
 * by faults.
 */
import type { ListenOptions } from 'node:net';
import {
  AuthCode,
  CSCmd,
  type Level2AuthReq,
  level2Messages,
  NO_SUCH_SECURITY,
  type OrderPush,
  type OrderReq,
  type PkgHeader,
  type SubReq,
  SubType,
} from '../../base/schema/common/level2/messages';
import { encodePacket, readPacket } from '../../base/schema/common/level2/packets';
import { BlockReader } from '../../base/schema/common/quote/blocks';
import { level2Codec, signLogin } from '../../base/schema/node/level2/level2-codec';
import type { Faults } from '../common/faults';
import { level2Password } from '../common/level2-accounts';
import { DeepBooks, type NumberedBook } from '../common/quotes/deep-books';
import type { Listed } from '../common/quotes/listing';
import { timeText } from '../common/quotes/raw-values';
import type { Firm } from './firm';
import { openSocketSite, type Served, type SiteLine, type SocketSite } from './socket-site';

const PUSH_MS = 200;
/** A terminal whose clock is further off than this has to try again with the server's. */
const CLOCK_MS = 60_000;
const TRADES = 50;

interface Line {
  /**
   * Empty until the login succeeds; other requests are let through by this alone.
   */
  account: string;
  /** By security: what is followed of it. */
  readonly books: Set<Listed>;
  /**
   * By security: the number of the newest trade already told, or 0 when none has been.
   */
  readonly trades: Map<Listed, number>;
  send(cmd: number, seq: number, record: object): void;
}

/**
 * One site for books of ten levels and trades. Whoever says anything before his login is cut off. Faults find a push by
 * the topic "book.CODE" or "trades.CODE", and the next login by "auth".
 */
export async function openLevel2Server(
  site: { name: string; place: ListenOptions; every?: number },
  { clock, listing, market, prices }: Pick<Firm, 'clock' | 'listing' | 'market' | 'prices'>,
  faults: Faults,
): Promise<SocketSite> {
  const books = new DeepBooks(clock, market, prices);
  const lines = new Set<Line>();
  const occasion = (topic: string) => ({ topic, site: site.name });
  const deliver = (topic: string, send: () => void) => faults.deliver(occasion(topic), send);

  function accept({ send }: SiteLine): Served {
    const reader = new BlockReader();
    const line: Line = {
      ...{ account: '', books: new Set(), trades: new Map() },
      send(cmd, seq, record) {
        const head = level2Codec.encode('PkgHeader', { cmd, seq });
        // The command picks the type of the answer, and pushes go the same way with 0 as their
        // sequence number.
        send(encodePacket({ head, body: level2Codec.encode(level2Messages[cmd]?.answer ?? '', record) }));
      },
    };
    return {
      onClose: () => lines.delete(line),
      receive(data) {
        // One piece of data may hold several requests; they are answered in their order.
        for (const block of reader.read(data)) {
          const { head, body } = readPacket(block);
          const { cmd, seq } = level2Codec.decode('PkgHeader', head) as unknown as PkgHeader;
          const request = level2Codec.decode(level2Messages[cmd]?.request ?? '', body);
          if (cmd === CSCmd.AUTH) line.send(cmd, seq, logIn(line, request as unknown as Level2AuthReq));
          else if (line.account) answer(line, { cmd, seq }, request as unknown as SubReq);
          else throw new Error('a request before the login');
        }
      },
    };
  }

  // The signature is taken out first, because it is compared with one computed over the rest of
  // the login.
  function logIn(line: Line, { sha256, ...login }: Level2AuthReq): object {
    const now = clock.now();
    const tell = (code: number, desc: string) => ({ error: { code, desc }, timestamp: timeText(now) });
    const password = level2Password(login.account);
    // A planned refusal comes before the password check, so a login with a wrong password uses it
    // up as well.
    const refused = faults.take('refuse', occasion('auth'));
    if (refused) return tell(AuthCode.REFUSED, refused.text ?? '登录被拒绝');
    if (!password || signLogin(login, password) !== sha256) return tell(AuthCode.REFUSED, '账号或密码错误');
    // The timestamp is in nanoseconds and the clock in milliseconds, hence the division. A clock
    // 61 seconds off, either way, is refused with the server's time in the answer.
    if (Math.abs(Number(login.timestamp) / 1e6 - now) > CLOCK_MS) return tell(AuthCode.WRONG_TIME, '时间不正确');
    // Has to be found out before this line gets its account and joins the set, or it would find
    // itself. The earlier line stays connected.
    const isElsewhere = [...lines].some(({ account }) => account === login.account);
    line.account = login.account;
    lines.add(line);
    return isElsewhere ? tell(AuthCode.OK_WITH_NOTICE, '账号已在别处登录') : { timestamp: timeText(now) };
  }

  function answer(line: Line, { cmd, seq }: PkgHeader, request: SubReq): void {
    const { id, st } = request;
    const one = id && listing.get(id.exchange, id.code);
    // The command is tested first, so that subscriptions don't use up a refusal meant for a book
    // request.
    const isRefused = cmd === CSCmd.ORDER_REQ && faults.take('refuse', occasion(`book.${id?.code}`));
    if (!one || isRefused) {
      // Only a book request has an answer. Subscribing to an unknown security passes in silence.
      if (cmd !== CSCmd.ORDER_REQ) return;
      return line.send(cmd, seq, { id, error: { code: NO_SUCH_SECURITY, desc: '证券不存在' } });
    }
    switch (cmd) {
      case CSCmd.ORDER_REQ: {
        const { no, data } = latest(one);
        // A size of 0 or none means all ten levels.
        const size = (request as OrderReq).size || 10;
        const levels = { askOrders: data.askOrders.slice(0, size), bidOrders: data.bidOrders.slice(0, size) };
        return line.send(cmd, seq, { id, no, data: { ...data, ...levels } });
      }
      case CSCmd.SUBSCRIBE:
        if (st === SubType.ST_ORDER) {
          // Must come before the add: while nobody follows the book, latest brings it up to the
          // present, and the first push then tells just what came later. After the add it would
          // merely read the book as it stands.
          latest(one);
          line.books.add(one);
        } else line.trades.set(one, 0);
        return;
      case CSCmd.UNSUBSCRIBE:
        if (st === SubType.ST_ORDER) line.books.delete(one);
        else line.trades.delete(one);
    }
  }

  /** What somebody follows changes with the pushes alone: he would miss a number. */
  function latest(one: Listed): NumberedBook {
    // Compares by the listed object itself. For a followed book get reads the state last pushed,
    // whereas look may move the number on, and the next push would then see no change.
    return [...lines].some((line) => line.books.has(one)) ? books.get(one) : books.look(one);
  }

  function push(): void {
    // The set names a book once, however many lines follow it. A second look in the same round
    // would find nothing new for the other lines.
    for (const one of new Set([...lines].flatMap((line) => [...line.books]))) pushBook(one);
    for (const line of lines) {
      for (const [one, last] of line.trades) {
        const [newest] = books.trades(one, 1);
        if (!newest || newest.no === last) continue;
        // Noted before the delivery, so trades whose push a fault holds up are not sent again in
        // the next round.
        line.trades.set(one, newest.no);
        // Sends the latest trades up to the limit, not just the new ones: if 100 was told and 103
        // is newest, earlier trades come along too.
        const ticks = books.trades(one, TRADES);
        deliver(`trades.${one.security.code}`, () => line.send(CSCmd.TICK_PUDH, 0, { id: idOf(one), ticks }));
      }
    }
  }

  function pushBook(one: Listed): void {
    // Has to be read before look, which may raise the number.
    const before = books.get(one).no;
    const { no, update } = books.look(one);
    if (no === before) return;
    const record: Partial<OrderPush> = { id: idOf(one), no, isUpdate: true, data: update };
    deliver(`book.${one.security.code}`, () => {
      // Followers are gathered at delivery. Whoever unsubscribed while a fault delayed the push
      // gets nothing.
      for (const line of lines) if (line.books.has(one)) line.send(CSCmd.ORDER_PUDH, 0, record);
    });
  }

  const server = await openSocketSite({ ...site, clock }, faults, accept);
  const pushing = clock.every(site.every ?? PUSH_MS, push);
  return {
    ...server,
    // Replaces the stop taken over from the server, so that the timer ends before the site closes.
    stop() {
      pushing.dispose();
      return server.stop();
    },
  };
}

function idOf({ exchange, security }: Listed) {
  return { exchange, code: security.code };
}
