/*
 * Simulates somebody who orders on the quick trade page or from a clicked price, with care or in a
 * hurry, while answers get lost. Each wish gets a quantity of its own and notes how many orders
 * the exchange had before, so what came of it can be counted there and compared with what the form
 * said. Hurried deeds aren't compared one by one; they disturb the careful ones that follow. Each
 * step first closes what is still open, and the run ends with a check once all is calm.
 */
import { join } from 'node:path';
import { PB_LBM } from '@ob/trade';
import { carelessHand, pressOn } from './careless.testing';
import { choose, labelled } from './dialogs.testing';
import type { Hand } from './hand.testing';
import { isSeen, readable } from './layout.testing';
import { faultsOfAnswer, orderForm, seen, type Typed, tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// Somebody orders one security after the other on the page that a key opens, or at a price that he has clicked, while answers get lost. He
// has each order once, of the security that he was looking at, and at that price.

const CODES = ['600000', '600001', '600005', '600010', '688001', '510050'];
const ACCOUNTS = [1001, 1013, 1002];
const POPUP = '.QuickOrder-Wrap';
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];

simulatePages('quick trade page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const window = await openWindow(world, '100001', false, ['StockTrade', 'StockQuote']);
  const { hand } = window;
  // Works on the same page as `hand`, but carelessly, so both can leave something open for the
  // other.
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  /** Each order has a quantity of its own, if no key has changed it. `before` it there were so many. */
  let [count, before] = [0, 0];

  const page = () => seen('.quick-trade-page');
  // The key is pressed up to three times, as a single press may come to nothing while the page is
  // busy. If it still isn't there, the deed that follows gives up.
  const open = async () => {
    for (let tries = 3; tries > 0 && !page(); tries--) {
      await hand.press('F12');
      await pass(1500);
    }
  };
  const wish = () => {
    // Must be noted before anything is sent, because `found` skips this many orders.
    before = exchange.instrs.size;
    // Two draws of the same account become one, so an order has one or two accounts. The first
    // quantity is 300, the next 400, and so on.
    const accounts = [...new Set([pick(ACCOUNTS), pick(ACCOUNTS)])];
    return { accounts, side: '买入', code: pick(CODES), qty: 200 + 100 * ++count };
  };
  const type = async (own: Hand, { accounts, code, qty }: Typed) => {
    await choose(world, own, labelled(page(), '证券代码'), code);
    await pass(between(300, 1500));
    const form = orderForm(world, own);
    await form.tick(accounts);
    await form.fill('num', String(qty));
  };
  // One count for each account: [1, 1] is an order for two accounts that arrived once in each.
  // Skipping by `before` works because a Map keeps the order of insertion.
  const found = ({ accounts, code, qty }: Typed) =>
    accounts.map(
      (id) =>
        [...exchange.instrs.values()]
          .slice(before)
          .filter(({ projectid, stkcode, instrqty }) => projectid === id && stkcode === code && instrqty === qty)
          .length,
    );

  const orderWithCare = async () => {
    const order = wish();
    tell(`wants ${JSON.stringify(order)}`);
    await type(hand, order);
    const answer = await orderForm(world, hand).send(order, (asked) => tell(`agrees to ${asked.slice(0, 300)}`));
    const there = found(order);
    tell(`${answer.said} "${answer.text}"; the firm has ${there}`);
    faults.push(...faultsOfAnswer(`${order.qty} of ${order.code}`, answer, there));
  };
  /** From the menu of a price, wherever it is shown: charts aren't there. */
  const orderAtPrice = async () => {
    // no other form is there
    if (page()) await hand.click(seen('.AppBar-PBTrade'));
    await pass(500);
    await window.openMenu('账户管理');
    const { accounts, code, qty } = wish();
    const { close } = exchange.security({ market: '1', stkcode: code })!;
    // Rounded to cents, as the price is compared exactly later: a close of 3.21 gives 3.05, 3.21
    // or 3.27.
    const price = Number((close * pick([0.95, 1, 1.02])).toFixed(2));
    const opType = pick([1, 2]);
    // The side follows `opType` and not the one from `wish`, and only the first account is ticked.
    const order = { accounts: accounts.slice(0, 1), side: opType === 1 ? '买入' : '卖出', code, qty, price };
    tell(`clicks a price: ${JSON.stringify(order)}`);
    // The path is put together at run time, so the compiler can't know the module; the cast below
    // has to be kept in step with what it exports.
    const quotes = join(import.meta.dirname, '../../../StockQuote/quick-orders/page/quick-orders.tsx');
    const { openQuickOrder } = (await import(/* @vite-ignore */ quotes)) as {
      openQuickOrder(entry: object, stock: object, price: string): void;
    };
    openQuickOrder({ form: 'QuickTrade', opType }, { market: 'sh', code, name: '' }, String(price));
    const isHurried = chance(30);
    const own = isHurried ? quick : hand;
    await pass(between(300, 2000));
    const form = orderForm(world, own);
    await form.tick(order.accounts);
    await form.fill('num', String(qty));
    // After careless presses nobody can say what should have been ordered, so nothing is counted
    // here.
    if (isHurried) return pressOn(world, quick, 6);
    const answer = await form.send(order, (asked) => tell(`agrees to ${asked.slice(0, 300)}`), { inside: POPUP });
    const there = found(order);
    tell(`${answer.said} "${answer.text}"; the firm has ${there}`);
    faults.push(...faultsOfAnswer(`${qty} of ${code}`, answer, there));
    // The quantity belongs to this wish alone, so an order with it at another price was sent from
    // this form with the wrong price.
    const others = [...exchange.instrs.values()]
      .slice(before)
      .filter((one) => one.instrqty === qty && one.instrprice !== price);
    if (others.length) faults.push(`${qty} of ${code} were ordered at ${others[0]!.instrprice} instead of ${price}`);
    if (answer.said === 'done' && seen(POPUP))
      faults.push(`the form of ${qty} of ${code} stays, though all of it went out`);
  };
  const orderInHurry = async () => {
    const order = wish();
    tell(`in a hurry for ${JSON.stringify(order)}`);
    await type(quick, order);
    // Only two presses at first, so the order may still be under way when another security is
    // chosen; the later presses then meet a form that has changed.
    await pressOn(world, quick, 2);
    // the next one, while that is on its way
    if (chance(50)) await choose(world, quick, labelled(page(), '证券代码'), pick(CODES));
    await pressOn(world, quick);
  };

  const leave = () => window.reload(world.isSudden());

  for (let step = between(5, 14); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order'], { uid: 100001, accounts: ACCOUNTS });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    const deed = pick([orderWithCare, orderWithCare, orderAtPrice, orderAtPrice, orderInHurry, orderInHurry, leave]);
    // The other deeds don't start from this page: a clicked price opens a form of its own, and
    // leaving reloads the window.
    if (deed === orderWithCare || deed === orderInHurry) await open();
    // what he wants to click may have gone
    await deed().catch(({ message }) => tell(`gave up: ${message}`));
    // Gathered after each step, even if the deed gave up halfway.
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  faults.push(...(await closeWhenCalm(world, window, ACCOUNTS)));
  return faults;
});
