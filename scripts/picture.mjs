// npm run picture: docs/terminal.webp, the order page as it is on a working day, for the README.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { importModules } from './bench/modules.mjs';
import { openTerminal, typeLogin, until } from './bench/terminal.mjs';
import { root, setup } from './setup.mjs';

setup();
const { build } = await import('./build.mjs');
await build();

const user = { uid: 100001, name: '周明远' };
/** Shares, the account, the side, how many, and how far from the market's price: what is far off waits. */
const day = [
  ['600028', 1001, 'ZQMR', 5000, 1.02],
  ['600036', 1002, 'ZQMR', 1200, 1.02],
  ['600104', 1008, 'ZQMR', 30_000, 0.93],
  ['600050', 1013, 'ZQMR', 8000, 1.02],
  ['600214', 1002, 'ZQMC', 200, 0.98],
  ['600019', 1014, 'ZQMR', 12_000, 0.94],
  ['600061', 1014, 'ZQMR', 2600, 1.02],
  ['600207', 1001, 'ZQMC', 300, 0.98],
  ['600085', 1025, 'ZQMR', 900, 0.92],
  ['600111', 1020, 'ZQMR', 4000, 1.02],
];

mkdirSync(join(root, '.run'), { recursive: true });
const folder = mkdtempSync(join(root, '.run', 'picture-'));
const { startPractice, Prices, Securities, marketType, PriceMode, bsFlagConst } = await importModules(folder, [
  ...['practice/node/practice', 'practice/common/prices', 'practice/common/securities'],
  ...['base/core/common/vocabulary/codes/index', 'base/core/common/vocabulary/trade-types'],
]);
const firm = { projects: 36, securities: 1200 };
const practice = await startPractice({ folder: join(folder, 'practice'), ...firm });
let terminal;
try {
  const [prices, securities] = [new Prices(Date), new Securities(Date.now(), undefined, firm.securities)];
  for (const [stkcode, projectid, side, qty, distance] of day) {
    const price = Number((prices.quote(securities.get(marketType.sh, stkcode)).last * distance).toFixed(2));
    const how = {
      market: marketType.sh,
      bsflag: bsFlagConst[side],
      pricemode: PriceMode.LIMIT_PRICE,
      amount: 0,
      more: {},
    };
    const [outcome] = practice.exchange.place([{ ...how, stkcode, projectid, price, qty }], user);
    if (outcome.errmsg) throw new Error(`${stkcode}: ${outcome.errmsg}`);
    await new Promise((resolve) => setTimeout(resolve, 700));
  }
  terminal = await openTerminal(join(folder, 'user'), practice);
  const { login, main } = terminal;
  await main.setViewportSize({ width: 1366, height: 768 });
  await typeLogin(login);
  await login.getByLabel('密码').press('Enter');
  await main.getByText('今日指令', { exact: true }).waitFor();
  const accounts = main.locator('.accounts-panel .GridRow');
  for (const index of [0, 3, 8]) await accounts.nth(index).locator('.check_box').click();
  await main.getByLabel('证券代码').focus();
  await main.keyboard.type('600028');
  await until(async () => {
    await main.keyboard.press('Enter');
    return Number(await main.getByLabel('委托价格').inputValue()) > 0;
  });
  await main.locator('[data-field=num] input').fill('1200');
  // what is told once after the first login isn't there on other days
  const told = main.locator('.guide-tip button, .reminder-strip [aria-label=关闭]');
  while (await told.count()) await told.first().click();
  await new Promise((resolve) => setTimeout(resolve, 2000));
  const picture = await main.evaluate(asWebp, (await main.screenshot()).toString('base64'));
  writeFileSync(join(root, 'docs', 'terminal.webp'), Buffer.from(picture, 'base64'));
} finally {
  await terminal?.close();
  await practice.stop();
  rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
}
process.exit(0);

/** A third of a PNG's size. Both are base64. */
async function asWebp(png) {
  const bytes = Uint8Array.from(atob(png), (character) => character.charCodeAt(0));
  const image = await createImageBitmap(new Blob([bytes]));
  const canvas = new OffscreenCanvas(image.width, image.height);
  canvas.getContext('2d').drawImage(image, 0, 0);
  const webp = await canvas.convertToBlob({ type: 'image/webp', quality: 0.9 });
  return btoa(Array.from(new Uint8Array(await webp.arrayBuffer()), (byte) => String.fromCharCode(byte)).join(''));
}
