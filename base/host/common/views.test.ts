import { beforeEach, expect, test, vi } from 'vitest';
import { settle, testBus } from '../../../shared/common/bus.testing';
import { createSystemDict } from '../../../shared/common/system-dict';
import type { Ipc } from '../../../shell/common/types';
import { BaseCache } from '../../backend/common/base-info/cache';
import { type ApiMessage, callOf } from '../../backend/common/envelope';
import { MsgManager } from '../../backend/common/msg-manager';
import { SessionRecord } from '../../backend/common/session-record';
import { ManualClock } from '../../core/common/clock';
import { IPC_EVENTS, viewChannels } from '../../core/common/ipc-events';
import { buildBaseCacheInfo, mergeBaseCacheInfo } from './base-cache-info';
import { answersToCalls, ViewMessages } from './view-calls';
import { answersToListeners, WindowEvents } from './view-events';
import { ViewGroup } from './view-group';
import { answerParts } from './view-held';
import { ViewManager } from './view-manager';
import { ViewMessenger } from './view-messages';

// Vitest lifts this call above the imports, so the messengers already get the silent log when they
// load.
vi.mock('../../core/common/process-log', () => ({ processLog: { info() {}, warn() {}, error() {}, debug() {} } }));

const channels = viewChannels(1);
let bus: ReturnType<typeof testBus>;
let page: Ipc;
let clock: ManualClock;
let views: ViewManager;
let done: string[];
/**
 * What main answers to a select. It is read at the time of the call, so a test can put in a
 * pending promise and stop a show halfway.
 */
let selecting: Promise<boolean>;

beforeEach(() => {
  bus = testBus();
  clock = new ManualClock();
  done = [];
  selecting = Promise.resolve(true);
  const main = bus.place(0).ipc;
  page = bus.place(1).ipc;
  // 1 is the window's own place, so the first view gets 2. `openView` relies on view ids being
  // free places on the bus.
  let lastId = 1;
  main.handle(channels.create, (_event, options) => {
    // Thrown before the count goes up, so a failed view uses no id and the next one made is still
    // 2.
    if (Object(options).url === 'broken') throw new Error('broken');
    lastId++;
    return { viewId: lastId, webContentsId: lastId };
  });
  // Just the addresses with "otc" in them get a plugin id; the others get an index alone.
  main.handle(IPC_EVENTS.plugins.metaInfo, (_event, url) => ({
    index: 0,
    ...(/otc/.test(String(url)) && { id: 'otc' }),
  }));
  main.handle(channels.select, (_event, id) => {
    done.push(`select ${id}`);
    return selecting;
  });
  main.handle(channels.sendReadyEvent, (_event, id) => void done.push(`ready ${id}`));
  main.on(channels.hide, (_event, id) => void done.push(`hide ${id}`));
  const none = () => {};
  const webFrames = { create: async () => 0, has: () => false, show: none, hide: none, load: none, remove: none };
  views = new ViewManager({ ...messenger(), ipc: page, windowId: 1, isMainWindow: true, isView: false, webFrames });
  views.init();
});

/**
 * Not set back between tests. Window and pages draw from the same count, so no two requests share
 * a uid, as `newId` demands.
 */
let ids = 0;
const messenger = () => ({ clock, newId: () => `${++ids}` });

/** The page inside a view. */
function openView(id: number) {
  // Keeps one port and hands the other to window 1. Called again for the same id, it acts as a
  // page that was loaded anew: the window gets a new port for the same view.
  const { ipc } = bus.place(id);
  const line = new ViewMessenger(messenger(), `VEC_${id}`);
  const [mine, theirs] = ipc.createPorts();
  line.connect(mine);
  ipc.postMessage(IPC_EVENTS.window.viewMsgRequest, {}, [theirs], 1);
  return line;
}

test('one business id has one view, which is told where else to go', async () => {
  const [first, second] = await Promise.all([
    views.create({ url: 'plugins/t0#/a', bizId: 't0', active: false }),
    views.create({ url: 'plugins/t0#/b', bizId: 't0' }),
  ]);
  // Both calls start before either is done and still end in view 2. The first is not active, so
  // there is a single select.
  expect([first.viewId, second.viewId, done]).toEqual([2, 2, ['select 2']]);
  const heard: unknown[] = [];
  // The page opens after the second address was given, so the message had to wait for the port.
  // The listener is added before anything is awaited and misses nothing.
  openView(2).onMessage(({ topic, payload }) => heard.push(topic, payload));
  await settle();
  expect(heard).toEqual(['base.do.action', { action: 'replace', payload: { url: 'plugins/t0#/b' } }]);
});

