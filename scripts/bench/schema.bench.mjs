// Pushed orders from bytes to plain records, against the protobuf package's own decoding and against JSON.
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import protobuf from 'protobufjs';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';

const ROWS = 500;

/**
 * Encodes one push with the firm's side and decodes it with the terminal's, both bundled from the
 * sources, then times the other two decoders in the same process.
 */
export async function* figures() {
  const outfile = join(root, '.run', 'schema.bench.js');
  const lines = ['terminal', 'firm'].map((side) => `export * from './base/schema/node/${side}';`);
  await build({
    stdin: { contents: [...lines, `export * from './base/schema/common/push';`].join('\n'), resolveDir: root },
    outfile,
    bundle: true,
    packages: 'external',
    platform: 'node',
    format: 'esm',
    loader: { '.proto': 'text' },
    logLevel: 'warning',
  });
  // The changing query gets round the module cache, so a further run in the same process loads
  // what was just built.
  const { encodePush, decodeInbound, pushedMessages } = await import(`${pathToFileURL(outfile)}?${Date.now()}`);

  const schema = readFileSync(join(root, 'base/schema/node/messages/PushEnvelope.proto'), 'utf8');
  // Without keepCase the parser turns names with underscores into camel case, and the rows' keys
  // would no longer be the schema's.
  const { root: types } = protobuf.parse(schema, { keepCase: true });
  const envelope = types.lookupType('PushEnvelope');
  const fields = types.lookupType('OrderPushRecord').fieldsArray;
  const data = Array.from({ length: ROWS }, (_, index) => orderRow(fields, index));
  const frame = encodePush([{ topic: 'order', mid: 1, data }]);
  const body = frame.subarray(frame.length - bodyLength(frame));
  const json = JSON.stringify(data);

  // Includes turning the decoded record into plain messages, which the bare library's figure
  // leaves out.
  const decode = rowsASecond(() => pushedMessages(decodeInbound(frame).record));
  const bare = rowsASecond(() => envelope.decode(body));
  yield ['schema: pushed orders decoded', decode, 'rows/s'];
  yield ['schema: against the bare library (aim: 0.6)', decode / bare, 'x'];
  yield ['schema: against JSON.parse', decode / rowsASecond(() => JSON.parse(json)), 'x'];
}

/** A row as full as a busy day's: codes, names, decimal texts, and some fields without a value. */
function orderRow(fields, index) {
  // The field's id picks the text: ids 5 and 10 stay empty, id 7 is always 600000.
  const texts = ['', '1', '600000', (index * 1.37).toFixed(4), `20240105_${index}`];
  // Numbers stay below 100,000: id 3 in row 4 gives 23,761.
  const value = ({ type, id }) => (type === 'string' ? texts[id % texts.length] : (id * 7919 + index) % 100_000);
  return { ...Object.fromEntries(fields.map((field) => [field.name, value(field)])), stkname: '浦发银行' };
}

function bodyLength(frame) {
  const header = 1 + frame[0];
  return Buffer.from(frame).readUInt32BE(header) - 692;
}

function rowsASecond(run) {
  // Half a second of runs lets the engine compile the code before anything is timed.
  const end = performance.now() + 500;
  while (performance.now() < end) run();
  let best = Number.POSITIVE_INFINITY;
  for (let round = 0; round < 60; round++) {
    const start = performance.now();
    run();
    best = Math.min(best, performance.now() - start);
  }
  // The best of 60 runs, in milliseconds: 0.5 for the 500 rows makes 1,000,000 rows a second.
  return (ROWS / best) * 1000;
}
