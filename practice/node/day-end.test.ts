import { afterAll, beforeAll, expect, test } from 'vitest';
import { buildStkid } from '../../base/core/common/trade/markets';
import type { TradeRow } from '../../base/core/common/trade/row';
import { ADMIN_PAGE_LBM as F } from '../../base/core/common/vocabulary/admin-function-ids';
import { STEP_SCREEN, TRADE_DATABASE } from '../../base/core/common/vocabulary/codes';
import { openFirm } from './test-trader';

let firm: Awaited<ReturnType<typeof openFirm>>;
let admin: Awaited<ReturnType<typeof firm.logIn>>;
let trader: typeof admin;
beforeAll(async () => {
  firm = await openFirm();
  admin = await firm.logIn('80012');
  trader = await firm.logIn('100001');
});
afterAll(() => firm.stop());

const share = { projectid: 1001, market: '1', stkcode: '600000' };
const secuid = 'B881001000';
const money = { fundid: 501, projectid: 1001, effectdate: 20240105, effectbal: 1000 };

test('who corrects the books changes what the trader has, as far as it is there', async () => {
  const [cash, held] = [firm.cash(1001), Number(firm.holding(1001, '600000')?.['stkholdqty'] ?? 0)];
  const { fundid } = firm.practice.exchange.accounts.get(1001)!.project;
  const adjust = (more: TradeRow) => admin.ask(F.FINANCE_ADJUST, { ...money, fundid, ...more });
  expect(await adjust({ actiontype: 'zjtz' })).toHaveLength(1);
  expect(await adjust({ actiontype: 'zjtj', effectbal: 1e12 })).toMatch('调减金额大于可用资金');
  expect(await adjust({ actiontype: 'xyzjtz' })).toBe('该资产单元不能信用资金调增');
  expect(await trader.ask(F.FINANCE_ADJUST, { ...money, fundid, actiontype: 'zjtz' })).toBe('您没有此功能的权限');
  expect(firm.cash(1001)).toBe(cash + 1000);

  const change = (action: string, adjustqty: number) =>
    admin.ask(F.ADJUST_SEC_CONFIRM, { ...share, stkid: buildStkid('1', '600000'), secuid, action, adjustqty });
  expect(await change('1', 500)).toHaveLength(1);
  const available = Number(firm.holding(1001, '600000')!['t0stkavl']);
  expect(firm.holding(1001, '600000')!['stkholdqty']).toBe(held + 500);
  expect(await change('3', 200)).toHaveLength(1);
  expect(firm.holding(1001, '600000')!['t0stkavl']).toBe(available - 200);
  expect(await change('2', available)).toMatch('数量超出可用数量');
  expect(await change('4', 300)).toBe('数量超出已冻结数量');
});

test('a trade that nobody told is entered by hand, up to what the order has left', async () => {
  // nobody sells at so little
  const price = Math.ceil(firm.practice.exchange.security(share).close * 91) / 100;
  expect(await trader.order({ ...share, bsflag: '0B', price, instrqty: 1000 })).toBe('');
  const order = [...firm.practice.exchange.orders.values()].find(({ orderstatus }) => orderstatus === '2')!;
  const deal = (matchqty: number, more: TradeRow = {}) => {
    const params = { ordersno: order.ordersno, matchqty, matchprice: 9, matchtype: '0', matchdate: 20240105 };
    return admin.ask(F.MANUAL_DEAL, { ...params, ...more });
  };
  expect(await deal(400, { matchdate: 20240106 })).toBe('成交日期不是当前交易日');
  expect(await deal(400)).toHaveLength(1);
  expect(await deal(700)).toBe('成交数量超出委托剩余数量600');
  expect(order).toMatchObject({ matchqty: 400, orderstatus: '7' });
});

