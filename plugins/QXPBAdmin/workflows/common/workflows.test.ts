/*
 * Follows one sample workflow from the firm's row to a form and back to a request, and tries the
 * checks that stand between the two. The helpers lay a few overrides over shared fixtures, build
 * the form from them and hand it on with the same choices. Fixtures are copied and not changed, so
 * a test states just what differs from the sample.
 */
import type { TradeRow } from '@ob/trade';
import { expect, test } from 'vitest';
import { changeNode, saveFault, validateWorkflowForm, validSelectedList } from './workflow-checks';
import {
  buildWorkflowNodes,
  isDefaultWorkflow,
  OperateType,
  type WorkflowForm,
  workflowFormToRequest,
  workflowRowToForm,
} from './workflow-form';

const options = (...values: string[]) => values.map((value) => ({ value, label: `${value}号` }));
const choices = { markets: options('0', '1'), bsflags: options('0B', '0S') };
const { manul, auto, disperse } = OperateType;

const account = { orgid: '1001', fundid: 501, projectid: 1001, exfundacct: 'E1', custid: '9' };
/**
 * Type '5' with the one middle row below gives the template '5-1', hence three nodes. With sno 2
 * it is a branch, so its limits on markets and directions count.
 */
const row = {
  ...{ ...account, sno: 2, flowname: '深圳', flowtype: '5', operatetype: auto, markets: '0', bsflags: '@' },
  ...{ director: '1,2', trader: '5,6', head_trader: 5, tradernolog: '1', exemptiontype: '1' },
};
const middle = [{ trans_order: 1, head_approver: 3, approver: '4', approvernolog: '0' }];
/**
 * Overrides are merged before the default is worked out, so an sno or flowtype given here also
 * decides isDefault.
 */
const opened = (over: TradeRow = {}, isAdd = false) => {
  const edited = { ...row, ...over };
  const isDefault = isDefaultWorkflow(edited, isAdd);
  return {
    ...choices,
    row: edited,
    isAdd,
    isDefault,
    form: workflowRowToForm({ ...choices, row: edited, isAdd, isDefault, middle }),
  };
};
const requestOf = (about: ReturnType<typeof opened>) => workflowFormToRequest({ ...about, isCanExemption: true });

test('a workflow that is opened and saved untouched stays as it was', () => {
  // The ids come back as text because the form holds them so; head_trader goes from 5 to '5' and
  // is parsed to 5 again.
  expect(requestOf(opened())).toMatchObject({
    ...{ ...row, fundid: '501', projectid: '1001', instructor: '', approver: '', transfer_count: 1, defaultflow: null },
    transfer_data: { rows: [[1, 3, '4', auto, '0']] },
  });
});

test('markets and directions that are not known here stay when a workflow is saved', () => {
  // Both lists have two codes, as many as there are options, but '1' and '0B' are not among them;
  // so they are sent as listed and not as '@'.
  expect(requestOf(opened({ markets: '0,X', bsflags: '0S,0X' }))).toMatchObject({ markets: '0,X', bsflags: '0S,0X' });
});

test('roles are the first, the last and those between them; who is alone hands nothing on', () => {
  const nodes = (template: string, operatetype: string = manul) => {
    const form = buildWorkflowNodes({ ...opened().form, template, operatetype });
    return [form.operatetype, ...form.nodes.map(({ role }) => role)];
  };
  // '5-2' is two in the middle plus a first and a last, four nodes; '0-0' is a single one, and its
  // manual mode is turned to auto.
  expect([nodes('5-2'), nodes('3-0'), nodes('0-0')]).toEqual([
    [manul, '2', '4', '4', '3'],
    [manul, '1', '4'],
    [auto, '2'],
  ]);
});

test('the first workflow of an account is its default, which holds everywhere; others are branches', () => {
  const first = opened({ flowtype: ' ', sno: 0 }, true);
  // One market is chosen, yet '@' is expected: a default ignores what was picked.
  const form = { ...first.form, markets: ['0'], template: '0-0' };
  expect([first.isDefault, requestOf({ ...first, form })]).toMatchObject([
    true,
    { sno: -1, markets: '@', bsflags: '@', defaultflow: '1', flowname: '默认工作流' },
  ]);
  // The sample's flowtype '5' is not blank, so adding to this row makes a branch even with sno 0.
  // One market of two is sent as '0', both directions as '@'.
  const second = opened({ sno: 0 }, true);
  const part = { ...second.form, markets: ['0'], bsflags: ['0B', '0S'], template: '0-0' };
  expect([second.isDefault, requestOf({ ...second, form: part })]).toMatchObject([
    false,
    { sno: -1, markets: '0', bsflags: '@', defaultflow: null, flowname: '分支工作流' },
  ]);
});

