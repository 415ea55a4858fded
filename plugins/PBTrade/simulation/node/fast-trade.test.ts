/*
 * Plays the same kind of trader without a rendered page, by calling the trade model inside
 * `page.do`. Each step orders what `missing` finds lacking, takes orders back and perhaps enters
 * them again, reloads, or just waits, while calls and topics are disturbed. `taken` counts at the
 * exchange what he has or may still get, and it must not exceed `wanted`, neither after a step nor
 * after the final recovery. Then the form, the numbers sent and heard, and what is left in the
 * market are checked as well.
 */
import { PB_LBM, READING, type Security, type TradeRow, textOf } from '@ob/trade';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { faultsOfTold } from './desk.testing';
import { leftInMarket, openTerminal } from './ordering-terminal.testing';
import { simulate } from './world.testing';

// A trader who wants so many shares, not one more, takes his order back and has it again by Enter, at another price or the same,
// while it is being filled. What goes out by itself after a cancel never comes on top of what he has.

const calls = [
  ...[PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI],
  PB_LBM.RISK_PRECALC,
];
const [ACCOUNT, CODE] = [1001, '600000'];

simulate('fast trade', async (world) => {
  const { firm, chance, pick, between, tell, pass, clock } = world;
  const terminal = await openTerminal(world, { account: '100001' });
  const stock = firm.securities.get(`1:${CODE}`)! as unknown as Security & ChosenSecurity;
  const close = Number(firm.securities.get(`1:${CODE}`)!['closeprice']);
  const wanted = between(2, 60) * 100;
  // The same fault found twice is reported once.
  const faults = new Set<string>();
  const { exchange } = firm.practice;

  const taken = () =>
    [...exchange.orders.values()]
      .filter(({ projectid, stkcode }) => projectid === ACCOUNT && stkcode === CODE)
      .reduce((sum, { orderqty, cancelqty }) => sum + orderqty - cancelqty, 0);
  const price = () => String(Math.round(close * pick([92, 95, 100, 101])) / 100);
  const sit = async () => {
    // Taken from the terminal anew here and in the other helpers, so that none of them goes on
    // with the page from before a reload.
    const { page } = terminal;
    page.do(() => {
      page.choose(ACCOUNT);
      page.trade.watch();
      void page.trade.choose(stock);
    });
    await pass(1000);
  };
  /** What his lists show him: nothing where he can't tell. */
  const missing = () => {
    const { cache, trade } = terminal.page;
    const own = [...cache.getInstr().values()].filter(
      ({ projectid, stkcode }) => Number(projectid) === ACCOUNT && textOf(stkcode) === CODE,
    );
    const orders = own.flatMap(({ kid }) => cache.ordersOf(kid));
    const isOpen = orders.some(({ orderstatus }) => !['5', '6', '8', '9'].includes(textOf(orderstatus)));
    const isIncomplete = ({ kid, order_counts: count }: TradeRow) =>
      !Number(count) || cache.ordersOf(kid).length < Number(count);
    const isUnsure = cache.recordsState !== 'complete' || cache.untold.rows.length > 0 || trade.now.form.isSubmitting;
    // An order that waits for a cancel to finish will go out by itself, so while
    // `reorder.isWaiting` another one for the same shares would come on top of it.
    if (isOpen || isUnsure || trade.reorder.isWaiting || own.some(isIncomplete)) return 0;
    return orders.reduce((left, { matchqty }) => left - Number(matchqty), wanted);
  };
  const enter = () => {
    const { trade } = terminal.page;
    trade.enter();
    tell(`Enter: ${trade.now.form.errorMsg || trade.now.form.news || '-'}`);
  };

  let isInForm = false;
  const takeBack = async () => {
    const { page } = terminal;
    const isAll = chance(15);
    tell(isAll ? 'takes back all' : 'takes it back');
    // The promise is left alone on purpose of the timing: with a pause of 0 or 20 ms, the Enter
    // below can come while the cancel is still under way.
    page.do(() => void page.press(isAll ? 'all' : 'one', ACCOUNT));
    const pressedAt = clock.passed();
    await pass(pick([0, 20, 300, 1500]));
    // the form of a new page is for another order, and so is what he types after all was taken back, or after a while
    if (!isInForm || isAll || clock.passed() - pressedAt > 2000) return;
    if (chance(30)) page.do(() => page.trade.now.typePrice(price()));
    page.do(enter);
    if (chance(30)) {
      const enteredAt = clock.passed();
      await pass(between(10, READING - 50));
      // Pauses stay below READING, but the clock may have moved further than asked. A later Enter
      // could count as a new order, so he leaves it.
      if (clock.passed() - enteredAt > READING) return;
      page.do(enter);
    }
  };

  tell(`wants ${wanted}`);
  await sit();
  for (let step = between(8, 30); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order', 'match', 'asset'], { uid: 100001, accounts: [ACCOUNT] });
    const { page } = terminal;
    const { trade } = page;
    const left = missing();
    if (left > 0) {
      isInForm = true;
      page.do(() => {
        // The side is prepared before anything is typed, and `now` is read again for each entry,
        // so number and price go into the form that `enter` sends.
        trade.prepare('Buy');
        trade.now.typeNum(String(left));
        trade.now.typePrice(price());
        tell(`orders ${left} at ${trade.now.form.values.price}`);
        enter();
      });
    } else if (chance(70)) await takeBack();
    else if (chance(30)) {
      await terminal.reload();
      await sit();
      isInForm = false;
    }
    await pass(pick([150, 600, 3000, 12_000, 30_000]));
    // Looked at in each step and not just at the end, because a later cancel lowers the sum: 1200
    // ordered for 1000 wanted would look right again once 200 are taken back.
    if (taken() > wanted) faults.add(`${taken()} ordered by ${clock.now()}, ${wanted} wanted`);
    if (faults.size) break;
  }
  // Gives orders that still wait for a cancel three minutes to go out or be given up, so the
  // second look at `taken` covers them too.
  await world.recover(3 * 60_000);
  if (taken() > wanted) faults.add(`${taken()} ordered, ${wanted} wanted`);
  const said = terminal.page.trade.now.form.errorMsg;
  // By now the promise of an automatic order must have been kept or withdrawn.
  if (said.startsWith('撤单完成后自动下单')) faults.add(`the form still says ${said}`);
  const instrs = [...exchange.instrs.values()].filter(
    ({ projectid, stkcode }) => projectid === ACCOUNT && stkcode === CODE,
  );
  const { sent, heard } = terminal.ordered;
  for (const fault of faultsOfTold('his order', { sent, there: instrs.length }, heard)) faults.add(fault);
  for (const fault of leftInMarket(world, terminal)) faults.add(fault);
  for (const { ordersno, orderqty, matchqty, cancelqty, instrkid } of exchange.orders.values())
    tell(`order ${ordersno} of ${instrkid}: ${orderqty}, ${matchqty} filled, ${cancelqty} taken back`);
  terminal.close();
  return [...faults];
});
