// A key in the quantity of an order form, with every account ticked that the user of the practice firm can trade: until
// the form and the account grid show what each of them gets.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { root } from '../setup.mjs';
import { build } from './modules.mjs';
import { openOrderPage } from './terminal.mjs';

const ROUNDS = 20;

export async function* figures() {
  mkdirSync(join(root, '.run'), { recursive: true });
  const folder = mkdtempSync(join(root, '.run', 'order-form-'));
  const outfile = join(folder, 'terminal.mjs');
  const entryPoints = [join(root, 'tests/e2e/terminal.ts')];
  await build({ entryPoints, outfile, bundle: true, packages: 'external', platform: 'node', format: 'esm' });
  const { startTerminal } = await import(pathToFileURL(outfile).href);
  const terminal = await startTerminal();
  try {
    const [login, main] = await Promise.all(['login', 'main'].map((name) => terminal.page(name)));
    await openOrderPage({ login, main });
    await main.locator('.accounts-panel .GridRow').first().waitFor();
    await main.locator('.accounts-panel th.check_box .label-ui').click();
    await answerQuestions(main);
    const ticked = await main.locator('.accounts-panel .count i').innerText();

    await main.getByLabel('证券代码').click();
    await main.keyboard.type('600000');
    await main.waitForFunction(() => document.querySelector('[data-field=price] input').value);
    await main.getByRole('textbox', { name: '委托数量' }).click();
    await main.evaluate(measure);
    for (let round = 0; round < ROUNDS; round++) {
      for (const key of ['3', '0', '0', 'Backspace', 'Backspace', 'Backspace']) {
        await main.keyboard.press(key);
        await main.waitForTimeout(50);
      }
    }
    const times = (await main.evaluate('keystrokes')).sort((a, b) => a - b);
    const at = (part) => times[Math.floor(times.length * part)];
    yield [`order form: a key with ${ticked} accounts, median (aim: 16)`, at(0.5), 'ms'];
    yield [`order form: a key with ${ticked} accounts, 95 of 100`, at(0.95), 'ms'];
  } finally {
    await terminal.stop();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** Some accounts have to be activated or are frozen: the user is asked about each kind. */
async function answerQuestions(main) {
  for (let quiet = 0; quiet < 40; quiet++) {
    const button = main.locator('dialog[open] button', { hasText: /确定|确认|关闭/ }).last();
    if (await button.isVisible()) {
      await button.click();
      quiet = 0;
    }
    await main.waitForTimeout(100);
  }
}

/** From the key until the last change on the page that came of it, before the next picture. */
function measure() {
  globalThis.keystrokes = [];
  let [begin, last] = [0, 0];
  const page = document.querySelector('.order-page');
  const parts = ['.order-form', '.accounts-panel'].map((name) => page.querySelector(name));
  const changes = new MutationObserver(() => (last = performance.now()));
  for (const part of parts) changes.observe(part, { subtree: true, childList: true, characterData: true });
  addEventListener(
    'keydown',
    () => {
      begin = last = performance.now();
      requestAnimationFrame(() => requestAnimationFrame(() => last > begin && keystrokes.push(last - begin)));
    },
    true,
  );
}
