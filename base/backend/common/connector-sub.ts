import { type Clock, sleep } from '../../core/common/clock';
import { type Answer, formatDataset, getDatasetValue, hasDataSet, toDataset } from '../../core/common/dataset';
import { type Disposable, DisposableStore, Emitter } from '../../core/common/lifecycle';
import { processLog } from '../../core/common/process-log';
import { isRecord, recordsIn, type TradeRow, textOf } from '../../core/common/trade/row';
import { PB_LBM, PB_TOPIC } from '../../core/common/vocabulary/function-ids';
import type { Api } from './api';
import { ACCOUNT_HEARD, OF_LOAD, RECORDS_COMPLETE } from './envelope';
import { HeardAccounts } from './heard-accounts';
import { MSG_EVENTS } from './msg-events';
import type { MsgManager } from './msg-manager';

export interface SubscriptionHost {
  readonly clock: Clock;
  readonly api: Pick<Api, 'callLBM' | 'callLBMAsync' | 'writeOBLog'>;
  readonly messages: Pick<
    MsgManager,
    'addDataHandler' | 'bindPidCounts' | 'bindFixUserFilter' | 'emit' | 'event' | 'on' | 'user'
  >;
  /** The user has this account, as far as the terminal knows. */
  isOwn(projectid: string): boolean;
  showMessage(title: string, text: string): void;
  /** The firm sends the records. Here are the answer's tables. */
  onSubscribed(tables: readonly unknown[]): void;
}

/**
 * Of the day's records. "behind": the line to the firm is gone, or has just come back, so what is there may be old.
 * "failed": the user was told that they don't come. "ended": the firm doesn't serve this login any more, and nothing new comes.
 */
export type RecordsState = 'loading' | 'complete' | 'behind' | 'failed' | 'ended';

export interface SubscriptionModes {
  /** As in `getMiniMode`. */
  miniMode: 0 | 1;
  lightMode: 0 | 1;
}

const CONFIRMED = 'connector.sub.status';
const CHECK_PAUSE = 2000;
const TRIES = 3;
/** A line that is gone for less than this needs no word. */
const SHORT_GAP = 1000;
/** Until then it has been asked for what was missed, or there was nothing. */
const CATCH_UP = 5000;
const PAUSE = 5000;
const LOAD_CHECK = 5000;
/** A load of which nothing comes for so long is asked for again, and then after twice as long: a busy firm may only be slow. */
const STALLED = 30_000;
/** Answers and pushes take different ways, and a busy machine hears pushes late. Who takes them for lost too soon orders twice. */
const ARRIVAL = 5000;
/** So long others wait for the records of some accounts. */
const PART_LIMIT = 60_000;
/** Nobody waits for them any longer: the word that they have come may be lost. */
const SLOWEST_PART = 600_000;
/** Account 0 is any of them. */
const ANY_ACCOUNT = { event_name: 'asset', funcid: PB_LBM.CACHE_ASSET, projectid: 0 };
/**
 * That data of its own has changed the firm says once, and to those who hear its pushes. Who had no line just then, or was still
 * logging in, would go by the old: send orders to whom the workflow doesn't name any more, or for an account that is frozen.
 */
const UNTOLD = [{ event_name: 'fundworkflow' }, ANY_ACCOUNT];
/** A line that said nothing for some seconds is noticed by nobody: who was given an account just then would miss it all day. */
export const LOOK_ANEW = 5 * 60_000;

/** A load of some accounts. */
interface Part {
  readonly accounts: readonly string[];
  /** Those of which nobody has said that they have come. */
  readonly awaited: Set<string>;
  isAnswered: boolean;
  /** All has come, or nothing more does. */
  end(isWhole?: boolean): void;
  /** The next load doesn't wait for it any more. */
  giveWay(): void;
  readonly passed: Promise<void>;
}

