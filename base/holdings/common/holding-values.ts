import type { Clock } from '../../core/common/clock';
import { formatDate } from '../../core/common/date';
import { type Disposable, DisposableStore, Emitter, toDisposable } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { isFtMarket } from '../../core/common/trade/markets';
import { type TradeRow, textOf } from '../../core/common/trade/row';
import { isBondStkType, isHKMarket } from '../../core/common/trade/security-kinds';
import { marketToOutMarket } from '../../core/common/vocabulary/codes/markets';
import { PBDicts } from '../../core/common/vocabulary/pbdicts';
import type { ListSource } from '../../lists/common/list';
import { type LiveRecords, liveSource } from '../../lists/common/live-rows';
import { type HoldCache, type HoldingWorth, holdingWorth } from './hold-data';

interface Listed {
  readonly market: string;
  readonly stkcode: string;
}

export interface HoldingValuesHost {
  readonly clock: Clock;
  readonly cache: HoldCache;
  readonly records: Pick<LiveRecords, 'all' | 'onChange' | 'onNote'>;
  /** Prices that others watch anyway. */
  onQuote(listener: (quote: TradeRow) => void): Disposable;
  /** The live prices of some securities, once. Those without one are left out; nothing when none can be had now. */
  look(securities: readonly Listed[]): Promise<readonly TradeRow[] | undefined>;
  /** The firm's own prices of all that some accounts hold. */
  query(projects: readonly unknown[]): Promise<readonly TradeRow[]>;
  /** What bonds are valued at, and what one contract of futures stands for. */
  loadBonds(bonds: readonly Listed[]): Promise<unknown>;
  loadFutures(): Promise<unknown>;
}

/** From the end of one look at the prices to the next. */
const EVERY = 3000;
/** So long nobody is told that prices are on their way. Who comes back after an hour sees those of then. */
const SOON = 1500;
/** Securities that are looked at together. Where one such look fails, the others still count. */
const BATCH = 500;
/** Rows that are told of at once, and the rest between them: the window draws meanwhile. */
const SLICE = 2000;
const REST = 16;
/** Of a quote: who has them as before is worth what he was. */
const valued = ['lastprice', 'roc', 'settprice', 'presettprice'];
/** What the firm says of a bond's value. */
const valuations = [PBDicts.FN_BOND_ANAL_NETPRICE_CNBD, PBDicts.FN_BOND_ANAL_FULLPRICE_CNBD];
const hongKong = [marketToOutMarket.ggt, marketToOutMarket.szgt];

/**
 * What all holdings are worth, while somebody looks at them. Prices are looked at for all securities together, and of a
 * row only its worth is kept: the record itself stands in the lists. An answer counts for what it says when it comes, so
 * of several the last one holds.
 */
export class HoldingValues {
  private readonly worths = new WeakMap<TradeRow, HoldingWorth>();
  private readonly prices = new Map<string, TradeRow>();
  /** The records of each security. */
  private readonly held = new Map<string, Set<TradeRow>>();
  /** Securities whose price is the firm's own: no live one has come. */
  private readonly unquoted = new Set<string>();
  /** Securities that a look at the prices was answered for. */
  private readonly looked = new Set<string>();
  private readonly due = new Set<TradeRow>();
  private readonly changes = new Emitter<readonly TradeRow[]>();
  private readonly notes = new Emitter<void>();
  private readonly cache: HoldCache;
  private readonly watching = new DisposableStore();
  private viewers = 0;
  private telling: Disposable | undefined;
  /** When prices came last, if ever. */
  private lastLook = '';
  /** What a dollar of Hong Kong was worth then. */
  private lastRates = '';
  /** What bonds were valued at then. */
  private lastBonds = '';
  /** Securities of which the last look had no answer, and whether that are all. */
  private lost: ReadonlySet<string> = new Set();
  private isAllLost = false;
  /** Rows whose worth has changed. */
  readonly onChange = this.changes.event;
  readonly onNote = this.notes.event;

  constructor(private readonly host: HoldingValuesHost) {
    const { cache } = host;
    this.cache = {
      asset: (projectid) => cache.asset(projectid),
      stock: (market, stkcode) => cache.stock(market, stkcode),
      bond: (market, stkcode) => cache.bond(market, stkcode),
      getHKExchangeRate: (market) => cache.getHKExchangeRate(market),
      quote: (market, stkcode) => (this.prices.get(`${market}:${stkcode}`) ?? cache.quote(market, stkcode)) as never,
    };
    host.records.onChange((changed) => this.takeRecords(changed));
    host.records.onNote?.((isAnew) => isAnew && this.viewers && this.indexAll());
  }

