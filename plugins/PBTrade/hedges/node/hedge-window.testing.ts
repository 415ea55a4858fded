import {
  type Clock,
  type Disposable,
  Emitter,
  ManualClock,
  newMessageId,
  PriceMode,
  PriceType,
  storeEvent,
  type TradeRow,
  toDisposable,
  userPostsOf,
  WK_SUBTOPIC,
} from '@ob/trade';
import { afterAll, beforeAll, expect, vi } from 'vitest';
import { InstrChangeCache } from '../../data/common/page-snap-cache';
import { PublicCache } from '../../data/common/public-cache';
import { instrRequests } from '../../rules/common/instr-requests';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { AutoAddOrderService, type ChaseHost } from '../../services/common/auto-chase';
import { HedgeInstrApproveExec } from '../../workflow/common/hedge-orders';
import { BasisMonitor } from '../common/basis-monitor';
import { HedgeManager } from '../common/hedge-manager';
import type { HedgeProgress, WatchedHedge } from '../common/hedge-progress';
import { orderHedge } from '../common/hedge-sending';
import { HedgeService, type HedgeServiceHost } from '../common/hedge-service';
import { HedgeStrategies } from '../common/hedge-strategy';

// Windows that carry out hedges, on the practice firm. Tests compare what they do with its books.

export const [SHARES, FUTURES] = [1001, 1004];
export const WAIT = 20_000;
export const LIMIT = 90_000;
export const clock = new ManualClock(Date.now());
export let firm: TestFirm;

/** The firm, and the time by which its windows go. */
export interface HedgeWorld {
  readonly clock: Clock;
  readonly firm: TestFirm;
}
const own: HedgeWorld = {
  clock,
  get firm() {
    return firm;
  },
};

export function startHedgeFirm(): void {
  beforeAll(async () => {
    firm = await startFirm(clock);
  });
  afterAll(() => firm.stop());
}

type Window = Awaited<ReturnType<TestFirm['open']>>;

