import {
  add,
  type Callback,
  Constants,
  type Disposable,
  errorOf,
  PBDicts as F,
  getDatasetValue,
  instr_status_const,
  isRecord,
  type LbmAnswer,
  Limiter,
  type Notice,
  newMessageId,
  noticesOf,
  numberOf,
  OriParamValue,
  PB_GSDT_BUSIN_CLASS,
  PB_GSDT_InstrType,
  PB_LBM,
  PB_MSG,
  processLog,
  risk_precalc,
  schemeParams,
  sleep,
  splitList,
  storeEvent,
  TimerOrderCmd,
  type TradeRow,
  tableRows,
  textOf,
  toDataset,
} from '@ob/trade';
import { instrToOrderPriceType } from './order-price-type';
import { RecentRequests } from './recent-requests';
import { dispatchColumns, requestTables, tableOf } from './request-tables';
import { type AskOptions, isUnknown, NOT_SHOWN, type RequestHost, tell, UNKNOWN } from './requests';
import { TraceStage, tracedRows } from './trace-marks';
import { TradeQueries } from './trade-queries';

export type { RequestHost };

const { AlgoOperateRefuseType, AlgoOperateType, AlgoActionType, confirm_status_const } = Constants;
const CONDITION_ORDERS = 50;
const CONDITION_ORDER_LIMIT = 3000;
const transferred = ['instrsno', 'stkid', 'transferoperid', 'remark', 'projectid', 'order_id', 'prodta_no'];
/** In whose they are, and what was said to them. */
const hands = [F.FN_TRANSFER_LOCATION, F.FN_CONFIRMSTATUS, F.FN_INSTRSTKSTATUS];
const UNKNOWN_TITLE = '指令结果未知，请核对后再操作';
const CAME_AFTER_ALL = '后台曾无记录的指令现已到达，若已重新下单，请核对是否重复';
/** Nothing has failed, but its user has to read it now. */
const CAME_TITLE = '结果未知的指令已到达';
/** Pushes and answers take different ways. */
const ARRIVAL = 5000;
const HEARD = '应答已到，以最新记录为准';
const { ERROR } = PB_MSG.NOTICE_SUB_TYPE;
/** Failures of one kind are counted until no more of them have come for so long. */
const GATHERED = 1000;

interface SendOptions {
  readonly givesUpAfter?: number | undefined;
  readonly sendsAgain?: boolean;
  isShown?(): boolean;
}

interface Failures {
  readonly notice: Notice;
  count: number;
  /** Instructions that are meant, as users know them. */
  readonly names: Set<string>;
  /** Requests of which nobody knows yet what became. */
  doubts: number;
  planned?: Disposable;
}

/**
 * Everything that the trading window asks the firm to do with instructions and orders. An answer that failed is told to
 * the caller and in the notice centre. One that did not come is neither: whether the firm carried it out shows in the
 * pushes, and until then it is unknown.
 */
export class TradeRequestService extends TradeQueries {
  readonly instrToOrderPriceType = instrToOrderPriceType;
  private readonly conditionOrders = new Limiter(CONDITION_ORDERS);
  private readonly failures = new Map<string, Failures>();
  /** Chases that were asked to stop, by key, with what was said of their approval then. */
  private readonly stopsAsked = new Map<string, string>();
  /** Those without an answer. Each asks once more, and says whether it is the first time. */
  private readonly unheardStops = new Map<string, () => boolean>();
  /** What has just gone out: its orders may still come. */
  readonly recent = new RecentRequests(this.host.clock, (id) => this.host.cache.untold.isUnknown(id));
  /** Of missing orders, by their accounts: each is served by one of the firm's servers. */
  private readonly trials = new Map<string, Promise<LbmAnswer>>();

  constructor(host: RequestHost) {
    super(host);
    this.trace.onArrival(({ id, instr }) => this.recent.arrived(id, instr));
  }

