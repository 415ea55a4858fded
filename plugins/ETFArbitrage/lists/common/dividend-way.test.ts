import { expect, it } from 'vitest';
import { dividendOutcome, dividendText, firstChoice, waitingWay } from './dividend-way';

it.each([
  ['0', '红利再投', '0'],
  ['1', '现金分红', '1'],
  ['1,0', '红利再投(待确认)', '0'],
  [',1', '现金分红(待确认)', '1'],
  ['2', '-', '0'],
  ['', '-', '0'],
])('"%s" reads %s, and a choice begins on %s', (value, text, first) => {
  expect([dividendText(value), firstChoice(value)]).toEqual([text, first]);
});

it('a change waits beside what holds until then, and users are told from when on it does', () => {
  expect([waitingWay('1', '0'), waitingWay('', '0'), waitingWay('0,1', '0')]).toEqual(['1,0', '0,0', '0,0']);
  const fund = { stkcode: '000001', stkname: '某基金' };
  const told = { errcode: 0, errmsg: '', data: [{ effective_date: '20260305' }], more: [] };
  expect(dividendOutcome(fund, '1', told)).toBe('“000001 某基金”基金分红设置为“现金分红”成功，预计在03月05日生效。');
  expect(dividendOutcome(fund, '1', { ...told, errcode: 1, errmsg: '已停牌' })).toContain('失败原因:已停牌');
  expect(dividendOutcome(fund, '1', { ...told, errcode: -109999 })).toContain('结果未知');
});
