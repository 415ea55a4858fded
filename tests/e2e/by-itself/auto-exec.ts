import { expect, it, vi } from 'vitest';
import { READING } from '../../../base/core/common/presses';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from '../logged-in';
import { until } from '../terminal';

// A user places, approves and carries out what he places for one product, and has that go by itself.

const [USER, PROJECT, COUNT] = [100014, 1021, 30 + 31 + 31 + 30];
logInFirst(USER, {
  projects: 60,
  async prepare() {
    await main.getByRole('tab', { name: '指令管理' }).first().click();
  },
});

const placed = () => [...practice.exchange.instrs.values()].filter(({ projectid }) => projectid === PROJECT);
function place(count: number): void {
  const { securities, prices } = practice.exchange['host'];
  // the market doesn't come to it
  const price = prices.quote(securities.get('1', '600000')!).lowest;
  const line = { projectid: PROJECT, market: '1', stkcode: '600000', bsflag: '0B', qty: 100, amount: 0, more: {} };
  for (let i = 0; i < count; i++) {
    const by = { uid: USER, name: '江一帆' };
    const [done] = practice.exchange.place([{ ...line, pricemode: '2', price }], by, { instrtype: '1' });
    expect(done?.errmsg).toBe('');
  }
}

it('nothing is handed on or ordered twice, and nothing forgotten, however often the line is lost', async () => {
  const { exchange, faults } = practice;
  const asked = [vi.spyOn(exchange, 'handOn'), vi.spyOn(exchange, 'order')];
  place(30);
  await main.getByRole('button', { name: /通过.*\(30\)/ }).waitFor();
  const approves = main.getByRole('switch', { name: '自动审批' });
  await approves.click();
  await main.getByRole('button', { name: /自动审批模式下不可以对工作流进行设置/ }).waitFor();
  await main.getByRole('tab', { name: '指令执行' }).click();
  await main.getByRole('switch', { name: '自动执行' }).click();
  const all = () => until('everything', () => placed().every(({ orderqty }) => orderqty === 100), 60_000);
  await all();
  // the firm does what it is asked for, and answer and push are lost with the line
  for (const funcid of [PB_LBM.CMTL_INSTRANSFER, PB_LBM.BATCH_ORDER]) {
    faults.add({ kind: 'drop', funcid });
    place(1);
    await until('the lost line', () => !faults.list().length);
    place(30);
    await all();
  }
  // a line that stays away for a while
  faults.add({ kind: 'drop', ms: 3000 });
  place(30);
  await all();
  await main.waitForTimeout(6000);
  const calls = asked.map(({ mock }) => placed().map((row) => mock.calls.filter(([instr]) => instr === row).length));
  expect(calls).toEqual([Array(COUNT).fill(1), Array(COUNT).fill(1)]);
  expect(placed().map(({ order_counts }) => order_counts)).toEqual(Array(COUNT).fill(1));
  await until('none left', async () => (await main.locator('.instr-manage [role=row]:visible').count()) === 0);

  // off means off
  await main.getByRole('switch', { name: '自动执行' }).click();
  await main.getByRole('tab', { name: '指令审批' }).click();
  await approves.click();
  place(1);
  await main.getByRole('button', { name: /通过.*\(1\)/ }).waitFor();
  await main.waitForTimeout(1000);
  expect(placed().at(-1)).toMatchObject({ orderqty: 0, transfer_location: 1 });
}, 120_000);

it('tells what went out as the line broke, and leaves it to who has looked to order it', async () => {
  await main.getByRole('switch', { name: '自动审批' }).click();
  place(60);
  await until('the end of all approvals', () => placed().every(({ transfer_location }) => transfer_location !== 1));
  // one may be left of the test before
  const own = placed().filter(({ orderqty }) => !orderqty);
  const left = () => own.filter(({ orderqty }) => !orderqty).length;
  const orders = vi.spyOn(practice.exchange, 'order');
  practice.faults.add({ kind: 'drop', funcid: PB_LBM.BATCH_ORDER, after: 5 });
  await main.getByRole('tab', { name: '指令执行' }).click();
  await main.getByRole('switch', { name: '自动执行' }).click();
  // the news at the lower edge has it a moment later, too
  const told = () => main.locator('.tm-message').getByText(`${left()}条指令已自动发送，尚未见结果，不会自动重发`);
  // how many are on their way just then is the line's affair
  await until('the orders, or a word', async () => !left() || (await told().count()), 60_000);
  if (left()) {
    await told().waitFor();
    await main.locator('.instr-manage .check_box:visible').first().click();
    await main.keyboard.press('F10');
    await main.getByText(`其中 ${left()} 条已发送而尚未见结果`).waitFor();
    // a yes that comes sooner is an Enter too many
    await main.waitForTimeout(READING);
    await main.keyboard.press('Enter');
  }
  await until('all', () => !left());
  const calls = own.map((row) => orders.mock.calls.filter(([instr]) => instr === row).length);
  expect(new Set(calls)).toEqual(new Set([1]));
}, 120_000);
