/*
 * Plays subscriptions through from a user's page to a practice firm: a desk is opened over the
 * page's cache, codes are ticked, the plan becomes requests, and the outcomes are compared with
 * what the practice exchange has booked. One firm and one manual clock serve all the tests, and
 * only the injected faults are cleared in between, so bookings pile up. The tests therefore have
 * an order: the last one sends nothing itself and works on the three subscriptions the first one
 * left for its account. Later counts of bookings are taken relative to a number read beforehand.
 */
import {
  ApproveResult,
  asset_path_type,
  flowType_const,
  formatDate,
  type LbmAnswer,
  ManualClock,
  numberOf,
  PB_LBM,
  type TradeRow,
  textOf,
  toldOf,
} from '@ob/trade';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { sendRows } from '../../confirm-popups/common/send-order';
import { CalcFlow } from '../../data/common/calc-flow';
import { NewIssues } from '../../data/common/new-issues';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { IssueDesk, type IssueKind } from '../common/issue-desk';
import { Subscribed, subscriptionRequest } from '../common/subscribed';

// A day's subscriptions, from the ticked issues and accounts to the firm's books and back.

const [FIRST, DEALT] = [1001, 1009];
const clock = new ManualClock(Date.now());
let firm: TestFirm;
beforeAll(async () => {
  firm = await startFirm(clock, 96);
});
afterAll(() => firm.stop());
beforeEach(() => firm.practice.faults.clear());

/**
 * Reads the practice exchange's own books and not a page's cache, so a booking counts here even
 * while its push to the page is lost. It spans all accounts and the earlier tests.
 */
const booked = () => [...firm.practice.exchange.instrs.values()].filter(({ bsflag }) => bsflag === '0D');

/**
 * The day comes from the manual clock that the firm was started with, so both agree on it when a
 * test moves the clock.
 */
const today = () => formatDate('yyyyMMdd', new Date(clock.now()));

/** The page of a user, with these accounts ticked. */
async function openDesk(kind: IssueKind, isTicked: (account: TradeRow) => boolean) {
  const { cache, line, rules, ...window } = await firm.open();
  cache.feed(new CalcFlow({ clock, cache, instructionProjects: {}, mustRestart() {} }));
  const ask = async (funcid: number, params: object = {}) => toldOf(await line.api.callLBMAsync(funcid, params));
  // Kept as a function, and handed out with the desk, so that a test can look at the plan before
  // the quota fields of these rows are known, and again after.
  const loadShareholders = async () => cache.setStkholder((await ask(PB_LBM.CACHE_STKHOLDER)).data);
  const issues = new NewIssues({ ask, clock, cache, loadShareholders });
  // Subscribed gets functions instead of values: instructions and doubtful sides are read from the
  // cache at the moment of asking, so later pushes are seen.
  const subscribed = new Subscribed({
    ...{ instructions: () => cache.getInstr().values(), today },
    unknown: () => cache.untold.doubtfulSides(),
  });
  const accounts = cache.getAsset().filter((asset) => ['0', '3'].includes(asset.busiflag) && isTicked(asset as never));
  const selection = { accounts: accounts.map((asset) => ({ asset })) };
  const desk = new IssueDesk(kind, { issues, subscribed, accounts: selection, rules: rules.ipo });
  await issues.load();
  const host = { send: (request: object) => rules.ipo.instrOrderMulti(request) as Promise<LbmAnswer[]> };
  // Sends the rows as they are, past the plan's error flags and past subscribed.follow. Tests use
  // it to put to the firm what press would hold back.
  const send = (rows: readonly TradeRow[]) => sendRows(host, rows, (row) => subscriptionRequest(row, {}));
  // The plan is made anew at each press and rows with an error are dropped. Going through
  // subscribed.follow lets a press know what an earlier one has sent.
  const press = () => {
    const rows = desk.plan().rows.filter(({ isHasError }) => !isHasError);
    return subscribed.follow(rows, send);
  };
  return { ...window, cache, line, rules, desk, issues, loadShareholders, send, press, accounts };
}

