import {
  type Disposable,
  Emitter,
  getCombKeyID,
  isHedge,
  numberOf,
  PBDicts,
  parseStkid,
  type StoreEvent,
  storeEvent,
  type TradeRow,
  textOf,
} from '@ob/trade';
import type { CalcFlow } from './calc-flow';
import { Notices } from './notices';
import { RecordIndex, RecordTable } from './record-table';
import { StoreEvents } from './store-events';
import { UntoldInstrs } from './untold-instrs';

/** A push as the window gets it: the rows of one topic that are new, with what the push side derived of them. */
export interface PushedRows {
  topic: string;
  data: TradeRow[];
  /** Its number, where the topic counts its pushes. */
  sno?: unknown;
}

/** Kinds of records, each by its key. */
export type RecordKind =
  | 'instr'
  | 'order'
  | 'match'
  | 'stkhold'
  | 'advice'
  | 'contract'
  | 'privateStk'
  | 'buyback'
  | 'condition'
  | 'algoTask'
  | 'instrLog'
  | 't0Holding';

type Rows = ReadonlyMap<string, TradeRow>;

/** Where the rows of a topic go, and what is told of them, with the rows as they are kept. */
const topics: Readonly<Record<string, { kind: RecordKind; event?: StoreEvent }>> = {
  instr: { kind: 'instr', event: storeEvent.InstrChange },
  order: { kind: 'order', event: storeEvent.OrderChange },
  match: { kind: 'match', event: storeEvent.MatchChange },
  stkhold: { kind: 'stkhold', event: storeEvent.StkholdChange },
  advice: { kind: 'advice', event: storeEvent.AdviceChange },
  'credit.contract': { kind: 'contract', event: storeEvent.CreditContractChange },
  'credit.cash.private': { kind: 'privateStk', event: storeEvent.CreditPrivateStkChange },
  bbcontract: { kind: 'buyback', event: storeEvent.BuybackContractChange },
  'strategy.info': { kind: 'condition', event: storeEvent.CalcConditionOrderChange },
  algotask: { kind: 'algoTask' },
  instrlog: { kind: 'instrLog', event: storeEvent.InstrlogChange },
  multit0stkhold: { kind: 't0Holding', event: storeEvent.T0TradeCalcStkholdChange },
};

const { FN_CALCFLAG, FN_INSTRKID, FN_ISHEDGESTATEGY, FN_MARKET, FN_PROJECTID } = PBDicts;
const { FN_INSTRSOURCE, FN_SCHEMEID, FN_SCHEMENAME, FN_SCHEMESTATUS, FN_STKCODE } = PBDicts;
/** What the matches of a file order tell of the file, and those of its hedge. */
const ofFiles = [
  ...[FN_INSTRSOURCE, PBDicts.FN_LOCAL_GROUP_NO, PBDicts.FN_LOCAL_REPORT_NO, PBDicts.FN_LOCAL_GROUP_NAME],
  ...[PBDicts.FN_LOCAL_CANCEL_NO, PBDicts.FN_INSTR_FILENAME, PBDicts.FN_DIRECTTIME],
];
const ofHedges = [FN_ISHEDGESTATEGY, PBDicts.FN_HEDGEUUID, PBDicts.FN_HEDGEPARAMS, PBDicts.FN_CONVERTUNIT];
const FILE_ORDER = 'F';
const SCHEME_DELETED = '9';
const NO_SCHEME = '无组合';
const taskKey = ({ projectid, local_task_no }: TradeRow) => `${projectid}:${local_task_no}`;

/** "behind": the line to the firm is gone, so they may be old. "failed": the user was told that they don't come. */
export type RecordsState = 'loading' | 'complete' | 'behind' | 'failed' | 'ended';

/**
 * The pushed records, merged into those that are there and handed on to the calculation flow, which works out what
 * follows from them once for a burst.
 */
