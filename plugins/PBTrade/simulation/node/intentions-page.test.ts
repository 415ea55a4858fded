/*
 * Plays a trader who turns managers' intentions into instructions while those intentions change
 * under him. Each step may harm calls and add an intention, then picks one action: a careful
 * order, a hurried one, cancelling, looking after what is there, or a reload. Careful orders are
 * checked at once against the exchange; hurried ones are covered only by the checks made after
 * each step and at the end. `known` holds just the numbers of the intentions, and their state is
 * read from the exchange each time, so changes made in between are seen. At the end the list on
 * the page and the prices of the orders are compared with the exchange.
 */
import { adviceStatus, formatQty, PB_LBM, type TradeRow } from '@ob/trade';
import type { Advice } from '../../../../practice/common/exchange/advices';
import { carelessHand, pressOn } from './careless.testing';
import { lookAfter, takeBack } from './day-lists.testing';
import { textOf } from './eye.testing';
import { readable } from './layout.testing';
import { faultsOfAnswer, orderForm, seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// A trader makes instructions of what managers want done, while a colleague does the same, and managers change their minds or take it
// back, also while he reads his question. Each instruction is there once, for the intention that he has read, and never for one that was
// told as taken back. What is chased or made up later keeps to the manager's price, too.

const ACCOUNT = 1001;
const CODES = ['600000', '600001', '600005', '600010'];
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC, PB_LBM.BATCH_INSTR_CANCEL];

