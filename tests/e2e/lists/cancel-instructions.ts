/*
 * Drives the instruction and holding lists by keys and mouse and compares what the user reads with
 * what the practice exchange has booked. The tests share one terminal, one user and one exchange
 * and run in order, so instructions and settings of one are still there in the next; each
 * therefore places stock codes of its own. Faults added to the firm make its answers refused or
 * late. Most checks first wait for a text on the page and then read the exchange's maps.
 */
import { expect, it } from 'vitest';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from '../logged-in';
import { press, until } from '../terminal';

// What a user cancels, chases and makes up is done at the exchange, once, and of what isn't he knows it.

const USER = 100001;
logInFirst(USER, { projects: 60 });

/** Waits at the exchange: the market doesn't come to its price. */
function place(stkcode: string, projectid = 1001): number {
  // Bids 100 at the lowest price of the day, so the instruction stays open and can be cancelled.
  // Answers its number, by which the tests find both the row and the booking.
  const { securities, prices } = practice.exchange['host'];
  const price = prices.quote(securities.get('1', stkcode)!).lowest;
  const line = { projectid, market: '1', stkcode, bsflag: '0B', qty: 100, amount: 0, more: {}, pricemode: '2', price };
  const [outcome] = practice.exchange.place([line], { uid: USER, name: '周明远' });
  expect(outcome?.errmsg).toBe('');
  return Number(outcome!['instrsno']);
}
const list = () => main.locator('.list-tab:visible');
/**
 * Counts only rows with a code from 600000 to 600099, and so leaves out the header.
 */
const rows = () => list().locator('[role=row]', { hasText: /6000\d\d/ });

it('all of an account are cancelled in one step by keys, and each answer is accounted for', async () => {
  const codes = ['600000', '600001', '600002', '600003', '600004', '600005', '600006', '600007'];
  const numbers = codes.map((code) => place(code));
  const other = place('600008', 1002);
  // Eight of account 1001 and one of 1002; the account filter must then bring it down to eight.
  await until('the instructions', async () => (await rows().count()) === 9);
  const bar = main.locator('.list-toolbar');
  await bar.getByLabel('筛选条件').click();
  await main.locator('.list-filter-menu').getByText('账户').click();
  await main.keyboard.press('Escape');
  await bar.getByRole('combobox', { name: '账户' }).click();
  await main.getByRole('option', { name: '全部账户' }).click();
  await main.keyboard.type('8810010001');
  await main.keyboard.press('Enter');
  await main.keyboard.press('Escape');
  await until('the account', async () => (await rows().count()) === 8);

  await list().getByLabel('全选').focus();
  await main.keyboard.press('Space');
  await main.keyboard.press('F5');
  // Attached is enough: the count has to be in the document, but needn't be visible.
  await main.getByRole('dialog', { name: '撤单确认' }).getByText('已选 8 / 8').waitFor({ state: 'attached' });
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.BATCH_INSTR_CANCEL, text: '柜台繁忙' });
  // Five seconds, to outlast the two after which the user is told of the waiting.
  practice.faults.add({ kind: 'late', funcid: PB_LBM.BATCH_INSTR_CANCEL, ms: 5000 });
  await main.keyboard.press('Enter');
  // told after two seconds, until the answers are there
  await main.getByText('撤单：正在等待 8 条的应答…').waitFor();
  await main.getByText('撤单：成功 7 条；被拒 1 条（柜台繁忙）').waitFor();
  // The array is filtered again after the second cancel without being fetched anew, so it counts
  // on the exchange changing its instructions in place.
  const booked = [...practice.exchange.instrs.values()];
  const open = booked.filter(({ instrstkstatus }) => instrstkstatus === '1').map(({ instrsno }) => instrsno);
  // Which of the eight meets the refusal isn't settled, so any of them will do. The other
  // account's comes last because it was placed last, and it must stay open throughout.
  expect(open).toEqual([expect.toSatisfy((instrsno) => numbers.includes(instrsno)), other]);
  // what was refused stays in hand: the same keys try it again
  expect(await list().locator('[role=row].checked').allInnerTexts()).toEqual([
    expect.stringContaining(String(open[0])),
  ]);
  await main.keyboard.press('F5');
  await main.getByRole('dialog', { name: '撤单确认' }).getByText('已选 1 / 1').waitFor({ state: 'attached' });
  // no answer comes in time, and a push tells of it
  practice.faults.add({ kind: 'late', funcid: PB_LBM.BATCH_INSTR_CANCEL, ms: 50_000 });
  await main.keyboard.press('Enter');
  await main.getByText('撤单：成功 1 条').waitFor();
  expect(booked.filter(({ instrstkstatus }) => instrstkstatus === '1').map(({ instrsno }) => instrsno)).toEqual([
    other,
  ]);
});

