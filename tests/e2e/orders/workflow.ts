/*
 * Follows who has to carry out an instruction, from the workflow that the terminal knows to the
 * person for whom the practice exchange lets it wait. `nextOf` asks the terminal's store for the
 * next person, and `place` sends an instruction to that person and reads from the exchange who is
 * awaited, so both ends can be compared. The later tests look at what the user sees: rows and
 * ticks when an account is taken away and given back, and the popup with the choice while an order
 * is being typed. They share one login, and what one test changes in it or in the staff's rights
 * is there for the next.
 */
import type { Locator } from 'playwright-core';
import { expect, it } from 'vitest';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from '../logged-in';
import { until } from '../terminal';
import { tick } from '../type-orders';

// An instruction that others carry out goes to the very person whom the workflow names, or whom the user has chosen.

const [PROJECT, APPROVED] = [1009, 1021];
const [DEALER, OTHER] = [100009, 100012];
logInFirst(100001, { projects: 60, quotesEvery: 200 });

/** With what plugins import. */
const run = <T>(code: string) => main.evaluate<T>(`import('@ob/renderer').then(async (ob) => ${code})`);
/**
 * Nobody is 0, so that the code text built in `place` holds a number in any case.
 */
const nextOf = (projectid: number) => run(`ob.WorkflowStore.getNextId(${projectid}, '0B', '1') ?? 0`);

/** Places an instruction as the trading screens do, and answers for whom it waits. */
async function place(projectid: number): Promise<unknown[]> {
  // Names once, then rows of values in the same order: the third value, '600000', is the `stkcode`
  // and the last, 100, the `instrqty`. A new key needs its value at the same place in the row.
  const keys = ['projectid', 'market', 'stkcode', 'bsflag', 'pricemode', 'instrqty'];
  const instrstk = { keys, rows: [[projectid, '1', '600000', '0B', '4', 100]] };
  const kind = "instrtype: '1', instrsubtype: '1'";
  // The next person is asked for anew with each instruction, so a choice made in the popup counts
  // for the one that follows.
  const params = `{ ${kind}, instrstk: ${JSON.stringify(instrstk)}, transferoperid: ${await nextOf(projectid)} }`;
  const answer = await run<{ errmsg: string; data: { instrsno: string }[] }>(`ob.api.callLBMAsync(30002, ${params})`);
  expect(answer.errmsg).toBe('');
  // Looked up in the exchange's own books: the list of those awaited is what arrived there, not
  // what the terminal believes.
  const instr = practice.exchange.findInstr(Number(answer.data[0]?.instrsno), '1', '600000')!;
  return (instr['awaitlist'] as { userid: number }[]).map(({ userid }) => userid);
}

it('it waits for the person whom the workflow names, and for another one who was chosen by keys', async () => {
  expect(await nextOf(PROJECT)).toBe(DEALER);
  expect(await place(PROJECT)).toEqual([DEALER]);
  // This is source text for the page, as a function like `getAssets` could not be handed over as
  // data. It offers the popup the one account.
  const scope = `{ DOM: document.body, position: 'bottom', getAssets: () => [{ projectid: ${PROJECT} }] }`;
  await run(`void ob.openWorkflowPopup(${scope})`);
  const popup = main.locator('.workflow-popup');
  await popup.waitFor();
  // One step down moves the choice from DEALER to OTHER and counts at once, without an Enter. The
  // Escape after it closes the popup and does not take the choice back.
  await main.keyboard.press('ArrowDown');
  await until('the choice', async () => (await nextOf(PROJECT)) === OTHER);
  await main.keyboard.press('Escape');
  await popup.waitFor({ state: 'detached' });
  expect(await place(PROJECT)).toEqual([OTHER]);
});

it('a workflow that the firm changes counts from then on', async () => {
  const [standard] = practice.workflows.of(APPROVED);
  expect(await nextOf(APPROVED)).toBe(100010);
  // The first node stays, 100011 takes the second place and DEALER the last. The terminal has to
  // move from 100010 to 100011 without a new login.
  practice.changeWorkflow({ ...standard!, nodes: [standard!.nodes[0]!, [100011], [DEALER]] });
  await until('the changed workflow', async () => (await nextOf(APPROVED)) === 100011);
  expect(await place(APPROVED)).toEqual([100011]);
});

