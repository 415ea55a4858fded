/*
 * Works the T0 trading page of a running terminal by keys and clicks, and holds what the screen
 * says against the books of a practice exchange that the tests can reach directly. `begin` chooses
 * the account, and the tests then share that one terminal. Before a test the holding is put back
 * and the number of earlier orders is kept in `before`, so that `placed` tells what this test
 * alone has ordered. Slow or silent answers come from `practice.faults`, which is emptied before
 * the next test. The order of the tests matters: one logs in anew, and a later one moves the
 * purchase from F1 to F9 and restarts.
 */
import { mkdtempSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { BOUNCE, formatDate, match_type_const, order_status_const, PB_LBM, READING } from '@ob/trade';
import { beforeEach, expect, it, vi } from 'vitest';
import { accountRight } from '../account-right';
import { logInFirst, main, practice } from '../logged-in';
import { chooseFolder, logIn, press, until } from '../terminal';

// A day trader's hands stay on the keys, and the exchange's books have what they meant: each Enter one order or none.

const running = logInFirst(100008, { projects: 60, quotesEvery: 100, prepare: begin });
/**
 * `orders` and `placed` see this security alone. Orders in others, such as 600041 or 000007, have
 * to be looked up in the exchange's maps.
 */
const STOCK = '600207';

/**
 * Goes to the login as `prepare`. It leaves the T0 page in front with an account chosen and no
 * dialog open, which the tests take for granted.
 */
async function begin(): Promise<void> {
  await main.getByRole('tab', { name: 'T0交易' }).click();
  await desk().getByText('未选择账户').waitFor();
  const code = side('买入').getByLabel('证券代码');
  // The page puts the focus here by itself. Without the wait, that could still happen while the
  // dialog is already being filled.
  await until('the code to have the focus', () => code.evaluate((box) => box === document.activeElement));
  await main.keyboard.press('F10');
  await dialog().getByLabel('交易账户').fill('普通一号');
  await main.keyboard.press('Enter');
  // The desk shows the account while the dialog is still open, but the choice holds only once it
  // is confirmed: a test below leaves by Escape and finds the former account again.
  await desk().getByText('普通一号').waitFor();
  await dialog().getByRole('button', { name: '确定' }).click();
  await dialog().waitFor({ state: 'detached' });
}

const dialog = () => main.locator('dialog[open]');
const desk = () => main.locator('.fast-desk:visible');
const side = (name: '买入' | '卖出') => desk().getByRole('region', { name, exact: true });
const priceOf = (name: '买入' | '卖出') => side(name).getByLabel('委托价格');
/**
 * A map keeps the order of insertion, so `at(-1)` is the latest order. These are the exchange's
 * own objects: a test may hold on to one and see its `cancelqty` change.
 */
const orders = () => [...practice.exchange.orders.values()].filter(({ stkcode }) => stkcode === STOCK);
const open = () => main.locator('.open-orders .GridRow');
/**
 * Set anew before a test begins. With 7 orders already there it is 7, and `placed` starts at the
 * eighth. Some tests have a local `before` of their own, which `placed` doesn't see.
 */
let before = 0;
/** What was ordered in this test: side and quantity. */
const placed = () =>
  orders()
    .slice(before)
    .map(({ bsflag, orderqty }) => [bsflag, orderqty]);

/** What the account had of it: each test sells that, and the market may take it. */
let full: object | undefined;
/**
 * Sales of one test would otherwise leave the next one with less or nothing to sell, and those
 * that sell the whole holding need one.
 */
function holdAgain(): void {
  const { exchange } = practice;
  const account = exchange.accounts.get(1001)!;
  const holding = [...account.holdings.values()].find(({ stkcode, schemeid }) => stkcode === STOCK && !schemeid)!;
  // The copy is made at the first call only, before anything is sold here. Later calls write it
  // back into the same object, so the account's map needs no change.
  full ??= { ...holding };
  Object.assign(holding, full);
  // Bracket access lets TypeScript accept a private member too. Changing the object alone would
  // leave the terminal with the old figures: the change has to be reported and published.
  exchange['changedHolding']({ account, holding });
  exchange.publish();
}

// Faults go first, so that none of the last test's holds up what follows. The code is typed on the
// purchase side and the price awaited on the sale side, as one code serves both.
beforeEach(async () => {
  practice.faults.clear();
  holdAgain();
  before = orders().length;
  await side('买入').getByLabel('证券代码').fill(STOCK);
  await until('a price', async () => Number(await priceOf('卖出').inputValue()) > 0);
});

/**
 * Keys go to whatever has the focus. A step or an Enter that follows F1 or F2 too soon would land
 * in the box that had it before.
 */
const priceToHaveFocus = (name: '买入' | '卖出') =>
  until('the price to have the focus', () => priceOf(name).evaluate((box) => box === document.activeElement));

/** The sale's price is one that nobody takes yet. */
async function askTooMuch(): Promise<void> {
  await main.keyboard.press('F2');
  await priceToHaveFocus('卖出');
  // A press of + raises the price by one step. Thirty of them keep the order open until a test
  // cancels it.
  for (let steps = 0; steps < 30; steps++) await main.keyboard.press('+');
  // the last order's, so soon after that, would be taken for the same press
  const last = orders().at(-1)?.orderprice;
  // Without an earlier order `last` is undefined and equals no number, so no step is added.
  if (Number(await priceOf('卖出').inputValue()) === last) await main.keyboard.press('+');
}

/** With all fingers on Enter. */
async function sellDear(): Promise<void> {
  await askTooMuch();
  // Playwright marks each further `down` without an `up` as a repeat, like a key that is held.
  // With the separate press afterwards that makes six keydowns, which may give one order only.
  for (let held = 0; held < 5; held++) await main.keyboard.down('Enter');
  await main.keyboard.up('Enter');
  await main.keyboard.press('Enter');
  await until('the order in the list', async () => (await open().count()) === 1);
}

/** Until then the form takes no other order, and says so. */
const untilAnswered = () =>
  until('the answer to the last order', async () => !(await desk().getByText('下单处理中').count()));

/**
 * Needs exactly one open order, and that one must be the latest in `STOCK`. The books are asked
 * first and the screen after them, since the list may learn of the cancel later.
 */
async function cancelAll(): Promise<void> {
  await until('the order in the list', async () => (await open().count()) === 1);
  await main.keyboard.press('F4');
  await until('the end of the order', () => orders().at(-1)!.cancelqty > 0);
  await until('an empty list', async () => !(await open().count()));
}

/** An order that follows a cancel has the market's price: nobody takes it before its test has seen and cancelled it. */
const stopMarket = () => vi.spyOn(practice.exchange['floor'], 'match').mockReturnValue();

it('a key that is pressed where keys are chosen cancels nothing', async () => {
  await sellDear();
  await main.keyboard.press('F10');
  await dialog().getByRole('tab', { name: '快捷键' }).click();
  await dialog().getByLabel('全撤', { exact: true }).focus();
  // On the desk F4 cancels all and F10 opens the settings. In a box that takes a key as its value
  // neither may act, so the order keeps a `cancelqty` of 0 and the one dialog stays.
  await press(main, 'F4', 'F10');
  await main.getByText('设置未关闭，按键未执行').first().waitFor();
  expect([orders().at(-1)!.cancelqty, await dialog().count()]).toEqual([0, 1]);
  // Leaves without confirming, so F4 is still the key that `cancelAll` needs.
  await main.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
  await cancelAll();
});

it('a price that is typed after a step is another one', async () => {
  await main.keyboard.press('F2');
  await priceToHaveFocus('卖出');
  await main.waitForTimeout(50);
  // The first digit after a step replaces the whole price. Were it appended, the box would hold
  // the stepped price with a 5 behind it.
  await press(main, '+', '5');
  expect(await priceOf('卖出').inputValue()).toBe('5');
});

it('an Enter that bounces where it has closed a dialog orders nothing', async () => {
  await main.keyboard.press('F2');
  await priceToHaveFocus('卖出');
  await main.keyboard.press('F10');
  await dialog().waitFor();
  // faster than `main` presses
  await main.evaluate(async () => {
    const key = { key: 'Enter', code: 'Enter', keyCode: 13, bubbles: true, cancelable: true };
    const begin = performance.now();
    // The first Enter goes to the dialog and closes it. The second finds no dialog and goes to the
    // element with the focus, where it could order. The 500 ms after it leave time for a wrong
    // order to reach the books.
    for (const ms of [50, 500]) {
      // `timeStamp` is read-only, so a property of the event's own covers it. The two keys are 50
      // ms apart by their stamps, however late the page hears the second.
      const press = new KeyboardEvent('keydown', key);
      // a busy machine hears a key late, and knows when it was pressed
      Object.defineProperty(press, 'timeStamp', { value: ms === 50 ? begin : begin + 50 });
      (document.querySelector('dialog[open]') ?? document.activeElement)!.dispatchEvent(press);
      await new Promise((resolve) => setTimeout(resolve, ms));
    }
  });
  expect([await dialog().count(), placed()]).toEqual([0, []]);
});

/**
 * This flips the switch whatever its state. A test that calls it has to call it once more at its
 * end, or the following tests would start with the setting on.
 */
const takeAllIn = async () => {
  await main.keyboard.press('F10');
  await dialog().getByRole('tab', { name: '全仓' }).click();
  await dialog().getByRole('switch', { name: '全仓下单' }).click();
  await dialog().getByRole('button', { name: '确定' }).click();
  await dialog().waitFor({ state: 'detached' });
};

it('Enter orders all that there is where its box has just been ticked', async () => {
  await takeAllIn();
  await askTooMuch();
  await side('卖出').getByText('全仓', { exact: true }).click();
  // The exchange has the order at once, but news of orders and instructions reaches the terminal a
  // second late. F4 therefore has to work for an order that isn't in the list.
  for (const topic of ['order', 'instr']) practice.faults.add({ kind: 'late', topic, ms: 1000 });
  await main.keyboard.press('Enter');
  await until('the sale', () => placed().length);
  expect(placed().map(([bsflag]) => bsflag)).toEqual(['0S']);
  // no list has it yet
  await main.keyboard.press('F4');
  await until('the end of the order', () => orders().at(-1)!.cancelqty > 0);
  await until('an empty list', async () => !(await open().count()));
  await takeAllIn();
});

/** He is asked about it, and the first one alone arrives. */
async function refuseSecondSale(): Promise<void> {
  // Expects a stalled firm and a second try that has just been made. Escape declines that one, and
  // clearing the faults then lets the first one through to the exchange.
  await dialog().getByText('可能重复，请先核对').waitFor();
  await main.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
  practice.faults.clear();
  await until('the sale', () => placed().length);
  await cancelAll();
  // Counted after the cancel, so that a second order which came a little later would be seen as
  // well.
  expect(placed()).toHaveLength(1);
}

it('all that there is goes out once more only for who means it, while nobody knows what became of the first try', async () => {
  await takeAllIn();
  // The stall has no duration: it lasts until `refuseSecondSale` clears the faults, so both tries
  // fall into it.
  practice.faults.add({ kind: 'stall' });
  const sellAll = async () => {
    await askTooMuch();
    const all = side('卖出').getByRole('checkbox', { name: '全仓', exact: true });
    // The tick may still be there from the first try, and another click would take it off.
    if (!(await all.isChecked())) await side('卖出').getByText('全仓', { exact: true }).click();
    await main.keyboard.press('Enter');
  };
  await sellAll();
  await side('卖出').getByText('结果未知').waitFor();
  await sellAll();
  await refuseSecondSale();
  await takeAllIn();
});

it('who trades on by quick keys, as the firm is slow, doesn’t agree to a second order by them', async () => {
  // The text is run in the page, because the module with the user's preferences lives there.
  // `enable` is written into it as true or false, and the key ends with the login's id.
  const tryRisk = (enable: boolean) =>
    main.evaluate(`import('@ob/renderer').then(({ host }) =>
      host.prefs.setPref('pbtradepopup.RiskSetting' + host.loginInfo.getTradeLoginId(), { enable: ${enable} }))`);
  await tryRisk(false);
  practice.faults.add({ kind: 'stall' });
  await askTooMuch();
  await main.keyboard.press('Enter');
  await side('卖出').getByText('结果未知').waitFor();
  // Five rounds of F2 and Enter, with pauses of 120 and 400 ms, last at least 2.6 seconds. The
  // question about a possible repeat comes up meanwhile, and none of these Enters may answer it
  // with yes.
  for (let times = 0; times < 5; times++) {
    for (const [key, ms] of [
      ['F2', 120],
      ['Enter', 400],
    ] as const) {
      await main.keyboard.press(key);
      await main.waitForTimeout(ms);
    }
  }
  await refuseSecondSale();
  // Back on for the tests that follow, one of which waits for the result of the check in a dialog.
  await tryRisk(true);
});

it('sells, cancels and sells again by five keys', async () => {
  // The second order has the market's price and would be filled at once. Without matching it stays
  // open until `cancelAll`.
  const market = stopMarket();
  const holdings = [...practice.exchange.accounts.get(1001)!.holdings.values()];
  const held = holdings.find(({ stkcode, schemeid }) => stkcode === STOCK && !schemeid)!.stkholdqty;
  await sellDear();
  expect(placed()).toEqual([['0S', held]]);
  await untilAnswered();
  // F3 takes back the sale and the next Enter asks for a new one. The Enter after that is one too
  // many and must not add a third order.
  await main.keyboard.press('F3');
  await main.keyboard.press('Enter');
  await main.keyboard.press('Enter');
  await until('the second order', () => placed().length > 1);
  // An order too many would need a moment to arrive, so the count is taken again after a pause.
  await main.waitForTimeout(1500);
  expect(placed()).toEqual([
    ['0S', held],
    ['0S', held],
  ]);
  // Both orders are for the whole holding, so the first has to be taken back in full before the
  // second can have it.
  expect(orders()[before]!.cancelqty).toBe(held);
  await cancelAll();
  market.mockRestore();
});

it('an order at another price waits while a slow firm takes back the old one', async () => {
  await sellDear();
  await untilAnswered();
  practice.faults.add({ kind: 'stall' });
  // The cancel gets no answer while the firm is stalled. The new price and the Enter are kept, and
  // the form says that it will order once the cancel is done.
  await press(main, 'F4', '+', 'Enter');
  await side('卖出').getByText('撤单完成后自动下单').waitFor();
  await main.waitForTimeout(500);
  expect(placed()).toHaveLength(1);
  practice.faults.clear();
  await until('the new order', () => placed().length === 2);
  const [old, next] = orders().slice(before);
  // Taken back in full, and followed by an order one step dearer: the price is the one typed after
  // the cancel, not that of the old order.
  expect([old!.cancelqty, next!.orderprice > old!.orderprice]).toEqual([old!.orderqty, true]);
  await cancelAll();
});

it('a cancel and Enter are for the last order also where no list has that yet', async () => {
  const market = stopMarket();
  for (const topic of ['order', 'instr']) practice.faults.add({ kind: 'late', topic, ms: 2000 });
  await askTooMuch();
  await main.keyboard.press('Enter');
  await until('the order', () => placed().length === 1);
  await main.keyboard.press('F3');
  // not before the first one is answered
  await until('Enter to be heard', async () => {
    await main.keyboard.press('Enter');
    return side('卖出').getByText('撤单完成后自动下单').isVisible();
  });
  expect(placed()).toHaveLength(1);
  await until('the second order', () => placed().length === 2);
  practice.faults.clear();
  const [old, next] = orders().slice(before);
  expect([old!.cancelqty, next!.orderqty]).toEqual([old!.orderqty, old!.orderqty]);
  await cancelAll();
  market.mockRestore();
  // However often the loop above has pressed Enter, one order has followed.
  expect(placed()).toHaveLength(2);
});

it('figures of the next order are the quantity also where the answer to the last one comes just before them', async () => {
  await askTooMuch();
  const [price, quantity] = [priceOf('卖出'), side('卖出').getByLabel('委托数量')];
  await press(main, 'Tab', '2', '0', '0');
  // The answer is a second late, so that it comes after F2 and Tab have brought the focus back to
  // the quantity.
  practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI, ms: 1000 });
  await main.keyboard.press('Enter');
  await until('the order', () => placed().length === 1);
  await press(main, 'F2', 'Tab');
  // Read before the answer arrives. If that moved the focus to the price, the digits would end up
  // there and this value would change.
  const before = await price.inputValue();
  await side('卖出').getByText('下单处理中').waitFor({ state: 'detached' });
  await press(main, '3', '0', '0');
  // The new figures also replace the old quantity: 300, not 200300.
  expect([await price.inputValue(), await quantity.inputValue()]).toEqual([before, '300']);
  await cancelAll();
});

