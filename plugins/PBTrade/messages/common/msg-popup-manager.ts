import {
  type Clock,
  Dict,
  type Disposable,
  DisposableStore,
  PBDicts as F,
  formatDate,
  isRecord,
  messageLevelOf,
  messageTypeOf,
  PB_MENU,
  PB_MSG,
  processLog,
  publishedDay,
  storeEvent,
  type Told,
  type TradeRow,
  textOf,
  type UserPosts,
} from '@ob/trade';
import type { TradeCacheStore } from '../../data/common/trade-cache-store';
import {
  expiringOf,
  expiryLine,
  expiryNotice,
  getPayAmountFundInfo,
  heldFutures,
  paymentLine,
  paymentNotice,
  waitingAs,
  waitingNotice,
} from './reminders';
import { type IssuesOfToday, issuesOfToday } from './system-tips';
import { UntoldRefusals } from './untold-refusals';

type Rows = readonly TradeRow[];

/** What can be done today. */
export interface SystemTips {
  readonly newStockList: Rows;
  readonly newBondList: Rows;
  readonly putOptionList: Rows;
}

/** How a user wants to hear of a type of messages. */
export interface Reminding {
  readonly ispopup: boolean;
  readonly sound: string;
}

export interface PopupManagerHost {
  readonly clock: Clock;
  /** The firm's: it says which day it is. */
  readonly firmClock: Pick<Clock, 'now'>;
  readonly cache: Pick<TradeCacheStore, 'on' | 'notices' | 'recordsState' | 'getStkhold' | 'getAsset' | 'getOrder'>;
  userId(): unknown;
  posts(): UserPosts;
  hasMenu(menuid: number): boolean;
  reminding(type: string): Reminding | undefined;
  /** What the user has read today, and how he wants to see it. */
  readonly remind: { get(): unknown; set(value: object): void };

  calendar(): Promise<Told>;
  loadFutures(): Promise<boolean>;
  expiryOf(market: string, stkcode: string): string | undefined;
  loadAllotments(): Promise<Rows>;
  loadIssues(): Promise<Rows>;
  queryPutBackInfo(): Promise<Told>;

  /** To the user's messages. */
  sendNotice(topic: string, subType: string, rows: Rows): void;
  sendMarqueeMsg(msg: string, msgType: DueKind, fnKid: string): void;
  showMsgPopup(kind: PopupKind, messages: Rows): void;
  /** He has neither closed nor opened it. */
  isMsgPopupOpen(kind: PopupKind): boolean;
  /** He has read them, or they are over. */
  hideMsgPopup(kind: PopupKind): void;
  playSound(name: string): void;
  tellTips(tips: SystemTips): void;
}

/** What went wrong, what is urgent, what waits for the user, and what he only wants to hear. */
const kinds = ['failed', 'urgent', 'waiting', 'other'] as const;
export type PopupKind = (typeof kinds)[number];
/** What is paid for won issues, and futures that expire. */
type DueKind = 'hitIPO' | 'hitFutures';
/** However a user wants to hear of trades, he hears of these. */
const always = new Set<PopupKind>(['failed', 'urgent']);

/** Messages that come so close to each other are shown as one, in ms. */
const TOGETHER = 20;
/** However many come, each popup can be read, in ms. */
const READABLE = 1000;
/** Whether it is another day, and what the firm didn't answer, is looked at so often, in ms. */
const ROUND = 60_000;
const EMERGENCY = Object.keys(Dict.notice_level)[0];
const { ERROR, INSTR_WAIT_APPROVAL, INSTR_WAIT_EXEC, IPO_PAY_AMOUNT } = PB_MSG.NOTICE_SUB_TYPE;
const waiting = new Set<string>([INSTR_WAIT_APPROVAL, INSTR_WAIT_EXEC, IPO_PAY_AMOUNT]);
const { NOTICE_ORDER_FAILED, NOTICE_CANCEL_ORDER_FAILED, FILE_EXPORT_FAIL } = PB_MSG.NOTICE_SUB_TYPE;
const failures = new Set<string>([ERROR, NOTICE_ORDER_FAILED, NOTICE_CANCEL_ORDER_FAILED, FILE_EXPORT_FAIL]);
/** Of other messages their title alone tells that something failed, or that nobody knows what became of it. */
const FAILURE = /失败|未知|拒绝/;

