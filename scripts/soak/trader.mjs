// A user at a terminal of his own. He trades whatever comes next by his luck, and logs in again whenever he has to.
import { join } from 'node:path';
import { cancelOrder, pause, typeOrder } from './hand.mjs';

const pick = (luck, all) => all[Math.floor(luck() * all.length)];

export class Trader {
  /** What he has pressed today, with what he was told of it. */
  orders = [];
  cancels = [];
  #counts = new Map();
  #isStopped = false;
  #running;

  constructor({ uid, seen, projects, luck, practice, tools, story, folder, businesses }) {
    Object.assign(this, { uid, seen, projects, luck, practice, tools, story, businesses });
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
        if (this.luck() < 0.3) await this.#cancel();
        else await this.#order();
      } catch (error) {
        this.tell(`gave up: ${String(error?.message ?? error).split('\n')[0]}`);
        await this.main.keyboard.press('Escape').catch(() => {});
      }
      await pause(200 + this.luck() * 800);
    }
  }

  /** Whatever has happened to his terminal: he goes on as its screen tells him. */
  async #getReady() {
    if (this.restarting) await this.restarting;
    const { main, terminal } = this;
    const over = main.getByText('登录已失效').first();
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
    const project = pick(this.luck, accounts);
    const code = this.#codeFor(business, project);
    const isPatient = !business.members && this.luck() < 0.4;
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
    };
    const press = (question) => {
      order.at = this.tell(`presses Enter: ${what}; ${question}`).at;
      order.isPressed = true;
      // shares of a basket for which there is no price stay behind, and the question says so
      order.keptBack = [...question.matchAll(/(\d+)笔不下单/g)].reduce((sum, [, count]) => sum + Number(count), 0);
      this.orders.push(order);
    };
    try {
      const { said, text, asked } = await typeOrder(this.main, typed, press);
      Object.assign(order, { said, text });
      this.tell(`${what}: ${said}${text && ` "${text}"`}${asked.length ? ` after ${asked}` : ''}`);
    } catch (error) {
      this.tell(`${what}: ${order.isPressed ? 'pressed, ' : ''}${String(error?.message ?? error).split('\n')[0]}`);
      await this.main.keyboard.press('Escape').catch(() => {});
    }
    if (!order.isPressed) this.orders.push({ ...order, said: 'kept', at: Date.now() });
  }

  #codeFor({ codes, product, held }, { projectid } = {}) {
    const account = this.practice.exchange.accounts.get(projectid);
    if (codes || !account) return pick(this.luck, codes ?? []);
    if (product) return account.securities.all.find(({ code }) => code.startsWith(product))?.code;
    const own = [...account.holdings.values()];
    return pick(
      this.luck,
      own.filter((one) => one.sellable >= 1000 && !one.schemeid && held.test(one.stkcode)),
    )?.stkcode;
  }

  async #cancel() {
    const own = this.orders.findLast(({ said, business }) => said === 'done' && !business.members);
    const instr = own && instrsOf(this.practice.exchange, this.uid, own)[0];
    if (!instr || instr.matchqty === instr.instrqty || instr.instrstkstatus !== '1') return;
    const cancel = { instrsno: instr.instrsno, stkid: instr.stkid, said: 'gone', at: Date.now() };
    const press = () => {
      cancel.at = this.tell(`presses Enter: cancel ${instr.instrsno}`).at;
      this.cancels.push(cancel);
    };
    const { said, text } = await cancelOrder(this.main, own.business.menu, instr.instrsno, press);
    Object.assign(cancel, { said, text });
    this.tell(`cancel ${instr.instrsno}: ${said} "${text}"`);
  }

  /** The next day knows nothing of the last one's orders. */
  forget() {
    this.orders = [];
    this.cancels = [];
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