test('the number of an order that nobody told is entered once', async () => {
  firm.practice.exchange.isUnconfirmed = true;
  const price = Math.ceil(firm.practice.exchange.security(share).close * 91) / 100;
  expect(await trader.order({ ...share, bsflag: '0B', price, instrqty: 100 })).toBe('');
  firm.practice.exchange.isUnconfirmed = false;
  const { ordersno } = [...firm.practice.exchange.orders.values()].at(-1)!;
  const confirm = (orderlocalid: string) => admin.ask(F.MANUAL_CONFIRM, { ordersno, orderlocalid, frontid: '1' });
  expect(await confirm('')).toBe('本地报单编号不能为空');
  expect(await confirm('777')).toHaveLength(1);
  expect(await confirm('778')).toBe('委托已确认：777');
  expect(firm.rowsOf('order', 1001).at(-1)).toMatchObject({ orderlocalid: '777', frontid: '1' });
});

test('a backup brings back what accounts had, and only one of today does', async () => {
  const cash = firm.cash(1001);
  const run = (funcid: number, params: TradeRow) => {
    const answer = admin.ask(funcid, params);
    // all parts of the answer
    for (let second = 0; second < 5; second++) setTimeout(() => firm.clock.advance(1000), second * 20);
    return answer;
  };
  expect(await run(F.BACKUP_RUN, { kind: 2, path: 'temp', stepno: 0 })).toMatchObject([{ percent: '25' }]);
  await expect.poll(() => firm.practice.dayEnd.backupRows()).toHaveLength(1);
  firm.practice.exchange.accounts.get(1001)!.bring(777);
  expect(await run(F.RECOVERY_RUN, { backupid: 1 })).toMatchObject([{ percent: '33' }]);
  await expect.poll(() => firm.cash(1001)).toBe(cash);
  firm.practice.endDay();
  admin = await firm.logIn('80012');
  expect(await admin.ask(F.RECOVERY_RUN, { backupid: 1 })).toBe('只能恢复当前交易日的备份');
});

test('steps are begun in their order, and no orders are taken once the day is being settled', async () => {
  trader = await firm.logIn('100001');
  const batchno = firm.practice.day.today * 100 + 1;
  const subs = firm.practice.dayEnd.subRows(20);
  expect(await admin.ask(Number(subs[0]!['lbmid']), { batchno })).toBe('请先完成前面的步骤');
  expect(await admin.ask(F.DAY_END_STEP_DEAL, { stepno: 10, dealflag: '0' })).toHaveLength(1);
  expect(await admin.ask(F.DAY_END_SYSTEM_STATE, { state: '2' })).toHaveLength(1);
  expect(await trader.order({ ...share, bsflag: '0B', price: 9, instrqty: 100 })).toBe('系统正在日终清算，暂停交易');
});

test('what was begun goes on though the line of who began it drops', async () => {
  const { dayEnd, faults } = firm.practice;
  const before = dayEnd.backupRows().length;
  faults.add({ kind: 'drop', funcid: F.BACKUP_RUN });
  void admin.ask(F.BACKUP_RUN, { kind: 2, path: 'temp', stepno: 0 });
  await expect
    .poll(() => {
      firm.clock.advance(1000);
      return dayEnd.backupRows().length;
    })
    .toBe(before + 1);
});

test('a table goes to the history once in a run, whoever sends it', () => {
  const { dayEnd } = firm.practice;
  const user = { uid: 80012, name: '' };
  const { batchno } = dayEnd;
  for (const { stepno, screen } of dayEnd.rows()[1].filter((step) => Number(step['stepno']) < 60)) {
    const isBackup = screen === STEP_SCREEN.backup;
    for (const { lbmid } of dayEnd.subRows(Number(stepno))) {
      const asked = { kind: TRADE_DATABASE, path: 'qsq', stepno: Number(stepno) };
      if (isBackup) dayEnd.backUp(asked, user, F.BACKUP_RUN);
      else dayEnd.runSubStep(Number(lbmid), batchno, 0, user);
      dayEnd.finish();
    }
  }
  const archive = () => dayEnd.archive(1, batchno, user, F.ACTION_ARCHIVE_DATA);
  expect(archive()).toHaveLength(2);
  expect(archive()).toBe('有步骤正在执行，请等待其完成');
  dayEnd.finish();
  expect(archive()).toBe('该表已归档，不能重复执行');
});