it('a cancel of all takes back the order that had gone out before it and is in no list yet, and none that comes after it', async () => {
  // so long that the next one is typed meanwhile, on a busy machine too
  for (const topic of ['order', 'instr']) practice.faults.add({ kind: 'late', topic, ms: 5000 });
  const sell = async (qty: string) => {
    await askTooMuch();
    await side('卖出').getByLabel('委托数量').fill(qty);
    // At the second call the first order's answer is still on its way, and the form would not take
    // the Enter before it.
    await untilAnswered();
    await main.keyboard.press('Enter');
  };
  await sell('200');
  await until('the order', () => placed().length === 1);
  await main.keyboard.press('F4');
  await main.getByText('到达后随即撤单').first().waitFor();
  await sell('300');
  // the first may still be filled
  await side('卖出').getByText('撤单完成后自动下单').waitFor();
  expect(placed()).toHaveLength(1);
  await until('the next order', () => placed().length === 2);
  // F4 was pressed between the two orders. It has to end the 200 that went out before it, although
  // they arrived in the list later, and leave the 300 alone.
  await until('the end of the first', () => orders()[before]!.cancelqty === 200);
  await main.waitForTimeout(500);
  expect(orders().at(-1)!.cancelqty).toBe(0);
  await cancelAll();
});

