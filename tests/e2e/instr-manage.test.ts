/*
 * Works the screen of instructions in a browser as the dealer does, and checks the outcome in the
 * exchange behind `practice`. A test places instructions there directly, answers them by mouse or
 * keys, and then waits with `until` for the exchange's own records or the page to change. The
 * tests build on one another's state: ticks, the chosen tab and open instructions stay for the
 * next one. So they take different stock codes, and those that follow a change of tab go back to
 * 待处理 first.
 */
import { expect, it } from 'vitest';
import { READING } from '../../base/core/common/presses';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from './logged-in';
import { until } from './terminal';

// A dealer answers what a manager has placed for a product that leaves its instructions to dealers.

const [MANAGER, DEALER, DEALT] = [100001, 100009, 1009];
logInFirst(DEALER, {
  projects: 60,
  // `row` searches inside `.instr-manage`, so this tab has to be open before any of the tests can
  // find a row.
  async prepare() {
    await main.getByRole('tab', { name: '指令管理' }).first().click();
  },
});

/**
 * `over` is spread last and can replace any default, the product and quantity included. Without it
 * the instruction is for 300 at mode '1' with price 0; a test that needs a limit passes mode '2'
 * and its own price.
 */
function place(stkcode: string, over: object = {}) {
  const line = { projectid: DEALT, market: '1', stkcode, bsflag: '0B', qty: 300, amount: 0, more: {}, pricemode: '1' };
  const [outcome] = practice.exchange.place([{ ...line, price: 0, ...over }], { uid: MANAGER, name: '周明远' });
  // A refusal ends the test here with the text of the exchange, rather than later with a row that
  // doesn't come.
  expect(outcome?.errmsg).toBe('');
  // This is the record that the exchange holds, not a copy. That is why a test can go on reading
  // `orderqty` or `order_counts` from it after the dealer has acted.
  return [...practice.exchange.instrs.values()].find(({ instrsno }) => instrsno === outcome!['instrsno'])!;
}
const form = () => main.getByRole('region', { name: '指令执行' });
/** What follows another press within a second is the same one. */
async function execute(): Promise<void> {
  await main.waitForTimeout(1000);
  // The first button of the footer is the one that executes. It is taken by place, so its label
  // may change with the number of ticked rows.
  await form().locator('footer button').first().click();
}
/**
 * `hasText` matches a part of the text, so a code must not turn up in a second row while a test
 * uses it.
 */
const row = (code: string) => main.locator('.instr-manage [role=row]', { hasText: code });

it('goes from row to row by keys alone: what was executed gives its place to the next, and ticks stay', async () => {
  const instrs = ['600020', '600021', '600022'].map((code) => place(code));
  const current = () => main.locator('.instr-manage [role=row][aria-selected=true]').innerText();
  // Computed anew at each call from the live records, in the order of placing and not of
  // execution.
  const ordered = () => instrs.filter(({ orderqty }) => orderqty > 0).map(({ stkcode }) => stkcode);
  await until('the rows', async () => (await main.locator('.instr-manage [role=row]').count()) === 3);
  // whichever came first has been the current one since
  await main.keyboard.press('Home');
  // The order of the rows isn't taken for granted, so the code is read from the current row.
  // Without a match it becomes '', which every text includes, and the wait for the next row below
  // could not succeed.
  const [first = ''] = /60002\d/.exec(await current()) ?? [];
  // nobody has said which
  await main.keyboard.press('F10');
  await main.getByRole('dialog').waitFor();
  await main.keyboard.press('Escape');
  expect(ordered()).toEqual([]);
  // Now the row is ticked, so F10 asks about this instruction and Enter confirms it.
  await main.keyboard.press('Space');
  await main.keyboard.press('F10');
  await main.getByRole('dialog', { name: '指令执行' }).waitFor();
  await main.keyboard.press('Enter');
  // The executed row leaves the list, and the current place must pass to another row without any
  // key for it.
  await until('the next one', async () => !(await current()).includes(first));
  expect(ordered()).toEqual([first]);

  // One row is ticked and the other one made current. The button of the form has to execute the
  // current one and leave the ticked one alone.
  await main.keyboard.press('Space');
  const [ticked = ''] = /60002\d/.exec(await current()) ?? [];
  await main.keyboard.press('ArrowDown');
  const [last = ''] = /60002\d/.exec(await current()) ?? [];
  await execute();
  await until('the order', () => ordered().includes(last));
  // With its row gone the current place falls to the remaining one, whose tick must have outlived
  // the redraw.
  await until('the one that is left', async () => (await current()).includes(ticked));
  expect(await main.locator('.instr-manage [role=row].checked').count()).toBe(1);
  await main.keyboard.press('F10');
  await main.getByRole('dialog', { name: '指令执行' }).waitFor();
  await main.keyboard.press('Enter');
  await until('nothing left', () => ordered().length === 3);
});

