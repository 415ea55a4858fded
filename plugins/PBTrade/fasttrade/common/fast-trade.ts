import {
  add,
  asset_path_type,
  BOUNCE,
  type Clock,
  type Disposable,
  DisposableStore,
  mul,
  processLog,
  READING,
  type Security,
  toDisposable,
} from '@ob/trade';
import { action, makeObservable, observableRef, reaction, runInAction, when } from 'mobx';
import type { CreditDesk } from '../../order-entry/common/contract-orders';
import type { ChosenSecurity } from '../../order-entry/common/order-business';
import { CancelReorder, type OldOrders, type OrderEnd } from './cancel-reorder';
import { nextKinds, type Side } from './fast-business';
import { type FastHost, FastOrder } from './fast-order';

// The state behind a fast trading screen: one account, one security, a form for each side, and what Enter does.

export interface FastTradeHost extends Omit<FastHost, 'touched' | 'counterMoney' | 'credit'> {
  /** Each side asks what it has to give back: one buys shares for that, and the other sells to repay a loan. */
  creditOf?(side: Side): CreditDesk;
  /** The account's money at its counter; null when that doesn't say. */
  queryMoney(projectid: unknown): Promise<number | null>;
  /** Told of a security that was chosen, before anything can be ordered: false clears it. */
  mayTrade(stock: ChosenSecurity): Promise<boolean>;
  endOf(kid: string): OrderEnd;
  /** How much of an order was taken back. `isSame`: the form is for the same security and side. `price`: that of such a one, or 0. */
  cancelledOf(kid: string, order: FastOrder): { cancelled: number; price: number; isSame: boolean };
  /** What the instructions of these orders were for, and what is left of that. */
  restOf(kids: readonly string[]): { instructed: number; left: number };
  /**
   * Open orders like the form's that are to be taken back, by whatever key or list. `refused`: these won't be, and nobody has
   * read that yet.
   */
  leaving(order: FastOrder): { kids: readonly string[]; refused: readonly string[] };
  /**
   * One like the form's, and later than these orders, is with a dealer who has ordered nothing of it yet: no list of orders
   * has it.
   */
  isWithDealer(order: FastOrder, kids: readonly string[]): boolean;
}

/** So soon after a code the Enter is still meant for that: a whole code is taken before it. */
const FOR_CODE = 800;
/** Counters don't tell by themselves. */
const COUNTED_EVERY = 20_000;
/** After a cancel the account gets its money or holding back with a push of its own. So long an order waits for that, */
const MONEY_BACK = 5000;
/** and so often a counter is asked, which doesn't tell by itself. */
const ASKED_EVERY = 300;

export class FastTrade implements Disposable {
  active: Side = 'Buy';
  /** The account's money as its counter has it, where the trader wants that: nothing before it is told, null when it isn't. */
  money: number | null | undefined = undefined;
  /** Enter has sent an order: the next one begins with a key for its side, or with a change. */
  isSpent = false;
  readonly sides: Readonly<Record<Side, FastOrder>>;
  readonly reorder: CancelReorder;
  private readonly clock: Clock;
  private readonly owned = new DisposableStore();
  /** Money or a holding, after these orders were taken back: then the next one goes out. */
  private returning: (Disposable & { readonly old: OldOrders; readonly side: Side }) | undefined;
  private moneyAsked = 0;
  private sendings = 0;
  private readonly leaving = new Set<number>();
  /** A key for a side or a cancel has come since the last order: Enter is for another one. */
  private isForNext = false;
  private chosenAt = Number.NEGATIVE_INFINITY;
  /** Why none went out for which Enter had come, and when that was told. */
  private unsent = { reason: '', at: Number.NEGATIVE_INFINITY };
  /**
   * Where what is in the form is for what was to be taken back, until that is gone, or another order begins: whatever its price, but
   * not for another account or security.
   */
  private insteadAt = '';
  /** What was taken back since the last order went out. */
  private readonly takenBack = new Set<string>();
  /** Sides whose last order may have gone out, or not. */
  private readonly uncertain = new Set<Side>();