/**
 * Ticks go by kid, so codes are first looked up in the desk's rows. A code that isn't listed is
 * skipped silently, and before the rows are loaded nothing is ticked.
 */
const codes = (desk: IssueDesk, ...wanted: string[]) =>
  desk.tick((desk.rows ?? []).filter(({ stkcode }) => wanted.includes(textOf(stkcode))).map(({ kid }) => textOf(kid)));

test('50 accounts subscribe in one go, each within its quotas, as the books have it', async () => {
  // advisers place for some
  const byAdvisers = flowType_const.FLOWTYPE_INSTRUCTOR_APPROVER_N_TRADER;
  // Accounts that are frozen, in another state or placed for by advisers are left out, since below
  // each outcome has to be done.
  const isFit = ({ fundacctstatus, isFreeze, flowtype }: TradeRow) =>
    fundacctstatus === '0' && isFreeze === '0' && flowtype !== byAdvisers;
  const open = await openDesk('ipo', isFit);
  const { desk, press, loadShareholders, cache, accounts } = open;
  expect(accounts.length).toBeGreaterThanOrEqual(50);
  codes(desk, '730991', '301991', '787991');
  // until the firm has told them, quotas keep nobody back
  expect(desk.plan()).toMatchObject({ left: 0 });
  await loadShareholders();
  const { rows, left } = desk.plan();
  // those at the desk for institutions have none yet
  expect(left).toBe(accounts.filter(({ pathtype }) => pathtype === asset_path_type.uf20JG).length);
  const outcomes = await press();
  // State and reason are folded into one string and then into a set, so a single outcome that
  // differs among the many shows up with its reason.
  expect(new Set(outcomes.map(({ state, reason }) => state + reason))).toEqual(new Set(['done']));

  const { exchange } = firm.practice;
  const own = (projectid: unknown) => booked().filter((instr) => instr.projectid === Number(projectid));
  for (const { projectid } of accounts) {
    const cards = cache.getStkholder().filter((card) => card['projectid'] === projectid && card['mainflag'] === '0');
    const quota = (market: string, field: string) => numberOf(cards.find((card) => card['market'] === market)?.[field]);
    // The smaller of the issue's own limit and the account's quota. With a quota of 20,000 on
    // market 1, 730991 gives min(16,000, 20,000) = 16,000; with 5,000 it gives 5,000. 787991 is on
    // the same market but draws on newstiqty, a separate quota.
    const most = {
      730991: Math.min(16_000, quota('1', 'newstkqty')),
      301991: Math.min(9500, quota('0', 'newstkqty')),
      787991: Math.min(60_000, quota('1', 'newstiqty')),
    };
    const asked = Object.fromEntries(own(projectid).map(({ stkcode, instrqty }) => [stkcode, instrqty]));
    // The projectid stands on both sides so that a failure names the account. Codes with a
    // quantity of 0 are taken out, because no instruction is expected for them.
    expect([projectid, asked]).toEqual([
      projectid,
      Object.fromEntries(Object.entries(most).filter(([, quantity]) => quantity > 0)),
    ]);
    // nobody pays before lots are drawn
    expect(exchange.accounts.get(Number(projectid))!.available).toBe(100_000_000);
  }
  // This counts flagged rows too, while press sends none of those, so it holds only if no row of
  // the plan had an error.
  expect(booked()).toHaveLength(rows.length);

  // whoever presses again subscribes no second time, before the pushes and behind them
  expect(await press()).toEqual([]);
  // The press above came before this wait, when the cache need not have the instructions yet. From
  // here on the plan can judge by the cache, and it keeps its rows but flags them.
  await vi.waitFor(() => expect(cache.getInstr().size).toBe(rows.length));
  expect(desk.plan().rows.every(({ isHasError }) => isHasError)).toBe(true);
  open.line.close();
});

