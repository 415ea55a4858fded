import { flowType_const, PB_GSDT_InstrType } from '../vocabulary/codes';
import { numberOf, type TradeRow, textOf } from './row';

// The ways that instructions of a product take: from those who place them by way of approvers to those who trade them.
// A wrong answer sends an order to the wrong person, so whatever can't be told for certain is left to the firm.

/** Stands for every flag, and for every market. */
export const ALL_BSFLAG = '@';
export const ALL_MARKET = '@';

/** Who chooses the next person: the one who hands the instruction on, or the firm. */
export const WorkflowMode = { manual: '0', auto: '1', disperse: '2' } as const;
export const WorkflowUserStatus = { online: '0', offline: '1', busy: '2' } as const;
export const WorkflowAcceptStatus = { unAccept: '0', accept: '1' } as const;

export type UserStatus = (typeof WorkflowUserStatus)[keyof typeof WorkflowUserStatus];

export const workflowUserStatusText: Readonly<Record<UserStatus, { text: string; className: string }>> = {
  [WorkflowUserStatus.online]: { text: '在线', className: 'online' },
  [WorkflowUserStatus.offline]: { text: '离线', className: 'offline' },
  [WorkflowUserStatus.busy]: { text: '忙碌', className: 'busy' },
};

/** Where the last node of every workflow is. Instructions that have come there may also have a number above 10000. */
export const LAST_NODE = -1;
const HIGHEST_NODE = 10_000;

export interface WorkflowUser {
  readonly userid: number;
  readonly username: string;
  readonly status: UserStatus;
  /** Of the user's node: 0 for the first, `LAST_NODE` for the last. */
  readonly trans_order: number;
}

export interface Workflow {
  /** The same for as long as the firm doesn't change whom and what the workflow is for. */
  readonly key: string;
  /** 0 is the product's default workflow. */
  readonly sno: number;
  readonly projectid: number;
  /** Who places instructions: ids, separated by commas. */
  readonly firstuser: string;
  /** Separated by commas, or "@". */
  readonly bsflags: string;
  readonly markets: string;
  readonly flowname: string;
  readonly flowtype: string;
  readonly mode: string;
  /** Cancels need nobody's consent. */
  readonly isExempt: boolean;
  /** By id. */
  readonly worklist: readonly WorkflowUser[];
}

/** What an instruction is, as far as its way depends on it. Missing flags and markets stand for all. */
export interface Instructed {
  readonly projectid: unknown;
  readonly bsflag?: unknown;
  readonly market?: unknown;
  /** Who placed it. */
  readonly firstUser: unknown;
}

/** Where an instruction or a node is. */
export function nodeOf(location: unknown): number {
  const node = numberOf(location);
  return node > HIGHEST_NODE ? LAST_NODE : node;
}

/** By which flag and market an instruction finds its way: a basket goes to one person, whatever is in it. */
export function flagAndMarketOf(instr: TradeRow): [bsflag: unknown, market: unknown] {
  const isBasket = textOf(instr['instrtype']) === PB_GSDT_InstrType.Combine;
  return isBasket ? [ALL_BSFLAG, ALL_MARKET] : [instr['bsflag'], instr['market']];
}

/** A list as the firm writes it, or its members already. */
export function partsOf(list: unknown): string[] {
  const texts = Array.isArray(list) ? list.map(textOf) : [textOf(list)];
  return texts.flatMap((text) => text.split(',')).flatMap((part) => part.trim() || []);
}

/** The workflows of a user's products, and where in them the user stands. */
export class Workflows {
  readonly all: readonly Workflow[];
  private readonly products = new Map<number, Workflow[]>();
  private readonly places = new Map<string, number[]>();

  constructor(nodes: readonly TradeRow[] = [], locations: readonly TradeRow[] = []) {
    const rows = new Map<string, TradeRow[]>();
    for (const node of nodes) {
      const key = keyOf(node);
      const known = rows.get(key);
      if (known) known.push(node);
      else rows.set(key, [node]);
    }
    this.all = [...rows].map(([key, group]) => workflowOf(key, group));
    for (const workflow of this.all) {
      const others = this.products.get(workflow.projectid);
      if (others) others.push(workflow);
      else this.products.set(workflow.projectid, [workflow]);
    }
    for (const row of locations) {
      const key = keyOf(row);
      this.places.set(key, [...(this.places.get(key) ?? []), nodeOf(row['location'])]);
    }
  }

  of(projectid: unknown): readonly Workflow[] {
    return this.products.get(numberOf(projectid)) ?? [];
  }

