// Users who answer what others have placed: approvers pass it on or refuse it, dealers carry it out.
import { send } from './actions.mjs';
import { openMenu, pause, until } from './hand.mjs';
import { Trader } from './trader.mjs';

/** Another approver, who has the same in hand, and no terminal here. */
const SECOND = { uid: 100011, name: '温如玉' };

export class Approver extends Trader {
  yes = '通过';

  /** While he reads what is asked, his colleague may pass some of it, or all. */
  meanwhile(waiting) {
    if (this.luck() > 0.4) return;
    const taken = waiting.filter(() => this.luck() < 0.6);
    const outcomes = taken.map((instr) => this.practice.exchange.handOn(instr, 0, SECOND));
    const passed = taken.filter((_, at) => !outcomes[at].errmsg).map(({ instrsno }) => instrsno);
    if (passed.length) this.tell(`${SECOND.uid} has passed ${[...new Set(passed)]}`);
  }

  /** All that waits is ticked already. */
  tick(waiting) {
    return waiting;
  }

  /** All that waits for him, in one go. */
  async doNext() {
    const { main, practice, uid } = this;
    await openMenu(main, '指令管理');
    const all = [...practice.exchange.instrs.values()].filter((instr) => isWith(instr, uid));
    const waiting = await this.tick(all);
    if (!waiting.length) return pause(2000);
    const isPass = this.luck() < 0.8;
    const word = isPass ? this.yes : '拒绝';
    // a colleague may have taken all of it
    await main.getByRole('button', { name: new RegExp(`${word}.*\\([1-9]`) }).click({ timeout: 5000 });
    // a message that comes meanwhile stands above it, and has a button of its own
    const question = main.locator('dialog[open]', { has: main.getByLabel('拒绝原因') });
    const none = main.getByText(/没有选中可|您无法对/);
    await question.or(none).first().waitFor({ timeout: 15_000 });
    // a colleague was quicker
    if (await none.count()) return main.keyboard.press('Escape');
    if (!isPass) await question.getByLabel('拒绝原因').fill('超出限额');
    await until('what can be pressed', () => question.locator('footer .buttons button').first().isEnabled());
    // a yes that comes sooner than anybody reads doesn't count
    if (await question.getByText('请先核对').count()) await pause(600);
    const numbers = [...new Set(waiting.map(({ instrsno }) => instrsno))];
    const answer = { numbers, said: 'gone', text: '' };
    this.meanwhile(waiting);
    const press = () => {
      answer.at = this.tell(`presses ${word}: ${numbers}`).at;
      this.answers.push(answer);
      return question.locator('footer .buttons button').first().click({ timeout: 5000 });
    };
    Object.assign(answer, await send(main, `${word}：`, press));
    this.tell(`${word} ${numbers}: ${answer.said} "${answer.text}"`);
    // who has the others, if somebody was quicker
    const taken = main.locator('dialog[open]', { hasText: '您无法对' });
    for (let times = 0; times < 5 && (await taken.count()); times++, await pause(200))
      await main.keyboard.press('Escape');
  }
}

const yesOrNo = [() => true, () => false];

/** What a dealer orders of an instruction, and the least that he leaves: nothing else of it is as much. */
const [PART, REST] = [100, 200];

export class Dealer extends Approver {
  yes = '执行';

  /** His colleague has a terminal of his own. */
  meanwhile() {}

  async doNext() {
    const { instrs } = this.practice.exchange;
    const hasParts = ({ stkcode, bastketname, instrqty, orderqty }) =>
      /^(60|00)\d{4}$/.test(stkcode) && !bastketname && instrqty - orderqty >= PART + REST;
    const one = [...instrs.values()].find((instr) => isWith(instr, this.uid) && hasParts(instr));
    return one && this.luck() < 0.5 ? this.#orderPart(one) : super.doNext();
  }

  /** From the form beside the list, as often as he likes. */
  async #orderPart({ instrsno }) {
    const { main, uid, practice } = this;
    await openMenu(main, '指令管理');
    const row = main.locator('.instr-manage [role=row]', { hasText: String(instrsno) }).first();
    // it may stand below a basket
    if (!(await row.count())) return;
    await row.getByText(String(instrsno)).click({ timeout: 5000 });
    await main.locator('.instr-detail header', { hasText: String(instrsno) }).waitFor({ timeout: 5000 });
    const form = main.getByRole('region', { name: '指令执行' });
    await form.getByLabel('执行数量').fill(String(PART));
    // nobody reads what has just come there any faster
    await pause(1100);
    const isOwn = (order) => order.instrsno === instrsno && order.orderoperid === uid && order.orderqty === PART;
    const count = () => [...practice.exchange.orders.values()].filter(isOwn).length;
    const part = { key: `part of ${instrsno}`, said: 'gone', text: '', before: count(), count };
    const press = () => {
      part.at = this.tell(`presses 执行: ${PART} of ${instrsno}`).at;
      this.repeats.push(part);
      this.answers.push({ numbers: [instrsno], said: 'partly', text: '', at: part.at });
      return form.locator('footer button').first().click({ timeout: 5000 });
    };
    Object.assign(part, await send(main, '执行：', press));
    this.tell(`${part.key}: ${part.said} "${part.text}"`);
  }

  async tick(all) {
    const ticked = [];
    for (const instr of all) {
      // the exchange has refused it already
      if (instr.order_counts) continue;
      const row = this.main.locator('.instr-manage [role=row]', { hasText: String(instr.instrsno) });
      if (!(await row.count())) continue;
      // that of a basket comes first, and ticks all that it has
      const isTicked = await row.and(this.main.locator('.checked')).count();
      const box = row.locator('.check_box').first();
      // a colleague may be quicker
      if (isTicked || (await box.click({ timeout: 2000 }).then(...yesOrNo))) ticked.push(instr);
    }
    return ticked;
  }
}

export const isWith = ({ awaitlist, instrstkstatus }, uid) =>
  instrstkstatus === '1' && JSON.stringify(awaitlist ?? '').includes(String(uid));

/** He has passed it on, carried it out or refused it. */
export function isAnsweredBy({ instr_operate_list }, uid) {
  const { doneList = [], refuseList = [] } = JSON.parse(instr_operate_list || '{}');
  return [...doneList, ...refuseList].some(({ userid }) => userid === uid);
}