test('a page without a business id goes by the id of its plugin, if that has one', async () => {
  const made = [];
  for (const url of ['/ob/otc/a.html', '/ob/otc/a.html#b', '/ob/own/a.html', '/ob/own/a.html', 'x'])
    made.push((await views.create({ url, active: false })).viewId);
  // Both otc pages share view 2, though one has a hash. The own page has no plugin id, so the same
  // address twice makes views 3 and 4.
  expect(made).toEqual([2, 2, 3, 4, 5]);
});

test('a view that is paused while it is being shown stays hidden', async () => {
  const { viewId } = await views.create({ url: 'x', active: false });
  let select = (_shown: boolean) => {};
  selecting = new Promise((resolve) => {
    select = resolve;
  });
  const showing = views.show(viewId);
  // Lets the show get as far as the pending select, so that the hide falls in the middle of it.
  await settle();
  const hiding = views.hide(viewId, true);
  select(true);
  expect([await showing, await hiding, await views.show(viewId)]).toEqual([false, true, false]);
  await settle();
  // One select for two shows: the last show, after the pause, never reaches main.
  expect(done).toEqual(['select 2', 'hide 2', 'hide 2']);
});

test('what a view says counts as its own, whatever name it gives itself', async () => {
  for (const bizId of ['a', 'b']) await views.create({ url: 'x', bizId, active: false });
  views.answer('who', (_payload, view) => view.options.bizId);
  const second = openView(3);
  second.postMessage({ topic: 'note' });
  // From here on its messages carry the other view's name in `from`. The answer must still be "b",
  // because the port decides whose they are.
  Object.assign(second, { id: 'vmc-VEC_2' });
  const senders: number[] = [];
  views.onMessage(({ viewId }) => senders.push(viewId));
  expect((await second.request({ topic: 'who' })).payload).toBe('b');
  // the page was loaded again
  expect((await openView(3).request({ topic: 'who' })).payload).toBe('b');
  expect(new Set(senders)).toEqual(new Set([3]));
});

test('a request without an answer ends with a timeout, after as many attempts as were asked for', async () => {
  await views.create({ url: 'x', bizId: 'a', active: false });
  const heard: string[] = [];
  openView(2).onMessage(({ uid }) => heard.push(uid));
  // Two retries and the last attempt make three, each with a time limit of 1000 of its own.
  const reply = views.find(2)?.vmc.request({ topic: 'x' }, 1000, 2);
  // The next attempt starts its timer only after the one before has timed out, so a single advance
  // of 3000 would end just the first.
  for (let attempt = 0; attempt < 3; attempt++) {
    await settle();
    clock.advance(1000);
  }
  expect((await reply)?.payload).toEqual({ errcode: -1, errno: -1, errmsg: 'timeout', data: [] });
  // Each attempt has a new uid, so a late reply to an earlier one finds no entry in `answers` and
  // cannot settle a later one.
  expect(new Set(heard).size).toBe(3);
});

/** The message manager of the page in a view, and its window's, which hands its calls to `send`. */
async function connectView(send: (payload: ApiMessage['payload'], left?: number) => void) {
  await views.create({ url: 'x', bizId: 'a', active: false });
  const never = () => ({ dispose() {} });
  const user = new SessionRecord();
  // Set on the window's session alone. The pages get empty records, so a session id in a call that
  // is sent must come from the window.
  Object.assign(user.PB_GPARAMS, { g_userid: 7, g_sessionid: 's' });
  const host = { clock, env: {} };
  const road = { send, onUnsent: never, onReadyChange: never };
  const messages = new MsgManager(user, { ...host, road });
  answerParts(views, {
    ...answersToCalls(messages, clock),
    ...answersToListeners({ messages: (event, tell) => messages.on(event, tell) }),
  });
  // Each call is a fresh page in view 2, with its own port, session and listeners.
  const open = () => {
    const line = openView(2);
    const events = new WindowEvents(line, () => undefined);
    return new ViewMessages(new SessionRecord(), host, line, events);
  };
  return { messages, open };
}

const idOf = (payload: unknown) => callOf({ payload: payload as ApiMessage['payload'] }).reqmsgid;

test('a view’s calls have the window’s session and their own page, and their answers come back to who called', async () => {
  const sent: string[] = [];
  const { messages, open } = await connectView((payload) => {
    // The pattern also fixes the order: the window's session id comes before the page's menu id.
    expect(JSON.stringify(payload)).toMatch(/"g_sessionid":"s".*"g_third_menuid":12/);
    sent.push(idOf(payload));
  });
  const view = open();
  view.bindPBGParams({ g_third_menuid: 12 });
  const answered = vi.fn();
  const requests = [1, 2].map((a) => view.callBiz(44052, { a }, answered));
  await settle();
  expect(sent).toEqual(requests.map(({ msgID }) => msgID));
  // Only the second call is answered, so a single callback with that request shows that answers
  // are matched by id.
  messages.receiveAnswer({ reqmsgid: sent[1], errcode: 0, data: [] });
  await settle();
  expect(answered.mock.calls).toEqual([[requests[1], { reqmsgid: sent[1], errcode: 0, data: [] }]]);
});

