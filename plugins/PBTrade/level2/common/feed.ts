import type { Level2BookSnapshot, Level2Status, Level2Trade } from '@ob/trade';
import type { Kind } from './sub-counter';

// What differs between the sources: how to log in, and how to get the books and trades of a security.

export interface Security {
  code: string;
  /** "sz" or "sh". */
  market: string;
}

export interface FeedEvents {
  onBook(stock: Security, book: Level2BookSnapshot): void;
  /** The latest trades, oldest first. */
  onTrades(stock: Security, trades: readonly Level2Trade[]): void;
  /** What was told of it before is old, or (`errno` 0) what comes now isn't. */
  onStatus(stock: Security, status: Level2Status): void;
  onMissing(stock: Security, why: unknown): void;
  /** The login doesn't hold any more. */
  onLogout(status: Level2Status): void;
}

/** It follows a security through lost lines until it is left, or the user logs out. */
export interface Level2Feed {
  /** Takes the place of the login before. `errno` 0: it worked. */
  login(account: Readonly<Record<string, unknown>>): Promise<Level2Status>;
  logout(): void;
  follow(kind: Kind, stock: Security): void;
  leave(kind: Kind, stock: Security): void;
}

export const keyOf = ({ code, market }: Security): string => `${code}.${market}`;

let receipts = 0;

/** Two books may come in one millisecond: each has a number of its own. */
export function nextReceipt(): { i: number } {
  return { i: ++receipts };
}
