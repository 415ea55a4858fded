/*
 * Drives the day's lists on the trading page of one logged-in user, while instructions are mostly
 * placed straight at the practice exchange rather than through the order form. What the page shows
 * is then compared with what the exchange holds, which the tests read from the same object. Since
 * rows and messages reach the page some time after the exchange has them, nearly each comparison
 * comes after a wait with until. The tests share the page and the exchange: filters, open lists,
 * settings and earlier orders carry over, so a test sets the list and the search that it relies on
 * and counts from the present state.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { read, utils } from '@e965/xlsx';
import { expect, it, onTestFinished } from 'vitest';
import { systemClock } from '../../base/core/common/clock';
import { bustle } from '../../practice/common/exchange/bustle';
import { randomOf } from '../../practice/common/random';
import type { BridgeGlobals } from '../../shared/page/bridge';
import { accountRight } from './account-right';
import { logInFirst, main, practice } from './logged-in';
import { until } from './terminal';

// Today's instructions and orders, as their user sees, filters and cancels them.

declare const client: BridgeGlobals['client'];

const USER = 100001;
logInFirst(USER, { projects: 60 });

/** At a price that the market doesn't come to, unless none is given. Gives the instruction's number. */
function place(stkcode: string, uid: number, price = 0): string {
  // Price 0 gives pricemode '1', which the exchange can match at once; any other price gives
  // pricemode '2' and goes along as the limit.
  const line = { projectid: 1001, market: '1', stkcode, bsflag: '0B', qty: 100, amount: 0, more: {} };
  const [outcome] = practice.exchange.place([{ ...line, pricemode: price ? '2' : '1', price }], {
    uid,
    name: '周明远',
  });
  // A refused instruction fails here with its reason, instead of later as a row that never turns
  // up.
  expect(outcome?.errmsg).toBe('');
  return String(outcome?.['instrsno']);
}

/**
 * An instruction at this price stays unmatched, so that there is still something to cancel. It is
 * asked for anew at each call.
 */
const lowest = (stkcode: string) => {
  const security = practice.exchange['host'].securities.get('1', stkcode)!;
  return practice.exchange['host'].prices.quote(security).lowest;
};
/**
 * Lists that aren't open stay in the document as hidden tabs, so without :visible their rows would
 * be counted too.
 */
const rows = () => main.locator('.list-tab:visible [role=row]').allInnerTexts();
const rowOf = (text: string) => main.locator('.list-tab:visible [role=row]', { hasText: text }).first();
/**
 * Takes the first code that stands alone in each text and sorts the result, so that two lists
 * compare whatever their order. A text without one adds nothing, and duplicates stay: 'x 600003',
 * 'y', 'z 600000' give 600000, 600003.
 */
const codesIn = (texts: readonly string[]) => texts.flatMap((text) => /\b600\d{3}\b/.exec(text) ?? []).sort();
const codes = async () => codesIn(await rows());
const summary = () => main.locator('.list-tab:visible .list-summary').innerText();
/**
 * The match is exact because 委托 may also be a part of other texts.
 */
const open = (name: string) =>
  main.getByRole('radiogroup', { name: '今日记录' }).getByText(name, { exact: true }).click();
const search = (text: string) => main.getByPlaceholder('代码/名称/拼音').last().fill(text);
/** As the firm has them. */
const own = () => [...practice.exchange.instrs.values()].filter(({ directoperid }) => directoperid === USER);

it('shows what the user has to do with, and filters it', async () => {
  await search('');
  for (const code of ['600000', '600003']) place(code, USER);
  place('600005', USER, lowest('600005'));
  // An instruction of another user, which own() leaves out. If the page showed it, the count below
  // would never fit.
  place('600010', 999);
  // The count is awaited first, since the rows arrive one after another; the codes are compared
  // once it is complete.
  await until('the instructions', async () => (await codes()).length === own().length);
  expect(await codes()).toEqual(codesIn(own().map(({ stkcode }) => stkcode)));
  expect(await summary()).toContain(`共 ${own().length} 条`);

  // it rests for three seconds only, which a busy machine may need for the next look
  const isResting = await main.locator('.list-tools:visible .refresh-btn').evaluate(async (button: HTMLElement) => {
    // Click and look share one call into the page, with one turn of the event loop between them
    // for the button to change.
    button.click();
    await new Promise((resolve) => setTimeout(resolve));
    return button.matches('.disabled');
  });
  expect(isResting).toBe(true);

  // a whole code needs no choice
  await search('600005');
  // One distinct code, however many rows have it. An empty list has size 0 and doesn't pass for a
  // filtered one.
  await until('the filtered list', async () => new Set(await codes()).size === 1);
  expect(await summary()).toContain(`筛选出 ${(await codes()).length} 条`);
});

