/*
 * Plays a user who locks and unlocks shares and opens and closes covered calls in a window, while
 * some of its calls are harmed. After holdings are set up at the practice exchange, a loop draws
 * one action a step. Careful actions count the instructions that reached the exchange and hand
 * that count, with what the page said, to `judge`, which adds to the shared `faults`; hurried
 * orders skip this. After a recovery, stale records are added and `faults` is the result.
 */
import { bsFlagConst, PB_LBM, StockOptionHoldDirection } from '@ob/trade';
import { carelessHand, pressOn } from './careless.testing';
import { actOn, type ListAction, takeBack } from './day-lists.testing';
import { labelled } from './dialogs.testing';
import { fill } from './fields.testing';
import { isSeen, readable } from './layout.testing';
import { faultsOfAnswer, orderForm, seen, type Typed, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Calls that are written against shares: these are locked for them and set free again by the list of what lies below options, the
// calls are opened and closed by the form or by their list, also while a colleague needs the same shares. Each is there once, is told
// as it is, and has been read.

const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC, PB_LBM.BATCH_INSTR_CANCEL];
const { GGQQBK, GGQQBP, ZQSD, ZQJS } = bsFlagConst;
/** Of two clients: their accounts for options, and those for shares. */
const OPTIONS = [1005, 1017];
/**
 * Pairs go by index: 1005 writes calls against the shares of 1001, and 1017 against those of 1013.
 * `colleague` and the set-up loop need both lists in the same order.
 */
const SHARES = [1001, 1013];
const FUND = { market: '1', stkcode: '510010' };
const UNIT = 10_000;
const WRITTEN = 30;
const tab = /^标的持仓$/;
const lock: ListAction = { tab, key: 'lock-shares', asks: '锁仓确认', told: '锁仓：' };
const unlock: ListAction = { tab, key: 'unlock-shares', asks: '解锁确认', told: '解锁：' };
const close: ListAction = { tab: /^期权持仓$/, key: 'close-options', asks: '期权持仓平仓', told: '平仓：' };

