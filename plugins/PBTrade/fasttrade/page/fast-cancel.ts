import { add, BOUNCE, countSending, PBDicts as F, numberOf, systemClock, type TradeRow, textOf } from '@ob/trade';
import { GridSelected, tellOutcomes, toast } from '@ob/ui';
import { recordsNote } from '../../data/page/records-note';
import { tradeCacheStore } from '../../data/page/trade-data';
import { tradeRequestService } from '../../data/page/trade-requests';
import { foMonitor } from '../../files/page/file-orders';
import { hedgeService } from '../../hedges/page/hedge-service';
import { rowHost } from '../../lists/page/list-host';
import { ordersByItself } from '../../rules/common/instr-actions';
import { cancelAtOnce, cancelTips, isBeingCancelled } from '../../workflow/page/cancel-instructions';
import { chooseCancels, inOrder, MeantOrder } from '../common/choose-cancels';
import { batchOf, isTradedHere } from '../common/fast-lists';
import { keepAwaited } from './awaited-cancels';
import { endOf, type FastDesk, ordersOfLine } from './fast-host';
import { canCancel, isOnItsWay, isOpen } from './open-orders';

const instrOf = (order: TradeRow) => tradeCacheStore.getInstr(textOf(order[F.FN_INSTRKID]));

const tellKept = (count: number) =>
  toast({ type: 'warning', content: `${count}笔委托与已锁定的委托属于同一指令，未撤单` });

const instrsOfLine = (line: string) =>
  tradeRequestService.recent.instrsOf(line).map((kid) => tradeCacheStore.getInstr(kid) ?? {});

/** Nothing of a line is open, and all that it asked for was ordered: but for what orders the rest by itself. */
function hasEnded(line: string): boolean {
  if (endOf(line) === 'open') return false;
  const instrs = instrsOfLine(line);
  const sum = (rows: readonly TradeRow[], field: string) => add(0, ...rows.map((row) => numberOf(row[field]) || 0));
  return instrs.some(ordersByItself) || sum(ordersOfLine(line), F.FN_ORDERQTY) >= sum(instrs, F.FN_INSTRQTY);
}

/** The cancel keys: they work on the orders as they are now, whichever list is on show. */
export class FastCancel {
  /** Which of the open orders are locked, and which has the focus. */
  readonly ticks = new GridSelected();
  /** All that were cancelled here. */
  private readonly own = new Set<string>();
  private readonly meant = new MeantOrder(systemClock);
  private readonly last = { one: Number.NEGATIVE_INFINITY, all: Number.NEGATIVE_INFINITY };

  constructor(private readonly desk: FastDesk) {}

  /** The orders of the account that can be cancelled, as the list shows them. */
  private get rows(): readonly TradeRow[] {
    const projectid = textOf(this.desk.account?.['projectid']);
    const rows = [...tradeCacheStore.getOrder().values()].filter(
      (row) => textOf(row[F.FN_PROJECTID]) === projectid && isOpen(row),
    );
    return inOrder(rows, this.ticks.sortIndex.index);
  }

  /** Orders have changed. */
  look(): void {
    const { ticks } = this;
    const next = ticks.focus ?? ticks.sortIndex.index.find((kid) => !ticks.isTicked(kid));
    this.meant.look(next, (kid) => {
      const order = tradeCacheStore.getOrder(kid);
      return this.own.has(kid) || (order !== undefined && isOpen(order));
    });
    this.takeLate();
  }