it('executes what is ticked, by its key, and keeps in hand what was refused', async () => {
  const instrs = ['600000', '600001', '600002'].map((code) => place(code));
  for (const code of ['600000', '600001']) await row(code).locator('.check_box').click();
  await main.keyboard.press('F10');
  const question = main.getByRole('dialog', { name: '指令执行' });
  await question.getByText('是否执行以下指令？').waitFor();
  for (const code of ['600000', '600001']) expect(await question.getByText(code).count()).toBe(1);
  // The fault hits one order request. Two are sent for the two ticked instructions, so one passes
  // and the other comes back with this text.
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.BATCH_ORDER, text: '柜台繁忙' });
  await main.keyboard.press('Enter');
  await main.getByText('执行：成功 1 条；被拒 1 条（柜台繁忙）').waitFor();
  // Which of the two is refused isn't fixed, so the quantities are sorted: 300 for the one that
  // passed, 0 for the refused one and 0 for 600002, which was not ticked.
  expect(instrs.map(({ orderqty }) => orderqty).sort()).toEqual([0, 0, 300]);
  await until('the rows that wait', async () => (await main.locator('.instr-manage [role=row]').count()) === 2);
  // Two rows wait, but the button counts one: the refused instruction has kept its tick.
  expect(await main.getByRole('button', { name: /执行 .*\(1\)/ }).count()).toBe(1);
});

it('orders a part of one instruction at a price of his own, within its limit, and then the rest', async () => {
  // Placed just to learn the price the exchange gives it, and cancelled at once so that a single
  // row shows this code afterwards.
  const { instrprice, instrsno, stkid } = place('600005');
  practice.exchange.cancelInstr(instrsno, stkid);
  // what the market takes at once is no test of a price
  const limit = Number((instrprice * 0.95).toFixed(2));
  const instr = place('600005', { pricemode: '2', price: limit });
  await row('600005').click();
  // he is there already
  await main.getByRole('tab', { name: '待处理' }).click();
  const [typedPrice, typedQty] = [form().getByLabel('执行价格'), form().getByLabel('执行数量')];
  await typedQty.fill('100');
  // One above the limit must be stopped by the form itself, so the exchange still counts no order.
  await typedPrice.fill(String(limit + 1));
  await execute();
  await form().getByText(`执行价格超过指令限定价格${limit}`).waitFor();
  expect(instr.order_counts).toBe(0);
  // Rounded again because the subtraction can leave a long binary fraction, and the value is later
  // compared exactly with the price of the order.
  const own = Number((limit - 0.02).toFixed(2));
  await typedPrice.fill(String(own));
  // The pause that `execute` makes is repeated here, since that helper clicks once and this step
  // needs two clicks.
  await main.waitForTimeout(1000);
  // the second click of a double one isn't meant for the rest, which stands there by then
  await form().locator('footer button').first().dblclick({ delay: 300 });
  await until('the first part', () => instr.orderqty === 100 && instr.order_counts === 1);
  // `flatMap` filters and maps in one go: an order of another instruction gives an empty array,
  // which disappears from the result.
  const prices = () =>
    [...practice.exchange.orders.values()].flatMap((one) => (one.instrkid === instr.kid ? one.orderprice : []));
  expect(prices()).toEqual([own]);
  // 300 less the 100 just ordered. The form fills this in itself.
  await until('the rest', async () => (await typedQty.inputValue()) === '200');
  // That no second order comes can't be waited for, so it gets time to arrive. Had the second
  // click counted, there would be two orders by now.
  await main.waitForTimeout(200);
  expect(instr.order_counts).toBe(1);
  expect(Number(await typedPrice.inputValue())).toBe(own);
  await execute();
  await until('the whole', () => instr.orderqty === 300);
  expect(prices()).toEqual([own, own]);
});