/** Whatever tells users something outside the panels comes from here, while one is logged in. */
export class PBMsgPopupManager implements Disposable {
  private session = new DisposableStore();
  private day = '';
  /** Of which the firm had published what holds on it when it was asked. */
  private published = '';
  private tippedOn = '';
  /** What was told of the day: the firm may have nothing to add when it is asked once more. */
  private readonly duesTold = new Set<string>();
  /** What stands in the status bar of what falls due, with its day. */
  private readonly lines = new Map<DueKind, string>();
  private duties = new Set<() => Promise<boolean>>();
  /** What each message said when he was told. */
  private readonly told = new Map<string, string>();
  private fresh: TradeRow[] = [];
  private showing: Disposable | undefined;
  private shownAt = Number.NEGATIVE_INFINITY;
  /** The message of each instruction that waits for him, and '' of those that did. */
  private readonly waits = new Map<string, string>();
  private readonly over = new Set<string>();
  private returns = 0;
  private readonly popups = new Map<PopupKind, Rows>();

  constructor(private readonly host: PopupManagerHost) {}

  init(): void {
    this.close();
    const { cache, clock } = this.host;
    const session = new DisposableStore();
    this.session = session;
    session.add(cache.on(storeEvent.LoadingProgress, () => this.work()));
    session.add(cache.on<Rows>(storeEvent.NoticeChange, (changed) => this.noticeHandler(changed)));
    session.add(
      cache.on<ReadonlyMap<string, TradeRow>>(storeEvent.CalcInstrChange, (changed) => this.instrData(changed)),
    );
    session.add(clock.every(ROUND, () => this.work()));
    session.add(new UntoldRefusals(this.host));
    this.work();
  }

  close(): void {
    this.session.dispose();
    this.showing?.dispose();
    this.showing = undefined;
    this.popups.clear();
    this.waits.clear();
    this.over.clear();
    this.duties.clear();
    this.told.clear();
    this.fresh = [];
    this.day = '';
    this.published = '';
    this.tippedOn = '';
    this.duesTold.clear();
    this.lines.clear();
  }

  dispose(): void {
    this.close();
  }

  /**
   * Once a day, when the records are there, and once more when the firm has published what the day brings: at midnight, and
   * before, it knows of nothing. What it doesn't answer is asked again a round later.
   */
  private work(): void {
    if (this.host.cache.recordsState !== 'complete') return;
    const now = this.host.firmClock.now();
    const [today, published] = [formatDate('yyyyMMdd', new Date(now)), publishedDay(now)];
    if (today !== this.day || published !== this.published) {
      this.day = today;
      this.published = published;
      this.setToday();
      this.duties = new Set([() => this.showExpireFtContract(), () => this.getSystemTips()]);
      if (this.host.hasMenu(PB_MENU.IPO_INST)) this.duties.add(() => this.validateIPOPayAmount());
    }
    const { duties, session } = this;
    for (const duty of [...duties]) {
      duties.delete(duty);
      void duty()
        .catch((error) => {
          processLog.error('[PBMsgPopupManager] a reminder failed and is tried again', error);
          return false;
        })
        .then((isDone) => !isDone && session === this.session && duties.add(duty));
    }
  }

  // Messages

