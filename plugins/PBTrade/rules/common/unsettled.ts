import { Emitter, PBDicts as F, numberOf, type RowOutcome, type TradeRow, textOf } from '@ob/trade';

interface Sent {
  readonly record: readonly string[];
  isAnswered: boolean;
  /** An answer may be lost: from now on the record is enough. */
  isOverdue: boolean;
}

/** What nobody has answered yet, by key: how its record was when it was sent. */
export type Unanswered = readonly (readonly [kid: string, record: readonly string[]])[];

/** What one request was about. */
export type Sending = ReadonlyMap<string, Sent>;

/** What of a record changes with everything that is done with an instruction. */
const changing = [
  ...[F.FN_ORDER_COUNTS, F.FN_ORDERQTY, F.FN_CONFIRMSTATUS, F.FN_INSTRSTKSTATUS, F.FN_EX_INSTRSTATUS],
  ...[F.FN_TRANSFER_LOCATION, F.FN_DISTRIBUTESTATUS, F.FN_ALGOSTATUS],
];

/**
 * Instructions that were sent and whose records don't show it yet. Until they do, a second press, another screen or an
 * automatic service must not send them again.
 */
export class Unsettled {
  private readonly sent = new Map<string, Sent>();
  private readonly sendings = new Emitter<void>();
  readonly onSending = this.sendings.event;

  constructor(
    private readonly record: (kid: string) => TradeRow | undefined,
    private readonly fields: readonly string[] = changing,
  ) {}

  /** `isForced`: a user has looked, and only what is still on its way is held. */
  holds(instr: TradeRow, isForced = false): boolean {
    const kid = textOf(instr[F.FN_KID]);
    const sent = this.sent.get(kid);
    if (!sent) return false;
    const isHeard = sent.isAnswered || sent.isOverdue;
    if (this.hasGoneOn(kid, sent) || (isHeard && (isForced || this.isSeen(kid, sent)))) {
      this.sent.delete(kid);
      return false;
    }
    return true;
  }

  sending(rows: readonly TradeRow[]): Sending {
    const sending = new Map<string, Sent>();
    for (const row of rows) {
      const kid = textOf(row[F.FN_KID]);
      sending.set(kid, { record: this.state(kid), isAnswered: false, isOverdue: false });
    }
    for (const [kid, sent] of sending) this.sent.set(kid, sent);
    this.sendings.fire();
    return sending;
  }

  overdue(sending: Sending): void {
    for (const sent of sending.values()) sent.isOverdue = true;
  }

  /** What was refused is free again, and what is unknown as open as before. A late answer says nothing about what was sent since. */
  answered(outcomes: readonly RowOutcome[], sending: Sending = this.sent): void {
    for (const { row, state } of outcomes) {
      const kid = textOf(row[F.FN_KID]);
      const sent = this.sent.get(kid);
      if (sent !== sending.get(kid)) continue;
      if (state === 'refused') this.sent.delete(kid);
      else if (sent && state === 'done') sent.isAnswered = true;
    }
  }

  /** What a page that comes next has to know. */
  unanswered(): Unanswered {
    const isOpen = ([kid, sent]: [string, Sent]) => !sent.isAnswered && !(this.record(kid) && this.isSeen(kid, sent));
    return [...this.sent].filter(isOpen).map(([kid, { record }]) => [kid, record]);
  }

  /** A page before this one has sent it: its answer won't come here, only what the record shows. */
  restore(before: Unanswered): void {
    for (const [kid, record] of before) {
      if (!this.sent.has(kid)) this.sent.set(kid, { record, isAnswered: false, isOverdue: true });
    }
  }

  /** At the next step of its way another thing is asked for, also of who has passed it on to himself. */
  private hasGoneOn(kid: string, { record }: Sent): boolean {
    const before = record[this.fields.indexOf(F.FN_TRANSFER_LOCATION)];
    const now = textOf(this.record(kid)?.[F.FN_TRANSFER_LOCATION]);
    return Boolean(before && now) && now !== before;
  }

  private isSeen(kid: string, { record }: Sent): boolean {
    const now = this.state(kid);
    return this.fields.some((field, at) => hasMoved(field, record[at], now[at]));
  }

  private state(kid: string): string[] {
    const record = this.record(kid);
    return this.fields.map((field) => textOf(record?.[field]));
  }
}

/** What is ordered grows by what was sent. It falls when an earlier order is taken back, which says nothing of a later one. */
const hasMoved = (field: string, before = '', now = '') =>
  field === F.FN_ORDERQTY ? (numberOf(now) || 0) > (numberOf(before) || 0) : now !== before;
