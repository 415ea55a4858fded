import { Constants, type TradeRow, textOf, WorkflowMode } from '@ob/trade';
import type { SelectOption } from '../../forms/common/definitions';

// How the instructions of an account find their way: who places them, who approves, who trades. A workflow as the firm keeps it, and
// as somebody changes it: one node after the other.

const { pb_post_val: posts } = Constants;
const { ia, im, dealer, assessor } = posts;

/** Who chooses the next one: the terminal by itself, whoever hands it on, or the quickest of all. */
export const OperateType = { manul: WorkflowMode.manual, auto: WorkflowMode.auto, disperse: WorkflowMode.disperse };
export const DIRECTOR_ALONE = '0';
export const DEFAULT_NAME = '默认工作流';
export const BRANCH_NAME = '分支工作流';
const ALL = '@';
/** What says nothing, in a field of one letter. */
const NONE = ' ';

const firstNodes: Readonly<Record<string, readonly string[]>> = {
  [im]: ['0', '1', '2', '5', '6'],
  [ia]: ['3', '4', '7', '8'],
};
const lastNodes: Readonly<Record<string, readonly string[]>> = {
  [dealer]: ['2', '4', '5', '7'],
  [assessor]: ['1', '3', '6', '8'],
};
const postIn = (nodes: typeof firstNodes, flowtype: string) =>
  Object.keys(nodes).find((post) => nodes[post]!.includes(flowtype));

/** One node. With a first choice the others step in when he isn't there; the first node has no such order. */
export interface WorkflowNode {
  readonly role: string | undefined;
  readonly users: readonly string[];
  /** '' for none. */
  readonly firstChoice: string;
  /** What happens while none of them is there. */
  readonly offline: string;
}

export interface WorkflowForm {
  readonly orgid: string;
  readonly fundid: string;
  readonly projectid: string;
  readonly exfundacct: string;
  readonly custid: string;
  readonly operatetype: string;
  /** The kind of way and how many stand in its middle, "5-2"; '' while none is chosen. */
  readonly template: string;
  readonly nodes: readonly WorkflowNode[];
  readonly flowname: string;
  readonly markets: readonly string[];
  readonly bsflags: readonly string[];
  readonly exemptiontype: string;
}

/** What can be chosen of. */
export interface WorkflowChoices {
  readonly markets: readonly SelectOption[];
  readonly bsflags: readonly SelectOption[];
}

export function templateOf(template: string): { flowtype: string; middle: number } {
  const [flowtype = '', count] = template.split('-');
  return { flowtype, middle: Number(count) || 0 };
}

/** First, last, middle: who is alone is the first. */
export function getNodeRole(index: number, nodeCount: number, flowtype: string): string | undefined {
  if (index === 0) return postIn(firstNodes, flowtype);
  if (index === nodeCount - 1) return postIn(lastNodes, flowtype);
  return nodeCount >= 3 ? assessor : undefined;
}

const emptyNode = { users: [], firstChoice: '', offline: '0' };

/** Empty nodes for a template. Who is alone hands nothing on. */
export function buildWorkflowNodes(form: WorkflowForm): WorkflowForm {
  const { flowtype, middle } = templateOf(form.template);
  const isAlone = flowtype === DIRECTOR_ALONE;
  const count = form.template ? middle + (isAlone ? 1 : 2) : 0;
  const nodes = Array.from({ length: count }, (_, index) => ({
    ...emptyNode,
    role: getNodeRole(index, count, flowtype),
  }));
  return { ...form, operatetype: isAlone ? OperateType.auto : form.operatetype, nodes };
}

const listOf = (value: unknown): string[] =>
  textOf(value)
    .split(',')
    .map((one) => one.trim())
    .filter(Boolean);
const valuesOf = (options: readonly SelectOption[]) => options.map(({ value }) => value);
/** Codes that aren't known here are the firm's all the same. */
const chosenOf = (value: unknown, options: readonly SelectOption[]): string[] => {
  const [listed, known] = [listOf(value), valuesOf(options)];
  if (listed.includes(ALL)) return known;
  return [...known.filter((one) => listed.includes(one)), ...listed.filter((one) => !known.includes(one))];
};
const idOf = (value: unknown): string => (Number(value) ? textOf(value) : '');

export interface EditedWorkflow extends WorkflowChoices {
  /** The account's row, which may have no workflow yet. */
  readonly row: TradeRow;
  readonly isAdd: boolean;
  /** The one that holds where no branch does. */
  readonly isDefault: boolean;
  /** Those between the first and the last node. */
  readonly middle: readonly TradeRow[];
}

/** An account's first workflow is its default; those that are added are branches. */
export const isDefaultWorkflow = (row: TradeRow, isAdd: boolean): boolean =>
  Number(row['sno'] ?? 0) === 0 && !(isAdd && textOf(row['flowtype']).trim() !== '');

