/*
 * Runs the store against a firm that lives in memory: `rules` is what the firm has, and `answer`
 * reads and changes it as the real one would. Each request first goes through `answers`, with
 * which a test can replace the reply or hold it back. What comes of it is read from the store and
 * from three logs: `sent` for requests that aren't queries, `asked` for questions to the user and
 * `told` for messages. Before each test all of this is made anew, with rule 3 open and a user who
 * says no. Tests change `rules` directly to play a colleague of whom the store hasn't heard.
 */
import { type RiskRule, riskAction, riskQuestion, type TradeRow } from '@ob/trade';
import { beforeEach, expect, test } from 'vitest';
import { FactorCatalog } from './factors';
import { emptyRule, withInfo } from './rule-edits';
import { type RiskReply, RiskRuleStore, UNSAVED } from './rule-store';
import { readIndicator, readParameter } from './tables';

// A firm with three rules. It answers at once unless a test holds it back.

const own = { risk_form: 1, toolbar_type: 0, detail_type: 'hold', risk_type: 'A' };
/**
 * `defaultvalue` equals the indicator's `detail_type`, and by that `keyOf` finds A10000 as the key
 * under which the indicator is stored. With another default, the rules below couldn't be read.
 */
const parameters = [{ ...own, param_id: 'A10000', paramname: '因子指标', defaultvalue: 'hold', status: '0' }];
const step = { compare_direction: 1, ctrl_value: 0.05, action: 3, ctrl_name: '' };
/**
 * The products '5,12' include the 5 that the store begins with. The step is a ban above 0.05,
 * without a denominator.
 */
const ruleOf = (risk_id: number): RiskRule => ({
  ...withInfo(emptyRule({ summary: `规则${risk_id}`, ctrl_fund_pro: '5,12', status: '0' }, '1001'), {
    ...{ risk_type: 'A', risk_form: 1 },
  }),
  ...{ risk_id, risk_ctrl: [step] },
  risk_param: [{ risk_factor_param: [{ factor_key: 'A10000', factor_value: 'hold' }] }],
});

let rules: Map<number, RiskRule>;
let sent: TradeRow[];
let asked: string[];
let told: string[];
let agrees: boolean;
/**
 * Undefined, at once or after a wait, lets `answer` do its work; a reply takes its place, and then
 * `rules` stays as it is.
 */
let answers: (request: TradeRow) => RiskReply | undefined | Promise<undefined>;
let store: RiskRuleStore;

const ok = (...results: TradeRow[][]): RiskReply => ({ errcode: 0, errmsg: '', results });

function answer({ action_type, risk_info_qry, risk_info_upd, risk_statusmodify_list }: TradeRow): RiskReply {
  if (action_type === riskAction.Query) {
    const { query_type, risk_id } = risk_info_qry as { query_type: number; risk_id: number };
    // Indicators and parameters are two result sets of one reply, in this order.
    if (query_type === riskQuestion.factors) return ok([{ ...own, detail_name: '持仓市值' }], parameters);
    if (query_type === riskQuestion.related) return ok([{ risk_id_1: 1, risk_id_2: 2 }]);
    if (query_type === riskQuestion.detail) return ok([{ ...rules.get(risk_id) }]);
    const rowOf = ({ risk_id, risk_info, risk_account_ctrl_param: account }: RiskRule) => ({
      ...{ risk_id, ...risk_info, ctrl_fund_pro: account.ctrl_fund_pro, is_edit: '1' },
    });
    // Any other query gets the whole list, with the fields of `risk_info` laid flat in each row.
    return ok([...rules.values()].map(rowOf));
  }
  if (action_type === riskAction.SetRelatedRisks) return ok([]);
  if (action_type === riskAction.UpdateRiskEnableStatus) {
    for (const { risk_id, status } of risk_statusmodify_list as { risk_id: number; status: number }[]) {
      // The status is sent as a character code: 49 becomes '1'.
      rules.set(risk_id, withInfo(rules.get(risk_id)!, { status: String.fromCharCode(status) }));
    }
    return ok([]);
  }
  const rule = risk_info_upd as RiskRule;
  if (action_type === riskAction.Delete) {
    rules.delete(rule.risk_id);
    return ok([]);
  }
  // others have saved rules meanwhile: the greatest number isn't this one's
  const risk_id = rule.risk_id || 40;
  rules.set(risk_id, { ...rule, risk_id });
  // A store that opened the greatest number after saving would land on 41 instead of the 40 named
  // in the reply.
  if (!rule.risk_id) rules.set(41, ruleOf(41));
  return ok([{ risk_id }]);
}

