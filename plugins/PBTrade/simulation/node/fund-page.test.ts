/*
 * Plays a user of the two fund menus through a run of random steps, and returns the faults found
 * as texts. The world supplies chance, time and a simulated firm; the test acts through the
 * window's hand, then compares what the page answered with the instructions recorded at the
 * exchange. A wish fixes side, code, quantity and accounts beforehand, so typing, sending and
 * counting refer to one order. Careful orders use the calm forms and hurried ones those of a
 * careless hand, while both draw their quantities from one count.
 */
import { marketType, PB_LBM } from '@ob/trade';
import { cardOf } from '../../../../practice/common/base-info/accounts';
import { constituentsOf } from '../../../../practice/common/funds';
import { carelessHand, pressOn } from './careless.testing';
import { takeBack } from './day-lists.testing';
import { readable } from './layout.testing';
import { faultsOfAnswer, orderForm, seen, type Typed, tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// Listed funds on their two pages, for accounts and for shareholder cards: bought and sold on the exchange, and asked of their issuers, an
// ETF for its basket and a LOF for money. Each order is there once for each account or card, and is told as it is.

const calls = [
  ...[PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC],
  ...[PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.BATCH_INSTR_CANCEL],
];
const { sh, sz } = marketType;
const [ETFS, LOFS] = [
  ['510217', '510218'],
  ['160105', '160106'],
];
const ACCOUNTS = [1001, 1002, 1012];
/** The last two have two at each exchange. */
const CARDS = [
  { projectid: 1001, card: 0 },
  ...[1012, 1024].flatMap((projectid) => [0, 1].map((card) => ({ projectid, card }))),
];
/**
 * Takes a place in CARDS, not an account: with at 2 it is the second card of 1012 in the given
 * market.
 */
const cardIn = (market: string, at: number) => cardOf(CARDS[at]!.projectid, market, CARDS[at]!.card);
const marketOf = (code: string) => (code.startsWith('5') ? sh : sz);

interface Page {
  readonly menu: string;
  readonly tab: string;
  readonly sides: readonly string[];
  readonly codes: readonly string[];
  /** Quantities and amounts are multiples of it. */
  readonly unit: number;
}
const EXCHANGE = { tab: '买卖', sides: ['买入', '买入', '卖出'], codes: [...ETFS, ...LOFS], unit: 100 };
const LOF = { tab: '申赎', sides: ['申购', '赎回'], codes: LOFS, unit: 1000 };
const CARD_MENU = '多股东卡基金';
const pages: readonly Page[] = [
  { menu: '基金指令', ...EXCHANGE },
  { menu: '基金指令', ...LOF },
  { menu: '基金指令', tab: '申赎', sides: ['申购', '赎回'], codes: ETFS, unit: 100_000 },
  { menu: CARD_MENU, ...EXCHANGE },
  { menu: CARD_MENU, ...LOF },
];

simulatePages('fund page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange, securities } = firm.practice;
  // Account 1024 has cards but isn't in ACCOUNTS, so it is added here. With at most 15 steps and
  // one wish in each, no order exceeds 15 × 100,000 = 1,500,000, which stays below what is held.
  for (const id of [...ACCOUNTS, 1024]) {
    const account = exchange.accounts.get(id)!;
    for (const stkcode of [...ETFS, ...LOFS]) {
      const fund = exchange.security({ market: marketOf(stkcode), stkcode })!;
      account.hold(fund, 10_000_000);
      if (ETFS.includes(stkcode))
        for (const { security } of constituentsOf(securities, fund)) account.hold(security, 10_000_000);
    }
  }
  const window = await openWindow(world);
  const faults: string[] = [];
  const quick = carelessHand(world, window.hand);
  const formsOf = (hand: typeof quick) => {
    // The same place in CARDS means another card at the other exchange, so each market needs a
    // form that resolves it by its own.
    const ofCards = (market: string) => orderForm(world, hand, (at) => cardIn(market, at));
    return { accounts: orderForm(world, hand), [sh]: ofCards(sh), [sz]: ofCards(sz) };
  };
  const [calm, hurried] = [formsOf(window.hand), formsOf(quick)];
  const formOf = (forms: typeof calm, { menu }: Page, { code }: Typed) =>
    forms[menu === CARD_MENU ? marketOf(code) : 'accounts']!;
  /** Each order has a quantity or an amount of its own. */
  let count = 0;
  const wish = ({ menu, sides, codes, unit }: Page): Typed => {
    const side = pick(sides);
    // what is held is on the main ones
    const cards = [...CARDS.keys()].filter((at) => !CARDS[at]!.card || /买入|申购/.test(side));
    const all = menu === CARD_MENU ? cards : ACCOUNTS;
    // Two draws of the same account fall together, which makes an order for one.
    const accounts = [...new Set([pick(all), pick(all)])].sort();
    return { accounts, side, code: pick(codes), qty: unit * ++count };
  };
  // Counts the firm's matching instructions, one number for each account in the given order: [1,
  // 0] means that the second one has nothing. The quantity may match instrqty or instramt, since a
  // LOF is asked of its issuer for money.
  const there = ({ menu }: Page, { accounts, code, qty }: Typed) =>
    accounts.map((id) => {
      const { projectid, secuid } =
        menu === CARD_MENU
          ? { ...CARDS[id]!, secuid: cardIn(marketOf(code), id) }
          : { projectid: id, secuid: undefined };
      return [...exchange.instrs.values()].filter(
        (one) =>
          one.projectid === projectid &&
          one.stkcode === code &&
          [one.instrqty, Number(one['instramt'])].includes(qty) &&
          (!secuid || one['secuid'] === secuid),
      ).length;
    });

  const open = async ({ menu, tab }: Page) => {
    await window.openMenu(menu);
    await calm.accounts.open(tab);
    await pass(500);
  };
  const orderWithCare = async (page: Page) => {
    const order = wish(page);
    const form = formOf(calm, page, order);
    tell(`wants ${JSON.stringify(order)}`);
    await form.type(order);
    const { said, text } = await form.send(order, (asked) => tell(`agrees to ${asked.slice(0, 300)}`));
    const found = there(page, order);
    tell(`${said} "${text}"; the firm has ${found}`);
    faults.push(...faultsOfAnswer(`${order.qty} of ${order.code}`, { said, text }, found));
  };
  /** Of what was bought for an amount his list has the shares. */
  const listed = ({ code, side }: Typed) =>
    [...(seen('.list-tab')?.querySelectorAll('.GridRow') ?? [])].filter((row) =>
      [code, side!].every((text) => readable(row).includes(text)),
    ).length;
  /** He wants it once, and orders again until he is told that he has it, or reads it in his list. */
  const orderOnce = async (page: Page) => {
    const order = wish(page);
    const form = formOf(calm, page, order);
    tell(`wants once ${JSON.stringify(order)}`);
    // Rows are compared by code and side, not by quantity, so an earlier order may look the same.
    // Only a rise over this count means that the new one has come.
    const before = listed(order);
    for (let times = between(2, 5); times > 0; times--) {
      if (listed(order) > before) break;
      await form.type(order);
      const patience = pick([0, 1000, 150_000, 150_000]);
      // He turns down a question that speaks of an unknown result, since agreeing could send the
      // order a second time.
      const agrees = (asked: string) => !/结果未知/.test(asked);
      const { said, text } = await form.send(order, () => tell('agrees'), { patience, agrees });
      tell(`${said} "${text}"; the firm has ${there(page, order)}`);
      if (said === 'done') break;
      if (said === 'silent' || chance(20)) await window.reload(world.isSudden());
      await pass(pick([100, 1000, 15_000, 60_000]));
      await tidyUp(world, window.hand);
      await open(page);
    }
    const found = there(page, order);
    // None at all is accepted here, as he may have given up; [1, 2] is a fault because of the
    // second account.
    if (found.some((times) => times > 1)) faults.push(`${order.qty} was wanted once, and is there ${found}`);
  };
  // The outcome isn't judged here: faults of a hurried order show in window.faults or at the
  // closing.
  const orderInHurry = async (page: Page) => {
    const order = wish(page);
    tell(`in a hurry for ${JSON.stringify(order)}`);
    await formOf(hurried, page, order).type(order);
    await pressOn(world, quick);
  };

  for (let step = between(5, 15); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order'], { uid: 100001, accounts: ACCOUNTS });
    // Whatever is still open from the last step is put away before a menu is used; a remainder is
    // itself a fault.
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    const page = pick(pages);
    tell(`${page.menu} ${page.tab}`);
    await open(page);
    // The chances are tried in turn, so each applies to what the earlier ones left: orderOnce gets
    // 45% of the remaining 65%, about 29% of the steps.
    if (chance(35)) await orderWithCare(page);
    else if (chance(45)) await orderOnce(page);
    // what he wants to click may have gone
    else if (chance(60)) await orderInHurry(page).catch(({ message }) => tell(`gave up: ${message}`));
    else if (chance(50)) faults.push(...(await takeBack(world, window)));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  tell(`${exchange.instrs.size} instructions`);
  faults.push(...(await closeWhenCalm(world, window, ACCOUNTS)));
  return faults;
});
