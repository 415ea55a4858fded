/*
 * Drives the intention order store against a hand-made host, and checks the request built from a
 * row and the marks of the list. A store from open() has a fixed security, quote and account; the
 * tests steer the rest through module variables. load decides what a lookup of an uncached
 * security yields, pushed is the record that the host hands out as the latest, and changed.fire()
 * makes the store read it. So pushed has to be set before changed fires.
 */
import {
  Asset,
  type BookTarget,
  bsFlagConst,
  Emitter,
  ManualClock,
  opTypeConst,
  PriceMode,
  type TradeRow,
  toDisposable,
  userPostsOf,
} from '@ob/trade';
import { beforeEach, expect, test, vi } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import type { RowOutcome, SendOrder } from '../../order-entry/common/contracts';
import type { OrderHost } from '../../order-entry/common/order-price';
import { createOrderRules } from '../../rules/common/registry';
import { isOverdue, markOf } from './intention-list';
import { IntentionOrderStore } from './intention-order';
import { intentionInstrOrder } from './intention-request';

const bank = { name: '某证券', precision: 2, ...securityOf({}) };
const { market, stkcode } = bank;
/**
 * A purchase of 3000 with 2000 left, at most at 10.5. change is spread last, so a test overrides
 * just the fields that it is about.
 */
const advice = (change: TradeRow = {}): TradeRow => ({
  ...{ advicesno: 7, projectid: 2, market, stkcode, bsflag: bsFlagConst.ZQMR, advicestatus: '1' },
  ...{ adviceprice: 10.5, adviceqty: 3000, adviceqty_rest: 2000, modifytime: 0 },
  ...change,
});

const send = vi.fn<SendOrder>();
const setPriceMode = vi.fn();
let pushed: TradeRow | undefined;
let load: (stkcode: string) => Promise<typeof bank | undefined>;
const held = { load: async () => {}, getStandardHoldInfo: () => ({ availFinancing: 55 }) as never };
const changed = new Emitter<void>();

function open(): IntentionOrderStore {
  const account = new (class extends Asset {
    readonly detail = { t1insassetavl: 1_000_000 };
  })({ projectid: 2, busiflag: '0', fundacctstatus: '0' });
  const clock = new ManualClock(1_000_000);
  const cache = {
    // Only this one code is cached. Any other, such as 600008, sends setOrderData through
    // loadStock, which is how the tests hold a choice in mid-air.
    stock: (_market: string, code: string) => (code === stkcode ? bank : undefined),
    asset: (id: unknown) => (String(id) === '2' ? account : undefined),
    ...{ holding: () => undefined, bond: () => undefined, quote: () => undefined },
    ...{ isRegistration: () => true, isContinuousAuction: () => true },
    on: (event: string, listener: () => void) =>
      event === 'CacheAdviceChange' ? changed.event(listener) : toDisposable(() => {}),
  } as unknown as OrderHost['cache'];
  const host = { clock, cache, requests: {}, adapter: {}, userId: () => 7, isTrader: () => false };
  const rules = createOrderRules({ ...host, posts: () => userPostsOf('im') } as never);
  const store = new IntentionOrderStore({
    ...{ clock, cache, send, rules, search: () => [], settings: { get: () => undefined, set: () => {} } },
    accounts: { accounts: [], onChange: new Emitter<void>().event, untick() {} },
    algorithm: { setPriceMode } as never,
    ...{ credit: {} as never, bonds: {} as never, pledge: held },
    // The quote arrives within the call, so a price can be filled in without waiting. Last price
    // 10 and the day's range of 9 to 11 explain the prices expected below.
    watchQuote(_stock, onQuote) {
      onQuote({ market, stkcode, lastprice: 10, closeprice: 10, maxrisevalue: 11, maxdownvalue: 9 });
      return toDisposable(() => {});
    },
    ...{ intention: () => pushed, loadStock: (_market, code) => load(code) },
    rulesOf: () => ({ sdk: rules.instr.common, type: 'instrCommon' }),
  });
  // Subscribes the store to changed; without it a fired change would never reach setOrderData.
  store.watch();
  return store;
}
const typed = ({ form: { values } }: IntentionOrderStore) => [values.priceMode, values.price, values.num];

beforeEach(() => {
  pushed = undefined;
  load = async () => undefined;
  // mockReset drops the implementation too, so the default answer, one row done, has to be given
  // again before each test.
  send.mockReset().mockImplementation(async () => [{ row: {}, state: 'done', reason: '' } as RowOutcome]);
  setPriceMode.mockReset();
});

