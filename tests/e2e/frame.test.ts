/*
 * Drives the logged-in terminal and looks at both its window and the practice firm behind it. An
 * event is saved in the calendar, then changed at the firm so that its reminder falls due; after
 * that the look is changed and the terminal restarted. The tests share one login and run in order:
 * the second expects the message that the first has caused.
 */
import { expect, it } from 'vitest';
import { logInFirst, main, practice } from './logged-in';
import { until } from './terminal';

// What belongs to the terminal itself: its calendar, and how it looks.

const login = logInFirst(100001, { projects: 12 });
const card = () => main.locator('[data-card^=calendar]');

it('what a user writes into his calendar stands there, and he is told of it in time, once', async () => {
  await main.getByRole('tab', { name: '单券指令' }).waitFor();
  // Passed as text, so that the import is resolved in the window and not by the test runner.
  await main.evaluate("import('@ob/renderer').then(({ host }) => host.router.navigateTo(99041300))");
  await main.getByRole('button', { name: '新建事件' }).first().click();
  const dialog = main.getByRole('dialog', { name: '新建事件' });
  await dialog.getByLabel('标题').fill('与托管行核对头寸');
  // The fault refuses one save. The second press goes through with nothing cleared in between.
  practice.faults.add({ kind: 'refuse', funcid: 95000 });
  await dialog.getByRole('button', { name: '保存' }).click();
  // what was typed is still there
  await dialog.getByText('未能保存').waitFor();
  await dialog.getByRole('button', { name: '保存' }).click();
  const event = main.locator('.month .event', { hasText: '与托管行核对头寸' });
  await event.waitFor();

  const [written] = await until('the event at the firm', () => {
    const own = practice.calendar.events(100001, { begindate: '00010101', enddate: '00010101', eventid: 900001 });
    // An empty array counts as true, so it is turned into undefined for the wait to go on.
    return own.length ? own : undefined;
  });
  // A second and a half ahead in local time, without colons: 09:05:07 becomes 090507.
  const soon = new Date(Date.now() + 1500).toTimeString().slice(0, 8).replaceAll(':', '');
  const changed = { ...written, action: 'U', begintime: soon, endtime: '235959', notify_mode: '0sec' };
  expect(practice.calendar.handle(100001, changed)).toBe('');
  await card().getByText('与托管行核对头寸').waitFor();
});

it('the skin and the size are as they were left after a restart, and nothing is told again', async () => {
  await main.getByTitle('皮肤').click();
  await main.getByRole('button', { name: '浅色主题' }).click();
  await main.getByTitle('界面大小').click();
  await main.getByLabel('放大').click();
  const look = () =>
    main.evaluate(() => [document.documentElement.dataset['theme'], document.documentElement.style.zoom]);
  await until('the new look', async () => (await look()).join() === 'light,1.1');
  await login.restart();
  expect(await look()).toEqual(['light', '1.1']);
  // the list of today's messages is there, with what was told before
  await main.getByTitle('日历事件提醒').locator('b').waitFor();
  // Counted after the list is there, so that no card means none was shown again, not that it was
  // too early.
  expect(await card().count()).toBe(0);
});