  /** Places an instruction, or tries it against the risk rules. */
  instrOrderMulti = (params: TradeRow | undefined, callback?: Callback): void => {
    if (!params) return;
    const funcid = functionOf(params);
    // screens try their rows again and again
    const msgID = funcid === PB_LBM.RISK_PRECALC ? undefined : newMessageId();
    if (msgID) this.trace.mark(TraceStage.begun, { traceid: msgID, info: funcid });
    const request: TradeRow = { transferoperid: this.nextOperatorOfOrder(params), ...placeable(params) };
    const tables = ['instrstk', 'ft_instrstk'];
    if (msgID) for (const name of tables) request[name] = tracedRows(request[name], msgID);
    const instrs = add(0, ...tables.map((name) => rowsIn(request[name])));
    const notice = (answer: LbmAnswer) => {
      request[F.FN_BUSI_SOURCE] = errorOf(answer) ? 't0TradeError' : '';
      this.sendMsgToNotice(request, answer);
    };
    const untold = msgID ? this.following(msgID, request) : undefined;
    const answered = (answer: LbmAnswer) => {
      untold?.(answer);
      notice(answer);
      tell(callback, answer);
    };
    void this.ask(funcid, request, answered, { late: lateNotice(funcid, notice), msgID, instrs });
  };

  /**
   * An order goes out. Until an answer, the records or its user say what became of it, it holds back its quantity, and a cancel
   * finds it. What it gives has to hear the answer.
   */
  private following(msgID: string, request: TradeRow): (answer: LbmAnswer) => void {
    const { cache, clock } = this.host;
    const fundOf = (projectid: unknown) => cache.asset(projectid)?.fundid;
    const deny = (isSure: boolean) => {
      if (!this.isAwaited(msgID)) return cache.untold.release(msgID);
      cache.untold.lose(msgID);
      if (isSure) this.isMissing(msgID);
    };
    const lookFor = async () => {
      if (!this.isAwaited(msgID)) return cache.untold.release(msgID);
      const isServed = await this.lookBehind(request);
      // its answer or its record may be lost once more: the next complete records tell
      cache.untold.served(msgID, clock.passed(), (isSure) => deny(isSure && isServed));
    };
    cache.untold.sending(msgID, request, clock.passed(), fundOf, () => void lookFor());
    // no order comes of a hedge by itself, and its shares taken back alone would leave the futures
    this.recent.sending(msgID, request['hedgeuuid'] ? [] : tableRows(request['instrstk']));
    const hear = (answer: LbmAnswer) => {
      cache.untold.answered(msgID, answer, clock.passed());
      this.recent.answered(msgID, answer);
      void answer.later?.then(hear);
    };
    return hear;
  }

  /**
   * An order of which the firm's records show nothing may still wait there, behind others. What is tried after it is answered after
   * it: answers whether that was so.
   */
  private async lookBehind(request: TradeRow): Promise<boolean> {
    const params = { ...request, risk_precalc };
    const rows = ['instrstk', 'ft_instrstk'].flatMap((name) => tableRows(request[name]));
    const accounts = String([...new Set(rows.map((row) => textOf(row[F.FN_PROJECTID])))]);
    const { cache, clock } = this.host;
    const mustAskAgain = (told: LbmAnswer) => {
      // nobody is served any more
      if (cache.recordsState === 'ended') return false;
      // one that never left says nothing; another server may have taken over, and sends all of it anew
      return isUnknown(told) || told.isUnsent || cache.recordsState === 'loading';
    };
    let answer: LbmAnswer;
    do {
      const asked =
        this.trials.get(accounts) ??
        new Promise<LbmAnswer>((resolve) => {
          void this.ask(PB_LBM.RISK_PRECALC, params, resolve, { isQuery: true });
        }).finally(() => this.trials.delete(accounts));
      this.trials.set(accounts, asked);
      answer = await asked;
      await sleep(clock, ARRIVAL);
    } while (mustAskAgain(answer));
    return !errorOf(answer);
  }

  /** The firm finds out the quantity: `most`, as far as anybody knows here. */
  t0TradeAllinInstrOrder(params: TradeRow, most = 0): Promise<LbmAnswer> {
    const { ip, mac } = this.host.machine();
    const order = isRecord(params['t0_allin_instr']) ? params['t0_allin_instr'] : {};
    const msgid = newMessageId();
    const marked = OriParamValue.setVal(textOf(order['ori_paramvalue']), 'Base', { IPaddr: ip, MACaddr: mac, msgid });
    const request: TradeRow = { ...params, t0_allin_instr: { ...order, ori_paramvalue: marked } };
    const named = ['projectid', 'market', 'stkcode', 'bsflag', 'price', 'pricemode'];
    const row = [...named.map((name) => order[name]), most, marked];
    const untold = this.following(msgid, { instrstk: toDataset([...named, 'instrqty', F.FN_ORI_PARAM_VALUE], [row]) });
    const notice = (answer: LbmAnswer) => {
      request[F.FN_BUSI_SOURCE] = errorOf(answer) ? 't0AllinError' : '';
      this.sendMsgToNotice(request, answer);
    };
    return new Promise((resolve, reject) => {
      const answered = (answer: LbmAnswer) => {
        untold(answer);
        if (errorOf(answer)) reject(answer);
        else resolve(answer);
        notice(answer);
      };
      const late = lateNotice(PB_LBM.ALLIN_INSTR_ORDER, notice);
      void this.ask(PB_LBM.ALLIN_INSTR_ORDER, request, answered, { late, msgID: msgid, instrs: 1 });
    });
  }

