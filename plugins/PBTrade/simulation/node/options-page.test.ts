/*
 * Plays one user at the options page of a simulated window and returns the faults it found. Each
 * round may disturb the firm, closes what was left open and then does one thing, such as an order,
 * a deal with a holding, or a reload. Careful orders, deals and exercises go into `wishes` before
 * they are sent, and judge compares what the user was told with the instructions at the exchange.
 * After the firm has recovered the instructions are counted once more, so that a late second order
 * shows.
 */
import { PB_LBM, PriceMode, StockOptionHoldDirection } from '@ob/trade';
import { carelessHand } from './careless.testing';
import { actOn, type ListAction, takeBack } from './day-lists.testing';
import { isSeen, readable } from './layout.testing';
import { type Answer, orderForm, seen, type Typed, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Options on their page: contracts are taken from the board of quotes, ordered by the button of a side, whole or in pieces, closed and
// exercised. Nobody gets more than he wanted, each is told what became of it, and nothing reaches the firm that its user hasn't read.

const calls = [
  ...[PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC],
  ...[PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.BATCH_INSTR_CANCEL],
];
const ACCOUNTS = [1005, 1017];
const HELD = 40;
const ofHoldings = { tab: /^期权持仓$/ };
const close: ListAction = { ...ofHoldings, key: 'close-options', asks: '期权持仓平仓', told: '平仓：' };
const exercise: ListAction = { ...ofHoldings, key: 'exercise-options', asks: '行权确认', told: '行权：' };

simulatePages('options page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  const listed = [...firm.options.values()].map(({ market, stkcode }) => exchange.security({ market, stkcode }));
  // Must be picked before the next statement, whose splice(-8) shortens `listed` in place. The Set
  // there is filled first, so it still has those eight until the loop below takes them out.
  const ending = listed.filter(({ contract }) => contract!.expires === '20270104');
  /** Each wish has a contract of its own. */
  const [free, held, exercised] = [new Set(listed), listed.splice(-8), ending.slice(0, 8)];
  // Taking these contracts out of `free` keeps new orders away from them: thereOf counts by
  // account and code, and couldn't tell an opening from a closing.
  for (const contract of [...held, ...exercised]) {
    free.delete(contract);
    for (const id of ACCOUNTS)
      exchange.accounts.get(id)!.hold(contract, HELD, { direction: StockOptionHoldDirection.right });
  }
  const window = await openWindow(world);
  const calm = orderForm(world, window.hand);
  const quick = carelessHand(world, window.hand);
  const hurried = orderForm(world, quick);
  const faults: string[] = [];
  const wishes: Typed[] = [];
  // One sum for each account of the wish, in its order: with accounts 1005 and 1017 and
  // instructions of 5 and 15 for the first, it gives [20, 0]. Side and state are not looked at, so
  // a wish needs its code for itself.
  const thereOf = ({ accounts, code }: Typed) =>
    accounts.map((id) =>
      [...exchange.instrs.values()]
        .filter(({ projectid, stkcode }) => projectid === id && stkcode === code)
        .reduce((sum, { instrqty }) => sum + instrqty, 0),
    );

  const isSilent = chance(30);
  const isSplit = chance(50);
  const { Config } = await import('../../confirm-popups/page/config');
  if (isSilent) Config.pageConf.stockOptionDoOrder.settingHandler.save('stockOptionDoOrder', 'noLongerRemind', true);
  const { optionDesk } = await import('../../options/page/option-desk');
  const { split } = optionDesk();
  split.toggleChecked(PriceMode.LIMIT_PRICE, isSplit);
  split.onChangeUnit(PriceMode.LIMIT_PRICE, String(between(5, 20)));
  split.onChangeInterval(PriceMode.LIMIT_PRICE, String(pick([0, 250, 3000])));
  tell(`${isSilent ? 'wants no questions' : 'is asked'}, ${isSplit ? JSON.stringify(split.config) : 'whole'}`);

  // With 20 wanted for two accounts and [20, 12] there, 'done' is a fault, since 12 is too few,
  // while 'refused' is none, since one account did fall short. 'unknown' passes either way. The
  // length is tested because every() is true for an empty list. Too many is left to the count at
  // the end.
  const judge = (wish: Typed, { said, text }: Answer | Awaited<ReturnType<typeof actOn>>) => {
    const there = thereOf(wish);
    const name = `${wish.qty} of ${wish.code}`;
    tell(`${said} "${text}"; the firm has ${there} of ${name}`);
    if (said === 'silent') faults.push(`nobody says what became of ${name}`);
    if (said === 'done' && there.some((qty) => qty < wish.qty)) faults.push(`${name} was told as done: ${there}`);
    if (/refused|unsent|kept/.test(said) && there.length && there.every((qty) => qty === wish.qty))
      faults.push(`${name} was told as ${said}: ${there}, ${text}`);
  };
  const tabs = () => [...document.querySelectorAll('[role=radiogroup] label')].filter(isSeen);
  /** By its code, or a click on the board. */
  const wish = async (): Promise<Typed> => {
    const accounts = [...new Set([pick(ACCOUNTS), pick(ACCOUNTS)])];
    await window.hand.click(tabs().find((one) => readable(one) === 'T型报价'));
    await pass(1000);
    const codes = new Set([...free].map(({ code }) => code));
    const cells = [...document.querySelectorAll<HTMLElement>('.t-quote td.pick')].filter(
      (one) => isSeen(one) && codes.has(one.title),
    );
    const cell = cells.length && chance(60) ? pick(cells) : undefined;
    const code = cell?.title ?? pick([...codes]);
    // A code is used up as soon as it is chosen, in every market that lists it and even if the
    // order isn't sent, so later wishes can't add to its count in thereOf.
    for (const one of free) if (one.code === code) free.delete(one);
    const order = { accounts, side: pick(['买入开仓', '卖出开仓']), code, qty: between(2, 60) };
    tell(`wants ${JSON.stringify(order)}${cell ? ' from the board' : ''}`);
    await calm.tick(accounts);
    if (cell) await window.hand.click(cell);
    else await calm.fill('stock', code);
    await pass(between(600, 1500));
    if (!cell) await window.hand.press('Enter');
    return order;
  };
  const button = (side?: string) =>
    [...(calm.form()?.querySelectorAll('.side-buttons button') ?? [])].find(
      (one) => one.getAttribute('aria-label') === side,
    );

  const orderWithCare = async () => {
    const wanted = await wish();
    // Entered before the quantity is typed, so the last count covers it even when the form isn't
    // right, the order is refused or he walks off from its pieces.
    wishes.push(wanted);
    await calm.fill('num', String(wanted.qty));
    const order = calm.typed(wanted);
    if (!order) return tell(`it isn't what he wants: ${readable(calm.form())}`);
    const before = window.told.length;
    const agree = (asked: string) => tell(`agrees to ${asked.slice(0, 400)}`);
    const answer = await calm.send(order, agree, { begin: () => window.hand.click(button(order.side)) });
    // For an order in pieces 'done' comes while some may still wait, and judging it now could
    // report too few. Its end is read from the messages instead; any other answer is judged at
    // once.
    const isInPieces = answer.said === 'done' && split.activeFor(PriceMode.LIMIT_PRICE, order.qty);
    if (!isInPieces) return judge(order, answer);
    tell('it goes out in pieces');
    if (chance(30)) return;
    const { waitingPieces } = await import('../../options/page/option-desk');
    const told = () => window.told.slice(before).filter((one) => /期权拆单：(?!正在)/.test(one));
    // one of them may be of an order before
    for (let left = 200; (waitingPieces() || !told().length) && left > 0; left--) await pass(1000);
    await pass(15_000);
    // what names other contracts only doesn't speak of this order
    const isOfOthers = (part: string) => /：\d{8}/.test(part) && !part.includes(order.code);
    // One message may hold several parts. For an order of 10000002, a part with ：10000001 is
    // dropped and one that names no contract stays. In what is left 未知 outweighs 未发送 and 被拒, and
    // no text at all is 'silent'.
    const parts = told().flatMap((one) => one.split('；'));
    const text = parts.filter((part) => !isOfOthers(part)).join('；');
    const said = !text ? 'silent' : /未知/.test(text) ? 'unknown' : /未发送|被拒/.test(text) ? 'unsent' : 'done';
    judge(order, { said, text });
  };
  const orderInHurry = async () => {
    const { qty, side } = await wish();
    await hurried.fill('num', String(qty));
    // Four presses, each followed by 50 to 1500 ms, so some may meet a form that is still busy.
    // This wish isn't entered in `wishes`; what comes of it shows in window.faults() and the stale
    // check.
    for (let left = 4; left > 0; left--) {
      if (chance(50)) await quick.press('Enter');
      else await quick.click(button(side));
      await pass(between(50, 1500));
    }
  };
  const deal = async () => {
    const way = chance(50) && exercised.length ? exercise : close;
    const contract = (way === close ? held : exercised).pop();
    if (!contract) return;
    const id = pick(ACCOUNTS);
    const { fundname, projectname } = exchange.accounts.get(id)!.project;
    const order = { accounts: [id], code: contract.code, qty: HELD };
    wishes.push(order);
    tell(`${way.told} ${JSON.stringify(order)}`);
    judge(order, await actOn(world, window, way, [`${fundname}/${projectname} ${contract.code}`]));
  };
  const exerciseByForm = async () => {
    const contract = exercised.pop();
    if (!contract) return;
    const order = { accounts: [pick(ACCOUNTS)], side: '行权', code: contract.code, qty: between(2, HELD) };
    wishes.push(order);
    tell(`exercises ${JSON.stringify(order)}`);
    await calm.open('期权行权');
    await pass(500);
    await calm.type(order);
    const agree = (asked: string) => tell(`agrees to ${asked.slice(0, 400)}`);
    const typed = calm.typed(order);
    if (typed) judge(typed, await calm.send(typed, agree, { last: '行权确认' }));
  };

  for (let step = between(5, 15); step > 0; step--) {
    if (chance(40)) world.harm(calls, ['instr', 'stkhold'], { uid: 100_001, accounts: ACCOUNTS });
    const stays = await tidyUp(world, window.hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    if (!seen('.option-panes') && !seen('.t-quote')) await window.openMenu('股票期权');
    await pass(1000);
    await calm.open('期权交易');
    // The chances are tried one after another, so each is a share of what the ones before left: in
    // 100 steps about 45 careful orders, 22 deals (40% of 55), 8 exercises by form, 7 calls of
    // takeBack, 13 hurried orders and 4 reloads.
    if (chance(45)) await orderWithCare();
    else if (chance(40)) await deal();
    else if (chance(25)) await exerciseByForm();
    else if (chance(30)) faults.push(...(await takeBack(world, window)));
    else if (chance(75)) await orderInHurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    // all pieces of an order go out by one press
    faults.push(...window.faults().filter((fault) => !isSplit || !fault.startsWith('nobody has read')));
    await pass(pick([100, 1000, 15_000]));
  }
  // Gives late answers and pieces time to arrive. Counting earlier would miss a second order on
  // its way, and a list that hasn't caught up would pass for a stale one.
  await world.recover(3 * 60_000);
  faults.push(...(await window.stale(ACCOUNTS)));
  for (const one of wishes) {
    const there = thereOf(one);
    if (there.some((qty) => qty > one.qty))
      faults.push(`${one.qty} of ${one.code} were wanted, and there are ${there}`);
  }
  tell(`${exchange.instrs.size} instructions`);
  await window.close();
  return faults;
});
