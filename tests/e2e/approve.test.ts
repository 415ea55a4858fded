/*
 * Plays the approver in the main page while the test itself acts for the rest of the firm,
 * placing, handing on and cancelling instructions directly in the practice exchange. What the page
 * shows is checked against the firm's own records, mostly by whom an instruction waits for. The
 * tests share one login, one page and one firm and run in order, so counts on the buttons depend
 * on what earlier tests left behind. Those that change workflows, rights or faults mostly put them
 * back for the next. Only the test with three terminals starts further ones, on the same firm.
 */
import type { Page } from 'playwright-core';
import { expect, it, onTestFinished } from 'vitest';
import { dayOf, shiftDay } from '../../base/core/common/calendar';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { accountRight } from './account-right';
import { closeMessages, logInFirst, main, practice } from './logged-in';
import { logIn, startTerminal, until } from './terminal';

// An approver answers what a manager has placed for a product that wants his consent.

const [MANAGER, APPROVER, DEALER, APPROVED] = [100001, 100010, 100012, 1021];
/**
 * The result is kept because the last test logs in again on the same terminal.
 */
const login = logInFirst(APPROVER, {
  projects: 60,
  async prepare() {
    await main.getByRole('tab', { name: '指令管理' }).first().click();
  },
});

function place(stkcode: string, over: object = {}) {
  const line = {
    projectid: APPROVED,
    market: '1',
    stkcode,
    bsflag: '0B',
    qty: 300,
    amount: 0,
    more: {},
    pricemode: '1',
  };
  // What the caller gives comes last and wins over the defaults, the zero price included. The
  // merge is shallow, so a given "more" replaces the empty one as a whole.
  const [outcome] = practice.exchange.place([{ ...line, price: 0, ...over }], { uid: MANAGER, name: '周明远' });
  expect(outcome?.errmsg).toBe('');
  // This is the firm's own record and not a copy made here, so tests can look at it later to see
  // what an answer has changed.
  return [...practice.exchange.instrs.values()].find(({ instrsno }) => instrsno === outcome!['instrsno'])!;
}
/** Another user of the same firm. */
async function open(account: number) {
  // The new terminal gets the addresses of the firm that is already running, so all users act on
  // the same instructions.
  const { origin, sites } = practice;
  const terminal = await startTerminal({ env: { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) } });
  // a test that fails would leave it at work beside all others
  onTestFinished(async () => void (await terminal.stop()));
  const page = await terminal.page('main');
  await logIn(terminal, account);
  return { terminal, page };
}
const row = (code: string) => main.locator('.instr-manage [role=row]', { hasText: code });

const tab = (name: string | RegExp) => main.getByRole('tab', { name });
/**
 * The list is searched as text, so its nesting doesn't matter. A user's number would also be found
 * inside a longer number.
 */
const isWith = ({ awaitlist }: Record<string, unknown>, user: number) =>
  JSON.stringify(awaitlist).includes(String(user));

it('passes all that is ticked, in lists that nobody has opened too, and names them before', async () => {
  const shares = ['600020', '600021', '600022'].map((code) => place(code));
  // two sides agree on a price
  const { close } = practice.exchange.security({ market: '1', stkcode: '600023' });
  // With the three shares this makes four ticked instructions, though the block trade stands in
  // another list. Hence the (4) on the button.
  const block = place('600023', { bsflag: '1I', pricemode: '2', price: close });
  await row('600022').waitFor();
  await main.getByRole('button', { name: /通过.*\(4\)/ }).waitFor();
  // This takes the tick from 600021, which leaves two shares and the block trade for the question.
  await row('600021').locator('.check_box').click();
  await main.keyboard.press('F10');
  const question = main.getByRole('dialog', { name: '指令审批' });
  await question.getByText('3 条：股票 2 条、大宗交易 1 条').waitFor();
  await main.keyboard.press('Enter');
  await main.getByText('通过：成功 3 条').waitFor();
  // What has passed now waits for user 100009, the next in the workflow. 600021 was not ticked and
  // doesn't.
  expect([...shares, block].map((instr) => isWith(instr, 100009))).toEqual([true, false, true, true]);
  await until('the rest', async () => (await main.locator('.instr-manage [role=row]').count()) === 1);
  await tab('已通过').click();
  await row('600020').waitFor();
});