  constructor(private readonly host: FastTradeHost) {
    this.clock = host.clock;
    const touched = () => {
      this.spend(false);
      // what is being typed may be half a number
      if (this.hold()) this.now.form.invalidate('委托已修改，请再按回车下单');
    };
    const partsOf = (at: Side) => ({
      touched,
      ...(host.creditOf && { credit: host.creditOf(at) }),
      counterMoney: () => (this.asksCounter ? (this.money ?? 0) : undefined),
      send: (...[request, about]: Parameters<FastHost['send']>) =>
        this.sending(at, (leave) => {
          const left = () => {
            leave();
            about.left?.();
          };
          return host.send(request, { ...about, left });
        }),
      orderAllIn: async (...[order, cancelsFirst]: Parameters<FastHost['orderAllIn']>) => {
        const [outcome] = await this.sending(at, async (leave) => [await host.orderAllIn(order, cancelsFirst, leave)]);
        return outcome!;
      },
    });
    const side = (at: Side) => this.owned.add(new FastOrder(at, { ...host, ...partsOf(at) }));
    this.sides = { Buy: side('Buy'), Sale: side('Sale') };
    makeObservable<this, 'begin' | 'spend'>(this, {
      ...{ active: observableRef, money: observableRef, isSpent: observableRef, turnTo: action, choose: action },
      ...{ begin: action, order: action, takeKind: action, spend: action },
    });
    this.reorder = new CancelReorder({
      clock: this.clock,
      patience: () => host.fast.number('cancle_order_time'),
      endOf: host.endOf,
      order: (old) => this.orderAgain(old),
      ended: (old) => {
        if (this.isOtherThan(old)) return;
        this.takeRest(old);
        this.spend(false);
        this.insteadAt = '';
        // while they were open there was nothing to order
        this.now.fillNum();
      },
      tell: (text) => {
        this.now.form.invalidate(text);
        if (!this.reorder.isWanted) this.unsent = { reason: text, at: this.clock.passed() };
      },
    });
    for (const [at, other] of [
      ['Buy', 'Sale'],
      ['Sale', 'Buy'],
    ] as const) {
      const follow = reaction(
        () => this.sides[at].form.values.stock,
        (stock) => this.share(stock || undefined, other),
      );
      this.owned.add(toDisposable(follow));
    }
  }

  /** The side that is being edited. */
  get now(): FastOrder {
    return this.sides[this.active];
  }

  get stock(): ChosenSecurity | undefined {
    return this.now.stock;
  }

  get account() {
    return this.now.account;
  }

  private get place(): string {
    return [this.account?.projectid, this.now.stockKey].join();
  }

  /** What can be spent is what the counter says, not what the firm reckons. */
  get asksCounter(): boolean {
    return this.host.fast.values['enableBalance'] === '0' && !this.account?.isCreditAsset();
  }

  async askMoney(): Promise<void> {
    const asked = ++this.moneyAsked;
    const { account } = this;
    if (!account || !this.asksCounter) return runInAction(() => (this.money = undefined));
    const money = await this.host.queryMoney(account.projectid);
    // a question that was overtaken has no answer
    if (asked === this.moneyAsked) runInAction(() => (this.money = money));
  }

  turnTo(side: Side): void {
    if (side === this.active) return;
    this.leave();
    this.active = side;
    // Enter was for the other side
    if (this.reorder.hold()) this.now.form.invalidate('已转到另一方向，撤单后未再次下单');
  }

  /** What was refused on the other side is over. That an order's fate is unknown isn't. */
  private leave(side = this.active): void {
    if (!this.uncertain.has(side)) this.sides[side].form.hush();
  }

  /** Both forms are about the same security. */
  private share(stock: ChosenSecurity | undefined, other: Side): void {
    const { form } = this.sides[other];
    if ((form.values.stock || undefined) !== stock) form.set({ stock: stock ?? '' });
  }

