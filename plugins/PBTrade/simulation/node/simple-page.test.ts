/*
 * Plays a user at the page for simple orders, through its visible fields, questions and keys, and
 * compares what he reads with what the firm holds. Two forms work on the same page, one with a
 * calm hand and one with a careless hand. Orders are told apart by quantity, so a shared counter
 * gives a new one to whatever is typed. In each step he closes what is open and sits down at the
 * page before he orders, takes back or reloads; contradictions are collected as faults.
 */
import { PB_LBM } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { carelessHand, pressOn } from './careless.testing';
import { isSeen, question, readable } from './layout.testing';
import { faultsOfAnswer, orderForm, seen, type Typed, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Plain orders for one account, by somebody who soon wants no question. He presses again what nobody has answered, and says no when he
// is asked whether he means it once more: by then it may be there, and his finger hasn't left the key.

const ACCOUNT = 1001;
const CODES = ['600000', '600001', '600005', '600010'];
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];

simulatePages('simple page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const window = await openWindow(world, '100008');
  const { hand } = window;
  const calm = orderForm(world, hand);
  const quick = carelessHand(world, hand);
  const hurried = orderForm(world, quick);
  const faults: string[] = [];
  // Goes up by one with each order typed: the first has 100, the second 200. A quantity used twice
  // would make there count two orders as one placed twice.
  let count = 0;

  const labels = (place: string) => [...document.querySelectorAll(`${place} label`)].filter(isSeen);
  const sit = async () => {
    // Opens the page only if it isn't shown, so this can run at the start of each step, also after
    // a reload.
    if (!seen('.simple-top')) await window.openMenu('简易交易');
    // what it can't do without may have got lost on the way
    await pass(500);
    // Waits for the page to be ready, at most 300 times 500 ms, which is 150 seconds, and then
    // goes on regardless.
    for (let left = 300; left && seen('.simple-trade[aria-busy=true]'); left--) await pass(500);
    const name = fundAccountOf({ projectid: ACCOUNT });
    const choice = () => seen('.simple-top .account input') as HTMLInputElement | undefined;
    // The account is typed only if the field doesn't show it already. There is no later check that
    // the choice was taken.
    if (!choice()?.value.includes(name)) {
      await hand.click(choice());
      await hand.type(name);
      await pass(300);
      await hand.press('Enter');
    }
    await hand.click(labels('.simple-top [role=radiogroup]').find((one) => readable(one) === '买入'));
  };
  const there = ({ code, qty }: Typed) =>
    [...firm.practice.exchange.instrs.values()].filter(
      ({ projectid, stkcode, instrqty }) => projectid === ACCOUNT && stkcode === code && instrqty === qty,
    ).length;
  /** Without a question this is all that he can read: a machine that has just woken takes no keys. */
  const isTyped = ({ code, qty }: Typed) =>
    calm.field('stock')?.value.includes(code) && calm.field('num')?.value.replace(',', '') === String(qty);
  // Asks the firm at the moment of the answer. The one number in the list stands for the one
  // account used here.
  const judge = (order: Typed, { said, text }: { said: string; text: string }) => {
    const times = there(order);
    tell(`${said} "${text}"; the firm has ${times}`);
    faults.push(...faultsOfAnswer(`${order.qty} of ${order.code}`, { said, text }, [times]));
  };

  const orderWithCare = async () => {
    const order: Typed = { accounts: [], code: pick(CODES), qty: 100 * ++count };
    tell(`wants ${JSON.stringify(order)}`);
    await calm.type(order);
    // Enter on other contents would place an order that there can't find by this code and
    // quantity, so he stops.
    if (!isTyped(order)) return tell(`reads something else: ${readable(calm.form())}`);
    const press = (asked: string) => tell(`agrees to ${asked.slice(0, 300)}`);
    // Sometimes the practice firm stalls while he sends. It is lifted by the next question or, if
    // none comes, at the end of this order.
    const stalling = chance(35) ? firm.practice.faults.add({ kind: 'stall' }) : undefined;
    /** It arrives while he reads. */
    const isNew = (asked: string) => {
      stalling?.dispose();
      // Agrees to a question unless it speaks of a possible duplicate. By then the first order may
      // have arrived, and a yes would place it twice.
      return !/可能重复/.test(asked);
    };
    const answer = await calm.send(order, press);
    judge(order, answer);
    // Pressing again makes sense only while the fields still hold this same order; otherwise he
    // would send something else.
    if (answer.said === 'unknown' && isTyped(order)) await pressAgain(order, isNew);
    stalling?.dispose();
  };
  const pressAgain = async (order: Typed, agrees: (asked: string) => boolean) => {
    await pass(pick([0, 300, 5000, 60_000]));
    const { said } = await calm.send(order, () => {}, { agrees });
    tell(`once more: ${said}; the firm has ${there(order)}`);
    // Goes on only if the repeat was held back, the case where a further Enter must not slip
    // through.
    if (said !== 'kept') return;
    // it was one Enter too many
    await pass(between(0, 2000));
    await hand.press('Enter');
    await pass(1000);
    // None is no fault here, as the first order may have been lost. Two are.
    if (there(order) > 1) faults.push(`${order.qty} is there ${there(order)} times by an Enter too many`);
  };
  const orderInHurry = async () => {
    const order: Typed = { accounts: [], code: pick(CODES), qty: 100 * ++count };
    tell(`in a hurry for ${JSON.stringify(order)}`);
    // What comes of it isn't judged here. An error ends just this order, as the loop below catches
    // it.
    await hurried.type(order);
    await pressOn(world, quick);
  };
  /** As the list tells him: a double click on an order is the way to take it back. */
  const takeBack = async () => {
    const tab = labels('.list-tabs').find((one) => readable(one) === '委托');
    if (!tab) return tell(`no list: ${readable(document.querySelector('#simpleTrade')).slice(0, 300)}`);
    await hand.click(tab);
    await pass(1500);
    const rows = [...document.querySelectorAll('.GridRow')].filter(isSeen);
    // Looks for an order whose row shows it as reported or partly filled, as there is nothing to
    // take back on the others.
    const row = rows.find((one) => /已报|部成/.test(readable(one)));
    if (!row) return tell(`has no open order: ${rows.map(readable).join(' | ').slice(0, 300)}`);
    for (let clicks = 0; clicks < 2; clicks++) await hand.click(row.querySelector('[role=gridcell]'));
    await pass(300);
    const asked = readable(question());
    tell(`clicks twice on an order: ${asked}`);
    // If the row has gone by now, the order may have ended meanwhile, and another question or none
    // is fine. While it is visible, the question has to be about cancelling and show such a state.
    if (isSeen(row) && !/撤单.*(已报|部成)/.test(asked))
      faults.push(`a double click on an open order asked "${asked}"`);
    await hand.press('Escape');
  };
  /** He wants no question from now on. */
  const silence = async () => {
    // This order is there to bring up the question with its box. If questions are already off, the
    // Enter may place it, so it too needs a quantity of its own.
    await calm.type({ accounts: [], code: pick(CODES), qty: 100 * ++count });
    await hand.press('Enter');
    await pass(1000);
    const box = [...(question()?.querySelectorAll('label') ?? [])].find((one) => /不再提醒/.test(readable(one)));
    if (box) await hand.click(box);
    tell(box ? 'wants no question any more' : `isn't asked: ${readable(question())}`);
    await hand.press('Escape');
  };

  for (let step = between(5, 15); step > 0; step--) {
    if (chance(50)) world.harm(calls, ['instr']);
    const stays = await tidyUp(world, hand);
    // What can't be closed is noted, and the run goes on with it still open.
    if (stays) faults.push(`it can't be closed: ${stays}`);
    await sit();
    // Steps count down, so 12 of them ask for silence at 10 and at 5. Even the shortest run passes
    // 5, so it happens at least once.
    if (step % 5 === 0) await silence();
    if (chance(30)) await takeBack();
    if (chance(70)) await orderWithCare();
    else if (chance(80)) await orderInHurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  tell(`${firm.practice.exchange.instrs.size} instructions`);
  await window.close();
  return faults;
});
