import { PB_LBM } from '@ob/trade';
import { carelessHand, pressOn } from './careless.testing';
import { takeBack } from './day-lists.testing';
import { readable } from './layout.testing';
import { faultsOfAnswer, orderForm, seen, type Typed, tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// Somebody trades on the order page by its keys, some orders with care and some faster than anybody can, while answers get lost. He
// has each once, is never told what isn't so, and whatever reaches the firm he has read.

const CODES = ['600000', '600001', '600005', '600010'];
const ACCOUNTS = [1001, 1013, 1002];
const calls = [
  ...[PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC],
  ...[PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.BATCH_INSTR_CANCEL],
];

simulatePages('order page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const window = await openWindow(world);
  const calm = orderForm(world, window.hand);
  const quick = carelessHand(world, window.hand);
  const hurried = orderForm(world, quick);
  const faults: string[] = [];
  /** Each order has a quantity of its own. */
  let count = 0;
  const wish = () => {
    const accounts = [...new Set([pick(ACCOUNTS), pick(ACCOUNTS)])];
    const held = [...firm.practice.exchange.accounts.get(accounts[0]!)!.holdings.values()].filter(
      ({ sellable, stkcode }) => sellable > 1000 && /^60/.test(stkcode),
    );
    const qty = 100 * ++count;
    if (!held.length || chance(70)) return { accounts, side: '买入', code: pick(CODES), qty } as const;
    return { accounts: accounts.slice(0, 1), side: '卖出', code: pick(held).stkcode, qty } as const;
  };
  /** It waits at the exchange. */
  const patient = (order: Typed): Typed => {
    const { close } = firm.practice.exchange.security({ market: '1', stkcode: order.code })!;
    return { ...order, price: Number((close * (order.side === '卖出' ? 1.05 : 0.95)).toFixed(2)) };
  };
  const found = ({ accounts, code, qty }: Typed) =>
    accounts.map(
      (id) =>
        [...firm.practice.exchange.instrs.values()].filter(
          ({ projectid, stkcode, instrqty }) => projectid === id && stkcode === code && instrqty === qty,
        ).length,
    );

  const orderWithCare = async () => {
    const order: Typed = chance(50) ? patient(wish()) : wish();
    tell(`wants ${JSON.stringify(order)}`);
    await calm.type(order);
    const { said, text } = await calm.send(order, (asked) => tell(`agrees to ${asked.slice(0, 300)}`));
    const there = found(order);
    tell(`${said} "${text}"; the firm has ${there}`);
    faults.push(...faultsOfAnswer(`${order.qty} of ${order.code}`, { said, text }, there));
  };
  /** He wants it once, and orders again until he has it: when he is told that it didn't go out, or a new page tells him nothing. */
  const orderOnce = async () => {
    const order: Typed = chance(50) ? patient(wish()) : wish();
    const agrees = (asked: string) => !/结果未知/.test(asked);
    tell(`wants once ${JSON.stringify(order)}`);
    for (let times = between(2, 5); times > 0; times--) {
      if (readable(seen('.list-tab')).replaceAll(',', '').includes(` ${order.qty} `)) break;
      await calm.open('A股');
      await calm.type(order);
      const patience = pick([0, 1000, 150_000, 150_000]);
      const { said, text } = await calm.send(order, () => tell('agrees'), { patience, agrees });
      tell(`${said} "${text}"; the firm has ${found(order)}`);
      if (said === 'done') break;
      if (said === 'silent' || chance(20)) await window.reload(world.isSudden());
      await pass(pick([100, 1000, 15_000, 60_000]));
      await tidyUp(world, window.hand);
    }
    if (found(order).some((times) => times > 1))
      faults.push(`${order.qty} was wanted once, and is there ${found(order)}`);
  };
  const orderInHurry = async () => {
    const order = wish();
    tell(`in a hurry for ${JSON.stringify(order)}`);
    // what he wants to click may have gone
    await hurried.type(order).catch(({ message }) => tell(`gave up: ${message}`));
    await pressOn(world, quick);
  };
  const leave = () => window.reload(world.isSudden());
  const cancel = async () => void faults.push(...(await takeBack(world, window)));

  for (let step = between(5, 15); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order'], { uid: 100001, accounts: ACCOUNTS });
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (!seen('.order-form')) await window.openMenu('单券指令');
    // some of its tabs lead to other pages
    await calm.open('A股').catch(() => window.openMenu('单券指令').then(() => calm.open('A股')));
    await pick([orderWithCare, orderWithCare, orderOnce, orderOnce, cancel, orderInHurry, orderInHurry, leave])();
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  tell(`${firm.practice.exchange.instrs.size} instructions`);
  faults.push(...(await closeWhenCalm(world, window, ACCOUNTS)));
  return faults;
});
