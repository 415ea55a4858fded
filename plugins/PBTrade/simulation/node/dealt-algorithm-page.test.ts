/*
 * Sits two users at terminal windows in turn and holds what their screens say against the rows of
 * the practice exchange. A turn repeats a round: new instructions and the other user's deeds go
 * straight to the exchange, coming calls may be harmed, and then one thing is done by hand in the
 * window. What is done by hand is chosen, carried out through the list helpers and compared, and
 * contradictions go to the shared `faults`; `judge` adds what is wrong in the exchange itself. A
 * round that ends with a fault ends the turn, and nobody sits down after it.
 */
import {
  Constants,
  confirm_status_const,
  flowType_const,
  formatDate,
  instr_status_const,
  PB_LBM,
  PriceMode,
  QXAlgoType,
} from '@ob/trade';
import type { InstrRow } from '../../../../practice/common/exchange/rows';
import { carelessHand, pressOn } from './careless.testing';
import { actions, actOn, hearOf, openTab } from './day-lists.testing';
import { buttonIn } from './dialogs.testing';
import { isSeen, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages, type TradingWindow } from './window.testing';

// A manager leaves instructions for several accounts to algorithms, and a dealer has them begin. Each sits at his terminal in turn, while
// the other one goes on elsewhere. Nothing is in the market of what rests or was taken back, and never more than was wanted.

const MANAGER = { uid: 100001, name: '周明远' };
const DEALER = { uid: 100009, name: '秦书言' };
const ACCOUNTS = [1001, 1003, 1013];
const CODES = ['600000', '600001', '600005', '600010'];
const { hadstop, executing } = Constants.instr_QXAlgo_status_enum;
const calls = [
  ...[PB_LBM.BATCH_ORDER, PB_LBM.BATCH_ORDER, PB_LBM.BATCH_INSTR_CANCEL, PB_LBM.BATCH_INSTR_REJECT_APPROVE],
  ...[PB_LBM.STOP_ALGO_OPERATE, PB_LBM.RESTART_ALGO_OPERATE, PB_LBM.BATCH_CANCEL_ORDER],
];
/**
 * `hearOf` knows the question by `asks`, which has to equal its aria-label, and the outcome by
 * `told`, which has to stand in the message. `status` is what the instruction must show once that
 * is told as done.
 */
const operations = {
  stop: { button: /^暂停$/, asks: '暂停算法确认', told: '暂停算法：', status: hadstop },
  restart: { button: /^重启$/, asks: '重启算法确认', told: '重启算法：', status: executing },
} as const;