test('fills the form with what is left, at the price that the manager names, and leaves no other way to price it', async () => {
  const store = open();
  await store.setOrderData(advice());
  // The quantity is adviceqty_rest, 2000, and not the 3000 of adviceqty; the price shows the two
  // decimals of the security.
  expect(typed(store)).toEqual([PriceMode.LIMIT_PRICE, '10.50', '2000']);
  expect(store.priceModes.map(({ value }) => value)).toEqual([PriceMode.LIMIT_PRICE]);
  expect(setPriceMode).toHaveBeenCalledWith(PriceMode.LIMIT_PRICE);

  // Math.min(10.5, 10.51) is not the typed price, so place() stops before anything is sent. At
  // exactly 10.5 the two are equal and the order passes.
  store.typePrice('10.51');
  expect(await store.form.submit()).toBe(false);
  expect(store.form.errorMsg).toBe('指令价格超过指令限定价格10.50');
  expect(send).not.toHaveBeenCalled();

  store.typePrice('10.5');
  await store.form.submit();
  expect(send.mock.calls[0]![0].datas).toMatchObject([{ projectid: 2, bsflag: '0B', price: 10.5, qty: 2000 }]);
  // the same again would be more than he wants
  expect(store.form.values.num).toBe('');
});

test('a click on a price of the book takes the price, and leaves the side to the manager', async () => {
  const store = open();
  await store.setOrderData(advice());
  const book: BookTarget = store;
  // The store overrides takeSide with an empty method, so the sale is ignored. takePrice does take
  // 10.6; the limit objects only on submit.
  book.takeSide?.(opTypeConst.Sale);
  book.takePrice(10.6);
  await store.form.submit();
  expect([store.form.errorMsg, store.form.values.opType]).toEqual(['指令价格超过指令限定价格10.50', opTypeConst.Buy]);
  expect(send).not.toHaveBeenCalled();
});

test('without such a price the market says it, within the limits of the day', async () => {
  const store = open();
  // A limit of 0 means any price: the modes stay unfiltered and the form fills in the last price
  // instead.
  await store.setOrderData(advice({ adviceprice: 0 }));
  expect(typed(store)).toEqual([PriceMode.LIMIT_PRICE, '10.00', '2000']);
  expect(store.priceModes.length).toBeGreaterThan(1);
  store.typePrice('12');
  store.enterPrice(false);
  expect(store.form.values.price).toBe('11.00');
});

test('matches of others leave what was chosen; what the manager changes counts at once', async () => {
  const store = open();
  await store.setOrderData(advice({ adviceprice: 0 }));
  store.typePrice('9.8');
  store.form.set({ num: '500', priceMode: PriceMode.FOLLOW_PRICE });
  const tell = (change: TradeRow) => {
    pushed = advice({ adviceprice: 0, ...change });
    changed.fire();
  };
  // The remaining quantity is not among the manager's wishes, so the record is replaced and the
  // form is left alone.
  tell({ adviceqty_rest: 100 });
  expect(store.selectedInstr).toMatchObject({ adviceqty_rest: 100 });
  expect(store.form.values).toMatchObject({ num: '500', priceMode: PriceMode.FOLLOW_PRICE });

  // A known security needs no await, so the form has changed by the time fire() returns. The mode
  // goes back to limited, the typed 500 stays, and 9.8 now exceeds 9.
  tell({ adviceprice: 9, modifytime: 20260101100000 });
  expect(store.form.values).toMatchObject({ num: '500', priceMode: PriceMode.LIMIT_PRICE });
  expect(store.checkPrice()).toMatch(/^指令价格超过指令限定价格9.00/);

  // This record names no price again, so the refusal comes from the status alone, which place()
  // checks before the price.
  tell({ advicestatus: '3' });
  await store.form.submit();
  expect([store.form.errorMsg, send.mock.calls.length]).toEqual(['交易意向已撤销，未下达指令', 0]);
});

test('why the firm has refused an order stays there when its manager’s change comes right behind', async () => {
  const store = open();
  await store.setOrderData(advice());
  send.mockResolvedValue([{ row: {}, state: 'refused', reason: '交易意向已终止' }]);
  await store.form.submit();
  // The new modifytime makes the store refill the form, but for a known intention it clears only
  // the fault on the price field. The firm's reason and the quantity survive.
  pushed = advice({ advicestatus: '8', modifytime: 20260101100000 });
  changed.fire();
  expect([store.form.errorMsg, store.form.values.num]).toEqual([expect.stringContaining('交易意向已终止'), '2000']);
});

