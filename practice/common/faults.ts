import type { Clock } from '../../base/core/common/clock';
import { type Disposable, Emitter, toDisposable } from '../../base/core/common/lifecycle';
import { isRecord } from '../../base/core/common/trade/row';

// What the practice servers can be told to do wrong.

const kinds = {
  refuse: 'the call is refused with `text`',
  late: 'the answer, or push of `topic`, comes `ms` later; of one in several parts, `part` alone if told',
  slow: 'the call is carried out `ms` later, after others that have come since',
  lose: 'the call is carried out, and its answer never comes; of one in several parts, `part` alone if told',
  twice: 'the answer, or push of `topic`, comes twice',
  drop: 'with `funcid`: the call is carried out, then the line drops; without: all lines drop, for `ms` none is taken',
  silent: 'the site keeps its lines open and says nothing more, for `ms` or until the faults are cleared',
  stall:
    'instructions and orders wait at the firm, for `ms` or until the faults are cleared: then it does what it was sent',
  move: 'all users are served by another server from the next business heartbeat on; it sends nothing before it is asked',
  forget: 'the firm has restarted with the next call: it knows no session, and whoever wants to go on logs in again',
  rise: 'the security `code` stands at its upper limit, where nobody sells, for `ms` or until the faults are cleared',
  fall: 'the security `code` stands at its lower limit, where nobody buys, for `ms` or until the faults are cleared',
  update:
    'a new version of the terminal is there, for `ms` or until the faults are cleared: `text` says "content" or "shell", and with it "forced", "damaged", "dead" (content that never starts) or "free" (a shell without an installer)',
  day: 'no fault: the trading day ends, and the next one begins',
  fail: 'what the back office has `funcid` do goes wrong halfway, and says `text`',
  losePush: 'one push of `topic` is sent to nobody, though it is counted',
} as const;

export interface Fault {
  kind: keyof typeof kinds;
  /** The function, site (by name) or topic that it is meant for; all when missing. */
  funcid?: number;
  site?: string;
  topic?: string;
  /** Of a security. */
  code?: string;
  ms?: number;
  /** Of an answer that comes in several, from 1 on. */
  part?: number;
  text?: string;
  /** How often it happens: once unless told. */
  times?: number;
  /** So many occasions go well before. */
  after?: number;
}

type Occasion = Pick<Fault, 'funcid' | 'site' | 'topic'>;

export class Faults {
  private readonly dropped = new Emitter<string | undefined>();
  private readonly added = new Emitter<Fault>();
  private faults: { fault: Fault; left: number; until: number; spared: number }[] = [];

  /** All lines of a site must drop, or of every site. */
  readonly onDrop = this.dropped.event;
  readonly onAdd = this.added.event;

  constructor(private readonly clock: Clock) {}

  /** Disposing what it gives takes the fault back. */
  add(fault: Fault): Disposable {
    const until = lasts(fault) ? this.clock.now() + (fault.ms ?? (fault.kind === 'drop' ? 0 : Infinity)) : Infinity;
    const entry = { fault, left: lasts(fault) ? Infinity : (fault.times ?? 1), until, spared: fault.after ?? 0 };
    if (fault.kind !== 'day') this.faults.push(entry);
    this.added.fire(fault);
    if (fault.kind === 'drop' && lasts(fault)) this.dropped.fire(fault.site);
    return toDisposable(() => {
      this.faults = this.faults.filter((other) => other !== entry);
    });
  }

  clear(): void {
    this.faults = [];
  }

  list(): Fault[] {
    return this.current().map(({ fault }) => fault);
  }

  /** Whether a site is silent, takes no connections, or lets orders wait, right now. */
  isOn(kind: 'drop' | 'silent' | 'stall', site: string): boolean {
    return this.current().some(({ fault }) => fault.kind === kind && lasts(fault) && (fault.site ?? site) === site);
  }

  /** At which of its limits a security stands. */
  limitOf(code: string): 'rise' | 'fall' | undefined {
    for (const { fault } of this.current()) {
      if ((fault.kind === 'rise' || fault.kind === 'fall') && fault.code === code) return fault.kind;
    }
    return undefined;
  }

  /** The new version of the terminal, if there is one. */
  offered(): string | undefined {
    const found = this.current().find(({ fault }) => fault.kind === 'update');
    return found && (found.fault.text ?? '');
  }

  /** The first fault of the kind that fits, which has happened with that. */
  take(
    kind: Exclude<Fault['kind'], 'silent' | 'stall' | 'rise' | 'fall' | 'update' | 'day'>,
    occasion: Occasion,
  ): Fault | undefined {
    // answers come late and twice as well: a push does only when the fault names its topic
    const anyTopic = kind === 'late' || kind === 'twice' ? undefined : occasion.topic;
    const entry = this.current().find(
      ({ fault }) =>
        fault.kind === kind &&
        !lasts(fault) &&
        (fault.funcid ?? occasion.funcid) === occasion.funcid &&
        (fault.site ?? occasion.site) === occasion.site &&
        (fault.topic ?? anyTopic) === occasion.topic,
    );
    if (!entry || entry.spared-- > 0) return undefined;
    entry.left--;
    return entry.fault;
  }

  /** Sends a push as its faults want it: not at all, later or twice. */
  deliver(occasion: Occasion, send: () => void): void {
    if (this.take('losePush', occasion)) return;
    const late = this.take('late', occasion);
    if (late) this.clock.after(late.ms ?? 0, send);
    else send();
    if (this.take('twice', occasion)) send();
  }

  private current() {
    this.faults = this.faults.filter(({ left, until }) => left > 0 && until > this.clock.now());
    return this.faults;
  }
}

/** What someone asked for over the control address. Throws with what is wrong. */
export function readFault(value: unknown): Fault {
  if (!isRecord(value) || !Object.hasOwn(kinds, String(value.kind))) {
    throw new Error(`kind: ${JSON.stringify(kinds, null, 2)}`);
  }
  for (const name of ['funcid', 'ms', 'part', 'times', 'after']) {
    if (value[name] !== undefined && !Number.isFinite(value[name])) throw new Error(`${name} must be a number`);
  }
  for (const name of ['site', 'topic', 'code', 'text']) {
    if (value[name] !== undefined && typeof value[name] !== 'string') throw new Error(`${name} must be a text`);
  }
  return value as unknown as Fault;
}

/** These are a state of the site for a while. The others happen to single calls and pushes. */
function lasts({ kind, funcid }: Fault): boolean {
  return ['silent', 'stall', 'rise', 'fall', 'update'].includes(kind) || (kind === 'drop' && funcid === undefined);
}