/**
 * Plays the firm's part for one order. With `reporting` the order leaves the open list, and with
 * `completeReported` it is back and can be cancelled. Without `publish` the terminal would hear of
 * neither.
 */
function tellStatus(order: ReturnType<typeof orders>[number], orderstatus: string): void {
  const { exchange } = practice;
  order.orderstatus = orderstatus;
  exchange['changed']('order', order.projectid, order);
  exchange.publish();
}

it('a cancel of all is also for an order that its exchange doesn’t have yet, and says nothing of answers that are late', async () => {
  practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI, ms: 2000 });
  await sellDear();
  // Started here and awaited at the end. The test thus outlasts the answer that is 2000 ms late,
  // and it doesn't fall into the next one.
  const answered = main.waitForTimeout(2000);
  const order = orders().at(-1)!;
  const report = (orderstatus: string) => tellStatus(order, orderstatus);
  report(order_status_const.reporting);
  await until('an empty list', async () => !(await open().count()));
  await main.keyboard.press('F4');
  await main.getByText('有委托尚未到达，到达后随即撤单').first().waitFor();
  report(order_status_const.completeReported);
  await until('the end of the order', () => order.cancelqty > 0);
  expect(await main.getByText('不在本次撤单之内').count()).toBe(0);
  await answered;
});