  /** Orders or their instructions have changed: either may come first. */
  takeLate(): void {
    const { late, trade } = this.desk;
    const { recent } = tradeRequestService;
    const openOf = (line: string) => ordersOfLine(line).filter(isOpen);
    // what has just come may not be at its exchange yet, and can't be taken back before that
    const come = [...late].filter((line) => openOf(line).length);
    const others = [...late].filter((line) => !come.includes(line));
    // rejected, or filled: who orders it once more wants that
    const ended = others.filter(hasEnded);
    const over = others.filter((line) => !ended.includes(line) && !recent.mayCome(line));
    for (const line of [...come, ...ended, ...over]) late.delete(line);
    keepAwaited(this.desk.screen.id, late.size);
    // it may still wait, as for a dealer, and its user was told that it would be taken back
    if (over.flatMap(instrsOfLine).some(canCancel))
      toast({ type: 'warning', content: '撤单时在途的委托一直未到达，不再自动撤单，请核对指令', duration: 8000 });
    const isLocked = (line: string) => openOf(line).some((order) => this.ticks.isTicked(textOf(order[F.FN_KID])));
    const kept = come.filter(isLocked);
    if (kept.length) {
      tellKept(kept.length);
      trade.reorder.refused(kept);
    }
    const meant = come.filter((line) => !kept.includes(line));
    const orders = meant.flatMap(openOf);
    const instrs = [...orders.map(instrOf), ...ended.flatMap(instrsOfLine).filter(ordersByItself)];
    if (!instrs.length) return;
    // an order may wait for them
    const kids = [...meant, ...orders.map((order) => textOf(order[F.FN_KID]))];
    void this.takeBack(instrs).then((isTaken) => isTaken || trade.reorder.refused(kids));
  }

  async cancel(mode: 'one' | 'all'): Promise<void> {
    const now = systemClock.passed();
    if (now - this.last[mode] < BOUNCE) return;
    this.last[mode] = now;
    // it may have been taken from its user, and its orders stay
    if (!this.desk.account) return void toast({ type: 'warning', content: '未选择账户，未撤单' });
    const { ticks, rows } = this;
    const { trade, settings } = this.desk;
    if (mode === 'one' && this.meant.isJustGone) {
      trade.cancelling([]);
      toast({ type: 'warning', content: '要撤的委托刚刚成交或已结束，未撤其他委托' });
      return;
    }
    // with another order of its instruction, or from another list
    const isSent = (kid: string) => isBeingCancelled(tradeCacheStore.getOrder(kid)?.[F.FN_INSTRKID]);
    const open = {
      ...{ rows, selected: ticks.focus, isLocked: (kid: string) => ticks.isTicked(kid), isSent },
      batchOf: (row: TradeRow) => batchOf(row, rowHost.instruction),
    };
    const { orders, left, underWay } = chooseCancels(open, mode, settings.isOn('cancleByWthOrPch'));
    // the firm takes back whole instructions
    const gone = [...new Set([...orders, ...underWay].map((row) => textOf(row[F.FN_INSTRKID])))]
      .flatMap((kid) => tradeCacheStore.ordersOf(kid))
      .map((order) => textOf(order[F.FN_KID]));
    // who cancels everything believes that nothing is left, and who sees no order means the one that he has just sent
    const isJustSent = (line: string) => tradeRequestService.recent.rowOf(line) !== undefined;
    if (mode === 'all') this.meetOthers();
    const awaited = mode === 'all' ? this.awaited : rows.length ? [] : this.awaited.filter(isJustSent).slice(-1);
    for (const line of awaited) this.desk.late.add(line);
    keepAwaited(this.desk.screen.id, this.desk.late.size);
    trade.cancelling(mode === 'one' ? [...gone, ...awaited] : undefined);
    if (awaited.length) toast({ type: 'warning', content: '有委托尚未到达，到达后随即撤单', duration: 8000 });
    else if (mode === 'all' && trade.isLeaving)
      toast({ type: 'warning', content: '刚下的委托仍在检查，尚未发出，不在本次撤单之内，请稍后核对', duration: 8000 });
    const sending = [countSending() && '表格导入', foMonitor.unfinished.processing && '文件单'].filter(Boolean);
    if (mode === 'all' && sending.length)
      toast({
        type: 'warning',
        content: `${sending.join('、')}仍在发送，其后发出的委托不在本次撤单之内，请稍后核对`,
        duration: 8000,
      });
    if (mode === 'all') this.tellHedges();
    const between = mode === 'all' ? this.between(awaited) : [];
    const doubt = mode === 'all' || !rows.length ? recordsNote([this.desk.account['projectid']]) : '';
    if (doubt) toast({ type: 'warning', content: `${doubt}，可能仍有未撤的委托，请稍后核对`, duration: 8000 });
    if (!orders.length && !between.length) {
      if (awaited.length || doubt) return;
      const locked = rows.length ? '委托或同一指令的其他委托已锁定，未撤单' : '没有可撤的委托';
      toast({ type: 'info', content: underWay.length ? '撤单处理中，请等待结果' : locked });
      return;
    }
    if (left) tellKept(left);
    for (const kid of gone) this.own.add(kid);
    const wanted = [...new Set([...orders.map(instrOf), ...between])].filter((instr) => instr !== undefined);
    // they may have been begun on another page, and no list here has those between two orders
    const tips = mode === 'all' && cancelTips(wanted);
    if (tips) toast({ type: 'info', content: `全撤：${tips}`, duration: 8000 });
    if (!(await this.takeBack(wanted))) trade.reorder.refused(gone);
  }