  of(row: TradeRow): HoldingWorth {
    const known = this.worths.get(row);
    if (known) return known;
    const found = holdingWorth(this.cache, row);
    const worth = found.isPriced || this.looked.has(keyOf(row)) ? found : { ...found, isAwaited: true };
    this.worths.set(row, worth);
    return worth;
  }

  /** Users are told while the prices are old, or missing: what has no price seems lost. */
  get note(): string {
    const part = this.isAllLost ? '' : '部分';
    if (this.lost.size)
      return this.lastLook
        ? `${part}行情中断，${part}市值按 ${this.lastLook} 的价格计算`
        : `${part}行情中断，${part && '部分持仓'}暂无市值和盈亏`;
    return this.lastLook || !this.held.size ? '' : '行情加载中，市值和盈亏稍后更新';
  }

  /** For as long as a list of them is seen. */
  watch(): Disposable {
    if (!this.viewers++) this.begin();
    return toDisposable(() => {
      if (!--this.viewers) this.end();
    });
  }

  /** Asks the firm for its prices of everything that is held. */
  async refresh(): Promise<void> {
    const rows = [...this.host.records.all()];
    const projects = [...new Set(rows.map((row) => row[PBDicts.FN_PROJECTID]))];
    if (!projects.length) return;
    const bonds = rows.filter(isBond);
    const hasFutures = rows.some((row) => isFtMarket(textOf(row[PBDicts.FN_MARKET])));
    const told = async (what: string, loading: Promise<unknown>) => {
      await loading.catch((error) => processLog.error('[HoldingValues]', what, error));
    };
    await Promise.all([
      told(
        'prices',
        this.host.query(projects).then((quotes) => this.takeOthers(quotes)),
      ),
      bonds.length &&
        told(
          'bonds',
          this.host.loadBonds(bonds.map(listedOf)).then(() => this.revalue(bonds)),
        ),
      hasFutures && told('futures', this.host.loadFutures()),
    ]);
  }

  private begin(): void {
    this.indexAll();
    // prices that came when nobody looked any more
    this.tellLater();
    this.watching.add(this.host.onQuote((quote) => !quote['isOld'] && this.takePrices([quote])));
    let isOver = false;
    this.watching.add(
      toDisposable(() => {
        isOver = true;
      }),
    );
    const look = async () => {
      const securities = this.securities();
      const lost = await this.look(securities);
      late.dispose();
      this.followRates();
      this.followBonds();
      if (isOver) return;
      if (securities.length) this.setLost(lost, lost.length === securities.length);
      next = this.host.clock.after(EVERY, () => void look());
    };
    let next: Disposable | undefined;
    this.watching.add(toDisposable(() => next?.dispose()));
    const late = this.host.clock.after(SOON, () => {
      const securities = this.securities();
      if (this.lastLook && securities.length) this.setLost(securities, true);
    });
    this.watching.add(late);
    void look();
  }

  /** Answers those whose prices couldn't be had. */
  private async look(securities: readonly Listed[]): Promise<readonly Listed[]> {
    const batches = Array.from({ length: Math.ceil(securities.length / BATCH) || 1 }, (_, at) =>
      securities.slice(at * BATCH, (at + 1) * BATCH),
    );
    const answered = await Promise.all(batches.map((batch) => this.lookAt(batch)));
    return batches.flatMap((batch, at) => (answered[at] ? [] : batch));
  }

  /** Whether it was answered. */
  private async lookAt(securities: readonly Listed[]): Promise<boolean> {
    const quotes = await this.host.look(securities).catch((error) => void processLog.warn('[HoldingValues]', error));
    if (!quotes) return false;
    this.takePrices(quotes);
    const first = securities.map(keyOf).filter((key) => !this.looked.has(key));
    for (const key of first) this.looked.add(key);
    // those without a price by now have none
    this.revalue(first.flatMap((key) => [...(this.held.get(key) ?? [])]).filter((row) => !this.of(row).isPriced));
    return true;
  }

  /** They come after the login, and anew with the day. */
  private followRates(): void {
    const rates = hongKong.map((market) => this.cache.getHKExchangeRate(market).mid).join();
    if (rates === this.lastRates) return;
    this.lastRates = rates;
    this.revalue(
      [...this.held.values()].flatMap((rows) => [...rows].filter((row) => isHKMarket(textOf(row['market'])))),
    );
  }

  /** The firm values them anew each day, and few of them are traded: no price would tell. */
  private followBonds(): void {
    const bonds = [...this.held].filter(([, [row]]) => row && isBond(row));
    const told = bonds.map(([key, [row]]) => {
      const { market, stkcode } = listedOf(row!);
      const bond = this.cache.bond(market, stkcode) as TradeRow | undefined;
      return [key, ...valuations.map((name) => textOf(bond?.[name]))].join();
    });
    const now = told.join();
    if (now === this.lastBonds) return;
    this.lastBonds = now;
    this.revalue(bonds.flatMap(([, rows]) => [...rows]));
  }

