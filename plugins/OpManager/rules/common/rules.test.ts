/*
 * Checks the functions behind the rule form against a small hand-made catalog, without the store
 * or a host. Raw rows are read into one `FactorCatalog`, `panelOf` fills in a panel, `rowOf` makes
 * a table row of it, and `ruleOf` folds such rows into a rule. The tests then follow rows and
 * rules through storing, wording, validation and comparison. Catalog and blank rule are shared by
 * the tests, so the functions under test have to answer new values and leave their arguments as
 * they were.
 */
import { FOR_ALL, type RiskRule, type RiskStep, type RuleType, riskTypes, type TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { changesOf } from './changes';
import { checkFactorItem, consequencesOf } from './factor-checks';
import {
  createFactorPreviewText,
  createRiskFactorParam,
  FactorCatalog,
  type FactorPanel,
  factorIndexDataToTableItem,
  optionOf,
  PERSONS,
  withUnknown,
} from './factors';
import { checkriskCtrlItem, createRiskCtrlItem, stepOf } from './gradings';
import {
  checkIsRelatedRiskModified,
  denominatorQuestion,
  effectTimeToObj,
  emptyRule,
  withDenominator,
  withFactor,
  withoutFactor,
  withProducts,
} from './rule-edits';
import { offeredProducts } from './rule-list';
import { sentenceOf } from './sentence';
import { readIndicator, readParameter } from './tables';

/**
 * A parameter is written as id, shown name, choices and default; the last two may be left out and
 * become ''. Choices are `value|label` pairs parted by `;`. The last three are typed in, and which
 * of them is required depends on the way chosen in the first.
 */
const ways = [
  ['F11010', '累计方式', '0|单笔;1|当日累计;2|连续N个自然日;3|每月固定日期', '0'],
  ['F11011', '连续自然日'],
  ['F11012', '开始日期'],
  ['F11013', '结束日期'],
] as const;
const common = [
  ['d', '因子方向', '1|+(加上);-1|-(减去)', '1'],
  ['021000', '证券分类', '@stockclass'],
  ['s', '汇总方式', '1|单一证券;2|证券合计', '1'],
] as const;
const side = ['b', '买卖方向', '@|全部;B|买入;S|卖出', '@'] as const;
const persons = ['F11020', '人员控制', '@userlist', '@'] as const;
/**
 * The name serves both as `detail_type` and as `detail_name`. `common[1]` is the securities class
 * alone, so the last three kinds have neither a sign nor a way of summing up.
 */
const told = [
  ['A', '持仓市值', common],
  ['A', '两融负债', common],
  ['A', '期权义务仓', common],
  ['F', '委托金额', [...common, persons, ...ways, side]],
  ['I', '交易方向黑名单', [common[1], side]],
  ['I', '交易方向白名单', [common[1], side]],
  ['B', '单笔指令金额', [common[1], side]],
] as const;
const own = (type: RuleType, detail_type: string, toolbar_type = '0') => ({
  ...{ risk_form: riskTypes[type].risk_form, risk_type: type, detail_type, toolbar_type },
});
/**
 * The two rows with toolbar type '1' are the ones the tests look up through
 * `catalog.denominators('A')`.
 */
const indicators: TradeRow[] = [
  ...told.map(([type, name]) => ({ ...own(type, name), detail_name: name, support_range: type === 'B' ? '0' : '1' })),
  { ...own('A', 'net', '1'), detail_name: '产品净资产', support_range: '1' },
  { ...own('A', 'issued', '1'), detail_name: '流通股本', support_range: '0' },
];
/**
 * The row without a shown name carries the indicator itself: its id and default come back as
 * `factor_key` and `factor_value` of the stored factor.
 */
const key = (type: string, param_id: string, defaultvalue: string) => ({ param_id, paramname: '', defaultvalue, type });
/**
 * The nameless row stands at 0 and the parameters follow from 1: for 委托金额 the three common ones
 * take 1 to 3, persons 4, the ways 5 to 8 and the side 9. The preview text expected below has its
 * words in this order.
 */
const parameters: TradeRow[] = [
  ...told.flatMap(([type, name, list]) => [
    { ...own(type, name), ...key(type, `${type}10000`, name), dispsno: 0, status: '0' },
    ...list.map(([param_id, paramname, dictitem = '', defaultvalue = ''], at) => ({
      ...{ ...own(type, name), param_id, paramname, dictitem, defaultvalue, dispsno: at + 1, status: '0' },
    })),
  ]),
  ...['net', 'issued'].map((name) => ({ ...own('A', name, '1'), ...key('A', 'A20000', name) })),
  { ...own('A', 'issued', '1'), param_id: 's', paramname: '汇总方式', dictitem: '1|单一证券', defaultvalue: '1' },
];
const catalog = new FactorCatalog({
  indicators: indicators.map(readIndicator),
  parameters: parameters.map(readParameter),
  // User 9 must stay out of this list: the test of named persons needs one that the dictionary
  // doesn't know.
  dictionary: (name) =>
    name === '@userlist'
      ? [
          { value: '7', label: '7 - 苏合' },
          { value: '8', label: '8 - 江澄' },
        ]
      : [],
  classes: () => [{ value: '2013', label: '核心消费' }],
});

const indicatorOf = (name: string) =>
  [...catalog.indicators('A'), ...catalog.indicators('F'), ...catalog.indicators('I'), ...catalog.indicators('B')].find(
    ({ detail_name }) => detail_name === name,
  );
/**
 * The values go by the shown name of a parameter, not by its id. A name that the panel doesn't
 * have is passed over silently, so a typo here leaves the default in place.
 */
function panelOf(type: RuleType, name: string, values: Readonly<Record<string, string>> = {}): FactorPanel {
  const panel = catalog.createFactorPanelShowData(type, indicatorOf(name))!;
  // The class has no default, so one is given here; the caller's values come later and can empty
  // it again.
  const given: Readonly<Record<string, string>> = { 证券分类: '2013', ...values };
  const factorShowList = panel.factorShowList.map((one) => {
    const value = given[one.paramname];
    // Only undefined keeps the default. An empty string is a choice of its own, which the tests
    // use for a field left blank.
    return value === undefined ? one : { ...one, selectedOption: optionOf(one, value) };
  });
  return { ...panel, factorShowList };
}
const rowOf = (...given: Parameters<typeof panelOf>) => factorIndexDataToTableItem(panelOf(...given));
const blank = emptyRule({ summary: '单券占净值', ctrl_fund_pro: '5,12', status: '0' }, '1001');
/**
 * Without a place a row is appended. Every rule starts from the same `blank`, so a `withFactor`
 * that wrote into its argument would carry factors from one test into the next.
 */
const ruleOf = (...rows: ReturnType<typeof rowOf>[]): RiskRule =>
  rows.reduce((rule, row) => withFactor(rule, row, undefined, catalog), blank);

test.each([
  ['A', '持仓市值', { 因子方向: '-1', 汇总方式: '2' }],
  ['F', '委托金额', { 人员控制: '8', 累计方式: '2', 连续自然日: '30', 买卖方向: 'B' }],
  ['F', '委托金额', { 累计方式: '3', 开始日期: '1', 结束日期: '20' }],
  ['I', '交易方向黑名单', { 买卖方向: 'S' }],
  ['B', '单笔指令金额', {}],
] as const)('a factor of kind %s is stored and read back as it was: %s', (type, name, values) => {
  const row = rowOf(type, name, values);
  const stored = createRiskFactorParam(row, catalog.keyOf(type));
  expect(stored.risk_factor_param[0]).toEqual({ factor_key: `${type}10000`, factor_value: name });
  // The same way back that the store's `factorIndexList` takes: stored factor to panel, panel to
  // row. Whatever gets lost in storing shows up as a difference here.
  expect(factorIndexDataToTableItem(catalog.transformFactorToTableData(stored, type)!)).toEqual(row);
});

test('the terms of a buy-back are said in their order, and stored with what they say', () => {
  // Listed out of order on purpose, and below they all get the same `dispsno`, so the expected
  // order can't come from the table.
  const terms = [
    ['F11046', '上限', ''],
    ['F11044', '比较', '1|低于;2|高于'],
    ['F11043', '方向', '1|正回购'],
    ['F11048', '条件', ''],
  ] as const;
  const factor = { ...indicatorOf('持仓市值')!, detail_type: '020501' };
  // Defaults and status are numbers here and strings in the tables above; the reader has to cope
  // with both. A term with choices starts at 1, the others at 5, which gives 正回购, 低于 and 5.
  const given = terms.map(([param_id, paramname, dictitem]) =>
    readParameter({ ...factor, param_id, paramname, dictitem, defaultvalue: dictitem ? 1 : 5, dispsno: 1, status: 0 }),
  );
  const tables = { indicators: [factor], parameters: given, dictionary: () => [], classes: () => [] };
  const panel = new FactorCatalog(tables).createFactorPanelShowData('A')!;
  expect(factorIndexDataToTableItem(panel).items.at(-1)).toMatchObject({ value: '正回购 低于 5' });
});

test('a rule for persons who are named is for nobody else, though its user knows no others', () => {
  const persons = (value: string) =>
    rowOf('F', '委托金额', { 人员控制: value }).items.find(({ paramname }) => paramname === '人员控制');
  // 7 and 8 are everybody the dictionary knows, yet the rule must not turn into one for all, and
  // the unknown 9 must stay in value and label.
  expect(persons('7,8,9')).toMatchObject({ value: '7,8,9', label: expect.stringMatching(/7.*8.*9/) });
  expect(persons(FOR_ALL)).toMatchObject({ value: FOR_ALL, label: '全部' });
});

test('persons and products that a user does not know stay in a rule', () => {
  const known = [{ value: '7', label: '7 - 甲' }];
  expect(withUnknown(known, ['7', '9'])).toEqual([...known, { value: '9', label: '9' }]);
  // The mark for everybody is no unknown person and gets no entry of its own.
  expect(withUnknown(known, [FOR_ALL])).toEqual(known);
  // a list of users that failed to load makes nobody everybody
  expect(optionOf({ param_id: PERSONS, dictList: [] }, '7,9')).toEqual({ value: '7,9', label: '7,9' });
});

test('a rule says what it counts', () => {
  const rows = [
    rowOf('F', '委托金额', { 人员控制: '7', 累计方式: '2', 连续自然日: '30', 买卖方向: 'B' }),
    rowOf('F', '委托金额', { 因子方向: '-1', 累计方式: '3', 开始日期: '1', 买卖方向: '@' }),
  ];
  // A sign of -1 becomes a leading minus. The side 全部 adds no word, and neither does the monthly
  // period that has no end date here.
  expect(createFactorPreviewText(rows)).toEqual([
    '核心消费单一证券苏合连续30个自然日买入委托金额',
    '-核心消费单一证券委托金额',
  ]);
  const net = catalog.denominators('A').find(({ detail_type }) => detail_type === 'net');
  const held = withDenominator(ruleOf(rowOf('A', '持仓市值')), net, catalog);
  // With a denominator the threshold is a share, so 0.08 is read out as 8%. Action 2 warns and is
  // no ban.
  const steps = [{ compare_direction: 1, ctrl_value: 0.08, action: 2, ctrl_name: '' }];
  expect(sentenceOf({ ...held, risk_ctrl: steps }, [rowOf('A', '持仓市值')], net)).toEqual({
    factors: '核心消费单一证券持仓市值',
    denominator: '产品净资产',
    steps: [{ when: '大于 8% 时', action: '预警', isBan: false }],
  });
});

// Some of these don't survive a multiplication by 100 in floating point: 0.07 gives
// 7.000000000000001 and 0.29 gives 28.999999999999996.
test.each([0.05, 0.07, 0.00123, 0.123456789, 0.29])('a part of %s is a percent in the form alone', (ctrl_value) => {
  const step = { compare_direction: 1, ctrl_value, action: 3, ctrl_name: '' };
  const item = createRiskCtrlItem(step, true);
  expect(Number(item.ctrl_value)).toBeCloseTo(ctrl_value * 100, 4);
  // The step it came from is passed along, and an untouched item must give back exactly its value.
  // Otherwise merely opening a step and confirming it would count as a change.
  expect(stepOf(item, true, step)).toEqual(step);
  const rule = { ...blank, risk_ctrl: [step] };
  expect(changesOf(rule, { ...rule, risk_ctrl: [stepOf(item, true, step)] }).count).toBe(0);
  // A newly typed value wins over the old step: 5 percent is stored as 0.05, and without a
  // denominator 5 stays 5.
  expect(stepOf({ ...item, ctrl_value: '5' }, true, step).ctrl_value).toBe(0.05);
  expect(stepOf({ ...item, ctrl_value: '5' }, false).ctrl_value).toBe(5);
});

const [WARN, BAN] = [2, 3];
const step = (compare_direction: number, ctrl_value: number, action: number): RiskStep => ({
  ...{ compare_direction, ctrl_value, action, ctrl_name: '' },
});
// Directions 1 and 3 count together as 大于, 2 and 4 as 小于. Upwards a ban has to lie beyond the
// warning, so 80 goes with a warning at 50 and 30 doesn't; downwards it is the other way round.
// The last pair also breaks the rule that the lowest 大于 lies above the highest 小于, but equal
// values have to be reported first.
test.each([
  [step(1, 80, BAN), [step(1, 50, WARN)], ''],
  [step(3, 30, BAN), [step(1, 50, WARN)], '大于方向的禁止类阈值应大于预警类阈值'],
  [step(1, 90, WARN), [step(1, 80, BAN)], '大于方向的禁止类阈值应大于预警类阈值'],
  [step(2, 10, BAN), [step(4, 20, WARN)], ''],
  [step(2, 30, BAN), [step(2, 20, WARN)], '小于方向的禁止类阈值应小于预警类阈值'],
  [step(1, 30, BAN), [step(2, 50, WARN)], '大于方向阈值的最小值应>小于方向阈值的最大值'],
  [step(3, 90, BAN), [step(1, 80, BAN)], '同一个比较方向最多一个禁止类分档'],
  [step(1, 80, WARN), [step(2, 80, BAN)], '分档值不能相同'],
] as const)('a step goes with the others or says why not: %#', (one, others, fault) => {
  expect(checkriskCtrlItem(one, others, 'A')).toBe(fault);
  expect(checkriskCtrlItem(one, [], 'I')).toBe('');
  // For a switch-like kind the thresholds don't matter: a second step is refused even where kind A
  // would take it.
  expect(checkriskCtrlItem(one, others, 'I')).toBe('开关类风控因子只支持添加一个分档');
});

test('a factor goes with the others or says why not', () => {
  const rows = [rowOf('A', '持仓市值'), rowOf('A', '两融负债')];
  const issued = catalog.denominators('A').find(({ detail_type }) => detail_type === 'issued');
  // `place` is the row being edited; without it the panel is a new factor.
  const check = (panel: FactorPanel, place?: number, denominator = undefined as typeof issued) =>
    checkFactorItem(panel, { rows, place, denominator, catalog });
  expect(check(panelOf('A', '持仓市值'))).toBe('因子指标及参数与已有因子指标重复');
  // Nothing was changed in the row itself, which is neither a fault nor something to store, hence
  // an answer of its own.
  expect(check(panelOf('A', '持仓市值'), 0)).toBe('close');
  // one that becomes another of the table isn't taken for done
  expect(check(panelOf('A', '持仓市值'), 1)).toBe('因子指标及参数与已有因子指标重复');
  expect(check(panelOf('A', '持仓市值', { 因子方向: '-1' }), 0)).toBe('');
  // 两融负债 is in the table already, and margin and option factors share a single place.
  expect(check(panelOf('A', '期权义务仓'))).toBe('只能添加一个两融和期权类因子');
  expect(check(panelOf('A', '持仓市值', { 证券分类: '' }))).toBe('请选择一个证券分类');
  const together = panelOf('A', '持仓市值', { 汇总方式: '2' });
  expect(check(together, undefined, issued)).toBe('当前分母指标“流通股本”不支持“证券合计”汇总方式');
  const traded = (values: Readonly<Record<string, string>>) =>
    checkFactorItem(panelOf('F', '委托金额', values), { rows: [], catalog });
  // An empty day count or date is a fault only under the way that uses it, so way 0 passes with
  // all three blank.
  expect(traded({ 累计方式: '0' })).toBe('');
  expect(traded({ 累计方式: '2', 连续自然日: '' })).toBe('请输入连续N个自然日');
  expect(traded({ 累计方式: '3' })).toBe('请输入开始日期');
  expect(traded({ 累计方式: '3', 开始日期: '20', 结束日期: '10' })).toBe('结束日期不能小于开始日期');
});

test('what a choice would change besides is asked first', () => {
  const [net, issued] = ['net', 'issued'].map((id) => catalog.denominators('A').find((one) => one.detail_type === id));
  const plain = { ...ruleOf(rowOf('A', '持仓市值')), risk_ctrl: [step(1, 5, BAN)] };
  const joint = { ...plain, risk_account_ctrl_param: { ...plain.risk_account_ctrl_param, ctrl_onoff: 1 } };
  // The step at 5 was an absolute amount and would mean something else as a share, so the user
  // hears that the steps go.
  expect(denominatorQuestion(plain, net)).toBe('选择分母指标后将清空已有分档信息');
  expect(denominatorQuestion(withDenominator(plain, net, catalog), issued)).toBe('');
  expect(denominatorQuestion(withDenominator(plain, net, catalog), undefined)).toContain('删除分母指标');
  expect(denominatorQuestion(joint, issued)).toBe('流通股本分母指标不支持多产品联合控制');
  const black = rowOf('I', '交易方向黑名单');
  const banned = { ...ruleOf(black), risk_ctrl: [step(1, 0, BAN)] };
  const white = indicatorOf('交易方向白名单')!;
  // Replacing the blacklist at place 0 by the whitelist clears the steps. The consequence only
  // describes this; the rule changes when its `change` is applied.
  const [cleared] = consequencesOf(white, banned, [black], 0);
  expect(cleared?.change(banned).risk_ctrl).toEqual([]);
  expect(consequencesOf(black.factor, banned, [black], 0)).toEqual([]);
  // With the last factor gone, the steps and the denominator go too.
  expect(withoutFactor(withDenominator(plain, net, catalog), 0)).toMatchObject({
    ...{ risk_ctrl: [], risk_param_deno: { risk_factor_param: [] } },
  });
});

test('only what was changed counts as changed', () => {
  const loaded = { ...ruleOf(rowOf('A', '持仓市值'), rowOf('A', '两融负债')), risk_ctrl: [step(1, 0.12, BAN)] };
  expect(changesOf(loaded, loaded).count).toBe(0);
  const more = withFactor(loaded, rowOf('A', '持仓市值', { 因子方向: '-1' }), undefined, catalog);
  // One added factor and one changed step make 2; the two old factors keep an empty mark.
  expect(changesOf(loaded, { ...more, risk_ctrl: [step(1, 0.1, BAN)] })).toMatchObject({
    ...{ factors: ['', '', '新增'], steps: [{ mark: '已改', was: { ctrl_value: 0.12 } }], count: 2 },
  });
  // The factor that moves up to the first place isn't taken for a changed one: only the removal
  // counts.
  expect(changesOf(loaded, withoutFactor(loaded, 0))).toMatchObject({ factors: [''], count: 1 });
});

test('rules of a pair count for the same products, in whatever order', () => {
  // The rule's number is numeric while pairs hold theirs as strings, so the comparison must bridge
  // the two. The products are '5,12' from `blank`.
  const saved = { ...blank, risk_id: 4 };
  const pairs = [{ risk_id_1: '4', risk_id_2: '9' }];
  expect(checkIsRelatedRiskModified(pairs, saved, withProducts(saved, '12,5'))).toBe(false);
  expect(checkIsRelatedRiskModified(pairs, saved, withProducts(saved, '12,6'))).toBe(true);
  expect(checkIsRelatedRiskModified([], saved, withProducts(saved, '12,6'))).toBe(false);
});

// Times are numbers of the form HHMMSS without leading zeros: 3000 is filled up to 003000, half
// past midnight. A 0 means the start of the day for a beginning, but its last second for an end.
test.each([
  [93000, 'begin', '09:30:00'],
  [3000, 'begin', '00:30:00'],
  [0, 'begin', '00:00:00'],
  [0, 'end', '23:59:59'],
] as const)('the time %s reads as a time of the day: %s', (time, end, text) => {
  expect(Object.values(effectTimeToObj(time, end)).join(':')).toBe(text);
});

test('rules are made for products that their user may operate; those that a rule has already stay', () => {
  const products = ['5', '6', '7'].map((value) => ({ value, isOperated: value === '5' }));
  // 5 may be operated and 7 is in the rule already; 6 is neither. 9 is in the rule but not among
  // the products, so there is nothing to offer for it.
  expect(offeredProducts(products, ['7', '9']).map(({ value }) => value)).toEqual(['5', '7']);
  expect(offeredProducts(products.slice(1))).toEqual([]);
});
