/*
 * Takes described businesses through a whole order against a test firm. `openForm` builds a
 * `UniversalTradeStore` on the requests and rules of one shared window, a test fills in its form
 * and submits it, and `booked` reads what has reached the exchange. Firm, window and clock are
 * shared by the tests, and what one test books or describes is still there for the next, so their
 * order matters and several count from a `before`. Faults are put in by function number and
 * cleared before each test.
 */
import { bsFlagConst, inTheEnd, ManualClock, PB_LBM, type RowOutcome, type TradeRow, toDisposable } from '@ob/trade';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { createConfig } from '../../confirm-popups/common/popup-config';
import { orderConfirm, sendRows } from '../../confirm-popups/common/send-order';
import { tabRequests } from '../../rules/common/order-request';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { PasswordServiceStore } from '../common/password-service';
import { UniversalConfigs } from '../common/universal-configs';
import { universalSending } from '../common/universal-requests';
import { type UniversalOrder, UniversalTradeStore } from '../common/universal-trade-store';

// Businesses that the firm describes: from the chosen business to the books, also when the firm thinks again meanwhile.

const { YSYY, ZTG, YATP, MMFWJH } = bsFlagConst;
/**
 * The outcomes come in threes below because of these three accounts, and the booked rows are
 * expected in this very order.
 */
const ACCOUNTS = [1001, 1004, 1013];
/**
 * Nothing is saved under this config, so the entry has its defaults.
 */
const entry = createConfig({ getVal: () => undefined, save() {} }).pageConf.universalCommon;
/**
 * Time stands still until a test calls `advance`, so a request runs out of time just when the test
 * wants it to.
 */
const clock = new ManualClock(Date.now());
let firm: TestFirm;
let window: Awaited<ReturnType<TestFirm['open']>>;
beforeAll(async () => {
  firm = await startFirm(clock);
  window = await firm.open();
});
// The window hangs on the firm, so its line is closed before the firm stops.
afterAll(async () => {
  window.line.close();
  await firm.stop();
});
// A fault that has not been used up would otherwise hit the requests of the next test.
beforeEach(() => firm.practice.faults.clear());

/**
 * Counts what was booked since the firm started, by earlier tests too. A test that comes after
 * others of the same business has to compare with the number before.
 */
const booked = (bsflag: string) => [...firm.practice.exchange.instrs.values()].filter((row) => row.bsflag === bsflag);

/** The form of these businesses, with accounts ticked. `asked` stands for the time that a user takes to confirm. */
async function openForm(flags: string, asked: () => unknown = () => {}) {
  const { cache, requests, rules } = window;
  // Each form gets configs of its own, so it loads what the firm describes at that moment and
  // nothing is left over from the test before.
  const configs = new UniversalConfigs((kind) => requests.queryUniversalConfig(kind));
  const ticked = new Set(ACCOUNTS);
  const sent: (readonly RowOutcome[])[] = [];
  const accounts = {
    // Read anew at each access: after an `untick` the store finds the account gone without being
    // told.
    get accounts() {
      return [...ticked].map((projectid) => ({ asset: cache.asset(projectid)! }));
    },
    // Keys come as text while the set holds numbers; without `Number` nothing would be deleted.
    untick(keys: readonly string[]) {
      for (const key of keys) ticked.delete(Number(key));
    },
  };
  // Stands where the page has its own sending: the same `orderConfirm` with the same
  // `universalSending`, but the question is answered with yes at once.
  const send = async ({ rows, faultNow }: UniversalOrder) => {
    // Runs when the store has already handed over its rows and before they are confirmed. A test
    // that changes the firm or the form in here does so behind the back of a waiting order.
    await asked();
    const outcomes = await orderConfirm(
      {
        ...{ ...universalSending(rules.universal), entry, faultNow, trace() {}, sent() {} },
        checkCompliance: async () => ({ isCancelOrder: false, riskData: [] }),
        // The remark given here is booked as `investstrategy`, which the first test looks for.
        confirm: (question) => question.confirmed(question.rows, '备注'),
      },
      { datas: rows },
    );
    // One entry for each order that got as far as the question. A submit that the form itself
    // turns down leaves nothing here.
    sent.push(outcomes);
    return outcomes;
  };
  const store = new UniversalTradeStore({
    ...{ clock, configs, accounts, send, offered: () => flags, search: () => [] },
    optionMarkets: () => ['0', '1'].map((value) => ({ value, label: value })),
    security: (market, stkcode) => cache.stock(market, stkcode),
    // No quote ever arrives, so a price in the form can only come from the test.
    watchQuote: () => toDisposable(() => {}),
  });
  // Has to be finished before `fill`, as the fields of a business are known only from its
  // description.
  await configs.load();
  // The order of the steps counts: another security takes the price away and another business
  // empties its fields, so the values come last.
  const fill = (stkcode: string, bsflag: string, values: TradeRow) => {
    // 600000 goes to market 1 and 000001 to market 0.
    const market = stkcode.startsWith('6') ? '1' : '0';
    store.form.set({ stock: { market, stkcode, name: stkcode } });
    store.form.set({ bsflag });
    store.form.set(values);
  };
  return { store, form: store.form, configs, ticked, sent, fill };
}

