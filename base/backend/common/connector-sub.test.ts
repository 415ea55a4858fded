import { expect, it } from 'vitest';
import { ManualClock } from '../../core/common/clock';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { PB_LBM, PB_TOPIC } from '../../core/common/vocabulary/function-ids';
import { type LbmResult, TIMED_OUT } from './calls';
import { CheckConnectorSubStatus, LOOK_ANEW } from './connector-sub';
import { MSG_EVENTS } from './msg-events';
import { MsgManager } from './msg-manager';
import { SessionRecord } from './session-record';

const nothing = () => ({ dispose() {} });
const counts = { keys: ['pidCounts'], rows: [['2']], colnum: 1, rownum: 1 };

/** A login whose firm refuses the records as often as there are errors. */
function open(errcodes: number[] = []) {
  const clock = new ManualClock();
  const heard: string[] = [];
  const road = { send() {}, onUnsent: nothing, onReadyChange: nothing };
  const messages = new MsgManager(new SessionRecord(), { clock, env: {}, road });
  messages.on(messages.event.loginFinish, () => heard.push('loginFinish'));
  const api = {
    callLBM: (funcid: unknown) => void (funcid === PB_LBM.CHECK_CONNECTOR_SUB_STATUS && heard.push('check')) as never,
    writeOBLog: (text: unknown) => void heard.push(String(text)),
    async callLBMAsync(funcid: unknown) {
      heard.push(funcid === PB_LBM.LOAD_INFO_SUB ? 'load' : 'other');
      return { errcode: errcodes.shift() ?? 0, errmsg: '', jdata: { data: [{}, counts] } } as unknown as LbmResult;
    },
  };
  const status = new CheckConnectorSubStatus({
    ...{ clock, api, messages, isOwn: () => true },
    showMessage: () => void heard.push('told'),
    onSubscribed: () => void heard.push('subscribed'),
  });
  const confirm = async () => {
    messages.emit(PB_TOPIC.MSG_PUB, { topic: 'connector.sub.status', data: [{ status: '1' }] });
    await clock.advanceAsync(1);
  };
  /** The firm has sent the records of these accounts. */
  const complete = (...accounts: number[]) => {
    const data = accounts.map((projectid) => ({ projectid }));
    messages.emit(PB_TOPIC.FINAL, { topic: 'records.complete', data: { data } });
  };
  return { clock, heard, messages, status, confirm, complete };
}

const modes = { miniMode: 0, lightMode: 0 } as const;

it('ends the login and asks for the records once, when the back end has confirmed', async () => {
  const { clock, heard, messages, status, confirm, complete } = open();
  await confirm();
  status.login(modes);
  await clock.advanceAsync(2500);
  await confirm();
  await confirm();
  complete();
  await clock.advanceAsync(60_000);
  expect(heard).toEqual(['check', 'check', 'loginFinish', 'load', 'subscribed']);
  expect(messages.user.VELTA_PID_COUNTS).toMatchObject({ pidcounts: '2' });
});

it('does the same after ten seconds of silence, and takes no later word for another login', async () => {
  const { clock, heard, messages, status, confirm } = open();
  messages.user.PB_GPARAMS.g_sessionid = 'secret';
  status.login(modes);
  await clock.advanceAsync(9999);
  expect(heard.splice(0)).toEqual(Array(5).fill('check'));
  await clock.advanceAsync(1);
  await confirm();
  expect(heard).toEqual([expect.stringContaining('Failed!'), 'loginFinish', 'load', 'subscribed']);
  expect(heard.join()).not.toContain('secret');
});

it('another server is asked for the records as well, which is no other login', async () => {
  const { heard, status, confirm } = open();
  status.serverChanged();
  status.login(modes);
  await confirm();
  heard.length = 0;
  status.serverChanged();
  await confirm();
  expect(heard).toEqual(['check', 'load', 'subscribed']);
});

it('says whether the records are there, and whether they may be old', async () => {
  const { clock, status, confirm, complete } = open();
  const states: string[] = [];
  status.onRecordsChange((state) => states.push(state));
  status.login(modes);
  await confirm();
  complete();
  // a line that is soon back, and one that stays away for a while
  for (const gap of [900, 3000]) {
    status.lineChanged(false);
    clock.advance(gap);
    status.lineChanged(true);
    clock.advance(10_000);
  }
  expect(states.splice(0)).toEqual(['complete', 'behind', 'complete']);
  status.serverChanged();
  status.lineChanged(false);
  clock.advance(2000);
  complete();
  expect(states).toEqual(['loading', 'behind']);
});

