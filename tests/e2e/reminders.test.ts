import { expect, it } from 'vitest';
import { logInFirst, main, practice } from './logged-in';
import { until } from './terminal';

// What comes by itself while somebody works, and the web pages of the firm beside it.

/** An adviser, who has the firm's research. */
const login = logInFirst(100013, { projects: 24 });

it('tells of news without taking a key of what is typed, and opens it', async () => {
  const field = main.locator('[data-field=stock] input').first();
  await field.click();
  await field.pressSequentially('600');
  practice.news.tell();
  const card = main.locator('[data-card=smart-info]');
  // weightier ones are shown before it, and stay for half a minute unless he closes them
  const earlier = main.locator('.reminder-strip').getByLabel('关闭').first();
  // it stays as long as somebody points at it
  const point = () =>
    card.hover({ timeout: 1000 }).then(
      () => true,
      () => false,
    );
  await until('the news', async () => {
    if (await card.isVisible()) return point();
    if (await earlier.isVisible()) await earlier.click({ timeout: 1000 }).catch(() => {});
    return false;
  });
  await main.keyboard.type('519');
  expect(await field.inputValue()).toBe('600519');
  const title = await card.locator('b').innerText();
  await card.getByLabel('查看提醒').click();
  const page = main.locator('.SmartInfoContent').frameLocator('iframe');
  await until('the item', async () => (await page.locator('h1').innerText()) === title);
});

it('a failure that comes while somebody is about to close a reminder stands beside it, and isn’t closed with it', async () => {
  const show = (id: string, rank: number) =>
    main.evaluate(
      `import('@ob/renderer').then(({ reminderStrip }) => reminderStrip.show({ id: '${id}', rank: ${rank}, icon: 'warning', title: '${id}', text: '${'长'.repeat(60)}', onClose() {} }))`,
    );
  const card = (id: string) => main.locator(`[data-card=${id}]`);
  await main.evaluate(`import('@ob/renderer').then(({ reminderStrip }) => reminderStrip.clear())`);
  await show('read', 1);
  const cross = card('read').getByLabel('关闭');
  await cross.hover();
  const place = await cross.boundingBox();
  await show('failed', 4);
  await card('failed').waitFor();
  expect(await cross.boundingBox()).toEqual(place);
  await main.mouse.dblclick(place!.x + place!.width / 2, place!.y + place!.height / 2, { delay: 60 });
  await card('read').waitFor({ state: 'detached' });
  expect(await card('failed').count()).toBe(1);
});

it('tells what the fund service says', async () => {
  practice.tellOfFunds({ msgId: 'f1', msg: '衡江货币今日分红' });
  await main.getByText('衡江货币今日分红').first().waitFor();
});

it('keeps the windows of the quant page in its frame, on the web, and without the bridge', async () => {
  await main.getByText('量化', { exact: true }).click();
  const page = main.frameLocator('[name=keeps-windows]');
  const windows = login.terminal.pages().length;
  const heading = page.locator('h1');
  await page.getByText('本机文件').click();
  for (const opener of ['策略列表', '新窗口打开']) {
    expect(await heading.innerText()).toBe('量化平台');
    await page.getByText(opener).click();
    await until(opener, async () => (await heading.innerText()) === '量化平台 · 策略列表');
    await page.getByText('返回').click();
    await until('the way back', async () => (await heading.innerText()) === '量化平台');
  }
  expect(login.terminal.pages()).toHaveLength(windows);
  const frame = main.frames().find((one) => one.url().endsWith('/sites/quant'));
  expect(await frame!.evaluate('typeof OB + typeof client')).toBe('undefinedundefined');
});