it('an account that is taken away, or the right to trade it, leaves its user at once, and its tick with it', async () => {
  const { staff } = practice;
  const [user, officer] = [staff.user(100001)!, staff.user(80012)!];
  const isIt = ({ projectid, layer }: Record<string, unknown>) => projectid === PROJECT && layer === '1';
  const right = staff.productLines(user, officer).find(isIt)!;
  const panel = main.locator('.accounts-panel');
  // Places at the exchange directly, past the form, and returns the row that would show it. A
  // locator looks only when it is used, so it can be made while the row may not be seen yet.
  const buy = (stkcode: string) => {
    const line = { projectid: PROJECT, market: '1', stkcode, bsflag: '0B', qty: 300, amount: 0, more: {} };
    practice.exchange.place([{ ...line, pricemode: '1', price: 0 }], { uid: 100001, name: '周明远' });
    return main.locator('.list-tab:visible .GridRow', { hasText: stkcode });
  };
  const before = buy('600010');
  await before.waitFor();
  await tick(`88${PROJECT}0001`);
  // The pair of figures tells both things: from 1 / 45 to 0 / 44 the tick is gone and so is the
  // account.
  await panel.getByText('已选 1 / 45').waitFor();
  expect(staff.setProducts(user, [{ ...right, action: 'D' }], officer)).toBe('');
  await panel.getByText('已选 0 / 44').waitFor();
  await main.getByText('的权限，其指令、委托、成交、持仓和条件单不再显示').first().waitFor();
  await before.waitFor({ state: 'detached' });
  // what others do with it meanwhile is there when he has it again, if only to look at it
  const meanwhile = buy('600020');
  // With `operflag` '0' an account comes back to be looked at but stays out of the count, which
  // remains 44; with '1' it is counted again and makes 45.
  const give = (rows: Record<string, unknown>[], operflag: string) =>
    staff.setProducts(
      user,
      rows.map((row) => ({ ...row, qryflag: '1', operflag, traderight: '@', action: 'A' })),
      officer,
    );
  // Late records open a gap in which the account is back and its rows are not.
  practice.faults.add({ kind: 'late', funcid: PB_LBM.LOAD_INFO_SUB, ms: 3000 });
  give([right], '0');
  await until('the account', () => run(`ob.CacheStore.asset(${PROJECT}) !== undefined`));
  // what is here of it is from before
  await main.waitForTimeout(500);
  // The terminal had this row before the right was taken. It must not show it again from what it
  // kept, but wait for the records, which then bring both rows.
  expect(await before.count()).toBe(0);
  await Promise.all([before.waitFor(), meanwhile.waitFor()]);
  expect(await panel.getByText('已选 0 / ').innerText()).toBe('已选 0 / 44');
  // Read while the account of `right` may only be looked at, so `right` is added beside `traded`
  // when everything is given back. Ids are turned into numbers on both sides, or '1009' would not
  // match 1009.
  const own = new Set((await run<unknown[]>('ob.User.PB_CANTRADEPID')).map(Number));
  const traded = staff
    .productLines(user, officer)
    .filter(({ projectid, layer }) => layer === '1' && own.has(Number(projectid)));
  give(traded, '0');
  await panel.getByText('已选 0 / 0').waitFor();
  give([...traded, right], '1');
  await panel.getByText('已选 0 / 45').waitFor();
  // With the search empty more than one account has to be listed: `nth(1)` is the second row.
  await main.getByLabel('搜索账户').fill('');
  await panel.locator('.GridRow').nth(1).waitFor();
});

it('while an order is typed the choice opens beside it, and takes no key', async () => {
  const account = main.locator('.accounts-panel .GridRow', { hasText: '交易员执行' }).first();
  await account.locator('.check_box').click();
  const field = (name: string) => main.locator(`.order-form [data-field=${name}] input`);
  await field('stock').focus();
  await main.keyboard.type('600000');
  const popup = main.locator('.workflow-popup');
  await popup.waitFor();
  await until('a price', async () => Number(await field('price').inputValue()) > 0);
  await main.keyboard.press('Enter');
  await main.keyboard.press('Enter');
  await main.keyboard.type('1200');
  // The popup has been open since the code was typed, and the Enters and figures still went to the
  // form.
  expect(await field('num').inputValue()).toBe('1,200');
  await main.keyboard.press('Alt+0');
  await until('the menus', () => main.evaluate(() => document.activeElement?.closest('.menu-search') !== null));
  await main.keyboard.press('Escape');
  // The Escape was for the menus; the popup has to outlive it.
  await popup.waitFor();
  // A click elsewhere closes the popup and still does its own work, so the search box has the
  // focus afterwards.
  await main.getByPlaceholder('搜索账户').click();
  await popup.waitFor({ state: 'detached' });
  expect(await main.evaluate(() => document.activeElement?.getAttribute('placeholder'))).toBe('搜索账户');
  // with everybody's next persons in it: neither the accounts nor the lists are hidden
  await account.locator('.check_box').click();
  await field('stock').fill('600001');
  await popup.getByText('程万里').first().waitFor();
  // Parts of a pixel are dropped, so that 500.4 against 500.2 does not count as reaching lower.
  const bottomOf = (one: Locator) => one.evaluate((element) => Math.floor(element.getBoundingClientRect().bottom));
  expect(await bottomOf(popup)).toBeLessThanOrEqual(await bottomOf(main.locator('.beside-form:visible')));
});
