import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { randomOf } from '../../../practice/common/random';
import { folder, practice, startPracticeFirst } from '../../../practice/node/practice.testing';
import { openTestWindow, type TestWindow } from '../../../practice/node/test-window';
import { sleep, systemClock } from '../../core/common/clock';
import { toDataset } from '../../core/common/dataset';
import { installProcessLog } from '../../core/common/process-log';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import type { Backend } from '../common/backend';
import { NOT_SENT } from '../common/calls';

const quiet = () => {};
installProcessLog({ error: quiet, warn: quiet, silent: quiet, info: quiet, log: quiet, debug: quiet });

let page: TestWindow;
let backend: Backend;

startPracticeFirst({ projects: 12 });
beforeAll(async () => {
  page = await openTestWindow(practice, folder);
  backend = page.backend;
});
afterAll(() => {
  page.dispose();
});

const askSettings = () => {
  const userid = backend.user.PB_GPARAMS.g_userid;
  return backend.api.callLBMAsync(PB_LBM.CLIENT_SETTING, { action_type: 2, userid, config_list: [] });
};

it('finds a site, logs in and gets answers, as JSON and as frames', async () => {
  backend.pool.initConnection('100001', null);
  await vi.waitFor(() => expect(page.toldLogin).toEqual([{ action: 'PreLoginCheck', param: {} }]));
  await page.logIn('100001');
  const heartbeat = await backend.api.callLBMAsync(PB_LBM.OB_BUSI_HEARTBREAK, { callflag: 2 });
  expect(heartbeat).toMatchObject({ errcode: 0, data: [{ switch_flag: '0' }] });
  expect((await askSettings()).errcode).toBe(0);
});

it('comes back after the site failed during a call, which is not sent again', async () => {
  const { api, pool } = backend;
  const [before, lost] = [pool.getServer()?.name, vi.fn()];
  practice.faults.add({ kind: 'drop', funcid: PB_LBM.OB_BUSI_HEARTBREAK, times: 2 });
  void api.callLBMAsync(PB_LBM.OB_BUSI_HEARTBREAK, { callflag: 2 }, { timeout: 1500 }).then(lost);
  await vi.waitFor(() => expect(pool.activeIndex).toBe(-1));
  expect(before).toBeDefined();
  await vi.waitFor(() => expect(pool.activeIndex).toBeGreaterThanOrEqual(0), 5000);
  await vi.waitFor(() => expect(lost).toHaveBeenCalledWith(expect.objectContaining({ errcode: -109999 })), 5000);
  // the site would have dropped two such calls, and has seen one
  expect(practice.faults.list()).toHaveLength(1);
  practice.faults.clear();
  expect((await askSettings()).errcode).toBe(0);
}, 15_000);

const MOST_UNDER_WAY = 40;

/**
 * Orders on a line that fails in every way. An accepted one was received once, one that was not sent never, and one
 * without an answer in time is not received later.
 */
async function orderOnABadLine(): Promise<void> {
  const { exchange, faults, sites } = practice;
  const user = backend.user.PB_GPARAMS.g_userid;
  const random = randomOf(Date.now());
  const received = (mark: string) =>
    exchange.records(new Set([1001]), ['instr']).filter(({ row }) => row['ori_param_value_instr_stk'] === mark).length;
  const orders: { mark: string; errcode: number; received: number }[] = [];
  const paramsOf = (mark: string) => {
    const row = {
      projectid: 1001,
      market: '1',
      stkcode: '600000',
      bsflag: '0B',
      pricemode: '3',
      realpricetype: 'M',
      instrqty: 100,
    };
    const instrstk = toDataset([...Object.keys(row), 'ori_paramvalue'], [[...Object.values(row), mark]]);
    return { instrtype: '1', instrsubtype: '1', instrstk };
  };
  const place = async (mark: string, timeout: number) => {
    const { errcode } = await backend.api.callLBMAsync(PB_LBM.INSTR_ORDER_MULTI, paramsOf(mark), { timeout });
    // what was on its way when the time was over may still arrive
    await sleep(systemClock, 50);
    orders.push({ mark, errcode, received: received(mark) });
  };
  // who gives up early is told at that moment, and nothing leaves later
  faults.add({ kind: 'drop', ms: 2500 });
  await vi.waitFor(() => expect(backend.pushSides.isReady).toBe(false));
  const begun = systemClock.passed();
  const given = await backend.api.callLBMAsync(PB_LBM.INSTR_ORDER_MULTI, paramsOf('given up'), { givesUpAfter: 2000 });
  expect([given.jdata?.isUnsent, systemClock.passed() - begun < 2000]).toEqual([true, true]);
  await vi.waitFor(() => expect(backend.pushSides.isReady).toBe(true), 10_000);
  expect((await askSettings()).errcode).toBe(0);
  expect(received('given up')).toBe(0);

  const placed: Promise<void>[] = [];
  const accepted = () => orders.filter(({ errcode }) => errcode === 0).length;
  // a busy machine gets less done in that time, and would get nothing done with ever more orders on their way
  for (const end = Date.now() + 3000; Date.now() < end || accepted() <= 10; await sleep(systemClock, 20)) {
    if (placed.length - orders.length >= MOST_UNDER_WAY) continue;
    const funcid = PB_LBM.INSTR_ORDER_MULTI;
    placed.push(place(`${user} ${placed.length}`, [100, 500, 2000, 3500][Math.floor(random() * 4)]!));
    const dice = Math.floor(random() * 60);
    if (dice === 0) faults.add({ kind: 'drop', ms: random() * 500 });
    else if (dice === 1) faults.add({ kind: 'drop', site: sites.northCentre[0]!.NAME });
    else if (dice === 2) faults.add({ kind: 'drop', funcid });
    else if (dice === 3) faults.add({ kind: 'late', funcid, ms: random() * 2000 });
    else if (dice === 4) faults.add({ kind: 'twice', funcid });
  }
  faults.clear();
  await Promise.all(placed);
  const wrong = orders.filter(({ mark, errcode, received: before }) => {
    const now = received(mark);
    return now > 1 || now !== before || (errcode === 0 && now !== 1) || (errcode === NOT_SENT && now !== 0);
  });
  expect(wrong).toEqual([]);
}

it('an order is received once or not at all, and its caller is told the truth', orderOnABadLine, 20_000);

it('does the same by way of the receive process', async () => {
  backend.pushSides.isProcessMode = true;
  await page.logIn('100005');
  expect((await askSettings()).errcode).toBe(0);
  await orderOnABadLine();
}, 20_000);
