import {
  answerTo,
  type Clock,
  Constants,
  type Disposable,
  DisposableStore,
  PBDicts as F,
  type LbmAnswer,
  outcomesIn,
  processLog,
  raceTimeout,
  storeEvent,
  type TaskWorkers,
  type TradeCache,
  type TradeRow,
  textOf,
  WK_SUBTOPIC,
} from '@ob/trade';
import type { HedgeNode } from '../../data/common/hedge-index';
import type { PublicCache } from '../../data/common/public-cache';
import type { TradeRequestService } from '../../data/common/request-service';
import { BasisClock } from './basis-clock';
import {
  attainablePart,
  isAlone,
  isInMarket,
  isOver,
  type LegName,
  legNames,
  legsOf,
  namedOf,
  openText,
  rowsOf,
} from './hedge-legs';
import type { PiecesRequest, StatusRequest } from './hedge-manager';
import { HedgeOrderMonitor, waitingPieces } from './hedge-order-monitor';
import type { Due } from './hedge-pieces';
import { type HedgeProgress, piecesDue, progressOf, standingText, type WatchedHedge } from './hedge-progress';
import { hedgeNameOf, knownLegs, lostText } from './hedge-states';
import { endOf, type HedgeStrategies, type HedgeTrace } from './hedge-strategy';
import { HedgeTeller, isOrdered } from './hedge-teller';
import { sentHedges } from './hedge-types';
import { isFollowing, type PricedRow, pricedPiece } from './piece-price';

const { hedgeStrategyStatus: status } = Constants;
const TAG = '[HedgeOrder]';
const AGAIN = 3000;
/** A leg of which nothing is in the market for so long rests: orders that are exchanged for others leave a gap. */
const REST = 3000;
/** Where another terminal carries a hedge out, it ends one of which a leg is lost sooner than that. */
const LEFT_BEHIND = 30_000;
/** So long the first orders of a hedge wait for quotes that were not watched before. */
const QUOTES_WITHIN = 2000;
const LOOK_FOR_QUOTES = 200;
/** Who leaves waits so long for the firm to end his hedges. */
const LEAVE_LIMIT = 2500;

export type HedgeWorkerName = 'WKBasisMonitor' | 'WKHedgeManager';

export interface HedgeServiceHost {
  readonly clock: Clock;
  serverTime(): Date;
  readonly cache: Pick<TradeCache, 'stock' | 'quote'>;
  readonly publicCache: Pick<PublicCache, 'getCache' | 'setCache'>;
  readonly requests: Pick<TradeRequestService, 'batchOrder'>;
  readonly strategies: HedgeStrategies;
  readonly workers: Pick<TaskWorkers<HedgeWorkerName>, 'send' | 'on' | 'onLost' | 'dispose'>;
  /** Chases of shares that go out piece by piece are held until all are out. Then they begin, or they never do. */
  readonly chases: { release(kids: readonly string[], isWanted: boolean): void };
  /** The day's hedges by their ids, as the firm's records have them. */
  hedges(): Readonly<Record<string, HedgeNode>>;
  /** Whether these records are complete and up to date. */
  isCurrent(): boolean;
  onInstrChange(listener: (changed: readonly TradeRow[]) => void): Disposable;
  onFuturesQuote(listener: (quote: TradeRow) => void): Disposable;
  /** Has its quote kept up to date. */
  watch(market: string, stkcode: string): Disposable;
  userId(): unknown;
  /** The firm has taken the account from the user, or the right to trade it. */
  isBarred(projectid: unknown): boolean;
  /** Something that the user has to look at. */
  warn(text: string): void;
}

interface Leg {
  /** What should have gone out by now. */
  due: Due;
  /** How many orders have gone out, and how many of them are not answered. */
  sent: number;
  unanswered: number;
  /** Since when nothing of it is in the market. */
  restsSince: number | undefined;
  /** Its last piece never left, and its user knows. */
  waitsForLine: boolean;
  /** Its next piece has no price yet, and its user knows. */
  waitsForPrice: boolean;
}

interface Running {
  readonly hedge: WatchedHedge;
  readonly legs: Readonly<Record<LegName, Leg>>;
  readonly since: number;
  readonly quotes: DisposableStore;
  /** What the user was told last of what is left open. */
  openText: string;
}

