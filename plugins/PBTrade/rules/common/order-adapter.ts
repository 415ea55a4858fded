import {
  byInstruction,
  byProject,
  Constants,
  Emitter,
  PBDicts as F,
  getInstrKeyID,
  getStkid,
  instr_status_const,
  instr_sub_type_const,
  inTheEnd,
  isRecord,
  newMessageId,
  OriParamValue,
  order_status_const,
  outcomesIn,
  PB_LBM,
  type RowOutcome,
  type SendRows,
  safeJSONParse,
  sendEach,
  sendGroups,
  type TradeRow,
  textOf,
  type UserPosts,
} from '@ob/trade';
import type { AlgoManager } from '../../data/common/algo-manager';
import { autoAddOrderCache } from '../../data/common/public-cache';
import type { TradeRequestService } from '../../data/common/request-service';
import { classify, type FunctionType, functionTypeOf, isAllowApprove } from './function-types';
import { Unsettled } from './unsettled';

const { AlgoActionType } = Constants;
const HAND_ON = 1;
/** Instead of a person. */
const FIRM_KNOWS = 0;
const NOT_YOURS = '该指令不能由您处理，或已由他人处理';
const CANCELED = '指令已撤销';
const NOT_WHOLE = '组合指令只能整体拒绝，请勾选其全部证券';

export interface AdapterHost {
  readonly cache: { getInstr(): ReadonlyMap<string, TradeRow> };
  readonly requests: Pick<
    TradeRequestService,
    | 'batchOrder'
    | 'batchInstrDispatch'
    | 'batchInstrRejectDispatch'
    | 'batchInstrRejecApprove'
    | 'batchSpecInstrApproveReject'
    | 'batchAdditionalOrCancel'
    | 'stopAutoAddOrder'
    | 'instrTransfer'
  >;
  readonly algorithms: Pick<AlgoManager, 'algoOperate'>;
  userId(): number;
  posts(): UserPosts;
  /** Whom the user has chosen to get another's instruction next; nothing where the firm chooses. */
  nextPerson(instr: TradeRow): number | undefined;
}

export interface TransferItem extends TradeRow {
  readonly kid: unknown;
  readonly instrsno: unknown;
  readonly stkid: unknown;
  readonly projectid: unknown;
  /** Who gets it. */
  readonly transferoperid: unknown;
  readonly remark: string;
  readonly order_id?: unknown;
  readonly prodta_no?: unknown;
}

/**
 * Passes, carries out and refuses instructions of others, each with the request that it needs. Whoever lets the user or a
 * service do so stands on this, so that nothing is ordered twice whichever screen asked for it.
 */
export class OrderAdapter {
  readonly unsettled = new Unsettled((kid) => this.host.cache.getInstr().get(kid));
  private readonly answered = new Emitter<void>();
  /** What was held until its answer may be free now, as that has come, or is not waited for any more. */
  readonly onAnswered = this.answered.event;

  constructor(private readonly host: AdapterHost) {}

  /**
   * Passes or carries out. What was sent before and does not show in the records yet is kept back, unless a user has
   * looked and says that those with these keys should go out `again`.
   */
  async orderAdapter(
    instrs: readonly TradeRow[],
    allowed?: readonly FunctionType[],
    again: ReadonlySet<unknown> = new Set(),
  ): Promise<RowOutcome[]> {
    const { requests } = this.host;
    const free = instrs.filter((instr) => !this.unsettled.holds(instr, again.has(instr[F.FN_KID])));
    const lists = classify(free, this.host.posts(), allowed);
    const held = instrs.filter((instr) => !free.includes(instr));
    const kept = held.map((row): RowOutcome => ({ row, state: 'kept', reason: '已发送，尚未见结果' }));
    const [chosen, others] = this.byNextPerson(lists.instrDispatch);
    const sent = [
      this.transferFlowByProjectId(HAND_ON, chosen),
      this.once(others, (rows, callback) => requests.batchInstrDispatch(rows, callback)),
      this.once(
        lists.order.map((instr) => withAlgoparamUuid(instr)),
        (rows, callback) => requests.batchOrder(rows, callback),
      ),
      this.once(lists.additionalOrder, (rows, callback) =>
        requests.batchAdditionalOrCancel(PB_LBM.BATCH_ADDITIONAL_ORDER, rows, callback),
      ),
      this.once(lists.discardOrder, (rows, callback) =>
        requests.batchAdditionalOrCancel(PB_LBM.BATCH_INSTR_CANCEL, rows, callback),
      ),
      this.once(lists.stopAutoAddOrder, (rows, callback) =>
        requests.stopAutoAddOrder(rows, true, true, undefined, callback),
      ),
      this.algoBatchApprove(lists.commonApprove),
    ];
    return [...(await Promise.all(sent)).flat(), ...kept, ...this.left(free, allowed)];
  }

