/*
 * Asks the firm for workflows, their middle nodes, templates and users, sends changed workflows,
 * and offers the choices for the forms. Reads throw an error with a readable text, while a change
 * answers with the refusal as a string, so callers handle the two differently. Before several
 * workflows are changed, their rows are read again and joined with the account's other ways and
 * the middle nodes. Names come from the dictionaries first, with tables kept here for when those
 * have none.
 */
import { sendChange } from '@ob/renderer';
import { ADMIN_LBM, allPages, businessProps, type RowPage, type TradeRow, textOf } from '@ob/trade';
import type { SelectOption } from '../../forms/common/definitions';
import { questionFault, refusalOf } from '../../forms/common/universal-query';
import { dictionaries, formDefinitionApi } from '../../page/admin-host';

// What the pages of workflows ask the firm, and what they offer.

const PAGE = 300;
/**
 * Shared by the calls here; the reads add isQuery, the change does not.
 */
const whole = { tryUpOneDataset: false, keepDatasetWithEmpty: true, alertErr: false } as const;

/** Every row of a question. It throws what users are to read when one of the pages is missing. */
export async function queryWorkflows(asked: TradeRow): Promise<readonly TradeRow[]> {
  // Each filter goes with the length of its text, not the number of ids: '501,1001' gives 8.
  const lengths = ['orgid', 'projectid', 'fundid'].map((name) => [`${name}len`, textOf(asked[name]).length]);
  const ask = async (current_page = 1): Promise<RowPage<number>> => {
    const params = { ...asked, ...Object.fromEntries(lengths), page_size: PAGE, current_page };
    const answer = await formDefinitionApi.callLBMAsync(ADMIN_LBM.PRO_WORKFLOW, params, { ...whole, isQuery: true });
    if (answer.errcode) throw new Error(questionFault(answer));
    const [rows = []] = answer.data as TradeRow[][];
    // A full page may have a successor, so 300 rows lead to page 2 even if that turns out empty;
    // 299 end the reading.
    return { rows, next: rows.length < PAGE ? undefined : current_page + 1 };
  };
  const { rows, missing } = await allPages(ask);
  // Part of the rows is not handed out: a conflict with a branch on the missing page would go
  // unnoticed, and a workflow there would look deleted.
  if (missing) throw new Error(missing);
  return rows;
}

/** '' when the firm has it. */
export async function setUpWorkflow(request: TradeRow, send = sendChange): Promise<string> {
  // workflowFormToRequest gives null when no node stands in the middle; it is sent as ''.
  const params = { ...request, transfer_data: request['transfer_data'] ?? '' };
  return refusalOf(await send(ADMIN_LBM.PRO_WORKFLOW_SETUP, params, whole));
}

/**
 * For questions with a single answer: it takes the first dataset and asks for no further pages.
 */
async function read(funcid: number, params: TradeRow): Promise<TradeRow[]> {
  const answer = await formDefinitionApi.callLBMAsync(funcid, params, { ...whole, isQuery: true });
  if (answer.errcode) throw new Error(questionFault(answer));
  return (answer.data as TradeRow[][])[0] ?? [];
}

export const queryMiddle = ({ projectid, sno }: TradeRow): Promise<TradeRow[]> =>
  read(ADMIN_LBM.PRO_WORKFLOW_TRANSFER_DATA_QUERY, { projectid, sno });

/** They are saved whole, so they are taken as the firm has them now, not as they were listed. */
export async function latestWorkflows(rows: readonly TradeRow[]) {
  // One question covers all accounts, each named once: rows of the projects 7, 7 and 9 ask for
  // '7,9'.
  const now = await queryWorkflows({ projectid: [...new Set(rows.map(({ projectid }) => projectid))].join() });
  // The flowtype belongs to the match because a workflow that has become another type has other
  // posts at its nodes; it then counts as not found.
  const isSame = (one: TradeRow, other: TradeRow) =>
    ['projectid', 'sno', 'flowtype'].every((name) => textOf(one[name]).trim() === textOf(other[name]).trim());
  const known = [];
  for (const listed of rows) {
    const row = now.find((one) => isSame(one, listed));
    const workflow = now.filter(({ projectid }) => textOf(projectid) === textOf(listed['projectid']));
    // The order of rows is kept. workflow holds all ways of the account, which the check for equal
    // first users needs, and middle is asked for only when the row is still there.
    known.push({ listed, row, workflow, middle: row ? await queryMiddle(row) : [] });
  }
  return known;
}