  /** A security for both sides, unless its holder has to know something first. */
  async choose(stock: (Security & ChosenSecurity) | ChosenSecurity): Promise<boolean> {
    this.dropReorder();
    this.chosenAt = this.clock.passed();
    const { form } = this.now;
    if (form.values.stock !== stock) form.set({ stock });
    if (await this.host.mayTrade(stock)) return this.stock === stock;
    if (this.stock === stock) runInAction(() => this.now.form.set({ stock: '' }));
    return false;
  }

  /**
   * A cancel key: what waits for an earlier cancel doesn't go out, and Enter is for these orders. Where there was nothing to
   * take back it is for none that has gone out. Who cancels all names no orders: Enter is for none then.
   */
  cancelling(kids?: readonly string[]): void {
    const { reorder } = this;
    this.isForNext = true;
    if (this.hold()) {
      this.spend(true);
      this.now.form.invalidate('又按了撤单键，未再次下单');
    }
    if (!kids) return reorder.begin();
    for (const kid of kids) this.takenBack.add(kid);
    const by = (end: OrderEnd) => kids.filter((kid) => this.host.endOf(kid) === end);
    // what its instruction had or lost before, as to a chase, says nothing about what becomes of the rest
    const open = by('open');
    const meant = open.length ? open : by('filled');
    // a key that comes twice is for what the first one took back
    if (!meant.length && reorder.hasOld) return;
    if (!meant.length && this.insteadAt === this.place) this.spend(true);
    if (!meant.length && !this.isSpent) return;
    // also where the price was changed between the two
    reorder.begin({ kids: meant, isAgain: this.isSpent || reorder.isAgain });
    this.insteadAt = this.place;
  }

  /** An order that waits for a cancel goes out when Enter comes again. True: there was one. */
  private hold(): boolean {
    const { returning, reorder } = this;
    if (!returning) return reorder.hold();
    this.stopReturning();
    reorder.begin(returning.old);
    return true;
  }

  /** The key of a side: its order is ready, and Enter sends it. */
  prepare(side: Side): void {
    this.reorder.reset();
    this.begin(side);
    this.isForNext = true;
    if (side === 'Buy') void this.askMoney();
  }

  private begin(side: Side, isAgain = false): void {
    this.stopReturning();
    this.chosenAt = Number.NEGATIVE_INFINITY;
    this.turnTo(side);
    this.isSpent = false;
    this.insteadAt = '';
    // a price that was set since the cancel is meant for this order
    this.now.renew(isAgain, isAgain && this.now.isRepriced);
    this.uncertain.delete(side);
    const at = side === 'Buy' ? 'Sale' : 'Buy';
    // an answer may have come since the trader has turned to this side
    this.leave(at);
    const other = this.sides[at];
    if (!Number(other.form.values.price)) other.refillPrice();
  }

  /** Sends the order of the active side; once, however often the key comes. A click on its button is for another one. */
  enter(isClicked = false): void {
    const { form } = this.now;
    // the form says so where another order was meant, also where that is like the one on its way
    if (form.isSubmitting) return this.isForNext ? form.miss() : void form.submit();
    if (this.returning) {
      if (this.returning.side !== this.active) form.invalidate('另一方向撤单后的委托尚未发出，请稍后再下单');
      return;
    }
    if (!this.account) return form.invalidate('请先选择交易账户');
    if (this.clock.passed() - this.chosenAt < FOR_CODE) {
      this.chosenAt = this.clock.passed() - FOR_CODE + BOUNCE;
      form.invalidate('证券已选定，再按回车下单');
      return;
    }
    if (this.reorder.enter(this.reorder.isWaiting ? this.host.leaving(this.now).kids : [])) {
      processLog.info('[fastTrade]', 'Enter waits for the cancel');
      return;
    }
    // it was still for the order that waited
    if (this.clock.passed() - this.unsent.at < READING) return form.invalidate(this.unsent.reason);
    if (this.isSpent && !isClicked) {
      processLog.info('[fastTrade]', '重复entry');
      // that its fate is unknown matters more
      if (!form.errorMsg) form.invalidate('已下单。再次下单请先按买入或卖出键');
      return;
    }
    if (this.reorder.isUsed) {
      const { kids, refused } = this.host.leaving(this.now);
      if (refused.length) return form.invalidate('撤单未成功，未再次下单');
      if (this.reorder.waitFor(kids)) return;
    }
    this.submit(this.now);
  }