  private tellHedges(): void {
    const { ordering, sending } = hedgeService.unfinishedOf(this.desk.account?.['projectid']);
    const tell = (content: string) => toast({ type: 'warning', content, duration: 8000 });
    if (ordering.length)
      tell(`期现单${ordering.length}条未随全撤终止，仍会自动下单。如需停止，请在期现对冲的基差监控或对冲监控中终止`);
    if (sending.length) tell(`期现单${sending.length}条的委托尚无应答，不在本次撤单之内，请稍后核对`);
  }

  /** What a chase, or somebody elsewhere, has sent for this user isn't at its exchange yet either. */
  private meetOthers(): void {
    const projectid = textOf(this.desk.account?.['projectid']);
    const others = [...tradeCacheStore.getOrder().values()].filter(
      (order) =>
        textOf(order[F.FN_PROJECTID]) === projectid &&
        isOnItsWay(order) &&
        isTradedHere(order) &&
        canCancel(instrOf(order) ?? {}),
    );
    tradeRequestService.recent.meet(others);
  }

  /** Chases between two rounds, and algorithms between two slices: the next order would come after all were taken back. */
  private between(awaited: readonly string[]): readonly TradeRow[] {
    const projectid = textOf(this.desk.account?.['projectid']);
    const late = new Set(awaited.flatMap((line) => tradeRequestService.recent.instrsOf(line)));
    return [...tradeCacheStore.getInstr().values()].filter((instr) => {
      const isOwn = textOf(instr[F.FN_PROJECTID]) === projectid && isTradedHere(instr) && canCancel(instr);
      if (!isOwn || !ordersByItself(instr) || late.has(textOf(instr[F.FN_KID]))) return false;
      const orders = tradeCacheStore.ordersOf(instr[F.FN_KID]);
      // one that has yet to begin isn't among what is taken back
      return orders.length > 0 && !orders.some(isOpen);
    });
  }

  /** Lines of requests that have gone out, and whose orders aren't at their exchange yet: no list has these. The latest last. */
  private get awaited(): readonly string[] {
    const lines = tradeRequestService.recent.of(this.desk.account?.['projectid'], isTradedHere);
    return lines.filter((line) => {
      const orders = ordersOfLine(line);
      // a chase orders anew what it has taken back
      return !orders.length || orders.some(isOnItsWay);
    });
  }

  /** Whether all of it was taken back, as far as anybody knows. */
  private async takeBack(wanted: readonly (TradeRow | undefined)[]): Promise<boolean> {
    const instrs = [...new Set(wanted)].filter((instr) => instr !== undefined);
    // the other desk has waited for them, too
    if (instrs.length && instrs.every((instr) => isBeingCancelled(instr[F.FN_KID]))) return true;
    const outcomes = (await cancelAtOnce(instrs)) ?? [];
    tellOutcomes('撤单', outcomes);
    return outcomes.length > 0 && outcomes.every(({ state }) => state === 'done' || state === 'unknown');
  }

  /** Locks all orders, or unlocks them. */
  toggleLocks(): void {
    const kids = this.rows.map((row) => textOf(row[F.FN_KID]));
    this.ticks.setAll(kids, !kids.every((kid) => this.ticks.isTicked(kid)));
  }
}
