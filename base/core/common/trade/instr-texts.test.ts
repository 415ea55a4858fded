import { describe, expect, test } from 'vitest';
import { getAlgoStatus } from './algo-status';
import { filterInstrSource } from './instr-source';
import {
  algoStatusText,
  getBondQuoteType,
  instrNumber,
  instrSourceName,
  instrSourceText,
  priceTypeText,
  quoteTypeText,
} from './instr-texts';
import type { TradeRow } from './row';

const names: Record<string, string> = { 'QXAlgo_type/8002': 'TWAP', 'QXAlgo_type/8001': 'VWAP' };
/**
 * An unlisted code comes back as dictionary/code, which lets a test see which dictionary was
 * asked.
 */
const name = (dict: string, code: string) => names[`${dict}/${code}`] ?? `${dict}/${code}`;

describe('where an instruction comes from', () => {
  // A row can be of several kinds, listed in the order in which they are tested: a file order is F
  // and then a. New shares are kept out of the single orders but return under the same code, so a
  // appears once. An algorithm or a chase gets one kind whatever its source. The source goes in
  // front of an algorithm's name, but in front of a chase only when it was imported.
  test.each<[string, TradeRow, string[], string]>([
    ['a single order', { instrtype: '1', bsflag: '0B' }, ['a'], '单券'],
    ['a basket', { instrtype: '2', bsflag: '0B', instrsource: 'A' }, ['b'], '篮子'],
    ['a hedge', { instrtype: '2', instrsource: 'e', ishedgestategy: '1' }, ['d'], '期现单'],
    ['futures of Shanghai energy', { instrtype: '1', market: 'I', bsflag: '1U' }, ['c'], '期货'],
    ['new shares', { instrtype: '1', bsflag: '0D' }, ['a'], '单券'],
    ['a file', { instrtype: '1', instrsource: 'F', bsflag: '0B' }, ['F', 'a'], '文件单'],
    ['several securities', { instrtype: '1', instrsource: 'K', bsflag: '0B' }, ['K', 'a'], '多券交易'],
    ['an unknown system', { instrtype: '1', instrsource: '?', bsflag: '0B' }, [], ''],
    ['an agreed repo', { instrtype: '1', bsflag: '0b' }, ['a'], '协议'],
    ['a bond loan', { instrtype: '2', bsflag: 'DA', market: '0' }, ['b'], '债券借贷'],
    ['an algorithm', { instrsubtype: 'a', strategy_id: '8002' }, ['algo'], 'TWAP'],
    ['two algorithms', { instrsubtype: 'a', strategy_id: ['8001', 8002] }, ['algo'], 'VWAP,TWAP'],
    ['an algorithm from a file', { instrsubtype: 'a', instrsource: 'F', strategy_id: 8002 }, ['algo'], '文件单,TWAP'],
    ['a chase', { instrsubtype: '2', instrsource: 'F' }, ['autoOrder'], '自动追单'],
    ['an imported chase', { instrsubtype: '2', instrsource: 'I' }, ['autoOrder'], '指令导入,自动追单'],
  ])('%s', (_name, row, sources, text) => {
    expect(filterInstrSource(row)).toEqual(sources);
    // The expected sources are stored on the row, so the text is checked apart from the filter's
    // own result.
    expect(instrSourceText({ ...row, FN_EX_SOURCE: sources }, name)).toBe(text);
  });

  test('tells a file before an interface', () => {
    // The fixed order of the leading sources decides, not the order in the row: F wins although C
    // comes first.
    expect(instrSourceName({ FN_EX_SOURCE: ['a', 'C', 'F'] }, name)).toBe('文件单');
    expect(instrSourceName({ FN_EX_SOURCE: 'a,C' }, name)).toBe('中台接口单');
  });
});

// An option finds its text before the price mode is looked at, so mode 2 blanks the typed price
// but not FOK. A condition order skips the option dictionary, so flag 7A still reads 最新价.
test.each<[string, TradeRow, string]>([
  ['market price', { pricemode: '1', pricetype: 'd' }, '五档即成剩撤'],
  ['a typed price', { pricemode: '2', pricetype: 'M' }, ''],
  ['an option', { pricemode: '2', pricetype: 'k', bsflag: '7A' }, 'FOK'],
  ['a basket keeps what its panel said', { instrtype: '2', pricetype: 'M', ...panel('最新价(篮子)') }, '最新价(篮子)'],
  ['a condition order without', { instrsubtype: '9', pricemode: '3', pricetype: 'M', bsflag: '7A' }, '最新价'],
  ['its own field, when the panel said nothing', { instrtype: '2', FN_EX_PRICETYPE_S: '均价' }, '均价'],
])('price type: %s', (_name, row, expected) => {
  expect(priceTypeText(row, 'child')).toBe(expected);
});

