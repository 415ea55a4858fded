import { execFileSync } from 'node:child_process';
import { appendFileSync, mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { systemClock } from '../../base/core/common/clock';
import { formatDate } from '../../base/core/common/date';
import { bustle } from '../../practice/common/exchange/bustle';
import { randomOf } from '../../practice/common/random';
import { projectIds } from '../../practice/common/seed-projects';
import { SEED_USERS } from '../../practice/common/seed-users';
import type { BridgeGlobals } from '../../shared/page/bridge';
import { type Practice, startPractice } from './firm';
import { type RunningTerminal, startTerminal, until } from './terminal';

// Whatever happens to the line, the page or the disk, the local tables and the trading window's cache must have what the
// exchange's books have for the user who is logged in, and nothing else.

declare const client: BridgeGlobals['client'];

let folder: string;
let practice: Practice;
let terminal: RunningTerminal;
let main: Page;
/** Where the tables lie, when that could be made small enough to be filled. */
let ownDisk: string;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'practice-'));
  practice = await startPractice({ folder, securities: 1200 });
  const { origin, sites } = practice;
  ownDisk = mountSmallDisk(join(folder, 'user', 'log', formatDate('yyyyMMdd'), 'sys', 'sqlite'));
  const userData = join(folder, 'user');
  terminal = await startTerminal({ userData, env: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } });
  main = await terminal.page('main');
});
afterAll(async () => {
  await terminal?.stop();
  await practice?.stop();
  if (ownDisk) execFileSync('umount', [ownDisk]);
  rmSync(folder, { recursive: true, force: true });
});

function mountSmallDisk(path: string): string {
  mkdirSync(path, { recursive: true });
  try {
    execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=64m', 'tmpfs', path], { stdio: 'ignore' });
    return path;
  } catch {
    return '';
  }
}

async function logIn(account: string): Promise<void> {
  const login = await terminal.page('login');
  await login.getByLabel('账户').fill(account);
  await login.getByLabel('密码', { exact: true }).fill('practice');
  await login.getByLabel('已阅读并同意').check();
  await login.getByLabel('密码', { exact: true }).press('Enter');
  // the user may still be logged in on a line that has just dropped
  const goOn = login.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '确认' });
  void goOn.click({ timeout: 60_000 }).catch(() => {});
  await until('the end of the login window', () => login.isClosed(), 60_000);
}

const kinds = ['order', 'match', 'instr', 'stkhold', 'asset'] as const;
type Counts = Partial<Record<(typeof kinds)[number], number>>;

function booksOf(account: string): Counts {
  const projects = projectIds(SEED_USERS.find((user) => user.account === account)!.projects);
  const records = practice.exchange.records(new Set(projects), kinds);
  return Object.fromEntries(kinds.map((kind) => [kind, records.filter(({ topic }) => topic === kind).length]));
}

async function tables(): Promise<Counts> {
  const counts = await main.evaluate(
    (kinds) =>
      Promise.all(
        kinds.map((kind) =>
          client.db.tradeRecord.getDataCount.query({ kind }).then(
            ([count]) => count?.total,
            () => -1,
          ),
        ),
      ),
    kinds as unknown as (typeof kinds)[number][],
  );
  return Object.fromEntries(kinds.map((kind, index) => [kind, counts[index]]));
}

/** From here on the page has the trading plugin, and with it the cache. */
const openTrading = () =>
  main.evaluate("import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.PBTrade))");

interface Cached {
  counts: Counts;
  /** Of all accounts together. */
  money: number;
  matched: number;
  state: string;
}

const cache = () =>
  main.evaluate<Cached>(`import('@ob/renderer').then(({ host }) => {
    const cache = host.pluginStore.getImpl('PBTrade:PBCacheStore');
    const sum = (rows, field) => Math.round([...rows].reduce((all, row) => all + Number(row[field]), 0));
    return {
      counts: cache.statistics,
      money: sum(cache.combs.rows.values(), 'ext_currentbal'),
      matched: sum(cache.getOrder().values(), 'matchqty'),
      state: cache.recordsState,
    };
  })`);

