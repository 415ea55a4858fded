/*
 * Runs the quote client against simulated servers and a clock that moves only when a test says so.
 * `client` wires a connection, its settings and its subscriptions together, and `ask` starts a
 * machine on them and collects what it tells. A test then takes the requests off the line, answers
 * them or pushes to a topic, and compares what was told. Taking requests removes them, so each
 * `take()` shows only what was sent since the one before. The cases cover sharing of pushes, lost
 * and silent lines, repeated requests, changes of day and the counting of topics.
 */
import { QuoteCommand as C, KLineType, type Quote } from '@ob/quotes';
import { ManualClock, type QuoteValue } from '@ob/trade';
import { quoteCodec } from '@ob/workers';
import { expect, it } from 'vitest';
import { testServers } from '../node/quote-server.testing';
import { Connect } from './connect';
import { CapFlowNg, CodeSearch, KLine, QuantityPrice, RT } from './kinds';
import { Machine, type MachineKind, type Props, type QuoteClient } from './machine';
import { ChangeChart, Rank } from './market-kinds';
import { QuoteSdkConfigStore } from './settings';
import { SubManager } from './sub-manager';
import { clientSeqs } from './topics';

async function client(sites = 1) {
  const clock = new ManualClock(1_000_000);
  const servers = testServers();
  const settings = new QuoteSdkConfigStore();
  const { openSocket } = servers;
  const connect = new Connect({ clock, openSocket, settings, genClientSeq: clientSeqs() }, quoteCodec);
  const quotes: QuoteClient = { connect, own: () => connect, settings, clock, subs: new SubManager(connect) };
  const events: string[] = [];
  connect.onLost(() => events.push('lost'));
  connect.onReconnected(() => events.push('reconnected'));
  const ready = connect.init(Array.from({ length: sites }, (_, at) => ({ NAME: `${at}`, HOST: 'ws://q', PORT: at })));
  // Advancing by 0 lets the promises of the opening settle, so a test starts with a line that is
  // ready for requests.
  await clock.advanceAsync(0);
  const ask = (kind: MachineKind, props: Props) => {
    const told: object[] = [];
    const machine = new Machine(quotes, kind, { exchange: 'sse', code: '600000', ...props });
    machine.onData((data) => told.push(data));
    return { machine: machine.request(), told };
  };
  // `line` is a function and has to be called anew each time, because after a reconnection the
  // requests arrive on another line.
  return { clock, servers, connect, quotes, events, ask, ready, settings, line: servers.line };
}

const id = { exchange: 101, code: '600000' };
const topic = 'q.rt.SSE.600000.QS_NORMAL';
const quoteOf = (now: number) => ({ quote: { id, data: { type: 2, now }, priceBase: 2 } });
/**
 * Empties the list that it reads, so each call reports only what came since the last one. An error
 * counts as 'old', whatever its code.
 */
const seen = (told: object[]) =>
  (told.splice(0) as Partial<Quote & { error: object }>[]).map(({ data, error }) => (error ? 'old' : data?.now));

it('tells everyone who follows a security of each push, and reads it once', async () => {
  const { ask, line } = await client();
  const [one, other] = [ask(RT, { subscribe: true }), ask(RT, { subscribe: true })];
  for (const asked of line().take()) line().answer(asked, quoteOf(1000));
  expect([seen(one.told), seen(other.told)]).toEqual([[1000], [1000]]);

  line().push(topic, C.CMD_REQ_REALTIME, quoteOf(1010));
  // Both followers get the very same object, which shows that a push is decoded once. A follower
  // that changed it would change it for the others too.
  expect(one.told[0]).toBe(other.told[0]);
  expect(seen(one.told)).toEqual([1010]);

  // The other machine still follows the topic, so nothing may be sent yet.
  one.machine.dispose();
  expect(line().take()).toEqual([]);
  // A second dispose must not release the topic again. One UnSub is expected below, and it comes
  // before the request for the new code.
  one.machine.dispose();
  other.machine.set({ code: '600001' });
  expect(line().take()).toMatchObject([
    { message: 'UnSub', body: { topic: [topic] } },
    { message: 'RTReq', body: { id: { code: '600001' }, subscribe: true } },
  ]);
});

