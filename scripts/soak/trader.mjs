// A user at a terminal of his own. He trades whatever comes next by his luck, and logs in again whenever he has to.
import { join } from 'node:path';
import { actions, actOn } from './actions.mjs';
import { canRepeat, insist } from './again.mjs';
import { cancelAll, DESK } from './day-trader.mjs';
import { instrsOf, isMadeUp, REBALANCED } from './found.mjs';
import { pause, typeOrder, until } from './hand.mjs';

/** Of what he gave up: the last ones are kept. */
const PICTURES = 20;

/** What went wrong, and at what on the screen. */
function faultOf(error) {
  const text = String(error?.message ?? error);
  const [, place] = /- waiting for (.*?)(?:\x1b|$)/m.exec(text) ?? [];
  return `${text.split('\n')[0]}${place ? ` At ${place}` : ''}`;
}

const pick = (luck, all) => all[Math.floor(luck() * all.length)];

export class Trader {
  /** What he has pressed today, with what he was told of it. */
  orders = [];
  /** Cancels, and whatever else is done once and seen in the books: `isThere` says whether it is. */
  changes = [];
  /** Chases and make-ups: they order anew what was ordered before. */
  repeats = [];
  /** What others have placed and he has let pass, or refused. */
  answers = [];
  /** How much he has got done. */
  steps = 0;
  #pictures = 0;
  #counts = new Map();
  /** Of what was agreed on last. */
  #number;
  #isStopped = false;
  #running;