it('refuses with a reason, and what he lets be keeps its tick', async () => {
  // 600021 still waits from the test before, without a tick. The (1) on the button therefore
  // counts the new instruction alone.
  await tab('待审批').click();
  const instr = place('600030');
  await row('600030').waitFor();
  await main.getByRole('button', { name: /拒绝.*\(1\)/ }).click();
  await main.getByLabel('拒绝原因').fill('超出限额');
  await main.getByRole('dialog').getByRole('button', { name: '拒绝' }).click();
  await main.getByText('拒绝：成功 1 条').waitFor();
  expect(instr).toMatchObject({ order_counts: 0, remark: '超出限额' });
  await tab('已拒绝').click();
  await row('600030').waitFor();
});

it('reads that what he looks at is to be taken back, also where no price moves', async () => {
  await tab('待审批').click();
  const instr = place('600032');
  await row('600032').click({ position: { x: 90, y: 10 } });
  const detail = main.getByRole('region', { name: '指令详情' });
  // With every quote site dropped for 30 seconds no price can arrive, so a redraw caused by a
  // quote can't hide a missing update of the detail.
  for (const { NAME: site } of practice.quoteSites) practice.faults.add({ kind: 'drop', site, ms: 30_000 });
  await detail.getByText('（非最新）').waitFor();
  // nothing else has it drawn anew
  await main.waitForTimeout(1500);
  practice.exchange.askToCancel(instr, { uid: APPROVER, name: '沈知秋' });
  await detail.getByText('撤单：').waitFor({ timeout: 5000 });
  practice.faults.clear();
  // Taken away at the firm, so that it isn't counted on the buttons of the tests that follow.
  practice.exchange.cancelInstr(instr.instrsno, instr.stkid);
});

it('what waits for an account that was taken from him is neither shown nor answered', async () => {
  await tab('待审批').click();
  place('600031');
  await row('600031').waitFor();
  // The brackets are part of the pattern, so a count of 1 doesn't match (10) or (1000).
  const passes = (count: number) => main.getByRole('button', { name: new RegExp(`通过.*\\(${count}\\)`) });
  await passes(1).waitFor();
  const right = accountRight(APPROVER, APPROVED);
  // An empty text means that the firm has accepted the change.
  expect(right.take()).toBe('');
  await row('600031').waitFor({ state: 'detached' });
  await passes(0).waitFor();
  right.give();
  await row('600031').waitFor();
  // to him they are new, and ticked
  const { instrs } = practice.exchange;
  // When the right comes back, 600021 returns with a tick as well. Everything is cancelled, so
  // that the next tests start from a count of zero.
  for (const { instrsno, stkid } of instrs.values()) practice.exchange.cancelInstr(instrsno, stkid);
  await passes(0).waitFor();
});

it('who wants no question gets none while more keeps coming, and passes only what he can have read', async () => {
  await tab('待审批').click();
  const ask = (isAsked: boolean) =>
    main.evaluate(
      `import('@ob/renderer').then(({ host }) => host.prefs.savePart('pbtradepopup', ['instr_approv', 'noLongerRemind'], ${!isAsked}))`,
    );
  // The stored preference says the opposite of the argument: ask(false) saves true under
  // noLongerRemind.
  await ask(false);
  // Registered before anything can fail, so the question is back for later tests in any case.
  onTestFinished(() => ask(true) as Promise<void>);
  const known = place('600070');
  await row('600070').waitFor();
  // A row counts as read only after it has been there for a while. This pause is long enough for
  // that, as the late one shows below: it stays at the first press and passes after the same
  // pause.
  await main.waitForTimeout(600);
  // as fast as nobody reads
  const pressed = main.evaluate(async () => {
    // The watch runs inside the page and presses in the very frame in which it finds the row. A
    // key sent from the test would arrive later, and the row might count as read by then.
    const isThere = () => document.querySelector('.instr-manage')?.textContent?.includes('600071');
    while (!isThere()) await new Promise(requestAnimationFrame);
    document.body.dispatchEvent(new KeyboardEvent('keydown', { key: 'F10', bubbles: true }));
  });
  // Placed while the watch is already started and not yet awaited; awaiting it first would never
  // end, since it waits for this row.
  const late = place('600071');
  await pressed;
  await main.getByText('通过：成功 1 条').waitFor();
  // The one press has passed only the instruction that had been there for long enough.
  expect([known, late].map((instr) => isWith(instr, APPROVER))).toEqual([false, true]);
  await main.waitForTimeout(600);
  await main.keyboard.press('F10');
  await until('the late one', () => !isWith(late, APPROVER));
  // records tell as much as an answer that is lost
  for (const funcid of [PB_LBM.BATCH_INSTR_DISPATCH, PB_LBM.CMTL_INSTRANSFER])
    practice.faults.add({ kind: 'lose', funcid });
  // The answers to both functions are lost from here on, so success can only be learnt from the
  // records that the firm pushes.
  place('600074');
  await row('600074').waitFor();
  await main.waitForTimeout(600);
  // The earlier passes left messages with the same words, and the wait below would be content with
  // one of those.
  await closeMessages();
  await main.keyboard.press('F10');
  await main.getByText('通过：成功 1 条').waitFor({ timeout: 5000 });
  practice.faults.clear();
  // nor does he wait for a slow firm
  for (const funcid of [PB_LBM.BATCH_INSTR_DISPATCH, PB_LBM.CMTL_INSTRANSFER])
    practice.faults.add({ kind: 'late', funcid, ms: 8000 });
  // Answers now take 8 seconds, yet each instruction must have moved on within 4. The second is
  // pressed while the answer to the first is still held back, so neither may wait for it.
  for (const code of ['600072', '600073']) {
    const next = place(code);
    await row(code).waitFor();
    await main.waitForTimeout(600);
    await main.keyboard.press('F10');
    await until('the next one', () => !isWith(next, APPROVER), 4000);
  }
  expect(await main.getByRole('dialog').count()).toBe(0);
});

