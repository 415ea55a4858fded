/*
 * Runs daily orders that lend money through reverse repos, at most one a day for each strategy. A
 * strategy enters through start, which checks it and notes whether it may still go off today. The
 * timer calls goOff, which turns each due strategy into an order and either asks the user, who
 * answers through confirm, or sends it straight away. Both ways meet in send, which checks again,
 * works out quantity and price and places the order on the exchange. The day kept in lastDay
 * prevents a second order, and the status of the order prevents a second sending.
 */
import type { Clock } from '../../base/core/common/clock';
import { div, mul, round } from '../../base/core/common/decimal';
import type { Disposable } from '../../base/core/common/lifecycle';
import { buildStkid } from '../../base/core/common/trade/markets';
import { isRecord, type TradeRow } from '../../base/core/common/trade/row';
import { isBuyBackStkType } from '../../base/core/common/trade/security-kinds';
import {
  instrSource,
  PB_GSDT_InstrType,
  PriceMode,
  instr_sub_type_const as subType,
  TimerAmountType,
  TimerOrderState,
  TimerStrategyState,
} from '../../base/core/common/vocabulary/codes';
import { bsFlagConst } from '../../base/core/common/vocabulary/trade-types';
import type { Exchange } from './exchange/exchange';
import { REPO_FACE } from './exchange/instr-notes';
import type { InstrLine, Trader } from './exchange/rows';
import { momentAt } from './moment';
import type { Securities } from './securities';

// Money that lies idle is lent at a time of the day. The firm keeps the strategies and goes by its own clock, whether a
// terminal runs or not. Each day a strategy wants one order, which goes out once: at once, or when its user says so.

/** What is wanted, as terminals say it. */
export interface Wanted {
  projectid: number;
  market: string;
  stkcode: string;
  bsflag: string;
  pricetype: string;
  subpricetype: string;
  price: number;
  amttype: string;
  /**
   * A share of the available money, above 0 and up to 1, when amttype is ratio; otherwise the
   * amount itself.
   */
  amt: number;
  /** hhmmss */
  trigger_time: number;
  popup_confirm: string;
  param_value: string;
  algo_strategy_id: string;
  algo_param_value: string;
  transferoperid: number;
}

interface Strategy extends Wanted {
  strategy_sno: number;
  record_status: string;
  owner: Trader;
  /** Of the day on which it went off last, or must not any more. YYYYMMDD */
  lastDay: number;
}

/** What a strategy wanted today. Its user may say otherwise before it goes out. */
interface Order extends Omit<Wanted, 'trigger_time' | 'popup_confirm' | 'amttype'> {
  logsno: number;
  busidate: number;
  /**
   * The time with milliseconds behind it, as hhmmssSSS: 15:05:00.000 is 150500000.
   */
  logtime: number;
  strategy_sno: number;
  strategy_status: string;
  instrsno: number;
  remark: string;
  owner: Trader;
}

/**
 * Milliseconds between two looks at the clock, so an order goes out up to about half a second
 * after its time.
 */
const EVERY = 500;

interface Host {
  readonly clock: Clock;
  readonly securities: Securities;
  readonly exchange: Pick<Exchange, 'accounts' | 'place' | 'followed'>;
  /** Somebody has to confirm an order, or to know that it has failed. */
  tell(uid: number, order: TradeRow): void;
}

export class TimerStrategies implements Disposable {
  private readonly strategies = new Map<number, Strategy>();
  /**
   * Orders of earlier days stay in here; ordersOf and confirm leave them out by their busidate.
   */
  private readonly orders = new Map<number, Order>();
  private lastStrategy = 5000;
  private lastOrder = 0;
  private readonly timer: Disposable;

  constructor(private readonly host: Host) {
    this.timer = host.clock.every(EVERY, () => this.goOff());
  }

  dispose(): void {
    this.timer.dispose();
  }

  /** All of them, or none. Gives the reason. */
  start(wanted: readonly Wanted[], owner: Trader): string {
    // Faults are sought in all rows before anything is stored, which is what makes it all or none.
    // The set finds an account named twice in one call, which faultOf can't see because it looks
    // at stored strategies.
    const accounts = new Set<number>();
    for (const one of wanted) {
      const fault = this.faultOf(one, owner) || (accounts.has(one.projectid) ? '资产单元重复' : '');
      if (fault) return fault;
      accounts.add(one.projectid);
    }
    const { date, time } = this.moment();
    for (const one of wanted) {
      // The check above has refused accounts with a running strategy, so what is found here has
      // been stopped. It is replaced under its old number instead of leaving two for one account
      // and owner.
      const before = [...this.strategies.values()].find(
        ({ projectid, owner: { uid } }) => projectid === one.projectid && uid === owner.uid,
      );
      const strategy_sno = before?.strategy_sno ?? ++this.lastStrategy;
      // its time has passed today, or it has gone off already
      const lastDay = time >= one.trigger_time || before?.lastDay === date ? date : 0;
      const state = { strategy_sno, record_status: TimerStrategyState.running, owner, lastDay };
      this.strategies.set(strategy_sno, { ...one, ...state });
    }
    return '';
  }

