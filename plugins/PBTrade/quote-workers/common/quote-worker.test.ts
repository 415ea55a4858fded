/*
 * Tests the whole quote worker from outside, through the messages that a window would exchange
 * with it. `worker` starts one with a fake port, simulated servers, a manual clock and a file that
 * lives in memory, and sends READY. Tests then send requests with `ask`, answer on the server side
 * and read `said`, which holds everything posted back. Output is sent in batches, so the clock has
 * to advance before it can be read. The cases cover the list of codes, the user's rights and own
 * line, reports on sites, merging of quotes and the choice of servers.
 */
import { QuoteCommand as C } from '@ob/quotes';
import { ManualClock, type Port } from '@ob/trade';
import { pack, quoteCodec } from '@ob/workers';
import { expect, it } from 'vitest';
import { testServers } from '../node/quote-server.testing';
import { runQuoteWorker } from './quote-worker';
import { quoteSites } from './sites';

/**
 * Months count from 0, so this is nine o'clock on 5 February, local time.
 */
const morning = new Date(2024, 1, 5, 9).getTime();

interface File {
  text: string;
  written: number;
}

function worker(file?: File, start = {}) {
  const clock = new ManualClock(morning);
  const servers = testServers();
  const said: { type: string; payload?: unknown }[] = [];
  // Replaced as soon as the worker registers its listener, so READY can only be sent after
  // `runQuoteWorker` was called.
  let hear = (_message: unknown, _ports: Port[]) => {};
  const port = {
    // The worker posts packed batches; they are unpacked here into one flat list of messages.
    postMessage: (data: { toJSON(): typeof said }) => void said.push(...data.toJSON()),
    onMessage: (listener: typeof hear) => {
      hear = listener;
    },
  } as unknown as Port;
  const files = { current: file, writes: 0 };
  runQuoteWorker({
    ...{ clock, port, pack, codec: quoteCodec, openSocket: servers.openSocket },
    file: {
      written: () => files.current?.written,
      read: () => files.current?.text ?? '',
      // Stamps the file with the manual clock, since the worker compares that time with today to
      // decide whether to store a new list.
      write(_path, text) {
        files.current = { text, written: clock.now() };
        files.writes++;
      },
    },
  });
  const cloudSiteAddress = { site: [{ NAME: '1', HOST: 'ws://quotes', PORT: '1/ws' }] };
  // `start` is spread last, so a test can replace any of the defaults, also the sites.
  hear({ type: 'READY', payload: { codeListUpdatePath: 'codes', cloudSiteAddress, uid: 0, ...start } }, []);
  const ask = (type: string, payload: unknown) => hear({ type: 'REQUEST', payload: { type, payload } }, []);
  /** The answer to the request for the list of codes. */
  const listCodes = async () => {
    const { line } = servers;
    // Takes every request off the line, not only the one for the codes. What was sent earlier no
    // longer shows up in `exchanges` afterwards.
    for (const asked of line().take()) {
      if (asked.message === 'CodeListReq') line().answer(asked, { lists: [{ exchange: 908, codes: ['10006001'] }] });
    }
    // Lets the promise chain behind the answer run: taking the codes, starting the waiting
    // requests and storing the file.
    await clock.advanceAsync(0);
  };
  const exchanges = () =>
    servers
      .line()
      .take()
      .flatMap(({ message, body }) => (message === 'RTReq' ? [Object(body['id']).exchange] : []));
  return { clock, servers, said, files, ask, listCodes, exchanges };
}

/**
 * The window names exchange 101, while the list of codes has this code under 908.
 */
const option = JSON.stringify({ id: 'a', exchange: 101, code: '10006001', pb: true });
const listed = JSON.stringify({ data: { '1:10006001': { exchange: 908 }, '?:1': { exchange: 903 } } });

it('asks for an option under its own exchange, as soon as it knows it', async () => {
  const { clock, ask, listCodes, exchanges } = worker();
  ask('rt-request', option);
  ask('rt-request', JSON.stringify({ id: 'b', exchange: 101, code: '600000' }));
  ask('rt-request', option.replace('"a"', '"c"'));
  ask('sdk-destroy', '{"id":"c"}');
  await clock.advanceAsync(0);
  await listCodes();
  // Only 'a' is left to see. 'b' has no `pb`, did not wait for the list and was already taken off
  // the line by `listCodes`; 'c' was destroyed while it waited.
  expect(exchanges()).toEqual([908]);
});

