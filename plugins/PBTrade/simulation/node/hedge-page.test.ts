/*
 * Works the hedge page through a simulated hand for a random number of rounds, while calls to the
 * firm may be harmed, and then holds what the exchange has against what the window said. Each
 * round clears the page, makes sure the order panel is open and does one random thing; faults from
 * the rounds and from the final judgement go into one list. What is noted on the way, the orders
 * refused as too many and the hedges he ended himself, becomes part of the story that
 * faultsOfHedge judges, so it must be gathered from the start.
 */
import { isFtMarket, PB_LBM } from '@ob/trade';
import { hedgeBooks } from '../../hedges/node/hedge-window.testing';
import { carelessHand, pressOn } from './careless.testing';
import { actions, takeBack } from './day-lists.testing';
import { buttonIn } from './dialogs.testing';
import { fill, named } from './fields.testing';
import type { Hand } from './hand.testing';
import { faultsOfHedge } from './hedge-faults.testing';
import { isSeen, question, readable } from './layout.testing';
import { faultsOfAnswer, orderForm, seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Hedges on their real page: opened, taken back, started and ended by force, and left alone by a window that begins anew. What is said
// of them is so, and no leg stays alone without a word.

const calls = [PB_LBM.HEDGE_INSTR_ORDER, PB_LBM.BATCH_ORDER, PB_LBM.OB_STRATEGY_MODIFY, PB_LBM.BATCH_INSTR_CANCEL];
/** What a hedge orders by itself, and the shares of a basket where he wants no question: its form names them together. */
const unread = new RegExp(
  ` of ${PB_LBM.BATCH_ORDER} |read security, quantity, price of ${PB_LBM.HEDGE_INSTR_ORDER} .*"code":"6`,
);

/** A hedge of earlier days, which can be closed. */
const HELD = '期现一号';

simulatePages('hedge page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const books = hedgeBooks(world);
  const window = await openWindow(world);
  const calm = orderForm(world, window.hand);
  const quick = carelessHand(world, window.hand);
  const faults: string[] = [];
  const names: string[] = [];
  /** What he ends himself he looks after. */
  const ended: string[] = [];
  const twice = new Set<string>();
  const { order } = firm.practice.exchange;
  // Wraps the exchange's own method to note each instruction for which more was ordered than was
  // left; the outcome goes back unchanged. It needs call, since the method was taken off its
  // object above.
  firm.practice.exchange.order = (instr, ...terms) => {
    const outcome = order.call(firm.practice.exchange, instr, ...terms);
    if (/超出指令剩余/.test(outcome.errmsg)) twice.add(instr!.kid);
    return outcome;
  };
  // Instructions of one hedge share an id and fall together into one entry. Names needn't be
  // unique: several closings may all be called HELD.
  const hedges = () =>
    new Map(
      [...firm.practice.exchange.instrs.values()].flatMap(({ hedgeuuid: id, schemename: name }) =>
        // what closes one is known by its scheme
        id ? [[String(id), String(name || HELD)] as const] : [],
      ),
    );
  const timesOf = (name: string) => [...hedges().values()].filter((one) => one === name).length;

  const fillIn = async (name: string, hand: Hand) => {
    const form = () => seen('.hedge-panel .order-form');
    const field = (name: string) => form()?.querySelector<HTMLInputElement>(`[data-field=${name}] input`);
    const write = async (name: string, text: string) => {
      // Looks the field up anew each time, so a form drawn again in the meantime does no harm.
      // Disabled fields keep what they have.
      if (!field(name)?.disabled) await fill(hand, field(name), text);
    };
    const choose = async (name: string, text: string) => {
      await write(name, text);
      // Leaves the field time to offer its choices before Enter takes one.
      await pass(300);
      await hand.press('Enter');
    };
    const isClosing = name === HELD;
    const tab = () => named('.hedge-panel [role=tab]', isClosing ? '多空平仓' : '多空开仓');
    await hand.click(tab());
    await pass(300);
    // a click that wakes the machine does nothing, nor does what comes in the same breath
    if (tab()?.getAttribute('aria-selected') === 'false') {
      await pass(1000);
      await hand.click(tab());
      await pass(300);
    }
    if (isClosing) await choose('schemeid', HELD);
    else {
      await choose('stkAccount', '东岭银行1号/普通一号');
      await choose('ftAccount', '东岭银行1号/期货');
      await choose('code', '蓝筹十只');
    }
    await choose('stock', 'IF');
    const priority = pick(['先现后期', '先期后现', '同时期现']);
    const labels = [...(form()?.querySelectorAll('[data-field=priority] label') ?? [])];
    await hand.click(labels.find((one) => readable(one) === priority));
    const [stocks, lots] = [isClosing ? pick([20, 50, 100]) : between(1, 9), between(1, isClosing ? 2 : 4)];
    const waits = field('isBasis')!;
    // A click flips the box, so it is made just when the box differs from what was drawn. The next
    // line reads the state after that.
    if (waits.checked !== chance(25)) await hand.click(waits);
    if (waits.checked) await write('basis', pick(['-5000', '5000']));
    await write('stkNum', String(stocks));
    await write('num', String(lots));
    await write('stkQty', String(pick([25, 50, 100])));
    // Drawn up to lots, so that one step never asks for more futures than the whole hedge has.
    await write('ftQty', String(between(1, lots)));
    // its shares and prices come
    await pass(between(500, 3000));
    if (chance(60)) await write('price', String(pick([3700, 3900, 4400])));
    // from here Enter sends it
    if (!isClosing) await write('schemename', name);
    const terms = `${priority}${waits.checked ? `, at a basis of ${field('basis')?.value}` : ''}`;
    tell(`${isClosing ? 'closes ' : ''}${name}: ${stocks} baskets, ${lots} lots, ${terms}`);
    return { accounts: [], code: name, qty: lots };
  };
  // The name is built before push adds it, and push returns the new length, so both numbers agree:
  // with two names there, it stores and returns 期现3号.
  const newName = () => (chance(30) ? HELD : `期现${names.push(`期现${names.length + 1}号`)}号`);
  const orderWithCare = async () => {
    const name = newName();
    // Counted before and after, since HELD may have been closed earlier: from 1 to 2 means that
    // this order came to the firm once.
    const before = timesOf(name);
    const meant = await fillIn(name, window.hand);
    const { said, text } = await calm.send(meant, (asked) => tell(`agrees to ${asked.slice(0, 200)}`), {
      begin: () => window.hand.click(buttonIn(seen('.hedge-panel'), /仓下单/)),
    });
    await pass(3000);
    const times = timesOf(name) - before;
    tell(`${said} "${text}"; the firm has ${times}`);
    faults.push(...faultsOfAnswer(name, { said, text }, [times]));
  };
  const orderInHurry = async () => {
    const name = newName();
    await fillIn(name, quick);
    await pressOn(world, quick);
  };
  /** He agrees to what he is asked, and knows it then. */
  const agree = async () => {
    await pass(between(700, 2000));
    const asked = readable(question());
    tell(`is asked ${asked.slice(0, 200)}`);
    // Without a question Enter would go to the page itself and might send something there.
    if (asked) await window.hand.press('Enter');
    await pass(1000);
    return asked;
  };
  const takeLegBack = async (isShares: boolean) => {
    const place = `.hedge-records[aria-label=${isShares ? '现货' : '期货'}]`;
    const isThere = ({ market }: { market: string }) => isFtMarket(market) !== isShares;
    // Holds the row objects, not copies, so the loop below reads their status after the taking
    // back. That relies on the exchange changing its rows in place. Those that went from '1' to
    // '3' in between are noted as ended by him.
    const goesOn = new Set([...firm.practice.exchange.instrs.values()].filter(({ instrstkstatus: is }) => is === '1'));
    faults.push(...(await takeBack(world, window, { ...actions.cancel, place }, isThere)));
    // 剩余 is one of the words by which faultsOfHedge takes a hedge as told of, so what he took back
    // himself isn't held against the page.
    for (const { instrstkstatus, schemename } of goesOn) if (instrstkstatus === '3') ended.push(`剩余 ${schemename}`);
  };
  const force = async () => {
    const tabs = () => [...document.querySelectorAll('.hedge-side [role=tab], .hedge-side [role=radiogroup] label')];
    await window.hand.click(tabs().find((one) => readable(one) === '对冲监控'));
    await pass(300);
    const rows = [...document.querySelectorAll('.hedge-side .GridRow')].filter(isSeen);
    if (!rows.length) return;
    const row = pick(rows);
    await window.hand.click(row.querySelector('.check_box'));
    const button = [...document.querySelectorAll('.hedge-side button')].find((one) => /终止/.test(readable(one)));
    if (!button || button.matches(':disabled')) return;
    await window.hand.click(button);
    // The question is kept because it may name the hedge: texts are matched to hedges by name at
    // the end. An empty one matches none.
    ended.push(`剩余 ${await agree()}`);
  };

  for (let step = between(5, 14); step > 0; step--) {
    if (chance(40)) world.harm(calls, ['instr', 'order', 'match']);
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    while (!seen('.hedge-panel .order-form')) {
      await window.openMenu('期现对冲');
      await pass(1000);
    }
    // Of 100 draws, 40 order with care, 15 in a hurry, 15 take a leg back, 12 end by force, 8
    // reload, and the last 10 just let time pass. Until a hedge with a name of its own was tried,
    // it is always an order with care.
    const what = between(0, 99);
    if (what < 40 || !names.length) await orderWithCare();
    else if (what < 55) await orderInHurry().catch(({ message }) => tell(`gave up: ${message}`));
    else if (what < 70) await takeLegBack(chance(50));
    else if (what < 82) await force();
    else if (what < 90) await window.reload(world.isSudden());
    faults.push(...window.faults().filter((fault) => !unread.test(fault)));
    await pass(pick([100, 3000, 15_000, 40_000]));
  }
  // Comes before the judgement, so that a hedge still held up by a harmed call has time to go on
  // or to be told of.
  await world.recover(5 * 60_000);
  const { hedgeService } = await import('../../hedges/page/hedge-service');
  for (const [id, name] of hedges()) {
    const rows = books.booked(id);
    // Closings named HELD share their texts, so a word about one excuses the others too. Nothing
    // is ordered by hand in this run, and refusals were already checked against the firm in
    // orderWithCare, hence the two fixed values.
    const story = {
      ...{ name, rows, orders: books.ordersOf(id), status: books.statusOf(id) },
      texts: [...window.told, ...ended].filter((text) => text.includes(name)).join('\n'),
      isLookedAfter: hedgeService['running'].has(id),
      ...{ isRefused: false, isByHand: false, isTwice: rows.some(({ kid }) => twice.has(kid)) },
    };
    faults.push(...faultsOfHedge(story, tell));
  }
  // Closed last, since the stories above ask the running service whether it still looks after a
  // hedge.
  await window.close();
  return faults;
});
