import type { FilterOption, SYS_PARAMS, TradeRow } from '@ob/trade';

/** An account as filters offer it. */
export interface FilterAccount {
  readonly projectid: unknown;
  readonly fundid: unknown;
  readonly projectname: string;
  readonly fundname: string;
  readonly exfundacct: string;
  readonly busiflag: string;
  readonly custid: string;
  isCreditAsset(): boolean;
  isUF20Asset(): boolean;
}

/** What the filters of the trading lists are made from. */
export interface FilterHost {
  readonly uid: () => unknown;
  readonly now: () => Date;
  readonly accounts: () => readonly FilterAccount[];
  /** Those that the user may trade for in a business, one person being enough for it. */
  readonly ownAccounts: (businessType: string) => readonly FilterAccount[];
  /** The codes of one of the firm's dictionaries, in its order. */
  readonly dict: (name: string) => readonly FilterOption[];
  readonly sysParam: (id: (typeof SYS_PARAMS)[keyof typeof SYS_PARAMS]) => TradeRow | undefined;
  /** The number of the advice that the order form follows. */
  readonly adviceNumber: () => unknown;
}
