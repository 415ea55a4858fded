import {
  type Clock,
  type Doubt,
  type LbmAnswer,
  numberOf,
  outcomeIn,
  processLog,
  type RowOutcome,
  risk_precalc,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { makeAutoObservable, runInAction } from 'mobx';
import type { RulesCache } from '../../rules/common/order-form';
import { Confirmation, type RowTerms, UNREAD } from './confirmation';
import { cameBefore, NEXT_DAY, type SendOrderHost } from './send-order';

// The question before a declaration goes out, from its opening to what became of it.

/** What has passed the compliance rules: as the firm gets it, and as its trace is kept. */
export interface Checked {
  readonly sent: TradeRow;
  readonly row: TradeRow;
}

export interface Declaring {
  /** What would go out as things stand. */
  input(): TradeRow;
  /** That the same may have been said already. Orders are looked at anyway. */
  doubtAbout?(): Doubt<TradeRow>;
  /** What is filled in. */
  readonly terms?: RowTerms | undefined;
  /** The last checks before it goes out. Nothing comes back when the user would rather change it. */
  ready(input: TradeRow): Promise<Checked | undefined>;
  send(input: TradeRow): Promise<readonly LbmAnswer[]>;
}

export interface DeclaringHost extends Pick<SendOrderHost, 'day'> {
  readonly clock: Clock;
  readonly cache: RulesCache;
  /** That the firm may have such orders already. */
  doubtAbout(rows: readonly TradeRow[]): Doubt<TradeRow>;
  /** Whether risk rules have a say in it. */
  readonly isTried: boolean;
  /** Tells the compliance service what goes out. */
  trace(rows: readonly TradeRow[]): void;
}

export const declaredRow = ({ projectid, market, stkcode, bsFlag, opType, price, num }: TradeRow): TradeRow => ({
  ...{ projectid, market, stkcode, bsflag: bsFlag, opType, price, qty: numberOf(num) },
});

export class DeclarationQuestion {
  readonly confirmation: Confirmation;
  isSending = false;
  /** What the firm refused it with. */
  refusal = '';
  /** What its business says against it, and what orders do: they may speak against each account. */
  doubt = '';
  orderDoubt = '';
  /** What its user waits for: nobody leaves it then. */
  isGoingOut = false;
  /** It went out, and wasn't refused. */
  private isOut = false;
  private isLeft = false;
  private readonly begun: string | undefined;
  /** What its user has had time to read. */
  private warned: readonly string[] = [];
  private doubts: readonly Doubt<TradeRow>[] = [];

  constructor(
    private readonly declaring: Declaring,
    private readonly host: DeclaringHost,
  ) {
    const { clock, cache, isTried } = host;
    const { input, terms } = declaring;
    this.begun = host.day?.();
    this.confirmation = new Confirmation([declaredRow(input())], {
      ...{ clock, cache, isPlaced: true, terms, reckon: (row) => row },
      tryRow: isTried ? async () => (await declaring.send({ ...input(), risk_precalc }))[0] : undefined,
    });
    makeAutoObservable<this, 'declaring' | 'host' | 'begun' | 'isOut' | 'isLeft' | 'doubts' | 'warned'>(this, {
      ...{ confirmation: false, declaring: false, host: false, isGoingOut: false, isOut: false, isLeft: false },
      ...{ begun: false, doubts: false, warned: false },
    });
    this.lookAgain(true);
  }

  get isHeld(): boolean {
    return this.isSending || this.confirmation.refusal !== '';
  }

  /** Its terms are others now, and what was refused is another answer. */
  termsChanged(): void {
    this.refusal = '';
    this.confirmation.termsChanged();
    this.lookAgain();
  }

  /** A quick key was meant for what lies below, and so may be the next Enter. */
  workedOn(): void {
    if (this.doubt || this.orderDoubt) this.confirmation.askAnew();
  }

  /**
   * Whose it is may be chosen here, and an order before it may have got no answer since it was opened. Answers whether that is news: its
   * user reads it before he agrees. `isWhole`: what its business says is looked up, too.
   */
  lookAgain(isWhole = false): boolean {
    const row = declaredRow(this.declaring.input());
    const own = isWhole ? this.declaring.doubtAbout?.() : undefined;
    const order = this.host.doubtAbout([row]);
    const { doubt } = Object.assign(this, { doubt: own?.text ?? this.doubt, orderDoubt: order.text });
    const told = [doubt, order.text && [order.text, row['projectid'], row['bsflag']].join()];
    const isNews = told.some((text, at) => text && text !== this.warned[at]);
    this.warned = told;
    if (isNews || !this.doubts.length) this.doubts = [...this.doubts, ...(own ? [own] : []), order];
    if (isNews) this.confirmation.askAnew();
    return isNews;
  }

  /** Nothing that hasn't gone out yet will. */
  leave(): void {
    this.isLeft = true;
    // who says no doesn't know what has come while he read: he is asked before he sends the same
    if (!this.isGoingOut && !this.isOut) this.comeOf(declaredRow(this.declaring.input()));
  }

  /** What was doubtful, and is there by now. */
  private comeOf(row: TradeRow): readonly Doubt<TradeRow>[] {
    return this.doubts.filter(({ cameSince }) => cameSince([row]).length > 0);
  }

  /** Its user agrees. Nothing comes back when it can't go out now; of what is refused or kept the question stays. */
  async press(): Promise<RowOutcome | undefined> {
    if (this.isHeld) return undefined;
    runInAction(() => Object.assign(this, { isSending: true, refusal: '' }));
    const outcome = await this.declare();
    this.isOut = outcome.state === 'done' || outcome.state === 'unknown';
    runInAction(() => Object.assign(this, { isSending: false, refusal: outcome.reason }));
    return outcome;
  }

  private async declare(): Promise<RowOutcome> {
    const { ready, send, input } = this.declaring;
    // what the user has read goes out, whatever is filled in meanwhile
    const agreed = input();
    const row = declaredRow(agreed);
    let checked: Checked | undefined;
    try {
      checked = await ready(agreed);
    } catch (fault) {
      processLog.error('[openQuestion] not sent: a check has failed', agreed, fault);
      return { row, state: 'refused', reason: '下达前的检查未完成，请重试' };
    }
    if (!checked || this.isLeft) return { row, state: 'kept', reason: '' };
    // its dates and interest were reckoned for the day before, too
    if (this.host.day?.() !== this.begun) return cameBefore(row, NEXT_DAY);
    const [come] = this.comeOf(row);
    if (come) {
      // the question is still there: his next press is the answer to it
      this.doubts = [];
      this.lookAgain(true);
      this.confirmation.askAnew();
      return cameBefore(row, come.doneSince?.());
    }
    if (this.lookAgain(true)) return { row, state: 'kept', reason: UNREAD };
    this.isGoingOut = true;
    try {
      const answering = send({ ...checked.sent, investstrategy: this.confirmation.remark });
      this.host.trace([checked.row]);
      const [answer] = await answering;
      return outcomeIn(row, answer);
    } catch (fault) {
      // what the rules find while it is sent never leaves
      const { errorMsg, msg } = Object(fault) as TradeRow;
      if (errorMsg || msg) return { row, state: 'refused', reason: textOf(errorMsg || msg) };
      processLog.error('[openQuestion] it is unknown whether this went out', agreed, fault);
      return outcomeIn(row, undefined);
    } finally {
      this.isGoingOut = false;
    }
  }
}
