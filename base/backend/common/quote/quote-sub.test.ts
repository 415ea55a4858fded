/*
 * Checks how QuoteSub makes one stream of quotes out of two levels, first on fake engines alone
 * and later through a whole view. `engine` makes a level that a test can let speak, fail or wait,
 * and `both` puts two of them behind one QuoteSub that prefers level 2. `viewOf` adds a window
 * that answers a view over a message line, so that hiding, showing and logins go through
 * openViewQuoteSub. Time there comes from a ManualClock and moves only when a test advances it.
 * The tests of the configuration and of `choose` need no engine.
 */
import { expect, it } from 'vitest';
import { ManualClock } from '../../../core/common/clock';
import { Emitter } from '../../../core/common/lifecycle';
import type { TradeRow } from '../../../core/common/trade/row';
import { ActionTypes } from '../../../core/common/vocabulary/events';
import type { OnQuote, QuoteEngine, SubResult } from './engine';
import { openViewQuoteSub } from './open-quote-sub';
import { QuoteSub } from './quote-sub';
import { choose, levelsIn, readRaceConfig } from './race';
import { level2Messages, type ViewMessage, ViewQuotes } from './view-quotes';

/** An engine in which one may look, and which one may tell to fail or to take its time. */
function engine(name: string) {
  const running = new Map<string, OnQuote>();
  let count = 0;
  const state = { isDown: false, wait: Promise.resolve(), tell: (_status: TradeRow) => {} };
  const quotes: QuoteEngine = {
    async sub({ code }, onData, onStatus): Promise<SubResult> {
      // Kept before the wait, so that a test can report a fault while the subscription has no id
      // yet. Each new subscription replaces it, so `tell` reaches only the latest one.
      state.tell = onStatus;
      await state.wait;
      // Looked at after the wait, so a level may still go down meanwhile. An answer without a
      // subId means that the engine has nothing to give.
      if (state.isDown) return {};
      // The count makes each id new: the same instrument gets 600000_level1_1 and, when begun
      // again, 600000_level1_2. Tests tell an old subscription from its successor by that.
      const subId = `${code}_${name}_${++count}`;
      running.set(subId, onData);
      return { subId };
    },
    unsub: (subId) => running.delete(subId),
  };
  const say = (text: string) => {
    for (const onData of running.values()) onData({ text });
  };
  return { ...quotes, state, running, say };
}

const stock = { code: '600000', market: '1', type: 'order' };

function both() {
  const [level1, level2] = [engine('level1'), engine('level2')];
  const quotes = new QuoteSub({ level1, level2 }, ['level2', 'level1']);
  const heard: unknown[] = [];
  const onData: OnQuote = ({ text }) => void heard.push(text);
  return { level1, level2, quotes, heard, onData };
}

it('hears the active level, the other one when that has nothing, and a later one after a change', async () => {
  const { level1, level2, quotes, heard, onData } = both();
  level2.state.isDown = true;
  const { subId = '' } = await quotes.sub(stock, onData);
  expect(subId).toContain('level1');
  level1.say('ordinary');
  level2.state.isDown = false;
  await quotes.changeQuote('level2');
  // Level 2 is active now but has said nothing yet, so level 1 still counts. It falls silent only
  // after the first price of level 2.
  level1.say('still');
  level2.say('better');
  level1.say('unheard');
  expect(heard).toEqual(['ordinary', 'still', 'better']);
  // The id is the one level 1 gave at the start, yet it ends the subscriptions at both levels.
  expect(await quotes.unsub(subId)).toBe(true);
  expect([level1.running.size, level2.running.size]).toEqual([0, 0]);
});

it('has prices of one level while the other waits for its login, and what that told last when the other fails', async () => {
  const { level1, level2, quotes, heard, onData } = both();
  const statuses: unknown[] = [];
  let logIn = () => {};
  level2.state.wait = new Promise((resolve) => {
    logIn = resolve;
  });
  const subscribing = quotes.sub(stock, onData, ({ errno }) => statuses.push(errno));
  // Lets level 1 get past its own wait, which is already resolved. Without this turn nothing would
  // be running there and "early" would reach nobody.
  await Promise.resolve();
  level1.say('early');
  logIn();
  await subscribing;
  level2.say('better');
  level1.say('unheard');
  level2.state.tell({ errno: 3 });
  // "unheard" was held back while level 2 served, and is told once that fails, because level 1
  // itself is in order. The caller gets no status until both levels have failed.
  expect([heard, statuses]).toEqual([['early', 'better', 'unheard'], []]);
  level1.state.tell({ errno: 4 });
  expect(statuses).toEqual([4]);
});

it('tells apart what counts and what the other level says', async () => {
  const { level1, level2, quotes, heard, onData } = both();
  const aside: unknown[] = [];
  // The fourth argument hears what doesn't count. "ordinary" isn't among it, since level 2 had not
  // spoken by then.
  await quotes.sub(stock, onData, undefined, ({ text }) => aside.push(text));
  level1.say('ordinary');
  level2.say('better');
  level1.say('suspended');
  expect([heard, aside]).toEqual([['ordinary', 'better'], ['suspended']]);
});

