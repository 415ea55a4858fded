import { setImmediate } from 'node:timers/promises';
import type { Clock } from '../../base/core/common/clock';
import { toDataset } from '../../base/core/common/dataset';
import { formatDate } from '../../base/core/common/date';
import { add } from '../../base/core/common/decimal';
import type { TradeRow } from '../../base/core/common/trade/row';
import { StrategyInfo } from '../../base/core/common/vocabulary/codes';
import { PB_LBM, PB_TOPIC } from '../../base/core/common/vocabulary/function-ids';
import { encodeNotice, encodePush, type Outgoing } from '../../base/schema/node/firm';
import { compactRow } from '../common/compact-rows';
import type { Notice } from '../common/exchange/notices';
import type { Change } from '../common/exchange/rows';
import type { Faults } from '../common/faults';
import { hasProject, projectIds } from '../common/seed-projects';
import type { Logins, Session } from './logins';

type Numbered = Outgoing & { recvid: string; sno: number };

/** In one frame, when much is sent at once. */
const ROWS = 500;

/**
 * Each project is a numbered stream. A number is used once, whether anybody hears it or not, and what was sent under it
 * stays here, so that it can be sent again.
 */
export class Pushes {
  private readonly streams = new Map<number, Numbered[]>();
  private readonly listeners = new Map<Session, Set<number>>();
  /** They are sent each record once more, as files have it. */
  private readonly compact = new WeakSet<Session>();
  private readonly conditionChanges = new Map<number, number>();
  private lastMid = 0;
  private server = 0;

  constructor(
    private readonly clock: Clock,
    private readonly logins: Logins,
    private readonly faults: Faults,
  ) {}

  /** Which server the users are on. Another one knows no subscriptions and counts anew. */
  currentServer(): number {
    if (this.faults.take('move', {})) {
      this.server++;
      this.beginAnew();
    }
    return this.server;
  }

  /** Nobody hears anything any more, and what was sent is gone. */
  beginAnew(): void {
    this.listeners.clear();
    this.streams.clear();
  }

  publish(changes: readonly Change[]): void {
    const messages = changes.map(({ topic, projectid, row }) => this.number(projectid, this.message(topic, [row])));
    const heard: Numbered[] = [];
    let send = (message: Numbered): void => void heard.push(message);
    for (const message of messages) this.faults.deliver({ topic: message.topic }, () => send(message));
    // what comes late comes by itself
    send = (message) => this.send([message]);
    this.send(heard);
  }

  private send(messages: readonly Numbered[]): void {
    for (const [session, projects] of this.sessions()) {
      const own = messages.filter(({ recvid }) => projects.has(Number(recvid)));
      if (own.length) session.line?.send(encodePush(this.asHeard(session, own)));
    }
  }

  /**
   * From now on the session hears of these projects, beginning with all their records. A whole day takes seconds, in which
   * others are served too: what changes meanwhile is pushed at once, under a number above that of its record's older state.
   */
  async subscribe(
    session: Session,
    projects: ReadonlySet<number>,
    records: Iterable<Change>,
    isCompact = false,
  ): Promise<void> {
    const { line } = session;
    if (isCompact) this.compact.add(session);
    const known = this.listeners.get(session);
    this.listeners.set(session, new Set([...(known ?? []), ...projects]));
    const numbers = [...projects].map((projectid) => [String(projectid), this.stream(projectid).length]);
    const keys = ['msg_recvid', 'msg_pid_maxsno'];
    const table = { keys, rows: numbers, colnum: keys.length, rownum: numbers.length };
    this.sendJson(session, 'manage.cache_reload', table);

    for (const piece of this.pieces(records)) {
      line?.send(encodePush(this.asHeard(session, [{ ...piece, mpoint: '1' }])));
      await setImmediate();
      // who lost the line asks for everything again
      if (session.line !== line || !line?.isOpen) return;
    }
    const all = [...projects];
    for (const [index, projectid] of all.entries()) {
      const remark = ((index + 1) / all.length).toFixed(2);
      this.sendJson(session, 'loading.finished', [{ projectid, remark }]);
    }
    this.sendJson(session, 'loading.finished', [{ remark: 'loading.finished' }]);
  }

  /** What followed a number, as it was sent then. */
  repeat(session: Session, projectid: number, lastsno: number): void {
    if (!this.listeners.get(session)?.has(projectid)) return;
    const missing = this.stream(projectid).slice(Math.max(0, lastsno));
    for (let at = 0; at < missing.length; at += ROWS) {
      session.line?.send(encodePush(this.asHeard(session, missing.slice(at, at + ROWS))));
    }
  }

  /** A compact message has the number of the one that it repeats: who misses one misses both. */
  private asHeard<M extends Outgoing>(session: Session, messages: readonly M[]): M[] {
    if (!this.compact.has(session)) return [...messages];
    return messages.flatMap((message) => {
      const rows = message.data.flatMap((row) => compactRow(message.topic, row) ?? []);
      return rows[0] ? [message, { ...message, topic: rows[0].topic, data: rows.map(({ row }) => row) }] : [message];
    });
  }

