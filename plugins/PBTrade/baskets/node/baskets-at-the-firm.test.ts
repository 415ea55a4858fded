import { ManualClock, numTypeConst, PB_LBM, type TradeRow, textOf, toDisposable, toldOf } from '@ob/trade';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { OrderModel } from '../../order-entry/common/order-model';
import type { OrderHost } from '../../order-entry/common/order-price';
import { startFirm, type TestFirm } from '../../rules/node/firm.testing';
import { basketOrders } from '../common/basket-orders';
import { BasketPreview } from '../common/basket-preview';
import { basketLines, basketRequest, sendLines } from '../common/basket-request';
import { indexAction, indexInfo, membersRequest } from '../common/basket-templates';

// What the preview of a basket shows is what the firm has in its books afterwards, row by row.

/** Of each product the four that order shares themselves. */
const ACCOUNTS = [0, 12, 24, 36, 48].flatMap((first) => [1001, 1002, 1008, 1012].map((id) => first + id));
const clock = new ManualClock(Date.now());
let firm: TestFirm;
let window: Awaited<ReturnType<TestFirm['open']>>;

beforeAll(async () => {
  firm = await startFirm(clock, 60);
  window = await firm.open();
});
afterAll(async () => {
  window.line.close();
  await firm.stop();
});

const ask = async (funcid: number, params: object) => {
  const told = toldOf(await window.line.api.callLBMAsync(funcid, params, { isQuery: true }));
  if (told.errcode) throw new Error(told.errmsg);
  return told.data;
};

test('300 shares for 20 accounts: previewed at once, changed in two rows, sent, and in the books row by row but for three', async () => {
  const { cache, requests, rules, line } = window;
  const user = line.user.PB_GPARAMS.g_userid;
  const created = indexInfo({ indexname: '三百', righttype: '1' }, indexAction.create, user);
  const [{ indexid } = {} as TradeRow] = await ask(PB_LBM.CREATE_INDEX_INFO, created);
  const members = Array.from({ length: 300 }, (_, at) => ({ market: '1', stkcode: String(600000 + at), qty: 100 }));
  await requests.ImportIndexstkdetail(membersRequest(textOf(indexid), '1', members));

  const preview = new BasketPreview({
    ...{ clock, cache, rules: rules.minstr, filter: { get: () => ({}), set: () => {} } },
    watchQuote: () => toDisposable(() => {}),
    loadQuotes: (stocks) => requests.queryQuote(stocks),
    membersOf: (_kind, { stkcode }) => ask(PB_LBM.QUERY_INDEX_DETAIL_INFO_SIMPLE, { indexid: stkcode }),
  });
  const accounts = ACCOUNTS.map((id) => ({ asset: cache.asset(id)! }));
  const order = new OrderModel(basketOrders(preview), {
    ...{ clock, cache, rules, search: () => [], settings: { get: () => '', set: () => {} }, send: async () => [] },
    accounts: { accounts, onChange: () => toDisposable(() => {}), untick: () => {} },
  } as never as OrderHost);
  order.watch();
  const data = { indexid, righttype: '1' };
  const stock = { stkcode: textOf(indexid), market: '', name: '三百', data };
  order.form.set({ stock, num: '2', numType: numTypeConst.NUM_TYPE });
  // three are suspended
  await vi.waitFor(() => {
    preview.refresh();
    expect(preview.chosen).toHaveLength(297 * ACCOUNTS.length);
  }, 10_000);

  // by processor time: others work on this machine too
  const before = process.cpuUsage();
  preview.refresh();
  expect(process.cpuUsage(before).user / 1000).toBeLessThan(500);

  preview.change('1001_1_600000', { qty: 700 });
  const cheap = Number(preview.rows[1]!['instrprice']) - 0.01;
  preview.change('1001_1_600001', { price: cheap });
  const { values, chosen } = preview;
  const lines = basketLines(rules.minstr, chosen, values);
  const outcomes = await sendLines({ send: (request) => rules.minstr.instrOrderMulti(request) }, lines, (one) =>
    basketRequest(rules.minstr, one as (typeof lines)[number], { values, risks: [] }, {}),
  );
  const refused = outcomes.filter(({ state }) => state === 'refused').map(({ row }) => textOf(row['stkcode']));
  expect([...new Set(refused)]).toEqual(['600013', '600113', '600213']);
  expect(refused).toHaveLength(3 * ACCOUNTS.length);

  const told = (row: TradeRow) =>
    ['projectid', 'stkcode', 'bsflag', 'instrprice', 'instrqty'].map((field) => row[field]);
  const byKey = (rows: TradeRow[]) => rows.map(told).sort((one, other) => String(one).localeCompare(String(other)));
  const booked = [...firm.practice.exchange.instrs.values()].filter(({ bastketid }) => bastketid === indexid);
  expect(byKey(booked)).toEqual(byKey(chosen.filter(({ stkcode }) => !refused.includes(textOf(stkcode)))));
  expect(new Set(booked.map(({ instrsno }) => instrsno)).size).toBe(ACCOUNTS.length);

  preview.settle(outcomes);
  expect(preview.chosen).toHaveLength(refused.length);
}, 120_000);
