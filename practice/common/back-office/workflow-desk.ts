/*
 * Turns stored workflows into flat rows for screens, and submitted forms back into workflows. A
 * workflow is a list of nodes, each a list of user ids, with heads and offline running parallel to
 * it by index. The flow type picks the field names of the first and last node in both directions;
 * the nodes between travel apart, through middleRows when read and transfer_data when saved.
 * Saving makes all its checks before it touches the store, and treats sno 0 as the default
 * workflow.
 */
import { numberOf, splitList, type TradeRow, textOf } from '../../../base/core/common/trade/row';
import { ALL_MARKET, WorkflowMode } from '../../../base/core/common/trade/workflow';
import { flowType_const as flow, pb_post_val as posts } from '../../../base/core/common/vocabulary/codes';
import { clientOf, fundAccountOf } from '../base-info/accounts';
import { hasProject, type Project } from '../seed-projects';
import type { SeedUser } from '../seed-users';
import type { FirmWorkflow, FirmWorkflows } from '../workflows';

// How administrators see and change the ways that instructions take.

const types = Object.values(flow);
/** By its first and its last node. */
const startsWith = (flowtype: string) => (['3', '4', '7', '8'].includes(flowtype) ? 'instructor' : 'director');
/**
 * The result is also a piece of field names, as in head_trader and tradernolog, both when reading
 * and when saving. Type "5" runs from director to trader, type "8" from instructor to approver.
 */
const endsWith = (flowtype: string) => (['2', '4', '5', '7'].includes(flowtype) ? 'trader' : 'approver');
/**
 * From the short names that users carry to the codes that postRows is asked for. A user without
 * posts counts as "im".
 */
const codes: Readonly<Record<string, string>> = {
  ia: posts.ia,
  im: posts.im,
  dealer: posts.dealer,
  assessor: posts.assessor,
};

/** The kinds of ways, and how many may stand between the first and the last. */
export const templateRows = (): TradeRow[] =>
  types.flatMap((flowtype) => {
    // Types from "5" up give three rows each, the others a single row with 0. This compares texts,
    // which suits codes of one digit.
    const counts = flowtype >= '5' ? [1, 2, 3] : [0];
    return counts.map((transfer_count) => ({ flowtype, transfer_count }));
  });

/** Who has a post in an organisation. */
export const postRows = (users: readonly SeedUser[], post: string, orgid: string): TradeRow[] =>
  users
    .filter(
      (user) => (!orgid || user.orgid === orgid) && (user.posts ?? 'im').split(',').some((one) => codes[one] === post),
    )
    .map(({ uid, name, orgid: own }) => ({ userid: uid, username: name, orgid: own }));

export function workflowRows(workflows: FirmWorkflows, projects: readonly Project[], asked: TradeRow): TradeRow[] {
  // A field that was not asked about lets every row pass.
  const isAsked = (name: string, value: unknown) => {
    const list = splitList(asked[name]);
    return !list.length || list.includes(textOf(value));
  };
  return projects
    .flatMap((project) => {
      const own = workflows.of(project.projectid);
      const account = {
        ...{ orgid: '1001', fundid: project.fundid, projectid: project.projectid },
        ...{ exfundacct: fundAccountOf(project), custid: clientOf(project) },
      };
      // An account without a workflow still gets one row, with an empty flowtype; asking for a
      // certain flowtype drops it.
      return own.length ? own.map((one) => ({ ...account, ...rowOf(one) })) : [{ ...account, sno: 0, flowtype: '' }];
    })
    .filter((row: TradeRow) =>
      ['orgid', 'fundid', 'projectid', 'flowtype', 'exfundacct', 'custid'].every((name) => isAsked(name, row[name])),
    );
}

function rowOf(workflow: FirmWorkflow): TradeRow {
  const { sno, flowname, flowtype, mode, isExempt, markets, bsflags, nodes, heads = [], offline = [] } = workflow;
  const last = nodes.length - 1;
  const [firstnode, lastnode] = [nodes[0]?.join() ?? '', nodes[last]?.join() ?? ''];
  const ender = endsWith(flowtype);
  // The four role fields start blank and the computed keys below fill them, so the order of the
  // spreads matters. Type "7" with nodes [1], [2, 3], [4] gives instructor "1", trader "4" and
  // transfer_count 1. A stored head of 0 stays 0; the node's first user stands in only when no
  // head is stored and the mode is auto.
  return {
    ...{ sno, flowname, flowtype, operatetype: mode, insapprovetype: mode, exemptiontype: isExempt ? '1' : '0' },
    ...{ markets, bsflags, firstnode, lastnode, director: '', instructor: '', trader: '', approver: '' },
    ...{
      head_trader: 0,
      head_approver: 0,
      tradernolog: ' ',
      approvernolog: ' ',
      transfer_count: Math.max(0, last - 1),
    },
    [startsWith(flowtype)]: firstnode,
    ...(last > 0 && {
      [ender]: lastnode,
      [`head_${ender}`]: heads[last] ?? (mode === WorkflowMode.auto ? (nodes[last]?.[0] ?? 0) : 0),
      [`${ender}nolog`]: offline[last] ?? ' ',
    }),
  };
}

