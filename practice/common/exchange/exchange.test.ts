/*
 * Checks the Exchange from outside: instructions go in through `place`, `placeHedge` or `advise`,
 * the manual clock is moved on, and the rows that `records` gives back are compared with what was
 * expected. Nothing settles by itself, so a test that wants a match must advance the clock between
 * placing and reading. Prices, projects, workflows and the exchange are built anew before each
 * test, while the securities are made once and shared. What the exchange pushes is gathered in
 * `published`, which shows that a refusal leaves no trace and that pushed rows agree with queried
 * ones.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { ManualClock } from '../../../base/core/common/clock';
import { getInstrStatus } from '../../../base/core/common/trade/instr-status';
import type { TradeRow } from '../../../base/core/common/trade/row';
import { instr_status_const as status } from '../../../base/core/common/vocabulary/codes';
import { constituentsOf } from '../funds';
import { Prices } from '../prices';
import { randomOf } from '../random';
import { Securities } from '../securities';
import { seedProjects } from '../seed-projects';
import { FirmWorkflows } from '../workflows';
import { bustle } from './bustle';
import { Exchange } from './exchange';
import type { Change, InstrLine, Topic } from './rows';
import { taskProgress } from './task-progress';

/**
 * Months count from 0, so this is 5 January 2024, 10:00 local time. Deadlines, algorithm times and
 * the expected `modifytime` further down are written out for this moment and must move with it.
 */
const START = new Date(2024, 0, 5, 10, 0, 0).getTime();
/**
 * Made at module level because the `describe` bodies and the `test.each` tables read it while
 * tests are being collected, before any `beforeEach` has run.
 */
const securities = new Securities(START);
const user = { uid: 1, name: '测试' };
const [NORMAL, FUTURES, IDLE, FROZEN, DEALT] = [1001, 1004, 1006, 1007, 1009];

let clock: ManualClock;
let exchange: Exchange;
let published: Change[];

beforeEach(() => {
  clock = new ManualClock(START);
  published = [];
  // The cut of the projects must still contain those the tests name, the highest being 1021. The
  // workflows are built from the same list, so both know the same projects.
  const host = {
    clock,
    securities,
    prices: new Prices(clock),
    projects: seedProjects().slice(0, 24),
    // A constant instead of chance makes a run repeatable; the busy test hands its own seeded
    // generator to `bustle`.
    random: () => 0.9,
  };
  exchange = new Exchange({
    ...host,
    workflows: new FirmWorkflows(host.projects),
    // The arrow looks up `published` when it is called, so a test can assign a new empty array
    // midway and then see only what is pushed afterwards.
    publish: (all) => published.push(...all),
  });
});

/**
 * A purchase of 1000 shares that passes the checks for the default account. The merge is shallow
 * and `change` comes last: giving `more` replaces the empty object as a whole.
 */
const line = (change: Partial<InstrLine>): InstrLine => ({
  ...{
    projectid: NORMAL,
    market: '1',
    stkcode: '600000',
    bsflag: '0B',
    pricemode: '1',
    price: 0,
    qty: 1000,
    amount: 0,
  },
  more: {},
  ...change,
});
/**
 * Places a single line and returns its single result, which holds `instrsno` when accepted and
 * `errmsg` when refused.
 */
const place = (change: Partial<InstrLine>) => exchange.place([line(change)], user)[0]!;
/**
 * Queries the exchange afresh on each call, so a row taken before the clock moves should be read
 * again rather than reused.
 */
const rowsOf = (topic: Topic, projectid = NORMAL): TradeRow[] =>
  exchange.records(new Set([projectid]), [topic]).map(({ row }) => row);
const asset = (projectid = NORMAL) => rowsOf('asset', projectid)[0]!;
/**
 * Takes the first row with that code. Where a scheme holds a part of it, the row of the whole
 * account stands first, so this returns the account's total.
 */
const holding = (stkcode: string, projectid = NORMAL) =>
  rowsOf('stkhold', projectid).find((row) => row.stkcode === stkcode);

test('a purchase becomes an order, a match, a holding and a fee', () => {
  // Read before placing, since the order freezes money at once: the available amount falls before
  // anything is matched.
  const before = asset().t0insassetavl as number;
  const { instrsno } = place({ more: { ori_param_value_instr_stk: '{"extend":1}' } });
  expect(rowsOf('order')).toMatchObject([{ orderstatus: '2', orderqty: 1000, ori_paramvalue: '{"extend":1}' }]);
  expect(asset().t0insassetavl).toBeLessThan(before);

  clock.advance(500);
  const [match] = rowsOf('match') as { matchprice: number; matchamt: number }[];
  expect(match).toMatchObject({ matchqty: 1000, instrsno, matchamt: 1000 * match!.matchprice });
  expect(rowsOf('order')).toMatchObject([{ orderstatus: '8', matchqty: 1000, orderfrozen_bal: 0 }]);
  expect(getInstrStatus(rowsOf('instr')[0]!)).toBe(status.AllMatch);
  // bought today, so it can't be sold today
  expect(holding('600000')).toMatchObject({ stkholdqty: 1000, t0stkavl: 0, costprice: match!.matchprice });
  // A fee of 0.03 %, rounded to cents: an amount of 10,000 gives 30,000 / 100 = 300, and 300 / 100
  // = 3.00.
  const fee = Math.round((match!.matchamt * 3) / 100) / 100;
  // The balance is what was there less the amount and the fee, with nothing left frozen.
  // `toFixed(2)` removes the binary remainder of the subtraction, because `toMatchObject` compares
  // exactly.
  expect(asset()).toMatchObject({ fee, t0insassetavl: Number((before - match!.matchamt - fee).toFixed(2)) });
});

test('each project has its own instruction, and no line writes over another', () => {
  const [first, second] = ['600000', '600001'];
  const lines = [
    line({ stkcode: first }),
    line({ stkcode: second }),
    line({ stkcode: first, projectid: DEALT }),
    line({ stkcode: first, qty: 300 }),
  ];
  const numbers = exchange.place(lines, user).map(({ instrsno }) => instrsno!);
  // Lines of one project with different codes share a number. Another project gets the next one,
  // and so does the fourth line, because its code is already in the first instruction and would
  // overwrite that line there.
  expect(numbers).toEqual([numbers[0], numbers[0], numbers[0]! + 1, numbers[0]! + 2]);
  // A number alone isn't enough to find a line, as the first two share theirs; market and code
  // complete the key.
  const booked = numbers.map((instrsno, index) => exchange.findInstr(instrsno, '1', lines[index]!.stkcode));
  expect(booked.map((instr) => [instr?.projectid, instr?.instrqty])).toEqual([
    [NORMAL, 1000],
    [NORMAL, 1000],
    [DEALT, 1000],
    [NORMAL, 300],
  ]);
});

