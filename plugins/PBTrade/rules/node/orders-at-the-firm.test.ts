/*
 * Sends orders, cancels and approvals through the rules of opened windows and checks three things
 * against each other: the answer, the notices shown and the firm's own record. The tests share one
 * firm, one set of books and one manual clock, so what one test places is still there for the
 * next. A record from bookedBy is the live one: tests keep it and see later changes in it without
 * asking again. The window's cache is filled by pushes, so anything read from it is waited for
 * first.
 */
import {
  ApproveResult,
  isCanIssueOrder,
  type LbmAnswer,
  ManualClock,
  type Notice,
  numTypeConst,
  outcomeOf,
  PB_LBM,
  PriceMode,
  PriceType,
  type TradeRow,
} from '@ob/trade';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { newIssueRows } from '../../../../practice/common/base-info/new-issues';
import { FundAgreements } from '../../../../practice/common/fund-agreements';
import { instrRowOf } from '../common/instr-requests';
import { makeUpRow } from '../common/make-up';
import type { OrderInput } from '../common/order-form';
import { tabRequests } from '../common/order-request';
import { startFirm, type TestFirm } from './firm.testing';

// From ticked accounts to the exchange's books and back, over a real line to the practice firm.

const [FIRST, SECOND, OPTIONS, DEALT, APPROVED] = [1001, 1002, 1005, 1009, 1021];
const HONG_KONG = '8';
/**
 * Only advance() moves this clock, so a test decides when an answer counts as overdue. The waits
 * of vi.waitFor run on real time.
 */
const clock = new ManualClock(Date.now());
let firm: TestFirm;
let practice: TestFirm['practice'];
let securities: TestFirm['securities'];
let options: TestFirm['options'];

beforeAll(async () => {
  firm = await startFirm(clock);
  ({ practice, securities, options } = firm);
});
afterAll(() => firm.stop());
// A fault left over from one test would otherwise hit the next test's call of the same function.
beforeEach(() => practice.faults.clear());

const open: TestFirm['open'] = (...who) => firm.open(...who);
const bookedBy: TestFirm['bookedBy'] = (...answer) => firm.bookedBy(...answer);
/**
 * Empties the list as it reads, so each call tells only the notices since the last one. A second
 * call straight after gives [].
 */
const titles = (notices: Notice[]) => notices.splice(0).map(({ message }) => message['title']);
type Window = Awaited<ReturnType<typeof open>>;

/** A purchase of 600000 as its form makes it. */
async function buy({ cache, rules }: Window, over: OrderInput = {}, params: TradeRow = {}, projectid = FIRST) {
  const { common } = rules.instr;
  const funds = [{ asset: cache.asset(projectid)! }];
  // These are defaults: `over` is spread last in the input below and replaces any of them, price
  // mode included. One fund is asked for, so the first answer is the whole answer.
  const priced = { priceMode: PriceMode.MARKET_PRICE, priceTypeSH: PriceType.SHF, price: 30 };
  const input = { market: '1', stkcode: '600000', num: 100, opType: 'Buy', bsflag: '0B', funds, ...priced, ...over };
  const [answer] = await common.instrOrderMulti({
    datas: common.calcOrderData(input).map((row) => instrRowOf(row)),
    params,
  });
  return answer!;
}

/**
 * Counts all instructions on the exchange, those of earlier tests too, so it is only of use as a
 * difference from a value taken before.
 */
const placed = () => practice.exchange.instrs.size;