/**
 * Ends the login: once the back end has confirmed that its connector hears the firm's pushes, or has kept silent for ten
 * seconds, the day's records are asked for, and what changes in them is pushed from then on. Another server of the firm
 * knows nothing of that, and is asked anew.
 */
export class CheckConnectorSubStatus implements Disposable {
  counts = 0;
  readonly allCnts = 5;
  /** The back end has confirmed. */
  result = false;
  /** It has not, and nobody waits for it any more. */
  isErrorHandle = false;
  /** When the day's records were last asked for, in milliseconds since 1970. */
  askedAt = 0;
  private timer: Disposable | undefined;
  private lineTimer: Disposable | undefined;
  private hasLine = true;
  private modes: SubscriptionModes | undefined;
  private hasLoggedIn = false;
  private loading: Promise<void> | undefined;
  /** The last question for missed pushes, until the firm has said that they are sent. */
  private missing: unknown;
  /** A load of some accounts. Its end could be taken for that of all records, so that loads follow one another. */
  private part: Part | undefined;
  /** Such loads that take longer than others wait for them: their end still comes. */
  private readonly slow = new Set<Part>();
  /** The accounts of such loads that haven't ended on this line: one that nobody waits for any more may still be served. */
  private readonly apart = new Set<string>();
  /** A load of all was answered, and its records went with the line. */
  private hasLostAll = false;
  /** When something of a load last came, or the firm said that it would. */
  private movedAt = Number.NEGATIVE_INFINITY;
  private patience = STALLED;
  /** So many had the last load of all, since the login. */
  private all = 0;
  private readonly owned = new DisposableStore();
  private current: RecordsState = 'loading';
  private readonly changed = new Emitter<RecordsState>();
  readonly onRecordsChange = this.changed.event;
  /** The line was gone, however shortly, and nobody knows yet whether something was missed. */
  private isCatchingUp = false;
  /** Nobody has asked the firm since then: what it says meanwhile tells nothing of that. */
  private isUnasked = false;
  private lostAt = Number.NEGATIVE_INFINITY;
  /** When loads were asked for whose records have not all come. */
  private readonly asked: number[] = [];
  private readonly toldAll = new Emitter<number>();
  /** The firm has sent all records that there were at this time of the clock (`passed`), and they have had time to get here. */
  readonly onTold = this.toldAll.event;
  private readonly caught = new Emitter<void>();
  /** The records are current: after a load, and after each gap in the line, also one that no user is told of. */
  readonly onCurrent = this.caught.event;
  private readonly heard = new HeardAccounts();
  private readonly unheard = new Emitter<readonly string[]>();
  /** The firm may have stopped telling of these, though their user has them: what is here of them may be old. */
  readonly onUnheard = this.unheard.event;