// Values are typed as text and booked as numbers: '12.5' arrives as 12.5 and '300' as 300.
test.each([
  ['a tender offer', YSYY, '600000', { price: '12.5', instrqty: '300' }, { instrprice: 12.5, instrqty: 300 }],
  ['a change of broker', ZTG, '000001', { contractno: '000702', instrqty: '200' }, { instrqty: 200 }],
  ['a vote', YATP, '600000', { price: '100', instrqty: '1' }, { instrprice: 100, instrqty: 1 }],
])('%s goes out for each account, and its form begins anew', async (_name, bsflag, stkcode, values, record) => {
  const { form, fill, sent } = await openForm(`${YSYY},${ZTG},${YATP}`);
  fill(stkcode, bsflag, values);
  expect(await form.submit()).toBe(true);
  // State and reason are joined, so a plain 'done' also proves that the reason is empty.
  expect(sent[0]!.map(({ state, reason }) => state + reason)).toEqual(['done', 'done', 'done']);
  const rows = booked(bsflag);
  expect(rows.map(({ projectid }) => projectid)).toEqual(ACCOUNTS);
  for (const row of rows) expect(row).toMatchObject({ ...record, instrsource: 'S', investstrategy: '备注', stkcode });
  // whoever presses once more sends nothing
  expect(await form.submit()).toBe(false);
  expect(booked(bsflag)).toHaveLength(3);
});

test('fields of the business before leave the form, and businesses of another market too', async () => {
  const { form, store, fill } = await openForm(`${YSYY},${ZTG},${YATP}`);
  fill('000001', ZTG, { contractno: '000702', instrqty: '200' });
  // Both businesses have an `instrqty`, yet the 200 typed for the first does not pass to the
  // second; `contractno` goes altogether.
  form.set({ bsflag: YSYY });
  expect(form.fields.map(({ name }) => name)).toEqual(['stock', 'market', 'bsflag', 'price', 'instrqty']);
  expect(form.values).toMatchObject({ price: '', instrqty: '' });
  form.set({ bsflag: ZTG });
  // The security was one of market 0 and the business is not offered in market 1, so both are
  // emptied. The two others remain to choose from.
  form.set({ market: '1' });
  expect(form.values).toEqual({ stock: '', market: '1', bsflag: '' });
  expect(store.optionBsflag.map(({ value }) => value)).toEqual([YSYY, YATP]);
});

const spare = { component: 'input:num', name: 'limitqty', label: '最低数量' };
/**
 * Puts the new field before the ones that the form has already, which stay as they are.
 */
const more = (form: { children?: readonly object[] }) => ({ ...form, children: [spare, ...form.children!] });

test('a form that is described anew keeps what was typed, and nothing goes out by the old description', async () => {
  const before = booked(YSYY).length;
  const { described } = firm.practice;
  // The description changes while the user is being asked: the form was still valid at the press
  // and no longer is at the yes.
  const { form, fill, sent, configs, store } = await openForm(YSYY, () => described.describe(YSYY, more));
  fill('600000', YSYY, { price: '12.5', instrqty: '300' });
  expect(await form.submit()).toBe(false);
  // 'kept' means here that nothing was sent for the account; the count of bookings below confirms
  // it.
  expect(sent[0]!.map(({ state }) => state)).toEqual(['kept', 'kept', 'kept']);
  expect(form.message).toContain('业务表单已更新');
  // Fields that both descriptions have keep their text, and the added one starts empty.
  expect(form.values).toMatchObject({ price: '12.5', instrqty: '300', limitqty: '' });
  expect(booked(YSYY)).toHaveLength(before);

  // Without a form the business is withdrawn. The next load takes it out of the open form and says
  // why.
  described.describe(YSYY, () => undefined);
  await configs.load();
  expect(form.values).toMatchObject({ bsflag: '' });
  expect(store.config).toBeUndefined();
  expect(form.message).toContain('不再提供');
});

