import { PB_LBM, processLog, type StoreEvent, storeEvent, type Told, type TradeRow } from '@ob/trade';

export interface CacheReadyHost {
  /** With this many milliseconds to answer. */
  ask(funcid: number, params: object, timeout: number): Promise<Told & { msgid?: string }>;
  emit(event: StoreEvent): void;
  /** To the client's error log at the firm. */
  writeError(text: string): void;
}

const PATIENCE = 300_000;

/**
 * The lists that the trading window can't do without. One that does not come is asked for once more; after that the user
 * is told. It is ready when all have come, and stays so.
 */
export class CacheReadyMonitor {
  isCacheReady = false;
  private readonly missing = new Set<number>([PB_LBM.CACHE_STKHOLDER, PB_LBM.CACHE_INDEX_INFO, PB_LBM.SYS_BUS_PARAM]);

  constructor(private readonly host: CacheReadyHost) {}

  async load(funcid: number, params: object, put: (rows: TradeRow[], more: TradeRow[][]) => void): Promise<void> {
    const { ask, emit, writeError } = this.host;
    for (const outcome of ['Load Once More!', 'Found Failed!']) {
      const { errcode, errmsg, data, more, msgid = '' } = await ask(funcid, params, PATIENCE);
      if (errcode === 0) {
        put(data, more);
        return this.done(funcid);
      }
      processLog.error('[CacheReady]', funcid, errcode, errmsg);
      writeError(`[CacheReady] ${outcome} [FuncID]:${funcid}, [msgID]:${msgid}`);
    }
    emit(storeEvent.BaseCacheLoadFailed);
  }

  /** Also when it has come in another way. */
  done(funcid: number): void {
    if (!this.missing.delete(funcid)) return;
    processLog.debug('[CacheReady]', 'done funcID:', funcid, 'Waiting Function IDs: ', [...this.missing]);
    if (this.missing.size) return;
    this.isCacheReady = true;
    processLog.info('[CacheReady]', 'Must Load Cache has ready OK!');
    this.host.emit(storeEvent.BaseCacheFinished);
  }
}