it('takes the records for complete once the firm has sent what was missed, however often it has to be asked', async () => {
  const { clock, status, confirm, heard, complete } = open([0, 5, 5]);
  status.login(modes);
  await confirm();
  complete();
  status.lineChanged(false);
  clock.advance(2000);
  status.lineChanged(true);
  heard.length = 0;
  void status.loadMissing({});
  await clock.advanceAsync(9999);
  expect([status.records, heard]).toEqual(['behind', ['other', 'other']]);
  await clock.advanceAsync(1);
  expect([status.records, heard]).toEqual(['complete', ['other', 'other', 'other']]);
});

it('says that records may be old when the firm doesn’t send what was missed in a gap that nobody was told of', async () => {
  const { clock, status, confirm, complete } = open([0, 5, 5, 5]);
  status.login(modes);
  await confirm();
  complete();
  status.lineChanged(false);
  clock.advance(100);
  status.lineChanged(true);
  void status.loadMissing({});
  await clock.advanceAsync(6000);
  expect(status.records).toBe('behind');
  await clock.advanceAsync(10_000);
  expect([status.records, status.isCurrent]).toEqual(['complete', true]);
});

it('says when nothing is missing any more, also after a gap that nobody was told of', async () => {
  const { clock, status, confirm, complete } = open([0, 5]);
  let told = 0;
  status.onCurrent(() => told++);
  status.login(modes);
  await confirm();
  expect([status.isCurrent, told]).toEqual([false, 0]);
  complete();
  expect([status.isCurrent, told]).toEqual([true, 1]);
  status.lineChanged(false);
  clock.advance(100);
  status.lineChanged(true);
  void status.loadMissing({});
  await clock.advanceAsync(4999);
  expect([status.records, status.isCurrent, told]).toEqual(['complete', false, 1]);
  await clock.advanceAsync(1);
  expect([status.isCurrent, told]).toEqual([true, 2]);
  // it is also asked while the line is there, and then nothing has to be looked at anew
  const asking = status.loadMissing({});
  expect(status.isCurrent).toBe(true);
  await asking;
  expect(told).toBe(2);
});

it('says up to when the firm has told everything, once that has had time to arrive', async () => {
  const { clock, status, confirm, complete } = open([0, 5]);
  const told: number[] = [];
  status.onTold((at) => told.push(at));
  status.login(modes);
  const loaded = clock.passed();
  await confirm();
  clock.advance(500);
  complete();
  expect(told).toEqual([]);
  clock.advance(5000);
  expect(told.splice(0)).toEqual([loaded]);
  // the first question fails, the second is asked five seconds later
  const asked = clock.passed();
  void status.loadMissing({});
  await clock.advanceAsync(5000);
  await clock.advanceAsync(5000);
  expect(told.splice(0)).toEqual([asked + 5000]);
  // answered, and then the line breaks before the pushes are there
  void status.loadMissing({});
  await clock.advanceAsync(1000);
  for (const isThere of [false, true]) status.lineChanged(isThere);
  await clock.advanceAsync(5000);
  expect(told).toEqual([]);
  void status.loadMissing({});
  await clock.advanceAsync(5000);
  expect(told).toHaveLength(1);
  // another server sends nothing, however gladly it answers, until it has been asked for all; it may have been there before
  void status.loadMissing({});
  await clock.advanceAsync(1000);
  status.serverChanged();
  void status.loadMissing({});
  await clock.advanceAsync(3000);
  expect(told).toHaveLength(1);
  await confirm();
  complete();
  clock.advance(5000);
  expect(told).toHaveLength(2);
});

