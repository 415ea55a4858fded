// Somebody in the back office, who changes what all others trade by while they do, and ends the day.
import { send } from './actions.mjs';
import { PATIENCE, pause, until } from './hand.mjs';
import { Trader } from './trader.mjs';

/**
 * Menu numbers: #open navigates by them and finds the page by its data-menu attribute.
 */
const [RISK, USERS, WORKFLOWS, ADJUSTMENTS, DAY_END] = [65010000, 12010100, 20060000, 18080000, 18010000];
const ACCOUNTS = 20070000;
/** In the soak nobody trades this account, and the colleague isn't at a terminal. */
const [ACCOUNT, COLLEAGUE] = [1008, 100016];
/**
 * RIGHT is text because it is looked for both in the tree and among the user's rights. AMOUNT is
 * the unit in which #bookMoney counts what has arrived.
 */
const [RULE, RIGHT, DEALT, AMOUNT] = [3, '12', 1009, 1000.5];
/** Others trade it when it isn't frozen. */
const FROZEN = 1002;
/** Now and then nobody may buy them. */
export const banned = ['600090', '600095'];
/**
 * Names both the class and the rule that banIn makes, and #hold finds the switch by it.
 */
const BAN = '限制买入';

/**
 * Turn a wait into a yes or no: passed to then(), the first answers for success and the second for
 * the timeout.
 */
const [isSeen, isMissing] = [() => true, () => false];

/**
 * The first match wins, so the order matters. The last pattern takes any other text, which is why
 * find() always has a result for the non-empty text that #send gives it.
 */
const verdicts = [
  [/结果未知|未收到|可能已/, 'unknown'],
  [/未发送/, 'unsent'],
  [/./, 'refused'],
];

/**
 * Works through the screens like a user, and leaves with each change a function that looks into
 * the practice itself, so what the screen said can be compared with what is there.
 */
export class Administrator extends Trader {
  env = { NOVRA_BACK_OFFICE: '1' };
  /** His terminal keeps no records of trades. */
  hasRecords = false;
  /**
   * Shared by both renamings, so no name comes twice: a rule ending in 1 may be followed by a
   * workflow ending in 2.
   */
  #count = 0;
  #ban;

  /**
   * The rule is made in the practice directly, before any terminal is needed. super() comes first,
   * as it provides this.practice.
   */
  constructor(parts) {
    super(parts);
    this.#ban = banIn(this.practice.exchange.risk);
  }

  isIn() {
    return this.main.getByRole('tab').first().isVisible();
  }

  /**
   * Freezing and the ban stand in the list twice, so each has two chances in eight and the others
   * one: a draw of 0.6 gives index 4, a freeze. call() is needed because methods taken out into a
   * list lose their `this`.
   */
  async doNext() {
    const all = [this.#renameRule, this.#changeRight, this.#renameWorkflow, this.#bookMoney];
    all.push(this.#freeze, this.#freeze, this.#hold, this.#hold);
    await all[Math.floor(this.luck() * all.length)].call(this);
    await pause(3000);
  }

  /**
   * The locator is bound to this menu, so equal buttons on other pages that are open aren't hit.
   */
  async #open(menuid) {
    await this.main.evaluate(`import('@ob/renderer').then(({ host }) => host.router.navigateTo(${menuid}))`);
    return this.main.locator(`[data-menu="${menuid}"]`);
  }

  /** Presses a button, and reads what the screen says: dialogs close when all went well. */
  async #send(what, button, isDone = async () => true) {
    // Recorded before the click, as 'gone': if the page dies meanwhile, the change is still in the
    // list with that word. The answer is written into the same object later.
    const change = { said: 'gone', text: '', ...what, at: this.tell(`presses ${what.key}`).at };
    // What has a count may happen more than once and goes to the repeats; the others carry isThere
    // and are a matter of yes or no.
    (what.count ? this.repeats : this.changes).push(change);
    await button.click();
    const dialog = this.main.getByRole('dialog');
    const answer = await until(
      'what became of it',
      async () => {
        // No dialog alone may mean that nothing has happened yet, so screens that save without one
        // pass an isDone of their own. While it is false, the waiting goes on.
        if (!(await dialog.count())) return (await isDone()) && { said: 'done', text: '' };
        // a form says it at its foot, all others are messages
        const isForm = await dialog.locator('input, [role=tree]').count();
        // The labels of a form would otherwise be taken for an answer. Without an alert the text
        // is empty, and the waiting goes on.
        const faults = await (isForm ? dialog.getByRole('alert') : dialog).allInnerTexts();
        const text = faults.join(' ').replace(/\s+/g, ' ').trim();
        return text && { said: verdicts.find(([words]) => words.test(text))[1], text };
      },
      PATIENCE,
    ).catch((error) => {
      // Waiting in vain is an outcome of its own, 'silent'. Any other error is thrown on, and the
      // change stays 'gone'.
      if (error.message.startsWith('vain')) return { said: 'silent', text: '' };
      throw error;
    });
    Object.assign(change, answer);
    this.tell(`${change.key}: ${change.said} "${change.text}"`);
    // A message may stand above a form, and each Escape closes one at most; three tries keep this
    // from going on for ever.
    for (let times = 0; times < 3 && (await dialog.count()); times++, await pause(300))
      await this.main.keyboard.press('Escape');
  }