beforeEach(async () => {
  rules = new Map([1, 2, 3].map((risk_id) => [risk_id, ruleOf(risk_id)]));
  [sent, asked, told, agrees] = [[], [], [], false];
  answers = () => undefined;
  store = new RiskRuleStore({
    async riskInfoQryApi(request) {
      // Waiting comes before everything else, so a request that is held back is neither logged nor
      // carried out until it is released.
      const held = await answers(request);
      // Logged before the reply is known: refused and unanswered requests are in `sent` as well.
      if (request['action_type'] !== riskAction.Query) sent.push(request);
      return held ?? answer(request);
    },
    catalog: (indicators, given) =>
      new FactorCatalog({
        ...{ indicators: indicators.map(readIndicator), parameters: given.map(readParameter) },
        ...{ dictionary: () => [], classes: () => [] },
      }),
    ask: async (message) => {
      asked.push(message);
      return agrees;
    },
    // Without a text there is nothing to ask, and the store may go on even if the user says no to
    // everything.
    async mayRepeat({ text }) {
      if (text) asked.push(text);
      return !text || agrees;
    },
    tell: (_title, message) => void told.push(message),
  });
  store.begin('5');
  await store.initRiskData();
  await store.select(3);
});

/**
 * Changes only the store's copy; the firm hears of it with `save`.
 */
const rename = (summary: string) => store.edit((rule) => withInfo(rule, { summary }));
const name = () => store.currRiskDetailInfo?.risk_info.summary;

test('a rule that was only opened is unchanged, and is left without a question', async () => {
  expect(store.isUnsaved).toBe(false);
  expect(store.changes?.count).toBe(0);
  await store.select(2);
  expect([name(), asked]).toEqual(['规则2', []]);
});

test('what is not saved goes only if the user wants it to', async () => {
  rename('改过');
  await store.select(2);
  await store.changeProduct('12');
  await store.changeCategory('F');
  // Another rule, another product and another category each ask once, and after a no all three are
  // still as they were.
  expect([name(), store.fundid, store.btnValue]).toEqual(['改过', '5', 'A']);
  expect(asked).toEqual([UNSAVED, UNSAVED, UNSAVED]);
  agrees = true;
  await store.select(2);
  expect(name()).toBe('规则2');
});

test('neither a switch nor what somebody else saves takes away what is being edited', async () => {
  rename('改过');
  // The status passed is the one the row has now, and the store sends the other: '0' becomes '1'.
  // The count stays 1, as only the new name is the user's own change.
  await store.onRollChange({ risk_id: 3, status: '0' });
  expect([name(), store.currRiskDetailInfo?.risk_info.status, store.changes?.count]).toEqual(['改过', '1', 1]);
  answers = ({ action_type }) =>
    action_type === riskAction.UpdateRiskEnableStatus ? { errcode: 1, errmsg: '没有权限', results: [] } : undefined;
  await store.onRollChange({ risk_id: 3, status: '1' });
  expect([name(), told]).toEqual(['改过', ['没有权限']]);
  answers = () => undefined;

  // another officer's switch isn't undone by who saves later
  rules.set(3, withInfo(rules.get(3)!, { status: '0' }));
  await store.refreshRiskList();
  // A status that differs at the firm is simply taken over. It is no conflict, so `foreign` stays
  // undefined.
  expect([name(), store.currRiskDetailInfo?.risk_info.status, store.foreign]).toEqual(['改过', '0', undefined]);

  rules.set(3, withInfo(rules.get(3)!, { summary: '他人所改' }));
  await store.refreshRiskList();
  expect([name(), store.foreign]).toMatchObject(['改过', { risk_info: { summary: '他人所改' } }]);
  // With a name that a colleague has changed, saving is refused until `restore` has taken over the
  // firm's version.
  expect(await store.save()).toBe(false);
  expect(rules.get(3)?.risk_info.summary).toBe('他人所改');
  store.restore();
  expect([name(), store.isUnsaved]).toEqual(['他人所改', false]);
  // without changes of his own, the user sees what the firm has
  rules.delete(3);
  await store.refreshRiskList();
  expect(store.currRiskDetailInfo).toBeUndefined();
});

