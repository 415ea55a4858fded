/*
 * Checks a trader's own list of securities and the quick order that opens from a price. The first
 * test builds the list by keys, reorders and shortens it, and restarts the terminal to see that it
 * was kept. The second reads a price from the menu of a chart or a quote level, follows it through
 * the order form, and compares it with what arrived at the practice exchange. It ends with a price
 * from a Hong Kong chart, which has to lie on a step of that market.
 */
import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { hongKongStep } from '../../../practice/common/hong-kong';
import { logInFirst, main, practice } from '../logged-in';
import { press, until } from '../terminal';

// What a trader has of a security beside its charts: his own list, and orders at a price that he sees.

const terminal = logInFirst(100001, {
  projects: 60,
  prepare: () => main.locator('.bar-item.active').waitFor(),
});

/**
 * Clicks the quotes button again at each try, because the page that the terminal opens by itself
 * may come after the first click. It takes the page as an argument and is called again after the
 * restart.
 */
async function openOwn(page: Page): Promise<void> {
  const own = page.getByRole('tab', { name: '自选', exact: true });
  // right after the login the terminal opens a page of its own choice
  await until('the quotes', async () => {
    await page.locator('.AppBar-LEVEL2').click();
    return own.isVisible();
  });
  await own.click();
}
/**
 * The codes in the order in which they are shown; listed compares them as one text, so a wrong
 * order fails like a missing code.
 */
const codes = () => main.locator('.market-view .list-body td.code').allTextContents();
const listed = (...wanted: string[]) =>
  until(`the list ${wanted}`, async () => (await codes()).join() === wanted.join() || undefined);

it('keeps the securities that the user has found, in the order to which he has dragged them, over a restart', async () => {
  await openOwn(main);
  await main.getByRole('button', { name: '添加自选' }).click();
  // What follows is typed on the keyboard, so the field must have the focus before the first
  // digit.
  await main.locator('.key-wizard input:focus').waitFor();
  for (const code of ['600000', '300001', '510010', '510011', '510012']) {
    await main.keyboard.type(code);
    const star = main.getByRole('option', { name: code }).locator('.key-wizard__addzx');
    await star.click();
    // The star turning into its opposite shows that the security was added. Control+a then selects
    // the typed code, so that the next one replaces it.
    await star.and(main.locator('.del')).waitFor();
    await press(main, 'Control+a');
  }
  await press(main, 'Escape');
  await listed('600000', '300001', '510010', '510011', '510012');
  const row = main.locator('.list-body tr[data-key="sh:600000"]').first();
  const { x, y, height } = (await row.boundingBox())!;
  await main.mouse.move(x + 60, y + height / 2);
  await main.mouse.down();
  // Ends past the middle of the next row: with rows 30 high the hand goes from 15 to 48, and that
  // row's middle is at 45. The steps give the list movements in between to follow.
  await main.mouse.move(x + 60, y + height * 1.6, { steps: 4 });
  await main.mouse.up();
  await listed('300001', '600000', '510010', '510011', '510012');
  await main.locator('.list-body tr[data-key="sz:300001"]').first().click();
  // the row that is chosen is shown beside the list
  await main.locator('.stock-title', { hasText: '300001' }).waitFor();
  // a hand that is faster than what is shown there
  for (const key of ['ArrowDown', 'ArrowDown', 'Delete']) await main.keyboard.press(key);
  // From 300001 two steps down pass 600000 and reach 510010, which is the one deleted, although
  // what is shown beside the list may lag behind.
  await listed('300001', '600000', '510011', '510012');
  await main.locator('.list-body tr[data-key="sh:510011"]').first().click();
  await main
    .locator('.list-body tr[data-key="sh:510012"]')
    .first()
    .click({ modifiers: ['Shift'] });
  // The click with Shift has extended the choice from 510011 to 510012, so one key removes both.
  await press(main, 'Delete');
  await listed('300001', '600000');
  await terminal.restart();
  await openOwn(main);
  await listed('300001', '600000');
});