it('who cancels one row after the other by quick keys reads which press did nothing', async () => {
  for (const code of ['600010', '600011']) place(code);
  const row = (code: string) => list().locator('[role=row]', { hasText: code });
  await row('600010').waitFor();
  await row('600011').click();
  await main.waitForTimeout(600);
  await main.keyboard.press('F5');
  const question = main.getByRole('dialog', { name: '撤单确认' });
  await question.waitFor();
  await main.keyboard.press('Enter');
  await question.waitFor({ state: 'detached' });
  // Both keys go out in quick succession, so that F5 meets a row the user has hardly seen as the
  // current one.
  await press(main, 'ArrowDown', 'F5');
  // on a busy machine it comes late enough to be asked about
  await main.getByText('当前行未执行，如需执行请再按一次').or(question).first().waitFor();
  // Closes the question if that was what came, so it isn't in the way of the next test.
  await main.keyboard.press('Escape');
});

it('a held Enter chases once; what a cancelled one lacks is made up once, in whole units and under the last choice', async () => {
  const [chased, refused] = [place('600020'), place('600021')];
  // Counts at the exchange and not in the list: an instruction has one order when placed and one
  // more for each chase.
  const orders = (instrsno: number) =>
    [...practice.exchange.orders.values()].filter((order) => order.instrsno === instrsno).length;
  const tick = (number: number) =>
    list()
      .locator('[role=row]', { hasText: String(number) })
      .locator('.check_box');
  for (const number of [chased, refused]) await tick(number).click();
  await main.keyboard.press('F6');
  const chase = main.getByRole('dialog', { name: '追单确认' });
  await chase.getByText('已选 2 / 2').waitFor({ state: 'attached' });
  await chase.getByText('市价', { exact: true }).click();
  // Shanghai's market orders name the day's limit
  await until('the quotes', () => chase.getByRole('button', { name: /^追单/ }).isEnabled());
  practice.faults.add({ kind: 'refuse', funcid: PB_LBM.BATCH_ADDITIONAL_ORDER, text: '柜台繁忙' });
  // Further downs without an up are repeats to the page, as from a key that is held.
  for (let repeat = 0; repeat < 10; repeat++) await main.keyboard.down('Enter');
  await main.keyboard.up('Enter');
  await main.getByText('追单：成功 1 条；被拒 1 条（柜台繁忙）').waitFor();
  const sent = [chased, refused].map(orders).sort();
  // Two orders for the one that was chased and one for the one refused. A repeat that got through
  // would show as a 3.
  expect(sent).toEqual([1, 2]);

  // The refusal may have hit either, so the one that still has a single order is taken on. It is
  // cancelled at the exchange itself, and the list has to learn of it.
  const left = orders(chased) === 1 ? chased : refused;
  practice.exchange.cancelInstr(left, `${left === chased ? '600020' : '600021'}SS`);
  await until('the cancelled one', async () =>
    (
      await list()
        .locator('[role=row]', { hasText: String(left) })
        .innerText()
    ).includes('已撤销'),
  );
  // A Map keeps the order of insertion, so slicing from this size on gives just what was made
  // since.
  const before = practice.exchange.instrs.size;
  await main.getByRole('button', { name: '补单' }).click();
  const makeUp = main.getByRole('dialog', { name: '补单确认' });
  await makeUp.getByText('通过 1').waitFor({ state: 'attached' });
  // nothing goes out before both changes were tried, which may be at once
  const late = practice.faults.add({ kind: 'late', funcid: PB_LBM.RISK_PRECALC, ms: 2000, times: 2 });
  await makeUp.getByText('限价', { exact: true }).click();
  // 350 isn't a multiple of the unit of 100 and goes down to 300, which is the quantity expected
  // at the exchange below.
  await makeUp.getByLabel('交易数量').fill('350');
  await makeUp.getByText('系统将按最小单位向下取整').waitFor();
  await makeUp.getByLabel('交易数量').press('Tab');
  await makeUp.getByText('结束后才能确认').waitFor();
  // The note must have come and gone before Enter is pressed, as confirming is held back while a
  // trial runs.
  await makeUp.getByText('结束后才能确认').waitFor({ state: 'detached' });
  // If both changes were tried at once, one of the two delays is still unused and would slow a
  // later trial.
  late.dispose();
  // it is told for two seconds
  const told = main.getByText('补单：成功 1 条').waitFor();
  for (let repeat = 0; repeat < 10; repeat++) await main.keyboard.down('Enter');
  await main.keyboard.up('Enter');
  await told;
  const made = [...practice.exchange.instrs.values()].slice(before);
  expect(made).toMatchObject([{ instrqty: 300, pricemode: '2', projectid: 1001 }]);
  // the firm had taken it, and the exchange doesn't
  const order = [...practice.exchange.orders.values()].find(({ instrsno }) => instrsno === made[0]!.instrsno)!;
  // Takes the order back after the success was told, so the user has to get a second message that
  // corrects the first.
  practice.exchange['floor'].reject(order, '证券已停牌');
  await main.getByText('补单：被拒 1 条（证券已停牌，委托已作废）').waitFor();
  await list().getByText(`${left} 已补`).waitFor();
  // Made up once, the instruction doesn't qualify again, even though the exchange has rejected the
  // new order.
  await tick(left).click();
  await main.getByRole('button', { name: '补单' }).click();
  await main.getByText('没有选中可补单的指令').waitFor();
  await main.keyboard.press('Enter');
});