it('never tells again what a level said before it failed', async () => {
  const { level1, level2, quotes, heard, onData } = both();
  await quotes.sub(stock, onData, ({ errno }) => heard.push(errno));
  level1.say('before');
  level1.state.tell({ errno: 3 });
  level2.say('better');
  level1.state.tell({ errno: 0 });
  // "before" is not repeated here, although level 1 is in order again: it was said before that
  // level failed and may be out of date. So the caller is told of the fault instead.
  level2.state.tell({ errno: 4 });
  // nobody has another price
  expect(heard.splice(0)).toEqual(['before', 3, 'better', 0, 4]);
  level1.say('after');
  level2.state.tell({ errno: 0 });
  // Level 2 is back but has no new price yet, so level 1 goes on counting until "better again".
  level1.say('still');
  level2.say('better again');
  expect(heard).toEqual(['after', 0, 'still', 'better again']);
});

it('begins one anew that has failed meanwhile, and leaves one alone that has come back', async () => {
  const { level1, quotes, heard, onData } = both();
  const statuses: unknown[] = [];
  await quotes.sub({ ...stock, market: 'F' }, onData, ({ errno }) => statuses.push(errno));
  const [first] = level1.running.keys();
  level1.state.tell({ errno: 3 });
  level1.state.tell({ errno: 0 });
  // The fault was taken back before the retry, so the subscription must keep its id. After the
  // second fault it gets another id and the old one is ended, or "once" would be heard twice.
  await quotes.retry('level1');
  expect([...level1.running.keys()]).toEqual([first]);
  level1.state.tell({ errno: 3 });
  await quotes.retry('level1');
  expect([level1.running.size, level1.running.has(first!)]).toEqual([1, false]);
  level1.say('once');
  expect([heard, statuses]).toEqual([['once'], [3, 0, 3]]);
});

it('ends one subscription without touching another of the same instrument', async () => {
  const { level2, quotes, heard, onData } = both();
  const [one, other] = await Promise.all([quotes.sub(stock, onData), quotes.sub(stock, onData)]);
  await quotes.unsub(one.subId ?? '');
  expect(await quotes.unsub(one.subId ?? '')).toBe(false);
  level2.say('still');
  expect(heard).toEqual(['still']);
  await quotes.unsub(other.subId ?? '');
  expect(level2.running.size).toBe(0);
});

it('rests while the view is hidden, also what was on its way then, and keeps the callers’ ids', async () => {
  const { level1, level2, quotes, heard, onData } = both();
  const { subId = '' } = await quotes.sub(stock, onData);
  let arrive = () => {};
  // Set after the first subscription, so only the second one is held up at level 2.
  level2.state.wait = new Promise((resolve) => {
    arrive = resolve;
  });
  const late = quotes.sub({ ...stock, code: '000001' }, onData);
  // The second subscription is still on its way here. When it arrives after the hiding it must be
  // ended too, or level 2 would keep one running for a hidden view.
  await quotes.setHidden(true);
  arrive();
  await late;
  expect([level1.running.size, level2.running.size]).toEqual([0, 0]);
  await quotes.setHidden(false);
  expect([level1.running.size, level2.running.size]).toEqual([2, 2]);
  level2.say('shown');
  expect(heard).toEqual(['shown', 'shown']);
  // Showing the view made new subscriptions with new engine ids, but the caller's old id still has
  // to find its own.
  await quotes.unsub(subId);
  expect([...level2.running.keys()].join()).toContain('000001');
});

it('subscribes to markets without a second level on the first alone', async () => {
  const { level1, level2, quotes, onData } = both();
  await quotes.sub({ ...stock, market: 'F' }, onData);
  expect([level1.running.size, level2.running.size]).toEqual([1, 0]);
});

// Text that can't be read, or that names no levels, leaves level 1 alone. "2,1" puts level 2
// first, but without the right to it only level 1 remains.
it.each([
  ['', true, ['level1']],
  ['broken', true, ['level1']],
  ['{}', true, ['level1']],
  ['{"optimumQuote":"2,1"}', true, ['level2', 'level1']],
  ['{"optimumQuote":"2,1"}', false, ['level1']],
])('reads the configuration %j', (text, canUseLevel2, levels) => {
  expect(levelsIn(readRaceConfig(text), canUseLevel2)).toEqual(levels);
});

const config = readRaceConfig('');
/**
 * One character for each span of time, the latest last: "111100" is a level that was lively and
 * has gone silent.
 */
const windows = (text: string) => [...text].map((one) => one === '1');

