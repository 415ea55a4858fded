import {
  type Clock,
  Constants,
  type Disposable,
  DisposableStore,
  PBDicts as F,
  flowType_const,
  type LbmAnswer,
  NOT_SENT,
  numberOf,
  processLog,
  storeEvent,
  type TaskWorkers,
  type TradeCache,
  type TradeRow,
  textOf,
  WK_SUBTOPIC,
} from '@ob/trade';
import { checkFtAndStockIntegrity, type HedgeNode } from '../../data/common/hedge-index';
import type { PublicCache } from '../../data/common/public-cache';
import type { TradeRequestService } from '../../data/common/request-service';
import { answerTo, outcomesIn } from '../../rules/common/answers';
import type { PiecesRequest, StatusRequest } from './hedge-manager';
import { HedgeOrderMonitor, MOST_REFUSALS, takePieces, waitingPieces } from './hedge-order-monitor';
import { legsOf } from './hedge-pieces';
import { type HedgeProgress, progressOf, type WatchedHedge } from './hedge-progress';
import { endOf, type HedgeStrategies, type HedgeTrace } from './hedge-strategy';
import { hedgeParamsOf, sentHedges } from './hedge-types';
import { isFollowing, pricedPiece } from './piece-price';

const { ex_instr_status_const: shown, hedgeStrategyStatus: status } = Constants;
const awaited = new Set<string>([shown.NotExec, shown.NotApprove]);
const TAG = '[HedgeOrder]';
const AGAIN = 3000;
const PATIENCE = 5000;

export type HedgeWorkerName = 'WKBasisMonitor' | 'WKHedgeManager';

export interface HedgeServiceHost {
  readonly clock: Clock;
  readonly cache: Pick<TradeCache, 'stock' | 'quote'>;
  readonly publicCache: Pick<PublicCache, 'getCache' | 'setCache'>;
  readonly requests: Pick<TradeRequestService, 'batchOrder'>;
  readonly strategies: HedgeStrategies;
  readonly workers: Pick<TaskWorkers<HedgeWorkerName>, 'send' | 'on' | 'onLost' | 'dispose'>;
  /** The day's hedges by their ids, as the firm's records have them. */
  hedges(): Readonly<Record<string, HedgeNode>>;
  onInstrChange(listener: (changed: readonly TradeRow[]) => void): Disposable;
  onFuturesQuote(listener: (quote: TradeRow) => void): Disposable;
  /** Has its quote kept up to date. */
  watch(market: string, stkcode: string): Disposable;
  userId(): unknown;
  /** Something that the user has to look at. */
  warn(text: string): void;
}

interface Running {
  readonly hedge: WatchedHedge;
  /** Pieces that have gone out, and that should have, by the keys of their legs. */
  readonly out: Record<string, number>;
  readonly due: Record<string, number>;
  readonly quotes: DisposableStore;
}

interface Wanted {
  readonly status: number;
  readonly traces: readonly HedgeTrace[];
  /** When the firm was last asked. Asking once more changes nothing there, so an answer isn't waited for long. */
  askedAt: number;
  /** Nothing is left to ask: the firm has taken it, or refuses it for good. */
  isSettled: boolean;
  refusals: number;
}

/**
 * Carries out the hedges that this window has sent or approved. Workers watch the basis and say what is due; what goes out
 * is taken from the waiting pieces here, each once. A hedge that no window looks after any more is ended: it is never
 * taken up where another page has left it.
 */
export class HedgeService implements Disposable {
  private readonly monitor: HedgeOrderMonitor;
  private readonly running = new Map<string, Running>();
  /** What the firm is still to be told, until its records say so. */
  private readonly wanted = new Map<string, Wanted>();
  private readonly owned = new DisposableStore();

  constructor(private readonly host: HedgeServiceHost) {
    const { publicCache, cache, strategies } = host;
    this.monitor = new HedgeOrderMonitor({
      ...{ publicCache, cache, strategies, clock: host.clock },
      isOwn: (instr) => this.isOwn(instr),
      warn: host.warn,
      watch: (hedge) => this.begin(hedge),
    });
  }