test('ticked accounts get their instructions, each with the values of the form', async () => {
  const { cache, line, notices, rules } = await open();
  const { common } = rules.instr;
  const input: OrderInput = {
    ...{ market: '1', stkcode: '600000', price: 20.01, num: 300, numType: numTypeConst.NUM_TYPE },
    ...{ opType: 'Buy', bsflag: '0B', priceMode: PriceMode.FOLLOW_PRICE, priceType: PriceType.MATCH_PRICE_ONE },
    funds: [FIRST, SECOND, DEALT].map((projectid) => ({ asset: cache.asset(projectid)! })),
  };
  expect(common.validate(input)).toMatchObject({ result: true });
  const [first] = input.funds!;
  expect(common.calcNumMoneyAvail({ ...input, funds: [first!] }).numAvail).toBeGreaterThan(4_000_000);

  // The second argument comes back at the start of ori_param_value_instr_stk. The text expected
  // below ends in a comma, not a closing brace, because further members follow inputNum.
  const datas = common.calcOrderData(input).map((row) => instrRowOf(row, '{"TradePanel":{"inputNum":300}}'));
  const answers = await common.instrOrderMulti({ datas, params: { investstrategy: '定投' } });
  expect(answers.map(outcomeOf)).toEqual(['done', 'done', 'done']);
  expect(titles(notices)).toEqual(['指令下达成功', '指令下达成功', '指令下达成功']);

  // Answers come in the order of the funds, so booked[0] belongs to FIRST. No test runs before
  // this one, so none can have added to the three instructions awaited below.
  const booked = answers.map((answer) => bookedBy(answer));
  const same = { bsflag: '0B', instrprice: expect.any(Number), instrqty: 300, pricemode: '3', pricetype: 'A' };
  const common_ = { investstrategy: '定投', instrtype: '1', instrsubtype: '1', instrsource: 'A' };
  const params = { ori_param_value_instr_stk: expect.stringContaining('{"TradePanel":{"inputNum":300},') };
  expect(booked).toMatchObject(
    [FIRST, SECOND, DEALT].map((projectid) => ({ projectid, ...same, ...common_, ...params })),
  );

  // and come back as pushes
  await vi.waitFor(() => expect([...cache.getInstr().values()]).toHaveLength(3));
  // The list is taken once. What the next wait repeats is the reckoning of which of these can be
  // cancelled.
  const instrs = { datas: [...cache.getInstr().values()] };
  await vi.waitFor(() => expect(rules.stock.calcCancelData(instrs).filterData.length).toBeGreaterThan(0));
  line.close();
});

test('what the firm refuses comes with its reason, and a trial places nothing', async () => {
  const window = await open();
  // Taken ahead of both orders, so the difference of 0 at the end covers the refused one as well
  // as the trial.
  const before = placed();
  const refused = await buy(window, { stkcode: '600013' });
  expect([outcomeOf(refused), refused.errmsg]).toEqual(['refused', '风控禁止：600013在公司黑名单中，禁止交易']);
  expect(titles(window.notices)).toEqual(['指令下达失败']);
  const trial = await buy(window, { num: 1_000_000 }, { risk_precalc: 1 });
  // A trial answers with two result sets: a summary that counts one warning, then the detail that
  // names it.
  expect(trial.results).toMatchObject([[{ result: '1', warncount: '1' }], [{ detail_name: '单笔指令占净资产比例' }]]);
  expect([placed() - before, titles(window.notices)]).toEqual([0, []]);
  window.line.close();
});

test('an answer that never came leaves the outcome unknown, and a late one tells it', async () => {
  const window = await open();
  const before = placed();
  practice.faults.add({ kind: 'late', funcid: PB_LBM.INSTR_ORDER_MULTI, ms: 300 });
  // Not awaited yet: the promise settles only when the clock has been moved on or the answer has
  // come.
  const late = buy(window);
  // The order must be on the books before the clock moves. Only then does the unknown outcome
  // stand for something that really happened.
  await vi.waitFor(() => expect(placed()).toBe(before + 1));
  clock.advance(10_000);
  expect(outcomeOf(await late)).toBe('unknown');
  expect(titles(window.notices)).toEqual(['指令结果未知，请核对后再操作']);
  // the doubt is taken back, too
  await vi.waitFor(() => expect(window.notices).toHaveLength(2));
  // Sorted, so that it does not matter which of the two notices comes first. The earlier one was
  // already taken out by the titles() call above.
  expect(titles(window.notices).sort()).toEqual(['应答已到，以最新记录为准', '指令下达成功']);

  // This time no answer comes at all, though the instruction is booked as before. The message has
  // to warn that it may have been carried out.
  practice.faults.add({ kind: 'drop', funcid: PB_LBM.INSTR_ORDER_MULTI });
  const lost = buy(window);
  await vi.waitFor(() => expect(placed()).toBe(before + 2));
  clock.advance(60_000);
  expect([outcomeOf(await lost), (await lost).errmsg]).toEqual(['unknown', expect.stringContaining('可能已执行')]);
});

