import { processLog } from '../../core/common/process-log';
import { numberOf, type TradeRow, textOf } from '../../core/common/trade/row';
import {
  covers,
  isTraderWorkflow,
  LAST_NODE,
  partsOf,
  personText,
  type Workflow,
  WorkflowMode,
} from '../../core/common/trade/workflow';
import { isLastFlow } from '../../core/common/trade/workflow-users';
import { bsFlagConst, flowType_const, marketType } from '../../core/common/vocabulary/codes';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { type ChosenWorkflow, WorkflowData, withChoice } from './workflow-data';

/** An instruction that is about to be placed, or handed on. */
export interface OrderStep {
  /** With its `fundid` and `projectid`. */
  asset: TradeRow;
  bsflag?: unknown;
  market?: unknown;
  transfer_location?: unknown;
  /** False: it is another's, and the user hands it on. */
  isFirst?: boolean;
  /** Who placed it. The user, unless given. */
  firstUserId?: unknown;
}

/** What a form is about. Flags and markets are separated by commas. */
export interface WorkflowScope {
  getAssets?(): readonly TradeRow[] | undefined;
  getBsflags?(): unknown;
  getMarkets?(): unknown;
  /** The rows of the order, with `projectid`, `market` and `bsflag`. */
  getRowKey?(): readonly TradeRow[] | undefined;
  isFirst?: boolean;
  /** Every workflow of the products. */
  showAll?: boolean;
}

/** What screens ask before they send an instruction, or hand one on. */
export class WorkflowStore extends WorkflowData {
  /** Who gets the instruction next, in words. Empty when nobody does, or it could not be found out. */
  async getNextProcessor(step: OrderStep): Promise<string> {
    const { asset, bsflag, market, transfer_location, isFirst = true, firstUserId = this.host.uid() } = step;
    const parts = [
      asset['fundid'] || 0,
      asset['projectid'] || 0,
      market,
      bsflag,
      transfer_location,
      isFirst,
      firstUserId,
    ];
    const key = parts.map(textOf).join(':');
    for (;;) {
      await this.loading;
      this.current();
      const { processors } = this;
      const known = processors.get(key) ?? this.findProcessor({ ...step, isFirst, firstUserId });
      processors.set(key, known);
      const text = await known;
      if (processors !== this.processors) continue;
      if (text === undefined) processors.delete(key);
      return text ?? '';
    }
  }

  /** The firm's own choice; nothing when it can't be found out. */
  async queryNextProcessor(
    { fundid, projectid }: TradeRow,
    bsflags: unknown,
    markets: unknown,
    transferlocation: unknown = 0,
    userid: unknown = this.host.uid(),
  ): Promise<TradeRow[] | undefined> {
    if (!fundid || !projectid) return undefined;
    const params = { fundid, projectid, bsflags: bsflags || '@', markets: markets || '@', userid, transferlocation };
    const { errcode, errmsg, data } = await this.host.callLBM(PB_LBM.QUERY_PROCESSOR, params);
    if (errcode === 0) return data.flat();
    processLog.error('[Workflow.util.queryNextProcessor]', errcode, errmsg);
    return undefined;
  }

  hasNextProcessor({ asset, bsflag, market, isFirst = true, firstUserId, ...instr }: OrderStep): boolean {
    const workflow = this.getWorkflow({ projectid: asset['projectid'], bsflag, market, firstUser: firstUserId });
    if (workflow?.mode === WorkflowMode.manual) return this.current().nextNode(workflow, isFirst) !== undefined;
    return workflow?.flowtype !== flowType_const.FLOWTYPE_DIRECTOR && (isFirst || !isLastFlow({ ...instr }));
  }

  private async findProcessor(step: OrderStep): Promise<string | undefined> {
    const { asset, bsflag, market, transfer_location, isFirst, firstUserId } = step;
    const { projectid } = asset;
    const workflow = this.getWorkflow({ projectid, bsflag, market, firstUser: firstUserId });
    if (!workflow || !this.hasNextProcessor(step)) return '';
    if (workflow.mode === WorkflowMode.manual) {
      const next = this.getNextId(projectid, bsflag, market, isFirst, firstUserId);
      const user = workflow.worklist.find(({ userid }) => userid === next);
      return user ? personText(user.username, user.userid) : '-';
    }
    const rows = await this.queryNextProcessor(asset, bsflag, market, transfer_location, firstUserId);
    return rows?.map((row) => personText(row['username'], row['orderoperid'])).join('，');
  }

  /** Whether instructions of all these products end with a trader. None is no answer. */
  vaildIsTraderNode(
    projectids: readonly unknown[],
    bsflag?: unknown,
    market?: unknown,
    includeApprover = true,
    firstUser?: unknown,
  ): boolean {
    const workflows = projectids.map((projectid) => this.getWorkflow({ projectid, bsflag, market, firstUser }));
    return (
      workflows.length > 0 && workflows.every((workflow) => workflow && isTraderWorkflow(workflow, includeApprover))
    );
  }

