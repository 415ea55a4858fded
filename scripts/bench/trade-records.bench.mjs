// Orders into the local tables, against plain prepared inserts of the same rows; and one page out of all of them.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import Database from 'better-sqlite3';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';

const ROWS = 100_000;
const BATCH = 1000;

/**
 * Writes the same rows through the terminal's writer and through bare inserts, then reads pages
 * from what the writer has stored.
 */
export async function* figures() {
  mkdirSync(join(root, '.run'), { recursive: true });
  const folder = mkdtempSync(join(root, '.run', 'trade-records-'));
  try {
    const outfile = join(folder, 'records.mjs');
    const modules = [
      'node/sqlite/trade-record-writer',
      'node/sqlite/trade-record-reader',
      'common/sqlite/trade-record-schema',
    ];
    await build({
      stdin: {
        contents: modules.map((path) => `export * from './base/backend/${path}';`).join('\n'),
        resolveDir: root,
      },
      outfile,
      bundle: true,
      packages: 'external',
      platform: 'node',
      format: 'esm',
      logLevel: 'error',
    });
    const { DbWriteTradeRecord, DbReadTradeRecord, recordTables } = await import(pathToFileURL(outfile).href);
    // The twin is a second table, which holds each row's key and the whole row as JSON.
    const { name, columns, twin } = recordTables.order;
    const rows = Array.from({ length: ROWS }, (_, n) => order(columns, n));

    const writer = new DbWriteTradeRecord(folder);
    await writer.createTable('order');
    const plain = new Database(join(folder, 'plain.db'));
    plain.pragma('journal_mode = WAL');
    // A negative size is in KiB, so this allows about 64 MB of cache.
    plain.pragma('cache_size = -64000');
    for (const table of [{ name, columns }, twin]) {
      plain.exec(`CREATE TABLE ${table.name}(${table.columns.map((one) => `${one.name} ${one.type}`).join(',')})`);
      for (const one of table.columns)
        if (one.isIndex) plain.exec(`CREATE INDEX i_${one.name} ON ${name}(${one.name})`);
    }
    const marks = columns.map(() => '?').join(',');
    // The values are bound by position, so they must come in the order of the columns, as the
    // table was created.
    const [one, other] = [
      plain.prepare(`INSERT INTO ${name} VALUES (${marks})`),
      plain.prepare(`INSERT INTO ${twin.name} VALUES (?,?)`),
    ];
    // Commits each batch of 1000 once. With a commit for every row the plain side would be far
    // slower and the comparison worth nothing.
    const insert = plain.transaction((batch) => {
      for (const row of batch) {
        one.run(columns.map((column) => row[column.name]));
        other.run(row.kid, JSON.stringify(row));
      }
    });

    // in turns, so that a busy machine slows both
    const time = { ours: 0, plain: 0 };
    // 100 batches, each written by both. The middle time ends one measurement and begins the
    // other.
    for (let at = 0; at < ROWS; at += BATCH) {
      const batch = rows.slice(at, at + BATCH);
      const begin = performance.now();
      await writer.upsert('order', batch);
      const middle = performance.now();
      insert(batch);
      time.ours += middle - begin;
      time.plain += performance.now() - middle;
    }
    plain.close();
    yield ['trade records: written', (ROWS / time.ours) * 1000, 'rows/s'];
    // At 0.5 the writer takes twice as long as the plain inserts.
    yield ['trade records: against plain inserts (aim: 0.5)', time.plain / time.ours, 'x'];

    const reader = DbReadTradeRecord.getInstance(folder);
    for (const limit of [100, 5000]) {
      const times = [];
      for (let round = 0; round < 15; round++) {
        const begin = performance.now();
        const orders = [{ columnName: 'orderamt', order: 'DESC' }];
        // isCW alone holds for 11,112 of the rows, so the filter finds more than the larger page
        // asks for, and sorting has plenty to do.
        const page = await reader.getTradeRecord('order', "orderstatus == '3' || isCW == 1", orders, limit, 200);
        // A short page would be quicker to fetch and make the figure look better than it is, so it
        // ends the benchmark.
        if (page.length !== limit) throw new Error(`${page.length} records came back`);
        times.push(performance.now() - begin);
      }
      // The middle one of 15 sorted times.
      const median = times.sort((a, b) => a - b)[7];
      yield [
        `trade records: ${limit} of ${ROWS}, filtered and sorted${limit === 100 ? ' (aim: 20)' : ''}`,
        median,
        'ms',
      ];
    }
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

function order(columns, n) {
  // 7919 shares no factor with 100,000, so a number column holds each value from 0 to 99,999 once,
  // and not in the order of insertion: row 1 has 7919, row 13 has 2947.
  const row = Object.fromEntries(
    columns.map(({ name, type }) => [name, type === 'TEXT' ? String(n % 7) : (n * 7919) % ROWS]),
  );
  // These replace the generated values: a key of its own for each row, and a mark on every ninth.
  // The filler makes the stored JSON at least 800 characters long.
  return { ...row, kid: `order_${n}`, isCW: Number(n % 9 === 0), more: 'x'.repeat(800) };
}
