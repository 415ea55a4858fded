import {
  add,
  BasketTotals,
  type Clock,
  Constants,
  type Disposable,
  PBDicts as F,
  formatDate,
  getInstrKeyID,
  getSchemeKeyID,
  instr_sub_type_const,
  marketType,
  mul,
  numberOf,
  PB_GSDT_BUSIN_CLASS,
  PB_GSDT_InstrType,
  processLog,
  type StoreEvent,
  storeEvent,
  type TradeRow,
  textOf,
  throttle,
} from '@ob/trade';
import type { TradeCacheStore } from './trade-cache-store';

type Bucket = Map<string, TradeRow>;
type BucketName = 'match' | 'order' | 'instr' | 'stkhold' | 'asset' | 'instrGroupHedgeNoDetail';

export interface CalcFlowHost {
  readonly clock: Clock;
  readonly cache: TradeCacheStore;
  /** The session's map from an instruction to its project, which later calls about it need. */
  readonly instructionProjects: Record<string, unknown>;
  /** The terminal has to begin anew: its figures can't be relied on any more. */
  mustRestart(): void;
}

const QUIET = 5;
const LONGEST = 80;
const ASSET_CYCLE = 3000;
const SLOW_CYCLE = 10_000;
/** Shorter than the shortest time after which the push side takes the flow for stuck. */
const PULSE = 1000;
const STALLS = 3;

const holdingNumbers = [
  ...[F.FN_BUYQTY, F.FN_SALEQTY, F.FN_BUYBAL, F.FN_SALEBAL, F.FN_BASEQTY, F.FN_BASECOST, F.FN_INSTRFROZEN_QTY],
  ...[F.FN_ORDERFROZEN_QTY, F.FN_STKHOLDQTY, F.FN_TARGETQTY, F.FN_T0STKAVL, F.FN_COSTPRICE, F.FN_LASTPROFIT],
  ...[F.FN_TD_PROFIT, F.FN_FLOATPROFIT, F.FN_STKMKTVALUE, F.FN_ADJUST_T0STKAVL],
];
const assetNumbers = [
  ...[F.FN_BUYBAL, F.FN_SALEBAL, F.FN_T1_UNSETTLEFRZBAL, F.FN_T1_UNSETTLEUNFRZBAL, F.FN_BASEBAL, F.FN_LASTPROFIT],
  ...[F.FN_ADJUSTASSET, F.FN_INSTRFROZEN_BAL, F.FN_TD_PROFIT, F.FN_STKASSET, F.FN_ORDERFROZEN_BAL],
  ...[
    F.FN_T1INSASSETAVL,
    F.FN_MATCHPROFIT,
    F.FN_NETASSET,
    F.FN_T1_ADJUSTAVL,
    F.FN_FT_FEE,
    F.FN_FTMARGIN,
    F.FN_FT_CLOSEPROFIT_D,
    F.FN_FT_FLOATPROFIT_D,
  ],
];

const takenOnce = [
  ...[F.FN_INSTRSNO, F.FN_INSTRSNOMODI, F.FN_FUNDID, F.FN_PROJECTID, F.FN_COMBID, F.FN_BASTKETID, F.FN_BASTKETNAME],
  ...[F.FN_BSFLAG, F.FN_DIRECTTIME, F.FN_INSTRTYPE, F.FN_FLOWTYPE, F.FN_REMARK, F.FN_SCHEMEID, F.FN_HEDGEUUID],
  ...[F.FN_ISHEDGESTATEGY, F.FN_BUSINCLASS, F.FN_INSTROFFSETTYPE, F.FN_INSTROFFSET, F.FN_INSTRSOURCE],
  ...[F.FN_LOCAL_GROUP_NO, F.FN_LOCAL_REPORT_NO],
];
const takenAlways = [
  ...[F.FN_DIRECTOPERNAME, F.FN_DIRECTOPERID, F.FN_DISTRIBUTEOPERNAME, F.FN_DISTRIBUTEOPERID, F.FN_ORDEROPERNAME],
  ...[F.FN_ORDEROPERID, F.FN_ALGOPARAM, F.FN_HEDGEPARAMS],
];

/**
 * Works out what follows from changed records, and tells the panels once for a burst of them: instructions and orders
 * within 80 ms, holdings and money every 3 seconds. Listeners get a whole map, which is theirs: the flow goes on with a
 * new one.
 */
