/*
 * Runs the lists of holdings from form to shown text against a fake firm. `firm` answers with
 * fixed rows and records what it was asked; `shown` opens a list on a ListPage, submits its form,
 * waits for the answer and passes the rows through the list's view. The tests compare the
 * questions, the shown rows, and the note or hints. `asked` and `hints` belong to one call of
 * `firm` and grow with each run on it, so the order of runs decides which entry is which.
 */
import { PBDicts as F, FilterCatalog, ListPage, PB_LBM, type TradeRow, viewOf } from '@ob/trade';
import { expect, test } from 'vitest';
import type { QueryConnectorRequest } from '../../common/query-connector';
import { fundHoldings } from './fund-holdings';
import type { HoldingHost } from './holding-query';
import { stockSchemes, stockShorts, stockTotal } from './stock-holdings';

// 1003 and 1004 belong to one customer; 1003 trades on credit.
const assets = [
  { projectid: 1001, custid: 'A', fundname: '产品', projectname: '普通' },
  { projectid: 1003, custid: 'B', fundname: '产品', projectname: '信用' },
  { projectid: 1004, custid: 'B', fundname: '产品', projectname: '期货' },
];

/**
 * `rows` answers askTables, except for QUERY_FUND_PRODUCTS, which gets `answer` as its only row.
 * askSystem gives back the same `answer`, so a test uses it either as a product or as a whole
 * response.
 */
function firm(rows: readonly TradeRow[], answer: TradeRow = {}) {
  const asked: TradeRow[] = [];
  const hints: string[] = [];
  // The clock stands at 4 January 2026 (months count from 0) while businessDate says the 5th. A
  // date taken from the clock would turn up as 20260104 in the questions.
  const host: HoldingHost = {
    // somebody has set this computer's clock back
    clock: { now: () => new Date(2026, 0, 4, 10).getTime() },
    assets: () => assets,
    account: (id) => assets.find(({ projectid }) => projectid === id),
    accounts: () => assets,
    dict: () => '',
    mostAccounts: () => 100,
    isTradeDay: () => true,
    businessDate: () => '20260105',
    stockName: (_market, code) => (code === '600000' ? '新名' : ''),
    option: () => undefined,
    loadOptions: async () => {},
    isCredit: (id) => id === '1003',
    hint: (text) => void hints.push(text),
    async askTables(funcid, params) {
      // The parameters lie flat beside funcid, so one expected object can match the function, the
      // accounts and the conditions.
      asked.push({ funcid, ...params });
      return funcid === PB_LBM.QUERY_FUND_PRODUCTS ? [[answer]] : [rows];
    },
    async askSystem({ body = {} }: QueryConnectorRequest) {
      // Only the body is kept, which lets the test of short holdings compare it whole with
      // toEqual.
      asked.push(body);
      return answer;
    },
  };
  return { host, asked, hints };
}

type Describe = typeof stockTotal;

async function shown(describe: Describe, values: object, { host }: ReturnType<typeof firm>) {
  const list = describe(host);
  const page = new ListPage(list, new FilterCatalog({}));
  page.see(true);
  // `values` comes last, so a test can replace the funds or the date given here.
  page.form!.set({ funds: { accountMode: 0, projectids: [1001, 1003], custids: [] }, date: '20260102', ...values });
  // A refused form fails here with its own message instead of later as rows that are missing.
  expect([await page.form!.submit(), page.form!.errorMsg]).toEqual([true, '']);
  // A timer fires after the promise callbacks that are already waiting, which gives the fake
  // answers time to reach the page.
  await new Promise((resolve) => setTimeout(resolve));
  // Expectations see what the value functions make of a row, such as '7.5(HKD)', and not the raw
  // field.
  const view = viewOf(list);
  return { rows: page.rows.map(view), note: page.note };
}

const held = { projectid: '1001', market: '1', stkcode: '600000', direction: 'B', hedgeflag: '0', schemeid: 0 };
/**
 * Amounts are texts here and heldRow makes numbers of them: costprice '7.5' is expected as 7.5
 * below. They agree with one another, as 100 at 7.5 cost 750.
 */
