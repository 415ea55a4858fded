import {
  ANSWER_LIMIT,
  bsFlagConst,
  type CameSince,
  Emitter,
  PBDicts as F,
  instr_status_const,
  type LbmAnswer,
  outcomesIn,
  TIMED_OUT,
  type TradeRow,
  tableRows,
  textOf,
} from '@ob/trade';
import { ANSWERS_END } from './requests';
import { requestIdOf } from './trace-marks';

interface Sent {
  /** Those that no record tells of yet. */
  rows: TradeRow[];
  readonly seen: Set<unknown>;
  /** What it is known to have brought, as `sideOf` names it. */
  readonly came: string[];
  /** How many of these the firm's complete records had the last time. */
  counted?: number;
  readonly sentAt: number;
  /** When it was answered, or nobody will wait for that any more. Until then it may still be carried out. */
  closedAt: number;
  /** What else its records have to be like before one that is missing says anything. */
  readonly kind: string;
  isMissing?: Missing | undefined;
  /** Its caller was told so. `lost`: nothing shows it, though it was looked for, and only its user can say that it isn't there. */
  doubt?: 'unknown' | 'lost' | undefined;
  /** Its user has read so, whatever is known by now. */
  wasUnknown?: boolean;
}

/** It has turned out to be there. */
interface News {
  readonly kid?: unknown;
  /** When that was first noticed. */
  since?: number;
}

/** An order without an answer, as another page can go on with it. */
export interface UnknownOrder extends Pick<Sent, 'kind'> {
  readonly id: string;
  readonly rows: readonly TradeRow[];
}

/** It was placed for a hedge, which is the last thing that its `kind` says. */
export const isOfHedge = ({ kind }: Pick<UnknownOrder, 'kind'>): boolean => kind.split(',').at(-1) === '1';

/** `isSure`: records of its kind come, and would show it. */
type Missing = (isSure: boolean) => void;

/** A push that is so much later than the answer is missing. In ms. */
const LATE = 10_000;

/** So long after a check the records are told, or it couldn't be made. In ms. */
const AGAIN = 15_000;

/**
 * Whoever has read that nobody knows of an order may send the same once more without having looked at what has come since: it is asked
 * about for so long. In ms.
 */
const NEWS_FOR = 5 * 60_000;

/** What names a security of an account, in requests as in records. */
export const lineOf = (row: TradeRow) => [row[F.FN_PROJECTID], row[F.FN_MARKET], row[F.FN_STKCODE]].map(textOf).join();

const locks = new Set<string>([bsFlagConst.ZQSD, bsFlagConst.ZQJS]);

/** Shares are locked for an account for options; whoever wants that ticks them in the account that has them. */
function sideOf(row: TradeRow): string {
  const bsflag = textOf(row[F.FN_BSFLAG]);
  const owner = locks.has(bsflag) && row['targetprojectid'];
  return `${lineOf(owner ? { ...row, [F.FN_PROJECTID]: owner } : row)},${bsflag}`;
}
/** A line of a basket stands for these. */
export const singlesOf = (row: TradeRow): TradeRow[] => (Array.isArray(row['shares']) ? row['shares'] : [row]);

/** The accounts, securities and sides that an order is for. */
export const sidesOf = (row: TradeRow): string[] => singlesOf(row).map(sideOf);

const isCanceled = (instr: TradeRow) => textOf(instr[F.FN_INSTRSTKSTATUS]) === instr_status_const.canceled;

const kindOf = (kind: string, row: TradeRow) => [kind, row[F.FN_MARKET], row[F.FN_BSFLAG]].map(textOf).join();

/**
 * Instructions that were sent and that no record tells of yet: the push is on its way, was missed, or the answer is. They count as
 * being at the firm, so that nobody orders once more what they will bring, until a record takes their place, the firm
 * refuses them, or, where no answer has come, their user says that they aren't there: they may wait where nobody can look.
 */
