import {
  type Ask,
  type Clock,
  CoProgressStatus,
  type Disposable,
  DisposableStore,
  Emitter,
  numberOf,
  PB_LBM,
  processLog,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { TradeRecords } from './trade-records';

// Condition orders are not among the records that are loaded at the login, and nobody repeats a push of theirs that was
// lost. So they are asked for, and their numbers are looked at again and again.

const CHECK = 10_000;
/** Since the last change, before the firm is asked whether there were others. */
const QUIET = 30_000;

export interface ConditionLoadsHost {
  readonly clock: Clock;
  readonly cache: TradeRecords;
  readonly ask: Ask;
}

export class ConditionLoads implements Disposable {
  private running: DisposableStore | undefined;
  private changedAt = 0;
  private loading: Promise<void> | undefined;
  private isMissing = false;
  /** Since the login all have been told at least once. */
  isKnown = false;
  private readonly noting = new Emitter<boolean>();
  readonly onNote = this.noting.event;

  constructor(private readonly host: ConditionLoadsHost) {}

  /** What lists say while the orders may not be all, or not as they are now. */
  get note(): string {
    if (this.isMissing) return '条件单未能更新，显示的可能不是最新状态，系统将自动重试';
    return this.running && !this.isKnown ? '条件单尚未加载完成，显示的可能不全' : '';
  }

  /** For as long as a user is logged in. */
  start(): void {
    if (this.running) return;
    const { clock, cache } = this.host;
    this.running = new DisposableStore();
    this.changedAt = clock.passed() - QUIET;
    this.running.add(
      cache.on(storeEvent.CalcConditionOrderChange, () => {
        this.changedAt = clock.passed();
      }),
    );
    this.running.add(clock.every(CHECK, () => void this.check()));
    // those of an account that its user has been given are old, and no push tells of them
    this.running.add(cache.onOwnRecords(() => void this.load()));
  }

  dispose(): void {
    this.running?.dispose();
    this.running = undefined;
    this.isKnown = false;
  }

  /** Asks for all of them. Who asks meanwhile waits for the same answer. */
  load(): Promise<void> {
    this.loading ??= this.loadAll().finally(() => {
      this.loading = undefined;
    });
    return this.loading;
  }

  /** Resolves when all of them are known as they are now, which may take until there is a line again. */
  async complete(): Promise<void> {
    await this.load();
    if (!this.isMissing) return;
    await new Promise<void>((resolve) => {
      const listening = this.onNote(() => {
        listening.dispose();
        resolve();
      });
    });
  }

  async check(): Promise<void> {
    const { clock } = this.host;
    if (this.loading) return;
    // a hole in the numbers is one however busy the day is
    if (!this.isWhole || clock.passed() - this.changedAt >= QUIET) await this.renew();
  }

  /** Asks the firm whether there are others than are known: of a last push that was lost nothing else tells. Answers whether all are. */
  async renew(): Promise<boolean> {
    const { clock, cache, ask } = this.host;
    await this.loading;
    this.changedAt = clock.passed();
    if (this.isWhole) {
      const { errcode, errmsg, data } = await ask(PB_LBM.VERIFY_CONDITION_ORDER_DATA);
      if (errcode) processLog.error('[Trade.getConditionOrderVerifyResult]', errcode, errmsg);
      // a lower one is that of a firm that has begun anew, and may have forgotten them
      else if (numberOf(data[0]?.['lastsno']) === cache.getConditionOrderLastSno()) return true;
    }
    processLog.warn('conditionData not match with check sno, should reload data');
    await this.load();
    return this.isKnown && !this.isMissing;
  }

  private get isWhole(): boolean {
    return this.isKnown && !this.isMissing && isConsecutive(this.host.cache.getConditionOrderSno());
  }

  private async loadAll(): Promise<void> {
    const { cache, ask } = this.host;
    // what is pushed from now on is newer than the answer
    const pushed = new Set<string>();
    const listening = cache.on<readonly TradeRow[]>(storeEvent.CalcConditionOrderChange, (rows) => {
      for (const row of rows) pushed.add(keyOf(row));
    });
    // a firm that has restarted counts anew
    cache.resetConditionOrderSno();
    const verified = await ask(PB_LBM.VERIFY_CONDITION_ORDER_DATA);
    const { errcode, errmsg, data } = await ask(PB_LBM.QUERY_CONDITION_ORDER_DATA);
    listening.dispose();
    // without its number nobody notices which of the next pushes are lost
    this.setMissing(errcode !== 0 || verified.errcode !== 0);
    if (errcode) return processLog.error('[queryConditionOrder]', errcode, errmsg);
    const told = new Set(data.map(keyOf));
    // the firm has forgotten those that it doesn't tell any more, unless they aren't the user's now
    const known = [...cache.ownRecords(cache.getConditionOrder().values())];
    const gone = known.filter((row) => !told.has(keyOf(row)) && !pushed.has(keyOf(row)));
    const rows = [
      ...data.filter((row) => !pushed.has(keyOf(row))),
      ...gone.map((row) => ({ ...row, strategy_status: CoProgressStatus.deleted })),
    ];
    if (!verified.errcode) cache.resetConditionOrderSno(numberOf(verified.data[0]?.['lastsno']) || 0);
    if (rows.length) cache.receive({ topic: 'strategy.info', data: rows });
    else cache.emit(storeEvent.CalcConditionOrderChange, []);
    const wasKnown = this.isKnown;
    this.isKnown = this.running !== undefined;
    if (!wasKnown) this.noting.fire(false);
  }

  private setMissing(isMissing: boolean): void {
    if (this.isMissing === isMissing) return;
    this.isMissing = isMissing;
    this.noting.fire(false);
  }
}

const keyOf = ({ kid, strategy_sno }: TradeRow) => textOf(kid || strategy_sno);

/** The newest comes first. */
const isConsecutive = (numbers: readonly number[]) =>
  numbers.every((number, at) => at === numbers.length - 1 || number === numbers[at + 1]! + 1);
