// Live quotes on their way: from the quote server's socket through the quote worker to the window, which is this program.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { Worker } from 'node:worker_threads';
import { root } from '../setup.mjs';
import { buildParts, openFirm, openWorker } from './worker-window.mjs';

const SECURITIES = 500;
/**
 * A round is 500 × 100 = 50,000 quotes, sent as 1000 messages of 50.
 */
const PUSHES = 100;
const ROUNDS = 6;
/** The servers send what is due in one go, as one message. */
const TOGETHER = 50;

export async function* figures() {
  mkdirSync(join(root, '.run'), { recursive: true });
  const folder = mkdtempSync(join(root, '.run', 'quotes-'));
  // Run from last to first at the end, so a window closes before the firm it is connected to, and
  // the folder, entered first, goes last.
  const ends = [() => rmSync(folder, { recursive: true, force: true })];
  try {
    const tools = await buildParts(
      folder,
      ['plugins/PBTrade/quote-workers/node/quote.entry.ts'],
      [
        ...[
          'base/schema/common/quote/blocks',
          'base/schema/common/quote/commands',
          'base/schema/node/quote/quote-codec',
        ],
        'practice/node/practice',
      ],
    );
    const firm = await openFirm(serve, tools.url);
    ends.push(firm.close);
    const [, HOST, PORT] = /^(.*):(\d+)$/.exec(firm.address);
    const window = openWindow(tools, folder, [{ NAME: 'bench', HOST, PORT }]);
    ends.push(window.close);
    // Until then the window's handler counts first answers. onLast replaces that handler, so no
    // round may begin earlier.
    await window.ready;

    // The shortest time of all rounds counts, since other work on the machine can only lengthen
    // one.
    const best = { decoding: Infinity, window: Infinity };
    const keep = (name, seconds) => {
      best[name] = Math.min(best[name], seconds);
    };
    const all = SECURITIES * PUSHES;
    for (let round = 0; round < ROUNDS; round++) {
      const pushes = Array.from({ length: all / TOGETHER }, (_, index) => {
        // The index runs on through all rounds, so round 1 begins at 50,000. onLast relies on this
        // to tell a round's quotes from those of earlier rounds.
        const first = round * all + index * TOGETHER;
        return Buffer.concat(Array.from({ length: TOGETHER }, (_, at) => push(tools, first + at)));
      });
      keep('decoding', decodeAlone(tools, pushes));
      // The time ends with the last 500 quotes of the round, one for each security. Quotes before
      // them may be passed over on the way, for a newer one takes their place.
      keep('window', await firm.burst(pushes, (heard) => window.onLast((round + 1) * all, heard), SECURITIES));
      await new Promise((resolve) => setTimeout(resolve, 500));
    }
    yield ['quotes: from socket to window, which gets the latest', all / best.window, 'quotes/s'];
    // At 0.5 the whole way takes twice as long as decoding the same bytes in one thread.
    yield ['quotes: against decoding alone (aim: 0.5)', best.decoding / best.window, 'x'];
    // Closed here so that it takes no time from the next part. It stays in ends as well, so close
    // has to bear a second call.
    await window.close();
    yield* minute(tools, folder, ends);
  } finally {
    for (const end of ends.reverse()) await end();
  }
}

const MINUTE = 60_000;
const PUSH_MS = 200;
/** One of 500 securities is without a new price for so long once in a million runs. */
const LONGEST_CHANCE = 10_000;