  /** Refuses. */
  async cancelOrderAdapter(instrs: readonly TradeRow[], allowed?: readonly FunctionType[]): Promise<RowOutcome[]> {
    const { requests } = this.host;
    const lists = classify(instrs, this.host.posts(), allowed);
    const parts = this.partsOfOthers(lists.instrDispatch);
    const kept = parts.map((row): RowOutcome => ({ row, state: 'kept', reason: NOT_WHOLE }));
    const whole = lists.instrDispatch.filter((row) => !parts.includes(row));
    const sent = [
      sendEach(whole, (rows, callback) => requests.batchInstrRejectDispatch(rows, callback)),
      sendEach([...lists.order, ...lists.commonApprove], (rows, callback) =>
        requests.batchInstrRejecApprove(rows, callback),
      ),
      sendEach([...lists.additionalOrder, ...lists.discardOrder, ...lists.stopAutoAddOrder], (rows, callback) =>
        requests.batchSpecInstrApproveReject(rows, callback),
      ),
    ];
    return [...(await Promise.all(sent)).flat(), ...kept, ...this.left(instrs, allowed)];
  }

  /** Where somebody else comes next whole instructions are refused: those of which another part waits that isn't meant. */
  private partsOfOthers(instrs: readonly TradeRow[]): TradeRow[] {
    if (!instrs.length) return [];
    const meant = new Set(instrs.map((row) => textOf(row[F.FN_KID])));
    const numbers = new Set(instrs.map(getInstrKeyID));
    const split = new Set<string>();
    for (const [kid, row] of this.host.cache.getInstr()) {
      const number = getInstrKeyID(row);
      if (numbers.has(number) && !meant.has(kid) && this.isAllowApprove(row)) split.add(number);
    }
    return instrs.filter((row) => split.has(getInstrKeyID(row)));
  }

  /** Hands instructions to whoever comes next in their workflow: 1 is the type of that. */
  transferFlowByProjectId(type: number, items: readonly TransferItem[]): Promise<RowOutcome[]> {
    const { requests } = this.host;
    return this.once(items, (rows, callback) => requests.instrTransfer(type, rows, callback), byProject);
  }

  /**
   * Those that go to whom the user has chosen, or with what he has signed for a fund, and those for which the firm knows who comes
   * next: these have no place for a signature.
   */
  private byNextPerson(instrs: readonly TradeRow[]): [TransferItem[], TradeRow[]] {
    const [chosen, others]: [TransferItem[], TradeRow[]] = [[], []];
    for (const instr of instrs) {
      const transferoperid = this.host.nextPerson(instr) ?? (instr['order_id'] ? FIRM_KNOWS : undefined);
      const [stkid, instrsno, projectid] = [getStkid(instr), instr[F.FN_INSTRSNO], instr[F.FN_PROJECTID]];
      if (transferoperid === undefined) others.push(instr);
      else chosen.push({ ...instr, kid: instr[F.FN_KID], stkid, instrsno, projectid, transferoperid, remark: '' });
    }
    return [chosen, others];
  }

  isAllowApprove(instr: TradeRow): boolean {
    return isAllowApprove(instr, this.host.posts(), this.host.userId());
  }

  /** It was sent, and neither an answer nor a push has said what became of it. */
  isUnsettled(instr: TradeRow): boolean {
    return this.unsettled.holds(instr);
  }

