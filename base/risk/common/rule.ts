import { isRecord, numberOf, recordsIn, type TradeRow, textOf } from '../../core/common/trade/row';

// A risk rule, as the firm keeps it and as who makes it sends it: what is counted (its factors), perhaps as a part of something
// else (its denominator), and from which steps on users are warned or stopped. Steps of a rule with a denominator are parts:
// 0.05 is 5 %, which only the form says.

/** What kind of factor a rule counts. A rule has one kind. */
export type RuleType = 'A' | 'F' | 'I' | 'B';

export const riskTypes: Readonly<Record<RuleType, { readonly risk_form: string; readonly caption: string }>> = {
  A: { risk_form: '1', caption: '持仓类' },
  F: { risk_form: '2', caption: '交易类' },
  I: { risk_form: '3', caption: '买卖控制类' },
  B: { risk_form: '4', caption: '事中类' },
};

export const typeOfForm = (risk_form: unknown): RuleType | undefined =>
  (Object.keys(riskTypes) as RuleType[]).find((type) => riskTypes[type].risk_form === textOf(risk_form));

/** How a value is held against a step. Two of them go up, two down. */
export const riskComparisons = {
  1: { sign: '>', isUp: true, isReached: (value: number, step: number) => value > step },
  2: { sign: '<', isUp: false, isReached: (value: number, step: number) => value < step },
  3: { sign: '≥', isUp: true, isReached: (value: number, step: number) => value >= step },
  4: { sign: '≤', isUp: false, isReached: (value: number, step: number) => value <= step },
} as const;
export type RiskDirection = keyof typeof riskComparisons;

export const comparisonOf = (direction: unknown): (typeof riskComparisons)[RiskDirection] | undefined =>
  riskComparisons[Number(direction) as RiskDirection];

/** As `risk_info.status` has it. */
export const riskStatus = { on: '0', off: '1' } as const;
/** Rules of administrators can be changed, those of the system can't. */
export const riskSource = { system: 0, admin: 1 } as const;
/** As `ctrl_onoff` has it: each product for itself, or all of them together. */
export const riskScope = { single: 0, joint: 1 } as const;
/** Instead of products, classes or users: all of them. */
export const FOR_ALL = '@';

/** `action_condition`: what has to lie between two values. */
export const riskConditions = { unitValue: '050201' } as const;

export interface RiskFactorParam {
  factor_key: string;
  factor_value: string;
}

/** One factor, or the denominator. */
export interface RiskParam {
  risk_factor_param: RiskFactorParam[];
}

export interface RiskStep {
  compare_direction: number;
  ctrl_value: number;
  /** As `riskDetailAction` has it: 2 warns, 3 forbids. */
  action: number;
  ctrl_name: string;
}

export interface RiskRule {
  /** 0: not saved yet. */
  risk_id: number;
  risk_info: {
    orgid: string;
    risk_type: string;
    risk_form: number;
    /** Its name. */
    summary: string;
    status: string;
    risk_source: number;
    remark: string;
  };
  risk_account_ctrl_param: {
    ctrl_onoff: number;
    /** "@", or the numbers of products by commas. */
    ctrl_fund_pro: string;
    ctrl_fund: string;
  };
  risk_param: RiskParam[];
  risk_ctrl: RiskStep[];
  risk_condition: {
    /** As 20261231; 0 for always. */
    effect_begindate: number;
    effect_enddate: number;
    /** As 93000. */
    effect_begintime: number;
    effect_endtime: number;
    /** A value that has to lie between two others for the rule to count; "" for none. */
    action_condition: string;
    action_minvalue: string;
    action_sign1: string;
    action_maxvalue: string;
    action_sign2: string;
  };
  /** Without parameters: none. */
  risk_param_deno: RiskParam;
}

/**
 * What a request or an answer has of a rule. Answers have each part as a text. A rule is saved with its status as it stands
 * here, "0"; only the switch names it by the number of its character, 48. What else the firm keeps in a part stays there: who saves a rule sends it whole.
 */