it('leaves what a colleague has taken while he was reading, and says who has it', async () => {
  await tab('待审批').click();
  // Kept to be restored at the end, since the firm is shared with the tests below.
  const [standard, ...others] = practice.workflows.of(APPROVED);
  const colleague = { uid: 100011, name: '温如玉' };
  // The middle step now has two approvers, so the colleague can take what the approver is still
  // reading.
  practice.changeWorkflow({ ...standard!, mode: '2', nodes: [[MANAGER], [APPROVER, colleague.uid], [DEALER]] });
  // who has it is known by the way that it goes
  const isKnown = `Promise.all([import('@ob/renderer'), import('@ob/trade')]).then(([{ WorkflowStore }, { WorkflowMode }]) =>
    WorkflowStore.allWorkflowData.some(({ projectid, sno, mode }) =>
      Number(projectid) === ${APPROVED} && Number(sno) === ${standard!.sno} && mode === WorkflowMode.disperse))`;
  // The page must know the new workflow before anything is placed, because the notice about the
  // colleague depends on it.
  await until('the new workflow', () => main.evaluate(isKnown));
  const question = main.getByRole('dialog', { name: '指令审批' });
  // The question and the notice are both dialogs. The colleague's name tells them apart.
  const notice = main.getByRole('dialog').filter({ hasText: '温如玉(100011)' });
  // The first round loses its only instruction and gets the notice for a single one. The second
  // loses two of three, so the notice has a list and 600063 still passes.
  for (const codes of [['600060'], ['600061', '600062', '600063']]) {
    const instrs = codes.map((code) => place(code));
    await main.getByRole('button', { name: new RegExp(`通过.*\\(${codes.length}\\)`) }).waitFor();
    await main.keyboard.press('F10');
    await question.waitFor();
    // Handed on while the question is open, so what it was opened with is out of date when Enter
    // is pressed.
    for (const instr of instrs.slice(0, 2)) practice.exchange.handOn(instr, 0, colleague);
    // each is pushed by itself
    for (const code of codes.slice(0, 2)) await row(code).waitFor({ state: 'detached' });
    await main.keyboard.press('Enter');
    if (codes.length === 1)
      await notice.getByText('该指令已由温如玉(100011)审批，您无法对该笔指令进行操作。').waitFor();
    else {
      await notice.getByText('以下指令已被其他审批员审批，您无法对其进行操作').waitFor();
      // its list is drawn a frame later
      await notice.getByText('600062', { exact: true }).first().waitFor();
      // The text fits all codes that begin with 60006 and may occur more than once, so the check
      // asks only that both taken ones are among them.
      expect(await notice.getByText('60006').allInnerTexts()).toEqual(expect.arrayContaining(['600061', '600062']));
      await main.getByText('通过：成功 1 条；未发送 2 条').waitFor();
    }
    await main.keyboard.press('Escape');
    // A notice that is still there would satisfy the next round's wait too early.
    await notice.waitFor({ state: 'detached' });
  }
  for (const way of [standard!, ...others]) practice.changeWorkflow(way);
});

