/*
 * Checks what the terminal shows around its pages: calendar reminders, the card for failed orders,
 * the settings dialog, and the skin and size. Each test works in the main window and uses the
 * practice firm directly to store events, place orders or cut the line. They run one after another
 * in one terminal, and the last one deals with what those before have left open. It then restarts
 * the terminal to tell what is kept from what would be told again.
 */
import { expect, it } from 'vitest';
import { formatDate } from '../../../base/core/common/date';
import { closeMessages, logInFirst, main, practice } from '../logged-in';
import { press, until } from '../terminal';

// What belongs to the terminal itself: its calendar, and how it looks.

const login = logInFirst(100001, {
  projects: 60,
  // what comes with the day's records is no news
  prepare: () => main.getByText('今天还没有指令').or(main.locator('.list-tab:visible .GridRow')).first().waitFor(),
});
/**
 * A function, so that main is read at the moment of the call, after a restart as well.
 */
const card = () => main.locator('[data-card^=calendar]');
/**
 * The first match or undefined, so it can be asked repeatedly until the firm has the event.
 */
const written = (eventid: number) =>
  practice.calendar.events(100001, { begindate: '00010101', enddate: '00010101', eventid })[0];

/** Has an event that the user has written begin in a moment, and waits until he is told. */
async function remind(event: object, title: string): Promise<void> {
  // The time of day 1.5 seconds from now as six digits: 14:05:09 becomes 140509. The lead leaves
  // time to store the event before it begins.
  const soon = new Date(Date.now() + 1500).toTimeString().slice(0, 8).replaceAll(':', '');
  const changed = { ...event, begintime: soon, endtime: '235959', notify_mode: '0sec' };
  expect(practice.calendar.handle(100001, changed)).toBe('');
  await card().getByText(title).waitFor();
}

it('what a user writes into his calendar stands there, and he is told of it in time, once', async () => {
  await main.evaluate("import('@ob/renderer').then(({ host }) => host.router.navigateTo(99041300))");
  await main.getByRole('button', { name: '新建事件' }).first().click();
  const dialog = main.getByRole('dialog', { name: '新建事件' });
  await dialog.getByLabel('标题').fill('与托管行核对头寸');
  // Hits the first save. The second one succeeds with nothing typed again, which shows that the
  // dialog has kept its contents.
  practice.faults.add({ kind: 'refuse', funcid: 95000 });
  await dialog.getByRole('button', { name: '保存' }).click();
  // what was typed is still there
  await dialog.getByText('未能保存').waitFor();
  await dialog.getByRole('button', { name: '保存' }).click();
  const event = main.locator('.month .event', { hasText: '与托管行核对头寸' });
  await event.waitFor();

  // The event is taken from the firm and sent back whole, with its times and its way of notifying
  // changed and U as the action.
  const own = await until('the event at the firm', () => written(900001));
  await remind({ ...own, action: 'U' }, '与托管行核对头寸');
});

it('an order that was refused while the line was down is told when it is back, in the largest type too', async () => {
  const line = { market: '1', stkcode: '600020', bsflag: '0B', pricemode: '2', price: 999, qty: 100, amount: 0 };
  // The line goes down for a second before the order is placed, so the refusal has to reach the
  // user after the connection is back.
  practice.faults.add({ kind: 'drop', ms: 1000 });
  practice.exchange.place([{ ...line, projectid: 1001, more: {} }], { uid: 100001, name: '周明远' });
  const failure = main.locator('[data-card=messages-failed]');
  await failure.getByText('数量:100 价格:999.000').waitFor();
  // A small window together with the largest type leaves the card the least room.
  await main.setViewportSize({ width: 1024, height: 576 });
  const setSize = async (size: string) => {
    await main.getByTitle('界面大小').click();
    await main.getByRole('textbox', { name: '界面大小' }).fill(size);
    await press(main, 'Enter', 'Escape');
  };
  await setSize('200');
  // A card that isn't visible has no box and counts as width 0, so the wait goes on until it is
  // wider than 150 pixels.
  const readable = async () => ((await failure.boundingBox())?.width ?? 0) > 150;
  await until('a line that can be read', readable);
  // Size and window are put back, since the tests below use the same terminal.
  await setSize('100');
  await main.setViewportSize({ width: 1366, height: 768 });
  await closeMessages();
  await failure.getByLabel('查看提醒').click();
  const told = main.getByRole('dialog', { name: '失败与未知' });
  await told.getByText('委托价格超出涨跌幅限制').waitFor();
  await press(main, 'Escape');
  await told.waitFor({ state: 'detached' });
  // Once the user has looked at the failures, the card that announced them is gone.
  expect(await failure.count()).toBe(0);
});

it('who leaves changed split orders without saving them is told that they go on as before', async () => {
  await main.getByLabel('系统设置').click();
  const dialog = main.getByRole('dialog', { name: '系统设置' });
  await dialog.getByRole('tab', { name: '交易', exact: true }).click();
  await dialog.getByRole('tab', { name: '拆单参数' }).click();
  // One changed box is enough: the dialog is then closed without saving, and the notice has to
  // follow.
  await dialog.getByLabel('股票科创板拆单').click();
  await dialog.getByLabel('关闭').click();
  await main.getByText('拆单参数的修改没有保存').waitFor();
});

it('the skin and the size are as they were left after a restart, and nothing is told again', async () => {
  // Both dates of the added event are today, because the reminder is due within seconds. Without a
  // reminder before the restart, its absence afterwards would prove nothing.
  const today = formatDate('yyyyMMdd', new Date());
  // unless the first test has been here
  if (!(await card().count()))
    await remind({ action: 'A', title: '核对估值', begindate: today, enddate: today }, '核对估值');
  // what the test before has opened
  if (await main.locator('dialog.MsgQryDetail').isVisible()) await main.keyboard.press('Escape');
  await main.getByTitle('皮肤').click();
  await main.getByRole('button', { name: '浅色主题' }).click();
  await main.getByTitle('界面大小').click();
  await main.getByLabel('放大').click();
  const look = () =>
    main.evaluate(() => [document.documentElement.dataset['theme'], document.documentElement.style.zoom]);
  // Waits for theme and size together before the restart. One step up from 100 gives a zoom of
  // 1.1.
  await until('the new look', async () => (await look()).join() === 'light,1.1');
  await login.restart();
  expect(await look()).toEqual(['light', '1.1']);
  // the list of today's messages is there, with what was told before
  await main.getByTitle('日历事件提醒').locator('b').waitFor();
  // Counted after the list of messages has its number: earlier, a missing card could just mean
  // that nothing had been loaded yet.
  expect(await card().count()).toBe(0);
});
