import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { formatDate, systemClock, textOf } from '@ob/trade';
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
const isWhole = ORDERS >= 100_000;
const PROJECTS = isWhole ? 50 : 12;
const CHANGES = isWhole ? 100 : 50;
const KILLS = isWhole ? 2 : 1;

const programs = programFolder();
let practice: Practice;
let program: string;
let terminal: ChildProcess | undefined;
beforeAll(async () => {
  practice = await startPractice({ folder: programs, projects: PROJECTS });
  program = await buildProgram('../../exports/node/export-terminal', programs);
  fillDay(practice.exchange, ORDERS);
}, 300_000);
afterAll(async () => {
  terminal?.kill('SIGKILL');
  await practice.stop();
  rmSync(programs, { recursive: true, force: true });
});

/** Rows of a file of each account, by heading. Every line is whole. */
function rowsIn(folder: string, kind: 'order' | 'match'): Record<string, string>[] {
  const columns = Object.keys(exportColumns[kind]);
  const names = readdirSync(folder).filter((name) => name.startsWith(`${kind}_`));
  expect(names.every((name) => name.endsWith(`.${formatDate('yyyyMMdd')}.csv`))).toBe(true);
  return names.flatMap((name) => {
    const [heading, ...lines] = readFileSync(join(folder, name), 'utf8').split(/\r?\n/);
    expect(heading).toBe(columns.join());
    return lines.map((line) => {
      const cells = line.split(',');
      if (cells.length !== columns.length) throw new Error(`half a row in ${name}: ${line}`);
      return Object.fromEntries(columns.map((column, index) => [column, cells[index]!]));
    });
  });
}

test.each(['mini', 'records'] as const)(
  '%s: files equal the books, whatever is killed',
  { timeout: 900_000 },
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
      ...{ practice: { origin: practice.origin, sites: practice.sites }, folder: programs, account: '100001', init },
    };
    writeFileSync(task, JSON.stringify(asked));

    const projects = accounts.map(({ projectid }) => projectid);
    const trading = bustle(exchange, { clock: systemClock, random: Math.random, projects, perSecond: CHANGES });
    for (let run = 0; run <= KILLS; run++) {
      terminal = await startProgram(program, task);
      await vi.waitFor(() => expect(rowsIn(folder, 'order').length).toBeGreaterThan(ORDERS / 2), {
        ...{ timeout: 120_000, interval: 200 },
      });
      await wait(1000 + Math.random() * 1000);
      if (run === KILLS) break;
      terminal.kill('SIGKILL');
      await once(terminal, 'exit');
    }
    trading.dispose();

    /** The last state of each, which is all that the books have. No state stands there twice. */
    const lastStates = (kind: 'order' | 'match', key: string) => {
      const written = rowsIn(folder, kind);
      expect(new Set(written.map((row) => JSON.stringify(row))).size).toBe(written.length);
      return new Map(written.map((row) => [row[key]!, row]));
    };
    await vi.waitFor(
      () => {
        const orders = lastStates('order', 'ordersno');
        const wrong = [...exchange.orders.values()].filter((order) => {
          const row = orders.get(textOf(order.ordersno));
          return !row || row['orderstatus'] !== order.orderstatus || Number(row['matchqty']) !== order.matchqty;
        });
        expect([orders.size, wrong.length]).toEqual([exchange.orders.size, 0]);
        expect([...lastStates('match', 'matchsno').keys()].sort()).toEqual(
          [...exchange.matches.values()].map(({ matchsno }) => textOf(matchsno)).sort(),
        );
      },
      { timeout: 60_000, interval: 500 },
    );
    terminal?.kill('SIGKILL');
  },
);
