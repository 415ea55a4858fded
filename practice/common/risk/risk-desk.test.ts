/*
 * Runs a whole exchange over seeded projects and holds orders against risk rules that the tests
 * save themselves. A test usually saves stock classes first, then a rule whose factors name them
 * by number, and then sends lines through a trial, through placing, or through ordering parts of
 * an instruction. A trial leaves the books alone, while a placed line counts for what comes after
 * it, so the order of expectations within a test matters. The securities are shared by all tests;
 * the exchange, with its rules and books, is built anew before each.
 */
import { beforeEach, expect, test } from 'vitest';
import { ManualClock } from '../../../base/core/common/clock';
import { riskDetailAction } from '../../../base/core/common/vocabulary/codes';
import { FOR_ALL, type RiskRule } from '../../../base/risk/common/rule';
import { combMode, stockClassType } from '../../../base/risk/common/stock-class';
import { Exchange } from '../exchange/exchange';
import type { InstrLine } from '../exchange/rows';
import { Prices } from '../prices';
import { Securities } from '../securities';
import { seedProjects } from '../seed-projects';
import { FirmWorkflows } from '../workflows';
import type { WantedClass } from './classes';
import { denominator, factorKey, indicator } from './factors';
import type { Officer } from './rules';

/**
 * Months count from 0, so this is 5 January 2024, 10:00 local time. Periods and the hours in which
 * a rule is in force are measured from this clock.
 */
const START = new Date(2024, 0, 5, 10, 0, 0).getTime();
const securities = new Securities(START);
const user = { uid: 100_001, name: '周明远' };
const officer: Officer = { orgid: '1001', isAdmin: true, funds: new Set([501, 502]), users: new Set([100_001]) };
/**
 * The first two are accounts of one product, so their orders add up under a rule for that product;
 * the third belongs to another product.
 */
const [FIRST, SECOND, ELSEWHERE] = [1001, 1002, 1013];

let exchange: Exchange;
// A new exchange brings back the seeded rules 1 to 4 and drops open orders. Tests rely on both:
// the first rule they save gets number 5, and sums begin without orders of an earlier test.
beforeEach(() => {
  const clock = new ManualClock(START);
  const projects = seedProjects(24);
  exchange = new Exchange({
    ...{ clock, securities, projects, prices: new Prices(clock), random: () => 0.9 },
    ...{ workflows: new FirmWorkflows(projects), publish() {} },
  });
});

const none = { union_list: [], except_list: [], inter_list: [], in_list: [], not_list: [] };
/**
 * Number 0 asks for a new class. A change that brings an existing number alters that class
 * instead.
 */
const classOf = (change: Partial<WantedClass>): WantedClass => ({
  ...{ class_sno: 0, class_type: stockClassType.list, orgid: '1001', class_name: '限制', comb_mode: '', lists: none },
  ...{ securities: [], issuers: [] },
  ...change,
});
const share = (stkcode: string) => ({ market: '1', stkcode });
const saveClass = (change: Partial<WantedClass>) => exchange.risk.classes.save(classOf(change), '1001');

/**
 * A copy of seeded rule 3 under number 0, which makes it a new one. The change is spread last, so
 * it may replace even the number and the factors built here.
 */
const ruleOf = (change: Partial<RiskRule>, factor: Readonly<Record<string, string>>): RiskRule => ({
  ...exchange.risk.rules.get(3)!,
  risk_id: 0,
  risk_param: [
    { risk_factor_param: Object.entries(factor).map(([factor_key, factor_value]) => ({ factor_key, factor_value })) },
  ],
  ...change,
});
/**
 * Direction 1 is reached only above the value, so an order that comes to exactly the limit passes.
 */
const step = (action: string, ctrl_value: number) => ({
  ...{ compare_direction: 1, ctrl_value, action: Number(action), ctrl_name: '' },
});
const { warn, ban } = riskDetailAction;

const line = (change: Partial<InstrLine>): InstrLine => ({
  ...{ projectid: FIRST, ...share('600000'), bsflag: '0B', pricemode: '2', price: 0, qty: 0, amount: 0, more: {} },
  ...change,
});
/** For so much money. */
const worth = (stkcode: string, amount: number, change: Partial<InstrLine> = {}) => {
  // Rounds down to whole lots of 100: at a price of 7.30, an amount of 10,000 gives 1,300 shares,
  // worth 9,490. The result may fall short by almost a lot, so amounts in the tests keep some
  // distance from the limits.
  const price = securities.get('1', stkcode)!.close;
  return line({ stkcode, price, qty: Math.floor(amount / price / 100) * 100, ...change });
};
/**
 * Leaves out the seeded rules. '1' means that a rule measured the order and no step was reached;
 * an empty list means that the rule isn't about the order at all. Each call takes a new look, so
 * one trial doesn't count for the next.
 */
