/*
 * Holds what the firm answered for the compared products and for the benchmark indexes, by period,
 * along with which product, index and period are on show. Each time the products finish loading,
 * the choice is restored from the user's settings, answers not on show are dropped and the rest is
 * asked for again. Later changes of product or period ask only for what is missing or failed.
 * Every question takes a turn number first, and its answer is stored only if no later question
 * with the same key has begun.
 */
import { action, computed, makeObservable, observableRef, runInAction } from 'mobx';
import type { Disposable } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import type { FundOverviewInfo, OverviewHost, Settings } from './fund-info';
import { QueryType } from './overview-api';
import { type Period, rangeOf, ThisMonth } from './periods';

// How up to three products went, against an index.

export interface Benchmark {
  readonly markets: string;
  readonly stkcode: string;
  readonly name: string;
  readonly colour: string;
}

/**
 * The order matters: a position in this list is what the settings store, and indexDays finds its
 * answer by the same position.
 */
export const benchmarks: readonly Benchmark[] = [
  { markets: '1', stkcode: '000001', name: '上证指数', colour: '#eb5757' },
  { markets: '0', stkcode: '399001', name: '深证指数', colour: '#4181dd' },
  { markets: '1', stkcode: '000016', name: '上证50', colour: '#5f6add' },
  { markets: '1', stkcode: '000300', name: '沪深300', colour: '#44a288' },
];

export interface ChosenFund {
  readonly fundid: string;
  readonly name: string;
  readonly checked: boolean;
}

/** What the firm said, or why it didn't. */
export interface Days {
  readonly rows: readonly TradeRow[];
  readonly fault: string;
}

const MOST = 3;
/**
 * In milliseconds, as is TIP.
 */
const INDEX_LIMIT = 5000;
const TIP = 3000;

type DirectionHost = Pick<OverviewHost, 'clock' | 'api' | 'today' | 'isTradeDay'> & {
  /** `checkedFunds`, `selectFund` and `fundsIndex` of the user. */
  readonly choices: () => Settings;
};

export class AssetDirectionStore {
  funds: readonly ChosenFund[] = [];
  /** The one that is looked at. */
  fundid = '';
  timeType: Period = ThisMonth;
  tips = '';
  private fundsIndex: Readonly<Record<string, number>> = {};
  /** By product and period. */
  private AssetDirDatas: ReadonlyMap<string, Days> = new Map();
  /** By period, one for each benchmark. */
  private everyIndexArrByTime: ReadonlyMap<Period, readonly Days[]> = new Map();
  private tipTimer: Disposable | undefined;
  /**
   * Turn numbers by question, shared by products and indexes. Entries aren't removed, so a number
   * is never given out twice for one key.
   */
  private readonly asked = new Map<string, number>();

  constructor(
    private readonly host: DirectionHost,
    private readonly info: Pick<FundOverviewInfo, 'assets' | 'onLoadFinish'>,
  ) {
    // These are watched by reference only, so every change has to replace the whole array, map or
    // record; altering one in place would go unnoticed.
    makeObservable<this, 'fundsIndex' | 'AssetDirDatas' | 'everyIndexArrByTime'>(this, {
      ...{ funds: observableRef, fundid: observableRef, timeType: observableRef, tips: observableRef },
      ...{ fundsIndex: observableRef, AssetDirDatas: observableRef, everyIndexArrByTime: observableRef },
      ...{ indexIndex: computed, checked: computed, initAssets: action, clearAllData: action },
    });
    // The order counts: initAssets settles which products are compared, forgetOthers keeps the
    // answers of just those, and the forced queries then renew them. What is kept stays visible
    // until its successor arrives.
    info.onLoadFinish(() => {
      this.initAssets();
      this.forgetOthers();
      void this.changeTimeType(this.timeType, true);
    });
  }

  /** Those that are compared. */
  get checked(): readonly ChosenFund[] {
    return this.funds.filter(({ checked }) => checked);
  }

  /** The benchmark of the product that is looked at. */
  get indexIndex(): number {
    // A product without a choice of its own gets the first benchmark.
    return this.fundsIndex[this.fundid] ?? 0;
  }

  /** Of a product in the period on show; nothing until the firm has answered. */
  daysOf(fundid: string): Days | undefined {
    return this.AssetDirDatas.get(keyOf(fundid, this.timeType));
  }

  get indexDays(): Days | undefined {
    return this.everyIndexArrByTime.get(this.timeType)?.[this.indexIndex];
  }

