/*
 * Plays random sessions in which a user applies for loans by choosing a file. `chooseSheet` writes
 * the current sheet as text and loads it into the panel; `send` presses, answers the questions and
 * holds each row's verdict against the lender's demands. `sheet` is what he is working on, while
 * `lines` keeps what the steps have made, so that it can be counted at the end. A last round loads
 * the page anew while a request is out and expects a message that tells him to check his
 * applications.
 */
import { PB_LBM } from '@ob/trade';
import { clientOf } from '../../../../practice/common/base-info/accounts';
import { carelessHand, pressOn } from './careless.testing';
import { buttonIn, readQuestion, saidOfRow } from './dialogs.testing';
import { textOf } from './eye.testing';
import { named } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Securities are asked for by a sheet, which its user chooses again when he doesn't know whether it has gone out. Each row is there once,
// unless he says that he means it again, and what it says became of it is so.

const { SECURITIESLENDING_DEMANDPOST: POST, SECURITIESLENDING_DEMANDGET: GET } = PB_LBM;
const calls = [POST, POST, POST, GET];
const PATIENCE = 400_000;
const ACCOUNTS = [1003, 1010, 1015];
const CODES = ['000040', '000010', '000020'];
/**
 * `chooseSheet` has to join the values of a row in this order.
 */
const CAPTIONS = '客户编号,证券代码,借入数量,借入期限,可接受最高费率,专项融券日';

interface Line {
  readonly account: number;
  readonly code: string;
  readonly qty: number;
  /** So many times its user has said that he means it. */
  meant: number;
  said: string;
}

