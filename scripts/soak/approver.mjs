// A user who answers what others have placed for products that want his consent.
import { openMenu, pause, saidIn, until } from './hand.mjs';
import { Trader } from './trader.mjs';

export class Approver extends Trader {
  /** All that waits for him, in one go. */
  async doNext() {
    const { main, practice, uid } = this;
    await openMenu(main, '指令管理');
    const waiting = [...practice.exchange.instrs.values()].filter((instr) => isWith(instr, uid));
    if (!waiting.length) return pause(2000);
    const isPass = this.luck() < 0.8;
    const word = isPass ? '通过' : '拒绝';
    await main.getByRole('button', { name: new RegExp(`${word}.*\\([1-9]`) }).click({ timeout: 10_000 });
    const question = main.locator('dialog[open]').last();
    await question.waitFor({ timeout: 10_000 });
    if (!isPass) await question.getByLabel('拒绝原因').fill('超出限额');
    await until('what can be pressed', () => question.locator('footer .buttons button').first().isEnabled());
    await main.evaluate(() => {
      window.heard = [];
    });
    const answer = { numbers: waiting.map(({ instrsno }) => instrsno), said: 'gone', text: '' };
    answer.at = this.tell(`presses ${word}: ${answer.numbers}`).at;
    this.answers.push(answer);
    await question.locator('footer .buttons button').first().click();
    const told = `${word}：`;
    const hear = (told) => window.heard.find((one) => one.includes(told) && !one.includes(`${told}正在等待`));
    answer.text = await until('what became of it', () => main.evaluate(hear, told), 150_000);
    answer.said = saidIn(answer.text);
    this.tell(`${word} ${answer.numbers}: ${answer.said} "${answer.text}"`);
  }
}

export const isWith = ({ awaitlist, instrstkstatus }, uid) =>
  instrstkstatus === '1' && JSON.stringify(awaitlist ?? '').includes(String(uid));
