import { useEffect, useState } from 'react';
import { AccountsPanel } from './accounts-panel';
import { TradeAccounts } from './trade-accounts';

/** The accounts beside a form that chooses its own: what each has, to be read only. `name` is what the page keeps them under. */
export function AccountsBeside({ name }: { name: string }) {
  const [accounts] = useState(() => new TradeAccounts(name));
  useEffect(() => () => accounts.dispose(), [accounts]);
  return <AccountsPanel {...{ accounts, order: undefined }} readOnly />;
}