test('rules of a pair go on and off together, if the user wants that', async () => {
  await store.onRollChange({ risk_id: 2, status: '0' });
  expect(sent).toEqual([]);
  agrees = true;
  await store.onRollChange({ risk_id: 2, status: '0' });
  // Rule 2 is switched, but its partner 1 has to go with it in the same request. 49 is the
  // character code of '1'.
  const off = (risk_id: number) => ({ risk_id, status: 49 });
  expect(sent).toMatchObject([{ risk_statusmodify_list: [off(1), off(2)] }]);
});

test('a new rule is row 0, and after it was saved the one that the firm names', async () => {
  store.add({ summary: '新规则', ctrl_fund_pro: '12,7', status: '0' }, '1001');
  // The rule isn't for product 5, so the view moves to one of its own: as text, '7' is greater
  // than '12'.
  expect([store.fundid, store.riskList[0]?.risk_id, store.isUnsaved]).toEqual(['7', 0, true]);
  expect(await store.save()).toBe(false);
  expect([told, sent]).toEqual([['请先新增因子指标'], []]);
  // Brings the factor and the step without which the rule can't be saved, but keeps the name that
  // was typed.
  store.edit((rule) => ({ ...ruleOf(0), risk_info: { ...ruleOf(0).risk_info, summary: rule.risk_info.summary } }));
  expect(await store.save()).toBe(true);
  expect([store.currRiskDetailInfo?.risk_id, name(), store.isUnsaved]).toEqual([40, '新规则', false]);
  expect(sent).toMatchObject([{ action_type: riskAction.Add, risk_info_upd: { risk_ctrl: [{ ctrl_value: 0.05 }] } }]);
});

/** Asks for the list while the first question after a change is under way, and is answered later. */
function noticeInTime(): { asked?: Promise<void> } {
  // An object, because the promise comes into being only while the test's save or removal is
  // running.
  const notice: { asked?: Promise<void> } = {};
  let isNoticed = false;
  answers = ({ action_type }) => {
    // Lets everything pass until a change has been sent, and again once the notice's request has
    // been handed over.
    if (action_type !== riskAction.Query || !sent.length || notice.asked) return undefined;
    // The question asked from within `refreshRiskList` below ends up here. A timer lets promise
    // steps that are already queued go first, so this answer comes late.
    if (isNoticed) return new Promise((resolve) => setTimeout(() => resolve(undefined)));
    // Has to be set before the call: `refreshRiskList` can ask while it is being called, when
    // `notice.asked` is still empty.
    isNoticed = true;
    notice.asked = store.refreshRiskList();
    return undefined;
  };
  return notice;
}

test('a new rule stays chosen when the notice of its own save asks for the list, too', async () => {
  const notice = noticeInTime();
  store.add({ summary: '新规则', ctrl_fund_pro: '7', status: '0' }, '1001');
  store.edit(() => ruleOf(0));
  await store.save();
  // The late list could still move the choice away, so the check waits until it has arrived.
  await notice.asked;
  expect(store.currRiskDetailInfo?.risk_id).toBe(40);
});

test('a deleted rule is not looked for when the notice of that asks for the list, too', async () => {
  const notice = noticeInTime();
  await store.remove(3);
  await notice.asked;
  // Empty `told` matters here: nobody is to be told that rule 3 can't be found after deleting it
  // himself.
  expect([name(), told]).toEqual(['规则2', []]);
});

// The list runs 3, 2, 1. Without 3, rule 2 stands in its place; 1 is the last, so the choice goes
// back to 2.
test('the rule that takes the place of a deleted one is chosen next, behind the last the one before', async () => {
  await store.remove(3);
  expect(name()).toBe('规则2');
  await store.select(1);
  await store.remove(1);
  expect(name()).toBe('规则2');
  await store.remove(2);
  expect([name(), store.riskList]).toEqual([undefined, []]);
});

test('what the firm refuses stays as it was typed', async () => {
  rename('改过');
  answers = ({ action_type }) =>
    action_type === riskAction.Update ? { errcode: 1, errmsg: '名称已存在', results: [] } : undefined;
  expect(await store.save()).toBe(false);
  // `isBusy` has to be false again, or the user couldn't correct the name and try once more.
  expect([name(), store.isUnsaved, store.isBusy, told]).toEqual(['改过', true, false, ['名称已存在']]);
});

