import {
  Emitter,
  getStkid,
  ManualClock,
  newMessageId,
  PB_LBM,
  storeEvent,
  type TradeRow,
  toDisposable,
  userPostsOf,
  WK_SUBTOPIC,
} from '@ob/trade';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { InstrChangeCache } from '../../data/common/page-snap-cache';
import { PublicCache } from '../../data/common/public-cache';
import { answerTo } from '../../rules/common/answers';
import { instrRequests } from '../../rules/common/instr-requests';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { HedgeInstrApproveExec } from '../../workflow/common/hedge-orders';
import { BasisMonitor } from '../common/basis-monitor';
import { HedgeManager } from '../common/hedge-manager';
import type { HedgeProgress, WatchedHedge } from '../common/hedge-progress';
import { HedgeService, type HedgeServiceHost } from '../common/hedge-service';
import { HedgeStrategies } from '../common/hedge-strategy';
import { sentHedges } from '../common/hedge-types';

// The life of hedges after they were sent, against the practice firm and its books.

const [SHARES, FUTURES] = [1001, 1004];
const WAIT = 20_000;
const LIMIT = 90_000;
const clock = new ManualClock(Date.now());
let firm: TestFirm;
beforeAll(async () => {
  firm = await startFirm(clock);
});
afterAll(() => firm.stop());

type Window = Awaited<ReturnType<TestFirm['open']>>;

/** Both workers, without their threads. */
function testWorkers(): HedgeServiceHost['workers'] {
  const pushes = new Emitter<{ subTopic: string; data: unknown }>();
  const push = (subTopic: string, data: unknown) => pushes.fire(JSON.parse(JSON.stringify({ subTopic, data })));
  const { WKBasisMonitor, WKHedgeManager } = WK_SUBTOPIC;
  const open = () => ({
    monitor: new BasisMonitor({
      now: () => new Date(),
      start: (hedge) => push(WKHedgeManager.AddHedgeManagerInstr, hedge),
    }),
    manager: new HedgeManager(push),
  });
  let both = open();
  return {
    send(name, subTopic, data) {
      const told = JSON.parse(JSON.stringify(data));
      const worker = name === 'WKBasisMonitor' ? both.monitor : both.manager;
      if (subTopic === storeEvent.FtStockChange) both.monitor.receive(told as TradeRow);
      else if (subTopic === storeEvent.CalcInstrGroupHedgeNoDetailChange) worker.follow(told as HedgeProgress[]);
      else if (subTopic === WKBasisMonitor.AddBasisMonitorInstr || subTopic === WKHedgeManager.AddHedgeManagerInstr)
        worker.addHedgeInstr(told as WatchedHedge);
    },
    on: (subTopic, listener) =>
      pushes.event((pushed) => pushed.subTopic === subTopic && listener(pushed.data as never)),
    onLost: () => toDisposable(() => {}),
    dispose() {
      both = open();
    },
  };
}

function follow({ cache, requests }: Window, uid = 100001) {
  const publicCache = new PublicCache();
  const index = new InstrChangeCache(async () => '');
  const hedges = () => index.getInstrChangeCache({ funcKey: 'hedgeIndex' }).cacheData.UUIDMap;
  const quotes = new Emitter<TradeRow>();
  const log: TradeRow[] = [];
  const warn = vi.fn();
  const strategies = new HedgeStrategies({
    ...{ requests, writeLog: (rows) => void log.push(...rows), serverTime: () => new Date() },
  });
  const service = new HedgeService({
    ...{ clock, cache, publicCache, requests, hedges, warn, userId: () => uid, workers: testWorkers() },
    strategies,
    onInstrChange: (listener) =>
      cache.on<readonly TradeRow[]>(storeEvent.InstrChange, (rows) => {
        const records = rows.map((row) => cache.getInstr(row['kid'])!);
        index.instrFilterData(records);
        listener(records);
      }),
    onFuturesQuote: quotes.event,
    watch: () => toDisposable(() => {}),
  });
  service.start();
  const story = () => log.map(({ info }) => /【(.*)】/.exec(String(info))?.[1]);
  return { service, strategies, publicCache, hedges, quotes, log, warn, story };
}

const contract = () =>
  [...firm.practice.exchange.accounts.get(FUTURES)!.holdings.values()].find(({ market }) => market === 'F')!;
let uuid = '';

