import {
  type Disposable,
  DisposableStore,
  isRecord,
  numberOf,
  processLog,
  type Stock,
  StockStatus,
  type StoreEvent,
  type TradeRow,
  tellSecurities,
  textOf,
  toDataset,
} from '@ob/trade';

/** What the trading window and the push side tell each other. */
export interface AgentChannel {
  postMessage(message: { type: string; payload?: unknown }): void;
  onMessage(listener: (message: unknown) => void): Disposable;
}

export interface AgentLineHost {
  readonly channel: AgentChannel;
  /** What the push side has to know of the session, beside the securities. */
  session(): {
    startTime: unknown;
    login: unknown;
    isT0User: boolean;
    isSimpleTradeUser: boolean;
    assetCount: number;
    isLoaded: boolean;
    /** Seconds. */
    checkInterval: number;
    longestSilence: number;
  };
  securities(): Iterable<Stock>;
  /** Receivers whose records are being loaded anew, which brings what they miss. */
  reloading(): Readonly<Record<string, unknown>>;
  /** Asks the firm for the pushes that came after the numbers in this table. */
  loadMissing(reportsno: ReturnType<typeof toDataset>): void;
  validInterval(interval?: number): void;
  report(info: unknown): void;
}

/** The window's end of the agent channel: it says that it is ready for the day's records, and answers the push side. */
export class AgentLine implements Disposable {
  private readonly owned = new DisposableStore();

  constructor(private readonly host: AgentLineHost) {
    this.owned.add(host.channel.onMessage((message) => this.receive(message)));
  }

  /** Until then the push side keeps everything but the load's progress. Said again, it takes the new values. */
  ready(): void {
    const { startTime, login, isT0User, isSimpleTradeUser, assetCount, isLoaded, ...checks } = this.host.session();
    const securities = [...this.host.securities()] as (Stock & TradeRow)[];
    const inFirstDayList = securities
      .filter(({ stkstatus }) => textOf(stkstatus) === StockStatus.firstDay)
      .map(({ market, stkcode }) => `${market}:${stkcode}`);
    const payload = {
      START_TIME: startTime,
      LOGIN_INFO: login,
      MAX_CHECK_MSG_RECVTIME: checks.longestSilence || 5,
      CACHE: { stockInfo: tellSecurities(securities), inFirstDayList },
      isT0User,
      isSimpleTradeUser,
      CHECK_MSG_INTERVAL: checks.checkInterval * 1000,
      ASSETNUM: assetCount,
      pbIsLoadingFinished: isLoaded,
    };
    this.host.channel.postMessage({ type: 'READY', payload });
  }

  /** Names that records carry only as numbers: of baskets, or of today's new issues. Before `ready`, if they are there. */
  tellNames(event: StoreEvent, rows: readonly TradeRow[]): void {
    this.host.channel.postMessage({ type: event, payload: rows });
  }

  /** Has the firm asked at once for pushes that may be missing. */
  checkNumbers(): void {
    this.host.channel.postMessage({ type: 'CHECK_NUMBERS' });
  }

  dispose(): void {
    this.owned.dispose();
  }

  private receive(message: unknown): void {
    if (!isRecord(message)) return;
    const payload = isRecord(message['payload']) ? message['payload'] : {};
    switch (message['type']) {
      case 'PBMSG_FIXED':
        return this.loadMissing(payload);
      case 'VALID_PBASSET':
        return this.host.validInterval(numberOf(payload['CHECK_PBASSET_CALC_INTERVAL']) || undefined);
      case 'REPORT_STAT':
        return this.host.report(payload['reportInfo']);
    }
  }

  private loadMissing(numbers: TradeRow): void {
    const reloading = this.host.reloading();
    const rows = Object.entries(numbers)
      .filter(([recvid]) => !(recvid in reloading))
      .map(([recvid, lastsno]) => [recvid, numberOf(lastsno)]);
    if (!rows.length) return;
    processLog.log('[PBMSG_FIXED] asks for what came after', rows);
    this.host.loadMissing(toDataset(['recvid', 'lastsno'], rows));
  }
}