it('an account that is silent though it is asked for its last push is told of before anybody takes its records for whole', async () => {
  const { clock, messages, status, confirm, complete } = open();
  const told: unknown[] = [];
  status.onUnheard((accounts) => told.push(...accounts));
  status.onTold(() => told.push('whole'));
  status.onCurrent(() => told.push('current'));
  status.login(modes);
  await confirm();
  complete();
  await clock.advanceAsync(5000);
  const ask = async (silent?: string) => {
    told.length = 0;
    const rows = Object.entries({ 1001: 7, 1002: 3, 1003: 0 });
    void status.loadMissing({ reportsno: { keys: ['recvid', 'lastsno'], rows } });
    await clock.advanceAsync(100);
    const heard = ['1001', '1002'].filter((account) => account !== silent);
    for (const projectid of heard)
      messages.emit(PB_TOPIC.FINAL, { topic: 'account.heard', data: { data: [{ projectid }] } });
    const isCurrent = status.isCurrent;
    await clock.advanceAsync(5000);
    return [isCurrent, ...told];
  };
  expect(await ask()).toEqual([true, 'whole']);
  // no push of the third one can be asked for
  for (const isThere of [false, true]) status.lineChanged(isThere);
  expect(await ask()).toEqual([true, '1003', 'current', 'whole']);
  // also when that one changes hands while the firm is being asked
  const asked = ask();
  messages.emit(MSG_EVENTS.dataChange, [{ funcid: PB_LBM.CACHE_ASSET, projectid: 1003 }]);
  await asked;
  expect(await ask()).toContain('1003');
  // or while it is being loaded
  void status.loadProjects(['1003']);
  await clock.advanceAsync(1);
  messages.emit(MSG_EVENTS.dataChange, [{ funcid: PB_LBM.CACHE_ASSET, projectid: 1003 }]);
  expect(await ask()).not.toContain('1003');
  complete(1003);
  expect(await ask()).toContain('1003');
  // one that its user hadn't just when all were subscribed has no number at all
  messages.emit(MSG_EVENTS.dataChange, [{ funcid: PB_LBM.CACHE_ASSET, projectid: 1004 }]);
  expect(await ask()).toEqual([true, '1004', 'current', 'whole']);
  for (const _ of [1, 2]) {
    messages.emit(MSG_EVENTS.dataChange, [{ funcid: PB_LBM.CACHE_ASSET, projectid: 1002 }]);
    expect(await ask('1002')).toEqual([false, '1002', 'current', 'whole']);
  }
  // a firm may repeat nothing: it isn't asked for the same records all day, also when new ones come
  for (const _ of [1, 2]) {
    messages.emit(PB_TOPIC.FINAL, { topic: 'account.heard', data: { data: [{ projectid: '1002' }] } });
    expect(await ask('1002')).toEqual([true, 'whole']);
  }
});

it('asks anew now and then for what the firm says only once: a line may have been silent for too short a time to be noticed', async () => {
  const { clock, messages, status, confirm } = open();
  const asked: string[] = [];
  messages.on<readonly TradeRow[]>(MSG_EVENTS.dataChange, (rows) => {
    asked.push(...rows.map((row) => textOf(row['event_name'])));
  });
  messages.on(MSG_EVENTS.lineBack, () => asked.push('others'));
  const wait = async () => {
    asked.length = 0;
    // all the while records of the day come
    for (let parts = 0; parts < 20; parts++) {
      messages.emit(PB_TOPIC.FINAL, { topic: 'instr', mpoint: '1', data: [] });
      await clock.advanceAsync(LOOK_ANEW / 20);
    }
    return asked;
  };
  expect(await wait()).toEqual([]);
  status.login(modes);
  await confirm();
  // orders would wait for workflows that are said to have changed
  expect(await wait()).toEqual(['asset', 'others']);
  // nobody thinks for that that records are missing
  expect(status.records).toBe('loading');
  status.lineChanged(false);
  expect(await wait()).toEqual([]);
  status.lineChanged(true);
  status.sessionEnded();
  expect(await wait()).toEqual([]);
});

it('a push that comes before anybody has asked for what was missed makes no records current', async () => {
  const { clock, messages, status, confirm, complete } = open();
  status.login(modes);
  await confirm();
  complete();
  const changes = [
    () => {
      for (const isThere of [false, true]) status.lineChanged(isThere);
    },
    () => messages.emit(MSG_EVENTS.dataChange, [{ funcid: PB_LBM.CACHE_ASSET, projectid: 1002 }]),
  ];
  const hear = () => messages.emit(PB_TOPIC.FINAL, { topic: 'account.heard', data: { data: [{ projectid: '1001' }] } });
  for (const change of changes) {
    const ask = () => status.loadMissing({ reportsno: { keys: ['recvid', 'lastsno'], rows: [['1001', 7]] } });
    await ask();
    hear();
    change();
    hear();
    // nor does what was asked before
    await clock.advanceAsync(4999);
    const before = status.isCurrent;
    await ask();
    hear();
    expect([before, status.isCurrent]).toEqual([false, true]);
  }
});

it("takes the end of some accounts' records for no more than that, whatever is asked for meanwhile", async () => {
  const { clock, heard, status, confirm, complete } = open();
  const told: number[] = [];
  status.onTold((at) => told.push(at));
  const completed = async () => {
    complete();
    await clock.advanceAsync(5000);
  };
  status.login(modes);
  await confirm();
  await completed();
  heard.length = told.length = 0;
  void status.loadProjects(['1001']);
  void status.load();
  await clock.advanceAsync(1000);
  expect([heard, status.records]).toEqual([['load'], 'loading']);
  await completed();
  expect([heard, status.records, told]).toEqual([['load', 'load', 'subscribed'], 'loading', []]);
  // all are on their way
  await status.loadProjects(['1001']);
  await completed();
  expect([heard.length, status.records, told.length]).toEqual([3, 'complete', 1]);
  // one that never ends keeps nobody from loading all
  void status.loadProjects(['1001']);
  await clock.advanceAsync(1);
  status.lineChanged(false);
  status.lineChanged(true);
  await status.load();
  expect(heard).toHaveLength(6);
});