test('of what an account doesn’t have whole a part is sold, and no more is kept than that', () => {
  // At least 1000 must be sellable, so that the instruction for twice the amount is large enough
  // to be ordered in two halves.
  const own = rowsOf('stkhold', DEALT).find(({ market, t0stkavl }) => market === '1' && Number(t0stkavl) >= 1000)!;
  const [stkcode, held] = [String(own.stkcode), Number(own.t0stkavl)];
  const price = Math.floor(Number(own.last_price) * 1.05 * 100) / 100;
  // Asks for twice what is held. `unchecked` is what lets this line through here; the same
  // shortage is refused in the tests that leave it out.
  const sale = { projectid: DEALT, stkcode, bsflag: '0S', pricemode: '2', price, qty: 2 * held, unchecked: '3' };
  const instr = exchange.findInstr(place(sale).instrsno!, '1', stkcode)!;
  // Only someone on the waiting list may order, so the dealer is taken from the instruction
  // itself.
  const dealer = { uid: (instr['awaitlist'] as { userid: number }[])[0]!.userid, name: '' };
  const order = () => {
    exchange.order(instr, held, price, dealer);
    // `at(-1)` relies on the newest order coming last. The first order uses up the holding; the
    // second finds 0 available, must not push that below 0, and says so in its remark.
    return [holding(stkcode, DEALT)!.t0stkavl, rowsOf('order', DEALT).at(-1)!.remark];
  };
  expect([order(), order()]).toEqual([
    [0, ''],
    [0, '可用数量不足'],
  ]);
});

test('what is on sale can not be sold twice, and comes back when the instruction is cancelled', () => {
  const own = rowsOf('stkhold').find((row) => row.stkcode === '600207')!;
  const sale = { stkcode: '600207', bsflag: '0S', pricemode: '2', qty: own.t0stkavl as number };
  // 5 % above the last price, cut to cents: 10.00 becomes 1050 / 100 = 10.50. So far up the sale
  // stays open, and its shares stay frozen, while the clock runs.
  const far = Math.floor((own.last_price as number) * 105) / 100;
  const { instrsno } = place({ ...sale, price: far });
  clock.advance(2000);
  expect(holding('600207')).toMatchObject({ t0stkavl: 0, orderfrozen_qty: sale.qty });
  // Nothing is available any more although the shares are still held, so even the smallest lot is
  // refused.
  expect(place({ ...sale, qty: 100 })).toEqual({ errmsg: '可用数量不足' });

  // Cancelling wants the `stkid`, the code with its market suffix, and not the bare code that
  // `findInstr` takes.
  expect(exchange.cancelInstr(instrsno!, '600207SS')).toMatchObject({ errmsg: '' });
  expect(holding('600207')).toMatchObject({ t0stkavl: sale.qty, orderfrozen_qty: 0, instrfrozen_qty: 0 });
  expect(rowsOf('order')).toMatchObject([{ orderstatus: '6', cancelqty: sale.qty }]);
  expect(getInstrStatus(rowsOf('instr')[0]!)).toBe(status.canceled);
});

test('a scheme has its part of a holding: both change with its deals, and its target only with what it wants', () => {
  // The scheme's number is the project's followed by a 1, here 10011.
  const [SCHEME, code] = [NORMAL * 10 + 1, '600207'];
  const parts = () =>
    rowsOf('stkhold')
      .filter(({ stkcode }) => stkcode === code)
      .map(({ schemeid, stkholdqty, t0stkavl, targetqty }) => ({ schemeid, stkholdqty, t0stkavl, targetqty }));
  const [whole, own] = parts();
  expect([whole, own]).toEqual([
    { schemeid: 0, stkholdqty: 20_000, t0stkavl: 20_000, targetqty: 0 },
    { schemeid: SCHEME, stkholdqty: 2000, t0stkavl: 2000, targetqty: 2000 },
  ]);
  const sale = { stkcode: code, bsflag: '0S', schemeid: SCHEME };
  // The limit is the scheme's own 2000 shares, not the 20,000 of the account.
  expect(place({ ...sale, qty: 2100 }).errmsg).toBe('可用数量不足');
  expect(place({ ...sale, schemeid: 5, qty: 100 }).errmsg).toBe('组合不存在');
  // This sale names no target, so it leaves `targetqty` at 2000; the later one carries 1500 and
  // sets it.
  place({ ...sale, qty: 500 });
  // A scheme can't be ended while an instruction for it is under way, so this has to come before
  // the clock lets the sale finish.
  expect(exchange.manageScheme(NORMAL, SCHEME, '', true).errmsg).toContain('进行中的指令');
  clock.advance(2000);
  place({ ...sale, qty: 100, target: 1500 });
  clock.advance(2000);
  // Both rows lose 500 + 100: the account goes from 20,000 to 19,400, the scheme from 2000 to
  // 1400. The target is 1500 as asked for, not the quantity that resulted.
  expect(parts()).toEqual([
    { ...whole, stkholdqty: 19_400, t0stkavl: 19_400 },
    { ...own, stkholdqty: 1400, t0stkavl: 1400, targetqty: 1500 },
  ]);
  // Rows with a `schemeid` are parts of the account's rows, so adding them too would count those
  // shares twice.
  expect(asset()['stkasset']).toBeCloseTo(
    rowsOf('stkhold').reduce((sum, row) => sum + (row['schemeid'] ? 0 : Number(row['stkmktvalue'])), 0),
    1,
  );
  // With `false` the scheme gets its new name, with `true` it is ended. Both changes must reach
  // all three of its holdings.
  exchange.manageScheme(NORMAL, SCHEME, '新名', false);
  exchange.manageScheme(NORMAL, SCHEME, '新名', true);
  expect(rowsOf('stkhold').filter((row) => row['schemeid'] === SCHEME)).toMatchObject(
    Array(3).fill({ schemename: '新名', schemestatus: '9' }),
  );
});