simulatePages('intentions page', async (world) => {
  const { pick, between, chance, tell, pass, firm, clock } = world;
  const { exchange } = firm.practice;
  // he could sell what his managers want to buy
  for (const stkcode of CODES)
    exchange.accounts.get(ACCOUNT)!.hold(exchange.security({ market: '1', stkcode }), 1_000_000);
  const window = await openWindow(world);
  const { hand } = window;
  const form = orderForm(world, hand);
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  const known: number[] = [];
  /** The first price that each manager named: from then on they want it cheaper. */
  const named = new Map<unknown, number>();
  /** Each order has a quantity of its own. */
  let count = 0;

  const advices = () => known.map((one) => exchange.advices.get(one)!);
  const open = () => advices().filter(({ status }) => status === adviceStatus.normal);
  const leftOf = (advice: Advice) => exchange.advices.progressOf(advice).left;
  // A price of 0 means that the manager named none; it isn't put into `named`, and the orders for
  // it have no limit in the last check.
  const advise = () => {
    const stkcode = pick(CODES);
    const close = exchange.security({ market: '1', stkcode })!.close;
    const price = chance(40) ? Number((close * pick([0.95, 1.05])).toFixed(2)) : 0;
    // The closing 号 keeps names apart when they are searched for as text: 意向1号 isn't part of
    // 意向11号.
    const name = `意向${known.length + 1}号`;
    const wish = { projectid: ACCOUNT, market: '1', stkcode, bsflag: '0B', qty: 1000 * between(1, 20), price };
    known.push(exchange.advise({ ...wish, name, deadline: 0 }));
    if (price) named.set(known.at(-1), price);
    tell(`${name}: ${JSON.stringify(wish)}`);
  };
  const takePart = (advice: Advice) => {
    const { projectid, market, stkcode, bsflag, name, advicesno } = advice;
    // Rounded down to hundreds, but at least 100: 0.7 of 1100 is 770, which gives 700. With
    // nothing left it still tries 100, and the exchange's answer is told.
    const qty = Math.max(100, Math.floor((leftOf(advice) * pick([0.3, 0.7, 1])) / 100) * 100);
    const price = advice.price || exchange.security({ market, stkcode })!.close;
    const line = { projectid, market, stkcode, bsflag, pricemode: '2', price, amount: 0, qty, more: { advicesno } };
    const [done] = exchange.place([line], { uid: 100015, name: '' });
    tell(`a colleague takes ${qty} of ${name} ${done?.errmsg}; ${leftOf(advice)} are left`);
  };
  const interfere = (advice: Advice) => {
    const { advicesno, name, price = 0, qty } = advice;
    // Two of the six picks are undefined and let a colleague take a part instead. A new quantity
    // is half of the old one in hundreds, so 5000 becomes 2500 and 500 becomes 200. A price only
    // falls, which keeps the first one in `named` valid as an upper limit, and 0 stays 0.
    const changes = pick([
      { status: adviceStatus.revoked },
      { status: adviceStatus.stoped },
      { price: Number((price * 0.97).toFixed(2)) },
      { qty: Math.max(100, Math.floor(qty / 200) * 100) },
      undefined,
      undefined,
    ]);
    if (!changes) return takePart(advice);
    exchange.changeAdvice(advicesno, changes);
    tell(`its manager changes ${name}: ${JSON.stringify(changes)}`);
  };

  const rowOf = ({ name }: Advice) =>
    [...(seen('.intention-inbox')?.querySelectorAll('.GridRow') ?? [])].find((row) => readable(row).includes(name));
  const panel = () => textOf(seen('.intention-panel')!);
  // Takes an intention into the form with two clicks on its code, and is done once the panel has
  // its name. After three tries it returns without an error, so a caller that depends on it has to
  // look at the panel itself.
  const take = async (advice: Advice, own = hand) => {
    // its list may just have changed
    for (let tries = 3; tries > 0 && !panel().includes(advice.name); tries--) {
      for (let click = 0; click < 2; click++) await own.click(rowOf(advice)?.querySelector('.stkcode'));
      await pass(1500);
    }
  };

  const orderWithCare = async () => {
    const advice = pick(open());
    // Nothing is open at the start, or after all have been taken back or stopped; a new intention
    // is made then, and ordering is left to a later step.
    if (!advice) return advise();
    const { advicesno, name, stkcode, projectid } = advice;
    await take(advice);
    if (!panel().includes(name)) return tell(`${name} isn't in the form: ${panel()}`);
    await pass(between(600, 3000));
    // Grows by 100 with each careful order, 100, 200, 300 and so on, so that his instruction can
    // be found by its quantity afterwards.
    const qty = 100 * ++count;
    // The intention may change here, before the form is filled, or further down while the question
    // is being read. The two chances are independent, so both can happen to one order.
    if (chance(30)) interfere(advice);
    await form.fill('num', String(qty));
    // what two clicks do besides taking a price is no matter of the manager's side
    const level = chance(40) && pick([...document.querySelectorAll('.beside-form .level:not(:disabled)')]);
    for (let click = level ? 2 : 0; click > 0; click--) await hand.click(level as HTMLElement);
    await pass(1000);
    // The account was given holdings of these codes, so selling would be possible; the word 可卖 in
    // the form shows that the clicks have turned its side.
    if (readable(form.form()).includes('可卖')) faults.push(`${name} is to be bought, and the form sells`);
    // A Map keeps the order of insertion, so `slice(before)` below leaves the instructions that
    // were filed after this moment.
    const before = exchange.instrs.size;
    const meant = { accounts: [projectid], side: '证券买入', code: stkcode, qty };
    tell(`orders ${qty} of ${name}, of which ${leftOf(advice)} are left`);
    if (chance(40)) clock.after(between(0, 4000), () => interfere(advice));
    const { said, text } = await form.send(meant, (asked) => tell(`agrees to ${asked.slice(0, 300)}`));
    const there = [...exchange.instrs.values()].slice(before).filter(({ instrqty }) => instrqty === qty);
    tell(`${said} "${text}"; the firm has ${there.length}, of ${there.map((one) => one.advicesno)}`);
    // Gets the number of instructions found along with the answer, so that what he was told can be
    // judged by what the firm has.
    faults.push(...faultsOfAnswer(`${qty} of ${name}`, { said, text }, [there.length]));
    // The panel may show another intention by the time he sends. The quantity alone wouldn't
    // reveal that, so the number of the intention is compared, too.
    if (there.some((one) => Number(one.advicesno) !== advicesno))
      faults.push(`${qty} were ordered for ${name}, and are there for another one`);
  };
  // Picks from all intentions, also those taken back, and doesn't look whether the form has taken
  // it before he presses on.
  const orderInHurry = async () => {
    const advice = pick(advices());
    if (!advice) return;
    tell(`in a hurry for ${advice.name}`);
    await take(advice, quick);
    if (chance(50)) await quick.press('Enter');
    if (chance(40)) interfere(advice);
    await pressOn(world, quick);
  };

  for (let step = between(8, 20); step > 0; step--) {
    if (chance(40)) world.harm(calls, ['instr', 'advice'], { uid: 100001, accounts: [ACCOUNT] });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // A reload or the tidying may have left another page open, and all that follows reads this
    // panel.
    if (!seen('.intention-panel')) await window.openMenu('交易意向');
    if (known.length < 6 && chance(50)) advise();
    await pass(500);
    // the lists have his own, of the intention in the form
    const isListed = (one: TradeRow) =>
      one['directoperid'] === 100001 &&
      panel().includes(exchange.advices.get(Number(one['advicesno']))?.name ?? 'none');
    // This and the next one turn what their helpers find into faults and return nothing, so that
    // all choices can be called alike.
    const cancel = async () => void faults.push(...(await takeBack(world, window, undefined, isListed)));
    const goOn = async () => void faults.push(...(await lookAfter(world, window, 100001, { isThere: isListed })));
    const leave = () => window.reload(world.isSudden());
    // what he wants to click may have gone
    await pick([orderWithCare, orderWithCare, orderWithCare, orderInHurry, orderInHurry, cancel, goOn, leave])().catch(
      ({ message }) => tell(`gave up: ${message}`),
    );
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  await world.recover(3 * 60_000);
  // Whatever still lies above the page has to go first, or the menu and the list couldn't be used
  // for the comparison.
  await tidyUp(world, hand);
  if (!seen('.intention-panel')) await window.openMenu('交易意向');
  await pass(1000);
  for (const advice of advices()) {
    const row = readable(rowOf(advice));
    // With 2000 left of 5000 the row has to show 3000 and 5000, each as `formatQty` writes it,
    // with a slash between.
    const done = `${formatQty(advice.qty - leftOf(advice))}/${formatQty(advice.qty)}`;
    // An intention taken back must have no row at all. For the others a missing row reads as an
    // empty text, which lacks the progress and is a fault as well.
    if (advice.status === adviceStatus.revoked ? row : !row.includes(done))
      faults.push(`the firm has ${done} of ${advice.name} (${advice.status}), and he sees "${row}"`);
  }
  // Goes through the orders instead of the instructions, so that prices set later by chasing are
  // covered. The limit is the manager's first price, even if he has lowered it since.
  for (const { advicesno, orderprice, ordersno } of exchange.orders.values()) {
    const most = named.get(Number(advicesno));
    if (most && Number(orderprice) > most)
      faults.push(`order ${ordersno} is at ${orderprice}, and its manager wants ${most}`);
  }
  faults.push(...(await window.stale([ACCOUNT])), ...window.faults());
  await window.close();
  return faults;
});
