import { numberOf } from '../../../core/common/trade/row';
import { type TopicMessage, TopicRows } from './topic-rows';

const MANY = 20_000;

/**
 * Messages that wait for the window. It may take its time, or never ask for them, so of each record only the newest row
 * is kept: there are never many more rows than there are records.
 */
export class HeldMessages {
  private messages: TopicMessage[] = [];
  private rows = 0;
  private most = MANY;

  add(message: TopicMessage): void {
    this.messages.push(message);
    this.rows += rowsOf(message);
    if (this.rows < this.most) return;
    this.messages = newestRows(this.messages);
    this.rows = this.messages.reduce((sum, one) => sum + rowsOf(one), 0);
    this.most = Math.max(MANY, 2 * this.rows);
  }

  /** All of them, in their order. */
  take(): TopicMessage[] {
    const { messages } = this;
    this.messages = [];
    this.rows = 0;
    this.most = MANY;
    return messages;
  }
}

function rowsOf({ data }: TopicMessage): number {
  return Array.isArray(data) ? data.length : 1;
}

function newestRows(messages: readonly TopicMessage[]): TopicMessage[] {
  const seen = new TopicRows();
  const newestFirst = messages.filter(({ mid, data }) => numberOf(mid) > 0 && Array.isArray(data) && data.length);
  newestFirst.sort((one, other) => numberOf(other.mid) - numberOf(one.mid));
  const kept = new Map(newestFirst.map((message) => [message, seen.take(message.topic, message)]));
  return messages.flatMap((message) => {
    const data = kept.get(message) ?? message.data;
    return data.length || !kept.has(message) ? { ...message, data } : [];
  });
}