  /** Whether the user places such instructions of all these products. */
  vaildIsFirst(projectids: readonly unknown[], bsflag?: unknown, market?: unknown): boolean {
    return projectids.length > 0 && projectids.every((projectid) => this.getWorkflow({ projectid, bsflag, market }));
  }

  /** Whether whoever places instructions of the product orders them too, whatever they are. */
  vaildIsSingleFlow(projectid: unknown): boolean {
    const workflows = this.current().of(projectid);
    return workflows.length > 0 && workflows.every(({ flowtype }) => flowtype === flowType_const.FLOWTYPE_DIRECTOR);
  }

  /** Whether who placed the instruction is also among those who carry it out in the end. */
  vaildIsFirstIALastNode(
    projectid: unknown,
    bsflag: unknown,
    market: unknown,
    _location: unknown,
    firstUserId: unknown,
  ): boolean {
    const workflow = this.getWorkflow({ projectid, bsflag, market, firstUser: firstUserId });
    if (!workflow) return false;
    const isLast = (node: number) => node === LAST_NODE || workflow.flowtype === flowType_const.FLOWTYPE_DIRECTOR;
    return workflow.worklist.some(({ userid, trans_order }) => userid === numberOf(firstUserId) && isLast(trans_order));
  }

  /**
   * Whether the fund's agreements are still to be signed when somebody approves or carries out the instruction. Who orders
   * for himself has signed them before.
   */
  isFundOnApproveOrExec(instr: {
    projectid: unknown;
    bsflag: unknown;
    market: unknown;
    investfund_sign_status: unknown;
    transfer_location?: unknown;
    firstUserId?: unknown;
  }): boolean {
    const { projectid, bsflag, market, investfund_sign_status: signed, firstUserId: firstUser } = instr;
    if (market !== marketType.CW || !agreed.has(textOf(bsflag)) || SIGNED.has(textOf(signed))) return false;
    const workflow = this.getWorkflow({ projectid, bsflag, market, firstUser });
    return workflow?.flowtype !== flowType_const.FLOWTYPE_DIRECTOR;
  }

  /** Whether cancels of such instructions need nobody's consent. */
  checkWorkflowExempt(instr: { projectid: unknown; bsflag: unknown; market: unknown; firstUser?: unknown }): boolean {
    return this.getWorkflow(instr)?.isExempt ?? false;
  }

  /** For what a form is about: the workflows in which the user chooses who comes next, each with those to choose from. */
  getWorkflowNodeList({
    getAssets,
    getBsflags,
    getMarkets,
    getRowKey,
    isFirst = true,
    showAll = false,
  }: WorkflowScope): ChosenWorkflow[] {
    const [workflows, choices] = [this.current(), this.choices()];
    const products = new Set((getAssets?.() ?? []).map(({ projectid }) => numberOf(projectid)));
    const [bsflags, markets] = [partsOf(getBsflags?.()), partsOf(getMarkets?.())];
    const found = this.workflowData
      .filter(({ projectid }) => products.has(projectid))
      .map((workflow) => {
        const worklist = workflows.nextUsers(workflow, isFirst);
        return { ...withChoice(workflow, worklist, choices, !isFirst), worklist };
      })
      .filter(({ worklist }) => worklist.length)
      .sort((a, b) => a.projectid - b.projectid || a.sno - b.sno);
    if (showAll || !bsflags.length || !markets.length) return found;

    const ways = new Set<string | undefined>();
    const uid = this.host.uid();
    for (const { key, projectid, sno, firstuser } of found) {
      if (sno === 0 && workflows.of(projectid).length === 1) ways.add(key);
      const firstUser = isFirst ? uid : firstuser;
      for (const bsflag of bsflags) {
        for (const market of markets) ways.add(workflows.find({ projectid, bsflag, market, firstUser })?.key);
      }
    }
    const fitting = found.filter(({ key }) => ways.has(key));
    const rows = getRowKey?.() ?? [];
    return rows.length ? fitting.filter((workflow) => isWayOf(workflow, fitting, rows)) : fitting;
  }
}

/** Businesses for which an investor has to agree to something. */
const agreed = new Set<string>([bsFlagConst.JJRG, bsFlagConst.JJSG, bsFlagConst.JJZH]);
/** As a code and as the number of its letter. */
const SIGNED = new Set(['1', '49']);

/** Whether a row of the order takes this way: its own, or the product's default when no other is made for it. */
function isWayOf(workflow: Workflow, all: readonly Workflow[], rows: readonly TradeRow[]): boolean {
  const others = all.filter(({ projectid }) => projectid === workflow.projectid);
  if (others.length === 1) return true;
  const own = rows.filter(({ projectid }) => numberOf(projectid) === workflow.projectid);
  const fits = ({ bsflags, markets }: Workflow, { bsflag, market }: TradeRow) =>
    covers(bsflags, bsflag) && covers(markets, market);
  if (workflow.sno !== 0) return own.some((row) => fits(workflow, row));
  return own.some((row) => !others.some((other) => other.sno !== 0 && fits(other, row)));
}
