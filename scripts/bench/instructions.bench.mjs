// Status, flow point and texts of a day's instructions, against copying the same rows.
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { performance } from 'node:perf_hooks';
import { pathToFileURL } from 'node:url';
import protobuf from 'protobufjs';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';

const COUNT = 100_000;
const ROUNDS = 7;

export async function* figures() {
  const rules = await load();
  const schema = readFileSync(join(root, 'base/schema/node/messages/PushEnvelope.proto'), 'utf8');
  // With keepCase the fields keep their spelling from the schema, such as strategy_id. Without it
  // they would turn into camel case and no longer match the names that instruction sets.
  const { fieldsArray } = protobuf.parse(schema, { keepCase: true }).root.lookupType('InstrPushRecord');
  const rows = Array.from({ length: COUNT }, (_, index) => instruction(fieldsArray, index));
  // Copying has to be timed first: derive writes three more fields into these same rows, and the
  // copies would then cost more. The sum gives every copy a use.
  const copied = best(() => rows.reduce((sum, row) => sum + { ...row }.instrsno, 0));
  const derived = best(() => rows.reduce((sum, row) => sum + derive(rules, row), 0));
  yield ['instructions: derive 100,000 against copying them', derived / copied, 'x'];
  yield ['instructions: derive 100,000', derived, 'ms'];
}

/**
 * Bundles four modules into one file and imports it. The small entry text has no path of its own,
 * so resolveDir tells where its './' names are looked up. The file has a fixed name and is written
 * anew by each run.
 */
async function load() {
  const folder = join(root, '.run');
  mkdirSync(folder, { recursive: true });
  const outfile = join(folder, 'bench-instructions.mjs');
  const trade = join(root, 'base', 'core', 'common', 'trade');
  const files = ['flow-point', 'instr-source', 'instr-status', 'instr-texts'];
  const contents = files.map((file) => `export * from './${file}';`).join('\n');
  const stdin = { contents, resolveDir: trade };
  await build({ stdin, outfile, bundle: true, format: 'esm', platform: 'node', target: 'node20', logLevel: 'warning' });
  return import(pathToFileURL(outfile).href);
}

/** A pushed row has all its fields, most of them empty. A few kinds take turns: a tenth are baskets, a tenth algorithms. */
function instruction(fields, index) {
  const row = {};
  // The literal is evaluated for each field of each row, so no two rows share a list. Whatever is
  // neither repeated nor a string starts as 0.
  for (const { name, type, repeated } of fields) row[name] = repeated ? [] : type === 'string' ? '' : 0;
  // The remainders differ in length, so that the kinds mix. Row 21 has turn 1 and is an algorithm
  // with strategy 8002; its confirmstatus is 'a', as 21 % 6 is 3, and its matchqty is 1000, as 21
  // % 11 is 10, which equals its instrqty.
  const turn = index % 10;
  return Object.assign(row, {
    kid: String(index),
    instrsno: index,
    projectid: index % 50,
    instrtype: turn === 0 ? '2' : '1',
    instrsubtype: turn === 1 ? 'a' : '1',
    strategy_id: turn === 1 ? 8002 : 0,
    instrsource: turn === 2 ? 'F' : 'A',
    bsflag: index % 2 ? '0B' : '0S',
    market: index % 3 ? '1' : '0',
    stkcode: String(600000 + (index % 4000)),
    pricemode: '3',
    pricetype: 'M',
    flowtype: String(index % 9),
    instrstkstatus: '1',
    confirmstatus: '135aNY'[index % 6],
    transfer_location: index % 3 ? 1 : 10001,
    instrqty: '1000',
    matchqty: String((index % 11) * 100),
    directoperid: 1001,
    directopername: '张三',
    awaitlist: [{ userid: 1002, username: '李四' }],
    ori_param_value_instr_stk: '{"TradePanel":{"FN_EX_PRICETYPE_S":"最新价","numType":"1"},"Base":{"msgid":"1"}}',
  });
}

/** What the keeper of a pushed row stores with it and a grid shows of it. */
function derive(rules, row) {
  // The first three results are stored in the row, as its keeper does; the texts after them count
  // only by their length, so that each is really made and used. A second round overwrites the same
  // fields and adds none.
  row.FN_EX_CURRENT_INSTROPERTYPE = rules.getCurrentInstrOperType(row.confirmstatus, row.ori_param_value_instr_stk);
  row.FN_EX_INSTRSTATUS = rules.getInstrStatus(row);
  row.FN_EX_SOURCE = rules.filterInstrSource(row);
  const point = rules.getFlowPoint(row);
  return (
    rules.getFlowPointPost(row.flowtype, point).length +
    rules.getCurrentProcessor(point, row).length +
    rules.getFlowText(row).length +
    rules.instrSourceText(row, nameOf).length +
    rules.priceTypeText(row, 'child').length +
    rules.quoteTypeText(row).length +
    rules.algoStatusText(row, nameOf).length
  );
}

/**
 * Gives back the code itself, so looking up names in a dictionary is no part of the figure.
 */
const nameOf = (_dict, code) => code;

/** The fastest of several rounds: the others show what else the machine did. */
function best(run) {
  let fastest = Number.POSITIVE_INFINITY;
  for (let round = 0; round < ROUNDS; round++) {
    const start = performance.now();
    run();
    fastest = Math.min(fastest, performance.now() - start);
  }
  return fastest;
}
