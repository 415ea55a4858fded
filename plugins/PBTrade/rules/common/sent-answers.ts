import type { RowOutcome } from '@ob/trade';
import type { KeptDoubts } from './kept-doubts';

interface Sent {
  readonly word: string;
  /** As far as it is known. */
  state: RowOutcome['state'];
}

/**
 * What this window has sent that is no plain order (answers to quotes and declarations, what is done with contracts, condition
 * orders, what a lender is asked for), and what became of it: lists take a moment until they say so, and of what is unknown they
 * may never do. Who asks for it again is told first.
 */
export class SentAnswers {
  private readonly all = new Map<string, readonly Sent[]>();

  /** `kept`: the next page knows what is unknown here, too. */
  constructor(private readonly kept?: KeptDoubts) {}

  /** What was sent last. '' when nothing was, or it was refused. */
  about(key: string): string {
    const { word = '', state } = this.lastOf(key) ?? {};
    // of an earlier page nothing else is known
    return state === 'unknown' ? [word, '结果未知'].filter(Boolean).join('，') : word;
  }

  /** The same, where nobody knows what became of it. */
  doubtAbout(key: string): string {
    return this.lastOf(key)?.state === 'unknown' ? this.about(key) : '';
  }

  /**
   * For who is asked whether he means it once more, as nobody knows what became of it: whether it turns out to have been done while he
   * reads.
   */
  watch(key: string): () => boolean {
    const asked = this.sentFor(key).filter(({ state }) => state === 'unknown');
    return () => asked.some(({ state }) => state === 'done');
  }

  /** What is heard when nobody waits for it any more counts too. */
  note(key: string, word: string, outcome: RowOutcome): void {
    const sent: Sent = { word, state: outcome.state };
    this.all.set(key, [...this.sentFor(key), sent]);
    const hear = ({ state, later }: RowOutcome) => {
      sent.state = state;
      const isDoubtful = this.lastOf(key)?.state === 'unknown';
      if (this.kept && this.kept.has(key) !== isDoubtful) this.kept.set(key, isDoubtful);
      void later?.then(hear);
    };
    hear(outcome);
  }

  private lastOf(key: string): Sent | undefined {
    return this.sentFor(key).findLast(({ state }) => state === 'done' || state === 'unknown');
  }

  private sentFor(key: string): readonly Sent[] {
    return this.all.get(key) ?? (this.kept?.has(key) ? [{ word: '', state: 'unknown' }] : []);
  }
}