export class UntoldInstrs {
  private readonly sent = new Map<string, Sent>();
  private until = Number.NEGATIVE_INFINITY;
  private lacksRecords = (_projectid: unknown) => false;
  /** Whose callers have been told that they are missing. */
  private readonly looked = new WeakSet<Sent>();
  private checkedAt = Number.NEGATIVE_INFINITY;
  /**
   * Kinds of instructions whose records come, and say by which request they were placed: of others nothing follows from one that is
   * missing.
   */
  private readonly named = new Set<string>();
  /** Sides that have come while their user was asked about them: he is asked again before he sends the same. */
  private readonly found = new Set<string>();
  /** Sides that were unknown until a moment ago: their user may still go by that. */
  private readonly news = new Map<string, News>();
  /** What has come into doubt, each time that it has. */
  private readonly doubted: Sent[] = [];
  private readonly doubts = new Emitter<void>();
  /** Of what is unknown. */
  readonly onDoubt = this.doubts.event;
  private readonly sendings = new Emitter<readonly TradeRow[]>();
  /** An order leaves, with these rows. */
  readonly onSending = this.sendings.event;

  /**
   * A request with this id is on its way. Records name it only when its rows have a place for that. `isMissing` is called when the
   * firm's records are complete without anything of it: it never got there, was refused, or still waits there. Until its caller says
   * by `release` that it was answered, it counts.
   */
  sending(
    id: string,
    request: TradeRow,
    now: number,
    fundOf: (projectid: unknown) => unknown,
    isMissing?: Missing,
  ): void {
    const { schemeid } = request;
    const kind = [F.FN_INSTRTYPE, 'businclass', F.FN_INSTRSUBTYPE, 'ishedgestategy'].map((name) =>
      textOf(request[name]),
    );
    const rows = ['instrstk', 'ft_instrstk']
      .flatMap((name) => traceable(request[name]))
      .map((row) => ({ ...(schemeid ? { schemeid } : {}), fundid: fundOf(row['projectid']), ...row }));
    this.repeated(rows);
    const times = { sentAt: now, closedAt: now + ANSWERS_END };
    if (!rows.length) return;
    this.sent.set(id, { ...times, rows, seen: new Set(), came: [], kind: kind.join(), isMissing });
    this.sendings.fire(rows);
  }

  /** Their user means them, though the like has come: he knows of that now. */
  repeated(rows: readonly TradeRow[]): void {
    for (const side of rows.map(sideOf)) {
      this.found.delete(side);
      this.news.delete(side);
    }
  }

  /** `answer` may say that it is unknown, and another one may follow. */
  answered(id: string, answer: LbmAnswer, at: number): void {
    const one = this.sent.get(id);
    if (!one) return;
    const outcomes = outcomesIn(one.rows, answer);
    const done = outcomes.filter(({ state }) => state === 'done');
    this.come(
      one,
      done.map(({ row }) => row),
    );
    const refused = new Set(outcomes.filter(({ state }) => state === 'refused').map(({ row }) => row));
    // after some have arrived nobody can tell whose line is whose: the records will
    if (refused.size === one.rows.length || !one.seen.size) one.rows = one.rows.filter((row) => !refused.has(row));
    const isUnknown = answer.errcode === TIMED_OUT;
    if (!isUnknown) {
      one.closedAt = at;
      this.looked.delete(one);
    }
    if (!one.rows.length) this.release(id);
    else if (!(isUnknown && one.doubt)) this.setDoubt(one, isUnknown ? 'unknown' : undefined);
  }

  /** It doesn't wait at the firm any more. `isMissing` is called when the records are complete since then, and still show nothing of it. */
  served(id: string, at: number, isMissing?: Missing): void {
    const one = this.sent.get(id);
    if (!one) return;
    one.closedAt = at;
    one.isMissing = isMissing;
    this.looked.delete(one);
  }

  /** Nothing shows it, and it has no answer. */
  lose(id: string): void {
    const one = this.sent.get(id);
    if (one) this.setDoubt(one, 'lost');
  }

  /** They hold back no quantity any more. */
  release(...ids: readonly string[]): void {
    const gone = ids.flatMap((id) => this.sent.get(id) ?? []);
    for (const id of ids) this.sent.delete(id);
    // those of a sheet are thousands: whoever listens looks at what is left once
    if (gone.some(({ doubt }) => doubt)) this.doubts.fire();
  }