simulatePages('lending sheet page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const window = await openWindow(world);
  const { hand } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  const lines: Line[] = [];
  let sheet: Line[] = [];
  // The quantity alone identifies a line. The steps count up from 3100 by 100, and the last round
  // uses 2100, which none of them can have.
  const found = ({ qty }: Line) => [...exchange.lender.demands.values()].filter((one) => one.qty === qty).length;
  const panel = () => seen('.lending-import');
  // The quantity has to be a whole word of the row, so 3100 isn't found in 13100. 'missing' stands
  // where no verdict can be read from the text.
  const saidOf = ({ qty }: Line) => {
    const rows = [...(panel()?.querySelectorAll<HTMLElement>('.GridRow') ?? [])].filter(isSeen);
    const text = rows.map(textOf).find((row) => row.split(' ').includes(String(qty))) ?? '';
    return { text, said: saidOfRow(text) ?? 'missing' };
  };

  const chooseSheet = async (own: Hand) => {
    // An open panel takes the next file directly; the way through the menu is needed only without
    // one.
    if (!panel()) {
      await window.openMenu('单券指令');
      if (!seen('.securitiesLending')) {
        await own.click(named('[role=radiogroup] label', '信用合约'));
        await pass(500);
        await own.click(named('button', '专项融券'));
        await pass(3000);
      }
      await own.click(named('button', '批量券源申请'));
      await pass(1000);
    }
    const rows = sheet.map(({ account, code, qty }) =>
      [clientOf(exchange.accounts.get(account)!.project), code, qty, 7, 9, 20270104].join(),
    );
    // The text starts with a byte order mark, and the file is laid ready before the button that
    // asks for it is clicked.
    window.choose({ 'demands.xls': `\ufeff${[CAPTIONS, ...rows].join('\n')}` });
    await own.click(buttonIn(panel(), /^文件导入/));
    await pass(between(1000, 3000));
    // rows of the file before may be unknown
    if (question() !== panel()) await own.press('Enter');
    await pass(1000);
  };

  /** He presses, reads each question, and hears what becomes of each row. */
  const send = async () => {
    const before = new Map(sheet.map((line) => [line, found(line)]));
    // One row without a verdict is enough to keep the whole sheet under way.
    const isGoing = () => sheet.some((line) => saidOf(line).said === 'silent');
    await hand.press('Enter');
    // `since` is what was left when a question last stood open, so each question starts the quiet
    // time again.
    for (let left = PATIENCE, since = left; left > 0; left -= 100) {
      await pass(100);
      if (question() === panel()) {
        // Ends after more than 5000 of quiet, with no row silent and the footer idle. A question
        // last seen at 390,000 lets it end at 384,900 at the earliest.
        if (since - left > 5000 && !isGoing() && !panel()?.querySelector('footer [aria-busy=true]')) break;
        continue;
      }
      since = left;
      const asked = await readQuestion(world);
      if (!asked) continue;
      // One answer covers the whole sheet. He agrees only if none of its rows is at the lender,
      // and then each line may be there once more.
      const isMeant = sheet.every((line) => !found(line)) && chance(40);
      tell(`${isMeant ? 'agrees to' : 'leaves'} ${readable(asked)}`);
      if (isMeant) for (const line of sheet) line.meant++;
      await hand.press(isMeant ? 'Enter' : 'Escape');
    }
    for (const line of sheet) {
      const { said, text } = saidOf(line);
      const now = found(line) - before.get(line)!;
      tell(`${said}: ${text}; there are ${now} more`);
      line.said = said;
      if (said === 'silent') faults.push(`nobody says what became of ${line.qty}: ${text}`);
      // A row told as done may have arrived with an earlier press, so it only has to be there. One
      // told as refused or kept must not have been added since this press.
      if (said === 'done' && !found(line)) faults.push(`${line.qty} was told as done, and isn't there: ${text}`);
      if (/refused|kept/.test(said) && now) faults.push(`${line.qty} was told as ${said}, and is there: ${text}`);
    }
  };

  for (let step = between(3, 9); step > 0; step--) {
    if (chance(35)) firm.practice.faults.add({ kind: 'lose', funcid: POST });
    if (chance(50)) world.harm(calls, [], { uid: 100001, accounts: ACCOUNTS });
    // the lender takes up to two minutes, and his question stays open as long
    for (let left = 150; left > 0 && question()?.querySelector('footer [aria-busy=true]'); left--) await pass(1000);
    // In the other half a panel may stay open, and the next sheet is chosen over the last.
    if (chance(50)) {
      const stays = await tidyUp(world, hand);
      if (stays) faults.push(`it can't be closed: ${stays}`);
    }
    // what has gone out he takes from his file
    sheet = sheet.filter(({ said }) => said !== 'done');
    // Otherwise the lines that aren't done are chosen again, which is how repeats come about.
    if (!sheet.length || chance(40)) {
      const begun = lines.length;
      for (let count = between(1, 6); count > 0; count--)
        lines.push({ account: pick(ACCOUNTS), code: pick(CODES), qty: 3100 + 100 * lines.length, meant: 1, said: '' });
      sheet = lines.slice(begun);
    }
    // Of 100 steps about 70 are careful, 18 are hasty and 12 load the page anew.
    const isCareful = chance(70);
    if (isCareful || chance(60)) {
      tell(`${isCareful ? 'chooses' : 'in a hurry for'} ${sheet.map(({ qty }) => qty)}`);
      // This stays with the lines for good, even when a later step sends them with care.
      if (!isCareful) for (const line of sheet) line.meant = Number.POSITIVE_INFINITY;
      // a machine that has just woken takes no clicks
      const isThere = await chooseSheet(isCareful ? hand : quick).then(
        () => panel() !== undefined,
        ({ message }) => tell(`gave up: ${message}`) ?? false,
      );
      if (isThere && isCareful) await send();
      if (!isCareful) await pressOn(world, quick, 5);
    } else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 3000, 15_000]));
  }
  await world.recover(3 * 60_000);
  faults.push(...window.faults());
  // the page is loaded anew while the lender is asked
  await tidyUp(world, hand);
  sheet = [{ account: ACCOUNTS[0]!, code: CODES[0]!, qty: 2100, meant: 1, said: '' }];
  await chooseSheet(hand);
  firm.practice.faults.add({ kind: 'lose', funcid: POST });
  await hand.press('Enter');
  await pass(3000);
  // Counted before the page goes, so that only what is told after loading is searched.
  const heard = window.told.length;
  await window.reload();
  await pass(5000);
  const left = window.told.slice(heard).find((one) => /表格导入/.test(one));
  // No message at all is a fault as well, since `left` is then undefined.
  if (!left?.includes('请核对券源申请明细')) faults.push(`he is told of the applications that he left: ${left}`);
  // Goes through `lines`, not `sheet`, so that lines he has dropped are counted too.
  for (const line of lines)
    if (found(line) > line.meant)
      faults.push(`${line.qty} was asked for ${found(line)} times, and meant ${line.meant} times`);
  await window.close();
  return faults;
});
