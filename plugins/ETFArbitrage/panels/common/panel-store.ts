/*
 * Holds the settings of the panels and, for the one in front, its constituents, quotes, holdings
 * and calculated rows. Bringing a panel to the front, or choosing another ETF or account in it,
 * runs initETFPanel, which empties that shared state, raises round and starts queryETFData. Once
 * the constituents are there, handleRefreshData asks for prices and holdings, and goes on by a
 * timer while the window is seen. Answers from an earlier round leave the shown data as it is.
 * Rows are recalculated from the stored maps and pass through take, which tells listeners either
 * of changed rows or of another list.
 */
import {
  type CachedQuote,
  type Clock,
  type Disposable,
  Emitter,
  type HoldCache,
  type KeptAccount,
  processLog,
  type Stock,
  SYS_PARAMS,
  type TradeRow,
  textOf,
  toDisposable,
} from '@ob/trade';
import { makeAutoObservable, observableRef, runInAction } from 'mobx';
import type { EtfInfo, EtfStore } from '../../common/etf-store';
import { changedFields, type TradeSetting } from '../../common/trade-setting';
import { type AskWithin, queryConstituents, queryHeld, queryHolderRights, queryQuotations } from './constituent-data';
import {
  type ConstituentRow,
  type ConstituentSetting,
  constituentRow,
  type Held,
  type PanelData,
  type PanelSettings,
  panelDataOf,
  rateOf,
} from './constituents';
import type { EtfTag } from './tag-store';

/** One ETF for one account. */
export interface EtfPanel {
  /**
   * The tagId of the tag that the panel belongs to; follow matches panels and tags by it.
   */
  readonly id: string;
  projectid: string;
  /** By which the ETF is created and redeemed; null without one. */
  stkcode: string | null;
  market: string | null;
  settings: PanelSettings;
  /**
   * What was set for single constituents, by market:stkcode. The kid of a row has to be the same
   * key, or its setting isn't found again.
   */
  constituentSettings: Readonly<Record<string, ConstituentSetting>>;
}

type Listed = { readonly market: string; readonly stkcode: string };

export interface EtfPanelHost {
  readonly clock: Clock;
  readonly store: Pick<EtfStore, 'tradeSetting' | 'getETFBaseInfo' | 'updateStock' | 'onSettingsChange'>;
  readonly ask: AskWithin;
  readonly cache: Pick<HoldCache, 'getHKExchangeRate'> & {
    /** Those that the user may trade shares on. */
    accounts(): readonly KeptAccount[];
    stock(market: string, stkcode: string): Stock | undefined;
    getStocksAsync(wanted: readonly Listed[]): Promise<unknown>;
    sysParamValue(id: number): string;
  };
  /** Live quotes of one security, and why none come ('' when they come again). */
  follow(stock: Listed, onQuote: (quote: CachedQuote) => void, onFault: (fault: string) => void): Disposable;
}

/**
 * Taken when the system parameter for the interval is empty, zero or not a number.
 */
const EVERY = 3000;
/** Until constituents that didn't come are asked for once more. */
const AGAIN = 10_000;
/** So much later than they are due prices are none to order by: the machine slept, or nobody saw the panel. */
const LATE = 9000;
/**
 * Fills timer and watching while nothing runs, so that both can be disposed without asking first.
 */
const nothing: Disposable = toDisposable(() => {});
const HELD_UNKNOWN = '成分券持仓查询中';

/**
 * The panels of the window, and what is known of the ETF in front: only that one is kept up to date. An answer for a panel
 * that isn't in front any more changes nothing.
 */
export class EtfPanelStore {
  ETFList: readonly EtfPanel[] = [];
  currentId = '';
  currentETFConstituent: readonly TradeRow[] = [];
  currentETFQuote: CachedQuote | undefined = undefined;
  /** Why its own price is old. */
  quoteFault = '';
  /**
   * Empty until the first prices or holdings arrive, even when currentETFConstituent is already
   * filled. The list is replaced and not changed in place, since only its reference is observed.
   */
  calcConstituentData: readonly ConstituentRow[] = [];
  /** What the panel needs to begin is on its way. */
  isInit = false;
  /** Why there are no constituents. */
  fault = '';
  /** Why the prices of the constituents are old, or what the account has of them. */
  pricesFault = '';
  heldFault = '';
  /** When the prices came, as users read it. */
  pricedAt: number | undefined = undefined;

