import type { Doubt, KeptDoubts, RowOutcome } from '@ob/trade';

interface Sent {
  readonly word: string;
  readonly day: string;
  /** As far as it is known. */
  state: RowOutcome['state'];
  /** Of what was done. */
  requestId?: string | undefined;
  /** It has turned out to be done when its user had read, or was reading, that nobody knows: he is asked before the next one. */
  isFound?: boolean;
  /** Its user was asked about it: what he sends from then on repeats it. The rest of the same sheet doesn't. */
  isAsked?: boolean;
  /** That has gone well. */
  isRepeated?: boolean;
}

/** Of applications without words, from what the question is told of each: it may have become known since the one before. */
export const fateOf = (sent: readonly string[]): string => (sent.some(Boolean) ? '结果未知，可能已受理' : '已受理');

/**
 * What this window has sent that is no plain order (answers to quotes and declarations, what is done with contracts, condition
 * orders, what a lender is asked for), and what became of it: lists take a moment until they say so, and of what is unknown they
 * may never do. Who asks for it again is told first.
 */
export class SentAnswers {
  private readonly all = new Map<string, readonly Sent[]>();

  /** `kept`: the next page knows what is unknown here, too. `today`: numbers begin anew each day, and pages stay open overnight. */
  constructor(
    private readonly kept?: KeptDoubts,
    private readonly today = () => '',
  ) {}

  /** What was sent last. '' when nothing was, or it was refused. */
  about(key: string): string {
    const { word = '', state } = this.lastOf(key) ?? {};
    // of an earlier page nothing else is known
    return state === 'unknown' ? [word, '结果未知'].filter(Boolean).join('，') : word;
  }

  /** How many have arrived, as far as anybody knows here. */
  countDone(key: string): number {
    return this.sentFor(key).filter(({ state }) => state === 'done').length;
  }

  /** Their records carry these. */
  requestsOf(key: string): readonly string[] {
    return this.sentFor(key).flatMap(({ requestId }) => requestId ?? []);
  }

  /** Whether a request was one of them. */
  has(requestId: string): boolean {
    return requestId !== '' && [...this.all.keys()].some((key) => this.requestsOf(key).includes(requestId));
  }

  /** Of what may be sent once more. `tell`: the question, from what was sent last for each of those that may be there. */
  doubtAbout<T>(rows: readonly T[], keyOf: (row: T) => string, tell: (sent: readonly string[]) => string): Doubt<T> {
    for (const one of rows.flatMap((row) => this.sentFor(keyOf(row)))) if (one.state === 'unknown') one.isAsked = true;
    return this.doubtBeside(rows, keyOf, tell);
  }

  /** The same for who sends something else, which isn't noted here: what is sent here after that doesn't repeat them. */
  doubtBeside<T>(rows: readonly T[], keyOf: (row: T) => string, tell: (sent: readonly string[]) => string): Doubt<T> {
    const keys = rows.map(keyOf);
    const unknown = new Map(keys.map((key) => [key, this.sentFor(key).filter(({ state }) => state === 'unknown')]));
    const doubtful = keys.filter((key) => this.isDoubtful(key));
    const isThere = (key: string) => {
      const found = unknown.get(key)?.filter(({ state }) => state === 'done') ?? [];
      for (const one of found) one.isFound = true;
      if (found.length) this.keep(key);
      return found.length > 0;
    };
    return {
      text: doubtful.length ? tell(doubtful.map((key) => this.about(key))) : '',
      cameSince: (agreed) => agreed.filter((row) => isThere(keyOf(row))),
    };
  }

  /** What has left, or its outcome: until that comes nobody knows. What is heard when nobody waits for it any more counts too. */
  note(key: string, word: string, outcome: RowOutcome | Promise<RowOutcome>): void {
    const sent: Sent = { word, day: this.today(), state: 'unknown' };
    const before = this.sentFor(key);
    const repeated = before.filter(({ isAsked }) => isAsked);
    this.all.set(key, [...before, sent]);
    let isToldUnknown = false;
    const hear = ({ state, requestId, later }: RowOutcome) => {
      Object.assign(sent, { state, requestId });
      if (state === 'done') {
        for (const one of repeated) one.isRepeated = true;
        if (isToldUnknown) sent.isFound = true;
      }
      isToldUnknown ||= state === 'unknown';
      this.keep(key);
      void later?.then(hear);
    };
    if (!(outcome instanceof Promise)) return hear(outcome);
    this.keep(key);
    void outcome.then(hear);
  }

  private isDoubtful(key: string): boolean {
    const { state, isFound = false } = this.lastOf(key) ?? {};
    return state === 'unknown' || isFound;
  }

  private keep(key: string): void {
    const isDoubtful = this.isDoubtful(key);
    if (this.kept && this.kept.has(key) !== isDoubtful) this.kept.set(key, isDoubtful);
  }

  private lastOf(key: string): Sent | undefined {
    const sent = this.sentFor(key);
    const unknown = sent.findLast(({ state, isRepeated }) => state === 'unknown' && !isRepeated);
    return unknown ?? sent.findLast(({ state }) => state === 'done');
  }

  private sentFor(key: string): readonly Sent[] {
    const day = this.today();
    const sent = this.all.get(key)?.filter((one) => one.day === day);
    return sent ?? (this.kept?.has(key) ? [{ word: '', day, state: 'unknown', isAsked: true }] : []);
  }
}