export class TradeRecords {
  readonly events = new StoreEvents();
  readonly notices = new Notices(this.events);
  /** Sent from here, and not among the records yet. */
  readonly untold = new UntoldInstrs();
  readonly combs = new RecordTable((row) => textOf(row[FN_PROJECTID]));
  /** Names of schemes by number, below the key of their portfolio. */
  readonly schemeInfo = new Map<string, Map<string, string>>();
  readonly instrGroups = new Map<string, TradeRow>();
  readonly schemeGroups = new Map<string, TradeRow>();
  private readonly tables: Readonly<Record<RecordKind, RecordTable>> = {
    ...(Object.fromEntries(Object.values(topics).map(({ kind }) => [kind, new RecordTable()])) as Record<
      RecordKind,
      RecordTable
    >),
    advice: new RecordTable(({ advicesno }) => textOf(advicesno)),
    condition: new RecordTable(({ kid, strategy_sno }) => textOf(kid || strategy_sno)),
  };
  private readonly matchesByInstr = new RecordIndex((row) => textOf(row[FN_INSTRKID]));
  private readonly ordersByInstr = new RecordIndex((row) => textOf(row[FN_INSTRKID]));
  private readonly holdingsBySecurity = new RecordIndex(securityOf);
  private readonly holdingsByProject = new RecordIndex((row) => textOf(row[FN_PROJECTID]));
  private readonly reservedBySecurity = new RecordIndex(securityOf);
  private readonly instrsByNumber = new RecordIndex((row) => textOf(row[PBDicts.FN_INSTRSNO]));
  private readonly fileOrders = new RecordIndex((row) => textOf(row[PBDicts.FN_LOCAL_REPORT_NO]));
  /** Under which condition orders were pushed. */
  private conditionNumbers: number[] = [];
  private readonly tasksByNumber = new RecordIndex(taskKey);
  protected calcFlow: CalcFlow | undefined;
  private state: RecordsState = 'loading';
  /** Accounts whose records are loaded by themselves, each with its latest load, or nothing while it waits for one. */
  private readonly apart = new Map<string, unknown>();
  /** What is here of these is from before their user lost them. */
  private readonly old = new Set<string>();
  private readonly turns = new Emitter<void>();
  /** `ownRecords`, or what they lack, are others: an account was taken from the user or is being loaded, or its own have come. */
  readonly onOwnRecords = this.turns.event;

  /** The flow reads these records, and they feed the flow. */
  feed(calcFlow: CalcFlow): void {
    this.calcFlow = calcFlow;
  }

  on<T = unknown>(event: StoreEvent, listener: (value: T) => void): Disposable {
    return this.events.on(event, listener);
  }

  emit(event: StoreEvent, value?: unknown): void {
    this.events.emit(event, value);
  }

  /**
   * Whether the day's records are there. While they are loading, at the login and after a change of the server, lists say
   * so: what they show may be old, or only a part. `LoadingProgress` tells of a change.
   */
  get recordsState(): RecordsState {
    return this.state;
  }

  get isLoading(): boolean {
    return this.state === 'loading';
  }

  /**
   * What the day has may be missing, or only a part of it. Who decides something by an account's records asks this of the account:
   * they are incomplete where its user has just been given it, and old where it was taken from him.
   */
  lacksRecords(projectid?: unknown): boolean {
    const isMissing = this.state === 'loading' || this.state === 'failed';
    return isMissing || (projectid !== undefined && !this.hasCome(projectid));
  }

  /** Without those that are from before their account was taken from the user: nobody has told of them since. */
  ownRecords(rows: Iterable<TradeRow>): Iterable<TradeRow> {
    return this.old.size ? [...rows].filter((row) => !this.old.has(textOf(row[FN_PROJECTID]))) : rows;
  }

  /** These were taken from the user. He may have them back, and then all comes anew. */
  loseRecords(projects: readonly string[]): void {
    for (const projectid of projects) {
      this.old.add(projectid);
      this.apart.set(projectid, undefined);
    }
    this.turns.fire();
  }

