import { ADMIN_PAGE_LBM as F, ManualClock, type TradeRow } from '@ob/trade';
import { beforeEach, expect, test } from 'vitest';
import { type TestFirm, testFirm } from './firm.testing';
import { MemoryLinks } from './memory-links';
import { SecuInit } from './secu-init';
import { SecuInitTasks, taskLook } from './secu-init-tasks';

let clock: ManualClock;
let firm: TestFirm;
beforeEach(() => {
  clock = new ManualClock();
  firm = testFirm(clock);
});
const paramsOf = (funcid: number) => firm.sent.filter((one) => one.funcid === funcid).map(({ params }) => params);

test('a file goes along when it is here, else the firm takes its own; without either it is left out', async () => {
  const files = [
    { pathid: 1, market: '1', path: '/here', valid: '0' },
    { pathid: 2, market: '1', path: '/there', valid: '1' },
    { pathid: 3, market: '1', path: '/nowhere', valid: '0' },
    { pathid: 4, market: '1', path: '/done', valid: '1', percent: 100 },
  ];
  firm.answers = (funcid) => {
    if (funcid === F.SECU_INIT_PATHID_QUERY) return { data: files.map(({ pathid, market }) => ({ pathid, market })) };
    return { data: funcid === F.SECU_INIT_FILE_QUERY ? files : [{ percent: 50 }, { percent: 100 }] };
  };
  let content = 'QUJD';
  const page = new SecuInit({
    ...{ ...firm.host, markets: () => [{ value: '1', label: '上海' }] },
    existing: async (paths) => paths.filter((path) => path === '/here'),
    read: async () => content,
  });
  await page.start();
  expect(page.tableData.map(({ state }) => state)).toEqual(['1', '1', '0', '2']);
  await page.run();
  expect(paramsOf(F.SECU_INIT_RUN)).toEqual([
    { market: '1', pathid: 1, path: '/here', filecontent: 'QUJD', filelen: 4, initmode: '3' },
    { market: '1', pathid: 2, path: '/there', filecontent: '', filelen: 0, initmode: '0' },
  ]);
  expect(page.tableData.map(({ state, passflag }) => `${state}${passflag ?? ''}`)).toEqual(['20', '20', '0', '2']);
  // a file of the user's own that is empty by now isn't replaced
  await page.choose(page.tableData[0]!, '/here');
  content = '';
  await page.run();
  expect([paramsOf(F.SECU_INIT_RUN).length, page.tableData[0]!['state']]).toEqual([2, '3']);
});

test('a kind that two markets have in common has a file for each, and only those of ticked markets are loaded', async () => {
  const files = ['0', '1'].map((market) => ({ pathid: 5, market, path: `/${market}`, valid: '1' }));
  firm.answers = (funcid) => {
    if (funcid === F.SECU_INIT_PATHID_QUERY) {
      return { data: files.map(({ pathid, market }) => ({ pathid, market, xh: market, pathid_s: '证券' })) };
    }
    return { data: funcid === F.SECU_INIT_FILE_QUERY ? files : [{ percent: 100 }] };
  };
  const page = new SecuInit({
    ...{ ...firm.host, markets: () => ['0', '1'].map((value) => ({ value, label: value })) },
    ...{ existing: async () => [], read: async () => '' },
  });
  await page.start();
  expect([page.pathidOptions.length, page.tableData.length]).toEqual([1, 2]);
  page.checkMarkets(['1']);
  expect(page.pathidOptions.map(({ label }) => label)).toEqual(['1 - 证券']);
  await page.run();
  expect(paramsOf(F.SECU_INIT_RUN)).toMatchObject([{ market: '1', pathid: 5 }]);
  page.checkMarkets(['0', '1']);
  expect(page.tableData.map(({ state }) => state)).toEqual(['1', '2']);
});

test('a link whose answer comes too late is broken, whatever it says, and no run begins beside another', async () => {
  // of two cards each has its own
  const cards = ['A1', 'A2'].map((secuid) => ({ fundacct: '1', market: '1', secuid }));
  firm.answers = (funcid) => (funcid === F.NET_LINK_QUERY ? { data: cards } : undefined);
  const links = new MemoryLinks(firm.host);
  links.set({ during: 5, overTime: 2 });
  await links.refresh({});
  links.timingCycle(true);
  expect([firm.notices, links.isTimingDetetion]).toEqual([['没有选择可运行的业务'], false]);
  const keys = links.rows.map(({ kid }) => String(kid));
  links.ticks.setAll(keys, true);
  const answers: ((row: TradeRow) => void)[] = [];
  const { call } = firm.host;
  firm.host.call = (funcid, params, options) =>
    funcid === F.CHECK_NET_LINK
      ? new Promise((resolve) => {
          answers.push((row) =>
            resolve({ ...{ req: null, jdata: null, funcid, errcode: 0, errmsg: '' }, data: [row] }),
          );
        })
      : call(funcid, params, options);
  links.timingCycle(true);
  await clock.advanceAsync(5000);
  answers[0]!({ status: 1, remark: '链路正常' });
  await clock.advanceAsync(6000);
  answers[1]!({ status: 1, remark: '链路正常' });
  await clock.advanceAsync(1);
  expect(answers).toHaveLength(2);
  expect(links.rows.map(({ state, remark }) => [state, remark])).toEqual([
    ['2', '链路正常'],
    ['3', '网关检测失败！'],
  ]);
  links.timingCycle(false);
});

test.each([
  ['a colleague has changed since', { begintime: 80000 }, '已被修改'],
  ['has run since', { pass_flag: 1 }, ''],
])('a task that was opened, and %s', async (_name, changes, refusal) => {
  const task = { taskid: 1, taskname: '上海', begintime: 73000, pass_flag: 0 };
  firm.answers = () => ({ data: [task] });
  const tasks = new SecuInitTasks(firm.host);
  await tasks.query({});
  firm.answers = () => ({ data: [{ ...task, ...changes }] });
  expect(await tasks.changeOf(task)).toEqual(refusal && expect.stringContaining(refusal));
  firm.answers = () => ({ errcode: 1, errmsg: '查询失败' });
  expect(await tasks.changeOf(task)).toContain('未能取得最新任务');
});

test('tasks that went wrong, or are no longer used, are shown when they are asked for', async () => {
  firm.answers = () => ({
    data: [{ pass_flag: 0 }, { pass_flag: 2 }, { pass_flag: 1, status_ext: '0' }].map((task, taskid) => ({
      ...{ taskid, stopflag: '1', status_ext: '1', ...task },
    })),
  });
  const tasks = new SecuInitTasks(firm.host);
  await tasks.query({});
  const shown = () => tasks.shown.map(taskLook);
  expect([shown(), tasks.isAllTaskStoped]).toEqual([['white'], true]);
  tasks.show('isShowOutliers', true);
  expect(shown()).toEqual(['white', 'red']);
  tasks.show('isShowInvalid', true);
  expect(shown()).toEqual(['white', 'red', 'gray']);
  firm.answers = () => ({ errcode: 1, errmsg: '查询失败' });
  await tasks.query();
  expect(shown()).toHaveLength(3);
});