// The second value is how long the window is busy. Without options a call counts as late after
// 120000, the same as `requestTimeout`.
test.each([
  [{ timeout: 5000, givesUpAfter: 5000 }, 5000],
  [{ timeout: 5000 }, 5000],
  [{}, 120_000],
])(
  'a view’s call with %j that a busy window gets too late is not sent, and its caller hears that',
  async (options, late) => {
    const send = vi.fn();
    const { open } = await connectView(send);
    const answered = vi.fn();
    open().callBiz(44052, {}, answered, options);
    // The clock moves before anything is awaited, so the call is still on its way when its time
    // runs out. Settling first would let the window send it.
    clock.advance(late);
    await settle();
    expect(send).not.toHaveBeenCalled();
    expect(answered.mock.calls[0]?.[1]).toMatchObject({ errcode: -1 });
  },
);

test('a view hears what happens in its window for as long as it listens and lives', async () => {
  const { messages, open } = await connectView(() => {});
  const heard: unknown[] = [];
  const view = open();
  const listening = [1, 2].map((n) => view.on('orders', (value) => heard.push([n, value])));
  const tell = async (value: unknown) => {
    // The first wait lets a new or ended subscription reach the window before the event; the one
    // after it lets the event reach the page.
    await settle();
    messages.emit('orders', value);
    await settle();
  };
  await tell('a');
  listening[0]?.dispose();
  await tell('b');
  expect(heard).toEqual([
    [1, 'a'],
    [2, 'a'],
    [2, 'b'],
  ]);
  // its page is loaded anew and listens to nothing yet
  open();
  // The listeners of the earlier page were not disposed, yet the count stays at 3: they ended with
  // their page.
  await tell('c');
  expect(heard).toHaveLength(3);
});

test('that a view’s page has died is heard at once, not when the next one begins', async () => {
  await views.create({ url: 'x', bizId: 'a', active: false });
  const { ipc, leave } = bus.place(2);
  const [mine, theirs] = ipc.createPorts();
  // A bare port is enough here, since a record with a text as its topic counts as a message.
  mine.postMessage({ topic: 'note' });
  ipc.postMessage(IPC_EVENTS.window.viewMsgRequest, {}, [theirs], 1);
  await settle();
  const left: number[] = [];
  views.onPageLeft((viewId) => left.push(viewId));
  // No new page is opened afterwards, so the news can come only from the old one's end.
  leave();
  await settle();
  expect(left).toEqual([2]);
});

test('a view that was loaded ahead begins when it is first opened', async () => {
  const group = new ViewGroup(views);
  await group.createView({ url: 'x', bizId: 't0' }, true, true);
  // Loaded ahead, the view is neither selected nor told it is ready. Both happen at the next call,
  // which gives the business id alone.
  expect([done, group.findView('t0')?.isPreload]).toEqual([[], true]);
  await group.createView({ bizId: 't0' });
  expect([done, group.findView('t0')?.isPreload]).toEqual([['select 2', 'ready 2'], false]);
  await group.pause();
  // The two are awaited in turn: with false the paused view stays hidden, and the plain call after
  // it shows the view.
  expect([await group.showView('t0', false), await group.showView('t0')]).toEqual([false, true]);
});

test('a view that cannot be made does not keep the others on show', async () => {
  const group = new ViewGroup(views);
  await expect(group.createView({ url: 'broken', bizId: 'a' })).rejects.toThrow('broken');
  await group.createView({ url: 'x', bizId: 'b' });
  await group.hideView('ALL');
  await settle();
  expect(done).toEqual(['select 2', 'hide 2']);
});

test('a view knows what its window knows, without the securities', () => {
  const user = new SessionRecord();
  user.PB_USERINFO.uid = 7;
  const cache = new BaseCache();
  cache.data.userCode = 'U7';
  const source = { user, cache, dict: createSystemDict(), skin: () => 'light', timeDiff: () => 3 };
  // `stockInfo` is asked for by name and is still left out of the result.
  const info = buildBaseCacheInfo(source, { cacheKeys: ['userCode', 'stockInfo'] });
  expect([Object.keys(info.cache), buildBaseCacheInfo(source, { user: false }).user]).toEqual([['userCode'], {}]);
  // Not valid JSON. The merge must get past it without throwing and still bring over the user and
  // `userCode`.
  info.cache['broken'] = '{';
  const target = { user: new SessionRecord(), cache: new BaseCache(), dict: createSystemDict() };
  mergeBaseCacheInfo(info, target);
  expect([target.user.PB_USERINFO.uid, target.cache.data.userCode]).toEqual([7, 'U7']);
});