  instrOrderMultiMin(params: TradeRow, isCancel: boolean, callback?: Callback): void {
    const funcid = isCancel ? PB_LBM.INSTR_ORDER_CANCEL_MULTI_MIN : PB_LBM.INSTR_ORDER_MULTI_MIN;
    void this.ask(funcid, params, (answer) => tell(callback, answer));
  }

  /** Orders what instructions still want. What belongs to all of them is taken from the last one. */
  batchOrder(instrs: readonly TradeRow[] | undefined, callback?: Callback, { sendsAgain = false } = {}): void {
    const last = instrs?.at(-1);
    if (!instrs || !last) return;
    // whoever orders one anew has it chased anew
    for (const instr of instrs) this.stopsAsked.delete(textOf(instr[F.FN_KID]));
    const params = { orderbp: tableOf(requestTables.order, instrs), ...counterpartyOf(last) };
    const isShown = this.changesOf(instrs, [F.FN_ORDER_COUNTS]);
    const notice = (answer: LbmAnswer) => {
      if (!(answer.isUnsent && sendsAgain)) this.tellUnlessShown(instrs, answer, isShown);
    };
    const answered = (answer: LbmAnswer) => {
      tell(callback, answer);
      notice(answer);
    };
    void this.ask(PB_LBM.BATCH_ORDER, params, answered, { late: notice });
  }

  /** All instructions must be of one project and kind: the next operator is looked up for the first. */
  batchCancelInstr(instrs: readonly TradeRow[], autoflag = '0', callback?: Callback): void {
    const params = {
      ...{ approveflag: '0', cancelreason: '', autoflag, cancel_source: '1' },
      instrstk: tableOf(requestTables.cancelInstr, instrs),
      transferoperid: this.nextOperatorOf(instrs[0]),
    };
    const isGone = (instr: TradeRow) =>
      textOf(this.recordOf(instr)?.[F.FN_INSTRSTKSTATUS]) === instr_status_const.canceled;
    this.send(PB_LBM.BATCH_INSTR_CANCEL, params, instrs, callback, { isShown: () => instrs.every(isGone) });
  }

  /** Instructions from files. The table comes from the file's reader. */
  batchCancelFoInstr(given: TradeRow, callback?: Callback): void {
    const table = given['instrstk'] as { keys?: string[]; rows?: unknown[][] } | undefined;
    const [first] = table?.rows ?? [];
    const at = (name: string) => first?.[table?.keys?.indexOf(name) ?? -1];
    if (!first || !table?.keys?.includes('projectid')) {
      return processLog.warn('[batchCancelFoInstr] get empty projectid', table);
    }
    const params = {
      ...given,
      ...(given['schemename'] ? { utf2gbk: 'schemename' } : {}),
      transferoperid: this.host.nextOperator(at('projectid'), at('bsflag'), at('market')),
      cancel_source: '1',
    };
    const notice = (answer: LbmAnswer) => this.sendMsgToNotice(params, answer);
    const answered = (answer: LbmAnswer) => {
      notice(answer);
      tell(callback, answer);
    };
    void this.ask(PB_LBM.BATCH_INSTR_CANCEL, params, answered, { late: notice });
  }

  cancelStockOrder(orders: readonly TradeRow[], callback?: Callback): void {
    this.send(PB_LBM.ORDER_CANCEL, { instrs: tableOf(requestTables.cancelOrder, orders) }, orders, callback);
  }

  batchCancelOrder(orders: readonly TradeRow[], auto = false, callback?: Callback): void {
    if (!orders.length) return;
    const params = { autoflag: auto ? '1' : '0', withdrawbp: tableOf(requestTables.withdraw, orders) };
    this.send(PB_LBM.BATCH_CANCEL_ORDER, params, undefined, callback);
  }