const said = (asked: InstrLine) =>
  exchange.risk.tryLine(asked, user).flatMap(({ risk_id, action }) => (risk_id > 4 ? [action] : []));
/**
 * Empty when the order went through, and then it stands in the books for later expectations.
 */
const place = (asked: InstrLine) => exchange.place([asked], user)[0]!.errmsg;

test('a part of a product counts all its accounts and open orders, is warned of, and forbidden in trial and order', () => {
  const class_sno = saveClass({ securities: [share('600001'), share('600002')] }) as number;
  const factor = {
    ...{ [factorKey.indicator.A]: indicator.holdValue, [factorKey.direction]: '1' },
    ...{ [factorKey.stockClass]: String(class_sno), [factorKey.summary]: '2' },
  };
  // The denominator stays that of rule 3, so the steps are shares of net assets: a warning above
  // 4%, a ban above 5%.
  const rule = ruleOf({ risk_ctrl: [step(warn, 0.04), step(ban, 0.05)] }, factor);
  // Status '0' is switched on; the switch to '1' further down turns the rule off. The summary is
  // the name that a refusal begins with.
  const on = { ...rule, risk_info: { ...rule.risk_info, status: '0', summary: '单一分类' } };
  const risk_id = exchange.risk.rules.save(on, officer) as number;
  const product = [...exchange.accounts.values()].filter(({ project }) => project.fundid === 501);
  const net = product.reduce((all, account) => all + Number(account.assetRow()['netasset']), 0);

  expect(said(worth('600001', net * 0.03))).toEqual(['1']);
  // From here 3% is an open order of the first account. The second account's 1.5% then makes 4.5%,
  // which is past the warning but not the ban.
  expect(place(worth('600001', net * 0.03))).toBe('');
  // nothing is bought yet, and it is another account's
  expect(said(worth('600002', net * 0.015, { projectid: SECOND }))).toEqual([warn]);
  // 3% and 2.1% make about 5.1%, above the ban, though this account alone would be far below it.
  expect(said(worth('600002', net * 0.021, { projectid: SECOND }))).toEqual([ban]);
  expect(place(worth('600002', net * 0.021, { projectid: SECOND }))).toMatch(
    /^风控禁止：单一分类5\.\d\d%，超过禁止值5\.00%$/,
  );
  // The rule does measure this order, but against its own product, where the open 3% doesn't
  // count.
  expect(said(worth('600002', net * 0.03, { projectid: ELSEWHERE }))).toEqual(['1']);
  // not in the class, until it is
  expect(said(worth('600003', net * 0.03))).toEqual([]);
  const members = [share('600001'), share('600003')];
  // The class is changed in place and keeps its number, so the rule that names it takes in the new
  // member without being saved again.
  expect(saveClass({ class_sno, securities: members })).toBe(class_sno);
  // The open 3% of 600001 is still in the class, so another 3% comes to about 6%.
  expect(said(worth('600003', net * 0.03))).toEqual([ban]);

  expect(exchange.risk.rules.switch(new Map([[risk_id, '1']]), officer)).toBe('');
  expect(place(worth('600003', net * 0.03))).toBe('');
});

test('orders of a basket count for those behind them, in the trial as when they are placed', () => {
  // The sum runs over today's purchases of the whole class. The way '2' keeps a sum for each
  // trader, which is why the last order, by somebody else, passes.
  const factor = {
    ...{ [factorKey.indicator.F]: indicator.orderAmount, [factorKey.direction]: '1', [factorKey.side]: 'B' },
    ...{ [factorKey.stockClass]: '2', [factorKey.summary]: '2', [factorKey.persons]: FOR_ALL },
    ...{ [factorKey.personsWay]: '2', [factorKey.period]: '1' },
  };
  const { risk_info } = exchange.risk.rules.get(4)!;
  const rule = ruleOf({ risk_info: { ...risk_info, status: '0' }, risk_ctrl: [step(ban, 250_000)] }, factor);
  // Without a denominator the value is compared as it is, here as 250,000 yuan and not as a share.
  expect(exchange.risk.rules.save({ ...rule, risk_param_deno: { risk_factor_param: [] } }, officer)).toBe(5);
  const basket = ['600001', '600002', '600003'].map((code) => worth(code, 100_000));
  // One look must serve the whole basket, since lines that pass are remembered in it. The sums are
  // then about 100,000, 200,000 and 300,000, and only the third is above 250,000. With a look for
  // each line all three would pass.
  const look = exchange.risk.look();
  const tried = basket.map((one) => exchange.risk.tryLine(one, user, look).at(-1)!.action);
  expect(tried).toEqual(['1', '1', ban]);
  expect(exchange.place(basket, user).map(({ errmsg }) => Boolean(errmsg))).toEqual([false, false, true]);
  // another trader begins anew
  expect(exchange.place([basket[2]!], { uid: 2, name: '' })[0]!.errmsg).toBe('');
});