const stock = { ...held, holdqty: '100', calcavlqty: '100', costprice: '7.5', cost: '750', mktvalue: '800' };

test('of today, what was neither held nor touched is left out; a scheme keeps what it wants to have', async () => {
  const rows = [
    { ...stock, baseqty: '100' },
    { ...stock, stkcode: '600001', baseqty: '0', buyqty: '0', saleqty: '0', targetqty: '500' },
  ];
  const today = firm(rows);
  // The second row has nothing held, bought or sold, so one of two remains. Its targetqty of 500
  // is what keeps it in the list of schemes.
  expect((await shown(stockTotal, { intraday: true }, today)).rows).toHaveLength(1);
  expect((await shown(stockSchemes, { intraday: true }, today)).rows).toHaveLength(2);
  const earlier = firm(rows);
  // accountMode 1 goes by customer. The projectid 1001 left in the form plays no part, and B leads
  // to 1003 and 1004, as the third question below shows.
  const customer = { accountMode: 1, projectids: [1001], custids: ['B'] };
  expect((await shown(stockTotal, { funds: customer }, earlier)).rows).toHaveLength(2);
  // Today is asked for as day 0, an earlier day as its date in digits, and both ends of the range
  // are the same.
  const dates = (day: number) => expect.objectContaining({ begin_date: day, end_date: day });
  expect([...today.asked, ...earlier.asked]).toMatchObject([
    { funcid: PB_LBM.DATAQUERY_DETAILINFO_OBOP_XHCC_ZC, accounts: '1001,1003', instrtype: '4', conditions: dates(0) },
    { funcid: PB_LBM.DATAQUERY_DETAILINFO_OBOP_XHCC_ZHC, instrtype: '5', conditions: dates(0) },
    { accounts: '1003,1004', conditions: dates(20260102) },
  ]);
});

// Each case lays its own fields over `stock` and names only the shown fields it cares about. In
// the last one 70 + 5 earned on a cost of 750 makes 10.00%, and 800 out of 8000 makes 10.00% too.
// The standard bonds still carry costprice 7.5, which 100 has to replace.
test.each<[string, Describe, TradeRow, TradeRow]>([
  ['a share by its name of today', stockTotal, {}, { [F.FN_STKNAME]: '新名', [F.FN_COSTPRICE_S]: 7.5 }],
  ['standard bonds at their face', stockTotal, { stkcode: '131990', market: '0' }, { [F.FN_COSTPRICE_S]: 100 }],
  ['prices in Hong Kong with their currency', stockTotal, { market: 'G' }, { [F.FN_COSTPRICE_S]: '7.5(HKD)' }],
  ['what belongs to no scheme', stockSchemes, {}, { [F.FN_SCHEMENAME]: '无组合' }],
  [
    'a fund that has cost nothing',
    fundHoldings,
    { cost: 0, costprice: 0, ext_income_balance: 5 },
    { [F.FN_COSTPRICE]: '-', [F.FN_EXT_INCOME_BALANCE]: '-', [F.FN_HOLD_INCOME_BALANCE]: '-' },
  ],
  [
    'a product between two prices',
    fundHoldings,
    { market: 'W', min_lastprice: 1.2, max_lastprice: 1.5 },
    { [F.FN_LASTPRICE]: '1.20-1.50' },
  ],
  [
    'what a fund has earned and is worth',
    fundHoldings,
    { ext_income_balance: 70, ext_unpaid_income: 5, projectvalue: 8000, dayreturn: '1.234' },
    { [F.FN_HOLD_INCOME_BALANCE]: '10.00%', [F.FN_HOLD_PERCENT]: '10.00%', [F.FN_DAYRISE]: '1.23%' },
  ],
])('shows %s', async (_, describe, row, expected) => {
  const { rows } = await shown(describe, {}, firm([{ ...stock, ...row }]));
  // Matching against an array checks its length as well, so exactly one row must come back.
  expect(rows).toMatchObject([expected]);
});