test('an order that waits is chased, another one cancelled and made up', async () => {
  const window = await open();
  const { cache, rules, line } = window;
  const waiting = { priceMode: PriceMode.LIMIT_PRICE, price: 0 };
  const last = securities.get('1:600000')!['closeprice'];
  // 91% of the last close, rounded up to a whole cent, so that the purchase waits instead of being
  // dealt: a close of 10.03 gives 912.73, then 913, then 9.13.
  const low = { ...waiting, price: Math.ceil(Number(last) * 91) / 100 };
  const wish = { name: '', projectid: FIRST, market: '1', stkcode: '600000', bsflag: '0B', qty: 100, deadline: 0 };
  // The number of this advice goes with the second purchase only, and must turn up again on the
  // order that makes up for it.
  const advicesno = practice.exchange.advise(wish);
  // The two purchases run one after the other, since each await ends before the next begins.
  const [chased, cancelled] = [bookedBy(await buy(window, low))!, bookedBy(await buy(window, low, { advicesno }))!];
  await vi.waitFor(() => expect(cache.getInstr(cancelled.kid)?.['order_counts']).toBe(1));
  // Reads the cache at each call, so a row reflects the pushes up to then. A row kept from earlier
  // could show an old state.
  const rowOf = ({ kid }: { kid: string }) => [cache.getInstr(kid)!];

  const { filterData } = rules.stock.calcAdditionalData({ datas: rowOf(chased) });
  const follow = { pricemode: PriceMode.FOLLOW_PRICE, pricetype: PriceType.RAISE_LIMIT_PRICE, offset: '0' };
  await rules.stock.additionalOrder({ datas: filterData, ...follow });
  // Given 3000 ms, as the wait covers the new order, its dealing and the push that tells of it.
  // The default of vi.waitFor is 1000 ms.
  await vi.waitFor(() => expect(cache.getInstr(chased.kid)?.['matchqty']).toBe(100), 3000);
  // All 100 are dealt, so nothing is left to cancel and the filter returns no row.
  expect(rules.stock.calcCancelData({ datas: rowOf(chased) }).filterData).toEqual([]);

  await rules.stock.cancelOrder({ datas: rules.stock.calcCancelData({ datas: rowOf(cancelled) }).filterData });
  expect(cancelled).toMatchObject({ instrstkstatus: '3', matchqty: 0 });
  // The row skips calcCancelData here, which could filter it out, so that the refusal itself is
  // seen.
  const again = await rules.stock.cancelOrder({ datas: rowOf(cancelled) });
  expect(again).toMatchObject([{ state: 'refused', reason: '指令已撤销' }]);

  // what it lacks is ordered once, whoever asks for it
  const mayMakeUp = () => isCanIssueOrder(cache, cache.getInstr(cancelled.kid)!, 100001);
  // Making up is allowed only once the window's cache shows the cancel, which may come later than
  // the answer.
  await vi.waitFor(() => expect(mayMakeUp()).toBe(true));
  // The limit mode is set over what makeUpRow gives, and the made-up order is expected at the
  // price of the cancelled one.
  const [order] = tabRequests([{ ...makeUpRow(cache, rowOf(cancelled)[0]!), pricemode: PriceMode.LIMIT_PRICE }]);
  // The same request is sent twice in turn. The first has been answered when the second goes out,
  // so the second is refused as already made up.
  const answers = [await rules.stock.instrOrderMulti(order!), await rules.stock.instrOrderMulti(order!)].flat();
  expect(answers.map(({ errmsg }) => errmsg)).toEqual(['', '该指令已补单']);
  expect(bookedBy(answers[0]!)).toMatchObject({ instrqty: 100, instrprice: cancelled.instrprice, advicesno });
  await vi.waitFor(() => expect(mayMakeUp()).toBe(false));
  line.close();
});

