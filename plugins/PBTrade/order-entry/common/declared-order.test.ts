/*
 * Drives DeclaredOrder with the description of block trades and the real NegotiatedTradeRules,
 * while cache, clock, question and sending are fakes. Tests that submit fill the form through
 * choose first, then look at the form's message or at what ask was given. open decides what ask
 * answers, and can replace parts of the description, such as factsOf.
 */
import { Asset, ManualClock, type TradeRow, toDisposable } from '@ob/trade';
import { expect, test, vi } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { negotiated } from '../../platforms/common/block-trade';
import { NegotiatedTradeRules } from '../../rules/common/negotiated-trades';
import { type DeclaredBusiness, type DeclaredHost, DeclaredOrder, type DeclaredQuestion } from './declared-order';

const bond = { name: '某债券', precision: 3, ...securityOf({ stkcode: '136001', stktype: '3', buyunit: 10 }) };
/**
 * Unit and precision are those of bond, so a quantity that is dropped is dropped for the new code
 * alone.
 */
const other = { ...bond, stkcode: '136002' };
const typed = { stock: bond, price: '100.5', num: '5000', projectid: 1, targetSeat: '20315', contractno: '826104' };

function open(
  outcome: Awaited<ReturnType<DeclaredHost['ask']>> = { row: {}, state: 'done', reason: '' },
  more: Partial<DeclaredBusiness> = {},
) {
  // Time stands still until a test moves it, so two submits in a row fall into the same moment.
  const clock = new ManualClock(1_000_000);
  const assets = [1, 2].map((projectid) => new Asset({ projectid, busiflag: projectid === 1 ? '0' : '1' }));
  const cache = {
    stock: (_market: string, code: string) => [bond, other].find(({ stkcode }) => stkcode === code),
    asset: (id: unknown) => assets.find(({ projectid }) => projectid === id),
    ...{ holding: () => undefined, bond: () => undefined, on: () => toDisposable(() => {}) },
  } as unknown as DeclaredHost['cache'];
  const instrOrderMulti = vi.fn(async () => []);
  // One account has a card on each of two markets, and the seat has to come from the one on the
  // bond's market.
  const cards = [
    { projectid: 1, market: bond.market, seat: '31200' },
    { projectid: 1, market: '0', seat: '077300' },
  ];
  const host = { cache: { ...cache, getStkholder: () => cards }, isTrader: () => false } as never;
  const ask = vi.fn(async (_question: DeclaredQuestion) => outcome);
  const order = new DeclaredOrder(
    { ...negotiated(async () => ({})), ...more },
    {
      ...{ clock, cache, ask, search: () => [], isTrader: () => false, vaildNextFlow: async () => true },
      rules: { bond: { blockTrade: new NegotiatedTradeRules(host, { instrOrderMulti }) } as never },
      watchQuote: () => toDisposable(() => {}),
    },
  );
  return { order, ask, clock, instrOrderMulti };
}

test('large trades are agreed on in bonds, in shares of all kinds and in REITs, and in no other fund', () => {
  const { admits } = negotiated(async () => undefined);
  const kinds = ['C', '0', 'Y', 'y', 'R', 'E'].filter((stktype) => admits(securityOf({ stktype })));
  expect(kinds).toEqual(['C', '0', 'Y', 'y', 'R']);
});

test('what is missing is said at its field, and nobody is asked about it', async () => {
  const { order, ask } = open();
  order.choose({ ...typed, contractno: '' });
  await order.form.submit();
  expect([order.form.errorMsg, order.form.errors]).toEqual(['请输入约定编号', { contractno: '请输入约定编号' }]);
  order.choose(typed);
  await order.form.submit();
  // The first recorded call belongs to the second submit, which shows that the refused one never
  // got as far as ask. The price has become a number by then, while the quantity is still text.
  expect(ask.mock.calls[0]![0].input).toMatchObject({ bsFlag: '1I', stkcode: '136001', price: 100.5, num: '5000' });
});

test.each([
  ['done', '', '与刚下达的申报相同，重复按键未再次下单'],
  ['unknown', '申报结果未知，请先核对指令，不要重复下单', '申报结果未知，请先核对指令，不要重复下单'],
] as const)(
  'one declaration a press: the same again at once is a key that bounced, and hides nothing of one that is %s',
  async (state, told, toldAgain) => {
    const { order, ask, clock } = open({ row: {}, state, reason: '' });
    order.choose(typed);
    await order.form.submit();
    expect(order.form.errorMsg).toBe(told);
    await order.form.submit();
    // After done no message is left over, so the one about the bounced key shows; after unknown
    // the warning still stands and is repeated instead.
    expect([ask.mock.calls.length, order.form.errorMsg]).toEqual([1, toldAgain]);
    // The same values are held back while the clock is below the moment of sending plus 3000, so
    // exactly 3000 is late enough.
    clock.advance(3000);
    await order.form.submit();
    expect(ask).toHaveBeenCalledTimes(2);
  },
);