  batchInstrDispatch(instrs: readonly TradeRow[], callback?: Callback): void {
    const parampack = tableOf(dispatchColumns(this.host.userId()), instrs);
    this.send(PB_LBM.BATCH_INSTR_DISPATCH, { parampack }, instrs, callback, { isShown: this.changesOf(instrs, hands) });
  }

  /** Hands instructions of one project on to the persons that they name. */
  instrTransfer(type: number, items: readonly TradeRow[], callback?: Callback): void {
    if (!items.length) return;
    const transfer_list = items.map((item) => Object.fromEntries(transferred.map((name) => [name, item[name]])));
    this.send(PB_LBM.CMTL_INSTRANSFER, { opertype: type, transfer_list }, undefined, callback);
  }

  batchInstrRejectDispatch(instrs: readonly TradeRow[], callback?: Callback): void {
    const params = { parampack: tableOf(requestTables.rejectDispatch, instrs), utf2gbk: 'remark' };
    this.send(PB_LBM.BATCH_INSTR_REJECT_DISPATCH, params, instrs, callback, { isShown: this.changesOf(instrs, hands) });
  }

  /** The misspelt name is what its callers know. */
  batchInstrRejecApprove(instrs: readonly TradeRow[], callback?: Callback): void {
    const params = {
      remark: instrs.at(-1)?.[F.FN_REMARK] || '',
      parampack: tableOf(requestTables.rejectApprove, instrs),
      utf2gbk: 'remark',
      refuse_type: instrs.some(isModification) ? AlgoOperateRefuseType.modify : '',
    };
    this.send(PB_LBM.BATCH_INSTR_REJECT_APPROVE, params, instrs, callback, { isShown: this.changesOf(instrs, hands) });
  }

  batchAdditionalOrCancel(funcid: number, instrs: readonly TradeRow[], callback?: Callback): void {
    this.send(funcid, { approveflag: '1', instr: tableOf(requestTables.addOrCancel, instrs) }, instrs, callback);
  }

  batchSpecInstrApproveReject(instrs: readonly TradeRow[], callback?: Callback): void {
    const remark = instrs.at(-1)?.[F.FN_REMARK] || '';
    const params = { remark, parampack: tableOf(requestTables.rejectSpecial, instrs), utf2gbk: 'remark' };
    this.send(PB_LBM.BATCH_INSTR_APPROVE_REJECT, params, instrs, callback);
  }

  batchInstrApprove(instrs: readonly TradeRow[], callback?: Callback): void {
    const params = { remark: '', parampack: tableOf(requestTables.approve, instrs), utf2gbk: 'remark' };
    this.send(PB_LBM.BATCH_INSTR_APPROVE, params, instrs, callback);
  }

  /** Adds to instructions that are under way. The rules of the business have built the request. */
  additionalOrder(params: TradeRow, callback?: Callback, { sendsAgain = false } = {}): void {
    this.send(PB_LBM.BATCH_ADDITIONAL_ORDER, params, params, callback, { sendsAgain });
  }

  stopAutoAddOrder(
    instrs: readonly TradeRow[],
    approve: boolean,
    cancel: boolean,
    autoflag?: string,
    callback?: Callback,
    givesUpAfter?: number,
  ): void {
    const params = {
      ...{ approveflag: approve ? '1' : '0', cancelflag: cancel ? '1' : '0', autoflag: autoflag || '0' },
      instrstk: tableOf(requestTables.stopAutoAdd, instrs),
      transferoperid: this.nextOperatorOf(instrs[0]),
    };
    const kids = instrs.map((instr) => textOf(instr[F.FN_KID]));
    for (const instr of instrs) this.stopsAsked.set(textOf(instr[F.FN_KID]), textOf(instr[F.FN_CONFIRMSTATUS]));
    let isRepeated = false;
    const release = (error: LbmAnswer | null | undefined | false) => {
      // that one of them never left says nothing of those before
      const isUnheard = error && (isUnknown(error) || (isRepeated && error.isUnsent));
      for (const kid of kids) {
        if (isUnheard) this.unheardStops.set(kid, again);
        else this.unheardStops.delete(kid);
        if (error && !isUnheard) this.stopsAsked.delete(kid);
      }
    };
    const ask = (options: SendOptions, callback?: Callback) => {
      const answered: Callback = (error, answer) => {
        release(error);
        if (error) void onceKnown(error, (known) => release(errorOf(known) && known));
        callback?.(error, answer);
      };
      this.send(PB_LBM.AUTO_ADD_ORDER_STOP, params, instrs, answered, options);
    };
    const again = () => {
      const isFirst = !isRepeated;
      isRepeated = true;
      for (const kid of kids) this.unheardStops.delete(kid);
      ask({ sendsAgain: true, isShown: () => true });
      return isFirst;
    };
    ask({ givesUpAfter }, callback);
  }