  /**
   * By market:ofcode:updatedate. It outlives a change of panel, so going back to an ETF needs no
   * second query.
   */
  private readonly constituentData = new Map<string, readonly TradeRow[]>();
  private readonly shareholderAuth = new Map<string, readonly TradeRow[]>();
  /**
   * By market:stkcode. Neither this map nor holdData is observable: a new one shows only after
   * updateCalcConstituentData.
   */
  private quotations = new Map<string, CachedQuote>();
  private holdData: ReadonlyMap<string, Held> = new Map();
  /**
   * The reading of clock.passed() when prices last came. Minus infinity makes their age infinite,
   * so isPriceFresh is false before the first answer.
   */
  private priced = Number.NEGATIVE_INFINITY;
  private timer = nothing;
  private watching = nothing;
  /** Counts beginnings: what was asked before the last one is for another panel. */
  private round = 0;
  private isSeen = true;
  private begunWith = '';
  private readonly constituentChanges = new Emitter<readonly TradeRow[]>();
  private readonly rowChanges = new Emitter<readonly ConstituentRow[]>();
  private readonly beginnings = new Emitter<void>();
  /** Other constituents: an empty list for a panel without an ETF. */
  readonly onConstituentChange = this.constituentChanges.event;
  /** Those that say something else than before. */
  readonly onRowsChange = this.rowChanges.event;
  /** Others than before, or none. */
  readonly onOtherRows = this.beginnings.event;

  constructor(private readonly host: EtfPanelHost) {
    // The names set to false stay out of observation: the host, bookkeeping, the emitters and
    // their events. isPriceFresh is left out because it depends on the passing clock, which MobX
    // can't track. autoBind lets methods be handed on as callbacks. The string type argument is
    // what allows private names in the list.
    makeAutoObservable<this, string>(
      this,
      {
        ...{ host: false, constituentData: false, shareholderAuth: false, quotations: false, holdData: false },
        ...{
          priced: false,
          timer: false,
          watching: false,
          round: false,
          isSeen: false,
          begunWith: false,
          every: false,
          dayOfEtf: false,
          constituentChanges: false,
        },
        ...{
          rowChanges: false,
          beginnings: false,
          onOtherRows: false,
          onConstituentChange: false,
          onRowsChange: false,
          isPriceFresh: false,
        },
        ...{ ETFList: observableRef, currentETFConstituent: observableRef, currentETFQuote: observableRef },
        calcConstituentData: observableRef,
      },
      { autoBind: true },
    );
    host.store.onSettingsChange(({ before, now }) => this.onSettingsChange(before, now));
  }

  get currentETF(): EtfPanel | undefined {
    return this.ETFList.find(({ id }) => id === this.currentId);
  }

  get currentBaseInfo(): EtfInfo | undefined {
    const { market, stkcode } = this.currentETF ?? {};
    return market && stkcode ? this.host.store.getETFBaseInfo(market, stkcode) : undefined;
  }

  /**
   * Undefined when the panel's account is not among those for trading. queryHoldData then reports
   * a fault, and queryETFData leaves out the shareholder rights.
   */
  get account(): KeptAccount | undefined {
    const projectid = this.currentETF?.projectid;
    return this.host.cache.accounts().find((one) => textOf(one.projectid) === projectid);
  }

  get panelData(): PanelData {
    return panelDataOf(this.calcConstituentData);
  }

  /** Whether somebody may order by the prices that are shown. */
  isPriceFresh(): boolean {
    // With the default interval of 3000, prices count up to an age of 3000 + 9000 = 12000. A
    // failed query ends that at once through pricesFault, however young the last prices are.
    return !this.pricesFault && this.host.clock.passed() - this.priced <= this.every + LATE;
  }

  generateETFPanel(id: string, stkcode: string | null = null, market: string | null = null): EtfPanel {
    // The defaults are read when the panel is made; later changes of them reach it through
    // onSettingsChange. The first account in the list is taken.
    const { range_default, buy_default, sale_default } = this.host.store.tradeSetting;
    return {
      ...{ id, stkcode, market, projectid: textOf(this.host.cache.accounts()[0]?.projectid) },
      settings: {
        ...{ count: '1', isSellByAvailableCount: false, isNoBuyOnLimitDown: false, isNoSellOnLimitUp: true },
        ...{ isUseInventory: false, isUsePriceLimit: true, priceRange: range_default },
        ...{ buyType: buy_default.value, buyFloat: '0', sellType: sale_default.value, sellFloat: '0' },
      },
      constituentSettings: {},
    };
  }

