/*
 * Works the order form with keys and mouse in a logged-in terminal and counts what arrives in the
 * books of the practice exchange. One login serves all the tests here: `prepare` ticks one account
 * and switches a preference off, and the tests build on that state in their order. `before` holds
 * the number of instructions at the start of a test, so a test judges by the difference and not by
 * a total. `type` brings the form to where one more Enter sends, and the tests that order then
 * differ in how this last press is made.
 */
import { beforeEach, expect, it } from 'vitest';
import { PB_LBM } from '../../../base/core/common/vocabulary/function-ids';
import { logInFirst, main, practice } from '../logged-in';
import { until } from '../terminal';

// From the keys of a trader to the books of the exchange: each press is one order or none.

logInFirst(100001, {
  projects: 60,
  quotesEvery: 200,
  async prepare() {
    await main.getByLabel('证券代码').waitFor();
    const account = main.locator('.accounts-panel .GridRow', { hasText: '普通一号' }).first();
    await account.locator('.check_box').click();
    // orders go out at once, so that nothing but the form keeps a second one back
    await main.evaluate(
      `import('@ob/renderer').then(({ host }) => host.prefs.savePref('pbtradepopup', 'instr', false))`,
    );
  },
});

const code = () => main.getByLabel('证券代码');
const price = () => main.getByLabel('委托价格').inputValue();
const submit = () => main.locator('.order-form button[type=submit]');
const placed = () => practice.exchange.instrs.size;
let before = 0;
// Faults would outlast the test that added them, some by seconds, and the exchange keeps the
// orders of earlier tests. So both are settled anew before each test.
beforeEach(() => {
  practice.faults.clear();
  before = placed();
});

/** Types an order up to its last Enter. */
async function type(stkcode: string, quantity: string): Promise<void> {
  // The code brings its price by itself. The wait stands before the two Enters so that they are
  // pressed with a price in its field; after them the focus is in the quantity, where the last
  // figures go.
  await code().focus();
  await main.keyboard.type(stkcode);
  // Number('') is 0, so an empty field keeps the wait going.
  await until('a price', async () => Number(await price()) > 0);
  await main.keyboard.press('Enter');
  await main.keyboard.press('Enter');
  await main.keyboard.type(quantity);
}
/** A second order would have come by now. */
const settled = () => main.waitForTimeout(700);

it('goes from a typed code to the exchange by Enter alone, and is ready for the next order', async () => {
  await type('600000', '300');
  await main.keyboard.press('Enter');
  await until('the order', () => placed() > before);
  // The last value is taken for the newest, which holds as long as instructions are added at the
  // end.
  const [instr] = [...practice.exchange.instrs.values()].slice(-1);
  expect(instr).toMatchObject({ stkcode: '600000', instrqty: 300, bsflag: '0B' });
  await until('the code to have the focus', () => code().evaluate((box) => box === document.activeElement));
});

// Nothing is clicked between the choice of a kind and the typing, so the figures arrive only if
// the choice itself moves the focus to the field that belongs to it.
it('takes what is typed after 固定金额 was chosen for the amount', async () => {
  await type('600000', '300');
  for (const [kind, name, typed] of [
    ['固定金额', '委托金额', '50,000'],
    ['固定数量', '委托数量', '400'],
  ] as const) {
    await main.locator('.order-form:visible [data-field=numType] input').click();
    await main.getByRole('option', { name: kind }).click();
    // The comma is the form's work: 50000 is typed and 50,000 is read back.
    await main.keyboard.type(typed.replace(',', ''));
    expect(await main.getByLabel(name).inputValue()).toBe(typed);
  }
  const kind = main.locator('.order-form:visible [data-field=numType] input');
  // The same by keys: ArrowDown has to change the kind, and Tab has to leave the box, not just
  // close its list.
  await kind.click();
  for (const key of ['ArrowDown', 'Tab']) await main.keyboard.press(key);
  await main.getByLabel('委托金额').waitFor();
  expect(await kind.evaluate((box) => box === document.activeElement)).toBe(false);
  // Back to quantities, which the later tests type.
  await kind.click();
  await main.getByRole('option', { name: '固定数量' }).click();
});

it('shares a quantity as the parts of the accounts were typed, with wide figures too', async () => {
  const shared = main.locator('.accounts-panel .share');
  await shared.click();
  const part = main.getByLabel('分摊比例').first();
  await part.focus();
  // Plays an input method over the DevTools protocol: the wide figures stand as a composition
  // first and are then inserted, a way that plain `keyboard.type` does not go. The field has to
  // turn them into 12.
  const keyboard = await main.context().newCDPSession(main);
  await keyboard.send('Input.imeSetComposition', { text: '１２', selectionStart: 2, selectionEnd: 2 });
  await keyboard.send('Input.insertText', { text: '１２' });
  await keyboard.detach();
  expect(await part.inputValue()).toBe('12');
  // Emptied and folded away again, as the next tests use the same panel and account.
  await part.fill('');
  await shared.click();
});

