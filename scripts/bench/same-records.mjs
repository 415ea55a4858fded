// The day's records as the trading window and the local tables have them, against the firm's books.
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';

/** What prices don't move. */
const FIELDS = {
  instr: ['instrsno', 'instrqty', 'orderqty', 'matchqty', 'instrstkstatus'],
  order: ['ordersno', 'orderqty', 'matchqty', 'cancelqty', 'orderstatus'],
  match: ['matchsno', 'matchqty', 'matchprice'],
  stkhold: ['stkcode', 'stkholdqty', 't0stkavl'],
  asset: ['ext_currentbal', 'ext_frozen_balance'],
};

/** Those of the run under way, once they are there. */
export function openTables(userData) {
  const files = readdirSync(userData, { recursive: true, encoding: 'utf8' });
  const all = files.filter((name) => /tradeRecord_\w+\.db$/.test(name)).map((name) => join(userData, name));
  // earlier runs have left theirs
  const [file] = all.sort((a, b) => statSync(b).mtimeMs - statSync(a).mtimeMs);
  return file && new Database(file, { readonly: true });
}

/** Records are never taken away, so the number of the last row is how many there are. */
export function hasAll(tables, { instrs, orders, matches }) {
  try {
    const count = (kind) => tables.prepare(`SELECT COALESCE(MAX(rowid), 0) FROM ${kind}Table`).pluck().get();
    return Object.entries({ instr: instrs, order: orders, match: matches }).every(
      ([kind, { size }]) => count(kind) === size,
    );
  } catch {
    // they are being made
    return false;
  }
}

export function booksOf(exchange, projects = new Set(exchange.accounts.keys())) {
  const books = Object.fromEntries(Object.keys(FIELDS).map((kind) => [kind, []]));
  for (const { topic, row } of exchange.eachRecord(projects)) {
    if (topic in FIELDS) books[topic].push(lineOf(row, FIELDS[topic]));
  }
  return books;
}

/** Each row that one of the two has otherwise, or that the books don't have. */
export async function differences(main, tables, books) {
  const window = await main.evaluate(`(async () => {
    const { host } = await import('@ob/renderer');
    const cache = host.pluginStore.getImpl('PBTrade:PBCacheStore');
    const rowsOf = (kind) => [...(kind === 'asset' ? cache.combs.rows : cache.records(kind)).values()];
    const lineOf = ${lineOf};
    const all = Object.entries(${JSON.stringify(FIELDS)});
    return Object.fromEntries(all.map(([kind, fields]) => [kind, rowsOf(kind).map((row) => lineOf(row, fields))]));
  })()`);
  return Object.entries(books).flatMap(([kind, lines]) => {
    const table = kind === 'asset' ? 'assetTable' : `primary_${kind}Table`;
    const stored = tables.prepare(`SELECT data_value FROM ${table}`).pluck().all();
    const inTables = stored.map((text) => lineOf(JSON.parse(text), FIELDS[kind]));
    return [...compare(`window ${kind}`, window[kind], lines), ...compare(`tables ${kind}`, inTables, lines)];
  });
}

function compare(where, lines, books) {
  const [own, right] = [new Set(lines), new Set(books)];
  const wrong = lines.filter((line) => !right.has(line)).map((line) => `${where} has ${line}`);
  return [...wrong, ...books.filter((line) => !own.has(line)).map((line) => `${where} lacks ${line}`)];
}

/** Runs in the page as well. */
function lineOf(row, fields) {
  return [row.kid, ...fields.map((field) => row[field])].join(' ');
}
