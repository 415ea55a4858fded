import {
  businessProps,
  byInstruction,
  type Callback,
  type Clock,
  Constants,
  type Disposable,
  DisposableStore,
  PBDicts as F,
  filterAddOrderTargetNum,
  instr_status_const,
  instr_sub_type_const,
  isGpStkType,
  isLastFlow,
  isRecord,
  isZCZShMarkPriceStkType,
  type LbmAnswer,
  marketType,
  numberOf,
  opTypeConst,
  PriceMode,
  PriceType,
  processLog,
  type RowOutcome,
  raceTimeout,
  type Security,
  safeJSONParse,
  sendEach,
  storedAlgoStatus,
  sub,
  type TradeCache,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { type PriceAtSending, priceAtSending } from '../../confirm-popups/common/price-at-sending';
import { autoAddOrderCache } from '../../data/common/public-cache';
import type { TradeRequestService } from '../../data/common/request-service';
import { requestTables, tableOf } from '../../data/common/request-tables';
import { type Intentions, managersPrice, withinManagers } from '../../intentions/common/managers-price';

const { instr_algo_status } = Constants;
const TAG = '[AutoAddOrder]';
const WATCH_MS = 800;
/** Seconds until the firm is asked once more to stop a chase. */
const STOP_AGAIN = 10;
/** Who leaves waits so long for the firm to stop the chases. */
const LEAVE_LIMIT = 2500;
const UNANSWERED = '未收到应答，是否停止未知';
const UNHEARD = '停止追单未收到应答：本终端已不再追单，将再次通知后台，直到指令显示已停止';
const ended = new Set<string>([instr_algo_status.stop, instr_algo_status.end]);
const { canceled, confirmRejected, dispatchRejected } = instr_status_const;
/** Nothing can be ordered for it any more, whatever its algorithm says. */
const over = new Set<string>([canceled, confirmRejected, dispatchRejected]);
const notPassed = new Set<string>([
  Constants.ex_instr_status_const.NotExec,
  Constants.ex_instr_status_const.NotApprove,
]);

/** How a chase goes on, as its form wrote it into the instruction. */
interface ChaseParams extends TradeRow {
  readonly uuid?: string;
  readonly interval?: unknown;
  readonly left?: unknown;
  readonly num?: unknown;
  readonly params?: TradeRow;
}

/** Who asked for the end of a chase, and what becomes of its open orders. */
interface StopFlags {
  readonly approveflag: boolean;
  readonly cancelflag: boolean;
  /** True for the terminal's own end of a chase, "2" where nobody looks after it any more. */
  readonly autoflag: boolean | string | undefined;
}

interface Stopping extends StopFlags {
  timeout: number;
}

export interface ChaseHost {
  readonly clock: Clock;
  readonly cache: Pick<TradeCache, 'stock' | 'quote' | 'isRegistration'> &
    Intentions & {
      getInstr(): ReadonlyMap<string, TradeRow>;
      lacksRecords(projectid: unknown): boolean;
    };
  readonly requests: Pick<
    TradeRequestService,
    'additionalOrder' | 'isStopAsked' | 'stopAgain' | 'stopAutoAddOrder' | 'stopAutoAddOrderSimple'
  >;
  readonly queue: {
    tell(message: { method: string } & TradeRow): void;
    onRequest(listener: (request: TradeRow) => void): Disposable;
  };
  onInstrChange(listener: (changed: ReadonlyMap<string, TradeRow>) => void): Disposable;
  /** Has its quote kept up to date. */
  watch(market: string, stkcode: string): Disposable;
  /** What a round came to that its user doesn't expect. */
  tellTrouble(text: string): void;
  /** Nothing is chased outside the hours of its trade. Without an instruction: of most. */
  isCloseMarket(instr?: TradeRow): boolean;
  nextId(projectid: unknown, bsflag: unknown, market: unknown): unknown;
  userId(): unknown;
  /** The user has the right to automatic chases. Those of others that he passes without it are stopped. */
  mayChase(): boolean;
  /** The firm has taken the account from the user, or the right to trade it, and refuses all that is asked for it. */
  isBarred(projectid: unknown): boolean;
  /** Says that chases which nobody looked after are being stopped. */
  tellLeft(count: number): void;
}

/**
 * Chases go on by themselves: what an instruction leaves open is ordered anew, at a fresh price, a number of times. The
 * main process has the clock and says when one is due; here it is ordered, and stopped at the firm when it is over. What
 * this window did not begin it does not go on with either: a chase that nobody looks after is stopped.
 */
export class AutoAddOrderService implements Disposable {
  private owned: DisposableStore | undefined;
  /** Nothing until the main process has heard it from this window: an earlier one may have stopped its clock. */
  private isPaused: boolean | undefined;
  private readonly quotes = new Map<string, Disposable>();
  /** Their accounts were taken from the user, and they may still count as running at the firm. */
  private readonly givenUp = new Set<string>();

  constructor(private readonly host: ChaseHost) {}

  start(): void {
    if (this.owned) return;
    processLog.info(TAG, 'init');
    const { clock, queue } = this.host;
    this.isPaused = undefined;
    this.owned = new DisposableStore();
    // left by a page that is gone: the firm's records will tell what still runs
    queue.tell({ method: 'remove' });
    this.owned.add(clock.every(WATCH_MS, () => this.watchMarket()));
    this.owned.add(
      clock.every(1000, () => {
        this.giveUpBarred();
        this.endGivenUp();
        this.stopAgain();
      }),
    );
    this.owned.add(this.host.onInstrChange((changed) => this.addAutoAddOrderQueue([...changed.values()])));
    this.owned.add(queue.onRequest((request) => this.execAddOrderRequest(request)));
  }

  dispose(): void {
    if (!this.owned) return;
    processLog.info('[AutoAddOrder close Start]');
    this.owned.dispose();
    this.owned = undefined;
    autoAddOrderCache.stopAutoAddOrder();
    for (const kid of Object.keys(this.queued)) this.forget(kid);
    this.host.queue.tell({ method: 'remove' });
    processLog.info('[AutoAddOrder close end]');
  }

  /** Ends every chase that this window looks after, for a user who leaves. Says what could not be stopped in time. */
  async stopAllChases(): Promise<RowOutcome[]> {
    const { clock, queue, requests } = this.host;
    const open = this.recordsOf(Object.keys({ ...this.queued, ...this.stopping }));
    const chases = open.filter((instr) => isInForce(instr) && !ended.has(storedAlgoStatus(instr)));
    // no round may follow the stop
    queue.tell({ method: 'remove' });
    if (!chases.length) return [];
    processLog.info('[AutoAddOrder close]', chases.map(kidOf));
    // asked for again, should the user stay after all, until the firm's records say that they have ended
    for (const instr of chases) {
      this.keepStopping(kidOf(instr), { approveflag: false, cancelflag: true, autoflag: '2' });
    }
    const rows = chases.map((instr) => withParams(instr, {}));
    const asked = byInstruction(rows).map((group) => {
      const unknown = group.map((row): RowOutcome => ({ row, state: 'unknown', reason: UNANSWERED }));
      const answer = sendEach(group, (some, callback) =>
        requests.stopAutoAddOrder(some, false, true, '2', callback, LEAVE_LIMIT),
      );
      return raceTimeout(answer, LEAVE_LIMIT, () => unknown, clock);
    });
    const outcomes = (await Promise.all(asked)).flat();
    return outcomes.filter(({ state }) => state !== 'done');
  }

  /**
   * Chases that were held until all was ordered that they chase: they would order what has still to go out, too. Now they
   * begin, or it never comes to that.
   */
  release(kids: readonly string[], isWanted: boolean): void {
    const held = this.recordsOf(kids).filter((instr) => this.isHeld(instr));
    for (const instr of held) {
      const uuid = textOf(paramsOf(instr)?.uuid);
      if (isWanted) this.begun[uuid] = paramsOf(instr);
      else delete this.begun[uuid];
    }
    const running = held.filter((instr) => isInForce(instr) && storedAlgoStatus(instr) === instr_algo_status.executing);
    if (!running.length) return;
    if (isWanted) this.addAutoAddOrderQueue(running);
    else this.stop(running, { approveflag: false, cancelflag: false, autoflag: '2' });
  }

  private isHeld(instr: TradeRow): boolean {
    const begun = this.begun[textOf(paramsOf(instr)?.uuid)];
    return isRecord(begun) && begun['isHeld'] === true;
  }

  private recordsOf(kids: readonly string[]): TradeRow[] {
    const instrs = this.host.cache.getInstr();
    return kids.map((kid) => instrs.get(kid)).filter((instr) => instr !== undefined);
  }

  /** Begun here, and not seen to run yet: by their own ids. */
  private get begun(): TradeRow {
    return autoAddOrderCache.getAutoAddrOrderCache()!;
  }

  /** Those that the main process counts for. */
  private get queued(): TradeRow {
    return autoAddOrderCache.getAutoAddOrderMapMainCache()!;
  }

  /** Asked to stop until the firm says that they have. */
  private get stopping(): Record<string, Stopping> {
    return autoAddOrderCache.getStopAutoAddrOrderCache() as Record<string, Stopping>;
  }

  /** Some are traded while others rest. */
  private watchMarket(): void {
    const known = this.recordsOf(Object.keys({ ...this.queued, ...this.stopping }));
    const isClosed = this.host.isCloseMarket() && known.every((instr) => this.host.isCloseMarket(instr));
    if (isClosed === this.isPaused) return;
    this.isPaused = isClosed;
    processLog.info(`[AutoAddOrder.${isClosed ? 'closeMarket' : 'openMarket'}]`);
    this.host.queue.tell({ method: isClosed ? 'pause' : 'start' });
  }

  private addAutoAddOrderQueue(changed: readonly TradeRow[]): void {
    const chases = changed.filter(
      (instr) =>
        textOf(instr[F.FN_INSTRSUBTYPE]) === instr_sub_type_const.autoAddOrder &&
        !this.host.isBarred(instr[F.FN_PROJECTID]),
    );
    const [running, gone, complete]: TradeRow[][] = [[], [], []];
    for (const instr of chases) {
      // its end may be asked for and refused once more between two rounds
      this.host.requests.isStopAsked(instr);
      const [status, wanted] = [storedAlgoStatus(instr), numberOf(instr[F.FN_INSTRQTY])];
      const isRunning = status === instr_algo_status.executing && wanted > 0;
      const isOpen = this.isOpen(instr, sub(wanted, numberOf(instr[F.FN_MATCHQTY])));
      if (isRunning && isOpen && isInForce(instr)) {
        if (this.begins(instr)) running!.push(instr);
      } else if (hasEnded(instr)) {
        if (this.forget(kidOf(instr))) gone!.push(instr);
      } else if (isRunning && !isOpen && this.isOurs(instr)) {
        this.forget(kidOf(instr));
        complete!.push(instr);
      }
    }
    if (running!.length) this.host.queue.tell({ method: 'add', datas: running!.map(entryOf) });
    const done = [...gone!, ...complete!];
    if (done.length) this.host.queue.tell({ method: 'stop', datas: done.map(entryOf), isSendStopAddOrder: false });
    this.stop(complete!, { approveflag: false, cancelflag: true, autoflag: true });
    this.handleAutoAddException(chases);
  }

  /** Enough is left for one more order. Of a security that is not loaded yet any rest is enough. */
  private isOpen(instr: TradeRow, left: number): boolean {
    const { cache } = this.host;
    const stock = cache.stock(textOf(instr[F.FN_MARKET]), textOf(instr[F.FN_STKCODE]));
    return left > 0 && (!stock || filterAddOrderTargetNum(cache, instr, left) || isOddSale(stock, instr));
  }

  /** Other terminals see the same records, and look after their own. */
  private isOurs(instr: TradeRow): boolean {
    const kid = kidOf(instr);
    return !this.stopping[kid] && (kid in this.queued || this.isOrderedBy(instr));
  }

  /** The user is who had it in hand last. */
  private isOrderedBy(instr: TradeRow): boolean {
    return textOf(instr[F.FN_PREOPER_ID]) === textOf(this.host.userId());
  }

  /**
   * It runs at the firm now, and this window is who began it. What somebody else has ordered for the user is chased at
   * that one's terminal, and nowhere else.
   */
  private begins(instr: TradeRow): boolean {
    const [kid, chase] = [kidOf(instr), paramsOf(instr)];
    if (!this.host.mayChase()) return false;
    if (this.stopping[kid] || !chase?.uuid || !(chase.uuid in this.begun) || !(numberOf(chase.left) > 0)) return false;
    if (this.isHeld(instr)) return false;
    if (numberOf(instr[F.FN_PREOPER_ID]) && !this.isOrderedBy(instr)) return false;
    delete this.begun[chase.uuid];
    this.queued[kid] = instr;
    const [market, stkcode] = [textOf(instr[F.FN_MARKET]), textOf(instr[F.FN_STKCODE])];
    this.quotes.get(kid)?.dispose();
    this.quotes.set(kid, this.host.watch(market, stkcode));
    processLog.info('[AutoAddOrder.addOrder] kid:', kid);
    return true;
  }

  /** Chases of this user that nobody looks after: their terminal is gone, its page was loaded anew, or he may not chase. */
  private handleAutoAddException(chases: readonly TradeRow[]): void {
    const left = chases.filter((instr) => {
      const [kid, chase] = [kidOf(instr), paramsOf(instr)];
      return (
        storedAlgoStatus(instr) === instr_algo_status.executing &&
        !hasEnded(instr) &&
        !!chase?.uuid &&
        !((this.host.mayChase() && chase.uuid in this.begun) || kid in this.stopping || kid in this.queued) &&
        !notPassed.has(textOf(instr[F.FN_EX_INSTRSTATUS])) &&
        isLastFlow(instr) &&
        this.isOrderedBy(instr)
      );
    });
    if (!left.length) return;
    processLog.warn('[AutoAddOrder.handleAutoAddException]', '[sendStopDatas]', left.map(kidOf));
    this.host.tellLeft(left.length);
    this.stop(left, { approveflag: false, cancelflag: false, autoflag: '2' });
  }

  /** What the main process asks for. */
  private execAddOrderRequest({ method, datas, autoflag }: TradeRow): void {
    const entries = isRecord(datas) ? (Object.values(datas).filter(isRecord) as TradeRow[]) : [];
    processLog.info(
      TAG,
      'on.ReqAutoAddOrderRmi:',
      method,
      entries.map(({ id, left }) => [id, left]),
    );
    if (method === 'add') return this.order(entries);
    if (method === 'close') return void this.stopAllChases();
    if (method !== 'stop') return;
    const due = this.recordsOf(entries.map(({ id }) => textOf(id)));
    for (const instr of due) this.forget(kidOf(instr));
    this.stop(due, { approveflag: false, cancelflag: false, autoflag: autoflag as boolean });
  }

  private order(entries: readonly TradeRow[]): void {
    const { cache, queue, requests, tellTrouble } = this.host;
    const due: TradeRow[] = [];
    const doubts = new Map<string, string>();
    const answered = (kids: readonly string[], isUnsent: boolean) =>
      queue.tell({ method: 'answered', datas: kids.map((id) => ({ id, isUnsent })) });
    for (const { id, left } of entries) {
      const kid = textOf(id);
      const instr = cache.getInstr().get(kid);
      const isOver = !instr || !isInForce(instr) || !paramsOf(instr) || this.stopping[kid];
      if (isOver || this.host.isBarred(instr[F.FN_PROJECTID])) answered([kid], false);
      // where that is refused it goes on
      else if (requests.isStopAsked(instr)) {
        answered([kid], true);
        if (requests.stopAgain(instr)) tellTrouble(UNHEARD);
      } else if (this.host.isCloseMarket(instr)) answered([kid], true);
      else {
        const { price, doubt } = this.priceOf(instr);
        if (!price && doubt) {
          tellTrouble(`自动追单：${doubt}，本次未委托`);
          answered([kid], true);
          continue;
        }
        if (doubt) doubts.set(kid, doubt);
        due.push(withParams({ ...instr, price }, { left }));
      }
    }
    for (const group of byInstruction(due)) {
      const params = additionOf(group, managersPrice(cache, group[0]!) > 0);
      processLog.info(TAG, 'add.params:', JSON.stringify(params));
      const kids = group.map(kidOf);
      const hear = (error?: LbmAnswer | null) => {
        const isUnsent = error?.isUnsent === true;
        // what may have left counts as used
        answered(kids, isUnsent);
        for (const kid of isUnsent ? [] : kids) {
          if (doubts.has(kid)) tellTrouble(`自动追单：${doubts.get(kid)}`);
        }
      };
      requests.additionalOrder(params, hear, { sendsAgain: true });
    }
  }

  private priceOf(instr: TradeRow): PriceAtSending {
    const { cache } = this.host;
    const [market, stkcode] = [textOf(instr[F.FN_MARKET]), textOf(instr[F.FN_STKCODE])];
    const { pricemode, ...prices } = paramsOf(instr)?.params ?? {};
    const security = cache.stock(market, stkcode);
    const stktype = security?.stktype ?? '';
    const isAtMarket = textOf(pricemode) === PriceMode.MARKET_PRICE;
    const ofMarket = isGpStkType(stktype) ? prices[ownPriceType[market] ?? ''] : '';
    const priceType = textOf(isAtMarket ? ofMarket : prices['pricetype']);
    const isProtected = market === marketType.NT || isZCZShMarkPriceStkType(cache, market, stktype);
    const keepsOwn = !isProtected && (security?.isSTI() || security?.isCDR());
    const found =
      isAtMarket && !keepsOwn
        ? this.worstPrice(instr, isProtected)
        : priceAtSending(cache, instr, { priceMode: textOf(pricemode), priceType });
    const price = found.price && withinManagers(managersPrice(cache, instr), found.price, instr);
    // a price that its manager has named is no matter of the market
    return price === found.price ? found : { ...found, price, doubt: '' };
  }

  /**
   * Orders at the market's price name the worst that they take, where that protects them. The instruction's own would keep them
   * where the market has left it.
   */
  private worstPrice(instr: TradeRow, isProtected: boolean): PriceAtSending {
    const code = textOf(instr[F.FN_STKCODE]);
    const quote = this.host.cache.quote(textOf(instr[F.FN_MARKET]), code);
    const isSale = businessProps[textOf(instr[F.FN_BSFLAG])]?.opType === opTypeConst.Sale;
    const worst = numberOf(isSale ? quote?.maxdownvalue : quote?.maxrisevalue) || 0;
    if (worst > 0) return { price: worst, isOwn: false, doubt: '' };
    const price = numberOf(instr[F.FN_INSTRPRICE]) || 0;
    const doubt = isProtected ? `${code}没有涨跌停价而以指令价${price}为市价委托的保护价` : '';
    return { price, isOwn: true, doubt };
  }

  /** At once, and again until the firm's records say that they have ended. */
  private stop(chases: readonly TradeRow[], flags: StopFlags): void {
    for (const instr of chases) this.keepStopping(kidOf(instr), flags);
    this.sendStops(chases, flags);
  }

  private keepStopping(kid: string, { approveflag, cancelflag, autoflag }: StopFlags): void {
    this.stopping[kid] = { approveflag, cancelflag, autoflag, timeout: 0 };
  }

  /** Nobody here can order anything more for them, nor end them at the firm. */
  private giveUpBarred(): void {
    const known = this.recordsOf(Object.keys({ ...this.queued, ...this.stopping }));
    const barred = known.filter((instr) => this.host.isBarred(instr[F.FN_PROJECTID]));
    if (!barred.length) return;
    processLog.warn(TAG, 'their accounts are not the user’s any more:', barred.map(kidOf));
    for (const instr of barred) {
      this.forget(kidOf(instr));
      this.givenUp.add(kidOf(instr));
    }
    this.host.queue.tell({ method: 'stop', datas: barred.map(entryOf), isSendStopAddOrder: false });
    this.host.tellTrouble(
      `账户权限已收回，${barred.length}条自动追单不再追单。已委托未成交的部分仍在市场，请联系有权限的人员处理。`,
    );
  }

  /** Their user may trade the accounts again. No record has changed by that. */
  private endGivenUp(): void {
    const { cache, isBarred } = this.host;
    const back = this.recordsOf([...this.givenUp]).filter(
      ({ projectid }) => !isBarred(projectid) && !cache.lacksRecords(projectid),
    );
    for (const instr of back) this.givenUp.delete(kidOf(instr));
    if (back.length) this.handleAutoAddException(back);
  }

  private stopAgain(): void {
    if (this.isPaused) return;
    for (const [kid, entry] of Object.entries(this.stopping)) {
      if (++entry.timeout < STOP_AGAIN) continue;
      entry.timeout = 0;
      const instr = this.host.cache.getInstr().get(kid);
      if (instr && !hasEnded(instr)) {
        processLog.info('[AutoAddOrder][stopAutoAddOrder] 调用后台停止追单kid:', kid);
        this.sendStops([instr], entry);
      } else {
        processLog.info('[AutoAddOrder][stopAutoAddOrder] 前端停止追单kid:', kid);
        this.forget(kid);
      }
    }
  }

  private sendStops(chases: readonly TradeRow[], { approveflag, cancelflag, autoflag }: StopFlags): void {
    const rows = chases.filter(paramsOf).map((instr) => withParams(instr, {}));
    for (const group of byInstruction(rows)) {
      const [first] = group as [TradeRow];
      const number = first[F.FN_INSTRSNO];
      const params = {
        approveflag: approveflag ? '1' : '0',
        cancelflag: cancelflag ? '1' : '0',
        autoflag: autoflag === true ? '1' : (autoflag ?? '0'),
        instrstk: tableOf(requestTables.stopAutoAdd, group),
        transferoperid: this.host.nextId(first[F.FN_PROJECTID], first[F.FN_BSFLAG], first[F.FN_MARKET]),
      };
      this.host.requests.stopAutoAddOrderSimple(params, ((error: LbmAnswer | null) => {
        if (error) processLog.error('[AutoAddOrder.stopAutoAddOrderSimple]', number, error);
        else processLog.info('[AutoAddOrder]指令号', number, ',停止追单成功');
      }) as Callback);
    }
  }

  /** Whether it was known. */
  private forget(kid: string): boolean {
    const isKnown = kid in this.queued || kid in this.stopping;
    delete this.queued[kid];
    delete this.stopping[kid];
    this.quotes.get(kid)?.dispose();
    this.quotes.delete(kid);
    return isKnown;
  }
}

const ownPriceType: Readonly<Record<string, string>> = {
  [marketType.sz]: 'sz_pricetype',
  [marketType.sh]: 'sh_pricetype',
  [marketType.NT]: 'bj_pricetype',
};

const kidOf = (instr: TradeRow) => textOf(instr[F.FN_KID]);
const hasEnded = (instr: TradeRow) =>
  ended.has(storedAlgoStatus(instr)) || over.has(textOf(instr[F.FN_INSTRSTKSTATUS]));
const isInForce = (instr: TradeRow) => textOf(instr[F.FN_INSTRSTKSTATUS]) === instr_status_const.valid;

/** Odd shares are fewer than a purchase may have, and sold whole: while that is what is left, it is an order as the first one was. */
function isOddSale({ buyunit, minbuyqty }: Pick<Security, 'buyunit' | 'minbuyqty'>, instr: TradeRow): boolean {
  const isSale = businessProps[textOf(instr[F.FN_BSFLAG])]?.opType === opTypeConst.Sale;
  return isSale && (numberOf(instr[F.FN_MATCHQTY]) || 0) % Math.max(buyunit, minbuyqty) === 0;
}

/** None for an instruction that says nothing of its chase. */
function paramsOf(instr: TradeRow): ChaseParams | undefined {
  const text = textOf(instr[F.FN_ALGOPARAM]);
  const chase = text ? safeJSONParse(text) : undefined;
  return isRecord(chase) && Object.keys(chase).length ? chase : undefined;
}

/** A copy: records are shared. */
function withParams(instr: TradeRow, more: TradeRow): TradeRow {
  return { ...instr, [F.FN_ALGOPARAM]: JSON.stringify({ ...paramsOf(instr), ...more, id: kidOf(instr) }) };
}

function entryOf(instr: TradeRow): TradeRow {
  const { interval, left, num } = paramsOf(instr) ?? {};
  return { id: kidOf(instr), interval, left, num, data: instr };
}

const atLimit: TradeRow = { pricemode: PriceMode.LIMIT_PRICE, pricetype: PriceType.SUBPIRCETYPE };

/**
 * One request an instruction. Its first record says how the round is priced. Where a manager has named a price the firm takes
 * what is sent, and doesn't follow the market itself.
 */
function additionOf(group: readonly TradeRow[], isLimited: boolean): TradeRow {
  const prices = isLimited ? atLimit : (paramsOf(group[0]!)?.params ?? {});
  const { pricemode, pricetype } = prices;
  const names = ['sz_pricetype', 'sh_pricetype', 'bj_pricetype', 'offsettype', 'offset'];
  return {
    ...{ approveflag: '0', autoflag: '1', pricemode, pricetype },
    ...Object.fromEntries(names.map((name) => [name, prices[name]])),
    ...{ bond_pricemode: pricemode, hk_pricemode: pricemode, bond_pricetype: pricetype, hk_pricetype: pricetype },
    instrstk: tableOf(requestTables.autoAdd, group),
  };
}