test.each([true, false])('without an answer the firm is asked whether it has the rule: %s', async (has) => {
  rename('改过');
  answers = (request) => {
    if (request['action_type'] !== riskAction.Update) return undefined;
    // The firm does its work and only the reply is lost. With false nothing is stored, and the
    // store gets the very same reply, so only asking again can tell the two cases apart.
    if (has) answer(request);
    return { errcode: 1, errmsg: '未收到答复', results: [], isUnknown: true };
  };
  expect(await store.save()).toBe(has);
  expect([name(), store.isUnsaved, told]).toEqual(['改过', !has, has ? [] : ['未收到答复']]);
});

test('a new rule that nobody has answered does not come to stand there twice under another name', async () => {
  // Counts attempts, not rules: the firm's side of these requests is never carried out here.
  const added = () => sent.filter(({ action_type }) => action_type === riskAction.Add).length;
  store.add({ summary: '新规则', ctrl_fund_pro: '5', status: '0' }, '1001');
  store.edit((rule) => ({ ...ruleOf(0), risk_info: { ...ruleOf(0).risk_info, summary: rule.risk_info.summary } }));
  answers = (request) =>
    request['action_type'] === riskAction.Add
      ? { errcode: 1, errmsg: '未收到答复', results: [], isUnknown: true }
      : undefined;
  await store.save();
  rename('又一个');
  expect(await store.save()).toBe(false);
  // The first attempt may have gone through, so a second one needs a yes, even though the name is
  // now another.
  expect([asked, added()]).toEqual([[expect.stringContaining('可能已经生效')], 1]);
  agrees = true;
  await store.save();
  expect(added()).toBe(2);
});

test('of two rules that are asked for the later one is shown, whichever answer comes last', async () => {
  let release = () => {};
  // Only the question for rule 1 waits; that for rule 2 is answered at once and overtakes it.
  answers = ({ risk_info_qry }) =>
    (risk_info_qry as TradeRow)['risk_id'] === 1
      ? new Promise((resolve) => {
          release = () => resolve(undefined);
        })
      : undefined;
  const first = store.select(1);
  await store.select(2);
  release();
  await first;
  expect([name(), store.isBusy]).toEqual(['规则2', false]);
});

test.each([
  ['made', async () => store.add({ summary: '新规则', ctrl_fund_pro: '5', status: '0' }, '1001')],
  ['deleted', () => store.remove(3)],
])('whoever waits for a rule while another one is %s can go on', async (_, act) => {
  // The firm has only rule 3 left, so after deleting it there is no next rule whose opening would
  // end the waiting by itself.
  rules = new Map([[3, ruleOf(3)]]);
  let release = () => {};
  // `Object` makes {} of undefined, so requests without `risk_info_qry` can be looked at as well.
  answers = ({ risk_info_qry }) =>
    Object(risk_info_qry)['risk_id'] === 2
      ? new Promise((resolve) => {
          release = () => resolve(undefined);
        })
      : undefined;
  const waiting = store.select(2);
  // Gives the store a turn, so that the question for rule 2 is under way.
  await Promise.resolve();
  expect(store.isBusy).toBe(true);
  await act();
  // Checked before the release: making or deleting a rule ends the waiting itself, not the answer
  // that comes later.
  expect(store.isBusy).toBe(false);
  release();
  await waiting;
  expect(store.isBusy).toBe(false);
});

test('a rule of factors that the firm does not know any more is not opened', async () => {
  // No indicator is called 'gone', so `transformFactorToTableData` finds nothing, and rule 3 stays
  // open.
  const risk_param = [{ risk_factor_param: [{ factor_key: 'A10000', factor_value: 'gone' }] }];
  rules.set(2, { ...ruleOf(2), risk_param });
  await store.select(2);
  expect([name(), told]).toEqual(['规则3', ['无法获取因子(gone)信息，请联系运营人员']]);
});