test('an answer that is lost or late is unknown, and nothing goes out twice', async () => {
  const { desk, press, cache, line } = await openDesk('ipo_bond', ({ projectid }) => projectid === FIRST);
  codes(desk, '754991');
  desk.changeQty(desk.rows![0]!['kid'], '20');
  const before = booked().length;
  // Both ways of learning the result are disturbed: the answer comes late and the push of the
  // instruction is lost. What the firm has booked is then unknown to the page.
  firm.practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI, ms: 300 });
  firm.practice.faults.add({ kind: 'losePush', topic: 'instr' });
  // Not awaited yet: the booking has to be seen and the clock moved on while the answer is still
  // out. Waiting for the booking first proves that the outcome is unknown although the firm has
  // the subscription.
  const sending = press();
  await vi.waitFor(() => expect(booked()).toHaveLength(before + 1));
  clock.advance(10_000);
  expect(await sending).toMatchObject([{ state: 'unknown' }]);
  expect(desk.plan().rows).toMatchObject([{ isHasError: true, remark: '已发送，正在等待结果' }]);
  // the answer comes after all
  await vi.waitFor(() => expect(desk.plan().rows[0]!.remark).toContain('已申购'), 3000);
  expect([await press(), booked().length]).toEqual([[], before + 1]);
  void cache;
  line.close();
});

test('the firm refuses what is beyond a quota, and a second subscription, by name', async () => {
  const { desk, send, line } = await openDesk('ipo', ({ projectid }) => projectid === FIRST);
  codes(desk, '787991', '889991');
  desk.changeQty(desk.rows!.find(({ stkcode }) => stkcode === '889991')!['kid'], '100');
  // nothing of the quotas is known here
  const [star, beijing] = desk.plan().rows;
  const reason = expect.stringMatching(/^申购数量超过可用额度：岚芯申购最多可申购\d+股$/);
  expect(await send([star!])).toMatchObject([{ state: 'refused', reason }]);
  expect(await send([beijing!])).toMatchObject([{ state: 'done' }]);
  const again = '该资产单元已申购衡远股份，不能重复申购';
  // The same row goes out again through send, since press is there to keep a second one from
  // leaving. Here the firm itself has to refuse it.
  expect(await send([beijing!])).toMatchObject([{ state: 'refused', reason: again }]);
  line.close();
});

test('a dealer carries a subscription out; what waits can be taken back, what the exchange has can not', async () => {
  const { cache, rules, line } = await openDesk('ipo', () => false);
  const own = () =>
    [...cache.getInstr().values()].filter((row) => row['projectid'] === DEALT && row['bsflag'] === '0D');
  // No account is ticked, so these come from the first test, one for each of its three codes. The
  // page is only opened to watch and to cancel.
  await vi.waitFor(() => expect(own()).toHaveLength(3));
  const [first, second] = own();
  expect(rules.ipo.calcCancelData({ datas: own() }).filterData).toHaveLength(3);

  const dealer = await firm.open('100009', 'dealer');
  // The dealer has a cache of his own, and the approval is given the rows from there, so the
  // instruction must have reached him first.
  const waiting = () => [...dealer.cache.getInstr().values()].filter(({ kid }) => kid === first!['kid']);
  await vi.waitFor(() => expect(waiting()).toHaveLength(1));
  const outcomes = await dealer.rules.ipo.approveOrder({ datas: waiting(), opType: ApproveResult.PASS });
  expect(outcomes).toMatchObject([{ state: 'done' }]);
  await vi.waitFor(() => expect(cache.getInstr(first!['kid'])?.['order_counts']).toBe(1));
  const [order] = [...firm.practice.exchange.orders.values()].filter(({ instrkid }) => instrkid === first!['kid']);
  expect(order).toMatchObject({ orderqty: first!['instrqty'], orderprice: first!['instrprice'], matchqty: 0 });

  expect(await rules.ipo.cancelOrder({ datas: [second!] })).toMatchObject([{ state: 'done' }]);
  await vi.waitFor(() => expect(cache.getInstr(second!['kid'])?.['instrstkstatus']).toBe('3'));
  // Of the three, the first now has an order and the second is withdrawn, which leaves the third.
  // The index relies on the cache keeping its order when rows are updated.
  const left = rules.ipo.calcCancelData({ datas: own() }).filterData.map(({ kid }) => kid);
  expect(left).toEqual([own()[2]!['kid']]);
  dealer.line.close();
  line.close();
});
