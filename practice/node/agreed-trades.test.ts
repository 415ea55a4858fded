/*
 * Plays both sides of trades that two parties agree on: logged-in users declare, answer, refuse
 * and take back, and the books of their accounts are compared before and after. One firm serves
 * all tests and keeps what earlier ones did, so they measure differences or give an account what
 * it needs first. Matches are waited for with firm.clock.advance, not in real time. An order
 * answers with '' when it is taken and with a message when it is refused.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { toDataset } from '../../base/core/common/dataset';
import type { TradeRow } from '../../base/core/common/trade/row';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { openFirm } from './test-trader';

// Two accounts of different products, each with a user of its own.
const [SELLER, BUYER] = [1001, 1013];
const [SHARE, BOND, SZ_BOND] = ['600207', '175208', '148002'];
let firm: Awaited<ReturnType<typeof openFirm>>;
let seller: Awaited<ReturnType<typeof firm.logIn>>;
let buyer: typeof seller;

beforeAll(async () => {
  // thousands of offers take all bonds
  firm = await openFirm({ projects: 60 });
  [seller, buyer] = [await firm.logIn('100001'), await firm.logIn('100015')];
});
afterAll(() => firm.stop());
// One test raises the number of offers to 2000; without this the tests after it would go on with
// that many.
beforeEach(() => {
  firm.practice.exchange.agreedTrades.offers.count = 20;
});

/**
 * No holding row counts as 0, so an account can be compared before its first purchase.
 */
const held = (projectid: number, stkcode: string) => Number(firm.holding(projectid, stkcode)?.['stkholdqty'] ?? 0);
const lastOrder = (projectid: number) => firm.rowsOf('order', projectid).at(-1)!;

test('declarations of one block with the same number meet, and both books change', async () => {
  const { close } = firm.practice.exchange.security({ market: '1', stkcode: SHARE });
  const block = { market: '1', stkcode: SHARE, instrqty: 10_000, price: close };
  const sale = { ...block, projectid: SELLER, bsflag: '1J' };
  const purchase = { ...block, projectid: BUYER, bsflag: '1I' };
  const before = [held(SELLER, SHARE), held(BUYER, SHARE), firm.cash(SELLER)] as const;
  // Each side names the other's seat, and both give number 77. Until a purchase meets it the sale
  // only freezes its shares; they stay in the holding.
  expect(await seller.order(sale, { targetseat: '200502', contractno: '77' })).toBe('');
  expect(firm.holding(SELLER, SHARE)).toMatchObject({ orderfrozen_qty: 10_000 });
  // another number, another price: another trade
  expect(await buyer.order(purchase, { targetseat: '200501', contractno: '78' })).toBe('');
  const dearer = { ...purchase, price: Number((close + 0.01).toFixed(2)) };
  expect(await buyer.order(dearer, { targetseat: '200501', contractno: '77' })).toBe('');
  // Five times as long as the wait that is enough below, so the unchanged holding cannot come from
  // looking too early.
  firm.clock.advance(5000);
  expect(held(SELLER, SHARE)).toBe(before[0]);
  expect(await buyer.order(purchase, { targetseat: '200501', contractno: '77' })).toBe('');
  firm.clock.advance(1000);
  expect([held(SELLER, SHARE), held(BUYER, SHARE)]).toEqual([before[0] - 10_000, before[1] + 10_000]);
  expect(lastOrder(SELLER)).toMatchObject({ contractno: '77', matchqty: 10_000, avg_matchprice: close });
  // Costs of 0.08 % are taken from the proceeds: at a close of 10 the seller gets 100,000 - 80 =
  // 99,920. The last argument of toBeCloseTo allows a difference below 0.05.
  expect(firm.cash(SELLER) - before[2]).toBeCloseTo(10_000 * close * (1 - 0.0008), 1);
});

// Only the seat differs between the rows, so it alone decides: the first takes all, the second
// refuses, and with the third nothing has been traded after the same second.
test.each([
  ['010001', { matchqty: 1000, orderstatus: '8' }],
  ['010002', { matchqty: 0, orderstatus: '9', remark: '对方已拒绝：远山资产' }],
  ['010003', { matchqty: 0, orderstatus: '2' }],
])('a partner outside with seat %s does with a declaration what his seat says', async (targetseat, outcome) => {
  const { close: price } = firm.practice.exchange.security({ market: '1', stkcode: '600100' });
  const line = { projectid: SELLER, market: '1', stkcode: '600100', bsflag: '1I', instrqty: 1000, price };
  expect(await seller.order(line, { targetseat, contractno: '5' })).toBe('');
  firm.clock.advance(1000);
  expect(lastOrder(SELLER)).toMatchObject(outcome);
});

