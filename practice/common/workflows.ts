import type { TradeRow } from '../../base/core/common/trade/row';
import {
  ALL_BSFLAG,
  ALL_MARKET,
  covers,
  LAST_NODE,
  WorkflowAcceptStatus,
  WorkflowMode,
  WorkflowUserStatus,
} from '../../base/core/common/trade/workflow';
import { flowType_const as flow, marketType } from '../../base/core/common/vocabulary/codes';
import { hasProject, type Project } from './seed-projects';
import { SEED_USERS, type SeedUser } from './seed-users';

// The ways that the firm's instructions take: who may place them, to whom they go next, and who decides that.

export interface FirmWorkflow {
  projectid: number;
  /** 0 is the product's default. */
  sno: number;
  flowname: string;
  flowtype: string;
  mode: string;
  bsflags: string;
  markets: string;
  isExempt: boolean;
  /** Ids of the users of each node, from those who place instructions to those who carry them out. */
  nodes: readonly (readonly number[])[];
  /** Of each node, who gets instructions before the others. 0 for nobody. */
  heads?: readonly number[];
  /** What happens at each node while its users are away. */
  offline?: readonly string[];
}

/** An instruction on its way. */
export interface OnItsWay {
  projectid: number;
  bsflag: string;
  market: string;
  /** Who placed it. */
  uid: number;
}

/** Who gets an instruction next. */
export interface Step {
  users: { userid: number; username: string }[];
  transfer_location: number;
}

const LAST_LOCATION = 10_001;
const APPROVERS = [100010, 100011];
const TRADERS = [100009, 100012];

export class FirmWorkflows {
  private readonly products = new Map<number, FirmWorkflow[]>();
  /** Whether somebody takes instructions now: the first character, by user. */
  private readonly taking = new Map<number, string>(
    SEED_USERS.map(({ uid, presence }) => [uid, presence === 'busy' ? '00' : '10'] as const),
  );

  constructor(projects: readonly Project[]) {
    for (const workflow of projects.flatMap(seedWorkflows)) this.set(workflow);
  }

  takingOf(uid: number): string {
    return this.taking.get(uid) ?? '';
  }

  /** False for what is no such text: the rest of it stays as it was. */
  setTaking(uid: number, text: string): boolean {
    const isOne = /^[01]/.test(text) && text.slice(1) === this.takingOf(uid).slice(1);
    if (isOne) this.taking.set(uid, text);
    return isOne;
  }

  of(projectid: number): readonly FirmWorkflow[] {
    return this.products.get(projectid) ?? [];
  }

  /** Adds a workflow, or puts it in the place of the one with its number. */
  set(workflow: FirmWorkflow): void {
    const others = this.of(workflow.projectid).filter(({ sno }) => sno !== workflow.sno);
    this.products.set(workflow.projectid, [...others, workflow]);
  }

  remove(projectid: number, sno: number): void {
    this.products.set(
      projectid,
      this.of(projectid).filter((one) => one.sno !== sno),
    );
  }

  /** One that is made for such instructions of this user goes before the default. An account may have none. */
  find({ projectid, bsflag, market, uid }: OnItsWay): FirmWorkflow | undefined {
    const all = this.of(projectid);
    const own = all.find(
      ({ sno, nodes, bsflags, markets }) =>
        sno !== 0 && nodes[0]!.includes(uid) && covers(bsflags, bsflag) && covers(markets, market),
    );
    return own ?? all.find(({ sno }) => sno === 0);
  }

  mayPlace(instr: OnItsWay): boolean {
    return this.find(instr)?.nodes[0]?.includes(instr.uid) ?? false;
  }

  /**
   * To whom an instruction goes from a location; to nobody from the last. Where people choose, `wanted` has to be one of
   * those who come next, and 0 stands for the first of them.
   */
  next(instr: OnItsWay, location: number, wanted: number): Step | { errmsg: string } | undefined {
    const workflow = this.find(instr);
    if (!workflow) return { errmsg: '该账户未设置工作流' };
    const { nodes, mode, heads = [] } = workflow;
    const index = location > LAST_LOCATION - 1 ? nodes.length : location + 1;
    const users = nodes[index];
    if (!users) return undefined;
    if (mode === WorkflowMode.manual && wanted && !users.includes(wanted)) {
      return { errmsg: `分发用户${wanted}不在下一节点中` };
    }
    const chosen =
      mode === WorkflowMode.disperse
        ? users
        : [mode === WorkflowMode.manual && wanted ? wanted : this.firstOf(users, heads[index])];
    return {
      users: chosen.map((userid) => ({ userid, username: nameOf(userid) })),
      transfer_location: index === nodes.length - 1 ? LAST_LOCATION : index,
    };
  }

