import {
  type Ask,
  type CachedQuote,
  type Clock,
  type Disposable,
  Emitter,
  isArbitrageFund,
  isRecord,
  numberOf,
  opTypeConst,
  PB_LBM,
  PB_MENU,
  processLog,
  QuoteTable,
  type SilencedQuestion,
  type Stock,
  SYS_PARAMS,
  type TradeRow,
  textOf,
} from '@ob/trade';
import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import type { EtfChannel, SettingAnswer } from './etf-channel';
import { defaultSetting, SETTING_KEY, settingOf, type TradeSetting } from './trade-setting';

/** What the firm tells of an ETF today. */
export interface EtfInfo extends TradeRow {
  readonly market: string;
  /** By which it is created and redeemed, and by which it is traded. */
  readonly ofcode: string;
  readonly etfcode0: string;
  readonly ofname: string;
  readonly ofstkid: string;
  readonly chaneltype: string;
  readonly tradestate: string;
  readonly ex_tradestate: string;
  /** The shares of one creation unit. */
  readonly tradeunit: string;
}

export interface EtfStoreHost {
  readonly clock: Clock;
  readonly channel: EtfChannel;
  readonly ask: Ask;
  readonly cache: {
    stock(market: string, stkcode: string): Stock | undefined;
    getStocksAsync(wanted: readonly { market: string; stkcode: string }[]): Promise<unknown>;
    sysParamValue(id: number): string;
  };
  readonly user: { readonly orgid: unknown };
  /** The earliest day whose file of constituents is still good. */
  since(): string;
}

const HONG_KONG_TIMEOUT = 30;
const PAUSE = 10_000;
const sales = new Set<string>([opTypeConst.Sale, opTypeConst.BondAntiRepo]);

/** What every panel of the window needs to know, and the settings that they share. */
export class EtfStore {
  ETFBaseInfo: readonly EtfInfo[] = [];
  /** Those of them that there may be something to gain from. Two ways to create one are one ETF. */
  ETFArbitrageBaseInfo: readonly EtfInfo[] = [];
  tradeSetting: TradeSetting = defaultSetting;
  /** Until then these are defaults. */
  isSettingKnown = false;
  /** Why the list of ETFs isn't there. '' when it is. */
  fault = '';
  isLoading = true;
  readonly quotes: QuoteTable;
  /** What failed is tried again once, however often it was asked for. */
  private readonly planned = new Map<string, Disposable>();
  private readonly iopvs = new Map<string, TradeRow>();
  private readonly settingsChanges = new Emitter<{ before: TradeSetting; now: TradeSetting }>();
  private readonly iopvChanges = new Emitter<void>();
  readonly onSettingsChange = this.settingsChanges.event;
  readonly onIopvChange = this.iopvChanges.event;

  constructor(private readonly host: EtfStoreHost) {
    this.quotes = new QuoteTable({
      onChange() {},
      hongKongTimeout: () => Number(host.cache.sysParamValue(SYS_PARAMS.HK_QUOTE_TIMEOUT)) || HONG_KONG_TIMEOUT,
    });
    makeAutoObservable<this, 'host' | 'planned' | 'iopvs' | 'settingsChanges' | 'iopvChanges'>(
      this,
      {
        ...{ host: false, planned: false, quotes: false, iopvs: false, settingsChanges: false, iopvChanges: false },
        ...{ onSettingsChange: false, onIopvChange: false },
        // hundreds of records, which are looked through at each quote
        ...{ ETFBaseInfo: observableRef, ETFArbitrageBaseInfo: observableRef },
      },
      { autoBind: true },
    );
  }