test('where a trader carries instructions out, they wait for him', () => {
  const { instrsno } = place({ projectid: DEALT });
  const instr = () => exchange.findInstr(instrsno!, '1', '600000')!;
  expect(getInstrStatus(instr())).toBe(status.NotExec);
  const dealer = { uid: 100009, name: '秦书言' };
  expect(instr()).toMatchObject({ awaitlist: [{ userid: dealer.uid }], transfer_location: 10_001 });
  expect(exchange.order(instr(), 400, 0, user).errmsg).toContain('不在您的待处理列表');
  // More than the rest is refused whole instead of being cut down to the 1000 that are left.
  expect(exchange.order(instr(), 1200, 0, dealer).errmsg).toContain('剩余数量1000');
  exchange.order(instr(), 400, 0, dealer);
  // The status already says ordered after 400 of 1000, yet the remaining 600 can still be ordered
  // below. Whether anything is left can't be told from this status.
  expect(getInstrStatus(instr())).toBe(status.OrderComplete);
  expect(exchange.order(instr(), 600, 0, dealer).errmsg).toBe('');
  clock.advance(1000);
  expect(getInstrStatus(instr())).toBe(status.AllMatch);
});

test('what the exchange throws out stays with its dealer, who orders it anew or refuses it; a part of it is ordered for good', () => {
  const { instrsno } = place({ projectid: DEALT });
  const instr = exchange.findInstr(instrsno!, '1', '600000')!;
  const dealer = { uid: 100009, name: '秦书言' };
  const order = (qty: number, price = 0) => exchange.order(instr, qty, price, dealer).errmsg;
  // The call itself succeeds although the price is beyond the limit: the failure shows only in the
  // instruction's status, so callers have to look at both.
  expect([order(1000, 9999), getInstrStatus(instr)]).toEqual(['', status.OrderFail]);
  expect([order(400), getInstrStatus(instr)]).toEqual(['', status.OrderComplete]);
  // Once 400 shares have gone out the instruction can't be refused any more, whereas one whose
  // only order was thrown out can.
  expect(exchange.refuse(instr, '', dealer).errmsg).toContain('已部分委托');

  const other = exchange.findInstr(place({ projectid: DEALT }).instrsno!, '1', '600000')!;
  exchange.order(other, 1000, 9999, dealer);
  expect(exchange.refuse(other, '价格不合适', dealer).errmsg).toBe('');
  expect([getInstrStatus(other), other.awaitlist]).toEqual([status.ExecReject, []]);
  // Closing must leave a refused instruction alone; it would otherwise lose its status or the
  // reason given for it.
  exchange.close();
  expect([getInstrStatus(other), other['remark']]).toEqual([status.ExecReject, '价格不合适']);
});

test('approvers hand an instruction on to whom they choose among the next, until traders have it', () => {
  const APPROVED = 1021;
  const [first, second] = [
    { uid: 100010, name: '许观澜' },
    { uid: 100011, name: '温如玉' },
  ];
  // The user named in `next` has to belong to the node that follows, or nothing is placed.
  expect(place({ projectid: APPROVED, next: 100009 }).errmsg).toBe('分发用户100009不在下一节点中');
  const { instrsno } = place({ projectid: APPROVED, next: second.uid });
  const instr = () => exchange.findInstr(instrsno!, '1', '600000')!;
  expect([getInstrStatus(instr()), instr().transfer_location]).toEqual([status.NotApprove, 1]);
  // Both approvers could have been chosen, but only the one named in `next` has the instruction
  // waiting.
  expect(exchange.handOn(instr(), 0, first).errmsg).toContain('不在您的待处理列表');
  // Having the instruction isn't enough to order it: it must first have reached the traders' node.
  expect(exchange.order(instr(), 100, 0, second).errmsg).toContain('尚未到达末节点');
  expect(exchange.handOn(instr(), 100012, second).errmsg).toBe('');
  expect(getInstrStatus(instr())).toBe(status.NotExec);
  // The path keeps one entry for each node passed, the current one included, so it grows as the
  // instruction is handed on.
  expect(instr()).toMatchObject({
    awaitlist: [{ userid: 100012 }],
    translocation_list: [
      { userid: second.uid, location: 1 },
      { userid: 100012, location: 10_001 },
    ],
  });
  // Shenzhen has a way of its own
  const shenzhen = line({ projectid: APPROVED, market: '0', stkcode: '002001' });
  // With no `next` given, the workflow alone decides who gets the instruction; the market leads it
  // into flow 1.
  const [branch] = exchange.place([shenzhen], { uid: 100001, name: '周明远' });
  expect(exchange.findInstr(branch!.instrsno!, '0', '002001')).toMatchObject({
    flowsno: 1,
    awaitlist: [{ userid: 100011 }],
  });
});

test('futures ask for a margin, and give it back with the gain', () => {
  const contract = securities.all.find((security) => security.market === 'F')!;
  const before = asset(FUTURES).ext_currentbal as number;
  const short = { projectid: FUTURES, market: 'F', stkcode: contract.code, qty: 2 };
  // Opens a short position of two contracts, which `1X` below buys back.
  place({ ...short, bsflag: '1W' });
  clock.advance(500);
  const sold = rowsOf('match', FUTURES)[0]!.matchprice as number;
  place({ ...short, bsflag: '1X' });
  clock.advance(60_000);
  const bought = rowsOf('match', FUTURES)[1]!.matchprice as number;
  // A short position gains when the price falls: sold at 4000 and bought back at 3990 with a
  // multiplier of 300, say, gives 10 * 2 * 300 = 6000.
  const gain = (sold - bought) * 2 * contract.multiplier;
  const fees = asset(FUTURES).fee as number;
  // The margin doesn't appear in the sum, so any part of it that wasn't given back would show
  // here.
  expect(asset(FUTURES).ext_currentbal).toBeCloseTo(before + gain - fees, 2);
  const sides = rowsOf('stkhold', FUTURES).filter(({ stkcode }) => stkcode === contract.code);
  // The row of a closed side stays, with a quantity of 0.
  expect(sides.find(({ direction }) => direction === 'S')).toMatchObject({ stkholdqty: 0 });
});

