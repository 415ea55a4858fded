/*
 * Sends answers through the real QuoteAnswer and rules to a practice firm, then compares its
 * instructions, matches and holdings. A seller makes the declarations and a buyer answers them;
 * where possible the rows come from the firm's own queries, as they would in the lists. One firm
 * serves all tests and its books carry over, so holdings are compared with what they were before.
 * Trades come about when the test moves the firm's clock.
 */
import { Asset, PB_LBM, type TradeRow, textOf } from '@ob/trade';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openFirm } from '../../../../practice/node/test-trader';
import { FixedIncomeRules, type Platform, shanghaiPlatform, shenzhenPlatform } from '../../rules/common/fixed-income';
import { type AnswerHost, type Quote, QuoteAnswer } from '../common/quote-answer';
import { clickedQuote, mergedQuote } from '../common/shanghai-quotes';
import { shenzhenQuote } from '../common/shenzhen-quotes';

// Each kind of answer goes to the firm as the rules send it, and the books say what came of it.

const [SELLER, BUYER] = [1001, 1013];
const SZ_BOND = '148002';
let firm: Awaited<ReturnType<typeof openFirm>>;
let seller: Awaited<ReturnType<typeof firm.logIn>>;
let buyer: typeof seller;

beforeAll(async () => {
  firm = await openFirm();
  [seller, buyer] = [await firm.logIn('100001'), await firm.logIn('100015')];
});
afterAll(() => firm.stop());

/**
 * An account that has never held the bond has no record, which counts as 0.
 */
const held = (projectid: number, stkcode: string) => Number(firm.holding(projectid, stkcode)?.['stkholdqty'] ?? 0);
/**
 * Puts bonds straight into the exchange's books, without a trade, so that the account has
 * something to sell.
 */
const hold = (projectid: number, market: string, stkcode: string, qty: number) => {
  const { exchange } = firm.practice;
  exchange.accounts.get(projectid)!.hold(exchange.security({ market, stkcode }), qty);
};

/** The buyer answers. Gives what the firm says to it, or ''. */
async function answer(quote: Quote, values: TradeRow = {}): Promise<string> {
  // Takes the place of the order service: the first row goes out as the buyer's order with its
  // bondparam, and risk_precalc is dropped on the way.
  const orders = {
    instrOrderMulti({ datas, params }: { datas: TradeRow[]; params: TradeRow }) {
      const { bondparam, risk_precalc: _, ...others } = params;
      return buyer.order({ ...datas[0], bondparam }, others);
    },
  };
  const rulesFor = (platform: Platform) =>
    new FixedIncomeRules({ hasMinimumDeals: () => false } as never, orders as never, platform);
  const rules = { fixedIncome: rulesFor(shanghaiPlatform), szFixedIncome: rulesFor(shenzhenPlatform) };
  const account = new Asset({ projectid: BUYER, busiflag: '0' });
  const host = { rules, account: () => account, serves: () => true, stktype: () => '3' } as unknown as AnswerHost;
  const given = new QuoteAnswer(quote, host);
  given.form.set({ projectid: BUYER, ...values });
  // The form must accept the values before they are sent; otherwise a text from the form could be
  // taken for one from the firm.
  expect(given.refusal).toBe('');
  return (await given.send(given.input)) as unknown as string;
}

const rowsOf = async (funcid: number, params: TradeRow = {}) => (await buyer.ask(funcid, params)) as TradeRow[];

test('whichever side of a click quote is taken: its price and its number go out, and the opposite of its side', async () => {
  // One row with both sides is needed, so that the same quote can be bought from and sold to.
  const both = (await rowsOf(PB_LBM.QUERY_FIXEDINCOME_QUOTE)).find((row) => row['buyordersno'] && row['saleordersno'])!;
  const stkcode = textOf(both['stkcode']);
  // The sale of 30 below needs bonds in the account.
  hold(BUYER, '1', stkcode, 100);
  const before = held(BUYER, stkcode);
  // No num is given here; the instruction is expected to have 10 all the same.
  expect(await answer(clickedQuote(both), { opType: 'Buy' })).toBe('');
  expect(await answer(clickedQuote(both), { opType: 'Sale', num: '30' })).toBe('');
  // Buying takes the seller's price and number, selling the buyer's. Mixing them up would still
  // send an order, but to the wrong one.
  expect(firm.rowsOf('instr', BUYER).slice(-2)).toMatchObject([
    { bsflag: 'FB', instrqty: 10, instrprice: Number(both['salenetprice']), contractno: both['saleordersno'] },
    { bsflag: 'FS', instrqty: 30, instrprice: Number(both['buynetprice']), contractno: both['buyordersno'] },
  ]);
  firm.clock.advance(500);
  // 10 were bought and 30 sold, which leaves 20 fewer.
  expect(held(BUYER, stkcode)).toBe(before - 20);
});

