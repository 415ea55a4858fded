/*
 * Checks the risk service of a test firm through the lines of three logged-in users: two officers
 * and a trader. Each request goes through `ask`, which gives either the rows or the error text, so
 * a test can expect a refusal as plainly as a result. The firm is shared, and what one test saves
 * is still there for the next.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TradeRow } from '../../base/core/common/trade/row';
import { PB_LBM } from '../../base/core/common/vocabulary/function-ids';
import { riskAction, riskBusiness, riskQuestion } from '../../base/risk/common/risk-request';
import { readRiskRule } from '../../base/risk/common/rule';
import { openFirm } from './test-trader';

let firm: Awaited<ReturnType<typeof openFirm>>;
type User = Awaited<ReturnType<typeof firm.logIn>>;
/**
 * Empty until `beforeAll` has logged the users in; the cast only satisfies the types.
 */
let [officer, other, trader] = [] as unknown as [User, User, User];

beforeAll(async () => {
  firm = await openFirm();
  [officer, other, trader] = [await firm.logIn('80012'), await firm.logIn('80013'), await firm.logIn('100001')];
});
afterAll(() => firm.stop());

const { classes, rules } = riskBusiness;
const { Query, Add, Update, Delete } = riskAction;
/**
 * Results are a list of row lists, so `[[row]]` in the tests takes the first row of the first
 * list.
 */
const ask = async ({ line }: User, busi_type: number, action_type: number, params: TradeRow) => {
  const answer = await line.callBinary(PB_LBM.RISKINFO_QUERY, { busi_type, action_type, ...params });
  return answer.errcode ? String(answer.errmsg) : (answer.results as TradeRow[][]);
};

test('a rule comes back as it was saved, colleagues hear of it, and traders may only read', async () => {
  const detail = { risk_info_qry: { query_type: riskQuestion.detail, risk_id: 3 } };
  const [[row]] = (await ask(officer, rules, Query, detail)) as [[TradeRow]];
  const rule = readRiskRule(row);
  expect(rule).toMatchObject({ risk_id: 3, risk_ctrl: [{ ctrl_value: 0.2 }, { ctrl_value: 0.3 }] });
  // Listens before the update is sent, as a notice that came earlier than the listener would be
  // missed.
  const heard = other.line.next(({ data }) => Object(data)['topic'] === 'manager.info.notice');
  // The summary has tags and Chinese text, so the comparison below also shows that both survive
  // saving and reading.
  const changed = { ...rule, risk_info: { ...rule.risk_info, summary: '<b>银行</b>', status: '0' } };
  // The id comes back as a string although it was sent as a number.
  expect(await ask(officer, rules, Update, { risk_info_upd: changed })).toEqual([[{ risk_id: '3' }]]);
  expect(Object(await heard)['data']).toMatchObject({ data: { busitype: '2', module: 'risk' } });
  const [[after]] = (await ask(trader, rules, Query, detail)) as [[TradeRow]];
  // what it left out has its defaults
  expect(readRiskRule(after)).toMatchObject(changed);
  // The same trader could read the rule just above; only the change is refused, with a message
  // instead of rows.
  expect(await ask(trader, rules, Delete, { risk_info_upd: { risk_id: 3 } })).toBe('没有修改风控3的权限');
});

test('a class keeps its members, and goes when no rule names it', async () => {
  const risk_custom_classify_list = [{ market: '1', stkcode: '600000' }];
  // A new class is sent without a number; the answer to the request brings the one it was given.
  const upd = { class_sno: '', class_type: 50, orgid: '1001', class_name: '新分类', risk_custom_classify_list };
  const [[saved]] = (await ask(officer, classes, Add, { risk_stkctrlclass_upd: upd })) as [[TradeRow]];
  const class_sno = Number(saved['class_sno']);
  const members = { risk_stkctrlclass_qry: { query_type: 1, class_sno } };
  expect(await ask(other, classes, Query, members)).toMatchObject([[{ market: '1', stkcode: '600000' }]]);
  const bare = { class_sno: 101 };
  // Class 101 is still named by a rule, so deleting it must fail. The new class is named by none
  // and can go, even at the hands of someone other than the officer who added it.
  expect(await ask(other, classes, Delete, { risk_stkctrlclass_upd: bare })).toMatch('使用该分类');
  expect(await ask(other, classes, Delete, { risk_stkctrlclass_upd: { class_sno } })).toEqual([[]]);
  // The query that found a member before must now end in an error, not in an empty list.
  expect(await ask(other, classes, Query, members)).toMatch('可能已被删除');
});
