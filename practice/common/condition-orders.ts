/*
 * Keeps orders until prices meet their condition and then hands them to the host once. A timer
 * looks at every waiting order: it expires, waits for its time of day, or has the prices since its
 * last look compared with its condition. Creating an order already builds the lines it would
 * place, to refuse at once what could never go out; firing builds them again from the money and
 * basket of that moment. The status in the record decides what a user or the timer may still do,
 * and listeners hear of its changes through `onChange`. Records are changed in place, and
 * listeners and callers get the same object.
 */
import type { Clock } from '../../base/core/common/clock';
import { safeJSONParse } from '../../base/core/common/json';
import { type Disposable, Emitter } from '../../base/core/common/lifecycle';
import { isConditionMet, type OrderCondition, readCondition } from '../../base/core/common/trade/condition-text';
import { limitUpAmounts, limitUpConditions, limitUpQueues, QUEUE_UNIT } from '../../base/core/common/trade/limit-up';
import { parseStkid } from '../../base/core/common/trade/markets';
import { isRecord, numberOf, type TradeRow, textOf } from '../../base/core/common/trade/row';
import {
  CoProgressStatus,
  conditionOrderValidPeriod,
  instr_sub_type_const,
  instrSource,
  PB_GSDT_InstrType,
  PriceMode,
} from '../../base/core/common/vocabulary/codes';
import { LimitUpFormulaType } from '../../base/core/common/vocabulary/enums';
import { dealOf } from './exchange/deals';
import type { InstrLine, Outcome, Trader } from './exchange/rows';
import { momentAt } from './moment';
import type { Priced, Prices } from './prices';
import { indexOf } from './quotes/listing';
import { sizeOf } from './quotes/market-data';
import type { Securities } from './securities';

// Orders that the firm keeps until prices meet their condition. One goes out once, or never.

const status = CoProgressStatus;

/**
 * The named fields are those that the code here relies on; everything else the user sent stays in
 * the record as it came. Times are compared as numbers like 110000, and zero for both means no
 * limit.
 */
export interface ConditionRecord extends TradeRow {
  kid: string;
  strategy_sno: number;
  strategy_status: string;
  begin_time: number;
  end_time: number;
  busi_date: number;
  projectid: number;
  valid_period: string;
}

interface Kept {
  readonly record: ConditionRecord;
  readonly condition: OrderCondition;
  /**
   * What the condition looks at. It may be an index, and needn't be what is ordered.
   */
  readonly watched: Priced;
  readonly user: Trader;
  /**
   * Taken from `transferoperid`, or 0, and passed on with each line that is placed.
   */
  readonly next: number;
  /** Up to when prices were looked at. */
  seen: number;
}

/**
 * All that the orders need from the firm, kept narrow so that tests can stand in for it with a few
 * functions.
 */
export interface ConditionHost {
  readonly clock: Pick<Clock, 'now' | 'every'>;
  readonly prices: Pick<Prices, 'range' | 'quote'>;
  readonly securities: Pick<Securities, 'get'>;
  /** What an account can spend. */
  available(projectid: number): number;
  /** What a basket consists of. Nothing where the user has no such one. */
  membersOf(indexid: string, user: Trader): readonly TradeRow[] | undefined;
  /**
   * An outcome with `errmsg` counts as refused; the first with a number gives the order its
   * instruction.
   */
  place(lines: readonly InstrLine[], user: Trader, common: TradeRow): Outcome[];
}

/** Those that wait for a price now, or for their time. */
const waiting = new Set<string>([status.started, status.running]);
/** Those that may be started again, and those that a user has to agree to first. */
const resting = new Set<string>([status.created, status.stoped, status.unconfirm]);

/**
 * Between two looks nothing is lost, since each asks for the range of prices since the one before.
 */
const STEP_MS = 500;
const CONFIRM = '有效期为长期，请确认今日是否继续';
/** The firm has others to serve. */
const AT_ONCE = 100;