test('what the form does not ask for is refused by its name, and what it asks for and nobody can send is told', async () => {
  const { described } = firm.practice;
  const strange = { component: 'input:num', name: 'moon', label: '月相' };
  // The strange field goes in last, so that cutting off the last child at the end of the test
  // restores the form for the tests that follow.
  described.describe(YATP, (form) => ({ ...form, children: [...form.children!, strange] }));
  const { form, store, fill } = await openForm(YATP);
  fill('600000', YATP, { price: '2', instrqty: '3', moon: '1' });
  expect(store.notice).toBe('“月相”不能随指令发送');
  const funds = [{ asset: window.cache.asset(1001)! }];
  // Goes past the store straight to the rules, to show that these refuse a bad field by
  // themselves.
  const sendMore = (extra: TradeRow) =>
    window.rules.universal.instrOrderMulti({ ...form.values, ...extra, stkcode: '600000', funds } as TradeRow);
  expect(await sendMore({ hopedate: 20270101 })).toMatchObject([{ errmsg: '表单没有字段hopedate' }]);
  // A field that the form does have can be refused for its value: 7 is turned down here, while 1
  // and 2 go out in other tests.
  expect(await sendMore({ instrqty: 7 })).toMatchObject([{ errmsg: expect.stringContaining('字段instrqty') }]);
  described.describe(YATP, (form) => ({ ...form, children: form.children!.slice(0, -1) }));
});

// The last two columns are the state told for each account and the number of rows booked. A lost
// or late answer is 'unknown' although all 3 rows were booked. `times: 3` is one fault for each
// account.
test.each([
  ['refused', { kind: 'refuse', text: '系统繁忙', times: 3 }, 'refused', 0],
  ['lost', { kind: 'lose', times: 3 }, 'unknown', 3],
  ['late', { kind: 'late', ms: 500, times: 3 }, 'unknown', 3],
] as const)('answers that are %s are told so, and nothing goes out twice', async (_name, fault, state, count) => {
  const before = booked(YATP).length;
  const { form, fill, sent, ticked } = await openForm(YATP);
  // Bound to the order request alone, so the queries that check the form are still answered.
  firm.practice.faults.add({ ...fault, funcid: PB_LBM.INSTR_ORDER_MULTI } as never);
  fill('600001', YATP, { price: '1', instrqty: '2' });
  const sending = form.submit();
  await vi.waitFor(async () => {
    // Time moves only when all three orders are booked; earlier, requests could run out before
    // they reached the firm. A refused order books nothing, so there the clock stays and the
    // outcomes come by themselves.
    if (booked(YATP).length - before === ACCOUNTS.length) clock.advance(10_000);
    expect(sent).toHaveLength(1);
  });
  await sending;
  expect(sent[0]!.map((one) => one.state)).toEqual([state, state, state]);
  expect(booked(YATP).length - before).toBe(count);
  // A late answer still settles its outcome: 'unknown' becomes 'done' once it is heard. For the
  // other kinds the list is empty, and `every` on an empty list is true.
  const known = fault.kind === 'late' ? await Promise.all(sent[0]!.map(inTheEnd)) : [];
  expect(known.every((one) => one.state === 'done')).toBe(true);
  // who may have been served is not served again by another press
  expect(ticked.size).toBe(count ? 0 : 3);
  expect(form.values).toMatchObject({ price: '1', instrqty: '2' });
});

test.each([
  ['refused', { kind: 'refuse', text: '系统繁忙' }],
  ['late', { kind: 'late', ms: 500 }],
] as const)(
  'a form that can not be checked sends nothing, also when the user has said yes: %s',
  async (_name, fault) => {
    const before = booked(YATP).length;
    const { form, fill, sent, configs } = await openForm(YATP);
    fill('600002', YATP, { price: '1', instrqty: '2' });
    // The load in `openForm` came before the spy and is not counted.
    const load = vi.spyOn(configs, 'load');
    // The form is checked twice, at the press and again after the yes. `after: 0` breaks the first
    // check, `after: 1` lets one query pass and breaks the second.
    for (const after of [0, 1]) {
      firm.practice.faults.add({ ...fault, funcid: PB_LBM.QUERY_UNIVERSAL_CONFIG, after });
      const submitting = form.submit();
      // One load in the first round and two in the second: 1 + 0 * 2 = 1, then 1 + 1 * 2 = 3
      // together.
      await vi.waitFor(() => expect(load).toHaveBeenCalledTimes(1 + after * 2));
      clock.advance(5000);
      await submitting;
      // In the first round the order never gets to the question, so `sent` is empty. In the second
      // each account is kept, with a reason that begins with the four characters compared here.
      expect(sent.flat().map(({ state, reason }) => state + reason.slice(0, 4))).toEqual(
        after ? ['kept未能核对', 'kept未能核对', 'kept未能核对'] : [],
      );
      if (!after) expect(form.message).toContain('未能核对');
      // what is heard later sends nothing either
      await Promise.all(load.mock.results.map(({ value }) => value));
    }
    expect(booked(YATP)).toHaveLength(before);
  },
);

