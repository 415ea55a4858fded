/*
 * Runs hedges without drawing a page: a sender and up to two approvers each get a window with the
 * services that carry hedges out, and random steps place, take back, force, approve, order by
 * hand, leave or reload while calls are harmed. Sends and answers aren't awaited, so later steps
 * can strike while they are under way. Their outcomes and the texts people read are collected by
 * hedge, and after a time of recovery faultsOfHedge judges each one. The exchange is wrapped and
 * the workflows are set before the first hedge is placed.
 */
import {
  getStkid,
  instr_status_const,
  outcomeOf,
  PB_LBM,
  raceTimeout,
  sub,
  type TradeRow,
  toDisposable,
  userPostsOf,
} from '@ob/trade';
import type { InstrRow } from '../../../../practice/common/exchange/rows';
import { saveHedgeStartStop } from '../../hedges/common/hedge-start-stop';
import { sentHedges } from '../../hedges/common/hedge-types';
import { contract, FUTURES, follow, hedgeBooks, hedgeOrder, SHARES } from '../../hedges/node/hedge-window.testing';
import { HedgeInstrApproveExec } from '../../workflow/common/hedge-orders';
import { openChaseQueue } from './chase-queue.testing';
import { staleRecords } from './desk.testing';
import { faultsOfHedge, HEDGE_ENDED, HEDGE_STARTED } from './hedge-faults.testing';
import { simulate, type World } from './world.testing';

// Hedges, whatever happens to them: no leg is ordered beyond what it is for, none is left alone without a word, and what
// ends early leaves nothing in the market.

const calls = [
  ...[PB_LBM.HEDGE_INSTR_ORDER, PB_LBM.BATCH_ORDER, PB_LBM.OB_STRATEGY_MODIFY],
  ...[PB_LBM.BATCH_ORDER, PB_LBM.OB_STRATEGY_MODIFY, PB_LBM.BATCH_INSTR_APPROVE],
];
const [SENDER, APPROVER, OTHER] = [100001, 100010, 100011];
const { valid } = instr_status_const;
/**
 * How long leaving waits for the hedges to be ended before it goes on without an answer.
 */
const LEAVE_LIMIT = 2500;

type Page = Awaited<ReturnType<typeof openPage>>;

/**
 * Opens a window for one user, with the services that follow hedges in it. The chase queue is
 * handed in and shared by the pages, so close leaves it alone.
 */
async function openPage(world: World, uid: number, post: string, chaseQueue: ReturnType<typeof openChaseQueue>) {
  const { clock, tell, chance, pick } = world;
  const window = await world.firm.open(String(uid), post);
  const now = () => new Date(clock.now());
  /** They come late, and sometimes stop for a while. */
  const watch = (market: string, stkcode: string) => {
    const { securities, prices } = world.firm.practice;
    const security = securities.get(market, stkcode);
    const tellQuote = () => {
      // Three of ten quotes are dropped, which makes the gaps. An unknown security gets none.
      if (!security || chance(30)) return;
      const { last, highest, lowest } = prices.quote(security);
      const time = Number(`20270104${timeOf(world)}000`);
      const limits = { maxrisevalue: highest, maxdownvalue: lowest, closeprice: security.close };
      window.cache.updateStock(market, stkcode, { lastprice: last, time, ...limits });
    };
    const first = clock.after(pick([50, 1000, 6000, 30_000]), tellQuote);
    const further = clock.every(7000, tellQuote);
    // Both timers must go: the first may still be waiting when the watch ends early.
    return toDisposable(() => {
      first.dispose();
      further.dispose();
    });
  };
  const told: string[] = [];
  const tellUser = (text: string) => {
    told.push(text);
    tell(`${uid} reads: ${text}`);
  };
  const followed = follow(window, uid, undefined, { clock, now, watch, chaseQueue, tellUser });
  followed.seeAll();
  const host = {
    ...{ publicCache: followed.publicCache, requests: window.requests, adapter: window.adapter },
    posts: () => userPostsOf(post),
  };
  return {
    ...{ ...followed, window, told },
    /** What waits for him, by hedges. */
    waiting(id: string): TradeRow[] {
      // Reads this window's own cache, so a row that hasn't reached the user yet doesn't wait for
      // him either.
      const rows = [...window.cache.getInstr().values()].filter((row) => row['hedgeuuid'] === id);
      return rows.filter((row) => window.adapter.isAllowApprove(row));
    },
    approve: (rows: readonly TradeRow[]) => HedgeInstrApproveExec(host, rows),
    refuse: (rows: readonly TradeRow[]) => window.adapter.cancelOrderAdapter(rows),
    looksAfter(id: string): boolean {
      const { invalid, toOrder } = sentHedges(followed.publicCache);
      return id in invalid || id in toOrder || followed.service['running'].has(id);
    },
    close() {
      followed.service.dispose();
      followed.chases.dispose();
      window.line.close();
    },
  };
}

