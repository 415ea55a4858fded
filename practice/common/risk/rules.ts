/*
 * Keeps risk rules in memory, in a map by number, and lets a change through only after its checks.
 * The map starts with the seeds at the end. save, remove, switch and relate first ask barred
 * whether the officer may touch a stored rule; save then runs fault, which hands the details to
 * factorFault, stepsFault and conditionFault. Checks answer '' when nothing is wrong and otherwise
 * a message for the user, and the first message ends the call before anything is written. The
 * related pairs are kept beside the map and restrict what remove and switch accept.
 */
import type { TradeRow } from '../../../base/core/common/trade/row';
import { riskDetailAction } from '../../../base/core/common/vocabulary/codes';
import {
  comparisonOf,
  FOR_ALL,
  paramIn,
  type RiskParam,
  type RiskRule,
  type RiskStep,
  type RuleType,
  riskConditions,
  riskScope,
  riskSource,
  riskStatus,
  riskTypes,
} from '../../../base/risk/common/rule';
import { ALL_SECURITIES, BLACKLIST, type StockClasses } from './classes';
import { denominator, denominatorOf, factorKey, indicator, indicatorOf } from './factors';

// The firm's risk rules. What is wrong with one is said when it is saved, so that no order meets a rule that can't be read.

/** Who asks: his organisation, and the products that he may make rules for. */
export interface Officer {
  readonly orgid: string;
  readonly isAdmin: boolean;
  /**
   * Numbers, while a rule holds its products as comma-separated text, so fault converts each part
   * before looking it up here. A rule for FOR_ALL skips the lookup.
   */
  readonly funds: ReadonlySet<number>;
  readonly users: ReadonlySet<number>;
}

/**
 * Which of the two comes first doesn't matter: partnerOf looks on both sides.
 */
export interface RelatedPair {
  readonly risk_id_1: number;
  readonly risk_id_2: number;
}

const MOST_NAME = 50;
const { warn, ban } = riskDetailAction;

export class RiskRules {
  private readonly all = new Map<number, RiskRule>();
  private related: readonly RelatedPair[] = [];
  private last = 0;

  constructor(private readonly classes: StockClasses) {
    // Numbers follow the order of the seeds, 1 to 4, so the first rule saved gets 5. Seeds are
    // stored without passing through fault. They are declared below the class, so an instance can
    // only be made once the whole module has been evaluated.
    for (const rule of seeds) this.all.set(++this.last, { ...rule, risk_id: this.last });
  }

  get(risk_id: number): RiskRule | undefined {
    return this.all.get(risk_id);
  }

  /** Those that hold orders. */
  active(): RiskRule[] {
    return [...this.all.values()].filter(({ risk_info }) => risk_info.status === riskStatus.on);
  }

  /**
   * Rules of FOR_ALL are listed for every organisation. is_edit repeats the condition in barred,
   * so change both together, or the list will offer edits that save refuses.
   */
  rows({ orgid, isAdmin }: Officer): TradeRow[] {
    return [...this.all.values()]
      .filter(({ risk_info }) => risk_info.orgid === orgid || risk_info.orgid === FOR_ALL)
      .map(({ risk_id, risk_info, risk_account_ctrl_param: { ctrl_fund_pro, ctrl_onoff } }) => ({
        ...{ risk_id, ...risk_info, ctrl_fund_pro, ctrl_onoff },
        is_edit: isAdmin && risk_info.orgid === orgid && risk_info.risk_source === riskSource.admin ? '1' : '0',
      }));
  }

  /** Saves a new rule, or one that is there. Gives its number, or why it can't be. */
  save(rule: RiskRule, officer: Officer): number | string {
    // A risk_id of 0 means a new rule and skips barred. For an existing one barred looks at the
    // stored rule and fault at the incoming one, so sending one's own orgid doesn't open another
    // organisation's rule.
    const unfit = (rule.risk_id && this.barred(rule.risk_id, officer)) || this.fault(rule, officer);
    if (unfit) return unfit;
    // Counted up only after the checks, so a refused rule uses no number. Numbers of deleted rules
    // aren't given out again.
    const risk_id = rule.risk_id || ++this.last;
    this.all.set(risk_id, { ...rule, risk_id });
    return risk_id;
  }

