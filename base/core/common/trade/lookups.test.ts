/*
 * Checks the small lookup and calculation helpers of trading: dictionaries, kinds of security,
 * exchange ids, bonds, substitutes, order splitting, trace texts and form validation. What a
 * helper needs from outside comes in as a plain object or a closure, so that no server has to
 * answer. `rows` is shared by the file but read by the dictionary test alone, and no test depends
 * on what another left behind.
 */
import { expect, test } from 'vitest';
import { type DictRow, ServerDicts } from './dicts';
import { getNeedSubStocks, isNotNeedReplaceAmt } from './etf';
import { getFixedIncomeBsflag, getInterest, getMultiPledgedBondData, getSettleTypeList } from './fixed-income';
import { SplitOrderStore } from './order-split';
import { transExchange, transMarket } from './quote-constants';
import { getFundStkTypeStr, getStockDirection } from './security-kinds';
import { createHedgeLogScheme, createOBLogSno } from './trace-texts';
import { summarizeValidation } from './validation';

/**
 * Numbers and texts are mixed as `dictitem`, and code 2 stands before code 1, so that the tests
 * below also cover matching across types and the order of options.
 */
const rows: DictRow[] = [
  { dictitem: 50078, subitem: '2', subitemname: '深市' },
  { dictitem: '50078', subitem: '1', subitemname: '沪市' },
  { dictitem: '50079', subitem: '1', subitemname: '别的' },
];

test('reads dictionaries by name, by item and as rows', () => {
  // The closure reads this at each call. Left undefined, it makes the built-in rows answer; set
  // later, it makes the same `dicts` answer from loaded ones.
  let loaded: DictRow[] | undefined;
  const dicts = new ServerDicts({
    itemOf: (name) => ({ markets: '50078' })[name],
    loaded: () => loaded,
    builtIn: () => [{ dictitem: '50078', subitem: '1', subitemname: '上海' }],
  });
  // Code 2 is not among the built-in rows and comes back as the code itself.
  expect([dicts.getDictSubItemName('markets', 1), dicts.getDictSubItemName('markets', 2)]).toEqual(['上海', '2']);
  loaded = rows;
  expect([dicts.getDictSubItemName('markets', 1), dicts.getDictSubItemName('50078', 3)]).toEqual(['沪市', '']);
  expect(dicts.getDictSubItemName(rows.slice(2), 1)).toBe('别的');
  expect(dicts.joinDictSubItemNames('markets', '1,2')).toBe('沪市,深市');
  expect(dicts.toDictOptions('markets').map(({ label }) => label)).toEqual(['1 - 沪市', '2 - 深市']);
  const all = { value: '', label: '沪市' };
  // The extra option comes first, and code 1, whose name it carries, is gone from the list.
  expect(dicts.toDictOptions('markets', all, true).map(({ value }) => value)).toEqual(['', '2']);
});

test.each([
  ['0', '1', 'A股'],
  ['0', '8', '港股'],
  ['E', '1', '基金'],
  ['', 'I', '期货'],
  ['k', '0', '债券'],
  ['c', '1', '期权'],
  ['?', '1', '其他'],
])('type %j in market %s is %s', (stktype, market, kind) => {
  expect(getFundStkTypeStr(stktype, market)).toBe(kind);
});

test('counts what is owed against the rest', () => {
  // The last two differ in `stktype` alone: the same direction counts as -1 for type c and as 1
  // for type 0.
  const signs = [
    { market: 'F', direction: 'S' },
    { market: 'F', direction: 'B' },
    { market: '1', stktype: 'c', direction: '1' },
    { market: '1', stktype: '0', direction: '1' },
  ].map(getStockDirection);
  expect(signs).toEqual([-1, 1, -1, 1]);
});

test('knows exchanges by both names', () => {
  // An unknown name gives 101, unless the caller hands in a fallback, here 5.
  expect([transMarket('sz'), transMarket('NT'), transMarket('?'), transMarket('?', 5)]).toEqual([105, 111, 101, 5]);
  expect([909, 908, 902, 7].map((id) => transExchange(id))).toEqual(['sz', 'ggt', 'szgt', 'sh']);
});