export class ConditionOrders implements Disposable {
  private readonly kept = new Map<number, Kept>();
  private readonly changing = new Emitter<ConditionRecord>();
  readonly onChange = this.changing.event;
  private readonly timer: Disposable;
  /**
   * The first order gets 700001. It moves on only when an order is accepted.
   */
  private last = 700_000;

  /**
   * Looking begins with construction and goes on until `dispose`.
   */
  constructor(private readonly host: ConditionHost) {
    this.timer = host.clock.every(STEP_MS, () => this.work());
  }

  dispose(): void {
    this.timer.dispose();
  }

  /** Two of the day before, which go on only once their user has agreed. */
  seed(projectid: number, user: Trader): void {
    const common = {
      ...{
        strategy_type: 20001,
        preinstr_flag: '1',
        instr_type: '1',
        price_mode: '3',
        price_type: 'M',
        price: 0,
        amt: 0,
      },
      ...{ projectid, valid_period: conditionOrderValidPeriod.permanent, begin_time: 0, end_time: 0, offset: 0 },
    };
    // Passed as an override, so that `create` doesn't let them wait for prices at once.
    const waits = { strategy_status: status.unconfirm };
    for (const [code, bsflag, condition, remark] of [
      ['600002', '0B', 'FALL(600002SS)>=8%', CONFIRM],
      ['600003', '0S', 'RISE(600003SS)>=8%', '分红送股：证券已除权除息，请核对触发价格'],
    ] as const) {
      const [stkid, stkname] = [`${code}SS`, this.host.securities.get('1', code)?.name];
      const info = { ...common, stkid, stkname, bsflag, param_value: condition, qty: 100 };
      // The answer is dropped: where a security doesn't exist, that order is simply not there.
      this.create(info, user, { ...waits, remark, create_time: 100_000 });
    }
  }

  /** Those that last wait for their user's word each day. All others end with theirs. */
  beginDay(): void {
    // A map may lose entries while it is walked. Listeners aren't told of those that go.
    for (const [number, { record }] of this.kept) {
      const lasts = record.valid_period === conditionOrderValidPeriod.permanent;
      // One that has fired goes even if it was to last. A lasting one that was stopped stays as it
      // is.
      if (!lasts || record.strategy_status === status.done) this.kept.delete(number);
      else if (waiting.has(record.strategy_status)) {
        // Before the change of status, since that is when listeners get the record.
        record.remark = CONFIRM;
        this.change(record, status.unconfirm);
      }
    }
  }

  of(projects: ReadonlySet<number>): ConditionRecord[] {
    return [...this.kept.values()].map(({ record }) => record).filter(({ projectid }) => projects.has(projectid));
  }

  get(strategy_sno: number): ConditionRecord | undefined {
    return this.kept.get(strategy_sno)?.record;
  }