it('says that a price is old when the line drops, and asks again once when there is another', async () => {
  const { ask, line, servers, clock, events } = await client();
  const early = ask(RT, { subscribe: true });
  line().answer(line().take()[0]!, quoteOf(1000));
  // Left without an answer on purpose: a request that is under way when the line drops fails at
  // once with the network error.
  const search = ask(CodeSearch, { keyword: '6' });
  seen(early.told);

  // Set before the drop, so that the attempts to reconnect fail as well.
  servers.state.isDown = true;
  servers.drop();
  expect([seen(early.told), search.told]).toEqual([['old'], [{ error: { code: 3, text: '网络错误' } }]]);
  // These three are made while there is no line. The subscription is told at once that it has no
  // fresh price, the disposed one must never be sent, and the search waits silently.
  const late = ask(RT, { subscribe: true, code: '600001' });
  const gone = ask(RT, { subscribe: true, code: '600002' });
  gone.machine.dispose();
  const waiting = ask(CodeSearch, { keyword: '7' });
  expect(seen(late.told)).toEqual(['old']);
  await clock.advanceAsync(10_000);
  // Ten seconds of failed attempts add neither a second 'lost' nor a second error.
  expect([events, early.told]).toEqual([['lost'], []]);

  servers.state.isDown = false;
  await clock.advanceAsync(2000);
  expect(events).toEqual(['lost', 'reconnected']);
  // The search for '6' is absent because it has already failed, and 600002 because it was
  // disposed. `Object()` lets a body without an id be read without throwing.
  const asked = line().take();
  expect(asked.map(({ message, body }) => [message, body['keyword'] ?? Object(body['id']).code])).toEqual([
    ['RTReq', '600000'],
    ['RTReq', '600001'],
    ['CodeSearchReq', '7'],
  ]);
  line().answer(asked[0]!, quoteOf(1020));
  line().answer(asked[2]!, { results: [] });
  expect([seen(early.told), waiting.told]).toEqual([[1020], [{ results: [] }]]);
});

it('goes on with a site that stood by, without a word of it', async () => {
  const { ask, line, servers, events, connect, clock } = await client(2);
  const { told } = ask(RT, { subscribe: true });
  const active = () =>
    connect
      .getState()
      .siteInfo.filter(({ isActive }) => isActive)
      .map(({ name }) => name);
  expect(active()).toEqual(['0']);
  servers.lines[0]!.end();
  // No 'lost' is reported because the second site takes over at once. The follower still hears one
  // error, since its last price belongs to the line that ended.
  expect([active(), events, told]).toEqual([['1'], ['reconnected'], [{ error: expect.anything() }]]);
  expect(line().take()).toHaveLength(1);
  // the site that failed is not tried again as long as the other one serves
  await clock.advanceAsync(20_000);
  // Both lines were opened at the start, so a count of 2 means that no new one was tried.
  expect(servers.lines).toHaveLength(2);
});

it('says that all prices are old when the machine has slept, and asks for them anew', async () => {
  const { ask, line, clock } = await client();
  const { told } = ask(RT, { subscribe: true });
  line().answer(line().take()[0]!, quoteOf(1000));
  clock.sleep(3_600_000);
  await clock.advanceAsync(1000);
  // The answer from before the sleep is still in the list, so 1000 comes first and a single 'old'
  // follows.
  expect(seen(told)).toEqual([1000, 'old']);
  await clock.advanceAsync(10_000);
  line().answer(line().take()[0]!, quoteOf(1100));
  expect(seen(told)).toEqual([1100]);
});

it('keeps a line that answers, and leaves one that has gone silent', async () => {
  const { clock, servers, settings, events, line } = await client();
  settings.set({ hearbeatInterval: 5000 });
  expect(line().heartbeats).toBe(1);
  await clock.advanceAsync(30_000);
  await clock.advanceAsync(60_000);
  // The 14 heartbeats fit one at the start, one in the first 30 seconds, whose wait began before
  // the interval was changed, and twelve in the next 60 seconds at 5000 ms each.
  expect([line().heartbeats, events]).toEqual([14, []]);
  servers.state.isSilent = true;
  // Two intervals of silence are still tolerated; the line is given up by the end of the third.
  await clock.advanceAsync(10_000);
  expect(events).toEqual([]);
  await clock.advanceAsync(5000);
  expect(events).toEqual(['lost']);
});

