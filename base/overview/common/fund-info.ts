import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import { answerFault, type Told } from '../../backend/common/ask';
import type { Day } from '../../core/common/calendar';
import type { Clock } from '../../core/common/clock';
import { type Disposable, Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { throttle } from '../../core/common/throttle';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { AdminAccount } from '../../core/common/vocabulary/enums';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { amountOf } from './asset-classes';
import { type FundOverviewApi, QueryType } from './overview-api';
import { type Period, rangeOf, ThisMonth } from './periods';

export interface Settings {
  get(key: string): unknown;
  set(key: string, value: unknown, save?: boolean): unknown;
}

export interface FundAccount {
  readonly projectid: unknown;
  readonly fundid: unknown;
  readonly fundacct: unknown;
}

export interface OverviewHost {
  readonly clock: Clock;
  readonly api: FundOverviewApi;
  /** Has a counter tell the firm of an account. */
  sync(request: TradeRow): Promise<Told>;
  today(): Day;
  isTradeDay(day: Day): boolean;
  /** The user's. */
  accounts(): readonly FundAccount[];
  serverGroupOf(projectid: unknown): unknown;
  user(): { uid: unknown; rights: readonly string[]; orgs: readonly TradeRow[] };
  /** Seconds between two rounds to the counters. */
  refreshInterval(): number;
  /** Of the user alone. */
  readonly settings: Settings;
}

/** How the total has moved since it was asked for before. */
export type Difference = 'rise' | 'low' | 'equal';
export interface Product extends TradeRow {
  readonly fundid: unknown;
  readonly diffVal: Difference;
}

const ACTIVE = 'activeAsset';
const SIGNS = 'signColors';
const TICK = 500;
const TICKS = 3;
/** Of users who see accounts that they don't trade. */
const SEES_MORE = ['22', '26'];

/** Whether the counters are asked how this user's accounts stand. */
export const isSynced = ({ uid, rights }: ReturnType<OverviewHost['user']>): boolean =>
  textOf(uid) !== AdminAccount.id && !SEES_MORE.some((id) => rights.includes(id));

/** What the user's products are worth, and the one that he looks at. */
export class FundOverviewInfo {
  assets: readonly Product[] = [];
  activeAsset: Product | undefined = undefined;
  isLoading = false;
  /** Of each product whose own figures didn't come why not; of all under "". */
  private faults: ReadonlyMap<string, string> = new Map();
  /** When the firm told them. */
  toldAt: number | undefined = undefined;
  assetTimeType: Period = ThisMonth;
  organValue: unknown = undefined;
  signColors: Readonly<Record<string, string>> = {};
  /** Of each product the last period that was asked for. */
  assetsFlowData: ReadonlyMap<string, { period: Period; flow?: TradeRow; fault: string }> = new Map();
  private asked = 0;
  private askedAt = Number.NEGATIVE_INFINITY;
  private readonly askedOf = new Map<string, number>();
  private flowsAsked = 0;
  private hasBegun = false;
  private readonly loaded = new Emitter<void>();
  /** The products are there. */
  readonly onLoadFinish = this.loaded.event;
  private readonly fundChanged = new Emitter<unknown>();
  /** Another product is looked at, or its figures were asked for anew. */
  readonly onChangeFundid = this.fundChanged.event;
  private sync: (fundid: unknown) => void;

  constructor(private readonly host: OverviewHost) {
    makeObservable<this, 'faults'>(this, {
      ...{ assets: observableRef, activeAsset: observableRef, isLoading: observableRef, faults: observableRef },
      ...{ toldAt: observableRef, assetTimeType: observableRef, organValue: observableRef, signColors: observableRef },
      ...{ assetsFlowData: observableRef, isFundEmpty: computed, clearAllData: action, fault: computed },
    });
    this.sync = this.throttled();
  }

  /** Why the figures are missing, or are no newer than they are. */
  get fault(): string {
    return this.faults.values().next().value ?? '';
  }

  get isFundEmpty(): boolean {
    return !this.activeAsset;
  }

  getOrgList(): { value: unknown; label: string }[] {
    return this.host.user().orgs.map(({ orgid, orgname }) => ({ value: orgid, label: `${orgid} ${textOf(orgname)}` }));
  }

  /**
   * Loads the products once the first counter has told the firm how its accounts stand, or a second and a half later. Only
   * the first call does: what is there is asked for anew by `queryFundInfo`.
   */
  queryFundAuthority(): void {
    if (this.hasBegun) return;
    this.hasBegun = true;
    runInAction(() => {
      this.isLoading = true;
      this.organValue = this.getOrgList()[0]?.value;
      this.signColors = Object(this.host.settings.get(SIGNS)) as Record<string, string>;
    });
    const accounts = this.host.accounts();
    let timer: Disposable | undefined;
    const load = () => {
      if (!timer) return;
      timer.dispose();
      timer = undefined;
      void this.queryFundInfo();
    };
    timer = this.host.clock.after(TICK * TICKS, load);
    if (!accounts.length || !isSynced(this.host.user())) return;
    void this.host.api.queryFundAuthority(accounts.map(({ fundacct }) => fundacct)).then((isTold) => isTold && load());
  }

  /** All of them anew, unless they were asked for since. Whoever comes back sees nothing old. */
  refreshAfter(ms: number): void {
    if (this.hasBegun && !this.isLoading && this.host.clock.passed() - this.askedAt > ms) void this.queryFundInfo();
  }

  /** All of them. The product that the user looked at last is looked at again, if it is still his. */
  async queryFundInfo(): Promise<void> {
    const turn = ++this.asked;
    this.askedAt = this.host.clock.passed();
    runInAction(() => {
      this.isLoading = true;
    });
    const orgid = textOf(this.organValue);
    const { errcode, errmsg, data } = await this.host.api.queryFundOverview(0, QueryType.assets, { orgid });
    if (turn !== this.asked) return;
    runInAction(() => {
      this.isLoading = false;
      this.faults = errcode ? new Map([['', errmsg || `查询失败[${errcode}]`]]) : new Map();
      if (errcode) return;
      const known = new Map(this.assets.map((product) => [textOf(product.fundid), product]));
      const told = new Map<string, Product>();
      for (const row of data) {
        const id = textOf(row['fundid']);
        if (!told.has(id)) told.set(id, compared(row, known.get(id)));
      }
      this.assets = [...told.values()];
      this.toldAt = this.host.clock.now();
    });
    if (errcode) return processLog.error('[fundoverview] the products are not there', errcode, errmsg);
    this.loaded.fire();
    const last = textOf(this.activeAsset?.fundid ?? Object(this.host.settings.get(ACTIVE)).fundid);
    const before = this.activeAsset;
    this.setActiveAsset(this.assets.find(({ fundid }) => textOf(fundid) === last) ?? this.assets[0]);
    // what came and went is as old as the figures were
    if (before && textOf(before.fundid) === textOf(this.activeAsset?.fundid)) void this.queryAssetFlow(true);
  }

  /** Only its number is kept. */
  setActiveAsset(product: Product | undefined): void {
    const isSame = product && textOf(product.fundid) === textOf(this.activeAsset?.fundid);
    runInAction(() => {
      this.activeAsset = product;
    });
    if (!product || isSame) return;
    this.host.settings.set(ACTIVE, { fundid: product.fundid }, true);
    void this.refreshData(product.fundid, true);
    void this.queryAssetFlow();
  }

  /** Asks for a product anew, and has the counters tell the firm of its accounts: throttled, at most once in a while. */
  async refreshData(fundid: unknown, isThrottled = false): Promise<void> {
    const refreshed = this.refreshFundInfo(fundid);
    if (isThrottled) this.sync(fundid);
    else void this.syncAccounts(fundid, true);
    this.fundChanged.fire(fundid);
    await refreshed;
  }

  async refreshFundInfo(fundid: unknown): Promise<void> {
    const [turn, id] = [this.asked, textOf(fundid)];
    const own = (this.askedOf.get(id) ?? 0) + 1;
    this.askedOf.set(id, own);
    const { errcode, errmsg, data } = await this.host.api.queryFundOverview(fundid, QueryType.assets, {
      orgid: textOf(this.organValue),
    });
    // the whole list is newer, or a later question about this one
    if (turn !== this.asked || own !== this.askedOf.get(id)) return;
    const faults = new Map(this.faults);
    faults.delete(id);
    if (errcode) {
      processLog.error('[fundoverview] the figures are those of before', fundid, errcode, errmsg);
      faults.set(id, errmsg || `查询失败[${errcode}]`);
    }
    runInAction(() => {
      this.faults = faults;
      if (errcode) return;
      this.assets = this.assets.map((product) => {
        const row = data.find((one) => textOf(one['fundid']) === textOf(product.fundid));
        return row ? compared({ ...product, ...row }, product) : product;
      });
      this.activeAsset = this.assets.find((product) => textOf(product.fundid) === textOf(this.activeAsset?.fundid));
    });
  }

  changeTimeType(period: Period): void {
    runInAction(() => {
      this.assetTimeType = period;
    });
    void this.queryAssetFlow();
  }

  /** What came and went in the period. One that is there isn't asked for again, unless it has to be. */
  async queryAssetFlow(isForced = false): Promise<void> {
    const { activeAsset, assetTimeType: period, host } = this;
    if (!activeAsset) return;
    const id = textOf(activeAsset.fundid);
    const known = this.assetsFlowData.get(id);
    if (!isForced && known?.period === period && !known.fault) return;
    const turn = ++this.flowsAsked;
    const range = rangeOf(period, host.today(), host.isTradeDay);
    const { errcode, errmsg, data } = await host.api.queryFundOverview(activeAsset.fundid, QueryType.flow, range);
    // another product or period is looked at meanwhile
    if (turn !== this.flowsAsked) return;
    const [flow] = data;
    if (!errcode && !flow && known?.period === period && !known.fault) return;
    runInAction(() => {
      const fault = errcode ? errmsg || `查询失败[${errcode}]` : '';
      this.assetsFlowData = new Map(this.assetsFlowData).set(id, { period, ...(flow && { flow }), fault });
    });
  }

  /** Marks a product with a colour; "" takes the mark away. */
  changeSign(fundid: unknown, colour: string): void {
    runInAction(() => {
      this.signColors = { ...this.signColors, [textOf(fundid)]: colour };
    });
    this.host.settings.set(SIGNS, this.signColors, true);
  }

  /** What another organisation has is none of this one's, also when nothing is heard of it. */
  changeOrg(orgid: unknown): void {
    runInAction(() => {
      Object.assign(this, { organValue: orgid, assets: [], activeAsset: undefined, toldAt: undefined });
    });
    void this.queryFundInfo();
  }

  /** Another user's are none of his. */
  clearAllData(): void {
    this.asked++;
    this.flowsAsked++;
    this.hasBegun = false;
    this.assets = [];
    this.activeAsset = undefined;
    this.isLoading = false;
    this.faults = new Map();
    this.toldAt = undefined;
    this.assetsFlowData = new Map();
    this.sync = this.throttled();
  }

  private throttled(): (fundid: unknown) => void {
    const { clock, refreshInterval } = this.host;
    let run: ((fundid: unknown) => void) | undefined;
    // how long is known after the login only
    return (fundid) => {
      run ??= throttle((id: unknown) => void this.syncAccounts(id), clock, refreshInterval() * 1000);
      run(fundid);
    };
  }

  /** `isWanted`: the user has asked for it, and is told what his counters refuse. */
  private async syncAccounts(fundid: unknown, isWanted = false): Promise<void> {
    let isFirst = true;
    let refusal = '';
    for (const { projectid, fundacct, fundid: own } of this.host.accounts()) {
      const servergroup = this.host.serverGroupOf(projectid);
      if (textOf(own) !== textOf(fundid) || servergroup === undefined) continue;
      const { errcode, errmsg } = await this.host.sync({ fundid, fundacct, servergroup });
      if (errcode) {
        processLog.warn('[fundoverview]', PB_LBM.DATA_SYNC, fundacct, errcode, errmsg);
        refusal ||= answerFault({ errcode, errmsg });
      }
      if (isFirst && textOf(this.activeAsset?.fundid) === textOf(fundid)) void this.queryAssetFlow(true);
      isFirst = false;
    }
    const key = `sync:${textOf(fundid)}`;
    if (!refusal && !this.faults.has(key)) return;
    const faults = new Map(this.faults);
    faults.delete(key);
    if (refusal && isWanted) faults.set(key, `柜台未同步，资产可能不是最新：${refusal}`);
    runInAction(() => {
      this.faults = faults;
    });
  }
}

function compared(row: TradeRow, before: TradeRow | undefined): Product {
  const [now, then] = [amountOf(row['total_value']), amountOf(before?.['total_value'])];
  const isMoved = now !== undefined && then !== undefined && now !== then;
  return { ...row, fundid: row['fundid'], diffVal: isMoved ? (now > then ? 'rise' : 'low') : 'equal' };
}