/** Both workers, without their threads. */
function testWorkers(now: () => Date): HedgeServiceHost['workers'] {
  const pushes = new Emitter<{ subTopic: string; data: unknown }>();
  const push = (subTopic: string, data: unknown) => pushes.fire(JSON.parse(JSON.stringify({ subTopic, data })));
  const { WKBasisMonitor, WKHedgeManager } = WK_SUBTOPIC;
  const open = () => ({
    monitor: new BasisMonitor({
      now,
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

interface Place extends Pick<HedgeWorld, 'clock'> {
  now?(): Date;
  /** Where the main process counts for chases. Without it they are only gathered. */
  readonly chaseQueue?: ChaseHost['queue'];
  /** Has quotes come. */
  watch?(market: string, stkcode: string): Disposable;
  /** Hears what the user reads. `warn` would keep each window, as all mocks do. */
  tellUser?(text: string): void;
}

/** `see` changes what the window hears of instructions. */
export function follow(
  { cache, requests, records }: Window,
  uid = 100001,
  see = (row: TradeRow) => row,
  { clock, now = () => new Date(), chaseQueue, watch = () => toDisposable(() => {}), tellUser }: Place = own,
) {
  const publicCache = new PublicCache();
  const index = new InstrChangeCache(async () => '');
  const hedges = () => index.getInstrChangeCache({ funcKey: 'hedgeIndex' }).cacheData.UUIDMap;
  const quotes = new Emitter<TradeRow>();
  const log: TradeRow[] = [];
  const warn = vi.fn();
  const tell = tellUser ?? ((text: string) => warn(text));
  /** Accounts that were taken from the user. */
  const barred = new Set<unknown>();
  const isBarred = (projectid: unknown) => barred.has(projectid) || records?.accounts.isBarred(projectid) === true;
  const queued: TradeRow[] = [];
  const onInstrChange = (listener: (records: readonly TradeRow[]) => void) =>
    cache.on<readonly TradeRow[]>(storeEvent.InstrChange, (rows) =>
      listener(rows.map((row) => see(cache.getInstr(row['kid'])!))),
    );
  const chases = new AutoAddOrderService({
    ...{
      clock,
      cache,
      requests,
      userId: () => uid,
      nextId: () => '',
      isCloseMarket: () => false,
      mayChase: () => true,
      isBarred,
    },
    ...{ tellLeft: (count) => tell(`${count}条自动追单已不再追单`), tellTrouble: tell, watch },
    onInstrChange: (listener) =>
      onInstrChange((rows) => listener(new Map(rows.map((row) => [String(row['kid']), row])))),
    queue: chaseQueue ?? {
      tell: ({ method, datas }) => method === 'add' && queued.push(...(datas as TradeRow[])),
      onRequest: () => toDisposable(() => {}),
    },
  });
  chases.start();
  const strategies = new HedgeStrategies({
    ...{ requests, writeLog: (rows) => void log.push(...rows), serverTime: now },
  });
  const service = new HedgeService({
    ...{
      clock,
      cache,
      publicCache,
      requests,
      hedges,
      warn: tell,
      isBarred,
      userId: () => uid,
      workers: testWorkers(now),
    },
    ...{
      strategies,
      chases,
      isCurrent: () => records?.loads.isCurrent !== false,
      serverTime: () => new Date(clock.now()),
    },
    onInstrChange: (listener) =>
      onInstrChange((rows) => {
        index.instrFilterData(rows);
        listener(rows);
      }),
    onFuturesQuote: quotes.event,
    watch,
  });
  service.start();
  const story = () => log.map(({ info }) => /【(.*)】/.exec(String(info))?.[1]);
  const seeAll = () => cache.emit(storeEvent.InstrChange, [...cache.getInstr().values()]);
  return {
    service,
    chases,
    barred,
    chased: () => queued,
    seeAll,
    strategies,
    publicCache,
    hedges,
    quotes,
    log,
    warn,
    story,
  };
}

/** Bought to begin with, or sold: only such lots can be bought back. */
export const contract = ({ firm }: HedgeWorld = own, direction = 'B') =>
  [...firm.practice.exchange.accounts.get(FUTURES)!.holdings.values()].find(
    (held) => held.market === 'F' && held.direction === direction,
  )!;

const heldShares = ({ firm }: HedgeWorld) =>
  [...firm.practice.exchange.accounts.get(SHARES)!.holdings.values()]
    .filter(({ market, stkcode, sellable }) => market === '1' && stkcode.startsWith('60') && sellable >= 400)
    .slice(0, 2)
    .map(({ stkcode }) => stkcode);

interface Wanted {
  /** Of the two shares, in per cent of their last ones: 92 rests in the market, 120 is thrown back by the exchange. */
  readonly prices?: readonly [number, number];
  /** Others have to say yes. */
  readonly isAwaited?: boolean;
  /** Sells shares that there are, and buys lots back. */
  readonly isClosing?: boolean;
  /** Its shares follow the market. */
  readonly isFollowing?: boolean;
  readonly chase?: TradeRow;
  /** Of its schemes: users know it by that. */
  readonly name?: string;
  /** What the window hears of its sending. */
  readonly errcode?: number;
}

/** Buys two shares against three lots that are sold, as the form sends it. Gives its id, and how to send it. */
export function hedgeOrder(
  { requests }: Pick<Window, 'requests'>,
  { publicCache }: Pick<ReturnType<typeof follow>, 'publicCache'>,
  change: TradeRow = {},
  {
    prices = [109, 109],
    isAwaited = false,
    isClosing = false,
    isFollowing = false,
    chase,
    name = '期现一号',
  }: Wanted = {},
  world = own,
) {
  const uuid = String(newMessageId());
  const { stkcode } = contract(world, isClosing ? 'S' : 'B');
  const scheme = (id: string, own: string) => ({ [own]: name, [id]: 1 });
  const terms = {
    ...{ status: 0, priority: '0', stkUnit: '1', stkQty: 0.5, ftQty: 1, isBasis: false, basis: '', symbol: '0' },
    ...{ stkOrderQty: 1, ftOrderQty: 3, basketDetailQty: 2, ftDetailQty: 1 },
    monitor: { H1: isClosing ? '1' : '0', stock: scheme('H5', 'H4'), futures: scheme('H12', 'H11') },
    ...change,
  };
  const row = (projectid: number, market: string, code: string, bsflag: string, qty: number, price: number) => ({
    ...{ projectid, market, stkcode: code, bsflag, qty, price, pricemode: '2', pricetype: '' },
  });
  const params = { instrtype: '2', ishedgestategy: '1', hedgeuuid: uuid, hedgeparams: JSON.stringify(terms) };
  const shares = (isClosing ? heldShares(world) : ['600000', '600001']).map((code, index) => {
    const close = Number(world.firm.securities.get(`1:${code}`)!['closeprice']);
    const part = isClosing ? 200 - prices[index]! : prices[index]!;
    const one = row(SHARES, '1', code, isClosing ? '0S' : '0B', 400, Math.floor(close * part) / 100);
    return isFollowing ? { ...one, pricemode: PriceMode.FOLLOW_PRICE, pricetype: PriceType.LAST_PRICE } : one;
  });
  const { exchange } = world.firm.practice;
  const [side, limit] = isClosing ? ['1X', PriceType.RAISE_LIMIT_PRICE] : ['1W', PriceType.DOWN_LIMIT_PRICE];
  const lots = [row(FUTURES, 'F', stkcode, side, 3, exchange.followed('F', stkcode, side, limit))];
  const [request] = instrRequests({ datas: shares, params: { ...params, ...chase } });
  const [others] = instrRequests({ datas: lots, params });
  // the shares alone are chased
  const both = { ...request, ftinstrsubtype: '1', ft_instrstk: others!['instrstk'] };
  return { uuid, send: () => orderHedge({ publicCache, requests }, both, !isAwaited) };
}

/** The same, which its user is told of as `errcode` says. */
export async function place(
  window: Window,
  followed: Pick<ReturnType<typeof follow>, 'publicCache'>,
  change?: TradeRow,
  wanted: Wanted = {},
): Promise<string> {
  const { uuid, send } = hedgeOrder(window, followed, change, wanted);
  expect(await send()).toMatchObject({ errcode: wanted.errcode ?? 0 });
  return uuid;
}

/** What the firm has of hedges, by their ids. */
export function hedgeBooks(world: HedgeWorld) {
  const booked = (id: string) =>
    [...world.firm.practice.exchange.instrs.values()].filter(({ hedgeuuid }) => hedgeuuid === id);
  return {
    booked,
    ordersOf(id: string) {
      const kids = new Set(booked(id).map(({ kid }) => kid));
      return [...world.firm.practice.exchange.orders.values()].filter(({ instrkid }) => kids.has(String(instrkid)));
    },
    statusOf: (id: string): number => JSON.parse(String(booked(id)[0]!.hedgeparams)).status,
  };
}
export const { booked, ordersOf, statusOf } = hedgeBooks(own);
export const quantities = (id: string) => ordersOf(id).map(({ orderqty }) => orderqty);

const [APPROVER, OTHER] = [100010, 100011];

/** An approver's window, and his yes to what waits for somebody. */
async function openApprover(uid: number, id: () => string) {
  const window = await firm.open(String(uid), 'assessor');
  const { cache, requests, adapter, line } = window;
  const passed = follow(window, uid);
  const waiting = () =>
    [...cache.getInstr().values()].filter((row) => row['hedgeuuid'] === id() && row['confirmstatus'] === 'N');
  const host = { publicCache: passed.publicCache, requests, posts: () => userPostsOf('assessor'), adapter };
  return {
    ...{ passed, waiting },
    yes: (legs = waiting()) => HedgeInstrApproveExec(host, legs),
    close() {
      passed.service.dispose();
      line.close();
    },
  };
}

/** The same for accounts whose hedges approvers have to pass: in the window of whoever passes the shares it is then. */
export async function placeForApproval({ byTwo = false, change = {} as TradeRow } = {}) {
  for (const projectid of [SHARES, FUTURES]) {
    const [standard] = firm.practice.workflows.of(projectid);
    const approver = byTwo && projectid === FUTURES ? OTHER : APPROVER;
    firm.practice.changeWorkflow({ ...standard!, flowtype: '1', nodes: [standard!.nodes[0]!, [approver]] });
  }
  let id = '';
  const sender = await firm.open();
  const approver = await openApprover(APPROVER, () => id);
  const other = byTwo ? await openApprover(OTHER, () => id) : undefined;
  const sent = follow(sender);
  id = await place(sender, sent, change, { isAwaited: true });
  await vi.waitFor(() => expect((other ?? approver).waiting()).toHaveLength(3), WAIT);
  return {
    ...{ ...approver, id, other, sent },
    close() {
      sent.service.dispose();
      sender.line.close();
      approver.close();
      other?.close();
    },
  };
}

/** Waits for what also takes time by the window's clock. */
export const until = (check: () => void) =>
  vi.waitFor(
    () => {
      clock.advance(500);
      check();
    },
    { timeout: WAIT, interval: 100 },
  );