test('a dealer carries out a part of what waits for him, or refuses it', async () => {
  const [manager, dealer] = [await open(), await open('100009', 'dealer')];
  const [done, refused] = [0, 1].map(() => buy(manager, {}, {}, DEALT));
  // Both purchases are already under way. Awaiting them in this order keeps instrs[0] as the one
  // to be passed and instrs[1] as the one to be refused.
  const instrs = [bookedBy(await done!)!, bookedBy(await refused!)!];
  const { stock } = dealer.rules;
  // Until its push arrives an instruction has no row in the dealer's cache, and { level: 0 }
  // spares calcApproveData an undefined.
  const approvable = () =>
    stock.calcApproveData({ datas: instrs.map(({ kid }) => dealer.cache.getInstr(kid) ?? { level: 0 }) });
  await vi.waitFor(() => expect(approvable().filterData).toHaveLength(2));
  // The manager gets no approvable row from his own cache, although the same two are waiting for
  // the dealer.
  expect(manager.rules.stock.calcApproveData({ datas: [...manager.cache.getInstr().values()] }).filterData).toEqual([]);

  const [first, second] = approvable().filterData;
  await stock.approveOrder({ datas: [first!], opType: ApproveResult.PASS });
  await stock.approveOrder({ datas: [second!], opType: ApproveResult.REJECT, remark: '价格不合适' });
  // Passing by the dealer orders the whole 100 in his name. Refusing orders nothing and leaves his
  // remark on the record.
  expect(instrs).toMatchObject([
    { orderqty: 100, orderoperid: 100009 },
    { orderqty: 0, remark: '价格不合适' },
  ]);
  await vi.waitFor(() => expect(approvable().filterData).toEqual([]));
  for (const { line } of [manager, dealer]) line.close();
});

test('an approver hands on, a dealer orders a part, and pressing twice orders it once', async () => {
  const windows = await Promise.all([open(), open('100010', 'assessor'), open('100009', 'dealer')]);
  const [manager, approver, dealer] = windows as [Window, Window, Window];
  const instr = bookedBy(await buy(manager, { num: 300 }, {}, APPROVED))!;
  // Waits until the instruction is this window's to decide and returns its rows. The approver and
  // the dealer take their turns through it, as the dealer's comes only after the approver has
  // passed.
  const waitsFor = async ({ cache, rules }: Window) => {
    const find = () => rules.stock.calcApproveData({ datas: [cache.getInstr(instr.kid) ?? { level: 0 }] }).filterData;
    await vi.waitFor(() => expect(find()).toHaveLength(1));
    return find();
  };
  const passed = await approver.rules.stock.approveOrder({
    datas: await waitsFor(approver),
    opType: ApproveResult.PASS,
  });
  // The approver's pass only hands the instruction on: no order exists yet, so order_counts is
  // still 0.
  expect([passed[0]!.state, instr.order_counts]).toEqual(['done', 0]);

  // The changed instrqty says how much to order now: 100 of the 300.
  const part = (await waitsFor(dealer)).map((row) => ({ ...row, instrqty: 100 }));
  // Holds back the answer to the first press, so that the second falls while the first is still
  // open.
  practice.faults.add({ kind: 'late', funcid: PB_LBM.BATCH_ORDER, ms: 200 });
  const press = () => dealer.rules.stock.approveOrder({ datas: part, opType: ApproveResult.PART_EXEC });
  const outcomes = await Promise.all([press(), press()]);
  // The second press is kept back instead of being sent. Had both gone through, orderqty would be
  // 200 and order_counts 2.
  expect(outcomes.flat().map(({ state }) => state)).toEqual(['done', 'kept']);
  expect(instr).toMatchObject({ order_counts: 1, orderqty: 100 });
  for (const { line } of windows) line.close();
});

test('an approver hands on to whom he has chosen, once, and to nobody who has no part in it', async () => {
  // The window holds on to this object and not to a copy: the change of next.person further down
  // takes effect without opening it again.
  const next = { person: 100001 };
  const windows = await Promise.all([open(), open('100010', 'assessor', next)]);
  const [manager, approver] = windows as [Window, Window];
  const instr = bookedBy(await buy(manager, {}, {}, APPROVED))!;
  await vi.waitFor(() => expect(approver.cache.getInstr(instr.kid)).toBeDefined());
  const datas = [approver.cache.getInstr(instr.kid)!];
  const pass = () => approver.rules.stock.approveOrder({ datas, opType: ApproveResult.PASS });
  // 100001 has no part in approving this instruction, so the firm refuses. It still waits for the
  // approver, and the same rows can be passed again below.
  expect((await pass()).map(({ state }) => state)).toEqual(['refused']);
  next.person = 100012;
  const outcomes = await Promise.all([pass(), pass()]);
  expect(outcomes.flat().map(({ state }) => state)).toEqual(['done', 'kept']);
  // The record names the chosen person, and him alone, as the one it now waits for.
  expect(instr.awaitlist).toMatchObject([{ userid: 100012 }]);
  for (const { line } of windows) line.close();
});

