import { afterAll, beforeAll, expect, test } from 'vitest';
import { ADMIN_PAGE_LBM } from '../../base/core/common/vocabulary/admin-function-ids';
import { adviceStatus } from '../../base/core/common/vocabulary/codes';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { openFirm } from './test-trader';

let firm: Awaited<ReturnType<typeof openFirm>>;
type User = Awaited<ReturnType<typeof firm.logIn>>;
let [officer, trader] = [] as unknown as [User, User];

beforeAll(async () => {
  firm = await openFirm();
  [officer, trader] = [await firm.logIn('80012'), await firm.logIn('100001')];
});
afterAll(() => firm.stop());

test('each bill has a number of its own, though matches are numbered anew each day', () => {
  const bills = firm.practice.tradeBills.all();
  expect(new Set(bills.map(({ tradesno }) => tradesno)).size).toBe(bills.length);
  expect(bills.length).toBeGreaterThan(100);
});

test('a job that was stopped stays so when only its name is changed', async () => {
  const { CRON_JOB_QUERY: query, CRON_JOB_MODIFY: modify } = ADMIN_PAGE_LBM;
  const change = (changes: object) =>
    officer.ask(modify, { action: 'U', taskid: 2, taskname: '账户对账', taskcontent: '2', ...changes });
  await change({ taskstatus: '0' });
  await change({ taskname: '对账' });
  expect(await officer.ask(query, {})).toContainEqual(expect.objectContaining({ taskname: '对账', taskstatus: '0' }));
});

test('an intention belongs to a request that fits it, and ends with it; traders give none', async () => {
  const { ADD_AGENT_TRADE: add, STOP_AGENT_TRADE: stop } = PB_LBM;
  const share = { projectid: 1001, market: 49, stkcode: '600000', bsflag: '0B', adviceqty: 500 };
  const request = { ...share, advicetype: 1, advicename: '请求' };
  expect(await trader.ask(add, request)).toEqual(expect.stringContaining('权限'));
  const [{ advicesno }] = (await officer.ask(add, request)) as [{ advicesno: string }];
  const intention = { ...share, advicetype: 2, advicename: '意向', advicesno: Number(advicesno) };
  expect(await officer.ask(add, { ...intention, bsflag: '0S' })).toBe('交易意向与请求的证券或方向不符');
  const [{ advicesno: below }] = (await officer.ask(add, intention)) as [{ advicesno: string }];
  const told = () => firm.rowsOf('advice', 1001).find((row) => String(row['advicesno']) === below);
  expect(told()).toMatchObject({ advicename: '意向', advicestatus: adviceStatus.normal });
  expect(await officer.ask(stop, { advicetype: 1, advicesno: Number(advicesno), projectid: 1001 })).toEqual([]);
  expect(told()).toMatchObject({ advicestatus: adviceStatus.stoped });
  expect(await officer.ask(add, intention)).toBe('交易请求已停止');
});
