import type { TradeRow } from '../../../base/core/common/trade/row';
import { type RuleType, riskTypes } from '../../../base/risk/common/rule';

// What a rule can count at this firm, as it describes it to who makes rules. It offers nothing that it doesn't enforce.

/** Which of a factor's parameters is which. */
export const factorKey = {
  /** The indicator itself. */
  indicator: { A: 'A10000', F: 'F10000', I: 'I10000', B: 'B10000' },
  denominator: { A: 'A20000', F: 'F20000', I: '', B: 'B20000' },
  /** Which securities count: the number of a class. */
  stockClass: '021000',
  /** Each security for itself, or all of the class together. */
  summary: '021001',
  /** Whether a factor is added or taken away. */
  direction: '021002',
  side: '021003',
  persons: 'F11020',
  personsWay: 'F11021',
  period: 'F11010',
  lastDays: 'F11011',
  fromDay: 'F11012',
  toDay: 'F11013',
} as const;

/** Indicators by their codes, and what they can be a part of. */
export const indicator = {
  holdValue: '010101',
  orderAmount: '020101',
  orderQuantity: '020102',
  blacklist: '030101',
  whitelist: '030102',
  singleAmount: '040101',
  singleQuantity: '040102',
} as const;
export const denominator = {
  A: { product: '010201' },
  F: { product: '020201' },
  B: { product: '040201', account: '040202' },
} as const;

interface Parameter {
  readonly param_id: string;
  readonly paramname: string;
  readonly dictitem: string;
  readonly defaultvalue: string;
}

const parameter = (param_id: string, paramname: string, dictitem = '', defaultvalue = ''): Parameter => ({
  ...{ param_id, paramname, dictitem, defaultvalue },
});

const stockClass = parameter(factorKey.stockClass, '证券分类', '@stockclass');
const summary = parameter(factorKey.summary, '汇总方式', '1|单一证券;2|证券合计', '1');
const direction = parameter(factorKey.direction, '因子方向', '1|+(加上);-1|-(减去)', '1');
const side = parameter(factorKey.side, '买卖方向', '@|全部;B|买入;S|卖出', '@');
const traded = [
  ...[direction, stockClass, summary],
  parameter(factorKey.persons, '人员控制', '@userlist', '@'),
  parameter(factorKey.personsWay, '人员方式', '1|按人员合计;2|按单个人员', '1'),
  parameter(factorKey.period, '累计方式', '0|单笔;1|当日累计;2|连续N个自然日;3|每月固定日期', '0'),
  parameter(factorKey.lastDays, '连续自然日'),
  parameter(factorKey.fromDay, '开始日期'),
  parameter(factorKey.toDay, '结束日期'),
  side,
];

interface Indicator {
  readonly type: RuleType;
  readonly code: string;
  readonly name: string;
  readonly parameters: readonly Parameter[];
  /** Whether several products can be counted together. */
  readonly isJoint?: boolean;
  readonly remark?: string;
}

const indicators: readonly Indicator[] = [
  {
    ...{ type: 'A', code: indicator.holdValue, name: '持仓市值', isJoint: true },
    ...{ parameters: [direction, stockClass, summary], remark: '产品全部账户的持仓市值，含未成交的买入委托' },
  },
  { type: 'F', code: indicator.orderAmount, name: '委托金额', isJoint: true, parameters: traded },
  { type: 'F', code: indicator.orderQuantity, name: '委托数量', isJoint: true, parameters: traded },
  { type: 'I', code: indicator.blacklist, name: '交易方向黑名单', parameters: [stockClass, side] },
  { type: 'I', code: indicator.whitelist, name: '交易方向白名单', parameters: [stockClass, side] },
  { type: 'B', code: indicator.singleAmount, name: '单笔指令金额', parameters: [stockClass, side] },
  { type: 'B', code: indicator.singleQuantity, name: '单笔指令数量', parameters: [stockClass, side] },
];

const denominators: readonly Omit<Indicator, 'parameters'>[] = [
  { type: 'A', code: denominator.A.product, name: '产品净资产', isJoint: true },
  { type: 'F', code: denominator.F.product, name: '产品净资产', isJoint: true },
  { type: 'B', code: denominator.B.product, name: '产品净资产' },
  { type: 'B', code: denominator.B.account, name: '账户净资产' },
];

/** Of an indicator, or nothing when rules of this kind don't have it. */
export const indicatorOf = (type: string, code: string): Indicator | undefined =>
  indicators.find((one) => one.type === type && one.code === code);
export const denominatorOf = (type: string, code: string): Omit<Indicator, 'parameters'> | undefined =>
  denominators.find((one) => one.type === type && one.code === code);

const known = ({ type, code }: Pick<Indicator, 'type' | 'code'>, toolbar_type: '0' | '1'): TradeRow => ({
  ...{ risk_form: riskTypes[type].risk_form, risk_type: type, detail_type: code, toolbar_type },
});

const indicatorRow = (told: Omit<Indicator, 'parameters'>, toolbar_type: '0' | '1'): TradeRow => ({
  ...{ ...known(told, toolbar_type), detail_name: told.name, remark: told.remark ?? '', factor_type: told.type },
  support_range: told.isJoint ? '1' : '0',
});

/** The indicators, and behind them the parameters of each. The first of these names the indicator itself. */
export const factorTables = (): [indicators: TradeRow[], parameters: TradeRow[]] => [
  [...indicators.map((one) => indicatorRow(one, '0')), ...denominators.map((one) => indicatorRow(one, '1'))],
  [
    ...indicators.flatMap((one) =>
      [parameter(factorKey.indicator[one.type], '因子指标', '', one.code), ...one.parameters].map((told, dispsno) => ({
        ...{ ...known(one, '0'), ...told, dispsno, status: '0', datatype: 'C' },
      })),
    ),
    ...denominators.map((one) => ({
      ...{ ...known(one, '1'), ...parameter(factorKey.denominator[one.type], '分母指标', '', one.code) },
      ...{ dispsno: 0, status: '0', datatype: 'C' },
    })),
  ],
];
