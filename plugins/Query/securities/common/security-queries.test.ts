/*
 * Checks how questions about securities are worded, paged and refused, using small host objects
 * with fixed answers. The first tables cover listParams and the failure text of queryList; paging
 * of LOFs and refused suspensions follow. The last part runs infoQueryRules through a validator,
 * each case changing a few fields of one valid set of values.
 */
import { TIMED_OUT, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { createValidator, infoQueryRules, pickRules } from '../../common/query-checks';
import type { QueryValues } from '../../common/query-form';
import { type InfoConditions, listParams, queryAllFieldFund, queryList, querySuspensions } from './security-queries';

const days = { begin_date: '20260101', end_date: '20260131' };
const chosen = { projectids: ['1', '2'], allAssetsLen: 3 };

// The cases reach each return of listParams. Days alone leave the account fields out, 2 of 3
// accounts are named, 3 of 3 become an empty string, and fund_market without any state gives no
// params at all.
test.each<[string, InfoConditions, TradeRow]>([
  ['days alone', { ...days, stkcode: '600000' }, { begindate: 20260101, enddate: 20260131, stkcode: '600000' }],
  [
    'what some accounts hold',
    { ...days, ...chosen, isRelatedPosition: true },
    { begindate: 20260101, enddate: 20260131, projectids: '1,2', unionacct: '1' },
  ],
  [
    'every account, which goes without names',
    { projectids: ['1', '2', '3'], allAssetsLen: 3, isRelatedPosition: true },
    { projectids: '', unionacct: '1' },
  ],
  [
    'LOFs by their state',
    { fund_market: ['0', '1'], fund_status: ['2'], stkcode: '160105' },
    { stkcode: '160105', ofcodestatus: '2', market: '0,1' },
  ],
  [
    'ETFs by what their issuers take',
    { fund_market: ['1'], fund_tradestate: ['0', '1'], stkcode: '' },
    { ofcode: '', tradestate: '0,1', market: '1', trdid: '0' },
  ],
  ['funds of no kind', { fund_market: ['1'], stkcode: '510010' }, {}],
])('asks about %s', (_, conditions, params) => {
  expect(listParams(conditions)).toEqual(params);
});

// After a timeout the call is told alone and 没有权限 is dropped; with another code that message leads
// and the call follows in brackets. Without a reference the comma goes, too.
test.each([
  [TIMED_OUT, '7', '接口95040请求超时, 7'],
  [-1, '8', '没有权限（接口95040请求错误, 8）'],
  [-1, undefined, '没有权限（接口95040请求错误）'],
])('a failure with code %i names the call', async (errcode, reference, told) => {
  const askTables = async () => {
    throw new Error('没有权限', { cause: { errcode, reference } });
  };
  await expect(queryList({ askTables }, 95040, {})).rejects.toThrow(told);
});

test('pages of LOFs end where their record says, also behind a full one, or with one that isn’t full', async () => {
  const rows = Array.from({ length: 300 }, (_, at) => ({ at }));
  const asked: TradeRow[] = [];
  // No record tells a total here, so a full page of 300 rows has to lead on to page 2.
  const untold = { askTables: async () => [rows] };
  expect(await queryAllFieldFund(untold, {})(undefined)).toEqual({ rows, next: 2 });
  const host = {
    async askTables(_: number, params: TradeRow) {
      asked.push(params);
      return [rows, [{ total: 600, page_size: 300 }]];
    },
  };
  const ask = queryAllFieldFund(host, { market: '0' });
  // With 600 rows in pages of 300, page 1 reaches 300 and goes on; page 2 reaches 600 and ends,
  // although it is full.
  expect([(await ask(undefined)).next, (await ask(2)).next]).toEqual([2, undefined]);
  // The first page is asked for as undefined and must go out as 1, with the given params kept.
  expect(asked).toMatchObject([{ market: '0', current_page: 1 }, { current_page: 2 }]);
});

test('suspensions that the firm refuses to tell are no empty list', async () => {
  // The host has askSystem alone, as querySuspensions calls nothing else of it; the cast lets that
  // pass the type check.
  const asking = (answer: TradeRow) =>
    querySuspensions({ askSystem: async () => answer } as never, { stkcode: '', allAssetsLen: 1 });
  // Rows come through with errorCode '0'; a refusal throws its own message, and an empty answer
  // throws as well.
  expect(await asking({ errorCode: '0', data: [{ stkcode: '600077' }] })).toEqual([{ stkcode: '600077' }]);
  await expect(asking({ errorCode: '7', errorMsg: '系统忙' })).rejects.toThrow('系统忙');
  await expect(asking({})).rejects.toThrow();
});

/**
 * A valid base for the cases below: its days end before the host's today, 20260105, and related is
 * off, so the empty choice of accounts is no fault.
 */
const values: QueryValues = {
  ...{ funds: { accountMode: 0, projectids: [], custids: [] }, date: '', intraday: false, input_stock: '' },
  ...{ dates: { begin: '20260101', end: '20260104' }, market: ['0'], kinds: ['1'], related: false },
};
const host = { assets: () => [], mostAccounts: () => 1, isTradeDay: () => true, businessDate: () => '20260105' };

// Each case names all the messages expected, not just one of them. With neither market nor state
// chosen, only the market is told.
test.each<[string, Partial<QueryValues>, Partial<Record<keyof QueryValues, string>>]>([
  ['nothing is wrong, and accounts don’t matter', {}, {}],
  ['they do', { related: true }, { funds: '请选择需查询的资金账户' }],
  ['a day isn’t one', { dates: { begin: '20260230', end: '' } }, { dates: '请输入对应的开始查询日期' }],
  ['the last day is today', { dates: { begin: '20260101', end: '20260105' } }, { dates: '请输入小于当天的查询日期' }],
  ['no market is chosen', { market: [], kinds: [] }, { market: '请选择所需查询的市场范围' }],
  ['no state is chosen', { kinds: [] }, { kinds: '请选择需查询的申赎状态' }],
])('when %s, that is what the user is told', (_, changed, told) => {
  const rules = infoQueryRules({ isDated: true, isOfAccounts: true, state: '申赎状态' });
  expect(createValidator(pickRules(rules), host).getResult({ ...values, ...changed })).toEqual(told);
});

// The second argument lets the range start today and reach past it; without it, a last day of
// 20260105 is refused in the table above.
test('who has to pay may ask about days to come', () => {
  const ahead = { ...values, dates: { begin: '20260105', end: '20260205' } };
  const validator = createValidator(pickRules(infoQueryRules({ isDated: true }, true)), host);
  expect(validator.getResult(ahead)).toEqual({});
});
