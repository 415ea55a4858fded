/*
 * Checks which ETFs can be given fees, how an imported file is judged, how one organisation's fees
 * are loaded, edited and sent, and when the warning about overwriting is wanted. Raw rows from
 * `fund` pass through `validFunds` into the shared `valid` map, which `checkFile` and the stores
 * look up by market and code. The firm is played by small `ask` functions that tell a save from a
 * query by `isQuery`, which counts as true when left out.
 */
import { ManualClock, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import type { OpAnswer } from '../../common/risk-base-store';
import { checkFile, EtfFeeStore, validFunds } from './etf-fees';
import { OverwriteWarning } from './overwrite-warning';

/**
 * `more` is spread last, so a case overrides just the field it is about.
 */
const fund = (ofcode: string, more: TradeRow = {}): TradeRow => ({
  ...{ market: '1', ofcode, etfcode0: ofcode, ofname: `基金${ofcode}`, etftype: '1', chaneltype: '0', ...more },
});

test.each([
  ['of shares of one market', {}, true],
  ['across the border, of shares in Hong Kong', { etftype: '2', ext_etftype: '1' }, true],
  ['across the border, of others', { etftype: '2', ext_etftype: '2' }, false],
  ['that can be had in another way alone', { chaneltype: '7' }, false],
  ['of another market', { market: '9' }, false],
])('an ETF %s', (_, more, isValid) => {
  expect(validFunds([fund('510001', more)], () => '0').size).toBe(isValid ? 1 : 0);
});
test('an ETF that is not traded under its own code can not be named', () => {
  expect(validFunds([fund('510001')], () => '2').size).toBe(0);
});

const codes = ['510001', '510002', '510003', '510004', '510005', '510006'];
const valid = validFunds(
  codes.map((code) => fund(code)),
  () => '0',
);
const line = (stkcode: string, min = '5', rate = '0.03') => ({ market: '1', stkcode, min, rate });

// The blank case drops its first row with `slice(1)`, because that row has market '1' and would
// count as filled. Six codes twice are twelve rows: five codes are listed, but the count says 6.
// The rate 0.00001 has five decimals where four are allowed, so one row of two is kept.
test.each([
  ['nothing but blanks', [line(' ', '', ''), { market: '', stkcode: ' ' }].slice(1), '导入文件为空文件', undefined],
  [
    'six ETFs twice',
    [...codes, ...codes].map((code) => line(code)),
    '510001,510002,510003,510004,510005 等 6 个ETF数据重复, 请确认',
    undefined,
  ],
  ['no ETF that is known', [line('600001')], '全部导入失败', undefined],
  ['a rate of five decimals', [line('510001'), line('510002', '5', '0.00001')], '导入成功 1 条, 导入失败 1 条', 1],
  ['all well', [line('510001'), line('510002')], '全部导入成功', 2],
])('a file with %s', (_, rows, text, count) => {
  const { popupContent, canImportData } = checkFile(rows, valid);
  expect([popupContent, canImportData?.length]).toEqual([text, count]);
});

const fees = [{ feeid: '1', feename: '交易费', version: 3 }];
const answerOf = (results: TradeRow[][]): OpAnswer => ({ errcode: 0, errmsg: '', results, isUnknown: false });

test('fees of one organisation are never saved for another, and a search changes nothing', async () => {
  const sent: TradeRow[] = [];
  const waiting = new Map<unknown, (answer: OpAnswer) => void>();
  const store = new EtfFeeStore({
    clock: new ManualClock(0),
    funds: async () => valid,
    ask(_funcid, params, isQuery = true) {
      // Queries stay open until the test answers them, so it can choose the order. `updateOrg`
      // asks before its first await, so the resolver is already in the map when it returns.
      if (isQuery) return new Promise((resolve) => waiting.set(params['orgid'], resolve));
      sent.push(params);
      // A refusal makes `save` return before it loads the organisation again, a query that nothing
      // here would answer.
      return Promise.resolve({ ...answerOf([]), errcode: -1, errmsg: '后台忙' });
    },
  });
  const first = store.updateOrg('1001');
  const second = store.updateOrg('1002');
  // the exchange's own rate has more decimals than are typed here
  const known = [line('510002'), line('510004', '5', '0.00341')];
  // The later request is answered first. When 1001 answers, its turn is 1 and the store's is 2, so
  // its rows are dropped.
  waiting.get('1002')!(answerOf([fees, known.map((row) => ({ feeid: '1', ...row }))]));
  waiting.get('1001')!(answerOf([fees, [{ feeid: '1', ...line('510001') }]]));
  await Promise.all([first, second]);
  expect(store.rows.map(({ stkcode }) => stkcode)).toEqual(['510002', '510004']);

  store.search('510002');
  store.remove('1:510002');
  expect(store.add('1', '510003')).toBe(true);
  expect(store.add('1', '510003')).toBe(false);
  store.search('');
  expect(store.shown.map(({ stkcode }) => stkcode)).toEqual(['510003', '510004']);
  // The new row has empty fees, so `save` stops before asking the firm; that is why `sent` has one
  // entry at the end.
  expect(await store.save()).toBe('请填写510003的最低费用和费率');
  store.change('1:510003', { min: '0', rate: '0.1' });
  expect(await store.save()).toBe('后台忙');
  const etf_list = [
    { market: '1', stkcode: '510003', min: 0, rate: 0.1 },
    { market: '1', stkcode: '510004', min: 5, rate: 0.00341 },
  ];
  // 0.00341 has too many decimals to be typed, but passes because that row is still the very
  // object in `stored`. `version` comes from the chosen fee.
  expect(sent).toEqual([{ orgid: '1002', feeid: '1', version: 3, etf_list }]);
  // what was refused is still there
  expect(store.rows).toMatchObject([{ stkcode: '510003', rate: '0.1' }, { stkcode: '510004' }]);
});

test('a fee that the firm has left out is not saved as 0, though nobody has touched it', async () => {
  const ask = async () => answerOf([fees, [{ feeid: '1', ...line('510001'), rate: null }]]);
  const store = new EtfFeeStore({ clock: new ManualClock(0), funds: async () => valid, ask });
  await store.updateOrg('1001');
  expect(await store.save()).toBe('请填写510001的最低费用和费率');
});

test.each([
  ['knows nothing of him', [], [true, false], 1],
  ['knows that he was told', [{ paramname: 'etf_arbitrage_popup_once', paramvalue: 'true' }], [false, false], 0],
  ['can not be asked', undefined, [true, true], 0],
])('a user is told that a file replaces all fees when the firm %s', async (_, known, told, saves) => {
  let saved = 0;
  const warning = new OverwriteWarning(
    {
      async ask(_funcid, _params, isQuery = true) {
        if (!isQuery) saved++;
        return known ? answerOf([known]) : { ...answerOf([]), errcode: -1, errmsg: '后台忙' };
      },
    },
    () => 80012,
  );
  // The firm's answer to a query stays the same after a save, so the second false in the first
  // case must come from the warning's own memory.
  expect([await warning.isWanted(), await warning.isWanted()]).toEqual(told);
  expect(saved).toBe(saves);
});