  /** One panel for each tag, and that of the active one in front. */
  follow(tags: readonly EtfTag[], active: EtfTag | undefined): void {
    const kept = new Set(tags.map(({ tagId }) => tagId));
    // Removal comes first. If the front panel goes, currentId becomes '' and the comparison at the
    // end brings the active one forward. remove assigns a new array, so this loop still walks the
    // old one undisturbed.
    for (const { id } of this.ETFList) if (!kept.has(id)) this.remove(id);
    for (const { tagId, ofcode, market } of tags) {
      // A panel that exists keeps its ETF, whatever its tag says now; another ETF is set through
      // choose.
      if (!this.ETFList.some(({ id }) => id === tagId)) this.add(tagId, ofcode, market);
    }
    // Without the last comparison each call would begin the front panel anew and throw away its
    // prices.
    if (active && kept.has(active.tagId) && active.tagId !== this.currentId) this.toggle(active.tagId);
  }

  add(id: string, ofcode: string | null, market: string | null): void {
    this.ETFList = [...this.ETFList, this.generateETFPanel(id, ofcode, market)];
  }

  remove(id: string): void {
    this.ETFList = this.ETFList.filter((panel) => panel.id !== id);
    // Only the front panel has loaded data. With currentId empty, initETFPanel finds no ETF, so it
    // just clears the state and reports an empty list.
    if (id !== this.currentId) return;
    this.currentId = '';
    this.initETFPanel('');
  }

  toggle(id: string): void {
    this.currentId = id;
    this.initETFPanel(id);
  }

  /** Another ETF or account in the panel in front. */
  choose(change: Partial<Pick<EtfPanel, 'projectid' | 'stkcode' | 'market'>>): void {
    const { currentETF: panel } = this;
    if (!panel) return;
    // The settings of single constituents belong to one ETF and are dropped with it, while a mere
    // change of account keeps them. A change with stkcode should name the market too, as a missing
    // one counts as different.
    const isOther = 'stkcode' in change && (change.stkcode !== panel.stkcode || change.market !== panel.market);
    this.change({ ...change, ...(isOther && { constituentSettings: {} }) });
    this.initETFPanel(panel.id);
  }

  set(settings: Partial<PanelSettings>): void {
    const { currentETF: panel } = this;
    if (!panel) return;
    this.change({ settings: { ...panel.settings, ...settings } });
    // Calculates from the quotes and holdings at hand, without a new query.
    this.updateCalcConstituentData();
  }

  setConstituent(row: Pick<ConstituentRow, 'kid' | 'stkcode'>, setting: ConstituentSetting): void {
    const { currentETF: panel } = this;
    if (!panel) return;
    for (const [name, value] of Object.entries(setting)) {
      // Read before the change below, so that the log has the old value beside the new one.
      const before = panel.constituentSettings[row.kid]?.[name as keyof ConstituentSetting];
      const what = name.startsWith('lock') ? `[lock][${row.stkcode}][${name}]` : `[${name}][${row.stkcode}]`;
      processLog.info(`[ETF套利][table]${what}${before ?? ''} changeTo ${value}`);
    }
    // Merged over what is there: setting lockBuy leaves a buyType of the same constituent alone.
    const own = { ...panel.constituentSettings[row.kid], ...setting };
    this.change({ constituentSettings: { ...panel.constituentSettings, [row.kid]: own } });
    this.updateCalcConstituentRow(row.kid);
  }

  /** Nobody looks at the window, or somebody does again. */
  see(isSeen: boolean): void {
    if (isSeen === this.isSeen) return;
    this.isSeen = isSeen;
    // Stops the next refresh as well as the next retry. A query under way finishes, and sees
    // isSeen before it sets a timer.
    this.timer.dispose();
    // While isInit holds, queryETFData is still running and goes on to the refresh by itself.
    if (!isSeen || this.isInit) return;
    // With constituents at hand only prices and holdings are asked for; after a failed load the
    // whole query starts again.
    if (this.currentETFConstituent.length) void this.handleRefreshData(this.currentId);
    else if (this.fault) void this.queryETFData(this.currentId);
  }