  env = {};
  /** Of the day, in his window and in his local tables. */
  hasRecords = true;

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
    const env = { ...this.env, NOVRA_PRACTICE: JSON.stringify({ origin, sites }) };
    this.terminal = await this.tools.startTerminal({ userData: this.userData, env });
    await this.findWindow();
    await this.logIn();
  }

  async findWindow() {
    this.main = await this.terminal.page('main');
    this.main.setDefaultTimeout(20_000);
    // messages that come when they like: he closes them and goes on. Another one may have come above it
    const message = this.main.locator('dialog[open]:not(:has(input))', { hasText: /交易合规管控功能|已失效/ }).last();
    const close = () =>
      message
        .locator('footer button')
        .first()
        .click({ timeout: 1000 })
        .catch(() => {});
    await this.main.addLocatorHandler(message, close, { noWaitAfter: true });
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
    await tools.until('the order page', () => this.isIn(), 60_000);
    await this.main.evaluate(listenToMessages);
    this.tell('logged in');
  }

  isIn() {
    return this.main.locator('.menu-tabs').first().isVisible();
  }

  begin() {
    this.#isStopped = false;
    this.#running = this.#work();
  }

  /** When what he is doing has ended. He looks at the day's lists once more. */
  async end() {
    this.#isStopped = true;
    await this.#running;
    await this.#comeBack();
    for (const order of this.orders.filter(({ said }) => said === 'gone')) {
      Object.assign(order, order.business.later?.(this.userData, order.number));
    }
  }

  /** What went wrong last may still do so for a while. */
  async #comeBack(tries = 5) {
    try {
      await this.getReady();
    } catch (error) {
      this.tell(`isn't back yet: ${faultOf(error)}`);
      if (!tries) throw error;
      await pause(2000);
      await this.#comeBack(tries - 1);
    }
  }

  async #work() {
    while (!this.#isStopped) {
      try {
        await this.getReady();
        await this.doNext();
        this.steps++;
      } catch (error) {
        this.tell(`gave up: ${faultOf(error)}`);
        await this.#leave();
      }
      await pause(200 + this.luck() * 800);
    }
  }

  async doNext() {
    const next = this.luck();
    if (next < 0.2) await this.#change('cancel', this.changes);
    else if (next < 0.3) await this.#change('chase', this.repeats);
    else if (next < 0.36) await this.#change('makeUp', this.repeats);
    else if (next < 0.4 && this.businesses.some(({ menu }) => menu === DESK)) await cancelAll(this);
    else await this.#order();
  }

  /** What he has opened and doesn't go on with. A picture beside the story shows it. */
  async #leave() {
    const path = this.story.path.replace('.log', `-${this.uid}-${this.#pictures++ % PICTURES}.png`);
    await this.main.screenshot({ path, timeout: 5000 }).catch(() => {});
    const open = this.main.locator('dialog[open]');
    for (let times = 0; times < 5; times++, await pause(200)) {
      await this.main.keyboard.press('Escape').catch(() => {});
      // one that has come by itself hears no keys
      await open
        .last()
        .getByRole('button', { name: '关闭' })
        .click({ timeout: 200 })
        .catch(() => {});
      if (!(await open.count().catch(() => 0))) return;
    }
  }

  /** Whatever has happened to his terminal: he goes on as its screen tells him. */
  async getReady() {
    if (this.restarting) await this.restarting;
    // whatever has begun it anew may have failed halfway
    if (this.terminal.process.exitCode !== null || this.terminal.process.signalCode) await this.start();
    if (this.main.isClosed()) await this.findWindow();
    const { main, terminal } = this;
    const isOut = () => terminal.pages().some((page) => page.url().includes('/login.html'));
    const over = main.getByText('登录已失效').filter({ visible: true }).first();
    if (!isOut() && (await over.isVisible().catch(() => false))) {
      this.tell('is told that his session is over');
      const told = main.locator('dialog[open]');
      for (let times = 0; times < 5 && (await told.count()); times++, await pause(200))
        await main.keyboard.press('Escape');
      await main.getByLabel('退出登录').click();
      // whether he means it, and whether what he hasn't saved may go
      const question = told.last();
      const leaves = async () => {
        await pause(100);
        if (isOut()) return true;
        // a press right after another one counts as the same
        if (await question.isVisible()) await main.keyboard.press('Enter').then(() => pause(1100));
        return false;
      };
      await until('the login window', leaves, 120_000);
    }
    if (isOut()) await this.logIn();
  }

  async #order() {
    const business = pick(this.luck, this.businesses);
    if (!business) return;
    // the back office may have frozen it since
    const fits = ({ busiflag, projectid, isFrozen }) =>
      !isFrozen && busiflag === business.kind && (business.isFor?.(projectid) ?? projectid !== REBALANCED);
    const accounts = this.projects.filter(fits);
    // few accounts have what some businesses need
    const project = pick(
      this.luck,
      accounts.filter((one) => this.#codeFor(business, one)),
    );
    const code = this.#codeFor(business, project);
    const waits = (!business.members && isListed(business) && !business.isFixed) || isMany(business);
    const isPatient = waits && this.luck() < 0.4;
    const key = `${project?.projectid} ${code}`;
    const count = (this.#counts.get(key) ?? 0) + 1;
    if (!project || !code || count > (business.most ?? Infinity)) return;
    this.#counts.set(key, count);
    const units = count * business.unit;
    const order = { business, projectid: project.projectid, code, units, said: 'gone', text: '', isPressed: false };
    order.number = ++this.#number;
    const what = `${business.name} ${code} × ${units} for ${project.projectid}`;
    const typed = {
      business,
      code,
      isPatient,
      account: this.tools.fundAccountOf(project),
      others: business.others?.map((id) => this.tools.fundAccountOf(this.practice.exchange.accounts.get(id).project)),
      qty: units * (business.face ?? 1),
      // what two sides agree on has a price and a number of its own
      price: business.market && this.practice.exchange.security({ market: business.market, stkcode: code })?.close,
      number: order.number,
      ...{
        uid: this.uid,
        projectid: project.projectid,
        userData: this.userData,
        tools: this.tools,
        practice: this.practice,
        accounts: this.practice.exchange.accounts,
      },
    };
    const press = (question) => {
      order.at = this.tell(`presses Enter: ${what}; ${question}`).at;
      order.isPressed = true;
      // shares of a basket for which there is no price stay behind, and the question says so
      order.keptBack = [...question.matchAll(/(\d+)笔不下单/g)].reduce((sum, [, count]) => sum + Number(count), 0);
      order.isAstray = question.includes('将偏离目标');
      // so do accounts that were taken away meanwhile
      if (business.others) order.keptBack = business.members - Number(/已选 (\d+)/.exec(question)[1]);
      this.orders.push(order);
    };
    try {
      const { said, text, asked } = await (business.hand ?? typeOrder)(this.main, typed, press);
      Object.assign(order, { said, text });
      const took = order.isPressed ? ` in ${((Date.now() - order.at) / 1000).toFixed(1)} s` : '';
      this.tell(`${what}: ${said}${took}${text && ` "${text}"`}${asked.length ? ` after ${asked}` : ''}`);
    } catch (error) {
      this.tell(`${what}: ${order.isPressed ? 'pressed, ' : ''}${faultOf(error)}`);
      await this.#leave();
    }
    if (!order.isPressed) this.orders.push({ ...order, said: 'kept', at: Date.now() });
    else if (canRepeat(business)) await insist(this, order, typed, what);
  }

  #codeFor({ codes = [], held, unit, least = 10 * unit }, { projectid } = {}) {
    const account = this.practice.exchange.accounts.get(projectid);
    if (!account) return undefined;
    if (!held) return pick(this.luck, typeof codes === 'function' ? codes(account, this.practice) : codes);
    const own = [...account.holdings.values()];
    return pick(
      this.luck,
      own.filter((one) => one.sellable >= least && !one.schemeid && held.test(one.stkcode)),
    )?.stkcode;
  }

  /** Takes back what still waits, or chases it; or makes up what was taken back. */
  async #change(what, all) {
    const { exchange } = this.practice;
    const [status, count] = what === 'makeUp' ? ['3', sameAs] : ['1', ordersOf];
    const changeable = this.orders.flatMap((order) => {
      const { said, business } = order;
      const isOne = !business.members && isListed(business);
      const own = said === 'done' && (isOne || (what === 'cancel' && isMany(business))) ? this.found(order) : [];
      const isOpenAs = (one) => one?.instrstkstatus === status && one.matchqty < one.instrqty && !isRefused(one);
      const [instr, ...others] = isMany(business) ? own.filter(isOpenAs) : own;
      const isOpen = isOpenAs(instr);
      const isWhole = what !== 'makeUp' || (!instr?.matchqty && !isMadeUp(instr ?? {}));
      // an algorithm orders anew by itself
      if (business.algorithm && what !== 'cancel') return [];
      // nor are futures and options made up
      if (['期货指令', '股票期权'].includes(business.menu) && what === 'makeUp') return [];
      if (!isOpen || !isWhole || (others.length && !isMany(business))) return [];
      return [{ instrs: business.others ? [instr, ...others] : [instr], business }];
    });
    const { instrs, business } = changeable.at(-1) ?? {};
    if (!instrs) return;
    const [instr] = instrs;
    const numbers = instrs.map(({ instrsno }) => instrsno);
    const projects = instrs.map(({ projectid }) => projectid);
    const isDone = ({ instrstkstatus, matchqty, instrqty }) => instrstkstatus !== '1' || matchqty === instrqty;
    const parts = [...exchange.instrs.values()].filter(({ instrsno }) => numbers.includes(instrsno));
    const change = { key: `${what} of ${numbers}`, projects, said: 'gone', text: '', at: Date.now() };
    const press = () => {
      change.at = this.tell(`presses Enter: ${what} ${numbers}`).at;
      change.before = count(exchange, instr);
      change.count = () => count(exchange, instr);
      // an automatic chase ends with its orders: the instruction stays
      change.isThere = () =>
        // what was refused of several may have been filled since
        (isMany(business) ? change.said === 'done' && parts.every(isDone) : instr.instrstkstatus !== '1') ||
        (isStopped(instr) && !hasOpenOrders(exchange, instr));
      all.push(change);
    };
    Object.assign(change, await actOn(this.main, actions[what], business.lists ?? business.menu, instrs, press));
    // some of it may have been filled before
    if (isMany(business) && /成功/.test(change.text) && change.said !== 'done') change.said = 'partly';
    this.tell(`${what} ${numbers}: ${change.said} "${change.text}"`);
  }

  /** What the firm has of an order. */
  found(order) {
    return (order.business.found ?? instrsOf)(this.practice, this.uid, order, this.tools, this.orders);
  }

  /** The next day knows nothing of the last one's orders. */
  forget() {
    this.orders = [];
    this.changes = [];
    this.repeats = [];
    this.answers = [];
    this.#counts.clear();
  }
}