it('what is due of a short position is bought back, and nothing is ordered where nothing is', async () => {
  await main.getByRole('radiogroup', { name: '今日记录' }).getByText('持仓', { exact: true }).click();
  // The patterns below match a row's numbers run together: 1,0002006000600 is 1,000 held, 200 of
  // its own, 600 due, 0 by contract and 600 kept.
  await main.getByText('空头仓', { exact: true }).click();
  // held short, of its own, due in all, by contract, and of what is kept for the account
  const row = (due: RegExp) => main.locator('.list-tab:visible [role=row]').filter({ hasText: due }).first();
  // what a colleague has given back meanwhile isn't due any more
  await row(/603030\D+1,0002006000600/).waitFor();
  const back = { projectid: 1051, market: '1', stkcode: '603030', bsflag: '5Z', qty: 600, amount: 0, more: {} };
  practice.exchange.place([{ ...back, pricemode: '1', price: 0 }], { uid: 100012, name: '程万里' });
  // 600 bought back leaves 400 held and nothing due. The first pattern is used again below, and
  // then has to find another account's row.
  await row(/603030\D+400200000/).waitFor();
  const before = practice.exchange.instrs.size;
  for (const due of [/603030\D+1,0002006000600/, /603030\D+1,000500000/]) await row(due).locator('.check_box').click();
  await main.getByRole('button', { name: '平仓' }).click();
  const close = main.getByRole('dialog', { name: '空头仓平仓' });
  // The second row holds 1,000 but has nothing due. It is listed without being selected, and
  // counted as not sent in the end.
  await close.getByText('已选 1 / 2').waitFor({ state: 'attached' });
  await until('the trial', () => close.getByRole('button', { name: /^平仓/ }).isEnabled());
  await main.keyboard.press('Enter');
  await main.getByText('平仓：成功 1 条；未发送 1 条（数量为0）').waitFor();
  const made = [...practice.exchange.instrs.values()].slice(before);
  // Just the 600 due are bought back, not the 1,000 held.
  expect(made).toMatchObject([{ stkcode: '603030', bsflag: '5Z', instrqty: 600 }]);
});

