/*
 * Covers what a dealer types before an instruction is carried out: InstrExecForm turns text and
 * row into terms, findingOf judges those terms against row and market, and canExecInstr says
 * whether there is anything left to do. Most cases spread small changes over one share purchase
 * with 1000 wanted and 400 ordered, so 600 are left. The form needs look before anything is typed,
 * because typed values count only for the instruction it looks at.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { canExecInstr, findingOf, InstrExecForm, untoldFinding } from './exec-form';
import { getTradeType } from './exec-types';
import { untoldOf } from './other-side';
import { askedFor } from './what-is-asked';

const LIMIT = '2';
const ANY = '4';
const share: TradeRow = {
  ...{ kid: 'a', market: '1', bsflag: '0B', pricemode: LIMIT, instrprice: 10, instrqty: 1000, orderqty: 400 },
  ...{ FN_EX_INSTRSTATUS: '04', FN_EX_CURRENT_INSTROPERTYPE: '1', instrsubtype: '1' },
};
/**
 * The price is a rate here, kept as a fraction: 0.025 is shown as 2.5%.
 */
const lending: TradeRow = { ...share, market: '0', bsflag: 'DA', instrprice: 0.025 };
const market = { stepAt: () => 0, highest: 11, lowest: 9, buyunit: 100, minbuyqty: 100 };
/**
 * 1050 less 445 leaves 605, which is no multiple of 100 and so tests the rule for an odd rest.
 */
const bond: TradeRow = { ...share, bsflag: '3B', instrprice: 101.5, instrqty: 1050, orderqty: 445 };

// Terms not named in a case are a price of 10 and a quantity of 600, exactly what is left. A
// purchase of 150 fails since 150 % 100 is 50, while the same quantity passes for a sale. With 601
// the check against the rest comes before that of the lot.
test.each([
  ['a purchase at its limit', {}, { instrprice: 10 }, undefined],
  ['one above it', {}, { instrprice: 10.01 }, '执行价格超过指令限定价格10'],
  ['a sale below it', { bsflag: '0S' }, { instrprice: 9.99 }, '执行价格低于指令限定价格10'],
  ['any price above the day', { pricemode: ANY }, { instrprice: 11.01 }, '(执行价格超过涨停价11)'],
  ['a price at the market', { pricemode: '1' }, { instrprice: 0 }, undefined],
  ['no price', {}, { instrprice: 0 }, '请输入正确的执行价格'],
  ['more than is left', {}, { instrqty: 601 }, '执行数量超过指令未执行数量600'],
  ['nothing', {}, { instrqty: 0 }, '请输入正确的数量'],
  ['a purchase that no exchange takes', {}, { instrqty: 150 }, '执行数量须不少于100，且为100的整数倍'],
  ['an odd sale', { bsflag: '0S' }, { instrqty: 150 }, undefined],
  ['a part of a new issue, of which there is none', { bsflag: '0D' }, { instrprice: 0, instrqty: 1 }, undefined],
  ['a part of a vote', { instrsource: 'S', bsflag: '00' }, { instrprice: 0, instrqty: 1 }, undefined],
  ['an odd rest of bonds', bond, { instrprice: 101.5, instrqty: 605 }, undefined],
  ['a face value that is no lot', bond, { instrprice: 101.5, instrqty: 12.5 }, '请输入正确的数量'],
  ['too small a face value', bond, { instrprice: 101.5, instrqty: 10 }, '债券交易面额需为1万元面额或者其整数倍'],
  ['what a program ordered', { FN_EX_SOURCE: ['algo'] }, { instrqty: 9999 }, undefined],
  ['a loan above its rate', lending, { instrprice: 0.0251 }, '到期年利率超过债券借贷指令的到期年利率2.5%'],
])('%s', (_, over: TradeRow, terms, told) => {
  // Parentheses mark a warning, so one expected text tells both the message and whether the order
  // may go on.
  const finding = findingOf({ ...share, ...over }, { instrprice: 10, instrqty: 600, ...terms }, market);
  expect(finding && (finding.isWarning ? `(${finding.text})` : finding.text)).toBe(told);
});