/** Whether there is a list in which it can be taken back. */
const isListed = ({ hand, lists, found }) => (!hand || lists !== undefined) && !found;

/** It is one instruction, and taken back as one. */
const isBasket = ({ template, found }) => template !== undefined && !found;

/** So is what several accounts have in it, one by one. */
const isMany = (business) => isBasket(business) || business.others !== undefined;

/** By who had to pass it on or carry it out. */
const isRefused = ({ instr_operate_list }) => JSON.parse(instr_operate_list || '{}').refuseList?.length > 0;

const isStopped = ({ instrsubtype, algostatus }) => instrsubtype === '2' && algostatus === '3';

const hasOpenOrders = ({ orders }, { instrsno }) =>
  [...orders.values()].some((one) => one.instrsno === instrsno && one.orderqty > one.matchqty + one.cancelqty);

const sameAs = ({ instrs }, { directoperid, projectid, stkid, bsflag, instrqty }) =>
  [...instrs.values()].filter(
    (one) =>
      one.directoperid === directoperid &&
      one.projectid === projectid &&
      one.stkid === stkid &&
      one.bsflag === bsflag &&
      one.instrqty === instrqty,
  ).length;

const ordersOf = ({ orders }, { instrsno }) =>
  [...orders.values()].filter((order) => order.instrsno === instrsno).length;

/** Runs in the page: messages go after a moment, and what they said must be known. */
function listenToMessages() {
  window.heard = [];
  // all of them move to the dialog that has just been opened, and back: that says nothing new
  const known = new WeakSet();
  const note = (node) => {
    if (node.nodeType !== 1) return;
    for (const message of [node, ...node.querySelectorAll('.tm-message')]) {
      if (!message.matches('.tm-message') || known.has(message)) continue;
      known.add(message);
      window.heard.push(message.textContent);
    }
  };
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes) for (const node of addedNodes) note(node);
  }).observe(document.body, { childList: true, subtree: true });
}