test('an account that has no workflow gets its first one also from who opens its row to change it', () => {
  // isAdd is false here; the blank flowtype alone makes the request an 'A' with sno -1.
  const first = opened({ flowtype: ' ', sno: 0 });
  expect(requestOf({ ...first, form: { ...first.form, template: '0-0' } })).toMatchObject({
    ...{ action: 'A', sno: -1, defaultflow: '1' },
  });
  expect(requestOf(opened())).toMatchObject({ action: 'U', sno: 2 });
});

const withNodes = (operatetype: string, template: string, ...users: string[][]): WorkflowForm => {
  const form = buildWorkflowNodes({ ...opened().form, operatetype, template });
  // operatetype is set again because buildWorkflowNodes turns a lone node to auto; without this
  // the case of a lone node in manual mode could not be built.
  return { ...form, operatetype, nodes: form.nodes.map((node, at) => ({ ...node, users: users[at] ?? [] })) };
};
const faultOf = (form: WorkflowForm, workflow: TradeRow[] = []) =>
  validateWorkflowForm({ ...opened(), form, workflow });

// In the fourth case the last node has only '1', who is also the whole node before it; in the
// fifth '3' is new there, so one user is enough.
test.each([
  ['a node without anybody', withNodes(auto, '1-0', ['1']), '流程内的节点用户至少为一个，保存失败'],
  ['somebody who hands on to himself', withNodes(manul, '1-0', ['1'], ['1']), '该用户已经存在其他节点内'],
  ['one alone who chooses the next', withNodes(manul, '0-0', ['1']), '单节点流程不允许设置手动分发'],
  ['the same one twice among all', withNodes(disperse, '1-0', ['1'], ['1']), '节点用户需大于等于两个'],
  ['one of two who also approves', withNodes(disperse, '1-0', ['1', '2'], ['3']), ''],
])('it is said what speaks against %s', (_, form, fault) => {
  expect(faultOf(form)).toContain(fault);
  // Any text contains '', so the case without a fault needs an exact comparison.
  if (!fault) expect(faultOf(form)).toBe('');
});

test('who saves a workflow takes nobody away whom a colleague has put there since it was opened', async () => {
  const begun = opened().form;
  const form = withNodes(manul, '1-0', ['1'], ['4']);
  const save = (now: () => WorkflowForm) =>
    saveFault({ ...opened(), form }, begun, async () => ({ form: now(), workflow: [] }));
  expect(await save(() => begun)).toBe('');
  // A third trader changes the users of the last node, so the form read now differs from begun and
  // the other checks are not run.
  expect(await save(() => opened({ trader: '5,6,7' }).form)).toContain('在打开之后已被修改');
  const fail = () => {
    throw new Error('查询超时');
  };
  expect(await save(fail)).toBe('未保存：查询超时');
});

test('two branches for the same market and direction do not begin with the same user', () => {
  const form = withNodes(manul, '1-0', ['1'], ['4']);
  const other = { sno: 3, firstnode: '1,8', markets: '0', bsflags: '0S' };
  expect(faultOf(form, [other])).toContain('【0S号】+【0号】');
  // Each lifts one condition: another market, the row's own sno 2, and the default's sno 0, which
  // is left out of the comparison.
  expect(
    [
      { ...other, markets: '1' },
      { ...other, sno: 2 },
      { ...other, sno: 0 },
    ].map((one) => faultOf(form, [one])),
  ).toEqual(['', '', '']);
});

test('several workflows are changed together when they are alike, and never left without anybody', () => {
  const [one, two] = [
    { orgid: '1', flowtype: '1' },
    { orgid: '1', flowtype: '2' },
  ];
  expect([validSelectedList([one, two], 'update'), validSelectedList([one, one], 'update')]).toEqual([
    '批量设置产品工作流节点工作流模板必须全部一致',
    '',
  ]);
  expect(validSelectedList([one], 'add')).toBe('需所有产品工作流均为空');
  const form = withNodes(manul, '1-0', ['1'], ['4']);
  const change = (added: string[], removed: string[]) => changeNode(form, { node: 'last', added, removed });
  // Removal comes first, then the added are appended: ['4'] becomes [] and then ['5']. With nobody
  // added it stays empty, and a fault comes back in place of a form.
  expect(change(['5'], ['4'])).toMatchObject({ nodes: [{ users: ['1'] }, { users: ['5'] }] });
  expect(change([], ['4'])).toEqual({ fault: '流程内的节点用户至少为一个，保存失败' });
});