it('is told what the exchange throws out, and refuses it with a reason, which no Enter key turns into an order', async () => {
  // The exchange accepts an instruction at 999 and throws out the order made from it. So the
  // attempt counts as an order while nothing is ordered.
  const instr = place('600006', { pricemode: '2', price: 999 });
  await row('600006').click({ position: { x: 90, y: 10 } });
  await execute();
  await main
    .getByText('执行：被拒 1 条（委托价格超出涨跌幅限制，委托已作废；指令仍在待处理，可重新执行或拒绝）')
    .waitFor();
  await row('600006').locator('.check_box').click();
  await main.keyboard.press('F10');
  await main.getByLabel('拒绝原因').fill('价格不合适');
  await main.keyboard.press('Enter');
  // Both a closed dialog and a new order would need a moment to show, and `count` looks once
  // without retrying.
  await main.waitForTimeout(200);
  expect(await main.getByRole('dialog', { name: '指令执行' }).count()).toBe(1);
  await main.getByRole('dialog').getByRole('button', { name: '拒绝' }).click();
  // with what an earlier test has left ticked
  await main.getByText(/^拒绝：成功/).waitFor();
  // The one order is the attempt from before. A 2 here would mean that Enter in the reason field
  // had executed the instruction again.
  expect(instr).toMatchObject({ order_counts: 1, orderqty: 0, remark: '价格不合适' });
  await main.getByRole('tab', { name: '已拒绝' }).click();
  await row('600006').waitFor();
});

it('cancels what a cancel is passed for, and tells why another one is refused; neither is ordered', async () => {
  await main.getByRole('tab', { name: '待处理' }).click();
  const [cancelled, kept] = ['600010', '600011'].map((code) => place(code));
  // Both instructions now wait for an answer to a cancel. Passing it is done by the same key and
  // dialog as executing, so the test has to prove that no order comes of it.
  for (const instr of [cancelled!, kept!]) practice.exchange.askToCancel(instr, { uid: DEALER, name: '秦书言' });
  await row('600010').getByText('撤单').waitFor();
  await row('600010').locator('.check_box').click();
  await main.keyboard.press('F10');
  await main.getByRole('dialog', { name: '指令执行' }).waitFor();
  await main.keyboard.press('Enter');
  // '3' is the status of the instruction whose cancel was passed; the one whose cancel is refused
  // must stay at '1'.
  await until('the cancelled one', () => cancelled!.instrstkstatus === '3');
  await row('600011').click();
  // nor does it read like an order
  await main.getByRole('region', { name: '指令详情' }).getByText('撤单：').waitFor();
  // The button in the form just opens the dialog. The refusal is sent by the button of the same
  // name in there, after the reason is filled in.
  await form().getByRole('button', { name: '拒绝' }).click();
  await main.getByLabel('拒绝原因').fill('已部分委托');
  await main.getByRole('dialog').getByRole('button', { name: '拒绝' }).click();
  await until('the refusal', () => kept!['remark'] === '已部分委托');
  expect([cancelled!, kept!]).toMatchObject([{ order_counts: 0 }, { order_counts: 0, instrstkstatus: '1' }]);
});

it('signs for the risk of a LOF before it is bought, or leaves it', async () => {
  await main.getByRole('tab', { name: '待处理' }).click();
  // This one is placed by amount, 5000 with a quantity of 0, and without a price mode.
  const line = { projectid: DEALT, market: '0', stkcode: '160106', bsflag: '03', qty: 0, amount: 5000, more: {} };
  const placed = [{ ...line, pricemode: '', price: 0 }];
  const [outcome] = practice.exchange.place(placed, { uid: MANAGER, name: '周明远' });
  const instr = practice.exchange.findInstr(Number(outcome!['instrsno']), '0', '160106')!;
  const risk = main.getByRole('dialog', { name: 'LOF申赎风险揭示' });
  // Run twice, for the agreement is asked for again after it was cancelled. The row is clicked
  // each time so that the form stands for this instruction.
  const buy = async () => {
    await row('160106').click();
    await execute();
  };
  await buy();
  await risk.getByRole('button', { name: '取消' }).click();
  await main.getByText('未签署所需协议').first().waitFor();
  // Without a signature nothing may have reached the exchange, not even an order that was thrown
  // out.
  expect(instr.order_counts).toBe(0);
  await buy();
  await risk.getByLabel('我已阅读并知悉风险').check();
  await risk.getByRole('button', { name: '确定' }).click();
  await until('the order', () => instr.order_counts === 1);
});

it('opens an instruction with its orders, and answers it there', async () => {
  await main.getByRole('tab', { name: '待处理' }).click();
  const instr = place('600007');
  await row('600007').dblclick();
  const opened = main.getByRole('dialog', { name: '指令委托明细' });
  await opened.getByText('该指令还没有委托').waitFor();
  await opened.getByRole('button', { name: '执行' }).click();
  await main.getByRole('dialog', { name: '指令执行' }).waitFor();
  await main.keyboard.press('Enter');
  // The order has to appear in the dialog that was already open, without opening it again.
  await opened.getByRole('row', { name: '300' }).waitFor();
  await until('nothing more to answer', async () => !(await opened.getByRole('button', { name: '执行' }).count()));
  expect(instr.orderqty).toBe(300);
  // The dialog would otherwise stay over the page that the next test clicks on.
  await main.keyboard.press('Escape');
  await until('the end', async () => !(await opened.count()));
});