test('what is heard late of a declaration takes the place of the doubt', async () => {
  const refused = { row: {}, state: 'refused', reason: '对手方席位不存在' } as const;
  const { order, clock } = open({ row: {}, state: 'unknown', reason: '', later: Promise.resolve(refused) });
  order.choose(typed);
  await order.form.submit();
  // The refusal that comes through later brings its own reason, which replaces the warning without
  // another submit.
  await clock.advanceAsync(1000);
  expect(order.form.errorMsg).toBe('对手方席位不存在');
});

test('a quantity ends with its security, and the account with a side that it can not declare', () => {
  const { order } = open();
  order.choose(typed);
  order.takeStock(other);
  expect(order.form.values).toMatchObject({ num: '', projectid: 1 });
  // The reaction from the constructor runs as soon as choose ends, finds that account 2 isn't
  // served and empties projectid.
  order.choose({ projectid: 2 });
  expect(order.form.values.projectid).toBe('');
});

test('who agrees on a block trade reads the seat that the other side has to declare', () => {
  const { order } = open();
  const told = () => order.business.figures!['targetSeat']!(order);
  expect(told()).toEqual([]);
  order.choose(typed);
  expect(told()).toEqual([{ label: '本方席号', value: '31200' }]);
});

test('what is asked is what is sent', async () => {
  const { order, ask, instrOrderMulti } = open();
  order.choose({ ...typed, opType: 'Sale' });
  await order.form.submit();
  const { input, send } = ask.mock.calls[0]![0] as { input: TradeRow; send(input: TradeRow): Promise<unknown> };
  // send works on the input it is handed, not on the form, so a field added at the question goes
  // out too.
  await send({ ...input, investstrategy: '换仓' });
  expect(instrOrderMulti.mock.calls).toMatchObject([
    [
      {
        datas: [{ projectid: 1, price: 100.5, instrqty: 5000, stkcode: '136001', bsflag: '1J' }],
        params: { contractno: '826104', targetseat: '20315', investstrategy: '换仓' },
      },
    ],
  ]);
});

test('what is typed while the security is looked up is no declaration yet', async () => {
  let answer = (_facts: TradeRow) => {};
  // Choosing the security starts the lookup, which puts its resolver into answer; it then stays
  // open until the test calls that.
  const { order, ask } = open(undefined, { factsOf: () => new Promise((resolve) => (answer = resolve)) });
  order.choose(typed);
  const sending = order.form.submit();
  // The values at the press are compared with those after the wait: 5000 has become 50, so place
  // stops before the rules are asked.
  order.form.$('num').edit('50');
  answer({ unit: 10 });
  expect([await sending, ask.mock.calls.length]).toEqual([false, 0]);
  expect(order.form.errorMsg).toContain('内容已修改，未申报');
});

test('without what has to be known of its security nothing is declared: the user is told, and who tries again asks again', async () => {
  const factsOf = vi.fn(async (): Promise<TradeRow> => ({ unit: 10 }));
  // The first failure meets the lookup on choosing the security, the second the retry within the
  // first submit. The third call, made by the second submit, gets the facts.
  for (const _ of [1, 2]) factsOf.mockRejectedValueOnce(new Error('busy'));
  const { order, ask } = open(undefined, { factsOf });
  order.choose(typed);
  await order.form.submit();
  expect([order.form.errorMsg, ask.mock.calls.length]).toEqual(['证券交易信息读取失败，未申报，请重试', 0]);
  await order.form.submit();
  expect(ask.mock.calls[0]![0].input).toMatchObject({ unit: 10 });
});

test('prices and parts of what can be had come in the units of their platform, of which sales have others', async () => {
  const priceUnitInfo = { buyunit: '50', saleunit: '1', priceunit: '0.0001', precision: 4 };
  const { order } = open(undefined, { factsOf: async () => ({ priceUnitInfo }) });
  order.choose(typed);
  // The facts arrive only after choose has returned; until then lot is the security's own buyunit
  // of 10.
  await vi.waitFor(() => expect(order.lot).toBe(50));
  order.form.set({ opType: 'Sale' });
  order.takePrice(100.12345);
  // A sale reads saleunit instead of buyunit. Decimals are the larger of the platform's 4 and the
  // bond's 3, so 100.12345 becomes 100.1235.
  expect([order.lot, order.form.values.price]).toEqual([1, '100.1235']);
  const elsewhere = open().order;
  elsewhere.choose(typed);
  expect([elsewhere.lot, elsewhere.decimals]).toEqual([bond.buyunit, 3]);
});