  constructor(private readonly host: SubscriptionHost) {
    const { messages } = host;
    this.owned.add(
      messages.on<readonly TradeRow[]>(MSG_EVENTS.dataChange, (rows) => {
        const changed = rows.filter((row) => row !== ANY_ACCOUNT && row['funcid'] === PB_LBM.CACHE_ASSET);
        for (const { projectid } of changed) this.heard.doubt(projectid);
        if (!changed.length || !this.hasLine) return;
        this.mayMiss();
        this.awaitMissed();
      }),
    );
    // orders wait for a workflow that has changed, and nothing says that of it
    this.owned.add(host.clock.every(LOOK_ANEW, () => this.hasLine && this.isServed && this.tellUntold([ANY_ACCOUNT])));
    this.owned.add(host.clock.every(LOAD_CHECK, () => this.checkLoad()));
    this.owned.add(
      messages.addDataHandler(PB_TOPIC.MSG_PUB, (push) => {
        if (isRecord(push) && push['topic'] === CONFIRMED) this.handleSubStatus();
      }),
    );
    this.owned.add(
      messages.addDataHandler(PB_TOPIC.FINAL, (message) => {
        if (!isRecord(message)) return;
        if (message['mpoint'] === OF_LOAD || message['topic'] === MSG_EVENTS.loadingFinished)
          this.movedAt = host.clock.passed();
        if (![RECORDS_COMPLETE, ACCOUNT_HEARD].includes(textOf(message['topic']))) return;
        const rows = isRecord(message['data']) ? recordsIn(message['data']['data']) : [];
        const accounts = rows.map(({ projectid }) => textOf(projectid));
        if (message['topic'] === ACCOUNT_HEARD) {
          for (const one of accounts) this.heard.heard(one);
          return this.caughtUp();
        }
        const { part } = this;
        const slow = [...this.slow];
        // accounts report one by one, and the end of another load may name some
        for (const one of [part, ...slow]) for (const account of accounts) one?.awaited.delete(account);
        for (const one of slow) if (!one.awaited.size) one.end(true);
        if (part || this.isPart(accounts)) {
          // who has only these left is told of a load of all by the same names
          for (const one of accounts) this.apart.delete(one);
          // one that was given up may be served while the next is under way, and the end of a slow one names what has come of that
          const isOwn = slow.length ? !part?.awaited.size : accounts.some((one) => part?.accounts.includes(one));
          return isOwn || !accounts.length ? part?.end(true) : undefined;
        }
        this.all = accounts.length;
        this.patience = STALLED;
        this.hasLostAll = false;
        this.setRecords(this.hasLine ? 'complete' : 'behind');
        this.tellCurrent();
        this.tellTold(this.asked.shift());
      }),
    );
  }

  /** The firm says that a load has ended, and not which, but names its accounts. */
  private isPart(accounts: readonly string[]): boolean {
    return accounts.length > 0 && accounts.length < this.all && accounts.every((one) => this.apart.has(one));
  }

  /** Until they are complete, what the window has of them may be old, or only a part. */
  get records(): RecordsState {
    return this.current;
  }

  /** Nothing that the firm has pushed while there was no line is missing: who acts by himself on what the records say waits for that. */
  get isCurrent(): boolean {
    return this.current === 'complete' && this.hasLine && !this.isCatchingUp;
  }

  /**
   * What has no record isn't there. Who has very many, or has chosen a mode that needs less, is sent a part of them: an order that was
   * matched while there was no line may have none.
   */
  get isWhole(): boolean {
    const { miniMode, lightMode } = this.modes ?? {};
    return !miniMode && !lightMode && Number(this.host.messages.user.VELTA_FIX_USER_FILTER) !== 1;
  }

  /** A user is logged in, and the base information is there. */
  login(modes: SubscriptionModes): void {
    this.modes = modes;
    this.hasLoggedIn = false;
    this.all = 0;
    this.patience = STALLED;
    this.setRecords('loading', true);
    this.resetConnectSubStatus();
    this.checkConnectorSubStatus();
  }

  /** The user is served by another server, as soon as that can be reached. */
  serverChanged(): void {
    if (!this.modes || this.current === 'ended') return;
    // asked for what was missed a moment ago, it had nothing to send
    this.lostAt = this.host.clock.passed();
    this.setRecords('loading');
    this.resetConnectSubStatus();
    this.checkConnectorSubStatus();
  }

  resetConnectSubStatus(): void {
    this.timer?.dispose();
    this.result = false;
    this.counts = 0;
    this.isErrorHandle = false;
    this.loseLoads();
    this.hasLostAll = false;
  }

  /** Records that were on their way never come. */
  lineLost(): void {
    this.loseLoads();
    this.hasLostAll = this.isComing;
  }

  /** The firm has said that it sends all records, and they aren't there. */
  private get isComing(): boolean {
    return (this.result || this.isErrorHandle) && !this.loading && this.current === 'loading';
  }