  /**
   * Where no answer says whether the firm has heard that a chase has to stop, it hears it once more, which does no harm. True when
   * that begins.
   */
  stopAgain(instr: TradeRow): boolean {
    return this.unheardStops.get(textOf(instr[F.FN_KID]))?.() === true;
  }

  /**
   * A chase has been asked to stop, and neither the firm nor who approves that has refused it. Its record may not show it yet:
   * another order would stay when all were taken back. Wants to see each change of the record: only so a second refusal is known.
   */
  isStopAsked(instr: TradeRow): boolean {
    const [kid, now] = [textOf(instr[F.FN_KID]), textOf(instr[F.FN_CONFIRMSTATUS])];
    const before = this.stopsAsked.get(kid);
    if (before === undefined) return false;
    if (now === before) return true;
    // the firm has heard it
    this.unheardStops.delete(kid);
    if (now === confirm_status_const.AlgoStopOrderApproveReject) return !this.stopsAsked.delete(kid);
    this.stopsAsked.set(kid, now);
    return true;
  }

  /** Of strategies that trade shares against futures. */
  readonly strategyModify = this.commonRquest(PB_LBM.OB_STRATEGY_MODIFY);

  /** What the user has set: 1 saves it at the firm, 2 reads it. */
  queryOrSaveClientSetting(
    { type, config_list }: { type: 1 | 2; config_list: readonly { paramname: string; paramvalue?: string }[] },
    callback?: Callback,
  ): void {
    const params = { action_type: type, userid: this.host.userId(), config_list };
    void this.ask(PB_LBM.CLIENT_SETTING, params, (answer) => tell(callback, answer, null));
  }

  /** Whether the user takes instructions now: the first character says so, the rest is the firm's own. */
  async queryExecInstr(): Promise<string> {
    const answer = await this.orderTake(PB_LBM.QUERY_OrderTake, {}, { isQuery: true });
    return textOf(getDatasetValue(answer, 0)[0]?.['ordertake']);
  }

  async changeExecInstr(ordertake: string): Promise<void> {
    await this.orderTake(PB_LBM.MODIFY_OrderTake, { ordertake });
  }

  /** Strategies that lend money. */
  readonly manageReverseRepo = this.commonRquest(PB_LBM.REVERSEREPO_MANAGE);

  /** What such a strategy wanted lent today, as its user agreed to it. */
  reverseRepoOrder(strategy_log: TradeRow, callback?: Callback): void {
    const params = { cmd: TimerOrderCmd.order, strategy_log };
    this.send(PB_LBM.REVERSEREPO_ORDER, params, { data: { jparams: params } }, callback);
  }

  /** For the service of automatic chases, which builds the request itself and asks until they have ended. */
  readonly stopAutoAddOrderSimple = this.commonRquest(PB_LBM.AUTO_ADD_ORDER_STOP);

  managerSchemeInfo(action: unknown, scheme: TradeRow, callback?: Callback): void {
    const params = schemeParams(action, scheme, this.host.userId());
    this.send(PB_LBM.SCHEME_MANAGER_FUNC, params, { action, schemeInfo: scheme }, callback);
  }

  /** Each order of the list by itself. */
  managerCondtionOrderBath(list: readonly TradeRow[], callback?: Callback): void {
    for (const order of list) void this.manageConditionOrder(order).then((answer) => tell(callback, answer));
  }

