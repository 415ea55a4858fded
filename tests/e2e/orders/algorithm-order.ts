/*
 * Enters algorithm orders on the order form and compares the outcome with the instructions in the
 * practice records. type leads from the security code to the algorithm field; a test then types a
 * name and its parameters, confirms, and polls the records until they agree. Other tests place an
 * instruction with the exchange directly and then pause, change or restart it from the screen. All
 * share one window and its records, so later tests tell their own instructions by security or
 * quantity. The last test closes the window, so nothing that needs it can follow.
 */
import { expect, it } from 'vitest';
import { formatDate } from '../../../base/core/common/date';
import { PB_MENU } from '../../../base/core/common/vocabulary/menus';
import { logInFirst, main, placed, practice } from '../logged-in';
import { until } from '../terminal';

// Orders that are left to an algorithm, by keys alone once the accounts are ticked.

logInFirst(100001, {
  projects: 60,
  quotesEvery: 200,
  async prepare() {
    await main.getByLabel('证券代码').waitFor();
    await main.evaluate(
      `import('@ob/renderer').then(({ host }) => host.prefs.savePref('pbtradepopup', 'instr', true))`,
    );
    // nth counts from 0. Two accounts are ticked for the whole file, which is why an order sent
    // from the form comes out as two instructions.
    const boxes = main.locator('.accounts-panel .GridRow .check_box');
    for (const row of [3, 7]) await boxes.nth(row).click();
  },
});

/**
 * One key after the other, as each may move the focus that the next one needs.
 */
const press = async (...keys: string[]) => {
  for (const key of keys) await main.keyboard.press(key);
};
const message = () => main.locator('.order-form .tm-form-message').innerText();

/** Up to the field of the algorithm. */
async function type(stkcode: string, quantity: string): Promise<void> {
  await main.getByLabel('证券代码').focus();
  await main.keyboard.type(stkcode);
  // The price arrives some time after the code. The two Enters step over its field to the
  // quantity, so it has to be filled by then.
  await until('a price', async () => Number(await main.getByLabel('委托价格').inputValue()) > 0);
  await press('Enter', 'Enter');
  await main.keyboard.type(quantity);
  await press('Tab', 'Tab');
}

it('the name of no algorithm, or of one that does not trade the security, sends nothing', async () => {
  await type('204001', '100');
  await main.keyboard.type('ZZ');
  await press('Enter');
  await until('the refusal', async () => (await message()).includes('算法'));
  // Typed straight after the refusal, without clearing the field: the message must name KF TWAP
  // alone, with no ZZ left in front.
  await main.keyboard.type('KF TWAP');
  await press('Enter', 'Enter');
  await until('the refusal', async () => (await message()).includes('KF TWAP算法暂不支持正逆回购'));
  expect(placed()).toEqual([]);
});

it('on a low screen, too, the algorithm is in sight while something is wrong, and beside what else a tab shows', async () => {
  await main.setViewportSize({ width: 1366, height: 768 });
  const tab = (name: string) => main.getByRole('tab', { name, exact: true }).click();
  await tab('科创板');
  await main.getByLabel('证券代码').fill('688001');
  // Only the code has been filled in here, so submitting has to bring up a message, which takes
  // room on the low screen.
  await main.getByRole('button', { name: /买入下单/ }).click();
  await until('what is wrong', async () => (await message()) !== '');
  // what covers it would take the click
  await main.locator('.order-form').getByRole('combobox', { name: '算法' }).click({ trial: true, timeout: 2000 });
  // Empties the code and returns to the tab on which the next test types its order.
  await main.getByLabel('证券代码').fill('');
  await tab('A股');
});

it('an algorithm carries out the order of two accounts in slices', async () => {
  await type('600041', '1000');
  await main.keyboard.type('QX TWAP');
  await press('Enter', 'Tab', 'Tab');
  // it would begin with the market's day, which may be later than now
  const [begins, ends] = [0, 12_000].map((ms) => new Date(Date.now() + ms).toTimeString().slice(0, 8)) as [
    string,
    string,
  ];
  // The field is given digits alone: 09:30:05 is typed as 093005. The dialog must later show the
  // end with its colons.
  await main.keyboard.type(begins.replaceAll(':', ''));
  await press('Tab');
  await main.keyboard.type(ends.replaceAll(':', ''));
  await press('Enter');
  const dialog = main.getByRole('dialog', { name: '下单确认' });
  await dialog.getByText('QX TWAP').waitFor();
  expect(await dialog.innerText()).toContain(ends);
  // The button can be pressed only after the trial; an Enter before that would confirm nothing.
  await until('the trial', () => dialog.getByRole('button', { name: '确定' }).isEnabled());
  await press('Enter');
  // Counts all instructions there are, so no earlier test in this file may have sent one.
  await until('both instructions', () => placed().length === 2);
  // Both carry the full 1000: the quantity typed is meant for each account and isn't divided
  // between them.
  expect(placed()).toMatchObject(Array(2).fill({ instrsubtype: 'a', strategy_id: 8002, instrqty: 1000 }));

  await main.getByRole('radiogroup', { name: '今日记录' }).getByText('委托', { exact: true }).click();
  const slices = main.locator('.GridRow', { hasText: '600041' });
  await until('the first slices', async () => (await slices.count()) >= 4);
  // With slices in the list but neither account at 1000 yet, the order can't have gone out in one
  // piece. This has to be read before the 12 seconds of the run are over.
  expect(placed().every(({ orderqty }) => orderqty < 1000)).toBe(true);
  // The run itself lasts 12 seconds, so this wait is given 30.
  await until('the whole', () => placed().every(({ orderqty }) => orderqty === 1000), 30_000);
});