  noticeHandler(changed: Rows): void {
    const { notices } = this.host.cache;
    for (const [kind, rows] of this.popups) {
      // an answer that has come late makes another one of what was unknown
      const left = rows.filter((row) => notices.isNews(textOf(row[F.FN_KID])) && kindOf(row) === kind);
      if (left.length === rows.length) continue;
      if (left.length) this.popups.set(kind, left);
      else this.popups.delete(kind);
      if (!this.host.isMsgPopupOpen(kind)) continue;
      if (left.length) this.host.showMsgPopup(kind, left);
      else this.host.hideMsgPopup(kind);
    }
    const fresh = changed.filter((row) => {
      const kid = textOf(row[F.FN_KID]);
      const text = [F.FN_TITLE, F.FN_REMARK, F.FN_NOTICE_REMARK].map((name) => textOf(row[name])).join();
      if (!notices.isNews(kid) || this.told.get(kid) === text) return false;
      this.told.set(kid, text);
      const isEmpty = textOf(row[F.FN_NOTICE_SUB_TYPE]) === ERROR && !row[F.FN_REMARK];
      return !isEmpty && row['topic'] !== 'notice.timeout';
    });
    // a message takes a moment to come
    const past = fresh.map((row) => textOf(row[F.FN_KID])).filter((kid) => this.over.delete(kid));
    if (past.length) notices.read(past);
    if (fresh.length === past.length) return;
    this.fresh.push(...fresh);
    const { clock } = this.host;
    const pause = Math.max(TOGETHER, this.shownAt + READABLE - clock.passed());
    this.showing ??= clock.after(pause, () => this.showFresh());
  }

  private showFresh(): void {
    const { cache, reminding, isMsgPopupOpen, showMsgPopup, playSound } = this.host;
    const isNews = (row: TradeRow) => cache.notices.isNews(textOf(row[F.FN_KID]));
    const fresh = this.fresh.filter(isNews);
    this.fresh = [];
    this.showing = undefined;
    this.shownAt = this.host.clock.passed();
    let heard: TradeRow | undefined;
    for (const kind of kinds) {
      const rows = fresh.filter((row) => kindOf(row) === kind);
      heard ??= rows[0];
      const wanted = always.has(kind) ? rows : rows.filter((row) => reminding(messageTypeOf(row))?.ispopup);
      if (!wanted.length) continue;
      // of trades the latest are enough
      const unseen = kind !== 'other' && isMsgPopupOpen(kind) ? (this.popups.get(kind) ?? []).filter(isNews) : [];
      const shown = [...unseen.filter((row) => !wanted.includes(row)), ...wanted];
      this.popups.set(kind, shown);
      showMsgPopup(kind, shown);
    }
    const sound = heard && reminding(messageTypeOf(heard))?.sound;
    if (sound) playSound(sound);
  }

  // Instructions

  instrData(changed: ReadonlyMap<string, TradeRow>): void {
    const [uid, posts] = [this.host.userId(), this.host.posts()];
    const notices: TradeRow[] = [];
    const over: string[] = [];
    for (const row of changed.values()) {
      const waitsAs = waitingAs(row, uid, posts);
      for (const subType of [INSTR_WAIT_APPROVAL, INSTR_WAIT_EXEC]) {
        const key = `${textOf(row[F.FN_KID])}-${subType}`;
        const kid = this.waits.get(key);
        // it changes with each of its orders, and waits all the time
        if ((subType === waitsAs) === Boolean(kid)) continue;
        if (kid) {
          over.push(kid);
          this.waits.set(key, '');
        } else {
          // approved, sent back and approved by others, it may wait for him again
          const notice = waitingNotice(row, subType, this.waits.has(key) ? `${key}-${++this.returns}` : key);
          this.waits.set(key, textOf(notice[F.FN_KID]));
          notices.push(notice);
        }
      }
    }
    for (const subType of [INSTR_WAIT_APPROVAL, INSTR_WAIT_EXEC]) {
      const rows = notices.filter((notice) => notice[F.FN_NOTICE_SUB_TYPE] === subType);
      if (rows.length) this.host.sendNotice('instr', subType, rows);
    }
    // it is no news that something waits when it doesn't any more
    for (const kid of over) this.over.add(kid);
    if (over.length) this.host.cache.notices.read(over);
  }

  // What falls due. Each answers whether the firm has told everything that it takes.