test('a price that is no whole step in Hong Kong goes on, but never beyond the limit', () => {
  const row = { ...share, market: '8' };
  // With a step of 0.02, 9.99 is 499.5 steps and only warns. 10.01 is odd as well, but it is above
  // the limit of 10, and a finding that stops the order is returned before the step is looked at.
  const told = (instrprice: number) => findingOf(row, { instrprice, instrqty: 600 }, { ...market, stepAt: () => 0.02 });
  expect([told(9.99), told(10.01)]).toMatchObject([{ isWarning: true }, { text: '执行价格超过指令限定价格10' }]);
  expect(told(10.01)?.isWarning).toBeFalsy();
});

// After the push 1000 less 700 leaves 300, which the untouched quantity follows, while the typed
// 9.8 stays in place of the pushed 9.9.
test('a push leaves what the dealer has typed, and the rest follows it', () => {
  const form = new InstrExecForm();
  form.look(share);
  expect(form.termsOf(share)).toEqual({ instrprice: 10, instrqty: 600 });
  form.setInstrValue('instrprice', '9.8');
  const pushed = { ...share, orderqty: 700, instrprice: 9.9 };
  form.look(pushed);
  expect(form.termsOf(pushed)).toEqual({ instrprice: 9.8, instrqty: 300 });
  form.setInstrValue('instrqty', '100');
  // A finished order drops the typed 100, so the quantity is again what the row has left; the
  // typed price is kept for the next part.
  form.end(pushed, true);
  expect(form.termsOf(pushed)).toEqual({ instrprice: 9.8, instrqty: 300 });
  // Only another key clears the form. The push above had the same key, so look did nothing then.
  form.look({ ...share, kid: 'b' });
  expect(form.termsOf({ ...share, kid: 'b' })).toEqual({ instrprice: 10, instrqty: 600 });
});

test('a rate is typed in percent and sent as a fraction, however often', () => {
  const form = new InstrExecForm();
  form.look(lending);
  // 0.025 times 100 is shown as 2.5, and dividing by 100 gives the fraction back.
  expect([form.valueOf(lending, 'instrprice'), form.termsOf(lending).instrprice]).toEqual(['2.5', 0.025]);
  form.setInstrValue('instrprice', '2.37');
  // termsOf is called twice because it must not write its result into the form: a second division
  // would give 0.000237.
  expect([form.termsOf(lending), form.termsOf(lending)].map(({ instrprice }) => instrprice)).toEqual([0.0237, 0.0237]);
});

test.each([
  // and no old one in the place of one that it can't have
  ['a share', share, Number.NaN],
  ['a share at any price', { ...share, pricemode: '4' }, 0],
  ['nickel', { ...share, market: 'F', bsflag: '1U' }, 125_000],
])('%s has a price that it can have', (_, row: TradeRow, told) => {
  const form = new InstrExecForm();
  form.look(row);
  // From 100,000 on the text is refused and stored as empty, not left out, or the row's own price
  // of 10 would be sent. Empty becomes NaN under a limit, which findingOf reports, and 0 where any
  // price will do. Futures have no such bound.
  form.setInstrValue('instrprice', '125000');
  expect(form.termsOf(row).instrprice).toBe(told);
});

/**
 * Nothing is ordered yet, so the whole 1000 passes the quantity check and the missing other side
 * is what gets reported.
 */
const block: TradeRow = { ...share, bsflag: '1I', orderqty: 0 };
const onPlatform = { ...block, market: '0', bsflag: 'BM', trdrivaltrader: 'W001' };
// One gap is told at a time: first the seat, and the agreed number once the seat is there. A
// cancel asks for neither, since its terms can't be changed.
test.each([
  ['a block trade with nobody', block, {}, '请输入对方席号'],
  ['one without its number', block, { targetseat: '010001' }, '请输入约定编号'],
  ['one that is whole', block, { targetseat: '010001', cbpconfer_id: '7' }, undefined],
  ['a bond whose manager has named the trader alone', onPlatform, {}, '请输入对方主体'],
  ['a bond that is offered to all', { ...block, bsflag: 'FB', fixincome_type: 'FI1' }, {}, undefined],
  ['a cancel', { ...block, FN_EX_CURRENT_INSTROPERTYPE: '3' }, {}, undefined],
])('%s, when its dealer declares it', (_, row: TradeRow, typed: Record<string, string>, told) => {
  const form = new InstrExecForm();
  form.look(row);
  for (const [name, value] of Object.entries(typed)) form.setInstrValue(name, value);
  expect(findingOf(row, form.termsOf(row), market)?.text).toBe(told);
});