test('classes are made of classes, of ratings and of issuers, and none holds itself', () => {
  const { classes, issuers } = exchange.risk;
  const [bond, treasury] = [securities.get('1', '175001')!, securities.get('1', '019501')!];
  const issuer = saveClass({ class_name: '发行人', class_type: '5', issuers: [issuers.numberOf(bond)] }) as number;
  const grade = classes.of('1001').find(({ class_name, class_type }) => class_name === 'AAA' && class_type === '8')!;
  const kind = classes.of('1001').find(({ class_type }) => class_type === '6')!;
  const rating = saveClass({
    ...{ class_name: 'AAA债', class_type: '4', comb_mode: combMode.rating },
    lists: { ...none, inter_list: [kind.class_sno], in_list: [grade.class_sno] },
  }) as number;
  const rated = securities.of((one) => classes.has(rating, one));
  // Needed because the check of every member below would also hold for an empty list.
  expect(rated.length).toBeGreaterThan(0);
  expect(rated.every(({ code }) => Number(code.slice(-1)) % 3 === 0)).toBe(true);
  const difference = { class_type: '3', comb_mode: combMode.difference };
  // The issuer's securities without the rated ones. The bond 175001 stays in, as its last digit
  // isn't a multiple of 3; the treasury bond is of another issuer and is in neither class.
  const both = saveClass({
    ...{ ...difference, class_name: '其余' },
    lists: { ...none, union_list: [issuer], except_list: [rating] },
  }) as number;
  expect([bond, treasury].map((one) => [classes.has(issuer, one), classes.has(both, one)])).toEqual([
    [true, true],
    [false, false],
  ]);
  // The class would list itself here, so its membership could never be settled. Saving gives a
  // text instead of a number when it refuses.
  const circle = { ...none, union_list: [issuer, both] };
  expect(saveClass({ ...difference, class_name: '其余', class_sno: both, lists: circle })).toMatch('不能互相包含');
  // Another class is still built on this one, so it has to stay.
  expect(classes.remove(issuer, '1001')).toMatch('包含该分类');
});

// The table is read before any exchange exists, so each case is a function that is applied only
// once the test runs. That matters for the one that reads rule 2 from the exchange.
test.each<[string, (rule: RiskRule) => RiskRule]>([
  [
    '产品范围有误：777',
    (rule) => ({ ...rule, risk_account_ctrl_param: { ctrl_onoff: 0, ctrl_fund_pro: '777', ctrl_fund: '777' } }),
  ],
  ['请至少设置一个分档', (rule) => ({ ...rule, risk_ctrl: [] })],
  [
    '同一个比较方向最多一个预警类分档和一个禁止类分档',
    (rule) => ({ ...rule, risk_ctrl: [step(ban, 1), step(ban, 2)] }),
  ],
  [
    '因子指标有误：040101',
    (rule) => ({
      ...rule,
      risk_param: exchange.risk.rules.get(2)!.risk_param.map(({ risk_factor_param }) => ({
        risk_factor_param: risk_factor_param.map((one) => ({
          ...one,
          factor_key: one.factor_key.replace('B1', 'A1'),
        })),
      })),
    }),
  ],
  ['没有修改风控1的权限', (rule) => ({ ...rule, risk_id: 1 })],
  [
    '分母指标有误：040202',
    (rule) => ({
      ...rule,
      risk_param_deno: {
        risk_factor_param: [{ factor_key: factorKey.denominator.A, factor_value: denominator.B.account }],
      },
    }),
  ],
])('a rule is refused: %s', (errmsg, change) => {
  // The number is set to 0 before the change, so that the case about permission can put 1 back and
  // ask for a seeded rule.
  expect(exchange.risk.rules.save(change({ ...exchange.risk.rules.get(3)!, risk_id: 0 }), officer)).toBe(errmsg);
});