  async init(): Promise<void> {
    processLog.info('[ETF套利] init开始');
    this.host.channel.on('ETFIOPVChange', (data) => this.setETFIopvCache(data));
    this.host.channel.on<SilencedQuestion>('ETFArbitrage_onNoLongerRemindChange', (question) => this.silence(question));
    void this.loadIopvs();
    await Promise.all([this.loadBaseInfo(), this.loadSetting(), this.subscribeMenu()]);
    const { ETFBaseInfo, ETFArbitrageBaseInfo } = this;
    processLog.info(
      `[ETF套利] init结束。[ETFBaseInfo: ${ETFBaseInfo.length}][ETFArbitrageBaseInfo:${ETFArbitrageBaseInfo.length}]`,
    );
  }

  /** Once more, too. What is there stays when it fails. */
  async loadBaseInfo(): Promise<void> {
    runInAction(() => (this.isLoading = true));
    const { errcode, errmsg, data } = await this.host.ask(PB_LBM.QUERY_ETF_BASE_INFO);
    const rows = data as unknown as EtfInfo[];
    // by one code it is created, by the other it is ordered
    const listed = rows.flatMap(({ market, ofcode, etfcode0 }) =>
      [...new Set([ofcode, etfcode0])].filter(Boolean).map((stkcode) => ({ market, stkcode })),
    );
    const known = errcode === 0 && (await this.host.cache.getStocksAsync(listed).then(...settled));
    runInAction(() => {
      this.isLoading = false;
      this.fault = known ? '' : `ETF列表加载失败${errmsg && `：${errmsg}`}`;
      if (!known) return;
      this.ETFBaseInfo = rows;
      this.ETFArbitrageBaseInfo = this.arbitrable(rows);
    });
    if (!known) this.tryAgain('loadBaseInfo');
  }

  /** By either of its codes, and the way in which it is created where there are several. */
  getETFBaseInfo(market: string, code: string): EtfInfo | undefined {
    const isMeant = (row: EtfInfo) => row.market === market && (row.ofcode === code || row.etfcode0 === code);
    return this.ETFArbitrageBaseInfo.find(isMeant) ?? this.ETFBaseInfo.find(isMeant);
  }

  getTradeSetting(): TradeSetting {
    return this.tradeSetting;
  }

  async saveTradeSetting(setting: TradeSetting): Promise<SettingAnswer> {
    // the user's own would be lost
    if (!this.isSettingKnown) return { errcode: -1, errmsg: '已保存的设置尚未读取，本次未保存，请稍后重试', data: [] };
    const { channel } = this.host;
    const config_list = [{ paramname: SETTING_KEY, paramvalue: JSON.stringify(setting) }];
    const answer = await channel.tradeQueryOrSaveClientSetting({ type: 1, config_list });
    if (answer.errcode === 0) {
      const before = this.tradeSetting;
      runInAction(() => (this.tradeSetting = setting));
      this.settingsChanges.fire({ before, now: setting });
    } else processLog.error('[ETF套利] 保存交易端设置失败', answer.errcode, answer.errmsg);
    return answer;
  }

  /** What the trading window doesn't ask any more is a setting like the others, and is turned on again there. */
  private silence({ opType, noLongerRemind }: SilencedQuestion): void {
    const flag = sales.has(opType) ? 'sale_bound_flag' : 'buy_bound_flag';
    void this.saveTradeSetting({ ...this.tradeSetting, [flag]: noLongerRemind });
  }

  getMenuTopic(orgid: unknown): string {
    return `etf.gid.${textOf(orgid)}`;
  }

  /** Once more, too: without it no profits come. */
  async subscribeMenu(): Promise<void> {
    const { ask, user, channel } = this.host;
    const params = { action: 'A', orgid: user.orgid, menuid: PB_MENU.ETF_ARBITRAGE };
    const { errcode, errmsg } = await ask(PB_LBM.SUBSCRIBE_MENU, params);
    if (errcode === 0) return channel.subscribeMenu(this.getMenuTopic(user.orgid));
    processLog.error('[ETF套利] 菜单订阅(', PB_LBM.SUBSCRIBE_MENU, ')异常', errcode, errmsg);
    this.tryAgain('subscribeMenu');
  }

