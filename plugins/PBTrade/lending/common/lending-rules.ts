/*
 * Turns the fields of an application into a verdict: fine, a warning that lets it go on, or an
 * error that disables sending. Most checks are ordered lists of rules, and `runLendingRules` reads
 * them from top to bottom, so the order decides which message is shown. `lendingValidators` binds
 * these lists to a source of days and adds the checks that need today or the trade calendar. The
 * check of all terms runs the one for days and the one for rates on each ticked term, then picks
 * the gravest result. Nothing is kept between calls, so the validators can be called in any order.
 */
import { type Day, daysBetween, isDay, numberOf, shiftDay, smaller, type TradeRow, textOf } from '@ob/trade';
import type { DurationOption } from './durations';

// What speaks against an application. An error stops it, a warning is only told.

export interface LendingDays {
  /** As 20261231. */
  today(): Day;
  /** Of the firm's business day, which may differ at night. */
  businessDay(): Day;
  isTradeDay(day: Day): boolean;
  nextTradeDay(day: Day): Day;
}

/** From when on a source can be had: what is offered for today, on the next day of trade where today is none. */
export function firstDay(offered: 'T0' | 'T1', days: LendingDays): Day {
  const today = days.today();
  // T0 on a day without trade gives the same day as T1, as both then take `nextTradeDay(today)`.
  return offered === 'T0' && days.isTradeDay(today) ? today : days.nextTradeDay(today);
}

export interface RuleOptions {
  readonly checkAll?: boolean;
  /**
   * This flag and `applyTradeDate` each add the same closed-day warning behind the validator's own
   * rule for closed days. That one has the same test and comes first, so the added text shows only
   * with `checkAll`.
   */
  readonly tradeDate?: boolean;
  readonly applyTradeDate?: boolean;
  /**
   * The day itself is still allowed. Left out or '', it sets no limit.
   */
  readonly lastBeginDate?: Day;
}

export interface RuleResult {
  readonly isvalid: boolean;
  /** Nothing may be sent like this. */
  readonly disabled: boolean;
  readonly message: string;
}

export interface LendingRule<T = unknown> {
  readonly type: 'error' | 'warning';
  /**
   * True means that something is wrong. It is taken off its rule before it is called, so it can't
   * rely on `this`.
   */
  test(value: T, item: TradeRow): boolean;
  readonly msg: string | ((value: T, item: TradeRow) => string);
}

interface RuleRun<T> {
  readonly value: T;
  readonly item?: TradeRow;
  /**
   * In order of precedence: without `checkAll` only the first that holds is told.
   */
  readonly rules: readonly LendingRule<T>[];
  readonly checkAll?: boolean | undefined;
}

const fine: RuleResult = { isvalid: true, disabled: false, message: '' };

/** The first rule that holds decides; with `checkAll` all of them count. */
export function runLendingRules<T>({ value, item = {}, rules, checkAll }: RuleRun<T>): RuleResult {
  // All tests run, even behind one that holds already, so each has to cope with empty or malformed
  // values. For an empty day the format rule holds as well, but the rule for empty stands before
  // it and is the one told.
  const held = rules.filter(({ test }) => test(value, item));
  const [first] = held;
  if (!first) return fine;
  // With `checkAll` one error among several warnings is enough to disable sending; without it a
  // warning placed before an error would hide that error. That is why errors lead the lists here.
  const told = checkAll ? held : [first];
  return {
    isvalid: false,
    disabled: told.some(({ type }) => type === 'error'),
    message: told.map(({ msg }) => (typeof msg === 'string' ? msg : msg(value, item))).join(';'),
  };
}

/** What stops it goes before what is only told. */
export const worstOf = (results: readonly RuleResult[]): RuleResult =>
  results.find(({ disabled }) => disabled) ?? results.find(({ isvalid }) => !isvalid) ?? fine;

/**
 * Inclusive: 182 passes and 183 is an error. The message takes its number from here too.
 */
const LONGEST = 182;
/** It would be borrowed twice. */
const TWICE = '同一借入期限只能选择一次。';
const error = 'error';
const warning = 'warning';
/**
 * Blanks alone count as empty.
 */
const isEmpty = (value: unknown) => textOf(value).trim() === '';
const isZero = (value: unknown) => isEmpty(value) || numberOf(value) === 0;
/**
 * Counts the digits as written, closing zeros too: "1.23" passes, while "1.2000" has four and is
 * warned about. A value without a point has none.
 */
