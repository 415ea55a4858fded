import {
  ANSWER_LIMIT,
  ApproveResult,
  type Clock,
  type Disposable,
  DisposableStore,
  type Event,
  PBDicts as F,
  filterAwaitList,
  filterCombineFunc,
  filterFtFunc,
  filterHedgeFunc,
  filterIPOFunc,
  filterSingleFunc,
  instr_status_const,
  isBlockTradeFlag,
  isBondStkType,
  isConvertibleBond,
  isFixedIncomeFlag,
  isRepurchaseAgreement,
  isSZBondLendingAgreement,
  current_instr_oper_type_const as operation,
  PriceMode,
  processLog,
  type RowOutcome,
  type Stock,
  type TradeRow,
  textOf,
  type UserPosts,
} from '@ob/trade';
import type { InstrRules } from '../../rules/common/instr-rules';
import type { OrderAdapter } from '../../rules/common/order-adapter';

const { NotApprove, NotExec, OrderFail } = instr_status_const;
const TAG = '[AutoExecInstr]';
/** A burst of changes is looked at once, so long after it began. */
const BURST = 200;
/** Until something is tried again that the line could not take. */
const AGAIN = 5000;
/** Until the pushes of what was refused are here: its user may just have cancelled it, or ordered it by hand. */
const SETTLED = 2000;
/** Until what was sent should have shown. */
const DOUBT = ANSWER_LIMIT + AGAIN;

export interface AutoSwitches {
  /** What waits for the user's approval goes on. */
  readonly instAutoApprove: boolean;
  /** What waits for his orders is ordered. */
  readonly instAutoExec: boolean;
}

export interface AutoExecHost {
  readonly clock: Pick<Clock, 'after'>;
  readonly cache: {
    getInstr(): ReadonlyMap<string, TradeRow>;
    stock(market: string, stkcode: string): Pick<Stock, 'stktype'> | undefined;
    /** As long as an account's may be old, nothing is done by them. */
    lacksRecords(projectid: unknown): boolean;
    readonly onOwnRecords: Event<void>;
  };
  readonly rules: Pick<InstrRules, 'approveOrder'>;
  readonly adapter: Pick<OrderAdapter, 'isAllowApprove' | 'isUnsettled' | 'onAnswered'>;
  /** Those that somebody has to sign or to agree to. */
  needsSomebody(rows: readonly TradeRow[]): ReadonlySet<TradeRow>;
  /** The product allows it. */
  checkFundAutoApproveAuth(fundid: unknown): boolean;
  /** Resolves when it can be told who comes next. False: not now. */
  isReady(): Promise<boolean>;
  /** No push is missing in the records. */
  isCurrent(): boolean;
  /** From now on, again. */
  readonly onCurrent: Event<void>;
  onInstrChange(listener: (changed: ReadonlyMap<string, TradeRow>) => void): Disposable;
  userId(): unknown;
  posts(): UserPosts;
  /** These were refused, and wait for the user. */
  tellRefused(outcomes: readonly RowOutcome[]): void;
  /** So many went out, and nothing shows that they arrived. They are never sent again by themselves. */
  tellDoubtful(count: number): void;
}

const everything: AutoSwitches = { instAutoApprove: true, instAutoExec: true };

/**
 * Approves and carries out what the user himself has placed, where he wants that to go by itself and nobody has to decide
 * anything. What was handed on is held by the order adapter until a push shows it or the firm refuses it, so that no scan,
 * push or press of a button hands it on twice. While pushes may be missing nothing is done: then all is looked at anew.
 */
export class AutoExecInstrService implements Disposable {
  private switches: AutoSwitches = { instAutoApprove: false, instAutoExec: false };
  private owned: DisposableStore | undefined;
  private listening: Disposable | undefined;
  private timer: Disposable | undefined;
  private isTimerSoon = false;
  private isRunning = false;
  /** To be looked at. */
  private readonly due = new Set<string>();
  /** Sent by somebody, without an answer yet. */
  private readonly held = new Set<string>();
  /** Sent here before the line was lost, and not seen to have arrived: the records will tell. */
  private readonly doubtful = new Map<string, string>();
  /** As what the firm refused them. They stay with the user until they are something else, or all is looked at anew. */
  private readonly refused = new Map<string, string>();

  constructor(private readonly host: AutoExecHost) {}