test('what others have declared of preferred shares is confirmed as it stands, and once, whoever does it', async () => {
  const confirmed = { projectid: 1012, market: '9', stkcode: '826001', bsflag: '9I', instrqty: 500, price: 101.5 };
  const declared = { targetseat: '010001', contractno: '8801' };
  const again = { ...confirmed, projectid: 1024 };
  // who takes his answer back has taken nothing from anybody
  expect(await seller.order(confirmed, declared)).toBe('');
  // Taken back before the clock moves, while nothing is traded yet. Otherwise the declaration
  // would be used up, and the answers below could not be compared with it.
  firm.practice.exchange.cancelOrder(Number(lastOrder(1012)['ordersno']));
  firm.clock.advance(1000);
  // The list is worked off from top to bottom. The three wrong answers have to come first, because
  // the fourth takes the declaration and the fifth, for another account, then finds it gone.
  expect([
    await seller.order({ ...confirmed, price: 101 }, declared),
    await seller.order({ ...confirmed, instrqty: 400 }, declared),
    await seller.order({ ...confirmed, bsflag: '9J' }, declared),
    await seller.order(confirmed, declared),
    await buyer.order(again, declared),
  ]).toEqual([
    ...['价格与对方申报不符：申报为101.5', '数量与对方申报不符：申报为500股', '买卖方向与对方申报不符', ''],
    '对方申报已成交、变更或撤销：8801',
  ]);
  firm.clock.advance(1000);
  expect([lastOrder(1012), held(1012, '826001')]).toMatchObject([{ matchqty: 500 }, 5500]);
});

const block = { projectid: SELLER, market: '1', stkcode: BOND, bsflag: '1I', instrqty: 100, price: 100 };
const platform = { ...block, bsflag: 'FB' };
const shenzhen = { ...block, market: '0', stkcode: SZ_BOND, bsflag: 'BM' };
// Each row has the expected answer, the line and what is told of the other side. Apart from its
// flaw a row must be good enough to reach the check it is meant for: W001 is a known trader, so
// the missing number is what gets refused.
test.each<[string, TradeRow, TradeRow]>([
  ['请输入对方席号', block, { contractno: '7' }],
  ['请输入价格', { ...block, price: 0 }, { contractno: '7', targetseat: '010001' }],
  ['对方席号不存在：123', block, { contractno: '7', targetseat: '123' }],
  ['请输入约定编号', block, { targetseat: '010001' }],
  ['固收申报类型不正确：FI7', platform, { fixincome_type: 'FI7' }],
  ['对方交易员代码不存在：X', platform, { fixincome_type: 'FI9', contactor: 'X', contractno: '7' }],
  ['请输入约定编号', platform, { fixincome_type: 'FI9', contactor: 'W001' }],
  ['对方交易主体代码不存在：Y', shenzhen, { bondparam: { trdrivaltrader: 'W001', trdrivalinvestor: 'Y' } }],
  [
    '对方交易员代码与对方交易主体代码不符',
    shenzhen,
    { bondparam: { trdrivaltrader: 'W001', trdrivalinvestor: 'WI002' } },
  ],
  ['请输入约定编号', shenzhen, { bondparam: { trdrivaltrader: 'W021', trdrivalinvestor: 'WI021' } }],
  ['该债券不支持结算方式：103', shenzhen, { bondparam: { settle_type: '103' } }],
  ['本方交易员代码不正确：Z1002，应为Z1001', shenzhen, { bondparam: { trader_id: 'Z1002' } }],
  ['业务类别与交易市场不符', { ...shenzhen, bsflag: 'FB' }, { fixincome_type: 'FI9' }],
  ['报价已成交、变更或撤销：9', platform, { fixincome_type: 'FI3', contractno: '9' }],
])('%s', async (errmsg, { bondparam: _, ...line }, params) => {
  // In the table `bondparam` stands with the params, but an order takes it as part of the line, so
  // it is moved there.
  expect(await seller.order({ ...line, bondparam: params['bondparam'] }, params)).toBe(errmsg);
});

