// A user at a terminal of his own. He trades whatever comes next by his luck, and logs in again whenever he has to.
import { join } from 'node:path';
import { actions, actOn, pause, typeOrder } from './hand.mjs';

const pick = (luck, all) => all[Math.floor(luck() * all.length)];

export class Trader {
  /** What he has pressed today, with what he was told of it. */
  orders = [];
  cancels = [];
  chases = [];
  /** What others have placed and he has let pass, or refused. */
  answers = [];
  #counts = new Map();
  /** Of what was agreed on last. */
  #number;
  #isStopped = false;
  #running;

  constructor({ uid, seen, projects, luck, practice, tools, story, folder, businesses }) {
    Object.assign(this, { uid, seen, projects, luck, practice, tools, story, businesses });
    this.#number = (uid % 100) * 1000;
    this.userData = join(folder, `user-${uid}`);
  }

  tell(text) {
    return this.story.tell(String(this.uid), text);
  }

  /** Also after his terminal was killed. */
  async start() {
    const { origin, sites } = this.practice;
    const env = { NOVRA_PRACTICE: JSON.stringify({ origin, sites }) };
    this.terminal = await this.tools.startTerminal({ userData: this.userData, env });
    this.main = await this.terminal.page('main');
    this.main.setDefaultTimeout(20_000);
    await this.logIn();
  }

  async logIn() {
    const { terminal, tools } = this;
    const login = await terminal.page('login');
    await login.getByLabel('账户').fill(String(this.uid));
    await login.getByLabel('密码', { exact: true }).fill('practice');
    await login.getByLabel('已阅读并同意').check();
    const goOn = login.getByRole('dialog', { name: '提示' }).getByRole('button', { name: '确认' });
    const password = login.getByLabel('密码', { exact: true });
    for (const end = Date.now() + 120_000; !login.isClosed(); await pause(300)) {
      if (Date.now() > end) throw new Error(`no login: ${await login.locator('body').innerText()}`);
      // a login that failed under harm is tried again
      if (await goOn.isVisible().catch(() => false)) await goOn.click({ timeout: 2000 }).catch(() => {});
      else if (
        await login
          .getByRole('button', { name: '登录', exact: true })
          .isEnabled()
          .catch(() => false)
      ) {
        await password.fill('practice', { timeout: 2000 }).catch(() => {});
        await password.press('Enter', { timeout: 2000 }).catch(() => {});
        await pause(1000);
      }
    }
    await tools.until('the order page', () => this.main.locator('.menu-tabs').first().isVisible(), 60_000);
    await this.main.evaluate(listenToMessages);
    this.tell('logged in');
  }

  begin() {
    this.#isStopped = false;
    this.#running = this.#work();
  }

  /** When what he is doing has ended. He looks at the day's lists once more. */
  async end() {
    this.#isStopped = true;
    await this.#running;
    await this.#getReady();
  }

