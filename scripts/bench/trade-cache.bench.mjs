// Taking pushed orders into the trading window's cache, with all that follows from them, against merging the rows alone.
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { pathToFileURL } from 'node:url';
import protobuf from 'protobufjs';
import { nodeAliases } from '../packages.mjs';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';

const ORDERS = 10_000;
const BATCH = 50;
const ROUNDS = 9;

/**
 * Both ways get equal batches in each round, and the best round of each counts. The ratio tells
 * how much the cache and its figures add to plain merging.
 */
export async function* figures() {
  const parts = await load();
  const schema = readFileSync(join(root, 'base/schema/node/messages/PushEnvelope.proto'), 'utf8');
  const types = protobuf.parse(schema, { keepCase: true }).root;
  // Rows start with every field of their message, so they are as wide as real ones though pushes
  // fills only a few fields.
  const empty = Object.fromEntries(
    Object.entries({ order: 'OrderPushRecord', instr: 'InstrPushRecord', stkhold: 'HoldingPushRecord' }).map(
      ([topic, name]) => [topic, emptyRow(types.lookupType(name).fieldsArray)],
    ),
  );
  const [merged, applied] = [[], []];
  for (let round = 0; round < ROUNDS; round++) {
    // The batches are built before the clock starts, and anew for each way, so neither meets
    // objects that the other has already taken in.
    merged.push(merge(parts, pushes(empty)));
    applied.push(apply(parts, pushes(empty)));
  }
  const [alone, all] = [Math.min(...merged), Math.min(...applied)];
  yield ['trade cache: 10,000 orders with all figures against merging them', all / alone, 'x'];
  yield ['trade cache: 10,000 orders with all figures', all, 'ms'];
}

async function load() {
  const folder = join(root, '.run');
  mkdirSync(folder, { recursive: true });
  const outfile = join(folder, 'bench-trade-cache.mjs');
  const files = ['trade-cache-store', 'calc-flow', 'record-table'];
  // The clock comes from another package, which the aliases given to the build resolve.
  const contents = [...files.map((file) => `export * from './${file}';`), "export { ManualClock } from '@ob/trade';"];
  const stdin = { contents: contents.join('\n'), resolveDir: join(root, 'plugins/PBTrade/data/common') };
  const options = { bundle: true, format: 'esm', platform: 'node', target: 'node20', logLevel: 'warning' };
  await build({ stdin, outfile, alias: nodeAliases, ...options });
  return import(pathToFileURL(outfile).href);
}

function emptyRow(fields) {
  // Repeated fields get an empty list, texts an empty text and all others 0.
  return Object.fromEntries(
    fields.map(({ name, type, repeated }) => [name, repeated ? [] : type === 'string' ? '' : 0]),
  );
}

/** Each order is told when it is placed and when it is matched, with its instruction and its holding. */
function pushes(empty) {
  const batches = [];
  // The second pass sends the same keys with a matched quantity of 100, so it changes rows instead
  // of adding any. Both passes together make 1200 batches of 50 rows.
  for (const matchqty of [0, 100]) {
    for (let first = 0; first < ORDERS; first += BATCH) {
      const numbers = Array.from({ length: BATCH }, (_, index) => first + index);
      const common = (sno) => ({ projectid: 1000 + (sno % 100), fundid: 500, market: '1', stkcode: `60${sno % 500}` });
      const rows = {
        instr: (sno) => ({ kid: `i${sno}`, instrsno: sno, instrtype: '1', instrqty: 100, orderqty: 100, matchqty }),
        order: (sno) => ({ kid: `o${sno}`, ordersno: sno, instrkid: `i${sno}`, orderqty: 100, matchqty }),
        // Only 5000 holdings exist: orders 0 and 5000 share h0, so holdings are overwritten within
        // a pass too.
        stkhold: (sno) => ({ kid: `h${sno % 5000}`, direction: 'B', buyqty: 100, stkmktvalue: sno }),
      };
      // The order of the keys matters: an instruction is sent before the orders that name it in
      // instrkid.
      for (const topic of Object.keys(rows)) {
        // Later spreads win, so the values of the topic replace the common ones, and both replace
        // the empty ones.
        const data = numbers.map((sno) => ({ ...empty[topic], ...common(sno), ...rows[topic](sno) }));
        batches.push({ topic, data });
      }
    }
  }
  return batches;
}

function merge({ RecordTable }, batches) {
  const tables = { instr: new RecordTable(), order: new RecordTable(), stkhold: new RecordTable() };
  return timed(() => {
    for (const { topic, data } of batches) tables[topic].put(data);
  });
}

/** A batch comes every 5 ms: the figures are worked out while more is coming. */
function apply({ TradeCacheStore, CalcFlow, ManualClock }, batches) {
  // Time passes only through advance, so nothing waits for real and the work of due timers falls
  // inside the measured run.
  const clock = new ManualClock(1);
  const cache = new TradeCacheStore({ data: { asset: [], fund: [] } });
  const flow = new CalcFlow({ clock, cache, instructionProjects: {}, mustRestart() {} });
  // The cache and the flow are joined and started before the timing, which then covers only the
  // pushes and what they set off.
  cache.feed(flow);
  flow.runInstrCalcInterval();
  return timed(() => {
    for (const batch of batches) {
      cache.receive(batch);
      clock.advance(5);
    }
    // The batches take up 6 seconds of this clock. Three more let work that is still pending come
    // due, so that it counts as well.
    clock.advance(3000);
  });
}

/**
 * Collects the garbage of earlier runs first, if node was started with --expose-gc. The run must
 * be synchronous, for a promise would not be awaited.
 */
function timed(run) {
  globalThis.gc?.();
  const start = performance.now();
  run();
  return performance.now() - start;
}