  /** The way of an instruction. One that is made for its kind goes before the product's default. */
  find({ projectid, bsflag, market, firstUser }: Instructed): Workflow | undefined {
    const users = partsOf(firstUser);
    const fitting = this.of(projectid).filter(
      (workflow) =>
        users.length > 0 &&
        holdsAll(workflow.firstuser, users) &&
        covers(workflow.bsflags, bsflag) &&
        covers(workflow.markets, market),
    );
    return fitting.sort((a, b) => Number(a.sno === 0) - Number(b.sno === 0) || a.sno - b.sno)[0];
  }

  /** Where the user stands: at the first node, or at a later one. */
  placeOf({ key }: Workflow, isFirst: boolean): number | undefined {
    const places = (this.places.get(key) ?? []).filter((place) => (place === 0) === isFirst);
    return places.sort(byOrder)[0];
  }

  /** The node to which the user hands instructions on; nothing for whoever is the last, or no part of it. */
  nextNode(workflow: Workflow, isFirst: boolean): number | undefined {
    const place = this.placeOf(workflow, isFirst);
    if (place === undefined) return undefined;
    const later = workflow.worklist.map((user) => user.trans_order).filter((node) => byOrder(node, place) > 0);
    return later.sort(byOrder)[0];
  }

  nextUsers(workflow: Workflow, isFirst: boolean): readonly WorkflowUser[] {
    const node = this.nextNode(workflow, isFirst);
    return node === undefined ? [] : workflow.worklist.filter((user) => user.trans_order === node);
  }
}

/** Workflows that end with a trader; without those in which others approve before. */
export function isTraderWorkflow({ flowtype }: Workflow, includeApprover: boolean): boolean {
  return direct.has(flowtype) || (includeApprover && approved.has(flowtype));
}

const direct = new Set<string>([flowType_const.FLOWTYPE_DIRECTOR_TRADER, flowType_const.FLOWTYPE_INSTRUCTOR_TRADER]);
const approved = new Set<string>([
  flowType_const.FLOWTYPE_DIRECTOR_APPROVER_N_TRADER,
  flowType_const.FLOWTYPE_INSTRUCTOR_APPROVER_N_TRADER,
]);

/** 张三(1001) */
export function personText(name: unknown, id: unknown): string {
  return `${textOf(name)}(${textOf(id)})`;
}

/** Whether a workflow's list has all that is asked for. One that is for some flags or markets isn't for all. */
export function covers(list: string, asked: unknown): boolean {
  if (list === ALL_BSFLAG) return true;
  const wanted = partsOf(asked);
  return wanted.length > 0 && holdsAll(list, wanted);
}

function holdsAll(list: string, wanted: readonly string[]): boolean {
  const parts = partsOf(list);
  return wanted.every((part) => parts.includes(part));
}

function keyOf(row: TradeRow): string {
  const { projectid, bsflags, markets, firstuser } = row;
  const parts = [projectid, textOf(bsflags) || ALL_BSFLAG, textOf(markets) || ALL_MARKET, firstuser];
  return parts.map(textOf).join(':');
}

function workflowOf(key: string, rows: readonly TradeRow[]): Workflow {
  const [first = {}] = rows;
  return {
    key,
    sno: numberOf(first['sno']),
    projectid: numberOf(first['projectid']),
    firstuser: textOf(first['firstuser']),
    bsflags: textOf(first['bsflags']) || ALL_BSFLAG,
    markets: textOf(first['markets']) || ALL_MARKET,
    flowname: textOf(first['flowname']),
    flowtype: textOf(first['flowtype']),
    mode: textOf(first['instradetype']),
    isExempt: textOf(first['exemptiontype']) === '1',
    worklist: rows.map(userOf).sort((a, b) => a.userid - b.userid),
  };
}

function userOf(row: TradeRow): WorkflowUser {
  return {
    userid: numberOf(row['userid']),
    username: textOf(row['username']),
    status: statusOf(row),
    trans_order: nodeOf(row['trans_order']),
  };
}

/** Who is there but takes nothing now is busy. */
function statusOf({ status, actstatus }: TradeRow): UserStatus {
  const { online, offline, busy } = WorkflowUserStatus;
  if (textOf(status) !== online) return textOf(status) === busy ? busy : offline;
  return textOf(actstatus) === WorkflowAcceptStatus.unAccept ? busy : online;
}

/** The last node comes after all others. */
function byOrder(a: number, b: number): number {
  const rank = (node: number) => (node === LAST_NODE ? HIGHEST_NODE + 1 : node);
  return rank(a) - rank(b);
}