  start(): void {
    const { clock, workers } = this.host;
    const { owned } = this;
    owned.add(this.host.onInstrChange((changed) => this.changed(changed)));
    owned.add(
      this.host.onFuturesQuote((quote) => {
        const isWatched = [...this.running.values()].some(
          ({ hedge: { futures } }) => futures.market === quote['market'] && futures.stkcode === quote['stkcode'],
        );
        if (isWatched) workers.send('WKBasisMonitor', storeEvent.FtStockChange, quote);
      }),
    );
    owned.add(
      workers.on<WatchedHedge>(WK_SUBTOPIC.WKHedgeManager.AddHedgeManagerInstr, (hedge) => {
        if (!this.running.has(hedge.hedgeuuid)) return;
        workers.send('WKHedgeManager', WK_SUBTOPIC.WKHedgeManager.AddHedgeManagerInstr, hedge);
        this.tellProgress([hedge.hedgeuuid]);
      }),
    );
    owned.add(workers.on<StatusRequest>(WK_SUBTOPIC.strategyModify, (request) => this.strategyModify(request)));
    owned.add(workers.on<PiecesRequest>(WK_SUBTOPIC.HedgeBatchOrder, (request) => this.piecesDue(request)));
    // not at once: one that can't start would keep the window busy
    owned.add(workers.onLost(() => owned.add(clock.after(AGAIN, () => this.startWorkersAgain()))));
    owned.add(clock.every(AGAIN, () => this.again()));
  }

  dispose(): void {
    this.owned.dispose();
    this.host.workers.dispose();
    for (const uuid of [...this.running.keys()]) this.forget(uuid);
    this.wanted.clear();
  }

  /** Of a user who leaves: hedges that would still order something. */
  get unfinished(): string[] {
    const { publicCache } = this.host;
    return [...new Set([...Object.keys(waitingPieces(publicCache)), ...Object.keys(sentHedges(publicCache).toOrder)])];
  }

  /**
   * Nothing of them goes out from now on. Gives those that could not be ended at the firm, or whose end is unknown. The
   * workers go on: hedges of which all has gone out come to their end should the user stay.
   */
  async endAll(reason: string): Promise<string[]> {
    const uuids = this.unfinished;
    if (!uuids.length) return [];
    processLog.error('[StopStrategyWhenLogout.hedgeClose] begin', uuids);
    for (const uuid of uuids) {
      this.forget(uuid);
      const { invalid, toOrder } = sentHedges(this.host.publicCache);
      delete invalid[uuid];
      delete toOrder[uuid];
    }
    const ended = uuids.map(async (uuid) => {
      const node = this.host.hedges()[uuid];
      if (!node) return false;
      // wanted before the answer comes, or its next push would take it for one that a page has left behind
      this.wanted.delete(uuid);
      return this.tell(uuid, status.end, endOf(reason, 'user_logout', node.hedgeParams['status']));
    });
    const outcomes = await Promise.all(ended);
    return uuids.filter((_uuid, index) => !outcomes[index]);
  }