  stop(numbers: readonly number[], owner: Trader): string {
    const own = numbers.map((number) => this.strategies.get(number));
    // An unknown number gives undefined, whose owner differs from any user, so it is refused here
    // together with strategies of others. Nothing is stopped unless all of them pass both checks.
    if (own.some((strategy) => strategy?.owner.uid !== owner.uid)) return '策略不存在';
    if (own.some((strategy) => strategy?.record_status !== TimerStrategyState.running)) return '策略已停用';
    for (const strategy of own) strategy!.record_status = TimerStrategyState.stopped;
    return '';
  }

  /**
   * Stopped strategies are listed too. The owner and lastDay are for use in here and are left out
   * of the rows.
   */
  strategiesOf({ uid }: Trader): TradeRow[] {
    return [...this.strategies.values()].flatMap(({ owner, lastDay: _, ...row }) =>
      owner.uid === uid ? [{ ...row, ...this.namesOf(row) }] : [],
    );
  }

  ordersOf({ uid }: Trader): TradeRow[] {
    const { date } = this.moment();
    const own = [...this.orders.values()].filter(({ owner, busidate }) => owner.uid === uid && busidate === date);
    return own.map((order) => this.rowOf(order));
  }

  /** Its user agrees, to what he made of it. What can't be ordered like that may be tried again; what was ordered can not. */
  confirm(number: number, change: Partial<Order>, { uid }: Trader): string {
    const order = this.orders.get(number);
    // An order that wasn't confirmed on its day lapses at midnight, and from then on it is
    // answered like one that doesn't exist.
    if (order?.owner.uid !== uid || order.busidate !== this.moment().date) return '逆回购委托不存在';
    if (order.strategy_status !== TimerOrderState.unconfirmed) return '该笔逆回购已下单，不能重复下单';
    // The change is laid over a copy. When send refuses it, the stored order is still as it was
    // and unconfirmed, so the user can try again with other values.
    return this.send({ ...order, ...change });
  }

  /** Those whose time has come, or all that haven't gone off today. */
  goOff(isEarly = false): void {
    const { date, time, fraction } = this.moment();
    for (const strategy of this.strategies.values()) {
      const { record_status, lastDay, trigger_time } = strategy;
      if (record_status !== TimerStrategyState.running || lastDay === date) continue;
      if (time < trigger_time && !isEarly) continue;
      // Noted before anything is sent, so an order that fails is not tried again on every tick of
      // the same day.
      strategy.lastDay = date;
      const { owner, strategy_sno, popup_confirm, amttype, ...wanted } = strategy;
      const order: Order = {
        ...{ ...wanted, strategy_sno, owner, logsno: ++this.lastOrder, busidate: date },
        ...{ logtime: time * 1000 + fraction, instrsno: 0, remark: '', amt: this.amountOf(strategy) },
        strategy_status: TimerOrderState.unconfirmed,
      };
      // Stored before the user is told, because his confirmation looks it up by its number.
      this.orders.set(order.logsno, order);
      // Anything but '0' asks the user, and the order then waits for confirm.
      if (popup_confirm !== '0') this.host.tell(owner.uid, this.rowOf(order));
      else {
        const remark = this.send(order);
        if (!remark) continue;
        // Differs from a confirmed order that fails: nobody is there to answer, so the failure is
        // final and the user is told of it.
        const failed = { ...order, remark, strategy_status: TimerOrderState.failed };
        this.orders.set(order.logsno, failed);
        this.host.tell(owner.uid, this.rowOf(failed));
      }
    }
  }

  /**
   * Gives the reason why it can't go out, or an empty text once it is placed. A refused order is
   * left untouched in the map; what becomes of it is up to confirm or goOff.
   */
  private send(order: Order): string {
    const security = this.host.securities.get(order.market, order.stkcode);
    // Checked again although start has done so, since the user may have changed price or amount,
    // and a share of an empty account comes to 0. A missing security is among these faults, so the
    // second half of the next condition merely satisfies the types.
    const fault = this.repoFault(order);
    if (fault || !security) return fault;
    // Rounded down to whole lots so that no more is lent than wanted. With a face of 100 and a
    // unit of 10, an amount of 100,050 makes floor(100.05) × 10 = 1000.
    const qty = Math.floor(div(order.amt, mul(REPO_FACE, security.unit))) * security.unit;
    // The market price is looked up now and sent as a limit, so the order doesn't move with the
    // market after it is placed.
    const isFollowing = order.pricetype === PriceMode.FOLLOW_PRICE;
    const { owner, projectid, market, stkcode, bsflag, transferoperid: next, algo_strategy_id: algorithm } = order;
    const line: InstrLine = {
      ...{ projectid, market, stkcode, bsflag, qty, amount: 0, next },
      pricemode: isFollowing ? PriceMode.LIMIT_PRICE : order.pricetype,
      // money that follows the market isn't lent for less than its owner wants
      price: isFollowing
        ? Math.max(this.host.exchange.followed(market, stkcode, bsflag, order.subpricetype), protectionIn(order))
        : order.price,
      more: {
        ...{ limitqty: -1, instrsubtype: algorithm ? subType.algo : subType.subtypeTimerStrategy },
        ...(algorithm && { strategy_id: algorithm, paramvaluestk: this.datedToday(order.algo_param_value) }),
      },
    };
    const common = { instrtype: PB_GSDT_InstrType.Single, instrsource: instrSource.timer_strategy };
    const [placed] = this.host.exchange.place([line], owner, common);
    if (placed!.errmsg) return placed!.errmsg;
    const { ordered } = TimerOrderState;
    // Keeps the values as sent, with the user's changes, and the new status, by which a second
    // confirmation is refused.
    this.orders.set(order.logsno, { ...order, strategy_status: ordered, instrsno: placed!.instrsno ?? 0, remark: '' });
    return '';
  }

