/*
 * Drives the query pages for stock orders and margin contracts in a running terminal and compares
 * what they show with the books of the practice exchange, which the tests read directly. Orders
 * are placed on the exchange itself, found and ticked through the page, and then looked up on the
 * exchange again to see whether they were cancelled. All tests share one login and one window, so
 * forms, settings and cached rights outlive the test that changed them. The last test takes a
 * right away and nothing here gives it back, so it has to stay last.
 */
import { beforeEach, expect, it } from 'vitest';
import { formatDate } from '../../../base/core/common/date';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from '../logged-in';
import { press, until } from '../terminal';

// 1008 is with the ATP counter, 1022 with HTS.
logInFirst(100001, { projects: 60 });

const WITHDRAW = PB_LBM.ATP_STOCK_ORDER_WITHDRAW;
const rows = () => main.locator('[data-plugin=Query] .GridRow:visible');
const form = () => main.locator('form[name^="query.outside"]:visible');
const summary = () => main.locator('[data-plugin=Query] .list-summary:visible').innerText();
const ask = () => form().getByRole('button', { name: '查询' }).click();
const goTo = (menu: string) =>
  main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.${menu}))`);

/** Buys that wait: their numbers, which follow each other. */
function place(projectid: number, count: number): string[] {
  const { exchange } = practice;
  // Eight percent below the close, so that the buy waits instead of being matched: a close of 10
  // gives 9.2.
  const price = Number((exchange.security({ market: '1', stkcode: '600000' }).close * 0.92).toFixed(2));
  const line = { projectid, market: '1', stkcode: '600000', bsflag: '0B', pricemode: '2', price, qty: 100, amount: 0 };
  const before = exchange.orders.size;
  exchange.place(Array(count).fill({ ...line, more: {} }), { uid: 100001, name: '周明远' });
  // A Map keeps the order of insertion, so what lies past the former size is what was just placed,
  // in order.
  return [...exchange.orders.values()].slice(before).map(({ orderlocalid }) => String(orderlocalid));
}
const cancelled = (numbers: readonly string[]) =>
  numbers.map((number) => {
    // Results keep the order of the numbers: 0 is an order of which nothing was cancelled, 100 one
    // wholly cancelled, undefined a number the exchange doesn't know.
    const order = [...practice.exchange.orders.values()].find(({ orderlocalid }) => orderlocalid === number);
    return order?.cancelqty;
  });

async function choose(menu: string, projectid: number): Promise<void> {
  await until('the page', async () => {
    // Sent again at every try, so a page that opens by itself in between can't keep the form away.
    await goTo(menu);
    return form().isVisible();
  });
  await form().getByLabel('账户', { exact: true }).fill(`88${projectid}0001`);
  await press(main, 'Enter');
}

// A fault that a failed test left behind would otherwise hit the requests of the next.
beforeEach(() => practice.faults.clear());

it.each([
  ['ATP', 1008],
  ['HTS', 1022],
] as const)('finds an order at %s among neighbours and takes it back alone', async (counter, projectid) => {
  // Two orders with the same terms: the one that isn't chosen shows whether the cancellation also
  // hits its neighbour.
  const numbers = place(projectid, 2);
  await choose(`DATAQUERY_${counter}_TRADE_STOCK`, projectid);
  await ask();
  await until('both', async () => (await rows().count()) === 2);
  const cancel = main.locator('[data-action=cancel-order]:visible');
  expect(await cancel.isDisabled()).toBe(true);
  await form().getByLabel('委托编号').fill(numbers[1]!);
  await press(main, 'Enter');
  await until('the one', async () => (await rows().count()) === 1);
  await rows().locator('.check_box').click();
  await cancel.click();
  const question = main.getByRole('dialog', { name: '委托撤单确认' });
  await question.getByText(numbers[1]!).waitFor();
  await press(main, 'Enter');
  await main.getByText('撤单：成功 1 条').first().waitFor();
  expect(cancelled(numbers)).toEqual([0, 100]);
  await form().getByLabel('委托编号').fill('');
});

it('tells what became of each of ten orders when the second batch is refused, or isn’t answered', async () => {
  for (const [fault, told] of [
    [{ kind: 'refuse', text: '柜台忙' }, /成功 5 条；被拒 5 条（柜台忙）/],
    [{ kind: 'lose' }, /成功 5 条；结果未知 5 条/],
  ] as const) {
    const numbers = place(1020, 10);
    await choose('DATAQUERY_ATP_TRADE_STOCK', 1020);
    await form().getByLabel('委托编号').fill('');
    // With this box ticked, cancelled orders drop out of the list, which the count of rows at the
    // end of the round relies on.
    if (!(await form().getByLabel('仅可撤委托').isChecked())) await form().getByText('仅可撤委托').click();
    await ask();
    await until('the open ones', async () => (await rows().count()) >= 10);
    for (const number of numbers) await rows().filter({ hasText: number }).locator('.check_box').click();
    // The first withdrawal request passes and the second meets the fault; ten orders go out in two
    // batches of five, hence 5 and 5 in the messages.
    practice.faults.add({ ...fault, funcid: WITHDRAW, after: 1 });
    await main.locator('[data-action=cancel-order]:visible').click();
    await main.getByRole('dialog', { name: '委托撤单确认' }).waitFor();
    await press(main, 'Enter');
    await main.getByText(told).waitFor();
    const open = cancelled(numbers).filter((quantity) => !quantity).length;
    // A lost answer still means that the firm did the work: all ten are cancelled and 0 stay open,
    // while a refusal leaves 5.
    expect(open).toBe(fault.kind === 'lose' ? 0 : 5);
    await until('the list as it is now', async () => (await rows().count()) === open);
    // Clears the exchange, so the next round finds no open orders but its own ten.
    for (const order of practice.exchange.orders.values()) practice.exchange.cancelOrder(order.ordersno);
  }
});

it('tells of earlier days on both sides of the split, of contracts, and has the firm write whole lists', async () => {
  const { past, exchange } = practice;
  const tab = (name: string) =>
    main.getByRole('radiogroup', { name: 'ATP委托成交' }).getByText(name, { exact: true }).click();
  await choose('DATAQUERY_ATP_TRADE_STOCK', 1003);
  await tab('历史委托');
  const days = form().locator('.tm-range input');
  const shown = (day: number) => String(day).replace(/(....)(..)(..)/, '$1-$2-$3');
  const { splitDate } = past;
  const before = Number(formatDate('yyyyMMdd', new Date(Date.parse(shown(splitDate)) - 60 * 86_400_000)));
  const dayBefore = Number(formatDate('yyyyMMdd', new Date(Date.parse(shown(splitDate)) - 86_400_000)));
  const after = Number(formatDate('yyyyMMdd', new Date(Date.parse(shown(splitDate)) + 40 * 86_400_000)));
  // One range ends the day before the split and the other begins on it, so neither crosses it.
  for (const [begin, end] of [
    [before, dayBefore],
    [splitDate, after],
  ] as const) {
    await days.first().fill(shown(begin));
    await days.last().fill(shown(end));
    await ask();
    const { length } = past.deliveries([1003], begin, end).filter(({ kind }) => kind === 'buy' || kind === 'sale');
    expect(length).toBeGreaterThan(0);
    await until('all of them', async () => (await summary()).includes(`共 ${length} 条`));
  }
  // The end is still that of the second range, so the new begin puts the split inside the range,
  // and the form has to refuse it.
  await days.first().fill(shown(dayBefore));
  await ask();
  await form().getByText('请选择正确的日期区间').waitFor();

  await choose('DATAQUERY_ATP_TRADE_MARGIN', 1003);
  await ask();
  const { length } = [...exchange.credit.contracts.values()].filter(({ projectid }) => projectid === 1003);
  await until('the contracts', async () => (await summary()).includes(`共 ${length} 条`));
  await main.locator('[data-action=export]:visible').click();
  await main.getByText(/由于ATP全量数据量较大/).waitFor();
  await press(main, 'Enter');
  await main.getByText(/由于ATP全量数据量较大/).waitFor({ state: 'detached' });
  await main.getByRole('button', { name: '下载中心' }).click();
  await main.getByText(/^ATP两融合约_\d+/).waitFor();
  await press(main, 'Escape');
});

it('asks no more once its user says so, until the settings have it ask again, and warns who has no right', async () => {
  await choose('DATAQUERY_HTS_TRADE_STOCK', 1022);
  const question = main.getByRole('dialog', { name: '委托撤单确认' });
  const cancelOne = async () => {
    const [number] = place(1022, 1);
    await ask();
    await rows().filter({ hasText: number! }).locator('.check_box').click();
    await main.locator('[data-action=cancel-order]:visible').click();
    return number!;
  };
  const first = await cancelOne();
  // Ticked before Enter confirms, so the choice is kept with this cancellation and the second
  // order goes through without a question.
  await question.getByText('不再提醒').click();
  await press(main, 'Enter');
  await until('the first', () => cancelled([first])[0] === 100);
  const second = await cancelOne();
  await until('the second', () => cancelled([second])[0] === 100);
  await main.evaluate(
    "import('@ob/renderer').then(({ host }) => host.settingsMenu.open({ menuId: 'QuerySettingsIcon', subMenuId: 'popups' }))",
  );
  await main.getByText('HTS撤单').waitFor();
  await main.getByText('HTS撤单').click();
  await press(main, 'Escape');
  const third = await cancelOne();
  await question.waitFor();
  // Escape declines: the third order stays open and its row stays ticked for the last part.
  await press(main, 'Escape');
  expect(cancelled([third])).toEqual([0]);

  // Rights are changed in the window's own cache. The third row is still ticked, so the refusal
  // comes from the right alone: a warning, no question, nothing cancelled.
  await main.evaluate(
    "import('@ob/renderer').then(({ CacheStore }) => { for (const one of CacheStore.data.asset) one.traderight = '02'; })",
  );
  await main.locator('[data-action=cancel-order]:visible').click();
  await main.getByText(/不具备指令下达权限/).waitFor();
  await press(main, 'Escape');
  expect([await question.isVisible(), ...cancelled([third])]).toEqual([false, 0]);
});