it('a load of some accounts that was given up and is served late ends no load of all', async () => {
  const { clock, status, confirm, complete } = open([0, TIMED_OUT]);
  status.login(modes);
  await confirm();
  complete(1001, 1002, 1003);
  await status.loadProjects(['1001', '1002']);
  void status.load();
  await clock.advanceAsync(1000);
  complete(1001, 1002);
  expect(status.records).toBe('loading');
  // the third was taken from him meanwhile
  complete(1001, 1004);
  expect(status.records).toBe('complete');
});

it('records of some accounts are whole when the firm says so, and not when the line broke behind the first of them', async () => {
  const { clock, status, confirm, complete } = open();
  const ended = () => complete(1001);
  status.login(modes);
  await confirm();
  ended();
  for (const [end, isWhole] of [
    [() => status.lineChanged(false), false],
    [ended, true],
  ] as const) {
    const load = status.loadProjects(['1001']);
    await clock.advanceAsync(1);
    end();
    expect(await load).toBe(isWhole);
  }
});

it('records of an account are not whole because those of another one, whose load was given up, are', async () => {
  const { clock, status, confirm, complete } = open([0, TIMED_OUT]);
  status.login(modes);
  await confirm();
  complete(1001, 1002, 1003);
  expect(await status.loadProjects(['1001'])).toBe(false);
  const load = status.loadProjects(['1002']);
  await clock.advanceAsync(1);
  complete(1001);
  status.lineChanged(false);
  expect(await load).toBe(false);
});

it('records of many accounts that take a slow firm minutes are whole when they have come, and keep nobody from other loads', async () => {
  const { clock, heard, status, confirm, complete } = open();
  status.login(modes);
  await confirm();
  complete(1001, 1002, 1003, 1004);
  for (const isLineLost of [false, true]) {
    const [slow, next] = [status.loadProjects(['1001', '1002']), status.loadProjects(['1003'])];
    heard.length = 0;
    await clock.advanceAsync(61_000);
    expect(heard).toEqual(['load']);
    // accounts report one by one
    complete(1001, 1003);
    expect(await next).toBe(true);
    if (isLineLost) status.lineChanged(false);
    else complete(1002);
    expect([await slow, status.records]).toEqual([!isLineLost, 'complete']);
  }
});

it('records are not whole because those of others, which took a slow firm minutes, have come meanwhile', async () => {
  const { clock, status, confirm, complete } = open();
  const ended = async (...accounts: number[]) => {
    complete(...accounts);
    await clock.advanceAsync(1);
  };
  status.login(modes);
  await confirm();
  await ended(1001, 1002, 1003);
  const come: string[] = [];
  for (const accounts of [['1001'], ['1002', '1003']]) {
    void status.loadProjects(accounts).then((isWhole) => isWhole && come.push(...accounts));
  }
  await clock.advanceAsync(61_000);
  // accounts report one by one
  await ended(1001, 1002);
  expect(come).toEqual(['1001']);
  await ended(1003);
  expect(come).toEqual(['1001', '1002', '1003']);
});

it('who has only accounts left that were loaded by themselves still has his records complete', async () => {
  const { clock, status, confirm, complete } = open();
  const ended = async (...accounts: number[]) => {
    complete(...accounts);
    await clock.advanceAsync(1);
  };
  status.login(modes);
  await confirm();
  await ended(1001, 1002);
  void status.loadProjects(['1002']);
  await clock.advanceAsync(1);
  await ended(1002);
  await status.load();
  expect(status.records).toBe('loading');
  await ended(1002);
  expect(status.records).toBe('complete');
});

