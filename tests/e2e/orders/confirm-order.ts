/*
 * Sends orders through the confirmation dialog and compares the instructions that reach the
 * exchange with what was confirmed. Before each test the faults are cleared, the number of
 * instructions is noted and three accounts are ticked; placed then returns only what has been
 * added since. type fills the form up to the last Enter, and open goes on until the risk trial is
 * over and 确定 can be pressed. A test that expects no order, or none too many, allows some time
 * before it counts, since one could still be on its way.
 */
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from '../logged-in';
import { until } from '../terminal';

// What the confirmation of an order sends, held against the books of the exchange.

const { INSTR_ORDER_MULTI: order, RISK_PRECALC: trial } = PB_LBM;
/**
 * The number of rows that beforeEach ticks; the two have to change together.
 */
const ACCOUNTS = 3;
logInFirst(100001, {
  projects: 60,
  quotesEvery: 200,
  async prepare() {
    await main.getByLabel('证券代码').waitFor();
  },
});

const dialog = () => main.getByRole('dialog', { name: '下单确认' });
const yes = () => dialog().getByRole('button', { name: '确定' });
const submit = () => main.locator('.order-form button[type=submit]');
const message = () => main.locator('.order-form').innerText();
/**
 * A Map keeps the order of insertion, so slice drops exactly the instructions that were there
 * before the test. It is read anew at each call.
 */
const placed = () => [...practice.exchange.instrs.values()].slice(before);
/**
 * Time for an order too many to turn up, before a test states that there is none.
 */
const settled = () => main.waitForTimeout(700);
/**
 * The submit button shows 处理中 while an answer is outstanding. After that comes the same pause for
 * latecomers.
 */
async function ended(): Promise<void> {
  await until('the end', async () => !(await submit().innerText()).includes('处理中'));
  await settled();
}
let before = 0;
beforeEach(async () => {
  practice.faults.clear();
  before = practice.exchange.instrs.size;
  // accounts whose orders nobody else handles: no question comes before the confirmation
  const boxes = main.locator('.accounts-panel .GridRow .check_box');
  for (const row of [3, 7, 8]) {
    // after a refusal only the refused ones are ticked
    if (await boxes.nth(row).locator('.uncheck').count()) await boxes.nth(row).click();
  }
});

/** Types an order up to its last Enter. */
async function type(stkcode = '600036', quantity = '200'): Promise<void> {
  // An order of the test before may still be in progress, and the form has to be free before it is
  // typed into.
  await until('the form to be free', async () => !(await submit().innerText()).includes('处理中'));
  await main.getByLabel('证券代码').focus();
  await main.keyboard.type(stkcode);
  await until('a price', async () => Number(await main.getByLabel('委托价格').inputValue()) > 0);
  await main.keyboard.press('Enter');
  await main.keyboard.press('Enter');
  await main.keyboard.type(quantity);
}
async function open(...what: Parameters<typeof type>): Promise<void> {
  await type(...what);
  await main.keyboard.press('Enter');
  await dialog().waitFor();
  // The dialog appears before the risk trial has ended, and until then 确定 is disabled.
  await until('the trial', () => yes().isEnabled());
}

it.each<[string, () => Promise<unknown>]>([
  ['a held Enter', () => Promise.all(Array.from({ length: 8 }, () => main.keyboard.down('Enter')))],
  ['a doubled Enter', () => main.keyboard.press('Enter').then(() => main.keyboard.press('Enter'))],
  ['a double click', () => yes().dblclick({ delay: 60 })],
])('%s sends each row once', async (_what, press) => {
  await open();
  await press();
  // Lets go of the key that the first case holds down; otherwise the next tests would start with
  // Enter still pressed.
  await main.keyboard.up('Enter');
  // At least, not exactly: with an order too many the wait still ends, and the exact comparison
  // below reports it.
  await until('the orders', () => placed().length >= ACCOUNTS);
  await settled();
  expect(placed().map(({ instrqty }) => instrqty)).toEqual([200, 200, 200]);
  expect(new Set(placed().map(({ projectid }) => projectid)).size).toBe(ACCOUNTS);
  expect(await dialog().count()).toBe(0);
});

it('an Enter that is held from the form on confirms nothing', async () => {
  await type();
  // Twelve times 80 ms is about a second of holding. The first Enter submits the form, and the
  // repeats then meet the open dialog.
  for (let press = 0; press < 12; press++) {
    await main.keyboard.down('Enter');
    await main.waitForTimeout(80);
  }
  await main.keyboard.up('Enter');
  expect([placed().length, await dialog().count()]).toEqual([0, 1]);
  await main.keyboard.press('Escape');
  await settled();
  expect([placed().length, await dialog().count()]).toEqual([0, 0]);
});

