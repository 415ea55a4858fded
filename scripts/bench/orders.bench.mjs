// From the Enter key in the confirmation of an order until the practice firm has it, against a bare socket of the same page
// that sends such an order at a key. Both ways take turns, so that a busy moment of the machine hits both.
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { root } from '../setup.mjs';
import { importModules } from './modules.mjs';
import { openOrderPage, openTerminal, until } from './terminal.mjs';

const ORDERS = 20;
const REST = 300;
const INSTR_ORDER_MULTI = 30002;
/** The terminal itself does nothing at it. */
const BARE_KEY = 'ScrollLock';

export async function* figures() {
  mkdirSync(join(root, '.run'), { recursive: true });
  const folder = mkdtempSync(join(root, '.run', 'orders-'));
  const tools = await importModules(folder, [
    ...['practice/node/practice', 'base/schema/node/terminal', 'base/schema/common/convert', 'base/core/common/clock'],
  ]);
  const practice = await tools.startPractice({ folder: join(folder, 'practice') });
  const terminal = await openTerminal(join(folder, 'user'), practice);
  try {
    const page = await logIn(terminal);
    const arrivals = listen(practice.exchange);
    const frame = await orderFrame(tools, page);
    const { HOST, PORT } = practice.sites.northCentre[0];
    await page.evaluate(openSocket, { url: `${HOST}:${PORT}/req`, frame, bareKey: BARE_KEY });
    const [ours, plain] = [[], []];
    for (let order = 0; order < ORDERS; order++) {
      await typeOrder(page, order);
      const arrived = arrivals.next();
      await page.keyboard.press('Enter');
      ours.push((await arrived) - (await page.evaluate('pressedAt')));
      // until the page has drawn what became of the order it hears no key, and the order's own had the same rest before it
      await page.waitForTimeout(REST);
      const bare = arrivals.next();
      await page.keyboard.press(BARE_KEY);
      plain.push((await bare) - (await page.evaluate('pressedAt')));
    }
    const median = (values) => values.sort((a, b) => a - b)[values.length >> 1];
    yield ['orders: Enter in the confirmation until the firm has it, median', median(ours), 'ms'];
    yield ['orders: the same against a bare socket (aim: 2.5)', median(ours) / median(plain), 'x'];
  } finally {
    await terminal.close();
    await practice.stop();
    rmSync(folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 100 });
  }
}

/** When the exchange gets orders. */
function listen(exchange) {
  const place = exchange.place.bind(exchange);
  let heard = () => {};
  exchange.place = (...order) => {
    heard(performance.timeOrigin + performance.now());
    return place(...order);
  };
  return {
    next: () =>
      new Promise((resolve, reject) => {
        heard = resolve;
        setTimeout(() => reject(new Error('the order did not arrive')), 20_000).unref();
      }),
  };
}

async function logIn(terminal) {
  const { main } = terminal;
  await openOrderPage(terminal);
  await main.locator('.accounts-panel .GridRow', { hasText: '普通一号' }).first().locator('.check_box').click();
  // what the login has started is done by then
  await main.waitForTimeout(3000);
  return main;
}

/** Up to the confirmation's last Enter. */
async function typeOrder(page, order) {
  const form = page.locator('.order-form');
  await form.getByText('买入下单').waitFor();
  await page.getByLabel('证券代码').focus();
  await page.keyboard.type(order % 2 ? '600036' : '600100');
  await until(async () => Number(await page.getByLabel('委托价格').inputValue()) > 0);
  await page.keyboard.press('Enter');
  await page.keyboard.press('Enter');
  await page.keyboard.type('100');
  await page.keyboard.press('Enter');
  await page.locator('dialog footer button.buy:enabled').waitFor();
  // a person needs as long to read it
  await page.waitForTimeout(REST);
}

/** Runs in the page. */
async function openSocket({ url, frame, bareKey }) {
  const socket = new WebSocket(url, 'msg-novra');
  await new Promise((resolve) => socket.addEventListener('open', resolve));
  const data = new Uint8Array(frame);
  const press = ({ timeStamp, key }) => {
    if (key === bareKey) socket.send(data);
    window.pressedAt = performance.timeOrigin + timeStamp;
  };
  addEventListener('keydown', press, true);
}

async function orderFrame({ convertRequest, encodeRequest, systemClock }, page) {
  const session = await page.evaluate("import('@ob/renderer').then(({ User }) => User.PB_GPARAMS)");
  const keys = ['projectid', 'combid', 'stkcode', 'market', 'bsflag', 'pricemode', 'price', 'instrqty'];
  const rows = [[1001, 0, '600100', '1', '0B', '4', 0, 100]];
  const common = { instrflag: 40103, instrtype: '1', instrsubtype: '1', businclass: '1', instrsource: 'A' };
  const order = { ...common, instrstk: { keys, rows } };
  const { params, serverGroup } = convertRequest(INSTR_ORDER_MULTI, order, { groups: [], instructionProjects: {} });
  const gparams = { ...session, g_reqmsgid: 'bench' };
  return [...encodeRequest({ funcid: INSTR_ORDER_MULTI, gparams, params, serverGroup }, systemClock)];
}