it('who has only accounts left whose load broke with the line waits for no second end', async () => {
  const { clock, heard, status, confirm, complete } = open([0, 0, 0, 0, TIMED_OUT]);
  const told: number[] = [];
  status.onTold((at) => told.push(at));
  const ended = async (...accounts: number[]) => {
    complete(...accounts);
    await clock.advanceAsync(5000);
  };
  const lose = () => {
    status.lineLost();
    for (const isThere of [false, true]) status.lineChanged(isThere);
  };
  status.login(modes);
  await confirm();
  await ended(1001, 1002);
  for (const load of [() => status.loadProjects(['1002']), () => status.load()]) {
    void load();
    await clock.advanceAsync(1);
    lose();
  }
  // all of them are asked for once more by themselves
  const asked = clock.passed();
  await clock.advanceAsync(1);
  await ended(1002);
  expect([status.records, told.at(-1), heard.filter((what) => what === 'load')]).toEqual([
    ...['complete', asked],
    Array(4).fill('load'),
  ]);
  // one without an answer is asked for on the next line as well, and may be served when it was given up
  await ended(1001, 1002);
  void status.loadProjects(['1002']);
  lose();
  await clock.advanceAsync(1);
  await status.load();
  await ended(1002);
  expect(status.records).toBe('loading');
  await ended(1002);
  expect(status.records).toBe('complete');
});

it('has all looked at anew that the firm may have changed while nobody heard it: until pushes come, and without a line', async () => {
  const { messages, status, confirm } = open();
  const changed: unknown[] = [];
  messages.on<{ event_name: string }[]>(MSG_EVENTS.dataChange, (rows) =>
    changed.push(...rows.map((row) => row.event_name)),
  );
  const drop = () => [false, true].forEach((isThere) => void status.lineChanged(isThere));
  drop();
  status.login(modes);
  expect(changed).toEqual([]);
  await confirm();
  status.lineChanged(true);
  expect(changed.splice(0)).toEqual(['fundworkflow', 'asset']);
  drop();
  expect(changed.splice(0)).toEqual(['fundworkflow', 'asset']);
  // another server may have changed it before it knew of this login
  status.serverChanged();
  await confirm();
  expect(changed.splice(0)).toEqual(['fundworkflow', 'asset']);
  status.sessionEnded();
  drop();
  expect(changed).toEqual([]);
});

it.each([
  ['asks again when the records do not come', [5], ['load', 'load', 'subscribed']],
  ['tells the user when they never do', [5, 5, 5], ['load', 'load', 'load', 'told']],
])('%s', async (_what, errcodes, expected) => {
  const { clock, heard, status, confirm } = open(errcodes);
  status.login(modes);
  await confirm();
  // while it asks, it needs not be asked
  void status.load();
  await clock.advanceAsync(20_000);
  expect(heard.slice(2)).toEqual(expected);
});

it('tells nobody to load them again whose session is over meanwhile', async () => {
  const { clock, heard, status, confirm } = open([5, 5, 5]);
  status.login(modes);
  await confirm();
  status.sessionEnded();
  await clock.advanceAsync(20_000);
  expect(heard.slice(2)).toEqual(['load']);
});

it('asks for the records again when nothing more comes of them, and less and less often', async () => {
  const { clock, heard, messages, status, confirm, complete } = open();
  status.login(modes);
  await confirm();
  const loads = () => heard.splice(0).filter((one) => one === 'load').length;
  const push = (mpoint: string) => messages.emit(PB_TOPIC.FINAL, { topic: 'instr', mpoint, data: [{ kid: 'i' }] });
  loads();
  // a whole day's takes minutes
  for (let passed = 0; passed < 120; passed += 20) {
    push('1');
    await clock.advanceAsync(20_000);
  }
  expect([loads(), status.records]).toEqual([0, 'loading']);
  // what only changes is none of them
  for (let passed = 0; passed < 20; passed += 5) {
    push('0');
    await clock.advanceAsync(5000);
  }
  expect(loads()).toBe(1);
  await clock.advanceAsync(45_000);
  expect(loads()).toBe(0);
  await clock.advanceAsync(10_000);
  expect(loads()).toBe(1);
  complete(1001);
  await clock.advanceAsync(600_000);
  expect([loads(), status.records]).toEqual([0, 'complete']);
});

it('asks for the records again as soon as a site speaks that was silent before their end', async () => {
  const { clock, heard, status, confirm, complete } = open();
  status.login(modes);
  await confirm();
  const loads = () => heard.splice(0).filter((one) => one === 'load').length;
  loads();
  const fallSilent = async () => {
    status.lineChanged(false);
    await clock.advanceAsync(3000);
    status.lineChanged(true);
    await clock.advanceAsync(1);
  };
  await fallSilent();
  expect([loads(), status.records]).toEqual([1, 'loading']);
  // one that is busy with these gets no more of them each time
  await fallSilent();
  expect(loads()).toBe(0);
  await clock.advanceAsync(35_000);
  expect(loads()).toBe(1);
  complete(1001);
  await fallSilent();
  expect(loads()).toBe(0);
});