simulatePages('dealt algorithm page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { workflows, changeWorkflow, exchange, day } = firm.practice;
  for (const projectid of ACCOUNTS) {
    const [standard] = workflows.of(projectid);
    const flowtype = flowType_const.FLOWTYPE_DIRECTOR_TRADER;
    // The manager's node comes before the dealer's, so that what is placed later can come to wait
    // for the dealer, which is what `waits` looks for.
    changeWorkflow({ ...standard!, flowtype, nodes: [[MANAGER.uid], [DEALER.uid]] });
  }
  const faults: string[] = [];
  const at = (minutes: number) => formatDate('yyyyMMdd-hh:mm:ss', new Date(day.now() + minutes * 60_000));

  // Grows with each placing, so quantities run 1000, 2000, 3000 and tell one placing from another
  // in the log.
  let count = 0;
  const place = () => {
    const [stkcode, qty] = [pick(CODES), 1000 * ++count];
    const { close } = exchange.security({ market: '1', stkcode });
    // For a close of 10 the limit is 9.5, 10 or 10.3, so some orders may rest while others match.
    const price = Number((close * pick([0.95, 1, 1.03])).toFixed(2));
    const StkAlgoParam = { strategy_id: QXAlgoType.QX_TWAP, TimeStart: at(0), TimeEnd: at(pick([2, 5, 30])) };
    const more = {
      ...{ instrsubtype: 'a', strategy_id: Number(QXAlgoType.QX_TWAP) },
      paramvaluestk: JSON.stringify({ StkAlgoParam }),
    };
    // A start of 0, 1 or 2 leaves three, two or one account, and the last account is in each
    // placing. The chance is taken per line, so one placing can mix instructions with and without
    // an algorithm.
    const lines = ACCOUNTS.slice(between(0, 2)).map((projectid) => ({
      ...{ projectid, market: '1', stkcode, bsflag: '0B', qty, amount: 0 },
      ...{ pricemode: PriceMode.LIMIT_PRICE, price, more: chance(80) ? more : {} },
    }));
    const placed = exchange.place(lines, MANAGER);
    tell(`placed ${qty} of ${stkcode} at ${price}: ${placed.map(({ instrsno, errmsg }) => `${instrsno} ${errmsg}`)}`);
  };
  const all = () => [...exchange.instrs.values()];
  // Searches the list as text, whatever its shape. The field has to be there on each row: for
  // undefined, `JSON.stringify` gives no string to search.
  const waits = (instr: InstrRow) => JSON.stringify(instr['awaitlist']).includes(String(DEALER.uid));
  const isTakenBack = ({ instrstkstatus }: InstrRow) => instrstkstatus === instr_status_const.canceled;
  // Wider than the helper of that name in the list tools: what still waits for the dealer and has
  // no order yet counts as open too.
  const isOpen = (one: InstrRow) =>
    !isTakenBack(one) && one.confirmstatus !== confirm_status_const.CommonApproveRefuse && one.matchqty < one.instrqty;
  const ordersOf = ({ kid }: InstrRow) => [...exchange.orders.values()].filter(({ instrkid }) => instrkid === kid);
  // An order of 1000 with 300 matched and 200 cancelled leaves 500 in the market.
  const restingOf = (instr: InstrRow) =>
    ordersOf(instr).reduce((sum, one) => sum + one.orderqty - one.matchqty - one.cancelqty, 0);

  /** What the other one does meanwhile. */
  const elsewhere = {
    // Acts without a window, and the exchange may turn it down: that is told in the log and is no
    // fault. With nothing placed yet there is nothing to pick, so he places.
    [MANAGER.uid]() {
      const instr = all().length ? pick(all()) : undefined;
      if (!instr || chance(30)) return place();
      const outcome = chance(40)
        ? exchange.cancelInstr(instr.instrsno, instr.stkid, {}, MANAGER)
        : exchange.algorithms.operate(instr, chance(50));
      tell(`its manager does something to ${instr.instrsno}: ${outcome.errmsg}`);
    },
    [DEALER.uid]() {
      const instr = all().filter(waits).at(-1);
      if (!instr) return;
      // An instruction for 3000 with 1000 ordered leaves 2000 for this order.
      const left = instr.instrqty - instr.orderqty;
      const outcome = chance(85) ? exchange.order(instr, left, 0, DEALER) : exchange.refuse(instr, '', DEALER);
      tell(`the dealer has ${instr.instrsno}: ${outcome.errmsg}`);
    },
  };
  // The parameter is a selector here and hides the function `place`.
  const rows = (place: string) => [...(seen(place)?.querySelectorAll('.GridRow') ?? [])].filter(isSeen);

  const deal = async (window: TradingWindow) => {
    await openTab(window.hand, '待处理');
    await pass(500);
    const chosen = all().filter((instr) => waits(instr) && chance(60));
    if (!chosen.length) return;
    const numbers = chosen.map(({ instrsno }) => instrsno);
    const name = pick(['execute', 'execute', 'execute', 'refuseToExecute'] as const);
    tell(`means to ${name} ${numbers}`);
    // Set before the dealer acts, because the clock runs on while he ticks and reads. The manager
    // can so cancel an instruction between the question and the answer.
    if (chance(50)) world.clock.after(between(500, 8000), elsewhere[MANAGER.uid]!);
    const { said, text } = await actOn(world, window, actions[name], numbers);
    const isDone = (instr: InstrRow) => !waits(instr) && !isTakenBack(instr);
    const done = chosen.filter(isDone).length;
    tell(`${said} "${text}": ${done} of ${chosen.length}`);
    const successes = Number(/成功 (\d+) 条/.exec(text)?.[1] ?? 0);
    if (said === 'silent') faults.push(`nobody says what became of ${name}: ${text}`);
    // Compares with what no longer waits, not with `done`: an instruction that was executed and
    // then taken back by the manager was still told rightly as a success.
    if (successes > chosen.filter((one) => !waits(one)).length)
      faults.push(`${successes} were told as done, and ${done} are: ${text}`);
    // Faulty just when all of them are done. If some are and some aren't, a message of refusal can
    // be true.
    if (/refused|unsent|kept/.test(said) && done === chosen.length)
      faults.push(`${numbers} were told as ${said}, and are done: ${text}`);
  };
  /** What algorithms have in the market. */
  const takeOrdersBack = async (window: TradingWindow) => {
    await openTab(window.hand, '已通过');
    await pass(1000);
    const row = rows('.instr-manage .rows').find(() => chance(40));
    if (!row) return;
    await window.hand.click(row.querySelector('[role=gridcell]:nth-child(3)'));
    await pass(1000);
    const shown = [...(seen('.exec-records')?.querySelectorAll('[role=gridcell]') ?? [])].map(readable);
    // Takes orders that the screen shows and that still have something open at the exchange, so he
    // isn't made to look for a number he can't see.
    const orders = [...exchange.orders.values()].filter(
      (one) => one.orderqty > one.matchqty + one.cancelqty && shown.includes(String(one.ordersno)),
    );
    if (!orders.length) return;
    const numbers = orders.map(({ ordersno }) => ordersno);
    tell(`takes back the orders ${numbers}`);
    const { said, text } = await actOn(world, window, actions.cancelOrders, numbers);
    const left = orders.filter((one) => one.orderqty > one.matchqty + one.cancelqty).length;
    tell(`${said} "${text}": ${left} are left`);
    if (said === 'silent') faults.push(`nobody says what became of ${numbers}: ${text}`);
    // A message with both 成功 and 失败 is heard as "refused", since the verdicts are tried in order.
    // So "done" leaves no room for a remainder.
    if (said === 'done' && left) faults.push(`${left} of ${numbers} are left: ${text}`);
  };

  const operate = async (window: TradingWindow) => {
    const name = pick(['stop', 'stop', 'restart'] as const);
    const { button, status, ...way } = operations[name];
    const able = all().flatMap((instr) => {
      const row = rows('.list-tab').find((one) => readable(one).includes(String(instr.instrsno)));
      const found = buttonIn(row, button);
      return found ? [{ instr, found }] : [];
    });
    if (!able.length) return;
    const { instr, found } = pick(able);
    tell(`means to ${name} ${instr.instrsno}`);
    if (chance(40)) world.clock.after(between(0, 5000), elsewhere[DEALER.uid]!);
    // The button sits in the row itself, so nothing is ticked and `actOn` is passed over. `hearOf`
    // doesn't read the key, and the 1 is the most instructions its question may name.
    const { said, text } = await hearOf(world, window, { key: '', ...way }, 1, () => window.hand.click(found));
    tell(`${said} "${text}": ${instr.fn_algo_status}`);
    // While he reads, the algorithm may reach a status that is neither stopped nor executing. Then
    // the status he asked for can't be expected any more.
    const isOver = ![hadstop, executing].includes(String(instr.fn_algo_status) as never);
    if (said === 'silent') faults.push(`nobody says what became of ${name} ${instr.instrsno}: ${text}`);
    if (said === 'done' && !isOver && instr.fn_algo_status !== status)
      faults.push(`${name} ${instr.instrsno} was told as done, and it is ${instr.fn_algo_status}`);
  };
  const takeBack = async (window: TradingWindow) => {
    const chosen = all().filter((one) => isOpen(one) && chance(40));
    if (!chosen.length) return;
    const numbers = chosen.map(({ instrsno }) => instrsno);
    tell(`takes back ${numbers}`);
    if (chance(50)) world.clock.after(between(0, 5000), elsewhere[DEALER.uid]!);
    const { said, text } = await actOn(world, window, actions.cancel, numbers);
    const left = chosen.filter(isOpen);
    tell(`${said} "${text}": ${left.length} are left`);
    if (said === 'silent') faults.push(`nobody says what became of the cancel of ${numbers}: ${text}`);
    if (said === 'done' && left.length) faults.push(`${left.length} of ${numbers} are left: ${text}`);
    // What was matched in full meanwhile is neither open nor taken back, so it counts for neither
    // of these two faults.
    if (/refused|unsent|kept/.test(said) && chosen.every(isTakenBack))
      faults.push(`${numbers} were told as ${said}, and are taken back: ${text}`);
  };

  const judge = () => {
    for (const instr of all()) {
      const { instrsno, instrqty } = instr;
      // Matched shares stay in the sum and cancelled ones leave it: orders of 600 and 600 with 200
      // cancelled make 1000, which an instruction for 1000 allows.
      const ordered = ordersOf(instr).reduce((sum, { orderqty, cancelqty }) => sum + orderqty - cancelqty, 0);
      if (ordered > instrqty) faults.push(`${instrsno} wants ${instrqty}, and ${ordered} are ordered`);
      const rests = isTakenBack(instr) || instr.fn_algo_status === hadstop;
      if (rests && restingOf(instr)) faults.push(`${instrsno} rests, and has ${restingOf(instr)} in the market`);
    }
  };
  const turns = [DEALER, MANAGER];
  if (chance(50)) turns.reverse();
  for (const { uid } of turns) {
    tell(`${uid} sits down`);
    const isDealer = uid === DEALER.uid;
    const window = await openWindow(world, String(uid));
    const { hand } = window;
    const quick = carelessHand(world, hand);
    for (let step = between(5, 10); step > 0; step--) {
      for (let more = between(0, 1); more > 0; more--) place();
      if (chance(50)) elsewhere[isDealer ? MANAGER.uid : DEALER.uid]!();
      if (chance(40)) world.harm(calls, ['instr', 'order'], { uid, accounts: ACCOUNTS });
      await pass(pick([100, 1000, 15_000]));
      // Comes before the menu, as a question left open from the last round would stand in the way
      // of the next one.
      const stays = await tidyUp(world, hand);
      if (stays) faults.push(`it can't be closed: ${stays}`);
      await window.openMenu(isDealer ? '指令管理' : '单券指令');
      await pass(500);
      // Half of the rounds go to the user's main task, a quarter to taking back, 13 in 100 to
      // careless keys and 12 in 100 to a reload.
      const what = between(0, 99);
      if (what < 50) await (isDealer ? deal : operate)(window);
      else if (what < 75) await (isDealer ? takeOrdersBack : takeBack)(window);
      else if (what < 88) {
        const box = pick(rows(isDealer ? '.instr-manage .rows' : '.list-tab'))?.querySelector('.check_box');
        if (box) await quick.click(box);
        await quick.press(isDealer ? 'F10' : 'F5');
        // Giving up is no fault by itself; what the careless keys have done is left to
        // `window.faults` and `judge`.
        await pressOn(world, quick, 2).catch(({ message }) => tell(`gave up: ${message}`));
      } else await window.reload(world.isSudden());
      faults.push(...window.faults());
      judge();
      if (faults.length) break;
    }
    // Comes before the screen is checked for stale rows, so that the harm of the last rounds isn't
    // counted against it too early. It runs after a fault as well, since the break leaves just the
    // inner loop.
    await world.recover(3 * 60_000);
    faults.push(...(await window.stale(ACCOUNTS)), ...window.faults());
    judge();
    await window.close();
    if (faults.length) break;
  }
  return faults;
});