export class CalcFlow implements Disposable {
  changeData: Record<BucketName, Bucket> = {
    ...{ match: new Map(), order: new Map(), instr: new Map() },
    ...{ stkhold: new Map(), asset: new Map(), instrGroupHedgeNoDetail: new Map() },
  };
  /** When the pulse last beat, once it has. */
  private lastIntervalTime: number | undefined;
  instrCalcErrInfo = { errCnt: 0, lastTime: 0, limitMaxErrCount: STALLS };
  isReRunInstrCalcInterval = true;
  isCloseWebSocket = false;
  private isT0User = false;
  private isSimpleTradeUser = false;
  private readonly groups = new WeakMap<TradeRow, BasketTotals>();
  private readonly schemes = new Map<string, SchemeTotals>();
  private quiet: Disposable | undefined;
  private latest: Disposable | undefined;
  private pulse: Disposable | undefined;
  private assetTimer: Disposable | undefined;
  private schemeTimer: Disposable | undefined;
  private runCalcAssetNow: () => void;
  /** When a stall was last heard of. */
  private lastStall = Number.NEGATIVE_INFINITY;

  constructor(private readonly host: CalcFlowHost) {
    this.runCalcAssetNow = this.throttled(20);
  }

  private throttled(ms: number): () => void {
    return throttle(() => this.runCalcAsset(), this.host.clock, ms);
  }

  setIsT0User(isT0User: boolean): void {
    this.isT0User = isT0User;
  }

  /** Day traders see their money a little sooner still. */
  setIsT0TraderUser(isT0Trader: boolean): void {
    this.runCalcAssetNow = this.throttled(isT0Trader ? 5 : 20);
  }

  setIsSimpleTradeUser(isSimpleTradeUser: boolean): void {
    this.isSimpleTradeUser = isSimpleTradeUser;
  }

  addChangeData(bucket: BucketName, record: TradeRow): void {
    this.changeData[bucket].set(textOf(record[F.FN_KID]), record);
  }

  addMatch(match: TradeRow): void {
    this.addChangeData('match', match);
  }

  addAsset(asset: TradeRow): void {
    this.addChangeData('asset', asset);
    if (this.isT0User) this.runCalcAssetNow();
  }

  // Instructions and orders

  /** After 5 ms without another change, and 80 ms after the first one at the latest. */
  runCalcFlow(): void {
    this.quiet?.dispose();
    this.quiet = this.host.clock.after(QUIET, () => this.calcInstrs());
    this.latest ??= this.host.clock.after(LONGEST, () => this.calcInstrs());
  }

  private calcInstrs(): void {
    this.quiet?.dispose();
    this.latest?.dispose();
    this.quiet = this.latest = undefined;
    const { instr, order } = this.changeData;
    if (!instr.size && !order.size) {
      return processLog.debug('[runCalcFlow] empty, isInstrEmpty:', !instr.size, ' isOrderEmpty:', !order.size);
    }
    processLog.debug('[runCalcFlow] run');
    const groups = new Set<TradeRow>();
    const lastOf = new Map<TradeRow, TradeRow>();
    for (const record of instr.values()) {
      const group = this.calcInstr(record);
      if (!group) continue;
      groups.add(group);
      lastOf.set(group, record);
    }
    for (const group of groups) this.calcGroup(group, lastOf.get(group)!);
    this.changeEventFlow();
  }

  /** The group that a part of a hedge basket belongs to. Other instructions stand for themselves. */
  private calcInstr(instr: TradeRow): TradeRow | undefined {
    this.host.instructionProjects[getInstrKeyID(instr)] = instr[F.FN_PROJECTID];
    const isBasket = textOf(instr[F.FN_INSTRTYPE]) === PB_GSDT_InstrType.Combine;
    if (!isBasket || textOf(instr[F.FN_ISHEDGESTATEGY]) !== '1') return undefined;
    const { cache } = this.host;
    const key = getInstrKeyID(instr);
    const known = cache.getInstrGroup().get(key);
    const group = known ?? newGroup(key, instr);
    if (!known) cache.getInstrGroup().set(key, group);
    for (const field of takenAlways) group[field] = instr[field];
    group[F.FN_SCHEMENAME] = cache.schemeName(instr);
    group[F.FN_EX_MARKET] = instr[F.FN_MARKET];
    (group['instrDetail'] as Map<unknown, TradeRow>).set(instr[F.FN_KID], instr);
    const totals = this.groups.get(group) ?? new BasketTotals();
    this.groups.set(group, totals);
    totals.put(instr[F.FN_KID], instr);
    return group;
  }

  private calcGroup(group: TradeRow, last: TradeRow): void {
    const totals = this.groups.get(group)!;
    Object.assign(group, totals.status, totals.amounts);
    const copy: TradeRow = { ...group, instrDetail: null };
    if (textOf(last[F.FN_BUSINCLASS]) === PB_GSDT_BUSIN_CLASS.FUTURE) {
      copy[F.FN_MARKET] = last[F.FN_MARKET];
      copy[F.FN_STKCODE] = last[F.FN_STKCODE];
    }
    this.addChangeData('instrGroupHedgeNoDetail', copy);
  }