test('a dealer fills in the other side when he orders what somebody else has placed', async () => {
  const dealer = await firm.logIn('100009');
  const { close: price } = firm.practice.exchange.security({ market: '1', stkcode: '600100' });
  const line = { projectid: 1009, market: '1', stkcode: '600100', bsflag: '1I', instrqty: 1000, price };
  // A wrong seat is refused at once, but a missing one is not: this only places an instruction,
  // and the dealer can add the seat when he orders.
  expect(await seller.order(line, { targetseat: '123' })).toBe('对方席号不存在：123');
  expect(await seller.order(line)).toBe('');
  const { instrsno } = firm.rowsOf('instr', 1009).at(-1)!;
  const row = { instrsno, market: '1', stkcode: '600100', orderprice: price, orderqty: 1000 };
  // Column names first, then one row of values. Both come from `row`, so their order agrees.
  const orderbp = toDataset(Object.keys(row), [Object.values(row)]);
  expect(await dealer.ask(PB_LBM.BATCH_ORDER, { orderbp, contractno: '6' })).toBe('请输入对方席号');
  expect(await dealer.ask(PB_LBM.BATCH_ORDER, { orderbp, contractno: '6', targetseat: '010001' })).toHaveLength(1);
  firm.clock.advance(1000);
  expect(lastOrder(1009)).toMatchObject({ targetseat: '010001', contractno: '6', matchqty: 1000 });

  // one that the other side refuses is the dealer's again, who finds another partner
  expect(await seller.order(line)).toBe('');
  // `awaitlist` is kept as it was before any order. It is empty while the declaration is out and
  // has to come back the same after the refusal.
  const { instrsno: second, awaitlist } = firm.rowsOf('instr', 1009).at(-1)!;
  const anew = { ...row, instrsno: second };
  const declare = (targetseat: string) =>
    dealer.ask(PB_LBM.BATCH_ORDER, {
      ...{ orderbp: toDataset(Object.keys(anew), [Object.values(anew)]), contractno: '7', targetseat },
    });
  // Read after the instruction was placed and before it is declared, so the comparison below shows
  // that a refused declaration leaves the available money as it was.
  const money = firm.rowsOf('asset', 1009)[0]!['t0insassetavl'];
  expect(await declare('010002')).toHaveLength(1);
  expect(firm.rowsOf('instr', 1009).at(-1)).toMatchObject({ awaitlist: [] });
  firm.clock.advance(1000);
  expect(firm.rowsOf('instr', 1009).at(-1)).toMatchObject({ awaitlist, orderqty: 0, remark: '对方已拒绝：远山资产' });
  expect(firm.rowsOf('asset', 1009)[0]!['t0insassetavl']).toBe(money);
  expect(await declare('010001')).toHaveLength(1);
  firm.clock.advance(1000);
  expect(lastOrder(1009)).toMatchObject({ targetseat: '010001', matchqty: 1000 });
});

test('pricing declarations meet at the same price, as far as the smaller one goes', async () => {
  const { close } = firm.practice.exchange.security({ market: '1', stkcode: '600001' });
  const line = { market: '1', stkcode: '600001', price: close };
  firm.practice.exchange.accounts.get(SELLER)!.hold(firm.practice.exchange.security(line), 1000);
  expect(await seller.order({ ...line, projectid: SELLER, bsflag: '1H', instrqty: 1000 })).toBe('');
  const purchase = { ...line, projectid: BUYER, bsflag: '1G' };
  // These declarations name neither seat nor number. A bid 1 % above the asked price still does
  // not meet it: the prices have to be equal, not merely to cross. Had it been met too, the buyer
  // would end with 600 instead of 300.
  expect(await buyer.order({ ...purchase, price: Number((close * 1.01).toFixed(2)), instrqty: 300 })).toBe('');
  expect(await buyer.order({ ...purchase, instrqty: 300 })).toBe('');
  firm.clock.advance(5000);
  expect([held(SELLER, '600001'), held(BUYER, '600001')]).toEqual([700, 300]);
});