  start(switches: AutoSwitches): void {
    if (this.owned) return;
    this.owned = new DisposableStore();
    this.owned.add(
      this.host.onCurrent(() => {
        this.execInstr();
        const doubtful = new Map(this.doubtful);
        this.doubtful.clear();
        if (doubtful.size) this.host.clock.after(AGAIN, () => this.lookForDoubtful(doubtful));
      }),
    );
    this.owned.add(this.host.cache.onOwnRecords(() => this.enqueue(this.host.cache.getInstr())));
    this.owned.add(this.host.adapter.onAnswered(() => this.lookAgain()));
    this.change(switches);
  }

  dispose(): void {
    if (!this.owned) return;
    this.change({ instAutoApprove: false, instAutoExec: false });
    this.owned.dispose();
    this.owned = undefined;
  }

  change(next: AutoSwitches): void {
    if (!this.owned) return;
    const before = this.switches;
    this.switches = next;
    const isOn = next.instAutoApprove || next.instAutoExec;
    if (isOn !== !!this.listening) {
      processLog.info(`[AutoExecInstr][AutoApproveInstr] ${isOn ? '启动' : '关闭'}流水监听`);
      this.listening?.dispose();
      this.listening = isOn ? this.host.onInstrChange((changed) => this.enqueue(changed)) : undefined;
    }
    if (!isOn) {
      this.timer?.dispose();
      this.timer = undefined;
      for (const known of [this.due, this.held, this.doubtful, this.refused]) known.clear();
    }
    if ((next.instAutoApprove && !before.instAutoApprove) || (next.instAutoExec && !before.instAutoExec)) {
      this.execInstr();
    }
  }

  /** Looks at all instructions. */
  execInstr(): void {
    if (!this.listening) return;
    this.refused.clear();
    for (const [kid, row] of this.host.cache.getInstr()) if (this.waits(row)) this.due.add(kid);
    this.schedule();
  }

  private enqueue(changed: ReadonlyMap<string, TradeRow>): void {
    for (const [kid, row] of changed) {
      // their terminal carries them out
      if (filterHedgeFunc(row) || !this.waits(row) || this.refused.get(kid) === stateOf(row)) continue;
      this.due.add(kid);
    }
    this.schedule();
  }

  private lookAgain(): void {
    for (const kid of this.held) this.due.add(kid);
    this.held.clear();
    this.schedule();
  }

  /** What comes meanwhile doesn't put it off: on a busy day there is always something. */
  private schedule(ms = BURST): void {
    if (!this.due.size || (this.timer && (this.isTimerSoon || ms > BURST))) return;
    this.timer?.dispose();
    this.isTimerSoon = ms === BURST;
    this.timer = this.host.clock.after(ms, () => void this.run());
  }

  private async run(): Promise<void> {
    this.timer = undefined;
    // whoever runs takes what is due by then; what needs records that are current is looked for anew when they are
    if (this.isRunning || !this.host.isCurrent()) return;
    this.isRunning = true;
    const isReady = await this.host.isReady().finally(() => {
      this.isRunning = false;
    });
    if (!this.listening || !this.host.isCurrent()) return;
    if (!isReady) return this.schedule(AGAIN);
    const rows = this.takeDue();
    if (rows.length) void this.handOn(rows);
  }

  private takeDue(): TradeRow[] {
    const records = this.host.cache.getInstr();
    const waiting = [...this.due]
      .map((kid) => records.get(kid))
      .filter((row) => row !== undefined)
      .filter((row) => this.waits(row));
    this.due.clear();
    const toSign = this.host.needsSomebody(waiting);
    return waiting.filter((row) => {
      const reason = toSign.has(row) ? 'not pass filterFunc' : this.whyNot(row);
      if (reason) processLog.info('[AutoExecInstr.orderAdapter]', reason, keyOf(row));
      const isHeld = !reason && this.host.adapter.isUnsettled(row);
      if (isHeld) this.held.add(textOf(row[F.FN_KID]));
      return !reason && !isHeld;
    });
  }

  /** What the user has placed, and has in hand now as who approves or trades it. */
  private waits(row: TradeRow, { instAutoApprove, instAutoExec } = this.switches): boolean {
    const state = textOf(row[F.FN_EX_INSTRSTATUS]);
    if (!((instAutoApprove && state === NotApprove) || (instAutoExec && state === NotExec))) return false;
    if (this.host.cache.lacksRecords(row[F.FN_PROJECTID])) return false;
    const [{ isAssessor, isDealer }, uid] = [this.host.posts(), this.host.userId()];
    // who orders a part of another's instruction stands in its record too
    const isOwn = [F.FN_ORDEROPERID, F.FN_DIRECTOPERID].every((name) => textOf(row[name]) === textOf(uid));
    return isOwn && (state === NotApprove ? isAssessor : isDealer) && filterAwaitList(row, uid);
  }

