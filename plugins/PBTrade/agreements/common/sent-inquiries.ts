import type { TradeRow } from '@ob/trade';
import { autorun } from 'mobx';
import type { OperationForm } from './operation-form';

interface Sent {
  readonly word: string;
  readonly isUnknown: boolean;
}

/**
 * What this window has sent about contracts and declarations, and what became of it: lists take a moment until they say so,
 * and of what is unknown they may never do. Who asks for it again is told first.
 */
export class SentInquiries {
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

  /** An answer that comes when nobody waits for it any more counts too. */
  follow(key: string, model: Pick<OperationForm, 'outcome'>, wordOf: (input: TradeRow) => string): void {
    const before = this.all.get(key);
    autorun(() => {
      if (!model.outcome) return;
      const { state, row } = model.outcome;
      if (state !== 'refused') this.all.set(key, { word: wordOf(row), isUnknown: state === 'unknown' });
      else if (before) this.all.set(key, before);
      else this.all.delete(key);
    });
  }
}
