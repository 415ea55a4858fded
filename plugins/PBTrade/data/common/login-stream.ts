import {
  type Clock,
  type Disposable,
  DisposableStore,
  type LoadReport,
  PB_LBM,
  processLog,
  statusMapping,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { TradeCacheStore } from './trade-cache-store';

export interface LoginStreamHost {
  readonly clock: Clock;
  readonly cache: TradeCacheStore;
  /** When the records were asked for, in milliseconds since 1970. */
  startedAt(): number;
  /** For those who show how far the login is. */
  showProgress(payload: NonNullable<LoadReport['payload']>): void;
  /** The part that has come, as the firm tells it. */
  onPart(part: string): void;
  /** All records of the login are here. Once. */
  onFinished(seconds: number): void;
}

const FINISHED = 'loading.finished';
const STATISTICS = 60_000;

/** Follows the day's records on their way to the window after a login: account by account, and then all of them. */
export class LoginStream implements Disposable {
  private hasFinished = false;
  private readonly owned = new DisposableStore();

  constructor(private readonly host: LoginStreamHost) {}

  getLoadingFinished(): boolean {
    return this.hasFinished;
  }

  /** Rows of the firm's reports on the load. */
  receive(rows: readonly TradeRow[]): void {
    const { cache, clock, startedAt, onPart, onFinished } = this.host;
    const [{ remark, projectid } = {} as TradeRow] = rows;
    processLog.debug('[loading.finished] data:', rows);
    if (remark !== FINISHED) {
      if (projectid) this.show(`资产单元${textOf(projectid)}流水`);
      return onPart(textOf(remark));
    }
    this.show('资产单元流水全部');
    if (this.hasFinished) return;
    this.hasFinished = true;
    onFinished(Number(((clock.passed() - startedAt()) / 1000).toFixed(2)));
    cache.emit(storeEvent.LoadingFinished, remark);
    this.logStatistics();
    this.owned.add(clock.after(STATISTICS, () => this.logStatistics()));
  }

  dispose(): void {
    this.owned.dispose();
  }

  private show(name: string): void {
    this.host.showProgress([{ name, status: statusMapping.pushingDone, funcid: PB_LBM.CACHE_ASSET }]);
  }

  private logStatistics(): void {
    processLog.info('[PBCS] records', this.host.cache.statistics);
  }
}