describe('futures of Shanghai', () => {
  const { code: stkcode, close } = securities.all.find((security) => security.market === 'H')!;
  const steel = { projectid: FUTURES, market: 'H', stkcode, pricemode: '2', qty: 1 };
  // Closing sells 5 % below the close and opening buys 5 % above it, so that both are matched. The
  // rounding is needed because prices here move in steps of 1.
  const low = { ...steel, bsflag: '1V', price: Math.round(close * 0.95) };
  const today = { td_close: '1' };
  const earlier = { td_close: '0' };

  test('are closed as they were opened: today’s lots apart from the earlier ones, and each for its purpose', () => {
    expect(holding(stkcode, FUTURES)).toMatchObject({ t0stkavl: 4, t0stkavl_ft_yd_qty: 4 });
    // The four lots held are all from earlier days, so there is none of today to close.
    expect(place({ ...low, more: today }).errmsg).toBe('可用数量不足');
    place({ ...steel, bsflag: '1U', price: Math.round(close * 1.05), qty: 2 });
    clock.advance(60_000);
    // Two new lots make six, of which still only four are earlier ones.
    expect(holding(stkcode, FUTURES)).toMatchObject({ t0stkavl: 6, t0stkavl_ft_yd_qty: 4 });
    // on its way it can't be closed again
    expect(place({ ...low, qty: 3, more: earlier }).errmsg).toBe('');
    expect(holding(stkcode, FUTURES)).toMatchObject({ t0stkavl: 3, t0stkavl_ft_yd_qty: 1 });
    expect(place({ ...low, qty: 2, more: earlier }).errmsg).toBe('可用数量不足');
    expect(place({ ...low, qty: 2, more: today }).errmsg).toBe('');
    clock.advance(60_000);
    expect(holding(stkcode, FUTURES)).toMatchObject({ stkholdqty: 1, t0stkavl: 1, t0stkavl_ft_yd_qty: 1 });
    // One earlier lot is left, but it was opened under another `hedgeflag` and can't be closed
    // under this one.
    expect(place({ ...low, hedgeflag: '1', more: earlier }).errmsg).toBe('可用数量不足');
  });

  // Each row spoils one field of a line that would otherwise do, so that the message belongs to
  // that rule alone.
  test.each<[Partial<InstrLine>, string]>([
    [{ pricemode: '1' }, '上期所不支持市价委托'],
    [{ price: close + 0.5 }, '委托价格须为1的整数倍'],
    [{ hedgeflag: '7' }, '投机套保标志不正确'],
    [{ projectid: NORMAL }, '资产单元没有期货业务'],
    [{ bsflag: '0B' }, '业务类别与证券不符'],
  ])('with %o are refused', (change, errmsg) => {
    expect(place({ ...steel, bsflag: '1U', price: close, ...change })).toEqual({ errmsg });
  });
});

test.each([
  [{ projectid: IDLE }, '资产单元未激活'],
  [{ projectid: FROZEN }, '资产单元已冻结'],
  [{ stkcode: '999999' }, '证券代码不存在'],
  [{ stkcode: '600077' }, '证券已停牌'],
  [{ stkcode: '600013' }, '风控禁止：600013在公司黑名单中，禁止交易'],
  [{ qty: 150 }, '数量须不少于100，且为100的整数倍'],
  [{ qty: 100_000_000 }, '可用资金不足'],
  [{ bsflag: '0S' }, '可用数量不足'],
])('%o is refused', (change, errmsg) => {
  expect(place(change)).toEqual({ errmsg });
  // A refusal comes before anything is booked, so no row may have been pushed to a terminal.
  expect(published).toEqual([]);
});

test('a price beyond the limit makes a waste order, and the instruction can be ordered again', () => {
  const { instrsno } = place({ pricemode: '2', price: 900 });
  const instr = exchange.findInstr(instrsno!, '1', '600000')!;
  expect(rowsOf('order')).toMatchObject([{ orderstatus: '9' }]);
  expect(getInstrStatus(instr)).toBe(status.OrderFail);
  // The wasted order gives its quantity back: the full 1000 can be ordered once more, at a price
  // within the limit.
  expect(exchange.order(instr, 1000, 25, user).errmsg).toBe('');
});

test('after a busy time every account still adds up', () => {
  const projects = [NORMAL, DEALT];
  // A fixed seed makes the bustle the same on each run, so the count of matches checked below is
  // repeatable.
  const busy = bustle(exchange, { clock, random: randomOf(5), projects, perSecond: 20 });
  clock.advance(20_000);
  busy.dispose();
  // Trading must have stopped before the open rest is cancelled, or new orders would freeze money
  // again. The loop runs over a copy, so it doesn't depend on what cancelling does to the map.
  for (const instr of [...exchange.instrs.values()]) exchange.cancelInstr(instr.instrsno, instr.stkid);
  expect(exchange.matches.size).toBeGreaterThan(100);
  for (const projectid of projects) {
    const spent = rowsOf('match', projectid).reduce((sum, row) => sum + Number(row.matchamt) + Number(row.fee), 0);
    expect(asset(projectid)).toMatchObject({ ext_frozen_balance: 0 });
    // Both accounts start with 100,000,000. With nothing frozen, what is missing must equal the
    // amounts and fees of their matches.
    expect(asset(projectid).ext_currentbal).toBeCloseTo(100_000_000 - spent, 1);
  }
  // Later entries replace earlier ones with the same key, which leaves the last pushed state of
  // each row. A terminal that only listens must end up with the same rows as one that asks.
  const last = new Map(published.map(({ topic, row }) => [`${topic} ${row.kid}`, row]));
  for (const { topic, row } of exchange.records(new Set(projects))) {
    if (topic === 'order' || topic === 'instr' || topic === 'match')
      expect(last.get(`${topic} ${row.kid}`)).toEqual(row);
  }
});