  private changeEventFlow(): void {
    const { instr, order, instrGroupHedgeNoDetail } = this.changeData;
    // new maps first: a listener may bring the next changes
    const empty = { match: new Map(), order: new Map(), instr: new Map(), instrGroupHedgeNoDetail: new Map() };
    Object.assign(this.changeData, empty);
    logMarked(instr, 'CalcInstrChange');
    if (this.isT0User) logMarked(order, 'CalcOrderChange');
    this.onChangeEvent(instr, storeEvent.CalcInstrChange);
    this.onChangeEvent(order, storeEvent.CalcOrderChange);
    this.onChangeEvent(instrGroupHedgeNoDetail, storeEvent.CalcInstrGroupHedgeNoDetailChange);
  }

  private onChangeEvent(bucket: Bucket, event: StoreEvent): void {
    if (bucket.size) this.host.cache.emit(event, bucket);
  }

  // Holdings and money

  /** One cycle, which plans the next. */
  runCalcAsset(): void {
    this.assetTimer?.dispose();
    this.assetTimer = this.host.clock.after(ASSET_CYCLE, () => this.runCalcAsset());
    const { stkhold, asset } = this.changeData;
    this.changeData.stkhold = new Map();
    this.changeData.asset = new Map();
    for (const holding of stkhold.values()) {
      this.calcStkhold(holding);
      this.calcSchemeGroupByStkhold(holding);
    }
    for (const record of asset.values()) this.calcAsset(record);
    this.onChangeEvent(stkhold, storeEvent.CalcStkholdChange);
    this.onChangeEvent(asset, storeEvent.CalcFundProjectCombChange);
  }

  calcStkhold(holding: TradeRow | undefined): void {
    if (holding) initNumberFieldDefault(holdingNumbers, holding);
  }

  calcAsset(record: TradeRow | undefined): void {
    if (!record) return;
    initNumberFieldDefault(assetNumbers, record);
    this.calcQuotas(record);
  }

  /** How much of new issues an account may ask for. What the firm hasn't told is unknown, and not 0. */
  calcQuotas(record: TradeRow): void {
    const { cache } = this.host;
    const { [F.FN_PROJECTID]: projectid } = record;
    this.updateNumField(record, F.FN_EX_LIMIT_QTY_SH, cache.getNewStkLimitQty(projectid, marketType.sh));
    this.updateNumField(record, F.FN_EX_LIMIT_QTY_SZ, cache.getNewStkLimitQty(projectid, marketType.sz));
    this.updateNumField(record, F.FN_EX_LIMIT_QTY_STI, cache.getNewStiLimitQty(projectid));
  }

  updateNumField(record: TradeRow, field: string, value: unknown): void {
    if (value === undefined) delete record[field];
    else record[field] = numberOf(value) || 0;
  }

  private calcSchemeGroupByStkhold(holding: TradeRow): void {
    const key = getSchemeKeyID(holding);
    if (schemeQuantities.every((field) => holding[field] === 0)) {
      // one that was sold out stays in its scheme, with nothing
      if (!this.schemes.get(key)?.has(holding)) return;
    }
    const { cache } = this.host;
    const group = cache.getSchemeGroup(key) ?? newScheme(key, holding);
    cache.setSchemeGroup(key, group);
    // its user may have given it another one
    group[F.FN_SCHEMENAME] = textOf(holding[F.FN_SCHEMEID]) === '0' ? '无组合' : holding[F.FN_SCHEMENAME];
    (group['schemeDetail'] as Map<unknown, TradeRow>).set(holding[F.FN_KID], holding);
    const totals = this.schemes.get(key) ?? new SchemeTotals(group);
    this.schemes.set(key, totals);
    totals.put(holding);
  }

  /** Writes the sums of schemes whose holdings changed into their groups. One cycle, which plans the next. */
  calcSchemeAmount(): void {
    for (const totals of this.schemes.values()) totals.write();
    this.schemeTimer?.dispose();
    const isSlow = this.isT0User || this.isSimpleTradeUser || this.isFastFileMode();
    this.schemeTimer = this.host.clock.after(isSlow ? SLOW_CYCLE : ASSET_CYCLE, () => this.calcSchemeAmount());
  }

  private isFastFileMode(): boolean {
    return (Constants.miniSpeedModeList as readonly string[]).includes(this.host.cache.getFileTradeMode());
  }

  // The pulse that the push side watches

  /** Starts the calculations, or starts them again. */
  runInstrCalcInterval(): void {
    this.pulse?.dispose();
    this.pulse = this.host.clock.every(PULSE, () => {
      this.lastIntervalTime = this.host.clock.passed();
    });
    if (!this.assetTimer) this.runCalcAsset();
    if (!this.schemeTimer) this.calcSchemeAmount();
  }