it('passes by its new key, and without a question, once the user has set it so', async () => {
  await main.getByRole('button', { name: '系统设置' }).click();
  const settings = main.getByRole('dialog', { name: '系统设置' });
  // Exact, because 交易确认 contains the same word and would match as well.
  await settings.getByRole('tab', { name: '交易', exact: true }).click();
  await settings.getByRole('tab', { name: '交易确认' }).click();
  await settings.getByRole('row', { name: '指令审批' }).getByLabel('审批通过').click();
  await settings.getByRole('tab', { name: '快捷键' }).click();
  await settings.getByLabel('审批通过、执行').press('F2');
  await main.keyboard.press('Escape');
  const instr = place('600008');
  await row('600008').locator('.check_box').click();
  // he is asked all the same about what has just come, and may not have been seen
  await main.waitForTimeout(600);
  await main.keyboard.press('F2');
  await until('the order', () => instr.orderqty === 300);
  // Proves two things at once: the settings are closed, and F2 has passed the instruction without
  // putting a question.
  expect(await main.getByRole('dialog').count()).toBe(0);
});

it('orders options at a price of four decimals', async () => {
  const way = { sno: 0, flowname: '交易员执行', flowtype: '4', mode: '0', bsflags: '@', markets: '@', isExempt: true };
  // Lets the instructions of this product go from the manager to the dealer, as the test needs
  // them to reach his list.
  practice.changeWorkflow({ ...way, projectid: 1005, nodes: [[MANAGER], [DEALER]] });
  const option = { projectid: 1005, bsflag: '7A', qty: 2, pricemode: '2', price: 0.1234 };
  const instr = place('10006001', option);
  await row('10006001').click({ position: { x: 90, y: 10 } });
  // One step of the fourth decimal below the limit of 0.1234. Rounded to three decimals it would
  // be ordered at 0.123, to two at 0.12.
  await form().getByLabel('执行价格').fill('0.1233');
  await execute();
  await until('the order', () => instr.orderqty === 2);
  // The exchange holds the orders of the earlier tests too, so they are narrowed down to this
  // instruction.
  const [order] = [...practice.exchange.orders.values()].filter(({ instrkid }) => instrkid === instr.kid);
  expect(order!.orderprice).toBe(0.1233);
});

it('carries futures out in lots, at a price of his own', async () => {
  const way = { sno: 0, flowname: '交易员执行', flowtype: '4', mode: '0', bsflags: '@', markets: '@', isExempt: true };
  practice.changeWorkflow({ ...way, projectid: 1004, nodes: [[MANAGER], [DEALER]] });
  // The first of next month. `Date` carries the month over, so December leads to January of the
  // next year, and day 1 exists in every month. In December 2029 the contract is IF3001.
  const next = new Date(new Date().getFullYear(), new Date().getMonth() + 1, 1);
  const contract = `IF${String(next.getFullYear()).slice(2)}${String(next.getMonth() + 1).padStart(2, '0')}`;
  const future = { projectid: 1004, market: 'F', bsflag: '1U', qty: 3 };
  // As with 600005, a first instruction tells the price and is cancelled before the real one is
  // placed.
  const known = place(contract, future);
  practice.exchange.cancelInstr(known.instrsno, known.stkid);
  // Two percent below, cut to a whole number: 4001 gives 3920, and the order then goes out at
  // 3918.
  const limit = Math.floor(known.instrprice * 0.98);
  const instr = place(contract, { ...future, pricemode: '2', price: limit });
  await row(contract).click();
  await form().getByLabel('执行数量').fill('1');
  await form()
    .getByLabel('执行价格')
    .fill(String(limit - 2));
  await execute();
  await until('one lot', () => instr.orderqty === 1);
  const [order] = [...practice.exchange.orders.values()].filter(({ instrkid }) => instrkid === instr.kid);
  expect(order).toMatchObject({ orderqty: 1, orderprice: limit - 2 });
  await until('the rest', async () => (await form().getByLabel('执行数量').inputValue()) === '2');
});