/** Rules that are switched on, each of one or more factors. */
function saveRule(seed: number, factors: readonly Readonly<Record<string, string>>[], steps: RiskRule['risk_ctrl']) {
  // The seed gives the type of the rule and must fit the indicator key of the factors, as 4 goes
  // with the key F. The seed's own factors are replaced below.
  const { risk_info, ...rest } = ruleOf({ ...exchange.risk.rules.get(seed)!, risk_ctrl: steps }, {});
  // Each factor becomes an entry of its own; put into one entry, their equal keys would clash.
  const risk_param = factors.flatMap((factor) => ruleOf({}, factor).risk_param);
  const rule = { ...rest, risk_id: 0, risk_param, risk_info: { ...risk_info, status: '0', risk_source: 1 } };
  // Limits are plain yuan or quantities, as the denominator is emptied. A refusal would come back
  // as text despite the cast.
  return exchange.risk.rules.save({ ...rule, risk_param_deno: { risk_factor_param: [] } }, officer) as number;
}
const net = () => Number(exchange.accounts.get(FIRST)!.assetRow()['netasset']);

test('a rule adds up all its factors, whichever of them an order is about', () => {
  const held = (stkcode: string) => ({
    ...{ [factorKey.indicator.A]: indicator.holdValue, [factorKey.direction]: '1', [factorKey.summary]: '2' },
    [factorKey.stockClass]: String(saveClass({ class_name: stkcode, securities: [share(stkcode)] })),
  });
  const limit = net() * 0.03;
  expect(saveRule(3, [held('600001'), held('600002')], [step(ban, limit)])).toBe(5);
  expect(place(worth('600001', limit * 0.8))).toBe('');
  // 0.8 of the limit is open in the other class, so this makes 0.9. The next trial makes 1.6 and
  // is banned, though each factor alone stays below the limit.
  expect(said(worth('600002', limit * 0.1))).toEqual(['1']);
  expect(said(worth('600002', limit * 0.8))).toEqual([ban]);
  expect(place(worth('600002', limit * 0.8))).toMatch('风控禁止');
  // In neither class, so the order moves no factor and the rule says nothing, however full it is.
  expect(said(worth('600003', limit * 0.8))).toEqual([]);
});

test('who is on one of several white lists may be traded, and a refusal names the list that it is for', () => {
  const listed = (kind: string, stkcode: string) => ({
    ...{ [factorKey.indicator.I]: kind, [factorKey.side]: FOR_ALL },
    [factorKey.stockClass]: String(saveClass({ class_name: `${kind}${stkcode}`, securities: [share(stkcode)] })),
  });
  const { whitelist, blacklist } = indicator;
  // For lists only the action of the first step matters; its value isn't compared.
  const white = saveRule(1, [listed(whitelist, '600001'), listed(whitelist, '600002')], [step(ban, 0)]);
  expect(['600001', '600002', '600003'].map((code) => said(line({ stkcode: code, qty: 100 })))).toEqual([
    ...[['1'], ['1']],
    [ban],
  ]);
  // Switched off so that the refusal below can come only from the black lists.
  exchange.risk.rules.switch(new Map([[white, '1']]), officer);
  saveRule(1, [listed(blacklist, '600001'), listed(blacklist, '600002')], [step(ban, 0)]);
  expect(place(line({ stkcode: '600002', qty: 100 }))).toBe(`风控禁止：600002在${blacklist}600002中，禁止交易`);
});

test('an instruction that is ordered in parts is held against all of them, a chase against what it replaces', () => {
  const price = securities.get('1', '600001')!.close;
  const asked = line({ stkcode: '600001', price, qty: 1000 });
  const hedge = { ishedgestategy: '1' };
  // Placed before the rule is saved, since its 1,000 shares would be refused by the limit of 600.
  const [placed] = exchange.place([asked], user, hedge);
  const instr = exchange.findInstr(placed!.instrsno!, '1', '600001')!;
  const factor = {
    ...{ [factorKey.indicator.F]: indicator.orderQuantity, [factorKey.direction]: '1', [factorKey.side]: FOR_ALL },
    ...{ [factorKey.stockClass]: '2', [factorKey.summary]: '1', [factorKey.persons]: FOR_ALL },
    ...{ [factorKey.personsWay]: '1', [factorKey.period]: '1' },
  };
  saveRule(4, [factor], [step(ban, 600)]);
  // Of the instruction itself only what else stays ordered is added to the part, so this is 0 +
  // 500. Counting it whole would give 1,500 and block even the first part.
  expect(exchange.order(instr, 500, price, user).errmsg).toBe('');
  expect(exchange.order(instr, 500, price, user).errmsg).toMatch('风控禁止');
  // The refused part left nothing behind: 500 + 100 is exactly 600, which isn't above the limit.
  expect(exchange.order(instr, 100, price, user).errmsg).toBe('');
});