const newLeg = (): Leg => ({
  ...{ due: { pieces: 0, part: 0 }, sent: 0, unanswered: 0 },
  ...{ restsSince: undefined, waitsForLine: false, waitsForPrice: false },
});

/**
 * Carries out the hedges that this window has sent or approved. Workers watch the basis and say what is due; what goes out
 * is taken from the waiting pieces here, each once. A hedge that no window looks after any more is ended: it is never
 * taken up where another page has left it.
 */
export class HedgeService implements Disposable {
  private readonly monitor: HedgeOrderMonitor;
  private readonly running = new Map<string, Running>();
  /** Those that its user has sent, whoever carries them out, while they haven't ended. */
  private readonly sent = new Set<string>();
  /** Of these: since when one that has lost a leg stands still, or that he knows. */
  private readonly still = new Map<string, number>();
  private readonly teller: HedgeTeller;
  private readonly basisClock: BasisClock;
  private readonly owned = new DisposableStore();

  constructor(private readonly host: HedgeServiceHost) {
    const { publicCache, cache, strategies, clock, hedges, warn, userId } = host;
    this.basisClock = new BasisClock(() => host.serverTime());
    this.teller = new HedgeTeller({ clock, strategies, hedges, warn });
    this.monitor = new HedgeOrderMonitor({
      ...{ publicCache, cache, strategies, clock, hedges, warn, userId },
      watch: (hedge) => this.begin(hedge),
      end: (node, reason) => void this.teller.end(node, endOf(reason, 'leg_lost', node.told)),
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
        if (!isWatched) return;
        workers.send('WKBasisMonitor', storeEvent.FtStockChange, quote);
        this.checkClock(quote);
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
    this.sent.clear();
    this.still.clear();
    this.teller.clear();
  }

  /**
   * Of a user who leaves: hedges that would still order something, those of which one leg waits in the market alone, and those
   * whose end the firm hasn't taken yet.
   */
  get unfinished(): string[] {
    const alone = [...this.running.keys()].filter((uuid) => isAlone(this.host.hedges()[uuid]?.match ?? {}));
    return [...new Set([...this.ordering, ...alone, ...this.teller.ending])];
  }

  private get ordering(): string[] {
    const { publicCache } = this.host;
    const waiting = Object.entries(waitingPieces(publicCache)).filter(([, legs = {}]) =>
      Object.values(legs).some((leg) => leg.hasOpen()),
    );
    const toOrder = Object.keys(sentHedges(publicCache).toOrder).filter((uuid) => !this.isOthers(uuid));
    return [...new Set([...waiting.map(([uuid]) => uuid), ...toOrder])];
  }

  /**
   * Of this account: hedges that may still order something, and others whose orders are in no list yet. Which accounts a new
   * hedge is for, the records tell soon.
   */
  unfinishedOf(projectid: unknown): { ordering: string[]; sending: string[] } {
    const isOpen = (row: TradeRow) => textOf(row[F.FN_PROJECTID]) === textOf(projectid) && !isOver(row);
    const isOf = (uuid: string) => {
      const rows = this.rowsOf(uuid);
      return !rows.length || rows.some(isOpen);
    };
    const isSending = ({ legs }: Running) => legs.stock.unanswered > 0 || legs.futures.unanswered > 0;
    const ordering = this.ordering.filter(isOf);
    const sending = [...this.running].flatMap(([uuid, running]) => (isSending(running) ? uuid : []));
    return { ordering, sending: sending.filter((uuid) => !ordering.includes(uuid) && isOf(uuid)) };
  }

  /** Orders that have gone out, and of which nobody has heard yet. They don't end with the session. */
  get unanswered(): number {
    return [...this.running.values()].reduce(
      (sum, { legs }) => sum + legs.stock.unanswered + legs.futures.unanswered,
      0,
    );
  }

  /** Nothing of it goes out any more, whatever the firm says of it. */
  isGivenUp(uuid: string): boolean {
    return this.teller.wants(uuid, status.end);
  }

  /** He has passed the futures alone, or neither leg: it is carried out where its shares pass, and he leaves it so. */
  private isOthers(uuid: string): boolean {
    const node = this.host.hedges()[uuid];
    if (!node) return false;
    const { awaited, isOwn } = knownLegs(node, this.host.userId(), true);
    return !isOwn || awaited.length === 2;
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
      this.teller.forget(uuid);
      const end = this.teller.end(node, endOf(reason, 'user_logout', node.told));
      return raceTimeout(end, LEAVE_LIMIT, () => false, this.host.clock);
    });
    const outcomes = await Promise.all(ended);
    return uuids.filter((_uuid, index) => !outcomes[index]);
  }