it('cancels by its key what is ticked, and tells by the firm’s push that it is cancelled', async () => {
  await open('今日指令');
  await search('600005');
  // At the lowest price it is still open when F5 comes; a matched one would leave nothing to
  // cancel.
  const number = place('600005', USER, lowest('600005'));
  await rowOf(number).locator('.check_box').click();
  await main.keyboard.press('F5');
  await main.getByRole('dialog').getByText('已选 1 / 1').waitFor({ state: 'attached' });
  // it asks once, whatever is pressed meanwhile
  await main.keyboard.press('F5');
  expect(await main.getByRole('dialog').count()).toBe(1);
  await main.keyboard.press('Enter');
  // Nothing reloads the list here: the row itself has to change.
  await rowOf(number).getByText('已撤销').waitFor();
  await open('委托');
  const orders = [...practice.exchange.orders.values()].filter(({ directoperid }) => directoperid === USER);
  // These are the user's orders of every code, so the 600005 typed over the instructions must not
  // narrow this list.
  await until('the orders', async () => (await codes()).length === orders.length);
  // An order counts as cancelled as soon as its cancelqty isn't zero.
  const cancelled = orders.filter(({ cancelqty }) => cancelqty).length;
  // The flag s lets .* run across line breaks between the two figures. With five orders and one
  // cancelled, it looks for 总共【5】 and, somewhere after it, 已撤【1】.
  expect(await summary()).toMatch(new RegExp(`总共【${orders.length}】.*已撤【${cancelled}】`, 's'));
});

it('cancels by a double click where the user wants that, and looks at the instruction by Enter all the same', async () => {
  const settings = main.getByRole('dialog', { name: '系统设置' });
  await main.getByRole('button', { name: '系统设置' }).click();
  // The order matters: the second tab is looked for once the first has been opened.
  for (const name of ['交易', '列表设置']) await settings.getByRole('tab', { name }).first().click();
  await settings.getByLabel('双击指令撤单').click();
  await main.keyboard.press('Escape');
  await open('今日指令');
  await search('600005');
  const row = rowOf(place('600005', USER, lowest('600005')));
  await row.getByText('证券买入').dblclick();
  await main.getByRole('dialog', { name: '撤单确认' }).waitFor();
  // Escape turns the cancelling down. The Enter after it goes to no particular element, so it also
  // shows that the keyboard is back at the row.
  await main.keyboard.press('Escape');
  await main.keyboard.press('Enter');
  await main.getByRole('dialog', { name: '指令委托明细' }).waitFor();
  await main.keyboard.press('Escape');
});

it('leads by one key to the rows, and from there to the other lists', async () => {
  await open('今日指令');
  // The first Alt+3 goes to the rows, the second to the choice of lists, where the arrow moves on
  // to the next list; the last one goes to the rows of that list.
  for (const key of ['Alt+3', 'Alt+3', 'ArrowRight', 'Alt+3']) await main.keyboard.press(key);
  await main.locator('.list-tab:visible').getByText('委托序号').waitFor();
  expect(await main.evaluate(() => document.activeElement?.matches('.list-tab:not([hidden]) .TbodyWrap'))).toBe(true);
});