const hasMoreThanThree = (value: unknown) => (textOf(value).split('.')[1] ?? '').length > 3;
/**
 * Compares by amount, not letter by letter: "900" is less than "1000", and "8.50" isn't less than
 * "8.5".
 */
const isLess = (value: unknown, other: unknown) => smaller(textOf(value), textOf(other));

const borrowRate: readonly LendingRule[] = [
  { type: error, test: isEmpty, msg: '请输入融券借入的费率' },
  { type: warning, test: hasMoreThanThree, msg: '费率需为三位小数精度，请您确认核实。' },
  {
    type: warning,
    // A rate equal to `lastRate` passes. While `lastRate` is empty there is nothing to compare
    // with.
    test: (rate, { lastRate }) => !isEmpty(lastRate) && isLess(rate, lastRate),
    msg: (_rate, { lastRate }) => `借入费率需大于等于${textOf(lastRate)}%`,
  },
];

const borrowQty: readonly LendingRule[] = [
  { type: error, test: isZero, msg: '请输入需融券借入的数量。' },
  {
    type: warning,
    // A least quantity that is empty or 0 sets no floor.
    test: (qty, { leastNum }) => !isZero(leastNum) && isLess(qty, leastNum),
    msg: '借入数量需大于可接受最小数量',
  },
  {
    type: warning,
    // Here only an empty `stockNum` lifts the limit. A stock of 0 is a real limit, so 100 wanted
    // of 0 is warned about.
    test: (qty, { stockNum }) => !isEmpty(stockNum) && isLess(stockNum, qty),
    msg: '借入数量超过券源最高可出借数量，请确认。',
  },
];

/**
 * This quantity is optional: left empty, it passes all three rules.
 */
const leastQty: readonly LendingRule[] = [
  { type: error, test: (least) => !isEmpty(least) && !/^\d+$/.test(textOf(least)), msg: '可接受最小数量需为整数。' },
  {
    type: error,
    // For a demand of 500 a least quantity of 1000 could never be met. Equal amounts pass, and
    // while the demand itself is empty or 0 this rule keeps quiet.
    test: (least, { demandNum }) => !isZero(least) && !isZero(demandNum) && isLess(demandNum, least),
    msg: '可接受最小数量不能大于借入数量。',
  },
  {
    type: warning,
    test: (least, { leastMin }) => !isZero(least) && !isEmpty(leastMin) && isLess(least, leastMin),
    msg: (_least, { leastMin }) => `可接受最小数量低于${textOf(leastMin)}，申请可能不被受理。`,
  },
];

const duration: readonly LendingRule[] = [
  { type: error, test: isZero, msg: '请输入借入期限。' },
  {
    type: error,
    // Only plain digits pass, which rules out "1.5" and "-7". 0 was told by the rule above, so 1
    // is the lowest that gets through.
    test: (days) => !/^\d+$/.test(textOf(days)) || numberOf(days) > LONGEST,
    msg: `借入期限需为1至${LONGEST}天的整数。`,
  },
];

const maxAcceptRate: readonly LendingRule[] = [
  { type: error, test: isZero, msg: '可接受最高费率为0或空，请您确认核实。' },
  { type: warning, test: hasMoreThanThree, msg: '可接受最高费率需为三位小数精度，请您确认核实。' },
  {
    type: warning,
    // Without a public rate there is no comparison; a rate equal to it passes.
    test: (rate, { heightRate }) => !isEmpty(heightRate) && isLess(rate, heightRate),
    msg: (rate, { heightRate }) => `可接受最高费率${textOf(rate)}%小于公开费率${textOf(heightRate)}%，请您确认核实。`,
  },
];

type Rules = readonly LendingRule[];
/**
 * Binds a list of rules to a validator. Of the options only `checkAll` reaches it; the day options
 * matter just to the two date validators below.
 */
const check =
  (rules: Rules) =>
  (value: unknown, item: TradeRow = {}, { checkAll }: RuleOptions = {}): RuleResult =>
    runLendingRules({ value, item, rules, checkAll });

