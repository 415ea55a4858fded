/*
 * Checks that export files end up equal to the practice exchange's books although terminals are
 * killed while they write. One practice and one built program serve both cases, and each case has
 * a folder and a task file of its own. Within a case, trading runs while terminals are started and
 * killed; the last one started catches up, trading stops, and the files are compared with the
 * books until nothing differs or time runs out. The comparison goes from file rows to last states
 * to a list of faults.
 */
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { formatDate, systemClock, type TradeRow, textOf } from '@ob/trade';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { bustle, fillDay } from '../../../../practice/common/exchange/bustle';
import { type Practice, startPractice } from '../../../../practice/node/practice';
import { buildProgram, programFolder, startProgram } from '../../files/node/program.testing';
import { exportColumns } from '../common/export-columns';
import type { LiveExportInit } from '../common/live-exports';
import type { ExportTask } from './export-terminal.testing';

// A day that is exported while trading goes on and terminals are killed: in the end the files say what the firm's books do.
// EXPORT_ORDERS=100000 tries it with so many, for 50 accounts.

const ORDERS = Number(process.env['EXPORT_ORDERS']) || 1500;
/**
 * From 100000 orders on, the day has 50 accounts and two kills. With EXPORT_ORDERS unset or no
 * number it is 1500 orders, 12 accounts and one kill.
 */
const isWhole = ORDERS >= 100_000;
const PROJECTS = isWhole ? 50 : 12;
const CHANGES = isWhole ? 20 : 50;
const KILLS = isWhole ? 2 : 1;
/** Here a terminal and its window are one program, which takes long to load such a day. */
const PATIENCE = isWhole ? 900_000 : 120_000;

const programs = programFolder();
let practice: Practice;
let program: string;
let terminal: ChildProcess | undefined;
// The books are filled before a terminal starts, so each start has a day's records to load.
beforeAll(async () => {
  practice = await startPractice({ folder: programs, projects: PROJECTS });
  program = await buildProgram('../../exports/node/export-terminal', programs);
  fillDay(practice.exchange, ORDERS);
}, PATIENCE);
afterAll(async () => {
  terminal?.kill('SIGKILL');
  await practice.stop();
  rmSync(programs, { recursive: true, force: true });
});

type Kind = 'order' | 'match' | 'hold' | 'asset';

/**
 * Each file counts as many rows as it has line breaks: a heading and three rows split into four
 * pieces, less one. latin1 is enough, as just the breaks matter.
 */
const linesIn = (folder: string) =>
  readdirSync(folder)
    .filter((name) => name.startsWith('order_'))
    .reduce((sum, name) => sum + readFileSync(join(folder, name), 'latin1').split('\n').length - 1, 0);

/** Rows of a file of each account, by heading. Every line is whole. */
function rowsIn(folder: string, kind: Kind): Record<string, string>[] {
  const columns = Object.keys(exportColumns[kind]);
  const names = readdirSync(folder).filter((name) => name.startsWith(`${kind}_`));
  expect(names.every((name) => name.endsWith(`.${formatDate('yyyyMMdd')}.csv`))).toBe(true);
  return names.flatMap((name) => {
    const [heading, ...lines] = readFileSync(join(folder, name), 'utf8').split(/\r?\n/);
    expect(heading).toBe(columns.join());
    return lines.map((line) => {
      const cells = line.split(',');
      // A kill in the middle of a write would show here as a line with too few cells. An empty
      // last line would fail as well, since '' splits into one cell.
      if (cells.length !== columns.length) throw new Error(`half a row in ${name}: ${line}`);
      return Object.fromEntries(columns.map((column, index) => [column, cells[index]!]));
    });
  });
}

