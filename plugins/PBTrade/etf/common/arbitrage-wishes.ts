import { type Clock, processLog, type RowOutcome, SAME_PRESS, type TradeRow, textOf } from '@ob/trade';
import { SamePress } from '../../rules/common/same-press';

// Orders that the pages of ETF arbitrage wish for. Each goes out once, or not at all.

/** By what the page shows them: its own instructions, with those of a basket under one line. */
export type WishKind = 'basket' | 'etf' | 'stock';

export interface WishesHost {
  readonly clock: Pick<Clock, 'passed' | 'now'>;
  /** Some of it went out. */
  sent(viewId: number, kind: WishKind): void;
  /** Why something didn't, for the page and whoever sits before it. */
  failed(viewId: number, reason: string): void;
  /** The page is to know, too: its user has been told already. */
  refused(viewId: number, reason: string): void;
}

/** The page lets a button be pressed so often: what comes sooner came twice. */
const SAME = { basket: 3000, etf: 3000, stock: SAME_PRESS } as const;
/** A wish that has waited longer isn't meant any more: its prices are not those of now. */
export const STALE = 10_000;

export class ArbitrageWishes {
  private readonly presses = new Map<string, SamePress>();
  private asked = false;
  /** Orders that nobody has answered yet. The page's button can be pressed again long before. */
  private readonly unanswered = new Set<TradeRow>();

  constructor(private readonly host: WishesHost) {}

  /**
   * `send` asks and sends, and says when it has left. Only one question is open at a time: the prices of an order that
   * waits behind another would be old by then.
   */
  async take(
    viewId: number,
    kind: WishKind,
    wish: object & { readonly pressedAt?: unknown },
    send: (left: () => void) => Promise<readonly RowOutcome[]>,
  ): Promise<void> {
    const { clock } = this.host;
    const { pressedAt, ...wanted } = wish;
    const press = this.pressOf(viewId, kind);
    if (press.isAgain(whatIsWanted(wanted))) return this.host.failed(viewId, '与刚才的操作相同，未重复下单');
    const age = typeof pressedAt === 'number' ? clock.now() - pressedAt : 0;
    if (age > STALE)
      return this.refuse(viewId, press, `交易窗口繁忙，${Math.round(age / 1000)}秒前的操作未执行，请重新下单`);
    if (this.asked) return this.refuse(viewId, press, '交易窗口中还有未确认的下单，请先处理后再操作');
    const order = { ...wanted, kind };
    if ([...this.unanswered].some((one) => isSameOrder(one, order)))
      return this.refuse(viewId, press, '上一笔相同的下单尚未收到应答，未重复下单，请先核对今日指令');
    let isMine = true;
    this.asked = true;
    this.unanswered.add(order);
    const left = () => {
      if (isMine) this.asked = isMine = false;
    };
    try {
      this.tell(viewId, kind, await send(left), press);
    } catch (error) {
      if (error instanceof Refusal) return this.refuse(viewId, press, error.message);
      processLog.error('[ETF套利] an order of the page came to nothing', wanted, error);
      this.refuse(viewId, press, '下单失败，请以今日指令为准');
    } finally {
      this.unanswered.delete(order);
      left();
    }
  }

  private tell(viewId: number, kind: WishKind, outcomes: readonly RowOutcome[], press: SamePress): void {
    const gone = outcomes.filter(({ state }) => state === 'done' || state === 'unknown');
    const refused = outcomes.filter(({ state }) => state === 'refused');
    if (gone.length) this.host.sent(viewId, kind);
    // nothing is under way: who presses again means it
    else press.forget();
    if (!refused.length) return;
    const reasons = [...new Set(refused.map(({ reason }) => textOf(reason)).filter(Boolean))];
    this.host.refused(
      viewId,
      `${refused.length}笔未下达${reasons.length ? `：${reasons.slice(0, 3).join('，')}` : ''}`,
    );
  }

  private refuse(viewId: number, press: SamePress, reason: string): void {
    press.forget();
    this.host.failed(viewId, reason);
  }

  private pressOf(viewId: number, kind: WishKind): SamePress {
    const key = `${viewId}:${kind}`;
    const press = this.presses.get(key) ?? new SamePress(this.host.clock, SAME[kind]);
    this.presses.set(key, press);
    return press;
  }
}

/** Nothing went out, for a reason that the user can read. */
export class Refusal extends Error {}

const orderFields = ['kind', 'projectid', 'market', 'stkcode', 'etfcode', 'bsflag', 'side', 'num', 'count'] as const;
const sharesOf = ({ rows }: TradeRow): readonly TradeRow[] => (Array.isArray(rows) ? rows : []);

/**
 * Whoever presses again because nothing happens means the same order, whatever has become of its prices, and of its
 * quantities by what was traded meanwhile. Of a basket he may order one part after the other.
 */
function isSameOrder(one: TradeRow, other: TradeRow): boolean {
  if (orderFields.some((field) => textOf(one[field]) !== textOf(other[field]))) return false;
  const [shares, others] = [sharesOf(one), sharesOf(other)];
  const isIn = ({ market, stkcode }: TradeRow) =>
    others.some((share) => share['market'] === market && share['stkcode'] === stkcode);
  return shares.length === 0 || others.length === 0 || shares.some(isIn);
}

/** What a press is about, without what moves by itself: two clicks of one hand may have a profit or a price between them. */
function whatIsWanted(wish: TradeRow): string {
  const { profit_sno: _, raiseLimitPrice: __, downLimitPrice: ___, noLongerRemind: ____, ...wanted } = wish;
  // what goes by holdings changes with every trade
  const shares = wish['isByHoldings'] ? [] : sharesOf(wish);
  return JSON.stringify([{ ...wanted, rows: 0 }, shares.map(({ market, stkcode, qty }) => [market, stkcode, qty])]);
}
