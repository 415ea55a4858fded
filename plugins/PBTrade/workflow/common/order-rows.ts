import {
  type CameSince,
  type Clock,
  type Doubt,
  type LbmAnswer,
  numberOf,
  type RowOutcome,
  type TradeRow,
  textOf,
} from '@ob/trade';
import {
  exceptCome,
  keep,
  onThisDay,
  PLACED_SINCE,
  type SendOrderHost,
  sendRows,
} from '../../confirm-popups/common/send-order';
import type { InstrOrderRequest } from '../../rules/common/instr-requests';
import { correctedByExchange, type ExchangeHost } from './thrown-out';

// What a list's button does that orders something for each ticked row, or for those of an offer that its user has filled in.

export interface RowOrders {
  readonly rows: readonly TradeRow[];
  /** The rows are an offer: those go out for which the user typed a quantity. */
  readonly isOptional?: boolean;
  /** They bring holdings to where they should be. */
  readonly isToTarget?: boolean;
  /** What the user calls it. */
  readonly caption: string;
  /** A row's own request. Nothing where its quantity comes to none. */
  requestOf(row: TradeRow, wishes: { remark?: string; isTrial?: boolean }): InstrOrderRequest | undefined;
  send(request: InstrOrderRequest): Promise<readonly LbmAnswer[]>;
  /** So many milliseconds after each other. */
  readonly pace?: number;
  /** The user wants no question. */
  readonly isSilent?: boolean;
  /** The risk rules have no say in it. */
  readonly isUntried?: boolean;
}

/** What the question is told beside its rows. */
export interface RowAnswer {
  doubt(): string;
  readonly tryRow?: (row: TradeRow) => Promise<LbmAnswer | undefined>;
  confirmed(rows: readonly TradeRow[], remark: string): Promise<readonly RowOutcome[]>;
}

export interface RowOrderHost<Orders extends RowOrders> extends Pick<SendOrderHost, 'day'> {
  readonly clock: Clock;
  readonly exchange: Pick<ExchangeHost, 'clock' | 'onInstrs'>;
  /** What nobody has answered yet. An impatient Enter after the one that has sent it presses the list's button again. */
  readonly unanswered: Set<string>;
  isSigned(rows: readonly TradeRow[]): Promise<boolean>;
  /** The rows with what the compliance service says of them. Nothing when the user stops there. */
  checked?(rows: readonly TradeRow[]): Promise<readonly TradeRow[] | undefined>;
  /** Tells the compliance service that they are sent. */
  trace?(rows: readonly TradeRow[]): void;
  /** `isReckoned`: they come from debts, which don't show yet what has just gone out. */
  doubtAbout(rows: readonly TradeRow[], isReckoned?: boolean): Doubt<TradeRow>;
  placedSince?(): CameSince<TradeRow>;
  ask(orders: Orders, answer: RowAnswer): Promise<readonly RowOutcome[] | undefined>;
  hint(text: string): void;
  /** They have left. */
  follow(caption: string, count: number, sent: Promise<readonly RowOutcome[]>): void;
}

/** Asks, tries the rows against the risk rules and sends one request a row. Gives what became of those that were wanted. */
export async function orderRows<Orders extends RowOrders>(
  host: RowOrderHost<Orders>,
  orders: Orders,
): Promise<readonly RowOutcome[]> {
  const { clock, unanswered } = host;
  const { caption, isOptional, requestOf, send, pace, isSilent, isUntried } = orders;
  const today = onThisDay(host);
  const placed = orders.isToTarget ? host.placedSince?.() : undefined;
  const keyOf = ({ projectid, kid }: TradeRow) => [caption, projectid, kid].map(textOf).join();
  // an offer has rows that nobody meant
  if (!isOptional && orders.rows.some((row) => unanswered.has(keyOf(row)))) {
    host.hint(`上一次${caption}尚未收到应答，未再次${caption}，请先核对今日指令`);
    return [];
  }
  const confirmed = async (agreed: readonly TradeRow[], remark: string) => {
    const requests = new Map<TradeRow, InstrOrderRequest>();
    for (const row of agreed) {
      const request = requestOf(row, { remark });
      if (request) requests.set(row, request);
    }
    const sendAll = () => sendRows({ clock, send, pace }, [...requests.keys()], (row) => requests.get(row)!);
    const sent = correctedByExchange(host.exchange, sendAll);
    host.trace?.([...requests.keys()]);
    host.follow(caption, requests.size, sent);
    const keys = [...requests.keys()].map(keyOf);
    for (const key of keys) unanswered.add(key);
    void sent.finally(() => {
      for (const key of keys) unanswered.delete(key);
    });
    const held = agreed.filter((row) => !requests.has(row));
    return [...(await sent), ...keep(held, '数量不足一个交易单位')];
  };
  async function tryRow(row: TradeRow): Promise<LbmAnswer | undefined> {
    const request = requestOf(row, { isTrial: true });
    return request && (await send(request))[0];
  }
  if (!(await host.isSigned(orders.rows))) return [];
  const rows = host.checked ? await host.checked(orders.rows) : orders.rows;
  if (!rows) return [];
  const { text, cameSince } = host.doubtAbout(rows, isOptional);
  const outcomes =
    isSilent && !text
      ? await today(confirmed)(rows, '')
      : await host.ask(
          { ...orders, rows },
          {
            doubt: () => host.doubtAbout(rows, isOptional).text,
            confirmed: today(exceptCome(placed, exceptCome(cameSince, confirmed), PLACED_SINCE)),
            ...(!isUntried && { tryRow }),
          },
        );
  // who says no doesn't know what has come while he read; an offer is always asked about, and reckoned anew
  if (!outcomes && !isOptional) cameSince(rows);
  // of an offer the user leaves what he doesn't want
  return outcomes?.filter(({ row }) => !isOptional || numberOf(row['qty']) > 0) ?? [];
}