  /** Who is preferred, unless he takes nothing now and somebody else does. */
  private firstOf(users: readonly number[], head = 0): number {
    if (!head) return users[0]!;
    const isTaking = (uid: number) => this.takingOf(uid).startsWith('1');
    return isTaking(head) ? head : (users.find(isTaking) ?? head);
  }

  /** As terminals load them: the users of each node, and where in it the user stands who asks. */
  rowsFor(projects: readonly Project[], uid: number, isThere: (uid: number) => boolean): [TradeRow[], TradeRow[]] {
    const [nodeRows, locations]: [TradeRow[], TradeRow[]] = [[], []];
    for (const workflow of projects.flatMap(({ projectid }) => this.of(projectid))) {
      const { nodes, mode, isExempt, heads: _, offline: __, ...fields } = workflow;
      const common = { ...fields, firstuser: nodes[0]!.join() };
      const placeOf = (index: number) => (index > 0 && index === nodes.length - 1 ? LAST_NODE : index);
      const more = { instradetype: mode, exemptiontype: isExempt ? '1' : '0' };
      for (const [index, users] of nodes.entries()) {
        const trans_order = placeOf(index);
        nodeRows.push(
          ...users.map((userid) => ({
            ...common,
            ...more,
            trans_order,
            userid,
            username: nameOf(userid),
            ...this.stateOf(userid, isThere(userid)),
          })),
        );
        if (users.includes(uid)) locations.push({ ...common, location: trans_order });
      }
    }
    return [nodeRows, locations];
  }

  /** Colleagues work without a terminal too. */
  private stateOf(userid: number, isThere: boolean): TradeRow {
    const { online, offline } = WorkflowUserStatus;
    const { accept, unAccept } = WorkflowAcceptStatus;
    const isAway = !isThere && userOf(userid)?.presence === 'offline';
    return { status: isAway ? offline : online, actstatus: this.takingOf(userid).startsWith('1') ? accept : unAccept };
  }
}

function userOf(userid: number): SeedUser | undefined {
  return SEED_USERS.find(({ uid }) => uid === userid);
}

export function nameOf(userid: number): string {
  return userOf(userid)?.name ?? '';
}

/** Most products leave orders to those who place instructions. */
function seedWorkflows({ projectid, flowtype }: Project): FirmWorkflow[] {
  const holders = (post: string) =>
    SEED_USERS.filter(
      ({ projects, posts = 'im' }) => posts.split(',').includes(post) && hasProject(projects, projectid),
    ).map(({ uid }) => uid);
  const managers = holders('im');
  const common = { projectid, flowtype, bsflags: ALL_BSFLAG, markets: ALL_MARKET, isExempt: true };
  const standard = { ...common, sno: 0, flowname: '默认工作流', mode: WorkflowMode.manual };
  const [first, second] = [APPROVERS.slice(0, 1), APPROVERS.slice(1)];
  switch (flowtype) {
    case flow.FLOWTYPE_DIRECTOR_TRADER:
      return [{ ...standard, nodes: [managers, TRADERS] }];
    case flow.FLOWTYPE_DIRECTOR_APPROVER_N_TRADER: {
      const branch = { sno: 1, flowname: '分支工作流', markets: marketType.sz };
      const alone = managers.filter((uid) => userOf(uid)?.posts?.includes('dealer'));
      // two branches never begin with the same user
      const others = managers.filter((uid) => !alone.includes(uid));
      const ownWay = { sno: 2, flowname: '一人工作流', nodes: [alone, alone, alone] };
      return [
        { ...standard, isExempt: false, nodes: [managers, APPROVERS, TRADERS] },
        { ...standard, ...branch, isExempt: false, nodes: [others, second, TRADERS.slice(1)] },
        ...(alone.length ? [{ ...standard, ...ownWay }] : []),
      ];
    }
    case flow.FLOWTYPE_DIRECTOR_APPROVER:
      return [{ ...standard, mode: WorkflowMode.auto, nodes: [managers, APPROVERS] }];
    case flow.FLOWTYPE_INSTRUCTOR_APPROVER_N_TRADER:
      return [{ ...standard, mode: WorkflowMode.disperse, nodes: [holders('ia'), first, second, TRADERS] }];
    default:
      return [{ ...standard, mode: WorkflowMode.auto, nodes: [managers] }];
  }
}