  /** Why it can't be deleted, or ''. */
  remove(risk_id: number, officer: Officer): string {
    const unfit = this.barred(risk_id, officer);
    if (unfit) return unfit;
    // Keeps the pairs from pointing at a rule that is gone. The pair has to be dropped through
    // relate first.
    if (this.partnerOf(risk_id)) return '该风控已经关联，请先解除关联';
    this.all.delete(risk_id);
    return '';
  }

  /** All or none. Rules that are related go together. */
  switch(wanted: ReadonlyMap<number, string>, officer: Officer): string {
    // This loop only checks and the next only writes; merging them would leave some rules switched
    // when a later one is refused.
    for (const [risk_id, status] of wanted) {
      const unfit = this.barred(risk_id, officer);
      if (unfit) return unfit;
      if (!Object.values<string>(riskStatus).includes(status)) return `风控状态有误：${status}`;
      const partner = this.partnerOf(risk_id);
      // With 3 and 4 related, a request for 3 alone finds undefined for 4 and is refused; both
      // with the same status pass.
      if (partner && wanted.get(partner) !== status) return `风控${risk_id}与${partner}关联，须同时启停`;
    }
    for (const [risk_id, status] of wanted) {
      const rule = this.all.get(risk_id)!;
      // Stores a copy, so a rule handed out earlier by get or active keeps the status it had then.
      this.all.set(risk_id, { ...rule, risk_info: { ...rule.risk_info, status } });
    }
    return '';
  }

  relatedPairs(): readonly RelatedPair[] {
    return this.related;
  }

  /**
   * The pairs given replace the whole list, so a pair left out is dissolved and an empty list
   * dissolves all of them.
   */
  relate(pairs: readonly RelatedPair[], officer: Officer): string {
    const ids = pairs.flatMap(({ risk_id_1, risk_id_2 }) => [risk_id_1, risk_id_2]);
    const unfit = ids.map((risk_id) => this.barred(risk_id, officer)).find(Boolean);
    if (unfit) return unfit;
    // Also refuses a rule paired with itself: 5 and 5 are two ids but a set of one. partnerOf
    // relies on this when it stops at the first pair found.
    if (new Set(ids).size < ids.length) return '一条风控只能关联一条其他风控';
    this.related = pairs.map(({ risk_id_1, risk_id_2 }) => ({ risk_id_1, risk_id_2 }));
    return '';
  }

  /** The rule that names a class, if there is one. */
  userOf(class_sno: number): RiskRule | undefined {
    // Parameter values are text, hence the conversion. Rules that are switched off count as users
    // of the class too.
    const isNamed = (param: RiskParam) => paramIn(param, factorKey.stockClass) === String(class_sno);
    return [...this.all.values()].find(({ risk_param }) => risk_param.some(isNamed));
  }

  /**
   * Callers test the result for truth, which works because rule numbers start at 1.
   */
  private partnerOf(risk_id: number): number | undefined {
    const pair = this.related.find(({ risk_id_1, risk_id_2 }) => risk_id_1 === risk_id || risk_id_2 === risk_id);
    return pair && (pair.risk_id_1 === risk_id ? pair.risk_id_2 : pair.risk_id_1);
  }

  private barred(risk_id: number, { orgid, isAdmin }: Officer): string {
    const rule = this.all.get(risk_id);
    if (!rule) return `风控${risk_id}不存在，可能已被删除`;
    const isOwn = isAdmin && rule.risk_info.orgid === orgid && rule.risk_info.risk_source === riskSource.admin;
    return isOwn ? '' : `没有修改风控${risk_id}的权限`;
  }