it('shows what a government bond comes to before each part of it is ordered, typed as a face value', async () => {
  // The quantity stays at the default of 300 pieces. The field takes face value, where 100 pieces
  // are 10,000, so the whole comes to 30,000.
  const bond = { bsflag: '3B', pricemode: '2', price: 95 };
  const instr = place('019502', bond);
  const question = main.getByRole('dialog', { name: '利率债委托确认' });
  await row('019502').click({ position: { x: 90, y: 10 } });
  // 10,500 is no multiple of 1000, so the form complains before the question is put.
  await form().getByLabel('执行数量').fill('10500');
  await execute();
  await form().getByText('债券交易面额需为1000元面额或者其整数倍').waitFor();
  await form().getByLabel('执行数量').fill('10000');
  // The same part is asked about twice: Escape must leave the quantity at 0, and Enter must order
  // 100 pieces.
  for (const [answer, ordered] of [
    ['Escape', 0],
    ['Enter', 100],
  ] as const) {
    await execute();
    await question.getByText('100张 = 1万元面额').waitFor();
    // sooner nobody has read it
    await main.waitForTimeout(READING);
    await main.keyboard.press(answer);
    await until(answer, async () => !(await question.count()) && instr.orderqty === ordered);
  }
  // 200 pieces are left, shown as face value again and with a separator.
  await until('the rest', async () => (await form().getByLabel('执行数量').inputValue()) === '20,000');
  await execute();
  await question.getByText('200张 = 2万元面额').waitFor();
  await main.waitForTimeout(READING);
  await main.keyboard.press('Enter');
  await until('the whole', () => instr.orderqty === 300);
});

it('declares a block trade with whom its manager left open, from the address book or typed', async () => {
  const { close } = practice.exchange.security({ market: '1', stkcode: '600100' });
  const instr = place('600100', { bsflag: '1I', pricemode: '2', price: close });
  await row('600100').click({ position: { x: 90, y: 10 } });
  const seat = form().getByLabel('对方席号');
  // Tried without a seat first: the form must ask for it instead of declaring.
  await execute();
  await form().getByText('请输入对方席号').waitFor();
  await form().getByTitle('从通讯录选择').click();
  await main.getByRole('menu', { name: '通讯录' }).getByRole('menuitem').first().click();
  // once it is declared the form goes
  const targetseat = await until('the partner', () => seat.inputValue());
  expect(await seat.evaluate((field) => field === document.activeElement)).toBe(true);
  await form().getByLabel('约定编号').fill('826104');
  await execute();
  // what he signs names the other side
  const agreement = main.getByRole('dialog', { name: '股份说明协议' });
  await agreement.frameLocator('iframe').getByText(`对方席号${targetseat}，约定编号826104`).waitFor();
  await agreement.getByRole('button', { name: '确定' }).click();
  await until('the declaration', () => instr.orderqty === 300);
  // Found by instruction, to show that the order carries the same seat and number that he signed
  // for.
  const [order] = [...practice.exchange.orders.values()].filter(({ instrkid }) => instrkid === instr.kid);
  expect(order).toMatchObject({ targetseat, contractno: '826104' });
});

it('carries a basket out as a whole, with what came to it since it was chosen', async () => {
  const line = { projectid: DEALT, market: '1', bsflag: '0B', qty: 300, amount: 0, more: {}, pricemode: '1', price: 0 };
  const codes = ['600030', '600031', '600032'];
  const basket = { instrtype: '2', instrsource: 'A', instrsubtype: '1' };
  // Placed in one call, the three lines form one basket. The list shows a single row for it, which
  // is found by 组合指令 instead of by a code.
  practice.exchange.place(
    codes.map((stkcode) => ({ ...line, stkcode })),
    { uid: MANAGER, name: '周明远' },
    basket,
  );
  await row('组合指令').click({ position: { x: 90, y: 10 } });
  await form().getByText('3 只').waitFor();
  await form().getByRole('button', { name: '执行整个组合指令' }).click();
  await main.getByRole('dialog', { name: '指令执行' }).waitFor();
  await main.keyboard.press('Enter');
  const ordered = () => [...practice.exchange.instrs.values()].filter((one) => codes.includes(one.stkcode));
  // The length is checked too, because `every` is true for an empty list.
  await until('all orders', () => ordered().length === 3 && ordered().every(({ orderqty }) => orderqty === 300));
});

it('tells colleagues that he takes no instructions now, once the firm has it', async () => {
  const own = main.getByRole('switch', { name: '接收执行指令' });
  // The fault is used up by the first click. The switch must then still be on, as the firm hasn't
  // confirmed the change, and the second click goes through. It is left off at the end.
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.MODIFY_OrderTake, text: '柜台繁忙' });
  await own.click();
  await main.getByText('执行开关未确认更改：柜台繁忙').waitFor();
  expect(await own.isChecked()).toBe(true);
  await own.click();
  await main.getByText('暂停执行').waitFor();
  expect(await own.isChecked()).toBe(false);
});