  async #openRules(kind) {
    const page = await this.#open(RISK);
    await page.getByRole('tab', { name: kind }).click({ timeout: 20_000 });
    return page;
  }

  /** Its name says which change was the last. */
  async #renameRule() {
    const page = await this.#openRules('持仓类');
    const { rules } = this.practice.exchange.risk;
    const known = rules.get(RULE).risk_info.summary;
    const name = `银行股集中度${++this.#count}`;
    await page.getByText(known, { exact: true }).first().click({ timeout: 15_000 });
    const field = page.getByLabel('风控名称');
    // The form may still show another rule after the click, and the new name would then go to that
    // one.
    await until('the rule', async () => (await field.inputValue()) === known);
    await field.fill(name);
    const save = page.getByRole('button', { name: '保存', exact: true });
    const isThere = () => rules.get(RULE).risk_info.summary === name;
    // Saving opens no dialog when it goes well, so the button that is disabled again tells that
    // it's done.
    await this.#send({ key: `name of rule ${RULE}`, isThere }, save, () => save.isDisabled());
  }

  /** Orders that are being typed meet the rule, or don't any more. */
  async #hold() {
    const page = await this.#openRules('买卖控制类');
    const { rules } = this.practice.exchange.risk;
    const isOn = () => rules.get(this.#ban).risk_info.status === '0';
    // Fixed before the click, since isOn() reads the present state each time. Status '0' is on;
    // banIn leaves the rule at '1', so the first call switches it on.
    const wanted = !isOn();
    const button = page.getByRole('switch', { name: `启用${BAN}` });
    const isDone = async () => (await button.isChecked()) === wanted;
    await this.#send({ key: `rule against ${banned}`, isThere: () => isOn() === wanted }, button, isDone);
  }

  async #freeze() {
    const { main, practice } = this;
    const page = await this.#open(ACCOUNTS);
    const { project } = practice.exchange.accounts.get(FROZEN);
    // Turns round what the practice holds now. The same project object is read again in isThere,
    // against this fixed value.
    const wanted = !project.isFrozen;
    await page.getByRole('button', { name: '查询' }).click({ timeout: 20_000 });
    const box = page
      .getByRole('row')
      .filter({ hasText: `${FROZEN}-` })
      .locator('.check_box');
    await box.click({ timeout: 15_000 });
    await page.getByRole('button', { name: '资产账户模板' }).click();
    const dialog = main.getByRole('dialog');
    await dialog.getByLabel('冻结账户').click();
    await main.getByRole('option', { name: wanted ? '1 - 是' : '0 - 否' }).click();
    await dialog.getByRole('button', { name: '确定' }).click();
    await page.getByRole('button', { name: '批量应用' }).click();
    // Makes sure that just the one ticked account is going to be changed.
    await dialog.getByText('将修改1个资产账户的以下设置').waitFor({ timeout: 15_000 });
    const change = { key: `state of ${FROZEN}`, said: 'gone', text: '', isThere: () => project.isFrozen === wanted };
    // The change is recorded at the press and not earlier, so a failure while filling in the
    // dialog leaves no trace of a change. This uses the shared send(), because the outcome comes
    // as a message that begins with 批量应用.
    const run = async () => {
      change.at = this.tell(`presses ${change.key}: ${wanted ? 'frozen' : 'free'}`).at;
      this.changes.push(change);
      await dialog.getByRole('button', { name: '确认' }).click();
      // nobody has answered for the same before
      const again = main.getByRole('button', { name: '再次提交' });
      // The second question is optional: half a second without it means that the first press was
      // enough.
      if (!(await again.waitFor({ timeout: 500 }).then(isSeen, isMissing))) return;
      await pause(1100);
      await again.click();
    };
    Object.assign(change, await send(main, '批量应用：', run));
    this.tell(`${change.key}: ${change.said} "${change.text}"`);
  }

  async #changeRight() {
    const page = await this.#open(USERS);
    const { name } = this.practice.staff.user(COLLEAGUE);
    await page.getByText(name, { exact: true }).first().click({ timeout: 20_000 });
    await page.getByRole('button', { name: '用户业务操作权限设置', exact: true }).click();
    const dialog = this.main.getByRole('dialog');
    // Asked anew each time, so that isThere sees the rights as they are then and not as they were
    // before the press.
    const rights = () => this.practice.staff.user(COLLEAGUE).spright;
    const wanted = !rights().includes(RIGHT);
    await dialog.getByRole('treeitem').filter({ hasText: RIGHT }).click({ timeout: 15_000 });
    await pause(1100);
    const isThere = () => rights().includes(RIGHT) === wanted;
    const key = `right ${RIGHT} of ${COLLEAGUE}`;
    await this.#send({ key, isThere }, dialog.getByRole('button', { name: '确定' }));
  }

  async #renameWorkflow() {
    const { main, practice } = this;
    const page = await this.#open(WORKFLOWS);
    const dialog = main.getByRole('dialog');
    await page.getByRole('button', { name: '查询', exact: true }).click({ timeout: 20_000 });
    // The query may ask something first. It gets 700 ms to appear, and Enter answers it; otherwise
    // the key isn't pressed.
    await pause(700);
    if (await dialog.count()) await main.keyboard.press('Enter');
    await page.getByText('交易员执行', { exact: true }).first().dblclick({ timeout: 20_000 });
    const name = `默认工作流${++this.#count}`;
    await dialog.getByLabel('工作流名称').fill(name);
    await pause(1100);
    const isThere = () => practice.workflows.of(DEALT).some(({ flowname }) => flowname === name);
    await this.#send(
      { key: `name of the workflow of ${DEALT}`, isThere },
      dialog.getByRole('button', { name: '保存' }),
    );
  }

  async #bookMoney() {
    const page = await this.#open(ADJUSTMENTS);
    const account = this.practice.exchange.accounts.get(ACCOUNT);
    await page.getByText(String(ACCOUNT), { exact: true }).click({ timeout: 20_000 });
    await page.getByRole('button', { name: '资金调整' }).click();
    const dialog = this.main.getByRole('dialog');
    await dialog.getByLabel('业务类型').click();
    await this.main.getByRole('option', { name: /^zjtz/ }).click();
    await dialog.getByLabel('调整金额').fill(String(AMOUNT));
    await pause(1100);
    // Each booking raises the quotient by exactly one, so the rounded count does too, whatever was
    // there before: 10000 gives 10, and 11000.5 after one booking gives 11. This holds as long as
    // nothing else moves the account's money.
    const count = () => Math.round(account.available / AMOUNT);
    const key = `money for ${ACCOUNT}`;
    // `before` is taken ahead of the press, so the difference to a later count() tells how often
    // the money was booked.
    await this.#send({ key, before: count(), count }, dialog.getByRole('button', { name: '确定' }));
  }

  /** Step by step, and again where it has stopped, until the next day begins. */
  async endDay() {
    const { day } = this.practice;
    const { today } = day;
    const page = await this.#open(DAY_END);
    const begin = page.getByRole('button', { name: /^(开始|重新执行)$/ }).first();
    // Gives up after five minutes by throwing, and the caller in soak.mjs then ends the day
    // itself.
    await until(
      'the next day',
      async () => {
        if (day.today !== today) return true;
        // A button that is missing makes isEnabled throw after a second, which counts as not yet.
        // While a step runs there may be nothing to press.
        if (await begin.isEnabled({ timeout: 1000 }).catch(() => false)) {
          await begin.click({ timeout: 2000 }).catch(() => {});
          const yes = this.main.getByRole('dialog').getByRole('button', { name: '开始' });
          // The question may not come, so its absence is no error; the next round looks at the
          // date and the button again.
          await yes.click({ timeout: 3000 }).catch(() => {});
          await pause(2000);
        }
        return false;
      },
      300_000,
    );
    this.tell(`has ended the day ${today}`);
  }
}