  async showExpireFtContract(): Promise<boolean> {
    const { cache, calendar, loadFutures, expiryOf } = this.host;
    const { session, day } = this;
    const held = heldFutures(cache.getStkhold().values());
    if (!held.length) return this.tellDue('hitFutures');
    const [isLoaded, { errcode, data }] = await Promise.all([loadFutures(), calendar()]);
    if (session !== this.session) return true;
    if (!isLoaded || errcode) return false;
    const expiring = expiringOf(held, expiryOf, data, day);
    if (!expiring.length) return this.tellDue('hitFutures');
    const rows = expiring.map((one) => expiryNotice(one, day));
    this.tip(rows);
    return this.tellDue('hitFutures', expiryLine(expiring), rows.at(-1));
  }

  async validateIPOPayAmount(): Promise<boolean> {
    const { session, day } = this;
    const won = await this.host.loadAllotments();
    if (session !== this.session) return true;
    const { cache } = this.host;
    const { notices } = cache;
    const due = getPayAmountFundInfo(won, cache.getAsset());
    const rows = due.map((one) => paymentNotice(one, day));
    const kids = new Set(rows.map((row) => textOf(row[F.FN_KID])));
    // what was owed by an earlier answer is no news any more
    notices.read([...notices.rows.keys()].filter((kid) => kid.startsWith('payment-') && !kids.has(kid)));
    if (!due.length) return this.tellDue('hitIPO');
    this.tip(rows);
    // several are read in the list
    return this.tellDue('hitIPO', paymentLine(due), due.length === 1 ? rows[0] : undefined);
  }

  /** All of a kind in one line, which takes the place of the one before. Without a text nothing is due any more. */
  private tellDue(kind: DueKind, line = '', notice?: TradeRow): true {
    const told = line && `${this.day} ${line}`;
    if (told !== this.lines.get(kind)) this.host.sendMarqueeMsg(line, kind, textOf(notice?.[F.FN_KID]));
    this.lines.set(kind, told);
    return true;
  }

  private isNew(due: unknown): boolean {
    const told = JSON.stringify([this.day, due]);
    return !this.duesTold.has(told) && Boolean(this.duesTold.add(told));
  }

  private tip(rows: Rows): void {
    this.host.sendNotice('tips', PB_MSG.NOTICE_SUB_TYPE.IPO_PAY_AMOUNT, rows);
  }

  async getSystemTips(): Promise<boolean> {
    const { session, published } = this;
    const answers = await Promise.allSettled([this.host.loadIssues(), this.getPutOptionList()]);
    if (session !== this.session) return true;
    const failed = answers.filter((answer) => answer.status === 'rejected');
    for (const { reason } of failed) processLog.error('[PBMsgPopupManager.getSystemTips]', reason);
    const [issues, putOptionList] = answers.map((answer) => (answer.status === 'fulfilled' ? answer.value : []));
    // what is known doesn't wait for the rest, but is told once
    if (!failed.length || this.tippedOn !== published) {
      this.tippedOn = published;
      const { shares, bonds }: IssuesOfToday = issuesOfToday(issues!);
      const tips = { newStockList: shares, newBondList: bonds, putOptionList: putOptionList! };
      if (this.isNew(tips)) this.host.tellTips(tips);
    }
    return !failed.length;
  }

  async getPutOptionList(): Promise<Rows> {
    const { errcode, errmsg, data } = await this.host.queryPutBackInfo();
    if (errcode) throw new Error(`回售转股信息加载失败 ${errcode} ${errmsg}`);
    return data;
  }

  /** What was read yesterday is news today. */
  setToday(): void {
    const { remind } = this.host;
    const stored = remind.get();
    if (isRecord(stored) && textOf(stored['today']) === this.day) return;
    remind.set({ today: Number(this.day), isReadNewStock: false, isReadNewBond: false, isReadPutOption: false });
  }
}

function kindOf(row: TradeRow): PopupKind {
  if (failures.has(textOf(row[F.FN_NOTICE_SUB_TYPE])) || FAILURE.test(textOf(row[F.FN_TITLE]))) return 'failed';
  if (messageLevelOf(row) === EMERGENCY) return 'urgent';
  return waiting.has(textOf(row[F.FN_NOTICE_SUB_TYPE])) ? 'waiting' : 'other';
}
