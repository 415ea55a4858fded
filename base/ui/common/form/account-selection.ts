import { type TradeRow, textOf } from '../../../core/common/trade/row';

// Whose records a question is about: accounts one by one, or all accounts of some customers. The firm takes an empty list for
// everybody, so whoever asks refuses an empty selection first.

export interface AccountSelection {
  /** 0: accounts, 1: customers by their number. */
  readonly accountMode: 0 | 1;
  readonly projectids: readonly number[];
  readonly custids: readonly string[];
}

export const noAccounts: AccountSelection = { accountMode: 0, projectids: [], custids: [] };

/** What a field says of each chosen account, each value once. Accounts that aren't there any more, or have none, are left out. */
export function accountsOf(
  { accountMode, projectids, custids }: AccountSelection,
  field: string,
  assets: readonly TradeRow[],
): string[] {
  const chosen = new Set(accountMode ? custids : projectids.map(String));
  const isChosen = (asset: TradeRow) => chosen.has(textOf(asset[accountMode ? 'custid' : 'projectid']));
  const values = assets.filter(isChosen).map((asset) => textOf(asset[field]));
  return [...new Set(values)].filter((value) => value !== '');
}

/** So many accounts a selection asks about. Those without a customer number can't be told from a customer's. */
export function countAccounts(selection: AccountSelection, assets: readonly TradeRow[]): number {
  if (!selection.accountMode) return selection.projectids.length;
  const unnumbered = assets.filter(({ custid }) => !textOf(custid)).length;
  return unnumbered + assets.filter(({ custid }) => selection.custids.includes(textOf(custid))).length;
}