/** Buys two shares against futures that are sold, as the form sends it. `price`: of the shares, in per cent of the last. */
async function place(
  { requests, cache }: Window,
  { publicCache }: ReturnType<typeof follow>,
  change: TradeRow = {},
  price = 109,
) {
  uuid = String(newMessageId());
  const { stkcode } = contract();
  const terms = {
    ...{ status: 0, priority: '0', stkUnit: '1', stkQty: 0.5, ftQty: 1, isBasis: false, basis: '', symbol: '0' },
    ...{ stkOrderQty: 1, ftOrderQty: 3, basketDetailQty: 2, ftDetailQty: 1 },
    monitor: { H1: '0', stock: { H4: '期现一号', H5: 1 }, futures: { H11: '期现一号', H12: 1 } },
    ...change,
  };
  const row = (projectid: number, market: string, code: string, bsflag: string, qty: number, price: number) => ({
    ...{ projectid, market, stkcode: code, bsflag, qty, price, pricemode: '2', pricetype: '' },
  });
  const params = { instrtype: '2', ishedgestategy: '1', hedgeuuid: uuid, hedgeparams: JSON.stringify(terms) };
  const shares = ['600000', '600001'].map((code) => {
    const close = Number(firm.securities.get(`1:${code}`)!['closeprice']);
    return row(SHARES, '1', code, '0B', 400, Math.floor(close * price) / 100);
  });
  const limit = cache.futures('F', stkcode)!.maxrisevalue / 1.1;
  const lots = [row(FUTURES, 'F', stkcode, '1W', 3, Math.ceil(limit * 0.95))];
  const [request] = instrRequests({ datas: shares, params });
  const [others] = instrRequests({ datas: lots, params });
  const { invalid, toOrder } = sentHedges(publicCache);
  invalid[uuid] = { hedgeuuid: uuid };
  toOrder[uuid] = { hedgeuuid: uuid };
  const answer = await answerTo((callback) =>
    requests.instrOrderMulti({ ...request, ft_instrstk: others!['instrstk'] }, callback),
  );
  expect(answer).toMatchObject({ errcode: 0 });
  return uuid;
}

const booked = (id: string) => [...firm.practice.exchange.instrs.values()].filter(({ hedgeuuid }) => hedgeuuid === id);
const ordersOf = (id: string) => {
  const kids = new Set(booked(id).map(({ kid }) => kid));
  return [...firm.practice.exchange.orders.values()].filter(({ instrkid }) => kids.has(String(instrkid)));
};
const statusOf = (id: string) => JSON.parse(String(booked(id)[0]!.hedgeparams)).status;

test(
  'shares go first, futures follow step by step, and everything is ordered once',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const id = await place(window, followed);
    await vi.waitFor(() => expect(statusOf(id)).toBe(5), WAIT);
    expect(booked(id).map(({ instrqty, matchqty, orderqty }) => [instrqty, matchqty, orderqty])).toEqual([
      [400, 400, 400],
      [400, 400, 400],
      [3, 3, 3],
    ]);
    expect(ordersOf(id).map(({ market, orderqty }) => [market, orderqty])).toEqual([
      ['1', 400],
      ['1', 400],
      ['F', 1],
      ['F', 2],
    ]);
    expect([followed.service.unfinished, followed.warn.mock.calls]).toEqual([[], []]);
    const told = ['已生效', '已启动', '现货第1笔已下单', '期货第2笔已下单', '全部成交', '已结束'];
    // the answer may come behind the records
    await vi.waitFor(() => expect(followed.story()).toEqual(expect.arrayContaining(told)), WAIT);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

const quantities = (id: string) => ordersOf(id).map(({ orderqty }) => orderqty);

test(
  'a hedge waits for its basis or for somebody who starts it; what its page leaves behind is ended, not ordered',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const at = (basis: number) => place(window, followed, { isBasis: true, basis, symbol: '0', priority: '2' });
    const [id, left, reached, forced] = [await at(90), await at(90), await at(20), await at(90)];
    await vi.waitFor(() => expect([id, left, reached, forced].map(statusOf)).toEqual([2, 2, 2, 2]), WAIT);
    const { stkcode } = contract();
    const told = (basis: number, minutes: number) => {
      const at = new Date(Date.now() - minutes * 60_000);
      const updatetime = at.getHours() * 10_000 + at.getMinutes() * 100 + at.getSeconds();
      followed.quotes.fire({ market: 'F', stkcode, basis, isvalidbasis: '1', updatetime });
    };
    told(19.9, 0);
    told(95, 5);
    expect(followed.service.unfinished).toHaveLength(4);
    told(20, 0);
    await followed.strategies.setStatus(followed.hedges()[forced]!, 3, []);
    await vi.waitFor(
      () =>
        expect([quantities(reached), quantities(forced)]).toEqual([
          [400, 400, 3],
          [400, 400, 3],
        ]),
      5000,
    );
    expect([quantities(id), quantities(left)]).toEqual([[], []]);

    // the page is gone, and with it what it knew
    followed.service.dispose();
    window.line.close();
    const next = await firm.open();
    const after = follow(next);
    next.cache.emit(storeEvent.InstrChange, [...next.cache.getInstr().values()]);
    await vi.waitFor(() => expect([statusOf(id), statusOf(left)]).toEqual([5, 5]), WAIT);
    expect(after.warn).toHaveBeenCalled();
    expect([quantities(id), quantities(left)]).toEqual([[], []]);
    after.service.dispose();
    next.line.close();
  },
  LIMIT,
);