it('closes the line on results that say the server is of no use', async () => {
  const { ask, line, events } = await client();
  const { told } = ask(CodeSearch, { keyword: '6' });
  // The last argument is the result code. With 8 only the asker hears of an error and the line
  // stays, while 4 further down ends the line itself.
  line().answer(line().take()[0]!, {}, 8);
  expect([told.splice(0), events]).toEqual([[{ error: { code: 8, text: '请求错误' } }], []]);
  ask(CodeSearch, { keyword: '6' });
  line().answer(line().take()[0]!, {}, 4);
  expect(events).toEqual(['lost']);
});

it('repeats a ranking when it was answered, or has waited for too long', async () => {
  const { ask, line, clock } = await client();
  const { told, machine } = ask(Rank, { type: '903', subType: 990001, subscribe: true });
  const [slow] = line().take();
  // Longer than the ranking's interval of 3000 ms, yet no second request goes out, because the
  // first one is still waiting for its answer.
  await clock.advanceAsync(5000);
  line().answer(slow!, { total: 1 });
  expect([line().take(), told.splice(0)]).toEqual([[], [{ total: 1, data: [] }]]);
  // Completes 6000 ms, the second interval, so the answered ranking is asked for again.
  await clock.advanceAsync(1000);
  const [lost] = line().take();
  // The time of day jumps back while a request is waiting. Its timeout must still come, so it
  // cannot depend on the time of day.
  clock.setNow(0);
  await clock.advanceAsync(12_000);
  const [next] = line().take();
  // This answer comes after the timeout and is dropped: the list below goes from the error
  // straight to total 3.
  line().answer(lost!, { total: 2 });
  line().answer(next!, { total: 3 });
  expect(told).toEqual([{ error: { code: 1, text: '超时' } }, { total: 3, data: [] }]);
  machine.dispose();
  await clock.advanceAsync(9000);
  expect(line().take()).toEqual([]);
});

it.each([
  ['ranking', Rank, 'RankReq', 3000],
  ['chart of changes', ChangeChart, 'ChangeChartReq', 5000],
  ['list of volumes', QuantityPrice, 'QuantityPriceReq', 15_000],
])('says that a %s is old when the line drops, and asks for it once when there is another', async (...given) => {
  const [, kind, message, every] = given;
  const { ask, line, servers, clock } = await client();
  // Without `subscribe` a machine is finished after its answer. It hears nothing of the drop and
  // is not asked again, so its count stays at 1 to the end.
  const once = ask(kind, {});
  const { told } = ask(kind, { subscribe: true });
  for (const asked of line().take()) line().answer(asked, {});
  expect([once.told.length, told.splice(0).length]).toEqual([1, 1]);
  servers.state.isDown = true;
  servers.drop();
  expect(told.splice(0)).toEqual([{ error: { code: 3, text: '网络错误' } }]);
  // Three intervals pass without a line. They must not pile up, so exactly one request is expected
  // afterwards.
  await clock.advanceAsync(3 * every);
  servers.state.isDown = false;
  await clock.advanceAsync(1000);
  const asked = line().take();
  expect(asked.map((one) => one.message)).toEqual([message]);
  line().answer(asked[0]!, {});
  expect([once.told.length, told.length]).toEqual([1, 1]);
});

it('takes names and numeric texts for numbers, and the usual for what is neither', async () => {
  const { ask, line } = await client();
  ask(KLine, { type: 'kt_week', exchange: '105' });
  ask(KLine, { type: '1' });
  ask(RT, { scene: 'unknown' });
  // '105' becomes 105 and the default 'sse' becomes 101. The type '1' means one-minute bars, and
  // an unknown scene falls back to 0.
  expect(
    line()
      .take()
      .map(({ body }) => [Object(body['id']).exchange, body['type'] ?? body['scene']]),
  ).toEqual([
    [105, KLineType.KT_WEEK],
    [101, KLineType.KT_MIN1],
    [101, 0],
  ]);
});

