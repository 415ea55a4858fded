/*
 * Checks what the lists of flows show, add up and name, using prepared rows instead of answers
 * from the firm. One table of cases passes a row through the value functions of a list and then
 * through its adjustment. The other tests cover how rows find their owners by counter number and
 * how sums treat rates and currencies.
 */
import { accountValues, type ListDescription, PBDicts, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { deliveries } from './deliveries';
import { withAccounts } from './flow-list';
import type { FlowHost } from './flow-pages';
import { fundFlows } from './money-flows';
import { optionFlows } from './option-flows';
import { bondInterests } from './rollovers';
import { settlements } from './settlements';

/**
 * Keys are dictionary and code with a colon between them. A code that isn't here gives an empty
 * text, on which a value falls back to the code itself.
 */
const names: Readonly<Record<string, string>> = { '920092:1': '现券交易', '203025:0': '人民币', '203023:O': '开仓' };
const host = {
  account: () => ({ fundname: '东岭1号', projectname: '普通', custid: '', exfundacct: '88' }),
  dict: (name: string, code: string) => names[`${name}:${code}`] ?? '',
  isTradeDay: () => true,
  businessDate: () => '20260930',
  splitDate: () => '20260101',
} as unknown as FlowHost;

// Each case gives a name, a list, a raw row and those shown fields that matter; other fields may
// have any value.
test.each<[string, ListDescription, TradeRow, TradeRow]>([
  [
    'no number counts as 0, and a client has groups of four digits',
    fundFlows(host),
    { occur_balance: 'NaN', post_balance: null, client_id: '123456789', money_type: '0' },
    { occur_balance: 0, post_balance: 0, custid_s: '1234 5678 9', money_type: '人民币' },
  ],
  [
    'what is booked in the evening has the time 0',
    deliveries(host, []),
    { exchange_time: 0, report_time: 93005, business_price: '1.5', business_type: '7' },
    { exchange_time: '00:00:00', report_time: '09:30:05', business_price: 1.5, business_type: '7' },
  ],
  ['options open and close', optionFlows(host), { entrust_oc: 'O' }, { entrust_oc_s: '开仓' }],
  [
    'each exchange has its own words for a settlement, and what is not told is a dash',
    settlements(host),
    { market: '1', busi_type: '1', money_type: '0', report_flag: 1, settle_mark: '' },
    { busi_type: '现券交易', money_type: '人民币', report_flag: '已申报', settle_mark: '未交收', stock_code: '-' },
  ],
  [
    'what isn’t paid yet is no 0',
    bondInterests(host),
    { matchamt: '5250', matchqty: '1500', clearamt: '' },
    { matchamt: 5250, matchqty: 1500, clearamt: '-', hitqty: 0 },
  ],
  ['Shenzhen names yuan otherwise', settlements(host), { market: '0', money_type: 'RMB' }, { money_type: '人民币' }],
])('%s', (_, list, row, shown) => {
  const fields = list.columns.map(({ title }) => title);
  // A column with a value function shows its result, another the raw field.
  const view = Object.fromEntries(
    fields.map((field) => [field, list.values[field] ? list.values[field](row) : row[field]]),
  );
  // The adjustment comes last because it judges the shown values: an empty text becomes a dash,
  // while a 0 such as that of hitqty stays.
  expect({ ...view, ...list.adjust?.(view) }).toMatchObject(shown);
});

test('a row that names no account but its number at the counter has its owner, or all that share it', async () => {
  // Number 881 has one owner and 883 has two. The account without a number must not become the
  // owner of rows that have none either.
  const accounts = [
    { projectid: 1, exfundacct: '881', fundname: '东岭1号', projectname: '普通' },
    { projectid: 2, exfundacct: '883', fundname: '东岭1号', projectname: '普通' },
    { projectid: 3, exfundacct: '883', fundname: '东岭2号', projectname: '普通' },
    { projectid: 4, exfundacct: '', fundname: '东岭3号', projectname: '未开户' },
  ];
  // In order: one owner, an unknown number, a row that already names its project, a shared number,
  // and no number.
  const told = [
    ...[{ fund_account: '881' }, { fund_account: '882' }, { fund_account: '881', projectid: 7 }],
    ...[{ fund_account: '883' }, { fund_account: '' }],
  ];
  const account = (projectid: unknown) => accounts.find((one) => one.projectid === projectid);
  const host = { accounts: () => accounts, account } as unknown as FlowHost;
  const { rows } = await withAccounts(host, async () => ({ rows: told }))(undefined);
  // The shared number gets no projectid, since choosing one of its two owners would be arbitrary.
  // Project 7 is kept although 881 belongs to project 1.
  expect(rows.map(({ projectid }) => projectid)).toEqual([1, undefined, 7, undefined, undefined]);
  // Both owners of 883 have the same project name, so it is told once, while their different fund
  // names are joined.
  const nameOf = accountValues(host)[PBDicts.FN_FUNDNAME_PROJECTNAME]!;
  expect(rows.map(nameOf)).toEqual(['东岭1号/普通', '/', '/', '东岭1号、东岭2号/普通', '/']);
});

test('a sum is in yuan: trades in Hong Kong count at their rate, and other currencies are left out and counted', () => {
  const { sums = {}, totals = [] } = deliveries(host, []);
  // The second row counts at its rate: 1000 + 1000 × 0.928 = 1928, and 1 + 10 × 0.928 = 10.28. Its
  // occur_balance is added as it stands: -1001 - 937.28 = -1938.28. The third row has another
  // currency, so it adds 0 to these sums and 1 to foreign.
  const rows = [
    { business_balance: 1000, total_fare: 1, occur_balance: -1001, exchange_rate: 1, money_type: '0' },
    { business_balance: 1000, total_fare: 10, occur_balance: -937.28, exchange_rate: '0.928', money_type: '0' },
    { business_balance: 500, total_fare: 5, occur_balance: 495, exchange_rate: 0, money_type: '2' },
  ];
  const told = totals.map(({ sum }) => [sum, rows.reduce((all, row) => all + Number(sums[sum]!(row)), 0)]);
  expect(Object.fromEntries(told)).toEqual({
    ...{ business_balance: 1928, total_fare: 10.28, occur_balance: -1938.28, foreign: 1 },
  });
});
