/*
 * Lets accounts come due for lending after the close and plays the user who is asked about them in
 * a dialog beside his work. Amounts differ by account, so the text of the dialog shows which
 * orders he was asked about. In a step new accounts come due or the page is reloaded, then he
 * answers with care or in a hurry. A careful answer compares the counts he is told with the orders
 * at the firm. After a recovery and a last reload, no unconfirmed order may have gone unasked, and
 * no account may have lent twice.
 */
import { bsFlagConst, PB_LBM, PriceMode, StrategyTimerInfo, TimerAmountType, TimerOrderState } from '@ob/trade';
import { carelessHand, pressOn } from './careless.testing';
import { buttonIn, titleOf } from './dialogs.testing';
import { textOf } from './eye.testing';
import { dialogs } from './layout.testing';
import { tidyUp } from './order-form.testing';
import { closeWhenCalm, openWindow, simulatePages } from './window.testing';

// Money that waits to be lent after the close: its user is asked wherever he is, and again on a new page. Each account lends once, and he
// is told what became of it.

const USER = 100001;
const ACCOUNTS = [1001, 1013, 1002, 1003, 1010, 1014, 1015, 1021];
const calls = [PB_LBM.REVERSEREPO_ORDER, PB_LBM.REVERSEREPO_ORDER, PB_LBM.REVERSEREPO_QUERY, PB_LBM.RISK_PRECALC];
const ASKS = '盘后逆回购确认';
/** The terminal waits two minutes for an answer before it gives up. */
const PATIENCE = 150_000;

simulatePages('reverse repos page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { exchange, timerStrategies } = firm.practice;
  const owner = { uid: USER, name: '' };
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  // Accounts are taken out as they come due, so none is started a second time by the simulation
  // itself.
  const waiting = [...ACCOUNTS];
  /** Those that he was asked about. */
  const asked = new Set<number>();
  // Counted at the firm, independent of what the page shows.
  const lent = () =>
    timerStrategies.ordersOf(owner).filter(({ strategy_status }) => strategy_status === TimerOrderState.ordered);

  /** It lies beside his work. */
  const offered = () => dialogs().find((one) => titleOf(one) === ASKS);
  /** The time has come for some accounts. */
  const goOff = () => {
    // Takes up to three accounts from the front, fewer when fewer are left. The amount follows
    // from the account, 1,001,000 for 1001, so that it can stand for the account when the dialog
    // is read.
    const wanted = waiting.splice(0, between(1, 3)).map((projectid) => ({
      ...{ projectid, market: '1', stkcode: '204001', bsflag: bsFlagConst.NHG, pricetype: PriceMode.LIMIT_PRICE },
      ...{ subpricetype: '', price: 1.5, amttype: TimerAmountType.money, amt: 1000 * projectid, trigger_time: 235_959 },
      ...{ popup_confirm: '1', param_value: '', algo_strategy_id: '', algo_param_value: '', transferoperid: 0 },
    }));
    const refusal = timerStrategies.start(wanted, owner);
    timerStrategies.goOff(true);
    tell(`${wanted.map(({ projectid }) => projectid)} want to lend ${refusal}`);
  };
  // Waits up to 15 seconds for the dialog, reads it, then declines or agrees and follows the order
  // to its outcome.
  const answerWithCare = async () => {
    for (let left = 30; left > 0 && !offered(); left--) await pass(500);
    await pass(between(600, 3000));
    // Looked up again after the pause, as the dialog may have gone or been replaced meanwhile.
    const own = offered();
    const text = own ? textOf(own) : '';
    // Noted before he decides: being asked is what counts, even if he then declines or leaves
    // because the calculation still runs.
    for (const order of timerStrategies.ordersOf(owner))
      if (text.includes(String(order['amt']))) asked.add(Number(order['projectid']));
    if (!own || /试算中/.test(text)) return;
    if (chance(15) || /没有可下达/.test(text)) return hand.click(buttonIn(own, /^(取消|关闭)$/));
    // Orders and messages from before the click are left out of the comparison.
    const [before, heard] = [lent().length, told.length];
    tell(`agrees to ${text.slice(0, 300)}`);
    await hand.click(buttonIn(own, /^下单/));
    for (let left = PATIENCE; left > 0; left -= 500) {
      await pass(500);
      // The lookahead skips messages that only report progress (正在).
      const said = told.slice(heard).findLast((one) => /^盘后逆回购：(?!正在)/.test(one));
      if (!said) continue;
      // A word that isn't mentioned counts as 0.
      const countOf = (word: string) => Number(new RegExp(`${word} (\\d+) 条`).exec(said)?.[1] ?? 0);
      const [done, unknown, came] = [countOf('成功'), countOf('结果未知'), lent().length - before];
      tell(`${said}; ${came} have come`);
      // With 成功 2 条 and 结果未知 1 条, two or three new orders fit: the unknown one may or may not have
      // arrived. Fewer or more contradict the message.
      if (came < done || came > done + unknown) faults.push(`${came} have come, and he was told ${said}`);
      return;
    }
    faults.push(`nobody says what became of ${text}`);
  };
  // Nothing is noted in `asked` and no outcome is compared, so what he did here is judged only by
  // the final checks.
  const answerInHurry = async () => {
    await pass(between(500, 4000));
    await pressOn(world, quick);
  };

  for (let step = between(5, 10); step > 0; step--) {
    if (chance(50)) world.harm(calls, [StrategyTimerInfo], { uid: USER, accounts: ACCOUNTS });
    if (waiting.length && chance(70)) goOff();
    // what he has left is asked about on a new page
    else await window.reload(world.isSudden());
    // Careful answers stand three times in the list against one hurried answer.
    await pick([answerWithCare, answerWithCare, answerWithCare, answerInHurry])();
    await pass(pick([100, 1000, 15_000, 60_000]));
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    faults.push(...window.faults());
  }
  // Once things have settled, a fresh page must offer whatever is still unconfirmed. Without this
  // last question an order that came due during trouble would wrongly look forgotten below.
  await world.recover(60_000);
  await tidyUp(world, hand);
  await window.reload(false);
  await answerWithCare();
  for (const { projectid, strategy_status } of timerStrategies.ordersOf(owner)) {
    const account = Number(projectid);
    // An unconfirmed order is fine if he has seen it and said no or left it; it is a fault only if
    // he never saw it.
    const isLeft = strategy_status === TimerOrderState.unconfirmed && !asked.has(account);
    if (isLeft) faults.push(`nobody was asked whether ${account} lends`);
    // Counts the instructions of the account at the exchange, whoever was told what, so a repeated
    // lending shows even if each message seemed right.
    const times = [...exchange.instrs.values()].filter((one) => one.projectid === account).length;
    if (times > 1) faults.push(`${account} has lent ${times} times`);
  }
  faults.push(...(await closeWhenCalm(world, window, ACCOUNTS, 60_000)));
  return faults;
});