// Level 2 is the preferred one throughout. Its "111100" makes it lose to a lively level 1 but not
// to a silent one, and coming back takes more than the two last signs of "000011".
it.each([
  ['stays while both are lively', 'level2', '11', '111111', 'level2'],
  ['leaves a silent level', 'level2', '11', '111100', 'level1'],
  ['stays when both are silent, at noon', 'level2', '00', '111100', 'level2'],
  ['does not come back at the first sign', 'level1', '11', '000011', 'level1'],
  ['comes back to a steady level', 'level1', '11', '111111', 'level2'],
] as const)('%s', (_what, active, level1, level2, next) => {
  expect(choose(active, 'level2', { level1: windows(level1), level2: windows(level2) }, config)).toBe(next);
});

/** A view with its window, which has these engines. */
function viewOf(engines: Record<'level1' | 'level2', QuoteEngine>) {
  const clock = new ManualClock();
  const toView = new Emitter<ViewMessage>();
  const window = new ViewQuotes(clock, engines, (message) => toView.fire(message));
  const [hide, show] = [new Emitter<void>(), new Emitter<void>()];
  const line = {
    // The window knows this view as 5, and `drop(5)` at the end of the last test relies on the
    // same number.
    request: async (message: ViewMessage) => ({ ...message, payload: await window.answer(message, 5) }),
    onTopic: (topic: string, listener: (message: ViewMessage) => void) =>
      toView.event((message) => message.topic === topic && listener(message)),
  };
  return { clock, toView, window, hide, show, view: { line, onHide: hide.event, onShow: show.event } };
}

it('tells a view that comes back that its prices are old until the next one comes, and why none does', async () => {
  const [level1, level2] = [engine('level1'), engine('level2')];
  const { clock, hide, show, view } = viewOf({ level1, level2 });
  const quotes = openViewQuoteSub(view, '', false, clock);
  const heard: unknown[] = [];
  await quotes.sub(
    stock,
    ({ text }) => void heard.push(text),
    ({ errmsg }) => void heard.push(errmsg),
  );
  level1.say('live');
  await clock.advanceAsync(1000);
  hide.fire();
  await clock.advanceAsync(1000);
  let answer = () => {};
  level1.state.wait = new Promise((resolve) => {
    answer = resolve;
  });
  show.fire();
  // Lets the request of the shown view reach the engine, so that `tell` belongs to the new
  // subscription and not to the one from before the hiding.
  await clock.advanceAsync(1);
  // the engine says so before it has given the subscription a name
  level1.state.tell({ errno: 3, errmsg: '网络错误' });
  answer();
  await clock.advanceAsync(1000);
  expect(heard.splice(0)).toEqual(['live', '等待行情', '网络错误']);

  hide.fire();
  await clock.advanceAsync(1000);
  level1.state.isDown = true;
  show.fire();
  await clock.advanceAsync(1000);
  // The same message may come more than once; the set leaves out repeats but keeps the order of
  // first appearance.
  expect([...new Set(heard)]).toEqual(['等待行情', '行情订阅失败']);
});

it('serves views by the window’s engines, never more often than five times a second and never less', async () => {
  const [level1, level2] = [engine('level1'), engine('level2')];
  const { clock, toView, window, hide, show, view } = viewOf({ level1, level2 });
  const quotes = openViewQuoteSub(view, '{"optimumQuote":"2,1","targetStock":"","setTimeCheck":1000}', true, clock);
  const heard: unknown[] = [];
  await quotes.sub(stock, ({ text }) => void heard.push(text));
  for (let at = 0; at < 1000; at += 50) {
    level1.say(String(at));
    await clock.advanceAsync(50);
  }
  // Prices come every 50 ms and go out every 200 ms, the latest one winning: of 0, 50, 100 and 150
  // only 150 is heard.
  expect(heard).toEqual(['150', '350', '550', '750', '950']);

  // a price that waits for its turn is old when a fault has overtaken it
  level1.say('old');
  level1.state.tell({ errno: 3 });
  await clock.advanceAsync(1000);
  expect(heard.splice(0)).not.toContain('old');
  level1.state.tell({ errno: 0 });

  // The right to level 2 isn't enough: the view subscribes there only once it hears of the login.
  const [login] = level2Messages({ type: ActionTypes.CHANGE_L2PLUS_LOGINSTATUS, data: { isLogin: true } });
  toView.fire(login!);
  await clock.advanceAsync(1);
  expect(level2.running.size).toBe(1);
  // On settings with the source "plus" the view lets level 2 go and doesn't take it back by
  // itself. The login payload is therefore handed in along with them, and level 2 has to be
  // running afterwards.
  const settings = { type: ActionTypes.CHANGE_L2PLUS_PANELINFO, data: { szL2Source: 'plus', num: 4 } };
  for (const message of level2Messages(settings, login!.payload)) toView.fire(message);
  await clock.advanceAsync(1);
  expect(level2.running.size).toBe(1);
  hide.fire();
  await clock.advanceAsync(1);
  expect([level1.running.size, level2.running.size]).toEqual([0, 0]);
  show.fire();
  await clock.advanceAsync(1);
  expect([level1.running.size, level2.running.size]).toEqual([1, 1]);
  window.drop(5);
  expect([level1.running.size, level2.running.size]).toEqual([0, 0]);
});
