/*
 * Pledges bonds and takes them back by clicks and typing in a simulated window, and compares the
 * page's answers with the instructions at the exchange. A wish has a quantity that no other wish
 * has, and by this and its direction it is found again. `orderOnce` goes through the form or a
 * list, repeats that until the page lists the wish or says it is done, and counts before and
 * after; `orderInHurry` clicks carelessly and leaves the checks to the loop. Around them the loop
 * disturbs calls, reloads and tidies up, and closeWhenCalm adds the last faults.
 */
import { bsFlagConst, PB_LBM, standardBonds, type TradeRow, textOf as textIn } from '@ob/trade';
import { carelessHand, pressOn } from './careless.testing';
import { buttonIn, readQuestion, tickRows } from './dialogs.testing';
import { fill, named } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { type Answer, faultsOfAnswer, orderForm, seen, type Typed, tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// Bonds are pledged and taken back, in the form of their page and in its lists. Who wants that once has it once, and is never told what
// isn't so.

const calls = [PB_LBM.INSTR_ORDER_MULTI, PB_LBM.INSTR_ORDER_MULTI, PB_LBM.RISK_PRECALC];
/**
 * Milliseconds on the simulated clock. A round in `inList` takes off 100, so there are at most
 * 1500 rounds; longer waits within a round aren't taken off.
 */
const PATIENCE = 150_000;
/** The first ones in the lists. */
const ACCOUNTS = [1024, 1021, 1014];
const bonds = [
  ['1', '175302'],
  ['0', '148302'],
] as const;
/**
 * The keys are also the words on the page: the button in a list is found as 批量 followed by the
 * side. They must stay as the page writes them.
 */
const flags = { 入库: bsFlagConst.ZQRZ, 出库: bsFlagConst.ZQCZ };
/**
 * What is to be pledged is ticked among the holdings, what is to be taken back among the pledged
 * bonds.
 */
const lists = { 入库: '持仓', 出库: '质押库' };
/**
 * The first match wins, so the order matters: a text that tells of both a success and an unknown
 * result counts as unknown.
 */
const verdicts = [
  [/结果未知/, 'unknown'],
  [/未发送/, 'unsent'],
  [/被拒/, 'refused'],
  [/成功/, 'done'],
] as const;

interface Wish extends Typed {
  readonly side: keyof typeof flags;
}

simulatePages('pledges page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange } = firm.practice;
  // Done before the window opens, so that the page finds the bonds in its first answers.
  for (const id of ACCOUNTS)
    for (const [market, stkcode] of bonds)
      exchange.accounts.get(id)!.hold(exchange.security({ market, stkcode }), 50_000);
  const window = await openWindow(world);
  const { hand, told } = window;
  const calm = orderForm(world, hand);
  const quick = carelessHand(world, hand);
  const hurried = orderForm(world, quick);
  const faults: string[] = [];
  let count = 0;
  const wish = (): Wish => {
    const account = pick(ACCOUNTS);
    // Standard bonds can't be picked, nor holdings with 500 or less pledged. Twelve wishes reach a
    // quantity of 220 at most, so a single one fits into what is left.
    const pledged = [...exchange.accounts.get(account)!.holdings.values()].filter(
      ({ impawn_qty, stkcode }) => Number(impawn_qty) > 500 && !standardBonds.has(stkcode),
    );
    // each has a quantity of its own
    const order = { accounts: [account], qty: 10 * (10 + ++count) };
    return chance(50)
      ? { ...order, side: '入库', code: pick(bonds)[1] }
      : { ...order, side: '出库', code: pick(pledged).stkcode };
  };
  // Account and code needn't be compared, since the quantities run 110, 120, 130 and don't repeat.
  const isOf = ({ side, qty }: Wish, { bsflag, instrqty }: TradeRow) =>
    textIn(bsflag) === flags[side] && Number(instrqty) === qty;
  // The count is wrapped in an array because faultsOfAnswer takes a list, and a wish has just one
  // account.
  const found = (wish: Wish) => [[...exchange.instrs.values()].filter((one) => isOf(wish, one as never)).length];
  // Asks the page's own store, thus what the user could know, while `found` asks the exchange.
  const isListed = async (wish: Wish) => {
    const { tradeCacheStore } = await import('../../data/page/trade-data');
    return [...tradeCacheStore.getInstr().values()].some((instr) => isOf(wish, instr));
  };
  const open = async () => {
    await window.openMenu('固收指令');
    // Waits half a minute at most, 60 times 500, and then clicks in any case.
    for (let left = 60; left && !seen('.order-tabs'); left--) await pass(500);
    await hand.click(named('[role=tab], .order-tabs label', '质押出入库'));
    await pass(300);
  };

  // He refuses a question that speaks of an unknown result, because an earlier try may still
  // arrive.
  const agrees = (asked: string) => !/结果未知/.test(asked);
  const inForm = async (wish: Wish): Promise<Answer> => {
    await calm.type(wish);
    return calm.send(wish, () => tell('agrees'), { agrees });
  };
  /** Ticked in a list, with its quantity typed into the question. */
  const inList = async (wish: Wish): Promise<Answer> => {
    const { side, code, qty, accounts } = wish;
    const { fundname, projectname } = exchange.accounts.get(accounts[0]!)!.project;
    await hand.click(named('[role=radiogroup] label', lists[side]));
    await pass(between(500, 2000));
    const isThere = await tickRows(hand, seen('.bond-lists'), [`${fundname}/${projectname} ${code}`]);
    await pass(600);
    // Messages from before the click belong to earlier tries and must not be read as the answer to
    // this one.
    const heard = told.length;
    if (isThere) await hand.click(named('button', `批量${side}`));
    for (let left = 50; left && !question(); left--) await pass(100);
    const rows = [...(question()?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);
    const field = rows
      .find((row) => readable(row).includes(code))
      ?.querySelector<HTMLInputElement>('input:not([type=checkbox])');
    if (!field) return { said: 'kept', text: readable(question() ?? seen('.bond-lists')).slice(0, 300) };
    await fill(hand, field, String(qty));
    // Infinity lets the first question be read at once. After a click it holds the time left:
    // clicked at 100,000, the next question is read at 97,000 and not before.
    let since = Number.POSITIVE_INFINITY;
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      // Takes the latest message about this list's action, passing over those that only say it is
      // under way.
      const text = told.slice(heard).findLast((one) => one.includes(`批量${side}：`) && !/：正在/.test(one)) ?? '';
      if (text) return { said: verdicts.find(([words]) => words.test(text))![1], text };
      // what was pressed while it changed hasn't been done
      if (!question() || since - left < 3000) continue;
      const asked = await readQuestion(world);
      if (!asked || /试算中/.test(readable(asked))) continue;
      // Only the question with his field is weighed: the quantity must still be his, no result
      // unknown, and something left to place. A question that comes after it without the field is
      // agreed to.
      const isOwn = asked.contains(field);
      const isMeant =
        !isOwn || (field.value === String(qty) && agrees(readable(asked)) && !/没有可下达/.test(readable(asked)));
      tell(`${isMeant ? 'agrees to' : 'leaves'} ${readable(asked).slice(0, 300)}`);
      if (!isMeant) return { said: 'kept', text: readable(asked) };
      await hand.click(buttonIn(asked, /^(确定|确认|批量.库)$/));
      since = left;
    }
    // Time has run out with neither a message nor a refusal of his own, which is an answer to be
    // judged as well.
    return { said: 'silent', text: readable(question()) };
  };
  /** He presses again until he has it, and says no when it may be there. */
  const orderOnce = async () => {
    const order = wish();
    const way = pick([inForm, inList]);
    tell(`wants once ${JSON.stringify(order)} ${way.name}`);
    for (let times = between(1, 4); times > 0; times--) {
      // Once the page shows the wish he has no reason to press again.
      if (await isListed(order)) break;
      await open();
      const [before] = found(order);
      const { said, text } = await way(order);
      const there = found(order).map((one) => one - before!);
      tell(`${said} "${text}"; the firm has ${there} more`);
      // The answer is judged only while none was there before this try. A second one is caught by
      // the count after the loop.
      if (!before) faults.push(...faultsOfAnswer(`${order.side} ${order.qty}`, { said, text }, there));
      if (said === 'done') break;
      if (chance(20)) await window.reload(world.isSudden());
      await pass(pick([100, 1000, 15_000, 60_000]));
      await tidyUp(world, hand);
    }
    if (found(order)[0]! > 1) faults.push(`${order.side} ${order.qty} was wanted once, and is there ${found(order)}`);
  };
  const orderInHurry = async () => {
    const order = wish();
    tell(`in a hurry for ${JSON.stringify(order)}`);
    await open();
    // what he wants to click may have gone
    await hurried.type(order).catch(({ message }) => tell(`gave up: ${message}`));
    await pressOn(world, quick);
  };

  for (let step = between(4, 12); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'stkhold'], { uid: 100001, accounts: ACCOUNTS });
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // a machine that has just woken takes no clicks
    if (chance(90))
      await pick([orderOnce, orderOnce, orderInHurry])().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  faults.push(...(await closeWhenCalm(world, window, ACCOUNTS)));
  return faults;
});