/**
 * It has to be a hoisted function, because the table above calls it while the file loads.
 */
function panel(text: string): TradeRow {
  return { ori_param_value_instr_stk: JSON.stringify({ TradePanel: { FN_EX_PRICETYPE_S: text } }) };
}

test('a basket of several price types is mixed', () => {
  // 9999 marks a mixture only on the basket's own row; on a child it is a code without a caption.
  const row = { pricemode: '3', pricetype: '9999' };
  expect([priceTypeText(row, 'parent'), priceTypeText(row, 'child')]).toEqual(['混合', '']);
  expect(priceTypeText(row, 'common')).toBeUndefined();
});

// The market can change the reading of a flag: 0b with BPH has different words in Shanghai and
// Shenzhen, and DB is an ordinary auction trade on market 1.
test.each<[TradeRow, string, string]>([
  [{ bsflag: '0B', market: '1' }, '竞价交易', ''],
  [{ bsflag: '1I', market: '1' }, '大宗交易', '成交申报'],
  [{ bsflag: '1G', market: '0' }, '协议转让', '定价申报'],
  [{ bsflag: 'FB', market: '1', fixincome_type: 'FI9' }, '固收交易', '指定对手方'],
  [{ bsflag: 'BM', market: '0' }, '固收交易', ''],
  [{ bsflag: '0b', market: '1', entrust_prop: 'BPH' }, '上海-报价申报', ''],
  [{ bsflag: '0b', market: '0', entrust_prop: 'BPH' }, '深圳-初始交易', ''],
  [{ bsflag: 'DB', market: '0' }, '深圳-换券申报', ''],
  [{ bsflag: 'DB', market: '1' }, '竞价交易', ''],
  [{ bsflag: '6B', market: '1' }, '非交易类', ''],
  [{ bsflag: '0B', market: 'W' }, '非交易类', ''],
])('%j trades as %s', (row, text, declaration) => {
  expect(quoteTypeText(row)).toBe(text);
  expect(getBondQuoteType(row)).toBe(declaration);
});

test('marks an instruction whose rest was placed again, a basket only when all were', () => {
  const done = { instrsno: 7, paramvaluestk: '{"chased":"1"}' };
  const open = { instrsno: 8, paramvaluestk: '' };
  expect(instrNumber(done, 'common')).toEqual({ sno: 7, reissued: true });
  // The basket shows the number of its first instruction, 7, not its own 1.
  expect(instrNumber({ instrsno: 1, instrDetail: [done, open] }, 'parent')).toEqual({ sno: 7, reissued: false });
  expect(instrNumber({ instrsno: 1, instrDetail: [done, done] }, 'parent')).toEqual({ sno: 7, reissued: true });
  // Without details the row answers for itself; a bare every() on an empty list would call it
  // reissued.
  expect(instrNumber({ instrsno: 1 }, 'parent')).toEqual({ sno: 1, reissued: false });
});

describe('the status of an algorithm', () => {
  const group = (...states: string[]) =>
    getAlgoStatus({
      instrsubtype: 'a',
      fn_algo_status: '1',
      instrDetail: states.map((fn_algo_status) => ({ fn_algo_status })),
    });

  // The groups are evaluated while the table is built. The empty text and false are both falsy, so
  // algoStatusText then turns to the status of a chase.
  test.each([
    [group('0', '0'), '1'],
    [group('9', '0', '2'), '0'],
    [group('9', '9', '2', ''), '9'],
    [group('2', '4', ''), '9999'],
    [group('9', '1'), '1'],
    [getAlgoStatus({ instrsubtype: 'a', fn_algo_status: 'A' }), ''],
    [getAlgoStatus({ instrsubtype: '1', fn_algo_status: '0' }), false],
  ])('%#: %j', (status, expected) => {
    expect(status).toBe(expected);
  });

  // Hedge parameters are asked first: status 2 with 08 becomes 4, which reads 执行中. For a chase,
  // the 51 in the parameters outweighs the row's own 2.
  test.each<[string, TradeRow, string]>([
    ['a hedge', { hedgeparams: '{"status":2}', FN_EX_INSTRSTATUS: '08' }, '执行中'],
    ['an algorithm', { instrsubtype: 'a', fn_algo_status: '0' }, 'instr_QXAlgo_status/0'],
    ['ended ones', { instrsubtype: 'a', fn_algo_status: '9999' }, '算法已终结'],
    ['a chase', { paramvaluestk: '{"StkAutoAfterSingle":{"algostatus":51}}', algostatus: '2' }, '已停止'],
    ['a chase without parameters', { algostatus: '2' }, '执行中'],
    ['none', {}, ''],
  ])('reads for %s', (_name, row, expected) => {
    expect(algoStatusText(row, name)).toBe(expected);
  });
});
