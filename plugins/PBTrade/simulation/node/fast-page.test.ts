/*
 * Plays one trader at the quick order desk of the rendered page, by keys and clicks, and holds
 * what he is told against the simulated exchange. In each step `missing` works out from the page's
 * own lists how many shares he still lacks: if there are some, he fills in the form and enters it,
 * otherwise he may take orders back or reload. Ordering and taking back each leave a check in
 * `judge`, which the loop runs after a pause, when an answer has had time to come. What is wrong
 * gathers in `faults`, and a step that ends with a fault ends the run.
 */
import { PB_LBM, READING, type TradeRow, textOf } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { verdictIn } from '../../../../scripts/soak/hand.mjs';
import { carelessHand } from './careless.testing';
import { isOpen } from './day-lists.testing';
import { fill } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// `fast-trade` on the real page: a trader who wants so many shares, not one more, takes his order back by a key and has it again by
// Enter, while it is being filled. Now and then his hands slip, and then only what he has read may go out.

const calls = [
  ...[PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI],
  PB_LBM.RISK_PRECALC,
];
const [ACCOUNT, CODE] = [1001, '600000'];

simulatePages('fast page', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const { exchange } = firm.practice;
  const window = await openWindow(world, '100008');
  const isCareless = chance(40);
  // Slips come in through this hand, at the form and the cancel keys. Setting up the desk and
  // tidying up go through `window.hand`, so they are the same for both kinds of trader.
  const hand = isCareless ? carelessHand(world, window.hand) : window.hand;
  const close = Number(firm.securities.get(`1:${CODE}`)!['closeprice']);
  const wanted = between(2, 60) * 100;
  const faults: string[] = [];

  const side = () => seen('.fast-side.active');
  const field = (name: string) => side()?.querySelector<HTMLInputElement>(`input[aria-label=${name}]`);
  const said = () => readable(side()?.querySelector('.tm-form-message'));
  // A percentage of the close, rounded to two places: 10.23 * 95 is 971.85, which rounds to 972
  // and gives 9.72.
  const price = () => String(Math.round(close * pick([92, 95, 100, 101])) / 100);
  // What is filled or may still be: of 1000 ordered with 700 taken back, 300 count.
  const taken = () =>
    [...exchange.orders.values()]
      .filter(({ projectid, stkcode }) => projectid === ACCOUNT && stkcode === CODE)
      .reduce((sum, { orderqty, cancelqty }) => sum + orderqty - cancelqty, 0);
  const instrs = () =>
    [...exchange.instrs.values()].filter(({ projectid, stkcode }) => projectid === ACCOUNT && stkcode === CODE);
  /** What was wrong with what he is told of his last key. */
  let judge = () => {};
  const sit = async () => {
    await window.openMenu('快速下单');
    await pass(500);
    const account = [...document.querySelectorAll('.fast-desk [aria-label=交易账户]')].find(isSeen);
    await window.hand.click(account);
    await window.hand.type(fundAccountOf({ projectid: ACCOUNT }));
    await pass(300);
    await window.hand.press('Enter');
    await window.hand.press('F1');
    await window.hand.type(CODE);
    await pass(1000);
    tell(readable(seen('.fast-desk')));
  };
  /** What his lists show him: nothing where he can't tell. */
  const missing = async () => {
    const { tradeCacheStore: cache } = await import('../../data/page/trade-data');
    const own = [...cache.getInstr().values()].filter(
      ({ projectid, stkcode }) => Number(projectid) === ACCOUNT && textOf(stkcode) === CODE,
    );
    const orders = own.flatMap(({ kid }) => cache.ordersOf(kid));
    const isWaiting = orders.some(({ orderstatus }) => !['5', '6', '8', '9'].includes(textOf(orderstatus)));
    // An instruction without a count is as incomplete as one that says 2 orders while the cache
    // has 1. Its fills aren't all known yet, and ordering the rest now could be too much.
    const isIncomplete = ({ kid, order_counts: count }: TradeRow) =>
      !Number(count) || cache.ordersOf(kid).length < Number(count);
    const isBusy = /处理中|自动下单/.test(readable(side()));
    const isUnsure = cache.recordsState !== 'complete' || cache.untold.rows.length > 0 || isBusy;
    if (isWaiting || isUnsure || own.some(isIncomplete)) return 0;
    // With 1000 wanted and fills of 300 and 200, 500 are left. Without any instruction of his it
    // is the whole amount.
    return orders.reduce((left, { matchqty }) => left - Number(matchqty), wanted);
  };
  /** By its key, or by the button. */
  const enter = async () => {
    const isClicked = chance(30);
    await (isClicked ? hand.click(side()?.querySelector('button.main')) : hand.press('Enter'));
    tell(`${isClicked ? 'clicks' : 'Enter'}: ${said() || '-'}`);
  };
  let isInForm = false;
  const takeBack = async () => {
    const isAll = chance(15);
    tell(isAll ? 'takes back all' : 'takes it back');
    // The check reads these same row objects again later, so it relies on the exchange changing
    // its rows in place. `heard` keeps earlier messages out of the search.
    const [open, heard] = [instrs().filter(isOpen), window.told.length];
    judge = () => {
      const text = window.told.slice(heard).findLast((one) => /^撤单：(成功|被拒) \d+ 条/.test(one));
      if (!text || /未知|未发送/.test(text)) return;
      const left = open.filter(isOpen).length;
      // Part of them may stay open. It is a fault when not one has closed though no refusal was
      // told; `open.length` keeps 0 of 0 from counting.
      if (!/被拒/.test(text) && open.length && left === open.length)
        faults.push(`${left} are open, and he is told: ${text}`);
      const back = open.filter(({ instrstkstatus }) => instrstkstatus === '3').length;
      if (!/成功/.test(text) && back) faults.push(`${back} are taken back, and he is told: ${text}`);
    };
    const pressedAt = clock.passed();
    await hand.press(isAll ? 'F4' : 'F3');
    await pass(pick([0, 20, 300, 1500]));
    // a machine that has just woken leaves the key out, and says so
    if (window.told.slice(heard).some((one) => one.includes('刚才的操作未执行'))) return;
    if (!isInForm || isAll) return;
    if (chance(30)) await fill(hand, field('委托价格'), price());
    // his computer may have slept over it
    if (clock.passed() - pressedAt > 2000) return;
    const enteredAt = clock.passed();
    await enter();
    if (!chance(30)) return;
    await pass(between(10, READING - 200));
    // The second Enter goes out only while less than READING has passed since before the first
    // one, so the time that the first took counts too. An order sent twice shows in `taken`.
    if (clock.passed() - enteredAt < READING) await enter();
  };

  tell(`wants ${wanted}${isCareless ? ', and is careless' : ''}`);
  await sit();
  for (let step = between(8, 30); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order', 'match', 'asset']);
    const left = await missing();
    if (left > 0) {
      isInForm = true;
      await hand.press('F1');
      await fill(hand, field('委托数量'), String(left));
      await fill(hand, field('委托价格'), price());
      tell(`orders ${left} at ${field('委托价格')?.value}`);
      const [before, heard] = [instrs().length, window.told.length];
      judge = () => {
        const there = instrs().length - before;
        if (verdictIn(said())?.said === 'refused' && there)
          faults.push(`${there} are there, and he is told: ${said()}`);
        // whoever hears nothing takes it for done
        const isQuiet =
          !said() && !question() && window.told.length === heard && !/处理中|自动下单/.test(readable(side()));
        // A careless hand may have missed the key, so silence isn't held against the page then.
        if (!isCareless && isQuiet && !there) faults.push('nothing is there, and nobody says so');
      };
      await enter();
    } else if (chance(70)) await takeBack();
    else if (chance(20)) {
      await window.reload(world.isSudden());
      await sit();
      isInForm = false;
    }
    await pass(pick([150, 600, 3000, 12_000, 30_000]));
    judge();
    // Otherwise a step that neither orders nor takes back would run the check of the step before
    // it.
    judge = () => {};
    faults.push(...window.faults());
    if (!isCareless && taken() > wanted) faults.push(`${taken()} ordered, ${wanted} wanted`);
    // Comes after `judge`, which still has to find an open question or message on the screen.
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (faults.length) break;
  }
  for (const { ordersno, orderqty, matchqty, cancelqty, instrkid } of exchange.orders.values())
    tell(`order ${ordersno} of ${instrkid}: ${orderqty}, ${matchqty} filled, ${cancelqty} taken back`);
  await window.close();
  return faults;
});