  private faultOf(wanted: Wanted, { uid }: Trader): string {
    const { projectid, trigger_time: time, amttype, amt } = wanted;
    // One running strategy for an account is the limit, whoever owns it. The answer names the
    // owner if it is somebody else.
    const rival = [...this.strategies.values()].find(
      (one) => one.projectid === projectid && one.record_status === TimerStrategyState.running,
    );
    if (rival) return `该资产单元已有启用中的逆回购策略${rival.owner.uid === uid ? '' : `（${rival.owner.name}）`}`;
    // Hours, minutes and seconds are cut out of one number: 150500 has 1505 % 100 = 5 minutes,
    // while 146000 has 60 and is refused.
    const isTime = time >= 0 && time < 240_000 && Math.floor(time / 100) % 100 < 60 && time % 100 < 60;
    if (!isTime) return `触发时间(trigger_time)不正确：${time}`;
    if (amttype === TimerAmountType.ratio && !(amt > 0 && amt <= 1)) return `资金比例(amt)须大于0且不超过1：${amt}`;
    return this.repoFault(wanted);
  }

  /**
   * Serves strategies and orders alike. For a strategy by ratio the amount tested at the end is
   * the share; for its order it is money.
   */
  private repoFault({ market, stkcode, bsflag, pricetype, price, amt }: Order | Wanted): string {
    const security = this.host.securities.get(market, stkcode);
    if (!security || !isBuyBackStkType(security.stktype)) return `逆回购代码不正确：${stkcode}`;
    if (bsflag !== bsFlagConst.NHG) return `业务类别(bsflag)不是逆回购：${bsflag}`;
    const { LIMIT_PRICE, FOLLOW_PRICE, ANY_PRICE } = PriceMode;
    if (![LIMIT_PRICE, FOLLOW_PRICE, ANY_PRICE].some((mode) => mode === pricetype)) return '价格模式不正确';
    if (pricetype === LIMIT_PRICE && !(price > 0)) return '逆回购价格须大于0';
    return amt > 0 ? '' : '逆回购金额须大于0';
  }

  private amountOf({ projectid, amttype, amt }: Strategy): number {
    if (amttype !== TimerAmountType.ratio) return amt;
    // The share is taken of what is available when the strategy goes off, not when it was started.
    // An overdrawn account gives 0 and not a negative amount.
    return Math.max(0, round(mul(this.host.exchange.accounts.get(projectid)!.available, amt), 2));
  }

  private rowOf({ owner: _, ...order }: Order): TradeRow {
    const instrsubtype = order.algo_strategy_id ? subType.algo : subType.subtypeTimerStrategy;
    return { ...order, ...this.namesOf(order), instrsubtype };
  }

  private namesOf({ market, stkcode }: Pick<Wanted, 'market' | 'stkcode'>): TradeRow {
    return { stkid: buildStkid(market, stkcode), stkname: this.host.securities.get(market, stkcode)?.name ?? '' };
  }

  /** A strategy was made some day, and its algorithm works today. */
  private datedToday(params: string): string {
    // The date is replaced where it opens a quoted text and a time follows, so "20240105-09:30:00"
    // gets today's date and keeps its time. Other runs of eight digits stay as they are.
    return params.replaceAll(/"\d{8}-(?=\d\d:\d\d:\d\d")/g, `"${this.moment().date}-`);
  }

  private moment() {
    const now = this.host.clock.now();
    return { ...momentAt(now), fraction: now % 1000 };
  }
}

function protectionIn({ param_value }: Order): number {
  const told: unknown = param_value ? JSON.parse(param_value) : {};
  const own = isRecord(told) && told.buy_back_param_value;
  // A missing or unreadable number becomes 0, which leaves the followed price to decide. Without
  // that, NaN would pass through Math.max and become the price of the order.
  return (isRecord(own) && Number(own.price_protect)) || 0;
}