it('finds options that nobody looked up, and those that are newer than the list', async () => {
  const { clock, ask, listCodes, exchanges } = worker();
  await clock.advanceAsync(0);
  await listCodes();
  // The id is made of all three values, because a request with a known id ends the one before it.
  const of = (exchange: number, code: string, pb: boolean) =>
    ask('rt-request', JSON.stringify({ id: `${exchange}${code}${pb}`, exchange, code, pb }));
  of(101, '10009999', true);
  of(105, '90000001', false);
  of(901, '10006001', false);
  of(901, '00700', false);
  of(105, '000001', true);
  // 10009999 is not in the list but is still recognised as an option and goes to 908. Requests
  // without `pb` are judged without the list: 90000001 moves from 105 to 909 and 10006001 from 901
  // to 908. 00700 and 000001 are no options and keep their exchange.
  expect(exchanges()).toEqual([908, 909, 908, 901, 105]);
});

it('takes the last list when the servers are slow, and the new one when it comes', async () => {
  const { clock, ask, said, exchanges, listCodes, files } = worker({ text: listed, written: morning - 86_400_000 });
  ask('rt-request', option);
  // With a stored file the worker waits 2000 ms for the servers. One millisecond earlier the
  // request must still be held back.
  await clock.advanceAsync(1999);
  expect(exchanges()).toEqual([]);
  await clock.advanceAsync(1);
  // The stored list is enough to run the request, and neither an error nor a write comes with it.
  expect([exchanges(), said, files.writes]).toEqual([[908], [], 0]);
  await listCodes();
  expect(files.writes).toBe(0);
});

it.each([
  ['there is none', undefined, 7000],
  ['it is broken', { text: 'x', written: morning }, 2000],
])('says once that there is no list of codes when %s, and goes on when one comes late', async (_why, file, wait) => {
  const { clock, ask, said, servers, exchanges, listCodes } = worker(file);
  ask('rt-request', option);
  servers.state.isDown = true;
  servers.drop();
  // Without a file the wait is 7000 ms. With a broken one it is 2000, because the worker finds out
  // only when it reads it.
  await clock.advanceAsync(wait - 1);
  expect(said).toEqual([]);
  // A whole minute more, to show that the general error and the answer to the request each come
  // once and are not repeated.
  await clock.advanceAsync(60_000);
  const missing = { type: 'rt-response-a', payload: { error: { code: 1, text: '代码表未加载' } } };
  expect(said).toEqual([{ type: 'ERROR' }, missing]);
  servers.state.isDown = false;
  await clock.advanceAsync(2000);
  await listCodes();
  // The request was told of the error but stayed in the queue, so the late list still runs it.
  expect(exchanges()).toEqual([908]);
});

it.each([
  ['earlier today', morning - 3_600_000, 0],
  ['yesterday', morning - 86_400_000, 1],
  ['on the same day of another month', new Date(2024, 0, 5, 9).getTime(), 1],
])('a list that was stored %s', async (_when, written, writes) => {
  // Today's file is kept, and an older one is replaced once the servers have answered. The row
  // with 5 January has the same day of the month as the clock, so comparing that number alone
  // would fail.
  const { clock, files, listCodes } = worker({ text: listed, written });
  await clock.advanceAsync(0);
  await listCodes();
  expect(files.writes).toBe(writes);
});

it('asks for the right to Hong Kong quotes once for each user', async () => {
  const { clock, servers, said, ask } = worker(undefined, { uid: 7 });
  const users = () =>
    servers
      .line()
      .take()
      .flatMap(({ body, message }) => (message === 'AuthReq' ? [body] : []));
  await clock.advanceAsync(0);
  // Read from `asked`, which keeps the requests, so that `users()` can still take this one below.
  const [asked] = servers.line().asked;
  servers.line().answer(asked!, { error: { code: 0 } });
  await clock.advanceAsync(0);
  expect([users(), said]).toEqual([
    [expect.objectContaining({ account: '7', timestamp: morning })],
    [{ type: 'site-authggt', payload: { error: { code: 0, text: '' } } }],
  ]);
  // 7 and '7' are the same user, whose right is already known. The first 8 sends a request, and
  // the second shares the one under way.
  for (const uid of [7, '7', 8, 8]) ask('site-authggt', { uid });
  expect(users().map(({ account }) => account)).toEqual(['8']);
  ask('rt-request', { id: 'hk', exchange: 901, code: '00700' });
  servers.drop();
  await clock.advanceAsync(1000);
  // After a drop the right is asked for again, and before anything else, because the new line
  // knows nothing of it. The codes are asked for again as they never arrived.
  expect(servers.line().asked.map(({ message }) => message)).toEqual(['AuthReq', 'RTReq', 'CodeListReq']);
});