  private tryAgain(name: 'loadBaseInfo' | 'subscribeMenu' | 'loadSetting'): void {
    this.planned.get(name)?.dispose();
    this.planned.set(
      name,
      this.host.clock.after(PAUSE, () => void this[name]()),
    );
  }

  getStock(market: string, stkcode: string): CachedQuote | undefined {
    return this.quotes.get(market, stkcode);
  }

  /** A quote that was asked for. Pushed ones go to `quotes.push`: they come in their order. */
  updateStock(market: string, stkcode: string, quote: TradeRow): void {
    this.quotes.update(market, stkcode, quote);
  }

  /** One that was asked for where no live ones come. As new as the one before will do: nothing has been traded since. */
  takeLatest(market: string, stkcode: string, quote: TradeRow): void {
    if (this.getStock(market, stkcode)?.isOld) this.quotes.follow(market, stkcode, false);
    this.updateStock(market, stkcode, quote);
  }

  onQuote(listener: (quote: CachedQuote) => void): Disposable {
    return this.quotes.onQuote(listener);
  }

  /** Values of ETFs, by market and code joined by ":", or one row for each. */
  setETFIopvCache(data: unknown): void {
    const rows = Array.isArray(data) ? data : Object.values(isRecord(data) ? data : {});
    for (const row of rows.filter(isRecord)) this.iopvs.set(`${row['market']}:${row['stkcode']}`, row);
    this.iopvChanges.fire();
  }

  /** Another day has begun: values of the day before say nothing of this one. */
  forgetIopvs(): void {
    this.iopvs.clear();
    this.iopvChanges.fire();
  }

  getETFIopvCache(market: string, stkcode: string): TradeRow | undefined {
    return this.iopvs.get(`${market}:${stkcode}`);
  }

  /** Those that were pushed before this page was there. */
  private async loadIopvs(): Promise<void> {
    const { payload } = await this.host.channel.pbCacheStore('getETFIopvCache');
    const known = Object.values(isRecord(payload) ? payload : {}).filter(isRecord);
    // what came meanwhile is newer
    this.setETFIopvCache(known.filter((row) => !this.iopvs.has(`${row['market']}:${row['stkcode']}`)));
  }

  private async loadSetting(): Promise<void> {
    const { channel } = this.host;
    const { errcode, errmsg, data } = await channel.tradeQueryOrSaveClientSetting({ type: 2, key: SETTING_KEY });
    if (errcode === 0) {
      const before = this.tradeSetting;
      const now = settingOf(data[0]?.['paramvalue']);
      runInAction(() => Object.assign(this, { tradeSetting: now, isSettingKnown: true }));
      this.settingsChanges.fire({ before, now });
    } else {
      processLog.warn('[ETF套利] settings are asked for again', errcode, errmsg);
      this.tryAgain('loadSetting');
    }
  }

  private arbitrable(rows: readonly EtfInfo[]): EtfInfo[] {
    const { cache, since } = this.host;
    const tradeStateOf = (market: string, code: string) => cache.stock(market, code)?.trdid;
    const day = { since: since(), tradeStateOf };
    const found = new Map<string, EtfInfo>();
    for (const row of rows) {
      const { market, ofcode, etftype, ext_etftype, chaneltype, updatedate } = row;
      const key = `${market}:${ofcode}`;
      if (!isArbitrageFund(row, day)) {
        const facts = [ofcode, market, etftype, ext_etftype, chaneltype, updatedate].map((fact) => `[${textOf(fact)}]`);
        processLog.info(`[ETF套利][ETFBaseInfo.filter]${facts.join('')}`);
      } else if (numberOf(chaneltype) < (numberOf(found.get(key)?.chaneltype) ?? Infinity) || !found.has(key)) {
        found.set(key, row);
      }
    }
    return [...found.values()];
  }
}

/** Whether it could be done. */
const settled = [
  () => true,
  (error: unknown) => {
    processLog.error('[ETF套利] the securities of the ETFs did not come', error);
    return false;
  },
] as const;