test('in Beijing two declarations meet as well, if they are settled in one way; an intention costs nothing', async () => {
  // platforms know no price modes: the price is the one that was declared
  const own = { market: '9', stkcode: '821002', instrqty: 100, price: 100, pricemode: '' };
  firm.practice.exchange.accounts.get(SELLER)!.hold(firm.practice.exchange.security(own), 100);
  // The other side's code is built from its account, so each order passes the id of its opposite.
  const terms = (id: number, settle_type: string) => ({
    ...{ trdrivaltrader: `J${id}`, trdrivalcompany: '0013', cbpconfer_id: '4', settle_type },
  });
  expect(await buyer.order({ ...own, projectid: BUYER, bsflag: 'BM', bondparam: terms(SELLER, '104') })).toBe('');
  const sale = { ...own, projectid: SELLER, bsflag: 'BO' };
  // Refused for the bond's sake, as the message says, and not because the waiting purchase has
  // 104. The purchase stays open for the next try.
  expect(await seller.order({ ...sale, bondparam: terms(BUYER, '103') })).toBe('该债券不支持结算方式：103');
  expect(await seller.order({ ...sale, bondparam: terms(BUYER, '104') })).toBe('');
  firm.clock.advance(500);
  expect([held(SELLER, '821002'), held(BUYER, '821002')]).toEqual([0, 100]);
  expect(lastOrder(BUYER)).toMatchObject({ orderprice: 100, avg_matchprice: 100 });

  const before = firm.rowsOf('asset', BUYER)[0]!['t0insassetavl'];
  expect(await buyer.order({ ...own, projectid: BUYER, bsflag: '1E' }, { contactor: '周岚' })).toBe('');
  expect(firm.rowsOf('asset', BUYER)[0]!['t0insassetavl']).toBe(before);
});

test('what is declared to an account in Shenzhen is found by its number, and confirmed or refused', async () => {
  const terms = { trdrivaltrader: `Z${BUYER}`, trdrivalinvestor: `I${BUYER}`, cbpconfer_id: '31' };
  // Asks for the buyer's account, 8810130001, what was declared under one number. It is called
  // anew after each change, because an answered declaration leaves the list.
  const find = async (number: string) =>
    (await buyer.ask(PB_LBM.QUERY_SZFIXEDINCOME_QUOTE, {
      ...{ fundacct: `88${BUYER}0001`, cbpconfer_id: number, stkcode: SZ_BOND, entrust_prop: 'BTA' },
    })) as TradeRow[];
  firm.practice.exchange.accounts
    .get(SELLER)!
    .hold(firm.practice.exchange.security({ market: '0', stkcode: SZ_BOND }), 1000);
  const sale = { ...shenzhen, bsflag: 'BO', instrqty: 500, price: 101.5, bondparam: terms };
  const answer = { ...shenzhen, projectid: BUYER, instrqty: 500, price: 101.5 };
  expect(await seller.order(sale)).toBe('');
  const [declared] = await find('31');
  expect(declared).toMatchObject({
    entrust_bs: '2',
    entrust_price: '101.5',
    entrust_amount: '500',
    oppo_trader_id: 'Z1001',
  });
  const bondparam = { exec_id: declared!['exec_id'] };
  // No clock step is needed: the refusal reaches the seller's order at once and the declaration
  // leaves the list. The same sale can then be declared again, under the same number.
  expect(await buyer.order({ ...answer, bsflag: 'BL', bondparam })).toBe('');
  expect(lastOrder(SELLER)).toMatchObject({ orderstatus: '9', remark: expect.stringContaining('对方已拒绝') });
  expect(await find('31')).toEqual([]);

  expect(await seller.order(sale)).toBe('');
  const [again] = await find('31');
  const confirm = { ...answer, bondparam: { exec_id: again!['exec_id'] } };
  // An answer has to take the opposite direction at exactly the declared price. Neither refusal
  // uses up the declaration, since the third answer succeeds with the same `exec_id`.
  expect(await buyer.order({ ...confirm, bsflag: 'BN' })).toBe('对方报价为卖出，应以买入应答');
  expect(await buyer.order({ ...confirm, bsflag: 'BP', price: 101 })).toBe('价格与报价不符：报价为101.5');
  expect(await buyer.order({ ...confirm, bsflag: 'BP' })).toBe('');
  firm.clock.advance(500);
  expect([held(SELLER, SZ_BOND), held(BUYER, SZ_BOND)]).toEqual([500, 500]);

  // Nobody in this test declared 8801; it is there from the start and is answered in the same way.
  // Its 1000 on top of 500 make 1500.
  const [partners] = await find('8801');
  expect(
    await buyer.order({
      ...answer,
      bsflag: 'BP',
      instrqty: 1000,
      price: partners!['entrust_price'],
      bondparam: { exec_id: partners!['exec_id'] },
    }),
  ).toBe('');
  firm.clock.advance(500);
  expect(held(BUYER, SZ_BOND)).toBe(1500);
});