test('who writes an option gets its price and leaves a margin, and dollars are paid in yuan', () => {
  const OPTIONS = 1005;
  const option = securities.all.find(({ contract, market }) => contract?.isCall && market === '1')!;
  // Moves the clock on after each attempt, so that the next one finds the position the last one
  // opened.
  const trade = (bsflag: string, price: number) => {
    const { errmsg } = place({ projectid: OPTIONS, stkcode: option.code, bsflag, pricemode: '2', price, qty: 1 });
    clock.advance(500);
    return errmsg;
  };
  const worth = () => asset(OPTIONS).netasset as number;
  const before = worth();
  // Nothing has been written that could be bought back, no shares are there to cover a written
  // call, and a plain purchase doesn't fit an option.
  expect([trade('7B', 9), trade('7E', 9), trade('0B', 9)]).toEqual([
    '可用数量不足',
    '备兑证券不足，最多可备兑开仓0张',
    '业务类别与证券不符',
  ]);
  expect(place({ stkcode: option.code, bsflag: '7A', qty: 1 }).errmsg).toBe('资产单元没有期权业务');
  // So low a limit takes whatever price the market offers, as the 9 does for the purchase that
  // closes the position.
  expect(trade('7C', 0.0001)).toBe('');
  // Although the writer receives the option's price, the free money falls by more than 3000, since
  // the margin is held back.
  const margin = before - (asset(OPTIONS).ext_fund_balance as number);
  expect(margin).toBeGreaterThan(3000);
  expect(trade('7B', 9)).toBe('');
  // all that is lost is the distance between the two prices, and the fees
  expect(before - worth()).toBeLessThan(500);
  // With no position open no margin may remain, so free money and net assets are the same again.
  expect(asset(OPTIONS).ext_fund_balance).toBe(worth());

  const share = securities.all.find(({ market, isSuspended }) => market === '8' && !isSuspended)!;
  const cash = asset().ext_fund_balance as number;
  place({ market: '8', stkcode: share.code, pricemode: '2', price: share.close * 2 });
  clock.advance(500);
  const paid = cash - (asset().ext_fund_balance as number);
  const match = rowsOf('match')[0] as { matchamt: number; fee: number };
  // The match keeps its amount and fee in the currency of the share, and only the account is
  // charged in yuan: 10,000 there cost 9,280 here.
  expect(paid).toBeCloseTo((match.matchamt + match.fee) * 0.928, 1);
});

test('an algorithm orders slice by slice, never more than the instruction, and stops when that is cancelled', () => {
  // The window opens ten seconds after the start of the test and lasts 100 seconds.
  const StkAlgoParam = { strategy_id: '8002', TimeStart: '20240105-10:00:10', TimeEnd: '20240105-10:01:50' };
  const more = { instrsubtype: 'a', strategy_id: 8002, paramvaluestk: JSON.stringify({ StkAlgoParam }) };
  const done = place({ more }).instrsno!;
  // Low enough that nothing is matched, yet within the price limit, so the orders stay open
  // instead of becoming waste.
  const low = securities.get('1', '600000')!.close * 0.91;
  const waiting = place({ more, pricemode: '2', price: Number(low.toFixed(2)) }).instrsno!;
  const seen = (instrsno: number) => {
    const { orderqty, matchqty, order_counts, fn_algo_status } = exchange.findInstr(instrsno, '1', '600000')!;
    return [orderqty, matchqty, order_counts, fn_algo_status];
  };
  clock.advance(9_000);
  // At 10:00:09 the window hasn't opened, so there is no order yet.
  expect(seen(done)).toEqual([0, 0, 0, '0']);
  const instr = exchange.findInstr(done, '1', '600000');
  // Held up before its first slice: at 10:00:31 the window has been open for 21 seconds and still
  // nothing is ordered.
  exchange.algorithms.operate(instr, true);
  clock.advance(22_000);
  expect(seen(done)).toEqual([0, 0, 0, '9']);
  exchange.algorithms.operate(instr, false);
  clock.advance(10_000);
  // At 10:00:41 both have 400 of 1000 ordered. That fits slices of 100 every ten seconds: the
  // unhindered instruction needed four orders, while this one caught up after its pause with two.
  expect(seen(done)).toEqual([400, 400, 2, '0']);
  // what a slice left open goes into the next one
  expect(seen(waiting)).toEqual([400, 0, 4, '0']);
  // a change that can't be paid leaves its order in the market
  const kept = asset();
  const slow = exchange.findInstr(waiting, '1', '600000');
  expect(exchange.algorithms.change(slow, StkAlgoParam, 1e9).errmsg).toBe('可用资金不足');
  // A refused change must neither cancel the open order nor free or freeze money, hence the
  // comparison with the whole asset row.
  expect([seen(waiting), asset()]).toEqual([[400, 0, 4, '0'], kept]);
  exchange.cancelInstr(waiting, exchange.findInstr(waiting, '1', '600000')!.stkid);
  clock.advance(120_000);
  expect(seen(done)).toEqual([1000, 1000, 8, '2']);
  // The count of orders stays at 4 for the two minutes after the cancellation, so no further slice
  // was sent.
  expect(seen(waiting)).toEqual([0, 0, 4, '4']);
});

const sold = { projectid: FUTURES, market: 'F', stkcode: securities.all.find(({ market }) => market === 'F')!.code };
const legs = [line({}), line({ stkcode: '600001' }), line({ ...sold, bsflag: '1W', qty: 2 })];
/**
 * A set of terms that is accepted as it stands. The refusals below change one entry at a time, so
 * these values have to remain valid together.
 */
const terms: TradeRow = {
  ...{
    status: 0,
    priority: '0',
    stkUnit: '1',
    stkQty: 0.5,
    ftQty: 1,
    ftOrderQty: 2,
    basketDetailQty: 2,
    ftDetailQty: 1,
  },
  monitor: { H1: '0', stock: {}, futures: {} },
};
/**
 * The terms travel as a JSON string inside `more`. The default id is the same each time, which the
 * check for a duplicate hedge relies on; other tests aren't disturbed, since each has a new
 * exchange.
 */
const hedge = (change: TradeRow = {}, hedgeuuid = 'h1') => ({
  ...{ hedgeuuid, ishedgestategy: '1', hedgeparams: JSON.stringify({ ...terms, ...change }) },
});