  /** Whoever waits for a basis has to hear that it can't start anything. */
  private checkClock(quote: TradeRow): void {
    const isWaiting = [...this.running.values()].some(
      ({ hedge: { hedgeuuid, hedgeparams } }) =>
        hedgeparams.isBasis && Number(this.host.hedges()[hedgeuuid]?.told) < status.start,
    );
    const time = isWaiting && this.basisClock.look(quote);
    if (time)
      this.host.warn(`行情时间为${time}，与当前时间不符，等待期现差的期现单不会启动。请校准本机时间，或强制启动`);
  }

  private begin(hedge: WatchedHedge): void {
    const { hedgeuuid, futures } = hedge;
    const { workers, clock } = this.host;
    const quotes = new DisposableStore();
    quotes.add(this.host.watch(futures.market, futures.stkcode));
    // those that follow the market are priced when they go out
    for (const row of this.rowsOf(hedgeuuid).filter(isFollowing)) {
      quotes.add(this.host.watch(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE])));
    }
    const legs = { stock: newLeg(), futures: newLeg() };
    this.running.set(hedgeuuid, { hedge, legs, since: clock.passed(), quotes, openText: '' });
    if (hedge.hedgeparams.isBasis) {
      const trace = { info: '【期现差监控中】', diy2: 'monitor', diy3: 'add_monitor' };
      void this.teller.tell(hedgeuuid, status.monitor, [trace]);
    }
    workers.send('WKBasisMonitor', WK_SUBTOPIC.WKBasisMonitor.AddBasisMonitorInstr, hedge);
  }

  private rowsOf(uuid: string): TradeRow[] {
    const { stock, futures } = legsOf(this.host.hedges()[uuid]?.match ?? {});
    return [...rowsOf(stock), ...rowsOf(futures)];
  }

  private changed(rows: readonly TradeRow[]): void {
    const uuids = new Set(rows.map((row) => textOf(row[F.FN_HEDGEUUID])).filter(Boolean));
    if (!uuids.size) return;
    this.monitor.look(uuids);
    this.endLost(uuids);
    const hedges = this.host.hedges();
    this.tellProgress([...uuids].filter((uuid) => this.running.has(uuid)));
    for (const uuid of uuids) {
      const node = hedges[uuid];
      if (!node) continue;
      this.teller.follow(node);
      if (node.told === status.end) {
        this.tellEnded(node);
        this.forget(uuid);
        continue;
      }
      if (this.rowsOf(uuid).some((row) => textOf(row[F.FN_DIRECTOPERID]) === textOf(this.host.userId())))
        this.sent.add(uuid);
      this.handleAbnormalEnd(node);
    }
  }

  /** Whoever has sent it, or carries it out, waits for its other leg, and may have only a part of one. */
  private tellEnded(node: HedgeNode): void {
    const open = openText(node.match);
    const isAwaited = this.sent.delete(node.uuid) || this.running.has(node.uuid);
    if (!open || !isAwaited || this.host.strategies.hasEnded(node.uuid)) return;
    this.host.warn(`${hedgeNameOf(node)}已在其他终端或后台终止，不再下单。未成交：${open}`);
  }

  /** The terminal that has carried it out may be gone, and no other one takes it up: its sender has one leg alone. */
  private tellLeftBehind(uuid: string): void {
    const { hedges, clock, userId, isCurrent, warn } = this.host;
    const node = hedges()[uuid];
    if (!node || this.running.has(uuid) || this.teller.has(uuid) || node.told < status.start || !isCurrent()) return;
    const { isWhole, lost } = knownLegs(node, userId(), false);
    // a leg that he may not see any more isn't lost
    const isStill = isWhole && lost.length > 0 && !this.rowsOf(uuid).some((row) => isInMarket(row, false));
    const since = this.still.get(uuid) ?? clock.passed();
    if (!isStill) return void this.still.delete(uuid);
    this.still.set(uuid, since);
    if (clock.passed() - since < LEFT_BEHIND) return;
    this.still.set(uuid, Number.POSITIVE_INFINITY);
    warn(`${hedgeNameOf(node)}已无挂单，但尚未终止，可能已无终端执行。未成交：${openText(node.match)}，请核对并终止`);
  }

  private tellProgress(uuids: readonly string[]): void {
    const changes = uuids.map((uuid) => this.progressOf(uuid)).filter((one) => one !== undefined);
    if (!changes.length) return;
    for (const name of ['WKBasisMonitor', 'WKHedgeManager'] as const) {
      this.host.workers.send(name, storeEvent.CalcInstrGroupHedgeNoDetailChange, changes);
    }
  }

  private progressOf(uuid: string): HedgeProgress | undefined {
    const [running, node] = [this.running.get(uuid), this.host.hedges()[uuid]];
    if (!running || !node) return undefined;
    const pieces = waitingPieces(this.host.publicCache)[uuid] ?? {};
    const isOut = !Object.values(pieces).some((leg) => leg.hasOpen());
    let progress = progressOf(node, () => false, isOut);
    // whether the second leg rests depends on whether the first one does
    for (let pass = 0; pass < 2 && progress; pass++) {
      const due = piecesDue(running.hedge.hedgeparams, progress);
      progress = progressOf(node, (leg) => this.isResting(running, node, leg, due[leg]), isOut);
    }
    if (progress) this.tellOpen(running, node, progress);
    return progress;
  }

  private isResting(running: Running, { match, told }: HedgeNode, name: LegName, due: Due): boolean {
    const [{ clock, publicCache }, leg] = [this.host, running.legs[name]];
    const pieces = waitingPieces(publicCache)[running.hedge.hedgeuuid]?.[running.hedge[name].keyId];
    // their chase begins with the last of them
    const isHeld = name === 'stock' && pieces?.hasOpen() === true;
    const isIdle =
      told >= status.start &&
      // what an order has come to shows in the records alone
      this.host.isCurrent() &&
      !leg.unanswered &&
      !rowsOf(legsOf(match)[name]).some((row) => isInMarket(row, isHeld)) &&
      !pieces?.hasOpen(due);
    leg.restsSince = isIdle ? (leg.restsSince ?? clock.passed()) : undefined;
    return leg.restsSince !== undefined && clock.passed() - leg.restsSince >= REST;
  }

  /** Whoever thinks that a hedge goes on by itself has to hear that a leg of it doesn't. */
  private tellOpen(running: Running, node: HedgeNode, progress: HedgeProgress): void {
    const text = standingText(running.hedge.hedgeparams, node, progress);
    if (text && text !== running.openText) this.tell(node, text, { diy2: 'executing', diy3: 'open' });
    running.openText = text;
  }

  /** The user reads it now, and anybody later in the hedge's story. */
  private tell(node: HedgeNode, text: string, diy: Omit<HedgeTrace, 'info'>): void {
    this.host.warn(`${hedgeNameOf(node)}：${text}`);
    this.host.strategies.trace(node, [{ info: `【${text}】`, ...diy }]);
  }

  /** A worker says how far a hedge has come. */
  private strategyModify({ hedgeuuid, hedgeparams, reason }: StatusRequest): void {
    const next = Number(hedgeparams.status);
    const node = this.host.hedges()[hedgeuuid];
    // it may have read older records than there are now
    if (!node || !this.running.has(hedgeuuid) || node.told >= next) return;
    const traces: Readonly<Record<number, readonly HedgeTrace[]>> = {
      [status.start]: [{ info: '【已启动】', diy2: 'start' }],
      [status.executing]: [{ info: '【执行中】', diy2: 'executing', diy3: 'add_executing' }],
      [status.end]: endOf(reason ?? '', 'finished', status.executing),
    };
    const open = next === status.end && !this.teller.wants(hedgeuuid, next) ? openText(node.match) : '';
    if (open) this.tell(node, `${reason}：${open}，请在今日指令中处理`, { diy2: 'executing', diy3: 'open' });
    void this.teller.tell(hedgeuuid, next, traces[next] ?? []);
  }

  private again(): void {
    this.monitor.look();
    this.endBarred([...this.running.keys()]);
    this.endLost([...this.running.keys()]);
    this.teller.again();
    for (const uuid of this.sent) this.tellLeftBehind(uuid);
    for (const [uuid, running] of this.running) {
      for (const name of Object.keys(running.legs) as LegName[]) this.order(uuid, name);
      if (!this.isWhollyOut(running)) continue;
      waitingPieces(this.host.publicCache)[uuid]?.[running.hedge.stock.keyId]?.close();
      this.releaseChases(uuid, true);
    }
    // some of them rest by now
    this.tellProgress([...this.running.keys()]);
  }

  /** The firm takes no more orders for one of its legs, or tells nothing of it: the other one would follow what was. */
  private endBarred(uuids: readonly string[]): void {
    for (const uuid of uuids) {
      const node = this.host.hedges()[uuid];
      if (!node || !this.rowsOf(uuid).some((row) => this.host.isBarred(row[F.FN_PROJECTID]))) continue;
      const open = openText(node.match);
      // of one that is wholly ordered they stay
      const orders = isOrdered(node) ? '，已下达的委托不撤单' : '并撤单';
      const text = `账户权限已收回，该期现单不再执行，正在通知后台终止${orders}。未成交：${open}`;
      // who has all that he wanted loses nothing
      if (open) this.tell(node, text, { diy2: 'executing', diy3: 'account_lost' });
      this.forget(uuid);
      void this.teller.end(node, endOf('账户权限已收回，已终止', 'account_lost', status.executing));
    }
  }

  /** Until its basis is there nothing of a hedge is out. Once a leg was taken back the other one would be ordered alone. */
  private endLost(uuids: Iterable<string>): void {
    for (const uuid of uuids) {
      const [running, node] = [this.running.get(uuid), this.host.hedges()[uuid]];
      if (!running || !node) continue;
      const hasStarted = node.told >= status.start;
      if (hasStarted && !this.wantsSharesAlone(running, node)) continue;
      const { isWhole, lost } = knownLegs(node, this.host.userId(), true);
      // records that are loading say nothing of a leg
      if (!isWhole || !lost.length) continue;
      // some of its shares may be there already
      const text = lostText(lost) + (hasStarted ? `并撤单。未成交：${openText(node.match)}` : '');
      this.host.warn(`${hedgeNameOf(node)}：${text}`);
      this.forget(uuid);
      void this.teller.end(node, endOf(text, 'leg_lost', node.told));
    }
  }

  /** Of one that has started futures follow what is left of the shares. These wait for a quote or a line, not for futures. */
  private wantsSharesAlone({ hedge }: Running, { uuid, match, told }: HedgeNode): boolean {
    if (told === status.end || attainablePart(rowsOf(legsOf(match).futures)) > 0) return false;
    return waitingPieces(this.host.publicCache)[uuid]?.[hedge.stock.keyId]?.hasOpen() === true;
  }

  private piecesDue({ hedgeuuid, firstKeyId, pieces, part }: PiecesRequest): void {
    // one leg may be taken by the firm, and the other one refused
    if (this.running.has(hedgeuuid)) this.endBarred([hedgeuuid]);
    const running = this.running.get(hedgeuuid);
    if (!running) return;
    const name = firstKeyId === running.hedge.stock.keyId ? 'stock' : 'futures';
    running.legs[name].due = { pieces, part };
    this.order(hedgeuuid, name);
  }

  /** Sends what is due and has not gone out. A piece is taken from the waiting ones before it is sent. */
  private order(uuid: string, name: LegName): void {
    const running = this.running.get(uuid);
    const pieces = running && waitingPieces(this.host.publicCache)[uuid]?.[running.hedge[name].keyId];
    const { due } = running?.legs[name] ?? {};
    if (!pieces || !due || !pieces.hasOpen(due)) return;
    if (this.awaitsQuotes(running)) {
      this.owned.add(this.host.clock.after(LOOK_FOR_QUOTES, () => this.order(uuid, name)));
      return;
    }
    for (const piece of pieces.take(due)) {
      const priced = piece.map((row) => pricedPiece(this.host.cache, row));
      // one share of many is refused for itself, and the others go on
      if (priced.every(({ isPriceless }) => isPriceless)) {
        pieces.putBack(piece);
        this.tellPriceless(running, name, priced);
      } else void this.send(running, name, piece, priced);
    }
  }

  /** The firm would refuse it, and with that the hedge would end: it is looked at again until there is a quote. */
  private tellPriceless({ hedge, legs }: Running, name: LegName, priced: readonly PricedRow[]): void {
    const node = this.host.hedges()[hedge.hedgeuuid];
    if (!node || legs[name].waitsForPrice) return;
    legs[name].waitsForPrice = true;
    const text = `${legNames[name]}暂不下单，有行情后自动下单：${namedOf(priced.map(({ doubt }) => doubt))}`;
    this.tell(node, text, { diy2: 'executing', diy3: 'no_price' });
  }

  /** They are watched from its beginning, and the first ones take a moment. */
  private awaitsQuotes({ hedge, since }: Running): boolean {
    const { cache, clock } = this.host;
    if (clock.passed() - since >= QUOTES_WITHIN) return false;
    const isKnown = (row: TradeRow) => {
      const quote = cache.quote(textOf(row[F.FN_MARKET]), textOf(row[F.FN_STKCODE]));
      return quote && !quote.isOld;
    };
    return this.rowsOf(hedge.hedgeuuid).some((row) => isFollowing(row) && !isKnown(row));
  }

  private async send(
    running: Running,
    name: LegName,
    piece: readonly TradeRow[],
    priced: readonly PricedRow[],
  ): Promise<void> {
    const { hedge, legs } = running;
    const { hedgeuuid } = hedge;
    const leg = legs[name];
    const number = ++leg.sent;
    leg.unanswered++;
    leg.waitsForPrice = false;
    const rows = priced.map(({ row }) => row);
    processLog.info(TAG, '[keyID]', hedge[name].keyId, '[i]', number, 'splitOrderDatas', rows);
    const text = `${legNames[name]}第${number}笔`;
    const diy = { diy2: 'executing', diy3: `${name}_order_${number}` };
    let answer: LbmAnswer = await answerTo((callback) =>
      this.host.requests.batchOrder(rows, callback, { sendsAgain: true }),
    );
    const tellDoubt = () => {
      const node = this.host.hedges()[hedgeuuid];
      if (node) this.tell(node, `${text}委托结果未知，不会重复下单，请核对今日委托`, diy);
    };
    const isDoubtful = answer.later !== undefined;
    if (isDoubtful) tellDoubt();
    // nothing of the leg is taken for done before
    if (answer.later) answer = await answer.later;
    leg.unanswered--;
    // the records take a moment
    leg.restsSince = undefined;
    const pieces = waitingPieces(this.host.publicCache)[hedgeuuid]?.[hedge[name].keyId];
    if (answer.isUnsent) {
      leg.sent--;
      // it goes out when there is a line again
      pieces?.putBack(piece);
      const node = this.host.hedges()[hedgeuuid];
      if (node && !leg.waitsForLine) {
        this.tell(node, `${legNames[name]}因连接中断未发送，连接恢复后自动下单，请勿手工重复下单`, {
          diy2: 'executing',
          diy3: 'unsent',
        });
      }
      leg.waitsForLine = true;
      return;
    }
    leg.waitsForLine = false;
    const node = this.host.hedges()[hedgeuuid];
    if (!node) return;
    const doubts = priced.map(({ doubt }) => doubt).filter(Boolean);
    if (doubts.length) this.tell(node, `${text}：${namedOf(doubts)}`, diy);
    const outcomes = outcomesIn(rows, answer);
    const refused = outcomes.filter(({ state }) => state === 'refused');
    if (!refused.length) {
      if (outcomes.some(({ state }) => state === 'unknown')) return isDoubtful ? undefined : tellDoubt();
      return this.host.strategies.trace(node, [{ info: `【${text}已下单】`, ...diy }]);
    }
    const { reason } = refused[0]!;
    if (refused.length < piece.length) {
      return this.tell(node, `${text}有${refused.length}只证券被拒绝：${reason}。其余继续执行`, diy);
    }
    this.tell(
      node,
      `${text}被拒绝：${reason}。该期现单已停止，正在通知后台终止并撤单。未成交：${openText(node.match)}`,
      diy,
    );
    this.forget(hedgeuuid);
    void this.teller.end(node, endOf('委托被拒绝，已终止', 'order_refused', status.executing));
  }

  /** It has started, and all shares went out, by the hedge or by hand: the firm has taken the last of them. */
  private isWhollyOut({ hedge, legs: { stock } }: Running): boolean {
    const pieces = waitingPieces(this.host.publicCache)[hedge.hedgeuuid]?.[hedge.stock.keyId];
    const hasStarted = Number(this.host.hedges()[hedge.hedgeuuid]?.told) >= status.start;
    return hasStarted && !stock.unanswered && pieces?.hasOpen() === false;
  }

  private releaseChases(uuid: string, isWanted: boolean): void {
    const { stock } = legsOf(this.host.hedges()[uuid]?.match ?? {});
    const kids = rowsOf(stock).map((row) => textOf(row[F.FN_KID]));
    this.host.chases.release(kids, isWanted);
  }

  private forget(uuid: string): void {
    const running = this.running.get(uuid);
    if (running) this.releaseChases(uuid, false);
    running?.quotes.dispose();
    this.running.delete(uuid);
    delete waitingPieces(this.host.publicCache)[uuid];
  }

  private startWorkersAgain(): void {
    const uuids = [...this.running.keys()];
    processLog.error(TAG, 'a worker is gone, its hedges are handed to another', uuids);
    this.host.workers.dispose();
    for (const { hedge } of this.running.values()) {
      const now = this.host.hedges()[hedge.hedgeuuid]?.told;
      const hedgeparams = { ...hedge.hedgeparams, status: Number(now) };
      this.host.workers.send('WKBasisMonitor', WK_SUBTOPIC.WKBasisMonitor.AddBasisMonitorInstr, {
        ...hedge,
        hedgeparams,
      });
    }
    this.tellProgress(uuids);
  }

  /** He has passed what is left of it, or refused the rest: its sender may be gone. */
  private hasAnswered(uuid: string): boolean {
    const rows = this.rowsOf(uuid);
    return !rows.every(isOver) && rows.some((row) => textOf(row[F.FN_PREOPER_ID]) === textOf(this.host.userId()));
  }

  /** The user's own hedges that no window carries out: their page is gone, or was loaded anew. */
  private handleAbnormalEnd(node: HedgeNode): void {
    const { uuid, told, match } = node;
    const { invalid, toOrder } = sentHedges(this.host.publicCache);
    if (this.running.has(uuid) || this.teller.has(uuid) || uuid in invalid || uuid in toOrder) return;
    const { isWhole, awaited, lost, isOwn } = knownLegs(node, this.host.userId(), false);
    // of one that comes to nothing nobody may be known any more who would have carried it out
    const isVain =
      told < status.start && lost.length > 0 && (this.sent.has(uuid) || (!awaited.length && this.hasAnswered(uuid)));
    if (!isWhole || (!isVain && (awaited.length || !isOwn))) return;
    processLog.warn('[HedgeOrderMonitor.handleAbnormalEnd]', uuid, told);
    const isDone = isOrdered(node);
    const cause = isVain ? '一腿已全部撤销或被拒绝' : '终端中断';
    void this.teller.end(node, endOf(isDone ? '已全部下单' : `${cause}，已终止`, 'abnormal_end', told));
    const [name, open] = [hedgeNameOf(node), openText(match)];
    const since = isVain ? `：${cause}，` : '在终端重新加载后';
    if (!isDone) this.host.warn(`${name}${since}不再执行，正在通知后台终止并撤单。未成交：${open}`);
    // what was taken back or thrown back meanwhile comes by itself no more
    else if (open && !this.rowsOf(uuid).some((row) => isInMarket(row, false)))
      this.host.warn(`${name}已结束：${open}，请在今日指令中处理`);
  }
}