function booked(account: string): Cached {
  const projects = projectIds(SEED_USERS.find((user) => user.account === account)!.projects);
  const records = practice.exchange.records(new Set(projects), kinds);
  const sum = (kind: string, field: string) =>
    Math.round(records.reduce((all, { topic, row }) => all + (topic === kind ? Number(row[field]) : 0), 0));
  const money = sum('asset', 'ext_currentbal');
  return { counts: booksOf(account), money, matched: sum('order', 'matchqty'), state: 'complete' };
}

async function cacheAgrees(account: string): Promise<void> {
  const isRight = async () => {
    const [own, books] = [await cache(), booked(account)];
    return (
      kinds.every((kind) => own.counts[kind] === books.counts[kind]) &&
      own.money === books.money &&
      own.matched === books.matched &&
      own.state === books.state
    );
  };
  await until('a cache like the books', isRight, 30_000).catch(async () =>
    expect(await cache()).toMatchObject(booked(account)),
  );
}

async function trade(projects: number[], ms: number, perSecond = 100): Promise<void> {
  const busy = bustle(practice.exchange, { clock: systemClock, random: randomOf(1), projects, perSecond });
  await new Promise((resolve) => setTimeout(resolve, ms));
  busy.dispose();
}

/** Orders go on being matched for a while. */
const agree = (account: string) =>
  until(
    'tables like the books',
    async () => JSON.stringify(await tables()) === JSON.stringify(booksOf(account)),
    30_000,
  ).catch(async () => expect(await tables()).toEqual(booksOf(account)));

it('a line that drops during the login load costs no minute, and no record', async () => {
  await trade([1001, 1002], 2000);
  // the base information first, then the records of the day
  practice.faults.add({ kind: 'drop', funcid: 44052 });
  practice.faults.add({ kind: 'drop', funcid: 920003 });
  const begin = Date.now();
  await logIn('100001');
  await agree('100001');
  expect(Date.now() - begin).toBeLessThan(50_000);
  await openTrading();
  await cacheAgrees('100001');
});

it('what was traded while no site could be reached is there afterwards', async () => {
  const outage = practice.faults.add({ kind: 'drop', ms: 60_000 });
  await trade([1001], 2000);
  outage.dispose();
  await agree('100001');
  await cacheAgrees('100001');
});

it('another server of the firm is asked for the records, and sends what changes from then on', async () => {
  practice.faults.add({ kind: 'move' });
  await until('the move', () => !practice.faults.list().some(({ kind }) => kind === 'move'));
  await trade([1001], 1000);
  await agree('100001');
  await cacheAgrees('100001');
});

it('the next user finds their own records, and none of the user before', async () => {
  await main.reload();
  await logIn('100005');
  await openTrading();
  await trade([1001], 500);
  await agree('100005');
  await cacheAgrees('100005');
  await main.reload();
  await logIn('100004');
  await agree('100004');
  await openTrading();
  await cacheAgrees('100004');
});

it('a disk that was full for a few seconds leaves no gap', async ({ skip }) => {
  skip(!ownDisk, 'it takes the right to mount a small disk');
  const filler = join(ownDisk, 'filler');
  const fill = () => {
    try {
      for (;;) appendFileSync(filler, Buffer.alloc(0x10000));
    } catch {
      // full
    }
  };
  // who reads the tables alone
  await main.evaluate(`{
    globalThis.refused = new Set();
    OB.ipc.channel('SqliteDataWriteFinish').onMessage(({ type, topic }) => {
      if (type === 'dbRefused') refused.add(topic);
      else refused.delete(topic);
    });
  }`);
  const isTold = () => main.evaluate<boolean>('refused.size > 0');
  const filling = setInterval(fill, 20);
  const busy = bustle(practice.exchange, { clock: systemClock, random: randomOf(2), projects: [1001], perSecond: 300 });
  // what earlier records have left free is used up first
  await until('the full disk', () => terminal.log().includes('rows wait'), 30_000);
  await until('the word of it', isTold);
  await new Promise((resolve) => setTimeout(resolve, 3000));
  busy.dispose();
  clearInterval(filling);
  rmSync(filler);
  await agree('100004');
  await until('the word of its end', async () => !(await isTold()));
});
