import { type TradeRow, textOf } from './row';

// Whether anything can be ordered on an account at all. What it may trade is told by `accounts.ts`.

export interface Trader {
  /** The user trades through accounts that need no password. */
  readonly isAgency: boolean;
}

export function canTrade(account: object | undefined, { isAgency }: Trader): boolean {
  if (!account) return false;
  const { mm_status, mm_flag, fundacctstatus } = account as TradeRow;
  if (isAgency) return textOf(mm_status) === '0' && textOf(mm_flag) === '1';
  // it has to be activated first
  return textOf(fundacctstatus) !== '1';
}

export const isFrozen = (account: object): boolean => textOf((account as TradeRow)['isFreeze']) === '1';