it('an order that is chased automatically tells the firm how', async () => {
  await type('600041', '700');
  await main.keyboard.type('自动追单');
  await press('Enter', 'Tab');
  await main.keyboard.type('8');
  await press('Enter');
  const dialog = main.getByRole('dialog', { name: '下单确认' });
  await dialog.getByText('8次').waitFor();
  await until('the trial', () => dialog.getByRole('button', { name: '确定' }).isEnabled());
  await press('Enter');
  // The instructions of 1000 from the test before have the same security, so the quantity tells
  // them apart.
  const chased = () => placed().filter(({ instrqty }) => instrqty === 700);
  await until('both instructions', () => chased().length === 2);
  expect(chased().map(({ instrsubtype }) => instrsubtype)).toEqual(['2', '2']);
  // algoparam is a JSON text. left still equals num, so none of the 8 attempts has been used up.
  expect(JSON.parse(String(chased()[0]!['algoparam']))).toMatchObject({ num: 8, left: 8, params: { pricemode: '3' } });
});

it('an algorithm rests and goes on when its user says so', async () => {
  const at = (minutes: number) => formatDate('yyyyMMdd-hh:mm:ss', new Date(Date.now() + minutes * 60_000));
  // Starts now and ends in half an hour, so that the algorithm is still at work while the test
  // pauses and restarts it.
  const StkAlgoParam = { strategy_id: '8002', TimeStart: at(0), TimeEnd: at(30) };
  const more = { instrsubtype: 'a', strategy_id: 8002, paramvaluestk: JSON.stringify({ StkAlgoParam }) };
  const line = { projectid: 1001, market: '1', stkcode: '600042', bsflag: '0B', qty: 9000, amount: 0, more };
  const [outcome] = practice.exchange.place([{ ...line, pricemode: '1', price: 0 }], { uid: 100001, name: '周明远' });
  // Read again and again below without another lookup, so this must be the record the exchange
  // itself goes on changing, not a copy.
  const instr = practice.exchange.findInstr(Number(outcome!['instrsno']), '1', '600042')!;
  await main.getByRole('radiogroup', { name: '今日记录' }).getByText('今日指令', { exact: true }).click();
  await main.locator('.list-tab:visible [role=row]', { hasText: '600042' }).dblclick();
  const opened = main.getByRole('dialog', { name: '指令委托明细' });
  // The caption names both the question and its button. With isLast the user also ticks 不再提醒,
  // after which the same question must not come again: the later 暂停 goes through without agree,
  // while 重启 is still asked.
  const agree = async (caption: string, isLast = false) => {
    const question = main.getByRole('dialog', { name: `${caption}确认` });
    if (isLast) await question.getByText('不再提醒').click();
    await question.getByRole('button', { name: caption }).click();
    // what it is for may be done before it is gone, and the next Escape would be its own
    await question.waitFor({ state: 'detached' });
  };
  await opened.getByRole('button', { name: '暂停算法' }).click();
  await agree('暂停算法', true);
  await until('the rest', () => instr.fn_algo_status === '9');
  await opened.getByRole('button', { name: '重启算法' }).click();
  await agree('重启算法');
  await until('the work', () => instr.fn_algo_status === '0');
  await press('Escape');

  // the same from its row, with nothing ticked, and asked only what he still wants to be asked
  const own = (name: string) =>
    main.locator('.list-tab:visible [role=row]', { hasText: '600042' }).getByRole('button', { name });
  // who presses a button of a row that has only just come is asked all the same
  await new Promise((seen) => setTimeout(seen, 600));
  await own('暂停').click();
  await until('the rest', () => instr.fn_algo_status === '9');
  await own('改参').click();
  const edit = main.getByRole('dialog', { name: '修改算法参数' });
  // In yyyyMMdd-hh:mm:ss the minutes are characters 12 and 13: eight for the day, a hyphen, two
  // for the hour and a colon come before them.
  expect(await edit.getByLabel('结束时间分').inputValue()).toBe(StkAlgoParam.TimeEnd.slice(12, 14));
  await edit.getByLabel('结束时间时').fill('23');
  await edit.getByLabel('结束时间分').fill('59');
  await press('Enter');
  await until('what it was told', () => String(instr['paramvaluestk']).includes('-23:59:'));
  // Only the end was edited. The start must come back as it was, although the parameters are
  // stored as one text.
  expect(JSON.parse(String(instr['paramvaluestk']))['StkAlgoParam']).toMatchObject({
    TimeStart: StkAlgoParam.TimeStart,
  });
  await own('重启').click();
  await agree('重启算法');
  await until('the work', () => instr.fn_algo_status === '0');

  await main.locator('.list-tab:visible [role=row]', { hasText: '600042' }).dblclick();
  await opened.getByRole('button', { name: '算法绩效' }).click();
  await main.locator(`[data-menu="${PB_MENU.POST_ANALSYS_ALGO_PERSONAL_HISTORY}"]`).waitFor();
  // Going to the performance page must close the details, which would otherwise lie over it.
  expect(await opened.isVisible()).toBe(false);
  // Back to the order page, on which the next test types.
  await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${PB_MENU.SINGLE_INST}))`);
  await main.getByLabel('证券代码').waitFor();
});

it('who names a limit for an algorithm at work that the market can’t reach reads so before it goes out', async () => {
  // Typed only to get a current price from the form; this order is never sent.
  await type('600043', '100');
  const price = Number(await main.getByLabel('委托价格').inputValue());
  const at = (minutes: number) => formatDate('yyyyMMdd-hh:mm:ss', new Date(Date.now() + minutes * 60_000));
  const StkAlgoParam = { strategy_id: '8002', TimeStart: at(0), TimeEnd: at(30) };
  const more = { instrsubtype: 'a', strategy_id: 8002, paramvaluestk: JSON.stringify({ StkAlgoParam }) };
  const line = { projectid: 1001, market: '1', stkcode: '600043', bsflag: '0B', qty: 9000, amount: 0, more };
  practice.exchange.place([{ ...line, pricemode: '2', price }], { uid: 100001, name: '周明远' });
  await main.getByRole('radiogroup', { name: '今日记录' }).getByText('今日指令', { exact: true }).click();
  const row = main.locator('.list-tab:visible [role=row]', { hasText: '600043' });
  await row.getByRole('button', { name: '改参' }).click();
  const edit = main.getByRole('dialog', { name: '修改算法参数' });
  await edit.getByLabel('价格', { exact: true }).fill('9999');
  await edit.getByText(/指定价格超过涨跌停/).waitFor();
  // Leaves without sending the change, and the wait makes sure that the dialog doesn't cover the
  // form for the next test.
  await press('Escape');
  await edit.waitFor({ state: 'detached' });
});

it('who closes the terminal is asked once, and what is still chased ends with it', async () => {
  await type('600041', '900');
  const price = main.getByLabel('委托价格');
  // 7% below the offered price, 9.30 for 10.00, so that the purchase isn't filled at once and
  // there is still something to chase when the terminal closes.
  await price.fill((Number(await price.inputValue()) * 0.93).toFixed(2));
  await main.getByLabel('算法', { exact: true }).focus();
  await main.keyboard.type('自动追单');
  await press('Enter', 'Enter');
  const confirmation = main.getByRole('dialog', { name: '下单确认' });
  await until('the trial', () => confirmation.getByRole('button', { name: '确定' }).isEnabled());
  await press('Enter');
  const chased = () => placed().filter(({ instrqty }) => instrqty === 900);
  await until('both chases', () => chased().filter(({ algostatus }) => algostatus === '2').length === 2);
  // who only wants to log out is told of them too, and may stay
  await main.getByRole('button', { name: '退出登录' }).click();
  const staying = main.getByRole('dialog', { name: '用户退出' });
  await staying.getByText('自动追单').waitFor();
  await staying.getByRole('button', { name: '取消' }).click();
  expect(chased().map(({ algostatus }) => algostatus)).toEqual(['2', '2']);
  // The promise of leave is not handed back. It may stay open until the question is answered, and
  // evaluate would wait along with it.
  const leave = () =>
    main.evaluate(`import('@ob/renderer').then(({ host }) => {
      void host.wayOut.leave({ closeSystem: true }, () => OB.ipc.send('sys.closeSystem', '{"closeSystem":true}'));
    })`);
  // Two requests to close at the same time must share one question, which the count below
  // confirms.
  await Promise.all([leave(), leave()]);
  const question = main.getByRole('dialog', { name: '系统退出' });
  await question.getByText('自动追单').waitFor();
  expect(await question.count()).toBe(1);
  await press('Enter');
  await until('the end of the terminal', () => main.isClosed());
  // The records belong to the practice exchange and can be read after the window is gone.
  expect(chased().map(({ algostatus }) => algostatus)).toEqual(['3', '3']);
});