it('counts the capital flow of pushes on top of the snapshot, and asks anew on another day', async () => {
  const { ask, line } = await client();
  const { told } = ask(CapFlowNg, { subscribe: true });
  const flow = (time: string, nethin: number) => ({ capflow: { time, nethin, netbin: 1 }, priceBase: 0 });
  const daily = [100, 50].map((netmainforce) => ({ time: '20240105100000000', netmainforce }));
  const segment = [{ daylength: 5, netmainforce: 300 }];
  line().answer(line().take()[0]!, { ...flow('20240105100000000', 10), history: { daily, segment } });
  const push = (time: string, nethin: number) =>
    line().push('q.capng.SSE.600000', C.CMD_REQ_CAPFLOWNG, flow(time, nethin));
  push('20240105100100000', 15);
  push('20240105100200000', 12);
  const values = (list: unknown) => (list as { netmainforce: QuoteValue }[]).map((one) => one.netmainforce.value);
  // Each push is measured against the snapshot, not against the push before. `nethin` goes from 10
  // to 15, which adds 5 to 100 and 300; then 12 adds 2 to the same figures and gives 102 and 302.
  // Only the first daily entry moves.
  expect(told.splice(0).map((one) => [values(Object(one).daily), values(Object(one).segment)])).toEqual([
    [[100, 50], [300]],
    [[105, 50], [305]],
    [[102, 50], [302]],
  ]);
  push('20240108093000000', 1);
  push('20240108093001000', 2);
  // Pushes of another day cannot be added to the old snapshot, so nothing is told. Two of them
  // cause one request, not two.
  expect([told, line().take().length]).toEqual([[], 1]);
});

it('asks once for the price limits of another day, which pushes do not bring, and keeps what an empty place would wipe out', async () => {
  const { ask, line, clock } = await client();
  const { told } = ask(RT, { subscribe: true });
  const at = (time: string, info?: object) => ({ quote: { id, data: { type: 2, now: 1, time }, priceBase: 2, info } });
  const push = (time: string, info?: object) => line().push(topic, C.CMD_REQ_REALTIME, at(time, info));
  line().answer(line().take()[0]!, at('20240105145900000', { name: '银行' }));
  push('20240105150000000', {});
  expect([told.map((one) => Object(one).info?.name), line().take()]).toEqual([['银行', undefined], []]);
  // The check above would also pass with an empty `info` object. The key itself has to be gone, or
  // whoever merges the push would overwrite the name.
  expect('info' in told[1]!).toBe(false);
  push('20240108091500000');
  push('20240108091503000');
  // Two pushes of the new day lead to a single request.
  const [refused, ...more] = line().take();
  expect([refused?.message, more]).toEqual(['RTReq', []]);
  // its prices come all the same
  line().answer(refused!, {}, 19);
  push('20240108091504000');
  expect([told.some((one) => 'error' in one), line().take()]).toEqual([false, []]);
  // Just over 30 seconds after the refused request, the next push may ask again. Before that, as
  // shown above, pushes ask for nothing.
  await clock.advanceAsync(30_001);
  push('20240108091534000');
  expect(line().take()).toHaveLength(1);
  // that one never gets an answer
  await clock.advanceAsync(30_001);
  push('20240108091604000');
  // Silence is treated like a refusal: after the same wait the next push asks again. The answer
  // given here ends the asking, although its own time is still that of the earlier day.
  const [again] = line().take();
  line().answer(again!, at('20240105150000000', { name: '银行' }));
  await clock.advanceAsync(30_001);
  push('20240108091506000');
  expect(line().take()).toEqual([]);
});

it('unsubscribes from a topic with the last of its followers', async () => {
  const { quotes, line } = await client();
  const { subs } = quotes;
  const sent = () =>
    line()
      .take()
      .map(({ message, body }) => [message, ...(body['topic'] as string[])]);
  subs.sub('a');
  subs.sub(['a', 'b']);
  // Counts a follower without sending anything, yet `reSub` below includes 'c'.
  subs.addToSubMap('c');
  // 'a' had two followers and keeps one, so only 'b' is sent. A topic that nobody followed is
  // ignored.
  subs.unSub(['a', 'b', 'never']);
  expect(sent()).toEqual([
    ['Sub', 'a'],
    ['Sub', 'a', 'b'],
    ['UnSub', 'b'],
  ]);
  subs.reSub();
  subs.forceUnSub('a');
  // The forced removal has already forgotten 'a', so this sends nothing.
  subs.unSub('a');
  expect(sent()).toEqual([
    ['UnSub', 'a', 'c'],
    ['Sub', 'a', 'c'],
    ['UnSub', 'a'],
  ]);
});

it('numbers requests from 2 on, and begins again after the largest number', () => {
  // 4294967295 is the largest unsigned 32-bit number. The count then goes on with 1, so 0 is never
  // given out.
  const [first, last] = [clientSeqs(), clientSeqs(4294967294)];
  expect([first(), first(), last(), last(), last()]).toEqual([2, 3, 4294967295, 1, 2]);
});