it('fills in with whom a block trade was agreed on, where he gives it to the exchange', async () => {
  const way = { sno: 0, flowname: '审批', flowtype: '3', mode: '0', bsflags: '@', markets: '@', isExempt: true };
  // The approver is the last step of this way, so his pass sends the trade to the exchange instead
  // of to another user.
  practice.changeWorkflow({ ...way, projectid: 1005, nodes: [[MANAGER], [APPROVER]] });
  const { close } = practice.exchange.security({ market: '1', stkcode: '600100' });
  // whose shares these are, as the firm keeps what a terminal has sent
  const reduction_type = '0'.charCodeAt(0);
  const instr = place('600100', { projectid: 1005, bsflag: '1I', pricemode: '2', price: close, reduction_type });
  await tab('待审批').click();
  await main.getByRole('button', { name: /通过.*\(1\)/ }).click();
  await main.getByRole('dialog', { name: '指令审批' }).waitFor();
  await main.keyboard.press('Enter');
  const untold = main.getByRole('dialog', { name: '补充对方信息' });
  await untold.getByLabel('对方席号').fill('010001');
  await untold.getByLabel('约定编号').fill('826104');
  await main.keyboard.press('Enter');
  const agreement = main.getByRole('dialog', { name: '股份说明协议' });
  // The text of the agreement stands in a frame of its own. It must already hold what was typed a
  // moment ago.
  await agreement.frameLocator('iframe').getByText('对方席号010001，约定编号826104').waitFor();
  await agreement.getByRole('button', { name: '确定' }).click();
  // 300 is the whole default quantity of place, so nothing is left to order.
  await until('the declaration', () => instr.orderqty === 300);
  expect(instr).toMatchObject({ targetseat: '010001', contractno: '826104' });
});

it('sees on which bonds a loan stands, and a repo on several, before he answers', async () => {
  const way = { sno: 0, flowname: '审批', flowtype: '3', mode: '0', bsflags: '@', markets: '@', isExempt: true };
  practice.changeWorkflow({ ...way, projectid: 1002, nodes: [[MANAGER], [APPROVER]] });
  const impawn_list = [
    { stkid: '148301SZ', impawnqty: 900, stock_property: '00' },
    { stkid: '148302SZ', impawnqty: 600, stock_property: '00' },
  ];
  // Counted from today, so that the date and the seven days agree whenever the test runs.
  const days = { bb_days: 7, bb_matchdate: Number(shiftDay(dayOf(new Date()), 7)) };
  const contractterms = { trader_id: 'Z1002', trdrivaltrader: 'W001', ...days };
  // The terms go in twice, once as a nested object and once spread beside it.
  const more = { impawn_list, contractterms, ...contractterms, total_ticketprice: 150_000, entrust_prop: 'BLA' };
  const line = { projectid: 1002, market: '0', bsflag: 'DA', pricemode: '2', price: 0.0235, qty: 500, more };
  place('148401', line);
  await tab('待审批').click();
  await tab(/债券借贷/).click();
  await row('148401').click();
  await main.getByRole('region', { name: '指令详情' }).getByRole('button', { name: '质押库' }).click();
  const pledged = main.getByRole('dialog', { name: '质押库' });
  await pledged.getByText('148302').waitFor();
  await pledged.getByText('150,000.00').waitFor();
  // Closed before the repo is looked at, because its dialog has the same name.
  await main.keyboard.press('Escape');

  // The two parts add up to the terms below: 600 and 400 make the quantity of 1000, and 54,000 and
  // 36,000 make the amount of 90,000.
  const several = [
    { stkid: '175301SS', impawnqty: 600, impawnamt: 54_000, exchrate: 0.9 },
    { stkid: '175302SS', impawnqty: 400, impawnamt: 36_000, exchrate: 0.9 },
  ];
  const repoterms = {
    ...{ trader_id: 'T1002', agency_no: '0011', trdrivaltrader: 'W001', trdrivalcompany: '9001', contract_type: 48 },
    ...{ matchamt: 90_000, ...days },
  };
  const repo = { impawn_list: several, contractterms: repoterms, ...repoterms, entrust_prop: 'BPB' };
  place('888888', { projectid: 1002, bsflag: '0b', pricemode: '2', price: 0.02, qty: 1000, more: repo });
  await tab(/协议回购/).click();
  await row('888888').click();
  await main.getByRole('region', { name: '指令详情' }).getByRole('button', { name: '质押库' }).click();
  await pledged.getByText('175302').waitFor();
  await pledged.getByText('90,000.00').waitFor();
  await main.keyboard.press('Escape');
  // The loan and the repo stand in different lists, and one refusal with one reason covers both.
  await main.getByRole('button', { name: /拒绝.*\(2\)/ }).click();
  await main.getByLabel('拒绝原因').fill('质押不足');
  await main.getByRole('dialog').getByRole('button', { name: '拒绝' }).click();
  await main.getByText('拒绝：成功 2 条').waitFor();
  // Back to the list of shares, which the next tests look at. The pattern keeps the tab for share
  // options from matching.
  await tab(/^股票(?!期权)/).click();
});

