import { mul, toFixed } from '../decimal';
import {
  FTQXAlgoTypeList,
  HXQXAlgoTypeList,
  JNQXAlgoTypeList,
  JNSUPPORTFILEQXAlgoTypeList,
  KFQXAlgoTypeList,
  PriceMode,
  T0STRATEGYAlgoTypeList,
  XTQXAlgoTypeList,
} from '../vocabulary/codes';
import { type TradeRow, textOf } from './row';

// What each algorithm calls the columns of an order file, and how it wants their values.

type Names = Readonly<Record<string, string>>;

export interface AlgoFamily {
  readonly types: readonly string[];
  readonly names: Names;
  /** It decides about the price itself. */
  readonly isUnpriced?: true;
  /** What it wants for "1" and for all else. */
  readonly switches?: { readonly names: readonly string[]; readonly on: string; readonly off: string };
}

const same = (...names: string[]): Names => Object.fromEntries(names.map((name) => [name, name]));

const ofDayTrading: AlgoFamily = {
  types: T0STRATEGYAlgoTypeList,
  names: { sell_type: 'sellType', buy_type: 'buyType', ...same('remark') },
  isUnpriced: true,
};

const families: readonly AlgoFamily[] = [
  {
    types: JNQXAlgoTypeList,
    names: {
      ...{ start_time: 'StartTime', end_time: 'EndTime', limit_action: 'OrderStrategyParam', algo_style: 'Style' },
      ...{ softlimit_base: 'SoftLimitBase', softlimit_type: 'SoftLimitType', softlimit_offset: 'SoftLimitOffset' },
      ...{ max_amt: 'MaxSendAmount', min_amt: 'MinSendAmount', part_rate: 'ParticipationRate' },
    },
  },
  {
    types: HXQXAlgoTypeList,
    names: {
      ...{ limit_action: 'limit_action', part_rate: 'participation_rate', after_action: 'after_action' },
      ...same('remark', 'splitAmount', 'enableOpenAuction', 'povOpen', 'maxPovOpen'),
    },
    switches: { names: ['limit_action', 'after_action'], on: 'True', off: 'False' },
  },
  { types: KFQXAlgoTypeList, names: { limit_action: 'LimitAction', after_action: 'AfterAction' } },
  {
    types: FTQXAlgoTypeList,
    names: { after_action: 'ExpireContinue', reach_limit_continue: 'ReachLimitContinue', min_amt: 'MinAmount' },
    isUnpriced: true,
    switches: { names: ['ReachLimitContinue', 'ExpireContinue'], on: 'Yes', off: 'No' },
  },
  {
    types: XTQXAlgoTypeList,
    names: { limit_action: 'TradeTypeForOwnHiLow', part_rate: 'PartRate', min_amt: 'MinAmount' },
  },
  ofDayTrading,
];

/** Other algorithms are told when to begin and to end, and nothing else. */
const plain: AlgoFamily = { types: [], names: {} };
const byType = new Map(families.flatMap((family) => family.types.map((type) => [type, family] as const)));
const times = { start_time: 'TimeStart', end_time: 'TimeEnd' } as const;
const inPercent = new Set<string>(JNSUPPORTFILEQXAlgoTypeList);

export const algoFamilyOf = (type: string): AlgoFamily => byType.get(type) ?? plain;

/** The algorithm's name for each column that it takes. */
export const algoParamNames = (type: string): Names => ({ ...times, ...algoFamilyOf(type).names });

export interface StkAlgoParam {
  readonly price_mode: string;
  readonly price: string;
  readonly params: TradeRow;
}

/** `today` as YYYYMMDD. */
export function toStkAlgoParam(row: TradeRow, today: string): StkAlgoParam {
  const type = textOf(row['algo_type']);
  const { isUnpriced, switches } = algoFamilyOf(type);
  const sent = (column: string, name: string, value: string): string => {
    if (column in times) return `${today}-${value.replace(/^(..)(..)(..)$/, '$1:$2:$3')}`;
    if (switches?.names.includes(name)) return Number(value) === 1 ? switches.on : switches.off;
    return name === 'ParticipationRate' && inPercent.has(type) ? toFixed(mul(value, 100), 2) : value;
  };
  const params = Object.entries(algoParamNames(type)).flatMap(([column, name]) => {
    const value = textOf(row[column]);
    return value ? [[name, sent(column, name, value)]] : [];
  });
  const price = isUnpriced ? '0' : textOf(row['algo_price']);
  return {
    price_mode: Number(price) === 0 ? PriceMode.ANY_PRICE : PriceMode.LIMIT_PRICE,
    price,
    params: Object.fromEntries(params),
  };
}
