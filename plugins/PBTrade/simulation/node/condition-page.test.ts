/*
 * Plays somebody at the list of condition orders who creates, stops, starts, deletes and rewrites
 * them, while calls are harmed and colleagues or dividends change the same orders. After each
 * action the words on the page are compared with the status in the practice firm. What he was told
 * is ended is kept in ended and checked once more when the run is over, while touched and
 * surprises excuse what others have done. Orders are known again by their quantity, so each one
 * that is written takes the next number from count. Before each action, leftover dialogs are
 * closed, as keys and clicks would otherwise reach them.
 */
import { CoProgressStatus, PB_LBM, storeEvent } from '@ob/trade';
import { carelessHand, pressOn } from './careless.testing';
import { buttonIn, canAgree, choose, labelled, readQuestion, saidAbove, tickRows, titleOf } from './dialogs.testing';
import { fill } from './fields.testing';
import { isSeen, question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Somebody writes orders that wait for a price, changes, stops and deletes them, and answers for those of yesterday. What he has
// written is there once, nothing fires that he was told is stopped, and what he was asked is what is done.

const ACCOUNT = 1001;
const CODES = ['600000', '600005', '600010'];
/**
 * Milliseconds of the simulated clock; the waiting loops below count it down in steps of 100.
 */
const PATIENCE = 150_000;
const calls = [PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.QUERY_CONDITION_ORDER_DATA];
const { stoped, deleted, done, unconfirm, running, started } = CoProgressStatus;
const [waits, rests] = [
  [started, running],
  [stoped, unconfirm],
];
/**
 * A command is tried on orders in one of the from states, and has worked if each is in one of the
 * to states. For 启动 that includes done, so an order that has already gone that far is no fault.
 */
const commands = [
  { word: '停止', from: waits, to: [stoped, deleted] },
  { word: '启动', from: rests, to: [...waits, done] },
  { word: '删除', from: [...waits, ...rests], to: [deleted] },
] as const;

interface Wish {
  readonly code: string;
  readonly qty: number;
  readonly price: string;
  readonly trigger: string;
}

simulatePages('condition page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { conditions, exchange } = firm.practice;
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  // Raised before use, so the quantities run 400, 500, 600 and on, none of them twice. That is
  // what lets ofQty count how often one order is there.
  let count = 0;
  /** What has been stopped or deleted, as he was told. */
  const ended = new Map<number, string>();
  /** What colleagues have changed. */
  const touched = new Set<number>();
  // Counts what colleagues do. A check that finds it higher than before the submit can't blame the
  // page for an order that is gone.
  let surprises = 0;
  const desk = () => seen('.condition-desk');
  const orders = () => conditions.of(new Set([ACCOUNT]));
  // An order the firm no longer knows counts as deleted.
  const stateOf = (number: number) => conditions.get(number)?.strategy_status ?? deleted;
  const ofQty = (qty: number) => orders().filter((order) => order['qty'] === qty);

  const wish = (): Wish => {
    const code = pick(CODES);
    const { close } = exchange.security({ market: '1', stkcode: code })!;
    // With a close of 10.00 the price is 9.70 and the trigger 10.10, 10.50 or 13.00.
    const [price, trigger] = [close * 0.97, close * pick([1.01, 1.05, 1.3])].map((one) => one.toFixed(2));
    return { code, qty: 100 * (++count + 3), price: price!, trigger: trigger! };
  };
  const write = async (by: typeof hand, form: Element, { code, qty, price, trigger }: Wish) => {
    await fill(by, labelled(form, '触发价格'), trigger);
    await choose(world, by, labelled(form, '证券'), code);
    await fill(by, labelled(form, '价格'), price);
    await fill(by, labelled(form, '数量'), String(qty));
  };
  /** From the form's last key on. */
  const submit = async (form: HTMLElement): Promise<{ said: string; text: string }> => {
    // Only messages from here on count, as told also holds those of earlier actions.
    const before = told.length;
    const news = () => told.slice(before).join(' ');
    await hand.press('Enter');
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      const asked = question();
      // A form that has closed is judged by the messages alone, which get another 300 ms to
      // appear.
      if (!isSeen(form)) {
        await pass(300);
        return { said: /已提交\d+条条件单/.test(news()) ? 'done' : 'silent', text: news() };
      }
      if (asked !== form) {
        const read = await readQuestion(world);
        if (!read) continue;
        // He doesn't agree where an earlier result is unknown, as that could order the same thing
        // twice, nor to the list of unfinished orders, which has its own answer.
        const isMeant = canAgree(read) && !/此前结果未知|未完成条件单/.test(readable(read));
        tell(`${isMeant ? 'agrees to' : 'leaves'} ${readable(read)}`);
        await hand.press(isMeant ? 'Enter' : 'Escape');
        continue;
      }
      const text = `${readable(form.querySelector('.condition-orders tbody'))} ${readable(form.querySelector('.say'))}`;
      const isBusy = form.querySelector<HTMLButtonElement>('footer button')?.disabled;
      if (/结果未知/.test(text)) return { said: 'unknown', text };
      if (/已提交/.test(text)) return { said: 'done', text };
      if (/失败/.test(text)) return { said: 'refused', text };
      // The first half second doesn't count, since the form may not have reacted to the key yet.
      // After that, an enabled button without any result means that nothing was sent.
      if (!isBusy && left < PATIENCE - 500) return { said: 'kept', text: `${text} ${news()}` };
    }
    return { said: 'silent', text: readable(question()) };
  };

  const create = async () => {
    await hand.click(buttonIn(desk(), /新建条件单/));
    const form = question();
    if (titleOf(form) !== '新建条件单') return;
    const order = wish();
    tell(`wants ${JSON.stringify(order)}`);
    await write(hand, form!, order);
    // Another dialog may have come up while he typed, and Enter would answer that one instead.
    if (question() !== form) return;
    const before = surprises;
    const { said, text } = await submit(form!);
    const there = ofQty(order.qty).length;
    tell(`${said} "${text}"; the firm has ${there}`);
    const name = `${order.qty} of ${order.code}`;
    // Twice is a fault whatever was said. After "unknown" the order may be there or not, so the
    // checks below leave that case alone.
    if (there > 1) faults.push(`${name} is there ${there} times`);
    if (said === 'silent') faults.push(`nobody says what became of ${name}: ${text}`);
    if (said === 'done' && !there && surprises === before) faults.push(`${name} was told as done, and isn't there`);
    if (/refused|kept/.test(said) && there) faults.push(`${name} was told as ${said}, and is there: ${text}`);
  };

  const change = async () => {
    const { word, from, to } = pick(commands);
    const fitting = orders().filter((one) => (from as readonly string[]).includes(one.strategy_status));
    if (!fitting.length) return;
    // Mostly one order, else the last three, or fewer if there aren't as many.
    const meant = chance(70) ? [pick(fitting)] : fitting.slice(-3);
    const numbers = meant.map(({ strategy_sno }) => strategy_sno);
    tell(`${word} ${numbers}`);
    if (!(await tickRows(hand, desk(), numbers))) return;
    const before = told.length;
    await hand.click(buttonIn(desk(), new RegExp(`^${word}`)));
    let isPressed = false;
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      const asked = question();
      // Once he has agreed, a dialog that no longer asks 确定 is itself the answer; otherwise the
      // messages since the click are.
      const text = isPressed && asked && !/确定/.test(readable(asked)) ? readable(asked) : told.slice(before).join(' ');
      if (isPressed && new RegExp(`已${word}|成功|失败|未发送|结果未知`).test(text)) {
        const states = numbers.map(stateOf);
        tell(`is told "${text}"; they are ${states}`);
        // A text that also speaks of failures or unknown results is a partial success and proves
        // nothing about the single orders, so their states aren't judged.
        const isDone = /已(停止|启动|删除)/.test(text) && !/失败|未发送|结果未知/.test(text);
        const isThere = states.every((state) => (to as readonly string[]).includes(state));
        if (isDone && !isThere && !numbers.some((number) => touched.has(number)))
          faults.push(`${numbers} were told as ${word}, and are ${states}`);
        // Kept until the end of the run: whatever he was told is stopped or deleted must not go on
        // later, unless somebody starts it.
        if (isDone && word !== '启动') for (const number of numbers) ended.set(number, word);
        return;
      }
      if (!asked || isPressed) {
        // Without any question within three seconds the click has led to nothing, and there is
        // nothing to check.
        if (!isPressed && left < PATIENCE - 3000) return;
        continue;
      }
      const read = await readQuestion(world);
      if (!read) continue;
      // The question has to name this command and this number, such as 确定停止3条. Any other one is
      // left with Escape, and the command is given up.
      isPressed = readable(read).includes(`确定${word}${numbers.length}条`);
      tell(`${isPressed ? 'agrees to' : 'leaves'} ${readable(read)}`);
      // from now on it may go on again, whatever is heard of it
      if (isPressed && word === '启动') for (const number of numbers) ended.delete(number);
      await hand.press(isPressed ? 'Enter' : 'Escape');
      if (!isPressed) return;
    }
    faults.push(`nobody says what became of ${word} ${numbers}`);
  };

  /** He writes one anew that rests. */
  const edit = async () => {
    const fitting = orders().filter(({ strategy_status }) => strategy_status === stoped);
    if (!fitting.length) return;
    const { strategy_sno } = pick(fitting);
    const row = [...(desk()?.querySelectorAll('.GridRow') ?? [])].find((one) =>
      readable(one).includes(`${strategy_sno}`),
    );
    const button = row && buttonIn(row, /修改条件单/);
    if (!button) return;
    await hand.click(button);
    const form = question();
    if (titleOf(form) !== '修改条件单') return;
    const qty = 100 * (++count + 3);
    tell(`writes ${strategy_sno} anew, with ${qty}`);
    // Up to five seconds pass with the form open, in which a colleague can change the very order
    // that is being rewritten.
    await pass(between(0, 5000));
    await fill(hand, labelled(form, '数量'), String(qty));
    if (question() !== form) return;
    const before = surprises;
    const { said, text } = await submit(form!);
    const [there, old] = [ofQty(qty).length, stateOf(strategy_sno)];
    tell(`${said} "${text}"; the firm has ${there}, and the old one is ${old}`);
    if (there > 1) faults.push(`${qty} is there ${there} times`);
    if (said === 'silent') faults.push(`nobody says what became of ${qty}: ${text}`);
    // Rewriting means a new order and the end of the old one. If the old one remains, the text has
    // to mention it as 原条件单.
    if (said === 'done' && surprises === before && (!there || (old !== deleted && !/原条件单/.test(text))))
      faults.push(`${qty} was told as done; it is there ${there} times, and the old one is ${old}: ${text}`);
    if (/refused|kept/.test(said) && there) faults.push(`${qty} was told as ${said}, and is there: ${text}`);
    // The worst outcome: neither the new order nor the old one is left, though he was told that it
    // didn't work or that nobody knows.
    if (/refused|kept|unknown/.test(said) && !there && old === deleted && !touched.has(strategy_sno))
      faults.push(`${qty} isn't there, and the old one is gone: ${text}`);
  };

  /** Those of yesterday, or after a dividend: he starts some of them, and has the others deleted. */
  const answerUnfinished = async (asked: HTMLElement) => {
    const numbers = new Map<string, number>();
    const chosen = new Set<number>();
    // The rows are matched by the first six characters of the stkid and by the quantity. The
    // spaces around it keep 400 from matching 1400.
    for (const row of asked.querySelectorAll('tbody tr')) {
      const order = orders().find(
        (one) => readable(row).includes(`${one['stkid']}`.slice(0, 6)) && readable(row).includes(` ${one['qty']} `),
      );
      if (!order) continue;
      numbers.set(readable(row), order.strategy_sno);
      const box = row.querySelector<HTMLInputElement>('input')!;
      if (chance(40)) await hand.click(box);
      // Read after the click, as a box may have been ticked from the start, and clicking then
      // takes the tick away.
      if (box.checked) chosen.add(order.strategy_sno);
    }
    if (!(await readQuestion(world))) return;
    const button = buttonIn(asked, /^(启动|删除)\d+条/);
    const before = told.length;
    tell(`agrees to ${readable(asked)}, with ${[...chosen]} of ${[...numbers.values()]}`);
    // Forgotten before the click, because a start may take effect even if its answer never
    // arrives.
    for (const number of chosen) ended.delete(number);
    await hand.click(button);
    for (let left = PATIENCE; left > 0 && isSeen(asked); left -= 100) await pass(100);
    await pass(500);
    const text = `${told.slice(before).join(' ')} ${saidAbove()}`;
    tell(`is told "${text}"`);
    if (isSeen(asked)) faults.push(`nobody says what became of the unfinished ones: ${text}`);
    if (/失败|未发送|结果未知/.test(text)) return;
    for (const number of numbers.values()) {
      const state = stateOf(number);
      // What he ticked has to wait or be done, and the rest has to be gone, as one button settles
      // the whole list.
      const isRight = chosen.has(number) ? [...waits, done].includes(state as never) : state === deleted;
      if (!isRight && !touched.has(number))
        faults.push(`${number} was to ${chosen.has(number) ? 'start' : 'go'}, and is ${state}`);
    }
  };

  const others = ['start', 'stop', 'delete'] as const;
  /** A colleague does something with one of them, soon. */
  const beSurprised = () =>
    world.clock.after(between(0, 8000), () => {
      const order = pick(orders());
      if (!order) return;
      const { strategy_sno } = order;
      if (chance(30)) {
        // Written straight into the firm's order, after which the event is emitted through the
        // page's store. The order then rests, so it isn't marked as touched.
        Object.assign(order, { strategy_status: unconfirm, remark: '分红送股：请核对触发价格' });
        void import('../../data/page/trade-data').then(({ tradeCacheStore }) =>
          tradeCacheStore.emit(storeEvent.ConditionOrderInstrChange),
        );
        return tell(`a dividend changes ${strategy_sno}`);
      }
      const what = pick(others);
      // Marked even if the firm refuses, and never taken back: for the rest of the run this
      // order's state is no longer held against the page.
      touched.add(strategy_sno);
      surprises++;
      const refusal = conditions[what](strategy_sno);
      // Only a start that went through lifts the promise that the order stays stopped.
      if (what === 'start' && !refusal) ended.delete(strategy_sno);
      tell(`a colleague: ${what} ${strategy_sno} ${refusal}`);
    });

  const hurry = async () => {
    const name = pick(['新建条件单', '新建条件单', '修改条件单', '停止', '删除', '启动']);
    const all = [...(desk()?.querySelectorAll('.GridRow .check_box') ?? [])];
    tell(`in a hurry for ${name}`);
    // The names of two characters are the commands, which need a ticked row first; the longer ones
    // open a form.
    if (all.length && /^..$/.test(name)) await quick.click(pick(all));
    await quick.click(buttonIn(desk(), new RegExp(`^${name}`)));
    const form = question();
    if (form && titleOf(form) === '新建条件单') await write(quick, form, wish());
    else if (form && titleOf(form) === '修改条件单')
      await fill(quick, labelled(form, '数量'), `${100 * (++count + 3)}`);
    // Nothing is judged here, as he may have agreed to anything. Only the faults collected by the
    // window and the final checks can show harm.
    await pressOn(world, quick);
  };

  for (let step = between(5, 15); step > 0; step--) {
    if (chance(40)) world.harm(calls, ['strategy.info']);
    if (chance(30)) beSurprised();
    if (!desk()) await window.openMenu('条件单');
    await pass(1000);
    const asked = question();
    if (titleOf(asked) === '未完成条件单' && chance(60)) await answerUnfinished(asked!);
    // nobody is heard right after the machine has slept
    if (await tidyUp(world, hand)) await pass(2000);
    // The first call closes what was open. Whatever is still there for the second one can't be
    // closed, and is a fault.
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    // Taken one after another, the odds come to 35% create, 32.5% change, 13% edit, about 12%
    // hurry and 8% reload.
    if (chance(35)) await create();
    else if (chance(50)) await change();
    else if (chance(40)) await edit();
    else if (chance(60)) await hurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  // what was asked as it went wrong is given up after a minute, and asked anew
  await world.recover(90_000);
  faults.push(...(await window.stale([ACCOUNT])));
  // unconfirm is allowed as well, since a dividend can move a stopped order there, where it still
  // rests.
  for (const [number, word] of ended)
    if (![stoped, unconfirm, deleted].includes(stateOf(number) as never) && !touched.has(number))
      faults.push(`${number}: ${word}, and ${stateOf(number)}`);
  tell(`${orders().length} orders`);
  await window.close();
  return faults;
});