  async #work() {
    while (!this.#isStopped) {
      try {
        await this.#getReady();
        await this.doNext();
      } catch (error) {
        this.tell(`gave up: ${String(error?.message ?? error).split('\n')[0]}`);
        await this.main.keyboard.press('Escape').catch(() => {});
      }
      await pause(200 + this.luck() * 800);
    }
  }

  async doNext() {
    const next = this.luck();
    if (next < 0.2) await this.#change('cancel', this.cancels);
    else if (next < 0.3) await this.#change('chase', this.chases);
    else await this.#order();
  }

  /** Whatever has happened to his terminal: he goes on as its screen tells him. */
  async #getReady() {
    if (this.restarting) await this.restarting;
    const { main, terminal } = this;
    const over = main.getByText('登录已失效').filter({ visible: true }).first();
    if (await over.isVisible().catch(() => false)) {
      this.tell('is told that his session is over');
      const told = main.locator('dialog[open]');
      for (let times = 0; times < 5 && (await told.count()); times++, await pause(200))
        await main.keyboard.press('Enter');
      await main.getByLabel('退出登录').click();
      await main.getByRole('dialog', { name: '用户退出' }).waitFor();
      await pause(100);
      await main.keyboard.press('Enter');
      await terminal.page('login');
    }
    if (terminal.pages().some((page) => page.url().includes('/login.html'))) await this.logIn();
  }

  async #order() {
    const business = pick(this.luck, this.businesses);
    const accounts = this.projects.filter(({ busiflag }) => busiflag === business.kind);
    // few accounts have what some businesses need
    const able = business.held ? accounts.filter((project) => this.#codeFor(business, project)) : accounts;
    const project = pick(this.luck, able);
    const code = this.#codeFor(business, project);
    const isPatient = !business.members && !business.hand && this.luck() < 0.4;
    const key = `${project?.projectid} ${code}`;
    const count = (this.#counts.get(key) ?? 0) + 1;
    if (!project || !code || count > (business.most ?? Infinity)) return;
    this.#counts.set(key, count);
    const units = count * business.unit;
    const order = { business, projectid: project.projectid, code, units, said: 'gone', text: '', isPressed: false };
    const what = `${business.name} ${code} × ${units} for ${project.projectid}`;
    const typed = {
      business,
      code,
      isPatient,
      account: this.tools.fundAccountOf(project),
      qty: units * (business.face ?? 1),
      // what two sides agree on has a price and a number of its own
      price: business.market && this.practice.exchange.security({ market: business.market, stkcode: code })?.close,
      number: ++this.#number,
    };
    const press = (question) => {
      order.at = this.tell(`presses Enter: ${what}; ${question}`).at;
      order.isPressed = true;
      // shares of a basket for which there is no price stay behind, and the question says so
      order.keptBack = [...question.matchAll(/(\d+)笔不下单/g)].reduce((sum, [, count]) => sum + Number(count), 0);
      this.orders.push(order);
    };
    try {
      const { said, text, asked } = await (business.hand ?? typeOrder)(this.main, typed, press);
      Object.assign(order, { said, text });
      const took = order.isPressed ? ` in ${((Date.now() - order.at) / 1000).toFixed(1)} s` : '';
      this.tell(`${what}: ${said}${took}${text && ` "${text}"`}${asked.length ? ` after ${asked}` : ''}`);
    } catch (error) {
      this.tell(`${what}: ${order.isPressed ? 'pressed, ' : ''}${String(error?.message ?? error).split('\n')[0]}`);
      await this.main.keyboard.press('Escape').catch(() => {});
    }
    if (!order.isPressed) this.orders.push({ ...order, said: 'kept', at: Date.now() });
  }

  #codeFor({ codes, product, held, unit }, { projectid } = {}) {
    const account = this.practice.exchange.accounts.get(projectid);
    if (codes || !account) return pick(this.luck, codes ?? []);
    if (product) return account.securities.all.find(({ code }) => code.startsWith(product))?.code;
    const own = [...account.holdings.values()];
    return pick(
      this.luck,
      own.filter((one) => one.sellable >= 10 * unit && !one.schemeid && held.test(one.stkcode)),
    )?.stkcode;
  }

  /** Takes back what still waits, or chases it. */
  async #change(what, all) {
    const { exchange } = this.practice;
    const own = this.orders.findLast(({ said, business }) => said === 'done' && !business.members && !business.hand);
    const instr = own && instrsOf(exchange, this.uid, own)[0];
    if (!instr || instr.matchqty === instr.instrqty || instr.instrstkstatus !== '1') return;
    const { instrsno, stkid } = instr;
    const change = { instrsno, stkid, said: 'gone', text: '', at: Date.now() };
    const press = () => {
      change.at = this.tell(`presses Enter: ${what} ${instrsno}`).at;
      change.before = ordersOf(exchange, instrsno);
      all.push(change);
    };
    Object.assign(change, await actOn(this.main, actions[what], own.business.menu, instrsno, press));
    this.tell(`${what} ${instrsno}: ${change.said} "${change.text}"`);
  }

  /** The next day knows nothing of the last one's orders. */
  forget() {
    this.orders = [];
    this.cancels = [];
    this.chases = [];
    this.answers = [];
    this.#counts.clear();
  }
}

/** What the firm has of an order: one record for each of its securities, if it has come there once. */
export function instrsOf({ instrs }, uid, { projectid, code, units, business }) {
  return [...instrs.values()].filter(
    (one) =>
      one.directoperid === uid &&
      one.projectid === projectid &&
      (business.members
        ? one.bastketname === code && one.instrqty === units * 100
        : one.stkcode === code && one.instrqty === units),
  );
}

export const ordersOf = ({ orders }, instrsno) =>
  [...orders.values()].filter((order) => order.instrsno === instrsno).length;

/** Runs in the page: messages go after a moment, and what they said must be known. */
function listenToMessages() {
  window.heard = [];
  const note = (node) => {
    const message = node.nodeType === 1 && (node.matches('.tm-message') ? node : node.querySelector('.tm-message'));
    if (message) window.heard.push(message.textContent);
  };
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) for (const node of addedNodes) note(node);
  }).observe(document.body, { childList: true, subtree: true });
}
