/*
 * Talks to a running practice server over a real socket, in the same blocks a terminal would send,
 * and compares the quotes with what the practice exchange does with orders. One connection serves
 * all tests: what arrives is queued in `blocks`, `ask` sends a request, and `next` takes blocks
 * off the queue until one fits. Subscriptions and the login stay on the line from one test to the
 * next, so the order of the tests matters.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Socket } from '../../base/core/common/socket';
import { openSocket } from '../../base/core/node/socket';
import {
  BlockReader,
  bodyOf,
  commandOf,
  encodeBlock,
  encodeHandshake,
  readHeader,
} from '../../base/schema/common/quote/blocks';
import { QuoteCommand as C, quoteMessages, ZIPPED } from '../../base/schema/common/quote/commands';
import type { CodeListRes, RTRes } from '../../base/schema/common/quote/records';
import { quoteCodec } from '../../base/schema/node/quote/quote-codec';
import { practice, startPracticeFirst } from './practice.testing';

let line: Socket;
const blocks: Uint8Array[] = [];

startPracticeFirst({ quotesEvery: 50 });
beforeAll(async () => {
  const { HOST, PORT } = practice.quoteSites[0]!;
  line = openSocket(`${HOST}:${PORT}`);
  const reader = new BlockReader();
  // A message need not end where a block ends, as the server cuts its pushes by size. The reader
  // gives out whole blocks only.
  line.onMessage((data) => void blocks.push(...reader.read(data as Uint8Array)));
  await new Promise<void>((resolve) => line.onOpen(resolve));
  // Has to go first, since the server throws on a request before the handshake.
  line.send(encodeHandshake({}));
});
afterAll(() => {
  line.close();
});

/** The next blocks of a command. */
async function next(command: number): Promise<Record<string, unknown>> {
  // Blocks of other commands are dropped on the way, so nobody can ask for them later. There is no
  // time limit here; the test's own ends a wait in vain.
  for (;;) {
    const block = blocks.shift();
    if (!block) await new Promise((resolve) => setTimeout(resolve, 5));
    else if (commandOf(block) === command) {
      const { subCommand, flag } = readHeader(block);
      // A push carries the command of its record in `subCommand`, and that decides how the body is
      // read.
      const message = quoteMessages[command === C.CMD_PUSH ? subCommand : command]!.answer!;
      return quoteCodec.decode(message, bodyOf(block), flag);
    }
  }
}

function ask(command: number, request: object, flag = 0): void {
  const header = { command, subCommand: 0, clientSeq: 9, result: 0, flag };
  // The body goes out plain even with the zip flag, which only tells the server what the answer
  // may look like.
  line.send(encodeBlock(header, quoteCodec.encode(quoteMessages[command]!.request, request)));
}

test('orders are matched at the prices that are quoted', async () => {
  ask(C.CMD_REQ_REALTIME, { id: { exchange: 101, code: '600000' }, subscribe: true });
  const quote = (await next(C.CMD_REQ_REALTIME)) as unknown as RTRes;
  expect(quote.quote).toMatchObject({ info: { name: '东岭银行' }, data: { type: 2 } });
  const { exchange } = practice;
  const common = { projectid: 1001, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '1' };
  exchange.place([{ ...common, price: 0, qty: 100, amount: 0, more: {} } as never], { uid: 1, name: 'x' });
  const offered = new Set<number>();
  // Runs until a match exists and then takes one more push: `more` stays 2 without a match, then
  // goes to 1 and 0. The price of the match may show up only in the push after it.
  for (let more = 2; more > 0; more -= exchange.matches.size ? 1 : 0) {
    const push = (await next(C.CMD_PUSH)) as unknown as RTRes;
    // The quote has whole hundredths, the exchange has decimals: 1234 becomes 12.34.
    offered.add(push.quote!.data!.stock!.position[0]!.ask / 100);
  }
  expect([...offered]).toContain([...exchange.matches.values()][0]!['matchprice']);
});

test('at a limit one side of the book is empty, and who stands on the other one waits', async () => {
  const { exchange, faults } = practice;
  faults.add({ kind: 'rise', code: '600002' });
  faults.add({ kind: 'fall', code: '600003' });
  const bookOf = async (code: string) => {
    // Drops older answers and pushes, so that what is read next belongs to this request.
    blocks.length = 0;
    ask(C.CMD_REQ_REALTIME, { id: { exchange: 101, code } });
    const { quote } = (await next(C.CMD_REQ_REALTIME)) as unknown as RTRes;
    const [first] = quote!.data!.stock!.position;
    // Whether the best bid is the current price, the best ask, and whether anyone sells or buys. A
    // risen stock has buyers only, a fallen one sellers only.
    return [first!.bid === quote!.data!.now, first!.ask, first!.askSize > 0, first!.bidSize > 0];
  };
  expect(await bookOf('600002')).toEqual([true, 0, false, true]);
  expect(await bookOf('600003')).toEqual([false, expect.any(Number), true, false]);
  const common = { projectid: 1001, market: '1', bsflag: '0B', pricemode: '1', price: 0, qty: 100, amount: 0 };
  const outcomes = ['600002', '600003'].map(
    (stkcode) => exchange.place([{ ...common, stkcode, more: {} } as never], { uid: 1, name: 'x' })[0]!,
  );
  const matched = () =>
    outcomes.map(({ instrsno }, at) => exchange.findInstr(Number(instrsno), '1', `60000${at + 2}`)!.matchqty);
  // The order that can be filled is awaited first. Only then does a 0 for the other one show that
  // it waits, and not that the exchange has yet to get to it.
  await vi.waitFor(() => expect(matched()[1]).toBe(100), 5000);
  expect(matched()[0]).toBe(0);
  // The practice is shared, so limits left in place would reach the later tests.
  faults.clear();
});

test('quotes of the Hong Kong connect are for users who have the right to them', async () => {
  const request = { id: { exchange: 901, code: '00005' } };
  const resultOf = async () => {
    blocks.length = 0;
    ask(C.CMD_REQ_REALTIME, request);
    for (;;) {
      const block = blocks.shift();
      // The result is read from the header because a refusal has no body to decode.
      if (block && commandOf(block) === C.CMD_REQ_REALTIME) return readHeader(block).result;
      if (!block) await new Promise((resolve) => setTimeout(resolve, 5));
    }
  };
  expect(await resultOf()).toBe(7);
  // An account that is not known must leave the line without rights.
  ask(C.CMD_CONN_AUTH, { account: '1' });
  expect(await resultOf()).toBe(7);
  ask(C.CMD_CONN_AUTH, { account: '100001' });
  expect(await resultOf()).toBe(0);
});

test('the list of codes comes zipped to whoever can read it', async () => {
  ask(C.CMD_REQ_CODELIST, { Ver: 1, markets: [101, 908] }, ZIPPED);
  const { lists } = (await next(C.CMD_REQ_CODELIST)) as unknown as CodeListRes;
  expect(lists.map(({ exchange, codes }) => [exchange, codes.length > 70])).toEqual([
    [101, true],
    [908, true],
  ]);
});