  /**
   * One condition order: fifty are on their way at once. The firm keeps with a new one what it was named, and so its record
   * tells what became of the request when no answer does.
   */
  manageConditionOrder(order: TradeRow): Promise<LbmAnswer> {
    const { strategy_info: info } = order;
    const isNamed = isRecord(info) && !numberOf(info['strategy_sno']) && !info['strategy_name'];
    const msgID = isNamed ? newMessageId() : undefined;
    const request = isNamed ? { ...order, strategy_info: { ...info, strategy_name: msgID } } : order;
    const notice = (answer: LbmAnswer) => this.sendMsgToNotice([order], answer);
    const options = { givesUpAfter: CONDITION_ORDER_LIMIT, late: notice, ...(msgID && { msgID, instrs: 1 }) };
    const send = () =>
      new Promise<LbmAnswer>((resolve) => {
        const hear = (answer: LbmAnswer) => {
          notice(answer);
          resolve(answer);
        };
        void this.ask(PB_LBM.MANAGE_CONDITION_ORDER, request, hear, options);
      });
    return this.conditionOrders.queue(send);
  }

  /** Says in the notice centre what became of a request. A request whose answer did not come may have been carried out. */
  sendMsgToNotice(request: unknown, answer: LbmAnswer, results?: readonly TradeRow[]): void {
    const { cache, clock, sendNotice } = this.host;
    const context = {
      cache: {
        asset: (projectid: unknown) => cache.asset(projectid),
        instruction: (instrsno: unknown) => cache.instrsOf(instrsno).at(-1),
        conditionOrder: (sno: unknown) => cache.records('condition').get(textOf(sno)),
      },
      newKid: newMessageId,
      now: () => new Date(clock.now()),
    };
    const asked = isRecord(request) ? request : { data: request };
    for (const notice of noticesOf(context, asked, answer as TradeRow, results)) {
      // lists show what has a source as refused
      const unrefused = { ...notice.message, [F.FN_BUSI_SOURCE]: '' };
      const unknown = {
        ...unrefused,
        [F.FN_TITLE]: UNKNOWN_TITLE,
        [F.FN_REMARK]: answer.errmsg === NOT_SHOWN ? NOT_SHOWN : UNKNOWN,
      };
      const hasCome = answer.errmsg === CAME_AFTER_ALL;
      const known = hasCome ? { ...unrefused, [F.FN_TITLE]: CAME_TITLE } : notice.message;
      const told = { ...notice, message: isUnknown(answer) ? unknown : known };
      const isOfMany = notice.subType === ERROR || answer.funcid === PB_LBM.MANAGE_CONDITION_ORDER;
      if (isOfMany) this.tellTogether(told, Array.isArray(request) ? request.length : 1, answer, namesIn(request));
      else {
        sendNotice(told);
        void onceKnown(answer, () => sendNotice(heard(told)));
      }
    }
  }

  /** Thousands may come at once: one message tells each text with the first that are meant, and then their number. */
  private tellTogether(failed: Notice, more: number, answer: LbmAnswer, names: readonly string[]): void {
    const reason = textOf(failed.message[F.FN_REMARK]);
    const known = this.failures.get(reason);
    const all: Failures = known ?? { notice: failed, count: 0, doubts: 0, names: new Set() };
    // by its key a notice takes the place of the one before
    const tell = () => {
      const { notice, count, doubts } = all;
      const { message } = isUnknown(answer) && !doubts ? heard(notice) : notice;
      const meant = [namesOf([...all.names]), count > more ? `共${count}笔` : ''].filter(Boolean).join('，');
      const remark = `${message[F.FN_REMARK]}${meant && `（${meant}）`}`;
      this.host.sendNotice({ ...notice, message: { ...message, [F.FN_REMARK]: remark } });
    };
    all.count += more;
    for (const name of names) all.names.add(name);
    if (isUnknown(answer)) {
      all.doubts++;
      void onceKnown(answer, () => {
        all.doubts--;
        if (!all.doubts) tell();
      });
    }
    if (!known) tell();
    all.planned?.dispose();
    all.planned = this.host.clock.after(GATHERED, () => {
      this.failures.delete(reason);
      if (known) tell();
    });
    this.failures.set(reason, all);
  }

  /** What records show is in no doubt, though its answer is late or lost: it isn't told as unknown, or not for longer than that. */
  private tellUnlessShown(request: unknown, answer: LbmAnswer, isShown?: () => boolean): void {
    if (!isShown || !isUnknown(answer)) return this.sendMsgToNotice(request, answer);
    if (isShown()) return;
    const later = new Promise<LbmAnswer>((resolve) => {
      const listening = this.host.cache.on(storeEvent.CalcInstrChange, () => isShown() && hear({ errcode: 0 }));
      const hear = (known: LbmAnswer) => {
        listening.dispose();
        resolve(known);
      };
      void onceKnown(answer, hear);
    });
    this.sendMsgToNotice(request, { ...answer, later });
  }

