import {
  type Clock,
  Constants,
  errorOf,
  PBDicts as F,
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
  processLog,
  schemeParams,
  TIMED_OUT,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { dispatchColumns, requestTables, tableOf } from './request-tables';
import type { TradeCacheStore } from './trade-cache-store';

type Answered = (request: unknown, answer: LbmAnswer) => void;
/** A failed answer comes first, a good one second; the other place is empty. */
export type Callback = (error: LbmAnswer | null | undefined, answer?: LbmAnswer | null) => void;

export interface RequestHost {
  readonly clock: Clock;
  readonly cache: TradeCacheStore;
  readonly api: {
    callPBBiz(funcid: number, params: unknown, callback?: Answered): unknown;
    callLBMAsync(
      funcid: number,
      params: unknown,
      options?: { timeout?: number },
    ): Promise<{ errcode: number; errmsg: string; jdata: LbmAnswer | null; data: unknown }>;
  };
  /** The next one who handles instructions of this kind. */
  nextOperator(projectid: unknown, bsflag: unknown, market: unknown): unknown;
  readonly anyFlag: { bsflag: string; market: string };
  /** The session's user. */
  userId(): number;
  /** IP and MAC address of this machine, as the firm wants them with the orders of day traders. */
  machine(): { ip: string; mac: string };
  sendNotice(notice: Notice): void;
}

const { AlgoOperateRefuseType, AlgoOperateType, AlgoActionType } = Constants;
const CONDITION_ORDERS = 50;
const CONDITION_ORDER_LIMIT = 3000;
const PARTS = [[/applyqty1/g, 'targetqty']] as const;

/**
 * Everything that the trading window asks the firm to do with instructions and orders. An answer that failed is told to
 * the caller and in the notice centre. One that did not come is neither: whether the firm carried it out shows in the
 * pushes, and until then it is unknown.
 */
export class TradeRequestService {
  private readonly conditionOrders = new Limiter(CONDITION_ORDERS);

  constructor(private readonly host: RequestHost) {}

  /** Places an instruction, or tries it against the risk rules. */
  instrOrderMulti = (params: TradeRow | undefined, callback?: Callback): void => {
    if (!params) return;
    const request = placeable(params);
    this.host.api.callPBBiz(functionOf(request), request, (_request, answer) => {
      const error = errorOf(answer);
      request[F.FN_BUSI_SOURCE] = error ? 't0TradeError' : '';
      this.sendMsgToNotice(request, answer);
      if (error) callback?.(answer);
      else callback?.(undefined, answer);
    });
  };

  /** The same for a program that buys and sells a holding within the day. */
  t0TradeAllinInstrOrder(params: TradeRow): Promise<LbmAnswer> {
    const { ip, mac } = this.host.machine();
    const order = isRecord(params['t0_allin_instr']) ? params['t0_allin_instr'] : {};
    const marked = OriParamValue.setVal(textOf(order['ori_paramvalue']), 'Base', { IPaddr: ip, MACaddr: mac });
    const request: TradeRow = { ...params, t0_allin_instr: { ...order, ori_paramvalue: marked } };
    return new Promise((resolve, reject) => {
      this.host.api.callPBBiz(PB_LBM.ALLIN_INSTR_ORDER, request, (_request, answer) => {
        const error = errorOf(answer);
        request[F.FN_BUSI_SOURCE] = error ? 't0AllinError' : '';
        this.sendMsgToNotice(request, answer);
        if (error) reject(answer);
        else resolve(answer);
      });
    });
  }

  instrOrderMultiMin(params: TradeRow, isCancel: boolean, callback?: Callback): void {
    const funcid = isCancel ? PB_LBM.INSTR_ORDER_CANCEL_MULTI_MIN : PB_LBM.INSTR_ORDER_MULTI_MIN;
    this.host.api.callPBBiz(funcid, params, (_request, answer) => tell(callback, answer));
  }

  /** Orders what instructions still want. What belongs to all of them is taken from the last one. */
  batchOrder(instrs: readonly TradeRow[] | undefined, callback?: Callback): void {
    const last = instrs?.at(-1);
    if (!instrs || !last) return;
    const orderbp = tableOf(requestTables.order, instrs);
    this.send(PB_LBM.BATCH_ORDER, { orderbp, ...counterpartyOf(last) }, instrs, callback);
  }

  /** All instructions must be of one project and kind: the next operator is looked up for the first. */
  batchCancelInstr(instrs: readonly TradeRow[], autoflag = '0', callback?: Callback): void {
    const params = {
      ...{ approveflag: '0', cancelreason: '', autoflag, cancel_source: '1' },
      instrstk: tableOf(requestTables.cancelInstr, instrs),
      transferoperid: this.nextOperatorOf(instrs[0]),
    };
    this.send(PB_LBM.BATCH_INSTR_CANCEL, params, instrs, callback);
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
    this.host.api.callPBBiz(PB_LBM.BATCH_INSTR_CANCEL, params, (_request, answer) => {
      this.sendMsgToNotice(params, answer);
      tell(callback, answer);
    });
  }

  cancelStockOrder(orders: readonly TradeRow[], callback?: Callback): void {
    this.send(PB_LBM.ORDER_CANCEL, { instrs: tableOf(requestTables.cancelOrder, orders) }, orders, callback);
  }

  batchCancelOrder(orders: readonly TradeRow[], auto = false, callback?: Callback): void {
    const params = { autoflag: auto ? '1' : '0', withdrawbp: tableOf(requestTables.withdraw, orders) };
    this.send(PB_LBM.BATCH_CANCEL_ORDER, params, undefined, callback);
  }

  batchInstrDispatch(instrs: readonly TradeRow[], callback?: Callback): void {
    const parampack = tableOf(dispatchColumns(this.host.userId()), instrs);
    this.send(PB_LBM.BATCH_INSTR_DISPATCH, { parampack }, instrs, callback);
  }

  batchInstrRejectDispatch(instrs: readonly TradeRow[], callback?: Callback): void {
    const params = { parampack: tableOf(requestTables.rejectDispatch, instrs), utf2gbk: 'remark' };
    this.send(PB_LBM.BATCH_INSTR_REJECT_DISPATCH, params, instrs, callback);
  }

  /** The misspelt name is what its callers know. */
  batchInstrRejecApprove(instrs: readonly TradeRow[], callback?: Callback): void {
    const params = {
      remark: instrs.at(-1)?.[F.FN_REMARK] || '',
      parampack: tableOf(requestTables.rejectApprove, instrs),
      utf2gbk: 'remark',
      refuse_type: instrs.some(isModification) ? AlgoOperateRefuseType.modify : '',
    };
    this.send(PB_LBM.BATCH_INSTR_REJECT_APPROVE, params, instrs, callback);
  }

  batchAdditionalOrCancel(funcid: number, instrs: readonly TradeRow[], callback?: Callback): void {
    this.send(funcid, { approveflag: '1', instr: tableOf(requestTables.addOrCancel, instrs) }, instrs, callback);
  }

  batchSpecInstrApproveReject(instrs: readonly TradeRow[], callback?: Callback): void {
    const params = { remark: '', parampack: tableOf(requestTables.rejectSpecial, instrs), utf2gbk: 'remark' };
    this.send(PB_LBM.BATCH_INSTR_APPROVE_REJECT, params, instrs, callback);
  }

  batchInstrApprove(instrs: readonly TradeRow[], callback?: Callback): void {
    const params = { remark: '', parampack: tableOf(requestTables.approve, instrs), utf2gbk: 'remark' };
    this.send(PB_LBM.BATCH_INSTR_APPROVE, params, instrs, callback);
  }

  /** Adds to instructions that are under way. The rules of the business have built the request. */
  additionalOrder(params: TradeRow, callback?: Callback): void {
    this.host.api.callPBBiz(PB_LBM.BATCH_ADDITIONAL_ORDER, params, (_request, answer) => {
      tell(callback, answer);
      this.sendMsgToNotice(params, answer);
    });
  }

  stopAutoAddOrder(
    instrs: readonly TradeRow[],
    approve: boolean,
    cancel: boolean,
    autoflag?: string,
    callback?: Callback,
  ): void {
    const params = {
      ...{ approveflag: approve ? '1' : '0', cancelflag: cancel ? '1' : '0', autoflag: autoflag || '0' },
      instrstk: tableOf(requestTables.stopAutoAdd, instrs),
      transferoperid: this.nextOperatorOf(instrs[0]),
    };
    this.send(PB_LBM.AUTO_ADD_ORDER_STOP, params, instrs, callback);
  }

  managerSchemeInfo(action: unknown, scheme: TradeRow, callback?: Callback): void {
    const params = schemeParams(action, scheme, this.host.userId());
    this.send(PB_LBM.SCHEME_MANAGER_FUNC, params, { action, schemeInfo: scheme }, callback);
  }

  /** Each order of the list by itself, fifty at a time. */
  managerCondtionOrderBath(list: readonly TradeRow[], callback?: Callback): void {
    for (const order of list) {
      void this.conditionOrders.queue(async () => {
        const options = { timeout: CONDITION_ORDER_LIMIT };
        const result = await this.host.api.callLBMAsync(PB_LBM.MANAGE_CONDITION_ORDER, order, options);
        const { errcode, errmsg, jdata } = result;
        const answer = jdata ?? ({ funcid: PB_LBM.MANAGE_CONDITION_ORDER, errcode, errmsg } as unknown as LbmAnswer);
        this.sendMsgToNotice({ data: list }, answer);
        tell(callback, answer);
      });
    }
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
      const isUnknown = answer.errcode === TIMED_OUT;
      sendNotice(isUnknown ? { ...notice, message: { ...notice.message, [F.FN_TITLE]: UNKNOWN } } : notice);
    }
  }

  private send(funcid: number, params: TradeRow, told: unknown, callback?: Callback): void {
    this.host.api.callPBBiz(funcid, params, (_request, answer) => {
      tell(callback, answer);
      if (told) this.sendMsgToNotice(told, answer);
    });
  }

  private nextOperatorOf(instr: TradeRow | undefined): unknown {
    if (!instr) return '';
    const isBasket = textOf(instr[F.FN_INSTRTYPE]) === PB_GSDT_InstrType.Combine;
    const { bsflag, market } = isBasket
      ? this.host.anyFlag
      : { bsflag: instr[F.FN_BSFLAG], market: instr[F.FN_MARKET] };
    return this.host.nextOperator(instr[F.FN_PROJECTID], bsflag, market);
  }
}

const UNKNOWN = '指令结果未知，请核对后再操作';

function tell(callback: Callback | undefined, answer: LbmAnswer): void {
  if (errorOf(answer)) callback?.(answer, null);
  else callback?.(null, answer);
}

/** The caller's own record stays as it is: it may be sent once more. */
function placeable(given: TradeRow): TradeRow {
  const params = { ...given };
  if (params['schemename']) {
    const names = textOf(params['utf2gbk']).split(',').filter(Boolean);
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

function withNames(table: unknown): unknown {
  if (!isRecord(table) || !Array.isArray(table['keys'])) return table;
  const rename = (key: string) => PARTS.reduce((name, [old, now]) => name.replace(old, now), key);
  return { ...table, keys: table['keys'].map((key) => rename(textOf(key))) };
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
    ...{ targetsecuid: text('targetsecuid'), busi_source: (text('busi_source') as string).charCodeAt(0) || 48 },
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
