/*
 * Runs the basket template functions against a small fixed list of securities. Sheet lines go
 * through the real import description into rows, which are then looked at one by one for their
 * faults or handed together to the check made before saving. The other tests call their functions
 * directly: what is sent when a template is changed, how weights are converted, how a new template
 * is found again and when an ETF gets a row.
 */
import { IMPORT_STATE, ImportRows, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { securityOf } from '../../../../base/core/common/trade/security.testing';
import { rowsToObjects } from '../../../../base/schema/common/convert';
import {
  etfRow,
  indexAction,
  indexInfo,
  madeSince,
  memberHeaders,
  memberImport,
  membersFault,
  membersRequest,
  textsOfMember,
} from './basket-templates';

/**
 * Code 000001 is a share in market 0 and an index in market 1, and 127005 is listed in both
 * markets. The lines that name no market depend on these pairs.
 */
const securities = [
  securityOf({ market: '1', stkcode: '600000' }),
  securityOf({ market: '0', stkcode: '000001' }),
  securityOf({ market: '1', stkcode: '204001', stktype: 'G' }),
  // an index
  securityOf({ market: '1', stkcode: '000001', stktype: 'x' }),
  ...['0', '1'].map((market) => securityOf({ market, stkcode: '127005' })),
];
const stock = (market: string, code: string) => securities.find((one) => one.market === market && one.stkcode === code);

const hostOf = (righttype: string) => ({ righttype: () => righttype, stock, save: async () => [] });

function open(righttype: string, lines: readonly (readonly string[])[]) {
  const rows = new ImportRows(memberImport(hostOf(righttype)));
  // captions say nothing: the columns are taken by their places
  const headers = ['a', 'b', 'c', 'd', 'e'];
  // A short line is filled up with empty texts, so a column that was left out reads like an empty
  // cell.
  const texts = lines.map((line) => Object.fromEntries(headers.map((header, at) => [header, line[at] ?? ''])));
  rows.read([{ name: '', headers, rows: texts }]);
  return rows.rows;
}

function read(righttype: string, lines: readonly (readonly string[])[]) {
  // The result text counts only while a row isn't ready, so '' stands for a row that can be sent.
  return open(righttype, lines).map((row) => [
    row['code'],
    row['marketid'],
    row[IMPORT_STATE] === 'ready' ? '' : row['importResult'],
  ]);
}

// Codes lose what isn't a digit and are padded to six: '1' becomes 000001. With no market given,
// the one where the code can be a member wins, here 0 over the index in 1. If none fits, the first
// listing is kept, so 204001 is refused for its type and not as unknown; if two fit, as for
// 127005, the market stays empty.
test.each([
  ['1', ['沪市', '600000', '200'], ['600000', '1', '']],
  ['1', ['', '1', '100'], ['000001', '0', '']],
  ['1', ['沪市', '600000', '150'], ['600000', '1', '证券数量不合法']],
  ['2', ['深市', '000001', '', '12.5'], ['000001', '0', '']],
  ['2', ['深市', '000001', '100'], ['000001', '0', '证券权重不合法']],
  ['3', ['深市', '000001', '', '', '1000.001'], ['000001', '0', '证券金额不合法']],
  ['1', ['港股', '00700', '100'], ['000700', '港股', '暂只支持A股（沪市、深市、京市）、债券（沪市、深市）']],
  ['1', ['沪市', '600999', '100'], ['600999', '1', '无法识别证券信息，请确认证券代码及市场信息']],
  ['1', ['沪市', '204001', '100'], ['204001', '1', '不支持此证券类型导入']],
  ['1', ['', '204001', '100'], ['204001', '1', '不支持此证券类型导入']],
  ['1', ['', '127005', '100'], ['127005', '', '无法识别证券信息，请确认证券代码及市场信息']],
])('a basket of kind %s reads %j from a sheet', (righttype, line, told) => {
  expect(read(righttype, [line])).toEqual([told]);
});

test('a template that gets another name keeps the remark that somebody else has written for it', () => {
  const template = { indexid: '7', indexname: '甲', righttype: '1', remark: '季度调仓', caltype: '2' };
  // Defaults fill in only fields that are undefined, so the whole template has to be passed along
  // with the new name.
  const { remark, caltype } = indexInfo({ ...template, indexname: '乙' }, indexAction.modify, 1);
  expect([remark, caltype]).toEqual(['季度调仓', '2']);
});

test('a security that stands in a sheet twice is named', () => {
  const line = ['沪市', '600000', '100'];
  // Both lines get the fault, not just the second, because each row is compared with all rows.
  expect(read('1', [line, line]).map(([, , fault]) => fault)).toEqual(Array(2).fill('证券代码（600000）重复，请检查'));
});

/**
 * Quantity, weight and amount are all filled in validly, so this line passes for every kind of
 * basket.
 */
const good = ['深市', '000001', '100', '1', '1'];
test.each([
  ['1', [good, ['沪市', '600000', '100']], ''],
  // what isn't known has no quantity that could be wrong
  [
    '1',
    [['沪市', '600000', '50'], good, ['港股', '700']],
    '存在部分成分股证券代码不合法，必须为A股、债券证券代码（第3行）',
  ],
  ['1', [good, ['沪市', '600000', '50']], '存在部分成分股数量不合法（第2行）'],
  ['2', [good, ['沪市', '600000', '100']], '存在部分成分股权重不合法，必须为数字格式（第2行）'],
  ['3', [['沪市', '600000', '', '', '0.001']], '存在部分成分股金额不合法，必须为数字（保留两位小数）格式（第1行）'],
  ['1', [good, good, good], '证券代码（[000001]）重复，请检查'],
])('a basket of kind %s with %j is saved, or says why not', (righttype, lines, fault) => {
  expect(membersFault(hostOf(righttype), open(righttype, lines))).toBe(fault);
});

test('weights are fractions at the firm and per cent in tables, there and back', () => {
  const { data } = membersRequest('7', '2', [{ market: '1', stkcode: '600000', rightrate: '12.5' }]);
  const [sent] = rowsToObjects(data) as TradeRow[];
  // 12.5 per cent is sent as 12.5 / 100 = 0.125, and the quantity stays empty because this kind
  // carries weights only.
  expect(sent).toMatchObject({ rightrate: 0.125, qty: '' });
  expect(textsOfMember(sent!)).toEqual(['沪市', '600000', '', '12.5', '']);
  expect(memberHeaders).toHaveLength(5);
});

// Each case after the first breaks a single condition, and that alone must keep the template from
// being taken for the new one.
test.each([
  ['it', {}, '7'],
  ['one that was there before', { indexid: '3' }, undefined],
  ["everybody's", { sharetype: '0' }, undefined],
  ['one that was filled elsewhere, and would lose its securities', { indexqty: '12' }, undefined],
])('a new basket of which nobody has heard is found again: %s', (_which, over, found) => {
  const wanted = { indexname: '甲', righttype: '1' };
  const template = { ...wanted, indexid: '7', sharetype: '1', indexqty: '0', ...over };
  expect(madeSince(new Set(['3']), [template], wanted)?.['indexid']).toBe(found);
});

test('an ETF is a template by a list that holds, as in the code field: by an old one other shares would be bought', () => {
  const etf = { market: '1', stkcode: '510300', name: '沪深300ETF' };
  const rowOf = (...ways: TradeRow[]) => etfRow(etf, ways, new Date(2027, 0, 4))?.['chaneltype'];
  // Months count from 0 in Date, so the day above is 4 January 2027, the same as the first text.
  const [now, old] = ['20270104', '20261201'];
  expect(rowOf({ chaneltype: '0', tradingday: now })).toBe('0');
  expect(rowOf({ chaneltype: '0', tradingday: old })).toBeUndefined();
  // The old goods entry is dropped before the types are looked at; the one that is left keeps its
  // own type.
  expect(rowOf({ chaneltype: '2', tradingday: old }, { chaneltype: '0', tradingday: now })).toBe('0');
  expect(rowOf({ chaneltype: '2', tradingday: now }, { chaneltype: '0', tradingday: now })).toBe('1');
});