  /** Those of which only their user can say that they aren't there. */
  get lost(): UnknownOrder[] {
    return this.ordersWhere(({ doubt }) => doubt === 'lost');
  }

  isUnknown(id: string): boolean {
    return this.sent.get(id)?.doubt !== undefined;
  }

  /** What a page that comes next has to know: nobody has answered yet. */
  unanswered(now: number): UnknownOrder[] {
    return this.ordersWhere(({ doubt, closedAt }) => doubt !== undefined || closedAt > now);
  }

  /**
   * Rows of an order that are for the same account, security and side as one of which nobody knows, or knew, whether it is there.
   * `isReckoned`: they were reckoned from records that show none of what is still on its way, so that counts too.
   */
  doubtfulIn(rows: readonly TradeRow[], isReckoned = false): TradeRow[] {
    const sides = new Set([...this.doubtfulSides(isReckoned), ...this.news.keys()]);
    return sides.size ? rows.flatMap(singlesOf).filter((row) => sides.has(sideOf(row))) : [];
  }

  /**
   * Those of which that isn't known now, as `sidesOf` names them, for who looks at one row after another: a sheet without answers has
   * thousands.
   */
  doubtfulSides(isReckoned = false): ReadonlySet<string> {
    const unknown = [...this.sent.values()].flatMap(({ doubt, rows }) => (doubt || isReckoned ? rows.map(sideOf) : []));
    return new Set([...unknown, ...this.found]);
  }

  /**
   * For who is asked whether he means such rows once more: it answers, when he has said yes, which of them repeat what has turned out
   * to be there while he read, also of what came into doubt only then. These stay in doubt.
   */
  watchDoubts(isReckoned = false): CameSince<TradeRow> {
    const sent = [...this.sent.values()];
    const before = new Map(sent.map((one) => [one, one.came.length]));
    const asked = sent.filter(({ doubt }) => doubt || isReckoned);
    const count = this.doubted.length;
    return (rows) => {
      // also what has left only since
      const doubted = new Set([...asked, ...this.doubted.slice(count)]);
      const since = new Set([...doubted].flatMap((one) => one.came.slice(before.get(one) ?? 0)));
      const came = (row: TradeRow) => singlesOf(row).flatMap((one) => (since.has(sideOf(one)) ? sideOf(one) : []));
      const repeated = since.size ? rows.filter((row) => came(row).length) : [];
      for (const side of repeated.flatMap(came)) this.found.add(side);
      return repeated;
    };
  }

  /** Orders that a page before this one has sent: their answers won't come here, only their records. */
  restore(orders: readonly UnknownOrder[], now: number): void {
    for (const { id, rows, kind } of orders) {
      if (this.sent.has(id)) continue;
      const times = { sentAt: now, closedAt: now };
      const isMissing = () => this.lose(id);
      const unknown = { doubt: 'unknown', wasUnknown: true } as const;
      this.sent.set(id, { ...times, ...unknown, rows: [...rows], seen: new Set(), came: [], kind, isMissing });
    }
  }

  private ordersWhere(isMeant: (one: Sent) => boolean): UnknownOrder[] {
    return [...this.sent].flatMap(([id, one]) => (isMeant(one) ? { id, rows: [...one.rows], kind: one.kind } : []));
  }

  private setDoubt(one: Sent, doubt: Sent['doubt']): void {
    if (one.doubt === doubt) return;
    one.doubt = doubt;
    if (doubt) {
      this.doubted.push(one);
      one.wasUnknown = true;
    }
    this.doubts.fire();
  }

  private come(one: Sent, rows: readonly TradeRow[], instr?: TradeRow): void {
    const sides = rows.map(sideOf);
    one.came.push(...sides);
    if (!one.wasUnknown || (instr && isCanceled(instr))) return;
    for (const side of sides) this.news.set(side, { kid: instr?.[F.FN_KID] });
  }

