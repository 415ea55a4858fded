import type { RowOutcome } from './answers';

interface Sent {
  readonly word: string;
  readonly isUnknown: boolean;
}

/**
 * What this window has sent about quotes, declarations and contracts, and what became of it: lists take a moment until they
 * say so, and of what is unknown they may never do. Who asks for it again is told first.
 */
export class SentAnswers {
  private readonly all = new Map<string, Sent>();

  /** What was sent. '' when nothing was, or it was refused. */
  about(key: string): string {
    const { word = '', isUnknown = false } = this.all.get(key) ?? {};
    return isUnknown ? `${word}，结果未知` : word;
  }

  /** The same, where nobody knows what became of it. */
  doubtAbout(key: string): string {
    return this.all.get(key)?.isUnknown ? this.about(key) : '';
  }

  /** What is heard when nobody waits for it any more counts too. */
  note(key: string, word: string, { state, later }: RowOutcome, before = this.all.get(key)): void {
    if (state === 'done' || state === 'unknown') this.all.set(key, { word, isUnknown: state === 'unknown' });
    else if (before) this.all.set(key, before);
    else this.all.delete(key);
    void later?.then((next) => this.note(key, word, next, before));
  }
}
