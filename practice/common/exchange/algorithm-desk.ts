/*
 * Carries out instructions over time: each running one has a plan of slices in a shared map, and
 * orders go to the floor as slices fall due. begin enters an instruction there, and end takes it
 * out with a final status. There is no timer here, so workOff has to be called repeatedly and
 * reads the clock anew. Pausing and replanning publish their changes; begin, workOff and end leave
 * theirs in the books for a later publish.
 */
import type { Clock } from '../../../base/core/common/clock';
import { sub } from '../../../base/core/common/decimal';
import type { TradeRow } from '../../../base/core/common/trade/row';
import {
  instr_algo_status as algoStatus,
  confirm_status_const as confirmed,
  instr_sub_type_const,
  last_order_flag_const,
  PriceMode,
  PriceType,
  instr_QXAlgo_status_enum as workStatus,
} from '../../../base/core/common/vocabulary/codes';
import { algorithmRefusal, algorithmTimes, isAlgorithmic, slicesOf, type Work } from '../algorithms';
import type { Admission } from './admission';
import type { Books } from './books';
import { dealOf } from './deals';
import type { Floor } from './floor';
import type { InstrRow, Outcome, Trader } from './rows';

// Instructions that algorithms carry out, slice by slice.

export class AlgorithmDesk {
  /** By the keys of their instructions. */
  private readonly works = new Map<string, Work>();

  constructor(
    private readonly clock: Pick<Clock, 'now'>,
    private readonly books: Books,
    private readonly floor: Floor,
    private readonly admission: Admission,
  ) {}

  /** An algorithm rests, with nothing left in the market, or goes on with what has become due. */
  operate(instr: InstrRow | undefined, isResting: boolean): Outcome {
    const work = instr && this.works.get(instr.kid);
    if (!work) return { errmsg: '算法不在执行中' };
    work.isResting = isResting;
    if (isResting) this.floor.withdrawOf(instr);
    // The status has to be set before books.changed, which copies the row at that moment. Going on
    // sends no order here; orderDue does, once a slice is due that was not ordered yet.
    instr.fn_algo_status = isResting ? workStatus.hadstop : workStatus.executing;
    this.books.changed('instr', instr.projectid, instr);
    this.books.changedAccount(instr);
    this.books.publish();
    return { instrsno: instr.instrsno, errmsg: '' };
  }

  /** An algorithm is told something else: it plans anew what is not matched yet. */
  change(instr: InstrRow | undefined, params: TradeRow, price = 0): Outcome {
    const work = instr && this.works.get(instr.kid);
    if (!work) return { errmsg: '算法不在执行中' };
    const now = this.clock.now();
    const paramvaluestk = JSON.stringify({ StkAlgoParam: params });
    // The new parameters are tried on a copy, and the money is checked before anything is written,
    // so a refusal leaves the running plan and its orders as they were.
    const unfit = algorithmRefusal({ ...instr, paramvaluestk }, now);
    if (unfit) return { errmsg: unfit };
    const [deal, security, account] = [dealOf(instr.bsflag)!, this.books.security(instr), this.books.account(instr)];
    const left = sub(instr.instrqty, instr.matchqty);
    const cost = account.costOf(deal, security, left, price || instr.instrprice);
    // What is already frozen counts towards the new cost: of a cost of 10000, with 6000 frozen by
    // the instruction and 3000 on the floor, 1000 more must be available.
    const more = sub(cost, instr.instrfrozen_bal, this.floor.frozenFor(instr));
    if (deal.opens && more > account.available) return { errmsg: '可用资金不足' };
    this.floor.withdrawOf(instr);
    instr.paramvaluestk = paramvaluestk;
    Object.assign(instr, algorithmTimes(instr));
    if (price) instr.instrprice = price;
    this.floor.reserve(instr, left);
    const { last: _, ...plan } = work;
    // Rest is carried over, so a resting algorithm stays at rest after a change. The last slice is
    // dropped because it belongs to the old plan. A price of 0 keeps the one before.
    this.works.set(instr.kid, { ...plan, price: price || work.price, ...slicesOf(instr, left, security.unit, now) });
    this.books.changed('instr', instr.projectid, instr);
    this.books.changedAccount(instr);
    this.books.publish();
    return { instrsno: instr.instrsno, errmsg: '' };
  }

  /** Orders it, or leaves it to its algorithm. */
  begin(instr: InstrRow, qty: number, price: number, user: Trader): number {
    // the terminal that ordered it orders again what is left, until it says stop
    if (instr.instrsubtype === instr_sub_type_const.autoAddOrder) instr.algostatus = algoStatus.executing;
    const security = this.books.security(instr);
    if (!isAlgorithmic(instr)) {
      const parts = this.books.partsOf(security, qty, user.uid);
      return parts.map((part) => this.floor.send(instr, part, price, user)).at(-1)!;
    }
    const { unit } = security;
    // No order goes out yet, hence the 0 returned below; the first slice waits for workOff.
    this.works.set(instr.kid, { instr, user, price, ...slicesOf(instr, qty, unit, this.clock.now()) });
    instr.confirmstatus = confirmed.CommonApproveYes;
    instr.awaitlist = [];
    Object.assign(instr, algorithmTimes(instr), { fn_algo_status: workStatus.executing });
    this.books.changed('instr', instr.projectid, instr);
    this.books.changedAccount(instr);
    return 0;
  }

  workOff(): void {
    // orderDue may delete the current entry through end, which a Map allows while it is iterated.
    for (const work of this.works.values()) this.orderDue(work);
  }

  /** Orders the slices that are due, with what is left of those before. */
  private orderDue(work: Work): void {
    const { instr, slices, ends, user } = work;
    const now = this.clock.now();
    if (instr.matchqty === instr.instrqty) return this.end(instr, workStatus.deal);
    const due = slices.findLast(({ at }) => at <= now);
    // While it rests, a due slice is not marked as ordered and can be taken up afterwards. The
    // check of the end still applies, so an algorithm can run out at rest.
    if (due && due !== work.last && !work.isResting) {
      work.last = due;
      this.floor.withdrawOf(instr);
      // Sums are cumulative, so slices that were passed over are caught up: with a sum of 600, 200
      // ordered and 1000 instructed, min(400, 800) gives 400.
      const qty = Math.min(sub(due.sum, instr.orderqty), sub(instr.instrqty, instr.orderqty));
      const { pricemode } = instr;
      const other = { pricemode: PriceMode.FOLLOW_PRICE, pricetype: PriceType.MATCH_PRICE_ONE };
      const price =
        pricemode === PriceMode.ANY_PRICE
          ? this.admission.priceOf(this.books.security(instr), dealOf(instr.bsflag)!, other)
          : work.price;
      if (qty > 0) this.floor.send(instr, qty, price, user);
      if (instr.lastorderflag === last_order_flag_const.wasteOrder) this.end(instr, workStatus.refuse);
    } else if (now >= ends) {
      this.floor.withdrawOf(instr);
      this.end(instr, workStatus.overdue);
    }
  }

  end(instr: InstrRow, status: string): void {
    // Without a running work nothing happens, so a second call can't overwrite the final status.
    if (!this.works.delete(instr.kid)) return;
    instr.fn_algo_status = status;
    this.books.changed('instr', instr.projectid, instr);
    this.books.changedAccount(instr);
  }
}