  initETFPanel(id: string, keep = true): void {
    this.timer.dispose();
    this.begunWith = this.dayOfEtf;
    this.watching.dispose();
    this.watching = nothing;
    // Has to come before subscribeQuote and queryETFData, which remember the number. Callbacks and
    // answers with an older one are ignored from here on.
    this.round++;
    this.quotations = new Map();
    this.holdData = new Map();
    this.priced = Number.NEGATIVE_INFINITY;
    this.currentETFQuote = undefined;
    this.currentETFConstituent = [];
    this.calcConstituentData = [];
    this.pricedAt = undefined;
    this.quoteFault = '';
    this.fault = '';
    this.pricesFault = '';
    // nobody orders by them before they are there
    this.heldFault = HELD_UNKNOWN;
    this.isInit = false;
    if (!keep) this.constituentData.clear();
    // Fired after everything is cleared, so listeners that read the store now find no rows of the
    // former panel.
    this.beginnings.fire();
    if (!this.currentBaseInfo) {
      this.constituentChanges.fire([]);
      return;
    }
    this.isInit = true;
    this.subscribeQuote();
    void this.queryETFData(id);
  }

  /** The firm has told of its ETFs anew: another day has other constituents. */
  followDay(): void {
    // The key holds the ETF's updatedate, so a new one starts the panel again, while news that
    // leaves market, ofcode and updatedate alone disturbs nothing.
    if (this.currentId && this.begunWith !== this.dayOfEtf) this.initETFPanel(this.currentId);
  }

  async queryETFData(id: string): Promise<void> {
    // Taken before the first await; afterwards the getters may speak of another panel.
    const [etf, account, round] = [this.currentBaseInfo, this.account, this.round];
    if (!etf) return;
    try {
      const rows = await this.queryETFConstituent(etf);
      // Awaited before the rows are set, because calculated looks up each stock in the cache
      // without waiting.
      await this.queryCurrentStockInfo(rows);
      // Runs beside the rest and before the round is checked: its result is kept by account, not
      // by panel, and it catches its own failure.
      if (account) void this.queryShareholderAuth(account);
      if (round !== this.round) return;
      runInAction(() => {
        this.isInit = false;
        this.fault = '';
        this.currentETFConstituent = rows;
      });
      // Told before prices are there, so listeners get the raw constituents and not calculated
      // rows.
      this.constituentChanges.fire(rows);
      // Failed queries for prices or holdings end in their own fault texts, so they don't lead to
      // the retry below.
      await this.handleRefreshData(id);
    } catch (error) {
      if (round !== this.round) return;
      processLog.error('[ETF套利] the constituents did not come', etf.ofcode, error);
      runInAction(() => {
        this.isInit = false;
        this.fault = `成分券加载失败${error instanceof Error && error.message ? `：${error.message}` : ''}`;
      });
      this.timer.dispose();
      // Out of sight no retry is set; see starts the query when somebody looks again.
      if (this.isSeen) this.timer = this.host.clock.after(AGAIN, () => void this.queryETFData(id));
    }
  }

  /** Asks once a day, as issuers name them anew. */
  async queryETFConstituent(etf: EtfInfo): Promise<readonly TradeRow[]> {
    const key = [etf.market, etf.ofcode, etf['updatedate']].map(textOf).join(':');
    const known = this.constituentData.get(key);
    if (known) return known;
    const rows = await queryConstituents(this.host.ask, etf);
    // An empty answer isn't kept, so the next call asks again instead of showing an ETF without
    // constituents until its updatedate changes.
    if (rows.length) this.constituentData.set(key, rows);
    return rows;
  }

  /** Asks for prices and holdings, and again when the answers are there. */
  async handleRefreshData(id: string): Promise<void> {
    const { round } = this;
    // The timer starts only after both answers, so a slow one delays the next refresh rather than
    // overlapping with it.
    await Promise.all([this.queryETFConstituentQuotation(id), this.queryHoldData(id)]);
    if (round !== this.round) return;
    // Hiding and showing the window can leave two refreshes under way. Each disposes the timer
    // before setting its own, so one remains.
    this.timer.dispose();
    if (!this.isSeen) return;
    // The interval is read anew each time, so a changed system parameter counts from the next
    // refresh.
    this.timer = this.host.clock.after(this.every, () => void this.handleRefreshData(this.currentId));
  }