test('settles bonds', () => {
  // Joins dictionary and code, so that a label shows which dictionaries it was built from.
  const text = (dict: string, code: string) => `${dict}${code}`;
  const types = (settletype: string) => getSettleTypeList({ bond: () => ({ settletype }) }, '0', '111', text);
  expect(types('207').map(({ value }) => value)).toEqual(['104', '103']);
  expect(types('103')).toEqual([{ value: '103', label: 'settle_type103 (settle_period103)' }]);
  // 1,000,000 × 2.5% × 7 / 365 = 479.452, rounded to cents.
  expect(getInterest(1_000_000, 7, 2.5)).toBe(479.45);
  expect(['FI9', 'FI1', 'FI3', 'FI6'].map((kind) => getFixedIncomeBsflag('Buy', kind))).toEqual([
    'BM',
    'BA',
    'BD',
    'BE',
  ]);
  const list = [{ stkid: '019547SS', exchrate: 0.9, impawnqty: 10, impawnamt: 900_000 }];
  // The price is a fraction here, not per cent: 900,000 × 0.025 × 7 / 365 = 431.51, which is added
  // to the amount for settling.
  const pledged = { stkcode: '019547', market: '1', takeUpDay: 7, price: 0.025 };
  const bond = getMultiPledgedBondData({ stock: () => undefined }, list, pledged);
  expect(bond).toMatchObject({ ratio: 0.9, interest: 431.51, settleAmt: 900_431.51 });
});

test('replaces by money only what may be replaced, and no futures', () => {
  const stocks = ['1', 'I', '0'].map((market) => ({ market, replaceflag: market === '0' ? '2' : 1 }));
  expect(getNeedSubStocks(stocks)).toEqual([{ market: '1', replaceflag: 1 }]);
  expect(getNeedSubStocks(stocks, '2')).toEqual([]);
  expect([isNotNeedReplaceAmt('0', 7, 'N'), isNotNeedReplaceAmt('1', 7, 'N')]).toEqual([true, false]);
});

test('splits orders as the user set it, else by default', async () => {
  const set = { isopen: '1', fixqty: '5000.0000' };
  const store = new SplitOrderStore(async () =>
    Object.entries(set).map(([paramname, paramvalue]) => ({ subfuncname: 'Fund', sno: 9, paramname, paramvalue })),
  );
  expect(store.isOpen('Fund')).toBe(false);
  const { form, errorMap } = await store.initFormData();
  // `isopen` and `fixqty` come from the stored parameters, the latter without its zeros;
  // `splitmode` and `maxqty` were not stored and are defaults.
  const fund = { sno: 9, isopen: true, splitmode: '1', fixqty: '5000', maxqty: '1000000' };
  expect(form.find(({ title }) => title === '基金')).toMatchObject(fund);
  expect([store.isOpen('Fund'), store.isOpen('Bond'), store.isOpen('?')]).toEqual([true, false, false]);
  expect(Object.keys(errorMap)).toHaveLength(7);
});

test('names traces', () => {
  const at = new Date(2024, 0, 5, 9, 30, 5, 7);
  expect(createOBLogSno(at, { suffix: 'x' })).toMatch(/^20240105093005007_1_\d+_x$/);
  expect(createOBLogSno(at)).toMatch(/^20240105093005007_2_\d+$/);
  const monitor = { stock: { H5: 12, H4: '红利' }, futures: { H12: 15, H11: '期指' } };
  expect(createHedgeLogScheme({ monitor })).toBe('{12-红利}、{15-期指}期现对冲组合');
  expect(createHedgeLogScheme({ monitor: { ...monitor, futures: { H12: 12 } } })).toBe('{12-红利}期现对冲组合');
  expect(createHedgeLogScheme(undefined)).toBeUndefined();
});

test('tells the first error of a form, and a warning only where there is none', () => {
  const warning = { isError: true, errorMsg: () => '数量不足', errorField: 'num', shouldDoOrder: true };
  // Fails the test if it is ever asked, which proves that the search ends at the first error
  // before it.
  const never = { isError: () => expect.unreachable() };
  const validators = [{ isValid: true }, warning, { isValid: false, errorMsg: '价格' }, never];
  const error = { errorMsg: '价格', errorField: '', hasError: true, shouldDoOrder: false };
  expect(summarizeValidation(validators)).toEqual(error);
  const [, , ...others] = validators;
  // Leaves out the error and `never`, so that the warning is all that remains to be told.
  const filter = (validator: object) => !others.some((other) => other === validator);
  const told = { errorMsg: '数量不足', errorField: 'num', hasError: true, shouldDoOrder: true };
  expect(summarizeValidation(validators, { filter })).toEqual(told);
  expect(summarizeValidation([])).toEqual({ errorMsg: '', errorField: '', hasError: false, shouldDoOrder: true });
});
