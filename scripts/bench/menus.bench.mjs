// What it costs the window's page to open a menu for the first time, and to come back to it: script, styles and layout, in
// processor time. Of menus with others below them the first page counts; with BENCH_MENUS=1 every page is opened and told.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { root } from '../setup.mjs';
import { openOrderPage, openTerminal } from './terminal.mjs';

const work = ['ScriptDuration', 'RecalcStyleDuration', 'LayoutDuration'];
/** By then a page stands, also on a busy machine. */
const OPENING = 500;
const [FIRST, AGAIN] = [150, 50];

export async function* figures() {
  mkdirSync(join(root, '.run'), { recursive: true });
  const folder = mkdtempSync(join(root, '.run', 'menus-'));
  const terminal = await openTerminal(folder);
  try {
    const { main } = terminal;
    await openOrderPage(terminal);
    // what the login has started is done by then
    await main.waitForTimeout(5000);
    const all = Boolean(process.env.BENCH_MENUS);
    const [home, ...menus] = await main.evaluate(listMenus, all);
    const [open, cost] = [(menuid) => openMenu(main, menuid), await follow(main)];
    const goHome = async () => {
      await open(home[0]);
      await main.waitForTimeout(OPENING / 2);
    };
    const costs = [];
    for (const [menuid, name] of menus) {
      const first = await cost(() => open(menuid));
      await goHome();
      const again = [await cost(() => open(menuid))];
      await goHome();
      // a busy moment of the machine isn't the page's: of three times the middle one counts
      while (again[0] > AGAIN && again.length < 3) {
        again.push(await cost(() => open(menuid)));
        await goHome();
      }
      costs.push({ name, first, again: again.sort((a, b) => a - b)[again.length >> 1] });
      if (all) yield [`menus: ${name}, ${Math.round(costs.at(-1).again)} ms again`, first, 'ms'];
    }
    for (const [step, told, aim] of [
      ['first', 'opened first', FIRST],
      ['again', 'opened again', AGAIN],
    ]) {
      const [{ name, [step]: most }] = costs.sort((a, b) => b[step] - a[step]);
      yield [`menus: the slowest of ${costs.length} ${told}, ${name} (aim: ${aim})`, most, 'ms'];
    }
  } finally {
    await terminal.close();
    rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  }
}

/** Runs in the page. */
async function listMenus(all) {
  const { host, PB_MENU, pagesBelow } = await import('@ob/renderer');
  const pagesOf = (menu, path) => {
    const name = [...path, menu.menucaption];
    const below = all ? pagesBelow(menu) : [];
    return below.length ? below.flatMap((one) => pagesOf(one, name)) : [[menu.menuid, name.join(' / ')]];
  };
  const tops = [PB_MENU.PBTrade, PB_MENU.DATAQUERY].map((menuid) => host.menus.findParentMenu(menuid));
  return tops.flatMap((top) => pagesBelow(top).flatMap((menu) => pagesOf(menu, [top.menucaption])));
}

const openMenu = (page, menuid) =>
  page.evaluate((id) => import('@ob/renderer').then(({ host }) => host.router.navigateTo(id)), menuid);

/** Less what the open page does anyway, as pushed prices go on. */
async function follow(page) {
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable', { timeDomain: 'threadTicks' });
  const used = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.reduce((sum, { name, value }) => sum + (work.includes(name) ? value * 1000 : 0), 0);
  };
  return async (open) => {
    const before = await used();
    const begin = performance.now();
    await open();
    await page.waitForTimeout(OPENING);
    const [opened, took] = [await used(), performance.now() - begin];
    await page.waitForTimeout(OPENING);
    const anyway = ((await used()) - opened) / (performance.now() - begin - took);
    return opened - before - anyway * took;
  };
}