  private setLost(lost: readonly Listed[], isAll: boolean): void {
    const before = this.note;
    this.lost = new Set(lost.map(keyOf));
    this.isAllLost = isAll;
    if (!lost.length) this.lastLook = formatDate('hh:mm:ss', new Date(this.host.clock.now()));
    if (this.note !== before) this.notes.fire();
  }

  private end(): void {
    this.watching.clear();
    this.telling?.dispose();
    this.telling = undefined;
  }

  /** Records that are gone would come back to the lists with the next price. */
  private indexAll(): void {
    this.held.clear();
    for (const row of this.host.records.all()) this.index(row);
    for (const row of this.due) if (!this.held.get(keyOf(row))?.has(row)) this.due.delete(row);
  }

  private index(row: TradeRow): boolean {
    const key = keyOf(row);
    const known = this.held.get(key);
    if (known) known.add(row);
    else this.held.set(key, new Set([row]));
    return !known;
  }

  private securities(): Listed[] {
    return [...this.held.values()].flatMap(([row]) => (row ? [listedOf(row)] : []));
  }

  private takeRecords(changed: Iterable<TradeRow>): void {
    const rows = [...changed];
    const note = this.note;
    const isNew = (row: TradeRow) => this.index(row);
    for (const row of rows) this.worths.delete(row);
    const bought = this.viewers ? rows.filter(isNew) : [];
    if (bought.length) void this.look(bought.map(listedOf));
    this.changes.fire(rows);
    if (this.note !== note) this.notes.fire();
  }

  private takePrices(quotes: readonly TradeRow[], isLive = true): void {
    for (const quote of quotes) {
      const key = keyOf(quote);
      if (isLive) this.unquoted.delete(key);
      else this.unquoted.add(key);
      const rows = this.held.get(key);
      if (!rows) continue;
      const before = this.prices.get(key);
      const now: TradeRow = { ...before, ...quote };
      this.prices.set(key, now);
      if (before && valued.every((field) => before[field] === now[field])) continue;
      for (const row of rows) this.due.add(row);
    }
    this.tellLater();
  }

  /** The firm's own prices stand in where there are no live ones: these are newer. */
  private takeOthers(quotes: readonly TradeRow[]): void {
    const isMeant = (key: string) => !this.prices.has(key) || this.unquoted.has(key) || this.lost.has(key);
    this.takePrices(
      quotes.filter((quote) => isMeant(keyOf(quote))),
      false,
    );
  }

  private revalue(rows: readonly TradeRow[]): void {
    for (const row of rows) this.due.add(row);
    this.tellLater();
  }

  private tellLater(): void {
    if (this.telling || !this.due.size || !this.viewers) return;
    this.telling = this.host.clock.after(REST, () => {
      this.telling = undefined;
      const rows: TradeRow[] = [];
      for (const row of this.due) {
        if (rows.length === SLICE) break;
        rows.push(row);
        this.due.delete(row);
        this.worths.delete(row);
      }
      this.changes.fire(rows);
      this.tellLater();
    });
  }
}

const isBond = (row: TradeRow) => isBondStkType(textOf(row[PBDicts.FN_STKTYPE]), textOf(row[PBDicts.FN_STKCODE]));

function listedOf(row: TradeRow): Listed {
  return { market: textOf(row[PBDicts.FN_MARKET]), stkcode: textOf(row[PBDicts.FN_STKCODE]) };
}

function keyOf({ market, stkcode }: { readonly market?: unknown; readonly stkcode?: unknown }): string {
  return `${textOf(market)}:${textOf(stkcode)}`;
}

/** For lists that follow what their rows are worth. */
export function valuedSource(values: HoldingValues, records: Omit<LiveRecords, 'onChange'>): ListSource {
  const rows = liveSource({
    all: () => records.all(),
    onChange: values.onChange,
    note: () => records.note?.() || values.note,
    onNote(listener) {
      const own = new DisposableStore();
      own.add(values.onNote(() => listener(false)));
      if (records.onNote) own.add(records.onNote(listener));
      return own;
    },
  });
  return {
    open(target) {
      const own = rows.open(target);
      let watching: Disposable | undefined = values.watch();
      const leave = () => {
        watching?.dispose();
        watching = undefined;
      };
      return {
        see(isSeen) {
          if (isSeen) watching ??= values.watch();
          else leave();
          own.see?.(isSeen);
        },
        reload: () => own.reload?.(),
        dispose() {
          leave();
          own.dispose();
        },
      };
    },
  };
}