it('shows nothing while it is locked and hears no key, until the firm has checked the password', async () => {
  await open('今日指令');
  await search('');
  const number = place('600005', USER, lowest('600005'));
  // The tick gives the F5 below something to cancel, if it were heard in spite of the lock.
  await rowOf(number).locator('.check_box').click();
  await main.getByRole('button', { name: '锁屏' }).click();
  const lock = main.getByRole('dialog', { name: '交易已锁定' });
  await lock.waitFor();
  // what comes meanwhile waits behind it
  await main.evaluate(
    `import('@ob/ui').then(({ confirm }) => void confirm({ title: '提示', message: '600005 已委托' }))`,
  );
  await main.keyboard.press('F5');
  // Typed without a click into the field, so the lock has to hold the focus by itself.
  await main.keyboard.type('wrong');
  await main.keyboard.press('Enter');
  await lock.getByText('账户或密码错误').waitFor();
  // innerText leaves out what isn't rendered, so neither the row nor the waiting message may be
  // visible behind the lock.
  expect(await main.locator('body').innerText()).not.toContain('600005');
  // Nothing clears the field here. If 'wrong' were still in front of it, the password would be
  // refused again.
  await main.keyboard.type('practice');
  await main.keyboard.press('Enter');
  await main.getByRole('dialog').getByText('600005 已委托').waitFor();
  // The message alone: a second dialog would be the confirmation that F5 had asked for while the
  // screen was locked.
  expect(await main.getByRole('dialog').count()).toBe(1);
  await main.keyboard.press('Escape');
  expect(practice.exchange.findInstr(Number(number), '1', '600005')!.instrstkstatus).toBe('1');
});

it('keeps the orders to the instruction that the user looks at, where he wants that', async () => {
  // clicks right behind the password that has just unlocked the screen are left alone
  await main.waitForTimeout(600);
  // Both codes have orders from earlier tests too, so a single row below proves that the list goes
  // by instruction and not by code.
  const [first, second] = ['600003', '600000'].map((code) => place(code, USER));
  await open('今日指令');
  await search('');
  await rowOf(first!).click();
  await open('委托');
  await main.getByLabel('指令关联').check();
  await until('its order alone', async () => (await codes()).join() === '600003');
  await open('今日指令');
  await rowOf(second!).click();
  await open('委托');
  await until('that of the other', async () => (await codes()).join() === '600000');
  // The choice would outlast this test and narrow the orders that later ones count.
  await main.getByLabel('指令关联').uncheck();
  await until('all orders', async () => (await codes()).length > 1);
});

it('says how many messages are new, until the user has read them', async () => {
  // Drops whatever isn't a digit. Without a figure there remains an empty text, which Number turns
  // into 0, so no badge reads as nothing new.
  const unread = async () => Number((await main.getByTitle('消息', { exact: true }).innerText()).replace(/\D/g, ''));
  await open('消息');
  await main.getByPlaceholder('消息备注查找').fill('成交100');
  // those of the tests before may be on their way; what is ordered at the lowest price isn't matched
  const matched = () => [...practice.exchange.orders.values()].filter(({ stkcode }) => stkcode !== '600005');
  // A late message would otherwise raise the figure after before was taken, and be mistaken for
  // the match of 600001.
  await until('the messages of before', async () => (await rows()).length === matched().length);
  const before = await unread();
  place('600001', USER);
  await until('the match', async () => (await unread()) === before + 1 && (await rows()).length > 0);
  await main.locator('.list-tab:visible [role=row]').first().dblclick();
  await main.getByRole('dialog', { name: '消息' }).getByText('成交消息').waitFor();
  await main.keyboard.press('Escape');
  await until('one less', async () => (await unread()) === before);
  await main.getByRole('button', { name: '全部已读' }).click();
  await until('none', async () => (await unread()) === 0);
  await open('委托');
});

it('leaves the news in the status bar as they are while somebody points at them', async () => {
  const news = main.locator('.marquee .text').first();
  const names = ['600002', '600003'].map((code) => practice.exchange['host'].securities.get('1', code)!.name);
  place('600002', USER);
  await until('the news', async () => (await news.innerText()).includes(names[0]!));
  await news.hover();
  const read = await news.innerText();
  // The unread figure is the sign that the second message has reached the page. Without it,
  // unchanged news could just mean that nothing had come yet.
  const unread = await main.getByTitle('消息', { exact: true }).innerText();
  place('600003', USER);
  await until('another one', async () => (await main.getByTitle('消息', { exact: true }).innerText()) !== unread);
  expect(await news.innerText()).toBe(read);
  await main.mouse.move(600, 300);
  await until('the newest', async () => (await news.innerText()).includes(names[1]!));
});