  /** Whether the answer counts. */
  async queryETFConstituentQuotation(id: string): Promise<boolean> {
    const { ask, store, clock } = this.host;
    const [etf, round] = [this.currentBaseInfo, this.round];
    if (!etf) return false;
    try {
      const rows = await queryQuotations(ask, etf);
      if (round !== this.round || id !== this.currentId) return false;
      // others of the window read them, too
      for (const row of rows) store.updateStock(textOf(row['market']), textOf(row['stkcode']), row);
      // what isn't among them has no price any more
      this.quotations = new Map(rows.map((row) => [`${row['market']}:${row['stkcode']}`, row as CachedQuote]));
      // Age is measured by passed(), while pricedAt takes now() for display; isPriceFresh uses
      // only the former.
      this.priced = clock.passed();
      runInAction(() => {
        // what is shown is as new as it says: the other answer may take its time
        this.updateCalcConstituentData();
        this.pricesFault = '';
        this.pricedAt = clock.now();
      });
      return true;
    } catch (error) {
      // The old quotations stay and the rows go on showing them; the fault is what makes
      // isPriceFresh false.
      if (round === this.round) this.tellFault('pricesFault', '成分券行情中断', error);
      return false;
    }
  }

  async queryHoldData(id: string): Promise<boolean> {
    const [etf, account, round] = [this.currentBaseInfo, this.account, this.round];
    if (!etf) return false;
    try {
      // Thrown inside the try so that a missing account appears as heldFault like a failed query.
      // The refresh then goes on and looks for the account again.
      if (!account) throw new Error('请选择可交易的账户');
      // Reads the constituents as they are now, so queryETFData sets them before the first
      // refresh.
      const held = await queryHeld(this.host.ask, etf, account, this.currentETFConstituent);
      if (round !== this.round || id !== this.currentId) return false;
      this.holdData = held;
      runInAction(() => {
        this.updateCalcConstituentData();
        this.heldFault = '';
      });
      return true;
    } catch (error) {
      if (round === this.round) this.tellFault('heldFault', '成分券持仓查询失败', error);
      return false;
    }
  }

  async queryCurrentStockInfo(rows: readonly TradeRow[]): Promise<void> {
    await this.host.cache.getStocksAsync(
      rows.map((row) => ({ market: textOf(row['market']), stkcode: textOf(row['stkcode']) })),
    );
  }

  async queryShareholderAuth(account: KeptAccount): Promise<void> {
    const projectid = textOf(account.projectid);
    // One successful answer for each account is enough. A failure stores nothing, so the next load
    // asks again.
    if (this.shareholderAuth.has(projectid)) return;
    try {
      this.shareholderAuth.set(projectid, await queryHolderRights(this.host.ask, account));
    } catch (error) {
      processLog.warn('[ETF套利] the rights of shareholder cards did not come', projectid, error);
    }
  }

  subscribeQuote(): void {
    const { currentBaseInfo: etf, round } = this;
    if (!etf) return;
    // round is the number at subscription. The check in both callbacks keeps a late quote or fault
    // from showing in the panel that came after.
    const isNow = () => round === this.round;
    this.watching = this.host.follow(
      { market: etf.market, stkcode: etf.etfcode0 },
      (quote) =>
        runInAction(() => {
          if (!isNow()) return;
          this.currentETFQuote = quote;
          this.quoteFault = '';
        }),
      (fault) =>
        runInAction(() => {
          if (isNow()) this.quoteFault = fault;
        }),
    );
  }

  updateCalcConstituentData(): void {
    // Runs after each answer and each change of settings; a constituent without quote or holding
    // still gets its row.
    this.take(this.currentETFConstituent.map((row) => this.calculated(row)));
  }

  updateCalcConstituentRow(key: string): void {
    const constituent = this.currentETFConstituent.find(({ market, stkcode }) => `${market}:${stkcode}` === key);
    if (!constituent) return;
    const row = this.calculated(constituent);
    // Before any rows are calculated this maps an empty list and changes nothing; the setting is
    // stored already and counts in the first calculation.
    this.take(this.calcConstituentData.map((one) => (one.kid === key ? row : one)));
  }

