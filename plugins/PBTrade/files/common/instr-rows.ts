/*
 * Checks a row of an instruction file and lays it out as the list of values that is sent.
 * checkInstrRow puts its questions to a validator in a fixed order: columns, account, codes,
 * direction, quantity, and then either the price or the algorithm. toInstrRowArray refuses nothing
 * itself, so a row must have passed the check first, as InstrFile sees to. Rows of one context
 * share the checks and algorithm settings that preparedFor keeps.
 */
import {
  algoFamilyOf,
  algoParamNames,
  numberOf,
  OriParamValue,
  splitList,
  T0STRATEGYAlgoTypeList,
  type TradeRow,
  textOf,
  toStkAlgoParam,
} from '@ob/trade';
import { type AlgoConfig, readAlgoConfigs } from '../../algorithms/common/algo-config';
import { instrFileColumns } from './file-columns';
import { type FilePrice, isTradedAt, modeFault, needsPrice, priceTypesOf, sentPriceType } from './file-directions';
import type { CheckRow, RowContext } from './row-context';
import { plainChecks, type RowCheck, RowValidator } from './row-validator';

// A row of an instruction file, checked and made ready to be sent. Units of quantities, the day's price limits, money and
// holdings are the firm's to check: its answer tells them.

/** The row as it is sent, in the order of `instrCells`. */
export function toInstrRowArray(row: TradeRow, { combids, today }: Pick<RowContext, 'combids' | 'today'>): unknown[] {
  const text = (name: string) => textOf(row[name]);
  const type = text('algo_type');
  const algorithm = type ? toStkAlgoParam(row, today) : undefined;
  // The algorithm's price mode goes before the row's own, which may be empty for such a row.
  const price_mode = algorithm?.price_mode ?? text('price_mode');
  const { market, bsflag, price_type } = priceOf(row);
  // Positions count here: InstrFile reads the price mode and price type back from the third and
  // fourth place to compare the rows of a group. A price that gives no number is sent as 0.
  return [
    ...[text('projectid'), combids.get(text('projectid')) ?? '', price_mode],
    sentPriceType({ market, bsflag, price_mode, price_type }),
    ...[numberOf(algorithm?.price ?? text('price')) || 0, numberOf(text('qty')), 0],
    ...[market, text('stkcode'), text('hedgeflag') || '0', bsflag, '1', '{}', 0, 0],
    OriParamValue.setVal('{}', OriParamValue.Module.FileTrade, { local_report_no: text('local_report_no') }),
    ...[text('local_report_no'), type || undefined, algorithm ? { StkAlgoParam: algorithm.params } : ''],
    text('credit_flag'),
  ];
}

/**
 * What follows a colon in the check is its argument: isAfter:093000 compares the cell with 093000.
 */
type Step = readonly [column: string, check: string, message: (value: string) => string];

/** What is asked of every row, before what its business wants. */
const everywhere: readonly Step[] = instrFileColumns.flatMap(({ name, caption, maxLength, isRequired }): Step[] => [
  ...(isRequired ? [[name, 'isNonEmpty', () => `${caption}为空`] as const] : []),
  [name, `maxLength:${maxLength}`, (value) => `${caption}${value}超过限制长度${maxLength}字符`],
  [name, 'isLegalString', (value) => `${caption}${value}不符合要求`],
]);
/**
 * Kept apart from the steps above so that the account is asked about before the codes are.
 */
const codes: readonly Step[] = instrFileColumns.flatMap(({ name, caption, values }): Step[] =>
  values ? [[name, `isOneOf:${values.map(([code]) => code).join(' ')}`, (value) => `${caption}“${value}”不合法`]] : [],
);

/** What is wrong with a row, or ''. */
export const checkInstrRow: CheckRow = (row, line, context) => {
  const { checks, algorithms } = preparedFor(context);
  const validator = new RowValidator(checks);
  const add = (...[name, check, message]: Step) => {
    const value = textOf(row[name]);
    validator.add(value, check, () => `第${line}行：${message(value)}`);
  };
  // An empty cell is only asked whether it may be empty. Without this, optional columns left blank
  // would be held against their code lists.
  const ifTold = (step: Step) => (step[1] === 'isNonEmpty' || textOf(row[step[0]])) && add(...step);
  everywhere.forEach(ifTold);
  // Must come after the isNonEmpty step: an empty account fails here too, and the tests expect
  // only the message that it is empty.
  add('projectid', 'isCanOrder', (value) => `资产单元“${value}”不在用户“${context.uname}”的产品操作范围内'`);
  add('projectid', 'isAutoScanProject', (value) => `资产单元“${value}”不能进行自动扫描'`);
  codes.forEach(ifTold);
  const market = textOf(row['market']);
  add('bsflag', 'isSupported', (value) => `交易方向“${value}”不支持文件单`);
  add('bsflag', `isTradedAt:${market}`, (value) => `交易方向“${value}”不适用于交易市场“${market}”`);
  add('stkcode', 'isCode', (value) => `证券代码“${value}”不合法`);
  add('qty', 'isPositive', (value) => `指令数量“${value}”须为大于0的数字`);
  if (textOf(row['algo_type'])) addAlgorithm(row, algorithms, add);
  else addPrice(row, add);
  // The validator's result may be one message or a list; flat and join make one text of either,
  // and '' where there is nothing to tell.
  return [validator.start()].flat().join('；');
};

type Add = (...step: Step) => void;