test('a price that its manager allows by now is no longer called wrong', async () => {
  const store = open();
  await store.setOrderData(advice({ adviceprice: 9 }));
  store.typePrice('9.5');
  await store.form.submit();
  expect(store.form.errorMsg).toMatch(/^指令价格超过指令限定价格9.00/);
  // Raising the limit from 9 to 10 clears the price fault, and 9.5 stays as typed.
  pushed = advice({ adviceprice: 10, modifytime: 20260101100000 });
  changed.fire();
  expect([store.form.errorMsg, store.form.values.price]).toEqual(['', '9.5']);
});

test('an intention that is being loaded comes, whatever is pushed of the one before it, and as its manager wants it by then', async () => {
  const store = open();
  await store.setOrderData(advice());
  const other = { advicesno: 8, stkcode: '600008' };
  // Keeps the resolver, so that the test decides when the security of the second intention
  // arrives.
  let loaded = (_: typeof bank) => {};
  load = () => new Promise((resolve) => (loaded = resolve));
  const choice = store.setOrderData(advice(other));
  // A pushed change does not raise the store's asked counter, so it updates intention 7 without
  // cancelling the pending choice of 8.
  pushed = advice({ adviceprice: 9, modifytime: 20260101100000 });
  changed.fire();
  expect(store.checkPrice()).toMatch(/^指令价格超过指令限定价格9.00/);
  // Not fired: after filling the form, setOrderData itself asks the host for the latest record,
  // and so ends at 8 instead of 10.5.
  pushed = advice({ ...other, adviceprice: 8, modifytime: 20260101100001 });
  loaded({ ...bank, stkcode: '600008' });
  expect([await choice, store.selectSno, store.limitPrice]).toEqual(['', '8', 8]);
});

test('money is borrowed on the standard bonds that are free', async () => {
  const store = open();
  await store.setOrderData(advice({ bsflag: bsFlagConst.ZHG }));
  // The 55 is availFinancing of the held stub, which input() puts in as the most that the account
  // can borrow.
  expect(store.value).toMatchObject({ opType: 'BondSellRepo', funds: [{ maxNum: 55 }] });
});

test('each request names its intention', () => {
  const row = { projectid: 2, market, stkcode, bsflag: '0B', qty: 100, price: 10, inputNum: 100, stkType: '0' };
  // The remark travels as investstrategy, and the number of the intention is added to the params.
  const { params, datas } = intentionInstrOrder(row, { remark: '定投' }, '7');
  expect(params).toMatchObject({ advicesno: '7', investstrategy: '定投', bsflagctrl: '2', risk_precalc: '0' });
  expect(datas).toHaveLength(1);
});

// Read records are keyed by advicesno. No entry is new, 5 seen against 6 now is a change, and
// equal times give no mark, even when both are 0.
test.each([
  ['new', {}, 0],
  ['change', { 7: { modifytime: 5 } }, 6],
  ['', { 7: { modifytime: 6 } }, 6],
  ['', { 7: { modifytime: 0 } }, 0],
])('its mark is "%s" for who has seen %j', (mark, read, modifytime) => {
  expect(markOf(advice({ modifytime }), read)).toBe(mark);
});

test('what is done is never overdue', () => {
  const today = '20270105';
  expect([99, 100].map((matchrate) => isOverdue({ matchrate, days_rest: -1 }, today))).toEqual([true, false]);
  // told yesterday, on its last day
  expect([20270104, 20270105].map((deadline) => isOverdue({ deadline, days_rest: 0 }, today))).toEqual([true, false]);
});

test('an order names the intention that it was made for, though another one was chosen before it, and has loaded since', async () => {
  const store = open();
  await store.setOrderData(advice());
  let loaded = (_: typeof bank) => {};
  load = () => new Promise((resolve) => (loaded = resolve));
  const choosing = store.setOrderData(advice({ advicesno: 8, stkcode: '600008' }));
  // Lets the security arrive while the form is submitting. The choice passed the first
  // isSubmitting check, so the second one, after the load, has to turn it away.
  Object.assign(store.host, {
    async vaildNextFlow() {
      loaded({ ...bank, stkcode: '600008' });
      await choosing;
      return true;
    },
  });
  let ordered = '';
  send.mockImplementation(async () => {
    // Read at the moment of sending, when a switch to 8 would show.
    ordered = store.selectSno;
    return [{ row: {}, state: 'done', reason: '' }];
  });
  await store.form.submit();
  expect([ordered, await choosing]).toEqual(['7', '正在下单，请在其完成后再选择交易意向']);
});