  /**
   * A site that says nothing for some seconds, and keeps its line, may lose the end of a load. Everything that changes waits for
   * that on its way to the window.
   */
  private checkLoad(): void {
    if (!this.isComing || !this.hasLine || this.host.clock.passed() < this.movedAt + this.patience) return;
    processLog.warn('[login] [subLoadInfo] nothing more comes of the records of the day, they are asked for again');
    this.patience *= 2;
    void this.load();
  }

  /** Of the line, or of another server. What has no answer yet is asked for again. */
  private loseLoads(): void {
    this.losePart();
    this.apart.clear();
    for (const one of this.part?.accounts ?? []) this.apart.add(one);
    this.asked.splice(0, this.asked.length - (this.loading ? 1 : 0));
  }

  checkConnectorSubStatus(): void {
    if (this.result || this.isErrorHandle) return;
    if (this.counts >= this.allCnts) return this.giveUp();
    processLog.info('[CheckConnectorSubStatus] start! [Count]:', this.counts);
    this.host.api.callLBM(PB_LBM.CHECK_CONNECTOR_SUB_STATUS, {}, () => {}, CHECK_PAUSE);
    this.counts++;
    this.timer = this.host.clock.after(CHECK_PAUSE, () => this.checkConnectorSubStatus());
  }

  handleSubStatus(): void {
    if (!this.modes || this.result || this.isErrorHandle) {
      return processLog.info('[CheckConnectorSubStatus] has check or error handle!');
    }
    this.result = true;
    processLog.info('[CheckConnectorSubStatus] success!');
    this.timer?.dispose();
    this.proceed();
  }

  /**
   * Asks for the day's records of all projects. Without them the lists look empty, not broken, so a user who does not get
   * them is told. While one request is on its way another one would bring nothing new.
   */
  load(): Promise<void> {
    if (!this.modes || this.current === 'ended') return Promise.resolve();
    this.setRecords('loading');
    this.loading ??= this.askForRecords(this.modes).finally(() => {
      this.loading = undefined;
      this.movedAt = this.host.clock.passed();
    });
    return this.loading;
  }

  /** Calls and pushes get through, or don't. */
  lineChanged(isThere: boolean): void {
    const isBack = isThere && !this.hasLine;
    this.hasLine = isThere;
    if (!isThere) {
      // what a silent site had to say may be lost, though its line stays. It may also be busy with the load: it gets one more at once,
      // and others only when nothing comes
      this.hasLostAll ||= this.isComing && this.asked.length < 2;
      this.mayMiss();
      this.lostAt = this.host.clock.passed();
      this.losePart();
      this.heard.renewed();
      this.heard.doubt();
    }
    this.lineTimer?.dispose();
    if (isThere) this.awaitMissed();
    else this.lineTimer = this.host.clock.after(SHORT_GAP, () => this.fellBehind());
    if (!isBack || !this.isServed) return;
    // the push side asks as well, unless the line broke before it had heard of the load
    if (this.hasLostAll) void this.load();
    this.hasLostAll = false;
    this.tellUntold();
  }

  private get isServed(): boolean {
    return this.hasLoggedIn && this.current !== 'ended';
  }

  private tellUntold(rows: readonly TradeRow[] = UNTOLD): void {
    this.host.messages.emit(MSG_EVENTS.dataChange, rows);
    this.host.messages.emit(MSG_EVENTS.lineBack);
  }