function addPrice(row: TradeRow, add: Add): void {
  const price = priceOf(row);
  const types = priceTypesOf(price);
  add('price_mode', 'isNonEmpty', () => '价格模式为空');
  const fault = modeFault(price);
  // modeFault has already decided, so this step only brings its message into the validator.
  if (fault) add('price_mode', 'isNever', () => fault);
  // Without a list of types the price type isn't asked for, as with a plain limit order. With one
  // it must be filled in and on the list: on market 1 a market order passes with f and not with a.
  if (types) {
    add('price_type', 'isNonEmpty', () => '价格类型为空');
    add('price_type', `isOneOf:${types.join(' ')}`, (value) => `价格类型“${value}”不适用于该市场和价格模式`);
  }
  // A price that isn't needed may be left out, but one that is given must still be a number.
  if (needsPrice(price)) add('price', 'isPositive', (value) => `限价指令的指令价格“${value}”须为大于0的数字`);
  else if (textOf(row['price'])) add('price', 'isNumber', (value) => `指令价格“${value}”不是数字`);
}

function addAlgorithm(row: TradeRow, algorithms: ReadonlyMap<string, AlgoConfig>, add: Add): void {
  const type = textOf(row['algo_type']);
  // This is about the algorithm's type, and hides the function of the same name below, which is
  // about the direction. Both must agree: T0 with 2001 is refused, and so is 0B with 15001.
  const isT0 = (T0STRATEGYAlgoTypeList as readonly string[]).includes(type);
  add('bsflag', isT0 ? 'isT0' : 'isNotT0', (value) => `交易方向“${value}”不适用于算法类型“${type}”`);
  if (!algoFamilyOf(type).isUnpriced) add('algo_price', 'isNumber', (value) => `算法限价“${value}”须为数字，0为不限价`);
  const [start, end] = [textOf(row['start_time']), textOf(row['end_time'])];
  // T0 algorithms may go without times; a time that is given is checked all the same.
  if (!isT0 || start) add('start_time', 'isTime', (value) => `算法开始时间“${value}”不合法，须为hhmmss`);
  if (!isT0 || end) add('end_time', 'isTime', (value) => `算法结束时间“${value}”不合法，须为hhmmss`);
  if (start && end) add('end_time', `isAfter:${start}`, (value) => `算法结束时间“${value}”须晚于开始时间“${start}”`);
  // A parameter may have one name, several or none, and is found here under each it has. A type
  // without settings gives an empty map, and then no options are checked.
  const described = new Map(
    algorithms
      .get(type)
      ?.permission.flatMap((param) => [param.name ?? []].flat().map((name) => [name, param] as const)),
  );
  for (const [column, name] of Object.entries(algoParamNames(type))) {
    // Parameters are optional: an empty one is passed over.
    if (!textOf(row[column])) continue;
    const { options } = described.get(name) ?? {};
    const caption = instrFileColumns.find((one) => one.name === column)?.caption;
    // The rate is a fraction, so 0.07 passes, and 10, meant as a percentage, is refused.
    if (column === 'part_rate') add(column, 'isShare', (value) => `${caption}“${value}”须大于0，不超过1`);
    if (/^m(ax|in)_amt$/.test(column)) add(column, 'isNumber', (value) => `${caption}“${value}”不是数字`);
    if (options) {
      const known = options.map(({ val }) => val).join(' ');
      add(column, `isOneOf:${known}`, (value) => `${caption}“${value}”不合法`);
    }
  }
}

/**
 * Checking and sending both read the price fields through this, so they judge the same text.
 */
const priceOf = (row: TradeRow): FilePrice => ({
  ...{ market: textOf(row['market']), bsflag: textOf(row['bsflag']) },
  ...{ price_mode: textOf(row['price_mode']), price_type: textOf(row['price_type']) },
});

const isT0 = (bsflag: string) => bsflag === 'T0';

interface Prepared {
  readonly checks: Readonly<Record<string, RowCheck>>;
  readonly algorithms: ReadonlyMap<string, AlgoConfig>;
}
/**
 * Held by the context object itself. Changing supportBsflag, isAutoScan or algoComp in a context
 * already used has no effect; a new object is needed.
 */
const prepared = new WeakMap<RowContext, Prepared>();

/** A file has many rows, and they are held against the same. */
function preparedFor(context: RowContext): Prepared {
  const known = prepared.get(context);
  if (known) return known;
  const { combids, isAutoScan, autoScanProjectIds, algoComp, supportBsflag } = context;
  const directions = new Set(splitList(supportBsflag));
  const checks = {
    ...plainChecks,
    isCanOrder: (projectid) => combids.has(projectid),
    // Asks something only while scanning is automatic; otherwise any account passes here.
    isAutoScanProject: (projectid) => !isAutoScan || autoScanProjectIds.has(projectid),
    // An empty list of directions allows them all.
    isSupported: (bsflag) => !directions.size || directions.has(bsflag),
    isTradedAt,
    isCode: (code) => /^[0-9A-Za-z]+$/.test(code),
    ...{ isT0, isNotT0: (bsflag) => !isT0(bsflag) },
    // Six digits are required: 093000 passes, 93000 and 240000 don't.
    isTime: (time) => /^([01]\d|2[0-3])([0-5]\d){2}$/.test(time),
    // Compares text, which gives the order of time only because isTime wants a fixed width. Equal
    // times fail.
    isAfter: (time, start) => time > start,
    isShare: (rate) => plainChecks.isPositive(rate) && Number(rate) <= 1,
  } satisfies Record<string, RowCheck>;
  // Settings that aren't a list count as none.
  const made = { checks, algorithms: readAlgoConfigs([Array.isArray(algoComp) ? algoComp : []]) };
  prepared.set(context, made);
  return made;
}
