/*
 * Checks the login store, the watcher base, the server switch and the colour test against small
 * fakes. The stateful ones are each driven through one sequence of events while callbacks write to
 * an array, so steps depend on those before them and the order of calls is compared too.
 */
import { expect, test, vi } from 'vitest';
import { MSG_EVENTS } from '../../backend/common/msg-events';
import { SessionRecord } from '../../backend/common/session-record';
import { isLight } from './colors';
import { EventBus } from './event-bus';
import { LoginInfoStore } from './login-info';
import { XCServerManager } from './server-switch';
import { WatcherBase } from './watcher';

// Vitest hoists this above the imports, so the modules under test already load with the silent
// log.
vi.mock('../../core/common/process-log', () => ({ processLog: { info() {}, warn() {}, error() {}, debug() {} } }));

test('a login ends the lock of trading, the end of the session ends the login', () => {
  const bus = new EventBus();
  // Bound because the store calls it as a method of messages, not of the bus.
  const messages = { event: MSG_EVENTS, on: bus.addEventListener.bind(bus) };
  const user = new SessionRecord();
  user.PB_GPARAMS.g_userid = 70001;
  const store = new LoginInfoStore({ messages: messages as never, user, stored: '{broken' });
  const heard: string[] = [];
  store.onTradeUnlock(() => heard.push('unlock'));
  store.onTradeLoginChange(() => heard.push('change'));
  bus.emit(MSG_EVENTS.loginFinish);
  store.lockTrade();
  expect([store.getTradeLogin(), store.getTradeLoginId(), store.isTradeLogin()]).toEqual([null, 70001, false]);
  bus.emit(MSG_EVENTS.loginFinish, { g_userid: 70002 });
  expect([store.getTradeLoginId(), store.isTradeLocked(), store.isLogin()]).toEqual([70002, false, false]);
  // Neither this message nor an expiry under ignoreForceLogout may end the login; the same expiry
  // ends it once the flag is off.
  bus.emit(MSG_EVENTS.basePbtrade, { type: 'trade.network' });
  user.PB_USERINFO.ignoreForceLogout = true;
  bus.emit(MSG_EVENTS.basePbtrade, { type: 'trade.session.expired' });
  expect(store.isTradeLogin()).toBe(true);
  user.PB_USERINFO.ignoreForceLogout = false;
  bus.emit(MSG_EVENTS.basePbtrade, { type: 'trade.session.expired' });
  expect([store.isTradeLogin(), heard]).toEqual([false, ['change', 'unlock', 'change']]);
});

test('a watcher follows one security at a time', () => {
  const calls: string[] = [];
  class Watcher extends WatcherBase {
    protected override onCreate = (...args: unknown[]) => void calls.push(args.join());
    protected override onStop = () => void calls.push('stop');
  }
  const watcher = new Watcher();
  watcher.set('1', '600519', 'day');
  watcher.set('0', '000001');
  watcher.set('', '');
  watcher.endWatch();
  // The old security stops before the next one starts, and the empty set followed by endWatch
  // gives one stop, not two.
  expect(calls).toEqual(['1,600519,day', 'stop', '0,000001', 'stop']);
});

test('only a switch flag that differs from the last one starts the counting anew', () => {
  const calls: string[] = [];
  const user = new SessionRecord();
  user.PB_USERINFO.uid = 5;
  const switches = new XCServerManager({
    user,
    messages: {
      resetMsgLastSno: (options) => void calls.push(options?.mMsgLastSno ? 'forget' : 'reset'),
      setMsgLastSno: (numbers) => void calls.push(`set ${numbers.length}`),
    },
    resetConnections: () => void calls.push('connect'),
  });
  const beat = (switch_flag: string | null) => switches.handleHeartbeatRes([{ userid: '5', switch_flag }]);
  switches.handleHeartbeatRes([]);
  beat('a');
  beat(null);
  beat('a');
  switches.onSubCheckSuccess({ 3: [{}] });
  beat('b');
  switches.onSubCheckSuccess({ 3: [{}] });
  // The first 'a' is only recorded, and null, a repeated 'a' and an early subscription answer add
  // no calls. 'b' gives connect and forget, the next answer gives set 1 and reset and clears the
  // change.
  expect([calls, switches.isXTServerChange]).toEqual([['connect', 'forget', 'set 1', 'reset'], false]);
});

// For greys the limit lies between 191 and 192.
test.each([
  ['rgb(192, 192, 192)', true],
  ['rgb(191, 191, 191)', false],
])('%s is light: %s', (color, light) => {
  expect(isLight(color)).toBe(light);
});
