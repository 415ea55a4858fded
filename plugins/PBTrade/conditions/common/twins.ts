import {
  type Clock,
  type Disposable,
  Emitter,
  type LbmAnswer,
  numberOf,
  outcomeOf,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { TradeRecords } from '../../data/common/trade-records';
import { conditionCommands } from './condition-requests';
import { isThere, orderKey } from './placed-before';

/** Those of a sheet are told together. */
const QUIET = 1000;

/**
 * Condition orders that two people have placed in the same moment: neither could see the other's before his own left, and both would
 * fire. Who was later by the firm's count is told, and nobody else: if both took theirs back, none would be left.
 */
export class TwinConditions {
  private readonly finding = new Emitter<readonly TradeRow[]>();
  /** Own ones that somebody else had placed just before. */
  readonly onFound = this.finding.event;
  /** When this window has begun to send them, by the name that their records carry. */
  private readonly own = new Map<string, number>();
  /** Since when each order has been in the list. */
  private readonly shown = new Map<unknown, number>();
  private begunAt = 0;
  private readonly told = new Set<unknown>();
  private underWay = 0;
  private lastAt = -Infinity;
  private looking: Disposable | undefined;

  constructor(private readonly host: { readonly clock: Clock; readonly cache: TradeRecords }) {
    host.cache.on<readonly TradeRow[]>(storeEvent.CalcConditionOrderChange, (rows) => {
      for (const { kid } of rows) if (!this.shown.has(kid)) this.shown.set(kid, host.clock.passed());
      // others go on changing all day
      if (this.own.size && !this.looking) this.plan();
    });
  }

  /** It leaves. Who sends a sheet has seen what was there before its first row, and not what comes meanwhile. */
  async note({ cmd }: TradeRow, answering: Promise<LbmAnswer>): Promise<void> {
    if (cmd !== conditionCommands.create) return;
    const { clock } = this.host;
    if (!this.underWay && clock.passed() - this.lastAt > QUIET) this.begunAt = clock.passed();
    const { begunAt } = this;
    this.underWay++;
    let answer = await answering;
    this.underWay--;
    this.lastAt = clock.passed();
    while (outcomeOf(answer) === 'unknown' && answer.later) answer = await answer.later;
    if (outcomeOf(answer) !== 'done' || !answer.reqmsgid) return;
    this.own.set(answer.reqmsgid, begunAt);
    this.plan();
  }

  /** Of these own ones those that still have a twin: its user may have taken it back meanwhile. */
  among(orders: readonly TradeRow[]): TradeRow[] {
    const kids = new Set(orders.map(({ kid }) => kid));
    return this.find().filter(({ kid }) => kids.has(kid));
  }

  private plan(): void {
    this.looking?.dispose();
    this.looking = this.host.clock.after(QUIET, () => this.look());
  }

  private look(): void {
    this.looking = undefined;
    // a record may come before the answer that says whose it is
    if (this.underWay) return this.plan();
    const found = this.find().filter(({ kid }) => !this.told.has(kid));
    for (const { kid } of found) this.told.add(kid);
    if (found.length) this.finding.fire(found);
  }

  /** Two that are alike in one sheet are meant: each of them has a twin of its own. */
  private find(): TradeRow[] {
    const alike = new Map<string, { own: TradeRow[]; others: TradeRow[] }>();
    const first = Math.min(...this.own.values());
    const orders = [...this.host.cache.getConditionOrder().values()].filter(
      (order) => this.shownAt(order) >= first && isThere(order),
    );
    for (const order of orders.sort((a, b) => numberIn(a) - numberIn(b))) {
      const key = orderKey(order);
      const group = alike.get(key) ?? { own: [], others: [] };
      alike.set(key, group);
      (this.begunFor(order) === undefined ? group.others : group.own).push(order);
    }
    return [...alike.values()].flatMap(({ own, others }) => {
      const unseen = others.filter((other) => own.every((order) => this.begunFor(order)! <= this.shownAt(other)));
      return own.filter((order, at) => unseen[at] && numberIn(order) > numberIn(unseen[at]));
    });
  }

  private begunFor({ strategy_name }: TradeRow): number | undefined {
    return this.own.get(textOf(strategy_name));
  }

  private shownAt({ kid }: TradeRow): number {
    return this.shown.get(kid) ?? Infinity;
  }
}

const numberIn = ({ strategy_sno }: TradeRow) => numberOf(strategy_sno) || 0;