  /** What the user chose before, as far as it is still his; else the first three. */
  initAssets(): void {
    const { assets } = this.info;
    const choices = this.host.choices();
    const own = new Set(assets.map(({ fundid }) => textOf(fundid)));
    const stored = choices.get('checkedFunds');
    const kept = Array.isArray(stored)
      ? stored.map((fund) => textOf(Object(fund).fundid)).filter((id) => own.has(id))
      : [];
    // With 5 and 9 stored and 9 no longer among the assets, only 5 is checked; the first three
    // step in only when nothing stored is left.
    const checked = new Set((kept.length ? kept : [...own]).slice(0, MOST));
    this.funds = assets.map(({ fundid, fundname }) => ({
      ...{ fundid: textOf(fundid), name: textOf(fundname) || textOf(fundid), checked: checked.has(textOf(fundid)) },
    }));
    const indexes = choices.get('fundsIndex');
    // Drops stored positions that the list of benchmarks doesn't have.
    const valid = (Array.isArray(indexes) ? indexes : []).filter(({ index }) => benchmarks[index]);
    this.fundsIndex = Object.fromEntries(valid.map(({ fundid, index }) => [textOf(fundid), Number(index)]));
    // The product looked at now goes before the stored one. If it isn't compared, the first
    // compared one in list order is taken, or '' when there are no products.
    const last = this.fundid || textOf(choices.get('selectFund'));
    this.fundid = checked.has(last) ? last : (this.checked[0]?.fundid ?? '');
  }

  /** One that isn't compared yet takes the place of the one that was looked at. */
  selectFund(fundid: string): void {
    if (fundid === this.fundid || !this.funds.some((fund) => fund.fundid === fundid)) return;
    if (!this.checked.some((fund) => fund.fundid === fundid)) {
      // Looking at B among A, B and C, choosing D leaves A, C and D, so the number compared stays
      // the same. This has to run before fundid changes, because it drops the product that fundid
      // still names.
      this.check((fund) => fund.fundid === fundid || (fund.checked && fund.fundid !== this.fundid));
    }
    runInAction(() => {
      this.fundid = fundid;
    });
    this.host.choices().set('selectFund', fundid, true);
    void this.queryAssetDir(fundid);
  }

  selectIndex(index: number): void {
    runInAction(() => {
      this.fundsIndex = { ...this.fundsIndex, [this.fundid]: index };
    });
    // Written as a list of pairs, the shape that initAssets reads back.
    const stored = Object.entries(this.fundsIndex).map(([fundid, chosen]) => ({ fundid, index: chosen }));
    this.host.choices().set('fundsIndex', stored, true);
  }

  toggleFund(fundid: string): void {
    const isChecked = this.checked.some((fund) => fund.fundid === fundid);
    // Both limits are checked before anything changes, so between one and three products stay
    // compared.
    if (!isChecked && this.checked.length >= MOST) return this.showTips('最多展示三个产品');
    if (isChecked && this.checked.length === 1) return this.showTips('最少展示一个产品');
    this.check((fund) => (fund.fundid === fundid ? !fund.checked : fund.checked));
    if (!isChecked) return void this.queryAssetDir(fundid);
    // The product looked at must be a compared one, so the first that remains takes over. There is
    // one, since the last can't be unchecked.
    if (fundid === this.fundid) this.selectFund(this.checked[0]!.fundid);
  }

  showTips(text: string): void {
    // Without this the timer of an earlier tip would clear a newer one: a tip shown two seconds
    // after another would vanish after one.
    this.tipTimer?.dispose();
    const tell = (tips: string) =>
      runInAction(() => {
        this.tips = tips;
      });
    tell(text);
    this.tipTimer = this.host.clock.after(TIP, () => tell(''));
  }

  async changeTimeType(period: Period, isForced = false): Promise<void> {
    runInAction(() => {
      this.timeType = period;
    });
    // The period is set before this, so daysOf and indexDays already look under the new one and
    // give nothing until an answer is stored.
    await Promise.all([
      this.queryIndexDir(period, isForced),
      ...this.checked.map(({ fundid }) => this.queryAssetDir(fundid, period, isForced)),
    ]);
  }

  /** What isn't on show is as old as the figures were: who wants to see it asks for it. */
  private forgetOthers(): void {
    // Products no longer compared lose their answers in the current period too. A dropped entry is
    // simply missing, so the next unforced query asks for it.
    const shown = new Set(this.checked.map(({ fundid }) => keyOf(fundid, this.timeType)));
    const isShown = ([key]: readonly [string, unknown]) => shown.has(key);
    runInAction(() => {
      this.AssetDirDatas = new Map([...this.AssetDirDatas].filter(isShown));
      this.everyIndexArrByTime = new Map([...this.everyIndexArrByTime].filter(([period]) => period === this.timeType));
    });
  }