it('keeps what is the user’s on a line of its own, and changes nothing there later than it said', async () => {
  const { clock, servers, said, ask } = worker(undefined, { uid: 7 });
  await clock.advanceAsync(0);
  // The second line is opened only when something of the user's is first needed.
  expect(servers.lines).toHaveLength(1);
  const change = (id: string) =>
    ask('sync-request', { id, group: '1', version: 2, stocks: [{ exchange: 'sse', code: 1 }] });
  change('first');
  await clock.advanceAsync(0);
  const [quotes, own] = servers.lines;
  // The sign-in has to come before the change, or the server would not know whose stocks to
  // change.
  const [auth, sync, ...more] = own!.take();
  expect([auth, sync, more]).toMatchObject([
    { message: 'AuthReq', body: { account: '7' } },
    { message: 'SyncStockReq', body: { group: '1', version: 2, stocks: [{ exchange: 101, code: '1' }] } },
    [],
  ]);
  // Empties the list and leaves out other messages, such as those about sites or rights.
  const answers = () => said.splice(0).filter(({ type }) => type.startsWith('sync'));
  own!.answer(sync!, { id: '1', version: 3 });
  await clock.advanceAsync(0);
  expect(answers()).toMatchObject([{ type: 'sync-response-first', payload: { version: 3 } }]);

  servers.state.isDown = true;
  own!.end();
  change('second');
  // Long enough for the change to fail while its line cannot be opened. The window hears one
  // error, and the line for quotes stays open.
  await clock.advanceAsync(20_000);
  expect(answers()).toEqual([{ type: 'sync-response-second', payload: { error: { code: 3, text: '网络错误' } } }]);
  expect(quotes!.isOpen).toBe(true);
  servers.state.isDown = false;
  await clock.advanceAsync(2000);
  // Only the sign-in is sent on the new line. The second change was reported as failed, so sending
  // it now would contradict that answer.
  expect(
    servers
      .line()
      .take()
      .map(({ message }) => message),
  ).toEqual(['AuthReq']);
});

it('tells of the sites when asked, and of changes while somebody looks', async () => {
  const { clock, servers, said, ask } = worker();
  await clock.advanceAsync(0);
  ask('site-info-request', undefined);
  await clock.advanceAsync(0);
  expect(said.splice(0)).toEqual([
    { type: 'site-info-response', payload: { siteInfo: [{ name: '1', time: 0, status: 4, isActive: true }] } },
  ]);
  ask('site-info-watch', undefined);
  servers.drop();
  await clock.advanceAsync(16);
  // Several states may be told on the way; the last one has to show the site as lost.
  expect(said.splice(0).at(-1)).toMatchObject({ payload: { siteInfo: [{ status: -1, isActive: false }] } });
  ask('site-info-unwatch', undefined);
  await clock.advanceAsync(5000);
  // The line comes back within these five seconds, but after the unwatch no change of state is
  // posted.
  expect(said.filter(({ type }) => type !== 'ERROR')).toEqual([]);
});

