/*
 * Builds new rule records from old ones without changing the old, so that a rule from before an
 * edit can still be compared with the edited one. Small functions replace one part each, and those
 * for factors and denominators put them together with keys and defaults from the catalog. The
 * category that a factor row sets in `risk_info` is read back by `riskTypeOf`, so a rule needs a
 * factor before a denominator can follow that factor's direction. The checks change nothing: they
 * answer with a text for the user, or '' where there is nothing to say.
 */
import {
  FOR_ALL,
  type RiskParam,
  type RiskRule,
  riskScope,
  riskSource,
  riskTypes,
  splitList,
  typeOfForm,
} from '@ob/trade';
import { withSingleScope } from './factor-checks';
import { createRiskFactorParam, DIRECTION, type FactorCatalog, type FactorRow, type Indicator } from './factors';

// What the form does to a rule. It works on the stored record: what the user doesn't touch stays as the firm has it.

export interface NewRule {
  readonly summary: string;
  readonly ctrl_fund_pro: string;
  readonly status: string;
}

/**
 * The category stays open, with '' and 0, until `withFactor` takes it from the first row. Both
 * product fields start with the same list, as `withProducts` keeps them.
 */
export const emptyRule = ({ summary, ctrl_fund_pro, status }: NewRule, orgid: string): RiskRule => ({
  risk_id: 0,
  risk_info: {
    ...{ orgid, risk_type: '', risk_form: 0, summary, status, risk_source: riskSource.admin, remark: '' },
  },
  risk_account_ctrl_param: { ctrl_onoff: riskScope.single, ctrl_fund_pro, ctrl_fund: ctrl_fund_pro },
  risk_param: [],
  risk_ctrl: [],
  risk_condition: {
    ...{ effect_begindate: 0, effect_enddate: 0, effect_begintime: 0, effect_endtime: 0 },
    ...{ action_condition: '', action_minvalue: '', action_sign1: '', action_maxvalue: '', action_sign2: '' },
  },
  risk_param_deno: { risk_factor_param: [] },
});

/**
 * Factors, steps, denominator and condition come along; name, status and products are the given
 * ones. Without `risk_id` 0 the copy would be saved over the rule it was made from.
 */
export const copyOf = (rule: RiskRule, given: NewRule): RiskRule =>
  withProducts(
    { ...withInfo(rule, { summary: given.summary, status: given.status }), risk_id: 0 },
    given.ctrl_fund_pro,
  );

export const withInfo = (rule: RiskRule, info: Partial<RiskRule['risk_info']>): RiskRule => ({
  ...rule,
  risk_info: { ...rule.risk_info, ...info },
});

export const withProducts = (rule: RiskRule, products: string): RiskRule => ({
  ...rule,
  risk_account_ctrl_param: { ...rule.risk_account_ctrl_param, ctrl_fund_pro: products, ctrl_fund: products },
});

export const withCondition = (rule: RiskRule, condition: Partial<RiskRule['risk_condition']>): RiskRule => ({
  ...rule,
  risk_condition: { ...rule.risk_condition, ...condition },
});

export const riskTypeOf = (rule: RiskRule) => typeOfForm(rule.risk_info.risk_form);

/** At a place, or behind the others. */
export function withFactor(
  rule: RiskRule,
  row: FactorRow,
  place: number | undefined,
  catalog: FactorCatalog,
): RiskRule {
  const param = createRiskFactorParam(row, catalog.keyOf(row.riskType));
  // Place 0 is the first row, so only undefined means "behind the others". `with` throws a
  // RangeError for a place that the list doesn't have.
  const risk_param = place === undefined ? [...rule.risk_param, param] : rule.risk_param.with(place, param);
  const { risk_form } = riskTypes[row.riskType];
  return { ...withInfo(rule, { risk_type: row.riskType, risk_form: Number(risk_form) }), risk_param };
}

/** A rule that counts nothing has neither denominator nor steps. */
export function withoutFactor(rule: RiskRule, place: number): RiskRule {
  const risk_param = rule.risk_param.toSpliced(place, 1);
  if (risk_param.length) return { ...rule, risk_param };
  // Steps and denominator would have nothing left to measure once the last factor is gone. The
  // category in `risk_info` stays until another row sets it.
  return { ...withSingleScope(rule), risk_param, risk_ctrl: [], risk_param_deno: { risk_factor_param: [] } };
}

export function withDenominator(rule: RiskRule, option: Indicator | undefined, catalog: FactorCatalog): RiskRule {
  // The empty list is what "no denominator" looks like in the record; `denominatorQuestion` tells
  // by its length.
  return { ...rule, risk_param_deno: { risk_factor_param: option ? paramsOf(rule, option, catalog) : [] } };
}