test('an order that can not be placed for other reasons does not count for those behind it', () => {
  const factor = { [factorKey.indicator.A]: indicator.holdValue, [factorKey.direction]: '1', [factorKey.summary]: '2' };
  const class_sno = String(saveClass({ securities: [share('600001'), share('600002')] }));
  const limit = net() * 0.03;
  saveRule(3, [{ ...factor, [factorKey.stockClass]: class_sno }], [step(ban, limit)]);
  const look = exchange.risk.look();
  // The last argument says that the line can't be placed anyway, so it isn't remembered in the
  // look. Otherwise the next one would come to 1.6 times the limit.
  exchange.risk.tryLine(worth('600001', limit * 0.8), user, look, false);
  expect(exchange.risk.tryLine(worth('600002', limit * 0.8), user, look).at(-1)?.action).toBe('1');
});

test('an order for an amount of money has a quantity, and one for a quantity its own amount, whatever it says', () => {
  const factor = { [factorKey.stockClass]: '2', [factorKey.side]: FOR_ALL };
  const price = securities.get('1', '600001')!.close;
  saveRule(2, [{ ...factor, [factorKey.indicator.B]: indicator.singleQuantity }], [step(ban, 500)]);
  // The line has no quantity; its money buys about 1,000 shares, above 500.
  expect(place(line({ stkcode: '600001', price, amount: price * 1000 }))).toMatch('风控禁止');
  saveRule(2, [{ ...factor, [factorKey.indicator.B]: indicator.singleAmount }], [step(ban, price * 300)]);
  // The amount is worked out as 400 times the price, above 300 times, and the stated 1 is ignored.
  // The quantity rule from before is still on, but 400 doesn't reach it.
  expect(place(line({ stkcode: '600001', price, qty: 400, amount: 1 }))).toMatch('风控禁止');
  expect(place(line({ stkcode: '600001', price, qty: 200, amount: 1 }))).toBe('');
});

test('an open order that would make room counts only when it is filled', () => {
  const held = (stkcode: string, direction: string) => ({
    ...{ [factorKey.indicator.A]: indicator.holdValue, [factorKey.direction]: direction, [factorKey.summary]: '2' },
    [factorKey.stockClass]: String(saveClass({ class_name: stkcode, securities: [share(stkcode)] })),
  });
  const limit = net() * 0.03;
  // The value is the first holding less the second, so buying 600002 lowers it.
  saveRule(3, [held('600001', '1'), held('600002', '-1')], [step(ban, limit)]);
  expect(place(worth('600002', limit * 0.8))).toBe('');
  // The open purchase of 600002 is left out because it may never be filled. Counted, it would give
  // 1.2 - 0.8 = 0.4 of the limit and let this order pass.
  expect(said(worth('600001', limit * 1.2))).toEqual([ban]);
  expect(said(worth('600001', limit * 0.8))).toEqual(['1']);
});

test('an order that is measured alone may be too small as well as too large', () => {
  const factor = { [factorKey.stockClass]: '2', [factorKey.side]: FOR_ALL };
  const steps = [{ ...step(ban, 500), compare_direction: 2 }, step(ban, 1000)];
  saveRule(2, [{ ...factor, [factorKey.indicator.B]: indicator.singleQuantity }], steps);
  const price = securities.get('1', '600001')!.close;
  const saidOf = (qty: number) => said(line({ stkcode: '600001', price, qty }));
  // Both limits themselves pass: only less than 500 or more than 1,000 is banned.
  expect([400, 500, 1000, 1100].map(saidOf)).toEqual([[ban], ['1'], ['1'], [ban]]);
  // its parts may be
  const [placed] = exchange.place([line({ stkcode: '600001', price, qty: 600 })], user, { ishedgestategy: '1' });
  const instr = exchange.findInstr(placed!.instrsno!, '1', '600001');
  // A part is scaled up to its instruction: 600 / 100 × 100 = 600, which is large enough, while
  // 100 alone would be banned.
  expect(exchange.order(instr, 100, price, user).errmsg).toBe('');
});