it("says that what can be ordered is not known while the day's records are still coming", async () => {
  await type('600036', '100');
  const note = main.locator('.order-form .order-sum');
  // A figure has to be there first, or the note could not be seen to lose it.
  await until('what can be bought', async () => /可买 \d/.test(await note.innerText()));
  const late = practice.faults.add({ kind: 'late', funcid: PB_LBM.LOAD_INFO_SUB, ms: 3000 });
  // `void` keeps `evaluate` from waiting for the load. Otherwise the note would be looked for only
  // when the late records were already in.
  await main.evaluate("import('@ob/renderer').then(({ recordLoads }) => void recordLoads.load())");
  await until('the note', async () => (await note.innerText()).startsWith('今日记录不全，可用数量未知'));
  late.dispose();
  await until('what can be bought again', async () => /可买 \d/.test(await note.innerText()));
});

// For Playwright a second `down` without an `up` is a repeat, so six of them are one long press.
// The other two cases are two whole presses in quick succession.
it.each<[string, () => Promise<unknown>]>([
  ['a held Enter', () => Promise.all(Array.from({ length: 6 }, () => main.keyboard.down('Enter')))],
  ['a doubled Enter', () => main.keyboard.press('Enter').then(() => main.keyboard.press('Enter'))],
  ['a double click', () => submit().dblclick({ delay: 60 })],
])('%s is one order', async (_what, press) => {
  await type('600036', '200');
  await press();
  // Only the held Enter is still down here; the other cases have let go by themselves.
  await main.keyboard.up('Enter');
  await until('the order', () => placed() > before);
  // The wait above ends with the first order and would pass with two as well, so the count is
  // taken after a pause.
  await settled();
  expect(placed() - before).toBe(1);
});

it('says that an order is on its way, and sends no other one meanwhile', async () => {
  await type('600000', '100');
  // An answer that is 4000 ms late leaves time for three more Enters and a click while the first
  // order is out.
  practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI, ms: 4000 });
  // it is there for a moment only
  const working = submit().getByText('处理中').waitFor();
  await main.keyboard.press('Enter');
  await working;
  for (let press = 0; press < 3; press++) await main.keyboard.press('Enter');
  // `force` clicks without waiting for the button to be ready for it.
  await submit().click({ force: true });
  await until('the end', async () => (await submit().innerText()).includes('买入下单'));
  await settled();
  expect(placed() - before).toBe(1);
});

it.each([
  ['a click on a price', () => main.locator('.order-book:visible .level.sale').nth(2)],
  ['a step of the price', () => main.locator('.order-price').getByLabel('增加')],
])('a quantity that is typed after %s begins no other code', async (_what, place) => {
  // Stops short of the Enters that `type` presses, so the code still has the focus when the click
  // comes.
  await main.getByLabel('证券代码').focus();
  await main.keyboard.type('600000');
  await until('a price', async () => Number(await main.getByLabel('委托价格').inputValue()) > 0);
  await place().click();
  // No field is focused after the click. 300 has to land in the quantity, while 600000 stays as
  // the code.
  await main.keyboard.type('300');
  const fields = ['证券代码', '委托数量'].map((name) => main.getByLabel(name).inputValue());
  expect(await Promise.all(fields)).toEqual(['600000', '300']);
});

it('shows that prices are old, and lets no quick key send at one', async () => {
  await type('600000', '100');
  // Every quote site of the list is dropped for 3000 ms, and the texts below have to show up
  // within that time.
  for (const { NAME: site } of practice.quoteSites) practice.faults.add({ kind: 'drop', site, ms: 3000 });
  await main.locator('.order-book.old').waitFor();
  await main.getByText('没有最新行情，价格未校验').waitFor();
  await main.keyboard.press('Control+1');
  await main.getByText('行情中断，快捷下单未执行').waitFor();
  // Prices have to be fresh again before the next step, so that the second refusal comes from the
  // open dialog alone.
  await main.locator('.order-book:not(.old)').waitFor();
  // nor does one that is pressed where it is set
  await main.getByRole('button', { name: '键盘设置' }).click();
  await main.getByRole('dialog', { name: '键盘设置' }).waitFor();
  await main.keyboard.press('Control+1');
  await main.getByText('弹窗未关闭，快捷下单未执行').waitFor();
  await main.keyboard.press('Escape');
  expect(placed()).toBe(before);
});

it('a quick key that is held down orders once', async () => {
  await type('600000', '100');
  await main.getByRole('button', { name: '键盘设置' }).click();
  await main.getByRole('dialog', { name: '键盘设置' }).getByLabel('买入1数量', { exact: true }).fill('100');
  await main.getByRole('button', { name: '确定' }).click();
  await main.keyboard.down('Control');
  // Downs about 40 ms apart for 2500 ms, with no `up` between them: at most 63 for a single order.
  for (const end = Date.now() + 2500; Date.now() < end; ) {
    await main.keyboard.down('1');
    await main.waitForTimeout(40);
  }
  await main.keyboard.up('1');
  await main.keyboard.up('Control');
  expect(placed() - before).toBe(1);
});
