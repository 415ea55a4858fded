import { PB_LBM } from '@ob/trade';
import { carelessHand, pressOn } from './careless.testing';
import { takeBack } from './day-lists.testing';
import { named } from './fields.testing';
import { faultsOfAnswer, orderForm, seen, type Typed, tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// Bonds are bought and sold, money is lent and borrowed by repos, and bonds go to the pledge pool and back, on the forms of the bond page. Each
// order is there once, in the unit of its form, and is never told otherwise.

const ACCOUNTS = [1001, 1013];
const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
/** `unit`: how many of the firm's one typed unit is. */
const tabs = [
  { tab: '债券买卖', sides: ['买入', '卖出'], codes: ['175302', '148302'], unit: 1, step: 10 },
  { tab: '质押回购', sides: ['逆回购', '正回购'], codes: ['204001', '131801'], unit: 0.01, step: 1000 },
  { tab: '质押出入库', sides: ['入库', '出库'], codes: ['175302', '148302'], unit: 1, step: 10 },
] as const;

simulatePages('bond page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  for (const account of ACCOUNTS)
    for (const [market, stkcode] of [
      ['1', '175302'],
      ['0', '148302'],
    ] as const)
      exchange.accounts.get(account)!.hold(exchange.security({ market, stkcode }), 1_000_000);
  const window = await openWindow(world);
  const calm = orderForm(world, window.hand);
  const quick = carelessHand(world, window.hand);
  const hurried = orderForm(world, quick);
  const faults: string[] = [];
  let count = 0;
  const wish = () => {
    const business = pick(tabs);
    const { sides, codes, step } = business;
    const side = pick(sides);
    // only what is in the pool can be taken out, and one of them may have nothing there
    const accounts = [...new Set([pick(ACCOUNTS), pick(ACCOUNTS)])].slice(0, side === '出库' ? 1 : 2);
    const qty = step * (10 + ++count) * (side === '入库' ? 10 : 1);
    return { business, order: { accounts, side, code: pick(codes), qty } };
  };
  type Wish = ReturnType<typeof wish>;
  const found = ({ business: { unit }, order: { accounts, code, qty } }: Wish) =>
    accounts.map(
      (id) =>
        [...exchange.instrs.values()].filter(
          (one) => one.projectid === id && one.stkcode === code && one.instrqty === qty * unit,
        ).length,
    );
  const open = async ({ business: { tab } }: Wish) => {
    await window.openMenu('固收指令');
    for (let left = 300; left > 0 && !seen('.order-form'); left--) await pass(500);
    await window.hand.click(named('.order-tabs *', tab));
    await pass(300);
  };
  const orderWithCare = async () => {
    const wanted = wish();
    const { order, business } = wanted;
    tell(`wants ${JSON.stringify(wanted)}`);
    await open(wanted);
    await calm.type(order);
    const typed: Typed = { ...order, qty: order.qty * business.unit };
    // what may be there already he doesn't want again
    const agrees = (asked: string) => !/结果未知|可能重复/.test(asked);
    let isAgain = false;
    for (let times = between(1, 3); times > 0; times--) {
      const { said, text } = await calm.send(typed, (asked) => tell(`agrees to ${asked.slice(0, 300)}`), { agrees });
      const there = found(wanted);
      tell(`${said} "${text}"; the firm has ${there}`);
      // what he leaves then may be there since his first press
      const answer = { said: isAgain && said === 'kept' ? 'unknown' : said, text };
      faults.push(...faultsOfAnswer(`${business.tab} ${order.qty} of ${order.code}`, answer, there));
      if (said !== 'unknown') break;
      isAgain = true;
      await pass(pick([100, 5000, 60_000]));
    }
  };
  const orderInHurry = async () => {
    const wanted = wish();
    tell(`in a hurry for ${JSON.stringify(wanted)}`);
    await open(wanted);
    await hurried.type(wanted.order).catch(({ message }) => tell(`gave up: ${message}`));
    await pressOn(world, quick);
  };
  const cancel = async () => void faults.push(...(await takeBack(world, window)));
  const leave = () => window.reload(world.isSudden());

  for (let step = between(5, 12); step > 0; step--) {
    if (chance(40)) world.harm(calls, ['instr'], { uid: 100001, accounts: ACCOUNTS });
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    await pick([orderWithCare, orderWithCare, orderWithCare, orderInHurry, cancel, leave])();
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  faults.push(...(await closeWhenCalm(world, window, ACCOUNTS)));
  return faults;
});