simulatePages('covered page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const fund = exchange.security(FUND);
  const listed = [...firm.options.values()].map(({ market, stkcode }) => exchange.security({ market, stkcode }));
  const written = listed.filter(({ market, contract }) => market === '1' && contract!.isCall);
  /** Somebody else has a use for the same shares. */
  const colleague = (at: number, bsflag: string, qty: number) => {
    // One index gives both accounts: at 0 the order is for 1005, with 1001 as its
    // `targetprojectid`. It goes straight to the exchange, past the page.
    const [projectid, more] = [OPTIONS[at]!, { targetprojectid: SHARES[at] }];
    const order = { ...FUND, projectid, bsflag, qty, pricemode: '', price: 0, amount: 0, more };
    exchange.place([order], { uid: 100_010, name: '' });
  };
  // Each account for shares starts with 4,000,000, and an order to lock 1,000,000 of them is
  // placed, so that there is something to lock and something to unlock.
  for (const [at, id] of SHARES.entries()) {
    exchange.accounts.get(id)!.hold(fund, 400 * UNIT);
    colleague(at, ZQSD, 100 * UNIT);
    const direction = StockOptionHoldDirection.cover;
    for (const contract of written.slice(0, 2))
      exchange.accounts.get(OPTIONS[at]!)!.hold(contract, WRITTEN, { direction });
  }
  const window = await openWindow(world);
  const calm = orderForm(world, window.hand);
  const quick = carelessHand(world, window.hand);
  const faults: string[] = [];
  /** Each has a quantity of its own. */
  let count = 0;
  // Drawn once and saved before the first order, so a whole run goes either with the form's
  // questions or without them.
  const isSilent = chance(40);
  tell(isSilent ? 'wants no questions' : 'is asked');
  const { Config } = await import('../../confirm-popups/page/config');
  const { settingHandler } = Config.pageConf.stockOptionDoOrder;
  settingHandler.save('stockOptionDoOrder', 'noLongerRemind', isSilent);

  // A `Map` keeps the order of insertion, so skipping the first `before` entries leaves what came
  // later: with 4 before and 6 now, the last two are looked at. The size has to be taken before
  // the action starts.
  const since = (before: number, isMeant: (one: { bsflag: string; instrqty: number }) => boolean) =>
    [...exchange.instrs.values()].slice(before).filter(isMeant).length;
  const judge = (name: string, answer: { said: string; text: string }, there: readonly number[]) => {
    tell(`${answer.said} "${answer.text}"; the firm has ${there} of ${name}`);
    faults.push(...faultsOfAnswer(name, answer, there));
  };
  const rowOf = (id: number) => {
    const { fundname, projectname } = exchange.accounts.get(id)!.project;
    return `${fundname}/${projectname}`;
  };
  const openHeld = async () => {
    await window.hand.click(
      [...document.querySelectorAll('[role=radiogroup] label')].find(
        (one) => isSeen(one) && readable(one) === '期权持仓',
      ),
    );
    await pass(500);
  };
  const lockSome = async () => {
    const way = pick([lock, unlock]);
    const id = pick(SHARES);
    const qty = UNIT * between(1, 60);
    tell(`${way.told} ${qty} of ${id}`);
    await openHeld();
    const before = exchange.instrs.size;
    // Passed on in part of the rounds only; in the others the dialog's own quantity stays. So the
    // count below goes by flag and not by `qty`.
    const change = (asked: HTMLElement) => fill(window.hand, labelled(asked, '数量'), String(qty));
    const answer = await actOn(world, window, { ...way, ...(chance(80) && { change }) }, [
      `${rowOf(id)} ${FUND.stkcode}`,
    ]);
    const flag = way === lock ? ZQSD : ZQJS;
    judge(`${way.told}${id}`, answer, [since(before, ({ bsflag }) => bsflag === flag)]);
  };
  // `count` grows with each wish, so no two wishes share a quantity and `orderWithCare` can find
  // its instructions by it. If the same account is picked twice, the `Set` leaves one.
  const wish = (): Typed => ({
    ...{ accounts: [...new Set([pick(OPTIONS), pick(OPTIONS)])], side: pick(['备兑开仓', '备兑开仓', '备兑平仓']) },
    ...{ code: pick(written).code, qty: ++count },
  });
  const button = (side?: string) =>
    [...(calm.form()?.querySelectorAll('.side-buttons button') ?? [])].find(
      (one) => one.getAttribute('aria-label') === side,
    );
  const fillIn = async (order: Typed, form = calm) => {
    const cover = form.form()?.querySelector<HTMLInputElement>('[data-field=isCover] input');
    // A click on a ticked box would clear it, so it is pressed only while it isn't ticked.
    if (!cover?.checked) await window.hand.click(cover);
    await form.type(order);
    await pass(between(600, 1500));
  };
  const orderWithCare = async () => {
    const wanted = wish();
    tell(`wants ${JSON.stringify(wanted)}`);
    await fillIn(wanted);
    const order = calm.typed(wanted);
    if (!order) return tell(`it isn't what he wants: ${readable(calm.form())}`);
    let chosen = order.accounts.length;
    const agree = (asked: string) => {
      tell(`agrees to ${asked.slice(0, 400)}`);
      // what an account can't have is left out there
      chosen = Number(/已选 (\d+)/.exec(asked)?.[1] ?? chosen);
    };
    const answer = await calm.send(order, agree, { begin: () => window.hand.click(button(order.side)) });
    const flag = order.side === '备兑开仓' ? GGQQBK : GGQQBP;
    const instrs = [...exchange.instrs.values()].filter((one) => one.instrqty === order.qty && one.bsflag === flag);
    const there = order.accounts.map((id) => instrs.filter(({ projectid }) => projectid === id).length);
    const served = there.filter(Boolean);
    // Accounts without an instruction are dropped if as many were served as the question said were
    // chosen. With counts [1, 0] and one chosen, [1] is judged; with two chosen, [1, 0] is, so the
    // account that was missed shows.
    judge(`${order.side} ${order.qty} of ${order.code}`, answer, served.length === chosen ? served : there);
  };
  const closeHeld = async () => {
    const id = pick(OPTIONS);
    // The set-up gave a covered holding in just these first two calls, so there is something to
    // close.
    const { code } = pick(written.slice(0, 2));
    tell(`closes ${code} of ${id}`);
    await openHeld();
    const before = exchange.instrs.size;
    const answer = await actOn(world, window, close, [`${rowOf(id)} ${code}`]);
    judge(`${close.told}${code}`, answer, [since(before, ({ bsflag }) => bsflag === GGQQBP)]);
  };
  const hurry = async () => {
    const order = wish();
    tell(`in a hurry for ${JSON.stringify(order)}`);
    await fillIn(order, orderForm(world, quick));
    await quick.click(button(order.side));
    await pressOn(world, quick);
  };

  for (let step = between(5, 15); step > 0; step--) {
    if (chance(40)) world.harm(calls, ['instr', 'stkhold'], { uid: 100_001, accounts: [...OPTIONS, ...SHARES] });
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (!seen('.option-panes')) await window.openMenu('股票期权');
    await pass(1000);
    await calm.open('期权交易');
    if (chance(20)) colleague(pick([0, 1]), pick([ZQSD, ZQJS]), UNIT * between(1, 60));
    // Each chance applies to what the earlier ones left: 40 in 100 for a lock, then half of the
    // other 60, so 30, for a careful order. Moving a branch changes how often the others are
    // played.
    if (chance(40)) await lockSome();
    else if (chance(50)) await orderWithCare();
    else if (chance(30)) await closeHeld();
    else if (chance(25)) faults.push(...(await takeBack(world, window)));
    else if (chance(75)) await hurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  await world.recover(3 * 60_000);
  faults.push(...(await window.stale([...OPTIONS, ...SHARES])));
  tell(`${exchange.instrs.size} instructions`);
  await window.close();
  return faults;
});
