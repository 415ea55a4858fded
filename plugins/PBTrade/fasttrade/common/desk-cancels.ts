import {
  add,
  BOUNCE,
  type Clock,
  PBDicts as F,
  numberOf,
  order_status_const,
  type RowOutcome,
  type RowTest,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { RecentRequests } from '../../data/common/recent-requests';
import type { TradeCacheStore } from '../../data/common/trade-cache-store';
import { ordersByItself } from '../../rules/common/instr-actions';
import { chooseCancels, inOrder, MeantOrder } from './choose-cancels';
import { batchOf, isCancellable, isTradedHere } from './fast-lists';
import type { FastTrade } from './fast-trade';
import type { OrderEnds } from './order-ends';

export interface DeskCancelsHost {
  readonly clock: Pick<Clock, 'passed' | 'counted'>;
  readonly cache: Pick<TradeCacheStore, 'getInstr' | 'getOrder' | 'ordersOf'>;
  readonly recent: RecentRequests;
  readonly ends: OrderEnds;
  readonly trade: Pick<FastTrade, 'cancelling' | 'isLeaving'> & {
    readonly reorder: Pick<FastTrade['reorder'], 'refused'>;
  };
  /** Which of the open orders are locked, which has the focus, and how they stand on the screen. */
  readonly ticks: {
    readonly focus: string | null;
    readonly sortIndex: { readonly index: readonly string[] };
    isTicked(kid: string): boolean;
    setAll(kids: readonly string[], isTicked: boolean): void;
  };
  /** Lines of requests that had gone out when all was cancelled, and whose orders no list had yet. */
  readonly late: Set<string>;
  /** So many orders are still to be taken back when they come. */
  keepAwaited(count: number): void;
  /** The chosen account. */
  projectid(): unknown;
  /** Who takes back one order means all that went out with it. */
  isByBatch(): boolean;
  canCancel(instr: TradeRow): boolean;
  isBeingCancelled(instrKey: unknown): boolean;
  cancelAtOnce(instrs: readonly TradeRow[]): Promise<readonly RowOutcome[] | undefined>;
  /** What ends with these beside their orders. */
  tipsOf(instrs: readonly TradeRow[]): string;
  /** What goes on sending orders, by its names. */
  sending(): readonly string[];
  /** Those of the account that go on. */
  hedgesOf(projectid: unknown): { readonly ordering: readonly string[]; readonly sending: readonly string[] };
  /** Why what is known of these accounts may be old, or only a part. */
  recordsNote(accounts: readonly unknown[]): string;
  toast(message: { type: 'info' | 'warning'; content: string; duration?: number }): void;
  tellOutcomes(outcomes: readonly RowOutcome[]): void;
}

const { notReported, reporting, reporting2, waitForReported } = order_status_const;
const onTheirWay = new Set<string>([notReported, reporting, reporting2, waitForReported]);

/** What has to be read. In ms. */
const TO_READ = 8000;

/** The firm has the order, and its exchange doesn't yet. */
const isOnItsWay = (order: TradeRow): boolean => onTheirWay.has(textOf(order[F.FN_ORDERSTATUS]));

/** The cancel keys: they work on the orders as they are now, whichever list is on show. */
export class DeskCancels {
  /** All that were cancelled here. */
  private readonly own = new Set<string>();
  private readonly meant: MeantOrder;
  /** The order rests at its exchange, and the user can take it back. */
  private readonly isOpen: RowTest;
  private readonly last = { one: Number.NEGATIVE_INFINITY, all: Number.NEGATIVE_INFINITY };

  constructor(private readonly host: DeskCancelsHost) {
    const instruction = (kid: unknown) => host.cache.getInstr(textOf(kid));
    this.meant = new MeantOrder(host.clock);
    this.isOpen = isCancellable({ instruction, canCancel: host.canCancel });
  }

  private instrOf(order: TradeRow): TradeRow | undefined {
    return this.host.cache.getInstr(textOf(order[F.FN_INSTRKID]));
  }

  private tellKept(count: number): void {
    this.host.toast({ type: 'warning', content: `${count}笔委托与已锁定的委托属于同一指令，未撤单` });
  }

  private instrsOfLine(line: string): readonly TradeRow[] {
    return this.host.recent.instrsOf(line).map((kid) => this.host.cache.getInstr(kid) ?? {});
  }

  /** Nothing of a line is open, and all that it asked for was ordered: but for what orders the rest by itself. */
  private hasEnded(line: string): boolean {
    const { ends } = this.host;
    if (ends.endOf(line) === 'open') return false;
    const instrs = this.instrsOfLine(line);
    const sum = (rows: readonly TradeRow[], field: string) => add(0, ...rows.map((row) => numberOf(row[field]) || 0));
    return instrs.some(ordersByItself) || sum(ends.ofLine(line), F.FN_ORDERQTY) >= sum(instrs, F.FN_INSTRQTY);
  }

  /** The orders of the account that can be cancelled, as the list shows them. */
  private get rows(): readonly TradeRow[] {
    const { cache, ticks } = this.host;
    const projectid = textOf(this.host.projectid());
    const rows = [...cache.getOrder().values()].filter(
      (row) => textOf(row[F.FN_PROJECTID]) === projectid && this.isOpen(row),
    );
    return inOrder(rows, ticks.sortIndex.index);
  }

  /** Orders have changed. */
  look(): void {
    const { cache, ticks } = this.host;
    const next = ticks.focus ?? ticks.sortIndex.index.find((kid) => !ticks.isTicked(kid));
    this.meant.look(next, (kid) => {
      const order = cache.getOrder(kid);
      return this.own.has(kid) || (order !== undefined && this.isOpen(order));
    });
    this.takeLate();
  }

  /** Orders or their instructions have changed: either may come first. */
  takeLate(): void {
    const { late, trade, recent, ends, ticks, canCancel } = this.host;
    const openOf = (line: string) => ends.ofLine(line).filter(this.isOpen);
    // what has just come may not be at its exchange yet, and can't be taken back before that
    const come = [...late].filter((line) => openOf(line).length);
    const others = [...late].filter((line) => !come.includes(line));
    // rejected, or filled: who orders it once more wants that
    const ended = others.filter((line) => this.hasEnded(line));
    const over = others.filter((line) => !ended.includes(line) && !recent.mayCome(line));
    for (const line of [...come, ...ended, ...over]) late.delete(line);
    this.host.keepAwaited(late.size);
    // it may still wait, as for a dealer, and its user was told that it would be taken back
    if (over.flatMap((line) => this.instrsOfLine(line)).some(canCancel))
      this.warn('撤单时在途的委托一直未到达，不再自动撤单，请核对指令');
    const isLocked = (line: string) => openOf(line).some((order) => ticks.isTicked(textOf(order[F.FN_KID])));
    const kept = come.filter(isLocked);
    if (kept.length) {
      this.tellKept(kept.length);
      trade.reorder.refused(kept);
    }
    const meant = come.filter((line) => !kept.includes(line));
    const orders = meant.flatMap(openOf);
    const instrs = [
      ...orders.map((order) => this.instrOf(order)),
      ...ended.flatMap((line) => this.instrsOfLine(line)).filter(ordersByItself),
    ];
    if (!instrs.length) return;
    // an order may wait for them
    const kids = [...meant, ...orders.map((order) => textOf(order[F.FN_KID]))];
    void this.takeBack(instrs).then((isTaken) => isTaken || trade.reorder.refused(kids));
  }

  async cancel(mode: 'one' | 'all'): Promise<void> {
    const { host } = this;
    const now = host.clock.passed();
    if (now - this.last[mode] < BOUNCE) return;
    this.last[mode] = now;
    // it may have been taken from its user, and its orders stay
    if (!host.projectid()) return host.toast({ type: 'warning', content: '未选择账户，未撤单' });
    const { rows } = this;
    const { trade, ticks, cache } = host;
    if (mode === 'one' && this.meant.isJustGone) {
      trade.cancelling([]);
      host.toast({ type: 'warning', content: '要撤的委托刚刚成交或已结束，未撤其他委托' });
      return;
    }
    // with another order of its instruction, or from another list
    const isSent = (kid: string) => host.isBeingCancelled(cache.getOrder(kid)?.[F.FN_INSTRKID]);
    const open = {
      ...{ rows, selected: ticks.focus, isLocked: (kid: string) => ticks.isTicked(kid), isSent },
      batchOf: (row: TradeRow) => batchOf(row, (kid) => cache.getInstr(textOf(kid))),
    };
    const { orders, left, underWay } = chooseCancels(open, mode, host.isByBatch());
    // the firm takes back whole instructions
    const gone = [...new Set([...orders, ...underWay].map((row) => textOf(row[F.FN_INSTRKID])))]
      .flatMap((kid) => cache.ordersOf(kid))
      .map((order) => textOf(order[F.FN_KID]));
    // who cancels everything believes that nothing is left, and who sees no order means the one that he has just sent
    const isJustSent = (line: string) => host.recent.rowOf(line) !== undefined;
    if (mode === 'all') this.meetOthers();
    const awaited = mode === 'all' ? this.awaited : rows.length ? [] : this.awaited.filter(isJustSent).slice(-1);
    for (const line of awaited) host.late.add(line);
    host.keepAwaited(host.late.size);
    trade.cancelling(mode === 'one' ? [...gone, ...awaited] : undefined);
    if (awaited.length) this.warn('有委托尚未到达，到达后随即撤单');
    else if (mode === 'all' && trade.isLeaving) this.warn('刚下的委托仍在检查，尚未发出，不在本次撤单之内，请稍后核对');
    const sending = mode === 'all' ? host.sending() : [];
    if (sending.length) this.warn(`${sending.join('、')}仍在发送，其后发出的委托不在本次撤单之内，请稍后核对`);
    const hedges = mode === 'all' ? this.tellHedges() : [];
    const others = mode === 'all' ? this.instrsBut(awaited) : [];
    const between = others.filter((instr) => this.isBetween(instr));
    const isIdle = (instr: TradeRow) =>
      !cache.ordersOf(instr[F.FN_KID]).length && !hedges.includes(textOf(instr[F.FN_HEDGEUUID]));
    const idle = others.filter(isIdle).length;
    if (idle)
      this.warn(
        `${idle}条指令尚未委托（待审批、待执行或算法未开始），未随全撤撤销，之后仍可能委托。如需撤销请在今日指令中撤单`,
      );
    const doubt = mode === 'all' || !rows.length ? host.recordsNote([host.projectid()]) : '';
    if (doubt) this.warn(`${doubt}，可能仍有未撤的委托，请稍后核对`);
    if (!orders.length && !between.length) {
      if (awaited.length || doubt) return;
      const locked = rows.length ? '委托或同一指令的其他委托已锁定，未撤单' : '没有可撤的委托';
      host.toast({ type: 'info', content: underWay.length ? '撤单处理中，请等待结果' : locked });
      return;
    }
    if (left) this.tellKept(left);
    for (const kid of gone) this.own.add(kid);
    const instrs = orders.map((order) => this.instrOf(order));
    const wanted = [...new Set([...instrs, ...between])].filter((instr) => instr !== undefined);
    // they may have been begun on another page, and no list here has those between two orders
    const tips = mode === 'all' && host.tipsOf(wanted);
    if (tips) host.toast({ type: 'info', content: `全撤：${tips}`, duration: TO_READ });
    if (!(await this.takeBack(wanted))) trade.reorder.refused(gone);
  }

  /** Gives those that go on. */
  private tellHedges(): readonly string[] {
    const { ordering, sending } = this.host.hedgesOf(this.host.projectid());
    if (ordering.length)
      this.warn(
        `期现单${ordering.length}条未随全撤终止，仍会自动下单。如需停止，请在期现对冲的基差监控或对冲监控中终止`,
      );
    if (sending.length) this.warn(`期现单${sending.length}条的委托尚无应答，不在本次撤单之内，请稍后核对`);
    return ordering;
  }

  private warn(content: string): void {
    this.host.toast({ type: 'warning', content, duration: TO_READ });
  }

  /** What a chase, or somebody elsewhere, has sent for this user isn't at its exchange yet either. */
  private meetOthers(): void {
    const { cache, recent, canCancel } = this.host;
    const projectid = textOf(this.host.projectid());
    const others = [...cache.getOrder().values()].filter(
      (order) =>
        textOf(order[F.FN_PROJECTID]) === projectid &&
        isOnItsWay(order) &&
        isTradedHere(order) &&
        canCancel(this.instrOf(order) ?? {}),
    );
    recent.meet(others);
  }

  /** What the account has in force, but for what is taken back when its orders come. */
  private instrsBut(awaited: readonly string[]): readonly TradeRow[] {
    const { cache, recent, canCancel } = this.host;
    const projectid = textOf(this.host.projectid());
    const late = new Set(awaited.flatMap((line) => recent.instrsOf(line)));
    return [...cache.getInstr().values()].filter(
      (instr) =>
        textOf(instr[F.FN_PROJECTID]) === projectid &&
        isTradedHere(instr) &&
        canCancel(instr) &&
        !late.has(textOf(instr[F.FN_KID])),
    );
  }

  /**
   * A chase between two rounds, or an algorithm between two slices: the next order would come after all were taken back. One that
   * has yet to begin isn't among what is taken back.
   */
  private isBetween(instr: TradeRow): boolean {
    const orders = this.host.cache.ordersOf(instr[F.FN_KID]);
    return ordersByItself(instr) && orders.length > 0 && !orders.some(this.isOpen);
  }

  /** Lines of requests that have gone out, and whose orders aren't at their exchange yet: no list has these. The latest last. */
  private get awaited(): readonly string[] {
    const { recent, ends } = this.host;
    return recent.of(this.host.projectid(), isTradedHere).filter((line) => {
      const orders = ends.ofLine(line);
      // a chase orders anew what it has taken back
      return !orders.length || orders.some(isOnItsWay);
    });
  }

  /** Whether all of it was taken back, as far as anybody knows. */
  private async takeBack(wanted: readonly (TradeRow | undefined)[]): Promise<boolean> {
    const { host } = this;
    const instrs = [...new Set(wanted)].filter((instr) => instr !== undefined);
    // the other desk has waited for them, too
    if (instrs.length && instrs.every((instr) => host.isBeingCancelled(instr[F.FN_KID]))) return true;
    const outcomes = (await host.cancelAtOnce(instrs)) ?? [];
    host.tellOutcomes(outcomes);
    return outcomes.length > 0 && outcomes.every(({ state }) => state === 'done' || state === 'unknown');
  }

  /** Locks all orders, or unlocks them. */
  toggleLocks(): void {
    const { ticks } = this.host;
    const kids = this.rows.map((row) => textOf(row[F.FN_KID]));
    ticks.setAll(kids, !kids.every((kid) => ticks.isTicked(kid)));
  }
}
