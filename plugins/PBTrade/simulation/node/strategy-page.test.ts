/*
 * Simulates a user who begins strategy instances and operates on them, now with care and now in a
 * hurry, and holds what the page tells him against the firm's instances map. The careful deeds
 * wait for an outcome and note in ended what he was told has stopped or failed. Steps are drawn by
 * lot, with harm to some calls in between, and faults gathers what is wrong. Whether anything in
 * ended still trades is judged once, after the world has recovered.
 */
import { PB_LBM, strategyInstanceStatus, textOf } from '@ob/trade';
import { carelessHand } from './careless.testing';
import { buttonIn, canAgree, choose, labelled, readQuestion, saidAbove, tickRows, titleOf } from './dialogs.testing';
import { question, readable } from './layout.testing';
import { seen, tidyUp } from './order-form.testing';
import { openWindow, simulatePages } from './window.testing';

// Somebody runs strategies on the firm's platform, and pauses, stops and deletes what runs. None runs beside another one that he
// knows nothing of, and none that he was told has failed or ended.

const calls = [PB_LBM.STRATEGY_INSTANCE_MANAGE, PB_LBM.STRATEGY_INSTANCE_MANAGE, PB_LBM.STRATEGY_INSTANCE_QUERY];
/**
 * Simulated milliseconds, so ten minutes: run looks every 100 ms, up to 6000 times, before it
 * reports that nobody has told the outcome.
 */
const PATIENCE = 10 * 60_000;
const { running, pause } = strategyInstanceStatus;
const FORM = '新建策略实例';
/**
 * Stopping stands here twice, so it is drawn in two of five cases.
 */
const words = ['停止', '停止', '暂停', '恢复', '删除'];