test('a hedge waits until it is ordered, opens one scheme in both accounts, and ends for good', () => {
  // Three legs give two numbers: the shares of one account go into one instruction, the futures
  // into another.
  const numbers = exchange.placeHedge(legs, user, hedge(), '新组合').map(({ instrsno }) => instrsno!);
  clock.advance(5000);
  // An ordinary line would have been ordered by now, but the legs of a hedge stay put until its
  // status is moved on.
  expect([rowsOf('order'), rowsOf('order', FUTURES)]).toEqual([[], []]);
  const [shares, futures] = [rowsOf('instr'), rowsOf('instr', FUTURES)];
  expect([shares.length, futures.length, new Set(numbers).size]).toEqual([2, 1, 2]);
  expect(shares[0]).toMatchObject({ schemeid: futures[0]!.schemeid, hedgeuuid: 'h1' });
  expect(exchange.placeHedge(legs, user, hedge())[0]!.errmsg).toBe('期现单已存在');

  // The parameter hides the imported `status` inside this arrow, so the constants can't be used
  // there. The terms are sent whole, with only their status changed.
  const told = (status: number, isCancelled = false) =>
    exchange.changeHedge(numbers, JSON.stringify({ ...terms, status }), isCancelled).errmsg;
  // The status only goes forward, and after the cancelling call nothing more is accepted, not even
  // the same status again.
  expect([told(1), told(0), told(5, true), told(5)]).toEqual(['', '期现单状态不能回退', '', '期现单已结束']);
  expect(rowsOf('instr').map(getInstrStatus)).toEqual([status.canceled, status.canceled]);
  expect(asset()).toMatchObject({ ext_frozen_balance: 0 });
});

test.each<[string, InstrLine[], TradeRow]>([
  ['期现单须同时包含现货与期货', legs.slice(0, 2), {}],
  ['现货与期货的方向不对冲', [legs[0]!, legs[1]!, { ...legs[2]!, bsflag: '1U' }], {}],
  ['期现单每一腿只能有一个账户和一个方向', [legs[0]!, { ...legs[1]!, projectid: 1002 }, legs[2]!], {}],
  ['600013：风控禁止：600013在公司黑名单中，禁止交易', [legs[0]!, { ...legs[1]!, stkcode: '600013' }, legs[2]!], {}],
  ['可用资金不足', legs.map(dear), {}],
  // one leg alone has nobody to go to
  [
    '分发用户5不在下一节点中',
    legs.map((leg) => (leg.market === 'F' ? leg : { ...leg, projectid: DEALT, next: 5 })),
    {},
  ],
  ['期现参数不正确：priority', legs, { priority: '7' }],
  ['期现参数不正确：stkUnit', legs, { stkUnit: '0' }],
  ['期现参数不正确：stkQty', legs, { stkQty: 50 }],
  ['期现参数不正确：ftQty', legs, { ftQty: 3 }],
  ['期现参数不正确：ftOrderQty', legs, { ftOrderQty: 3 }],
  ['期现参数不正确：basketDetailQty', legs, { basketDetailQty: 3 }],
  ['期现参数不正确：basis', legs, { isBasis: true, symbol: '0' }],
  ['期现参数不正确：monitor', legs, { monitor: { H1: '1', stock: {}, futures: {} } }],
])('a hedge is refused whole: %s', (errmsg, lines, change) => {
  // One bad leg refuses them all, so the same message comes back for each line, the faultless ones
  // included.
  expect(exchange.placeHedge(lines, user, hedge(change)).map((done) => done.errmsg)).toEqual(lines.map(() => errmsg));
  expect(published).toEqual([]);
});

/** Each of the purchases can be paid, both together can't. */
function dear(one: InstrLine): InstrLine {
  const { close } = securities.get(one.market, one.stkcode)!;
  // At a close of 13 this gives 4,615,300 shares, worth just under 60 million. Two such legs
  // exceed the account's 100 million. Rounding down to whole hundreds keeps the lot check from
  // answering first.
  return one.market === 'F' ? one : { ...one, qty: Math.floor(60_000_000 / close / 100) * 100 };
}