  /**
   * Asks the firm for the pushes that came after the numbers in `params`, until it has sent them. After an outage nobody may
   * take the records for complete before.
   */
  async loadMissing(params: object): Promise<void> {
    this.missing = params;
    const { api, clock, isOwn } = this.host;
    for (;;) {
      this.isUnasked = false;
      const askedAt = clock.passed();
      const isLoading = (projectid: string) =>
        [this.part, ...this.slow].some((part) => part?.accounts.includes(projectid));
      const isMeant = (projectid: string) => isOwn(projectid) && !isLoading(projectid);
      const question = this.heard.question(params, askedAt, isMeant);
      const { errcode, errmsg } = await api.callLBMAsync(PB_LBM.FIXED_MSG_LOAD, question, { isQuery: true });
      // a load brings it as well; before that another server has nothing to send, and says that all went well
      const isLoaded = ['behind', 'complete'].includes(this.current);
      if (!errcode && isLoaded) {
        // nor does it send what belongs to the accounts that it is just loading
        this.tellTold(askedAt, !this.part);
        this.tellUnheard(this.heard.takeIdle());
      } else if (!isLoaded) this.heard.giveUp(askedAt);
      // a later one asks for the same, and more
      if (this.missing !== params) return;
      if (!errcode || !isLoaded) break;
      processLog.warn('[PBMSG_FIXED] missed pushes do not come', errcode, errmsg);
      await sleep(clock, PAUSE);
      if (this.missing !== params) return;
    }
    this.missing = undefined;
    this.caughtUp();
  }

  private mayMiss(): void {
    this.isCatchingUp = true;
    this.isUnasked = true;
  }

  /** It is asked for what was missed, or there is nothing to ask by. */
  private awaitMissed(): void {
    this.lineTimer?.dispose();
    this.lineTimer = this.host.clock.after(CATCH_UP, () => {
      this.isUnasked = false;
      this.caughtUp();
      this.fellBehind();
    });
  }

  /** The line is gone for longer, or the firm doesn't send what was missed: whoever waits for that has to see why. */
  private fellBehind(): void {
    if (this.isCatchingUp && this.current === 'complete') this.setRecords('behind');
  }

  /** The firm has sent what was missed while there was no line. */
  private caughtUp(): void {
    // it is also asked now and then while the line is there
    if (!this.hasLine || !this.isCatchingUp || this.isUnasked || this.missing || !this.heard.hasAll) return;
    this.isCatchingUp = false;
    if (this.current === 'behind') this.setRecords('complete');
    this.tellCurrent();
  }

  private tellTold(askedAt: number | undefined, isAll = true): void {
    if (askedAt === undefined) return;
    this.host.clock.after(ARRIVAL, () => {
      // what was on its way when the line broke hasn't arrived: it is asked for again
      if (askedAt < this.lostAt) return;
      // first, as nothing is told of them
      this.tellUnheard(this.heard.takeSilent(askedAt));
      if (isAll) this.toldAll.fire(askedAt);
    });
  }

  private tellUnheard(accounts: readonly string[]): void {
    if (accounts.length) {
      processLog.warn('[PBMSG_FIXED] the firm may not tell of these any more', accounts);
      this.unheard.fire(accounts);
    }
    this.caughtUp();
  }

  private tellCurrent(): void {
    if (this.isCurrent) this.caught.fire();
  }

  /** Only another login brings records again. */
  sessionEnded(): void {
    this.resetConnectSubStatus();
    this.isErrorHandle = true;
    this.setRecords('ended');
  }

  /** Asks once for the records of some projects alone. False when the firm hasn't said that all of them were sent. */
  async loadProjects(projects: readonly unknown[]): Promise<boolean> {
    while (this.part) await this.part.passed;
    // a load of all brings them as well
    if (!this.modes || !projects.length || this.current === 'loading') return false;
    const reportsno = toDataset(
      ['projectid'],
      projects.map((projectid) => [projectid]),
    );
    const [giveWay, passed] = gate<void>();
    const [resolve, ended] = gate<boolean>();
    const accounts = projects.map(textOf);
    const part: Part = {
      ...{ accounts, awaited: new Set(accounts), isAnswered: false, passed },
      giveWay: () => {
        // its answer may come after its end, when the next one is under way
        if (this.part === part) this.part = undefined;
        giveWay();
      },
      end: (isWhole = false) => {
        this.slow.delete(part);
        part.giveWay();
        resolve(isWhole);
      },
    };
    this.part = part;
    for (const one of part.accounts) this.apart.add(one);
    this.heard.renewed(part.accounts);
    const { api, clock } = this.host;
    const asked = { reportsno, ...this.modes };
    const { errcode } = await api.callLBMAsync(PB_LBM.LOAD_INFO_SUB, asked, { isQuery: true });
    if (errcode) part.end();
    part.isAnswered = true;
    const limits = new DisposableStore();
    limits.add(
      clock.after(PART_LIMIT, () => {
        this.slow.add(part);
        part.giveWay();
      }),
    );
    limits.add(clock.after(SLOWEST_PART, () => part.end()));
    const isWhole = await ended;
    limits.dispose();
    return isWhole;
  }