  private begin(hedge: WatchedHedge): void {
    const { hedgeuuid, futures } = hedge;
    const { workers } = this.host;
    const quotes = new DisposableStore();
    quotes.add(this.host.watch(futures.market, futures.stkcode));
    const pieces = waitingPieces(this.host.publicCache)[hedgeuuid] ?? {};
    // those that follow the market are priced when they go out
    const followed = new Map(
      Object.values(pieces)
        .flat(2)
        .filter(isFollowing)
        .map((row) => [`${row[F.FN_MARKET]}:${row[F.FN_STKCODE]}`, row]),
    );
    for (const row of followed.values())
      quotes.add(this.host.watch(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])));
    this.running.set(hedgeuuid, { hedge, out: {}, due: {}, quotes });
    if (hedge.hedgeparams.isBasis) {
      void this.tell(hedgeuuid, status.monitor, [{ info: '【期现差监控中】', diy2: 'monitor', diy3: 'add_monitor' }]);
    }
    workers.send('WKBasisMonitor', WK_SUBTOPIC.WKBasisMonitor.AddBasisMonitorInstr, hedge);
  }

  private changed(rows: readonly TradeRow[]): void {
    this.monitor.instrCalcInstrData(rows);
    const uuids = new Set(rows.map((row) => textOf(row[F.FN_HEDGEUUID])).filter(Boolean));
    if (!uuids.size) return;
    const hedges = this.host.hedges();
    this.tellProgress([...uuids].filter((uuid) => this.running.has(uuid)));
    for (const uuid of uuids) {
      const node = hedges[uuid];
      if (!node) continue;
      const now = Number(node.hedgeParams['status']);
      if (now >= (this.wanted.get(uuid)?.status ?? status.end + 1)) this.wanted.delete(uuid);
      if (now === status.end) this.forget(uuid);
      else this.handleAbnormalEnd(node);
    }
  }

  private tellProgress(uuids: readonly string[]): void {
    const hedges = this.host.hedges();
    const changes = uuids
      .map((uuid) => hedges[uuid] && progressOf(hedges[uuid]))
      .filter((one): one is HedgeProgress => !!one);
    if (!changes.length) return;
    for (const name of ['WKBasisMonitor', 'WKHedgeManager'] as const) {
      this.host.workers.send(name, storeEvent.CalcInstrGroupHedgeNoDetailChange, changes);
    }
  }

  /** A worker says how far a hedge has come. */
  private strategyModify({ hedgeuuid, hedgeparams, reason }: StatusRequest): void {
    const next = Number(hedgeparams.status);
    // it may have read older records than there are now
    const now = Number(this.host.hedges()[hedgeuuid]?.hedgeParams['status']);
    if (!this.running.has(hedgeuuid) || now >= next) return;
    const traces: Readonly<Record<number, readonly HedgeTrace[]>> = {
      [status.start]: [{ info: '【已启动】', diy2: 'start' }],
      [status.executing]: [{ info: '【执行中】', diy2: 'executing', diy3: 'add_executing' }],
      [status.end]: endOf(reason ?? '', 'finished', status.executing),
    };
    void this.tell(hedgeuuid, next, traces[next] ?? []);
  }

  /** Whether the firm has taken it at once. It is asked again until it does. */
  private async tell(uuid: string, next: number, traces: readonly HedgeTrace[]): Promise<boolean> {
    if (this.wanted.get(uuid)?.status === next) return false;
    this.wanted.set(uuid, { status: next, traces, askedAt: Number.NEGATIVE_INFINITY, isSettled: false, refusals: 0 });
    return this.ask(uuid);
  }

  private async ask(uuid: string): Promise<boolean> {
    const [node, wanted] = [this.host.hedges()[uuid], this.wanted.get(uuid)];
    const { clock, strategies, warn } = this.host;
    if (!node || !wanted || wanted.isSettled || clock.now() - wanted.askedAt < PATIENCE) return false;
    wanted.askedAt = clock.now();
    const { state, reason } = await strategies.setStatus(node, wanted.status, []);
    if (wanted.isSettled) return state === 'done';
    wanted.refusals += Number(state === 'refused');
    wanted.isSettled = state === 'done' || wanted.refusals === MOST_REFUSALS;
    if (state === 'done') strategies.trace(node, wanted.traces);
    else if (wanted.isSettled) warn(`期现单状态更新被后台拒绝：${reason}，请在对冲监控中核对`);
    return state === 'done';
  }

  private again(): void {
    this.monitor.tellAgain();
    for (const [uuid, { status: next }] of this.wanted) {
      const now = Number(this.host.hedges()[uuid]?.hedgeParams['status']);
      if (now >= next) this.wanted.delete(uuid);
      else void this.ask(uuid);
    }
    for (const [uuid, { due }] of this.running) for (const key of Object.keys(due)) this.order(uuid, key);
  }

  private piecesDue({ hedgeuuid, firstKeyId, pieces }: PiecesRequest): void {
    const running = this.running.get(hedgeuuid);
    if (!running || pieces <= (running.due[firstKeyId] ?? 0)) return;
    running.due[firstKeyId] = pieces;
    this.order(hedgeuuid, firstKeyId);
  }

  /** Sends what is due and has not gone out. A piece is taken from the waiting ones before it is sent. */
  private order(uuid: string, key: string): void {
    const running = this.running.get(uuid);
    if (!running) return;
    const out = running.out[key] ?? 0;
    const pieces = takePieces(waitingPieces(this.host.publicCache), uuid, key, (running.due[key] ?? 0) - out);
    running.out[key] = out + pieces.length;
    for (const [index, piece] of pieces.entries())
      if (piece.length) void this.send(running, key, piece, out + index + 1);
  }

  private async send(running: Running, key: string, piece: TradeRow[], number: number): Promise<void> {
    const { hedgeuuid, stock } = running.hedge;
    const [leg, name] = key === stock.keyId ? ['stock', '现货'] : ['futures', '期货'];
    const priced = piece.map((row) => pricedPiece(this.host.cache, row));
    processLog.info(TAG, '[keyID]', key, '[i]', number, 'splitOrderDatas', priced);
    const answer: LbmAnswer = await answerTo((callback) => this.host.requests.batchOrder(priced, callback));
    // the firm may refuse with the same code, and then says what it answers
    const hasLeft = answer.errcode !== NOT_SENT || 'topic' in answer;
    if (!hasLeft) return this.putBack(running, key, piece);
    const outcomes = outcomesIn(priced, answer);
    const refused = outcomes.filter(({ state }) => state === 'refused');
    const node = this.host.hedges()[hedgeuuid];
    const text = `${name}第${number}笔`;
    const diy = { diy2: 'executing', diy3: `${leg}_order_${number}` };
    if (!refused.length) {
      const isUnknown = outcomes.some(({ state }) => state === 'unknown');
      if (node) this.host.strategies.trace(node, [{ info: `【${text}${isUnknown ? '结果未知' : '已下单'}】`, ...diy }]);
      if (isUnknown) this.host.warn(`期现单${text}委托结果未知，不会重复下单，请核对今日委托`);
      return;
    }
    const reason = refused[0]!.reason;
    if (node) this.host.strategies.trace(node, [{ info: `【${text}被拒绝：${reason}】`, ...diy }]);
    if (refused.length < piece.length) {
      return this.host.warn(`期现单${text}有${refused.length}只证券被拒绝：${reason}。其余继续执行`);
    }
    this.host.warn(`期现单${text}被拒绝：${reason}。该期现单已停止，未下单部分请在今日指令中处理`);
    this.forget(hedgeuuid);
    void this.tell(hedgeuuid, status.end, endOf('委托被拒绝，已终止', 'order_refused', status.executing));
  }

  /** It has certainly not left, and goes out when there is a line again. */
  private putBack(running: Running, key: string, piece: TradeRow[]): void {
    const { hedgeuuid } = running.hedge;
    if (this.running.get(hedgeuuid) !== running) return;
    const waiting = waitingPieces(this.host.publicCache);
    const legs = waiting[hedgeuuid] ?? {};
    waiting[hedgeuuid] = { ...legs, [key]: [piece, ...(legs[key] ?? [])] };
    running.out[key] = (running.out[key] ?? 1) - 1;
  }

  private forget(uuid: string): void {
    const running = this.running.get(uuid);
    running?.quotes.dispose();
    this.running.delete(uuid);
    delete waitingPieces(this.host.publicCache)[uuid];
  }

  private startWorkersAgain(): void {
    const uuids = [...this.running.keys()];
    processLog.error(TAG, 'a worker is gone, its hedges are handed to another', uuids);
    this.host.workers.dispose();
    for (const { hedge } of this.running.values()) {
      const now = this.host.hedges()[hedge.hedgeuuid]?.hedgeParams['status'];
      const hedgeparams = { ...hedge.hedgeparams, status: Number(now) };
      this.host.workers.send('WKBasisMonitor', WK_SUBTOPIC.WKBasisMonitor.AddBasisMonitorInstr, {
        ...hedge,
        hedgeparams,
      });
    }
    this.tellProgress(uuids);
  }

  /** Whose window has to order it: who sent it, or where others have to say yes the last of them. */
  private isOwn(instr: TradeRow): boolean {
    const isDirect = textOf(instr[F.FN_FLOWTYPE]) === flowType_const.FLOWTYPE_DIRECTOR;
    const isPassed = !awaited.has(textOf(instr[F.FN_EX_INSTRSTATUS]));
    const who = instr[isDirect ? F.FN_DIRECTOPERID : F.FN_PREOPER_ID];
    return isPassed && textOf(who) === textOf(this.host.userId());
  }

  /** The user's own hedges that no window carries out: their page is gone, or was loaded anew. */
  private handleAbnormalEnd(node: HedgeNode): void {
    const { uuid, match, hedgeParams } = node;
    const { invalid, toOrder } = sentHedges(this.host.publicCache);
    if (this.running.has(uuid) || this.wanted.has(uuid) || uuid in invalid || uuid in toOrder) return;
    const { stock, futures } = legsOf(match);
    const rows = [stock, futures].flatMap((leg) => Object.values(leg?.data ?? {}));
    const params = hedgeParamsOf(hedgeParams);
    const isWhole =
      checkFtAndStockIntegrity(match) && params && rows.length >= params.basketDetailQty + params.ftDetailQty;
    if (!isWhole || !rows.every((row) => this.isOwn(row))) return;
    processLog.warn('[HedgeOrderMonitor.handleAbnormalEnd]', uuid, hedgeParams['status']);
    const isOrdered = rows.every((row) => numberOf(row[F.FN_ORDERQTY]) >= numberOf(row[F.FN_INSTRQTY]));
    const why = isOrdered ? '已全部下单' : '终端中断，已终止';
    void this.tell(uuid, status.end, endOf(why, 'abnormal_end', hedgeParams['status']));
    if (!isOrdered) this.host.warn('终端重新加载前的期现单已不再执行，正在通知后台终止。未下单部分请在今日指令中处理');
  }
}
