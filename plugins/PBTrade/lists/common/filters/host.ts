import type { FilterAccount, FilterOption, SYS_PARAMS, TradeRow } from '@ob/trade';

export interface TradeAccount extends FilterAccount {
  isUF20Asset(): boolean;
}

/** What the filters of the trading lists are made from. */
export interface FilterHost {
  readonly uid: () => unknown;
  readonly now: () => Date;
  readonly accounts: () => readonly TradeAccount[];
  /** Those that the user may trade for in a business, one person being enough for it. */
  readonly ownAccounts: (businessType: string) => readonly TradeAccount[];
  /** The accounts of a business whose products have a right in it. */
  readonly accountsWith: (businessType: string, right: string) => readonly TradeAccount[];
  /** The codes of one of the firm's dictionaries, in its order. */
  readonly dict: (name: string) => readonly FilterOption[];
  readonly sysParam: (id: (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS]) => TradeRow | undefined;
  /** The number of the advice that the order form follows; nothing while it follows none. */
  readonly adviceNumber: () => unknown;
}