/** The number of a rule that is off, and like that of the black list. */
function banIn({ rules, classes }) {
  const officer = { orgid: '1001', isAdmin: true, funds: new Set(), users: new Set() };
  const securities = banned.map((stkcode) => ({ market: '1', stkcode }));
  const lists = { union_list: [], except_list: [], inter_list: [], in_list: [], not_list: [] };
  const made = { class_sno: 0, class_type: '2', orgid: officer.orgid, class_name: BAN, comb_mode: '' };
  // Saved with number 0 and then looked up by its name, to learn the number that it has got.
  classes.save({ ...made, securities, issuers: [], lists }, officer.orgid);
  const { class_sno } = classes.of(officer.orgid).find(({ class_name }) => class_name === BAN);
  // Copied deeply, because the factor inside is overwritten below and rule 1 must keep its own
  // list.
  const black = structuredClone(rules.get(1));
  const [{ risk_factor_param }] = black.risk_param;
  risk_factor_param.find(({ factor_key }) => factor_key === '021000').factor_value = String(class_sno);
  const risk_info = { ...black.risk_info, summary: BAN, risk_source: 1, status: '1' };
  // What save returns is kept as the rule's number, with which #hold finds it among the rules.
  return rules.save({ ...black, risk_id: 0, risk_info }, officer);
}