function paramsOf(rule: RiskRule, option: Indicator, catalog: FactorCatalog): RiskParam['risk_factor_param'] {
  const letter = riskTypeOf(rule);
  const [first] = rule.risk_param;
  // Undefined when the firm no longer knows the first factor; the direction then falls back to
  // '1'.
  const factor = letter && first && catalog.transformFactorToTableData(first, letter)?.factor;
  const direction = factor && catalog.parametersOf(factor).find(({ paramname }) => paramname === DIRECTION);
  // The direction follows the default that the firm gives for the first factor's direction, not
  // what was chosen in its row. All other parameters take the denominator's own defaults.
  return catalog.parametersOf(option).map(({ param_id, paramname, defaultvalue }) => ({
    factor_key: param_id,
    factor_value: paramname === DIRECTION ? direction?.defaultvalue || '1' : defaultvalue,
  }));
}

/** What choosing a denominator would change besides; '' where nothing is to be asked. */
export function denominatorQuestion(rule: RiskRule, option: Indicator | undefined): string {
  const isJoint = rule.risk_account_ctrl_param.ctrl_onoff === riskScope.joint;
  // Asked first, since this concerns rules without steps too.
  if (option?.support_range === '0' && isJoint) return `${option.detail_name}分母指标不支持多产品联合控制`;
  const had = rule.risk_param_deno.risk_factor_param.length > 0;
  // Steps are stored as parts with a denominator and as plain values without: 0.05 is 5% in one
  // and 0.05 in the other. Only going from one kind to the other makes them meaningless, so
  // swapping two denominators asks nothing.
  if (!rule.risk_ctrl.length || had === Boolean(option)) return '';
  return option ? '选择分母指标后将清空已有分档信息' : '删除分母指标后将清空已有分档信息';
}

/** After the user has said yes to that question. */
export const withDenominatorAsked = (rule: RiskRule, option: Indicator | undefined, catalog: FactorCatalog) => {
  const cleared = withDenominator({ ...rule, risk_ctrl: [] }, option, catalog);
  return option?.support_range === '0' ? withSingleScope(cleared) : cleared;
};

/** Why a condition would never be met, or ''. */
export function neverInForce(condition: RiskRule['risk_condition']): string {
  const { effect_begintime: from, effect_endtime: to, action_minvalue: least, action_maxvalue: most } = condition;
  // An end of 0 is no end, so any beginning fits. Times are numbers like 210000, and equal ones
  // pass.
  if (to && from > to) return '生效开始时间不能晚于结束时间';
  // The limits are texts: compared as such, '10' would be less than '9'. An empty one leaves its
  // side open.
  return least && most && Number(least) > Number(most) ? '条件范围的下限不能大于上限' : '';
}

export interface ClockTime {
  readonly hour: string;
  readonly min: string;
  readonly second: string;
}

/** 3000 is half past midnight; nothing is the whole day. */
export function effectTimeToObj(time: unknown, end: 'begin' | 'end'): ClockTime {
  const given = Number(time) ? String(time) : end === 'end' ? '235959' : '0';
  // A number has lost its leading zeros: 93000 has to become '093000' before it is cut into 09, 30
  // and 00.
  const text = given.padStart(6, '0');
  return { hour: text.slice(0, 2), min: text.slice(2, 4), second: text.slice(4, 6) };
}

/** Whether a rule counts for a product. */
export const isFor = (ctrl_fund_pro: string, fundid: string): boolean =>
  ctrl_fund_pro === FOR_ALL || splitList(ctrl_fund_pro).includes(fundid);

export interface RelatedPair {
  readonly risk_id_1: string;
  readonly risk_id_2: string;
}

/**
 * Pairs hold their numbers as text, while a rule's `risk_id` is a number; hence `String`.
 */
export const pairOf = (pairs: readonly RelatedPair[], id: unknown): RelatedPair | undefined =>
  pairs.find(({ risk_id_1, risk_id_2 }) => risk_id_1 === String(id) || risk_id_2 === String(id));

/** Rules that are switched together count for the same products. */
export function checkIsRelatedRiskModified(pairs: readonly RelatedPair[], loaded: RiskRule, edited: RiskRule): boolean {
  if (!pairOf(pairs, edited.risk_id)) return false;
  // Sorted, so that '5,12' and '12,5' are the same products and a mere change of order isn't
  // reported.
  const productsOf = (rule: RiskRule) => splitList(rule.risk_account_ctrl_param.ctrl_fund_pro).toSorted().join();
  return productsOf(loaded) !== productsOf(edited);
}

/** Why two rules can't be switched together. */
export function checkRelated({ risk_id_1, risk_id_2 }: RelatedPair): string {
  // Empty choices come first: two of them would otherwise be reported as the same rule chosen
  // twice.
  if (!risk_id_1) return '关联风控1未选择风控，请您确认核实';
  if (!risk_id_2) return '关联风控2未选择风控，请您确认核实';
  return risk_id_1 === risk_id_2 ? '关联风控2所选风控指标与关联风控1一致，请您确认核实' : '';
}