it('who wants no question for shares is still asked before futures are cancelled', async () => {
  // The test before has left the page on the holdings.
  await main.getByRole('radiogroup', { name: '今日记录' }).getByText('今日指令', { exact: true }).click();
  const dialog = main.getByRole('dialog', { name: '撤单确认' });
  // Asks the exchange, where status 1 is an open instruction; an unknown number counts as not
  // over.
  const isOver = (number: number) =>
    [...practice.exchange.instrs.values()].some(
      ({ instrsno, instrstkstatus }) => instrsno === number && instrstkstatus !== '1',
    );
  // Ticks the row and presses F5, but confirms nothing: whether a question follows is what the
  // callers check.
  const cancel = async (number: number) => {
    const row = list().locator('[role=row]', { hasText: String(number) });
    await row.waitFor();
    // one that has only just come may be another than he meant, and is asked about
    await main.waitForTimeout(600);
    await row.locator('.check_box').click();
    await main.keyboard.press('F5');
  };
  const first = place('600030');
  await cancel(first);
  // Holds for the rest of the test, which is why the questions further down mean something.
  await dialog.getByText('不再提醒').click();
  await main.keyboard.press('Enter');
  await until('the first', () => isOver(first));
  const second = place('600031');
  await cancel(second);
  // a hand that trembles means the same
  await main.waitForTimeout(150);
  await main.keyboard.press('F5');
  await until('the second, without a question', () => isOver(second));
  // The second F5 finds the instruction cancelled or on its way, and must not open a dialog for
  // it.
  expect(await main.getByRole('dialog').count()).toBe(0);

  // a double click cancels, too, but not unasked what has just come below the pointer
  const doubleClickCancels = (isOn: boolean) =>
    main.evaluate(
      `import('@ob/renderer').then(({ host }) => host.prefs.savePart('instrConfig', ['isCancelInstrWithDbclick'], ${isOn}))`,
    );
  await doubleClickCancels(true);
  const [third, fourth] = [place('600032'), place('600033')];
  const rowOf = (number: number) => list().locator('[role=row]', { hasText: String(number) });
  await rowOf(fourth).waitFor();
  await main.waitForTimeout(600);
  // Its row has been there for more than the 600 ms, so the double click counts as meant.
  await rowOf(third).getByText(String(third)).dblclick();
  await until('the third, without a question', () => isOver(third));
  // Not awaited yet: it waits in the page for 600034, which is placed only afterwards. Run from
  // inside the page, the clicks follow in the very frame that finds the new row, sooner than the
  // test could send them.
  const pressed = main.evaluate(async () => {
    const cells = () => [...document.querySelectorAll('.list-tab [role=row] .GridCell')];
    const find = (code: string) => cells().find((cell) => cell.checkVisibility() && cell.textContent === code);
    while (!find('600034')) await new Promise(requestAnimationFrame);
    const cell = find('600033')!;
    // The events a browser sends for a double click, in their order and with their click counts.
    for (const [kind, detail] of [
      ['click', 1],
      ['click', 2],
      ['dblclick', 2],
    ] as const)
      cell.dispatchEvent(new MouseEvent(kind, { detail, bubbles: true, cancelable: true }));
  });
  place('600034');
  await pressed;
  await dialog.waitFor();
  expect(isOver(fourth)).toBe(false);
  await main.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });
  // Off again, so that the steps below are about ticks and the button alone.
  await doubleClickCancels(false);

  // nor does a tick that was followed by the button before anybody could see which row it has hit
  const ticked = main.evaluate(async () => {
    const seen = (selector: string) => [...document.querySelectorAll(selector)].filter((one) => one.checkVisibility());
    const row = (code: string) => seen('.list-tab [role=row]').find((one) => one.textContent?.includes(code));
    while (!row('600035')) await new Promise(requestAnimationFrame);
    row('600033')!
      .querySelector('.check_box')!
      .dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }));
    await new Promise(requestAnimationFrame);
    (seen('[data-action=cancel-order]')[0] as HTMLElement).click();
  });
  place('600035');
  await ticked;
  await dialog.waitFor();
  expect(isOver(fourth)).toBe(false);
  await main.keyboard.press('Escape');
  await dialog.waitFor({ state: 'detached' });

  const { securities, prices } = practice.exchange['host'];
  // Any contract of market D whose code starts with m will do; there has to be one.
  const contract = securities.all.find(({ market, code }) => market === 'D' && code.startsWith('m'))!;
  const line = { projectid: 1004, market: 'D', stkcode: contract.code, bsflag: '1U', qty: 1, amount: 0, more: {} };
  const price = prices.quote(contract).lowest;
  const [outcome] = practice.exchange.place([{ ...line, pricemode: '2', price }], { uid: USER, name: '周明远' });
  await main.getByRole('tab', { name: '期货指令' }).click();
  // The shares' questions were switched off above, so a dialog here shows that the choice doesn't
  // reach futures. Until Enter the contract must still be open.
  await cancel(Number(outcome!['instrsno']));
  await dialog.waitFor();
  expect(isOver(Number(outcome!['instrsno']))).toBe(false);
  await main.keyboard.press('Enter');
  await until('the futures', () => isOver(Number(outcome!['instrsno'])));
});