const timeOf = ({ firm }: World) => {
  const now = new Date(firm.practice.day.now());
  // Padded so that the hour keeps two digits: 9:30:05 gives 93005 and then 093005.
  return String(now.getHours() * 10_000 + now.getMinutes() * 100 + now.getSeconds()).padStart(6, '0');
};

simulate('hedges', async (world) => {
  const { firm, clock, chance, pick, between, tell, pass } = world;
  const { exchange, workflows, changeWorkflow } = firm.practice;
  const books = hedgeBooks(world);
  const people = new Map<number, { post: string; page?: Page }>([[SENDER, { post: 'im' }]]);
  // Half of the draws have no approver, two of six have one for both legs, and one of six has a
  // second one for the futures.
  const approvers = pick([0, 0, 0, 1, 1, 2]);
  for (const projectid of approvers ? [SHARES, FUTURES] : []) {
    const [standard] = workflows.of(projectid);
    const approver = approvers === 2 && projectid === FUTURES ? OTHER : APPROVER;
    people.set(approver, { post: 'assessor' });
    // Keeps the first node of the workflow and puts the approver behind it, so that an instruction
    // has to pass him.
    changeWorkflow({ ...standard!, flowtype: '1', nodes: [standard!.nodes[0]!, [approver]] });
  }
  const queue = openChaseQueue(clock);
  const told: string[] = [];
  const open = async (uid: number) => {
    const person = people.get(uid)!;
    person.page = await openPage(world, uid, person.post, queue);
  };
  const close = (uid: number) => {
    const person = people.get(uid)!;
    // Saved before the page is dropped, as its list of texts goes with it and is needed for the
    // judgement.
    told.push(...(person.page?.told ?? []));
    person.page?.close();
    person.page = undefined;
  };
  for (const uid of people.keys()) await open(uid);
  const ids: string[] = [];
  const [done, refused, byHand] = [new Set<string>(), new Set<string>(), new Set<string>()];
  /** He has wanted what becomes of it himself. */
  const knows = (id: string) => told.push(`${nameOf(id)}剩余`);
  const twice: string[] = [];
  const underWay = new Set<string>();
  const { order } = exchange;
  exchange.order = (instr, ...terms) => {
    const outcome = order.call(exchange, instr, ...terms);
    // Too much ordered by hand is the user's own doing and doesn't count against the hedge.
    if (/超出指令剩余/.test(outcome.errmsg) && !byHand.has(instr!.kid)) twice.push(instr!.kid);
    return outcome;
  };
  /** What was told as answered, and isn't. */
  const vain: string[] = [];
  const answersOf = (uid: number, kid: unknown) =>
    exchange.steps.filter(({ instr, user }) => instr.kid === kid && user.uid === uid).length;
  // The number is the place in ids. As ids only grows, a name stays with its hedge, and it equals
  // the one that place gives before it adds the id.
  const nameOf = (id: string) => `期现${ids.indexOf(id) + 1}号`;
  const rowsOf = (id: string) => books.booked(id);

  const place = ({ window, publicCache }: Page) => {
    const terms = {
      priority: pick(['0', '1', '2']),
      stkQty: pick([0.25, 0.5, 1]),
      ftQty: pick([1, 2, 3]),
      isBasis: chance(20),
      basis: 90,
    };
    const wanted = {
      prices: [pick([92, 109, 109, 120]), pick([92, 109, 109, 120])] as const,
      isAwaited: approvers > 0,
      isClosing: chance(20),
      isFollowing: chance(25),
      name: `期现${ids.length + 1}号`,
      ...(!approvers && chance(25) && { chase }),
    };
    const { uuid, send } = hedgeOrder(window, { publicCache }, terms, wanted, world);
    // Noted before the answer comes, so the steps that follow can already pick this hedge.
    ids.push(uuid);
    tell(`${wanted.name} ${JSON.stringify({ ...terms, ...wanted })}`);
    void send().then((answer) => {
      tell(`${wanted.name} answered ${answer.errcode ?? 0} ${answer.errmsg ?? ''}`);
      // An answer that is neither refused nor done goes into neither set; then the hedge may be
      // there or not.
      if (outcomeOf(answer) === 'refused') refused.add(uuid);
      if (outcomeOf(answer) === 'done') done.add(uuid);
    });
  };
  const cancel = () => {
    const id = pick(ids);
    const rows = rowsOf(id);
    if (!rows.length) return;
    const one = pick(rows);
    const isLeg = chance(30);
    if (books.statusOf(id) === HEDGE_ENDED) knows(id);
    // Mostly a single instruction; in three of ten cases the whole leg, which is every row of the
    // same market.
    for (const row of rows.filter((row) => row === one || (isLeg && row.market === one.market))) {
      tell(`taken back ${row.stkcode} of ${nameOf(id)}`);
      exchange.cancelInstr(row.instrsno, getStkid(row));
    }
  };
  const answer = () => {
    for (const [uid, { page, post }] of people) {
      const id = pick(ids);
      const rows = (post === 'assessor' && page?.waiting(id)) || [];
      // his list asks nothing about what he has answered until he hears what came of it
      if (!rows.length || chance(30) || underWay.has(uid + id)) continue;
      underWay.add(uid + id);
      // Counted first, to tell a new step from older ones: if an answer is told as done and the
      // count is still 0 as before, it never reached the exchange.
      const before = new Map(rows.map(({ kid }) => [kid, answersOf(uid, kid)]));
      const isPassed = chance(90);
      tell(`${uid} says ${isPassed ? 'yes' : 'no'} to ${rows.length} of ${nameOf(id)}`);
      void (isPassed ? page!.approve(rows) : page!.refuse(rows)).then((outcomes) => {
        underWay.delete(uid + id);
        tell(`${uid} hears ${outcomes.map(({ state, reason }) => state + reason)}`);
        for (const { row, state } of outcomes)
          if (state === 'done' && answersOf(uid, row['kid']) <= before.get(row['kid'])!)
            vain.push(`${uid}'s answer to ${row['stkcode']} of ${nameOf(id)} was told as done, and never came`);
      });
    }
  };
  const force = ({ service, strategies, hedges }: Page) => {
    const id = pick(ids);
    const wanted = pick([HEDGE_STARTED, HEDGE_ENDED] as const);
    // This page may not have heard of the hedge yet.
    if (!hedges()[id]) return;
    tell(`${nameOf(id)} is forced to ${wanted}`);
    const isGivenUp = (uuid: string) => service.isGivenUp(uuid);
    void saveHedgeStartStop(strategies, hedges(), [{ kid: id }], wanted, isGivenUp).then(([outcome]) => {
      tell(`${nameOf(id)} forced: ${outcome!.state} ${outcome!.reason}`);
      // An unclear outcome counts as well, since he has asked for the end and may have got it. A
      // refused one doesn't.
      if (wanted === HEDGE_ENDED && outcome!.state !== 'refused') knows(id);
    });
  };
  const orderByHand = () => {
    const rows = ids.flatMap(rowsOf).filter((row) => row.instrstkstatus === valid && row.instrqty > row.orderqty);
    if (!rows.length) return;
    const row: InstrRow = pick(rows);
    // 100 or 200 can be more than is left, which the exchange then has to turn down.
    const qty = row.market === '1' ? pick([100, 200, sub(row.instrqty, row.orderqty)]) : 1;
    // Must come before the order, because the wrapper around exchange.order looks here while the
    // order is placed.
    byHand.add(row.kid);
    const { errmsg } = exchange.order(row, qty, Number(row.instrprice), { uid: SENDER, name: '' });
    tell(`by hand ${qty} of ${row.stkcode} of ${nameOf(String(row.hedgeuuid))} ${errmsg}`);
  };
  const leave = async (page: Page) => {
    const { unfinished } = page.service;
    tell(`leaves, asked about ${unfinished.map(nameOf)}`);
    for (const id of unfinished) knows(id);
    let left: string[] | undefined;
    // Whichever comes first: the ids that couldn't be ended, or a '?' once the limit is over.
    const ending = raceTimeout(page.service.endAll('用户退出登录, 已强制终止'), LEAVE_LIMIT, () => ['?'], clock);
    void ending.then((ids) => {
      left = ids;
    });
    // Lets time pass in small steps instead of just awaiting the race, whose limit runs on the
    // same clock.
    while (!left) await pass(50);
    // a general word counts for all
    for (const id of left) told.push(`${id === '?' ? ids.map(nameOf) : nameOf(id)}未能终止，剩余`);
    tell(`not ended: ${left}`);
    // In three of ten cases he stays after all, and later steps go on with the page as endAll left
    // it.
    if (!chance(30)) close(SENDER);
  };
  const basis = () => {
    const updatetime = Number(timeOf(world));
    for (const direction of ['B', 'S']) {
      const { stkcode } = contract(world, direction);
      for (const { page } of people.values())
        page?.quotes.fire({ market: 'F', stkcode, basis: 95, isvalidbasis: '1', updatetime });
    }
  };

  for (let step = between(5, 16); step > 0; step--) {
    if (chance(45)) world.harm(calls, ['instr', 'order', 'match'], { uid: SENDER, accounts: [SHARES, FUTURES] });
    const { page } = people.get(SENDER)!;
    const what = between(0, 99);
    // A round that finds the sender gone just opens his page again.
    if (!page) await open(SENDER);
    else if (what < 35 || !ids.length) {
      // No more than three hedges in a run; a draw beyond that places nothing, but the round still
      // answers and lets time pass.
      if (ids.length < 3) place(page);
    } else if (what < 50) cancel();
    else if (what < 55) force(page);
    else if (what < 62) orderByHand();
    else if (what < 71) await leave(page);
    else if (what < 76) {
      const uid = pick([...people.keys()]);
      tell(`the page of ${uid} begins anew`);
      close(uid);
      await open(uid);
    } else basis();
    if (ids.length) answer();
    await pass(pick([50, 500, 3000, 12_000, 40_000]));
  }
  await world.recover(0);
  // Ten more rounds without harm, in which quotes and approvals keep coming, so that a hedge
  // waiting for either can still get on.
  for (let time = 0; time < 10; time++) {
    basis();
    answer();
    await pass(30_000);
  }
  const old = [...people].flatMap(([uid, { page }]) =>
    page ? staleRecords(world, page.window, uid, [SHARES, FUTURES]).map((fault) => `${uid}: ${fault}`) : [],
  );
  const isLooked = (id: string) => [...people.values()].some(({ page }) => page?.looksAfter(id));
  // Worked out in full while the pages are open; once they are closed, page is undefined and
  // nobody would seem to look after anything. The closing after it also brings in the last texts.
  const looked = new Set(ids.filter(isLooked));
  for (const uid of people.keys()) close(uid);
  queue.dispose();
  return [
    ...vain,
    ...old,
    ...ids.flatMap((id) => faultsOf(id, told.filter((text) => text.includes(nameOf(id))).join('\n'))),
  ];

  function faultsOf(id: string, texts: string): string[] {
    const rows = rowsOf(id);
    // Being told as done needs rows at the exchange. Without rows and without that word there is
    // nothing to judge, and faultsOfHedge returns an empty list.
    if (!rows.length && done.has(id)) return [`${nameOf(id)} was told as done, and isn't there`];
    const story = {
      ...{ name: nameOf(id), rows, orders: books.ordersOf(id), status: rows.length && books.statusOf(id), texts },
      ...{ isLookedAfter: looked.has(id), isRefused: refused.has(id) },
      ...{ isByHand: rows.some(({ kid }) => byHand.has(kid)), isTwice: rows.some(({ kid }) => twice.includes(kid)) },
    };
    return faultsOfHedge(story, tell);
  }
});

/**
 * Stands below its use, which works because place runs after the first await of the callback, when
 * this module has been evaluated. It goes to a quarter of the hedges that need no approval.
 */
const chase = { $autoAddOrder: { interval: 5, num: 3, priceMode: '3', priceType: 'M' } };
