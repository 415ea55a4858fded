import type { Day } from '../../core/common/calendar';
import { isRecord, type TradeRow, textOf } from '../../core/common/trade/row';

export interface ReminderHost {
  today(): Day;
  /** The user's own settings. */
  readonly settings: { getItem(key: string): unknown; setItem(key: string, value: unknown): void };
  /** Whether messages of its kind come up by themselves at all. */
  isWanted(message: TradeRow): boolean;
  /** `isNow`: its time has just come, and others can wait. */
  show(message: TradeRow, isNow: boolean): void;
  /** Once, however many come together. */
  ring(messages: readonly TradeRow[]): void;
}

const TOLD = 'Settings::InvestmentCalendarTold';
/** So many wait to be read at once. */
const MOST = 10;

/** Tells the user of what falls due: each message once, also one that came while the terminal wasn't running. */
export class CalendarReminders {
  /** Those that are being told, and those that wait for room. */
  private timerNotifierList: readonly TradeRow[] = [];
  private isRunning = false;

  constructor(private readonly host: ReminderHost) {}

  /** Today's messages as they are now, with those of before that are still due. */
  receive(messages: readonly TradeRow[]): void {
    const told = this.told(messages);
    const unheard = messages.filter((message) => !told.has(idOf(message)) && textOf(message['status']) !== '2');
    // what the market had to say before he came stands in the list
    const isNow = this.isRunning;
    const due = isNow ? unheard : unheard.filter((message) => message['eventid']);
    this.isRunning = true;
    if (!unheard.length) return;
    this.host.settings.setItem(TOLD, { day: this.host.today(), ids: [...told, ...unheard.map(idOf)] });
    if (!due.length) return;
    this.host.ring(due);
    const before = this.timerNotifierList.slice(0, MOST);
    this.timerNotifierList = [...this.timerNotifierList, ...due.filter((message) => this.host.isWanted(message))];
    this.fill(before, isNow);
  }

  /** One has been read, or its time is over: the next one has room. */
  closed(msgid: string): void {
    if (!this.timerNotifierList.some((message) => idOf(message) === msgid)) return;
    const before = this.timerNotifierList.slice(0, MOST);
    this.timerNotifierList = this.timerNotifierList.filter((message) => idOf(message) !== msgid);
    this.fill(before);
  }

  /** For another user. */
  clear(): void {
    this.timerNotifierList = [];
    this.isRunning = false;
  }

  private fill(before: readonly TradeRow[], isNow = false): void {
    for (const message of this.timerNotifierList.slice(0, MOST)) {
      if (!before.includes(message)) this.host.show(message, isNow && Boolean(message['eventid']));
    }
  }

  /** Of the days before only what may come again. */
  private told(messages: readonly TradeRow[]): Set<string> {
    const stored = this.host.settings.getItem(TOLD);
    if (!isRecord(stored) || !Array.isArray(stored['ids'])) return new Set();
    const ids = (stored['ids'] as unknown[]).map(textOf);
    const now = new Set(messages.map(idOf));
    return new Set(stored['day'] === this.host.today() ? ids : ids.filter((id) => now.has(id)));
  }
}

export const idOf = (message: TradeRow) => textOf(message['msgid']);
