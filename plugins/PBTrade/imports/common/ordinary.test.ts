/*
 * Runs the sheet import from the text of its lines to the requests that go out, against test rules
 * whose cache and answers are set here. The desk stands in for the page: it knows one account and
 * no algorithm, and its order skips the question, taking rows through asked, requestOf and
 * sendImported. Later tests swap in rules of their own where a Hong Kong security is needed.
 */
import { IMPORT_STATE, ImportRows, ManualClock, OriParamValue, PBDicts, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { fileOrder } from '../../confirm-popups/common/other-orders';
import { keep } from '../../confirm-popups/common/send-order';
import { TestAccount, testRules } from '../../rules/common/rules.testing';
import { asked, type OrdinaryDesk, ordinaryColumns, ordinaryImport, requestOf } from './ordinary';
import { sendImported } from './send-imported';

const account = new TestAccount({ projectid: 1, exfundacct: '66' });
const { rules, cache, sent } = testRules({
  accounts: [account],
  securities: [securityOf()],
  cache: { quote: () => ({ lastprice: 10, saleprice1: 10.2 }) },
  // A success for one instruction, since rows without a basket number go out one a request.
  answer: ({ instrstk }) => ({ errcode: 0, results: [[{ instrsno: 1, errmsg: '' }]], instrstk }),
});
const desk: OrdinaryDesk = {
  ...{ cache, rules: rules.instrImport, algorithm: () => undefined, isTrader: () => true },
  // Only 66 is known, so a row for 67 has to fail on its account.
  account: (number) => (number === '66' ? account : undefined),
  loadQuotes: async () => {},
  order: (rows, heard) =>
    sendImported(
      { clock: new ManualClock(0), heard, send: (request) => rules.instrImport.instrOrderMulti(request) },
      rows.map((row) => asked(desk, row)),
      (row) => requestOf(rules.instrImport, row, {}),
    ),
};

test('of 5,000 instructions 37 are wrong and say why, the others go, and a second press sends nothing twice', async () => {
  const headers = ordinaryColumns.filter(({ isBuilt }) => !isBuilt).map(({ label }) => label);
  const wrong: readonly (readonly [header: string, text: string, fault: string])[] = [
    ['资金账号', '67', '资金账号 67 不存在，或您不能用它导入指令'],
    ['证券代码', '699999', '证券代码不存在'],
    ['指令数量', '0', '指令数量必须大于0'],
    ['指令数量', '333.33', '指令数量“333.33”不是整数'],
    ['价格类型', '对方九档', '无法识别价格类型“对方九档”'],
  ];
  // In the order of the columns that are not built, up to the price type. The columns after it
  // stay blank, but for the quantity.
  const line = ['66', '沪市', '600000', '买入', '跟盘价', '对方一档'];
  // Rows 7, 137, 267 and so on up to 4687 are wrong, which makes 37. They take the five faults in
  // turn: row 7 has the first, row 137 the second.
  const faultOf = (at: number) =>
    at % 130 === 7 && at < 37 * 130 ? wrong[Math.floor(at / 130) % wrong.length] : undefined;
  const lines = Array.from({ length: 5000 }, (_, at) => {
    const texts = Object.fromEntries(headers.map((header, place) => [header, line[place] ?? '']));
    const fault = faultOf(at);
    // Each row has a quantity of its own, by which a request that went out twice would show. The
    // fault comes last, as it may replace that very quantity.
    return { ...texts, 指令数量: String(at + 1), ...(fault && { [fault[0]]: fault[1] }) };
  });
  const rows = new ImportRows(ordinaryImport(desk));
  rows.read([{ name: '', headers, rows: lines }]);
  // What the reading has started gets its turns before anything is sent.
  await Promise.resolve();
  await new Promise((resolve) => setTimeout(resolve));
  // Two presses at the same moment, and one after both are through.
  await Promise.all([rows.send([]), rows.send([])]);
  await rows.send([]);
  const told = rows.rows.map((row) => [row[IMPORT_STATE], row['importResult']]);
  const expected = lines.map((_, at) => (faultOf(at) ? ['faulty', faultOf(at)![2]] : ['done', '']));
  expect(told).toEqual(expected);
  const quantities = sent.map(({ instrstk }) => {
    // Instructions travel as a table, with the names of its columns apart from its rows, so a
    // value is found by the place of its name.
    const { keys, rows: [one] = [] } = instrstk as { keys: string[]; rows: unknown[][] };
    return (one as unknown[])[keys.indexOf('instrqty')];
  });
  // 5,000 less the 37 wrong ones. The set is as large only if no quantity was sent twice.
  expect(quantities.length).toBe(4963);
  expect(new Set(quantities).size).toBe(4963);
});

test('a level that Hong Kong does not have is shown as the one that goes out', () => {
  const hongKong = securityOf({ market: '8', stkcode: '00700' });
  const own = testRules({ accounts: [account], securities: [hongKong] });
  const row: TradeRow = { marketname: '沪港通', code: '700', business: '买入', mode: '跟盘价', type: '对方三档' };
  const { build } = ordinaryImport({ ...desk, cache: own.cache, rules: own.rules.instrImport });
  // The third level becomes the first of the same side, in the code that is sent as in the text
  // that is shown.
  expect(build!({ ...row, exfundacct: '66', qty: '100' })).toMatchObject({ price_type: 'A', typetext: '对方一档' });
});

test('a row that goes without the chase says so while it is asked about, and not once it was held back', () => {
  const own = testRules({ accounts: [account], securities: [securityOf({ market: '8', stkcode: '00700' })] });
  const algorithm = () => ({ selectType: 'AutoOrder', selectStore: { type: 'AutoOrder' } });
  const order = {
    projectid: 1,
    market: '8',
    stkcode: '00700',
    bsflag: '0B',
    price_mode: '2',
    price: '300',
    qty: '100',
  };
  const row = asked({ rules: own.rules.instrImport, algorithm }, order);
  // The note of asked is shown as the remark while the user decides. In an outcome it would hide
  // the reason for holding the row back.
  expect(fileOrder.dataForRow(row, 0, own.cache)[PBDicts.FN_REMARK]).toContain('按普通指令下达');
  expect(keep([row], '已取消')).toMatchObject([{ reason: '已取消' }]);
});

test('what was signed and said about a security goes with its order', () => {
  const row = {
    ...asked(desk, { projectid: 1, market: '1', stkcode: '600000', bsflag: '0B', qty: '100', price: '10' }),
  };
  // These are put on the row after asked has made its source, so requestOf has to take them from
  // the row itself.
  Object.assign(row, { serialNum: 'S1', pellmarStatus: '2', monitorStockSignStr: 'M1' });
  const told = OriParamValue.getVal(requestOf(rules.instrImport, row, {}).datas![0]!['ori_paramvalue'], 'TradePanel');
  expect(told).toMatchObject({ pellmar: { status: '2', serialNum: 'S1' }, zdzqSignId: 'M1' });
});