it('the Enter that wakes the machine confirms nothing of before', async () => {
  await open();
  // Puts the clock of the page one hour ahead for half a second, as if the machine had slept. The
  // Enter below has to fall within that time.
  await main.evaluate(`{
    const { now } = Date;
    Date.now = () => now() + 3_600_000;
    setTimeout(() => (Date.now = now), 500);
  }`);
  await main.keyboard.press('Enter');
  await main.getByText('刚才的操作未执行').first().waitFor();
  await main.waitForTimeout(1100);
  expect([placed().length, await dialog().count()]).toEqual([0, 1]);
  await main.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
});

it('an Enter too many at the locked screen confirms nothing that stood behind it', async () => {
  await open();
  await main.evaluate("import('@ob/renderer').then(({ host }) => host.loginInfo.lockTrade())");
  const lock = main.getByRole('dialog', { name: '交易已锁定' });
  await lock.getByRole('textbox').focus();
  await main.keyboard.type('practice');
  // for as long as the firm takes over the password
  await until('an Enter too many', async () => {
    await main.keyboard.press('Enter');
    await main.waitForTimeout(130);
    return main.getByText('画面刚刚变化').isVisible();
  });
  await lock.waitFor({ state: 'detached' });
  await settled();
  expect([placed().length, await dialog().count()]).toEqual([0, 1]);
  await main.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
});

it('who has seen his quantity there, and goes back, types another one', async () => {
  await open();
  await main.keyboard.press('Escape');
  await dialog().waitFor({ state: 'detached' });
  // Typed without clicking or clearing: the focus must be back on the quantity with its old value
  // selected, or the field would read 200500.
  await main.keyboard.type('500');
  expect(await main.getByLabel('委托数量').inputValue()).toBe('500');
});

it('waits for the risk rules, and sends what was typed over and left ticked', async () => {
  // Holds back the trial for four seconds, long enough to press Enter while confirming is not
  // possible yet.
  practice.faults.add({ kind: 'late', funcid: trial, ms: 4000 });
  await type();
  // it is there for a moment only
  const waiting = dialog().getByText('结束后才能确认').waitFor();
  await main.keyboard.press('Enter');
  await waiting;
  await main.keyboard.press('Enter');
  await main.getByText('按回车时还不能确认').waitFor();
  await settled();
  expect(placed()).toEqual([]);
  await until('the trial', () => yes().isEnabled());
  await dialog().getByLabel('数量').nth(1).fill('500');
  // Takes out the first row. The second with its new 500 and the third with 200 remain, and those
  // are the two orders expected.
  await dialog().locator('.GridRow .check_box').nth(0).click();
  await until('the trial of what was typed', () => yes().isEnabled());
  await main.keyboard.press('Enter');
  await until('the orders', () => placed().length === 2);
  await ended();
  expect(placed().map(({ instrqty }) => instrqty)).toEqual([500, 200]);
});

it('what an account may not order stands at the end with its reason, and stays behind', async () => {
  // the second one is a credit account, for which the share is no collateral
  await main.locator('.accounts-panel .GridRow .check_box').nth(1).click();
  await open();
  // Rows without a gridcell, such as a header, are left out, so that last() is an account.
  const rows = dialog()
    .getByRole('row')
    .filter({ has: main.getByRole('gridcell') });
  expect(await rows.last().innerText()).toContain('该证券不属于担保证券范围');
  expect([await dialog().locator('.GridRow.held').count(), await dialog().locator('.GridTotals').innerText()]).toEqual([
    1,
    expect.stringMatching(/已选 3 \/ 4/),
  ]);
  await main.keyboard.press('Enter');
  await until('the orders', () => placed().length >= ACCOUNTS);
  await ended();
  expect(placed()).toHaveLength(ACCOUNTS);
  // beforeEach only sets ticks and never removes one, so the fourth account has to be taken out
  // here.
  await main.locator('.accounts-panel .GridRow .check_box').nth(1).click();
});

it('who leaves a row out just as the verdicts move all rows sees which one it was before anything goes out', async () => {
  const { exchange } = practice;
  const check = exchange.check.bind(exchange);
  let refused: unknown;
  // the first row's account has no money
  const checking = vi.spyOn(exchange, 'check').mockImplementation((line) => {
    // Remembers the account of the first line that is checked and refuses it each time, while
    // other lines go to the real check.
    refused ??= line.projectid;
    return line.projectid === refused ? '可用资金不足' : check(line);
  });
  onTestFinished(() => checking.mockRestore());
  // The delay lets the rows stand in their first order for a while before the verdicts move them.
  practice.faults.add({ kind: 'late', funcid: trial, ms: 1000 });
  await type();
  await main.keyboard.press('Enter');
  await dialog().waitFor();
  // Runs inside the page because the press must hit in the very frame in which the rows have
  // moved; calls from the test would come too late.
  const isTaken = await main.evaluate(async () => {
    const rows = () => [...document.querySelectorAll<HTMLElement>('dialog .GridRow')];
    // Sorted by place on the screen, since the order of the elements in the document need not be
    // the one the user sees.
    const top = () =>
      rows().toSorted((one, other) => one.getBoundingClientRect().top - other.getBoundingClientRect().top)[0]!;
    const first = top();
    while (top() === first) await new Promise(requestAnimationFrame);
    const press = new MouseEvent('mousedown', { bubbles: true, cancelable: true });
    // dispatchEvent returns false if a listener has prevented the default, so false means that the
    // press didn't put the cursor into the quantity.
    const isTaken = top().querySelector('input')!.dispatchEvent(press);
    top()
      .querySelector('.check_box')!
      .dispatchEvent(new MouseEvent('click', { detail: 1, bubbles: true }));
    const buttons = [...document.querySelectorAll<HTMLButtonElement>('dialog button')];
    const yes = buttons.find(({ textContent }) => textContent.includes('确定'))!;
    while (yes.disabled) await new Promise(requestAnimationFrame);
    yes.click();
    return isTaken;
  });
  // what is typed next isn't another account's quantity, either
  expect(isTaken).toBe(false);
  await main.getByText('列表刚刚变动，请核对勾选').waitFor();
  // a press that follows within a second is the same one
  await main.waitForTimeout(1100);
  expect(placed()).toEqual([]);
  await main.keyboard.press('Enter');
  // Of three accounts one is refused and one was just unticked, which leaves one.
  await until('the order', () => placed().length === 1);
  await ended();
});