test('who declares to a broker in Shenzhen names the number that both sides have agreed on', () => {
  const row = { ...onPlatform, trdrivalinvestor: 'I001' };
  // The second argument is what the dealer has entered, the third the kind of entity; an agreed
  // number in the former ends the demand.
  const needed = (type: string, other: TradeRow = row) => untoldFinding(row, other, type)?.text;
  expect([needed('01'), needed('03'), needed('04'), needed('03', { ...row, cbpconfer_id: '7' })]).toEqual([
    ...[undefined, '请输入约定编号', '请输入约定编号', undefined],
  ]);
  // its manager has found out what kind of entity that is
  const stored = { ...row, ori_param_value_instr_stk: '{"FixedIncome":{"trdrivalinvestorType":"03"}}' };
  // Without a kind nothing is asked for. The stored text supplies '03', so the number is missing
  // even though no kind is passed.
  expect([untoldOf(row), untoldOf(stored)?.label]).toEqual([undefined, '约定编号']);
});

test('a number that was agreed on is sent under all its names, so that none keeps the old one', () => {
  const form = new InstrExecForm();
  const row = { ...block, targetseat: '010001', contractno: '7', cbpconfer_id: '7' };
  form.look(row);
  // Typed text is looked up under the field's first name and trimmed, then written to each of its
  // names; otherwise contractno would still say 7. The untouched seat comes from the row.
  form.setInstrValue('cbpconfer_id', ' 8 ');
  expect(form.termsOf(row).other).toEqual({ targetseat: '010001', contractno: '8', cbpconfer_id: '8' });
});

// The second argument of canExecInstr is the smallest purchase, 100. With 1000 wanted and 400
// ordered there is enough to go on. An instruction for an amount has a quantity of 0, so its state
// alone decides, whatever orderqty says.
test.each([
  ['waits for its dealer', {}, true],
  ['is partly ordered', { FN_EX_INSTRSTATUS: '06' }, true],
  ['is ordered', { FN_EX_INSTRSTATUS: '06', orderqty: 1000 }, false],
  ['is for an amount, and waits for an approver', { FN_EX_INSTRSTATUS: '03', instrqty: 0 }, true],
  ['is for an amount, and ordered', { FN_EX_INSTRSTATUS: '08', instrqty: 0 }, false],
  ['was left to an algorithm', { FN_EX_INSTRSTATUS: '06', FN_EX_SOURCE: ['algo'] }, false],
  ['had its cancel answered', { FN_EX_INSTRSTATUS: '06', FN_EX_CURRENT_INSTROPERTYPE: '3' }, false],
])('an instruction that %s', (_, over: TradeRow, isOpen) => {
  expect(canExecInstr({ ...share, ...over }, 100)).toBe(isOpen);
});

// Market and flag decide together: 0B is common in market 1 but hkTrade in market 8, and market 1
// with 1I is a block trade.
test.each([
  [share, 'common'],
  [{ market: 'F', bsflag: '1U' }, 'futureTrade'],
  [{ market: '8', bsflag: '0B' }, 'hkTrade'],
  [{ market: 'W', bsflag: '03' }, 'otcFund'],
  [{ market: '1', bsflag: '1I' }, 'blockTrade'],
  [lending, 'bondLending'],
])('%o is %s', (row: TradeRow, type) => {
  expect(getTradeType(row)).toBe(type);
});

// 1000 less 300 ordered leaves 700. The loan's 5000 stands in the quantity field but is told as
// money, with two decimals.
test.each([
  ['a quantity', {}, '1,000'],
  ['what is left of it', { orderqty: 300 }, '700'],
  ['an amount', { bsflag: '03', instrqty: 0, instramt: 5000 }, '5,000.00元'],
  ['a loan that is paid back', { bsflag: '6B', instrqty: 5000 }, '5,000.00元'],
])('whoever passes an instruction is asked about %s', (_what, over: TradeRow, told) => {
  expect(askedFor({ bsflag: '0B', instrqty: 1000, FN_EX_CURRENT_INSTROPERTYPE: '1', ...over })).toBe(told);
});