test('what an approver has signed for a fund goes along, also where the firm knows who comes next', async () => {
  // Replaced on the prototype, so that the firm's existing instance is affected too. Only the
  // signature 'signed' is accepted, which makes a success prove that this very value arrived.
  const signing = vi
    .spyOn(FundAgreements.prototype, 'use')
    .mockImplementation((_custid, _stkcode, signature) => signature === 'signed');
  const approver = await open('100010', 'assessor');
  const line = { projectid: APPROVED, market: 'W', stkcode: '000021', bsflag: '03', qty: 0, amount: 50_000, price: 0 };
  // Placed on the exchange directly, not through a form. The window learns of it by push alone.
  const [placed] = practice.exchange.place([{ ...line, pricemode: '1', more: {} }], { uid: 100001, name: '周明远' });
  const instr = practice.exchange.findInstr(Number(placed!['instrsno']), 'W', '000021')!;
  await vi.waitFor(() => expect(approver.cache.getInstr(instr.kid)).toBeDefined());
  const { stock } = approver.rules;
  // it is for an amount: no quantity is known, and none is matched
  const waiting = stock.calcApproveData({ datas: [approver.cache.getInstr(instr.kid)!] }).filterData;
  expect(waiting).toMatchObject([{ instrqty: 0, instramt: 50_000 }]);
  // order_id carries the signature that the replaced method accepts. If it were lost on the way,
  // investfund_sign_status could not be expected to be 1.
  const datas = waiting.map((row) => ({ ...row, order_id: 'signed', prodta_no: '1' }));
  const [outcome] = await stock.approveOrder({ datas, opType: ApproveResult.PASS });
  expect([outcome!.state, outcome!.reason, instr.investfund_sign_status]).toEqual(['done', '', 1]);
  // The prototype is shared, so the real method has to be back before later tests use the firm.
  signing.mockRestore();
  approver.line.close();
});

const refusalOf = (answer: LbmAnswer | undefined) => [outcomeOf(answer!), answer!.errmsg];

test('Hong Kong shares are bought in whole lots, and paid in yuan', async () => {
  const { cache, rules, line } = await open();
  const { hk } = rules.instr;
  const { stkcode, closeprice } = [...securities.values()].find(({ market }) => market === HONG_KONG)!;
  const order = {
    market: HONG_KONG,
    stkcode,
    price: Number(closeprice),
    numType: numTypeConst.NUM_TYPE,
    opType: 'Buy',
  };
  const form = { ...order, bsflag: '0B', priceMode: PriceMode.LIMIT_PRICE, funds: [{ asset: cache.asset(SECOND)! }] };
  // Sends without asking validate first, so that the firm's own refusal can be seen for a number
  // the form would stop.
  const send = async (num: number) => {
    const [row] = hk.calcOrderData({ ...form, num });
    return { row: row!, answer: (await hk.instrOrderMulti({ datas: [instrRowOf(row!)] }))[0] };
  };
  const good = await send(100);
  expect(hk.validate({ ...form, num: 100 }).result).toBe(true);
  // The booked amount times 0.928 must agree with the form's money to within a thousandth. If
  // 10,000 is booked, that is 9,280; a form saying 9,285 is off by 5, which is less than the 9.285
  // allowed.
  const booked = bookedBy(good.answer!, stkcode, HONG_KONG)!;
  // terminals reckon with a little more for fees
  expect(Math.abs(Number(booked.instramt) * 0.928 - good.row.money)).toBeLessThan(good.row.money / 1000);
  // 150 is no multiple of 100. Form and firm each find this out for themselves and word it
  // differently.
  expect(hk.validate({ ...form, num: 150 }).errMsg).toBe('交易数量非最小数量变动单位');
  expect(refusalOf((await send(150)).answer)).toEqual(['refused', '数量须不少于100，且为100的整数倍']);
  line.close();
});