  /** Everything that is on show, anew. */
  updateAssetDir(): Promise<void> {
    return this.changeTimeType(this.timeType, true);
  }

  async queryAssetDir(fundid: string, period = this.timeType, isForced = false): Promise<void> {
    const key = keyOf(fundid, period);
    const known = this.AssetDirDatas.get(key);
    // A good answer isn't asked for twice, but one with a fault is, even unforced.
    if (!fundid || (!isForced && known && !known.fault)) return;
    const isLatest = this.begin(key);
    const { begin_date, end_date } = this.range(period);
    const { errcode, errmsg, data } = await this.host.api.queryFundOverview(fundid, QueryType.direction, {
      ...{ begin_date: String(begin_date), end_date: String(end_date) },
    });
    // Compared by product and period: a question about another product doesn't make this answer
    // stale, a repeated one does.
    if (!isLatest()) return;
    const fault = errcode ? errmsg || `查询失败[${errcode}]` : '';
    runInAction(() => {
      // what was there is no longer today's, and isn't shown for it
      this.AssetDirDatas = new Map(this.AssetDirDatas).set(key, { rows: data, fault });
    });
  }

  /** All four at once. One that doesn't answer in time counts as empty, and is asked for again with the next change. */
  async queryIndexDir(period: Period, isForced = false): Promise<void> {
    const known = this.everyIndexArrByTime.get(period);
    // One fault among the four is enough to ask for all of them again.
    if (!isForced && known?.every(({ fault }) => !fault)) return;
    // The prefix keeps this key apart from those of products, which count in the same map.
    const isLatest = this.begin(`index ${period}`);
    const days = await Promise.all(benchmarks.map((benchmark) => this.askIndex(benchmark, period)));
    if (!isLatest()) return;
    runInAction(() => {
      this.everyIndexArrByTime = new Map(this.everyIndexArrByTime).set(period, days);
    });
  }

  clearAllData(): void {
    // Raises the turn of every question asked so far, so answers still under way are discarded
    // instead of filling the emptied maps. Setting a key that exists adds no entry, so the loop
    // ends.
    for (const key of this.asked.keys()) this.begin(key);
    this.funds = [];
    this.fundid = '';
    this.timeType = ThisMonth;
    this.AssetDirDatas = new Map();
    this.everyIndexArrByTime = new Map();
  }

  /**
   * Resolves with a fault on timeout instead of rejecting, so one slow index doesn't cost
   * queryIndexDir the other three. A promise settles once: an answer after five seconds is still
   * logged, but changes nothing.
   */
  private askIndex({ markets, stkcode }: Benchmark, period: Period): Promise<Days> {
    return new Promise((resolve) => {
      const timer = this.host.clock.after(INDEX_LIMIT, () => {
        processLog.info('[fundoverview]', `getIndexData overtime | stkcode: ${stkcode}`);
        resolve({ rows: [], fault: '指数行情查询超时' });
      });
      const extra = { ...this.range(period), stock_params: { markets, stkcode } };
      void this.host.api.queryFundOverview(0, QueryType.benchmark, extra).then((answer) => {
        timer.dispose();
        const { errcode, errmsg, data } = answer;
        const text = data.length
          ? `getIndexData success stkcode: ${stkcode} && data length: ${data.length}`
          : `getIndexData empty | stkcode: ${stkcode} && res: ${JSON.stringify(answer)}`;
        processLog.info('[fundoverview]', text);
        resolve({ rows: data, fault: errcode ? errmsg || `查询失败[${errcode}]` : '' });
      });
    });
  }

  /** The latest question wins. */
  private begin(key: string): () => boolean {
    // The first question gets 1 and the next 2; from then on the check handed to the first gives
    // false.
    const turn = (this.asked.get(key) ?? 0) + 1;
    this.asked.set(key, turn);
    return () => this.asked.get(key) === turn;
  }

  private range(period: Period) {
    return rangeOf(period, this.host.today(), this.host.isTradeDay);
  }

  private check(isChecked: (fund: ChosenFund) => boolean): void {
    runInAction(() => {
      this.funds = this.funds.map((fund) => ({ ...fund, checked: isChecked(fund) }));
    });
    // Read after the action, so the computed list already holds the new choice.
    this.host.choices().set('checkedFunds', this.checked, true);
  }
}

const keyOf = (fundid: string, period: Period) => `${fundid} ${period}`;
