import { formatDate } from '../../base/core/common/date';
import { algoParamNames } from '../../base/core/common/trade/file-algo-params';
import { isRecord, type TradeRow, textOf } from '../../base/core/common/trade/row';
import { instr_sub_type_const, QXAlgoType, T0STRATEGYAlgoTypeList } from '../../base/core/common/vocabulary/codes';
import type { InstrRow, Trader } from './exchange/rows';

// The firm's algorithms: what they want to know, and in which slices they carry an instruction out. Whatever they don't
// know is refused by its name, so that no parameter is lost on the way.

interface Param {
  name: string | readonly string[];
  label: string | readonly string[];
  component: string;
  value?: unknown;
  required?: boolean;
  isEmptyNotSend?: boolean;
  max?: number;
  unit?: number;
  tag?: string;
  options?: readonly { val: string; text: string }[];
}

const times: Param = {
  ...{ name: ['TimeStart', 'TimeEnd'], label: ['开始时间', '结束时间'], component: 'algo:duration', required: true },
  value: [
    ['09', '30', '00'],
    ['14', '57', '00'],
  ],
};
/** One provider has names of its own for them, and counts in percent. */
const timesOfJN: Param = { ...times, name: ['StartTime', 'EndTime'] };
const rate: Param = {
  ...{ name: 'ParticipationRate', label: '参与率', component: 'algo:number', isEmptyNotSend: true },
  ...{ max: 50, unit: 100, tag: '%' },
};
const { unit: _inPercent, ...rateOfJN } = rate;
const style: Param = {
  ...{ name: 'Style', label: '执行风格', component: 'algo:style', value: '2' },
  options: [
    { val: '1', text: '保守' },
    { val: '2', text: '中性' },
    { val: '3', text: '激进' },
  ],
};

const offset: Param = {
  ...{ name: 'PriceOffset', label: '价格偏移', component: 'algo:offset', isEmptyNotSend: true },
};

/** Those that trade within the day have screens of their own. */
const known = new Map<string, { name: string; params: readonly Param[] }>(
  Object.entries(QXAlgoType)
    .filter(([, type]) => !T0STRATEGYAlgoTypeList.includes(type))
    .map(([name, type]) => {
      const [begins, share] = name.startsWith('JN') ? [timesOfJN, rateOfJN] : [times, rate];
      const more = name.includes('POV')
        ? [{ ...share, required: true, value: '10' }]
        : name.includes('VWAP')
          ? [share]
          : [];
      return [
        type,
        { name: name.replaceAll('_', ' '), params: [begins, ...more, ...(name === 'JN_IS' ? [style, offset] : [])] },
      ];
    }),
);

/** All of them. */
export const allDescriptions = (): TradeRow[] => [...known.keys()].flatMap(algorithmDescriptions);

/** Of one algorithm, as terminals draw their forms from it. */
export function algorithmDescriptions(type: string): TradeRow[] {
  const algorithm = known.get(type);
  return algorithm ? [{ config_type: type, config_info: JSON.stringify({ permission: algorithm.params }) }] : [];
}

export function isAlgorithmic({ instrsubtype }: TradeRow): boolean {
  return instrsubtype === instr_sub_type_const.algo;
}

/** Why an algorithm can't have an instruction, or "". */
export function algorithmRefusal(line: TradeRow, now: number): string {
  const type = textOf(line.strategy_id || '');
  if (!isAlgorithmic(line)) return type ? `指令类型不是算法指令，不能指定算法${type}` : '';
  const algorithm = known.get(type);
  if (!algorithm) return `未知的算法：${type || '未指定'}`;
  const { name, params } = algorithm;
  const given = paramsOf(line);
  if (!given) return `${name}：缺少算法参数`;
  // files may tell more than forms ask
  const inFiles = Object.values(algoParamNames(type));
  const names = new Set(['strategy_id', 'hidden', ...params.flatMap((param) => param.name), ...inFiles]);
  const strange = Object.keys(given).find((key) => !names.has(key));
  if (strange) return `${name}：未知的参数${strange}`;
  const meant = textOf(given.strategy_id || type);
  if (meant !== type) return `${name}：参数属于另一算法${meant}`;
  for (const param of params) {
    for (const key of [param.name].flat()) {
      const value = textOf(given[key]);
      if (!isRight(param, value)) return `${name}：参数${key}${value ? `有误（${value}）` : '未填写'}`;
    }
  }
  const [[begins, ends], [start, end]] = [timesIn(given), params[0]!.name];
  if (ends <= begins) return `${name}：参数${end}须晚于${start}`;
  return ends <= now ? `${name}：参数${end}已过` : '';
}

function isRight({ component, required, options, max, unit = 1 }: Param, value: string): boolean {
  if (!value) return !required;
  if (component === 'algo:duration') return momentOf(value) > 0;
  if (component === 'algo:offset') return Number.isFinite(Number(value));
  if (options) return options.some(({ val }) => val === value);
  return Number(value) > 0 && (max === undefined || Number(value) <= max / unit);
}

/** An instruction while its algorithm works on it. */
export interface Work {
  readonly instr: InstrRow;
  readonly user: Trader;
  readonly price: number;
  readonly slices: readonly Slice[];
  readonly ends: number;
  last?: Slice;
  /** Its user has stopped it for now. */
  isResting?: boolean;
}

/** From `at` on so much of the instruction is to be ordered in all. */
interface Slice {
  readonly at: number;
  readonly sum: number;
}

const MOST_SLICES = 10;

/** Evenly over what is left of the time, in whole units. */
export function slicesOf(instr: TradeRow, qty: number, unit: number, now: number): Pick<Work, 'slices' | 'ends'> {
  const [from, ends] = timesIn(paramsOf(instr)!);
  const begins = Math.max(now, from);
  const before = Number(instr.orderqty);
  const count = Math.max(1, Math.min(MOST_SLICES, Math.floor(qty / unit)));
  const slices = Array.from({ length: count }, (_, at) => {
    const part = at + 1 === count ? qty : Math.floor((qty * (at + 1)) / count / unit) * unit;
    return { at: begins + ((ends - begins) * at) / count, sum: before + part };
  });
  return { slices, ends };
}

function paramsOf({ paramvaluestk }: TradeRow): TradeRow | undefined {
  try {
    const { StkAlgoParam: params } = JSON.parse(textOf(paramvaluestk)) as TradeRow;
    return isRecord(params) ? params : undefined;
  } catch {
    return undefined;
  }
}

/** As the firm tells them of the instruction. */
export function algorithmTimes(instr: TradeRow): TradeRow {
  const given = paramsOf(instr) ?? {};
  return { algo_starttime: given.TimeStart ?? given.StartTime, algo_endtime: given.TimeEnd ?? given.EndTime };
}

const timesIn = (given: TradeRow): [begins: number, ends: number] => [
  momentOf(given.TimeStart ?? given.StartTime),
  momentOf(given.TimeEnd ?? given.EndTime),
];

/** Of "20240105-09:30:00"; 0 when it is none. */
function momentOf(text: unknown): number {
  const [, year, month, day, ...time] = /^(\d{4})(\d\d)(\d\d)-(\d\d):(\d\d):(\d\d)$/.exec(textOf(text)) ?? [];
  if (!year) return 0;
  const moment = new Date(
    Number(year),
    Number(month) - 1,
    Number(day),
    ...(time.map(Number) as [number, number, number]),
  );
  return formatDate('yyyyMMdd-hh:mm:ss', moment) === text ? moment.getTime() : 0;
}
