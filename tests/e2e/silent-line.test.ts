/*
 * Puts a relay between the terminal and a practice system and lets it fall silent without closing
 * a connection, to see what becomes of an order sent meanwhile. Each case logs in, places a first
 * order, freezes the relay, stuffs the line, places a second order, leaves in its own way and
 * thaws the relay; the second order must never turn up. The cases share one terminal, so the one
 * that closes it comes last.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import { type Practice, startPractice } from './firm';
import { type RunningTerminal, startTerminal, until } from './terminal';

// The network hangs with an order on its way, and the user starts again.

let folder: string;
let practice: Practice;
let terminal: RunningTerminal;
let network: Server;
/**
 * Remembered for connections made during the freeze, which have to be silent from their first
 * byte.
 */
let isFrozen = false;
/**
 * Both ends of each open connection; an end leaves the set when it closes.
 */
const lines = new Set<Socket>();

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'practice-'));
  practice = await startPractice({ folder, projects: 12, securities: 1200 });
  const [site] = practice.sites.northCentre;
  network = createServer((near) => {
    const far = connect(site!.PORT, '127.0.0.1');
    near.on('data', (data) => far.write(data)).on('close', () => far.end());
    far.on('data', (data) => near.write(data)).on('close', () => near.end());
    for (const end of [near, far]) {
      lines.add(end);
      // A socket error without a listener would be thrown and end the run. The close that follows
      // it does the tidying.
      end.on('error', () => {}).on('close', () => lines.delete(end));
      if (isFrozen) end.pause();
    }
  });
  await new Promise<void>((resolve) => network.listen(0, '127.0.0.1', resolve));
  const { port } = network.address() as AddressInfo;
  // Only this one site leads through the relay; the others keep their addresses.
  const sites = { ...practice.sites, northCentre: [{ ...site, PORT: port }] };
  terminal = await startTerminal({ env: { NOVRA_PRACTICE: JSON.stringify({ origin: practice.origin, sites }) } });
});
afterAll(async () => {
  await terminal?.stop();
  network?.close();
  await practice?.stop();
  rmSync(folder, { recursive: true, force: true });
});

function freeze(on: boolean): void {
  isFrozen = on;
  // A paused socket stays open but is no longer read, so the sender sees neither an end nor an
  // error, only buffers that fill up. Resuming passes on whatever was held back.
  for (const line of lines) on ? line.pause() : line.resume();
}

const received = (mark: string) =>
  practice.exchange.records(new Set([1001]), ['instr']).filter(({ row }) => row['ori_param_value_instr_stk'] === mark)
    .length;

/** Nobody but the user waits for it. */
const told = async () => {
  // Together with the second waited before it, this outlasts the 4000 ms after which the call
  // gives up.
  await new Promise((resolve) => setTimeout(resolve, 5000));
};

it.each([
  ['has been told that nothing is known of it', '100004', told],
  ['loads the main page anew', '100004', async () => void (await (await terminal.page('main')).reload())],
  ['closes the terminal, in process mode', '100005', () => terminal.stop()],
])('an order that waits in the system never arrives once its user %s', async (_what, account, leave) => {
  const [login, main] = await Promise.all([terminal.page('login'), terminal.page('main')]);
  await login.getByLabel('账户').fill(account);
  await login.getByLabel('密码', { exact: true }).fill('practice');
  await login.getByLabel('已阅读并同意').check();
  await login.getByRole('button', { name: '登录', exact: true }).click();
  await until('the end of the login', () => login.isClosed(), 40_000);
  const place = (mark: string) => {
    const row = {
      projectid: 1001,
      market: '1',
      stkcode: '600000',
      bsflag: '0B',
      pricemode: '4',
      price: 0,
      instrqty: 100,
    };
    // Column names and values travel as two lists in the same order: seven fields and the mark
    // make a colnum of 8 with one row.
    const [keys, values] = [
      [...Object.keys(row), 'ori_paramvalue'],
      [...Object.values(row), mark],
    ];
    const kind = { instrtype: '1', instrsubtype: '1' };
    const params = { ...kind, instrstk: { keys, rows: [values], colnum: keys.length, rownum: 1 } };
    // Neither the page nor this test waits for the call's answer, which can't come while the relay
    // is silent.
    return main.evaluate(
      `import('@ob/renderer').then(({ api }) => {
        void api.callLBMAsync(30002, ${JSON.stringify(params)}, { givesUpAfter: 4000 });
      })`,
    );
  };
  await place(`${account} first`);
  await until('the first order', () => received(`${account} first`));

  freeze(true);
  // more than the network takes while it hangs, so that the order stays on this machine
  await main.evaluate(
    "import('@ob/renderer').then(({ api }) => void api.callLBMAsync(923012, { filling: 'x'.repeat(1e6) }))",
  );
  // the shorter one would overtake it
  await new Promise((resolve) => setTimeout(resolve, 1000));
  await place(`${account} second`);
  await new Promise((resolve) => setTimeout(resolve, 1000));
  // The connections as they are before the user leaves, so that ones opened afterwards don't count
  // as old.
  const hanging = [...lines];
  await leave();
  await new Promise((resolve) => setTimeout(resolve, 500));
  // Anything still waiting on a connection left open would now go through, which is what the test
  // provokes.
  freeze(false);
  // who stays keeps the lines that carry no orders
  const ended = () => hanging.filter((line) => !lines.has(line)).length;
  await until('the end of the old lines', () => ended() >= (leave === told ? 1 : hanging.length));
  await new Promise((resolve) => setTimeout(resolve, 500));
  // Counted only after another half second, to give a late order time to show up.
  expect(received(`${account} second`)).toBe(0);
  // the next one logs in again
  if (leave === told) await Promise.all([main.waitForEvent('load'), main.evaluate(() => location.reload())]);
});
