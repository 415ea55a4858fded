// What it costs the window's page to open a trading menu for the first time, and to come back to it: script, styles and
// layout, in processor time. With BENCH_MENUS=1 every menu is told.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { root } from '../setup.mjs';
import { openTerminal, typeLogin, until } from './terminal.mjs';

const work = ['ScriptDuration', 'RecalcStyleDuration', 'LayoutDuration'];

export async function* figures() {
  mkdirSync(join(root, '.run'), { recursive: true });
  const folder = mkdtempSync(join(root, '.run', 'menus-'));
  const terminal = await openTerminal(folder);
  try {
    const { login, main } = terminal;
    await typeLogin(login);
    await login.getByLabel('密码').press('Enter');
    await until(() => login.isClosed());
    await main.getByLabel('证券代码').waitFor();
    // what the login has started is done by then
    await main.waitForTimeout(5000);
    const [home, ...menus] = await main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU, pagesBelow }) =>
      pagesBelow(host.menus.findParentMenu(PB_MENU.PBTrade)).map(({ menuid, menucaption }) => [menuid, menucaption]))`);
    const cost = await follow(main);
    const costs = [];
    for (const [menuid, name] of menus) {
      const first = await cost(menuid);
      await cost(home[0]);
      costs.push({ name, first, again: await cost(menuid) });
      await cost(home[0]);
    }
    if (process.env.BENCH_MENUS)
      for (const { name, first, again } of costs) yield [`menus: ${name}, ${Math.round(again)} ms again`, first, 'ms'];
    for (const [step, told, aim] of [
      ['first', 'opened first', 150],
      ['again', 'opened again', 50],
    ]) {
      const [{ name, [step]: most }] = costs.sort((a, b) => b[step] - a[step]);
      yield [`menus: the slowest of ${costs.length} ${told}, ${name} (aim: ${aim})`, most, 'ms'];
    }
  } finally {
    await terminal.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  }
}

/** Less what the page does anyway, as pushed prices go on. */
async function follow(page) {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const used = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.reduce((sum, { name, value }) => sum + (work.includes(name) ? value * 1000 : 0), 0);
  };
  const during = async (ms) => {
    const before = await used();
    await page.waitForTimeout(ms);
    return (await used()) - before;
  };
  const anyway = (await during(5000)) / 5000;
  return async (menuid) => {
    const before = await used();
    const begin = performance.now();
    await page.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${menuid}))`);
    await page.waitForTimeout(1000);
    return (await used()) - before - anyway * (performance.now() - begin);
  };
}