export function lendingValidators(days: LendingDays) {
  // Days are strings of the form YYYYMMDD, whose alphabetical order is that of the calendar. Today
  // is read at each call, so validators that live past midnight stay right.
  const isPast = (day: unknown) => textOf(day) < days.today();
  const isClosed = (day: unknown) => !days.isTradeDay(textOf(day));
  const chosenDay = ({ tradeDate, applyTradeDate }: RuleOptions): Rules =>
    [tradeDate, applyTradeDate].flatMap((isAsked) =>
      isAsked ? [{ type: warning, test: isClosed, msg: '请选择交易日期' }] : [],
    );
  // Makes rules for a field that may stay empty: each holds only once something is given, so an
  // empty day is fine.
  const given = (rules: Rules): Rules =>
    rules.map((rule) => ({ ...rule, test: (day: unknown, item: TradeRow) => !isEmpty(day) && rule.test(day, item) }));
  const validateDuration = check(duration);
  const validateBorrowRate = check(borrowRate);
  return {
    validateBorrowRate,
    validateDuration,
    validateBorrowQty: check(borrowQty),
    validateLeastQty: check(leastQty),
    validateMaxAcceptRate: check(maxAcceptRate),

    validateSpecialLendingDate(day: Day, item: TradeRow = {}, options: RuleOptions = {}): RuleResult {
      const { lastBeginDate: last, checkAll } = options;
      const rules: Rules = [
        { type: error, test: isEmpty, msg: '专项融券日为空，请您确认核实。' },
        { type: error, test: (value) => !isDay(textOf(value)), msg: '专项融券日格式需为YYYYMMDD，请您确认核实。' },
        { type: warning, test: isPast, msg: '专项融券日需大于等于当天的日期。' },
        { type: warning, test: isClosed, msg: '专项融券日不在交易日期内。' },
        ...chosenDay(options),
        {
          ...{ type: warning, msg: '专项融券日需不晚于最迟专项融券日' },
          // The latest day itself passes: with 20240108 as the latest, 20240109 is warned about.
          test: (value) => Boolean(last) && textOf(value) > last!,
        },
      ];
      return runLendingRules({ value: day, item, rules, checkAll });
    },

    validateLatestLendingDate(day: Day, item: TradeRow = {}, options: RuleOptions = {}): RuleResult {
      const rules = given([
        { type: error, test: (value) => !isDay(textOf(value)), msg: '最迟专项融券日格式需为YYYYMMDD，请您确认核实。' },
        { type: warning, test: isPast, msg: '最迟专项融券日需大于等于当天的日期。' },
        { type: warning, test: isClosed, msg: '最迟专项融券日不在交易日期内。' },
        ...chosenDay(options).slice(0, 1),
      ]);
      return runLendingRules({ value: day, item, rules, checkAll: options.checkAll });
    },

    /** Each ticked term with its rate, in the order of the list. No warning of one hides what stops another. */
    validateDurations(options: readonly DurationOption[], item: TradeRow = {}): RuleResult {
      // Unticked terms are left out, whatever is wrong with their days or rate.
      const ticked = options.filter(({ checked }) => checked);
      if (!ticked.length) return { isvalid: false, disabled: true, message: '请选择至少一个借入期限。' };
      const results = ticked.map(({ duration: wanted, rate, lastRate }) => {
        // The term's own `lastRate` replaces one in `item`, so each rate is measured against what
        // the lender asks for that term.
        const row = { ...item, lastRate: textOf(lastRate) };
        const days = validateDuration(wanted, row);
        // The rate is looked at only once the days are valid, so a term has one result at most to
        // tell.
        return days.isvalid ? validateBorrowRate(textOf(rate), row) : days;
      });
      // Compared as numbers, so that a typed "07" counts as the 7 day term.
      const isTwice = new Set(ticked.map((one) => Number(one.duration))).size < ticked.length;
      // The repeated term goes last: an error of a single term, such as a missing rate, is told
      // before it, but it still outranks every warning.
      return worstOf(isTwice ? [...results, { isvalid: false, disabled: true, message: TWICE }] : results);
    },

    /** Begin and end, joined by a comma. */
    validateQueryRange(range: string): { msg: string; field: 'date'; isErr: boolean } {
      const [begin = '', end = ''] = range.split(',');
      // The day after the business day is the last one allowed, for begin and end alike.
      const last = shiftDay(days.businessDay(), 1);
      const msg =
        !begin || !end
          ? '请输入查询的时间范围'
          : begin > last || end > last
            ? '请输入小于当天的查询日期'
            : begin > end
              ? '起始日期大于结束日期, 请检查'
              : daysBetween(begin, end) > 365
                ? '查询的数据日期范围不能超过 1 年'
                : '';
      return { msg, field: 'date', isErr: msg !== '' };
    },
  };
}

export type LendingValidators = ReturnType<typeof lendingValidators>;
