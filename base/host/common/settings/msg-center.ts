/*
 * Keeps a capped list of notifications, oldest first, and writes it whole to storage on each
 * change. Changes go through `keep`, which replaces the array instead of altering it, so a list
 * got from `getAll` stays as it was.
 */
import type { Clock } from '../../../core/common/clock';
import { Emitter } from '../../../core/common/lifecycle';
import { processLog } from '../../../core/common/process-log';
import { isRecord, textOf } from '../../../core/common/trade/row';
import { AppConstants } from '../../../core/common/vocabulary/app-constants';
import type { SettingsStorage } from './storage';

export interface Notification {
  messageId: string;
  payload?: unknown;
  topic?: string;
  /** The payload's type, or "-". */
  _type: string;
  _isUnRead: boolean;
  [field: string]: unknown;
}

const key = 'Notifications';

/** What the user was told lately, kept over restarts. */
export class MsgCenter {
  private list: Notification[];
  private count = 0;
  private readonly notified = new Emitter<Notification>();
  readonly onNotify = this.notified.event;

  constructor(
    private readonly storage: Pick<SettingsStorage, 'getItem' | 'setItem'>,
    private readonly clock: Pick<Clock, 'now'>,
  ) {
    const stored = storage.getItem(null, key);
    // Anything but a list counts as empty. Entries are checked only for being records, not for
    // their fields.
    this.list = Array.isArray(stored) ? stored.filter(isRecord as (entry: unknown) => entry is Notification) : [];
  }

  notify(message: { payload?: unknown; messageId?: string; [field: string]: unknown }): void {
    processLog.info('[MsgCenter]data >>>', message);
    const { payload } = message;
    const type = isRecord(payload) ? textOf(payload['type']) : '';
    // An empty id is replaced too. The counter tells apart messages that arrive within the same
    // millisecond.
    const messageId = message.messageId || `${this.clock.now().toString(36)}-${++this.count}`;
    // The spread comes first, so a message can't bring its own `_type` or `_isUnRead`.
    const entry: Notification = { ...message, messageId, _type: type || '-', _isUnRead: true };
    // The negative slice drops the oldest entries. Storing precedes the event, so a listener that
    // calls `getAll` already finds the entry.
    this.keep([...this.list, entry].slice(-AppConstants.MaxNotificationLength));
    this.notified.fire(entry);
  }

  read(messageId: string): void {
    if (!messageId) return;
    // Ids that senders gave may repeat; then all entries with that id are marked.
    this.keep(this.list.map((entry) => (entry.messageId === messageId ? { ...entry, _isUnRead: false } : entry)));
  }

  remove(messageId: string): void {
    this.keep(this.list.filter((entry) => entry.messageId !== messageId));
  }

  /** Drops the messages of a type, and those without any. */
  clear(type: string): void {
    this.keep(this.list.filter(({ payload }) => isRecord(payload) && payload['type'] && payload['type'] !== type));
  }

  getAll(): readonly Notification[] {
    return this.list;
  }

  private keep(list: Notification[]): void {
    this.list = list;
    this.storage.setItem(null, key, list);
  }
}