  /** Orders or matches have changed, which may be what an order waits for. */
  look(): void {
    const { reorder } = this;
    if (!reorder.isWaiting) return;
    reorder.refused(this.host.leaving(this.now).refused);
    reorder.look();
  }

  /** Moves both sides on to the next pair of what a credit account can do. */
  nextKinds(): void {
    const { Buy, Sale } = this.sides;
    const { account } = this;
    if (!account?.isCreditAsset()) return;
    const placeOf = (order: FastOrder) =>
      order.offeredSides.findIndex(({ value }) => value === order.form.values.opType);
    const isATP = account.pathtype === asset_path_type.ATP;
    const next = nextKinds({ buy: placeOf(Buy), sale: placeOf(Sale) }, this.active, isATP, Buy.offeredSides.length);
    this.takeKind('Buy', Buy.offeredSides[next.buy]!.value);
    this.takeKind('Sale', Sale.offeredSides[next.sale]!.value);
  }

  /** The next form begins with it, too. */
  takeKind(side: Side, kind: string): void {
    this.sides[side].takeKind(kind);
    this.host.fast.apply({ [`bsflag${side}`]: kind });
    this.isSpent = false;
  }

  /** Cancel first and order all, on both sides: off if either was on. */
  toggleAllIn(): void {
    if (!this.host.fast.isOn('backstageAllInOrder')) return;
    const sides = Object.values(this.sides);
    const isOn = sides.some(({ cancelsFirst }) => cancelsFirst);
    for (const order of sides) order.setAllIn(isOn ? order.isAllIn : true, !isOn);
  }

  /** Other settings hold now, or another account: the forms begin anew. */
  renew(): void {
    this.dropReorder();
    for (const order of Object.values(this.sides)) order.renew();
    void this.askMoney();
  }

  /** By its button: that is no key that could have bounced. */
  order(side: Side): void {
    // when nothing goes out now, what stands here is still the order that had gone out before
    if (side !== this.active) this.isSpent = false;
    this.turnTo(side);
    this.reorder.beginAnew();
    this.enter(true);
  }

  /** The old orders are gone: the same side once more, as soon as what they had tied up is free. */
  private orderAgain(old: OldOrders): void {
    processLog.info('[fastTrade]', '触发撤单的预下单逻辑，下单');
    const { active, clock } = this;
    const order = this.sides[active];
    if (this.isOtherThan(old)) {
      order.form.invalidate('撤回的是其他委托，未再次下单');
      return;
    }
    const freed = this.takeRest(old);
    const wanted = Math.min(Number(order.form.values.num) || freed, freed) || 1;
    const price = Math.min(...old.kids.map((kid) => this.host.cancelledOf(kid, order).price));
    this.begin(active, true);
    const waiting = new DisposableStore();
    this.returning = { old, side: active, dispose: () => waiting.dispose() };
    const isFree = () => {
      // the money of a purchase buys less at a higher price, which may come only now
      const isDearer = active === 'Buy' && price > 0 && Number(order.form.values.price) > price;
      return order.most >= (isDearer ? order.boughtFor(mul(wanted, price)) || 1 : wanted);
    };
    const place = () => {
      this.stopReturning();
      order.fillNum();
      order.takenBack();
      this.submit(order);
    };
    const giveUp = () => {
      this.stopReturning();
      order.form.invalidate('撤单后资金或持仓尚未恢复，未再次下单');
    };
    waiting.add(clock.after(MONEY_BACK, giveUp));
    if (order.account?.isCreditAsset()) waiting.add(clock.every(ASKED_EVERY, () => void order.count()));
    waiting.add(toDisposable(when(isFree, () => waiting.add(clock.after(0, place)))));
  }

