/*
 * Plays a user who trades by clicking prices in the order book, and gathers as faults whatever
 * differs from his settings. Each run draws either shares or futures and one set of click
 * settings, then repeats careful orders, hurried ones and reloads while calls to the firm may be
 * harmed. Careful orders are judged at once against the firm's instructions; hurried ones only by
 * the checks on the window and the comparison at the end.
 */
import { bsFlagConst, futures_price_click, PB_LBM } from '@ob/trade';
import { carelessHand } from './careless.testing';
import { isSeen, question, readable } from './layout.testing';
import { faultsOfAnswer, orderForm, seen, type Typed, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Orders by clicks on the prices of a book, as each user has set what one click does, and what two do. The price that he has clicked
// goes out, once, on the side that he has chosen, and nothing does where he only wanted the price.

const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
/**
 * The first two say what a click does to the form, price alone or price and side; the other two
 * whether it orders as well.
 */
const { GETPRICE, GETPRICE_CHANGE, DO_ORDER, DONT_ORDER } = futures_price_click;
const { ZQMR, ZQMC, MRKC, MCKC } = bsFlagConst;
const shares = { menu: '单券指令', accounts: [1001, 1013], codes: ['600000', '600001', '600005'], unit: 100 };
const futures = { menu: '期货指令', accounts: [1004, 1016], codes: ['IF2703', 'T2705', 'rb2702'], unit: 1 };
/**
 * The flag that an instruction must carry in the firm for the side chosen on the form.
 */
const flags: Readonly<Record<string, string>> = { 买入: ZQMR, 卖出: ZQMC, 买入开仓: MRKC, 卖出开仓: MCKC };

simulatePages('book page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  // Plenty to sell: a run has at most 15 orders, none above 2500 shares, so sales don't fail for
  // want of a holding.
  for (const id of shares.accounts)
    for (const stkcode of shares.codes)
      exchange.accounts.get(id)!.hold(exchange.security({ market: '1', stkcode }), 1_000_000);
  const window = await openWindow(world);
  const calm = orderForm(world, window.hand);
  const quick = carelessHand(world, window.hand);
  const faults: string[] = [];
  const place = pick([shares, futures]);
  /** Those that trade against the offers, and against the bids. */
  const sides = place === shares ? ['买入', '卖出'] : ['买入开仓', '卖出开仓'];

  const isSilent = chance(40);
  // One click and two are drawn apart, so a single click may order where a double one only takes
  // the price.
  const links = {
    ...{ PriSingleClick1: pick([GETPRICE, GETPRICE_CHANGE]), PriSingleClick2: pick([DO_ORDER, DONT_ORDER]) },
    ...{ PriDblClick1: pick([GETPRICE, GETPRICE_CHANGE]), PriDblClick2: pick([DO_ORDER, DONT_ORDER]) },
  };
  tell(`${place.menu}, ${isSilent ? 'wants no questions' : 'is asked'}, ${JSON.stringify(links)}`);
  const settle = async () => {
    const { stockLinks } = await import('@ob/renderer');
    const { futuresLinks } = await import('../../futures/page/futures-book');
    (place === shares ? stockLinks : futuresLinks).save(links);
    // Both popups get the same setting, whichever of the two places was drawn.
    const { stockDoOrder, FuturesDoOrder } = (await import('../../confirm-popups/page/config')).Config.pageConf;
    for (const { settingHandler, popupKey } of [stockDoOrder, FuturesDoOrder])
      settingHandler.save(popupKey, 'noLongerRemind', isSilent);
  };
  await settle();

  /** Each order has a quantity of its own. */
  let count = 10;
  // The count goes up before use, so the first order of shares is 1100 and the next 1200. No two
  // wishes share a quantity, and that is how an order is found again. Drawing the same account
  // twice leaves one.
  const wish = () => ({
    accounts: [...new Set([pick(place.accounts), pick(place.accounts)])],
    ...{ side: pick(sides), code: pick(place.codes), qty: place.unit * ++count },
  });
  // Side and price are left out on purpose of the match: an order gone out wrongly must still be
  // found, to be faulted below.
  const instrsOf = ({ accounts, code, qty }: Typed) =>
    accounts.map((id) =>
      [...exchange.instrs.values()].filter(
        ({ projectid, stkcode, instrqty }) => projectid === id && stkcode === code && instrqty === qty,
      ),
    );
  const levels = () =>
    [...document.querySelectorAll<HTMLButtonElement>('.order-book .level')].filter(
      (one) => isSeen(one) && !one.disabled,
    );
  // The commas go first, since Number makes NaN of "3,856.2".
  const priceOf = (level: HTMLElement | undefined) => Number(level?.dataset['price']?.replaceAll(',', ''));

  const orderWithCare = async () => {
    const wanted = wish();
    tell(`wants ${JSON.stringify(wanted)}`);
    await calm.type(wanted);
    await pass(between(600, 3000));
    const level = pick(levels());
    // No level to click, or a form that no longer holds what was typed, ends the step without a
    // fault.
    if (!level || !calm.typed(wanted)) return tell(`it isn't what he wants: ${readable(calm.form())}`);
    const isDouble = chance(35);
    const [follows, orders] = isDouble
      ? [links.PriDblClick1, links.PriDblClick2]
      : [links.PriSingleClick1, links.PriSingleClick2];
    const isBid = level.dataset['bsflag'] === 'buy';
    // A click on a bid sells, as `sides` has the sale second; one on an offer buys. When only the
    // price follows, the side typed stays.
    const side = follows === GETPRICE_CHANGE ? sides[Number(isBid)]! : wanted.side;
    const price = priceOf(level);
    // so long it takes until his hand does what he has decided
    await pass(150);
    // The book moves while he clicks, so with a double click each price that the level showed
    // before, between and after counts as clicked.
    const shown = new Set([price]);
    const click = async () => {
      await window.hand.click(level);
      if (isDouble) {
        // it may have moved before the second one
        shown.add(priceOf(level));
        await window.hand.click(level);
        shown.add(priceOf(level));
      }
      await pass(400);
    };
    tell(`clicks ${isDouble ? 'twice ' : ''}on ${price} for ${side}: ${orders === DO_ORDER ? 'orders' : 'no order'}`);
    const order = { ...wanted, side };
    const name = `${side} ${order.qty} of ${order.code} at ${price}`;
    // Here the price has to reach the form, while no question may open and no instruction may
    // reach the firm.
    if (orders !== DO_ORDER) {
      await click();
      await pass(1500);
      const has = Number(calm.field('price')?.value.replaceAll(',', ''));
      if (question() || instrsOf(order).flat().length) faults.push(`${name} was to be no order`);
      if (!shown.has(has)) faults.push(`${name} was clicked, and the form has ${has}`);
      return;
    }
    // Only what the window tells from here on belongs to this click; older messages could be taken
    // for its answer.
    const before = window.told.length;
    const sent = await calm.send(order, (asked) => tell(`agrees to ${asked.slice(0, 400)}`), { begin: click });
    // The window says that the action wasn't carried out, so the answer counts as kept and the
    // firm should have nothing.
    const isLeft = window.told.slice(before).some((one) => one.includes('刚才的操作未执行'));
    const answer = isLeft ? { said: 'kept', text: sent.text } : sent;
    const there = instrsOf(order);
    const counts = there.map(({ length }) => length);
    tell(`${answer.said} "${answer.text}"; the firm has ${counts} of ${name}`);
    faults.push(...faultsOfAnswer(name, answer, counts));
    // Counts alone don't show a wrong side or price, so each instruction found is looked at too.
    for (const { instrprice, bsflag } of there.flat())
      if (!shown.has(instrprice) || bsflag !== flags[side])
        faults.push(`${name} went out as ${bsflag} at ${instrprice}`);
  };
  // Nothing is judged here. A failure, such as a level that is gone, ends only this step, as the
  // caller catches it.
  const orderInHurry = async () => {
    const order = wish();
    tell(`in a hurry for ${JSON.stringify(order)}`);
    await orderForm(world, quick).type(order);
    for (let left = between(1, 5); left > 0; left--) {
      await quick.click(pick(levels()));
      await pass(between(50, 1500));
    }
  };

  // Of a hundred steps about 60 are careful, 34 hurried and 6 reloads.
  for (let step = between(5, 15); step > 0; step--) {
    if (chance(40)) world.harm(calls, ['instr'], { uid: 100_001, accounts: place.accounts });
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (!seen('.order-form') || chance(20)) await window.openMenu(place.menu);
    await pass(500);
    if (place === shares) await calm.open('A股');
    if (chance(60)) await orderWithCare();
    else if (chance(85)) await orderInHurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    // who wants no question reads the price in the book
    faults.push(...window.faults().filter((fault) => !isSilent || !fault.startsWith('nobody has read price of')));
    await pass(pick([100, 1000, 15_000]));
  }
  // The firm has to recover before the lists are compared with it, and the window must still be
  // open for that.
  await world.recover(3 * 60_000);
  faults.push(...(await window.stale(place.accounts)));
  tell(`${exchange.instrs.size} instructions`);
  await window.close();
  return faults;
});
