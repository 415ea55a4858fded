// The built terminal without a display, for benchmarks that need all of it.
import { spawn } from 'node:child_process';
import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { root } from '../setup.mjs';
import { importModules } from './modules.mjs';

/** As the tests have it: to be told each frame of the terminal's sockets would cost as much as a day's records do. */
const { control } = await importModules(join(root, '.run', 'control'), ['tests/e2e/control']);

/** With a firm that runs here, or with the practice firm that it starts itself. */
export async function openTerminal(folder, practice) {
  const portFile = join(folder, 'chromium/DevToolsActivePort');
  rmSync(portFile, { force: true });
  const firm = practice && { NOVRA_PRACTICE: JSON.stringify({ origin: practice.origin, sites: practice.sites }) };
  const child = spawn(process.execPath, [join(root, 'dist/node/main.js')], {
    env: { ...process.env, NOVRA_USER_DATA: folder, NOVRA_HEADLESS: '1', NOVRA_DEBUG_PORT: '0', ...firm },
    stdio: 'ignore',
  });
  const close = async () => {
    child.kill();
    await until(() => child.exitCode !== null || child.signalCode !== null);
  };
  try {
    await until(() => existsSync(portFile) && readFileSync(portFile, 'utf8').includes('\n'));
    const browser = await control(`http://127.0.0.1:${readFileSync(portFile, 'utf8').split('\n')[0]}`, true);
    const pages = () => browser.contexts().flatMap((context) => context.pages());
    const named = (name) => until(() => pages().find((page) => page.url().includes(`/${name}.html`)));
    const [login, main] = await Promise.all(['login', 'main'].map(named));
    return { pid: child.pid, login, main, close };
  } catch (error) {
    await close();
    throw error;
  }
}

/** Up to the Enter key in the login window. */
export async function typeLogin(login) {
  await login.getByLabel('账户').fill('100001');
  await login.getByLabel('密码').fill('practice');
  await login.getByLabel('已阅读并同意').check();
}

/** From the login on. The firm may have the day begin on its home page. */
export async function openOrderPage({ login, main }) {
  await typeLogin(login);
  await login.getByLabel('密码').press('Enter');
  await until(() => login.isClosed());
  await main.locator('.menu-pages, .home-page').first().waitFor();
  await main.evaluate(`import('@ob/renderer').then(({ host, PB_MENU }) => host.router.navigateTo(PB_MENU.PBTrade))`);
  await main.getByLabel('证券代码').waitFor();
}

export async function until(look, ms = 50_000) {
  for (const end = performance.now() + ms; performance.now() < end; ) {
    const found = await look();
    if (found) return found;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  throw new Error('the terminal did not come that far');
}