it('one trade in three terminals: sent, passed on to whom the approver chose, and ordered in parts', async () => {
  // Both start at the same time, but the results keep the order of the accounts, so the first page
  // is the manager's.
  const others = await Promise.all([MANAGER, DEALER].map((account) => open(account)));
  const [manager, dealer] = others.map(({ page }) => page) as [Page, Page];
  await dealer.getByRole('tab', { name: '指令管理' }).first().click();
  const users = main.getByRole('region', { name: '分发设置' }).getByRole('radiogroup', { name: /^1021 默认/ });
  // Without this choice the instruction would go to 100009, as in the first test. The check after
  // the pass makes sure that it doesn't.
  await users.getByRole('radio', { name: /程万里/ }).check();

  // the manager sends it from his form
  const accounts = manager.locator('.accounts-panel .GridRow');
  await manager.getByPlaceholder('搜索账户').fill('1021');
  // The search must have narrowed the list to one row, or the tick box below would match several.
  await until('his account', async () => (await accounts.count()) === 1);
  await accounts.locator('.check_box').click();
  await manager.getByLabel('证券代码').fill('600040');
  const price = manager.getByLabel('委托价格');
  // An empty field reads as 0, so this waits until a price has been filled in.
  await until('a price', async () => Number(await price.inputValue()) > 0);
  // Five per cent below the price and rounded to two decimals: 10.00 becomes 9.5.
  const limit = Number((Number(await price.inputValue()) * 0.95).toFixed(2));
  await price.fill(String(limit));
  await manager.getByLabel('委托数量').fill('300');
  await manager.getByLabel('委托数量').press('Enter');
  await manager.getByRole('dialog', { name: '分发提醒' }).getByText('许观澜(100010)').waitFor();
  await manager.keyboard.press('Enter');
  const sends = manager.getByRole('dialog', { name: '下单确认' }).getByRole('button', { name: '确定' });
  await until('the trial', () => sends.isEnabled());
  await sends.click();
  // It is found by its code alone, so no other test may place 600040.
  const instr = await until('the instruction', () =>
    [...practice.exchange.instrs.values()].find(({ stkcode }) => stkcode === '600040'),
  );

  /** How long it takes until somebody sees what another one has done. */
  const waits: number[] = [];
  // The clock starts with the call, so this has to follow directly on what the other user did. The
  // time measured includes the pauses between two looks.
  const sees = async (what: string, look: () => Promise<boolean>) => {
    const begin = Date.now();
    await until(what, look, 5000);
    waits.push(Date.now() - begin);
  };
  const ofManager = manager.locator('.list-tab:visible [role=row]', { hasText: '600040' });
  const ofDealer = dealer.locator('.instr-manage [role=row]', { hasText: '600040' });
  // Gives back a function, so that the text is read anew at each look.
  const says = (text: RegExp) => async () => text.test(await ofManager.first().innerText());
  await sees('the approver has it', async () => (await row('600040').count()) === 1);
  await sees('the manager sees where it is', says(/未审批/));
  await row('600040').click();
  await main.getByRole('region', { name: '指令详情' }).getByRole('button', { name: '通过' }).click();
  await main.keyboard.press('Enter');
  await until('the one who was chosen', () => isWith(instr, DEALER) && !isWith(instr, 100009));
  await sees('the dealer has it', async () => (await ofDealer.count()) === 1);
  await sees('the manager sees that it has passed', says(/未执行/));

  // The manager's list now shows orders instead of instructions, so its rows with this code count
  // the parts that were sent.
  await manager.getByRole('radiogroup', { name: '今日记录' }).getByText('委托', { exact: true }).click();
  await ofDealer.click();
  const form = dealer.getByRole('region', { name: '指令执行' });
  // Two cents below the manager's limit, which a purchase may be; a limit of 9.5 gives 9.48.
  // Rounding removes what the subtraction leaves behind the second decimal.
  const own = Number((limit - 0.02).toFixed(2));
  for (const [at, part] of ['100', '200'].entries()) {
    await form.getByLabel('执行价格').fill(String(own));
    await form.getByLabel('执行数量').fill(part);
    // what follows another press within a second is the same one
    await dealer.waitForTimeout(1000);
    await form.getByRole('button', { name: '证券买入' }).click();
    // The firm must have the order first: one after the first part, two after the second.
    await until('the order', () => instr.order_counts === at + 1);
    await sees('the manager sees the part', async () => (await ofManager.count()) === at + 1);
  }
  // The firm keeps the orders of all tests, so only those that belong to this instruction are
  // compared.
  const orders = [...practice.exchange.orders.values()].filter(({ instrkid }) => instrkid === instr.kid);
  expect(orders.map(({ orderqty, orderprice }) => [orderqty, orderprice])).toEqual([
    [100, own],
    [200, own],
  ]);
  await tab('已通过').click();
  await row('600040').waitFor();
  await tab('待审批').click();
  console.info(`each sees what another one has done within ${Math.max(...waits)} ms`);
  expect(Math.max(...waits)).toBeLessThan(1000);
}, 150_000);