export function middleRows(workflows: FirmWorkflows, projectid: number, sno: number): TradeRow[] {
  const found = workflows.of(projectid).find((one) => one.sno === sno);
  const { nodes = [], mode = '', heads = [], offline = [] } = found ?? {};
  // The slice drops the first and last node, so at + 1 leads back to the place in heads and
  // offline. Two nodes or fewer, or an unknown sno, give no rows.
  return nodes.slice(1, -1).map((users, at) => ({
    ...{ trans_order: at + 1, approver: users.join(), insapprovetype: mode, approvernolog: offline[at + 1] ?? ' ' },
    head_approver: heads[at + 1] ?? (mode === WorkflowMode.auto ? (users[0] ?? 0) : 0),
  }));
}

export interface WorkflowDesk {
  readonly workflows: FirmWorkflows;
  readonly projects: readonly Project[];
  readonly users: readonly SeedUser[];
}

/**
 * Numbers are needed because user ids are compared with ===.
 */
const idsIn = (value: unknown): number[] => splitList(value).map(Number);

/** Keeps a workflow, or removes it. Answers why not, or ''. */
export function saveWorkflow({ workflows, projects, users }: WorkflowDesk, params: TradeRow): string {
  const projectid = numberOf(params['projectid']);
  const project = projects.find((one) => one.projectid === projectid);
  if (!project) return `资产单元${textOf(params['projectid'])}不存在`;
  const own = workflows.of(projectid);
  const sno = numberOf(params['sno']);
  const action = textOf(params['action']);
  if (action === 'D') {
    if (!own.some((one) => one.sno === sno)) return '该工作流不存在，可能已被删除';
    // Together with the demand below that a default be set first, this keeps a default wherever
    // other workflows exist. The default can go only when it is the last one left.
    if (sno === 0 && own.length > 1) return '多工作流场景中，默认工作流不允许删除';
    workflows.remove(projectid, sno);
    return '';
  }
  if (action !== 'A' && action !== 'U') return `操作类型${action}有误`;
  if (action === 'U' && !own.some((one) => one.sno === sno)) return '该工作流不存在，可能已被删除';
  const isDefault = textOf(params['defaultflow']) === '1';
  if (action === 'A' && isDefault && own.some((one) => one.sno === 0)) return '该资产单元已有默认工作流';
  if (action === 'A' && !isDefault && !own.some((one) => one.sno === 0)) return '请先设置默认工作流';
  const flowtype = textOf(params['flowtype']);
  if (!types.includes(flowtype as never)) return `流程类型${flowtype}有误`;
  const ender = endsWith(flowtype);
  // Middle nodes come as arrays read by place: the second item is the head, the third the
  // approvers, the fifth the offline mark.
  const transfer = (params['transfer_data'] as { rows?: unknown[][] } | undefined)?.rows ?? [];
  if (transfer.length !== numberOf(params['transfer_count'])) return '中间节点数量有误';
  // The one type without a last node, so neither its end users nor their head are read from the
  // form.
  const hasEnd = flowtype !== flow.FLOWTYPE_DIRECTOR;
  // Through withHead the preferred user comes first and repeats vanish: head 7 with users 3, 7, 5
  // gives 7, 3, 5. A head who is not among the users joins the node, and so passes through the
  // checks below as well.
  const nodes = [
    idsIn(params[startsWith(flowtype)]),
    ...transfer.map(([, head, approver]) => withHead(idsIn(approver), Number(head))),
    ...(hasEnd ? [withHead(idsIn(params[ender]), numberOf(params[`head_${ender}`]))] : []),
  ];
  if (nodes.some((node) => !node.length)) return '流程内的节点用户至少为一个';
  const stranger = nodes.flat().find((uid) => !users.some((user) => user.uid === uid));
  if (stranger) return `用户${stranger}不存在`;
  // who may not see the account could never let its instructions pass
  const outsider = nodes.flat().find((uid) => !hasProject(users.find((user) => user.uid === uid)!.projects, projectid));
  if (outsider) return `用户${outsider}没有该资产单元的权限`;
  const last = hasEnd ? [{ head: numberOf(params[`head_${ender}`]), offline: textOf(params[`${ender}nolog`]) }] : [];
  // Has to match nodes index by index, hence the placeholder for the first node, which has no
  // head. One middle node and an end make three entries here, as they do in nodes.
  const ends = [
    { head: 0, offline: ' ' },
    ...transfer.map(([, head, , , away]) => ({ head: Number(head), offline: textOf(away) })),
    ...last,
  ];
  // One above the highest number in use, so gaps are not filled: 0, 1 and 4 lead to 5.
  const free = 1 + Math.max(0, ...own.map((one) => one.sno));
  workflows.set({
    ...{
      projectid,
      flowtype,
      nodes,
      mode: textOf(params['operatetype']),
      isExempt: textOf(params['exemptiontype']) === '1',
    },
    ...{ sno: isDefault ? 0 : action === 'A' ? free : sno, flowname: textOf(params['flowname']) },
    ...{ markets: textOf(params['markets']) || ALL_MARKET, bsflags: textOf(params['bsflags']) || ALL_MARKET },
    ...{ heads: ends.map(({ head }) => head), offline: ends.map(({ offline }) => offline) },
  });
  return '';
}

/** Who is preferred belongs to the node. */
const withHead = (users: readonly number[], head: number): number[] => [
  ...new Set([...(head ? [head] : []), ...users]),
];