it('orders at exactly the price that was clicked, in a chart and among the best prices, and says nothing else to the firm', async () => {
  await main.evaluate(`import('@ob/renderer').then(({ AppDispatcher }) => AppDispatcher.handlePluginAction({
    type: 'StockQuote:OPEN_STOCK_DETAIL_LAYER', market: 'sh', code: '600000', name: '东岭银行',
  }))`);
  await main.evaluate(`import('@ob/renderer').then(({ AppDispatcher }) => AppDispatcher.handlePluginAction({
    type: 'MyStock:ADD_STOCK', market: 'sh', code: '600000', name: '东岭银行',
  }))`);
  const detail = main.locator('.stock-detail');
  await detail.getByText('分时', { exact: true }).first().click();
  await main.locator('.chart-title', { hasText: '最新' }).first().waitFor();
  // Measured once and used again for the Hong Kong chart further down, which opens in the same
  // place.
  const chart = (await detail.locator('.stock-chart canvas').last().boundingBox())!;
  const placed = () =>
    [...practice.exchange.instrs.values()].map((one) => [one['stkcode'], one['instrprice'], one['instrqty']]);
  // Orders that the exchange already holds are left out of the comparison by this count.
  const before = placed().length;

  // Places one order from the menu that is already open and returns what the exchange should have
  // of it: code, price and quantity. The price is read from the menu's disabled entry and must
  // stand in the form as the same text. With ticks set it chooses the account first; later orders
  // rely on that choice being kept.
  async function order(side: string, qty: string, ticks = false): Promise<unknown[]> {
    const menu = main.getByRole('menu', { name: '菜单' });
    const price = (await menu.locator('[aria-disabled=true]').textContent()) ?? '';
    await menu.getByRole('menuitem', { name: side }).click();
    const form = main.locator('.quick-order');
    await form.locator('.order-form').waitFor();
    expect(await form.locator('[data-field=price] input').inputValue()).toBe(price);
    if (ticks) {
      await form.locator('.GridRow', { hasText: '普通一号' }).first().locator('.check_box').click();
      // what lies below hears none of these
      await press(main, 'Delete', 'F3', 'F12');
    }
    await form.locator('[data-field=num] input').fill(qty);
    await press(main, 'Enter');
    // Enter has opened the confirmation, and the second Enter may follow once the check has
    // passed.
    await main.getByRole('dialog', { name: '下单确认' }).getByText('通过').first().waitFor();
    await press(main, 'Enter');
    await form.waitFor({ state: 'detached' });
    return ['600000', Number(price), Number(qty)];
  }

  await main.mouse.click(chart.x + 300, chart.y + 120, { button: 'right' });
  const first = await order('普通买入', '300', true);
  await detail.locator('.level.buy').nth(3).click({ button: 'right' });
  // the account is ticked as it was left
  const second = await order('普通买入', '200');
  // Exactly these two, in this order: an additional order or a price that was rounded on the way
  // would fail.
  expect(placed().slice(before)).toEqual([first, second]);
  // Had the Delete key reached the page below the form, the security would no longer be in the own
  // list and this button would not be there.
  await detail.getByRole('button', { name: '删除自选' }).waitFor();
  // where nobody sells, there is no price to buy at
  const atLimit = practice.faults.add({ kind: 'rise', code: '600000' });
  const offer = detail.locator('.level.sale').first();
  await offer.and(main.locator(':disabled')).waitFor();
  // Forced, since Playwright would otherwise wait for the disabled level to become enabled.
  await offer.click({ button: 'right', force: true });
  expect(await main.getByRole('menu', { name: '菜单' }).count()).toBe(0);
  // The limit is lifted again before the part about Hong Kong begins.
  atLimit.dispose();

  // prices of Hong Kong move by more than what is shown of them: a chart has others in between
  await main.evaluate(`import('@ob/renderer').then(({ AppDispatcher }) => AppDispatcher.handlePluginAction({
    type: 'StockQuote:OPEN_STOCK_DETAIL_LAYER', market: 'ggt', code: '00001', name: '',
  }))`);
  await detail.locator('h2', { hasText: '00001' }).waitFor();
  await detail.locator('.chart-title', { hasText: '最新' }).first().waitFor();
  await main.mouse.click(chart.x + 300, chart.y + 127, { button: 'right' });
  await main.getByRole('menuitem', { name: '普通买入' }).click();
  const price = Number(await main.locator('.quick-order [data-field=price] input').inputValue());
  // A price on a step gives a whole number: 50.05 with a step of 0.05 gives 1001, while 50.02
  // gives 1000.4. Six decimals of tolerance absorb what floating-point division adds.
  const steps = price / hongKongStep(price);
  // The price must also be above 0, because 0 would count as a whole number of steps.
  expect([price > 0, steps]).toEqual([true, expect.closeTo(Math.round(steps), 6)]);
  // One Escape for each layer: the first closes the form without an order, the second the
  // security's details.
  await press(main, 'Escape');
  await main.locator('.quick-order').waitFor({ state: 'detached' });
  await press(main, 'Escape');
  await detail.waitFor({ state: 'detached' });
});