test('funds are traded in whole units, and given back by who holds them', async () => {
  const { cache, rules, line } = await open();
  const { trade, redemption } = rules.fund;
  const asset = cache.asset(SECOND)!;
  const find = () => [...cache.getStkhold().values()].find((row) => row['projectid'] === SECOND && row['etf_avl']);
  // The failing expect makes waitFor try again, and the row returned in the end becomes its
  // result.
  const held = await vi.waitFor(() => {
    const row = find();
    expect(row).toBeDefined();
    return row!;
  });
  const [market, stkcode] = ['1', String(held['stkcode'])];
  const form = { market, stkcode, num: 100, opType: 'Buy', bsflag: '0B', funds: [{ asset }], price: 1.4 };
  const bought = await trade.instrOrderMulti({ datas: trade.calcOrderData(form).map((row) => instrRowOf(row)) });
  expect([trade.validInputData(form).result, outcomeOf(bought[0]!)]).toEqual([true, 'done']);

  // Returns the form's error mark, the outcome and the firm's reason. The row is sent even when
  // marked, which shows that both sides judge alike: 100,000 passes and 1,000,000 is too much for
  // both.
  const giveBack = async (num: number) => {
    const asked = { ...form, num, price: 0, bsflag: '02', opType: 'FundOrAssetManagementRedeem' };
    const [row] = redemption.calcOrderData(asked);
    const sent = { ...instrRowOf(row!), instramt: row!.money, chaneltype: '0' };
    return [row!['isHasError'], ...refusalOf((await redemption.instrOrderMulti({ datas: [sent] }))[0])];
  };
  expect((await giveBack(100_000)).slice(0, 2)).toEqual([false, 'done']);
  expect(await giveBack(1_000_000)).toEqual([true, 'refused', '可用数量不足']);
  line.close();
});

test('an option is bought, sold again, and not exercised before its day', async () => {
  const { cache, rules, line } = await open();
  const { trade, execute } = rules.stockOption;
  const { market, stkcode } = [...options.values()].find(({ callorput }) => callorput === 'C')!;
  const row = { projectid: OPTIONS, market, stkcode, qty: 2, price: 9, pricemode: PriceMode.LIMIT_PRICE };
  // any price that is there
  const priceOf = (bsflag: string) => (bsflag === '7A' ? 9 : 0.0001);
  const send = async (bsflag: string, qty = 2) => {
    // The rule returns a list of promises, one for each batch it sends, so they are awaited
    // together and the first batch is taken.
    const [answers] = await Promise.all(
      trade.doOrderForStockOptionTrade({ datas: [{ ...row, qty, bsflag, price: priceOf(bsflag) }] }),
    );
    return answers![0]!;
  };
  const sides = () => cache.holdingsOf(OPTIONS, market, stkcode).map((held) => [held['direction'], held['t0stkavl']]);
  // The form's own check, with '' for no objection. In the pairs below it stands before the send,
  // so it judges the holdings as they were before that order.
  const lacks = (bsflag: string, qty = 2) => trade.validate.instrData({ rowData: { ...row, qty, bsflag } }).errorMsg;

  // Nothing is held yet, so there is nothing for 7D to sell. The same flag passes further down,
  // after 7A has bought two.
  expect([lacks('7D'), refusalOf(await send('7D'))]).toEqual(['期权持仓可用数量不足', ['refused', '可用数量不足']]);
  expect([lacks('7A'), outcomeOf(await send('7A'))]).toEqual(['', 'done']);
  // The next order draws on what the cache shows, so each step waits for its side: '0' with 2
  // after 7A, then '1' with 1 after 7C.
  await vi.waitFor(() => expect(sides()).toContainEqual(['0', 2]), 5000);
  expect([lacks('7C'), outcomeOf(await send('7C', 1))]).toEqual(['', 'done']);
  await vi.waitFor(() => expect(sides()).toContainEqual(['1', 1]), 5000);
  expect([lacks('7D'), lacks('7B', 1), outcomeOf(await send('7D', 1))]).toEqual(['', '', 'done']);

  const exercise = { ...row, qty: 1, bsflag: '7G' };
  expect(execute.validate({ rowData: exercise }).errorMsg).toBe('请输入允许行权的期权合约代码');
  const [early] = await execute.doOrderForStockOptionExecute({ datas: [exercise] });
  expect(refusalOf(early)).toEqual(['refused', '非行权日，不能行权']);
  line.close();
});