simulatePages('strategy page', async (world) => {
  const { pick, between, chance, tell, pass, firm } = world;
  const { instances } = firm.practice.strategies;
  const window = await openWindow(world);
  const { hand, told } = window;
  const quick = carelessHand(world, hand);
  const faults: string[] = [];
  /** What he was told that has ended or never begun, by its number. */
  const ended = new Map<number, string>();
  const page = () => seen('.strategy-instances');
  // A paused instance counts as trading too: it can be resumed, so it hasn't ended.
  const trades = (sno: number) =>
    [running, pause].some((one) => one === textOf(instances.get(sno)?.['instance_status']));
  const working = () => [...instances.keys()].filter(trades);

  const openForm = async (by: typeof hand) => {
    await by.click(buttonIn(document.body, /^新建实例/));
    await pass(500);
    return titleOf(question()) === FORM ? question()! : undefined;
  };
  const run = async () => {
    const form = await openForm(hand);
    if (!form) return tell(`no form: ${saidAbove()}`);
    await choose(world, hand, labelled(form, '运行模式'), '仿真');
    // The numbers from before the start are kept, so that whatever is new afterwards can be put
    // down to this one press.
    const before = new Set(instances.keys());
    if (!(await readQuestion(world))) return;
    await hand.press('Enter');
    for (let left = PATIENCE; left > 0; left -= 100) {
      await pass(100);
      const asked = await readQuestion(world);
      if (!asked) continue;
      const text = readable(asked);
      // The page asks whether to begin one beside another that is like it. He declines, and
      // nothing is expected of this run.
      if (/重复提示/.test(titleOf(asked))) {
        tell(`leaves ${text}`);
        return hand.press('Escape');
      }
      if (titleOf(asked) !== '运行策略实例') {
        // The form may stand for a while with nothing to agree to, which means waiting on. Any
        // other question ends the run without a fault.
        if (asked === form && !canAgree(asked)) continue;
        return tell(`is left with ${text}`);
      }
      if (!/运行成功|运行失败|结果未知/.test(text)) continue;
      const own = [...instances.keys()].filter((sno) => !before.has(sno));
      tell(`${text}; there are ${own} ${own.map(trades)}`);
      // Only a told failure goes into ended. An unknown result promises nothing, so an instance
      // that runs after it is no fault.
      if (/运行失败/.test(text)) for (const sno of own) ended.set(sno, text);
      // Success must mean exactly one new instance: none would be a false report, and two a double
      // start.
      if (/运行成功/.test(text) && own.length !== 1) faults.push(`${own.length} were begun: ${text}`);
      return hand.press('Enter');
    }
    faults.push(`nobody says what became of it: ${saidAbove()}`);
  };
  const operate = async () => {
    const word = pick(words);
    const meant = working().filter(() => chance(60));
    if (!meant.length) return;
    const names = meant.map((sno) => textOf(instances.get(sno)!['instance_name']));
    if (!(await tickRows(hand, page(), names))) return;
    await hand.click(buttonIn(page(), new RegExp(`^${word}`)));
    const before = told.length;
    let isPressed = false;
    for (let left = 150_000; left > 0; left -= 100) {
      await pass(100);
      const asked = question();
      // The outcome may come as a passing message or in the dialog, so both are searched, but only
      // messages since the click count.
      const text = [...told.slice(before), readable(asked)].join(' ');
      if (isPressed && /成功|失败/.test(text)) {
        tell(`is told ${text}; ${meant.map(trades)}`);
        if (/停止|删除/.test(word) && /全部实例..成功/.test(text)) for (const sno of meant) ended.set(sno, text);
        // With no success told and no timeout among the reasons, at least one of the chosen must
        // still trade. If none does, the page has reported as failed what has in fact ended.
        if (/停止|删除/.test(word) && /成功0个/.test(text) && !/超时|未应答/.test(text) && !meant.some(trades))
          faults.push(`${meant} have ended, and he is told: ${text}`);
        return;
      }
      // About three seconds without a question mean that the click led to nothing, and he gives
      // up.
      if (!asked && !isPressed && left < 147_000) return;
      if (!asked || isPressed || !(await readQuestion(world))) continue;
      // He agrees only if the question names his word and his number of rows, such as 确定停止2个实例 for
      // two ticked ones. Otherwise he presses Escape and leaves.
      isPressed = text.includes(`确定${word}${meant.length}个实例`);
      tell(`${isPressed ? 'agrees to' : 'leaves'} ${text}`);
      await hand.press(isPressed ? 'Enter' : 'Escape');
      if (!isPressed) return;
    }
    faults.push(`nobody says what became of ${word} ${names}`);
  };
  const hurry = async () => {
    tell('in a hurry');
    const form = await openForm(quick);
    if (form && chance(80)) await choose(world, quick, labelled(form, '运行模式'), '仿真');
    const before = instances.size;
    for (let left = 20; left > 0; left--) {
      const [last, pause] = [question(), between(50, 1500)];
      await pass(pause);
      // The form wasn't there before the pause and the pause was under 450 ms, so he can't have
      // read it. With a pause of 300 ms, an Enter that leads on to the running dialog is a fault.
      const isUnread = titleOf(question()) === FORM && question() !== last && pause < 450;
      await hand.press('Enter');
      await pass(50);
      if (isUnread && titleOf(question()) === '运行策略实例')
        faults.push('nobody has read the form that has begun one');
    }
    tell(`has begun ${instances.size - before}`);
  };

  for (let step = between(4, 12); step > 0; step--) {
    if (chance(40)) world.harm(calls);
    // What the first attempt leaves open gets two seconds before the second. Only a dialog that
    // says it is still running or preparing may stay after that.
    if (await tidyUp(world, hand)) await pass(2000);
    const stays = await tidyUp(world, hand);
    if (stays && !/运行中|准备中/.test(stays)) faults.push(`it can't be closed: ${stays}`);
    if (!page()) {
      await window.openMenu('策略平台');
      await pass(500);
      await hand.click(buttonIn(document.body, /^策略交易/));
      await pass(1500);
    }
    if (chance(40)) await run();
    else if (chance(60)) await operate();
    else if (chance(50)) await hurry().catch(({ message }) => tell(`gave up: ${message}`));
    else await window.reload(world.isSudden());
    faults.push(...window.faults());
    await pass(pick([100, 1000, 15_000]));
  }
  // This must come before the check below: a start or stop that was held up may still take effect,
  // and ended is meant to hold for good.
  await world.recover(5 * 60_000);
  for (const [sno, text] of ended) if (trades(sno)) faults.push(`${sno} runs, and was told: ${text}`);
  tell(`${instances.size} instances, ${working().length} at work`);
  await window.close();
  return faults;
});