it('exports all orders as the local tables have them, while trading goes on', async () => {
  const { exchange } = practice;
  const folder = mkdtempSync(join(tmpdir(), 'exported-'));
  const busy = bustle(exchange, { clock: systemClock, random: randomOf(1), projects: [1002], perSecond: 50 });
  // Runs after a failure too, so that neither the trading nor the folder outlasts the test. The
  // trading has to end, as the exchange is shared.
  onTestFinished(() => {
    busy.dispose();
    rmSync(folder, { recursive: true });
  });
  const line = { market: '1', bsflag: '0B', qty: 100, amount: 0, more: {}, pricemode: '1', price: 0 };
  // The codes run from 600020 (at 0) to 600069 (at 49) and begin again at 50, which makes 16
  // orders for each of 50 codes.
  const lines = Array.from({ length: 800 }, (_, at) => ({
    ...line,
    projectid: 1001,
    stkcode: `6000${20 + (at % 50)}`,
  }));
  exchange.place(lines, { uid: USER, name: '周明远' });
  await open('委托');
  // '总共【1,234】' gives 1234. One comma is removed, which is enough below a million. Without a match
  // the result is NaN, which is never above 700, so the wait goes on.
  const shown = async () => Number(/总共【([\d,]+)】/.exec(await summary())?.[1]?.replace(',', ''));
  await until('the orders', async () => (await shown()) > 700, 60_000);
  // A lower bound and no exact figure, because orders keep coming between this look and the
  // export.
  const before = await shown();

  await main.evaluate(
    `import('@ob/renderer').then(({ host }) => host.prefs.savePref('QueryPanelExportConfig', 'filePath', '${folder}'))`,
  );
  await main.locator('.list-tabs').getByRole('button', { name: '导出' }).click();
  await main.keyboard.press('Enter');
  await main.getByRole('dialog').getByText('文件导出成功').waitFor();
  await main.keyboard.press('Escape');

  // The folder was empty, so a second name would be something that the export left lying about.
  const [name = '', ...others] = readdirSync(folder);
  expect(others).toEqual([]);
  expect(name).toMatch(/^A股今日委托_\d{8}_\d{6}\.xlsx$/);
  const sheet = read(readFileSync(join(folder, name))).Sheets['sheet1']!;
  const exported = utils.sheet_to_json<Record<string, unknown>>(sheet);
  expect(exported.length).toBeGreaterThanOrEqual(before);
  // a push may reach the page before the tables
  const stored = await until('all of them in the tables', async () => {
    // Asks the local tables themselves, past the list on the page, and again at each try until
    // every exported number is among them.
    const { data } = await main.evaluate(() => client.db.tradeRecord.loadAllDataWithPages.query({ kind: 'order' }));
    const orders = new Map(data.map((row) => [String(row['ordersno']), row]));
    return exported.every((row) => orders.has(String(row['委托序号']))) ? orders : undefined;
  });
  // Prices become numbers on both sides, so 12.50 and 12.5 are equal. The quantity is taken as it
  // is and therefore has to be a number in the sheet.
  const placed = exported.map((row) => [row['委托序号'], row['代码'], row['委托数量'], Number(row['委托价格'])]);
  expect(placed).toEqual(
    exported.map((row) => {
      const order = stored.get(String(row['委托序号']));
      return [
        String(order?.['ordersno']),
        order?.['stkcode'],
        Number(order?.['orderqty']),
        Number(order?.['orderprice']),
      ];
    }),
  );
});

it('who is given his first credit account while he works finds the lists of its contracts', async () => {
  const lists = main.getByRole('radiogroup', { name: '今日记录' }).getByText('信用合约', { exact: true });
  // The right to each of these accounts is taken, because a single one left would keep the lists
  // in place.
  const accounts = [...practice.exchange.accounts.values()].filter(({ project }) => project.busiflag === '3');
  const rights = accounts.map(({ project }) => accountRight(USER, project.projectid));
  await lists.waitFor();
  for (const right of rights) right.take();
  await until('the end of these lists', async () => !(await lists.count()));
  for (const right of rights) right.give();
  await lists.waitFor();
});
