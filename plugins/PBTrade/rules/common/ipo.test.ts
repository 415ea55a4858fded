/*
 * Takes subscriptions from the quantity an account may ask for to the request that goes out, then
 * tries cancelling, universal forms and the order property with the same rules object. `sent`
 * grows through the whole module, so each case reads its last entry right after its own call. One
 * case compares the column list with the message definition on disk.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { instrColumns } from './instr-requests';
import { TestAccount, testRules } from './rules.testing';

/**
 * Limits of different sizes, so that a result shows which one was used. Shenzhen's 0 is a limit
 * that is used up, not a missing one.
 */
const account = new TestAccount(
  { projectid: 1 },
  { t1insassetavl: 2555, FN_EX_LIMIT_QTY_SH: 3000, FN_EX_LIMIT_QTY_STI: 1500, FN_EX_LIMIT_QTY_SZ: 0 },
);
const { rules, sent } = testRules({ accounts: [account] });
const funds = [{ asset: account }];
/**
 * Turns the first row of the latest request back into an object, by pairing each key with the cell
 * at its position.
 */
const columns = () => {
  const { keys, rows } = sent.at(-1)!['instrstk'] as { keys: string[]; rows: unknown[][] };
  return Object.fromEntries(keys.map((key, at) => [key, rows[0]![at]]));
};

// Every case starts from 9000 asked for at a price of 10. For Beijing the money decides: 2555 / 10
// is 255.5, cut to units of 100 gives 200. The convertible bond keeps its 9000, although
// Shenzhen's limit is 0.
test.each<[string, object, number]>([
  ['Shanghai', { market: '1' }, 3000],
  ['its STAR market', { market: '1', stkblock: '1' }, 1500],
  ['what was asked for', { market: '1', applyqty: '1000' }, 1000],
  ['the most that is taken', { market: '1', applyqtymax: '2000' }, 2000],
  ['Shenzhen without a limit left', { market: '0' }, 0],
  ['Beijing, for the money that is there', { market: '9' }, 200],
  ['Beijing without a price', { market: '9', lowerprice: 0 }, 0],
  ['a convertible bond', { market: '0', stktype: 'C' }, 9000],
])('subscriptions: %s', (_name, issue, qty) => {
  const stocks = [{ stkcode: '1', stktype: '0', applyqty: 9000, applyqtymax: 9000, lowerprice: 10, ...issue }];
  const rows = rules.ipo.calcOrderData({ funds, stocks });
  // An issue that comes to nothing has no row at all, not one with a quantity of 0.
  expect(rows.map((row) => row.qty)).toEqual(qty ? [qty] : []);
});

test('an account that can order nothing says so before it is asked about', () => {
  const frozen = new TestAccount({ projectid: 2, isFreeze: '1' }, { FN_EX_LIMIT_QTY_SH: 3000 });
  const stocks = [{ market: '1', stkcode: '730991', stktype: '0', applyqty: 1000, lowerprice: 18.5 }];
  // The frozen account keeps its row, flagged as an error, so that the user sees why it can't
  // order.
  const rows = rules.ipo.calcOrderData({ funds: [...funds, { asset: frozen }], stocks });
  expect(rows.map(({ isHasError, remark }) => [isHasError, remark])).toEqual([
    [undefined, ''],
    [true, '账户已冻结，不能下单'],
  ]);
});

test('a subscription goes out with what its message knows', async () => {
  const stocks = [
    { market: '1', stkcode: '730991', stkname: '临江申购', stktype: '0', applyqty: 1000, lowerprice: 18.5 },
  ];
  await rules.ipo.instrOrderMulti({
    datas: rules.ipo.calcOrderData({ funds, stocks }),
    params: { investstrategy: '新股' },
  });
  expect(columns()).toMatchObject({ projectid: 1, instrqty: 1000, price: 18.5, pricemode: '2', bsflag: '0D' });
  // `combid` is the one key sent that isn't among the firm's columns; another one showing up here
  // would be a leak from the screen's row.
  expect(Object.keys(columns()).filter((name) => !instrColumns.has(name))).toEqual(['combid']);
  expect(sent.at(-1)).toMatchObject({ bsflagctrl: '2', investstrategy: '新股' });
});

test('what the exchange has can not be taken back', () => {
  const open = { directoperid: 7, instrqty: 500, matchqty: 0, order_counts: 0 };
  const instr = { ...open, instrstkstatus: '1', FN_EX_INSTRSTATUS: '04' };
  const cancellable = (over: object) => rules.ipo.calcCancelData({ datas: [{ ...instr, ...over }] }).filterData.length;
  expect([cancellable({}), cancellable({ directoperid: 8 }), cancellable({ matchqty: 500 })]).toEqual([1, 0, 0]);
  expect([cancellable({ instrstkstatus: '3' }), cancellable({ instrstkstatus: '2' })]).toEqual([0, 1]);
  const ordered = (FN_EX_INSTRSTATUS: string) => cancellable({ order_counts: 1, FN_EX_INSTRSTATUS });
  // With an order out, '04' can't be cancelled, though the same status could above, where
  // `order_counts` was 0.
  expect(['08', '04', '10'].map(ordered)).toEqual([0, 0, 1]);
  // A cancellation that still waits for approval isn't asked for a second time.
  const asked = { FN_EX_CURRENT_INSTROPERTYPE: '3', FN_EX_INSTRSTATUS: '03' };
  expect([cancellable(asked), cancellable({ ...instr, level: 0 })]).toEqual([0, 0]);
});

test('a universal form goes out for each account, without what instructions have no field for', async () => {
  const form = {
    funds,
    contractno: 'c1',
    stkcode: '600000',
    qty: 5,
    hopedate: 20260701,
    secuid: 'A100',
    caption: '表单',
    stock: { a: 1 },
  };
  expect(await rules.universal.instrOrderMulti(form, '备注')).toHaveLength(1);
  expect(sent.at(-1)).toMatchObject({ instrsource: 'S', contractno: 'c1', investstrategy: '备注', instrtype: '1' });
  // An exact comparison: `caption` and `stock` must be gone, and `qty` must have become
  // `instrqty`.
  expect(columns()).toEqual({
    projectid: 1,
    combid: 0,
    stkcode: '600000',
    instrqty: 5,
    hopedate: 20260701,
    secuid: 'A100',
    ori_paramvalue: {},
  });
});

test('the property of an order reaches the firm', async () => {
  const form = { funds, market: '1', stkcode: '600000', num: '100', price: '10', priceMode: '2', entrust_props: 'R' };
  const { entrustProp } = rules;
  await entrustProp.instrOrder(entrustProp.calcOrderData(form), entrustProp.calcInstrParam(form));
  expect(sent.at(-1)).toMatchObject({ entrust_prop: 'R', instrsource: 'A' });
  expect(columns()).toMatchObject({ instrqty: 100, price: 10, hedgeflag: '0' });
});

test("the columns are those of the firm's message", () => {
  const text = readFileSync('base/schema/node/messages/CMtl_Instruction.proto', 'utf8');
  const [, fields = ''] = /message CMtl_Instrstkpack \{(.*?)\n\}/s.exec(text) ?? [];
  // Lists are compared in order, so the names have to follow the message's field order too. If the
  // message isn't found, `fields` is empty and the comparison fails.
  expect([...instrColumns]).toEqual([...fields.matchAll(/(\w+) = \d+;/g)].map(([, name]) => name));
});