test.each(['mini', 'records'] as const)(
  '%s: files equal the books, whatever is killed',
  { timeout: 10 * PATIENCE },
  async (rows) => {
    const { exchange } = practice;
    const folder = join(programs, rows);
    mkdirSync(folder);
    const accounts = [...exchange.accounts.values()].map(({ project }) => project);
    const init: LiveExportInit = {
      exportStore: { exportTime: { realTime: { isCheck: true }, after: { isCheck: false, time: 5000 } } },
      exportConfig: { filePath: folder, exportInterval: '', handle: 'start' },
      exportUserConfig: Object.fromEntries(
        accounts.map(({ fundid }) => [fundid, { orderFlag: true, matchFlag: true, assetFlag: true, holdFlag: true }]),
      ),
      ...{ pbtradesettingctrl: { can_setting_export_realtime: true }, rows, ipoInfo: [], secuidDatasAll: [] },
      asset: accounts.map(({ fundid, projectid, busiflag }) => ({ fundid, projectid, busiflag })),
      ...{ fileConfig: { exportFileMode: 'split', exportFileCode: 'utf8' }, projectMarketMap: {} },
    };
    const task = join(programs, `${rows}.json`);
    const asked: ExportTask = {
      ...{
        practice: { origin: practice.origin, sites: practice.sites, loginKey: practice.loginKey },
        folder: programs,
        account: '100001',
        init,
      },
    };
    writeFileSync(task, JSON.stringify(asked));

    const projects = accounts.map(({ projectid }) => projectid);
    const trading = bustle(exchange, { clock: systemClock, random: Math.random, projects, perSecond: CHANGES });
    for (let run = 0; run < KILLS; run++) {
      terminal = await startProgram(program, task);
      // With 1500 orders the kill waits for more than 750 lines, then one to two seconds longer,
      // so it falls at no fixed point of the writing.
      await vi.waitFor(() => expect(linesIn(folder)).toBeGreaterThan(ORDERS / 2), { timeout: PATIENCE, interval: 500 });
      await wait(1000 + Math.random() * 1000);
      terminal.kill('SIGKILL');
      // Its locks are free once the process has ended; before that, the next terminal would take
      // the files for another's.
      await once(terminal, 'exit');
    }
    terminal = await startProgram(program, task);
    // it says so when it has all records; the firm is a part of this program, and too busy while they are compared
    await once(terminal, 'message');
    // Another second of trading brings changes by push, after the load; then the books must stand
    // still to be compared.
    await wait(1000);
    trading.dispose();

    /** The last state of each, which is all that the books have. No state stands there twice. */
    const lastStates = (kind: Kind, keyOf: (row: Record<string, string>) => unknown) => {
      const written = rowsIn(folder, kind);
      expect(new Set(written.map((row) => JSON.stringify(row))).size).toBe(written.length);
      // A later row with the same key replaces the earlier one, so an order written with status 2
      // and then 8 counts as 8.
      return new Map(written.map((row) => [keyOf(row), row]));
    };
    /** What the books have, and files don't have so. */
    const wrong = (kind: Kind, rows: readonly TradeRow[], keys: readonly string[], fields: readonly string[]) => {
      const written = lastStates(kind, (row) => keys.map((key) => row[key]).join());
      const keysOf = (row: TradeRow) => keys.map((key) => textOf(row[key])).join();
      const all = new Set(rows.map(keysOf));
      // Rows that the books don't know throw here; missing or differing ones are returned.
      expect([...written.keys()].filter((key) => !all.has(String(key)))).toEqual([]);
      return rows.flatMap((row) => {
        const own = written.get(keysOf(row));
        // Texts may differ where numbers agree, as '10.50' and 10.5 do. An empty cell also equals
        // 0, because Number('') is 0.
        const isSame = (field: string) =>
          own![field] === textOf(row[field]) || Number(own![field]) === Number(row[field]);
        return own && fields.every(isSame) ? [] : [{ kind, row, own }];
      });
    };
    const { orders, matches } = exchange;
    const books = [...exchange.accounts.values()];
    // compact rows are also of what was never held
    const isHeld = (row: TradeRow) =>
      rows === 'mini' || ['baseqty', 'buyqty', 'saleqty'].some((qty) => Number(row[qty]));
    // Computed anew at each attempt. Rows with a schemeid other than zero are left out, and stkavl
    // in the files is compared with t0stkavl in the books.
    const holdings = () =>
      books
        .flatMap((account) => [...account.holdings.values()].map((holding) => account.holdingRow(holding)))
        .filter((row) => !Number(row['schemeid']) && isHeld(row))
        .map((row): TradeRow => ({ ...row, stkavl: row['t0stkavl'] }));
    const assets = () =>
      books.map((account): TradeRow => ({ ...account.assetRow(), projectid: account.project.projectid }));
    const place = ['projectid', 'market', 'stkcode', 'bsflag', 'matchqty', 'matchamt'];
    const holding = ['projectid', 'market', 'stkcode', 'direction', 'hedgeflag'];
    await vi.waitFor(
      () => {
        // An expect that throws inside `wrong` makes waitFor try again, too, so a file that is
        // still behind costs one attempt.
        const faults = [
          ...wrong('order', [...orders.values()], ['ordersno'], [...place, 'orderqty', 'orderstatus', 'cancelqty']),
          ...wrong('match', [...matches.values()], ['matchsno'], [...place, 'matchprice']),
          ...wrong('hold', holdings(), holding, ['stkholdqty', 'stkavl']),
          ...wrong(
            'asset',
            assets().map((row) => ({ ...row, instravl: row['t1insassetavl'] })),
            ['projectid'],
            ['instravl'],
          ),
        ];
        // Three faults are enough to read, while an empty list still means that there are none.
        expect(faults.slice(0, 3)).toEqual([]);
      },
      { timeout: PATIENCE, interval: isWhole ? 20_000 : 1000 },
    );
    terminal?.kill('SIGKILL');
  },
);