  /** What was matched of these orders isn't ordered again. Gives how much was taken back. */
  private takeRest({ kids, isAgain }: OldOrders): number {
    const { host, now } = this;
    const before = kids.map((kid) => host.cancelledOf(kid, now));
    const freed = add(0, ...before.map(({ cancelled }) => cancelled));
    const { instructed, left } = host.restOf(kids);
    if (before.every(({ isSame }) => isSame)) {
      // orders for other securities may have been taken back, too
      const own = [...this.takenBack].filter((kid) => host.cancelledOf(kid, now).isSame);
      const both = isAgain && now.isInTwo ? host.restOf(own) : undefined;
      if (both) now.takePart(both.instructed, both.left);
      else now.takeRest(instructed, left);
    }
    // a chase takes back the same several times
    return left > 0 ? Math.min(freed, left) : freed;
  }

  /** The order that stood here had gone out, and another one was taken back: this one still holds, or waits for a dealer. */
  private isOtherThan({ kids, isAgain }: OldOrders): boolean {
    const { host, now } = this;
    // of a batch one may have been filled, and the others taken back
    const isGone = (kid: string) => host.endOf(kid) === 'cancelled' && host.cancelledOf(kid, now).isSame;
    return isAgain && (!kids.some(isGone) || host.isWithDealer(now, kids));
  }

  /** An order is being looked at before it goes out: no cancel finds it yet. */
  get isLeaving(): boolean {
    return this.leaving.size > 0;
  }

  private submit(order: FastOrder): void {
    // it may be like the last one, whose answer may have come since that key, and no key has bounced
    if (this.isForNext) order.forget();
    this.isForNext = false;
    this.insteadAt = '';
    this.takenBack.clear();
    void order.form.submit();
  }

  private spend(isSpent: boolean): void {
    this.isSpent = isSpent;
  }

  /** From now on Enter has done what it can, unless the trader holds the order back. */
  private async sending(
    side: Side,
    send: (leave: () => void) => ReturnType<FastHost['send']>,
  ): ReturnType<FastHost['send']> {
    const { uncertain } = this;
    const mine = ++this.sendings;
    // the trader may have begun one on the other side while this one was looked at
    if (side === this.active) this.spend(true);
    this.leaving.add(mine);
    const leave = () => void this.leaving.delete(mine);
    const outcomes = await send(leave).finally(leave);
    if (outcomes.some(({ state }) => state === 'unknown')) uncertain.add(side);
    else uncertain.delete(side);
    // what has gone out since is spent
    if (outcomes.every(({ state }) => state === 'kept') && mine === this.sendings) this.spend(false);
    return outcomes;
  }

  /** For as long as the screen is seen. */
  watch(): Disposable {
    const watching = new DisposableStore();
    for (const order of Object.values(this.sides)) watching.add(order.watch());
    const ask = () => void this.askMoney();
    watching.add(toDisposable(reaction(() => [this.account, this.asksCounter], ask, { fireImmediately: true })));
    const changeAccount = () => {
      this.dropReorder();
      // what was said was said of the other account, or that there was none
      this.leave('Buy');
      this.leave('Sale');
      this.spend(false);
      runInAction(() => (this.money = undefined));
    };
    watching.add(toDisposable(reaction(() => this.account?.projectid, changeAccount)));
    watching.add(
      this.clock.every(COUNTED_EVERY, () => {
        ask();
        for (const order of Object.values(this.sides)) void order.count();
      }),
    );
    watching.add(
      toDisposable(() => {
        // what waits for a cancel must not go out from a screen that nobody sees
        this.reorder.giveUp('已离开此页面，撤单后未再次下单');
        this.stopReturning();
      }),
    );
    return watching;
  }

  dispose(): void {
    this.dropReorder();
    this.owned.dispose();
  }

  /** The trader goes on to something else: nothing goes out for a cancel any more. */
  private dropReorder(): void {
    // it says that an order will go out
    if (this.reorder.isWanted) this.now.form.hush();
    this.reorder.reset();
    this.stopReturning();
  }

  private stopReturning(): void {
    this.returning?.dispose();
    this.returning = undefined;
  }
}