test('a cancel whose answer was lost is told as unknown, and the books have it', async () => {
  const window = await open();
  const low = Math.ceil(Number(securities.get('1:600000')!['closeprice']) * 91) / 100;
  const instr = bookedBy(await buy(window, { priceMode: PriceMode.LIMIT_PRICE, price: low }))!;
  await vi.waitFor(() => expect(window.cache.getInstr(instr.kid)?.['order_counts']).toBe(1));
  // Set only after the purchase, and for the cancel function alone, so the buying above is
  // answered as usual.
  practice.faults.add({ kind: 'drop', funcid: PB_LBM.BATCH_INSTR_CANCEL });
  const cancelled = window.rules.stock.cancelOrder({ datas: [window.cache.getInstr(instr.kid)!] });
  // The firm's record shows the cancel before the clock moves, so it was carried out although the
  // window can only report it as unknown.
  await vi.waitFor(() => expect(instr.instrstkstatus).toBe('3'));
  clock.advance(60_000);
  expect(await cancelled).toMatchObject([{ state: 'unknown', reason: expect.stringContaining('可能已执行') }]);
});

test('new issues are subscribed to, up to what each takes', async () => {
  const { cache, rules, line } = await open();
  const [issue] = newIssueRows;
  // A default fills in for undefined only. Passing '' therefore takes the limit away from the form
  // while the firm still knows it.
  const subscribe = async (applyqty: number, applyqtymax = issue!['applyqtymax']) => {
    const funds = [{ asset: cache.asset(FIRST)! }];
    const datas = rules.ipo.calcOrderData({ funds, stocks: [{ ...issue, applyqty, applyqtymax }] });
    return [datas[0]!.qty, ...refusalOf((await rules.ipo.instrOrderMulti({ datas }))[0])];
  };
  // The form cuts 20,000 down to the limit of 16,000. Without the limit, as in the next call,
  // 20,000 goes out whole and the firm refuses it.
  expect((await subscribe(20_000)).slice(0, 2)).toEqual([16_000, 'done']);
  expect(await subscribe(20_000, '')).toEqual([20_000, 'refused', '申购数量须为500的整数倍，且不超过16000']);
  line.close();
});

test('imported groups, universal forms and order properties are instructions like others', async () => {
  const { cache, rules, line } = await open();
  const price = Number(securities.get('1:600000')!['closeprice']);
  const row = { projectid: FIRST, market: '1', bsflag: '0B', price_mode: '2', price, qty: 100 };
  // Both rows share one group number, so they go out as one request and come back as one answer
  // with a result for each stock.
  const datas = ['600000', '600001'].map((stkcode) => ({ ...row, stkcode, group_no: 3, group_name: '三' }));
  const [group] = await rules.instrImport.doOrderForInstrImport(rules.instrImport.createOrderData({ datas }));
  expect(group!.results).toMatchObject([datas.map(({ stkcode }) => ({ stkcode, errmsg: '', local_group_no: '3' }))]);
  expect(bookedBy(group!)).toMatchObject({ instrtype: '2', instrsource: 'I', local_group_no: '3' });

  const funds = [{ asset: cache.asset(FIRST)! }];
  const form = {
    funds,
    market: '1',
    stkcode: '600000',
    bsflag: '0Y',
    price,
    qty: 100,
    caption: '表单',
  };
  // The second argument is the remark, and it is booked as investstrategy.
  const [universal] = await rules.universal.instrOrderMulti(form, '备注');
  expect(bookedBy(universal!)).toMatchObject({ instrsource: 'S', investstrategy: '备注', instrqty: 100 });

  const { entrustProp } = rules;
  const input = { ...form, bsflag: '0B', num: 100, priceMode: '2', entrust_props: 'R' };
  // The rows and the parameters are worked out from the same input, so entrust_prop and the
  // quantity belong to one order.
  const rows = entrustProp.calcOrderData(input);
  const [own] = await entrustProp.instrOrder(rows, entrustProp.calcInstrParam(input));
  expect(bookedBy(own!)).toMatchObject({ entrust_prop: 'R', instrqty: 100 });
  line.close();
});