it('a cancel of all is also for an order on its way that no request of this terminal tells of, as a chase has sent it', async () => {
  const market = stopMarket();
  const line = { projectid: 1001, market: '1', stkcode: STOCK, bsflag: '0B', qty: 100, amount: 0, price: 0, more: {} };
  // Placed at the exchange directly, so the terminal has no request of its own to remember and
  // knows the order from its list alone.
  practice.exchange.place([{ ...line, pricemode: '1' }], { uid: 100008, name: '周明远' });
  const order = orders().at(-1)!;
  await until('the order in the list', async () => (await open().count()) === 1);
  tellStatus(order, order_status_const.reporting);
  await until('an empty list', async () => !(await open().count()));
  await main.keyboard.press('F4');
  // F4 has to be dealt with while the order is still out of the list. Otherwise this would be a
  // plain cancel of an open order.
  await main.waitForTimeout(300);
  tellStatus(order, order_status_const.completeReported);
  await until('the end of the order', () => order.cancelqty === 100);
  market.mockRestore();
});

it('a cancel of all is over for an order that its exchange rejects: the same instruction may be ordered again', async () => {
  await sellDear();
  const { exchange } = practice;
  const order = orders().at(-1)!;
  const { orderprice: price, orderqty: qty } = order;
  tellStatus(order, order_status_const.reporting);
  await until('an empty list', async () => !(await open().count()));
  await main.keyboard.press('F4');
  await main.getByText('有委托尚未到达，到达后随即撤单').first().waitFor();
  // The order that the cancel was waiting for ends here. If the terminal went on waiting for its
  // instruction, the next order of that instruction would be cancelled.
  exchange['floor'].reject(order, '柜台繁忙');
  exchange.publish();
  await main.waitForTimeout(500);
  exchange.order(exchange.instrs.get(String(order.instrkid)), qty, price, { uid: 100008, name: '周明远' });
  await until('the order in the list', async () => (await open().count()) === 1);
  // A cancel that was wrongly kept would need a moment to reach the new order.
  await main.waitForTimeout(500);
  expect(orders().at(-1)!.cancelqty).toBe(0);
  await cancelAll();
});

