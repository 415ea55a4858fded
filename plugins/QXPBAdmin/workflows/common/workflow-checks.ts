import { errorText, splitList, type TradeRow, textOf } from '@ob/trade';
import type { SelectOption } from '../../forms/common/definitions';
import { DIRECTOR_ALONE, OperateType, templateOf, type WorkflowChoices, type WorkflowForm } from './workflow-form';

// What speaks against a workflow before the firm is asked.

export interface CheckedWorkflow extends WorkflowChoices {
  readonly form: WorkflowForm;
  readonly isDefault: boolean;
  /** The one that is changed, and all of its account. */
  readonly row: TradeRow;
  readonly isAdd: boolean;
  readonly workflow: readonly TradeRow[];
}

const noUser = '流程内的节点用户至少为一个，保存失败';
const usersOf = ({ users, firstChoice }: WorkflowForm['nodes'][number]) =>
  [...(firstChoice ? [firstChoice] : []), ...users].filter(Boolean);

/** '' when it can be saved. */
export function validateWorkflowForm(checked: CheckedWorkflow): string {
  const { form } = checked;
  if (!form.template) return '请选择流程类型';
  if (!form.bsflags.length) return '请选择委托方向';
  if (!form.markets.length) return '请选择市场';
  return checkBranchFirstNodeConflict(checked) || nodesFault(form);
}

/**
 * The same of one that was opened as it had `begun`, with what the firm has now. It is saved whole: whoever a colleague has put there
 * or taken away since would be gone, or back.
 */
export async function saveFault(
  checked: Omit<CheckedWorkflow, 'workflow'>,
  begun: WorkflowForm,
  read: () => Promise<{ readonly form: WorkflowForm; readonly workflow: readonly TradeRow[] }>,
): Promise<string> {
  try {
    const { form, workflow } = await read();
    const isSame = JSON.stringify(form) === JSON.stringify(begun);
    return isSame
      ? validateWorkflowForm({ ...checked, workflow })
      : '该流程在打开之后已被修改，本次未保存：请取消后重新打开';
  } catch (error) {
    return `未保存：${errorText(error)}`;
  }
}

function nodesFault({ nodes, operatetype, template }: WorkflowForm): string {
  const users = nodes.map(usersOf);
  if (operatetype === OperateType.disperse) {
    const isAlone = (own: readonly string[], before: readonly string[] = []) =>
      !own.length || (own.length === 1 && before.includes(own[0]!));
    const isWrong = users.some((own, at) => isAlone(own, users[at - 1]));
    return isWrong ? '节点用户需大于等于两个，或与上一节点用户不相同的一个用户' : '';
  }
  // what the terminal hands on by itself goes to somebody first
  const isLost = nodes.some((node, at) =>
    operatetype === OperateType.auto && at > 0 ? !node.firstChoice : !users[at]?.length,
  );
  if (isLost) return noUser;
  if (operatetype !== OperateType.manul) return '';
  if (templateOf(template).flowtype === DIRECTOR_ALONE) return '单节点流程不允许设置手动分发';
  const all = users.flat();
  return new Set(all).size < all.length ? '该用户已经存在其他节点内，工作流不允许出现重复用户' : '';
}

/**
 * Two branches of an account that are for the same market and direction must not begin with the same user: nobody could tell which
 * way his instructions take.
 */
export function checkBranchFirstNodeConflict(checked: CheckedWorkflow): string {
  const { form, isDefault, workflow, isAdd, row, markets, bsflags } = checked;
  if (isDefault) return '';
  const others = workflow.filter(({ sno }) => Number(sno) !== 0 && (isAdd || Number(sno) !== Number(row['sno'])));
  let fault = '';
  for (const user of form.nodes[0] ? usersOf(form.nodes[0]) : []) {
    for (const other of others) {
      if (!splitList(other['firstnode']).includes(user)) continue;
      const market = firstIn(markets, form.markets, other['markets']);
      const flag = firstIn(bsflags, form.bsflags, other['bsflags']);
      if (!market || !flag) continue;
      fault = `分支工作流首节点用户中用户存在重复且【${flag.label}】+【${market.label}】重复的情况，请核实设置参数`;
      break;
    }
  }
  return fault;
}

function firstIn(options: readonly SelectOption[], chosen: readonly string[], held: unknown): SelectOption | undefined {
  const list = splitList(held);
  return options.find(({ value }) => chosen.includes(value) && (list.includes('@') || list.includes(value)));
}

/** Which rows can be changed together, or get a workflow together. '' when they can. */
export function validSelectedList(rows: readonly TradeRow[], kind: 'update' | 'add'): string {
  const isSame = (name: string) => new Set(rows.map((row) => textOf(row[name]).trim())).size <= 1;
  const hasWay = (row: TradeRow) => textOf(row['flowtype']).trim() !== '';
  if (kind === 'add') {
    if (!isSame('orgid')) return '批量产品设置仅支持单个机构下的产品';
    return rows.some(hasWay) ? '需所有产品工作流均为空' : '';
  }
  if (!isSame('orgid')) return '批量设置产品工作流仅支持单个机构产品';
  if (!rows.every(hasWay)) return '批量设置产品工作流节点工作流模板不能为空';
  return isSame('flowtype') ? '' : '批量设置产品工作流节点工作流模板必须全部一致';
}

/** Users who come into a node of several workflows, or leave it. Without anybody left a node can't stay. */
export interface NodeChange {
  readonly node: 'first' | 'last';
  readonly added: readonly string[];
  readonly removed: readonly string[];
}

export function changeNode(form: WorkflowForm, { node, added, removed }: NodeChange): WorkflowForm | { fault: string } {
  if (form.operatetype === OperateType.auto) return { fault: '自动分发的产品工作流不支持批量新增或删除用户' };
  const index = node === 'first' ? 0 : form.nodes.length - 1;
  const nodes = form.nodes.map((one, at) => {
    if (at !== index) return one;
    const left = one.users.filter((user) => !removed.includes(user));
    return { ...one, users: [...left, ...added.filter((user) => !left.includes(user))] };
  });
  const changed = { ...form, nodes };
  const fault = nodesFault(changed);
  return fault ? { fault } : changed;
}