  /** A line in the notice centre of everyone who trades the project. */
  notify({ topic, msubtype, projectid, row }: Notice): void {
    const message = { ...this.message(topic, [{ ...row, projectid, topic, msubtype }]), msubtype };
    const notice = encodeNotice([{ ...message, mid: String(message.mid) }]);
    for (const [session, projects] of this.sessions()) if (projects.has(projectid)) session.line?.send(notice);
  }

  /** Data that terminals have loaded is another now: that of a function, or what the event stands for. */
  tellChange(event_name: string, projectid: number, funcid = 0): void {
    this.tellData({ event_name, projectid, funcid }, (_session, projects) => projects.has(projectid));
  }

  /** These accounts were given to a user or taken from him, or he may do something else with them. */
  tellAccounts(uid: number, accounts: readonly number[]): void {
    for (const [{ user }, projects] of this.sessions())
      for (const projectid of projects) if (!hasProject(user.projects, projectid)) projects.delete(projectid);
    for (const projectid of accounts) {
      const change = { event_name: 'asset', projectid, funcid: PB_LBM.CACHE_ASSET };
      this.tellData(change, ({ user }) => user.uid === uid);
    }
  }

  private tellData(change: TradeRow, isFor: (session: Session, projects: ReadonlySet<number>) => boolean): void {
    const message = this.message('notice.sysinfo', [change]);
    const notice = encodeNotice([{ ...message, mid: String(message.mid) }]);
    for (const [session, projects] of this.sessions()) if (isFor(session, projects)) session.line?.send(notice);
  }

  /** Something that is about no project. */
  tellAll(topic: string, data: unknown): void {
    for (const [session] of this.sessions()) this.sendJson(session, topic, data);
  }

  /** Who works in the back office trades nothing, and listens to no project. */
  tellAdmins(topic: string, data: unknown): void {
    for (const session of this.logins.all()) if (session.user.isAdmin) this.sendJson(session, topic, data);
  }

  /** Wherever he is logged in. */
  tellUser(uid: number, topic: string, data: unknown): void {
    for (const session of this.sessions().keys()) if (session.user.uid === uid) this.sendJson(session, topic, data);
  }

  /** These have numbers of their own for each user, without holes: of all changes in what he trades. */
  tellCondition(order: TradeRow & { projectid: number }): void {
    const { projectid } = order;
    this.conditionChanges.set(projectid, (this.conditionChanges.get(projectid) ?? 0) + 1);
    const isLost = this.faults.take('losePush', { topic: StrategyInfo });
    for (const [session, projects] of isLost ? [] : this.sessions()) {
      if (projects.has(projectid)) {
        this.sendJson(
          session,
          StrategyInfo,
          toDataset(Object.keys(order), [Object.values(order)]),
          this.lastConditionChange(session),
        );
      }
    }
  }

  lastConditionChange({ user }: Session): number {
    return add(0, ...projectIds(user.projects).map((projectid) => this.conditionChanges.get(projectid) ?? 0));
  }

  sendJson(session: Session, topic: string, data: unknown, sno?: number): void {
    const message = { ...this.message(topic, []), data, ...(sno !== undefined && { sno }) };
    session.line?.send(JSON.stringify({ topic: PB_TOPIC.MSG_PUB, data: message }));
  }

  /**
   * Rows of one topic each, as many as a frame takes. A piece has its number from when its first row was read: what changes
   * before it is sent is newer.
   */
  private *pieces(records: Iterable<Change>): Generator<Outgoing> {
    let piece: Outgoing | undefined;
    for (const { topic, row } of records) {
      if (piece && (piece.topic !== topic || piece.data.length === ROWS)) {
        const whole = piece;
        piece = this.message(topic, [row]);
        yield whole;
      } else if (piece) piece.data.push(row);
      else piece = this.message(topic, [row]);
    }
    if (piece) yield piece;
  }

  private message(topic: string, data: TradeRow[]): Outgoing {
    const mtime = formatDate('yyyyMMddhhmmss', new Date(this.clock.now()));
    return { topic, mid: ++this.lastMid, mtime, mtype: '1', subid: 1, mpoint: '0', data };
  }

  private number(projectid: number, message: Outgoing): Numbered {
    const stream = this.stream(projectid);
    const numbered = { ...message, recvid: String(projectid), sno: stream.length + 1 };
    stream.push(numbered);
    return numbered;
  }

  private stream(projectid: number): Numbered[] {
    const stream = this.streams.get(projectid) ?? [];
    this.streams.set(projectid, stream);
    return stream;
  }

  /** Sessions that are still there. */
  private sessions() {
    for (const session of this.listeners.keys()) {
      if (this.logins.session(session.id) !== session) this.listeners.delete(session);
    }
    return this.listeners;
  }
}