  /** The push side asks again and again, and says how long the pulse may be away. Its clock isn't this page's. */
  validInterval(interval = 10_000): void {
    const now = this.host.clock.passed();
    const isStuck = this.lastIntervalTime !== undefined && now - this.lastIntervalTime > interval;
    if (!isStuck || !this.isReRunInstrCalcInterval) return;
    // reports that come together waited for a page that was busy, or a machine that slept: that is one stall
    const isSame = now - this.lastStall < PULSE;
    this.lastStall = now;
    if (isSame) return;
    const stalls = this.instrCalcErrInfo;
    const since = now - stalls.lastTime;
    if (stalls.errCnt === 0) Object.assign(stalls, { errCnt: 1, lastTime: now });
    else if (since > interval - 3000 && since < interval + 3000) {
      Object.assign(stalls, { errCnt: stalls.errCnt + 1, lastTime: now });
      if (stalls.errCnt >= stalls.limitMaxErrCount) this.isReRunInstrCalcInterval = false;
    } else Object.assign(stalls, { errCnt: 0, lastTime: 0 });
    if (this.isReRunInstrCalcInterval) {
      this.runInstrCalcInterval();
      return processLog.error('定时器异常关闭并重启', formatDate('yyyyMMdd hh:mm:ss', new Date(this.host.clock.now())));
    }
    this.isCloseWebSocket = true;
    this.host.mustRestart();
  }

  /** The records that it has worked with are gone. */
  forget(): void {
    for (const bucket of Object.values(this.changeData)) bucket.clear();
    this.schemes.clear();
  }

  forgetScheme(key: string): void {
    this.schemes.delete(key);
  }

  dispose(): void {
    for (const timer of [this.quiet, this.latest, this.pulse, this.assetTimer, this.schemeTimer]) timer?.dispose();
  }
}

const schemeQuantities = [F.FN_BASEQTY, F.FN_TARGETQTY, F.FN_BUYQTY, F.FN_SALEQTY];
const schemeSums = [F.FN_STKMKTVALUE, F.FN_FLOATPROFIT, F.FN_FT_FLOATPROFIT_D, F.FN_STKHOLDQTY, F.FN_TARGETQTY];

/** The sums of a scheme's holdings. Only what changed is counted anew. */
class SchemeTotals {
  private readonly known = new Map<unknown, number[]>();
  private readonly totals = schemeSums.map(() => 0);
  private isChanged = false;

  constructor(private readonly group: TradeRow) {}

  has(holding: TradeRow): boolean {
    return this.known.has(holding[F.FN_KID]);
  }

  put(holding: TradeRow): void {
    const sign = holding[F.FN_DIRECTION] === 'B' ? 1 : -1;
    const values = schemeSums.map((field) => {
      const value = numberOf(holding[field]) || 0;
      return field === F.FN_STKMKTVALUE ? mul(value, sign) : value;
    });
    const before = this.known.get(holding[F.FN_KID]);
    this.known.set(holding[F.FN_KID], values);
    for (const [index, value] of values.entries()) {
      this.totals[index] = add(this.totals[index], value, -(before?.[index] ?? 0));
    }
    this.isChanged = true;
  }

  write(): void {
    if (!this.isChanged) return;
    this.isChanged = false;
    for (const [index, field] of schemeSums.entries()) this.group[field] = this.totals[index];
    this.group[F.FN_EX_SCHEME_HOLD_CNT] = this.known.size;
  }
}

/** Records that somebody follows through the log. */
function logMarked(bucket: Bucket, event: string): void {
  for (const [kid, { isPrint }] of bucket) if (isPrint) processLog.info(`[avlCalc][emit][${event}] kid:${kid}`);
}

function newGroup(key: string, instr: TradeRow): TradeRow {
  const group: TradeRow = Object.create(null);
  for (const field of takenOnce) group[field] = instr[field];
  return Object.assign(group, {
    [F.FN_KID]: key,
    [F.FN_INSTRSUBTYPE]: instr[F.FN_INSTRSUBTYPE] || instr_sub_type_const.instr,
    instrDetail: new Map(),
  });
}

function newScheme(key: string, holding: TradeRow): TradeRow {
  const fields = [F.FN_FUNDID, F.FN_PROJECTID, F.FN_COMBID, F.FN_SCHEMEID, F.FN_SCHEME_OPENDATE];
  return {
    ...Object.fromEntries([...fields, F.FN_SCHEME_OPENTIME, F.FN_MARKET].map((field) => [field, holding[field]])),
    ...Object.fromEntries([...schemeSums, F.FN_EX_SCHEME_HOLD_CNT].map((field) => [field, 0])),
    [F.FN_KID]: key,
    schemeDetail: new Map(),
  };
}

function initNumberFieldDefault(fields: readonly string[], record: TradeRow): void {
  for (const field of fields) {
    const value = record[field];
    if (typeof value !== 'number' || Number.isNaN(value)) record[field] = numberOf(value) || 0;
  }
}