  /** An account's records are there, and not only the first of them. */
  hasCome(projectid: unknown): boolean {
    return !this.apart.has(textOf(projectid)) && this.getFundProjectComb(projectid) !== undefined;
  }

  /**
   * The records of some accounts alone come until `load` ends. One of all that is under way may not know of them yet, and the
   * next one brings what broke off: then `load` answers false.
   */
  async loadApart(projects: readonly string[], load: () => Promise<boolean>): Promise<void> {
    for (const projectid of projects) this.apart.set(projectid, load);
    this.turns.fire();
    await this.turned(false);
    if (!(await load())) {
      await this.turned(true);
      await this.turned(false);
    }
    for (const projectid of projects) {
      if (this.apart.get(projectid) !== load) continue;
      this.apart.delete(projectid);
      this.old.delete(projectid);
    }
    this.turns.fire();
    this.emit(
      storeEvent.FundProjectCombChange,
      projects.flatMap((projectid) => this.getFundProjectComb(projectid) ?? []),
    );
  }

  /** All records are being loaded, or no longer. */
  private async turned(isLoading: boolean): Promise<void> {
    let listening: Disposable | undefined;
    while (this.isLoading !== isLoading) {
      await new Promise<unknown>((resolve) => (listening = this.on(storeEvent.LoadingProgress, resolve)));
      listening?.dispose();
    }
  }

  setRecordsState(state: RecordsState): void {
    if (state === this.state) return;
    this.state = state;
    this.emit(storeEvent.LoadingProgress, state);
  }

  /** New rows of a topic. False when this cache keeps none of the kind. */
  receive({ topic, data, sno }: PushedRows): boolean {
    const number = topic === 'strategy.info' ? numberOf(sno) : 0;
    if (number) this.conditionNumbers.push(number);
    if (!Array.isArray(data) || !data.length) return topic in topics || topic === 'asset';
    if (topic === 'asset') {
      this.receiveBalances(data);
      return true;
    }
    if (topic === 'notice') {
      this.notices.receive(data);
      return true;
    }
    const known = topics[topic];
    if (!known) return false;
    const { kind, event } = known;
    const rows = this.tables[kind].put(data, (row) => this.index(kind, row));
    if (kind === 'stkhold') this.saveSchemeNameList(rows);
    if (kind === 'instr') for (const row of rows) this.untold.arrived(row);
    this.calculate(kind, rows);
    if (event) this.emit(event, rows);
    return true;
  }

  /** A record that is new here. What it is grouped by never changes. */
  private index(kind: RecordKind, row: TradeRow): void {
    if (kind === 'instr') {
      this.instrsByNumber.add(row);
      if (textOf(row[FN_INSTRSOURCE]) === FILE_ORDER) this.fileOrders.add(row);
    }
    if (kind === 'condition') {
      // what an order is for never changes; baskets have no code
      Object.assign(row, parseStkid(textOf(row['stkid'])));
      this.tasksByNumber.add(row);
    } else if (kind === 'order') this.ordersByInstr.add(row);
    else if (kind === 'match') this.matchesByInstr.add(row);
    else if (kind === 'privateStk') this.reservedBySecurity.add(row);
    else if (kind === 'stkhold') {
      this.holdingsBySecurity.add(row);
      this.holdingsByProject.add(row);
    }
  }

  private calculate(kind: RecordKind, rows: readonly TradeRow[]): void {
    const { calcFlow } = this;
    if (kind === 'match') this.receiveMatches(rows);
    else if (calcFlow && (kind === 'instr' || kind === 'order' || kind === 'stkhold')) {
      for (const row of rows) calcFlow.addChangeData(kind, row);
      if (kind !== 'stkhold') calcFlow.runCalcFlow();
    }
  }

