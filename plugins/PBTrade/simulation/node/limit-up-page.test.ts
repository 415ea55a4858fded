/*
 * Plays a user at the limit-up order form for a random number of steps, and gathers as faults
 * whatever he is told that the practice firm doesn't bear out. Each wish gets a size of its own,
 * by which it is found again at the firm. write fills in the form, submit sends it and boils the
 * outcome down to one word, and the callers hold that word against strategies(). Meanwhile
 * colleagues, price jumps and disturbed calls get in the way. Numbers told as stopped are kept in
 * ended, and looked up once more after the world has recovered.
 */
import { CoProgressStatus, PB_LBM, type TradeRow } from '@ob/trade';
import { fundAccountOf } from '../../../../practice/common/base-info/accounts';
import { carelessHand, pressOn } from './careless.testing';
import { takeBack } from './day-lists.testing';
import { buttonIn, canAgree, readQuestion, saidAbove, titleOf } from './dialogs.testing';
import { fill, named } from './fields.testing';
import { question, readable } from './layout.testing';
import { faultsOfAnswer, seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Somebody has shares bought once they reach their upper limit, and stops some of that. What he has ordered is there once, and nothing
// goes on that he was told is stopped.

const ACCOUNT = 1001;
const CODES = ['600010', '600015', '600020'];
const PATIENCE = 150_000;
/**
 * MANAGE_CONDITION_ORDER stands here three times among six entries, so an even pick lands on it
 * half the time.
 */
const calls = [
  ...[PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.MANAGE_CONDITION_ORDER, PB_LBM.MANAGE_CONDITION_ORDER],
  ...[PB_LBM.CMBL_AGREEMENTSIGNREQUEST, PB_LBM.QUERY_CONDITION_ORDER_DATA, PB_LBM.LIMIT_UP_TRADE_MONITOR_DATA],
];
const AGREEMENT = '条件单服务协议';
const { stoped, running, started, done } = CoProgressStatus;
/**
 * The states in which a strategy can still be stopped. orderAgain adds done to them for what
 * counts as ordered.
 */
const waits: readonly string[] = [started, running];
const isOwn = ({ directoperid }: TradeRow) => Number(directoperid) === 100001;

simulatePages('limit-up page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { conditions } = firm.practice;
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  let count = 0;
  /** What he was told that is stopped. */
  const ended = new Set<number>();
  const form = () => seen('.order-form');
  const field = (name: string) => form()?.querySelector<HTMLInputElement>(`[data-field=${name}] input`);
  // What the firm has, not what the page shows. Type 20001 is left out, so it neither enters a
  // comparison nor gets stopped here.
  const strategies = () => conditions.of(new Set([ACCOUNT])).filter(({ strategy_type }) => strategy_type !== 20001);
  // The field is looked up again after the pause. Enter goes to a combobox alone, since in submit
  // the same key sends the form.
  const fillIn = async (by: typeof hand, name: string, text: string) => {
    await fill(by, field(name), text);
    await pass(between(300, 900));
    if (field(name)?.role === 'combobox') await by.press('Enter');
  };
  const choose = (by: typeof hand, name: string, label: string) =>
    by.click(
      [...(form()?.querySelectorAll(`[data-field=${name}] label`) ?? [])].find((one) => readable(one) === label),
    );

  const harm = () => {
    if (chance(40)) world.harm(calls, ['strategy.info'], { uid: 100001, accounts: [ACCOUNT] });
  };

  /** By its amount, or its part of the money, it is known again. */
  const wish = () => {
    // The counter goes up once for a wish, whichever branch is taken: the first gets 1.01 or
    // 51000, the second 1.02 or 52000. So no two wishes of a run share a size.
    const [name, size] = chance(30) ? ['avl_percent', 1 + ++count / 100] : ['amt', 50_000 + 1000 * ++count];
    const condition = pick(['触涨停', '触涨停', '触涨停且压单不超过', '涨幅达到']);
    return { ...{ name, size, condition, code: pick(CODES) }, rise: pick(['0.5', '9', '9']) };
  };
  // Called without a wish, as in hurry, it makes one that isn't remembered. The kind of condition
  // goes in before its threshold, and the kind of amount before the amount itself.
  const write = async (by: typeof hand, { name, size, condition, code, rise } = wish()) => {
    await fillIn(by, 'projectid', fundAccountOf({ projectid: ACCOUNT }));
    await fillIn(by, 'stock', code);
    await fillIn(by, 'conditionType', condition);
    if (condition === '涨幅达到') await fillIn(by, 'lastPriceConditionValue', rise);
    if (condition === '触涨停且压单不超过') await fillIn(by, 'limitUpConditionValue', '90000000');
    await choose(by, 'amtType', name === 'avl_percent' ? '按可用资金比例' : '按金额');
    await fillIn(by, name, String(size));
  };
  const answer = () => readable(form()?.querySelector('.tm-form-message'));
  const isBusy = () => /处理中/.test(readable(form())) || Boolean(form()?.querySelector('[aria-busy=true]'));
  /** From the form's last key on. */
  const submit = async (): Promise<{ said: string; text: string }> => {
    // Messages from here on belong to this try. With older ones in the text, an earlier 打板策略已提交
    // would pass for its success.
    const before = told.length;
    // True once he has confirmed the agreement and turned down no question since. It parts 'kept'
    // from 'refused' and 'silent' when the form comes to rest without success.
    let isSigned = false;
    harm();
    await hand.press('Enter');
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      const asked = question();
      if (!asked) {
        if (isBusy()) continue;
        // Read a little after the form has come to rest, so that a message close behind is still
        // in the text. An unknown result is looked for before success.
        await pass(300);
        const text = `${answer()} ${told.slice(before).join(' ')}`;
        if (/结果未知/.test(answer())) return { said: 'unknown', text };
        if (/打板策略已提交/.test(text)) return { said: 'done', text };
        if (!isSigned) return { said: 'kept', text };
        return { said: text.trim() ? 'refused' : 'silent', text };
      }
      const read = await readQuestion(world);
      if (!read) continue;
      // The agreement may take several rounds: the box is ticked if it isn't yet, and while
      // canAgree says no, the loop comes round again.
      if (titleOf(read) === AGREEMENT) {
        const consent = buttonIn(read, /我已阅读并同意/);
        if (consent && !read.querySelector<HTMLInputElement>('input[type=checkbox]')?.checked)
          await hand.click(consent);
        if (!canAgree(read)) continue;
        isSigned = true;
        await hand.press('Enter');
        continue;
      }
      // A question about an earlier unknown result or an order that is already there gets Escape,
      // since he wants this once. That also sets isSigned to false, so the outcome can become
      // 'kept'.
      const isMeant = canAgree(read) && !/此前结果未知|已有的条件单/.test(readable(read));
      tell(`${isMeant ? 'agrees to' : 'leaves'} ${readable(read)}`);
      isSigned &&= isMeant;
      await hand.press(isMeant ? 'Enter' : 'Escape');
    }
    return { said: 'silent', text: saidAbove() };
  };
  /** A colleague has the same idea, just before: the later one of both is asked to take his back, or told that both have fired. */
  const submitAsTwin = async ({ name, size, code }: ReturnType<typeof wish>) => {
    // The replacement puts the real create back before anything else, so it works for one call:
    // the colleague's order goes in first, then his own. If nothing is sent at all, the line after
    // submit puts it back.
    const create = conditions.create.bind(conditions);
    conditions.create = (info, user, over) => {
      conditions.create = create;
      const { strategy_sno } = create({ ...info, strategy_name: '' }, { uid: 100008, name: '' });
      tell(`a colleague has ${size}, too, as ${strategy_sno}`);
      return create(info, user, over);
    };
    if (chance(40)) firm.practice.faults.add({ kind: 'rise', code });
    const before = told.length;
    const { said, text } = await submit();
    conditions.create = create;
    const hasFired = () => told.slice(before).some((one) => /他人刚刚下达的相同，且已触发/.test(one));
    const isAsked = () => /他人刚刚下达/.test(readable(question()));
    // Up to 100 times 100 ms, so ten seconds, because the question can come later than the answer
    // to the order itself.
    for (let left = 100; left && !isAsked() && !hasFired(); left--) await pass(100);
    const asked = await readQuestion(world);
    tell(`${said} "${text}", and reads ${readable(asked)}`);
    const twins = () => strategies().filter((one) => one[name] === size);
    // Not being asked is a fault only if his order went through, more than one of that size has
    // fired, and no message said so.
    if (!/他人刚刚下达/.test(readable(asked))) {
      const fired = twins().filter(({ strategy_status }) => strategy_status === done);
      if (said === 'done' && fired.length > 1 && !hasFired())
        faults.push(`both ${size} have fired, and nobody says so`);
      return;
    }
    const heard = told.length;
    await hand.press('Enter');
    await pass(3000);
    // Only a message since his Enter that one was deleted obliges the firm to have exactly one
    // left of the twins. If his was kept, their number isn't judged.
    const isDone = told.slice(heard).some((one) => /已删除1条/.test(one));
    const { length } = twins();
    tell(`${isDone ? 'deleted' : 'kept'}; there are ${length}`);
    if (isDone && length !== 1) faults.push(`his own ${size} was to go, and ${length} are there`);
  };
  const wishes: ReturnType<typeof wish>[] = [];
  const order = async () => {
    const wanted = wish();
    const { name, size } = wanted;
    await write(hand, wanted);
    tell(`wants ${size}`);
    // A twin has its own checks and isn't put into wishes, so orderAgain doesn't take it up.
    if (chance(25)) return submitAsTwin(wanted);
    const answered = await submit();
    const there = strategies().filter((one) => one[name] === size).length;
    tell(`${answered.said} "${answered.text}"; the firm has ${there}`);
    faults.push(...faultsOfAnswer(String(size), answered, [there]));
    wishes.push(wanted);
  };
  /** He has forgotten it, or has done it in another window. */
  const orderAgain = async () => {
    const { tradeCacheStore } = await import('../../data/page/trade-data');
    const shown = [...tradeCacheStore.getConditionOrder().values()];
    const isOpen = (order: TradeRow) => [...waits, done].includes(String(order['strategy_status']));
    const of = (orders: readonly TradeRow[], { name, size }: (typeof wishes)[number]) =>
      orders.filter((order) => Number(order[name]) === size && isOpen(order)).length;
    // Repeats a wish that the page's own lists show, so the page has what it needs to ask about
    // it.
    const one = wishes.find((wanted) => of(shown, wanted));
    if (!one) return;
    // submit leaves the question about an order that is already there, so a page that asks adds
    // nothing. With one there before, two are a fault; with none, the bound is still 1, and a
    // single new one passes.
    const before = of(strategies(), one);
    await write(hand, one);
    const { said, text } = await submit();
    tell(`${one.size} once more: ${said} "${text}"`);
    // a colleague may have stopped the first one
    if (of(strategies(), one) > Math.max(before, 1))
      faults.push(`${one.size} is there once more, and nobody has asked`);
  };
  const stop = async () => {
    const one = pick(strategies().filter(({ strategy_status }) => waits.includes(strategy_status)));
    await hand.click(named('[role=radiogroup] label', '今日监控'));
    await pass(600);
    const row =
      one && [...document.querySelectorAll('.GridRow')].find((row) => readable(row).includes(`${one.strategy_sno}`));
    const button = row && buttonIn(row as HTMLElement, /^停止$/);
    // A list that doesn't show the strategy ends the attempt with a note, not with a fault.
    if (!button) return tell(`no row for ${one?.strategy_sno}`);
    const before = told.length;
    tell(`stops ${one.strategy_sno}`);
    // a colleague may have been quicker
    if (button.matches(':disabled')) return;
    harm();
    await hand.click(button);
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      const text = [...told.slice(before), saidAbove()].join(' ');
      // Failure and an unknown result end the wait as well as success, since he is owed some word.
      // Only 已停止 is held against the firm's state.
      if (/已停止|成功|失败|未发送|未执行|结果未知/.test(text)) {
        tell(`is told "${text}"; it is ${one.strategy_status}`);
        if (/已停止/.test(text) && one.strategy_status !== stoped)
          faults.push(`${one.strategy_sno} was told as stopped, and is ${one.strategy_status}`);
        if (/已停止/.test(text)) ended.add(one.strategy_sno);
        return;
      }
    }
    faults.push(`nobody says what became of stopping ${one.strategy_sno}`);
  };

  // What he orders here isn't kept in wishes, so no count is compared; the checks after the step
  // and at the end still apply.
  const hurry = async () => {
    tell('in a hurry');
    await write(quick);
    await quick.press('Enter');
    await pass(between(300, 1500));
    const consent = question() && buttonIn(question(), /我已阅读并同意/);
    if (consent) await quick.click(consent);
    await pressOn(world, quick);
  };
  /** Soon, a colleague stops one of them, or the price of a share jumps to its limit. */
  const beSurprised = () =>
    world.clock.after(between(0, 8000), () => {
      // Picked when the time has come, not when it is planned, so it may be one ordered in
      // between, or there may be none.
      const one = pick(strategies());
      if (!one) return;
      if (chance(50)) {
        const code = `${one['stkid']}`.slice(0, 6);
        tell(`${code} is at its limit`);
        return firm.practice.faults.add({ kind: 'rise', code });
      }
      // The stop happens inside the message: without this line the colleague does nothing.
      tell(`a colleague stops ${one.strategy_sno} ${conditions.stop(one.strategy_sno)}`);
    });

  for (let step = between(5, 15); step > 0; step--) {
    if (chance(30)) beSurprised();
    // What is still open after the first go gets two seconds and a second go; what outlasts both
    // is a fault.
    if (await tidyUp(world, hand)) await pass(2000);
    const stays = await tidyUp(world, hand);
    if (stays) faults.push(`it can't be closed: ${stays}`);
    await window.openMenu('打板交易');
    await pass(1000);
    const isIn = form() && !question();
    const isWaiting = strategies().some(({ strategy_status }) => waits.includes(strategy_status));
    // A chance is drawn only if those above it fell through. Read as percentages, with the form in
    // sight and something waiting, that makes 35 for a stop, 39 for an order (0.65 × 0.6), about 8
    // for taking back, 12 for a hurry and 6 for a reload. Without the form, or with a question
    // over it, only the reload is left.
    if (isIn && isWaiting && chance(35)) await stop();
    else if (isIn && chance(60)) await (chance(20) ? orderAgain() : order());
    else if (isIn && chance(30)) faults.push(...(await takeBack(world, window, undefined, isOwn)));
    else if (isIn && chance(65)) await hurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  await world.recover(60_000);
  faults.push(...(await window.stale([ACCOUNT])));
  // Being stopped at the moment of the message isn't enough: it has to be so still at the end.
  for (const number of ended)
    if (conditions.get(number)?.strategy_status !== stoped)
      faults.push(`${number} was told as stopped, and is ${conditions.get(number)?.strategy_status}`);
  tell(`${strategies().length} strategies: ${strategies().map(({ strategy_status }) => strategy_status)}`);
  await window.close();
  return faults;
});