describe('shares of funds come from their issuers and go back to them', () => {
  // 1001 holds this ETF, and the share of its basket that money can't replace
  const [etf, kept, other] = ['510217', '600207', '603207'];
  const fund = securities.get('1', etf)!;
  const basket = constituentsOf(securities, fund);
  const amountOf = (code: string) => basket.find(({ security }) => security.code === code)!.amount;
  const cash = () => Number(asset().t0insassetavl);
  const held = (code: string) => Number(holding(code)?.stkholdqty ?? 0);
  // Derives the market from the code: those that start with 1 go to '0', the rest to '1'. The
  // quantity defaults to 0, as subscriptions are given by amount; `wanted` comes last and can
  // override any of it.
  const ask = (stkcode: string, bsflag: string, wanted: Partial<InstrLine>) =>
    place({ market: stkcode.startsWith('1') ? '0' : '1', stkcode, bsflag, qty: 0, pricemode: '2', ...wanted });

  test('an ETF for its basket, where money takes the place of what is not there, and back', () => {
    const before = [cash(), held(etf), held(kept), held(other)] as const;
    expect(ask(etf, '01', { qty: 100_000 }).errmsg).toBe('');
    clock.advance(500);
    // Two shares of the basket are in the account and are handed over; the others are paid for in
    // money.
    expect([held(etf), held(kept), held(other)]).toEqual([
      ...[before[1] + 100_000, before[2] - amountOf(kept), before[3] - amountOf(other)],
    ]);
    const given = [kept, other].reduce((sum, code) => sum + securities.get('1', code)!.close * amountOf(code), 0);
    const worth = fund.close * 100_000;
    // The fee of 0.03 % is charged on the full value, not only on the part paid in money: worth
    // 300,000 with shares for 100,000 given costs 300,090 - 100,000 = 200,090.
    expect(before[0] - cash()).toBeCloseTo(worth * 1.0003 - given, 1);

    expect(ask(etf, '02', { qty: 100_000 }).errmsg).toBe('');
    // what goes back can't be sold any more, what was made today can
    expect(holding(etf)).toMatchObject({ t0stkavl: 300_000, orderfrozen_qty: 100_000 });
    clock.advance(500);
    expect([held(etf), held(kept)]).toEqual([before[1], before[2]]);
    // what came from the basket may be sold today
    expect(holding(other)!.t0stkavl).toBe(before[3]);
    // This one was paid for in money on the way in but comes back as shares, so the account now
    // holds the basket's full amount of it.
    expect(held('600244')).toBe(amountOf('600244'));
  });

  test('nothing for a basket of which a share has been sold meanwhile, and the terminal is told why', () => {
    const before = [held(etf), held(other)] as const;
    ask(etf, '01', { qty: 100_000 });
    // Placing the creation doesn't reserve the basket, so the share can still go elsewhere before
    // the clock moves; the basket is therefore checked again when the creation is carried out.
    ask(kept, '0S', { qty: held(kept), price: securities.get('1', kept)!.close * 1.05 });
    // Emptied here so that the search below can only find the row pushed when the creation fails,
    // not the one from placing it.
    published = [];
    clock.advance(500);
    expect([held(etf), held(other)]).toEqual(before);
    expect(published.find(({ topic, row }) => topic === 'order' && row.stkcode === etf)?.row).toMatchObject({
      ...{ orderstatus: '9', matchqty: 0, remark: `成份股${kept}数量不足，且不能以现金替代` },
    });
  });

  test('a LOF for an amount, its fee included', () => {
    const { close } = securities.get('0', '160106')!;
    const before = cash();
    const { instrsno } = ask('160106', '03', { amount: 5000 });
    clock.advance(500);
    // The fee comes out of the amount first: 5000 / 1.0003 is about 4998.50, which at a close of
    // 1.25 buys 3998 whole units.
    const units = Math.floor(5000 / 1.0003 / close);
    expect(rowsOf('instr')[0]).toMatchObject({ instrsno, instramt: 5000, instrqty: units, matchqty: units });
    expect(held('160106')).toBe(units);
    expect(before - cash()).toBeGreaterThan(4998);
    expect(before - cash()).toBeLessThanOrEqual(5000);
    // Units made today can't be given back today, unlike those of the ETF above.
    expect(ask('160106', '04', { qty: units }).errmsg).toBe('可用数量不足');
  });

  test('what is subscribed to waits for the end of the issue, and can be taken back', () => {
    const before = cash();
    // 10,000 and its fee of 3. The whole sum leaves the available cash at once, and cancelling
    // brings all of it back, the fee included.
    const { instrsno } = ask('510095', '0I', { amount: 10_003 });
    clock.advance(5000);
    expect([held('510095'), before - cash()]).toEqual([0, 10_003]);
    exchange.cancelInstr(instrsno!, rowsOf('instr')[0]!.stkid as string);
    expect(cash()).toBe(before);
  });

  // Each row runs into a different condition of the fund, its basket or the investor; 150,000
  // units, for instance, are one and a half times the smallest step.
  test.each<[string, string, Partial<InstrLine>, string]>([
    [etf, '01', { qty: 150_000 }, '申赎份额须为最小申赎单位100000的整数倍'],
    ['510218', '01', { qty: 100_000 }, '成份股600208数量不足，且不能以现金替代'],
    ['510294', '02', { qty: 100_000 }, '基金暂停赎回'],
    [etf, '03', { amount: 5000 }, '业务类别与证券不符'],
    [etf, '01', { qty: 100_000, more: { chaneltype: '1' } }, '基金没有该申赎通道'],
    ['510095', '01', { qty: 100_000 }, '基金尚在认购期，不能申购赎回'],
    ['510095', '0B', { qty: 100 }, '基金尚在认购期，不能买卖'],
    [etf, '0I', { amount: 5000 }, '基金不在认购期'],
    ['160106', '03', { amount: 500 }, '申购金额不能少于1000元'],
    ['160106', '04', { qty: 50 }, '赎回份额不能少于100份'],
    ['508000', '03', { amount: 5000 }, '该证券不支持申购赎回'],
    ['160106', '03', { amount: 5000, projectid: 1008 }, '非专业投资者不能认购和申购'],
  ])('%s %s %o: %s', (stkcode, bsflag, wanted, errmsg) => {
    expect(ask(stkcode, bsflag, wanted)).toEqual({ errmsg });
  });
});

test('each shareholder card has its own shares, and all of them the same money', () => {
  const desk = 1012;
  const on = (card: number, change: Partial<InstrLine>) =>
    place({ projectid: desk, stkcode: '510050', ...change, more: { secuid: `B88${desk}00${card}` } }).errmsg;
  const before = Number(asset(desk).t0insassetavl);
  expect([on(0, {}), on(1, {}), on(2, {})]).toEqual(['', '', '股东卡不存在或不属于该市场']);
  clock.advance(1000);
  const held = rowsOf('stkhold', desk).filter(({ stkcode }) => stkcode === '510050');
  expect(held).toMatchObject([{ secuid: 'B881012000' }, { secuid: 'B881012001' }]);
  expect(held.map(({ stkholdqty }) => stkholdqty)).toEqual([1000, 1000]);
  // Both purchases draw on the one balance, so it must fall by the two together.
  expect(Number(asset(desk).t0insassetavl)).toBeLessThan(before - 2500);
});

test('who lends money pays for what is bought with it, and gets what is sold for it', () => {
  const account = exchange.accounts.get(1003)!;
  // Kept as numbers, since `account` is the live object and changes with each deal.
  const [cash, loan] = [account.available, account.loan];
  const trade = (stkcode: string, bsflag: string, qty: number) => {
    expect(place({ projectid: 1003, stkcode, bsflag, qty }).errmsg).toBe('');
    clock.advance(500);
    return rowsOf('match', 1003).find((match) => match.bsflag === bsflag) as { matchamt: number; fee: number };
  };
  const bought = trade('600010', '4B', 1000);
  expect(account.available).toBe(cash);
  // The lender pays the purchase and its fee, which is why the cash above hasn't moved at all.
  expect(account.loan - loan).toBeCloseTo(bought.matchamt + bought.fee, 2);
  const sold = trade([...account.holdings.values()][0]!.stkcode, '5S', 100);
  // Proceeds go to the loan first, but the fee of the sale is taken from the client's cash. Buying
  // for 10,000 with a fee of 3 adds 10,003 to the loan, and a sale for 1,000 brings that to 9,003.
  expect(account.loan).toBeCloseTo(loan + bought.matchamt + bought.fee - sold.matchamt, 2);
  expect(account.available).toBeCloseTo(cash - sold.fee, 2);
});

test("collateral moves between a client's two accounts, and nobody else's", () => {
  const [shares, credit, other] = [1009, 1010, 1003];
  const [stkcode, left] = ['510010', 300];
  const move = (bsflag: string, from: number, targetprojectid: number, qty: number) =>
    place({ projectid: from, stkcode, bsflag, qty, more: { targetprojectid } }).errmsg;
  // Puts the shares in directly; bought through the exchange today they wouldn't be available to
  // move.
  exchange.accounts.get(shares)!.hold(securities.get('1', stkcode)!, 1000);
  const held = (projectid: number) => Number(holding(stkcode, projectid)?.stkholdqty ?? 0);
  expect(move('RB', shares, credit, 1000 - left)).toBe('');
  // No time passes between the moves: both accounts change together, and what has just arrived can
  // be sent back at once.
  expect([held(shares), held(credit)]).toEqual([left, 1000 - left]);
  expect(move('RS', credit, shares, 100)).toBe('');
  expect([held(shares), held(credit)]).toEqual([left + 100, 600]);
  // The first goes to another client's account, the second starts from the credit account with the
  // flag meant for the other direction, and the third asks for more than is left.
  const refused = [move('RB', shares, other, 100), move('RB', credit, shares, 100), move('RB', shares, credit, 5000)];
  const noPair = '两个账户不属于同一客户的普通账户和信用账户';
  expect(refused).toEqual([noPair, noPair, '可用数量不足']);
});