  /** Records name the request that has placed them. */
  arrived(instr: TradeRow): void {
    const kid = instr[F.FN_KID];
    // who has taken it back knows of it
    if (this.news.size && isCanceled(instr) && this.news.get(sideOf(instr))?.kid === kid)
      this.news.delete(sideOf(instr));
    if (!this.sent.size) return;
    const id = requestIdOf(instr);
    const one = this.sent.get(id);
    if (!one || one.seen.has(kid)) return;
    one.seen.add(kid);
    this.named.add(kindOf(one.kind, instr));
    const line = lineOf(instr);
    const at = one.rows.findIndex((row) => lineOf(row) === line);
    if (at >= 0) this.come(one, one.rows.splice(at, 1), instr);
    if (!one.rows.length) this.release(id);
  }

  /**
   * The firm has sent all records that there were at this time, or leaves some of them out (not `isWhole`). Nothing is known of
   * accounts whose records haven't come, or are being loaded anew (`lacksRecords`).
   */
  completeUntil(at: number, isWhole = true, lacksRecords = (_projectid: unknown) => false): void {
    this.until = Math.max(this.until, at);
    this.lacksRecords = lacksRecords;
    for (const [id, one] of this.sent) {
      const { rows, seen, kind, isMissing } = one;
      // nobody has answered, and more of it has come: the firm may still be at the rest
      if (one.doubt && seen.size > (one.counted ?? 0)) one.closedAt = Math.max(one.closedAt, at + ANSWERS_END);
      one.counted = seen.size;
      if (!this.isOver(one)) continue;
      // of some that have come the others were refused
      if (seen.size || !isMissing) this.release(id);
      else if (!this.looked.has(one)) {
        this.looked.add(one);
        isMissing(isWhole && rows.every((row) => this.named.has(kindOf(kind, row))));
      }
    }
  }

  /**
   * Whether the firm should be asked now for missing pushes, rather than with the next check, which is up to an hour away with
   * hundreds of accounts: once when the answer doesn't come, as the records may tell what became of it, and once when
   * nothing more can come of it. While records are loaded, or the line is gone, nobody can ask: then again, until they are told.
   * So for accounts that were left out then, and have their records by now. Asked every few seconds: news age by that, too.
   */
  wantsCheck(now: number): boolean {
    for (const [side, one] of this.news) {
      one.since ??= now;
      if (now - one.since >= NEWS_FOR) this.news.delete(side);
    }
    const isJustAsked = now - this.checkedAt < AGAIN;
    const told = isJustAsked ? Math.max(this.checkedAt, this.until) : this.until;
    const isDue = [...this.sent.values()].some((one) => {
      const isLeftOut = this.isOver(one) && !this.looked.has(one);
      if (isLeftOut && !isJustAsked) return true;
      return [one.sentAt + ANSWER_LIMIT, one.closedAt + LATE].some((at) => at <= now && at > told);
    });
    if (isDue) this.checkedAt = now;
    return isDue;
  }

  private isOver({ rows, closedAt }: Sent): boolean {
    return rows.every(({ projectid }) => this.isTold(closedAt, projectid));
  }

  private isTold(closedAt: number, projectid: unknown): boolean {
    return closedAt < this.until && !this.lacksRecords(projectid);
  }

  /**
   * The records show by now what became of something that was sent for this instruction and answered, or not waited for any
   * more, at `closedAt`. What they don't show may wait at the firm for as long as it counts here.
   */
  isSettled(closedAt: number, instr: TradeRow): boolean {
    return this.isTold(closedAt, instr[F.FN_PROJECTID]) && !this.rows.some((row) => lineOf(row) === lineOf(instr));
  }

  /** As instructions that are under way. */
  get rows(): TradeRow[] {
    return [...this.sent.values()].flatMap(({ rows }) => rows);
  }
}

function traceable(table: unknown): TradeRow[] {
  return tableRows(table).flatMap((line) => {
    const told = line[F.FN_ORI_PARAM_VALUE];
    if (told === undefined) return [];
    return { ...line, [F.FN_ORI_PARAM_VALUE_INSTR_STK]: typeof told === 'string' ? told : JSON.stringify(told) };
  });
}
