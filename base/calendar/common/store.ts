import { makeAutoObservable, observable, runInAction } from 'mobx';
import { type Ask, answerFault } from '../../backend/common/ask';
import { type Day, type Month, shiftDay, shiftMonth } from '../../core/common/calendar';
import { Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { isRecord, splitList, type TradeRow, textOf } from '../../core/common/trade/row';
import { PB_LBM } from '../../core/common/vocabulary/function-ids';
import { buildEventTypeTree, type EventTypeNode, leavesOf, prunedTree } from './event-types';

// The user's investment calendar: the events of the months that he has looked at, and the messages of the last one. What
// is shown follows from these, from the types that he follows, and from the products that he has chosen.

export interface CalendarHost {
  readonly ask: Ask;
  /** The firm's. */
  today(): Day;
  eventTypes(): readonly TradeRow[];
  /** Asks for them again. */
  loadEventTypes(): Promise<void>;
  /** All that the user may see. */
  products(): readonly ProductOption[];
  /** The user's own settings. */
  readonly settings: { getItem(key: string): unknown; setItem(key: string, value: unknown): void };
}

export interface ProductOption {
  readonly value: string;
  readonly label: string;
}

export type EventKind = 'event' | 'msg';

export interface CalendarConfig {
  /** Nodes of the tree of event types. */
  readonly evSettingCheckedKeys: readonly string[];
}

const CONFIG = 'Settings::QueryPanelInvestmentCalendarConfig';
const SELECTION = 'Settings::QueryPanelInvestmentCalendarTypes';
const SHOWN = '1,2';
const GONE = '4';

const dayIn = (row: TradeRow, name: 'begindate' | 'enddate' | 'createdate') => textOf(row[name]);
const idOf = (event: TradeRow) => textOf(event['eventid']);
const around = (day: Day): Month[] => [-1, 0, 1].map((step) => shiftMonth(day.slice(0, 6), step));

export class InvestmentCalendarStore {
  today: Day;
  selectedDate: Day;
  sidebarDetailVisible = false;
  activeDetailPanel: EventKind = 'event';
  eventData: EventTypeNode[] = [];
  userConfig: CalendarConfig = { evSettingCheckedKeys: [] };
  selectedSubEventTypes: readonly string[] | undefined;
  /** Those that the user has chosen to look at; all that he has by now, as long as he hasn't. */
  private chosenProducts: readonly ProductOption[] | undefined;
  /** Whoever looks at one of these months asks for its events again. */
  private readonly failed = observable.set<Month>();
  messageFault = '';
  private loading = 0;
  private readonly months = observable.map<Month, readonly TradeRow[]>({}, { deep: false });
  private readonly messages = observable.map<Day, readonly TradeRow[]>({}, { deep: false });
  private readonly turns = new Map<string, number>();
  /** Pushes so far: what was asked before one may not know of it. */
  private changes = 0;
  private readonly messagesTold = new Emitter<void>();
  /** Messages have come, whoever asked for them. */
  readonly onMessages = this.messagesTold.event;

  constructor(private readonly host: CalendarHost) {
    this.today = host.today();
    this.selectedDate = this.today;
    makeAutoObservable<this, 'host' | 'turns' | 'changes' | 'messagesTold'>(this, {
      ...{ host: false, turns: false, changes: false, messagesTold: false, onMessages: false },
      // accounts come and go without telling
      ...{ products: false, projectidOption: false },
    });
  }

  /** With each login: the types, products and settings are the user's. */
  begin(): void {
    // what is on its way was asked for the user before
    this.changes++;
    this.months.clear();
    this.messages.clear();
    this.failed.clear();
    this.today = this.host.today();
    this.selectedDate = this.today;
    this.chosenProducts = undefined;
    this.learnTypes();
  }

  private learnTypes(): void {
    const { settings } = this.host;
    this.eventData = buildEventTypeTree(this.host.eventTypes());
    const stored = settings.getItem(CONFIG);
    const keys = isRecord(stored) ? stored['evSettingCheckedKeys'] : undefined;
    const all = leavesOf(this.eventData).map(({ value }) => value);
    this.userConfig = { evSettingCheckedKeys: Array.isArray(keys) ? keys.map(textOf) : all };
    const selection = settings.getItem(SELECTION);
    // who never chose sees new types too
    this.selectSubEventTypes(Array.isArray(selection) ? selection.map(textOf) : this.followedTypes, false);
  }

  /** Of the months that are looked at, those whose events couldn't be loaded. */
  get failedMonths(): Month[] {
    return around(this.selectedDate).filter((month) => this.failed.has(month));
  }

  /** Without them nothing can be shown. */
  get lacksTypes(): boolean {
    return !this.eventData.length;
  }

  get isLoading(): boolean {
    return this.loading > 0;
  }

  /** The tree without what the user doesn't follow. */
  get concernedEventData(): EventTypeNode[] {
    return prunedTree(this.eventData, new Set(this.userConfig.evSettingCheckedKeys));
  }

  get followedTypes(): string[] {
    return leavesOf(this.concernedEventData).map(({ event_type }) => event_type);
  }

  /** What touches the month that is looked at or one beside it: each event once, however long it is. */
  get eventList(): readonly TradeRow[] {
    const all = around(this.selectedDate).flatMap((month) => this.months.get(month) ?? []);
    const byId = new Map(all.map((event) => [idOf(event), event]));
    return this.passing([...byId.values()]);
  }

  get msgList(): readonly TradeRow[] {
    return this.passing(this.messages.get(this.today) ?? []);
  }

  /** Days that have something, by what it is. Each kind is worked out when somebody looks at it. */
  get meaningfulDate(): Readonly<Record<EventKind, ReadonlySet<number>>> {
    const store = this;
    return {
      get event() {
        return store.eventDays;
      },
      get msg() {
        return store.messageDays;
      },
    };
  }

  private get eventDays(): ReadonlySet<number> {
    const marked = new Set<number>();
    for (const row of [...this.months.values()].flat()) {
      const end = dayIn(row, 'enddate');
      for (let day = dayIn(row, 'begindate'); day && day <= end; day = shiftDay(day, 1)) marked.add(Number(day));
    }
    return marked;
  }

  private get messageDays(): ReadonlySet<number> {
    return new Set([...this.messages.values()].flat().map((row) => Number(dayIn(row, 'createdate'))));
  }

  /** Of all that he follows, whatever he looks at just now, and of his own events in any case. */
  get todayMessages(): readonly TradeRow[] {
    // who is reminded on a Sunday of what comes on Monday reads it on Monday
    const isDue = (row: TradeRow) => Boolean(row['eventid']) && dayIn(row, 'begindate') >= this.today;
    const all = (this.messages.get(this.today) ?? []).filter(
      (row) => dayIn(row, 'createdate') === this.today || isDue(row),
    );
    const followed = new Set(this.passing(all, this.followedTypes, this.products));
    return all.filter((message) => message['eventid'] || followed.has(message));
  }

  get products(): readonly ProductOption[] {
    return this.host.products();
  }

  /** Of these products events are shown, besides those that belong to none. */
  get projectidOption(): readonly ProductOption[] {
    return this.chosenProducts ?? this.products;
  }

  productName(projectid: string): string {
    return this.products.find(({ value }) => value === projectid)?.label ?? projectid;
  }

  eventsOn(day: Day): TradeRow[] {
    return this.eventList.filter((event) => dayIn(event, 'begindate') <= day && dayIn(event, 'enddate') >= day);
  }

  /** The look of its category. */
  toneOf(row: TradeRow): string {
    const type = textOf(row['subeventtype']);
    const known = this.eventData.find((top) => leavesOf([top]).some(({ event_type }) => event_type === type));
    return known?.className ?? '';
  }

  /** Where the user does something about it; 0 where that is only known here. */
  menuOf(row: TradeRow): number {
    const type = textOf(row['subeventtype']);
    return Number(this.host.eventTypes().find((one) => textOf(one['subeventtype']) === type)?.['goto_menuid']) || 0;
  }

  typeName(row: TradeRow): string {
    const type = textOf(row['subeventtype']);
    return leavesOf(this.eventData).find(({ event_type }) => event_type === type)?.label ?? '';
  }

  selectDate(day: Day): void {
    this.selectedDate = day;
    void this.queryEventListByDate();
  }

  showDay(day: Day): void {
    this.selectDate(day);
    this.sidebarDetailVisible = true;
  }

  closeDay(): void {
    this.sidebarDetailVisible = false;
  }

  setActiveDetailPanel(kind: EventKind): void {
    this.activeDetailPanel = kind;
  }

  selectProjectIdOption(products: readonly ProductOption[]): void {
    this.chosenProducts = products.length < this.products.length ? products : undefined;
  }

  selectSubEventTypes(types: readonly string[], isSaved = true): void {
    this.selectedSubEventTypes = types;
    if (isSaved) this.host.settings.setItem(SELECTION, types);
  }

  /** Follows other types of events: new ones are shown, dropped ones aren't, the rest stays as it was chosen. */
  updateConcernedInfo(config: CalendarConfig): void {
    const before = this.followedTypes;
    this.userConfig = config;
    const now = this.followedTypes;
    const kept = (this.selectedSubEventTypes ?? []).filter((type) => now.includes(type));
    const added = now.filter((type) => !before.includes(type));
    this.selectSubEventTypes([...new Set([...kept, ...added])]);
    this.host.settings.setItem(CONFIG, config);
  }

  /** The month of the day and those beside it. Who has none, or none that is there, is asked for. */
  async queryEventListByDate(date: Day = this.selectedDate): Promise<void> {
    const missing = around(date).filter((month) => !this.months.get(month)?.length);
    const loads = missing.map((month) => this.queryEventListForAMonth(month));
    if (this.lacksTypes) loads.push(this.loadTypes());
    if (loads.length) await this.during(Promise.all(loads));
  }

  /** Where they aren't known yet. */
  async loadTypes(): Promise<void> {
    if (!this.lacksTypes) return;
    await this.host.loadEventTypes();
    runInAction(() => this.learnTypes());
  }

  async queryEventListForAMonth(month: Month): Promise<void> {
    const isLatest = this.ask(month);
    const { changes } = this;
    const begindate = `${month}01`;
    const enddate = shiftDay(`${shiftMonth(month, 1)}01`, -1);
    const { errcode, errmsg, data } = await this.host.ask(PB_LBM.INVESTMENTCALENDAR_EVENTLIST_QUERY, {
      ...{ begindate, enddate, status: SHOWN },
    });
    if (!isLatest()) return;
    if (errcode) {
      processLog.warn('[投资日历] 事件加载失败', month, errcode, errmsg);
      return runInAction(() => void this.failed.add(month));
    }
    if (changes !== this.changes) return this.queryEventListForAMonth(month);
    runInAction(() => {
      this.failed.delete(month);
      this.months.set(month, data.map(this.enriched));
    });
  }

  async queryMsgListForLastMonth(): Promise<void> {
    const enddate = this.today;
    const isLatest = this.ask('messages');
    const asked = { begindate: shiftMonth(enddate, -1), enddate, status: SHOWN };
    const { errcode, errmsg, data } = await this.during(this.host.ask(PB_LBM.INVESTMENTCALENDAR_MESSAGE_QUERY, asked));
    if (!isLatest()) return;
    runInAction(() => {
      this.messageFault = answerFault({ errcode, errmsg });
      if (!errcode) this.messages.replace([[enddate, data.map(this.enriched).sort(byDay)]]);
    });
    if (!errcode) this.messagesTold.fire();
  }

  /** True when another day has begun, with messages of its own. */
  turnDay(): boolean {
    const before = this.today;
    if (before === this.host.today()) return false;
    this.today = this.host.today();
    // who writes something down in the morning means this day
    if (this.selectedDate === before) this.selectedDate = this.today;
    if (this.months.size) void this.queryEventListByDate();
    return true;
  }

  /** A message has come. False when it couldn't be learnt which. */
  async pushedMessage(): Promise<boolean> {
    processLog.info('[投资日历] [msg change] trigger msg update');
    this.turnDay();
    const { today } = this;
    if (!this.messages.get(today)?.length) {
      await this.queryMsgListForLastMonth();
      return !this.messageFault;
    }
    const isLatest = this.ask('messages');
    const asked = { begindate: today, enddate: today, status: SHOWN };
    const { errcode, errmsg, data } = await this.host.ask(PB_LBM.INVESTMENTCALENDAR_MESSAGE_QUERY, asked);
    if (!isLatest()) return true;
    if (errcode) {
      processLog.warn('[投资日历] 消息加载失败', errcode, errmsg);
      return false;
    }
    const older = (this.messages.get(today) ?? []).filter((row) => dayIn(row, 'createdate') !== today);
    runInAction(() => this.messages.set(today, [...older, ...data.map(this.enriched)].sort(byDay)));
    this.messagesTold.fire();
    return true;
  }

  /** An event has changed, or so many that they aren't named. */
  async pushedEvent(rows: unknown): Promise<void> {
    this.changes++;
    const [row] = [rows].flat();
    if (!isRecord(row) || !idOf(row)) {
      processLog.info('[投资日历] [event] [multiple change]');
      return this.reload();
    }
    const [id, stat] = [idOf(row), textOf(row['stat'])];
    processLog.info(`[投资日历] [event] [single change] [stat: ${stat}] [id: ${id}]`);
    if (stat === GONE) return this.replace(id, undefined);
    const asked = { eventid: Number(id), begindate: 0, enddate: 0 };
    const isLatest = this.ask(`event ${id}`);
    const { errcode, data } = await this.host.ask(PB_LBM.INVESTMENTCALENDAR_EVENTLIST_QUERY, asked);
    if (!isLatest()) return;
    if (errcode) return this.reload();
    // one that the firm doesn't tell of is no longer there for this user
    this.replace(id, data[0] && this.enriched(data[0]));
  }

  /** He has read it, wherever he looks next. */
  async markRead(message: TradeRow): Promise<void> {
    const msgid = textOf(message['msgid']);
    if (textOf(message['status']) === '2') return;
    const told = await this.host.ask(PB_LBM.INVESTMENTCALENDAR_MESSAGE_REPORT, { msgid, status: '2' });
    if (told.errcode) return processLog.warn('[投资日历] 未能标为已读', msgid, told.errcode, told.errmsg);
    runInAction(() => {
      for (const [day, rows] of this.messages) {
        this.messages.set(
          day,
          rows.map((row) => (textOf(row['msgid']) === msgid ? { ...row, status: '2' } : row)),
        );
      }
    });
  }

  private passing(
    rows: readonly TradeRow[],
    types = this.selectedSubEventTypes,
    products = this.projectidOption,
  ): TradeRow[] {
    const [wanted, own] = [new Set(types), new Set(products.map(({ value }) => value))];
    return rows.filter((row) => {
      const projects = splitList(row['projectids']);
      return wanted.has(textOf(row['subeventtype'])) && (!projects.length || projects.some((one) => own.has(one)));
    });
  }

  /** What is looked at comes first, not what is today. */
  private async reload(): Promise<void> {
    runInAction(() => this.months.clear());
    await this.queryEventListByDate();
  }

  private replace(id: string, event: TradeRow | undefined): void {
    const [from, to] = event ? [dayIn(event, 'begindate').slice(0, 6), dayIn(event, 'enddate').slice(0, 6)] : ['', ''];
    for (const [month, rows] of [...this.months]) {
      const others = rows.filter((row) => idOf(row) !== id);
      const isHere = event && month >= from && month <= to;
      if (isHere || others.length !== rows.length) this.months.set(month, isHere ? [...others, event] : others);
    }
  }

  private readonly enriched = (row: TradeRow): TradeRow => {
    const type = textOf(row['subeventtype']);
    const known = this.host.eventTypes().find((one) => textOf(one['subeventtype']) === type);
    return { ...row, subbusitype: known?.['subbusitype'] ?? '' };
  };

  /** Of several questions to the same thing the last one counts. */
  private ask(about: string): () => boolean {
    const turn = (this.turns.get(about) ?? 0) + 1;
    this.turns.set(about, turn);
    return () => this.turns.get(about) === turn;
  }

  private async during<T>(work: Promise<T>): Promise<T> {
    this.loading++;
    try {
      return await work;
    } finally {
      runInAction(() => this.loading--);
    }
  }
}

const byDay = (a: TradeRow, b: TradeRow) => dayIn(a, 'createdate').localeCompare(dayIn(b, 'createdate'));