  private fault(rule: RiskRule, officer: Officer): string {
    const { risk_info, risk_param, risk_account_ctrl_param: account } = rule;
    const { summary, risk_type: type, orgid } = risk_info;
    if (!officer.isAdmin || orgid !== officer.orgid) return '没有该机构的风控设置权限';
    if (!summary.trim() || summary.length > MOST_NAME) return `风控名称应为1到${MOST_NAME}个字`;
    // An unknown type gives undefined here and fails as well, so the later lookups by type can
    // rely on the cast.
    if (riskTypes[type as RuleType]?.risk_form !== String(risk_info.risk_form)) return `风控类别有误：${type}`;
    if (!Object.values<string>(riskStatus).includes(risk_info.status)) return `风控状态有误：${risk_info.status}`;
    if (risk_info.risk_source !== riskSource.admin) return '风控来源有误';
    const funds = account.ctrl_fund_pro.split(',');
    const isKnown = account.ctrl_fund_pro === FOR_ALL || funds.every((fund) => officer.funds.has(Number(fund)));
    if (!isKnown) return `产品范围有误：${account.ctrl_fund_pro}`;
    if (!risk_param.length) return '请至少设置一个因子指标';
    const isJoint = account.ctrl_onoff === riskScope.joint;
    // The indicator has to be known for this type, and for joint control both it and the
    // denominator below must allow that.
    const unfit = risk_param.map((param) => this.factorFault(type as RuleType, param, isJoint, officer)).find(Boolean);
    if (unfit) return unfit;
    const deno = denominatorCodeOf(rule);
    if (deno !== undefined) {
      const known = denominatorOf(type, deno);
      if (!known) return `分母指标有误：${deno}`;
      if (isJoint && !known.isJoint) return `${known.name}分母指标不支持多产品联合控制`;
    }
    return stepsFault(rule.risk_ctrl, type) || conditionFault(rule, isJoint);
  }

  private factorFault(type: RuleType, param: RiskParam, isJoint: boolean, { users }: Officer): string {
    const code = paramIn(param, factorKey.indicator[type]) ?? '';
    const known = indicatorOf(type, code);
    if (!known) return `因子指标有误：${code}`;
    if (isJoint && !known.isJoint) return `${known.name}因子不支持多产品联合控制`;
    const period = paramIn(param, factorKey.period);
    for (const { param_id, paramname, dictitem } of known.parameters) {
      const value = paramIn(param, param_id) ?? '';
      // Digits only, so '', '1.5' and '-3' fail before the range is looked at; both ends of the
      // range count.
      const isDay = (last: number) => /^\d+$/.test(value) && Number(value) >= 1 && Number(value) <= last;
      // Each kind of parameter has its own test. The day fields matter only under their period,
      // '2' for lastDays and '3' for fromDay and toDay; otherwise whatever they hold passes. The
      // rest must match the part before '|' of one option: '1|x;2|y' accepts '1' and '2'.
      const isRight =
        param_id === factorKey.stockClass
          ? this.classes.get(Number(value)) !== undefined
          : param_id === factorKey.persons
            ? value === FOR_ALL || value.split(',').every((uid) => users.has(Number(uid)))
            : param_id === factorKey.lastDays
              ? period !== '2' || isDay(MOST_DAYS)
              : param_id === factorKey.fromDay || param_id === factorKey.toDay
                ? period !== '3' || isDay(31)
                : dictitem.split(';').some((option) => option.split('|')[0] === value);
      if (!isRight) return `因子参数“${paramname}”有误：${value}`;
    }
    return '';
  }
}

const MOST_DAYS = 366;

/** Nothing for a rule without one. */
export function denominatorCodeOf({ risk_info, risk_param_deno }: RiskRule): string | undefined {
  return paramIn(risk_param_deno, factorKey.denominator[risk_info.risk_type as RuleType]);
}

/** Of the ways up and down each has one warning and one ban at most. */
function stepsFault(steps: readonly RiskStep[], type: string): string {
  if (!steps.length) return '请至少设置一个分档';
  if (type === 'I' && steps.length > 1) return '开关类风控因子只支持添加一个分档';
  const ways = new Set<string>();
  for (const { compare_direction, ctrl_value, action } of steps) {
    const comparison = comparisonOf(compare_direction);
    if (!comparison || Number.isNaN(ctrl_value)) return `分档有误：${compare_direction} ${ctrl_value}`;
    if (![warn, ban].includes(String(action) as typeof ban)) return `风控操作有误：${action}`;
    // Warning up at 0.2 and ban up at 0.3 make two keys for two steps and pass. Another warning up
    // at 0.25 makes three steps but still two keys, which is refused. Direction codes with the
    // same isUp share a key.
    ways.add(`${comparison.isUp}${action}`);
  }
  return ways.size < steps.length ? '同一个比较方向最多一个预警类分档和一个禁止类分档' : '';
}