it.each([
  ['one picture', {}, 16],
  ['the time that it was given', { delayTime: 200 }, 200],
])('gives the window the latest price only when several come in %s, and every trade', async (_what, start, delay) => {
  const { clock, servers, said, ask } = worker(undefined, start);
  await clock.advanceAsync(0);
  const id = { exchange: 101, code: '600000' };
  for (const kind of ['rt', 'tick']) ask(`${kind}-request`, { id: kind, ...id });
  // Sends the same number as a quote and as a trade, so the results show which of the two was
  // merged.
  const push = (now: number) => {
    const data = { type: 2, now };
    servers.line().push('q.rt.SSE.600000.QS_NORMAL', C.CMD_REQ_REALTIME, { quote: { id, data } });
    servers.line().push('q.tick.SSE.600000', C.CMD_REQ_TICK, { data: [{ price: now }] });
  };
  const heard = () =>
    said
      .splice(0)
      .map(({ type, payload }) => [type.slice(0, 4), Object(payload).data.now ?? Object(payload).data.price.value]);
  const { line } = servers;
  line().answer(line().asked.find(({ message }) => message === 'RTReq')!, { quote: { id, info: { name: '银行' } } });
  push(1);
  push(2);
  await clock.advanceAsync(0);
  // The pushes carry no `info`. Merging them into the waiting answer must keep the name that came
  // with it.
  expect(said[0]).toMatchObject({ payload: { info: { name: '银行' } } });
  // The quotes 1 and 2 became one message with the latest price, while both trades arrive in their
  // order.
  expect(heard()).toEqual([
    ['rt-r', 2],
    ['tick', 1],
    ['tick', 2],
  ]);
  push(3);
  // whoever corrects the time of the computer stops no quotes
  clock.setNow(morning - 3_600_000);
  await clock.advanceAsync(delay - 1);
  // Comes in the last millisecond and does not start the wait anew: one millisecond later 4 is
  // delivered in place of 3.
  push(4);
  expect(said).toEqual([]);
  await clock.advanceAsync(1);
  expect(heard()).toEqual([
    ['rt-r', 4],
    ['tick', 3],
    ['tick', 4],
  ]);
  // Set back again, this time before the push, so that the wait begins after the jump.
  clock.setNow(morning - 7_200_000);
  push(5);
  await clock.advanceAsync(delay);
  expect(heard()).toEqual([
    ['rt-r', 5],
    ['tick', 5],
  ]);
});

const site = { NAME: 'a', HOST: 'wss://a', PORT: '9443/ws' };
// An empty place in the list of hosts is skipped without shifting the names, so 'three' gets the
// third one. A usable `cloudSiteAddress`, as text or object, goes before the hosts, and one
// without sites does not count. Addresses from `NOVRA_QUOTE_URL` are added to the sites: the part
// after the port is the name, and 'no:port' is dropped.
it.each([
  [{}, []],
  [{ NOVRA_QUOTE_HOSTS: 'one,,three' }, ['云(广州) wss://one:9443/ws', '北京北苑 wss://three:9443/ws']],
  [{ cloudSiteAddress: '{"site":[]}', NOVRA_QUOTE_HOSTS: 'one' }, ['云(广州) wss://one:9443/ws']],
  [{ cloudSiteAddress: JSON.stringify({ site: [site] }), NOVRA_QUOTE_HOSTS: 'one' }, ['a wss://a:9443/ws']],
  [
    { cloudSiteAddress: { site: [site] }, NOVRA_QUOTE_URL: 'ws://b:1/ws:own, no:port, wss://c:2,ws://d:3:x:y' },
    ['a wss://a:9443/ws', 'own ws://b:1/ws', '环境变量2 wss://c:2', 'x ws://d:3'],
  ],
])('finds the quote servers in %o', (start, sites) => {
  expect(quoteSites(start).map(({ NAME, HOST, PORT }) => `${NAME} ${HOST}:${PORT}`)).toEqual(sites);
});

it('asks for the price limits of a new day, also of what nobody has traded yet', async () => {
  const { clock, servers, ask, exchanges } = worker();
  ask('rt-request', JSON.stringify({ id: 'b', exchange: 101, code: '600000' }));
  ask('rt-request', JSON.stringify({ id: 'c', exchange: 101, code: '600001', subscribe: false }));
  await clock.advanceAsync(0);
  const { line } = servers;
  // The quotes are answered with empty data, as for a security without any trade, so there is no
  // time from which a new day could be noticed.
  for (const asked of line().take()) if (asked.message === 'RTReq') line().answer(asked, { quote: { data: {} } });
  ask('begin-day', undefined);
  // Only 'b' asks again. 'c' did not subscribe, so its machine ended with the first answer.
  expect(exchanges()).toEqual([101]);
});