  private receiveMatches(rows: readonly TradeRow[]): void {
    for (const match of rows) {
      const instr = this.getInstr(match[FN_INSTRKID]);
      if (instr && textOf(instr[FN_INSTRSOURCE]) === FILE_ORDER) {
        const fields = isHedge(instr) ? [...ofFiles, ...ofHedges] : ofFiles;
        for (const field of fields) match[field] = instr[field];
      }
      if (numberOf(match[FN_CALCFLAG]) === 2) this.calcFlow?.addMatch(match);
    }
    this.emit(storeEvent.CalcMatchChange, this.tables.match.rows);
  }

  private receiveBalances(data: readonly TradeRow[]): void {
    const accounts = data.map((row) => row[FN_PROJECTID]);
    const awaited = this.lacksRecords() ? [] : accounts.filter((projectid) => !this.hasCome(projectid));
    const rows = this.combs.put(data, (row) => this.calcFlow?.calcQuotas(row));
    this.emit(storeEvent.FundProjectCombChange, rows);
    for (const row of rows) this.calcFlow?.addAsset(row);
    // after all others: what waited for them goes on
    if (awaited.some((projectid) => this.hasCome(projectid))) this.turns.fire();
  }

  /** What an account has is unknown until that comes anew: who rebalances by what it had orders something else than he means. */
  forgetHoldings(projectid: string): void {
    // its balances may be pushed before its turn comes, and a load that is under way has brought what goes now
    this.apart.set(projectid, undefined);
    this.combs.rows.delete(projectid);
    for (const row of this.holdingsIn(projectid)) {
      this.tables.stkhold.rows.delete(textOf(row['kid']));
      for (const index of [this.holdingsBySecurity, this.holdingsByProject]) index.drop(row);
    }
    for (const [key, scheme] of this.schemeGroups) {
      if (textOf(scheme[FN_PROJECTID]) !== projectid) continue;
      this.schemeGroups.delete(key);
      this.calcFlow?.forgetScheme(key);
    }
  }

  /** Forgets all records. They have to be loaded again. */
  clearRecords(): void {
    const tables = [...Object.values(this.tables), this.combs];
    const indexes = [
      ...[this.matchesByInstr, this.ordersByInstr, this.instrsByNumber, this.fileOrders],
      ...[this.holdingsBySecurity, this.holdingsByProject, this.reservedBySecurity, this.tasksByNumber],
    ];
    for (const one of [...tables, ...indexes, this.schemeInfo, this.instrGroups, this.schemeGroups]) one.clear();
    this.apart.clear();
    this.old.clear();
    this.calcFlow?.forget();
    this.conditionNumbers = [];
    this.setRecordsState('loading');
  }

  /** An account's balances. */
  getFundProjectComb(projectid: unknown): TradeRow | undefined {
    return this.combs.get(projectid);
  }

  setFundProjectCombs(details: Readonly<Record<string, TradeRow>>): void {
    this.combs.put(Object.entries(details).map(([projectid, detail]) => ({ [FN_PROJECTID]: projectid, ...detail })));
  }

  /** All records of a kind, by key. */
  records(kind: RecordKind): Rows {
    return this.tables[kind].rows;
  }

  getInstr(): Rows;
  getInstr(kid: unknown): TradeRow | undefined;
  getInstr(kid?: unknown): Rows | TradeRow | undefined {
    return kid === undefined ? this.tables.instr.rows : this.tables.instr.get(kid);
  }

  /** All instructions that are at the firm, or may be: who orders what is still missing looks at these. */
  *placedInstrs(): Iterable<TradeRow> {
    yield* this.tables.instr.rows.values();
    yield* this.untold.rows;
  }

  /** The lines of an instruction. */
  instrsOf(instrsno: unknown): TradeRow[] {
    return [...this.instrsByNumber.get(textOf(instrsno))];
  }

  /** Instructions from files, by the number that a file gave them. Others may use the same one. */
  getFastFileOrder(local_report_no: unknown): Iterable<TradeRow> {
    return this.fileOrders.get(textOf(local_report_no));
  }

  getOrder(): Rows;
  getOrder(kid: unknown): TradeRow | undefined;
  getOrder(kid?: unknown): Rows | TradeRow | undefined {
    return kid === undefined ? this.tables.order.rows : this.tables.order.get(kid);
  }