export interface PostUsers {
  readonly [post: string]: readonly SelectOption[];
}

/** Who may stand at a node, by what people of that post do. */
export async function getPostUserLists(orgid: string): Promise<PostUsers> {
  // The four questions run side by side, and one that fails fails them all. The keys are the codes
  // getNodeRole returns, so a node's role looks up its users directly.
  const lists = ['1', '2', '3', '4'].map(async (actiontype) => {
    const rows = await read(ADMIN_LBM.PRO_WORKFLOW_SETUP_USER_QUERY, { actiontype, orgid });
    const options = rows.map(({ userid, username }) => {
      const value = textOf(userid);
      return { value, label: `${value} - ${textOf(username)}` };
    });
    return [actiontype, options] as const;
  });
  return Object.fromEntries(await Promise.all(lists));
}

/**
 * Indexed by the number of middle nodes; from four on the label is built from the number.
 */
const middles = ['', '一级审批', '二级审批', '三级审批'];

export async function queryTemplates(): Promise<SelectOption[]> {
  const rows = await read(ADMIN_LBM.PRO_WORKFLOW_TEMPLATE_QUERY, {});
  return rows.map(({ flowtype, transfer_count }) => {
    const count = Number(transfer_count);
    const more = count ? `（${middles[count] ?? `${count}级审批`}）` : '';
    // The value is what templateOf takes apart again: type 5 with a count of 2 gives '5-2'.
    return { value: `${textOf(flowtype)}-${count}`, label: flowTypeName(flowtype) + more };
  });
}

const flowTypes: Readonly<Record<string, string>> = {
  ...{ '0': '投资经理', '1': '投资经理-审批', '2': '投资经理-交易员', '3': '投顾-审批', '4': '投顾-交易员' },
  ...{ '5': '投资经理-多级审批-交易员', '6': '投资经理-多级审批', '7': '投顾-多级审批-交易员', '8': '投顾-多级审批' },
};
/** As the firm's dictionary has it, if it does. */
export const flowTypeName = (flowtype: unknown): string =>
  dictionaries.getDictSubItemName('900021', flowtype) || (flowTypes[textOf(flowtype)] ?? '');
/**
 * Keys that are whole numbers are listed in ascending order, so the options run from 0 to 8.
 */
export const flowTypeOptions = (): SelectOption[] =>
  Object.keys(flowTypes).map((value) => ({ value, label: `${value}-${flowTypeName(value)}` }));

/** Ways with somebody who approves may let cancels through without him. */
export const allowsExemption = (flowtype: unknown): boolean => !['0', '2', '4', ''].includes(textOf(flowtype).trim());

const markets: Readonly<Record<string, string>> = { '0': '深圳', '1': '上海', '8': '沪港通', G: '深港通', '9': '北京' };
export const marketOptions = (): SelectOption[] => {
  // The table above serves only when the dictionary has no markets; the two are not merged. In
  // that case 'G' comes last, since number-like keys are listed first.
  const known = dictionaries
    .getDict('markets')
    .map(({ subitem, subitemname }) => ({ value: subitem, label: subitemname }));
  return known.length ? known : Object.entries(markets).map(([value, label]) => ({ value, label }));
};
/**
 * A branch that has all of these chosen is sent as '@', so this list also decides what counts as
 * no limit.
 */
export const bsflagOptions = (): SelectOption[] =>
  Object.entries(businessProps).map(([value, { text }]) => ({ value, label: textOf(text) || value }));
/**
 * '0' is also what an empty node starts with. The choice is sent only for workflows in auto mode;
 * otherwise a blank goes out.
 */
export const offlineOptions: readonly SelectOption[] = [
  { value: '0', label: '等待该节点用户' },
  { value: '1', label: '转交其他在线用户' },
];
