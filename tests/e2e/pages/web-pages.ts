import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { PB_MENU } from '../../../base/core/common/vocabulary/menus';
import { logInFirst, main } from '../logged-in';
import { until } from '../terminal';

/** The user's first page would take the place of any that was opened before it. */
const prepare = () => main.getByRole('tab', { name: '单券指令' }).waitFor();
logInFirst(100001, { projects: 60, prepare });

/** Opens a menu, and gives the page in it. */
async function open(menuid: number) {
  await main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${menuid}))`);
  return main.locator(`[data-menu="${menuid}"]`).frameLocator('iframe');
}
/** Those that open from now on. Some are gone before their page could be spoken to: the browser tells of these too. */
async function followWindows(page: Page) {
  const browser = await page.context().browser()!.newBrowserCDPSession();
  const windows = { opened: 0, open: new Set<string>() };
  let isNew = false;
  browser.on('Target.targetCreated', ({ targetInfo: { type, targetId } }) => {
    if (!isNew || type !== 'page') return;
    windows.opened++;
    windows.open.add(targetId);
  });
  browser.on('Target.targetDestroyed', ({ targetId }) => windows.open.delete(targetId));
  // first those that are there
  await browser.send('Target.setDiscoverTargets', { discover: true });
  isNew = true;
  return windows;
}
const route = () => main.url().split('#')[1];
const frameOf = (path: string) => until(path, () => main.frames().find((frame) => frame.url().endsWith(path)));

it('gives nothing to a page that goes on to another site, opens windows, leaves its frame or speaks for others', async () => {
  for (const [menuid, path] of [
    [97111021, '/strays/gone'],
    [97111023, '/strays/escapes'],
  ] as const) {
    await open(menuid);
    const page = await frameOf(path);
    await until('all that it tries', () => page.evaluate("'got' in document.body.dataset"));
    expect(await page.evaluate('document.body.dataset.got + typeof OB')).toBe('undefined');
    await frameOf('/strays/gone');
  }
  const opener = await open(97111022);
  await opener.getByText('仿冒文档').waitFor();
  const windows = await followWindows(main);
  for (const name of ['仿冒文档', '仿冒窗口']) await opener.getByText(name).click();
  // the first one gets none
  await until('a window', () => windows.opened > 0);
  await until('its end', () => windows.open.size === 0);
  expect(route()).toBe('searchReport/97111022');
  expect(await main.locator('.ob-export-popup').count()).toBe(0);

  const reports = await open(PB_MENU.RESEARCH_REPORT_NEWS);
  await reports.getByText('导出清单').click();
  await main.locator('.ob-export-popup').getByText('取消').click();
  // unpainted, its window would lose clicks to views that have gone
  expect(await main.evaluate('document.adoptedStyleSheets.length')).toBe(0);
});

it('tells the web terminal once where to go, each time that it is shown', async () => {
  const page = main.frameLocator('#webiframe iframe');
  const told = async (count: number) => {
    const lines = page.locator('.told');
    await until(`${count} messages`, async () => (await lines.count()) >= count);
    return (await lines.allInnerTexts()).map((line) => JSON.parse(line).menuid);
  };
  await open(PB_MENU.TRADE_CENTER);
  await told(1);
  await open(PB_MENU.SINGLE_INST);
  await open(PB_MENU.STORE);
  await told(2);
  await open(PB_MENU.WEB_HOME);
  expect(await told(3)).toEqual([PB_MENU.TRADE_CENTER, PB_MENU.TRADE_CENTER, PB_MENU.WEB_HOME]);
  // who has it loaded anew finds it where it was
  await main.evaluate(
    `import('@ob/renderer').then(({ host }) => host.settingsMenu.open({ menuId: 'HelpIcon', subMenuId: 'repair' }))`,
  );
  await main.getByRole('button', { name: '修复' }).nth(1).click();
  await main.getByText('Web页面已重新加载').waitFor();
  expect(await told(1)).toEqual([PB_MENU.WEB_HOME]);
  await main.keyboard.press('Escape');
  await page.getByText('打开净值走势').click();
  await until('the page beside those of research', () => route() === `FundResearch/${PB_MENU.FUND_RESEARCH_WORK}`);
  await main.getByRole('tab', { name: '净值走势' }).focus();
  // that page would like to have the keys
  await new Promise((resolve) => setTimeout(resolve, 200));
  await main.keyboard.press('Delete');
  await until('the tab before it', () =>
    main.locator('[role=tab][aria-selected=true]', { hasText: '基金经理' }).count(),
  );
});