it('a cancel of all leaves an order that is locked, also when another one of its instruction comes late', async () => {
  await askTooMuch();
  await side('卖出').getByLabel('委托数量').fill('400');
  await main.keyboard.press('Enter');
  await until('the order in the list', async () => (await open().count()) === 1);
  const { exchange } = practice;
  const [locked] = orders().slice(-1);
  // A second order, of 100, under the same instruction as the 400. Its status then takes it out of
  // the list again, so one row is left to be locked.
  exchange['floor'].send(exchange.instrs.get(String(locked!.instrkid))!, 100, locked!.orderprice, {
    uid: 100008,
    name: '周明远',
  });
  const late = orders().at(-1)!;
  tellStatus(late, order_status_const.reporting);
  // The tick locks the order. F4 passes over it, and over the late one of the same instruction
  // too.
  await open().locator('.check_box').click();
  await main.keyboard.press('F4');
  await main.waitForTimeout(300);
  tellStatus(late, order_status_const.completeReported);
  await until('both orders in the list', async () => (await open().count()) === 2);
  await main.waitForTimeout(500);
  expect([locked!.cancelqty, late.cancelqty]).toEqual([0, 0]);
  // With the tick gone the same key takes back both orders, so it was the lock that kept them.
  await main.locator('.open-orders .GridRow.checked .check_box').click();
  await main.keyboard.press('F4');
  await until('an empty list', async () => !(await open().count()));
});

it('nothing is sold beside an order that its exchange doesn’t take back, and nobody waits for that', async () => {
  await sellDear();
  await untilAnswered();
  const { exchange } = practice;
  // The cancel is accepted but nothing is done about it. The order stays open, and the refusal
  // built below is all that the terminal hears.
  const cancelling = vi.spyOn(exchange, 'cancelInstr').mockReturnValue({ errmsg: '' });
  await press(main, 'F3', 'Enter');
  await side('卖出').getByText('撤单完成后自动下单').waitFor();
  // A match that moves neither shares nor money: its type alone says that the cancel has failed.
  const refusal = { matchtype: match_type_const.cancelWasteOrder, matchqty: 0, matchamt: 0, matchprice: 0 };
  exchange['floor']['addMatch'](orders().at(-1)!, refusal);
  exchange.publish();
  // The short limit is part of the test: the form has to give up soon after the refusal instead of
  // waiting on.
  await side('卖出').getByText('撤单未成功，未再次下单').waitFor({ timeout: 3000 });
  // `cancelAll` needs an exchange that really cancels.
  cancelling.mockRestore();
  expect(placed()).toHaveLength(1);
  await cancelAll();
});

it('a cancel of all also ends what has no order just then and would order again by itself, unless it is paused', async () => {
  const market = stopMarket();
  const { exchange } = practice;
  const floor = exchange['floor'];
  // From now until an hour later, so the algorithms are within their time while the test runs.
  const [TimeStart, TimeEnd] = [0, 3_600_000].map((ms) => formatDate('yyyyMMdd-hh:mm:ss', new Date(Date.now() + ms)));
  const paramvaluestk = JSON.stringify({ StkAlgoParam: { strategy_id: '8002', TimeStart, TimeEnd } });
  const place = (more: object) => {
    const line = { projectid: 1001, market: '1', stkcode: '600041', bsflag: '0B', qty: 1000, amount: 0, price: 0 };
    const [placed] = exchange.place([{ ...line, pricemode: '1', more: { ...more } }], { uid: 100008, name: '周明远' });
    // The exchange's own object comes back, so its status can be watched after F4.
    return exchange.findInstr(placed!.instrsno!, '1', '600041')!;
  };
  const sliced = { instrsubtype: 'a', strategy_id: 8002, paramvaluestk };
  const [chase, working, slow, paused] = [place({ instrsubtype: '2' }), place(sliced), place(sliced), place(sliced)];
  const orderOf = ({ kid }: typeof chase) => [...exchange.orders.values()].find(({ instrkid }) => instrkid === kid);
  await until('all orders in the list', async () => (await open().count()) === 4);
  const fill = (instr: typeof chase) => {
    const slice = orderOf(instr)!;
    floor.fulfil(slice, slice.orderprice, slice.orderqty);
    exchange.publish();
  };
  // Four ways to be without an open order: the chase's is rejected, one slice is filled, one is
  // still on its way, and the last algorithm is paused.
  floor.reject(orderOf(chase)!, '柜台繁忙');
  fill(working);
  tellStatus(orderOf(slow)!, order_status_const.reporting);
  exchange.algorithms.operate(paused, true);
  await until('an empty list', async () => !(await open().count()));
  await main.keyboard.press('F4');
  // One chase and one algorithm are counted. The slow one isn't, as its order is still on its way,
  // and neither is the paused one.
  await main.getByText('含自动追单指令1条，将停止追单并撤回未成委托；含算法指令1条，将终止算法').first().waitFor();
  await until('the end of both', () => chase.algostatus === '3' && working.fn_algo_status === '4');
  // its exchange had it only then, and has filled it at once
  fill(slow);
  await until('the end of the slow one', () => slow.fn_algo_status === '4');
  expect(paused.fn_algo_status).toBe('9');
  market.mockRestore();
});