  /** Answers its number, or why there is none. */
  create(info: TradeRow, user: Trader, over: Partial<ConditionRecord> = {}): { strategy_sno?: number; errmsg: string } {
    // Everything that can refuse the order comes before it is stored, so a refusal leaves nothing
    // behind.
    const { condition, fault } = readCondition(textOf(info['param_value']));
    if (!condition) return { errmsg: fault };
    const id = parseStkid(condition.stkid);
    // nobody trades an index, but its price may be waited for
    const watched = id && (this.host.securities.get(id.market, id.stkcode) ?? indexOf(id.market, id.stkcode));
    if (!watched) return { errmsg: `触发条件中的证券不存在：${condition.stkid}` };
    const now = this.moment();
    // An end of 0 is no end. At 12:01 an order until 120000 is over, but only one for today is
    // refused for it; a lasting one waits for tomorrow.
    const isOver = numberOf(info['end_time']) > 0 && now.time > numberOf(info['end_time']);
    const { once } = conditionOrderValidPeriod;
    if (isOver && info['valid_period'] === once) return { errmsg: '今日生效时间段已过' };
    const next = numberOf(info['transferoperid']) || 0;
    const strategy_sno = this.last + 1;
    // The order of the spreads matters: what the user sent can't set number, status or day, while
    // `over` can.
    const record = {
      ...info,
      ...{ kid: `${strategy_sno}`, strategy_sno, strategy_status: status.started, instr_sno: 0, remark: '' },
      ...{ create_time: now.time, update_time: 0, last_trigger_time: 0, busi_date: now.date },
      ...over,
    } as ConditionRecord;
    // Prices from before this moment don't count.
    const kept = { record, condition, watched, user, next, seen: this.host.clock.now() };
    const wish = limitUpWishOf(info);
    if (wish?.errmsg) return { errmsg: wish.errmsg };
    // Only a trial: these lines are checked and dropped.
    const lines = this.linesOf(kept);
    // One unfit member is enough to refuse a whole basket.
    const unfit = lines.length ? lines.map((line) => this.unfit(line)).find(Boolean) : EMPTY;
    if (unfit) return { errmsg: unfit };
    this.last = strategy_sno;
    this.kept.set(strategy_sno, kept);
    // A status given in `over` stands. Otherwise it tells from the start whether the order waits
    // for its time or already for a price.
    if (!over.strategy_status) record.strategy_status = this.isTime(record) ? status.running : status.started;
    this.changing.fire(record);
    return { strategy_sno, errmsg: '' };
  }

  /** Prices count from the moment on at which it is started. */
  start(strategy_sno: number): string {
    // Also how a user agrees to an order that waits for their word. One that has expired or fired
    // can't be started again.
    const kept = this.kept.get(strategy_sno);
    if (!kept) return NONE;
    const { record } = kept;
    if (!resting.has(record.strategy_status)) return refusalOf(record, '启动');
    kept.seen = this.host.clock.now();
    this.change(record, this.isTime(record) ? status.running : status.started);
    return '';
  }

  /**
   * Only one that still waits can be stopped, so a late stop is told what became of the order.
   */
  stop(strategy_sno: number): string {
    const record = this.get(strategy_sno);
    if (!record) return NONE;
    if (!waiting.has(record.strategy_status)) return refusalOf(record, '停止');
    this.change(record, status.stoped);
    return '';
  }

  delete(strategy_sno: number): string {
    const record = this.get(strategy_sno);
    if (!record) return NONE;
    if (record.strategy_status === status.done) return refusalOf(record, '删除');
    // Told before it is removed, so that listeners get the record once more, marked as deleted.
    this.change(record, status.deleted);
    this.kept.delete(strategy_sno);
    return '';
  }

  /** Looks at all prices since the last time: one that has jumped past a condition has met it. */
  private work(): void {
    // One moment for the whole round, so that each range ends where that order's next one begins.
    const now = this.host.clock.now();
    // Counts orders that fire, not those looked at, and refused ones count as well.
    let left = AT_ONCE;
    for (const kept of this.kept.values()) {
      const { record, condition, watched, seen } = kept;
      if (!waiting.has(record.strategy_status)) continue;
      // the others' prices are looked at from where it was left
      if (!left) return;
      // Moves on outside its time of day, too, so that prices from before its window don't fire it
      // when the window opens. The range below still uses the earlier `seen`, taken out before
      // this.
      kept.seen = now;
      // First of all, so that an order for a day can't fire on a price that comes with its end.
      if (this.isPast(record)) this.change(record, status.expired);
      else if (!this.isTime(record)) this.change(record, status.started);
      else {
        this.change(record, status.running);
        const { highest, lowest } = this.host.prices.quote(watched);
        // What the condition may measure the prices against: the close and the day's limits.
        const day = { close: watched.close, highest, lowest };
        if (!isConditionMet(condition, day, this.host.prices.range(watched, seen, now))) continue;
        // It stays running, but this range is used up: prices must meet the condition again at a
        // later look.
        if (!hasRoom(record, watched, highest)) continue;
        this.fire(kept);
        left--;
      }
    }
  }