test('who has chosen the same code of another market meanwhile orders that for all whom he has ticked', async () => {
  firm.practice.described.list(YSYY, '1,0');
  const other = { market: '0', stkcode: '600000', name: '' };
  // During the question the form moves to the same code in market 0, while the rows in flight are
  // still those of market 1.
  const { form, fill, sent, ticked } = await openForm(YSYY, () => form.set({ stock: other }));
  fill('600000', YSYY, { price: '12.5', instrqty: '300' });
  firm.practice.faults.add({ kind: 'refuse', funcid: PB_LBM.INSTR_ORDER_MULTI });
  await form.submit();
  // Two accounts are served and one is refused, yet all three stay ticked: the form now shows
  // another security, for which none of them has ordered.
  expect([sent[0]!.filter(({ state }) => state === 'done').length, ticked.size]).toEqual([2, 3]);
});

test('a business that a market has no more leaves the form, and says so; a price stays with its security', async () => {
  const { described } = firm.practice;
  described.list(YSYY, '1,0');
  const { form, fill, configs } = await openForm(YSYY);
  fill('600000', YSYY, { price: '12.5', instrqty: '300' });
  form.set({ stock: { market: '1', stkcode: '600001', name: '600001' } });
  // The price belonged to 600000 and goes with it; the quantity of 300 stays.
  expect(form.values).toMatchObject({ price: '', instrqty: '300' });
  // Now listed for market 0 alone while the form stands at market 1, so the load takes the
  // business away and leaves the market.
  described.list(YSYY, '0');
  await configs.load();
  expect(form.values).toMatchObject({ market: '1', bsflag: '' });
  expect(form.message).toContain('不再提供');
  described.list(YSYY, '1,0');
});

test('a form of a button alone goes out once', async () => {
  const { described } = firm.practice;
  described.describe(YATP, ({ children }) => ({ children: children!.slice(1) }));
  const { form, fill, sent } = await openForm(YATP);
  // this firm has no such business
  const taken = vi.spyOn(window.rules.universal, 'instrOrderMulti').mockResolvedValue([{ errcode: 0, errmsg: '' }]);
  fill('600003', YATP, {});
  expect(await form.submit()).toBe(true);
  expect(await form.submit()).toBe(false);
  // Nothing was typed that could be emptied after sending, and still the second press does not
  // reach `send`.
  expect(sent).toHaveLength(1);
  taken.mockRestore();
});

test('a password is made valid with the number of the exchange, and void without one', async () => {
  const { cache, rules } = window;
  const accounts = ACCOUNTS.slice(0, 2).map((projectid) => ({ asset: cache.asset(projectid)! }));
  // `untick` does nothing, so both accounts are there for each of the submits below.
  const service = new PasswordServiceStore({
    accounts: { accounts, untick() {} },
    // Sends without a question. `tabRequests` is given a single row, so its first request is the
    // one wanted.
    send: (rows) =>
      sendRows(
        { send: (request) => rules.instr.common.instrOrderMulti(request) },
        rows,
        (row) => tabRequests([row])[0]!,
      ),
  });
  const { form } = service;
  // Refused are an empty code, one that is too short, one of zeros alone and one with a letter.
  for (const code of ['', '12', '0000', '12a4']) {
    form.set({ code });
    expect(await form.submit()).toBe(false);
  }
  form.set({ code: '0734' });
  expect(await form.submit()).toBe(true);
  expect(await form.submit()).toBe(false);
  // Needs no code to be typed again, and counts as a new order although the one before it could
  // not be repeated.
  form.set({ operation: '2' });
  expect(await form.submit()).toBe(true);
  expect(await form.submit()).toBe(false);
  // The operation is booked as `instrprice` and the code as `instrqty`. As a number '0734' loses
  // its zero and arrives as 734.
  const asked = booked(MMFWJH).map(({ projectid, instrprice, instrqty }) => [projectid, instrprice, instrqty]);
  expect(asked).toEqual([
    [1001, 1, 734],
    [1004, 1, 734],
    [1001, 2, 2],
    [1004, 2, 2],
  ]);
});