export function workflowRowToForm({ row, isAdd, isDefault, middle, markets, bsflags }: EditedWorkflow): WorkflowForm {
  const text = (name: string) => textOf(row[name]);
  const empty: WorkflowForm = {
    ...{ orgid: text('orgid'), fundid: text('fundid'), projectid: text('projectid') },
    ...{ exfundacct: text('exfundacct'), custid: text('custid'), operatetype: OperateType.auto, template: '' },
    ...{ nodes: [], flowname: isDefault ? DEFAULT_NAME : BRANCH_NAME, exemptiontype: '' },
    ...{ markets: isDefault ? valuesOf(markets) : [], bsflags: isDefault ? valuesOf(bsflags) : [] },
  };
  const flowtype = text('flowtype').trim();
  if (!flowtype || isAdd) return empty;
  const form = buildWorkflowNodes({
    ...{ ...empty, exemptiontype: text('exemptiontype'), flowname: text('flowname') || empty.flowname },
    ...{ operatetype: text('operatetype') || OperateType.auto, template: `${flowtype}-${middle.length}` },
    ...{ markets: chosenOf(row['markets'], markets), bsflags: chosenOf(row['bsflags'], bsflags) },
  });
  const last = postIn(lastNodes, flowtype) === dealer ? 'trader' : 'approver';
  const nodes = form.nodes.map((node, index): WorkflowNode => {
    if (index === 0) return { ...node, users: listOf(text('director') || text('instructor')) };
    const isLast = index === form.nodes.length - 1;
    const from = isLast ? row : (middle[index - 1] ?? {});
    const name = isLast ? last : 'approver';
    return {
      ...{ ...node, users: listOf(from[name]), firstChoice: idOf(from[`head_${name}`]) },
      offline: textOf(from[`${name}nolog`]).trim() || node.offline,
    };
  });
  return { ...form, nodes };
}

const transferKeys = ['trans_order', 'head_approver', 'approver', 'insapprovetype', 'approvernolog'];

export interface SavedWorkflow extends WorkflowChoices {
  readonly form: WorkflowForm;
  readonly row: TradeRow;
  readonly isAdd: boolean;
  readonly isDefault: boolean;
  /** Whether this kind of way may leave out who approves. */
  readonly isCanExemption: boolean;
}

/** As the firm takes it. The default holds for all that no branch is made for, so it has no limits. */
export function workflowFormToRequest(saved: SavedWorkflow): TradeRow {
  const { form, row, isAdd, isDefault, isCanExemption } = saved;
  const { flowtype, middle } = templateOf(form.template);
  const isAuto = form.operatetype === OperateType.auto;
  const limited = (chosen: readonly string[], options: readonly SelectOption[]) =>
    isDefault || (chosen.length === options.length && options.every(({ value }) => chosen.includes(value)))
      ? ALL
      : chosen.join();
  const head = ({ firstChoice }: WorkflowNode) => (isAuto && Number.parseInt(firstChoice, 10)) || 0;
  const nolog = ({ offline }: WorkflowNode) => (isAuto ? offline : NONE);
  const [first, ...others] = form.nodes;
  const last = others.at(-1);
  const between = others.slice(0, -1);
  // an account without any gets its first one, whichever way its form was opened
  const isNew = isAdd || !textOf(row['flowtype']).trim();
  const starter = postIn(firstNodes, flowtype) === im ? 'director' : 'instructor';
  const ender = postIn(lastNodes, flowtype) === dealer ? 'trader' : 'approver';
  return {
    ...{ orgid: form.orgid, fundid: form.fundid, projectid: form.projectid, operatetype: form.operatetype, flowtype },
    ...{ exfundacct: form.exfundacct, custid: form.custid, exemptiontype: isCanExemption ? form.exemptiontype : '' },
    ...{ instructor: '', director: '', trader: '', approver: '', head_trader: 0, head_approver: 0 },
    ...{ tradernolog: NONE, approvernolog: NONE, floworder: NONE, transfer_count: middle },
    ...{ flowname: form.flowname.trim() || (isDefault ? DEFAULT_NAME : BRANCH_NAME), sno: isNew ? -1 : row['sno'] },
    action: isNew ? 'A' : 'U',
    ...{ markets: limited(form.markets, saved.markets), bsflags: limited(form.bsflags, saved.bsflags) },
    ...{ defaultflow: isDefault ? '1' : null, [starter]: first?.users.join() ?? '' },
    ...(last && { [ender]: last.users.join(), [`head_${ender}`]: head(last), [`${ender}nolog`]: nolog(last) }),
    transfer_data: between.length
      ? {
          keys: transferKeys,
          rows: between.map((node, at) => [at + 1, head(node), node.users.join(), form.operatetype, nolog(node)]),
        }
      : null,
  };
}