  private whyNot(row: TradeRow): string {
    const { cache, adapter, checkFundAutoApproveAuth } = this.host;
    const [flag, market] = [textOf(row[F.FN_BSFLAG]), textOf(row[F.FN_MARKET])];
    const isAgreed =
      isRepurchaseAgreement(flag) ||
      isFixedIncomeFlag(flag) ||
      isSZBondLendingAgreement(flag, market) ||
      isBlockTradeFlag(flag);
    const isKnownKind =
      [filterSingleFunc, filterCombineFunc, filterIPOFunc, filterFtFunc].some((isOf) => isOf(row)) ||
      (filterHedgeFunc(row) && operationOf(row) !== operation.Order);
    // the dealer names its price
    const isPriceless = textOf(row[F.FN_PRICEMODE]) === PriceMode.ANY_PRICE;
    const { stktype = '' } = cache.stock(market, textOf(row[F.FN_STKCODE])) ?? {};
    // some have to be declared, and their records don't say which
    const isBond = isBondStkType(stktype) && !isConvertibleBond(stktype) && operationOf(row) !== operation.Cancel;
    const isLeft = isBond && textOf(row[F.FN_EX_INSTRSTATUS]) !== NotApprove;
    if (isAgreed || !isKnownKind || isPriceless || isLeft) return 'not pass filterFunc';
    if (!checkFundAutoApproveAuth(row[F.FN_FUNDID])) return 'has not authFlag';
    return adapter.isAllowApprove(row) ? '' : 'is not AllowApprove';
  }

  private async handOn(datas: readonly TradeRow[]): Promise<void> {
    processLog.info(TAG, 'hands on', datas.map(keyOf));
    const { owned } = this;
    const states = new Map(datas.map((row) => [textOf(row[F.FN_KID]), stateOf(row)]));
    this.host.clock.after(DOUBT, () => this.lookForDoubtful(states));
    const outcomes = await this.host.rules.approveOrder({ datas, opType: ApproveResult.PASS });
    const refused = outcomes.filter(({ state, isUnsent }) => state === 'refused' && !isUnsent);
    // also where he has switched it off since, but nobody who has come after him
    if (refused.length) owned?.add(this.host.clock.after(SETTLED, () => this.tellRefused(refused, states)));
    if (!this.listening) return;
    for (const { row, isUnsent } of outcomes) if (isUnsent) this.due.add(textOf(row[F.FN_KID]));
    for (const { row } of refused) {
      const kid = textOf(row[F.FN_KID]);
      this.refused.set(kid, states.get(kid) ?? '');
    }
    this.schedule(AGAIN);
  }

  /**
   * Of what somebody has handed on since, as at another terminal, nobody has to hear. What failed may be marked as that, and
   * waits no more for an order.
   */
  private tellRefused(outcomes: readonly RowOutcome[], sent: ReadonlyMap<string, string>): void {
    const records = this.host.cache.getInstr();
    const left = outcomes.filter(({ row }) => {
      const kid = textOf(row[F.FN_KID]);
      const now = records.get(kid);
      // records that are being loaded anew don't say that it is
      if (!now || textOf(now[F.FN_EX_INSTRSTATUS]) === OrderFail) return true;
      return stateOf(now) === sent.get(kid) && this.waits(now, everything);
    });
    if (left.length) this.host.tellRefused(left);
  }

  /** Their pushes have had their time. Without a line nobody can tell: then they are looked for when it has come back. */
  private lookForDoubtful(sent: ReadonlyMap<string, string>): void {
    if (!this.listening) return;
    if (!this.host.isCurrent()) {
      for (const [kid, state] of sent) this.doubtful.set(kid, state);
      return;
    }
    const records = this.host.cache.getInstr();
    const left = [...sent].filter(([kid, state]) => {
      const row = records.get(kid);
      return row && stateOf(row) === state && this.waits(row) && this.host.adapter.isUnsettled(row);
    });
    if (left.length) this.host.tellDoubtful(left.length);
  }
}

const operationOf = (row: TradeRow) => textOf(row[F.FN_EX_CURRENT_INSTROPERTYPE]);
/** The same state in the same place needs the same. */
const stateOf = (row: TradeRow) =>
  [row[F.FN_EX_INSTRSTATUS], row[F.FN_TRANSFER_LOCATION], operationOf(row)].map(textOf).join();
const keyOf = (row: TradeRow) =>
  `stock:${textOf(row[F.FN_INSTRSNO])}-${textOf(row[F.FN_STKCODE])}-${textOf(row[F.FN_EX_INSTRSTATUS])}`;
