import { type PropsWithChildren, useEffect, useState } from 'react';
import { AccountsPanel } from './accounts-panel';
import { TradeAccounts } from './trade-accounts';

/** The accounts beside a form that chooses its own: what each has, to be read only. `name` is what the page keeps them under. */
export function AccountsBeside({ name, children }: PropsWithChildren<{ name: string }>) {
  const [accounts] = useState(() => new TradeAccounts(name));
  useEffect(() => () => accounts.dispose(), [accounts]);
  return (
    <div className="accounts-beside">
      <AccountsPanel {...{ accounts, order: undefined }} readOnly />
      {children}
    </div>
  );
}