test(
  'an order whose answer does not come is not sent again',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const late = firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.BATCH_ORDER, ms: 1500 });
    const id = await place(window, followed, { priority: '2' });
    await vi.waitFor(() => expect(quantities(id)).toHaveLength(3), WAIT);
    for (let seconds = 0; seconds < 66; seconds += 3) clock.advance(3000);
    await vi.waitFor(() => expect(followed.warn).toHaveBeenCalledWith(expect.stringContaining('结果未知')), WAIT);
    await vi.waitFor(() => expect(statusOf(id)).toBe(5), WAIT);
    expect(quantities(id)).toEqual([400, 400, 3]);
    late.dispose();
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'a hedge that the firm will not declare effective is told, and goes on once it does',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.OB_STRATEGY_MODIFY, text: '柜台繁忙', times: 5 });
    const id = await place(window, followed);
    const isOver = () => {
      if (statusOf(id) === 0) clock.advance(3000);
      expect(statusOf(id)).toBe(5);
    };
    await vi.waitFor(isOver, { timeout: WAIT, interval: 200 });
    expect(followed.warn.mock.calls).toEqual([[expect.stringContaining('尚未生效，暂不下单：柜台繁忙')]]);
    expect(quantities(id)).toEqual([400, 400, 1, 2]);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'a refused order ends the hedge and is told; who leaves ends what still waits',
  async () => {
    const window = await firm.open();
    const followed = follow(window);
    const refused = firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.BATCH_ORDER, text: '柜台繁忙' });
    const id = await place(window, followed);
    await vi.waitFor(() => expect(statusOf(id)).toBe(5), WAIT);
    expect(followed.warn.mock.calls[0]![0]).toContain('现货第1笔被拒绝：柜台繁忙');
    refused.dispose();

    const resting = await place(window, followed, { priority: '2' }, 92);
    await vi.waitFor(() => expect([quantities(resting), statusOf(resting)]).toEqual([[400, 400, 3], 4]), WAIT);
    const waiting = await place(window, followed, { isBasis: true, basis: 1e6, symbol: '0' });
    await vi.waitFor(() => expect(statusOf(waiting)).toBe(2), WAIT);
    followed.warn.mockClear();
    const leaving = followed.service.endAll('用户退出登录, 已强制终止');
    // its records may change before the firm answers
    window.cache.emit(storeEvent.InstrChange, [...window.cache.getInstr().values()]);
    expect([await leaving, followed.warn.mock.calls]).toEqual([[], []]);
    expect([statusOf(waiting), followed.service.unfinished, quantities(waiting)]).toEqual([5, [], []]);

    // he stays after all: what has gone out is followed to its end
    for (const row of booked(resting).filter(({ market }) => market === '1')) {
      firm.practice.exchange.cancelInstr(row.instrsno, getStkid(row));
    }
    await vi.waitFor(() => expect(statusOf(resting)).toBe(5), WAIT);
    followed.service.dispose();
    window.line.close();
  },
  LIMIT,
);

test(
  'a hedge that somebody has to pass is carried out by its terms in his window, once, whoever says yes twice',
  async () => {
    const APPROVER = 100010;
    for (const projectid of [SHARES, FUTURES]) {
      const [standard] = firm.practice.workflows.of(projectid);
      firm.practice.changeWorkflow({ ...standard!, flowtype: '1', nodes: [standard!.nodes[0]!, [APPROVER]] });
    }
    const [sender, approver] = [await firm.open(), await firm.open(String(APPROVER), 'assessor')];
    const [sent, passed] = [follow(sender), follow(approver, APPROVER)];
    const id = await place(sender, sent);
    await vi.waitFor(() => expect(Object.keys(passed.hedges()[id]?.match ?? {})).toHaveLength(2), WAIT);
    expect(quantities(id)).toEqual([]);
    const legs = () => [...approver.cache.getInstr().values()].filter((row) => row['hedgeuuid'] === id);
    const host = { publicCache: passed.publicCache, requests: approver.requests, posts: () => userPostsOf('assessor') };
    const yes = () => HedgeInstrApproveExec({ ...host, adapter: approver.adapter }, legs());
    await Promise.all([yes(), yes()]);
    await vi.waitFor(() => expect(statusOf(id)).toBe(5), WAIT);
    expect(quantities(id)).toEqual([400, 400, 1, 2]);
    expect(passed.warn.mock.calls).toEqual([]);
    for (const { service } of [sent, passed]) service.dispose();
    for (const { line } of [sender, approver]) line.close();
  },
  LIMIT,
);