/** All securities five times a second from the practice firm, whose sites fail in turn, and twice at once. */
async function* minute(tools, folder, ends) {
  // The function travels as source text in a data URL and so can't use any name of this module.
  // What it needs comes as its argument, through workerData or from its own imports.
  const firm = new Worker(
    new URL(`data:text/javascript,${encodeURIComponent(`(${practise})(${JSON.stringify(tools.url)})`)}`),
    {
      workerData: { folder, quotesEvery: PUSH_MS },
    },
  );
  ends.push(() => firm.terminate());
  // The thread's first message is its list of sites, and the window can't be opened without it.
  const sites = await new Promise((resolve) => firm.once('message', resolve));
  const window = openWindow(tools, folder, sites);
  ends.push(window.close);
  await window.ready;
  // Counting starts now for all, so a security whose first quote comes late shows up in the
  // longest time.
  const last = new Array(SECURITIES).fill(performance.now());
  let [quotes, longest, told] = [0, 0, 0];
  // The longest time grows only when a quote arrives. A security that falls silent for good is
  // therefore missing from it and is counted by lost instead.
  window.onQuote(({ error }, at) => {
    // Such a message brings no price, so it must not renew the security's time.
    if (error) return told++;
    quotes++;
    longest = Math.max(longest, performance.now() - last[at]);
    last[at] = performance.now();
  });
  for (let part = 0; part < 6; part++) {
    await new Promise((resolve) => setTimeout(resolve, MINUTE / 6));
    const { NAME: site } = sites[part % 2];
    // Parts 0, 1, 3 and 4 name one site (first, second, second, first). Parts 2 and 5 send no
    // site, which is the failure of both at once.
    firm.postMessage({ kind: 'drop', ...(part % 3 < 2 && { site }), ms: 500 });
  }
  // by then the last failure is over; each price changes some twice a second, by chance
  await new Promise((resolve) => setTimeout(resolve, 5000));
  const back = performance.now();
  // A security is back once a quote has come after the moment taken above. One from before the
  // failures doesn't count.
  const lost = () => last.filter((time) => time < back).length;
  // Ends as soon as all are back, and after ten seconds at the latest.
  while (lost() && performance.now() - back < LONGEST_CHANCE) await new Promise((resolve) => setTimeout(resolve, 100));
  const silent = lost();
  yield [`quotes: heard of ${SECURITIES} securities in a minute with 6 failures`, quotes, 'quotes'];
  yield ['quotes: longest time without a new price', longest, 'ms'];
  yield ['quotes: told to be old meanwhile', told, 'times'];
  yield ['quotes: securities that did not come back', silent, ''];
}

/** Runs in the practice firm's thread. */
async function practise(tools) {
  const { parentPort, workerData } = await import('node:worker_threads');
  // Here tools is the address of the built module, not the module itself as in the functions that
  // run in the main thread.
  const { startPractice } = await import(tools);
  const { quoteSites, faults } = await startPractice(workerData);
  // Listens before the sites are sent, since faults are posted only after those. The listener also
  // keeps the thread alive.
  parentPort.on('message', (fault) => faults.add(fault));
  parentPort.postMessage(quoteSites);
}

/** A share's quote with five levels, of which most numbers are new. */
function push({ encodeBlock, quoteCodec, QuoteCommand }, index) {
  // Neighbouring indexes belong to different securities: 0 and 500 are both 600000, 1 is 600001.
  // Any 500 in a row therefore hold each security once.
  const code = String(600_000 + (index % SECURITIES));
  // A security's price changes with each push: 500 further on adds 3500, which is 100 modulo 200,
  // so 600000 goes from 1000 to 1100 and back.
  const now = 1000 + ((index * 7) % 200);
  // At a price of 1000 the bids run from 999 down to 995 and the asks from 1000 up to 1004.
  const position = Array.from({ length: 5 }, (_, at) => ({
    ...{ bid: now - 1 - at, ask: now + at, bidSize: ((index * 31 + at * 7) % 900) * 100 },
    askSize: ((index * 37 + at * 11) % 900) * 100,
  }));
  // The volume carries the index, times 100, and onLast reads it back from there. Changing it here
  // means changing it there.
  const data = {
    ...{ type: 2, time: `20240105${100_000_000 + index}`, marketStatus: 4, pclose: 1100, open: 1090, now, high: 1200 },
    ...{ low: 1000, change: now - 1100, avg: 1100, accer: index % 90, roc: now - 1100, amp: 1800, volume: index * 100 },
    amount: index * 100_000,
    stock: {
      ...{ position, in: index * 40, out: index * 60, bidSize: (index * 13) % 99_999, askSize: (index * 17) % 99_999 },
      ...{ cittdiff: (index % 2000) - 1000, cittthan: (index % 200) - 100, turnoverRate: index % 500, pe: 200_000 },
    },
  };
  // Exchange and code must be those that openWindow asks for.
  const quote = { id: { exchange: 101, code }, data, priceBase: 2 };
  const body = quoteCodec.encode('RTRes', { topic: `q.rt.SSE.${code}.QS_NORMAL`, quote });
  const subCommand = QuoteCommand.CMD_REQ_REALTIME;
  return encodeBlock({ command: QuoteCommand.CMD_PUSH, subCommand, clientSeq: 0, result: 0, flag: 0 }, body);
}