  private recordOf(instr: TradeRow): TradeRow | undefined {
    return this.host.cache.getInstr(textOf(instr[F.FN_KID]));
  }

  /** Whether one of these fields is another one by then in the records of all these instructions. */
  private changesOf(instrs: readonly TradeRow[], fields: readonly string[]): () => boolean {
    const stateOf = (instr: TradeRow) => {
      const record = this.recordOf(instr);
      return fields.map((field) => textOf(record?.[field])).join();
    };
    const before = instrs.map(stateOf);
    return () => instrs.every((instr, at) => stateOf(instr) !== before[at]);
  }

  private orderTake(funcid: number, params: TradeRow, options?: AskOptions): Promise<LbmAnswer> {
    return new Promise((resolve, reject) => {
      const answered = (answer: LbmAnswer) => {
        const error = errorOf(answer);
        if (error) reject(new Error(error.errmsg));
        else resolve(answer);
      };
      void this.ask(funcid, { userid: this.host.userId(), ...params }, answered, options);
    });
  }

  /**
   * Sends nothing about no instructions. `told` is what the notice is about. Who sends again by himself what never left
   * wants no user to be told that he should. `isShown`: the records have it already, which is as good as an answer.
   */
  private send(
    funcid: number,
    params: TradeRow,
    told: unknown,
    callback?: Callback,
    { givesUpAfter, sendsAgain = false, isShown }: SendOptions = {},
  ): void {
    if (Array.isArray(told) && !told.length) return;
    const notice = (answer: LbmAnswer) => {
      if (told && !(answer.isUnsent && sendsAgain)) this.tellUnlessShown(told, answer, isShown);
    };
    const answered = (answer: LbmAnswer) => {
      tell(callback, answer, null);
      notice(answer);
    };
    void this.ask(funcid, params, answered, { late: notice, givesUpAfter });
  }

  /** Who handles what is placed next. An order names one person, so where its rows go to several the firm chooses. */
  private nextOperatorOfOrder(params: TradeRow): unknown {
    const tables = [params['instrstk'], params['ft_instrstk']] as (Partial<ReturnType<typeof toDataset>> | undefined)[];
    const next = new Set<unknown>();
    for (const { keys = [], rows = [] } of tables.map((table) => table ?? {})) {
      const columns = [F.FN_PROJECTID, F.FN_BSFLAG, F.FN_MARKET].map((name) => [name, keys.indexOf(name)] as const);
      for (const row of rows) {
        const own = columns.map(([name, at]) => [name, at < 0 ? params[name] : row[at]]);
        next.add(this.nextOperatorOf({ ...Object.fromEntries(own), [F.FN_INSTRTYPE]: params[F.FN_INSTRTYPE] }));
      }
    }
    return next.size === 1 ? [...next][0] : '';
  }

  /** Who handles the instruction next. A basket has no flag and market of its own. */
  nextOperatorOf(instr: TradeRow | undefined): unknown {
    if (!instr) return '';
    const isBasket = textOf(instr[F.FN_INSTRTYPE]) === PB_GSDT_InstrType.Combine;
    const { bsflag, market } = isBasket
      ? this.host.anyFlag
      : { bsflag: instr[F.FN_BSFLAG], market: instr[F.FN_MARKET] };
    return this.host.nextOperator(instr[F.FN_PROJECTID], bsflag, market);
  }
}

/** Tells answers that are late, and whoever has ordered it again meanwhile that it has come after all. */
function lateNotice(funcid: number, notice: (answer: LbmAnswer) => void): (answer: LbmAnswer) => void {
  return (answer) => {
    notice(answer);
    if (answer.errmsg !== NOT_SHOWN) return;
    void answer.later?.then((known) => {
      if (isUnknown(known) || !errorOf(known)) notice({ funcid, errcode: -1, errmsg: CAME_AFTER_ALL });
    });
  };
}

const MOST_NAMES = 3;