test('how far the tasks of an account have come counts what is traded at the exchanges, and no cancelled rest', () => {
  place({ qty: 1000 });
  place({ stkcode: '204001', bsflag: '0R', qty: 10, price: 2 });
  clock.advance(1000);
  // 10 % under the close this order stays open, so it counts as task but not as traded.
  const waiting = place({
    stkcode: '600002',
    pricemode: '2',
    price: 0.9 * securities.get('1', '600002')!.close,
    qty: 100,
  });
  const rows = () => taskProgress(exchange.accounts.values(), exchange.instrs.values(), securities);
  // `toMatchObject` also compares the length of the array, so accounts without tasks must not give
  // a row. The `0R` deal adds nothing to the sales.
  expect(rows()).toMatchObject([{ projectid: NORMAL, sellTaskamt: 0 }]);
  const [{ buyMatchamt, buyTaskamt }] = rows() as [{ buyMatchamt: number; buyTaskamt: number }];
  expect(buyTaskamt).toBeGreaterThan(buyMatchamt);
  exchange.cancelInstr(waiting.instrsno!, rowsOf('instr').find((row) => row.stkcode === '600002')!.stkid as string);
  expect(Number(rows()[0]!['buyTaskamt'])).toBeLessThan(buyTaskamt);
});

describe('intentions', () => {
  const advices = () => new Map(rowsOf('advice').map((row) => [row.advicesno as number, row]));
  // A `more` in `change` replaces the default one together with its `advicesno`; the case of the
  // unknown intention uses this.
  const order = (advicesno: number, change: Partial<InstrLine> = {}) => place({ more: { advicesno }, ...change });
  const wish = { projectid: NORMAL, market: '1', stkcode: '600000', bsflag: '0B', name: '加仓', qty: 3000 };
  const advise = (change: object = {}) => exchange.advise({ ...wish, deadline: 20240105, ...change });

  test('what is left follows from the instructions that name one, and is pushed with them', () => {
    const sno = advise();
    published = [];
    const { instrsno } = order(sno, { qty: 2000 });
    // 3000 wanted less 2000 instructed leaves 1000, though nothing is matched yet. The deadline is
    // today, hence no days left.
    expect(advices().get(sno)).toMatchObject({ adviceqty_rest: 1000, matchrate: 0, instrqty: 2000, days_rest: 0 });
    expect(published.map(({ topic }) => topic)).toContain('advice');
    expect(order(sno, { qty: 1100 }).errmsg).toBe('指令数量超出交易意向未执行数量1000');

    clock.advance(500);
    const { matchqty } = rowsOf('instr')[0]! as { matchqty: number };
    expect(matchqty).toBeGreaterThan(0);
    exchange.cancelInstr(instrsno!, rowsOf('instr')[0]!.stkid as string);
    const row = advices().get(sno)!;
    // Cancelling returns the unmatched part, so only what was traded still counts. The rate is a
    // whole percentage, rounded down: 1000 of 3000 gives 1000 / 30 = 33 and a rest of 2000.
    expect(row).toMatchObject({ matchqty, adviceqty_rest: 3000 - matchqty, matchrate: Math.floor(matchqty / 30) });
    expect([...rowsOf('order'), ...rowsOf('match')].every(({ advicesno }) => advicesno === sno)).toBe(true);
  });

  test.each([
    ['交易意向不存在', {}, { more: { advicesno: 1 } }],
    ['指令证券与交易意向不符', {}, { stkcode: '600001' }],
    ['指令方向与交易意向不符', {}, { bsflag: '0S' }],
    ['交易意向已过期', { deadline: 20240104 }, {}],
    ['指令价格超出交易意向限定价格0.01', { price: 0.01 }, {}],
  ])('%s', (errmsg, wished, change) => {
    // The wish is recorded without complaint even when it has expired; its limits are applied to
    // the instruction that names it.
    expect(order(advise(wished), change).errmsg).toBe(errmsg);
  });

  test('what is brought back counts as it goes on, and what came later does not', () => {
    const sno = advise();
    const waiting = { pricemode: '2', price: 0.95 * securities.get('1', '600000')!.close };
    const { instrsno } = order(sno, { ...waiting, qty: 1000 });
    // `keep` remembers the present state and returns the function that restores it. The 500 placed
    // afterwards must vanish from the intention too, leaving 1000 instructed and 2000 open.
    const bringBack = exchange.keep();
    order(sno, { ...waiting, qty: 500 });
    bringBack();
    expect(advices().get(sno)).toMatchObject({ instrqty: 1000, adviceqty_rest: 2000 });
    // The risk checks keep an index of instructions of their own, which has to be restored along
    // with the exchange's or dropped instructions would go on being counted.
    const ordered = () => [...exchange.risk.instrs.values()].flat();
    expect(ordered().map((instr) => instr.instrsno)).toEqual([instrsno]);
    exchange.cancelInstr(instrsno!, rowsOf('instr')[0]!.stkid as string);
    clock.advance(500);
    expect(advices().get(sno)).toMatchObject({ instrqty: 0, adviceqty_rest: 3000 });
    // Cancelling a restored instruction must reach the index as well, so both views have to agree
    // afterwards.
    expect(ordered()).toEqual([...exchange.instrs.values()]);
  });

  test('a manager who takes his intention back is heard at once', () => {
    const sno = advise();
    exchange.changeAdvice(sno, { status: '3' });
    // The time is that of the manual clock, which hasn't moved since 10:00:00.
    expect(advices().get(sno)).toMatchObject({ advicestatus: '3', modifytime: 20240105100000 });
    expect(order(sno).errmsg).toBe('交易意向已撤销');
  });
});