  ordersOf(instrkid: unknown): TradeRow[] {
    return [...this.ordersByInstr.get(textOf(instrkid))];
  }

  getMatch(): Rows {
    return this.tables.match.rows;
  }

  getMatchByInstrkid(instrkid: unknown): TradeRow[] {
    return [...this.matchesByInstr.get(textOf(instrkid))];
  }

  getStkhold(): Rows {
    return this.tables.stkhold.rows;
  }

  getNotice(): Rows {
    return this.notices.rows;
  }

  getAdvice(): Rows {
    return this.tables.advice.rows;
  }

  getCreditContract(): Rows {
    return this.tables.contract.rows;
  }

  getCreditPrivateStk(): Rows {
    return this.tables.privateStk.rows;
  }

  getBuybackContract(): Rows {
    return this.tables.buyback.rows;
  }

  getConditionOrder(): Rows {
    return this.tables.condition.rows;
  }

  /** The newest first. */
  getConditionOrderSno(): readonly number[] {
    return this.conditionNumbers.toReversed();
  }

  /** Of the last push. 0 when there was none. */
  getConditionOrderLastSno(): number {
    return this.conditionNumbers.at(-1) ?? 0;
  }

  /** All up to this one are known. Without: none is, and they begin anew. */
  resetConditionOrderSno(known?: number): void {
    if (known === undefined) this.conditionNumbers = [];
    else this.conditionNumbers = [known, ...this.conditionNumbers.filter((number) => number > known)];
  }

  /** Condition orders of an account from files, by the number that a file gave them. */
  getTasks(projectid: unknown, local_task_no: unknown): Iterable<TradeRow> {
    return this.tasksByNumber.get(taskKey({ projectid, local_task_no }));
  }

  /** Everything that an account holds. */
  holdingsIn(projectid: unknown): TradeRow[] {
    return [...this.holdingsByProject.get(textOf(projectid))];
  }

  /** What the firm keeps of a security to lend it to this account alone. */
  getCreditPrivate(projectid: unknown, market: string, stkcode: string): TradeRow | undefined {
    return [...this.reservedBySecurity.get(`${projectid}:${market}:${stkcode}`)][0];
  }

  /** Everything that an account holds of a security: by side, hedge and scheme. */
  holdingsOf(projectid: unknown, market: string, stkcode: string): TradeRow[] {
    return [...this.holdingsBySecurity.get(`${projectid}:${market}:${stkcode}`)];
  }

  getInstrGroup(): Map<string, TradeRow> {
    return this.instrGroups;
  }

  getSchemeGroup(): Rows;
  getSchemeGroup(key: string): TradeRow | undefined;
  getSchemeGroup(key?: string): Rows | TradeRow | undefined {
    return key === undefined ? this.schemeGroups : this.schemeGroups.get(key);
  }

  setSchemeGroup(key: string, group: TradeRow): void {
    this.schemeGroups.set(key, group);
  }

  schemeName(row: TradeRow): string {
    return this.schemeInfo.get(getCombKeyID(row))?.get(textOf(row[FN_SCHEMEID])) ?? '';
  }

  saveSchemeNameList(rows: readonly TradeRow[]): void {
    for (const row of rows) {
      const key = getCombKeyID(row);
      const scheme = textOf(row[FN_SCHEMEID]) || '0';
      const schemes = this.schemeInfo.get(key) ?? new Map<string, string>();
      this.schemeInfo.set(key, schemes);
      if (textOf(row[FN_SCHEMESTATUS]) === SCHEME_DELETED) schemes.delete(scheme);
      else schemes.set(scheme, scheme === '0' ? NO_SCHEME : textOf(row[FN_SCHEMENAME]));
    }
  }
}

function securityOf(row: TradeRow): string {
  return `${row[FN_PROJECTID]}:${row[FN_MARKET]}:${row[FN_STKCODE]}`;
}
