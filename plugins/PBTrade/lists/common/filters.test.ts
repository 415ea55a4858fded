/*
 * Runs the filters through a real SearchFilterCatalog on top of a small fake host with three
 * accounts and a clock that stands at 31 January 2026. The table cases each make a choice, filter
 * a few named rows and compare the names that are left. The last test follows one catalog through
 * hiding, choosing and keeping, then builds a second one on the same kept data to see what comes
 * back.
 */
import { PBDicts as F, storeNameOf, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { type FilterHost, SearchFilterCatalog, type SearchFilterKey, type TradeAccount } from './filters';

/**
 * The customer follows from the parity of the id: accounts 1 and 3 belong to c1, account 2 to c0.
 * The case about customers rests on this.
 */
const account = (projectid: number, busiflag = '0'): TradeAccount => ({
  ...{ projectid, fundid: 5, projectname: `单元${projectid}`, fundname: '云舟', exfundacct: '66', busiflag },
  ...{ custid: `c${projectid % 2}`, isCreditAsset: () => busiflag === '3', isUF20Asset: () => false },
});
/**
 * The third account has another busiflag, which is why the stock account options further down list
 * just the first two.
 */
const accounts = [account(1), account(2), account(3, '1')];
const states = ['2', '6', '8', '9', '9999'].map((value) => ({ value, label: value }));
const host: FilterHost = {
  ...{ uid: () => 12, now: () => new Date(2026, 0, 31), adviceNumber: () => 7 },
  ...{ accounts: () => accounts, ownAccounts: () => [], accountsWith: () => accounts, sysParam: () => undefined },
  // Any dictionary but order_status is empty, so filters that take their options from others offer
  // nothing here.
  dict: (name) => (name === 'order_status' ? states : []),
};

function storeOf(kept: Record<string, unknown>) {
  return {
    // Values are cloned on the way out and on the way in, so a catalog that changes its own
    // objects later can't change what was kept.
    get: (key: string) => structuredClone(kept[key]),
    set: (key: string, value: unknown) => {
      kept[key] = structuredClone(value);
    },
    save: () => {},
  };
}

/** Which of the rows a chosen filter lets through, by their `kid`. */
function passing(key: SearchFilterKey, choice: TradeRow, rows: Record<string, TradeRow>): string {
  // Each case gets a catalog of its own without a store, so no choice leaks from one case into the
  // next.
  const catalog = new SearchFilterCatalog(host, {});
  catalog.choose(choice);
  const { filter } = catalog.getPageSearch([key]);
  return Object.keys(rows)
    .filter((name) => filter(rows[name]!))
    .join(' ');
}

/**
 * The name of a row is its value as text, so 2 and '2' in one call would overwrite each other.
 * Object.keys gives whole-number names first, in ascending order, and the expected strings follow
 * that order.
 */
const rowsOf = (field: string, ...values: unknown[]) =>
  Object.fromEntries(values.map((value) => [String(value), { [field]: value }]));
/**
 * An undefined status stands for parameters that can't be read: the row holds the text 'no', is
 * named 'undefined', and must not pass as state 0.
 */
const hedges = (...states: unknown[]) =>
  Object.fromEntries(
    states.map((status) => [
      String(status),
      { [F.FN_HEDGEPARAMS]: status === undefined ? 'no' : `{"status":${status}}` },
    ]),
  );

// Each entry holds a title, the filter's key, the choice, the rows and the names expected to pass.
// The dates count from 31 January: with place 2, 3 February is three days off and passes, while
// the 4th is out and so is today. With place 5 the month ends on 28 February, so 1 March is out.
// The number ' 20 8 ' is searched as 208, which is found in 12084 but not in 2184.
test.each<[string, SearchFilterKey, TradeRow, Record<string, TradeRow>, string]>([
  ['none chosen passes none', 'instrOrderStatus', { instrOrderIndex: [] }, rowsOf(F.FN_ORDERSTATUS, 2, '8'), ''],
  ['numbers are codes too', 'instrOrderStatus', { instrOrderIndex: ['2'] }, rowsOf(F.FN_ORDERSTATUS, 2, '8'), '2'],
  [
    'what is open',
    'instrOrderStatus',
    { instrOrderIndex: ['9999'] },
    rowsOf(F.FN_ORDERSTATUS, '2', '8', '9', 's1'),
    '2 s1',
  ],
  [
    'as many accounts as there are, some of them gone, are not all',
    'funds',
    { fundIndex: ['1', '8', '9'] },
    { own: { projectid: 1, fundid: 5 }, other: { projectid: 2, fundid: 5 } },
    'own',
  ],
  ['0 is a state of a hedge', 'hedgeStrategyStatus', { hedgeStrategyStatusIndex: 1 }, hedges(0, 1, undefined), '0'],
  [
    '0 is a state of a contract',
    'buybackContractStatus',
    { buybackContractStatusIdx: 1 },
    rowsOf(F.FN_BB_STATUS, 0, 1),
    '0',
  ],
  [
    '0 is all files',
    'foProgressStatus',
    { foProgressStatusIndex: 0 },
    rowsOf(F.FN_EX_FO_FILE_PROGRESSSTATUS, 1, 2),
    '1 2',
  ],
  [
    '0 is all tasks',
    'conditionOrderStatus',
    { conditionOrderStatusIndex: 0 },
    rowsOf(F.FN_CO_STRATEGY_STATUS, 1, 'd'),
    '1 d',
  ],
  [
    'one task state',
    'conditionOrderStatus',
    { conditionOrderStatusIndex: 'd' },
    rowsOf(F.FN_CO_STRATEGY_STATUS, 1, 'd'),
    'd',
  ],
  ['blanks don’t count', 'instrNo', { instrNo: ' 20 8 ' }, rowsOf(F.FN_INSTRSNO, 12084, 2184), '12084'],
  [
    'one name, many codes',
    'instrMatchType',
    { instrMatchTypeIndex: ['BPB'] },
    rowsOf(F.FN_REPUR_EX_ENTRUST_PROP_INSTR, 'BPH', 'BPA'),
    'BPH',
  ],
  [
    'due within three days',
    'contractDetailDate',
    { contractDetailDateIndex: 2 },
    rowsOf('valid_date', '20260131', '20260203', '20260204'),
    '20260203',
  ],
  [
    'due within a month',
    'contractDetailDate',
    { contractDetailDateIndex: 5 },
    rowsOf('valid_date', '20260130', '20260228', '20260301'),
    '20260228',
  ],
  [
    'what is ordered for an amount is out as long as the firm has an order for it',
    'instrCompleteStatus',
    { instrCompleteStatusIndex: ['0'] },
    {
      out: { [F.FN_INSTRSTKSTATUS]: '1', [F.FN_ORDER_COUNTS]: 1 },
      waits: { [F.FN_INSTRSTKSTATUS]: '1', [F.FN_ORDER_COUNTS]: 0 },
      refused: { [F.FN_INSTRSTKSTATUS]: '1', [F.FN_ORDER_COUNTS]: 1, [F.FN_EX_INSTRSTATUS]: '10' },
      done: { [F.FN_INSTRSTKSTATUS]: '1', [F.FN_ORDER_COUNTS]: 1, [F.FN_MATCHEXECUTESTATUS2]: '3' },
    },
    'out',
  ],
  ['private lending at first', 'designatedConstractType', {}, rowsOf(F.FN_CASH_TYPE, '1', '2'), '2'],
  [
    'files only for who asks for them',
    'instrSource',
    { instrSourceIdx: ['a'] },
    {
      single: { [F.FN_EX_SOURCE]: ['a'] },
      file: { [F.FN_EX_SOURCE]: ['F', 'a'] },
      import: { [F.FN_EX_SOURCE]: ['I'] },
    },
    'single',
  ],
  [
    'the customers of the accounts',
    'complexFunds',
    { complexFundIndex: { mode: 1, projectids: [], custids: ['c1'] } },
    Object.fromEntries([1, 2, 3].map((id) => [id, { [F.FN_PROJECTID]: id, [F.FN_FUNDID]: '5' }])),
    '1',
  ],
])('%s', (_what, key, choice, rows, found) => {
  // One string is compared, so a row too many fails a case just as a missing one does.
  expect(passing(key, choice, rows)).toBe(found);
});

test('hidden filters keep nothing from the list, all options are kept as "-1", and choices come back', () => {
  // Both catalogs write to and read from this object, so the second one starts as after a restart.
  const kept: Record<string, unknown> = {};
  const catalog = new SearchFilterCatalog(host, { tabIndex: 'Stock' }, storeOf(kept));
  const search = catalog.getPageSearch(['stFunds', 'instrOrderStatus', 'instrNo', 'stock']);
  expect(search.shown).toEqual(['instrOrderStatus', 'stock']);
  const { stFunds, instrOrderStatus } = catalog.filters;
  // The check on kind narrows the union type, which gives access to options and choose.
  if (stFunds.kind !== 'codes' || instrOrderStatus.kind !== 'codes') throw new Error();
  expect(stFunds.options().map(({ label }) => label)).toEqual(['66 云舟/单元1', '66 云舟/单元2']);
  catalog.choose(stFunds.choose(['1']));
  const row = { [F.FN_PROJECTID]: 2, [F.FN_FUNDID]: 5, [F.FN_ORDERSTATUS]: '6' };
  // The row is of account 2 while account 1 is chosen. The hidden filter still counts in filter,
  // but not in onFilter, which decides about the list.
  expect([search.onFilter(row), search.filter(row)]).toEqual([true, false]);
  // The search made earlier follows the new setting without being fetched again. A row with
  // children passes even though its account doesn't match.
  catalog.changeSearchConfShow({ ...catalog.searchConfShow, stFunds: true });
  expect([search.onFilter(row), search.onFilter({ ...row, children: [] })]).toEqual([false, true]);

  // All five states are chosen, so they should be kept as "-1" and not one by one.
  catalog.choose(instrOrderStatus.choose(states.map(({ value }) => value)));
  catalog.choose({ DCOpenDate: '20260105' });
  const again = new SearchFilterCatalog(host, { tabIndex: 'Stock' }, storeOf(kept));
  expect(again.search).toMatchObject({ instrOrderIndex: '-1', stFundIndex: ['1'] });
  expect(again.search['DCOpenDate']).toBeUndefined();
  // The row is dropped without showing stFunds again, so that setting was kept as well as the
  // choice.
  expect(again.getPageSearch(['stFunds', 'instrNo']).onFilter(row)).toBe(false);
  expect([storeNameOf({ tabIndex: 'Stock' }), storeNameOf({ tradeType: 'hedge' }), storeNameOf({})]).toEqual([
    ...['_Stock_NewSearch', 'hedge_NewSearch', ''],
  ]);
});
