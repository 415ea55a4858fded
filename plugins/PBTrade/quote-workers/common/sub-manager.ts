import { QuoteCommand } from '@ob/quotes';
import { processLog } from '@ob/trade';
import type { Connect } from './connect';

const TAG = '[sdk:manager:SubManager]';

/** Counts who follows a topic, so that the server stops pushing it when the last one has left. */
export class SubManager {
  /** In the order in which the topics came. */
  private readonly subs = new Map<string, number>();

  constructor(private readonly connect: Pick<Connect, 'send'>) {}

  sub(topics: string | readonly string[]): void {
    const topic = [topics].flat();
    processLog.debug(TAG, 'sub:', topic);
    this.connect.send({ cmd: QuoteCommand.CMD_PUSH_SUB }, { topic });
    this.addToSubMap(topic);
  }

  /** For requests that have asked the server to push by themselves. */
  addToSubMap(topics: string | readonly string[]): void {
    for (const topic of [topics].flat()) this.subs.set(topic, (this.subs.get(topic) ?? 0) + 1);
  }

  unSub(topics: string | readonly string[]): void {
    const left = [topics].flat().flatMap((topic) => this.removeSubs(topic));
    processLog.debug(TAG, 'unsub:', left);
    if (left.length) this.sendUnSubRequest(left);
  }

  /** Whatever the count says. */
  forceUnSub(topic: string): void {
    this.subs.delete(topic);
    this.sendUnSubRequest([topic]);
  }

  /** Subscribes anew to all that is followed. After a reconnection nobody needs it: the requests ask again themselves. */
  reSub(): void {
    const topic = [...this.subs.keys()];
    processLog.debug(TAG, 'reSub, size:', topic.length);
    if (!topic.length) return;
    this.sendUnSubRequest(topic);
    this.connect.send({ cmd: QuoteCommand.CMD_PUSH_SUB }, { topic });
  }

  getSubs(): ReadonlyMap<string, number> {
    return this.subs;
  }

  private removeSubs(topic: string): string[] {
    const count = this.subs.get(topic);
    if (count === undefined) return [];
    if (count > 1) {
      this.subs.set(topic, count - 1);
      return [];
    }
    this.subs.delete(topic);
    return [topic];
  }

  private sendUnSubRequest(topic: readonly string[]): void {
    this.connect.send({ cmd: QuoteCommand.CMD_PUSH_UNSUB }, { topic });
  }
}
