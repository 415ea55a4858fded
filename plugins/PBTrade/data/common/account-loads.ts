import {
  type Ask,
  accountBusiFlag,
  CashType,
  type Clock,
  type Disposable,
  Emitter,
  PBDicts as F,
  ftHedgeFlag,
  futuresPositionLimitOf,
  Limiter,
  marketType,
  numberOf,
  PB_LBM,
  PublicCreditCash,
  processLog,
  sleep,
  storeEvent,
  Throttler,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { Asset } from './account';
import type { TradeCacheStore } from './trade-cache-store';

export interface AccountLoadsHost {
  readonly clock: Clock;
  readonly cache: TradeCacheStore;
  readonly ask: Ask;
  /** Hears of a topic that the firm only pushes to those who ask for it. */
  subscribeTopic(topic: string): Disposable;
  /** Reads the user's accounts anew, with what they may do. */
  refreshAccounts(): Promise<{ errcode: number; errmsg: string }>;
  /** Has the firm asked whether it still tells of all that it is asked for. */
  checkPushes(): void;
  /**
   * What the user has of these begins now: the login told of his other accounts alone. There may be none of them, and he
   * may trade others that he only looked at before.
   */
  addAccounts(accounts: readonly Asset[]): void;
  /** These were taken from the user: what he has seen of them stays as it was then. */
  loseAccounts(accounts: readonly Asset[]): void;
  /** He still sees these, and may not trade them any more. */
  barAccounts(accounts: readonly Asset[]): void;
}

/** A user may have hundreds of accounts. */
const AT_ONCE = 4;
/** Of reading the accounts, or a list of one. A firm that is busy for longer has other troubles. */
const TRIES = 20;
const PAUSE = 30_000;
const exchanges = [marketType.sh, marketType.sz];
/** Stands for an account: some may have changed while there was no line. */
const NOBODY_KNOWS = '0';

const idOf = ({ projectid }: Asset) => textOf(projectid);
/** Its user may trade it, and not only look at it. */
const isOpen = ({ operflag }: TradeRow) => textOf(operflag) !== '0';

/** Loads what belongs to an account by its kind: collateral and targets of credit accounts, margins of futures ones. */
export class AccountLoads {
  private readonly requests = new Limiter(AT_ONCE);
  /** The firm tells of several accounts at once, each by itself: what comes while they are read is read together. */
  private readonly refreshes = new Throttler();
  private creditCash: Disposable | undefined;
  private readonly loads = new Emitter<Asset>();
  /** What an account may trade on credit is another now. */
  readonly onCreditLists = this.loads.event;
  /** Taken from the user since his login, or he only looks at them since then. */
  private readonly barred = new Set<string>();

  /** Settles when all lists that were asked for have come, or not. */
  settled: Promise<void> = Promise.resolve();

  constructor(private readonly host: AccountLoadsHost) {}

  /** The account was taken from the user since his login, or the right to trade it: the firm refuses all that he asks for it. */
  isBarred(projectid: unknown): boolean {
    return this.barred.has(textOf(projectid));
  }

  /** Of the accounts, or of one of them that has changed. */
  setUp(accounts: readonly Asset[] = this.host.cache.getAsset(), changed?: unknown): Promise<void> {
    const load = this.loadAll(accounts, changed);
    this.settled = Promise.allSettled([this.settled, load]).then(() => {});
    return load;
  }

  private async loadAll(accounts: readonly Asset[], changed: unknown): Promise<void> {
    const own =
      changed === undefined ? accounts : accounts.filter(({ projectid }) => textOf(projectid) === textOf(changed));
    const isReset = changed !== undefined;
    const usable = own.filter((account) => !account.isUnavailable());
    // without its margins nothing can be said of an order; lists of collateral take longer, and can wait
    const futures = usable.filter(({ busiflag }) => busiflag === accountBusiFlag.futures);
    const margins = futures.map((account) => this.insist(() => this.loadMargins(account)));
    await Promise.all([
      ...margins,
      ...usable.map(async (account) => {
        if (!account.isCreditAsset()) return;
        this.creditCash ??= this.host.subscribeTopic(PublicCreditCash);
        await Promise.all([
          this.insist((isLate) => this.loadCollateral(account, isReset || isLate)),
          this.insist((isLate) => this.loadTargets(account, isReset || isLate)),
          this.insist(() => this.loadCreditRates(account)),
        ]);
      }),
    ]);
  }

  /**
   * What doesn't come is asked for again: before the next morning nobody else would, and the account could trade nothing that
   * hangs on it, or by what held before. Who waits for the load waits for the first answer alone.
   */
  private async insist(load: (isLate: boolean) => Promise<boolean>): Promise<void> {
    const again = async () => {
      for (let tries = 1; tries < TRIES; tries++) {
        await sleep(this.host.clock, PAUSE);
        if (await load(true)) return;
      }
    };
    if (!(await load(false))) void again();
  }

  /** What the firm says has changed: a kind of data, by the function that loads it, and whose it is. */
  async changed(funcid: number, projectid: unknown): Promise<unknown> {
    const { cache } = this.host;
    if (funcid === PB_LBM.CACHE_ASSET) return this.refresh(projectid);
    if (funcid === PB_LBM.CACHE_STKHOLDER) return this.loadShareholders();
    const account = cache.asset(projectid);
    if (!account) return;
    if (funcid === PB_LBM.QUERY_TARGET_STOCK_RATE_INFO) return this.insist(() => this.loadCreditRates(account));
    if (funcid === PB_LBM.QUERY_TARGET_STOCK_INFO) return this.insist(() => this.loadTargets(account, true));
    if (funcid === PB_LBM.QUERY_CLTRL_INFO) return this.insist(() => this.loadCollateral(account, true));
    if (funcid === PB_LBM.QUERY_FUTURES_MARGIN) return this.insist(() => this.loadMargins(account));
  }

  /** Both lists of a credit account once more. False when one of them didn't come: the old one holds. */
  async reloadCreditLists(account: Asset): Promise<boolean> {
    const lists = [this.loadCollateral(account, true), this.loadTargets(account, true)];
    return (await Promise.all(lists)).every(Boolean);
  }

  async loadCollateral(account: Asset, isReset = false): Promise<boolean> {
    const { cache } = this.host;
    const rows = await this.ofExchanges(PB_LBM.QUERY_CLTRL_INFO, account, 'queryCltrlInfo err: ');
    if (!rows) return false;
    account.setCollateral(rows);
    cache.emit(storeEvent.CollateralChange);
    this.loads.fire(account);
    if (isReset) cache.emit(storeEvent.AssetChange, cache.getAsset());
    return true;
  }

  /** What can be borrowed of a security is pushed as it changes, but for what is left of another day. */
  async loadTargets(account: Asset, isReset = false, isAnotherDay = false): Promise<boolean> {
    const { cache } = this.host;
    const rows = await this.ofExchanges(PB_LBM.QUERY_TARGET_STOCK_INFO, account, '[queryTargetStock]');
    if (!rows) return false;
    for (const row of rows) {
      for (const rate of ['rzmarginrate', 'rqmarginrate']) row[rate] = numberOf(row[rate]);
      const [pathtype, market, stkcode] = [F.FN_PATHTYPE, F.FN_MARKET, F.FN_STKCODE].map((field) => textOf(row[field]));
      if (!isAnotherDay && cache.getCreditCashPublicByMarketCode(pathtype!, market!, stkcode!)) continue;
      cache.setCreditCashPublic(pathtype!, market!, stkcode!, {
        ...{ [F.FN_PATHTYPE]: pathtype, [F.FN_MARKET]: market, [F.FN_STKCODE]: stkcode },
        [F.FN_CASH_TYPE]: CashType.NORMAL_CASH,
        [F.FN_SLO_STATUS]: row['creditstkctrl'],
        [F.FN_ENABLE_QTY]: row['enable_qty'],
      });
    }
    account.setTargetStocks(rows);
    this.loads.fire(account);
    if (isReset) cache.emit(storeEvent.AssetChange, cache.getAsset());
    return true;
  }

  async loadCreditRates({ projectid }: Asset): Promise<boolean> {
    const rows = await this.load(PB_LBM.QUERY_TARGET_STOCK_RATE_INFO, { projectid }, '[queryTargetStockRate]');
    const account = this.host.cache.asset(projectid);
    if (account && rows?.[0]) account.creditRates = rows[0];
    return rows !== undefined;
  }

  /** What counts as collateral, and what may be traded on credit. It throws when some of it didn't come: the day before's holds. */
  async renewCreditLists(): Promise<void> {
    const credit = this.host.cache.getAsset().filter((account) => !account.isUnavailable() && account.isCreditAsset());
    const loads = credit.flatMap((account) => [
      this.loadCollateral(account),
      this.loadTargets(account, false, true),
      this.loadCreditRates(account),
    ]);
    if (!(await Promise.all(loads)).every(Boolean)) throw new Error('some credit lists are those of the day before');
  }

  /** Exchanges ask for more before holidays. It throws when some of it didn't come: the day before's holds. */
  async renewMargins(): Promise<void> {
    const usable = this.host.cache.getAsset().filter((account) => !account.isUnavailable());
    const futures = usable.filter(({ busiflag }) => busiflag === accountBusiFlag.futures);
    const loaded = await Promise.all(futures.map((account) => this.loadMargins(account)));
    if (!loaded.every(Boolean)) throw new Error('some margins are those of the day before');
  }

  async loadMargins({ projectid }: Asset): Promise<boolean> {
    const { cache } = this.host;
    const hedgeflag = Object.values(ftHedgeFlag).join();
    const params = { projectid, market: '', stkcode: '', hedgeflag };
    const rows = await this.load(PB_LBM.QUERY_FUTURES_MARGIN, params, '[Trade.queryFtMargin]');
    for (const row of rows ?? []) {
      const { projectid: of, market, stkcode } = row;
      if (of && market && stkcode) {
        cache.futuresMargins.set(`${of}:${market}:${stkcode}`, { ...row, ...futuresPositionLimitOf(row) });
      }
    }
    if (rows) cache.emit(storeEvent.FtMarginChange, cache.futuresMargins);
    return rows !== undefined;
  }

  loadShareholders(): Promise<void> {
    return this.insist(async () => {
      const rows = await this.load(PB_LBM.CACHE_STKHOLDER, {}, '[queryStkholder]');
      if (rows) this.host.cache.setStkholder(rows);
      return rows !== undefined;
    });
  }

  /** Who may do what, and whose account has been activated since the login. */
  private async refresh(projectid: unknown): Promise<void> {
    const { cache, checkPushes } = this.host;
    const usable = new Set(cache.getAsset().flatMap((one) => (one.isUnavailable() ? [] : one.projectid)));
    const read = async () => {
      const isRead = await this.readAccounts();
      // one that was taken from the user and is his again looks as before
      checkPushes();
      return isRead;
    };
    if (!(await this.refreshes.queue(read))) return;
    const accounts = cache.getAsset();
    // the lists of the others are long, and hold for the day
    if (textOf(projectid) === NOBODY_KNOWS) await this.setUp(accounts.filter((one) => !usable.has(one.projectid)));
    else await this.setUp(accounts, projectid);
  }

  /** False when they didn't come. */
  private async readAccounts(): Promise<boolean> {
    const { clock, cache, refreshAccounts } = this.host;
    let before = this.known();
    let hasCome = false;
    // the firm says only once that they have changed
    for (let tries = 0; tries < TRIES; tries++) {
      if (tries > 1) await sleep(clock, PAUSE);
      const { errcode, errmsg } = await refreshAccounts();
      // the switches of their products may be missing, and come later
      if (!errcode || cache.getAsset() !== before.accounts) {
        this.tellChanges(before);
        before = this.known();
        hasCome = true;
      }
      if (!errcode) return true;
      processLog.error('[qryCacheAsset]', errcode, errmsg);
    }
    return hasCome;
  }

  /** An account that stays is the same object afterwards, so what may change of it is noted. */
  private known() {
    const accounts = this.host.cache.getAsset();
    const open = new Set(accounts.filter(isOpen).map(idOf));
    return { accounts, open, rights: new Map(accounts.map((account) => [account.projectid, account.algoright])) };
  }

  private tellChanges({ accounts: had, open, rights }: ReturnType<AccountLoads['known']>): void {
    const { cache, addAccounts, loseAccounts, barAccounts } = this.host;
    const accounts = cache.getAsset();
    for (const { projectid, algoright } of accounts) {
      const old = rights.get(projectid);
      if (old !== algoright) processLog.info('[PBCS][shouldUpdateAlgoright]', projectid, old, algoright);
    }
    const added = accounts.filter(({ projectid }) => !rights.has(projectid));
    // the login told of the others' cards alone
    if (added.length) void this.loadShareholders();
    addAccounts(added);
    const lost = had.filter(({ projectid }) => !cache.asset(projectid));
    const barred = accounts.filter((account) => open.has(idOf(account)) && !isOpen(account));
    for (const account of accounts) {
      if (isOpen(account)) this.barred.delete(idOf(account));
      else if (open.has(idOf(account))) this.barred.add(idOf(account));
    }
    for (const account of lost) this.barred.add(idOf(account));
    if (lost.length) loseAccounts(lost);
    if (barred.length) barAccounts(barred);
    cache.emit(storeEvent.AssetChange, accounts);
  }

  /** Of both exchanges, or nothing when one of them is missing: half a list would forbid what is allowed. */
  private async ofExchanges(funcid: number, { projectid }: Asset, name: string): Promise<TradeRow[] | undefined> {
    const lists = await Promise.all(exchanges.map((market) => this.load(funcid, { projectid, market }, name)));
    return lists.every((rows) => rows !== undefined) ? (lists as TradeRow[][]).flat() : undefined;
  }

  private load(funcid: number, params: object, name: string): Promise<TradeRow[] | undefined> {
    return this.requests.queue(async () => {
      const { errcode, errmsg, data } = await this.host.ask(funcid, params);
      if (errcode === 0) return data;
      processLog.error(name, params, errcode, errmsg);
      return undefined;
    });
  }
}