test('a declaration is joined whole, on its other side', async () => {
  const { offers } = firm.practice.exchange.agreedTrades;
  const [offer] = offers
    .all('merge')
    .flat()
    .filter(({ side }) => side === 'buy');
  // The offer is a purchase, so the buyer of these tests sells here and must hold the whole
  // quantity first.
  const { id, security, price, qty, settle } = offer!;
  hold(BUYER, '1', security.code, qty);
  const before = held(BUYER, security.code);
  // Written by hand in the shape of the firm's row: the quantity is divided by ten, as mergedQuote
  // multiplies it again.
  const row = {
    ...{ cbpconfer_id: id, entrust_bs: '1', stock_code: security.code, stock_name: security.name },
    ...{ impawn_amount: String(qty / 10), income_price: String(price), settle_type: settle === '103' ? '1' : '0' },
  };
  expect(await answer(mergedQuote(row))).toBe('');
  firm.clock.advance(500);
  // No quantity was given in the answer, yet all of it is sold.
  expect(held(BUYER, security.code)).toBe(before - qty);
});

test('in Shenzhen declarations are confirmed and refused, firm prices clicked, and trades taken back', async () => {
  const fundacct = `88${BUYER}0001`;
  // entrust_prop tells the sorts of declaration apart: BTA finds those to be confirmed, BTJ the
  // releases asked for further down.
  const declared = (number: string, entrust_prop = 'BTA') =>
    rowsOf(PB_LBM.QUERY_SZFIXEDINCOME_QUOTE, { fundacct, stkcode: SZ_BOND, cbpconfer_id: number, entrust_prop });
  const before = held(BUYER, SZ_BOND);

  // Enough for the declaration of 500 to be made twice, once to be refused and once to be
  // confirmed.
  hold(SELLER, '0', SZ_BOND, 1000);
  const sale = {
    ...{ projectid: SELLER, market: '0', stkcode: SZ_BOND, bsflag: 'BO', instrqty: 500, price: 101.5 },
    bondparam: { trdrivaltrader: `Z${BUYER}`, trdrivalinvestor: `I${BUYER}`, cbpconfer_id: '31' },
  };
  await seller.order(sale);
  expect(await answer(shenzhenQuote((await declared('31'))[0]!, 'XSCJ', true))).toBe('');
  // A refused declaration is gone from the list, so the same number can be declared again below.
  expect(await declared('31')).toEqual([]);
  await seller.order(sale);
  expect(await answer(shenzhenQuote((await declared('31'))[0]!, 'XSCJ'))).toBe('');
  firm.clock.advance(500);
  expect(held(BUYER, SZ_BOND)).toBe(before + 500);

  // A release has to name the trade it takes back, and that number exists only once the trade is
  // in the books.
  const { business_id: orig_business_id } = firm.rowsOf('match', SELLER).at(-1)!;
  const release = { ...sale, bsflag: 'CJ', bondparam: { orig_business_id, cbpconfer_id: '12' } };
  expect(await seller.order(release)).toBe('');
  firm.clock.advance(500);
  expect(await answer(shenzhenQuote((await declared('12', 'BTJ'))[0]!, 'JYJC', true))).toBe('');
  // Refusing a release leaves the trade as it was: the 500 are still there.
  expect(held(BUYER, SZ_BOND)).toBe(before + 500);
  await seller.order(release);
  firm.clock.advance(500);
  expect(await answer(shenzhenQuote((await declared('12', 'BTJ'))[0]!, 'JYJC'))).toBe('');
  // The confirmed release gives the 500 back, and the holding is where it began.
  expect(held(BUYER, SZ_BOND)).toBe(before);

  const offered = await rowsOf(PB_LBM.QUERY_SZFIXEDINCOME_MATCH_QUOTE, { fundacct });
  // A sale is chosen, so that the buyer buys and needs no bonds for it.
  const quote = offered.find(({ entrust_bs }) => entrust_bs === '2')!;
  expect(await answer(shenzhenQuote(quote, 'DJCJ'))).toBe('');
  firm.clock.advance(500);
  expect(firm.rowsOf('match', BUYER).at(-1)).toMatchObject({ stkcode: quote['stock_code'], matchqty: 10 });
  // what has gone meanwhile is refused, and nothing else is answered for it
  firm.clock.advance(120_000);
  // The row is the one read before the clock moved on by two minutes. The refusal names its
  // exec_id.
  expect(await answer(shenzhenQuote(quote, 'DJCJ'))).toBe(`报价已成交、变更或撤销：${quote['exec_id']}`);
});