it('a cancel of all says that rows of a sheet are still to go out', async () => {
  const warning = main.getByText('表格导入仍在发送').first();
  // The sheet's `send` waits for a promise that `endSheet` resolves, so the import counts as
  // running for as long as the test needs. It is read and sent in the page, where the terminal's
  // own module is.
  await main.evaluate(`import('@ob/trade').then(({ ImportRows }) => {
    const sent = new Promise((resolve) => (globalThis.endSheet = () => resolve([])));
    const sheet = new ImportRows({ name: 'sheet', columns: [{ title: 'code', header: 'code' }], send: () => sent });
    sheet.read([{ name: '', headers: ['code'], rows: [{ code: '600000' }] }]);
    void sheet.send([]);
  })`);
  // right after the one of the test before it would be a key that bounces
  await main.waitForTimeout(BOUNCE);
  await main.keyboard.press('F4');
  await warning.waitFor();
  // Ends the import, so that F4 in later tests doesn't warn of it.
  await main.evaluate('endSheet()');
});

it('a cancel of all says that orders of a file are still to go out, which leave by and by', async () => {
  const folder = mkdtempSync(join(running.terminal.userData, 'orders-'));
  await main.getByRole('tab', { name: '文件交易' }).click();
  await chooseFolder(main.locator('.menu-page:visible').getByRole('button', { name: '导入文件夹' }), folder);
  await main.getByRole('button', { name: '启动扫描' }).click();
  await main.getByRole('status').getByText('自动扫描中').waitFor();
  const before = practice.exchange.instrs.size;
  // Set before the file is written, so that its rows are still going out when F4 is pressed.
  practice.faults.add({ kind: 'stall' });
  // Sixty rows with numbers from A0 to A59, so that none repeats another.
  const rows = Array.from({ length: 60 }, (_, at) => `1001,A${at},1,600041,0B,3,A,,100`);
  const heading = 'projectid,local_report_no,market,stkcode,bsflag,price_mode,price_type,price,qty';
  writeFileSync(join(folder, 'instr_1.csv'), [heading, ...rows, ''].join('\r\n'));
  await main.getByRole('row', { name: /instr_1\.csv.*处理中/ }).waitFor();
  await main.getByRole('tab', { name: 'T0交易' }).click();
  await main.keyboard.press('F4');
  await main.getByText('文件单仍在发送，其后发出的委托不在本次撤单之内').first().waitFor();
  practice.faults.clear();
  // F4 has only given the warning: all sixty instructions still arrive.
  await until('all of them', () => practice.exchange.instrs.size === before + 60);
  await main.getByRole('tab', { name: '文件交易' }).click();
  await main.getByRole('button', { name: '停止扫描' }).click();
  await main.getByRole('status').getByText('未启动自动扫描').waitFor();
  await main.getByRole('tab', { name: 'T0交易' }).click();
  // The orders appear by and by, so one cancel may come too early for some. The key is pressed
  // again, at least a second apart, until the list is empty.
  await until('an empty list', async () => {
    await main.keyboard.press('F4');
    await main.waitForTimeout(1000);
    return !(await open().count());
  });
});

it('Enter in a list is no order, and an account that was chosen in vain is none', async () => {
  await main.keyboard.press('F2');
  await main.keyboard.press('F8');
  const filter = main.locator('.list-toolbar:visible').getByPlaceholder('代码/名称/拼音');
  await filter.fill(STOCK);
  await main.keyboard.press('Enter');
  await main.keyboard.press('Enter');
  await main.waitForTimeout(500);
  expect(placed()).toEqual([]);

  await main.keyboard.press('F10');
  await dialog().getByLabel('交易账户').fill('信用');
  await main.keyboard.press('Enter');
  await desk().getByText('普通一号').waitFor({ state: 'detached' });
  await main.keyboard.press('Escape');
  await desk().getByText('普通一号').waitFor();
  // nor is what went with it
  expect(await desk().getByText('撤单再下单').count()).toBe(0);
});

it('takes its prices from books where the trader wants that, and orders at none that is old', async () => {
  const chooseSource = async (name: string) => {
    await main.keyboard.press('F10');
    await dialog().getByLabel('行情源').click();
    await main.getByRole('option', { name, exact: true }).click();
    await dialog().getByRole('button', { name: '确定' }).click();
    await dialog().waitFor({ state: 'detached' });
  };
  await chooseSource('极速行情Plus');
  await side('买入').getByLabel('证券代码').fill('000007');
  // `until` gives back the value that ended the wait, here the price as a number above zero.
  const price = await until('a price', async () => Number(await priceOf('买入').inputValue()));
  const { prices, securities } = practice.exchange['host'];
  const { lowest, highest } = prices.quote(securities.get('0', '000007')!);
  const ordered = practice.exchange.orders.size;
  expect([price >= lowest, price <= highest]).toEqual([true, true]);

  // Both sites are cut off for a minute, longer than the book needs to be marked as old. Clearing
  // the faults brings them back sooner.
  for (const site of ['仿真云行情1', '仿真云行情2']) practice.faults.add({ kind: 'drop', site, ms: 60_000 });
  await main.locator('.order-book.old').waitFor();
  // F1 is still the purchase here; the test that gives it to another action comes later.
  await main.keyboard.press('F1');
  await priceToHaveFocus('买入');
  await main.keyboard.press('Enter');
  await side('买入').getByText('价格可能已过时，未下单').waitFor();
  // Counted over all orders, because `placed` doesn't see 000007.
  expect(practice.exchange.orders.size).toBe(ordered);
  practice.faults.clear();
  await main.locator('.order-book.old').waitFor({ state: 'detached' });
  // The choice outlives the test, and the following ones expect the usual source.
  await chooseSource('普通行情');
});