export function readRiskRule(row: TradeRow): RiskRule {
  const { risk_info, risk_account_ctrl_param, risk_condition, ...others } = knownOf(row);
  return {
    ...others,
    risk_info: { ...recordIn(partOf(row, 'risk_info')), ...risk_info },
    risk_account_ctrl_param: { ...recordIn(partOf(row, 'risk_account_ctrl_param')), ...risk_account_ctrl_param },
    risk_condition: { ...recordIn(partOf(row, 'risk_condition')), ...risk_condition },
  };
}

/** Whether two of them say the same, in whatever order and whatever else the firm keeps with one. */
export const isSameRule = (one: RiskRule, other: RiskRule): boolean =>
  JSON.stringify(knownOf({ ...one })) === JSON.stringify(knownOf({ ...other }));

function partOf(row: TradeRow, name: string): unknown {
  const value = row[name];
  return typeof value === 'string' && value ? JSON.parse(value) : value;
}

function knownOf(row: TradeRow): RiskRule {
  const part = (name: string) => partOf(row, name);
  const record = (name: string): TradeRow => recordIn(part(name));
  const [info, account, condition] = [record('risk_info'), record('risk_account_ctrl_param'), record('risk_condition')];
  const conditionText = (name: string) => textOf(condition[name]);
  const conditionNumber = (name: string) => numberOf(condition[name]) || 0;
  return {
    risk_id: numberOf(row['risk_id']) || 0,
    risk_info: {
      ...{ orgid: textOf(info['orgid']), risk_type: textOf(info['risk_type']), summary: textOf(info['summary']) },
      ...{ risk_form: numberOf(info['risk_form']) || 0, status: letterOf(info['status']) },
      ...{ risk_source: numberOf(info['risk_source']) || 0, remark: textOf(info['remark']) },
    },
    risk_account_ctrl_param: {
      ctrl_onoff: numberOf(account['ctrl_onoff']) || 0,
      ...{ ctrl_fund_pro: textOf(account['ctrl_fund_pro']), ctrl_fund: textOf(account['ctrl_fund']) },
    },
    risk_param: recordsIn(part('risk_param')).map(paramOf),
    risk_ctrl: recordsIn(part('risk_ctrl')).map((step) => ({
      compare_direction: numberOf(step['compare_direction']) || 0,
      ...{ ctrl_value: numberOf(step['ctrl_value']), action: numberOf(step['action']) || 0 },
      ctrl_name: textOf(step['ctrl_name']),
    })),
    risk_condition: {
      ...{ effect_begindate: conditionNumber('effect_begindate'), effect_enddate: conditionNumber('effect_enddate') },
      ...{ effect_begintime: conditionNumber('effect_begintime'), effect_endtime: conditionNumber('effect_endtime') },
      ...{ action_condition: conditionText('action_condition'), action_minvalue: conditionText('action_minvalue') },
      ...{ action_sign1: conditionText('action_sign1'), action_maxvalue: conditionText('action_maxvalue') },
      action_sign2: conditionText('action_sign2'),
    },
    risk_param_deno: paramOf(record('risk_param_deno')),
  };
}

const recordIn = (value: unknown): TradeRow => (isRecord(value) ? value : {});

const paramOf = (param: TradeRow): RiskParam => ({
  risk_factor_param: recordsIn(param['risk_factor_param']).map(({ factor_key, factor_value }) => ({
    ...{ factor_key: textOf(factor_key), factor_value: textOf(factor_value) },
  })),
});

/** "0" or the number of its character, 48. */
export function letterOf(value: unknown): string {
  const code = Number(value);
  return code > 9 ? String.fromCharCode(code) : textOf(value);
}

/** The value of a factor's parameter. */
export const paramIn = ({ risk_factor_param }: RiskParam, key: string): string | undefined =>
  risk_factor_param.find(({ factor_key }) => factor_key === key)?.factor_value;
