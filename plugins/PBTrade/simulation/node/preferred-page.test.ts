/*
 * Plays a user who confirms in the page's list what another account has declared to his seat, and
 * compares the page's words with the confirmations at the exchange. `declare` places a declaration
 * under a new number, and this number ties together its row and its confirmations.
 * `confirmWithCare` opens the list and runs `confirm` up to three times, judging the word that
 * each run returns; `confirmInHurry` clicks through the same steps carelessly. The loop disturbs
 * calls, tidies up between the steps and gathers the faults.
 */
import { bsFlagConst, PB_LBM } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { isWanted } from '../../../../practice/common/exchange/instr-notes';
import { carelessHand, pressOn } from './careless.testing';
import { canAgree, titleOf } from './dialogs.testing';
import { textOf } from './eye.testing';
import { fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { isSeen, question, readable } from './layout.testing';
import { tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// What others declare to the seats of the user's accounts on the third board is confirmed from its list: each once, whoever of his
// colleagues does the same, and he is told what became of it.

const [USER, COLLEAGUE, APPROVER] = [100001, 100015, 100010];
/** Who declares, and whose seat it is. */
const [OTHER, ACCOUNT, SEAT, OTHER_SEAT] = [1012, 1024, '900502', '900501'];
/**
 * The second is the title of the question in which he fills in his account. `confirm` knows by it
 * which Enter really sends.
 */
const [CODE, ASKS] = ['826001', '优先股协议转让确认'];
/**
 * The first marks a declaration, the other two a confirmation in either direction.
 */
const { HBQRMC, QRWTMR, QRWTMC } = bsFlagConst;
/**
 * An order call must stay in front, because `confirmWithCare` takes the first entry as the call to
 * lose or delay.
 */
const calls = [
  ...[PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI],
  ...[PB_LBM.RISK_PRECALC, PB_LBM.QUERY_PREFERRED_STOCK_ASSIGN_QUOTE],
];
const PATIENCE = 150_000;

simulatePages('preferred page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  for (const account of [ACCOUNT, OTHER])
    exchange.accounts.get(account)!.hold(exchange.security({ market: '9', stkcode: CODE }), 1_000_000);
  if (chance(60)) {
    // Changed before the window opens. The first node stays as it is, and the approver follows as
    // the second.
    const [standard] = firm.practice.workflows.of(ACCOUNT);
    firm.practice.changeWorkflow({ ...standard!, flowtype: '1', nodes: [standard!.nodes[0]!, [APPROVER]] });
    tell('an approver is asked');
  }
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  // The first number is 11 and its quantity 1100. The number enters the quantity too, so
  // declarations differ in both.
  let count = 10;

  // Goes straight to the exchange in the colleague's name, past the page. It serves both for
  // declarations and for a confirmation that gets ahead of the user.
  const place = (projectid: number, bsflag: string, number: string, seat: string) => {
    const line = { projectid, market: '9', stkcode: CODE, bsflag, pricemode: '1', price: 100.5, amount: 0 };
    const more = { targetseat: seat, contractno: number };
    const [done] = exchange.place([{ ...line, qty: 100 * Number(number), more }], { uid: COLLEAGUE, name: '' });
    tell(`somebody places ${bsflag} ${number} ${done!.errmsg}`);
  };
  const declare = () => {
    const number = String(++count);
    place(OTHER, HBQRMC, number, SEAT);
    return number;
  };
  // Counts confirmations by anybody, since the rule is one for each declaration and not one for
  // each person.
  const confirmations = (number: string) =>
    [...exchange.instrs.values()].filter(
      (one) => [QRWTMR, QRWTMC].some((flag) => flag === one.bsflag) && one['contractno'] === number,
    );

  // The number must be a whole word of the row: 11 must not be found inside 1100.
  const rowOf = (number: string) =>
    [...document.querySelectorAll<HTMLElement>('.GridRow')].find(
      (one) => isSeen(one) && readable(one).startsWith(CODE) && readable(one).split(' ').includes(number),
    );
  const open = async (own: Hand) => {
    await window.openMenu('新三板交易');
    for (let left = 60; left > 0 && !named('label', '对手方申报'); left--) await pass(500);
    await own.click(named('label', '对手方申报'));
    // it is asked for anew by itself
    await pass(8000);
  };
  const begin = async (own: Hand, number: string) => {
    const cell = rowOf(number)?.querySelector('[role=gridcell]');
    await own.click(cell);
    // Half the time a second click follows at once on the same cell, in place of the button.
    if (chance(50)) return own.click(cell);
    await pass(300);
    await own.click(named('button', '确认申报'));
  };
  const fillIn = async (own: Hand) => {
    await fill(own, question()?.querySelector('[data-field=projectid] input'), fundAccountOf({ projectid: ACCOUNT }));
    await pass(500);
    await own.press('Enter');
  };

  /** He fills it in, reads the question and hears what becomes of it. */
  const confirm = async (number: string) => {
    // Both are noted before the first click, so that older confirmations and messages aren't taken
    // for results of this try.
    const [before, heard] = [confirmations(number).length, told.length];
    const came = () => confirmations(number).filter((one) => one.directoperid === USER).length - before;
    const say = (said: string, text = '') => {
      tell(`${said} ${text}; ${came()} have come`);
      return { said, came: came(), text };
    };
    await begin(hand, number);
    // They mark how far he is: the account is filled in once, and after the last Enter a question
    // is only watched, not answered again.
    let [isFilled, isPressed] = [false, false];
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      const asked = question();
      if (!asked) {
        // In the first three seconds the question may not have opened yet. Later, or once he has
        // agreed, its absence means that it is over.
        if (left > PATIENCE - 3000 && !isPressed) continue;
        await pass(500);
        const text = told.slice(heard).join(' ');
        // The page closes the question when it has sent, so a closed one counts as done after his
        // Enter, unless a message calls the result unknown. Without the Enter nothing was sent.
        return say(/结果未知/.test(text) ? 'unknown' : isPressed ? 'done' : 'kept', text);
      }
      const isLast = titleOf(asked) === ASKS;
      if (isPressed) {
        const refusal = readable(asked.querySelector('.refusal'));
        // After his Enter the question may stay open. It is a refusal only when a reason is shown
        // and nothing is busy any more.
        if (!refusal || asked.querySelector('[aria-busy=true]')) continue;
        await hand.press('Escape');
        return say('refused', refusal);
      }
      if (isLast && !isFilled) {
        isFilled = true;
        await fillIn(hand);
        // Sometimes the colleague confirms just between the filling in and the Enter, though only
        // if no confirmation is there yet.
        if (chance(25) && !confirmations(number).length) place(ACCOUNT, QRWTMR, number, OTHER_SEAT);
        continue;
      }
      await pass(between(600, 3000));
      const text = textOf(asked);
      // It may have been replaced or begun to calculate while he was reading. Then he reads anew
      // in the next round.
      if (question() !== asked || /试算中/.test(text)) continue;
      // He leaves it if it can't be agreed to, if it can't be placed, if something must still be
      // chosen, or if it was already submitted or may be a duplicate.
      const isMeant = canAgree(asked) && !/不能下达|请选择|已提交过|可能重复/.test(text);
      tell(`${isMeant ? 'agrees to' : 'leaves'} ${text.slice(0, 300)}`);
      await hand.press(isMeant ? 'Enter' : 'Escape');
      if (!isMeant) return say('kept', text.slice(0, 100));
      // An Enter in any other question leaves this false, and the loop goes on to the one that
      // follows.
      isPressed = isLast;
    }
    return say('silent');
  };
  const confirmWithCare = async () => {
    const number = declare();
    await open(hand);
    // it may come at any time then
    let isUnheard = false;
    // He stops early when the row is no longer in the list, for then there is nothing left to
    // click.
    for (let times = between(1, 3); times > 0 && rowOf(number); times--) {
      if (chance(35)) firm.practice.faults.add({ kind: pick(['lose', 'late']), funcid: calls[0]!, ms: 60_000 });
      const { said, came, text } = await confirm(number);
      const name = `the confirmation of ${number}`;
      if (confirmations(number).filter(isWanted).length > 1) faults.push(`${name} is there more than once`);
      if (said === 'silent') faults.push(`nobody says what became of ${name}`);
      if (said === 'done' && !came) faults.push(`${name} was told as done, and isn't there: ${text}`);
      // After an earlier unknown result, what is there now may come from that try, so a later
      // refusal isn't held against the page.
      if (/refused|kept/.test(said) && came > 0 && !isUnheard)
        faults.push(`${name} was told as ${said}, and is there: ${text}`);
      isUnheard ||= said === 'unknown';
      if (chance(30)) {
        await window.reload(world.isSudden());
        // The reload has left the list, and the next round looks for the row in it.
        await open(hand);
      }
      await pass(pick([100, 5000, 60_000]));
    }
  };
  const confirmInHurry = async () => {
    const number = declare();
    tell(`in a hurry: ${number}`);
    const hurry = async () => {
      await open(quick);
      await begin(quick, number);
      await pass(between(100, 3000));
      await fillIn(quick);
    };
    // A button or field that he reaches for may not be there. Giving up is no fault, and the
    // presses that follow are made all the same.
    await hurry().catch(({ message }) => tell(`gave up: ${message}`));
    await pressOn(world, quick, 5);
  };

  for (let step = between(4, 9); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr'], { uid: USER, accounts: [ACCOUNT] });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // Three of four rounds are careful ones, on average.
    await pick([confirmWithCare, confirmWithCare, confirmWithCare, confirmInHurry])();
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  faults.push(...(await closeWhenCalm(world, window, [ACCOUNT], 60_000)));
  return faults;
});
