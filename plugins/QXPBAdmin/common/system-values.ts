import { type TradeRow, textOf } from '@ob/trade';

// What texts such as "{@sysdate}" stand for, where the firm's descriptions and pages begin with something of today.

export interface SystemValues {
  sysid(): unknown;
  appName(): string;
  user(): { readonly uid: unknown; readonly uname: unknown };
  /** Of the table of users, as far as it was loaded. */
  users(): readonly TradeRow[];
  /** The firm's day, the one that it trades next, and the one before. */
  businessDate(): string;
  nextTradeDay(day: string): string;
  lastTradeDay(day: string): string;
  isTradeDay(day: string): boolean;
  /** By the firm's clock, and by the machine's: "093000". */
  serverTime(): string;
  localTime(): string;
  /** As the calendar has it. */
  physicalDate(): string;
}

const OPENING = '093000';

/** Before the day's trading begins, people still work on the day before. */
export function getBusidate(values: SystemValues): string {
  const today = values.businessDate();
  const isEarly = values.isTradeDay(values.physicalDate()) && values.serverTime() < OPENING;
  return isEarly ? values.lastTradeDay(today) : today;
}

/** A text that is no such word comes back as it is. */
export function getSysVarValue(text: string, values: SystemValues): string {
  const word = (text ?? '').replace(/^\{/, '').replace(/\}$/, '');
  const own = () => values.users().find(({ userid }) => Number(userid) === Number(values.user().uid));
  const words: Readonly<Record<string, () => unknown>> = {
    '@sysid': () => values.sysid(),
    '@sysalias': () => values.appName(),
    '@sysname': () => values.appName(),
    '@orgid': () => own()?.['orgid'] ?? text,
    '@orgname': () => own()?.['orgname'] ?? text,
    '@userid': () => values.user().uid,
    '@username': () => values.user().uname,
    '@phydate': () => values.physicalDate(),
    '@phytime': () => values.serverTime(),
    '@sysdate': () => values.businessDate(),
    '@orderdate': () => values.nextTradeDay(values.businessDate()),
    '@lastsysdate': () => values.lastTradeDay(values.businessDate()),
    '@time': () => values.localTime(),
  };
  return Object.hasOwn(words, word) ? textOf(words[word]?.()) : (text ?? '');
}