it('a cancel of all is also for an order that nobody had answered for when its user logged in anew', async () => {
  practice.faults.add({ kind: 'stall' });
  await askTooMuch();
  await side('卖出').getByLabel('委托数量').fill('200');
  const price = Number(await priceOf('卖出').inputValue());
  await main.keyboard.press('Enter');
  await side('卖出').getByText('正在等待应答').waitFor();
  await main.keyboard.press('F4');
  await main.getByText('到达后随即撤单').first().waitFor();
  await main.getByLabel('退出登录').click();
  await main.getByText('确定要退出当前用户').waitFor();
  await main.keyboard.press('Enter');
  await logIn(running.terminal, 100008);
  // The new login drops the cancel that was promised before it, and says so. F4 therefore has to
  // be pressed once more.
  await main.getByText('到达后不再自动撤单').first().waitFor();
  practice.faults.clear();
  await main.getByRole('tab', { name: 'T0交易' }).click();
  await desk().getByText('普通一号').waitFor();
  // The text is left open on purpose: `idOf` adds the call and the closing bracket.
  const untold = `import('@ob/renderer').then(({ host }) => host.pluginStore.getImpl('PBTrade:PBCacheStore').untold`;
  const idOf = () => main.evaluate<string | undefined>(`${untold}.unanswered(performance.now())[0]?.id)`);
  await until('the order', idOf);
  // The order is placed by hand and carries the message id of the request that was never answered.
  // By that id the terminal can tell that this is the order F4 was meant for.
  const more = { ori_param_value_instr_stk: JSON.stringify({ Base: { msgid: await idOf() } }) };
  await main.keyboard.press('F4');
  await main.getByText('有委托尚未到达，到达后随即撤单').first().waitFor();
  const line = { projectid: 1001, market: '1', stkcode: STOCK, bsflag: '0S', qty: 200, amount: 0, price };
  practice.exchange.place([{ ...line, pricemode: '2', more }], { uid: 100008, name: '周明远' });
  await until('the end of the order', () => orders().at(-1)!.cancelqty === 200);
});

it('what the trader sets counts with the next key, and after a restart', async () => {
  await main.keyboard.press('F10');
  await dialog().getByRole('tab', { name: '快捷键' }).click();
  const keyOf = async (action: string, key: string) => {
    await dialog().getByLabel(action, { exact: true }).fill(key);
    await main.keyboard.press('Enter');
  };
  // F9 belongs to 两融方向, so the first confirmation is refused. Giving that action F1, which the
  // purchase has just left, ends the conflict.
  await keyOf('买入', 'F9');
  await dialog().getByRole('button', { name: '确定' }).click();
  await dialog().getByText('存在重复配置的快捷键').waitFor();
  await keyOf('两融方向', 'F1');
  await dialog().getByRole('tab', { name: '数量' }).click();
  // With no amount for a purchase the default quantity counts, hence the 300 in the order below.
  await dialog().getByLabel('每笔买入金额').fill('');
  await dialog().getByLabel('默认买入数量').fill('300');
  // a press soon after another one is the same press
  await until('the end of the dialog', async () => {
    // A click may fail because the dialog is already closing. That is ignored, and the number of
    // open dialogs decides whether to try again.
    await dialog()
      .getByRole('button', { name: '确定' })
      .click({ timeout: 500 })
      .catch(() => {});
    return (await dialog().count()) === 0;
  });
  await main.keyboard.press('F9');
  await main.keyboard.press('Enter');
  await until('the purchase', () => placed().length > 0);
  expect(placed()).toEqual([['0B', 300]]);
  await running.restart();
  await main.getByRole('tab', { name: 'T0交易' }).click();
  await desk().getByRole('button', { name: '买入 F9' }).waitFor();
  await desk().getByText('普通一号').waitFor();
});

it('orders on the simple page by keys alone, from the account to the books', async () => {
  await main.getByRole('tab', { name: '简易交易' }).click();
  const page = main.locator('.simple-trade[aria-busy=false]');
  await page.waitFor();
  await press(main, 'Alt+2');
  await main.keyboard.type('普通一号');
  await page.getByRole('option', { name: '普通一号' }).waitFor();
  await press(main, 'Enter', 'Alt+1');
  await main.keyboard.type(STOCK);
  await until('a price', async () => Number(await page.getByLabel('委托价格').inputValue()) > 0);
  // One Enter leads from the code to the price and the next to the quantity.
  await press(main, 'Enter', 'Enter');
  // Shares are bought here in lots of 100: 150 is refused, and the 200 typed over it passes.
  await main.keyboard.type('150');
  await press(main, 'Enter');
  await page.getByText('交易数量非最小数量变动单位').waitFor();
  await press(main, 'Control+a');
  await main.keyboard.type('200');
  await press(main, 'Enter');
  await dialog().getByText('通过').first().waitFor();
  // The check has passed, but nothing goes out before the dialog is confirmed.
  expect(placed()).toEqual([]);
  // the last purchase was left without an answer, and he is asked about it
  await main.waitForTimeout(READING);
  await press(main, 'Enter');
  await until('the order', () => placed().length);
  expect(placed()).toEqual([['0B', 200]]);
  const code = page.getByLabel('证券代码');
  await until('the code to have the focus', () => code.evaluate((box) => box === document.activeElement));
  expect(orders().at(-1)).toMatchObject({ instrsource: 'E', projectid: 1001 });

  // a late answer to one form leaves the trader where he types by then
  await page.getByText('多面板').click();
  const [first, second] = ['面板一', '面板二'].map((name) => page.getByRole('region', { name }));
  await first!.getByLabel('证券代码').fill(STOCK);
  await until('a price', async () => Number(await first!.getByLabel('委托价格').inputValue()) > 0);
  await first!.getByLabel('委托数量').fill('100');
  await press(main, 'Enter');
  await dialog().getByText('通过').first().waitFor();
  // The answer to the first panel comes a second late, when the trader is already in the second
  // one.
  practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI, ms: 1000 });
  await press(main, 'Enter');
  await dialog().waitFor({ state: 'detached' });
  const other = second!.getByLabel('委托数量');
  await other.click();
  await until('the answer', async () => (await first!.getByText('下单处理中').count()) === 0);
  await main.keyboard.type('300');
  // The 300 stand in the second panel, so the late answer didn't take the focus away. The two
  // orders are the 200 from before and the 100 of the first panel.
  expect([await other.inputValue(), placed().length]).toEqual(['300', 2]);
  await main.getByRole('tab', { name: 'T0交易' }).click();
});