test('a trade in Shenzhen is taken back when the other side agrees, and only once', async () => {
  const own = { market: '0', stkcode: '148003', instrqty: 100, price: 99 };
  firm.practice.exchange.accounts.get(SELLER)!.hold(firm.practice.exchange.security(own), 100);
  const terms = (id: number) => ({ trdrivaltrader: `Z${id}`, trdrivalinvestor: `I${id}` });
  // Compared at the end without tolerance, so the release has to give back whatever the trade cost
  // either side.
  const before = [firm.cash(SELLER), firm.cash(BUYER)];
  await seller.order({ ...own, projectid: SELLER, bsflag: 'BO', bondparam: terms(BUYER) });
  await buyer.order({ ...own, projectid: BUYER, bsflag: 'BM', bondparam: terms(SELLER) });
  firm.clock.advance(500);
  expect(held(BUYER, own.stkcode)).toBe(100);
  const { business_id: orig_business_id } = firm.rowsOf('match', SELLER).at(-1)!;
  const release = { ...own, projectid: SELLER, bsflag: 'CJ', bondparam: { orig_business_id, cbpconfer_id: '12' } };
  // Flag and quantity have to fit the original trade, and a part of it, 50 of 100, cannot be
  // released. Both are tried before the valid request, because after it any further request for
  // this trade is refused.
  expect(await seller.order({ ...release, bsflag: 'CE' })).toBe('业务类别与原成交方向不符');
  expect(await seller.order({ ...release, instrqty: 50 })).toBe('数量与原成交不符：成交为100张');
  expect(await seller.order(release)).toBe('');
  // a colleague at the same moment
  expect(await seller.order(release)).toBe(`该成交已解除或正在解除：${orig_business_id}`);
  firm.clock.advance(500);
  // Asking alone does not undo the trade: the buyer's match is at H until he agrees and at J
  // afterwards.
  expect(firm.rowsOf('match', BUYER).at(-1)).toMatchObject({ matchtype: 'H' });

  const query = { fundacct: `88${BUYER}0001`, cbpconfer_id: '12', stkcode: own.stkcode, entrust_prop: 'BTJ' };
  const [asked] = (await buyer.ask(PB_LBM.QUERY_SZFIXEDINCOME_QUOTE, query)) as TradeRow[];
  const answer = { ...own, projectid: BUYER, bsflag: 'CK', bondparam: { exec_id: asked!['exec_id'] } };
  expect(await buyer.order({ ...answer, bsflag: 'CF' })).toBe('业务类别与解除申报不符');
  expect(await buyer.order(answer)).toBe('');
  expect([held(SELLER, own.stkcode), held(BUYER, own.stkcode)]).toEqual([100, 0]);
  expect([firm.cash(SELLER), firm.cash(BUYER)]).toEqual(before);
  expect(firm.rowsOf('match', BUYER).at(-1)).toMatchObject({ matchtype: 'J' });
  expect(await seller.order(release)).toBe(`该成交已解除或正在解除：${orig_business_id}`);
});

test('a firm price of one account is taken by another one’s click, and what is left stays', async () => {
  const offer = { ...platform, bsflag: 'FS', instrqty: 300, price: 150 };
  expect(await seller.order(offer, { fixincome_type: 'FI1' })).toBe('');
  // Only the first row is taken, so the new offer has to head the list.
  const [own] = (await buyer.ask(PB_LBM.QUERY_FIXEDINCOME_QUOTE)) as TradeRow[];
  expect(own).toMatchObject({ stkcode: BOND, saleqty: '300', salenetprice: '150', buyordersno: '' });
  const click = { ...platform, projectid: BUYER, price: 150 };
  const taken = { fixincome_type: 'FI3', contractno: own!['saleordersno'] };
  expect(await seller.order({ ...click, projectid: SELLER, instrqty: 100 }, taken)).toBe('不能应答本账户的报价');
  expect(await buyer.order({ ...click, instrqty: 400 }, taken)).toBe('数量超出报价剩余数量300张');
  expect(await buyer.order({ ...click, instrqty: 100 }, taken)).toBe('');
  const before = held(SELLER, BOND);
  firm.clock.advance(500);
  // The seller's side is measured exactly. The buyer may hold more of this bond already, so of him
  // at least 100 is asked.
  expect([before - held(SELLER, BOND), held(BUYER, BOND) >= 100]).toEqual([100, true]);
  const [left] = (await buyer.ask(PB_LBM.QUERY_FIXEDINCOME_QUOTE)) as TradeRow[];
  expect(left).toMatchObject({ saleqty: '200' });
});