/** The instructions of a request: as records, or as the table that the firm got. */
function namesIn(request: unknown): string[] {
  const rows = Array.isArray(request)
    ? request.filter(isRecord)
    : isRecord(request)
      ? tableRows(request['instrstk'])
      : [];
  return rows.flatMap((row) => {
    const number = textOf(row[F.FN_INSTRSNO]);
    return number ? [[number, textOf(row[F.FN_STKNAME])].filter(Boolean).join(' ')] : [];
  });
}

const namesOf = (names: readonly string[]) =>
  names.length ? `指令${names.slice(0, MOST_NAMES).join('、')}${names.length > MOST_NAMES ? '等' : ''}` : '';

/** An answer that is late may stay away once more. */
async function onceKnown({ later }: LbmAnswer, hear: (known: LbmAnswer) => void): Promise<void> {
  if (!later) return;
  const next = await later;
  if (isUnknown(next)) return onceKnown(next, hear);
  hear(next);
}

function heard(notice: Notice): Notice {
  return { ...notice, message: { ...notice.message, [F.FN_TITLE]: HEARD, [F.FN_REMARK]: HEARD } };
}

/** The caller's own record stays as it is: it may be sent once more. */
function placeable(given: TradeRow): TradeRow {
  const params = { ...given };
  if (params['schemename']) {
    const names = splitList(params['utf2gbk']);
    params['utf2gbk'] = [...new Set([...names, 'schemename'])].join();
  }
  const isHedge = textOf(params['ishedgestategy']) === '1';
  const businclass = textOf(params['businclass']);
  if (!isHedge || businclass !== PB_GSDT_BUSIN_CLASS.MKT) {
    const isFutures = businclass === PB_GSDT_BUSIN_CLASS.FUTURE;
    params['ft_instrstk'] = isFutures ? params['instrstk'] : undefined;
    if (isFutures) params['instrstk'] = undefined;
  }
  for (const name of ['instrstk', 'ft_instrstk']) params[name] = withNames(params[name]);
  return params;
}

const rowsIn = (table: unknown) => (isRecord(table) && Array.isArray(table['rows']) ? table['rows'].length : 0);

function withNames(table: unknown): unknown {
  if (!isRecord(table) || !Array.isArray(table['keys'])) return table;
  return { ...table, keys: table['keys'].map((key) => textOf(key).replaceAll('applyqty1', 'targetqty')) };
}

function functionOf(params: TradeRow): number {
  if (numberOf(params['risk_precalc']) === 1) return PB_LBM.RISK_PRECALC;
  return textOf(params['ishedgestategy']) === '1' ? PB_LBM.HEDGE_INSTR_ORDER : PB_LBM.INSTR_ORDER_MULTI;
}

function isModification(instr: TradeRow): boolean {
  const algorithm = OriParamValue.getVal(instr[F.FN_ORI_PARAM_VALUE_INSTR_STK], 'StkAlgoParam');
  return (
    numberOf(algorithm['action']) === AlgoActionType.twoSend &&
    numberOf(algorithm['opertype']) === AlgoOperateType.modify
  );
}

/** With whom bonds, repos and lending are agreed. */
function counterpartyOf(last: TradeRow): TradeRow {
  const text = (...names: string[]) => names.map((name) => last[name]).find(Boolean) ?? '';
  const pick = (...names: string[]) => Object.fromEntries(names.map((name) => [name, last[name]]));
  const contractno = text('cbpconfer_id', 'contractno');
  const contactor = text('trdrivaltrader', 'contactor');
  return {
    ...{ targetseat: text('targetseat'), contractno, contactor, contactinfo: text('contactinfo') },
    ...{ targetsecuid: text('targetsecuid'), busi_source: textOf(text('busi_source')).charCodeAt(0) || 48 },
    bondparam: {
      ...{ cbpconfer_id: contractno, trdrivaltrader: contactor, trdrivalinvestor: text('trdrivalinvestor') },
      trdrivalcompany: text('trdrivalcompany'),
    },
    inssubparam_xygh: {
      ...pick('trdrivaltrader', 'trdrivalcompany', 'trdrivaltradername', 'cbpconfer_id', 'targetseat'),
      ...pick('grace_days', 'disposal_flag'),
      trdrivalinvestor: text('trdrivalinvestor'),
    },
    inssubparam_zqjd: {
      ...pick('trdrivaltrader', 'trdrivalinvestor', 'bond_investor_type', 'trdrivalcompany', 'cbpconfer_id'),
      remark: last['extra_remark'],
    },
  };
}