  /** Changes of algorithms that somebody had to agree to. */
  private async algoBatchApprove(instrs: readonly TradeRow[]): Promise<RowOutcome[]> {
    const sent = instrs.map(async (instr) => {
      const change = OriParamValue.getVal(instr[F.FN_ORI_PARAM_VALUE_INSTR_STK], 'StkAlgoParam');
      if (Number(change['action']) !== AlgoActionType.twoSend) return [];
      const operation = Number(change['opertype']);
      const asked = {
        operatestk_list: [{ instrsno: instr[F.FN_INSTRSNO], stkid: getStkid(instr) }],
        operate_type: operation,
        algo_paramvalue: change['param'] ? JSON.stringify(change['param']) : '',
        action: AlgoActionType.twoConfirm,
        projectId: instr[F.FN_PROJECTID],
      };
      const answers = await this.host.algorithms.algoOperate(operation, { master_operate_list: [asked] });
      return answers.flatMap((answer) => outcomesIn([instr], answer));
    });
    return (await Promise.all(sent)).flat();
  }

  private async once(rows: readonly TradeRow[], send: SendRows, group = byInstruction): Promise<RowOutcome[]> {
    const sending = this.unsettled.sending(rows);
    const outcomes = await sendGroups(group(rows), send);
    // what hasn't left by now never does
    this.unsettled.overdue(sending);
    for (const outcome of outcomes) {
      if (outcome.later) void inTheEnd(outcome).then((end) => this.unsettled.answered([end], sending));
    }
    this.unsettled.answered(
      outcomes.filter(({ later }) => !later),
      sending,
    );
    if (rows.length) this.answered.fire();
    return outcomes;
  }

  private left(instrs: readonly TradeRow[], allowed: readonly FunctionType[] = []): RowOutcome[] {
    const posts = this.host.posts();
    const isLeft = (type: FunctionType | undefined) => !type || (allowed.length > 0 && !allowed.includes(type));
    return instrs
      .filter((instr) => isLeft(functionTypeOf(instr, posts)))
      .map((row) => ({ row, state: 'kept', reason: whyGone(row, NOT_YOURS) }));
  }
}

/** Why an instruction waits for nobody any more. The firm cancels what is left when the day ends: no colleague has that. */
export function whyGone(record: TradeRow, taken: string): string {
  return textOf(record[F.FN_INSTRSTKSTATUS]) === instr_status_const.canceled ? CANCELED : taken;
}

/**
 * By this id an algorithm's parameters are known again in what it orders. Whoever orders an automatic chase looks after it
 * from then on; one that is held doesn't begin before it is released.
 */
export function withAlgoparamUuid(instr: TradeRow, isHeld = false): TradeRow {
  const text = textOf(instr[F.FN_ALGOPARAM]);
  const params = text ? safeJSONParse(text) : undefined;
  if (!isRecord(params) || !Object.keys(params).length) return instr;
  const uuid = textOf(params['uuid']) || newMessageId();
  const chases = autoAddOrderCache.getAutoAddrOrderCache();
  const isChase = textOf(instr[F.FN_INSTRSUBTYPE]) === instr_sub_type_const.autoAddOrder;
  if (chases && isChase) {
    // also while somebody orders a part by hand
    const known = chases[uuid];
    chases[uuid] = { ...params, isHeld: isHeld || (isRecord(known) && known['isHeld'] === true) };
  }
  return { ...instr, [F.FN_ALGOPARAM]: JSON.stringify({ ...params, uuid }) };
}

const over = new Set<string>([
  ...[order_status_const.notReported, order_status_const.reporting, order_status_const.parisRevoke],
  ...[order_status_const.complete, order_status_const.completeRevoke, order_status_const.wasteOrder],
]);

/** The orders of an instruction that can still be taken back. */
export function getAutoAddOrderCancelData(orders: Iterable<TradeRow>, instrKey: string): TradeRow[] {
  return [...orders]
    .filter((order) => getInstrKeyID(order) === instrKey && !textOf(order[F.FN_CACELFLAG]).trim())
    .filter((order) => !over.has(textOf(order[F.FN_ORDERSTATUS])))
    .map((order) => ({ ...order }));
}
