/*
 * Checks the validators against a clock that stands at 20240105, a Friday, so that past, closed
 * and coming days have one fixed outcome. The first table compares whole results, so a change in
 * wording, in the order of rules or in `disabled` shows at once. Its validators are called while
 * the table is built, so one that throws there breaks the whole file and not a single case. The
 * later tests cover how several terms are weighed together and where a query range ends.
 */
import { type Day, findNextTradeDay, isTradeDay } from '@ob/trade';
import { expect, it } from 'vitest';
import { genDurationOptions } from './durations';
import { type LendingDays, lendingValidators, type RuleResult } from './lending-rules';

const calendar = { min: 0, max: 0 };
const days: LendingDays = {
  today: () => '20240105',
  businessDay: () => '20240105',
  isTradeDay: (day: Day) => isTradeDay(calendar, day),
  nextTradeDay: (day: Day) => findNextTradeDay(calendar, day),
};
const rules = lendingValidators(days);
const error = (message: string) => ({ isvalid: false, disabled: true, message });
const warning = (message: string) => ({ isvalid: false, disabled: false, message });
const fine = { isvalid: true, disabled: false, message: '' };
const decimals = '费率需为三位小数精度，请您确认核实。';

it.each<[string, RuleResult, object]>([
  ['a rate without its last one', rules.validateBorrowRate('1.23'), fine],
  ['no rate', rules.validateBorrowRate(''), error('请输入融券借入的费率')],
  ['four decimals, and too low', rules.validateBorrowRate('1.2345', { lastRate: '1.5' }), warning(decimals)],
  [
    'both at once',
    rules.validateBorrowRate('1.2345', { lastRate: '1.5' }, { checkAll: true }),
    warning(`${decimals};借入费率需大于等于1.5%`),
  ],
  ['the same rate, written otherwise', rules.validateBorrowRate('8.50', { lastRate: '8.5' }), fine],
  ['0 shares', rules.validateBorrowQty('0'), error('请输入需融券借入的数量。')],
  [
    'more than there is',
    rules.validateBorrowQty('10000', { stockNum: '9000' }),
    warning('借入数量超过券源最高可出借数量，请确认。'),
  ],
  [
    'less than the least',
    rules.validateBorrowQty('900', { leastNum: '1000' }),
    warning('借入数量需大于可接受最小数量'),
  ],
  ['30 February', rules.validateSpecialLendingDate('20240230'), error('专项融券日格式需为YYYYMMDD，请您确认核实。')],
  ['a Saturday to come', rules.validateSpecialLendingDate('20240113'), warning('专项融券日不在交易日期内。')],
  [
    'a day behind the latest',
    rules.validateSpecialLendingDate('20240109', {}, { lastBeginDate: '20240108' }),
    warning('专项融券日需不晚于最迟专项融券日'),
  ],
  ['no latest day', rules.validateLatestLendingDate(''), fine],
  [
    'a latest day in the past',
    rules.validateLatestLendingDate('20240104'),
    warning('最迟专项融券日需大于等于当天的日期。'),
  ],
  [
    'less than everybody pays',
    rules.validateMaxAcceptRate('7', { heightRate: '7.25' }),
    warning('可接受最高费率7%小于公开费率7.25%，请您确认核实。'),
  ],
  ['no term', rules.validateDurations(genDurationOptions('', '')), error('请选择至少一个借入期限。')],
])('%s', (_name, result, expected) => expect(result).toEqual(expected));

it('lets no warning of one term hide that another has no rate', () => {
  // The 7 day term has rate 1, below 7, and gets a warning; the 14 day term has no rate and gets
  // an error. The warning comes first in the list, yet the error must be what is returned.
  const options = genDurationOptions('7,14', '1,').map((one) => ({ ...one, lastRate: '7' }));
  expect(rules.validateDurations(options)).toEqual(error('请输入融券借入的费率'));
});

it('borrows for no term twice, though one is typed', () => {
  // Index 1 is the 7 day term and the last option is the typed one, here with 30 days. Typed as
  // "07" it equals 7 once both are numbers, although the strings differ.
  const [week, other] = [genDurationOptions('7', '7')[1]!, genDurationOptions('30', '7').at(-1)!];
  expect(rules.validateDurations([week, other])).toMatchObject({ isvalid: true });
  expect(rules.validateDurations([week, { ...other, duration: '07' }])).toEqual(error('同一借入期限只能选择一次。'));
});

// With the business day at 20240105 the last day allowed is 20240106. From 20230105 to 20240105
// are exactly 365 days, which pass; one day more, across the same year, is refused.
it.each([
  ['', '请输入查询的时间范围'],
  ['20240105,20240107', '请输入小于当天的查询日期'],
  ['20240105,20240106', ''],
  ['20240105,20240104', '起始日期大于结束日期, 请检查'],
  ['20230104,20240105', '查询的数据日期范围不能超过 1 年'],
  ['20230105,20240105', ''],
])('a query of %s: %s', (range, msg) => {
  expect(rules.validateQueryRange(range)).toEqual({ msg, field: 'date', isErr: msg !== '' });
});