it.each([
  ['refused', { kind: 'refuse', text: '柜台拒绝' }, 2, '1笔未下达：柜台拒绝'],
  ['answered twice', { kind: 'twice' }, 3, ''],
] as const)('what is told of an order that is %s agrees with the books', async (_what, fault, count, told) => {
  await open();
  // Added only once the dialog is ready, and for the order function alone. A refusal strikes one
  // of the three accounts, so two instructions remain.
  practice.faults.add({ ...fault, funcid: order });
  await main.keyboard.press('Enter');
  await ended();
  expect([placed().length, await message()]).toEqual([count, expect.stringContaining(told)]);
});

it('what the user wants to be asked is the same in the confirmation and in the settings', async () => {
  await open();
  await dialog().getByText('不再提醒').click();
  // The dialog is left without confirming, and still the choice not to be asked again must have
  // been kept.
  await main.keyboard.press('Escape');
  await settled();
  await main.getByRole('button', { name: '系统设置' }).click();
  const settings = main.getByRole('dialog', { name: '系统设置' });
  await settings.getByRole('tab', { name: '交易', exact: true }).click();
  await settings.getByRole('tab', { name: '交易确认' }).click();
  const whole = settings.getByLabel('单券指令的全部弹框');
  const own = settings.getByRole('row', { name: '单券指令' }).getByLabel('下单');
  expect([await own.isChecked(), await whole.isChecked()]).toEqual([false, false]);
  // Asking again for this one kind must be enough to turn the box for the whole group on.
  await own.click();
  expect(await whole.isChecked()).toBe(true);
  await main.keyboard.press('Escape');
  // open waits for the dialog, so this fails if the setting has not brought the question back.
  await open();
  await main.keyboard.press('Escape');
  expect(placed()).toEqual([]);
});

it('takes no order for refused whose answer a lost line has swallowed', async () => {
  await open();
  practice.faults.add({ kind: 'drop', funcid: order });
  await main.keyboard.press('Enter');
  // the others were on the line with it, or went by the next one and were answered
  await ended();
  // The message tells how many results are unknown, and without such a message it is 0. With one
  // unknown, two of the three orders must be in the records.
  const unknown = Number(/(\d)笔结果未知/.exec(await message())?.[1] ?? 0);
  // A user who reads that an order was not placed might send it again, so a lost answer must not
  // be called a refusal.
  expect(await message()).not.toContain('未下达');
  // what the records show is known
  expect(placed()).toHaveLength(ACCOUNTS - unknown);
  expect(new Set(placed().map(({ projectid }) => projectid)).size).toBe(placed().length);
});

it('who buys what the exchanges watch signs that he has read of it, and the orders name his signature', async () => {
  await type('600066');
  await main.keyboard.press('Enter');
  const warning = main.getByRole('dialog', { name: '重点监控证券风险提示' });
  await warning.getByRole('button', { name: '取消' }).click();
  await ended();
  expect([placed().length, await dialog().count()]).toEqual([0, 0]);
  // The form has kept the order after the cancelled warning, so it is submitted again without
  // typing.
  await submit().click();
  await warning.getByRole('button', { name: '我已知悉风险' }).click();
  await dialog().waitFor();
  await until('the trial', () => yes().isEnabled());
  await yes().click();
  await until('the orders', () => placed().length === ACCOUNTS);
  // The signature lies inside a JSON text on the instruction. Every order must carry one, 36
  // characters of hex digits and hyphens as in a UUID.
  const signatures = placed().map(
    ({ ori_param_value_instr_stk: told }) => JSON.parse(String(told)).TradePanel.zdzqSignId,
  );
  expect(signatures).toEqual(Array(ACCOUNTS).fill(expect.stringMatching(/^[\da-f-]{36}$/)));
});