test('who saves before he hears of a colleague is asked, and undoes neither his switch nor what only the firm knows', async () => {
  const firms = rules.get(2)!;
  // Fields that `RiskRule` doesn't have, hence the cast below. Saving a new name must hand them
  // back unchanged.
  const more = { execorder: 7, tpl_conf: '模板' };
  const info = { ...firms.risk_info, ...more };
  rules.set(2, {
    ...firms,
    risk_info: info,
    risk_account_ctrl_param: { ...firms.risk_account_ctrl_param, ctrl_way: 2 },
  } as RiskRule);
  await store.select(2);
  rename('改过');
  // no notice of these two has come
  rules.set(2, withInfo(rules.get(2)!, { status: '1' }));
  // Only the colleague's switch differs, so nobody is asked, and the firm has both the new name
  // and status '1' afterwards.
  expect([await store.save(), asked]).toEqual([true, []]);
  expect(rules.get(2)).toMatchObject({
    ...{ risk_info: { ...more, summary: '改过', status: '1' }, risk_account_ctrl_param: { ctrl_way: 2 } },
  });
  rename('再改');
  rules.set(2, { ...rules.get(2)!, risk_ctrl: [{ ...step, ctrl_value: 0.02 }] });
  // Steps are another matter: the user is asked, and after his no the colleague's 0.02 stays.
  // After a yes, his own 0.05 replaces it.
  expect([await store.save(), asked.length, rules.get(2)?.risk_ctrl[0]?.ctrl_value]).toEqual([false, 1, 0.02]);
  agrees = true;
  expect([await store.save(), rules.get(2)?.risk_ctrl[0]?.ctrl_value]).toEqual([true, 0.05]);
  rename('不知');
  // If the firm can't be asked how the rule stands now, nothing is saved and the edit is kept.
  answers = ({ action_type }) =>
    action_type === riskAction.Query ? { errcode: 1, errmsg: '网络异常', results: [] } : undefined;
  expect([await store.save(), told.at(-1), store.isUnsaved, store.isBusy]).toEqual([false, '网络异常', true, false]);
});

test('a switch that comes through while a rule is looked at before it is saved hides no change of a colleague', async () => {
  rename('改过');
  rules.set(3, { ...rules.get(3)!, risk_ctrl: [{ ...step, ctrl_value: 0.02 }] });
  answers = async () => {
    // Taken back first, as the switch below asks through `answers` too and would otherwise start
    // another switch, without end.
    answers = () => undefined;
    await store.onRollChange({ risk_id: 3, status: '0' });
    return undefined;
  };
  // The switch touches the same rule, and yet the 0.02 has to be noticed as a colleague's change
  // and asked about.
  expect([await store.save(), asked.length, rules.get(3)?.risk_ctrl[0]?.ctrl_value]).toEqual([false, 1, 0.02]);
});

test('what was thought out on an older rule is not done to the newer one', async () => {
  const before = store.currRiskDetailInfo!;
  // Builds on the steps of `before`: done to the newer rule, it would bring back 0.05 in place of
  // the colleague's 0.02.
  const change = (rule: RiskRule) => ({
    ...rule,
    risk_ctrl: [...before.risk_ctrl, { ...step, ctrl_value: 0.04, action: 2 }],
  });
  rules.set(3, { ...rules.get(3)!, risk_info: { ...before.risk_info, status: '1' } });
  await store.refreshRiskList();
  // Only the status has changed since `before`, so the edit still goes through.
  expect(store.editAsOf(before, (rule) => rule)).toBe('');
  rules.set(3, { ...rules.get(3)!, risk_ctrl: [{ ...step, ctrl_value: 0.02 }] });
  await store.refreshRiskList();
  expect(store.editAsOf(before, change)).toMatch('已更新');
  expect(store.currRiskDetailInfo?.risk_ctrl.map(({ ctrl_value }) => ctrl_value)).toEqual([0.02]);
  // pairs are saved all at once
  const pairs = store.relatedRisks;
  // The second list is what the user started from. The firm has the pair 1 and 2, so an empty one
  // is out of date and refused; with `pairs` the same request goes through.
  expect(await store.relate([], [])).toMatch('已被他人修改');
  expect(sent).toEqual([]);
  expect(await store.relate([], pairs)).toBe('');
});

test.each([
  ['生效开始时间不能晚于结束时间', { effect_begintime: 210000, effect_endtime: 23000 }],
  ['条件范围的下限不能大于上限', { action_condition: '050201', action_minvalue: '1.2', action_maxvalue: '0.8' }],
])('a rule that would never hold an order is not saved: %s', async (fault, condition) => {
  store.edit((rule) => ({ ...rule, risk_condition: { ...rule.risk_condition, ...condition } }));
  expect([await store.save(), told, sent]).toEqual([false, [fault], []]);
});