test('of 2,000 offers that change, the one that was clicked is answered, or none', async () => {
  firm.practice.exchange.agreedTrades.offers.count = 2000;
  const list = async () => (await buyer.ask(PB_LBM.QUERY_FIXEDINCOME_QUOTE)) as TradeRow[];
  const first = (await list()).filter(({ saleordersno }) => String(saleordersno).startsWith('1'));
  expect(first.length).toBeGreaterThan(1300);
  // Two candidates, because the 3 seconds may remove one of them. The test counts on the other
  // being left.
  const [clicked, late] = [first[4]!, first[5]!];
  firm.clock.advance(3000);
  const now = new Map((await list()).map((row) => [row['saleordersno'], row]));
  const changed = first.filter(({ saleordersno }) => !now.has(saleordersno));
  expect(changed.length).toBeGreaterThan(50);
  // Answers with bond, number and price as they stood when the list was read, as a click on an old
  // row does.
  const answer = ({ stkcode, saleordersno, salenetprice }: TradeRow, instrqty = 10) =>
    buyer.order(
      { ...platform, projectid: BUYER, stkcode, instrqty, price: salenetprice },
      { fixincome_type: 'FI3', contractno: saleordersno },
    );
  const still = now.has(clicked['saleordersno']) ? clicked : late;
  const left = async () => (await list()).find((row) => row['saleordersno'] === still['saleordersno'])?.['saleqty'];
  const offered = await left();
  expect(await answer(still)).toBe('');
  expect(await left()).toBe(String(Number(offered) - 10));
  // Cancelled before the clock moves, so the 10 go back to the offer. The second answer is left to
  // be matched.
  firm.practice.exchange.cancelOrder(Number(lastOrder(BUYER)['ordersno']));
  firm.clock.advance(500);
  expect(await left()).toBe(offered);
  expect(await answer(still)).toBe('');
  firm.clock.advance(500);
  expect(lastOrder(BUYER)).toMatchObject({
    ...{ stkcode: still['stkcode'], avg_matchprice: Number(still['salenetprice']), matchqty: 10 },
    contractno: still['saleordersno'],
  });
  // An offer that has gone is refused by its number, not swapped for a similar one.
  expect(await answer(changed[0]!)).toBe(`报价已成交、变更或撤销：${changed[0]!['saleordersno']}`);
});

test('partners and their codes are found by the beginning of a code or a part of a name', async () => {
  // `W00` is the beginning of a code, and `limit_num` ends the list after two. The seller's own
  // code is then found in both markets, with one row for each.
  const traders = await buyer.ask(PB_LBM.BOND_TRADE_ID_INFO, { market: '0', traderinfo: 'W00', limit_num: 2 });
  expect(traders).toMatchObject([{ tradercode: 'W001' }, { tradercode: 'W002' }]);
  const own = await buyer.ask(PB_LBM.BOND_TRADE_INVENSTOR_INFO, { market: '0,1', investorinfo: `I${SELLER}` });
  expect(own).toMatchObject([{ market: '0', investorid: 'I1001', memberid: '0012' }, { market: '1' }]);
  const entry = { action_type: 1, partyName: '新对手', targetseat: '010004' };
  expect(await buyer.ask(PB_LBM.EDIT_TRADE_PARTNER, entry)).toEqual([]);
  // The same entry again: the first answer is an empty list, the second a message, and the
  // directory read below has the partner once, at its end.
  expect(await buyer.ask(PB_LBM.EDIT_TRADE_PARTNER, entry)).toBe('已存在通讯录');
  const known = (await buyer.ask(PB_LBM.QUERY_TRADE_PARTNER)) as TradeRow[];
  expect(known.map(({ partyName }) => partyName)).toEqual(['江海证券自营', '远山资产', '静水基金', '新对手']);
});