  /** Nobody waits for the rest of it. One that has no answer is asked for again on the next line. */
  private losePart(): void {
    if (this.part?.isAnswered) this.part.end();
    this.loseSlow();
  }

  private loseSlow(): void {
    for (const one of this.slow) one.end();
  }

  dispose(): void {
    this.missing = undefined;
    this.timer?.dispose();
    this.lineTimer?.dispose();
    this.owned.dispose();
  }

  private setRecords(state: RecordsState, isLogin = false): void {
    if (state === this.current || (this.current === 'ended' && !isLogin)) return;
    this.current = state;
    this.changed.fire(state);
  }

  private giveUp(): void {
    this.isErrorHandle = true;
    const { g_userid } = this.host.messages.user.PB_GPARAMS;
    this.host.api.writeOBLog(`[CheckConnectorSubStatus] Failed! [userid]:${g_userid}`);
    this.proceed();
  }

  private proceed(): void {
    const { messages } = this.host;
    if (!this.hasLoggedIn) {
      this.hasLoggedIn = true;
      messages.emit(messages.event.loginFinish, messages.user.PB_GPARAMS);
    }
    void this.load();
  }

  private async askForRecords(modes: SubscriptionModes): Promise<void> {
    const { api, clock, showMessage } = this.host;
    while (this.part) await this.part.passed;
    // it brings theirs as well
    this.loseSlow();
    this.askedAt = clock.passed();
    this.asked.push(this.askedAt);
    const params = { reportsno: toDataset(['projectid'], []), ...modes };
    for (let tries = 1; tries <= TRIES; tries++) {
      processLog.info('[login] [subLoadInfo] 重载流水', tries);
      this.heard.renewed();
      const answer = await api.callLBMAsync(PB_LBM.LOAD_INFO_SUB, params, { formatData: false, isQuery: true });
      if (!answer.errcode) {
        if (this.current === 'ended') return;
        this.bind(answer.jdata);
        // pushes come from now on, and what the login has loaded is older
        return this.host.messages.emit(MSG_EVENTS.dataChange, UNTOLD);
      }
      processLog.error('[login] [subLoadInfo] the records of the day do not come', answer.errcode, answer.errmsg);
      if (tries < TRIES) await sleep(clock, PAUSE);
      // the user has been told what to do, and loading again isn't it
      if (this.current === 'ended') return;
    }
    this.setRecords('failed');
    showMessage(
      '提示',
      '当日指令、委托、成交等流水加载失败，列表数据可能不完整。请点击右上角“重载数据”；若仍失败，请重新启动终端并登录。',
    );
  }

  private bind(answer: Answer | null): void {
    const { messages, onSubscribed } = this.host;
    const [row] = hasDataSet(answer, 1) ? getDatasetValue(answer, 1) : [];
    if (row) {
      messages.bindPidCounts({ pidcounts: row['pidCounts'] });
      messages.bindFixUserFilter(row['fixuserfilter']);
    }
    onSubscribed(formatDataset(answer, false, true));
  }
}

function gate<T>(): [open: (value: T) => void, opened: Promise<T>] {
  let open = (_value: T) => {};
  const opened = new Promise<T>((resolve) => (open = resolve));
  return [open, opened];
}