test('accounts that are gone by now aren’t asked about again: the firm would tell of all', async () => {
  const counter = firm([stock]);
  const page = new ListPage(stockTotal(counter.host), new FilterCatalog({}));
  page.see(true);
  page.form!.set({ funds: { accountMode: 0, projectids: [1001], custids: [] }, date: '20260102' });
  await page.form!.submit();
  // The submitted form stays as it was, but the question works out its accounts from host.assets()
  // each time it runs. The reload therefore finds none, and the count stays at the one question of
  // the first run.
  counter.host.assets = () => [];
  page.reload();
  await new Promise((resolve) => setTimeout(resolve));
  expect([counter.asked.length, page.note]).toEqual([1, expect.stringContaining('请选择需查询的资金账户')]);
});

test('products say how they do today, and nothing of days before', async () => {
  // The product has a projectid of its own, 7, which must not replace the 1001 of the holding when
  // the two are joined.
  const product = { secucode: '600000', dateraise: 0.5, projectid: 7 };
  const row = { ...stock, dayreturn: '' };
  // The second code contains quotes and brackets. Codes are joined into the text of a condition,
  // so the test wants only 600000 in that list.
  const today = firm([row, { ...row, stkcode: "1') or ('1" }], product);
  expect((await shown(fundHoldings, { intraday: true }, today)).rows[0]).toMatchObject({
    [F.FN_DAYRISE]: '0.50%',
    projectid: 1001,
  });
  // Entry 0 is the question about holdings; the one about products follows it.
  expect(today.asked[1]!['field_list']).toMatchObject({ rows: [{}, {}, ['secucode', 'constant', 'in', "('600000')"]] });
  const earlier = firm([row], product);
  await shown(fundHoldings, {}, earlier);
  expect(earlier.asked).toHaveLength(1);
});

test('a fund that is held in two parts stands there with both', async () => {
  const { rows } = await shown(fundHoldings, {}, firm([stock, { ...stock, holdqty: '50' }]));
  // The two rows differ in quantity alone. A set drops equal values, so a size of 2 means that
  // each row has a kid of its own.
  expect(new Set(rows.map(({ kid }) => kid)).size).toBe(2);
});

test('a security that was chosen is asked for at its own market alone: funds and bonds elsewhere have its code', async () => {
  // Both lists ask the same firm, so `asked` must end with exactly one question from each.
  const counter = firm([stock]);
  for (const describe of [stockTotal, fundHoldings]) {
    await shown(describe, { input_stock: { market: '0', stkcode: '000011' } }, counter);
  }
  const conditions = expect.objectContaining({ markets: '0', stkcode: '000011' });
  expect(counter.asked).toMatchObject([{ conditions }, { conditions }]);
});

test('credit accounts alone are asked for what was sold short', async () => {
  const short = { projectid: 1003, market: '1', stkcode: '600000', cash_type: '1', risedownratio: -1.5, holdqty: 100 };
  const counter = firm([], { errorCode: '0', data: { data: [short], includeAtpacc: '1' } });
  const { rows } = await shown(stockShorts, { intraday: true }, counter);
  // Of the chosen 1001 and 1003 only the credit account is left. The day is the business date,
  // neither the clock's nor the 20260102 in the form, and without a chosen security both filters
  // are empty texts.
  expect(counter.asked).toEqual([{ accounts: '1003', markets: '', stkcode: '', qry_date: '20260105' }]);
  expect(rows).toMatchObject([{ kid: '1003-600000-1-1', risedownratio: '-1.50%', [F.FN_CASH_TYPE_S]: '普通头寸' }]);
  expect(counter.hints).toEqual(['ATP账户需开通实时同步功能才生成对应的空头持仓信息']);

  const others = { funds: { accountMode: 0, projectids: [1001], custids: [] } };
  expect((await shown(stockShorts, others, counter)).note).toMatch(
    '仅信用账户存在现货空头仓信息，请选择信用账户进行持仓查询',
  );
  // Still the one question from before: without a credit account the list stops before it asks.
  expect(counter.asked).toHaveLength(1);
  // This refusal arrives as an ordinary answer with an errorCode, not as a thrown error, and its
  // errorMsg still has to reach the note.
  const refused = firm([], { errorCode: '7', errorMsg: '无权限' });
  expect((await shown(stockShorts, {}, refused)).note).toMatch('无权限');
});