/**
 * Takes the same bytes through reading and decoding, without socket, worker or window. Gives
 * seconds, as keep expects.
 */
function decodeAlone({ BlockReader, bodyOf, readHeader, quoteCodec }, pushes) {
  const begin = performance.now();
  const reader = new BlockReader();
  for (const bytes of pushes) {
    for (const block of reader.read(bytes)) {
      readHeader(block);
      quoteCodec.decode('RTRes', bodyOf(block));
    }
  }
  return (performance.now() - begin) / 1000;
}

/** The window watches all securities. */
function openWindow(tools, folder, site) {
  const { port, close } = openWorker(tools, folder, 'quote');
  // The port keeps one listener for good, and only this handler is exchanged: first it counts
  // answers, then onQuote or onLast puts in its own.
  let hear = () => {};
  port.onMessage((messages) => {
    for (const { type, payload } of messages)
      if (type.startsWith('rt-response-')) hear(payload, Number(type.slice('rt-response-'.length)));
  });
  const start = { codeListUpdatePath: join(folder, 'codes.json'), cloudSiteAddress: { site } };
  port.postMessage({ type: 'READY', payload: start });
  let answers = 0;
  const ready = new Promise((resolve) => {
    // Holds exactly once, at the 500th answer.
    hear = () => ++answers === SECURITIES && resolve();
  });
  for (let at = 0; at < SECURITIES; at++) {
    // The id comes back at the end of the response's type, so it serves as the security's index,
    // from 0 to 499, in onQuote.
    const payload = JSON.stringify({ id: String(at), exchange: 101, code: String(600_000 + at) });
    port.postMessage({ type: 'REQUEST', payload: { type: 'rt-request', payload } });
  }
  return {
    close,
    ready,
    onQuote(heard) {
      hear = heard;
    },
    /** Hears the quotes of a round that no other follows. */
    onLast(end, heard) {
      // With an end of 50,000 the indexes 49,500 to 49,999 pass. Quotes of earlier rounds are all
      // lower.
      hear = ({ data }) => data.volume / 100 >= end - SECURITIES && heard();
    },
  };
}

/** Runs in the firm's thread: a quote server that knows every share. */
async function serve(ws, tools) {
  const { parentPort } = await import('node:worker_threads');
  const { WebSocketServer } = await import(ws);
  const { BlockReader, bodyOf, commandOf, readHeader, encodeBlock, encodeHandshakeAnswer, QuoteCommand, quoteCodec } =
    await import(tools);
  // Port 0 has the system choose a free one, which is told once the server listens. Without
  // compression, the time is that of the quotes alone.
  const server = new WebSocketServer({ port: 0, host: '127.0.0.1', perMessageDeflate: false });
  server.on('listening', () => parentPort.postMessage(`ws://127.0.0.1:${server.address().port}`));
  server.on('connection', (client) => {
    // One for each connection, so that bytes of two clients never mix.
    const reader = new BlockReader();
    client.on('message', (bytes) => {
      for (const block of reader.read(bytes)) {
        const command = commandOf(block);
        if (command === QuoteCommand.CMD_CTRL) client.send(encodeHandshakeAnswer(0));
        else if (command === QuoteCommand.CMD_PING) client.send(encodeBlock({ ...readHeader(block), command: 253 }));
        else if (command === QuoteCommand.CMD_REQ_REALTIME) {
          // The answer repeats the id asked for, so that it can be matched to its security.
          const { id } = quoteCodec.decode('RTReq', bodyOf(block));
          const stock = { total: 2e9, share: 1e9, bvps: 800, eps: 50, priceUpperLimit: 1210, priceLowLimit: 990 };
          const info = { name: '浦江银行', type1: 10, type2: 1001, stock };
          // of the pushes' day: the worker asks again for what an answer of another day told
          const quote = { id, data: { type: 2, time: '20240105', now: 1000 }, info, priceBase: 2 };
          client.send(encodeBlock(readHeader(block), quoteCodec.encode('RTRes', { quote })));
        }
      }
    });
  });
  parentPort.on('message', ({ frames }) => {
    // Each thread's clock counts from its own start. With the origin added, the time can be
    // compared in another thread. It is taken before the first frame, so sending counts too.
    const begin = performance.timeOrigin + performance.now();
    for (const frame of frames) for (const client of server.clients) client.send(frame);
    parentPort.postMessage([begin]);
  });
}