  /**
   * Places the order and records what came of it. Listeners are told once, at the end, when number
   * and reason are known.
   */
  private fire(kept: Kept): void {
    const { record, user } = kept;
    const lines = this.linesOf(kept);
    const isBasket = record['instr_type'] === BASKET;
    // whatever becomes of it, it has had its turn
    record.strategy_status = status.done;
    const placed = this.host.place(lines, user, {
      instrtype: isBasket ? PB_GSDT_InstrType.Combine : PB_GSDT_InstrType.Single,
      instrsource: instrSource.condition_order,
      ...(isBasket && { bastketid: record['stkid'], bastketname: record['stkname'] }),
    });
    const refused = placed.filter(({ errmsg }) => errmsg);
    const instr_sno = placed.find(({ instrsno }) => instrsno)?.instrsno ?? 0;
    // a basket may have been deleted meanwhile
    const reason = lines.length ? (refused[0]?.errmsg ?? '') : EMPTY;
    // For a basket with two refused members it begins with 2只. If another member got a number, the
    // order still counts as done.
    const remark = isBasket && refused.length ? `${refused.length}只成分证券未下达：${reason}` : reason;
    Object.assign(record, { instr_sno, remark, last_trigger_time: this.moment().time });
    // Nothing was placed at all. This status is neither waiting nor resting, so the order isn't
    // tried again.
    if (!instr_sno) record.strategy_status = status.abnormal_stoped;
    this.tell(record);
  }

  /**
   * One line for a single security, one per member for a basket; none if the security's id can't
   * be read or the basket is gone or empty.
   */
  private linesOf({ record, user, next }: Pick<Kept, 'record' | 'user' | 'next'>): InstrLine[] {
    const [stkid, bsflag, pricemode] = [record['stkid'], record['bsflag'], record['price_mode']].map(textOf) as [
      string,
      string,
      string,
    ];
    const [price, qty, amt] = [record['price'], record['qty'], record['amt']].map(numberOf) as [number, number, number];
    const share = numberOf(record['avl_percent']) || 0;
    // A share of the money is worked out at each call: 50 per cent of 10,000 is 5000. It takes
    // precedence over a fixed amount.
    const amount = share ? (this.host.available(record.projectid) * share) / 100 : amt;
    const line = {
      ...{ projectid: record.projectid, bsflag, pricemode, price, next, schemeid: 0 },
      more: {
        pricetype: pricemode === PriceMode.LIMIT_PRICE ? '' : record['price_type'],
        instrsubtype: instr_sub_type_const.conditionOrder,
        ori_param_value_instr_stk: record['offset_desc'],
        ...{ offsettype: record['offsettype'], offset: numberOf(record['offset']) || 0 },
      },
    };
    if (record['instr_type'] !== BASKET) {
      const security = parseStkid(stkid);
      // A quantity wins over an amount, so a line never carries both.
      return security ? [{ ...line, ...security, qty, amount: qty ? 0 : amount }] : [];
    }
    // The order's quantity is a number of baskets: 2 of one with 100 of a member make 200. Amounts
    // and shares of the money don't apply.
    return (this.host.membersOf(stkid, user) ?? []).map((member) => ({
      ...{ ...line, market: textOf(member['market']), stkcode: textOf(member['stkcode']) },
      ...{ qty: numberOf(member['qty']) * qty, amount: 0 },
    }));
  }

  /** Why it couldn't be placed at any time, or ''. What the account has by then is looked at when it goes out. */
  private unfit({ market, stkcode, bsflag, qty, amount }: InstrLine): string {
    const [security, deal] = [this.host.securities.get(market, stkcode), dealOf(bsflag)];
    if (!security) return '证券代码不存在';
    if (!deal) return '业务类别不支持';
    const { minimum, unit } = security;
    // Only deals that open a position are held to whole lots. With a minimum and unit of 100,
    // buying 50 is refused; a deal that doesn't open may have an odd quantity.
    const isWhole = !deal.opens || (qty >= minimum && qty % unit === 0);
    // Without a quantity there has to be an amount above zero.
    if (qty ? !isWhole : !(amount > 0)) return `数量须不少于${minimum}，且为${unit}的整数倍`;
    return '';
  }