  /** Only what the user has changed: the rest stays as each panel has it. */
  onSettingsChange(before: TradeSetting, now: TradeSetting): void {
    const changed = new Set(changedFields(before, now));
    const ways = {
      ...(changed.has('buy_default') && { buyType: now.buy_default.value }),
      ...(changed.has('sale_default') && { sellType: now.sale_default.value }),
    };
    const settings = { ...ways, ...(changed.has('range_default') && { priceRange: now.range_default }) };
    this.ETFList = this.ETFList.map((panel) => ({
      ...panel,
      settings: { ...panel.settings, ...settings },
      constituentSettings: Object.fromEntries(
        Object.entries(panel.constituentSettings).map(([key, own]) => {
          // Replaces only a way that the constituent has of its own. If buy_default changes, {
          // buyType, lockBuy } gets the new buyType and keeps its lock, while { lockBuy } gains no
          // buyType.
          const taken = Object.entries(ways).filter(([name]) => own[name as keyof ConstituentSetting] !== undefined);
          return [key, { ...own, ...Object.fromEntries(taken) }];
        }),
      ),
    }));
    this.updateCalcConstituentData();
  }

  private get dayOfEtf(): string {
    const etf = this.currentBaseInfo;
    return [etf?.market, etf?.ofcode, etf?.['updatedate']].map(textOf).join(':');
  }

  private get every(): number {
    const { cache } = this.host;
    // Text such as '5000' gives 5000; '' and '0' both give 0 and fall back to EVERY.
    return Number(cache.sysParamValue(SYS_PARAMS.ETF_ARBITRAGE_CONSTITUENT_REFRESH_DURATION)) || EVERY;
  }

  private change(change: Partial<EtfPanel>): void {
    // Puts a new object in a new list, since ETFList is observed by reference only. Other panels
    // keep their identity.
    this.ETFList = this.ETFList.map((panel) => (panel.id === this.currentId ? { ...panel, ...change } : panel));
  }

  private calculated(constituent: TradeRow): ConstituentRow {
    const { cache } = this.host;
    // Without a front panel the defaults serve, so that the calculation needs no case of its own.
    const { settings, constituentSettings = {} } = this.currentETF ?? this.generateETFPanel('');
    const [market, stkcode] = [textOf(constituent['market']), textOf(constituent['stkcode'])];
    // Has to be built like the keys of quotations and holdData, or quote and holding come out
    // undefined.
    const key = `${market}:${stkcode}`;
    return constituentRow(constituent, settings, {
      ...{ stock: cache.stock(market, stkcode), quote: this.quotations.get(key), held: this.holdData.get(key) },
      ...{ setting: constituentSettings[key] ?? {}, rate: rateOf(cache, market) },
    });
  }

  /** Rows that say the same stay the same. */
  private take(rows: readonly ConstituentRow[]): void {
    // The kids have to differ from one another: a repeated one makes the list longer than this
    // map, and each call would then report another list.
    const known = new Map(this.calcConstituentData.map((row) => [row.kid, row]));
    const kept = rows.map((row) => {
      const before = known.get(row.kid);
      // Keeping the old object lets the comparison below, and whoever holds the row, tell by
      // reference that nothing changed.
      return before && isSame(before, row) ? before : row;
    });
    const changed = kept.filter((row) => known.get(row.kid) !== row);
    // From a, b to a, c the length stays 2, but c is unknown, so the list is another one. The same
    // rows in another order are neither changed nor other, and the old order stays.
    const isOther = kept.length !== known.size || kept.some(({ kid }) => !known.has(kid));
    if (!changed.length && !isOther) return;
    this.calcConstituentData = kept;
    // Listeners get one of the two events, not both: for another list they have to read all rows
    // again.
    if (isOther) this.beginnings.fire();
    else this.rowChanges.fire(changed);
  }

  private tellFault(name: 'pricesFault' | 'heldFault', what: string, error: unknown): void {
    processLog.warn('[ETF套利]', what, error);
    runInAction(() => {
      // An error with a message is added after a colon, as in 成分券行情中断：timeout; without one the
      // text stands alone.
      this[name] = `${what}${error instanceof Error && error.message ? `：${error.message}` : ''}`;
    });
  }
}

/**
 * Compares field by field with ===, so a nested object made anew, or NaN, counts as a change. Only
 * names in the new row are looked at.
 */
const isSame = (one: TradeRow, other: TradeRow) => Object.keys(other).every((name) => one[name] === other[name]);