it('passes a thousand in one go, with an outcome for each, while the page stays of use', async () => {
  const line = { projectid: APPROVED, market: '1', stkcode: '600050', bsflag: '0B', qty: 100, amount: 0, more: {} };
  // Each is placed by a call of its own, so the page gets a thousand separate instructions.
  for (let i = 0; i < 1000; i++) {
    practice.exchange.place([{ ...line, pricemode: '1', price: 0 }], { uid: MANAGER, name: '周明远' });
  }
  await main.getByRole('button', { name: /通过.*\(1000\)/ }).waitFor();
  await main.keyboard.press('F10');
  await main.getByRole('dialog', { name: '指令审批' }).getByText('1000 条').first().waitFor();
  // Measures inside the page how long it stands still: the longest time between two animation
  // frames. The result is kept on the window, where a later call can read it.
  await main.evaluate(() => {
    const state = { longest: 0, last: performance.now() };
    Object.assign(window, { state });
    const frame = (now: number) => {
      state.longest = Math.max(state.longest, now - state.last);
      state.last = now;
      requestAnimationFrame(frame);
    };
    requestAnimationFrame(frame);
  });
  const begin = Date.now();
  await main.keyboard.press('Enter');
  await main.getByText('通过：成功 1000 条').waitFor();
  // Read only after the message for all thousand, so the whole run is covered.
  const longest = await main.evaluate(() => (window as unknown as { state: { longest: number } }).state.longest);
  console.info(`1000 passed in ${Date.now() - begin} ms, the longest frame took ${Math.round(longest)} ms`);
  expect(longest).toBeLessThan(2000);
  await until('none left', async () => (await row('600050').count()) === 0);
});

it('what he had passed when he left, and nobody has answered, doesn’t go out again unasked after the next login', async () => {
  const instr = place('600080');
  await row('600080').waitFor();
  // The firm gives no answer from here on, so the pass stays open while he logs out.
  practice.faults.add({ kind: 'stall' });
  await main.keyboard.press('F10');
  await main.getByRole('dialog', { name: '指令审批' }).waitFor();
  await main.keyboard.press('Enter');
  await main.getByText('通过：正在等待').waitFor();
  await main.getByLabel('退出登录').click();
  await main.getByText('1笔指令已发出，尚无应答，退出后仍可能成交。确定要退出当前用户').waitFor();
  await main.keyboard.press('Enter');
  // The same terminal is used again, since it is the one that has to remember what was sent.
  await logIn(login.terminal, APPROVER);
  await main.getByText('1条指令在上次登录时已发送处理，尚未见结果').last().waitFor();
  await main.getByRole('tab', { name: '指令管理' }).first().click();
  await row('600080').waitFor();
  await main.keyboard.press('F10');
  await main.getByText('其中 1 条已发送而尚未见结果').waitFor();
  // The key has only opened the question, and nobody confirms it here. The instruction must
  // therefore still wait for him.
  expect(isWith(instr, APPROVER)).toBe(true);
});