function conditionFault({ risk_condition: condition }: RiskRule, isJoint: boolean): string {
  const { action_condition, action_minvalue, action_maxvalue } = condition;
  const [begin, end] = [condition.effect_begindate, condition.effect_enddate];
  // 0 means no limit on that side, so the dates are compared only when both are set. Equal dates
  // pass.
  if (begin && end && begin > end) return '生效日期有误';
  if (condition.effect_endtime && condition.effect_begintime > condition.effect_endtime) return '生效时间有误';
  if (!action_condition) return '';
  if (action_condition !== riskConditions.unitValue) return `生效条件有误：${action_condition}`;
  if (isJoint) return '“产品单位净值”生效条件不支持多产品联合控制';
  // An empty bound is allowed and leaves that side open.
  const isNumber = (text: string) => !text || !Number.isNaN(Number(text));
  return isNumber(action_minvalue) && isNumber(action_maxvalue) ? '' : '生效条件的上下限有误';
}

/**
 * The seeds share this one object, so a condition has to be replaced, not changed in place.
 */
const always = {
  ...{ effect_begindate: 0, effect_enddate: 0, effect_begintime: 0, effect_endtime: 0 },
  ...{ action_condition: '', action_minvalue: '', action_sign1: '', action_maxvalue: '', action_sign2: '' },
};

/**
 * The risk_id of 0 is a placeholder that the constructor overwrites. Without a deno the
 * denominator parameters stay an empty list.
 */
function seed(
  type: RuleType,
  summary: string,
  factor: Readonly<Record<string, string>>,
  steps: readonly (readonly [action: string, ctrl_value: number])[],
  { deno = '', status = riskStatus.off, source = riskSource.admin }: SeedMore = {},
): RiskRule {
  const params = (values: Readonly<Record<string, string>>): RiskParam => ({
    risk_factor_param: Object.entries(values).map(([factor_key, factor_value]) => ({ factor_key, factor_value })),
  });
  return {
    risk_id: 0,
    risk_info: {
      ...{ orgid: '1001', risk_type: type, risk_form: Number(riskTypes[type].risk_form), summary, status },
      ...{ risk_source: source, remark: '' },
    },
    risk_account_ctrl_param: { ctrl_onoff: riskScope.single, ctrl_fund_pro: FOR_ALL, ctrl_fund: FOR_ALL },
    risk_param: [params(factor)],
    risk_ctrl: steps.map(([action, ctrl_value]) => ({
      ...{ compare_direction: 1, ctrl_value, action: Number(action), ctrl_name: '' },
    })),
    risk_condition: always,
    risk_param_deno: params((deno && { [factorKey.denominator[type]]: deno }) || {}),
  };
}

interface SeedMore {
  readonly deno?: string;
  readonly status?: string;
  readonly source?: number;
}

/**
 * These constants have to stand above seeds, which is built while the module loads and would
 * otherwise read them too early.
 */
const { on } = riskStatus;
const ofClass = (class_sno: number) => ({ [factorKey.stockClass]: String(class_sno) });
const BANKS = 101;

/** What the firm begins with: two hold all orders, of the other kinds there is one to be switched on. */
const seeds: readonly RiskRule[] = [
  seed(
    'I',
    '证券黑名单',
    { [factorKey.indicator.I]: indicator.blacklist, ...ofClass(BLACKLIST), [factorKey.side]: FOR_ALL },
    [[ban, 0]],
    { status: on, source: riskSource.system },
  ),
  seed(
    'B',
    '单笔指令占净资产比例',
    { [factorKey.indicator.B]: indicator.singleAmount, ...ofClass(ALL_SECURITIES), [factorKey.side]: FOR_ALL },
    [[warn, 0.2]],
    { status: on, deno: denominator.B.account },
  ),
  seed(
    'A',
    '银行股集中度',
    {
      ...{ [factorKey.indicator.A]: indicator.holdValue, [factorKey.direction]: '1', ...ofClass(BANKS) },
      [factorKey.summary]: '2',
    },
    [
      [warn, 0.2],
      [ban, 0.3],
    ],
    { deno: denominator.A.product },
  ),
  seed(
    'F',
    '当日委托金额',
    {
      ...{ [factorKey.indicator.F]: indicator.orderAmount, [factorKey.direction]: '1', ...ofClass(ALL_SECURITIES) },
      ...{ [factorKey.summary]: '2', [factorKey.persons]: FOR_ALL, [factorKey.personsWay]: '1' },
      ...{ [factorKey.period]: '1', [factorKey.lastDays]: '', [factorKey.fromDay]: '', [factorKey.toDay]: '' },
      [factorKey.side]: FOR_ALL,
    },
    [[warn, 50_000_000]],
  ),
];