  private isTime({ begin_time, end_time }: ConditionRecord): boolean {
    const { time } = this.moment();
    // Both ends belong to the window.
    return (!begin_time && !end_time) || (time >= begin_time && time <= end_time);
  }

  /** One for today alone ends with its time. */
  private isPast({ end_time, busi_date, valid_period }: ConditionRecord): boolean {
    const { date, time } = this.moment();
    // A later day ends it even without an end time. Lasting orders never get past this way.
    return valid_period === conditionOrderValidPeriod.once && (date > busi_date || (end_time > 0 && time > end_time));
  }

  private change(record: ConditionRecord, strategy_status: string): void {
    // The timer asks for the same status at each look; without this, listeners would hear of every
    // waiting order twice a second.
    if (record.strategy_status === strategy_status) return;
    record.strategy_status = strategy_status;
    this.tell(record);
  }

  /**
   * For changes alone: `create` fires on its own, so a new record keeps 0 as its update time.
   */
  private tell(record: ConditionRecord): void {
    record['update_time'] = this.moment().time;
    this.changing.fire(record);
  }

  private moment(): { date: number; time: number } {
    return momentAt(this.host.clock.now());
  }
}

const BASKET = '2';
const NONE = '条件单不存在';
const EMPTY = '篮子不存在或没有成分证券';

/**
 * Names the instruction, or the reason there is none, for an order that has had its turn.
 */
function refusalOf({ strategy_status, instr_sno, remark }: ConditionRecord, what: string): string {
  if (strategy_status === status.done) return `条件单已触发，指令编号${instr_sno}，不能${what}`;
  // it had its turn, too, and nothing came of it
  if (strategy_status === status.abnormal_stoped) return `条件单已触发，指令未下达（${remark}），不能${what}`;
  return `条件单当前状态不能${what}`;
}

/** What a strategy for the upper limit says of itself. Nothing for other orders. */
function limitUpWishOf(info: TradeRow): { wish: TradeRow; errmsg: string } | undefined {
  // Looks the number up as a key of the enum, so an order without such a type passes as an
  // ordinary one.
  if (!(numberOf(info['strategy_type']) in LimitUpFormulaType)) return undefined;
  // An empty description is read as null and then as an empty record, which fails the checks below
  // and is refused.
  const told = safeJSONParse(textOf(info['strategy_desc']) || 'null');
  const wish = isRecord(told) ? told : {};
  const isKnown = (codes: object, code: unknown) => Object.values(codes).includes(code);
  // Only a condition on the queue needs a kind and a bound above zero.
  const hasQueue = wish['conditionType'] === limitUpConditions.limitUpQueue;
  const isRight =
    isKnown(limitUpConditions, wish['conditionType']) &&
    isKnown(limitUpAmounts, wish['amtType']) &&
    (!hasQueue ||
      (isKnown(limitUpQueues, wish['limitUpConditionType']) && numberOf(wish['limitUpConditionValue']) > 0));
  return { wish, errmsg: isRight ? '' : '策略参数不正确' };
}

/** Few enough wait at the limit already. */
function hasRoom(record: ConditionRecord, watched: Priced, highest: number): boolean {
  // Other orders have no wish and so always have room.
  const { wish = {} } = limitUpWishOf(record) ?? {};
  if (wish['conditionType'] !== limitUpConditions.limitUpQueue) return true;
  // What is waiting at the upper limit price now.
  const waiting = sizeOf(watched, highest);
  const most = numberOf(wish['limitUpConditionValue']);
  const isByAmount = wish['limitUpConditionType'] === limitUpQueues.amount;
  // By amount, 1000 waiting at 11 count as 11,000; otherwise the bound is scaled to the unit of
  // the size. Exactly the bound still fits.
  return isByAmount ? waiting * highest <= most : waiting <= most * QUEUE_UNIT;
}