it('an account that its user is given during the day comes with all that has happened to it', async () => {
  const GIVEN = 1013;
  const line = { projectid: GIVEN, market: '1', stkcode: '600020', bsflag: '0B', qty: 300, amount: 0, more: {} };
  // Bought before the user may see the account. The terminal gets no news of it at that time and
  // has to load it once the account is given.
  practice.exchange.place([{ ...line, pricemode: '1', price: 0 }], { uid: 100008, name: '叶知秋' });
  accountRight(100008, GIVEN).give();
  await main.getByRole('tab', { name: '单券指令' }).click();
  // The account's number is built around the project: 1013 gives 8810130001.
  await main.locator('.accounts-panel:visible .GridRow', { hasText: `88${GIVEN}0001` }).waitFor();
  await main.locator('.list-tab:visible .GridRow', { hasText: '600020' }).waitFor();
  await main.getByRole('tab', { name: 'T0交易' }).click();
});

it('a cancel of all says that it is for no account where that was taken away, and what it may not know yet of one that is back', async () => {
  const right = accountRight(100008, 1001);
  await sellDear();
  right.take();
  await desk().getByText('未选择账户').waitFor();
  await main.keyboard.press('F4');
  await main.getByText('未选择账户，未撤单').waitFor();
  // The day's records of the returned account come three seconds late. F4 falls into that gap and
  // has to say that it may have missed something, yet the open sale is still cancelled.
  practice.faults.add({ kind: 'late', funcid: PB_LBM.LOAD_INFO_SUB, ms: 3000 });
  right.give();
  await desk().getByText('普通一号').waitFor();
  await main.waitForTimeout(BOUNCE);
  await main.keyboard.press('F4');
  await main.getByText('账户的今日记录尚未到齐，可能仍有未撤的委托').waitFor();
  await until('the end of the order', () => orders().at(-1)!.cancelqty > 0);
  await desk().getByText('账户的今日记录尚未到齐').waitFor({ state: 'detached' });
});

it('a cancel of all says that a hedge goes on, and where it is ended', async () => {
  await main.getByRole('tab', { name: '期现对冲' }).click();
  const form = main.getByLabel('期现下单');
  const field = (name: string) => form.getByLabel(name, { exact: true });
  const chosen = {
    现货账户: '东岭银行1号/普通一号',
    期货账户: '东岭银行1号/期货',
    标的代码: '蓝筹十只',
    期货合约: 'IF',
  };
  for (const [name, text] of Object.entries(chosen)) {
    await field(name).fill(text);
    await main.getByRole('option').first().waitFor();
    await field(name).press('Enter');
    // The list of options has to be gone before the next field is filled, or its first option
    // could still be one of the last field's.
    await until(name, async () => !(await main.getByRole('option').count()));
  }
  await field('现货数量').fill('2');
  await field('期货手数').fill('2');
  await form.getByText('同时期现').click();
  await form.locator('[data-field=isBasis]').click();
  await form.locator('[data-field=basis] input').fill('9000');
  await until('what the shares cost', async () => /约 [1-9]/.test(await form.innerText()));
  const before = practice.exchange.instrs.size;
  // Read anew at each call, since the hedge may add instructions after the form has been sent.
  const legs = () => [...practice.exchange.instrs.values()].slice(before);
  await form.getByRole('button', { name: '开仓下单' }).click();
  const question = main.getByRole('dialog', { name: '下单确认' });
  await question.getByRole('button', { name: '确定' }).click();
  await question.waitFor({ state: 'detached' });
  const monitor = main.getByLabel('期现监控');
  await monitor.getByText('基差监控').click();
  await monitor.getByText('监控中').waitFor();

  await main.getByRole('tab', { name: 'T0交易' }).click();
  await main.keyboard.press('F4');
  await main.getByText('期现单1条未随全撤终止，仍会自动下单').first().waitFor();
  // its shares alone would be taken back
  expect(await main.getByText('有委托尚未到达').count()).toBe(0);
  // F4 has left the hedge running, so it is ended on its own page. Otherwise it could still order
  // during whatever comes next.
  await main.getByRole('tab', { name: '期现对冲' }).click();
  await monitor.locator('.GridRow .check_box').first().click();
  await monitor.getByRole('button', { name: '终止' }).click();
  await main.getByRole('dialog', { name: '强制终止' }).getByRole('button', { name: '确定' }).click();
  // Eleven instructions: ten shares of the basket 蓝筹十只 and one future.
  await until('its end', () => legs().length === 11 && legs().every(({ instrstkstatus }) => instrstkstatus === '3'));
});
